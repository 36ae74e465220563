// The faces of a surfacic rep: a level of detail, copies merged for the GPU, or the faces one by one.
#include "kernel/core/ZelViewMode.h"
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/SurfacicDrawing.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizVertexBufferObjectTools.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/threads/ZelMutex.h"

#include <cstdlib>

using namespace zel;

void SurfacicDrawing::DrawFaces(int inside)
{
    // A rep without any line shows its faces as lines.
    const bool inPlaceOfLines = !Shows(ZelViewFaces) && Shows(ZelViewEdges) && !HasLines();
    if (!inPlaceOfLines && !Shows(ZelViewFaces)) return;

    ViewModeScope scope(m_render);
    m_render.SetViewModeWord(m_render.GetViewModeWord() & ~unsigned(ZelViewOutlines));
    if (inPlaceOfLines)
        DrawAsLines([&] { DrawSomeLevel(inside, false); });
    else
        DrawSomeLevel(inside, m_buffersFaces);
}

void SurfacicDrawing::DrawSomeLevel(int inside, bool buffered)
{
    if (const int level = ChooseLevelOfDetail()) {
        DrawSingleFace(m_geometry.extras->lods[size_t(level - 1)], buffered);
    } else {
        m_seenThrough = IsSeenThrough();
        if (buffered && m_geometry.faces.size() == 1)
            DrawSingleFace(m_geometry.faces[0], true); // there is nothing to merge
        else if (!buffered || !DrawMergedFaces())
            DrawOwnFaces(inside);
    }
}

ZelGraphicAttributeSet SurfacicDrawing::GetFaceAttributes(const SurfacicRepFace& face) const
{
    ZelGraphicAttributeSet attributes = GetFaceLook(*face.attributes);
    if (m_seenThrough && attributes.GetGeometryKind() == ZelKindVolume) attributes.SetGeometryKind(ZelKindSkin);
    return attributes;
}

void SurfacicDrawing::DrawOwnFaces(int inside)
{
    for (int i = m_rep.GeomNumberOfFaces(); --i >= 0;) {
        const SurfacicRepFace& face = m_geometry.faces[size_t(i)];
        if (!face.face || !face.attributes) continue;
        const ZelGraphicAttributeSet attributes = GetFaceAttributes(face);
        const bool visible = inside || m_inBox ? m_render.IsDrawable(attributes, i)
                                               : m_render.IsDrawable(attributes, face.face->GetSphereCenter(),
                                                                     face.face->GetSphereRadius(), i);
        if (visible) face.face->Draw(m_render);
    }
}

// --- What the GPU keeps ---

namespace {
// Its arrays were given up once the GPU had them: without the GPU's copy they have to be made again.
bool IsDropped(ZelVizVertexBuffer& buffer) { return buffer.GetNumberOfVertices() > 0 && !buffer.GetVertices(); }

void DrawBuffered(ZelRender& render, Zel3DFaceGP& face, int reload)
{
    if (!reload) {
        if (const ZelVizVertexBuffer* buffer = face.GetVertexBuffer())
            render.UpdateFrameCounterOnGPUStorage(buffer->GetStorageId(), ZelVertexBufferSpace);
        render.UpdateFrameCounterOnGPUStorage(face.GetStorageId(), ZelPrimitiveSpace);
    }
    render.Draw3DBufferedFace(face, reload);
}
}

bool SurfacicDrawing::DoUpdateMergeFace(ZelVisGPUStorageManager& manager, const Zel3DFaceGP& face, bool mustExist)
{
    std::scoped_lock lock(ZelVisGPUStorageManager::sGetMutex());
    if (!StorageIDisValid(face.GetStorageId())) return mustExist;
    return manager.IsLost(face.GetStorageId(), ZelPrimitiveSpace);
}

bool SurfacicDrawing::DoUpdateMergeVertexBuffer(ZelVisGPUStorageManager& manager, const ZelVizVertexBuffer& buffer,
                                                bool mustExist)
{
    std::scoped_lock lock(ZelVisGPUStorageManager::sGetMutex());
    if (!StorageIDisValid(buffer.GetStorageId())) return mustExist;
    return manager.IsLost(buffer.GetStorageId(), ZelVertexBufferSpace);
}

bool SurfacicDrawing::DoUpdateMergeEdge(ZelVisGPUStorageManager& manager, const Zel3DIndexedLineGPVBO& line)
{
    std::scoped_lock lock(ZelVisGPUStorageManager::sGetMutex());
    return (line.HasVerticesStorage() && manager.IsLost(line.GetVerticesStorageId(), ZelVertexBufferSpace)) ||
           (line.HasIndicesStorage() && manager.IsLost(line.GetIndicesStorageId(), ZelPrimitiveSpace));
}

bool SurfacicDrawing::NeedsUpdate(Zel3DFaceGP& face, bool mustExist) const
{
    ZelVisGPUStorageManager& manager = *m_render.GetGPUStorageManager();
    const ZelVizVertexBuffer* buffer = face.GetVertexBuffer();
    return manager.GetStatus() != 0 || DoUpdateMergeFace(manager, face, mustExist) ||
           (buffer && DoUpdateMergeVertexBuffer(manager, *buffer, mustExist));
}

void SurfacicDrawing::DrawSingleFace(const SurfacicRepFace& single, bool buffered)
{
    if (!single.face || !single.attributes || !m_render.IsDrawable(GetFaceAttributes(single))) return;
    Zel3DFaceGP& face = *single.face;
    buffered = buffered && !(face.GetAllocationMode() & ZelNeverRegroup);
    const bool reload = buffered && NeedsUpdate(face, true);
    if (!buffered || (reload && Shows(ZelViewLineDisplay))) return face.Draw(m_render);

    ZelVizVertexBuffer* buffer = face.GetVertexBuffer();
    if (reload && buffer && buffer->GetStorageId() == ZelNoStorage) buffer->SetStorageId(0); // may have one now
    DrawBuffered(m_render, face, reload);
}

// --- Merged faces ---

bool SurfacicDrawing::DrawMergedFaces()
{
    if (Shows(ZelViewLineDisplay)) return false;
    SurfacicRepMerged& merged = m_geometry.GetMerged();
    if (!merged.faces.empty() && !AreMergedFacesUsable()) {
        m_rep.Changed();
        merged.faces.clear();
        merged.facesTried = false;
    }
    if (!merged.facesTried) MergeFaces();

    bool drawn = false;
    for (const SurfacicRepFace& face : merged.faces) {
        if (!m_render.IsDrawable(GetFaceAttributes(face))) continue;
        DrawBuffered(m_render, *face.face, 0);
        drawn = true;
    }
    return drawn;
}

bool SurfacicDrawing::AreMergedFacesUsable() const
{
    const int smallFace = GetDriverCapability(ZelDriverSmallFace);
    Zel3DFaceGP* first = m_rep.GeomFace(0);
    ZelVizVertexBuffer* original = first ? first->GetVertexBuffer() : nullptr;
    for (const SurfacicRepFace& face : m_geometry.merged->faces) {
        ZelVizVertexBuffer* buffer = face.face->GetVertexBuffer();
        if (!buffer) continue;
        if (IsDropped(*buffer)) {
            if (NeedsUpdate(*face.face, false)) return false;
        } else if (Shows(ZelViewMaterials) && int(buffer->GetNumberOfVertices()) < smallFace && original &&
                   !buffer->HasTextures() != !original->HasTextures()) {
            return false; // merged before materials were shown
        }
    }
    return true;
}

void SurfacicDrawing::MergeFaces()
{
    using Tools = ZelVizVertexBufferObjectTools;
    static constinit ZelMutex oneAtATime;
    std::scoped_lock lock(oneAtATime);

    SurfacicRepMerged& merged = m_geometry.GetMerged();
    const ShortMemoryWatch watch;
    MarkCopied();

    constexpr int max = Tools::MaxGroups;
    unsigned int vertices[max] = {}, fans[max] = {}, triangleIndices[max] = {}, stripIndices[max] = {},
                 fanIndices[max] = {};
    int groupCount = 0, faceCounts[max] = {};
    ZelGraphicAttributeSet* attributes[max] = {};
    Zel3DFaceGP** faces[max] = {};
    ZelGraphicAttributeSet** groupAttributes = attributes;
    Zel3DFaceGP*** groupFaces = faces;
    unsigned int* indices =
        Tools::AllowFacesToRegroup(&m_geometry, Shows(ZelViewMaterials), vertices, fans, triangleIndices, stripIndices,
                                   fanIndices, groupCount, faceCounts, groupAttributes, groupFaces);

    // All groups or none: what is drawn merged isn't drawn otherwise.
    std::vector<SurfacicRepFace> made;
    const auto makeAll = [&] {
        for (int i = 0; i < groupCount; ++i) {
            unsigned char shared = 1;
            Zel3DFaceGP* newFace = nullptr;
            ZelVizVertexBuffer* newBuffer = nullptr;
            Tools::RegroupFaces(groupFaces[i], vertices[i], fans[i], indices[i], triangleIndices[i], stripIndices[i],
                                fanIndices[i], faceCounts[i], shared, &newFace, &newBuffer);
            auto face = ZelRef<Zel3DFaceGP>::Take(newFace);
            const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(newBuffer);
            if (!face || !buffer) return false;
            face->SetVertexBuffer(buffer.Get());
            made.push_back({std::move(face), std::make_unique<ZelGraphicAttributeSet>(*groupAttributes[i])});
        }
        return true;
    };
    if (indices && ZelFailWhenMemoryIsShort(false, makeAll)) merged.faces = std::move(made);
    merged.facesTried = !watch.HasSeenAny();

    for (int i = 0; i < groupCount; ++i) std::free(groupFaces[i]);
    std::free(indices);
}

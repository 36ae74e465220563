// What a walk sees of many reps at once, and elements as reps gave them before: everything about them is chosen anew.
#include "kernel/core/ZelViewMode.h"
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/WalkVolume.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <typeinfo>

using namespace zel;

using Opcode = DisplayListOpcode;

bool ZelCullingRender::MayRepeat() const
{
    const bool seesAll = m_support->GetOcclusionMode() == 0 && !m_support->GetSeeThruMode() &&
                         m_support->GetBoxPlaneCount() != 6 && m_showSpace && !m_drawBoth && !m_leavesOutPlainReps;
    // Colours that edges take from their faces are kept by the reps.
    if (!seesAll || !TreatsAllAlike() || m_viewModeRep || m_viewMode & ZelViewEdgesInFaceColors) return false;
    // Faces whose storages are lost are drawn plainly while lines are displayed, and merged anew after some changes.
    return !m_gpuStorageManager || (m_gpuStorageManager->GetStatus() == 0 && !(m_viewMode & ZelViewLineDisplay));
}

bool ZelCullingRender::GetWalkVolume(WalkVolume& volume)
{
    if (typeid(*this) != typeid(ZelCullingRender) || !m_displayList || m_furtive) return false;
    UseSceneViews();
    if (!m_3DViewport || !m_3DViewpoint || m_3DViewport->GetPlaneCount() > Volume::Capacity) return false;

    static constexpr float identity[4][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};
    const float(*const m)[3] = m_levels.empty() ? identity : m_levels.back().m;
    const auto local = [m](const ZelMathVectorf& n, float d, float& a, float& b, float& c, float& e) {
        a = m[0][0] * n.x + m[0][1] * n.y + m[0][2] * n.z;
        b = m[1][0] * n.x + m[1][1] * n.y + m[1][2] * n.z;
        c = m[2][0] * n.x + m[2][1] * n.y + m[2][2] * n.z;
        e = m[3][0] * n.x + m[3][1] * n.y + m[3][2] * n.z + d;
    };
    volume.scaling = m_levels.empty() ? 1 : m_levels.back().scaling;
    volume.count = m_3DViewport->GetPlaneCount();
    volume.outer = std::min(volume.count, 6);
    for (int i = 0; i < volume.count; ++i) {
        float &a = volume.a[i], &b = volume.b[i], &c = volume.c[i];
        local(m_3DViewport->GetNormal(i), m_3DViewport->GetConstant(i), a, b, c, volume.d[i]);
        // Radii grow by the scaling: below other matrices the spheres decide alone.
        if (!(std::abs(std::sqrt(a * a + b * b + c * c) - volume.scaling) <= 1e-4f * volume.scaling)) return false;
    }

    // As in IsToSmall. What contains a sphere that is large enough is so, too, as long as sizes grow slowly with depth.
    float* const small = volume.small;
    const bool isPerspective = m_3DViewpoint->IsPerspective();
    if (m_cullingModelSize != 0 && isPerspective && volume.count > 0) {
        const ZelMathVectorf normal = m_3DViewport->GetNormal(0);
        const ZelMathVectorf eye = m_3DViewpoint->GetOrigin() - ZelMathPointf(0, 0, 0);
        local(normal * -m_cullingModelSize, m_cullingModelSize * (eye * normal), small[0], small[1], small[2],
              small[3]);
    } else {
        small[3] = m_cullingModelSize * (isPerspective ? 1 : std::abs(m_3DViewpoint->GetFocus()));
    }
    if (m_cullingModelSize > 0.5f && isPerspective) return true;

    if (MayRepeat()) {
        volume.recorder = this;
        volume.key = {m_viewMode,
                      unsigned(DrawsFilteredReps() != 0) | unsigned(IsHighlightForced() != 0) << 1 |
                          unsigned(IsColorForced() != 0) << 2 |
                          unsigned(GetDriverCapability(ZelDriverIsFull) == 1) << 3 | unsigned(HasMaterialAbove()) << 4,
                      m_support->GetLevelOfDetailWord(),
                      ZelGetSettingsStamp(),
                      GetTextureChange(),
                      m_toleranceScale,
                      m_gpuStorageManager};
    }
    return true;
}

void ZelCullingRender::Share(std::shared_ptr<const RepRecords> records)
{
    // A driver gives up storages that weren't used for many frames: now and then is enough.
    constexpr uint16_t often = 16;
    if (RepRecords::Storages* const storages = m_gpuStorageManager ? records->storages.get() : nullptr) {
        if (m_storageFrame == 0) m_storageFrame = m_gpuStorageManager->GetFrame();
        if (uint16_t(m_storageFrame - storages->countedFrame) >= often) storages->countedFrame = m_storageFrame;
    }
    m_displayList->Share(std::move(records));
}

// Whether the driver still has all that the rep draws from its storages.
bool ZelCullingRender::IsStored(const RepRecords& records, const RepRecords::Rep& rep)
{
    if (rep.count == 0) return true;
    const unsigned int losses = ZelVisGPUStorageManager::sGetLossCount() + 1; // never 0 before the counter ends
    std::atomic<unsigned int>& whole = records.storages->whole[size_t(&rep - records.reps.data())];
    const bool counts = records.storages->countedFrame == m_storageFrame;
    if (whole == losses && !counts) return true;

    const std::scoped_lock lock(ZelVisGPUStorageManager::sGetMutex());
    ZelVisGPUStorageManager& manager = *m_gpuStorageManager;
    const auto isThere = [&](unsigned int id, unsigned int space) {
        if (!StorageIDisValid(id) || manager.IsLost(id, space)) return false;
        if (counts) UpdateFrameCounterOnGPUStorage(id, space);
        return true;
    };
    const RepRecords::Element* const first = records.elements.data() + rep.first;
    for (const RepRecords::Element* element = first; element < first + rep.count; ++element)
        if (element->opcode == Opcode::Draw3DBufferedFace) {
            auto& face = ZelDisplayList::ToElement<Zel3DFaceGP&>(element->element);
            const ZelVizVertexBuffer* const buffer = face.GetVertexBuffer();
            if (!isThere(face.GetStorageId(), ZelPrimitiveSpace)) return false;
            if (buffer && !isThere(buffer->GetStorageId(), ZelVertexBufferSpace)) return false;
        } else if (element->opcode == Opcode::Draw3DBufferedIndexedLine) {
            const auto& line = ZelDisplayList::ToElement<Zel3DIndexedLineGPVBO&>(element->element);
            if (!isThere(line.GetVerticesStorageId(), ZelVertexBufferSpace)) return false;
            if (!isThere(line.GetIndicesStorageId(), ZelPrimitiveSpace)) return false;
        }
    whole = losses;
    return true;
}

int ZelCullingRender::PushPlace(const RepRecords& records, int place)
{
    if (place < 0) return 0;
    const int above = PushPlace(records, records.places[size_t(place)]);
    m_displayList->PushKeptMatrix(records.matrices[size_t(place)]);
    return above + 1;
}

bool ZelCullingRender::BeginRepeat(ZelRep& part)
{
    SetPart(&part);
    return !IsCut() || !part.GetChildren(); // some of these may be whole
}

EyePlace ZelCullingRender::GetEye()
{
    UseSceneViews();
    Zel4x4Matrix toScene, back;
    GetCurrentMatrix(toScene);
    toScene.GetInvertedMatrix(back);
    if (m_3DViewpoint->IsPerspective()) return {ZelMathVectorf(back * m_3DViewpoint->GetOrigin()), true};
    return {back * -ZelMathVectorf(m_3DViewpoint->GetSightDirection()), false};
}

bool ZelCullingRender::Repeat(const RepRecords& records, const RepRecords::Rep& rep, const EyePlace& eye,
                              bool followsAnother)
{
    if (records.storages && !IsStored(records, rep)) return false;
    for (uint32_t i = rep.first; rep.hasExtras && i < rep.first + rep.count; ++i)
        if (ZelGraphicMaterial* const material = records.GetExtra(i).material; material && material->FindMapping())
            return false; // it has one now: visits apply it
    ZelGraphicMaterial* const materialAbove = m_currentMaterial;
    int place = -1, depth = 0;
    const auto leave = [&] {
        for (; depth > 0; --depth) m_displayList->PopMatrix();
    };
    const RepRecords::Element* const first = records.elements.data() + rep.first;
    for (const RepRecords::Element* element = first; element < first + rep.count; ++element) {
        if (element->place != place) {
            leave();
            depth = PushPlace(records, place = element->place);
        }
        bool looksAway = false;
        if (rep.hasExtras) {
            const RepRecords::Extra extra = records.GetExtra(size_t(element - records.elements.data()));
            ZelGraphicMaterial* const material = extra.material ? extra.material : materialAbove;
            if (material != m_currentMaterial) ZelCullingRender::SetCurrentMaterial(material);
            looksAway = eye.IsBehind(extra.plane);
        }
        // Another colour alone chooses no other list. What is shown opaque has lost a bit.
        if (followsAnother && !(m_viewMode & ZelViewHiddenLineCulling) &&
            element->attributes.attributes == m_currentAttribute.attributes)
            TakeAttribute(element->attributes);
        else
            ZelCullingRender::SetCurrentAttribute(element->attributes);
        followsAnother = true;
        if (!looksAway || !HidesBacks() || IsCut()) Repeat(*element);
    }
    leave();
    if (m_currentMaterial != materialAbove) ZelCullingRender::SetCurrentMaterial(materialAbove);
    return true;
}

void ZelCullingRender::Repeat(const RepRecords::Element& element)
{
    switch (element.opcode) {
#define ELEMENT(operation, argument, ...)                                                                              \
    case Opcode::operation:                                                                                            \
        ZelCullingRender::operation(ZelDisplayList::ToElement<argument>(element.element));                             \
        break;
#define FACE ELEMENT
#define VIEWED(...)
#define VIEWED_IN_3D VIEWED
#include "kernel/render/ZelElementTable.inl"
    case Opcode::Draw3DBufferedFace:
        ZelCullingRender::Draw3DBufferedFace(ZelDisplayList::ToElement<Zel3DFaceGP&>(element.element), 0);
        break;
    default: break;
    }
}

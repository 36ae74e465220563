#include "kernel/render/ZelDisplayList.h"

#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <algorithm>
#include <cstring>
#include <new>

using namespace zel;

using namespace ZelVizElementTypes;
using Opcode = DisplayListOpcode;

namespace {
constexpr size_t firstPoolSize = 2000, alignment = 16;

// Stand for "nothing written yet", which equals no real state.
const ZelGraphicAttributeSet noAttribute(~0u, 0xAAAAAAAA);
char nothing;
auto* const noMaterial = reinterpret_cast<ZelGraphicMaterial*>(&nothing);
auto* const noBuffer = reinterpret_cast<ZelVizVertexBuffer*>(&nothing);

template<class Matrix> void* CopyMatrix(void* place, const void* matrix)
{
    return ::new (place) Matrix(*static_cast<const Matrix*>(matrix)); // holds nothing that it would have to give back
}
}

ZelDisplayList::ZelDisplayList(DisplayListType type)
    : m_type(type), m_pool(new char[firstPoolSize]), m_poolSize(firstPoolSize)
{
    for (ElementList& list : m_lists) ResetState(list);
}

ZelDisplayList::~ZelDisplayList()
{
    for (ZelGraphicPrimitive* primitive : m_adopted) ZelGraphicPrimitive::Destroy(primitive);
}

void ZelDisplayList::ResetState(ElementList& list)
{
    list.writtenAttribute = noAttribute;
    list.writtenMaterial = noMaterial;
    list.vertexBuffer = noBuffer;
    list.backs.reset();
    list.isCut.reset();
}

void ZelDisplayList::Reset()
{
    for (ElementList& list : m_lists) {
        list.entries.count = 0;
        list.stamp = 0;
        list.layers = 0;
        list.attribute = {};
        list.material = nullptr;
        list.matrices.clear();
        list.viewpoint = nullptr;
        list.forced = {};
        list.forcedChange = 0;
        list.toleranceCode = 1;
        list.reference = 0;
        list.refinement = {};
        ResetState(list);
    }
    m_currentStamp = 1;
    m_levels.clear();
    m_scene = {};
    m_viewpoints.clear();
    m_viewports.clear();
    m_forced = {};
    m_forcedChange = 0;
    m_vertexBuffer = nullptr;
    m_toleranceCode = 1;
    m_reference = 0;
    m_priorities = 0;
    m_textTotal = 0;
    m_refinement = {};

    for (ZelGraphicPrimitive* primitive : m_adopted) ZelGraphicPrimitive::Destroy(primitive);
    m_adopted.clear();
    m_shared.clear();
    m_overflow.clear();
    FitPool();
}

// Grows at once by what didn't fit; a pool that stays nearly empty is given back.
void ZelDisplayList::FitPool()
{
    constexpr int patience = 8;
    const bool isNearlyEmpty = m_overflowSize == 0 && m_poolSize > firstPoolSize && m_poolUsed < m_poolSize / 8;
    m_nearlyEmptyUses = isNearlyEmpty ? m_nearlyEmptyUses + 1 : 0;
    const size_t wanted =
        m_nearlyEmptyUses == patience ? std::max(2 * m_poolUsed, firstPoolSize) : m_poolSize + m_overflowSize;
    if (wanted != m_poolSize) {
        m_pool.reset(); // first, so that both are never there at once
        m_pool.reset(new (std::nothrow) char[wanted]);
        m_poolSize = m_pool ? wanted : 0; // then it grows by what the next use needs
    }
    m_overflowSize = m_poolUsed = 0;
}

int ZelDisplayList::GetSizeInBytes() const
{
    size_t size = m_poolSize;
    for (const ElementList& list : m_lists) size += list.entries.room * (sizeof(void*) + sizeof(int));
    return int(size);
}

int ZelDisplayList::GetFirstList() const { return m_type == ZelDisplayList2D ? Furtive : ClosedFaces; }
int ZelDisplayList::GetLastList() const { return m_type == ZelDisplayList2D ? Default2D : Furtive; }
int ZelDisplayList::GetDefaultList(unsigned int in2DMode) const
{
    return m_type == ZelDisplayList2D ? Default2D : in2DMode ? Default2DMode : Default;
}

// --- Copies ---

void* ZelDisplayList::Allocate(size_t size)
{
    size = (size + alignment - 1) / alignment * alignment;
    if (m_poolUsed + size <= m_poolSize) {
        void* const place = m_pool.get() + m_poolUsed;
        m_poolUsed += size;
        return place;
    }
    m_overflow.emplace_back(new char[size]);
    m_overflowSize += size;
    return m_overflow.back().get();
}

void* ZelDisplayList::DuplicateElem(const void* data, int size) { return std::memcpy(Allocate(size), data, size); }
const Zel4x4Matrix& ZelDisplayList::Keep(const Zel4x4Matrix& matrix)
{
    return *static_cast<Zel4x4Matrix*>(CopyMatrix<Zel4x4Matrix>(Allocate(sizeof matrix), &matrix));
}
void ZelDisplayList::Adopt(ZelGraphicPrimitive* primitive) { m_adopted.push_back(primitive); }

// --- Entries ---

void ZelDisplayList::Entries::Grow()
{
    const size_t more = std::max(2 * room, size_t(16));
    std::unique_ptr<void*[]> moreValues(new void*[more]);
    std::unique_ptr<int[]> moreOpcodes(new int[more]);
    std::copy_n(values.get(), count, moreValues.get());
    std::copy_n(opcodes.get(), count, moreOpcodes.get());
    values = std::move(moreValues);
    opcodes = std::move(moreOpcodes);
    room = more;
}

void ZelDisplayList::Append(int list, const void* value, Opcode opcode) { Write(m_lists[list], value, opcode); }

void ZelDisplayList::AppendToList(int list, const void* value, Opcode opcode)
{
    WriteState(m_lists[list]);
    Write(m_lists[list], value, opcode);
}

void ZelDisplayList::AppendStamped(int list, const void* value, Opcode opcode)
{
    m_lists[list].stamp = m_currentStamp;
    AppendToList(list, value, opcode);
}

void ZelDisplayList::AppendToAllLists(const void* value, Opcode opcode)
{
    for (int list = GetFirstList(); list <= GetLastList(); ++list) Append(list, value, opcode);
}

void ZelDisplayList::AppendToAllListsFlushed(const void* value, Opcode opcode)
{
    for (int list = GetFirstList(); list <= GetLastList(); ++list) AppendToList(list, value, opcode);
}

void ZelDisplayList::AppendLight(const void* light)
{
    ElementList& list = m_lists[LightSources];
    WriteMatrices(list);
    list.stamp = m_currentStamp;
    Write(list, light, Opcode::DrawLightSource);
}

void ZelDisplayList::ForgetWrittenState(int list) { ResetState(m_lists[list]); }

// --- Matrices ---

void ZelDisplayList::PushMatrix(const Zel4x4Matrix& matrix) { m_levels.push_back({&matrix, Opcode::PushMatrix4x4}); }
void ZelDisplayList::PushMatrix(const Zel3x3Matrix& matrix) { m_levels.push_back({&matrix, Opcode::PushMatrix3x3}); }
void ZelDisplayList::PushKeptMatrix(const Zel4x4Matrix& matrix)
{
    KeepMatrices();
    Level& level = m_levels.emplace_back(); // in place: there is one for each part
    level.matrix = &matrix;
    level.opcode = Opcode::PushMatrix4x4;
    level.kept = const_cast<Zel4x4Matrix*>(&matrix);
}
void ZelDisplayList::PopMatrix()
{
    if (!m_levels.empty()) m_levels.pop_back();
}

void ZelDisplayList::CopyMatrices()
{
    for (Level& level : m_levels) {
        if (level.kept) continue;
        level.kept = level.opcode == Opcode::PushMatrix4x4
                         ? CopyMatrix<Zel4x4Matrix>(Allocate(sizeof(Zel4x4Matrix)), level.matrix)
                         : CopyMatrix<Zel3x3Matrix>(Allocate(sizeof(Zel3x3Matrix)), level.matrix);
    }
}

// All levels are compared: what is kept may stand in several places, under other matrices.
void ZelDisplayList::WriteMatrices(ElementList& list)
{
    KeepMatrices();
    std::vector<void*>& written = list.matrices;
    const size_t depth = m_levels.size();
    size_t same = 0;
    while (same < depth && same < written.size() && written[same] == m_levels[same].kept) ++same;
    for (; written.size() > same; written.pop_back()) Write(list, nullptr, Opcode::PopMatrix);
    for (; same < depth; ++same) {
        written.push_back(m_levels[same].kept);
        Write(list, m_levels[same].kept, m_levels[same].opcode);
    }
}

void ZelDisplayList::SetViews(ZelRef<ZelViewpoint> viewpoint, ZelRef<ZelViewport> viewport)
{
    GetLevel().viewpoint = viewpoint.Get();
    GetLevel().viewport = viewport.Get();
    m_viewpoints.push_back(std::move(viewpoint));
    m_viewports.push_back(std::move(viewport));
}

void ZelDisplayList::WriteViews(int index)
{
    ElementList& list = m_lists[index];
    const Level& level = GetLevel();
    if (list.viewpoint == level.viewpoint || !level.viewpoint) return;
    list.viewpoint = level.viewpoint;
    Write(list, level.viewpoint, Opcode::Viewpoint);
    Write(list, level.viewport, Opcode::Viewport);
}

// --- State ---

void ZelDisplayList::WriteState(ElementList& list)
{
    WriteMatrices(list);
    if (list.vertexBuffer != m_vertexBuffer && !(list.vertexBuffer == noBuffer && !m_vertexBuffer))
        Write(list, m_vertexBuffer, Opcode::SetCurrentVertexBuffer);
    list.vertexBuffer = m_vertexBuffer;
    if (list.toleranceCode != m_toleranceCode) {
        list.toleranceCode = m_toleranceCode;
        Write(list, FromInt(m_toleranceCode), Opcode::ToleranceScale);
    }
    if (list.refinement != m_refinement) {
        list.refinement = m_refinement;
        Write(list, FromInt(int(m_refinement.mode)), Opcode::ActivateRefinement);
        Write(list, FromFloat(m_refinement.quality), Opcode::SetQuality);
    }
    if (list.forcedChange != m_forcedChange) WriteForcedAttributes(list);
    if (list.material != list.writtenMaterial) {
        list.writtenMaterial = list.material;
        Write(list, list.material, Opcode::SetCurrentMaterial);
    }
    if (list.reference != m_reference) {
        list.reference = m_reference;
        Write(list, FromInt(m_reference), Opcode::Reference);
    }
    const ZelGraphicAttributeSet &wanted = list.attribute, &written = list.writtenAttribute;
    if (&list < m_lists + Default2DMode || &list == m_lists + FurtiveLineic) // the others lie above all
        m_priorities |= 1u << wanted.GetPriority();
    if (m_type == ZelDisplayList2D) list.layers |= 1u << GetLayer(wanted.GetPriority(), m_reference);
    if (wanted.attributes != written.attributes ||
        (wanted.GetColor() == ZelColorTrueColor && wanted.rgba != written.rgba)) {
        list.writtenAttribute = wanted;
        Write(list, FromInt(int(wanted.rgba)), Opcode::AttributeValue);
        Write(list, FromInt(int(wanted.attributes)), Opcode::SetCurrentAttribute);
    }
}

void ZelDisplayList::InitDLForMaterial(ZelGraphicMaterial* material)
{
    for (int list = ClosedFaces; list <= TransparentFaces; ++list) m_lists[list].material = material;
}

void ZelDisplayList::SetToleranceScale(float scale)
{
    // From 1 on the nearest whole number, below it minus the millionths; 0 for what is no number.
    m_toleranceCode = scale >= 1 ? int(std::min(scale, 1e9f) + 0.5f) : -int((scale > 0 ? scale : 0) * 1000000);
}

void ZelDisplayList::SetBacks(int index, SolidBacks backs)
{
    ElementList& list = m_lists[index];
    if (backs == list.backs) return;
    list.backs = backs;
    Write(list, FromInt(int(backs)), Opcode::SetBacks);
}

void ZelDisplayList::BeginSolid(int index, const CutSolid* solid)
{
    ElementList& list = m_lists[index];
    if (!solid && list.isCut == false) return;
    list.isCut = solid != nullptr;
    Write(list, solid, Opcode::BeginSolid);
}

void ZelDisplayList::SetClippingPlanes(int count, const float* points, const float* normals, int mode)
{
    m_clippingPlanes.count = std::clamp(count, 0, 6);
    m_clippingPlanes.mode = mode;
    std::copy_n(points, 3 * m_clippingPlanes.count, m_clippingPlanes.points[0]);
    std::copy_n(normals, 3 * m_clippingPlanes.count, m_clippingPlanes.normals[0]);
}

// --- What is forced from above ---

void ZelDisplayList::SetForcedAttributes(const ForcedAttributes& forced)
{
    m_forced = forced;
    ++m_forcedChange;
}

void ZelDisplayList::WriteForcedAttributes(ElementList& list)
{
    unsigned int begun = 0, ended = 0;
    for (const ZelInheritanceBit kind : ForcedAttributes::Kinds) {
        const ZelGraphicAttributeSet *wanted = m_forced.FindVisible(kind), *written = list.forced.FindVisible(kind);
        if (wanted && written ? *wanted == *written : wanted == written) continue;
        if (written) ended |= ZelInheritanceEnd(kind);
        if (wanted) begun |= kind;
    }
    list.forced = m_forced;
    list.forcedChange = m_forcedChange;

    const auto write = [&](const ZelGraphicAttributeSet& set, unsigned int bits) {
        Write(list, FromInt(int(set.rgba)), Opcode::AttributeValue);
        Write(list, FromInt(int(set.attributes)), Opcode::InheritAttributeWord);
        Write(list, FromInt(int(bits)), Opcode::InheritAttributes);
    };
    if (ended) write({}, ended);
    for (const ZelInheritanceBit first : ForcedAttributes::Kinds) {
        if (!(begun & first)) continue;
        const ZelGraphicAttributeSet& set = *m_forced.Find(first);
        unsigned int same = 0;
        for (const ZelInheritanceBit kind : ForcedAttributes::Kinds)
            if (begun & kind && *m_forced.Find(kind) == set) same |= kind;
        write(set, same);
        begun &= ~same;
    }
}

void ZelDisplayList::EndState()
{
    m_levels.clear();
    SetForcedAttributes({});
    for (ElementList& list : m_lists)
        if (list.entries.count > 0) {
            WriteForcedAttributes(list);
            WriteMatrices(list);
        }
}

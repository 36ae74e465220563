// The view mode and the other settings that renders copy from a support.
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"
#include "kernel/filters/ZelVis2DModeFilter.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/supports/SupportEffects.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/supports/l_ZelSupport.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <cstring>

using namespace zel;

constinit const SupportSettings::LineTypes SupportSettings::defaultLineTypes = {
    {0, 2, 2, 4, 6, 2, 4}, {{}, {1, 1}, {4, 1.5f}, {7, 1, 1, 1}, {7, 1, 1, 1, 1, 1}, {1, 1}, {2, 1, 10, 1}}};

// --- View mode ---

namespace {
constexpr unsigned int s_needFaces = ZelViewMaterials | ZelViewLineDisplay | ZelViewTransparentScene;
constexpr unsigned int s_needEdges =
    ZelViewSmoothEdgesFirst | ZelViewSmoothEdgesSecond | ZelViewNoPoints | ZelViewEdgesInFaceColors;
constexpr unsigned int s_showEdges =
    ZelViewEdges | ZelViewOutlines | ZelViewSmoothEdgesFirst | ZelViewSmoothEdgesSecond;
constexpr unsigned int s_endRemoval =
    ZelViewDefault | ZelViewOutlines | ZelViewMaterials | ZelViewHiddenLineCulling | ZelViewSmoothEdgesFirst;

// Setting one of the bits clears those and adds these, in this order.
constexpr struct {
    unsigned int bit, clears, adds;
} s_conflicts[] = {
    {ZelViewLineDisplay, 0x14678, 0},
    {ZelViewIsoparametrics, 0x610, 0},
    {ZelViewHiddenEdges, 0x10680, 0},
    {ZelViewMaterials, 0x146A0, 0},
    {ZelViewHiddenLineCulling, 0x14688, 0x20},
    {ZelViewHiddenLineRemoval, 0x177AF, 0x10},
    {0x200, 0x75FE, 0},
    {ZelViewTransparentScene, 0x43F8, 0},
    {0x4000, 0x5FD, 0x4002},
    {ZelViewFaces, 0x14000, 0},
    {ZelViewOutlines, 0x10000, 0},
    {ZelViewEdgesInFaceColors, 0xFD, 0},
};

unsigned int AddBits(unsigned int word, unsigned int bits)
{
    // What the bits need to show anything.
    if (bits & s_needEdges) word |= ZelViewEdges;
    if (bits & s_needFaces) word |= ZelViewFaces;
    if (bits & ZelViewHiddenEdges && !(word & ZelViewHiddenLineRemoval)) word |= ZelViewDefault;
    if (bits & 0x200) word |= ZelViewFaces;
    if (bits & ZelViewHiddenLineCulling) word |= ZelViewDefault | ZelViewOutlines;

    word |= bits;
    if (bits & ZelViewSmoothEdgesSecond)
        word &= ~ZelViewSmoothEdgesFirst;
    else if (bits & ZelViewSmoothEdgesFirst)
        word &= ~ZelViewSmoothEdgesSecond;

    // Bits that end hidden-line removal; what it had replaced is shown again.
    if (bits & s_endRemoval || (bits & ZelViewSmoothEdgesSecond && !(word & ZelViewHiddenLineRemoval))) {
        word &= ~ZelViewHiddenLineRemoval;
        if (word & ZelViewHiddenEdges) word |= ZelViewDefault;
    }
    if (bits & s_showEdges) word &= ~0x200u;

    for (const auto& conflict : s_conflicts)
        if (bits & conflict.bit) word = (word & ~conflict.clears) | conflict.adds;
    if (word & ~(ZelViewSeeThrough | ZelViewLockedRepModes)) word &= ~ZelViewLockedRepModes;
    return word;
}

unsigned int RemoveBits(unsigned int word, unsigned int bits)
{
    // What shows nothing without them goes too.
    if (bits & ZelViewFaces) bits |= s_needFaces;
    if (bits & ZelViewEdges) bits |= 0xFF000;
    if (bits & (ZelViewDefault | ZelViewOutlines)) bits |= ZelViewHiddenLineCulling;
    if (bits & ZelViewDefault) bits |= ZelViewHiddenEdges;

    if (bits & ZelViewHiddenLineRemoval && word & ZelViewHiddenEdges) word |= ZelViewDefault;
    return word & ~bits;
}
}

void ZelSupport::SetViewMode(const int bits, const int set)
{
    const unsigned int old = m_viewMode;
    m_viewMode = set ? AddBits(old, bits) : RemoveBits(old, bits);
    // Hidden-line removal has passes of its own.
    if (bits & ZelViewHiddenLineRemoval || (set && old & ZelViewHiddenLineRemoval)) SetUpdatePassAlgoFlag(1);
    if ((old ^ m_viewMode) & ZelViewMaterials) TellStorages();
}

unsigned int ZelSupport::GetViewModeInMotion() const
{
    unsigned int word = m_viewMode;
    if (m_inMotion & EdgesAreLeftOut) word = AddBits(RemoveBits(word, ZelViewAnyEdge), ZelViewFaces);
    if (m_inMotion & HiddenLinesAreEdges && word & ZelViewHiddenLineRemoval)
        word = AddBits(word & ~ZelViewHiddenEdges, ZelViewEdges);
    if (m_inMotion & DetailIsLeftOut) word = RemoveBits(word, ZelViewAnyEdge | ZelViewFaces);
    return word;
}

void ZelSupport::SetInMotion(unsigned int how, bool on)
{
    const int before = GetViewMode();
    m_inMotion = on ? m_inMotion | how : m_inMotion & ~how;
    if ((before ^ GetViewMode()) & ZelViewHiddenLineRemoval) SetUpdatePassAlgoFlag(1);
}

// Faces that share a copy on the graphics card are merged anew when materials need their texture coordinates.
void ZelSupport::TellStorages()
{
    if (m_storagesKnowMaterials || GetDriverCapability(ZelDriverKeepsFaces) == 0) return;
    ZelVisuContext* const context = GetVisuContext();
    ZelVisGPUStorageManager* const manager = context ? context->GetGPUStorageManager() : nullptr;
    if (!manager) return;
    m_storagesKnowMaterials = m_viewMode & ZelViewMaterials;
    manager->SetStatus(1);
}

void ZelSupport::SetSeeThruPlane(ZelMathPlane* plane)
{
    if (plane) m_seeThruPlane = std::make_shared<ZelMathPlane>(*plane);
}

void ZelSupport::Set2DMode(ZelVis2DModeType type)
{
    m_2DMode = type;
    if (!type) m_2DModePlane.reset();
    Update2DModeFilter();
}

void ZelSupport::Set2DModePlane(ZelMathPlane& plane)
{
    m_2DModePlane = std::make_shared<ZelMathPlane>(plane);
    Update2DModeFilter();
}

void ZelSupport::Update2DModeFilter()
{
    const bool isOn = m_2DMode && m_2DModePlane;
    m_2DModeFilter =
        ZelRef<ZelVis2DModeFilter>::Take(isOn ? ZelVis2DModeFilter::Create(*m_2DModePlane, m_2DMode) : nullptr);
}

void ZelSupport::SetViewModeContextualFilter(ZelVisContextFilter* filter)
{
    if (filter == m_contextualFilter.Get()) return;
    if (m_contextualFilter) m_letter->UseUpdateWatcher(0);
    m_contextualFilter = ZelRef<ZelVisContextFilter>::Share(filter);
    if (filter) m_letter->UseUpdateWatcher(1);
}

void ZelSupport::FillRenderWithFilter(ZelRepRender& render) const
{
    if (ViewMode(ZelViewAnyFilter)) render.AddFilterForMainViewpoints(m_contextualFilter.Get());
    render.AddFilterForMainViewpoints(m_2DModeFilter.Get());
}

// --- Planes ---

void ZelSupport::AddClippingPlane(const int count, const float* points, const float* normals, const int mode)
{
    if (count < 0 || count > 6) return;
    if (GetEnvironments()) GetEnvironments()->InvalidClipping(count, points, normals);
    m_effects->ForgetShadowMaps();
    m_clippingPlanes.count = count;
    m_clippingMode = mode;
    if (!points || !normals) return;
    std::memcpy(m_clippingPlanes.points, points, count * sizeof *m_clippingPlanes.points);
    std::memcpy(m_clippingPlanes.normals, normals, count * sizeof *m_clippingPlanes.normals);
}

void ZelSupport::RemoveClippingPlane()
{
    if (GetEnvironments()) GetEnvironments()->InvalidClipping(0, nullptr, nullptr);
    m_effects->ForgetShadowMaps();
    m_clippingPlanes.count = 0;
}

void ZelSupport::SetBoxPointAndNormal(const int count, const float* points, const float* normals)
{
    m_boxPlaneCount = count == 6 && points && normals ? 6 : 0;
    for (int i = 0; i < m_boxPlaneCount; ++i, points += 3, normals += 3) {
        m_boxPoints[i] = {points[0], points[1], points[2]};
        m_boxNormals[i] = ZelMathDirectionf::Raw(normals[0], normals[1], normals[2]);
    }
}

// --- Colours and lines ---

void ZelSupport::SetBackgroundColor(const float r, const float g, const float b)
{
    if (m_ownBackground)
        m_ownBackground = {r, g, b, 1};
    else
        m_colorMap->SetColor(ZelColorBackground, r, g, b);
}

void ZelSupport::GetBackgroundColor(float* r, float* g, float* b) const
{
    m_colorMap->GetColor(ZelColorBackground, r, g, b);
}

void ZelSupport::SetGlobalAmbientLight(const float r, const float g, const float b)
{
    m_ambientLight[0] = r;
    m_ambientLight[1] = g;
    m_ambientLight[2] = b;
    m_isDim = false;
    if (!m_imposedLight) InvalidInfiniteEnv(); // its ground is lit by this light, too
}

const float* ZelSupport::GetGlobalAmbientLight() const
{
    static constexpr float dim[] = {0.1f, 0.1f, 0.1f};
    return m_imposedLight ? &m_imposedLight->red : m_isDim ? dim : m_ambientLight;
}

void ZelSupport::SetDefaultCoefficients(float diffuse, float specular, float shininess)
{
    m_defaultCoefficients[0] = diffuse;
    m_defaultCoefficients[1] = specular;
    m_defaultCoefficients[2] = shininess;
}

void ZelSupport::SetAmbientActivation(unsigned int on)
{
    m_ambientActivation = on;
    if (!m_imposedLight) InvalidInfiniteEnv();
}

void ZelSupport::GetLinetypeTable(int* counts, float (*lengths)[LineTypeLengthCount]) const
{
    std::memcpy(counts, m_lineTypes.counts, sizeof m_lineTypes.counts);
    std::memcpy(lengths, m_lineTypes.lengths, sizeof m_lineTypes.lengths);
}

void ZelSupport::SetLinetypeTable(const int* counts, const float (*lengths)[LineTypeLengthCount])
{
    std::memcpy(m_lineTypes.counts, counts, sizeof m_lineTypes.counts);
    std::memcpy(m_lineTypes.lengths, lengths, sizeof m_lineTypes.lengths);
}

void ZelSupport::SetDisplayContext(ZelVizDisplayContext* context)
{
    m_displayContext = ZelRef<ZelVizDisplayContext>::Share(context);
}

void ZelSupport::SetStereoMode(const int mode, const float value)
{
    m_stereoMode = mode;
    m_stereoValue = value;
}

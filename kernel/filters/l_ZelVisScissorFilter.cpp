#include "kernel/filters/l_ZelVisScissorFilter.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/filters/ZelVisFilterTags.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/ZelVisPublisher.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <cmath>
#include <vector>

namespace {
constexpr int since = 1101820; // the first version of files with such filters
}

l_ZelVisScissorFilter::l_ZelVisScissorFilter() = default;
l_ZelVisScissorFilter::~l_ZelVisScissorFilter() = default;

void l_ZelVisScissorFilter::SetData(const int count, const float* points, const ZelMathPointf& origin,
                                    const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                                    const ZelGraphicAttributeSet& attributes)
{
    if (count < 1 || !points || !m_polygon.Set(count, points, false)) return;
    m_placement = ZelRef<Zel4x4Matrix>::Take(
        new Zel4x4Matrix(first, second, first ^ second, ZelMathVectorf(origin.x, origin.y, origin.z)));
    m_attributes = std::make_unique<ZelGraphicAttributeSet>(attributes);
}

void l_ZelVisScissorFilter::GetData(int* count, float** points, ZelMathPointf& origin, ZelMathDirectionf& first,
                                    ZelMathDirectionf& second, ZelGraphicAttributeSet* attributes)
{
    *count = m_polygon.GetCount();
    *points = m_polygon.GetPoints();
    if (m_placement) {
        ZelMathVectorf x, y, z;
        m_placement->GetComponents(x, y, z, origin);
        first = ZelMathDirectionf(x);
        second = ZelMathDirectionf(y);
    }
    if (attributes && m_attributes) *attributes = *m_attributes;
}

void l_ZelVisScissorFilter::SetBoundariesVisible(const unsigned int visible) { m_polygon.SetOutlined(visible != 0); }

void l_ZelVisScissorFilter::Push(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    if (!Cuts()) return;
    stack.BeginCut(*this);
    ZelRender* const inPlane = render.PushMatrix(*m_placement);
    if (inPlane) inPlane->DrawScissor(m_polygon.Get(), *m_attributes);
    render.PopMatrix(inPlane);
}

void l_ZelVisScissorFilter::Pop(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    if (!stack.EndCut(*this)) return;
    ZelRender* const inPlane = render.PushMatrix(*m_placement); // its outline is drawn last
    if (inPlane) inPlane->EndDrawScissor();
    render.PopMatrix(inPlane);
}

void l_ZelVisScissorFilter::AddBounds(Zel3DBoundingSphere& bounds) const
{
    if (!Cuts() || !m_polygon.IsOutlined()) return;
    Zel2DBoundingBox box;
    const float* const points = m_polygon.GetPoints();
    for (int i = 0; i < m_polygon.GetCount(); ++i) box += Zel2DBoundingBox(points[2 * i], points[2 * i + 1], 0);
    Zel3DBoundingSphere outline(box);
    outline *= *m_placement;
    bounds += outline;
}

HRESULT l_ZelVisScissorFilter::Publish(ZelVisPublisher& publisher)
{
    if (publisher.BeginElement("ZelVisScissorFilter") < 0) return E_FAIL;
    publisher.EndElement("ZelVisScissorFilter");
    return S_OK;
}

HRESULT l_ZelVisScissorFilter::InternalStream(ZelStreamer& streamer, int withTag)
{
    if (streamer.GetVersion() < since) return E_FAIL;
    if (withTag) streamer.WriteUChar(ZelVisScissorFilterTag);
    streamer.WriteBoolean(m_attributes ? 1 : 0);
    if (m_attributes) streamer.WriteAttribute(*m_attributes);
    streamer.WriteBoolean(m_placement ? 1 : 0);
    if (m_placement) m_placement->Stream(streamer, 0);
    const int count = m_polygon.GetCount();
    streamer.WriteInt(count, 0);
    if (count > 0) streamer.WriteFloat(m_polygon.Get(), 2 * count + 1);
    return S_OK;
}

void l_ZelVisScissorFilter::InternalUnStream(ZelStreamer& streamer)
{
    if (streamer.ReadBoolean()) {
        m_attributes = std::make_unique<ZelGraphicAttributeSet>();
        streamer.ReadAttribute(*m_attributes);
    }
    if (streamer.ReadBoolean()) {
        m_placement = ZelRef<Zel4x4Matrix>::Take(new Zel4x4Matrix);
        m_placement->UnStream(streamer);
    }
    int count = 0;
    streamer.ReadInt(count);
    count = streamer.CheckCount(count, 2 * sizeof(float));
    if (count < 1) return;
    std::vector<float> polygon(2 * size_t(count) + 1);
    streamer.ReadFloat(polygon.data(), int(polygon.size()));
    if (std::abs(polygon[0]) != float(count)) streamer.SetCorrupted();
    m_polygon.Set(count, polygon.data() + 1, polygon[0] > 0);
}

#include "kernel/filters/l_ZelVisClippingFilter.h"

#include "kernel/filters/ZelVisFilterTags.h"
#include "kernel/filters/ZelVisPublisher.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

namespace {
constexpr int since = 1101820; // the first version of files with such filters

float* ToFloats(ZelClippingPlaneRecord& planes) { return reinterpret_cast<float*>(&planes); }
}

l_ZelVisClippingFilter::l_ZelVisClippingFilter() : m_planes(new ZelClippingPlaneRecord{}) {}
l_ZelVisClippingFilter::~l_ZelVisClippingFilter() = default;

void l_ZelVisClippingFilter::SetClippingPlane(const int count, const float* points, const float* normals,
                                              const int* modes, const int* values)
{
    ZelClippingPlaneRecord& planes = *m_planes;
    planes.count = points && normals ? std::clamp(count, 0, ZelClippingPlaneRecord::Capacity) : 0;
    for (int i = 0; i < planes.count; ++i) {
        std::copy_n(points + 3 * i, 3, planes.points[i]);
        std::copy_n(normals + 3 * i, 3, planes.normals[i]);
        planes.modes[i] = modes ? modes[i] : 0;
        planes.values[i] = values ? values[i] : 0;
    }
}

void l_ZelVisClippingFilter::GetClippingPlane(int** count, float** points, float** normals, int** modes, int** values)
{
    *count = &m_planes->count;
    *points = m_planes->points[0];
    *normals = m_planes->normals[0];
    *modes = m_planes->modes;
    if (values) *values = m_planes->values;
}

void l_ZelVisClippingFilter::Push(ZelRepRender& render, ZelVisFiltersStack&)
{
    render.AddClippingPlanes(ToFloats(*m_planes)); // also without planes: there may be some when the bracket ends
}

void l_ZelVisClippingFilter::Pop(ZelRepRender& render, ZelVisFiltersStack&)
{
    render.RemoveClippingPlanes(ToFloats(*m_planes));
}

HRESULT l_ZelVisClippingFilter::Publish(ZelVisPublisher& publisher)
{
    if (publisher.BeginElement("ZelVisClippingFilter") < 0) return E_FAIL;
    publisher.EndElement("ZelVisClippingFilter");
    return S_OK;
}

HRESULT l_ZelVisClippingFilter::InternalStream(ZelStreamer& streamer, int withTag)
{
    if (streamer.GetVersion() < since) return E_FAIL;
    if (withTag) streamer.WriteUChar(ZelVisClippingFilterTag);
    const int count = m_planes->count;
    streamer.WriteInt(count, 0);
    if (count == 0) return S_OK;
    streamer.WriteFloat(m_planes->points[0], 3 * count);
    streamer.WriteFloat(m_planes->normals[0], 3 * count);
    streamer.WriteInt(m_planes->modes, count);
    return S_OK;
}

void l_ZelVisClippingFilter::InternalUnStream(ZelStreamer& streamer)
{
    int count = 0;
    streamer.ReadInt(count);
    m_planes->count = std::clamp(count, 0, ZelClippingPlaneRecord::Capacity);
    if (m_planes->count != count) streamer.SetCorrupted();
    if (m_planes->count < 1) return;
    streamer.ReadFloat(m_planes->points[0], 3 * m_planes->count);
    streamer.ReadFloat(m_planes->normals[0], 3 * m_planes->count);
    streamer.ReadInt(m_planes->modes, m_planes->count);
}

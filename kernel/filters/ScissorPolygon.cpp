#include "kernel/filters/ScissorPolygon.h"

#include "kernel/frames/ZelVisualizationScheduler.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

using namespace zel;

ScissorPolygon& ScissorPolygon::operator=(const ScissorPolygon& other)
{
    if (&other != this) Set(other.GetCount(), other.GetPoints(), other.IsOutlined());
    return *this;
}

void ScissorPolygon::Take(float* floats)
{
    float* const old = std::exchange(m_floats, floats);
    if (old && !ZelVisualizationScheduler::DestroyMallocedFloat(old)) std::free(old);
}

bool ScissorPolygon::Set(int count, const float* points, bool outlined)
{
    if (count < 1 || !points) return Take(nullptr), true;
    constexpr int most = 1 << 24; // that the first float can count
    const size_t size = 2 * size_t(count) + 1;
    float* const floats = count <= most ? static_cast<float*>(std::malloc(size * sizeof(float))) : nullptr;
    if (!floats) return false;
    floats[0] = outlined ? float(count) : -float(count);
    std::copy_n(points, size - 1, floats + 1);
    Take(floats);
    return true;
}

void ScissorPolygon::SetOutlined(bool outlined)
{
    if (m_floats) m_floats[0] = outlined ? std::abs(m_floats[0]) : -std::abs(m_floats[0]);
}

int ScissorPolygon::GetCount() const { return m_floats ? int(std::abs(m_floats[0])) : 0; }

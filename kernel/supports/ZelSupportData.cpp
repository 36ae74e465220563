/*
 * Keeps up to six clipping planes by value: the setter copies them in, the getter lends pointers
 * into the object, valid while it lives.
 */
#include "kernel/supports/ZelSupportData.h"

#include <cstring>

int ZelSupportData::GetClippingPlanes(float** points, float** normals, int* mode)
{
    *points = m_points[0];
    *normals = m_normals[0];
    *mode = m_mode;
    return m_count;
}

void ZelSupportData::SetClippingPlanes(int count, float* points, float* normals, int mode)
{
    if (count < 0 || count > 6) return;
    m_count = count;
    m_mode = mode;
    if (count == 0 || !points || !normals) return;
    // Whole rows of three floats are copied, so rows past count keep old values.
    std::memcpy(m_points, points, count * sizeof *m_points);
    std::memcpy(m_normals, normals, count * sizeof *m_normals);
}

#include "kernel/reps/ZelMappingOperator.h"

#include "kernel/reps/ZelMaterialNotification.h"
#include "platform/framework/ZelCallbackManager.h"

#include <algorithm>

int ZelMappingOperator::Destroy()
{
    if (m_owners != 0) return 1;
    Release();
    return 0;
}

void ZelMappingOperator::ComputeTextureCoordinates(const float* vertices, const int vertexCount, const float*,
                                                   const int, const float*, const int, float* coordinates) const
{
    if (vertexCount <= 0 || !vertices || !coordinates) return;
    double low[3], extent[3];
    for (int axis = 0; axis < 3; ++axis) {
        double high = low[axis] = vertices[axis];
        for (int i = 1; i < vertexCount; ++i) {
            const double value = vertices[3 * size_t(i) + axis];
            low[axis] = std::min(low[axis], value);
            high = std::max(high, value);
        }
        extent[axis] = high - low[axis];
    }

    // The shortest side is left out; the order of the tests decides between equal ones.
    int s = 0, t = 1;
    if (extent[0] > extent[1]) {
        if (extent[1] <= extent[2]) t = 2;
    } else if (extent[2] >= extent[0]) {
        s = 1, t = 2;
    }

    const auto along = [&](int axis, const float* vertex) {
        return extent[axis] > 0 ? float((vertex[axis] - low[axis]) / extent[axis]) : 0.0f;
    };
    for (int i = 0; i < vertexCount; ++i) {
        const float* vertex = vertices + 3 * size_t(i);
        float* const out = coordinates + 3 * size_t(i);
        const float first = along(s, vertex), second = along(t, vertex);
        out[0] = first, out[1] = second, out[2] = 0;
    }
}

void ZelMappingOperator::ComputeTextureCoordinates(const float* vertices, const int vertexCount, const float* normals,
                                                   const int normalCount, const float* uv, const int uvCount,
                                                   float* coordinates, const ZelBaseUnknown*) const
{
    ComputeTextureCoordinates(vertices, vertexCount, normals, normalCount, uv, uvCount, coordinates);
}

void ZelMappingOperator::ComputeTextureCoordinates(const float* vertices, const int vertexCount, const float* normals,
                                                   const int normalCount, const int*, const int, const int*, const int,
                                                   const int*, const int*, const int, const int*, const float* uv,
                                                   const int uvCount, float* coordinates, const ZelBaseUnknown*) const
{
    ComputeTextureCoordinates(vertices, vertexCount, normals, normalCount, uv, uvCount, coordinates);
}

void ZelMappingOperator::SendMaterialNotification(ZelMaterialNotificationType type)
{
    const auto notification = ZelRef<ZelMaterialNotification>::Take(new ZelMaterialNotification(type));
    GetCallbackManager()->DispatchCallbacks(notification.Get(), this);
}

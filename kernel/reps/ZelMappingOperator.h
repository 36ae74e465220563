#pragma once

#include "platform/framework/ZelEventSubscriber.h"

enum ZelMaterialNotificationType : int32_t;

// Computes texture coordinates, three floats a vertex. This base projects the vertices onto the two longest sides of
// their box; applications derive their own operators. Shared as materials are, by a count that starts at 0.
class ZelMappingOperator : public ZelEventSubscriber {
    ZEL_CLASS(ZelMappingOperator, ZelBaseUnknown)
    ZelMappingOperator() = default;
    ZelMappingOperator(const ZelMappingOperator&) : ZelEventSubscriber() {}
    ZelMappingOperator& operator=(const ZelMappingOperator&) = delete;

    void AddReference() { ++m_owners; }
    void SubReference() { --m_owners; }
    int GetReferenceNumber() const { return m_owners; }
    virtual int Destroy(); // 1, and nothing happens, while somebody owns it

    // Counts are of vertices. The object is what the geometry shows.
    virtual void ComputeTextureCoordinates(const float* vertices, const int vertexCount, const float* normals,
                                           const int normalCount, const float* uv, const int uvCount,
                                           float* coordinates) const;
    virtual void ComputeTextureCoordinates(const float* vertices, const int vertexCount, const float* normals,
                                           const int normalCount, const float* uv, const int uvCount,
                                           float* coordinates, const ZelBaseUnknown* object) const;
    virtual void ComputeTextureCoordinates(const float* vertices, const int vertexCount, const float* normals,
                                           const int normalCount, const int* triangles, const int triangleCount,
                                           const int* strips, const int stripCount, const int* stripSizes,
                                           const int* fans, const int fanCount, const int* fanSizes, const float* uv,
                                           const int uvCount, float* coordinates, const ZelBaseUnknown* object) const;
    virtual int NeedUVMesh() const { return 0; } // whether it reads the uv of the mesh
    virtual void SendMaterialNotification(ZelMaterialNotificationType type);

private:
    int m_owners = 0;
};

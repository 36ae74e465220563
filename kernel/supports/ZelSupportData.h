#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// What other modules note about a support, by an identifier of their own.
class ZelSupportData : public ZelBaseUnknown {
    ZEL_CLASS(ZelSupportData, ZelBaseUnknown)
    explicit ZelSupportData(int id) : m_id(id) {}

    // Three floats a point or normal, in arrays of this object; answers the count.
    virtual int GetClippingPlanes(float** points, float** normals, int* mode);
    virtual void SetClippingPlanes(int count, float* points, float* normals, int mode); // 0 to 6, else refused
    virtual int GetID() { return m_id; }
    virtual void SetID(int id) { m_id = id; }
    virtual int GetLowlight() { return m_lowlight; }
    virtual void SetLowlight(int lowlight) { m_lowlight = lowlight; }

private:
    int m_count = 0, m_mode = 0;
    int m_id, m_lowlight = 0;
    float m_points[6][3] = {}, m_normals[6][3] = {};
};

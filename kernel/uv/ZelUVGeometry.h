#pragma once

#include "kernel/core/ZelVizAllocator.h"
#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

#include <atomic>
#include <cstdint>

class ZelUVCircle;
class ZelUVCone;
class ZelUVCylinder;
class ZelUVLine;
class ZelUVPlane;
class ZelUVSphere;
class ZelUVTore;

// The exact surface or curve behind a UV primitive: it answers normals or tangents at points that lie on it. It never
// changes, so that primitives and threads can share it.
//
// Points, normals and tangents are three floats each, behind one another. What a kind doesn't have is E_NOTIMPL; where
// a normal or tangent isn't defined the answer is E_FAIL, and the rest isn't written.
class ZelUVGeometry {
    ZEL_VIZ_POOL_STORAGE
    ZelUVGeometry() = default; // with one reference, the caller's
    ZelUVGeometry(const ZelUVGeometry&) = delete;
    ZelUVGeometry& operator=(const ZelUVGeometry&) = delete;
    virtual ~ZelUVGeometry() = default;
    uint32_t AddRef() { return ++m_references; }
    uint32_t Release();

    virtual int GetDimension() const = 0;
    virtual HRESULT ComputeNormal(const float* point, float* normal) const { return ComputeNormals(point, 1, normal); }
    virtual HRESULT ComputeNormals(const float* points, unsigned int count, float* normals) const;
    virtual HRESULT ComputeTangent(const float* point, float* tangent) const
    {
        return ComputeTangents(point, 1, tangent);
    }
    virtual HRESULT ComputeTangents(const float* points, unsigned int count, float* tangents) const;
    // At the points that indices choose, which are vertex numbers or float offsets.
    virtual HRESULT ComputeTangents(unsigned int indexWidth, unsigned char indicesAreVertexNumbers, void* indices,
                                    const float* points, unsigned int count, float* tangents) const;

    virtual HRESULT GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                                  ZelMathDirection& w) const;
    HRESULT GetAxisSystem(ZelMathPointf& origin, ZelMathDirectionf& u, ZelMathDirectionf& v,
                          ZelMathDirectionf& w) const;
    // Two directions that make a right-handed system with w. Floats and doubles may get different ones.
    static void ComputeAxisSystem(const ZelMathDirection& w, ZelMathDirection& u, ZelMathDirection& v);
    static void ComputeAxisSystem(const ZelMathDirectionf& w, ZelMathDirectionf& u, ZelMathDirectionf& v);

    // The object itself if it is of that kind, with a reference for the caller; else null. A cylinder is no circle.
    virtual ZelUVCircle* GetCircle() { return nullptr; }
    virtual ZelUVLine* GetLine() { return nullptr; }
    virtual ZelUVCylinder* GetCylinder() { return nullptr; }
    virtual ZelUVCone* GetCone() { return nullptr; }
    virtual ZelUVPlane* GetPlane() { return nullptr; }
    virtual ZelUVSphere* GetSphere() { return nullptr; }
    virtual ZelUVTore* GetTore() { return nullptr; }

protected:
    // The axis system around a point and an axis, as most kinds have it.
    static HRESULT GetAxisSystemOf(const ZelMathPointf& point, const ZelMathDirectionf& axis, ZelMathPoint& origin,
                                   ZelMathDirection& u, ZelMathDirection& v, ZelMathDirection& w);
    // Calls compute(origin, u, v, w, point, result) for each of the points, up to the first failure.
    template<class Compute>
    HRESULT ForEachPoint(const float* points, unsigned int count, float* results, Compute compute) const
    {
        ZelMathPoint origin;
        ZelMathDirection u, v, w;
        HRESULT result = GetAxisSystem(origin, u, v, w);
        for (unsigned int i = 0; i < count && result == S_OK; ++i)
            result = compute(origin, u, v, w, points + 3 * size_t(i), results + 3 * size_t(i));
        return result;
    }

private:
    std::atomic<uint32_t> m_references{1};
};

#include "kernel/uv/ZelUVGeometry.h"

#include <cmath>

uint32_t ZelUVGeometry::Release()
{
    const uint32_t left = --m_references;
    if (left == 0) delete this;
    return left;
}

HRESULT ZelUVGeometry::ComputeNormals(const float*, unsigned int, float*) const { return E_NOTIMPL; }
HRESULT ZelUVGeometry::ComputeTangents(const float*, unsigned int, float*) const { return E_NOTIMPL; }
HRESULT ZelUVGeometry::ComputeTangents(unsigned int, unsigned char, void*, const float*, unsigned int, float*) const
{
    return E_NOTIMPL;
}

HRESULT ZelUVGeometry::GetAxisSystem(ZelMathPoint&, ZelMathDirection&, ZelMathDirection&, ZelMathDirection&) const
{
    return E_NOTIMPL;
}

HRESULT ZelUVGeometry::GetAxisSystem(ZelMathPointf& origin, ZelMathDirectionf& u, ZelMathDirectionf& v,
                                     ZelMathDirectionf& w) const
{
    ZelMathPoint exactOrigin;
    ZelMathDirection exactU, exactV, exactW;
    const HRESULT result = GetAxisSystem(exactOrigin, exactU, exactV, exactW);
    if (result != S_OK) return result;
    origin = ZelMathPointf(exactOrigin);
    u = ZelMathDirectionf(exactU), v = ZelMathDirectionf(exactV), w = ZelMathDirectionf(exactW);
    return S_OK;
}

HRESULT ZelUVGeometry::GetAxisSystemOf(const ZelMathPointf& point, const ZelMathDirectionf& axis, ZelMathPoint& origin,
                                       ZelMathDirection& u, ZelMathDirection& v, ZelMathDirection& w)
{
    origin = point;
    w = axis;
    ComputeAxisSystem(w, u, v);
    return S_OK;
}

void ZelUVGeometry::ComputeAxisSystem(const ZelMathDirection& w, ZelMathDirection& u, ZelMathDirection& v)
{
    const ZelMathDirection aside = std::abs(w.x) <= 0.8 ? ZelMathDirection(1, 0, 0) : ZelMathDirection(1, 1, 0);
    v = ZelMathDirection(w ^ aside);
    u = ZelMathDirection(v ^ w);
}

void ZelUVGeometry::ComputeAxisSystem(const ZelMathDirectionf& w, ZelMathDirectionf& u, ZelMathDirectionf& v)
{
    const ZelMathVectorf aside = std::abs(w.x) <= 0.8f ? ZelMathVectorf(1, 0, 0) : ZelMathVectorf(0, 1, 0);
    const ZelMathVectorf across = w ^ aside;
    v = ZelMathDirectionf(across);
    u = ZelMathDirectionf(across ^ w);
}

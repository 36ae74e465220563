#include "kernel/render/ZelBoundingBoxes.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/render/Zel3DOrientedBoundingBoxRender.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/mathematics/ZelMath3x3Matrix.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <algorithm>
#include <cmath>

HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, Zel4x4Matrix& frame, double*& values,
                                       int& valueCount)
{
    double center[3] = {}, largest = 0;
    for (int i = 0; i < 3 * count; ++i) {
        center[i % 3] += double(points[i]) / count;
        largest = std::max(largest, std::abs(double(points[i])));
    }
    ZelMath3x3Matrix scatter;
    for (int point = 0; point < count; ++point)
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                scatter(i, j) += (points[3 * point + i] - center[i]) * (points[3 * point + j] - center[j]);
    const double norm = scatter.InfiniteNorm();
    const double rounding = 1e-7 * largest;
    if (!(norm > rounding * rounding)) return E_FAIL; // all in one place

    ZelMathVector axes[3];
    values = static_cast<double*>(::operator new(3 * sizeof(double)));
    (scatter / norm).EigenVectors(valueCount, values, axes);
    frame = Zel4x4Matrix(ZelMathVectorf(axes[0]), ZelMathVectorf(axes[1]), ZelMathVectorf(axes[2]),
                         ZelMathVectorf(float(center[0]), float(center[1]), float(center[2])));
    return S_OK;
}

HRESULT ZelVizGetOrientedBoundingBox(Zel3DRep* rep, ZelMathPointf& min, ZelMathPointf& max, Zel4x4Matrix& frame)
{
    if (!rep) return S_FALSE;
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        Zel3DOrientedBoundingBoxRender render(ZelSupport::GetPlain());
        rep->Draw(render, 1);
        return render.GetOrientedBoundingBox(min, max, frame);
    });
}

HRESULT ComputeBoundingBoxFromRep(const ZelSupport& support, ZelRep& rep, ZelMathPointf& min, ZelMathPointf& max)
{
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        Zel3DBoundingBoxRender render(support, ZelMathTransformation());
        rep.Draw(render, 1);
        return render.GetBoundingBox(min, max);
    });
}

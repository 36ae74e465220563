#pragma once

#include "kernel/primitives/CurveData.h"
#include "kernel/primitives/Zel3DLineGP.h"

// A line whose curve is known. A file gives it back as a Zel3DLineGP.
class Zel3DLineGPWithCrvParams : public Zel3DLineGP {
    ZEL_CLASS(Zel3DLineGPWithCrvParams, Zel3DLineGP)
    ZEL_VIZ_KIND(Zel3DLineGPWithCrvParams, ZelVizMetaCurve)
    Zel3DLineGPWithCrvParams() = default;
    Zel3DLineGPWithCrvParams(const float* points, int count, int allocationMode, int lineType, const float* parameters)
        : Zel3DLineGP(points, count, allocationMode, lineType), m_curve(parameters, count)
    {
    }

    void Get(float** points, int* count, int* lineType, float** parameters);
    virtual HRESULT GetCrvParams(float** parameters);
    virtual HRESULT GetTangents(float** tangents);
    virtual HRESULT SetTangents(float* tangents, int copy); // 0: taken over

private:
    zel::CurveData m_curve;
};

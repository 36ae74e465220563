#pragma once

#include "kernel/primitives/CurveData.h"
#include "kernel/primitives/Zel3DEdgeGP.h"

// An edge whose curve is known. Files keep its tangents, not the parameters.
class Zel3DEdgeGPWithCrvParams : public Zel3DEdgeGP {
    ZEL_CLASS(Zel3DEdgeGPWithCrvParams, Zel3DEdgeGP)
    ZEL_VIZ_KIND(Zel3DEdgeGPWithCrvParams, ZelVizMetaEdge)
    Zel3DEdgeGPWithCrvParams() = default;
    Zel3DEdgeGPWithCrvParams(Zel3DBoundingGP* first, Zel3DBoundingGP* second, const int* offsets, int count,
                             const float* parameters)
        : Zel3DEdgeGP(first, second, offsets, count), m_curve(parameters, count)
    {
    }

    Zel3DEdgeGP* Clone(Zel3DBoundingGP* first, Zel3DBoundingGP* second) const override;

    using Zel3DEdgeGP::Get;
    void Get(Zel3DBoundingGP** first, Zel3DBoundingGP** second, float** vertices, int** offsets, int* count,
             float** parameters);
    HRESULT GetCrvParams(float** parameters) override;
    HRESULT GetTangents(float** tangents) override;
    HRESULT SetTangents(float* tangents, int copy) override; // 0: taken over

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    explicit Zel3DEdgeGPWithCrvParams(const zel::CurveData& curve) : m_curve(curve) {}

    zel::CurveData m_curve;
};

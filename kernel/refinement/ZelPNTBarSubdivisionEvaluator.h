#pragma once

#include "platform/mathematics/ZelMathVector.h"

namespace zel {
// The refined geometry of one coarse segment, evaluated at the vertices of a bar pattern.
class BarSubdivisionEvaluator {
public:
    virtual ~BarSubdivisionEvaluator() = default;
    // T1 is the unit tangent at P1 towards P2, T2 the one at P2 towards P1.
    virtual void SetParams(float* P1, float* P2, float* T1, float* T2) = 0;
    // n pairs of weights in, three floats out for each; the first and the last point are the ends themselves.
    virtual void Evaluate(unsigned int n, const float* pairs, float* out) = 0;
};
}

// A cubic curve, the same as the border of a triangle patch with these tangents.
class ZelPNTBarSubdivisionEvaluator : public zel::BarSubdivisionEvaluator {
public:
    void SetParams(float* P1, float* P2, float* T1, float* T2) override;
    void Evaluate(unsigned int n, const float* pairs, float* out) override;

private:
    ZelMathVectorf m_p1, m_b1, m_b2, m_p2; // the inner two three times as large
};

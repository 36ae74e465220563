#include "kernel/refinement/ZelPNTBarSubdivisionEvaluator.h"

#include "kernel/refinement/ZelCurveHandle.h"

void ZelPNTBarSubdivisionEvaluator::SetParams(float* P1, float* P2, float* T1, float* T2)
{
    const ZelMathVectorf t1(T1[0], T1[1], T1[2]), t2(T2[0], T2[1], T2[2]);
    m_p1 = {P1[0], P1[1], P1[2]}, m_p2 = {P2[0], P2[1], P2[2]};
    const ZelMathVectorf side = m_p2 - m_p1;
    m_b1 = 3.f * m_p1 + ZelCurveHandle(side, (side * t1) * t1);
    m_b2 = 3.f * m_p2 + ZelCurveHandle(side, (-side * t2) * t2);
}

void ZelPNTBarSubdivisionEvaluator::Evaluate(unsigned int n, const float* pairs, float* out)
{
    for (unsigned int i = 0; i < n; ++i) {
        const float t = pairs[2 * i], s = pairs[2 * i + 1];
        ZelMathVectorf p = ((t * t) * t * m_p1 + (s * s) * s * m_p2) + ((t * t * s) * m_b1 + (t * (s * s)) * m_b2);
        if (i == 0)
            p = m_p1;
        else if (i == n - 1)
            p = m_p2;
        *out++ = p.x, *out++ = p.y, *out++ = p.z;
    }
}

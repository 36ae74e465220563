#pragma once

#include "kernel/hiddenlines/ZelHLROutputMaker.h"

class Zel3DBagRep;
class Zel3DCustomRep;
class Zel3DFilterBagRep;
class ZelGraphicPrimitive;

// Makes reps of an engine's results, to be drawn as any others: a bag for each result in one bag, and in the other one
// each rep that the engine doesn't handle, in its place.
class ZelHLRVisuOutputMaker : public ZelHLROutputMaker {
public:
    void SetBags(Zel3DBagRep* results, Zel3DBagRep* nonHandled); // not owned

    void CreateOutputVectors(int reserved, int count, float* points, const ZelGraphicAttributeSet& attributes,
                             const int lineType, const TessFlag flag) override;
    void CreateOutput2DVectors(int reserved, int count, float* points, const ZelGraphicAttributeSet& attributes,
                               ZelMathPlane plane, const int lineType, const TessFlag flag) override;
    void CreateOutputNurbs(int reserved, int order, float* points, int count, float* knots, int knotCount, float start,
                           float end, float* weights, float* bezierKnots, int bezierKnotCount, ZelMathPlane plane,
                           const ZelGraphicAttributeSet& attributes) override;
    void Add2DGP(ZelGraphicPrimitive* primitive, const ZelGraphicAttributeSet& attributes, ZelMathPlane plane);

    void AddNonHandledRep(int instance) override;
    void AddNonHandledRep(Zel3DRep* rep, const Zel4x4Matrix* matrix) override;
    void StartNewResult() override;
    void StopCurrentResult() override;
    void ActivateFilterOnCurrentResult(ZelVisFilter* filter) override;

private:
    Zel3DBagRep *m_results = nullptr, *m_nonHandled = nullptr;
    Zel3DFilterBagRep* m_result = nullptr; // the current one,
    Zel3DCustomRep* m_lines = nullptr;     // and its lines in space
};

#pragma once

#include "kernel/core/TessFlag.h"

class Zel3DRep;
class Zel4x4Matrix;
class ZelGraphicAttributeSet;
class ZelHLRDisplayList;
class ZelMathPlane;
class ZelVisFilter;

// Takes what an engine has found: results, each with its lines, and the reps that it leaves to others. Line types: 0
// segments, 1 open, 2 closed.
class ZelHLROutputMaker {
public:
    virtual ~ZelHLROutputMaker() = default;
    void SetDisplayList(const ZelHLRDisplayList* displayList) { m_displayList = displayList; } // before indices

    // --- Only within a result ---
    virtual void CreateOutputVectors(int reserved, int count, float* points, const ZelGraphicAttributeSet& attributes,
                                     const int lineType, const TessFlag flag) = 0;
    virtual void CreateOutput2DVectors(int reserved, int count, float* points, const ZelGraphicAttributeSet& attributes,
                                       ZelMathPlane plane, const int lineType, const TessFlag flag) = 0;
    virtual void CreateOutputNurbs(int reserved, int order, float* points, int count, float* knots, int knotCount,
                                   float start, float end, float* weights, float* bezierKnots, int bezierKnotCount,
                                   ZelMathPlane plane, const ZelGraphicAttributeSet& attributes) = 0;

    virtual void AddNonHandledRep(int instance) = 0; // of the display list
    virtual void AddNonHandledRep(Zel3DRep* rep, const Zel4x4Matrix* matrix) = 0;
    virtual void StartNewResult() = 0;
    virtual void StopCurrentResult() = 0;
    virtual void ActivateFilterOnCurrentResult(ZelVisFilter* filter) = 0;

protected:
    const ZelHLRDisplayList* m_displayList = nullptr; // not owned
};

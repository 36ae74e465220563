#include "kernel/hiddenlines/ZelHLRVisuOutputMaker.h"

#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DNurbsGP.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/hiddenlines/ZelHLRDisplayList.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "platform/mathematics/ZelMathPlane.h"

void ZelHLRVisuOutputMaker::SetBags(Zel3DBagRep* results, Zel3DBagRep* nonHandled)
{
    StopCurrentResult();
    m_results = results;
    m_nonHandled = nonHandled;
}

// --- Results ---

void ZelHLRVisuOutputMaker::StartNewResult()
{
    if (!m_results) return;
    m_result = new Zel3DFilterBagRep;
    m_results->AddChild(*m_result);
    m_lines = new Zel3DCustomRep;
    m_result->AddChild(*m_lines);
}

void ZelHLRVisuOutputMaker::StopCurrentResult()
{
    m_result = nullptr;
    m_lines = nullptr;
}

void ZelHLRVisuOutputMaker::ActivateFilterOnCurrentResult(ZelVisFilter* filter)
{
    if (filter && m_result) m_result->AddFilter(filter);
}

void ZelHLRVisuOutputMaker::CreateOutputVectors(int, int count, float* points, const ZelGraphicAttributeSet& attributes,
                                                const int lineType, const TessFlag flag)
{
    if (!m_lines) return;
    auto* const line = new Zel3DLineGP(points, count, 1, lineType);
    line->SetTessStatus(flag);
    m_lines->AddGP(line, attributes);
}

void ZelHLRVisuOutputMaker::CreateOutput2DVectors(int, int count, float* points,
                                                  const ZelGraphicAttributeSet& attributes, ZelMathPlane plane,
                                                  const int lineType, const TessFlag flag)
{
    if (!m_result) return;
    auto* const line = new Zel2DLineGP(points, count, 1, lineType);
    line->SetTessStatus(flag);
    Add2DGP(line, attributes, plane);
}

void ZelHLRVisuOutputMaker::CreateOutputNurbs(int, int order, float* points, int count, float* knots, int knotCount,
                                              float start, float end, float* weights, float* bezierKnots,
                                              int bezierKnotCount, ZelMathPlane plane,
                                              const ZelGraphicAttributeSet& attributes)
{
    if (!m_result) return;
    auto* const curve = new Zel2DNurbsGP(order, points, count, knots, knotCount, start, end, weights, 1);
    if (bezierKnots && bezierKnotCount) curve->SetBezierKnots(bezierKnots, bezierKnotCount);
    Add2DGP(curve, attributes, plane);
}

void ZelHLRVisuOutputMaker::Add2DGP(ZelGraphicPrimitive* primitive, const ZelGraphicAttributeSet& attributes,
                                    ZelMathPlane plane)
{
    if (!m_result) return;
    auto* const custom = new Zel2DCustomRep;
    custom->AddGP(primitive, attributes);
    auto* const drawing = new Zel2DBagRep;
    drawing->AddChild(*custom);
    ZelMathDirection first, second;
    plane.GetDirections(first, second);
    m_result->AddChild(*new Zel2DTo3DRep(drawing, ZelMathPointf(plane.GetOrigin()), ZelMathDirectionf(first),
                                         ZelMathDirectionf(second), Zel2DTo3DRep::Fixed));
}

// --- What is left to others ---

void ZelHLRVisuOutputMaker::AddNonHandledRep(Zel3DRep* rep, const Zel4x4Matrix* matrix)
{
    if (!m_nonHandled || !rep) return;
    auto* const place = new Zel3DBagRep;
    if (matrix) place->SetMatrix(*matrix);
    place->AddChild(*rep);
    m_nonHandled->AddChild(*place);
}

void ZelHLRVisuOutputMaker::AddNonHandledRep(int instance)
{
    if (!m_displayList || instance < 0 || size_t(instance) >= m_displayList->GetInstances().size()) return;
    const ZelHLRInstance& found = *m_displayList->GetInstances()[size_t(instance)];
    if (found.rep->IsA3DRep()) AddNonHandledRep(static_cast<Zel3DRep*>(found.rep), &found.matrix);
}

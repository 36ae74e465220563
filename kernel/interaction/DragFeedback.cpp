#include "kernel/interaction/DragFeedback.h"

#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <cmath>

using namespace zel;

namespace {
constexpr int arrowLength = 15, headLength = 3; // pixels

// In the colour of handles, told from the background.
unsigned int Contrast(unsigned int handle, float background)
{
    return (handle ^ unsigned(background * 255 + 0.5f)) & 0xFF;
}
}

DragFeedback::DragFeedback(ZelVizViewer& viewer, Zel3DViewpoint& viewpoint, Depth depth)
    : m_viewer(viewer.GetLink()), m_viewpoint(ZelRef<Zel3DViewpoint>::Share(&viewpoint)), m_depth(depth),
      m_bag(new Zel3DBagRep), m_path(m_bag.get())
{
    m_bag->SetPickMode(1);
    m_path.SetViewpoint(&viewpoint);
    m_path.SetFurtive(1);
    m_path.SetZBuffer(2);
    viewpoint.AddFurtiveRep(m_bag.get());
}

DragFeedback::~DragFeedback()
{
    if (*m_viewer) (*m_viewer)->UndrawElement(m_path);
    m_viewpoint->RemoveFurtiveRep(m_bag.get());
}

void DragFeedback::Show()
{
    if (*m_viewer) (*m_viewer)->DrawElement(m_path);
}

ZelGraphicAttributeSet DragFeedback::GetLook() const
{
    unsigned int red = 0, green = 0, blue = 0;
    ZelGetHandlesRGB(&red, &green, &blue);
    float r = 0, g = 0, b = 0;
    if (const ZelGraphicWindow* const window = *m_viewer ? (*m_viewer)->GetSupport() : nullptr)
        window->GetBackgroundColor(&r, &g, &b);
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(Contrast(red, r), Contrast(green, g), Contrast(blue, b), 255);
    look.SetGeometryKind(m_depth == Depth::Hidden ? ZelKindEdge : ZelKindNone);
    return look;
}

void DragFeedback::Add(ZelGraphicPrimitive* symbol, const ZelMathPoint& center, float radius, float pixelSize)
{
    auto* const rep = new Zel3DCustomRep(symbol, GetLook());
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(center), radius, pixelSize));
    m_bag->AddChild(*rep);
}

void DragFeedback::AddArrow(const ZelMathPoint& point, const ZelMathVector& direction, int length)
{
    const ZelMathDirectionf way(ZelMathVectorf{direction});
    Add(new Zel3DFixedArrowGP(ZelMathPointf(point), way, length, headLength, 0), point, 0, arrowLength);
}

void DragFeedback::AddArrows(const ZelMathPoint& point, const ZelMathVector& direction)
{
    AddArrow(point, direction, arrowLength);
    AddArrow(point, -direction, arrowLength);
}

void DragFeedback::AddArc(const ZelMathPoint& center, const ZelMathDirection& axis, const ZelMathVector& toPoint)
{
    constexpr float half = float(ZelPI / 4);
    const float radius = float(toPoint.Norm());
    if (!(radius > ZelGetDefaultTolerance().small)) return;
    Add(new Zel3DArcCircleGP(ZelMathPointf(center), ZelMathDirectionf(axis), radius,
                             ZelMathDirectionf(ZelMathVectorf(toPoint)), -half, half, 0),
        center, radius, 0);
    const ZelMathVector aside = (axis ^ toPoint);
    const double c = std::cos(half), s = std::sin(half);
    for (const double side : {1, -1})
        AddArrow(center + c * toPoint + side * s * aside, -s * toPoint + side * c * aside, headLength);
}

#include "kernel/reps/Zel3DAxisSystemRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/settings/ZelVisualizationSettings.h"

using namespace zel;

namespace {
constexpr int planeMargin = 5;
}

Zel3DAxisSystemRep::Zel3DAxisSystemRep() : m_length(ZelGetAxisSystemLength()) { EnterFrames(); }
Zel3DAxisSystemRep::~Zel3DAxisSystemRep() { LeaveFrames(); }

Zel3DAxisSystemRep::Zel3DAxisSystemRep(const ZelMathPointf& point, const ZelMathDirectionf& u,
                                       const ZelMathDirectionf& v)
    : m_form(Plane), m_length(ZelGetAxisSystemLength())
{
    AddGP(new Zel3DFixedPlanGP(point, u, v, float(m_length + planeMargin)), {});
    SetBoundingElement(Zel3DBoundingSphere(point, 0, float(m_length + 1)));
    EnterFrames();
}

Zel3DAxisSystemRep::Zel3DAxisSystemRep(const ZelMathPointf& origin, const ZelMathDirectionf& x,
                                       const ZelMathDirectionf& y, const ZelMathDirectionf& z)
    : m_form(AxisSystem), m_length(ZelGetAxisSystemLength())
{
    AddGP(new Zel3DMarkerGP(origin.Data(), 1, FULLCIRCLE, 1), {});
    for (const auto& [direction, text] : {std::pair{&x, "x"}, {&y, "y"}, {&z, "z"}}) {
        auto* arrow = new Zel3DFixedArrowGP(origin, *direction, m_length, 0, 0);
        arrow->AssociateText(text);
        AddGP(arrow, {});
    }
    for (const auto& [u, v] : {std::pair{&x, &y}, {&y, &z}, {&z, &x}}) {
        auto* plane = new Zel3DFixedPlanGP(origin, *u, *v, float(m_length));
        plane->SetMode(PlaneSymbol::Corner);
        AddGP(plane, {});
    }
    SetBoundingElement(Zel3DBoundingSphere(origin, 0, float(m_length + planeMargin)));
    EnterFrames();
}

void Zel3DAxisSystemRep::FindForm(int length)
{
    constexpr int partCount = 7;
    m_form = GetGPSize() == partCount ? AxisSystem : GetGPSize() == 1 ? Plane : Empty;
    m_length = length;
}

void Zel3DAxisSystemRep::UpdateBeforeFrame()
{
    const int length = ZelGetAxisSystemLength();
    if (length == m_length) return;
    const int planeSize = m_form == AxisSystem ? length : length + planeMargin; // as they were made
    for (int i = 0; i < GetGPSize(); ++i) {
        ZelGraphicPrimitive* gp = GetGP(i);
        if (gp->IsAKindOf(Zel3DFixedArrowGP::MetaObject()))
            static_cast<Zel3DFixedArrowGP*>(gp)->SetSize(length);
        else if (gp->IsAKindOf(Zel3DFixedPlanGP::MetaObject()))
            static_cast<Zel3DFixedPlanGP*>(gp)->SetSize(float(planeSize));
    }
    m_length = length;
    if (!GetBoundingElement().IsUnbounded())
        SetBoundingElement(Zel3DBoundingSphere(GetBoundingElement().center, 0, float(length + planeMargin)));
}

void Zel3DAxisSystemRep::DrawShading(ZelRender& render, int inside)
{
    if (render.GetViewModeWord() & ZelViewContextFilter2) return;
    DrawGPs(render, inside, true);
}

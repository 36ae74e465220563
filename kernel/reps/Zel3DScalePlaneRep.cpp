#include "kernel/reps/Zel3DScalePlaneRep.h"

#include "kernel/core/ZelOwned.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {
constexpr float maxGraduations = 1000;
constexpr int graduationsInGroup = 5; // from one heavy line to the next

float GetValue(float value, float otherwise) { return value > 0 && std::isfinite(value) ? value : otherwise; }
float GetStep(float step, float extent) { return std::max(GetValue(step, 10), extent / maxGraduations); }

ZelGraphicAttributeSet MakeLook(int lineType, int thickness)
{
    ZelGraphicAttributeSet look;
    look.SetColor(ZelColorWhite);
    look.SetLineType(unsigned(lineType));
    look.SetThickness(unsigned(thickness));
    look.SetGeometryKind(ZelKindEdge);
    look.SetPickMode(1);
    return look;
}

// The graduations along one side of the plane. Line 0 runs from the start over the length.
struct Ruler {
    ZelMathVectorf start, extent, length;
    float step;
    int count;

    ZelMathVectorf At(int i) const { return start + extent * float(i) / float(count); }
    void AddLines(Zel3DCustomRep& grid, bool heavy) const;
    void AddNumbers(Zel3DCustomRep& grid) const;
};

void Ruler::AddLines(Zel3DCustomRep& grid, bool heavy) const
{
    std::vector<float> points;
    for (int i = 0; i <= count; ++i) {
        if ((i % graduationsInGroup == 0) != heavy) continue;
        for (const ZelMathVectorf& end : {At(i) + length, At(i)})
            points.insert(points.end(), end.Data(), end.Data() + 3);
    }
    constexpr int dashed = 6;
    if (!points.empty())
        grid.AddGP(new Zel3DLineGP(points.data(), int(points.size() / 3), 1, 0),
                   heavy ? MakeLook(1, 2) : MakeLook(dashed, 1));
}

void Ruler::AddNumbers(Zel3DCustomRep& grid) const
{
    for (int i = 1; i <= count; ++i) {
        ZelUnicodeString number;
        if (number.BuildFromNum(float(i) * step, "%g") < 0) continue;
        const ZelMathVectorf place = At(i) - length / 10; // beside the line
        grid.AddGP(new Zel3DAnnotationTextGP({place.x, place.y, place.z}, number, ZelAnchorBaseCenter, 0, 0),
                   MakeLook(1, 1));
    }
}

// Parallel views show the plane in its scale at any depth: before the scene, which would hide it around the target,
// unless it would be cut away there.
ZelMathPointf FindPlaceInParallel(const ZelSupport& support, Zel3DViewpoint& viewpoint)
{
    const ZelMathPointf target = viewpoint.GetTarget();
    const Zel3DBoundingSphere scene = viewpoint.GetBoundingSphere();
    if (viewpoint.GetClippingMode() != 0 || !scene.IsFinite()) return target;
    const ZelMathVectorf sight = viewpoint.GetSightDirection();
    const ZelMathPointf before = target + sight * std::min((scene.center - target) * sight - scene.radius, 0.0f);
    const float *p = support.GetClippingPoints(), *n = support.GetClippingNormals();
    for (int i = 0; i < support.GetClippingPlaneCount(); ++i, p += 3, n += 3)
        if ((before - ZelMathPointf(p[0], p[1], p[2])) * ZelMathVectorf(n[0], n[1], n[2]) < 0) return target;
    return before;
}

// Where the middle of the plane stands.
ZelMathPointf FindPlace(const ZelSupport& support, Zel3DViewpoint& viewpoint, float inverseScale)
{
    if (!viewpoint.IsPerspective()) return FindPlaceInParallel(support, viewpoint);
    const float density = support.GetPixelDensity();
    const float factor =
        viewpoint.GetScaleFactor(support.GetWidth(), support.GetHeight(), density, support.GetPixelAspect());
    ZelMathPointf target;
    GetVizAssymTarget(viewpoint, target);
    return viewpoint.GetOrigin() +
           ZelMathDirectionf(target - viewpoint.GetOrigin()) * (inverseScale / factor / density);
}
}

Zel3DScalePlaneRep::Zel3DScalePlaneRep(const float scale, const float width, const float height, const float widthStep,
                                       const float heightStep)
    : m_inverseScale(1 / GetValue(scale, 1)), m_width(GetValue(width, 200)), m_height(GetValue(height, 100)),
      m_widthStep(GetStep(widthStep, m_width)), m_heightStep(GetStep(heightStep, m_height)), m_face(new Zel3DCustomRep),
      m_grid(new Zel3DCustomRep)
{
    ZelOwned<Zel3DCustomRep> face(m_face), grid(m_grid); // until they are children
    const ZelMathVectorf x(m_width * m_inverseScale, 0, 0), y(0, m_height * m_inverseScale, 0);
    const ZelMathVectorf corner = (x + y) * -0.5f;

    ZelGraphicAttributeSet look;
    look.SetColorRGBA(66, 102, 85, 128);
    look.SetTransparentMode(1);
    look.SetGeometryKind(ZelKindSkin);
    look.SetPickMode(1);
    const ZelMathVectorf corners[] = {corner, corner + x, corner + x + y, corner + y};
    const float normal[] = {0, 0, 1};
    const int fan[] = {0, 3, 6, 9}, fanSize = 4;
    m_face->AddGP(new Zel3DPlanarFaceGP(corners[0].Data(), 12, normal, nullptr, 0, nullptr, 0, nullptr, fan, 1,
                                        &fanSize, nullptr, 3, ZelCopyVertices | ZelCopyNormals | ZelCopyTextures),
                  look);

    const Ruler across{corner, x, y, m_widthStep, int(m_width / m_widthStep)};
    const Ruler up{corner, y, x, m_heightStep, int(m_height / m_heightStep)};
    for (const Ruler* ruler : {&across, &up})
        if (ruler->count > 0)
            for (const bool heavy : {false, true}) ruler->AddLines(*m_grid, heavy);
    for (const Ruler* ruler : {&across, &up}) ruler->AddNumbers(*m_grid);

    AddChild(*m_face);
    AddChild(*m_grid);
    static_cast<void>(face.release()), static_cast<void>(grid.release());
}

void Zel3DScalePlaneRep::DrawShading(ZelRender& render, int inside)
{
    int insideNow = inside;
    if (!OkToDraw(render, insideNow)) return;
    auto* viewpoint = static_cast<Zel3DViewpoint*>(render.Get3DViewpoint());
    if (!viewpoint || !render.GetSupport()) return;
    render.SetInside(insideNow);

    Zel4x4Matrix placement = viewpoint->GetEyeToModelMatrix();
    placement.SetTranslation(ZelMathVectorf(FindPlace(*render.GetSupport(), *viewpoint, m_inverseScale)));
    if (ZelRender* below = render.PushMatrix(placement)) {
        below->PushReference();
        list<ZelRep> shown;
        if (viewpoint->IsPerspective()) shown.Append(m_face);
        shown.Append(m_grid);
        DrawChildren(shown, *below, insideNow);
        below->PopReference();
        render.PopMatrix(below);
    }
    render.SetInside(inside);
}

void Zel3DScalePlaneRep::ComputeScaleInCylindric(ZelVizViewer* viewer)
{
    Zel3DViewpoint* viewpoint = viewer ? viewer->GetMain3DViewpoint() : nullptr;
    const ZelSupport* support = viewer ? viewer->GetSupport() : nullptr;
    if (!viewpoint || !support) return;
    float width = 0, height = 0;
    viewer->GetGraphicSize(&width, &height);
    const float density = support->GetPixelDensity();
    const float factor = viewpoint->GetScaleFactor(width, height, density, support->GetPixelAspect());
    const float scaling = viewpoint->GetEyeToModelMatrix().scaling;

    constexpr float least = 5e-7f, farFocus = 500; // for a scale that no focus reaches
    const float focus = m_inverseScale > least ? m_inverseScale / (std::abs(scaling) * factor * density) : farFocus;
    if (!std::isfinite(focus) || focus <= ZelGetDefaultTolerance().small) return;
    viewpoint->BeginModification();
    zel::View3D view = viewpoint->GetView();
    if (view.clippingMode == 0) { // else planes stand at distances from the eye
        if (view.focusOfRuler == 0) view.focusBeforeRuler = view.focus;
        view.focusOfRuler = focus;
        view.eye += view.sight * (view.focus - focus); // the target stays, which turns go about
    }
    view.focus = focus;
    view.Orthogonalize();
    viewpoint->SetView(view);
    viewpoint->EndModification(0);
}

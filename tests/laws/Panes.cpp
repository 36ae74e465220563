#include "tests/laws/Panes.h"

#include "examples/viewer/PartBags.h"
#include "examples/viewer/SampleAssembly.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"
#include "kernel/interaction/Zel2DManipulator.h"
#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelTransformationNotifications.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz2DViewer.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <X11/Xutil.h>
#include <X11/extensions/Xcomposite.h>
#include <Xm/DrawingA.h>

// --- Parts ---

Parts::Parts() : scene(MakeSampleAssembly()), drawing(new Zel2DBagRep)
{
    constexpr int assemblies = 2; // levels above the parts
    constexpr auto inSpace = Zel3DManipulator::TranslationOnFacingPlane;
    for (Zel3DBagRep* part : MakePartBags(*scene, assemblies))
        all.push_back(new Zel3DManipulator(this, "Part", part, inSpace, inSpace));
    for (const float x : {-60.0f, -20.0f, 20.0f}) {
        auto* const part = new Zel2DBagRep;
        const float corners[] = {x, -10, x + 30, -10, x + 15, 20};
        const int count = 3;
        auto* const area = new Zel2DPerforatedPolygonRep(1, &count, corners, 1);
        area->SetColor(unsigned(70 + x));
        part->AddChild(*area);
        part->AddChild(*new Zel2DLineRep({x, -20}, {x + 30, -15}));
        drawing->AddChild(*part);
        constexpr auto style = Zel2DManipulator::TranslationOnPlane;
        all.push_back(new Zel2DManipulator(this, "Part", part, style, style));
    }
}

Parts::~Parts()
{
    for (ZelManipulator* part : all) part->Destroy();
    scene->Destroy();
    drawing->Destroy();
}

void Parts::HangMirror()
{
    if (std::exchange(m_hasMirror, true)) return;
    const float corners[] = {0, 90, -30, 120, 90, -30, 120, 90, 60, 0, 90, 60}, normal[] = {0, -1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    scene->AddChild(*new Zel3DMirrorRep(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr));
    Redraw();
}

void Parts::Redraw() const
{
    const list<ZelVizViewer>& viewers = ZelVizViewer::GetViewerClassList();
    for (int i = 0; i < viewers.Count(); ++i) viewers[i]->Draw();
}

void Parts::Light(ZelManipulator& part, bool on) const
{
    part.GetRep()->SetHighlightMode(on, 1);
    Redraw();
}

std::string Parts::GetLit() const
{
    std::string lit;
    for (size_t i = 0; i < all.size(); ++i)
        if (all[i] != selected && all[i]->GetRep()->GetGraphicAttributes().IsHighlighted())
            lit += std::to_string(i) + " ";
    return lit;
}

void Parts::AnalyseNotification(ZelCommand* from, ZelNotification* step)
{
    auto& part = static_cast<ZelManipulator&>(*from);
    if (step->IsAKindOf(ZelPreactivate::MetaObject())) return Light(part, true);
    if (step->IsAKindOf(ZelEndPreactivate::MetaObject())) return Light(part, &part == selected);
    if (step->IsAKindOf(ZelActivate::MetaObject())) {
        if (selected && selected != &part) Light(*selected, false);
        selected = &part;
        return Light(part, true);
    }
    if (const auto move = ZelRef<ZelBaseUnknown>::Take(
            part.SendCommandSpecificObject(ZelTransformationNotification::ClassName(), step))) {
        const auto& motion = static_cast<ZelTransformationNotification&>(*move).GetTransformation();
        auto& bag = static_cast<Zel3DBagRep&>(*part.GetRep());
        Zel4x4Matrix above, back; // from where the part stands to the scene
        for (const ZelRep* rep = bag.GetRepParents(0); rep; rep = rep->GetRepParents(0))
            if (const auto* parent = dynamic_cast<const Zel3DBagRep*>(rep); parent && parent->GetMatrix())
                above *= *parent->GetMatrix();
        above.GetInvertedMatrix(back);
        const Zel4x4Matrix place = bag.GetMatrix() ? *bag.GetMatrix() : Zel4x4Matrix();
        const ZelMathVectorf way(ZelMathVector(motion * ZelMathPoint()));
        bag.SetMatrix(place * Zel4x4Matrix(back * way));
        moved += way;
        Redraw();
    } else if (const auto move2D = ZelRef<ZelBaseUnknown>::Take(
                   part.SendCommandSpecificObject(ZelTransformation2DNotification::ClassName(), step))) {
        const ZelMathPoint2D way =
            static_cast<ZelTransformation2DNotification&>(*move2D).GetTransformation() * ZelMathPoint2D();
        auto& bag = static_cast<Zel2DBagRep&>(*part.GetRep());
        Zel3x3Matrix place = bag.GetMatrix() ? *bag.GetMatrix() : Zel3x3Matrix();
        place.m[2][0] += float(way.x);
        place.m[2][1] += float(way.y);
        moved += ZelMathVectorf(float(way.x), float(way.y), 0);
        bag.SetMatrix(place);
        Redraw();
    }
}

// --- Pane ---

Pane::Pane(Desktop& desktop, Parts& parts, bool is3D) : m_desktop(desktop), m_parts(parts), m_is3D(is3D)
{
    m_shell = XtVaAppCreateShell("laws", "Laws", applicationShellWidgetClass, desktop.display, XtNwidth, Width,
                                 XtNheight, Height, nullptr);
    m_area = XtVaCreateManagedWidget("area", xmDrawingAreaWidgetClass, m_shell, XmNmarginWidth, 0, XmNmarginHeight, 0,
                                     XmNresizePolicy, XmRESIZE_NONE, nullptr);
    XtRealizeWidget(m_shell);
    XCompositeRedirectWindow(desktop.display, XtWindow(m_shell), CompositeRedirectAutomatic);
    if (is3D)
        viewer = ZelRef<ZelVizViewer>::Take(new ZelViz3DViewer("Viewer", Width, Height, 0));
    else
        viewer = ZelRef<ZelVizViewer>::Take(new ZelViz2DViewer("Viewer", Width, Height, 0));
    viewer->SetCursorHandler(this);
    viewer->SetStatusBarHandler(this);
    viewer->SetLocalTransformation(1);
    viewer->Create(m_area);
    viewer->SetViewMode(ZelViewMaterials, 1);
    if (is3D) static_cast<ZelViz3DViewer&>(*viewer).SetAxisPickable(1);
    viewer->SetInfiniteEnvironment("Default");
    viewer->AddRep(parts.scene);
    viewer->AddRep(parts.drawing);
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {-0.5f, 0.7f, -0.75f}, {0, 0, 1});
    const zel::Screen s = viewer->GetSupport()->GetScreen();
    viewer->GetMain3DViewpoint()->Reframe(s.width, s.height, s.density, s.aspect);
    viewer->GetMain2DViewpoint()->SetOrigin({-50, -50});
    viewer->GetMain2DViewpoint()->SetZoom(0.4f);
    user = std::make_unique<User>(desktop, *viewer);
    desktop.Settle();
}

Pane::~Pane()
{
    viewer = {};
    XtDestroyWidget(m_shell);
    m_desktop.RunFor(10); // others may be in motion
}

void Pane::Set(const Setting& setting)
{
    setting(*this);
    m_settings.push_back(setting);
}

void Pane::SetSize(int newWidth, int newHeight)
{
    width = newWidth;
    height = newHeight;
    XtVaSetValues(m_shell, XtNwidth, width, XtNheight, height, nullptr);
    m_desktop.RunFor(10); // the view may be in motion
    viewer->Resize(float(width), float(height));
    viewer->Draw();
}

void Pane::SetShadows(bool on)
{
    ZelGraphicWindow& window = *viewer->GetSupport();
    constexpr ZelVisShadowVersion soft{5};
    window.SetShadowVersion(soft);
    const list<ZelRep>& reps = *m_parts.scene->GetChildren();
    for (int i = 0; i < reps.Count(); ++i) window.AddShadowingLight(dynamic_cast<Zel3DLightSourceRep*>(reps[i]));
    window.SetShadowOnFlag(on);
    viewer->Draw();
}

ZelViz3DViewer* Pane::Get3D() const { return dynamic_cast<ZelViz3DViewer*>(viewer.Get()); }

Picture Pane::Grab() const
{
    m_desktop.Settle();
    XImage* const image = XGetImage(m_desktop.display, viewer->GetSupport()->GetWindow(), 0, 0, unsigned(width),
                                    unsigned(height), AllPlanes, ZPixmap);
    Picture picture{width, height, {}};
    for (int i = 0; image && i < width * height; ++i)
        picture.pixels.push_back(uint32_t(XGetPixel(image, i % width, i / width)) & 0xFFFFFF);
    if (image) XDestroyImage(image);
    return picture;
}

bool Pane::IsAtRest() const
{
    return !viewer->GetMain3DViewpoint()->IsAnimated() && !viewer->GetMain2DViewpoint()->IsAnimated();
}

std::unique_ptr<Pane> Pane::MakeAnew() const
{
    auto window = std::make_unique<Pane>(m_desktop, m_parts, m_is3D);
    for (const Setting& setting : m_settings) window->Set(setting);
    ZelVizViewer& other = *window->viewer;
    if (viewer->GetMainViewpoint()->Is3D() != other.GetMainViewpoint()->Is3D())
        other.SetMainViewpoint(viewer->GetMainViewpoint()->Is3D()
                                   ? static_cast<ZelViewpoint*>(other.GetMain3DViewpoint())
                                   : other.GetMain2DViewpoint());
    other.GetMain3DViewpoint()->SetView(viewer->GetMain3DViewpoint()->GetView());
    other.GetMain2DViewpoint()->SetOrigin(viewer->GetMain2DViewpoint()->GetOrigin());
    other.GetMain2DViewpoint()->SetZoom(viewer->GetMain2DViewpoint()->GetZoom());
    m_desktop.Settle();
    return window;
}

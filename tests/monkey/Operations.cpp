#include "tests/monkey/Operations.h"

#include "examples/viewer/SampleAssembly.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisDynamicRenderingQualityData.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/interaction/Zel3DIndicator.h"
#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisuAnimation.h"
#include "platform/commands/ZelCleaner.h"
#include "tests/monkey/Scene.h"
#include "tests/monkey/Views.h"

#include <X11/StringDefs.h>

#include <cmath>

namespace {
// Hears what manipulators tell.
struct Father : ZelCommand {
    void AnalyseNotification(ZelCommand*, ZelNotification*) override
    {
        ++counts.notifications;
        if (Maybe(10)) Meddle();
    }
};
std::vector<ZelManipulator*> manipulators; // they outlive their reps

ZelManipulator* MakeManipulator(Father& father, Zel3DRep& rep)
{
    if (Maybe(50)) return new ZelManipulator(&father, "m", &rep);
    const auto style = Zel3DManipulator::ManipulationStyle(OneOf(7));
    return new Zel3DManipulator(&father, "m", &rep, style, Zel3DManipulator::TranslationOnFacingPlane);
}

// The user draws them with the mouse.
void SelectWithTraps(View& view, Father& father)
{
    if (!view.indicator) {
        view.indicator = new Zel3DIndicator(&father, "Selection", *view.viewer->GetMain3DViewpoint());
        view.viewer->SetIndicator(view.indicator, ZelViewerPlacement(OneOf(2)));
    }
    view.indicator->SetMultiSelBehavior(OneOf(5));
    view.indicator->SetTrapStyle(unsigned(1 + OneOf(3)));
    if (Maybe(20)) view.EndIndicator();
}

void ChangeSettings()
{
    using Set = void (*)(int);
    static const Set sets[] = {ZelSetBorderEdgesMode,
                               ZelSetBorderEdgesThickness,
                               ZelSetAllZBufferElementMode,
                               ZelSetAntiAliasingMode,
                               ZelSetFullSceneAntiAliasingMode,
                               ZelSetStereoMode,
                               ZelSetPreSelectionMode,
                               ZelSetNoZBufferSelectionMode,
                               ZelSetBoundingBoxSelectionMode,
                               ZelSetOcclusionCullingMode,
                               ZelSet3DAccuracyMode,
                               ZelSetTransparencyMode,
                               ZelSetMinimumFPSMode,
                               ZelSetIsoparGeneration,
                               ZelSetTwoSideLightingMode,
                               ZelSetBackFaceCullingMode,
                               ZelSetLightViewerMode,
                               ZelSetHaloMode,
                               ZelSetAccuratePickingMode,
                               ZelSetAmbientActivation,
                               ZelSetOpaqueFaces,
                               ZelSetOutline,
                               ZelSetHiddenEdgeMode,
                               ZelSetUndoMode,
                               ZelSetAnimationEdgeMode,
                               ZelSetColorBackgroundMode,
                               ZelSetViewpointAnimationMode,
                               ZelSetGravity,
                               ZelSetDisplayCurrentScale,
                               ZelSetLineicWqsMode};
    switch (OneOf(12)) {
    case 0: ZelSet3DProportionnalAccuracy(Between(0.01f, 10)); break;
    case 1: ZelSet3DFixedAccuracy(Between(0.01f, 10)); break;
    case 2: ZelSetStaticLOD(Between(0, 10)); break;
    case 3: ZelSetDynamicLOD(Between(0, 10)); break;
    case 4: ZelSetStaticCull(OneOf(10)); break;
    case 5: ZelSetDynamicCull(OneOf(10)); break;
    case 6: ZelSetAxisSystemLength(OneOf(50)); break;
    case 7: ZelSetNumberOfMinimumFPS(1 + OneOf(50)); break;
    case 8: ZelSetPickingWindowSize(1 + OneOf(60)); break;
    case 9: ZelInitializeVisualizationRepository(OneOf(3), OneOf(6)); break;
    default: sets[OneOf(int(std::size(sets)))](OneOf(5)); break;
    }
}

class Turn : public ZelVisuAnimation {
public:
    Turn(Zel3DViewpoint* viewpoint)
        : ZelVisuAnimation(0.05f, Maybe(50), 2, 0), m_viewpoint(ZelRef<Zel3DViewpoint>::Share(viewpoint))
    {
    }
    void GoToStep() override { m_viewpoint->SetAngle(10 + GetValue() / 5); }

private:
    ZelRef<Zel3DViewpoint> m_viewpoint;
};
}

void EndManipulators()
{
    for (ZelManipulator* manipulator : std::exchange(manipulators, {})) manipulator->Destroy();
}

std::vector<Operation> MakeOperations(Desktop& desktop)
{
    const auto father = ZelRef<Father>::Take(new Father);
    return {
        {"add", 14,
         [] {
             Zel3DBagRep* const bag = bags.Any();
             for (int i = 0; i < 3 && reps.all.size() < 500; ++i) {
                 Zel3DRep* const rep = reps.Add(MakeRep());
                 if (bag && bag != rep && Maybe(85))
                     bag->AddChild(*rep);
                 else if (View* v = AnyView())
                     v->viewer->AddRep(rep);
             }
         }},
        {"share", 3,
         [] { // a second place for a rep
             Zel3DBagRep* const bag = bags.Any();
             Zel3DRep* const rep = reps.Any();
             if (bag && rep && static_cast<Zel3DRep*>(bag) != rep && rep->GetNbParents() < 3) bag->AddChild(*rep);
         }},
        {"add2d", 5,
         [] {
             Zel2DBagRep* const bag = bags2D.Any();
             if (drawings.all.size() > 200) return;
             Zel2DRep* const rep = drawings.Add(MakeDrawing());
             if (bag && bag != rep && Maybe(85))
                 bag->AddChild(*rep);
             else if (View* v = AnyView())
                 v->viewer->AddRep(rep);
         }},
        {"destroy", 8,
         [] {
             Zel3DRep* const rep = reps.Any();
             if (rep && (!rep->GetChildren() || Maybe(8))) rep->Destroy(); // a bag takes its children with it
         }},
        {"destroy2d", 3,
         [] {
             Zel2DRep* const rep = drawings.Any();
             if (rep && (!rep->GetChildren() || Maybe(8))) rep->Destroy();
         }},
        {"remove", 5,
         [] {
             Zel3DRep* const rep = reps.Any();
             if (rep && rep->GetNbParents())
                 if (ZelRep* parent = rep->GetRepParents(OneOf(rep->GetNbParents()))) parent->RemoveChild(*rep);
         }},
        {"attributes", 20,
         [] {
             if (Zel3DRep* rep = reps.Any()) ChangeAttributes(*rep);
         }},
        {"attributes2d", 6,
         [] {
             if (Zel2DRep* rep = drawings.Any()) ChangeAttributes(*rep);
         }},
        {"modes", 5,
         [] {
             Zel3DRep* const rep = reps.Any();
             if (!rep) return;
             switch (OneOf(5)) {
             case 0: rep->SetLayerNumber(OneOf(20)); break;
             case 1: rep->SetViewMode(1 << OneOf(16), OneOf(2), OneOf(2)); break;
             case 2: rep->SetRepPickMode(1 << OneOf(4), OneOf(2)); break;
             case 3: rep->SetMaterialInheritance(OneOf(4)); break;
             case 4: rep->SetInvalid(); break;
             }
         }},
        {"material", 5,
         [] {
             Zel3DRep* const rep = reps.Any();
             if (!rep) return;
             if (Maybe(20))
                 rep->SetGraphicMaterial(nullptr);
             else
                 rep->SetGraphicMaterial(MakeMaterial());
             if (ZelGraphicMaterial* m = rep->GetGraphicMaterial(); m && Maybe(30)) {
                 m->SetColor(ZelColorDiffuse, Between(0, 1), Between(0, 1), Between(0, 1));
                 if (Zel3DRep* other = reps.Any()) other->SetGraphicMaterial(m);
             }
         }},
        {"matrix", 10,
         [] {
             Zel3DBagRep* const bag = bags.Any();
             if (!bag) return;
             if (Maybe(15))
                 bag->ResetMatrix();
             else {
                 Zel4x4Matrix m(Vector(40));
                 const float a = Between(0, 6), s = Between(0.5f, 2);
                 m.m[0][0] = m.m[1][1] = s * std::cos(a);
                 m.m[0][1] = s * std::sin(a);
                 m.m[1][0] = -s * std::sin(a);
                 bag->SetMatrix(m);
             }
         }},
        {"matrix2d", 3,
         [] {
             if (Zel2DBagRep* const bag = bags2D.Any()) {
                 Zel3x3Matrix m;
                 m.m[2][0] = Between(-30, 30);
                 m.m[2][1] = Between(-30, 30);
                 bag->SetMatrix(m);
             }
         }},
        {"cylinder", 3,
         [] {
             if (Zel3DCylinderRep* c = cylinders.Any()) {
                 const ZelMathPointf a = Point(), b = Point();
                 c->Modify(a, b, Between(1, 12), nullptr);
             }
         }},
        {"line", 3,
         [] {
             if (Zel3DLineRep* l = lines.Any()) {
                 const ZelMathPointf a = Point(), b = Point();
                 l->Modify(a, b);
             }
         }},
        {"light", 3,
         [] {
             Zel3DLightSourceRep* const l = lights.Any();
             if (!l) return;
             switch (OneOf(4)) {
             case 0: l->SetLocationParameters(Point(200), Direction()); break;
             case 1: l->SetType(ZelLightSourceType(OneOf(3))); break;
             case 2: l->SetSpotLightParameters(Between(10, 90), Between(0, 10)); break;
             case 3: {
                 const float c[] = {Between(0, 1), Between(0, 1), Between(0, 1), 1};
                 l->SetColorParameters(c, c, c);
                 break;
             }
             }
         }},
        {"mirror", 2,
         [] {
             Zel3DMirrorRep* const m = mirrors.Any();
             if (!m) return;
             if (Maybe(50))
                 m->SetBlurring(Between(0, 2), unsigned(OneOf(4)));
             else if (Maybe(50))
                 m->EmptyMirroredRep();
             else if (Zel3DRep* rep = reps.Any(); rep && rep != m) {
                 ZelRepPath path;
                 path.AddRep(rep, 0);
                 m->AddMirroredRep(path);
             }
         }},
        {"solid", 10,
         [] {
             ZelSurfacicRep* const s = solids.Any();
             if (!s) return;
             switch (OneOf(9)) {
             case 0: s->SetEditMode(OneOf(2)); break;
             case 1: s->StripGeometry(); break;
             case 2: s->ExplodeGeometry(); break;
             case 3: {
                 ZelGraphicAttributeSet set;
                 set.SetColorRGBA(unsigned(OneOf(256)), 0, 0, unsigned(OneOf(256)));
                 set.SetTransparentMode(unsigned(OneOf(2)));
                 if (s->GeomNumberOfFaces()) s->SetGeomFaceAttribut(OneOf(s->GeomNumberOfFaces()), set);
                 break;
             }
             case 4: {
                 ZelGraphicAttributeSet set;
                 set.SetColor(unsigned(OneOf(250)));
                 s->SetGeomEdgesAttribut(set);
                 break;
             }
             case 5: {
                 const float points[] = {0, 0, 0, Between(0, 30), Between(0, 30), 0};
                 s->AddGeomElt(ZelGeomType(OneOf(8)), new Zel3DLineGP(points, 2, 1, 0), nullptr);
                 break;
             }
             case 6:
                 if (s->GeomNumberOfFaces()) s->ReallocateFace(unsigned(OneOf(s->GeomNumberOfFaces())));
                 break;
             case 7:
                 if (s->GeomNumberOfFaces() && s->GeomNumberOfFaces() < 30) {
                     Zel3DFaceGP* f = s->GeomFace(OneOf(s->GeomNumberOfFaces()));
                     if (f) s->AddGeomFace(f->Clone(), new ZelGraphicAttributeSet);
                 }
                 break;
             case 8: s->SetPickMode(0); break;
             }
         }},
        {"filter", 4,
         [] {
             Zel3DFilterBagRep* const bag = filterBags.Any();
             if (!bag) return;
             static unsigned char visible[1024];
             switch (OneOf(4)) {
             case 0: {
                 for (auto& v : visible) v = (unsigned char)Maybe(85);
                 ZelVisLayerFilter* f = ZelVisLayerFilter::Create(visible, ZelVisFilterMergeMode(OneOf(4)));
                 bag->AddFilter(f);
                 f->Release();
                 break;
             }
             case 1: {
                 ZelVisClippingSectionsFilter* f = ZelVisClippingSectionsFilter::Create();
                 const ZelMathPointf anchor = Point(10);
                 ZelVisClippingProfile* profile = ZelVisClippingProfile::Create(anchor, Direction(), OneOf(2));
                 const float points[] = {Between(-40, 0), Between(-40, 40), 0, Between(0, 40), Between(-10, 10), 0,
                                         Between(0, 40),  Between(-40, 40), 0};
                 profile->SetPolygon(2 + OneOf(2), points);
                 f->AddClippingGeom(profile);
                 profile->Release();
                 bag->AddFilter(f);
                 f->Release();
                 break;
             }
             case 2: bag->EmptyFilters(); break;
             case 3: bag->UpdateLayerFilter(visible); break;
             }
         }},
        {"open", 4, [&desktop] { OpenView(desktop); }},
        {"close", 3,
         [] {
             if (View* v = AnyView(); v && views.size() > 1) CloseView(v, Maybe(40));
         }},
        {"viewmode", 8,
         [] {
             WITH_VIEW viewer->SetViewMode(1 << OneOf(20), OneOf(2));
             if (Maybe(60)) viewer->SetViewMode(ZelViewFaces | ZelViewMaterials | ZelViewEdges, 1);
         }},
        {"viewerrep", 5,
         [] {
             WITH_VIEW
             Zel3DRep* const rep = reps.Any();
             Zel2DRep* const drawing = drawings.Any();
             switch (OneOf(8)) {
             case 0:
                 if (rep) viewer->AddRep(rep);
                 break;
             case 1:
                 if (rep) viewer->RemoveRep(rep);
                 break;
             case 2:
                 if (rep) viewer->AddRepFurtive(rep);
                 break;
             case 3:
                 if (rep) viewer->RemoveRepFurtive(rep);
                 break;
             case 4:
                 if (drawing) viewer->AddRep(drawing);
                 break;
             case 5:
                 if (drawing) viewer->RemoveRep(drawing);
                 break;
             case 6:
                 if (drawing) viewer->AddRepFurtive(drawing);
                 break;
             case 7:
                 if (rep) {
                     viewer->RemoveReps(rep);
                     viewer->EndRemoveReps();
                 }
                 break;
             }
         }},
        {"camera", 14,
         [] {
             WITH_VIEW
             Zel3DViewpoint* const vp = viewer->GetMain3DViewpoint();
             if (!vp) return;
             switch (OneOf(20)) {
             default: viewer->Reframe(); break;
             case 1: viewer->ZoomIn(); break;
             case 2: viewer->ZoomOut(); break;
             case 3: {
                 const ZelMathPointf e = Point(150);
                 vp->Set(e, Direction(), Direction());
                 break;
             }
             case 4: vp->SetAngle(Between(1, 80)); break;
             case 5: vp->SetProjectionType(ZelProjectionType(OneOf(2))); break;
             case 6: viewer->DisplayPreviousViewpoint(); break;
             case 7: viewer->DisplayNextViewpoint(); break;
             case 8: vp->StartAnimation(nullptr); break;
             case 9:
                 if (vp->IsAnimated()) vp->StopAnimation(nullptr);
                 break;
             case 10: vp->Rotate(Vector(1), Point(10)); break;
             case 11:
                 viewer->SetMainViewpoint(Maybe(50) ? static_cast<ZelViewpoint*>(viewer->GetMain2DViewpoint()) : vp);
                 break;
             case 12: viewer->RestoreLastMainViewpoint(); break;
             case 13:
                 if (w.GetWidget()) {
                     auto* animation = new Turn(vp);
                     ZelVisuAnimationWeakRef* weak = animation->GetWeakRef();
                     w.AddAnimation(weak);
                     weak->Release();
                 }
                 break;
             }
         }},
        {"viewpoint", 3,
         [] {
             WITH_VIEW
             if (v->extra) {
                 if (Maybe(50))
                     viewer->SetMainViewpoint(v->extra.Get());
                 else {
                     viewer->RemoveViewpoint(v->extra.Get());
                     v->extra->Release();
                     v->extra = {};
                 }
             } else {
                 v->extra = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
                 v->extra->AddRef();
                 viewer->AddViewpoint(v->extra.Get(), ZelViewerPlacement(OneOf(2)));
                 if (Zel3DRep* rep = bags.Any()) v->extra->AddRep(rep);
             }
         }},
        {"support", 10,
         [] {
             WITH_VIEW
             switch (OneOf(20)) {
             case 0: w.SetShadowMode(ZelVisShadowMode(OneOf(5))); break;
             case 1: w.AddShadowingLight(lights.Any()); break;
             case 2: w.RemoveShadowingLight(lights.Any()); break;
             case 3: w.ActivateMirroring(OneOf(2)); break;
             case 4: w.UpdateMirroring(); break;
             case 5: w.SetStereoMode(OneOf(2), Between(0, 1)); break;
             case 6: w.SetOcclusionMode(short(OneOf(2))); break;
             case 7: w.SetModelSag(Between(0, 10)); break;
             case 8: w.SetLevelOfDetailWord(unsigned(choices())); break;
             case 9: w.SetBackgroundColor(Between(0, 1), Between(0, 1), Between(0, 1)); break;
             case 10: w.SetGlobalAmbientLight(Between(0, 1), Between(0, 1), Between(0, 1)); break;
             case 11: w.SetNbJitteringSamples(OneOf(5)); break;
             case 12: w.SetFogMode(OneOf(2)); break;
             case 13: {
                 const float p[] = {0, 0, 0}, n[] = {Between(-1, 1), 0.5f, Between(-1, 1)};
                 w.AddClippingPlane(1, p, n, OneOf(3));
                 break;
             }
             case 14: w.RemoveClippingPlane(); break;
             case 15: w.SetSeeThruMode(unsigned(OneOf(2))); break;
             case 16: w.SetMultiThreadCullingMode(OneOf(6) - 1); break;
             case 17: w.SetLightViewFitting(ZelVisLightViewFittingMode(OneOf(3))); break;
             case 18: w.ActivateSprites(OneOf(2)); break;
             case 19: w.SetModelCullingSize(OneOf(20)); break;
             }
         }},
        {"box", 1,
         [] {
             WITH_VIEW
             const float p[18] = {-50, 0, 0, 50, 0, 0, 0, -50, 0, 0, 50, 0, 0, 0, -50, 0, 0, 50};
             const float n[18] = {1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1};
             Maybe(50) ? viewer->AddCullingBox(6, p, n) : viewer->RemoveCullingBox();
         }},
        {"resize", 6,
         [] {
             WITH_VIEW
             const int width = 1 + OneOf(500), height = 1 + OneOf(400);
             if (Maybe(50))
                 viewer->Resize(float(width), float(height));
             else if (v->shell)
                 XtVaSetValues(v->shell, XtNwidth, width, XtNheight, height, nullptr);
         }},
        {"cover", 5,
         [] {
             WITH_VIEW
             if (!v->shell) return;
             switch (OneOf(5)) {
             case 0: XRaiseWindow(XtDisplay(v->shell), XtWindow(v->shell)); break;
             case 1: XLowerWindow(XtDisplay(v->shell), XtWindow(v->shell)); break;
             case 2: XtUnmapWidget(v->shell); break;
             case 3: XtMapWidget(v->shell); break;
             case 4:
                 if (w.GetWidget() && XtIsRealized(w.GetWidget()))
                     XClearArea(XtDisplay(v->shell), XtWindow(w.GetWidget()), 0, 0, 0, 0, True);
                 break;
             }
         }},
        {"draw", 12,
         [&desktop] {
             WITH_VIEW viewer->Draw();
             if (Maybe(50)) desktop.RunFor(5);
         }},
        {"drawnow", 4,
         [] {
             WITH_VIEW if (Maybe(50)) w.DoDrawJob();
             else ZelVisualizationScheduler::GetInstance()->DoDrawJob();
         }},
        {"pick", 12, [] { WITH_VIEW v->Pick(); }},
        {"undraw", 4,
         [] {
             WITH_VIEW
             if (v->drawn.empty()) return;
             const ZelRef<ZelRepPath> path = v->drawn.back();
             v->drawn.pop_back();
             if (Maybe(70)) viewer->UndrawElement(*path);
             if (Maybe(20)) viewer->GetMain3DViewpoint()->EmptyHighlightBag();
         }},
        {"input", 16, [] { WITH_VIEW v->Act(); }},
        {"settings", 5, [] { ChangeSettings(); }},
        {"manipulator", 12,
         [father] {
             Zel3DRep* const rep = Maybe(50) ? static_cast<Zel3DRep*>(bags.Any()) : reps.Any();
             if (!rep) return;
             if (ZelManipulator* m = rep->GetManipulator()) {
                 if (Maybe(25)) {
                     std::erase(manipulators, m);
                     m->Destroy();
                 } else if (Zel3DRep* other = reps.Any())
                     m->AddRepToManipulate(other);
             } else
                 manipulators.push_back(MakeManipulator(*father, *rep));
         }},
        {"selection", 3, [father] { WITH_VIEW SelectWithTraps(*v, *father); }},
        {"grab", 1,
         [] {
             WITH_VIEW ZelRef<ZelPixelImage>::Take(w.GrabPixelImage(0, 0, 1 + OneOf(100), 1 + OneOf(100), nullptr, 0));
         }},
        {"viewlights", 1,
         [] {
             WITH_VIEW
             if (Maybe(30))
                 viewer->SetLightSourceReps(new Zel3DLightSourceRep, Maybe(50) ? new Zel3DLightSourceRep : nullptr);
             viewer->UpdateLights(nullptr);
             viewer->UpdateActiveLightSource();
         }},
        {"assembly", 1,
         [] {
             static int made = 0;
             if (made > 3) return;
             ++made;
             Zel3DBagRep* const all = MakeSampleAssembly(1);
             bags.Add(all);
             reps.Add(all);
             if (Zel3DBagRep* bag = bags.Any(); bag && bag != all) bag->AddChild(*all);
         }},
        {"clean", 2, [] { ZelCleaner::Flush(); }},
        {"wall", 2,
         [] {
             WITH_VIEW
             View* const other = AnyView();
             if (!other || other == v || !other->viewer->GetSupport()) return;
             ZelGraphicWindow& slave = *other->viewer->GetSupport();
             if (w.GetNbSlaveWindow()) {
                 ZelGraphicWindow* s = w.GetSlaveWindow(0);
                 s->SetVirtualWindow(nullptr);
                 w.RemoveSlaveWindow(s);
             } else if (!slave.GetSlaveMode() && !w.GetVirtualWindow()) {
                 w.AddSlaveWindow(&slave);
                 slave.SetVirtualWindow(&w);
                 slave.SetWallMode(OneOf(2));
             }
         }},
        {"quality", 2,
         [] {
             WITH_VIEW
             ZelVisDynamicRenderingQualityData quality;
             w.SetDynamicRenderingQuality(quality);
             w.SetMotion(OneOf(2));
             if (Maybe(30)) w.StartTimer();
             if (Maybe(30)) w.StopTimer();
         }},
        {"clone", 2,
         [] {
             WITH_VIEW
             Zel3DViewpoint* const vp = viewer->GetMain3DViewpoint();
             const auto copy =
                 ZelRef<ZelViewpoint>::Take(Maybe(50) ? static_cast<ZelViewpoint*>(vp->Clone()) : vp->FullClone());
             copy->Reframe(100, 100, 3, 1);
             w.DrawSceneDirectly(Maybe(50) ? copy.Get() : nullptr, short(OneOf(2)));
         }},
        {"sprites", 1,
         [] {
             WITH_VIEW
             w.ResetSpritesList();
             Zel3DRep* const rep = reps.Any();
             if (!rep || Maybe(40)) return;
             list<ZelRepPath> paths;
             auto* path = new ZelRepPath(viewer->GetMain3DViewpoint());
             path->AddRep(rep, 0);
             paths.Append(path);
             w.SetSpritesList(paths);
             w.SetUpdateSpritesMapsFlag(1);
         }},
        {"delayed", 2,
         [] {
             WITH_VIEW
             static unsigned long last = 0;
             static ZelRef<ZelGraphicWindow> of;
             if (last && of && Maybe(50)) {
                 of->CancelDelayedCall(last);
                 last = 0;
                 of = {};
                 return;
             }
             if (last) return;
             of = ZelRef<ZelGraphicWindow>::Share(&w);
             last = w.SetDelayedCall(unsigned(OneOf(50)), v,
                                     static_cast<ZelGraphicWindow::DelayedOperation>(&View::OnDelay), nullptr);
             v->AddRef(); // given back by nobody: the call may still come
         }},
        {"burst", 6,
         [] { // no events in between: several frames of one window are in flight
             for (int i = 0, n = 2 + OneOf(12); i < n; ++i) {
                 for (const auto& view : views)
                     if (Maybe(70)) view->viewer->Draw();
                 ZelVisualizationScheduler::GetInstance()->DoDrawJob();
                 if (Maybe(60)) Meddle();
                 if (views.empty()) return;
             }
         }},
        {"indicator", 1, [] { WITH_VIEW viewer->GetMain3DViewpoint()->AttachDefaultIndicator(); }},
        {"empty", 1,
         [] {
             Zel3DBagRep* const bag = bags.Any();
             if (!bag || !Maybe(20)) return;
             const list<ZelRep>& children = *bag->GetChildren(); // those of an assembly are known to nobody else
             for (int i = 0; i < children.Count(); ++i) reps.Add(static_cast<Zel3DRep*>(children[i]));
             bag->Empty();
         }},
        {"sort", 1,
         [] {
             if (Zel3DBagRep* bag = bags.Any()) bag->SortGraphicAttributeSet();
         }},
    };
}

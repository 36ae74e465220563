// What a culling walk leaves out because somebody asked for it.
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DMarkerGP.h"
#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/render/ZelHardOcclusionMapCullingRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <set>

using namespace zel;

namespace {
using Op = DisplayListOpcode;

class LeftOutElements : public testing::Test {
protected:
    template<class Viewpoint, class Rep> void Show(Viewpoint* viewpoint, Rep* rep)
    {
        viewpoint->AddRep(rep);
        support.AddViewpoint(viewpoint, 1);
    }
    template<class Viewpoint, class Rep> void End(Viewpoint* viewpoint, Rep* rep)
    {
        support.RemoveViewpoint(viewpoint);
        viewpoint->RemoveRep(rep);
        viewpoint->Release();
        rep->Destroy();
    }
    // The elements that were recorded of these kinds.
    std::multiset<Op> Take(ZelViewpoint& viewpoint, const std::set<Op>& kinds)
    {
        std::multiset<Op> found;
        const list<ZelPooledDisplayList>& filled = viewpoint.GetFilledDisplayList();
        for (int d = 0; d < filled.Count(); ++d)
            for (int l = 0; l < ZelVizElementTypes::NoList; ++l)
                for (int i = 0; i < filled[d]->GetCount(l); ++i)
                    if (const auto opcode = Op(filled[d]->GetOpcodes(l)[i]); kinds.count(opcode)) found.insert(opcode);
        list<ZelViewpoint> only;
        only.Append(&viewpoint);
        support.ResetDL(only);
        return found;
    }
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)};
};

TEST_F(LeftOutElements, EndlessLinesThatLeadNowhere)
{
    constexpr unsigned int dashed = 9;
    const float points[] = {1, 1, 2, 1};
    for (const int count : {0, 1, 2}) {
        auto* const rep = new Zel2DLineRep(points, count, 1, 1, ZelTessEndless);
        auto* const viewpoint = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 0.02f);
        rep->SetLineType(dashed);
        Show(viewpoint, rep);
        ZelCullingRender render(support);
        support.DrawWithRender(render, support.GetViewpoints());
        EXPECT_EQ(Take(*viewpoint, {Op::Draw2DLine}).size(), count < 2 ? 0u : 1u) << count;
        End(viewpoint, rep);
    }
}

// The support of a printer is known by its name.
class ZelPrintSupport : public ZelSupport {
    ZEL_CLASS(ZelPrintSupport, ZelSupport)
    using ZelSupport::ZelSupport;
};

TEST_F(LeftOutElements, NoBorderOfAPrintedPage)
{
    ZelPrintSupport paper(2100, 2970, reinterpret_cast<void*>(-1));
    for (float width = 100; width < 1e6f; width *= 1.23f) {
        const float side[] = {width, 0, width, 10};
        auto* const rep = new Zel2DLineRep(side);
        auto* const viewpoint = new Zel2DViewpoint;
        viewpoint->ReframeOn(0, width, 0, width, 2100, 2970, paper.GetPixelDensity(), paper.GetPixelAspect());
        Show(viewpoint, rep);
        ZelCullingRender render(paper);
        render.Draw(support.GetViewpoints(), 0, 0);
        EXPECT_EQ(Take(*viewpoint, {Op::Draw2DLine}).size(), 1u) << width;
        End(viewpoint, rep);
    }
}

// A value of 230 volts during a second: that is short beside the volts of a pixel.
TEST_F(LeftOutElements, NoCurvesOfDiagramsThatFillTheWindow)
{
    support.SetModelCullingSize(2);
    for (const auto& [x, y] : {std::pair(1.f, 230.f), {1e-8f, 5.f}}) {
        const float points[] = {0, y, x, y};
        auto* const rep = new Zel2DCustomRep(new Zel2DLineGP(points, 2, 1, 1), {});
        rep->SetBoundingElement(Zel2DBoundingBox(0, x, y, y));
        auto* const viewpoint = new Zel2DViewpoint;
        viewpoint->SetZoomType(ZelZoomHalfSides);
        Show(viewpoint, rep);
        viewpoint->Reframe(support.GetWidth(), support.GetHeight(), support.GetPixelDensity(),
                           support.GetPixelAspect());
        ZelCullingRender render(support);
        support.DrawWithRender(render, support.GetViewpoints());
        EXPECT_EQ(Take(*viewpoint, {Op::Draw2DLine}).size(), 1u) << x;
        End(viewpoint, rep);
    }
}

TEST_F(LeftOutElements, LinesAndMarkersOfDrawingsButNothingFilled)
{
    const float points[] = {0, 0, 5, 0, 5, 5};
    auto* const rep = new Zel2DCustomRep(new Zel2DMarkerGP(points, 1, CROSS), {});
    rep->AddGP(new Zel2DLineGP(points, 2, 1, 1), {});
    for (const int fill : {0, 1}) {
        rep->AddGP(new Zel2DRectangleGP(points, points + 4, fill), {});
        rep->AddGP(new Zel2DPolygonGP(points, 3, fill), {});
        rep->AddGP(new Zel2DArcCircleGP(ZelMathPoint2Df(0, 0), 5, 0, 3, fill, 0), {});
    }
    auto* const viewpoint = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 0.02f);
    Show(viewpoint, rep);
    const std::set<Op> kinds{Op::Draw2DMarker, Op::Draw2DLine, Op::Draw2DRectangle, Op::Draw2DPolygon,
                             Op::Draw2DArcCircle};
    std::multiset<Op> filled{Op::Draw2DRectangle, Op::Draw2DPolygon, Op::Draw2DArcCircle}, all = filled;
    all.insert(filled.begin(), filled.end());
    all.insert({Op::Draw2DMarker, Op::Draw2DLine});

    ZelCullingRender complete(support);
    support.DrawWithRender(complete, support.GetViewpoints());
    EXPECT_EQ(Take(*viewpoint, kinds), all);
    ZelCullingRender reduced(support);
    reduced.DisableLineicElements();
    reduced.DisableMarkerElements();
    support.DrawWithRender(reduced, support.GetViewpoints());
    EXPECT_EQ(Take(*viewpoint, kinds), filled);
    End(viewpoint, rep);
}

TEST_F(LeftOutElements, AllButSingleMarksOfTheMainView)
{
    const auto makeLine = [](int keeps) {
        auto* const line = new Zel3DLineRep(ZelMathPointf(-20, 0, 0), ZelMathPointf(20, 0, 0));
        line->SetKeepAttributes(keeps);
        return line;
    };
    auto *const scene = new Zel3DBagRep, *const mark = new Zel3DBagRep;
    mark->SetKeepAttributes(0);
    for (Zel3DRep* rep : {(Zel3DRep*)makeLine(1), (Zel3DRep*)makeLine(0), (Zel3DRep*)mark}) scene->AddChild(*rep);
    for (const int keeps : {0, 1, 1}) mark->AddChild(*makeLine(keeps));
    auto* const viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                               ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    viewpoint->SetMainViewpoint(1);
    Show(viewpoint, scene);

    const struct {
        int mode, isMain;
        size_t lines;
    } cases[] = {{0, 1, 5}, {ZelSupport::LeaveOutPlainReps, 1, 4}, {ZelSupport::LeaveOutPlainReps, 0, 5}};
    for (const auto& c : cases) {
        support.SetAttributeResetMode(c.mode);
        viewpoint->SetMainViewpoint(c.isMain);
        list<ZelViewpoint> wanted;
        for (ZelViewpoint* one : {(ZelViewpoint*)viewpoint, (ZelViewpoint*)nullptr, (ZelViewpoint*)viewpoint})
            wanted.Append(one);
        EXPECT_EQ(support.Culling(wanted).Count(), 1);
        EXPECT_EQ(Take(*viewpoint, {Op::Draw3DLine}).size(), c.lines);
    }
    End(viewpoint, scene);
}

TEST_F(LeftOutElements, AllButTheHighlightsOfMarks)
{
    const float points[] = {-5, 0, 0, 5, 0, 0};
    auto *const scene = new Zel3DBagRep, *const bag = new Zel3DBagRep;
    auto* const rep = new Zel3DCustomRep(new Zel3DLineGP(points, 2, 1, 1), {});
    rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 5, 0));
    bag->AddChild(*rep);
    scene->AddChild(*bag);
    auto* const viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                               ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    viewpoint->SetMainViewpoint(1);
    Show(viewpoint, scene);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    for (ZelRep* const part : {(ZelRep*)scene, (ZelRep*)bag, (ZelRep*)rep}) path->AddRep(part, 0);
    auto* const highlight = new ZelVizBasePathElementRep(path.Get(), 0);
    scene->AddChild(*highlight);
    support.SetAttributeResetMode(ZelSupport::LeaveOutPlainReps);
    for (ZelRep* const mark : {(ZelRep*)nullptr, (ZelRep*)rep, (ZelRep*)bag}) {
        if (mark) mark->SetKeepAttributes(0);
        ZelCullingRender culling(support);
        support.DrawWithRender(culling, support.GetViewpoints());
        EXPECT_EQ(Take(*viewpoint, {Op::Draw3DLine}).size(), mark ? 2u : 0u);
        if (mark) mark->SetKeepAttributes(1);
    }
    End(viewpoint, scene);
}

TEST_F(LeftOutElements, AllButSolidsForMapsOfDepths)
{
    const float points[] = {0, 0, 0, 5, 0, 0, 5, 5, 0};
    const int triangle[] = {0, 3, 6};
    ZelGraphicAttributeSet solid, edge;
    solid.SetGeometryKind(ZelKindVolume);
    edge.SetGeometryKind(ZelKindEdge);
    auto* const rep = new Zel3DCustomRep;
    for (const ZelGraphicAttributeSet& set : {solid, edge})
        rep->AddGP(new Zel3DFaceGP(points, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                   nullptr, 0, ZelCopyVertices, nullptr),
                   set);
    rep->AddGP(new Zel3DLineGP(points, 3, 1, 1), solid);
    auto* const viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                               ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    Show(viewpoint, rep);
    ZelHardOcclusionMapCullingRender render(support);
    support.DrawWithRender(render, support.GetViewpoints());
    EXPECT_EQ(Take(*viewpoint, {Op::Draw3DFace, Op::Draw3DLine}), std::multiset<Op>{Op::Draw3DFace});
    End(viewpoint, rep);
}

// Each would cost as much as one that is cut.
TEST_F(LeftOutElements, SolidsThatASectionTakesAwayWhole)
{
    const auto half =
        ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(0, 0, 1), 1));
    const float line[] = {0, -10, 0, 0, 10, 0};
    half->SetPolygon(2, line);
    const auto section = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    section->AddClippingGeom(half.Get());
    auto* const bag = new Zel3DFilterBagRep;
    bag->AddFilter(section.Get());
    auto* const box = new Zel3DCuboidRep({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite);
    auto* const place = new Zel3DBagRep;
    place->AddChild(*box);
    bag->AddChild(*place);
    auto* const viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                               ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    Show(viewpoint, bag);
    for (const float x : {-5.f, -0.9f, 5.f}) { // the low side goes
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(x, 0, 0)));
        ZelCullingRender render(support);
        support.DrawWithRender(render, support.GetViewpoints());
        EXPECT_EQ(Take(*viewpoint, {Op::Draw3DPlanarFace}).empty(), x == -5) << x;
    }
    End(viewpoint, bag);
}
}

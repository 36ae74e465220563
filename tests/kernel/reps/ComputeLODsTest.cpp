// Solids get coarser versions of themselves, and views take them from far away.
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelComputeLODs.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

namespace {
// A unique_ptr holding a rep ends it through Destroy instead of delete, even when a failed ASSERT
// leaves the test early.
struct Ending {
    void operator()(ZelRep* rep) const { rep->Destroy(); }
};

// A closed ball of 2 x rows x columns triangles.
ZelSurfacicRep* MakeBall(int rows, int columns)
{
    std::vector<float> points;
    std::vector<int> triangles;
    // Both loops include their upper end, so the grid has (rows + 1) x (columns + 1) points; a 20
    // x 40 ball has 21 x 41 = 861 points and 1600 triangles.
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) {
            // The modulo gives the last column the same angle as column 0, so the seam closes on
            // identical coordinates and not on a sine of 2 pi that is slightly off zero.
            const double polar = std::numbers::pi * row / rows,
                         round = 2 * std::numbers::pi * (column % columns) / columns;
            for (const double x :
                 {std::sin(polar) * std::cos(round), std::sin(polar) * std::sin(round), std::cos(polar)})
                points.push_back(float(x));
            // The last row and the last column supply points but start no cell, since their
            // neighbours would lie outside the grid.
            if (row == rows || column == columns) continue;
            // Indices count floats, not points, hence the factor 3. With 2 rows and 3 columns, the
            // cell at row 1, column 2 has a = 3 * (1 * 4 + 2) = 18 and below = 18 + 12 = 30.
            const int a = 3 * (row * (columns + 1) + column), below = a + 3 * (columns + 1);
            triangles.insert(triangles.end(), {a, below, a + 3, a + 3, below, below + 3});
        }
    auto* const rep = new ZelSurfacicRep;
    ZelGraphicAttributeSet red;
    red.SetColor(4);
    const auto size = int(points.size());
    // The ball has radius 1 around the origin, so a point is also its own normal and one array is
    // passed for both.
    rep->AddGeomFace(new Zel3DFaceGP(points.data(), size, points.data(), size, triangles.data(),
                                     int(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                     ZelCopyVertices | ZelCopyNormals, nullptr),
                     new ZelGraphicAttributeSet(red));
    rep->SetBoundingElement(Zel3DBoundingSphere({}, 1, 0));
    rep->SetGeomSag(0.001f);
    return rep;
}

TEST(ZelComputeLODs, EachSolidBelowGetsLevelsOnce)
{
    const std::unique_ptr<Zel3DBagRep, Ending> scene(new Zel3DBagRep);
    auto* const below = new Zel3DBagRep;
    // These have 1600, 2400 and 12 triangles. The third stays out of the scene until the end,
    // because its failure changes the result for the whole scene.
    ZelSurfacicRep *const first = MakeBall(20, 40), *const second = MakeBall(30, 40), *const small = MakeBall(2, 3);
    scene->AddChild(*first);
    scene->AddChild(*below);
    below->AddChild(*second);
    second->SetEditMode(0); // its faces share one buffer

    EXPECT_EQ(ZelComputeLODs(scene.get()), 1);
    for (ZelSurfacicRep* rep : {first, second}) {
        // Without levels the loop below would check nothing and pass, so the test has to stop
        // here.
        ASSERT_GT(rep->NumberOfLODs(), 2);
        // The comparison starts from the full face, so level 0 must already have fewer triangles
        // than the solid. Triangle counts must fall strictly from level to level, while the sag
        // may stay equal but not shrink.
        int triangles = rep->GeomFace(0)->GetNVert();
        float sag = rep->GetGeomSag();
        for (int i = 0; i < rep->NumberOfLODs(); ++i) {
            EXPECT_LT(rep->LODFace(i)->GetNVert(), triangles);
            EXPECT_GE(rep->LODSag(i), sag);
            EXPECT_EQ(rep->LODFaceAttribut(i)->GetColor(), 4);
            triangles = rep->LODFace(i)->GetNVert();
            sag = rep->LODSag(i);
        }
    }
    // Making levels must leave the solid with its shared buffer.
    EXPECT_NE(second->GetVertexBuffer(), nullptr);

    const int before = first->NumberOfLODs();
    // A second run still reports success, but it must not append further levels to those already
    // there.
    EXPECT_EQ(ZelComputeLODs(scene.get()), 1);
    EXPECT_EQ(first->NumberOfLODs(), before);
    below->AddChild(*small);
    // One solid without levels is enough for 0, although the other two still have theirs.
    EXPECT_EQ(ZelComputeLODs(scene.get()), 0); // too few triangles
    EXPECT_EQ(small->NumberOfLODs(), 0);
}

TEST(ZelComputeLODs, TakesNoMoreLevelsThanViewsUse)
{
    const std::unique_ptr<ZelSurfacicRep, Ending> ball(MakeBall(40, 40));
    std::vector<double> ratios;
    // Twelve ratios from 0.08 to 0.96, more than the eight levels that may result.
    for (int i = 1; i <= 12; ++i) ratios.push_back(0.08 * i);
    // A count of 0 with a list, a count without a list and a null rep are all refused with 0. They
    // come before the valid call, while the ball has no levels yet.
    EXPECT_EQ(ZelComputeLODs(ball.get(), 0, ratios.data()), 0);
    EXPECT_EQ(ZelComputeLODs(ball.get(), 12, nullptr), 0);
    EXPECT_EQ(ZelComputeLODs(nullptr), 0);
    EXPECT_EQ(ZelComputeLODs(ball.get(), 12, ratios.data()), 1);
    EXPECT_LE(ball->NumberOfLODs(), 8);
}

// What a view allows a part of radius 1 to be off, in pixels.
class AskingRep : public Zel3DRep {
public:
    AskingRep() { SetBoundingElement(Zel3DBoundingSphere({}, 1, 0)); }
    void DrawShading(ZelRender& render, int) override
    {
        // Dividing the sag in model units by the ratio at the part's own origin cancels scale and
        // distance, so one figure can be compared across all placements.
        sag = render.Get3DModelSag(GetBoundingElement()) / render.GetPixelFromModelRatio(ZelMathPointf());
    }
    // A negative start makes the first comparison fail if the part is never drawn.
    float sag = -1;
};

TEST(LevelsOfDetail, FollowTheSizeOnTheScreenInBothProjections)
{
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    const auto view =
        ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1, 10000, ZelPerspective, 50));
    support.AddViewpoint(view.Get(), 1);
    auto* const bag = new Zel3DBagRep;
    auto* const part = new AskingRep;
    bag->AddChild(*part);
    view->AddRep(bag);
    const float allowed = support.GetModelSag();
    // Two projections, two scales and three distances make twelve placements, and in each the part
    // must be allowed the support's own sag to within 2 percent.
    for (const ZelProjectionType projection : {ZelParallel, ZelPerspective})
        for (const float scale : {1.f, 0.1f})
            for (const float distance : {50.f, 500.f, 5000.f}) {
                view->SetProjectionType(projection);
                bag->SetMatrix(Zel4x4Matrix({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {0, distance, 0}));
                ZelCullingRender render(support);
                support.DrawWithRender(render, support.GetViewpoints());
                view->ResetFilledDisplayLists();
                EXPECT_NEAR(part->sag, allowed, 0.02 * allowed) << projection << " " << scale << " " << distance;
            }
    // The support lets go of the viewpoint and the view of the bag before the bag is destroyed, so
    // that the view is not left with a dead rep.
    support.RemoveViewpoint(view.Get());
    view->RemoveRep(bag);
    bag->Destroy();
}
}

/*
 * Tests a filter that clips space by a list of geometries: how it keeps the list, which part of
 * space it leaves, how a render opens and closes it, and how it parts the screen for a view. The
 * list and the render are tested through ZelVisClippingSectionsFilter, the volume and the screen
 * through l_ZelVisClippingSectionsFilter directly. Volumes are judged by counting which of four
 * sample points survive, so the expected numbers do not depend on how space is meshed.
 */
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/clipping/ZelVisClippingTrihedron.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace {
// A plane through the z axis; what lies on one side goes.
ZelRef<ZelVisClippingProfile> MakeCut(float x, float y)
{
    auto profile =
        ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(0, 0, 1), 1));
    // The ends lie at ten times (x, y) on both sides of the origin: MakeCut(1, 0) runs from (-10,
    // 0, 0) to (10, 0, 0) and gives the plane y = 0, MakeCut(0, 1) gives x = 0.
    const float line[] = {-10 * x, -10 * y, 0, 10 * x, 10 * y, 0};
    profile->SetPolygon(2, line);
    return profile;
}

TEST(SectionsFilter, KeepsEachGeometryOnceAndInOrder)
{
    const auto filter = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    const auto a = MakeCut(1, 0), b = MakeCut(0, 1), c = MakeCut(1, 1);
    for (const auto& cut : {a, b, c}) EXPECT_EQ(filter->AddClippingGeom(cut.Get()), S_OK);
    // A geometry already in the list is refused, and so is null; the list still reads a, b, c.
    EXPECT_EQ(filter->AddClippingGeom(b.Get()), E_FAIL);
    EXPECT_EQ(filter->AddClippingGeom(nullptr), E_FAIL);
    EXPECT_EQ(filter->RemoveClippingGeom(b.Get()), S_OK);
    EXPECT_EQ(filter->RemoveClippingGeom(b.Get()), E_FAIL);
    ZelVisClippingGeom* found = nullptr;
    // Removal closes the gap: with b gone, c moves from place 2 to place 1, and place 2 is past
    // the end.
    EXPECT_EQ(filter->GetClippingGeom(1, found), S_OK);
    EXPECT_EQ(found, c.Get());
    EXPECT_EQ(filter->GetClippingGeom(2, found), E_FAIL);
    EXPECT_TRUE(filter->IsATypeOfFilter(ZelVisClippingSectionsFilter::_sZelVisClippingSectionsFilterType));
}

TEST(SectionsFilter, LeavesAHalfAndThenAQuarterOfSpace)
{
    const auto letter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
    // Counts the samples (±5, ±5, 1) that lie in a full cell, and checks the surface arrays on the
    // way. The samples keep clear of the planes x = 0 and y = 0, so none sits on a border.
    const auto keptCorners = [&] {
        float *positions = nullptr, *normals = nullptr;
        int *indices = nullptr, *counts = nullptr, floats = 0, zones = 0;
        EXPECT_EQ(letter->GetClippingVolumeDomains(positions, normals, floats, indices, counts, zones), S_OK);
        // The arrays are handed over to the caller, who has to free them with delete[].
        const std::unique_ptr<float[]> ownedPositions(positions), ownedNormals(normals);
        const std::unique_ptr<int[]> ownedIndices(indices), ownedCounts(counts);
        EXPECT_EQ(zones, 1);
        // An index counts floats, not vertices: it names an x, with y and z in the two places
        // after it, hence the + 2. The first zone has counts[0] triangles of three indices.
        for (int i = 0; i < 3 * counts[0]; ++i) EXPECT_LT(indices[i] + 2, floats);

        // The zone's cells tell the same as its surface.
        int kept = 0;
        for (const float x : {-5.f, 5.f})
            for (const float y : {-5.f, 5.f}) {
                ZelMathPoint point(x, y, 1);
                int zone = 0, full = 0;
                EXPECT_EQ(letter->GetManager().ComputeVertexInsideZoneNum(point, zone), S_OK);
                list<ZelVisTetrahedron> cells;
                letter->GetTetraedronList(cells);
                // The first cell that holds the point decides, and cells with next to no volume
                // are passed over. If no cell holds it, full stays 0 and the sample counts as
                // removed.
                for (int i = 0, inside = 0; i < cells.Count() && !inside; ++i) {
                    if (cells[i]->GetVolume() < 1e-9) continue;
                    letter->GetManager().ComputeVertexInsideTetrahedra(point, cells[i], inside);
                    if (inside) letter->GetManager().IsFullTetrahedron(cells[i], full);
                }
                kept += full;
            }
        return kept;
    };
    // MakeCut's reference ends with this statement, so the letter has to hold one of its own. The
    // plane y = 0 leaves two samples, and x = 0 then halves these to one.
    letter->AddClippingGeom(MakeCut(1, 0).Get());
    EXPECT_EQ(keptCorners(), 2);
    letter->AddClippingGeom(MakeCut(0, 1).Get());
    EXPECT_EQ(keptCorners(), 1);

    letter->RemoveAllClippingGeom();
    list<ZelVisTetrahedron> cells;
    // With an empty list the first call may fail with any negative code, while the repeat must
    // give E_FAIL.
    EXPECT_LT(letter->GetTetraedronList(cells), 0);
    EXPECT_EQ(letter->GetTetraedronList(cells), E_FAIL); // until the list changes
    const auto cut = MakeCut(1, 0);
    letter->AddClippingGeom(cut.Get());
    EXPECT_EQ(keptCorners(), 2);

    // What has changed counts when the list does.
    const auto showAnew = [&](ZelVisClippingGeom& geometry) {
        letter->RemoveAllClippingGeom();
        letter->AddClippingGeom(&geometry);
        return keptCorners();
    };
    // The outline comes up the y axis to the origin and leaves along x, which parts the quarter x
    // > 0, y < 0 from the rest. Only (5, -5, 1) lies in it.
    const float corner[] = {0, -50, 0, 0, 0, 0, 50, 0, 0};
    cut->SetPolygon(3, corner);
    const int kept = showAnew(*cut);
    // Turning the orientation swaps what is kept and what goes, so the counts are 1 and 3 in
    // either order. The first must be taken before the turn.
    cut->SetClippingOrientation(-1);
    EXPECT_EQ(kept + showAnew(*cut), 4) << "a quarter, and the rest";

    // The trihedron takes away the octant along its axes, here x > 0, y > 0, z > -50. Of the
    // samples it holds (5, 5, 1) alone.
    const auto axes = ZelRef<ZelVisClippingTrihedron>::Take(
        ZelVisClippingTrihedron::Create({0, 0, -50}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1));
    EXPECT_EQ(showAnew(*axes), 3);
    // From y = -50 upwards the octant holds both samples with x = 5.
    axes->SetOrigin({0, -50, -50});
    EXPECT_EQ(showAnew(*axes), 2);
    // With the second axis turned round the octant needs y < -50, where no sample lies.
    axes->SetAxis({1, 0, 0}, {0, -1, 0}, {0, 0, 1});
    EXPECT_EQ(showAnew(*axes), 4);
    axes->SetAxis({1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    axes->SetOrigin({0, 0, -50});
    // Back in the first position but reversed, only the octant itself is kept, and with it one
    // sample.
    axes->SetClippingOrientation(-1);
    EXPECT_EQ(showAnew(*axes), 1);
}

// What was opened is closed, whatever happened to the filter in between.
TEST(SectionsFilter, OpensAndClosesTheSameNumberOfTimes)
{
    // The hooks only write brackets, so the log shows both the number and the order of the calls.
    struct Render : ZelRepRender {
        using ZelRepRender::ZelRepRender;
        void AddClippingSections(l_ZelVisClippingSectionsFilter*) override { log += "("; }
        void RemoveClippingSections(l_ZelVisClippingSectionsFilter*) override { log += ")"; }
        std::string log;
    };
    const ZelSupport support(10, 10, nullptr);
    Render render(support);
    const auto filter = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    // An empty list opens nothing, so the pop must not close anything either.
    render.PushFilter(filter.Get());
    render.PopFilter(filter.Get());
    EXPECT_EQ(render.log, "");
    const auto cut = MakeCut(1, 0);
    filter->AddClippingGeom(cut.Get());
    render.PushFilter(filter.Get());
    // The list is emptied while the filter is pushed: PopFilter has to go by what PushFilter did,
    // not by the list as it stands now.
    filter->RemoveAllClippingGeom();
    render.PopFilter(filter.Get());
    EXPECT_EQ(render.log, "()");

    filter->AddClippingGeom(cut.Get());
    // The temporary render writes its bracket to its own log and is gone without a pop. An opening
    // still remembered by the filter would show up below as an extra ")".
    Render(support).PushFilter(filter.Get()); // memory was short, and the walk has never come back
    filter->RemoveAllClippingGeom();
    render.PushFilter(filter.Get());
    render.PopFilter(filter.Get());
    EXPECT_EQ(render.log, "()");
}

TEST(SectionsFilter, PartsTheScreenForEachView)
{
    const auto letter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
    letter->AddClippingGeom(MakeCut(0, 1).Get());
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(
        {100, 50, 0}, ZelMathDirectionf(-1, 0, 0), ZelMathDirectionf(0, 0, 1), 1, 1000, ZelParallel, 100));
    struct Partition {
        HRESULT result = E_FAIL;
        int triangles = 0, planes = 0;
        std::vector<int> fronts;
        ZelMathVectorf normal;
    };
    const auto part = [&](float height) {
        float *corners = nullptr, *planes = nullptr;
        int *counts = nullptr, *fronts = nullptr;
        Partition p;
        // The viewport is 200 by 100 even when height is 0, so the failure expected below comes
        // from the height argument alone.
        viewpoint->CreateViewport(200, 100, 4, 1);
        p.result = letter->ComputeScreenBasedPartitioning(
            viewpoint.Get(), static_cast<Zel3DViewport*>(viewpoint->GetViewport()), {}, 200, height, 4, 1, corners,
            p.triangles, counts, p.planes, fronts, planes);
        const std::unique_ptr<float[]> ownedCorners(corners), ownedPlanes(planes);
        const std::unique_ptr<int[]> ownedCounts(counts), ownedFronts(fronts);
        p.fronts.assign(fronts, fronts + p.triangles);
        if (p.planes) p.normal = {planes[0], planes[1], planes[2]};
        return p;
    };
    EXPECT_EQ(part(0).result, E_FAIL); // only for this picture

    // The section x = 0 fills the picture, seen from the side that was removed.
    const Partition facing = part(100);
    EXPECT_EQ(facing.result, S_OK);
    EXPECT_EQ(facing.planes, facing.triangles);
    // The normal is given in the frame of the view: in the world this section's normal runs along
    // x, yet here it is z that is 1.
    EXPECT_NEAR(facing.normal.z, 1, 1e-6);
    const int front = facing.fronts.at(0);

    // From the other side the material comes first; along the section it shows on one half only.
    viewpoint->Set({-100, 50, 0}, ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 0, 1));
    // Only the change of the flag is checked, so the test does not fix which value stands for
    // which side.
    EXPECT_EQ(part(100).fronts.at(0), !front);
    viewpoint->Set({0, 100, 0}, ZelMathDirectionf(0, -1, 0), ZelMathDirectionf(0, 0, 1));
    const Partition along = part(100);
    EXPECT_EQ(along.planes, 0);
    // Seen edge on, the section covers no area and needs no plane; it just divides the picture
    // into a half with flag 0 and a half with flag 1.
    EXPECT_EQ(std::set<int>(along.fronts.begin(), along.fronts.end()), (std::set<int>{0, 1}));
}
}

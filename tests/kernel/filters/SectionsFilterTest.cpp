/*
 * Checks a filter that keeps an ordered list of cutting profiles, first through its public class
 * and then through the class behind it, whose volume and cells are read back. Vertical planes
 * through the z axis serve as cuts, so what remains of space can be counted by quadrant. The
 * volume is examined twice, as a surface of indexed triangles and as tetrahedra that are full or
 * empty. A last test records the calls a renderer gets when a filter is pushed and popped.
 */
#include "kernel/filters/ZelVisClippingProfile.h"
#include "kernel/filters/ZelVisClippingSectionsFilter.h"
#include "kernel/filters/ZelVisTetrahedron.h"
#include "kernel/filters/l_ZelVisClippingSectionsFilter.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/supports/ZelSupport.h"

#include <memory>
#include <string>

#include <gtest/gtest.h>

namespace {
// A plane through the z axis; what lies on one side goes.
ZelRef<ZelVisClippingProfile> MakeCut(float x, float y)
{
    auto profile =
        ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(0, 0, 1), 1));
    // The two points lie on opposite sides of the origin: (1, 0) gives the segment from (-10, 0)
    // to (10, 0), which swept along z is the plane y = 0.
    const float line[] = {-10 * x, -10 * y, 0, 10 * x, 10 * y, 0};
    profile->SetPolygon(2, line);
    return profile;
}

TEST(SectionsFilter, KeepsEachGeometryOnceAndInOrder)
{
    const auto filter = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    const auto a = MakeCut(1, 0), b = MakeCut(0, 1), c = MakeCut(1, 1);
    for (const auto& cut : {a, b, c}) EXPECT_EQ(filter->AddClippingGeom(cut.Get()), S_OK);
    EXPECT_EQ(filter->AddClippingGeom(b.Get()), E_FAIL);
    EXPECT_EQ(filter->AddClippingGeom(nullptr), E_FAIL);
    EXPECT_EQ(filter->RemoveClippingGeom(b.Get()), S_OK);
    EXPECT_EQ(filter->RemoveClippingGeom(b.Get()), E_FAIL);
    ZelVisClippingGeom* found = nullptr;
    // With b gone, c has moved up from index 2 to 1, so index 2 is now past the end.
    EXPECT_EQ(filter->GetClippingGeom(1, found), S_OK);
    EXPECT_EQ(found, c.Get());
    EXPECT_EQ(filter->GetClippingGeom(2, found), E_FAIL);
    EXPECT_TRUE(filter->IsATypeOfFilter(ZelVisClippingSectionsFilter::_sZelVisClippingSectionsFilterType));
}

TEST(SectionsFilter, LeavesAHalfAndThenAQuarterOfSpace)
{
    const auto letter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
    const auto keptCorners = [&] {
        float *positions = nullptr, *normals = nullptr;
        int *indices = nullptr, *counts = nullptr, floats = 0, zones = 0;
        EXPECT_EQ(letter->GetClippingVolumeDomains(positions, normals, floats, indices, counts, zones), S_OK);
        // The caller owns the four arrays; they are released with delete[].
        const std::unique_ptr<float[]> ownedPositions(positions), ownedNormals(normals);
        const std::unique_ptr<int[]> ownedIndices(indices), ownedCounts(counts);
        EXPECT_EQ(zones, 1);
        // Three indices make a triangle. Each one counts floats, not points, and names an x whose
        // y and z follow, hence the + 2.
        for (int i = 0; i < 3 * counts[0]; ++i) EXPECT_LT(indices[i] + 2, floats);

        // The zone's cells tell the same as its surface.
        int kept = 0;
        // One point in each quadrant, at height 1.
        for (const float x : {-5.f, 5.f})
            for (const float y : {-5.f, 5.f}) {
                ZelMathPoint point(x, y, 1);
                int zone = 0, full = 0;
                EXPECT_EQ(letter->GetManager().ComputeVertexInsideZoneNum(point, zone), S_OK);
                list<ZelVisTetrahedron> cells;
                letter->GetTetraedronList(cells);
                for (int i = 0, inside = 0; i < cells.Count() && !inside; ++i) {
                    // Flat cells are passed over, as an inside test says nothing useful without
                    // volume.
                    if (cells[i]->GetVolume() < 1e-9) continue;
                    letter->GetManager().ComputeVertexInsideTetrahedra(point, cells[i], inside);
                    // full is set only for the cell that holds the point, so a point outside them
                    // all counts as 0.
                    if (inside) letter->GetManager().IsFullTetrahedron(cells[i], full);
                }
                kept += full;
            }
        return kept;
    };
    letter->AddClippingGeom(MakeCut(1, 0).Get());
    EXPECT_EQ(keptCorners(), 2);
    letter->AddClippingGeom(MakeCut(0, 1).Get());
    // The second plane halves the rest: 4 corners, then 2, then 1.
    EXPECT_EQ(keptCorners(), 1);

    letter->RemoveAllClippingGeom();
    list<ZelVisTetrahedron> cells;
    EXPECT_LT(letter->GetTetraedronList(cells), 0);
    EXPECT_EQ(letter->GetTetraedronList(cells), E_FAIL); // until the list changes
    letter->AddClippingGeom(MakeCut(1, 0).Get());
    EXPECT_EQ(keptCorners(), 2);
}

// What was opened is closed, whatever happened to the filter in between.
TEST(SectionsFilter, OpensAndClosesTheSameNumberOfTimes)
{
    struct Render : ZelRepRender {
        using ZelRepRender::ZelRepRender;
        void AddClippingSections(l_ZelVisClippingSectionsFilter*) override { log += "("; }
        void RemoveClippingSections(l_ZelVisClippingSectionsFilter*) override { log += ")"; }
        std::string log;
    };
    const ZelSupport support(10, 10, nullptr);
    Render render(support);
    const auto filter = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    render.PushFilter(filter.Get());
    render.PopFilter(filter.Get());
    // An empty filter opens nothing, so popping it must not close anything either.
    EXPECT_EQ(render.log, "");
    const auto cut = MakeCut(1, 0);
    filter->AddClippingGeom(cut.Get());
    render.PushFilter(filter.Get());
    // Emptying the list between push and pop must not swallow the closing call.
    filter->RemoveAllClippingGeom();
    render.PopFilter(filter.Get());
    EXPECT_EQ(render.log, "()");
}
}

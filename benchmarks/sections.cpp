// A section of the scene by some planes in general position, and by a drawn arc: from the partition of space to the
// surfaces of what is kept, and on to the partition of the screen. The counters tell how many cells, zones and
// triangles there are.
#include "kernel/clipping/ZelVisClipGeomFullZonesGenerator.h"
#include "kernel/clipping/ZelVisClipGeomLimTetrahedraGenerator.h"
#include "kernel/clipping/ZelVisClipGeomSurfacesGenerator.h"
#include "kernel/clipping/ZelVisClipGeomTetrahedraGenerator.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisProfileSectionManager.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/clipping/ZelVisTriangle2D.h"
#include "kernel/clipping/ZelVisTriangle3D.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/framework/ZelRef.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>
#include <vector>

namespace {
void cutAway(benchmark::State& state, list<ZelVisClippingGeom>& geometries)
{
    for (auto _ : state) {
        list<ZelVisTetrahedron> cells, limitroph;
        ZelVisClipGeomTetrahedraGenerator partition;
        partition.SetClippingGeomList(geometries);
        if (partition.GetTetrahedronList(cells) != S_OK) state.SkipWithError("no partition");

        ZelVisClipGeomLimTetrahedraGenerator faces;
        faces.SetClippingGeomList(geometries);
        faces.SetTetrahedronList(cells);
        faces.GetLimitrophTetrahedronList(limitroph);

        ZelRawCollint fullZones, sectionCounts, boxCounts;
        ZelVisClipGeomFullZonesGenerator zones;
        zones.SetClippingGeomList(geometries);
        zones.SetTetrahedronList(cells);
        zones.GetFullZones(fullZones);

        list<ZelVisTriangle3D> onSections, onBox;
        ZelVisClipGeomSurfacesGenerator surfaces;
        surfaces.SetClippingGeomList(geometries);
        surfaces.SetTetrahedronList(cells);
        surfaces.SetLimitrophTetrahedronList(limitroph);
        surfaces.SetFullZones(fullZones);
        surfaces.GetTriangle3DListForFullZones(onSections, sectionCounts, onBox, boxCounts);

        state.counters["cells"] = cells.Count();
        state.counters["zones"] = fullZones.Size();
        state.counters["triangles"] = onSections.Count() + onBox.Count();
        ZelVisReleaseAll(cells);
        ZelVisReleaseAll(limitroph);
        ZelVisReleaseAll(onSections);
        ZelVisReleaseAll(onBox);
    }
    ZelVisReleaseAll(geometries);
}

// What each new view of a section costs.
void partScreen(benchmark::State& state, list<ZelVisClippingGeom>& geometries)
{
    ZelVisProfileSectionManager manager;
    manager.SetClippingGeomList(geometries);
    manager.ComputeTriangle3DListForFullZones();
    ZelVisReleaseAll(geometries);
    const auto viewpoint =
        ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint({20000, 15000, 10000}, ZelMathDirectionf(-2, -1.5f, -1),
                                                        ZelMathDirectionf(0, 0, 1), 1, 1000, ZelPerspective, 27000));
    viewpoint->CreateViewport(1920, 1080, 4, 1);
    auto* const viewport = static_cast<Zel3DViewport*>(viewpoint->GetViewport());
    for (auto _ : state)
        if (manager.ComputeScreenPartitioningTriangle2D(viewpoint.Get(), viewport, {}, 1920, 1080, 4, 1) != S_OK)
            state.SkipWithError("no partition");
    list<ZelVisTriangle2D> triangles;
    manager.GetScreenPartitioningTriangle2D(viewpoint.Get(), viewport, {}, 1920, 1080, 4, 1, triangles);
    state.counters["triangles"] = triangles.Count();
}

template<void (*Measure)(benchmark::State&, list<ZelVisClippingGeom>&)> void Planes(benchmark::State& state)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<float> unit(-1, 1);
    list<ZelVisClippingGeom> planes;
    for (int i = 0; i < state.range(0); ++i) {
        auto* plane = ZelVisClippingProfile::Create({}, ZelMathDirectionf(unit(random), unit(random), unit(random)), 1);
        float segment[6];
        for (float& x : segment) x = 100 * unit(random);
        plane->SetPolygon(2, segment);
        planes.Append(plane);
    }
    Measure(state, planes);
}
BENCHMARK(Planes<cutAway>)->Arg(1)->Arg(3)->Arg(9)->Arg(24)->Unit(benchmark::kMillisecond);
BENCHMARK(Planes<partScreen>)->Arg(1)->Arg(3)->Unit(benchmark::kMillisecond);

// So large that no two segments count as straight.
template<void (*Measure)(benchmark::State&, list<ZelVisClippingGeom>&)> void Arc(benchmark::State& state)
{
    std::vector<float> points;
    for (int i = 0; i <= state.range(0); ++i) {
        const double angle = ZelPI * i / double(state.range(0));
        points.insert(points.end(), {float(10000 * std::cos(angle)), float(10000 * std::sin(angle)), 0});
    }
    auto* arc = ZelVisClippingProfile::Create({}, {0, 0, 1}, 1);
    arc->SetPolygon(int(points.size() / 3), points.data());
    list<ZelVisClippingGeom> geometries;
    geometries.Append(arc);
    Measure(state, geometries);
}
BENCHMARK(Arc<cutAway>)->Arg(60)->Arg(200)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(Arc<partScreen>)->Arg(60)->Arg(200)->Arg(1000)->Unit(benchmark::kMillisecond);
}

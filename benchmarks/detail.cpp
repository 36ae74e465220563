// What views need of detail: frames of a thousand curved solids from near and far, refined and as coarse as they stand,
// and of ten thousand assemblies with and without coarser versions of their parts.
#include "examples/viewer/SampleAssembly.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelComputeLODs.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/support/CurvedSolids.h"

#include <benchmark/benchmark.h>

namespace {
constexpr int size = 1000; // of the picture, in pixels

// Frames behind the first ones, which bring everything to the graphics card. Ends the scene.
void Draw(benchmark::State& state, Zel3DBagRep* scene, const ZelMathPointf& eye, const ZelMathPointf& target)
{
    const ZelMathVectorf sight = target - eye;
    auto* const viewpoint = new Zel3DViewpoint(eye, ZelMathDirectionf(sight), ZelMathDirectionf(0, 0, 1), 0.1f, 1e5f,
                                               ZelPerspective, sight.Norm());
    viewpoint->SetMainViewpoint(1);
    viewpoint->AddRep(scene);
    {
        ZelSupport reference(size, size, nullptr);
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(size, size, ZelPixelImageRGBA));
        const auto support = ZelRef<ZelSupport>::Take(createSupport(&reference, image.Get()));
        if (!support) return state.SkipWithError("there is no graphics driver");
        support->AddViewpoint(viewpoint, 1);
        const auto frame = [&] {
            if (support->GetUpdatePassAlgoFlag() || !support->GetPassContainer()) support->UpdateAlgo();
            support->UncachePassContainer();
            support->Draw();
            ZelRef<ZelPixelImage>::Take(support->GrabPixelImage(0, 0, 1, 1, nullptr, 0)); // waits for the end
        };
        for (int i = 0; i < 3; ++i) frame();
        for (auto _ : state) frame();
        support->RemoveViewpoint(viewpoint);
    }
    viewpoint->RemoveRep(scene);
    viewpoint->Release();
    scene->Destroy();
}

// Calls add(bag) for each place of a square, at a distance from each other.
template<class Add> Zel3DBagRep* MakeSquare(int side, float distance, Add add)
{
    auto* const scene = new Zel3DBagRep;
    for (int i = 0; i < side * side; ++i) {
        auto* const place = new Zel3DBagRep;
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(distance * float(i % side), distance * float(i / side), 0)));
        add(*place);
        scene->AddChild(*place);
    }
    return scene;
}

void CurvedSolids(benchmark::State& state, bool isRefined, float height)
{
    constexpr int side = 32;
    int i = 0;
    Zel3DBagRep* const scene = MakeSquare(side, 10, [&](Zel3DBagRep& place) {
        ZelVizUV3DRep* const rep = ++i % 2 ? MakeCoarseSphere(4, 16) : MakeCoarsePipe(4, 8, 16);
        if (!isRefined) rep->SetMesh0Quality(0);
        place.AddChild(*rep);
    });
    Draw(state, scene, {-height, -height, height}, {5 * side, 5 * side, 0});
}
BENCHMARK_CAPTURE(CurvedSolids, coarse from near, false, 20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CurvedSolids, refined from near, true, 20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CurvedSolids, coarse from afar, false, 3000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CurvedSolids, refined from afar, true, 3000)->Unit(benchmark::kMillisecond);

void Assemblies(benchmark::State& state, bool hasLevels)
{
    constexpr int side = 100;
    Zel3DBagRep* const assembly = MakeSampleAssembly();
    if (hasLevels) ZelComputeLODs(assembly);
    const Zel3DBoundingSphere bounds = assembly->GetBoundingElement();
    const float distance = 2 * bounds.radius, middle = distance * side / 2;
    Zel3DBagRep* const scene = MakeSquare(side, distance, [&](Zel3DBagRep& place) { place.AddChild(*assembly); });
    Draw(state, scene, {-distance, -distance, 10 * distance}, {middle, middle, 0});
}
BENCHMARK_CAPTURE(Assemblies, in full, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Assemblies, with levels of detail, true)->Unit(benchmark::kMillisecond);
}

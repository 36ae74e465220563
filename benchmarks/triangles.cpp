// Frames of a thousand cylinders whose faces are single triangles, or strips and fans.
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewers/ZelTestTrianglesPerfo.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <benchmark/benchmark.h>

#include <memory>

namespace {
void Triangles(benchmark::State& state, int mode)
{
    constexpr int size = 500, vertices = 32, runLength = 10, side = 10, all = 6;
    auto* const scene = new Zel3DBagRep;
    ZelTestTrianglesPerfo(scene, vertices, runLength, vertices, runLength, side, all, mode);
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(
        new Zel3DViewpoint(ZelMathPointf(2 * side, 2 * side, -100), ZelMathDirectionf(0, 0, 1),
                           ZelMathDirectionf(0, 1, 0), 0.1f, 1000, ZelPerspective, 100));
    viewpoint->SetMainViewpoint(1);
    viewpoint->AddRep(scene);

    ZelSupport reference(size, size, nullptr);
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(size, size, ZelPixelImageRGBA));
    const auto support = ZelRef<ZelSupport>::Take(createSupport(&reference, image.Get()));
    if (!support) return state.SkipWithError("there is no graphics driver");
    support->AddViewpoint(viewpoint.Get(), 1);
    for (auto _ : state) {
        ZelVisGPUStorageManager* const storages = support->GetVisuContext()->GetGPUStorageManager();
        storages->IncreaseFrameCounter();
        const std::unique_ptr<ZelCullingRender> culling(support->CreateCullingRender());
        culling->SetGPUStorageManager(storages);
        support->DrawWithRender(*culling, support->GetViewpoints());
        support->Clear();
        const std::unique_ptr<ZelDrawRender> drawing(support->CreateDrawingRender());
        support->DrawWithRender(*drawing, support->GetViewpoints());
        ZelRef<ZelPixelImage>::Take(support->GrabPixelImage(0, 0, 1, 1, nullptr, 0)); // waits for the end
        viewpoint->ResetFilledDisplayLists();
    }
    support->RemoveViewpoint(viewpoint.Get());
    viewpoint->RemoveRep(scene);
    scene->Destroy();
}
BENCHMARK_CAPTURE(Triangles, single, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Triangles, runs, 1)->Unit(benchmark::kMillisecond);
}

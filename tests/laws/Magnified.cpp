// A picture that is larger than its window shows the same, magnified.
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

static Found HoldMagnified(Scene& scene, Desktop&)
{
    scene.RemoveWild("Zel3DLodRep"); // which has more detail there
    scene.settings &= ~WithSamples;  // which mix what the larger picture tells apart
    // Copies don't have these.
    KeepChanges(scene, [](const Change& each) { return each.name != "see-through" && each.name != "stereo"; });
    constexpr int scale = 5;
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    const Changed changed(scene, *stage, stage->GetSupport());
    Comparison comparison{stage->Draw(), true};
    const auto image =
        ZelRef<ZelPixelImage>::Take(new ZelPixelImage(scale * Stage::Width, scale * Stage::Height, ZelPixelImageRGB));
    const auto larger = ZelRef<ZelSupport>::Take(createSupport(&stage->GetSupport(), image.Get()));
    const Picture whole = Draw(*larger);
    Picture middles{Stage::Width, Stage::Height}; // of the squares that stand for a pixel
    for (int i = 0; i < Stage::Width * Stage::Height; ++i)
        middles.pixels.push_back(whole.At(i % Stage::Width * scale + scale / 2, i / Stage::Width * scale + scale / 2));
    constexpr int rounded = 200; // assemblies have many lines
    comparison.With("magnified", middles, rounded);
    return comparison.breach;
}

static const Law law("magnified", Scenes, HoldMagnified);

// What a frame costs in memory once the frames before have made room. The sanitizer's hook counts all of the process.
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/support/Line.h"

#include <gtest/gtest.h>

extern "C" __attribute__((weak)) int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                                               void (*)(const volatile void*));

namespace {
int s_allocations = 0;

int CountAllocationsOfAFrame(int lines)
{
    auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(400, 300));
    window->Create(nullptr);
    auto* viewpoint = new Zel3DViewpoint;
    window->AddViewpoint(viewpoint, 1);
    auto* scene = new Zel3DBagRep;
    for (int i = 0; i < lines; ++i) scene->AddChild(*new Line);
    viewpoint->AddRep(scene);

    int before = 0;
    for (int frame = 0; frame < 8; ++frame) {
        before = s_allocations;
        ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        for (int turn = 0; turn < 2; ++turn) ZelVisualizationScheduler::GetInstance()->DoDrawJob();
    }
    const int count = s_allocations - before;
    EXPECT_NE(window->GetLastFrameData(), nullptr);
    scene->Destroy();
    return count;
}

TEST(WarmFrames, TakeNoMemoryForWhatTheyShow)
{
    if (!__sanitizer_install_malloc_and_free_hooks) GTEST_SKIP() << "only counted with the address sanitizer";
    __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t) { ++s_allocations; },
                                              [](const volatile void*) {});
    const int few = CountAllocationsOfAFrame(1);
    EXPECT_EQ(CountAllocationsOfAFrame(2000), few);
    EXPECT_LT(few, 100); // the frame itself: clones of the viewpoints, times for the window's events
}
}

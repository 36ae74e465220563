// What applications work out from scenes: coarser solids, what is seen, where a probe touches.
#include "kernel/hiddenlines/ZelComputeHRV.h"
#include "kernel/picking/ZelCollisionRender.h"
#include "kernel/reps/ZelComputeLODs.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"
#include "tests/monkey/Operations.h"
#include "tests/monkey/Scene.h"
#include "tests/monkey/Views.h"

namespace {
unsigned int CountSeen(ZelRep*, ZelGraphicPrimitive*, Zel4x4Matrix*, void* data) { return ++*static_cast<int*>(data); }

void FindWhatIsSeen(Zel3DViewpoint& viewpoint, ZelGraphicWindow& window)
{
    int seen = 0, *opcodes = nullptr, count = 0;
    ZelComputeHRV computation(&viewpoint, &window, &seen, nullptr);
    computation.SetTransparencyMode(OneOf(2));
    computation.Compute(OneOf(2), OneOf(2), CountSeen);
    float* depths = nullptr;
    unsigned char* colors = nullptr;
    void** entries = nullptr;
    computation.GetResult(&depths, &colors, &entries, &opcodes, &count);
}

void Touch(Zel3DRep& rep, const ZelSupport& support)
{
    ZelCollisionRender render(support);
    render.SetRangeGainDevice(Between(0, 50), 1);
    render.SetPositionDevice(Zel4x4Matrix(Vector(60)));
    rep.Draw(render, 0);
    ZelMathVectorf push;
    render.GetResultRendering(1, push);
}

void FadeIn(Zel3DRep& rep, ZelGraphicWindow& window)
{
    const auto weakRep = ZelRef<ZelRepWeakRef>::Take(rep.GetRepWeakRef());
    auto* const animation = new ZelVisuRepAppearAnimation(Between(0, 0.2f), Maybe(20), 2, 0, weakRep.Get());
    ZelVisuAnimationWeakRef* const weak = animation->GetWeakRef();
    window.AddAnimation(weak);
    weak->Release();
}
}

std::vector<Operation> MakeAnalysisOperations()
{
    return {
        {"coarser", 2,
         [] {
             if (ZelSurfacicRep* solid = solids.Any()) ZelComputeLODs(solid);
         }},
        {"seen", 2, [] { WITH_VIEW FindWhatIsSeen(*viewer->GetMain3DViewpoint(), w); }},
        {"touch", 2,
         [] {
             WITH_VIEW
             if (Zel3DRep* rep = reps.Any()) Touch(*rep, w);
         }},
        {"fade in", 2,
         [] {
             WITH_VIEW
             Zel3DRep* const rep = reps.Any();
             if (rep && w.GetWidget()) FadeIn(*rep, w);
         }},
    };
}

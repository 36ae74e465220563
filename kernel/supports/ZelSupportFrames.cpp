#include "kernel/effects/Zel3DMirroring.h"
#include "kernel/effects/ZelVisAdvancedHighlight.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/frames/ZelPassLauncher.h"
#include "kernel/frames/ZelSchedulerTrace.h"
#include "kernel/passes/ZelSupportAlgoFactory.h"
#include "kernel/supports/SupportEffects.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/supports/l_ZelSupport.h"
#include "platform/framework/ZelShortMemory.h"

using namespace zel;

namespace {
ZelRef<ZelSupportAlgoFactory>& AlgoFactory()
{
    static auto* const factory =
        new ZelRef<ZelSupportAlgoFactory>(ZelRef<ZelSupportAlgoFactory>::Take(new ZelSupportAlgoFactory));
    return *factory; // supports may end until the very end
}
}

// --- The tree of passes ---

void ZelSupport::SetAlgoFactory(ZelSupportAlgoFactory* factory)
{
    if (factory) AlgoFactory() = ZelRef<ZelSupportAlgoFactory>::Share(factory);
}

void ZelSupport::UpdateAlgo()
{
    const ZelRef<ZelSupportAlgoFactory> factory = AlgoFactory();
    factory->CreateSupportAlgo(this);
}

ZelPassContainerGeneral* ZelSupport::GetPassContainer() const
{
    return m_newPassContainer ? m_newPassContainer.Get() : m_passContainer.Get();
}

void ZelSupport::SetNewPassContainer(ZelPassContainerGeneral* tree)
{
    m_newPassContainer = ZelRef<ZelPassContainerGeneral>::Take(tree);
}

void ZelSupport::UncachePassContainer()
{
    if (m_newPassContainer) m_passContainer = std::move(m_newPassContainer);
}

// --- Frames ---

void ZelSupport::InitAlgoData(ZelFrameData* frame)
{
    if (!frame) return;
    frame->SetDynamicMode(int(l_ZelSupport::IsDynamicMode()), m_letter->GetDynamicRenderingQuality());
    m_effects->FollowMainViewpoint();
    m_letter->FollowMainViewpoint();
    constexpr unsigned int contextAlgorithm = 1;
    if (m_contextualFilter && !m_letter->GetUpToDateFlag(contextAlgorithm)) {
        m_contextualFilter->Update();
        m_letter->SetUpToDateFlag(contextAlgorithm);
    }
    m_effects->FollowSelection();
    unsigned int mirrorsChanged = 0;
    if (GetEnvironments()) GetEnvironments()->InitFrameData(*frame, mirrorsChanged);
    if (Zel3DMirroring* const mirrors = GetMirroring()) {
        if (mirrorsChanged) mirrors->ForceInvalid();
        frame->SetMirroring(mirrors->GenerateLetter());
    }
    if (ZelVisAdvancedHighlight* const highlight = m_effects->GetHighlight())
        frame->SetAdvancedHighlight(highlight->GenerateLetter());
    const ZelRef<ZelSupportAlgoFactory> factory = AlgoFactory();
    factory->InitAlgoData(this, frame);
    if (GetEnvironments()) GetEnvironments()->ShowBorrowed(*frame);
    // With the frame's own viewpoints, which were cloned after the environment had changed them.
    if (l_ZelVisInfiniteEnvironment* const environment = frame->GetInfiniteEnvironment())
        environment->InitFrameData(*frame, *frame->GetInfiniteEnvUpdateData());
}

void ZelSupport::DrawSceneDirectly(ZelViewpoint* viewpoint, short noSwap)
{
    if (!m_passContainer) return;
    const auto alive = ZelRef<ZelSupport>::Share(this); // passes may call the application
    ZelFailWhenMemoryIsShort(0, [&] { return DrawDirectFrame(viewpoint, noSwap), 0; });
}

void ZelSupport::DrawDirectFrame(ZelViewpoint* viewpoint, short noSwap)
{
    UpdateMirroring();
    // Frames that wait for the manager still have the old tree: it will ask for one, too.
    constexpr short onlyByManager = 2;
    if (m_updatePassAlgo && m_updatePassAlgo != onlyByManager && m_updatePassAlgoLocks == 0) {
        UpdateAlgo();
        UncachePassContainer();
        SetUpdatePassAlgoFlag(onlyByManager);
    }

    const DeferredDestructions deferred; // what the frame draws
    ZelPassIterator frame(m_passContainer->GetSerialMembers());
    ZelSchedulerTrace().Print("Direct Draw on GW %p.\n\tIterator %p \n", static_cast<void*>(this),
                              static_cast<void*>(&frame));

    InitAlgoData(frame.GetFrameData());
    if (noSwap) frame.GetFrameData()->SetDoNotSwapFlag(1);
    if (viewpoint) {
        list<ZelViewpoint> only;
        only.Append(viewpoint);
        frame.GetFrameData()->SetMainViewpointList(only);
    }
    ZelDrawDirectPassLauncher launcher; // of its own: a pass may draw another support
    while (!frame.IsDone()) {
        launcher.PushFrames(&frame);
        launcher.Run();
    }
}

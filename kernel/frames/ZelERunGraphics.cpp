#include "kernel/frames/ZelERunGraphics.h"

#include "kernel/frames/ZelGWFrames.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/frames/ZelPassLauncher.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <memory>

namespace {
bool EndFinishedFrames(ZelGWFrames& frames) // answers whether there were any
{
    bool ended = false;
    for (int i = 0; i < frames.GetNbFrames();) {
        ZelPassIterator* frame = frames[i];
        if (!frame->IsDone()) {
            ++i;
            continue;
        }
        frames -= frame;
        const std::unique_ptr<ZelPassIterator> owner(frame);
        if (ZelGraphicWindow* window = frames.GetGW()) {
            window->SetLastFrameData(frame->GetFrameData());
            window->ResetTimer();
            if (!frames.GetNbFrames()) window->StopTimer();
        }
        ended = true;
    }
    return ended;
}
}

list<ZelGraphicWindow> ZelERunGraphics::RunGraphics(list<ZelGWFrames>& windows, ZelPassLauncher* launcher)
{
    list<ZelGraphicWindow> ended;
    if (!launcher) return ended;

    for (int i = 0; i < windows.Count(); ++i) {
        ZelGWFrames& frames = *windows[i];
        if (IsDone(frames.GetGW())) continue;
        frames.InitFrameData();
        for (int j = 0; j < frames.GetNbFrames(); ++j) launcher->PushFrames(frames[j]);
    }
    // Frames that started earlier, too: the scene may have changed since, and threads must only read its bounds.
    for (int i = 0; i < windows.Count(); ++i) {
        const ZelGraphicWindow* const window = windows[i]->GetGW();
        for (int k = 0; ZelViewpoint* viewpoint = window ? window->GetViewpoints()[k] : nullptr; ++k)
            viewpoint->RefreshBoundingElement();
    }
    ResetDoneList();
    launcher->Run();
    launcher->Reset();

    for (int i = 0; i < windows.Count();) {
        ZelGWFrames* frames = windows[i];
        if (EndFinishedFrames(*frames)) {
            ended.Append(frames->GetGW());
            ZelVisualizationScheduler::GetInstance()->ManageCurrentDestroyedCache();
        }
        if (frames->GetNbFrames()) {
            ++i;
            continue;
        }
        windows.Remove(frames);
        delete frames;
    }
    return ended;
}

#include "kernel/frames/ZelPassLauncher.h"

#include "kernel/frames/ZelPass.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/frames/ZelSchedulerTrace.h"

#include <algorithm>

namespace {
void AppendOnce(std::vector<ZelPassIterator*>& frames, ZelPassIterator* frame)
{
    if (std::find(frames.begin(), frames.end(), frame) == frames.end()) frames.push_back(frame);
}
}

void ZelPassLauncher::PushFrames(ZelPassIterator* frame)
{
    if (!frame) return;
    if (!frame->IsFirst()) return AppendOnce(m_frames, frame);
    AppendOnce(m_waitingFrames, frame);
    frame->HappyBirthday();
}

void ZelPassLauncher::Reset()
{
    m_frames.clear();
    m_waitingFrames.clear();
}

ZelPassIterator* ZelPassLauncher::FindOldestWaiting() const
{
    ZelPassIterator* oldest = nullptr;
    for (ZelPassIterator* frame : m_waitingFrames)
        if (!oldest || frame->GetAge() >= oldest->GetAge()) oldest = frame;
    return oldest;
}

void ZelPassLauncher::PromotePassIterator(ZelPassIterator* frame)
{
    if (!frame) return;
    std::erase(m_waitingFrames, frame);
    AppendOnce(m_frames, frame);
    frame->SetUsedFlag(1);
}

void ZelPassLauncher::Run()
{
    if (m_frames.empty()) PromotePassIterator(FindOldestWaiting());
    for (ZelPassIterator* frame : m_frames) {
        ZelPass* item = frame->CurrentItem();
        if (!item) continue;
        ZelSchedulerTrace().Print("%s Running Pass %s %p\n", m_traceName, item->GetName(), static_cast<void*>(item));
        item->RunAsItem(frame->GetFrameData());
    }
    for (ZelPassIterator* frame : m_frames) frame->Next();
}

#include "kernel/frames/ZelGWFrames.h"

#include "kernel/frames/ZelPassIterator.h"
#include "kernel/supports/ZelGraphicWindow.h"

#include <memory>

void ZelGWFrames::operator+=(ZelPassIterator* frame)
{
    if (!frame || m_frames.Locate(frame) >= 0) return;
    std::unique_ptr<ZelPassIterator> owner(frame);
    m_frames.Append(frame);
    owner.release();
}

void ZelGWFrames::Empty()
{
    while (const int count = m_frames.Count()) delete m_frames.RemoveAt(count - 1);
}

int ZelGWFrames::GetTheWaitingNewFrame() const
{
    for (int i = 0; i < m_frames.Count(); ++i)
        if (m_frames[i]->IsWaiting()) return i;
    return -1;
}

void ZelGWFrames::InitFrameData()
{
    const int waiting = GetTheWaitingNewFrame();
    if (!m_window || waiting < 0) return;
    if (m_window->IsInMotion()) { // its time begins with the frame: the hand may have rested meanwhile
        if (GetNbFrames() == 1) m_window->StopTimer(); // left by a frame that never ended
        m_window->StartTimer();
    }
    m_window->InitAlgoData(m_frames[waiting]->GetFrameData());
}

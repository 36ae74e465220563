#include "kernel/viewers/ZelVisuRotatePerfo.h"

#include "kernel/core/ZelMilliseconds.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <numbers>

using namespace zel;

ZelVisuRotatePerfo::ZelVisuRotatePerfo(ZelVizViewer* viewer) : m_viewer(viewer ? viewer->GetLink() : nullptr)
{
    const ZelGraphicWindow* const window = viewer ? viewer->GetSupport() : nullptr;
    ZelPassContainerGeneral* const passes = window ? window->GetPassContainer() : nullptr;
    if (!passes) return;
    m_records.emplace_back("Visualization Time");
    const list<ZelPass>& members = passes->GetSerialMembers();
    for (int i = 0; i < members.Count(); ++i)
        if (members[i]->GetDisplayTimeFlag()) m_records.emplace_back(members[i]->GetName());
}

ZelVisuRotatePerfo::~ZelVisuRotatePerfo() { Stop(); }

void ZelVisuRotatePerfo::Stop()
{
    m_swapped = {};
    const ZelRef<Zel3DViewpoint> viewpoint = std::exchange(m_viewpoint, {});
    if (viewpoint && m_animates) viewpoint->StopAnimation(this);
}

void ZelVisuRotatePerfo::InitRotatePerfo(int frames, float angle, int axis, int animate)
{
    ZelVizViewer* const viewer = GetViewer();
    Stop();
    if (!viewer || !viewer->GetSupport() || frames <= 0) return;
    m_frames = frames;
    m_angle = angle;
    m_axis = axis;
    m_animates = animate;
    for (ZelVizDuration& record : m_records) record.cpu = record.elapsed = 0;

    m_frame = 0;
    m_viewpoint = ZelRef<Zel3DViewpoint>::Share(viewer->GetMain3DViewpoint());
    m_swapped = AddCallback(viewer->GetSupport(), ZelGraphicWindow::GRAPHICWINDOW_SWAP(), &ZelVisuRotatePerfo::OnSwap);
    if (m_animates) m_viewpoint->StartAnimation(this);
    m_lastTime = unsigned(GetTimeInMilliseconds());
    if (GetViewer()) viewer->Draw(); // somebody may have closed it
}

void ZelVisuRotatePerfo::GetValues(ZelVizDuration** records, int& count) const
{
    count = int(m_records.size());
    *records = new ZelVizDuration[m_records.size()];
    std::copy(m_records.begin(), m_records.end(), *records);
}

// The time since the last frame is shared out among the passes as they shared the last one.
void ZelVisuRotatePerfo::AddTimes(const ZelNotification& event)
{
    const auto& swap = static_cast<const ZelSwapEvent&>(event);
    const unsigned int elapsed = swap._time - m_lastTime;
    m_lastTime = swap._time;
    size_t place = 0;
    for (const auto& tree : swap._durations) {
        const list<ZelVizDuration> passes = tree->GetChildList();
        for (int i = 0; i < passes.Count() && ++place < m_records.size(); ++i)
            if (tree->elapsed)
                m_records[place].elapsed += unsigned(uint64_t(elapsed) * passes[i]->elapsed / tree->elapsed);
    }
    if (!m_records.empty()) m_records[0].elapsed += elapsed;
}

void ZelVisuRotatePerfo::OnSwap(const char*, void*, ZelNotification* event, void*, ZelCallback)
{
    if (event) AddTimes(*event);
    if (++m_frame > m_frames) {
        const auto alive = ZelRef<ZelVisuRotatePerfo>::Share(this);
        Stop();
        GetCallbackManager()->DispatchCallbacks(END_ROTATE_PERFO(), nullptr);
        return;
    }
    View3D view = m_viewpoint->GetView();
    const ZelMathVectorf axes[] = {{1, 0, 0}, view.up, view.right, view.sight};
    const ZelMathVectorf& axis = axes[m_axis >= AroundUp && m_axis <= AroundSight ? m_axis : AroundX];
    view.Transform(Zel4x4Matrix(axis * (m_angle * std::numbers::pi_v<float> / 180), view.GetTarget()));
    m_viewpoint->SetView(view);
}

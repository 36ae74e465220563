#include "kernel/selection/ZelVizSelectionTrapManager.h"

#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/selection/ZelVizFreeHandSelectionTrap.h"
#include "kernel/selection/ZelVizPolygonalSelectionTrap.h"
#include "kernel/selection/ZelVizRectangularSelectionTrap.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>

ZelVizSelectionTrapDefinitionEvent::ZelVizSelectionTrapDefinitionEvent(int count, const float* points)
{
    if (points && count > 0) m_points.assign(points, points + 2 * count);
}

// --- Life ---

ZelVizSelectionTrapManager* ZelVizSelectionTrapManager::CreateSelectionTrapManager(unsigned int style)
{
    switch (style) {
    case Rectangular: return new ZelVizRectangularSelectionTrap;
    case Polygonal: return new ZelVizPolygonalSelectionTrap;
    case FreeHand: return new ZelVizFreeHandSelectionTrap;
    default: return nullptr;
    }
}

ZelVizSelectionTrapManager::~ZelVizSelectionTrapManager()
{
    EraseTrap();
    ZelVizSelectionTrapManager::Reset();
}

const char* ZelVizSelectionTrapManager::TRAP_COMPLETED()
{
    static ZelMetaClass* const record = fct_RetrieveMetaObject("ZelVizSelectionTrapManagerTRAP_COMPLETEDEvt",
                                                               ZelOrdinaryClass, ZelNotification::MetaObject());
    return record->GetName();
}

HRESULT ZelVizSelectionTrapManager::Activate(ZelVizViewer* viewer, ZelViewerEvent*)
{
    if (viewer && m_points.empty()) InitializeTrap(*viewer);
    return S_OK;
}

void ZelVizSelectionTrapManager::InitializeTrap(ZelVizViewer& viewer)
{
    if (m_viewer == &viewer) return;
    Reset();
    m_viewer = &viewer;
    if (ZelGraphicWindow* const window = viewer.GetSupport())
        m_swap = AddCallback(window, ZelGraphicWindow::GRAPHICWINDOW_SWAP(), &ZelVizSelectionTrapManager::SwapCB);
    m_viewerDestroyed =
        AddCallback(&viewer, ZelVizViewer::VIEWER_DESTROYED(), &ZelVizSelectionTrapManager::ViewerDestroyedCB);
}

void ZelVizSelectionTrapManager::TerminateTrap(bool isCompleted)
{
    const auto alive = ZelRef<ZelVizSelectionTrapManager>::Share(this);
    EraseTrap();
    ZelVizSelectionTrapDefinitionEvent event(int(m_points.size()), reinterpret_cast<const float*>(m_points.data()));
    Reset(); // first: the event may lead to the next trap
    // Without points it was given up before, with the button held.
    if (isCompleted && event.GetNbControlPoints() > 0) DispatchCallbacks(TRAP_COMPLETED(), &event, nullptr);
}

void ZelVizSelectionTrapManager::Reset()
{
    UnlockEditors();
    DestroyTrap();
    m_swap = {};
    m_viewerDestroyed = {};
    m_points.clear();
    m_viewer = nullptr;
}

void ZelVizSelectionTrapManager::ViewerDestroyedCB(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    Reset(); // the feedback goes with its window
}

// --- Feedback: in each frame, and anew after it, since the pointer may have moved meanwhile ---

void ZelVizSelectionTrapManager::SwapCB(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    if (m_feedback) DrawSelectionTrap();
}

void ZelVizSelectionTrapManager::RefreshSelectionTrap()
{
    if (m_feedback) ZelFailWhenMemoryIsShort(false, [&] { return MakeTrap(), true; });
}

void ZelVizSelectionTrapManager::DrawSelectionTrap()
{
    MakeTrap();
    if (m_feedback) Show(true);
}

void ZelVizSelectionTrapManager::MakeTrap()
{
    DestroyTrap();
    if (!m_viewer || m_points.empty()) return;
    m_feedback = MakeFeedback();
    m_feedback->SetHighlightMode(1, 0);
    m_feedback->SetPickMode(1);
    m_viewer->AddRepFurtiveOverlay(m_feedback);
}

HRESULT ZelVizSelectionTrapManager::EraseTrap()
{
    if (!m_viewer || !m_feedback) return E_FAIL;
    Show(false);
    DestroyTrap();
    ZelGraphicWindow* const window = m_viewer->GetSupport();
    if (window && window->IsFrameComing()) // one that has started shows it still
        ZelVisualizationScheduler::GetInstance()->DrawRequest(window);
    return S_OK;
}

void ZelVizSelectionTrapManager::Show(bool isShown)
{
    ZelRepPath path(m_viewer->GetOverlayViewpoint());
    path.AddRep(m_feedback, 0);
    path.SetFurtive(1);
    if (isShown)
        m_viewer->DrawElement(path);
    else
        m_viewer->UndrawElement(path);
}

void ZelVizSelectionTrapManager::DestroyTrap()
{
    if (Zel2DRep* const feedback = std::exchange(m_feedback, nullptr)) feedback->Destroy();
}

ZelGraphicAttributeSet ZelVizSelectionTrapManager::GetLook()
{
    ZelGraphicAttributeSet look;
    look.SetColor(ZelColorBackground); // highlighted, so that it stands out from any background
    return look;
}

void ZelVizSelectionTrapManager::AddLine(Zel2DCustomRep& rep, const Points& points, const ZelGraphicAttributeSet& look)
{
    constexpr int copied = 1, joined = 1;
    if (points.size() > 1) rep.AddGP(new Zel2DLineGP(points.data(), int(points.size()), copied, joined), look);
}

// --- Places ---

bool ZelVizSelectionTrapManager::GetPosition(ZelViewerEvent* event, ZelMathPoint2Df& position)
{
    ZelDeviceEvent* const input = event ? event->GetDeviceEvent() : nullptr;
    if (!input || !input->IsAKindOf(ZelMouseEvent::MetaObject())) return false;
    position = static_cast<ZelMouseEvent*>(input)->_position;
    return true;
}

ZelMathPoint2Df ZelVizSelectionTrapManager::ToOverlay(const ZelMathPoint2Df& pixel) const
{
    ZelMathPointf point, behind;
    m_viewer->GetViewpointCoordinatesFromPixel(point, behind, *m_viewer->GetOverlayViewpoint(), pixel.x, pixel.y);
    return {point.x, point.y};
}

ZelVizSelectionTrapManager::Points ZelVizSelectionTrapManager::ToOverlay(const Points& pixels) const
{
    Points points;
    for (const ZelMathPoint2Df& pixel : pixels) points.push_back(ToOverlay(pixel));
    return points;
}

float ZelVizSelectionTrapManager::GetWindowHeight() const
{
    float width = 0, height = 0;
    if (m_viewer) m_viewer->GetGraphicSize(&width, &height);
    return height;
}

ZelViewpoint* ZelVizSelectionTrapManager::FindViewpoint(const ZelMathPoint2Df& pixel) const
{
    const ZelGraphicWindow* const window = m_viewer ? m_viewer->GetSupport() : nullptr;
    for (int i = window ? window->GetViewpoints().Count() : 0; --i >= 0;) { // the one in front comes last
        ZelViewpoint* const viewpoint = window->GetViewpoints()[i];
        const auto& area = viewpoint->GetStretchRectangle();
        const float top = window->GetHeight() - float(area.y + area.height);
        if (area.width > 0 && area.height > 0 && pixel.x > area.x && pixel.x < area.x + area.width && pixel.y > top &&
            pixel.y < top + area.height)
            return viewpoint;
    }
    return nullptr;
}

void ZelVizSelectionTrapManager::Clamp(ZelMathPoint2Df& pixel, const ZelViewpoint& viewpoint, float windowHeight)
{
    const auto& area = viewpoint.GetStretchRectangle();
    if (!(area.width > 0 && area.height > 0)) return;
    const float left = float(area.x), top = windowHeight - float(area.y + area.height);
    pixel.x = std::clamp(pixel.x, left, left + float(area.width));
    pixel.y = std::clamp(pixel.y, top, top + float(area.height));
}

// --- Editors. Others may serve by the time that the trap ends ---

void ZelVizSelectionTrapManager::LockEditors(int locks2D, int locks3D)
{
    if (!m_viewer) return;
    const auto last = ZelRef<ZelViewpointEditor>::Share(m_viewer->Get3DViewpointEditor()); // the first lock may end it
    for (const auto& [editor, locks] :
         {std::pair(m_viewer->Get2DViewpointEditor(), locks2D), std::pair(last.Get(), locks3D)}) {
        if (!editor || std::ranges::find(m_locked, editor->GetLink()) != m_locked.end()) continue;
        m_locked.push_back(editor->GetLink());
        editor->LockFor(this, locks);
    }
}

void ZelVizSelectionTrapManager::UnlockEditors()
{
    for (const auto& editor : std::exchange(m_locked, {}))
        if (*editor) (*editor)->LockFor(this, 0);
}

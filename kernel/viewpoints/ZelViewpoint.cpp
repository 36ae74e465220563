#include "kernel/viewpoints/ZelViewpoint.h"

#include "kernel/core/ZelVizBaseAbstractManager.h"
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/interaction/ZelTimeStampedEvent.h"
#include "kernel/render/ZelDLPool.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Announcement.h"
#include "kernel/viewpoints/VisuViewpointAnimation.h"
#include "kernel/viewpoints/ZelViewport.h"
#include "platform/framework/ZelCallbackManager.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>
#include <vector>

int ConvertPriority(ZelVPPriority priority)
{
    static constexpr int order[] = {1000, 100, 50, 4, 3, 2, 1, 0, -1, -2, -3, -4, -50, -1000};
    return priority >= 0 && priority < int(std::size(order)) ? order[priority] : 0;
}

ZelViewpoint::ZelViewpoint(const ZelViewpoint& other)
    : ZelEventSubscriber(other), m_zoom(other.m_zoom), m_stretchFactor(other.m_stretchFactor),
      m_minimumZoom(other.m_minimumZoom), m_maximumZoom(other.m_maximumZoom),
      m_stretchRectangle(other.m_stretchRectangle), m_viewer(other.m_viewer), m_initDone(other.m_initDone),
      m_showSpace(other.m_showSpace), m_printingState(other.m_printingState), m_stretched(other.m_stretched),
      m_renderingStyle(other.m_renderingStyle)
{
    if (other.m_viewport) SetViewport(other.m_viewport->Clone());
}

ZelViewpoint& ZelViewpoint::operator=(const ZelViewpoint& other)
{
    m_zoom = other.m_zoom;
    m_minimumZoom = other.m_minimumZoom;
    m_maximumZoom = other.m_maximumZoom;
    m_initDone = other.m_initDone;
    m_showSpace = other.m_showSpace;
    m_renderingStyle = other.m_renderingStyle;
    Modify();
    return *this;
}

ZelViewpoint::Rectangle ZelViewpoint::GetRectangleOn(const zel::Screen& picture) const
{
    const ZelVizViewer* const viewer = GetVizViewer();
    const ZelSupport* const window = viewer ? viewer->GetSupport() : nullptr;
    const Rectangle& own = m_stretchRectangle;
    if (!window || !(window->GetWidth() > 0) || !(window->GetHeight() > 0)) return own;
    const auto scale = [](int& from, int& length, float ratio) { // so that neighbours stay neighbours
        const float end = std::round(float(from + length) * ratio);
        from = int(std::round(float(from) * ratio));
        length = std::max(int(end) - from, 1);
    };
    Rectangle scaled = own;
    scale(scaled.x, scaled.width, picture.width / window->GetWidth());
    scale(scaled.y, scaled.height, picture.height / window->GetHeight());
    return scaled;
}

void ZelViewpoint::Freeze(const ZelViewpoint& source)
{
    CopyState(source);
    m_reps = source.m_reps;
    m_dialogReps = source.m_dialogReps;
    m_furtiveReps = source.m_furtiveReps;
    m_highlightReps = source.m_highlightReps;
    SetViewport(source.m_viewport ? source.m_viewport->Clone() : nullptr);
    m_viewer = source.m_viewer;
    m_animations = source.m_animations;
}

void ZelViewpoint::CopyState(const ZelViewpoint& source)
{
    m_zoom = source.m_zoom;
    m_stretchFactor = source.m_stretchFactor;
    m_minimumZoom = source.m_minimumZoom;
    m_maximumZoom = source.m_maximumZoom;
    m_stretchRectangle = source.m_stretchRectangle;
    m_initDone = source.m_initDone;
    m_showSpace = source.m_showSpace;
    m_priority = source.m_priority;
    m_printingState = source.m_printingState;
    m_stretched = source.m_stretched;
    m_renderingStyle = source.m_renderingStyle;
}

namespace {
void GiveBack(ZelPooledDisplayList& displayList)
{
    displayList.Reset();
    if (ZelDLPool* pool = displayList.GetPool())
        pool->ReleaseDL(&displayList);
    else
        delete &displayList;
}
}

ZelViewpoint::~ZelViewpoint()
{
    ++m_modificationDepth; // who listens to changes would ask a viewpoint that isn't whole any more
    ResetIndicator();
    ZelTimeStampedEvent event;
    if (m_movesWindow) {
        LetWindowRest();
        Dispatch(VIEWPOINT_ANIMATION_STOPED(), &event);
    }
    Dispatch(VIEWPOINT_DESTROYED(), &event);
    if (m_callbackManager) ZelVizViewer::ForgetViewpoint(*this); // copies for frames were in no viewer
    ResetFilledDisplayLists();
    if (m_displayListToFill) GiveBack(*m_displayListToFill); // of a walk that was broken off
    SetDisplayListPool(nullptr);
}

// --- Animation bracket ---

void ZelViewpoint::StartAnimation(void*)
{
    if (!GetVizViewer()) return;
    const auto alive = ZelRef<ZelViewpoint>::Share(this);
    if (m_animations++ > 0) return;
    if (ZelGraphicWindow* window = GetVizViewer()->GetSupport()) {
        window->GetLetter()->StartViewpointAnimation();
        m_movesWindow = true;
        if (ZelGetAnimationEdgeMode() || ZelGetMinimumFPSMode()) window->SetInMotion(ZelSupport::EdgesAreLeftOut, true);
    }
    ZelTimeStampedEvent event;
    Dispatch(VIEWPOINT_ANIMATION_STARTED(), &event);
}

void ZelViewpoint::StopAnimation(void*)
{
    if (!GetVizViewer()) return;
    const auto alive = ZelRef<ZelViewpoint>::Share(this);
    m_animations = std::max(m_animations - 1, 0);
    if (m_animations > 0) return;

    LetWindowRest();
    ZelTimeStampedEvent event;
    Dispatch(VIEWPOINT_ANIMATION_STOPED(), &event);
    zel::Announcement::ExpectNews(*this); // viewers take the view where it has come to rest
    Modify();
    ZelVizViewer::DrawWhatHasWaited();
}

void ZelViewpoint::LetWindowRest()
{
    if (!std::exchange(m_movesWindow, false)) return;
    ZelGraphicWindow* window = GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr;
    if (!window) return;
    window->GetLetter()->StopViewpointAnimation();
    if (!window->GetLetter()->IsViewpointAnimated()) window->SetInMotion(ZelSupport::EdgesAreLeftOut, false);
}

// --- On the way to another view ---

ZelRef<ZelViewpoint> ZelViewpoint::Arrive()
{
    const auto alive = ZelRef<ZelViewpoint>::Share(this);
    if (m_journey) m_journey->Arrive();
    return alive;
}

ZelViewpoint* ZelViewpoint::CloneAtGoal() const
{
    ZelViewpoint* const copy = Clone();
    if (m_journey) m_journey->Place(*copy, 1);
    return copy;
}

// --- Display lists ---

ZelDLPool* ZelViewpoint::GetDisplayListPool()
{
    if (!m_displayListPool) {
        m_displayListPool = new ZelDLPool;
        if (!Is3D()) m_displayListPool->SetType(ZelDisplayList2D);
    }
    return m_displayListPool;
}

void ZelViewpoint::SetDisplayListPool(ZelDLPool* pool)
{
    if (pool) pool->AddRef();
    if (m_displayListPool) m_displayListPool->Release();
    m_displayListPool = pool;
}

ZelPooledDisplayList* ZelViewpoint::GetPooledDisplayList(unsigned int slot)
{
    return GetDisplayListPool()->GetDL(1, slot);
}

void ZelViewpoint::AddFilledDisplayList(ZelPooledDisplayList* displayList)
{
    if (displayList && m_filledDisplayLists.Locate(displayList) < 0) m_filledDisplayLists.Append(displayList);
}

void ZelViewpoint::GiveFilledDisplayLists(ZelViewpoint& other)
{
    while (m_filledDisplayLists.Count()) {
        other.AddFilledDisplayList(m_filledDisplayLists[0]); // it stays here when memory is short
        m_filledDisplayLists.RemoveAt(0);
    }
}

void ZelViewpoint::ResetFilledDisplayLists()
{
    while (const int count = m_filledDisplayLists.Count()) GiveBack(*m_filledDisplayLists.RemoveAt(count - 1));
}

// --- Events ---

ZelCallbackManager* ZelViewpoint::GetCallbackManager()
{
    if (!m_callbackManager) m_callbackManager = ZelRef<ZelCallbackManager>::Take(new ZelCallbackManager(this));
    return m_callbackManager.Get();
}

void ZelViewpoint::Dispatch(const char* event, ZelNotification* notification)
{
    if (m_callbackManager) m_callbackManager->DispatchCallbacks(event, notification, this);
}

void ZelViewpoint::Announce()
{
    m_pending = 0;
    m_initDone = 1;
    if (!m_callbackManager || !zel::Announcement::IsNews(*this)) return;
    const zel::Announcement announcement(*this);
    Dispatch(VIEWPOINT_MODIFIED(), nullptr); // last: a callback may end this viewpoint
}

void ZelViewpoint::BeginModification()
{
    const auto alive = Arrive();
    ++m_modificationDepth;
}

void ZelViewpoint::Modify()
{
    if (m_modificationDepth > 0)
        m_pending = 1;
    else
        Announce();
}

void ZelViewpoint::EndModification(int notify)
{
    m_modificationDepth = std::max(m_modificationDepth - 1, 0);
    if (m_modificationDepth > 0 || !m_pending) return;
    if (notify)
        Announce();
    else
        m_pending = 0;
}

// --- State ---

void ZelViewpoint::SetZoomBounds(float a, float b)
{
    m_minimumZoom = std::min(a, b);
    m_maximumZoom = std::max(a, b);
    SetZoom(GetZoom());
}

void ZelViewpoint::SetViewport(ZelViewport* viewport) { m_viewport = ZelRef<ZelViewport>::Take(viewport); }

void ZelViewpoint::SetViewer(ZelVizViewer* viewer)
{
    const bool isOther = viewer != GetVizViewer();
    const std::shared_ptr<ZelVizViewer*> link = viewer ? viewer->GetLink() : nullptr; // it may end meanwhile
    if (m_animations > 0 && isOther) {
        m_animations = 1; // the viewer that it leaves would stay in motion for ever
        StopAnimation(nullptr);
    }
    m_viewer = link;
    m_stretchRectangle = {};
    if (m_journey && isOther) StartAnimation(nullptr); // the flight goes on
}

void ZelViewpoint::SetStretchRectangle(const Rectangle& rectangle)
{
    const auto getAll = [](const Rectangle& r) { return std::tie(r.x, r.y, r.width, r.height); };
    const bool isNew = getAll(rectangle) != getAll(m_stretchRectangle);
    m_stretchRectangle = rectangle;
    if (!isNew) return;
    if (m_modificationDepth > 0)
        m_pending = 1;
    else
        Dispatch(VIEWPOINT_MODIFIED(), nullptr); // the camera is the same, and may still have to be framed
}

ZelViewer* ZelViewpoint::GetViewer() const { return GetVizViewer() ? GetVizViewer()->GetZelViewer() : nullptr; }

int ZelViewpoint::IsEmpty() const
{
    for (const list<ZelRep>* reps : {m_reps, m_furtiveReps, m_dialogReps})
        if (reps && reps->Count() > 0) return 0;
    return 1;
}

void ZelViewpoint::RefreshBoundingElement()
{
    for (int i = 0; m_reps && i < m_reps->Count(); ++i) {
        ZelRep* rep = (*m_reps)[i];
        if (rep->IsInvalid()) rep->ComputeBoundingElement(!rep->IsHidden());
    }
}

namespace {
std::vector<ZelViewpoint*>& GetThoseWithIndicator()
{
    static auto* const viewpoints = new std::vector<ZelViewpoint*>;
    return *viewpoints;
}
}

void ZelViewpoint::SetIndicator(ZelIndicator* indicator, int isDefault)
{
    if (indicator && !m_indicator) GetThoseWithIndicator().push_back(this); // first, as it may find no memory
    if (!indicator && m_indicator) std::erase(GetThoseWithIndicator(), this);
    m_indicator = indicator;
    m_defaultIndicator = isDefault;
}

void ZelViewpoint::AttachIndicator(ZelIndicator* indicator) { SetIndicator(indicator, 0); }
void ZelViewpoint::AttachDefaultIndicator() { SetIndicator(nullptr, 1); }
void ZelViewpoint::ResetIndicator() { SetIndicator(nullptr, 0); }

void ZelViewpoint::ForgetIndicator(const ZelManipulator* indicator)
{
    const std::vector<ZelViewpoint*>& viewpoints = GetThoseWithIndicator();
    for (size_t i = viewpoints.size(); i-- > 0;) // from the end, as they leave the list
        if (viewpoints[i]->m_indicator == indicator) viewpoints[i]->AttachDefaultIndicator();
}

void ZelViewpoint::UnreferenceViewpointFromManager()
{
    if (ZelVizBaseAbstractManager* manager = sGetVizBaseManager()) manager->UnreferenceViewpoint(this);
}

#include "kernel/interaction/ZelIndicator.h"

#include "kernel/core/ZelPickingStyle.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/interaction/ZelVizHandlers.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {
bool TellsMovesAsMovesOver()
{
    static const bool answer = [] {
        const char* const value = ZelGetEnv("ZEL_MOVE_OVER");
        return value && std::atoi(value) != 0;
    }();
    return answer;
}
}

ZelIndicator::ZelIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint, const char* mediator)
    : ZelIndicator(father, name, viewpoint, CreateMediator(mediator))
{
}

ZelIndicator::ZelIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint,
                           ZelVizBaseManipulatorMediator* mediator)
    : ZelManipulator(father, name, nullptr, mediator ? mediator : CreateMediator("ZelIndicatorMediator")),
      _viewpoint(ZelRef<ZelViewpoint>::Share(&viewpoint)), m_event(ZelRef<ZelIndicateEvent>::Take(new ZelIndicateEvent))
{
    m_cursorStyle = m_savedCursor = ZelVizCursor::Default;
    if (GetMediator()) GetMediator()->SetViewpoint(&viewpoint);
}

void ZelIndicator::UpdateIndicateEvent(const ZelViewerEvent& event)
{
    ZelMathPointf nearPoint, farPoint;
    const ZelVizViewer* const viewer = event.GetVizViewer();
    if (viewer && event.GetDeviceEvent())
        viewer->ComputeModelFromDeviceEvent(nearPoint, farPoint, *_viewpoint, *event.GetDeviceEvent());
    *m_event = ZelIndicateEvent(nearPoint, farPoint, _viewpoint.Get(), &event);
}

ZelIndicateEvent* ZelIndicator::GetIndicateEvent(const ZelViewerEvent& event)
{
    UpdateIndicateEvent(event);
    return m_event.Get();
}

ZelNotification* ZelIndicator::Indicate(ZelNotification* event)
{
    if (!event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return event;
    return GetIndicateEvent(static_cast<ZelViewerEvent&>(*event));
}

ZelIndicator::~ZelIndicator() { DropTrap(); }

// --- Trap ---

void ZelIndicator::SetMultiSelBehavior(int value)
{
    _multiSelBehavior = value;
    if (value <= 0)
        DropTrap();
    else
        UseTrap(_trapManager ? GetTrapStyle() : unsigned(Trap::Rectangular));
}

void ZelIndicator::SetTrapStyle(unsigned int style)
{
    if (_multiSelBehavior > 0) UseTrap(style);
}

unsigned int ZelIndicator::GetTrapStyle() const { return _trapManager ? _trapManager->GetSelectionTrapStyle() : 0; }

void ZelIndicator::UseTrap(unsigned int style)
{
    if (GetTrapStyle() != style) {
        DropTrap();
        _trapManager = ZelRef<Trap>::Take(Trap::CreateSelectionTrapManager(style));
        if (_trapManager)
            _trapCompleted =
                AddCallback(_trapManager.Get(), Trap::TRAP_COMPLETED(), &ZelIndicator::EndOfTrapDefinitionCB);
    }
    if (_trapManager) _trapManager->EraseTrap();
}

void ZelIndicator::DropTrap()
{
    if (_trapManager) _trapManager->EraseTrap();
    _trapCompleted = {};
    _trapManager = {};
}

// --- Selection ---

void ZelIndicator::EndOfTrapDefinitionCB(const char*, void*, ZelNotification* trap, void*, ZelCallback)
{
    ZelVizViewer* const viewer = GetViewer();
    const auto* const definition = static_cast<ZelVizSelectionTrapDefinitionEvent*>(trap);
    const float* const points = definition ? definition->GetControlPoints() : nullptr;
    if (!points || !viewer || !_trapManager) return;
    const int count = definition->GetNbControlPoints();

    if (!_multiSelEvent) _multiSelEvent = ZelRef<ZelMultiSelEvent>::Take(new ZelMultiSelEvent);
    ZelPickPathList& list = *_multiSelEvent->GetContainedObject();
    list.Reset();
    switch (GetTrapStyle()) {
    case Trap::Rectangular: {
        constexpr int styles[] = {ZelPickInside, ZelPickNoOutside, ZelPickOutside, ZelPickNoInside};
        if (count != 2) break;
        viewer->Pick(styles[_multiSelBehavior <= 4 ? _multiSelBehavior - 1 : 0], (points[0] + points[2]) / 2,
                     (points[1] + points[3]) / 2, std::abs(points[2] - points[0]) / 2,
                     std::abs(points[3] - points[1]) / 2, list, nullptr, nullptr, 0, 0);
        break;
    }
    case Trap::Polygonal: {
        float width = 0, height = 0;
        viewer->GetGraphicSize(&width, &height);
        viewer->Pick(ZelPickInsidePolygon, width / 2, height / 2, width / 2, height / 2, list, nullptr, points, count,
                     0);
        break;
    }
    case Trap::FreeHand: PickAlong(*viewer, points, count, list); break;
    }
    // The background, which ends most picks, was not chosen.
    for (int i = list.GetPathCount() - 1; i >= 0; --i) {
        ZelPickPath* const path = list.GetPickPathList()[i];
        if (path->Size() > 0) continue;
        list -= *path;
        path->Release();
    }
    Send(new ZelMultiSel(_multiSelEvent.Get()));
}

// What the user sees under the way from point to point, each element once.
void ZelIndicator::PickAlong(ZelVizViewer& viewer, const float* points, int count, ZelPickPathList& list)
{
    const float size = float(std::max(viewer.GetPickWindowSize(), 1));
    const auto pick = [&](float x, float y) {
        ZelPickPathList found;
        viewer.Pick(ZelPickSimplePlain, x, y, size, size, found, nullptr, nullptr, 0, 0);
        ZelPickPath* const first = found.GetPickPathList()[0];
        for (int i = 0; first && i < list.GetPathCount(); ++i)
            if (first->HitsSameElement(*list.GetPickPathList()[i])) return;
        if (!first) return;
        first->AddRef();
        list += *first;
    };
    for (int i = 0; i < count; ++i) {
        const float *const from = points + 2 * i, *const to = i + 1 < count ? from + 2 : from;
        const int steps = std::max(int(std::ceil(std::hypot(to[0] - from[0], to[1] - from[1]) / size)), 1);
        for (int step = 0; step < steps; ++step) {
            const float part = float(step) / float(steps);
            pick(from[0] + part * (to[0] - from[0]), from[1] + part * (to[1] - from[1]));
        }
    }
}

// --- The dialogue ---

template<class Offer> bool ZelIndicator::IsTakenByTrap(ZelNotification* event, Offer offer)
{
    const ZelRef<Trap> trap = _trapManager; // the event may end it
    if (!trap || !event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return false;
    return offer(*trap, static_cast<ZelViewerEvent*>(event)) != S_OK;
}

bool ZelIndicator::IsTakenByTrap(ZelNotification* event, HRESULT (Trap::*step)(ZelViewerEvent*))
{
    return IsTakenByTrap(event, [step](Trap& trap, ZelViewerEvent* e) { return (trap.*step)(e); });
}

// The viewer whose cursor is kept while the pointer is elsewhere; null: none is.
ZelVizViewer* ZelIndicator::GetCursorSaver(ZelNotification* event) const
{
    const bool isFromViewer = event && event->IsAKindOf(ZelViewerEvent::MetaObject());
    const ZelVizViewer* const viewer = isFromViewer ? static_cast<ZelViewerEvent*>(event)->GetVizViewer() : nullptr;
    return viewer && viewer->GetSaveIndicatorCursor() ? GetViewer() : nullptr;
}

int ZelIndicator::Preactivate(ZelNotification* event, ZelManipulator* manipulator)
{
    const int taken =
        IsTakenByTrap(event, &Trap::Preactivate) ? 0 : ZelManipulator::Preactivate(Indicate(event), manipulator);
    if (ZelVizViewer* const viewer = GetCursorSaver(event)) viewer->SetCursor(ZelVizCursor::ZelVizStyle(m_savedCursor));
    return taken;
}

int ZelIndicator::EndPreactivate(ZelNotification* event, ZelManipulator* manipulator)
{
    if (ZelVizViewer* const viewer = GetCursorSaver(event))
        m_savedCursor = viewer->SetCursor(ZelVizCursor::ZelVizStyle(m_cursorStyle));
    if (IsTakenByTrap(event, &Trap::EndPreactivate)) return 0;
    return ZelManipulator::EndPreactivate(Indicate(event), manipulator);
}

int ZelIndicator::Activate(ZelNotification* event, ZelManipulator* manipulator)
{
    const auto activate = [](Trap& trap, ZelViewerEvent* e) { return trap.Activate(e->GetVizViewer(), e); };
    if (!IsTakenByTrap(event, activate)) return ZelManipulator::Activate(Indicate(event), manipulator);
    CaptureViewer(event); // for the selection to come
    return 0;
}

int ZelIndicator::Move(ZelNotification* event, ZelManipulator* manipulator)
{
    if (IsTakenByTrap(event, &Trap::Move)) return 0;
    if (TellsMovesAsMovesOver()) return ZelManipulator::MoveOver(Indicate(event), manipulator);
    return ZelManipulator::Move(Indicate(event), manipulator);
}

int ZelIndicator::Context(ZelNotification* event, ZelManipulator* manipulator)
{
    return ZelManipulator::Context(Indicate(event), manipulator);
}
int ZelIndicator::EndContext(ZelNotification* event, ZelManipulator* manipulator)
{
    return ZelManipulator::EndContext(Indicate(event), manipulator);
}

#define ZEL_OFFERED_STEP(Step)                                                                                         \
    int ZelIndicator::Step(ZelNotification* event, ZelManipulator* manipulator)                                        \
    {                                                                                                                  \
        return IsTakenByTrap(event, &Trap::Step) ? 0 : ZelManipulator::Step(Indicate(event), manipulator);             \
    }
ZEL_OFFERED_STEP(MoveOver)
ZEL_OFFERED_STEP(EndActivate)
ZEL_OFFERED_STEP(BeginManipulate)
ZEL_OFFERED_STEP(Manipulate)
ZEL_OFFERED_STEP(EndManipulate)
ZEL_OFFERED_STEP(Edit)
ZEL_OFFERED_STEP(EndEdit)
#undef ZEL_OFFERED_STEP

#include "kernel/interaction/ZelMouseDevice.h"

#include "kernel/frames/ZelFrameManager.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeyboardDevice.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/interaction/ZelVue.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelDragNotification.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <cmath>
#include <vector>

using namespace zel;

namespace {

enum Button { Selection = 1, Navigation = 2, Zoom = 4 };
constexpr int arrowFlags = ZelMouseEvent::StepLeft | ZelMouseEvent::StepRight;

// The flag that an event gets while a second button is held, too.
int GetChord(int pressed, int button)
{
    static constexpr int chords[3][3] = {{0, 1, 2}, {1, 0, 2}, {1, 2, 0}};
    const bool known = pressed >= 1 && pressed <= 3 && button >= 1 && button <= 3;
    return known ? chords[pressed - 1][button - 1] : 0;
}

template<class Event> const Event* As(ZelNotification* event)
{
    return event->IsAKindOf(Event::MetaObject()) ? static_cast<Event*>(event) : nullptr;
}

using Thing = std::vector<ZelPickPath*>; // the paths to one rep, which may have been hit in several places

int Find(const std::vector<Thing>& things, const ZelPickPath& path) // the nearest one when the thing has gone
{
    const auto found = std::ranges::find_if(things, [&](const Thing& each) { return each[0]->HasSameReps(path); });
    return found == things.end() ? 0 : int(found - things.begin());
}

std::vector<Thing> GetThings(const ZelPickPathList& list) // nearest first, without the background
{
    std::vector<Thing> things;
    for (int i = 0; ZelPickPath* path = list.GetPickPathList()[i]; ++i) {
        if (path->Size() == 0) continue;
        const auto same = std::ranges::find_if(things, [&](const Thing& t) { return t[0]->HasSameReps(*path); });
        if (same == things.end())
            things.push_back({path});
        else
            same->push_back(path);
    }
    return things;
}

// Makes the thing come first that many steps further on. The background stays last.
void Turn(ZelPickPathList& list, int steps)
{
    std::vector<Thing> things = GetThings(list);
    const int count = int(things.size()), first = count ? (steps % count + count) % count : 0;
    if (first == 0) return;
    std::ranges::rotate(things, things.begin() + first);

    ZelPickPathList turned;
    const auto take = [&](ZelPickPath* path) {
        path->AddRef();
        turned += *path;
    };
    for (const Thing& thing : things) std::ranges::for_each(thing, take);
    for (int i = 0; ZelPickPath* path = list.GetPickPathList()[i]; ++i)
        if (path->Size() == 0) take(path);
    list = turned;
}

float SquareDistance(const ZelMathPoint2Df& a, float x, float y)
{
    return (a.x - x) * (a.x - x) + (a.y - y) * (a.y - y);
}

bool IsFrameWaiting(const ZelVizViewer& viewer)
{
    const ZelFrameManager* const frames = ZelVisualizationScheduler::GetInstance()->GetFrameManager();
    return frames && frames->IsFrameWaiting(viewer.GetSupport());
}

} // namespace

// What an event leads to may end the viewer and its devices: both last until the event has been dealt with.
#define ZEL_KEEP_VIEWER                                                                                                \
    const auto aliveViewer = ZelRef<ZelVizViewer>::Share(_vizViewer);                                                  \
    const auto alive = ZelRef<ZelMouseDevice>::Share(this);

ZelMouseDevice::ZelMouseDevice(ZelVizViewer* viewer, ZelViewerEvent* event, ZelKeyboardDevice* keyboard)
    : ZelDevice(viewer, event), m_recording(ZelRecord::IsRecording())
{
    if (event && event->GetDeviceEvent())
        m_event = ZelRef<ZelMouseEvent>::Share(static_cast<ZelMouseEvent*>(event->GetDeviceEvent()));
    else
        m_event = ZelRef<ZelMouseEvent>::Take(new ZelMouseEvent);
    m_event->_flags = 0;
    if (event) {
        event->SetPickPath(&m_path);
        event->SetPickPathUnder(&m_pathUnder);
    }
    if (keyboard)
        m_modifiers = ZelAddCallback(this, keyboard, ZelKeyboardDevice::GENERAL_MODIFIERS_MODIFIED(),
                                     &ZelMouseDevice::ModifiersChanged);
}

ZelMouseDevice::~ZelMouseDevice()
{
    if (!_currentEvent) return;
    _currentEvent->SetPickPath(nullptr);
    _currentEvent->SetPickPathUnder(nullptr);
}

void ZelMouseDevice::SetCurrentEventMousePoint(float x, float y) { m_event->_position = {x, y}; }

void ZelMouseDevice::ForgetManipulator(const ZelManipulator* manipulator)
{
    ZelDevice::ForgetManipulator(manipulator);
    if (m_draggedOver == manipulator) m_draggedOver = nullptr;
}

void ZelMouseDevice::ForgetViewpoint(const ZelViewpoint& viewpoint)
{
    const auto forget = [&](ZelPickPath& path) {
        if (path.GetViewpoint() == &viewpoint) path.SetViewpoint(nullptr);
    };
    forget(m_path);
    forget(m_pathUnder);
    for (int i = 0; ZelPickPath* path = m_list.GetPickPathList()[i]; ++i) forget(*path);
}

void ZelMouseDevice::SetViewpointEditor(ZelViewpointEditor* editor)
{
    if (editor == _viewpointEditor) return;
    ZEL_KEEP_VIEWER
    if (m_state == DragsViewpoint) EndEditing();
    _viewpointEditor = editor;
}

void ZelMouseDevice::ForgetEditor(const ZelViewpointEditor* editor)
{
    if (_viewpointEditor == editor && m_state == DragsViewpoint) m_state = Idle;
    ZelDevice::ForgetEditor(editor);
}

// --- Events of the window ---

int ZelMouseDevice::InterpretDeviceEvent(ZelNotification* event, void*)
{
    if (!event) return 0;
    m_event->_flags &= ~arrowFlags;
    if (m_busy) return 0;
    ZEL_KEEP_VIEWER
    if (event->IsAKindOf(ZelTimeStampedEvent::MetaObject()))
        m_event->_time = static_cast<ZelTimeStampedEvent*>(event)->_time;

    if (const auto* twice = As<ZelDoubleClick>(event)) {
        PressAgain(*twice);
    } else if (const auto* press = As<ZelPressEvent>(event)) {
        PressButton(*press);
    } else if (const auto* motion = As<ZelMotionEvent>(event)) {
        Move(*motion);
    } else if (const auto* release = As<ZelReleaseEvent>(event)) {
        ReleaseButton(*release);
    } else if (const auto* wheel = As<ZelWheelEvent>(event)) {
        TurnWheel(*wheel);
    }
    return 0;
}

void ZelMouseDevice::ManipulateAgain()
{
    if (m_pressed == Selection && _plugedManip && _vizViewer) {
        PickAnew();
        _vizViewer->Manipulate(_plugedManip, this);
    } else if (m_state == DragsViewpoint && _viewpointEditor) {
        _viewpointEditor->Manipulate(m_event.Get());
    }
}

// --- Buttons ---

void ZelMouseDevice::PressButton(const ZelPressEvent& event)
{
    // A press elsewhere than at the last motion would select what nobody has pointed at.
    constexpr float guard = 4;
    const auto x = float(event._x), y = float(event._y);
    if (!m_recording && x >= 0 && y >= 0) {
        if (SquareDistance(m_event->_position, x, y) > guard * guard) return;
        m_event->_position = {x, y}; // small steps before it weren't noticed
    }
    m_isOutside = false;
    if (m_pressed == event._button) EndDrag(std::exchange(m_pressed, 0), true); // its release went elsewhere
    if (m_pressed) CatchUp();

    if (const int chord = GetChord(m_pressed, event._button)) {
        m_event->_flags |= chord;
        return ManipulateAgain();
    }
    m_pressed = event._button;
    switch (event._button) {
    case Selection: PressSelection(); break;
    case Navigation: BeginEditing(); break;
    case Zoom: // as a press with a chord that ends at once: the editor goes on with its second action
        m_pressed = Navigation;
        BeginEditing();
        m_event->_flags |= ZelMouseEvent::FirstChord;
        ManipulateAgain();
        m_event->_flags &= ~ZelMouseEvent::FirstChord;
        ManipulateAgain();
        break;
    default: break;
    }
}

void ZelMouseDevice::PressAgain(const ZelDoubleClick& event)
{
    ZelPressEvent press;
    press.Fill(event._device, event._time, event._button, -1, -1);
    if (event._button == Navigation || GetChord(m_pressed, event._button)) return PressButton(press);
    if (event._button != Selection || !_plugedManip || !_vizViewer) return;

    // The first click may have hidden what it has hit: then the second one is a click of its own.
    LookAtRest();
    bool isStillThere = _pointedManip == _plugedManip;
    for (int i = 0; const ZelPickPath* path = m_list.GetPickPathList()[i]; ++i)
        isStillThere |= path->HasSameReps(m_clicked);
    isStillThere ? _vizViewer->Edit(_plugedManip, this) : PressButton(press);
}

void ZelMouseDevice::PressSelection()
{
    if (!_vizViewer) return;
    LookAtRest(); // something may have been hidden or moved since the last motion
    PickAnew();
    m_clicked = m_path;
    m_activating = true;
    _vizViewer->Activate(_pointedManip, this);
    m_activating = false;
    // The click may ask the user something, and so may the drag that begins: then the release has come meanwhile.
    if (m_pressed == Selection && _plugedManip) _vizViewer->BeginManipulate(_plugedManip, this);
    if (m_pressed == Selection) {
        if (_plugedManip) m_state = DragsManipulator;
        SetUseState(ZelDeviceUsed);
    }
    _vizViewer->CheckAutomaticBehavior();
    if (std::exchange(m_drillWanted, false)) StartDrill();
}

void ZelMouseDevice::BeginEditing()
{
    m_isBehind = false;
    if (_viewpointEditor) {
        m_state = DragsViewpoint;
        const auto editor = ZelRef<ZelViewpointEditor>::Share(_viewpointEditor);
        editor->BeginManipulate(m_event.Get());
        // The release may have come inside, even before an override has let the base begin.
        if (m_state != DragsViewpoint) return editor->EndManipulate(nullptr);
    }
    SetUseState(ZelDeviceUsed);
}

void ZelMouseDevice::ReleaseButton(const ZelReleaseEvent& event)
{
    CatchUp();
    if (const int chord = GetChord(m_pressed, event._button)) {
        m_event->_flags &= ~chord;
        return ManipulateAgain();
    }
    const bool drags = event._button == Selection || event._button == Navigation || event._button == Zoom;
    if (drags) EndDrag(event._button, !event._keepPick);
    m_pressed = 0;
    if (!drags) LookAtRest(); // it has held looks up
}

void ZelMouseDevice::EndDrag(int button, bool elect)
{
    if (m_state == DragsViewpoint)
        EndEditing();
    else if (button == Selection)
        EndManipulation();
    m_state = Idle;
    SetUseState(ZelDeviceFree);
    if (_pointedManip && button == Selection && _currentEvent) {
        const auto pointed = ZelRef<ZelManipulator>::Share(_pointedManip);
        pointed->Preactivate(_currentEvent.Get(), nullptr);
        return;
    }
    PickAnew();
    if (elect) ElectionManipulator(0);
}

void ZelMouseDevice::EndManipulation()
{
    m_event->_flags = 0;
    if (_plugedManip && _vizViewer) _vizViewer->EndManipulate(_plugedManip, this);
}

void ZelMouseDevice::EndEditing()
{
    SetUseState(ZelDeviceFree);
    if (std::exchange(m_event->_flags, 0) && _viewpointEditor) _viewpointEditor->Manipulate(m_event.Get());
    if (_viewpointEditor) _viewpointEditor->EndManipulate(m_event.Get());
    m_state = Idle;
}

void ZelMouseDevice::LetGo()
{
    SetViewpointEditor(nullptr);
    if (m_state == DragsManipulator) EndManipulation();
    m_state = Idle;
    m_pressed = 0;
    LeavePointedManipulator();
}

void ZelMouseDevice::LeaveWindow()
{
    if (m_busy || m_pressed) return;
    m_isOutside = true;
    m_isBehind = false;
    if (!_pointedManip || _pointedManip->GetInteractiveState() != ZelManipulator::Preactivated) return;
    ZEL_KEEP_VIEWER
    LeavePointedManipulator();
}

// --- Motion ---

// The first step of a drag must be a clear one, and so must each step while nothing is dragged.
bool ZelMouseDevice::IsNoticed(const ZelMotionEvent& event)
{
    static const bool coarse = !ZelGetEnv("MouseSensibilityOn");
    constexpr float coarseStep = 4 * 4, fineStep = 1;
    const bool hasComeIn = std::exchange(m_isOutside, false);
    const float distance = SquareDistance(m_event->_position, event._x, event._y);
    float step = ZelGetAccuratePickingMode() ? fineStep : coarseStep;
    if (m_state == Idle) {
        m_firstMotion = true;
        if (m_recording) step = coarseStep;
        return hasComeIn || event._replayed || distance >= step;
    }
    if (!m_firstMotion) step = fineStep;
    if (m_recording && coarse) step = coarseStep;
    if (!event._replayed && distance < step) return false;
    m_firstMotion = false;
    return true;
}

void ZelMouseDevice::Move(const ZelMotionEvent& event)
{
    ZelVue::SetInteractiveState(ZelVueMoving);
    CheckModifiers();
    if (!IsNoticed(event)) return;
    m_event->_position = {event._x, event._y};
    m_event->_viewportPosition = event._viewportPosition;
    m_steps = m_changesAtRest = 0;
    m_isListGiven = false;

    if (m_pressed && event._buttons == 0) { // its release went elsewhere
        EndDrag(std::exchange(m_pressed, 0), true);
    }

    // Views and traps follow each motion. A look, or a step of a part, waits until the last one can be seen.
    const bool isPart = m_pressed == Selection && _plugedManip && !_plugedManip->IsAKindOf(ZelIndicator::MetaObject());
    const bool waits = event._frameWord && (m_pressed == 0 || isPart);
    m_isBehind = true;
    if (event._fresh && !waits) CatchUp();
}

void ZelMouseDevice::CatchUp()
{
    if (!m_isBehind || (m_pressed && IsUsed() != ZelDeviceUsed)) return; // a button that drags nothing holds looks up
    m_isBehind = false;
    if (m_pressed) return ManipulateAgain();
    PickAnew();
    ElectionManipulator(0);
}

void ZelMouseDevice::CheckModifiers()
{
    const ZelRecord* record = ZelRecord::GetMain();
    if (!record || record->IsReplay()) return; // a replay sends the keys
    ZEL_KEEP_VIEWER
    if (ZelKeyboardDevice* const keyboard = _vizViewer ? _vizViewer->GetKeyboardDevice() : nullptr)
        keyboard->LearnModifiers(_sModifier, _currentEvent ? _currentEvent->_time : 0); // which tells this device, too
    constexpr unsigned int mask = ZelShiftHeld | ZelControlHeld;
    const unsigned int modifiers = (m_event->_modifiers & ~mask) | (_sModifier & mask);
    if (modifiers == m_event->_modifiers) return;
    m_event->_modifiers = modifiers;
    ModifiersChanged(nullptr, nullptr, m_event.Get(), nullptr, 0);
}

void ZelMouseDevice::ModifiersChanged(const char*, void*, ZelNotification* notification, void*, ZelCallback)
{
    const auto* event = notification ? As<ZelDeviceEvent>(notification) : nullptr;
    if (!event) return;
    ZEL_KEEP_VIEWER
    m_event->_modifiers = event->_modifiers;
    if (_currentEvent) _currentEvent->_time = event->_time;
    if (m_pressed)
        IsUsed() == ZelDeviceUsed ? ManipulateAgain() : void();
    else if (_pointedManip && _vizViewer)
        _vizViewer->Move(_pointedManip, this);
}

namespace {

// Users may want the wheel to move the camera: towards what lies under the pointer, and straight back. 1 keeps the
// target, with steps that double the distance in two; 2 goes on by a tenth of it and takes the target along, but in
// parallel views, which would look the same from there.
int GetWheelMode()
{
    return ZelGetEnv("Zel_Phase2_Local_Transfo_2") ? 2 : ZelGetEnv("Zel_Phase2_Local_Transfo") ? 1 : 0;
}

void TakeStep(View3D& view, const Screen& screen, const ZelMathPoint2Df& pixel, float delta, int mode)
{
    const ZelMathVectorf way = view.ToModel(pixel, screen, view.focus) - view.eye; // to what the pointer shows there
    const ZelMathDirectionf there(way);
    const bool forwards = delta > 0;
    constexpr float halfDouble = 1.41421356f;
    const float share = mode == 2 ? 0.1f : forwards ? 1 - 1 / halfDouble : halfDouble - 1;
    const float step = std::abs(delta) * view.focus * share;
    if (!forwards)
        view.eye += view.sight * -step;
    else if (view.IsPerspective())
        view.eye += there * (step * (there * view.sight));
    else
        view.eye += way * (step / view.focus); // each point of the picture has an eye of its own
    if (mode == 1 || !view.IsPerspective())
        view.focus = std::max(view.focus + (forwards ? -step : step), view.focus / 100);
    view.Orthogonalize();
}

}

void ZelMouseDevice::MoveCamera(const Screen& window, float delta, int mode)
{
    Zel3DViewpoint& camera = *_vizViewer->GetMain3DViewpoint();
    const auto alive = camera.Arrive();
    View3D view = camera.GetView();
    const ZelMathPoint2Df pixel = m_event->_position;
    m_aim.isKnown &= m_aim.pixel == pixel && m_aim.eye == view.eye && m_aim.sight == view.sight;
    const bool isCutByHand = view.clippingMode != 0; // at distances from the eye
    if (delta > 0 && (view.IsPerspective() ? mode == 1 : !isCutByHand)) {
        // The way ends at what the pointer shows, not as far away as the target has been.
        if (!std::exchange(m_aim.isKnown, true))
            m_aim.isSomethingThere = _vizViewer->PickPoint(camera, pixel.x, pixel.y, m_aim.point);
        if (m_aim.isSomethingThere) {
            const float distance = (m_aim.point - view.eye) * view.sight;
            if (view.IsPerspective()) {
                view.focus = distance;
            } else { // whose focus is the scale: the eye goes there, unseen, or turns would swing the thing away
                view.eye += view.sight * (distance - view.focus);
                view.Orthogonalize();
            }
        }
    }
    TakeStep(view, camera.GetScreen(window), pixel, delta, mode);
    camera.SetView(view);
    m_aim.pixel = pixel;
    m_aim.eye = view.eye;
    m_aim.sight = view.sight;
}

// The wheel scrolls the drawing of the viewer, or zooms it with Control.
void ZelMouseDevice::TurnWheel(const ZelWheelEvent& event)
{
    CheckModifiers();
    const ZelGraphicWindow* window = _vizViewer ? _vizViewer->GetSupport() : nullptr;
    const int locks = _viewpointEditor ? _viewpointEditor->GetTransformationsEventsLocks() : 0;
    if (!window || locks & (ZelZoomLocked | ZelTranslationLocked)) return;
    const bool showsScene =
        _vizViewer->IsAKindOf(ZelViz3DViewer::MetaObject()) && _vizViewer->GetMainViewpoint()->Is3D();
    if (const int mode = GetWheelMode(); mode && showsScene) return MoveCamera(window->GetScreen(), event._delta, mode);
    Zel2DViewpoint* viewpoint = &_vizViewer->GetMainDrawing();
    const auto alive = viewpoint->Arrive();
    const zel::Screen screen = window->GetScreen();
    if (m_event->_modifiers & ZelControlHeld) return viewpoint->Step({}, std::exp(0.1f * event._delta), screen);
    viewpoint->Step({0, event._delta * viewpoint->GetScreen(screen).height / 10}, 1, screen);
}

// --- Keys ---

void ZelMouseDevice::ReceiveKeyEvent(ZelKeyboardEvent& event)
{
    ZEL_KEEP_VIEWER
    CatchUp();
    m_event->_flags &= ~arrowFlags;
    if (m_state == DragsViewpoint) {
        if (!_viewpointEditor) return;
        if (event._key != ZelKeyControl) return _viewpointEditor->Manipulate(&event);
        const int held = event._modifiers & ZelControlHeld ? ZelMouseEvent::FirstChord : 0;
        m_event->_flags = (m_event->_flags & ~ZelMouseEvent::FirstChord) | held;
        return;
    }

    const bool up = event._key == ZelKeyUp, down = event._key == ZelKeyDown;
    if (event._key == ZelKeyLeft) m_event->_flags |= ZelMouseEvent::StepLeft;
    if (event._key == ZelKeyRight) m_event->_flags |= ZelMouseEvent::StepRight;
    if (!up && !down && !(m_event->_flags & arrowFlags)) return;
    if (m_state == DragsManipulator) {
        if (!_plugedManip || !_vizViewer) return;
        if (up || down) DoPick(up ? 1 : -1);
        _vizViewer->Manipulate(_plugedManip, this);
    } else if (up || down) {
        if (m_isOutside) return;
        PickAnew();
        ElectionManipulator(up ? 1 : -1);
    } else if (_pointedManip && _currentEvent) {
        const auto pointed = ZelRef<ZelManipulator>::Share(_pointedManip);
        pointed->Move(_currentEvent.Get(), nullptr);
    }
}

// --- What lies under the pointer ---

void ZelMouseDevice::PickAnew()
{
    if (_vizViewer) _vizViewer->DoPickNextTime();
}

void ZelMouseDevice::TakeFirstPath()
{
    ZelPickPath* first = m_list.GetPickPathList()[0];
    m_pathUnder = first ? *first : ZelPickPath();
}

// Steps lead on from the thing that earlier ones have led to, whatever has come or gone before it. The list may stay as
// it is when nobody has asked for a pick.
void ZelMouseDevice::PickInTurn(int increment)
{
    const bool anew = _vizViewer->IsThereAPickingNextTime();
    const ZelPickPath* const first = m_steps ? m_list.GetPickPathList()[0] : nullptr;
    const ZelPickPath before = first ? *first : ZelPickPath();
    _vizViewer->IncrementPick(m_event->_position.x, m_event->_position.y, m_list, increment);
    if (anew && first) m_steps = Find(GetThings(m_list), before);
    m_steps += increment;
    Turn(m_list, anew ? m_steps : increment);
}

void ZelMouseDevice::DoPick(int increment)
{
    if (!_vizViewer) return;
    PickAnew();
    PickInTurn(increment);
    m_listPosition = m_list.GetPathCount() > 0;
    TakeFirstPath();
}

void ZelMouseDevice::LookAgain()
{
    PickAnew();
    if (!m_pressed && !m_isOutside) ElectionManipulator(0);
}

void ZelMouseDevice::LookAtRest()
{
    if (m_isOutside || m_isListGiven || m_state != Idle) return;
    PickAnew();
    Elect(0, false);
}

void ZelMouseDevice::FollowFrame()
{
    if (!_vizViewer || m_busy || m_isOutside) return;
    ZEL_KEEP_VIEWER
    if (m_isBehind) return CatchUp();

    // Something that gives way when it lights up would go on and off for ever.
    constexpr int patience = 8;
    if (m_pressed || m_changesAtRest == patience || IsFrameWaiting(*_vizViewer)) return;
    const ZelManipulator* const before = _pointedManip;
    LookAtRest();
    m_changesAtRest = _pointedManip == before ? 0 : m_changesAtRest + 1;
}

int ZelMouseDevice::StickToNextObject()
{
    if (!_vizViewer || m_listIndex >= int(GetThings(m_list).size())) return 0;
    ++m_listIndex;
    if (m_increment == 0) m_increment = 1;
    DoPick(m_increment);
    return 1;
}

int ZelMouseDevice::MoveToNextPickPath()
{
    const int count = m_list.GetPathCount();
    if (count == 0) return 0;
    const bool isThere = m_listPosition < count;
    m_pathUnder = *m_list.GetPickPathList()[isThere ? m_listPosition++ : count - 1];
    return isThere;
}

void ZelMouseDevice::ElectionManipulator(ZelPickPathList* list, int increment)
{
    if (!list) return;
    m_list = *list;
    ElectionManipulator(increment);
    m_isListGiven = true;
}

void ZelMouseDevice::ElectionManipulator(int increment)
{
    if (increment == 0) m_steps = 0;
    Elect(increment, true);
}

void ZelMouseDevice::Elect(int increment, bool hasMoved)
{
    if (!_vizViewer) return;
    if (_pointedManip && _pointedManip->GetInteractiveState() == ZelManipulator::InContextualMenu) return;
    ZEL_KEEP_VIEWER
    m_isBehind = m_isListGiven = false;
    const auto before = ZelRef<ZelManipulator>::Share(_pointedManip);
    const ZelPickPath pathBefore = m_path;
    m_increment = increment;
    PickInTurn(increment);
    SetPointedManip(_vizViewer->ChooseManipulator(m_list, m_path));
    m_listIndex = 1;
    if (m_list.GetPathCount()) TakeFirstPath();

    if (_pointedManip == before.Get()) {
        if (!_pointedManip) return;
        const bool isLeft = _pointedManip->GetInteractiveState() == ZelManipulator::Neutral; // by another window
        if (!m_path.HitsSameElement(pathBefore))
            _vizViewer->MoveOver(_pointedManip, this);
        else if (hasMoved || isLeft)
            _vizViewer->Move(_pointedManip, this);
        return;
    }
    if (before) _vizViewer->EndPreactivate(before.Get(), this);
    if (_pointedManip) _vizViewer->Preactivate(_pointedManip, this);
}

// --- Menus, drag and drop, drill ---

void ZelMouseDevice::InterpretContextEvent(ZelCommand*, ZelNotification* notification, void*, int mode)
{
    if (!notification) return;
    ZEL_KEEP_VIEWER
    ZelVue::SetInteractiveState(ZelVueInContextualMenu);
    if (mode == ContextOpens) {
        LookAtRest();
        if (!_pointedManip || !_vizViewer) return;
        PickAnew();
        m_busy = true;
        _vizViewer->Context(_pointedManip, this);
        return;
    }
    if (_pointedManip && _vizViewer) {
        int x = int(m_event->_position.x), y = int(m_event->_position.y);
        if (const ZelGraphicWindow* const window = _vizViewer->GetSupport()) {
            _vizViewer->GetMousePosition(&x, &y);
            m_isOutside = x < 0 || y < 0 || float(x) >= window->GetWidth() || float(y) >= window->GetHeight();
        }
        SetCurrentEventMousePoint(float(x), float(y));
        _vizViewer->EndContext(_pointedManip, this);
        LeavePointedManipulator();
    }
    m_busy = false;
    m_pressed = 0; // the menu has got the release
    LookAgain();
}

void ZelMouseDevice::LeavePointedManipulator()
{
    if (!_pointedManip || !_vizViewer) return;
    const auto pointed = ZelRef<ZelManipulator>::Share(_pointedManip);
    if (pointed->GetInteractiveState() == ZelManipulator::Preactivated)
        _vizViewer->EndPreactivate(pointed.Get(), this);
    else if (pointed->GetInteractiveState() == ZelManipulator::InContextualMenu) // nobody has closed it
        pointed->EndContext(_currentEvent.Get(), nullptr);
    SetPointedManip(nullptr);
}

void ZelMouseDevice::DragAndDropInformation(ZelCommand*, ZelNotification* information, void* data)
{
    const auto kind = DragKind(reinterpret_cast<intptr_t>(data));
    const auto* drag = information ? As<ZelDragNotification>(information) : nullptr;
    if (!drag || kind < DragEnter || kind > DragDrop) return;
    ZEL_KEEP_VIEWER
    if (_plugedManip && _plugedManip->GetInteractiveState() != ZelManipulator::Neutral && _vizViewer)
        _vizViewer->EndManipulate(_plugedManip, this);
    m_state = Idle;
    m_pressed = 0;
    SetCurrentEventMousePoint(float(drag->x), float(drag->y));
    m_isOutside = kind == DragLeave; // the window gets no motions meanwhile
    PickAnew();
    if (kind != DragOver) m_busy = kind == DragEnter;

    if (kind == DragEnter || kind == DragOver) {
        FindDraggedOverAgent(information, kind);
        return;
    }
    const auto before = ZelRef<ZelManipulator>::Share(std::exchange(m_draggedOver, nullptr));
    if (kind == DragLeave) {
        if (before) before->EndPreDrop(_currentEvent.Get(), information, nullptr);
        return;
    }
    if (before) before->Drop(_currentEvent.Get(), information, nullptr);
    PickAnew();
    ElectionManipulator(0);
}

ZelManipulator* ZelMouseDevice::FindDraggedOverAgent(ZelNotification* information, int kind)
{
    if (!_vizViewer || (kind != DragEnter && kind != DragOver)) return m_draggedOver;
    ZEL_KEEP_VIEWER
    PickAnew();
    _vizViewer->IncrementPick(m_event->_position.x, m_event->_position.y, m_list, 0);
    const auto before = ZelRef<ZelManipulator>::Share(m_draggedOver);
    const auto now = ZelRef<ZelManipulator>::Share(_vizViewer->ChooseManipulator(m_list, m_path));
    m_draggedOver = now.Get();
    TakeFirstPath();
    if (now && now.Get() == before.Get()) {
        now->PreDrop(_currentEvent.Get(), information, nullptr);
    } else {
        if (before) before->EndPreDrop(_currentEvent.Get(), information, nullptr);
        if (now) now->BeginPreDrop(_currentEvent.Get(), information, nullptr);
    }
    return m_draggedOver; // unless it has ended meanwhile
}

void ZelMouseDevice::StartDrill()
{
    if (!_vizViewer) return;
    if (m_activating) { // from within: after the activation
        m_drillWanted = true;
        return;
    }
    ZEL_KEEP_VIEWER
    if (_plugedManip) {
        _vizViewer->EndManipulate(_plugedManip, this);
        ElectionManipulator(0);
        m_state = Idle;
        SetUseState(ZelDeviceFree);
    }
    auto* notification = new ZelDrillStartNotif;
    ZelCleaner::DeleteOnTransactionEnd(notification);
    _vizViewer->SendNotification(_vizViewer->GetFather(), notification);
}

#include "kernel/navigation/ZelViewpointEditor.h"

#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewers/ZelVizViewerAccess.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <utility>

namespace {

constexpr int chords = ZelMouseEvent::FirstChord | ZelMouseEvent::SecondChord;

template<class Event> Event* As(ZelNotification* n)
{
    return n && n->IsAKindOf(Event::MetaObject()) ? static_cast<Event*>(n) : nullptr;
}

}

// --- Life ---

ZelViewpointEditor::ZelViewpointEditor(const ZelString& name, ZelViewpoint* viewpoint)
    : ZelCommand(nullptr, name), _viewpoint(ZelRef<ZelViewpoint>::Share(viewpoint))
{
    m_messages.LoadMsgCatalog("ZelViewpointEditor"); // without it there are no texts
}

ZelViewpointEditor::~ZelViewpointEditor()
{
    const list<ZelVizViewer> viewers = ZelVizViewer::GetViewerClassList();
    for (int i = 0; i < viewers.Count(); ++i) viewers[i]->ForgetEditor(this);
    while (m_animations-- > 0) _viewpoint->StopAnimation(this);
    CloseManipulation();
    *m_link = nullptr;
}

void ZelViewpointEditor::Activate(ZelNotification* event)
{
    if (const auto* viewerEvent = As<ZelViewerEvent>(event)) SetVizViewer(viewerEvent->GetVizViewer());
}

void ZelViewpointEditor::SetViewer(ZelViewer* viewer) { SetVizViewer(ZelVizGetVizViewer(viewer)); }

void ZelViewpointEditor::SetVizViewer(ZelVizViewer* viewer)
{
    if (viewer == _viewer) return;
    const auto alive = ZelRef<ZelCommand>::Share(this);
    if (_viewer) LeaveViewer();
    CloseManipulation();
    _viewer = viewer;
    m_viewerEnds = viewer ? AddCallback(viewer, ZelVizViewer::VIEWER_DESTROYED(), &ZelViewpointEditor::ViewerEnds) : 0;
}

void ZelViewpointEditor::SetTransformationsEventsLocks(int locks)
{
    if (std::exchange(_transformationsEventsLocks, locks) == locks || !_viewer) return;
    _viewer->GetCallbackManager()->DispatchCallbacks(ZelVizViewer::VIEWER_TRANSFO_MODE_CHANGED(), nullptr);
}

void ZelViewpointEditor::LockFor(const void* owner, int locks)
{
    if (m_locksOfOthers.empty()) m_ownLocks = _transformationsEventsLocks;
    std::erase_if(m_locksOfOthers, [owner](const Locks& other) { return other.owner == owner; });
    if (locks) m_locksOfOthers.push_back({owner, locks});
    int all = m_ownLocks;
    for (const Locks& other : m_locksOfOthers) all |= other.locks;
    SetTransformationsEventsLocks(all);
}

void ZelViewpointEditor::InitActionPointers()
{
    for (Actions& actions : _actions) {
        actions.start = nullptr;
        actions.key = nullptr;
        actions.cursor = ZelVizCursor::Default;
    }
}

// --- Brackets ---

void ZelViewpointEditor::Start(ZelMouseEvent& event)
{
    _startPosition = _lastPosition = event._position;
    BeginAnimation();
}

void ZelViewpointEditor::Stop(ZelMouseEvent&) { EndAnimation(); }

void ZelViewpointEditor::BeginAnimation()
{
    if (!_viewpoint) return;
    ++m_animations;
    _viewpoint->StartAnimation(this);
}

void ZelViewpointEditor::EndAnimation()
{
    if (m_animations == 0) return; // its start was never called
    --m_animations;
    _viewpoint->StopAnimation(this);
}

void ZelViewpointEditor::LetArrive()
{
    if (_viewpoint) _viewpoint->Arrive();
}

void ZelViewpointEditor::OpenManipulation()
{
    if (m_manipulating || !_viewer) return;
    m_manipulating = true;
    if (ZelGraphicWindow* window = _viewer->GetSupport()) window->GetLetter()->StartViewpointManipulation();
    _viewer->GetCallbackManager()->DispatchCallbacks(ZelVizViewer::VIEWER_BEGIN_VIEWPOINT_MANIPULATION(), nullptr);
}

void ZelViewpointEditor::CloseManipulation()
{
    if (!std::exchange(m_manipulating, false) || !_viewer) return;
    const auto viewer = ZelRef<ZelVizViewer>::Share(_viewer); // whoever hears of the end may take the editor out
    const auto window = ZelRef<ZelGraphicWindow>::Share(viewer->GetSupport());
    ShowText({}); // which told what the drag does
    viewer->GetCallbackManager()->DispatchCallbacks(ZelVizViewer::VIEWER_END_VIEWPOINT_MANIPULATION(), nullptr);
    if (!window) return;
    window->GetLetter()->StopViewpointManipulation();
    ZelVizViewer::DrawWhatHasWaited();
}

// --- Gestures ---

void ZelViewpointEditor::TakeCursor(Slot slot)
{
    const ZelVizCursor::ZelVizStyle style = _actions[slot].cursor, before = SetCursor(style);
    m_savedCursor = before == style ? ZelVizCursor::Default : before; // handlers may not know the one before
}

void ZelViewpointEditor::BeginManipulate(ZelNotification* n)
{
    auto* event = As<ZelMouseEvent>(n);
    if (!event || m_isBeginning) return; // let go and pressed again inside the first step: that drag ends first
    const auto alive = ZelRef<ZelViewpointEditor>::Share(this);
    m_last = *event;
    m_isHeld = true;
    LetArrive();
    OpenManipulation();
    _actions[EveryGesture].start(*this, *event);
    if (m_isHeld && m_state == Idle) {
        const struct Scope {
            explicit Scope(bool& state) : isBeginning(state) { isBeginning = true; }
            ~Scope() { isBeginning = false; }
            bool& isBeginning;
        } scope(m_isBeginning);
        BeginGesture(*event);
    }
    m_lastFlags = event->_flags;
    if (!m_isHeld) EndManipulate(event); // whoever heard of it has ended the drag, which went on beginning
}

void ZelViewpointEditor::BeginGesture(ZelMouseEvent& event)
{
    m_press = event;
    const bool control = event._modifiers & ZelControlHeld, shift = event._modifiers & ZelShiftHeld;
    if (control && Has(ControlClick)) {
        SetMessage(Message(ControlClick, 200), Message(ControlDrag, 100), 0, 0);
        TakeCursor(ControlClick);
        m_state = ControlClickPending;
    } else if (control && (Has(ControlDrag) || Has(ChordDrag))) {
        const Slot slot = Has(ControlDrag) ? ControlDrag : ChordDrag;
        SetMessage(0, Message(ControlDrag, 100), 0, 0);
        TakeCursor(slot);
        _actions[slot].start(*this, event); // which may show another one for a while
        m_state = slot == ControlDrag ? ControlDragging : ChordDragging;
    } else if (shift && Has(ShiftDrag)) {
        TakeCursor(ShiftDrag);
        _actions[ShiftDrag].start(*this, event);
        SetMessage(Message(ShiftDrag, 100), 0, 0, 0);
        m_state = ShiftDragging;
    } else {
        SetMessage(Message(Click, 200), Message(Drag, 100), Message(ChordDrag, 300), Message(ControlDrag, 400));
        if (Has(Click)) {
            TakeCursor(Click);
            m_state = ClickPending;
        } else if (Has(Drag)) {
            TakeCursor(Drag);
            _actions[Drag].start(*this, event);
            m_state = Dragging;
        }
    }
}

void ZelViewpointEditor::Manipulate(ZelNotification* n)
{
    const auto alive = ZelRef<ZelViewpointEditor>::Share(this);
    LetArrive(); // somebody may have sent it elsewhere meanwhile
    if (auto* key = As<ZelKeyboardEvent>(n)) return Strike(*key);
    auto* event = As<ZelMouseEvent>(n);
    if (!event) return;
    m_last = *event;
    if (event->_flags == m_lastFlags)
        Drive(*event);
    else
        ChangeChord(*event);
    if (!m_isHeld && m_state != Idle) EndManipulate(event); // as in BeginManipulate
}

void ZelViewpointEditor::Drive(ZelMouseEvent& event)
{
    switch (m_state) {
    case ClickPending:
        LeaveClick();
        _actions[Drag].drive(*this, event);
        break;
    case Dragging: _actions[Drag].drive(*this, event); break;
    case ChordDragging: _actions[ChordDrag].drive(*this, event); break;
    case ChordPending:
        m_state = ChordDragging;
        _actions[ChordDrag].start(*this, event); // which may choose what comes after it
        if (m_state != ChordDragging) break;     // somebody has ended the drag meanwhile
        SetMessage(Message(ChordDrag, 100), Message(ControlDrag, 200), 0, 0);
        SetCursor(_actions[ChordDrag].cursor);
        break;
    case ControlClickPending:
        m_state = Has(ControlDrag) ? ControlDragging : Idle; // the click is dropped
        _actions[ControlDrag].start(*this, event);
        SetCursor(Has(ControlDrag) ? _actions[ControlDrag].cursor : ZelVizCursor::Default);
        SetMessage(Message(ControlDrag, 100), 0, 0, 0);
        break;
    case ControlDragging: _actions[ControlDrag].drive(*this, event); break;
    case ShiftDragging: _actions[ShiftDrag].drive(*this, event); break;
    case Idle: break;
    }
}

void ZelViewpointEditor::LeaveClick() // it was the beginning of a drag
{
    m_state = Dragging;
    _actions[Drag].start(*this, m_press);
    if (m_state != Dragging) return; // somebody has ended the drag meanwhile
    SetCursor(_actions[Drag].cursor);
    SetMessage(Message(Drag, 100), Message(ChordDrag, 300), Message(ControlDrag, 400), 0);
}

void ZelViewpointEditor::ChangeChord(ZelMouseEvent& event)
{
    m_lastFlags = event._flags;
    if ((!Has(ChordHook) && !Has(ChordDrag)) || !_viewpoint) return;
    // Between two gestures the viewpoint doesn't come to rest.
    const auto viewpoint = _viewpoint;
    viewpoint->StartAnimation(this);
    if (event._flags & chords)
        BeginChord(event);
    else
        EndChord(event);
    viewpoint->StopAnimation(this);
}

void ZelViewpointEditor::BeginChord(ZelMouseEvent& event)
{
    if (m_state != ClickPending && m_state != Dragging && m_state != ControlDragging) return;
    if (m_state == ClickPending) m_state = Idle; // or motions that come meanwhile would begin its drag
    if (m_state == Dragging) _actions[Drag].stop(*this, event);
    if (Has(ChordHook) && !Has(ChordDrag)) {
        _actions[ChordHook].start(*this, event);
        _actions[ControlDrag].start(*this, event);
        SetMessage(Message(ControlDrag, 100), Message(ChordHook, 400), 0, 0);
        SetCursor(_actions[ControlDrag].cursor);
        m_state = ControlDragging;
        return;
    }
    if (m_state == ControlDragging) _actions[ControlDrag].stop(*this, event);
    SetCursor(_actions[ChordDrag].cursor);
    if (Has(ChordHook)) { // which of the two it is, the next event tells
        SetMessage(Message(ChordDrag, 100), Message(ChordHook, 500), 0, 0);
        m_state = ChordPending;
        return;
    }
    SetMessage(Message(ChordDrag, 100), Message(ControlDrag, 200), 0, 0);
    _actions[ChordDrag].start(*this, event);
    m_state = ChordDragging;
}

void ZelViewpointEditor::EndChord(ZelMouseEvent& event)
{
    if (m_state == ChordPending) {
        _actions[ChordHook].start(*this, event);
    } else if (m_state == ChordDragging) {
        if (!Has(ControlDrag)) return SetMessage(0, Message(ChordDrag, 300), Message(ChordHook, 400), 0);
        _actions[ChordDrag].stop(*this, event);
        _actions[ControlDrag].start(*this, event);
    } else {
        return;
    }
    m_state = ControlDragging;
    SetCursor(_actions[ControlDrag].cursor);
    SetMessage(Message(ControlDrag, 100), Message(ChordDrag, 300), Message(ChordHook, 400), 0);
}

void ZelViewpointEditor::Strike(ZelKeyboardEvent& key)
{
    if (m_state == ClickPending && _actions[Drag].key) LeaveClick();
    const Slot slot = m_state == Dragging          ? Drag
                      : m_state == ChordDragging   ? ChordDrag
                      : m_state == ControlDragging ? ControlDrag
                      : m_state == ShiftDragging   ? ShiftDrag
                                                   : Unused;
    _actions[slot].key(*this, key);
}

void ZelViewpointEditor::EndManipulate(ZelNotification* n)
{
    auto* event = As<ZelMouseEvent>(n);
    if (event) m_isHeld = false; // else it may still be held, as when another mode is set
    if (!event && m_state == Idle && !m_manipulating) return;
    const auto alive = ZelRef<ZelViewpointEditor>::Share(this);
    if (event) m_last = *event;
    LetArrive();
    _actions[EveryGesture].stop(*this, m_last);
    EndGesture(m_last);
    SetMessage(0, 0, 0, 0);
    SetCursor(m_savedCursor);
    CloseManipulation();
}

void ZelViewpointEditor::EndGesture(ZelMouseEvent& event)
{
    switch (std::exchange(m_state, Idle)) {
    case ClickPending: _actions[Click].start(*this, event); break;
    case Dragging: _actions[Drag].stop(*this, event); break;
    case ChordDragging: _actions[ChordDrag].stop(*this, event); break;
    case ControlClickPending: _actions[ControlClick].start(*this, event); break;
    case ControlDragging: _actions[ControlDrag].stop(*this, event); break;
    case ShiftDragging: _actions[ShiftDrag].stop(*this, event); break;
    case ChordPending:
    case Idle: break;
    }
}

// --- What the user reads and sees ---

ZelVizCursor::ZelVizStyle ZelViewpointEditor::SetCursor(const ZelVizCursor::ZelVizStyle style)
{
    return _viewer ? _viewer->SetCursor(style) : style;
}

void ZelViewpointEditor::SetMessage(const int a, const int b, const int c, const int d)
{
    ZelUnicodeString text;
    for (const int number : {a, b, c, d}) {
        if (number == 0) continue;
        const ZelMsg message = m_messages.GetCatalogMsg(ZelString("ViewpointEditor") + number);
        if (message.IsEmpty() || message.GetParameterCount()) continue;
        if (!text.IsEmpty()) text += "  ";
        text += message.BuildMessage();
    }
    ShowText(text);
}

void ZelViewpointEditor::SetMessage(const float value)
{
    ZelUnicodeString number, text;
    number.BuildFromNum(value, "%.2f");
    const ZelMsg speed = m_messages.GetCatalogMsg("ViewpointEditor2");
    if (!speed.IsEmpty() && !speed.GetParameterCount()) text = speed.BuildMessage() + " ";
    ShowText(text + number);
}

void ZelViewpointEditor::ShowText(const ZelUnicodeString& text)
{
    if (_viewer) _viewer->SetStatusBarTemporaryText(text);
}

#include "kernel/interaction/ZelManipulator.h"

#include "kernel/core/ZelVizBaseAbstractManager.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/interaction/ZelVizHandlers.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelTrace.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <deque>
#include <vector>

namespace {

enum CursorStyle { DefaultCursor = 1, ManipulationCursor = 13 };

class ZelManipulatorMANIPULATOR_DESTROYEDEvt : public ZelNotification {
    ZEL_CLASS(ZelManipulatorMANIPULATOR_DESTROYEDEvt, ZelNotification)
};

// Manipulators that must not end before the last Unlock.
struct Waiting {
    ZelMutex mutex;
    int locks = 0;
    bool ending = false; // the outermost Unlock ends them; those inside leave it to that one
    std::deque<ZelManipulator*> queue;
    const ZelManipulator* told = nullptr; // its listeners know that it ends, but one of them has locked
};
Waiting& GetWaiting() // viewers may close until the very end
{
    static auto* const waiting = new Waiting;
    return *waiting;
}

void Unreference(ZelManipulator* manipulator) // wherever it serves
{
    ZelViewpoint::ForgetIndicator(manipulator);
    const list<ZelVizViewer>& viewers = ZelVizViewer::GetViewerClassList();
    for (int i = viewers.Count(); --i >= 0;) // from the end: some may end meanwhile
        if (ZelVizViewer* viewer = viewers[i]) viewer->UnreferenceManipulator(manipulator);
}

std::vector<ZelManipulator*>& GetThoseWithViewer()
{
    static auto* const manipulators = new std::vector<ZelManipulator*>;
    return *manipulators;
}

ZelVizManipulatorMediatorAbstractFactory* s_mediatorFactory;

} // namespace

void fSetManipulatorMediatorFactory(ZelVizManipulatorMediatorAbstractFactory* factory) { s_mediatorFactory = factory; }
ZelVizManipulatorMediatorAbstractFactory* fGetManipulatorMediatorFactory() { return s_mediatorFactory; }

// --- Life ---

ZelManipulator::ZelManipulator(ZelCommand* father, const ZelString& name, ZelRep* rep,
                               ZelVizBaseManipulatorMediator* mediator)
    : ZelCommand(father, name), m_rep(rep), m_mediator(ZelRef<ZelVizBaseManipulatorMediator>::Take(mediator))
{
    Trace("Create");
    if (rep) {
        rep->SetManipulator(this);
        CheckAutomaticImplementationOn(*rep);
    }
    if (!m_mediator) m_mediator = ZelRef<ZelVizBaseManipulatorMediator>::Take(CreateMediator("ZelManipulatorMediator"));
}

ZelManipulator::~ZelManipulator()
{
    Trace("Delete");
    if (m_isWaiting) std::erase(GetWaiting().queue, this);
    if (GetWaiting().told == this) GetWaiting().told = nullptr;
    std::erase(GetThoseWithViewer(), this);
    AssociateToRep(nullptr);
    Unreference(this);
    if (ZelVizBaseAbstractManager* manager = sGetVizBaseManager()) manager->UnreferenceManipulator(this);
}

void ZelManipulator::Destroy()
{
    Waiting& waiting = GetWaiting();
    const std::scoped_lock lock(waiting.mutex);
    if (waiting.locks == 0) return DestroyNow();
    if (m_isWaiting) return;
    waiting.queue.push_back(this);
    m_isWaiting = true;
}

void ZelManipulator::DestroyNow()
{
    ForgetViewer(); // no cursor is set any more
    Trace("ResetState");
    EndDialogue();
    AssociateToRep(nullptr); // or the next motion would find it again
    Unreference(this);
    RequestDelayedDestruction();
}

void ZelManipulator::Lock()
{
    const std::scoped_lock lock(GetWaiting().mutex);
    ++GetWaiting().locks;
}

void ZelManipulator::Unlock(ZelManipulator* current)
{
    Waiting& waiting = GetWaiting();
    const std::scoped_lock lock(waiting.mutex);
    if (--waiting.locks > 0 || waiting.ending) return;
    waiting.ending = true;
    while (waiting.locks == 0 && !waiting.queue.empty()) {
        ZelManipulator* next = waiting.queue.front();
        const auto alive = ZelRef<ZelManipulator>::Share(next);
        if (next == current && next != std::exchange(waiting.told, nullptr))
            if (ZelCallbackManager* manager = next->GetCallbackManager())
                manager->DispatchCallbacks(MANIPULATOR_DESTROYED(), nullptr);
        if (waiting.locks > 0) {
            waiting.told = next;
        } else {
            waiting.queue.pop_front();
            next->m_isWaiting = false;
            next->DestroyNow();
        }
    }
    waiting.ending = false;
}

const char* ZelManipulator::MANIPULATOR_DESTROYED() { return ZelManipulatorMANIPULATOR_DESTROYEDEvt::ClassName(); }

void ZelManipulator::Trace(const char* step) const
{
    static ZelTrace trace("ZelManip", "Manipulator state machine");
    if (trace.IsActive()) trace.Print("(ZelManip) %s->%s\n", static_cast<const char*>(GetName()), step);
}

// --- Reps ---

void ZelManipulator::AssociateToRep(ZelRep* rep)
{
    // Each rep calls DereferenceRep when it lets go.
    while (!m_moreReps.empty()) m_moreReps.extract(m_moreReps.begin()).value()->SetManipulator(nullptr);
    if (ZelRep* old = std::exchange(m_rep, nullptr)) old->SetManipulator(nullptr);
    if (!rep) return;
    rep->SetManipulator(this);
    m_rep = rep;
    CheckAutomaticImplementationOn(*rep);
}

void ZelManipulator::AddRepToManipulate(ZelRep* rep)
{
    if (!rep) return;
    rep->SetManipulator(nullptr);
    m_moreReps.insert(rep); // before it knows this one: memory may be short
    rep->SetManipulator(this);
    CheckAutomaticImplementationOn(*rep);
}

void ZelManipulator::RemoveRepToManipulate(ZelRep* rep)
{
    if (m_moreReps.erase(rep) > 0) rep->SetManipulator(nullptr);
}

void ZelManipulator::ReplaceRep(ZelRep& rep, ZelRep& by)
{
    by.SetManipulator(this);
    if (m_rep == &rep) m_rep = &by;
    if (auto place = m_moreReps.extract(&rep)) {
        place.value() = &by;
        m_moreReps.insert(std::move(place));
    }
    if (rep.GetManipulator() == this) rep.SetManipulator(nullptr);
}

void ZelManipulator::DereferenceRep(ZelRep* rep)
{
    if (m_rep == rep) m_rep = nullptr;
    m_moreReps.erase(rep);
}

void ZelManipulator::CheckAutomaticImplementationOn(ZelRep& rep)
{
    ZelVizViewer* viewer = ZelVizViewer::GetCurrentViewer();
    if (!viewer || viewer->GetInteractiveState() != ZelViewerActivated) return;
    const ZelPickPath& path = *viewer->GetCurrentPath();
    for (int i = 0; i < path.Size(); ++i)
        if (path[i] == &rep) return viewer->SetManipulatorToActive(this);
}

void ZelManipulator::InhibAutomaticActivation()
{
    ZelVizViewer* viewer = ZelVizViewer::GetCurrentViewer();
    if (viewer && viewer->GetManipulatorToActive() == this) viewer->RemoveManipulatorToActive();
}

// --- Viewer, cursor, sending ---

void ZelManipulator::CaptureViewer(ZelNotification* event)
{
    if (!event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return;
    ZelVizViewer* const viewer = static_cast<ZelViewerEvent*>(event)->GetVizViewer();
    if (viewer && !m_viewer) GetThoseWithViewer().push_back(this); // first, as it may find no memory
    if (!viewer && m_viewer) std::erase(GetThoseWithViewer(), this);
    m_viewer = viewer;
    if (m_mediator) m_mediator->SetViewer(m_viewer);
}

void ZelManipulator::ForgetViewer()
{
    std::erase(GetThoseWithViewer(), this);
    m_viewer = nullptr;
    if (m_mediator) m_mediator->SetViewer(nullptr);
}

void ZelManipulator::DereferenceViewer(ZelVizViewer* viewer)
{
    if (viewer == m_viewer) ForgetViewer();
}

void ZelManipulator::ForgetViewer(ZelVizViewer& viewer)
{
    // From the end, as each of them may leave the list: a viewer ends even when there is no memory for a copy.
    const std::vector<ZelManipulator*>& manipulators = GetThoseWithViewer();
    for (size_t i = manipulators.size(); i-- > 0;)
        if (i < manipulators.size()) manipulators[i]->DereferenceViewer(&viewer);
}

void ZelManipulator::SetCursor(int style)
{
    if (m_viewer) m_viewer->SetCursor(ZelVizCursor::ZelVizStyle(style));
}

void ZelManipulator::Send(ZelNotification* notification)
{
    if (!notification) return;
    if (!GetFather()) {
        notification->Release();
        return;
    }
    auto sent = ZelRef<ZelNotification>::Take(notification);
    ZelCleaner::DeleteOnTransactionEnd(notification);
    sent.Detach();
    SendNotification(GetFather(), notification);
}

// A step that finds no memory is lost: the dialogue goes on and comes to its end.
template<class Step, class... Values>
int ZelManipulator::SendStep(const char* name, ZelNotification* event, Values... values)
{
    Trace(name);
    ZelFailWhenMemoryIsShort(false, [&] { return Send(new Step(event, values...)), true; });
    // The father may have left a walk through what lies under the pointer in the middle.
    if (event && event->IsAKindOf(ZelViewerEvent::MetaObject())) static_cast<ZelViewerEvent*>(event)->EndWalk();
    return 1;
}

// --- The dialogue ---

int ZelManipulator::Preactivate(ZelNotification* event, ZelManipulator*)
{
    CaptureViewer(event);
    if (m_state != Neutral) return 0;
    m_state = Preactivated;
    SetCursor(m_cursorStyle);
    return SendStep<ZelPreactivate>("Preactivate", event);
}

// Whoever moves over a rep has come there.
bool ZelManipulator::IsUnderPointer(ZelNotification* event)
{
    if (event && m_state == Neutral) ZelManipulator::Preactivate(event, nullptr);
    return event && m_state == Preactivated;
}

int ZelManipulator::MoveOver(ZelNotification* event, ZelManipulator*)
{
    return IsUnderPointer(event) ? SendStep<ZelMoveOver>("MoveOver", event) : 0;
}

int ZelManipulator::Move(ZelNotification* event, ZelManipulator*)
{
    return IsUnderPointer(event) ? SendStep<ZelMove>("Move", event) : 0;
}

int ZelManipulator::EndPreactivate(ZelNotification* event, ZelManipulator*)
{
    if (m_state != Preactivated) return 0;
    m_state = Neutral;
    SetCursor(DefaultCursor);
    ForgetViewer();
    return SendStep<ZelEndPreactivate>("EndPreactivate", event);
}

bool ZelManipulator::StartActivation(ZelNotification* event)
{
    CaptureViewer(event);
    if (m_state != Preactivated) return false;
    m_state = Activated;
    m_active = 1;
    return true;
}

int ZelManipulator::Activate(ZelNotification* event, ZelManipulator*)
{
    return StartActivation(event) ? SendStep<ZelActivate>("Activate", event) : 0;
}

int ZelManipulator::DrillActivate(ZelNotification* event, ZelManipulator*)
{
    return StartActivation(event) ? SendStep<ZelDrillActivate>("Activate", event) : 0;
}

// The interactive state stays: the release that follows ends it.
int ZelManipulator::EndActivate(ZelNotification* event, ZelManipulator*)
{
    if (!m_active) return 0;
    m_active = 0;
    SetCursor(DefaultCursor);
    ForgetViewer();
    return SendStep<ZelEndActivate>("EndActivate", event);
}

int ZelManipulator::BeginManipulate(ZelNotification* event, ZelManipulator*)
{
    if (m_state != Activated) return 0;
    m_state = Manipulating;
    SetCursor(ManipulationCursor);
    return SendStep<ZelBeginManipulate>("BeginManipulate", event);
}

int ZelManipulator::Manipulate(ZelNotification* event, ZelManipulator*)
{
    return m_state == Manipulating ? SendStep<ZelManipulate>("Manipulate", event) : 0;
}

int ZelManipulator::EndManipulate(ZelNotification* event, ZelManipulator*)
{
    if (m_state != Manipulating && m_state != Activated) return 0;
    if (std::exchange(m_state, Neutral) == Activated) return 1; // a click without a drag
    SetCursor(DefaultCursor);
    return SendStep<ZelEndManipulate>("EndManipulate", event);
}

int ZelManipulator::Edit(ZelNotification* event, ZelManipulator*)
{
    return m_active && !m_editing ? SendStep<ZelEdit>("Edit", event, nullptr) : 0;
}

int ZelManipulator::EndEdit(ZelNotification* event, ZelManipulator*)
{
    if (!m_editing) return 0;
    m_editing = 0;
    return SendStep<ZelEndEdit>("Edit", event);
}

int ZelManipulator::Context(ZelNotification* event, ZelManipulator*)
{
    if (m_state != Preactivated) return 0;
    m_state = InContextualMenu;
    if (!m_viewer) return SendStep<ZelContext>("Context", event, nullptr);
    Trace("Context");
    m_viewer->SendZelContext(this, event);
    return 1;
}

int ZelManipulator::EndContext(ZelNotification* event, ZelManipulator*)
{
    if (m_state != InContextualMenu) return 0;
    m_state = Neutral;
    SetCursor(DefaultCursor);
    ForgetViewer();
    return SendStep<ZelEndContext>("EndContext", event);
}

int ZelManipulator::BeginPreDrop(ZelNotification* event, ZelNotification* drag, ZelManipulator*)
{
    if (m_preDropping) return 0;
    m_preDropping = 1;
    return SendStep<ZelBeginPreDrop>("BeginPreDrop", event, drag);
}

int ZelManipulator::PreDrop(ZelNotification* event, ZelNotification* drag, ZelManipulator*)
{
    return m_preDropping ? SendStep<ZelPreDrop>("PreDrop", event, drag) : 0;
}

int ZelManipulator::EndPreDrop(ZelNotification* event, ZelNotification* drag, ZelManipulator*)
{
    if (!m_preDropping) return 0;
    m_preDropping = 0;
    return SendStep<ZelEndPreDrop>("EndPreDrop", event, drag);
}

int ZelManipulator::Drop(ZelNotification* event, ZelNotification* drag, ZelManipulator*)
{
    if (!m_preDropping) return 0;
    SendStep<ZelDrop>("Drop", event, drag);
    m_preDropping = 0;
    return 1;
}

void ZelManipulator::ResetState()
{
    Trace("ResetState");
    EndDialogue();
}

// Through the virtual operations, so that derived classes end what they have begun.
void ZelManipulator::EndDialogue()
{
    switch (m_state) {
    case Preactivated: EndPreactivate(nullptr, nullptr); break;
    case Activated: EndActivate(nullptr, nullptr); break;
    case Manipulating: EndManipulate(nullptr, nullptr); break;
    case InContextualMenu: EndContext(nullptr, nullptr); break;
    default: break;
    }
    m_state = Neutral;
    if (m_active) EndActivate(nullptr, nullptr);
    if (m_editing) EndEdit(nullptr, nullptr);
    if (m_preDropping) EndPreDrop(nullptr, nullptr, nullptr);
}

// --- Names ---

const char* ZelManipulator::GetZelPreactivate() { return ZelPreactivate::ClassName(); }
const char* ZelManipulator::GetZelMoveOver() { return ZelMoveOver::ClassName(); }
const char* ZelManipulator::GetZelMove() { return ZelMove::ClassName(); }
const char* ZelManipulator::GetZelEndPreactivate() { return ZelEndPreactivate::ClassName(); }
const char* ZelManipulator::GetZelActivate() { return ZelActivate::ClassName(); }
const char* ZelManipulator::GetZelEndActivate() { return ZelEndActivate::ClassName(); }
const char* ZelManipulator::GetZelBeginManipulate() { return ZelBeginManipulate::ClassName(); }
const char* ZelManipulator::GetZelManipulate() { return ZelManipulate::ClassName(); }
const char* ZelManipulator::GetZelEndManipulate() { return ZelEndManipulate::ClassName(); }
const char* ZelManipulator::GetZelEdit() { return ZelEdit::ClassName(); }
const char* ZelManipulator::GetZelEndEdit() { return ZelEndEdit::ClassName(); }
const char* ZelManipulator::GetZelContext() { return ZelContext::ClassName(); }
const char* ZelManipulator::GetZelEndContext() { return ZelEndContext::ClassName(); }
const char* ZelManipulator::GetZelBeginPreDrop() { return ZelBeginPreDrop::ClassName(); }
const char* ZelManipulator::GetZelPreDrop() { return ZelPreDrop::ClassName(); }
const char* ZelManipulator::GetZelEndPreDrop() { return ZelEndPreDrop::ClassName(); }
const char* ZelManipulator::GetZelDrop() { return ZelDrop::ClassName(); }

// --- Mediator ---

ZelVizBaseManipulatorMediator* ZelManipulator::CreateMediator(const char* name)
{
    return s_mediatorFactory ? s_mediatorFactory->CreateMediator(name) : nullptr;
}

ZelBaseUnknown* ZelManipulator::SendCommandSpecificObject(const char* className, ZelNotification* n)
{
    return m_mediator ? m_mediator->DecodeInfo(className, n) : nullptr;
}

void ZelManipulator::SetIndication2D(Zel2DIndication indication)
{
    if (m_mediator) m_mediator->SetIndication2D(indication);
}

Zel2DIndication* ZelManipulator::GetIndication2DPtr()
{
    return m_mediator ? m_mediator->GetIndication2DPtr() : nullptr;
}

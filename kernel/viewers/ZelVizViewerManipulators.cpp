// Between the devices and the manipulators: who is meant, and what it is told.
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeyboardDevice.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/mouse3d/ZelSpaceDevice.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewers/ManipulatorElection.h"
#include "kernel/viewers/ZelVizViewer.h"

#include <utility>

using Update = ZelManipulatorUpdate;

// --- Steps of the dialogue ---

namespace {
constexpr int NoUpdate = -1;
}

// The manipulator, the device and the viewer may all be ended by what the step leads to: they last until its end.
template<class Step> void ZelVizViewer::Tell(ZelManipulator* manipulator, ZelDevice* device, int update, Step step)
{
    if (!manipulator || !device) return;
    const auto aliveViewer = ZelRef<ZelVizViewer>::Share(this);
    const auto aliveDevice = ZelRef<ZelDevice>::Share(device);
    const auto aliveManipulator = ZelRef<ZelManipulator>::Share(manipulator);
    ZelManipulator::Lock();
    step(device->GetCurrentEvent());
    if (update != NoUpdate) {
        Update record{manipulator, device, Update::ZelManipulatorUpdateType(update)};
        _callbackManager->DispatchCallbacks(VIEWER_UPDATE_MANIPULATOR(), nullptr, &record);
    }
    ZelManipulator::Unlock(manipulator);
}

void ZelVizViewer::Preactivate(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, Update::Preactivate, [&](ZelViewerEvent* event) {
        _interactiveState = ZelViewerPreactivated;
        manipulator->Preactivate(event, nullptr);
    });
}

void ZelVizViewer::MoveOver(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, Update::MoveOver, [&](ZelViewerEvent* event) { manipulator->MoveOver(event, nullptr); });
}

void ZelVizViewer::Move(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, Update::Move, [&](ZelViewerEvent* event) { manipulator->Move(event, nullptr); });
}

void ZelVizViewer::EndPreactivate(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, Update::EndPreactivate, [&](ZelViewerEvent* event) {
        _interactiveState = ZelViewerAtRest;
        manipulator->EndPreactivate(event, nullptr);
    });
}

template<class Step> void ZelVizViewer::TellActivation(ZelManipulator* manipulator, ZelDevice* device, Step step)
{
    Tell(manipulator, device, Update::Activate, [&](ZelViewerEvent* event) {
        if (ZelManipulator* before = device->GetPlugedManip()) {
            before->EndActivate(event, nullptr);
            device->SetPlugedManip(nullptr);
            _keyboardDevice->SetPlugedManip(nullptr);
        }
        if (device->GetPointedManip() != manipulator) return;
        _interactiveState = ZelViewerActivated;
        for (ZelDevice* both : {device, static_cast<ZelDevice*>(_keyboardDevice.Get())})
            both->SetPlugedManip(manipulator);
        step(event);
        // Events that came meanwhile may have lit up whoever is pointed at now. Those who act on clicks without the
        // base's Activate are just lit as before.
        const ZelManipulator* const pointed = device->GetPointedManip();
        const bool isLit = pointed && pointed->GetInteractiveState() == ZelManipulator::Preactivated;
        if (isLit && _interactiveState != ZelViewerActivated) return;
        for (ZelDevice* both : {device, static_cast<ZelDevice*>(_keyboardDevice.Get())}) both->SetPointedManip(nullptr);
    });
}

void ZelVizViewer::Activate(ZelManipulator* manipulator, ZelDevice* device)
{
    TellActivation(manipulator, device, [&](ZelViewerEvent* event) { manipulator->Activate(event, nullptr); });
}

void ZelVizViewer::DrillActivate(ZelManipulator* manipulator, ZelDevice* device)
{
    TellActivation(manipulator, device, [&](ZelViewerEvent* event) {
        manipulator->DrillActivate(event, nullptr);
        if (_mouseDevice->IsButtonHeld()) return;
        _interactiveState = ZelViewerAtRest; // no release will end the step
        manipulator->EndManipulate(event, nullptr);
    });
}

void ZelVizViewer::BeginManipulate(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, Update::BeginManipulate,
         [&](ZelViewerEvent* event) { manipulator->BeginManipulate(event, nullptr); });
}

void ZelVizViewer::Manipulate(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, NoUpdate, [&](ZelViewerEvent* event) {
        _interactiveState = ZelViewerManipulating;
        manipulator->Manipulate(event, nullptr);
        // The step may have asked the user something, and the button has gone up meanwhile.
        const bool goesOn = _interactiveState == ZelViewerManipulating || _mouseDevice->IsButtonHeld();
        if (_window && goesOn) _window->GetLetter()->StartManipulation();
    });
}

void ZelVizViewer::EndManipulate(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, NoUpdate, [&](ZelViewerEvent* event) {
        ComeToRest();
        manipulator->EndManipulate(event, nullptr);
    });
}

void ZelVizViewer::ComeToRest()
{
    _interactiveState = ZelViewerAtRest;
    if (!_window) return;
    _window->GetLetter()->StopManipulation();
    DrawWhatHasWaited();
}

// While something moves in one window, the ground and smooth edges of all wait for the end.
void ZelVizViewer::DrawWhatHasWaited()
{
    for (int i = 0; ZelVizViewer* const viewer = _viewerClass[i]; ++i) {
        const ZelGraphicWindow* const window = viewer->_window.Get();
        if (window && (window->IsEnvironmentActivated("Update") || window->GetNbJitteringSamples() > 1)) viewer->Draw();
    }
}

void ZelVizViewer::Edit(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, NoUpdate, [&](ZelViewerEvent* event) {
        _interactiveState = ZelViewerEditing;
        manipulator->Edit(event, nullptr);
        _interactiveState = ZelViewerAtRest;
    });
}

void ZelVizViewer::Context(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, Update::Context, [&](ZelViewerEvent*) {
        if (_contextualMenuHandler) _contextualMenuHandler->Context(manipulator, device);
    });
}

void ZelVizViewer::EndContext(ZelManipulator* manipulator, ZelDevice* device)
{
    Tell(manipulator, device, NoUpdate, [&](ZelViewerEvent*) {
        if (_contextualMenuHandler) _contextualMenuHandler->EndContext(manipulator, device);
    });
}

void ZelVizViewer::SendZelContext(ZelManipulator* manipulator, ZelNotification* notification)
{
    if (_contextualMenuHandler) _contextualMenuHandler->SendContext(manipulator, notification);
}

void ZelVizViewer::ReceiveKeyEvent(ZelKeyboardEvent& event) { _mouseDevice->ReceiveKeyEvent(event); }

ZelVizCursor::ZelVizStyle ZelVizViewer::SetCursor(ZelVizCursor::ZelVizStyle style)
{
    return _cursorHandler ? _cursorHandler->ChangeCursor(style) : style;
}

void ZelVizViewer::SetStatusBarTemporaryText(const ZelUnicodeString& text)
{
    if (_statusBarHandler) _statusBarHandler->ShowTemporaryText(text);
}

void ZelVizViewer::UnreferenceManipulator(ZelManipulator* manipulator)
{
    if (!_election) return; // it was never built
    const bool isDragged = _interactiveState == ZelViewerManipulating && _mouseDevice->GetPlugedManip() == manipulator;
    if (isDragged) ComeToRest(); // nobody will end it
    _mouseDevice->ForgetManipulator(manipulator);
    _keyboardDevice->ForgetManipulator(manipulator);
    _spaceDevice->ForgetManipulator(manipulator);
    if (_manipulatorToActive == manipulator) _manipulatorToActive = nullptr;
    if (_savedPointedManipulator == manipulator) _savedPointedManipulator = nullptr;
    _election->Forget(manipulator);
}

// --- Who is meant ---

void ZelVizViewer::DoPickNextTime() { _election->WishPick(true); }
void ZelVizViewer::DontPickNextTime() { _election->WishPick(false); }
int ZelVizViewer::IsThereAPickingNextTime() const { return _election->IsPickWished(); }

void ZelVizViewer::IncrementPick(float x, float y, ZelPickPathList& list, int)
{
    if (!_election->IsPickWished()) return;
    _election->WishPick(false);
    const auto size = float(GetPickWindowSize());
    Pick(ZelPickSimple, x, y, size, size, list, nullptr, nullptr, 0, 0);
}

ZelManipulator* ZelVizViewer::ChooseManipulator(ZelPickPathList& list, ZelPickPath& path)
{
    return _election->Choose(list, path);
}

ZelPickPath* ZelVizViewer::GetCurrentPath() { return &_election->GetCurrentPath(); }

void ZelVizViewer::AddManipOnRepPath(ZelVizBasePathElementRep* element)
{
    if (!element) return;
    _election->Add(*element);
    if (_election->IsCurrent(*element)) _manipulatorToActive = element->GetManipulator();
}

void ZelVizViewer::RemoveManipOnRepPath(ZelVizBasePathElementRep* element)
{
    if (!element) return;
    if (_election->IsCurrent(*element)) RemoveManipulatorToActive();
    _election->Remove(*element);
}

// --- Taking over a drag ---

void ZelVizViewer::SetManipulatorToActive(ZelManipulator* manipulator)
{
    _manipulatorToActive = manipulator;
    if (_interactiveState == ZelViewerActivated) _savedPointedManipulator = _mouseDevice->GetPointedManip();
}

void ZelVizViewer::RemoveManipulatorToActive()
{
    _manipulatorToActive = nullptr;
    ZelManipulator* saved = std::exchange(_savedPointedManipulator, nullptr);
    if (saved && _interactiveState == ZelViewerActivated && !_mouseDevice->GetPointedManip())
        _mouseDevice->SetPointedManip(saved);
}

void ZelVizViewer::CheckAutomaticBehavior()
{
    _savedPointedManipulator = nullptr;
    ZelManipulator* next = std::exchange(_manipulatorToActive, nullptr);
    ZelManipulator* plugged = _mouseDevice->GetPlugedManip();
    if (!next || _interactiveState != ZelViewerActivated || !plugged || plugged == next) return;
    if (plugged->GetInteractiveState() != ZelManipulator::Manipulating) return;

    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    ZelMouseDevice* mouse = _mouseDevice.Get();
    const auto nextAlive = ZelRef<ZelManipulator>::Share(next); // whoever hears of these steps may release it
    EndManipulate(plugged, mouse);
    mouse->SetPointedManip(next);
    Preactivate(next, mouse);
    Activate(next, mouse);
    BeginManipulate(next, mouse);
}

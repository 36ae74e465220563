#pragma once

#include "kernel/interaction/ZelManipulator.h"
#include "kernel/reps/ZelRepPath.h"
#include "platform/framework/ZelSubscription.h"
#include "platform/mathematics/ZelMathVector.h"

#include <map>
#include <vector>

class Zel3DBagRep;
class ZelVizBasePathElementRep;
class ZelVueNotification;

// What the mouse does to the parts of a scene: the one under the pointer lights up, a click selects it, so that its
// edges shine through all others, and a drag moves it over the screen. A click beside all parts selects none.
class Parts : public ZelCommand {
public:
    Parts(Zel3DBagRep& scene, ZelVizViewer& viewer); // which both last longer
    ~Parts() override;
    void AnalyseNotification(ZelCommand* part, ZelNotification* step) override;

private:
    void OnActivation(const char*, void* step, ZelNotification*, void*, ZelCallback);
    void NotePlace(ZelManipulator& part, const ZelVueNotification& step);
    void Select(ZelManipulator* part); // null: none
    void Show(ZelManipulator& part, bool isPointedAt);
    void Outline(ZelManipulator& part, bool on);
    void Move(ZelManipulator& part, const ZelMathVectorf& way); // in the scene

    ZelVizViewer& m_viewer;
    std::vector<ZelManipulator*> m_parts;
    std::map<ZelManipulator*, ZelRef<ZelRepPath>> m_places; // where each was found: it may stand in several
    std::map<ZelManipulator*, ZelVizBasePathElementRep*> m_outlined;
    ZelManipulator* m_selected = nullptr;
    ZelSubscription m_activations;
};

#pragma once

#include "kernel/interaction/ZelManipulator.h"
#include "platform/mathematics/ZelMathVector.h"

#include <vector>

class Zel3DBagRep;

// What the mouse does to the parts of a scene: the one under the pointer lights up, a click selects it, and a drag
// moves it over the screen.
class Parts : public ZelCommand {
public:
    Parts(Zel3DBagRep& scene, ZelVizViewer& viewer); // which both last longer
    ~Parts() override;
    void AnalyseNotification(ZelCommand* part, ZelNotification* step) override;

private:
    void AddPartsOf(Zel3DBagRep& bag, int depth);
    void Light(ZelManipulator& part, bool on);
    void Move(ZelManipulator& part, const ZelMathVectorf& way); // in the scene

    ZelVizViewer& m_viewer;
    std::vector<ZelManipulator*> m_parts;
    ZelManipulator* m_selected = nullptr;
};

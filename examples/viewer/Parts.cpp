#include "examples/viewer/Parts.h"

#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/viewers/ZelVizViewer.h"

Parts::Parts(Zel3DBagRep& scene, ZelVizViewer& viewer) : m_viewer(viewer)
{
    constexpr int assemblies = 2; // levels above the parts
    AddPartsOf(scene, assemblies);
}

Parts::~Parts()
{
    for (ZelManipulator* part : m_parts) part->Destroy();
}

void Parts::AddPartsOf(Zel3DBagRep& bag, int depth)
{
    const list<ZelRep>& children = *bag.GetChildren();
    for (int i = 0; i < children.Count(); ++i) {
        ZelRep* child = children[i];
        const bool isBag = child->IsAKindOf(Zel3DBagRep::MetaObject());
        if (isBag && depth > 0)
            AddPartsOf(static_cast<Zel3DBagRep&>(*child), depth - 1);
        else if (isBag || child->IsAKindOf(ZelSurfacicRep::MetaObject()))
            m_parts.push_back(new ZelManipulator(this, "Part", child));
    }
}

void Parts::Light(ZelManipulator& part, bool on)
{
    if (part.GetRep()) part.GetRep()->SetHighlightMode(on, 1);
    m_viewer.Draw();
}

void Parts::AnalyseNotification(ZelCommand* from, ZelNotification* step)
{
    auto& part = static_cast<ZelManipulator&>(*from);
    if (step->IsAKindOf(ZelPreactivate::MetaObject())) {
        Light(part, true);
    } else if (step->IsAKindOf(ZelEndPreactivate::MetaObject())) {
        if (&part != m_selected) Light(part, false);
    } else if (step->IsAKindOf(ZelActivate::MetaObject())) {
        if (m_selected && m_selected != &part) Light(*m_selected, false);
        m_selected = &part;
        Light(part, true);
    }
}

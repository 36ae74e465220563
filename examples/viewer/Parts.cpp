#include "examples/viewer/Parts.h"

#include "examples/viewer/PartBags.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelTransformationNotifications.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <utility>

Parts::Parts(Zel3DBagRep& scene, ZelVizViewer& viewer) : m_viewer(viewer)
{
    constexpr int assemblies = 2; // levels above the parts
    constexpr auto style = Zel3DManipulator::TranslationOnFacingPlane;
    for (Zel3DBagRep* part : MakePartBags(scene, assemblies))
        m_parts.push_back(new Zel3DManipulator(this, "Part", part, style, style));
    m_activations = AddCallback(&viewer, ZelVizViewer::VIEWER_UPDATE_MANIPULATOR(), &Parts::OnActivation);
}

Parts::~Parts()
{
    Select(nullptr); // or it would stay lit
    for (ZelManipulator* part : m_parts) {
        Outline(*part, false);
        part->Destroy();
    }
}

void Parts::NotePlace(ZelManipulator& part, const ZelVueNotification& step)
{
    const ZelPickPath* const found = step.GetPickPath();
    if (!found) return;
    const auto place = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    for (int i = 0; i < found->Size(); ++i) {
        place->AddRep((*found)[i], 1);
        if ((*found)[i] == part.GetRep()) break;
    }
    m_places[&part] = place;
}

void Parts::Move(ZelManipulator& part, const ZelMathVectorf& way)
{
    auto* const bag = static_cast<Zel3DBagRep*>(part.GetRep());
    const ZelRepPath* const place = m_places[&part].Get();
    if (!bag || !place) return;
    Zel4x4Matrix above; // from where the part stands to the scene
    for (int i = place->Size() - 1; --i >= 0;)
        if (const auto* parent = dynamic_cast<const Zel3DBagRep*>((*place)[i]); parent && parent->GetMatrix())
            above *= *parent->GetMatrix();
    Zel4x4Matrix back;
    above.GetInvertedMatrix(back);
    const Zel4x4Matrix before = bag->GetMatrix() ? *bag->GetMatrix() : Zel4x4Matrix();
    bag->SetMatrix(before * Zel4x4Matrix(back * way));
    m_viewer.Draw();
}

void Parts::Show(ZelManipulator& part, bool isPointedAt)
{
    const bool isSelected = &part == m_selected, isMarked = isPointedAt || isSelected;
    const bool hasOutline = isMarked && m_viewer.GetSupport()->IsAdvancedHighlightActivated();
    if (part.GetRep()) part.GetRep()->SetHighlightMode(isMarked && !hasOutline, 0);
    Outline(part, hasOutline || isSelected);
    m_viewer.Draw();
}

void Parts::Select(ZelManipulator* part)
{
    ZelManipulator* const before = std::exchange(m_selected, part);
    if (before && before != part) Show(*before, false);
    if (part) Show(*part, true);
}

void Parts::OnActivation(const char*, void* data, ZelNotification*, void*, ZelCallback)
{
    const auto& step = *static_cast<const ZelManipulatorUpdate*>(data);
    const bool isBeside = step.manipulator->IsAKindOf(ZelIndicator::MetaObject());
    if (step.type == ZelManipulatorUpdate::Activate && isBeside) Select(nullptr);
}

// Names the part to the viewpoint, by its path through the scene, as one to show over all others.
void Parts::Outline(ZelManipulator& part, bool on)
{
    Zel3DViewpoint& view = *m_viewer.GetMain3DViewpoint();
    ZelVizBasePathElementRep*& shown = m_outlined[&part];
    if (shown) {
        view.RemoveRepFromHighlight(shown);
        view.EndRemoveRepsFromHighlight();
        std::exchange(shown, nullptr)->Destroy();
    }
    if (!on || !m_places[&part]) return;
    shown = new ZelVizBasePathElementRep(m_places[&part].Get(), 1);
    view.AddRepForHighlight(shown);
}

void Parts::AnalyseNotification(ZelCommand* from, ZelNotification* step)
{
    auto& part = static_cast<ZelManipulator&>(*from);
    if (step->IsAKindOf(ZelPreactivate::MetaObject())) {
        if (&part != m_selected) NotePlace(part, static_cast<ZelVueNotification&>(*step));
        Show(part, true);
    } else if (step->IsAKindOf(ZelEndPreactivate::MetaObject())) {
        Show(part, false);
    } else if (step->IsAKindOf(ZelActivate::MetaObject())) {
        NotePlace(part, static_cast<ZelVueNotification&>(*step));
        Select(&part);
    } else if (const auto move = ZelRef<ZelBaseUnknown>::Take(
                   part.SendCommandSpecificObject(ZelTransformationNotification::ClassName(), step))) {
        const auto& transformation = static_cast<ZelTransformationNotification&>(*move).GetTransformation();
        Move(part, ZelMathVectorf(ZelMathVector(transformation * ZelMathPoint())));
    }
}

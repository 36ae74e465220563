#include "kernel/viewers/ManipulatorElection.h"

#include "kernel/interaction/Zel2DIndicator.h"
#include "kernel/interaction/Zel3DIndicator.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <utility>

using namespace zel;

namespace {

bool Is2D(const ZelViewpoint& viewpoint) { return viewpoint.IsAKindOf(Zel2DViewpoint::MetaObject()); }

struct OuterSemanticLevel : SemanticLevelScope { // manipulators hang on the outside of what can be opened
    OuterSemanticLevel() : SemanticLevelScope(OutsideOnly) {}
};

}

ManipulatorElection::ManipulatorElection(ZelVizViewer& viewer, Zel2DViewpoint& viewpoint2D, Zel3DViewpoint& viewpoint3D)
    : m_viewer(viewer),
      m_default2D(ZelRef<Zel2DIndicator>::Take(new Zel2DIndicator(&viewer, "Indicator2D", viewpoint2D))),
      m_default3D(ZelRef<Zel3DIndicator>::Take(new Zel3DIndicator(&viewer, "Indicator3D", viewpoint3D))),
      m_current2D(m_default2D.Get()), m_current3D(m_default3D.Get())
{
}

ManipulatorElection::~ManipulatorElection() = default;

// --- The choice ---

ZelManipulator* ManipulatorElection::TakeAll(ZelIndicator* indicator, ZelPickPath& path)
{
    path = ZelPickPath();
    m_currentPath = path;
    return indicator;
}

ZelManipulator* ManipulatorElection::FindOnPath(ZelPickPath& found)
{
    for (auto each = m_elements.begin(); each != m_elements.end();) {
        const auto [number, held] = *each;
        const auto* element = static_cast<ZelVizBasePathElementRep*>(held.reference.GiveRep());
        if (!element || !element->GetRepPath()->IsValid()) {
            if (element && IsCurrent(*element)) m_viewer.RemoveManipulatorToActive();
            Remove(*held.element);
            each = m_elements.upper_bound(number);
            continue;
        }
        if (found.Contains(*element->GetRepPath()))
            if (ZelManipulator* manipulator = element->GetManipulator()) return manipulator;
        ++each;
    }

    const OuterSemanticLevel outside;
    found.InitToLeafRep();
    while (const ZelRep* rep = found.NextFatherRep()) {
        ZelManipulator* manipulator = rep->GetManipulator();
        if (!manipulator) continue;
        found.SetManipulatedRep();
        return manipulator;
    }
    return nullptr;
}

namespace {
// Assignment leaves out which rep is manipulated.
void Take(ZelPickPath& path, const ZelPickPath& found)
{
    path = found;
    const ZelRep* const manipulated = found.GetManipulatedRep();
    path.InitToTopRep();
    while (path.NextChildRep() != manipulated && !path.IsPastEnd()) {}
    path.SetManipulatedRep();
}
}

ZelManipulator* ManipulatorElection::Choose(const ZelPickPathList& list, ZelPickPath& path)
{
    if (m_foreground) return TakeAll(m_foreground, path);
    for (int i = 0; ZelPickPath* found = list.GetPickPathList()[i]; ++i) {
        if (found->Size() == 0) { // the background
            if (m_background) return TakeAll(m_background, path);
            continue;
        }
        if (ZelManipulator* manipulator = FindOnPath(*found)) {
            Take(path, *found);
            Take(m_currentPath, *found);
            return manipulator;
        }
    }
    return nullptr;
}

// --- Single paths ---

void ManipulatorElection::Add(ZelVizBasePathElementRep& element)
{
    const auto number = m_numbers.find(&element);
    if (number != m_numbers.end() && m_elements.at(number->second).reference.GiveRep()) return; // it keeps its turn
    Remove(element);
    m_numbers[&element] = ++m_lastNumber;
    m_elements.emplace_hint(m_elements.end(), m_lastNumber, Held{&element, &element});
}

void ManipulatorElection::Remove(const ZelVizBasePathElementRep& element)
{
    const auto number = m_numbers.find(&element);
    if (number == m_numbers.end()) return;
    m_elements.erase(number->second);
    m_numbers.erase(number);
}

bool ManipulatorElection::IsCurrent(const ZelVizBasePathElementRep& element)
{
    return ZelVizViewer::GetCurrentViewer() == &m_viewer && m_viewer.GetInteractiveState() == ZelViewerActivated &&
           m_currentPath.Contains(*element.GetRepPath());
}

// --- Indicators ---

ZelIndicator* ManipulatorElection::GetDefaultIndicator(bool for2D) const
{
    return for2D ? static_cast<ZelIndicator*>(m_default2D.Get()) : m_default3D.Get();
}

ZelIndicator* ManipulatorElection::SetForegroundIndicator(ZelIndicator* indicator)
{
    return std::exchange(m_foreground, indicator);
}

// Whether a new indicator for one kind of viewpoints serves the main viewpoint.
bool ManipulatorElection::Follows(bool for2D) const
{
    const ZelViewpoint* main = m_viewer.GetMainViewpoint();
    if (main == (for2D ? static_cast<ZelViewpoint*>(m_viewer.GetMain2DViewpoint()) : m_viewer.GetMain3DViewpoint()))
        return true;
    const list<ViewpointEdition>& editions = *m_viewer.GetViewpointEditionList();
    for (int i = 0; const ViewpointEdition* edition = editions[i]; ++i)
        if (edition->viewpoint == main && main->IsDefaultIndicatorAttached() && Is2D(*main) == for2D) return true;
    return false;
}

ZelIndicator* ManipulatorElection::SetBackgroundIndicator(ZelIndicator* indicator)
{
    if (!indicator) return std::exchange(m_background, nullptr);
    const bool for2D = indicator->IsAKindOf(Zel2DIndicator::MetaObject());
    if (!for2D && !indicator->IsAKindOf(Zel3DIndicator::MetaObject())) return m_background;
    if (Follows(for2D)) m_background = indicator;
    return std::exchange(for2D ? m_current2D : m_current3D, indicator);
}

void ManipulatorElection::ServeBackgroundOf(const ZelViewpoint& viewpoint)
{
    if (viewpoint.GetIndicator() && !viewpoint.IsDefaultIndicatorAttached())
        m_background = viewpoint.GetIndicator();
    else
        m_background = Is2D(viewpoint) ? m_current2D : m_current3D;
}

void ManipulatorElection::Forget(const ZelManipulator* manipulator)
{
    if (m_foreground == manipulator) m_foreground = nullptr;
    if (m_current2D == manipulator) m_current2D = m_default2D.Get();
    if (m_current3D == manipulator) m_current3D = m_default3D.Get();
    // Its class is no longer known when it is being destroyed: the main viewpoint tells which kind has served it.
    if (m_background == manipulator) m_background = Is2D(*m_viewer.GetMainViewpoint()) ? m_current2D : m_current3D;
}

void ManipulatorElection::ForgetViewpoint(const ZelViewpoint& viewpoint)
{
    if (m_currentPath.GetViewpoint() == &viewpoint) m_currentPath.SetViewpoint(nullptr);
}

void ManipulatorElection::EndIndicators()
{
    m_default2D = {};
    m_default3D = {};
}

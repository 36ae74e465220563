#include "kernel/navigation/NavigationMarker.h"

#include "kernel/reps/Zel3DRep.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <utility>

using namespace zel;

void NavigationMarker::Show(Zel3DRep* rep, Zel3DViewpoint& viewpoint, bool furtive)
{
    if (!rep || rep == m_rep) return;
    Hide();
    rep->SetKeepAttributes(0);
    m_rep = rep;
    m_viewpoint = ZelRef<Zel3DViewpoint>::Share(&viewpoint);
    m_furtive = furtive;
    Place(true);
}

void NavigationMarker::Hide()
{
    if (!m_rep) return;
    Place(false);
    std::exchange(m_rep, nullptr)->Destroy();
    m_viewpoint = {};
}

void NavigationMarker::Place(bool in) // in the bag of dialogues, so that it isn't part of the scene
{
    Zel3DViewpoint& viewpoint = *m_viewpoint;
    viewpoint.SetAddToDialogFlag(1);
    if (m_furtive)
        in ? viewpoint.AddFurtiveRep(m_rep) : viewpoint.RemoveFurtiveRep(m_rep);
    else
        in ? viewpoint.AddRep(m_rep) : viewpoint.RemoveRep(m_rep);
    viewpoint.SetAddToDialogFlag(0);
    ZelVizViewer::DrawAll(viewpoint);
}

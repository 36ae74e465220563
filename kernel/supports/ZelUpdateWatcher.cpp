#include "kernel/supports/ZelUpdateWatcher.h"

#include "kernel/viewpoints/Zel3DViewpoint.h"

// --- The rep ---

ZelUpdateWatcherRep::ZelUpdateWatcherRep(const list<ZelViewpoint>& viewpoints, unsigned char kind)
{
    for (int i = 0; i < viewpoints.Count(); ++i) {
        if (!viewpoints[i]->Is3D()) continue;
        auto* viewpoint = static_cast<Zel3DViewpoint*>(viewpoints[i]);
        if (!viewpoint->IsMainViewpoint()) continue;
        AddChild(kind == 0 ? *viewpoint->GetMainBag() : *viewpoint->GetHighlightBag());
    }
}

void ZelUpdateWatcherRep::AddWatchedAlgo(int algorithm)
{
    m_algorithms.Append(algorithm);
    m_upToDate.Append(0);
}

void ZelUpdateWatcherRep::SetUpToDateFlag(unsigned int algorithm)
{
    if (const int at = m_algorithms.Locate(int(algorithm))) m_upToDate[at] = 1;
}

unsigned int ZelUpdateWatcherRep::GetUpToDateFlag(unsigned int algorithm) const
{
    const int at = m_algorithms.Locate(int(algorithm));
    return at ? m_upToDate[at] : 1;
}

void ZelUpdateWatcherRep::SetInvalid()
{
    for (int at = 1; at <= m_upToDate.Size(); ++at) m_upToDate[at] = 0;
}

void ZelUpdateWatcherRep::Destroy()
{
    Empty();
    Zel3DBagRep::Destroy();
}

// --- The watcher ---

ZelUpdateWatcher::ZelUpdateWatcher(const list<ZelViewpoint>& viewpoints)
    : m_scene(new ZelUpdateWatcherRep(viewpoints, 0)), m_highlight(new ZelUpdateWatcherRep(viewpoints, 1))
{
    for (int algorithm = 0; algorithm < 4; ++algorithm) m_scene->AddWatchedAlgo(algorithm);
    m_highlight->AddWatchedAlgo(0);
}

bool ZelUpdateWatcher::Watches(Zel3DViewpoint& viewpoint) const
{
    return m_scene->GetChildren()->LocateOnly(viewpoint.GetMainBag()) >= 0;
}

void ZelUpdateWatcher::SetUpToDateFlag(unsigned int algorithm)
{
    m_scene->SetUpToDateFlag(algorithm);
    m_highlight->SetUpToDateFlag(algorithm);
}

unsigned int ZelUpdateWatcher::GetUpToDateFlag(unsigned int algorithm) const
{
    return m_scene->GetUpToDateFlag(algorithm) && m_highlight->GetUpToDateFlag(algorithm);
}

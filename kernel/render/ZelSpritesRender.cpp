#include "kernel/render/ZelSpritesRender.h"

#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

ZelSpritesRender::ZelSpritesRender(const ZelSupport& support)
    : ZelCullingRender(support), m_path(ZelRef<ZelRepPath>::Take(new ZelRepPath))
{
}

ZelSpritesRender::~ZelSpritesRender()
{
    for (int i = 0; i < m_paths.Count(); ++i) m_paths[i]->Release();
}

list<ZelRepPath> ZelSpritesRender::TakePaths() { return std::exchange(m_paths, {}); }

void ZelSpritesRender::Draw(list<ZelViewpoint>& viewpoints, int, float)
{
    for (int i = 0; viewpoints[i]; ++i) {
        DrawViewpoint(viewpoints[i]);
        if (viewpoints[i]->Is3D() && static_cast<Zel3DViewpoint*>(viewpoints[i])->IsMainViewpoint()) return;
    }
}

int ZelSpritesRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    m_path->AddRep(&rep, 0);
    m_leftOut = rep.CollectsPath();
    if (m_leftOut || rep.IsAKindOf(Zel3DLightSourceRep::MetaObject())) KeepPath();
    return m_leftOut ? 0 : ZelCullingRender::DrawRepresentation(rep, inside, cookie);
}

int ZelSpritesRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    m_path->RemoveRep(&rep);
    return std::exchange(m_leftOut, false) ? 0 : ZelCullingRender::EndDrawRepresentation(rep, cookie);
}

void ZelSpritesRender::KeepPath() { m_paths.Append(new ZelRepPath(*m_path)); }

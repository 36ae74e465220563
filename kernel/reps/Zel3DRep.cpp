#include "kernel/reps/Zel3DRep.h"

#include "kernel/reps/ZelGraphicMaterial.h"

Zel3DRep::~Zel3DRep() { SetGraphicMaterial(nullptr); }

// --- Material ---

void Zel3DRep::SetGraphicMaterial(ZelGraphicMaterial* material)
{
    if (material == m_material) return;
    if (material) material->AddReference();
    if (m_material) {
        m_material->SubReference();
        ZelGraphicMaterial::Destroy(m_material);
    }
    m_material = material;
}

// --- Modes ---

namespace {
// Faces and edges go together; the other modes stand alone, and the exclusive one clears all others.
unsigned int AddMode(unsigned int modes, int added, int standalone)
{
    constexpr int faces = 1, edges = 2, exclusive = 4;
    if (added & (faces | edges)) return modes | (added & (faces | edges));
    if (added & standalone) return modes | standalone;
    return added & exclusive ? exclusive : modes;
}
}

void Zel3DRep::SetViewMode(int mode, int set, int flag)
{
    if (!set) {
        m_viewMode &= ~mode;
        return;
    }
    m_viewMode = AddMode(m_viewMode, mode, 8);
    m_viewModeFlag = flag & 1;
}

int Zel3DRep::ViewMode(int mask, int* flag) const
{
    if (flag) *flag = m_viewModeFlag;
    return m_viewMode & mask;
}

void Zel3DRep::SetRepPickMode(int mode, int set)
{
    m_pickMode = set ? AddMode(m_pickMode, mode, 0) : m_pickMode & ~mode;
}

#include "kernel/reps/Zel3DRep.h"

#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"

Zel3DRep::~Zel3DRep() { SetGraphicMaterial(nullptr); }

// --- Bounds ---

void Zel3DRep::ComputeWhenInvalid()
{
    if (!m_sphere.IsInvalid()) return;
    ComputeBoundingElement(!IsHidden());
    m_sphere.SetInvalid(0);
}

Zel3DBoundingSphere& Zel3DRep::GetBoundingElement()
{
    ComputeWhenInvalid();
    return m_sphere;
}

void Zel3DRep::SetBoundingElement(const Zel3DBoundingSphere& sphere)
{
    m_sphere = sphere;
    for (int i = 0; ZelRep* parent = GetRepParents(i); ++i) parent->SetInvalid();
}

void Zel3DRep::ResetBoundingElement()
{
    m_sphere.SetState(ZelBoundingElement::Empty);
    m_sphere.SetInvalid(0);
}

Zel3DBoundingSphere& Zel3DRep::GetShowBoundingElement()
{
    m_sphere.SetInvalid(0);
    return m_sphere;
}

Zel3DBoundingSphere& Zel3DRep::GetNoshowBoundingElement(int& hidden)
{
    if (IsHidden()) hidden = 1;
    m_sphere.SetInvalid(0);
    return m_sphere;
}

void Zel3DRep::ComputeBoundingElement(int) { m_sphere.SetInvalid(0); }

void Zel3DRep::SetInvalid()
{
    m_sphere.SetInvalid(1);
    for (int i = 0; ZelRep* parent = GetRepParents(i); ++i) parent->SetInvalid();
}

int Zel3DRep::OkToDraw(ZelRender& render, int& inside)
{
    if (inside) { return render.IsDrawable(m_attributes, *this, nullptr) && !render.IsToSmall(GetBoundingElement()); }
    if (!render.IsDrawable(m_attributes, GetBoundingElement(), *this, nullptr)) return 0;
    if (render.IsToSmall(GetBoundingElement())) return 0;
    if (render.IsInside(GetBoundingElement())) inside = 1;
    return 1;
}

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

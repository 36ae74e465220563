#include "kernel/reps/Zel3DBagRep.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelRepPath.h"
#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <vector>

namespace {
// With the variable set, a bag keeps its leaves in front of its bags, which the walk of several threads relies on.
bool KeepsLeavesFirst()
{
    static const bool leavesFirst = ZelGetEnv("ZelSortRep") != nullptr;
    return leavesFirst;
}

// A hidden bag in a no-show walk: everything below it counts as hidden, whatever its own state.
class BothSpacesScope {
public:
    BothSpacesScope(ZelRender& render, bool force) : m_render(render), m_forced(force && !render.DrawsBothSpaces())
    {
        if (m_forced) m_render.SetDrawBothSpaces(1);
    }
    ~BothSpacesScope()
    {
        if (m_forced) m_render.SetDrawBothSpaces(0);
    }

private:
    ZelRender& m_render;
    const bool m_forced;
};
}

Zel3DBagRep::Zel3DBagRep() = default;
Zel3DBagRep::Zel3DBagRep(ZelModelIdentificator& id, ZelVisuController* controller) : Zel3DRep(id, controller) {}
Zel3DBagRep::~Zel3DBagRep() { Zel3DBagRep::Empty(); }

// --- Children ---

void Zel3DBagRep::Empty()
{
    // From the end, so that a child that goes away with its last parent finds a whole list.
    while (const int count = m_children.Count()) m_children.RemoveAt(count - 1)->RemoveParent(*this);
}

void Zel3DBagRep::Destroy()
{
    while (const int count = m_children.Count()) {
        ZelRep* child = m_children.RemoveAt(count - 1);
        if (child->GetNbParents() > 1) {
            child->RemoveParent(*this);
        } else {
            child->ZelRep::RemoveParent(*this); // its Destroy has nobody left to tell
            child->Destroy();
        }
    }
    Zel3DRep::Destroy();
}

bool Zel3DBagRep::IsBelow(const ZelRep& rep) const
{
    if (this == &rep) return true;
    for (int i = 0; const ZelRep* parent = GetRepParents(i); ++i) {
        const auto* bag = dynamic_cast<const Zel3DBagRep*>(parent);
        if (bag && bag->IsBelow(rep)) return true;
    }
    return false;
}

HRESULT Zel3DBagRep::AddChild(ZelRep& child)
{
    if (!child.IsA3DRep() || child.GetHoldCount() < 1) return E_FAIL;
    const list<ZelRep>* below = child.GetChildren();
    if (&child == this || (below && below->Count() > 0 && IsBelow(child))) return E_FAIL;

    // The shorter of the two lists tells whether the child is here already.
    const int parents = child.GetNbParents();
    bool isNew;
    if (m_children.Count() >= parents) {
        child.AddParent(*this);
        isNew = child.GetNbParents() > parents;
    } else {
        isNew = m_children.Locate(&child) < 0;
        if (isNew) child.AddParent(*this);
    }
    if (isNew) {
        if (!below && KeepsLeavesFirst())
            m_children.Prepend(&child);
        else
            m_children.Append(&child);
    }
    SetInvalid();
    return isNew ? S_OK : E_FAIL;
}

void Zel3DBagRep::RemoveChild(ZelRep& child)
{
    if (&child == this) return;
    RemoveChildren(child);
    SetInvalid();
}

void Zel3DBagRep::RemoveChildren(ZelRep& child)
{
    if (&child == this) return;
    m_children.Remove(&child);
    child.RemoveParent(*this);
}

// --- Matrix ---

bool Zel3DBagRep::HasPlacement() const { return m_matrix && !m_matrix->IsIdentity(); }

void Zel3DBagRep::SetMatrix(const Zel4x4Matrix& matrix)
{
    if (!m_matrix) m_matrix = ZelRef<Zel4x4Matrix>::Take(new Zel4x4Matrix);
    if (m_matrix) *m_matrix = matrix;
    SetInvalid();
}

void Zel3DBagRep::ResetMatrix()
{
    if (!m_matrix) return;
    m_matrix = {};
    SetInvalid();
}

// --- Bounds ---

void Zel3DBagRep::ComputeBoundingElement(int shownOnly)
{
    // Built apart and stored whole: another thread must never see a valid sphere that is still growing.
    Zel3DBoundingSphere total;
    for (int i = 0; i < m_children.Count(); ++i) {
        auto* child = static_cast<Zel3DRep*>(m_children[i]);
        if (shownOnly && child->IsHidden()) continue;
        if (child->IsInvalid()) child->ComputeBoundingElement(shownOnly);
        total += child->GetBoundingElement();
    }
    if (HasPlacement()) total *= *m_matrix;
    total.SetInvalid(0);
    m_sphere = total;
}

void Zel3DBagRep::UniteChild(Zel3DBoundingSphere& total, Zel3DBoundingSphere sphere) const
{
    if (m_matrix) sphere *= *m_matrix;
    total += sphere;
}

void Zel3DBagRep::UpdateBoundingElement(const Zel3DBoundingSphere& sphere)
{
    UniteChild(m_sphere, sphere);
    for (int i = 0; ZelRep* parent = GetRepParents(i); ++i)
        if (auto* bag = dynamic_cast<Zel3DBagRep*>(parent)) bag->UpdateBoundingElement(GetBoundingElement());
}

Zel3DBoundingSphere& Zel3DBagRep::GetShowBoundingElement()
{
    Zel3DBoundingSphere total;
    if (m_sphere.GetState() == ZelBoundingElement::Unbounded) total = m_sphere;
    for (int i = 0; i < m_children.Count(); ++i) {
        auto* child = static_cast<Zel3DRep*>(m_children[i]);
        if (!child->IsHidden()) UniteChild(total, child->GetShowBoundingElement());
    }
    total.SetInvalid(0);
    return m_sphere = total;
}

Zel3DBoundingSphere& Zel3DBagRep::GetNoshowBoundingElement(int& hidden)
{
    if (IsHidden()) hidden = 1;
    Zel3DBoundingSphere total;
    if (m_sphere.GetState() == ZelBoundingElement::Unbounded) total = m_sphere;
    for (int i = 0; i < m_children.Count(); ++i)
        UniteChild(total, static_cast<Zel3DRep*>(m_children[i])->GetNoshowBoundingElement(hidden));
    total.SetInvalid(0);
    return m_sphere = total;
}

// --- Attributes ---

void Zel3DBagRep::SetHighlightMode(int mode, int propagate)
{
    m_attributes.SetHighlightMode(mode);
    if (!propagate) return;
    for (int i = 0; i < m_children.Count(); ++i) m_children[i]->SetHighlightMode(mode, propagate);
}

void Zel3DBagRep::SortGraphicAttributeSet()
{
    for (int i = 0; i < m_children.Count(); ++i) m_children[i]->SortGraphicAttributeSet();
    std::vector<ZelRep*> sorted(m_children.Items(), m_children.Items() + m_children.Count());
    std::stable_sort(sorted.begin(), sorted.end(), [](const ZelRep* a, const ZelRep* b) {
        return a->GetGraphicAttributes().attributes < b->GetGraphicAttributes().attributes;
    });
    for (int i = 0; i < int(sorted.size()); ++i) m_children.Replace(i, sorted[i]);
}

int Zel3DBagRep::IsUVMeshToCompute() const
{
    for (int i = 0; i < m_children.Count(); ++i)
        if (const int answer = static_cast<Zel3DRep*>(m_children[i])->IsUVMeshToCompute()) return answer;
    return 0;
}

// --- Drawing ---

int Zel3DBagRep::IsOkToDraw(ZelRender& render, int inside) { return OkToDraw(render, inside); }

void Zel3DBagRep::Draw(ZelRender& render, int inside)
{
    if (IsFiltered() && !render.DrawsFilteredReps()) return;

    // Unlike a leaf, a shown bag is also visited in a no-show walk: hidden reps may lie below it.
    const bool hidden = m_attributes.IsHidden();
    if (hidden && (m_attributes.IsShowFree() || render.IsShowSpace())) return;
    BothSpacesScope scope(render, hidden);

    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie)) DrawShading(render, inside);
    render.EndDrawRepresentation(*this, cookie);
}

ZelRender* Zel3DBagRep::EnterPlacement(ZelRender& render)
{
    ZelRender* below = HasPlacement() ? render.PushMatrix(*m_matrix) : &render;
    if (!below) return nullptr;
    BeginChildren(*below);
    below->PushReference();
    return below;
}

void Zel3DBagRep::LeavePlacement(ZelRender& render, ZelRender* below)
{
    below->PopReference();
    EndChildren(*below);
    if (HasPlacement()) render.PopMatrix(below);
}

void Zel3DBagRep::DrawShading(ZelRender& render, int inside)
{
    int childrenInside = inside;
    if (!OkToDraw(render, childrenInside)) return;
    render.SetInside(childrenInside);

    if (ZelRender* below = EnterPlacement(render)) {
        for (int i = 0; i < m_children.Count(); ++i) m_children[i]->Draw(*below, childrenInside);
        LeavePlacement(render, below);
    }
    render.SetInside(inside);
}

void Zel3DBagRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (IsFiltered() && !render.DrawsFilteredReps()) return;
    const bool hidden = m_attributes.IsHidden();
    if (hidden && (m_attributes.IsShowFree() || render.IsShowSpace())) return;
    BothSpacesScope scope(render, hidden);

    if (render.FilterRepresentation(*this)) return;
    int visible = inside;
    if (OkToDraw(render, visible)) DrawPathWithoutFilter(render, inside, path);
    render.EndFilterRepresentation(*this);
}

void Zel3DBagRep::DrawPathWithoutFilter(ZelRender& render, int inside, ZelRepPath& path)
{
    const unsigned int brackets = GetBracketsToOpen();
    render.InheritAttributes(&m_attributes, int(brackets));

    // Past the path's last rep the whole subtree is meant; a rep of the path that has died means nothing.
    if (ZelRep* next = path.NextChildRep()) {
        DrawChildPath(render, inside, path, *next);
    } else if (path.IsPastEnd()) {
        for (int i = 0; i < m_children.Count(); ++i) DrawChildPath(render, inside, path, *m_children[i]);
    }
    if (brackets) render.InheritAttributes(&m_attributes, int(ZelInheritanceEnd(brackets)));
}

void Zel3DBagRep::DrawChildPath(ZelRender& render, int inside, ZelRepPath& path, ZelRep& child)
{
    if (!render.IsDrawable(m_attributes, GetBoundingElement(), *this, nullptr)) return;
    if (ZelRender* below = EnterPlacement(render)) {
        child.DrawPath(*below, inside, path);
        LeavePlacement(render, below);
    }
}

#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/BothSpacesScope.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/MarkScope.h"
#include "kernel/reps/RepClimb.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/SharedBagWalk.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <type_traits>
#include <vector>

using namespace zel;

namespace {
// With the variable set, a bag keeps its leaves in front of its bags, which the walk of several threads relies on.
bool KeepsLeavesFirst()
{
    static const bool leavesFirst = ZelGetEnv("ZelSortRep") != nullptr;
    return leavesFirst;
}

bool IsSame(const Zel3DBoundingSphere& a, const Zel3DBoundingSphere& b)
{
    return a.GetState() == b.GetState() && a.center.x == b.center.x && a.center.y == b.center.y &&
           a.center.z == b.center.z && a.radius == b.radius && a.pixelSize == b.pixelSize;
}
bool IsSame(const Zel2DBoundingBox&, const Zel2DBoundingBox&) { return true; } // nobody keeps them

// Bounds that are made while nothing has changed: they may count other children than before.
template<class Bounds> Bounds& Replace(Bounds& bounds, const Bounds& made, ZelRep& rep)
{
    if (!IsSame(bounds, made)) rep.Changed();
    return bounds = made;
}

// Unlike a leaf, a shown bag is also visited in a no-show walk: hidden reps may lie below it.
bool IsLeftOut(const ZelRep& bag, const ZelRender& render)
{
    if (bag.IsFiltered() && !render.DrawsFilteredReps()) return true;
    const ZelGraphicAttributeSet& look = bag.GetGraphicAttributes();
    return look.IsHidden() && (look.IsShowFree() || render.IsShowSpace());
}

// The bounds of a bag may leave out what is hidden below it: in the space of hidden parts each child is asked.
template<class Bag> int IsEntered(Bag& bag, ZelRender& render, int& inside)
{
    if (render.IsShowSpace()) return bag.OkToDraw(render, inside);
    inside = 0;
    return render.IsDrawable(bag.GetGraphicAttributes(), bag, nullptr);
}
}

template<class Rep, class Bounds, class Matrix> BagRepOf<Rep, Bounds, Matrix>::BagRepOf() = default;
template<class Rep, class Bounds, class Matrix>
BagRepOf<Rep, Bounds, Matrix>::BagRepOf(ZelModelIdentificator& id, void* controller) : Rep(id, controller)
{
}
template<class Rep, class Bounds, class Matrix> BagRepOf<Rep, Bounds, Matrix>::~BagRepOf() { LeaveChildren(); }

// --- Children ---

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::ChildrenChanged()
{
    this->ForgetKept(nullptr);
    this->Changed();
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::Empty()
{
    const bool wasEmpty = m_children.Count() == 0;
    LeaveChildren();
    if (!wasEmpty) this->SetInvalid();
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::LeaveChildren()
{
    ChildrenChanged();
    // From the end, so that a child that goes away with its last parent finds a whole list.
    while (const int count = m_children.Count()) m_children.RemoveAt(count - 1)->RemoveParent(*this);
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::Destroy()
{
    ChildrenChanged();
    while (const int count = m_children.Count()) {
        ZelRep* child = m_children.RemoveAt(count - 1);
        if (child->GetNbParents() > 1) {
            child->RemoveParent(*this);
        } else {
            child->ZelRep::RemoveParent(*this); // its Destroy has nobody left to tell
            child->Destroy();
        }
    }
    Rep::Destroy();
}

template<class Rep, class Bounds, class Matrix> HRESULT BagRepOf<Rep, Bounds, Matrix>::AddChild(ZelRep& child)
{
    return child.IsA3DRep() == this->IsA3DRep() ? AddChildOfAnyDimension(child) : E_FAIL;
}

template<class Rep, class Bounds, class Matrix>
HRESULT BagRepOf<Rep, Bounds, Matrix>::AddChildOfAnyDimension(ZelRep& child)
{
    if (child.GetHoldCount() < 1) return E_FAIL;
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // a light scene stays light
    const list<ZelRep>* below = child.GetChildren();
    if (&child == this || (below && below->Count() > 0 && RepClimb().Reaches(child, *this))) return E_FAIL;

    // The shorter of the two lists tells whether the child is here already.
    const int parents = child.GetNbParents();
    bool isNew;
    if (m_children.Count() >= parents) {
        child.AddParent(*this);
        isNew = child.GetNbParents() > parents;
    } else {
        isNew = m_children.LocateOnly(&child) < 0;
        if (isNew) child.AddNewParent(*this);
    }
    if (isNew) {
        ChildrenChanged();
        try {
            if (child.IsA3DRep() && !below && KeepsLeavesFirst()) // drawings cover in their order
                m_children.Prepend(&child);
            else
                m_children.Append(&child);
        } catch (...) { // both know each other, or neither does
            child.ZelRep::RemoveParent(*this);
            throw;
        }
    }
    this->SetInvalid();
    return isNew ? S_OK : E_FAIL;
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::RemoveChild(ZelRep& child)
{
    if (&child == this) return;
    if (child.GetNbParents() == 1) child.SetIsValidTC(0); // other materials may be in force where it comes next
    RemoveChildren(child);
    this->SetInvalid();
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::RemoveChildren(ZelRep& child)
{
    if (&child == this) return;
    ChildrenChanged();
    m_children.RemoveOnly(&child);
    child.RemoveParent(*this);
}

// --- Matrix ---

template<class Rep, class Bounds, class Matrix>
Matrix* BagRepOf<Rep, Bounds, Matrix>::GetPlacement(ZelRender&, std::unique_ptr<Matrix>&) const
{
    return m_matrix && !m_matrix->IsIdentity() ? m_matrix.Get() : nullptr;
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::SetMatrix(const Matrix& matrix)
{
    if (!m_matrix) m_matrix = ZelRef<Matrix>::Take(new Matrix);
    if (m_matrix) *m_matrix = matrix;
    this->Changed();
    this->SetInvalid();
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::ResetMatrix()
{
    if (!m_matrix) return;
    m_matrix = {};
    this->Changed();
    this->SetInvalid();
}

// --- Bounds ---

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::ComputeBoundingElement(int shownOnly)
{
    // A box that is turned grows, so each child's is; spheres don't, and are carried up together.
    constexpr bool eachAlone = std::is_same_v<Bounds, Zel2DBoundingBox>;

    // Built apart and stored whole: another thread must never see a valid sphere that is still growing.
    Bounds total;
    for (int i = 0; i < m_children.Count(); ++i) {
        auto* child = static_cast<Rep*>(m_children[i]);
        if (shownOnly && child->IsHidden()) continue;
        const bool isMeasured = child->IsInvalid() != 0;
        if (isMeasured) child->ComputeBoundingElement(shownOnly);
        Bounds bounds = child->GetBoundingElement();
        // What counts hidden parts isn't kept below: it may be shown again, or in another place.
        if (isMeasured && !shownOnly && child->GetChildren()) child->GetBoundingElement().SetInvalid(1);
        if (eachAlone) PlaceBounds(bounds);
        total += bounds;
    }
    if (!eachAlone) PlaceBounds(total);
    total.SetInvalid(0);
    this->m_bounds = total;
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::PlaceBounds(Bounds& bounds) const
{
    if (m_matrix) bounds *= *m_matrix;
}

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::UniteChild(Bounds& total, Bounds sphere) const
{
    PlaceBounds(sphere);
    total += sphere;
}

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::UpdateBoundingElement(const Bounds& sphere)
{
    UniteChild(this->m_bounds, sphere);
    this->Changed();
    for (int i = 0; ZelRep* parent = this->GetRepParents(i); ++i)
        if (auto* bag = dynamic_cast<BagRepOf*>(parent))
            bag->UpdateBoundingElement(this->GetBoundingElement());
        else if (auto* scene = dynamic_cast<Zel3DBagRep*>(parent)) // of a drawing
            scene->UpdateBoundingElement(Zel3DBoundingSphere(this->GetBoundingElement()));
}

template<class Rep, class Bounds, class Matrix> Bounds& BagRepOf<Rep, Bounds, Matrix>::GetShowBoundingElement()
{
    Bounds total;
    if (this->m_bounds.GetState() == ZelBoundingElement::Unbounded) total = this->m_bounds;
    for (int i = 0; i < m_children.Count(); ++i) {
        auto* child = static_cast<Rep*>(m_children[i]);
        if (!child->IsHidden()) UniteChild(total, child->GetShowBoundingElement());
    }
    total.SetInvalid(0);
    return Replace(this->m_bounds, total, *this);
}

template<class Rep, class Bounds, class Matrix>
Bounds& BagRepOf<Rep, Bounds, Matrix>::GetNoshowBoundingElement(int& hidden)
{
    if (this->IsHidden()) hidden = 1;
    Bounds total;
    if (this->m_bounds.GetState() == ZelBoundingElement::Unbounded) total = this->m_bounds;
    for (int i = 0; i < m_children.Count(); ++i)
        UniteChild(total, static_cast<Rep*>(m_children[i])->GetNoshowBoundingElement(hidden));
    total.SetInvalid(0);
    return Replace(this->m_bounds, total, *this);
}

// --- Attributes ---

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::SetHighlightMode(int mode, int propagate)
{
    this->EditAttributes().SetHighlightMode(mode);
    if (!propagate) return;
    for (int i = 0; i < m_children.Count(); ++i) m_children[i]->SetHighlightMode(mode, propagate);
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::SortGraphicAttributeSet()
{
    for (int i = 0; i < m_children.Count(); ++i) m_children[i]->SortGraphicAttributeSet();
    ChildrenChanged();
    std::vector<ZelRep*> sorted(m_children.Items(), m_children.Items() + m_children.Count());
    std::stable_sort(sorted.begin(), sorted.end(), [](const ZelRep* a, const ZelRep* b) {
        return a->GetGraphicAttributes().attributes < b->GetGraphicAttributes().attributes;
    });
    for (int i = 0; i < int(sorted.size()); ++i) m_children.Replace(i, sorted[i]);
}

// --- Drawing ---

template<class Rep, class Bounds, class Matrix>
int BagRepOf<Rep, Bounds, Matrix>::IsOkToDraw(ZelRender& render, int inside)
{
    return IsEntered(*this, render, inside);
}

template<class Rep, class Bounds, class Matrix> void BagRepOf<Rep, Bounds, Matrix>::Draw(ZelRender& render, int inside)
{
    if (IsLeftOut(*this, render)) return;
    BothSpacesScope scope(render, this->GetGraphicAttributes().IsHidden());

    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie)) DrawShading(render, inside);
    render.EndDrawRepresentation(*this, cookie);
}

// Calls visit with the render for what lies below the matrix, if there is one.
template<class Rep, class Bounds, class Matrix> template<class Visit>
void BagRepOf<Rep, Bounds, Matrix>::DrawBelowPlacement(ZelRender& render, const Visit& visit)
{
    std::unique_ptr<Matrix> turned;
    Matrix* const placement = GetPlacement(render, turned);
    ZelRender* const below = placement ? render.PushMatrix(*placement) : &render;
    if (!below) return;
    BeginChildren(*below);
    below->PushReference();
    visit(*below);
    below->PopReference();
    EndChildren(*below);
    if (placement) render.PopMatrix(below);
}

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::DrawChildren(const list<ZelRep>& children, ZelRender& below, int inside)
{
    if (below.FollowsPath() && below.VisitNextOfPath(*this, inside)) return;
    ChildIndex* const index = &children == &m_children && below.IsShowSpace() ? GetIndex() : nullptr;
    // What lies along a path belongs to the thread that follows it.
    if (below.IsMultiThreadMode() && !below.FollowsPath())
        return DrawSharedChildren(*this, children, below, inside, index);
    if (index && index->Draw(below, inside)) return;
    // Walks wait for memory more than for anything else: children further on are fetched meanwhile.
    constexpr int ahead = 4, lines = 4, lineSize = 64;
    for (int i = 0; i < children.Count(); ++i) {
        if (const ZelRep* next = children[i + ahead])
            for (int line = 0; line < lines; ++line)
                __builtin_prefetch(reinterpret_cast<const char*>(next) + line * lineSize);
        children[i]->Draw(below, inside);
    }
}

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::DrawShading(ZelRender& render, int inside)
{
    int childrenInside = inside;
    if (!IsEntered(*this, render, childrenInside)) return;
    render.SetInside(childrenInside);

    DrawBelowPlacement(render, [&](ZelRender& below) { DrawChildren(m_children, below, childrenInside); });
    render.SetInside(inside);
}

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (IsLeftOut(*this, render)) return;
    BothSpacesScope scope(render, this->GetGraphicAttributes().IsHidden());

    if (render.FilterRepresentation(*this)) return;
    int visible = inside;
    if (IsEntered(*this, render, visible)) DrawPathWithoutFilter(render, inside, path);
    render.EndFilterRepresentation(*this);
}

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::DrawPathWithoutFilter(ZelRender& render, int inside, ZelRepPath& path)
{
    const MarkScope mark(render, *this);
    const unsigned int brackets = this->GetBracketsToOpen();
    ZelGraphicAttributeSet attributes = this->GetGraphicAttributes();
    render.InheritAttributes(&attributes, int(brackets));

    // Past the path's last rep the whole subtree is meant; a rep of the path that has died means nothing.
    if (ZelRep* next = path.NextChildRep()) {
        DrawChildPath(render, inside, path, *next);
    } else if (path.IsPastEnd()) {
        for (int i = 0; i < m_children.Count(); ++i) DrawChildPath(render, inside, path, *m_children[i]);
    }
    if (brackets) render.InheritAttributes(&attributes, int(ZelInheritanceEnd(brackets)));
}

template<class Rep, class Bounds, class Matrix>
void BagRepOf<Rep, Bounds, Matrix>::DrawChildPath(ZelRender& render, int inside, ZelRepPath& path, ZelRep& child)
{
    const bool knowsBounds = render.IsShowSpace();
    if (!(knowsBounds ? this->IsDrawableIn(render) : render.IsDrawable(this->GetGraphicAttributes(), *this, nullptr)))
        return;
    const ZelCullingRender::OutlineScope outlines(render, !path.IsPastEnd());
    const ZelCullingRender::ForcedListScope lists(render); // each child begins as the first one does
    DrawBelowPlacement(render, [&](ZelRender& below) { child.DrawPath(below, inside, path); });
}

template class zel::BagRepOf<Zel3DRep, Zel3DBoundingSphere, Zel4x4Matrix>;
template class zel::BagRepOf<Zel2DRep, Zel2DBoundingBox, Zel3x3Matrix>;

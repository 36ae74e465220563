#include "kernel/reps/PathElementRepOf.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/ZelVizBasePathElement2DRep.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/MarkScope.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "platform/threads/ZelMutex.h"

#include <mutex>
#include <type_traits>

using namespace zel;

namespace {
// Drawing moves the cursor of a path, and several threads may draw the same one.
constinit ZelMutex s_drawing;

// The paths that are being drawn, innermost first. One that leads back to itself ends there.
class DrawnPath {
public:
    explicit DrawnPath(const ZelRepPath* path) : m_path(path), m_outer(s_innermost) { s_innermost = this; }
    ~DrawnPath() { s_innermost = m_outer; }
    DrawnPath(const DrawnPath&) = delete;
    DrawnPath& operator=(const DrawnPath&) = delete;
    static bool IsDrawn(const ZelRepPath* path)
    {
        const DrawnPath* drawn = s_innermost;
        while (drawn && drawn->m_path != path) drawn = drawn->m_outer;
        return drawn != nullptr;
    }

private:
    static inline const DrawnPath* s_innermost = nullptr;
    const ZelRepPath* m_path;
    const DrawnPath* m_outer;
};

Zel4x4Matrix To3D(const Zel3x3Matrix& matrix)
{
    ZelMathVector2Df u, v;
    ZelMathPoint2Df origin;
    matrix.GetComponents(u, v, origin);
    return {ZelMathVectorf(u.x, u.y, 0), ZelMathVectorf(v.x, v.y, 0), ZelMathVectorf(0, 0, 1),
            ZelMathVectorf(origin.x, origin.y, 0)};
}

// False when the leaf has no such bounds.
bool TakeBounds(ZelRep& leaf, Zel3DBoundingSphere& bounds)
{
    if (leaf.IsA3DRep())
        bounds = static_cast<Zel3DRep&>(leaf).GetBoundingElement();
    else if (leaf.IsAKindOf(Zel2DRep::MetaObject()))
        bounds = Zel3DBoundingSphere(static_cast<Zel2DRep&>(leaf).GetBoundingElement());
    else
        return false;
    return true;
}
bool TakeBounds(ZelRep& leaf, Zel2DBoundingBox& bounds)
{
    if (!leaf.IsAKindOf(Zel2DRep::MetaObject())) return false;
    bounds = static_cast<Zel2DRep&>(leaf).GetBoundingElement();
    return true;
}

void Place(const ZelRep& rep, Zel3DBoundingSphere& bounds)
{
    if (rep.IsAKindOf(Zel3DBagRep::MetaObject())) {
        static_cast<const Zel3DBagRep&>(rep).PlaceBounds(bounds);
    } else if (rep.IsAKindOf(Zel2DBagRep::MetaObject())) {
        if (const Zel3x3Matrix* matrix = static_cast<const Zel2DBagRep&>(rep).GetMatrix()) bounds *= To3D(*matrix);
    }
}
void Place(const ZelRep& rep, Zel2DBoundingBox& bounds)
{
    if (rep.IsAKindOf(Zel2DBagRep::MetaObject())) static_cast<const Zel2DBagRep&>(rep).PlaceBounds(bounds);
}

bool IsSame(const Zel3DBoundingSphere& a, const Zel3DBoundingSphere& b)
{
    return a.GetState() == b.GetState() && a.IsInvalid() == b.IsInvalid() && a.center == b.center &&
           a.radius == b.radius && a.pixelSize == b.pixelSize;
}
bool IsSame(const Zel2DBoundingBox& a, const Zel2DBoundingBox& b)
{
    return a.GetState() == b.GetState() && a.IsInvalid() == b.IsInvalid() && a.xmin == b.xmin && a.xmax == b.xmax &&
           a.ymin == b.ymin && a.ymax == b.ymax && a.pixelSize == b.pixelSize;
}
}

template<class Rep> PathElementRepOf<Rep>::PathElementRepOf(ZelRepPath* path, int elementList)
    : m_path(ZelRef<ZelRepPath>::Share(path)), m_elementList(elementList)
{
    if (path) {
        FollowPath();
        this->SetPickMode(1);
    }
    EnterFrames();
}

template<class Rep> PathElementRepOf<Rep>::PathElementRepOf(const PathElementRepOf& other)
    : Rep(), m_path(other.m_path), m_elementList(other.m_elementList), m_isInvalid(other.m_isInvalid),
      m_isAsInScene(other.m_isAsInScene)
{
    this->m_bounds = other.m_bounds;
    this->SetPickMode(1);
    EnterFrames();
}

template<class Rep> PathElementRepOf<Rep>::~PathElementRepOf() { LeaveFrames(); }

template<class Rep> ZelRepPath* PathElementRepOf<Rep>::GetRepPath() const
{
    static ZelRepPath none;
    return m_path ? m_path.Get() : &none;
}

// Those of the leaf, carried up through the matrices of the bags above it.
template<class Rep> void PathElementRepOf<Rep>::FollowPath()
{
    if (!m_path) return;
    int i = m_path->Size() - 1;
    ZelRep* leaf = (*m_path)[i];
    if (leaf && leaf->IsInvalid()) leaf->ComputeBoundingElement(!leaf->IsHidden());
    std::remove_reference_t<decltype(this->GetBoundingElement())> bounds;
    if (leaf && TakeBounds(*leaf, bounds)) {
        while (--i >= 0)
            if (const ZelRep* rep = (*m_path)[i]) Place(*rep, bounds);
    } else {
        bounds.SetState(ZelBoundingElement::Unbounded);
        bounds.SetInvalid(0);
    }
    if (!IsSame(bounds, this->m_bounds)) this->SetBoundingElement(bounds);
}

template<class Rep> void PathElementRepOf<Rep>::Draw(ZelRender& render, int inside)
{
    if (this->GetHoldCount() > 0) render.DrawRepresentation(*this);

    const MarkScope mark(render, *this);
    const unsigned int brackets = this->GetBracketsToOpen();
    ZelGraphicAttributeSet attributes = this->GetGraphicAttributes();
    if (!brackets) {
        DrawShading(render, inside);
    } else if (this->IsOkToDraw(render, inside)) {
        render.InheritAttributes(&attributes, int(brackets));
        DrawShading(render, inside);
        render.InheritAttributes(&attributes, int(ZelInheritanceEnd(brackets)));
    }
}

template<class Rep> void PathElementRepOf<Rep>::DrawShading(ZelRender& render, int inside)
{
    if (!m_path || m_isInvalid) return;
    // The bounds may leave out what is hidden: in that space, what the path leads to is asked.
    if (render.IsShowSpace() ? !this->OkToDraw(render, inside)
                             : !render.IsDrawable(this->GetGraphicAttributes(), *this, nullptr))
        return;
    std::scoped_lock lock(s_drawing);
    if (DrawnPath::IsDrawn(m_path.Get())) return;
    const DrawnPath drawn(m_path.Get());

    const ZelCullingRender::ForcedListScope lists(render);
    const int sprites = render.AreSpritesActivated();
    render.ActivateSprites(0);
    if (m_elementList >= 0) render.InheritElementType(m_elementList, 1);
    m_path->InitToTopRep();
    if (m_isAsInScene) {
        render.FollowPath(*m_path);
    } else if (ZelRep* top = m_path->NextChildRep(); top && top->GetHoldCount() > 0) {
        render.SetAlongPath(true);
        top->DrawPath(render, 0, *m_path);
        render.SetAlongPath(false);
    }
    if (m_elementList >= 0) render.InheritElementType(m_elementList, 0);
    render.ActivateSprites(sprites);
}

template class zel::PathElementRepOf<Zel3DRep>;
template class zel::PathElementRepOf<Zel2DRep>;

ZelVizBasePathElementRep::ZelVizBasePathElementRep(ZelRepPath* path, int highlighted)
    : PathElementRepOf(path, highlighted ? int(ZelVizElementType::Highlight) : -1)
{
}
void ZelVizBasePathElementRep::GetRepPath(ZelRepPath*& path) const { path = ZelRef(m_path).Detach(); }

ZelVizBasePathElement2DRep::ZelVizBasePathElement2DRep(ZelRepPath* path)
    : PathElementRepOf(path, ZelVizElementType::NoList)
{
}
HRESULT ZelVizBasePathElement2DRep::GetRepPath(ZelRepPath*& path) const
{
    path = ZelRef(m_path).Detach();
    return path ? S_OK : E_FAIL;
}

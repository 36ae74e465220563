#include "kernel/filters/l_ZelVis2DModeFilter.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/LowIntensity.h"
#include "kernel/filters/ZelVis2DModeFilter.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/ZelVisPublisher.h"
#include "kernel/render/ZelIsInPlaneSupportRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelVizIterators.h"

#include <cmath>
#include <vector>

using namespace zel;

namespace {
// The points p with normal * p = offset.
struct Plane {
    ZelMathVector normal;
    double offset;

    explicit Plane(const ZelMathPlane& plane)
        : normal(plane.GetNormal()), offset(normal * (plane.GetOrigin() - ZelMathPoint()))
    {
    }
    void MoveBelow(const Zel4x4Matrix& matrix)
    {
        ZelMathVectorf x, y, z;
        ZelMathPointf origin;
        matrix.GetComponents(x, y, z, origin);
        const ZelMathVector n = normal;
        offset -= n * (ZelMathPoint(origin) - ZelMathPoint());
        normal = ZelMathVector(n * ZelMathVector(x), n * ZelMathVector(y), n * ZelMathVector(z));
        const double length = normal.Norm();
        if (!(length > 0)) return;
        normal = normal / length;
        offset /= length;
    }
    ZelMathVectorf GetNormal() const { return ZelMathVectorf(normal); }
    ZelMathPointf GetOrigin() const { return ZelMathPointf(ZelMathPoint() + offset * normal); }
};

bool IsPlainBag(const ZelRep& rep)
{
    return rep.IsAKindOf(Zel3DBagRep::ClassName()) && !rep.IsAKindOf(Zel2DTo3DRep::ClassName());
}

bool Dims(ZelVis2DModeType type, const ZelRender& render)
{
    return !render.IsPicking() && (type == ZelVis2DModeDim || type == ZelVis2DModeDimDontPick);
}
}

// What a render asks during one walk. Several threads may walk with the same filter, so each has its own.
class l_ZelVis2DModeFilter::Walk : public l_ZelVisFilter {
public:
    Walk(const l_ZelVis2DModeFilter& filter, ZelVis2DModeType around)
        : m_filter(filter), m_around(around), m_type(filter.m_type), m_planes{Plane(filter.m_plane)}
    {
    }
    bool IsOf(const l_ZelVis2DModeFilter& filter) const { return &filter == &m_filter; }
    void Begin(ZelRender& render) const
    {
        render.Set2DMode(m_type);
        if (Dims(m_type, render)) LowIntensity::Inherit(render, ZelInheritOwnColor);
    }
    void End(ZelRender& render) const
    {
        if (Dims(m_type, render)) LowIntensity::Inherit(render, ZelEndOwnColor);
        render.Set2DMode(m_around);
    }

    bool IsFiltered(ZelRep& rep, ZelRender& render) override
    {
        return Hides(render) && render.Get2DModeState() != InPlane && Find(rep, render) == OffPlane;
    }

    void FilterRepresentation(ZelRep& rep, ZelRender& render) override
    {
        if (Hides(render)) {
            if (!IsPlainBag(rep)) render.Set2DModeState(InPlane);
        } else if (Dims(m_type, render)) {
            if (render.Get2DModeState() != Undecided) {
                render.Lock2DMode(); // what holds for a rep holds below it
            } else if (const State state = Find(rep, render)) {
                render.Set2DModeState(state);
                if (state == InPlane)
                    LowIntensity::Inherit(render, ZelEndOwnColor);
                else
                    m_lowIntensity.HideMaterials(render);
            }
        }
        m_planes.push_back(GetPlaneBelow(rep));
    }

    void EndFilterRepresentation(ZelRep& rep, ZelRender& render) override
    {
        m_planes.pop_back();
        if (Hides(render)) {
            if (!IsPlainBag(rep)) render.Unlock2DMode();
        } else if (const int state = Dims(m_type, render) ? render.Get2DModeState() : Undecided) {
            render.Unlock2DMode();
            if (render.Get2DModeState() != Undecided) return;
            if (state == InPlane)
                LowIntensity::Inherit(render, ZelInheritOwnColor);
            else
                m_lowIntensity.ShowMaterials(render);
        }
    }

private:
    enum State { OffPlane = -1, Undecided = 0, InPlane = 1 }; // as renders keep it

    bool Hides(const ZelRender& render) const
    {
        return m_type == ZelVis2DModeHide || (render.IsPicking() && m_type != ZelVis2DModeDim);
    }

    Plane GetPlaneBelow(ZelRep& rep) const
    {
        Plane plane = m_planes.back();
        Zel4x4Matrix matrix;
        const auto iterator = ZelRef<ZelVizSceneGraphIterator>::Take(CreateSceneGraphIterator(rep));
        if (iterator && iterator->GetMatrix(matrix) == S_OK) plane.MoveBelow(matrix);
        return plane;
    }

    State Find(ZelRep& rep, ZelRender& render) const
    {
        const Plane plane = GetPlaneBelow(rep);
        if (const auto iterator = ZelRef<ZelVizSceneGraphIterator>::Take(CreateSceneGraphIterator(rep))) {
            const HRESULT answer = iterator->IsInPlane(plane.GetOrigin(), plane.GetNormal());
            return answer < 0 ? Undecided : answer == S_OK ? InPlane : OffPlane; // undecided: its children tell
        }
        return LiesBeside(rep, plane) || !LooksInPlane(rep, render, plane) ? OffPlane : InPlane;
    }

    // Spares most reps the closer look.
    static bool LiesBeside(ZelRep& rep, const Plane& plane)
    {
        constexpr double margin = 1; // more than any tolerance
        if (!rep.IsA3DRep() || rep.IsInvalid()) return false;
        const Zel3DBoundingSphere& sphere = static_cast<Zel3DRep&>(rep).GetBoundingElement();
        if (sphere.GetState() == ZelBoundingElement::Empty || sphere.IsUnbounded() || sphere.pixelSize > 0)
            return false;
        const double distance = plane.normal * (ZelMathPoint(sphere.center) - ZelMathPoint()) - plane.offset;
        return std::abs(distance) > double(sphere.radius) + margin;
    }

    static bool LooksInPlane(ZelRep& rep, ZelRender& render, const Plane& plane)
    {
        ZelViewpoint* const viewpoint = render.Get3DViewpoint(); // in the frame of the rep
        if (!viewpoint) return false;
        ZelIsInPlaneSupportRender test(static_cast<ZelRepRender&>(render)); // only those have filters
        test.SetPlane(plane.GetNormal(), plane.GetOrigin());
        rep.DrawShading(test, 1);
        return test.IsOnPlane() == 0;
    }

    const l_ZelVis2DModeFilter& m_filter;
    const ZelVis2DModeType m_around; // of the filter around this one
    const ZelVis2DModeType m_type;
    LowIntensity m_lowIntensity;
    std::vector<Plane> m_planes; // the plane in the coordinates of each rep that the walk is in
};

void l_ZelVis2DModeFilter::Push(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    if (m_type == ZelVis2DModeOff) return;
    const auto walk = ZelRef<Walk>::Take(new Walk(*this, render.Get2DMode()));
    stack.Push(walk.Get());
    walk->Begin(render);
}

// The stack knows what was pushed: the type may have changed meanwhile.
void l_ZelVis2DModeFilter::Pop(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    const auto* const walk = dynamic_cast<const Walk*>(stack.GetLast());
    if (!walk || !walk->IsOf(*this)) return;
    walk->End(render);
    stack.Pop();
}

HRESULT l_ZelVis2DModeFilter::Publish(ZelVisPublisher& publisher)
{
    if (publisher.BeginElement("ZelVis2DModeFilter") < 0) return E_FAIL;
    publisher.EndElement("ZelVis2DModeFilter");
    return S_OK;
}

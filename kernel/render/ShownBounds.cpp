#include "kernel/render/ShownBounds.h"

#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <vector>

namespace {
class ShownSphereRender : public ZelRepRender {
public:
    explicit ShownSphereRender(const ZelSupport& support) : ZelRepRender(support)
    {
        m_contentLevel = -1; // nothing is brought in from files
    }
    Zel3DBoundingSphere Measure(Zel3DViewpoint& viewpoint)
    {
        Zel3DBoundingSphere all;
        m_showSpace = viewpoint.IsShowSpace();
        BeginDraw(viewpoint);
        for (list<ZelRep>* reps : {viewpoint.GetRepList(), viewpoint.GetFurtiveRepList()}) {
            m_bags.emplace_back();
            DrawReps(reps);
            all += m_bags.back().shown;
            m_bags.pop_back();
        }
        EndDraw(viewpoint);
        return all;
    }

    // --- The walk: only bags let their children draw themselves ---
    using ZelRepRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int, void*& cookie) override
    {
        cookie = nullptr;
        if (!rep.IsA3DRep() || FilterRepresentation(rep)) return 0;
        cookie = &rep;
        if (!IsBag(rep)) return 0;
        m_bags.emplace_back();
        return 1;
    }
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override
    {
        if (!cookie) return 1;
        Zel3DBoundingSphere sphere;
        bool isWhole = m_showSpace || m_drawBoth || rep.IsHidden(); // drawings in space are taken as a whole
        if (IsBag(rep)) {
            const Bag bag = m_bags.back();
            m_bags.pop_back();
            isWhole = m_showSpace && bag.wholeChildren == CountShown(*rep.GetChildren());
            sphere = bag.shown;
            static_cast<Zel3DBagRep&>(rep).PlaceBounds(sphere);
        }
        // Where nothing is left out the rep's own bounds hold, which its maker may have set.
        m_bags.back().shown += isWhole ? static_cast<Zel3DRep&>(rep).GetBoundingElement() : sphere;
        m_bags.back().wholeChildren += isWhole;
        return EndFilterRepresentation(rep);
    }
    ZelRender* PushMatrix(Zel4x4Matrix&) override { return this; }
    void PopMatrix(ZelRender*) override {}

    // --- Whatever the view sees of it ---
    using ZelRepRender::IsDrawable, ZelRepRender::IsInside, ZelRepRender::IsToSmall, ZelRepRender::PushMatrix;
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere&, const ZelRep&,
                   ZelGraphicMaterial*) override
    {
        return 1;
    }
    int IsInside(const Zel3DBoundingSphere&) override { return 0; }
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }

private:
    struct Bag {
        Zel3DBoundingSphere shown; // of its children
        int wholeChildren = 0;     // of which nothing is left out
    };
    static bool IsBag(const ZelRep& rep)
    {
        return rep.IsAKindOf(Zel3DBagRep::MetaObject()) && !rep.IsAKindOf(Zel2DTo3DRep::MetaObject());
    }
    static int CountShown(const list<ZelRep>& reps)
    {
        int count = 0;
        for (int i = 0; i < reps.Count(); ++i) count += !reps[i]->IsHidden();
        return count;
    }
    std::vector<Bag> m_bags; // that the walk is in
};
}

Zel3DBoundingSphere ComputeShownSphere(Zel3DViewpoint& viewpoint, const ZelSupport& support)
{
    return ShownSphereRender(support).Measure(viewpoint);
}

Zel3DBoundingSphere ClipSphere(const Zel3DBoundingSphere& sphere, const ZelSupport& support)
{
    Zel3DBoundingSphere clipped;
    sphere.GetClippedBoundingSphere(clipped, support.GetClippingPoints(), support.GetClippingNormals(),
                                    support.GetClippingPlaneCount());
    // That one surrounds a box, which may reach beyond the whole sphere.
    return clipped.IsFinite() && clipped.radius > sphere.radius ? sphere : clipped;
}

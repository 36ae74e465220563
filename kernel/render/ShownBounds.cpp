#include "kernel/render/ShownBounds.h"

#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <initializer_list>
#include <optional>
#include <vector>

namespace {
// --- What a filter surely removes ---

using Outline = std::vector<ZelMathPoint2Df>;
using Removes = std::function<bool(const Zel3DBoundingSphere&)>; // all of it, where the filter stands

// A scissor shows what a line from outside reaches over an odd number of its sides.
bool IsWithin(const Outline& outline, const ZelMathPoint2Df& p)
{
    bool isInside = false;
    for (size_t i = 0; i < outline.size(); ++i) {
        const ZelMathPoint2Df &a = outline[i], &b = outline[(i + 1) % outline.size()];
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * ((p.y - a.y) / (b.y - a.y))) isInside = !isInside;
    }
    return isInside;
}

Removes RemovesBehind(const ZelClippingPlaneRecord& planes)
{
    return [planes](const Zel3DBoundingSphere& sphere) {
        for (int i = 0; i < std::clamp(int(planes.count), 0, ZelClippingPlaneRecord::Capacity); ++i) {
            const float *const p = planes.points[i], *const n = planes.normals[i];
            const ZelMathVectorf kept(n[0], n[1], n[2]);
            if ((sphere.center - ZelMathPointf(p[0], p[1], p[2])) * kept < -sphere.radius * kept.Norm()) return true;
        }
        return false;
    };
}

Removes RemovesBeside(l_ZelVisClippingSectionsFilter& sections)
{
    return [space = sections.GetKeptSpace()](const Zel3DBoundingSphere& sphere) {
        return space && !space->MeetsSphere(ZelMathPoint(sphere.center), sphere.radius);
    };
}

// An outline cuts along the lines of sight. In perspective they spread, and the eye will move: what lies before or
// behind the outline may show beside it.
Removes RemovesAround(const std::vector<ZelMathPointf>& outline, const ZelMathDirectionf& sight, float spread)
{
    const ZelMathVectorf aside = std::abs(sight.x) < 0.7f ? ZelMathVectorf(1, 0, 0) : ZelMathVectorf(0, 1, 0);
    const ZelMathDirectionf right(sight ^ aside), up(sight ^ right);
    return [=](const Zel3DBoundingSphere& sphere) {
        Outline seen; // from the middle of the sphere
        float depth = 0;
        for (const ZelMathPointf& point : outline) {
            const ZelMathVectorf way = point - sphere.center;
            seen.push_back({way * right, way * up});
            depth = std::max(depth, std::abs(way * sight));
        }
        const float radius = sphere.radius + spread * (depth + sphere.radius);
        for (size_t i = 0; i < seen.size(); ++i) {
            const ZelMathPoint2Df &a = seen[i], &b = seen[(i + 1) % seen.size()];
            const float x = b.x - a.x, y = b.y - a.y, square = x * x + y * y;
            const float part = square > 0 ? std::clamp(-(a.x * x + a.y * y) / square, 0.0f, 1.0f) : 0;
            if (std::hypot(a.x + part * x, a.y + part * y) <= radius) return false;
        }
        return !IsWithin(seen, {0, 0});
    };
}

// --- Drawings ---

// A scissor's polygon lies where its bag does; it goes down with the walk into the frame of each rep.
class ShownBoxWalk {
public:
    explicit ShownBoxWalk(bool showSpace) : m_showSpace(showSpace) {}
    struct Part {
        Zel2DBoundingBox box;
        bool isWhole; // nothing is left out
    };
    Part Measure(ZelRep& rep, bool isBelowHidden, const std::vector<Outline>& scissors) const
    {
        const bool isHidden = isBelowHidden || rep.IsHidden(); // below a hidden bag everything is
        if (m_showSpace && isHidden) return {{}, true};        // bounds leave it out, too
        const auto isSeen = [&](const Zel2DBoundingBox& box) {
            const auto removes = [&](const Outline& outline) { return !Meets(outline, box); };
            return isHidden != m_showSpace && std::ranges::none_of(scissors, removes);
        };
        const list<ZelRep>* const children = rep.GetChildren();
        if (!children) {
            const Zel2DBoundingBox& bounds = static_cast<Zel2DRep&>(rep).GetBoundingElement();
            if (!isSeen(bounds)) return {{}, false};
            const bool isOfImage = bounds.IsUnbounded() && rep.IsAKindOf(Zel2DImagePixelRep::MetaObject());
            if (!isOfImage) return {bounds, true};
            const Zel2DBoundingBox image = static_cast<Zel2DImagePixelRep&>(rep).GetImageBox();
            const bool isBesidePoint = image.xmin != bounds.xmin || image.xmax != bounds.xmax ||
                                       image.ymin != bounds.ymin || image.ymax != bounds.ymax;
            return {image, !isBesidePoint}; // only turned planes need its point
        }

        auto& bag = static_cast<Zel2DBagRep&>(rep);
        const Outline scissor = GetScissor(rep);
        std::vector<Outline> below = scissors;
        if (!scissor.empty()) below.push_back(scissor);
        if (bag.GetMatrix() && !below.empty()) {
            const Zel3x3Matrix inverse = bag.GetMatrix()->GetInvertedMatrix();
            for (Outline& outline : below)
                for (ZelMathPoint2Df& point : outline) point = inverse * point;
        }
        Part all{{}, m_showSpace && scissor.empty()};
        for (int i = 0; i < children->Count(); ++i) {
            Part child = Measure(*(*children)[i], isHidden, below);
            bag.PlaceBounds(child.box);
            all.box += child.box;
            all.isWhole &= child.isWhole;
        }
        if (all.isWhole) return {bag.GetBoundingElement(), true}; // which its maker may have set
        if (scissor.empty()) return all;
        Trim(all.box, scissor);
        if (rep.GetScissorPolygon()[0] > 0) { // its border is drawn
            Zel2DBoundingBox border;
            for (const ZelMathPoint2Df& point : scissor) border += Zel2DBoundingBox(point.x, point.y, 0);
            if (isSeen(border)) all.box += border;
        }
        return all;
    }

private:
    static Outline GetScissor(const ZelRep& rep)
    {
        const float* const polygon = rep.IsAScissorRep() ? rep.GetScissorPolygon() : nullptr;
        Outline outline;
        for (int i = 0; polygon && i < int(std::abs(polygon[0])); ++i)
            outline.push_back({polygon[2 * i + 1], polygon[2 * i + 2]});
        return outline;
    }
    static bool Meets(const Outline& outline, const Zel2DBoundingBox& box)
    {
        if (!box.IsFinite() || IsWithin(outline, box.GetCenter())) return true;
        for (size_t i = 0; i < outline.size(); ++i) {
            const ZelMathPoint2Df &a = outline[i], &b = outline[(i + 1) % outline.size()];
            float from = 0, to = 1; // the part of the side that lies in the box
            const auto keep = [&](float start, float end, float low, float high) {
                const float way = end - start;
                if (way == 0) {
                    if (start < low || start > high) to = -1;
                    return;
                }
                from = std::max(from, std::min((low - start) / way, (high - start) / way));
                to = std::min(to, std::max((low - start) / way, (high - start) / way));
            };
            keep(a.x, b.x, box.xmin, box.xmax);
            keep(a.y, b.y, box.ymin, box.ymax);
            if (from <= to) return true;
        }
        return false;
    }
    static void Trim(Zel2DBoundingBox& box, const Outline& scissor)
    {
        if (!box.IsFinite()) return;
        const auto [left, right] = std::ranges::minmax(scissor, {}, &ZelMathPoint2Df::x);
        const auto [bottom, top] = std::ranges::minmax(scissor, {}, &ZelMathPoint2Df::y);
        box.xmin = std::clamp(box.xmin, left.x, right.x);
        box.xmax = std::clamp(box.xmax, left.x, right.x);
        box.ymin = std::clamp(box.ymin, bottom.y, top.y);
        box.ymax = std::clamp(box.ymax, bottom.y, top.y);
    }
    const bool m_showSpace;
};

// --- Scenes ---

class ShownSphereRender : public ZelRepRender {
public:
    explicit ShownSphereRender(const ZelSupport& support) : ZelRepRender(support)
    {
        m_contentLevel = -1; // nothing is brought in from files
    }
    void CountWhatIsCutAway() { m_ignoresCuts = true; }
    Zel3DBoundingSphere Measure(Zel3DViewpoint& viewpoint, std::initializer_list<list<ZelRep>*> lists)
    {
        Zel3DBoundingSphere all;
        m_showSpace = viewpoint.IsShowSpace();
        m_sight =
            viewpoint.IsProjectionDirection() ? viewpoint.GetProjectionDirection() : viewpoint.GetSightDirection();
        if (viewpoint.IsPerspective())
            m_spread = viewpoint.GetAngleTangent() * std::hypot(1.0f, m_width / std::max(m_height, 1.0f));
        BeginDraw(viewpoint);
        for (list<ZelRep>* reps : lists) {
            m_bags.emplace_back();
            DrawReps(reps);
            all += m_bags.back().shown;
            m_bags.pop_back();
        }
        EndDraw(viewpoint);
        return all;
    }

    // --- The walk: only bags let their children draw themselves ---
    int DrawRepresentation(ZelRep&) override // a path, which leads past the brackets around bags
    {
        m_bags.back().pathLevel = m_matrices.size();
        return 1;
    }
    int DrawRepresentation(ZelRep& rep, int, void*& cookie) override
    {
        cookie = nullptr;
        if (FilterRepresentation(rep)) return 0;
        cookie = &rep;
        if (!IsBag(rep)) return 0;
        m_bags.emplace_back();
        return 1;
    }
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override
    {
        if (!cookie) return 1;
        Zel3DBoundingSphere sphere;
        bool isWhole;
        if (IsBag(rep)) {
            const Bag bag = m_bags.back();
            m_bags.pop_back();
            isWhole = m_showSpace && !bag.pathLevel && bag.wholeChildren == CountShown(*rep.GetChildren());
            sphere = bag.shown;
            static_cast<Zel3DBagRep&>(rep).PlaceBounds(sphere);
            // Where nothing is left out the bag's own bounds hold, which its maker may have set.
            if (isWhole) sphere = static_cast<Zel3DBagRep&>(rep).GetBoundingElement();
        } else {
            isWhole = true;
            sphere = GetBounds(rep, isWhole);
            if (IsCutAway(sphere)) sphere = {}, isWhole = false;
            const size_t outermost = m_bags.back().pathLevel.value_or(m_matrices.size());
            for (size_t level = m_matrices.size(); level-- > outermost;) sphere *= m_matrices[level];
        }
        m_bags.back().shown += sphere;
        m_bags.back().wholeChildren += isWhole;
        return EndFilterRepresentation(rep);
    }
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
    {
        m_matrices.push_back(matrix);
        return this;
    }
    void PopMatrix(ZelRender*) override { m_matrices.pop_back(); }

    // --- Filters that cut what lies below them ---
    void AddClippingPlanes(float* record) override
    {
        const auto* const planes = reinterpret_cast<const ZelClippingPlaneRecord*>(record);
        m_cuts.push_back({m_matrices.size(), RemovesBehind(planes ? *planes : ZelClippingPlaneRecord{})});
    }
    void RemoveClippingPlanes(float*) override { m_cuts.pop_back(); }
    void AddClippingSections(l_ZelVisClippingSectionsFilter* filter) override
    {
        m_cuts.push_back({m_matrices.size(), RemovesBeside(*filter)});
    }
    void RemoveClippingSections(l_ZelVisClippingSectionsFilter*) override { m_cuts.pop_back(); }
    void DrawScissor(float* polygon, ZelGraphicAttributeSet&) override
    {
        std::vector<ZelMathPointf> outline;
        for (int i = 0; i < int(std::abs(polygon[0])); ++i) {
            ZelMathPointf point(polygon[2 * i + 1], polygon[2 * i + 2], 0);
            for (size_t level = m_matrices.size(); level-- > 0;) point = m_matrices[level] * point;
            outline.push_back(point);
        }
        m_cuts.push_back({0, RemovesAround(outline, m_sight, m_spread)});
    }
    void EndDrawScissor() override { m_cuts.pop_back(); }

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
        Zel3DBoundingSphere shown;       // of its children
        int wholeChildren = 0;           // of which nothing is left out
        std::optional<size_t> pathLevel; // the number of matrices around the children, when one of them is a path
    };
    // Drawings in space are taken as a whole, unless only their hidden parts are seen.
    bool IsBag(const ZelRep& rep) const
    {
        return rep.IsAKindOf(Zel3DBagRep::MetaObject()) && !(m_showSpace && rep.IsAKindOf(Zel2DTo3DRep::MetaObject()));
    }
    static Zel3DBoundingSphere GetBoundsOfPlane(Zel2DTo3DRep& plane, bool& isWhole) // without what scissors cut away
    {
        Zel3DBoundingSphere shown;
        const list<ZelRep>& children = *plane.GetChildren();
        for (int i = 0; i < children.Count(); ++i) {
            ZelRep& child = *children[i];
            if (child.IsHidden()) continue;
            if (child.IsA3DRep()) {
                shown += static_cast<Zel3DRep&>(child).GetBoundingElement();
                continue;
            }
            const ShownBoxWalk::Part part = ShownBoxWalk(true).Measure(child, false, {});
            shown += Zel3DBoundingSphere(part.box);
            isWhole &= part.isWhole;
        }
        if (isWhole) return plane.GetBoundingElement(); // which its maker may have set
        plane.PlaceBounds(shown);
        return shown;
    }
    Zel3DBoundingSphere GetBounds(ZelRep& rep, bool& isWhole) const
    {
        if (rep.IsAKindOf(Zel2DTo3DRep::MetaObject()))
            return GetBoundsOfPlane(static_cast<Zel2DTo3DRep&>(rep), isWhole);
        if (rep.IsA3DRep()) return static_cast<Zel3DRep&>(rep).GetBoundingElement();
        return Zel3DBoundingSphere(ShownBoxWalk(m_showSpace).Measure(rep, m_drawBoth, {}).box);
    }
    static int CountShown(const list<ZelRep>& reps)
    {
        int count = 0;
        for (int i = 0; i < reps.Count(); ++i) count += !reps[i]->IsHidden();
        return count;
    }
    struct Cut {
        size_t level; // the number of matrices around it
        Removes removes;
    };
    bool IsCutAway(const Zel3DBoundingSphere& bounds) const
    {
        if (m_ignoresCuts || !bounds.IsFinite()) return false;
        return std::ranges::any_of(m_cuts, [&](const Cut& cut) {
            Zel3DBoundingSphere sphere = bounds;
            for (size_t level = m_matrices.size(); level-- > cut.level;) sphere *= m_matrices[level];
            return cut.removes(sphere);
        });
    }

    std::vector<Bag> m_bags; // that the walk is in
    std::vector<Zel4x4Matrix> m_matrices;
    std::vector<Cut> m_cuts;
    const zel::DeferredDestructions m_deferred; // other threads may bring in solids
    bool m_ignoresCuts = false;
    ZelMathDirectionf m_sight;
    float m_spread = 0; // of the lines of sight: how far aside they lead at a distance of 1
};
}

Zel3DBoundingSphere ComputeShownSphere(Zel3DViewpoint& viewpoint, const ZelSupport& support)
{
    return ShownSphereRender(support).Measure(viewpoint, {viewpoint.GetRepList(), viewpoint.GetFurtiveRepList()});
}

Zel3DBoundingSphere ComputeHiddenSphere(Zel3DViewpoint& viewpoint, const ZelSupport& support)
{
    ShownSphereRender render(support);
    render.CountWhatIsCutAway();
    return render.Measure(viewpoint,
                          {viewpoint.GetRepList(), viewpoint.GetFurtiveRepList(), viewpoint.GetDialogRepList()});
}

Zel2DBoundingBox ComputeShownBox(Zel2DBagRep& bag, bool showSpace)
{
    return ShownBoxWalk(showSpace).Measure(bag, false, {}).box;
}

Zel3DBoundingSphere ClipSphere(const Zel3DBoundingSphere& sphere, const ZelSupport& support)
{
    Zel3DBoundingSphere clipped;
    sphere.GetClippedBoundingSphere(clipped, support.GetClippingPoints(), support.GetClippingNormals(),
                                    support.GetClippingPlaneCount());
    // That one surrounds a box, which may reach beyond the whole sphere.
    return clipped.IsFinite() && clipped.radius > sphere.radius ? sphere : clipped;
}

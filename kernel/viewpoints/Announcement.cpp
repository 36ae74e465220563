#include "kernel/viewpoints/Announcement.h"

#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <tuple>

using namespace zel;

thread_local Announcement* Announcement::s_last = nullptr;

namespace {

// A view that has been read and set again may differ by rounding.
constexpr float rounding = 1e-5f;

bool IsSame(float a, float b) { return std::abs(a - b) <= rounding * std::max(std::abs(a), std::abs(b)); }

bool IsSame(const ZelMathDirectionf& a, const ZelMathDirectionf& b)
{
    return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.z - b.z) <= rounding;
}

bool IsSame(const View3D& a, const View3D& b)
{
    constexpr float coordinates = 1e-6f; // they are coarser far from the origin than what is looked at
    const float slack = std::max(rounding * std::abs(a.focus), coordinates * a.eye.DistanceTo(ZelMathPointf()));
    if (!(a.eye.DistanceTo(b.eye) <= slack)) return false;
    const auto getChoices = [](const View3D& view) {
        return std::tie(view.indirectAxis, view.type, view.clippingMode, view.oblique, view.gravityMode,
                        view.frustumMode);
    };
    const auto areSame = [](const auto& first, const auto& second, auto... members) {
        return (IsSame(first.*members, second.*members) && ...);
    };
    return getChoices(a) == getChoices(b) &&
           areSame(a, b, &View3D::sight, &View3D::up, &View3D::gravity, &View3D::projectionDirection, &View3D::focus,
                   &View3D::angle, &View3D::nearDistance, &View3D::farDistance, &View3D::minimumNear,
                   &View3D::clippingNear, &View3D::clippingFar, &View3D::rulerScale) &&
           areSame(a.frustum, b.frustum, &Frustum::left, &Frustum::right, &Frustum::bottom, &Frustum::top,
                   &Frustum::nearDistance, &Frustum::farDistance);
}

}

Announcement::Announcement(ZelViewpoint& viewpoint)
    : m_viewpoint(viewpoint), m_view(GetView(viewpoint)), m_outer(s_last)
{
    s_last = this;
}

Announcement::~Announcement()
{
    s_last = m_outer;
    if (Announcement* const outer = Find(m_viewpoint)) outer->m_view = m_view;
}

Announcement::View Announcement::GetView(ZelViewpoint& viewpoint)
{
    if (viewpoint.IsAKindOf(Zel3DViewpoint::MetaObject())) return {static_cast<Zel3DViewpoint&>(viewpoint).GetView()};
    if (!viewpoint.IsAKindOf(Zel2DViewpoint::MetaObject())) return {};
    const auto& drawing = static_cast<Zel2DViewpoint&>(viewpoint);
    return {{},
            {drawing.GetOrigin().x, drawing.GetOrigin().y, drawing.GetZoom(), drawing.GetHorizontalRatio(),
             float(drawing.GetAnchor()), float(drawing.GetZoomType())}};
}

Announcement* Announcement::Find(const ZelViewpoint& viewpoint)
{
    Announcement* found = s_last;
    while (found && &found->m_viewpoint != &viewpoint) found = found->m_outer;
    return found;
}

bool Announcement::IsNews(ZelViewpoint& viewpoint)
{
    const Announcement* const last = Find(viewpoint);
    if (!last || !last->m_isKnown) return true;
    const View view = GetView(viewpoint);
    return !IsSame(view.in3D, last->m_view.in3D) ||
           !std::ranges::equal(view.in2D, last->m_view.in2D, [](float a, float b) { return IsSame(a, b); });
}

void Announcement::ExpectNews(const ZelViewpoint& viewpoint)
{
    if (Announcement* const last = Find(viewpoint)) last->m_isKnown = false;
}

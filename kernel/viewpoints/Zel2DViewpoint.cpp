#include "kernel/viewpoints/Zel2DViewpoint.h"

#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/render/ShownBounds.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

struct Zel2DViewpoint::Bags {
    Zel2DBagRep main, furtive, highlight;
};

// --- Life and copies ---

Zel2DViewpoint::Zel2DViewpoint()
{
    MakeBags();
    SetViewport(new Zel2DViewport);
}

Zel2DViewpoint::Zel2DViewpoint(const ZelMathPoint2Df& origin, float zoom) : ZelViewpoint(zoom)
{
    m_view.origin = m_asked = origin;
    MakeBags();
    SetViewport(new Zel2DViewport);
}

Zel2DViewpoint::Zel2DViewpoint(const Zel2DViewpoint& other)
    : ZelViewpoint(other), m_view(other.m_view), m_asked(other.m_view.origin)
{
    MakeBags();
}

Zel2DViewpoint::Zel2DViewpoint(const Zel2DViewpoint& source, Frozen)
    : m_view(source.m_view), m_asked(source.m_view.origin), m_bags(source.m_bags), m_frozen(true)
{
    Freeze(source);
}

Zel2DViewpoint& Zel2DViewpoint::operator=(const Zel2DViewpoint& other)
{
    if (this == &other) return *this;
    const auto alive = Arrive();
    const Zel3x3Matrix matrix = m_view.matrix;
    m_view = other.m_view;
    m_asked = m_view.origin;
    m_view.matrix = matrix;
    ZelViewpoint::operator=(other);
    return *this;
}

Zel2DViewpoint::~Zel2DViewpoint()
{
    if (m_frozen) return;
    UnreferenceViewpointFromManager();
    for (Zel2DBagRep* bag : {&m_bags->main, &m_bags->furtive, &m_bags->highlight}) bag->Empty();
}

void Zel2DViewpoint::MakeBags()
{
    m_bags = std::make_shared<Bags>();
    m_reps = m_bags->main.GetChildren();
    m_furtiveReps = m_bags->furtive.GetChildren();
    m_highlightReps = m_bags->highlight.GetChildren();
}

Zel2DViewpoint* Zel2DViewpoint::FullClone()
{
    auto copy = ZelRef<Zel2DViewpoint>::Take(Clone());
    copy->m_bags->main.AddChild(m_bags->main);
    copy->m_bags->furtive.AddChild(m_bags->furtive);
    copy->m_bags->highlight.AddChild(m_bags->highlight);
    copy->SetDisplayListPool(GetDisplayListPool());
    return copy.Detach();
}

ZelViewpoint* Zel2DViewpoint::Clone(ZelViewpoint** target) const
{
    if (*target && !(*target)->IsAKindOf(MetaObject())) std::exchange(*target, nullptr)->Release();
    if (!*target) return *target = new Zel2DViewpoint(*this, Frozen());
    auto* const copy = static_cast<Zel2DViewpoint*>(*target);
    copy->m_view = m_view;
    copy->m_asked = m_view.origin;
    if (!copy->m_frozen) { // its reps stay its own
        copy->CopyState(*this);
        return copy;
    }
    copy->m_bags = m_bags;
    copy->Freeze(*this);
    return copy;
}

// --- Reps ---

Zel2DBagRep* Zel2DViewpoint::GetMainBag() { return &m_bags->main; }
Zel2DBagRep* Zel2DViewpoint::GetFurtiveBag() { return &m_bags->furtive; }

void Zel2DViewpoint::AddRep(Zel2DRep* rep)
{
    if (rep) m_bags->main.AddChild(*rep);
}
void Zel2DViewpoint::RemoveRep(Zel2DRep* rep)
{
    if (rep) m_bags->main.RemoveChild(*rep);
}
void Zel2DViewpoint::RemoveReps(Zel2DRep* rep)
{
    if (rep) m_bags->main.RemoveChildren(*rep);
}
void Zel2DViewpoint::EndRemoveReps() { m_bags->main.ComputeBoundingElement(IsShowSpace()); }

void Zel2DViewpoint::AddFurtiveRep(Zel2DRep* rep)
{
    if (rep) m_bags->furtive.AddChild(*rep);
}
void Zel2DViewpoint::RemoveFurtiveRep(Zel2DRep* rep)
{
    if (rep) m_bags->furtive.RemoveChild(*rep);
}
void Zel2DViewpoint::RemoveFurtiveReps(Zel2DRep* rep)
{
    if (rep) m_bags->furtive.RemoveChildren(*rep);
}
void Zel2DViewpoint::EndRemoveFurtiveReps() { m_bags->furtive.ComputeBoundingElement(IsShowSpace()); }

void Zel2DViewpoint::AddRepForHighlight(Zel2DRep* rep)
{
    if (rep) m_bags->highlight.AddChild(*rep);
}
void Zel2DViewpoint::RemoveRepFromHighlight(Zel2DRep* rep)
{
    if (rep) m_bags->highlight.RemoveChild(*rep);
}
void Zel2DViewpoint::EndRemoveRepsFromHighlight() { m_bags->highlight.ComputeBoundingElement(IsShowSpace()); }
void Zel2DViewpoint::EmptyHighlightBag() { m_bags->highlight.Empty(); }

Zel2DBoundingBox Zel2DViewpoint::GetBoundingBox()
{
    Zel2DBoundingBox box;
    if (m_bags->main.IsInvalid()) m_bags->main.ComputeBoundingElement(IsShowSpace());
    box += m_bags->main.GetBoundingElement();
    m_bags->furtive.ComputeBoundingElement(IsShowSpace());
    box += m_bags->furtive.GetBoundingElement();
    return box;
}

// --- View ---

// Those who listen are told a place that the window shows.
void Zel2DViewpoint::Announce()
{
    const ZelSupport* const window = m_boundsSet && GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr;
    if (window && window->GetWidth() > 0 && window->GetHeight() > 0) {
        m_view.origin = m_asked;
        CreateViewport(window->GetWidth(), window->GetHeight(), window->GetPixelDensity(), window->GetPixelAspect());
    }
    ZelViewpoint::Announce();
}

// A drag past the bounds comes back the way it went, but the next one takes hold of what is seen.
void Zel2DViewpoint::StartAnimation(void* by)
{
    if (!IsAnimated()) m_asked = m_view.origin;
    ZelViewpoint::StartAnimation(by);
}

void Zel2DViewpoint::StopAnimation(void* by)
{
    const auto alive = ZelRef<ZelViewpoint>::Share(this);
    ZelViewpoint::StopAnimation(by);
    if (!IsAnimated()) m_asked = m_view.origin;
}

bool Zel2DViewpoint::IsLike(const Zel2DViewpoint& other) const
{
    const auto getAll = [](const Zel2DViewpoint& viewpoint) {
        const View& view = viewpoint.m_view;
        return std::tie(view.origin, viewpoint.m_zoom, view.anchor, view.zoomType, view.horizontalRatio, view.xmin,
                        view.xmax, view.ymin, view.ymax, viewpoint.m_minimumZoom, viewpoint.m_maximumZoom);
    };
    return getAll(*this) == getAll(other);
}

void Zel2DViewpoint::SetOrigin(const ZelMathPoint2Df& origin)
{
    if (!std::isfinite(origin.x) || !std::isfinite(origin.y)) return;
    const auto alive = Arrive();
    m_view.origin = m_asked = origin;
    Modify();
}

void Zel2DViewpoint::SetAnchor(Anchor anchor)
{
    const auto alive = Arrive();
    m_view.anchor = anchor;
    Modify();
}

void Zel2DViewpoint::SetZoomType(ZelViewpointZoomType type)
{
    const auto alive = Arrive();
    m_view.zoomType = type;
    Modify();
}

void Zel2DViewpoint::SetHorizontalRatio(float ratio)
{
    const auto alive = Arrive();
    m_view.horizontalRatio = ratio;
    Modify();
}

void Zel2DViewpoint::SetZoom(const float& zoom)
{
    if (!std::isfinite(zoom)) return;
    const auto alive = Arrive();
    const float clamped = std::clamp(zoom, m_minimumZoom, m_maximumZoom);
    if (clamped == m_zoom) return;
    m_zoom = clamped;
    Modify();
}

Zel2DViewpoint& Zel2DViewpoint::operator*=(const Zel3x3Matrix& matrix)
{
    m_view.matrix *= matrix;
    return *this;
}

int Zel2DViewpoint::GetTranslationBounds(float& xmin, float& xmax, float& ymin, float& ymax) const
{
    xmin = m_view.xmin;
    xmax = m_view.xmax;
    ymin = m_view.ymin;
    ymax = m_view.ymax;
    return m_boundsSet;
}

void Zel2DViewpoint::SetTranslationBounds(float xmin, float xmax, float ymin, float ymax)
{
    m_view.xmin = xmin;
    m_view.xmax = xmax;
    m_view.ymin = ymin;
    m_view.ymax = ymax;
    m_boundsSet = xmin != -Unbounded;
}

void Zel2DViewpoint::CreateClippedViewport(const ZelMathPoint2Df& corner1, const ZelMathPoint2Df& corner2)
{
    m_view.clipCorners[0] = corner1;
    m_view.clipCorners[1] = corner2;
    m_view.clipped = 1;
}

int Zel2DViewpoint::GetClippedViewport(ZelMathPoint2Df& pixelCorner1, ZelMathPoint2Df& pixelCorner2) const
{
    pixelCorner1 = m_view.clipPixels[0];
    pixelCorner2 = m_view.clipPixels[1];
    return m_view.clipped;
}

void Zel2DViewpoint::AttachIndicator(ZelIndicator* indicator)
{
    if (indicator && indicator->IsAKindOf("Zel2DIndicator")) ZelViewpoint::AttachIndicator(indicator);
}

// --- Pixels ---

float Zel2DViewpoint::AtAnchor(int part, int low, int high, float from, float to)
{
    return part & low ? from : part & high ? to : (from + to) / 2;
}

Zel2DViewpoint::Picture Zel2DViewpoint::GetPicture(float width, float height, float density, float aspect) const
{
    const zel::Screen screen = GetScreen({width, height, density, aspect, {}});
    const bool millimetres = m_view.zoomType == ZelZoomMillimetres;
    const float vertical = m_zoom * (millimetres ? screen.density : screen.height / 2);
    const float horizontal = m_view.zoomType == ZelZoomHalfSides ? m_zoom * screen.width / 2 : vertical;
    return {screen,
            {screen.corner.x + AtAnchor(m_view.anchor, Left, Right, 0, screen.width),
             screen.corner.y + AtAnchor(m_view.anchor, Top, Bottom, 0, screen.height)},
            horizontal * m_view.horizontalRatio / screen.aspect,
            vertical};
}

ZelMathPoint2Df Zel2DViewpoint::ToPlane(const ZelMathPoint2Df& pixel, const Picture& picture) const
{
    return {m_view.origin.x + (pixel.x - picture.anchor.x) / picture.unitX,
            m_view.origin.y + (picture.anchor.y - pixel.y) / picture.unitY};
}

float Zel2DViewpoint::GetScaleFactor(float width, float height, float density, float aspect)
{
    return 1 / GetPicture(width, height, density, aspect).unitY;
}

void Zel2DViewpoint::ComputeModelFromPixel(float px, float py, float& x, float& y, const float& width,
                                           const float& height, const float& density, const float& aspect) const
{
    const ZelMathPoint2Df point = m_view.matrix * ToPlane({px, py}, GetPicture(width, height, density, aspect));
    x = point.x;
    y = point.y;
}

void Zel2DViewpoint::ComputeModelFromPixel(float x, float y, ZelMathPointf& nearPoint, ZelMathPointf& farPoint,
                                           float width, float height, float density, float aspect)
{
    nearPoint = ZelMathPointf();
    ComputeModelFromPixel(x, y, nearPoint.x, nearPoint.y, width, height, density, aspect);
    farPoint = nearPoint;
}

void Zel2DViewpoint::ComputePixelFromModel(float x, float y, float& px, float& py, const float& width,
                                           const float& height, const float& density, const float& aspect) const
{
    const Picture picture = GetPicture(width, height, density, aspect);
    const ZelMathPoint2Df point = GetInverseMatrix() * ZelMathPoint2Df(x, y);
    px = picture.anchor.x + (point.x - m_view.origin.x) * picture.unitX;
    py = picture.anchor.y - (point.y - m_view.origin.y) * picture.unitY;
}

void Zel2DViewpoint::ComputePixelFromModel(const ZelMathPointf& point, ZelMathPoint2Df& pixel, float width,
                                           float height, float density, float aspect)
{
    ComputePixelFromModel(point.x, point.y, pixel.x, pixel.y, width, height, density, aspect);
}

// --- Framing: in the plane of the view, against which the drawing may be turned ---

void Zel2DViewpoint::Pan(const ZelMathVector2Df& pixels, const zel::Screen& window)
{
    const Picture picture = GetPicture(window.width, window.height, window.density, window.aspect);
    const ZelMathPoint2Df& from = IsAnimated() ? m_asked : m_view.origin; // a drag holds what it has taken hold of
    SetOrigin({from.x - pixels.x / picture.unitX, from.y + pixels.y / picture.unitY});
}

void Zel2DViewpoint::ReframeOn(const float& xmin, const float& xmax, const float& ymin, const float& ymax,
                               const float& width, const float& height, const float& density, const float& aspect)
{
    if (!std::isfinite(xmin + xmax + ymin + ymax)) return;
    BeginModification();
    Zel2DViewport box(xmin, xmax, ymin, ymax);
    box *= GetInverseMatrix();
    const float boxWidth = box.xmax - box.xmin, boxHeight = box.ymax - box.ymin;
    const Picture picture = GetPicture(width, height, density, aspect);
    const float shownWidth = picture.screen.width / picture.unitX, shownHeight = picture.screen.height / picture.unitY;

    m_view.origin = m_asked = {AtAnchor(m_view.anchor, Left, Right, box.xmin, box.xmax),
                               AtAnchor(m_view.anchor, Bottom, Top, box.ymin, box.ymax)};
    const float tolerance = float(ZelGetDefaultTolerance().small);
    if (m_view.zoomType == ZelZoomHalfSides) {
        if (boxWidth > tolerance && boxHeight > tolerance) {
            m_view.horizontalRatio *= shownWidth / boxWidth / (shownHeight / boxHeight);
            SetZoom(m_zoom * shownHeight / boxHeight);
        }
    } else if (boxWidth > tolerance || boxHeight > tolerance) {
        const bool heightDecides = shownWidth * boxHeight > shownHeight * boxWidth;
        const float ratio = heightDecides ? shownHeight / boxHeight : shownWidth / boxWidth;
        if (std::abs(1 - ratio) > tolerance) SetZoom(m_zoom * ratio);
    }
    Modify();
    EndModification(1);
}

void Zel2DViewpoint::Reframe(float width, float height, float density, float aspect)
{
    GetBoundingBox(); // brings the bounds up to date
    Zel2DBoundingBox box = ComputeShownBox(m_bags->main, IsShowSpace());
    box += ComputeShownBox(m_bags->furtive, IsShowSpace());
    if (!box.IsFinite()) return; // nothing that could be framed
    const float tolerance = float(ZelGetDefaultTolerance().small), x = box.xmax - box.xmin, y = box.ymax - box.ymin;
    const bool choosesRatio = m_view.zoomType == ZelZoomHalfSides;
    const bool hasZoom = (choosesRatio ? std::min(x, y) : std::max(x, y)) > tolerance;
    BeginModification();
    if (hasZoom) SetZoom(1); // from any other one, rounding would lead to another view each time
    if (hasZoom && choosesRatio) m_view.horizontalRatio = 1;
    ReframeOn(box.xmin, box.xmax, box.ymin, box.ymax, width, height, density, aspect);
    // What keeps its size on the screen needs room at the new zoom, and so do the lines along the border. A box without
    // a size has chosen none.
    const float margin = (box.pixelSize * density + 1) * GetScaleFactor(width, height, density, aspect);
    if (hasZoom)
        ReframeOn(box.xmin - margin, box.xmax + margin, box.ymin - margin, box.ymax + margin, width, height, density,
                  aspect);
    EndModification(1);
}

void Zel2DViewpoint::CreateViewport(float width, float height, float density, float aspect)
{
    const zel::Screen own = GetScreen({width, height, density, aspect, {}});
    const ZelMathPoint2Df middle = own.GetMiddle();
    CreateViewportFrom(middle.x, middle.y, own.width / 2, own.height / 2, width, height, density, aspect);
}

void Zel2DViewpoint::CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                                        float height, float density, float aspect)
{
    const Picture picture = GetPicture(width, height, density, aspect);
    const ZelMathPoint2Df low = ToPlane({centerX - halfWidth, centerY + halfHeight}, picture),
                          high = ToPlane({centerX + halfWidth, centerY - halfHeight}, picture);
    Zel2DViewport shown(low.x, high.x, low.y, high.y);

    // The whole window stays inside the translation bounds; a small rectangle is a pick and moves nothing.
    if (halfWidth / picture.screen.width > 0.4f) {
        Zel2DViewport bounds(m_view.xmin, m_view.xmax, m_view.ymin, m_view.ymax);
        bounds *= GetInverseMatrix();
        const auto keepInside = [](float& origin, float& from, float& to, float low, float high, float anchored) {
            float move = 0;
            if (to - from > high - low)
                move = anchored - origin;
            else if (from < low)
                move = low - from;
            else if (to > high)
                move = high - to;
            constexpr float rounding = 1e-6f; // else each look at it would be a new view
            if (std::abs(move) <= rounding * std::max(std::abs(low), std::abs(high))) return;
            origin += move;
            from += move;
            to += move;
        };
        keepInside(m_view.origin.x, shown.xmin, shown.xmax, bounds.xmin, bounds.xmax,
                   AtAnchor(m_view.anchor, Left, Right, bounds.xmin, bounds.xmax));
        keepInside(m_view.origin.y, shown.ymin, shown.ymax, bounds.ymin, bounds.ymax,
                   AtAnchor(m_view.anchor, Bottom, Top, bounds.ymin, bounds.ymax));
    }

    if (m_view.clipped)
        for (int i = 0; i < 2; ++i)
            ComputePixelFromModel(m_view.clipCorners[i].x, m_view.clipCorners[i].y, m_view.clipPixels[i].x,
                                  m_view.clipPixels[i].y, width, height, density, aspect);
    shown *= m_view.matrix;
    if (auto* viewport = static_cast<Zel2DViewport*>(GetViewport())) *viewport = shown;
}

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
    m_view.origin = origin;
    MakeBags();
    SetViewport(new Zel2DViewport);
}

Zel2DViewpoint::Zel2DViewpoint(const Zel2DViewpoint& other) : ZelViewpoint(other), m_view(other.m_view) { MakeBags(); }

Zel2DViewpoint::Zel2DViewpoint(const Zel2DViewpoint& source, Frozen)
    : m_view(source.m_view), m_bags(source.m_bags), m_frozen(true)
{
    Freeze(source);
}

Zel2DViewpoint& Zel2DViewpoint::operator=(const Zel2DViewpoint& other)
{
    if (this == &other) return *this;
    const auto alive = Arrive();
    const Zel3x3Matrix matrix = m_view.matrix;
    m_view = other.m_view;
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

bool Zel2DViewpoint::IsLike(const Zel2DViewpoint& other, const zel::Screen& window) const
{
    const auto getAll = [](const Zel2DViewpoint& viewpoint) {
        const View& view = viewpoint.m_view;
        return std::tie(viewpoint.m_zoom, view.anchor, view.zoomType, view.horizontalRatio, view.bounds,
                        viewpoint.m_minimumZoom, viewpoint.m_maximumZoom);
    };
    return getAll(*this) == getAll(other) && GetPicture(window).origin == other.GetPicture(window).origin;
}

ZelMathPoint2Df Zel2DViewpoint::GetOrigin() const
{
    const ZelSupport* const window = GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr;
    return window ? GetPicture(window->GetScreen()).origin : m_view.origin;
}

void Zel2DViewpoint::SetOrigin(const ZelMathPoint2Df& origin)
{
    if (!std::isfinite(origin.x) || !std::isfinite(origin.y)) return;
    const auto alive = Arrive();
    m_view.origin = origin;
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

void Zel2DViewpoint::StayInPlace(const zel::Screen& window)
{
    m_view.origin = GetPicture(window).origin;
    m_view.bounds = {};
}

Zel2DViewpoint& Zel2DViewpoint::operator*=(const Zel3x3Matrix& matrix)
{
    m_view.matrix *= matrix;
    return *this;
}

int Zel2DViewpoint::GetTranslationBounds(float& xmin, float& xmax, float& ymin, float& ymax) const
{
    const Bounds& bounds = m_view.bounds;
    xmin = bounds.xmin;
    xmax = bounds.xmax;
    ymin = bounds.ymin;
    ymax = bounds.ymax;
    return m_boundsSet;
}

void Zel2DViewpoint::SetTranslationBounds(float xmin, float xmax, float ymin, float ymax)
{
    m_view.bounds = {xmin, xmax, ymin, ymax};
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

Zel2DViewpoint::Picture Zel2DViewpoint::GetPicture(const zel::Screen& window) const
{
    const zel::Screen screen = GetScreen(window);
    const bool millimetres = m_view.zoomType == ZelZoomMillimetres;
    const float vertical = m_zoom * (millimetres ? screen.density : screen.height / 2);
    const float horizontal = m_view.zoomType == ZelZoomHalfSides ? m_zoom * screen.width / 2 : vertical;
    Picture picture{screen,
                    {screen.corner.x + AtAnchor(m_view.anchor, Left, Right, 0, screen.width),
                     screen.corner.y + AtAnchor(m_view.anchor, Top, Bottom, 0, screen.height)},
                    horizontal * m_view.horizontalRatio / screen.aspect,
                    vertical,
                    m_view.origin};
    if (!(m_view.bounds == Bounds())) KeepInside(picture);
    return picture;
}

void Zel2DViewpoint::KeepInside(Picture& picture) const
{
    Zel2DViewport bounds(m_view.bounds.xmin, m_view.bounds.xmax, m_view.bounds.ymin, m_view.bounds.ymax);
    bounds *= GetInverseMatrix();
    const auto keep = [&](float& origin, int low, int high, float shown, float from, float to) {
        const float before = AtAnchor(m_view.anchor, low, high, 0, shown);
        origin = shown > to - from ? AtAnchor(m_view.anchor, low, high, from, to)
                                   : std::min(std::max(origin, from + before), to - shown + before);
    };
    keep(picture.origin.x, Left, Right, picture.screen.width / picture.unitX, bounds.xmin, bounds.xmax);
    keep(picture.origin.y, Bottom, Top, picture.screen.height / picture.unitY, bounds.ymin, bounds.ymax);
}

ZelMathPoint2Df Zel2DViewpoint::ToPlane(const ZelMathPoint2Df& pixel, const Picture& picture)
{
    return {picture.origin.x + (pixel.x - picture.anchor.x) / picture.unitX,
            picture.origin.y + (picture.anchor.y - pixel.y) / picture.unitY};
}

float Zel2DViewpoint::GetScaleFactor(float width, float height, float density, float aspect)
{
    return 1 / GetPicture({width, height, density, aspect, {}}).unitY;
}

float Zel2DViewpoint::GetUnitRatio(const zel::Screen& window) const
{
    const Picture picture = GetPicture(window);
    return m_view.zoomType == ZelZoomHalfSides ? picture.unitX / picture.unitY : 1;
}

void Zel2DViewpoint::ComputeModelFromPixel(float px, float py, float& x, float& y, const float& width,
                                           const float& height, const float& density, const float& aspect) const
{
    const Picture picture = GetPicture({width, height, density, aspect, {}});
    const ZelMathPoint2Df point = m_view.matrix * ToPlane({px, py}, picture);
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
    const Picture picture = GetPicture({width, height, density, aspect, {}});
    const ZelMathPoint2Df point = GetInverseMatrix() * ZelMathPoint2Df(x, y);
    px = picture.anchor.x + (point.x - picture.origin.x) * picture.unitX;
    py = picture.anchor.y - (point.y - picture.origin.y) * picture.unitY;
}

void Zel2DViewpoint::ComputePixelFromModel(const ZelMathPointf& point, ZelMathPoint2Df& pixel, float width,
                                           float height, float density, float aspect)
{
    ComputePixelFromModel(point.x, point.y, pixel.x, pixel.y, width, height, density, aspect);
}

// --- Framing: in the plane of the view, against which the drawing may be turned ---

namespace {
// Whether a side of a diagram is more than rounding. Each axis has units of its own, such as nanoseconds and volts.
bool HasLength(float from, float to)
{
    constexpr float shortest = 1e-24f; // scales of shorter ones would overflow
    const float size = std::max(std::abs(from), std::abs(to));
    return to - from > std::max(shortest, float(ZelGetDefaultTolerance().small) * std::min(size, 1.f));
}

// A value that never changes gets room around it.
void GiveLength(float& from, float& to)
{
    if (HasLength(from, to)) return;
    const float value = std::abs(to), room = HasLength(0, value) ? value / 2 : 1;
    from -= room;
    to += room;
}
}

void Zel2DViewpoint::Step(const ZelMathVector2Df& pixels, float zoom, const zel::Screen& window)
{
    const auto alive = ZelRef<ZelViewpoint>::Share(this);
    BeginModification();
    Settle(window);
    if (pixels.Norm() > 0) Pan(pixels, window); // else a zoom at its limit would be news
    SetZoom(GetZoom() * zoom);
    Settle(window);
    EndModification(1);
}

void Zel2DViewpoint::Pan(const ZelMathVector2Df& pixels, const zel::Screen& window)
{
    const Picture picture = GetPicture(window);
    SetOrigin({m_view.origin.x - pixels.x / picture.unitX, m_view.origin.y + pixels.y / picture.unitY});
}

void Zel2DViewpoint::Settle(const zel::Screen& window)
{
    const ZelMathPoint2Df shown = GetPicture(window).origin;
    if (!(shown == m_view.origin)) SetOrigin(shown);
}

void Zel2DViewpoint::ReframeOn(const float& xmin, const float& xmax, const float& ymin, const float& ymax,
                               const float& width, const float& height, const float& density, const float& aspect)
{
    if (!std::isfinite(xmin + xmax + ymin + ymax)) return;
    const auto alive = ZelRef<ZelViewpoint>::Share(this);
    BeginModification();
    Zel2DViewport box(xmin, xmax, ymin, ymax);
    box *= GetInverseMatrix();
    const float boxWidth = box.xmax - box.xmin, boxHeight = box.ymax - box.ymin;
    const Picture picture = GetPicture({width, height, density, aspect, {}});
    const float shownWidth = picture.screen.width / picture.unitX, shownHeight = picture.screen.height / picture.unitY;

    m_view.origin = {AtAnchor(m_view.anchor, Left, Right, box.xmin, box.xmax),
                     AtAnchor(m_view.anchor, Bottom, Top, box.ymin, box.ymax)};
    const float tolerance = float(ZelGetDefaultTolerance().small);
    if (m_view.zoomType == ZelZoomHalfSides) {
        if (HasLength(box.xmin, box.xmax) && HasLength(box.ymin, box.ymax)) {
            const float before = m_zoom;
            SetZoom(m_zoom * shownHeight / boxHeight);
            m_view.horizontalRatio *= shownWidth / boxWidth * before / m_zoom; // also where the zoom ends at a bound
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
    const bool choosesRatio = m_view.zoomType == ZelZoomHalfSides;
    const bool hasZoom =
        choosesRatio ? HasLength(box.xmin, box.xmax) || HasLength(box.ymin, box.ymax)
                     : std::max(box.xmax - box.xmin, box.ymax - box.ymin) > float(ZelGetDefaultTolerance().small);
    if (choosesRatio && hasZoom) {
        GiveLength(box.xmin, box.xmax);
        GiveLength(box.ymin, box.ymax);
    }
    const auto alive = ZelRef<ZelViewpoint>::Share(this);
    BeginModification();
    if (hasZoom) SetZoom(1); // from any other one, rounding would lead to another view each time
    if (hasZoom && choosesRatio) m_view.horizontalRatio = 1;
    ReframeOn(box.xmin, box.xmax, box.ymin, box.ymax, width, height, density, aspect);
    // What keeps its size on the screen needs room at the new zoom, and so do the lines along the border. A box without
    // a size has chosen none.
    const Picture picture = GetPicture({width, height, density, aspect, {}}); // its axes may have different units
    const float pixels = box.pixelSize * density + 1, side = pixels / picture.unitX, end = pixels / picture.unitY;
    if (hasZoom)
        ReframeOn(box.xmin - side, box.xmax + side, box.ymin - end, box.ymax + end, width, height, density, aspect);
    EndModification(1);
}

void Zel2DViewpoint::CreateViewport(float width, float height, float density, float aspect)
{
    const Picture picture = GetPicture({width, height, density, aspect, {}});
    const zel::Screen& own = picture.screen;
    const ZelMathPoint2Df middle = own.GetMiddle();
    if (!GetVizViewer()) m_view.origin = picture.origin; // it knows no other window
    CreateViewportFrom(middle.x, middle.y, own.width / 2, own.height / 2, width, height, density, aspect);
}

void Zel2DViewpoint::CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                                        float height, float density, float aspect)
{
    const Picture picture = GetPicture({width, height, density, aspect, {}});
    const ZelMathPoint2Df low = ToPlane({centerX - halfWidth, centerY + halfHeight}, picture),
                          high = ToPlane({centerX + halfWidth, centerY - halfHeight}, picture);
    Zel2DViewport shown(low.x, high.x, low.y, high.y);

    if (m_view.clipped)
        for (int i = 0; i < 2; ++i)
            ComputePixelFromModel(m_view.clipCorners[i].x, m_view.clipCorners[i].y, m_view.clipPixels[i].x,
                                  m_view.clipPixels[i].y, width, height, density, aspect);
    shown *= m_view.matrix;
    if (auto* viewport = static_cast<Zel2DViewport*>(GetViewport())) *viewport = shown;
}

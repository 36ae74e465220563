#include "kernel/selection/ZelVizPolygonalSelectionTrap.h"

#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelSymbolType.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DMarkerGP.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace {

// Whether two sides cross between their ends.
bool Cross(const ZelMathPoint2Df& a, const ZelMathPoint2Df& b, const ZelMathPoint2Df& p, const ZelMathPoint2Df& q)
{
    const auto side = [](const ZelMathPoint2Df& from, const ZelMathPoint2Df& to, const ZelMathPoint2Df& point) {
        return double(to.x - from.x) * double(point.y - from.y) - double(to.y - from.y) * double(point.x - from.x);
    };
    return side(a, b, p) * side(a, b, q) < 0 && side(p, q, a) * side(p, q, b) < 0;
}

// The part of a side that lies in the viewpoint's area; false: there is none.
bool CutToArea(ZelMathPoint2Df& a, ZelMathPoint2Df& b, const ZelViewpoint& viewpoint, float windowHeight)
{
    const auto& area = viewpoint.GetStretchRectangle();
    if (!(area.width > 0 && area.height > 0)) return true;
    const float top = windowHeight - float(area.y + area.height);
    const auto goTo = [](const ZelMathPoint2Df& from, const ZelMathPoint2Df& to, float part) {
        return ZelMathPoint2Df(from.x + part * (to.x - from.x), from.y + part * (to.y - from.y));
    };
    const auto cut = [&](auto distance) { // negative outside
        const float fromA = distance(a), fromB = distance(b);
        if (fromA < 0 && fromB < 0) return false;
        if (fromA < 0) a = goTo(b, a, fromB / (fromB - fromA));
        if (fromB < 0) b = goTo(a, b, fromA / (fromA - fromB));
        return true;
    };
    return cut([&](const ZelMathPoint2Df& p) { return p.x - float(area.x); }) &&
           cut([&](const ZelMathPoint2Df& p) { return float(area.x + area.width) - p.x; }) &&
           cut([&](const ZelMathPoint2Df& p) { return p.y - top; }) &&
           cut([&](const ZelMathPoint2Df& p) { return top + float(area.height) - p.y; });
}

} // namespace

ZelVizPolygonalSelectionTrap::~ZelVizPolygonalSelectionTrap()
{
    EraseTrap();
    ZelVizPolygonalSelectionTrap::Reset();
}

void ZelVizPolygonalSelectionTrap::Reset()
{
    ShowValidity(true);
    SetMainViewpoint(nullptr);
    m_places.clear();
    ZelVizSelectionTrapManager::Reset();
}

void ZelVizPolygonalSelectionTrap::SetMainViewpoint(ZelViewpoint* viewpoint)
{
    if (viewpoint == m_viewpoint) return;
    m_viewpoint = viewpoint;
    m_modified = {};
    m_destroyed = {};
    m_resized = {};
    if (!viewpoint) return;
    if (ZelGraphicWindow* const window = m_viewer ? m_viewer->GetSupport() : nullptr)
        m_resized = AddCallback(window, ZelGraphicWindow::GRAPHICWINDOW_RESIZE(),
                                &ZelVizPolygonalSelectionTrap::ViewpointModifiedCB);
    m_modified =
        AddCallback(viewpoint, ZelViewpoint::VIEWPOINT_MODIFIED(), &ZelVizPolygonalSelectionTrap::ViewpointModifiedCB);
    m_destroyed =
        AddCallback(viewpoint, ZelViewpoint::VIEWPOINT_DESTROYED(), &ZelVizPolygonalSelectionTrap::ViewpointDestroyCB);
}

// --- What the user does ---

HRESULT ZelVizPolygonalSelectionTrap::Activate(ZelVizViewer* viewer, ZelViewerEvent* event)
{
    ZelVizSelectionTrapManager::Activate(viewer, event);
    if (!m_viewer) return E_FAIL;
    if (!m_viewpoint) SetMainViewpoint(m_viewer->GetMainViewpoint());
    // Zooming a perspective view changes what stands in front of what.
    const bool isPerspective = m_viewpoint->Is3D() && static_cast<Zel3DViewpoint*>(m_viewpoint)->IsPerspective();
    LockEditors(ZelRotationLocked,
                isPerspective ? ZelZoomLocked | ZelRotationLocked | ZelTranslationLocked : int(ZelRotationLocked));
    return E_FAIL;
}

void ZelVizPolygonalSelectionTrap::DragTo(ZelMathPoint2Df pixel)
{
    Clamp(pixel, *m_viewpoint, GetWindowHeight());
    ZelMathPointf behind;
    m_points.back() = pixel;
    m_viewer->GetViewpointCoordinatesFromPixel(m_places.back(), behind, *m_viewpoint, pixel.x, pixel.y);
}

HRESULT ZelVizPolygonalSelectionTrap::BeginManipulate(ZelViewerEvent* event)
{
    ZelMathPoint2Df position;
    if (!m_viewer || !m_viewpoint || !GetPosition(event, position)) return E_FAIL;
    if (m_points.empty()) {
        if (ZelViewpoint* const under = FindViewpoint(position)) SetMainViewpoint(under);
        m_points.resize(1);
        m_places.resize(1);
        DragTo(position);
    } else {
        DragTo(position);
        const auto size = float(m_viewer->GetPickWindowSize());
        const bool isNew = std::none_of(m_points.begin(), m_points.end() - 1, [&](const ZelMathPoint2Df& corner) {
            return std::abs(corner.x - position.x) <= size && std::abs(corner.y - position.y) <= size;
        });
        if (!isNew || !IsPolygonValid(false)) {
            DrawSelectionTrap();
            return E_FAIL;
        }
    }
    m_points.push_back(m_points.back());
    m_places.push_back(m_places.back());
    DrawSelectionTrap();
    return E_FAIL;
}

HRESULT ZelVizPolygonalSelectionTrap::Move(ZelViewerEvent* event)
{
    ZelMathPoint2Df position;
    if (m_points.empty()) return S_OK;
    if (!m_viewpoint || !GetPosition(event, position)) return E_FAIL;
    DragTo(position);
    ShowValidity(IsPolygonValid(false));
    DrawSelectionTrap();
    return E_FAIL;
}

HRESULT ZelVizPolygonalSelectionTrap::Edit(ZelViewerEvent* event)
{
    ZelMathPoint2Df position;
    if (m_points.empty() || !m_viewpoint || !GetPosition(event, position)) return E_FAIL;
    DragTo(position);
    const size_t count = m_points.size();
    const bool isTwice = m_points[count - 1] == m_points[count - 2]; // the second press has made a corner here
    if (count - isTwice < 3) return E_FAIL;                          // goes on
    if (isTwice) m_points.pop_back();

    const bool isValid = IsPolygonValid(true);
    EraseTrap();
    const float height = GetWindowHeight();
    for (ZelMathPoint2Df& point : m_points) point.y = height - point.y;
    TerminateTrap(isValid);
    return E_FAIL;
}

bool ZelVizPolygonalSelectionTrap::IsPolygonValid(bool closes) const
{
    const size_t count = m_points.size();
    const ZelMathPoint2Df &start = m_points.front(), &end = m_points.back();
    if (count < 4 || end == m_points[count - 2] || end == start) return true;
    for (size_t i = 0; i + 2 < count; ++i) {
        if (i + 3 < count && Cross(m_points[count - 2], end, m_points[i], m_points[i + 1])) return false;
        if (closes && i > 0 && Cross(end, start, m_points[i], m_points[i + 1])) return false;
    }
    return true;
}

// --- What the user sees ---

void ZelVizPolygonalSelectionTrap::ShowValidity(bool isValid)
{
    if (isValid != m_isRefused || !m_viewer) return;
    m_isRefused = !isValid;
    constexpr int refusing = 14;
    const int former = m_viewer->SetCursor(ZelVizCursor::ZelVizStyle(isValid ? m_cursor : refusing));
    if (!isValid) m_cursor = former;
}

Zel2DCustomRep* ZelVizPolygonalSelectionTrap::MakeFeedback() const
{
    auto* const rep = new Zel2DCustomRep;
    const size_t count = m_points.size();
    const ZelGraphicAttributeSet look = GetLook();
    ZelGraphicAttributeSet loose = look;
    constexpr int refusedType = 2, looseType = 6;
    if (m_isRefused) loose.SetColor(ZelColorGreen);
    loose.SetLineType(m_isRefused ? refusedType : looseType);

    const auto addSide = [&](ZelMathPoint2Df a, ZelMathPoint2Df b, const ZelGraphicAttributeSet& set) {
        if (CutToArea(a, b, *m_viewpoint, GetWindowHeight())) AddLine(*rep, ToOverlay({a, b}), set);
    };
    for (size_t i = 0; i + 1 < count; ++i) {
        ZelMathPoint2Df corner = m_points[i], same = corner;
        if (!CutToArea(corner, same, *m_viewpoint, GetWindowHeight())) continue;
        const ZelMathPoint2Df place = ToOverlay(corner);
        rep->AddGP(new Zel2DMarkerGP(&place.x, 1, DOT), look);
    }
    for (size_t i = 0; i + 2 < count; ++i) addSide(m_points[i], m_points[i + 1], look);
    if (count > 1) addSide(m_points[count - 2], m_points[count - 1], loose);
    if (count > 2) addSide(m_points[count - 1], m_points[0], loose);
    return rep;
}

// The next frame shows the corners where the model has gone.
void ZelVizPolygonalSelectionTrap::ViewpointModifiedCB(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    const ZelGraphicWindow* const window = m_viewer ? m_viewer->GetSupport() : nullptr;
    for (size_t i = 0; window && i < m_points.size(); ++i)
        m_viewpoint->ComputePixelFromModel(m_places[i], m_points[i], window->GetWidth(), window->GetHeight(),
                                           window->GetPixelDensity(), window->GetPixelAspect());
    RefreshSelectionTrap();
}

void ZelVizPolygonalSelectionTrap::ViewpointDestroyCB(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    EraseTrap();
    Reset();
}

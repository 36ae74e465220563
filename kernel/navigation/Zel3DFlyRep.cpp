#include "kernel/navigation/Zel3DFlyRep.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DPolylineGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/vertexbuffers/ZelAllocationMode.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>

using namespace zel;

// A place on the ribbon, with its frame.
struct Zel3DFlyRep::Station {
    ZelMathPointf point;
    ZelMathVectorf forward{0, 0, 1}, up{0, 1, 0}, side{-1, 0, 0};
};

namespace {

void DrawAll(ZelRender& render, const std::vector<ZelPrimitivePtr<>>& primitives)
{
    for (const auto& primitive : primitives) primitive->Draw(render);
}

template<class Primitive> void Add(std::vector<ZelPrimitivePtr<>>& primitives, Primitive* primitive)
{
    primitives.emplace_back(primitive);
}

} // namespace

Zel3DFlyRep::Zel3DFlyRep(ZelVizViewer* viewer)
    : m_view(ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint)),
      m_light(new Zel3DLightSourceRep(ZelDirectionalLight, {}, {}, {0, 1, 0}, 180))
{
    m_textAttributes.SetColor(ZelColorGreen);
    m_textAttributes.SetGeometryKind(ZelKindEdge);
    m_lineAttributes.SetColor(ZelColorForeground);
    m_lineAttributes.SetThickness(2);
    m_lineAttributes.SetGeometryKind(ZelKindEdge);
    m_arrowAttributes.SetGeometryKind(ZelKindSkin);
    m_arrowAttributes.SetTransparentMode(1);
    SetArrowColor(0, 255, 0);
    for (ZelGraphicAttributeSet* set : {&m_textAttributes, &m_lineAttributes, &m_arrowAttributes}) set->SetPickMode(1);
    SetPickMode(1);
    SetBoundingElement(Zel3DBoundingSphere({}, 500, 0));

    m_view->BeginModification();
    m_view->Set({}, {0, 0, 1}, {0, 1, 0});
    m_view->SetAngle(40);
    m_view->EndModification(0);
    m_view->AddRep(m_light);
    m_view->AddRep(this);
    if (!viewer) return;
    if (viewer->GetSupport()) m_view->AddRef(); // the window's
    viewer->AddViewpoint(m_view.Get(), ZelForegroundPlacement);
    m_center = {GetScreen().width / 2, GetScreen().height / 2};
}

Zel3DFlyRep::~Zel3DFlyRep()
{
    m_view->RemoveRep(this);
    m_view->RemoveRep(m_light);
    m_light->Destroy();
    ZelVizViewer* const viewer = m_view->GetVizViewer();
    if (!viewer) return; // it has given the view back
    viewer->RemoveViewpoint(m_view.Get());
    if (viewer->GetSupport()) m_view->Release();
}

void Zel3DFlyRep::ShowOver(const Zel3DViewpoint& viewed) { m_view->SetStretchRectangle(viewed.GetStretchRectangle()); }

void Zel3DFlyRep::SetArrowColor(const int red, const int green, const int blue)
{
    m_arrowAttributes.SetColorRGBA(unsigned(red), unsigned(green), unsigned(blue), 150);
}

void Zel3DFlyRep::DrawShading(ZelRender& render, int)
{
    if (std::exchange(m_modified, false)) Build(render);
    if (render.IsDrawable(m_textAttributes, *this, nullptr)) DrawAll(render, m_text);
    if (render.IsDrawable(m_lineAttributes, *this, nullptr)) {
        DrawAll(render, m_lines);
        DrawAll(render, m_lostInSpace);
    }
    if (render.IsDrawable(m_arrowAttributes, *this, nullptr)) DrawAll(render, m_faces);
}

// --- Places ---

zel::Screen Zel3DFlyRep::GetScreen() const
{
    const ZelVizViewer* const viewer = m_view->GetVizViewer();
    return viewer && viewer->GetSupport() ? viewer->GetSupport()->GetScreen() : zel::Screen{1, 1, 1, 1, {}};
}

// Behind the near plane as it is in this frame: so nothing of the scene lies before the display.
ZelMathPointf Zel3DFlyRep::GetNearPoint(const View3D& view, float x, float y) const
{
    ZelMathPointf nearPoint, farPoint;
    view.ToModel({x, y}, m_view->GetScreen(GetScreen()), nearPoint, farPoint);
    return nearPoint + 1e-6f * (farPoint - nearPoint);
}

// --- The ribbon ---

float Zel3DFlyRep::GetStretch()
{
    if (m_referenceVelocity < 0) m_referenceVelocity = std::max(m_velocity, 0.0f);
    if (!(m_referenceVelocity > float(ZelEpsilon))) return 1;
    return std::clamp(0.40957f * m_velocity / m_referenceVelocity + 0.5904f, 1.0f, 2.0f);
}

std::vector<Zel3DFlyRep::Station> Zel3DFlyRep::MakeSpine(const ZelMathPointf& start, float length) const
{
    // The whole ribbon shows where the flight leads soon, but never bends back onto itself.
    constexpr int segments = 9;
    const auto bend = [](float angle, float most) { return std::clamp(angle, -most / segments, most / segments); };
    const Zel4x4Matrix turn(ZelMathVectorf(0, bend(-32 * m_turnSpeed, 1.4f), 0), ZelMathPointf());
    const Zel4x4Matrix pull(ZelMathVectorf(bend(32 * m_pullSpeed, 1.6f), 0, 0), ZelMathPointf());
    const Zel4x4Matrix bank(ZelMathVectorf(0, 0, bend(12 * m_bankSpeed, 3.2f)), ZelMathPointf());
    const Zel4x4Matrix step = turn * pull * bank;

    std::vector<Station> spine{{start}};
    for (int i = 0; i < segments; ++i) {
        const Station& last = spine.back();
        const ZelMathVectorf forward = step * last.forward;
        spine.push_back({last.point + forward * length, forward, step * last.up, step * last.side});
    }
    return spine;
}

void Zel3DFlyRep::BuildRibbon(const std::vector<Station>& spine, float length)
{
    // The outline from below: forward along the left side, around the arrowhead, and back along the right side.
    const float half = 3 * length, head = 6 * length, thickness = 0.5f * length;
    std::vector<ZelMathPointf> lower, upper;
    const auto add = [&](const Station& at, const ZelMathVectorf& offset) {
        lower.push_back(at.point + offset);
        upper.push_back(at.point + offset + thickness * at.up);
    };
    const Station& tip = spine.back();
    for (const Station& s : spine) add(s, -half * s.side);
    add(tip, -head * tip.side);
    add(tip, head * tip.forward);
    add(tip, head * tip.side);
    for (auto s = spine.rbegin(); s != spine.rend(); ++s) add(*s, half * s->side);

    // Flat quads, counter-clockwise from outside.
    std::vector<ZelMathPointf> vertices;
    std::vector<ZelMathVectorf> normals;
    std::vector<int> triangles;
    const auto addQuad = [&](const ZelMathPointf& a, const ZelMathPointf& b, const ZelMathPointf& c,
                             const ZelMathPointf& d) {
        const int first = int(vertices.size());
        for (const int corner : {0, 1, 2, 0, 2, 3}) triangles.push_back(3 * (first + corner));
        vertices.insert(vertices.end(), {a, b, c, d});
        normals.insert(normals.end(), 4, ZelMathDirectionf((b - a) ^ (c - a)));
    };
    const size_t corners = lower.size(), last = corners - 1, wing = spine.size();
    for (size_t i = 0; i + 1 < wing; ++i) {
        addQuad(upper[last - i], upper[last - i - 1], upper[i + 1], upper[i]);
        addQuad(lower[i], lower[i + 1], lower[last - i - 1], lower[last - i]);
    }
    addQuad(upper[wing + 2], upper[wing + 1], upper[wing], upper[wing]);
    addQuad(lower[wing], lower[wing + 1], lower[wing + 2], lower[wing + 2]);
    for (size_t i = 0; i < corners; ++i) {
        const size_t next = (i + 1) % corners;
        addQuad(lower[next], lower[i], upper[i], upper[next]);
    }
    Add(m_faces, new Zel3DFaceGP(vertices.front().Data(), int(3 * vertices.size()), normals.front().Data(),
                                 int(3 * normals.size()), triangles.data(), int(triangles.size() / 3), nullptr, 0,
                                 nullptr, nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr));

    std::vector<ZelMathPointf> edges;
    for (const size_t i : {size_t(0), wing - 1, wing, wing + 2, wing + 3, last})
        edges.insert(edges.end(), {lower[i], upper[i]});
    Add(m_lines, new Zel3DLineGP(edges.front().Data(), int(edges.size()), 1, 0));
    for (std::vector<ZelMathPointf>* outline : {&lower, &upper}) {
        outline->push_back(outline->front());
        Add(m_lines, new Zel3DPolylineGP(outline->front().Data(), int(outline->size()), 1));
    }
}

void Zel3DFlyRep::Build(ZelRender& render)
{
    m_text.clear();
    m_lines.clear();
    m_faces.clear();
    const auto* const frame = static_cast<Zel3DViewpoint*>(render.Get3DViewpoint());
    if (!frame) return;
    const View3D& view = frame->GetView();
    const float x = m_center.x, y = m_center.y, below = 2 * y - m_view->GetScreen(GetScreen()).corner.y;

    ZelUnicodeString velocity;
    velocity.ConvertNumToString(double(m_velocity), "%.2f");
    Add(m_text, new Zel3DAnnotationTextGP(GetNearPoint(view, x - 20, below - 30), velocity, ZelAnchorBaseLeft, 16, 0));

    const ZelMathPointf start = GetNearPoint(view, x, below - 50);
    const float length = 20 * render.GetMMFromModelRatio(start) / 9;
    BuildRibbon(MakeSpine(start, length * GetStretch()), length);
    for (const float radius : {0.25f, 1.5f}) {
        std::vector<ZelMathPointf> circle;
        for (int i = 0; i <= 32; ++i) {
            const double angle = Zel2PI * i / 32;
            const ZelMathVectorf offset(float(std::cos(angle)), float(std::sin(angle)), 0);
            circle.push_back(GetNearPoint(view, x, y) + radius * length * offset);
        }
        Add(m_lines, new Zel3DPolylineGP(circle.front().Data(), int(circle.size()), 1));
    }
}

// --- Where the scene is ---

void Zel3DFlyRep::UpdateLostInSpaceDirection(Zel3DViewpoint* viewed)
{
    if (!viewed) return;
    const View3D& view = viewed->GetView();
    const ZelMathDirectionf towards(viewed->GetBoundingSphere().center - view.eye);
    const float ahead = towards * view.sight;
    const ZelMathDirectionf aside(towards - ahead * view.sight);
    // The display looks at the window from behind: its x runs to the left.
    const ZelMathDirectionf inWindow(-(aside * view.right), aside * view.up, 0);

    // Straight ahead the mark stands in the middle, from 60 degrees on at the edge of the window.
    const float way = std::min(std::pow(2 * std::max(1 - ahead, 0.0f), 0.25f), 1.0f);
    const zel::Screen window = GetScreen();
    m_view->CreateViewport(window.width, window.height, window.density, window.aspect); // with its planes
    const ZelMathPoint2Df upperLeft = m_view->GetScreen(window).corner;
    const ZelMathPointf corner = GetNearPoint(m_view->GetView(), upperLeft.x + 2, upperLeft.y + 2);
    const float size = std::abs(corner.y) / 10;
    const ZelMathPointf place(way * inWindow.x * std::abs(corner.x), way * inWindow.y * std::abs(corner.y), corner.z);

    m_lostInSpace.clear();
    const ZelMathVectorf across(inWindow.y, -inWindow.x, 0), ahead2D(inWindow),
        around[] = {across, ahead2D, -across, -ahead2D};
    for (int i = 0; i < 3; ++i) {
        const ZelMathVectorf a = size * around[i], b = size * around[i + 1];
        const ZelMathPointf triangle[] = {place + 0.5f * a, place + 0.75f * a + 0.125f * b,
                                          place + 0.75f * a - 0.125f * b};
        Add(m_lostInSpace, new Zel3DLineGP(triangle->Data(), 3, 1, 2));
    }
}

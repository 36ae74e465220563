#include "kernel/viewers/ViewerBackground.h"

#include "kernel/core/ZelColorSpaces.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DQuadStripGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <algorithm>

using namespace zel;

namespace {

struct Color {
    float red, green, blue;
};
struct Row {
    float height; // from the middle, in heights of the window
    Color color;
};

std::vector<Row> GetTwoBands(const Color& c)
{
    const auto mix = [&](float share) { // with white
        const float white = 1 - share;
        return Color{share * c.red + white, share * c.green + white, share * c.blue + white};
    };
    return {{-0.5f, mix(0.4f)}, {-0.17f, mix(0.9f)}, {0.5f, c}};
}

std::vector<Row> GetLightBand(const Color& c)
{
    float hue, saturation, lightness;
    ZelConvertFloatRGBToFloatHSL(c.red, c.green, c.blue, &hue, &saturation, &lightness);
    Color light;
    ZelConvertFloatHSLToFloatRGB(hue, std::max(saturation - 0.1f, 0.0f), std::min(lightness + 0.15f, 1.0f), &light.red,
                                 &light.green, &light.blue);
    return {{-0.5f, c}, {-0.38f, c}, {-0.16f, light}, {0.17f, c}, {0.5f, c}};
}

}

ViewerBackground::ViewerBackground(ZelVizViewer& viewer) : m_viewer(viewer), m_bag(new Zel2DBagRep)
{
    ZelOwned<Zel2DCustomRep> rep(new Zel2DCustomRep);
    m_bag->AddChild(*rep);
    m_rep = rep.release();
}

ViewerBackground::~ViewerBackground() = default;

void ViewerBackground::Show(bool on)
{
    if (on == IsShown()) return;
    m_layer = nullptr;
    m_resized = 0;
    if (!on) return;

    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(), 1));
    viewpoint->SetZoomType(ZelZoomHalfSides); // so that it fills pictures of any size
    viewpoint->SetPriority(ZelVPBottom);
    viewpoint->AddRep(m_bag.get());
    m_layer = std::make_unique<ViewerLayer<Zel2DViewpoint>>(m_viewer, viewpoint, ZelBackgroundPlacement);
    if (ZelGraphicWindow* window = m_viewer.GetSupport())
        m_resized = ZelSubscribe(
            &m_viewer, window, ZelGraphicWindow::GRAPHICWINDOW_RESIZE(),
            [this](const char*, void*, ZelNotification*, void*, ZelCallback) { Update(); }, nullptr);
    Update();
}

void ViewerBackground::Update()
{
    int look = 0;
    if (std::max(m_viewer.GetDialogLook(&look), look) <= 1) return;
    if (ZelGraphicPrimitive* before = m_rep->GetGPSize() ? m_rep->GetGP(0) : nullptr) {
        m_rep->RemoveGP(before);
        ZelGraphicPrimitive::Destroy(before);
    }
    const ZelGraphicWindow* window = m_viewer.GetSupport();
    if (!window || !window->IsEnvironmentActivated("DefaultBackground")) return;

    const zel::Screen screen = window->GetScreen();
    const float x = screen.width / 2, y = screen.height / 2;
    if (m_layer) (*m_layer)->ReframeOn(-x, x, -y, y, screen.width, screen.height, screen.density, screen.aspect);

    Color color;
    window->GetBackgroundColor(&color.red, &color.green, &color.blue);
    std::vector<float> points, colors;
    for (const Row& row : m_style == LightBand ? GetLightBand(color) : GetTwoBands(color))
        for (const float side : {-0.75f, 0.75f}) {
            points.insert(points.end(), {side * screen.width, row.height * screen.height});
            colors.insert(colors.end(), {row.color.red, row.color.green, row.color.blue});
        }
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(1);
    attributes.SetPickMode(1);
    attributes.SetGeometryKind(ZelKindVolume);
    ZelPrimitivePtr<> bands(new Zel2DQuadStripGP(points.data(), int(points.size() / 2), colors.data()));
    m_rep->AddGP(bands.get(), attributes);
    bands.release();
    m_viewer.Draw();
}

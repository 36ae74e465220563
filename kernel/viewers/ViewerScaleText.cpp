#include "kernel/viewers/ViewerScaleText.h"

#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <utility>

using namespace zel;

ViewerScaleText::ViewerScaleText(ZelVizViewer& viewer)
    : m_viewer(viewer), m_layer(viewer, ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint), ZelForegroundPlacement)
{
    const auto update = [this](const char*, void*, ZelNotification*, void*, ZelCallback) { Update(); };
    m_moved = ZelSubscribe(&viewer, viewer.GetMain3DViewpoint(), ZelViewpoint::VIEWPOINT_MODIFIED(), update, nullptr);
    if (ZelGraphicWindow* window = viewer.GetSupport())
        m_resized = ZelSubscribe(&viewer, window, ZelGraphicWindow::GRAPHICWINDOW_RESIZE(), update, nullptr);
    Update();
}

ViewerScaleText::~ViewerScaleText() { RemoveText(); }

void ViewerScaleText::RemoveText()
{
    if (!m_text) return;
    m_layer->RemoveRep(m_text);
    std::exchange(m_text, nullptr)->Destroy();
}

void ViewerScaleText::Update()
{
    RemoveText();
    Zel3DViewpoint& main = *m_viewer.GetMain3DViewpoint();
    const ZelGraphicWindow* window = m_viewer.GetSupport();
    if (main.IsPerspective() || !window) return;

    const zel::Screen screen = window->GetScreen();
    const zel::Screen::Rectangle& own = main.GetStretchRectangle();
    const float millimetre = std::abs(main.GetFocus()) * // of the screen, in the model
                             main.GetScaleFactor(screen.width, screen.height, screen.density, screen.aspect) *
                             screen.density;
    if (!(millimetre > 0)) return;

    ZelUnicodeString text;
    text.BuildFromNum(1 / double(millimetre), "%.3g");
    const float origin[] = {0, 0};
    m_text = new Zel2DAnnotationTextRep(origin, text, ZelAnchorBottomRight, 0, 0, nullptr, nullptr);
    m_layer->AddRep(m_text);

    // The view slides so that the text stands at its pixel.
    const float x = own.IsSet() ? 65 + screen.width - float(own.x + own.width) : 65;
    const float y = own.IsSet() ? 20 + float(own.y) : 20;
    ZelMathPoint2Df place;
    m_layer->SetOrigin({});
    m_layer->ComputeModelFromPixel(x, y, place.x, place.y, screen.width, screen.height, screen.density, screen.aspect);
    m_layer->SetOrigin(place);
}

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
    const float millimetre = std::abs(main.GetFocus()) * // of the screen, in the model
                             main.GetScaleFactor(screen.width, screen.height, screen.density, screen.aspect) *
                             screen.density;
    if (!(millimetre > 0)) return;

    ZelUnicodeString text;
    text.BuildFromNum(1 / double(millimetre), "%.3g");
    const float origin[] = {0, 0};
    m_text = new Zel2DAnnotationTextRep(origin, text, ZelAnchorBottomRight, 0, 0, nullptr, nullptr);
    m_layer->AddRep(m_text);

    // In the lower right corner of the view, also in prints of another shape.
    m_layer->SetStretchRectangle(main.GetStretchRectangle());
    m_layer->SetAnchor(Zel2DViewpoint::Anchor(Zel2DViewpoint::Right + Zel2DViewpoint::Bottom));
    m_layer->SetOrigin({65 / screen.density * screen.aspect, -20 / screen.density});
}

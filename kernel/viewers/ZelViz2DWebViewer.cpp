#include "kernel/viewers/ZelViz2DWebViewer.h"

#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/ZelViewpointIndicator.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

ZelViz2DWebViewer::ZelViz2DWebViewer(const ZelString& name, const int width, const int height,
                                     const unsigned long style)
    : ZelViz2DViewer(name, width, height, style)
{
    SetLocalTransformation(1);
}

void ZelViz2DWebViewer::InterpretKeybdEvent(const char* event, void* data, ZelNotification* key, void* clientData,
                                            ZelCallback id)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    ZelViz2DViewer::InterpretKeybdEvent(event, data, key, clientData, id);
    SendNotification(GetFather(), key);
}

void ZelViz2DWebViewer::SetMainViewpoint(ZelViewpoint* viewpoint)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this); // and the viewpoint, whatever callbacks end
    const auto viewpointAlive = ZelRef<ZelViewpoint>::Share(viewpoint);
    if (viewpoint && viewpoint != GetMainViewpoint()) m_manipulation.Stop(); // it was chosen for the one before
    ZelViz2DViewer::SetMainViewpoint(viewpoint);
}

void ZelViz2DWebViewer::SetViewpointManipulation(const ViewpointManipulationType type)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    m_manipulation.Stop();
    ZelViewpoint* const main = GetMainViewpoint();
    if (type < Pan || type > ZoomIntoArea || !main->IsAKindOf(Zel2DViewpoint::MetaObject())) return;
    using Editor = Zel2DViewpointEditor;
    constexpr Editor::Mode modes[] = {Editor::Everything, Editor::Pan, Editor::Zoom, Editor::Rectangle};
    ZelViewpointIndicator* const indicator =
        m_manipulation.Start(new Editor("ViewpointAction", static_cast<Zel2DViewpoint&>(*main), modes[type]));
    AddAnalyseNotificationCB(indicator, ZelManipulator::GetZelEndManipulate(),
                             static_cast<void (ZelViz2DWebViewer::*)(ZelCommand*, ZelNotification*, void*)>(
                                 &ZelViz2DWebViewer::EndManipulate));
}

ZelIndicator* ZelViz2DWebViewer::SetIndicator(ZelIndicator* indicator, const ZelViewerPlacement placement)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (placement == ZelForegroundPlacement) m_manipulation.Stop();
    return ZelViz2DViewer::SetIndicator(indicator, placement);
}

void ZelViz2DWebViewer::UnreferenceManipulator(ZelManipulator* manipulator)
{
    m_manipulation.Forget(manipulator);
    ZelViz2DViewer::UnreferenceManipulator(manipulator);
}

void ZelViz2DWebViewer::EndManipulate(ZelCommand*, ZelNotification*, void*)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    SetViewpointManipulation(NoManipulation);
    Dispatch(NAVIGATION_VIEWPOINT_ACTION_ENDED());
}

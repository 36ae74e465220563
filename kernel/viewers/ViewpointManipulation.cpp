#include "kernel/viewers/ViewpointManipulation.h"

#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "kernel/navigation/ZelViewpointIndicator.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <utility>

using namespace zel;

ZelViewpointIndicator* ViewpointManipulation::Start(ZelViewpointEditor* editor)
{
    Stop();
    m_editor = editor;
    m_editor->SetVizViewer(&m_viewer);
    m_indicator = new ZelViewpointIndicator(&m_viewer, "ViewpointIndicator", *editor->GetViewpoint(), *editor);
    m_before = m_viewer.ZelVizViewer::SetIndicator(m_indicator, ZelForegroundPlacement);
    m_viewer.GetMouseDevice()->LookAgain(); // users may press without another motion
    return m_indicator;
}

void ViewpointManipulation::Stop()
{
    while (m_indicator) { // who hears that its drag ends may start the next motion, which isn't wanted either
        ZelViewpointIndicator* const indicator = std::exchange(m_indicator, nullptr);
        ZelViewpointEditor* const editor = std::exchange(m_editor, nullptr);
        m_viewer.ZelVizViewer::SetIndicator(std::exchange(m_before, nullptr), ZelForegroundPlacement);
        indicator->Destroy();                   // ends a drag
        m_viewer.SetStatusBarTemporaryText({}); // which told what the next drag does
        editor->SetVizViewer(nullptr);          // it may live on for a while
        ZelCommandDeletion(editor);
    }
}

void ViewpointManipulation::Forget(const ZelManipulator* manipulator)
{
    if (m_before == manipulator) m_before = nullptr;
}

#pragma once

#include "kernel/navigation/IndicationRectangle.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel2DViewpoint;
class ZelGraphicWindow;

// Moves the view of a drawing. In its usual mode a drag pans, one with a second button zooms, one with Shift marks a
// part to fill the window with, and a click brings a point to the middle.
class Zel2DViewpointEditor : public ZelViewpointEditor {
    ZEL_CLASS(Zel2DViewpointEditor, ZelViewpointEditor)
    enum Mode : int { Everything = 0, Zoom = 1, Rectangle = 2, Pan = 3 }; // the others: every drag does that
    Zel2DViewpointEditor(const ZelString& name, Zel2DViewpoint& viewpoint, const Mode mode);
    ~Zel2DViewpointEditor() override;

    void Activate(ZelNotification* event) override; // goes back to the mode that it was made with
    void EndActivate(ZelNotification*) override {}
    void SetMode(const Mode mode);

    // Shifts the picture by pixels, right and down. 100 of the third halve the zoom.
    void Jump(const ZelMathVectorf& motion);
    void SpaceMove(const ZelMathVectorf& motion); // one step of a 3D mouse; a null one ends the motion

    virtual void MouseTranslate(ZelMouseEvent& event);
    virtual void DriveZoom(ZelMouseEvent& event);
    virtual void Center(ZelMouseEvent& event);
    virtual void StartViewpointDefinition(ZelMouseEvent& event);
    virtual void DriveViewpointDefinition(ZelMouseEvent& event);
    virtual void StopViewpointDefinition(ZelMouseEvent& event);
    void DrawIndicationRectangle(); // of that part, from where the drag has begun to the pointer
    void UndrawIndicationRectangle() { m_rectangle.Hide(); }

    void HandleKeyboardEvent(const ZelNotification* key, ZelVizViewer* viewer) override; // with Control
    virtual void KeyboardTranslate(ZelKeyboardEvent& key);
    virtual void KeyZoom(ZelKeyboardEvent& key);

protected:
    void Start(ZelMouseEvent& event) override;
    void Stop(ZelMouseEvent& event) override;

    Zel2DViewpoint* const _viewpoint2D; // the base's viewpoint

private:
    void ZoomAboutPointer(float down); // pixels, as in a drag
    const ZelGraphicWindow* GetWindow() const;
    ZelMathPoint2Df GetModelPoint(const ZelMathPoint2Df& pixel) const;

    const Mode _mode;
    zel::IndicationRectangle m_rectangle;
    bool m_spaceMoving = false;
};

// Clicks beside the drawing change nothing.
class Zel2DPickViewpointEditor : public Zel2DViewpointEditor {
public:
    using Zel2DViewpointEditor::Zel2DViewpointEditor;
    void Center(ZelMouseEvent& event) override;
};

#pragma once

#include "kernel/interaction/ZelIndicator.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <memory>

class ZelDeviceEvent;

// Also makes a move of the drawing out of a drag: each ZelManipulate carries a ZelTransformationIndicate with what it
// adds. At the press it has the place of the pointer, after the drag still the last move.
class Zel2DIndicator : public ZelIndicator {
    ZEL_CLASS(Zel2DIndicator, ZelIndicator)
    enum IndicationStyle : int { NoIndication = 0, Translation = 1, ScalingAlongAxis = 2, RotationWithScaling = 3 };
    Zel2DIndicator(ZelCommand* father, const ZelString& name, Zel2DViewpoint& viewpoint,
                   const IndicationStyle style = Translation, const IndicationStyle shiftStyle = Translation);

    Zel2DViewpoint* Get2DViewpoint() const { return static_cast<Zel2DViewpoint*>(GetViewpoint()); }
    virtual ZelMathTransformation2D GetIndication() const { return m_indication; } // place of the press and all steps
    virtual void SetIndication(const ZelMathTransformation2D& indication) { m_indication = indication; }
    ZelMathPoint2D GetIntersection(ZelDeviceEvent* event) const; // the place in the drawing; the origin before a drag

    int BeginManipulate(ZelNotification* event, ZelManipulator*) override;
    int Manipulate(ZelNotification* event, ZelManipulator*) override;
    int MouseManipulate(ZelDeviceEvent* event, IndicationStyle style); // one step of a drag; 0: there is none

private:
    struct Step {
        ZelMathTransformation2D total, added;
    };
    IndicationStyle ChooseStyle(const ZelDeviceEvent& event) const;
    bool Advance(ZelDeviceEvent& event, IndicationStyle style);
    bool ComputeStep(const ZelMathVector2D& move, IndicationStyle style, Step& step) const;

    const IndicationStyle m_style, m_shiftStyle; // the second while Shift is held
    ZelTransformationIndicate* const m_step;     // the base's event
    std::shared_ptr<ZelVizViewer*> m_dragViewer; // null inside once it has ended
    ZelMathPoint2D m_startPoint;
    ZelMathTransformation2D m_indication;
};

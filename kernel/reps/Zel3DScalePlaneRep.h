#pragma once

#include "kernel/reps/Zel3DBagRep.h"

class Zel3DCustomRep;
class ZelVizViewer;

// A ruler in two directions that always faces the eye: lines with numbers, in perspective over a translucent rectangle.
// It stands where the picture shows the model at the given scale. Picking never hits it.
class Zel3DScalePlaneRep : public Zel3DBagRep {
    ZEL_CLASS(Zel3DScalePlaneRep, Zel3DBagRep)
    // Values that aren't above 0 become 1, 200, 100, 10 and 10. Steps that would give thousands of lines grow.
    Zel3DScalePlaneRep(const float scale, const float width, const float height, const float widthStep,
                       const float heightStep);
    float GetInverseScale() const { return m_inverseScale; }
    float GetWidth() const { return m_width; }
    float GetHeight() const { return m_height; }
    float GetWidthStep() const { return m_widthStep; }
    float GetHeightStep() const { return m_heightStep; }

    void DrawShading(ZelRender& render, int inside) override;
    // Sets the focus of the viewer's main viewpoint, a parallel one, so that its picture has the scale; the target
    // stays. It sends no event; the caller redraws. Perspective returns to a longer focus before.
    void ComputeScaleInCylindric(ZelVizViewer* viewer);

private:
    float m_inverseScale, m_width, m_height, m_widthStep, m_heightStep;
    Zel3DCustomRep *m_face, *m_grid; // children
};

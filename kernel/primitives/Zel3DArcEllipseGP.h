#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector.h"

#include <vector>

// An arc of an ellipse in a plane of the model. It keeps the exact curve and makes as many points as the accuracy
// settings ask for whenever it is drawn. At first they allow errors of 0.2 units, as is right for millimetres: a circle
// of radius 1 has 6 corners, one of 0.03 isn't drawn. Scenes in other units want ZelSet3DAccuracyMode(0). Angles are in
// radians, from the first axis towards normal x first axis; both are used as they are given.
class Zel3DArcEllipseGP : public ZelDynamicGP {
    ZEL_CLASS(Zel3DArcEllipseGP, ZelDynamicGP)
    Zel3DArcEllipseGP();
    // constantSampling: 400 segments a turn, whatever the settings.
    Zel3DArcEllipseGP(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                      const float secondRadius, const ZelMathVectorf& firstAxis, const float start, const float end,
                      const int constantSampling);
    void Modify(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                const float secondRadius, const ZelMathVectorf& firstAxis, const float start, const float end,
                const int constantSampling);
    void Modify(const ZelMathPointf& center, const float firstRadius, const float secondRadius, const float start,
                const float end);
    void Modify(const ZelMathPointf& center, const ZelMathVectorf& normal, const ZelMathVectorf& firstAxis);
    virtual void FixArcGP(int on) { m_isFixed = on & 1; } // radii in millimetres on screen
    bool IsFixed() const { return m_isFixed; }

    double GetStartAngle() const { return m_start; } // from 0 on
    double GetEndAngle() const { return m_end; }     // never less than the start
    ZelMathPointf GetPoint(double angle) const;      // in the model, also beyond the arc
    const ZelMathPointf& GetCenter() const { return m_center; }
    float GetReach() const;                // from the centre; larger than the radii when the axes are longer than 1
    Zel3DBoundingSphere GetSphere() const; // around the arc alone, not around the whole turn
    float GetLargerRadius() const { return float(m_firstRadius > m_secondRadius ? m_firstRadius : m_secondRadius); }

    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

protected:
    void StreamRecord(ZelStreamer& streamer, int tag); // 0: no tag

private:
    void NormalizeAngles();
    int CountPoints(ZelRender& render) const;
    // Valid until the thread makes the points of another arc.
    const std::vector<ZelMathPointf>& ComputePoints(ZelRender& render) const;

    double m_firstRadius = 0, m_secondRadius = 0;
    double m_start = 0, m_end;
    ZelMathPointf m_center;
    ZelMathVectorf m_firstAxis{1, 0, 0}, m_normal{1, 0, 0};
    int m_constantSampling = 0;
    bool m_isFixed = false;
};

class Zel3DArcCircleGP : public Zel3DArcEllipseGP {
    ZEL_CLASS(Zel3DArcCircleGP, Zel3DArcEllipseGP)
    Zel3DArcCircleGP() = default;
    Zel3DArcCircleGP(const ZelMathPointf& center, const ZelMathVectorf& normal, const float radius,
                     const ZelMathVectorf& firstAxis, const float start, const float end, const int constantSampling)
        : Zel3DArcEllipseGP(center, normal, radius, radius, firstAxis, start, end, constantSampling)
    {
    }
    void Stream(ZelStreamer& streamer, int tag) override;
};

#pragma once

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <vector>

// An arc of an ellipse in a drawing, as a line or filled up to its chord. It keeps the exact curve and makes as many
// points as the accuracy settings ask for whenever it is drawn, however far the view has zoomed in. At first they allow
// errors of 0.02 units, as is right for millimetres: a circle of radius 1 has 17 corners, one of 0.001 isn't drawn.
// Drawings in other units want ZelSet2DAccuracyMode(0), or fixedTessellation. Angles are in radians.
class Zel2DArcEllipseGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DArcEllipseGP, ZelDynamicGP)
    Zel2DArcEllipseGP() = default;
    // fixedTessellation: 400 segments a turn, whatever the settings.
    Zel2DArcEllipseGP(const ZelMathPoint2D& centre, const double radius1, const double radius2, const double start,
                      const double end, const double rotation, const int fill, const int fixedTessellation);
    Zel2DArcEllipseGP(const ZelMathPoint2Df& centre, const double radius1, const double radius2, const double start,
                      const double end, const double rotation, const int fill, const int fixedTessellation);
    void Modify(const float* centre, const float radius1, const float radius2);

    // x and y each, for lengths of this scale. Valid until the thread makes the points of another arc.
    const std::vector<float>& ComputeGeometry(float toleranceScale) const;
    Zel2DBoundingBox GetBox() const;                       // of the arc alone, not of the whole turn
    bool FillsWithTurn(const Zel2DBoundingBox& box) const; // so former versions made the bounds of arcs
    void GetTangents(float* xy) const;                     // unit vectors at the start and at the end
    bool IsFilled() const { return m_fill != 0; }
    double GetStartAngle() const { return m_start; }
    double GetEndAngle() const { return m_end; } // the start or up to one turn behind it

    void Draw(ZelRender& render) override;
    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

protected:
    void StreamCurve(ZelStreamer& streamer, bool circle);
    void UnStreamCurve(ZelStreamer& streamer, bool circle);

private:
    void NormalizeAngles();
    int CountPoints(float toleranceScale) const;

    ZelMathPoint2D m_centre;
    double m_radius1 = 0, m_radius2 = 0;
    double m_start = 0, m_end = 0, m_rotation = 0;
    double m_cosStart = 0, m_sinStart = 0; // kept as streams have them
    int m_fill = 0;
    int m_fixedTessellation = 0;
};

class Zel2DArcCircleGP : public Zel2DArcEllipseGP {
    ZEL_CLASS(Zel2DArcCircleGP, Zel2DArcEllipseGP)
    Zel2DArcCircleGP() = default;
    template<class Point> Zel2DArcCircleGP(const Point& centre, const double radius, const double start,
                                           const double end, const int fill, const int fixedTessellation)
        : Zel2DArcEllipseGP(centre, radius, radius, start, end, 0, fill, fixedTessellation)
    {
    }
    void Modify(const float* centre, const float radius) { Zel2DArcEllipseGP::Modify(centre, radius, radius); }

    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
};

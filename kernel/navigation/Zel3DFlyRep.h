#pragma once

#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <vector>

class Zel3DViewpoint;
class ZelVizViewer;
namespace zel {
struct Screen;
struct View3D;
}

// The head-up display of a flight, over the window of a viewer: the velocity, a ribbon with an arrowhead that bends as
// the flight turns and grows with its velocity, and two circles around the middle. It stands in a view of its own,
// which picks don't see.
//
// The flight gives it all values, then SetModified(1): the next frame shows them.
class Zel3DFlyRep : public Zel3DRep {
    ZEL_CLASS(Zel3DFlyRep, Zel3DRep)
    explicit Zel3DFlyRep(ZelVizViewer* viewer);
    ~Zel3DFlyRep() override;

    void ShowOver(const Zel3DViewpoint& viewed);                       // in its part of the window
    void SetCenter(const ZelMathPoint2Df& pixel) { m_center = pixel; } // that the view turns about
    void SetVelocity(float velocity) { m_velocity = velocity; }
    void SetTurnSpeed(float rate) { m_turnSpeed = rate; } // the rates of a ZelFlyGlider
    void SetPullSpeed(float rate) { m_pullSpeed = rate; }
    void SetBankSpeed(float rate) { m_bankSpeed = rate; }
    void SetModified(int modified) { m_modified = modified == 1; }
    void SetArrowColor(const int red, const int green, const int blue);
    // From now on a mark shows on which side the scene of that viewpoint lies.
    void UpdateLostInSpaceDirection(Zel3DViewpoint* viewed);
    void DestroyLostInSpaceGP() { m_lostInSpace.clear(); } // that mark goes

    void DrawShading(ZelRender& render, int inside) override;

private:
    using Primitives = std::vector<ZelPrimitivePtr<>>;
    struct Station;

    void Build(ZelRender& render);
    std::vector<Station> MakeSpine(const ZelMathPointf& start, float length) const;
    void BuildRibbon(const std::vector<Station>& spine, float length);
    zel::Screen GetScreen() const;
    ZelMathPointf GetNearPoint(const zel::View3D& view, float x, float y) const;
    float GetStretch(); // of the ribbon, against the velocity at the first build

    ZelRef<Zel3DViewpoint> m_view;
    Zel3DLightSourceRep* m_light;
    ZelGraphicAttributeSet m_textAttributes, m_lineAttributes, m_arrowAttributes;
    Primitives m_text, m_lines, m_faces, m_lostInSpace;
    ZelMathPoint2Df m_center;
    float m_velocity = 0, m_turnSpeed = 0, m_pullSpeed = 0, m_bankSpeed = 0;
    float m_referenceVelocity = -1; // before the first build
    bool m_modified = false;
};

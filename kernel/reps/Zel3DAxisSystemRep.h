#pragma once

#include "kernel/reps/RepBeforeFrame.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "platform/mathematics/ZelMathVector.h"

#include <atomic>

// Symbols of constant size on the screen for a plane, or for a whole axis system: its origin, axes and planes. They
// follow the user's length of axis systems.
class Zel3DAxisSystemRep : public Zel3DCustomRep, zel::RepBeforeFrame {
    ZEL_CLASS(Zel3DAxisSystemRep, Zel3DCustomRep)
    Zel3DAxisSystemRep();
    Zel3DAxisSystemRep(const ZelMathPointf& point, const ZelMathDirectionf& u, const ZelMathDirectionf& v); // a plane
    Zel3DAxisSystemRep(const ZelMathPointf& origin, const ZelMathDirectionf& x, const ZelMathDirectionf& y,
                       const ZelMathDirectionf& z);
    ~Zel3DAxisSystemRep() override;

    // Null in the other form.
    ZelGraphicPrimitive* GetPlane() const { return m_form == Plane ? GetGP(0) : nullptr; }
    ZelGraphicPrimitive* GetOrigin() const { return GetPart(0); }
    ZelGraphicPrimitive* GetXAxis() const { return GetPart(1); }
    ZelGraphicPrimitive* GetYAxis() const { return GetPart(2); }
    ZelGraphicPrimitive* GetZAxis() const { return GetPart(3); }
    ZelGraphicPrimitive* GetXYPlane() const { return GetPart(4); }
    ZelGraphicPrimitive* GetYZPlane() const { return GetPart(5); }
    ZelGraphicPrimitive* GetXZPlane() const { return GetPart(6); }

    // For symbols that were added one by one: which form they are, and the length that they have.
    void FindForm(int length);
    int GetLength() const { return m_length; }

    void DrawShading(ZelRender& render, int inside) override;

private:
    ZelGraphicPrimitive* GetPart(int index) const { return m_form == AxisSystem ? GetGP(index) : nullptr; }
    void UpdateBeforeFrame() override; // the setting may have changed

    enum { Empty, Plane, AxisSystem } m_form = Empty;
    std::atomic<int> m_length; // the setting that the symbols were sized with
};

#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/vertexbuffers/PlaneSymbol.h"

// Marks a plane by a symbol of constant size on screen. Its class stands beside those of the other primitives.
class Zel3DFixedPlanGP : public ZelDynamicGP {
    ZEL_CLASS(Zel3DFixedPlanGP, ZelBaseUnknown)
    Zel3DFixedPlanGP() = default;
    // The sides of the symbol follow two directions in the plane.
    Zel3DFixedPlanGP(const ZelMathPointf& origin, const ZelMathDirectionf& u, const ZelMathDirectionf& v, float size);

    void Get(ZelMathPointf& origin, ZelMathDirectionf& firstDiagonal, ZelMathDirectionf& secondDiagonal) const;
    void SetSize(float size) { m_symbol.size = size; }
    void SetMode(int mode) { m_symbol.mode = mode; } // PlaneSymbol::Mode

    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override { m_symbol.Draw(render); }
    int DetailCulling(ZelRender* render) override;
    ZelVizPrimitive* GetVizPrimitive(int& allocated) override;       // a new one
    void SetVizPrimitive(ZelVizPrimitive* plane, int keep) override; // copies its symbol; 0: destroys it

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    zel::PlaneSymbol m_symbol;
};

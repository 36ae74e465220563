#pragma once

#include "kernel/vertexbuffers/PlaneSymbol.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"

// A plane symbol among compact primitives.
class ZelViz3DFixedPlan : public ZelVizDynamicPrimitive {
public:
    ZelViz3DFixedPlan() = default;
    explicit ZelViz3DFixedPlan(const zel::PlaneSymbol& symbol) : m_symbol(symbol) {}
    ZelViz3DFixedPlan(const ZelMathPointf& origin, const ZelMathDirectionf& firstDiagonal,
                      const ZelMathDirectionf& secondDiagonal, float size, int mode)
        : m_symbol{mode, origin, firstDiagonal, secondDiagonal, size}
    {
    }
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DFixedPlan(m_symbol); }
    const zel::PlaneSymbol& Get() const { return m_symbol; }

    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override { m_symbol.Draw(render); }
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override { m_symbol.UnStream(streamer, true); }

private:
    zel::PlaneSymbol m_symbol;
};

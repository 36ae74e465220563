#pragma once

#include "kernel/vertexbuffers/ZelPlaneSymbol.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"

// A plane symbol among compact primitives.
class ZelViz3DFixedPlan : public ZelVizDynamicPrimitive {
public:
    ZelViz3DFixedPlan() = default;
    explicit ZelViz3DFixedPlan(const ZelPlaneSymbol& symbol) : m_symbol(symbol) {}
    ZelViz3DFixedPlan(const ZelMathPointf& origin, const ZelMathDirectionf& firstDiagonal,
                      const ZelMathDirectionf& secondDiagonal, float size, int mode)
        : m_symbol{mode, origin, firstDiagonal, secondDiagonal, size}
    {
    }
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DFixedPlan(m_symbol); }
    const ZelPlaneSymbol& Get() const { return m_symbol; }

    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override { m_symbol.Draw(render); }
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override { m_symbol.UnStream(streamer, true); }

private:
    ZelPlaneSymbol m_symbol;
};

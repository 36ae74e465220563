#pragma once

#include "kernel/reps/ZelVizVertexBufferRep.h"

class Zel3DGeomRep;
class ZelGraphicPrimitive;

// A light stand-in for a tessellated rep in its stripped form: the same geometry over the same vertex buffer, without
// the graphic primitives.
class ZelVizSurfacicRepProxy : public ZelVizVertexBufferRep {
    ZEL_CLASS(ZelVizSurfacicRepProxy, ZelVizVertexBufferRep)
    ZelVizSurfacicRepProxy() = default;
    ~ZelVizSurfacicRepProxy() override;

    // Once. Without copies it draws what the source's primitives keep, and holds these.
    void BuildFrom(Zel3DGeomRep* source, int copies);

private:
    class Builder;
    std::vector<ZelVizPrimitive*> m_made; // for this proxy alone, in sets that own nothing
    std::vector<ZelRef<ZelGraphicPrimitive>> m_held;
};

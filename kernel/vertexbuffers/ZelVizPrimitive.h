#pragma once

#include "kernel/core/ZelVizAllocator.h"
#include "kernel/core/ZelVizMetaClass.h"
#include "kernel/vertexbuffers/IndexList.h"

class Zel3DViewpoint;
class Zel3DViewport;
class ZelRender;
class ZelStreamer;
class ZelUVGeometry;
class ZelViewpoint;
class ZelViewport;

// A compact primitive: topology over a vertex buffer. One owner holds it and ends it with Destroy.
class ZelVizPrimitive {
    ZEL_VIZ_PROTOCOL(ZelVizPrimitive, ZelVizMetaPrimitive)
    ZEL_VIZ_POOL_STORAGE
    ZelVizPrimitive() = default;
    ZelVizPrimitive(const ZelVizPrimitive&) {}
    ZelVizPrimitive& operator=(const ZelVizPrimitive&) = delete;
    virtual ~ZelVizPrimitive() = default;
    void Destroy();                                 // frames that may draw it keep it until they have ended
    static void Destroy(ZelVizPrimitive* primitive) // null: nothing
    {
        if (primitive) primitive->Destroy();
    }

    virtual ZelVizPrimitive* Duplicate() = 0;
    virtual void Draw(ZelRender& render) = 0;
    virtual void Draw(ZelRender& render, Zel3DViewpoint*, Zel3DViewport*) { Draw(render); }
    virtual int DetailCulling(ZelRender*) { return 1; } // 0: nothing of it lies in the render's box
    virtual void Stream(ZelStreamer&, int /*tag*/) {}
    virtual void UnStream(ZelStreamer&) {}
    virtual void Empty() {}
    virtual void ResetDLs() {}
    virtual void SetAllocMode(unsigned int) {}
    virtual unsigned int GetAllocMode() { return 1; }
    virtual unsigned int GetId() { return 0; }
    virtual ZelUVGeometry* GetGeometry() { return nullptr; }

    // The width that a reader gives to indices, by the streamer's vertex count.
    static unsigned int ComputePackedUnStreamIndexType(ZelStreamer& streamer);
    static unsigned int ComputeUnStreamIndexType(ZelStreamer& streamer);

protected:
    // Indices are in the stream as vertex numbers; each is multiplied by the stride.
    static void ReadIndices(ZelStreamer& streamer, void* indices, int count, unsigned int width, int stride);
};

// A viz primitive that depends on the view, drawn as ZelDynamicGP is.
class ZelVizDynamicPrimitive : public ZelVizPrimitive {
public:
    using ZelVizPrimitive::Draw;
    void Draw(ZelRender& render) override;
    virtual void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) = 0;
};

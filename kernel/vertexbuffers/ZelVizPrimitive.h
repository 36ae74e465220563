#pragma once

#include "kernel/core/ZelVizAllocator.h"
#include "kernel/core/ZelVizMetaClass.h"

class Zel3DViewpoint;
class Zel3DViewport;
class ZelRender;
class ZelStreamer;
class ZelUVGeometry;
class ZelViewpoint;
class ZelViewport;

// Width of stored indices. They are float offsets, vertex number x 3, or vertex numbers in the packed form.
enum ZelIndexWidth : unsigned int { ZelByteIndices = 0, ZelShortIndices = 1, ZelIntIndices = 2 };
constexpr unsigned int ZelIndexSize(unsigned int width) { return 1u << width; }
constexpr unsigned int ZelIndexWidthFor(unsigned int largest)
{
    return largest < 256 ? ZelByteIndices : largest < 65536 ? ZelShortIndices : ZelIntIndices;
}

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
};

// A viz primitive that depends on the view, drawn as ZelDynamicGP is.
class ZelVizDynamicPrimitive : public ZelVizPrimitive {
public:
    using ZelVizPrimitive::Draw;
    void Draw(ZelRender& render) override;
    virtual void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) = 0;
};

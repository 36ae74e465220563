#pragma once

#include "kernel/core/ZelVizMetaClass.h"
#include "platform/framework/ZelBaseUnknown.h"

class ZelMappingOperator;
class ZelRender;
class ZelStreamer;
class ZelViewpoint;
class ZelViewport;
class ZelVizPrimitive;

// What reps hold and renders draw: faces, edges, lines, markers, texts. Shared by reference count; ends with the last
// Release or with Destroy, and then waits for the frames that may still draw it.
class ZelGraphicPrimitive : public ZelBaseUnknown {
    ZEL_CLASS(ZelGraphicPrimitive, ZelBaseUnknown)
    ZEL_VIZ_PROTOCOL(ZelGraphicPrimitive, ZelVizMetaPrimitive)
    using ZelBaseUnknown::IsAKindOf;
    ZelGraphicPrimitive() = default;
    ZelGraphicPrimitive(const ZelGraphicPrimitive&) = delete;
    ZelGraphicPrimitive& operator=(const ZelGraphicPrimitive&) = delete;
    ~ZelGraphicPrimitive() override;

    uint32_t Release() override;
    static void Destroy(ZelGraphicPrimitive* primitive); // whatever its count

    virtual void Draw(ZelRender& render) = 0;           // hands itself to the render's operation for its class
    virtual int DetailCulling(ZelRender*) { return 1; } // 0: nothing of it lies in the render's box
    virtual void ComputeTextureCoordinates(const ZelMappingOperator&) {}
    virtual void Empty() {} // frees its geometry
    virtual void ResetDLs() {}
    virtual ZelVizPrimitive* GetVizPrimitive(int& /*allocated*/) { return nullptr; }
    virtual void SetVizPrimitive(ZelVizPrimitive*, int /*copy*/) {}

    // A record starts with the tag when asked. The reader has taken the tag and made the primitive of its class.
    virtual void Stream(ZelStreamer& streamer, int tag);
    virtual void UnStream(ZelStreamer& streamer);
    static void Skip(ZelStreamer& streamer);

    // Bytes that applications attach, up to 65534. The unknown decoration says only that there was one.
    void SetDecoration(const char* bytes, int length);      // files lose a single byte, and all of geometric texts
    HRESULT GetDecoration(char*& bytes, int& length) const; // a copy for operator delete; E_FAIL without a decoration
    int IsDecoration() const { return m_decoration != nullptr; }
    static const char* GetUnknownDecoration() { return &s_unknownDecoration; }
    void CopyAttached(const ZelGraphicPrimitive& other); // decoration, and what files carry for others
    uint32_t GetWord() const { return m_word; }          // the number that files carry for others; 0: none

protected:
    // Newer streams may leave the geometry of primitives out; writer, reader and Skip ask the same question.
    static bool StreamsGeometry(const ZelStreamer& streamer);

private:
    static const char s_unknownDecoration;
    void FreeDecoration();

    uint32_t m_word = 0;          // carried by files for others
    char* m_decoration = nullptr; // two bytes of length before the text, or the unknown one
};

// A primitive that depends on the view: the render calls back its ImmediateDraw with the view at hand.
class ZelDynamicGP : public ZelGraphicPrimitive {
    ZEL_CLASS(ZelDynamicGP, ZelGraphicPrimitive)
    void Draw(ZelRender& render) override;
    virtual void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) = 0;
    virtual bool IsArea() const { return false; } // of a drawing; where only lines are shown, it hides them
};

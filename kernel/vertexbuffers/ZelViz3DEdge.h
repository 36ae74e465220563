#pragma once

#include "kernel/vertexbuffers/IndexArray.h"
#include "kernel/vertexbuffers/OffsetArray.h"
#include "kernel/vertexbuffers/Outward.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"
#include "platform/framework/ZelResult.h"

class ZelViz3DFace;
class ZelVizVertexBuffer;

// The vertices of an edge in their order, as indices into a buffer that others own.
class ZelViz3DEdge : public ZelVizPrimitive {
    ZEL_VIZ_KIND(ZelViz3DEdge, ZelVizMetaEdge)
    using ZelVizPrimitive::Draw;
    ZelViz3DEdge() = default;
    // From float offsets of four bytes. Mode 0 takes over the array, unless the indices become narrower.
    ZelViz3DEdge(const unsigned int* indices, unsigned int count, unsigned int width, unsigned int allocationMode);
    // From indices that have this width. Mode 0 takes over the array.
    ZelViz3DEdge(const void* indices, unsigned int count, unsigned int width, unsigned char packed,
                 unsigned int allocationMode, unsigned char inlineAllowed, unsigned char usePool);
    ZelViz3DEdge(const ZelViz3DEdge& other) = default;
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DEdge(*this); }

    // Frames read an edge through this: several threads may, and nothing is unpacked.
    zel::IndexList GetIndices() const { return m_indices.Get(); }
    bool IsPacked() const { return m_indices.IsPacked(); } // vertex numbers instead of float offsets
    unsigned int* GetOffsets() const; // float offsets of four bytes, for callers that take no others; null without
    void IndicesChanged() { m_offsets.Outdate(); } // for those who write into them

    // Makes room for indices that the caller fills in. Answers the bytes allocated: 0 for indices in the object. Edges
    // that know both faces have a second list, for the second one.
    virtual unsigned int Allocate(unsigned int count, void*& indices, unsigned int width, unsigned char packed);
    virtual unsigned int Allocate(unsigned int count, void*& indices, void*& indicesInFace2, unsigned int width,
                                  unsigned char packed);
    virtual HRESULT ChangeIndices(const void* indices, unsigned int count, unsigned int width); // copied
    virtual HRESULT ConvertIndicesTo(unsigned int width, int check); // check: E_FAIL when an index wouldn't fit
    virtual void Unpack();                                           // vertex numbers become float offsets
    virtual unsigned int GetMaxIndex() const;                        // as stored
    unsigned int CompressIndices();                                  // to the narrowest width, which it answers

    void SetOutward(const zel::Outward& outward) { m_outward = outward; }
    const zel::Outward& GetOutward() const { return m_outward; }
    virtual HRESULT GetAdjacentFaces(ZelViz3DFace*&, ZelViz3DFace*&) { return E_NOTIMPL; }
    virtual HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated,
                                    ZelVizVertexBuffer* buffer, int allocate);

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    static void StreamIndices(ZelStreamer& streamer, const zel::IndexList& list); // as those of an edge
    void UnStream(ZelStreamer& streamer) override;
    void Empty() override;

private:
    zel::IndexArray m_indices;
    mutable zel::OffsetArray m_offsets;
    zel::Outward m_outward{};
};

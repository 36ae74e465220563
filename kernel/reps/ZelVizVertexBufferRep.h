#pragma once

#include "kernel/core/ZelGeomType.h"
#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

#include <atomic>
#include <memory>
#include <span>
#include <vector>

class ZelViz3DFace;
class ZelVizPrimitive;
class ZelVizPrimitiveSet;
class ZelVizVertexBuffer;

// A rep whose geometry lies in one vertex buffer, with sets of viz primitives over it, one for each kind. Its maker
// sets the bounds: without them nothing is drawn.
//
// Its sub-elements are numbered through all sets: faces, edges, points, others, each in the order of the sets; proxies
// use the numbers of the solid that they stand for. Every entry has its number, whether a view shows it or not, so a
// picked number leads back to what was picked.
class ZelVizVertexBufferRep : public Zel3DRep {
    ZEL_CLASS(ZelVizVertexBufferRep, Zel3DRep)
    ZelVizVertexBufferRep();
    // The buffer is shared; the sets become the rep's, and so does their array, which comes from malloc.
    ZelVizVertexBufferRep(ZelVizVertexBuffer* buffer, unsigned int setCount, ZelVizPrimitiveSet** sets);
    ~ZelVizVertexBufferRep() override;

    ZelVizVertexBuffer* GetVertexBuffer() const { return m_buffer.Get(); }
    std::span<ZelVizPrimitiveSet* const> GetPrimitiveSets() const { return {m_sets, m_setCount}; } // with null entries
    ZelVizPrimitiveSet* FindPrimitiveSet(ZelVizGeomType kind) const;                // the first one, or null
    ZelVizPrimitive* GetSubElement(unsigned int index, ZelVizGeomType& kind) const; // null outside

    // --- Drawing ---
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;
    virtual HRESULT ActivateRefinement(ZelRender&, int /*inside*/) { return S_OK; }
    // One family of sets each. The index is the number of its first sub-element and becomes that of the next family. In
    // path mode only the sub-element of that number is drawn; E_FAIL: it lies behind this family, and the index now
    // counts from there.
    HRESULT DrawFaces(ZelRender& render, unsigned int& index, int pathMode);
    HRESULT DrawEdges(ZelRender& render, unsigned int& index, int pathMode, int noHiddenEdges);
    HRESULT DrawPoints(ZelRender& render, unsigned int& index, int pathMode);
    HRESULT DrawOther(ZelRender& render, unsigned int& index, int pathMode);
    // How an edge of this kind looks. The caller starts with a default: without attributes it keeps what isn't derived.
    void GetEdgeAttribute(const ZelGraphicAttributeSet* own, ZelVizGeomType kind, ZelRender& render,
                          ZelGraphicAttributeSet& look);
    // The attributes that colour most of the faces; null without faces. Reset them when those of a face change.
    ZelGraphicAttributeSet* DominantAttribute();
    void ResetDominantAttribute()
    {
        m_dominant = nullptr;
        m_outsideFoundAt = 0;
    }
    const ZelGraphicAttributeSet* FindLookOfFaces() override { return DominantAttribute(); }
    bool IsPartlyTransparent() override;
    void FindOutside(bool forSingleEdges) override;

    // --- Levels of detail: coarser faces that stand for all others from far away ---
    struct LevelOfDetail {
        ZelVizPrimitive* face; // the rep's, if it owns them
        ZelGraphicAttributeSet attributes;
        float sag;
    };
    unsigned int NumberOfLODs() const { return m_lods ? unsigned(m_lods->faces.size()) : 0; }
    void SetSag(float sag); // of the faces themselves
    float GetSag() const { return m_lods ? m_lods->sags.front() : m_sag; }

    // --- Texture coordinates ---
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    // Gives each face that has one normal for all of it vertices of its own, in a buffer that only this rep uses. Runs
    // once; E_OUTOFMEMORY, and nothing has changed, when there is no room.
    virtual HRESULT Explode();

    // The record of 3D reps; buffer, sets and levels of detail aren't in it.
    void Stream(ZelStreamer& streamer, int tag) override;
    void StreamContent(ZelStreamer& streamer) const;    // what isn't in it
    ZelRef<ZelVizVertexBuffer> GetStoredBuffer() const; // null: neither the buffer nor a set is written
    void UnStreamContent(ZelStreamer& streamer);

protected:
    // For classes that build their content after construction.
    void SetVertexBuffer(ZelVizVertexBuffer* buffer);                     // shared
    void SetPrimitiveSets(unsigned int count, ZelVizPrimitiveSet** sets); // as the constructor takes them
    void SetLODs(const std::vector<LevelOfDetail>& lods, bool ownsFaces);
    // Whether its sub-elements have the numbers of a solid: faces, edges, then kind by kind. Otherwise they are
    // numbered in the order of drawing.
    virtual bool IsNumberedAsSolid() const { return false; }
    // all: also faces whose vertices have normals of their own.
    HRESULT ExplodeFaces(bool all);
    void UpdateTexturesOfFaces(ZelMappingOperator& mapping); // one by one, once each has its own vertices
    bool IsExploded() const { return m_exploded; }
    void SetExploded() { m_exploded = true; }

private:
    class PathDrawing;
    struct LODs {
        std::vector<ZelVizPrimitive*> faces;
        std::vector<ZelGraphicAttributeSet> attributes;
        std::vector<float> sags; // one more: the first is that of the faces themselves
        bool ownsFaces;
    };
    enum Family { Faces, Edges, Points, Others, FamilyCount };
    bool IsOf(Family family, const ZelVizPrimitiveSet* set) const;
    ZelVizPrimitiveSet* FindSubElement(Family family, unsigned int& index) const; // null: the index is of the next ones
    unsigned int GetFirstNumber(const ZelVizPrimitiveSet& set, unsigned int drawnBefore) const;
    unsigned int GetPlaceInDrawing(unsigned int number) const;
    bool HasFaceEdges() const;
    bool Shows(const ZelRender& render, ZelVizGeomType kind) const;
    bool IsInBoxOf(ZelRender& render) const;
    void FreeLODs();
    void DrawFaceSet(ZelRender& render, ZelVizPrimitiveSet& faces, unsigned int first);
    void DrawFaceOfPath(ZelRender& render, ZelVizPrimitiveSet& faces, unsigned int i);
    bool DrawLOD(ZelRender& render);

    ZelRef<ZelVizVertexBuffer> m_buffer;
    ZelVizPrimitiveSet** m_sets = nullptr;
    std::unique_ptr<LODs> m_lods;                              // most reps have none
    std::atomic<ZelGraphicAttributeSet*> m_dominant = nullptr; // in one of the sets; culling threads may find it
    std::atomic<unsigned int> m_outsideFoundAt = 0;            // the change of the buffer and 1; 0: not yet
    float m_sag = 0;
    uint8_t m_setCount = 0;
    bool m_exploded = false;
};

// The sphere around the vertices that a face uses. 1: it uses none.
HRESULT ComputeVizFaceBoundingSphere(ZelViz3DFace& face, ZelVizVertexBuffer& buffer, float* centre, float& radius);
// The attributes in the colour that tells kinds of primitives apart while the scene graph is examined.
ZelGraphicAttributeSet GetDebugAttribute(const ZelGraphicAttributeSet& set, ZelVizGeomType kind,
                                         ZelVizPrimitive* primitive);

#pragma once

#include "kernel/core/ZelGeomType.h"
#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelResult.h"

class Zel3DEdgeGP;
class Zel3DFaceGP;
class Zel3DLineGP;
class ZelVizVertexBuffer;

// A tessellated solid, surface or wire: faces with levels of detail, edges, groups of isoparametric lines, and elements
// by type. Here it has none of them; subclasses answer for what they hold.
//
// The adding operations take over one reference on a primitive, and the attribute set. The attribute sets that a rep
// answers with are its own: setters copy into them.
class Zel3DGeomRep : public Zel3DRep {
    ZEL_CLASS(Zel3DGeomRep, Zel3DRep)
    Zel3DGeomRep() = default;
    Zel3DGeomRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}

    virtual int IsWire() const { return 0; }
    virtual int IsMonoWire() const { return 0; }
    virtual int IsSurfacic() const { return 0; }

    // The tessellation's: the distance, the angle and the length of step that it kept to. Never negative.
    float GetGeomSag() const { return m_sag; }
    float GetGeomAngle() const { return m_angle; }
    float GetGeomStep() const { return m_step; }
    void SetGeomSag(float sag) { m_sag = sag < 0 ? 0 : sag; }
    void SetGeomAngle(float angle) { m_angle = angle < 0 ? 0 : angle; }
    void SetGeomStep(float step) { m_step = step < 0 ? 0 : step; }
    void Init() { m_sag = m_angle = m_step = 0; }

    // --- Faces ---
    virtual int GeomNumberOfFaces() const { return 0; }
    virtual Zel3DFaceGP* GeomFace(const int) const { return nullptr; }
    virtual ZelGraphicAttributeSet* GeomFaceAttribut(const int) const { return nullptr; } // to read; set them below
    virtual HRESULT GetGeomFaceAttribut(const int index, ZelGraphicAttributeSet& set) const;
    virtual HRESULT SetGeomFaceAttribut(const int, const ZelGraphicAttributeSet&) { return E_FAIL; }
    virtual HRESULT AddGeomFace(Zel3DFaceGP*, ZelGraphicAttributeSet*) { return E_FAIL; }
    virtual ZelVizVertexBuffer* GetVertexBuffer() const { return nullptr; } // shared by all faces

    // --- Edges: one attribute set for all ---
    virtual int GeomNumberOfEdges() const { return 0; }
    virtual Zel3DEdgeGP* GeomEdge(const int) const { return nullptr; }
    virtual const ZelGraphicAttributeSet* GeomEdgeAttributes() const { return nullptr; }
    virtual HRESULT GetGeomEdgesAttribut(ZelGraphicAttributeSet& set) const;
    virtual HRESULT SetGeomEdgesAttribut(const ZelGraphicAttributeSet&) { return E_FAIL; }
    virtual HRESULT AddGeomEdge(Zel3DEdgeGP*) { return E_FAIL; }

    // --- Groups of isoparametric lines ---
    virtual int GeomNumberOfIsos() const { return 0; }
    virtual Zel3DLineGP** GeomIso(const int, int* lineCount) const;
    virtual ZelGraphicAttributeSet* GeomIsoAttribut(const int) const { return nullptr; }
    virtual HRESULT GetGeomIsoAttribut(const int index, ZelGraphicAttributeSet& set) const;
    virtual HRESULT SetGeomIsoAttribut(const int index, const ZelGraphicAttributeSet& set);
    virtual HRESULT AddGeomIso(Zel3DLineGP**, ZelGraphicAttributeSet*, int) { return E_FAIL; }

    // --- Elements by type. The forms without an index are for types whose elements share one attribute set ---
    virtual int GeomNumberOfElt(const ZelGeomType type) const = 0;
    virtual ZelGraphicPrimitive* GeomElt(const ZelGeomType type, const int index) const = 0;
    virtual ZelGraphicAttributeSet* GeomEltAttribut(const ZelGeomType type, const int index) const = 0;
    virtual ZelGraphicAttributeSet* GeomEltAttribut(const ZelGeomType type) const = 0;
    virtual HRESULT GetGeomEltAttribut(const ZelGeomType type, const int index, ZelGraphicAttributeSet& set) const;
    virtual HRESULT SetGeomEltAttribut(const ZelGeomType type, const int index, const ZelGraphicAttributeSet& set);
    virtual HRESULT SetGeomEltAttribut(const ZelGeomType type, const ZelGraphicAttributeSet& set) = 0;
    virtual HRESULT AddGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, ZelGraphicAttributeSet* set) = 0;
    virtual HRESULT ReplaceGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, const int index) = 0;

    // --- Levels of detail: whole tessellations as one face each ---
    virtual int NumberOfLODs() const { return 0; }
    virtual Zel3DFaceGP* LODFace(const int) const { return nullptr; }
    virtual ZelGraphicAttributeSet* LODFaceAttribut(const int) const { return nullptr; }
    virtual float LODSag(const int) const { return 0; }
    virtual HRESULT GetLODFaceAttribut(const int index, ZelGraphicAttributeSet& set) const;
    virtual HRESULT SetLODFaceAttribut(const int index, const ZelGraphicAttributeSet& set);

protected:
    // The model's object that a face shows, for the computation of its texture coordinates.
    virtual const ZelBaseUnknown* GetFaceObject(int /*face*/) const { return nullptr; }

private:
    float m_sag = 0, m_angle = 0, m_step = 0;
};

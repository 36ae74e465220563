#pragma once

#include "kernel/reps/SurfacicRepGeometry.h"
#include "kernel/reps/Zel3DGeomRep.h"

// A tessellated solid or surface.
//
// In edit form each face has a vertex buffer of its own; in stripped form all faces index one buffer, which the rep
// holds. A face that isn't part of that buffer brings the rep back to edit form.
//
// A face that is changed in place, with its edges, tells so: new triangles by its ResetStorage, moved vertices by that
// of their buffer and by ComputeBox() of the face. SetInvalid() of the rep comes last.
//
// Sub-elements have one numbering: faces, edges, then the elements of each GP set. Drawing goes on with the groups of
// isoparametric lines, one number a group.

namespace zel {
class SurfacicVisit;
}
class ZelSurfacicRep : public Zel3DGeomRep {
    ZEL_CLASS(ZelSurfacicRep, Zel3DGeomRep)
    ZelSurfacicRep();
    ZelSurfacicRep(ZelModelIdentificator& id, void* controller);
    ~ZelSurfacicRep() override;
    int IsSurfacic() const override { return 1; }
    void EmptyInit(); // forgets all geometry without releasing it, for callers that have taken it over

    int GeomNumberOfFaces() const override { return int(m_geometry.faces.size()); }
    Zel3DFaceGP* GeomFace(const int index) const override;
    ZelGraphicAttributeSet* GeomFaceAttribut(const int index) const override;
    const ZelGraphicAttributeSet* FindFaceAttribut(int index) const; // the Find operations are for those who only read
    HRESULT SetGeomFaceAttribut(const int index, const ZelGraphicAttributeSet& set) override;
    // Faces need an attribute set. Both are the solid's from then on: made by new, for this solid alone. What isn't
    // added ends, so nobody may go on with a face or an edge after a failure.
    HRESULT AddGeomFace(Zel3DFaceGP* face, ZelGraphicAttributeSet* set) override; // lit when it has a kind

    int GeomNumberOfEdges() const override { return int(m_geometry.edges.size()); }
    Zel3DEdgeGP* GeomEdge(const int index) const override;
    const ZelGraphicAttributeSet* GeomEdgeAttributes() const override { return &m_geometry.edgesAttribute; }
    // Without ZelKindEdge they shine through. In views of lines alone black ones have the colour of the faces, those in
    // ZelColorForeground their own.
    HRESULT SetGeomEdgesAttribut(const ZelGraphicAttributeSet& set) override;
    HRESULT AddGeomEdge(Zel3DEdgeGP* edge) override;

    int GeomNumberOfIsos() const override;
    Zel3DLineGP** GeomIso(const int index, int* lineCount) const override;
    ZelGraphicAttributeSet* GeomIsoAttribut(const int index) const override;
    const ZelGraphicAttributeSet* FindIsoAttribut(int index) const;
    HRESULT AddGeomIso(Zel3DLineGP** lines, ZelGraphicAttributeSet* set,
                       int lineCount) override; // an array from malloc

    int GeomNumberOfElt(const ZelGeomType type) const override;
    ZelGraphicPrimitive* GeomElt(const ZelGeomType type, const int index) const override;
    ZelGraphicAttributeSet* GeomEltAttribut(const ZelGeomType type, const int index) const override;
    ZelGraphicAttributeSet* GeomEltAttribut(const ZelGeomType type) const override;
    const ZelGraphicAttributeSet* FindEltAttribut(ZelGeomType type, int index) const;
    using Zel3DGeomRep::SetGeomEltAttribut;
    HRESULT SetGeomEltAttribut(const ZelGeomType type, const ZelGraphicAttributeSet& set) override;
    HRESULT AddGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, ZelGraphicAttributeSet* set) override;
    HRESULT ReplaceGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, const int index) override;
    virtual HRESULT SetGeomGPSet(ZelGeomGPSet* head); // the caller owns the sets that were there
    virtual ZelGeomGPSet* GetGeomGPSet();
    const ZelGeomGPSet* FindFirstGPSet() const { return m_geometry.gpSets.get(); }
    std::vector<const Zel3DEdgeGP*> FindEdges() const; // also those in sets; null for what else is there

    int NumberOfLODs() const override;
    Zel3DFaceGP* LODFace(const int index) const override;
    ZelGraphicAttributeSet* LODFaceAttribut(const int index) const override;
    const ZelGraphicAttributeSet* FindLODFaceAttribut(int index) const;
    float LODSag(const int index) const override;
    HRESULT AddLOD(Zel3DFaceGP* face, ZelGraphicAttributeSet* set, const float sag); // needs a set, too
    void CleanLODs();

    // --- By sub-element number ---
    int GetNumberOfGeomElements() const;
    ZelGraphicPrimitive* GetGeomElement(int index) override;
    int GetGeomIndex(const ZelGraphicPrimitive* gp) override;
    virtual void SetGeomElement(int index, ZelGraphicPrimitive* gp); // takes over a reference
    virtual ZelGraphicAttributeSet* GetGraphicAttribut(int index);
    virtual HRESULT GetGraphicAttribut(int index, ZelGraphicAttributeSet& set);
    virtual HRESULT SetGraphicAttribut(int index, const ZelGraphicAttributeSet& set);
    int GetGPDimension(int index) const; // -1 outside

    // --- Vertex buffer and forms ---
    ZelVizVertexBuffer* GetVertexBuffer() const override { return m_geometry.vertexBuffer; }
    void SetVertexBuffer(ZelVizVertexBuffer* buffer); // shared
    int SetEditMode(int mode);                        // 1: edit form, 0: stripped, with other faces and edges
    HRESULT StripGeometry();
    HRESULT ExplodeGeometry(); // faces and edges stay, but for those that somebody else holds
    // Gives a face arrays of its own; levels of detail come after the faces. Null, and no change, when memory is short.
    Zel3DFaceGP* ReallocateFace(unsigned int index);
    int GetNumberOfVertices() const; // in floats, as the next one
    int GetNumberOfNormals() const;
    float* GetVertices() const;
    float* GetNormals() const;
    // All faces as one mesh without shared vertices, in arrays from operator new for the caller. Texture coordinates
    // come when they are asked for and all faces have them.
    void GroupFaces(float** vertices, int* vertexFloats, float** normals, int* normalFloats, int** triangles,
                    int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans, int* fanCount,
                    int** fanSizes, float** textures);

    int IsUVMeshToCompute() const override;
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    void UpdateTexturesAs(const ZelSurfacicRep& original, ZelMappingOperator& mapping); // whose faces this one copies
    const ZelOutlineBuilder* GetOutlineBuilder() override;

    // Around the geometry, unless somebody gave the rep bounds: those stay.
    void ComputeBoundingElement(int shownOnly) override;
    // For bounds from files, which don't tell whose they are: those that fit the geometry change with it.
    void GoOnMeasuring();

    // --- Drawing ---
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;
    // Drawn for a path that names the arrow. Takes it over and destroys the one before.
    static void setArrowGP(ZelGraphicPrimitive* arrow);

    bool IsSolid() const { return m_geometry.IsSolid(); }
    ZelGraphicAttributeSet* DominantAttribute() const; // of the faces; null without one
    const ZelGraphicAttributeSet* FindLookOfFaces() override { return DominantAttribute(); }
    bool IsPartlyTransparent() override;
    void FindOutside(bool forSingleEdges) override; // merged ones don't need it
    // dominant keeps the answer of DominantAttribute for the next call.
    ZelGraphicAttributeSet GeomDrawingEdgeAttribute(ZelRender& render, ZelGeomType type,
                                                    ZelGraphicAttributeSet** dominant) const;
    uint32_t ComputeEdgeColor(Zel3DEdgeGP* edge, ZelRender* render, int firstFaceOnly) const;
    void MergeColorsInFirst(ZelGraphicAttributeSet* first, ZelGraphicAttributeSet** second) const;
    ZelGeomGPSet* UpgradeGeomGPSet(ZelRender* render, ZelGeomGPSet* set, ZelGeomGPSet* previous);
    void DowngradeGeomGPSets();

private:
    friend class zel::SurfacicVisit;

    // The geometry's merged copies and its silhouette no longer fit.
    void DropMergedFaces();
    void DropMergedEdge();
    void DropOutdatedCopies(); // when somebody has changed faces in place
    void MarkCopied();         // copies of faces or edges have been made
    void FacesChanged();
    void GeometryChanged();           // any of it
    HRESULT Explode(bool keepsFaces); // false: frames may have begun to draw them
    bool MeasuresItself() const;
    ZelGeomGPSet* FindGPSet(ZelGeomType type) const;
    zel::SurfacicRepExtras& MakeExtras();
    ZelGraphicAttributeSet* LetEdit(const ZelGraphicAttributeSet* held) const;

    static ZelGraphicPrimitive* _tmpArrowGP;

    SurfacicRepGeometry m_geometry;
};

int LOD_Field(int level); // the mode bit of one of eight levels of detail, or 0

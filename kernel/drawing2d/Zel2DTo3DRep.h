#pragma once

#include "kernel/reps/Zel3DBagRep.h"

class Zel2DBagRep;
class Zel3DViewpoint;

// Shows drawings in a 3D scene, on a plane of the model. The plane stays where it is, or always faces the viewer.
class Zel2DTo3DRep : public Zel3DBagRep {
    ZEL_CLASS(Zel2DTo3DRep, Zel3DBagRep)
    enum Mode { Fixed = 0, FixedFront = 2 }; // seen from both sides, or from the front; any other faces the viewer
    Zel2DTo3DRep() = default;
    Zel2DTo3DRep(Zel2DBagRep* bag, const ZelMathPointf& origin, const ZelMathDirectionf& xAxis,
                 const ZelMathDirectionf& yAxis, const int mode);

    // A plane that faces the viewer is parallel to the screen, or turned towards the eye when this is on.
    void SetSpherical(int on) { m_spherical = on, Changed(); }
    int IsSpherical() const { return m_spherical; }
    // The matrix places the plane; the origin is where one that faces the viewer stays.
    void SetPlane(const ZelMathPointf& origin, int mode);
    const ZelMathPointf& GetOrigin() const { return m_origin; }
    int GetMode() const { return m_mode; }
    // In a fixed plane: elements cover each other by their drawing order, whatever their depth, among all such
    // drawings, and no solid hides them. In front: those of this one also cover elements of the same order in drawings
    // that aren't. In others, solids hide elements with a geometry kind; from ZelKindSkin on, these show materials.
    // Where such shapes cover each other, in one drawing or in two that are less than two pixels' size apart, the
    // upper one needs a higher priority, above 4, or they fight for pixels.
    void SetOrdered(int on, int inFront) { m_ordered = on, m_inFront = inFront, Changed(); }
    int IsOrdered() const { return m_ordered; }
    int IsInFront() const { return m_inFront; }
    // The place of a plane around the centre that is turned towards the eye; 0 when there is none.
    int ComputeSphericalMatrix(Zel4x4Matrix* matrix, Zel3DViewpoint* viewpoint, const ZelMathPointf& centre) const;

    HRESULT AddChild(ZelRep& child) override; // of both dimensions
    void SetGraphicMaterial(ZelGraphicMaterial*) override {}
    int IsUVMeshToCompute() const override { return 0; }

    void ComputeBoundingElement(int shownOnly) override;
    Zel3DBoundingSphere& GetShowBoundingElement() override;
    Zel3DBoundingSphere& GetNoshowBoundingElement(int& hidden) override;
    void PlaceBounds(Zel3DBoundingSphere& bounds) const override; // for every direction that the plane may face
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

protected:
    Zel4x4Matrix* GetPlacement(ZelRender& render, std::unique_ptr<Zel4x4Matrix>& turned) const override;

private:
    template<class Get2D, class Get3D>
    Zel3DBoundingSphere& Unite(bool shownOnly, const Get2D& get2D, const Get3D& get3D);
    bool FacesAway(ZelRender& render) const;
    bool FacesViewer() const { return m_mode != Fixed && m_mode != FixedFront && m_matrix; }

    int m_mode = Fixed;
    int m_spherical = 0;
    int m_ordered = 0, m_inFront = 0;
    ZelMathPointf m_origin{0, 0, 0};
};

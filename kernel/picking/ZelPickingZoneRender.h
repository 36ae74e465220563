#pragma once

#include "kernel/picking/ZelPickingRender.h"

#include <memory>

namespace zel {
class ScreenPolygon;
}

// Finds reps by how they lie to a rectangle or polygon of the window, whatever stands in front of them. A path leads to
// each leaf that is wanted, without sub-element.
class ZelPickingZoneRender : public ZelPickingRender {
    ZEL_CLASS(ZelPickingZoneRender, ZelPickingRender)
    enum Part : unsigned int { Inside = 1, Outside = 2, Unpickable = 4 }; // what a rep has

    using ZelPickingRender::BeginDraw;
    void EndDraw(ZelViewpoint& viewpoint) override;
    void PopReference() override;

    using ZelPickingRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, const ZelRep& rep) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set) override;
    int IsDrawable(int) override { return 1; }
    int IsDrawable(const list<int>&) override { return 1; }
    using ZelPickingRender::IsInside;
    int IsInside(const Zel2DBoundingBox&) override { return 0; } // each leaf is asked
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }
    int IsToSmall(const Zel2DBoundingBox&) override { return 0; }

    bool GetWalkVolume(zel::WalkVolume& volume) override;

    void Draw3DFace(Zel3DFaceGP& face) override;
    void Draw2DGeometricText(Zel2DGeometricTextGP& text) override; // as a whole
    void DrawDynamicGP(ZelDynamicGP& primitive) override;

    // These note how an element lies, and never answer a hit.
    int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id) override;
    int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id) override;
    int PickPoint3D(const float* point, float dimension, const float* normal, int id) override;
    int PickTriangle2D(const float* a, const float* b, const float* c, int edges) override;
    int PickLine2D(const float* a, const float* b, float dimension) override;
    int PickPoint2D(const float* point, float dimension) override;

protected:
    using Choice = bool (*)(unsigned int parts); // whether a rep with these parts is wanted
    ZelPickingZoneRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list,
                         Choice isWanted);
    bool IsWorthTesting(const ZelMathPointf& center, float radius) override;
    bool AsksForElementsBeside() const override { return true; }

    void AskEveryElement() { m_takesReps = false; } // no rep is taken by its bounds alone
    void ForgetElements() { m_forgets = true; }     // of the present leaf, also those that come next
    bool IsInZone(const ZelMathPointf& point) const { return RelatePoint(point) == Inside; }

    // From now on only what lies in the polygon counts as inside. Two floats for each point, y upwards.
    void SetPolygon(const float* points, int count);

private:
    template<class GetPixel> unsigned int GetPartsInPolygon(int count, const GetPixel& getPixel) const;
    int Enter(const ZelGraphicAttributeSet& set, const ZelRep& rep, unsigned int parts, const ZelMathPointf& center,
              bool isShownWhole);
    int EnterSphere(const ZelGraphicAttributeSet& set, const ZelRep& rep, const Zel3DBoundingSphere& sphere);
    void Leave(); // the leaf whose elements have been asked
    unsigned int GetParts(const Zel3DBoundingSphere& sphere);
    unsigned int GetParts(const float* const* corners, int count) const;     // of a point, segment or triangle
    unsigned int GetPartsIn2D(const float* const* corners, int count) const; // or any convex outline
    unsigned int RelatePoint(const ZelMathPointf& point) const;
    unsigned int RelateInSpace(const ZelMathPointf* points, int count) const;
    unsigned int RelateOnScreen(const ZelMathPointf* pixels, int count) const;

    Choice m_isWanted;
    bool m_takesReps = true, m_forgets = false;
    unsigned int m_parts = 0; // of the present leaf, as far as they are known
    ZelMathPointf m_center;
    size_t m_level = 0;                                  // of references, where it was entered
    std::shared_ptr<const zel::ScreenPolygon> m_polygon; // null: the whole zone
};

class ZelPickingInsideRender : public ZelPickingZoneRender {
    ZEL_CLASS(ZelPickingInsideRender, ZelPickingZoneRender)
    ZelPickingInsideRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list)
        : ZelPickingZoneRender(support, x, y, dx, dy, list, [](unsigned int parts) { return parts == Inside; })
    {
    }
};

class ZelPickingInsidePolygonRender : public ZelPickingInsideRender {
    ZEL_CLASS(ZelPickingInsidePolygonRender, ZelPickingInsideRender)
    // The zone is the whole window.
    ZelPickingInsidePolygonRender(const ZelSupport& support, float x, float y, float dx, float dy, const float* points,
                                  int count, ZelPickPathList& list)
        : ZelPickingInsideRender(support, x, y, dx, dy, list)
    {
        SetPolygon(points, count);
    }
};

class ZelPickingNoOutsideRender : public ZelPickingZoneRender {
    ZEL_CLASS(ZelPickingNoOutsideRender, ZelPickingZoneRender)
    ZelPickingNoOutsideRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list)
        : ZelPickingZoneRender(support, x, y, dx, dy, list, [](unsigned int parts) { return (parts & Inside) != 0; })
    {
    }
};

class ZelPickingOutsideRender : public ZelPickingZoneRender {
    ZEL_CLASS(ZelPickingOutsideRender, ZelPickingZoneRender)
    ZelPickingOutsideRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list)
        : ZelPickingZoneRender(support, x, y, dx, dy, list, [](unsigned int parts) { return parts == Outside; })
    {
    }
};

class ZelPickingNoInsideRender : public ZelPickingZoneRender {
    ZEL_CLASS(ZelPickingNoInsideRender, ZelPickingZoneRender)
    ZelPickingNoInsideRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list)
        : ZelPickingZoneRender(support, x, y, dx, dy, list, [](unsigned int parts) { return (parts & Outside) != 0; })
    {
    }
};

#pragma once

#include "kernel/picking/VisibleSpace.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/refinement/ZelRefinementEngine.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/vertexbuffers/Outward.h"
#include "kernel/viewpoints/View3D.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <queue>
#include <unordered_map>
#include <utility>
#include <vector>

class ZelMathPlane;
class ZelPickPathList;
class ZelSurfacicRep;
namespace zel {
struct ScreenBox;
}

// Finds what lies under a zone of the window. It walks the scene as a drawing does, but tests each primitive against
// the zone, and adds a path to the list for every element that it hits, with the place of the hit and its depth along
// the ray through the middle of the zone.
class ZelPickingRender : public ZelRepRender {
    ZEL_CLASS(ZelPickingRender, ZelRepRender)
    // The zone is x - dx .. x + dx by y - dy .. y + dy, in pixels of the window with y downwards.
    ZelPickingRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list);
    ZelPickingRender(const ZelPickingRender& parent); // another one at the same place of the walk
    ~ZelPickingRender() override;

    void StopAfterFirstPick(int on) { m_stopAfterFirst = on != 0; }             // of a face
    void UsePickingWindowSizeForFaces(int on) { m_zoneForFaces = on != 0; }     // else only what the ray itself meets
    void SetSubSubElementsMode(int bits) { m_subSubElements = unsigned(bits); } // of ZelSubSubElementsBit

    // --- The walk ---
    using ZelRepRender::BeginDraw;
    void BeginDraw(ZelViewpoint& viewpoint) override;
    void EndDraw(ZelViewpoint& viewpoint) override;
    using ZelRepRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    ZelRender* PushMatrix(Zel3x3Matrix& matrix) override;
    void PopMatrix(ZelRender* child) override;
    void operator*=(const Zel4x4Matrix& matrix) override;
    void operator*=(const Zel3x3Matrix& matrix) override;
    void PushReference() override;
    void PopReference() override;
    int GetCurrentMatrix(Zel4x4Matrix& matrix) override;
    void InheritAttributes(ZelGraphicAttributeSet* set, int mode) override;
    void InheritElementType(int type, int mode) override;
    void SetFurtive(int furtive) override;
    void SetPolygonMode(int mode) override { m_areFacesLines = mode != 0; }
    using ZelRender::SetCurrentAttribute;
    void SetCurrentAttribute(const ZelGraphicAttributeSet& set) override;

    // --- What is cut away isn't picked ---
    static const ZelMathPlane* FindSeeThruPlane(const ZelSupport& support); // that cuts faces away; null: none does
    void AddClippingPlanes(float* record) override;
    void RemoveClippingPlanes(float* record) override;
    void AddClippingSections(l_ZelVisClippingSectionsFilter* filter) override;
    void RemoveClippingSections(l_ZelVisClippingSectionsFilter* filter) override;
    void DrawScissor(float* polygon, ZelGraphicAttributeSet& set) override;
    void EndDrawScissor() override;

    // --- Culling questions; those that answer true have noted the rep or element in the current path ---
    using ZelRepRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, const ZelRep& rep) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, int element, int mode) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements, int mode) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set) override;
    int IsDrawable(int element) override;
    int IsDrawable(const list<int>& elements) override;
    int IsSeen(const float* point, const float* normal) override;
    using ZelRender::IsInside;
    int IsInside(const Zel3DBoundingSphere&) override { return 0; } // each rep is asked
    using ZelRepRender::IsOutside;
    int IsOutside(float x, float y,
                  float z) override; // of the support's box, in which whole reps are drawn or left out
    int Get3DLODNumber(const Zel3DBoundingSphere&, int, const float*) override { return 0; }

    bool GetWalkVolume(zel::WalkVolume& volume) override;

    // --- Primitives ---
    void Draw3DIndexedLine(Zel3DIndexedLineGP& line) override;
    void Draw3DEdge(Zel3DEdgeGP& edge) override;
    void Draw3DFace(Zel3DFaceGP& face) override;
    void DrawSurface(Zel3DBoundingGP& surface) override;
    void DrawDynamicGP(ZelDynamicGP& primitive) override;
    void DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive) override;
    void DrawZelViz3DFace(ZelViz3DFace* face) override;
    void DrawZelViz3DEdge(ZelViz3DEdge* edge) override;
    void DrawZelViz3DLine(ZelViz3DLine* line) override;
    void DrawZelViz3DMarker(ZelViz3DMarker* marker) override;
    // As finely as they are drawn.
    using ZelRepRender::DrawZelVizUV3DFace, ZelRepRender::DrawZelVizUV3DEdge, ZelRepRender::DrawZelVizUV3DLine;
    void DrawZelVizUV3DFace(ZelVizUV3DFace* face) override;
    void DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge) override;
    void DrawZelVizUV3DLine(ZelVizUV3DLine* line) override;
    static void UVFacePickingCB(void* render, ZelRefinementEngine::MeshCBData& mesh);
    static void UVEdgePickingCB(void* render, ZelRefinementEngine::BarsCBData& bars);
    void ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType symbol) override;
    void Draw3DLine(Zel3DLineGP& line) override;
    void ImmediateDraw3DLine(const float* xyz, int count, int type, TessFlag flag) override;
    void ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                                       float size, int option) override;
    void ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage* image, int dx, int dy,
                                   int alphaMode) override;
    void ImmediateDrawTriangle(float* a, float* b, float* c) override;
    void ImmediateDrawVoxelTree(ZelVizVoxelGP* voxels, int stopLevel, int mode, float value) override;
    void Draw2DGeometricText(Zel2DGeometricTextGP& text) override;
    void ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                                       float height, int option, const ZelGraphicAttributeSet* first,
                                       const ZelGraphicAttributeSet* second) override;
    void ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage* image, int alphaMode, int dx, int dy) override;
    void ImmediateDraw2DMarker(const float* xy, int count, ZelSymbolType symbol) override;
    void ImmediateDraw2DLine(const float* xy, int count, int type, TessFlag flag) override;
    void ImmediateDraw2DPolygon(const float* xy, int count, int fill, int primitives, const int* types,
                                const int* sizes, const int* indices, TessFlag flag) override;
    void ImmediateDraw2DQuadStrip(const float* xy, int count, const float* rgb, const unsigned char& flag) override;

    // --- Hits. A hit stays in the current path, unless a nearer one comes, until AddPickPath hands it to the list ---
    virtual int SetPickPath(const ZelMathPointf& point, const ZelMathDirectionf& direction, float depth,
                            float dimension, int id);                     // 0: refused
    virtual int SetPickPath(const ZelMathPointf& point, float dimension); // in a drawing, where nothing is nearer
    virtual void AddPickPath(int kind); // 0 any element, 1 a point, 2 a line, 3 an edge of a block, 4 another edge
    void AddPickPath() { AddPickPath(0); }

    // Single elements in the frame of the rep: 1 when hit. Without a normal the element's own direction is noted.
    virtual int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id);
    virtual int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id);
    virtual int PickPoint3D(const float* point, float dimension, const float* normal, int id);
    virtual int PickTriangle2D(const float* a, const float* b, const float* c, int edges); // 1: also its edges
    virtual int PickLine2D(const float* a, const float* b, float dimension);
    virtual int PickPoint2D(const float* point, float dimension);

protected:
    void Enter(const ZelGraphicAttributeSet& set, const ZelRep& rep); // the rep comes into the current path
    void AddWhole(const ZelMathPointf& center);                       // the rep in the current path, whatever was hit
    void GiveNormalsOfSurfaces() { m_givesNormals = true; }           // instead of those of their triangles
    bool MakeWalkVolume(zel::WalkVolume& volume);
    virtual bool AsksForElementsBeside() const { return false; } // the zone
    // Whether anything in a sphere can make a difference for this pick.
    virtual bool IsWorthTesting(const ZelMathPointf& center, float radius);
    bool IsIn2D() const { return m_2DViewpoint && m_2DViewport; }
    const ZelMathPointf& GetRayOrigin() const { return m_ray.nearPoint; }
    float GetMillimetre(const ZelMathPointf& point);
    float GetRadius(const Zel3DBoundingSphere& sphere);
    // What the picture shows of a sphere in the frame of what is walked. Both are sure when they answer true.
    bool IsHidden(const float* center, float radius) const;
    bool IsShownWhole(const float* center, float radius) const;
    // What lies in a cut is seen. But of a solid's face the side counts that the solid lies on.
    struct Margin {
        float slack = 0;      // below 0: what only touches the cut is gone
        ZelMathVectorf aside; // into the solid, in the scene
    };
    Margin GetMargin(const ZelMathPointf* points, int count) const; // of an element; three are a triangle
    // Calls visit(points, count) for each part of a point, a segment or a convex outline that the picture shows.
    template<class Visit>
    void ForEachSeenPart(const ZelMathPointf* points, int count, const Margin& margin, Visit visit) const
    {
        if (m_seen.IsWhole()) return visit(points, count);
        Zel4x4Matrix back;
        const Zel4x4Matrix& toScene = m_path->GetMatrix();
        toScene.GetInvertedMatrix(back);
        zel::VisibleSpace::Outline outline(points, points + count);
        for (ZelMathPointf& point : outline) point = toScene * point + margin.aside;
        const auto visitPart = [&](zel::VisibleSpace::Outline part) {
            for (ZelMathPointf& point : part) point = back * (point - margin.aside);
            visit(part.data(), int(part.size()));
        };
        m_seen.ForEachPart(outline, visitPart, margin.slack);
    }
    ZelMathPoint2Df ToPixel(const ZelMathPointf& point) const;
    ZelMathPoint2Df ToPixel(float x, float y) const { return ToPixel({x, y, 0}); }

    const float m_x, m_y, m_dx, m_dy;                          // the zone
    bool m_isEdge = false;                                     // of a face, else a line
    bool m_isOfBlock = false;                                  // a line that is its edge
    ZelMathVectorf m_edgeOutward;                              // of the solid that it belongs to; null: not known
    const std::vector<zel::Outward>* m_edgeOutwards = nullptr; // of the segments of a line, where they differ
    zel::VisibleSpace m_seen;

private:
    struct Hit {
        ZelMathPointf point;
        float depth = 0;
    };
    struct Ray {
        ZelMathPointf nearPoint;
        ZelMathVectorf direction; // as far as the far point
    };

    // The farthest that the zone reaches from the ray, at its ends.
    struct Thickness {
        float atNear = 0, atFar = 0;
    };
    // A rep that lies in the zone with all it has is picked whole, when the first of its elements is seen: that one
    // tells whether it takes part in the order by depth.
    enum RepState { Tested, Small, Taken };
    struct Level { // what a matrix has put aside
        zel::View3D view;
        Zel3DViewport zone;
        Zel3x3Matrix plane;
        Zel2DViewport rectangle;
        Zel4x4Matrix toScene;
        Zel3x3Matrix toDrawing;
        Ray ray;
        Thickness thickness;
        RepState rep;
    };

    struct EdgesOfSolid {
        const ZelSurfacicRep* rep = nullptr;  // null: each edge is looked at alone
        const Zel3DEdgeGP* current = nullptr; // that is being picked
        int asked = 0;
        std::vector<ZelMathVectorf> outwards;                  // of all, once many have asked
        std::unordered_map<const Zel3DEdgeGP*, size_t> places; // of each edge there
        std::vector<ZelMathVectorf> FindOutwards();            // of the current one
    };

    int FindSheet(ZelViewpoint& viewpoint);
    void OpenLevel();
    void Note(const ZelGraphicAttributeSet& set); // the attributes of what comes, and whether they are those of solids
    bool IsSolid() const { return m_currentAttribute.GetGeometryKind() != ZelKindNone; }
    bool IsTransparent() const
    {
        const ZelGraphicAttributeSet* const forced = m_forced.Find(ZelInheritTransparency);
        return (forced ? *forced : m_currentAttribute).IsTransparent();
    }

    bool IsOutsideZone(const float* center, float radius) const;
    bool IsInsideZone(const float* center, float radius) const;
    void CutAsSupport(ZelViewpoint& viewpoint);
    void NoteCrossing(const float* a, const float* b, const float* c, float part);
    bool IsBack(const float* a, const float* b, const float* c);
    void PickCutSurface();
    void AddMiddle(const ZelMathPointf& center); // a hit of something taken whole
    int TakeSmallRep();                          // 0, so that nothing more is made of the element

    bool GetDepth(const ZelMathPointf& point, float& depth) const; // false: not between the ends of the ray
    bool FindPoint(const float* point, Hit& hit) const;
    bool FindLine(const float* a, const float* b,
                  Hit& hit) const; // an end in the zone, or the middle of the part in it
    Ray GetRay(float x, float y) const;
    int GetPriority(int kind) const;
    int GetLayer(int kind) const;
    using Rank = std::pair<float, float>;
    Rank GetRank(const ZelPickPath& path) const;
    int FindPlace();

    // Calls pick(from, to, id) for the segments of a line with this join, and notes the nearest hit, or all.
    template<class Pick> void PickLines(int kind, int count, int join, bool all, Pick pick);
    class SurfaceIn2D;
    void NoteCovering(); // by the face that is tested, where the pointer is
    void PickBox(const float* anchor, const zel::ScreenBox& box, bool isCovering);
    template<class Refine> bool PickRefined(Refine refine);
    // Of a curved surface at a point of the triangle that is tested; false: it has none.
    bool FindNormal(const float* const (&corners)[3], const ZelMathPointf& point, ZelMathVectorf& normal) const;
    bool HasCrossed(const ZelMathPointf& point, const ZelMathVectorf& normal) const; // the surface there

    ZelRef<ZelPickPath> m_path; // follows the walk
    ZelPickPathList& m_list;
    std::priority_queue<std::pair<Rank, int>> m_replaceable; // places in a full list, the farthest one first
    Ray m_ray; // through the middle of the zone, in the frame of what is walked
    Ray m_rayInScene;
    Thickness m_thickness;
    double m_slackAtNear = 0;                 // for faces on the near plane, in lengths of the ray
    ZelViewpoint* m_sceneViewpoint = nullptr; // the caller's
    struct Sheet {
        const ZelViewpoint* viewpoint;
        int number;
    };
    std::vector<Sheet> m_sheets; // of all viewpoints so far
    EdgesOfSolid m_edgesOfSolid; // of the rep that is tested, among cuts
    bool m_stopAfterFirst = false, m_zoneForFaces = false, m_givesNormals = false;
    const float* m_cornerNormals[3] = {}; // of the triangle that is tested
    int m_firstCrossing = 0;              // of the surface that is tested, in the list
    struct {
        bool isHit, isDone;
    } m_refined = {}; // of the primitive that is refined
    ZelRef<ZelRefinementEngine> m_engine;
    unsigned int m_subSubElements = 0;
    int m_unpickable = 0;                  // brackets in which nothing is noted
    int m_boost = 0;                       // reps above that want to come first
    int m_inheritedType = 0;               // 2 in a drawing placed in space
    std::vector<unsigned int> m_viewModes; // put aside by reps that are picked in a mode of their own
    struct Crossing {
        float part; // of the ray
        int turn;   // 1 out of a solid, -1 into it
    };
    bool m_areFacesLines = false; // then the borders of their triangles count alone
    bool m_mayShowInside = false; // the rep that is tested, through cuts
    bool m_hidesBacks = false;    // that rep, which isn't cut
    bool m_mayHoldEye = false;    // the same
    bool m_isVolume = false;      // that rep, cut or not
    bool m_hasWindow = false;     // one sees into that rep, among cuts
    std::vector<Crossing> m_crossings;
    const float* m_outward = nullptr; // of the triangle that is tested, where it knows
    zel::VisibleSpace m_box;          // of the support, in its main viewpoint
    zel::VisibleSpace m_faces;        // where its see-through plane leaves any; lines show through
    RepState m_rep = Tested;
    ZelMathPointf m_smallCenter;
    std::vector<Level> m_levels;
};

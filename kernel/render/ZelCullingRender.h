#pragma once

#include "kernel/render/DisplayListOpcode.h"
#include "kernel/render/RepRecords.h"
#include "kernel/render/ZelRepRender.h"

#include <optional>

class Zel3DBoundingGP;
class Zel3DRep;
class ZelPooledDisplayList;
struct ZelClippingPlaneRecord;
namespace zel {
class VisKeptSpace;
}

// The walk that records a frame: what can be seen of the reps goes into the display list of each viewpoint, sorted by
// how it must be drawn. It never makes child renders.
//
// The views stay in the frame of the scene; spheres are moved there by the composed matrix. Only what really needs the
// views in the frame of a part has them moved.
class ZelCullingRender : public ZelRepRender {
    ZEL_CLASS(ZelCullingRender, ZelRepRender)
    explicit ZelCullingRender(const ZelSupport& support);
    ~ZelCullingRender() override;

    void DisableDynamicElements() { m_leftOut |= Dynamics; }
    void DisableMarkerElements() { m_leftOut |= Markers; }
    void DisableLineicElements() { m_leftOut |= Lines; }
    void LeaveOutHidden() { m_hasOccluders = true; } // in the first main viewpoint
    void SetWidthAndHeight(float width, float height) { m_width = width, m_height = height, m_pixelScale = 1; }

    // --- The walk ---
    void DrawDialog(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    void BeginDraw(ZelViewpoint& viewpoint) override { BeginDraw(viewpoint, 0); }
    void BeginDraw(ZelViewpoint& viewpoint, unsigned int content) override;
    void EndDraw(ZelViewpoint& viewpoint) override;
    using ZelRepRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;

    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    ZelRender* PushMatrix(Zel3x3Matrix& matrix) override;
    void PopMatrix(ZelRender* child) override;
    int GetCurrentMatrix(Zel4x4Matrix& matrix) override;

    // --- Culling ---
    using ZelRepRender::IsDrawable;
    using ZelRepRender::IsInside;
    using ZelRepRender::IsToSmall;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsToSmall(const Zel3DBoundingSphere& sphere) override;
    int IsInside(const Zel3DBoundingSphere& sphere) override;
    bool GetWalkVolume(zel::WalkVolume& volume) override;
    int ComputeOcclusion(const Zel3DBoundingSphere& sphere); // 1: hidden behind the occluders that were drawn

    // --- Attributes decide which list an element goes to ---
    void InheritAttributes(ZelGraphicAttributeSet* set, int mode) override;
    void InheritElementType(int type, int mode) override; // forces a list below a rep; mode 2: by drawing order
    using ZelRepRender::SetCurrentAttribute;
    void SetCurrentAttribute(const ZelGraphicAttributeSet& set) override;
    using ZelRepRender::SetCurrentMaterial;
    void SetCurrentMaterial(ZelGraphicMaterial* material) override;
    // Whether a path only leads through scissors: then their outlines aren't part of it.
    class OutlineScope {
    public:
        OutlineScope(ZelRender& render, bool leadsThrough);
        ~OutlineScope();
        OutlineScope(const OutlineScope&) = delete;
        OutlineScope& operator=(const OutlineScope&) = delete;

    private:
        ZelCullingRender* const m_render; // null: another kind
        const bool m_outer;
    };
    // Drawing along a path leaves a list forced. What comes next goes where it would have gone without the path.
    class ForcedListScope {
    public:
        explicit ForcedListScope(ZelRender& render);
        ~ForcedListScope();
        ForcedListScope(const ForcedListScope&) = delete;
        ForcedListScope& operator=(const ForcedListScope&) = delete;

    private:
        ZelCullingRender* const m_render; // null: the render has no lists
        const int m_list, m_forced;
    };
    // Ends a primitive that was made and drawn for one walk: not before the lists that name it.
    static void Dispose(ZelRender& render, ZelGraphicPrimitive* primitive);
    bool DrawsHighlights() const { return m_forcedList == Forced && m_list == ZelVizElementTypes::Highlight; }
    virtual int IsMaterialInDLTranspart(ZelGraphicMaterial* material); // 1: it makes faces transparent
    ZelVizVertexBuffer* SetCurrentVertexBuffer(ZelVizVertexBuffer* buffer) override;
    void SetFurtive(int furtive) override;

    // --- Modes, recorded for the replay ---
    void SetPolygonOffset(int units) override;
    void SetPolygonMode(int mode) override;
    void SetColorMask(int mask) override;
    void SetClippingMode(int on) override;
    void SetAllElementInZMode(int on) override;
    void PushToleranceScale(float scale) override;
    void PopToleranceScale(float scale) override;
    void ActivateRefinement(unsigned int on) override;
    void SetQuality(float quality) override;
    void SetMultiThreadMode(int count) override;
    void DrawScissor(float* polygon, ZelGraphicAttributeSet& set) override;
    void EndDrawScissor() override;
    void AddClippingPlanes(float* record) override;
    void RemoveClippingPlanes(float* record) override;
    void AddClippingSections(l_ZelVisClippingSectionsFilter* filter) override;
    void RemoveClippingSections(l_ZelVisClippingSectionsFilter* filter) override;

    // --- What reps have recorded before ---
    void Share(std::shared_ptr<const zel::RepRecords> records); // as long as the display list needs them
    bool HasCuts() const { return !m_cuts.empty() || m_clippingPlaneCount > 0; }
    // Both answer false for what has to be visited. The first is needed only where there are cuts: else it would fetch
    // reps in vain. followsAnother: nothing was visited since the last one.
    bool BeginRepeat(ZelRep& part);
    bool Repeat(const zel::RepRecords& records, const zel::RepRecords::Rep& rep, const zel::EyePlace& eye,
                bool followsAnother);
    zel::EyePlace GetEye(); // in the frame of the walk

    // --- Primitives ---
#define ELEMENT(operation, argument, ...) void operation(argument) override;
#define FACE ELEMENT
#define VIEWED ELEMENT
#define VIEWED_IN_3D ELEMENT
#include "kernel/render/ZelElementTable.inl"
    using ZelRepRender::DrawPrimitiveSet, ZelRepRender::DrawZelVizUV3DLine, ZelRepRender::DrawZelVizUV3DEdge,
        ZelRepRender::DrawZelVizUV3DFace;
    void Draw3DEdges(Zel3DEdgeGP** edges, int count, int first) override;
    void DrawLightSource(Zel3DLightSourceGP& light) override;
    void Draw3DBufferedFace(Zel3DFaceGP& face, int reload) override;
    void DrawSurface(Zel3DBoundingGP& surface) override;
    void Draw3DMirror(Zel3DMirrorGP& mirror) override;
    void Draw3DCylinder(Zel3DCylinderGP& cylinder, int orientation) override;
    void Draw2DLine(Zel2DLineGP& line) override;
    void Draw2DArcCircle(Zel2DArcCircleGP& arc) override;
    void Draw2DArcEllipse(Zel2DArcEllipseGP& arc) override;
    void Draw2DGeometricText(Zel2DGeometricTextGP& text) override;

protected:
    void ApplyAttributes() override;
    void UpdateViews() override;
    void ReferenceChanged() override;
    bool IsCut() override { return GetOpening() != Opening::Whole; }
    Zel3DBoundingSphere InScene(const Zel3DBoundingSphere& sphere); // of a part; the views are those of the scene then

    // What can be left out
    enum Switch : unsigned int { Nothing = 0, Lines = 1, Markers = 2, Dynamics = 4, DynamicAreas = Dynamics | 8 };
    bool Records(Switch leftOutBy) const
    {
        return m_displayList && !(m_leftOut & leftOutBy) && !(m_leavesOutPlainReps && m_suppression > 0);
    }
    void Record(const void* element, zel::DisplayListOpcode opcode);
    // Whether what is recorded now lies among surfaces that only hide lines. What isn't one, though it may have the
    // look of one, goes among the lines.
    bool OnlyHidesLines() const;
    class AmongLines {
    public:
        AmongLines(ZelCullingRender& render, Switch leftOutBy);
        ~AmongLines() { m_render.m_list = m_list; }

    private:
        ZelCullingRender& m_render;
        const int m_list;
    };
    // All surfaces but mirrors; opcode: the one without a texture.
    virtual void RecordSurface(Zel3DBoundingGP& surface, const void* element, zel::DisplayListOpcode opcode);
    bool HasLinePattern(unsigned short& pattern) const;           // of the line-type font
    float GetPatternHeight() const { return 4 / Get2DScaling(); } // millimetres of the paper

    ZelPooledDisplayList* m_displayList = nullptr; // of the viewpoint being walked
    int m_list = 0;                                // where elements go

private:
    // A pushed matrix, and its product with those above. The matrix is the caller's, who keeps it until the pop.
    struct Level {
        Zel3DBoundingSphere InScene(const Zel3DBoundingSphere& sphere) const;
        const Zel4x4Matrix* matrix;
        const Zel3x3Matrix* matrix2D; // instead, in a drawing
        float m[4][3];
        float scaling;      // isotropic
        float growth;       // of radii: the largest, in any direction
        float screenGrowth; // of what has a size on the screen
        unsigned int place; // its number among all matrices of the walk
    };
    // What filters cut away, in the frame of the given level: planes, sections or, without either, unknown.
    struct Cut {
        size_t level;
        const ZelClippingPlaneRecord* planes;
        std::shared_ptr<const zel::VisKeptSpace> sections;
        bool Spares(const Zel3DBoundingSphere& sphere) const;
        bool Removes(const Zel3DBoundingSphere& sphere) const; // surely: but for planes, which cost little
    };
    // What cuts do to a part. Sections fill the solids that they cut; planes let one see into them.
    enum class Opening { Whole, Filled, Hollow, Gone };
    enum ForcedList { Free, Forced, ByOrder };

    bool IsAlongPath() const; // what comes is lit up, or meant alone
    void SetPart(ZelRep* part);
    void BeginCut(Cut cut);
    void EndCut();
    bool GetPartSphere(Zel3DBoundingSphere& sphere) const; // in its own frame; false: it is unknown
    Opening FindOpening() const;
    Opening GetOpening();
    zel::CutSolid DescribeSolid() const;
    void RecordSolid();
    void RecordBesideCuts(const void* element, zel::DisplayListOpcode opcode); // what solids need there
    void UseSceneViews();
    bool MayRepeat() const;
    bool IsStored(const zel::RepRecords& records, const zel::RepRecords::Rep& rep);
    int PushPlace(const zel::RepRecords& records, int place); // answers how many matrices
    void Repeat(const zel::RepRecords::Element& element);
    void PushLevel(const Zel4x4Matrix& matrix);
    void ShowOcclusion(const Zel3DBoundingSphere& sphere);

    void Draw2DArc(Zel2DArcEllipseGP& arc, zel::DisplayListOpcode opcode);
    float Get2DScaling() const;
    bool GetFiniteLineByClipping(const Zel2DLineGP& line, double period, double side, float* ends); // false: unseen

    bool In2DMode() const;
    bool ShowsOpaque() const;
    int ChooseList(const ZelGraphicAttributeSet& set);
    int ChooseFaceList(const ZelGraphicAttributeSet& set);
    bool IsSeenInto();                                     // the part, when it is a solid
    void TakeAttribute(const ZelGraphicAttributeSet& set); // for the list that was chosen
    void RecordFace(Zel3DBoundingGP& face, const void* element, zel::DisplayListOpcode opcode)
    {
        RecordSurface(face, element, opcode);
    }
    void RecordFace(ZelViz3DFace* face, const void* element, zel::DisplayListOpcode opcode);
    void RecordViewed(const void* element, zel::DisplayListOpcode opcode);
    zel::DisplayListOpcode WithTexture(zel::DisplayListOpcode plain, Zel3DBoundingGP& face);
    zel::DisplayListOpcode WithTexture(zel::DisplayListOpcode plain, ZelViz3DFace* face);
    zel::DisplayListOpcode WithTexture(zel::DisplayListOpcode plain, bool hasCoordinates);
    template<class Append> void ForBracketLists(Append append);
    void WriteSections(l_ZelVisClippingSectionsFilter* filter, zel::DisplayListOpcode opcode);

    std::vector<Level> m_levels;
    struct ScissorBorder {
        Zel2DLineGP* line; // the display list's; null: it isn't drawn
        ZelGraphicAttributeSet look;
    };
    std::vector<ScissorBorder> m_scissorBorders; // of those that are open
    bool m_leavesOutBorders = false;
    // The views of the scene while the current ones are those of a part, and the place that these belong to.
    ZelRef<ZelViewpoint> m_sceneViewpoint;
    ZelRef<ZelViewport> m_sceneViewport;
    unsigned int m_lastPlace = 0, m_viewsPlace = 0; // 0: the scene

    ForcedList m_forcedList = Free;
    std::vector<Cut> m_cuts;
    Zel3DRep* m_part = nullptr;       // being visited; null behind its children
    size_t m_partLevel = 0;           // the frame that it stands in
    std::optional<Opening> m_opening; // of that part, once it was asked for
    std::optional<bool> m_isSeenInto; // the same
    bool m_isNewSolid = false;        // none of its faces was recorded below the present cuts
    zel::CutSolid* m_solid = nullptr; // that part, as long as its faces have one colour
    const bool m_leavesOutPlainReps;  // draws only those that don't keep their attributes, in the main view
    bool m_hasOccluders = false;      // the next main viewpoint
    bool m_leavesOutHidden = false;   // in this one
    int m_suppression = 0;            // above 0: nothing is recorded
    float m_near = 1, m_far = 1;
    unsigned int m_ownViewMode = 0;
    ZelRep* m_viewModeRep = nullptr;  // imposes its view mode on what lies below
    bool m_wires = false;             // that mode shows faces as wires
    bool m_atBag = false;             // the rep being visited can have children
    unsigned int m_leftOut = Nothing; // switches
    uint16_t m_storageFrame = 0;      // of the driver's storages; 0: not asked yet
};

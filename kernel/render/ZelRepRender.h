#pragma once

#include "kernel/filters/ZelVisFilter.h"
#include "kernel/render/ZelRender.h"

#include <array>
#include <memory>
#include <vector>

class ZelVisFiltersStack;
class l_ZelVisClippingSectionsFilter;
class ZelVisPLMRenderingStyleManager;
namespace zel {
class TextureMark;
}

// A render that walks the reps of viewpoints: it leaves out the filtered ones, and opens around each rep what the rep
// asks for (a scissor, a rendering style, a material, its inherited attributes) and closes it behind.
class ZelRepRender : public ZelRender {
    ZEL_CLASS(ZelRepRender, ZelRender)
    explicit ZelRepRender(const ZelSupport& support);
    ZelRepRender(const ZelRepRender& parent);
    ~ZelRepRender() override;

    // --- The walk. Every list ends at its first null entry ---
    void Draw(list<ZelViewpoint>& viewpoints, int mode, float value) override; // the reps, then the highlighted ones
    void DrawFurtive(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    void DrawDialog(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    void DrawViewpoint(ZelViewpoint* viewpoint);
    void DrawFurtiveViewpoint(ZelViewpoint* viewpoint);
    void DrawFurtiveReps(ZelViewpoint& viewpoint, list<ZelRep>* reps);
    void BeginDraw(ZelViewpoint& viewpoint) override;
    virtual void BeginDraw(ZelViewpoint& viewpoint, unsigned int content); // 0 main and dialog reps, 1 furtive ones
    void EndDraw(ZelViewpoint& viewpoint) override;
    void DisableMain3DHighlight() { m_withoutMainHighlight = true; } // somebody else draws it
    void ChangeCurrentMaterial(ZelGraphicMaterial* material, ZelRep&) { SetCurrentMaterial(material); }

    using ZelRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;

    // --- Filters. One byte for each layer from 0 to 1023; those that aren't 0 hide the reps of their layer ---
    int FilterRepresentation(ZelRep& rep) override;
    int EndFilterRepresentation(ZelRep& rep) override;
    void PushFilter(ZelVisFilter* filter) override;
    void PopFilter(ZelVisFilter* filter) override;
    void SetLayersFilter(const unsigned char* mask);
    void AddFilterForMainViewpoints(ZelVisFilter* filter); // in force in every main 3D viewpoint

    // The drawing order of references inside references, for 2D. Drawings show what has a higher order over the rest.
    void PushReference() override;
    void PopReference() override;

    // --- Planes and sections that filters put around what lies below them ---
    virtual void AddClippingPlanes(float* /*record*/) {} // a ZelClippingPlaneRecord
    virtual void RemoveClippingPlanes(float* /*record*/) {}
    virtual void AddClippingSections(l_ZelVisClippingSectionsFilter*) {}
    virtual void RemoveClippingSections(l_ZelVisClippingSectionsFilter*) {}

    // --- For reps and primitives that cull their details against the support's box ---
    static ZelRepRender* GetBoxRender(ZelRender* render); // null for a render that doesn't draw in a box
    using ZelRender::IsDrawable;
    virtual int IsOutside(float x, float y, float z); // of the view
    virtual int IsDrawable(float x, float y, float z) { return !IsOutside(x, y, z); }
    int IsAnyDrawable(const float* points, int count);
    // Against the support's box; 0 without one. The arguments are those of ZelBoxClash.
    virtual int CheckTriangleVersusBox(const float* triangle, Zel4x4Matrix* matrix, float tolerance);
    virtual int CheckTriangleStripVersusBox(const float* vertices, int count, const void* indices, int width,
                                            Zel4x4Matrix* matrix, float tolerance);
    virtual int CheckTriangleFanVersusBox(const float* vertices, int count, const void* indices, int width,
                                          Zel4x4Matrix* matrix, float tolerance);
    virtual int CheckPolylineVersusBox(const float* vertices, int count, int open, const void* indices, int width,
                                       int indexFactor, Zel4x4Matrix* matrix, float tolerance);
    // The matrix for these, valid up to the next call: the box stands in the scene. Null when none is in force.
    Zel4x4Matrix* GetWayIntoBox();

protected:
    void DrawReps(list<ZelRep>* reps);                                 // with their bounds brought up to date
    void DrawRepsInFront(list<ZelRep>* reps, ZelViewpoint& viewpoint); // of a drawing, whatever their order
    // Whether nothing is in force that looks at each single rep: a filter or a rendering style.
    bool TreatsAllAlike() const;
    // The last change of what texture coordinates follow from here; 0: nobody makes any.
    unsigned int GetTextureChange() const;

    size_t GetMaterialDepth() const { return m_materials.size(); } // how many reps above have one in force
    bool HasMaterialAbove() const { return m_materialLevel != 0; } // which reps of inheritance 1 make room for

    virtual void ReferenceChanged() {} // the last one is in force

    int m_2DOrder = 4; // of the attributes in force
    std::vector<int> m_references{0};

private:
    // What DrawRepresentation has opened, for EndDrawRepresentation.
    struct Cookie {
        unsigned int brackets : 20;
        unsigned int materialLevel : 2;
        unsigned int filtered : 1;
        unsigned int hasMaterial : 1;
        unsigned int hasChange : 1; // later than those above the rep
        unsigned int draws : 1;
        unsigned int unused : 6;
        unsigned int textureChange; // the last one above it
    };
    // What the outermost rendering style has put aside.
    struct Style {
        ZelVisPLMRenderingStyleManager* manager = nullptr; // in use as long as the style is read
        int nesting = 0;
        bool hasMaterial = false;
        zel::ForcedAttributes forced;
    };
    class TransparentScene;
    struct Box;

    void BeginStyle(ZelRep& rep);
    void EndStyle();
    void BeginMaterial(ZelGraphicMaterial* material);
    void EndMaterial();
    void UpdateTextures(ZelRep& rep, zel::TextureMark& mark);
    void PrepareBox();

    std::vector<ZelGraphicMaterial*> m_materials; // put aside by materials further in, with a reference each
    int m_materialLevel = 0;                      // how strongly the material in force holds below
    unsigned int m_textureChange = 1;             // the last one of this rep and those above it
    Style m_style;
    bool m_withoutMainHighlight = false;

    using LayerMask = std::array<unsigned char, 1024>;
    std::shared_ptr<const LayerMask> m_layerMask; // shared with child renders; null: it hides nothing
    ZelRef<ZelVisFiltersStack> m_filters;         // shared with child renders
    std::vector<ZelRef<ZelVisFilter>> m_mainViewpointFilters;
    std::unique_ptr<Box> m_box;
};

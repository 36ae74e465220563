// A render that notes what reps hand to it, for tests that compare such a record with a text.
#pragma once

#include "kernel/render/ZelRender.h"

#include <functional>
#include <map>
#include <memory>
#include <string>

class ZelGraphicPrimitive;

// Primitives are written by the names that the test gave them, or else by their class; topics that the test doesn't ask
// for stay out. In the example a bag with a matrix draws a face, then an edge in the list of hidden edges:
//     "bag{ matrix( [255 1 1 0]face list7 edge -list7 ) }"
class RecordingRender : public ZelRender {
public:
    enum Topic : unsigned {
        Primitives = 1, // always in the record
        Attributes = 2, // [colour or #rgba, line type, thickness, geometry kind] before a primitive that has new ones
        Lists = 4,      // list7 and -list7; also polygons1 for polygon modes, and instances
        Brackets = 8,   // inherit:0x4
        Reps = 16,      // bag{ }, and bag!{ } when its shading was refused
        Matrices = 32,
        Inside = 64
    };
    // What the render answers; a child render for what lies below a matrix answers the same.
    struct Answers {
        std::function<bool(const ZelGraphicAttributeSet&)> acceptsAttributes;
        std::function<bool(int element)> acceptsElement;
        std::function<bool(const Zel3DBoundingSphere&)> seesSphere;
        std::function<bool(ZelRep&)> acceptsRep;
        bool isInside = false, isTooSmall = false, hasMatrices = true;
        int levelOfDetail = 0;
    };

    RecordingRender(const ZelSupport& support, unsigned int topics, unsigned int viewMode);
    RecordingRender(const RecordingRender& parent); // goes on with the same record
    Answers& GetAnswers() { return m_shared->answers; }
    void Name(const void* object, std::string name) { m_shared->names[object] = std::move(name); }
    std::string Take(); // the record so far; a new one starts
    void Note(const std::string& word);

    void SetPicking(int on) { m_picking = on; }
    void SetFurtive(int furtive) override { m_furtive = furtive; }
    void SetMultiThreadMode(int threads) override { m_multiThreadMode = short(threads); }

    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    ZelRender* PushMatrix(Zel3x3Matrix& matrix) override;
    void PopMatrix(ZelRender* child) override;
    using ZelRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;
    void AddInstance(ZelRep* rep) override;

    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, const ZelRep& rep) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, int flag) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, int element, int reserved) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements, int reserved) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set) override;
    int IsDrawable(int element) override;
    int IsDrawable(const list<int>& elements) override;
    int IsToSmall(const Zel3DBoundingSphere&) override { return GetAnswers().isTooSmall; }
    int IsToSmall(const Zel2DBoundingBox&) override { return GetAnswers().isTooSmall; }
    int IsInside(const Zel3DBoundingSphere&) override { return GetAnswers().isInside; }
    int IsInside(const Zel2DBoundingBox&) override { return GetAnswers().isInside; }
    int Get3DLODNumber(const Zel3DBoundingSphere&, int, const float*) override { return GetAnswers().levelOfDetail; }

    void InheritAttributes(ZelGraphicAttributeSet* set, int mode) override;
    void InheritElementType(int type, int mode) override;
    void SetPolygonMode(int mode) override;
    void SetInside(int inside) override;

    void Draw3DMarker(Zel3DMarkerGP& marker) override;
    void Draw3DLine(Zel3DLineGP& line) override;
    void Draw3DIndexedLine(Zel3DIndexedLineGP& line) override;
    void Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO& line) override;
    void Draw3DEdge(Zel3DEdgeGP& edge) override;
    void DrawLightSource(Zel3DLightSourceGP& light) override;
    void DrawSurface(Zel3DBoundingGP& surface) override;
    void Draw3DBufferedFace(Zel3DFaceGP& face, int reload) override;
    void DrawDynamicGP(ZelDynamicGP& primitive) override;
    void DrawZelViz3DFace(ZelViz3DFace* face) override;
    void DrawZelViz3DEdge(ZelViz3DEdge* edge) override;
    void DrawZelViz3DMarker(ZelViz3DMarker* marker) override;
    using ZelRender::DrawPrimitiveSet;
    void DrawPrimitiveSet(ZelVizPrimitiveSet* set) override; // set(face face)

private:
    struct Shared {
        std::string record;
        std::map<const void*, std::string> names;
        Answers answers;
        ZelGraphicAttributeSet shownAttributes;
    };
    ZelRender* Descend();

    bool Has(Topic topic) const { return (m_topics & topic) != 0; }
    std::string GetName(const void* object, const char* className) const;
    void NotePrimitive(const ZelGraphicPrimitive& primitive, const char* how = "");
    void NoteWithAttributes(const std::string& word);
    bool Accept(const ZelGraphicAttributeSet& set, bool visible = true);

    std::shared_ptr<Shared> m_shared;
    const unsigned int m_topics;
};

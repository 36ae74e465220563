// A rep that lives in one vertex buffer: what it hands to renders, and its exploded geometry.
#include "kernel/core/ZelViewMode.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>

namespace {
ZelGraphicAttributeSet Color(unsigned int red, unsigned int green, unsigned int blue)
{
    ZelGraphicAttributeSet set;
    set.SetColorRGBA(red, green, blue, 255);
    return set;
}

class RepWithLODs : public ZelVizVertexBufferRep {
public:
    using ZelVizVertexBufferRep::SetLODs;
    using ZelVizVertexBufferRep::ZelVizVertexBufferRep;
    bool IsNumberedAsSolid() const override { return isNumberedAsSolid; }
    bool isNumberedAsSolid = false;
};

class VertexBufferRep : public testing::Test {
protected:
    // One attribute set for all primitives, or one for each.
    ZelVizPrimitiveSet* AddSet(ZelVizGeomType kind, const std::vector<ZelVizPrimitive*>& primitives,
                               const std::vector<ZelGraphicAttributeSet>& attributes)
    {
        const auto count = unsigned(primitives.size());
        auto** array = new ZelVizPrimitive*[count];
        std::copy(primitives.begin(), primitives.end(), array);
        if (attributes.size() == 1) {
            sets.push_back(new ZelVizSimplePrimitiveSet(count, array, &attributes[0], kind, 0));
        } else {
            auto* each = new ZelGraphicAttributeSet[count];
            std::copy(attributes.begin(), attributes.end(), each);
            sets.push_back(new ZelVizExtendedPrimitiveSet(count, array, each, kind, 0));
        }
        return sets.back();
    }
    ZelVizPrimitive* Named(ZelVizPrimitive* primitive, const std::string& name)
    {
        names[primitive] = name;
        return primitive;
    }
    ZelVizPrimitive* Face(const std::string& name, const float* normal = nullptr, unsigned int size = 1)
    {
        const unsigned int triangle[] = {0, 3 * size, 6 * size};
        return Named(new ZelViz3DFace(triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, normal), name);
    }
    ZelVizPrimitive* Edge(const std::string& name)
    {
        const unsigned int indices[] = {0, 3};
        return Named(new ZelViz3DEdge(indices, 2, 0, 1), name);
    }
    ZelVizPrimitive* Marker(const std::string& name)
    {
        const float point[] = {0, 0, 0};
        return Named(new ZelViz3DMarker(point, 1, ZelSymbolType(8), 1), name);
    }
    void MakeRep()
    {
        auto** array = static_cast<ZelVizPrimitiveSet**>(std::malloc(sets.size() * sizeof(ZelVizPrimitiveSet*)));
        std::copy(sets.begin(), sets.end(), array);
        rep = std::make_unique<RepWithLODs>(buffer, unsigned(sets.size()), array);
        rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0));
    }
    RecordingRender MakeRender(unsigned int viewMode, unsigned int topics = 0)
    {
        RecordingRender render(support, topics, viewMode);
        for (const auto& [primitive, name] : names) render.Name(primitive, name);
        return render;
    }
    std::string Draw(unsigned int viewMode, unsigned int topics = 0)
    {
        RecordingRender render = MakeRender(viewMode, topics);
        rep->DrawShading(render, 0);
        return render.Take();
    }
    ~VertexBufferRep() override { buffer->Release(); }

    static constexpr float vertices[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 4, 0, 0, 0, 4, 0};
    static constexpr float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    ZelVizVertexBuffer* buffer = new ZelVizOptimizedVertexBuffer(5, 3, vertices, normals, nullptr, 0, nullptr, nullptr);
    std::vector<ZelVizPrimitiveSet*> sets;
    std::map<ZelVizPrimitive*, std::string> names;
    std::unique_ptr<RepWithLODs> rep;
};

constexpr unsigned int shaded = ZelViewFaces, edgesOnly = ZelViewEdges, both = ZelViewDefault;
}

TEST_F(VertexBufferRep, ThePickedNumberDrawsThePickedPrimitive)
{
    const ZelGraphicAttributeSet set;
    AddSet(ZelGeomMarkers, {Marker("m0"), Marker("m1")}, {set});
    AddSet(ZelGeomRepEdges, {Edge("e0"), nullptr, Edge("e1")}, {set});
    AddSet(ZelGeomFaces, {Face("f0"), nullptr, Face("f1")}, {set, set, set});
    AddSet(ZelGeomOthers, {Marker("o0"), Edge("o1")}, {set, set});
    sets.push_back(nullptr);
    AddSet(ZelGeomSmoothEdges, {Edge("s0")}, {set});
    AddSet(ZelGeomPoints, {Marker("p0")}, {set});
    AddSet(ZelGeomCurves, {Edge("c0"), Edge("c1")}, {set, set});
    MakeRep();

    const unsigned int modes[] = {shaded,
                                  edgesOnly,
                                  both,
                                  0,
                                  shaded | ZelViewHiddenEdges,
                                  both | ZelViewHiddenEdges,
                                  both | ZelViewSmoothEdgesSecond,
                                  both | ZelViewHiddenLineRemoval};
    // In the order of drawing, and as the solid that a proxy stands for has them.
    using Numbers = std::map<int, std::string>;
    const Numbers drawn = {{0, "f0"}, {2, "f1"}, {3, "e0"},  {5, "e1"},  {6, "s0"},  {7, "c0"},
                           {8, "c1"}, {9, "m0"}, {10, "m1"}, {11, "p0"}, {12, "o0"}, {13, "o1"}};
    const Numbers asSolid = {{0, "f0"}, {2, "f1"}, {3, "e0"},  {5, "e1"},  {6, "s0"},  {7, "p0"},
                             {8, "m0"}, {9, "m1"}, {10, "c0"}, {11, "c1"}, {12, "o0"}, {13, "o1"}};
    for (const Numbers& expected : {drawn, asSolid}) {
        rep->isNumberedAsSolid = expected == asSolid;
        Numbers everything;
        for (const unsigned int mode : modes) {
            RecordingRender picking = MakeRender(mode);
            picking.SetPicking(1);
            std::map<int, std::string> picked;
            int last = -1;
            picking.GetAnswers().acceptsElement = [&](int element) {
                if (last >= 0) picked[last] += picking.Take();
                last = element;
                return true;
            };
            rep->DrawShading(picking, 0);
            picked[last] += picking.Take();
            everything.insert(picked.begin(), picked.end());

            for (const auto& [element, name] : picked) {
                SCOPED_TRACE(testing::Message() << "mode " << mode << " element " << element);
                ZelVizGeomType kind;
                const std::string once = name.substr(0, 2); // hidden edges are drawn a second time
                EXPECT_TRUE(name == once || name == once + once);
                EXPECT_EQ(names[rep->GetSubElement(unsigned(element), kind)], once);
                for (const int furtive : {0, 1})
                    for (const int pick : {0, 1}) {
                        ZelRepPath path;
                        list<int> elements;
                        int number = element;
                        elements.Append(&number);
                        path.SetSubElementList(elements);
                        path.SetFurtive(furtive);
                        RecordingRender render = MakeRender(mode);
                        render.SetPicking(pick);
                        rep->DrawPath(render, 0, path);
                        EXPECT_EQ(render.Take(), once);
                        EXPECT_EQ(render.GetViewModeWord(), mode);
                    }
            }
        }
        for (auto& [element, name] : everything) name = name.substr(0, 2);
        EXPECT_EQ(everything, expected);
    }
}

TEST_F(VertexBufferRep, ViewModesChooseWhatIsDrawn)
{
    const ZelGraphicAttributeSet set;
    AddSet(ZelGeomFaces, {Face("f0"), Face("f1")}, {set, set});
    AddSet(ZelGeomMarkers, {Marker("m")}, {set});
    AddSet(ZelGeomPoints, {Marker("p")}, {set});
    MakeRep();
    EXPECT_EQ(Draw(shaded), "f0 f1");
    EXPECT_EQ(Draw(edgesOnly, RecordingRender::Lists), "list6 polygons1 f0 f1 polygons0 -list47 set( p )");
    EXPECT_EQ(Draw(0), "");

    ZelGraphicAttributeSet ofEdges;
    ofEdges.SetGeometryKind(ZelKindEdge);
    AddSet(ZelGeomRepEdges, {Edge("e")}, {ofEdges});
    AddSet(ZelGeomCurves, {Edge("c")}, {set});
    // The same sets in a new rep.
    sets.erase(sets.begin(), sets.end() - 2);
    AddSet(ZelGeomFaces, {Face("f")}, {set});
    MakeRep();
    EXPECT_EQ(Draw(shaded), "set( f ) set( c )");
    EXPECT_EQ(Draw(edgesOnly), "set( e ) set( c )");
    EXPECT_EQ(Draw(both | ZelViewHiddenEdges, RecordingRender::Lists),
              "set( f ) set( e ) list7 e -list7 set( c ) list7 c -list7");
    EXPECT_EQ(Draw(ZelViewHiddenEdges, RecordingRender::Attributes),
              "[253 2 1 0]e [253 1 0 0]set( c ) [253 2 1 0]c"); // without depths, so that picks find them
}

TEST_F(VertexBufferRep, ASolidWithATransparentFaceShowsItsInside)
{
    ZelGraphicAttributeSet opaque, transparent;
    opaque.SetGeometryKind(ZelKindVolume);
    transparent = opaque;
    transparent.SetTransparentMode(1);
    AddSet(ZelGeomFaces, {Face("a"), Face("b"), Face("c")}, {opaque, transparent, opaque});
    MakeRep();
    EXPECT_EQ(Draw(shaded, RecordingRender::Attributes), "[253 1 0 2]a [253 1 0 3]b [253 1 0 2]c");
}

TEST_F(VertexBufferRep, EdgesTakeTheirColourFromTheirRepOrItsFaces)
{
    ZelGraphicAttributeSet black, red = Color(200, 0, 0), own = Color(200, 101, 0);
    black.SetColor(ZelColorBlack);
    red.SetThickness(3);
    // The large face decides, not the two small ones.
    AddSet(ZelGeomFaces, {Face("s"), Face("l", nullptr, 2), Face("t")},
           {Color(1, 2, 3), Color(10, 20, 31), Color(1, 2, 3)});
    AddSet(ZelGeomRepEdges, {Edge("e")}, {red});
    MakeRep();
    EXPECT_EQ(*rep->DominantAttribute(), Color(10, 20, 31));

    const struct {
        const char* what;
        const ZelGraphicAttributeSet* own;
        ZelVizGeomType kind;
        unsigned int mode;
        unsigned int rgba;
        int thickness;
    } cases[] = {
        {"its own", &own, ZelGeomBorderEdges, both, 0xC86500FF, 0},
        {"of the rep", &black, ZelGeomBorderEdges, both, 0xC80000FF, 0},
        {"of the faces without them", &black, ZelGeomBorderEdges, edgesOnly, 0x0A141FFF, 0},
        {"of the faces with hidden lines", &black, ZelGeomBorderEdges, both | ZelViewHiddenLineRemoval, 0x0A141FFF, 0},
        {"without attributes", nullptr, ZelGeomBorderEdges, both, 0xC80000FF, 3},
        {"inner edges are darker", &own, ZelGeomInnerEdges, both, 0x643200FF, 0},
        {"smooth edges are mixed", &own, ZelGeomSmoothEdges, both | ZelViewSmoothEdgesFirst, 0x693C0FFF, 0},
        {"or not", &own, ZelGeomSmoothEdges, both, 0xC86500FF, 0}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        RecordingRender render = MakeRender(test.mode);
        ZelGraphicAttributeSet look;
        rep->GetEdgeAttribute(test.own, test.kind, render, look);
        EXPECT_EQ(look.GetColor(), ZelColorTrueColor);
        EXPECT_EQ(look.rgba, test.rgba);
        EXPECT_EQ(look.GetThickness(), test.thickness);
    }
}

TEST_F(VertexBufferRep, LevelsOfDetailReplaceTheFaces)
{
    AddSet(ZelGeomFaces, {Face("f0"), Face("f1")}, {ZelGraphicAttributeSet()});
    AddSet(ZelGeomRepEdges, {Edge("e0")}, {ZelGraphicAttributeSet()});
    MakeRep();
    rep->SetSag(0.5f);
    rep->SetLODs({{Face("l1"), Color(1, 1, 1), 1}, {Face("l2"), Color(2, 2, 2), 2}}, true);
    EXPECT_EQ(rep->GetSag(), 0.5f);

    for (const auto& [level, drawn] :
         {std::pair(0, "set( f0 f1 ) set( e0 )"), {1, "l1 set( e0 )"}, {2, "l2 set( e0 )"}}) {
        RecordingRender render = MakeRender(both);
        render.GetAnswers().levelOfDetail = level;
        rep->DrawShading(render, 0);
        EXPECT_EQ(render.Take(), drawn);
    }
}

// --- Exploded geometry ---

namespace {
using Corner = std::array<float, 5>; // a position, and the UV that came with it

std::vector<Corner> CornersOf(ZelVizVertexBufferRep& rep, unsigned int face)
{
    std::vector<Corner> corners;
    ZelVizVertexBuffer& buffer = *rep.GetVertexBuffer();
    auto* topology = static_cast<ZelViz3DFace*>(rep.FindPrimitiveSet(ZelGeomFaces)->GetPrimitive(face));
    topology->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        for (const unsigned int offset : {a, b, c}) {
            const float *position = buffer.GetVertices() + offset, *uv = buffer.GetUV() + offset / 3 * 2;
            corners.push_back({position[0], position[1], position[2], uv[0], uv[1]});
        }
    });
    return corners;
}
}

TEST_F(VertexBufferRep, ExplodedFacesKeepTheirTrianglesAndGetTheirNormals)
{
    std::mt19937 random(3);
    const unsigned int vertexCount = 80, faceCount = 40;
    std::vector<float> positions(3 * vertexCount), uv(2 * vertexCount), someNormals(3 * 50, 0.5f);
    for (std::vector<float>* array : {&positions, &uv})
        for (float& value : *array) value = float(random() % 1000);
    ZelRef<ZelVizVertexBuffer> shared = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer(
        vertexCount, 50, positions.data(), someNormals.data(), nullptr, 0, uv.data(), nullptr));

    std::vector<ZelVizPrimitive*> faces;
    for (unsigned int f = 0; f < faceCount; ++f) {
        std::vector<unsigned int> indices(12);
        for (unsigned int& index : indices) index = random() % vertexCount;
        const unsigned int size = 3 + random() % 4, normalSign = f % 3;
        const float normal[] = {0, 0, normalSign == 1 ? 1.f : -1.f};
        // Two triangles, and a strip that uses their vertices too; packed in one byte.
        std::vector<unsigned char> packed(indices.begin(), indices.end());
        faces.push_back(new ZelViz3DFace(packed.data(), 2, packed.data() + 3, 1, &size, nullptr, 0, nullptr, 0,
                                         normalSign ? normal : nullptr, 1));
    }
    faces.push_back(nullptr);
    ZelVizPrimitiveSet* set = AddSet(ZelGeomFaces, faces, {ZelGraphicAttributeSet()});
    buffer->Release();
    buffer = shared.Get();
    buffer->AddRef();

    // The faces may belong to somebody else, who goes on using them.
    std::vector<std::unique_ptr<ZelViz3DFace>> others;
    for (ZelVizPrimitive* face : faces)
        if (face) others.emplace_back(static_cast<ZelViz3DFace*>(face));
    set->SetOwnsPrimitives(false);
    MakeRep();
    const unsigned int largest = others[1]->GetMaxIndex();

    std::vector<std::vector<Corner>> before;
    for (unsigned int f = 0; f < faceCount; ++f) before.push_back(CornersOf(*rep, f));
    ZelMappingOperator mapping;
    rep->UpdateTextureCoordinates(&mapping);
    ZelVizVertexBuffer* const exploded = rep->GetVertexBuffer();
    ASSERT_NE(exploded, shared.Get());
    EXPECT_EQ(shared->GetRefCount(), 2u) << "the test's";
    EXPECT_EQ(others[1]->GetMaxIndex(), largest);
    EXPECT_EQ(shared->GetTextures(), nullptr);

    std::vector<int> user(exploded->GetNumberOfVertices(), -1);
    for (unsigned int f = 0; f < faceCount; ++f) {
        EXPECT_EQ(CornersOf(*rep, f), before[f]) << f;
        auto* face = static_cast<ZelViz3DFace*>(set->GetPrimitive(f));
        const float* const normal = face->GetNormal();
        face->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            for (const unsigned int offset : {a, b, c}) {
                ASSERT_LT(offset / 3, exploded->GetNumberOfNormals());
                if (!normal) {
                    EXPECT_LT(offset / 3, vertexCount);
                    continue;
                }
                EXPECT_EQ(exploded->GetNormals()[offset + 2], normal[2]);
                int& owner = user[offset / 3];
                EXPECT_TRUE(owner == -1 || owner == int(f)) << "two faces share a vertex";
                owner = int(f);
            }
        });
    }
    EXPECT_EQ(std::count(user.begin() + vertexCount, user.end(), -1), 0) << "vertices that nobody uses";
    EXPECT_GT(*std::max_element(exploded->GetTextures(), exploded->GetTextures() + 3 * vertexCount), 0);

    EXPECT_EQ(rep->Explode(), S_OK);
    EXPECT_EQ(rep->GetVertexBuffer(), exploded) << "it explodes once";
}

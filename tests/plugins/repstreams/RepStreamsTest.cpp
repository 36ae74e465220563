// Reps of all classes, written and read back.
#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/refinement/ZelKVRefinementEngine.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/uv/ZelUVCone.h"
#include "kernel/uv/ZelUVCylinder.h"
#include "kernel/uv/ZelUVLine.h"
#include "kernel/uv/ZelUVPlane.h"
#include "kernel/uv/ZelUVSphere.h"
#include "kernel/uv/ZelUVTore.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/CurvedSolids.h"
#include "tests/support/LibraryClasses.h"

#include <algorithm>
#include <cstdlib>
#include <random>
#include <set>
#include <sstream>
#include <string_view>
#include <typeindex>

#include <gtest/gtest.h>

using namespace zel;

namespace {
ZelRep* Read(std::string bytes, bool* isDamaged = nullptr)
{
    ZelStreamer stream(bytes.data(), int(bytes.size()));
    ZelRep* rep = ZelUnStreamRep(stream);
    if (isDamaged) *isDamaged = stream.IsCorrupted();
    return rep;
}

struct Watcher : Zel3DBagRep {
    void ForgetKept(const ZelRep*) override { ++changes; }
    int changes = 0;
};

TEST(RepStreams, AnyRepComesBackEqual)
{
    Watcher watcher;
    for (const SampleRep& sample : GetSampleReps()) {
        SCOPED_TRACE(sample.className);
        ZelRep* written = sample.make();
        EXPECT_STREQ(written->IsA(), sample.className);
        const std::string drawing = GetDrawing(*written); // bags compute their bounds
        written->AddParent(watcher);
        written->MarkKept();
        watcher.changes = 0;
        int result = -1;
        const std::string bytes = GetBytes(*written, &result);
        EXPECT_EQ(result, S_OK);
        EXPECT_EQ(watcher.changes, 0) << "frames may draw it meanwhile";
        written->ZelRep::RemoveParent(watcher);
        bool isDamaged = true;
        ZelRep* read = Read(bytes, &isDamaged);
        ASSERT_TRUE(read);
        EXPECT_FALSE(isDamaged);
        EXPECT_TRUE(typeid(*read) == typeid(*written));
        EXPECT_EQ(GetDrawing(*read), drawing);
        EXPECT_TRUE(GetBytes(*read) == bytes);
        read->Destroy();
        written->Destroy();
    }
}

Zel3DFaceGP* MakeTriangle(float size)
{
    const float corners[] = {0, 0, 0, size, 0, 0, 0, size, 0};
    const int triangle[] = {0, 3, 6};
    return new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                           ZelCopyVertices, nullptr);
}

TEST(RepStreams, ChangesMeanTheSameAfterReading)
{
    constexpr float nowhere[] = {0, 0};
    const auto grow = [](ZelRep& rep) {
        static_cast<ZelSurfacicRep&>(rep).AddGeomFace(MakeTriangle(200), new ZelGraphicAttributeSet);
        static_cast<ZelSurfacicRep&>(rep).GetBoundingElement();
    };
    const auto makeSolid = [] {
        auto* const solid = new ZelSurfacicRep;
        solid->AddGeomFace(MakeTriangle(20), new ZelGraphicAttributeSet);
        return solid;
    };
    const struct {
        const char* name;
        std::function<ZelRep*()> make;
        std::function<void(ZelRep&)> change;
    } cases[] = {
        {"a solid grows", makeSolid, grow},
        {"a solid grows whose bounds somebody has given",
         [&] {
             ZelSurfacicRep* const solid = makeSolid();
             solid->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 50, 0));
             return solid;
         },
         grow},
        {"a symbol moves", [] { return new Zel2DSymbolRep(ZelMathPoint2Df(1, 2), 7, FILLED_SQUARE, 1); },
         [](ZelRep& rep) { static_cast<Zel2DSymbolRep&>(rep).Modify(ZelMathPoint2Df(50, 60)); }},
        {"the bounds of a note stay",
         [&] {
             auto* const note =
                 new Zel2DAnnotationTextRep(nowhere, "A long note", ZelAnchorBottomLeft, 10, 0, nullptr, nullptr);
             note->SetBoundingElement(Zel2DBoundingBox(0, 100, 0, 10));
             return note;
         },
         [](ZelRep&) {}},
    };
    for (const auto& [name, make, change] : cases) {
        SCOPED_TRACE(name);
        const ZelOwned<ZelRep> made(make());
        if (auto* const solid = dynamic_cast<ZelSurfacicRep*>(made.get())) solid->GetBoundingElement();
        const ZelOwned<ZelRep> read(Read(GetBytes(*made)));
        ASSERT_TRUE(read);
        change(*made);
        change(*read);
        EXPECT_EQ(GetDrawing(*read), GetDrawing(*made));
        EXPECT_TRUE(GetBytes(*read) == GetBytes(*made));
    }
}

// A class that is missing here would be left out of files without anybody noticing: give it a form in
// plugins/repstreams and a sample.
TEST(RepStreams, EveryClassHasAForm)
{
    constexpr std::string_view without[] = {
        // What others derive from
        "Zel2DPrimitiveRep", "Zel2DRep", "Zel3DGeomRep", "Zel3DPrimitiveRep", "Zel3DRep", "ZelTubeRep",
        // Parts of another rep, and a line that files keep as any other
        "Zel2DPerforatedFillPolygonRep", "Zel2DLineGeometryRep",
        // Its form is being written
        "ZelGroundRep",
        // What a session puts into its views
        "Zel3DFlyRep", "Zel3DMirroring", "Zel3DSlaveLightSourceRep", "Zel3DViewpointRep", "ZelSightsRep",
        "Zel3DViewpoint::Bags::Bag", "Zel3DViewpoint::Bags::SortedBag", "ZelUpdateWatcherRep", "ZelVisInfinitePlane",
        "ZelVizBasePathElement2DRep", "ZelVizBasePathElementRep"};
    std::set<std::type_index> samples;
    for (const SampleRep& sample : GetSampleReps()) {
        ZelRep* rep = sample.make();
        samples.insert(typeid(*rep));
        rep->Destroy();
    }
    const auto classes = GetClassesBelow(typeid(ZelRep), "libZelVizBase.so");
    EXPECT_GT(classes.size(), samples.size());
    for (const std::type_info* type : classes) {
        const std::string name = GetClassName(*type);
        const bool isTemplate = name.find('<') != name.npos;
        if (!isTemplate && std::find(std::begin(without), std::end(without), name) == std::end(without)) {
            EXPECT_TRUE(samples.contains(*type)) << name;
        }
    }
}

// All that refining depends on.
std::string DescribeExact(ZelVizPrimitive& primitive, ZelVizVertexBuffer* buffer)
{
    std::ostringstream out;
    out.precision(3); // files round normals
    out << primitive.VizIsA() << ' ' << primitive.GetId();
    if (const auto geometry = ZelRef<ZelUVGeometry>::Take(primitive.GetGeometry())) {
        const float point[] = {0.6f, 0.8f, 0.5f};
        float normal[3] = {}, tangent[3] = {};
        const ZelUVGeometry& kind = *geometry;
        out << " on " << typeid(kind).name() << geometry->ComputeNormal(point, normal)
            << geometry->ComputeTangent(point, tangent);
        for (const float value : {normal[0], normal[1], normal[2], tangent[0], tangent[1], tangent[2]})
            out << ' ' << value;
    }
    ZelKVRefinementEngine engine;
    if (auto* face = dynamic_cast<ZelVizUV3DFace*>(&primitive)) {
        unsigned int count = 0;
        ZelViz3DEdge** edges = nullptr;
        face->GetBorderEdges(count, edges);
        out << " off by " << engine.GetDeviation(*face, *buffer) << " within";
        for (unsigned int i = 0; i < count; ++i) out << ' ' << edges[i]->GetId();
    } else if (auto* edge = dynamic_cast<ZelVizUV3DEdge*>(&primitive)) {
        out << " off by " << engine.GetDeviation(*edge, *buffer) << " between";
        for (const int side : {0, 1}) {
            out << ' ' << (side ? edge->GetFace2() : edge->GetFace1())->GetId() << ':';
            const IndexList list = edge->GetIndicesOnSide(side);
            for (unsigned int i = 0; i < list.count; ++i) out << ' ' << list.Vertex(i);
        }
    } else if (auto* line = dynamic_cast<ZelVizUV3DLine*>(&primitive)) {
        out << " off by " << engine.GetDeviation(*line);
    }
    return out.str();
}

TEST(RepStreams, ExactGeometryIsRefinedAsBefore)
{
    const auto describe = [](ZelRep& rep) {
        std::string text;
        if (auto* wire = dynamic_cast<ZelVizMonoWireRep*>(&rep))
            return DescribeExact(*wire->GetWireEdge(), nullptr) + std::to_string(wire->GetMesh0Quality());
        auto& solid = dynamic_cast<ZelVizUV3DRep&>(rep);
        for (const ZelVizPrimitiveSet* set : solid.GetPrimitiveSets())
            for (unsigned int i = 0; i < set->GetCount(); ++i)
                text += DescribeExact(*set->GetPrimitive(i), solid.GetVertexBuffer()) + '\n';
        return text + std::to_string(solid.GetMesh0Quality());
    };
    std::vector<ZelRep*> reps{MakeCoarseSphere(2, 8)};
    for (const SampleRep& sample : GetSampleReps())
        if (std::string_view(sample.className) == "ZelVizUV3DRep") reps.push_back(sample.make());
    const float points[] = {1, 0, 0, 0, 1, 0, -1, 0, 0}, plane[] = {0, 0.6f, 0.8f, 3};
    const ZelMathPointf center(1, 2, 3);
    const ZelMathDirectionf axis(1, 2, 2);
    for (ZelUVGeometry* geometry : std::initializer_list<ZelUVGeometry*>{
             nullptr, new ZelUVLine(center, {4, 5, 6}), new ZelUVPlane(plane), new ZelUVCircle({}, {0, 0, 1}, 1),
             new ZelUVCylinder(center, axis, 4), new ZelUVCone(center, axis, 0.5f), new ZelUVSphere(center, axis, 4),
             new ZelUVTore(center, axis, 1, 4)}) {
        auto* const line = new ZelVizUV3DCanonicalLine(points, 3, ZelLineOpen, 1, 0);
        line->SetGeometry(geometry);
        if (geometry) geometry->Release();
        auto* const wire = new ZelVizMonoWireRep;
        wire->SetWireEdge(line, {});
        wire->SetMesh0Quality(0.25f);
        reps.push_back(wire);
    }
    for (ZelRep* rep : reps) {
        int result = -1;
        ZelRep* read = Read(GetBytes(*rep, &result));
        EXPECT_EQ(result, S_OK);
        ASSERT_TRUE(read);
        EXPECT_EQ(describe(*read), describe(*rep));
        read->Destroy();
        rep->Destroy();
    }
}

TEST(RepStreams, ASceneKeepsWhatItsPartsShare)
{
    Zel3DBagRep* scene = MakeSampleScene();
    const std::string bytes = GetBytes(*scene), drawing = GetDrawing(*scene);
    scene->Destroy();
    ZelRep* read = Read(bytes);
    ASSERT_TRUE(read);
    EXPECT_EQ(GetDrawing(*read), drawing);
    const list<ZelRep>& parts = *read->GetChildren();
    const int count = parts.Count();
    EXPECT_EQ((*parts[count - 1]->GetChildren())[0], (*parts[count - 2]->GetChildren())[0]);
    read->Destroy();
}

TEST(RepStreams, LeavesOutWhatIsNotAskedFor)
{
    auto *bag = new Zel3DBagRep, *inner = new Zel3DBagRep;
    auto* line = new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3));
    inner->AddChild(*line);
    bag->AddChild(*inner);
    line->SetShowMode(1, 0);
    const auto countRead = [&](ZelWQSSetting setting) {
        ZelStreamer stream;
        EXPECT_EQ(ZelStreamRep(*bag, stream, setting), S_OK);
        stream.Reset();
        ZelRep* read = ZelUnStreamRep(stream);
        const int count = (*read->GetChildren())[0]->GetChildren()->Count();
        read->Destroy();
        return count;
    };
    EXPECT_EQ(countRead(ZelWQSSetting(3)), 0);
    ZelWQSSetting all(3);
    all.SetShowAndNoShowFlag(1);
    EXPECT_EQ(countRead(all), 1);

    auto* const material = new ZelGraphicMaterial;
    material->SetTextureImage(new ZelTexturePixelImage(16, 16, ZelPixelImageRGB));
    bag->SetGraphicMaterial(material);
    for (const int flags : {1, 3}) {
        ZelStreamer stream;
        EXPECT_EQ(ZelStreamRep(*bag, stream, ZelWQSSetting(flags)), S_OK);
        stream.Reset();
        ZelRep* const read = ZelUnStreamRep(stream);
        ASSERT_TRUE(read && read->GetGraphicMaterial());
        EXPECT_EQ(read->GetGraphicMaterial()->GetTextureImage() != nullptr, flags == 3);
        read->Destroy();
    }

    class Unknown : public Zel3DRep {};
    auto* unknown = new Unknown;
    int result = 0;
    bag->AddChild(*unknown);
    GetBytes(*bag, &result);
    EXPECT_EQ(result, S_FALSE);
    GetBytes(*unknown, &result);
    EXPECT_EQ(result, E_FAIL);
    bag->Destroy();
}

TEST(RepStreams, WhatRecordsHaveNoPlaceForIsNamed)
{
    float points[] = {0, 0, 1, 0, 1, 1};
    int yellow[] = {255, 255, 0};
    const auto makeText = [] {
        const float at[] = {0, 0};
        return new Zel2DGeometricTextGP(at, "1", 1, 0, 3, 0, ZelFont::sGetDefaultStrokeFont(), 0, 0, 0.2f, 1, 0, 0, 1);
    };
    const auto change = [](auto* object, auto apply) { return apply(*object), object; };
    const auto line = [] { return new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)); };
    const auto decorate = [&](const std::string& name) {
        return change(line(), [&](auto& rep) { rep.GetPrimitive()->SetDecoration(name.data(), int(name.size())); });
    };
    const float vertices[] = {0, 0, 0, 1, 0, 0};
    const unsigned int indices[] = {0, 3};
    struct OwnPrimitive : ZelVizDynamicPrimitive {
        ZelVizPrimitive* Duplicate() override { return new OwnPrimitive; }
        void ImmediateDraw(ZelRender&, const ZelViewpoint*, const ZelViewport*) override {}
    };
    struct OwnRecord : OwnPrimitive { // which nobody can read
        void Stream(ZelStreamer& stream, int) override { stream.WriteUChar(200); }
    };
    struct OwnEdge : OwnPrimitive { // which files keep as a plain one
        void Stream(ZelStreamer& stream, int tag) override
        {
            const unsigned int ends[] = {0, 3};
            ZelViz3DEdge(ends, 2, 2, 1).Stream(stream, tag);
        }
    };
    struct OwnMarker : ZelVizIndexed3DMarker {
        void Stream(ZelStreamer& stream, int tag) override
        {
            const float point[] = {0.1f, 0.2f, 0.3f};
            ZelViz3DMarker(point, 1, STAR, 1).Stream(stream, tag);
        }
    };
    const auto makeBuffered = [&](ZelVizPrimitive* marker, unsigned int vertexCount) { // in a set without attributes
        const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(
            new ZelVizOptimizedVertexBuffer(vertexCount, 0, vertices, nullptr, nullptr, 0, nullptr, nullptr));
        auto** const sets = static_cast<ZelVizPrimitiveSet**>(std::malloc(sizeof(ZelVizPrimitiveSet*)));
        auto** const markers = new ZelVizPrimitive*[1];
        markers[0] = marker;
        *sets = new ZelVizPrimitiveSet(1, markers, ZelGeomPoints, 0);
        return new ZelVizVertexBufferRep(buffer.Get(), 1, sets);
    };
    const std::pair<const char*, ZelRep*> cases[] = {
        {"", line()},
        {"1 x view mode", change(line(), [](ZelRep& rep) { rep.SetViewMode(ZelViewEdges, 1, 0); })},
        {"1 x pick mode", change(line(), [](ZelRep& rep) { rep.SetRepPickMode(1, 1); })},
        {"1 x mark of a rep", change(line(), [](ZelRep& rep) { rep.SetKeepAttributes(0); })},
        {"1 x size of an arc", change(new Zel3DArcCircleRep({0, 0, 0}, {0, 0, 1}, 10, {1, 0, 0}, 0, 4, 0),
                                      [](Zel3DArcCircleRep& arc) { arc.FixArc(1); })},
        {"1 x background",
         new Zel2DCustomRep(change(makeText(), [&](auto& text) { text.SetTextBackground(points, 3, yellow); }), {})},
        {"", makeBuffered(new ZelViz3DMarker(vertices, 2, STAR, 1), 2)},
        {"1 x ZelViz3DEdge", makeBuffered(new ZelViz3DEdge(indices, 2, 2, 1), 0)},
        {"1 x ZelVizIndexed3DMarker", makeBuffered(new OwnMarker, 2)},
        {"1 x ZelVizPrimitive", makeBuffered(new OwnPrimitive, 2)},
        {"1 x ZelVizPrimitive", makeBuffered(new OwnRecord, 2)},
        {"", makeBuffered(new OwnEdge, 2)},
        {"1 x ZelVizPrimitive", makeBuffered(new OwnEdge, 0)},
        {"1 x decoration of a text",
         new Zel2DCustomRep(change(makeText(), [](auto& text) { text.SetDecoration("a", 1); }), {})},
        {"1 x decoration of a single byte", decorate("a")},
        {"", decorate("ab")},
        {"1 x Zel3DIndexedLineGPVBO",
         new Zel3DCustomRep(new Zel3DIndexedLineGPVBO(vertices, 2, 2, indices, 0, ZelLineSegments, 1), {})}};
    for (const auto& [name, rep] : cases) {
        int result = 0;
        testing::internal::CaptureStderr();
        const std::string bytes = GetBytes(*rep, &result);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_NE(told.find(name), told.npos) << name << ": " << told;
        EXPECT_EQ(result, *name ? S_FALSE : S_OK);
        bool isDamaged = true;
        Read(bytes, &isDamaged)->Destroy();
        EXPECT_FALSE(isDamaged) << name;
        rep->Destroy();
    }

    ZelRep* const marker = makeBuffered(new ZelViz3DMarker(vertices, 2, STAR, 1), 0); // which needs no vertex
    ZelRep* const read = Read(GetBytes(*marker));
    EXPECT_TRUE(static_cast<ZelVizVertexBufferRep*>(read)->FindPrimitiveSet(ZelGeomPoints));
    for (ZelRep* const rep : {marker, read}) rep->Destroy();
}

// Whatever the bytes say: no crash, and never a whole scene from a part of it. By hand, for other damage each time:
// --gtest_filter=*Damage* --gtest_shuffle --gtest_repeat=1000
TEST(RepStreams, DamageDoesNoHarm)
{
    std::mt19937 random(unsigned(testing::UnitTest::GetInstance()->random_seed()));
    for (const SampleRep& sample : GetSampleReps()) {
        SCOPED_TRACE(sample.className);
        ZelRep* written = sample.make();
        const std::string bytes = GetBytes(*written);
        written->Destroy();
        const auto use = [](std::string data, bool& isDamaged) {
            ZelRep* read = Read(std::move(data), &isDamaged);
            if (!read) return;
            GetDrawing(*read);
            read->Destroy();
        };
        bool isDamaged = false;
        for (size_t size = 0; size < bytes.size(); size += 1 + bytes.size() / 100) {
            use(bytes.substr(0, size), isDamaged);
            EXPECT_TRUE(isDamaged) << size;
        }
        for (int i = 0; i < 100; ++i) {
            std::string damaged = bytes;
            for (int k = 0; k < 2; ++k) damaged[random() % damaged.size()] = char(random());
            use(damaged, isDamaged);
        }
    }
}

// Older versions read all in front of them, and take the parts for plain ones.
TEST(RepStreams, TextureCoordinatesOfBoxesAndCylindersStandBehindTheScene)
{
    auto *const scene = new Zel3DBagRep, *const inner = new Zel3DBagRep;
    scene->AddChild(*new Zel3DCuboidRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 5));
    scene->AddChild(*inner);
    scene->AddChild(*new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)));
    inner->AddChild(*new Zel3DCuboidRep({0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 1, 3}, 5));
    inner->AddChild(*new Zel3DCylinderRep({0, 0, 0}, {0, 1, 5}, 2, nullptr));
    auto* const material = new ZelGraphicMaterial;
    material->SetTextureImage(new ZelTexturePixelImage(4, 4, ZelPixelImageRGB));
    inner->SetGraphicMaterial(material);
    inner->SetMaterialInheritance(2);
    const std::string plain = GetBytes(*scene);
    material->SetMappingOperator(new ZelMappingOperator);
    const std::string textured = GetBytes(*scene);
    scene->Destroy();
    ASSERT_TRUE(textured.starts_with(plain) && textured.size() > plain.size());

    bool isDamaged = true;
    ZelRep* const read = Read(textured, &isDamaged);
    EXPECT_FALSE(isDamaged);
    EXPECT_TRUE(GetBytes(*read) == textured) << "without the operator";
    read->Destroy();

    // Some files have them behind each part.
    Zel3DCuboidRep cuboid({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 5);
    const std::string box = GetBytes(cuboid), coordinates(4 * 3 * sizeof(float), '\1');
    ZelStreamer stream;
    stream.WriteClassName("Zel3DCustomRep");
    stream.WriteUChar(14);
    stream.WriteChar(box.data(), int(box.size()));
    stream.WriteUInt(1); // face
    stream.WriteUInt(4); // vertices
    stream.WriteChar(coordinates.data(), int(coordinates.size()));
    ZelRep* const part = Read({stream.GetBuffer(), size_t(stream.GetSize())});
    ASSERT_TRUE(part);
    EXPECT_TRUE(GetBytes(*part).starts_with(box) && GetBytes(*part).find(coordinates) != std::string::npos);
    part->Destroy();

    std::mt19937 random(1);
    for (int i = 0; i < 1000; ++i) {
        std::string damaged = textured;
        damaged[plain.size() + random() % 80] = char(random());
        if (ZelRep* const part = Read(damaged.substr(0, damaged.size() - random() % 2 * 100))) part->Destroy();
    }
}

// A bag that can't hold what the file puts into it ends with all below it, also with what others would have shared.
TEST(RepStreams, RefusedBagsEndWithWhatTheyShare)
{
    auto *const drawing = new Zel2DBagRep, *const second = new Zel2DBagRep;
    auto* const solids = new Zel3DBagRep;
    const float line[] = {0, 0, 1, 1};
    auto* const shared = new Zel2DLineRep(line, 2, 1, 0, ZelTessPlain);
    for (Zel2DBagRep* bag : {drawing, second}) bag->AddChild(*shared);
    solids->AddChild(*new Zel3DBagRep);
    const std::string inner = GetBytes(*drawing);
    std::string bytes = GetBytes(*solids);
    const std::string bag = GetBytes(*(*solids->GetChildren())[0]);
    ASSERT_TRUE(bytes.ends_with(bag));
    bytes.replace(bytes.size() - bag.size(), bag.size(), inner);
    bool isDamaged = false;
    Read(bytes, &isDamaged)->Destroy();
    EXPECT_TRUE(isDamaged);
    for (ZelRep* rep : std::initializer_list<ZelRep*>{drawing, second, solids}) rep->Destroy();
}

// The leak checker looks for it.
TEST(RepStreams, AMaterialThatARepDoesNotTakeIsFreed)
{
    auto* const bag = new Zel3DBagRep;
    auto* const drawing = new Zel2DTo3DRep;
    bag->SetGraphicMaterial(new ZelGraphicMaterial);
    ZelStreamer stream;
    bag->Zel3DRep::Stream(stream, 0);
    stream.Reset();
    drawing->Zel3DRep::UnStream(stream);
    EXPECT_FALSE(stream.IsCorrupted());
    EXPECT_EQ(drawing->GetGraphicMaterial(), nullptr);
    bag->Destroy();
    drawing->Destroy();
}

// What can't be read back isn't written.
TEST(RepStreams, RepsInEachOtherHaveALimit)
{
    auto* root = new Zel3DBagRep;
    Zel3DBagRep* last = root;
    for (int i = 0; i < 1000; ++i) {
        auto* next = new Zel3DBagRep;
        last->AddChild(*next);
        last = next;
    }
    int result = 0;
    const std::string bytes = GetBytes(*root, &result);
    EXPECT_EQ(result, E_FAIL);
    root->Destroy();

    // Each bag shows the next one twice.
    std::vector<Zel3DBagRep*> levels{new Zel3DBagRep};
    const auto addLevel = [&] {
        auto* const next = new Zel3DBagRep;
        for (int i = 0; i < 2; ++i) {
            auto* const place = new Zel3DBagRep;
            place->AddChild(*next);
            levels.back()->AddChild(*place);
        }
        levels.push_back(next);
    };
    while (levels.size() < 19) addLevel();
    const std::string shared = GetBytes(*levels[0], &result);
    EXPECT_EQ(result, S_OK);
    bool isDamaged = true;
    Read(shared, &isDamaged)->Destroy();
    EXPECT_FALSE(isDamaged);
    while (levels.size() < 25) addLevel();
    GetBytes(*levels[0], &result);
    EXPECT_EQ(result, E_FAIL);
    levels[0]->Destroy();
}

// A face without triangles, one whose vertices all lie in a point, a line on them, and a strip of nothing.
TEST(RepStreams, OddFacesDoNotSpoilTheRestOfASolid)
{
    const float square[] = {0, 0, 0, 2, 0, 0, 2, 4, 0, 0, 4, 0}, up[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    const int triangle[] = {0, 3, 6}, border[] = {0, 3, 6, 9}, nothing[] = {0};
    constexpr int pointCount = 200, mode = ZelCopyVertices | ZelCopyNormals;
    std::vector<float> point(3 * pointCount, 1), normals(3 * pointCount);
    for (size_t i = 2; i < normals.size(); i += 3) normals[i] = 1;
    const auto makeFace = [&](const float* vertices, const float* normal, int floats, int triangles) {
        return new Zel3DFaceGP(vertices, floats, normal, floats, triangle, triangles, nullptr, 0, nullptr, nullptr, 0,
                               nullptr, nullptr, 0, mode, nullptr);
    };
    for (const bool isStripped : {false, true}) {
        auto* const solid = new ZelSurfacicRep;
        solid->AddGeomFace(makeFace(square, up, 12, 0), new ZelGraphicAttributeSet);
        solid->AddGeomFace(makeFace(point.data(), normals.data(), 3 * pointCount, 1), new ZelGraphicAttributeSet);
        solid->AddGeomFace(makeFace(square, up, 12, 1), new ZelGraphicAttributeSet);
        solid->AddGeomFace(new Zel3DPlanarFaceGP(square, 12, up, nullptr, 0, triangle, 1, nothing, nullptr, 0, nullptr,
                                                 nullptr, 0, mode),
                           new ZelGraphicAttributeSet);
        solid->AddGeomEdge(new Zel3DEdgeGP(solid->GeomFace(2), nullptr, border, 4));
        solid->AddLOD(makeFace(square, up, 12, 0), new ZelGraphicAttributeSet, 1);
        solid->AddLOD(makeFace(square, up, 12, 1), new ZelGraphicAttributeSet, 2);
        if (isStripped) solid->StripGeometry();
        const std::string drawing = GetDrawing(*solid), bytes = GetBytes(*solid);
        bool isDamaged = true;
        auto* const read = static_cast<ZelSurfacicRep*>(Read(bytes, &isDamaged));
        EXPECT_FALSE(isDamaged);
        EXPECT_EQ(GetDrawing(*read), drawing);
        EXPECT_EQ(read->GeomNumberOfFaces(), 4);
        EXPECT_EQ(read->NumberOfLODs(), 2);
        EXPECT_TRUE(GetBytes(*read) == bytes);
        read->Destroy();
        solid->Destroy();
    }
}
}

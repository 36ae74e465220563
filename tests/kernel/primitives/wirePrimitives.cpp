// Edges, lines, markers, lights and texts: what they hold, and what files keep of it.
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DEdgeGPWithCrvParams.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DInternalSmoothEdgeGP.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/Zel3DLineGPWithCrvParams.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/ZelVisMeshServices.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelAllocationMode.h"
#include "kernel/vertexbuffers/ZelViz3DEdgeIndicesIterator.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {
const float square[] = {0, 0, 0, 2, 0, 0, 2, 4, 0, 0, 4, 0};
const int offsets[] = {0, 3, 6, 9};

ZelRef<Zel3DFaceGP> MakeFace()
{
    const float normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    return ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(square, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr,
                                                     0, nullptr, nullptr, 0, ZelCopyVertices, nullptr));
}

std::string BytesOf(ZelStreamer& stream) { return std::string(stream.GetBuffer(), size_t(stream.GetSize())); }

std::string RecordOf(ZelGraphicPrimitive& primitive, int version, bool geometry)
{
    ZelStreamer stream;
    stream.SetVersion(version);
    stream.SetVizPrimitives(geometry);
    stream.SetNumberOfVertices(4);
    primitive.Stream(stream, 1);
    return BytesOf(stream);
}

// --- Records ---

struct RecordCase {
    const char* name;
    unsigned char tag;
    ZelGraphicPrimitive* written;
    ZelGraphicPrimitive* (*makeEmpty)();
};

template<class T> ZelGraphicPrimitive* Make() { return new T; }

std::vector<RecordCase> MakeRecordCases()
{
    const ZelRef<Zel3DFaceGP> face = MakeFace();
    auto* curved = new Zel3DEdgeGPWithCrvParams(face.Get(), nullptr, offsets, 4, nullptr);
    std::vector<float> tangents(12, 0.5f);
    curved->SetTangents(tangents.data(), 1);
    const ZelMathDirectionf sight(1, 2, 3);
    return {
        {"edge", 96, new Zel3DEdgeGP(face.Get(), nullptr, offsets, 4), Make<Zel3DEdgeGP>},
        {"edge without anything", 96, new Zel3DEdgeGP, Make<Zel3DEdgeGP>},
        {"edge with tangents", 162, curved, Make<Zel3DEdgeGPWithCrvParams>},
        {"curved edge without anything", 162, new Zel3DEdgeGPWithCrvParams, Make<Zel3DEdgeGPWithCrvParams>},
        {"line", 82, new Zel3DLineGP(square, 4, 1, ZelLineClosed), Make<Zel3DLineGP>},
        {"smooth edge", 134, new Zel3DInternalSmoothEdgeGP(square, 2, 0, 1), Make<Zel3DInternalSmoothEdgeGP>},
        {"marker", 84, new Zel3DMarkerGP(square + 3, 1, STAR, 0), Make<Zel3DMarkerGP>},
        {"markers", 84, new Zel3DMarkerGP(square, 4, DOT, 0), Make<Zel3DMarkerGP>},
        {"light", 144, new Zel3DLightSourceGP(ZelSpotLight, {}, {1, 2, 3}, sight, 30, 2, 1, 0.5f, 0.25f),
         Make<Zel3DLightSourceGP>},
        {"text", 89, new Zel3DAnnotationTextGP({1, 2, 3}, "\xC3\x98 12 \xE2\x82\xAC", ZelAnchorTopCenter, 3.5f, 300),
         Make<Zel3DAnnotationTextGP>},
        {"no text", 89, new Zel3DAnnotationTextGP, Make<Zel3DAnnotationTextGP>},
    };
}

// A face may have several vertices at a corner, one for each side that meets there.
TEST(WirePrimitives, EdgesLeadAwayFromAllSidesOfTheirFaces)
{
    const auto make = [](const std::vector<float>& points, const std::vector<float>& normals, int triangleCount) {
        constexpr int triangles[] = {0, 3, 6, 9, 12, 15};
        const int size = int(points.size());
        return ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(points.data(), size, normals.data(), size, triangles,
                                                         triangleCount, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                                         nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr));
    };
    const auto top = make({1, 0, 0, 0, 0, 0, 0, 1, 0}, {0, 0, 1, 0, 0, 1, 0, 0, 1}, 1);
    const auto sides = make({0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 0, -1, 0, 1, 0},
                            {0, -1, 0, 0, -1, 0, 0, -1, 0, -1, 0, 0, -1, 0, 0, -1, 0, 0}, 2);
    constexpr int border[] = {0, 3, 6};
    const auto edge = ZelRef<Zel3DEdgeGP>::Take(new Zel3DEdgeGP(top.Get(), sides.Get(), border, 3));
    const auto ofTop = ZelRef<Zel3DEdgeGP>::Take(new Zel3DEdgeGP(top.Get(), nullptr, border, 2));
    const Zel3DEdgeGP* const edges[] = {ofTop.Get(), nullptr, edge.Get()};
    EXPECT_EQ(Zel3DEdgeGP::GetOutwards(edges),
              (std::vector<ZelMathVectorf>{{0, 0, 1}, {0, 0, 1}, {0, -1, 1}, {-1, -1, 1}, {-1, 0, 1}}));
}

TEST(WirePrimitives, ArraysHandedOutFollowTheIndices)
{
    const ZelRef<Zel3DFaceGP> face = MakeFace();
    const auto edge = ZelRef<Zel3DEdgeGP>::Take(new Zel3DEdgeGP(face.Get(), nullptr, offsets, 2));
    const auto get = [&](int** of = nullptr) {
        Zel3DBoundingGP *first = nullptr, *second = nullptr;
        float* vertices = nullptr;
        int *array = nullptr, count = 0;
        edge->Get(&first, &second, &vertices, &array, &count);
        if (of) *of = array;
        return std::vector<int>(array, array + count);
    };
    int* handedOut = nullptr;
    EXPECT_EQ(get(&handedOut), std::vector<int>({0, 3}));
    ZelViz3DEdgeIndicesIterator(*edge->GetVizEdge()).SetIndex(1, 2);
    EXPECT_EQ(get(), std::vector<int>({0, 6}));
    EXPECT_EQ(handedOut[1], 6); // whoever has it from before sees the new one, too
    const unsigned int longer[] = {0, 3, 6, 9};
    EXPECT_EQ(edge->GetVizEdge()->ChangeIndices(longer, 4, ZelIntIndices), S_OK);
    EXPECT_EQ(get(), std::vector<int>({0, 3, 6, 9}));
}

TEST(WirePrimitives, RecordsReadBackAndKeepTheirPlaceInTheStream)
{
    for (const RecordCase& c : MakeRecordCases()) {
        SCOPED_TRACE(c.name);
        const auto written = ZelRef<ZelGraphicPrimitive>::Take(c.written);
        written->SetDecoration("hole", 4);
        for (const int version : {1100600, 1100910, 1101400, 1101410, 1101910})
            for (const bool geometry : {true, false}) {
                const std::string record = RecordOf(*written, version, geometry);
                for (int size = 1; size <= int(record.size()); ++size) { // the last one is the whole record
                    ZelStreamer in(const_cast<char*>(record.data()), size);
                    in.SetVersion(version);
                    in.SetVizPrimitives(geometry);
                    in.SetNumberOfVertices(4);
                    unsigned char tag;
                    in.ReadUChar(tag);
                    EXPECT_EQ(tag, c.tag);
                    const auto read = ZelRef<ZelGraphicPrimitive>::Take(c.makeEmpty());
                    read->UnStream(in);
                    ASSERT_EQ(in.IsCorrupted() != 0, size < int(record.size())) << version << ' ' << size;
                    if (size < int(record.size())) continue;
                    EXPECT_EQ(in.GetPosition(), record.size());
                    EXPECT_EQ(RecordOf(*read, version, geometry), record) << version << geometry;
                }
            }
    }
}

TEST(WirePrimitives, CountsThatDontBelongTogetherAreRefused)
{
    ZelStreamer stream; // an edge of two points with three tangents, then something else
    stream.SetNumberOfVertices(4);
    const float tangents[9] = {};
    Zel3DEdgeGP(nullptr, nullptr, offsets, 2).Stream(stream, 0);
    stream.WriteBoolean(1);
    stream.WriteUInt(3);
    stream.WriteFloat(tangents, 9);
    stream.WriteInt(77, 0);
    stream.Reset();
    Zel3DEdgeGPWithCrvParams edge;
    edge.UnStream(stream);
    float* read;
    EXPECT_EQ(edge.GetTangents(&read), S_OK);
    EXPECT_EQ(read, nullptr);
    int marker;
    stream.ReadInt(marker);
    EXPECT_EQ(marker, 77);

    for (const int count : {-1, 1 << 30}) {
        ZelStreamer damaged;
        ZelGraphicPrimitive* base = new Zel3DLineGP;
        base->ZelGraphicPrimitive::Stream(damaged, 0);
        base->Release();
        damaged.WriteInt(count, 0);
        damaged.WriteInt(count, 0);
        damaged.Reset();
        Zel3DLineGP line;
        line.UnStream(damaged);
        EXPECT_EQ(line.GetNumberOfPoints(), 0);
        EXPECT_TRUE(damaged.IsCorrupted());
        damaged.SetPosition(0);
        Zel3DMarkerGP symbol;
        symbol.UnStream(damaged);
        EXPECT_EQ(symbol.GetNumberOfPoints(), 1);
    }
}

TEST(WirePrimitives, IndexedLinesAreSavedAsPlainOnes)
{
    const unsigned int packed[] = {0, 2, 1, 2}, unpacked[] = {0, 6, 3, 6};
    float points[12];
    for (int i = 0; i < 4; ++i) std::copy_n(square + unpacked[i], 3, points + 3 * i);
    Zel3DLineGP plain(points, 4, 0, ZelLineSegments);
    Zel3DIndexedLineGP byNumber(square, 4, 4, packed, 1, ZelLineSegments, 0),
        byOffset(square, 4, 4, unpacked, 0, ZelLineSegments, 1);
    for (ZelGraphicPrimitive* line :
         {static_cast<ZelGraphicPrimitive*>(&plain), static_cast<ZelGraphicPrimitive*>(&byNumber),
          static_cast<ZelGraphicPrimitive*>(&byOffset)})
        line->SetDecoration("axis", 4);
    const std::string record = RecordOf(plain, 1101910, true);
    EXPECT_EQ(RecordOf(byNumber, 1101910, true), record);
    EXPECT_EQ(RecordOf(byOffset, 1101910, true), record);

    Zel3DIndexedLineGPVBO buffered(square, 4, 4, packed, 1, ZelLineSegments, 1);
    buffered.EmptyVertices();
    buffered.EmptyVertices();
    buffered.EmptyIndices();
    EXPECT_EQ(RecordOf(buffered, 1101910, true), "");
    EXPECT_EQ(Zel3DIndexedLineGPIterator(buffered).GetIndex(1), 0u);
}

// --- Content ---

TEST(Zel3DEdgeGP, IndexesTheVerticesOfItsFirstFace)
{
    const ZelRef<Zel3DFaceGP> face = MakeFace(), neighbour = MakeFace();
    auto edge = ZelRef<Zel3DEdgeGP>::Take(new Zel3DEdgeGP(face.Get(), neighbour.Get(), offsets, 4));
    edge->GetVizEdge()->CompressIndices();
    Zel3DBoundingGP *first, *second;
    float* vertices;
    int *indices, count;
    edge->Get(&first, &second, &vertices, &indices, &count);
    EXPECT_EQ(first, face.Get());
    EXPECT_EQ(second, neighbour.Get());
    ASSERT_EQ(count, 4);
    EXPECT_TRUE(std::equal(offsets, offsets + 4, indices));
    EXPECT_TRUE(std::equal(square, square + 12, vertices));

    int allocated;
    edge->SetVizPrimitive(edge->GetVizPrimitive(allocated), 0); // its own again
    EXPECT_EQ(edge->GetSize(), 4);

    // An edge that was read meets its faces later, which must have its vertices.
    const int tooFar[] = {0, 12};
    Zel3DEdgeGP damaged(nullptr, nullptr, tooFar, 2), sound(nullptr, nullptr, offsets, 4);
    EXPECT_EQ(damaged.SetFaces(face.Get(), nullptr), E_FAIL);
    EXPECT_EQ(damaged.GetFirstFace(), nullptr);
    EXPECT_EQ(sound.SetFaces(face.Get(), neighbour.Get()), S_OK);
    EXPECT_EQ(sound.GetSecondFace(), neighbour.Get());
}

TEST(Zel3DLineGP, KnowsWhenItIsEndless)
{
    const float length = 2e6f;
    const float bent[] = {0, 0, 0, 1, 0, 0, length, 0, 0}, straight[] = {0, 0, 0, length, 0, 0};
    const Zel3DLineGP corner(bent, 3, 0, ZelLineOpen);
    Zel3DLineGP line(straight, 2, 0, ZelLineOpen);
    EXPECT_EQ(corner.GetTessStatus(1), ZelTessEndless);  // from end to end
    EXPECT_EQ(corner.GetTessStatus(0.5f), ZelTessPlain); // by its first segment
    for (const auto& [scale, status] : {std::pair(1.0f, ZelTessEndless), {2.0f, ZelTessEndless}, {3.0f, ZelTessPlain}})
        EXPECT_EQ(line.GetTessStatus(scale), status) << scale;
    line.SetTessStatus(ZelTessCurve);
    EXPECT_EQ(line.GetTessStatus(0.5f), ZelTessCurve); // as it was told
}

TEST(WirePrimitives, VizPrimitivesAreCopiesWithTheirOwnPoints)
{
    float borrowed[] = {1, 2, 3, 4, 5, 6};
    for (const int keep : {0, 1}) {
        Zel3DLineGP line;
        auto* viz = new ZelViz3DLine(borrowed, 2, ZelLineClosed, 0, 0);
        line.SetVizPrimitive(viz, keep);
        if (keep) viz->Destroy();
        int allocated;
        ZelVizPrimitive* copy = line.GetVizPrimitive(allocated);
        ASSERT_EQ(allocated, 1);
        EXPECT_EQ(static_cast<ZelViz3DLine*>(copy)->GetLineType(), unsigned(ZelLineClosed));
        copy->Destroy();
        ASSERT_EQ(line.GetNumberOfPoints(), 2);
        EXPECT_NE(line.GetPoints(), borrowed);
        EXPECT_EQ(line.GetPoints()[5], 6);

        for (const int count : {1, 2}) {
            Zel3DMarkerGP marker;
            marker.SetVizPrimitive(new ZelViz3DMarker(borrowed, count, STAR, unsigned(keep)), 0);
            marker.SetVizPrimitive(marker.GetVizPrimitive(allocated), 0);
            ASSERT_EQ(marker.GetNumberOfPoints(), count);
            EXPECT_EQ(marker.GetPoints()[3 * count - 1], 3 * count);
            EXPECT_EQ(marker.GetSymbolType(), STAR);
        }
    }
    ZelViz3DMarker lender(borrowed, 2, STAR, 0), copy(lender);
    EXPECT_EQ(copy.GetPoints(), borrowed);
}

TEST(ZelVisMeshServices, SpellsOutTrianglesThenFansThenStrips)
{
    float vertices[15] = {};
    const int triangles[] = {0, 3, 6}, strips[] = {0, 3, 6, 9, 12}, fans[] = {3, 6, 9, 12}, stripSize = 5, fanSize = 4;
    const float normal[] = {0, 0, 1};
    auto face = ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(vertices, 15, normal, 3, triangles, 1, strips, 1, &stripSize,
                                                          fans, 1, &fanSize, nullptr, 0, ZelCopyVertices, nullptr));
    unsigned int count, *result = nullptr;
    ASSERT_EQ(ZelVisMeshServices::TransformFaceIntoSimpleTriangles(face.Get(), count, &result), S_OK);
    const std::vector<unsigned int> expected = {0, 3, 6, 3, 6, 9, 3, 9, 12, 0, 3, 6, 6, 3, 9, 6, 9, 12};
    EXPECT_EQ(std::vector<unsigned int>(result, result + 3 * count), expected);
    EXPECT_EQ(ZelVisMeshServices::TransformFaceIntoSimpleTriangles(face.Get(), count, &result), E_INVALIDARG);
    ::operator delete(result);
    result = nullptr;
    Zel3DFaceGP nothing;
    EXPECT_EQ(ZelVisMeshServices::TransformFaceIntoSimpleTriangles(&nothing, count, &result), E_UNEXPECTED);
    EXPECT_EQ(count, 0u);
}
}

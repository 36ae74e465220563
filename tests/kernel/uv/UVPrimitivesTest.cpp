// UV primitives: faces with their surfaces, edges as their two faces see them, tangents in all encodings.
#include "kernel/core/ZelVizAllocator.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/uv/ZelUVCircle.h"
#include "kernel/uv/ZelUVLine.h"
#include "kernel/uv/ZelUVPlane.h"
#include "kernel/uv/ZelUVSphere.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/uv/ZelVizUV3DStdEdge.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

using namespace zel;

namespace {
using Numbers = std::vector<unsigned int>;

Numbers Read(const IndexList& list)
{
    Numbers numbers;
    for (unsigned int i = 0; i < list.count; ++i) numbers.push_back(ZelLoadIndex(list.indices, i, list.width));
    return numbers;
}

Numbers InFace(const ZelVizUV3DEdge& edge, ZelVizUV3DFace& face)
{
    IndexList list;
    edge.GetIndicesInFace(&face, list.indices, list.count, list.width);
    return Read(list);
}

template<class Index> void Change(ZelVizUV3DEdge& edge, const std::vector<Index>& indices, HRESULT expected = S_OK)
{
    EXPECT_EQ(edge.ChangeIndices(indices.data(), unsigned(indices.size()), sizeof(Index) / 2), expected);
}

TEST(ZelVizUV3DFace, APlanarFaceKeepsOnlyWhereItsPlaneLies)
{
    const unsigned int triangle[] = {0, 3, 6};
    const float normal[] = {0, 0, 1}, plane[] = {0, 0, 1, -5};
    const auto surface = ZelRef<ZelUVPlane>::Take(new ZelUVPlane(plane));
    ZelVizUV3DCanonicalFace planar(triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, normal, surface.Get());
    ZelVizUV3DCanonicalFace curved(triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, surface.Get());

    const std::unique_ptr<ZelVizPrimitive> copy(planar.Duplicate());
    for (ZelVizPrimitive* face : {static_cast<ZelVizPrimitive*>(&planar), copy.get()}) {
        const auto geometry = ZelRef<ZelUVGeometry>::Take(face->GetGeometry());
        const auto found = ZelRef<ZelUVPlane>::Take(geometry->GetPlane());
        EXPECT_NE(found.Get(), surface.Get());
        EXPECT_EQ(found->GetPlaneEquation()[3], -5);
    }
    EXPECT_EQ(ZelRef<ZelUVGeometry>::Take(curved.GetGeometry()).Get(), surface.Get());
    curved.SetGeometry(nullptr);
    EXPECT_EQ(curved.GetGeometry(), nullptr);
    EXPECT_EQ(surface->AddRef(), 2u); // nobody else holds it
    surface->Release();

    // No sphere is flat, and what nobody has told isn't made up.
    planar.SetGeometry(ZelRef<ZelUVSphere>::Take(new ZelUVSphere).Get());
    EXPECT_EQ(planar.GetGeometry(), nullptr);
}

TEST(ZelVizUV3DFace, EdgesAroundAFaceStayWithIt)
{
    ZelVizUV3DFace face;
    ZelVizUV3DEdge edge;
    face.SetId(12);
    face.SetNumberOfEdges(2);
    unsigned int count = 0;
    ZelViz3DEdge** edges = nullptr;
    EXPECT_EQ(face.GetBorderEdges(count, edges), S_OK);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(edges[1], nullptr);
    edges[1] = &edge;
    face.SetNumberOfEdges(0);
    face.GetBorderEdges(count, edges);
    EXPECT_EQ(edges[1], &edge);

    const std::unique_ptr<ZelVizPrimitive> copy(face.Duplicate());
    EXPECT_EQ(copy->GetId(), 12u);
    static_cast<ZelVizUV3DFace&>(*copy).GetBorderEdges(count, edges);
    EXPECT_EQ(count, 0u);
    face.Empty();
    face.GetBorderEdges(count, edges);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(edges, nullptr);
}

TEST(ZelVizUV3DEdge, EachFaceSeesThePointsInItsOwnNumbers)
{
    using Shorts = std::vector<uint16_t>;
    ZelVizUV3DFace a, b, other;
    a.SetRefinementLevel(3);
    ZelVizUV3DEdge edge;
    EXPECT_EQ(edge.GetRefinementLevel(), 0u);
    edge.SetAdjacentFaces(&a, &b);
    EXPECT_EQ(edge.GetRefinementLevel(), 3u);
    Change(edge, Shorts{4, 7});
    EXPECT_EQ(InFace(edge, b), (Numbers{4, 7}));
    Change(edge, Shorts{10, 11});
    EXPECT_EQ(InFace(edge, a), (Numbers{10, 11}));
    EXPECT_EQ(InFace(edge, b), (Numbers{4, 7}));
    EXPECT_TRUE(InFace(edge, other).empty());

    // Both keep one width and one number of points, whatever is given for one of them.
    Change(edge, Shorts{1, 2, 3}, E_FAIL);
    Change(edge, std::vector<uint32_t>{70000, 1});
    EXPECT_EQ(InFace(edge, b), (Numbers{4, 7}));
    Change(edge, std::vector<uint8_t>{1, 2});
    const uint32_t wide[] = {300, 2};
    const uint8_t narrow[] = {9, 8};
    EXPECT_EQ(edge.ChangeIndicesInFace2(wide, ZelIntIndices), S_OK);
    EXPECT_EQ(InFace(edge, a), (Numbers{1, 2}));
    EXPECT_EQ(InFace(edge, b), (Numbers{300, 2}));
    EXPECT_EQ(edge.ConvertIndicesTo(ZelByteIndices, 1), E_FAIL);
    EXPECT_EQ(edge.ChangeIndicesInFace2(narrow, ZelByteIndices), S_OK);
    EXPECT_EQ(edge.ConvertIndicesTo(ZelByteIndices, 1), S_OK);
    EXPECT_EQ(InFace(edge, b), (Numbers{9, 8}));
    EXPECT_EQ(edge.ChangeIndicesInFace2(nullptr, 0), E_FAIL);

    // A copy has one list for both.
    const std::unique_ptr<ZelVizPrimitive> copy(edge.Duplicate());
    EXPECT_EQ(InFace(static_cast<ZelVizUV3DEdge&>(*copy), b), (Numbers{1, 2}));

    edge.Empty();
    EXPECT_EQ(edge.GetFace1(), nullptr);
    EXPECT_EQ(edge.GetIndicesInFace2(), nullptr);
}

TEST(ZelVizUV3DEdge, BothListsTurnIntoOffsetsTogether)
{
    ZelVizUV3DFace a, b;
    ZelVizUV3DEdge edge;
    edge.SetAdjacentFaces(&a, &b);
    void *own = nullptr, *second = nullptr;
    EXPECT_EQ(edge.Allocate(2, own, second, ZelByteIndices, 1), 0u);
    const uint8_t numbers[] = {1, 2, 5, 100};
    std::copy_n(numbers, 2, static_cast<uint8_t*>(own));
    std::copy_n(numbers + 2, 2, static_cast<uint8_t*>(second));
    edge.Unpack();
    EXPECT_FALSE(edge.IsPacked());
    EXPECT_EQ(InFace(edge, a), (Numbers{3, 6}));
    EXPECT_EQ(InFace(edge, b), (Numbers{15, 300}));
    EXPECT_EQ(edge.Allocate(5, own, second, ZelIntIndices, 0), 40u);

    // The record has one list; what an edge had before is gone.
    ZelStreamer out;
    out.SetNumberOfVertices(9);
    const uint32_t offsets[] = {3, 6};
    ZelViz3DEdge(offsets, 2, ZelIntIndices, 1).Stream(out, 0);
    ZelStreamer in(out.GetBuffer(), out.GetSize());
    in.SetNumberOfVertices(9);
    edge.UnStream(in);
    EXPECT_EQ(InFace(edge, b), (Numbers{3, 6}));
}

TEST(ZelVizUV3DCanonicalEdge, TangentsComeFromItsCurve)
{
    const float points[] = {1, 0, 0, 0, 1, 0};
    const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(
        new ZelVizOptimizedVertexBuffer(2, 0, points, nullptr, nullptr, 0, nullptr, nullptr));
    ZelVizUV3DCanonicalEdge edge;
    float *tangents = nullptr, room[6];
    unsigned int count = 0, allocated = 0;
    EXPECT_EQ(edge.ComputeTangents(tangents, count, allocated, buffer.Get(), 1), E_FAIL);
    edge.SetGeometry(ZelRef<ZelUVGeometry>::Take(new ZelUVCircle).Get());
    EXPECT_EQ(edge.ComputeTangents(tangents, count, allocated, nullptr, 1), E_FAIL);
    Change(edge, std::vector<uint32_t>{0, 3});
    tangents = room;
    EXPECT_EQ(edge.ComputeTangents(tangents, count, allocated, buffer.Get(), 0), S_OK);
    EXPECT_EQ(std::vector<float>(room, room + 6), (std::vector<float>{0, 1, 0, -1, 0, 0}));
    EXPECT_EQ(allocated, 0u);

    Change(edge, std::vector<uint32_t>{0, 6}); // outside
    EXPECT_EQ(edge.ComputeTangents(tangents, count, allocated, buffer.Get(), 0), E_FAIL);
}

template<class Item> Item* Block(const std::vector<Item>& items)
{
    void* const block = ZelVizArrayPool::AllocateArray(unsigned(items.size() * sizeof(Item)));
    std::copy(items.begin(), items.end(), static_cast<Item*>(block));
    return static_cast<Item*>(block);
}

template<class Primitive, class... Buffer> std::vector<float> TangentsOf(Primitive& primitive, Buffer... buffer)
{
    float* tangents = nullptr;
    unsigned int count = 0, allocated = 0;
    EXPECT_EQ(primitive.ComputeTangents(tangents, count, allocated, buffer..., 1), S_OK);
    std::vector<float> found(tangents, tangents + 3 * size_t(count));
    if (allocated) delete[] tangents;
    return found;
}

TEST(UVTangents, EveryEncodingAnswersUnitVectors)
{
    const std::vector<float> expected = {1, 0, 0, 0, 0, -1};
    const std::vector<uint8_t> indices = {0, 3};
    // The words of both vectors, then their codes: 0 and 1.
    const std::vector<unsigned short> codes = {65535, 0, 65535, 0, 0x0100};
    ZelVizVertexBuffer* const none = nullptr;

    ZelVizUV3DStdEdge floats;
    ZelVizUV3DStdEdgeWithShortTangents shorts;
    ZelVizUV3DStdEdgeWithPolarTangents polar;
    for (ZelVizUV3DEdge* edge : {static_cast<ZelVizUV3DEdge*>(&floats), static_cast<ZelVizUV3DEdge*>(&shorts),
                                 static_cast<ZelVizUV3DEdge*>(&polar)})
        Change(*edge, indices);
    floats.SetTangents(Block(expected));
    shorts.SetTangents(Block(std::vector<short>{32767, 0, 0, 0, 0, -32767}));
    polar.SetTangents(Block(codes));
    const float points[] = {0, 0, 0, 1, 1, 1};
    ZelVizUV3DStdLine line(points, 2, 1, 1, 0);
    ZelVizUV3DStdLineWithPolarTangents polarLine(points, 2, 1, 1, 0);
    line.SetTangents(Block(expected));
    polarLine.SetTangents(Block(codes));

    EXPECT_EQ(TangentsOf(floats, none), expected);
    EXPECT_EQ(TangentsOf(shorts, none), expected);
    EXPECT_EQ(TangentsOf<ZelViz3DEdge>(polar, none), expected); // whoever refines edges asks all of them alike
    EXPECT_EQ(TangentsOf(line), expected);
    EXPECT_EQ(TangentsOf<ZelViz3DLine>(polarLine), expected);
    double* exact = nullptr;
    unsigned int count = 0, allocated = 0;
    EXPECT_EQ(polar.ComputeTangents(exact, count, allocated, none, 1), S_OK);
    EXPECT_EQ(exact[5], -1);
    delete[] exact;

    // A copy has tangents of its own, and tangents count for the points that they were given for.
    const std::unique_ptr<ZelVizPrimitive> copy(polar.Duplicate());
    polar.SetTangents(nullptr);
    EXPECT_EQ(TangentsOf(static_cast<ZelViz3DEdge&>(*copy), none), expected);
    Change(shorts, std::vector<uint8_t>{0, 3, 6});
    float* tangents = nullptr;
    EXPECT_EQ(shorts.ComputeTangents(tangents, count, allocated, none, 1), E_FAIL);
}

TEST(ZelVizUV3DLine, OfTwoPointsIsStraight)
{
    const float points[] = {0, 0, 0, 1, 1, 1, 2, 0, 0};
    ZelVizUV3DLine straight(points, 2, 1, 1, 0), bent(points, 3, 1, 1, 0);
    EXPECT_EQ(bent.GetGeometry(), nullptr);
    const auto line = ZelRef<ZelUVGeometry>::Take(straight.GetGeometry());
    EXPECT_EQ(static_cast<ZelUVGeometry*>(line->GetLine()), line.Get());
    line->Release();
    const std::unique_ptr<ZelVizPrimitive> copy(bent.Duplicate());
    EXPECT_STREQ(copy->VizIsA(), "ZelViz3DLine");
}
}

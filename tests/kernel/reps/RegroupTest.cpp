// Merged faces, edges and lines show exactly what the separate ones did.
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/SurfacicRepGeometry.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelVizVertexBufferObjectTools.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>

using namespace zel;

namespace {
using Tools = ZelVizVertexBufferObjectTools;
using BufferRef = ZelRef<ZelVizVertexBuffer>;

// Position, normal and texture coordinates of three corners, the least first: turned round it would be another
// triangle.
using Corner = std::array<float, 9>;
using Triangle = std::array<Corner, 3>;

void AddTriangles(Zel3DFaceGP& face, std::vector<Triangle>& triangles)
{
    ZelVizVertexBuffer& buffer = *face.GetVertexBuffer();
    const float* normal = face.GetVizFace()->GetNormal();
    face.GetVizFace()->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        Triangle triangle{};
        size_t corner = 0;
        for (const unsigned int offset : {a, b, c}) {
            ASSERT_LT(offset / 3, buffer.GetNumberOfVertices());
            float* to = triangle[corner++].data();
            std::copy_n(buffer.GetVertices() + offset, 3, to);
            if (normal || offset / 3 < buffer.GetNumberOfNormals())
                std::copy_n(normal ? normal : buffer.GetNormals() + offset, 3, to + 3);
            if (buffer.GetTextures()) std::copy_n(buffer.GetTextures() + offset, 3, to + 6);
        }
        const auto position = [&](size_t i) { return std::array{triangle[i][0], triangle[i][1], triangle[i][2]}; };
        if (position(0) == position(1) || position(1) == position(2) || position(2) == position(0)) return;
        std::rotate(triangle.begin(), std::min_element(triangle.begin(), triangle.end()), triangle.end());
        triangles.push_back(triangle);
    });
}

struct Regrouped {
    int groupCount = 0;
    unsigned int vertexCounts[Tools::MaxGroups], fanCounts[Tools::MaxGroups], triangleCounts[Tools::MaxGroups],
        stripCounts[Tools::MaxGroups], fanIndexCounts[Tools::MaxGroups];
    int faceCounts[Tools::MaxGroups];
    ZelGraphicAttributeSet* attributes[Tools::MaxGroups];
    Zel3DFaceGP** groups[Tools::MaxGroups];
    unsigned int* indexCounts = nullptr;
    std::vector<ZelRef<Zel3DFaceGP>> faces;

    explicit Regrouped(SurfacicRepGeometry& geometry, unsigned int withMaterial = 1)
    {
        ZelGraphicAttributeSet** sets = attributes;
        Zel3DFaceGP*** lists = groups;
        indexCounts = Tools::AllowFacesToRegroup(&geometry, withMaterial, vertexCounts, fanCounts, triangleCounts,
                                                 stripCounts, fanIndexCounts, groupCount, faceCounts, sets, lists);
        for (int g = 0; indexCounts && g < groupCount; ++g) {
            unsigned char shared = 1;
            Zel3DFaceGP* face = nullptr;
            ZelVizVertexBuffer* buffer = nullptr;
            if (!Tools::RegroupFaces(groups[g], vertexCounts[g], fanCounts[g], indexCounts[g], triangleCounts[g],
                                     stripCounts[g], fanIndexCounts[g], faceCounts[g], shared, &face, &buffer))
                continue;
            face->SetVertexBuffer(buffer);
            buffer->Release();
            faces.push_back(ZelRef<Zel3DFaceGP>::Take(face));
        }
    }
    ~Regrouped()
    {
        for (int g = 0; g < groupCount; ++g) std::free(groups[g]);
        std::free(indexCounts);
    }
};

class Regrouping : public testing::Test {
protected:
    BufferRef MakeBuffer(unsigned int count, bool textures = false)
    {
        std::vector<float> values(9 * count);
        for (float& value : values) value = float(random() % 100000);
        return BufferRef::Take(new ZelVizOptimizedVertexBuffer(count, count, values.data(), &values[3 * count],
                                                               textures ? &values[6 * count] : nullptr, 3, nullptr,
                                                               nullptr));
    }
    void AddFace(const BufferRef& buffer, const std::vector<unsigned int>& triangles,
                 const std::vector<std::vector<unsigned int>>& strips,
                 const std::vector<std::vector<unsigned int>>& fans, const float* normal = nullptr,
                 unsigned int color = 1)
    {
        const auto flatten = [](const auto& lists, std::vector<unsigned int>& sizes) {
            std::vector<unsigned int> all;
            for (const auto& list : lists) {
                sizes.push_back(unsigned(list.size()));
                all.insert(all.end(), list.begin(), list.end());
            }
            return all;
        };
        std::vector<unsigned int> stripSizes, fanSizes;
        const std::vector<unsigned int> stripIndices = flatten(strips, stripSizes),
                                        fanIndices = flatten(fans, fanSizes);
        auto* face = new Zel3DFaceGP;
        face->SetVizPrimitive(new ZelViz3DFace(triangles.data(), unsigned(triangles.size() / 3), stripIndices.data(),
                                               unsigned(strips.size()), stripSizes.data(), fanIndices.data(),
                                               unsigned(fans.size()), fanSizes.data(), ZelIntIndices, normal, 1),
                              0);
        face->GetVizFace()->CompressIndices();
        face->SetVertexBuffer(buffer.Get());
        auto attributes = std::make_unique<ZelGraphicAttributeSet>();
        attributes->SetColor(color);
        geometry.faces.push_back({ZelRef<Zel3DFaceGP>::Take(face), std::move(attributes)});
    }
    std::vector<unsigned int> Indices(size_t count, unsigned int vertexCount)
    {
        std::vector<unsigned int> indices(count);
        for (unsigned int& index : indices) index = unsigned(random() % vertexCount);
        return indices;
    }

    std::mt19937 random{11};
    SurfacicRepGeometry geometry;
};
}

TEST_F(Regrouping, MergedFacesHoldTheSameTriangles)
{
    const float up[] = {0, 0, 1}, down[] = {0, 0, -1};
    const BufferRef shared = MakeBuffer(60, true), plain = MakeBuffer(20), huge = MakeBuffer(5000, true);
    for (int f = 0; f < 200; ++f) {
        const BufferRef own = MakeBuffer(12, true);
        const BufferRef& buffer = f % 5 == 0 ? own : f % 5 == 1 ? plain : f == 7 ? huge : shared;
        const unsigned int count = buffer->GetNumberOfVertices();
        std::vector<std::vector<unsigned int>> strips(random() % 3), fans(random() % 3);
        for (auto* lists : {&strips, &fans})
            for (auto& list : *lists) list = Indices(random() % 10, count); // also empty and without a triangle
        AddFace(buffer, Indices(3 * (random() % 4), count), strips, fans,
                f % 7 == 0   ? up
                : f % 7 == 1 ? down
                             : nullptr,
                unsigned(f % 3));
    }
    geometry.faces.push_back({}); // somebody took a face away

    std::vector<Triangle> separate, merged;
    for (const SurfacicRepFace& face : geometry.faces)
        if (face.face) AddTriangles(*face.face, separate);
    const Regrouped regrouped(geometry);
    ASSERT_EQ(regrouped.faces.size(), 3u);
    for (const auto& face : regrouped.faces) {
        AddTriangles(*face, merged);
        EXPECT_LT(face->GetVertexBuffer()->GetNumberOfVertices(), 2500u) << "nearly all of the huge buffer is unused";
        EXPECT_EQ(face->GetVizFace()->GetParts().width, ZelShortIndices);
        EXPECT_LE(face->GetVizFace()->GetParts().stripCount, 1u);
    }
    std::sort(separate.begin(), separate.end());
    std::sort(merged.begin(), merged.end());
    EXPECT_GT(separate.size(), 1000u);
    EXPECT_TRUE(merged == separate);

    // Without materials nobody needs the texture coordinates.
    const Regrouped bare(geometry, 0);
    ASSERT_EQ(bare.faces.size(), 3u);
    EXPECT_FALSE(bare.faces[0]->GetVertexBuffer()->HasTextures());
}

TEST_F(Regrouping, StripsAndFansJoinAtEvenPlaces)
{
    const BufferRef ten = MakeBuffer(10);
    const float up[] = {0, 0, 1};
    const struct {
        const char* what;
        std::vector<std::vector<unsigned int>> strips, fans;
        unsigned int triangles, strip;
    } cases[] = {{"even", {{0, 1, 2, 3}, {4, 5, 6, 7}}, {}, 0, 10},
                 {"odd", {{0, 1, 2, 3, 8}, {4, 5, 6, 7}}, {}, 0, 12},
                 {"a fan of one triangle", {}, {{0, 1, 2}}, 3, 0},
                 {"fans", {}, {{0, 1, 2, 3}}, 0, 4},
                 {"", {}, {{0, 1, 2, 3, 4, 5}}, 0, 8},
                 {"", {}, {{0, 1, 2, 3, 4, 5, 6}}, 0, 9},
                 {"", {}, {{0, 1, 2, 3, 4, 5, 6, 7}}, 0, 12}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        geometry.faces.clear();
        AddFace(ten, {}, test.strips, test.fans);
        const Regrouped regrouped(geometry);
        EXPECT_EQ(regrouped.faces.size(), 1u);
        EXPECT_EQ(regrouped.triangleCounts[0], test.triangles);
        EXPECT_EQ(regrouped.stripCounts[0], test.strip);
        EXPECT_EQ(regrouped.vertexCounts[0],
                  test.fans.size() == 1 && test.fans[0].size() < 5 ? test.fans[0].size() : 10);
    }
    geometry.faces.clear();
    AddFace(ten, {0, 1, 2, 2, 1, 3}, {}, {}, up);
    EXPECT_EQ(Regrouped(geometry).vertexCounts[0], 6u);
}

TEST_F(Regrouping, SomeFacesStayAlone)
{
    const BufferRef buffer = MakeBuffer(3);
    for (unsigned int f = 0; f < 20; ++f) AddFace(buffer, {0, 1, 2}, {}, {}, nullptr, f);
    EXPECT_EQ(Regrouped(geometry).faces.size(), 20u);
    AddFace(buffer, {0, 1, 2}, {}, {}, nullptr, 20);
    EXPECT_EQ(Regrouped(geometry).groupCount, 0) << "too many colours";

    geometry.faces.clear();
    AddFace(buffer, {0, 1, 2}, {}, {});
    AddFace(buffer, {0, 1, 7}, {}, {});
    EXPECT_EQ(Regrouped(geometry).faces.size(), 0u) << "an index without a vertex";

    geometry.faces.pop_back();
    const float triangle[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
    const int indices[] = {0, 3, 6};
    geometry.faces.push_back(
        {ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(triangle, 9, nullptr, 0, indices, 1, nullptr, 0, nullptr, nullptr, 0,
                                                   nullptr, nullptr, 0, ZelCopyVertices | ZelNeverRegroup, nullptr)),
         std::make_unique<ZelGraphicAttributeSet>()});
    EXPECT_EQ(Regrouped(geometry).indexCounts, nullptr);
}

// --- Edges and lines ---

namespace {
std::vector<std::array<float, 2>> SegmentsOf(Zel3DIndexedLineGPVBO* line) // x of both ends
{
    std::vector<std::array<float, 2>> segments;
    float* vertices;
    unsigned int count;
    line->GetVertices(vertices, count);
    const IndexList list = line->GetIndices();
    EXPECT_EQ(list.count % 2, 0u);
    for (unsigned int i = 0; i + 1 < list.count; i += 2) {
        EXPECT_LT(std::max(list.Vertex(i), list.Vertex(i + 1)), count);
        segments.push_back({vertices[list.Offset(i)], vertices[list.Offset(i + 1)]});
    }
    return segments;
}
using Segments = std::vector<std::array<float, 2>>;
}

TEST_F(Regrouping, MergedLinesHoldTheSameSegments)
{
    const float points[] = {0, 0, 0, 1, 0, 0, 2, 0, 0, 3, 0, 0};
    const std::unique_ptr<ZelGeomGPSet> set(ZelGeomGPSet::Allocate(5, ZelGeomBorderEdges));
    set->SetGP(0, new Zel3DLineGP(points, 3, 1, ZelLineSegments)); // the third point has no partner
    set->SetGP(1, new Zel3DLineGP(points, 3, 1, ZelLineOpen));
    set->SetGP(2, new Zel3DLineGP);
    set->SetGP(4, new Zel3DLineGP(points, 4, 1, ZelLineClosed));
    const unsigned int count = Tools::AllowEdgesToRegroup(set.get(), 0);
    EXPECT_EQ(count, 2u + 4 + 8);
    const auto merged = ZelRef<Zel3DIndexedLineGPVBO>::Take(Tools::RegroupLines(set.get(), count));
    EXPECT_EQ(SegmentsOf(merged.Get()), Segments({{0, 1}, {0, 1}, {1, 2}, {0, 1}, {1, 2}, {2, 3}, {3, 0}}));

    set->SetGP(3, new Zel3DMarkerGP(points, 1, ZelSymbolType(1), 1));
    EXPECT_EQ(Tools::AllowEdgesToRegroup(set.get(), 0), 0u) << "not only lines";
}

TEST_F(Regrouping, MergedEdgesHoldTheSameSegments)
{
    const float points[] = {0, 0, 0, 1, 0, 0, 2, 0, 0, 3, 0, 0};
    const int triangle[] = {0, 3, 6}, offsets[] = {0, 3, 9};
    const auto face =
        ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(points, 12, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                                  nullptr, nullptr, 0, ZelCopyVertices, nullptr));
    const std::unique_ptr<ZelGeomGPSet> set(ZelGeomGPSet::Allocate(4, ZelGeomCurves));
    for (int i = 0; i < 3; ++i) {
        auto* edge = new Zel3DEdgeGP(face.Get(), nullptr, offsets, std::array{2, 3, 1}[size_t(i)]);
        set->SetGP(i, edge);
        set->SetGAS(i, new ZelGraphicAttributeSet);
        edge->AddRef();
        geometry.edges.push_back(edge);
    }
    set->SetGP(3, new Zel3DEdgeGP(nullptr, nullptr, offsets, 3)); // its face is gone
    set->SetGAS(3, new ZelGraphicAttributeSet);

    EXPECT_EQ(Tools::AllowEdgesToRegroup(set.get(), 1), 6u);
    const auto merged = ZelRef<Zel3DIndexedLineGPVBO>::Take(Tools::RegroupLines(set.get(), 6));
    EXPECT_EQ(SegmentsOf(merged.Get()), Segments({{0, 1}, {0, 1}, {1, 3}}));
    const auto all = ZelRef<Zel3DIndexedLineGPVBO>::Take(Tools::RegroupLines(&geometry));
    EXPECT_EQ(SegmentsOf(all.Get()).size(), 3u);

    set->GetGAS(1)->rgba = 7;
    EXPECT_EQ(Tools::AllowEdgesToRegroup(set.get(), 1), 0u);
    EXPECT_EQ(Tools::AllowEdgesToRegroup(set.get(), 0), 6u);

    SurfacicRepGeometry empty;
    EXPECT_EQ(Tools::RegroupLines(&empty), nullptr);
}

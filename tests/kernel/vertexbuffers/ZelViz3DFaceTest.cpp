// Faces keep their triangles through every width, form and record.
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DFaceForBufferedFace.h"
#include "kernel/vertexbuffers/ZelViz3DFaceTrianglesIterator.h"
#include "kernel/vertexbuffers/ZelViz3DLODFace.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <memory>

namespace {
using Triangles = std::vector<std::array<unsigned int, 3>>;

Triangles TrianglesOf(const ZelViz3DFace& face)
{
    Triangles triangles;
    face.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) { triangles.push_back({a, b, c}); });
    return triangles;
}

// Two triangles, a strip of 5 and a fan of 4 over vertices up to the last.
ZelViz3DFace MakeFace(unsigned int last, const float* normal = nullptr)
{
    // All indices are offsets. The strip of 5 gives three triangles and the fan of 4 gives two, so
    // with the two separate ones a face has seven.
    const unsigned int triangles[] = {0, 3, 6, 9, 3, 3 * last}, strips[] = {0, 3, 6, 9, 12}, fans[] = {3, 6, 9, 12};
    const unsigned int stripSize = 5, fanSize = 4;
    return ZelViz3DFace(triangles, 2, strips, 1, &stripSize, fans, 1, &fanSize, normal);
}

TEST(ZelViz3DFace, StripsAndFansKeepTheirOrientation)
{
    // Every second triangle of a strip is wound the other way, so its corners 3, 6, 9 come out as
    // 3, 9, 6. Those of the fan all start at its first corner, 3.
    const Triangles expected = {{0, 3, 6}, {9, 3, 60}, {0, 3, 6}, {3, 9, 6}, {6, 9, 12}, {3, 6, 9}, {3, 9, 12}};
    EXPECT_EQ(TrianglesOf(MakeFace(20)), expected);
    EXPECT_EQ(MakeFace(20).CountTriangles(), expected.size());
}

TEST(ZelViz3DFace, WidthsFollowTheIndices)
{
    // The largest offsets are 60, 255, 300, 65535 and 90000, which lie on both sides of what a
    // byte and a short can hold.
    for (const unsigned int last : {20u, 85u, 100u, 21845u, 30000u}) {
        ZelViz3DFace face = MakeFace(last);
        const Triangles triangles = TrianglesOf(face);
        EXPECT_EQ(face.CompressIndices(), ZelIndexWidthFor(3 * last)) << last;
        EXPECT_EQ(TrianglesOf(face), triangles) << last;
        // The largest index is reported as a vertex number, although the face was given offsets.
        EXPECT_EQ(face.GetMaxIndex(), last);
        // The refused conversion must not touch the face, so its triangles are compared once more
        // afterwards.
        if (3 * last > 255) { EXPECT_EQ(face.ConvertIndicesTo(ZelByteIndices, 1), E_FAIL) << last; }
        EXPECT_EQ(TrianglesOf(face), triangles) << last;
    }
    ZelViz3DFace face = MakeFace(20);
    face.CompressIndices();
    ZelViz3DFaceTrianglesIterator indices(face);
    indices.SetIndex(5, 400); // no longer fits a byte
    EXPECT_EQ(indices.GetIndex(5), 400u);
    // Separate triangles, strip and fan count together: 6 + 5 + 4. The fan's last offset, 12, is
    // read as vertex 4.
    EXPECT_EQ(indices.GetNbIndices(), 15u);
    EXPECT_EQ(indices.GetFanIndex(3), 4u);
}

TEST(ZelViz3DFace, RecordsRoundTripAndSurviveDamage)
{
    const float normal[] = {0, 0, 1};
    for (const int version : {1101430, 1101910})
        for (const bool narrow : {false, true}) {
            ZelStreamer out;
            out.SetVersion(version);
            out.SetNumberOfVertices(101);
            // With 101 vertices in the stream, 100 is the last valid one, so the record reaches
            // right up to the limit.
            ZelViz3DFace face = MakeFace(100, normal);
            face.Stream(out, 0);
            for (int size = 0; size <= out.GetSize(); ++size) {
                ZelStreamer in(out.GetBuffer(), size);
                in.SetVersion(version);
                in.SetNumberOfVertices(101);
                in.SetNarrowIndices(narrow);
                ZelViz3DFace read;
                read.UnStream(in);
                EXPECT_EQ(in.IsCorrupted() != 0, size < out.GetSize());
                // Even a face read from a cut record may not lead beyond the last vertex, or
                // drawing it would read outside the vertex buffer.
                EXPECT_LE(read.GetMaxIndex(), 100u);
                if (size == out.GetSize()) {
                    EXPECT_EQ(TrianglesOf(read), TrianglesOf(face));
                    EXPECT_EQ(read.IsPacked(), narrow);
                    // Narrow reading keeps vertex numbers, and Unpack turns them into offsets. The
                    // triangles are reported as offsets in both forms, so they must not change; a
                    // face that is already unpacked must stay as it is.
                    read.Unpack();
                    EXPECT_EQ(TrianglesOf(read), TrianglesOf(face));
                }
            }
        }
}

TEST(ZelViz3DFaceForBufferedFace, KeepsVertexNumbersWhole)
{
    // These are vertex numbers, not offsets. The last one, 300, is too large for a byte.
    const unsigned int numbers[] = {0, 1, 2, 2, 1, 300};
    for (const unsigned int width : {0u, 1u, 2u}) {
        ZelViz3DFaceForBufferedFace face(numbers, 2, width);
        void *triangles, *strips, *fans;
        unsigned int triangleCount, stripCount, fanCount, stored, *stripSizes, *fanSizes;
        face.Get(triangles, triangleCount, strips, stripCount, stripSizes, fans, fanCount, fanSizes, stored, 1);
        EXPECT_EQ(triangleCount, 2u);
        // Width 0 can't hold 300, so the face moves up to 1; the widths 1 and 2 are kept as asked.
        EXPECT_EQ(stored, std::max(width, 1u));
        EXPECT_EQ(ZelLoadIndex(triangles, 5, stored), 300u);
        EXPECT_TRUE(face.IsPacked());
        // ForEachTriangle still reports offsets, so 300 comes out as 900.
        EXPECT_EQ(TrianglesOf(face), Triangles({{0, 3, 6}, {6, 3, 900}}));
    }
}

TEST(ZelVizPrimitiveSet, CarriesFacesOfALevelOfDetail)
{
    const unsigned int triangle[] = {0, 3, 99 * 3};
    auto** primitives = new ZelVizPrimitive*[3];
    primitives[0] = new ZelViz3DLODFace(triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr);
    // A face without triangles stands between the two others, so a mistake in the length of its
    // record would upset the face after it.
    primitives[1] = new ZelViz3DLODFace;
    primitives[2] = new ZelViz3DFace(MakeFace(60000));
    ZelVizSimplePrimitiveSet set(3, primitives, nullptr, ZelGeomFaces, 0);

    ZelStreamer stream;
    stream.SetNumberOfVertices(70000);
    stream.SetNarrowIndices(true);
    // The level uses vertices 0, 1 and 99, so its record counts 100 vertices, one more than the
    // largest. That is why one byte per index is enough, though the stream has 70000 vertices.
    primitives[0]->Stream(stream, 1);
    const int size = stream.GetSize();
    // The tag, 100 in three bytes, flags, both counts, three indices of one byte.
    const unsigned char expected[] = {4, 0, 0, 100, 0x41, 1, 255, 3, 0, 0, 0, 0, 1, 99};
    // The size has to agree first, since the comparison below reads that many bytes from the
    // expected array.
    ASSERT_EQ(size, int(sizeof expected));
    EXPECT_TRUE(std::equal(expected, expected + size, reinterpret_cast<const unsigned char*>(stream.GetBuffer())));

    ZelStreamer whole;
    whole.SetNumberOfVertices(70000);
    set.Stream(whole, 0);
    for (int cut = 0; cut <= whole.GetSize(); ++cut) {
        ZelStreamer in(whole.GetBuffer(), cut);
        in.SetNumberOfVertices(70000);
        ZelVizSimplePrimitiveSet read;
        read.UnStream(in);
        EXPECT_EQ(in.IsCorrupted() != 0, cut < whole.GetSize()) << cut;
        // Reading a level with a vertex count of its own must leave the stream's 70000 in place,
        // even when the data ends halfway.
        EXPECT_EQ(in.GetNumberOfVertices(), 70000);
        if (cut < whole.GetSize()) continue;
        ASSERT_EQ(read.GetCount(), 3u);
        for (unsigned int i = 0; i < 3; ++i)
            EXPECT_EQ(TrianglesOf(*ZelViz3DFace::From(read.GetPrimitive(i))),
                      TrianglesOf(*ZelViz3DFace::From(primitives[i])));
    }
}

TEST(Zel3DFaceGP, KeepsItsMeshBoxAndDecorationInAFile)
{
    const float vertices[] = {0, 0, 0, 2, 0, 0, 2, 4, 0, 0, 4, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto planar = ZelRef<Zel3DPlanarFaceGP>::Take(new Zel3DPlanarFaceGP(
        vertices, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices));
    // The corners span 2 in x and 4 in y, so the middle of y is 2 and half of x is 1.
    EXPECT_EQ(planar->GetBoxCenter()[1], 2);
    EXPECT_EQ(planar->GetHalfExtents()[0], 1);
    planar->SetDecoration("hole", 4);

    ZelStreamer stream;
    stream.SetNumberOfVertices(4); // by whoever writes or reads the rep
    planar->Stream(stream, 1);
    Zel3DPlanarFaceGP().Stream(stream, 1); // a face without anything is a whole record too
    // The marker follows both records. It is read back as 77 only if each face consumes exactly
    // what it wrote.
    stream.WriteInt(77, 0);
    stream.Reset();
    unsigned char tag;
    // With 1 as second argument Stream puts a tag in front, and the caller must take it off before
    // UnStream.
    stream.ReadUChar(tag);
    EXPECT_EQ(tag, 81);
    auto read = ZelRef<Zel3DPlanarFaceGP>::Take(new Zel3DPlanarFaceGP);
    read->UnStream(stream);

    int allocated, vertexFloats, normalFloats, counts[3];
    float *readVertices, *readNormals;
    int *readTriangles, *strips, *stripSizes, *fans, *fanSizes;
    read->Get(&allocated, &readVertices, &vertexFloats, &readNormals, &normalFloats, &readTriangles, &counts[0],
              &strips, &counts[1], &stripSizes, &fans, &counts[2], &fanSizes);
    // Fatal on purpose: the comparison that follows reads twelve floats through the returned
    // pointer.
    ASSERT_EQ(vertexFloats, 12);
    EXPECT_TRUE(std::equal(vertices, vertices + 12, readVertices));
    ASSERT_EQ(counts[0], 2);
    EXPECT_TRUE(std::equal(triangles, triangles + 6, readTriangles));
    EXPECT_EQ(normalFloats, 3);
    EXPECT_EQ(readNormals[2], 1);
    EXPECT_EQ(read->GetSphereRadius(), planar->GetSphereRadius());
    char* decoration;
    int length;
    // The text comes back in a buffer that the caller must free with operator delete, and its end
    // is known only from the length.
    EXPECT_EQ(read->GetDecoration(decoration, length), S_OK);
    EXPECT_EQ(std::string(decoration, size_t(length)), "hole");
    ::operator delete(decoration);

    stream.ReadUChar(tag);
    Zel3DPlanarFaceGP empty;
    empty.UnStream(stream);
    int marker;
    stream.ReadInt(marker);
    EXPECT_EQ(marker, 77);
    EXPECT_FALSE(stream.IsCorrupted());
}
}

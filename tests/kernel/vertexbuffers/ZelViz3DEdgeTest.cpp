// Edges keep their vertices through every storage, width, form and record.
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DEdgeIndicesIterator.h"

#include <gtest/gtest.h>

#include <vector>

namespace {
using Vertices = std::vector<unsigned int>;

Vertices VerticesOf(ZelViz3DEdge& edge)
{
    ZelViz3DEdgeIndicesIterator indices(edge);
    Vertices vertices;
    for (unsigned int i = 0; i < indices.GetNbIndices(); ++i) vertices.push_back(indices.GetIndex(i));
    return vertices;
}

// The edge is given offsets into the coordinates, three per vertex, so vertex 85 goes in as 255.
ZelViz3DEdge MakeEdge(const Vertices& vertices)
{
    Vertices offsets;
    for (const unsigned int vertex : vertices) offsets.push_back(3 * vertex);
    return ZelViz3DEdge(offsets.data(), unsigned(offsets.size()), ZelIntIndices, 1);
}

TEST(ZelViz3DEdge, KeepsItsVerticesInEveryWidthAndForm)
{
    // The cases lie on both sides of each width's limit. As offsets, 85 is 255 and still fits a
    // byte while 86 is 258; 21845 is 65535 and still fits a short while 30000 is 90000.
    for (const Vertices& vertices :
         {Vertices{0, 1, 2}, {0, 85}, {0, 86}, {5, 4, 3, 2, 1}, {1, 21845}, {1, 2, 30000}, {70000, 70001}}) {
        ZelViz3DEdge edge = MakeEdge(vertices);
        const unsigned int largest = edge.GetMaxIndex(), width = edge.CompressIndices();
        EXPECT_EQ(width, ZelIndexWidthFor(largest));
        EXPECT_EQ(VerticesOf(edge), vertices);
        // A refused conversion must leave the indices whole, which the comparisons further down
        // confirm.
        for (unsigned int narrower = 0; narrower < width; ++narrower)
            EXPECT_EQ(edge.ConvertIndicesTo(narrower, 1), E_FAIL);
        // Taken before the edge is widened, the copy must keep its own indices.
        ZelViz3DEdge copy = edge;
        EXPECT_EQ(edge.ConvertIndicesTo(ZelIntIndices, 1), S_OK);
        EXPECT_EQ(VerticesOf(edge), vertices);
        EXPECT_EQ(VerticesOf(copy), vertices);

        // Vertex numbers that just fit their width need more room as offsets.
        ZelViz3DEdge packed(vertices.data(), unsigned(vertices.size()), ZelIntIndices, 1, 1, 1, 0);
        // Compressing while the edge holds vertex numbers leaves Unpack no spare room: 86 fits a
        // byte, its offset 258 doesn't.
        packed.CompressIndices();
        EXPECT_EQ(VerticesOf(packed), vertices);
        packed.Unpack();
        EXPECT_FALSE(packed.IsPacked());
        EXPECT_EQ(VerticesOf(packed), vertices);
    }
}

TEST(ZelViz3DEdge, SmallIndicesNeedNoArray)
{
    // The last column is what Allocate returns: 0 for four bytes or two shorts, which need no
    // array, otherwise the size of the array, such as 6 for three shorts. A single int does count
    // as an array of 4.
    const struct {
        unsigned int count, width, bytes;
    } cases[] = {{4, ZelByteIndices, 0},  {5, ZelByteIndices, 5}, {2, ZelShortIndices, 0},
                 {3, ZelShortIndices, 6}, {1, ZelIntIndices, 4},  {0, ZelIntIndices, 0}};
    ZelViz3DEdge edge;
    for (const auto& c : cases) { // each drops what the one before had
        void* room;
        EXPECT_EQ(edge.Allocate(c.count, room, c.width, 1), c.bytes);
        // Whether room lies in the edge or in an array, it is filled the same way. Values from 200
        // down fit every width.
        for (unsigned int i = 0; i < c.count; ++i) ZelStoreIndex(room, i, c.width, 200 - i);
        Vertices expected;
        for (unsigned int i = 0; i < c.count; ++i) expected.push_back(200 - i);
        EXPECT_EQ(VerticesOf(edge), expected);
    }
    EXPECT_EQ(edge.ChangeIndices(nullptr, 3, ZelByteIndices), E_FAIL);
    EXPECT_TRUE(VerticesOf(edge).empty());
}

TEST(ZelViz3DEdge, TheIteratorWidensTheEdgeItWritesInto)
{
    ZelViz3DEdge edge = MakeEdge({0, 1, 2});
    edge.CompressIndices();
    ZelViz3DEdgeIndicesIterator indices(edge);
    // Vertex 100 is offset 300, too large for the bytes the edge was compressed to. Index 7 on the
    // next line is past the end and must change nothing.
    indices.SetIndex(1, 100);
    indices.SetIndex(7, 100);
    EXPECT_EQ(VerticesOf(edge), (Vertices{0, 100, 2}));
    // From here the iterator speaks in offsets: vertex 100 reads as 300, and writing 90000 stores
    // vertex 30000, which needs more than a short.
    indices.SetVerticesIndicesAsPosInArray(1);
    EXPECT_EQ(indices.GetIndex(1), 300u);
    indices.SetIndex(0, 90000);
    EXPECT_EQ(VerticesOf(edge), (Vertices{30000, 100, 2}));
    EXPECT_EQ(indices.GetIndex(3), 0u);
}

TEST(ZelViz3DEdge, RecordsRoundTripAndSurviveDamage)
{
    ZelStreamer small;
    small.SetNumberOfVertices(3);
    MakeEdge({0, 1, 2}).Stream(small, 1);
    // The explicit length 5 is needed because the record contains a zero byte, which would
    // otherwise end the string.
    EXPECT_EQ(std::string(small.GetBuffer(), size_t(small.GetSize())), std::string("\2\3\0\1\2", 5));

    for (const int vertexCount : {101, 300, 70000})
        for (const bool narrow : {false, true}) {
            ZelStreamer out;
            out.SetNumberOfVertices(vertexCount);
            const Vertices vertices = {0, unsigned(vertexCount - 1), 50};
            MakeEdge(vertices).Stream(out, 0);
            // Each shorter piece of the record must mark the stream as corrupted, and only the
            // whole one may pass.
            for (int size = 0; size <= out.GetSize(); ++size) {
                ZelStreamer in(out.GetBuffer(), size);
                in.SetNumberOfVertices(vertexCount);
                in.SetNarrowIndices(narrow);
                // The edge starts with other vertices, so that leftovers would show after reading.
                ZelViz3DEdge read = MakeEdge({1, 2});
                read.UnStream(in);
                EXPECT_EQ(in.IsCorrupted() != 0, size < out.GetSize());
                if (size < out.GetSize()) continue;
                EXPECT_EQ(VerticesOf(read), vertices);
                EXPECT_EQ(read.IsPacked(), narrow);
            }
        }
}
}

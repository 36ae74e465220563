#pragma once

#include <vector>

class ZelRender;
class ZelStreamer;

namespace zel {
// The triangles that fill the outlines of polygons, over the outlines' vertices and more behind them.
struct Triangles2D {
    std::vector<float> vertices; // x and y each
    std::vector<int> kinds;      // of the primitives: 4 triangles, 5 strip, 6 fan
    std::vector<int> sizes;      // how many indices each has
    std::vector<int> indices;    // of all, counted from 1

    // All outlines one after the other. Without a tessellation library there are vertices only.
    void Build(const float* xy, int contourCount, const int* contourSizes);
    void Build(const float* xy, int contourCount, const int* contourSizes, int mode); // overlaps as the mode says

    int GetVertexCount() const { return int(vertices.size() / 2); }
    int GetPrimitiveCount() const { return int(kinds.size()); }
    int GetLargestIndex() const;
    void DropPrimitives();

    // Whether a render's box touches one of them.
    int IsInBox(ZelRender* render) const;

    void ReadVertices(ZelStreamer& streamer, int storedCount);
    void WritePrimitives(ZelStreamer& streamer, bool sizesFirst) const;
    void ReadPrimitives(ZelStreamer& streamer, bool sizesFirst); // without them, and corrupted, when they can't be true

private:
    template<class Tessellate> void Make(const float* xy, int vertexCount, Tessellate tessellate);
};
}

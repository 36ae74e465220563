#pragma once

#include <atomic>
#include <cstddef>
#include <memory>

class ZelViz3DFace;
class ZelVizVertexBuffer;
namespace zel {
class BoxPyramid;

// Boxes around runs of sixteen triangles of a large face, numbered as ZelViz3DFace::ForEachTriangle visits them. Made
// when somebody first looks for the triangles at a place, for one state of the vertices.
class TriangleRuns {
public:
    static constexpr size_t Length = 16, Worthwhile = 256; // triangles

    TriangleRuns() = default;
    TriangleRuns(const TriangleRuns&) = delete;
    TriangleRuns& operator=(const TriangleRuns&) = delete;
    ~TriangleRuns() { Clear(); }

    std::shared_ptr<const BoxPyramid> Get(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer);
    void Clear()
    {
        if (m_kept.load(std::memory_order_relaxed)) Forget();
    }

private:
    struct Kept;
    void Forget();
    std::atomic<Kept*> m_kept = nullptr; // read and written under one lock for all faces
};
}

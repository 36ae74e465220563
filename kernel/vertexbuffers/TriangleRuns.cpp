#include "kernel/vertexbuffers/TriangleRuns.h"

#include "kernel/core/BoxPyramid.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <mutex>

using namespace zel;

struct TriangleRuns::Kept {
    const float* vertices;
    unsigned int change;
    std::shared_ptr<const BoxPyramid> boxes;
};

namespace {
constinit std::mutex s_lock;
}

std::shared_ptr<const BoxPyramid> TriangleRuns::Get(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer)
{
    const float* const vertices = buffer.GetVertices();
    const unsigned int change = buffer.GetChange();
    const std::scoped_lock lock(s_lock);
    Kept* kept = m_kept;
    if (kept && kept->vertices == vertices && kept->change == change) return kept->boxes;

    const size_t floats = 3 * size_t(buffer.GetNumberOfVertices());
    std::vector<BoxPyramid::Rounded> boxes((face.CountTriangles() + Length - 1) / Length);
    size_t triangle = 0;
    face.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        BoxPyramid::Rounded& box = boxes[triangle++ / Length];
        if (std::max({a, b, c}) + size_t(2) >= floats) return; // damaged files
        for (const unsigned int corner : {a, b, c}) box.Add(vertices + corner);
    });
    if (!kept) m_kept = kept = new Kept;
    *kept = {vertices, change, std::make_shared<const BoxPyramid>(std::move(boxes))};
    return kept->boxes;
}

void TriangleRuns::Forget()
{
    const std::scoped_lock lock(s_lock);
    delete m_kept.exchange(nullptr);
}

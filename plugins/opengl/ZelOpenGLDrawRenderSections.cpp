#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <span>

namespace {
using Triangle = std::array<std::array<float, 3>, 3>;

// Triangles in boxes within boxes, so that a fragment looks only at those near its ray. In texels of four numbers: a
// box's lowest corner and the place behind all that it holds, its highest corner and the number of its own triangles,
// then these or the two boxes in it.
class SectionTree {
public:
    explicit SectionTree(std::span<Triangle> triangles)
    {
        for (const Triangle& triangle : triangles)
            for (const auto& corner : triangle)
                for (const float x : corner) m_margin = std::max(m_margin, 1e-5f * std::abs(x));
        Add(triangles);
    }
    const std::vector<float>& GetTexels() const { return m_texels; }

private:
    void Add(std::span<Triangle> triangles)
    {
        constexpr size_t fewTriangles = 4;
        std::array<float, 3> low = triangles[0][0], high = low;
        for (const Triangle& triangle : triangles)
            for (const auto& corner : triangle)
                for (size_t i = 0; i < 3; ++i) {
                    low[i] = std::min(low[i], corner[i]);
                    high[i] = std::max(high[i], corner[i]);
                }

        const size_t place = m_texels.size();
        m_texels.resize(place + 8);
        const bool isLeaf = triangles.size() <= fewTriangles;
        if (isLeaf) {
            for (const Triangle& triangle : triangles)
                for (const auto& corner : triangle)
                    m_texels.insert(m_texels.end(), {corner[0], corner[1], corner[2], 0});
        } else {
            size_t longest = 0;
            for (size_t i = 1; i < 3; ++i)
                if (high[i] - low[i] > high[longest] - low[longest]) longest = i;
            const size_t half = triangles.size() / 2;
            const auto middle = [=](const Triangle& t) { return t[0][longest] + t[1][longest] + t[2][longest]; };
            std::nth_element(triangles.begin(), triangles.begin() + ptrdiff_t(half), triangles.end(),
                             [&](const Triangle& a, const Triangle& b) { return middle(a) < middle(b); });
            Add(triangles.first(half));
            Add(triangles.subspan(half));
        }

        float* const box = &m_texels[place];
        for (size_t i = 0; i < 3; ++i) {
            box[i] = low[i] - m_margin;
            box[4 + i] = high[i] + m_margin;
        }
        box[3] = float(m_texels.size() / 4);
        box[7] = isLeaf ? float(triangles.size()) : 0;
    }

    std::vector<float> m_texels;
    float m_margin = 0; // rays that graze a box meet it
};
}

// What a section filter leaves is bounded by closed surfaces. Drawing everything is better than nothing when they can't
// be computed.
void ZelOpenGLDrawRender::DrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    ZelDrawRender::DrawClippingSections(filter);
    float *positions = nullptr, *normals = nullptr;
    int *indices = nullptr, *trianglesPerZone = nullptr;
    int floatCount = 0, zoneCount = 0;
    if (GetClippingVolumeDomains(positions, normals, floatCount, indices, trianglesPerZone, zoneCount) < 0) return;
    const std::unique_ptr<float[]> ownedPositions(positions), ownedNormals(normals);
    const std::unique_ptr<int[]> ownedIndices(indices), ownedCounts(trianglesPerZone);

    size_t count = 0;
    for (int i = 0; i < zoneCount; ++i) count += size_t(trianglesPerZone[i]);
    std::vector<Triangle> triangles(std::max<size_t>(count, 1)); // nothing is left: no point lies in one without size
    const double* const m = m_drawing.GetMatrix().m;
    for (size_t i = 0; i < 3 * count; ++i) {
        const float* const p = positions + indices[i];
        for (size_t r = 0; r < 3; ++r)
            triangles[i / 3][i % 3][r] = float(m[r] * p[0] + m[4 + r] * p[1] + m[8 + r] * p[2] + m[12 + r]);
    }
    m_drawing.SetSections(SectionTree(triangles).GetTexels());
}

void ZelOpenGLDrawRender::EndDrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    m_drawing.SetSections({});
    ZelDrawRender::EndDrawClippingSections(filter);
}

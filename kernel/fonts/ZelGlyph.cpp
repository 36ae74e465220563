#include "kernel/fonts/ZelGlyph.h"

#include "kernel/fonts/ZelBezierGlyph.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstdlib>

using namespace zel;

ZelOutlineGlyph::ZelOutlineGlyph(const ZelBezierGlyph& outline, double sag) { outline.Flatten(sag, m_sizes, m_points); }

void ZelOutlineGlyph::Show2DGlyph(const GlyphPlacement& placement, Zel2DGeomTextPolylineList& list) const
{
    const float* p = m_points.data();
    for (int size : m_sizes) {
        for (int i = 0; i < size; ++i) placement.Append(list.points, p[2 * i], p[2 * i + 1]);
        placement.Append(list.points, p[0], p[1]);
        list.sizes.push_back(size + 1);
        p += 2 * size;
    }
}

// Filling takes time with each crossing of two sides, and with the square of their number. Letters have a handful and
// some thousands; a damaged file may bring millions, and such a character stays empty. Few sides lie above one another,
// so that few pairs are looked at. Sides that lie on one another cross as well: a letter that is squeezed flat has no
// others.
bool ZelOutlineGlyph::IsSimple() const
{
    constexpr size_t mostSides = 30000;
    if (m_points.size() / 2 > mostSides) return false;
    struct Side {
        float left, right, a[2], b[2];
    };
    std::vector<Side> sides;
    const float* p = m_points.data();
    for (const int size : m_sizes) {
        for (int i = 0; i < size; ++i) {
            const float *a = p + 2 * i, *b = p + 2 * ((i + 1) % size);
            sides.push_back({std::min(a[0], b[0]), std::max(a[0], b[0]), {a[0], a[1]}, {b[0], b[1]}});
        }
        p += 2 * size;
    }
    std::sort(sides.begin(), sides.end(), [](const Side& a, const Side& b) { return a.left < b.left; });

    const auto getSide = [](const Side& s, const float(&point)[2]) {
        return (s.b[0] - s.a[0]) * (point[1] - s.a[1]) - (s.b[1] - s.a[1]) * (point[0] - s.a[0]);
    };
    const auto overlap = [](const Side& one, const Side& other) { // on one line
        const bool isUpright = one.left == one.right;
        const auto [low, high] = std::minmax(one.a[isUpright], one.b[isUpright]);
        const auto [otherLow, otherHigh] = std::minmax(other.a[isUpright], other.b[isUpright]);
        return std::max(low, otherLow) < std::min(high, otherHigh);
    };
    int pairs = 20000000, crossings = 2000;
    for (size_t i = 0; i < sides.size(); ++i)
        for (size_t k = i + 1; k < sides.size() && sides[k].left <= sides[i].right; ++k) {
            if (--pairs < 0) return false;
            const Side &one = sides[i], &other = sides[k];
            const float a = getSide(one, other.a), b = getSide(one, other.b);
            const bool cross =
                a == 0 && b == 0 ? overlap(one, other) : a * b < 0 && getSide(other, one.a) * getSide(other, one.b) < 0;
            if (cross && --crossings < 0) return false;
        }
    return true;
}

std::unique_ptr<Zel2DGeomTextTriPrimitiveList> ZelOutlineGlyph::Fill() const
{
    const ShortMemoryWatch watch;
    auto triangles = std::make_unique<Zel2DGeomTextTriPrimitiveList>();
    if (m_sizes.empty() || !IsSimple()) return triangles;
    constexpr int nonZeroWinding = 2;
    auto* vertices = static_cast<float*>(std::malloc(m_points.size() * sizeof(float)));
    if (!vertices) throw std::bad_alloc();
    std::copy(m_points.begin(), m_points.end(), vertices);
    int primitiveCount = 0, vertexCount = 0;
    int *sizes = nullptr, *kinds = nullptr, *indices = nullptr;
    TesselationOpt(&vertices, int(m_sizes.size()), m_sizes.data(), &primitiveCount, &sizes, &kinds, &indices,
                   nonZeroWinding, &vertexCount);
    ZelFailWhenMemoryIsShort(false, [&] {
        if (primitiveCount <= 0 || vertexCount <= 1) return false;
        triangles->vertices.assign(vertices, vertices + 2 * (vertexCount - 1));
        int indexCount = 0;
        for (int i = 0; i < primitiveCount; ++i) indexCount += sizes[i];
        triangles->kinds.assign(kinds, kinds + primitiveCount);
        triangles->sizes.assign(sizes, sizes + primitiveCount);
        triangles->indices.assign(indices, indices + indexCount);
        return true;
    });
    for (void* array : {static_cast<void*>(vertices), static_cast<void*>(sizes), static_cast<void*>(kinds),
                        static_cast<void*>(indices)})
        std::free(array);
    if (watch.HasSeenAny()) throw std::bad_alloc(); // the letter is filled later
    return triangles;
}

void ZelOutlineGlyph::Show2DGlyph(const GlyphPlacement& placement, Zel2DGeomTextTriPrimitiveList& list) const
{
    if (!m_triangles) m_triangles = Fill();
    const int first = int(list.vertices.size()) / 2;
    for (size_t i = 0; i < m_triangles->vertices.size(); i += 2)
        placement.Append(list.vertices, m_triangles->vertices[i], m_triangles->vertices[i + 1]);
    for (int index : m_triangles->indices) list.indices.push_back(first + index);
    list.kinds.insert(list.kinds.end(), m_triangles->kinds.begin(), m_triangles->kinds.end());
    list.sizes.insert(list.sizes.end(), m_triangles->sizes.begin(), m_triangles->sizes.end());
    list.ends.push_back(list.sizes.size());
}

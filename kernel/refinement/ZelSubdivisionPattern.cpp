#include "kernel/refinement/ZelSubdivisionPattern.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <climits>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <new>
#include <vector>

namespace {
constexpr unsigned int kMaxLevel = 3, kLevels = kMaxLevel + 1;

template<class T> void append(unsigned int& count, T*& array, T a, T b, T c)
{
    T* grown = static_cast<T*>(std::realloc(array, (size_t(count) + 1) * 3 * sizeof(T)));
    if (!grown) throw std::bad_alloc();
    array = grown;
    array[3 * count] = a, array[3 * count + 1] = b, array[3 * count + 2] = c;
    ++count;
}

void subdivide(const std::array<float, 3>& a, const std::array<float, 3>& b, unsigned int levelA, unsigned int levelB,
               unsigned int& count, float*& points)
{
    if (!levelA && !levelB) return;
    const std::array<float, 3> middle{(a[0] + b[0]) * 0.5f, (a[1] + b[1]) * 0.5f, (a[2] + b[2]) * 0.5f};
    if (levelA) --levelA;
    if (levelB) --levelB;

    // The middle takes the smaller level, and each half grades from its own end towards it.
    const unsigned int atMiddle = mymin(levelA, levelB);
    subdivide(a, middle, levelA, atMiddle, count, points);
    append(count, points, middle[0], middle[1], middle[2]);
    subdivide(middle, b, atMiddle, levelB, count, points);
}

void grade(const std::array<float, 3>& a, const std::array<float, 3>& b, unsigned int levelA, unsigned int levelB,
           unsigned int& count, float*& points)
{
    subdivide(a, b, mymin(levelA, kMaxLevel), mymin(levelB, kMaxLevel), count, points);
}

// Patterns are made without a lock: when two threads make the same one, the second is dropped.
template<class Pattern, size_t N> struct Cache {
    std::array<std::atomic<Pattern*>, N> patterns{};
    ~Cache()
    {
        for (auto& pattern : patterns) delete pattern.load();
    }
    template<class... Levels> const Pattern& Get(Levels... levels)
    {
        size_t index = 0;
        ((index = index * kLevels + mymin(levels, kMaxLevel)), ...);
        if (Pattern* known = patterns[index].load(std::memory_order_acquire)) return *known;
        auto made = std::make_unique<Pattern>(levels...);
        Pattern* expected = nullptr;
        return patterns[index].compare_exchange_strong(expected, made.get()) ? *made.release() : *expected;
    }
};
}

ZelSubdivisionPattern::~ZelSubdivisionPattern()
{
    std::free(m_vertices);
    std::free(m_triangles);
}

ZelBarSubdivisionPattern::~ZelBarSubdivisionPattern() { std::free(m_vertices); }

ZelKVSubdivisionPattern::ZelKVSubdivisionPattern(unsigned int l12at1, unsigned int l12at2, unsigned int l20at0,
                                                 unsigned int l20at2, unsigned int l01at0, unsigned int l01at1)
{
    std::array<float, 3> corners[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    for (const auto& corner : corners) AddVertex(m_nbVertices, m_vertices, corner[0], corner[1], corner[2]);

    const auto side = [&](unsigned int from, unsigned int to, unsigned int levelFrom, unsigned int levelTo) {
        std::vector<unsigned int> numbers{from};
        const unsigned int first = m_nbVertices;
        grade(corners[from], corners[to], levelFrom, levelTo, m_nbVertices, m_vertices);
        for (unsigned int i = first; i < m_nbVertices; ++i) numbers.push_back(i);
        numbers.push_back(to);
        return numbers;
    };
    auto side12 = side(1, 2, l12at1, l12at2), side20 = side(2, 0, l20at2, l20at0), side01 = side(0, 1, l01at0, l01at1);
    CreateSubdivisionPattern(corners[0].data(), corners[1].data(), corners[2].data(), m_nbVertices, m_nbTriangles,
                             m_vertices, m_triangles, unsigned(side12.size()), side12.data(), unsigned(side20.size()),
                             side20.data(), unsigned(side01.size()), side01.data());
}

const ZelKVSubdivisionPattern& ZelKVSubdivisionPattern::Get(unsigned int l12at1, unsigned int l12at2,
                                                            unsigned int l20at0, unsigned int l20at2,
                                                            unsigned int l01at0, unsigned int l01at1)
{
    static Cache<ZelKVSubdivisionPattern, 4096> cache;
    return cache.Get(l12at1, l12at2, l20at0, l20at2, l01at0, l01at1);
}

ZelKVBarSubdivisionPattern::ZelKVBarSubdivisionPattern(unsigned int levelAtFirst, unsigned int levelAtSecond)
{
    unsigned int inner = 0;
    float* points = nullptr;
    grade({1, 0, 0}, {0, 1, 0}, levelAtFirst, levelAtSecond, inner, points);
    const std::unique_ptr<float, decltype(&std::free)> owner(points, &std::free);

    m_vertices = static_cast<float*>(std::malloc((inner + 2) * 2 * sizeof(float)));
    if (!m_vertices) throw std::bad_alloc();
    m_nbVertices = inner + 2;
    m_vertices[0] = 1, m_vertices[1] = 0;
    for (unsigned int i = 0; i < inner; ++i) std::copy_n(points + 3 * i, 2, m_vertices + 2 * (i + 1));
    m_vertices[2 * inner + 2] = 0, m_vertices[2 * inner + 3] = 1;
}

const ZelKVBarSubdivisionPattern& ZelKVBarSubdivisionPattern::Get(unsigned int levelAtFirst, unsigned int levelAtSecond)
{
    static Cache<ZelKVBarSubdivisionPattern, 16> cache;
    return cache.Get(levelAtFirst, levelAtSecond);
}

unsigned int mymin(unsigned int a, unsigned int b) { return a < b ? a : b; }

void InternalSubdivision(float* a, float* b, unsigned int levelA, unsigned int levelB, unsigned int& count,
                         float*& points)
{
    count = 0;
    points = nullptr;
    grade({a[0], a[1], a[2]}, {b[0], b[1], b[2]}, levelA, levelB, count, points);
}

void AddVertex(unsigned int& count, float*& vertices, float x, float y, float z) { append(count, vertices, x, y, z); }

void AddTriangle(unsigned int& count, unsigned int*& triangles, unsigned int a, unsigned int b, unsigned int c)
{
    append(count, triangles, a, b, c);
}

void AddFan(unsigned int& count, unsigned int*& triangles, unsigned int centre, unsigned int n, unsigned int* ring)
{
    for (unsigned int k = 1; k < n; ++k) AddTriangle(count, triangles, centre, ring[k - 1], ring[k]);
}

void AddBand(unsigned int& count, unsigned int*& triangles, unsigned int len1, unsigned int* row1, unsigned int len2,
             unsigned int* row2)
{
    if (len1 < 2 || len2 < 2) return;
    unsigned int i = 1, j = len2 - 2;
    AddTriangle(count, triangles, row1[0], row1[1], row2[j]);
    while (i < len1 - 1 || j > 0) {
        // The row that lags behind, as a fraction of its length, goes on.
        const float t1 = float(i) / float(len1 - 1), t2 = float(len2 - 1 - j) / float(len2 - 1);
        if (j == 0 || (i < len1 - 1 && t1 < t2)) {
            AddTriangle(count, triangles, row2[j], row1[i], row1[i + 1]);
            ++i;
        } else {
            AddTriangle(count, triangles, row1[i], row2[j - 1], row2[j]);
            --j;
        }
    }
}

void AddRegularBand(unsigned int& count, unsigned int*& triangles, unsigned int len1, unsigned int* row1,
                    unsigned int len2, unsigned int* row2)
{
    if (!len1 || !len2) return;
    unsigned int i = 0, j = 0;
    while (i < len1 - 1 || j < len2 - 1) {
        const bool first = j == len2 - 1 || (i < len1 - 1 && float(i) / float(len1 - 1) <= float(j) / float(len2 - 1));
        if (first) {
            AddTriangle(count, triangles, row2[j], row1[i], row1[i + 1]);
            ++i;
        } else {
            AddTriangle(count, triangles, row1[i], row2[j + 1], row2[j]);
            ++j;
        }
    }
}

void CreateSubdivisionPattern(float* p0, float* p1, float* p2, unsigned int& nbVertices, unsigned int& nbTriangles,
                              float*& vertices, unsigned int*& triangles, unsigned int len12, unsigned int* side12,
                              unsigned int len20, unsigned int* side20, unsigned int len01, unsigned int* side01)
{
    if (len12 < 2 || len20 < 2 || len01 < 2) return;

    // A side without inner vertices leaves a band or a fan between the two others.
    if (len12 == 2) {
        if (len20 > 2 && len01 > 2) return AddBand(nbTriangles, triangles, len01, side01, len20, side20);
        if (len20 > 2) return AddFan(nbTriangles, triangles, side12[0], len20, side20);
        if (len01 > 2) return AddFan(nbTriangles, triangles, side20[0], len01, side01);
        return AddTriangle(nbTriangles, triangles, side01[0], side12[0], side20[0]);
    }
    if (len20 == 2) {
        if (len01 > 2) return AddBand(nbTriangles, triangles, len12, side12, len01, side01);
        return AddFan(nbTriangles, triangles, side01[0], len12, side12);
    }
    if (len01 == 2) return AddBand(nbTriangles, triangles, len20, side20, len12, side12);

    // Otherwise the longest side gives up one row, and the smaller triangle behind it is filled the same way.
    const auto peel = [&](unsigned int length, unsigned int* side, unsigned int from, unsigned int to) {
        std::vector<unsigned int> row{from};
        const std::array<float, 3> a{vertices[3 * from], vertices[3 * from + 1], vertices[3 * from + 2]};
        const std::array<float, 3> b{vertices[3 * to], vertices[3 * to + 1], vertices[3 * to + 2]};
        for (unsigned int k = 1; k < length - 2; ++k) {
            const float t = float(k) / float(length - 2);
            row.push_back(nbVertices);
            AddVertex(nbVertices, vertices, a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1]),
                      a[2] + t * (b[2] - a[2]));
        }
        row.push_back(to);
        AddRegularBand(nbTriangles, triangles, length, side, length - 1, row.data());
        return row;
    };
    if (len20 <= len12 && len01 <= len12) {
        auto row = peel(len12, side12, side01[len01 - 2], side20[1]);
        CreateSubdivisionPattern(p0, p1, p2, nbVertices, nbTriangles, vertices, triangles, len12 - 1, row.data(),
                                 len20 - 1, side20 + 1, len01 - 1, side01);
    } else if (len01 <= len20) {
        auto row = peel(len20, side20, side12[len12 - 2], side01[1]);
        CreateSubdivisionPattern(p0, p1, p2, nbVertices, nbTriangles, vertices, triangles, len12 - 1, side12, len20 - 1,
                                 row.data(), len01 - 1, side01 + 1);
    } else {
        auto row = peel(len01, side01, side20[len20 - 2], side12[1]);
        CreateSubdivisionPattern(p0, p1, p2, nbVertices, nbTriangles, vertices, triangles, len12 - 1, side12 + 1,
                                 len20 - 1, side20, len01 - 1, row.data());
    }
}

void ZelCreateTriangularPattern(unsigned int n, float** vertices, int** triangles, int* nbTriangles, int* nbVertices)
{
    *vertices = nullptr, *triangles = nullptr;
    *nbTriangles = *nbVertices = 0;
    const unsigned long long parts = n + 1ull;
    if (parts >= 46340) return; // parts * parts must stay an int

    const int m = int(parts), vertexCount = int((parts + 1) * (parts + 2) / 2), triangleCount = m * m;
    auto* v = static_cast<float*>(std::malloc(size_t(vertexCount) * 3 * sizeof(float)));
    auto* t = static_cast<int*>(std::malloc(size_t(triangleCount) * 3 * sizeof(int)));
    if (!v || !t) return std::free(v), std::free(t);
    *vertices = v, *triangles = t;
    *nbVertices = vertexCount, *nbTriangles = triangleCount;

    const auto number = [](int row, int column) { return int((long long)(row) * (row + 1) / 2) + column; };
    for (int r = 0; r <= m; ++r)
        for (int c = 0; c <= r; ++c)
            for (int weight : {m - r, c, r - c}) *v++ = float(weight) / float(m);
    for (int r = 1; r <= m; ++r)
        for (int c = 0; c < r; ++c) {
            for (int corner : {number(r, c), number(r - 1, c), number(r, c + 1)}) *t++ = corner;
            if (c == r - 1) break;
            for (int corner : {number(r, c + 1), number(r - 1, c), number(r - 1, c + 1)}) *t++ = corner;
        }
}

void ZelCreateLinearPattern(unsigned int n, float** vertices, int* nbVertices)
{
    *vertices = nullptr;
    *nbVertices = 0;
    if (n > unsigned(INT_MAX) - 2) return;
    auto* v = static_cast<float*>(std::malloc((size_t(n) + 2) * 2 * sizeof(float)));
    if (!v) return;
    *vertices = v;
    *nbVertices = int(n + 2);
    for (unsigned int i = 0; i < n + 2; ++i) {
        const float t = float(i) / float(n + 1);
        *v++ = t, *v++ = 1 - t;
    }
}

float ComputeTriangleArea(float* a, float* b, float* c)
{
    const auto length = [](const float* p, const float* q) {
        return std::hypot(double(q[0]) - p[0], double(q[1]) - p[1], double(q[2]) - p[2]);
    };
    const double l1 = length(a, b), l2 = length(a, c), l3 = length(b, c);
    // Rounding can push the product of a flat triangle below 0.
    return float(std::sqrt(std::max(0.0, (l1 + l2 + l3) * (l1 + l2 - l3) * (l1 - l2 + l3) * (l2 + l3 - l1) * 0.0625)));
}

void ComputeBarycentricCoordinates(float* a, float* b, float* c, float* p, float& wa, float& wb, float& wc)
{
    wa = ComputeTriangleArea(p, b, c), wb = ComputeTriangleArea(p, a, c), wc = ComputeTriangleArea(p, a, b);
    const float sum = wa + wb + wc;
    if (sum < 0.0001f) std::puts("pb");
    if (!(sum > 0)) {
        wa = wb = wc = 1.f / 3;
        return;
    }
    wa /= sum, wb /= sum, wc /= sum;
}

#include "kernel/picking/ZelBoxClash.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/vertexbuffers/IndexList.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {
using Coordinates = std::array<float, 3>;

Coordinates operator-(const Coordinates& a, const Coordinates& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
float Dot(const Coordinates& a, const Coordinates& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
Coordinates Cross(const Coordinates& a, const Coordinates& b)
{
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

float Smallest() { return float(1e6 * ZelGetDefaultTolerance().boxClash); } // of a square that one may divide by

// A vertex in the box's frame, and on which side of the box it lies along each axis: -1, 0 or 1.
struct Vertex {
    Coordinates at;
    std::array<int, 3> side;
    bool IsInside() const { return side[0] == 0 && side[1] == 0 && side[2] == 0; }
};

struct Box {
    const float *centre, *axes;
    Zel4x4Matrix* matrix;
    Coordinates half, grown;

    Box(const float* centre, const float* axes, const float* halfSizes, Zel4x4Matrix* matrix, float tolerance)
        : centre(centre), axes(axes), matrix(matrix)
    {
        for (int a = 0; a < 3; ++a) half[a] = halfSizes[a], grown[a] = halfSizes[a] + tolerance;
    }

    Vertex Place(const float* vertex) const
    {
        if (matrix) {
            const ZelMathPointf point = *matrix * ZelMathPointf(vertex[0], vertex[1], vertex[2]);
            return Classify({point.x, point.y, point.z});
        }
        const Coordinates offset = {vertex[0] - centre[0], vertex[1] - centre[1], vertex[2] - centre[2]};
        return Classify({Dot(offset, {axes[0], axes[1], axes[2]}), Dot(offset, {axes[3], axes[4], axes[5]}),
                         Dot(offset, {axes[6], axes[7], axes[8]})});
    }
    Vertex Classify(const Coordinates& at) const
    {
        Vertex vertex{at, {}};
        for (int a = 0; a < 3; ++a) vertex.side[a] = at[a] < -grown[a] ? -1 : at[a] > grown[a] ? 1 : 0;
        return vertex;
    }
};

// All of them lie beyond the same face of the box.
template<class... Vertices> bool AreApart(const Vertex& first, const Vertices&... others)
{
    for (int a = 0; a < 3; ++a)
        if (first.side[a] != 0 && ((others.side[a] == first.side[a]) && ...)) return true;
    return false;
}

bool DoesSegmentCrossFace(const Box& box, const Vertex& from, const Vertex& to)
{
    const Coordinates along = to.at - from.at;
    for (int j = 0; j < 3; ++j) {
        if (from.side[j] == to.side[j] || along[j] * along[j] < Smallest()) continue;
        for (const int face : {-1, 1}) {
            if (from.side[j] != face && to.side[j] != face) continue;
            const float way = (face * box.half[j] - from.at[j]) / along[j];
            const auto isWithin = [&](int axis) {
                return !(std::abs(from.at[axis] + way * along[axis]) > box.grown[axis]);
            };
            if (isWithin((j + 1) % 3) && isWithin((j + 2) % 3)) return true;
        }
    }
    return false;
}

// The last case: the box pierces the triangle, or its corner does.
bool DoesBoxEdgeCross(const Box& box, const Vertex& a, const Vertex& b, const Vertex& c)
{
    const Coordinates normal = Cross(b.at - a.at, c.at - a.at);
    int dominant = 0;
    for (int axis = 1; axis < 3; ++axis)
        if (std::abs(normal[axis]) > std::abs(normal[dominant])) dominant = axis;

    // Seen along the dominant axis, where the triangle is largest.
    const int p = (dominant + 1) % 3, q = (dominant + 2) % 3;
    const auto turn = [&](const Coordinates& u, const Coordinates& w) { return u[p] * w[q] - u[q] * w[p]; };
    const float orientation = turn(b.at - a.at, c.at - a.at) >= 0 ? 1.f : -1.f;
    const auto isInTriangle = [&](const Coordinates& x) {
        return orientation * turn(b.at - a.at, x - a.at) >= 0 && orientation * turn(c.at - b.at, x - b.at) >= 0 &&
               orientation * turn(a.at - c.at, x - c.at) >= 0;
    };
    const auto reaches = [&](int axis, int face) {
        const int beyond = (a.side[axis] == face) + (b.side[axis] == face) + (c.side[axis] == face);
        return beyond == 1 || beyond == 2;
    };

    for (int k = 0; k < 3; ++k) {
        const int second = (k + 1) % 3, edge = (k + 2) % 3;
        for (const int faceA : {-1, 1}) {
            if (!reaches(k, faceA)) continue;
            for (const int faceB : {-1, 1}) {
                if (!reaches(second, faceB)) continue;
                Coordinates from;
                from[k] = faceA * box.half[k];
                from[second] = faceB * box.half[second];
                from[edge] = -box.half[edge];
                Coordinates to = from;
                to[edge] = box.half[edge];

                const float start = Dot(normal, from - a.at), end = Dot(normal, to - a.at);
                if ((start < 0 && end < 0) || (start > 0 && end > 0)) continue;
                const float way = (start - end) * (start - end) < Smallest() ? 0.5f : start / (start - end);
                to[edge] = (2 * way - 1) * box.half[edge];
                if (isInTriangle(to)) return true;
            }
        }
    }
    return false;
}

int CheckTriangles(const float* centre, const float* axes, const float* halfSizes, const float* vertices, int count,
                   const void* indices, int width, Zel4x4Matrix* matrix, float tolerance, bool strip)
{
    if (count <= 2 || unsigned(width) > ZelIntIndices) return 0;
    if (!matrix) { // with one, the vertices are in another frame than these bounds
        float bounds[6];
        ZelBoxClash::GetRegularMathBox(centre, axes, halfSizes, bounds);
        if (!ZelBoxClash::CheckHullAgainstRegularBox(vertices, count, indices, width, bounds, tolerance)) return 0;
    }

    ZelBoxClash::Cache cache;
    cache.mode = strip;
    for (int i = 0; i + 2 < count; ++i) {
        float triangle[9];
        const int corners[] = {strip ? i : 0, i + 1, i + 2};
        for (int c = 0; c < 3; ++c)
            std::copy_n(vertices + ZelLoadIndex(indices, size_t(corners[c]), unsigned(width)), 3, triangle + 3 * c);
        if (ZelBoxClash::CheckTriangle(centre, axes, halfSizes, triangle, &cache, matrix, tolerance)) return 1;
    }
    return 0;
}
}

// --- Triangles ---

int ZelBoxClash::CheckSingleTriangle(const float* centre, const float* axes, const float* halfSizes,
                                     const float* triangle, Zel4x4Matrix* matrix, const float tolerance)
{
    return CheckTriangle(centre, axes, halfSizes, triangle, nullptr, matrix, tolerance);
}

int ZelBoxClash::CheckTriangle(const float* centre, const float* axes, const float* halfSizes, const float* triangle,
                               Cache* cache, Zel4x4Matrix* matrix, const float tolerance)
{
    const Box box(centre, axes, halfSizes, matrix, tolerance);
    const bool known = cache && cache->valid;
    const float* const shared = known ? cache->shared : nullptr;
    const Vertex a = known ? box.Classify({shared[0], shared[1], shared[2]}) : box.Place(triangle);
    const Vertex b = known ? box.Classify({shared[3], shared[4], shared[5]}) : box.Place(triangle + 3);
    const Vertex c = box.Place(triangle + 6);
    if (cache) {
        const Vertex& first = cache->mode == 1 ? b : a;
        std::copy_n(first.at.data(), 3, cache->shared);
        std::copy_n(c.at.data(), 3, cache->shared + 3);
        cache->valid = 1;
    }

    if (AreApart(a, b, c)) return 0;
    if (a.IsInside() || b.IsInside() || c.IsInside()) return 1;
    if (!known && DoesSegmentCrossFace(box, a, b)) return 1; // else the last triangle has tested it
    return DoesSegmentCrossFace(box, b, c) || DoesSegmentCrossFace(box, c, a) || DoesBoxEdgeCross(box, a, b, c);
}

int ZelBoxClash::CheckTriangleStrip(const float* centre, const float* axes, const float* halfSizes,
                                    const float* vertices, const int count, const void* indices, const int width,
                                    Zel4x4Matrix* matrix, const float tolerance)
{
    return CheckTriangles(centre, axes, halfSizes, vertices, count, indices, width, matrix, tolerance, true);
}

int ZelBoxClash::CheckTriangleFan(const float* centre, const float* axes, const float* halfSizes, const float* vertices,
                                  const int count, const void* indices, const int width, Zel4x4Matrix* matrix,
                                  const float tolerance)
{
    return CheckTriangles(centre, axes, halfSizes, vertices, count, indices, width, matrix, tolerance, false);
}

// --- Polylines ---

int ZelBoxClash::CheckPolyline(const float* centre, const float* axes, const float* halfSizes, const float* vertices,
                               const int count, const int open, const void* indices, const int width,
                               const int indexFactor, Zel4x4Matrix* matrix, const float tolerance)
{
    const int segments = count - (open != 0);
    if (segments <= 0) return 0;
    const Box box(centre, axes, halfSizes, matrix, tolerance);
    const auto place = [&](int i) {
        const size_t offset =
            indices ? size_t(indexFactor) * ZelLoadIndex(indices, size_t(i), unsigned(width)) : 3 * size_t(i);
        return box.Place(vertices + offset);
    };

    Vertex from = place(0);
    for (int i = 0; i < segments; ++i) {
        const Vertex to = place((i + 1) % count);
        if (!AreApart(from, to) && (from.IsInside() || to.IsInside() || DoesSegmentCrossFace(box, from, to))) return 1;
        from = to;
    }
    return 0;
}

// --- Bounds ---

void ZelBoxClash::GetRegularMathBox(const float* centre, const float* axes, const float* halfSizes, float* bounds)
{
    for (int c = 0; c < 3; ++c) {
        float reach = 0;
        for (int a = 0; a < 3; ++a) reach += std::abs(halfSizes[a] * axes[3 * a + c]);
        bounds[2 * c] = centre[c] - reach;
        bounds[2 * c + 1] = centre[c] + reach;
    }
}

int ZelBoxClash::CheckHullAgainstRegularBox(const float* vertices, const int count, const void* indices,
                                            const int width, float* bounds, float tolerance)
{
    if (unsigned(width) > ZelIntIndices) return 1;
    bool above[3] = {}, below[3] = {}; // some vertex is above the lower side, below the upper one
    for (int i = 0; i < count; ++i) {
        const float* vertex = vertices + ZelLoadIndex(indices, size_t(i), unsigned(width));
        for (int c = 0; c < 3; ++c) {
            above[c] |= vertex[c] >= bounds[2 * c] - tolerance;
            below[c] |= vertex[c] <= bounds[2 * c + 1] + tolerance;
        }
        if (above[0] && above[1] && above[2] && below[0] && below[1] && below[2]) return 1;
    }
    return 0;
}

// --- The box between six planes ---

namespace {
Coordinates Load(const float* v) { return {v[0], v[1], v[2]}; }
void Store(float* target, const Coordinates& v) { std::copy_n(v.data(), 3, target); }

// False when there is none.
bool ToDirection(Coordinates& v, double smallest)
{
    const double square = double(v[0]) * v[0] + double(v[1]) * v[1] + double(v[2]) * v[2];
    if (!(square > smallest)) return false;
    for (float& c : v) c = float(c / std::sqrt(square));
    return true;
}

struct Plane {
    Coordinates normal;
    double offset; // of its points along the normal
};

// By Cramer's rule. False for planes that have no single point in common.
bool Intersect(const Plane& a, const Plane& b, const Plane& c, float* corner)
{
    const Coordinates bc = Cross(b.normal, c.normal), ca = Cross(c.normal, a.normal), ab = Cross(a.normal, b.normal);
    const double determinant = Dot(a.normal, bc);
    if (!(std::abs(determinant) > ZelGetDefaultTolerance().small)) return false;
    for (int i = 0; i < 3; ++i)
        corner[i] = float((a.offset * bc[i] + b.offset * ca[i] + c.offset * ab[i]) / determinant);
    return true;
}
}

int ZelBoxClash::CheckParallelepiped(float* points, float* normals, int keepNormals, float* centre, float* axes,
                                     float* halfSizes, Zel4x4Matrix** matrix, int mode, float shapeTolerance,
                                     float orthogonalityTolerance)
{
    const double squaredTolerance = ZelGetDefaultTolerance().squared;
    Plane planes[6];
    for (int i = 0; i < 6; ++i) {
        planes[i].normal = Load(normals + 3 * i);
        if (!keepNormals && !ToDirection(planes[i].normal, 1000 * squaredTolerance)) return 0;
        planes[i].offset = Dot(planes[i].normal, Load(points + 3 * i));
    }

    // Opposite planes are those whose normals come closest to cancelling out.
    int opposite[6] = {-1, -1, -1, -1, -1, -1};
    for (int i = 0; i < 6; ++i) {
        if (opposite[i] >= 0) continue;
        float least = INFINITY;
        for (int j = i + 1; j < 6; ++j) {
            if (opposite[j] >= 0) continue;
            const Coordinates sum =
                planes[i].normal - Coordinates{-planes[j].normal[0], -planes[j].normal[1], -planes[j].normal[2]};
            if (Dot(sum, sum) < least) least = Dot(sum, sum), opposite[i] = j;
        }
        if (opposite[i] < 0) return 0;
        opposite[opposite[i]] = i;
    }

    // One plane of each pair, in right-handed order.
    int chosen[3] = {0, 1, 1};
    while (opposite[chosen[1]] == 0) ++chosen[1];
    while (opposite[chosen[2]] == 0 || chosen[2] == chosen[1] || opposite[chosen[2]] == chosen[1]) ++chosen[2];
    if (Dot(planes[chosen[0]].normal, Cross(planes[chosen[1]].normal, planes[chosen[2]].normal)) < 0)
        std::swap(chosen[1], chosen[2]);

    Coordinates axis[3];
    for (int a = 0; a < 3; ++a) {
        axis[a] = planes[chosen[a]].normal - planes[opposite[chosen[a]]].normal;
        if (!ToDirection(axis[a], squaredTolerance)) return 0;
        Store(axes + 3 * a, axis[a]);
    }

    float corners[2][2][2][3];
    Coordinates middle{};
    for (int i = 0; i < 8; ++i) {
        const int far[] = {i >> 2 & 1, i >> 1 & 1, i & 1};
        const auto plane = [&](int a) { return planes[far[a] ? chosen[a] : opposite[chosen[a]]]; };
        float* corner = corners[far[0]][far[1]][far[2]];
        if (!Intersect(plane(0), plane(1), plane(2), corner)) return 0;
        for (int c = 0; c < 3; ++c) middle[c] += 0.125f * corner[c];
    }
    Store(centre, middle);

    float error = 0;
    if (mode == 2) {
        // Keep the longest axis, and of the others the one that is nearer to a right angle with it.
        ComputeHalfSides(corners, centre, axes, axes + 3, axes + 6, halfSizes, error);
        const int m = int(std::max_element(halfSizes, halfSizes + 3) - halfSizes), next = (m + 1) % 3,
                  last = (m + 2) % 3;
        const int g = std::abs(Dot(axis[m], axis[next])) < std::abs(Dot(axis[m], axis[last])) ? next : last;
        Coordinates frame[3] = {axis[m], Cross(axis[m], axis[g]), {}};
        if (!ToDirection(frame[1], squaredTolerance)) return 0;
        frame[2] = Cross(frame[0], frame[1]);
        if (!ToDirection(frame[2], squaredTolerance)) return 0;
        for (int a = 0; a < 3; ++a) Store(axes + 3 * a, frame[a]);
    }
    ComputeHalfSides(corners, centre, axes, axes + 3, axes + 6, halfSizes, error);
    if (mode == 0 && error > shapeTolerance) return 0;

    const auto isOblique = [&](int a, int b) { return std::abs(Dot(axis[a], axis[b])) > orthogonalityTolerance; };
    const bool oblique = mode != 2 && (isOblique(0, 1) || isOblique(1, 2) || isOblique(2, 0));
    if (oblique && !matrix) return 0;
    if (matrix) *matrix = nullptr;
    if (oblique) // carries a point to its distances from the centre along the three normals
        *matrix = new Zel4x4Matrix(ZelMathVectorf(axis[0][0], axis[1][0], axis[2][0]),
                                   ZelMathVectorf(axis[0][1], axis[1][1], axis[2][1]),
                                   ZelMathVectorf(axis[0][2], axis[1][2], axis[2][2]),
                                   ZelMathVectorf(-Dot(axis[0], middle), -Dot(axis[1], middle), -Dot(axis[2], middle)));
    return 1;
}

int ZelBoxClash::ComputeHalfSides(float (*corners)[2][2][3], float* centre, float* axis0, float* axis1, float* axis2,
                                  float* halfSizes, float& error)
{
    error = 0;
    const float* const axes[] = {axis0, axis1, axis2};
    for (int a = 0; a < 3; ++a) {
        const auto reach = [&](const float* corner) {
            return std::abs(Dot(Load(corner) - Load(centre), Load(axes[a])));
        };
        halfSizes[a] = reach(corners[1][1][1]);
        for (int i = 0; i < 8; ++i)
            error = std::max(error, std::abs(reach(corners[i >> 2][i >> 1 & 1][i & 1]) - halfSizes[a]));
    }
    return 0;
}

float ZelBoxClash::Scal3d(float* a, float* b) { return Dot(Load(a), Load(b)); }
void ZelBoxClash::Vect3d(float* a, float* b, float* result) { Store(result, Cross(Load(a), Load(b))); }
float ZelBoxClash::Det3d(float* a, float* b, float* c) { return Dot(Load(a), Cross(Load(b), Load(c))); }

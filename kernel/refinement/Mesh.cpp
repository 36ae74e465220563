#include "kernel/refinement/Mesh.h"

#include "kernel/core/PointNumbers.h"
#include "kernel/refinement/lodData.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

using namespace zel;

namespace {
// Lengths are millimetres as a rule. Small models, or models in metres, get a tolerance to their own measure.
constexpr double kTolerance = 0.001, kTolerancePerSize = 1e-4;
// Of the largest coordinate: where faces were tessellated apart, their common border differs by a few steps of
// rounding.
constexpr double kRounding = 2.5e-7;
// With more normals than this in one point (the tip of a cone) each corner keeps its own.
constexpr int kMaxShades = 32;

bool isFinite(const ZelMathPoint& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); }

// Calls use(a, b, c) for each triangle, with its winding; a, b and c are float offsets.
template<class Use> void forEachTriangle(const lodData& data, Use use)
{
    if (data.triangles)
        for (int i = 0; i < data.triangleCount; ++i) {
            const int* t = data.triangles + 3 * size_t(i);
            use(t[0], t[1], t[2]);
        }
    const int* v = data.strips;
    for (int i = 0; v && data.stripLengths && i < data.stripCount; v += std::max(0, data.stripLengths[i++]))
        for (int k = 0; k + 2 < data.stripLengths[i]; ++k)
            k % 2 ? use(v[k + 1], v[k], v[k + 2]) : use(v[k], v[k + 1], v[k + 2]);
    v = data.fans;
    for (int i = 0; v && data.fanLengths && i < data.fanCount; v += std::max(0, data.fanLengths[i++]))
        for (int k = 1; k + 1 < data.fanLengths[i]; ++k) use(v[0], v[k], v[k + 1]);
}

bool PointAddNormalShade(MESH& mesh, POINT& point, const ZelMathVectorf& normal)
{
    const auto close = [](float a, float b) { return std::abs(a - b) <= 1e-6f; };
    for (int s = point.firstShade; s >= 0; s = mesh.shades[s].next) {
        const ZelMathVectorf& known = mesh.shades[s].normal;
        if (close(known.x, normal.x) && close(known.y, normal.y) && close(known.z, normal.z)) return false;
    }
    if (point.shadeCount <= kMaxShades) ++point.shadeCount;
    if (point.shadeCount > kMaxShades) return false;
    mesh.shades.push_back({normal, point.firstShade});
    point.firstShade = int(mesh.shades.size()) - 1;
    return true;
}

// The known normal of a point that fits a direction best.
const ZelMathVectorf* bestShade(const MESH& mesh, const POINT& point, const ZelMathVector& direction)
{
    const ZelMathVectorf* best = nullptr;
    double limit = -INFINITY;
    for (int s = point.firstShade; s >= 0; s = mesh.shades[s].next) {
        const double fit = ZelMathVector(mesh.shades[s].normal) * direction;
        if (fit > limit) limit = fit, best = &mesh.shades[s].normal;
    }
    return best;
}

// From the facets alone, each with the angle that it takes up: the normals that came with the data may be missing,
// reversed or flat.
void PointInitialNormal(const MESH& mesh, POINT& point)
{
    ZelMathVector sum;
    for (int c = point.firstCorner; c >= 0; c = mesh.NextInPoint(c)) {
        const ZelMathVector a = mesh.points[mesh.PointOf(NextCorner(c))].position - point.position,
                            b = mesh.points[mesh.PointOf(PreviousCorner(c))].position - point.position;
        sum += a.AngleTo(b) * mesh.facets[c / 3].normal;
    }
    const double length = sum.Norm();
    point.normal = length >= 1e-6 ? sum / length : ZelMathVector();
}

// A facet without area faces the way of those around it.
void alignSliver(const MESH& mesh, FACET& facet)
{
    ZelMathVector sum;
    for (int point : facet.points) {
        int left = kMaxShades;
        for (int c = mesh.points[point].firstCorner; c >= 0 && left; c = mesh.NextInPoint(c), --left)
            if (mesh.facets[c / 3].area > facet.area) sum += mesh.facets[c / 3].normal;
    }
    const double length = sum.Norm();
    if (length >= 1e-6) facet.normal = sum / length;
}

// Each corner begins with the normal that it came with.
void MeshInitialShading(MESH& mesh)
{
    for (FACET& facet : mesh.facets)
        for (ZelMathVectorf& normal : facet.initialNormals)
            if (normal == ZelMathVectorf()) normal = ZelMathVectorf(facet.normal);
}

double FacetLength(const MESH& mesh, const FACET& facet)
{
    double square = 0;
    for (int k = 0; k < 3; ++k)
        square = std::max(square, mesh.points[facet.points[k]].position.SquareDistanceTo(
                                      mesh.points[facet.points[(k + 1) % 3]].position));
    return std::sqrt(square);
}

// Where facets have turned away from a point's normal, the point takes the normal of the largest one as well.
void MeshGouraudShadingCorrection(MESH& mesh)
{
    for (POINT& point : mesh.points) {
        if (!point.active || !point.changed) continue;
        double worst = 1, largest = 0;
        int corner = -1;
        for (int c = point.firstCorner; c >= 0; c = mesh.NextInPoint(c)) {
            const FACET& facet = mesh.facets[c / 3];
            worst = std::min(worst, point.normal * facet.normal);
            const double size = facet.area * FacetLength(mesh, facet);
            if (size > largest) largest = size, corner = c;
        }
        if (worst >= 0.984 || corner < 0) continue;
        PointAddNormalShade(mesh, point, mesh.facets[corner / 3].initialNormals[corner % 3]);
        point.changed = false;
    }
}
}

long long CountTriangles(const lodData& data)
{
    long long count = std::max(0, data.triangleCount);
    for (int i = 0; data.stripLengths && i < data.stripCount; ++i) count += std::max(0, data.stripLengths[i] - 2);
    for (int i = 0; data.fanLengths && i < data.fanCount; ++i) count += std::max(0, data.fanLengths[i] - 2);
    return count;
}

void BuildMesh(MESH& mesh, const lodData& data)
{
    mesh = {};
    mesh.textures = data.textures;
    const int vertexCount = data.positions ? std::max(0, data.positionCount / 3) : 0;
    const auto position = [&](int offset) {
        const float* p = data.positions + offset;
        return ZelMathPoint(p[0], p[1], p[2]);
    };
    const auto isUsable = [&](int offset) {
        return offset >= 0 && offset % 3 == 0 && offset / 3 < vertexCount && isFinite(position(offset));
    };
    const auto normal = [&](int offset) { // null when there is none
        if (!data.normals || offset + 2 >= data.normalCount) return ZelMathVectorf();
        const ZelMathVectorf n(data.normals[offset], data.normals[offset + 1], data.normals[offset + 2]);
        return std::isfinite(n.x + n.y + n.z) ? n : ZelMathVectorf();
    };

    // The size of what is really used decides on the tolerance.
    ZelMathPoint low(INFINITY, INFINITY, INFINITY), high(-INFINITY, -INFINITY, -INFINITY);
    size_t count = 0;
    forEachTriangle(data, [&](int a, int b, int c) {
        if (!isUsable(a) || !isUsable(b) || !isUsable(c)) return;
        ++count;
        for (int offset : {a, b, c}) {
            const ZelMathPoint p = position(offset);
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
    });
    if (!count) return;
    double largest = 0;
    for (const double x : {low.x, low.y, low.z, high.x, high.y, high.z}) largest = std::max(largest, std::abs(x));
    mesh.tolerance = std::max(std::min(kTolerance, kTolerancePerSize * low.DistanceTo(high)), kRounding * largest);
    if (!(mesh.tolerance > 0)) return; // all in one place

    PointNumbers numbers(mesh.tolerance, std::min(size_t(vertexCount), 3 * count));
    std::vector<int> pointOf(vertexCount, -1);
    mesh.facets.reserve(count);
    forEachTriangle(data, [&](int a, int b, int c) {
        if (!isUsable(a) || !isUsable(b) || !isUsable(c)) return;
        FACET facet;
        for (int k = 0; k < 3; ++k) {
            const int offset = k == 0 ? a : k == 1 ? b : c;
            int& point = pointOf[offset / 3];
            if (point < 0) {
                point = numbers.Find(position(offset));
                if (size_t(point) == mesh.points.size()) mesh.points.push_back({position(offset)});
                const ZelMathVectorf n = normal(offset);
                if (n != ZelMathVectorf()) PointAddNormalShade(mesh, mesh.points[point], n);
            }
            facet.points[k] = point;
            facet.textures[k] = offset;
            facet.initialNormals[k] = normal(offset);
        }
        const auto& p = facet.points;
        if (p[0] == p[1] || p[1] == p[2] || p[2] == p[0]) return;
        mesh.facets.push_back(facet);
        const int first = 3 * (int(mesh.facets.size()) - 1);
        for (int k = 0; k < 3; ++k) PointAddFacetReference(mesh, facet.points[k], first + k);
    });
    mesh.facetCount = int(mesh.facets.size());
}

void MeshCleanup(MESH& mesh)
{
    std::vector<FACET*> slivers;
    for (FACET& facet : mesh.facets)
        if (!FacetGeometry(mesh, facet)) slivers.push_back(&facet);
    for (FACET* facet : slivers) alignSliver(mesh, *facet);
    for (POINT& point : mesh.points) PointInitialNormal(mesh, point);
    MeshInitialShading(mesh);
}

int FacetGeometry(const MESH& mesh, FACET& facet)
{
    const ZelMathPoint &a = mesh.points[facet.points[0]].position, &b = mesh.points[facet.points[1]].position,
                       &c = mesh.points[facet.points[2]].position;
    const ZelMathVector cross = (b - a) ^ (c - a);
    const double length = cross.Norm();
    facet.area = length / 2;
    if (!(facet.area >= mesh.tolerance * mesh.tolerance)) return 0;
    facet.normal = cross / length;
    return 1;
}

void PointAddFacetReference(MESH& mesh, int point, int corner)
{
    POINT& p = mesh.points[point];
    mesh.LinkOf(corner) = {p.firstCorner, -1};
    if (p.firstCorner >= 0) mesh.LinkOf(p.firstCorner).previous = corner;
    p.firstCorner = corner;
    ++p.facetCount;
    mesh.facets[corner / 3].points[corner % 3] = point;
}

void PointRemoveFacetReference(MESH& mesh, int corner)
{
    POINT& point = mesh.points[mesh.PointOf(corner)];
    const FACET::Link link = mesh.LinkOf(corner);
    (link.previous >= 0 ? mesh.LinkOf(link.previous).next : point.firstCorner) = link.next;
    if (link.next >= 0) mesh.LinkOf(link.next).previous = link.previous;
    --point.facetCount;
}

void FacetRemove(MESH& mesh, int facet)
{
    for (int k = 0; k < 3; ++k) PointRemoveFacetReference(mesh, 3 * facet + k);
    mesh.facets[facet].active = false;
    --mesh.facetCount;
}

CornerNormals MeshShading(MESH& mesh)
{
    MeshGouraudShadingCorrection(mesh);
    CornerNormals normals(mesh.facets.size());
    for (size_t f = 0; f < normals.size(); ++f) {
        const FACET& facet = mesh.facets[f];
        normals[f] = facet.initialNormals;
        if (!facet.active) continue;

        // Some tessellations turn their triangles away from their normals.
        const ZelMathVectorf sum = normals[f][0] + normals[f][1] + normals[f][2];
        const ZelMathVector direction = ZelMathVector(sum) * facet.normal < 0 ? -facet.normal : facet.normal;
        for (int k = 0; k < 3; ++k) {
            const POINT& point = mesh.points[facet.points[k]];
            if (!point.collapsed || point.shadeCount > kMaxShades) continue;
            const ZelMathVectorf* best = bestShade(mesh, point, direction);
            normals[f][k] = best ? *best : ZelMathVectorf(facet.normal);
        }
    }
    return normals;
}

#include "kernel/refinement/ZelPNTTriangleSubdivisionEvaluator.h"

#include "kernel/refinement/ZelCurveHandle.h"
#include "platform/framework/ZelEnvironment.h"

#include <cmath>

namespace {
using Vector = ZelMathVectorf;

Vector vector(const float* v) { return {v[0], v[1], v[2]}; }

void store(const Vector& v, float* out) { out[0] = v.x, out[1] = v.y, out[2] = v.z; }

// Opposite normals can cancel out: then any corner's own normal is better than a division by 0.
Vector unit(const Vector& v, const float* fallback)
{
    const double length = std::sqrt(double(v.x) * v.x + double(v.y) * v.y + double(v.z) * v.z);
    if (!(length > 0)) return vector(fallback);
    return {float(v.x / length), float(v.y / length), float(v.z / length)};
}

bool hasQuadraticNormals()
{
    static const bool set = ZelGetEnv("UVQuadraticNormals") != nullptr;
    return set;
}

// Three times the control points next to a and b on their edge.
void buildEdge(const Vector& a, const Vector& b, const float* normalA, const float* normalB, const float* tangentA,
               const float* tangentB, Vector& nextToA, Vector& nextToB)
{
    const Vector ab = b - a;
    if (tangentA && tangentB) {
        const Vector ta = vector(tangentA), tb = vector(tangentB);
        nextToA = 3.f * a + ZelCurveHandle(ab, (ab * ta) * ta);
        nextToB = 3.f * b + ZelCurveHandle(ab, (-ab * tb) * tb);
        return;
    }
    const Vector na = vector(normalA), nb = vector(normalB);
    nextToA = 3.f * a + ZelCurveHandle(ab, ab - (ab * na) * na);
    nextToB = 3.f * b + ZelCurveHandle(ab, -ab - (-ab * nb) * nb);
}

Vector middleNormal(const float* a, const float* b, const float* normalA, const float* normalB)
{
    const Vector ab = vector(b) - vector(a), sum = vector(normalA) + vector(normalB);
    const float square = ab * ab;
    return unit(square > 0 ? sum - (2 * (ab * sum) / square) * ab : sum, normalA);
}
}

void ZelPNTTriangleSubdivisionEvaluator::SetParams(float* P1, float* P2, float* P3, float* N1, float* N2, float* N3,
                                                   float* T12, float* T13, float* T21, float* T23, float* T31,
                                                   float* T32)
{
    m_b300 = vector(P1), m_b030 = vector(P2), m_b003 = vector(P3);
    m_normals[0] = N1, m_normals[1] = N2, m_normals[2] = N3;
    buildEdge(m_b300, m_b030, N1, N2, T12, T21, m_b210, m_b120);
    buildEdge(m_b030, m_b003, N2, N3, T23, T32, m_b021, m_b012);
    buildEdge(m_b003, m_b300, N3, N1, T31, T13, m_b102, m_b201);

    // The centre lies beyond the mean of the edge points, as far again as half their distance from the flat triangle.
    // The mean is a sixth of the points, which are stored three times as large: 9 / 18.
    m_b111 = 0.5f * (m_b210 + m_b120 + m_b021 + m_b012 + m_b102 + m_b201) - (m_b300 + m_b030 + m_b003);

    if (!hasQuadraticNormals()) return;
    m_h12 = middleNormal(P1, P2, N1, N2);
    m_h23 = middleNormal(P2, P3, N2, N3);
    m_h31 = middleNormal(P3, P1, N3, N1);
}

void ZelPNTTriangleSubdivisionEvaluator::SetTextureCoordinates(unsigned int dimension, float* t1, float* t2, float* t3)
{
    m_dimension = dimension;
    m_textures[0] = t1, m_textures[1] = t2, m_textures[2] = t3;
}

void ZelPNTTriangleSubdivisionEvaluator::Evaluate(unsigned int n, const float* bary, float* out)
{
    for (; n; --n, bary += 3, out += 3) {
        const float u = bary[0], v = bary[1], w = bary[2], uu = u * u, vv = v * v, ww = w * w;
        // Grouped so that two neighbours, who see their border from opposite ends, get the same bits.
        const Vector corners = (uu * u) * m_b300 + (vv * v) * m_b030 + (ww * w) * m_b003;
        const Vector edge12 = (uu * v) * m_b210 + (u * vv) * m_b120, edge23 = (vv * w) * m_b021 + (v * ww) * m_b012,
                     edge31 = (u * ww) * m_b102 + (uu * w) * m_b201;
        store(corners + (edge12 + edge23 + edge31) + (u * v * w) * m_b111, out);
    }
}

void ZelPNTTriangleSubdivisionEvaluator::EvaluateNormals(unsigned int n, const float* bary, float* out)
{
    const Vector n1 = vector(m_normals[0]), n2 = vector(m_normals[1]), n3 = vector(m_normals[2]);
    const bool quadratic = hasQuadraticNormals();
    for (; n; --n, bary += 3, out += 3) {
        const float u = bary[0], v = bary[1], w = bary[2];
        const Vector normal =
            quadratic ? (u * u) * n1 + (v * v) * n2 + (w * w) * n3 + (u * v) * m_h12 + (v * w) * m_h23 + (u * w) * m_h31
                      : u * n1 + v * n2 + w * n3;
        store(unit(normal, m_normals[0]), out);
    }
}

void ZelPNTTriangleSubdivisionEvaluator::EvaluateTextureCoordinates(unsigned int n, const float* bary,
                                                                    unsigned int dimension, float* out)
{
    // More floats than the corners have are 0.
    const bool known = m_textures[0] && m_textures[1] && m_textures[2];
    for (; n; --n, bary += 3)
        for (unsigned int k = 0; k < dimension; ++k)
            *out++ = known && k < m_dimension
                         ? bary[0] * m_textures[0][k] + bary[1] * m_textures[1][k] + bary[2] * m_textures[2][k]
                         : 0.f;
}

void crossProduct(const float* a, const float* b, float* out) { store(vector(a) ^ vector(b), out); }

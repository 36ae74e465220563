#pragma once

#include "platform/mathematics/ZelMathVector.h"

// The refined geometry of one coarse triangle, evaluated at the vertices of a subdivision pattern.
class ZelTriangleSubdivisionEvaluator {
public:
    virtual ~ZelTriangleSubdivisionEvaluator() = default;

    // Corners, normals and unit tangents: T12 leaves P1 along the border curve towards P2. Tangents may be null. The
    // normals are kept by address until the last EvaluateNormals.
    virtual void SetParams(float* P1, float* P2, float* P3, float* N1, float* N2, float* N3, float* T12, float* T13,
                           float* T21, float* T23, float* T31, float* T32) = 0;
    // Follows SetParams; the coordinates are kept by address.
    virtual void SetTextureCoordinates(unsigned int dimension, float* t1, float* t2, float* t3) = 0;

    // n triples of weights in; three floats, or dimension floats, out for each.
    virtual void Evaluate(unsigned int n, const float* bary, float* out) = 0;
    virtual void EvaluateNormals(unsigned int n, const float* bary, float* out) = 0;
    virtual void EvaluateTextureCoordinates(unsigned int n, const float* bary, unsigned int dimension, float* out) = 0;
};

// A cubic patch through the corners. Its borders depend on the ends of their edge only, so neighbours meet without a
// gap. "UVQuadraticNormals" in the environment bends the normals between the corners.
class ZelPNTTriangleSubdivisionEvaluator : public ZelTriangleSubdivisionEvaluator {
public:
    void SetParams(float* P1, float* P2, float* P3, float* N1, float* N2, float* N3, float* T12, float* T13, float* T21,
                   float* T23, float* T31, float* T32) override;
    void SetTextureCoordinates(unsigned int dimension, float* t1, float* t2, float* t3) override;
    void Evaluate(unsigned int n, const float* bary, float* out) override;
    void EvaluateNormals(unsigned int n, const float* bary, float* out) override;
    void EvaluateTextureCoordinates(unsigned int n, const float* bary, unsigned int dimension, float* out) override;

private:
    // Control points, multiplied by their Bernstein coefficients: b210 leans to P1 on the edge to P2.
    ZelMathVectorf m_b300, m_b030, m_b003, m_b210, m_b120, m_b021, m_b012, m_b102, m_b201, m_b111;
    const float* m_normals[3] = {};
    ZelMathVectorf m_h12, m_h23, m_h31; // normals in the middle of the edges
    unsigned int m_dimension = 0;
    const float* m_textures[3] = {};
};

void crossProduct(const float* a, const float* b, float* out);

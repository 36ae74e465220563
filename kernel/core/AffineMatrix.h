#pragma once

#include "platform/framework/ZelBaseUnknown.h"

class ZelStreamer;

namespace zel {
// Storage, inverse and streaming that the two transformation matrices share. Points are row vectors: rows 0 to 2 are
// the images of the axes, row 3 is the translation, and A * B applies A first. The elements lie as graphics drivers
// take them.
class AffineMatrix : public ZelBaseUnknown {
public:
    float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    float determinant = 1; // of the upper-left 3x3 block
    float scaling = 1;     // isotropic factor; exactly 1 for rigid motions and reflections

    const float* Data() const { return m[0]; }
    float* Data() { return m[0]; }

    virtual void Stream(ZelStreamer& streamer, int = 0) const; // the elements only, 64 bytes
    virtual void UnStream(ZelStreamer& streamer);

    void ComputeDeterminant();
    virtual void ComputeScaling() = 0; // from the stored determinant
    int IsIdentity() const;            // exactly

protected:
    AffineMatrix() = default;
    void SetRow(int row, float x, float y, float z, float w)
    {
        m[row][0] = x, m[row][1] = y, m[row][2] = z, m[row][3] = w;
    }
    void SetProduct(const AffineMatrix& a, const AffineMatrix& b); // elements only; either may be this one
    void SetScaling(double exponent);                              // |determinant| to that power, snapped to 1
    bool Invert(AffineMatrix& out) const;                          // false, and nothing written, when singular
};
}

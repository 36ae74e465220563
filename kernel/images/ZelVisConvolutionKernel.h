#pragma once

#include "platform/framework/ZelResult.h"

#include <cstddef>
#include <vector>

// Weights of a pixel's neighbours, by which transparent pixels take over the colours around them.
class ZelVisConvolutionKernel {
public:
    ZelVisConvolutionKernel(float* values, int n, float factor); // n odd rows of n, copied; the factor has no effect
    virtual ~ZelVisConvolutionKernel() = default;

    // Fills the transparent pixels beside opaque ones in an image of 4 bytes a pixel, which makes the opaque ones fully
    // so. S_FALSE: there was nothing to fill, and the image stays as it was. Pixels near the border that the weights
    // reach beyond aren't touched.
    HRESULT Compute(unsigned char*& pixels, int width, int height, int channels);

private:
    bool Fill(const unsigned char* pixel, ptrdiff_t rowSize, unsigned char* filled) const;

    const int m_size;
    const std::vector<float> m_values;
};

#include "kernel/images/ZelVisConvolutionKernel.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

ZelVisConvolutionKernel::ZelVisConvolutionKernel(float* values, int n, float)
    : m_size(values ? std::max(n, 0) : 0), m_values(values, values + ptrdiff_t(m_size) * m_size)
{
}

HRESULT ZelVisConvolutionKernel::Compute(unsigned char*& pixels, int width, int height, int channels)
{
    if (!pixels || width < 1 || height < 1 || channels != 4 || m_size < 1) return E_INVALIDARG;
    const int half = (m_size - 1) / 2;
    const ptrdiff_t rowSize = ptrdiff_t(width) * 4;
    std::vector<unsigned char> result(pixels, pixels + rowSize * height);
    bool changed = false;
    for (int y = half; y < height - half; ++y)
        for (int x = half; x < width - half; ++x) {
            const ptrdiff_t at = y * rowSize + x * 4;
            if (pixels[at + 3])
                result[size_t(at + 3)] = 255;
            else
                changed |= Fill(pixels + at, rowSize, &result[size_t(at)]);
        }
    if (!changed) return S_FALSE;
    std::copy(result.begin(), result.end(), pixels);
    return S_OK;
}

// Whether the pixel counts as filled: nearly black ones don't. Each row of neighbours may decide that.
bool ZelVisConvolutionKernel::Fill(const unsigned char* pixel, ptrdiff_t rowSize, unsigned char* filled) const
{
    const int half = (m_size - 1) / 2;
    float weight = 0, sums[3] = {}, means[3] = {};
    bool counts = false;
    for (int dy = -half; dy <= half; ++dy) {
        const float* const values = &m_values[size_t(dy + half) * size_t(m_size)];
        for (int dx = -half; dx <= half; ++dx) {
            const unsigned char* const neighbour = pixel + dy * rowSize + dx * 4;
            if (!neighbour[3]) continue;
            weight += values[dx + half];
            for (int i = 0; i < 3; ++i) sums[i] = std::trunc(sums[i] + float(neighbour[i]) * values[dx + half]);
        }
        if (weight == 0) continue;
        for (int i = 0; i < 3; ++i) means[i] = sums[i] / weight;
        counts |= means[0] > 5 || means[1] > 5 || means[2] != 0;
    }
    std::fill_n(filled, 4, 0);
    if (weight == 0) return counts;
    for (int i = 0; i < 3; ++i) filled[i] = static_cast<unsigned char>(std::clamp(means[i], 0.f, 255.f));
    filled[3] = 255;
    return counts;
}

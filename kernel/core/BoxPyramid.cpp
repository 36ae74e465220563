#include "kernel/core/BoxPyramid.h"

#include <algorithm>

using namespace zel;

namespace {
constexpr float anywhere = 1e30f;
}

void BoxPyramid::Box::Add(const float* point, float rim)
{
    for (int i = 0; i < 3; ++i) {
        low[i] = std::min(low[i], point[i] - rim);
        high[i] = std::max(high[i], point[i] + rim);
    }
}

BoxPyramid::Rounded BoxPyramid::Everywhere()
{
    return {{{-anywhere, -anywhere, -anywhere}, {anywhere, anywhere, anywhere}}, 0};
}

BoxPyramid::BoxPyramid(std::vector<Rounded> boxes)
{
    for (const Rounded& box : boxes)
        for (int k = 0; k < 3; ++k) {
            const float reach = std::max(std::abs(box.low[k]), std::abs(box.high[k])) + box.rim;
            if (reach < anywhere) m_reach = std::max(m_reach, reach);
        }
    std::size_t counts[MaxLevels], total = 0;
    for (std::size_t count = boxes.size();; count = (count + Run - 1) / Run) {
        total += (count + Lanes - 1) / Lanes;
        counts[m_levelCount++] = count;
        if (count <= Run || m_levelCount == MaxLevels) break;
    }
    m_blocks.resize(total);
    for (int level = 0; level < m_levelCount; ++level) {
        m_ends[level] = uint32_t(total);
        total -= (counts[level] + Lanes - 1) / Lanes;
        m_starts[level] = uint32_t(total);
        std::vector<Rounded> runs((boxes.size() + Run - 1) / Run);
        for (std::size_t i = 0; i < (m_ends[level] - total) * Lanes; ++i) {
            Block& block = m_blocks[total + i / Lanes];
            const std::size_t lane = i % Lanes;
            if (i >= boxes.size()) {
                block.half[0][lane] = -1;
                continue;
            }
            const Rounded& box = boxes[i];
            for (int k = 0; k < 3; ++k) {
                block.centre[k][lane] = 0.5f * box.low[k] + 0.5f * box.high[k];
                block.half[k][lane] = 0.5f * box.high[k] - 0.5f * box.low[k];
            }
            block.rim[lane] = box.rim;
            if (box.low[0] > box.high[0]) continue; // empty
            runs[i / Run].Add(box.low, box.rim);
            runs[i / Run].Add(box.high, box.rim);
        }
        boxes = std::move(runs);
    }
    for (const Rounded& box : boxes)
        if (box.low[0] <= box.high[0]) m_box.Add(box);
}

std::size_t BoxPyramid::GetSizeInBytes() const { return sizeof *this + m_blocks.capacity() * sizeof(Block); }

BoxPyramid::Planes BoxPyramid::MakePlanes(const Volume& volume) const
{
    Planes region;
    region.outer = volume.outer, region.count = volume.count, region.scaling = volume.scaling;
    for (int p = 0; p < volume.count; ++p) {
        const float x = volume.a[p], y = volume.b[p], z = volume.c[p], d = volume.d[p];
        const float margin = 4e-6f * (std::abs(d) + 2 * m_reach * volume.scaling);
        region.margin = std::max(region.margin, margin);
        const Four zero{};
        region.planes[p] = {zero + x,           zero + y,           zero + z,           zero + d,
                            zero + std::abs(x), zero + std::abs(y), zero + std::abs(z), zero + margin};
    }
    return region;
}

BoxPyramid::Segment BoxPyramid::MakeSegment(const Volume& volume) const
{
    Segment region;
    const float* const along = volume.along;
    const float length = std::hypot(along[0], along[1], along[2]);
    float margin = length + m_reach;
    for (int k = 0; k < 3; ++k) {
        margin += std::abs(volume.from[k]);
        region.from[k] = Four{} + volume.from[k];
        region.direction[k] = Four{} + along[k] / length;
        const float inverse = std::abs(along[k]) > 1e-20f ? 1 / along[k] : 1e20f;
        region.inverse[k] = Four{} + inverse;
        region.size[k] = Four{} + std::abs(inverse);
    }
    constexpr float rounding = 1e-5f, aslant = 1.02f; // the far end may lean by as much as the region is thick
    const float least = volume.thickness[0];
    region.thickness = Four{} + (least + rounding * margin);
    region.growth = Four{} + std::max(volume.thickness[1] - least, 0.f);
    region.shortness = Four{} + aslant / length;
    return region;
}

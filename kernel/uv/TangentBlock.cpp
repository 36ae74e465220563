#include "kernel/uv/TangentBlock.h"

#include "kernel/core/ZelVizAllocator.h"
#include "kernel/vertexbuffers/ZelUnitVectorCodes.h"

#include <cstring>

using namespace zel;

TangentBlock::TangentBlock(const TangentBlock& other) : m_encoding(other.m_encoding)
{
    const unsigned int size = other.m_count * other.m_encoding;
    m_block = ZelVizArrayPool::AllocateArray(size);
    if (!m_block) return;
    m_count = other.m_count;
    std::memcpy(m_block, other.m_block, size);
}

void TangentBlock::Take(void* block, unsigned int count)
{
    if (block != m_block) ZelVizArrayPool::FreeArray(m_count * m_encoding, m_block);
    m_block = block;
    m_count = block ? count : 0;
}

HRESULT TangentBlock::Get(float*& tangents, unsigned int& count, unsigned int& allocated, int allocate,
                          unsigned int points, int renormalise) const
{
    if (points != m_count) return E_FAIL;
    count = points;
    allocated = m_encoding != Floats && allocate;
    if (m_encoding == Floats) tangents = static_cast<float*>(m_block);
    if (allocated) tangents = new float[3 * size_t(count)];

    const auto* const shorts = static_cast<const short*>(m_block);
    const auto* const words = static_cast<const unsigned short*>(m_block);
    if (m_encoding == Shorts)
        for (size_t i = 0; i < 3 * size_t(count); ++i) tangents[i] = float(shorts[i] / 32767.0);
    else if (m_encoding == Polar && count > 0)
        DecodePolarVectors35(count, reinterpret_cast<const unsigned char*>(words + 2 * size_t(count)), words, tangents,
                             renormalise);
    return S_OK;
}

HRESULT TangentBlock::Get(double*& tangents, unsigned int& count, unsigned int& allocated, int allocate,
                          unsigned int points) const
{
    if (m_encoding != Polar || points != m_count) return E_FAIL;
    count = points;
    allocated = allocate != 0;
    if (allocated) tangents = new double[3 * size_t(count)];
    const auto* const words = static_cast<const unsigned short*>(m_block);
    if (count > 0)
        DecodePolarVectors35(count, reinterpret_cast<const unsigned char*>(words + 2 * size_t(count)), words, tangents);
    return S_OK;
}

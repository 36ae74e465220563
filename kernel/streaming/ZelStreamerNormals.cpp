#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelUnitVectorCodes.h"

#include <algorithm>
#include <climits>

namespace {

constexpr float Unit = 1.0f / 32767.0f;

// Sixteen normals are rebuilt together, in four chains of calculation that don't wait for each other.
using Four = float __attribute__((vector_size(16)));
using FourDoubles = double __attribute__((vector_size(32)));
using FourInts = int __attribute__((vector_size(16)));
constexpr int Chains = 4, Lanes = 4 * Chains;

// Codes are those of the 36-bit form of a normal; the last six are axes, which store nothing.
struct StoredNormals {
    alignas(16) int first[Lanes] = {}, second[Lanes] = {}, codes[Lanes] = {};
};

// Square roots by Newton's steps, each lane until a step is smaller than a unit of the stored components; 0 for what is
// not above 0. Readers everywhere rebuild the same bits this way, so no library root will do.
void takeRoots(Four (&values)[Chains])
{
    Four t[Chains], root[Chains];
    FourInts isOpen[Chains], isAnyOpen;
    for (int c = 0; c < Chains; ++c) {
        t[c] = values[c] > 0 ? values[c] : Four{1, 1, 1, 1};
        const Four inverse = 1.0f / (1.0f + t[c]);
        const FourDoubles guess =
            __builtin_convertvector(t[c], FourDoubles) * (__builtin_convertvector(inverse, FourDoubles) + 0.25) + 0.25;
        root[c] = t[c] <= 0.03f ? Four{0.05f, 0.05f, 0.05f, 0.05f} : __builtin_convertvector(guess, Four);
        isOpen[c] = FourInts{-1, -1, -1, -1};
    }
    do {
        isAnyOpen = FourInts{};
#pragma GCC unroll 4
        for (int c = 0; c < Chains; ++c) {
            const Four next = 0.5f * (root[c] + t[c] / root[c]), step = root[c] - next;
            root[c] = isOpen[c] ? next : root[c];
            isOpen[c] &= (step <= -Unit) | (step >= Unit);
            isAnyOpen |= isOpen[c];
        }
    } while (isAnyOpen[0] | isAnyOpen[1] | isAnyOpen[2] | isAnyOpen[3]);
    for (int c = 0; c < Chains; ++c) values[c] = values[c] > 0 ? root[c] : Four{};
}

void rebuild(const StoredNormals& stored, float* normals)
{
    Four a[Chains], b[Chains], rebuilt[Chains];
    for (int c = 0; c < Chains; ++c) {
        FourInts first, second;
        std::memcpy(&first, stored.first + 4 * c, sizeof first);
        std::memcpy(&second, stored.second + 4 * c, sizeof second);
        a[c] = __builtin_convertvector(first, Four) * Unit;
        b[c] = __builtin_convertvector(second, Four) * Unit;
        rebuilt[c] = 1.0f - (a[c] * a[c] + b[c] * b[c]);
    }
    takeRoots(rebuilt);
    for (int c = 0; c < Chains; ++c) {
        FourInts code;
        std::memcpy(&code, stored.codes + 4 * c, sizeof code);
        const FourInts axis = (code > 5 ? code - 6 : code) >> 1, sign = code << 31;
        const Four root = Four(FourInts(rebuilt[c]) | sign);
        const Four x = axis == 0 ? root : a[c], z = axis == 2 ? root : b[c];
        const Four y = axis == 1 ? root : axis == 0 ? a[c] : b[c];
        for (int k = 0; k < 4; ++k, normals += 3) normals[0] = x[k], normals[1] = y[k], normals[2] = z[k];
    }
}

template<class CodeAt> const short* rebuildAll(size_t count, const short* next, float* normals, CodeAt codeAt)
{
    StoredNormals stored;
    for (size_t i = 0; i < count; i += Lanes) {
        const size_t lanes = std::min<size_t>(Lanes, count - i);
        for (size_t k = 0; k < lanes; ++k) {
            const int code = codeAt(i + k), mask = code > 5 ? 0 : -1;
            stored.codes[k] = code;
            stored.first[k] = next[0] & mask;
            stored.second[k] = next[1] & mask;
            next += 2 & mask;
        }
        if (lanes == Lanes) {
            rebuild(stored, normals + 3 * i);
        } else {
            float last[3 * Lanes];
            rebuild(stored, last);
            std::copy_n(last, 3 * lanes, normals + 3 * i);
        }
    }
    return next;
}
}

void ZelStreamer::WriteNormalsArray(const float* normals, const int n)
{
    const size_t count = size_t(std::max(n, 0)) / 3;
    if (m_shorts.size() < 2 * count) m_shorts.resize(2 * count);
    short* next = m_shorts.data();
    if (m_version < ZelWqsCodedNormals) {
        m_bytes.assign((count + 7) / 8, 0);
        for (size_t i = 0; i < count; ++i, normals += 3) {
            *next++ = ZelVizScaledComponent(normals[0]);
            *next++ = ZelVizScaledComponent(normals[1]);
            if (normals[2] < 0) m_bytes[i / 8] |= static_cast<unsigned char>(1 << i % 8);
        }
        PutArray(m_shorts.data(), int(2 * count));
    } else {
        m_bytes.assign((count + 1) / 2, 0);
        for (size_t i = 0; i < count; ++i, normals += 3) {
            unsigned char code;
            short a, b;
            ZelVizCompressUnitNormal36(normals[0], normals[1], normals[2], a, b, code);
            m_bytes[i / 2] |= static_cast<unsigned char>(code << i % 2 * 4);
            if (code > 5) continue;
            *next++ = a;
            *next++ = b;
        }
        const int stored = int(next - m_shorts.data());
        WriteInt(stored, 0);
        PutArray(m_shorts.data(), stored);
    }
    PutArray(m_bytes.data(), int(m_bytes.size()));
}

void ZelStreamer::ReadNormalsArray(float* normals, const int n)
{
    const size_t size = size_t(std::max(n, 0)), count = size / 3;
    const bool isCoded = m_version >= ZelWqsCodedNormals;
    int stored = int(2 * count);
    if (isCoded) ReadInt(stored);
    if (stored < 0 || size_t(stored) > 2 * count || CheckCount(stored, sizeof(short)) != stored) {
        m_corrupted = true;
        std::fill_n(normals, size, 0.0f);
        return;
    }
    // Two zeros behind the last value: an axis looks at values without taking them.
    if (m_shorts.size() < 2 * count + 2) m_shorts.resize(2 * count + 2);
    GetArray(m_shorts.data(), stored);
    std::fill(m_shorts.begin() + stored, m_shorts.begin() + int64_t(2 * count + 2), short(0));
    const char* const codes = Take(isCoded ? (count + 1) / 2 : (count + 7) / 8, 1);
    if (!codes) {
        std::fill_n(normals, size, 0.0f);
        return;
    }

    int highest = 0;
    const short* const next = isCoded ? rebuildAll(count, m_shorts.data(), normals,
                                                   [codes, &highest](size_t i) {
                                                       const int code = codes[i / 2] >> i % 2 * 4 & 15;
                                                       highest = std::max(highest, code);
                                                       return code;
                                                   })
                                      : rebuildAll(count, m_shorts.data(), normals,
                                                   [codes](size_t i) { return 4 + (codes[i / 8] >> i % 8 & 1); });
    std::fill(normals + 3 * count, normals + size, 0.0f);
    if (highest < 12 && next <= m_shorts.data() + stored) return;
    m_corrupted = true;
    std::fill_n(normals, size, 0.0f);
}

void ZelStreamer::EncodeNormal(const float* normal)
{
    short components[2];
    unsigned char code;
    ZelVizCompressNormal36(normal[0], normal[1], normal[2], components[0], components[1], code);
    WriteBits(code, 4);
    if (code < 6) PutArray(components, 2);
}

template<class T> void ZelStreamer::GetNormal(T* normal)
{
    unsigned int code;
    ReadBits(code, 4);
    short components[2] = {};
    if (code < 6) GetArray(components, 2);
    if (code > 11) m_corrupted = true; // and the normal stays as it is
    ZelVizUnCompressNormal36(components[0], components[1], static_cast<unsigned char>(code), normal[0], normal[1],
                             normal[2]);
}

void ZelStreamer::DecodeNormal(short* normal) { GetNormal(normal); }
void ZelStreamer::DecodeNormal(float* normal) { GetNormal(normal); }

void ZelStreamer::EncodePolarVector(const float* vector) { EncodePolarVectors(1, vector); }

void ZelStreamer::EncodePolarVectors(unsigned int n, const float* vectors)
{
    std::vector<unsigned char> codes(n);
    std::vector<unsigned short> angles(2 * size_t(n));
    EncodePolarVector35(n, vectors, codes.data(), angles.data());
    PutArray(angles.data(), int(angles.size()));
    for (const unsigned char code : codes) WriteBits(code, 3);
}

void ZelStreamer::DecodePolarVector(float* vector)
{
    unsigned short angles[2];
    GetArray(angles, 2);
    unsigned int code;
    ReadBits(code, 3);
    const unsigned char byte = static_cast<unsigned char>(code);
    DecodePolarVectors35(1, &byte, angles, vector, 1);
}

void ZelStreamer::DecodePolarVectors(unsigned int n, void* raw)
{
    GetArray(static_cast<unsigned short*>(raw), 2 * int64_t(n));
    unsigned char* const codes = static_cast<unsigned char*>(raw) + 4 * size_t(n);
    for (size_t i = 0; i < n; ++i) {
        unsigned int code;
        ReadBits(code, 3);
        codes[i] = static_cast<unsigned char>(code);
    }
}

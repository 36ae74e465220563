#include "kernel/vertexbuffers/ZelUnitVectorCodes.h"

#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

namespace {

// 16 bits: signs, then the exchanges that put the largest component into x, the middle one into z, the smallest into y.
enum Code16 : unsigned {
    NegativeX = 0x8000,
    NegativeY = 0x4000,
    NegativeZ = 0x2000,
    XForZ = 0x1000,
    YForZ = 0x800,
    XForY = 0x400
};
constexpr float InverseRoot3 = 0.57735026f; // the smallest component of a unit vector is never larger

struct Tables16 {
    std::array<float, 32> table_SIN, table_COS, table_COS_ASIN_NY;
    Tables16()
    {
        const auto sixDecimals = [](double v) { return float(std::round(v * 1e6) / 1e6); };
        for (int i = 0; i < 32; ++i) {
            const double angle = std::atan(i / 31.0), ny = i * double(InverseRoot3) / 31;
            table_SIN[i] = sixDecimals(std::sin(angle));
            table_COS[i] = sixDecimals(std::cos(angle));
            table_COS_ASIN_NY[i] = sixDecimals(std::sqrt(1 - ny * ny));
        }
        table_COS_ASIN_NY[7] = 0.991466f; // rounded up in the table that all readers know
    }
};

int Index32(double v) { return v >= 31 ? 31 : v > 0 ? int(v) : 0; }

// The components of a face: the two that are stored, then the one that is rebuilt.
constexpr int FaceOrder[3][3] = {{1, 2, 0}, {0, 2, 1}, {0, 1, 2}};

template<class T, class Third> void UnCompress36(T a, T b, T one, unsigned char face, T& x, T& y, T& z, Third third)
{
    if (face > 11) return;
    T* const out[] = {&x, &y, &z};
    const bool isAxis = face > 5;
    const int* const order = FaceOrder[(isAxis ? face - 6 : face) / 2];
    const T rebuilt = isAxis ? one : third();
    *out[order[0]] = isAxis ? T(0) : a;
    *out[order[1]] = isAxis ? T(0) : b;
    *out[order[2]] = face & 1 ? T(-rebuilt) : rebuilt;
}

// Cosines from 0 to a right angle. Read backwards it holds the sines.
constexpr int RightAngle = 65535;
const double* Cosines()
{
    static const std::vector<double> cosTable1 = [] {
        std::vector<double> cosines(RightAngle + 1);
        for (int i = 0; i < RightAngle; ++i) cosines[i] = std::cos((ZelPI * 0.5) * i / RightAngle);
        return cosines; // the last one stays exactly 0
    }();
    return cosTable1.data();
}

void DecodePolar(const double* cosines, unsigned char code, const unsigned short* words, double* out)
{
    const double cosTheta = cosines[words[0]], sinTheta = cosines[RightAngle - words[0]];
    const double cosPhi = cosines[words[1]], sinPhi = cosines[RightAngle - words[1]];
    const bool below = code & 1;
    const double r = below ? cosTheta : sinTheta;
    out[2] = below ? -sinTheta : cosTheta;
    switch (code >> 1) {
    case 0: out[0] = r * cosPhi, out[1] = r * sinPhi; break;
    case 1: out[0] = -r * sinPhi, out[1] = r * cosPhi; break;
    case 2: out[0] = -r * cosPhi, out[1] = -r * sinPhi; break;
    case 3: out[0] = r * sinPhi, out[1] = -r * cosPhi; break;
    default: out[0] = out[1] = 0;
    }
}
}

unsigned short ZelVizCompressNormal(float x, float y, float z)
{
    unsigned code = 0;
    if (x < 0) x = -x, code |= NegativeX;
    if (y < 0) y = -y, code |= NegativeY;
    if (z < 0) z = -z, code |= NegativeZ;
    if (x < z) std::swap(x, z), code |= XForZ;
    if (x < y) std::swap(x, y), code |= XForY;
    if (y > z) std::swap(y, z), code |= YForZ;

    const int smallest = Index32(double(y / InverseRoot3) * 31);
    const int angle = x > 1e-10 ? Index32(std::ceil(double(z / x) * 31 - 0.5)) : 31; // the nearest, halves down
    return static_cast<unsigned short>(code | unsigned(smallest) << 5 | unsigned(angle));
}

void ZelVizUnCompressNormal(unsigned short code, float& x, float& y, float& z)
{
    static const Tables16 tables;
    const int smallest = code >> 5 & 31, angle = code & 31;
    x = tables.table_COS[angle] * tables.table_COS_ASIN_NY[smallest];
    y = float(smallest) * (0.03125f * InverseRoot3); // 1/32 a step where the encoder has 1/31: known to all readers
    z = tables.table_SIN[angle] * tables.table_COS_ASIN_NY[smallest];
    if (code & YForZ) std::swap(y, z);
    if (code & XForY) std::swap(x, y);
    if (code & XForZ) std::swap(z, x);
    if (code & NegativeX) x = -x;
    if (code & NegativeY) y = -y;
    if (code & NegativeZ) z = -z;
}

short ZelVizScaledComponent(float component)
{
    const float scaled = component * 32767.0f;
    if (std::abs(scaled) <= 32767) return short(scaled);
    return scaled > 0 ? 32767 : scaled < 0 ? -32767 : 0;
}

void ZelVizCompressUnitNormal36(float x, float y, float z, short& a, short& b, unsigned char& face)
{
    const float v[] = {x, y, z}, ax = std::abs(x), ay = std::abs(y), az = std::abs(z);
    const int axis = ax > ay && ax > az ? 0 : ay > az ? 1 : 2;
    const float first = v[FaceOrder[axis][0]], second = v[FaceOrder[axis][1]];
    face = static_cast<unsigned char>(2 * axis + !(v[axis] >= 0));
    if (first == 0 && second == 0 && std::abs(v[axis]) == 1) {
        face = static_cast<unsigned char>(face + 6);
        return;
    }
    a = ZelVizScaledComponent(first);
    b = ZelVizScaledComponent(second);
}

void ZelVizCompressNormal36(float x, float y, float z, short& a, short& b, unsigned char& face)
{
    const float square = x * x + y * y + z * z;
    if (square > ZelGetDefaultTolerance().squared) {
        const float length = float(std::sqrt(double(square)));
        x /= length, y /= length, z /= length;
    }
    ZelVizCompressUnitNormal36(x, y, z, a, b, face);
}

void ZelVizUnCompressNormal36(short a, short b, unsigned char face, short& x, short& y, short& z)
{
    UnCompress36<short>(a, b, 32767, face, x, y, z, [&] {
        return short(std::sqrt(std::max(0.0, 32767.0 * 32767.0 - (double(a) * a + double(b) * b))));
    });
}

void ZelVizUnCompressNormal36(short a, short b, unsigned char face, double& x, double& y, double& z)
{
    constexpr double unit = 1.0 / 32767.0;
    const double u = a * unit, v = b * unit;
    UnCompress36<double>(u, v, 1, face, x, y, z, [&] { return std::sqrt(std::max(0.0, 1 - (u * u + v * v))); });
}

void ZelVizUnCompressNormal36(short a, short b, unsigned char face, float& x, float& y, float& z)
{
    constexpr float unit = 1.0f / 32767.0f;
    const float u = a * unit, v = b * unit;
    UnCompress36<float>(u, v, 1, face, x, y, z,
                        [&] { return float(std::sqrt(std::max(0.0, 1.0 - double(u * u + v * v)))); });
}

void ZelVizSimulateNormalCompression36(float x, float y, float z, short& ox, short& oy, short& oz)
{
    short a = 0, b = 0;
    unsigned char face = 0;
    ZelVizCompressNormal36(x, y, z, a, b, face);
    ZelVizUnCompressNormal36(a, b, face, ox, oy, oz);
}

void ZelVizSimulateNormalCompression36(float x, float y, float z, float& ox, float& oy, float& oz)
{
    short a = 0, b = 0;
    unsigned char face = 0;
    ZelVizCompressNormal36(x, y, z, a, b, face);
    ZelVizUnCompressNormal36(a, b, face, ox, oy, oz);
}

int CastDoubleToShort(double d)
{
    const double n = std::trunc(d), fraction = d - n, nearest = fraction > 0.5 ? n + 1 : fraction < -0.5 ? n - 1 : n;
    if (std::isnan(d)) return 0;
    return int(std::clamp(nearest, double(std::numeric_limits<int>::min()), double(std::numeric_limits<int>::max())));
}

unsigned int CastDoubleToUShort(double d)
{
    if (!(d > 0)) return 0;
    const double n = std::trunc(d);
    return unsigned(std::min(d - n > 0.5 ? n + 1 : n, double(std::numeric_limits<unsigned>::max())));
}

void EncodePolarVector35(const float* v, unsigned char* code, unsigned short* words)
{
    constexpr double halfPi = ZelPI * 0.5;
    long double x = v[0], y = v[1], z = v[2];
    const long double square = x * x + y * y + z * z;
    if (square > ZelGetDefaultTolerance().squared) {
        const double length = std::sqrt(double(square));
        x /= length, y /= length, z /= length;
    }

    // The azimuth, by the signs of its cosine and sine.
    double cosine = double(x), sine = double(y), phi = 0;
    if (const double r = std::sqrt(cosine * cosine + sine * sine); r > 0) {
        cosine /= r, sine /= r;
        phi = std::atan2(sine, cosine);
    }
    int quadrant = 0;
    if (cosine > 0 && sine >= 0)
        quadrant = 0;
    else if (cosine <= 0 && sine > 0)
        quadrant = 1, phi -= halfPi;
    else if (cosine < 0 && sine == 0)
        quadrant = 2, phi = 0;
    else if (cosine < 0 && sine < 0)
        quadrant = 2, phi += ZelPI;
    else if (cosine >= 0 && sine < 0)
        quadrant = 3, phi += halfPi;
    else
        phi = 0;

    double theta = std::acos(std::clamp(double(z), -1.0, 1.0));
    const bool below = z <= 0;
    if (below) theta -= halfPi;

    const auto word = [](double angle) {
        return static_cast<unsigned short>(CastDoubleToUShort(double((long double)(angle) / halfPi * RightAngle)));
    };
    *code = static_cast<unsigned char>(below | quadrant << 1);
    words[0] = word(theta);
    words[1] = word(phi);
}

void EncodePolarVector35(unsigned int n, const float* v, unsigned char* codes, unsigned short* words)
{
    for (size_t i = 0; i < n; ++i) EncodePolarVector35(v + 3 * i, codes + i, words + 2 * i);
}

void DecodePolarVectors35(unsigned int n, const unsigned char* codes, const unsigned short* words, float* out,
                          int renormalise)
{
    const double* const cosines = Cosines();
    for (size_t i = 0; i < n; ++i, out += 3) {
        double v[3];
        DecodePolar(cosines, codes[i], words + 2 * i, v);
        std::copy(v, v + 3, out);
        if (!renormalise) continue;
        const float length = float(std::sqrt(double(out[0] * out[0] + out[1] * out[1] + out[2] * out[2])));
        if (length > 0 && std::abs(length - 1) > 1e-8)
            for (int k = 0; k < 3; ++k) out[k] /= length;
    }
}

void DecodePolarVectors35(unsigned int n, const unsigned char* codes, const unsigned short* words, double* out)
{
    const double* const cosines = Cosines();
    for (size_t i = 0; i < n; ++i) DecodePolar(cosines, codes[i], words + 2 * i, out + 3 * i);
}

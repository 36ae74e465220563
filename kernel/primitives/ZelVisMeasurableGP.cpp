/*
 * Stores the exact shape behind a primitive, such as a cylinder's axis and radius, as a binary
 * record in its decoration, and reads it back. The setters go through Set, which writes version 3
 * only; the getters go through Get, which also reads the two older layouts. ParseHeader and
 * CountNumbers define the layouts for reading, writing and swapping alike, so a change there
 * affects all three. Circles are special: new records hold no normal, and GetCircle works it out
 * from the points of the edge or line.
 */
#include "kernel/primitives/ZelVisMeasurableGP.h"

#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

using namespace zel;

namespace {
// A record is a version and a type, in one character each, then floats. Older ones have doubles from byte 8 on, and the
// first version has two integers in front.
struct Header {
    int version = 0; // 0: this is no such record
    ZelVisMeasurableType type = ZelMeasurableUnknown;
};
// Byte offsets of the first number. Floats at byte 2 are not aligned, so numbers are copied out
// with memcpy and not read in place.
constexpr int FirstFloat = 2, FirstDouble = 8;

// In the order of the codes that files have.
constexpr ZelVisMeasurableType typesByCode[] = {
    ZelMeasurableUnknown, ZelMeasurableUnknown, ZelMeasurablePlane, ZelMeasurableCylinder, ZelMeasurableCone,
    ZelMeasurableSphere,  ZelMeasurableUnknown, ZelMeasurableLine,  ZelMeasurableCircle,   ZelMeasurableTorus};

// Finds version and type without looking at the numbers. The length is tested before any byte is
// read, so null bytes with length 0 are fine and give version 0.
Header ParseHeader(const char* bytes, int length)
{
    if (length < 2) return {};
    const int letter = bytes[1] - '0';
    if (bytes[0] == '3' || bytes[0] == '2') {
        const bool isThird = bytes[0] == '3';
        if (letter < (isThird ? 2 : 1) || letter > (isThird ? 8 : 7)) return {};
        // The characters leave out the unused code 6, so those from 6 on move up by one: '5' is
        // entry 5, a sphere, and '7' is entry 8, a circle. The limits above keep the index inside
        // the table; a torus, '8', exists in version 3 only.
        return {isThird ? 3 : 2, typesByCode[letter < 6 ? letter : letter + 1]};
    }
    int32_t stored[2] = {};
    if (length < FirstDouble) return {};
    std::memcpy(stored, bytes, sizeof stored);
    // The second integer is the code itself, with no shift, so 6 is refused here.
    if (stored[1] < 1 || stored[1] > 9 || stored[1] == 6) return {};
    return {1, typesByCode[stored[1]]};
}

// How many numbers follow the header. A cylinder in version 3 has 6: three for the point, x and y
// of the axis, and the radius. Older ones store the whole axis and have 7. Planes and lines have
// none, their type is all that is recorded.
int CountNumbers(const Header& header)
{
    switch (header.type) {
    case ZelMeasurableCylinder:
    case ZelMeasurableCone: return header.version == 3 ? 6 : 7;
    case ZelMeasurableSphere: return 4;
    case ZelMeasurableCircle: return header.version == 3 ? 4 : 7;
    case ZelMeasurableTorus: return 7;
    default: return 0;
    }
}

bool HasAxis(ZelVisMeasurableType type)
{
    return type == ZelMeasurableCylinder || type == ZelMeasurableCone || type == ZelMeasurableTorus;
}

template<class Number> std::vector<double> ReadNumbers(const char* bytes, int length, int first, int count)
{
    std::vector<Number> numbers(static_cast<size_t>(count));
    // A record that is too short gives an empty vector, which Get takes as a failure. Extra bytes
    // at the end are accepted.
    if (first + count * int(sizeof(Number)) > length) return {};
    if (count > 0) std::memcpy(numbers.data(), bytes + first, size_t(count) * sizeof(Number));
    return {numbers.begin(), numbers.end()};
}

void SwapEach(char* bytes, int count, int size)
{
    for (int i = 0; i < count; ++i, bytes += size) std::reverse(bytes, bytes + size);
}

// Holds the copy that GetDecoration allocates and frees it at the end of the scope, on every
// return path. Without a primitive the result is E_FAIL.
struct Decoration {
    explicit Decoration(const ZelGraphicPrimitive* gp) { result = gp ? gp->GetDecoration(bytes, length) : E_FAIL; }
    ~Decoration() { ::operator delete(bytes); }
    char* bytes = nullptr;
    int length = 0;
    HRESULT result;
};
}

ZelVisMeasurableGP::ZelVisMeasurableGP(ZelGraphicPrimitive* gp) : m_gp(ZelRef<ZelGraphicPrimitive>::Share(gp)) {}
ZelVisMeasurableGP::~ZelVisMeasurableGP() = default;

HRESULT ZelVisMeasurableGP::GetType(ZelVisMeasurableType& type) const
{
    const Decoration decoration(m_gp.Get());
    if (decoration.result != S_OK) return E_FAIL;
    // A decoration without bytes is empty or the unknown one. It counts as a version 3 record of
    // unknown type, so GetType succeeds with ZelMeasurableUnknown, whereas no decoration at all,
    // or bytes in another form, give E_FAIL.
    const Header header = decoration.length > 0 ? ParseHeader(decoration.bytes, decoration.length) : Header{3};
    if (header.version == 0) return E_FAIL;
    type = header.type;
    return S_OK;
}

HRESULT ZelVisMeasurableGP::SetUnknown()
{
    if (m_gp) m_gp->SetDecoration(ZelGraphicPrimitive::GetUnknownDecoration(), 0);
    return S_OK;
}

// --- Records ---

HRESULT ZelVisMeasurableGP::Set(ZelVisMeasurableType type, const ZelMathPoint& point, const ZelMathVector& axis,
                                double first, double second)
{
    if (!m_gp) return E_FAIL;
    // Collects the numbers in record order: point, axis x and y where the type has an axis, then
    // first and second. The resize below cuts off what the type doesn't store.
    std::vector<float> numbers = {float(point.x), float(point.y), float(point.z)};
    if (HasAxis(type)) { // its z follows from x and y; the sign goes to the number behind
        const ZelMathVector unit = axis.Norm() > 0 ? axis / axis.Norm() : axis;
        numbers.insert(numbers.end(), {float(unit.x), float(unit.y)});
        // Since first carries the sign of z, it should not be negative itself. An axis of (0, 0,
        // -2) with radius 5 is stored as 0, 0, -5, and Get returns (0, 0, -1) and 5.
        if (unit.z < 0) first = -first;
    }
    numbers.insert(numbers.end(), {float(first), float(second)});

    // The search starts at 2 to pass over the unknown entries in front. The next line undoes the
    // shift of ParseHeader: a circle is entry 8 and is written as '7', a torus is entry 9 and is
    // written as '8'.
    const auto code = std::find(std::begin(typesByCode) + 2, std::end(typesByCode), type) - std::begin(typesByCode);
    std::string record = {'3', char('0' + (code < 6 ? code : code - 1))};
    // A sphere has five numbers at this point and keeps 4, a cylinder goes from 7 to 6, and a
    // torus keeps all 7.
    numbers.resize(size_t(CountNumbers({3, type})));
    record.append(reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(float));
    m_gp->SetDecoration(record.data(), int(record.size()));
    return S_OK;
}

HRESULT ZelVisMeasurableGP::Is(ZelVisMeasurableType type) const
{
    ZelVisMeasurableType found = ZelMeasurableUnknown;
    // A primitive without a readable record gives E_FAIL too, the same as one of another type.
    return GetType(found) == S_OK && found == type ? S_OK : E_FAIL;
}

// Decodes a record of the wanted type into a common form; the getters below pick out the fields
// that their type uses. On failure geometry is left untouched.
HRESULT ZelVisMeasurableGP::Get(ZelVisMeasurableType type, Geometry& geometry) const
{
    const Decoration decoration(m_gp.Get());
    const Header header = ParseHeader(decoration.bytes, decoration.length);
    if (decoration.result != S_OK || header.version == 0 || header.type != type) return E_FAIL;
    // The older layout would give a torus only its first number, with nothing for the second.
    if (type == ZelMeasurableTorus && header.version != 3) return E_FAIL;
    const int count = CountNumbers(header);
    const std::vector<double> numbers =
        header.version == 3 ? ReadNumbers<float>(decoration.bytes, decoration.length, FirstFloat, count)
                            : ReadNumbers<double>(decoration.bytes, decoration.length, FirstDouble, count);
    // Catches short records as well as planes and lines, which have no numbers to return.
    if (numbers.size() < 4) return E_FAIL;

    geometry.point = {numbers[0], numbers[1], numbers[2]};
    // Spheres and version 3 circles have a point and one number. The axis isn't set for them,
    // which GetCircle relies on.
    if (count == 4) {
        geometry.first = numbers[3];
    } else if (header.version != 3) {
        geometry.axis = {numbers[3], numbers[4], numbers[5]};
        geometry.first = numbers[6];
    } else {
        // Rebuilds z from the unit length. Rounding to float can bring x * x + y * y slightly
        // above 1, and the root of a negative number would be NaN, hence the limit at 0.
        const double x = numbers[3], y = numbers[4], z = std::sqrt(std::max(1 - x * x - y * y, 0.0));
        // Uses signbit and not a comparison with 0, because a first of 0 with a downward axis is
        // stored as -0.0, which is not less than 0.
        geometry.axis = {x, y, std::signbit(numbers[5]) ? -z : z};
        geometry.first = std::abs(numbers[5]);
        geometry.second = count > 6 ? numbers[6] : 0;
    }
    return S_OK;
}

// Reverses the bytes of each number in place, for a decoration from a stream of the other byte
// order. It is called before the record can be parsed as usual, and changes nothing unless the
// bytes have exactly the form of a record.
void ZelVisMeasurableGP::SwapBytes(char* decoration, int length)
{
    if (length < 2) return;
    Header header = {};
    if (decoration[0] == '2' || decoration[0] == '3') {
        header = ParseHeader(decoration, length);
    } else if (length >= FirstDouble) {
        // The first version starts with two integers that make sense only after swapping. This is
        // tried on a copy, so bytes that turn out to be something else stay as they were.
        char start[FirstDouble];
        std::copy_n(decoration, FirstDouble, start);
        SwapEach(start, 2, 4);
        header = ParseHeader(start, FirstDouble);
    }
    const int count = CountNumbers(header);
    const bool hasFloats = header.version == 3;
    // The length must fit exactly, which keeps other application data from being changed. A
    // version 3 cylinder has 2 + 4 * 6 = 26 bytes, an older one 8 + 8 * 7 = 64.
    if (header.version == 0 || length != (hasFloats ? FirstFloat + 4 * count : FirstDouble + 8 * count)) return;
    // Versions 2 and 3 start with single characters, which have no byte order.
    if (header.version == 1) SwapEach(decoration, 2, 4);
    SwapEach(decoration + (hasFloats ? FirstFloat : FirstDouble), count, hasFloats ? 4 : 8);
}

// --- By type ---

HRESULT ZelVisMeasurableGP::SetCylinder(const ZelMathPoint& point, const ZelMathVector& axis, const double& radius)
{
    return Set(ZelMeasurableCylinder, point, axis, radius, 0);
}

HRESULT ZelVisMeasurableGP::SetCone(const ZelMathPoint& point, const ZelMathVector& axis, const double& angle)
{
    return Set(ZelMeasurableCone, point, axis, angle, 0);
}

HRESULT ZelVisMeasurableGP::SetSphere(const ZelMathPoint& center, const double& radius)
{
    return Set(ZelMeasurableSphere, center, {}, radius, 0);
}

HRESULT ZelVisMeasurableGP::SetTorus(const ZelMathPoint& center, const ZelMathVector& axis, const double& first,
                                     const double& second)
{
    return Set(ZelMeasurableTorus, center, axis, first, second);
}

// The normal is not stored; GetCircle finds it again from the points.
HRESULT ZelVisMeasurableGP::SetCircle(const ZelMathPoint& center, const ZelMathVector&, const double& radius)
{
    return Set(ZelMeasurableCircle, center, {}, radius, 0);
}

HRESULT ZelVisMeasurableGP::GetCylinder(ZelMathPoint& point, ZelMathVector& axis, double& radius) const
{
    Geometry geometry;
    if (Get(ZelMeasurableCylinder, geometry) != S_OK) return E_FAIL;
    point = geometry.point, axis = geometry.axis, radius = geometry.first;
    return S_OK;
}

// Outputs are written only on success, as in the other getters, so a failed call leaves the
// caller's values alone.
HRESULT ZelVisMeasurableGP::GetCone(ZelMathPoint& point, ZelMathVector& axis, double& angle) const
{
    Geometry geometry;
    if (Get(ZelMeasurableCone, geometry) != S_OK) return E_FAIL;
    point = geometry.point, axis = geometry.axis, angle = geometry.first;
    return S_OK;
}

HRESULT ZelVisMeasurableGP::GetSphere(ZelMathPoint& center, double& radius) const
{
    Geometry geometry;
    if (Get(ZelMeasurableSphere, geometry) != S_OK) return E_FAIL;
    center = geometry.point, radius = geometry.first;
    return S_OK;
}

HRESULT ZelVisMeasurableGP::GetTorus(ZelMathPoint& center, ZelMathVector& axis, double& first, double& second) const
{
    Geometry geometry;
    if (Get(ZelMeasurableTorus, geometry) != S_OK) return E_FAIL;
    center = geometry.point, axis = geometry.axis, first = geometry.first, second = geometry.second;
    return S_OK;
}

HRESULT ZelVisMeasurableGP::GetCircle(ZelMathPoint& center, ZelMathVector& normal, double& radius) const
{
    Geometry geometry;
    if (Get(ZelMeasurableCircle, geometry) != S_OK) return E_FAIL;
    center = geometry.point, radius = geometry.first;
    // Only older records bring an axis. ComputeNormal then replaces it if the points give a
    // direction. If neither does, normal keeps the caller's value and the result is still S_OK.
    if (geometry.axis.Norm() > 0) normal = geometry.axis;
    ComputeNormal(center, normal);
    return S_OK;
}

// From the ends of an edge or a line. When these lie in line with the centre, its middle helps, or, where the curve
// closes, its first quarter.
void ZelVisMeasurableGP::ComputeNormal(const ZelMathPoint& center, ZelMathVector& normal) const
{
    std::array<const float*, 4> points = {}; // first, last, middle, quarter
    const auto choose = [&](int count, const auto& at) {
        // Needs a count of at least 1, which both callers test. For a closed circle of 9 points it
        // picks 0, 8, 4 and 2.
        points = {at(0), at(count - 1), at(count / 2), at(count / 4)};
    };
    // Get has succeeded before this is called, so m_gp is not null.
    if (m_gp->IsAKindOf(Zel3DEdgeGP::MetaObject())) {
        const auto& edge = static_cast<const Zel3DEdgeGP&>(*m_gp);
        // An edge has only indices; the vertices they refer to belong to the buffer of its first
        // face.
        ZelVizVertexBuffer* buffer = edge.GetFirstFace() ? edge.GetFirstFace()->GetVertexBuffer() : nullptr;
        const float* vertices = buffer ? buffer->GetVertices() : nullptr;
        const IndexList indices = edge.GetVizEdge() ? edge.GetVizEdge()->GetIndices() : IndexList();
        if (!vertices || indices.count == 0) return;
        choose(int(indices.count), [&](int i) { return vertices + indices.Offset(unsigned(i)); });
    } else if (m_gp->IsAKindOf(Zel3DLineGP::MetaObject())) {
        const auto& line = static_cast<const Zel3DLineGP&>(*m_gp);
        const float* start = line.GetPoints();
        if (!start || line.GetNumberOfPoints() == 0) return;
        choose(line.GetNumberOfPoints(), [&](int i) { return start + 3 * i; });
    } else {
        return;
    }
    const auto towards = [&](const float* p) { return ZelMathVector(center, ZelMathPoint(p[0], p[1], p[2])); };
    const auto unit = [](const ZelMathVector& v) { return v.Norm() > 0 ? v / v.Norm() : v; };
    const ZelMathVector start = unit(towards(points[0]));
    ZelMathVector found;
    // The length of the product of two unit vectors is the sine of the angle between them; 0.1 is
    // nearly 6 degrees. With the 9 points above, the last equals the first and the middle lies
    // opposite, so both give about 0, and the quarter point at a right angle gives 1. If no point
    // reaches 0.1, the best one found is used.
    for (size_t i = 1; i < points.size() && found.Norm() < 0.1; ++i) {
        const ZelMathVector other = start ^ unit(towards(points[i]));
        if (other.Norm() > found.Norm()) found = other;
    }
    // If every chosen point lies in line with the centre, normal stays as it was.
    if (found.Norm() > 0) normal = unit(found);
}

#include "kernel/core/Zel3DBoundingSphere.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/commands/ZelRecord.h"
#include "platform/mathematics/ZelMathAxis.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>
#include <vector>

Zel3DBoundingSphere::Zel3DBoundingSphere(const ZelMathPointf& center, float radius, float pixelSize)
    : center(center), radius(radius), pixelSize(pixelSize)
{
    SetState(Finite);
}

Zel3DBoundingSphere::Zel3DBoundingSphere(const Zel2DBoundingBox& box)
    : ZelBoundingElement(box), center(box.GetCenter().x, box.GetCenter().y, 0),
      radius(std::max(box.xmax - box.xmin, box.ymax - box.ymin)), pixelSize(box.pixelSize)
{
}

// Broken reps have spheres that are nowhere; a view would lose all others through them.
static bool HasPlace(const Zel3DBoundingSphere& s)
{
    return std::isfinite(s.center.x + s.center.y + s.center.z) && !std::isnan(s.radius);
}

void Zel3DBoundingSphere::operator+=(const Zel3DBoundingSphere& other)
{
    if (other.IsFinite() && !(IsFinite() && HasPlace(*this))) {
        center = other.center;
        radius = other.radius;
        pixelSize = other.pixelSize;
    } else if (other.IsFinite() && HasPlace(other)) {
        const float distance = center.DistanceTo(other.center);
        const float difference = other.radius - radius;
        if (distance < difference) { // the other one contains this one
            center = other.center;
            radius = other.radius;
        } else if (-distance < difference) { // neither contains the other
            const float t = difference / distance;
            center = (1 - t) * 0.5f * center + (1 + t) * 0.5f * other.center;
            radius = (distance + radius + other.radius) * 0.5f;
        }
        pixelSize = std::max(pixelSize, other.pixelSize);
    }
    ZelBoundingElement::operator+=(other);
}

namespace {
// The isotropic factor is exact for uniform matrices; others stretch by at most the longest image of an axis, times
// what skewed axes add to each other.
struct Stretch {
    explicit Stretch(const Zel4x4Matrix& matrix)
    {
        const auto& m = matrix.m;
        const ZelMathVectorf axes[] = {
            {m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]}};
        float squares[3], skew = 0;
        for (int i = 0; i < 3; ++i) {
            squares[i] = axes[i].SquareNorm();
            skew = std::max(skew, std::abs(axes[i] * axes[(i + 1) % 3]));
        }
        const float longest = std::max({squares[0], squares[1], squares[2]});
        const bool isSkewed = skew > 1e-5f * longest;
        largest = isSkewed ? std::sqrt(longest + 2 * skew) : std::sqrt(longest);
        isUniform = !isSkewed && std::min({squares[0], squares[1], squares[2]}) > 0.998f * longest;
    }
    float largest;
    bool isUniform;
};
}

void Zel3DBoundingSphere::operator*=(const Zel4x4Matrix& matrix)
{
    if (!IsFinite()) return;
    center = matrix * center;
    const Stretch stretch(matrix);
    if (stretch.largest < 0.999f || stretch.largest > 1.001f) radius *= stretch.largest;

    // What has its size on the screen is as large as the view needs it in one direction, and stretched in the others.
    if (pixelSize == 0 || stretch.isUniform) return;
    Zel4x4Matrix inverse;
    matrix.GetInvertedMatrix(inverse);
    pixelSize *= std::max(stretch.largest * Stretch(inverse).largest, 1.0f);
}

// --- Clipping by orthogonal planes ---

namespace {
ZelMathVector Triple(const float* values, int i) { return {values[3 * i], values[3 * i + 1], values[3 * i + 2]}; }

bool AreOrthogonal(const ZelMathVector& a, const ZelMathVector& b) // unit vectors
{
    const double tolerance = 100 * ZelGetDefaultTolerance().small;
    return (a * b) * (a * b) < tolerance * tolerance;
}

// Record levels below 8 were made without clipped spheres; their replay must see the same frames.
bool IsReplayingWithoutClippedSpheres()
{
    const ZelRecord* record = ZelRecord::GetMain();
    if (!record || !record->IsReplay()) return false;
    int level = 0;
    record->GetSoftwareRecordLevel("UQDRecordLevel", &level);
    return level < 8;
}
}

int GetOrthoClipPlanes(ZelMathAxis& frame, float* offsets, int* axes, int* sides, const float* points,
                       const float* normals, int count)
{
    if (count <= 0) return 0;
    std::vector<ZelMathVector> unit(count);
    for (int i = 0; i < count; ++i) unit[i] = ZelMathDirection(Triple(normals, i));

    // Up to three normals that are orthogonal to each other span the frame; what is missing is completed.
    int chosen[3] = {0, -1, -1}, chosenCount = 1;
    for (int i = 1; i < count && chosenCount < 3; ++i) {
        bool fits = true;
        for (int j = 0; j < chosenCount; ++j) fits = fits && AreOrthogonal(unit[i], unit[chosen[j]]);
        if (fits) chosen[chosenCount++] = i;
    }
    ZelMathVector directions[3] = {unit[0]};
    const ZelMathVector& u = directions[0];
    if (chosenCount > 1) {
        directions[1] = unit[chosen[1]];
    } else {
        const ZelMathVector helper = u.x == 0 ? ZelMathVector(1, 0, 0) : ZelMathVector(-u.y, u.x, 0);
        directions[1] = ZelMathDirection(helper - (helper * u) * u);
    }
    directions[2] = chosenCount > 2 ? unit[chosen[2]] : (u ^ directions[1]);
    frame = ZelMathAxis(ZelMathPoint(), directions[0], directions[1], directions[2]);

    for (int i = 0; i < count; ++i) {
        int axis = 0;
        while (axis < 3 && !(AreOrthogonal(unit[i], directions[(axis + 1) % 3]) &&
                             AreOrthogonal(unit[i], directions[(axis + 2) % 3])))
            ++axis;
        if (axis == 3) return 0; // oblique
        axes[i] = axis;
        offsets[i] = float(directions[axis] * Triple(points, i));
        sides[i] = unit[i] * directions[axis] > 0 ? -1 : 1;
    }
    return 1;
}

void Zel3DBoundingSphere::GetClippedBoundingSphere(Zel3DBoundingSphere& out, const float* points, const float* normals,
                                                   int count) const
{
    out = *this;
    if (count <= 0 || !IsFinite() || IsReplayingWithoutClippedSpheres()) return;
    ZelMathAxis frame;
    std::vector<float> offsets(count);
    std::vector<int> axes(count), sides(count);
    if (!GetOrthoClipPlanes(frame, offsets.data(), axes.data(), sides.data(), points, normals, count)) return;

    ZelMathVector directions[3];
    frame.GetDirections(directions[0], directions[1], directions[2]);
    const ZelMathVector position(center.x, center.y, center.z);
    double middle[3], low[3], high[3];
    for (int a = 0; a < 3; ++a) {
        middle[a] = directions[a] * position;
        low[a] = middle[a] - radius;
        high[a] = middle[a] + radius;
    }

    for (int i = 0; i < count; ++i) {
        const int axis = axes[i];
        const double offset = offsets[i];
        const bool keepsBelow = sides[i] > 0;
        if (keepsBelow)
            high[axis] = std::min(high[axis], offset);
        else
            low[axis] = std::max(low[axis], offset);

        // A plane beyond the centre leaves a cap, which is narrower on the two other axes.
        if (keepsBelow ? offset >= middle[axis] : offset <= middle[axis]) continue;
        const double height = offset - middle[axis];
        const double cap = std::sqrt(std::max(0.0, double(radius) * radius - height * height));
        for (int other = 0; other < 3; ++other) {
            if (other == axis) continue;
            low[other] = std::max(low[other], middle[other] - cap);
            high[other] = std::min(high[other], middle[other] + cap);
        }
    }

    ZelMathVector newCenter, diagonal;
    for (int a = 0; a < 3; ++a) {
        if (low[a] > high[a]) { // wholly clipped away
            out = Zel3DBoundingSphere();
            return;
        }
        newCenter += 0.5 * (low[a] + high[a]) * directions[a];
        diagonal += (high[a] - low[a]) * directions[a];
    }
    out.center = ZelMathPointf(float(newCenter.x), float(newCenter.y), float(newCenter.z));
    out.radius = float(diagonal.Norm() * 0.5);
}

// --- Streaming ---

void Zel3DBoundingSphere::Stream(ZelStreamer& streamer, int reserved)
{
    ZelBoundingElement::Stream(streamer, reserved);
    for (const float value : {radius, pixelSize, center.x, center.y, center.z}) streamer.WriteFloat(value);
}

void Zel3DBoundingSphere::UnStream(ZelStreamer& streamer)
{
    ZelBoundingElement::UnStream(streamer);
    for (float* value : {&radius, &pixelSize, &center.x, &center.y, &center.z}) streamer.ReadFloat(*value);
}

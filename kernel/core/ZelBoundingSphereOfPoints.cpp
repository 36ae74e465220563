#include "kernel/core/ZelBoundingSphereOfPoints.h"

#include "platform/mathematics/ZelMathVector.h"

void CreateBoundingSphere(float* centre, float* radius, const float* points, int count)
{
    CreateBoundingSphere(centre, radius, points, count, 1);
}

void CreateBoundingSphere(float* centre, float* radius, const float* points, int count, float)
{
    centre[0] = centre[1] = centre[2] = *radius = 0;
    const int pointCount = count / 3;
    if (pointCount < 1) return;

    // The outermost points along x, y and z: minimum and maximum of each.
    const float* last = points + 3 * (pointCount - 1);
    const float* extremes[6] = {last, last, last, last, last, last};
    for (const float* point = last; point > points;) {
        point -= 3;
        for (int axis = 0; axis < 3; ++axis) {
            const float *&lowest = extremes[2 * axis], *&highest = extremes[2 * axis + 1];
            if (point[axis] < lowest[axis])
                lowest = point;
            else if (point[axis] > highest[axis])
                highest = point;
        }
    }

    // The two of them that lie furthest apart span the first diameter.
    const auto at = [](const float* point) { return ZelMathPointf(point[0], point[1], point[2]); };
    ZelMathPointf first = at(extremes[5]), second = at(extremes[4]);
    float squareDiameter = 0;
    for (int i = 5; i > 0; --i)
        for (int j = i - 1; j >= 0; --j) {
            const ZelMathPointf a = at(extremes[i]), b = at(extremes[j]);
            const float square = a.SquareDistanceTo(b);
            if (square <= squareDiameter) continue;
            squareDiameter = square;
            first = a;
            second = b;
        }
    const ZelMathPointf middle = 0.5f * (first + second);
    for (int axis = 0; axis < 3; ++axis) centre[axis] = middle.Data()[axis];

    if (!(squareDiameter > 0)) return;
    *radius = float(std::sqrt(double(squareDiameter)) * 0.5);
    UpdateBoundingSphere(centre, radius, points, count);
}

void UpdateBoundingSphere(float* centre, float* radius, const float* points, int count)
{
    ZelMathPointf middle(centre[0], centre[1], centre[2]);
    float square = *radius * *radius;
    for (int i = count / 3 - 1; i >= 0; --i) {
        const ZelMathPointf point(points[3 * i], points[3 * i + 1], points[3 * i + 2]);
        const float squareDistance = point.SquareDistanceTo(middle);
        if (!(squareDistance > square)) continue;

        // The new sphere touches the point and the far side of the old one.
        const float distance = std::sqrt(squareDistance);
        *radius = 0.5f * (*radius + distance);
        square = *radius * *radius;
        const float kept = *radius / distance;
        middle = kept * middle + (1 - kept) * point;
    }
    for (int axis = 0; axis < 3; ++axis) centre[axis] = middle.Data()[axis];
}

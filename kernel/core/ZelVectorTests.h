// Yes-or-no questions about vectors, directions, points and floats. A tolerance given by the caller is compared
// strictly, in float; the default tolerances are inclusive, in double.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

// Vectors of any length: the tolerance is the sine (orthogonal: the cosine) of the angle. -1 when one vector is null or
// negligible beside the other; the last argument is then left as it is.
int IsSameDirectionVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance);
int IsSameDirectionVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance,
                          ZelMathVectorf& cross);
int IsColinearVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance);
int IsColinearVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance, ZelMathVectorf& cross);
int IsOrthogonalVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance);
int IsOrthogonalVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance, float& dot);

// The same for unit directions, without the test for null ones.
int IsSameDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance);
int IsSameDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance,
                    ZelMathVectorf& cross);
int IsColinearDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance);
int IsColinearDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance,
                        ZelMathVectorf& cross);
int IsOrthogonalDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance);
int IsOrthogonalDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance, float& dot);

// Here the tolerance applies to the cosine in both.
int AreDirectionsColinears(const ZelMathDirectionf& a, const ZelMathDirectionf& b, float tolerance);
int AreDirectionsHortogonals(const ZelMathDirectionf& a, const ZelMathDirectionf& b, float tolerance);

// 2 orthogonal within the angle, 1 parallel or opposite within it, 0 neither or a null vector.
int Special_angle(const ZelMathVectorf& a, const ZelMathVectorf& b, const double& angle);
// The right-handed turn about the axis that brings a onto b, from 0 to below 2 pi.
double Value_angle(const ZelMathVectorf& a, const ZelMathVectorf& b, const ZelMathVectorf& axis);

int IsIdenticalPoint(const ZelMathPointf& a, const ZelMathPointf& b, const float& tolerance);
// The tolerance is a distance for unit normals; the length of others multiplies what is compared with it.
int IsPointOnPlane(const ZelMathPointf& point, const ZelMathPointf& origin, const ZelMathVectorf& normal,
                   float tolerance);

int IsZerof(float x);
int IsGreaterf(float a, float b);
int IsLesserf(float a, float b);
// Within half a percent of each other, signs aside, or within the tolerance.
int IsTheSame(float a, float b, float tolerance);

// Distances, and where lines, planes and polygons meet. A plane is either a point with its normal, or a normal n of any
// length with a constant d: the points p with n·p = d.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

// From a point to the line through `origin`; `foot` is the nearest point of the line.
float ZelDistPtLn(const ZelMathPointf& point, const ZelMathPointf& origin, const ZelMathDirectionf& direction,
                  ZelMathPointf& foot);
// Between two lines, with their nearest points. For parallel lines `nearest2` is `origin2`.
float ZelDistLnLn(const ZelMathPointf& origin1, const ZelMathDirectionf& direction1, const ZelMathPointf& origin2,
                  const ZelMathDirectionf& direction2, ZelMathPointf& nearest1, ZelMathPointf& nearest2);

// 0: they meet in `common`. 1: the line lies in the plane. 2: it is parallel to the plane and off it.
int ZelInterPlnLn(const ZelMathPointf& lineOrigin, const ZelMathDirectionf& lineDirection,
                  const ZelMathPointf& planeOrigin, const ZelMathDirectionf& planeNormal, ZelMathPointf& common);

// The normal points to where the three points turn counter-clockwise; it isn't normalised.
void CalculateParametricPlane(ZelMathPointf p0, ZelMathPointf p1, ZelMathPointf p2, ZelMathVectorf& normal,
                              float& constant);
int WhichSideOfPlane(ZelMathPointf point, ZelMathVectorf normal, float constant); // 1, -1, or 0 exactly on the plane

// `t` counts in lengths of `direction`. Off a parallel plane it is -1, in the plane 0.
void IntersectLineAndPlane(ZelMathPointf origin, ZelMathVectorf direction, ZelMathVectorf normal, float constant,
                           ZelMathPointf& common, float& t, int& parallel, int& inPlane);
// `common` is the point of the first line nearest to the second, at `t`. Parallel lines leave `t` as it is.
void IntersectLines(ZelMathPointf origin1, ZelMathVectorf direction1, ZelMathPointf origin2, ZelMathVectorf direction2,
                    ZelMathPointf& common, float& t, int& parallel, int& coincident);

// 1 and the segment that two planar convex polygons have in common where their planes meet, else 0.
int IntersectPolygones(const ZelMathPointf* a, const ZelMathPointf* b, int countA, int countB, ZelMathPointf& start,
                       ZelMathPointf& end);

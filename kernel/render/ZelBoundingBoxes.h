// How large reps are and how they lie.
#pragma once

#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel3DRep;
class Zel4x4Matrix;
class ZelRep;
class ZelSupport;

// The centre of points and their principal axes, with the spread along each in an array of the caller's (operator
// delete). E_FAIL when all points coincide; then nothing is written.
HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, Zel4x4Matrix& frame, double*& values,
                                       int& valueCount);

// The box along the principal axes, with its corners in the frame. 1 without a rep, E_FAIL when there is nothing to
// measure or all points coincide.
HRESULT ZelVizGetOrientedBoundingBox(Zel3DRep* rep, ZelMathPointf& min, ZelMathPointf& max, Zel4x4Matrix& frame);

// The box along the axes of the rep, as a support draws it; E_FAIL and two zero points for an empty rep.
HRESULT ComputeBoundingBoxFromRep(const ZelSupport& support, ZelRep& rep, ZelMathPointf& min, ZelMathPointf& max);

#pragma once

class Zel4x4Matrix;

// Tells whether geometry touches a box, which is given by its centre, three unit axes and three half sizes. A tolerance
// makes the box larger on every side. With a matrix, which must carry the geometry into the box's own frame, centre and
// axes aren't used. Indices are places in the float array, in a width of ZelIndexWidth.
class ZelBoxClash {
public:
    // What the next triangle of a strip or a fan shares with the last one: two vertices in the box's frame.
    struct Cache {
        int valid = 0;
        int mode = -1; // 1 strip, 0 fan
        float shared[6] = {};
    };

    static int CheckSingleTriangle(const float* centre, const float* axes, const float* halfSizes,
                                   const float* triangle, Zel4x4Matrix* matrix, const float tolerance);
    static int CheckTriangle(const float* centre, const float* axes, const float* halfSizes, const float* triangle,
                             Cache* cache, Zel4x4Matrix* matrix, const float tolerance);
    static int CheckTriangleStrip(const float* centre, const float* axes, const float* halfSizes, const float* vertices,
                                  const int count, const void* indices, const int width, Zel4x4Matrix* matrix,
                                  const float tolerance);
    static int CheckTriangleFan(const float* centre, const float* axes, const float* halfSizes, const float* vertices,
                                const int count, const void* indices, const int width, Zel4x4Matrix* matrix,
                                const float tolerance);
    // open: 0 also tests the segment from the last point to the first. Without indices, all points in their order.
    static int CheckPolyline(const float* centre, const float* axes, const float* halfSizes, const float* vertices,
                             const int count, const int open, const void* indices, const int width,
                             const int indexFactor, Zel4x4Matrix* matrix, const float tolerance);

    // Bounds along the coordinate axes: least and greatest x, then y, then z.
    static void GetRegularMathBox(const float* centre, const float* axes, const float* halfSizes, float* bounds);
    // 0: all vertices lie beyond one side of the bounds.
    static int CheckHullAgainstRegularBox(const float* vertices, const int count, const void* indices, const int width,
                                          float* bounds, float tolerance);

    // Makes the box that lies between six planes, each given by a point and a normal; 0 when they don't enclose one.
    // keepNormals: they have unit length. An oblique box is refused, unless there is a place for a matrix: the tests
    // need it then, and it is the caller's. Mode 0 also refuses corners that are off by more than the shape tolerance,
    // mode 2 makes a right-angled box in every case.
    static int CheckParallelepiped(float* points, float* normals, int keepNormals, float* centre, float* axes,
                                   float* halfSizes, Zel4x4Matrix** matrix, int mode, float shapeTolerance,
                                   float orthogonalityTolerance);
    // From the eight corners; the error is how far they are from those of a box.
    static int ComputeHalfSides(float (*corners)[2][2][3], float* centre, float* axis0, float* axis1, float* axis2,
                                float* halfSizes, float& error);

    static float Scal3d(float* a, float* b);               // dot product
    static void Vect3d(float* a, float* b, float* result); // cross product
    static float Det3d(float* a, float* b, float* c);
};

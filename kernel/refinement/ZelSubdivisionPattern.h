// Tessellations of a reference triangle or segment in barycentric coordinates: computed once, then evaluated on
// every coarse triangle or segment that is refined with them. Arrays handed out through float*& or unsigned int*&
// are the caller's, who frees them with free().
#pragma once

// (u, v, w) per vertex, the weights of the three corners, and three vertex numbers per triangle.
class ZelSubdivisionPattern {
public:
    ZelSubdivisionPattern() = default;
    ZelSubdivisionPattern(const ZelSubdivisionPattern&) = delete;
    ZelSubdivisionPattern& operator=(const ZelSubdivisionPattern&) = delete;
    ~ZelSubdivisionPattern();

    unsigned int GetNbVertices() const { return m_nbVertices; }
    unsigned int GetNbTriangles() const { return m_nbTriangles; }
    const float* GetInputVertices() const { return m_vertices; }
    const unsigned int* GetTriangles() const { return m_triangles; }

protected:
    unsigned int m_nbVertices = 0, m_nbTriangles = 0;
    float* m_vertices = nullptr;
    unsigned int* m_triangles = nullptr;
};

// (t, s) per vertex, the weights of the two ends; from the first end to the second.
class ZelBarSubdivisionPattern {
public:
    ZelBarSubdivisionPattern() = default;
    ZelBarSubdivisionPattern(const ZelBarSubdivisionPattern&) = delete;
    ZelBarSubdivisionPattern& operator=(const ZelBarSubdivisionPattern&) = delete;
    ~ZelBarSubdivisionPattern();

    unsigned int GetNbVertices() const { return m_nbVertices; }
    const float* GetInputVertices() const { return m_vertices; }

protected:
    unsigned int m_nbVertices = 0;
    float* m_vertices = nullptr;
};

// Graded patterns. A level (0 to 3, higher ones count as 3) belongs to one end of one edge and is the number of times
// that the edge is halved near that end; l12at1 is the level of edge 1-2 at corner 1. Get answers the shared pattern
// of the process, made on first use; any thread may ask.
class ZelKVSubdivisionPattern : public ZelSubdivisionPattern {
public:
    ZelKVSubdivisionPattern(unsigned int l12at1, unsigned int l12at2, unsigned int l20at0, unsigned int l20at2,
                            unsigned int l01at0, unsigned int l01at1);
    static const ZelKVSubdivisionPattern& Get(unsigned int l12at1, unsigned int l12at2, unsigned int l20at0,
                                              unsigned int l20at2, unsigned int l01at0, unsigned int l01at1);
};

class ZelKVBarSubdivisionPattern : public ZelBarSubdivisionPattern {
public:
    ZelKVBarSubdivisionPattern(unsigned int levelAtFirst, unsigned int levelAtSecond);
    static const ZelKVBarSubdivisionPattern& Get(unsigned int levelAtFirst, unsigned int levelAtSecond);
};

unsigned int mymin(unsigned int a, unsigned int b);

// The points strictly between a and b, graded from levelA to levelB; points is null when there are none.
void InternalSubdivision(float* a, float* b, unsigned int levelA, unsigned int levelB, unsigned int& count,
                         float*& points);

// Triangulates the inside of a triangle given by its sides: lists of vertex numbers, both corners included.
void CreateSubdivisionPattern(float* p0, float* p1, float* p2, unsigned int& nbVertices, unsigned int& nbTriangles,
                              float*& vertices, unsigned int*& triangles, unsigned int len12, unsigned int* side12,
                              unsigned int len20, unsigned int* side20, unsigned int len01, unsigned int* side01);

// Each appends to an array that grows by exactly what is added.
void AddVertex(unsigned int& count, float*& vertices, float x, float y, float z);
void AddTriangle(unsigned int& count, unsigned int*& triangles, unsigned int a, unsigned int b, unsigned int c);
void AddFan(unsigned int& count, unsigned int*& triangles, unsigned int centre, unsigned int n, unsigned int* ring);
// Between two sides that meet in a corner: row1 starts there, row2 ends there.
void AddBand(unsigned int& count, unsigned int*& triangles, unsigned int len1, unsigned int* row1, unsigned int len2,
             unsigned int* row2);
// Between two rows that run in the same direction.
void AddRegularBand(unsigned int& count, unsigned int*& triangles, unsigned int len1, unsigned int* row1,
                    unsigned int len2, unsigned int* row2);

// Uniform patterns with n + 1 parts along each side; null and 0 when they would be too large to count or to hold.
void ZelCreateTriangularPattern(unsigned int n, float** vertices, int** triangles, int* nbTriangles, int* nbVertices);
void ZelCreateLinearPattern(unsigned int n, float** vertices, int* nbVertices);

float ComputeTriangleArea(float* a, float* b, float* c);
// For a p inside the triangle; a triangle without area gives each corner a third.
void ComputeBarycentricCoordinates(float* a, float* b, float* c, float* p, float& wa, float& wb, float& wc);

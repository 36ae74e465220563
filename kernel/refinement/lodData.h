// A tessellation as plain arrays: what goes into the mesh module and what comes out of it.
#pragma once

// Every index is a float offset into positions (three times the vertex number) and addresses the vertex's normal and
// texture coordinates too. Triangle k of a strip keeps its winding: (a, b, c), (c, b, d), (c, d, e), ...
struct lodData {
    float* positions = nullptr;
    int positionCount = 0; // floats, three per vertex
    float* normals = nullptr;
    int normalCount = 0;
    float* textures = nullptr; // three floats per vertex, or null
    int triangleCount = 0;
    int* triangles = nullptr;
    int stripCount = 0;
    int* stripLengths = nullptr; // vertices per strip
    int* strips = nullptr;       // the indices of all strips, one after another
    int fanCount = 0;
    int* fanLengths = nullptr;
    int* fans = nullptr;
};

extern "C" {
// Regroups a tessellation into strips, fans and left-over triangles that share equal vertices. 1 and a new record, or
// 0 when there is no usable triangle.
int MakeStripAndFan(lodData* in, lodData** out);
void ClearStripAndFanStructure(lodData** structure);

// Coarser versions of a tessellation. ratios: the fractions of triangles to remove, increasing; count: how many, on
// return how many levels were made. sag: the deviation that the input has already, estimated first when estimate is
// not 0. sags and meshes receive one entry a level, to be given back to ClearLods. 1 when there is a level.
int MakeLods(lodData* in, int* count, const double* ratios, double* sag, int estimate, double** sags,
             lodData*** meshes);
void ClearLods(lodData*** meshes, double** sags, int count);
}

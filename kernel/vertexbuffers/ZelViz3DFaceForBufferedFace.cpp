/*
 * Copies the caller's triangles into the face's own block as packed vertex numbers, without
 * strips, fans or a normal.
 */
#include "kernel/vertexbuffers/ZelViz3DFaceForBufferedFace.h"

#include <algorithm>

ZelViz3DFaceForBufferedFace::ZelViz3DFaceForBufferedFace(const unsigned int* vertexNumbers, unsigned int triangleCount,
                                                         unsigned int width)
{
    const size_t count = 3 * size_t(triangleCount);
    unsigned int largest = 0;
    for (size_t i = 0; i < count; ++i) largest = std::max(largest, vertexNumbers[i]);
    // ZelIntIndices caps the requested width; the largest number can then raise it, so that no
    // index below is cut off.
    width = std::max(std::min(width, unsigned(ZelIntIndices)), ZelIndexWidthFor(largest));

    void *triangles, *strips, *fans;
    unsigned int *stripSizes, *fanSizes;
    float* normal;
    Allocate(triangleCount, triangles, 0, 0, stripSizes, strips, 0, 0, fanSizes, fans, 0, normal, width, 1, 0);
    for (size_t i = 0; i < count; ++i) ZelStoreIndex(triangles, i, width, vertexNumbers[i]);
}

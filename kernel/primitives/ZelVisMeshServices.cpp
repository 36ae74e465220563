/*
 * Flattens a face's separate triangles, fans and strips into one list of offsets, allocated once
 * from CountTriangles and filled through a pointer that only moves forward, so that count has to
 * match what the three loops write.
 */
#include "kernel/primitives/ZelVisMeshServices.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"

#include <new>

HRESULT ZelVisMeshServices::TransformFaceIntoSimpleTriangles(Zel3DFaceGP* face, unsigned int& triangleCount,
                                                             unsigned int** offsets)
{
    // A pointer that is already set is refused, since overwriting it would lose the caller's
    // array.
    if (!face || !offsets || *offsets) return E_INVALIDARG;
    triangleCount = 0;
    const ZelViz3DFace* source = face->GetVizFace();
    if (!source) return E_UNEXPECTED;
    const size_t count = source->CountTriangles();
    auto* next = static_cast<unsigned int*>(::operator new(3 * count * sizeof(unsigned int), std::nothrow));
    if (!next) return E_OUTOFMEMORY;
    *offsets = next;
    triangleCount = unsigned(count);

    const ZelViz3DFace::Parts parts = source->GetParts();
    const auto put = [&](const void* indices, size_t a, size_t b, size_t c) {
        for (const size_t i : {a, b, c}) *next++ = parts.Offset(indices, i);
    };
    for (size_t i = 0; i < parts.triangleCount; ++i) put(parts.triangles, 3 * i, 3 * i + 1, 3 * i + 2);
    size_t first = 0;
    for (unsigned int f = 0; f < parts.fanCount; first += parts.fanSizes[f++])
        for (size_t i = 2; i < parts.fanSizes[f]; ++i) put(parts.fans, first, first + i - 1, first + i);
    first = 0;
    for (unsigned int s = 0; s < parts.stripCount; first += parts.stripSizes[s++])
        for (size_t i = 2; i < parts.stripSizes[s]; ++i) { // every other triangle turns the other way round
            // For i = 2 the corners are 0 1 2; for i = 3, odd is 1 and they are 2 1 3, so the swap
            // of the first two keeps the winding.
            const size_t odd = i % 2;
            put(parts.strips, first + i - 2 + odd, first + i - 1 - odd, first + i);
        }
    return S_OK;
}

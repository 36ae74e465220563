#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <memory>

// What a section filter leaves is bounded by closed surfaces. Drawing everything is better than nothing when they can't
// be computed.
void ZelOpenGLDrawRender::DrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    ZelDrawRender::DrawClippingSections(filter);
    float *positions = nullptr, *normals = nullptr;
    int *indices = nullptr, *trianglesPerZone = nullptr;
    int floatCount = 0, zoneCount = 0;
    if (GetClippingVolumeDomains(positions, normals, floatCount, indices, trianglesPerZone, zoneCount) < 0) return;
    const std::unique_ptr<float[]> ownedPositions(positions), ownedNormals(normals);
    const std::unique_ptr<int[]> ownedIndices(indices), ownedCounts(trianglesPerZone);

    size_t cornerCount = 0;
    for (int i = 0; i < zoneCount; ++i) cornerCount += 3 * size_t(trianglesPerZone[i]);
    std::vector<float> corners;
    corners.reserve(3 * cornerCount);
    const double* const m = m_drawing.GetMatrix().m;
    for (size_t i = 0; i < cornerCount; ++i) {
        const float* const p = positions + indices[i];
        for (int r = 0; r < 3; ++r)
            corners.push_back(float(m[r] * p[0] + m[4 + r] * p[1] + m[8 + r] * p[2] + m[12 + r]));
    }
    if (corners.empty()) corners.assign(9, 0.f); // nothing is left: no point lies in a triangle without size
    m_drawing.SetSections(corners);
}

void ZelOpenGLDrawRender::EndDrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    m_drawing.SetSections({});
    ZelDrawRender::EndDrawClippingSections(filter);
}

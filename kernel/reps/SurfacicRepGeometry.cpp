#include "kernel/reps/SurfacicRepGeometry.h"

#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <cstdlib>

using namespace zel;

SurfacicRepIsos::SurfacicRepIsos(Zel3DLineGP** lines, int lineCount, ZelGraphicAttributeSet* attributes)
    : lines(lines), lineCount(lines && lineCount > 0 ? lineCount : 0), attributes(attributes)
{
}

SurfacicRepIsos::SurfacicRepIsos(SurfacicRepIsos&& other) noexcept
    : lines(std::exchange(other.lines, nullptr)), lineCount(std::exchange(other.lineCount, 0)),
      attributes(std::move(other.attributes))
{
}

SurfacicRepIsos::~SurfacicRepIsos()
{
    for (int i = 0; i < lineCount; ++i)
        if (lines[i]) lines[i]->Release();
    std::free(lines);
}

SurfacicRepExtras::SurfacicRepExtras() = default;
SurfacicRepExtras::~SurfacicRepExtras() = default;

SurfacicRepMerged::SurfacicRepMerged() = default;
SurfacicRepMerged::~SurfacicRepMerged() = default;

SurfacicRepGeometry::SurfacicRepGeometry() = default;

SurfacicRepGeometry::~SurfacicRepGeometry()
{
    for (Zel3DEdgeGP* edge : edges)
        if (edge) edge->Release();
    if (vertexBuffer) vertexBuffer->Release();
}

bool SurfacicRepGeometry::IsSolid() const
{
    const ZelGraphicAttributeSet* const look = faces.empty() ? nullptr : faces[0].attributes.get();
    return look && look->GetGeometryKind() == ZelKindVolume;
}

SurfacicRepMerged& SurfacicRepGeometry::GetMerged()
{
    if (!merged) merged = std::make_unique<SurfacicRepMerged>();
    return *merged;
}

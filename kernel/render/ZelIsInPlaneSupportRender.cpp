#include "kernel/render/ZelIsInPlaneSupportRender.h"

#include "kernel/core/ZelVectorTests.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/render/DynamicPrimitives.h"
#include "kernel/reps/ZelVizIterators.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <cmath>

using namespace zel;

ZelIsInPlaneSupportRender::ZelIsInPlaneSupportRender(const ZelRepRender& walk) : ZelRepRender(walk)
{
    m_multiThreadMode = 0;         // this thread looks at all of the rep
    m_gpuStorageManager = nullptr; // and at its points, wherever else they are kept
}

void ZelIsInPlaneSupportRender::SetPlane(const ZelMathVectorf& normal, const ZelMathPointf& origin)
{
    m_normal = normal;
    m_origin = origin;
}

int ZelIsInPlaneSupportRender::IsOnPlane() const
{
    if (m_isOff) return 1;
    return m_hasDynamics && !m_hasOthers ? !m_hasPointOn : m_hasPointOff;
}

// --- Points ---

void ZelIsInPlaneSupportRender::Look(const float* xyz, int count)
{
    if (!xyz || count < 1) return;
    if (!m_inDynamic) m_hasOthers = true;
    for (const float* const end = xyz + 3 * size_t(count); xyz != end; xyz += 3) {
        constexpr float leastTolerance = 0.005f, rounding = 5e-7f; // far from the origin floats are coarse
        const float largest = std::max({std::fabs(xyz[0]), std::fabs(xyz[1]), std::fabs(xyz[2])});
        const float tolerance = std::max(leastTolerance, rounding * largest);
        const bool isOn = IsPointOnPlane({xyz[0], xyz[1], xyz[2]}, m_origin, m_normal, tolerance);
        (isOn ? m_hasPointOn : m_hasPointOff) = true;
        if (!isOn && !m_inDynamic) return Refuse();
    }
}

void ZelIsInPlaneSupportRender::Draw3DIndexedLine(Zel3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned int vertexCount = 0;
    line.GetVertices(vertices, vertexCount);
    const IndexList indices = line.GetIndices();
    for (size_t i = 0; vertices && i < indices.count; ++i)
        if (indices.Vertex(i) < vertexCount) Look(vertices + 3 * size_t(indices.Vertex(i)), 1);
}

void ZelIsInPlaneSupportRender::DrawZelViz3DLine(ZelViz3DLine* line)
{
    if (line) Look(line->GetPoints(), int(line->GetNumberOfPoints()));
}

void ZelIsInPlaneSupportRender::DrawZelViz3DMarker(ZelViz3DMarker* marker)
{
    if (marker) Look(marker->GetPoints(), marker->GetNumberOfPoints());
}

void ZelIsInPlaneSupportRender::DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker* marker)
{
    const float* const vertices = marker && m_vertexBuffer ? m_vertexBuffer->GetVertices() : nullptr;
    if (vertices && marker->GetVertex() < m_vertexBuffer->GetNumberOfVertices())
        Look(vertices + 3 * size_t(marker->GetVertex()), 1);
}

void ZelIsInPlaneSupportRender::ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString&, ZelAnchorPoint,
                                                              float, int)
{
    if (m_viewpoint && m_characterFont) Look(xyz, 1);
}

// --- What depends on the view ---

void ZelIsInPlaneSupportRender::DrawDynamicGP(ZelDynamicGP& primitive)
{
    m_hasDynamics = true;
    HRESULT isInPlane = E_NOTIMPL;
    if (const auto factory = ZelRef<ZelVizBaseCodeExtension>::Take(ZelVizBaseCodeExtension::GetExt(
            &ZelVizPrimitiveIteratorFactory::_ZelVizPrimitiveIteratorFactoryID, &primitive)))
        if (const auto item = ZelRef<ZelVizIteratorItem>::Take(
                static_cast<ZelVizPrimitiveIteratorFactory&>(*factory).CreateIterator(primitive)))
            isInPlane = item->IsInPlane(m_origin, m_normal);
    if (isInPlane == S_OK) {
        m_hasPointOn = true;
    } else if (isInPlane != E_NOTIMPL) {
        Refuse();
    } else {
        const auto lock = LockDynamicPrimitives();
        m_inDynamic = true;
        primitive.ImmediateDraw(*this, m_viewpoint.Get(), m_viewport.Get());
        m_inDynamic = false;
    }
}

void ZelIsInPlaneSupportRender::DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive)
{
    const auto lock = LockDynamicPrimitives();
    primitive.ImmediateDraw(*this, m_viewpoint.Get(), m_viewport.Get());
}

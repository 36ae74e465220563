/*
 * Keeps a counted list of clipping geometries and answers questions about the volume they define.
 * Changing the list computes nothing and only marks the state as Changed. The next question, which
 * goes through Ask, hands the list to the manager, and its result decides whether later questions
 * are answered or refused until the list changes again. Push and Pop bracket a cut on the filters
 * stack and announce this filter to the render.
 */
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"

#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/render/ZelRepRender.h"

using namespace zel;

l_ZelVisClippingSectionsFilter::~l_ZelVisClippingSectionsFilter() { ZelVisReleaseAll(m_geometries); }

HRESULT l_ZelVisClippingSectionsFilter::AddClippingGeom(ZelVisClippingGeom* geometry)
{
    // Turning duplicates away means the list holds one reference for each geometry, which a single
    // Release gives back on removal.
    if (!geometry || m_geometries.Locate(geometry) >= 0) return E_FAIL;
    m_geometries.Append(geometry);
    geometry->AddRef();
    m_state = State::Changed;
    return S_OK;
}

HRESULT l_ZelVisClippingSectionsFilter::RemoveClippingGeom(ZelVisClippingGeom* geometry)
{
    if (!geometry || m_geometries.Remove(geometry) < 0) return E_FAIL;
    // May destroy the geometry, so it comes after the pointer has left the list.
    geometry->Release();
    m_state = State::Changed;
    return S_OK;
}

HRESULT l_ZelVisClippingSectionsFilter::RemoveAllClippingGeom()
{
    ZelVisReleaseAll(m_geometries);
    m_state = State::Changed;
    return S_OK;
}

HRESULT l_ZelVisClippingSectionsFilter::GetClippingGeomCount(int& count) const
{
    count = m_geometries.Count();
    return S_OK;
}

HRESULT l_ZelVisClippingSectionsFilter::GetClippingGeom(int index, ZelVisClippingGeom*& geometry) const
{
    if (index < 0 || index >= m_geometries.Count()) return E_FAIL;
    geometry = m_geometries[index];
    return S_OK;
}

// --- The volume ---

template<class Question> HRESULT l_ZelVisClippingSectionsFilter::Ask(Question question)
{
    // Held while the question runs. The mutex isn't recursive, so a question must not call Ask
    // again.
    const std::scoped_lock lock(m_mutex);
    if (m_state == State::Failed) return E_FAIL;
    // A new filter starts as Known, so it gets here without a list ever being handed over. A
    // failure here is passed on but leaves the state alone.
    if (m_state == State::Known) return question();
    m_manager.SetClippingGeomList(m_geometries);
    // Must go before the question runs, since GetKeptSpace would otherwise hand out the space of
    // the old list. Callers who still hold that one keep it alive through their own pointer.
    m_keptSpace.reset();
    const HRESULT result = question();
    m_state = result < 0 ? State::Failed : State::Known;
    return result;
}

HRESULT l_ZelVisClippingSectionsFilter::GetTetraedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    return Ask([&] { return m_manager.GetTetrahedronList(tetrahedra); });
}

std::shared_ptr<const VisKeptSpace> l_ZelVisClippingSectionsFilter::GetKeptSpace()
{
    std::shared_ptr<const VisKeptSpace> space;
    // The result can be dropped: when Ask refuses or the zones fail, space is still null.
    Ask([&] {
        space = m_keptSpace;
        if (space) return S_OK;
        ZelRawCollint zones;
        list<ZelVisTetrahedron> cells;
        if (const HRESULT found = m_manager.GetFullZones(zones); found < 0) return found;
        m_manager.GetTetrahedronList(cells);
        m_keptSpace = space = std::make_shared<VisKeptSpace>(cells, m_manager, m_geometries);
        return S_OK;
    });
    return space;
}

HRESULT l_ZelVisClippingSectionsFilter::GetClippingVolumeDomains(float*& positions, float*& normals, int& floatCount,
                                                                 int*& indices, int*& trianglesPerZone, int& zoneCount)
{
    return Ask([&] {
        return m_manager.ComputeFullZoneSurfaces(positions, normals, floatCount, indices, trianglesPerZone, zoneCount);
    });
}

HRESULT l_ZelVisClippingSectionsFilter::ComputeScreenBasedPartitioning(
    Zel3DViewpoint* viewpoint, Zel3DViewport* viewport, const Zel4x4Matrix& matrix, float width, float height,
    float density, float aspect, float*& vertices, int& triangleCount, int*& planeCounts, int& planeTotal,
    int*& frontAttributes, float*& planes)
{
    // Only the volume can fail for good: the next picture may have a size again.
    list<ZelVisTriangle3D> surfaces;
    ZelRawCollint counts;
    // Ask sees only the surfaces, so a failed partitioning below doesn't set the state to Failed.
    const HRESULT result = Ask([&] { return m_manager.GetTriangle3DListForFullZones(surfaces, counts); });
    if (result < 0) return result;
    return m_manager.ComputeScreenBasedPartitioning(viewpoint, viewport, matrix, width, height, density, aspect,
                                                    vertices, triangleCount, planeCounts, planeTotal, frontAttributes,
                                                    planes);
}

// --- In a walk ---

void l_ZelVisClippingSectionsFilter::Push(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    if (m_geometries.Count() == 0) return;
    stack.BeginCut(*this);
    render.AddClippingSections(this);
}

void l_ZelVisClippingSectionsFilter::Pop(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    // The stack's answer decides, not the present length of the list, which may have changed since
    // Push.
    if (stack.EndCut(*this)) render.RemoveClippingSections(this);
}

#pragma once

#include "kernel/clipping/ZelVisProfileSectionManager.h"
#include "kernel/filters/l_ZelVisFilter.h"

#include <memory>
#include <mutex>

namespace zel {
class VisKeptSpace;
}

class l_ZelVisClippingSectionsFilter : public l_ZelVisFilter {
public:
    static l_ZelVisClippingSectionsFilter* Create() { return new l_ZelVisClippingSectionsFilter; }

    HRESULT AddClippingGeom(ZelVisClippingGeom* geometry); // E_FAIL for null and for one that is there already
    HRESULT RemoveClippingGeom(ZelVisClippingGeom* geometry);
    HRESULT RemoveAllClippingGeom();
    HRESULT GetClippingGeomCount(int& count) const;
    HRESULT GetClippingGeom(int index, ZelVisClippingGeom*& geometry) const; // without a reference

    // Computed at the first question after a change; E_FAIL from then on when that fails.
    HRESULT GetTetraedronList(list<ZelVisTetrahedron>& tetrahedra);
    std::shared_ptr<const zel::VisKeptSpace> GetKeptSpace(); // null where the others fail
    HRESULT GetClippingVolumeDomains(float*& positions, float*& normals, int& floatCount, int*& indices,
                                     int*& trianglesPerZone, int& zoneCount);
    HRESULT ComputeScreenBasedPartitioning(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport,
                                           const Zel4x4Matrix& matrix, float width, float height, float density,
                                           float aspect, float*& vertices, int& triangleCount, int*& planeCounts,
                                           int& planeTotal, int*& frontAttributes, float*& planes);
    const ZelVisProfileSectionManager& GetManager() const { return m_manager; }

    void Push(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    void Pop(ZelRepRender& render, ZelVisFiltersStack& stack) override;

protected:
    l_ZelVisClippingSectionsFilter() = default;
    ~l_ZelVisClippingSectionsFilter() override;

private:
    enum class State { Known, Changed, Failed };
    template<class Question> HRESULT Ask(Question question);

    ZelVisProfileSectionManager m_manager;
    list<ZelVisClippingGeom> m_geometries; // each with a reference
    std::mutex m_mutex;                    // for questions of several walks
    State m_state = State::Known;
    std::shared_ptr<const zel::VisKeptSpace> m_keptSpace;
};

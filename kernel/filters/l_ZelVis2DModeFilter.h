#pragma once

#include "kernel/filters/l_ZelVisFilter.h"
#include "platform/mathematics/ZelMathPlane.h"

enum ZelVis2DModeType : int;

class l_ZelVis2DModeFilter : public l_ZelVisFilter {
public:
    l_ZelVis2DModeFilter(const ZelMathPlane& plane, ZelVis2DModeType type) : m_plane(plane), m_type(type) {}
    void SetPlane(const ZelMathPlane& plane) { m_plane = plane; }
    const ZelMathPlane& GetPlane() const { return m_plane; }
    void Set2DModeType(ZelVis2DModeType type) { m_type = type; }
    ZelVis2DModeType Get2DModeType() const { return m_type; }

    void Push(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    void Pop(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    HRESULT Publish(ZelVisPublisher& publisher) override;

private:
    class Walk;
    ZelMathPlane m_plane;
    ZelVis2DModeType m_type;
};

#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "platform/mathematics/ZelMathVector.h"

#include <optional>

class Zel3DViewpoint;
class ZelHLRDisplayList;
class ZelHLROutputMaker;

// One view to compute: from where, of what, and who takes the results. Engines derive from it.
class ZelHLRPlaneView {
public:
    virtual ~ZelHLRPlaneView() = default;
    virtual void SetViewPoint(Zel3DViewpoint* viewpoint);                                // null: no view
    void SetOutputMaker(ZelHLROutputMaker* outputMaker) { m_outputMaker = outputMaker; } // neither is owned
    void SetDisplayList(ZelHLRDisplayList* displayList) { m_displayList = displayList; } // engines may thin it out
    void SetModes(int viewMode, bool polyhedral) { m_viewMode = viewMode, m_polyhedral = polyhedral; }
    virtual void ComputeHLR(); // unless there is no view or no display list

protected:
    virtual void ComputeView() = 0;

    ZelHLRDisplayList* m_displayList = nullptr;
    ZelHLROutputMaker* m_outputMaker = nullptr;
    std::optional<Zel4x4Matrix> m_viewMatrix; // from the scene to the eye
    ZelMathPointf m_eye{1, 1, 1}, m_target;
    bool m_perspective = false;
    int m_viewMode = 0;        // of the support
    bool m_polyhedral = false; // facets may stand for surfaces
};

#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/picking/ZelPickPath.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>

class Zel3DBagRep;
class Zel3DViewpoint;
class ZelGraphicPrimitive;
class ZelVizViewer;

namespace zel {
// Symbols over a scene in a viewer that show where a drag can lead. They leave with this object, and do no harm when
// the viewer has gone before.
class DragFeedback {
public:
    enum class Depth { Hidden, OnTop }; // behind what lies before them, or over everything
    DragFeedback(ZelVizViewer& viewer, Zel3DViewpoint& viewpoint, Depth depth);
    ~DragFeedback();
    DragFeedback(const DragFeedback&) = delete;
    DragFeedback& operator=(const DragFeedback&) = delete;

    void AddArrows(const ZelMathPoint& point, const ZelMathVector& direction); // there and back
    void AddArc(const ZelMathPoint& center, const ZelMathDirection& axis, const ZelMathVector& toPoint); // with heads
    void Show();

private:
    void AddArrow(const ZelMathPoint& point, const ZelMathVector& direction, int length);
    void Add(ZelGraphicPrimitive* symbol, const ZelMathPoint& center, float radius, float pixelSize);
    ZelGraphicAttributeSet GetLook() const;

    const std::shared_ptr<ZelVizViewer*> m_viewer; // null inside once it has ended
    const ZelRef<Zel3DViewpoint> m_viewpoint;
    const Depth m_depth;
    const ZelOwned<Zel3DBagRep> m_bag;
    ZelPickPath m_path;
};
}

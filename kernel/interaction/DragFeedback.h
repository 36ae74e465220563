#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/picking/ZelPickPath.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>

class Zel3DBagRep;
class ZelGraphicPrimitive;
class ZelVizViewer;

namespace zel {
// Symbols over the scene of a viewer that show where a drag can lead. They leave with this object, and do no harm when
// the viewer has gone before.
class DragFeedback {
public:
    enum class Depth { Hidden, OnTop }; // behind what lies before them, or over everything
    DragFeedback(ZelVizViewer& viewer, Depth depth);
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
    const Depth m_depth;
    const ZelOwned<Zel3DBagRep> m_bag;
    ZelPickPath m_path;
};
}

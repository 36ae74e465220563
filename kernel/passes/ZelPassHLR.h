#pragma once

#include "kernel/frames/ZelPass.h"

#include <memory>

class Zel3DBagRep;
class Zel3DViewpoint;
class ZelHLRPlaneView;
class ZelRender;
class ZelRep;
class ZelViewpoint;

// Draws a support in hidden-line view mode. An engine that somebody brings for reps of the main viewpoint finds the
// visible lines; without one, faces hide what lies behind them.
class ZelPassHLR : public ZelPass {
    ZEL_CLASS(ZelPassHLR, ZelPass)
    ZelPassHLR(ZelSupport* support, const char* name); // null: "HLR"

    // The engine for the first rep that has one, from the top down; for the caller to delete, or null. The second form
    // counts only reps whose model object has exact geometry.
    static ZelHLRPlaneView* GetHLRPlaneView(ZelRep* rep);
    static ZelHLRPlaneView* GetHLRExact(ZelRep* rep);

protected:
    void Execute(ZelFrameData* frame) override;

private:
    using Viewpoints = list<ZelViewpoint>;
    std::unique_ptr<ZelHLRPlaneView> FindEngine(const Viewpoints& hiddenLines) const;
    void DrawByDepth(ZelFrameData& frame);
    void DrawByEngine(ZelFrameData& frame, Viewpoints& hiddenLines, Viewpoints& others, ZelHLRPlaneView& engine);
    void DrawResults(ZelFrameData& frame, Zel3DViewpoint& viewpoint, Zel3DBagRep& results, Zel3DBagRep& nonHandled);
    void Prepare(ZelRender& render, unsigned int viewMode) const;
};

#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

class ZelFrameData;
class ZelPassContainer;
class ZelSupport;
class ZelViewpoint;

// Decides which passes the frames of a support run. One serves all supports; ZelSupport::SetAlgoFactory installs a
// derived one with other trees.
class ZelSupportAlgoFactory : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelSupportAlgoFactory, ZelVizBaseIUnknown)
    ZelSupportAlgoFactory(); // "ZelMPCulling" in the environment: supports are ready for culling threads, and
                             // begin with one; ZelSupport::SetMultiThreadCullingMode

    virtual void CreateSupportAlgo(ZelSupport* support);         // a new tree from the support's present settings
    void InitAlgoData(ZelSupport* support, ZelFrameData* frame); // before the frame's first pass
    HRESULT UpdatePathOfHighlight(ZelViewpoint* viewpoint);      // E_FAIL: a highlighted element is gone for good

protected:
    // For passes of derived factories that prepare something for the picture, after the culling; views without hidden
    // lines have theirs later. Pictures to keep have passes of their own.
    virtual void AddEffects(ZelSupport& /*support*/, ZelPassContainer& /*drawing*/) {}

private:
    const bool m_multiThreadCulling;
};

#pragma once

#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"

#include <functional>

class ZelCullingRender;
class ZelDrawRender;
class ZelFrameData;
class ZelRender;
class ZelSupport;
class ZelViewpoint;
class ZelVisuTexture;

namespace zel {
struct OwnViewpoints : list<ZelViewpoint> { // each with a reference
    OwnViewpoints() = default;
    OwnViewpoints(const OwnViewpoints&) = delete;
    ~OwnViewpoints();
};

// A picture of viewpoints of their own that a pass draws for later ones, with the context current.
struct EffectPicture {
    ZelSupport& support;
    unsigned int viewMode;
    bool onlyFaces = false; // without dynamic elements, markers and lines
    float size = 0;         // of a square picture; 0: the support's
    bool everyDetail = false;

    // Walks the viewpoints and draws them once the render has been prepared.
    void Draw(list<ZelViewpoint>& viewpoints, const std::function<void(ZelDrawRender&)>& prepare) const;
    // The same in two steps: the walk, and a drawing that may be repeated. ResetDL ends both.
    void Walk(list<ZelViewpoint>& viewpoints, ZelCullingRender* render) const;
    void Replay(list<ZelViewpoint>& viewpoints, ZelDrawRender& render) const;
    void ReplayScene(const ZelFrameData& frame, ZelDrawRender& render) const; // from the lists of its drawing

    // A texture of the support's size with the colours or depths that have been drawn; null when the driver makes none.
    static ZelRef<ZelVisuTexture> Keep(ZelSupport& support, const ZelFrameData& frame, const char* name,
                                       bool depths = false);
    static void CopyTo(ZelVisuTexture& texture, ZelSupport& support);

private:
    void Draw(ZelRender& render, list<ZelViewpoint>& viewpoints) const;
    void Prepare(ZelRender& render) const;
};
}

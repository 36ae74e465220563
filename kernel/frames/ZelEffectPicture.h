#pragma once

#include "platform/framework/ZelList.h"

#include <functional>

class ZelDrawRender;
class ZelFrameData;
class ZelRender;
class ZelSupport;
class ZelViewpoint;

// A picture of viewpoints of their own that a pass draws for later ones, with the context current.
struct ZelEffectPicture {
    static constexpr unsigned int PassModes = 0xFFFFF; // of the view mode; the bits above stay as they are
    static void ReplaceViewMode(ZelRender& render, unsigned int mode);

    ZelSupport& support;
    unsigned int viewMode;
    bool onlyFaces = false; // without dynamic elements, markers and lines
    float size = 0;         // of a square picture; 0: the support's

    // Walks the viewpoints and draws them once the render has been prepared.
    void Draw(list<ZelViewpoint>& viewpoints, const std::function<void(ZelDrawRender&)>& prepare) const;
};

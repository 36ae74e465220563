#pragma once

#include "platform/framework/ZelList.h"

class ZelGraphicWindow;
class ZelRender;
class ZelRepPath;
class ZelViewpoint;

// Runs the picks of a window. Applications that show more than the window's own scene derive theirs.
class ZelEPickingAlgo {
public:
    explicit ZelEPickingAlgo(ZelGraphicWindow* window = nullptr) : m_window(window) {}
    virtual ~ZelEPickingAlgo() = default;
    virtual int IsPickingPossible() { return 1; }
    virtual void ComputePickingCoords(float x, float y, float& pickX, float& pickY)
    {
        pickX = x;
        pickY = y;
    }
    // Walks the path, or without one the viewpoints.
    virtual void Picking(float x, float y, ZelRender* render, ZelRepPath* path, list<ZelViewpoint>& viewpoints);

protected:
    ZelGraphicWindow* m_window; // not owned
};

#pragma once

#include "kernel/render/ZelRender.h"

#include <algorithm>

// A render that visits reps: it hides the filtered ones and restyles the others.
class ZelRepRender : public ZelRender {
    ZEL_CLASS(ZelRepRender, ZelRender)
    // One byte for each layer from 0 to 1023; those that aren't 0 hide the reps of their layer.
    void SetLayersFilter(const unsigned char* mask) { std::copy_n(mask, sizeof m_layerMask, m_layerMask); }

protected:
    unsigned char m_layerMask[1024] = {};
};

#pragma once

#include "kernel/navigation/Zel3DViewpointEditor.h"

// The editor of viewers: its mode says what the buttons of the mouse do.
class ZelBasic3DViewpointEditor : public Zel3DViewpointEditor {
    ZEL_CLASS(ZelBasic3DViewpointEditor, Zel3DViewpointEditor)
    enum Mode : int { TurnAround = 10, Walk = 11, Fly = 12 };
    ZelBasic3DViewpointEditor(const ZelString& name, ZelViewpoint* viewpoint, int mode)
        : Zel3DViewpointEditor(name, viewpoint), _mode(mode)
    {
    }
    void SetMode(int mode) { _mode = mode; }
    int GetMode() const { return _mode; }

private:
    int _mode;
};

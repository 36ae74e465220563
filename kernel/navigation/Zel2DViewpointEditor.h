#pragma once

#include "kernel/navigation/ZelViewpointEditor.h"

class Zel2DViewpointEditor : public ZelViewpointEditor {
    ZEL_CLASS(Zel2DViewpointEditor, ZelViewpointEditor)
    using ZelViewpointEditor::ZelViewpointEditor;
};

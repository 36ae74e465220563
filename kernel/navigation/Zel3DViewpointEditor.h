#pragma once

#include "kernel/navigation/ZelViewpointEditor.h"

class Zel3DViewpointEditor : public ZelViewpointEditor {
    ZEL_CLASS(Zel3DViewpointEditor, ZelViewpointEditor)
    using ZelViewpointEditor::ZelViewpointEditor;
};

#pragma once

#include "kernel/passes/ZelPassAdvancedEffetOnTexture.h"

class ZelVisGlowing;

// Draws what glows in the environment of a frame, for the drawing pass to add to the scene.
class ZelPassGlowing : public ZelPassAdvancedEffetOnTexture {
    ZEL_CLASS(ZelPassGlowing, ZelPassAdvancedEffetOnTexture)
    ZelPassGlowing(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;

private:
    void DrawLayer(ZelFrameData& frame, ZelVisGlowing& glowing, unsigned int layer);
};

#pragma once

#include "kernel/passes/ZelPassAdvancedEffetOnTexture.h"

// Blurs what the blurred mirrors of a frame show, after ZelPassMirroring, which leaves it as "AdvancedMirroring".
class ZelPassAdvancedEffetOnMirroring : public ZelPassAdvancedEffetOnTexture {
    ZEL_CLASS(ZelPassAdvancedEffetOnMirroring, ZelPassAdvancedEffetOnTexture)
    ZelPassAdvancedEffetOnMirroring(const char* textureName, ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
    ZelDrawRender* CreateDrawRender(ZelFrameData* frame) override;
    void FillListViewpoint(list<ZelViewpoint>& viewpoints, ZelFrameData* frame) override; // the mirrors' surfaces
    void BeginDrawPass(int index, ZelFrameData* frame) override;
};

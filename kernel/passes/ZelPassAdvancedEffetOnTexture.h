#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/frames/ZelPass.h"
#include "platform/framework/ZelList.h"

class Zel3DViewpoint;
class ZelDrawRender;
class ZelGraphicMaterial;
class ZelSurfacicRep;
class ZelViewpoint;

// Applies a shader effect to a texture that an earlier pass has left in the frame under a name: the effect is drawn and
// copied back, as often as asked. The frame then forgets the name.
class ZelPassAdvancedEffetOnTexture : public ZelPass {
    ZEL_CLASS(ZelPassAdvancedEffetOnTexture, ZelPass)
    ZelPassAdvancedEffetOnTexture(const char* textureName, const char* effectFileName, unsigned int passCount,
                                  ZelSupport* support, const char* name); // 1 to 100 times
    ~ZelPassAdvancedEffetOnTexture() override;

    void UpdateInternalData(int width, int height); // a rectangle of that size, seen from the front
    void LoadAdvancedMaterial();
    ZelGraphicMaterial* GetAdvancedMaterial(); // null: the driver has no such effect

protected:
    void Execute(ZelFrameData* frame) override;
    virtual ZelDrawRender* CreateDrawRender(ZelFrameData* frame); // for the caller to delete, or null
    virtual void FillListViewpoint(list<ZelViewpoint>& viewpoints, ZelFrameData* frame); // each with a reference
    virtual void BeginDrawPass(int /*index*/, ZelFrameData*) {}

    unsigned int m_passCount;
    const ZelString m_textureName;

private:
    const ZelString m_effectFileName;
    int m_internalWidth = -1, m_internalHeight = -1;
    zel::UseRef<ZelGraphicMaterial> m_advancedMaterial;
    ZelSurfacicRep* m_screenRep = nullptr; // owned
    ZelRef<Zel3DViewpoint> m_screenViewpoint;
};

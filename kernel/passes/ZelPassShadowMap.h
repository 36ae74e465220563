#pragma once

#include "kernel/frames/ZelPass.h"
#include "platform/framework/ZelList.h"

class Zel3DViewpoint;
class ZelDataShadowMapping;
class ZelViewpoint;

// Draws the scene as one of the support's lights sees it and keeps the depths as the light's shadow map. A map serves
// until the light or the scene changes.
class ZelPassShadowMap : public ZelPass {
    ZEL_CLASS(ZelPassShadowMap, ZelPass)
    ZelPassShadowMap(ZelSupport* support, const char* name, int lightIndex); // of the support's shadowing lights

    // False: there is no new map, though one is needed.
    bool ComputeShadowDepthMap(Zel3DViewpoint* camera, ZelFrameData* frame);
    int TryPBuffer(int& size);                                // 1: the map has a buffer of its own, of that size
    void UpdateTexture(int size, ZelDataShadowMapping* data); // makes sure that there is one of that size
    void UpdateBoundingBox(Zel3DViewpoint* viewpoint);        // of what casts shadows
    void UpdateLightShadowData(ZelDataShadowMapping* data);
    list<ZelViewpoint> CullViewpoint(ZelViewpoint* viewpoint, float size);

protected:
    void Execute(ZelFrameData* frame) override;

private:
    ZelDataShadowMapping* GetData(ZelFrameData* frame) const;
    bool ComputeMaps(ZelDataShadowMapping& data, ZelFrameData& frame);
    bool ComputeMap(Zel3DViewpoint& camera, ZelDataShadowMapping& data, ZelFrameData& frame);
    bool IsOutOfDate(ZelDataShadowMapping& data) const;
    bool DrawMap(Zel3DViewpoint& light, ZelDataShadowMapping& data, ZelFrameData& frame, int size);

    const int m_lightIndex;
};

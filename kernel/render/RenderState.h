#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelVis2DModeType.h"
#include "kernel/render/ForcedAttributes.h"
#include "kernel/render/SharedWalk.h"
#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/render/ZelVizElementType.h"
#include "platform/framework/ZelRef.h"

class ZelCharacterFont;
class ZelColorMap;
class ZelGraphicMaterial;
class ZelRepPath;
class ZelSupport;
class ZelVisGPUStorageManager;
class ZelVisTexturesStorageManager;
class ZelVizVertexBuffer;

namespace zel {
// What holds for a walk as a whole: a child render takes it over from its parent as it is.
struct RenderState {
    explicit RenderState(const ZelSupport& support);

    int m_showSpace = 1;
    int m_drawBoth = 0;
    ZelSupport* m_support; // not owned, as the next two
    ZelColorMap* m_colorMap;
    ZelCharacterFont* m_characterFont;
    ZelRef<ZelVizDisplayContext> m_displayContext; // null: the user's line types and thicknesses

    // How the next element looks follows from these two alone.
    ZelGraphicAttributeSet m_currentAttribute; // what it asks for
    ForcedAttributes m_forced;                 // what holds from above
    ZelGraphicAttributeSet m_appliedLook;      // what the graphics state was told last

    float m_cullingPixelSize, m_sagPixelSize; // sizes in pixels, and in model units at unit depth
    float m_cullingModelSize, m_sagModelSize;
    float m_width, m_height;
    float m_pixelAspect, m_pixelsPerMillimeter;
    float m_pixelScale;      // of the support: larger pictures have larger lines, symbols and texts
    float m_scaleFactor = 1; // model units in a pixel at unit depth

    ZelGraphicMaterial* m_currentMaterial = nullptr; // not owned

    unsigned int m_viewMode, m_savedViewMode = 0;
    int m_stereoMode;
    int m_renderingStyle = -1;
    ZelVizElementType m_elementType = ZelVizElementType::NoList;

    int m_drawingLeft = 0;
    int m_spritesActivated;
    ZelRepPath* m_followed = nullptr; // the path that the walk keeps to
    int m_lineDisplay;                // no back-face culling
    int m_backFaceCullingMode;
    int m_lightingDisabled;
    short m_multiThreadMode = 0;
    SharedWalk m_sharedWalk;
    int m_allElementsInZ = 0;
    int m_twoDIn3D = 0;
    int m_contentLevel = 6;
    bool m_isAlongPath = false; // which leads past the materials of bags
    int m_twoDModeState = 0, m_twoDModeLocks = 0;
    ZelVis2DModeType m_twoDMode = ZelVis2DModeOff;

    int m_clippingPlaneCount, m_clippingMode; // the support's planes, three floats each, not owned
    const float* m_clippingPoints;
    const float* m_clippingNormals;

    ZelVizVertexBuffer* m_vertexBuffer = nullptr;
    ZelVisGPUStorageManager* m_gpuStorageManager = nullptr;
    ZelVisTexturesStorageManager* m_texturesStorageManager = nullptr;
    float m_toleranceScale = 1;
    unsigned int m_refinement = 0;
    float m_quality = 0;
};
}

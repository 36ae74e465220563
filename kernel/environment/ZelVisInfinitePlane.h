#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "platform/framework/ZelList.h"

class Zel3DMirrorData;
class ZelFrameData;
class ZelSupport;
class ZelVisInfiniteLight;
class ZelVisPlaneEnvExtendedData;

// What the ground has to compute in one frame, and what came out.
class ZelVisInfinitePlaneUpdateData {
public:
    bool _computePosition = false, _computeShadows = false, _shadowsSuspended = false, _showSpace = true;
    ZelMathPointf _position;
    float _size = 0;
    Zel4x4Matrix _matrix;
    ZelMathPointf _sceneCenter;
    float _sceneRadius = 0;
};

// The ground under a scene. The scene is its child, so that every change there reaches it.
class ZelVisInfinitePlane : public Zel3DBagRep {
public:
    // Takes over what the previous plane has computed; flags: 1 when the mirror changed.
    static ZelVisInfinitePlane* Create(const ZelVisPlaneEnvExtendedData& data, list<ZelVisInfiniteLight>& lights,
                                       const ZelVisColorf& ambient, unsigned int inDepthBuffer, Zel3DBagRep& bag,
                                       ZelVisInfinitePlane* previous, unsigned int& flags);
    void Attach(ZelSupport& support);
    Zel3DMirrorData* GetMirrorData(); // null without mirror
    int HasShadows() const;

    // --- Frames ---
    void InitFrameData(const ZelFrameData& frame, ZelVisInfinitePlaneUpdateData& data);
    void ComputePosition(ZelVisInfinitePlaneUpdateData& data);
    void UpdatePosition(const ZelVisInfinitePlaneUpdateData& data);
    void Invalid(int position, int shadows);
    int IsUpdated();
    void LockAutoPositionUpdate(int lock);
    void LockAutoShadowUpdate(int lock);

    ZelVisColorf _horizonColor{ZelVisColor(1, 1, 1, 1)};
};

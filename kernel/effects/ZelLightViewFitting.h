// The view that a light's shadow map is drawn with: as narrow as what can cast or receive a shadow allows, since the
// map has few pixels. In all functions `size` is the width and height of the map, `width` and `height` those of the
// camera's window; aspect and density are as for viewpoints.
#pragma once

#include "kernel/core/ZelVisShadowVersion.h"
#include "kernel/viewpoints/ZelViewpointTypes.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel3DBagRep;
class Zel3DBagRepWithBox;
class Zel3DLightSourceRep;
class Zel3DViewpoint;
class ZelDataShadowMapping;

// Boxes and frusta have eight corners: (x, y) runs minimum-minimum, minimum-maximum, maximum-maximum, maximum-minimum,
// first at the smallest z or the near plane.

// Puts the light's viewpoint where the light is.
void SetLightView(float size, float aspect, float density, Zel3DViewpoint* light, Zel3DLightSourceRep* source);
// Chooses its frustum. 0: something is missing, or nothing lies in the light.
int FitLightView(float size, float width, float height, float aspect, float density, Zel3DViewpoint* light,
                 Zel3DViewpoint* camera, ZelDataShadowMapping* data, Zel3DBagRepWithBox* casters,
                 ZelVisLightViewFittingMode mode);

// The points around what casts shadows, for the caller to delete[]; none, and null, without casters.
void GiveBoundingCloudOfPoints(float width, float height, float aspect, float density, Zel3DViewpoint* camera,
                               ZelVisLightViewFittingMode mode, Zel3DBagRepWithBox* casters, int& count,
                               ZelMathPointf** points);
// Of a cloud, the points farthest to each side of the projected picture, in eye coordinates. The caller presets the
// range of z.
void GetBoundingFrustum(float width, float height, float aspect, Zel3DViewpoint* view, ZelMathPointf* points, int count,
                        ZelMathPointf& right, ZelMathPointf& left, ZelMathPointf& top, ZelMathPointf& bottom,
                        float& maxZ, float& minZ);
void ComputeRLUB(ZelProjectionType type, ZelMathPointf right, ZelMathPointf left, ZelMathPointf top,
                 ZelMathPointf bottom, float nearDistance, float& r, float& l, float& u, float& b);
float GiveMinimalNear(float size, Zel3DViewpoint* light, float aspect, float density, Zel3DBagRepWithBox* casters);
float GiveAutoShadowLightNear(Zel3DViewpoint*, Zel3DLightSourceRep*); // 0

// Points around the part of a box that a camera sees: up to 48.
constexpr int ZelIntersectedVolumeSize = 48;
void ComputeIntersectedVolume(float width, float height, float aspect, Zel3DViewpoint* camera, ZelMathPointf* frustum,
                              ZelMathPointf* box, ZelMathPointf* out, int& count);
int IsPointInsideFrustum(float width, float height, float aspect, Zel3DViewpoint* view, ZelMathPointf point);
int IsPointInsideBoundingBox(ZelMathPointf point, ZelMathPointf* box);
void ComputeRelativeFrustumBox(float width, float height, float aspect, Zel3DViewpoint* view, ZelMathPointf* out);

// The edges of a box or frustum as lines that are never culled, in a bag of their own below the parent; a bag pointer
// that holds null gets it. Colour 0: that of the lines themselves.
void CreateBox(ZelMathPointf* corners, Zel3DBagRep** bag, int color, Zel3DBagRep* parent);
void DestroyBox(Zel3DBagRep** bag, Zel3DBagRep* parent);

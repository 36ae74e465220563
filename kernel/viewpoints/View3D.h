#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/viewpoints/ZelViewpointTypes.h"
#include "platform/mathematics/ZelMathVector2D.h"

class Zel3DBoundingSphere;
class Zel3DViewport;
namespace zel {
struct Screen;

// The bounds of a view in eye coordinates: its window on the near plane, and the distances of both planes.
struct Frustum {
    float left = 0, right = 0, bottom = 0, top = 0, nearDistance = 0, farDistance = 0;
};

// The camera of a 3D view, a plain value: copy it, compute with it, and give it back to a viewpoint when it is done.
//
// Eye coordinates run along right, up and against the sight. Whoever changes the eye, the sight or the up direction by
// hand calls Orthogonalize, which brings the rest in step.
struct View3D {
    ZelMathPointf eye;
    ZelMathDirectionf sight{-1, -1, -1}, up{0, 0, 1}, right;
    Zel4x4Matrix eyeToModel, modelToEye;
    bool indirectAxis = false; // a mirrored view: right is turned round
    ZelProjectionType type = ZelPerspective;
    float focus = 1;                         // distance of the point looked at
    float angle = 15, tangent = 0.26794919f; // between the sight and the upper edge, in degrees; kept in step

    // Clipping planes: those around what is shown, and those set by hand, of which the mode says which ones hold.
    float nearDistance = 1, farDistance = 1000, minimumNear = 1;
    float clippingNear = 1, clippingFar = 1000;
    int clippingMode = 0; // 0 automatic, 1 near fixed, 2 far fixed, 3 both fixed
    float rulerScale = 0; // a ruler stands where a millimetre of the screen shows so much; 0: there is none
    // Its scale gives a parallel view a focus of its own. When that is short, the eye may be inside a solid:
    // perspective returns to the focus before. Both are 0 until a ruler sets the scale of what was framed.
    float focusOfRuler = 0, focusBeforeRuler = 0;

    // An oblique view: the sight stays the normal of the picture, the projection direction runs through its centre.
    bool oblique = false;
    ZelMathDirectionf projectionDirection;
    ZelMathVectorf obliqueShift; // of the window, on the near plane
    // The shift is for pictures of this ratio. Others show things as far from this place: 0 the middle, 1 the right.
    float obliqueRatio = 0, obliqueSide = 0;

    ZelMathDirectionf gravity{0, 0, 1}; // upwards
    ZelViewpointGravityMode gravityMode = ZelNoGravity;

    enum FrustumMode : int { Computed = 0, Explicit = 1, ExplicitWithRegion = 2 };
    Frustum frustum; // holds unless it is computed
    FrustumMode frustumMode = Computed;

    bool IsPerspective() const { return type == ZelPerspective; }
    ZelMathPointf GetTarget() const { return eye + sight * focus; }

    // --- Frame ---
    void Orthogonalize(); // keeps the sight; up only chooses the plane in which the corrected one lies
    void ComputeObliqueShift();

    // --- Motions (View3DMotions.cpp) ---
    void SetAngle(float degrees);
    void SetType(ZelProjectionType newType); // with clipping planes around what is shown
    void LeaveRuler();                       // for perspective; the target stays
    void Reframe(const Screen& screen, const Zel3DBoundingSphere& sphere);
    void Transform(const Zel4x4Matrix& matrix);
    void Rotate(const ZelMathVectorf& rotation, const ZelMathPointf& center); // in eye coordinates, by its length
    bool ApplyGravity();                                                      // whether there was anything to level
    void SetVertical(const ZelMathDirectionf& vertical);                      // unless it runs along the sight
    // Heading from the reference, roll and pitch against a vertical, in radians.
    double GetCape(const ZelMathDirectionf& vertical, const ZelMathDirectionf& reference) const;
    double GetTwist(const ZelMathDirectionf& vertical) const;
    double GetTrim(const ZelMathDirectionf& vertical) const;

    // --- Projection (View3DProjection.cpp) ---
    float GetZoom() const; // half the picture shows 1 / zoom at the focus
    void SetZoom(float zoom);
    float GetNearPlane() const;
    float GetFarPlane() const;
    void FitPlanes(const Zel3DBoundingSphere& shown, const Screen& screen, int depthBits); // bits of a depth buffer
    void SetFrustum(const Frustum& bounds); // ignored without a near distance
    Frustum GetFrustum(const Screen& screen) const;
    void GetProjection(const Screen& screen, Zel4x4Matrix& matrix) const; // a flat frustum leaves it untouched
    // Eight corners in the model, four near ones first: lower left, upper left, upper right, lower right.
    void GetCorners(const Screen& screen, ZelMathPointf* corners) const;
    void ToModel(const ZelMathPoint2Df& pixel, const Screen& screen, ZelMathPointf& nearPoint,
                 ZelMathPointf& farPoint) const;
    ZelMathPointf ToModel(const ZelMathPoint2Df& pixel, const Screen& screen, float distance) const;
    ZelMathPoint2Df ToPixel(const ZelMathPointf& point, const Screen& screen) const; // (0, 0) behind the eye
    // The region behind a rectangle of pixels, or, with the last one, that of the explicit frustum.
    Zel3DViewport GetRegion(const ZelMathPoint2Df& center, float halfWidth, float halfHeight,
                            const Screen& screen) const;
    Zel3DViewport GetFrustumRegion() const;

private:
    struct Window {
        float x, y, halfWidth, halfHeight;
    };
    Window GetWindow(float distance, float ratio) const;
    ZelMathVectorf GetAcross() const;
    void RebuildMatrices();
    bool IsAlongSight(const ZelMathDirectionf& vertical) const; // within half a degree
};
}

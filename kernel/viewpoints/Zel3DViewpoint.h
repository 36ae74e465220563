#pragma once

#include "kernel/viewpoints/View3D.h"
#include "kernel/viewpoints/ViewpointHistory.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <memory>

class Zel3DBagRep;
class Zel3DBagRepWithBox;
class Zel3DBoundingSphere;
class Zel3DRep;
class Zel3DViewport;

// A camera on the 3D scene: the operations here change its View3D, which says what each of them does, and tell those
// who listen. Scenes may reach as far as 1e18 units: one part far beyond that empties the picture, as the squares of
// lengths have to be floats.
class Zel3DViewpoint : public ZelViewpoint {
    ZEL_CLASS(Zel3DViewpoint, ZelViewpoint)
    static const char* VIEWPOINT3D_DESTROYED() { return "Zel3DViewpointVIEWPOINT3D_DESTROYEDEvt"; }

    Zel3DViewpoint();
    Zel3DViewpoint(const ZelMathPointf& eye, const ZelMathDirectionf& sight, const ZelMathDirectionf& up,
                   float nearDistance, float farDistance, ZelProjectionType type, float focus);
    Zel3DViewpoint(const Zel3DViewpoint& other);            // shows no reps
    Zel3DViewpoint& operator=(const Zel3DViewpoint& other); // the camera; the reps stay
    ~Zel3DViewpoint() override;
    Zel3DViewpoint* Clone() const override;
    Zel3DViewpoint* FullClone() override;
    ZelViewpoint* Clone(ZelViewpoint** target) const override;
    Zel3DViewpoint* CloneAtGoal() const { return static_cast<Zel3DViewpoint*>(ZelViewpoint::CloneAtGoal()); }
    int Is3D() override { return 1; }

    // --- Reps: ignored when null ---
    void AddRep(Zel3DRep* rep);
    void RemoveRep(Zel3DRep* rep);
    void RemoveReps(Zel3DRep* rep); // the batch form, closed by EndRemoveReps
    void EndRemoveReps();
    void AddFurtiveRep(Zel3DRep* rep);
    void RemoveFurtiveRep(Zel3DRep* rep);
    void RemoveFurtiveReps(Zel3DRep* rep);
    void EndRemoveFurtiveReps();
    void AddRepForHighlight(Zel3DRep* rep);
    void RemoveRepFromHighlight(Zel3DRep* rep); // closed by EndRemoveRepsFromHighlight
    void EndRemoveRepsFromHighlight();
    void EmptyHighlightBag();
    void AddHighlightBag() {} // these are for callers that bracket their changes; nothing needs that here
    void EndAddRepsForHighlight() {}
    void RemoveHighlightBag() {}
    void SetShadowBag(Zel3DBagRepWithBox*) {}
    Zel3DBagRepWithBox* GetShadowBag() const { return nullptr; }
    void SetAddToDialogFlag(unsigned int on) { m_addToDialog = on; } // the next reps go into the dialog bag
    virtual Zel3DBagRep* GetMainBag();
    virtual Zel3DBagRep* GetFurtiveBag();
    Zel3DBagRep* GetDialogBag();
    Zel3DBagRep* GetHighlightBag();
    Zel3DBoundingSphere GetBoundingSphere(); // of the main and furtive reps

    // --- Camera (Zel3DViewpointCamera.cpp). Points and numbers that aren't finite are ignored ---
    const zel::View3D& GetView() const { return m_view; }
    void SetView(const zel::View3D& view);
    bool IsLike(const Zel3DViewpoint& other) const; // wherever the planes lie that are fitted to what is shown
    zel::ViewpointHistory<Zel3DViewpoint>& GetHistory() { return m_history; } // copies begin without pages
    // The focus stays: tell how far away lies what is looked at (SetFocus, SetTarget), or call Reframe. The user's
    // motions go by it.
    virtual void Set(const ZelMathPointf& eye, const ZelMathDirectionf& sight, const ZelMathDirectionf& up);
    virtual const ZelMathPointf& GetOrigin() const { return m_view.eye; }
    virtual void SetOrigin(const ZelMathPointf& eye);
    virtual const ZelMathDirectionf& GetSightDirection() const { return m_view.sight; }
    virtual void SetSightDirection(const ZelMathDirectionf& sight); // or the projection direction, when there is one
    void SetSightDirectionAs(const ZelMathDirectionf& sight);
    virtual const ZelMathDirectionf& GetUpDirection() const { return m_view.up; }
    virtual void SetUpDirection(const ZelMathDirectionf& up);
    virtual const ZelMathDirectionf& GetRightDirection() const { return m_view.right; }
    virtual float GetFocus() const { return m_view.focus; }
    virtual void SetFocus(const float& focus);
    virtual float GetAngle() const { return m_view.angle; } // half the field, in degrees
    virtual void SetAngle(const float& angle);
    float GetAngleTangent() const { return m_view.tangent; }
    virtual ZelMathPointf GetTarget() const { return m_view.GetTarget(); }
    virtual void SetTarget(const ZelMathPointf& point); // changes the focus only
    ZelProjectionType GetProjectionType() const { return m_view.type; }
    void SetProjectionType(ZelProjectionType type);
    int IsPerspective() const { return m_view.IsPerspective(); }
    const Zel4x4Matrix& GetEyeToModelMatrix() const { return m_view.eyeToModel; }
    const Zel4x4Matrix& GetModelToEyeMatrix() const { return m_view.modelToEye; }
    void Orthogonalize() { m_view.Orthogonalize(); } // without an event
    void SetIndirectAxisMode();                      // a mirrored view: right is turned round for good
    int IsIndirectAxis() const { return m_view.indirectAxis; }

    // An oblique view: the sight stays the normal of the picture, the projection direction runs through its centre.
    virtual const ZelMathDirectionf& GetProjectionDirection() const { return m_view.projectionDirection; }
    void SetProjectionDirection(const ZelMathDirectionf& sight); // the sight so far becomes the projection direction
    void SetProjectionDirectionAs(const ZelMathDirectionf& direction);
    void ResetProjectionDirection();
    int IsProjectionDirection() const { return m_view.oblique; }
    const ZelMathVectorf& GetObliqueShift() const { return m_view.obliqueShift; }

    void SetStereoViewpoint(Zel3DViewpoint* left, Zel3DViewpoint* right); // takes over one reference on each
    void GetStereoViewpoint(Zel3DViewpoint** left, Zel3DViewpoint** right) const;
    int IsMainViewpoint() const { return m_main; } // of its viewer
    void SetMainViewpoint(int main) { m_main = main; }
    void AttachIndicator(ZelIndicator* indicator) override; // a 3D one; others are ignored

    // --- Motions ---
    void Reframe(float width, float height, float density, float aspect) override;
    virtual void Reframe(float width, float height, float density, float aspect, const Zel3DBoundingSphere& sphere);
    // In eye coordinates, by the length of the rotation, about a point of the scene.
    virtual void Rotate(const ZelMathVectorf& rotation, const ZelMathPointf& center);
    Zel3DViewpoint& operator*=(const Zel4x4Matrix& matrix);  // without an event
    void PutBack(const zel::View3D& view) { m_view = view; } // what it was before such motions
    virtual ZelViewpointGravityMode GetGravityMode() const { return m_view.gravityMode; }
    virtual void SetGravityMode(ZelViewpointGravityMode mode) { m_view.gravityMode = mode; }
    virtual const ZelMathDirectionf& GetGravityDirection() const { return m_view.gravity; }
    virtual void SetGravityDirection(const ZelMathDirectionf& direction) { m_view.gravity = direction; }
    virtual void ApplyGravity();
    virtual void SetVertical(const ZelMathDirectionf& vertical);
    // Heading from the reference, roll and pitch against a vertical, in radians.
    virtual double GetCape(const ZelMathDirectionf& vertical, const ZelMathDirectionf& reference) const
    {
        return m_view.GetCape(vertical, reference);
    }
    virtual double GetTwist(const ZelMathDirectionf& vertical) const { return m_view.GetTwist(vertical); }
    virtual double GetTrim(const ZelMathDirectionf& vertical) const { return m_view.GetTrim(vertical); }

    // --- Projection ---
    float GetZoom() const override { return m_view.GetZoom(); } // half the picture shows 1 / zoom at the focus
    // Narrows the angle, which Reframe keeps; ZelVizViewer::ZoomIn goes nearer instead.
    void SetZoom(const float& zoom) override;
    // Distances of the clipping planes: 0 automatic, 1 near fixed, 2 far fixed, 3 both fixed.
    int GetClippingMode() const { return m_view.clippingMode; }
    void SetClippingMode(int mode) { m_view.clippingMode = mode; }
    void GetClippingValue(float* nearDistance, float* farDistance) const;
    void SetClippingValue(float nearDistance, float farDistance);
    float GetNearPlane() const { return m_view.GetNearPlane(); }
    float GetFarPlane() const { return m_view.GetFarPlane(); }
    void SetMinimumNear(float distance) { m_view.minimumNear = distance; }
    float GetMinimumNear() const { return m_view.minimumNear; }
    void SetRulerScale(float scale) { m_view.rulerScale = scale; } // both planes leave room for it; 0: none
    void SetNearFar(float width, float height, float density);     // around what is shown
    // The near and far planes are those of the last picture; SetNearFar fits them first.
    void GetFrustum(float width, float height, float density, float aspect, float* left, float* right, float* bottom,
                    float* top, float* nearDistance, float* farDistance) const;
    void ComputeProjectionMatrix(float width, float height, float aspect, Zel4x4Matrix& matrix) const;
    // Eight corners in the model, four near ones first: lower left, upper left, upper right, lower right.
    void GetAbsoluteFrustum(ZelMathPointf* corners, float width, float height, float density, float aspect) const;
    // Holds until the camera changes.
    void SetFrustum(float left, float right, float bottom, float top, float nearDistance, float farDistance, int = 0);
    float GetScaleFactor(float width, float height, float density, float aspect) override;
    void ComputeModelFromPixel(float x, float y, ZelMathPointf& nearPoint, ZelMathPointf& farPoint, float width,
                               float height, float density, float aspect) override;
    void ComputePixelFromModel(const ZelMathPointf& point, ZelMathPoint2Df& pixel, float width, float height,
                               float density, float aspect) override;
    void CreateViewport(float width, float height, float density, float aspect) override;
    void CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width, float height,
                            float density, float aspect) override;
    Zel3DViewport GetViewportFromFrustum() const;
    void Stretch(int x1, int y1, int x2, int y2) override;

    void Modify() override;

private:
    struct Bags;

    struct Frozen {};
    Zel3DViewpoint(const Zel3DViewpoint& source, Frozen);
    void MakeBags();

    zel::View3D m_view;
    std::shared_ptr<Bags> m_bags; // frozen copies share them
    ZelRef<Zel3DViewpoint> m_left, m_right;
    unsigned int m_addToDialog = 0;
    int m_main = 0;
    bool m_frozen = false;
    zel::ViewpointHistory<Zel3DViewpoint> m_history;
};

// What stands in the middle of the picture at the focus, also in an oblique view. The point stays when such a view
// runs along its own picture.
void GetVizAssymTarget(const Zel3DViewpoint& viewpoint, ZelMathPointf& target);

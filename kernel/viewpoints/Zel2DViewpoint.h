#pragma once

#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/viewpoints/ViewpointHistory.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <memory>

class Zel2DBagRep;
class Zel2DBoundingBox;
class Zel2DRep;

// A view onto a 2D drawing: a point of the drawing, the origin, sits at an anchor point of the window, and the zoom
// says how many millimetres of the screen a unit takes. A matrix carries the plane of the view into the drawing.
class Zel2DViewpoint : public ZelViewpoint {
    ZEL_CLASS(Zel2DViewpoint, ZelViewpoint)
    // One value of each group, added.
    enum Anchor : int { Center = 0, Left = 1, Right = 2, Middle = 0, Top = 4, Bottom = 8 };

    Zel2DViewpoint();
    Zel2DViewpoint(const ZelMathPoint2Df& origin, float zoom);
    Zel2DViewpoint(const Zel2DViewpoint& other);            // shows no reps
    Zel2DViewpoint& operator=(const Zel2DViewpoint& other); // without matrix and reps
    ~Zel2DViewpoint() override;
    Zel2DViewpoint* Clone() const override { return new Zel2DViewpoint(*this); }
    Zel2DViewpoint* FullClone() override;
    ZelViewpoint* Clone(ZelViewpoint** target) const override;
    Zel2DViewpoint* CloneAtGoal() const { return static_cast<Zel2DViewpoint*>(ZelViewpoint::CloneAtGoal()); }

    // --- Reps: ignored when null ---
    void AddRep(Zel2DRep* rep);
    void RemoveRep(Zel2DRep* rep);
    void RemoveReps(Zel2DRep* rep); // the batch form, closed by EndRemoveReps
    void EndRemoveReps();
    void AddFurtiveRep(Zel2DRep* rep);
    void RemoveFurtiveRep(Zel2DRep* rep);
    void RemoveFurtiveReps(Zel2DRep* rep);
    void EndRemoveFurtiveReps();
    void AddRepForHighlight(Zel2DRep* rep);
    void RemoveRepFromHighlight(Zel2DRep* rep);
    void EndRemoveRepsFromHighlight();
    void EmptyHighlightBag();
    void AddHighlightBag() {} // these are for callers that bracket their changes; nothing needs that here
    void EndAddRepsForHighlight() {}
    void RemoveHighlightBag() {}
    virtual Zel2DBagRep* GetMainBag();
    virtual Zel2DBagRep* GetFurtiveBag();
    Zel2DBoundingBox GetBoundingBox(); // of the main and furtive reps

    // --- View ---
    // Shows the window the same part in the same way, within the same bounds.
    bool IsLike(const Zel2DViewpoint& other, const zel::Screen& window = {}) const;
    zel::ViewpointHistory<Zel2DViewpoint>& GetHistory() { return m_history; } // copies begin without pages
    ZelMathPoint2Df GetOrigin() const;                                        // as the window of its viewer shows it
    const ZelMathPoint2Df& GetToldOrigin() const { return m_view.origin; }    // wherever its windows are kept
    virtual void SetOrigin(const ZelMathPoint2Df& origin);                    // ignored when it isn't finite
    Anchor GetAnchor() const { return m_view.anchor; }
    void SetAnchor(Anchor anchor);
    void SetZoom(const float& zoom) override;
    virtual ZelViewpointZoomType GetZoomType() const { return m_view.zoomType; }
    virtual void SetZoomType(ZelViewpointZoomType type);
    float GetHorizontalRatio() const { return m_view.horizontalRatio; } // of the scales that ZelZoomHalfSides gives
    void SetHorizontalRatio(float ratio);
    const Zel3x3Matrix& GetMatrix() const { return m_view.matrix; }
    Zel3x3Matrix GetInverseMatrix() const { return m_view.matrix.GetInvertedMatrix(); }
    Zel2DViewpoint& operator*=(const Zel3x3Matrix& matrix);              // without an event
    void PutBack(const Zel3x3Matrix& matrix) { m_view.matrix = matrix; } // what it was before such motions
    void SetDepth(int depth) { m_view.depth = depth; }                   // a free value for callers
    int GetDepth() const { return m_view.depth; }
    void AttachIndicator(ZelIndicator* indicator) override; // a 2D one; others are ignored

    // What a window shows stays inside these bounds: the view keeps the place that it was told, and each window shows
    // the nearest one. A later zoom leads on from what was told: who has dragged by SetOrigin settles it in the end.
    // The answer is 1 once somebody has set them.
    virtual int GetTranslationBounds(float& xmin, float& xmax, float& ymin, float& ymax) const;
    virtual void SetTranslationBounds(float xmin, float xmax, float ymin, float ymax);
    void StayInPlace(const zel::Screen& window); // without bounds, which the matrix of a walk's copy would move

    // By hand. A step leads from what the window shows to what it shows then. So does a whole drag, which settles at
    // both ends; between them it may pan past the bounds, and comes back the way it went.
    void Step(const ZelMathVector2Df& pixels, float zoom, const zel::Screen& window);
    void Pan(const ZelMathVector2Df& pixels, const zel::Screen& window); // what is shown goes that way
    void Settle(const zel::Screen& window);

    // A part of the drawing outside of which nothing is picked. The pixels are those of the last frame.
    void CreateClippedViewport(const ZelMathPoint2Df& corner1, const ZelMathPoint2Df& corner2);
    void ResetClippedViewport() { m_view.clipped = 0; }
    int GetClippedViewport(ZelMathPoint2Df& pixelCorner1, ZelMathPoint2Df& pixelCorner2) const;

    // --- Window ---
    void Reframe(float width, float height, float density, float aspect) override;
    virtual void ReframeOn(const float& xmin, const float& xmax, const float& ymin, const float& ymax,
                           const float& width, const float& height, const float& density, const float& aspect);
    void CreateViewport(float width, float height, float density, float aspect) override;
    void CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width, float height,
                            float density, float aspect) override;
    float GetScaleFactor(float width, float height, float density, float aspect) override; // upwards
    float GetUnitRatio(const zel::Screen& window) const; // how much longer units are across, where axes have their own
    void ComputeModelFromPixel(float px, float py, float& x, float& y, const float& width, const float& height,
                               const float& density, const float& aspect) const;
    void ComputeModelFromPixel(float x, float y, ZelMathPointf& nearPoint, ZelMathPointf& farPoint, float width,
                               float height, float density, float aspect) override;
    void ComputePixelFromModel(float x, float y, float& px, float& py, const float& width, const float& height,
                               const float& density, const float& aspect) const;
    void ComputePixelFromModel(const ZelMathPointf& point, ZelMathPoint2Df& pixel, float width, float height,
                               float density, float aspect) override;

private:
    static constexpr float Unbounded = 1e10f;
    struct Bounds {
        float xmin = -Unbounded, xmax = Unbounded, ymin = -Unbounded, ymax = Unbounded;
        bool operator==(const Bounds&) const = default;
    };
    struct View {
        ZelMathPoint2Df origin; // as it was told
        Anchor anchor = Center;
        ZelViewpointZoomType zoomType = ZelZoomMillimetres;
        float horizontalRatio = 1; // so that a reframe fills both sides
        Zel3x3Matrix matrix;
        Bounds bounds;
        int clipped = 0;
        ZelMathPoint2Df clipCorners[2], clipPixels[2];
        int depth = 0;
    };
    struct Bags;
    struct Frozen {};
    struct Picture { // what a window shows
        zel::Screen screen;
        ZelMathPoint2Df anchor; // the pixel of the origin
        float unitX, unitY;     // in pixels
        ZelMathPoint2Df origin; // inside the bounds
    };

    Zel2DViewpoint(const Zel2DViewpoint& source, Frozen);
    void MakeBags();
    Picture GetPicture(const zel::Screen& window) const;
    void KeepInside(Picture& picture) const;
    static ZelMathPoint2Df ToPlane(const ZelMathPoint2Df& pixel, const Picture& picture);
    // The value at the anchor's side of a range: its middle, low or high end.
    static float AtAnchor(int part, int low, int high, float from, float to);

    View m_view;
    int m_boundsSet = 0;
    std::shared_ptr<Bags> m_bags; // frozen copies share them
    bool m_frozen = false;
    zel::ViewpointHistory<Zel2DViewpoint> m_history;
};

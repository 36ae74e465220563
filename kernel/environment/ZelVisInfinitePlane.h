#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/environment/ZelVisInfinitePlaneMaterial.h"
#include "kernel/environment/ZelVisInfinitePlaneMirror.h"
#include "kernel/environment/ZelVisInfinitePlaneShadow.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "platform/framework/ZelList.h"

#include <atomic>
#include <vector>

class Zel3DViewpoint;
class ZelFrameData;
class ZelRender;
class ZelSupport;
class ZelVisInfiniteLight;
class ZelVisPlaneEnvData;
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

// The ground under a scene: a disc that fades out towards its rim, with a grid, the shadows of the scene and its mirror
// image. The scene is its child, so that every change there reaches it; frames then compute anew what has changed.
class ZelVisInfinitePlane : public Zel3DBagRep {
    ZEL_CLASS(ZelVisInfinitePlane, ZelBaseUnknown)
    // Takes over what the previous plane has computed; flags: 1 when the mirror changed.
    static ZelVisInfinitePlane* Create(const ZelVisPlaneEnvExtendedData& data, list<ZelVisInfiniteLight>& lights,
                                       const ZelVisColorf& ambient, unsigned int inDepthBuffer, Zel3DBagRep& bag,
                                       ZelVisInfinitePlane* previous, unsigned int& flags);
    ZelVisInfinitePlane();
    ~ZelVisInfinitePlane() override;
    void Destroy() override; // the scene stays
    void Attach(ZelSupport& support);

    // --- Frames. Scene changes and callers invalidate from any thread ---
    void SetInvalid() override;
    void CoverChanged() override { SetInvalid(); }
    void Invalid(int position, int shadows);
    int IsUpdated();
    void LockAutoPositionUpdate(int lock); // changes wait until the lock is gone
    void LockAutoShadowUpdate(int lock);
    void InitFrameData(const ZelFrameData& frame, ZelVisInfinitePlaneUpdateData& data);
    void ComputePosition(ZelVisInfinitePlaneUpdateData& data);
    void UpdatePosition(const ZelVisInfinitePlaneUpdateData& data);
    int UpdateShadows(const ZelVisInfinitePlaneUpdateData& data); // 1: their pictures are to be drawn now
    void EndUpdateShadows();

    // --- Drawing ---
    int IsOkToDraw() const { return _size > 0; }
    using Zel3DBagRep::IsOkToDraw;
    // How much of it a view shows, from 0 at a flat angle to 1 from above and -1 from below.
    float ComputeDrawRatio(const Zel3DViewpoint& viewpoint) const;
    void InitDraw(const ZelRender& render); // colours follow the background
    void UpdatePlaneAlpha(float alpha);
    void UpdateGridAlpha(float alpha);
    int HasShadows() const { return !_shadows.empty(); }
    ZelVisInfinitePlaneMirror* GetMirror() const { return _mirror.Get(); }
    Zel3DMirrorData* GetMirrorData() const { return _mirror ? _mirror->GetMirrorData() : nullptr; } // null: none
    int IsLinkToMirror(const Zel3DMirrorData& mirror) const { return GetMirrorData() == &mirror; }
    ZelVisInfinitePlaneMaterial* GetMaterial() const { return _material.Get(); } // null: its colour
    ZelGraphicMaterial* GetPlaneMaterial() const { return _material ? _material->GetMaterial() : nullptr; }

    // --- Its place: the unit disc of its own frame under _matrix ---
    ZelMathVectorf _normal{1, 0, 0}, _axisU{1, 0, 0}, _axisV{1, 0, 0};
    ZelMathPointf _position;
    float _size = 0;
    Zel4x4Matrix _matrix;
    ZelMathPointf _sceneCenter;
    float _sceneRadius = 0;
    bool _inDepthBuffer = false;      // hides what lies behind it
    bool _backFaceActivation = false; // seen from below, too

    // --- What is drawn, in its own frame: places of three floats, colours of four ---
    struct Grid {
        std::vector<float> _vertices, _colors; // three vertices a line
        std::vector<float> _weights;           // one a line
        ZelVisColorf _color{1, 1, 1, 1};
        unsigned int _width = 1, _lineType = 1;
    };
    static constexpr unsigned int GroundSegments = 50;
    Grid _mainGrid, _subGrid;
    std::vector<unsigned int> _groundIndices; // two strips: of the inner polygon, one for each segment; then the ring
    std::vector<float> _groundVertices, _groundColors; // the inner polygon, then the rim; empty: no ground
    ZelVisColorf _groundColor{ZelVisColor(1, 1, 1, 1)}, _horizonColor{ZelVisColor(1, 1, 1, 1)};
    float _mirrorCoef = 0;
    std::vector<ZelRef<ZelVisInfinitePlaneShadow>> _shadows;

private:
    enum class Placement { Manual = 0, HalfManual = 1, Automatic = 2 };
    enum Flag : unsigned int {
        PositionInvalid = 1,
        PositionPending = 2, // invalid as soon as the lock is gone
        PositionComputed = 4,
        PositionLocked = 8,
        ShadowsInvalid = 16,
        ShadowsPending = 32,
        ShadowsComputed = 64,
        ShadowsLocked = 128,
        Deaf = 256,  // changes that it makes itself don't count
        Stands = 512 // somewhere below a scene
    };
    template<class Change> unsigned int ChangeFlags(const Change& change); // answers those before
    static unsigned int Invalidate(unsigned int flags, bool position, bool shadows);
    void Lock(Flag lock, Flag pending, bool on);

    void Build(const ZelVisPlaneEnvExtendedData& data, list<ZelVisInfiniteLight>& lights, const ZelVisColorf& ambient,
               Zel3DBagRep& bag, ZelVisInfinitePlane* previous, unsigned int& flags);
    void SetPlacement(const ZelVisPlaneEnvExtendedData& data);
    void SetColors(const ZelVisPlaneEnvData& data, const list<ZelVisInfiniteLight>& lights,
                   const ZelVisColorf& ambient);
    void BuildGround(const ZelVisPlaneEnvData& data);
    void BuildGrid(const ZelVisPlaneEnvExtendedData& data);
    bool TakePlacement(const ZelVisInfinitePlane& previous);
    void BuildShadows(const list<ZelVisInfiniteLight>& lights, const ZelVisInfinitePlane* previous);
    bool HasSamePlace(const ZelVisInfinitePlane& previous) const;
    void Place(const ZelMathPointf& position, float size);
    void SetBounds(const ZelMathPointf& center, float radius);

    Placement _positionKind = Placement::Automatic;
    ZelMathPointf _origin;
    unsigned int _altitudeRatio = 0, _fadingExponent = 1;
    float _radiusRatio = 1;
    bool _autoColor = true;
    float _planeAlpha = -1, _gridAlpha = -1; // as applied last
    ZelRef<ZelVisInfinitePlaneMaterial> _material;
    ZelRef<ZelVisInfinitePlaneMirror> _mirror;
    ZelOwned<Zel3DRep> _depthRep; // stands for it where a viewpoint looks for its depths
    std::atomic<unsigned int> _flags{PositionInvalid | ShadowsInvalid};
};

template<class Change> unsigned int ZelVisInfinitePlane::ChangeFlags(const Change& change)
{
    unsigned int before = _flags.load();
    for (unsigned int after = change(before); after != before; after = change(before))
        if (_flags.compare_exchange_weak(before, after)) break;
    return before;
}

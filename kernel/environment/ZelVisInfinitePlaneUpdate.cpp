// What of the ground frames have to compute anew. Scenes tell every single change, from any thread, so the flags change
// without a lock, and not at all when they are as they should be.
#include "kernel/environment/ZelVisInfinitePlane.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

unsigned int ZelVisInfinitePlane::Invalidate(unsigned int flags, bool position, bool shadows)
{
    if (position)
        flags = flags & PositionLocked ? flags | PositionPending : (flags | PositionInvalid) & ~PositionComputed;
    if (shadows) flags = flags & ShadowsLocked ? flags | ShadowsPending : (flags | ShadowsInvalid) & ~ShadowsComputed;
    return flags;
}

void ZelVisInfinitePlane::SetInvalid()
{
    ChangeFlags([](unsigned int flags) { return flags & Deaf ? flags : Invalidate(flags, true, true); });
}

void ZelVisInfinitePlane::Invalid(int position, int shadows)
{
    ChangeFlags([=](unsigned int flags) { return Invalidate(flags, position != 0, shadows != 0); });
}

int ZelVisInfinitePlane::IsUpdated() { return !(_flags & (PositionInvalid | ShadowsInvalid)); }

void ZelVisInfinitePlane::Lock(Flag lock, Flag pending, bool on)
{
    ChangeFlags([=](unsigned int flags) {
        if (on) return flags | lock;
        flags &= ~lock;
        return flags & pending ? Invalidate(flags & ~pending, true, true) : flags;
    });
}
void ZelVisInfinitePlane::LockAutoPositionUpdate(int lock) { Lock(PositionLocked, PositionPending, lock != 0); }
void ZelVisInfinitePlane::LockAutoShadowUpdate(int lock) { Lock(ShadowsLocked, ShadowsPending, lock != 0); }

// A frame that waits is prepared again, and may be given up: it takes the marks only when it begins (ComputePosition).
// What was begun and never computed is due again.
void ZelVisInfinitePlane::InitFrameData(const ZelFrameData& frame, ZelVisInfinitePlaneUpdateData& data)
{
    const list<Zel3DViewpoint>& viewpoints = frame.Get3DViewpointWithEffectList();
    if (viewpoints.Count() == 0) return;
    data._showSpace = viewpoints[0]->IsShowSpace();
    const ZelVisPlaneQualityData& quality = frame.GetDynamicRenderingQuality()._plane;
    const unsigned int flags = _flags;
    // A new window, a picture or new surroundings would lack a ground that waits for its first place.
    const bool mayWait = frame.IsDynamicMode() && (flags & Stands) != 0;
    const bool positionIsDue = (flags & PositionInvalid) != 0 || (flags & PositionComputed) == 0;
    const bool shadowsAreDue = (flags & ShadowsInvalid) != 0 || (flags & ShadowsComputed) == 0;
    data._computePosition = positionIsDue && !(mayWait && quality._skipPositionUpdate);
    data._shadowsSuspended = shadowsAreDue && mayWait && quality._postponeShadows;
    data._computeShadows = shadowsAreDue && !data._shadowsSuspended;
}

int ZelVisInfinitePlane::UpdateShadows(const ZelVisInfinitePlaneUpdateData& data)
{
    if (_groundVertices.empty()) return 0;
    if (data._shadowsSuspended || !(_sceneRadius > 0)) {
        for (const auto& shadow : _shadows) shadow->_inUse = false;
        return 0;
    }
    if (!data._computeShadows || _shadows.empty()) return 0;
    for (const auto& shadow : _shadows) shadow->Update();
    return 1;
}

void ZelVisInfinitePlane::EndUpdateShadows()
{
    ChangeFlags([](unsigned int flags) { return flags & ShadowsInvalid ? flags : flags | ShadowsComputed; });
}

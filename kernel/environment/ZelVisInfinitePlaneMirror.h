#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "platform/framework/ZelRef.h"

class Zel3DBagRep;
class Zel3DMirrorData;
class Zel4x4Matrix;
class ZelVisPlaneEnvData;

// The mirror that lies on the ground of an environment.
class ZelVisInfinitePlaneMirror : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfinitePlaneMirror, ZelVizBaseIUnknown)
    // matrix: from the plane's own frame; null when the ground doesn't reflect
    static ZelVisInfinitePlaneMirror* Create(const ZelVisPlaneEnvData& data, const Zel4x4Matrix& matrix);
    ~ZelVisInfinitePlaneMirror() override;

    void Update(const Zel4x4Matrix& matrix);
    int IsSimilarWithData(const ZelVisPlaneEnvData& data) const; // as blurred
    Zel3DMirrorData* GetMirrorData() const { return _mirrorData.Get(); }

private:
    ZelOwned<Zel3DBagRep> _bag; // with the surface
    float _blur = 0;
    unsigned int _blurLevel = 0;
    ZelRef<Zel3DMirrorData> _mirrorData;
};

#include "kernel/hiddenlines/ZelVisHLRClippingVolume.h"

#include "kernel/render/Zel3DBoundingBoxRender.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/mathematics/ZelMathBox.h"
#include "platform/mathematics/ZelMathTransformation.h"

HRESULT ZelVisHLRClippingVolume::ComputeBoundingBox(Zel3DRep* rep, const Zel4x4Matrix* matrix, ZelMathBox& box) const
{
    if (!rep) return E_FAIL;
    const Zel3DBoundingSphere& sphere = rep->GetBoundingElement();
    if (!sphere.IsFinite() || sphere.radius == 0) return E_FAIL;
    Zel3DBoundingBoxRender render(ZelSupport::GetPlain(), ZelMathTransformation());
    if (matrix) render.SetMatrix(*matrix);
    rep->Draw(render, 1);
    return render.GetBoundingBox(box.low, box.high);
}

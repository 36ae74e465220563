/*
 * Builds the reflecting surface of a ground and moves it along with the plane. The surface sits in
 * a bag that carries the plane's matrix, and the mirror data gets a path through both. Update
 * therefore has to give a new matrix to the bag and to the mirror data alike.
 */
#include "kernel/environment/ZelVisInfinitePlaneMirror.h"

#include "kernel/effects/Zel3DMirrorData.h"
#include "kernel/environment/ZelVisPlaneEnvData.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"

ZelVisInfinitePlaneMirror* ZelVisInfinitePlaneMirror::Create(const ZelVisPlaneEnvData& data, const Zel4x4Matrix& matrix)
{
    // Written this way, a coefficient that isn't a number gives no mirror either.
    if (!(data._mirrorCoef > 0)) return nullptr;
    auto* const result = new ZelVisInfinitePlaneMirror;
    result->_blur = data._mirrorBlur;
    result->_blurLevel = data._mirrorBlurNum;

    // A square around the unit disc
    constexpr float vertices[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
    // These are offsets into the floats, not vertex numbers: 0, 3, 9, 6 stand for the vertices 0,
    // 1, 3, 2.
    constexpr int strip[] = {0, 3, 9, 6}, stripSize = 4;
    auto* const surface =
        new Zel3DMirrorRep(vertices, 12, normal, nullptr, 0, strip, 1, &stripSize, nullptr, 0, nullptr);
    surface->SetBlurring(result->_blur, result->_blurLevel);
    result->_bag.reset(new Zel3DBagRep);
    result->_bag->AddChild(*surface);
    result->_bag->SetMatrix(matrix);

    ZelRepPath path;
    path.AddRep(result->_bag.get(), 0);
    path.AddRep(surface, 0);
    result->_mirrorData = ZelRef<Zel3DMirrorData>::Take(Zel3DMirrorData::Create(surface, &path, &matrix));
    return result;
}

ZelVisInfinitePlaneMirror::~ZelVisInfinitePlaneMirror() = default;

void ZelVisInfinitePlaneMirror::Update(const Zel4x4Matrix& matrix)
{
    _bag->SetMatrix(matrix);
    _mirrorData->Update(&matrix);
}

int ZelVisInfinitePlaneMirror::IsSimilarWithData(const ZelVisPlaneEnvData& data) const
{
    return _blur == data._mirrorBlur && _blurLevel == data._mirrorBlurNum;
}

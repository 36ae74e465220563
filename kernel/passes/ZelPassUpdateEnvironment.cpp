#include "kernel/passes/ZelPassUpdateEnvironment.h"

#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/passes/EffectPicture.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cmath>
#include <numeric>

using namespace zel;

ZelPassUpdateEnvironment::ZelPassUpdateEnvironment(ZelSupport* support, ZelPassUpdateEnvType type, const char* name)
    : ZelPass(support, name), m_type(type)
{
    if (type == Drawing) UseGraphicsPipe();
}

ZelPassUpdateEnvironment::~ZelPassUpdateEnvironment() = default;

void ZelPassUpdateEnvironment::Execute(ZelFrameData* frame)
{
    l_ZelVisInfiniteEnvironment* const environment = m_support && frame ? frame->GetInfiniteEnvironment() : nullptr;
    ZelVisInfiniteEnvUpdateData* const data = environment ? frame->GetInfiniteEnvUpdateData() : nullptr;
    if (!data) return;
    if (m_type == Geometry) return environment->UpdateFrameData(*frame, *data);
    environment->UpdateFromFrameData(*data);
    if (data->_plane._computePosition) { // the views may have to reach farther than when they were culled
        const list<Zel3DViewpoint>& viewpoints = frame->Get3DViewpointWithEffectList();
        for (int i = 0; i < viewpoints.Count(); ++i)
            viewpoints[i]->CreateViewport(m_support->GetWidth(), m_support->GetHeight(), m_support->GetPixelDensity(),
                                          m_support->GetPixelAspect());
    }
    if (environment->GetPlane()) UpdatePlaneShadows(*environment->GetPlane(), data->_plane, *environment);
}

// --- Shadows on the ground ---

void ZelPassUpdateEnvironment::UpdatePlaneShadows(ZelVisInfinitePlane& plane, const ZelVisInfinitePlaneUpdateData& data,
                                                  l_ZelVisInfiniteEnvironment& environment)
{
    if (!m_support) return;
    if (!m_support->SetContext()) return plane.SetInvalid(); // a later frame tries again
    const ShortMemoryWatch watch;
    ZelFailWhenMemoryIsShort(false, [&] {
        if (plane.UpdateShadows(data))
            for (const auto& shadow : plane._shadows) DrawShadow(plane, *shadow, data._showSpace, environment);
        return true;
    });
    if (watch.HasSeenAny())
        m_light = {}; // it may still have the scene; a later frame tries again
    else
        plane.EndUpdateShadows();
    m_support->UnsetContext();
}

// The scene as the light sees it, in a square around its sphere with room for the blur.
void ZelPassUpdateEnvironment::DrawShadow(ZelVisInfinitePlane& plane, ZelVisInfinitePlaneShadow& shadow, bool showSpace,
                                          l_ZelVisInfiniteEnvironment& environment)
{
    int size = int(shadow._mapSize), height = size;
    const bool ownBuffer = m_support->GetPBufferActivated() && m_support->GivePBuffer(size, height) == S_OK;
    if (!ownBuffer)
        while (size > 1 && float(size) > std::min(m_support->GetWidth(), m_support->GetHeight())) size /= 2;
    const unsigned int blur = std::min(shadow._blurSize * unsigned(size) / shadow._mapSize, unsigned(size) / 4);
    const float ratio = float(size) / float(size - 2 * int(blur)), radius = plane._sceneRadius * ratio;
    const ZelMathPointf& center = plane._sceneCenter;

    if (!m_light) m_light = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    Zel3DViewpoint* const light = m_light.Get();
    const list<ZelRep>& scene = *plane.GetChildren();
    for (int i = 0; i < scene.Count(); ++i) light->AddRep(static_cast<Zel3DRep*>(scene[i]));
    light->SetShowSpace(showSpace);
    light->SetMainViewpoint(1);
    light->SetProjectionType(ZelParallel);
    const ZelMathDirectionf up =
        std::abs(shadow._direction.y) < 0.9f ? ZelMathDirectionf(0, 1, 0) : ZelMathDirectionf();
    light->Set(center + -2 * radius * shadow._direction, shadow._direction, up);
    light->Reframe(float(size), float(size), m_support->GetPixelDensity(), m_support->GetPixelAspect(),
                   Zel3DBoundingSphere(center, radius / 1.05f, 0));

    Zel4x4Matrix turn = light->GetModelToEyeMatrix();
    turn.SetTranslation(ZelMathVectorf(0, 0, 0));
    const float scale = 0.5f / radius;
    const ZelMathVectorf x(scale, 0, 0), y(0, scale, 0), z(0, 0, scale);
    shadow.SetMatrix(Zel4x4Matrix(x, y, z, -scale * ZelMathVectorf(center)) * turn);

    if (ownBuffer) m_support->RendertoPixelBuffer(1);
    m_support->Clear();
    list<ZelViewpoint> viewpoints;
    viewpoints.Append(light);
    constexpr unsigned int facesOnly = 1;
    ZelRef<ZelPixelImage> coverage;
    const bool read = ZelFailWhenMemoryIsShort(false, [&] {
        EffectPicture{*m_support, facesOnly, true, float(size), true}.Draw(viewpoints, [&](ZelDrawRender& render) {
            render.SetRenderMode(ZelRenderGroundShadow);
            render.SetInfiniteEnvironment(&environment);
        });
        coverage = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(size, size, ZelPixelImageGrey));
        return m_support->ReadPixelImage(0, 0, size, size, coverage.Get(), 0) != nullptr;
    });
    if (ownBuffer) m_support->RendertoPixelBuffer(0);
    for (int i = 0; i < scene.Count(); ++i) light->RemoveRep(static_cast<Zel3DRep*>(scene[i]));

    ZelTexturePixelImage& picture = *shadow._material->GetTextureImage();
    int width = 0;
    picture.GetSize(width, height);
    if (width != size || height != size) picture.Modify(size, size, ZelPixelImageRGBA, nullptr, ZelDeallocatePixels(1));
    unsigned char* const pixels = picture.GetPixelsToModify();
    if (!read || !pixels) return plane.Invalid(0, 1); // a later frame tries again
    const ZelVisColor& color = shadow._color;
    SmoothTextureSoft(pixels, coverage->GetPixelsToRead(), size, shadow._blurType, blur, color.red, color.green,
                      color.blue, 0);
}

namespace {
// Along a line, each value becomes the weighted mean of those around it; what lies beyond the ends counts as 0.
void Smooth(const float* from, float* to, int count, int step, const std::vector<float>& weights)
{
    const int reach = int(weights.size()) - 1;
    for (int i = 0; i < count; ++i) {
        float sum = 0;
        for (int k = std::max(i - reach, 0); k <= std::min(i + reach, count - 1); ++k)
            sum += weights[size_t(std::abs(k - i))] * from[k * step];
        to[i * step] = sum;
    }
}

// The same with equal weights, at a cost that doesn't grow with their number.
void Average(const float* from, float* to, int count, int step, int reach)
{
    float sum = 0;
    for (int k = 0; k < std::min(reach, count); ++k) sum += from[k * step];
    for (int i = 0; i < count; ++i) {
        if (i + reach < count) sum += from[(i + reach) * step];
        if (i > reach) sum -= from[(i - reach - 1) * step];
        to[i * step] = sum / float(2 * reach + 1);
    }
}
}

void ZelPassUpdateEnvironment::SmoothTextureSoft(unsigned char* target, const unsigned char* coverage, int size,
                                                 unsigned int blurType, unsigned int blurSize, unsigned int red,
                                                 unsigned int green, unsigned int blue, unsigned int alphaReduction)
{
    if (!target || !coverage || size < 1) return;
    const size_t count = size_t(size) * size_t(size);
    m_smoothing.resize(2 * count);
    float *from = m_smoothing.data(), *to = from + count;
    std::transform(coverage, coverage + count, from,
                   [=](unsigned char value) { return value == 255 ? 0.f : float(255 - alphaReduction); });

    std::vector<float> weights; // from the middle on
    for (unsigned int i = 0; blurType != 0 && i <= blurSize; ++i) {
        const float part = float(blurSize + 1 - i) / float(blurSize + 1);
        weights.push_back(blurType == 2 ? part * part : part);
    }
    const float whole = 2 * std::accumulate(weights.begin(), weights.end(), 0.f) - 1;
    for (float& weight : weights) weight /= whole;
    for (const bool rows : {true, false}) {
        if (blurSize == 0) break;
        for (int i = 0; i < size; ++i) {
            const int first = rows ? i * size : i, step = rows ? 1 : size;
            if (weights.empty())
                Average(from + first, to + first, size, step, int(blurSize));
            else
                Smooth(from + first, to + first, size, step, weights);
        }
        std::swap(from, to);
    }

    constexpr float rounding = 0.01f; // full shadow stays full
    for (size_t i = 0; i < count; ++i) {
        const unsigned int texel[] = {red, green, blue, unsigned(from[i] + rounding)};
        std::copy_n(texel, 4, target + 4 * i);
    }
}

#include "kernel/passes/ZelPassShadowMap.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/effects/ZelLightViewFitting.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelShadowMappingTrace.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/render/Zel3DBoundingBoxRender.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <algorithm>
#include <memory>

namespace {
constexpr unsigned int passModes = 0xFFFF; // of the view mode; the bits above stay as they are
constexpr unsigned int castersMode = ZelViewFaces | ZelViewMaterials; // whatever the window shows meanwhile
constexpr ZelVisShadowVersion showsMap{0}, hardware{4}, blended{5};

void ReplaceViewMode(ZelRender& render, unsigned int mode)
{
    render.SetViewModeWord((render.GetViewModeWord() & ~passModes) | mode);
}

bool IsAtEye(Zel3DLightSourceRep* light)
{
    ZelLightSourceMode mode = ZelLightInScene;
    if (light) light->GetMode(mode);
    return mode == ZelLightAtEye;
}

// Multiplies the matrices of the bags from the rep up to the scene. False when it isn't part of that.
bool FindWayToScene(const ZelRep& rep, const ZelRep& scene, Zel4x4Matrix& toScene)
{
    if (&rep == &scene) return true;
    for (int i = 0; const ZelRep* const parent = rep.GetRepParents(i); ++i) {
        if (!FindWayToScene(*parent, scene, toScene)) continue;
        const auto* const bag = dynamic_cast<const Zel3DBagRep*>(parent);
        if (bag && bag->GetMatrix()) toScene = *bag->GetMatrix() * toScene;
        return true;
    }
    return false;
}

Zel3DLightSourceRep PlaceInScene(Zel3DLightSourceRep& light, const Zel3DViewpoint& camera, const ZelRep& scene)
{
    Zel4x4Matrix toScene;
    if (IsAtEye(&light))
        toScene = camera.GetEyeToModelMatrix();
    else
        FindWayToScene(light, scene, toScene);
    ZelMathPointf position;
    ZelMathDirectionf direction;
    light.GetLocationParameters(position, direction);
    Zel3DLightSourceRep placed(light);
    placed.SetLocationParameters(toScene * position, toScene * direction);
    return placed;
}

ZelRef<Zel3DViewpoint> MakeLightView(Zel3DLightSourceRep& light, Zel3DViewpoint& camera, Zel3DBagRepWithBox& casters)
{
    auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    view->SetDisplayListPool(camera.GetDisplayListPool()); // which keeps their memory for the next frame
    view->SetMainViewpoint(1);
    view->SetViewer(camera.GetVizViewer());
    view->SetShowSpace(camera.IsShowSpace());
    view->AddRep(&casters);
    ZelLightSourceType type;
    light.GetType(type);
    if (type == ZelDirectionalLight) view->SetProjectionType(ZelParallel);
    return view;
}

// Kept pictures leave out what may move over them, and the shadow that it would leave behind.
class StayingCastersRender : public ZelCullingRender {
public:
    explicit StayingCastersRender(const ZelSupport& support) : ZelCullingRender(support) { SetContentLevel(-1); }
    int FilterRepresentation(ZelRep& rep) override
    {
        return rep.CollectsPath() || ZelCullingRender::FilterRepresentation(rep);
    }
};

class IntoPixelBuffer {
public:
    explicit IntoPixelBuffer(ZelSupport* support) : m_support(support) // null: into the window
    {
        if (m_support) m_support->RendertoPixelBuffer(1);
    }
    ~IntoPixelBuffer()
    {
        if (m_support) m_support->RendertoPixelBuffer(0);
    }
    IntoPixelBuffer(const IntoPixelBuffer&) = delete;
    IntoPixelBuffer& operator=(const IntoPixelBuffer&) = delete;

private:
    ZelSupport* const m_support;
};

class MapRendering {
public:
    explicit MapRendering(ZelSupport& support) : m_support(support) { m_support.BeginShadowMapRendering(); }
    ~MapRendering() { m_support.EndShadowMapRendering(); }
    MapRendering(const MapRendering&) = delete;
    MapRendering& operator=(const MapRendering&) = delete;

private:
    ZelSupport& m_support;
};
}

ZelPassShadowMap::ZelPassShadowMap(ZelSupport* support, const char* name, int lightIndex)
    : ZelPass(support, name), m_lightIndex(lightIndex)
{
    UseGraphicsPipe();
}

ZelDataShadowMapping* ZelPassShadowMap::GetData(ZelFrameData* frame) const
{
    if (!frame) return nullptr;
    const list<ZelDataShadowMapping>& data = frame->GetShadowDataList();
    return m_lightIndex >= 0 && m_lightIndex < data.Count() ? data[m_lightIndex] : nullptr;
}

bool ZelPassShadowMap::IsOutOfDate(ZelDataShadowMapping& data) const
{
    Zel3DBagRepWithBox* const casters = m_support->GetShadowingRep();
    return data.GetLightModificationFlag() || IsAtEye(data.GetLightSource()) ||
           m_support->GetShadowVersion() == showsMap ||
           m_support->GetLightViewFitting() == ZelFitLightViewToVisibleBox ||
           (casters && casters->GetChangeCount() != data.GetSceneChangeCount()) ||
           (!data.GetShadowTextureToModify() && !data.GetNothingInLightFlag());
}

void ZelPassShadowMap::Execute(ZelFrameData* frame)
{
    ZelDataShadowMapping* const data = m_support ? GetData(frame) : nullptr;
    if (!data) return;
    if (IsOutOfDate(*data)) {
        // Without a map the work stays due: the light's place isn't recorded.
        if (m_support->IsFrontBuffer() || !m_support->GetShadowOnFlag()) return;
        if (!ComputeMaps(*data, *frame)) return;
    }
    UpdateLightShadowData(data);
}

// One for all views, unless the light goes along with the eye.
bool ZelPassShadowMap::ComputeMaps(ZelDataShadowMapping& data, ZelFrameData& frame)
{
    const list<Zel3DViewpoint>& cameras = frame.Get3DViewpointWithEffectList();
    const int count = IsAtEye(data.GetLightSource()) ? cameras.Count() : std::min(cameras.Count(), 1);
    for (int i = 0; i < count; ++i)
        if (!ComputeMap(*cameras[i], data.GetForView(i), frame)) return false;
    return count > 0;
}

void ZelPassShadowMap::UpdateLightShadowData(ZelDataShadowMapping* data)
{
    if (!data || !m_support || !data->GetLightSource()) return;
    data->RecordLightPosition();
    m_support->UpdateLightShadowData(data);
}

// --- The map ---

int ZelPassShadowMap::TryPBuffer(int& size)
{
    if (!m_support) return 0;
    int width = m_support->GetShadowMapSize(), height = width;
    size = width;
    if (!m_support->GetPBufferActivated() || m_support->GivePBuffer(width, height) != S_OK) return 0;
    size = width;
    return 1;
}

void ZelPassShadowMap::UpdateTexture(int size, ZelDataShadowMapping* data)
{
    if (!data || !m_support) return;
    if (ZelVisuTexture* const texture = data->GetShadowTextureToModify()) {
        int width, height;
        texture->GetDimension(width, height);
        if (width != size) texture->SetDimension(size, size);
        return;
    }
    const ZelVisShadowVersion version = m_support->GetShadowVersion();
    const bool compared = version == hardware || version == blended;
    const auto texture = ZelRef<ZelVisuTexture>::Take(ZelVisualizationScheduler::GetContextManager()->CreateVisuTexture(
        size, size, compared ? ZelTextureDepth : ZelTextureDepthAsPixels));
    if (!texture) return;
    ZelVisuTextureParameters parameters;
    const bool border = compared || ZelVisuTexture::_s_textureClampAbilityFlag == 1;
    for (const ZelComposanteName component : {ZelTextureS, ZelTextureT})
        parameters.SetTextureWrapping(component, border ? ZelTextureBorder : ZelTextureClamp);
    const ZelTextureFilter filter = compared ? ZelTextureLinear : ZelTextureNearest;
    parameters.SetTextureFilter(filter, filter);
    parameters.SetZMapFlag(1);
    texture->SetTextureParameters(parameters);
    if (!compared) {
        texture->SetReadFormat(ZelTextureDepth);
        texture->SetStoreInRamFlag(ZelVisuTexture::_s_depthTextureAbilityFlag != 1);
    }
    data->SetShadowTexture(texture.Get());
}

void ZelPassShadowMap::UpdateBoundingBox(Zel3DViewpoint* viewpoint)
{
    Zel3DBagRepWithBox* const casters = m_support ? m_support->GetShadowingRep() : nullptr;
    if (!viewpoint || !casters || casters->GetBoundingBox()) return;
    Zel3DBoundingBoxRender render(*m_support, ZelMathTransformation());
    ReplaceViewMode(render, castersMode);
    render.SetShowSpace(viewpoint->IsShowSpace());
    render.DisableDynamicElements();
    render.DisableMarkerElements();
    render.DisableLineicElements();
    casters->Draw(render, 1);
    ZelMathPointf min, max;
    if (render.GetBoundingBox(min, max) != S_OK) return;
    const float box[] = {min.x, min.y, min.z, max.x, max.y, max.z};
    casters->SetBoundingBox(box);
}

// Everything counts, however small it is on the camera's picture.
list<ZelViewpoint> ZelPassShadowMap::CullViewpoint(ZelViewpoint* viewpoint, float size)
{
    list<ZelViewpoint> viewpoints;
    if (!viewpoint || !m_support) return viewpoints;
    viewpoints.Append(viewpoint);
    const std::unique_ptr<ZelCullingRender> render(
        m_support->GetSpritesActivation() ? new StayingCastersRender(*m_support) : m_support->CreateCullingRender());
    if (render) {
        ReplaceViewMode(*render, castersMode);
        render->ShowEveryDetail();
        render->DisableDynamicElements();
        render->DisableMarkerElements();
        render->DisableLineicElements();
        render->SetWidthAndHeight(size, size);
        m_support->DrawWithRender(*render, viewpoints);
    }
    return viewpoints;
}

bool ZelPassShadowMap::ComputeShadowDepthMap(Zel3DViewpoint* camera, ZelFrameData* frame)
{
    ZelDataShadowMapping* const data = GetData(frame);
    return camera && data && ComputeMap(*camera, *data, *frame);
}

bool ZelPassShadowMap::ComputeMap(Zel3DViewpoint& camera, ZelDataShadowMapping& data, ZelFrameData& frame)
{
    Zel3DLightSourceRep* const source = data.GetLightSource();
    Zel3DBagRepWithBox* const casters = m_support ? m_support->GetShadowingRep() : nullptr;
    if (!source || !casters || !m_support->SetContext()) return false;

    if (ShowsShadowFits()) data.CreateShadowMappingDebugRep();
    const float width = m_support->GetWidth(), height = m_support->GetHeight();
    const float aspect = m_support->GetPixelAspect(), density = m_support->GetPixelDensity();
    int size = 0;
    bool isDone = false;
    const int ownBuffer = TryPBuffer(size);
    if (!ownBuffer)
        while (size > 0 && (float(size) > width || float(size) > height)) size /= 2;
    if (size > 0) {
        m_support->SetViewportSize(size, size);
        UpdateBoundingBox(&camera);

        const ZelRef<Zel3DViewpoint> light = MakeLightView(*source, camera, *casters);
        Zel3DLightSourceRep placed = PlaceInScene(*source, camera, *casters);
        SetLightView(float(size), aspect, density, light.Get(), &placed);
        const unsigned changeCount = casters->GetChangeCount(); // above 0, since the scene has come
        data.SetSceneChangeCount(0);                            // the map stays due until it is whole
        list<ZelViewpoint> culled = CullViewpoint(light.Get(), float(size));

        if (FitLightView(float(size), width, height, aspect, density, light.Get(), &camera, &data, casters,
                         m_support->GetLightViewFitting())) {
            data.SetNothingInLightFlag(0);
            if (ShowsShadowFits()) {
                ZelMathPointf corners[8];
                light->GetAbsoluteFrustum(corners, float(size), float(size), 0, aspect);
                CreateBox(corners, nullptr, 0, data.GetShadowMappingDebugRep());
            }
            UpdateTexture(size, &data);
            const IntoPixelBuffer scope(ownBuffer ? m_support : nullptr);
            isDone = DrawMap(*light, data, frame, size);
        } else {
            data.SetNothingInLightFlag(1);
            isDone = true;
        }
        if (isDone) data.SetSceneChangeCount(changeCount);
        m_support->ResetDL(culled);
        light->RemoveRep(casters);
    }
    m_support->UnsetContext();
    return isDone;
}

bool ZelPassShadowMap::DrawMap(Zel3DViewpoint& light, ZelDataShadowMapping& data, ZelFrameData& frame, int size)
{
    if (!data.GetShadowTextureToModify() || !m_support->SetContext()) return false;
    Zel4x4Matrix projection;
    light.ComputeProjectionMatrix(float(size), float(size), m_support->GetPixelAspect(), projection);
    data.SetProjectionMatrix(projection);
    data.SetModelviewMatrix(light.GetModelToEyeMatrix());
    data.SetOrigin(light.GetOrigin());

    const MapRendering scope(*m_support);
    m_support->Clear(ZelSupport::ClearAll);
    ZelLightSourceType type;
    data.GetLightSource()->GetType(type);
    if (type == ZelSpotLight) {
        float cutOff, parameter;
        data.GetLightSource()->GetSpotLightParameters(cutOff, parameter);
        m_support->PrepareSpotShadowMap(cutOff, light.GetNearPlane(), projection);
    }
    if (const std::unique_ptr<ZelDrawRender> render{m_support->CreateDrawingRender()}) {
        ReplaceViewMode(*render, 1);
        render->SetWidthAndHeight(float(size), float(size));
        render->SetRenderMode(ZelRenderDepth);
        render->SetShadowMappingDataList(frame.GetShadowDataList());
        list<ZelViewpoint> viewpoints;
        viewpoints.Append(&light);
        m_support->DrawWithRender(*render, viewpoints);
    }
    m_support->GrabZToTexture(0, 0, size, size, data.GetShadowTextureToModify());
    m_support->ClearStencil(1);
    m_support->UnsetContext();
    return true;
}

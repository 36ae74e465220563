#include "kernel/passes/ZelPassAdvancedEffetOnTexture.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "kernel/passes/EffectPicture.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelAllocationMode.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <utility>

using namespace zel;

ZelPassAdvancedEffetOnTexture::ZelPassAdvancedEffetOnTexture(const char* textureName, const char* effectFileName,
                                                             unsigned int passCount, ZelSupport* support,
                                                             const char* name)
    : ZelPass(support, name), m_passCount(std::clamp(passCount, 1u, 100u)), m_textureName(textureName),
      m_effectFileName(effectFileName), m_screenViewpoint(ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint))
{
    ZelVisInfiniteEnvMaterialsManager::Instanciate();
    UseGraphicsPipe();
    LockSupport();
    m_screenViewpoint->SetProjectionType(ZelParallel);
}

ZelPassAdvancedEffetOnTexture::~ZelPassAdvancedEffetOnTexture()
{
    UpdateInternalData(0, 0);
    m_advancedMaterial = {};
    ZelVisInfiniteEnvMaterialsManager::Release();
}

void ZelPassAdvancedEffetOnTexture::LoadAdvancedMaterial()
{
    if (!m_advancedMaterial)
        m_advancedMaterial = UseRef<ZelGraphicMaterial>::Take(
            ZelVisInfiniteEnvMaterialsManager::Get()->GetShaderMaterial(m_effectFileName, 1));
}

ZelGraphicMaterial* ZelPassAdvancedEffetOnTexture::GetAdvancedMaterial()
{
    LoadAdvancedMaterial();
    return m_advancedMaterial.Get();
}

void ZelPassAdvancedEffetOnTexture::UpdateInternalData(int width, int height)
{
    if (width == m_internalWidth && height == m_internalHeight) return;
    m_internalWidth = m_internalHeight = 0; // until all is there
    if (m_screenRep) {
        m_screenViewpoint->RemoveRep(m_screenRep);
        std::exchange(m_screenRep, nullptr)->Destroy();
    }
    if (width <= 0 || height <= 0) return;

    const ShortMemoryWatch watch;
    const auto w = float(width), h = float(height);
    const float corners[] = {0, 0, 0, w, 0, 0, w, h, 0, 0, h, 0}, normal[] = {0, 0, 1};
    const float pixels[] = {0, 0, w, 0, w, h, 0, h};
    const int strip[] = {0, 3, 9, 6}, stripSize = 4;
    ZelPrimitivePtr<Zel3DFaceGP> face(new Zel3DPlanarFaceGP(corners, 12, normal, nullptr, 0, strip, 1, &stripSize,
                                                            nullptr, 0, nullptr, pixels, 2,
                                                            ZelCopyVertices | ZelCopyNormals | ZelCopyTextures));
    ZelGraphicAttributeSet attributes;
    attributes.SetGeometryKind(ZelKindSkin);
    attributes.SetColorRGBA(255, 255, 255, 255);
    m_screenRep = new ZelSurfacicRep;
    m_screenRep->SetGraphicAttributes(attributes);
    auto look = std::make_unique<ZelGraphicAttributeSet>(attributes);
    m_screenRep->AddGeomFace(face.release(), look.release());
    m_screenRep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(w / 2, h / 2, 0), std::hypot(w, h) / 2, 0));
    if (m_advancedMaterial) {
        m_screenRep->SetGraphicMaterial(m_advancedMaterial.Get());
        m_screenRep->SetMaterialInheritance(1);
        m_screenRep->SetIsValidTC(1);
    }
    m_screenViewpoint->Set({w / 2, h / 2, 1}, {0, 0, -1}, {0, 1, 0});
    m_screenViewpoint->SetZoom(2 / h);
    m_screenViewpoint->AddRep(m_screenRep);
    if (watch.HasSeenAny()) throw std::bad_alloc(); // the face may be empty
    m_internalWidth = width;
    m_internalHeight = height;
}

// --- The run ---

ZelDrawRender* ZelPassAdvancedEffetOnTexture::CreateDrawRender(ZelFrameData*)
{
    ZelDrawRender* const render = m_support ? m_support->CreateDrawingRender() : nullptr;
    if (render) render->SetRenderMode(ZelRenderEffectOnTexture);
    return render;
}

void ZelPassAdvancedEffetOnTexture::FillListViewpoint(list<ZelViewpoint>& viewpoints, ZelFrameData*)
{
    viewpoints.Append(m_screenViewpoint.Get());
    m_screenViewpoint->AddRef();
}

void ZelPassAdvancedEffetOnTexture::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame || !GetAdvancedMaterial()) return;
    ZelVisuTexture* named = nullptr;
    frame->GetVisuTexture(m_textureName, named);
    const auto texture = ZelRef<ZelVisuTexture>::Take(named);
    if (!texture) return;
    int width, height;
    texture->GetDimension(width, height);
    UpdateInternalData(width, height);
    if (!m_support->GetVisuContext() || !m_support->SetContext()) return;

    OwnViewpoints viewpoints;
    FillListViewpoint(viewpoints, frame);
    constexpr unsigned int facesWithMaterials = 9;
    const EffectPicture picture{*m_support, facesWithMaterials};
    picture.Walk(viewpoints, std::unique_ptr<ZelCullingRender>(m_support->CreateCullingRender()).get());
    if (const std::unique_ptr<ZelDrawRender> render{CreateDrawRender(frame)}) {
        texture->DeclareToCGFx("advancedEffectOnTexture", m_support->GetVisuContext());
        for (unsigned int i = 0; i < m_passCount; ++i) {
            BeginDrawPass(int(i), frame);
            picture.Replay(viewpoints, *render);
            EffectPicture::CopyTo(*texture, *m_support);
        }
        texture->RemoveFromCGFx();
    }
    m_support->ResetDL(viewpoints);
    frame->RemoveVisuTexture(m_textureName);
    m_support->UnsetContext();
}

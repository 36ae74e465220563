#include "kernel/effects/l_Zel3DMirroring.h"

#include "kernel/effects/Zel3DMirroringRender.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>

using namespace zel;

l_Zel3DMirroring::l_Zel3DMirroring() = default;
l_Zel3DMirroring::~l_Zel3DMirroring() = default;

int l_Zel3DMirroring::Update(Zel3DViewpoint* viewpoint, l_ZelVisInfiniteEnvironment* environment)
{
    if (!viewpoint || m_filled) return int(m_mirrors.size());
    m_maxBlurPasses = 0;
    if (!m_fastUpdate) {
        m_lights.reset(new Zel3DBagRep);
        Zel3DMirroringRender render(ZelSupport::GetPlain(), m_mirrors, *m_lights);
        render.SetContentLevel(-1);      // light scenes stay light
        render.DisableMain3DHighlight(); // it shows again what the scene has
        list<ZelViewpoint> viewpoints;
        viewpoints.Append(viewpoint);
        render.ZelRepRender::Draw(viewpoints, 0, 0);
    }
    if (environment && environment->GetMirrorData()) {
        m_ground = ZelRef<Zel3DMirrorData>::Share(environment->GetMirrorData());
        m_mirrors.push_back(m_ground);
    }
    if (!m_mirrors.empty()) MakeSurfaces();
    m_filled = true; // else memory was short, and the next frame begins anew
    return int(m_mirrors.size());
}

// In opaque white, whatever their own look is.
void l_Zel3DMirroring::MakeSurfaces()
{
    constexpr unsigned int forcesColor = 4, forcesTransparency = 4096;
    m_surfaces.reset(new Zel3DBagRep);
    for (const bool blurred : {false, true})
        for (const auto& mirror : m_mirrors) {
            const int passes = mirror->IsBlurred();
            if (!mirror->GetPath() || (passes != 0) != blurred) continue;
            m_hasBlurred |= blurred;
            m_maxBlurPasses = std::max(m_maxBlurPasses, std::min(passes, 255));
            ZelOwned<ZelVizBasePathElementRep> surface(new ZelVizBasePathElementRep(mirror->GetPath(), 0));
            m_surfaces->AddChild(*surface);
            static_cast<void>(surface.release());
        }
    m_surfaces->SetColor(255);
    m_surfaces->SetColorRGBA(255, 255, 255, 255);
    m_surfaces->SetInheritanceMode(forcesColor | forcesTransparency);
}

// --- Views ---

Zel3DViewpoint* l_Zel3DMirroring::CreateMirrorViewpoint(const Zel3DViewpoint& viewpoint) const
{
    if (!m_surfaces) return nullptr;
    const list<ZelRep>& paths = *m_surfaces->GetChildren(); // that to the ground moves with it
    for (int i = 0; i < paths.Count(); ++i) static_cast<ZelVizBasePathElementRep&>(*paths[i]).FollowPath();
    auto surfaces = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(viewpoint));
    surfaces->AddRep(m_surfaces.get());
    return surfaces.Detach();
}

Zel3DViewpoint* l_Zel3DMirroring::CreateMirroredViewpoint(const Zel3DViewpoint& viewpoint) const
{
    const Zel3DMirrorData* const mirror = GetCurrent();
    return mirror ? mirror->CreateMirrorViewpoint(viewpoint, m_lights.get()) : nullptr;
}

// --- The current mirror ---

// The number's bits, spread over those of the mask from the lowest on.
unsigned int l_Zel3DMirroring::GetStencilID(unsigned int id) const
{
    unsigned int value = 0;
    for (unsigned int bits = m_stencilMask; bits && id; bits &= bits - 1, id >>= 1)
        if (id & 1) value |= bits & (~bits + 1);
    return id ? 0 : value; // none for those beyond the last
}

unsigned int l_Zel3DMirroring::GetStencilID(const Zel3DMirrorGP& surface) const
{
    for (size_t i = 0; i < m_mirrors.size(); ++i)
        if (m_mirrors[i]->IsLinkToGP(&surface)) return GetStencilID(unsigned(i) + 1);
    return 0;
}

unsigned int l_Zel3DMirroring::GetStencilID(const Zel3DMirrorGP& surface, const Zel4x4Matrix& place) const
{
    for (size_t i = 0; i < m_mirrors.size(); ++i)
        if (m_mirrors[i]->IsLinkToGP(&surface) && m_mirrors[i]->IsAt(place)) return GetStencilID(unsigned(i) + 1);
    return GetStencilID(surface);
}

void l_Zel3DMirroring::GetCurrentClippingPlane(ZelMathPointf& point, ZelMathVectorf& normal) const
{
    const Zel3DMirrorData* const mirror = GetCurrent();
    if (!mirror) return;
    point = mirror->GetPlanePoint();
    normal = mirror->GetPlaneNormal();
}

const Zel4x4Matrix& l_Zel3DMirroring::GetInverseTransfoMatrix() const
{
    static const Zel4x4Matrix identity;
    const Zel3DMirrorData* const mirror = GetCurrent();
    return mirror ? mirror->GetInverseTransformation() : identity;
}

// --- Blurred mirrors ---

void l_Zel3DMirroring::SetAdvancedMaterial(ZelGraphicMaterial* material)
{
    m_advancedMaterial = UseRef<ZelGraphicMaterial>::Share(material);
    if (!m_surfaces) return;
    m_surfaces->SetGraphicMaterial(material);
    m_surfaces->SetMaterialInheritance(material != nullptr);
    if (material) m_surfaces->SetIsValidTC(1);
}

int l_Zel3DMirroring::UpdateAdvancedMaterial(Zel3DMirrorGP& surface) const
{
    return m_advancedMaterial && surface.GetBlurringLevel() != 0 && m_blurPass < surface.GetBlurringNumPass();
}

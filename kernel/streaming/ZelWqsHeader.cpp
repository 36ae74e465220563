#include "kernel/streaming/ZelWqsHeader.h"

#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"

#include <cmath>
#include <cstring>

using namespace zel;

ZelWqsHeader::ZelWqsHeader() = default;
ZelWqsHeader::~ZelWqsHeader() = default;

// --- Accuracy ---

WqsAccuracy WqsAccuracy::OfSession()
{
    WqsAccuracy now;
    now.mode3D = ZelGet3DAccuracyMode();
    now.first3D = now.mode3D == 0 ? ZelGet3DProportionnalAccuracy() : ZelGet3DFixedAccuracy();
    now.second3D = ZelGet3DCurveAccuracy();
    now.mode2D = ZelGet2DAccuracyMode();
    now.sag2D = now.mode2D == 0 ? ZelGet2DProportionnalAccuracy() : ZelGet2DFixedAccuracy();
    now.wireGaps = ZelGetEnv("ZelTessWYSIWYG") != nullptr;
    now.edgeSmoothness = ZelGetEnv("ZelVisEdgeSmoothness") != nullptr;
    return now;
}

HRESULT CompareWqsHeaderWithSession(const ZelWqsHeader* header)
{
    constexpr int comparedSince = 1101220, modesSince = 1101330;
    constexpr float tolerance = 1e-4f;
    if (!header || header->GetVersionNumber() < comparedSince) return E_FAIL;
    const WqsAccuracy now = WqsAccuracy::OfSession(), then = header->GetAccuracy();
    if (now.mode3D != then.mode3D || now.mode2D != then.mode2D) return E_FAIL;
    if (header->GetVersionNumber() >= modesSince &&
        (now.wireGaps != then.wireGaps || now.edgeSmoothness != then.edgeSmoothness))
        return E_FAIL;
    const auto differs = [](int mode, float a, float b) {
        return (mode == 0 || mode == 1) && !(double(std::abs(a - b)) <= double(tolerance));
    };
    const bool matches =
        !differs(then.mode3D, then.first3D, now.first3D) && !differs(then.mode2D, then.sag2D, now.sag2D);
    return matches ? S_OK : E_FAIL;
}

void ZelWqsHeader::Get3DSagInformations(int& mode, float& first, float& second) const
{
    mode = m_accuracy.mode3D, first = m_accuracy.first3D, second = m_accuracy.second3D;
}

void ZelWqsHeader::Get2DSagInformations(int& mode, float& sag) const
{
    mode = m_accuracy.mode2D, sag = m_accuracy.sag2D;
}

// --- Comment, lights, viewpoint ---

char* ZelWqsHeader::GetComment() const
{
    if (!m_comment) return nullptr;
    auto* copy = new char[m_comment->size() + 1];
    std::memcpy(copy, m_comment->c_str(), m_comment->size() + 1);
    return copy;
}

void ZelWqsHeader::SetLightSources(Zel3DLightSourceRep* const* lights, int n)
{
    if (n < 1 || !lights) return;
    std::vector<ZelOwned<Zel3DLightSourceRep>> copies; // before the stored ones end: they may be the given ones
    for (int i = 0; i < n; ++i)
        if (lights[i]) copies.emplace_back(new Zel3DLightSourceRep(*lights[i]));
    m_lights = std::move(copies);
}

void ZelWqsHeader::GetLightSources(Zel3DLightSourceRep**& lights, int& n) const
{
    n = int(m_lights.size());
    lights = n ? new Zel3DLightSourceRep*[size_t(n)] : nullptr;
    for (int i = 0; i < n; ++i) lights[i] = new Zel3DLightSourceRep(*m_lights[size_t(i)]);
}

void ZelWqsHeader::SetViewpoint(const Zel3DViewpoint* viewpoint)
{
    if (!viewpoint) return;
    m_viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*viewpoint));
    // Surroundings may impose their gravity, and aren't in the file.
    const auto own = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*viewpoint));
    l_ZelVisInfiniteEnvironment::GiveOwnView(*viewpoint, *own);
    m_viewpoint->SetGravityMode(own->GetGravityMode());
    m_viewpoint->SetGravityDirection(own->GetGravityDirection());
}

Zel3DViewpoint* ZelWqsHeader::GetViewpoint() const { return m_viewpoint ? new Zel3DViewpoint(*m_viewpoint) : nullptr; }

// --- The scene ---

void ZelWqsHeader::SetRep(ZelRep* rep)
{
    m_rep = ZelRef<ZelRepWeakRef>::Take(rep ? rep->GetRepWeakRef() : nullptr);
    ComputeBoundingBox();
    ComputeScaleFactor();
}

int ZelWqsHeader::ComputeBoundingBox()
{
    ZelRep* const rep = m_rep ? m_rep->GiveRep() : nullptr;
    if (!rep) return 0;
    ComputeBoundingBoxFromRep(ZelSupport::GetPlain(), *rep, m_min, m_max);
    return 1;
}

void ZelWqsHeader::GetBoundingBox(ZelMathPointf& min, ZelMathPointf& max) const
{
    min = m_min;
    max = m_max;
}

HRESULT ZelWqsHeader::ComputeScaleFactor()
{
    m_scaleFactor = 0;
    return RecursiveComputeScaleFactor(m_rep ? m_rep->GiveRep() : nullptr);
}

HRESULT ZelWqsHeader::RecursiveComputeScaleFactor(ZelRep* rep)
{
    if (!rep) return E_FAIL;
    if (rep->IsAKindOf(Zel3DBagRepWithToleranceScale::MetaObject())) {
        const float scale = static_cast<const Zel3DBagRepWithToleranceScale*>(rep)->GetToleranceScale();
        if (m_scaleFactor != 0 && m_scaleFactor != scale) {
            m_scaleFactor = -1;
            return S_FALSE;
        }
        m_scaleFactor = scale;
    }
    const list<ZelRep>* children = rep->GetChildren();
    for (int i = 0; children && i < children->Count(); ++i)
        if ((*children)[i] && RecursiveComputeScaleFactor((*children)[i]) == S_FALSE) return S_FALSE;
    return S_OK;
}

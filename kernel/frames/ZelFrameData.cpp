#include "kernel/frames/ZelFrameData.h"

#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/effects/l_ZelVisAdvancedHighlight.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/gpu/ZelVisuTextureManager.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

struct ZelFrameData::PassData {
    ZelVizTimerInteraction timer;
    ZelVizDuration duration{nullptr};
    bool hasDuration = false;
    int begun = 0, ended = 0; // passes of a container
};

struct ZelFrameData::NamedTexture {
    ZelString name;
    ZelRef<ZelVisuTexture> texture;
};

namespace {
std::atomic<int> s_frameCounter;

template<class T> void ReleaseAll(list<T>& items)
{
    for (int i = 0; i < items.Count(); ++i) items[i]->Release();
    items.Empty();
}
}

ZelFrameData::ZelFrameData() : m_frameID(++s_frameCounter) {}

ZelFrameData::~ZelFrameData()
{
    ReleaseAll(m_effectViewpoints);
    ReleaseAll(m_mainViewpoints);
    ReleaseAll(m_shadowData);
}

// --- Viewpoints ---

void ZelFrameData::SetMainViewpointList(const list<ZelViewpoint>& viewpoints)
{
    std::vector<ZelRef<ZelViewpoint>> made; // owns the clones until the lists are whole
    list<ZelViewpoint> clones;
    list<Zel3DViewpoint> withEffects;
    for (int i = 0; i < viewpoints.Count(); ++i) {
        if (!viewpoints[i]) continue;
        ZelViewpoint* const clone = viewpoints[i]->FullClone();
        if (!clone) continue;
        viewpoints[i]->SetShown();
        made.push_back(ZelRef<ZelViewpoint>::Take(clone));
        clones.Append(clone);
        if (!viewpoints[i]->Is3D()) continue;
        auto* clone3D = static_cast<Zel3DViewpoint*>(clone);
        if (static_cast<Zel3DViewpoint*>(viewpoints[i])->IsMainViewpoint()) withEffects.Append(clone3D);
    }
    for (int i = 0; i < withEffects.Count(); ++i) withEffects[i]->AddRef();
    for (auto& clone : made) clone.Detach();
    std::swap(m_mainViewpoints, clones);
    std::swap(m_effectViewpoints, withEffects);
    ReleaseAll(withEffects); // last: the given list may be the one of this frame
    ReleaseAll(clones);
}

// --- Shadows ---

void ZelFrameData::ResetShadowData() { ReleaseAll(m_shadowData); }

void ZelFrameData::AddShadowData(ZelDataShadowMapping* data)
{
    if (!data || m_shadowData.Locate(data) >= 0) return;
    m_shadowData.Append(data);
    data->AddRef();
}

// --- Effects ---

void ZelFrameData::SetAlgorithm(ZelPassContainerGeneral* root)
{
    m_algorithm = ZelRef<ZelPassContainerGeneral>::Share(root);
}
void ZelFrameData::SetMirroring(l_Zel3DMirroring* mirroring)
{
    m_mirroring = ZelRef<l_Zel3DMirroring>::Share(mirroring);
}
void ZelFrameData::SetInfiniteEnvironment(l_ZelVisInfiniteEnvironment* environment)
{
    m_environment = ZelRef<l_ZelVisInfiniteEnvironment>::Share(environment);
    if (!m_environmentUpdate) m_environmentUpdate = std::make_unique<ZelVisInfiniteEnvUpdateData>();
}
void ZelFrameData::SetAdvancedHighlight(l_ZelVisAdvancedHighlight* highlight)
{
    m_highlight = ZelRef<l_ZelVisAdvancedHighlight>::Share(highlight);
}

void ZelFrameData::SetDynamicMode(int on, const ZelVisDynamicRenderingQualityData& quality)
{
    m_dynamicMode = on != 0;
    m_dynamicQuality = quality;
}

// --- What passes leave ---

ZelFrameData::PassData& ZelFrameData::GetPassData(int id)
{
    if (size_t(id) >= m_passData.size()) m_passData.resize(size_t(id) + 1);
    std::unique_ptr<PassData>& data = m_passData[size_t(id)];
    if (!data) data = std::make_unique<PassData>();
    return *data;
}

const ZelFrameData::PassData* ZelFrameData::FindPassData(int id) const
{
    return size_t(id) < m_passData.size() ? m_passData[size_t(id)].get() : nullptr;
}

void ZelFrameData::SetVizDuration(const ZelVizDuration& duration, int id)
{
    std::scoped_lock lock(m_mutex);
    PassData& data = GetPassData(id);
    data.duration = duration;
    data.hasDuration = true;
}

HRESULT ZelFrameData::GetVizDuration(ZelVizDuration& duration, int id)
{
    std::scoped_lock lock(m_mutex);
    const PassData* data = FindPassData(id);
    if (!data || !data->hasDuration) return E_FAIL;
    duration = data->duration;
    return S_OK;
}

void ZelFrameData::GetTimer(ZelVizTimerInteraction** timer, int id)
{
    if (!timer) return;
    std::scoped_lock lock(m_mutex);
    *timer = &GetPassData(id).timer;
}

void ZelFrameData::SetNbBegunChildren(int count, int id)
{
    std::scoped_lock lock(m_mutex);
    GetPassData(id).begun = count;
}

HRESULT ZelFrameData::GetNbBegunChildren(int& count, int id)
{
    std::scoped_lock lock(m_mutex);
    const PassData* data = FindPassData(id);
    if (!data) return E_FAIL;
    count = data->begun;
    return S_OK;
}

void ZelFrameData::SetNbEndedChildren(int count, int id)
{
    std::scoped_lock lock(m_mutex);
    GetPassData(id).ended = count;
}

HRESULT ZelFrameData::GetNbEndedChildren(int& count, int id)
{
    std::scoped_lock lock(m_mutex);
    const PassData* data = FindPassData(id);
    if (!data) return E_FAIL;
    count = data->ended;
    return S_OK;
}

// --- Textures ---

void ZelFrameData::AddVisuTexture(const char* name, ZelVisuTexture* texture)
{
    auto added = ZelRef<ZelVisuTexture>::Share(texture); // may be the one that goes
    RemoveVisuTexture(name);
    m_textures.push_back({name, std::move(added)});
}

void ZelFrameData::RemoveVisuTexture(const char* name)
{
    std::erase_if(m_textures, [name](const NamedTexture& entry) { return entry.name == name; });
}

void ZelFrameData::GetVisuTexture(const char* name, ZelVisuTexture*& texture)
{
    for (const NamedTexture& entry : m_textures)
        if (entry.name == name) texture = ZelRef<ZelVisuTexture>(entry.texture).Detach();
}

void ZelFrameData::EmptyVisuTextures() { m_textures.clear(); }

list<ZelVisuTexture> ZelFrameData::GetAllTextures() const
{
    list<ZelVisuTexture> textures;
    for (int i = 0; i < m_shadowData.Count(); ++i) {
        ZelVisuTexture* texture = m_shadowData[i]->GetShadowTextureToModify();
        if (texture && textures.Locate(texture) < 0) textures.Append(texture);
    }
    if (ZelVisuTextureManager* manager = ZelVisuTextureManager::Get())
        manager->FillList(reinterpret_cast<void*>(intptr_t(m_frameID)), textures);
    return textures;
}

void ZelFrameData::Clean()
{
    EmptyVisuTextures();
    if (m_highlight) m_highlight->CleanAfterDraw();
    if (m_environment) m_environment->CleanAfterDraw();
    if (m_mirroring) m_mirroring->CleanAfterDraw(KeepsReflections());
    for (int i = 0; i < m_shadowData.Count(); ++i) m_shadowData[i]->SetBlendTexture(nullptr);
    if (ZelVisuTextureManager* manager = ZelVisuTextureManager::Get()) manager->Clean();
}

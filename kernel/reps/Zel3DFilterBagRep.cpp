#include "kernel/reps/Zel3DFilterBagRep.h"

#include "kernel/filters/ZelVisBeforeDrawDataManager.h"
#include "kernel/filters/ZelVisFilterBeforeDrawData.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/render/ZelRender.h"

#include <algorithm>

Zel3DFilterBagRep::Zel3DFilterBagRep() { ZelVisBeforeDrawDataManager::AddRef(); }
Zel3DFilterBagRep::~Zel3DFilterBagRep()
{
    for (const auto& filter : m_filters) filter->RemoveBag(*this);
    ZelVisBeforeDrawDataManager::Release();
}

Zel3DFilterBagRep& Zel3DFilterBagRep::operator=(const Zel3DFilterBagRep& other)
{
    const auto filters = other.m_filters;
    EmptyFilters();
    for (const auto& filter : filters) AddFilter(filter.Get());
    return *this;
}

// --- Filters ---

namespace {
auto isFilter(const ZelVisFilter* filter)
{
    return [filter](const ZelRef<ZelVisFilter>& held) { return held.Get() == filter; };
}

bool isLayerFilter(const ZelRef<ZelVisFilter>& filter)
{
    return filter->IsATypeOfFilter(ZelVisLayerFilter::_sZelVisLayerFilterType);
}

ZelVisLayerFilter& asLayerFilter(const ZelRef<ZelVisFilter>& filter)
{
    return static_cast<ZelVisLayerFilter&>(*filter);
}
}

HRESULT Zel3DFilterBagRep::AddFilter(ZelVisFilter* filter)
{
    if (!filter || std::any_of(m_filters.begin(), m_filters.end(), isFilter(filter))) return E_FAIL;
    m_filters.push_back(ZelRef<ZelVisFilter>::Share(filter));
    filter->AddBag(*this);
    SetInvalid();
    return S_OK;
}

HRESULT Zel3DFilterBagRep::RemoveFilter(ZelVisFilter* filter)
{
    const auto held = std::find_if(m_filters.begin(), m_filters.end(), isFilter(filter));
    if (held == m_filters.end()) return E_FAIL;
    filter->RemoveBag(*this);
    m_filters.erase(held);
    SetInvalid();
    return S_OK;
}

void Zel3DFilterBagRep::EmptyFilters()
{
    for (const auto& filter : m_filters) filter->RemoveBag(*this);
    m_filters = {};
    SetInvalid();
}

int Zel3DFilterBagRep::GetFilterNumber(unsigned int type) const
{
    if (type == ZelVisFilter::_sZelVisFilterType) return 0;
    return int(std::count_if(m_filters.begin(), m_filters.end(),
                             [type](const auto& filter) { return filter->IsATypeOfFilter(type); }));
}

HRESULT Zel3DFilterBagRep::GetLayerFilter(unsigned char* hidden) const
{
    const auto first = std::find_if(m_filters.begin(), m_filters.end(), isLayerFilter);
    if (first == m_filters.end()) return E_FAIL;
    ZelVisFilterMergeMode mode;
    asLayerFilter(*first).GetLayerFilter(hidden, mode);
    return S_OK;
}

void Zel3DFilterBagRep::UpdateLayerFilter(const unsigned char* visible)
{
    for (const auto& filter : m_filters)
        if (isLayerFilter(filter)) asLayerFilter(filter).UpdateLayerFilter(visible);
}

// --- Bounds and drawing ---

void Zel3DFilterBagRep::ComputeBoundingElement(int shownOnly)
{
    for (const auto& filter : m_filters) {
        const auto job = ZelRef<ZelVisFilterBeforeDrawData>::Take(filter->GiveUpdateData());
        ZelVisBeforeDrawDataManager::GetManager()->AddData(job.Get());
    }
    Zel3DBagRep::ComputeBoundingElement(shownOnly);
}

void Zel3DFilterBagRep::PlaceBounds(Zel3DBoundingSphere& bounds) const
{
    for (const auto& filter : m_filters) filter->AddBounds(bounds);
    Zel3DBagRep::PlaceBounds(bounds);
}

void Zel3DFilterBagRep::BeginChildren(ZelRender& below)
{
    for (const auto& filter : m_filters) below.PushFilter(filter.Get());
}

void Zel3DFilterBagRep::EndChildren(ZelRender& below)
{
    for (auto filter = m_filters.rbegin(); filter != m_filters.rend(); ++filter) below.PopFilter(filter->Get());
}

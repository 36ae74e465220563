#include "kernel/filters/ZelVisContextFilter.h"

#include "kernel/filters/ZelVisBeforeDrawDataManager.h"
#include "kernel/filters/ZelVisFilterBeforeDrawData.h"
#include "kernel/filters/l_ZelVisContextFilter.h"

const unsigned int ZelVisContextFilter::_sZelVisContextFilterType = NewType();

ZelVisContextFilter::ZelVisContextFilter(ZelVisContextFilterStrategy* strategy, unsigned int negativeMode)
{
    if (strategy)
        SetLetter(ZelRef<l_ZelVisContextFilter>::Take(new l_ZelVisContextFilter(*strategy, negativeMode)).Get());
    ActivateAutomaticUpdate();
    ZelVisBeforeDrawDataManager::AddRef();
}

ZelVisContextFilter::~ZelVisContextFilter() { ZelVisBeforeDrawDataManager::Release(); }

ZelVisContextFilter* ZelVisContextFilter::Create(ZelVisContextFilterStrategy* strategy, unsigned int negativeMode)
{
    return strategy ? new ZelVisContextFilter(strategy, negativeMode) : nullptr;
}

bool ZelVisContextFilter::IsATypeOfFilter(unsigned int type)
{
    return type == _sZelVisContextFilterType || ZelVisFilter::IsATypeOfFilter(type);
}

l_ZelVisContextFilter* ZelVisContextFilter::Letter() const { return static_cast<l_ZelVisContextFilter*>(GetLetter()); }

HRESULT ZelVisContextFilter::AddPath(ZelPathElement* path, const ZelVisContextFilterValue& value)
{
    if (!path || !Letter()) return E_FAIL;
    Letter()->AddPath(*path, value);
    Changed();
    const auto job = ZelRef<ZelVisFilterBeforeDrawData>::Take(GiveUpdateData());
    ZelVisBeforeDrawDataManager::GetManager()->AddData(job.Get());
    return S_OK;
}

HRESULT ZelVisContextFilter::RemovePath(ZelPathElement* path)
{
    const HRESULT result = path && Letter() ? Letter()->RemovePath(*path) : E_FAIL;
    if (result == S_OK) Changed();
    return result;
}

void ZelVisContextFilter::Empty()
{
    if (!Letter()) return;
    Letter()->Empty();
    Changed();
}

HRESULT ZelVisContextFilter::IsPathVisible(ZelPathElement* path) const
{
    return !path || !Letter() || Letter()->IsPathVisible(*path) ? S_OK : E_FAIL;
}

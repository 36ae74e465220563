#include "kernel/filters/ZelVisFilterBeforeDrawData.h"

#include "kernel/filters/ZelVisFilter.h"
#include "kernel/filters/ZelVisFilterWeakRef.h"

ZelVisFilterBeforeDrawData::ZelVisFilterBeforeDrawData(ZelVisFilter* filter)
    : m_filter(ZelRef<ZelVisFilterWeakRef>::Take(filter ? filter->GetWeakRef() : nullptr))
{
}

ZelVisFilterBeforeDrawData::~ZelVisFilterBeforeDrawData() = default;

void ZelVisFilterBeforeDrawData::Update()
{
    if (m_filter && m_filter->GiveFilter()) m_filter->GiveFilter()->Update();
}

#include "kernel/filters/ZelVisLayerFilter.h"

#include "kernel/filters/l_ZelVisLayerFilter.h"

const unsigned int ZelVisLayerFilter::_sZelVisLayerFilterType = NewType();

ZelVisLayerFilter* ZelVisLayerFilter::Create(const unsigned char* visible, ZelVisFilterMergeMode mode)
{
    const auto letter = ZelRef<l_ZelVisLayerFilter>::Take(l_ZelVisLayerFilter::Create(visible, mode));
    auto* const filter = new ZelVisLayerFilter;
    filter->SetLetter(letter.Get());
    return filter;
}

bool ZelVisLayerFilter::IsATypeOfFilter(unsigned int type)
{
    return type == _sZelVisLayerFilterType || ZelVisFilter::IsATypeOfFilter(type);
}

l_ZelVisLayerFilter* ZelVisLayerFilter::Letter() const { return static_cast<l_ZelVisLayerFilter*>(GetLetter()); }

void ZelVisLayerFilter::Modify(const unsigned char* visible, ZelVisFilterMergeMode mode)
{
    Letter()->Modify(visible, mode);
    Changed();
}

void ZelVisLayerFilter::UpdateLayerFilter(const unsigned char* visible)
{
    Letter()->UpdateLayerFilter(visible);
    Changed();
}

void ZelVisLayerFilter::GetLayerFilter(unsigned char* hidden, ZelVisFilterMergeMode& mode)
{
    Letter()->GetLayerFilter(hidden, mode);
}

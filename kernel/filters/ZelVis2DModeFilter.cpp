#include "kernel/filters/ZelVis2DModeFilter.h"

#include "kernel/filters/l_ZelVis2DModeFilter.h"

const unsigned int ZelVis2DModeFilter::_sZelVis2DModeFilterType = NewType();

ZelVis2DModeFilter* ZelVis2DModeFilter::Create(const ZelMathPlane& plane, ZelVis2DModeType type)
{
    const auto letter = ZelRef<l_ZelVis2DModeFilter>::Take(new l_ZelVis2DModeFilter(plane, type));
    auto* const filter = new ZelVis2DModeFilter;
    filter->SetLetter(letter.Get());
    return filter;
}

bool ZelVis2DModeFilter::IsATypeOfFilter(unsigned int type)
{
    return type == _sZelVis2DModeFilterType || ZelVisFilter::IsATypeOfFilter(type);
}

l_ZelVis2DModeFilter* ZelVis2DModeFilter::Letter() const { return static_cast<l_ZelVis2DModeFilter*>(GetLetter()); }

void ZelVis2DModeFilter::SetPlane(const ZelMathPlane& plane)
{
    Letter()->SetPlane(plane);
    Changed();
}
const ZelMathPlane& ZelVis2DModeFilter::GetPlane() const { return Letter()->GetPlane(); }
void ZelVis2DModeFilter::Set2DModeType(ZelVis2DModeType type)
{
    Letter()->Set2DModeType(type);
    Changed();
}
ZelVis2DModeType ZelVis2DModeFilter::Get2DModeType() const { return Letter()->Get2DModeType(); }

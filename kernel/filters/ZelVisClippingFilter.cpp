#include "kernel/filters/ZelVisClippingFilter.h"

#include "kernel/filters/l_ZelVisClippingFilter.h"

const unsigned int ZelVisClippingFilter::_sZelVisClippingFilterType = NewType();

ZelVisClippingFilter::ZelVisClippingFilter(const int count, const float* points, const float* normals, const int* modes,
                                           const int* values)
{
    SetLetter(ZelRef<l_ZelVisClippingFilter>::Take(new l_ZelVisClippingFilter).Get());
    SetClippingPlane(count, points, normals, modes, values);
}

bool ZelVisClippingFilter::IsATypeOfFilter(unsigned int type)
{
    return type == _sZelVisClippingFilterType || ZelVisFilter::IsATypeOfFilter(type);
}

l_ZelVisClippingFilter* ZelVisClippingFilter::Letter() const
{
    return static_cast<l_ZelVisClippingFilter*>(GetLetter());
}

void ZelVisClippingFilter::SetClippingPlane(const int count, const float* points, const float* normals,
                                            const int* modes, const int* values)
{
    Letter()->SetClippingPlane(count, points, normals, modes, values);
    Changed();
}

void ZelVisClippingFilter::GetClippingPlane(int** count, float** points, float** normals, int** modes, int** values)
{
    Letter()->GetClippingPlane(count, points, normals, modes, values);
}

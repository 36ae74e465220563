#pragma once

// An order of all floats for sorting: a NaN comes last, both zeros are equal. Below 0: a comes first.
inline int ZelCompareFloats(float a, float b)
{
    if (a < b) return -1;
    if (a > b) return 1;
    return (a != a) - (b != b);
}

inline int ZelCompareFloats(const float* a, const float* b, int count)
{
    int order = 0;
    for (int i = 0; i < count && order == 0; ++i) order = ZelCompareFloats(a[i], b[i]);
    return order;
}

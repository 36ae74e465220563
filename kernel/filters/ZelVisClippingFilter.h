#pragma once

#include "kernel/filters/ZelVisFilter.h"

class l_ZelVisClippingFilter;

// Cuts the reps below it by up to six planes, in the frame of the bag's children: what lies on the side that a normal
// points to is kept. Arrays have three floats for each point and normal; modes and values are for renders. A change
// shows when the filter is pushed the next time.
class ZelVisClippingFilter : public ZelVisFilter {
public:
    ZelVisClippingFilter(const int count, const float* points, const float* normals, const int* modes,
                         const int* values); // values may be null
    static ZelVisClippingFilter* Create(const int count, const float* points, const float* normals, const int* modes,
                                        const int* values)
    {
        return new ZelVisClippingFilter(count, points, normals, modes, values);
    }
    bool IsATypeOfFilter(unsigned int type) override;
    static const unsigned int _sZelVisClippingFilterType;

    void SetClippingPlane(const int count, const float* points, const float* normals, const int* modes,
                          const int* values);
    // Leads to what the filter holds; the last one may be null.
    void GetClippingPlane(int** count, float** points, float** normals, int** modes, int** values);

private:
    l_ZelVisClippingFilter* Letter() const;
};

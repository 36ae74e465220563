#pragma once

#include "kernel/filters/ZelVisFilter.h"
#include "kernel/filters/ZelVisFilterMergeMode.h"

class l_ZelVisLayerFilter;

// Hides reps by their layer. Tables have 1024 bytes, one for each layer: given ones tell what is visible, those that
// come back what is hidden. A change shows when the filter is pushed the next time.
class ZelVisLayerFilter : public ZelVisFilter {
public:
    static ZelVisLayerFilter* Create(const unsigned char* visible, ZelVisFilterMergeMode mode);
    bool IsATypeOfFilter(unsigned int type) override;
    static const unsigned int _sZelVisLayerFilterType;

    void Modify(const unsigned char* visible, ZelVisFilterMergeMode mode);
    void UpdateLayerFilter(const unsigned char* visible); // for the modes that remember
    void GetLayerFilter(unsigned char* hidden, ZelVisFilterMergeMode& mode);

private:
    ZelVisLayerFilter() = default;
    l_ZelVisLayerFilter* Letter() const;
};

#pragma once

#include "kernel/filters/ZelVisFilter.h"

class ZelMathPlane;
class l_ZelVis2DModeFilter;
enum ZelVis2DModeType : int;

// What becomes of reps that don't lie in the plane; 0 is off.
constexpr auto ZelVis2DModeHide = ZelVis2DModeType(1);
constexpr auto ZelVis2DModeDim = ZelVis2DModeType(2);      // drawn in a weak colour
constexpr auto ZelVis2DModeDontPick = ZelVis2DModeType(3); // drawn as ever
constexpr auto ZelVis2DModeDimDontPick = ZelVis2DModeType(4);

// Reduces a scene to what lies in a plane of the model: the rest is hidden, dimmed or can't be picked. A change shows
// when the filter is pushed the next time.
class ZelVis2DModeFilter : public ZelVisFilter {
public:
    static ZelVis2DModeFilter* Create(const ZelMathPlane& plane, ZelVis2DModeType type);
    bool IsATypeOfFilter(unsigned int type) override;
    static const unsigned int _sZelVis2DModeFilterType;

    void SetPlane(const ZelMathPlane& plane);
    const ZelMathPlane& GetPlane() const;
    void Set2DModeType(ZelVis2DModeType type);
    ZelVis2DModeType Get2DModeType() const;

private:
    ZelVis2DModeFilter() = default;
    l_ZelVis2DModeFilter* Letter() const;
};

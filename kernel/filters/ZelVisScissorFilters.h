#pragma once

#include "kernel/filters/ZelVisFilter.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelGraphicAttributeSet;
class l_ZelVisScissorFilter;

// Shows the reps below them only within an outline on a plane, in the frame of the bag's children: a closed polygon, or
// a circle. Points have two floats, along the two directions from the origin. The attributes are those of the drawn
// outline.
class ZelVisScissorFilter : public ZelVisFilter {
public:
    void SetBoundariesVisible(const unsigned int visible); // they aren't at first, and after a change of the outline

protected:
    ZelVisScissorFilter();
    l_ZelVisScissorFilter* Letter() const;
};

class ZelVisPolygonalScissorFilter : public ZelVisScissorFilter {
public:
    ZelVisPolygonalScissorFilter() = default; // shows all until it has an outline
    ZelVisPolygonalScissorFilter(const int count, const float* points, const ZelMathPointf& origin,
                                 const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                                 const ZelGraphicAttributeSet& attributes);
    static ZelVisPolygonalScissorFilter* Create(const int count, const float* points, const ZelMathPointf& origin,
                                                const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                                                const ZelGraphicAttributeSet& attributes)
    {
        return new ZelVisPolygonalScissorFilter(count, points, origin, first, second, attributes);
    }
    bool IsATypeOfFilter(unsigned int type) override;
    static const unsigned int _sZelVisPolygonalScissorFilterType;

    void SetPolygonAndPlane(const int count, const float* points, const ZelMathPointf& origin,
                            const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                            const ZelGraphicAttributeSet& attributes);
    // The points stay the filter's; the attributes may be null.
    void GetPolygonAndPlane(int* count, float** points, ZelMathPointf& origin, ZelMathDirectionf& first,
                            ZelMathDirectionf& second, ZelGraphicAttributeSet* attributes);
};

class ZelVisCircularScissorFilter : public ZelVisScissorFilter {
public:
    ZelVisCircularScissorFilter() = default;
    ZelVisCircularScissorFilter(const float* centre, const float radius, const ZelMathPointf& origin,
                                const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                                const ZelGraphicAttributeSet& attributes);
    static ZelVisCircularScissorFilter* Create(const float* centre, const float radius, const ZelMathPointf& origin,
                                               const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                                               const ZelGraphicAttributeSet& attributes)
    {
        return new ZelVisCircularScissorFilter(centre, radius, origin, first, second, attributes);
    }
    bool IsATypeOfFilter(unsigned int type) override;
    static const unsigned int _sZelVisCircularScissorFilterType;

    // As round as the user's accuracy of drawings asks. Without a radius above 0 nothing changes.
    void SetCircleAndPlane(const float* centre, const float radius, const ZelMathPointf& origin,
                           const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                           const ZelGraphicAttributeSet& attributes);
    void GetCircleAndPlane(float** centre, float* radius, ZelMathPointf& origin, ZelMathDirectionf& first,
                           ZelMathDirectionf& second, ZelGraphicAttributeSet* attributes);

private:
    float m_centre[2] = {0, 0}, m_radius = 0;
};

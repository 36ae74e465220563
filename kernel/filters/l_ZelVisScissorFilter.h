#pragma once

#include "kernel/filters/ScissorPolygon.h"
#include "kernel/filters/l_ZelVisFilter.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>

class Zel4x4Matrix;
class ZelGraphicAttributeSet;

class l_ZelVisScissorFilter : public l_ZelVisFilter {
public:
    l_ZelVisScissorFilter();
    void SetBoundariesVisible(const unsigned int visible);
    void SetData(const int count, const float* points, const ZelMathPointf& origin, const ZelMathDirectionf& first,
                 const ZelMathDirectionf& second, const ZelGraphicAttributeSet& attributes); // count below 1: nothing
    void GetData(int* count, float** points, ZelMathPointf& origin, ZelMathDirectionf& first, ZelMathDirectionf& second,
                 ZelGraphicAttributeSet* attributes);

    void Push(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    void Pop(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    void AddBounds(Zel3DBoundingSphere& bounds) const override; // of the outline, when it is drawn
    HRESULT Publish(ZelVisPublisher& publisher) override;

private:
    ~l_ZelVisScissorFilter() override;
    HRESULT InternalStream(ZelStreamer& streamer, int withTag) override;
    void InternalUnStream(ZelStreamer& streamer) override;
    bool Cuts() const { return m_polygon.Get() && m_placement && m_attributes; } // files may leave some of it out

    std::unique_ptr<ZelGraphicAttributeSet> m_attributes;
    ZelRef<Zel4x4Matrix> m_placement;
    zel::ScissorPolygon m_polygon;
};

#pragma once

#include "kernel/render/ZelRender.h"

namespace zel {
// The tolerance scale of a render for the length of a block.
class ToleranceScaleScope {
public:
    ToleranceScaleScope(ZelRender& render, float scale) : m_render(render)
    {
        render.GetToleranceScale(m_saved);
        render.PushToleranceScale(scale);
    }
    ~ToleranceScaleScope() { m_render.PopToleranceScale(m_saved); }
    ToleranceScaleScope(const ToleranceScaleScope&) = delete;
    ToleranceScaleScope& operator=(const ToleranceScaleScope&) = delete;

private:
    ZelRender& m_render;
    float m_saved = 1;
};

// A bag of any kind whose content is drawn under a tolerance scale of its own, by which the fixed accuracies of curves
// are multiplied. Curves in a bag that enlarges them ten times stay smooth with 0.1.
template<class Bag> class WithToleranceScale : public Bag {
public:
    void SetToleranceScale(float scale) { m_toleranceScale = scale; }
    float GetToleranceScale() const { return m_toleranceScale; }

    void Draw(ZelRender& render, int inside) override
    {
        ToleranceScaleScope scope(render, m_toleranceScale);
        Bag::Draw(render, inside);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        ToleranceScaleScope scope(render, m_toleranceScale);
        Bag::DrawShading(render, inside);
    }
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override
    {
        ToleranceScaleScope scope(render, m_toleranceScale);
        Bag::DrawPath(render, inside, path);
    }

private:
    float m_toleranceScale = 1;
};
}

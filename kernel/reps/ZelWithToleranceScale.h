#pragma once

#include "kernel/render/ZelRender.h"

// The tolerance scale of a render for the length of a block.
class ZelToleranceScaleScope {
public:
    ZelToleranceScaleScope(ZelRender& render, float scale) : m_render(render)
    {
        render.GetToleranceScale(m_saved);
        render.PushToleranceScale(scale);
    }
    ~ZelToleranceScaleScope() { m_render.PopToleranceScale(m_saved); }
    ZelToleranceScaleScope(const ZelToleranceScaleScope&) = delete;
    ZelToleranceScaleScope& operator=(const ZelToleranceScaleScope&) = delete;

private:
    ZelRender& m_render;
    float m_saved = 1;
};

// A bag of any kind whose content is drawn under a tolerance scale of its own.
template<class Bag> class ZelWithToleranceScale : public Bag {
public:
    void SetToleranceScale(float scale) { m_toleranceScale = scale; }
    float GetToleranceScale() const { return m_toleranceScale; }

    void Draw(ZelRender& render, int inside) override
    {
        ZelToleranceScaleScope scope(render, m_toleranceScale);
        Bag::Draw(render, inside);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        ZelToleranceScaleScope scope(render, m_toleranceScale);
        Bag::DrawShading(render, inside);
    }
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override
    {
        ZelToleranceScaleScope scope(render, m_toleranceScale);
        Bag::DrawPath(render, inside, path);
    }

private:
    float m_toleranceScale = 1;
};

#pragma once

#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/Zel3DRep.h"

// The smallest rep that draws something: a line of length one.
class Line : public Zel3DRep {
public:
    Line() { m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 2, 0); }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside)) m_line.Draw(render);
    }

private:
    static constexpr float ends[] = {0, 0, 0, 1, 0, 0};
    Zel3DLineGP m_line{ends, 2, 1, 1};
};

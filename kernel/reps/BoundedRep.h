#pragma once

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/reps/ZelRep.h"

namespace zel {
// What 2D and 3D reps have in common: bounds in the rep's own coordinates.
//
// Changes climb at once: SetInvalid marks the bounds of all ancestors. Computing is lazy and goes down, when somebody
// asks for them.
template<class Bounds> class BoundedRep : public ZelRep {
public:
    BoundedRep() = default;
    BoundedRep(ZelModelIdentificator& id, void* controller) : ZelRep(id, controller) {}

    Bounds& GetBoundingElement(); // computed when they aren't valid: before threads walk a scene, ask its root
    void SetBoundingElement(const Bounds& bounds);
    void ResetBoundingElement(); // empty and valid
    virtual void AddBoundingElement(const Bounds& bounds)
    {
        m_bounds += bounds;
        Changed();
    }
    // The bounds of what is shown, and of everything; hidden becomes 1 when something is hidden. Bags always compute
    // them, leaf reps as above.
    virtual Bounds& GetShowBoundingElement();
    virtual Bounds& GetNoshowBoundingElement(int& hidden);
    void ComputeBoundingElement(int shownOnly) override;
    int IsInvalid() override { return m_bounds.IsInvalid(); }
    void SetInvalid() override;

    // The culling test at the start of every DrawShading; inside becomes 1 when the rep lies wholly inside the view.
    int OkToDraw(ZelRender& render, int& inside);
    int OkToDraw(ZelRender& render, int* inside) { return OkToDraw(render, *inside); }

protected:
    // Whether the render draws anything of these bounds; it has then applied the rep's attributes.
    int IsDrawableIn(ZelRender& render);
    Bounds m_bounds;
};
}

extern template class zel::BoundedRep<Zel3DBoundingSphere>;
extern template class zel::BoundedRep<Zel2DBoundingBox>;

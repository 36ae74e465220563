#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/reps/ZelRepWeakRef.h"

// Stands in path elements for one sub-element of a rep, such as a face, and keeps its primitive alive.
class ZelModelForSubElement : public ZelBaseUnknown {
    ZEL_CLASS(ZelModelForSubElement, ZelBaseUnknown)
    void SetIndex(int index) { m_index = index; } // in its rep
    int GetIndex() const { return m_index; }
    void SetGraphicalObject(ZelGraphicPrimitive* gp) { m_graphicalObject = ZelRef<ZelGraphicPrimitive>::Share(gp); }
    virtual ZelGraphicPrimitive* GetGraphicalObject();       // with a reference for the caller
    int IsEqual(const ZelBaseUnknown* other) const override; // the same primitive and index

    // Carried for the application.
    Zel4x4Matrix matrix;
    ZelMathPointf point;
    ZelMathDirectionf direction;

private:
    int m_index = 0;
    ZelRef<ZelGraphicPrimitive> m_graphicalObject;
};

// Knows only the rep and the index until somebody wants the primitive.
class ZelLightModelForSubElement : public ZelModelForSubElement {
    ZEL_CLASS(ZelLightModelForSubElement, ZelModelForSubElement)
    void SetRepWeakRef(ZelRepWeakRef* reference) { m_rep = ZelRef<ZelRepWeakRef>::Share(reference); }
    ZelGraphicPrimitive* GetGraphicalObject() override; // looked up once, whatever comes of it

private:
    bool m_isResolved = false;
    ZelRef<ZelRepWeakRef> m_rep;
};

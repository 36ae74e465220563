#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

class Zel3DAnnotationTextGP;

// Three labelled arrows at the origin of a frame, of constant size on the screen: in millimetres.
class Zel3DAxisRep : public Zel3DRep {
    ZEL_CLASS(Zel3DAxisRep, Zel3DRep)
    Zel3DAxisRep() = default; // shows nothing
    Zel3DAxisRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}
    Zel3DAxisRep(Zel4x4Matrix& frame, int size, int head);
    Zel3DAxisRep(Zel4x4Matrix& frame, int sizeX, const char* textX, int sizeY, const char* textY, int sizeZ,
                 const char* textZ);

    void DrawShading(ZelRender& render, int inside) override;
    virtual Zel4x4Matrix* GetMatrix() { return m_matrix.Get(); }                 // null without a frame
    virtual void Get(Zel3DFixedArrowGP** arrows, Zel3DAnnotationTextGP** texts); // three of each; the texts are null

    void Restore(const Zel4x4Matrix* frame, ZelPrimitivePtr<Zel3DFixedArrowGP> (&arrows)[3]); // takes the arrows

protected:
    void DrawArrows(ZelRender& render);

private:
    void SetArrows(Zel3DFixedArrowGP* x, Zel3DFixedArrowGP* y, Zel3DFixedArrowGP* z, const char* const* texts);

    ZelPrimitivePtr<Zel3DFixedArrowGP> m_arrows[3];
    ZelRef<Zel4x4Matrix> m_matrix; // the frame as it was given
};

// The same, also in views whose filter hides axes.
class Zel3DAxisRepWithOutFilter : public Zel3DAxisRep {
public:
    using Zel3DAxisRep::Zel3DAxisRep;
    void DrawShading(ZelRender& render, int inside) override;
};

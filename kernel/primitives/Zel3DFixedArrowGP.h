#pragma once

#include "kernel/primitives/ArrowGP.h"

// An arrow of constant size on the screen: its lengths are millimetres there.
class Zel3DFixedArrowGP : public zel::ArrowGP {
    ZEL_CLASS(Zel3DFixedArrowGP, ZelDynamicGP)
    Zel3DFixedArrowGP() : zel::ArrowGP(ZelTagFixedArrow) {}
    Zel3DFixedArrowGP(const ZelMathPointf& point, const ZelMathDirectionf& direction, const int totalLength,
                      const int headLength, const int startOffset)
        : zel::ArrowGP(ZelTagFixedArrow, point, direction, totalLength, headLength, startOffset)
    {
    }
    // With a head of a fifth of the size. The second direction follows from the view.
    Zel3DFixedArrowGP(const ZelMathPointf& point, const ZelMathDirectionf& direction, const ZelMathDirectionf&,
                      const int size)
        : zel::ArrowGP(ZelTagFixedArrow, point, direction, size, size / 5, 0)
    {
    }

    using zel::ArrowGP::Get;
    virtual void Get(ZelMathPointf& point, ZelMathDirectionf& direction, ZelMathDirectionf& second);
    virtual void ModifyDirection(ZelMathDirectionf direction) { m_direction = direction; }
    void SetSize(int totalLength) { m_totalLength = totalLength; } // the head stays

protected:
    void FitUnits(ZelRender& render, ZelMathVectorf& along, ZelMathVectorf& aside) const override;
};

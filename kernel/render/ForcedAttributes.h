#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelInheritance.h"

#include <bit>

namespace zel {
// What the reps above force on what lies below them. Each kind of ZelInheritanceBit is a bracket of its own; reps
// further in may open it again, but the outermost one counts until it ends.
class ForcedAttributes {
public:
    // In the order of their bits. Brackets of suppression and of picks count elsewhere: they may go below zero.
    static constexpr ZelInheritanceBit Kinds[] = {
        ZelInheritHighlight,     ZelInheritColor,        ZelInheritThickness,    ZelInheritLineType,
        ZelInheritSeparateColor, ZelInheritTransparency, ZelInheritFilteredReps, ZelInheritOwnColor};

    // Opens brackets (begin bits) with these attributes, or closes them (end bits). False: the same is in force.
    bool Change(ZelGraphicAttributeSet set, unsigned int bits);
    void Release(unsigned int beginBits); // as if nobody forced these kinds

    bool IsEmpty() const { return m_openCount == 0; }
    bool Has(ZelInheritanceBit kind) const { return m_brackets[GetIndex(kind)].depth > 0; }
    const ZelGraphicAttributeSet* Find(ZelInheritanceBit kind) const // null: nobody forces it
    {
        const Bracket& bracket = m_brackets[GetIndex(kind)];
        return bracket.depth > 0 ? &bracket.set : nullptr;
    }
    ZelGraphicAttributeSet& GetSet(ZelInheritanceBit kind) { return m_brackets[GetIndex(kind)].set; }

    // There are two brackets for colours. What lies below both takes that of the outer one.
    ZelInheritanceBit GetColorKind() const { return m_isSeparate ? ZelInheritSeparateColor : ZelInheritColor; }
    bool HasColor() const { return Has(GetColorKind()); }
    const ZelGraphicAttributeSet* FindColor() const { return Find(GetColorKind()); }
    const ZelGraphicAttributeSet* FindVisible(ZelInheritanceBit kind) const // null for the inner colour, too
    {
        const bool isColor = kind == ZelInheritColor || kind == ZelInheritSeparateColor;
        return isColor && kind != GetColorKind() ? nullptr : Find(kind);
    }

private:
    struct Bracket {
        ZelGraphicAttributeSet set;
        int depth = 0;
    };
    static constexpr int GetIndex(ZelInheritanceBit kind) // the number of its pair of bits
    {
        return std::countr_zero(unsigned(kind) | ZelInheritOwnColor) / 2; // which is the last one
    }
    Bracket m_brackets[10];
    int m_openCount = 0;       // of brackets
    bool m_isSeparate = false; // the outer colour
};
}

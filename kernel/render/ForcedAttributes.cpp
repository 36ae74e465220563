#include "kernel/render/ForcedAttributes.h"

using namespace zel;

bool ForcedAttributes::Change(ZelGraphicAttributeSet set, unsigned int bits)
{
    if (!HasColor()) m_isSeparate = true; // wins when both begin at once
    bool changed = false;
    for (const ZelInheritanceBit kind : Kinds) {
        Bracket& bracket = m_brackets[GetIndex(kind)];
        if (bits & kind && bracket.depth++ == 0) {
            bracket.set = set;
            ++m_openCount;
            changed = true;
        }
        if (bits & ZelInheritanceEnd(kind) && bracket.depth > 0 && --bracket.depth == 0) {
            bracket.set = {0, 255};
            --m_openCount;
            changed = true;
        }
    }
    if (!HasColor()) m_isSeparate = !m_isSeparate;
    return changed;
}

void ForcedAttributes::Release(unsigned int beginBits)
{
    for (const ZelInheritanceBit kind : Kinds) {
        if (!(beginBits & kind)) continue;
        m_openCount -= Has(kind);
        m_brackets[GetIndex(kind)] = {{0, 255}, 0};
    }
    if (!HasColor()) m_isSeparate = !m_isSeparate;
}

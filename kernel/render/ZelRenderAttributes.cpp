// Attributes, materials and what reps force on others.
#include "kernel/core/ZelColorIndex.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"

#include <utility>

using namespace zel;

ZelGraphicAttributeSet* ZelRender::GetInheritedColorAttribute() { return &m_forced.GetSet(ZelInheritColor); }
ZelGraphicAttributeSet* ZelRender::GetInheritedColorAttribute2() { return &m_forced.GetSet(ZelInheritSeparateColor); }
ZelGraphicAttributeSet* ZelRender::GetDefaultAttribute() { return &m_defaultAttribute; }
void ZelRender::InheritElementType(int, int) {}
void ZelRender::SetForeground(const int&) {}
void ZelRender::SetForegroundRGBA(int) {}
void ZelRender::SetLineAttributes(const int&, const int&) {}
void ZelRender::SetMaterialProperties(ZelGraphicMaterial&) {}
void ZelRender::SetTexture(int, ZelGraphicMaterial&) {}

// --- Current and forced attributes ---

void ZelRender::SetCurrentAttribute(int word, int rgba)
{
    ZelGraphicAttributeSet set(uint32_t(word), 255);
    if (set.GetColor() == ZelColorTrueColor) set.rgba = uint32_t(rgba);
    SetCurrentAttribute(set);
}

void ZelRender::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    if (set == m_currentAttribute) return;
    m_currentAttribute = set;
    ApplyAttributes();
}

void ZelRender::InheritAttributes(ZelGraphicAttributeSet* set, int mode)
{
    if (set && m_forced.Change(*set, unsigned(mode))) ApplyAttributes();
}

void ZelRender::SetForcedAttributes(const ForcedAttributes& forced)
{
    m_forced = forced;
    ApplyAttributes();
}

// --- The graphics state is told only what has changed ---

void ZelRender::ApplyAttributes()
{
    ApplyLineAttributes();
    ZelGraphicAttributeSet look = m_currentAttribute;
    if (const ZelGraphicAttributeSet* const own = m_forced.Find(ZelInheritOwnColor))
        look = *own;
    else if (m_forced.Has(ZelInheritHighlight))
        look.SetHighlightMode(1);
    else if (const ZelGraphicAttributeSet* const color = m_forced.FindColor())
        look = *color;

    const int color = look.GetShownColor();
    const bool isTrueColor = color == ZelColorTrueColor;
    if (color == m_appliedLook.GetColor() && (!isTrueColor || look.rgba == m_appliedLook.rgba)) return;
    m_appliedLook.SetColor(unsigned(color));
    m_appliedLook.rgba = look.rgba;
    if (isTrueColor)
        SetForegroundRGBA(int(look.rgba));
    else
        SetForeground(color);
}

void ZelRender::ApplyLineAttributes(bool always)
{
    const auto choose = [this](ZelInheritanceBit kind) -> const ZelGraphicAttributeSet& {
        const ZelGraphicAttributeSet* const forced = m_forced.Find(kind);
        return forced ? *forced : m_currentAttribute;
    };
    const int thickness = choose(ZelInheritThickness).GetThickness(), type = choose(ZelInheritLineType).GetLineType();
    if (!always && thickness == m_appliedLook.GetThickness() && type == m_appliedLook.GetLineType()) return;
    m_appliedLook.SetRawThickness(unsigned(thickness));
    m_appliedLook.SetLineType(unsigned(type));
    SetLineAttributes(thickness, type);
}

// --- Materials ---

void ZelRender::SetCurrentMaterial(ZelGraphicMaterial* material)
{
    ZelGraphicMaterial* previous = std::exchange(m_currentMaterial, material);
    ZelGraphicMaterial* applied = material ? material : m_defaultMaterial;
    if (applied) SetMaterialProperties(*applied);
    if (previous && previous->GetTextureImage()) SetTexture(0, *previous);
    if (material && material->GetTextureImage()) SetTexture(1, *material);
}

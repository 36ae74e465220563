// Attributes, materials and the brackets in which reps force them on what lies below.
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"

#include <utility>

namespace {
constexpr int Highlight = 251, Lowlight = 252, TrueColor = 255; // entries of the colour map
}

ZelGraphicAttributeSet* ZelRender::GetInheritedColorAttribute() { return &m_colorAttribute; }
ZelGraphicAttributeSet* ZelRender::GetInheritedColorAttribute2() { return &m_colorAttribute2; }
ZelGraphicAttributeSet* ZelRender::GetDefaultAttribute() { return &m_defaultAttribute; }
void ZelRender::InheritElementType(int, int) {}
void ZelRender::SetForeground(const int&) {}
void ZelRender::SetForegroundRGBA(int) {}
void ZelRender::SetLineAttributes(const int&, const int&) {}
void ZelRender::SetMaterialProperties(ZelGraphicMaterial&) {}
void ZelRender::SetTexture(int, ZelGraphicMaterial&) {}

// --- Current attributes: the graphics state is told only what has changed ---

void ZelRender::SetCurrentAttribute(int word, int rgba)
{
    ZelGraphicAttributeSet set(uint32_t(word), 255);
    if (set.GetColor() == TrueColor) set.rgba = uint32_t(rgba);
    SetCurrentAttribute(set);
}

void ZelRender::ApplyColor(const ZelGraphicAttributeSet& set)
{
    if (set.GetColor() == TrueColor)
        SetForegroundRGBA(int(set.rgba));
    else
        SetForeground(set.GetColor());
}

void ZelRender::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    const ZelGraphicAttributeSet now = m_currentAttribute;
    m_currentAttribute = set;
    if (set == now) return;
    if (set.GetLineType() != now.GetLineType() || set.GetThickness() != now.GetThickness())
        SetLineAttributes(set.GetThickness(), set.GetLineType());

    const bool sameColor = set.GetColor() == now.GetColor() && (set.GetColor() != TrueColor || set.rgba == now.rgba);
    if (m_highlightNesting > 0) {
        if (m_nesting.color == 0 && !sameColor) ApplyColor(set);
    } else if (set.IsHighlighted()) {
        if (!now.IsHighlighted()) SetForeground(Highlight);
    } else if (set.IsLowlighted()) {
        if (!now.IsLowlighted() || now.IsHighlighted()) SetForeground(Lowlight);
    } else if (!sameColor || now.IsHighlighted() || now.IsLowlighted()) {
        ApplyColor(set);
    }
}

void ZelRender::SetCurrentMaterial(ZelGraphicMaterial* material)
{
    ZelGraphicMaterial* previous = std::exchange(m_currentMaterial, material);
    ZelGraphicMaterial* applied = material ? material : m_defaultMaterial;
    if (applied) SetMaterialProperties(*applied);
    if (previous && previous->GetTextureImage()) SetTexture(0, *previous);
    if (material && material->GetTextureImage()) SetTexture(1, *material);
}

// --- Inheritance ---

void ZelRender::KeepInheritedColor(const ZelGraphicAttributeSet& set)
{
    m_inheritedColor.rgb = set.rgba & ~0xFFu;
    m_inheritedColor.index = set.GetColor();
}

ZelGraphicAttributeSet ZelRender::GetInheritedColor() const
{
    ZelGraphicAttributeSet set;
    set.SetColor(unsigned(m_inheritedColor.index));
    set.rgba = m_inheritedColor.rgb | m_inheritedColor.alpha;
    return set;
}

// The inherited colour becomes that of the current attribute; its alpha stays.
void ZelRender::TakeInheritedColor()
{
    m_currentAttribute.SetColor(unsigned(m_inheritedColor.index));
    m_currentAttribute.rgba = m_inheritedColor.rgb | (m_currentAttribute.rgba & 0xFF);
}

void ZelRender::BeginColor(const ZelGraphicAttributeSet& set, int& nesting, int& state, ZelGraphicAttributeSet& saved)
{
    if (nesting++ > 0) return;
    saved = set;
    SetCurrentAttribute(set);
    if (set.IsLowlighted() && !set.IsHighlighted()) {
        if (m_highlightNesting == 0) {
            KeepInheritedColor(set);
            if (m_viewMode & ZelViewMaterials) m_colorState = 3;
        }
        SetForeground(Lowlight);
        m_currentAttribute.SetColor(Lowlight);
    } else {
        ApplyColor(set);
        if (m_highlightNesting == 0) KeepInheritedColor(set);
        TakeInheritedColor();
    }
    if (state == 0) state = 1;
}

void ZelRender::EndColor(int& nesting, int& state, ZelGraphicAttributeSet& saved, int closedState)
{
    if (--nesting > 0 || m_highlightNesting > 0) return;
    saved = {0, 255};
    state = closedState;
    ApplyColor(GetInheritedColor());
    TakeInheritedColor();
}

void ZelRender::BeginHighlight(const ZelGraphicAttributeSet& set)
{
    if (m_highlightNesting++ > 0) return;
    SetCurrentAttribute(set);
    m_colorState = m_colorState2 = 0;
    SetForeground(Highlight);
    m_colorState = m_colorState2 = 2;
    if (m_nesting.color > 0) {
        ApplyColor(GetInheritedColor());
    } else {
        ApplyColor(set);
        KeepInheritedColor(set);
    }
    m_currentAttribute.SetColor(Highlight);
}

void ZelRender::EndHighlight()
{
    if (--m_highlightNesting > 0) return;
    m_colorState = m_colorState2 = 0;
    ApplyColor(GetInheritedColor());
    TakeInheritedColor();
    const bool lowlight = m_inheritedColor.index == Lowlight && m_viewMode & ZelViewMaterials;
    if (m_nesting.color > 0) m_colorState = lowlight ? 4 : 1;
    if (m_nesting.color2 > 0) m_colorState2 = 1;
}

void ZelRender::BeginTransparency(const ZelGraphicAttributeSet& set)
{
    m_transparencyForced = 1;
    if (m_nesting.transparency++ > 0) return;
    SetCurrentAttribute(set);
    ApplyColor(set);
    m_inheritedColor.alpha = set.rgba & 0xFF;
    if (m_nesting.color == 0 && m_nesting.color2 == 0 && m_highlightNesting == 0) KeepInheritedColor(set);
    m_currentAttribute.SetColor(unsigned(m_inheritedColor.index));
}

void ZelRender::EndTransparency()
{
    if (--m_nesting.transparency > 0) return;
    m_transparencyForced = 0;
    const ZelGraphicAttributeSet inherited = GetInheritedColor();
    ApplyColor(inherited);
    const bool free = m_nesting.color == 0 && m_nesting.color2 == 0 && m_highlightNesting == 0;
    m_currentAttribute.SetColor(unsigned(m_inheritedColor.index));
    m_currentAttribute.rgba =
        (free ? inherited.rgba & ~0xFFu : m_currentAttribute.rgba & ~0xFFu) | m_inheritedColor.alpha;
}

// The rep's own colour over what is forced on it.
void ZelRender::BeginOwnColor(const ZelGraphicAttributeSet& set)
{
    if (m_suspensionNesting > 0) {
        ++m_suspensionNesting;
        return;
    }
    m_currentAttribute.SetLowlightMode(0);
    const int color = std::exchange(m_nesting.color, 0), color2 = std::exchange(m_nesting.color2, 0);
    const int highlight = std::exchange(m_highlightNesting, 0);
    const int state = std::exchange(m_colorState, 0), state2 = std::exchange(m_colorState2, 0);
    SetCurrentAttribute(set);
    m_nesting.color = color;
    m_nesting.color2 = color2;
    m_highlightNesting = highlight;
    m_colorState = state;
    m_colorState2 = state2;
    m_suspensionNesting = 1; // from here on colours don't change
}

void ZelRender::EndOwnColor(const ZelGraphicAttributeSet& set)
{
    if (--m_suspensionNesting > 0) return;
    // Opening the innermost bracket anew, as if it were the first, brings its colour back.
    if (m_highlightNesting > 0) {
        const int nesting = std::exchange(m_highlightNesting, 0);
        BeginHighlight(set);
        m_highlightNesting = nesting;
    } else if (m_nesting.color2 > 0) {
        const int nesting = std::exchange(m_nesting.color2, 0), state = std::exchange(m_colorState2, 0);
        BeginColor(ZelGraphicAttributeSet(m_colorAttribute2), m_nesting.color2, m_colorState2, m_colorAttribute2);
        m_nesting.color2 = nesting;
        m_colorState2 = state;
    } else if (m_nesting.color > 0) {
        const int nesting = std::exchange(m_nesting.color, 0), state = std::exchange(m_colorState, 0);
        BeginColor(ZelGraphicAttributeSet(m_colorAttribute), m_nesting.color, m_colorState, m_colorAttribute);
        m_nesting.color = nesting;
        m_colorState = state;
    }
}

void ZelRender::InheritAttributes(ZelGraphicAttributeSet* set, int mode)
{
    if (!set || !mode) return;
    const ZelGraphicAttributeSet given = *set; // the caller's set may be one that the brackets change
    const auto bits = unsigned(mode);

    if (bits & ZelInheritThickness && m_nesting.thickness++ == 0) {
        SetCurrentAttribute(given);
        m_forcedThickness = given.GetThickness();
        SetLineAttributes(m_forcedThickness, given.GetLineType());
        m_thicknessForced = 1;
    }
    if (bits & ZelInheritLineType && m_nesting.lineType++ == 0) {
        SetCurrentAttribute(given);
        m_forcedLineType = given.GetLineType();
        SetLineAttributes(given.GetThickness(), m_forcedLineType);
        m_lineTypeForced = 1;
    }
    if (bits & ZelInheritSeparateColor) BeginColor(given, m_nesting.color2, m_colorState2, m_colorAttribute2);
    if (bits & ZelInheritColor) BeginColor(given, m_nesting.color, m_colorState, m_colorAttribute);
    if (bits & ZelInheritTransparency) BeginTransparency(given);
    if (bits & ZelInheritHighlight) BeginHighlight(given);

    if (bits & ZelEndThickness && --m_nesting.thickness == 0) {
        m_thicknessForced = 0;
        m_currentAttribute.SetRawThickness(unsigned(m_forcedThickness));
        SetLineAttributes(m_forcedThickness, m_currentAttribute.GetLineType());
    }
    if (bits & ZelEndLineType && --m_nesting.lineType == 0) {
        m_lineTypeForced = 0;
        m_currentAttribute.SetLineType(unsigned(m_forcedLineType));
        SetLineAttributes(m_currentAttribute.GetThickness(), m_forcedLineType);
    }
    if (bits & ZelEndHighlight) EndHighlight();
    if (bits & ZelEndSeparateColor) EndColor(m_nesting.color2, m_colorState2, m_colorAttribute2, 0);
    if (bits & ZelEndColor) EndColor(m_nesting.color, m_colorState, m_colorAttribute, m_colorState == 4 ? 8 : 0);
    if (bits & ZelEndTransparency) EndTransparency();

    if (bits & ZelInheritFilteredReps) {
        ++m_showFilteredNesting;
        m_showFiltered = 1;
    }
    if (bits & ZelEndFilteredReps && --m_showFilteredNesting == 0) m_showFiltered = 0;
    if (bits & ZelInheritOwnColor) BeginOwnColor(given);
    if (bits & ZelEndOwnColor) EndOwnColor(given);
}

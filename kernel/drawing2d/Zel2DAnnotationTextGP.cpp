#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <vector>

Zel2DAnnotationTextGP::Zel2DAnnotationTextGP(const ZelMathPoint2Df& position, const ZelUnicodeString& text,
                                             ZelAnchorPoint anchor, const float height, const int flag,
                                             const ZelGraphicAttributeSet* first, const ZelGraphicAttributeSet* second)
    : m_position(position), m_text(text), m_anchor(anchor), m_height(height), m_flag(flag)
{
    if (flag && first) m_attributes[0] = std::make_unique<ZelGraphicAttributeSet>(*first);
    if (flag && second) m_attributes[1] = std::make_unique<ZelGraphicAttributeSet>(*second);
}

void Zel2DAnnotationTextGP::Get(float** position, char** text, ZelAnchorPoint* anchor, float* height, int* flag,
                                ZelGraphicAttributeSet** first, ZelGraphicAttributeSet** second) const
{
    *position = const_cast<float*>(&m_position.x);
    if (!m_text.IsEmpty()) *text = const_cast<char*>(m_text.ConvertToChar());
    *anchor = m_anchor;
    *height = m_height;
    *flag = m_flag;
    *first = m_attributes[0].get();
    *second = m_attributes[1].get();
}

void Zel2DAnnotationTextGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    if (!m_text.IsEmpty())
        render.ImmediateDraw2DAnnotationText(&m_position.x, m_text, m_anchor, m_height, m_flag, m_attributes[0].get(),
                                             m_attributes[1].get());
}

void Zel2DAnnotationTextGP::Stream(ZelStreamer& streamer, int tag)
{
    constexpr int since = 1101810;
    const bool isKnown = streamer.GetVersion() >= since;
    if (tag) streamer.WriteUChar(isKnown ? ZelTag2DAnnotationText : ZelTagNoForm);
    if (tag && !isKnown) return;
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(&m_position.x, 2);
    streamer.WriteFloat(m_height);
    streamer.WriteInt(m_flag, 0);
    streamer.WriteInt(m_anchor, 0);
    for (const auto& set : m_attributes) {
        streamer.WriteBoolean(set != nullptr);
        if (set) streamer.WriteAttribute(*set);
    }
    streamer.WriteInt(m_text.GetLengthInChar(), 0);
    streamer.WriteUShort(m_text.ConvertToUCChar(), m_text.GetLengthInChar());
}

void Zel2DAnnotationTextGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int anchor = 0, length = 0;
    streamer.ReadFloat(&m_position.x, 2);
    streamer.ReadFloat(m_height);
    streamer.ReadInt(m_flag);
    streamer.ReadInt(anchor);
    m_anchor = ZelAnchorPoint(anchor);
    for (auto& set : m_attributes) {
        set.reset();
        if (!streamer.ReadBoolean()) continue;
        set = std::make_unique<ZelGraphicAttributeSet>();
        streamer.ReadAttribute(*set);
    }
    streamer.ReadInt(length);
    std::vector<unsigned short> units(size_t(streamer.CheckCount(length, sizeof(short))));
    streamer.ReadUShort(units.data(), int(units.size()));
    m_text.BuildFromUCChar(units.data(), int(units.size()));
}

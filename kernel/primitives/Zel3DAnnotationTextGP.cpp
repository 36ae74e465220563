#include "kernel/primitives/Zel3DAnnotationTextGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"

void Zel3DAnnotationTextGP::Get(float** anchorPoint, char** text, ZelAnchorPoint* anchorPosition, float* size,
                                int* option) const
{
    *anchorPoint = const_cast<float*>(m_anchorPoint.Data());
    if (!m_text.IsEmpty()) *text = const_cast<char*>(m_text.ConvertToChar());
    *anchorPosition = m_anchorPosition;
    *size = m_size;
    *option = m_option;
}

int Zel3DAnnotationTextGP::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    return box ? box->IsAnyDrawable(m_anchorPoint.Data(), 1) : render != nullptr;
}

void Zel3DAnnotationTextGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    if (m_text.IsEmpty()) return;
    render.ImmediateDraw3DAnnotationText(m_anchorPoint.Data(), m_text, m_anchorPosition, m_size, m_option);
}

void Zel3DAnnotationTextGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagAnnotationText);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(m_anchorPoint.Data(), 3);
    streamer.WriteFloat(m_size);
    streamer.WriteInt(m_option, 0);
    streamer.WriteInt(m_anchorPosition, 0);
    streamer.WriteString(m_text.ConvertToChar());
}

void Zel3DAnnotationTextGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int anchorPosition = 0;
    std::string text;
    streamer.ReadFloat(m_anchorPoint.Data(), 3);
    streamer.ReadFloat(m_size);
    streamer.ReadInt(m_option);
    streamer.ReadInt(anchorPosition);
    streamer.ReadString(text);
    m_anchorPosition = ZelAnchorPoint(anchorPosition);
    if (!text.empty()) m_text = ZelUnicodeString(text.c_str());
}

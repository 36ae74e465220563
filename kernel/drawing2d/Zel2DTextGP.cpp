#include "kernel/drawing2d/Zel2DTextGP.h"

#include "kernel/fonts/ZelFont.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <string>

namespace {
constexpr char noFont[] = ".font"; // the name in streams, which readers take for a stroke font

ZelFont* GetDefaultFont()
{
    const char* const name = ZelFont::sGetDefaultFont();
    return name ? ZelFont::sGetFont(name, 0) : nullptr;
}

bool IsStrokeFontName(const std::string& name)
{
    const std::string extension = name.substr(std::min(name.rfind('.'), name.size()));
    return extension == ".font" || extension == ".FONT";
}
}

Zel2DTextGP::Zel2DTextGP() : m_position{0, 0}, m_characters{0}, m_font(GetDefaultFont()) {}

Zel2DTextGP::Zel2DTextGP(const float* position, const ZelUnicodeString& text, const ZelFont* font)
    : m_position{position[0], position[1]}, m_font(font ? const_cast<ZelFont*>(font) : GetDefaultFont())
{
    if (m_font) m_characters.assign(text.ConvertToUCChar(), text.ConvertToUCChar() + text.GetLengthInChar());
    m_characters.push_back(0);
}

ZelUnicodeString Zel2DTextGP::GetText() const
{
    ZelUnicodeString text;
    text.BuildFromUCChar(GetCharacters(), GetLength());
    return text;
}

void Zel2DTextGP::Stream(ZelStreamer& streamer, int) { WriteText(streamer, m_font ? m_font->GetName() : noFont); }

void Zel2DTextGP::WriteText(ZelStreamer& streamer, const std::string& font) const
{
    streamer.WriteInt(int(font.size()), 0);
    streamer.WriteChar(font.data(), int(font.size()));
    streamer.WriteInt(GetLength(), 0);
    streamer.WriteUShort(GetCharacters(), GetLength() + 1);
}

void Zel2DTextGP::UnStream(ZelStreamer& streamer) { ReadText(streamer); }

Zel2DTextGP::StoredFont Zel2DTextGP::ReadText(ZelStreamer& streamer)
{
    int count = 0;
    streamer.ReadInt(count);
    std::string name(size_t(streamer.CheckCount(count, 1)), 0);
    streamer.ReadChar(name.data(), int(name.size()));
    m_font = name == noFont ? nullptr : ZelFont::sGetFont(name.c_str(), 0);
    const StoredFont stored{name, m_font ? m_font->GetKind() != ZelStrokeKind : !IsStrokeFontName(name), !m_font};
    if (!m_font) m_font = GetDefaultFont();

    streamer.ReadInt(count);
    m_characters.assign(size_t(streamer.CheckCount(count, sizeof(short))) + 1, 0);
    streamer.ReadUShort(m_characters.data(), int(m_characters.size()));
    m_characters.back() = 0;
    return stored;
}

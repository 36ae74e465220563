#include "kernel/fonts/FontText.h"
#include "platform/framework/ZelLetters.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <fstream>
#include <iterator>

using namespace zel;

namespace {
constexpr std::string_view blanks = " \t\r\n\f", lineEnds = "\r\n";
}

std::optional<FontText> FontText::ReadCompanion(const std::string& fontPath, const char* extension)
{
    const std::string stem = fontPath.substr(0, fontPath.rfind('.') + 1);
    std::string upper = extension;
    std::ranges::transform(upper, upper.begin(), ZelToUpper);
    for (const std::string& name : {std::string(extension), upper})
        if (std::ifstream file(stem + name, std::ios::binary); file)
            return FontText(std::string(std::istreambuf_iterator<char>(file), {}));
    return std::nullopt;
}

// --- Words ---

bool FontText::ReadLine(std::string_view& text, std::string_view& line)
{
    text.remove_prefix(std::min(text.find_first_not_of(lineEnds), text.size()));
    line = text.substr(0, text.find_first_of(lineEnds));
    text.remove_prefix(line.size());
    return !line.empty();
}

std::string_view FontText::ReadWord(std::string_view& text)
{
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    const std::string_view word = text.substr(0, text.find_first_of(blanks));
    text.remove_prefix(word.size());
    return word;
}

std::string_view FontText::GetParenthesis(std::string_view line)
{
    const size_t open = line.find('(');
    if (open == std::string_view::npos) return {};
    line.remove_prefix(open + 1);
    return line.substr(0, line.find(')'));
}

double FontText::ToNumber(std::string_view word, double otherwise)
{
    double value = 0;
    const auto result = std::from_chars(word.data(), word.data() + word.size(), value);
    return result.ec == std::errc() ? value : otherwise;
}

int FontText::ToInteger(std::string_view word, int otherwise)
{
    int value = 0;
    const auto result = std::from_chars(word.data(), word.data() + word.size(), value);
    return result.ec == std::errc() ? value : otherwise;
}

// --- Values ---

std::optional<std::string_view> FontText::Find(std::string_view key) const
{
    const std::string_view text = m_text;
    for (size_t at = text.find(key); at != std::string_view::npos; at = text.find(key, at + 1)) {
        const size_t end = at + key.size();
        if (end < text.size() && std::isalnum(static_cast<unsigned char>(text[end]))) continue;
        const bool isFirst = at == 0 || lineEnds.find(text[at - 1]) != std::string_view::npos;
        if (key[0] != '/' && !isFirst) continue;
        return text.substr(end, text.find_first_of(lineEnds, end) - end);
    }
    return std::nullopt;
}

int FontText::GetInteger(std::string_view key, int otherwise) const
{
    std::optional<std::string_view> line = Find(key);
    return line ? ToInteger(ReadWord(*line), otherwise) : otherwise;
}

float FontText::GetNumber(std::string_view key, float otherwise) const
{
    std::optional<std::string_view> line = Find(key);
    return line ? float(ToNumber(ReadWord(*line), double(otherwise))) : otherwise;
}

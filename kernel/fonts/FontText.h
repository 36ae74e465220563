#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace zel {
// Text that describes a font, a key and its value on each line. Numbers have a decimal point, whatever the locale.
class FontText {
public:
    explicit FontText(std::string text) : m_text(std::move(text)) {}
    // The file beside a font that differs in its extension only.
    static std::optional<FontText> ReadCompanion(const std::string& fontPath, const char* extension);

    // The rest of the first line with the key: at its start, or anywhere when the key begins with a slash.
    std::optional<std::string_view> Find(std::string_view key) const;
    int GetInteger(std::string_view key, int otherwise) const;
    float GetNumber(std::string_view key, float otherwise) const;

    const std::string& GetText() const { return m_text; }

    static bool ReadLine(std::string_view& text, std::string_view& line); // takes it from the text; false at the end
    static std::string_view ReadWord(std::string_view& text);             // likewise; empty at the end
    static std::string_view GetParenthesis(std::string_view line);        // what stands in the first one, or nothing
    static double ToNumber(std::string_view word, double otherwise = 0);
    static int ToInteger(std::string_view word, int otherwise = 0);

private:
    std::string m_text;
};
}

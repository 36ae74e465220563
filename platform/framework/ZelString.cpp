/*
 * Edits, searches and splits bytes by way of std::string, mostly in place, with null text taken as
 * empty.
 */
#include "platform/framework/ZelString.h"

#include <algorithm>
#include <cstring>

char* ZelString::CastToCharPtr() const { return const_cast<char*>(m_text.c_str()); }

ZelString& ZelString::operator+=(const char* text)
{
    if (text) m_text += text;
    return *this;
}

ZelString& ZelString::operator+=(int number)
{
    m_text += std::to_string(number);
    return *this;
}

int ZelString::Compare(const ZelString& other) const
{
    int order = m_text.compare(other.m_text);
    return (order > 0) - (order < 0);
}

int ZelString::CompareByCase(const ZelString& other) const { return m_text == other.m_text; }

int ZelString::SearchSubString(const char* text, int from, int) const
{
    // Absent is npos, which becomes -1 as an int; a start beyond the end gives the same.
    return int(m_text.find(text ? text : "", size_t(std::max(from, 0))));
}

int ZelString::SearchLast(char c) const { return int(m_text.rfind(c)); }

ZelString ZelString::SubString(int start, int length) const
{
    ZelString part;
    if (start >= 0 && start < GetLengthInChar() && length > 0)
        part.m_text.assign(m_text, size_t(start), size_t(length));
    return part;
}

void ZelString::ReplaceSubString(const char* old, const char* replacement)
{
    if (!old || !*old) return;
    // Both texts may lie inside this one, so the result is built aside.
    std::string result;
    size_t length = std::strlen(old), from = 0;
    // Searching goes on behind each match, so inserted text is not searched again: "aaa" with "aa"
    // replaced by "b" gives "ba".
    for (size_t at; (at = m_text.find(old, from)) != std::string::npos; from = at + length) {
        result.append(m_text, from, at - from);
        if (replacement) result += replacement;
    }
    // As old is not empty, from is 0 only when nothing matched, and the text then stays untouched.
    if (from) m_text = result.append(m_text, from);
}

void ZelString::ReplaceChar(char old, char replacement)
{
    std::replace(m_text.begin(), m_text.end(), old, replacement);
}

std::vector<ZelString> ZelSplit(const char* text, const char* separators)
{
    std::vector<ZelString> pieces;
    std::string piece;
    // Each round skips separators, then takes the run before the next one: ",a,,b" split at ","
    // gives "a" and "b".
    for (text = text ? text : ""; *(text += std::strspn(text, separators)); text += piece.size())
        pieces.push_back((piece.assign(text, std::strcspn(text, separators))).c_str());
    return pieces;
}

// Writes zeros into the text; later calls pass null and the same state.
char* ZelSysStrtok(char* text, const char* separators, char*& state) { return strtok_r(text, separators, &state); }

#pragma once

#include <string>
#include <vector>

// Owned bytes, UTF-8 by habit; comparison is exact and case-sensitive. Positions count from 0, absent is -1.
class ZelString {
public:
    ZelString() = default;
    ZelString(const char* text) : m_text(text ? text : "") {}
    operator const char*() const { return m_text.c_str(); }
    explicit operator bool() const = delete; // would always be true: ask IsEmpty

    char* CastToCharPtr() const;                               // for old signatures; never write through it
    int GetLengthInChar() const { return int(m_text.size()); } // bytes
    bool IsEmpty() const { return m_text.empty(); }

    ZelString& operator+=(const char* text);
    ZelString& operator+=(int number); // in decimal

    int Compare(const ZelString& other) const;       // 0 when equal, else the sign of the byte order
    int CompareByCase(const ZelString& other) const; // the reverse habit: nonzero when equal
    int SearchSubString(const char* text, int from = 0, int = 1) const;
    int SearchLast(char c) const;
    ZelString SubString(int start, int length) const;                // cut to what is there
    void ReplaceSubString(const char* old, const char* replacement); // every occurrence; none: unchanged
    void ReplaceChar(char old, char replacement);

    friend ZelString operator+(ZelString a, const char* b) { return a += b; }
    friend ZelString operator+(ZelString a, int b) { return a += b; }
    friend bool operator==(const ZelString& a, const ZelString& b) { return a.m_text == b.m_text; }
    friend bool operator==(const ZelString& a, const char* b) { return a.m_text == (b ? b : ""); }
    friend bool operator<(const ZelString& a, const ZelString& b) { return a.m_text < b.m_text; }

private:
    std::string m_text;
};

std::vector<ZelString> ZelSplit(const char* text, const char* separators); // leaves out empty pieces
char* ZelSysStrtok(char* text, const char* separators, char*& state);      // strtok_r

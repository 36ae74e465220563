#pragma once

#include "platform/framework/ZelResult.h"

#include <vector>

class ZelString;

class ZelUnicodeChar {
public:
    ZelUnicodeChar(unsigned short unit = 0) : m_unit(unit) {}
    unsigned short ConvertToUC2Bytes() const { return m_unit; }

private:
    unsigned short m_unit;
};

// Owned 16-bit units; const operations may run on several threads at once. Bytes are UTF-8: one that isn't valid
// becomes the unit 0xDC00 + byte and turns back into it, so every file name survives the way there and back.
// Numbers read and print with a decimal point, whatever the locale.
class ZelUnicodeString {
public:
    ZelUnicodeString() = default;
    ZelUnicodeString(const char* utf8);
    ZelUnicodeString(const ZelString& utf8);
    ZelUnicodeString(const ZelUnicodeString& other);
    ZelUnicodeString(ZelUnicodeString&& other) noexcept;
    ZelUnicodeString& operator=(ZelUnicodeString other) noexcept;
    ~ZelUnicodeString();

    void BuildFromUCChar(const unsigned short* units, int count);
    HRESULT BuildFromNum(double value, const char* format); // "%g", "%.3g", "%.2f"; replaces the text
    HRESULT ConvertNumToString(double value, const char* format) { return BuildFromNum(value, format); }
    // Nonzero when the whole text is a number, blanks around it allowed; otherwise value stays as it was.
    int ConvertToNum(int* value, const char* format = "%d") const;
    int ConvertToNum(unsigned int* value, const char* format = "%u") const;
    int ConvertToNum(double* value, const char* format = "%le") const;

    const unsigned short* ConvertToUCChar() const; // ends with 0; valid until the string changes or dies
    const char* ConvertToChar() const;             // UTF-8, the same life

    int GetLengthInChar() const; // units
    bool IsEmpty() const { return GetLengthInChar() == 0; }
    void Empty();
    ZelUnicodeChar operator[](int position) const; // from 0; 0 outside
    void Append(const ZelUnicodeString& text);
    ZelUnicodeString& operator+=(const ZelUnicodeString& text);

    int SearchSubString(const ZelUnicodeString& text, int from = 0) const; // from 0; -1 when absent
    int SearchLastSubString(const ZelUnicodeString& text) const;
    ZelUnicodeString SubString(int start, int length) const; // cut to what is there
    ZelUnicodeString ToLower() const;                        // ASCII letters
    bool EqualsIgnoringCase(const ZelUnicodeString& other) const;

    friend bool operator==(const ZelUnicodeString& a, const ZelUnicodeString& b);
    friend ZelUnicodeString operator+(ZelUnicodeString a, const ZelUnicodeString& b)
    {
        a.Append(b);
        return a;
    }

private:
    void ForgetBytes();

    std::vector<unsigned short> m_units; // with a closing 0, or nothing at all
    mutable char* m_bytes = nullptr;     // made when first asked for, published atomically
};

class ZelSysTSUnicodeString : public ZelUnicodeString {
public:
    virtual ~ZelSysTSUnicodeString();
};

class ZelSysTSCodePage {
public:
    // Bytes written, at most 3 a unit, no closing 0; stops before a character that would be cut.
    static int ConvertUCS2ToUTF8(const unsigned short* units, int count, char* out, int capacity);
    // Units written, never more than count.
    static int ConvertUTF8ToUCS2(const char* bytes, int count, unsigned short* out);
};

// Splits a text that must outlive it, in one pass.
class ZelToken {
public:
    explicit ZelToken(const ZelUnicodeString& text) : m_text(text) {}
    explicit ZelToken(ZelUnicodeString&&) = delete;
    ZelUnicodeString Next(const char* separators); // empty pieces are skipped; empty at the end

private:
    const ZelUnicodeString& m_text;
    int m_position = 0;
};

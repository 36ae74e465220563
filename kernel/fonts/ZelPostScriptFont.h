#pragma once

#include "kernel/fonts/ZelFontText.h"
#include "kernel/fonts/ZelOutlineFont.h"

// A character of a PostScript font: the program that draws it.
struct ZelPostScriptGlyph {
    std::string name, description;
};

// What Type 1 and CID-keyed fonts share. Beside the font file lies its metrics file, ".afm".
class ZelPostScriptFont : public ZelOutlineFont {
public:
    HRESULT GetFontMetrics(ZelFontMetrics& metrics) override;
    void Get(int& underlinePosition, int& underlineThickness) const; // 0 without a metrics file

protected:
    explicit ZelPostScriptFont(const ZelFontRecord& record) : ZelOutlineFont(record) {}

    // What the programs of characters may call, and the transformation of their points.
    struct Dictionary {
        std::vector<std::string> subroutines;
        float matrix[4] = {1, 0, 0, 1};                        // (x, y) becomes (m0 x + m1 y, m2 x + m3 y)
        void SetMatrix(const std::vector<double>& fontMatrix); // of the file, where a unit is the font's size
    };
    // Draws a character as far as it is sound; errors are reported. Answers the advance width.
    int InterpretDescription(const ZelPostScriptGlyph& glyph, const Dictionary& dictionary, ZelBezierGlyph& outline);
    virtual const ZelPostScriptGlyph* FindGlyph(unsigned short) const
    {
        return nullptr;
    } // a part of an accented letter

    static constexpr unsigned int s_fileKey = 55665, s_characterKey = 4330;
    static std::string Decrypt(std::string_view bytes, unsigned int key, int randomBytes); // which go; negative: plain

    static bool ReadMetricsHeader(const std::string& fontPath, ZelOutlineFontHeader& header); // false: no such file
    // Fills in what follows from the full name, the weight and the angle; the short name comes as it is in the file.
    static void CompleteHeader(ZelOutlineFontHeader& header, bool hasMenuName);

    void SetCharacterSet(const std::string& characterSet); // in the registry

private:
    class Interpreter;
};

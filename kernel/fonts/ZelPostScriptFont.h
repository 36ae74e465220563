#pragma once

#include "kernel/fonts/FontFace.h"
#include "kernel/fonts/FontText.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "kernel/fonts/ZelOutlineFont.h"

// What Type 1 and CID-keyed fonts share. Beside the font file lies its metrics file, ".afm".
class ZelPostScriptFont : public ZelOutlineFont {
public:
    HRESULT GetFontMetrics(ZelFontMetrics& metrics) override;
    void Get(int& underlinePosition, int& underlineThickness) const; // 0 without a metrics file

protected:
    ZelPostScriptFont(const zel::FontRecord& record, const char* format); // as FreeType calls it

    // The plain text at the start of the file. Throws the error when no mark ends it.
    static zel::FontText ReadText(const std::string& path, std::string_view mark, ZelFontErrorId error);
    static bool ReadMetricsHeader(const std::string& fontPath, zel::OutlineFontHeader& header); // false: no such file
    // Fills in what follows from the full name, the weight and the angle; the short name comes as it is in the file.
    static void CompleteHeader(zel::OutlineFontHeader& header, bool hasMenuName);

    void SetCharacterSet(const std::string& characterSet); // in the registry
    void ReportMissingMetrics() const;

    zel::FontFace m_face; // in thousandths of the font's size
};

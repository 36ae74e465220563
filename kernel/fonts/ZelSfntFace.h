#pragma once

#include "kernel/fonts/ZelCFFData.h"
#include "kernel/fonts/ZelFontFile.h"
#include "kernel/fonts/ZelFontInformation.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class ZelBezierGlyph;

// One face of a TrueType or OpenType file, or of a collection of them.
class ZelSfntFace {
public:
    ZelSfntFace(const std::string& path, int face);
    static int GetFaceCount(const std::string& path); // 1 for anything but a sound collection

    // --- Glyphs, by their numbers; 0 stands for a missing character ---
    int GetGlyphIndex(unsigned short code) const;
    int GetGlyphCount() const;
    int GetAdvance(int glyph) const;
    struct Box {
        int left = 0, bottom = 0, right = 0, top = 0;
    };
    Box GetBox(int glyph) const;                                // all 0 for a blank
    void LoadOutline(int glyph, ZelBezierGlyph& outline) const; // throws when it asks for too much work
    std::vector<int> GetComponentContours(int glyph) const;     // empty: the glyph isn't made of others
    struct Bearings {
        int advance = 0, first = 0;
    };
    Bearings GetBearings(int glyph, bool vertical) const;
    // Whether the file has the tables for them; otherwise all is 0.
    bool HasBearings(bool vertical) const { return Has(vertical ? "vhea" : "hhea") && Has(vertical ? "vmtx" : "hmtx"); }
    bool HasOutlines() const { return m_cff || (m_glyphs && m_locations && Has("head") && Has("maxp")); }
    int GetKerning(int left, int right) const;
    // What the positioning features of a script add between two glyphs. Nothing: it has no pairs for the script.
    std::optional<int> GetPairAdjustment(int left, int right, const char* script) const;

    // --- The face ---
    struct Metrics {
        int ascent = 0, descent = 0; // the latter counts downwards
        int internalLeading = 0, averageWidth = 0;
        int firstCharacter = 0, lastCharacter = 0;
        bool hasVerticalHeader = false;
        int verticalAscent = 0, verticalDescent = 0;
    };
    Metrics GetMetrics() const;
    struct Style {
        int weight = 0, widthClass = 0;
        int italicAngle = 0; // whole degrees
        int underlinePosition = 0, underlineThickness = 0;
        unsigned int isFixedPitch = 0;
    };
    Style GetStyle() const;
    ZelFontNames GetNames() const;
    HRESULT GetHeader(bool vertical, unsigned short* values) const; // four
    HRESULT GetPanose(ZelFontPanose& panose) const;
    const ZelCFFData* GetCFF() const { return m_cff.get(); }
    bool Has(const char* table) const { return bool(Find(table)); }

private:
    struct Table {
        size_t offset = 0, length = 0;
        explicit operator bool() const { return offset != 0; }
    };
    Table Find(const char* tag) const;
    size_t GetGlyphOffset(int glyph) const; // 0: a blank
    // Components may name each other again and again: all of a glyph share one budget.
    struct Work {
        int components = 1000, points = 100000;
    };
    void LoadOutline(int glyph, ZelBezierGlyph& outline, int depth, Work& work) const;
    template<class Visit> void ForEachComponent(size_t offset, const Visit& visit) const;
    void LoadContours(size_t offset, int contourCount, ZelBezierGlyph& outline, Work& work) const;
    int FindInCoverage(size_t coverage, int glyph) const; // -1: it isn't there

    const std::shared_ptr<const ZelFontFile> m_shared;
    const ZelFontFile& m_file;
    size_t m_directory = 0;
    Table m_glyphs, m_locations;
    std::unique_ptr<ZelCFFData> m_cff;
};

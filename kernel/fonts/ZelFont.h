#pragma once

#include "kernel/fonts/ZelFontInformation.h"
#include "kernel/fonts/ZelGeomText.h"
#include "kernel/fonts/ZelGlyph.h"
#include "platform/framework/ZelMetaClass.h"
#include "platform/framework/ZelResult.h"
#include "platform/framework/ZelString.h"

#include <memory>
#include <mutex>
#include <vector>

class ZelError;
class ZelUnicodeString;
namespace zel {
struct FontRecord;
}

enum ZelFontKind : short { ZelStrokeKind, ZelType1Kind, ZelTrueTypeKind, ZelCIDKind, ZelOpenTypeKind };
enum ZelFontType : int { ZelUnknownFontType = -1 }; // the kinds, but for stroke fonts with Asian glyphs
enum ZelFontStyle : int {};

// A font of the registry, which owns it: everybody who asks for its name gets the same object. It measures texts and
// turns them into lines or triangles.
//
// The registry comes into being with the first request. All texts and readers share one lock, so that any thread can
// draw and measure. What Show2DText answers belongs to the calling thread and lasts until its next text.
class ZelFont {
    ZEL_ROOT_CLASS(ZelFont)
    ZelFont(const ZelFont&) = delete;
    ZelFont& operator=(const ZelFont&) = delete;
    virtual ~ZelFont();

    // --- The registry. Names are those of the files, as "DejaVuSans.ttf"; indices count from 0. Files lie in folders
    //     "TrueType", "OpenType", "PostScript", "Stroke" or, collections, "Fonts" below those that the variable
    //     "ZelFontPath" names. Beside a PostScript font lies its ".afm" file, and an ".inf" file with the line
    //     "CapHeight 722", or whatever the other one says: without it texts are half as large again ---
    // The version is sGetVisuFontCurrentVersion() for new texts. Null: reported on the error stream.
    static ZelFont* sGetFont(const char* name, unsigned int version);
    static void sUnloadFont(const char* name); // the exact name; no text may show it any more
    static void sChangeFontPath(const char* name, const char* path);
    // The font of another file in place of a registered one; null: it can't be read, which is reported once.
    static ZelFont* sGetFontInstead(const char* name, const char* path);
    static int sGetFontCount();
    static const char* sGetFontName(int number); // from 1
    static const char* sGetDefaultFont();
    static void sGetDefaultFont(char*& font, char*& variablePitch, char*& fixedPitch);
    static ZelFont* sGetDefaultStrokeFont(); // null: none
    static void sGetFontGeneralInformation(int index, ZelString& name, int& kind, ZelString& characterSet);
    // Names, weight and so on of an outline font; a stroke font has none, and nothing is written.
    static void sGetFontOtherGeneralInformation(int index, ZelString& longName, ZelString& shortName, int& bold,
                                                int& italic, ZelString& family, int& variablePitch, float& italicAngle,
                                                ZelString& weight, ZelString& fullName, ZelString& fontName);
    static void sGetFontStyle(int index, int& bold, int& italic);
    static unsigned int sGetVisuFontCurrentVersion() { return 21000; } // of the text rules, for new texts
    static void sResetEnvironment(); // sUnloadFont for all; the next request looks for the files again
    static int IsTextFilled();       // else outlined
    static void sSendErrorMessage(const char* className, const ZelError* error);
    static std::unique_lock<std::recursive_mutex> Lock();

    // --- Layout. All that take a set need what the first operation derives for it ---
    static void sComputeGeomAttributeSet(Zel2DGeomTextAttributeSet& set, const float* position, const ZelUnicodeString&,
                                         float height, int horizontalAnchor, int verticalAnchor, int pitchMode,
                                         const ZelFont* font, int path, float orientation, float characterSpacing,
                                         float widthRatio, float slant, int kerning, unsigned int fontVersion);
    static void sComputeTextGlobalMetrics(Zel2DGeomTextBoundingBox& box, const ZelUnicodeString& text,
                                          Zel2DGeomTextAttributeSet& set, const ZelFont* font); // null: the default one
    // The lines, for cursors, are an array of three vectors, or null: below, in the middle and on top of the text, or
    // from left to right in vertical ones. Each gets x and y of its start, of the middle of each gap between
    // characters, and of its end. An empty text leaves them alone.
    void Compute2DGeomTextBoundingBox(int count, const unsigned short* codes, const Zel2DGeomTextAttributeSet& set,
                                      Zel2DGeomTextBoundingBox& box, std::vector<float>* lines);
    void Compute2DGeomTextBoundingBox(const ZelUnicodeString& text, const Zel2DGeomTextAttributeSet& set,
                                      Zel2DGeomTextBoundingBox& box);
    // The characters under a rectangle along the text (start, end, two distances to the side), and lines along them.
    void ComputeTextApplicativeMetrics(int& first, int& last, std::vector<float>& lineA, std::vector<float>& lineB,
                                       const ZelUnicodeString& text, Zel2DGeomTextAttributeSet& set,
                                       const float* rectangle);

    // --- Geometry, placed by the box that was computed for the same text ---
    enum ShowMode { Filled = 0, Pixmaps = 1, Outlined = 2, Pixmap = 3 };
    // The address of a Zel2DGeomTextTriPrimitiveList (filled) or Zel2DGeomTextPolylineList (outlined), 0 for nothing.
    // No pixels are made.
    intptr_t Show2DText(int mode, PixmapRenderingInformationType* target, int count, const unsigned short* codes,
                        const Zel2DGeomTextAttributeSet& set, const Zel2DGeomTextBoundingBox& box);
    intptr_t Tess2DText(int fill, int count, const unsigned short* codes, const Zel2DGeomTextAttributeSet& set,
                        const Zel2DGeomTextBoundingBox& box);
    // Model units from the start point on.
    HRESULT GetTextPolyLine(const ZelUnicodeString& text, const Zel2DGeomTextAttributeSet& set,
                            Zel2DGeomTextPolylineList& lines);

    // --- What the font is ---
    int GetRegistryIndex() const { return m_index; }
    unsigned int GetSerial() const { return m_serial; } // from 1; no two fonts of a process have the same
    ZelFontKind GetKind() const { return m_kind; }
    const char* GetName() const { return m_name.CastToCharPtr(); }
    const char* GetPath() const { return m_path.CastToCharPtr(); }
    ZelFontType GetFontType() const { return m_type; }
    void SetFontType(ZelFontType type) { m_type = type; }
    ZelFontStyle GetFontStyle() const { return m_style; }
    void SetFontStyle(ZelFontStyle style) { m_style = style; }
    void GetFontPath(ZelUnicodeString& first, ZelUnicodeString& second) const; // two texts that applications keep here
    void SetFontPath(const ZelUnicodeString& first, const ZelUnicodeString& second);
    short GetAscent() const { return m_ascent; } // font units, as the next ones
    short GetCapHeight() const { return m_capHeight; }
    short GetDescent() const { return m_descent; }
    virtual int HasCharacter(unsigned short code); // otherwise a text shows another one, or a box
    int ComputeMinBitmapHeight() const;            // 16 for the Asian character sets, else 12

    virtual ZelFont* GetFontForVersion(unsigned int /*version*/) { return this; } // that draws texts made then

    // --- Information tables of the file, for applications that lay out text themselves. E_FAIL: it has none ---
    virtual HRESULT GetFontNames(ZelFontNames&) { return E_FAIL; }
    virtual HRESULT GetFontMetrics(ZelFontMetrics& metrics);
    // The widths of the characters up to the last one, by their codes; for free(). Only TrueType and OpenType have
    // them.
    HRESULT GetPrintFontMetrics(int& ascender, int& descender, int& capHeight, int& stemWidth, int& firstCharacter,
                                int& lastCharacter, int& count, int*& widths);
    virtual HRESULT GetFontHorHeader(ZelFontHorHeader&) { return E_FAIL; }
    virtual HRESULT GetFontVerHeader(ZelFontVerHeader&) { return E_FAIL; }
    virtual HRESULT GetGlyphHorHeader(unsigned short, ZelGlyphHorHeader&) { return E_FAIL; }
    virtual HRESULT GetGlyphVerHeader(unsigned short, ZelGlyphVerHeader&) { return E_FAIL; }
    virtual HRESULT GetFontPanoseInfo(ZelFontPanose&) { return E_FAIL; }
    virtual HRESULT GetFontPostscriptInfo(ZelFontPostScriptInfo&) { return E_FAIL; }

protected:
    explicit ZelFont(const zel::FontRecord& record);

    // The glyph of a character, or null when the font has none. Readers load it here, on first use.
    virtual const ZelGlyph* GetGlyph(unsigned short code) = 0;
    virtual int GetKerning(unsigned short /*left*/, unsigned short /*right*/) { return 0; } // font units
    virtual int GetAdvance(unsigned short /*code*/) const { return -1; }                    // -1: the font can't say
    virtual void FitToCell(unsigned short /*code*/, const ZelGlyph*, int& /*right*/, int& /*left*/) {} // fixed pitch
    virtual bool HasStretchedGaps(int /*path*/) const { return false; } // gaps grow with the width ratio

    short m_ascent = 0, m_capHeight = 0, m_descent = 0, m_cellRight = 0, m_cellLeft = 0;
    short m_pitch = -1;                      // 1 proportional, 0 fixed, -1: the text chooses
    unsigned short m_defaultCharacter = '_'; // drawn for those that the font lacks

private:
    // A character on its way along the path.
    struct Character {
        const ZelGlyph* glyph;
        int top, bottom, right, left;
        float gap, advance; // before it, with the kerning; and its own
    };
    std::vector<Character> MeasureCharacters(int count, const unsigned short* codes,
                                             const Zel2DGeomTextAttributeSet& set);
    template<class List> void Place(int count, const unsigned short* codes, const Zel2DGeomTextAttributeSet& set,
                                    const float* start, List& list);

    const unsigned int m_serial;
    const int m_index;
    const ZelFontKind m_kind;
    const ZelString m_name, m_path;
    ZelFontType m_type = ZelUnknownFontType;
    ZelFontStyle m_style{};
    ZelUnicodeString m_pathTexts[2];
};

#pragma once

#include "kernel/fonts/FontFile.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "platform/framework/ZelShortMemory.h"

#include <memory>
#include <string>

class ZelBezierGlyph;
struct FT_FaceRec_;

namespace zel {
// For calls of FreeType. Without memory it may go on with a part of the font, or take it for damaged: then this throws,
// and the next try may find all.
template<class Call> auto WithMemory(Call&& call)
{
    const ShortMemoryWatch watch;
    auto answer = call();
    if (watch.HasSeenAny()) throw std::bad_alloc();
    return answer;
}

// A face of a font file, which FreeType reads. Under ZelFont::Lock
class FontFace {
public:
    // Throws when the file can't be read, and the given errors when what it holds, or a glyph alone, is damaged.
    FontFace(const std::string& path, int number, ZelFontErrorId damage = FoInNotReadable,
             ZelFontErrorId glyphDamage = FoInNotReadable);
    static int GetCount(const std::string& path); // 1 for anything but a sound collection

    FT_FaceRec_* Get() const { return m_face.get(); }
    const char* GetPath() const { return m_path.c_str(); }

    void SetUnits(int count); // that an em has in the outlines; throws when there can be none
    struct Extents {
        int left = 0, bottom = 0, right = 0, top = 0; // all 0 for a blank
        int advance = 0;
    };
    Extents LoadOutline(int glyph, ZelBezierGlyph& outline) const; // throws when the glyph is damaged

private:
    void Check(bool isSound) const;

    const std::string m_path;
    const ZelFontErrorId m_damage, m_glyphDamage;
    const std::shared_ptr<const FontFile> m_file; // FreeType reads in it
    const std::unique_ptr<FT_FaceRec_, int (*)(FT_FaceRec_*)> m_face;
};
}

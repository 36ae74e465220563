#pragma once

#include "kernel/fonts/FontFile.h"

#include <memory>
#include <string>

class ZelBezierGlyph;
struct FT_FaceRec_;

namespace zel {
// A face of a font file, which FreeType reads. Under ZelFont::Lock
class FontFace {
public:
    FontFace(const std::string& path, int number); // throws when it can't be read
    static int GetCount(const std::string& path);  // 1 for anything but a sound collection

    FT_FaceRec_* Get() const { return m_face.get(); }
    const char* GetPath() const { return m_path.c_str(); }

    void SetUnits(int count); // that an em has in the outlines; throws when there can be none
    struct Extents {
        int left = 0, bottom = 0, right = 0, top = 0; // all 0 for a blank
        int advance = 0;
    };
    Extents LoadOutline(int glyph, ZelBezierGlyph& outline) const; // throws when the glyph is damaged

private:
    const std::string m_path;
    const std::shared_ptr<const FontFile> m_file; // FreeType reads in it
    const std::unique_ptr<FT_FaceRec_, void (*)(FT_FaceRec_*)> m_face;
};
}

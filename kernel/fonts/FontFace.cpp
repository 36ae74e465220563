#include "kernel/fonts/FontFace.h"

#include "kernel/fonts/ZelBezierGlyph.h"
#include "kernel/fonts/ZelFontResourceError.h"

#include <algorithm>
#include <new>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

using namespace zel;

namespace {
FT_Library GetLibrary()
{
    static const FT_Library library = [] { // texts last until the end
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

void Check(FT_Error error, const char* path)
{
    if (error == FT_Err_Out_Of_Memory) throw std::bad_alloc(); // the file is well: the next try may read it
    if (error) ZelThrowFontError(FoInNotReadable, path);
}

FT_Face OpenFace(const FontFile& file, const std::string& path, int number)
{
    FT_Face face = nullptr;
    Check(FT_New_Memory_Face(GetLibrary(), file.At(0), FT_Long(file.GetSize()), number, &face), path.c_str());
    return face;
}

constexpr float unit = 64; // FreeType counts in parts of a pixel
}

FontFace::FontFace(const std::string& path, int number)
    : m_path(path), m_file(FontFile::Share(path)),
      m_face(OpenFace(*m_file, path, number), [](FT_Face face) { FT_Done_Face(face); })
{
}

int FontFace::GetCount(const std::string& path)
{
    constexpr FT_Long most = 256;
    FT_Face face = nullptr;
    if (FT_New_Face(GetLibrary(), path.c_str(), -1, &face)) return 1; // it looks at the first bytes alone
    const FT_Long count = face->num_faces;
    FT_Done_Face(face);
    return count > 0 && count <= most ? int(count) : 1;
}

// A pixel for each unit: outlines keep fractions.
void FontFace::SetUnits(int count) { Check(FT_Set_Pixel_Sizes(Get(), 0, FT_UInt(count)), GetPath()); }

FontFace::Extents FontFace::LoadOutline(int glyph, ZelBezierGlyph& outline) const
{
    Check(FT_Load_Glyph(Get(), FT_UInt(glyph), FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP), GetPath());
    using Glyph = ZelBezierGlyph;
    static constexpr auto place = [](const FT_Vector* v) {
        return Glyph::Point{float(v->x) / unit, float(v->y) / unit};
    };
    static constexpr FT_Outline_Funcs segments = {
        [](const FT_Vector* to, void* glyph) { return static_cast<Glyph*>(glyph)->AddMove(place(to)), 0; },
        [](const FT_Vector* to, void* glyph) { return static_cast<Glyph*>(glyph)->AddLine(place(to)), 0; },
        [](const FT_Vector* control, const FT_Vector* to, void* glyph) {
            return static_cast<Glyph*>(glyph)->AddQuadratic(place(control), place(to)), 0;
        },
        [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* glyph) {
            return static_cast<Glyph*>(glyph)->AddCurve(place(first), place(second), place(to)), 0;
        },
        0,
        0};
    FT_Outline& read = m_face->glyph->outline;
    FT_Outline_Decompose(&read, &segments, &outline);
    FT_BBox box;
    FT_Outline_Get_CBox(&read, &box);
    const auto toUnits = [](FT_Pos length) { // in reason: layouts add up what damaged letters have
        constexpr FT_Pos farthest = 0xFFFF;
        return int(std::clamp(length / FT_Pos(unit), -farthest, farthest));
    };
    return {toUnits(box.xMin), toUnits(box.yMin), toUnits(box.xMax), toUnits(box.yMax),
            toUnits(m_face->glyph->metrics.horiAdvance)};
}

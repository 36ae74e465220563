#include "kernel/fonts/FontFace.h"

#include "kernel/fonts/ZelBezierGlyph.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include FT_OUTLINE_H

using namespace zel;

namespace {
void* Allocate(FT_Memory, long size)
{
    void* const block = ::operator new(size_t(size), std::nothrow);
    if (!block) ZelTellShortMemory();
    return block;
}
void Free(FT_Memory, void* block) { ::operator delete(block); }
void* Reallocate(FT_Memory memory, long before, long size, void* block)
{
    void* const other = Allocate(memory, size);
    if (!other) return nullptr;
    std::memcpy(other, block, size_t(std::min(before, size)));
    Free(memory, block);
    return other;
}

FT_Library GetLibrary()
{
    static FT_MemoryRec_ s_memory = {nullptr, Allocate, Free, Reallocate};
    static const FT_Library library =
        WithMemory([] {
            FT_Library made = nullptr;
            FT_New_Library(&s_memory, &made);
            if (made) FT_Add_Default_Modules(made), FT_Set_Default_Properties(made);
            return std::unique_ptr<FT_LibraryRec_, FT_Error (*)(FT_Library)>(made, FT_Done_Library);
        }).release(); // texts last until the end
    return library;
}

using Face = std::unique_ptr<FT_FaceRec_, FT_Error (*)(FT_Face)>;

Face OpenFace(const FontFile& file, int number)
{
    return WithMemory([&] {
        FT_Face face = nullptr;
        FT_New_Memory_Face(GetLibrary(), file.At(0), FT_Long(file.GetSize()), number, &face);
        return Face(face, FT_Done_Face);
    });
}

constexpr float unit = 64; // FreeType counts in parts of a pixel
}

FontFace::FontFace(const std::string& path, int number, ZelFontErrorId damage, ZelFontErrorId glyphDamage)
    : m_path(path), m_damage(damage), m_glyphDamage(glyphDamage), m_file(FontFile::Share(path)),
      m_face(OpenFace(*m_file, number))
{
    Check(m_face != nullptr);
}

void FontFace::Check(bool isSound) const
{
    if (!isSound) ZelThrowFontError(m_damage, GetPath());
}

int FontFace::GetCount(const std::string& path)
{
    constexpr FT_Long most = 256;
    FT_Face face = nullptr;
    // It looks at the first bytes alone.
    if (WithMemory([&] { return FT_New_Face(GetLibrary(), path.c_str(), -1, &face); })) return 1;
    const FT_Long count = face->num_faces;
    FT_Done_Face(face);
    return count > 0 && count <= most ? int(count) : 1;
}

// A pixel for each unit: outlines keep fractions.
void FontFace::SetUnits(int count)
{
    Check(WithMemory([&] { return FT_Set_Pixel_Sizes(Get(), 0, FT_UInt(count)); }) == 0);
}

FontFace::Extents FontFace::LoadOutline(int glyph, ZelBezierGlyph& outline) const
{
    constexpr int mode = FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP;
    if (WithMemory([&] { return FT_Load_Glyph(Get(), FT_UInt(glyph), mode); })) {
        char name[64] = "";
        if (FT_Get_Glyph_Name(Get(), FT_UInt(glyph), name, sizeof name))
            std::snprintf(name, sizeof name, "%d", glyph); // the font has no names for them
        ZelThrowFontError(m_glyphDamage, GetPath(), name);
    }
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

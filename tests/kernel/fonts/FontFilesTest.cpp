// Real fonts of this machine: filled and outlined text agree, and damaged files do no harm.
#include "kernel/fonts/ZelSfntFonts.h"
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

namespace {
namespace fs = std::filesystem;
constexpr char stroke[] = "20 20 ZERO\n$ 005F\n0 -2 10 0 ;\n";
constexpr char text[] = "AVATAR \xC3\xA4g%&@8";
const struct {
    const char *folder, *path;
} files[] = {{"TrueType", "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"},
             {"TrueType", "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf"},
             {"OpenType", "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Italic.otf"}};

std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

double GetFilledArea(const Zel2DGeomTextTriPrimitiveList& list)
{
    double area = 0;
    size_t first = 0;
    for (size_t k = 0; k < list.kinds.size(); ++k) {
        const auto point = [&](int i) {
            return &list.vertices.at(size_t(2 * (list.indices.at(first + size_t(i)) - 1)));
        };
        const int size = list.sizes[k], triangles = 4, fan = 6;
        for (int i = 0; i + 2 < size; i += list.kinds[k] == triangles ? 3 : 1) {
            const float *a = point(list.kinds[k] == fan ? 0 : i), *b = point(i + 1), *c = point(i + 2);
            area += std::abs((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
        }
        first += size_t(size);
    }
    return area;
}

double GetOutlinedArea(const Zel2DGeomTextPolylineList& list) // holes run the other way
{
    double area = 0;
    const float* p = list.points.data();
    for (int size : list.sizes) {
        for (int i = 0; i + 1 < size; ++i) area += p[2 * i] * p[2 * i + 3] - p[2 * i + 2] * p[2 * i + 1];
        p += 2 * size;
    }
    return std::abs(area) / 2;
}

TEST(FontFiles, FilledAndOutlinedTextHaveTheSameArea)
{
    const TemporaryFolder folder;
    folder.Write("Stroke/SSS2.font", stroke);
    for (const auto& file : files) {
        if (!fs::exists(file.path)) GTEST_SKIP() << file.path;
        folder.Write(std::string(file.folder) + "/" + fs::path(file.path).filename().string(), ReadFile(file.path));
    }
    const EnvironmentVariable path("ZelFontPath", folder.Path().c_str()), user("ZelUserSettingPath", nullptr);
    const EnvironmentVariable tessellation("ZelVisTesselation", "1");
    ZelFont::sResetEnvironment();
    for (const auto& file : files) {
        const std::string name = fs::path(file.path).filename().string();
        SCOPED_TRACE(name);
        ZelFont* const font = ZelFont::sGetFont(name.c_str(), ZelFont::sGetVisuFontCurrentVersion());
        ASSERT_NE(font, nullptr);
        const float position[] = {0, 0};
        double lengths[2];
        for (int kerning = 0; kerning < 2; ++kerning) {
            Zel2DGeomTextAttributeSet set;
            ZelFont::sComputeGeomAttributeSet(set, position, text, 100, 0, 3, 1, font, 0, 0, -10000, 1, 0, kerning,
                                              ZelFont::sGetVisuFontCurrentVersion());
            Zel2DGeomTextBoundingBox box;
            font->Compute2DGeomTextBoundingBox(text, set, box);
            lengths[kerning] = box.length;
            const ZelUnicodeString characters(text);
            const auto show = [&](int fill) {
                return font->Tess2DText(fill, characters.GetLengthInChar(), characters.ConvertToUCChar(), set, box);
            };
            const double filled = GetFilledArea(*reinterpret_cast<Zel2DGeomTextTriPrimitiveList*>(show(1)));
            const double outlined = GetOutlinedArea(*reinterpret_cast<Zel2DGeomTextPolylineList*>(show(0)));
            EXPECT_NEAR(filled, outlined, outlined * 0.01);
            EXPECT_GT(filled, 10000);
        }
        EXPECT_LT(lengths[1], lengths[0]) << "A and V move together";
    }
}

TEST(FontFiles, DamagedFilesAreRefusedOrDrawn)
{
    const TemporaryFolder folder;
    std::mt19937 random(7);
    for (const auto& file : files) {
        if (!fs::exists(file.path)) GTEST_SKIP() << file.path;
        const std::string sound = ReadFile(file.path);
        for (int round = 0; round < 40; ++round) {
            std::string bytes = sound;
            if (round % 4 == 0) bytes.resize(random() % bytes.size());
            for (int i = 0; i < 30 && !bytes.empty(); ++i) // the tables are at the front
                bytes[random() % (i % 2 ? bytes.size() : std::min<size_t>(bytes.size(), 4000))] = char(random());
            const std::string path = folder.Write("font", bytes);
            try {
                const ZelSfntFace face(path, int(random() % 3));
                for (unsigned short code = 32; code < 400; code += 7) {
                    const int glyph = face.GetGlyphIndex(code);
                    ZelBezierGlyph outline;
                    face.LoadOutline(glyph, outline);
                    std::vector<int> sizes;
                    std::vector<float> points;
                    outline.Flatten(1, sizes, points);
                    face.GetBox(glyph);
                    face.GetPairAdjustment(glyph, glyph + 1, "latn");
                    face.GetKerning(glyph, glyph + 1);
                }
                face.GetNames();
            } catch (const ZelError&) {
            }
        }
    }
}
}

// Real fonts of this machine: filled and outlined text agree, and damaged files do no harm.
#include "kernel/fonts/ZelFontServices.h"
#include "kernel/fonts/ZelSfntFonts.h"
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <random>

using namespace zel;

namespace {
namespace fs = std::filesystem;
// The tests that look fonts up by name first write this small stroke font into their folder as
// SSS2.font.
constexpr char stroke[] = "20 20 ZERO\n$ 005F\n0 -2 10 0 ;\n";
// The escapes are the two UTF-8 bytes of a small a with two dots. The g after them is no
// hexadecimal digit and so ends the second escape; a letter from a to f there would be read as
// part of it.
constexpr char text[] = "AVATAR \xC3\xA4g%&@8";
// The folder is the one below the font path that the copy goes to. Tests further down pick entries
// by index and compare them with exact numbers, so the order must stay.
const struct {
    const char *folder, *path;
} files[] = {{"TrueType", "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"},
             {"TrueType", "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf"},
             {"OpenType", "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Italic.otf"}};

std::string ReadFile(const std::string& path)
{
    // A file that cannot be opened gives an empty string, which the fixture below uses to tell
    // that the font is missing.
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

// Adds up the triangles of all primitives without regard to their direction, since the triangles
// of a strip turn alternately. Triangles that overlapped would count twice and make the sum larger
// than the outlined area.
double GetFilledArea(const Zel2DGeomTextTriPrimitiveList& list)
{
    double area = 0;
    size_t first = 0;
    for (size_t k = 0; k < list.kinds.size(); ++k) {
        const auto point = [&](int i) {
            // Indices start at 1, so index 1 is the pair at 0 and 1 of the vertices. at() turns an
            // index outside the list into an exception instead of a stray read.
            return &list.vertices.at(size_t(2 * (list.indices.at(first + size_t(i)) - 1)));
        };
        const int size = list.sizes[k], triangles = 4, fan = 6;
        // Separate triangles advance by three points, fans and strips by one. Six points are thus
        // two triangles of kind 4, while a fan of five has three: 0 1 2, 0 2 3 and 0 3 4.
        for (int i = 0; i + 2 < size; i += list.kinds[k] == triangles ? 3 : 1) {
            const float *a = point(list.kinds[k] == fan ? 0 : i), *b = point(i + 1), *c = point(i + 2);
            area += std::abs((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
        }
        // The indices of the primitives lie one after the other, so the next one starts where this
        // one ends.
        first += size_t(size);
    }
    return area;
}

double GetOutlinedArea(const Zel2DGeomTextPolylineList& list) // holes run the other way
{
    // Twice the signed area, summed over the sides. The unit square 0,0 1,0 1,1 0,1 0,0 gives 0 +
    // 1 + 1 + 0 = 2, and so 1 after halving. No closing side is added, so an outline has to repeat
    // its first point. The sign is dropped only at the end, because holes have to be subtracted
    // before.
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
    // These variables hold until the end of the test. They have to be set before the reset below,
    // so that the lookups after it start from this folder.
    const EnvironmentVariable path("ZelFontPath", folder.Path().c_str()), user("ZelUserSettingPath", nullptr);
    const EnvironmentVariable tessellation("ZelVisTesselation", "1");
    ZelFont::sResetEnvironment();
    for (const auto& file : files) {
        const std::string name = fs::path(file.path).filename().string();
        SCOPED_TRACE(name);
        ZelFont* const font = ZelFont::sGetFont(name.c_str(), ZelFont::sGetVisuFontCurrentVersion());
        ASSERT_NE(font, nullptr);
        EXPECT_TRUE(font->HasCharacter('A'));
        EXPECT_FALSE(font->HasCharacter(0x4E00)) << "Chinese";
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
            // The flag decides what the untyped result points to, triangles for 1 and polylines
            // for 0. Each cast must go with its flag.
            const double filled = GetFilledArea(*reinterpret_cast<Zel2DGeomTextTriPrimitiveList*>(show(1)));
            const double outlined = GetOutlinedArea(*reinterpret_cast<Zel2DGeomTextPolylineList*>(show(0)));
            EXPECT_NEAR(filled, outlined, outlined * 0.01);
            // Two empty results would agree as well. The limit, the area of one square of the text
            // height 100, rules that out.
            EXPECT_GT(filled, 10000);
        }
        EXPECT_LT(lengths[1], lengths[0]) << "A and V move together";
    }
}

TEST(FontFiles, DamagedFilesAreRefusedOrDrawn)
{
    const TemporaryFolder folder;
    // The fixed seed makes each run damage the same bytes, so a failure can be repeated.
    std::mt19937 random(7);
    for (const auto& file : files) {
        if (!fs::exists(file.path)) GTEST_SKIP() << file.path;
        const std::string sound = ReadFile(file.path);
        for (int round = 0; round < 40; ++round) {
            std::string bytes = sound;
            // Every fourth round also cuts the file at a random length, which may be zero. The
            // loop below therefore checks for emptiness before it divides by the size.
            if (round % 4 == 0) bytes.resize(random() % bytes.size());
            // Even steps hit the first 4000 bytes, odd ones any place in the file, so both the
            // table directory and the data get damaged.
            for (int i = 0; i < 30 && !bytes.empty(); ++i) // the tables are at the front
                bytes[random() % (i % 2 ? bytes.size() : std::min<size_t>(bytes.size(), 4000))] = char(random());
            const std::string path = folder.Write("font", bytes);
            // A ZelError is a proper answer to a damaged file, as is a result of whatever shape,
            // so nothing is compared. Another kind of exception, a crash or a hang would fail the
            // test. The first error ends the round, and the calls after it are not reached.
            try {
                const SfntFace face(path, 0);
                for (unsigned short code = 32; code < 400; code += 7) {
                    const int glyph = face.GetGlyphIndex(code);
                    ZelBezierGlyph outline;
                    face.LoadOutline(glyph, outline);
                    std::vector<int> sizes;
                    std::vector<float> points;
                    outline.Flatten(1, sizes, points);
                    face.GetComponentContours(glyph);
                    face.GetPairAdjustment(glyph, glyph + 1, "latn");
                    face.GetKerning(glyph, glyph + 1);
                }
                face.GetNames();
                face.GetStemWidth();
            } catch (const ZelError&) {
            }
        }
    }
}

// --- Files that ask for endless work ---

void Put(std::string& bytes, std::initializer_list<int> words) // of two bytes
{
    // High byte first, as font files have it. Only the lower 16 bits are kept: -1 becomes FF FF,
    // and longer numbers must be passed as two words, the upper one first.
    for (const int word : words) bytes += {char(word >> 8), char(word)};
}

// A font of some glyphs, 500 wide. A table of the same name replaces the usual one.
std::string MakeFont(const std::map<std::string, std::string>& tables, int glyphCount = 1)
{
    std::string map, head(18, '\0'), header(34, '\0'), metrics, maximums;
    // The only range covers 0xFFFF alone, so other characters such as 'A' have no entry and end at
    // glyph 0. That is why the fonts below put the glyph they want to test there.
    Put(map, {0, 1, 3, 1, 0, 12, 4, 24, 0, 2, 0, 0, 0, 0xFFFF, 0, 0xFFFF, 1, 0});
    Put(head, {1000}); // units of a square
    // The zeros that fill the table also choose the short form of "loca", in which places are
    // given as half the byte offset. The tests divide by two for this reason.
    head.resize(54);
    Put(header, {1});
    Put(metrics, {500, 0});
    // One full pair of advance and bearing, then only a bearing for each further glyph: 4 bytes
    // for one glyph, 42 for twenty. Glyphs without an advance of their own take the last one, 500.
    metrics.resize(size_t(2 + 2 * glyphCount));
    Put(maximums, {1, 0, glyphCount});
    maximums.resize(32);
    std::map<std::string, std::string> all = tables;
    // insert leaves keys that are already there alone, so the tables of the caller win. The map
    // also keeps the tags sorted, as the directory of a font wants them.
    all.insert({{"cmap", map}, {"head", head}, {"hhea", header}, {"hmtx", metrics}, {"maxp", maximums}});
    std::string font = tables.count("CFF ") ? "OTTO" : std::string{0, 1, 0, 0}, data;
    Put(font, {int(all.size()), 0, 0, 0});
    for (const auto& [tag, bytes] : all) {
        // Data starts behind the 12 bytes of the header and 16 for each table. With seven tables
        // the first lies at 12 + 112 = 124, and the second at 160 if the first has 36 bytes.
        const size_t offset = 12 + 16 * all.size() + data.size();
        font += tag;
        // The checksum stays zero; offset and length follow, each as an upper and a lower word.
        Put(font, {0, 0, int(offset >> 16), int(offset), int(bytes.size() >> 16), int(bytes.size())});
        data += bytes;
    }
    return font + data;
}

std::string MakeEndlessCFF() // with a subroutine that calls itself twelve times
{
    std::string calls;
    // The byte 32 stands for -107, to which the format adds 107 for short lists of subroutines,
    // and 29 calls the global subroutine of that number. A limit on depth alone would not help:
    // twelve calls on each of ten levels are 12^10, some 62 billion.
    for (int i = 0; i < 12; ++i) calls += {32, 29}; // number 0
    // A list of one entry: the count, offsets of one byte, the offsets 1 and size + 1, then the
    // data. The end must fit into that byte, so entries have to stay short; the longest here has
    // 24 bytes.
    const auto index = [](const std::string& entry) { return std::string{0, 1, 1, 1, char(entry.size() + 1)} + entry; };
    const std::string names = index("x"), none(2, '\0'), subroutines = index(calls);
    const std::string dictionary{28, 0, 60, 17}; // where the characters are
    std::string cff = std::string{1, 0, 4, 1} + names + index(dictionary) + none + subroutines;
    // The parts before take 4 + 6 + 9 + 2 + 29 = 50 bytes. Filling up to 60 puts the characters
    // where the dictionary says; both numbers have to change together.
    cff.resize(60);
    return cff + index(std::string{32, 29, 14});
}

TEST(FontFiles, EndlessWorkIsRefused)
{
    const TemporaryFolder folder;
    ZelBezierGlyph outline;

    // Glyphs of thirty components that are all the glyph itself, or the next one
    constexpr int glyphs = 20, components = 30;
    // With step 0 a glyph contains itself, which a check for cycles would find. With step 1 there
    // is no cycle, but the first glyph leads to 30^19 loads of the last one, so the amount of work
    // must be limited too.
    for (const int step : {0, 1}) {
        std::string data, places;
        for (int glyph = 0; glyph < glyphs; ++glyph) {
            Put(places, {int(data.size()) / 2});
            // -1 marks a glyph made of components. The last glyph has no contours instead, which
            // ends the chain and lets it load without an error below.
            Put(data, {glyph + 1 < glyphs ? -1 : 0, 0, 0, 0, 0});
            // The flag 0x20 says that another component follows, so it is missing from the
            // thirtieth.
            for (int i = 0; i < components; ++i) Put(data, {i + 1 < components ? 0x20 : 0, glyph + step, 0});
        }
        Put(places, {int(data.size()) / 2});
        const std::string font = MakeFont({{"glyf", data}, {"loca", places}}, glyphs);
        const SfntFace face(folder.Write("components.ttf", font), 0);
        EXPECT_THROW(face.LoadOutline(0, outline), ZelError);
        // The advance comes from the metrics and does not need the outline that was refused.
        EXPECT_EQ(face.GetAdvance(0), 500);
        EXPECT_NO_THROW(face.LoadOutline(glyphs - 1, outline));
    }

    const SfntFace endless(folder.Write("endless.otf", MakeFont({{"CFF ", MakeEndlessCFF()}})), 0);
    EXPECT_THROW(endless.LoadOutline(0, outline), ZelError);

    // Features, lookups and their tables by the ten thousands, which share their bytes
    std::string pairs;
    constexpr int many = 30000;
    // Offsets of the three lists. The header has 10 bytes and the first two lists 20 each, hence
    // 10, 30 and 50; a word more in one of them would shift those behind it.
    Put(pairs, {1, 0, 10, 30, 50});
    Put(pairs, {1, 'l' << 8 | 'a', 't' << 8 | 'n', 8, 4, 0, 0, 0, many, 0}); // the script
    Put(pairs, {1, 'k' << 8 | 'e', 'r' << 8 | 'n', 8, 0, many, 0, 0, 0, 0}); // the feature
    Put(pairs, {1, 4, 2, 0, many});                                          // the lookup
    // Zeros make room for the long arrays the counts promise, and as indices they lead back to the
    // first entry. Followed to the end, this would be up to 30000 x 30000 x 30000 visits of a
    // table.
    pairs.resize(200000);
    const std::string blank(4, '\0');
    const std::string font = MakeFont({{"GPOS", pairs}, {"glyf", blank}, {"loca", blank}});
    const SfntFace kerned(folder.Write("kerned.otf", font), 0);
    EXPECT_FALSE(kerned.GetPairAdjustment(1, 2, "latn").has_value());

    // A letter of a hundred thousand sides
    const EnvironmentVariable tessellation("ZelVisTesselation", "1");
    // The radius is large so that even 100000 sides keep distinct corners: each is about 63 units
    // long, while floats near a million are a sixteenth apart.
    constexpr float matrix[] = {1, 0, 0, 1}, radius = 1e6f;
    for (const int sides : {100, 100000}) {
        ZelBezierGlyph disc;
        for (int i = 0; i < sides; ++i) {
            const float angle = float(i) / float(sides) * 6.2831853f;
            const ZelBezierGlyph::Point point{radius * std::cos(angle), radius * std::sin(angle)};
            i ? disc.AddLine(point) : disc.AddMove(point);
        }
        Zel2DGeomTextTriPrimitiveList triangles;
        ZelOutlineGlyph(disc, 1).Show2DGlyph({{0, 0}, matrix}, triangles);
        // The disc of 100 sides shows that the shape itself can be drawn. The larger one is given
        // up with an empty list, not with an exception.
        EXPECT_EQ(triangles.kinds.empty(), sides > 100);
    }

    // A square with a contour that runs back and forth on one line
    ZelBezierGlyph flat;
    flat.AddMove({0, 0});
    for (const auto point : {ZelBezierGlyph::Point{100, 0}, {100, 100}, {0, 100}}) flat.AddLine(point);
    flat.AddMove({0, 50});
    std::mt19937 random(3);
    // Two thousand sides at height 50 lie on top of each other and enclose no area.
    for (int i = 0; i < 2000; ++i) flat.AddLine({float(random() % 1000), 50});
    Zel2DGeomTextTriPrimitiveList triangles;
    ZelOutlineGlyph(flat, 1).Show2DGlyph({{0, 0}, matrix}, triangles);
    // The whole letter is given up, including the square that could be filled by itself.
    EXPECT_TRUE(triangles.kinds.empty());
}

// --- Questions of applications ---

class FontQuestions : public testing::Test {
protected:
    FontQuestions()
    {
        m_folder.Write("Stroke/SSS2.font", stroke);
        if (fs::exists(files[0].path)) m_sound = ReadFile(files[0].path);
    }
    // This body runs before the members are destroyed, so the reset takes place while the folder
    // and the variables still exist.
    ~FontQuestions() override { ZelFont::sResetEnvironment(); }
    void SetUp() override
    {
        // A skip in SetUp keeps the body of the test from running. The constructor cannot do it,
        // as the macro returns a value expression.
        if (m_sound.empty()) GTEST_SKIP() << files[0].path;
    }
    ZelFont* GetFont(const char* name, unsigned int version = 21000)
    {
        // Resetting first lets a file that was written again under the same name be read anew, as
        // the loop over damaged tables needs. The tests do not use a font any more once they have
        // asked for another one here.
        ZelFont::sResetEnvironment();
        return ZelFont::sGetFont(name, version);
    }

    // The order of these members matters: m_path takes its value from m_folder, which must be
    // constructed before it.
    const TemporaryFolder m_folder;
    const EnvironmentVariable m_path{"ZelFontPath", m_folder.Path().c_str()}, m_user{"ZelUserSettingPath", nullptr};
    std::string m_sound;
};

TEST_F(FontQuestions, FailWhereTheFileHasNoAnswer)
{
    m_folder.Write("TrueType/Sound.ttf", m_sound);
    ZelFont* const sound = GetFont("Sound.ttf");
    ASSERT_NE(sound, nullptr);
    ZelGlyphHorHeader header;
    EXPECT_EQ(sound->GetGlyphHorHeader('A', header), S_OK);
    EXPECT_EQ(header.advanceWidth, 1401);
    ZelFontNames names;
    EXPECT_EQ(sound->GetFontNames(names), S_OK);
    EXPECT_EQ(names.family, ZelUnicodeString("DejaVu Sans"));
    EXPECT_EQ(names.style, ZelUnicodeString("Book"));
    EXPECT_EQ(names.postScriptName, ZelUnicodeString("DejaVuSans"));
    ZelFontPanose panose;
    EXPECT_EQ(sound->GetFontPanoseInfo(panose), S_OK);
    EXPECT_TRUE(panose.familyType == 2 && panose.serifStyle == 11 && panose.weight == 6 && panose.xHeight == 4);
    ZelFontPostScriptInfo information;
    EXPECT_EQ(sound->GetFontPostscriptInfo(information), S_OK);
    EXPECT_LT(information.underlinePosition, 0);
    EXPECT_GT(information.underlineThickness, 0);
    EXPECT_EQ(information.isFixedPitch, 0u);
    ZelFontHorHeader widest;
    EXPECT_EQ(sound->GetFontHorHeader(widest), S_OK);
    EXPECT_GT(widest.advanceWidthMax, header.advanceWidth);
    ZelFontVerHeader vertical;
    EXPECT_EQ(sound->GetFontVerHeader(vertical), E_FAIL);

    for (const std::string table : {"hhea", "hmtx", "glyf", "loca", "head", "maxp"}) {
        SCOPED_TRACE(table);
        std::string bytes = m_sound;
        // The directory stands at the front, so the first match is the tag there and not the data.
        // The new tag has the same length, which leaves all offsets valid while the table can no
        // longer be found.
        bytes.replace(bytes.find(table), 4, "none");
        m_folder.Write("TrueType/Damaged.ttf", bytes);
        ZelFont* const font = GetFont("Damaged.ttf");
        // Without "glyf" or "maxp" the font is still handed out and only the question about a
        // letter fails. Without one of the other four there is no font at all.
        const bool isFont = table == "glyf" || table == "maxp"; // without letters
        ASSERT_EQ(font != nullptr, isFont);
        if (isFont) EXPECT_EQ(font->GetGlyphHorHeader('A', header), E_FAIL);
    }

    // One character is a program without end.
    m_folder.Write("OpenType/Endless.otf", MakeFont({{"CFF ", MakeEndlessCFF()}}));
    ZelFont* const endless = GetFont("Endless.otf");
    ASSERT_NE(endless, nullptr);
    // 'A' leads to glyph 0, the endless one. The error must arrive as a result code here, while
    // the face itself throws.
    EXPECT_EQ(endless->GetGlyphHorHeader('A', header), E_FAIL);
}

TEST_F(FontQuestions, NamesAndStylesAreThoseOfTheFileAlsoOfANewOne)
{
    const struct {
        std::string path;
        int style;
        const char* fullName;
    } cases[] = {{m_folder.Write("TrueType/Mine.ttf", m_sound), 0, "DejaVu Sans"},
                 {"/usr/share/fonts/truetype/dejavu/DejaVuSans-BoldOblique.ttf", 1, "DejaVu Sans Bold Oblique"}};
    ZelFont::sResetEnvironment();
    for (const auto& c : cases) {
        if (!fs::exists(c.path)) GTEST_SKIP() << c.path;
        // Both rounds use the same name for different files. The font of the round before has to
        // go first, or the new path would be tested against the old font.
        ZelFont::sUnloadFont("Mine.ttf");
        ZelFont::sChangeFontPath("Mine.ttf", c.path.c_str());
        ZelFont* font = nullptr;
        ASSERT_EQ(ZelFontGetFont("Mine.ttf", font), S_OK);
        ZelUnicodeString registered, path;
        EXPECT_EQ(ZelFontGetFontNames(font, registered, path), S_OK);
        EXPECT_EQ(registered, ZelUnicodeString("Mine.ttf"));
        EXPECT_EQ(path, ZelUnicodeString(c.path.c_str()));

        ZelString name, characterSet, longName, shortName, family, weight, fullName, fontName;
        // -1 is none of the expected answers for these flags, so an output that was not filled in
        // is noticed.
        int kind = 0, bold = -1, italic = -1, variablePitch = -1;
        float angle = -1;
        EXPECT_EQ(ZelFontGetFontGeneralInformation(font, name, kind, characterSet), S_OK);
        EXPECT_STREQ(name.CastToCharPtr(), "Mine.ttf");
        EXPECT_EQ(kind, ZelTrueTypeKind);
        EXPECT_EQ(ZelFontGetFontOtherGeneralInformation(font, longName, shortName, bold, italic, family, variablePitch,
                                                        angle, weight, fullName, fontName),
                  S_OK);
        EXPECT_EQ(bold, c.style);
        EXPECT_EQ(italic, c.style);
        EXPECT_EQ(angle < 0, c.style == 1);
        EXPECT_EQ(variablePitch, 1);
        EXPECT_STREQ(family.CastToCharPtr(), "DejaVu Sans");
        EXPECT_STREQ(fullName.CastToCharPtr(), c.fullName);
    }
    ZelFont* none = nullptr;
    // Whatever the failing lookup writes to the error stream is caught and dropped, to keep it out
    // of the test output.
    testing::internal::CaptureStderr();
    EXPECT_EQ(ZelFontGetFont("None.ttf", none), E_FAIL);
    testing::internal::GetCapturedStderr();
    EXPECT_EQ(none, nullptr);
}

TEST_F(FontQuestions, TheVersionOfATextChoosesTheReaderOfTrueTypeFontsAlone)
{
    m_folder.Write("TrueType/One.ttf", m_sound);
    // The same bytes as One.ttf, so a different reader can only come from the name or the folder,
    // not from the content.
    m_folder.Write("Fonts/Two.ttc", m_sound);
    const struct {
        const char* name;
        int version;
        const char* reader; // null: none
    } cases[] = {
        {"One.ttf", 0, nullptr},           {"One.ttf", 17999, "ZelTrueTypeFont"}, {"One.ttf", 21000, "ZelOpenTypeFont"},
        {"Two.ttc", 0, "ZelOpenTypeFont"}, {"Two.ttc", 17999, "ZelOpenTypeFont"}, {"SSS2.font", 0, "ZelFont"}};
    ZelFont::sResetEnvironment();
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.name) + " " + std::to_string(c.version));
        ZelFont* font = nullptr;
        EXPECT_EQ(ZelFontGetFontForVersion(c.name, font, c.version), c.reader ? S_OK : E_FAIL);
        ASSERT_EQ(font != nullptr, c.reader != nullptr);
        if (font) EXPECT_TRUE(font->IsAKindOf(c.reader));
    }
    ZelFont* newer = ZelFont::sGetFont("One.ttf", 21000);
    // A font already in hand passes the check for an older version and is not exchanged for the
    // older reader.
    EXPECT_EQ(ZelFontCheckFontForVersion(newer, 17999), S_OK);
    EXPECT_TRUE(newer->IsAKindOf("ZelOpenTypeFont"));

    // With both variables set, the older reader serves even version 0, which has none in the table
    // above, and 21000, which otherwise gets the newer one.
    const EnvironmentVariable old("ZEL_TTF_R17", "1"), read("ZEL_UNIX_TTF", "1");
    for (const unsigned int version : {0u, 21000u}) {
        ZelFont* const font = GetFont("One.ttf", version);
        ASSERT_NE(font, nullptr);
        EXPECT_TRUE(font->GetFontForVersion(version)->IsAKindOf("ZelTrueTypeFont")) << version;
    }
}

TEST_F(FontQuestions, AnEmptyVerticalHeaderSaysNothingAboutHeights)
{
    std::string glyph;
    // The last eight words are steps from point to point, first in x and then in y. They give 0,0
    // 500,0 500,700 and 0,700.
    Put(glyph, {1, 0, 0, 500, 700, 3, 0, 0x101, 0x101, 0, 500, 0, -500, 0, 0, 700, 0}); // a rectangle
    m_folder.Write("TrueType/Tall.ttf", MakeFont({{"glyf", glyph},
                                                  {"loca", std::string{0, 0, 0, char(glyph.size() / 2)}},
                                                  {"vhea", std::string(36, '\0')},
                                                  {"vmtx", std::string(4, '\0')}}));
    ZelFont* const font = GetFont("Tall.ttf", 17000);
    ASSERT_NE(font, nullptr);
    // The expected height is the top of the rectangle; the zeros of "vhea" must not be taken for
    // an answer.
    EXPECT_EQ(font->GetCapHeight(), 700);
}

std::string Describe(const ZelBezierGlyph& glyph)
{
    std::string seen;
    glyph.ForEachSegment([&](ZelBezierGlyph::Segment segment, const ZelBezierGlyph::Point* points) {
        // The letters rely on the values of the segments: 0 for a move, 1 for a line and 2 for a
        // curve. A curve brings three points, the others one. Coordinates are cut to whole
        // numbers, so fractions do not show.
        seen += "MLC"[segment];
        for (int i = 0; i < (segment == ZelBezierGlyph::Curve ? 3 : 1); ++i)
            seen += " " + std::to_string(int(points[i].x)) + "," + std::to_string(int(points[i].y));
    });
    return seen;
}

TEST(FontFiles, OutlinesAreHandedOutAsCurves)
{
    ZelBezierGlyph glyph;
    glyph.AddMove({1, 2});
    glyph.AddLine({3, 4});
    glyph.AddCurve({5, 6}, {7, 8}, {9, 10});
    glyph.AddMove({11, 12});
    EXPECT_EQ(Describe(glyph), "M 1,2L 3,4C 5,6 7,8 9,10M 11,12");
}

TEST(FontFiles, LettersHaveTheOutlinesAndAdvancesOfTheirFiles)
{
    const struct {
        int file;
        unsigned short code;
        int advance, top;
        const char* outline;
    } letters[] = {{0, 'l', 569, 1556, "M 193,1556L 377,1556L 377,0L 193,0L 193,1556"},
                   {0, 0xEC, 569, 1638, // of two components, with a point for accents
                    "M 140,1638L 422,1264L 269,1264L -57,1638L 140,1638M 193,1120L 377,1120L 377,0L 193,0L 193,1120"
                    "M 285,1147L 285,1147"},
                   {2, '.', 250, 100,
                    "M 82,100C 52,100 27,75 27,43C 27,14 52,-11 80,-11C 112,-11 138,13 138,43C 138,74 112,100 82,100"}};
    for (const auto& letter : letters) {
        const char* const path = files[letter.file].path;
        if (!fs::exists(path)) GTEST_SKIP() << path;
        const SfntFace face(path, 0);
        ZelBezierGlyph outline;
        const FontFace::Extents extents = face.LoadOutline(face.GetGlyphIndex(letter.code), outline);
        EXPECT_EQ(Describe(outline), letter.outline);
        EXPECT_EQ(extents.advance, letter.advance);
        EXPECT_EQ(extents.top, letter.top);
    }
    // The loop above has already skipped the test if this file is missing.
    EXPECT_EQ(SfntFace(files[2].path, 0).GetStemWidth(), 78);
}

// --- Layout ---

TEST(FontFiles, DamagedLettersHaveBoxesThatLayoutsCanAdd)
{
    const TemporaryFolder folder;
    std::string glyph;
    constexpr int far = 32000, points = 4;
    // The steps in x add up: the points lie at 32000, 64000, 96000 and 128000. The right edge is
    // expected to stop at 0xFFFF = 65535, so that sums over many letters stay in range.
    Put(glyph, {1, 0, 0, 0, 0, points - 1, 0, 0x101, 0x101, far, far, far, far, 0, 0, 0, 0});
    const std::string places{0, 0, 0, char(glyph.size() / 2)};
    const SfntFace face(folder.Write("far.ttf", MakeFont({{"glyf", glyph}, {"loca", places}})), 0);
    ZelBezierGlyph outline;
    EXPECT_EQ(face.LoadOutline(0, outline).right, 0xFFFF);
}

TEST(FontFiles, CharactersLieInsideTheBoxWhereverTheTextRuns)
{
    const TemporaryFolder folder;
    folder.Write("Stroke/SSS2.font", stroke);
    for (const auto& file : files) {
        if (!fs::exists(file.path)) GTEST_SKIP() << file.path;
        folder.Write(std::string(file.folder) + "/" + fs::path(file.path).filename().string(), ReadFile(file.path));
    }
    const EnvironmentVariable path("ZelFontPath", folder.Path().c_str()), user("ZelUserSettingPath", nullptr);
    ZelFont::sResetEnvironment();
    constexpr unsigned int oldVersion = 17000;
    constexpr float position[] = {0, 0}, height = 100;
    for (const auto& file : files)
        for (const unsigned int version : {oldVersion, ZelFont::sGetVisuFontCurrentVersion()})
            for (int direction = 0; direction < 4; ++direction)
                for (int kerning = 0; kerning < 2; ++kerning) {
                    const std::string name = fs::path(file.path).filename().string();
                    SCOPED_TRACE(name + " " + std::to_string(version) + ", path " + std::to_string(direction) +
                                 (kerning ? ", kerned" : ""));
                    ZelFont* const font = ZelFont::sGetFont(name.c_str(), version);
                    ASSERT_NE(font, nullptr);
                    // Lays the text out, then checks each point of its outlines against the box it
                    // reports. The box is returned so that texts can be compared with each other.
                    const auto measure = [&](const char* text) {
                        Zel2DGeomTextAttributeSet set;
                        ZelFont::sComputeGeomAttributeSet(set, position, text, height, 0, 3, 1, font, direction, 0,
                                                          -10000, 1, 0, kerning, version);
                        Zel2DGeomTextBoundingBox box;
                        font->Compute2DGeomTextBoundingBox(text, set, box);
                        const ZelUnicodeString characters(text);
                        const auto* lines = reinterpret_cast<const Zel2DGeomTextPolylineList*>(
                            font->Tess2DText(0, characters.GetLengthInChar(), characters.ConvertToUCChar(), set, box));
                        // Slanted letters and those with a bearing to the left reach a little over their advance.
                        const float slack = 0.25f * height;
                        for (size_t i = 0; i < lines->points.size(); i += 2) {
                            EXPECT_GT(lines->points[i], box.box.xmin - slack);
                            EXPECT_LT(lines->points[i], box.box.xmax + slack);
                            EXPECT_GT(lines->points[i + 1], box.box.ymin - 1);
                            EXPECT_LT(lines->points[i + 1], box.box.ymax + 1);
                        }
                        return box;
                    };
                    const auto plain = measure("AVATO"), spaced = measure("AV ATO");
                    const bool vertical = direction % 2 == 1;
                    // Text that runs up or down has its length in the extent, the other directions
                    // in the length.
                    const auto getLength = [&](const auto& box) { return vertical ? box.extent : box.length; };
                    // Five letters of height 100 must take between 150 and 600, which catches a
                    // wrong scale in either direction.
                    EXPECT_GT(getLength(plain), 3 * height / 2) << "letters as high as asked";
                    EXPECT_LT(getLength(plain), 6 * height);
                    EXPECT_GT(getLength(spaced), getLength(plain) + height / 5) << "a blank takes room";
                    // Across the run a blank changes nothing. In vertical text the extent is the
                    // run itself, which a blank makes longer, so the comparison would fail there.
                    if (!vertical) EXPECT_FLOAT_EQ(measure("--").extent, measure("- -").extent);
                }
}

TEST(FontFiles, LargeLettersAreRound)
{
    const TemporaryFolder folder;
    folder.Write("Stroke/SSS2.font", stroke);
    if (!fs::exists(files[0].path)) GTEST_SKIP() << files[0].path;
    folder.Write("TrueType/DejaVuSans.ttf", ReadFile(files[0].path));
    const EnvironmentVariable path("ZelFontPath", folder.Path().c_str()), user("ZelUserSettingPath", nullptr);
    ZelFont::sResetEnvironment();
    auto* const font = ZelFont::sGetFont("DejaVuSans.ttf", ZelFont::sGetVisuFontCurrentVersion());
    ASSERT_NE(font, nullptr);
    Zel2DGeomTextAttributeSet set;
    constexpr float position[] = {0, 0}, height = 1000; // pixels of a window
    ZelFont::sComputeGeomAttributeSet(set, position, "O", height, 0, 3, 1, font, 0, 0, 0, 1, 0, 0,
                                      ZelFont::sGetVisuFontCurrentVersion());
    Zel2DGeomTextPolylineList lines;
    ASSERT_EQ(font->GetTextPolyLine("O", set, lines), S_OK);
    // Neighbouring sides of a round letter turn little, so that the corner between them is a pixel at most.
    for (int i = 1; i + 1 < lines.sizes[0]; ++i) {
        const float *a = &lines.points[size_t(2 * (i - 1))], *b = a + 2, *c = b + 2;
        const float area = std::abs((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]));
        // Twice the area of the triangle divided by its base is the distance of b from the line
        // between a and c. On an arc this is about four times the gap between one side and the
        // curve, so a gap of one pixel gives 4, and 5 leaves some room.
        EXPECT_LT(area / std::hypot(c[0] - a[0], c[1] - a[1]), 5);
    }

    // An application may ask for more, but not for less.
    auto& outlines = dynamic_cast<ZelOutlineFont&>(*font);
    const int usual = lines.sizes[0];
    // Relies on the call refilling the list. If it appended instead, the first size would stay the
    // same and the comparisons would say nothing.
    const auto countPoints = [&] {
        font->GetTextPolyLine("O", set, lines);
        return lines.sizes[0];
    };
    outlines.SetQuality(1);
    EXPECT_EQ(countPoints(), usual);
    // Smaller values are finer: a hundredth of the present one has to give more points, while the
    // coarse 1 above changed nothing.
    outlines.SetQuality(outlines.GetQuality() / 100);
    EXPECT_GT(countPoints(), usual);
    outlines.ResetQuality();
    EXPECT_EQ(countPoints(), usual);

    int ascender, descender, capHeight, stem, first, last, count, *widths = nullptr;
    ASSERT_EQ(font->GetPrintFontMetrics(ascender, descender, capHeight, stem, first, last, count, widths), S_OK);
    // The widths are indexed by character code from 0, so the entry of 'A' can be read directly.
    EXPECT_EQ(count, last + 1);
    EXPECT_EQ(widths['A'], 1401);
    // The array belongs to the caller and is released with free, not with delete[].
    std::free(widths);
}
}

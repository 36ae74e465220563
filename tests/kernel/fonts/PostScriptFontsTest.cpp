// Type 1 and CID-keyed fonts: small ones put together here, and those of this machine.
#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelCIDFont.h"
#include "kernel/fonts/ZelFontServices.h"
#include "kernel/fonts/ZelType1Font.h"
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <map>
#include <random>
#include <sstream>

using namespace zel;

namespace {
namespace fs = std::filesystem;
constexpr char stroke[] = "20 20 ZERO\n$ 005F\n0 -2 10 0 ;\n";
constexpr char metrics[] = "StartFontMetrics 3.0\nFontName Small-Bold\nWeight Bold\nCapHeight 500\nIsFixedPitch false\n"
                           "StartCharMetrics 2\nC 97 ; WX 200 ; N a ; B 50 0 150 100 ;\nC -1 ; WX 210 ; N aacute ;\n";

// --- Writing fonts ---

std::string Encrypt(std::string plain, unsigned int key, size_t randomBytes = 4)
{
    plain.insert(0, randomBytes, '#');
    for (char& c : plain) {
        c = char(static_cast<unsigned char>(c) ^ key >> 8);
        key = ((static_cast<unsigned char>(c) + key) * 52845 + 22719) & 0xFFFF;
    }
    return plain;
}

std::string Assemble(const std::string& program)
{
    static const std::map<std::string, std::string> commands = {
        {"vmoveto", "\4"},    {"hlineto", "\6"},           {"vlineto", "\7"},
        {"closepath", "\11"}, {"callsubr", "\n"},          {"return", "\13"},
        {"hsbw", "\r"},       {"endchar", "\16"},          {"rmoveto", "\25"},
        {"hstem", "\1"},      {"seac", "\14\6"},           {"div", "\14\14"},
        {"pop", "\14\21"},    {"callothersubr", "\14\20"}, {"setcurrentpoint", "\14\41"}};
    std::string code;
    std::istringstream words(program);
    for (std::string word; words >> word;) {
        if (const auto found = commands.find(word); found != commands.end()) {
            code += found->second;
            continue;
        }
        const int value = std::stoi(word);
        code += '\377';
        for (int shift = 24; shift >= 0; shift -= 8) code += char(value >> shift);
    }
    return code;
}

const std::vector<std::string> subroutines = {"3 0 callothersubr pop pop setcurrentpoint return",
                                              "0 1 callothersubr return", "0 2 callothersubr return", "return",
                                              "1 3 callothersubr pop callsubr return"};
// A square, an accent of a quarter of its area, both together, and a square with a flat curve at its bottom.
const std::vector<std::pair<std::string, std::string>> characters = {
    {".notdef", "0 300 hsbw endchar"},
    {"a", "50 200 hsbw 0 vmoveto 100 hlineto 100 vlineto -100 hlineto closepath endchar"},
    {"acute", "20 150 hsbw 0 300 rmoveto 50 hlineto 50 vlineto -50 hlineto closepath endchar"},
    {"aacute", "0 210 hsbw 20 60 100 97 194 seac"},
    {"b", "0 200 hsbw 3 4 callsubr 0 100 hstem 0 vmoveto 1 callsubr 50 0 rmoveto 2 callsubr -40 0 rmoveto 2 callsubr "
          "20 0 rmoveto 2 callsubr 20 0 rmoveto 2 callsubr 20 0 rmoveto 2 callsubr 20 0 rmoveto 2 callsubr "
          "10 0 rmoveto 2 callsubr 50 100 0 0 callsubr 400 4 div vlineto -100 hlineto closepath endchar"}};

std::string MakeType1(const std::function<void(std::string&)>& change = {}, size_t randomBytes = 4)
{
    const auto program = [&](const std::string& text) {
        std::string code = Assemble(text);
        if (change) change(code);
        code = Encrypt(code, 4330, randomBytes);
        return std::to_string(code.size()) + " RD " + code;
    };
    std::string hidden = "dup /Private 8 dict dup begin\n/RD {string currentfile exch readstring pop} def\n/lenIV " +
                         std::to_string(randomBytes) + " def\n/BlueValues [-15 0 500 510] def\n/Subrs 9 array\n";
    for (size_t i = 0; i < subroutines.size(); ++i)
        hidden += "dup " + std::to_string(i) + " " + program(subroutines[i]) + " NP\n";
    hidden += "ND\n2 index /CharStrings " + std::to_string(characters.size()) + " dict dup begin\n";
    for (const auto& [name, text] : characters) hidden += "/" + name + " " + program(text) + " ND\n";
    std::ostringstream font;
    font << "%!PS-AdobeFont-1.0: Small-Bold\n/FullName (Small Bold) readonly def\n/FamilyName (Small) readonly def\n"
            "/Weight (Bold) readonly def\n/FontName /Small-Bold def\n/FontMatrix [0.001 0 0 0.001 0 0] readonly def\n"
            "currentfile eexec\n"
         << std::hex;
    int column = 0;
    for (const char c : Encrypt(hidden + "end\nend\n", 55665)) {
        font << (static_cast<unsigned char>(c) >> 4) << (c & 15);
        if (++column % 32 == 0) font << "\n";
    }
    return font.str() + "\ncleartomark\n";
}

std::string MakeCID(const std::function<void(std::string&)>& change = {})
{
    const auto number = [](size_t value, int bytes) {
        std::string text;
        while (bytes-- > 0) text += char(value >> 8 * bytes);
        return text;
    };
    const size_t mapSize = 4 * (characters.size() + 1), subroutineMapSize = 2 * (subroutines.size() + 1);
    std::string map, subroutineMap, programs;
    const auto add = [&](const std::string& text) {
        std::string code = Assemble(text);
        if (change) change(code);
        programs += Encrypt(code, 4330);
    };
    const auto here = [&] { return mapSize + subroutineMapSize + programs.size(); };
    for (const auto& character : characters) {
        map += number(0, 1) + number(here(), 3);
        add(character.second);
    }
    map += number(0, 1) + number(here(), 3);
    for (const std::string& text : subroutines) {
        subroutineMap += number(here(), 2);
        add(text);
    }
    subroutineMap += number(here(), 2);
    const std::string data = map + subroutineMap + programs;
    return "%!PS-Adobe-3.0 Resource-CIDFont\n/CIDFontName /Small-Bold def\n/CIDSystemInfo 3 dict dup begin\n"
           "/Registry (Adobe) def\n/Ordering (Japan1) def\n/Supplement 2 def\nend def\n/CIDMapOffset 0 def\n"
           "/FDBytes 1 def\n/GDBytes 3 def\n/CIDCount " +
           std::to_string(characters.size()) +
           " def\n/FDArray 1 array\ndup 0\n%ADOBeginFontDict\n/FontName /Small-Bold def\n"
           "/FontMatrix [0.001 0 0 0.001 0 0] def\n/SubrMapOffset " +
           std::to_string(mapSize) + " def\n/SDBytes 2 def\n/SubrCount " + std::to_string(subroutines.size()) +
           " def\ncurrentdict end\n%ADOEndFontDict\nput\n(Binary) " + std::to_string(data.size()) + " StartData " +
           data;
}

std::string MakeMap(const char* name, int supplement, const char* mappings)
{
    return "/CIDSystemInfo 3 dict dup begin\n/Registry (Adobe) def\n/Ordering (Japan1) def\n/Supplement " +
           std::to_string(supplement) + " def\nend def\n/CMapName /" + name + " def\n" + mappings + "endcmap\n";
}

// --- Measuring ---

struct Measures {
    double width = 0, area = 0, left = 1e9, top = -1e9;
};

Measures Measure(ZelFont* font, unsigned short code) // in font units
{
    Measures result;
    Zel2DGeomTextAttributeSet set;
    const float position[] = {0, 0};
    ZelFont::sComputeGeomAttributeSet(set, position, "", float(font->GetCapHeight()), 0, 3, 1, font, 0, 0, 0, 1, 0, 0,
                                      ZelFont::sGetVisuFontCurrentVersion());
    Zel2DGeomTextBoundingBox box;
    font->Compute2DGeomTextBoundingBox(1, &code, set, box, nullptr);
    result.width = box.length;
    const auto* list = reinterpret_cast<Zel2DGeomTextPolylineList*>(font->Tess2DText(0, 1, &code, set, box));
    const float* p = list->points.data();
    for (int size : list->sizes) {
        for (int i = 0; i < size; ++i) {
            result.left = std::min<double>(result.left, p[2 * i]);
            result.top = std::max<double>(result.top, p[2 * i + 1]);
            if (i + 1 < size) result.area += (p[2 * i] * p[2 * i + 3] - p[2 * i + 2] * p[2 * i + 1]) / 2;
        }
        p += 2 * size;
    }
    result.area = std::abs(result.area);
    return result;
}

class PostScriptFonts : public testing::Test {
protected:
    PostScriptFonts() { m_folder.Write("Stroke/SSS2.font", stroke); }
    ~PostScriptFonts() override { ZelFont::sResetEnvironment(); }
    ZelFont* GetFont(const char* name) { return ZelFont::sGetFont(name, ZelFont::sGetVisuFontCurrentVersion()); }

    const TemporaryFolder m_folder;
    const EnvironmentVariable m_path{"ZelFontPath", m_folder.Path().c_str()}, m_user{"ZelUserSettingPath", nullptr};
    const EnvironmentVariable m_quality{"ZelTextQual", "0.001"}, m_language{"LANG", "ko"};
};

TEST_F(PostScriptFonts, ProgramsDrawWhatTheySay)
{
    m_folder.Write("PostScript/Small.pfa", MakeType1());
    m_folder.Write("PostScript/Small.afm", metrics);
    m_folder.Write("PostScript/Plain.pfa", MakeType1({}, 0));
    m_folder.Write("PostScript/Plain.afm", metrics);
    m_folder.Write("PostScript/Plain.inf", "MSMenuName (Plain Menu)\nCapHeight 720\nStemWidth 88\n");
    m_folder.Write("PostScript/Wide.cid", MakeCID());
    m_folder.Write("PostScript/Wide.afm", metrics);
    m_folder.Write("PostScript/Old.cmap", MakeMap("Old-H", 1, "1 begincidchar\n<0061> 0\nendcidchar\n"));
    m_folder.Write(
        "PostScript/Base.cmap",
        MakeMap("Base-H", 3, "1 begincidrange\n<0061> <0062> 2\nendcidrange\n1 begincidchar\n<00e1> 3\nendcidchar\n"));
    m_folder.Write("PostScript/Uni.cmap",
                   MakeMap("UniSmall-H", 3, "/Base-H usecmap\n2 begincidchar\n<0061> 1\n<0062> 4\nendcidchar\n"));
    ZelFont::sResetEnvironment();
    for (const char* name : {"Small.pfa", "Plain.pfa", "Wide.cid"}) {
        SCOPED_TRACE(name);
        ZelFont* const font = GetFont(name);
        ASSERT_NE(font, nullptr);
        const Measures a = Measure(font, 'a'), b = Measure(font, 'b');
        EXPECT_NEAR(a.width, 200, 0.01);
        EXPECT_NEAR(a.area, 10000, 1);
        EXPECT_NEAR(a.left, 50, 0.01);
        EXPECT_NEAR(b.area, 10000, 1) << "with a curve, a division and replaced hints";
        if (font->GetKind() == ZelCIDKind) continue;
        const Measures accented = Measure(font, 0xE1);
        EXPECT_NEAR(accented.width, 210, 0.01);
        EXPECT_NEAR(accented.area, 12500, 1);
        EXPECT_NEAR(accented.top, 450, 0.01);
    }
    EXPECT_EQ(GetFont("Small.pfa")->GetCapHeight(), 500) << "the second zone";
    EXPECT_EQ(GetFont("Plain.pfa")->GetCapHeight(), 720) << "the file beside the font knows better";
    EXPECT_EQ(GetFont("Wide.cid")->GetCapHeight(), 500);

    ZelString name, set, longName, shortName, family, weight, fullName, fontName;
    int kind = 0, bold = 0, italic = 1, variable = 0;
    float angle = 1;
    const int index = GetFont("Small.pfa")->GetRegistryIndex();
    ZelFont::sGetFontGeneralInformation(index, name, kind, set);
    EXPECT_STREQ(set.CastToCharPtr(), "Western") << "its language group, whatever the user's";
    ZelFont::sGetFontOtherGeneralInformation(index, longName, shortName, bold, italic, family, variable, angle, weight,
                                             fullName, fontName);
    EXPECT_EQ(std::string(longName.CastToCharPtr()) + "|" + shortName.CastToCharPtr() + "|" + family.CastToCharPtr(),
              "Small|Small|Small");
    EXPECT_EQ(std::make_tuple(bold, italic, variable, angle), std::make_tuple(1, 0, 1, 0.f));

    ZelFontMetrics values;
    EXPECT_EQ(GetFont("Plain.pfa")->GetFontMetrics(values), S_OK);
    EXPECT_EQ(std::make_tuple(values.weight, values.stemWidth, int(values.widthCount), values.firstCharacter),
              std::make_tuple(700, 88, 2, 97));
    ASSERT_NE(values.widths, nullptr);
    EXPECT_EQ(values.widths[1], 210);
    std::free(values.widths);
    EXPECT_EQ(GetFont("Small.pfa")->GetFontMetrics(values), S_OK) << "also without a file that knows the stems";
    std::free(values.widths);
}

TEST(FontServices, HexadecimalDigitsComeInPairs)
{
    const struct {
        const char* text;
        int result, value;
    } cases[] = {{"1a2B", 0, 0x1A2B}, {"ABC", 1, 0}, {"", 1, 0}, {"12G4", 1, 0x12}, {"124G", 1, 0x1240}};
    for (const auto& c : cases) {
        int value = -1;
        EXPECT_EQ(HexaStringToInt(c.text, value), c.result) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
    }
}

TEST_F(PostScriptFonts, TheSameFamiliesLookTheSameInBothFormats)
{
    for (const char* name : {"C059-Roman", "NimbusSans-BoldItalic", "Z003-MediumItalic"}) {
        SCOPED_TRACE(name);
        const std::string type1 = std::string("/usr/share/fonts/X11/Type1/") + name + ".pfb",
                          afm = std::string("/usr/share/fonts/type1/urw-base35/") + name + ".afm",
                          openType = std::string("/usr/share/fonts/opentype/urw-base35/") + name + ".otf";
        for (const std::string& path : {type1, afm, openType})
            if (!fs::exists(path)) GTEST_SKIP() << path;
        for (const char* folder : {"PostScript", "OpenType"}) fs::create_directories(m_folder / folder);
        fs::copy(type1, m_folder / "PostScript");
        fs::copy(afm, m_folder / "PostScript");
        fs::copy(openType, m_folder / "OpenType");
        ZelFont::sResetEnvironment();
        ZelFont* const first = GetFont((std::string(name) + ".pfb").c_str());
        ZelFont* const second = GetFont((std::string(name) + ".otf").c_str());
        ASSERT_NE(first, nullptr);
        ASSERT_NE(second, nullptr);
        int count = 0;
        for (unsigned short code = 0x20; code < 0x2200; ++code) {
            if (!first->HasCharacter(code)) continue;
            const Measures a = Measure(first, code), b = Measure(second, code);
            EXPECT_NEAR(a.width, b.width, 1.5) << code;
            EXPECT_NEAR(a.area, b.area, b.area * 0.01 + 60) << code;
            ++count;
        }
        EXPECT_GT(count, 600);
    }
}

TEST_F(PostScriptFonts, ADamagedCharacterIsNamed)
{
    size_t number = 0; // of the program; "b" has the last one
    m_folder.Write("PostScript/Small.pfa", MakeType1([&](std::string& code) {
                       if (++number == subroutines.size() + characters.size()) code = Assemble("77 callsubr");
                   }));
    m_folder.Write("PostScript/Small.afm", metrics);
    ZelFont::sResetEnvironment();
    ZelFont* const font = GetFont("Small.pfa");
    ASSERT_NE(font, nullptr);
    testing::internal::CaptureStderr();
    EXPECT_TRUE(font->HasCharacter('a'));
    EXPECT_FALSE(font->HasCharacter('b'));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Small.pfa Type 1 font, b Char"), std::string::npos);
}

TEST_F(PostScriptFonts, AMissingMetricsFileIsToldOnce)
{
    m_folder.Write("PostScript/Small.pfa", MakeType1());
    ZelFont::sResetEnvironment();
    for (const bool isTold : {true, false}) { // each text asks for its font
        testing::internal::CaptureStderr();
        EXPECT_EQ(GetFont("Small.pfa"), nullptr);
        EXPECT_EQ(testing::internal::GetCapturedStderr().find("Small.afm") != std::string::npos, isTold);
    }
}

TEST_F(PostScriptFonts, DamagedFilesAreRefusedOrDrawn)
{
    m_folder.Write("PostScript/Uni.cmap", MakeMap("UniSmall-H", 3, "1 begincidrange\n<0061> <0069> 1\nendcidrange\n"));
    ZelFont::sResetEnvironment();
    std::string uncounted = MakeCID();
    uncounted.replace(uncounted.find("/CIDCount"), 9, "/CIDOther");
    const FontRecord empty("font.cid", m_folder.Write("font.cid", uncounted), ZelCIDKind);
    EXPECT_THROW(ZelCIDFont{empty}, ZelError) << "its texts would be blank";

    std::mt19937 random(5);
    const auto damage = [&](std::string& bytes) {
        for (int i = 0; i < 2 && !bytes.empty(); ++i) bytes[random() % bytes.size()] = char(random() % 36);
    };
    std::ifstream file("/usr/share/fonts/X11/Type1/C059-Roman.pfb", std::ios::binary);
    const std::string segmented(std::istreambuf_iterator<char>(file), {});
    const struct {
        const char* name;
        ZelFontKind kind;
    } files[] = {{"font.pfa", ZelType1Kind}, {"font.cid", ZelCIDKind}, {"font.pfb", ZelType1Kind}};
    m_folder.Write("font.afm", metrics);
    testing::internal::CaptureStderr();
    for (int round = 0; round < 600; ++round) {
        const auto& kind = files[round % 3];
        if (kind.name == files[2].name && round > 90) continue; // a large one
        std::string bytes = kind.kind == ZelCIDKind ? MakeCID(damage) : MakeType1(damage);
        if (kind.name == files[2].name) bytes = segmented;
        if (round % 7 == 0) bytes.resize(random() % (bytes.size() + 1));
        if (round % 5 == 0) damage(bytes);
        const FontRecord record(kind.name, m_folder.Write(kind.name, bytes), kind.kind);
        try {
            std::unique_ptr<ZelFont> font;
            if (kind.kind == ZelCIDKind)
                font = std::make_unique<ZelCIDFont>(record);
            else
                font = std::make_unique<ZelType1Font>(record);
            for (unsigned short code = 0x60; code < 0xF0; ++code) font->HasCharacter(code);
            (kind.kind == ZelCIDKind ? ZelCIDFont::ReadHeader : ZelType1Font::ReadHeader)(record);
        } catch (const ZelError&) {
        }
    }
    testing::internal::GetCapturedStderr();
}
}

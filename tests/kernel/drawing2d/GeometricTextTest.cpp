// Texts of drawings, with the fonts of this library and those of the machine.
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/RecordingRender.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <iterator>
#include <memory>
#include <set>

namespace {
constexpr char outlines[] = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";

// Notes what a text draws at a scale of pixels a unit.
class TextPicture : public ZelRender {
public:
    explicit TextPicture(const ZelSupport& support) : ZelRender(support) {}
    void ImmediateDraw2DPolygon(const float*, int, int, int primitives, const int*, const int*, const int*,
                                TessFlag) override
    {
        drawn += primitives ? "filled " : "background ";
    }
    void ImmediateDraw2DPolyline(const float* xy, int count, TessFlag) override
    {
        if (drawn.empty() || drawn.back() != '.') drawn += ".";
        for (int i = 0; i < count; ++i) right = std::max(right, xy[2 * i]);
    }
    std::string drawn;
    float right = 0;
};

class GeometricText : public testing::Test {
protected:
    static void Write(const TemporaryFolder& folder, bool withOutlines)
    {
        std::ifstream own(ZelFont::sGetFont("SSS2.font", 0)->GetPath()), other(outlines, std::ios::binary);
        folder.Write("Stroke/SSS2.font", std::string(std::istreambuf_iterator<char>(own), {}));
        if (withOutlines) folder.Write("TrueType/Body.ttf", std::string(std::istreambuf_iterator<char>(other), {}));
    }
    GeometricText()
    {
        const EnvironmentVariable path("ZelFontPath", nullptr), user("ZelUserSettingPath", nullptr);
        ZelFont::sResetEnvironment();
        Write(m_both, true);
        Write(m_strokes, false);
    }
    ~GeometricText() override { ZelFont::sResetEnvironment(); }

    static ZelRef<Zel2DGeometricTextGP> Make(const char* text, const char* font, int path = 0, float orientation = 0,
                                             float slant = 0)
    {
        const float position[] = {10, 20};
        return ZelRef<Zel2DGeometricTextGP>::Take(
            new Zel2DGeometricTextGP(position, text, 5, 0, 3, 1, ZelFont::sGetFont(font, 0), path, orientation, -10000,
                                     1, slant, 0, ZelFont::sGetVisuFontCurrentVersion()));
    }
    static std::string Draw(Zel2DGeometricTextGP& text, const ZelViewpoint& viewpoint, float* right = nullptr,
                            float size = 100)
    {
        ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
        support.ScaleTo(size, size);
        TextPicture picture(support);
        text.ImmediateDraw(picture, &viewpoint, nullptr);
        if (right) *right = picture.right;
        return picture.drawn;
    }
    static std::string Draw(Zel2DGeometricTextGP& text, float pixelsPerUnit, float* right = nullptr, float size = 100)
    {
        const auto viewpoint =
            ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 2 * pixelsPerUnit / 100));
        viewpoint->SetZoomType(ZelZoomHalfHeight);
        return Draw(text, *viewpoint, right, size);
    }

    const TemporaryFolder m_both, m_strokes;
};

TEST_F(GeometricText, SmallTextsInOutlinesAreDrawnInStrokesOfTheSameLength)
{
    if (!std::ifstream(outlines)) GTEST_SKIP() << outlines;
    const EnvironmentVariable path("ZelFontPath", m_both.Path().c_str()), tessellation("ZelVisTesselation", "1");
    ZelFont::sResetEnvironment();
    const auto text = Make("Wide illness", "Body.ttf"), strokes = Make("Wide illness", "SSS2.font");
    EXPECT_EQ(Draw(*strokes, 100), ".");
    EXPECT_EQ(Draw(*text, 100), "filled ");
    float right = 0, corners[8];
    EXPECT_EQ(Draw(*text, 0.1f, &right), ".");
    text->GetBoundingBox(corners);
    EXPECT_NEAR(corners[0], 10, 1e-4);
    EXPECT_NEAR(right, corners[2], 0.1f);
    EXPECT_EQ(Draw(*text, 0.5f), ".");
    EXPECT_EQ(Draw(*text, 0.5f, nullptr, 500), "filled ") << "a print has the pixels for them";

    // On a floor in a scene, near the eye; the origin of the drawing is far away.
    const auto scene =
        ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(ZelMathPointf(10, 40, 10), ZelMathDirectionf(0, -1, 0),
                                                        ZelMathDirectionf(0, 0, 1), 1, 1000, ZelPerspective, 50));
    scene->SetAngle(45);
    EXPECT_EQ(Draw(*text, *scene), "filled ");
    EXPECT_EQ(Draw(*Make("\u041C\u0438\u0440", "Body.ttf"), 0.1f), "filled ") << "strokes have no Cyrillic letters";

    float square[] = {0, 0, 1, 0, 1, 1};
    int color[] = {255, 300, 0};
    text->SetTextBackground(square, 3, color);
    EXPECT_EQ(Draw(*text, 100), "background filled ");
    text->UnsetTextBackground();
    EXPECT_EQ(Draw(*text, 100), "filled ");
}

// Notes the forms of texts in a recorded drawing: filled, in strokes, or only their frames.
class Replay : public ZelDrawRender {
public:
    using ZelDrawRender::ZelDrawRender;
    void ImmediateDraw2DPolygon(const float*, int, int, int, const int*, const int*, const int*, TessFlag) override
    {
        forms.insert("filled");
    }
    void ImmediateDraw2DPolyline(const float* xy, int count, TessFlag) override
    {
        const bool isFrame = count == 5 && xy[0] == xy[8] && xy[1] == xy[9];
        forms.insert(isFrame ? "frame" : "strokes");
    }
    std::set<std::string> forms;
};

TEST_F(GeometricText, ManyTextsAreDrawnInSimplerFormsWhileTheViewMoves)
{
    if (!std::ifstream(outlines)) GTEST_SKIP() << outlines;
    const EnvironmentVariable path("ZelFontPath", m_both.Path().c_str()), tessellation("ZelVisTesselation", "1");
    ZelFont::sResetEnvironment();
    const ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 100, 100, 0));
    Zel2DViewpoint& viewpoint = *viewer->GetMain2DViewpoint();
    viewpoint.SetZoomType(ZelZoomHalfHeight);

    const std::string line(100, 'V');
    std::vector<std::unique_ptr<Zel2DCustomRep>> reps;
    const auto draw = [&](size_t count, float pixelsPerUnit) {
        while (reps.size() < count) {
            reps.push_back(
                std::make_unique<Zel2DCustomRep>(Make(line.c_str(), "Body.ttf").Detach(), ZelGraphicAttributeSet()));
            viewpoint.AddRep(reps.back().get());
        }
        viewpoint.SetZoom(2 * pixelsPerUnit / 100);
        viewpoint.CreateViewportFrom(50, 50, 50, 50, 100, 100, support.GetPixelDensity(), 1);
        list<ZelViewpoint> viewpoints;
        viewpoints.Append(&viewpoint);
        ZelCullingRender(support).Draw(viewpoints, 0, 0);
        Replay replay(support);
        replay.Draw(viewpoints, 0, 0);
        viewpoint.ResetFilledDisplayLists();
        return replay.forms;
    };
    using Forms = std::set<std::string>;
    constexpr float large = 10, tiny = 0.5f;
    EXPECT_EQ(draw(41, large), Forms{"filled"});
    EXPECT_EQ(draw(41, tiny), Forms{"strokes"});
    viewpoint.StartAnimation(nullptr);
    EXPECT_EQ(draw(41, large), Forms{"strokes"});
    EXPECT_EQ(draw(41, tiny), Forms{"frame"});
    while (reps.size() > 10) {
        viewpoint.RemoveRep(reps.back().get());
        reps.pop_back();
    }
    EXPECT_EQ(draw(10, large), Forms{"filled"});
    viewpoint.StopAnimation(nullptr);
    for (const auto& rep : reps) viewpoint.RemoveRep(rep.get());
}

TEST_F(GeometricText, StreamsGiveTheSameTextWhateverFontsTheReaderHas)
{
    if (!std::ifstream(outlines)) GTEST_SKIP() << outlines;
    const EnvironmentVariable writers("ZelFontPath", m_both.Path().c_str());
    ZelFont::sResetEnvironment();
    for (const char* font : {"Body.ttf", "SSS2.font"})
        for (const int version : {1101500, 1101700, 1102000}) {
            SCOPED_TRACE(std::string(font) + std::to_string(version));
            ZelStreamer writer;
            writer.SetVersion(version);
            float sizes[2][8], right[2];
            {
                const auto text = Make("Text", font);
                text->GetBoundingBox(sizes[0]);
                Draw(*text, 0.1f, &right[0]);
                text->Stream(writer, 1);
                writer.WriteInt(12345, 0);
            }
            for (const bool hasFont : {true, false}) {
                const EnvironmentVariable readers("ZelFontPath", (hasFont ? m_both : m_strokes).Path().c_str());
                ZelFont::sResetEnvironment();
                testing::internal::CaptureStderr();
                ZelStreamer reader(writer.GetBuffer(), writer.GetSize());
                reader.SetVersion(version);
                unsigned char tag = 0;
                reader.ReadUChar(tag);
                EXPECT_EQ(tag, ZelTag2DGeometricText);
                const auto text = ZelRef<Zel2DGeometricTextGP>::Take(new Zel2DGeometricTextGP);
                text->UnStream(reader);
                int end = 0;
                reader.ReadInt(end);
                EXPECT_EQ(end, 12345) << "nothing more or less was read";
                EXPECT_EQ(text->GetLength(), 4);
                text->GetBoundingBox(sizes[1]);
                Draw(*text, 0.1f, &right[1]);
                if (!hasFont) Draw(*Make("Text", "SSS2.font"), 0.1f, &right[0]); // as a new one in the font at hand
                EXPECT_NEAR(right[1], right[0], 0.01f);
                EXPECT_EQ(Draw(*text, 100), hasFont && font[0] == 'B' ? "filled " : ".");
                EXPECT_NEAR(sizes[1][5] - sizes[1][1], sizes[0][5] - sizes[0][1], hasFont ? 1e-4 : 2);
                testing::internal::GetCapturedStderr();

                ZelStreamer again;
                again.SetVersion(version);
                text->Stream(again, 1);
                again.WriteInt(end, 0);
                EXPECT_EQ(std::string(again.GetBuffer(), size_t(again.GetSize())),
                          std::string(writer.GetBuffer(), size_t(writer.GetSize())))
                    << "who has the font gets it back";
            }
            ZelFont::sResetEnvironment();
        }
}

// Texts of one version leave the rules open.
TEST_F(GeometricText, SomeUseTheirFontOnlyIfItHasAllCharacters)
{
    if (!std::ifstream(outlines)) GTEST_SKIP() << outlines;
    const EnvironmentVariable path("ZelFontPath", m_both.Path().c_str());
    ZelFont::sResetEnvironment();
    for (const auto& [characters, expected] :
         {std::pair("\u041C\u0438\u0440", "Body.ttf"), {"\u6CF5 1", "SSS2.font"}}) {
        constexpr float position[] = {10, 20};
        Zel2DGeometricTextGP text(position, characters, 5, 0, 3, 1, ZelFont::sGetFont("Body.ttf", 0), 0, 0, -10000, 1,
                                  0, 0, 18300);
        int length;
        char* codes;
        ZelFont* font;
        Zel2DGeomTextAttributeSet set;
        Zel2DGeomTextBoundingBox box;
        text.Get(&length, &codes, &font, &set, &box);
        EXPECT_STREQ(font->GetName(), expected);
    }
}

std::vector<float> GetOutlines(Zel2DGeometricTextGP& text)
{
    int length;
    char* characters;
    ZelFont* font;
    Zel2DGeomTextAttributeSet set;
    Zel2DGeomTextBoundingBox box;
    text.Get(&length, &characters, &font, &set, &box);
    return reinterpret_cast<const Zel2DGeomTextPolylineList*>(
               font->Tess2DText(0, length, reinterpret_cast<const unsigned short*>(characters), set, box))
        ->points;
}

// How far a text reaches out of a box with four corners.
float GetExcess(Zel2DGeometricTextGP& text, const float (&corners)[8])
{
    const std::vector<float> points = GetOutlines(text);
    float excess = 0, area = 0;
    for (int i = 0; i < 4; ++i) {
        const float *const a = &corners[2 * i], *const b = &corners[2 * ((i + 1) % 4)];
        area += a[0] * b[1] - b[0] * a[1];
    }
    for (int i = 0; i < 4; ++i) {
        const float *const a = &corners[2 * i], *const b = &corners[2 * ((i + 1) % 4)];
        const float x = b[0] - a[0], y = b[1] - a[1], size = std::hypot(x, y) * (area > 0 ? 1 : -1);
        for (size_t k = 0; k < points.size(); k += 2)
            excess = std::max(excess, (y * (points[k] - a[0]) - x * (points[k + 1] - a[1])) / size);
    }
    return excess;
}

TEST_F(GeometricText, PairsStayTogetherWhateverVersionTheTextNames)
{
    if (!std::ifstream(outlines)) GTEST_SKIP() << outlines;
    const EnvironmentVariable path("ZelFontPath", m_both.Path().c_str());
    ZelFont::sResetEnvironment();
    Zel2DGeomTextAttributeSet form;
    form.height = 15;
    const auto measure = [](Zel2DGeometricTextGP& text) {
        float right = 0;
        const std::vector<float> points = GetOutlines(text);
        for (size_t i = 0; i < points.size(); i += 2) right = std::max(right, points[i]);
        return right;
    };
    float widths[2];
    for (const unsigned int fontVersion : {0u, 18000u})
        for (const int kerning : {0, 1}) {
            form.kerning = kerning;
            form.fontVersion = fontVersion;
            const auto text = ZelRef<Zel2DGeometricTextGP>::Take(new Zel2DGeometricTextGP(
                "AVAVAV", form, ZelFont::sGetFont("Body.ttf", ZelFont::sGetVisuFontCurrentVersion())));
            widths[kerning] = measure(*text);
            ZelStreamer stream;
            text->Stream(stream, 0);
            ZelStreamer reader(stream.GetBuffer(), stream.GetSize());
            const auto read = ZelRef<Zel2DGeometricTextGP>::Take(new Zel2DGeometricTextGP);
            read->UnStream(reader);
            EXPECT_EQ(measure(*read), widths[kerning]) << fontVersion << ' ' << kerning;
            if (kerning) EXPECT_LT(widths[1], widths[0] - 1);
        }
}

TEST_F(GeometricText, LiesWithinItsBoxesWhereverItRuns)
{
    const EnvironmentVariable path("ZelFontPath", m_strokes.Path().c_str());
    ZelFont::sResetEnvironment();
    for (const float orientation : {0.f, 30.f})
        for (const float slant : {0.f, 15.f, 165.f, 180.f})
            for (int direction = 0; direction < 4; ++direction) {
                SCOPED_TRACE("path " + std::to_string(direction) + ", slant " + std::to_string(slant));
                const auto text = Make("AH", "SSS2.font", direction, orientation, slant);
                const bool leans = slant == 15 || slant == 165;
                float corners[8];
                text->GetBoundingBox(corners);
                if (!leans) EXPECT_LT(GetExcess(*text, corners), 0.01f);
                text->GetFontBoundingBox(corners);
                if (!leans || direction % 2 == 0) EXPECT_LT(GetExcess(*text, corners), 0.01f) << "of the font";
                EXPECT_LT(std::hypot(corners[4] - corners[0], corners[5] - corners[1]), 20);
            }
}

// Fields of a plan are often empty, and the plan is framed with them.
TEST_F(GeometricText, LiesAtItsPlaceWhenItIsEmpty)
{
    if (!std::ifstream(outlines)) GTEST_SKIP() << outlines;
    const auto expectPlace = [](Zel2DGeometricTextGP& text) {
        float own[8], ofFont[8];
        text.GetBoundingBox(own);
        text.GetFontBoundingBox(ofFont);
        for (int i = 0; i < 8; ++i) {
            EXPECT_EQ(own[i], i % 2 ? 20 : 10) << i;
            EXPECT_EQ(ofFont[i], i % 2 ? 20 : 10) << i;
        }
    };
    ZelStreamer stream;
    for (const TemporaryFolder* const fonts : {&m_both, &m_strokes}) {
        const EnvironmentVariable path("ZelFontPath", fonts->Path().c_str());
        ZelFont::sResetEnvironment();
        if (fonts == &m_both) {
            const auto text = Make("", "Body.ttf");
            expectPlace(*text);
            text->Stream(stream, 0);
        }
        testing::internal::CaptureStderr();
        ZelStreamer reader(stream.GetBuffer(), stream.GetSize());
        const auto read = ZelRef<Zel2DGeometricTextGP>::Take(new Zel2DGeometricTextGP);
        read->UnStream(reader);
        testing::internal::GetCapturedStderr();
        expectPlace(*read);
    }
}

TEST_F(GeometricText, ThePickingRectangleStartsAtTheText)
{
    const EnvironmentVariable path("ZelFontPath", m_strokes.Path().c_str());
    ZelFont::sResetEnvironment();
    const auto text = Make("HHHH", "SSS2.font");
    float corners[8], up[5];
    text->GetBoundingBox(corners);
    text->GetApplicativeUpValues(up);
    EXPECT_FLOAT_EQ(up[2], 5);
    const float length = corners[2] - corners[0];
    text->SetApplicativePickingRectangle(0, length, 0, 5);
    const auto& rectangle = *text->GetApplicativePickingRectangle();
    EXPECT_NEAR(rectangle.values[0], 10, 1e-4);
    EXPECT_NEAR(rectangle.values[2], 10 + length, 1e-4);
    EXPECT_NEAR(rectangle.values[1] + rectangle.values[4], 20, 1e-4) << "from the base line";
    EXPECT_NEAR(rectangle.values[1] + rectangle.values[5], 25, 1e-4) << "to the top";
    EXPECT_EQ(rectangle.last, 3);
    text->ResetApplicativePickingRectangle();
    EXPECT_EQ(text->GetApplicativePickingRectangle(), nullptr);
}

TEST_F(GeometricText, CustomRepsDrawTheirPrimitivesInOrder)
{
    const EnvironmentVariable path("ZelFontPath", m_strokes.Path().c_str());
    ZelFont::sResetEnvironment();
    const ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    RecordingRender render(support, RecordingRender::Primitives, 0);
    ZelGraphicAttributeSet set, hidden;
    hidden.SetShowMode(1);
    auto *const first = new Zel2DGeometricTextGP, *const second = new Zel2DGeometricTextGP;
    render.Name(first, "first");
    render.Name(second, "second");
    auto* const rep = new Zel2DCustomRep(first, set);
    rep->AddGP(second, set);
    rep->AddGP(first, hidden);
    rep->DrawShading(render, 0);
    EXPECT_EQ(render.Take(), "first second");
    rep->RemoveGP(first);
    EXPECT_EQ(rep->GetGPSize(), 2);
    rep->Destroy();
}
}

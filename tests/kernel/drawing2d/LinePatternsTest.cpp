// Line types whose patterns are characters of the line-type font.
#include "kernel/drawing2d/Vis2DLineTypeServices.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelRef.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <memory>

namespace {
// A dash of ten units with an upright stroke of four in its middle; in height 20 a unit is a model unit.
constexpr char font[] = "20 20 ZERO\n$ 0054\n0 0 10 0 128 0 -5 -2 0 4 ;\n$ 005F\n0 0 1 0 ;\n";

class LinePatterns : public testing::Test {
protected:
    LinePatterns()
    {
        m_folder.Write("Stroke/SSS2.font", font);
        m_folder.Write("Stroke/LINE.font", font);
        ZelFont::sResetEnvironment();
    }
    ~LinePatterns() override { ZelFont::sResetEnvironment(); }

    ZelRef<Zel2DLineGP> Apply(Zel2DLineGP& line)
    {
        const auto lock = ZelFont::Lock();
        unsigned short pattern = 'T';
        float height = 20;
        Zel2DLineGP* result = nullptr;
        const HRESULT answer =
            Vis2DLineTypeServices::Apply2DLineType(line, pattern, height, InitLineFont(nullptr), result, 1);
        EXPECT_EQ(answer, result ? S_OK : E_FAIL);
        return ZelRef<Zel2DLineGP>::Take(result);
    }
    // Where the upright strokes of a level line are.
    static std::vector<float> FindTicks(const Zel2DLineGP& strokes)
    {
        std::vector<float> ticks;
        const float* p = strokes.GetPoints();
        for (int i = 0; i < strokes.GetNumberOfPoints(); i += 2, p += 4)
            if (std::abs(p[0] - p[2]) < 1e-3 && std::abs(p[3] - p[1]) > 1) ticks.push_back(p[0]);
        return ticks;
    }

    const TemporaryFolder m_folder;
    const EnvironmentVariable m_path{"ZelFontPath", m_folder.Path().c_str()}, m_user{"ZelUserSettingPath", nullptr};
};

TEST_F(LinePatterns, WholeCopiesFillEachSide)
{
    const struct {
        float length;
        std::vector<float> ticks;
    } cases[] = {{24, {6, 18}}, {3, {1.5f}}, {30, {5, 15, 25}}};
    for (const auto& c : cases) {
        const float points[] = {100, 7, 100 + c.length, 7};
        Zel2DLineGP line(points, 2, 1, 0);
        const auto strokes = Apply(line);
        ASSERT_TRUE(strokes);
        const std::vector<float> ticks = FindTicks(*strokes);
        ASSERT_EQ(ticks.size(), c.ticks.size()) << c.length;
        for (size_t i = 0; i < ticks.size(); ++i) EXPECT_NEAR(ticks[i], 100 + c.ticks[i], 1e-3);
    }

    const float triangle[] = {0, 0, 10, 0, 0, 10};
    Zel2DLineGP open(triangle, 3, 1, 1), closed(triangle, 3, 1, 2);
    EXPECT_EQ(Apply(open)->GetNumberOfPoints(), 2 * 2 * 2) << "two strokes on two sides";
    EXPECT_EQ(Apply(closed)->GetNumberOfPoints(), 3 * 2 * 2);

    const float far[] = {0, 0, 1e7f, 0}, point[] = {3, 3, 3, 3};
    Zel2DLineGP endless(far, 2, 1, 0), nothing(point, 2, 1, 0);
    EXPECT_FALSE(Apply(endless)) << "too many copies";
    EXPECT_FALSE(Apply(nothing));
}

TEST_F(LinePatterns, AreBentAlongCurvesAndCorners)
{
    constexpr float radius = 50;
    Zel2DArcCircleGP circle(ZelMathPoint2Df(0, 0), radius, 0, 6.2831853, 0, 1);
    Zel2DLineGP* polyline = nullptr;
    ASSERT_EQ(Vis2DLineTypeServices::GetPolylineFromEllipse(&circle, polyline, 1), S_OK);
    const auto line = ZelRef<Zel2DLineGP>::Take(polyline), strokes = Apply(*line);
    ASSERT_TRUE(strokes);
    int ticks = 0;
    const float* p = strokes->GetPoints();
    for (int i = 0; i < strokes->GetNumberOfPoints(); i += 2, p += 4) {
        const float from = std::hypot(p[0], p[1]), to = std::hypot(p[2], p[3]);
        if (std::abs(from - to) > 1) {
            ++ticks;
            EXPECT_NEAR(std::max(from, to), radius + 2, 0.05);
            EXPECT_NEAR(std::min(from, to), radius - 2, 0.05);
        } else {
            EXPECT_NEAR(from, radius, 0.05);
        }
    }
    EXPECT_EQ(ticks, 31) << "a turn is 314 long";

    // The pattern runs round a corner.
    const float corner[] = {0, 0, 15, 0, 15, 15}, tangents[] = {1, 0, 0, 1};
    Zel2DLineGeometryGP bent(corner, 3, tangents, 1, 1);
    const auto around = Apply(bent);
    ASSERT_TRUE(around);
    p = around->GetPoints();
    bool hasCorner = false;
    for (int i = 0; i < around->GetNumberOfPoints(); ++i)
        hasCorner = hasCorner || std::hypot(p[2 * i] - 15, p[2 * i + 1]) < 1e-3;
    EXPECT_TRUE(hasCorner);

    // Short sides that stand for a curve share the copies that fit its length.
    const float sides[] = {0, 0, 4, 0, 8, 0, 12, 0, 16, 0, 20, 0};
    Zel2DLineGP curve(sides, 6, 1, 1);
    EXPECT_EQ(FindTicks(*Apply(curve)).size(), 5u);
    curve.SetTessStatus(ZelTessCurve);
    EXPECT_EQ(FindTicks(*Apply(curve)).size(), 2u);
    const float far[] = {0, 0, 8e4f, 0, 1.6e5f, 0};
    Zel2DLineGP longCurve(far, 3, 1, 1);
    longCurve.SetTessStatus(ZelTessCurve);
    EXPECT_EQ(FindTicks(*Apply(longCurve)).size(), 16000u) << "as many as its sides take one by one";

    const float square[] = {0, 0, 16, 0, 16, 16, 0, 16};
    const auto lay = [&](TessFlag status) {
        Zel2DLineGP line(square, 4, 1, 2);
        line.SetTessStatus(status);
        const auto strokes = Apply(line);
        return std::vector<float>(strokes->GetPoints(), strokes->GetPoints() + 2 * strokes->GetNumberOfPoints());
    };
    EXPECT_EQ(lay(ZelTessCurve), lay(ZelTessPlain)) << "sharp corners end a curve";
}

// Stands for a graphics driver.
class LineDriver : public ZelDrawRender {
public:
    using ZelDrawRender::ZelDrawRender;
    void Draw2DLine(Zel2DLineGP& line) override
    {
        lines.emplace_back(line.GetPoints(), line.GetPoints() + 2 * line.GetNumberOfPoints());
    }
    using ZelDrawRender::DrawDynamicGP;
    void DrawDynamicGP(ZelDynamicGP&) override { ++arcs; }
    std::vector<std::vector<float>> lines;
    int arcs = 0;
};

TEST_F(LinePatterns, AreRecordedInPlaceOfTheLines)
{
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    auto* const viewpoint = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 0.02f); // shows -50 to 50
    viewpoint->SetZoomType(ZelZoomHalfHeight);
    support.AddViewpoint(viewpoint, 1);
    ZelGraphicAttributeSet plain, patterned;
    plain.SetLineType(3);
    patterned.SetLineType(15); // T
    const float line[] = {0, 0, 20, 0}, endless[] = {-1e6f, 10, 1e6f, 10};
    auto* const rep = new Zel2DCustomRep(new Zel2DLineGP(line, 2, 1, 0), plain);
    rep->AddGP(new Zel2DLineGP(line, 2, 1, 0), patterned);
    rep->AddGP(new Zel2DLineGP(endless, 2, 1, 1), patterned);
    rep->AddGP(new Zel2DArcCircleGP(ZelMathPoint2Df(0, 0), 20, 0, 3, 0, 0), plain);
    rep->AddGP(new Zel2DArcCircleGP(ZelMathPoint2Df(0, 0), 20, 0, 3, 0, 0), patterned);
    viewpoint->AddRep(rep);

    const std::unique_ptr<ZelCullingRender> culling(support.CreateCullingRender());
    support.DrawWithRender(*culling, support.GetViewpoints());
    LineDriver driver(support);
    support.DrawWithRender(driver, support.GetViewpoints());
    viewpoint->ResetFilledDisplayLists();
    EXPECT_EQ(driver.arcs, 1);
    ASSERT_EQ(driver.lines.size(), 4u);
    EXPECT_EQ(driver.lines[0].size(), 4u) << "dashes are the driver's work";
    EXPECT_EQ(driver.lines[1].size(), 10 * 8u) << "at the usual height a pattern is two long";
    const std::vector<float>& visible = driver.lines[2];
    EXPECT_NEAR(visible.front(), -50, 3);
    EXPECT_NEAR(visible[visible.size() - 4], 50, 3);

    // A context of its own says what the types mean, and brings its own font.
    const TemporaryFolder own;
    own.Write("MINE.font", "20 20 ZERO\n$ 0054\n0 0 5 0 ;\n$ 005F\n0 0 1 0 ;\n");
    const auto context = ZelRef<ZelVizDisplayContext>::Take(new ZelVizDisplayContext);
    context->SetLineTypeFontName("MINE.font", own.Path().c_str());
    context->SetLinetype(3, 'T', 1, 2);
    const struct {
        ZelVizDisplayContext* context;
        size_t plain, patterned; // numbers of each line
    } cases[] = {{context.Get(), 20 * 4, 20 * 4}, {nullptr, 4, 10 * 8}};
    for (const auto& c : cases) {
        support.SetDisplayContext(c.context);
        const std::unique_ptr<ZelCullingRender> again(support.CreateCullingRender());
        support.SetDisplayContext(nullptr); // the walk keeps what it was made with
        support.DrawWithRender(*again, support.GetViewpoints());
        driver.lines.clear();
        support.DrawWithRender(driver, support.GetViewpoints());
        viewpoint->ResetFilledDisplayLists();
        ASSERT_GE(driver.lines.size(), 2u);
        EXPECT_EQ(driver.lines[0].size(), c.plain);
        EXPECT_EQ(driver.lines[1].size(), c.patterned);
    }

    viewpoint->RemoveRep(rep);
    rep->Destroy();
    support.RemoveViewpoint(viewpoint);
    viewpoint->Release();
}

TEST_F(LinePatterns, AreWrittenToAFileForWhoeverAsks)
{
    const TemporaryFolder own, target;
    own.Write("MINE.font", font);
    const EnvironmentVariable wanted("Stream_Vis2DLineType_Input", "1"), folder("ZelTemp", target.Path().c_str());
    ZelGraphicAttributeSet plain, patterned;
    plain.SetLineType(3);
    patterned.SetLineType(15);
    const float points[] = {0, 0, 20, 0};
    auto* const rep = new Zel2DCustomRep(new Zel2DLineGP(points, 2, 1, 0), plain);
    rep->AddGP(new Zel2DArcCircleGP(ZelMathPoint2Df(0, 0), 20, 0, 3, 0, 0), patterned);
    rep->AddGP(new Zel2DLineGP(points, 2, 1, 0), patterned);

    const auto viewer = ZelRef<ZelVizViewer>::Take(new ZelVizViewer("Viewer", 100, 100, 0));
    ZelVizViewer::SetCurrentViewer(viewer.Get());
    viewer->GetMain2DViewpoint()->AddRep(rep);
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    const auto context = ZelRef<ZelVizDisplayContext>::Take(new ZelVizDisplayContext);
    context->SetLineTypeFontName("MINE.font", own.Path().c_str());
    support.SetDisplayContext(context.Get());
    list<ZelViewpoint> walked;
    walked.Append(viewer->GetMain2DViewpoint());
    support.Culling(walked);
    support.ResetDL(walked);

    std::ifstream file(target / "Vis2DLineTypeServices_Input", std::ios::binary);
    int32_t count = 0, size = 0;
    file.read(reinterpret_cast<char*>(&count), sizeof count).read(reinterpret_cast<char*>(&size), sizeof size);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(file.seekg(0, std::ios::end).tellg(), size + 8);
    for (const std::string& path : {target / "Vis2DLineTypeServices_LINE.font", own / "MINE.font"})
        EXPECT_EQ(ZelFileAccess(path.c_str(), 4), 0);
    viewer->GetMain2DViewpoint()->RemoveRep(rep);
    rep->Destroy();
}
}

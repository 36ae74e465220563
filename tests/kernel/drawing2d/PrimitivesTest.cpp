#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DFixedArrowGP.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DMarkerGP.h"
#include "kernel/drawing2d/Zel2DNurbsGP.h"
#include "kernel/drawing2d/Zel2DPolyBezierGP.h"
#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DQuadStripGP.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DSymbolGP.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <random>
#include <sstream>

namespace {

// Writes down what primitives have drawn at once.
class Picture : public ZelRender {
public:
    Picture() : Picture(Support()) {}
    std::string Take() { return std::exchange(m_text, {}).str(); }
    static std::string Of(ZelGraphicPrimitive& primitive)
    {
        Picture picture;
        primitive.Draw(picture);
        return picture.Take();
    }

    void DrawDynamicGP(ZelDynamicGP& primitive) override { primitive.ImmediateDraw(*this, nullptr, nullptr); }
    void ImmediateDraw2DMarker(const float* xy, int count, ZelSymbolType symbol) override
    {
        Note("marker", symbol, xy, count);
    }
    void ImmediateDraw2DLine(const float* xy, int count, int type, TessFlag flag) override
    {
        Note(flag == ZelTessEndless ? "endless" : "line", type, xy, count);
    }
    void ImmediateDraw2DPolygon(const float* xy, int count, int fill, int primitives, const int*, const int* sizes,
                                const int*, TessFlag) override
    {
        Note("polygon", fill, xy, count);
        for (int i = 0; i < primitives; ++i) m_text << "+" << sizes[i];
        if (primitives) m_text << " ";
    }
    void ImmediateDraw2DQuadStrip(const float* xy, int count, const float* rgb, const unsigned char&) override
    {
        Note("strip", int(rgb[0]), xy, count);
    }
    void ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text, ZelAnchorPoint anchor, float, int,
                                       const ZelGraphicAttributeSet* first,
                                       const ZelGraphicAttributeSet* second) override
    {
        m_text << text.ConvertToChar() << (first ? "+" : "-") << (second ? "+" : "-");
        Note("", anchor, xy, 1);
    }
    void SetForeground(const int& index) override { m_text << "color" << index << " "; }
    void SetForegroundRGBA(int rgba) override { m_text << "rgba" << std::hex << rgba << std::dec << " "; }

protected:
    static ZelSupport& Support()
    {
        static ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
        return support;
    }
    explicit Picture(const ZelSupport& support) : ZelRender(support) {}
    void Note(const char* what, int mode, const float* xy, int count)
    {
        m_text << what << mode;
        if (count > 8) {
            m_text << "(" << count << " points) ";
            return;
        }
        for (int i = 0; i < count; ++i) m_text << (i ? " " : "(") << xy[2 * i] << "," << xy[2 * i + 1];
        m_text << ") ";
    }
    std::ostringstream m_text;
};

constexpr float square[] = {0, 0, 4, 0, 4, 4, 0, 4, 1, 1, 1, 3, 3, 3, 3, 1}; // and its hole

// --- Lines ---

TEST(Drawing, LinesTurnRoundWhereThePointsAreTheirOwn)
{
    float points[] = {0, 0, 1, 0, 2, 0, 3, 0, 4, 0};
    Zel2DLineGP segments(points, 5, 1, 0), polyline(points, 5, 1, 1), borrowed(points, 5, 0, 1);
    for (Zel2DLineGP* line : {&segments, &polyline, &borrowed}) line->ReverseLineRoute();
    EXPECT_EQ(Picture::Of(segments), "line0(1,0 0,0 3,0 2,0 4,0) ");
    EXPECT_EQ(Picture::Of(polyline), "line1(4,0 3,0 2,0 1,0 0,0) ");
    EXPECT_EQ(Picture::Of(borrowed), "line1(0,0 1,0 2,0 3,0 4,0) ");

    const float tangents[] = {1, 0, 0, 1};
    Zel2DLineGeometryGP geometry(points, 2, tangents, 1, 1);
    geometry.ReverseLineRoute();
    EXPECT_EQ(geometry.GetStartTangent().y, -1);
    EXPECT_EQ(geometry.GetEndTangent().x, -1);
}

TEST(Drawing, OnlyTwoPointsMakeALineEndless)
{
    const float far[] = {0, 0, 1e6f, 0, 5, 5}, near[] = {0, 0, 6e5f, 0};
    EXPECT_EQ(Zel2DLineGP(far, 2, 1, 0).GetTessStatus(1), ZelTessEndless);
    EXPECT_EQ(Zel2DLineGP(far, 3, 1, 1).GetTessStatus(1), ZelTessPlain);
    Zel2DLineGP line(near, 2, 1, 0);
    EXPECT_EQ(line.GetTessStatus(1), ZelTessPlain);
    EXPECT_EQ(line.GetTessStatus(0.5f), ZelTessEndless);
    line.SetTessStatus(TessFlag(3));
    EXPECT_EQ(line.GetTessStatus(0.5f), 3);
}

// --- Arcs ---

class Arcs : public testing::Test {
protected:
    Arcs() : m_mode(ZelGet2DAccuracyMode()), m_accuracy(ZelGet2DFixedAccuracy()) { ZelSet2DAccuracyMode(1); }
    ~Arcs() override
    {
        ZelSet2DAccuracyMode(m_mode);
        ZelSet2DFixedAccuracy(m_accuracy);
    }
    const int m_mode;
    const float m_accuracy;
};

TEST_F(Arcs, HaveAsManyPointsAsTheAccuracyAsksFor)
{
    constexpr double pi = std::numbers::pi;
    const auto count = [](double radius, double start, double end, int fixed, float sag) {
        ZelSet2DFixedAccuracy(sag);
        return Zel2DArcCircleGP(ZelMathPoint2Df(), radius, start, end, 0, fixed).ComputeGeometry(1).size() / 2;
    };
    EXPECT_EQ(count(1, 0, 2 * pi, 1, 0.1f), 402u);
    EXPECT_EQ(count(0.01, 0, pi, 0, 0.05f), 3u); // no point of it lies farther from its chord
    EXPECT_EQ(count(0.001, 0, pi, 0, 0.05f), 0u);
    EXPECT_EQ(count(0, 0, pi, 1, 0.05f), 0u);
    EXPECT_LE(count(1, 0, 1, 0, 1e-30f), 100000u); // files hold anything
}

TEST_F(Arcs, HaveOneTurnAtMost)
{
    constexpr double turn = 2 * std::numbers::pi, quarter = turn / 4, degrees = 360;
    const auto check = [](const Zel2DArcCircleGP& arc) {
        EXPECT_DOUBLE_EQ(arc.GetEndAngle() - arc.GetStartAngle(), turn);
        EXPECT_EQ(arc.ComputeGeometry(1).size(), 2 * 402u);
    };
    for (const double start : {-1.0, 0.0, 3.0})
        for (const double end : {10.0, degrees, 1e30}) check({ZelMathPoint2Df(), 1, start, end, 1, 1});

    ZelStreamer stream;
    Zel2DArcCircleGP(ZelMathPoint2Df(), 1, 0, quarter, 1, 1).Stream(stream, 0);
    char* const end = std::search(stream.GetBuffer(), stream.GetBuffer() + stream.GetSize(),
                                  reinterpret_cast<const char*>(&quarter), reinterpret_cast<const char*>(&quarter + 1));
    std::memcpy(end, &degrees, sizeof degrees);
    stream.Reset();
    Zel2DArcCircleGP read;
    read.UnStream(stream);
    check(read);
}

TEST_F(Arcs, LieOnTheirEllipse)
{
    const Zel2DArcEllipseGP arc(ZelMathPoint2Df(10, 20), 4, 2, -1, 1, std::numbers::pi / 2, 0, 1);
    EXPECT_NEAR(arc.GetStartAngle(), 2 * std::numbers::pi - 1, 1e-9);
    const std::vector<float>& points = arc.ComputeGeometry(1);
    for (size_t i = 0; i < points.size(); i += 2) { // turned by a quarter: the long axis stands upright
        const float x = (points[i + 1] - 20) / 4, y = -(points[i] - 10) / 2;
        EXPECT_NEAR(x * x + y * y, 1, 1e-4);
    }
    EXPECT_NEAR(points[1], 20 + 4 * std::cos(1), 1e-4);
    for (const float value : Zel2DArcEllipseGP(ZelMathPoint2Df(), 0, 2, 0, 1, 0, 0, 1).ComputeGeometry(1))
        EXPECT_TRUE(std::isfinite(value)); // flat
}

// --- Curves ---

TEST_F(Arcs, CurvesFollowTheirControlPoints)
{
    // A quarter of a circle as a rational curve, and a curve that ends with a straight line
    const float corner[] = {1, 0, 1, 1, 0, 1}, knots[] = {0, 0, 0, 1, 1, 1}, weights[] = {1, 0.70710678f, 1};
    class Points : public Picture {
    public:
        void ImmediateDraw2DPolyline(const float* xy, int count, TessFlag) override
        {
            lines.emplace_back(xy, xy + 2 * count);
        }
        std::vector<std::vector<float>> lines;
    };
    const auto draw = [](ZelDynamicGP&& primitive) {
        Points picture;
        primitive.ImmediateDraw(picture, nullptr, nullptr);
        return picture.lines;
    };
    ZelSet2DFixedAccuracy(0.01f);
    const auto circle = draw(Zel2DNurbsGP(3, corner, 3, knots, 6, -5, 5, weights, 1));
    ASSERT_EQ(circle.size(), 1u);
    EXPECT_GE(circle[0].size(), 2 * 8u);
    EXPECT_LE(circle[0].size(), 2 * 101u);
    for (size_t i = 0; i < circle[0].size(); i += 2) EXPECT_NEAR(std::hypot(circle[0][i], circle[0][i + 1]), 1, 1e-5);
    EXPECT_EQ(circle[0].back(), 1) << "ends on its last point";
    EXPECT_TRUE(draw(Zel2DNurbsGP(3, corner, 3, knots, 5, 0, 1, weights, 1)).empty()) << "a knot is missing";

    const float chain[] = {0, 0, 0, 4, 4, 4, 4, 0, 6, 0};
    const auto bezier = draw(Zel2DPolyBezierGP(chain, 5, 1));
    ASSERT_EQ(bezier.size(), 1u) << "one line, so that dashes go on";
    float top = 0;
    for (size_t i = 1; i < bezier[0].size(); i += 2) top = std::max(top, bezier[0][i]);
    EXPECT_NEAR(top, 3, 0.05);
    EXPECT_EQ(std::vector<float>(bezier[0].end() - 4, bezier[0].end()), (std::vector<float>{4, 0, 6, 0}));
    const float loop[] = {0, 0, 4, 4, -4, 4, 0, 0};
    EXPECT_GT(draw(Zel2DPolyBezierGP(loop, 4, 1))[0].size(), 20u);

    // A spline with many bends has them all.
    std::vector<float> wave, steps;
    for (int i = 0; i < 200; ++i) wave.insert(wave.end(), {float(i), i % 2 ? 1.f : -1.f});
    for (int i = 0; i < 204; ++i) steps.push_back(float(i));
    const auto spline = draw(Zel2DNurbsGP(4, wave.data(), 200, steps.data(), 204, 3, 200, nullptr, 1));
    ASSERT_EQ(spline.size(), 1u);
    int crossings = 0;
    for (size_t i = 3; i < spline[0].size(); i += 2) crossings += spline[0][i] * spline[0][i - 2] < 0;
    EXPECT_EQ(crossings, 197);
    ZelSet2DFixedAccuracy(10);
    EXPECT_EQ(draw(Zel2DPolyBezierGP(chain, 4, 1))[0], (std::vector<float>{0, 0, 4, 0})) << "a chord is good enough";
}

// The render of a printer is known by its name.
class ZelPrintRender : public Picture {
    ZEL_CLASS(ZelPrintRender, Picture)
    void ImmediateDraw2DNurbsOrPolyBezier(int order, const float* points, int count, const float*, int, float, float,
                                          const float*, const float* chain, int chainCount) override
    {
        Note("curve", order, order ? points : chain, order ? count : chainCount);
    }
    void ImmediateDraw2DPolyline(const float* xy, int count, TessFlag) override { Note("line", 1, xy, count); }
    void ImmediateDraw2DGeomText(ZelFont* font, const ZelUnicodeString& text, Zel2DGeomTextAttributeSet&, float height,
                                 int) override
    {
        m_text << font->GetName() << " " << text.ConvertToChar() << " " << height;
    }
};

TEST(Drawing, PrintersGetWholeCurvesAndTexts)
{
    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint);
    const auto print = [&](ZelDynamicGP&& primitive) {
        ZelPrintRender printer;
        primitive.ImmediateDraw(printer, viewpoint.Get(), nullptr);
        return printer.Take();
    };
    const float chain[] = {0, 0, 0, 4, 4, 4, 4, 0, 6, 0}, knots[] = {0, 0, 0, 1, 1, 1}, weights[] = {1, 2, 1};
    EXPECT_EQ(print(Zel2DPolyBezierGP(chain, 5, 1)), "curve0(0,0 0,4 4,4 4,0) line1(4,0 6,0) ");
    EXPECT_EQ(print(Zel2DNurbsGP(3, chain, 3, knots, 6, 0, 1, weights, 1)), "curve3(0,0 0,4 4,4) ");
    EXPECT_EQ(print(Zel2DGeometricTextGP(chain, "A pump", 5, 0, 3, 1, ZelFont::sGetFont("SSS2.font", 0), 0, 0, 0, 1, 0,
                                         0, ZelFont::sGetVisuFontCurrentVersion())),
              "SSS2.font A pump 5");
}

// --- Symbols ---

TEST(Drawing, MarksOfAFixedSizeAreRoundInAnyUnit)
{
    class Corners : public Picture {
    public:
        void ImmediateDraw2DPolygon(const float*, int count, int, int, const int*, const int*, const int*,
                                    TessFlag) override
        {
            number = count;
        }
        int number = 0;
    };
    const float position[] = {0, 0};
    for (const float size : {4000.f, 4.f, 0.004f}) {
        Corners drawn;
        Zel2DSymbolGP(position, size, FILLED_CIRCLE, 0).ImmediateDraw(drawn, nullptr, nullptr);
        EXPECT_EQ(drawn.number, 33) << size;
    }
}

TEST(Drawing, SymbolsLeaveTheColorAsItWas)
{
    const float position[] = {1, 2};
    const auto draw = [&](ZelSymbolType type) {
        Zel2DSymbolGP symbol(position, 2, type, 1);
        return Picture::Of(symbol);
    };
    EXPECT_EQ(draw(PLUS), "line0(2,2 0,2) line1(1,3 1,1) ");
    EXPECT_EQ(draw(BLANKED_SQUARE), "color254 polygon1(0,1 0,3 2,3 2,1) color253 polygon0(0,1 0,3 2,3 2,1) ");
    EXPECT_EQ(draw(MANIPULATOR_TRIANGLE), "rgbaff0000ff polygon1(1,1 2,3 0,3) color249 polygon0(1,1 2,3 0,3) ");
    EXPECT_EQ(draw(OPEN_ARROW), "");
}

TEST(Drawing, WhatHidesTheGroundKeepsItsOwnColorUnderAForcedOne)
{
    const float position[] = {1, 2};
    Zel2DSymbolGP symbol(position, 2, BLANKED_SQUARE, 1);
    ZelGraphicAttributeSet forced;
    forced.SetColor(7);
    const std::pair<int, std::string> cases[] = {
        {ZelInheritHighlight, "color251 "}, {ZelInheritColor, "color7 "}, {ZelInheritSeparateColor, "color7 "}};
    for (const auto& [bracket, color] : cases) {
        Picture picture;
        picture.InheritAttributes(&forced, bracket);
        picture.Take();
        symbol.Draw(picture);
        const std::string drawn = picture.Take();
        EXPECT_EQ(drawn.find("color254 polygon1("), 0u) << drawn;
        EXPECT_NE(drawn.find(color + "polygon0("), std::string::npos) << drawn;
    }
    const std::pair<void (ZelGraphicAttributeSet::*)(unsigned int), std::string> looks[] = {
        {&ZelGraphicAttributeSet::SetHighlightMode, "color251 "},
        {&ZelGraphicAttributeSet::SetLowlightMode, "color252 "}};
    for (const auto& [set, color] : looks) { // by its own attributes
        Picture picture;
        ZelGraphicAttributeSet own;
        (own.*set)(1);
        picture.SetCurrentAttribute(own);
        picture.Take();
        symbol.Draw(picture);
        EXPECT_EQ(picture.Take(), "color254 polygon1(0,1 0,3 2,3 2,1) " + color + "polygon0(0,1 0,3 2,3 2,1) ");
    }
}

TEST(Drawing, ArrowsPointAlongTheirDirection)
{
    const float tip[] = {10, 0}, right[] = {5, 0};
    const auto draw = [&](ZelSymbolType type) {
        Zel2DArrowSymbolGP arrow(tip, right, 4, std::atan(0.5f), type, 1);
        return Picture::Of(arrow);
    };
    EXPECT_EQ(draw(OPEN_ARROW), "line1(6,-2 10,0 6,2) ");
    EXPECT_EQ(draw(DOUBLE_FILLED_ARROW), "polygon1(6,-2 10,0 6,2) polygon1(2,-2 6,0 2,2) ");
    EXPECT_EQ(draw(PLUS), "");

    Zel2DFixedArrowGP fixed(ZelMathPoint2Df(0, 0), ZelMathDirection2Df(0, 1), 10, 5, std::atan(0.2f), 1);
    char text[] = "up", none[] = "";
    fixed.AssociateText(text);
    fixed.AssociateText(none);
    EXPECT_EQ(Picture::Of(fixed), "line1(0,0 0,5) polygon1(-1,5 0,10 1,5) up--3(-3,5) ");
}

// --- Streams ---

template<class Primitive> std::string Through(ZelGraphicPrimitive& primitive, int version, int& tag)
{
    ZelStreamer streamer;
    streamer.SetVersion(version);
    primitive.Stream(streamer, 1);
    streamer.Reset();
    streamer.SetVersion(version);
    unsigned char first = 0;
    streamer.ReadUChar(first);
    tag = first;
    if (tag == 255) return "";
    Primitive copy;
    copy.UnStream(streamer);
    EXPECT_FALSE(streamer.IsCorrupted());
    EXPECT_EQ(int(streamer.GetPosition()), streamer.GetSize());
    return Picture::Of(copy);
}

TEST(Drawing, PrimitivesComeBackFromStreamsOfEveryVersion)
{
    const int sizes[] = {4, 4};
    const float far[] = {0, 0, 2e6f, 0};
    for (const int version : {1101800, 1101845, 1101870, 1101900, 2100000}) {
        SCOPED_TRACE(version);
        int tag;
        const auto check = [&]<class Primitive>(Primitive&& primitive, int expected) {
            EXPECT_EQ(Through<std::remove_reference_t<Primitive>>(primitive, version, tag), Picture::Of(primitive));
            EXPECT_EQ(tag, expected);
        };
        check(Zel2DLineGP(square, 3, 1, 2), 129);
        check(Zel2DLineGP(far, 2, 1, 0), 129);
        check(Zel2DMarkerGP(square, 2, PLUS), 130);
        check(Zel2DRectangleGP(square, square + 4, 0), 132);
        check(Zel2DPolygonGP(square, 4, 0), 131);
        check(Zel2DPolygonGP(square, 4, 1), 131);
        check(Zel2DPolygonGP(square, 4, 2), 131); // old streams make its triangles anew
        check(Zel2DSymbolGP(square, 2, FILLED_CIRCLE, 1), 136);
        check(Zel2DArcCircleGP(ZelMathPoint2Df(1, 2), 3, 0, 1, 1, 0), 121);
        check(Zel2DArcEllipseGP(ZelMathPoint2Df(1, 2), 3, 4, 5, 1, 2, 0, 1), 128);

        check(Zel2DArrowSymbolGP(square, square + 2, 2, 0.5f, FILLED_ARROW, 1), 135);
        const ZelGraphicAttributeSet set;
        Zel2DAnnotationTextGP text(ZelMathPoint2Df(1, 2), "text", ZelAnchorTopRight, 3, 1, nullptr, &set);
        EXPECT_EQ(Through<Zel2DAnnotationTextGP>(text, version, tag), version < 1101810 ? "" : "text-+8(1,2) ");
        Zel2DFixedArrowGP arrow(ZelMathPoint2Df(1, 2), ZelMathDirection2Df(1, 0), 4, 2, 0.5f, 0);
        EXPECT_EQ(Through<Zel2DFixedArrowGP>(arrow, version, tag), version < 1101810 ? "" : Picture::Of(arrow));

        const float knots[] = {0, 0, 0, 1, 1, 1};
        Zel2DNurbsGP curve(3, square, 3, knots, 6, 0, 1, nullptr, 1);
        Zel2DPolyBezierGP bezier(square, 8, 1);
        EXPECT_EQ(Through<Zel2DNurbsGP>(curve, version, tag), version < 1101810 ? "" : Picture::Of(curve));
        EXPECT_EQ(Through<Zel2DPolyBezierGP>(bezier, version, tag), version < 1101810 ? "" : Picture::Of(bezier));

        Zel2DPerforatedPolygonGP holed(2, sizes, square);
        const bool keepsHoles = version >= 1101860; // else it is a plain polygon
        EXPECT_EQ(keepsHoles ? Through<Zel2DPerforatedPolygonGP>(holed, version, tag)
                             : Through<Zel2DPolygonGP>(holed, version, tag),
                  Picture::Of(holed));
        EXPECT_EQ(tag, keepsHoles ? 180 : 131);
        Zel2DPolyPolygonGP polygons(square, 2, sizes, 1, 0);
        EXPECT_EQ(Through<Zel2DPolyPolygonGP>(polygons, version, tag), version < 1101810 ? "" : Picture::Of(polygons));
    }
}

TEST(Drawing, PolygonsHaveAnOutlineEach)
{
    const int sizes[] = {3, 5};
    Zel2DPolyPolygonGP both(square, 2, sizes, 0, 0);
    Zel2DPolygonGP first(square, 3, 0), second(square + 6, 5, 0);
    EXPECT_EQ(Picture::Of(both), Picture::Of(first) + Picture::Of(second));
    const int wrong[] = {-1, 4};
    Zel2DPolyPolygonGP none(square, 2, wrong, 0, 0);
    EXPECT_EQ(Picture::Of(none), "");
    Zel2DPerforatedPolygonGP holed(2, wrong, square);
    int tag;
    EXPECT_EQ(Through<Zel2DPerforatedPolygonGP>(holed, 2100000, tag), Picture::Of(holed));
}

TEST(Drawing, ArrowsLieWithinTheirBounds)
{
    class Extent : public Picture {
    public:
        void ImmediateDraw2DPolyline(const float* xy, int count, TessFlag) override { Add(xy, count); }
        void ImmediateDraw2DPolygon(const float* xy, int count, int, int, const int*, const int*, const int*,
                                    TessFlag) override
        {
            Add(xy, count);
        }
        Zel2DBoundingBox box;

    private:
        void Add(const float* xy, int count)
        {
            for (int i = 0; i < count; ++i) box += Zel2DBoundingBox(xy[2 * i], xy[2 * i + 1], 0);
        }
    };
    const float tip[] = {10, 20}, direction[] = {3, 4};
    for (const ZelSymbolType type : {OPEN_ARROW, UNFILLED_ARROW, BLANKED_ARROW, FILLED_ARROW, DOUBLE_OPEN_ARROW,
                                     DOUBLE_FILLED_ARROW, WAVE_ARROW}) {
        Zel2DArrowSymbolRep arrow(tip, direction, 5, 0.8f, type, 1);
        Extent drawn;
        static_cast<Zel2DArrowSymbolGP*>(arrow.GetPrimitive())->ImmediateDraw(drawn, nullptr, nullptr);
        const Zel2DBoundingBox& box = arrow.GetBoundingElement();
        EXPECT_TRUE(drawn.box.xmin < drawn.box.xmax);
        EXPECT_TRUE(box.xmin <= drawn.box.xmin && box.xmax >= drawn.box.xmax && box.ymin <= drawn.box.ymin &&
                    box.ymax >= drawn.box.ymax)
            << type;
    }
}

TEST(Drawing, DamagedStreamsLeadNowhere)
{
    const int sizes[] = {4, 4};
    Zel2DPerforatedPolygonGP polygon(2, sizes, square);
    Zel2DPolyPolygonGP polygons(square, 2, sizes, 1, 0);
    ASSERT_GT(polygon.GetTriangles().GetPrimitiveCount(), 0);
    for (ZelGraphicPrimitive* source :
         {static_cast<ZelGraphicPrimitive*>(&polygon), static_cast<ZelGraphicPrimitive*>(&polygons)}) {
        ZelStreamer streamer;
        streamer.SetVersion(1101900);
        source->Stream(streamer, 0);
        const std::string bytes(streamer.GetBuffer(), size_t(streamer.GetSize()));
        for (size_t at = 0; at < bytes.size(); ++at)
            for (const char value : {'\x00', '\x7F', '\xFF'}) {
                std::string damaged = bytes;
                damaged[at] = value;
                ZelStreamer reader(damaged.data(), int(damaged.size()));
                reader.SetVersion(1101900);
                Zel2DPerforatedPolygonGP copy;
                Zel2DPolyPolygonGP copies;
                ZelGraphicPrimitive& target = source == &polygon ? static_cast<ZelGraphicPrimitive&>(copy) : copies;
                target.UnStream(reader);
                for (const int index : copy.GetTriangles().indices)
                    ASSERT_TRUE(index >= 1 && index <= copy.GetTriangles().GetVertexCount()) << at;
                Picture::Of(target);
            }
    }
}

// --- Reps ---

TEST(Drawing, ArcsFitTheirBounds)
{
    std::mt19937 random(3);
    const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
    for (int i = 0; i < 500; ++i) {
        const float centre[] = {between(-9, 9), between(-9, 9)}, start = between(-7, 7), sweep = between(0, 6);
        const float first = between(1, 9), second = between(1, 9), rotation = between(-4, 4);
        const Zel2DBoundingBox box =
            Zel2DArcEllipseRep(centre, first, second, start, start + sweep, rotation, 0, 1).GetBoundingElement();
        const Zel3DBoundingSphere sphere =
            Zel3DArcEllipseRep({centre[0], centre[1], 0}, {0, 0, 1}, first, second, {1, 0, 0}, start, start + sweep, 0)
                .GetBoundingElement();
        Zel2DBoundingBox expected;
        for (int k = 0; k <= 1000; ++k) {
            const float angle = start + sweep * float(k) / 1000, x = first * std::cos(angle),
                        y = second * std::sin(angle);
            expected += Zel2DBoundingBox(centre[0] + std::cos(rotation) * x - std::sin(rotation) * y,
                                         centre[1] + std::sin(rotation) * x + std::cos(rotation) * y, 0);
            ASSERT_LE(sphere.center.DistanceTo({centre[0] + x, centre[1] + y, 0}), sphere.radius + 1e-4f) << i;
        }
        EXPECT_NEAR(box.xmin, expected.xmin, 1e-3) << i;
        EXPECT_NEAR(box.xmax, expected.xmax, 1e-3) << i;
        EXPECT_NEAR(box.ymin, expected.ymin, 1e-3) << i;
        EXPECT_NEAR(box.ymax, expected.ymax, 1e-3) << i;
    }
}

TEST(Drawing, ArcsMoveWithTheirBox)
{
    const float centre[] = {1, 1}, other[] = {5, 5};
    auto* rep = new Zel2DArcCircleRep(centre, 2, 0, 7, 0, 0);
    EXPECT_EQ(rep->GetBoundingElement().xmin, -1);
    EXPECT_EQ(rep->GetBoundingElement().ymax, 3);
    rep->Modify(other, 1);
    EXPECT_EQ(rep->GetBoundingElement().xmin, 4);
    rep->Destroy();
}

} // namespace

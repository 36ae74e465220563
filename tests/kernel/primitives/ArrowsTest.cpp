#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace zel;

namespace {
// Keeps the outline and the text that it is given.
class ArrowRender : public ZelRender {
public:
    explicit ArrowRender(const ZelSupport& support) : ZelRender(support) {}
    void ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag) override
    {
        points.assign(xyz, xyz + 3 * count);
    }
    void ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& string, ZelAnchorPoint, float,
                                       int) override
    {
        points.insert(points.end(), xyz, xyz + 3);
        text = string.ConvertToChar();
    }
    std::vector<float> points;
    std::string text;
};

class Arrows : public testing::Test {
protected:
    void ExpectOutline(ArrowGP& arrow, float unit, const std::vector<float>& expected)
    {
        render.points.clear();
        arrow.ImmediateDraw(render, viewpoint, nullptr);
        ASSERT_EQ(render.points.size(), expected.size());
        for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(render.points[i], expected[i] * unit, 1e-4 * unit);
    }
    ~Arrows() override { viewpoint->Release(); }

    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    ArrowRender render{support};
    Zel3DViewpoint* viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                                   ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    const ZelMathPointf origin;
    const ZelMathDirectionf x{1, 0, 0};
};

TEST_F(Arrows, TheHeadTurnsToTheEye)
{
    Zel3DArrowGP arrow(origin, x, 10, 2, 0);
    ExpectOutline(arrow, 1, {0, 0, 0, 8, 0, 0, 8, 0.4f, 0, 10, 0, 0, 8, -0.4f, 0, 8, 0, 0});
    Zel3DArrowGP shifted(origin, x, 10, 2, 5);
    shifted.AssociateText("tip");
    ExpectOutline(shifted, 1, {5, 0, 0, 13, 0, 0, 13, 0.4f, 0, 15, 0, 0, 13, -0.4f, 0, 13, 0, 0, 13, 1.2f, 0});
    EXPECT_EQ(render.text, "tip");
    Zel3DArrowGP toTheEye(origin, ZelMathDirectionf(0, 0, 1), 10, 2, 0);
    ExpectOutline(toTheEye, 1, {});
}

TEST_F(Arrows, AFixedOneHasItsSizeOnTheScreen)
{
    Zel3DFixedArrowGP arrow(origin, x, x, 10);
    render.BeginDraw(*viewpoint);
    const float unit = render.GetMMFromModelRatio(origin);
    EXPECT_NE(unit, 1);
    const std::vector<float> outline = {0, 0, 0, 8, 0, 0, 8, 0.4f, 0, 10, 0, 0, 8, -0.4f, 0, 8, 0, 0};
    ExpectOutline(arrow, unit, outline);
    viewpoint->SetOrigin(ZelMathPointf(0, 0, 200));
    render.BeginDraw(*viewpoint);
    ExpectOutline(arrow, render.GetMMFromModelRatio(origin), outline);
    EXPECT_GT(render.GetMMFromModelRatio(origin), 2 * unit);

    auto* flat = new Zel2DViewpoint;
    render.points.clear();
    arrow.ImmediateDraw(render, flat, nullptr);
    EXPECT_TRUE(render.points.empty());
    flat->Release();
}

TEST_F(Arrows, AFixedOneHasItsSizeInStretchedPartsToo)
{
    render.BeginDraw(*viewpoint);
    const float unit = render.GetMMFromModelRatio(origin);
    Zel4x4Matrix stretch({10, 0, 0}, {0, 0.5f, 0}, {0, 0, 3}, {0, 0, 0});
    ArrowRender below(render);
    below *= stretch;
    for (const ZelMathDirectionf& way : {x, ZelMathDirectionf(0, 1, 0)}) {
        Zel3DFixedArrowGP arrow(origin, way, way, 10);
        const auto inPart = ZelRef<Zel3DViewpoint>::Take(static_cast<Zel3DViewpoint*>(below.Get3DViewpoint()->Clone()));
        arrow.ImmediateDraw(below, inPart.Get(), nullptr);
        ASSERT_EQ(below.points.size(), 18u);
        const auto at = [&](size_t i) {
            return stretch * ZelMathPointf(below.points[3 * i], below.points[3 * i + 1], below.points[3 * i + 2]);
        };
        EXPECT_NEAR((at(3) - at(0)).Norm(), 10 * unit, 1e-3f * unit);
        EXPECT_NEAR((at(4) - at(2)).Norm(), 0.8f * unit, 1e-3f * unit);
    }
}

TEST_F(Arrows, ARecordKeepsWhereTheyStart)
{
    const ZelMathDirectionf up(0, 1, 0);
    Zel3DArrowGP arrow({1, 2, 3}, up, 12, 4, 5), readArrow;
    Zel3DFixedArrowGP fixed({1, 2, 3}, up, 12, 4, 5), readFixed; // whose offset is lost
    const struct {
        ArrowGP &written, &read;
        int tag;
        float start;
    } cases[] = {{arrow, readArrow, ZelTagArrow, 7}, {fixed, readFixed, ZelTagFixedArrow, 2}};
    for (const auto& test : cases) {
        test.written.AssociateText("Z");
        ZelStreamer stream;
        test.written.Stream(stream, 1);
        ZelStreamer reader(stream.GetBuffer(), stream.GetSize());
        unsigned char tag = 0;
        reader.ReadUChar(tag);
        EXPECT_EQ(tag, test.tag);
        test.read.UnStream(reader);
        ZelMathPointf point;
        ZelMathDirectionf direction, second;
        int total = 0, head = 0, offset = -1;
        char* text = nullptr;
        test.read.Get(point, direction, second, total, head, offset, text);
        EXPECT_EQ(point.y, test.start);
        EXPECT_EQ(direction.y, 1);
        EXPECT_EQ(total, 12);
        EXPECT_EQ(head, 4);
        EXPECT_EQ(offset, 0);
        EXPECT_STREQ(text, "Z");
        std::free(text);
    }
}
}

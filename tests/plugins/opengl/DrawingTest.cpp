#include "plugins/opengl/OpenGLDrawing.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include "kernel/core/ZelSymbolType.h"
#include "tests/plugins/opengl/OffScreen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <set>
#include <utility>

#include <gtest/gtest.h>

using namespace zel;

namespace {
using Color = OffScreen::Color;
constexpr uint32_t red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000, white = 0xFFFFFFFF;

Color Bytes(uint32_t rgba) { return {uint8_t(rgba), uint8_t(rgba >> 8), uint8_t(rgba >> 16), uint8_t(rgba >> 24)}; }

// One unit is one pixel, from the lower left corner; the eye looks down z.
class Drawing : public testing::Test {
protected:
    Drawing()
    {
        OpenGLFrame& frame = m_drawing.ChangeFrame();
        const float projection[16] = {2.f / Size, 0, 0, 0, 0, 2.f / Size, 0, 0, 0, 0, 0.005f, 0, -1, -1, 0.5f, 1};
        std::copy_n(projection, 16, frame.projection);
        frame.viewport[0] = frame.viewport[1] = Size;
        ZelOpenGLContext::GetCurrent()->GetStates().UseFrameDepths(true);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_GEQUAL);
    }

    void AddSquare(float x, float y, float size, float z = 0, const float* normal = nullptr)
    {
        const float points[] = {x, y, z, x + size, y, z, x + size, y + size, z, x, y + size, z};
        float normals[12];
        for (int i = 0; normal && i < 12; ++i) normals[i] = normal[i % 3];
        const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
        m_drawing.AddTriangles(points, normal ? normals : nullptr, 4, indices, 6);
    }
    Color Read(int x, int y)
    {
        m_drawing.Flush();
        return m_screen.Read(x, y);
    }
    int CountPixels(uint32_t color)
    {
        m_drawing.Flush();
        const std::vector<uint8_t> pixels = m_screen.ReadAll();
        int count = 0;
        for (size_t i = 0; i < pixels.size(); i += 4)
            count += std::equal(&pixels[i], &pixels[i] + 4, Bytes(color).data());
        return count;
    }

    static constexpr int Size = 256;
    OffScreen m_screen{Size, Size};
    OpenGLDrawing m_drawing;
};

TEST_F(Drawing, UnlitColorsComeOutByteByByte)
{
    for (unsigned i = 0; i < 256; ++i) {
        m_drawing.SetColor(i | (255 - i) << 8 | (i * 7 & 255) << 16 | (i ^ 0x55) << 24);
        const float x = float(i % 16 * 16), y = float(i / 16 * 16);
        const float line[] = {x, y + 12.5f, 0, x + 16, y + 12.5f, 0}, point[] = {x + 4.5f, y + 14.5f, 0};
        AddSquare(x, y, 8);
        m_drawing.AddLine(line, 2, false);
        m_drawing.AddSymbols(point, 1, SMALLDOT);
    }
    for (unsigned i = 0; i < 256; ++i) {
        const Color expected = Bytes(i | (255 - i) << 8 | (i * 7 & 255) << 16 | (i ^ 0x55) << 24);
        const int x = int(i % 16 * 16), y = int(i / 16 * 16);
        ASSERT_EQ(Read(x + 4, y + 4), expected) << "face " << i;
        ASSERT_EQ(Read(x + 8, y + 12), expected) << "line " << i;
        ASSERT_EQ(Read(x + 4, y + 14), expected) << "marker " << i;
    }
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST_F(Drawing, ALitFaceReflectsByItsAngleOnBothSides)
{
    OpenGLFrame& frame = m_drawing.ChangeFrame();
    frame.globalAmbient[0] = 0.2f;
    frame.lightCount = 1;
    frame.lights[0] = {{0, 0, 1, 0}, {}, {}, {0.5f, 0.5f, 0.5f, 1}, {}, {-1, -1}, {1, 0, 0}};
    m_drawing.SetLit(true);
    m_drawing.SetColor(white);

    const float towards[] = {0, 0, 1}, away[] = {0, 0, -1}, slanted[] = {0.8f, 0, 0.6f};
    AddSquare(0, 0, 10, 0, towards);
    AddSquare(20, 0, 10, 0, away);
    AddSquare(40, 0, 10, 0, slanted);
    AddSquare(60, 0, 10); // flat

    const auto expect = [&](int x, int r, int g) {
        const Color color = Read(x, 5);
        EXPECT_NEAR(color[0], r, 1) << x;
        EXPECT_NEAR(color[1], g, 1) << x;
        EXPECT_EQ(color[3], 255) << x;
    };
    expect(5, 179, 128);
    expect(25, 179, 128);
    expect(45, 128, 77);
    expect(65, 179, 128);

    // A material of its own takes the place of the element's colour.
    m_drawing.SetMaterial({{0, 1, 0}, 1, {0, 1, 0}, 0.5f, {0, 0, 0}, 0}, true);
    AddSquare(80, 0, 10, 0, towards);
    EXPECT_EQ(Read(85, 5), (Color{0, 128, 0, 128}));
}

TEST_F(Drawing, AFlatFaceHasOneColorHoweverFarOrSmallItIs)
{
    const struct {
        float x, unit;
    } cases[] = {{0, 1}, {2e6f, 1}, {0, 1e-9f}};
    m_drawing.SetLit(true);
    m_drawing.SetColor(white);
    for (const auto& [x, unit] : cases) {
        OpenGLFrame& frame = m_drawing.ChangeFrame();
        const float perspective[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, -1, 0, 0, unit, 0};
        std::copy_n(perspective, 16, frame.projection);
        frame.lightCount = 1;
        frame.lights[0] = {{0.8f, 0, 0.6f, 0}, {}, {}, {1, 1, 1, 1}, {}, {-1, -1}, {1, 0, 0}};
        OpenGLMatrix toEye;
        toEye.m[12] = double(-x);
        m_drawing.SetMatrix(toEye);
        float points[] = {x - 200, -1000, -100, x + 500, -1000, -450, x + 500, 1000, -450, x - 200, 1000, -100};
        for (float& value : points) value *= unit;
        const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
        m_drawing.AddTriangles(points, nullptr, 4, indices, 6);
        const int strength = Read(Size / 2, Size / 2)[0];
        EXPECT_NEAR(strength, 228, 1);
        int different = 0;
        const std::vector<uint8_t> pixels = m_screen.ReadAll();
        for (size_t i = 0; i < pixels.size(); i += 4) different += std::abs(pixels[i] - strength) > 1;
        EXPECT_EQ(different, 0) << x << ' ' << unit;
        m_screen.Clear();
    }
}

TEST_F(Drawing, ElementsOfAnOrderedListCoverEachOtherInOrder)
{
    glDisable(GL_DEPTH_TEST);
    const float line[] = {0, 10.5f, 0, 40, 10.5f, 0};
    m_drawing.SetColor(red);
    AddSquare(0, 0, 20);
    m_drawing.SetColor(green);
    m_drawing.AddLine(line, 2, false);
    m_drawing.SetColor(blue);
    AddSquare(10, 0, 20);
    EXPECT_EQ(Read(5, 10), Bytes(green));
    EXPECT_EQ(Read(15, 10), Bytes(blue));
    EXPECT_EQ(Read(35, 10), Bytes(green));
    EXPECT_EQ(Read(5, 5), Bytes(red));
}

TEST_F(Drawing, EachElementHasTheMatrixOfItsMoment)
{
    // Far from the origin, where single precision has steps of 8 units.
    OpenGLMatrix view, model;
    view.m[12] = -1e8;
    m_drawing.SetColor(red);
    for (int i = 0; i < 3; ++i) {
        model.m[12] = 1e8 + 20 * i;
        m_drawing.SetMatrix(view * model);
        AddSquare(1, 1, 8);
    }
    EXPECT_EQ(CountPixels(red), 3 * 64);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Read(20 * i + 1, 1), Bytes(red));
}

TEST_F(Drawing, LinesKeepWidthPatternAndForm)
{
    const float corners[] = {10.5f, 10.5f, 0, 50.5f, 10.5f, 0, 50.5f, 50.5f, 0, 10.5f, 50.5f, 0};
    struct Case {
        const char* name;
        int width;
        uint16_t pattern;
        void (*add)(OpenGLDrawing&, const float*);
        int least, most;
    };
    const auto open = [](OpenGLDrawing& drawing, const float* points) { drawing.AddLine(points, 4, false); };
    const auto closed = [](OpenGLDrawing& drawing, const float* points) { drawing.AddLine(points, 4, true); };
    const auto pairs = [](OpenGLDrawing& drawing, const float* points) { drawing.AddSegments(points, 4); };
    const Case cases[] = {{"open", 1, 0xFFFF, open, 119, 122},       {"closed", 1, 0xFFFF, closed, 159, 162},
                          {"pairs", 1, 0xFFFF, pairs, 79, 82},       {"thick", 3, 0xFFFF, pairs, 238, 248},
                          {"dashed open", 1, 0x00FF, open, 56, 66},  {"dashed closed", 1, 0x00FF, closed, 76, 86},
                          {"dashed pairs", 1, 0x00FF, pairs, 40, 50}};
    for (const Case& test : cases) {
        m_screen.Clear();
        m_drawing.SetColor(white);
        m_drawing.SetLineStyle(test.width, test.pattern, 1);
        test.add(m_drawing, corners);
        const int count = CountPixels(white);
        EXPECT_GE(count, test.least) << test.name;
        EXPECT_LE(count, test.most) << test.name;
    }
}

TEST_F(Drawing, LinesLookTheSameWhereverTheWindowCutsThem)
{
    const float points[] = {-90.3f, 30.2f, 0, 40.7f, -20.1f, 0, 140.2f, 257.4f, 0, 1000.6f, 0.3f, 0, -90.3f, 258.9f, 0};
    const auto closed = [](OpenGLDrawing& drawing, const float* from) { drawing.AddLine(from, 5, true); };
    const auto pairs = [](OpenGLDrawing& drawing, const float* from) {
        drawing.AddSegments(from, 2);
        drawing.AddSegments(from + 3, 4);
    };
    const auto endless = [](OpenGLDrawing& drawing, const float* from) { drawing.AddEndless(from + 6, from + 9); };
    struct Case {
        const char* name;
        int width;
        uint16_t pattern;
        void (*add)(OpenGLDrawing&, const float*);
    };
    for (const Case& test : {Case{"thick", 9, 0xFFFF, closed},
                             {"dashed", 1, 0x0F3F, closed},
                             {"thick and dashed", 5, 0x00FF, pairs},
                             {"dashed and endless", 1, 0x00FF, endless}}) {
        m_drawing.SetLineStyle(test.width, test.pattern, 3);
        const auto draw = [&](int moved) {
            OpenGLMatrix matrix;
            matrix.m[12] = matrix.m[13] = moved;
            m_drawing.SetMatrix(matrix);
            m_screen.Clear();
            test.add(m_drawing, points);
            m_drawing.Flush();
            return m_screen.ReadAll();
        };
        const std::vector<uint8_t> expected = draw(0), found = draw(-100);
        int different = 0, drawn = 0;
        for (size_t y = 0; y < Size - 100; ++y)
            for (size_t x = 0; x < Size - 100; ++x) {
                const uint8_t pixel = expected[4 * ((y + 100) * Size + x + 100)];
                different += pixel != found[4 * (y * Size + x)];
                drawn += pixel != 0;
            }
        EXPECT_LE(different, 2) << test.name;
        EXPECT_GT(drawn, 20) << test.name;
    }
}

// Cards draw them up to 7 or 10 pixels wide, and prints have wider ones. The last point may lie behind the eye.
TEST_F(Drawing, LinesMayBeWiderThanGLDrawsThem)
{
    const auto ask = std::exchange(epoxy_glGetFloatv, [](GLenum, GLfloat* widths) { widths[0] = widths[1] = 1; });
    OpenGLDrawing other;
    epoxy_glGetFloatv = ask;
    const float points[] = {20.3f, 30.2f, 0, 120.7f, 40.1f, 0, 140.2f, 270.4f, 0, 320.6f, 260.3f, 150};
    for (const float perspective : {0.f, -0.01f})
        for (const uint16_t pattern : {0xFFFF, 0x00FF}) {
            m_drawing.ChangeFrame().projection[11] = perspective;
            other.ChangeFrame() = m_drawing.GetFrame();
            const auto draw = [&](OpenGLDrawing& drawing) {
                m_screen.Clear();
                m_drawing.SetColor(blue);
                AddSquare(0, 0, Size, -1);
                m_drawing.Flush();
                const GLenum ofFaces[] = {GL_POLYGON_OFFSET_FILL, GL_CULL_FACE};
                for (const GLenum state : ofFaces) glEnable(state);
                glPolygonOffset(0, -1e6f);
                drawing.SetColor(white);
                drawing.SetLineStyle(9, pattern, 3);
                drawing.AddLine(points, 4, true);
                drawing.Flush();
                for (const GLenum state : ofFaces) {
                    EXPECT_TRUE(glIsEnabled(state));
                    glDisable(state);
                }
                return m_screen.ReadAll();
            };
            const std::vector<uint8_t> expected = draw(m_drawing), found = draw(other);
            int different = 0, drawn = 0;
            for (size_t i = 0; i < expected.size(); i += 4) {
                different += expected[i] != found[i];
                drawn += expected[i] != 0;
            }
            EXPECT_LE(different, 20) << perspective << ", " << pattern; // at their ends
            EXPECT_GT(drawn, 1000) << perspective << ", " << pattern;
        }
}

TEST_F(Drawing, DashesGoOnBehindAPointBesideTheEye)
{
    const float perspective[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0};
    std::copy_n(perspective, 16, m_drawing.ChangeFrame().projection);
    m_drawing.SetLineStyle(1, 0x00FF, 1);
    const float points[] = {-1, 0, 1e-20f, 0, 0, 1, 1, 0, 1};
    m_drawing.AddLine(points, 3, false);
    EXPECT_NEAR(CountPixels(white), Size / 2, 8);
}

TEST_F(Drawing, AWideDiagonalHasTheSameEndsEverywhere)
{
    m_drawing.SetLineStyle(5, 0xFFFF, 1);
    for (int i = 0; i < 100; ++i) {
        m_screen.Clear();
        const float x = 20 + 1.7f * float(i), y = 200.3f - 1.1f * float(i), line[] = {x, y, 0, x + 10, y + 10, 0};
        m_drawing.AddLine(line, 2, false);
        m_drawing.Flush();
        const std::vector<uint8_t> pixels = m_screen.ReadAll();
        int left = Size, right = 0, lower = Size, upper = 0;
        for (int p = 0; p < Size * Size; ++p) {
            if (pixels[4 * size_t(p)] == 0) continue;
            left = std::min(left, p % Size), right = std::max(right, p % Size);
            lower = std::min(lower, p / Size), upper = std::max(upper, p / Size);
        }
        EXPECT_GT(upper - lower, right - left) << i; // upright ones
    }
}

TEST_F(Drawing, SymbolsStandOnTheirPointAndBlankWhatLiesBehind)
{
    const float point[] = {100.2f, 100.8f, 0};
    m_drawing.SetColor(red);
    m_drawing.AddSymbols(point, 1, BLANKED_SQUARE, green);
    EXPECT_EQ(Read(100, 100), Bytes(green));
    EXPECT_EQ(Read(96, 104), Bytes(red));
    EXPECT_EQ(Read(104, 96), Bytes(red));
    EXPECT_EQ(Read(105, 100), (Color{}));
}

// In pictures that are larger than their window, by a scale. What lies so far from the middle is asked in their pixels.
class LargeSymbols : public Drawing {
protected:
    void Draw(int symbol, float scale, std::initializer_list<float> places = {0})
    {
        OpenGLFrame& frame = m_drawing.ChangeFrame();
        frame.symbolScale = scale;
        frame.viewport[0] = frame.viewport[1] = Size / scale;
        m_screen.Clear();
        m_drawing.SetColor(red);
        for (const float place : places) {
            const float point[] = {Middle + 0.5f + place * scale, Middle + 0.5f, 0};
            m_drawing.AddSymbols(point, 1, unsigned(symbol), green);
        }
        m_drawing.Flush();
        m_pixels = m_screen.ReadAll();
    }
    int At(int x, int y) const // 0: nothing, 1: the blanking colour, 2: its own
    {
        const uint8_t* const pixel = &m_pixels[4 * size_t((Middle + y) * Size + Middle + x)];
        return pixel[0] ? 2 : pixel[1] ? 1 : 0;
    }
    std::vector<int> GetStrokes() const // the widths of those in the middle row
    {
        std::vector<int> widths;
        for (int x = -Middle; x < Middle; ++x) {
            if (At(x, 0) != 2) continue;
            if (At(x - 1, 0) != 2) widths.push_back(0);
            ++widths.back();
        }
        return widths;
    }
    static constexpr int Middle = Size / 2;
    std::vector<uint8_t> m_pixels;
};

TEST_F(LargeSymbols, AreThoseOfTheWindowOnlyFiner)
{
    const auto getBox = [&](float scale) { // in pixels of the window
        std::array<float, 4> box{};
        for (int y = 1 - Middle; y < Middle; ++y)
            for (int x = 1 - Middle; x < Middle; ++x)
                for (const auto& [side, place] : {std::pair(0, -x), {1, x}, {2, -y}, {3, y}})
                    if (At(x, y)) box[size_t(side)] = std::max(box[size_t(side)], (float(place) + 0.5f) / scale);
        return box;
    };
    std::map<float, std::set<std::vector<uint8_t>>> kinds; // by scale
    int finer = 0;
    for (int symbol = CROSS; symbol <= DOUBLE_FILLED_ARROW; ++symbol) {
        Draw(symbol, 1);
        kinds[1].insert(m_pixels);
        const std::array<float, 4> box = getBox(1);
        int window[15][15];
        for (int i = 0; i < 15 * 15; ++i) window[i / 15][i % 15] = At(i % 15 - 7, i / 15 - 7);

        for (const float scale : {2.f, 2.7f, 3.f, 4.13f, 8.f}) {
            Draw(symbol, scale);
            kinds[scale].insert(m_pixels);
            const std::array<float, 4> larger = getBox(scale);
            for (size_t side = 0; side < 4; ++side)
                EXPECT_NEAR(larger[side], box[side], 0.5 + 0.5 / scale) << symbol << ' ' << scale << ' ' << side;
        }
        // The middle of each square that stands for a pixel of the window looks like that one, but not all of them do.
        Draw(symbol, 3);
        bool isFiner = false;
        for (int y = -22; y <= 22; ++y)
            for (int x = -22; x <= 22; ++x) {
                const bool isSame = At(x, y) == window[(y + 22) / 3][(x + 22) / 3];
                isFiner |= !isSame;
                if (x % 3 == 0 && y % 3 == 0) EXPECT_TRUE(isSame) << symbol << ' ' << x << ' ' << y;
            }
        finer += isFiner;
    }
    EXPECT_EQ(finer, 24); // all but squares, dots and the upright cross
    for (const auto& [scale, found] : kinds)
        EXPECT_EQ(found.size(), 30u) << scale; // two handles look like other symbols
}

TEST_F(LargeSymbols, HaveStrokesOfOneWidthAtAnyScale)
{
    for (const float scale : {1.f, 1.3f, 2.4f, 2.7f, 4.13f, 5.5f})
        for (const auto& [symbol, strokes] :
             {std::pair(CONCENTRIC, 4), {COINCIDENT, 3}, {BLANKED_CIRCLE, 2}, {BLANKED_SQUARE, 2}}) {
            Draw(symbol, scale);
            EXPECT_EQ(GetStrokes(), std::vector(size_t(strokes), int(std::lround(scale)))) << symbol << ' ' << scale;
        }
}

TEST_F(LargeSymbols, LeaveNoGapsBetweenSmallDotsSideBySide)
{
    for (const float scale : {1.f, 1.2f, 2.4f, 2.7f, 3.f, 4.13f}) {
        Draw(SMALLDOT, scale, {-7, -6, -5, -4, -3, -2, -1, 0, 1, 2, 3, 4, 5, 6, 7});
        const std::vector<int> row = GetStrokes();
        ASSERT_EQ(row.size(), 1u) << scale;
        EXPECT_NEAR(float(row[0]), 15 * scale, 1) << scale;
    }
}

TEST_F(Drawing, CoordinatesLastUntilTheyAreDrawn)
{
    // Each row of pixels takes its colour from an image. So much else lies between them that memory is used again.
    uint8_t image[4 * Size] = {};
    for (int i = 0; i < Size; ++i) image[4 * i] = uint8_t(i);
    OpenGLTextureUse use;
    glGenTextures(1, &use.texture);
    glBindTexture(GL_TEXTURE_2D, use.texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, Size, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, image);
    use.mapping = ZelMappingOwn;
    use.function = ZelTextureReplace;
    m_drawing.SetTexture(use);
    constexpr unsigned count = 4000;
    const std::vector<float> others(3 * 2 * count);
    const uint32_t corners[] = {0, 1, 2};
    for (unsigned y = 0; y < Size; ++y) {
        m_drawing.ShowTexture(false);
        m_drawing.AddTriangles(others.data(), nullptr, 3 + y * 1237 % (2 * count - 3), corners, 3);
        m_drawing.Flush();
        m_drawing.ShowTexture(true);
        const OpenGLDrawing::Room room = m_drawing.AddMesh(count, 3, true);
        for (unsigned i = 0; i < count; ++i) {
            const float point[] = {i == 1 ? 4.f * Size : 0, float(y) + (i == 2 ? 4.f * Size : 0), 0};
            room.vertices[i].Set(point, room.record);
            room.coordinates[2 * i] = (float(y) + 0.5f) / Size;
            room.coordinates[2 * i + 1] = 0.5f;
        }
        for (const uint32_t corner : corners) room.indices[corner] = room.first + corner;
        m_drawing.Flush();
    }
    const std::vector<uint8_t> pixels = m_screen.ReadAll();
    for (size_t y = 0; y < Size; ++y) EXPECT_EQ(pixels[4 * Size * y], y);
    glDeleteTextures(1, &use.texture);
}

TEST_F(Drawing, AnythingFitsIntoABatch)
{
    // More vertices, records and styles than one batch takes.
    m_drawing.SetOrder(OpenGLDrawing::Order::Any);
    std::vector<float> points(3 * 300000, 0.5f);
    std::vector<uint32_t> indices(300000);
    std::iota(indices.begin(), indices.end(), 0);
    m_drawing.AddTriangles(points.data(), nullptr, 300000, indices.data(), 300000);
    for (int i = 0; i < Size * Size; ++i) {
        m_drawing.SetColor(0xFF000000 | uint32_t(i));
        m_drawing.SetLineStyle(1 + i % 3, 0xFFFF, 1);
        const float x = float(i % Size), y = float(i / Size) + 0.5f, line[] = {x, y, 0, x + 1, y, 0};
        AddSquare(x, y - 0.5f, 1);
        if (i % 100 == 0) m_drawing.AddLine(line, 2, false);
    }
    m_drawing.Flush();
    const std::vector<uint8_t> pixels = m_screen.ReadAll();
    int wrong = 0;
    for (int i = 0; i < Size * Size; ++i) wrong += pixels[4 * size_t(i)] != (i & 255);
    EXPECT_LE(wrong, Size * Size / 50); // thick lines reach over their neighbours
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

// One part many times, two parts of different colour over the same vertices, and both again in order.
TEST_F(Drawing, StoredElementsLookLikeStreamedOnes)
{
    const float corners[] = {0, 0, 0, 10, 0, 0, 10, 10, 0, 0, 10, 0}, normal[] = {0.6f, 0, 0.8f};
    const std::vector<uint32_t> lower{0, 1, 2}, upper{0, 2, 3};
    std::vector<OpenGLVertex> vertices(4);
    for (int i = 0; i < 4; ++i) {
        vertices[size_t(i)].Set(corners + 3 * i, 0);
        vertices[size_t(i)].SetNormal(normal);
    }
    ZelOpenGLGeometry& geometry = ZelOpenGLGeometry::Get();
    const unsigned points = geometry.Store(vertices);
    std::vector<uint32_t> copies[] = {lower, upper};
    const unsigned halves[] = {geometry.Store(copies[0], points), geometry.Store(copies[1], points)};
    ASSERT_TRUE(points > 1 && halves[0] > 1 && halves[1] > 1);

    OpenGLFrame& frame = m_drawing.ChangeFrame();
    frame.lightCount = 1;
    frame.lights[0] = {{0, 0, 1, 0}, {}, {}, {1, 1, 1, 1}, {0.2f, 0.2f, 0.2f, 1}, {-1, -1}, {1, 0, 0}};
    m_drawing.SetLit(true);
    using Order = OpenGLDrawing::Order;
    const auto draw = [&](Order order, int source) {
        m_screen.Clear();
        m_drawing.SetOrder(order);
        for (int i = 0; i < 200; ++i) {
            OpenGLMatrix matrix;
            matrix.m[12] = 12 * (i % 20) + 0.5;
            matrix.m[13] = 12 * (i / 20) + 0.5;
            m_drawing.SetMatrix(matrix);
            for (int half = 0; half < 2; ++half) {
                m_drawing.SetColor(0xFF000000 | uint32_t(i * 9973 + half * 77777) % 0xFFFFFF);
                const std::vector<uint32_t>& indices = half ? upper : lower;
                if (source == 0) {
                    float normals[12];
                    for (int n = 0; n < 12; ++n) normals[n] = normal[n % 3];
                    m_drawing.AddTriangles(corners, normals, 4, indices.data(), 3);
                } else if (source == 1) {
                    m_drawing.AddStored(OpenGLShape::Mesh, points, halves[half]);
                } else {
                    const OpenGLDrawing::Room room = m_drawing.AddStoredIndices(OpenGLShape::Mesh, points, 3);
                    for (int corner = 0; corner < 3; ++corner)
                        room.indices[corner] = room.first + indices[size_t(corner)];
                }
            }
        }
        m_drawing.Flush();
        return m_screen.ReadAll();
    };
    const std::vector<uint8_t> expected = draw(Order::Any, 0);
    EXPECT_GT(std::count_if(expected.begin(), expected.end(), [](uint8_t byte) { return byte != 0; }), 200 * 100);
    for (const Order order : {Order::Any, Order::AsGiven, Order::FarFirst})
        for (const int source : {1, 2}) EXPECT_TRUE(draw(order, source) == expected) << int(order) << source;

    const uint32_t place = geometry.Find(points).first;
    for (const unsigned handle : {points, halves[0], halves[1]}) geometry.Release(handle);
    geometry.Release(points); // a second time: nothing
    const unsigned again = geometry.Store(vertices);
    EXPECT_EQ(geometry.Find(again).first, place);
    geometry.Release(again);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

// As two versions of an assembly do: otherwise their colours would change with the view.
TEST_F(Drawing, OfPartsInOnePlaceTheFirstIsSeen)
{
    ZelOpenGLGeometry& geometry = ZelOpenGLGeometry::Get();
    const float corners[] = {0, 0, 0, 10, 0, 0, 10, 10, 0, 0, 10, 0};
    std::vector<OpenGLVertex> vertices(20000); // few fit into a buffer
    for (size_t i = 0; i < 4; ++i) vertices[i].Set(corners + 3 * i, 0);
    std::vector<unsigned> parts;
    const auto getBuffer = [&](size_t part) { return geometry.Find(parts[part]).buffer; };
    do parts.push_back(geometry.Store(vertices, {0, 1, 2, 0, 2, 3}));
    while (parts.size() < 3 || getBuffer(parts.size() - 1) == getBuffer(0) ||
           getBuffer(parts.size() - 1) != getBuffer(parts.size() - 2));

    glDepthFunc(GL_GREATER);
    m_drawing.SetOrder(OpenGLDrawing::Order::Any);
    const auto add = [&](unsigned part, double x, uint32_t color) {
        OpenGLMatrix matrix;
        matrix.m[12] = x;
        m_drawing.SetMatrix(matrix);
        m_drawing.SetColor(color);
        m_drawing.AddStored(OpenGLShape::Mesh, part, geometry.Find(part).indices);
    };
    add(parts[parts.size() - 2], 100, blue);
    add(parts.front(), 0, red);
    add(parts.back(), 0, green);
    for (const uint32_t color : {red, green}) add(parts.front(), 50, color);
    EXPECT_EQ(Read(5, 5), Bytes(red));
    EXPECT_EQ(Read(55, 5), Bytes(red));
    EXPECT_EQ(Read(105, 5), Bytes(blue));
    for (const unsigned part : parts) geometry.Release(part);
}

TEST_F(Drawing, GeometryThatIsReplacedNeedsLittleMoreMemory)
{
    ZelOpenGLGeometry& geometry = ZelOpenGLGeometry::Get();
    const std::vector<OpenGLVertex> vertices(100);
    const auto place = [&](unsigned handle) {
        return std::pair(geometry.Find(handle).buffer, geometry.Find(handle).first);
    };
    std::vector<unsigned> parts(1000);
    for (unsigned& part : parts) part = geometry.Store(vertices);
    geometry.Send();
    const auto last = place(std::ranges::max(parts, {}, place));
    int beyond = 0;
    for (unsigned& part : parts) {
        geometry.Release(part);
        part = geometry.Store(vertices);
        beyond += place(part) > last;
    }
    EXPECT_LT(beyond, 100);
    for (const unsigned part : parts) geometry.Release(part);
}
}

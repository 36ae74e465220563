// Scenes recorded by a culling walk and drawn by the driver, from rep to pixel.
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"
#include "kernel/drawing2d/Zel2DPointRep.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/environment/ZelGroundRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/ZelVizVoxelGP.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/render/ZelVisPLMRenderingStyleManager.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DPLMBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelCharacterFont.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/plugins/opengl/Pictures.h"

#include <array>
#include <functional>
#include <memory>

#include <gtest/gtest.h>

namespace {
constexpr int Width = 200, Height = 160;
using Color = std::array<int, 4>;

// Draws what it is given.
class Part : public Zel3DRep {
public:
    explicit Part(ZelGeometryKind kind, std::function<void(ZelRender&)> draw = {}) : m_draw(std::move(draw))
    {
        EditAttributes().SetGeometryKind(kind);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 10, 0);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside)) m_draw(render);
    }

protected:
    std::function<void(ZelRender&)> m_draw;
};

// A cube from -1 to 1.
struct Cube {
    Cube()
    {
        static const float points[] = {-1, -1, -1, 1, -1, -1, 1, 1, -1, -1, 1, -1,
                                       -1, -1, 1,  1, -1, 1,  1, 1, 1,  -1, 1, 1};
        static const int sides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4},
                                        {2, 3, 7, 6}, {1, 2, 6, 5}, {0, 4, 7, 3}};
        float vertices[72], normals[72];
        int triangles[36];
        for (int side = 0; side < 6; ++side)
            for (int corner = 0; corner < 4; ++corner)
                for (int i = 0; i < 3; ++i) {
                    const int axis[] = {2, 2, 1, 1, 0, 0}, at = 12 * side + 3 * corner + i;
                    vertices[at] = points[3 * sides[side][corner] + i];
                    normals[at] = i == axis[side] ? vertices[at] : 0;
                }
        for (int side = 0, *index = triangles; side < 6; ++side)
            for (const int corner : {0, 1, 2, 0, 2, 3}) *index++ = 3 * (4 * side + corner);
        face = new Zel3DFaceGP(vertices, 72, normals, 72, triangles, 12, nullptr, 0, nullptr, nullptr, 0, nullptr,
                               nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
        for (int side = 0; side < 6; ++side) {
            const int offsets[] = {12 * side, 12 * side + 3, 12 * side + 6, 12 * side + 9, 12 * side};
            edges[side] = new Zel3DEdgeGP(face, nullptr, offsets, 5);
        }
    }
    ~Cube()
    {
        for (Zel3DEdgeGP* edge : edges) ZelGraphicPrimitive::Destroy(edge);
        ZelGraphicPrimitive::Destroy(face);
    }
    Zel3DFaceGP* face;
    Zel3DEdgeGP* edges[6];
};

class Rendering : public testing::Test {
protected:
    Rendering()
        : m_viewpoint(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                         ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50))
    {
        m_viewpoint->SetAngle(4.5739213f); // 8 units are the picture's height at the focus: 20 pixels a unit
        m_viewpoint->SetMainViewpoint(1);
        m_support = CreatePictureSupport(Width, Height);
        m_support->AddViewpoint(m_viewpoint, 1);
        m_support->SetBackgroundColor(0, 0, 1);
    }
    ~Rendering() override
    {
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
    }

    void Draw()
    {
        m_picture = DrawPicture(*m_support);
        m_viewpoint->ResetFilledDisplayLists();
    }
    bool IsSame(ZelPixelImage& other) const
    {
        return std::equal(other.GetPixelsToRead(), other.GetPixelsToRead() + 4 * Width * Height,
                          m_picture->GetPixelsToRead());
    }
    Color At(float x, float y) const // in units from the middle
    {
        return AtPixel(Width / 2 + int(std::floor(20 * x)), Height / 2 + int(std::floor(20 * y)));
    }
    Color AtPixel(int column, int row) const
    {
        const unsigned char* const pixel = m_picture->GetPixelsToRead() + 4 * (row * Width + column);
        return {pixel[0], pixel[1], pixel[2], pixel[3]};
    }

    struct Box {
        int left = Width, right = 0, bottom = Height, top = 0; // the last two of each are outside
    };
    Box FindInk() const // what isn't background
    {
        Box box;
        for (int row = 0; row < Height; ++row)
            for (int column = 0; column < Width; ++column) {
                if (AtPixel(column, row) == Color{0, 0, 255, 255}) continue;
                box.left = std::min(box.left, column), box.right = std::max(box.right, column + 1);
                box.bottom = std::min(box.bottom, row), box.top = std::max(box.top, row + 1);
            }
        return box;
    }

    ZelRef<ZelSupport> m_support;
    ZelRef<ZelPixelImage> m_picture;
    Zel3DViewpoint* m_viewpoint;
};

Zel3DLightSourceGP Light(float x, float y, float z)
{
    const ZelMathDirectionf to(x, y, z);
    return Zel3DLightSourceGP(ZelDirectionalLight, {}, ZelMathPointf(), to, 180, 0, 1, 0, 0);
}

TEST_F(Rendering, AShadedCubeStandsUprightWithCleanEdges)
{
    const Cube cube;
    Zel3DLightSourceGP light = Light(0.6f, 0, 0.8f);
    Part lamp(ZelKindNone, [&](ZelRender& render) { light.Draw(render); });
    Part faces(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    Part edges(ZelKindEdge, [&](ZelRender& render) {
        for (Zel3DEdgeGP* edge : cube.edges) edge->Draw(render);
    });
    faces.SetColorRGBA(255, 128, 0, 255);
    edges.SetColorRGBA(0, 0, 0, 255);
    Zel3DBagRep turned; // the front to the left, then the right side comes into view
    turned.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, -0.7853982f, 0), ZelMathPointf(0, 0, 0)));
    m_viewpoint->AddRep(&lamp);
    for (Part* part : {&faces, &edges}) turned.AddChild(*part);
    m_viewpoint->AddRep(&turned);

    Draw();
    const Color background{0, 0, 255, 255}, black{0, 0, 0, 255};
    EXPECT_EQ(At(0, 1.1f), background);
    EXPECT_EQ(At(1.5f, 0), background);
    EXPECT_TRUE(At(0, 0) == black || At(-0.01f, 0) == black) << "the edge between both sides";
    const Color left = At(-0.7f, 0), right = At(0.7f, 0);
    EXPECT_GT(right[0], left[0] + 50) << "the light comes from the right";
    EXPECT_NEAR(left[1], left[0] / 2, 2);
    EXPECT_EQ(left[2], 0);
    EXPECT_EQ(At(-0.7f, 0.5f), left);

    const ZelRef<ZelPixelImage> first = m_picture;
    Draw();
    EXPECT_TRUE(IsSame(*first)) << "with what the graphics card keeps";

    // As wires, which change nothing for the next element.
    Part wires(ZelKindVolume, [&](ZelRender& render) {
        render.SetPolygonMode(1);
        cube.face->Draw(render);
        render.SetPolygonMode(0);
    });
    Zel3DBagRep above;
    above.SetMatrix(Zel4x4Matrix(ZelMathVectorf(-3, 2.5f, 0)));
    wires.SetColorRGBA(255, 255, 255, 255);
    above.AddChild(wires);
    m_viewpoint->AddRep(&above);
    Draw();
    EXPECT_EQ(At(-2.7f, 2.2f), background);
    EXPECT_EQ(At(-0.7f, 0), left);
    const Box ink = FindInk();
    EXPECT_NEAR(ink.left, Width / 2 - 80, 2);
    EXPECT_NEAR(ink.top, Height / 2 + 70, 2);
}

TEST_F(Rendering, OnlyTheNearSidesOfASolidShowAtItsBorder)
{
    // Each side has a colour of its own, and the light is the same everywhere.
    auto* const solid = new ZelSurfacicRep;
    const Cube cube;
    const float* const points = cube.face->GetVertexBuffer()->GetVertices();
    for (int side = 0; side < 6; ++side) {
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto* const attributes = new ZelGraphicAttributeSet;
        attributes->SetColorRGBA(40u * unsigned(side + 1), 0, 0, 255);
        attributes->SetGeometryKind(ZelKindVolume);
        solid->AddGeomFace(new Zel3DFaceGP(points + 12 * side, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr,
                                           nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices, nullptr),
                           attributes);
    }
    Zel3DBagRep mirrored;
    mirrored.SetMatrix(Zel4x4Matrix({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}));
    mirrored.AddChild(*solid);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->SetViewMode(ZelViewEdges, 0);
    for (Zel3DRep* const rep : {static_cast<Zel3DRep*>(solid), static_cast<Zel3DRep*>(&mirrored)}) {
        m_viewpoint->AddRep(rep);
        for (int i = 0; i < 20; ++i) {
            const float angle = 2.4f * float(i) + 0.3f, z = 1 - (float(i) + 0.5f) / 10, r = std::sqrt(1 - z * z);
            const ZelMathVectorf sight(r * std::cos(angle), r * std::sin(angle), z);
            m_viewpoint->Set(ZelMathPointf() - 50 * sight, ZelMathDirectionf(sight), ZelMathDirectionf(0, 0, 1));
            Draw();
            const float x = rep == solid ? sight.x : -sight.x;
            const bool isNear[] = {sight.z > 0, sight.z<0, sight.y> 0, sight.y < 0, x<0, x> 0};
            int far = 0;
            for (int pixel = 0; pixel < Width * Height; ++pixel) {
                const Color color = AtPixel(pixel % Width, pixel / Width);
                if (color[2] == 0 && !isNear[color[0] / 40 - 1]) ++far;
            }
            EXPECT_EQ(far, 0) << (rep == solid ? "" : "mirrored, ") << "direction " << i;
        }
        m_viewpoint->RemoveRep(rep);
    }
    mirrored.RemoveChild(*solid);
    solid->Destroy();
}

TEST_F(Rendering, UnlitColorsAreExact)
{
    const Cube cube;
    const float line[] = {-2, 1.51f, 0, 2, 1.51f, 0}, point[] = {0.01f, -1.99f, 0};
    Zel3DLineGP lineGP(line, 2, 1, 1);
    Zel3DMarkerGP marker(point, 1, FULLSQUARE, 1);
    Part part(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    Part lines(ZelKindEdge, [&](ZelRender& render) { lineGP.Draw(render); });
    Part markers(ZelKindNone, [&](ZelRender& render) { marker.Draw(render); });
    m_support->DisableLighting(1);
    for (Part* each : {&part, &lines, &markers}) m_viewpoint->AddRep(each);
    for (int i = 0; i < 256; i += 17) {
        const Color color{i, 255 - i, i ^ 0x5A, (i + 1) & 255};
        for (Part* each : {&part, &lines, &markers}) each->SetColorRGBA(color[0], color[1], color[2], color[3]);
        Draw();
        EXPECT_EQ(At(0, 0), color);
        EXPECT_EQ(At(1, 1.5f), color);
        EXPECT_EQ(At(0, -2), color);
    }
}

TEST_F(Rendering, DashesHaveOneColor)
{
    const float points[] = {-4, 0.51f, 0, 4, 0.51f, 0};
    const Zel3DLineGP line(points, 2, 1, 1);
    const Cube cube;
    Part lines(ZelKindEdge, [&](ZelRender& render) { const_cast<Zel3DLineGP&>(line).Draw(render); });
    Part wires(ZelKindEdge, [&](ZelRender& render) {
        render.SetPolygonMode(1);
        cube.face->Draw(render);
        render.SetPolygonMode(0);
    });
    const Color background{0, 0, 255, 255}, color{40, 91, 140, 255};
    for (Part* const part : {&lines, &wires}) {
        part->SetColorRGBA(40, 91, 140, 255);
        part->SetLineType(3);
        m_viewpoint->AddRep(part);
        Draw();
        int ink = 0;
        for (int pixel = 0; pixel < Width * Height; ++pixel) {
            const Color found = AtPixel(pixel % Width, pixel / Width);
            if (found == background) continue;
            ++ink;
            ASSERT_EQ(found, color);
        }
        EXPECT_GT(ink, 40);
        m_viewpoint->RemoveRep(part);
    }
}

TEST_F(Rendering, WiresAreWholeOnTheirOwnFaces)
{
    const Cube cube;
    const Color white{255, 255, 255, 255};
    Part faces(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    Part wires(ZelKindEdge, [&](ZelRender& render) {
        render.SetPolygonMode(1);
        cube.face->Draw(render);
        render.SetPolygonMode(0);
    });
    faces.SetColorRGBA(0, 0, 0, 255);
    wires.SetColorRGBA(255, 255, 255, 255);
    m_viewpoint->Set({20, 30, 45}, {-0.36f, -0.54f, -0.76f}, {0, 0, 1});
    for (Part* const part : {&faces, &wires}) m_viewpoint->AddRep(part);
    Draw();
    int count = 0;
    for (int pixel = 0; pixel < Width * Height; ++pixel) count += AtPixel(pixel % Width, pixel / Width) == white;
    EXPECT_GT(count, 295); // those of three sides; 230 when they are dashed
    for (Part* const part : {&faces, &wires}) m_viewpoint->RemoveRep(part);
}

TEST_F(Rendering, NothingLiesBetweenClippingPlanesThatMeet)
{
    const Cube cube;
    Part part(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    m_viewpoint->AddRep(&part);
    m_viewpoint->SetOrigin({0, 0, 1.5f});
    m_viewpoint->SetClippingMode(3);
    for (const float farDistance : {0.7f, 0.6f, 4.0f}) {
        m_viewpoint->SetClippingValue(0.7f, farDistance);
        m_viewpoint->SetMinimumNear(0.1f);
        Draw();
        EXPECT_EQ(FindInk().right > 0, farDistance == 4) << farDistance;
    }
}

// Hands the drawing render to the test.
class Immediate : public ZelDynamicGP {
public:
    explicit Immediate(std::function<void(ZelRender&)> draw) : m_draw(std::move(draw)) {}
    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override { m_draw(render); }

private:
    std::function<void(ZelRender&)> m_draw;
};

TEST_F(Rendering, TextsFillTheirBoxAtEachAnchor)
{
    constexpr float origin[] = {0, 0, 0};
    const ZelUnicodeString text("gHjp");
    ZelCharacterFont font(nullptr);
    int width, height, descent, anchor = 0;
    font.GetStringSize(text, &width, &height, &descent, 0);
    ASSERT_GT(width, 20);

    ZelCharacterFont* const before = m_support->GetCharacterFont();
    m_support->SetCharacterFont(&font);
    Immediate primitive(
        [&](ZelRender& render) { render.ImmediateDraw3DAnnotationText(origin, text, ZelAnchorPoint(anchor), 0, 0); });
    Part part(ZelKindNone, [&](ZelRender& render) { primitive.Draw(render); });
    part.SetColorRGBA(255, 255, 0, 255);
    m_viewpoint->AddRep(&part);
    for (; anchor < 9; ++anchor) {
        Draw();
        const Box ink = FindInk();
        const int left = Width / 2 - anchor % 3 * width / 2, row = anchor / 3;
        const int bottom = Height / 2 - (row == 0 ? 0 : row == 1 ? descent : height);
        EXPECT_NEAR(ink.left, left, 2) << anchor;
        EXPECT_NEAR(ink.right, left + width, 2) << anchor;
        EXPECT_NEAR(ink.bottom, bottom, 1) << anchor;
        EXPECT_GE(ink.top, bottom + height / 2) << anchor;
        EXPECT_LE(ink.top, bottom + height) << anchor;
    }
    m_support->SetCharacterFont(before);
}

TEST_F(Rendering, ImagesStandOnTheirPointWithAllPixels)
{
    auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(4, 2, ZelPixelImageRGBA));
    for (int i = 0; i < 32; ++i) image->GetPixelsToModify()[i] = uint8_t(i % 4 == 3 ? 255 * (i > 3) : 7 * i);
    constexpr float origin[] = {0, 0, 0};
    int alphaMode = 0;
    Immediate primitive(
        [&](ZelRender& render) { render.ImmediateDraw3DImagePixel(origin, image.Get(), 10, 20, alphaMode); });
    Part part(ZelKindNone, [&](ZelRender& render) { primitive.Draw(render); });
    m_viewpoint->AddRep(&part);
    for (; alphaMode < 2; ++alphaMode) {
        Draw();
        for (int i = 0; i < 8; ++i) {
            const Color expected{28 * i, 28 * i + 7, 28 * i + 14, 255};
            const Color pixel = AtPixel(Width / 2 + 10 - 2 + i % 4, Height / 2 + 20 - 1 + i / 4);
            EXPECT_EQ(pixel, alphaMode && i == 0 ? (Color{0, 0, 255, 255}) : expected) << i;
        }
    }
}

TEST_F(Rendering, PolygonsFillTheirOutline)
{
    // An arrow head, concave at the bottom, and a strip from red to green.
    constexpr float arrow[] = {-2, -1, 0, 2, 2, -1, 0, 0}, strip[] = {-3, -3, -3, -2, 3, -3, 3, -2};
    constexpr float colors[] = {1, 0, 0, 1, 0, 0, 0, 1, 0, 0, 1, 0};
    constexpr float convex[] = {3, 1, 4, 1, 4.5f, 2, 3.5f, 3, 2.5f, 2}; // a pentagon
    int fill = 1;
    Immediate primitive([&](ZelRender& render) {
        render.ImmediateDraw2DPolygon(arrow, 4, fill, 0, nullptr, nullptr, nullptr, {});
        render.ImmediateDraw2DPolygon(convex, 5, fill, 0, nullptr, nullptr, nullptr, {});
        render.ImmediateDraw2DQuadStrip(strip, 4, colors, 0);
    });
    Part part(ZelKindNone, [&](ZelRender& render) { primitive.Draw(render); });
    part.SetColorRGBA(255, 255, 0, 255);
    m_viewpoint->AddRep(&part);
    const Color background{0, 0, 255, 255}, yellow{255, 255, 0, 255};
    Draw();
    EXPECT_EQ(At(0, 1), yellow);
    EXPECT_EQ(At(-1.5f, -0.5f), yellow);
    EXPECT_EQ(At(0, -0.5f), background);
    for (const float x : {2.7f, 3.5f, 4.3f}) EXPECT_EQ(At(x, 2), yellow) << x;
    EXPECT_EQ(At(2.6f, 2.9f), background);
    EXPECT_NEAR(At(-1.5f, -2.5f)[0], 191, 2);
    EXPECT_NEAR(At(1.5f, -2.5f)[1], 191, 2);
    fill = 0;
    Draw();
    EXPECT_EQ(At(0, 1), background);
    EXPECT_TRUE(At(-1, 0.5f) == yellow || At(-1.05f, 0.5f) == yellow || At(-0.95f, 0.5f) == yellow);
}

TEST_F(Rendering, TubesAreRound)
{
    constexpr float base[] = {0, 0, -1}, axis[] = {0, 0, 2}, side[] = {0, -2, 0}, up[] = {0, 4, 0};
    Zel3DCylinderGP disc(base, axis, 1.5f, 0.01f), bar(side, up, 0.5f, 0.01f);
    Zel3DLightSourceGP light = Light(0.8f, 0, 0.6f);
    Part lamp(ZelKindNone, [&](ZelRender& render) { light.Draw(render); });
    Part discs(ZelKindVolume, [&](ZelRender& render) { disc.Draw(render); });
    Part bars(ZelKindVolume, [&](ZelRender& render) { bar.Draw(render); });
    Zel3DBagRep left, right;
    left.SetMatrix(Zel4x4Matrix(ZelMathVectorf(-3, 0, 0)));
    right.SetMatrix(Zel4x4Matrix(ZelMathVectorf(3, 0, 0)));
    for (Zel3DBagRep* bag : {&left, &right}) bag->AddChild(bars);
    for (Part* part : {&discs, &bars}) part->SetColorRGBA(150, 0, 0, 255);
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&lamp, &discs, &left, &right}) m_viewpoint->AddRep(rep);
    Draw();
    const Color background{0, 0, 255, 255};
    for (int i = 0; i < 8; ++i) {
        const float x = std::cos(i * 0.7853982f), y = std::sin(i * 0.7853982f);
        EXPECT_EQ(At(1.4f * x, 1.4f * y), At(0, 0)) << i;
        EXPECT_EQ(At(1.6f * x, 1.6f * y), background) << i;
    }
    for (const float x : {-3.f, 3.f}) {
        EXPECT_GT(At(x + 0.35f, 0)[0], At(x - 0.1f, 0)[0] + 20) << "the light comes from the right";
        EXPECT_EQ(At(x, 2.1f), background);
        EXPECT_NE(At(x, 1.9f), background);
    }
}

TEST_F(Rendering, GlassTintsWhatLiesBehindWhateverTheOrder)
{
    const Cube cube;
    Zel3DBagRep nearer, farther;
    nearer.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0.5f, 0, 6)));
    farther.SetMatrix(Zel4x4Matrix(ZelMathVectorf(-0.5f, 0, 3)));
    Part solid(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    Part red(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    const unsigned char white[] = {255, 255, 255};
    auto* const image = new ZelTexturePixelImage(1, 1, ZelPixelImageRGB, white);
    auto* const picture = new ZelGraphicMaterial(image, ZelTextureModulate, ZelTextureNearest, ZelTextureNearest,
                                                 ZelMappingPlanar, ZelTextureClamp, ZelTextureClamp, nullptr, nullptr);
    picture->AddReference();
    Part green(ZelKindVolume, [&](ZelRender& render) {
        render.SetCurrentMaterial(picture);
        cube.face->Draw(render);
        render.SetCurrentMaterial(nullptr);
    });
    solid.SetColorRGBA(255, 255, 255, 255);
    red.SetColorRGBA(255, 0, 0, 128);
    green.SetColorRGBA(0, 255, 0, 128);
    for (Part* glass : {&red, &green}) glass->SetTransparentMode(1);
    nearer.AddChild(red);
    farther.AddChild(green);
    Zel3DFilterBagRep cut; // between the others, with no glass in it
    const float point[] = {-50, 0, 0}, normal[] = {1, 0, 0};
    const int noMode = 0;
    cut.AddFilter(ZelRef<ZelVisFilter>::Take(ZelVisClippingFilter::Create(1, point, normal, &noMode, nullptr)).Get());
    cut.AddChild(solid);
    ZelGroundRep ground({0, 0, -5}, {0, 0, 1}, 3, 1, 1, 0, 0, 0);
    m_support->SetViewMode(ZelViewMaterials, 1);
    m_support->SetGlobalAmbientLight(1, 1, 1);

    Color first;
    for (const bool reversed : {false, true}) {
        Zel3DRep* const reps[] = {reversed ? &farther : &nearer, &cut, &ground, reversed ? &nearer : &farther};
        for (Zel3DRep* rep : reps) m_viewpoint->AddRep(rep);
        image->SetImagePixelsModification(); // so that it is loaded between both
        Draw();
        for (Zel3DRep* rep : reps) m_viewpoint->RemoveRep(rep);
        const Color color = At(0, 0);
        EXPECT_GT(color[0], color[1] + 50) << "red lies in front";
        EXPECT_GT(color[1], 20);
        if (!reversed) first = color;
        EXPECT_EQ(color, first);
    }
    picture->SubReference();
    ZelGraphicMaterial::Destroy(picture);
}

TEST_F(Rendering, TexturesLieOnFacesAsTheirMaterialSays)
{
    // Four texels over a square from (-2, -2) to (2, 2).
    const unsigned char texels[] = {255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255};
    auto* const image = new ZelTexturePixelImage(2, 2, ZelPixelImageRGB, texels);
    const float points[] = {-2, -2, 0, 2, -2, 0, 2, 2, 0, -2, 2, 0}, coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Zel3DFaceGP own(points, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, coordinates, 2,
                    ZelCopyVertices | ZelCopyTextures, nullptr);
    Zel3DFaceGP plain(points, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                      ZelCopyVertices | ZelCopyNormals, nullptr);
    auto* const material = new ZelGraphicMaterial(image, ZelTextureModulate, ZelTextureNearest, ZelTextureNearest,
                                                  ZelMappingOwn, ZelTextureClamp, ZelTextureClamp, nullptr, nullptr);
    material->AddReference();
    material->SetPlanar(ZelTextureS, 0.25f, 0, 0, 0.5f);
    material->SetPlanar(ZelTextureT, 0, 0.25f, 0, 0.5f);
    Zel3DFaceGP* face = &own;
    Part part(ZelKindVolume, [&](ZelRender& render) {
        render.SetCurrentMaterial(material);
        face->Draw(render);
        render.SetCurrentMaterial(nullptr);
    });
    part.SetColorRGBA(255, 255, 255, 255);
    m_viewpoint->AddRep(&part);
    m_support->SetViewMode(ZelViewMaterials, 1);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    const auto expect = [&](const char* what) {
        Draw();
        EXPECT_EQ(At(-1, -1), (Color{255, 0, 0, 255})) << what;
        EXPECT_EQ(At(1, -1), (Color{0, 255, 0, 255})) << what;
        EXPECT_EQ(At(-1, 1), (Color{0, 0, 255, 255})) << what;
        EXPECT_EQ(At(1, 1), (Color{255, 255, 255, 255})) << what;
    };
    expect("its own coordinates");
    face = &plain;
    for (const ZelMappingFunction mapping : {ZelMappingPlanar, ZelMappingProjected}) {
        material->SetMappingFunction(mapping);
        expect("planar");
    }
    image->GetPixelsToModify()[0] = 0;
    image->SetImagePixelsModification();
    Draw();
    EXPECT_EQ(At(-1, -1), (Color{0, 0, 0, 255})) << "a changed image is loaded again";

    Immediate labels([&](ZelRender& render) { // they share the image, each with pixels of its own
        for (const bool isRight : {false, true}) {
            std::fill_n(image->GetPixelsToModify(), sizeof texels, isRight ? 255 : 0);
            image->SetImagePixelsModification();
            Zel4x4Matrix place(ZelMathVectorf(isRight ? 2 : -2, 0, 1));
            ZelRender* const inner = render.PushMatrix(place);
            render.SetTexture(1, *material);
            plain.Draw(render);
            render.PopMatrix(inner);
        }
    });
    Part both(ZelKindVolume, [&](ZelRender& render) { labels.Draw(render); });
    both.SetColorRGBA(255, 255, 255, 255);
    m_viewpoint->AddRep(&both);
    Draw();
    EXPECT_EQ(At(-1, 0), (Color{0, 0, 0, 255}));
    EXPECT_EQ(At(1, 0), (Color{255, 255, 255, 255}));

    material->SubReference();
    ZelGraphicMaterial::Destroy(material);
}

TEST_F(Rendering, ScissorsShowWhatLiesInside)
{
    // A concave polygon without border, a square inside it with one.
    float arrow[] = {-4, -3, -2, 0, 3, 3, -2, 0, 0}, square[] = {4, -1, 0, 1, 0, 1, 2, -1, 2};
    constexpr float all[] = {-4, -4, 4, -4, 4, 4, -4, 4};
    ZelGraphicAttributeSet attributes;
    const auto fill = [&](ZelRender& render, int rgba) {
        render.SetForegroundRGBA(rgba);
        render.ImmediateDraw2DPolygon(all, 4, 1, 0, nullptr, nullptr, nullptr, {});
    };
    Immediate primitive([&](ZelRender& render) {
        render.DrawScissor(arrow, attributes);
        fill(render, int(0xFF0000FF));
        render.DrawScissor(square, attributes);
        fill(render, int(0x00FF00FF));
        render.EndDrawScissor();
        render.EndDrawScissor();
        constexpr float corner[] = {-4, -4, -3.5f, -4, -3.5f, -3.5f, -4, -3.5f};
        render.ImmediateDraw2DPolygon(corner, 4, 1, 0, nullptr, nullptr, nullptr, {});
    });
    Part part(ZelKindNone, [&](ZelRender& render) { primitive.Draw(render); });
    part.SetColorRGBA(255, 255, 255, 255);
    m_viewpoint->AddRep(&part);
    for (int frame = 0; frame < 2; ++frame) {
        Draw();
        const Color background{0, 0, 255, 255}, red{255, 0, 0, 255}, green{0, 255, 0, 255};
        EXPECT_EQ(At(0, -0.5f), background) << "in the notch";
        EXPECT_EQ(At(-2, -1), red);
        EXPECT_EQ(At(0, 2.5f), red);
        EXPECT_EQ(At(0, 1), green);
        EXPECT_EQ(At(-0.95f, 1.9f), background) << "outside the arrow";
        EXPECT_EQ(At(-3, 0), background);
        EXPECT_EQ(At(-3.8f, -3.8f), green) << "nothing is cut any more";
    }
}

// Each cuts off the left up to another place. A stripe is drawn at each depth, on the way in or on the way out.
TEST_F(Rendering, ScissorsLieInsideEachOtherAtAnyDepth)
{
    constexpr int Count = 20;
    constexpr float height = 8.0f / Count;
    float lefts[Count], polygons[Count][9];
    for (int i = 0; i < Count; ++i) {
        const float left = lefts[i] = -3.5f + 0.3f * float(i * 7 % Count);
        const float polygon[] = {-4, left, -5, 5, -5, 5, 5, left, 5};
        std::ranges::copy(polygon, polygons[i]);
    }
    bool isWayOut = false;
    Immediate primitive([&](ZelRender& render) {
        ZelGraphicAttributeSet attributes;
        const auto drawStripe = [&](int depth) {
            const float y = -4 + height * float(depth), stripe[] = {-4, y, 4, y, 4, y + height, -4, y + height};
            render.ImmediateDraw2DPolygon(stripe, 4, 1, 0, nullptr, nullptr, nullptr, {});
        };
        for (int i = 0; i < Count; ++i) {
            render.DrawScissor(polygons[i], attributes);
            if (!isWayOut) drawStripe(i);
        }
        for (int i = Count; i-- > 0; render.EndDrawScissor())
            if (isWayOut) drawStripe(i);
    });
    Part part(ZelKindNone, [&](ZelRender& render) { primitive.Draw(render); });
    part.SetColorRGBA(255, 255, 255, 255);
    m_viewpoint->AddRep(&part);
    for (const bool out : {false, true}) {
        isWayOut = out;
        Draw();
        for (int i = 0; i < Count; ++i) {
            const float left = *std::max_element(lefts, lefts + i + 1), y = -4 + height * (float(i) + 0.5f);
            EXPECT_EQ(At(left - 0.15f, y), (Color{0, 0, 255, 255})) << i << out;
            EXPECT_EQ(At(left + 0.15f, y), (Color{255, 255, 255, 255})) << i << out;
        }
    }
}

TEST_F(Rendering, EndlessLinesKeepTheirPlace)
{
    constexpr float far = 1e12f, line[] = {-far, 1.01f, 0, far, 1.01f, 0},
                    towards[] = {0.51f, 0.01f, -far, 0.51f, 0.01f, far};
    Immediate primitive([&](ZelRender& render) {
        render.ImmediateDraw3DLine(line, 2, 1, ZelTessEndless);
        render.ImmediateDraw3DLine(towards, 2, 1, ZelTessEndless);
    });
    Part part(ZelKindNone, [&](ZelRender& render) { primitive.Draw(render); });
    part.SetColorRGBA(255, 255, 255, 255);
    m_viewpoint->AddRep(&part);
    Draw();
    const Color white{255, 255, 255, 255};
    for (float x = -4.9f; x < 5; x += 0.7f) EXPECT_EQ(At(x, 1.01f), white) << x;
    EXPECT_EQ(At(0.51f, 0.01f), white);
}

TEST_F(Rendering, DrawingsLieWherePickingFindsThem)
{
    auto* const viewpoint = new Zel2DViewpoint(ZelMathPoint2Df(3, 4), 2);
    m_support->AddViewpoint(viewpoint, 1);
    viewpoint->SetAnchor(Zel2DViewpoint::Left);
    constexpr float point[] = {10, -2};
    float x, y;
    viewpoint->ComputePixelFromModel(point[0], point[1], x, y, Width, Height, m_support->GetPixelDensity(),
                                     m_support->GetPixelAspect());
    ASSERT_TRUE(x > 10 && x < Width - 10 && y > 10 && y < Height - 10) << x << " " << y;
    const std::unique_ptr<ZelDrawRender> render(m_support->CreateDrawingRender());
    m_support->Clear();
    render->BeginDraw(*viewpoint);
    render->SetForegroundRGBA(int(0xFF0000FF));
    render->ImmediateDraw2DMarker(point, 1, SMALLDOT);
    render->EndDraw(*viewpoint);
    m_picture = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    const Box ink = FindInk();
    EXPECT_EQ(ink.left, int(std::floor(x)));
    EXPECT_EQ(ink.top, Height - int(std::floor(y)));
    EXPECT_EQ(ink.right - ink.left, 1);
    m_support->RemoveViewpoint(viewpoint);
    viewpoint->Release();
}

TEST_F(Rendering, SolidsShowTheirFacesAndEdgesMerged)
{
    // Six unit squares in a row, red and green ones, with an edge around each.
    auto* const solid = new ZelSurfacicRep;
    for (int i = 0; i < 6; ++i) {
        const float x = float(i) - 3, points[] = {x, 0, 0, x + 1, 0, 0, x + 1, 1, 0, x, 1, 0};
        const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9}, border[] = {0, 3, 6, 9, 0};
        auto* const face = new Zel3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
        auto* const attributes = new ZelGraphicAttributeSet;
        attributes->SetColor(i % 2 ? ZelColorGreen : ZelColorRed);
        attributes->SetGeometryKind(ZelKindVolume);
        solid->AddGeomFace(face, attributes);
        solid->AddGeomEdge(new Zel3DEdgeGP(face, nullptr, border, 5));
    }
    solid->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 5, 0));
    m_viewpoint->AddRep(solid);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    for (int frame = 0; frame < 3; ++frame) {
        Draw();
        for (int i = 0; i < 6; ++i) {
            const Color color = At(float(i) - 2.5f, 0.5f);
            EXPECT_EQ(color[i % 2], 255) << i;
            EXPECT_EQ(color[1 - i % 2], 0) << i;
        }
        const Box ink = FindInk();
        EXPECT_NEAR(ink.right - ink.left, 121, 1);
        EXPECT_NEAR(ink.top - ink.bottom, 21, 1);
        const Color white{255, 255, 255, 255};
        EXPECT_TRUE(At(0, 0.5f) == white || At(-0.01f, 0.5f) == white) << "the edge between two faces";
    }
    m_viewpoint->RemoveRep(solid);

    // A style puts its own material and edges in place of theirs.
    const auto makeMaterial = [](float red, float green, float blue) {
        const float color[] = {red, green, blue};
        auto* const material = new ZelGraphicMaterial(color, color, color, 0.5f, 1, 1, 0, 0, 0);
        material->SetMaterialPropertiesActivation(1);
        return material;
    };
    ZelGraphicMaterial* const material = makeMaterial(0, 1, 1);
    solid->SetGraphicMaterial(makeMaterial(1, 0, 1));
    solid->SetMaterialInheritance(1);
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 255, 0, 255);
    auto* const styles = new ZelVisPLMRenderingStyleData[3];
    styles[1] = {material, look, 1, 0};
    styles[2] = {material, look, 0, 0};
    ZelVisPLMRenderingStyleManager::GetManager()->SetRenderingStyles(2, styles, 3);
    Zel3DPLMBagRep bag;
    bag.AddChild(*solid);
    m_viewpoint->AddRep(&bag);
    const Color white{255, 255, 255, 255}, red{255, 0, 0, 255}, own{255, 0, 255, 255}, yellow{255, 255, 0, 255},
        other{0, 255, 255, 255};
    const struct {
        int set;
        unsigned int style;
        Color face, edge;
    } cases[] = {{-1, 1, red, white}, {2, 0, own, own}, {2, 1, other, yellow}, {2, 2, other, other}};
    for (const auto& c : cases) {
        m_viewpoint->SetRenderingStyle(c.set);
        bag.SetPLMRenderingStyle(2, c.style);
        Draw();
        EXPECT_EQ(At(-2.5f, 0.5f), c.face) << c.set << ' ' << c.style;
        EXPECT_TRUE(At(0, 0.5f) == c.edge || At(-0.01f, 0.5f) == c.edge) << c.set << ' ' << c.style;
    }
    ZelVisPLMRenderingStyleManager::Destroy();
    m_viewpoint->RemoveRep(&bag);
    bag.RemoveChild(*solid);
    solid->Destroy();
}

// Two plates side by side, and below their joint a wall that nobody can see.
TEST_F(Rendering, HiddenSidesDontShineThroughTheJointsOfFlushParts)
{
    const auto makePlate = [](ZelMathPointf corner, ZelMathVectorf u, ZelMathVectorf v) {
        const ZelMathPointf corners[] = {corner, corner + u, corner + u + v, corner + v};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        return new Zel3DFaceGP(corners[0].Data(), 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                               nullptr, nullptr, 0, ZelCopyVertices, nullptr);
    };
    Zel3DFaceGP *const plates[] = {makePlate({-2, -2, 0}, {2, 0, 0}, {0, 4, 0}),
                                   makePlate({0, -2, 0}, {2, 0, 0}, {0, 4, 0})},
                       *const wall = makePlate({0, -1, 0}, {0, 3, 0}, {0, 0, -0.2f});
    Part floor(ZelKindSkin, [&](ZelRender& render) {
        for (Zel3DFaceGP* plate : plates) plate->Draw(render);
    });
    Part below(ZelKindSkin, [&](ZelRender& render) { wall->Draw(render); });
    floor.SetColorRGBA(255, 0, 0, 255);
    below.SetColorRGBA(0, 255, 0, 255);
    for (Part* part : {&below, &floor}) m_viewpoint->AddRep(part);
    m_support->DisableLighting(1);
    m_support->SetViewMode(ZelViewEdges, 0);
    for (float side = 0.1f; side < 1; side += 0.1f) {
        const ZelMathDirectionf sight(side, 1, -0.3f);
        m_viewpoint->Set(ZelMathPointf(0, 0, 0) - 50 * ZelMathVectorf(sight), sight, {0, 0, 1});
        Draw();
        int red = 0, green = 0;
        for (int pixel = 0; pixel < Width * Height; ++pixel) {
            const Color color = AtPixel(pixel % Width, pixel / Width);
            red += color[0] == 255;
            green += color[1] == 255;
        }
        EXPECT_GT(red, 1000) << side;
        EXPECT_EQ(green, 0) << side;
    }
    for (Zel3DFaceGP* face : {plates[0], plates[1], wall}) ZelGraphicPrimitive::Destroy(face);
}

TEST_F(Rendering, VoxelsAreCubesAsFineAsAskedFor)
{
    // Of eight cubes only the one at the lower left and the one at the upper right, in front and behind.
    ZelVizVoxelGP voxels({0, 0, 0}, 2, {{{0b11}, {}}, {{0xFF, 0xFF}, {}}});
    ZelMathPointf centers[2];
    float size = 0;
    for (int child = 0; child < 2; ++child) ZelVizVoxelGP::GetChildPosition({0, 0, 0}, 2, child, centers[child], size);
    int level = 0;
    Immediate primitive([&](ZelRender& render) { render.ImmediateDrawVoxelTree(&voxels, level, 0, 2); });
    Part part(ZelKindVolume, [&](ZelRender& render) { primitive.Draw(render); });
    part.SetColorRGBA(255, 0, 0, 255);
    m_support->DisableLighting(1);
    m_viewpoint->AddRep(&part);
    const Color background{0, 0, 255, 255}, red{255, 0, 0, 255};
    Draw();
    for (const float x : {-1.5f, 1.5f})
        for (const float y : {-1.5f, 1.5f}) EXPECT_EQ(At(x, y), red) << "the whole is one cube";
    for (const int finer : {1, 2, -1}) {
        level = finer;
        Draw();
        int full = 0;
        for (const float x : {-1.5f, 1.5f})
            for (const float y : {-1.5f, 1.5f}) {
                bool expected = false;
                for (const ZelMathPointf& c : centers) expected |= c.x * x > 0 && c.y * y > 0;
                EXPECT_EQ(At(x, y), expected ? red : background) << finer << " " << x << " " << y;
                full += expected;
            }
        EXPECT_LT(full, 4);
    }
}

TEST_F(Rendering, HiddenLinesAreCoveredByFacesInTheBackgroundColor)
{
    const Cube cube;
    Part faces(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    Part edges(ZelKindEdge, [&](ZelRender& render) {
        for (Zel3DEdgeGP* edge : cube.edges) edge->Draw(render);
    });
    constexpr float behind[] = {-3, 0.51f, -2, 3, 0.51f, -2};
    Zel3DLineGP line(behind, 2, 1, 1);
    Part lines(ZelKindEdge, [&](ZelRender& render) { line.Draw(render); });
    faces.SetColorRGBA(255, 0, 0, 255);
    edges.SetColorRGBA(255, 255, 255, 255);
    lines.SetColorRGBA(0, 255, 0, 255);
    for (Part* part : {&faces, &edges, &lines}) m_viewpoint->AddRep(part);
    m_support->SetViewMode(ZelViewHiddenLineCulling, 1);
    Draw();
    const Color background{0, 0, 255, 255};
    EXPECT_EQ(At(0, 0), background);
    EXPECT_EQ(At(0, 0.51f), background) << "hidden behind the cube";
    EXPECT_NE(At(-2, 0.49f), background);
    EXPECT_NE(FindInk().right, 0);
}

TEST_F(Rendering, TubesCarryTextures)
{
    const unsigned char texels[] = {255, 0, 0, 0, 255, 0};
    auto* const image = new ZelTexturePixelImage(2, 1, ZelPixelImageRGB, texels);
    auto* const material = new ZelGraphicMaterial(image, ZelTextureModulate, ZelTextureNearest, ZelTextureNearest,
                                                  ZelMappingOwn, ZelTextureClamp, ZelTextureClamp, nullptr, nullptr);
    material->AddReference();

    constexpr float base[] = {-2, 0, 0}, axis[] = {0, 2, 0}, down[] = {0, -1, 0}, up[] = {0, 1, 0};
    Zel3DCylinderGP cylinder(base, axis, 0.5f, 0.01f);
    constexpr float centers[] = {2, 0, 0, 2, 2, 0};
    constexpr float rings[] = {1.5f, 0, -0.5f, 2.5f, 0, -0.5f, 2.5f, 0, 0.5f, 1.5f, 0, 0.5f,
                               1.5f, 2, -0.5f, 2.5f, 2, -0.5f, 2.5f, 2, 0.5f, 1.5f, 2, 0.5f};
    Zel3DCurvedPipeGP pipe(ZelCopyArray(centers, 6), 2, ZelCopyArray(rings, 24), 4, down, up, 0.5f);
    Part part(ZelKindVolume, [&](ZelRender& render) {
        render.SetCurrentMaterial(material);
        cylinder.Draw(render);
        pipe.Draw(render);
        render.SetCurrentMaterial(nullptr);
    });
    part.SetColorRGBA(255, 255, 255, 255);
    m_viewpoint->AddRep(&part);
    m_support->SetViewMode(ZelViewMaterials, 1);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    Draw();
    for (const float x : {-2.f, 2.f}) {
        EXPECT_EQ(At(x, 1), (Color{255, 255, 255, 255})) << "no coordinates, no texture";
        EXPECT_EQ(At(x, -0.1f), (Color{0, 0, 255, 255}));
    }

    std::vector<float> coordinates(3 * 4 * size_t(cylinder.GetNumberOfSides()), 0.75f);
    cylinder.SetTextureCoordinates(coordinates.data(), 3);
    coordinates.assign(3 * 16, 0.25f);
    pipe.SetTextureCoordinates(coordinates.data(), 3);
    Draw();
    EXPECT_EQ(At(-2, 1), (Color{0, 255, 0, 255}));
    EXPECT_EQ(At(2, 1), (Color{255, 0, 0, 255}));
    material->SubReference();
    ZelGraphicMaterial::Destroy(material);
}

TEST_F(Rendering, FurtiveElementsLieOverTheSceneAndLeaveNoTrace)
{
    const Cube cube;
    constexpr float across[] = {-3, 0.01f, 5, 3, 0.01f, 5};
    Zel3DLineGP line(across, 2, 1, 1);
    Part scene(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    Part furtive(ZelKindEdge, [&](ZelRender& render) { line.Draw(render); });
    scene.SetColorRGBA(255, 0, 0, 255);
    furtive.SetColorRGBA(0, 255, 0, 255);
    m_viewpoint->AddRep(&scene);
    Draw();
    const ZelRef<ZelPixelImage> without = m_picture;

    m_viewpoint->AddFurtiveRep(&furtive);
    Draw();
    EXPECT_EQ(At(0, 0.01f), (Color{0, 255, 0, 255}));
    EXPECT_FALSE(IsSame(*without));
    m_support->RestoreRenderBuffer();
    m_picture = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    EXPECT_TRUE(IsSame(*without));
    m_viewpoint->RemoveFurtiveRep(&furtive);
}

TEST_F(Rendering, DrawingsLieOverTheScene)
{
    const Cube cube;
    Part scene(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    scene.SetColorRGBA(255, 0, 0, 255);
    m_viewpoint->AddRep(&scene);

    // A unit of the drawing is a pixel; its origin is the middle.
    auto* const drawing = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 2.f / Height);
    drawing->SetZoomType(ZelZoomHalfHeight);
    const float sizes[] = {0, 0}, frame[] = {-80, -60, 80, -60, 80, 60, -80, 60};
    const int contours[] = {4, 4};
    const float perforated[] = {40, -50, 70, -50, 70, -20, 40, -20, 50, -40, 60, -40, 60, -30, 50, -30};
    std::vector<Zel2DRep*> reps{new Zel2DLineRep(frame, 4, 1, 2, ZelTessPlain),
                                new Zel2DArcCircleRep(sizes, 15, 0, 6.2831853f, 1, 0),
                                new Zel2DPerforatedFillPolygonRep(2, contours, perforated),
                                new Zel2DSymbolRep(ZelMathPoint2Df(-55, -35), 30, BLANKED_SQUARE, 1),
                                new Zel2DPointRep(ZelMathPoint2Df(-55, 35), FULLSQUARE)};
    for (Zel2DRep* rep : reps) {
        rep->SetColorRGBA(0, 255, 0, 255);
        drawing->AddRep(rep);
    }
    m_support->AddViewpoint(drawing, 1);
    Draw();
    drawing->ResetFilledDisplayLists();
    const Color background{0, 0, 255, 255}, green{0, 255, 0, 255};
    const auto at = [&](int x, int y) { return AtPixel(Width / 2 + x, Height / 2 + y); };
    EXPECT_EQ(at(0, 0), green) << "the disc before the cube";
    EXPECT_EQ(at(9, 9), green);
    EXPECT_GT(at(17, 17)[0], 100) << "the cube";
    EXPECT_TRUE(at(0, 60) == green || at(0, 59) == green) << "the frame";
    const Box ink = FindInk();
    EXPECT_EQ(ink.right - ink.left, 161);
    EXPECT_EQ(ink.top - ink.bottom, 121);
    for (const int x : {ink.left, ink.right - 1})
        for (const int y : {ink.bottom, ink.top - 1}) EXPECT_EQ(AtPixel(x, y), green) << "a corner of the frame";
    EXPECT_EQ(at(45, -45), green);
    EXPECT_EQ(at(55, -35), background) << "the hole";
    EXPECT_EQ(at(-55, -35), background);
    EXPECT_TRUE(at(-70, -35) == green || at(-71, -35) == green) << "the symbol's border";
    EXPECT_EQ(at(-55, 35), green);
    m_support->RemoveViewpoint(drawing);
    for (Zel2DRep* rep : reps) {
        drawing->RemoveRep(rep);
        rep->Destroy();
    }
    drawing->Release();
}

TEST_F(Rendering, FramesOfDetailsLieOverWhatFillsThem)
{
    auto* const drawing = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 2.f / Height);
    drawing->SetZoomType(ZelZoomHalfHeight);
    const float frame[] = {-40, -30, 40, -30, 40, 30, -40, 30}, larger[] = {-70, -60, 70, -60, 70, 60, -70, 60};
    Zel2DScissorBagRep detail(4, frame, 1);
    detail.ActivateScissor(1);
    detail.SetColorRGBA(255, 0, 0, 255);
    Zel2DPolygonRep area(larger, 4, 1);
    area.SetColorRGBA(0, 255, 0, 255);
    detail.AddChild(area);
    drawing->AddRep(&detail);
    m_support->AddViewpoint(drawing, 1);
    Draw();
    drawing->ResetFilledDisplayLists();
    const auto isFramed = [&](int x, int y) { // the line lies on the border of two pixels
        bool isRed = false;
        for (int i = 0; i < 4; ++i)
            isRed |= AtPixel(Width / 2 + x - i / 2, Height / 2 + y - i % 2) == Color{255, 0, 0, 255};
        return isRed;
    };
    for (const auto& [x, y] : {std::pair(-40, 3), std::pair(40, 3), std::pair(3, -30), std::pair(3, 30)})
        EXPECT_TRUE(isFramed(x, y)) << x << ' ' << y;
    EXPECT_EQ(AtPixel(Width / 2, Height / 2), (Color{0, 255, 0, 255}));
    m_support->RemoveViewpoint(drawing);
    drawing->RemoveRep(&detail);
    drawing->Release();
}

TEST_F(Rendering, PlanesCutAwayWhatLiesBehindThem)
{
    const Cube cube;
    Part part(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    part.SetColorRGBA(255, 0, 0, 255);
    Zel3DBagRep moved;
    moved.SetMatrix(Zel4x4Matrix(ZelMathVectorf(1, 0, 0)));
    moved.AddChild(part);
    m_viewpoint->AddRep(&moved);
    m_support->DisableLighting(1);
    constexpr float points[] = {1.25f, 0, 0, 0, -0.5f, 0}, normals[] = {-2, 0, 0, 0, 1, 0};
    m_support->AddClippingPlane(2, points, normals, 0);
    for (int frame = 0; frame < 2; ++frame) {
        Draw();
        const Box ink = FindInk();
        EXPECT_NEAR(ink.left, Width / 2, 1);
        EXPECT_NEAR(ink.right, Width / 2 + 25, 1) << "planes stay where they are in the scene";
        EXPECT_NEAR(ink.bottom, Height / 2 - 10, 1);
        EXPECT_NEAR(ink.top, Height / 2 + 20, 1);
    }
    m_support->RemoveClippingPlane();
    Draw();
    EXPECT_NEAR(FindInk().right, Width / 2 + 40, 1);
}

// Cuts what lies below it by a plane through its origin.
class CutBag : public Zel3DBagRep {
public:
    CutBag(float x, float y) : m_planes{1, {}, {{x, y, 0}}, {}, {}} {}
    void Draw(ZelRender& render, int inside) override
    {
        auto& culling = static_cast<ZelRepRender&>(render);
        culling.AddClippingPlanes(reinterpret_cast<float*>(&m_planes));
        Zel3DBagRep::Draw(render, inside);
        culling.RemoveClippingPlanes(reinterpret_cast<float*>(&m_planes));
    }

private:
    ZelClippingPlaneRecord m_planes;
};

TEST_F(Rendering, PlanesOfABagHoldUntilItsEnd)
{
    const Cube cube;
    Part part(ZelKindVolume, [&](ZelRender& render) { cube.face->Draw(render); });
    part.SetColorRGBA(255, 0, 0, 255);
    CutBag right(1, 0), upper(0, 1);
    upper.AddChild(part);
    right.AddChild(upper);
    right.AddChild(part);
    m_viewpoint->AddRep(&right);
    Draw();
    Box ink = FindInk();
    EXPECT_NEAR(ink.left, Width / 2, 1) << "the second part isn't cut any more";
    EXPECT_NEAR(ink.bottom, Height / 2 - 20, 1);
    right.RemoveChild(part);
    Draw();
    ink = FindInk();
    EXPECT_NEAR(ink.left, Width / 2, 1);
    EXPECT_NEAR(ink.bottom, Height / 2, 1);
}

TEST_F(Rendering, SpotsLightWhatLiesInTheirCone)
{
    const float points[] = {-4, -4, 0, 4, -4, 0, 4, 4, 0, -4, 4, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Zel3DFaceGP wall(points, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                     ZelCopyVertices, nullptr);
    // Two units before the wall and fixed in the scene, half a right angle wide.
    Zel3DLightSourceGP spot(ZelSpotLight, ZelLightSourceMode(1), ZelMathPointf(1, 0, 2), ZelMathDirectionf(0, 0, -1),
                            45, 0, 1, 0, 0);
    Part lamp(ZelKindNone, [&](ZelRender& render) { spot.Draw(render); });
    Part part(ZelKindVolume, [&](ZelRender& render) { wall.Draw(render); });
    part.SetColorRGBA(200, 200, 200, 255);
    for (Part* each : {&lamp, &part}) m_viewpoint->AddRep(each);
    m_support->SetGlobalAmbientLight(0, 0, 0);
    Draw();
    const int middle = At(1, 0)[0];
    EXPECT_GT(middle, 80);
    EXPECT_GT(middle, At(2, 0)[0]);
    EXPECT_GT(At(2, 0)[0], At(2.7f, 0)[0]);
    EXPECT_GT(At(2.7f, 0)[0], 10);
    for (const float x : {-1.2f, 3.2f}) EXPECT_EQ(At(x, 0), (Color{0, 0, 0, 255})) << x;
}

// Symbols stay as sharp as without samples.
TEST(Samples, SmoothTheLinesOfDrawings)
{
    const auto support = CreatePictureSupport(Width, Height);
    support->SetBackgroundColor(0, 0, 0);
    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 2.f / Height));
    viewpoint->SetZoomType(ZelZoomHalfHeight);
    support->AddViewpoint(viewpoint.Get(), 1);
    const float line[] = {-50, -10, 50, 23};
    Zel2DLineRep slanted(line, 2, 1, 1, ZelTessPlain);
    Zel2DPointRep symbol({0, -40}, STAR);
    const auto countMixed = [&](Zel2DRep& rep, int samples) {
        rep.SetColorRGBA(255, 255, 255, 255);
        support->SetNbJitteringSamples(samples);
        viewpoint->AddRep(&rep);
        const auto picture = DrawPicture(*support);
        viewpoint->ResetFilledDisplayLists();
        viewpoint->RemoveRep(&rep);
        int mixed = 0, lit = 0;
        for (int i = 0; i < Width * Height; ++i) {
            const int value = picture->GetPixelsToRead()[4 * i];
            mixed += value > 0 && value < 255;
            lit += value > 0;
        }
        EXPECT_GT(lit, 10);
        return mixed;
    };
    EXPECT_EQ(countMixed(slanted, 1), 0);
    EXPECT_GT(countMixed(slanted, 8), 50);
    EXPECT_EQ(countMixed(symbol, 8), 0);
    support->RemoveViewpoint(viewpoint.Get());
}
}

// Images from rep to pixel: scans and pictures in drawings, images in space, and what textures do to a face.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DBitmapGP.h"
#include "kernel/drawing2d/Zel2DImagePixelGP.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/drawing2d/ZelVizBasePathElement2DRep.h"
#include "kernel/images/ZelVizAnimatedTexture.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DImagePixelGP.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/plugins/opengl/Pictures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include <gtest/gtest.h>

namespace {
using Image = ZelRef<ZelPixelImage>;
using Color = std::array<int, 3>;
constexpr int Width = 200, Height = 160;
constexpr Color black{0, 0, 0}, white{255, 255, 255}, red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255};

// A view of 100 by 80 units, two pixels each, with the origin in its middle.
class Images : public testing::Test {
protected:
    Images()
    {
        m_support = CreatePictureSupport(Width, Height);
        m_support->SetBackgroundColor(0, 0, 1);
        m_drawing->SetZoomType(ZelZoomHalfHeight);
        m_drawing->SetZoom(1.0f / 40);
        m_support->AddViewpoint(m_drawing.Get(), 1);
    }
    ~Images() override { m_support->RemoveViewpoint(m_shown); }

    void Show(ZelViewpoint* viewpoint)
    {
        m_support->RemoveViewpoint(m_shown);
        m_support->AddViewpoint(m_shown = viewpoint, 1);
    }
    void Draw()
    {
        m_picture = DrawPicture(*m_support);
        m_shown->ResetFilledDisplayLists();
    }
    Color At(int column, int row) const // from the middle
    {
        const unsigned char* p = m_picture->GetPixelsToRead() + 4 * ((row + Height / 2) * Width + column + Width / 2);
        return {p[0], p[1], p[2]};
    }

    ZelRef<ZelSupport> m_support;
    ZelRef<Zel2DViewpoint> m_drawing = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint);
    ZelViewpoint* m_shown = m_drawing.Get();
    Image m_picture;
};

// So far in front of the origin; a fifth of the distance is as wide as the picture.
ZelRef<Zel3DViewpoint> MakeCamera(float distance)
{
    auto camera =
        ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(ZelMathPointf(0, 0, distance), ZelMathDirectionf(0, 0, -1),
                                                        ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, distance));
    camera->SetAngle(4.5739213f);
    return camera;
}

// Each pixel has its column as red and its row as green.
Image MakeRamp(int width, int height)
{
    auto image = Image::Take(new ZelPixelImage(width, height, ZelPixelImageRGB));
    for (int i = 0; i < width * height; ++i) {
        image->GetPixelsToModify()[3 * i] = static_cast<unsigned char>(i % width);
        image->GetPixelsToModify()[3 * i + 1] = static_cast<unsigned char>(i / width);
    }
    return image;
}

TEST_F(Images, StandPixelForPixelOrWithTheirSizeInTheDrawing)
{
    const Image ramp = MakeRamp(20, 10);
    ramp->SetXPixelSize(1); // two pixels of the screen
    ramp->SetYPixelSize(1);
    constexpr float origin[] = {0, 0};
    Zel2DImagePixelRep plain(origin, ramp.Get(), 0, 3, 4, 0), sized(origin, ramp.Get(), 1, 3, 4, 1);
    m_drawing->AddRep(&plain);
    Draw();
    EXPECT_EQ(At(3, 4), (Color{0, 0, 0}));
    EXPECT_EQ(At(22, 13), (Color{19, 9, 0}));
    EXPECT_EQ(At(23, 13), blue);
    constexpr float moved[] = {-10, 0};
    plain.Modify(moved);
    Draw();
    EXPECT_EQ(At(2, 13), (Color{19, 9, 0}));

    m_drawing->RemoveRep(&plain);
    {
        const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath(m_drawing.Get()));
        path->AddRep(&plain, 0);
        ZelVizBasePathElement2DRep outline(path.Get());
        outline.SetColorRGBA(255, 0, 0, 255);
        m_drawing->AddRep(&outline);
        Draw();
        EXPECT_EQ(At(-17, 8), red);
        EXPECT_EQ(At(-8, 8), blue);
        m_drawing->RemoveRep(&outline);
    }
    m_drawing->AddRep(&sized);
    Draw();
    EXPECT_EQ(At(6, 8), (Color{0, 0, 0}));
    EXPECT_EQ(At(6 + 39, 8 + 19), (Color{19, 9, 0}));
    EXPECT_EQ(At(6 + 40, 8), blue);
    EXPECT_FLOAT_EQ(sized.GetBoundingElement().xmax, 23);
    sized.GetPixelImage()->ModifyColor(0, 0, 0, 255, 0, 0);
    Draw();
    EXPECT_EQ(At(6, 8), red);

    // So large that a part, then single pixels fill the window.
    for (const float zoom : {4.f, 100.f, 4000.f}) {
        m_drawing->SetZoom(zoom / 40);
        m_drawing->SetOrigin(ZelMathPoint2Df(3 + 5.5f, 4 + 7.5f));
        Draw();
        EXPECT_EQ(At(0, 0), (Color{5, 7, 0})) << zoom;
        if (zoom > 4) EXPECT_EQ(At(-99, -79), (Color{5, 7, 0})) << zoom;
    }
    m_drawing->RemoveRep(&sized);
}

TEST_F(Images, ScansLieUnderTheLinesOfADrawing)
{
    // A black frame of one pixel around white paper, wider than what is decoded at once.
    constexpr int size = 10000;
    const auto grey = Image::Take(new ZelPixelImage(size, 30, ZelPixelImageGrey));
    for (int i = 0; i < size * 30; ++i) {
        const int x = i % size, y = i / size;
        grey->GetPixelsToModify()[i] = x == 0 || x == size - 1 || y == 0 || y == 29 || x % 1000 == 500 ? 0 : 255;
    }
    const Image scan = Image::Take(grey->Duplicate(ZelPixelImageBiLevel));
    scan->SetXPixelSize(1);
    scan->SetYPixelSize(1);
    constexpr float corner[] = {0, 0}, line[] = {9970, 5, 9990, 5};
    Zel2DImagePixelRep rep(corner, scan.Get(), 1, 0, 0, 0);
    Zel2DLineRep mark(line);
    mark.SetColorRGBA(255, 0, 0, 255);
    m_drawing->AddRep(&rep);
    m_drawing->AddRep(&mark);
    for (const float first : {0.f, 9900.f, 450.f, 9900.f}) { // forth and back
        m_drawing->SetOrigin(ZelMathPoint2Df(first + 50, 20));
        Draw();
        const auto at = [&](float x, float y) { return At(int(2 * (x - first - 50)), int(2 * (y - 20))); };
        if (first == 0) EXPECT_EQ(at(0.5f, 10), black);
        if (first == 450) EXPECT_EQ(at(500.5f, 10), black);
        if (first == 9900) EXPECT_EQ(at(9999.5f, 10), black);
        if (first == 9900) EXPECT_EQ(at(9980, 5), red);
        EXPECT_EQ(at(first + 60, 10), white) << first;
        EXPECT_EQ(at(first + 60, 29.5f), black) << first;
        EXPECT_EQ(at(first + 60, 31), blue) << first;
        rep.SetHighlightMode(1, 1);
        Draw();
        EXPECT_EQ(at(first + 60, 10), white) << first;
        EXPECT_NE(at(first + 60, 29.5f), white) << first;
        rep.SetHighlightMode(0, 1);
    }
    m_drawing->SetZoom(1.0f / 4000); // smaller than a pixel
    m_drawing->SetOrigin(ZelMathPoint2Df(5000, 15));
    Draw();
    EXPECT_NE(At(0, 0), blue);
    m_drawing->RemoveRep(&rep);
    m_drawing->RemoveRep(&mark);
}

TEST_F(Images, ScansLieWhereOtherImagesLie)
{
    const auto grey = Image::Take(new ZelPixelImage(60, 10, ZelPixelImageGrey)); // black
    grey->SetXPixelSize(1);
    grey->SetYPixelSize(1);
    const Image scan = Image::Take(grey->Duplicate(ZelPixelImageBiLevel));
    constexpr struct {
        float x;
        int quality, offset[2], unit;
    } cases[] = {{-90, 1, {50, -30}, 1}, {-90, 1, {50, -30}, 0}, {-40, 0, {50, -30}, 0},
                 {20, 1, {-40, 0}, 1},   {-20, 0, {-40, 0}, 1},  {0, 0, {0, 0}, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE("from " + std::to_string(c.x) + ", quality " + std::to_string(c.quality) + ", unit " +
                     std::to_string(c.unit));
        const float position[] = {c.x, 0};
        std::vector<Color> pictures[2];
        for (const bool isScan : {false, true}) {
            Zel2DImagePixelRep rep(position, (isScan ? scan : grey).Get(), c.quality, c.offset[0], c.offset[1], c.unit);
            m_drawing->AddRep(&rep);
            Draw();
            m_drawing->RemoveRep(&rep);
            for (int row = -Height / 2; row < Height / 2; ++row)
                for (int column = -Width / 2; column < Width / 2; ++column) pictures[isScan].push_back(At(column, row));
        }
        EXPECT_TRUE(pictures[0] == pictures[1]);
        EXPECT_GT(std::count(pictures[0].begin(), pictures[0].end(), black), 100);
    }
}

TEST_F(Images, LookTheSameOnAPlaneOfAScene)
{
    const Image logo = MakeRamp(30, 20), scan = Image::Take(logo->Duplicate(ZelPixelImageBiLevel));
    const auto scene = MakeCamera(500); // the same 100 by 80 units
    for (const Image& image : {logo, scan}) {
        image->SetXPixelSize(1);
        image->SetYPixelSize(1);
        for (const float x : {-15.f, 35.f, -65.f, 200.f}) { // also partly and wholly outside
            const float corner[] = {x, -10};
            auto* const sheet = new Zel2DBagRep;
            sheet->AddChild(*new Zel2DImagePixelRep(corner, image.Get(), 1, 0, 0, 0));
            auto* const plane = new Zel2DTo3DRep(sheet, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
            m_drawing->AddRep(sheet);
            Show(m_drawing.Get());
            Draw();
            m_drawing->RemoveRep(sheet);
            const Image drawn = m_picture;
            scene->AddRep(plane);
            Show(scene.Get());
            Draw();
            scene->RemoveRep(plane);
            plane->Destroy();
            Show(m_drawing.Get());
            EXPECT_TRUE(std::equal(drawn->GetPixelsToRead(), drawn->GetPixelsToRead() + 4 * Width * Height,
                                   m_picture->GetPixelsToRead()))
                << (image.Get() == scan.Get() ? "scan" : "logo") << " at " << x;
        }
    }
}

// What a printer gets of an image. Its render is known by its name.
struct Printed {
    int images = 0, polygons = 0, columns = 0, rows = 0;
    ZelMathPointf corner;
    float pixel[2] = {0, 0};
};
class ZelPrintRender : public ZelDrawRender {
    ZEL_CLASS(ZelPrintRender, ZelDrawRender)
    using ZelDrawRender::PushMatrix;
    using ZelDrawRender::ZelDrawRender;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
    {
        m_place = matrix;
        return this;
    }
    void ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage* image, int, int, int) override
    {
        Take({xy[0], xy[1], 0}, *image);
    }
    void ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage* image, int, int, int) override
    {
        Take(m_place * ZelMathPointf(xyz[0], xyz[1], xyz[2]), *image);
    }
    void ImmediateDraw2DPolygon(const float*, int, int, int, const int*, const int*, const int*, TessFlag) override
    {
        ++printed.polygons;
    }
    Printed printed;

private:
    void Take(const ZelMathPointf& corner, const ZelPixelImage& image)
    {
        printed = {printed.images + 1, printed.polygons, 0, 0, corner, {image.GetXPixelSize(), image.GetYPixelSize()}};
        image.GetSize(printed.columns, printed.rows);
    }
    Zel4x4Matrix m_place;
};

TEST_F(Images, ArePrintedAsLargeAsTheyAreShown)
{
    const Image logo = MakeRamp(20, 10);
    logo->SetXPixelSize(1);
    logo->SetYPixelSize(2);
    const Image scan = Image::Take(logo->Duplicate(ZelPixelImageBiLevel));
    const auto print = [&](auto& viewpoint, auto& rep) {
        viewpoint.AddRep(&rep);
        DrawPicture(*m_support);
        ZelPrintRender render(*m_support);
        m_support->DrawWithRender(render, m_support->GetViewpoints());
        m_shown->ResetFilledDisplayLists();
        viewpoint.RemoveRep(&rep);
        return render.printed;
    };
    constexpr float corner[] = {3, 4};
    for (const Image& image : {logo, scan})
        for (const int quality : {0, 1}) {
            SCOPED_TRACE(std::string(image.Get() == scan.Get() ? "scan " : "logo ") + std::to_string(quality));
            Zel2DImagePixelRep rep(corner, image.Get(), quality, 0, 0, 0);
            const Printed printed = print(*m_drawing, rep);
            EXPECT_EQ(printed.images, 1);
            EXPECT_EQ(printed.polygons, 0);
            EXPECT_EQ(printed.corner, ZelMathPointf(3, 4, 0));
            EXPECT_TRUE(printed.columns == 20 && printed.rows == 10);
            EXPECT_NEAR(printed.pixel[0], quality ? 1 : 0.5f, 1e-4);
            EXPECT_NEAR(printed.pixel[1], quality ? 2 : 0.5f, 1e-4);
        }

    // Scans that don't lie along the paper are printed as polygons: it, and a row each.
    const auto scene = MakeCamera(500); // the same 100 by 80 units
    Show(scene.Get());
    for (const int degrees : {90, 30})
        for (const Image& image : {logo, scan}) {
            const float angle = float(degrees) * float(ZelPI) / 180;
            const ZelMathDirectionf right(std::cos(angle), std::sin(angle), 0), up(-right.y, right.x, 0);
            auto* const sheet = new Zel2DBagRep;
            sheet->AddChild(*new Zel2DImagePixelRep(corner, image.Get(), 1, 0, 0, 0));
            const ZelOwned<Zel2DTo3DRep> plane(new Zel2DTo3DRep(sheet, {0, 0, 0}, right, up, Zel2DTo3DRep::Fixed));
            const Printed printed = print(*scene, *plane);
            const bool isImage = degrees == 90 || image.Get() == logo.Get();
            EXPECT_EQ(printed.images, isImage ? 1 : 0) << degrees;
            EXPECT_EQ(printed.polygons, isImage ? 0 : 11) << degrees;
        }

    // Images in space keep their size on the screen, here half way to the eye.
    const ZelMathPointf anchor(1, 2, 250);
    Zel3DCustomRep icon(new Zel3DImagePixelGP(anchor, logo.Get(), 0, 0), {});
    icon.SetBoundingElement(Zel3DBoundingSphere(anchor, 4, 0));
    const Printed printed = print(*scene, icon);
    EXPECT_EQ(printed.images, 1);
    EXPECT_EQ(printed.corner, anchor);
    EXPECT_NEAR(printed.pixel[0], 0.25f, 1e-4);
    EXPECT_NEAR(printed.pixel[1], 0.25f, 1e-4);
    Show(m_drawing.Get());
}

TEST_F(Images, StayUprightOnTheirCornerWhenTheirPlaneIsTurned)
{
    const Image logo = MakeRamp(30, 20);
    logo->SetXPixelSize(1);
    logo->SetYPixelSize(1);
    const auto scene = MakeCamera(500);
    Show(scene.Get());
    const auto take = [&](float x, float y, float turn, int offset) {
        const float c = std::cos(turn), s = std::sin(turn), corner[] = {0, 0};
        auto* const sheet = new Zel2DBagRep;
        sheet->AddChild(*new Zel2DImagePixelRep(corner, logo.Get(), 1, offset, offset, 1));
        auto* const plane = new Zel2DTo3DRep(sheet, {x, y, 0}, {c, s, 0}, {-s, c, 0}, Zel2DTo3DRep::Fixed);
        scene->AddRep(plane);
        Draw();
        scene->RemoveRep(plane);
        plane->Destroy();
        return m_picture;
    };
    constexpr struct {
        float x, y;
        int offset;
    } cases[] = {{-10, -10, 0}, {-60, 20, 0}, {40, -45, 0}, {5, 5, 3}};
    for (const float zoom : {1.f, 8.f, 100.f}) // also larger than the window
        for (const auto& c : cases) {
            scene->SetAngle(4.5739213f / zoom);
            const Image upright = take(c.x / zoom, c.y / zoom, 0, c.offset);
            for (const float turn : {0.8f, 1.6f, 3.1f, 4.5f})
                EXPECT_TRUE(std::equal(upright->GetPixelsToRead(), upright->GetPixelsToRead() + 4 * Width * Height,
                                       take(c.x / zoom, c.y / zoom, turn, c.offset)->GetPixelsToRead()))
                    << zoom << " times at " << c.x << ", turned by " << turn;
        }
    Show(m_drawing.Get());
}

TEST_F(Images, LargerThanAnyTextureStillShowWhatIsInTheWindow)
{
    const auto wide = Image::Take(new ZelPixelImage(70000, 2, ZelPixelImageGrey));
    wide->GetPixelsToModify()[60000] = 200;
    constexpr float corner[] = {0, 0};
    Zel2DImagePixelRep rep(corner, wide.Get(), 0, -60000, 0, 0);
    m_drawing->AddRep(&rep);
    Draw();
    EXPECT_EQ(At(0, 0), (Color{200, 200, 200}));
    EXPECT_EQ(At(1, 0), black);
    EXPECT_EQ(At(-100, 1), black);
    m_drawing->RemoveRep(&rep);
}

TEST_F(Images, BitmapsFillTheirCells)
{
    const unsigned char bits[] = {0xA8, 0x00, 0x01, 0x80}; // two rows of nine, the top one first
    auto* const bitmap = new Zel2DBitmapGP(0, 0, bits, 9, 2, 0, 5, 5, 0);
    class Rep : public Zel2DPrimitiveRep {
    public:
        explicit Rep(Zel2DBitmapGP* primitive)
        {
            SetPrimitive(primitive);
            SetBoundingElement(primitive->GetBoundingBox());
        }
    } rep(bitmap);
    m_drawing->AddRep(&rep);
    const char* const rows[] = {"       ##", "# # #    "}; // from below
    for (const bool isLit : {false, true}) {
        rep.SetHighlightMode(isLit, 1);
        Draw();
        const Color ink = isLit ? At(5, 15) : black;
        EXPECT_NE(ink, white);
        for (int row = 0; row < 2; ++row)
            for (int column = 0; column < 9; ++column)
                EXPECT_EQ(At(10 * column + 5, 10 * row + 5), rows[row][column] == '#' ? ink : white)
                    << column << " " << row;
    }
    m_drawing->RemoveRep(&rep);
}

TEST_F(Images, FadeWithTheirLayer)
{
    const auto picture = Image::Take(new ZelPixelImage(40, 20, ZelPixelImageRGBA));
    for (int i = 0; i < 800; ++i)
        picture->GetPixelsToModify()[4 * i] = 255, picture->GetPixelsToModify()[4 * i + 3] = i % 40 < 20 ? 0 : 255;
    constexpr float position[] = {0, 0};
    Zel2DImagePixelRep rep(position, picture.Get(), 0, -20, -10, 0);
    Zel2DBagRep layer;
    layer.AddChild(rep);
    m_drawing->AddRep(&layer);
    layer.SetColorRGBA(0, 0, 0, 51); // a fifth
    layer.SetTransparentMode(1);
    for (const bool fades : {false, true}) {
        layer.SetInheritanceMode(fades ? ZelInheritTransparency : ZelEndTransparency);
        for (const int alphaMode : {0, 1}) {
            rep.SetAlphaMode(alphaMode);
            Draw();
            const Color shown = fades ? Color{51, 0, 204} : red;
            EXPECT_EQ(At(10, 0), shown) << fades << alphaMode;
            EXPECT_EQ(At(-10, 0), alphaMode ? blue : shown) << fades << alphaMode;
        }
    }
    m_drawing->RemoveRep(&layer);
}

TEST_F(Images, RecordsKeepEverything)
{
    const Image ramp = MakeRamp(8, 4);
    ramp->SetXPixelSize(2);
    constexpr float position[] = {1, 2};
    for (const bool isBilevel : {false, true}) {
        const Image source = isBilevel ? Image::Take(ramp->Duplicate(ZelPixelImageBiLevel)) : ramp;
        Zel2DImagePixelGP written(position, source.Get(), 2, 3, 4, 1), read(position, nullptr, 0, 0, 0, 0);
        written.SetAlphaMode(1);
        ZelStreamer out;
        written.Stream(out, 0);
        out.Reset();
        read.UnStream(out);
        ASSERT_TRUE(read.GetImage());
        EXPECT_EQ(read.GetImage()->GetFormat(), isBilevel ? ZelPixelImageBiLevel : ZelPixelImageRGBA);
        EXPECT_EQ(read.GetImage()->GetXPixelSize(), 2);
        EXPECT_EQ(read.GetAlphaMode(), 1);
    }
}

// A face of four by four units, forty pixels each way, with a texture of its own.
class Decals : public Images {
protected:
    Decals()
    {
        Show(m_scene.Get());
        m_support->SetViewMode(ZelViewMaterials, 1);
        m_support->SetGlobalAmbientLight(1, 1, 1);
    }
    ~Decals() override { Show(m_drawing.Get()); }
    Color DrawWith(ZelTexturePixelImage* image, ZelTextureFunction function = ZelTextureModulate, unsigned alpha = 255,
                   bool isGlass = true)
    {
        const float points[] = {-2, -2, 0, 2, -2, 0, 2, 2, 0, -2, 2, 0}, coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto* const face = new Zel3DFaceGP(points, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, coordinates, 2, ZelCopyVertices | ZelCopyTextures, nullptr);
        auto* const material =
            new ZelGraphicMaterial(image, function, ZelTextureNearest, ZelTextureNearest, ZelMappingOwn,
                                   ZelTextureClamp, ZelTextureClamp, nullptr, nullptr);
        auto* const part = new Zel3DCustomRep;
        ZelGraphicAttributeSet look;
        look.SetGeometryKind(ZelKindVolume);
        look.SetColorRGBA(255, 255, 255, alpha);
        look.SetTransparentMode(isGlass && alpha < 255);
        part->AddGP(face, look);
        part->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 4, 0));
        part->SetGraphicMaterial(material);
        part->SetMaterialInheritance(1);
        m_scene->AddRep(part);
        Draw();
        m_scene->RemoveRep(part);
        part->Destroy();
        return At(-20, -20);
    }
    ZelRef<Zel3DViewpoint> m_scene = MakeCamera(50);
};

TEST_F(Decals, OnlyTheTexelsSayHowTransparentTheyAre)
{
    const auto make = [](unsigned char alpha) {
        unsigned char texels[16];
        for (int i = 0; i < 16; ++i) texels[i] = i % 4 == 0 ? 255 : i % 4 == 3 ? alpha : 0;
        texels[15] = 254; // one texel is enough to sort the face behind the opaque ones
        return new ZelTexturePixelImage(2, 2, ZelPixelImageRGBA, texels);
    };
    EXPECT_EQ(DrawWith(make(255)), red);
    EXPECT_EQ(DrawWith(make(255), ZelTextureReplace, 179, false), red) << "was glass for a while";
    const Color half = DrawWith(make(128));
    EXPECT_NEAR(half[0], 128, 3);
    EXPECT_NEAR(half[2], 127, 3);
}

TEST_F(Decals, LeaveGlassAsTransparentAsItIs)
{
    const unsigned char texel[] = {255, 0, 0};
    for (const ZelTextureFunction function : {ZelTextureDecal, ZelTextureModulate, ZelTextureReplace}) {
        const Color half = DrawWith(new ZelTexturePixelImage(1, 1, ZelPixelImageRGB, texel), function, 128);
        EXPECT_NEAR(half[0], 128, 3) << function;
        EXPECT_NEAR(half[2], 127, 3) << function;
    }
}

TEST_F(Decals, WhatIsTransparentInAnIconShowsWhatLiesBehind)
{
    const auto icon = Image::Take(new ZelPixelImage(20, 10, ZelPixelImageRGBA));
    for (int i = 0; i < 200; ++i)
        icon->GetPixelsToModify()[4 * i] = 255, icon->GetPixelsToModify()[4 * i + 3] = i % 20 < 10 ? 0 : 255;
    for (const ZelGeometryKind kind : {ZelKindNone, ZelKindEdge}) { // over the scene, or in it
        auto* const gp = new Zel3DImagePixelGP(ZelMathPointf(0, 0, 0), icon.Get(), 0, 0);
        gp->SetAlphaMode(1);
        ZelGraphicAttributeSet look;
        look.SetGeometryKind(kind);
        Zel3DCustomRep rep(gp, look);
        rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 4, 0));
        m_scene->AddRep(&rep);
        Draw();
        m_scene->RemoveRep(&rep);
        EXPECT_EQ(At(-5, 0), blue) << kind;
        EXPECT_EQ(At(5, 0), red) << kind;
    }
}

TEST_F(Decals, CompressedBlocksAreShown)
{
    const unsigned char block[] = {0xE0, 0x07, 0, 0xF8, 0, 0, 0x55, 0x55}; // two rows of green, two of red
    auto* const image = new ZelTexturePixelImage(4, 4, ZelPixelImageBlocksRGB, block);
    image->AddReference();
    EXPECT_EQ(DrawWith(image), green);
    image->SetCompressedLinesInverted(1);
    EXPECT_EQ(DrawWith(image), red);
    image->SubReference();
    image->Destroy();
}

TEST_F(Decals, AnimatedTexturesHoldPicturesOfOneSize)
{
    auto* const texture = new ZelVizAnimatedTexture(64, 64, ZelPixelImageRGB);
    for (const auto& [width, height] : {std::pair(100, 40), std::pair(32, 32), std::pair(64, 64)}) {
        auto* const frame = new ZelTexturePixelImage(width, height, ZelPixelImageGrey);
        std::fill_n(frame->GetPixelsToModify(), width * height, static_cast<unsigned char>(255));
        texture->AddFrame(frame);
    }
    ASSERT_EQ(texture->GetFramesCount(), 3u);
    EXPECT_EQ(texture->GetFrame(3), nullptr);
    for (unsigned i = 0; i < 3; ++i) {
        int width, height;
        texture->GetFrame(i)->GetSize(width, height);
        EXPECT_TRUE(width == 64 && height == 64 && texture->GetFrame(i)->GetFormat() == ZelPixelImageRGB);
    }
    const unsigned char* const first = texture->GetFrame(0)->GetPixelsToRead();
    EXPECT_EQ(first[3 * 64 * 23], 0); // forty rows at the top
    EXPECT_EQ(first[3 * 64 * 24], 255);

    auto* const readOnly = new ZelTexturePixelImage(64, 64, ZelPixelImageGrey); // as those of files mostly are
    readOnly->SetReadOnly();
    texture->AddFrame(readOnly);
    ASSERT_EQ(texture->GetFramesCount(), 4u);
    EXPECT_EQ(texture->GetFrame(3)->GetFormat(), ZelPixelImageRGB);

    auto* const shared = new ZelVizAnimatedTexture(*texture);
    EXPECT_EQ(shared->ChangeFormat(ZelPixelImageRGBA), 0);
    EXPECT_EQ(texture->GetFrame(0)->GetFormat(), ZelPixelImageRGB);
    shared->Destroy();
    texture->GetFrame(2)->AddReference(); // whoever draws it chooses the picture
    ZelTexturePixelImage* const last = texture->GetFrame(2);
    texture->Destroy();
    last->SubReference();
    EXPECT_EQ(DrawWith(last), white);
}
}

// Off-screen supports of the driver, reached the way the kernel reaches them.
#include "kernel/core/ZelVisColor.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/passes/ZelPassOcclusion.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelShortMemory.h"
#include "plugins/opengl/OpenGLPicture.h"
#include "tests/plugins/opengl/CutBag.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/support/AllEffects.h"

#include <array>
#include <cstdlib>
#include <memory>
#include <vector>

#include <epoxy/gl.h>
#include <gtest/gtest.h>

using namespace zel;

namespace {
using Color = std::array<int, 4>;
constexpr int allBuffers = GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT;

Color ColorAt(ZelPixelImage& image, int x, int y)
{
    int width, height;
    image.GetSize(width, height);
    const int size = image.GetbytesPerPixel();
    const unsigned char* pixel = image.GetPixelsToRead() + (y * width + x) * size;
    Color color{-1, -1, -1, -1};
    std::copy_n(pixel, size, color.begin());
    return color;
}

class OffScreenSupport : public testing::Test {
protected:
    OffScreenSupport() : m_support(Create(m_image)) {}

    using Image = ZelRef<ZelPixelImage>;
    using Support = ZelRef<ZelSupport>;
    Support Create(const Image& image) { return Support::Take(createSupport(&m_reference, image.Get())); }
    static void Fill(ZelSupport& support, int red, int green, int blue, int alpha = 255)
    {
        support.Clear(allBuffers, ZelVisColor(red, green, blue, alpha));
    }
    // A rectangle of depths, drawn by hand.
    void FillPart(int x, int y, int width, int height, const ZelVisColorf& color, float depth)
    {
        ASSERT_EQ(m_support->SetContext(), 1);
        glEnable(GL_SCISSOR_TEST);
        glScissor(x, y, width, height);
        glClearColor(color.red, color.green, color.blue, color.alpha);
        glClearDepth(depth);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glDisable(GL_SCISSOR_TEST);
        m_support->UnsetContext();
    }
    // Of what lies up to 100 below the eye
    ZelRef<Zel3DViewpoint> AddParallelView(float height)
    {
        auto viewpoint = ZelRef<Zel3DViewpoint>::Take(
            new Zel3DViewpoint({0, 0, height}, {0, 0, -1}, {0, 1, 0}, 1, 100, ZelParallel, height));
        viewpoint->SetMainViewpoint(1);
        viewpoint->SetClippingMode(3);
        viewpoint->SetClippingValue(1, 100);
        m_support->AddViewpoint(viewpoint.Get(), 1);
        return viewpoint;
    }
    Color Read(int x, int y)
    {
        const Image pixel = Image::Take(m_support->GrabPixelImage(x, y, 1, 1, nullptr, 0));
        return pixel ? ColorAt(*pixel, 0, 0) : Color{};
    }

    ZelSupport m_reference{300, 200, nullptr};
    Image m_image = Image::Take(new ZelPixelImage(40, 30, ZelPixelImageRGBA));
    Support m_support;
};

TEST_F(OffScreenSupport, ColorsComeBackExactly)
{
    ASSERT_TRUE(m_support);
    EXPECT_EQ(m_support->GetWidth(), 40);
    for (int value = 0; value < 256; value += 15) {
        Fill(*m_support, value, 255 - value, value ^ 0x55, 255 - value / 2);
        EXPECT_EQ(Read(39, 29), (Color{value, 255 - value, value ^ 0x55, 255 - value / 2}));
    }
    m_support->SetBackgroundColor(1, 0, 0.2f);
    m_support->Clear();
    EXPECT_EQ(Read(0, 0), (Color{255, 0, 51, 255}));

    EXPECT_EQ(ColorAt(*m_image, 5, 5), (Color{0, 0, 0, 0}));
    m_support->Swap(); // shows the picture in the image, and keeps it
    EXPECT_EQ(ColorAt(*m_image, 39, 29), (Color{255, 0, 51, 255}));
    EXPECT_EQ(Read(0, 0), (Color{255, 0, 51, 255}));
}

TEST_F(OffScreenSupport, DrawPutsTheScenesOfTheReferenceIntoTheImage)
{
    auto* const viewpoint = new Zel3DViewpoint;
    viewpoint->SetMainViewpoint(1);
    Zel3DCuboidRep box({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite);
    viewpoint->AddRep(&box);
    viewpoint->Reframe(40, 30, 1, 1);
    m_reference.AddViewpoint(viewpoint, 1);

    const Support support = Create(m_image);
    support->Draw();
    EXPECT_NE(ColorAt(*m_image, 20, 15), ColorAt(*m_image, 0, 0));
    viewpoint->RemoveRep(&box);
    support->Draw();
    EXPECT_EQ(ColorAt(*m_image, 20, 15), ColorAt(*m_image, 0, 0));

    m_reference.RemoveViewpoint(viewpoint);
    viewpoint->Release();
}

TEST_F(OffScreenSupport, ImagesBeyondTheLimitHaveNone)
{
    int width = 0, height = 0;
    GetMaxPBufferSize(width, height);
    EXPECT_TRUE(Create(Image::Take(new ZelPixelImage(width, 1, ZelPixelImageGrey))));
    EXPECT_FALSE(Create(Image::Take(new ZelPixelImage(width + 1, 1, ZelPixelImageGrey))));
    EXPECT_FALSE(Create(Image::Take(new ZelPixelImage(1, height + 1, ZelPixelImageGrey))));
}

// GL refuses one picture, or all from there on.
int s_askedCount, s_firstRefused;
bool s_refusesAll;
PFNGLTEXIMAGE2DPROC s_makeTexture;
void MakeTextureOrRefuse(GLenum target, GLint level, GLint format, GLsizei width, GLsizei height, GLint border,
                         GLenum pixels, GLenum type, const void* data)
{
    const int later = data ? -1 : s_askedCount++ - s_firstRefused;
    if (later == 0 || (later > 0 && s_refusesAll)) return glEnable(GL_NONE); // an error
    s_makeTexture(target, level, format, width, height, border, pixels, type, data);
}

TEST_F(OffScreenSupport, ImagesAreWholeOrKeptWhenPicturesAreRefused)
{
    ZelSupport::SetAlgoFactory(ZelRef<AllEffects>::Take(new AllEffects).Get());
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    viewpoint->SetMainViewpoint(1);
    auto* const scene = new CutBag;
    scene->AddChild(*new Zel3DCuboidRep({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite));
    scene->Cut({-9, 0, 0, 9, 0, 0});
    viewpoint->AddRep(scene);
    viewpoint->Reframe(40, 30, 1, 1);
    m_reference.AddViewpoint(viewpoint.Get(), 1);
    m_reference.SetNbJitteringSamples(2);
    m_reference.SetInfiniteEnvironment("AdvancedShiny");

    constexpr size_t size = 40 * 30 * 4;
    const auto draw = [&] {
        unsigned char* const pixels = m_image->GetPixelsToModify();
        std::fill_n(pixels, size, 0);
        if (const Support support = Create(m_image)) support->Draw();
        return std::vector(pixels, pixels + size);
    };
    const auto whole = draw(), none = std::vector<unsigned char>(size);
    s_makeTexture = std::exchange(glTexImage2D, MakeTextureOrRefuse);
    for (const bool all : {false, true}) {
        s_refusesAll = all;
        for (s_firstRefused = 0;; ++s_firstRefused) {
            s_askedCount = 0;
            const ShortMemoryWatch watch;
            const auto found = draw();
            if (s_askedCount <= s_firstRefused) break;
            EXPECT_TRUE(watch.HasSeenAny()) << s_firstRefused << all;
            EXPECT_TRUE(found == none) << s_firstRefused << all;
        }
        EXPECT_GT(s_firstRefused, 10);
    }
    glTexImage2D = s_makeTexture;
    EXPECT_TRUE(draw() == whole);

    m_reference.RemoveViewpoint(viewpoint.Get());
    viewpoint->RemoveRep(scene);
    scene->Destroy();
    ZelSupport::SetAlgoFactory(ZelRef<ZelSupportAlgoFactory>::Take(new ZelSupportAlgoFactory).Get());
}

TEST_F(OffScreenSupport, LogicalOperationsCombineColorsWithThoseThatAreThere)
{
    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(), 1));
    const float corners[] = {-50, -50, 50, -50, 50, 50, -50, 50};
    Zel2DPolygonRep area(corners, 4, 1);
    area.SetColorRGBA(0xF0, 0x0F, 0xFF, 255);
    viewpoint->AddRep(&area);
    m_support->SetBackgroundColor(1, 1, 0);
    m_support->AddViewpoint(viewpoint.Get(), 1);
    const std::pair<int, Color> cases[] = {
        {GL_XOR, {0x0F, 0xF0, 0xFF, 255}}, {GL_AND, {0xF0, 0x0F, 0, 255}}, {0, {0xF0, 0x0F, 0xFF, 255}}};
    for (const auto& [operation, color] : cases) {
        m_support->SetLogicalOperation(operation);
        m_support->Draw();
        EXPECT_EQ(Read(20, 15), color) << operation;
    }
    m_support->RemoveViewpoint(viewpoint.Get());
    viewpoint->RemoveRep(&area);
}

TEST_F(OffScreenSupport, EveryImageFormatIsReadWithinThePicture)
{
    Fill(*m_support, 10, 20, 30);
    FillPart(0, 0, 10, 10, ZelVisColor(200, 100, 50, 255), 0.5f);
    const struct {
        ZelPixelImageFormat format;
        Color drawn, empty;
    } cases[] = {{ZelPixelImageRGBA, {200, 100, 50, 255}, {10, 20, 30, 255}},
                 {ZelPixelImageRGB, {200, 100, 50, -1}, {10, 20, 30, -1}},
                 {ZelPixelImageGrey, {0, -1, -1, -1}, {255, -1, -1, -1}}}; // where nothing was drawn
    for (const auto& [format, drawn, empty] : cases) {
        const Image image = Image::Take(new ZelPixelImage(20, 20, format));
        EXPECT_EQ(m_support->ReadPixelImage(-5, -5, 20, 20, image.Get(), 0), image.Get()) << format;
        EXPECT_EQ(ColorAt(*image, 5, 5), drawn) << format;
        EXPECT_EQ(ColorAt(*image, 14, 14), drawn) << format;
        EXPECT_EQ(ColorAt(*image, 15, 14), empty) << format;
    }

    const Image clipped = Image::Take(m_support->GrabPixelImage(30, 20, 1000, 2147483647, nullptr, 0));
    ASSERT_TRUE(clipped);
    int width, height;
    clipped->GetSize(width, height);
    EXPECT_EQ(width, 10);
    EXPECT_EQ(height, 10);
    EXPECT_EQ(m_support->GrabPixelImage(40, 0, 5, 5, nullptr, 0), nullptr);
    const Image bilevel = Image::Take(new ZelPixelImage(4, 4, ZelPixelImageBiLevel));
    EXPECT_EQ(m_support->GrabPixelImage(0, 0, 4, 4, bilevel.Get(), 0), nullptr);
}

TEST_F(OffScreenSupport, DepthsAreReadAndWritten)
{
    Fill(*m_support, 0, 0, 0);
    FillPart(3, 2, 1, 1, ZelVisColor(0, 0, 0, 255), 0.75f * OpenGLPicture::Nearest);
    auto* const depths = static_cast<float*>(m_support->ReadZBuffer(6));
    ASSERT_TRUE(depths);
    EXPECT_EQ(depths[0], 1);
    EXPECT_NEAR(depths[2 * 40 + 3], 0.25f, 2e-7);
    depths[1] = 0.125f;
    m_support->WriteZBuffer(6, depths);
    for (int again = 0; again < 10; ++again) {
        void* const same = m_support->ReadZBuffer(6);
        m_support->WriteZBuffer(6, same);
        std::free(same);
    }
    auto* const written = static_cast<float*>(m_support->ReadZBuffer(6));
    for (int i = 2; i < 1200; ++i) EXPECT_NEAR(written[i], depths[i], 1e-7) << i;
    EXPECT_NEAR(written[1], 0.125f, 2e-7);
    auto* const bytes = static_cast<unsigned char*>(m_support->ReadZBuffer(0));
    EXPECT_EQ(bytes[0], 255);
    EXPECT_EQ(bytes[1], 31);
    EXPECT_EQ(m_support->ReadZBuffer(1), nullptr);
    for (void* const array : {static_cast<void*>(depths), static_cast<void*>(written), static_cast<void*>(bytes)})
        std::free(array);
}

TEST_F(OffScreenSupport, DepthsTellHowFarAWallIs)
{
    constexpr float first = 0.4f, last = 60000;
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(
        new Zel3DViewpoint({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, first, last, ZelPerspective, 10000));
    viewpoint->SetMainViewpoint(1);
    viewpoint->SetClippingMode(3);
    viewpoint->SetClippingValue(first, last);
    m_support->AddViewpoint(viewpoint.Get(), 1);
    for (const float distance : {5.f, 5000.f, 40000.f, 59400.f}) {
        Zel3DCuboidRep wall({-9000, distance, -9000}, {18000, 0, 0}, {0, 100, 0}, {0, 0, 18000}, ZelColorBlue);
        viewpoint->AddRep(&wall);
        m_support->Draw();
        void* const depths = m_support->ReadZBuffer(6);
        const float depth = static_cast<float*>(depths)[15 * 40 + 20];
        std::free(depths);
        EXPECT_NEAR(first * last / (last - depth * (last - first)), distance, 0.005 * distance);
        viewpoint->RemoveRep(&wall);
    }
    m_support->RemoveViewpoint(viewpoint.Get());
}

TEST_F(OffScreenSupport, WrittenDepthsHideWhatIsDrawnBehindThem)
{
    m_support->DisableLighting(1);
    m_support->SetBackgroundColor(0, 0, 0);
    const auto viewpoint = AddParallelView(30);
    Zel3DCuboidRep wall({-9, -9, 0}, {18, 0, 0}, {0, 18, 0}, {0, 0, 1}, ZelColorWhite);
    Zel3DCuboidRep part({-9, -9, -3}, {18, 0, 0}, {0, 18, 0}, {0, 0, 1}, ZelColorWhite);
    viewpoint->AddRep(&wall);
    DrawPicture(*m_support);
    m_support->ResetDL(m_support->GetViewpoints());
    void* const depths = m_support->ReadZBuffer(6);
    viewpoint->RemoveRep(&wall);
    viewpoint->AddRep(&part);
    const std::unique_ptr<ZelCullingRender> culling(m_support->CreateCullingRender());
    m_support->DrawWithRender(*culling, m_support->GetViewpoints());
    m_support->Clear();
    m_support->WriteZBuffer(6, depths);
    std::free(depths);
    const std::unique_ptr<ZelDrawRender> drawing(m_support->CreateDrawingRender());
    m_support->DrawWithRender(*drawing, m_support->GetViewpoints());
    EXPECT_EQ(Read(20, 15), (Color{0, 0, 0, 255}));
    m_support->RemoveViewpoint(viewpoint.Get());
    viewpoint->RemoveRep(&part);
}

TEST_F(OffScreenSupport, TheSceneHidesWhatApplicationsDrawBehindItWithGL)
{
    const auto viewpoint = AddParallelView(50);
    Zel3DCuboidRep wall({-90, -90, 0}, {180, 0, 0}, {0, 180, 0}, {0, 0, 1}, ZelColorBlue);
    viewpoint->AddRep(&wall);
    m_support->DisableLighting(1);
    const auto compass = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    compass->SetPriority(ZelVPTop);
    for (int frame = 0; frame < 3; ++frame) {
        if (frame == 2) m_support->AddViewpoint(compass.Get(), 1);
        m_support->Draw();
        EXPECT_EQ(Read(35, 15), (Color{0, 102, 255, 255})) << frame;
        m_support->SetContext();
        glUseProgram(0);
        glEnable(GL_DEPTH_TEST);
        glBegin(GL_TRIANGLES);
        for (const float depth : {-0.5f, 0.5f}) { // the wall's is 0
            glColor3f(depth < 0, 0 < depth, 0);
            for (const int corner : {0, 1, 2}) glVertex3f(corner == 1 ? 0 : -1, corner == 2 ? 1 : -1, depth);
        }
        glEnd();
        glDisable(GL_DEPTH_TEST);
        EXPECT_EQ(Read(5, 5), (Color{255, 0, 0, 255})) << frame;
        glClearDepth(1); // the next frame doesn't mind
        glDepthFunc(GL_LEQUAL);
        m_support->UnsetContext();
    }
    for (const auto& shown : {viewpoint, compass}) m_support->RemoveViewpoint(shown.Get());
    viewpoint->RemoveRep(&wall);
}

TEST_F(OffScreenSupport, LandReachesUpToTheHillsBehindIt)
{
    m_support->SetSize(60, 400);
    m_support->DisableLighting(1);
    m_support->SetBackgroundColor(1, 0, 0);
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(
        new Zel3DViewpoint({0, 0, 1.7f}, {0, 1, -0.1f}, {0, 0, 1}, 1, 100, ZelPerspective, 30));
    viewpoint->SetMainViewpoint(1);
    viewpoint->SetAngle(25);
    m_support->AddViewpoint(viewpoint.Get(), 1);
    Zel3DCuboidRep land({-5000, -5000, -1}, {10000, 0, 0}, {0, 10000, 0}, {0, 0, 1}, ZelColorGreen);
    Zel3DCuboidRep hills({-5000, 4750, 0}, {10000, 0, 0}, {0, 250, 0}, {0, 0, 500}, ZelColorBlue);
    for (Zel3DRep* const rep : {&land, &hills}) viewpoint->AddRep(rep);
    m_support->Draw();
    for (int y = 230; y < 260; ++y) EXPECT_LT(Read(30, y)[0], 128) << y;
    m_support->RemoveViewpoint(viewpoint.Get());
    for (Zel3DRep* const rep : {&land, &hills}) viewpoint->RemoveRep(rep);
}

TEST_F(OffScreenSupport, ASavedPictureComesBack)
{
    Fill(*m_support, 1, 2, 3);
    m_support->SaveRenderBuffer();
    Fill(*m_support, 9, 9, 9);
    m_support->RestoreRenderBuffer();
    EXPECT_EQ(Read(7, 7), (Color{1, 2, 3, 255}));

    m_support->SwitchBackRight();
    Fill(*m_support, 4, 5, 6);
    m_support->SwitchBackLeft();
    m_support->SaveRenderBuffer(); // of both eyes
    m_support->SwitchBackRight();
    Fill(*m_support, 9, 9, 9);
    m_support->RestoreRenderBuffer();
    EXPECT_EQ(Read(7, 7), (Color{4, 5, 6, 255}));
    m_support->SwitchBackLeft();

    void *colors = nullptr, *depths = nullptr;
    m_support->GetSprites(&colors, &depths);
    EXPECT_FALSE(colors || depths);
    m_support->ReadSprites(0);
    m_support->GetSprites(&colors, &depths);
    EXPECT_TRUE(colors && depths);
    m_support->EmptySprites();
    m_support->GetSprites(&colors, &depths);
    EXPECT_FALSE(colors || depths);
}

TEST_F(OffScreenSupport, PixelBuffersLeaveThePictureAlone)
{
    Fill(*m_support, 1, 2, 3);
    int size = 512;
    ASSERT_EQ(m_support->GivePBuffer(size, size), S_OK);
    EXPECT_EQ(size, 512);
    int width = 1 << 30, height = 7;
    ASSERT_EQ(m_support->GivePBuffer(width, height), S_OK);
    EXPECT_LT(width, 1 << 20);
    EXPECT_EQ(height, 7);
    m_support->GivePBuffer(size, size);

    m_support->RendertoPixelBuffer(1);
    Fill(*m_support, 7, 8, 9);
    EXPECT_EQ(Read(511, 511), (Color{7, 8, 9, 255}));
    m_support->RendertoPixelBuffer(0);
    EXPECT_EQ(Read(0, 0), (Color{1, 2, 3, 255}));
    EXPECT_EQ(Read(100, 100), Color{});
}

TEST_F(OffScreenSupport, SeveralDrawSideBySide)
{
    const Image otherImage = Image::Take(new ZelPixelImage(5, 5, ZelPixelImageRGB));
    Support other = Create(otherImage);
    ASSERT_TRUE(other);
    EXPECT_NE(m_support->GetSupportId(), other->GetSupportId());
    ASSERT_EQ(m_support->SetContext(), 1);
    Fill(*m_support, 1, 1, 1);
    Fill(*other, 2, 2, 2);
    other->Swap();
    EXPECT_EQ(ColorAt(*otherImage, 4, 4), (Color{2, 2, 2, -1}));
    other = {};
    Fill(*m_support, 3, 3, 3);
    EXPECT_EQ(Read(1, 1), (Color{3, 3, 3, 255}));
    m_support->UnsetContext();

    m_support->SetSize(60, 50); // the picture follows
    Fill(*m_support, 4, 4, 4);
    EXPECT_EQ(Read(59, 49), (Color{4, 4, 4, 255}));
}

TEST_F(OffScreenSupport, TheStateCacheAndGLAgree)
{
    ASSERT_EQ(m_support->SetContext(), 1);
    ZelVisuStateMachine& states = *m_support->GetVisuContext()->GetVisuStateMachine();
    const auto ask = [](GLenum what) {
        GLint value = 0;
        glGetIntegerv(what, &value);
        return unsigned(value);
    };
    EXPECT_EQ(states.SetDepthFunc(GL_GREATER), unsigned(GL_LESS));
    states.StencilMask(4);
    states.StencilMask(~0u);
    states.SetBlend(1);
    EXPECT_EQ(ask(GL_STENCIL_WRITEMASK) & 255, 255u);
    states.PushAttrib(~0u);
    states.SetBlend(0);
    states.SetDepthFunc(GL_ALWAYS);
    states.DepthMask(0);
    states.ColorMask(0, 1, 0, 1);
    Fill(*m_support, 5, 6, 7); // reaches every pixel, and leaves the masks
    EXPECT_EQ(Read(0, 0), (Color{5, 6, 7, 255}));
    EXPECT_EQ(ask(GL_DEPTH_WRITEMASK), 0u);
    states.PopAttrib();
    states.PopAttrib();
    EXPECT_TRUE(glIsEnabled(GL_BLEND));
    EXPECT_EQ(ask(GL_DEPTH_FUNC), unsigned(GL_LESS)); // what is nearer has the greater depth
    EXPECT_EQ(states.GetDepthFunc(), unsigned(GL_GREATER));
    EXPECT_EQ(ask(GL_DEPTH_WRITEMASK), 1u);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    m_support->UnsetContext();
}

TEST_F(OffScreenSupport, TexturesTakeWhatWasDrawn)
{
    for (const int rectangle : {0, 1}) {
        const auto texture = ZelRef<ZelVisuTexture>::Take(
            ZelVisualizationScheduler::GetContextManager()->CreateVisuTexture(40, 30, ZelTextureRGBA));
        const auto depths = ZelRef<ZelVisuTexture>::Take(
            ZelVisualizationScheduler::GetContextManager()->CreateVisuTexture(64, 64, ZelTextureDepth));
        ASSERT_TRUE(texture && depths);
        texture->SetRectangleMode(rectangle);
        EXPECT_EQ(texture->IsRectangleMode(), rectangle);

        ASSERT_EQ(m_support->SetContext(), 1);
        Fill(*m_support, 0, 0, 0);
        FillPart(0, 0, 20, 30, ZelVisColor(250, 0, 0, 255), 0.5f);
        EXPECT_NE(texture->Bind(m_support->GetVisuContext()), 0);
        texture->CopyColorFromFrameBuffer(0, 0, 40, 30);
        texture->UnBind(m_support->GetVisuContext());
        m_support->GrabZToTexture(0, 0, 40, 30, depths.Get());
        depths->Bind(m_support->GetVisuContext());
        std::vector<float> copied(64 * 64);
        glGetTexImage(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT, GL_FLOAT, copied.data());
        EXPECT_NEAR(copied[19], 0.5, 1e-6);
        EXPECT_LE(copied[20], 0);
        depths->UnBind(m_support->GetVisuContext());
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        m_support->UnsetContext();

        Fill(*m_support, 0, 0, 99);
        m_support->DrawMapToWindow(texture.Get(), 10, 10, 20, 15); // half as large
        EXPECT_EQ(Read(9, 10), (Color{0, 0, 99, 255}));
        EXPECT_EQ(Read(10, 10), (Color{250, 0, 0, 255}));
        EXPECT_EQ(Read(19, 24), (Color{250, 0, 0, 255}));
        EXPECT_EQ(Read(20, 24), (Color{0, 0, 0, 255}));
        EXPECT_EQ(Read(30, 24), (Color{0, 0, 99, 255}));
    }
}

TEST_F(OffScreenSupport, SamplesBecomeTheirMean)
{
    m_support->SetNbJitteringSamples(16);
    std::unique_ptr<ZelDrawRender> render(m_support->CreateDrawingRender());
    for (int value = 0; value < 256; value += 17) {
        for (unsigned sample = 0; sample < 16; ++sample) {
            Fill(*m_support, value, sample < 4 ? 200 : 100, 255 - value);
            render->SetNbJitteringSamples(16);
            render->EndJitteringDraw(sample);
        }
        EXPECT_EQ(Read(0, 0), (Color{value, 125, 255 - value, 255}));
        EXPECT_EQ(Read(39, 29), (Color{value, 125, 255 - value, 255}));
    }
}

TEST_F(OffScreenSupport, SpritesComeBackUnderTheScene)
{
    auto* const viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                               ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    viewpoint->SetMainViewpoint(1);
    m_support->AddViewpoint(viewpoint, 1);
    m_support->ActivateSprites(1);
    const auto draw = [&](bool scene) {
        const std::unique_ptr<ZelDrawRender> render(m_support->CreateDrawingRender());
        if (scene)
            render->Draw(m_support->GetViewpoints(), 0, 0);
        else
            render->DrawFurtive(m_support->GetViewpoints(), 0, 0);
        return Read(3, 3);
    };
    Fill(*m_support, 200, 0, 0);
    EXPECT_EQ(draw(true), (Color{200, 0, 0, 255})); // kept
    m_support->SetUpdateSpritesMapsFlag(0);
    Fill(*m_support, 0, 100, 0);
    EXPECT_EQ(draw(false), (Color{0, 100, 0, 255}));
    EXPECT_EQ(draw(true), (Color{200, 0, 0, 255}));
    m_support->EmptySprites();
    Fill(*m_support, 0, 100, 0);
    EXPECT_EQ(draw(true), (Color{0, 100, 0, 255}));
}

TEST_F(OffScreenSupport, OccludersLeaveTheFarthestDepthOfEachCell)
{
    constexpr int width = 200, height = 150;
    m_support->SetSize(width, height);
    m_support->SetOcclusionMode(1);
    Fill(*m_support, 0, 0, 0);
    std::vector<float> depths(width * height, 0.5f);
    depths[0] = 1;                              // a hole in the lower left corner
    depths[(height - 1) * width + 199] = 0.75f; // and a dent in the upper right one
    m_support->WriteZBuffer(6, depths.data());
    const std::unique_ptr<ZelDrawRender> render(m_support->CreateDrawingRender());
    render->EndDrawDL(ZelVizElementTypes::OccluderOpenFaces);
    for (int level = 0; level < ZelSupport::OcclusionLevelCount; ++level) {
        const int size = ZelSupport::GetOcclusionMapSize(level);
        const float* const map = m_support->GetOcclusionMap(level);
        EXPECT_EQ(map[0], 1);
        EXPECT_NEAR(map[size * size - 1], 0.75, 1e-6);
        for (int i = 1; i < size * size - 1; ++i) ASSERT_NEAR(map[i], 0.5, 1e-6) << level << " " << i;
    }
}

// Where depths crowd
TEST_F(OffScreenSupport, OccludersDontHideWhatStandsBeforeThemFarAway)
{
    if (!HasFineDepths(*m_support)) GTEST_SKIP();
    m_support->SetSize(200, 150);
    m_support->DisableLighting(1);
    auto* const viewpoint = new Zel3DViewpoint({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1, 1000, ZelPerspective, 50);
    viewpoint->SetMainViewpoint(1);
    Zel3DCuboidRep wall({-1e5f, 1e5f, -1e5f}, {2e5f, 0, 0}, {0, 1000, 0}, {0, 0, 2e5f}, ZelColorWhite);
    Zel3DCuboidRep house({-750, 98500, -750}, {1500, 0, 0}, {0, 1500, 0}, {0, 0, 1500}, ZelColorRed);
    Zel3DBagRep town;
    town.AddChild(house);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&wall, &town}) viewpoint->AddRep(rep);
    m_support->AddViewpoint(viewpoint, 1);
    for (const short mode : {0, 1}) {
        m_support->SetOcclusionMode(mode);
        m_support->Draw();
        EXPECT_EQ(Read(100, 75)[1], 0) << mode;
        EXPECT_GT(Read(20, 75)[1], 200) << mode;
    }
    m_support->RemoveViewpoint(viewpoint);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&wall, &town}) viewpoint->RemoveRep(rep);
    town.Empty();
    viewpoint->Release();
}

TEST_F(OffScreenSupport, OnePassFindsWhatOccludersHide)
{
    m_support->SetSize(200, 150);
    m_support->SetOcclusionMode(1);
    auto* const viewpoint = new Zel3DViewpoint({0, 0, 50}, {0, 0, -1}, {0, 1, 0}, 1, 1000, ZelPerspective, 50);
    viewpoint->SetMainViewpoint(1);
    Zel3DCuboidRep wall({-40, -40, 0}, {40, 0, 0}, {0, 80, 0}, {0, 0, 1}, ZelColorWhite); // on the left
    viewpoint->AddRep(&wall);
    m_support->AddViewpoint(viewpoint, 1);
    const auto pass = ZelRef<ZelPassOcclusion>::Take(new ZelPassOcclusion(m_support.Get(), "Occlusion"));
    const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
    frame->SetMainViewpointList(m_support->GetViewpoints());
    pass->Run(frame.Get());
    const int size = ZelSupport::GetOcclusionMapSize(0), middle = size * size / 2;
    EXPECT_LT(m_support->GetOcclusionMap(0)[middle + size / 4], 1);
    EXPECT_EQ(m_support->GetOcclusionMap(0)[middle + 3 * size / 4], 1);
    m_support->RemoveViewpoint(viewpoint);
    viewpoint->RemoveRep(&wall);
    viewpoint->Release();
}
}

// Scenes recorded by a culling walk and drawn by the driver, from rep to pixel.
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelDriverGateway.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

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
        m_attributes.SetGeometryKind(kind);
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
                               nullptr, 0, 7, nullptr);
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
        const auto size = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(Width, Height, ZelPixelImageRGBA));
        ZelSupport reference{Width, Height, nullptr};
        m_support = ZelRef<ZelSupport>::Take(createSupport(&reference, size.Get()));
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
        const std::unique_ptr<ZelCullingRender> culling(m_support->CreateCullingRender());
        m_support->DrawWithRender(*culling, m_support->GetViewpoints());
        m_support->Clear();
        const std::unique_ptr<ZelDrawRender> drawing(m_support->CreateDrawingRender());
        m_support->DrawWithRender(*drawing, m_support->GetViewpoints());
        m_viewpoint->ResetFilledDisplayLists();
        m_picture = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    }
    bool IsSame(ZelPixelImage& other) const
    {
        return std::equal(other.GetPixelsToRead(), other.GetPixelsToRead() + 4 * Width * Height,
                          m_picture->GetPixelsToRead());
    }
    Color At(float x, float y) const // in units from the middle
    {
        const int column = Width / 2 + int(std::floor(20 * x)), row = Height / 2 + int(std::floor(20 * y));
        const unsigned char* const pixel = m_picture->GetPixelsToRead() + 4 * (row * Width + column);
        return {pixel[0], pixel[1], pixel[2], pixel[3]};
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
}

// Views without hidden lines, as whole frames of the driver.
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

namespace {
constexpr int Size = 160;

// A square across the line of sight, with its border as edges.
ZelSurfacicRep* MakeSquare(float x, float y, float z, float half)
{
    const float corners[] = {x - half, y - half, z, x + half, y - half, z,
                             x + half, y + half, z, x - half, y + half, z};
    const float normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9}, border[] = {0, 3, 6, 9, 0};
    auto* const face = new Zel3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
    ZelGraphicAttributeSet surface, edge;
    surface.SetGeometryKind(ZelKindSkin);
    edge.SetColorRGBA(255, 255, 255, 255);
    edge.SetGeometryKind(ZelKindEdge);
    auto* const rep = new ZelSurfacicRep;
    rep->AddGeomFace(face, new ZelGraphicAttributeSet(surface));
    rep->AddGeomEdge(new Zel3DEdgeGP(face, nullptr, border, 5));
    rep->SetGeomEdgesAttribut(edge);
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(x, y, z), 1.5f * half, 0));
    return rep;
}

// The eye looks down the z axis; a unit has 20 pixels.
class HiddenLines : public testing::Test {
protected:
    HiddenLines()
    {
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(Size, Size, ZelPixelImageRGBA));
        ZelSupport reference{Size, Size, nullptr};
        support = ZelRef<ZelSupport>::Take(createSupport(&reference, image.Get()));
        viewpoint->SetAngle(4.5739213f);
        viewpoint->SetMainViewpoint(1);
        support->AddViewpoint(viewpoint, 1);
        support->SetBackgroundColor(0, 0, 0);
        for (ZelSurfacicRep* square : {front, back}) viewpoint->AddRep(square);
    }
    ~HiddenLines() override
    {
        support->RemoveViewpoint(viewpoint);
        viewpoint->Release();
        for (ZelSurfacicRep* square : {front, back}) square->Destroy();
    }
    bool Draw() // whether it took another tree of passes
    {
        const bool rebuilds = support->GetUpdatePassAlgoFlag() || !support->GetPassContainer();
        if (rebuilds) support->UpdateAlgo();
        support->UncachePassContainer();
        support->Draw();
        return rebuilds;
    }
    int CountLit(float x0, float y0, float x1, float y1) // pixels within a rectangle of the scene
    {
        const auto image = ZelRef<ZelPixelImage>::Take(support->GrabPixelImage(
            Size / 2 + int(20 * x0), Size / 2 + int(20 * y0), int(20 * (x1 - x0)), int(20 * (y1 - y0)), nullptr, 0));
        int width, height, lit = 0;
        image->GetSize(width, height);
        for (int i = 0; i < width * height; ++i) lit += image->GetPixelsToRead()[i * image->GetbytesPerPixel()] > 100;
        return lit;
    }

    ZelRef<ZelSupport> support;
    Zel3DViewpoint* viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                                   ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    ZelSurfacicRep *front = MakeSquare(0, 0, 2, 1), *back = MakeSquare(1, 0, 0, 1);
};

TEST_F(HiddenLines, FacesHideTheEdgesBehindThem)
{
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    EXPECT_TRUE(Draw());
    EXPECT_GT(CountLit(-1.2f, -0.5f, -0.8f, 0.5f), 15) << "the front square's left side";
    EXPECT_GT(CountLit(1.8f, -0.5f, 2.2f, 0.5f), 15) << "the other one's right side";
    EXPECT_EQ(CountLit(-0.2f, -0.5f, 0.2f, 0.5f), 0) << "its left side is hidden";
    EXPECT_EQ(CountLit(0.3f, -0.5f, 0.8f, 0.5f), 0) << "faces";

    viewpoint->SetOrigin(ZelMathPointf(-2, 0, 50));
    EXPECT_FALSE(Draw()) << "the passes stay";
    EXPECT_EQ(CountLit(-1.2f, -0.5f, -0.8f, 0.5f), 0) << "the last picture";
    EXPECT_GT(CountLit(0.8f, -0.5f, 1.2f, 0.5f), 15);

    support->SetViewMode(ZelViewHiddenEdges, 1);
    Draw();
    const int dotted = CountLit(1.8f, -0.5f, 2.2f, 0.5f);
    EXPECT_GT(dotted, 3);
    EXPECT_LT(dotted, 15);
}
}

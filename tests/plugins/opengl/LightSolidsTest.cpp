// Light scenes look like the solids that they stand for.
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "tests/plugins/opengl/CutBag.h"
#include "tests/plugins/opengl/FramesOfAScene.h"

#include <cmath>

namespace {
// A can along x, open to the right but for a lid. Something stands in it.
ZelSurfacicRep* MakeCan(bool isLidGlass)
{
    constexpr int sides = 24;
    std::vector<float> wall, normals, ends[2];
    std::vector<int> strips, fans[2];
    for (int i = 0; i <= sides; ++i) {
        const float angle = 6.2831853f * float(i % sides) / sides, y = std::cos(angle), z = std::sin(angle);
        for (const int end : {0, 1}) {
            const float x = end ? 2.f : -2.f;
            wall.insert(wall.end(), {x, 2 * y, 2 * z});
            normals.insert(normals.end(), {0, y, z});
            ends[end].insert(ends[end].end(), {x, 2 * y, 2 * z});
        }
        if (i == sides) break;
        const int p = 6 * i;
        strips.insert(strips.end(), {p, p + 3, p + 6, p + 3, p + 9, p + 6});
        if (i > 0 && i < sides - 1) {
            fans[0].insert(fans[0].end(), {0, 3 * i + 3, 3 * i});
            fans[1].insert(fans[1].end(), {0, 3 * i, 3 * i + 3});
        }
    }
    auto* const can = new ZelSurfacicRep;
    const auto add = [&](const std::vector<float>& points, const float* normal, size_t normalSize,
                         const std::vector<int>& triangles, bool isGlass) {
        auto* const look = new ZelGraphicAttributeSet;
        look->SetColorRGBA(200, 100, isGlass ? 200 : 50, 255);
        look->SetGeometryKind(ZelKindVolume);
        look->SetTransparentMode(isGlass);
        can->AddGeomFace(new Zel3DFaceGP(points.data(), int(points.size()), normal, int(normalSize), triangles.data(),
                                         int(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                                         0, ZelCopyVertices | ZelCopyNormals, nullptr),
                         look);
    };
    const float left[] = {-1, 0, 0}, right[] = {1, 0, 0}, point[] = {0, 3, 0}, line[] = {-3, -3, 0, 3, -3, 0};
    add(wall, normals.data(), normals.size(), strips, false);
    add(ends[0], left, 3, fans[0], false);
    add(ends[1], right, 3, fans[1], isLidGlass);
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(250, 250, 250, 255);
    can->AddGeomElt(ZelGeomSinglePoints, new Zel3DMarkerGP(point, 1, STAR, 1), new ZelGraphicAttributeSet(look));
    can->AddGeomElt(ZelGeomCurves, new Zel3DLineGP(line, 2, 1, ZelLineOpen), new ZelGraphicAttributeSet(look));
    can->ComputeBoundingElement(1);
    can->StripGeometry(); // so the lid may share the vertices of the wall
    return can;
}

using LightSolids = FramesOfAScene;

TEST_F(LightSolids, LookLikeThoseInFull)
{
    const ZelMathDirectionf sight(-0.8f, 0.2f, -0.5f);
    m_viewpoint->Set(ZelMathPointf() - 50 * sight, sight, {0, 1, 0});
    m_support->SetBackgroundColor(0, 0, 0.4f);
    const auto draw = [&] {
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        return std::vector(image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * Width * Height);
    };
    for (const bool isLidGlass : {false, true})
        for (const bool isCut : {false, true})
            for (const int mode : {0, int(ZelViewNoPoints), int(ZelViewContextFilter1), int(ZelViewContextFilter3)}) {
                std::vector<unsigned char> pictures[2];
                for (const bool isLight : {false, true}) {
                    ZelSurfacicRep* const can = MakeCan(isLidGlass);
                    Zel3DRep* part = can;
                    if (isLight) {
                        auto* const light = new ZelVizSurfacicRepProxy;
                        light->BuildFrom(can, 1);
                        can->Destroy();
                        part = light;
                    }
                    auto* const bag = new CutBag;
                    if (isCut) bag->Cut({9, 0, 1, -9, 0, 1});
                    bag->AddChild(*part);
                    m_viewpoint->AddRep(bag);
                    m_support->SetViewMode(mode, 1);
                    pictures[isLight] = draw();
                    if (isLidGlass)
                        EXPECT_NE(At(2, 0), At(-4, 3)) << isCut << ": the other end is seen through the lid";
                    m_support->SetViewMode(mode, 0);
                    m_viewpoint->RemoveRep(bag);
                    bag->Destroy();
                }
                int different = 0;
                for (size_t i = 0; i < pictures[0].size(); ++i)
                    different += std::abs(pictures[0][i] - pictures[1][i]) > 8;
                EXPECT_LT(different, 10) << isLidGlass << isCut << ' ' << mode;
            }
}
}

// A kind of surface that no render knows.
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/supports/l_ZelSupport.h"
#include "tests/plugins/opengl/FramesOfAScene.h"

namespace {
class Pyramid : public Zel3DBoundingGP {
    ZEL_CLASS(Pyramid, Zel3DBoundingGP)
    using Zel3DBoundingGP::Get;
    void Get(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats, int** triangles,
             int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans, int* fanCount,
             int** fanSizes) override
    {
        Zel3DBoundingGP::Get(allocated, vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips,
                             stripCount, stripSizes, fans, fanCount, fanSizes);
        *vertices = m_vertices;
        *vertexFloats = 15;
        *fans = m_fan;
        *fanSizes = &m_fanSize;
        *fanCount = 1;
    }

private:
    float m_vertices[15] = {0, 0, 2.5f, 1, -1, 2, 1, 1, 2, -1, 1, 2, -1, -1, 2};
    int m_fan[6] = {0, 3, 6, 9, 12, 3}, m_fanSize = 6;
};

TEST_F(FramesOfAScene, OfASurfaceThatOnlyItsApplicationKnowsAreWhole)
{
    ZelGraphicAttributeSet look;
    look.SetGeometryKind(ZelKindSkin);
    look.SetColorRGBA(255, 0, 0, 255);
    Zel3DCustomRep pyramid(new Pyramid, look);
    pyramid.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 2), 2, 0));
    Plate floor(ZelMathPointf(0, 0, 0), ZelMathVectorf(4, 0, 0), ZelMathVectorf(0, 4, 0), {255, 255, 255});
    Zel3DLightSourceRep light(ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                              ZelMathDirectionf(0.6f, 0, 0.8f), 0);
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&pyramid, &floor, &light}) m_viewpoint->AddRep(rep);

    m_support->SetGlobalAmbientLight(0.2f, 0.2f, 0.2f);
    Draw();
    EXPECT_GT(At(-0.5f, 0)[0], 50);
    EXPECT_EQ(At(-0.5f, 0)[1], 0);
    const int lit = At(-1.8f, 0)[1];

    m_support->SetShadowMode(ZelVisShadowMode(4));
    m_support->AddShadowingLight(&light);
    Draw();
    EXPECT_LT(At(-1.8f, 0)[1], lit / 2);
    EXPECT_EQ(At(3, 0)[1], lit);

    ZelPickPathList found;
    ZelPickingRender pick(*m_support, Width / 2 + 10, Height / 2, 0.5f, 0.5f, found);
    m_support->DrawWithRender(pick, m_support->GetViewpoints());
    found.SortGraphicAttributeSet(ZelPickByDepth);
    ASSERT_EQ(found.GetPathCount(), 2);
    const ZelPickPath& first = *found.GetPickPathList()[0];
    EXPECT_EQ(first[first.Size() - 1], &pyramid);
    EXPECT_NEAR(first.GetIntersection().z, 2.25f, 0.02f);

    ZelMathPointf low, high;
    EXPECT_EQ(ComputeBoundingBoxFromRep(*m_support, pyramid, low, high), S_OK);
    EXPECT_EQ(low, ZelMathPointf(-1, -1, 2));
    EXPECT_EQ(high, ZelMathPointf(1, 1, 2.5f));
}
}

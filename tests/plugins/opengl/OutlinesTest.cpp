// Outlines around what is highlighted, by a pass that only some trees have.
#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisAdvancedHighlightData.h"
#include "kernel/passes/ZelPassHighlight.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "tests/plugins/opengl/FramesWithEffects.h"

namespace {
// A red plate in the middle, highlighted. Its border lies 40 pixels to the right.
class Outlines : public FramesWithEffects {
protected:
    Outlines()
    {
        m_viewpoint->AddRep(&m_plate);
        m_support->SetGlobalAmbientLight(1, 1, 1);
        const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
        path->AddRep(&m_plate, 1);
        m_highlighted = new ZelVizBasePathElementRep(path.Get(), 1);
        m_highlighted->SetHighlightMode(1, 0);
        m_viewpoint->AddRepForHighlight(m_highlighted);
    }
    ~Outlines() override
    {
        m_viewpoint->EmptyHighlightBag();
        m_highlighted->Destroy();
        m_viewpoint->RemoveRep(&m_plate);
    }
    void Show(const ZelVisAdvancedHighlightData& data)
    {
        m_support->ActivateAdvancedHighlight(1, data);
        Draw();
    }
    Color AtPixel(int x) { return At(float(x) / 20 + 0.01f, 0); }

    Plate m_plate{ZelMathPointf(0, 0, 0), ZelMathVectorf(2, 0, 0), ZelMathVectorf(0, 2, 0), {200, 0, 0}};
    ZelVizBasePathElementRep* m_highlighted;
};

TEST_F(Outlines, TakeThePlaceOfTheColorOfTheHighlight)
{
    constexpr Color black{0, 0, 0}, inner{0, 155, 255}, outer{0, 255, 255};
    Draw();
    const Color highlight = AtPixel(0);
    EXPECT_EQ(AtPixel(40), black);

    ZelVisAdvancedHighlightData data;
    Show(data);
    EXPECT_EQ(AtPixel(0), highlight) << "no pass for them";

    AddPass([](ZelSupport* support) { return new ZelPassHighlight(support, "Highlight"); });
    Draw();
    const Color own = AtPixel(0);
    EXPECT_NE(own, highlight);
    EXPECT_EQ(own[1], 0) << "red";
    EXPECT_EQ(AtPixel(39), own);
    EXPECT_EQ(AtPixel(40), inner);
    EXPECT_EQ(AtPixel(41), inner);
    EXPECT_EQ(AtPixel(42), outer);
    EXPECT_EQ(AtPixel(43), black);

    for (const int mode : {ZelViewHiddenLineRemoval, ZelViewHiddenLineCulling}) {
        m_support->SetViewMode(mode, 1);
        Draw();
        EXPECT_EQ(AtPixel(0), black) << mode;
        EXPECT_EQ(AtPixel(40), inner) << mode;
        EXPECT_EQ(AtPixel(42), outer) << mode;
    }
    m_support->SetViewMode(ZelViewHiddenLineCulling, 0);

    data._numPass = 3;
    data._keepsMainHighlight = 1;
    Show(data);
    EXPECT_EQ(AtPixel(0), highlight);
    EXPECT_EQ(AtPixel(42), outer);
    EXPECT_GT(AtPixel(43)[1], AtPixel(45)[1]) << "the halo fades";
    EXPECT_GT(AtPixel(45)[1], 0);
    EXPECT_EQ(AtPixel(60), black);

    const Color halo = AtPixel(43);
    m_support->ActivateSprites(1);
    for (int frame = 0; frame < 2; ++frame) {
        Draw();
        EXPECT_EQ(AtPixel(43), halo) << "over a kept picture";
    }
    m_support->ActivateSprites(0);

    data._activation = 0;
    Show(data);
    EXPECT_EQ(AtPixel(0), highlight);
    EXPECT_EQ(AtPixel(40), black);
    m_support->ActivateAdvancedHighlight(0, data);
    Draw();
    EXPECT_EQ(AtPixel(0), highlight);
    EXPECT_EQ(AtPixel(40), black);
}

TEST_F(Outlines, RunAroundSolidsWithoutEdges)
{
    // Beside the plate; its two triangles meet at pixel 75.
    constexpr float corners[] = {3, -0.75f, 0, 4.5f, -0.75f, 0, 4.5f, 0.75f, 0, 3, 0.75f, 0}, normal[] = {0, 0, 1};
    constexpr int triangles[] = {0, 3, 6, 0, 6, 9};
    ZelSurfacicRep solid;
    solid.AddGeomFace(new Zel3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                      nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                      new ZelGraphicAttributeSet);
    m_viewpoint->AddRep(&solid);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    path->AddRep(&solid, 1);
    ZelVizBasePathElementRep highlighted(path.Get(), 1);
    m_viewpoint->AddRepForHighlight(&highlighted);

    AddPass([](ZelSupport* support) { return new ZelPassHighlight(support, "Highlight"); });
    Show({});
    EXPECT_NE(AtPixel(91), AtPixel(95));
    EXPECT_EQ(AtPixel(76), AtPixel(66));
    m_viewpoint->EmptyHighlightBag();
    m_viewpoint->RemoveRep(&solid);
}
}

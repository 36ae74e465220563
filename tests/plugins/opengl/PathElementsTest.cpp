// Parts that are shown once more, or lit up, through a path.
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "tests/plugins/opengl/FramesOfAScene.h"

namespace {
class PathElements : public FramesOfAScene {
protected:
    std::vector<unsigned char> DrawAll()
    {
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * Width * Height};
    }
    static ZelVizBasePathElementRep* MakeElement(std::initializer_list<ZelRep*> reps, int highlighted)
    {
        const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
        for (ZelRep* const rep : reps) path->AddRep(rep, 1);
        return new ZelVizBasePathElementRep(path.Get(), highlighted);
    }
};

TEST_F(PathElements, LeaveWhatComesBehindThemAsItIs)
{
    const float points[] = {-3, 0, 4, 3, 1, 4};
    ZelGraphicAttributeSet look;
    look.SetColor(ZelColorWhite);
    look.SetGeometryKind(ZelKindEdge);
    auto* const wire = new Zel3DCustomRep(new Zel3DLineGP(points, 2, 1, ZelLineOpen), look);
    wire->SetBoundingElement(Zel3DBoundingSphere({0, 0, 4}, 4, 0));
    auto* const scene = new Zel3DBagRep;
    scene->AddChild(*wire);
    scene->AddChild(*new Zel3DCuboidRep({-2, -2, -2}, {3, 0, 1}, {0, 4, 0}, {-1, 0, 3}, ZelColorCyan));
    scene->AddChild(*new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightInScene, {}, {0.3f, 0.2f, 1}, 0));
    m_viewpoint->AddRep(scene);
    const std::vector<unsigned char> before = DrawAll();
    for (ZelRep* const shownAgain : std::initializer_list<ZelRep*>{wire, scene}) { // with what comes behind the wire
        auto* const again = new Zel3DBagRep;
        again->AddChild(*MakeElement({shownAgain}, 0));
        m_viewpoint->RemoveRep(scene);
        m_viewpoint->AddRep(again);
        m_viewpoint->AddRep(scene);
        EXPECT_EQ(DrawAll(), before);
        m_viewpoint->RemoveRep(again);
        again->Destroy();
    }
    m_viewpoint->RemoveRep(scene);
    scene->Destroy();
}

TEST_F(PathElements, LightUpEdgesInTheColorsOfTheirPartsWithoutAMode)
{
    auto* const box = new Zel3DCuboidRep({-2, -2, -2}, {3, 0, 1}, {0, 4, 0}, {-1, 0, 3}, ZelColorCyan);
    m_viewpoint->AddRep(box);
    ZelVizBasePathElementRep* const element = MakeElement({box}, 1);
    for (const int own : {0, int(ZelViewFaces)}) { // its view mode
        box->SetViewMode(own, 1, 0);
        const std::vector<unsigned char> before = DrawAll();
        m_viewpoint->AddRepForHighlight(element);
        const std::vector<unsigned char> after = DrawAll();
        int changed = 0;
        for (size_t i = 0; i < after.size(); i += 4) changed += !std::equal(&after[i], &after[i + 3], &before[i]);
        EXPECT_GT(changed, 100) << own;
        EXPECT_LT(changed, 1000) << own << ": its faces have some 5000 pixels";
        m_viewpoint->EmptyHighlightBag();
    }
    m_viewpoint->RemoveRep(box);
    element->Destroy();
    box->Destroy();
}

TEST_F(PathElements, KeepTheirLinesAsLongAsTheListsOutsideFrames)
{
    Zel3DCylinderRep pin({0, -5, 0}, {0, 5, 0}, 1, nullptr);
    ZelVizBasePathElementRep* const outline = MakeElement({&pin}, 1);
    m_viewpoint->AddRep(outline);
    DrawPicture(*m_support);
    m_viewpoint->ResetFilledDisplayLists();
    m_viewpoint->RemoveRep(outline);
    outline->Destroy();
}

// Where users want to see them filled
TEST_F(PathElements, LieBehindWhatStandsBeforeTheirParts)
{
    const int mode = ZelGetNoZBufferSelectionMode();
    ZelSetNoZBufferSelectionMode(1);
    auto* const box = new Zel3DCuboidRep({-3, -2, -2}, {6, 0, 0}, {0, 4, 0}, {0, 0, 2}, ZelColorCyan);
    Plate before({1.5f, 0, 3}, {1, 0, 0}, {0, 1, 0}, {0, 0, 200});
    ZelVizBasePathElementRep* const element = MakeElement({box}, 1);
    element->SetHighlightMode(1, 1);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{box, &before}) m_viewpoint->AddRep(rep);
    Draw();
    const Color hidden = At(1.5f, 0), plain = At(-1.5f, 0);
    m_viewpoint->AddRepForHighlight(element);
    Draw();
    EXPECT_EQ(At(1.5f, 0), hidden);
    EXPECT_NE(At(-1.5f, 0), plain);
    m_viewpoint->EmptyHighlightBag();
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{box, &before}) m_viewpoint->RemoveRep(rep);
    element->Destroy();
    box->Destroy();
    ZelSetNoZBufferSelectionMode(mode);
}

TEST_F(PathElements, FollowTheirPartsWhereverTheyLie)
{
    for (const bool isInGroup : {false, true}) {
        auto *const place = new Zel3DBagRep, *const group = new Zel3DBagRep;
        place->AddChild(*new Zel3DCuboidRep({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorCyan));
        m_viewpoint->AddRep(place);
        ZelVizBasePathElementRep* const element = MakeElement({place}, 1);
        element->SetHighlightMode(1, 1);
        if (isInGroup) group->AddChild(*element);
        Zel3DRep* const highlight = isInGroup ? static_cast<Zel3DRep*>(group) : element;
        m_viewpoint->AddRepForHighlight(highlight);
        const auto countLit = [&] {
            const std::vector<unsigned char> pixels = DrawAll();
            int count = 0;
            for (size_t i = 0; i < pixels.size(); i += 4) count += pixels[i] > 200 && pixels[i + 2] < 50;
            return count;
        };
        const int lit = countLit();
        EXPECT_GT(lit, 50);
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(300, 0, 0)));
        m_viewpoint->Set({300, 0, 50}, {0, 0, -1}, {0, 1, 0});
        EXPECT_EQ(countLit(), lit) << isInGroup;
        m_viewpoint->EmptyHighlightBag();
        m_viewpoint->RemoveRep(place);
        highlight->Destroy();
        place->Destroy();
        if (!isInGroup) group->Destroy();
        m_viewpoint->Set({0, 0, 50}, {0, 0, -1}, {0, 1, 0});
    }
}
}

// What reaches a render when it visits bags: order, show state, inherited attributes, matrices, paths.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
class Leaf : public Zel3DRep {
public:
    Leaf() { m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0); }
    void DrawShading(ZelRender& render, int inside) override
    {
        static_cast<RecordingRender&>(render).Note(inside ? "drawnInside" : "drawn");
    }
};

// top holds a, bag and d; bag holds b and c.
class BagDrawing : public testing::Test {
protected:
    BagDrawing()
    {
        top.AddChild(a);
        top.AddChild(bag);
        top.AddChild(d);
        bag.AddChild(b);
        bag.AddChild(c);
    }
    RecordingRender MakeRender(unsigned int topics = RecordingRender::Reps)
    {
        RecordingRender render(support, topics, ZelViewDefault);
        for (const auto& [rep, name] :
             {std::pair<ZelRep*, const char*>{&top, "top"}, {&a, "a"}, {&bag, "bag"}, {&b, "b"}, {&c, "c"}, {&d, "d"}})
            render.Name(rep, name);
        return render;
    }
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    Leaf a, b, c, d;
    Zel3DBagRep bag, top;
};

TEST_F(BagDrawing, HiddenRepsAreSeenInTheSpaceThatTheRenderDraws)
{
    const struct {
        const char* what;
        ZelRep* hidden;
        ZelRep* showFree;
        bool filtered;
        const char* shown;
        const char* notShown;
    } cases[] = {
        {"all shown", nullptr, nullptr, false, "top{ a{ drawn } bag{ b{ drawn } c{ drawn } } d{ drawn } }",
         "top{ bag{ } }"},
        {"a hidden leaf", &b, nullptr, false, "top{ a{ drawn } bag{ c{ drawn } } d{ drawn } }",
         "top{ bag{ b{ drawn } } }"},
        {"a hidden bag", &bag, nullptr, false, "top{ a{ drawn } d{ drawn } }", "top{ bag{ b{ drawn } c{ drawn } } }"},
        {"a leaf in both spaces", nullptr, &c, false, "top{ a{ drawn } bag{ b{ drawn } c{ drawn } } d{ drawn } }",
         "top{ bag{ c{ drawn } } }"},
        {"a hidden bag in both spaces", &bag, &bag, false, "top{ a{ drawn } d{ drawn } }", "top{ }"},
        {"a filtered bag", nullptr, nullptr, true, "top{ a{ drawn } d{ drawn } }", "top{ }"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        if (test.hidden) test.hidden->SetShowMode(1, 0);
        if (test.showFree) test.showFree->SetShowFreeMode(1);
        bag.SetFiltered(test.filtered);
        RecordingRender render = MakeRender();
        top.Draw(render, 0);
        EXPECT_EQ(render.Take(), test.shown);
        render.SetShowSpace(0);
        top.Draw(render, 0);
        EXPECT_EQ(render.Take(), test.notShown);
        EXPECT_EQ(render.DrawsBothSpaces(), 0);
        if (test.hidden) test.hidden->SetShowMode(0, 0);
        if (test.showFree) test.showFree->SetShowFreeMode(0);
    }
}

TEST_F(BagDrawing, ChildrenAreDrawnBelowTheMatrixThatMovesThem)
{
    Zel4x4Matrix matrix;
    bag.SetMatrix(matrix); // an identity moves nothing
    RecordingRender render = MakeRender(RecordingRender::Matrices | RecordingRender::Inside);
    top.Draw(render, 0);
    EXPECT_EQ(render.Take(), "inside0 drawn inside0 drawn drawn inside0 drawn inside0");

    matrix.SetTranslation(ZelMathVectorf(5, 0, 0));
    bag.SetMatrix(matrix);
    render.GetAnswers().isInside = true;
    top.Draw(render, 0);
    EXPECT_EQ(render.Take(),
              "inside1 drawnInside inside1 matrix( drawnInside drawnInside ) inside1 drawnInside inside0");

    render.GetAnswers().hasMatrices = false;
    top.Draw(render, 0);
    EXPECT_EQ(render.Take(), "inside1 drawnInside inside1 matrix( inside1 drawnInside inside0");
}

TEST_F(BagDrawing, WhatTheRenderRefusesIsNotEntered)
{
    RecordingRender render = MakeRender();
    render.GetAnswers().acceptsRep = [&](ZelRep& rep) { return &rep != &bag; };
    top.Draw(render, 0);
    EXPECT_EQ(render.Take(), "top{ a{ drawn } bag!{ } d{ drawn } }");

    render.GetAnswers().acceptsRep = nullptr;
    render.GetAnswers().isTooSmall = true;
    top.Draw(render, 0);
    EXPECT_EQ(render.Take(), "top{ }");
}

template<class Rep> struct Lamp : Rep {
    int IsOkToDraw(ZelRender&, int) override { return isOn; }
    void DrawShading(ZelRender&, int) override { ++drawn; }
    int isOn = 1, drawn = 0;
};

TEST_F(BagDrawing, EachWalkAsksWhatSaysItselfWhetherItIsDrawn)
{
    Lamp<Leaf> leaf;
    Lamp<Zel3DBagRep> room;
    ZelRepRender render(support);
    render.SetViewModeWord(ZelViewDefault | ZelViewMaterials);
    for (const int isOn : {1, 0, 1}) {
        leaf.isOn = room.isOn = isOn;
        leaf.drawn = room.drawn = 0;
        leaf.Draw(render, 1);
        room.Draw(render, 1);
        EXPECT_EQ(leaf.drawn, isOn);
        EXPECT_EQ(room.drawn, isOn);
    }
}

TEST_F(BagDrawing, APathDrawsItsLastRepInTheBracketsOfTheRepsAbove)
{
    top.SetInheritanceMode(ZelInheritThickness);
    bag.SetHighlightMode(1, 0);
    ZelRepPath toC, toBag, toNowhere, toLevels;
    auto* dying = new Leaf;
    bag.AddChild(*dying);
    for (ZelRepPath* path : {&toC, &toBag, &toNowhere}) {
        path->AddRep(&top, 0);
        path->AddRep(&bag, 0);
    }
    toC.AddRep(&c, 0);
    toNowhere.AddRep(dying, 0);
    dying->Destroy();
    Zel3DLodRep levels; // which it owns
    levels.AddLod(new Leaf, 0.1f);
    levels.AddLod(new Leaf, 1);
    top.AddChild(levels);
    toLevels.AddRep(&top, 0);
    toLevels.AddRep(&levels, 0);

    const struct {
        ZelRepPath& path;
        const char* record;
    } cases[] = {
        {toC, "inherit:0x10 inherit:0x1 c{ drawn } inherit:0x2 inherit:0x20"},
        {toBag, "inherit:0x10 inherit:0x1 b{ drawn } c{ drawn } inherit:0x2 inherit:0x20"},
        {toNowhere, "inherit:0x10 inherit:0x1 inherit:0x2 inherit:0x20"}, // and not the whole bag
        {toLevels, "inherit:0x10 coarse{ drawn } inherit:0x20"},
    };
    for (const auto& test : cases) {
        RecordingRender render = MakeRender(RecordingRender::Reps | RecordingRender::Brackets);
        render.Name(levels.GetLod(1), "coarse");
        render.GetAnswers().levelOfDetail = 1;
        test.path.InitToTopRep();
        test.path.NextChildRep()->DrawPath(render, 0, test.path);
        EXPECT_EQ(render.Take(), test.record);
    }
}
}

// Small scenes, recorded by a culling walk and replayed: what reaches a driver, in which order and colour.
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDLPool.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

namespace {
constexpr float triangle[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
constexpr float normal[] = {0, 0, 1};
constexpr int indices[] = {0, 3, 6};

// Draws one line or face.
class Part : public Zel3DRep {
public:
    explicit Part(ZelGeometryKind kind, float x = 0) : m_line(triangle, 3, 1, 1)
    {
        EditAttributes().SetGeometryKind(kind);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(x, 0, 0), 2, 0);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (!OkToDraw(render, inside)) return;
        if (GetGraphicAttributes().GetGeometryKind() >= ZelKindSkin)
            m_face.Draw(render);
        else
            m_line.Draw(render);
    }

private:
    Zel3DLineGP m_line;
    Zel3DPlanarFaceGP m_face{triangle, 9, normal, indices, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1};
};

// Stands for a graphics driver. A word for each call; the place is the translation that is in force.
class LoggingDriver : public ZelDrawRender {
public:
    using ZelDrawRender::ZelDrawRender;
    std::string log;
    bool isTimeOverAtLights = false;

    void SetColor(float r, float g, float b, float a) override
    {
        const auto digit = [](float v) { return char('0' + int(std::lround(v * 9))); };
        m_now = {digit(r), digit(g), digit(b), digit(a)};
    }
    void SetLineAttributes(const int& thickness, const int& type) override
    {
        m_lines = thickness || type > 1 ? "/" + std::to_string(thickness) + "-" + std::to_string(type) : "";
    }
    using ZelDrawRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
    {
        m_places.push_back(m_places.back() + int(matrix.m[3][0]));
        return this;
    }
    void PopMatrix(ZelRender*) override { m_places.pop_back(); }
    void BeginDrawDL(ZelVizElementType type) override { m_type = type; }
    void EndDrawDL(ZelVizElementType) override { EXPECT_EQ(m_places.size(), 1u) << "list " << m_type; }
    void Draw3DLine(Zel3DLineGP&) override { Note("line"); }
    void Draw3DPlanarFace(Zel3DPlanarFaceGP&) override { Note("face"); }
    void DrawLightSource(Zel3DLightSourceGP&) override
    {
        Note("light");
        if (isTimeOverAtLights) GetSupport()->Interrupt();
    }
    void DrawClippingPlanes(float*) override { log += "planes( "; }
    void DrawClippingPlanesPass2(float*) override { log += ")( "; }
    void EndDrawClippingPlanes(float*) override { log += ") "; }
    void SetAlphaTransparency(int on) override { log += on ? "dialog( " : ") "; }

private:
    void Note(const char* what)
    {
        log += std::to_string(m_type) + ":" + what;
        if (m_places.back()) log += "@" + std::to_string(m_places.back());
        log += "#" + m_now + m_lines + " ";
    }
    std::string m_now = "0000", m_lines;
    std::vector<int> m_places{0};
    int m_type = 0;
};

class DisplayListTest : public testing::Test {
protected:
    DisplayListTest()
        : viewpoint(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0),
                                       1, 1000, ZelPerspective, 50))
    {
        viewpoint->SetAngle(45);
        viewpoint->SetMainViewpoint(1);
        support.AddViewpoint(viewpoint, 1);
    }
    ~DisplayListTest() override
    {
        support.RemoveViewpoint(viewpoint);
        viewpoint->Release();
    }
    std::string Draw(bool isTimeOverAtLights = false)
    {
        const std::unique_ptr<ZelCullingRender> culling(support.CreateCullingRender());
        support.DrawWithRender(*culling, support.GetViewpoints());
        LoggingDriver driver(support);
        driver.isTimeOverAtLights = isTimeOverAtLights;
        support.DrawWithRender(driver, support.GetViewpoints());
        viewpoint->ResetFilledDisplayLists();
        if (!driver.log.empty()) driver.log.pop_back();
        return driver.log;
    }
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)};
    Zel3DViewpoint* viewpoint;
};

TEST_F(DisplayListTest, ElementsAreSortedByHowTheyMustBeDrawn)
{
    Part edge(ZelKindEdge), skin(ZelKindSkin), volume(ZelKindVolume), glass(ZelKindVolume), plain(ZelKindNone);
    edge.SetColorRGBA(0, 0, 0, 255);
    skin.SetColorRGBA(255, 0, 0, 255);
    volume.SetColorRGBA(0, 255, 0, 255);
    glass.SetColorRGBA(0, 0, 255, 255);
    glass.SetTransparentMode(1);
    plain.SetColorRGBA(255, 255, 0, 255);
    for (Part* part : {&edge, &skin, &glass, &plain, &volume}) viewpoint->AddRep(part);
    const char* const expected = "3:face#0909 4:face#9009 5:face#0096 6:line#0009 26:line#9909";
    EXPECT_EQ(Draw(), expected);
    EXPECT_EQ(Draw(), expected) << "with display lists that were in use before";
    viewpoint->AddFurtiveRep(&edge);
    EXPECT_EQ(Draw(), std::string(expected) + " 44:line#0009");
}

TEST_F(DisplayListTest, MatricesAreReplayedWhereSomethingIsDrawn)
{
    const auto at = [](float x) { return Zel4x4Matrix(ZelMathVectorf(x, 0, 0)); };
    Zel3DBagRep outer, inner, empty, far;
    Part a(ZelKindVolume), b(ZelKindEdge), c(ZelKindVolume);
    outer.SetMatrix(at(2));
    inner.SetMatrix(at(3));
    empty.SetMatrix(at(4));
    far.SetMatrix(at(10000));
    for (Part* part : {&a, &b, &c}) part->SetColorRGBA(255, 255, 255, 255);
    inner.AddChild(a);
    inner.AddChild(b);
    far.AddChild(a);
    outer.AddChild(inner);
    outer.AddChild(empty);
    outer.AddChild(far);
    outer.AddChild(c);
    viewpoint->AddRep(&outer);
    viewpoint->AddRep(&c);
    EXPECT_EQ(Draw(), "3:face@5#9999 3:face@2#9999 3:face#9999 6:line@5#9999");
}

TEST_F(DisplayListTest, ForcedColorsHoldBelowTheRepThatForcesThem)
{
    Zel3DBagRep red, blue;
    Part a(ZelKindVolume), b(ZelKindVolume), c(ZelKindVolume);
    a.SetColorRGBA(0, 255, 0, 255);
    b.SetColorRGBA(0, 255, 0, 255);
    c.SetColorRGBA(0, 255, 0, 255);
    red.SetColorRGBA(255, 0, 0, 255);
    red.SetInheritanceMode(ZelInheritColor);
    blue.SetColorRGBA(0, 0, 255, 255);
    blue.SetInheritanceMode(ZelInheritColor); // already forced further out
    blue.AddChild(b);
    red.AddChild(a);
    red.AddChild(blue);
    viewpoint->AddRep(&red);
    viewpoint->AddRep(&c);
    EXPECT_EQ(Draw(), "3:face#9009 3:face#9009 3:face#0909");

    c.SetHighlightMode(1, 0);
    float r, g, b2;
    support.GetColorMap()->GetColor(ZelColorHighlight, &r, &g, &b2);
    const std::string drawn = Draw();
    EXPECT_NE(drawn.find("3:face#9009 3:face#9009 "), std::string::npos) << drawn;
    EXPECT_EQ(drawn.find("0909"), std::string::npos) << "a highlighted part in its own colour: " << drawn;
}

TEST_F(DisplayListTest, PartsLookTheSameBehindAnyOther)
{
    struct {
        const char* name;
        unsigned int inheritance;
        bool highlighted, dimmed;
        const char* first; // how the part before it looks
    } cases[] = {
        {"plain", 0, 0, 0, "6:line#9004/3-4"},
        {"own colour", ZelInheritOwnColor, 0, 0, "6:line#9004/3-4"},
        {"forced colour", ZelInheritColor, 0, 0, "6:line#9004/3-4"},
        {"separate colour", ZelInheritSeparateColor, 0, 0, "6:line#0009/3-4"},
        {"forced lines", ZelInheritThickness | ZelInheritLineType, 0, 0, "6:line#9004/3-4"},
        {"forced transparency", ZelInheritTransparency, 0, 0, "6:line#9004/3-4"},
        {"the end of a bracket", ZelEndSuppression, 0, 0, "6:line#9004/3-4"},
        {"highlight", 0, 1, 0, "6:line#HHH9/3-4"},
        {"dimmed", 0, 0, 1, "6:line#LLL4/3-4"},
        {"both", 0, 1, 1, "6:line#HHH9/3-4"},
    };
    const auto name = [&](const char* letters, int index) {
        float rgb[3];
        support.GetColorMap()->GetColor(index, rgb, rgb + 1, rgb + 2);
        std::string digits;
        for (const float channel : rgb) digits += char('0' + int(std::lround(channel * 9)));
        return std::pair(std::string(letters), digits);
    };
    const std::pair<std::string, std::string> names[] = {name("HHH", ZelColorHighlight), name("LLL", ZelColorLowlight)};
    for (const auto& test : cases) {
        Part first(ZelKindEdge), second(ZelKindEdge);
        first.SetColorRGBA(255, 0, 0, 114);
        first.SetThickness(3);
        first.SetLineType(4);
        first.SetInheritanceMode(test.inheritance);
        first.SetHighlightMode(test.highlighted, 0);
        first.SetLowlightMode(test.dimmed);
        second.SetColorRGBA(0, 255, 0, 255);
        // Highlighted again: an equal look must not count as the one that is in force.
        for (const bool highlighted : {false, true}) {
            second.SetHighlightMode(highlighted, 0);
            viewpoint->AddRep(&first);
            viewpoint->AddRep(&second);
            std::string expected = std::string(test.first) + (highlighted ? " 6:line#HHH9" : " 6:line#0909");
            for (const auto& [letters, digits] : names)
                for (size_t i; (i = expected.find(letters)) != expected.npos;) expected.replace(i, 3, digits);
            EXPECT_EQ(Draw(), expected) << test.name;
            viewpoint->RemoveRep(&first);
            viewpoint->RemoveRep(&second);
        }
    }
}

// A bag that cuts what lies below it.
class CutBag : public Zel3DBagRep {
public:
    void Draw(ZelRender& render, int inside) override
    {
        auto& culling = static_cast<ZelRepRender&>(render);
        ZelClippingPlaneRecord planes{1, {}, {{0, 0, 1}}, {}, {}};
        culling.AddClippingPlanes(reinterpret_cast<float*>(&planes));
        Zel3DBagRep::Draw(render, inside);
        culling.RemoveClippingPlanes(reinterpret_cast<float*>(&planes));
    }
};

TEST_F(DisplayListTest, WhatPlanesCutIsDrawnTwiceInTheSameColors)
{
    CutBag cut;
    Zel3DBagRep moved;
    Part a(ZelKindVolume), b(ZelKindVolume), c(ZelKindVolume);
    a.SetColorRGBA(255, 0, 0, 255);
    b.SetColorRGBA(0, 255, 0, 255);
    c.SetColorRGBA(0, 255, 0, 255);
    moved.SetMatrix(Zel4x4Matrix(ZelMathVectorf(2, 0, 0)));
    moved.AddChild(b);
    cut.AddChild(a);
    cut.AddChild(moved);
    viewpoint->AddRep(&a);
    viewpoint->AddRep(&cut);
    viewpoint->AddRep(&c);
    EXPECT_EQ(Draw(), "3:face#9009 planes( 3:face#9009 3:face@2#0909 )( 3:face#9009 3:face@2#0909 ) 3:face#0909");
}

TEST_F(DisplayListTest, LightsComeFirstAndDialogsLast)
{
    class Lamp : public Zel3DRep {
    public:
        Lamp() { m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0); }
        void DrawShading(ZelRender& render, int) override { m_light.Draw(render); }

    private:
        Zel3DLightSourceGP m_light;
    } lamp;
    Zel3DBagRep car;
    Part part(ZelKindVolume), panel(ZelKindVolume);
    car.SetMatrix(Zel4x4Matrix(ZelMathVectorf(7, 0, 0)));
    car.AddChild(part);
    car.AddChild(lamp);
    viewpoint->AddRep(&car);
    viewpoint->SetAddToDialogFlag(1);
    viewpoint->AddRep(&panel);
    viewpoint->SetAddToDialogFlag(0);
    const std::string drawn = Draw();
    EXPECT_EQ(drawn.find("2:light@7"), 0u) << drawn;
    EXPECT_NE(drawn.find("3:face@7"), std::string::npos) << drawn;
    EXPECT_NE(drawn.find("dialog( 3:face"), std::string::npos) << drawn;

    support.SetMotion(1); // the driver checks that matrices are balanced
    EXPECT_EQ(Draw(true).find("face"), std::string::npos);
    EXPECT_EQ(Draw(), drawn) << "a view that begins when the time is over would stay empty";

    Part mark(ZelKindVolume);
    viewpoint->AddFurtiveRep(&mark);
    EXPECT_NE(Draw(true).find("face"), std::string::npos) << "marks over the scene stay";
}

TEST_F(DisplayListTest, PoolsGiveEachContentItsOwnLists)
{
    ZelDLPool* const pool = new ZelDLPool;
    EXPECT_EQ(pool->GetDL(0, 0), nullptr);
    ZelPooledDisplayList *scene = pool->GetDL(1, 0), *later = pool->GetDL(1, 0), *furtive = pool->GetDL(1, 1);
    pool->ReleaseDL(furtive);
    pool->ReleaseDL(later);
    pool->ReleaseDL(scene);
    pool->ReleaseDL(scene);
    EXPECT_EQ(pool->GetDL(1, 0), scene) << "the first walk of a frame always gets the same one";
    EXPECT_EQ(pool->GetDL(1, 0), later);
    EXPECT_EQ(pool->GetDL(1, 0), furtive);
    EXPECT_EQ(pool->GetDL(0, 0), nullptr);
    pool->ReleaseDL(scene);
    pool->ReleaseDL(later);
    pool->Release();
    EXPECT_EQ(furtive->GetPool(), nullptr) << "a list in use is its holder's now";
    delete furtive;
}
}

// Boxes and spheres of reps, in a process without a window.
#include "kernel/core/ZelOwned.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

namespace {
struct Box {
    ZelMathPointf min, max;
};

// What the samples have of a size in the model; those that aren't here have none, or only one on the screen.
const struct {
    const char* classNames;
    Box box;
} boxes[] = {
    {"Zel3DBagRep Zel3DSemanticBagRep Zel3DFilterBagRep Zel3DBagRepWithToleranceScale ZelSorted3DBagRep "
     "Zel3DFilterBagRepWithToleranceScale Zel3DBagRepWithBox ZelWQSRep ",
     {{1, 2, 3}, {2, 4, 6}}},
    {"ZelSurfacicRep ZelVizSurfacicRepProxy ZelMonoWireRep ZelVizMonoWireRep Zel3DCloudOfPointsRep Zel3DMirrorRep ",
     {{0, 0, 0}, {2, 4, 0}}},
    {"Zel3DCustomRep ", {{0, 0, 0}, {2, 4, 0}}},
    {"Zel3DRep Zel3DLineRep ", {{0, 0, 0}, {1, 2, 3}}},
    {"Zel3DPointRep Zel3DLodRep Zel3DAxisSystemRep ", {{1, 2, 3}, {1, 2, 3}}},
    {"ZelVizVoxelRep ", {{-3, -2, -1}, {1, 4, 7}}},
    {"Zel3DBoundingBoxRep ", {{-3, -2, -1}, {5, 6, 7}}},
    {"Zel3DCylinderRep ", {{-2, -1.96116f, -0.392232f}, {2, 2.96116f, 5.392232f}}},
    {"Zel3DCurvedPipeRep ", {{0, -1, -1}, {2, 1, 1}}},
    {"ZelVizUV3DRep ", {{-1, -1, -1.5f}, {1, 1, 1.5f}}},
    {"Zel3DArcCircleRep ", {{1 + 2 * std::cos(3.0f), 2, 3}, {3, 4, 3}}},
    {"Zel3DArcEllipseRep ", {{1 + 2 * std::cos(3.0f), 2, 3}, {3, 3, 3}}},
};

const Box* FindBox(const SampleRep& sample, Zel3DRep& rep)
{
    const bool isEmpty = rep.GetBoundingElement().GetState() == ZelBoundingElement::Empty;
    if (isEmpty && sample.className == std::string_view("ZelSurfacicRep")) return nullptr; // one of them
    for (const auto& known : boxes)
        if (std::string_view(known.classNames).find(sample.className + std::string(" ")) != std::string_view::npos)
            return &known.box;
    return nullptr;
}

void ExpectNear(const ZelMathPointf& point, const ZelMathPointf& expected)
{
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(point.Data()[i], expected.Data()[i], 1e-5f * (1 + std::abs(expected.Data()[i])));
}

// Former versions gave them those of a whole turn, and files don't keep a fixed size on the screen.
TEST(Bounds, OfArcsFromFilesFitTheArc)
{
    const float centre[] = {0, 0};
    auto* const flat = new Zel2DArcCircleRep(centre, 1000, 0, 0.1f, 0, 0);
    flat->SetBoundingElement({-1000, 1000, -1000, 1000});
    auto* const deep = new Zel3DArcCircleRep({0, 0, 0}, {0, 0, 1}, 1000, {1, 0, 0}, 0, 0.1f, 0);
    deep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 1000, 0));
    auto* const fixed = new Zel3DArcCircleRep({0, 0, 0}, {0, 0, 1}, 1000, {1, 0, 0}, 0, 0.1f, 0);
    fixed->FixArc(1);
    auto* const drawing = new Zel2DBagRep;
    drawing->AddChild(*flat);
    Zel3DRep* const reps[] = {deep, fixed,
                              new Zel2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed)};
    for (Zel3DRep* const rep : reps) {
        auto* const scene = new Zel3DBagRep;
        scene->AddChild(*rep);
        char* buffer = nullptr;
        int size = 0;
        ASSERT_EQ(ZelWriteWqs(scene, buffer, size), 0);
        scene->Destroy();
        auto* const read = static_cast<Zel3DRep*>(ZelReadWqs(buffer, size));
        std::free(buffer);
        ASSERT_TRUE(read);
        EXPECT_NEAR(read->GetBoundingElement().radius, 80, 30) << (rep == deep);
        read->Destroy();
    }
}

// Former versions kept them when a solid grew.
TEST(Bounds, OfSolidsInOldFilesHoldAllFaces)
{
    const TemporaryFolder folder;
    const std::string name = folder / "scene";
    for (const bool isLight : {false, true})
        for (const float stored : {1.f, 500.f}) { // the other one was given
            const ZelOwned<Zel3DBagRep> scene(new Zel3DBagRep);
            auto* const solid = new ZelSurfacicRep;
            scene->AddChild(*solid);
            constexpr float corners[] = {0, 0, 0, 100, 0, 0, 0, 100, 0};
            constexpr int triangle[] = {0, 3, 6};
            solid->AddGeomFace(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                               nullptr, nullptr, 0, ZelCopyVertices, nullptr),
                               new ZelGraphicAttributeSet);
            solid->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, stored, 0));
            ASSERT_EQ(ZelWriteWqs(scene.get(), name.c_str()), 0);
            ZelSetLightSceneGraph(isLight);
            const ZelOwned<ZelRep> read(ZelReadWqs(name.c_str(), ZelSettingWqs()));
            ZelSetLightSceneGraph(0);
            ASSERT_TRUE(read);
            EXPECT_NEAR(static_cast<Zel3DRep*>((*read->GetChildren())[0])->GetBoundingElement().radius,
                        stored > 100 ? stored : 71, 1)
                << isLight;
        }
}

// The box and the sphere of this face reach farther than its corners.
TEST(Bounds, OfSolidsInFilesStayAsTightAsTheyWereGiven)
{
    const TemporaryFolder folder;
    const std::string name = folder / "scene";
    const ZelOwned<Zel3DBagRep> scene(new Zel3DBagRep);
    auto* const solid = new ZelSurfacicRep;
    scene->AddChild(*solid);
    constexpr float corners[] = {100, 0, 0, -50, 86.6f, 0, -50, -86.6f, 0};
    constexpr int triangle[] = {0, 3, 6};
    solid->AddGeomFace(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, ZelCopyVertices, nullptr),
                       new ZelGraphicAttributeSet);
    for (const float given : {100.f, 120.f}) {
        solid->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, given, 0));
        ASSERT_EQ(ZelWriteWqs(scene.get(), name.c_str()), 0);
        for (const bool isLight : {false, true}) {
            ZelSetLightSceneGraph(isLight);
            const ZelOwned<ZelRep> read(ZelReadWqs(name.c_str(), ZelSettingWqs()));
            ZelSetLightSceneGraph(0);
            ASSERT_TRUE(read);
            auto* const part = static_cast<Zel3DRep*>((*read->GetChildren())[0]);
            EXPECT_EQ(part->GetBoundingElement().radius, given) << isLight;
        }
    }
}

TEST(Bounds, HoldAllOfEachRepWhereverItStands)
{
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    // Turned by right angles and stretched, so that boxes stay boxes; in millimetres, metres and far away.
    const Zel4x4Matrix places[] = {{},
                                   {{0, 2, 0}, {-3, 0, 0}, {0, 0, 0.5f}, {7, 8, 9}},
                                   {{0, 0, 1000}, {0, 1000, 0}, {-1000, 0, 0}, {0, 0, 0}},
                                   {{0.001f, 0, 0}, {0, 0.001f, 0}, {0, 0, 0.001f}, {0, 0, 0}},
                                   {{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {20000, -30000, 40000}}};
    for (const SampleRep& sample : GetSampleReps())
        for (const Zel4x4Matrix& place : places) {
            SCOPED_TRACE(sample.className);
            auto* const rep = static_cast<Zel3DRep*>(sample.make());
            if (!rep->IsA3DRep()) {
                rep->Destroy();
                break;
            }
            auto *const outer = new Zel3DBagRep, *const bag = new Zel3DBagRep;
            outer->SetMatrix(place);
            bag->SetMatrix({{3, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}});
            outer->AddChild(*bag);
            bag->AddChild(*rep);

            ZelMathPointf min, max;
            const Box* const expected = FindBox(sample, *rep);
            EXPECT_EQ(ComputeBoundingBoxFromRep(support, *outer, min, max), expected ? S_OK : E_FAIL);
            if (expected) {
                const Zel4x4Matrix whole = *bag->GetMatrix() * place;
                const ZelMathPointf a = whole * expected->min, b = whole * expected->max;
                ExpectNear(min, {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)});
                ExpectNear(max, {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)});
            }
            const Zel3DBoundingSphere& sphere = outer->GetBoundingElement();
            if (expected && sphere.IsFinite())
                for (int i = 0; i < 3; ++i) {
                    const float c = sphere.center.Data()[i], r = sphere.radius * 1.0001f + 1e-6f * std::abs(c);
                    EXPECT_GE(min.Data()[i], c - r);
                    EXPECT_LE(max.Data()[i], c + r);
                }
            outer->Destroy();
        }
}
}

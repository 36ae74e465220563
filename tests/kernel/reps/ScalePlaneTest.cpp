#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DScalePlaneRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
// The lines of each kind (across light and heavy, up light and heavy), then the number of labels.
std::string Count(Zel3DScalePlaneRep& plane)
{
    auto* grid = static_cast<Zel3DCustomRep*>((*plane.GetChildren())[1]);
    std::string counts;
    int labels = 0;
    for (int i = 0; i < grid->GetGPSize(); ++i) {
        ZelGraphicPrimitive* gp = grid->GetGP(i);
        EXPECT_FALSE(grid->GetAttribut(i)->IsPickable());
        if (gp->IsAKindOf(Zel3DLineGP::MetaObject()))
            counts += std::to_string(static_cast<Zel3DLineGP*>(gp)->GetNumberOfPoints() / 2) + " ";
        else
            ++labels;
    }
    return counts + std::to_string(labels);
}

TEST(ScalePlane, StepsDivideBothSides)
{
    const struct {
        float width, height, widthStep, heightStep;
        const char* counts;
    } cases[] = {
        {0, -1, 0, 0, "16 5 8 3 30"}, // 200 by 100 in steps of 10
        {205, 100, 10, 50, "16 5 2 1 22"},
        {5, 100, 10, 10, "8 3 10"},
        {5, 5, 10, 10, "0"},
        {100, 10, 1e-9f, 10, "800 201 1 1 1001"}, // a step that would never end
    };
    for (const auto& test : cases) {
        auto* plane = new Zel3DScalePlaneRep(1, test.width, test.height, test.widthStep, test.heightStep);
        EXPECT_EQ(Count(*plane), test.counts);
        plane->Destroy();
    }
}

TEST(ScalePlane, FacesTheEyeWhereTheScaleHolds)
{
    const ZelSupport support(200, 100, reinterpret_cast<void*>(-1)); // no display
    auto* plane = new Zel3DScalePlaneRep(2, 0, 0, 0, 0);
    class PlacingRender : public RecordingRender {
    public:
        explicit PlacingRender(const ZelSupport& support) : RecordingRender(support, Primitives, ZelViewDefault) {}
        using RecordingRender::PushMatrix;
        ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
        {
            ZelMathVectorf x, y;
            matrix.GetComponents(x, y, normal, place);
            return RecordingRender::PushMatrix(matrix);
        }
        ZelMathVectorf normal;
        ZelMathPointf place;
    } render(support);

    for (const ZelProjectionType type : {ZelPerspective, ZelParallel}) {
        auto* viewpoint = new Zel3DViewpoint(ZelMathPointf(10, 20, 50), ZelMathDirectionf(0, 0, -1),
                                             ZelMathDirectionf(0, 1, 0), 1, 1000, type, 30);
        render.BeginDraw(*viewpoint);
        plane->Draw(render, 0);
        EXPECT_EQ(render.normal, ZelMathVectorf(0, 0, 1));
        const std::string drawn = render.Take();
        EXPECT_EQ(drawn.find("Zel3DPlanarFaceGP") != std::string::npos, type == ZelPerspective) << drawn;
        EXPECT_NE(drawn.find("Zel3DLineGP Zel3DLineGP Zel3DLineGP Zel3DLineGP"), std::string::npos) << drawn;
        if (type == ZelPerspective) // a millimetre of the screen shows half a unit of the model there
            EXPECT_NEAR(render.GetMMFromModelRatio(render.place), 0.5f, 1e-4);
        else
            EXPECT_EQ(render.place, ZelMathPointf(10, 20, 20));
        render.EndDraw(*viewpoint);
        viewpoint->Release();
    }
    plane->Destroy();
}
}

// Several 3D views over the whole picture
#include "FramesOfAScene.h"

#include <cstdlib>
#include <memory>

namespace {
class Layers : public FramesOfAScene {
protected:
    static constexpr Color Red{200, 0, 0}, Green{0, 200, 0}, Blue{0, 0, 200}, Nothing{0, 0, 0};
    Layers()
    {
        m_support->DisableLighting(1);
        m_viewpoint->AddRep(&scene);
    }
    ~Layers() override { m_viewpoint->RemoveRep(&scene); }

    // A view from the same place, with a plate that runs through the scene's
    struct Layer {
        Layer(ZelSupport& support, const Zel3DViewpoint& view, ZelVPPriority priority, const Color& color)
            : m_support(support), viewpoint(ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(view))),
              plate({0, 1, 0}, {2, 0, 2}, {0, 2, 0}, color)
        {
            viewpoint->SetPriority(priority);
            viewpoint->AddRep(&plate);
            m_support.AddViewpoint(viewpoint.Get(), 1);
        }
        ~Layer()
        {
            m_support.RemoveViewpoint(viewpoint.Get());
            viewpoint->RemoveRep(&plate);
        }
        ZelSupport& m_support;
        const ZelRef<Zel3DViewpoint> viewpoint;
        Plate plate;
    };
    Plate scene{{0, -1, 0}, {2, 0, -2}, {0, 2, 0}, Red};
};

TEST_F(Layers, CoverThoseOfLowerRank)
{
    auto top = std::make_unique<Layer>(*m_support, *m_viewpoint, ZelVPTop, Green);
    const Layer bottom(*m_support, *m_viewpoint, ZelVPBottom, Blue);
    for (int frame = 0; frame < 2; ++frame) {
        Draw();
        for (const float x : {-1.5f, 1.5f}) {
            EXPECT_EQ(At(x, 0.5f), Green) << x;
            EXPECT_EQ(At(x, -2), Red) << x;
        }
    }
    top = nullptr;
    Draw();
    for (const float x : {-1.5f, 1.5f}) {
        EXPECT_EQ(At(x, 0.5f), Red) << x;
        EXPECT_EQ(At(x, 2), Blue) << x;
    }
}

TEST_F(Layers, BelowTheSceneCoverThoseBeforeThem)
{
    const Layer first(*m_support, *m_viewpoint, ZelVPBottom, Blue),
        second(*m_support, *m_viewpoint, ZelVPBottom, Green);
    Draw();
    EXPECT_EQ(At(1.5f, 2), Green);
    EXPECT_EQ(At(1.5f, -2), Red);
}

// Depths that applications read are those of the scene, except where something lies over it.
TEST_F(Layers, LeaveTheDepthsOfTheSceneAsTheyAre)
{
    const auto read = [&] {
        Draw();
        const std::unique_ptr<float, decltype(&std::free)> depths(static_cast<float*>(m_support->ReadZBuffer(6)),
                                                                  &std::free);
        return depths.get()[(Height / 2 - 40) * Width + Width / 2];
    };
    const float alone = read();
    EXPECT_GT(alone, 0);
    EXPECT_LT(alone, 1);
    const Layer top(*m_support, *m_viewpoint, ZelVPTop, Green), bottom(*m_support, *m_viewpoint, ZelVPBottom, Blue);
    EXPECT_EQ(read(), alone);
}
}

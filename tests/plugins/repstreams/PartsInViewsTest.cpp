// Whatever a part is made of, it is hidden, found again, chosen and left out like all others.
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/plugins/repstreams/SampleReps.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string_view>
#include <vector>

namespace {
constexpr int Size = 160;
using Picture = std::vector<unsigned char>;

// The part stands in an assembly, beside a box.
class Scene {
public:
    explicit Scene(const SampleRep& sample)
    {
        ZelRep* const made = part = sample.make();
        Zel3DRep* in3D = nullptr;
        if (made->IsA3DRep()) {
            in3D = static_cast<Zel3DRep*>(made);
            if (!in3D->GetChildren() && in3D->GetBoundingElement().GetState() != ZelBoundingElement::Finite)
                in3D->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 30, 0));
        } else {
            auto* const drawing = new Zel2DBagRep;
            drawing->AddChild(*made);
            in3D = new Zel2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
        }
        place->AddChild(*in3D);
        assembly->AddChild(*place);
        place->SetMatrix({{4, 0, 0}, {0, 4, 0}, {0, 0, 4}, {0, 0, 0}});
        assembly->AddChild(*box);
        root->AddChild(*assembly);
        view->SetMainViewpoint(1);
        view->AddRep(root);
        const ZelMathDirectionf sight(-0.3f, 0.4f, -0.8f);
        view->Set(ZelMathPointf(1, 1, 1) - 100.f * sight, sight, {0, 1, 0});
        view->SetAngle(10);
        support->SetBackgroundColor(0.2f, 0.3f, 0.4f);
        support->SetViewMode(ZelViewMaterials, 1);
        support->AddViewpoint(view, 1);
    }
    ~Scene()
    {
        support->RemoveViewpoint(view);
        if (light) light->Destroy();
        root->Destroy();
        view->Release();
    }
    void SwitchLayerOff()
    {
        constexpr int layer = 5;
        unsigned char visible[1024];
        std::ranges::fill(visible, 1);
        visible[layer] = 0;
        root->AddFilter(ZelRef<ZelVisLayerFilter>::Take(ZelVisLayerFilter::Create(visible, ZelVisFilterReplace)).Get());
        part->SetLayerNumber(layer);
    }
    void LightUp(std::initializer_list<Zel3DRep*> reps)
    {
        const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath(view));
        for (ZelRep* const rep : reps) path->AddRep(rep, 1);
        light = new ZelVizBasePathElementRep(path.Get(), 1);
        light->SetHighlightMode(1, 1);
        view->AddRepForHighlight(light);
    }
    Picture Draw()
    {
        support->Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(support->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * Size * Size};
    }

    Zel3DFilterBagRep* const root = new Zel3DFilterBagRep;
    Zel3DBagRep *const assembly = new Zel3DBagRep, *const place = new Zel3DBagRep; // of the part
    Zel3DRep* const box = new Zel3DCuboidRep({-12, -12, 0}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, ZelColorGreen);
    ZelRep* part = nullptr;
    Zel3DViewpoint* const view = new Zel3DViewpoint;
    ZelSupport* const support = [] {
        static const ZelRef<ZelSupport> s_support = CreatePictureSupport(Size, Size);
        return s_support.Get();
    }();
    ZelVizBasePathElementRep* light = nullptr;
};

int CountDifferent(const Picture& a, const Picture& b)
{
    int count = 0;
    for (size_t i = 0; i < a.size(); i += 4)
        count += std::abs(a[i] - b[i]) + std::abs(a[i + 1] - b[i + 1]) + std::abs(a[i + 2] - b[i + 2]) > 12;
    return count;
}

template<class Change> Picture DrawAfter(const SampleRep& sample, const Change& change)
{
    Scene scene(sample);
    change(scene);
    return scene.Draw();
}

bool HasFaces(std::string_view name)
{
    constexpr std::string_view names[] = {"ZelSurfacicRep",   "ZelVizSurfacicRepProxy", "ZelVizUV3DRep", "Zel3DRep",
                                          "Zel3DCylinderRep", "Zel3DCurvedPipeRep",     "Zel3DMirrorRep"};
    return std::ranges::find(names, name) != std::end(names);
}

TEST(PartsInViews, AreHiddenFoundAndChosenWhateverTheyAreMadeOf)
{
    for (const SampleRep& sample : GetSampleReps()) {
        if (sample.className == std::string_view("Zel3DLightSourceRep")) continue;
        SCOPED_TRACE(sample.className);
        const auto chooseAll = [](Scene& scene) { scene.LightUp({scene.root, scene.assembly}); };
        const auto showHidden = [](Scene& scene) { scene.view->SetShowSpace(0); };

        const Picture others = DrawAfter(sample, [&](Scene& scene) {
            scene.assembly->RemoveChild(*scene.place);
            scene.place->Destroy();
            chooseAll(scene);
        });
        EXPECT_EQ(CountDifferent(others, DrawAfter(sample,
                                                   [&](Scene& scene) {
                                                       scene.part->SetShowMode(1, 0);
                                                       chooseAll(scene);
                                                   })),
                  0)
            << "hidden, and its assembly is chosen";
        if (std::unique_ptr<ZelRep, void (*)(ZelRep*)>(sample.make(), [](ZelRep* rep) { rep->Destroy(); })->IsA3DRep())
            EXPECT_EQ(CountDifferent(others, DrawAfter(sample,
                                                       [&](Scene& scene) {
                                                           scene.SwitchLayerOff();
                                                           chooseAll(scene);
                                                       })),
                      0)
                << "its layer is off, and its assembly is chosen";

        const Picture alone = DrawAfter(sample, [](Scene& scene) { scene.box->SetShowMode(1, 0); });
        for (const bool isPart : {true, false})
            EXPECT_EQ(CountDifferent(alone, DrawAfter(sample,
                                                      [&](Scene& scene) {
                                                          (isPart ? scene.part : scene.place)->SetShowMode(1, 0);
                                                          showHidden(scene);
                                                      })),
                      0)
                << "among the hidden parts, hidden itself: " << isPart;
        const Picture nothing = DrawAfter(sample, showHidden);
        EXPECT_EQ(CountDifferent(nothing, DrawAfter(sample,
                                                    [&](Scene& scene) {
                                                        chooseAll(scene);
                                                        showHidden(scene);
                                                    })),
                  0)
            << "chosen among the shown ones, and the view shows hidden ones";

        const int seen = CountDifferent(alone, nothing);
        const Picture chosen = DrawAfter(sample, [](Scene& scene) {
            scene.box->SetShowMode(1, 0);
            scene.LightUp({scene.root, scene.assembly, scene.place});
        });
        if (seen > 0 && HasFaces(sample.className)) {
            EXPECT_GT(CountDifferent(alone, chosen), 0);
            EXPECT_LT(CountDifferent(alone, chosen), seen / 2) << "its faces keep their shading";
        }
    }
}
}

// What changes while a scene is shown, shows at once: in its shadows, on the ground and in mirrors, too.
#include "kernel/core/ZelInheritance.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/monkey/Scene.h"
#include "tests/plugins/opengl/Pictures.h"

#include <algorithm>

namespace {
struct World {
    explicit World(const Scene& scene) : stage(scene), changed(scene, stage, stage.GetSupport())
    {
        for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&lamp, &wall}) stage.viewpoint->AddRep(rep);
        if (scene.seed % 2) stage.viewpoint->Set({0, 30, 40}, {0, -0.6f, -0.8f}, {0, 0.8f, -0.6f}); // from above
        stage.root->AddFilter(layers.Get());
        stage.GetSupport().SetShadowingLight(&lamp);
    }
    ~World()
    {
        stage.GetSupport().RemoveShadowingLight(&lamp);
        for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&lamp, &wall}) stage.viewpoint->RemoveRep(rep);
        for (size_t i = 0; i < stage.reps.size(); ++i) stage.places[i]->AddChild(*stage.reps[i]); // ends with its place
    }
    Picture DrawAnew(const Scene& scene)
    {
        const ZelRef<ZelSupport> support = CreatePictureSupport(Stage::Width, Stage::Height);
        stage.Show(*support);
        support->SetShadowingLight(&lamp);
        Picture picture;
        {
            const Changed same(scene, stage, *support, false);
            if (on) on(*support);
            picture = ::Draw(*support);
        }
        support->RemoveShadowingLight(&lamp);
        stage.Leave(*support);
        return picture;
    }

    // Of the support, for one picture
    using Setting = std::function<void(ZelSupport&)>;
    void Set(Setting change, Setting changeBack)
    {
        on = std::move(change);
        off = std::move(changeBack);
        on(stage.GetSupport());
    }
    void TakeBack()
    {
        if (off) off(stage.GetSupport());
        on = off = {};
    }

    Space stage;
    const Changed changed;
    Zel3DLightSourceRep lamp{ZelDirectionalLight, ZelLightInScene, {}, ZelMathDirectionf(0.2f, 0.3f, 1), 30};
    Zel3DCuboidRep wall{{-12, -12, -10}, {24, 0, 0}, {0, 24, 0}, {0, 0, 0.3f}, 30};
    std::array<unsigned char, 1024> visible = [] {
        std::array<unsigned char, 1024> all;
        all.fill(1);
        return all;
    }();
    const ZelRef<ZelVisLayerFilter> layers =
        ZelRef<ZelVisLayerFilter>::Take(ZelVisLayerFilter::Create(visible.data(), ZelVisFilterUnite));
    Setting on, off;
};

struct Event {
    const char* name;
    void (*happen)(World& world, Zel3DRep& rep, Zel3DFilterBagRep& place, std::mt19937& random);
};
using Rep = Zel3DRep;
using Place = Zel3DFilterBagRep;
using Random = std::mt19937;

ZelGraphicMaterial* MakeMaterial(Random& random)
{
    const float color[] = {0.2f, 0.9f, 0.4f};
    return new ZelGraphicMaterial(color, color, color, 0.5f, 1, 1, 1, random() % 2 ? 0.6f : 0, 0);
}

const Event events[] = {
    {"an attribute",
     [](World&, Rep& rep, Place&, Random& random) {
         choices.seed(unsigned(random()));
         ChangeAttributes(rep);
     }},
    {"an attribute of a bag",
     [](World&, Rep&, Place& place, Random& random) {
         choices.seed(unsigned(random()));
         ChangeAttributes(place);
     }},
    {"all attributes",
     [](World&, Rep& rep, Place&, Random& random) {
         ZelGraphicAttributeSet look = rep.GetGraphicAttributes();
         look.SetTransparentMode(random() % 2);
         look.SetColorRGBA(200, 90, 60, 100);
         rep.SetGraphicAttributes(look);
     }},
    {"material",
     [](World&, Rep& rep, Place& place, Random& random) {
         Rep& changed = random() % 2 ? rep : place;
         changed.SetGraphicMaterial(MakeMaterial(random));
         changed.SetMaterialInheritance(int(random() % 3));
     }},
    {"transparency of a material",
     [](World&, Rep& rep, Place& place, Random& random) {
         for (Rep* const each : std::initializer_list<Rep*>{&rep, &place})
             if (ZelGraphicMaterial* const material = each->GetGraphicMaterial())
                 material->SetCoefficient(ZelCoefficientTransparency, random() % 2 ? 0.5f : 0);
     }},
    {"layer", [](World&, Rep& rep, Place&, Random& random) { rep.SetLayerNumber(int(random() % 3)); }},
    {"visible layers",
     [](World& world, Rep&, Place&, Random& random) {
         world.visible[random() % 3] ^= 1;
         world.layers->Modify(world.visible.data(), ZelVisFilterUnite);
     }},
    {"filtered", [](World&, Rep&, Place& place, Random&) { place.SetFiltered(!place.IsFiltered()); }},
    {"edges alone", [](World&, Rep& rep, Place&, Random& random) { rep.SetViewMode(2, int(random() % 2), 0); }},
    {"place",
     [](World&, Rep&, Place& place, Random& random) {
         place.SetMatrix(*place.GetMatrix() * Zel4x4Matrix(ZelMathVectorf(0, float(random() % 5) - 2, 0)));
     }},
    {"contents", [](World&, Rep&, Place& place, Random&) { place.Empty(); }},
    {"space of hidden parts",
     [](World& world, Rep&, Place&, Random&) {
         Zel3DViewpoint& view = *world.stage.viewpoint;
         const int before = view.IsShowSpace();
         view.SetShowSpace(!before);
         world.Set([](ZelSupport&) {}, [=, &view](ZelSupport&) { view.SetShowSpace(before); });
     }},
    {"2D mode",
     [](World& world, Rep&, Place&, Random& random) {
         const auto mode = ZelVis2DModeType(1 + random() % 4);
         const ZelMathPlane plane({0, 0, double(random() % 3)}, {0, 0, 1});
         world.Set([=](ZelSupport& s) { s.Set2DMode(mode), s.Set2DModePlane(const_cast<ZelMathPlane&>(plane)); },
                   [](ZelSupport& s) { s.Set2DMode(ZelVis2DModeType(0)); });
     }},
    {"box",
     [](World& world, Rep&, Place&, Random& random) {
         const float half = 2 + float(random() % 8);
         world.Set(
             [=](ZelSupport& s) {
                 const float normals[18] = {1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1};
                 float points[18];
                 std::ranges::transform(normals, points, [=](float x) { return -half * x; });
                 s.SetBoxPointAndNormal(6, points, normals);
             },
             [](ZelSupport& s) { s.SetBoxPointAndNormal(0, nullptr, nullptr); });
     }},
    {"cut of the view",
     [](World& world, Rep&, Place&, Random& random) {
         const float x = float(random() % 9) - 4;
         world.Set(
             [=](ZelSupport& s) {
                 const float point[] = {x, 0, 0}, normal[] = {1, 0, 0};
                 s.AddClippingPlane(1, point, normal, 0);
             },
             [](ZelSupport& s) { s.RemoveClippingPlane(); });
     }},
};
}

static Found HoldShown(Scene& scene, Desktop&)
{
    constexpr std::string_view solids = "assembly sphere pipe cuboid cylinder Zel3DCylinderRep Zel3DCurvedPipeRep "
                                        "ZelSurfacicRep Zel3DCustomRep ZelVizVoxelRep bag";
    std::erase_if(scene.parts, [&](const Part& part) { return solids.find(part.name) == solids.npos; });
    if (scene.parts.empty()) return {};
    scene.standsApart = true;
    scene.settings = (scene.settings | WithShadows) & ~CutByPlane;
    KeepChanges(scene, [](const Change& change) { return change.name != "plane mode" && !change.cut; });
    for (size_t i = 0; i < GetChanges().size(); ++i)
        if (GetChanges()[i].name == "predefined surroundings" && scene.seed % 4 == 1) scene.changes |= 1u << i;

    World world(scene);
    world.stage.Draw();
    for (unsigned i = 0; i < 5; ++i) {
        Random random = scene.GetRandom(i);
        const Event& event = events[random() % std::size(events)];
        const size_t part = random() % scene.parts.size();
        event.happen(world, *world.stage.reps[part], *world.stage.places[part], random);
        const Picture found = world.stage.Draw();
        Comparison comparison{world.DrawAnew(scene)};
        constexpr int atRims = 100; // grounds keep their opacity until it changes by a level
        comparison.With(event.name, found, atRims);
        if (comparison.breach) return comparison.breach;
        world.TakeBack();
    }
    return {};
}

static const Law law("shown", Spaces, HoldShown);

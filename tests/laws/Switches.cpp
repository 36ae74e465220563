// What is switched on and off again leaves the picture as it was, and what nobody can see changes nothing.
#include "kernel/core/ZelViewMode.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

// Outlines stand towards the eye: what surroundings reflect is seen along them. Glass in a bag that is cut comes before
// or after all other glass, wherever it lies.
static bool IsIdle(const Change& change, const Scene& scene)
{
    const bool hasGlass = scene.HasLook(Transparent | GlassFromAbove) || scene.viewMode & ZelViewTransparentScene;
    if (hasGlass && change.cut) return false;
    if (change.cut != Change::Outline) return change.isIdle;
    Scene reflecting = scene;
    KeepChanges(reflecting, [](const Change& each) { return each.name.ends_with("surroundings"); });
    return change.isIdle && !reflecting.changes;
}

static Found HoldSwitches(Scene& scene, Desktop&)
{
    scene.settings &= ~(CutByPlane | InSurroundings | WithMirrors); // changes bring their own
    if (scene.seed % 2) scene.RemoveLooks(Cut);
    scene.RemoveWild("Zel3DRep"); // some boxes are inside out: where something is cut, they look different
    Space stage(scene);
    if (scene.seed % 4 < 2) stage.GetSupport().SetViewMode(ZelViewContextFilter1, 1);
    const Changed changed(scene, stage, stage.GetSupport());
    Comparison comparison{stage.Draw()};
    const std::vector<Change>& changes = GetChanges();
    for (size_t i = 0; i < changes.size() && !comparison.breach; ++i) {
        std::mt19937 random = scene.GetRandom(i);
        if (random() % 4 || scene.changes >> i & 1 || !Change::CanMeet(changes[i].cut, changed.cuts)) continue;
        const std::string name(changes[i].name);
        const Undo undo = changes[i].make({stage, stage.GetSupport(), random});
        const Picture meanwhile = stage.Draw();
        constexpr int atJoints = 30;
        if (IsIdle(changes[i], scene)) comparison.With(name, meanwhile, atJoints);
        undo();
        comparison.With("after " + name, stage.Draw());
    }
    return comparison.breach;
}

static const Law law("switches", Spaces, HoldSwitches);

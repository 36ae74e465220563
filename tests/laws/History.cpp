// Whatever happened to a scene before, it looks the same.
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/plugins/opengl/Pictures.h"

using namespace zel;

static void ChangeAndUndo(Space& stage, std::mt19937& random)
{
    Zel3DRep& rep = *stage.reps[random() % stage.reps.size()];
    Zel3DBagRep& place = *stage.places[random() % stage.places.size()];
    const ZelGraphicAttributeSet look = rep.GetGraphicAttributes();
    const Zel4x4Matrix matrix = *place.GetMatrix();
    const View3D view = stage.viewpoint->GetView();
    const list<ZelRep> children = *stage.root->GetChildren();
    int first = children.Count();
    switch (random() % 6) {
    case 0: rep.SetColorRGBA(255, 0, 0, 255); break;
    case 1: rep.SetShowMode(1, 0); break;
    case 2: rep.SetThickness(7); break;
    case 3: place.SetMatrix(matrix * Zel4x4Matrix(ZelMathVectorf(2, 1, 0))); break;
    case 4: stage.viewpoint->SetOrigin(view.eye + ZelMathVectorf(5, 3, 1)); break;
    case 5: first = int(random() % unsigned(first)); break; // all from there on leave, so that the order stays
    }
    for (int i = first; i < children.Count(); ++i) stage.root->RemoveChild(*children[i]);
    if (random() % 3) stage.Draw();
    for (int i = first; i < children.Count(); ++i) stage.root->AddChild(*children[i]);
    rep.SetGraphicAttributes(look);
    place.SetMatrix(matrix);
    stage.viewpoint->SetView(view);
}

static Found HoldHistory(Scene& scene, Desktop&)
{
    scene.RemoveWild("Zel3DCustomRep"); // some are larger than they say
    if (scene.parts.empty()) return {};
    Space stage(scene);
    const Changed changed(scene, stage, stage.GetSupport());
    std::mt19937 random(scene.seed);
    Comparison comparison{stage.Draw()};
    for (int i = 0; i < 8; ++i) {
        ChangeAndUndo(stage, random);
        comparison.With("changed and changed back", stage.Draw());
    }
    const auto second = CreatePictureSupport(300, 200);
    second->AddViewpoint(stage.viewpoint, 1);
    second->SetViewMode(1, 0); // edges only
    second->Draw();
    comparison.With("shown elsewhere meanwhile", stage.Draw());
    second->RemoveViewpoint(stage.viewpoint);
    return comparison.breach;
}

static const Law law("history", Spaces, HoldHistory);

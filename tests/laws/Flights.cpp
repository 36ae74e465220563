// Who flies or walks through a scene goes through none of its solids.
#include "kernel/navigation/Flight.h"
#include "kernel/navigation/FlightGuard.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

using namespace zel;

static Found HoldFlights(Scene& scene, Desktop&)
{
    constexpr std::string_view solids = "sphere cuboid cylinder pipe";
    std::erase_if(scene.parts, [&](const Part& part) { return solids.find(part.name) == solids.npos; });
    scene.RemoveLooks(Hidden | Cut);
    scene.settings = 0;
    scene.changes = 0;
    const bool hasBody = scene.seed % 2, walks = scene.seed % 4 > 1;
    ZelSetFlyCollisionMode(1);
    ZelSetFlyCollisionType(hasBody);
    ZelSetFlyCollisionSphereRadius(0.2f);
    ZelSetFollowGroundMode(walks);
    ZelSetFollowGroundAltitude(0.5f);
    Space stage(scene);
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 100, 100, 0));
    viewer->AddRep(stage.root);
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetGravityDirection({0, 0, -1});
    Values values(scene.seed, 70);
    const ZelMathVectorf from = ZelMathDirectionf(values.Vector(1)) * 15.0f;
    view.Set(ZelMathPointf() + from, ZelMathDirectionf(-from), ZelMathDirectionf(values.Vector(1)));
    Found breach;
    {
        Flight flight(*viewer, view, false);
        flight.GetGlider().SetVelocity(values.Between(0.05f, 0.5f));
        for (int step = 0; step < 200 && !breach; ++step) {
            if (step % 20 == 19) flight.Turn({values.Between(-0.5f, 0.5f), values.Between(-0.5f, 0.5f)});
            const ZelMathPointf before = view.GetOrigin();
            flight.Step();
            const ZelMathVectorf way = view.GetOrigin() - before;
            if (!(way.Norm() > 1e-4f)) continue;
            const auto wall = FlightGuard::FindSurface(*viewer, before, ZelMathDirectionf(way), 0, way.Norm());
            if (wall && wall->GetGlobalNormal() * ZelMathDirectionf(way) < -0.01f) // else it slides along
                breach = Breach{std::string("goes through a solid") + (walks ? ", walking" : "") +
                                    (hasBody ? ", with a body" : ""),
                                "in step " + std::to_string(step)};
        }
    }
    viewer->RemoveRep(stage.root);
    ZelSetFlyCollisionMode(0);
    ZelSetFollowGroundMode(0);
    return breach;
}

static const Law law("flights", Spaces, HoldFlights);

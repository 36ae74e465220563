// Wherever a scene stands, and in any unit, it looks the same, and hands find and move the same.
#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelTransformationNotifications.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "platform/commands/ZelCleaner.h"
#include "tests/laws/Colored.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

#include <algorithm>
#include <utility>

static Found HoldFar(Scene& scene, Desktop&)
{
    scene.settings &= ~(InSurroundings | WithSamples); // those know where below is; these tell rounding
    const auto isCut = [](const Part& part) { return (part.looks & Cut) != 0; };
    if (scene.settings & CutByPlane || std::ranges::any_of(scene.parts, isCut))
        scene.RemoveParts("Zel3DCloudOfPointsRep"); // large points on a cut are there or not
    Comparison comparison{Stage::Make(scene)->Draw(), true};
    const Zel4x4Matrix farAway({20000, -10000, 20000}, {1, -0.7f, 0.4f}, {});
    comparison.With("far away, and turned",
                    scene.isDrawing ? Sheet(scene, {4096, -2048}).Draw() : Space(scene, farAway).Draw());
    return comparison.breach;
}

namespace {
// Moves a point as a manipulator tells.
class Moved : public ZelCommand {
public:
    void AnalyseNotification(ZelCommand* manipulator, ZelNotification* n) override
    {
        if (!n->IsAKindOf(ZelManipulate::MetaObject())) return;
        auto* const sender = static_cast<ZelManipulator*>(manipulator);
        if (const auto step = ZelRef<ZelBaseUnknown>::Take(
                sender->SendCommandSpecificObject(ZelTransformationNotification::ClassName(), n)))
            point = static_cast<ZelTransformationNotification&>(*step).GetTransformation() * point;
    }
    ZelMathPoint point;
};

// Where the grabbed point ends.
ZelMathPoint Drag(ZelPickPath& path, int style, const ZelMathPoint2Df& from, const ZelMathPoint2Df& to)
{
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", Stage::Width, Stage::Height, 0));
    const auto mouse = ZelRef<ZelMouseEvent>::Take(new ZelMouseEvent);
    const auto moved = ZelRef<Moved>::Take(new Moved);
    moved->point = ZelMathPoint(path.GetGlobalIntersection());
    auto* const manipulator = new Zel3DManipulator(
        moved.Get(), "part", nullptr, Zel3DManipulator::ManipulationStyle(style), Zel3DManipulator::NoMotion);
    const auto tell = [&](int (ZelManipulator::*step)(ZelNotification*, ZelManipulator*), const ZelMathPoint2Df& at) {
        mouse->_position = at;
        ZelViewerEvent event(mouse.Get(), &path);
        event.SetVizViewer(viewer.Get());
        (manipulator->*step)(&event, nullptr);
    };
    tell(&ZelManipulator::Preactivate, from);
    tell(&ZelManipulator::Activate, from);
    tell(&ZelManipulator::BeginManipulate, from);
    tell(&ZelManipulator::Manipulate, to);
    tell(&ZelManipulator::EndManipulate, to);
    manipulator->Destroy();
    ZelCleaner::Flush();
    return moved->point;
}

// What a click finds, and where a drag from there leads; in units of the scene as it is usually.
struct Grip {
    ZelMathPoint2Df pixel;
    int nearest = -1;
    std::vector<int> around; // found within some pixels more
    ZelMathPoint from;
    ZelMathVector way;
};

int GetPart(const Space& space, const ZelPickPath& path) // also where it is shown a second time
{
    for (int i = 0; i < path.Size(); ++i)
        for (size_t part = 0; part < space.shown.size(); ++part)
            if (space.shown[part].rep == path[i]) return int(part);
    return -1;
}

std::vector<Grip> UseHands(Space& space, float scale, Values values)
{
    std::vector<Grip> grips(100);
    for (Grip& grip : grips) {
        grip.pixel = {values.Between(1, Stage::Width - 1), values.Between(1, Stage::Height - 1)};
        const ZelMathPoint2Df to(grip.pixel.x + values.Between(-20, 20), grip.pixel.y + values.Between(-20, 20));
        const int style = 1 + int(values.OneOf(6));
        ZelPickPathList found, more;
        space.Pick(grip.pixel.x, grip.pixel.y, 2, found);
        space.Pick(grip.pixel.x, grip.pixel.y, 5, more);
        for (int i = 0; i < more.GetPathCount(); ++i) grip.around.push_back(GetPart(space, *more.GetPickPathList()[i]));
        ZelPickPath* const path = found.GetPickPathList()[0];
        if (!path) continue;
        grip.nearest = GetPart(space, *path);
        const ZelMathVector from = ZelMathPoint(path->GetGlobalIntersection()) - ZelMathPoint();
        grip.from = ZelMathPoint() + from / double(scale);
        grip.way = (Drag(*path, style, grip.pixel, to) - ZelMathPoint() - from) / double(scale);
    }
    return grips;
}
}

static Found HoldUnit(Scene& scene, float scale)
{
    scene.settings &= ~(InSurroundings | WithSamples);
    const auto look = [&](Space&& space, float unit) {
        return std::pair(space.Draw(), UseHands(space, unit, Values(scene.seed, 64)));
    };
    const auto [picture, grips] = look(Space(scene), 1);
    const Zel4x4Matrix world({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {0, 0, 0});
    const auto [scaledPicture, scaledGrips] = look(Space(scene, world, scale), scale);
    Comparison comparison{picture, true};
    comparison.With("with the camera", scaledPicture);
    if (comparison.breach) return comparison.breach;
    for (size_t i = 0; i < grips.size(); ++i) {
        const Grip &grip = grips[i], &other = scaledGrips[i];
        const auto isNear = [](const Grip& a, const Grip& b) { // borders are where rounding has them
            return a.nearest < 0 || std::ranges::count(b.around, a.nearest);
        };
        const std::string place = At(int(grip.pixel.x), int(grip.pixel.y));
        if (!isNear(grip, other) || !isNear(other, grip))
            return Breach{"other parts are picked", place, picture, scaledPicture};
        const bool isSamePoint = grip.nearest == other.nearest && grip.from.DistanceTo(other.from) < 0.01;
        if (isSamePoint && !((grip.way - other.way).Norm() <= 0.02 + 0.01 * grip.way.Norm()))
            return Breach{"drags lead elsewhere", place, picture, scaledPicture};
    }
    return {};
}

static const Law farAway("far", Scenes, HoldFar);
static const Law large("large", Spaces, [](Scene& scene, Desktop&) { return HoldUnit(scene, 1000); });
static const Law small("small", Spaces, [](Scene& scene, Desktop&) { return HoldUnit(scene, 0.001f); });

// Tells what scenes look like in one state of the system, and what is found in them: reads scenes, writes their answers
// (tests/laws/Answers.h). Built for two states, it lets laws compare them.
#include "tests/support/Desktop.h"

#include "kernel/core/ZelPickingStyle.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Answers.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Stage.h"

#include <algorithm>
#include <cmath>
#include <iostream>
#include <sstream>

namespace {
std::string Name(const Stage& stage, const ZelPickPath* path)
{
    const Stage::Shown* const part = stage.GetShown(path);
    return part ? part->part->name + '#' + std::to_string(part->part->number) : "-";
}

// What lies under the pointer, with its face or edge.
std::string Pick(const Stage& stage, ZelGraphicWindow& window, Values values)
{
    std::ostringstream lines;
    for (int i = 0; i < 80; ++i) {
        const float x = values.Between(2, Stage::Width - 2), y = values.Between(2, Stage::Height - 2);
        const float reach = i % 2 ? 2.5f : 0.5f;
        ZelPickPathList found;
        window.Pick(ZelPickSimple, x, y, reach, reach, found, nullptr, nullptr, 0, 0);
        const ZelPickPath* const first = found.GetPickPathList()[0];
        lines << x << ' ' << y << ' ' << reach << ": " << Name(stage, first);
        if (first) lines << ' ' << first->GetPriority() << ' ' << first->GetCurrentSubElement();
        lines << '\n';
    }
    return lines.str();
}

std::string PickZones(const Stage& stage, ZelGraphicWindow& window, Values values)
{
    std::ostringstream lines;
    for (int i = 0; i < 20; ++i) {
        const float x = values.Between(50, 190), y = values.Between(40, 140), dx = values.Between(10, 100),
                    dy = values.Between(10, 75);
        constexpr const char* names[] = {"whole in", "touched by", "outside", "not whole in", "in the trapezium"};
        constexpr int styles[] = {ZelPickInside, ZelPickNoOutside, ZelPickOutside, ZelPickNoInside,
                                  ZelPickInsidePolygon};
        const float up = Stage::Height - y,
                    corners[] = {x - dx, up - dy, x + dx, up - dy / 2, x + dx / 2, up + dy, x - dx / 2, up + dy};
        const bool hasCorners = i % 5 == 4;
        ZelPickPathList found;
        window.Pick(styles[i % 5], x, y, dx, dy, found, nullptr, hasCorners ? corners : nullptr, 4 * hasCorners, 0);
        std::vector<std::string> parts;
        for (int k = 0; k < found.GetPathCount(); ++k) parts.push_back(Name(stage, found.GetPickPathList()[k]));
        std::ranges::sort(parts);
        parts.erase(std::unique(parts.begin(), parts.end()), parts.end());
        lines << names[i % 5] << ' ' << x << ' ' << y << ' ' << dx << ' ' << dy << ':';
        for (const std::string& part : parts) lines << ' ' << part;
        lines << '\n';
    }
    return lines.str();
}

// From another side, in a corner.
ZelRef<Zel3DViewpoint> AddView(Space& space, ZelGraphicWindow& window)
{
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    view->AddRep(space.root);
    view->SetProjectionType(ZelParallel);
    view->Set({0, 0, 0}, ZelMathDirectionf(0, 1, 0), {0, 0, 1});
    window.AddViewpoint(view.Get(), 0);
    view->SetStretchRectangle({Stage::Width - 80, 0, 80, 60});
    return view;
}

void AnswerInWindow(const Scene& scene, Stage& stage, ZelGraphicWindow& window, Answers& answers)
{
    stage.Show(window);
    {
        const Changed changed(scene, stage, window, false);
        const auto second = scene.isDrawing ? ZelRef<Zel3DViewpoint>() : AddView(static_cast<Space&>(stage), window);
        answers.push_back({"with two views", Draw(window)});
        answers.push_back({"picks", {}, Pick(stage, window, Values(scene.seed, 90))});
        answers.push_back({"zones", {}, PickZones(stage, window, Values(scene.seed, 91))});
        if (second) {
            window.RemoveViewpoint(second.Get());
            second->RemoveRep(static_cast<Space&>(stage).root);
        }
    }
    stage.Leave(window);
}

Answers Examine(const Scene& scene, ZelGraphicWindow& window)
{
    Answers answers;
    {
        const std::unique_ptr<Stage> stage = Stage::Make(scene);
        ZelSupport& support = stage->GetSupport();
        const Changed changed(scene, *stage, support);
        answers.push_back({"picture", stage->Draw()});
        AnswerInWindow(scene, *stage, window, answers);
        ZelPickPathList found;
        Values values(scene.seed, 92);
        for (int i = 0; i < 20 && !found.GetPathCount(); ++i)
            stage->Pick(values.Between(2, Stage::Width - 2), values.Between(2, Stage::Height - 2), 2.5f, found);
        if (found.GetPathCount()) answers.push_back({"highlight", stage->DrawHighlighted(*found.GetPickPathList()[0])});
        if (!scene.isDrawing) {
            ZelMathPointf min, max;
            ComputeBoundingBoxFromRep(support, stage->GetRoot(), min, max);
            std::ostringstream box;
            for (const float each : {min.x, min.y, min.z, max.x, max.y, max.z}) box << std::round(20 * each) << '\n';
            answers.push_back({"box", {}, box.str()});
        }
        const zel::Screen screen = support.GetScreen();
        stage->GetViewpoint().Reframe(screen.width, screen.height, screen.density, screen.aspect);
        answers.push_back({"fit all", stage->Draw()});
    }
    if (!scene.isDrawing) { // in metres, far away
        constexpr float unit = 0.001f;
        const Zel4x4Matrix world({unit, 0, 0}, {0, unit, 0}, {0, 0, unit}, {20, -7, 3});
        answers.push_back({"another unit", Space(scene, world, unit).Draw()});
    }
    return answers;
}
}

int main()
{
    Desktop desktop;
    InstallEffects(true);
    const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(Stage::Width, Stage::Height));
    window->Create(desktop.area);
    desktop.Settle();
    for (Scene scene; std::cin >> scene;) std::cout << Examine(scene, *window) << std::flush;
}

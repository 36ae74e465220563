// When all buttons and keys are up and all motions have ended, each window shows what a new one would show that got the
// same settings and the same view, whatever was done, set, or closed meanwhile.
#include "tests/laws/Story.h"

using namespace zel;

static Found CheckPane(Bench& bench, int i)
{
    std::unique_ptr<Pane>& pane = bench.panes[i];
    const Bench::Hand hand = bench.hands[i];
    const auto say = [&](const char* how) { return Breach{std::string(how) + (i ? ", second" : "")}; };
    for (const int each : {1 - i, i}) // while one moves, new shadows on the ground wait in both
        if (bench.panes[each]) bench.WaitForRest(each);
    if (!pane->IsAtRest()) return say("moves for ever");
    if (hand.isInside && hand.hasChosen) {
        bench.Move(i, hand.x, hand.y == 0 ? 10 : hand.y - 10);
        bench.Move(i, hand.x, hand.y);
    }
    const Picture found = pane->Grab();
    const View3D view = pane->viewer->GetMain3DViewpoint()->GetView();
    bench.desktop.RunFor(30);
    if (CountDifferent(found, pane->Grab()) || (view.eye - pane->viewer->GetMain3DViewpoint()->GetOrigin()).Norm() > 0)
        return say("still changes");
    pane->viewer->Draw();
    const Picture next = pane->Grab();
    const std::string lit = bench.parts.GetLit();
    const auto cursor = pane->cursor;
    const std::string hint = pane->hint;
    const int mode = pane->viewer->ViewMode(~0);

    std::unique_ptr<Pane> anew = pane->MakeAnew();
    pane = nullptr; // what it had lit goes out
    pane = std::move(anew);
    if (hand.isInside) bench.Move(i, hand.x, hand.y);
    bench.desktop.Settle();
    pane->viewer->Draw(); // on a busy machine its first frames may still have the size that it was made with
    const Picture expected = pane->Grab();
    if (mode != pane->viewer->ViewMode(~0)) return say("view mode");
    const auto compare = [&](const std::string& what, const std::string& was, const std::string& is) -> Found {
        if (was == is) return {};
        return say((what + " '" + was + "', anew '" + is + "'").c_str());
    };
    if (const Found breach = compare("lit parts", lit, bench.parts.GetLit())) return breach;
    if (const Found breach = compare("cursor", std::to_string(cursor), std::to_string(pane->cursor))) return breach;
    if (const Found breach = compare("hint", hint, pane->hint)) return breach;
    if (const int count = CountDifferent(expected, found); count > 60) {
        const Breach breach = say(CountDifferent(expected, next) > 12 ? "picture" : "picture, right in the next frame");
        return Breach{breach.how, std::to_string(count) + " pixels", expected, found};
    }
    return {};
}

static Found HoldRest(const Story& story, Desktop& desktop)
{
    Bench bench(story, desktop);
    int last = 0;
    for (const Story::Step& step : story.steps) {
        if (!bench.panes[step.pane]) continue;
        if (last != step.pane && bench.panes[last]) {
            bench.LetGo(last);
            bench.Leave(last);
        }
        last = step.pane;
        bench.Do(step);
    }
    for (int i = 0; i < 2; ++i)
        if (bench.panes[i]) bench.LetGo(i);
    for (const int i : {last, 1 - last}) {
        if (!bench.panes[i]) continue;
        if (const Found breach = CheckPane(bench, i)) return breach;
        bench.Leave(i);
    }
    return {};
}

static const Law law("rest", HoldRest);

// Random users in two windows on one scene with a drawing.
#pragma once

#include "kernel/viewers/ZelViz3DViewer.h"
#include "tests/laws/Law.h"
#include "tests/laws/Panes.h"

struct Story {
    struct Step {
        int action, pane;
        unsigned value;
    };
    unsigned seed;
    bool is3D[2]; // else its viewer is one for drawings
    std::vector<Step> steps;

    size_t TakeAway(size_t from, size_t count); // answers how many steps there were
};
Story MakeStory(unsigned seed);
std::string Describe(const Story& story);

// Where a user works, and what the user does there.
struct Bench {
    Bench(const Story& story, Desktop& desktop);
    const char* GetName(const Story::Step& step) const;
    void Do(const Story::Step& step);
    void Move(int pane, int x, int y);
    void Leave(int pane); // with the pointer
    void Release(int pane, unsigned button);
    void Push(int pane, float way, float turn); // the 3D mouse: views go on moving until it is let go
    void LetGo(int pane);                       // of all that is held, pushed or flown
    void WaitForRest(int pane);
    void SetStyle(int pane, ZelViz3DViewer::NavigationStyle style);
    void Close(int pane); // whatever goes on there

    Desktop& desktop;
    Parts parts;
    std::unique_ptr<Pane> panes[2];
    struct Hand {
        int x = 100, y = 100;
        bool isInside = false;
        bool hasChosen = false; // by a key, among what lies under the pointer
        unsigned held = 0;      // buttons, a bit each
        bool pushes = false, flies = false;
    } hands[2];

private:
    void SetNeverRests(bool Hand::*why, int pane, bool on);
};

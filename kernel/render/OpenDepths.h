#pragma once

class Zel3DViewpoint;
struct ZelScreen;

// How near and how far lies, along the sight of a viewpoint, what it shows without knowing its bounds: custom reps of
// which nobody has set them. Lights and endless lines don't count.
struct OpenDepths {
    OpenDepths(Zel3DViewpoint& viewpoint, const ZelScreen& screen);
    bool IsEmpty() const { return !(nearest <= farthest); }
    float nearest = 1, farthest = 0;
};

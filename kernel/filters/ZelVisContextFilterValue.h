#pragma once

// What a context filter does to the reps that show a path of the model.
struct ZelVisContextFilterValue {
    ZelVisContextFilterValue(int invisible, int nopick, int lowint)
        : invisible(invisible & 1), nopick(nopick & 1), lowint(lowint & 1)
    {
    }

    bool invisible;
    bool nopick;
    bool lowint; // drawn in a weak colour

    // Faces, edges, and the three kinds that the view mode leaves out by its bits for context filters.
    static constexpr int OverrideCount = 5;
    struct Override {
        bool defined = false; // else the view mode tells
        bool value = true;    // whether they are shown
    } overrides[OverrideCount];
};

#pragma once

// The numbers of the shared walks under way. What reps note about a walk is kept by its number.
class ZelRepRenderDrawMgt {
public:
    static constexpr unsigned int MaxDraws = 50;
    static unsigned int PushDraw(); // the lowest free one from 1; 0 when all are taken
    static void PopDraw(unsigned int id);
    static int IsUsedOddTimes(unsigned int id); // how often the number was taken so far; 0 for no number
};

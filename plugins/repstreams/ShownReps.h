#pragma once

namespace zel {
// Counts reps as often as they are shown. Bags that share others can say in a few bytes that they show more than
// anybody could ever draw: nobody writes that, and nobody reads it.
class ShownReps {
public:
    double size = 0; // of the rep counted last, with those below it

    template<class Visit> void Count(Visit visit) // a rep; visit sets the size of those below it
    {
        size = 0;
        visit();
        size += 1;
        m_stored += 1;
    }
    bool AreTooMany(double shown) const { return shown > 4e6 + 100 * m_stored; }

private:
    double m_stored = 0;
};
}

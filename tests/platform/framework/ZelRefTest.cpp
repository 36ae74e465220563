/*
 * Counts references by hand to show how ZelRef takes, shares, copies, moves and gives back.
 */
#include "platform/framework/ZelRef.h"

#include <gtest/gtest.h>

namespace {
struct Counted {
    int count = 1;
    void AddRef() { ++count; }
    void Release() { --count; }
};

TEST(ZelRef, GivesBackExactlyWhatItTook)
{
    Counted object, other;
    {
        auto taken = ZelRef<Counted>::Take(&object);
        // The copy raises the count to 2; the move passes that reference on without a change.
        auto copy = taken, moved = std::move(copy);
        EXPECT_EQ(object.count, 2);
        moved = ZelRef<Counted>::Share(&other);
        EXPECT_EQ(object.count, 1);
        EXPECT_EQ(other.count, 2);
    }
    EXPECT_EQ(object.count, 0);
    EXPECT_EQ(other.count, 1);
}
}

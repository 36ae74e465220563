#include "kernel/reps/ZelOldRep.h"

#include <gtest/gtest.h>

namespace {
class OldBag : public ZelOldRep {
public:
    list<ZelOldRep>* GetChildren() override { return &children; }
    list<ZelOldRep> children;
};

TEST(OldRep, LeavesItsParentsWhenItDies)
{
    OldBag first, second;
    {
        ZelOldRep rep;
        rep.AddParent(rep);
        for (OldBag* bag : {&first, &second, &first}) rep.AddParent(*bag);
        EXPECT_EQ(rep.GetParents()->Count(), 2);
        rep.RemoveParent(second);
        rep.RemoveParent(second);
        first.children.Append(&rep);
        second.children.Append(&rep);
    }
    EXPECT_EQ(first.children.Count(), 0);
    EXPECT_EQ(second.children.Count(), 1); // it was told that this is no parent any more
}
}

// Whether bags sort their children is chosen once in a process.
#include "kernel/drawing2d/Zel2DPointRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>

TEST(SortedChildren, LeavesStandInFrontButDrawingsKeepTheirOrder)
{
    const EnvironmentVariable sorted("ZelSortRep", "1");
    Zel2DTo3DRep scene;
    Zel3DBagRep bag;
    Zel3DPointRep leaf;
    Zel2DPointRep below, above; // covers the one below
    ZelRep* const added[] = {&below, &bag, &above, &leaf};
    for (ZelRep* const child : added) EXPECT_EQ(scene.AddChild(*child), S_OK);
    const ZelRep* const expected[] = {&leaf, &below, &bag, &above};
    for (int i = 0; i < 4; ++i) EXPECT_EQ((*scene.GetChildren())[i], expected[i]) << i;
    scene.Empty();
}

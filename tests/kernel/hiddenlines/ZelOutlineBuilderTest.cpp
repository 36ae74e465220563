#include "kernel/hiddenlines/ZelOutlineBuilder.h"

#include <gtest/gtest.h>

namespace {
// A cube of two units about the origin: its sides as triangles, as strips or as fans.
const float cube[] = {-1, -1, -1, 1, -1, -1, 1, 1, -1, -1, 1, -1, -1, -1, 1, 1, -1, 1, 1, 1, 1, -1, 1, 1};
const int sides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {2, 3, 7, 6}, {0, 4, 7, 3}, {1, 2, 6, 5}};

enum Form { Triangles, Strips, Fans };

void HandOver(ZelOutlineBuilder& builder, Form form, int sideCount = 6)
{
    for (int s = 0; s < sideCount; ++s) {
        int c[4];
        for (int i = 0; i < 4; ++i) c[i] = 3 * sides[s][i];
        const int triangles[] = {c[0], c[1], c[2], c[0], c[2], c[3]}, strip[] = {c[0], c[1], c[3], c[2]}, length = 4;
        builder.AddTesselation(cube, triangles, form == Triangles ? 2 : 0, strip, &length, form == Strips, c, &length,
                               form == Fans, &sides[s]);
    }
}

int CountFrom(ZelOutlineBuilder& builder, Form form, float x, float y, float z, bool perspective)
{
    builder.SetEye({x, y, z}, {-x, -y, -z}, perspective);
    HandOver(builder, form);
    builder.ComputeOutlines();
    return builder.GetOutlineCount();
}

TEST(OutlineBuilder, FindsTheSilhouetteOfASolidFromEachEye)
{
    for (const Form form : {Triangles, Strips, Fans}) {
        ZelOutlineBuilder builder;
        EXPECT_EQ(CountFrom(builder, form, 9, 8, 7, true), 6); // three sides show
        for (int i = 0; i < 6; ++i) { // each segment lies between a side that shows and one that doesn't
            const void* const* owners = builder.GetOutlineOwners() + 2 * i;
            EXPECT_NE(owners[0], owners[1]);
            EXPECT_NE(owners[1], nullptr);
        }
        EXPECT_EQ(CountFrom(builder, form, 9, 0, 0, true), 4);
        EXPECT_EQ(CountFrom(builder, form, 9, 0, 0, false), 4); // the others are seen edge-on
        EXPECT_EQ(CountFrom(builder, form, 9, 8, 0, false), 6);
        builder.ComputeOutlines();
        EXPECT_EQ(builder.GetOutlineCount(), 0); // nothing was handed over
    }
}

TEST(OutlineBuilder, ShowsFreeBordersAndCollectsAnotherTesselationAnew)
{
    ZelOutlineBuilder builder;
    builder.SetEye({}, {0, 0, -1}, false);
    for (const int sideCount : {1, 5}) { // a square, then a box without its last side
        for (int cycle = 0; cycle < 2; ++cycle) {
            HandOver(builder, Triangles, sideCount);
            builder.ComputeOutlines();
        }
        EXPECT_GE(builder.GetOutlineCount(), 4);
    }
    builder.ClearOutlinesTables();
    const int short_[] = {0, 3}, length = 2, triangle[] = {0, 3, 6};
    builder.AddTesselation(cube, triangle, 1, short_, &length, 1, short_, &length, 1, nullptr);
    builder.ComputeOutlines();
    EXPECT_EQ(builder.GetOutlineCount(), 3);
}
}

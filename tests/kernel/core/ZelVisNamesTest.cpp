/*
 * Checks that the functions turning codes into names match their enumerations at chosen codes and
 * answer nullptr where no name exists.
 */
#include "kernel/core/ZelVisNames.h"

#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelSymbolType.h"

#include <gtest/gtest.h>

TEST(ZelVisNames, FollowTheCodesAndEndWithThem)
{
    EXPECT_STREQ(ZelVisColorName(ZelColorTrueColor), "TRUECOLOR");
    EXPECT_STREQ(ZelVisColorName(ZelColorHighlight), "HIGHLIGHT");
    EXPECT_STREQ(ZelVisColorName(ZelColorEdgeHighlight), "EDGEHIGHLIGHT");
    EXPECT_STREQ(ZelVisLineTypeName(6), "unknown");
    EXPECT_STREQ(ZelVisRepTypeName(3), "volume");
    EXPECT_STREQ(ZelVisSymbolName(FILLED_CIRCLE), "FILLED_CIRCLE");
    EXPECT_STREQ(ZelVisSymbolName(MANIPULATOR_TRIANGLE), "MANIPULATOR_TRIANGLE");
    // These codes have no name. That differs from line type 6, whose name is the text "unknown".
    for (const char* name : {ZelVisColorName(0), ZelVisColorName(238), ZelVisColorName(256), ZelVisLineTypeName(0),
                             ZelVisLineTypeName(7), ZelVisRepTypeName(4), ZelVisSymbolName(30)})
        EXPECT_EQ(name, nullptr);
}

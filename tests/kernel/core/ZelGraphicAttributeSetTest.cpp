/*
 * Covers how a graphic attribute set packs its values into one word, with the true colour kept in
 * a second one. The tests pin the defaults, the place of the bits, and the fallbacks for values
 * out of range.
 */
#include "kernel/core/ZelGraphicAttributeSet.h"

#include <gtest/gtest.h>

TEST(ZelGraphicAttributeSet, TheDefaultWordsReadAsDocumented)
{
    const ZelGraphicAttributeSet set;
    EXPECT_EQ(set.GetColor(), ZelColorForeground);
    EXPECT_EQ(set.GetLineType(), 1);
    EXPECT_EQ(set.GetThickness(), 0);
    EXPECT_EQ(set.GetPriority(), 4);
    EXPECT_EQ(set.GetAlpha(), 255);
    EXPECT_EQ(set.attributes & 0xFF, 0u);
}

TEST(ZelGraphicAttributeSet, SettersTouchTheirOwnBitsOnly)
{
    // Starts from zero words, so that the bits found below come from the setters alone.
    ZelGraphicAttributeSet set(0, 0);
    set.SetColor(0x12);
    set.SetLineType(0x21);
    set.SetThickness(0x12);
    set.SetPriority(9);
    set.SetGeometryKind(ZelKindVolume);
    set.SetPickMode(1);
    set.SetHighlightMode(3);
    EXPECT_EQ(set.attributes, 0x12u << 24 | 0x21u << 18 | 0x12u << 12 | 9u << 8 | 0x33u);
    set.SetHighlightMode(2);
    set.SetPickMode(0);
    // The kind's 0x30 stays, while the low bits set by modes 1 and 3 are cleared by 0 and 2.
    EXPECT_EQ(set.attributes & 0xFF, 0x30u);
}

TEST(ZelGraphicAttributeSet, ValuesOutOfRangeFallBack)
{
    ZelGraphicAttributeSet set;
    // The red of 300 becomes 0, whereas the alpha of 400 becomes 255.
    set.SetColorRGBA(300, 10, 20, 400);
    EXPECT_EQ(set.GetColor(), ZelColorTrueColor);
    EXPECT_EQ(set.rgba, 0x000A14FFu);
    set.SetColor(256);
    EXPECT_EQ(set.GetColor(), ZelColorForeground);
    set.SetLineType(64);
    EXPECT_EQ(set.GetLineType(), 1);
    set.SetThickness(56);
    EXPECT_EQ(set.GetThickness(), 1);
    // Fixed thicknesses are stored above the plain ones, as 55 + 3 = 58; 9 is too large and falls
    // back to 55.
    set.SetFixedThickness(3);
    EXPECT_EQ(set.GetThickness(), 58);
    set.SetFixedThickness(9);
    EXPECT_EQ(set.GetThickness(), 55);
}

TEST(ZelGraphicAttributeSet, AnOpaqueSetTurnsVisiblyTransparent)
{
    ZelGraphicAttributeSet set;
    set.SetTransparentMode(3); // only the plain 1 picks an alpha
    EXPECT_TRUE(set.IsTransparent());
    EXPECT_EQ(set.GetAlpha(), 255);
    // An alpha of 179 is about 0.7 * 255. It is put in because the set is still opaque; the 200
    // below is kept.
    set.SetTransparentMode(1);
    EXPECT_EQ(set.GetAlpha(), 179);
    set.SetAlpha(200);
    set.SetTransparentMode(1);
    EXPECT_EQ(set.GetAlpha(), 200);
}

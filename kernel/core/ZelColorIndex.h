#pragma once

// Colour indices with a meaning of their own.
enum ZelColorIndex {
    ZelColorEdgeHighlight = 239,
    ZelColorUpdateNeeded = 240,
    ZelColorHandle = 241,
    ZelColorCyan = 242,
    ZelColorMagenta = 243,
    ZelColorYellow = 244,
    ZelColorBlue = 245,
    ZelColorGreen = 246,
    ZelColorRed = 247,
    ZelColorWhite = 248, // light foreground
    ZelColorBlack = 249, // dark foreground, and the default colour of edges
    ZelColorPrehighlight = 250,
    ZelColorHighlight = 251,
    ZelColorLowlight = 252,
    ZelColorForeground = 253, // light or dark, as the background asks; the default colour
    ZelColorBackground = 254,
    ZelColorTrueColor = 255 // no index: the colour stands beside it as red, green, blue and alpha
};

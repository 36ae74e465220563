#pragma once

#include "kernel/core/ZelColorIndex.h"

// Table of 256 colours behind the colour indices. The foreground follows the background: setting the latter picks the
// light or the dark one anew.
class ZelColorMap {
public:
    ZelColorMap();
    ZelColorMap(const ZelColorMap& other); // with the foreground that fits the background
    ZelColorMap& operator=(const ZelColorMap&) = default;
    virtual ~ZelColorMap() = default;

    // The index of the colour that can be read on the given background.
    int GetForegroundColor(const float red, const float green, const float blue) const;

    // Components from 0 to 255 as integers, from 0 to 1 as floats. Outside the table nothing is set, and black is got.
    void SetColor(const int index, const int red, const int green, const int blue);
    void SetColor(const int index, const float red, const float green, const float blue);
    void GetColor(const int index, float* red, float* green, float* blue) const;
    void GetColor(const int index, int* red, int* green, int* blue) const;

private:
    float m_colors[256][3];
};

// Colours between red, green, blue and hue with saturation and lightness or value. Floats lie in 0 to 1, the hue being
// a part of the full turn; integers in 0 to 255. Components outside are clamped.
#pragma once

extern "C" {
void ZelConvertFloatRGBToFloatHSL(float r, float g, float b, float* hOut, float* sOut, float* lOut);
void ZelConvertFloatHSLToFloatRGB(float h, float s, float l, float* rOut, float* gOut, float* bOut);
void ZelConvertFloatRGBToFloatHSV(float r, float g, float b, float* hOut, float* sOut, float* vOut);
void ZelConvertFloatHSVToFloatRGB(float h, float s, float v, float* rOut, float* gOut, float* bOut);

void ZelConvertIntRGBToIntHSL(int r, int g, int b, int* hOut, int* sOut, int* lOut);
void ZelConvertIntHSLToIntRGB(int h, int s, int l, int* rOut, int* gOut, int* bOut);
void ZelConvertIntRGBToFloatHSL(int r, int g, int b, float* hOut, float* sOut, float* lOut);
void ZelConvertFloatHSLToIntRGB(float h, float s, float l, int* rOut, int* gOut, int* bOut);
void ZelConvertFloatRGBToIntHSL(float r, float g, float b, int* hOut, int* sOut, int* lOut);
void ZelConvertIntHSLToFloatRGB(int h, int s, int l, float* rOut, float* gOut, float* bOut);
void ZelConvertIntRGBToIntHSV(int r, int g, int b, int* hOut, int* sOut, int* vOut);
void ZelConvertIntHSVToIntRGB(int h, int s, int v, int* rOut, int* gOut, int* bOut);
void ZelConvertIntRGBToFloatHSV(int r, int g, int b, float* hOut, float* sOut, float* vOut);
void ZelConvertFloatHSVToIntRGB(float h, float s, float v, int* rOut, int* gOut, int* bOut);
void ZelConvertFloatRGBToIntHSV(float r, float g, float b, int* hOut, int* sOut, int* vOut);
void ZelConvertIntHSVToFloatRGB(int h, int s, int v, float* rOut, float* gOut, float* bOut);
// The hue in degrees.
void ZelConvertIntRBGToFloatHSV(int r, int g, int b, float* hOut, float* sOut, float* vOut);

// One component of a hue between the levels m1 and m2.
float H_to_RGB(float m1, float m2, float hue);
}

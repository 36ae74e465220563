// Unit vectors in few bits. Every layout is part of stream formats or known to other modules.
#pragma once

// 16 bits: signs, exchanges of components and two indices of 5 bits; about 1 degree off on average.
unsigned short ZelVizCompressNormal(float x, float y, float z);
void ZelVizUnCompressNormal(unsigned short code, float& x, float& y, float& z);

// 36 bits: the two smaller components times 32767 and a face, 0 to 11, that names the third one. The six axes are
// faces of their own, for which the components are neither written nor read. Faces above 11 give nothing.
void ZelVizCompressNormal36(float x, float y, float z, short& a, short& b, unsigned char& face);
void ZelVizCompressUnitNormal36(float x, float y, float z, short& a, short& b, unsigned char& face); // as it is
short ZelVizScaledComponent(float component); // times 32767, towards zero
void ZelVizUnCompressNormal36(short a, short b, unsigned char face, short& x, short& y, short& z); // times 32767
void ZelVizUnCompressNormal36(short a, short b, unsigned char face, double& x, double& y, double& z);
void ZelVizUnCompressNormal36(short a, short b, unsigned char face, float& x, float& y, float& z);

// What a normal looks like after both.
void ZelVizSimulateNormalCompression36(float x, float y, float z, short& ox, short& oy, short& oz);
void ZelVizSimulateNormalCompression36(float x, float y, float z, float& ox, float& oy, float& oz);

// 35 bits: a code of hemisphere and quadrant, and for each vector two words, the angle from z and the angle from x,
// where 65535 stands for a right angle.
void EncodePolarVector35(const float* v, unsigned char* code, unsigned short* words);
void EncodePolarVector35(unsigned int n, const float* v, unsigned char* codes, unsigned short* words);
void DecodePolarVectors35(unsigned int n, const unsigned char* codes, const unsigned short* words, float* out,
                          int renormalise); // nonzero: corrects the length after the rounding to floats
void DecodePolarVectors35(unsigned int n, const unsigned char* codes, const unsigned short* words, double* out);

// Rounding to the nearest integer, halves towards zero.
int CastDoubleToShort(double d);
unsigned int CastDoubleToUShort(double d); // from 0 to 2^32

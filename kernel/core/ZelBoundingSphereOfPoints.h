// A sphere around points given as x, y, z one after another. `count` is the number of floats.
#pragma once

// Nearly the smallest sphere, in any unit: the scale changes nothing.
void CreateBoundingSphere(float* centre, float* radius, const float* points, int count, float scale);
void CreateBoundingSphere(float* centre, float* radius, const float* points, int count);
// Grows the sphere until it holds the points too.
void UpdateBoundingSphere(float* centre, float* radius, const float* points, int count);

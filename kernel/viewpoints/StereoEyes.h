#pragma once

#include "kernel/viewpoints/View3D.h"

class Zel3DViewpoint;
namespace zel {
enum Eye : int { LeftEye = -1, RightEye = 1 };

// What an eye sees of a viewpoint: with the viewpoint's own pair where it has one, else from beside, by the distance in
// thirtieths of the focus. There both eyes see the same place.
View3D GetViewOfEye(Zel3DViewpoint& viewpoint, Eye eye, float distance, const Screen& window);

// Widens the viewpoint's region to all that either eye sees.
void TakeInBothEyes(Zel3DViewpoint& viewpoint, float distance, const Screen& window);
}

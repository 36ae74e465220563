#pragma once

// How a 3D scene is reduced to what lies in one plane; 0 is off.
enum ZelVis2DModeType : int { ZelVis2DModeOff = 0 };

#pragma once

// What a render should know about the points of a line. Other values may be stored and come back unchanged.
enum TessFlag : int {
    ZelTessPlain = 0,
    ZelTessCurve = 1,  // the points stand for a curve
    ZelTessEndless = 2 // so long that renders cut it down to the view first
};

#pragma once

// Rank of a viewpoint among those of its support: 0 is drawn last, on top of all others, 13 first.
enum ZelVPPriority : int { ZelVPTop = 0, ZelVPNormal = 7, ZelVPBottom = 13 }; // views of lines don't cover each other

enum ZelProjectionType : int { ZelParallel = 0, ZelPerspective = 1 };

// Whether a view rights itself while it is turned: not at all, as far as its pitch allows, or in small steps.
enum ZelViewpointGravityMode : int { ZelNoGravity = 0, ZelGravityAtOnce = 1, ZelGravityInSteps = 2 };

// What a zoom of 1 shows of a 2D model.
enum ZelViewpointZoomType : int {
    ZelZoomMillimetres = 0, // one unit is one millimetre on the screen
    ZelZoomHalfHeight = 1,  // one unit is half the height of the window
    ZelZoomHalfSides = 2    // the same, and half the width across
};

enum ZelCameraType : int {
    ZelCameraPerspective = 0,
    ZelCameraParallel = 1,
    ZelCameraAsViewpoint = 2, // as the viewpoint that it is applied to
    ZelCamera2D = 3
};

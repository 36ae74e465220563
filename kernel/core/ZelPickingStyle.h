#pragma once

// What a pick looks for; handed over as a plain number by applications.
enum ZelPickingStyle {
    ZelPickSimple = 0,        // under the zone, nearest first
    ZelPickInside = 1,        // entirely inside the rectangle
    ZelPickNoOutside = 2,     // inside or crossing
    ZelPickSimplePlain = 3,   // simple, without the empty path at the end; asked of a viewer only, at a pixel
    ZelPickInsidePolygon = 4, // window coordinates only
    ZelPickSimpleWithNormal = 5,
    ZelPickOutside = 6,
    ZelPickNoInside = 7,   // outside or crossing
    ZelPickFacesInTrap = 8 // window coordinates only
};

// Bits that let a simple pick tell every hit within one element, in place of the nearest one.
enum ZelSubSubElementsBit { ZelPickEveryPoint = 1, ZelPickEverySegment = 2, ZelPickEveryTriangle = 4 };

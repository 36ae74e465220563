#pragma once

// Where the anchored point lies on the box of a text. The value modulo 3 is the column, divided by 3 the line.
enum ZelAnchorPoint : int {
    ZelAnchorBottomLeft,
    ZelAnchorBottomCenter,
    ZelAnchorBottomRight,
    ZelAnchorBaseLeft, // on the base line: the descent lies below the point
    ZelAnchorBaseCenter,
    ZelAnchorBaseRight,
    ZelAnchorTopLeft,
    ZelAnchorTopCenter,
    ZelAnchorTopRight
};

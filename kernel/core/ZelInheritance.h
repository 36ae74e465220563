#pragma once

// Brackets that a render opens around a rep that forces attributes on its subtree. A rep stores the begin bits; the end
// bit of each is the next one up.
enum ZelInheritanceBit : unsigned int {
    ZelInheritHighlight = 0x1, // reps have it by SetHighlightMode
    ZelEndHighlight = 0x2,
    ZelInheritColor = 0x4, // edges have it, too, and can't be told from their faces
    ZelEndColor = 0x8,
    ZelInheritThickness = 0x10,
    ZelEndThickness = 0x20,
    ZelInheritLineType = 0x40,
    ZelEndLineType = 0x80,
    ZelInheritSuppression = 0x100, // nothing is picked inside
    ZelEndSuppression = 0x200,
    ZelInheritSeparateColor = 0x400, // leaves edges black on shaded faces
    ZelEndSeparateColor = 0x800,
    ZelInheritTransparency = 0x1000, // the alpha alone
    ZelEndTransparency = 0x2000,
    ZelInheritFilteredReps = 0x4000, // filtered reps are drawn inside
    ZelEndFilteredReps = 0x8000,
    // Picks in 3D views put what lies inside before all else that is drawn without depths. In 2D views the priority of
    // the attributes does that.
    ZelInheritPickPriority = 0x10000,
    ZelEndPickPriority = 0x20000,
    ZelInheritOwnColor = 0x40000, // the rep's own colour over the inherited one
    ZelEndOwnColor = 0x80000
};

constexpr unsigned int ZelInheritanceEnd(unsigned int beginBits) { return beginBits << 1; }

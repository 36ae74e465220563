/*
 * Turns numeric codes into strings by looking them up in one static table per function. A code is
 * the position in its table, so entries must keep their order, and a new one in the middle would
 * rename those after it. The strings live as long as the program, so callers may keep the pointers
 * and must not free them.
 */
#include "kernel/core/ZelVisNames.h"

#include "kernel/core/ZelColorIndex.h"

#include <iterator>

namespace {
template<unsigned int N> const char* nameOf(const char* const (&names)[N], unsigned int code)
{
    // N comes from the table's own type, so the bound follows when names are added. Codes are
    // unsigned, so this one comparison also covers negative numbers converted by a caller.
    return code < N ? names[code] : nullptr;
}
}

const char* ZelVisColorName(unsigned int index)
{
    static const char* const names[] = {"EDGEHIGHLIGHT", "UPDATENEEDED", "HANDLECOLOR", "CYAN",     "MAGENTA",
                                        "YELLOW",        "BLUE",         "GREEN",       "RED",      "WHITE",
                                        "BLACK",         "PREHIGHLIGHT", "HIGHLIGHT",   "LOWLIGHT", "FOREGROUND",
                                        "BACKGROUND",    "TRUECOLOR"};
    // Ties the number of names to the first and last index, but not their order, which has to be
    // kept by hand.
    static_assert(ZelColorEdgeHighlight + std::size(names) - 1 == ZelColorTrueColor);
    // An index below the first one wraps round to a huge number and so gives null as well.
    return nameOf(names, index - ZelColorEdgeHighlight);
}

const char* ZelVisLineTypeName(unsigned int type)
{
    // Code 0 gives null like a code past the end, whereas 6 has the name \"unknown\" and 7 gives
    // null.
    static const char* const names[] = {nullptr, "solid", "dotted", "dashed", "dot-dash", "phantom", "unknown"};
    return nameOf(names, type);
}

const char* ZelVisRepTypeName(unsigned int type)
{
    static const char* const names[] = {"none", "edge", "skin", "volume"};
    return nameOf(names, type);
}

const char* ZelVisSymbolName(unsigned int symbol)
{
    // Covers the codes 0 to 29: 9 gives SMALLDOT and 30 gives null. No assertion checks the length
    // here.
    static const char* const names[] = {"NOTUSED",
                                        "CROSS",
                                        "PLUS",
                                        "CONCENTRIC",
                                        "COINCIDENT",
                                        "FULLCIRCLE",
                                        "FULLSQUARE",
                                        "STAR",
                                        "DOT",
                                        "SMALLDOT",
                                        "MISC1",
                                        "MISC2",
                                        "FULLCIRCLE2",
                                        "FULLSQUARE2",
                                        "OPEN_ARROW",
                                        "UNFILLED_ARROW",
                                        "BLANKED_ARROW",
                                        "FILLED_ARROW",
                                        "UNFILLED_CIRCLE",
                                        "BLANKED_CIRCLE",
                                        "FILLED_CIRCLE",
                                        "CROSSED_CIRCLE",
                                        "BLANKED_SQUARE",
                                        "FILLED_SQUARE",
                                        "BLANKED_TRIANGLE",
                                        "FILLED_TRIANGLE",
                                        "MANIPULATOR_SQUARE",
                                        "MANIPULATOR_DIAMOND",
                                        "MANIPULATOR_CIRCLE",
                                        "MANIPULATOR_TRIANGLE"};
    return nameOf(names, symbol);
}

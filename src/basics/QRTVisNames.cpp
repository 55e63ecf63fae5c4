#include "basics/QRTVisNames.h"

#include <span>

namespace {

constexpr unsigned LastColor = 255;
constexpr const char* ColorsFromTheLast[] = {
    "TRUECOLOR", "BACKGROUND", "FOREGROUND",  "LOWLIGHT",     "HIGHLIGHT",     "PREHIGHLIGHT",
    "BLACK",     "WHITE",      "RED",         "GREEN",        "BLUE",          "YELLOW",
    "MAGENTA",   "CYAN",       "HANDLECOLOR", "UPDATENEEDED", "EDGEHIGHLIGHT",
};
constexpr const char* LineTypesFromOne[] = {"solid", "dotted", "dashed", "dot-dash", "phantom", "unknown"};
constexpr const char* RepTypes[] = {"none", "edge", "skin", "volume"};
constexpr const char* Symbols[] = {
    "NOTUSED",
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
    "MANIPULATOR_TRIANGLE",
};

/// A value below the first one wraps around, and is past the end.
const char* NameAt(std::span<const char* const> names, unsigned position)
{
    return position < names.size() ? names[position] : nullptr;
}

} // namespace

const char* QRTVisColorName(unsigned color)
{
    return NameAt(ColorsFromTheLast, LastColor - color);
}

const char* QRTVisLineTypeName(unsigned lineType)
{
    return NameAt(LineTypesFromOne, lineType - 1);
}

const char* QRTVisRepTypeName(unsigned repType)
{
    return NameAt(RepTypes, repType);
}

const char* QRTVisSymbolName(unsigned symbol)
{
    return NameAt(Symbols, symbol);
}

#include "looks/QRTVizGetValidViewerViewMode.h"

namespace {

/// In this order: a bit that is asked for switches others off.
constexpr struct
{
    int asked, excluded;
} exclusions[] = {
    {0x6, 0x200},    {0x80, 0x14E68}, {0x100, 0x4E00},  {0x40, 0x14680},  {0x8, 0x146A0},
    {0x20, 0x14688}, {0x10, 0x17FAF}, {0x200, 0x7DEE},  {0x400, 0x14BE8}, {0x4000, 0xFED},
    {0x1, 0x14000},  {0x4, 0x14000},  {0x10000, 0xCED},
};

int GetImpliedBits(int mode, int extra)
{
    const bool hidesLines = mode & 0x40 && !(extra & 0x10);
    const bool needsSecond = mode & 0x1F020 || hidesLines, needsFirst = mode & 0x6A8 || hidesLines;
    return (needsFirst ? 1 : 0) | (needsSecond ? 2 : 0) | (mode & 0x20 ? 4 : 0);
}

int GetPossibleBits(int mode, int extra)
{
    int taken = mode;
    if (mode & 0x1)
        taken |= 0x6E8;
    if (taken & 0x2)
        taken |= 0xFF060;
    if (taken & 0x4)
        taken |= 0x20;
    if (taken & 0x10 && extra & 0x40)
        extra |= 3;
    return extra & ~taken;
}

} // namespace

int QRTVizGetValidViewerViewMode(int mode, int complete, int extra)
{
    if (!complete)
        return GetPossibleBits(mode, extra);
    int result = GetImpliedBits(mode, extra) | mode | extra;
    const auto exclude = [&](int bits) {
        result &= ~bits;
        mode &= ~bits;
    };
    if (mode & 0x2000)
        exclude(0x1200);
    else if (mode & 0x1000)
        exclude(0x2200);
    if (mode & 0x15FAF || (mode & 0x2000 && !(result & 0x10))) {
        if (result & 0x40) {
            result |= 3;
            mode |= 3;
        }
        exclude(0x10);
    }
    for (const auto& rule : exclusions)
        if (mode & rule.asked)
            exclude(rule.excluded);
    if (mode & 0x800 && result & 0x14790)
        result &= ~0x800;
    return result;
}

/*
 * Keeps one pointer for the whole process to the table of driver calls. It starts at NoLink and
 * goes back there when null is set, so callers may call through the reference without a check.
 */
#include "window/QRTSpaceDriverLink.h"

#include <algorithm>
#include <atomic>

namespace {

constexpr QRTSpaceDriverLink NoLink = {
    [] { return -2; },
    [] {},
    [](std::uint32_t& handle) {
        handle = 0;
        return -1;
    },
    [](std::int16_t values[6]) {
        std::fill_n(values, 6, std::int16_t{0});
        return -1;
    },
    [](const std::uint32_t[3], std::uint32_t& answer) {
        answer = 0;
        return -1;
    },
};
std::atomic<const QRTSpaceDriverLink*> currentLink = &NoLink;

} // namespace

void QRTSetSpaceDriverLink(const QRTSpaceDriverLink* link)
{
    currentLink = link ? link : &NoLink;
}

const QRTSpaceDriverLink& QRTGetSpaceDriverLink()
{
    return *currentLink;
}

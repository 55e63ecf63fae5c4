#include "window/QRTSpaceDriverLink.h"

#include <algorithm>
#include <atomic>

namespace {

constexpr QRTSpaceDriverLink None = {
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
std::atomic<const QRTSpaceDriverLink*> current = &None;

} // namespace

void QRTSetSpaceDriverLink(const QRTSpaceDriverLink* link)
{
    current = link ? link : &None;
}

const QRTSpaceDriverLink& QRTGetSpaceDriverLink()
{
    return *current;
}

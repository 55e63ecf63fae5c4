/*
 * Holds the one table of functions through which raw devices are listed, started and read, with a
 * table that does nothing as the default.
 */
#include "window/QRTRawInput.h"

#include <atomic>

namespace {

constexpr QRTRawInputSource None = {
    [](QRTRawDevice*, int) { return 0; },
    [](std::uint16_t, std::uint16_t, HWND) { return false; },
    [](HWND) {},
    [](std::int64_t, QRTRawReport&) { return false; },
};
std::atomic<const QRTRawInputSource*> current = &None;
std::atomic<bool> isChosen = false;

} // namespace

void QRTSetRawInputSource(const QRTRawInputSource* source)
{
    // Null counts as a choice too, so a later offer leaves it in place.
    isChosen = true;
    current = source ? source : &None;
}

void QRTOfferSystemRawInput()
{
    if (!isChosen.exchange(true))
        current = QRTGetSystemRawInput();
}

const QRTRawInputSource& QRTGetRawInputSource()
{
    return *current;
}

/*
 * Switches the calling thread to C number formats, and back at the end.
 */
#include "system/QRTCNumbers.h"

#include <clocale>

QRTCNumbers::QRTCNumbers() : _former(uselocale(nullptr)), _pointed(nullptr)
{
    const locale_t copy = duplocale(static_cast<locale_t>(_former));
    _pointed = copy ? newlocale(LC_NUMERIC_MASK, "C", copy) : nullptr;
    // A successful newlocale has taken the copy over, so it is freed here only after a failure.
    if (_pointed)
        uselocale(static_cast<locale_t>(_pointed));
    else if (copy)
        freelocale(copy);
}

QRTCNumbers::~QRTCNumbers()
{
    uselocale(static_cast<locale_t>(_former));
    if (_pointed)
        freelocale(static_cast<locale_t>(_pointed));
}

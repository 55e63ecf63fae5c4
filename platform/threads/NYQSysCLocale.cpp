/*
 * Gives the calling thread a copy of its locale with C's numbers, and puts the former one back
 * when the object ends; if a copy cannot be made, nothing changes.
 */
#include "threads/NYQSysCLocale.h"

#include <clocale>
#include <locale.h>

NYQSysCLocale::ThreadLC::ThreadLC() : _former(uselocale(nullptr)), _own(nullptr)
{
    const locale_t copy = duplocale(static_cast<locale_t>(_former));
    if (!copy)
        return;
    const locale_t own = newlocale(LC_NUMERIC_MASK, "C", copy); // takes over the copy when it succeeds
    if (own)
        uselocale(own);
    else
        freelocale(copy);
    _own = own;
}

NYQSysCLocale::ThreadLC::~ThreadLC()
{
    if (!_own)
        return;
    uselocale(static_cast<locale_t>(_former));
    freelocale(static_cast<locale_t>(_own));
}

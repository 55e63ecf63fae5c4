#pragma once

#include "system/QRTCNumbers.h"

/// Numbers as C writes them, for the scope of an object.
struct NYQSysCLocale
{
    using ThreadLC = QRTCNumbers; ///< no other thread and no other part of the locale changes
};

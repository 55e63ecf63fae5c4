#pragma once

#include "system/QRTCNumbers.h"

struct NYQSysCLocale
{
    using ThreadLC = QRTCNumbers; ///< no other thread and no other part of the locale changes
};

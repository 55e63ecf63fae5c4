#pragma once

#include "system/QRTUnicodeString.h"

/// How the host shows what a viewer has to say in a line.
class QRTVizStatusBarHandler
{
public:
    virtual ~QRTVizStatusBarHandler() = default;

    virtual void SetStatusBarText(QRTUnicodeString) {}
};

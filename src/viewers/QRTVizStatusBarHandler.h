#pragma once

#include "system/QRTUnicodeString.h"

/// Gets the texts that a viewer has for the status bar. The host derives a class from it.
class QRTVizStatusBarHandler
{
public:
    virtual ~QRTVizStatusBarHandler() = default;

    virtual void SetStatusBarText(QRTUnicodeString) {}
};

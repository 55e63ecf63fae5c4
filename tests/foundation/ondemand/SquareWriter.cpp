/*
 * Registers MakeWriter under three names through a static object, built when the program or
 * library loads.
 */
#include "basics/QRTVizBaseCodeExtension.h"
#include "basics/QRTVizBaseCodeExtensionID.h"

static QRTVizBaseCodeExtension* MakeWriter()
{
    return new QRTVizBaseCodeExtension;
}

static const QRTVizBaseCodeExtensionID squares("SquareWriter", "Square", "Writer", MakeWriter);

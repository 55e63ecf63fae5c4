#include "foundation/QRTVizBaseCodeExtension.h"
#include "foundation/QRTVizBaseCodeExtensionID.h"

static QRTVizBaseCodeExtension* MakeWriter()
{
    return new QRTVizBaseCodeExtension;
}

static const QRTVizBaseCodeExtensionID squares("SquareWriter", "Square", "Writer", MakeWriter);

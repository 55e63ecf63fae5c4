/*
 * Holds the one function pointer that maps a window to its viewer; a later call replaces it.
 */
#include "viewers/QRTVizGetVizViewer.h"

namespace {

QRTVizViewer* (*viewerAccess)(QRTViewer*) = nullptr;

} // namespace

int QRTVizSetViewerAccessFunc(QRTVizViewer* (*access)(QRTViewer*))
{
    viewerAccess = access;
    return 0;
}

QRTVizViewer* QRTVizGetVizViewer(QRTViewer* window)
{
    return viewerAccess ? viewerAccess(window) : nullptr;
}

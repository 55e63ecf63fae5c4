#pragma once

class QRTViewer;
class QRTVizViewer;

/// Tells the library how to find the viewer in a window of the application. The application calls it once.
int QRTVizSetViewerAccessFunc(QRTVizViewer* (*access)(QRTViewer*));
QRTVizViewer* QRTVizGetVizViewer(QRTViewer* window); ///< null: the library hasn't been told yet

#pragma once

class QRTViewer;
class QRTVizViewer;

/// How an application's own window leads to the viewer in it: the application tells once.
int QRTVizSetViewerAccessFunc(QRTVizViewer* (*access)(QRTViewer*));
QRTVizViewer* QRTVizGetVizViewer(QRTViewer* window); ///< null before that

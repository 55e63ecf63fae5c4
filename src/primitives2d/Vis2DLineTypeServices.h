#pragma once

#include "system/QRTResult.h"

class QRT2DArcEllipseGP;
class QRT2DLineGP;
class QRTFont;
class QRTSupport;

/// Line types that are made of letters, turned into plain lines.
class Vis2DLineTypeServices
{
public:
    static HRESULT Apply2DLineType(const QRT2DLineGP& line, unsigned short pattern, float height, QRTFont* font,
                                   QRT2DLineGP*& result, float tolerance); ///< the caller ends the result
    static HRESULT GetPolylineFromEllipse(const QRT2DArcEllipseGP* arc, QRT2DLineGP*& result, float tolerance);
    static void StreamGPWith2DLineTypeToFile(QRTSupport& support);
};

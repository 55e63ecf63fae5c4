#pragma once

#include "settings/LineTypeTable.h"
#include "settings/ThicknessTable.h"
#include "system/QRTBaseUnknown.h"

/// The line types and thicknesses that one drawing support or viewer uses instead of the settings.
class QRTVizDisplayContext : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizDisplayContext, QRTBaseUnknown)
public:
    // Numbers outside 1 to 63 are answered as 1.
    void GetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type) const;
    float GetThicknessInMM(int index) const;
    unsigned short GetThicknessInPixel(int index) const;

    /// A new copy of the segments for the caller to free; null and 0 without any, and for other numbers.
    void GetLinetypeSegments(int index, unsigned* count, float** segments) const;

private:
    QRTInternal::LineTypeTable _lineTypes;
    QRTInternal::ThicknessTable _thicknesses;
};

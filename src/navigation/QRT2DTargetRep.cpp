/*
 * Draws four corner brackets round a window point as one set of separate lines, which can't be
 * mistaken for a closed square.
 */
#include "navigation/QRT2DTargetRep.h"

#include "geometry/QRT2DBoundingBox.h"
#include "looks/ColorEntries.h"

QRT2DTargetRep::QRT2DTargetRep(const float* point, int halfSize, int bracketLength)
{
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetPickMode(1);
    look.SetColor(QRTColorEntry::SelectedElement);
    SetGraphicAttributeSet(look);

    const auto half = static_cast<float>(halfSize), bracket = static_cast<float>(bracketLength);
    const float x0 = point[0] - half, x1 = point[0] + half, y0 = point[1] - half, y1 = point[1] + half;
    // Two strokes run inwards from each corner. Around (100, 100) with half size 10 and bracket 4,
    // the first goes from (90, 90) to (94, 90).
    const float lines[][4] = {
        {x0, y0, x0 + bracket, y0}, {x0, y1, x0 + bracket, y1}, {x1, y0, x1 - bracket, y0}, {x1, y1, x1 - bracket, y1},
        {x0, y0, x0, y0 + bracket}, {x1, y0, x1, y0 + bracket}, {x0, y1, x0, y1 - bracket}, {x1, y1, x1, y1 - bracket},
    };
    constexpr int Pairs = 0;
    // The 16 counts points: eight lines with two ends each.
    SetPrimitive(new QRT2DLineGP(lines[0], 16, 1, Pairs), QRT2DBoundingBox(x0, x1, y0, y1));
}

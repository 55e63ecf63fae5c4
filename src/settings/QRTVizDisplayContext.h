#pragma once

#include "settings/LineTypeTable.h"
#include "settings/ThicknessTable.h"
#include "system/QRTBaseUnknown.h"

#include <memory>

class QRTUnicodeString;

/// The line types and thicknesses that one drawing support or viewer uses instead of the settings. They count from 1 to 63;
/// other numbers are answered as 1 and not set.
class QRTVizDisplayContext : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizDisplayContext, QRTBaseUnknown)
public:
    QRTVizDisplayContext();

    /// The one of the current viewer, which the settings of lines give way to; null: none.
    static QRTVizDisplayContext* GetCurrent() { return _askForCurrent ? _askForCurrent() : nullptr; }
    static void AskForCurrent(QRTVizDisplayContext* (*ask)()) { _askForCurrent = ask; }

    float GetThicknessInMM(int index) const;
    unsigned short GetThicknessInPixel(int index) const;
    unsigned short GetThicknessVisibility(int index) const;
    /// The first 55; the others are standard.
    void SetThicknessTable(const unsigned short pixels[], const float millimetres[], const unsigned short visibility[]);

    void GetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* kind) const;
    void SetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short kind);
    unsigned short GetLineTypeVisibility(int index) const;
    void SetLineTypeVisibility(int index, unsigned short visibility);
    void GetLineTypeTable(unsigned patterns[63], unsigned ratios[63], unsigned kinds[63],
                          unsigned short visibility[63]) const;
    void SetLineTypeTable(const unsigned patterns[63], const unsigned ratios[63], const unsigned kinds[63],
                          const unsigned short visibility[63]);

    /// A new copy of the segments for the caller to free; null and 0 without any, and for other numbers.
    void GetLinetypeSegments(int index, unsigned* count, float** segments) const;
    void SetLinetypeSegments(int index, unsigned count, const float segments[]); ///< 20 at most; from number 9 on

    /// The font of the line types that draw symbols. A file in the temporary folder goes with the last context that uses it.
    void GetLineTypeFontName(QRTUnicodeString& name, QRTUnicodeString& folder) const;
    void SetLineTypeFontName(const QRTUnicodeString& name, const QRTUnicodeString& folder);

private:
    using Visibility = std::array<unsigned short, QRTInternal::LineTypeTable::Count>;
    struct Font;

    static inline QRTVizDisplayContext* (*_askForCurrent)() = nullptr;

    QRTInternal::LineTypeTable _lineTypes;
    QRTInternal::ThicknessTable _thicknesses;
    Visibility _lineTypeVisibility{}, _thicknessVisibility{};
    std::shared_ptr<const Font> _font; // copies share it
};

#pragma once

#include "settings/LineTypeTable.h"
#include "settings/ThicknessTable.h"
#include "system/QRTBaseUnknown.h"

#include <memory>

class QRTUnicodeString;

/// The line types and thicknesses of a single support or viewer, which replace those of the settings. Their numbers go from 1 to
/// 63. For other numbers one gets those of 1, and can't set any.
class QRTVizDisplayContext : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizDisplayContext, QRTBaseUnknown)
public:
    QRTVizDisplayContext();

    /// The display context of the current viewer; null: it has none.
    static QRTVizDisplayContext* GetCurrent() { return _askForCurrent ? _askForCurrent() : nullptr; }
    static void AskForCurrent(QRTVizDisplayContext* (*ask)()) { _askForCurrent = ask; }

    float GetThicknessInMM(int index) const;
    unsigned short GetThicknessInPixel(int index) const;
    unsigned short GetThicknessVisibility(int index) const;
    /// Sets the first 55 thicknesses. The others are fixed.
    void SetThicknessTable(const unsigned short pixels[], const float millimetres[], const unsigned short visibility[]);

    void GetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* kind) const;
    void SetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short kind);
    unsigned short GetLineTypeVisibility(int index) const;
    void SetLineTypeVisibility(int index, unsigned short visibility);
    void GetLineTypeTable(unsigned patterns[63], unsigned ratios[63], unsigned kinds[63],
                          unsigned short visibility[63]) const;
    void SetLineTypeTable(const unsigned patterns[63], const unsigned ratios[63], const unsigned kinds[63],
                          const unsigned short visibility[63]);

    /// Copies the segments, which the caller ends by free. Null and 0: there are none.
    void GetLinetypeSegments(int index, unsigned* count, float** segments) const;
    /// Takes up to 20 segments, for line types from 9 on.
    void SetLinetypeSegments(int index, unsigned count, const float segments[]);

    /// The font for line types that draw symbols. Where its file lies in the folder for temporary files, the last context that uses
    /// it removes it.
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

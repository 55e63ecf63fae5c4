#pragma once

#include <array>

/// The 256 colours behind the colour indices of graphic attributes. The foreground always stands out against the
/// background: it is the white or the black entry. A new map takes the reserved colours from the settings and does not
/// follow later changes.
class QRTColorMap
{
public:
    QRTColorMap();
    QRTColorMap(const QRTColorMap& other); ///< with the foreground that fits the background
    QRTColorMap& operator=(const QRTColorMap&) = default;
    virtual ~QRTColorMap();

    // Indices run from 0 to 255; channels from 0 to 255 as integers, from 0 to 1 as real numbers. Setting the background
    // also sets the foreground.
    void SetColor(int index, int red, int green, int blue);
    void SetColor(int index, float red, float green, float blue);
    void GetColor(int index, int* red, int* green, int* blue) const;
    void GetColor(int index, float* red, float* green, float* blue) const;

    /// The index of the colour that stands out against this background: the white or the black one.
    int GetForegroundColor(float red, float green, float blue) const;

private:
    struct Color
    {
        float red, green, blue;
    };

    void UpdateForeground();

    std::array<Color, 256> _colors;
};

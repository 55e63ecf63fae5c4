#pragma once

#include <array>

/// The 256 colours for which the colour indices of QRTGraphicAttributeSet stand. The foreground is black or white, whichever stands
/// out against the background. A new map takes its reserved colours from the settings, and doesn't follow later changes there.
class QRTColorMap
{
public:
    QRTColorMap();
    QRTColorMap(const QRTColorMap& other); ///< the copy finds the foreground that fits its background
    QRTColorMap& operator=(const QRTColorMap&) = default;
    virtual ~QRTColorMap();

    // Indices go from 0 to 255. Channels go from 0 to 255 as integers, and from 0 to 1 as floats. A new background also changes the
    // foreground.
    void SetColor(int index, int red, int green, int blue);
    void SetColor(int index, float red, float green, float blue);
    void GetColor(int index, int* red, int* green, int* blue) const;
    void GetColor(int index, float* red, float* green, float* blue) const;

    /// The index of black or white, whichever stands out against this background.
    int GetForegroundColor(float red, float green, float blue) const;

private:
    struct Color
    {
        float red, green, blue;
    };

    void UpdateForeground();

    std::array<Color, 256> _colors;
};

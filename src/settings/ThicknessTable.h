#pragma once

#include <algorithm>
#include <array>

namespace QRTInternal {

/// The line thicknesses 1 to 63. The last eight are the standard ones; every other number is answered as the thinnest.
struct ThicknessTable
{
    static constexpr int Count = 63, StoredCount = 55; // the repository keeps all but the standard ones
    static constexpr float Thinnest = 0.13f;
    static constexpr std::array Standard = {Thinnest, 0.35f, 0.7f, 1.f, 1.4f, 2.f, 2.3f, 2.6f};

    ThicknessTable()
    {
        pixels.fill(1);
        millimetres.fill(Thinnest);
        SetStandard(StoredCount);
    }

    /// Puts the standard ones behind the first `before`.
    void SetStandard(int before)
    {
        std::copy(Standard.begin(), Standard.end(), millimetres.begin() + before);
        for (int i = 0; i < static_cast<int>(Standard.size()); ++i)
            pixels[before + i] = i + 1;
    }

    static bool Has(int thickness) { return thickness >= 1 && thickness <= Count; }
    float GetMillimetres(int thickness) const { return Has(thickness) ? millimetres[thickness - 1] : Thinnest; }
    int GetPixels(int thickness) const { return Has(thickness) ? pixels[thickness - 1] : 1; }

    std::array<int, Count> pixels;
    std::array<float, Count> millimetres;
};

} // namespace QRTInternal

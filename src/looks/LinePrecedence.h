#pragma once

#include <array>
#include <cmath>

namespace QRTInternal {

/// Touching parts have lines in one place. The same one wins in every view, whichever part came first: that of what is
/// highlighted, else who stands out more against the background, as the foreground does. 0 to 1; shaders do the same.
inline float GetLinePrecedence(const std::array<float, 3>& colour, const std::array<float, 3>& foreground)
{
    constexpr float Weights[] = {0.1f, 0.6f, 0.3f}, OfForeground = 0.8f; // colours that are as bright differ too
    float apart = 0;
    for (int i = 0; i < 3; ++i)
        apart += Weights[i] * std::abs(colour[i] - foreground[i]);
    return OfForeground * (1 - apart);
}

} // namespace QRTInternal

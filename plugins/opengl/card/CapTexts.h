#pragma once

namespace QRTInternal {

/// Of the programs of CapPainter. GetShaderStart comes before each, and GetCutText and Sums before those for pixels.
struct CapTexts
{
    // For vertices
    static const char* const View;
    static const char* const EdgeEnds;
    static const char* const Corners;
    // For pixels
    static const char* const Sums; ///< who holds them
    static const char* const Crowds;
    static const char* const Order;
    static const char* const Nothing;
    static const char* const Cap;
    static const char* const Planes;
    static const char* const Edges;
    static const char* const EdgeLines;
    static const char* const Lines;
};

} // namespace QRTInternal

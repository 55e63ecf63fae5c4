#pragma once

#include <cstdint>
#include <initializer_list>

namespace QRTInternal {

/// What passes draw into, and what their shaders ask.
enum class Target : std::uint8_t {
    Colour,
    Depth,    ///< hides what comes later
    Plane,    ///< in which each pixel of a face lies
    Coverage, ///< the stencil: where thin lines crowd
    // Copies stay as they are while more is drawn
    ColourBefore,
    FaceDepth,
    FacePlane,
    GlassDepth, ///< of faces and glass
    Count
};

class TargetSet
{
public:
    constexpr TargetSet() = default;
    constexpr TargetSet(std::initializer_list<Target> targets)
    {
        for (const Target target : targets)
            _bits |= GetBit(target);
    }
    constexpr bool Has(Target target) const { return (_bits & GetBit(target)) != 0; }
    constexpr bool Meets(TargetSet other) const { return (_bits & other._bits) != 0; }
    constexpr TargetSet operator|(TargetSet other) const
    {
        other._bits |= _bits;
        return other;
    }
    bool operator==(const TargetSet&) const = default;

private:
    static constexpr unsigned GetBit(Target target) { return 1u << static_cast<unsigned>(target); }

    unsigned _bits = 0;
};

/// One way of drawing some of what a stream has gathered.
struct Pass
{
    enum class Drawn : std::uint8_t {
        All,
        Backs, ///< of lit surfaces: one sees the inside through …
        Fronts,
        Cutouts, ///< surfaces whose pictures are opaque in places
        Faces,   ///< all but tubes
        Tubes,   ///< thin cylinders, as lit lines
        Marks,   ///< symbols, letters and images that keep their size
        AllButMarks,
        HighlightedLines
    };
    /// Of cutouts. Shaders know the numbers.
    enum class Pixels : std::uint8_t {
        Clear = 0,
        Opaque = 1,
        OpaqueTexels = 2, ///< as fine as they are: from afar all leaves of a tree would be half clear
        Borders = 5,      ///< of the opaque ones
        MostlyOpaque = 6, ///< where most texels are
        All = 7
    };

    Drawn drawn = Drawn::All;
    Pixels pixels = Pixels::All;
    TargetSet reads = {}, writes = {};
    bool isInPlace = false; ///< it hides from where it lies; what blends comes a little nearer

    bool operator==(const Pass&) const = default;
};

} // namespace QRTInternal

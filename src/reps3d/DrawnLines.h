#pragma once

#include "outlines/SaddleEdge.h"
#include "primitives3d/QRT3DLineGP.h"
#include "system/LargeArrays.h"

#include <array>
#include <cstdint>
#include <span>

class QRT3DBoundingGP;
class QRTOutlineBuilder;
struct QRTLeafView;

namespace QRTInternal {

/// Many lines of a body as one primitive: all its edges, or all that its outline may show from somewhere. Drivers that draw
/// it in many places at once read what stands beside each point.
class DrawnLines : public QRT3DLineGP
{
    QRTDeclareClass(DrawnLines, QRT3DLineGP)
public:
    /// Of edges: the point where the edge begins, and its pattern; and its colour, where each has one of its own. Of
    /// outlines: the normals of the triangles on both sides, the second one folded into a square; the first one is 0 at a
    /// border, which always shows, and longer than 1 by how far the wall of a hole lies behind its triangles. Of tubes and
    /// wires it is 1 / (1 + radius) long, and 1 / (1 + width of the narrower triangle) where a sharp edge stands out. The second one
    /// of a rim also tells how wide the side beside it is, see InnerWall.
    struct Beside
    {
        float first[3], second[2];

        void SetColor(std::uint32_t rgba) ///< in two numbers that floats keep as they are
        {
            second[0] = static_cast<float>(rgba >> 16);
            second[1] = static_cast<float>(rgba & 0xFFFF);
        }
    };

    DrawnLines(std::span<const float> points, LargeVector<Beside> beside, bool isOutline, bool hasColors = false,
               LargeVector<SaddleEdge> saddles = {});
    static DrawnLines* MakeOutline(std::span<QRT3DBoundingGP* const> surfaces,
                                   bool withSharpEdges); ///< null: there is none

    /// As it was worked out; of one surface if it is told. Null: there is none.
    static DrawnLines* MakeSeenOutline(const QRTOutlineBuilder& builder, const void* owner = nullptr,
                                       const std::array<float, 2>& opacity = {1, 0});

    bool IsOutline() const { return _isOutline; }
    bool HasColors() const { return _hasColors; } ///< in place of that of its look
    /// What holds everywhere, and what is added where the depth is 1. The second part shrinks as the depth grows.
    const std::array<float, 2>& GetOpacity() const { return _opacity; }
    std::span<const Beside> GetBeside() const { return _beside; }
    std::span<const SaddleEdge> GetSaddles() const { return _saddles; } ///< of the first edges of an outline
    DrawnLines* MakePartSeenFrom(const QRTLeafView& view) const;        ///< of an outline; null: none
    DrawnLines* MakePartBeside(std::span<const float> sides) const; ///< without these, see GetSidesOfEdges; null: none
    QRT3DLineGP* GetSeenOutline(const QRTLeafView& view) const;     ///< the caller's; null: none

private:
    template <class Is>
    DrawnLines* MakePart(Is isWanted) const; // isWanted(ends, beside)

    LargeVector<Beside> _beside; // of each point
    LargeVector<SaddleEdge> _saddles;
    bool _isOutline, _hasColors;
    std::array<float, 2> _opacity = {1, 0};
};

} // namespace QRTInternal

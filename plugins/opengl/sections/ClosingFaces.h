#pragma once

#include "geometry/BoxRound.h"
#include "opengl/meshes/Shape.h"
#include "opengl/shaders/View.h"
#include "renders/FrameArena.h"
#include "shared/SectionFaces.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

class MeetingFaces;

/// How the faces look that close a solid.
struct ClosingStyle
{
    Look look;
    std::uint32_t colour = 0, colourOfBorder = 0, colourOfEdges = 0;
    bool hasBorder = false, hasHoles = false; ///< a picture with clear pixels
    bool isBorderAlone = false;

    bool IsOpaque() const { return colour >> 24 == 255 && look.opacity == 1; }
};

/// Of the scene, as the eye sees them. Most solids lie along these, so that boxes are narrow there.
struct SceneAxes
{
    QRTMathVectorf x, y, z;

    QRTMathPointf operator()(const QRTMathPointf& seen) const
    {
        const QRTMathVectorf way(seen.x, seen.y, seen.z);
        return {way * x, way * y, way * z};
    }
};

/// Closes a solid where a plane cuts it. It stands in the eye's frame.
struct ClosingFace
{
    std::span<QRTMathPointf> corners;    ///< three for each triangle
    std::span<SectionFace::Side> border; ///< that is shown
    float level = 1;
    const ClosingStyle* style = nullptr;
    bool isBorderDrawn = false;

    // In which order
    int stream = 0;
    std::uint32_t rank = 0, number = 0;
    View::Four plane = {};   ///< the solid lies on its negative side
    QRTMathPointf low, high; ///< along the axes of the scene

    /// In its plane, as much as it has room for.
    void Place(const SectionFace& found, const WayToEye& toEye, const SceneAxes& axes);
    bool CoversBefore(const ClosingFace& other) const
    {
        return rank != other.rank ? rank < other.rank : number < other.number;
    }
};

/// Those of a view. In one plane the slimmest solid lies on top, see CutOrder: each face lies on its level, a step nearer than those
/// that it covers. Where other cuts and streams drew it before these, it rises and is drawn again. Of their borders it cuts off what
/// it covers.
class ClosingFaces
{
public:
    /// Those in a picture that stays, into which others are drawn again and again.
    class Kept
    {
        friend ClosingFaces;
        std::vector<ClosingFace> _faces;
        FrameArena _arena;
    };

    void BeginView(const SceneAxes& axes);
    Kept Keep();                  ///< all, at the end of the view
    void GoOn(const Kept& kept);  ///< in their picture, as long as they are there
    void BeginStream(int stream); ///< and what came later, where it comes again
    void ForgetStream();          ///< it comes once more

    const ClosingStyle* Add(const ClosingStyle& style);               ///< for as long as the view
    ClosingFace& Add(std::size_t cornerCount, std::size_t sideCount); ///< to this stream, with room for so many
    std::span<ClosingFace> GetAll() { return _faces; }
    const SceneAxes& GetAxes() const { return _axes; }
    /// From this one on they are new.
    void FindLevels(std::size_t firstNew, bool areHighlighted);
    /// Until the next one is added: those that lie on top of new ones, and are drawn again.
    std::span<const ClosingFace* const> GetRisen() const { return _risen; }
    bool HasBorders(bool areDrawn) const; ///< or are still to be drawn

private:
    std::vector<std::uint32_t> FindAt(const BoxRound<QRTMathPointf>& place) const;
    void GoThrough(std::span<const std::uint32_t> order, auto ask, auto add) const;
    void HideBorders(std::span<const std::uint32_t> order, std::size_t firstNew, MeetingFaces& uppers);
    void HideBorder(std::uint32_t lower, const MeetingFaces& uppers);
    bool Raise(std::span<const std::uint32_t> order, std::size_t firstNew, bool areHighlighted, MeetingFaces& all,
               BoxRound<QRTMathPointf>& place);

    std::vector<ClosingFace> _faces;
    FrameArena _arena; // for all that belongs to them
    SceneAxes _axes;
    std::vector<const ClosingFace*> _risen;
    int _stream = 0;
    std::size_t _countBefore = 0; // this stream
};

} // namespace QRTInternal

#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "picking/QRTPickPath.h"
#include "primitives3d/SolidTurn.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Solids are closed where they are cut, so that one sees a face there, though no surface lies in it. Such a face lies where the
/// line of sight comes out of what is cut away, and into a solid: behind that place it leaves the solid once more often than it
/// enters it. So does the face on the far side of a slice, where the line goes on into what is cut away. Of all solids below the
/// same cuts, whichever other filters they have, the face is of the one that CutOrder puts on top.
class CutFaces
{
public:
    struct Opening
    {
        double depth;            ///< in parts of the line
        double depthOnRay;       ///< in parts of the ray, which runs beside the line
        double rounding;         ///< what lies so little before it lies behind it too
        QRTMathVectorf outwards; ///< in the world
        bool isFarSide = false;  ///< the line goes on into what is cut away
    };
    struct Solid
    {
        QRTRef<QRTPickPath> hit; ///< of the wall where it ends
        std::vector<const QRTRep*> way;
        bool isOfFaces = false; ///< none of them is the cut's
    };
    struct Place ///< among the solids that a point of a cut holds: the first one lies on top
    {
        std::uint32_t rank, number; ///< of CutOrder, and in the scene
        auto operator<=>(const Place&) const = default;
    };
    struct Face
    {
        Opening opening;
        Solid solid;
        Place place;
    };

    /// Of one view, in the world. The line goes a little beside the middle of the pixel, where no edge and no corner is likely to
    /// lie; the ray goes through it.
    struct Line
    {
        QRTMathPointf from, to;
    };
    Line line, ray;

    void BeginFilter(bool cuts);
    bool IsInCut() const { return !_cuts.empty(); }
    void EndFilter();
    std::vector<Face> TakeFaces() { return std::exchange(_faces, {}); } ///< that the cuts of the view made

    // Of the innermost cut
    bool KnowsOpenings() const { return _cuts.back().sums.has_value(); }
    void SetOpenings(const std::vector<Opening>& openings);
    bool HasOpenings() const { return !_cuts.back().sums->empty(); }
    /// Of a surface on the ray, which clicks find also in the plane of a cut or a little before it: there the cut's face
    /// hides it.
    double GetDepthSeen(double depth) const;
    void BeginSolid(SolidTurn turn, float determinant);          ///< of the matrix that places it
    bool IgnoresNormals() const { return _turn.ignoresNormals; } ///< of the current solid
    void EndSolid();
    /// Where the line goes through a surface of a solid, the way that its normal points or against it; getSolid() is
    /// asked for what ends there. One wall of glass, also before the cut, tells that the solid is: its bores may be opaque.
    template <class GetSolid>
    void AddWall(double depth, bool isOutwards, bool isGlass, GetSolid getSolid)
    {
        _isGlass |= isGlass;
        const bool isLeaving = isOutwards != _turn.isInwards;
        const Solid* solid = nullptr;
        for (Sum& sum : *_cuts.back().sums) {
            const Opening& opening = sum.opening;
            if (depth <= opening.depth + (isLeaving ? opening.rounding : -opening.rounding))
                continue;
            sum.current.count += isLeaving ? 1 : -1;
            if (!isLeaving || depth >= sum.current.end)
                continue;
            sum.current.end = depth;
            sum.current.solid = solid ? *solid : getSolid();
            solid = &sum.current.solid;
        }
    }

private:
    struct Walls // behind an opening
    {
        int count = 0; // by which the line leaves solids, without those by which it enters some
        double end = std::numeric_limits<double>::infinity(); // the first one by which it leaves
        Solid solid;                                          // which ends there
    };
    struct Sum
    {
        Opening opening;
        Walls current = {};
        Solid top = {};
        Place placeOfTop = {~0u, 0};
    };
    struct Cut
    {
        std::optional<std::vector<Sum>> sums;
        std::vector<Face> faces; // of cuts within
    };

    static void Add(Face face, std::vector<Face>& faces);

    std::vector<Face> _faces;
    std::vector<Cut> _cuts;     // one inside the other
    std::vector<bool> _areCuts; // the open filters
    Place _place = {};          // of the current solid
    SolidTurn _turn;            // the same
    bool _isGlass = false;      // the same
};

} // namespace QRTInternal

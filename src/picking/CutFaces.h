#pragma once

#include "clipping/SolidCut.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "picking/QRTPickPath.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

class QRT3DBoundingSphere;

namespace QRTInternal {

/// Solids are closed where they are cut, so that one sees a face there, though no surface lies in it. Where the line of sight comes
/// out of what is cut away each solid is asked whether its cut holds that place, and where it goes on into what is cut away too: the
/// far side of a slice. Of all solids below the same cuts, whichever other filters they have, the face is of the one that CutOrder
/// puts on top.
class CutFaces
{
public:
    struct Opening
    {
        double depth;            ///< in parts of the line
        double depthOnRay;       ///< in parts of the ray, which runs beside the line
        double rounding;         ///< a surface so near to it lies behind it
        QRTMathVectorf outwards; ///< in the world
        bool isFarSide = false;  ///< the line goes on into what is cut away
    };
    struct Solid
    {
        QRTRef<QRTPickPath> hit;
        std::vector<const QRTRep*> way;
        bool isOfFaces = false; ///< each is a hit of its own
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
    bool KnowsOpenings() const { return _cuts.back().asked.has_value(); }
    void SetOpenings(const std::vector<Opening>& openings);
    bool HasOpenings() const { return !_cuts.back().asked->empty(); }
    /// Of a surface on the ray, which clicks find also in the plane of a cut or a little before it: there the cut's face
    /// hides it.
    double GetDepthSeen(double depth) const;
    void BeginSolid(const SolidTurn& turn, const QRT4x4Matrix& toWorld, const QRT3DBoundingSphere& round);
    void EndSolid();
    /// add(cutter): gives it some of the walls. getSolid() is asked with the first ones. One wall of glass tells that the solid is: its
    /// bores may be opaque.
    template <class Add, class GetSolid>
    void AddWalls(Add add, bool isGlass, GetSolid getSolid)
    {
        for (Asked& asked : *_cuts.back().asked)
            if (asked.isNear)
                add(asked.cutter);
        _isGlass |= isGlass;
        if (!_solid.hit)
            _solid = getSolid();
    }

private:
    struct Asked
    {
        Opening opening;
        bool isNear = false; // it lies in the sphere round the current solid
        QRTMathPoint inSolid = {};
        SolidCutter cutter = {};
        Solid top = {};
        Place placeOfTop = {~0u, 0};
    };
    struct Cut
    {
        std::optional<std::vector<Asked>> asked;
        std::vector<Face> faces; // of cuts within
    };

    static void Add(Face face, std::vector<Face>& faces);

    std::vector<Face> _faces;
    std::vector<Cut> _cuts;     // one inside the other
    std::vector<bool> _areCuts; // the open filters
    // Of the current solid
    Place _place = {};
    Solid _solid;
    bool _isGlass = false;
};

} // namespace QRTInternal

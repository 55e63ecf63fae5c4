#pragma once

#include "clipping/PolygonCuts.h"
#include "clipping/QRTSectionTree.h"

#include <vector>

namespace QRTInternal {

/// Makes a tree of what parts kept from removed space.
class BorderTree
{
public:
    struct Border
    {
        Polygon polygon;
        int plane;
        bool isRemovedAbove;
    };

    BorderTree(std::vector<HalfSpace> planes, double tolerance) : _planes(std::move(planes)), _tolerance(tolerance) {}

    /// Adds what parts a cell, and answers its node; or `ifNone`, where nothing does.
    std::int32_t Add(std::vector<Border> borders, std::int32_t ifNone);
    std::int32_t Add(const QRTSectionTree::Node& node); ///< as it is
    void SetWays(std::int32_t node, std::int32_t above, std::int32_t below);
    /// What lies in the plane is in neither.
    void Part(std::vector<Border> borders, const HalfSpace& plane, std::vector<Border>& above,
              std::vector<Border>& below) const;

    const QRTSectionTree& GetTree() const { return _tree; }
    const QRTMathPoint& GetPlace(std::int32_t node) const { return _places[node]; } ///< on its plane, in its cell

private:
    const Border* Choose(const std::vector<Border>& borders) const;
    int GetSide(const Polygon& polygon, const HalfSpace& plane) const;

    std::vector<HalfSpace> _planes;
    double _tolerance;
    QRTSectionTree _tree;
    std::vector<QRTMathPoint> _places;
};

} // namespace QRTInternal

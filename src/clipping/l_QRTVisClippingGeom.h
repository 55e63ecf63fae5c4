#pragma once

#include "clipping/PolygonCuts.h"
#include "mathematics/QRTMathPlane.h"

#include <atomic>
#include <span>

/// Where a geometry cuts. It never changes: setters of its handle make a new one, so that frames under way keep theirs.
class l_QRTVisClippingGeom
{
public:
    /// Where a section ends, and the number of the one that goes on there.
    struct Limit : QRTInternal::HalfSpace
    {
        int neighbour;
    };

    /// A piece of a plane. Without a direction it cuts nothing and only keeps its number.
    struct Section
    {
        QRTMathPlane plane;
        QRTMathVector towardsRemoved;
        std::vector<Limit> limits; ///< its piece lies in all of them
        bool hasParallelNeighbour = false;

        bool IsCutting() const { return towardsRemoved.SquaredLength() > 0; }
    };

    l_QRTVisClippingGeom(const l_QRTVisClippingGeom&) = delete;
    l_QRTVisClippingGeom& operator=(const l_QRTVisClippingGeom&) = delete;
    unsigned AddRef() { return ++_references; }
    unsigned Release()
    {
        const unsigned count = --_references;
        if (count == 0)
            delete this;
        return count;
    }

    std::span<const Section> GetSections() const { return _sections; }
    /// What lies within reach of each section, where together they are one sheet that parts all space in two; else nothing.
    virtual std::vector<QRTInternal::Polygon> GetSheet(double /*reach*/) const { return {}; }
    /// Whoever passes a section towards its removed side comes one level higher. The points lie within reach along each axis.
    virtual std::vector<int> GetLevels(std::span<const QRTMathPoint> points, double reach) const = 0;
    virtual int GetSectionCount() const { return static_cast<int>(_sections.size()); }
    virtual unsigned GetBiggestCoordinate() const = 0;

protected:
    l_QRTVisClippingGeom() = default;
    virtual ~l_QRTVisClippingGeom() = default;

    std::vector<Section> _sections;

private:
    std::atomic<unsigned> _references = 1;
};

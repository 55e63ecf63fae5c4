#pragma once

#include "clipping/QRTSectionTree.h"
#include "clipping/l_QRTVisClippingGeom.h"
#include "mathematics/QRTMathBox.h"

#include <span>
#include <unordered_map>
#include <vector>

namespace QRTInternal {

/// The space round a model, divided by sections into convex cells. Cells that no section parts are a zone, and a zone goes as
/// soon as one of its faces lies on the removed side of a section.
///
/// A plane only cuts the cells that its section reaches: what lies beyond stays in one piece, and so there are few. Edges
/// that were cut from one side keep their new points in a table; the faces beside them take them in when they are read.
class SectionPartition
{
public:
    struct Section
    {
        int geometry = 0, number = 0;
        bool operator==(const Section&) const = default;
    };
    struct Face
    {
        std::vector<int> points;       ///< convex; several may stand on one line
        int cells[2] = {-1, -1};       ///< on both its sides; -1: the end of the partition
        int plane = -1;                ///< of those that cut
        std::vector<Section> sections; ///< on which it lies
        int removedSide = -1;          ///< of its sections: the place of a cell
    };
    struct Cell
    {
        std::vector<int> faces;
        int zone = 0;
        QRTMathBox box = {}; ///< along the directions of the first section
    };

    using Geometries = std::span<const l_QRTVisClippingGeom* const>;
    static double GetHalfOfBox(Geometries geometries); ///< round all that they divide
    /// Of that. Single-precision points that should lie in one plane lie in it but for less.
    static constexpr double Tolerance = 1e-8;

    explicit SectionPartition(Geometries geometries);

    /// Nothing cuts, or there are more cells than anybody could wait for.
    bool HasFailed() const { return _hasFailed; }
    int GetBoxGeometry() const { return _boxGeometry; } ///< the box counts as one more

    const std::vector<QRTMathPoint>& GetPoints() const { return _points; }
    const std::vector<Face>& GetFaces() const { return _faces; }
    const std::vector<Cell>& GetCells() const { return _cells; }
    int GetZoneCount() const { return static_cast<int>(_isZoneFull.size()); }
    bool IsZoneFull(int zone) const { return _isZoneFull[zone - 1]; } ///< numbered from 1
    bool IsFull(int cell) const { return cell >= 0 && IsZoneFull(_cells[cell].zone); }

    QRTSectionTree MakeTree() const;

private:
    struct Plane
    {
        QRTMathVector normal;
        double offset;

        double Measure(const QRTMathPoint& point) const { return normal * QRTMathVector(point) + offset; }
    };
    struct Cut
    {
        Section section;
        const l_QRTVisClippingGeom::Section* shape;
        int plane;
    };

    void MakeBox(double half);
    void AddCuts(Geometries geometries);
    void CutAll(std::size_t from, std::size_t to);
    void CutBy(const Cut& cut);
    void Measure(Cell& cell) const;
    std::vector<HalfSpace> GetReach(const Cut& cut) const;
    bool IsReached(const Cell& cell, const Cut& cut) const;
    int CutEdge(int from, int to);
    void TakeNewPoints(Face& face);
    void Split(int cell, const Cut& cut);
    std::vector<int> GetRim(const Cell& cell, const Plane& plane) const;
    void FindFacesOnSections(Geometries geometries);
    void FindZones();
    QRTMathPoint GetMiddle(std::vector<int> points) const; ///< each counts once

    double _tolerance = 0;
    int _boxGeometry = 0;
    bool _hasFailed = false;
    std::vector<Plane> _planes;
    std::vector<Cut> _cuts;
    std::vector<QRTMathPoint> _points;
    std::vector<double> _distances; // of the points, from the plane that cuts now
    std::unordered_map<std::uint64_t, int> _middles;
    std::vector<bool> _marksOfMiddles; // most edges have none, and their mark tells at once
    std::vector<Face> _faces;
    std::vector<Cell> _cells;
    std::vector<bool> _isZoneFull;
};

} // namespace QRTInternal

#pragma once

#include "outlines/QRTOutlineBuilder.h"

#include <utility>

/// The outline of a tube round a polyline. Where it is seen from the side, two lines lead from section to section; where it
/// comes towards the eye, the edges between triangles that are seen and others that aren't.
class QRT3DCurvedPipeOutlineBuilder : public QRTOutlineBuilder
{
public:
    /// A ring of points for each section, and the normals of the two ends. All is copied, and takes the place of the former
    /// tube.
    void AddTesselation(const float* centres, int sectionCount, const float* ringPoints, int pointsPerRing,
                        const float* startDirection, const float* endDirection);
    void AddSurface(QRT3DBoundingGP& surface) override;
    void ComputeOutlines() override; ///< none for fewer than two sections or three points a ring

private:
    /// The sides of a strip between two rings: for each place on the ring whether its two triangles are seen.
    using Strip = std::vector<std::pair<bool, bool>>;

    const QRTMathPointf& GetPoint(int section, int i) const { return _rings[section * _ringSize + i % _ringSize]; }
    QRTMathVectorf GetOutward(int section, int i) const { return GetPoint(section, i) - _centres[section]; }
    int GetBefore(int i) const { return i > 0 ? i - 1 : _ringSize - 1; }
    bool IsEndOn(int section) const;
    bool IsSideSeen(int section, int i) const; ///< the flat piece before the point
    std::pair<int, int> FindSilhouette(int section) const;
    Strip GetStrip(int section) const;
    void AddOutlinesOfTriangles(int section, bool isLast);
    void AddOutlinesOfEnd(int section, int neighbour, const QRTMathVectorf& direction);

    std::vector<QRTMathPointf> _centres, _rings;
    int _ringSize = 0;
    QRTMathVectorf _startDirection, _endDirection;
};

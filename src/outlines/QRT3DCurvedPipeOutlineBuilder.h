#pragma once

#include "outlines/QRTOutlineBuilder.h"

#include <utility>

/// The outline of a tube round a polyline: the edges between triangles that are seen and others that aren't.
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
    /// For each place on the ring whether its two triangles are seen.
    using Strip = std::vector<std::pair<bool, bool>>;

    const QRTMathPointf& GetPoint(int section, int i) const { return _rings[section * _ringSize + i % _ringSize]; }
    QRTMathVectorf GetOutward(int section, int i) const { return GetPoint(section, i) - _centres[section]; }
    Strip GetStrip(int section) const; ///< from there to the next one

    std::vector<QRTMathPointf> _centres, _rings;
    int _ringSize = 0;
    bool _isClosed = false;
    QRTMathVectorf _startDirection, _endDirection;
};

#pragma once

#include "outlines/QRTOutlineBuilder.h"

/// The outline of a cylinder: the two lines where its side turns away, and an arc of each end; seen along its axis the
/// circle of the visible end.
class QRT3DCylinderOutlineBuilder : public QRTOutlineBuilder
{
public:
    /// The first circle with a normal for each point, the vector to the second circle, and its direction. All is copied,
    /// and takes the place of the former cylinder.
    void AddTesselation(const float* points, int count, const float* normals, const float* axisVector,
                        const float* axisDirection);
    void AddSurface(QRT3DBoundingGP& surface) override;
    void ComputeOutlines() override;

private:
    struct Point
    {
        QRTMathPointf first, second; ///< on the two circles
        QRTMathVectorf normal;
    };

    int GetCount() const { return static_cast<int>(_ring.size()); }
    int GetBefore(int i) const { return i > 0 ? i - 1 : GetCount() - 1; }
    bool IsSideSeen(int i) const; ///< the flat piece before the point
    void AddCircle(QRTMathPointf Point::*circle);
    void AddArc(QRTMathPointf Point::*circle, int from, int to, bool isSeen);

    std::vector<Point> _ring;
    QRTMathVectorf _axis;
};

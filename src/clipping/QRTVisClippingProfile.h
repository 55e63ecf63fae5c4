#pragma once

#include "clipping/QRTVisClippingGeom.h"

/// A cut along a polyline, which reaches through the whole model in one direction. The first and the last segment go on without
/// end.
class QRTVisClippingProfile : public QRTVisClippingGeom
{
    friend class QRTDmuAccess;

public:
    /// The sign of the orientation chooses the side that is removed. 0: nothing is.
    static QRTVisClippingProfile* Create(const QRTMathPointf& origin, const QRTMathDirectionf& direction,
                                         int orientation);

    /// Copies x, y and z of each point. With 0 points the polyline stays as it is.
    void SetPolygon(int count, const float* points);
    void GetPolygon(int& count, const float*& points) const; ///< the points are valid until the next change
    void SetClippingOrientation(int orientation);
    int GetClippingOrientation() const;

    QRTVisClippingGeom* Freeze() const override;

private:
    QRTVisClippingProfile() = default;
    const QRTMathDirectionf& GetDirection() const;
};

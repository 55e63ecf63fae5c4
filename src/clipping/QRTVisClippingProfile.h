#pragma once

#include "clipping/QRTVisClippingGeom.h"

/// A polyline, swept along a direction: each of its segments is a section. The first and the last go on without end.
class QRTVisClippingProfile : public QRTVisClippingGeom
{
    friend class QRTDmuAccess;

public:
    /// The sign of the orientation chooses the removed side; 0 cuts nothing.
    static QRTVisClippingProfile* Create(const QRTMathPointf& origin, const QRTMathDirectionf& direction,
                                         int orientation);

    void SetPolygon(int count, const float* points);         ///< x, y and z of each, copied; without any it stays
    void GetPolygon(int& count, const float*& points) const; ///< lasts until the next change
    void SetClippingOrientation(int orientation);
    int GetClippingOrientation() const;

    QRTVisClippingGeom* Freeze() const override;

private:
    QRTVisClippingProfile() = default;
    const QRTMathDirectionf& GetDirection() const;
};

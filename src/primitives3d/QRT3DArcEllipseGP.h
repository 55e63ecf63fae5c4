#pragma once

#include "foundation/QRTDynamicGP.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <numbers>
#include <vector>

/// An arc of an ellipse in space. The settings for accuracy tell how many points it gets. Angles are in radians, and go from the
/// axis towards normal ^ axis. Give both vectors a length of 1: others scale the arc.
class QRT3DArcEllipseGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DArcEllipseGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DArcEllipseGP(); ///< a full turn with radii of 0
    QRT3DArcEllipseGP(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius, float secondRadius,
                      const QRTMathVectorf& axis, float startAngle, float endAngle,
                      int fine); ///< with `fine` 1 a full turn has 400 segments, whatever the settings tell

    void Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal, const QRTMathVectorf& axis);
    void Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius, float secondRadius,
                const QRTMathVectorf& axis, float startAngle, float endAngle, int fine);
    void Modify(const QRTMathPointf& centre, float firstRadius, float secondRadius, float startAngle, float endAngle);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;
    virtual void FixArcGP(int fixed) { _isFixedSize = fixed & 1; } ///< 1: the radii are millimetres of the screen
    bool IsFixedSize() const { return _isFixedSize; }
    int DetailCulling(QRTRender* render) override;

protected:
    void BuildArcEllipse(); ///< call it after each change
    void StreamFields(QRTStreamer& streamer);

private:
    std::vector<float>& Tessellate(const QRTRender& render) const; ///< empty: nothing to see

    QRT3DBoundingSphere _sphere;
    double _firstRadius = 0, _secondRadius = 0;
    double _startAngle = 0, _endAngle = 2 * std::numbers::pi_v<float>;
    QRTMathPointf _centre;
    QRTMathVectorf _axis{1, 0, 0}, _normal{1, 0, 0};
    std::int32_t _isFine = 0;
    bool _isFixedSize = false;
};

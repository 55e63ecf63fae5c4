#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives2d/PageMark.h"

#include <initializer_list>
#include <vector>

/// An arc of an ellipse in a drawing, or the area within it. The settings for accuracy tell how many points it gets. Angles are in
/// radians, and go counter-clockwise from the first axis.
class QRT2DArcEllipseGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DArcEllipseGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DArcEllipseGP() = default; ///< draws nothing
    QRT2DArcEllipseGP(const QRTMathPoint2D& centre, double firstRadius, double secondRadius, double startAngle,
                      double endAngle, double axisAngle, int filled,
                      int fine); ///< with `fine` 1 a full turn has 400 segments, whatever the settings tell
    QRT2DArcEllipseGP(const QRTMathPoint2Df& centre, double firstRadius, double secondRadius, double startAngle,
                      double endAngle, double axisAngle, int filled, int fine)
        : QRT2DArcEllipseGP(QRTMathPoint2D(centre), firstRadius, secondRadius, startAngle, endAngle, axisAngle, filled,
                            fine)
    {}

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    int IsFilled() const { return _isFilled; }
    bool LieOnPage() const { return _pageMark.LieOnPage(); }
    void Modify(const float centre[2], float firstRadius, float secondRadius);
    void Get(double** centre, double* firstRadius, double* secondRadius, double* startAngle, double* endAngle,
             double* axisAngle);

protected:
    void StreamFields(QRTStreamer& streamer, std::initializer_list<double*> numbers);
    void UnStreamFields(QRTStreamer& streamer, std::initializer_list<double*> numbers);

    QRTMathPoint2D _centre;
    double _firstRadius = 0, _secondRadius = 0;
    double _startAngle = 0, _endAngle = 0, _axisAngle = 0;
    double _cosine = 0, _sine = 0; // of the start angle, as streams keep them
    std::int32_t _isFilled = 0, _isFine = 0;

private:
    void OrderAngles();
    std::vector<float>& Tessellate(const QRTRender& render) const; ///< empty: nothing to see
    double GetSag(const QRTRender& render) const;
    double GetLargerRadius() const;
    QRTInternal::PageMark _pageMark;
};

#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "system/QRTWatched.h"
#include "viewers/QRTIndicator.h"

class QRT2DViewpoint;
class QRTDeviceEvent;
class QRTMouseEvent;
class QRTTransformationIndicate;

/// Each adds the way of the cursor, in units of the model: to the place, to the lengths of both axes, or to the end of
/// the x axis, which the y axis follows. So turning scales too; who wants none of that takes the angle alone.
enum IndicationStyle : std::int32_t { QRTIndicateTranslation = 1, QRTIndicateScaling, QRTIndicateTurning };

/// Lets the user drag, scale and turn a transformation of the plane.
class QRT2DIndicator : public QRTIndicator
{
    QRTDeclareClass(QRT2DIndicator, QRTIndicator)
public:
    QRT2DIndicator(QRTCommand* father, const QRTString& name, QRT2DViewpoint& viewpoint, IndicationStyle main,
                   IndicationStyle alternate); ///< the alternate one while the middle button is held too
    ~QRT2DIndicator() override;

    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;

    virtual QRTMathTransformation2D GetIndication() const { return _indication; }
    virtual void SetIndication(const QRTMathTransformation2D& indication) { _indication = indication; }

protected:
    QRTMathPoint2D GetIntersection(QRTDeviceEvent* event) const; ///< the model point under the cursor
    MInfo MouseManipulate(QRTDeviceEvent* event, IndicationStyle style);

private:
    QRTMouseEvent* TakeMouseEvent(QRTViewerEvent& event);
    QRTTransformationIndicate& GetTransformationIndicate() const;

    QRT2DViewpoint& _viewpoint2D;
    QRTWatched<QRTVizViewer> _eventViewer;
    const IndicationStyle _mainStyle, _alternateStyle;
    IndicationStyle _style;
    QRTMathPoint2D _start; // where the last step ended
    QRTMathTransformation2D _indication;
};

#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "system/QRTWatched.h"
#include "viewers/QRTIndicator.h"

class QRT2DViewpoint;
class QRTDeviceEvent;
class QRTMouseEvent;
class QRTTransformationIndicate;

/// What the way of the cursor changes, in units of the drawing: the place, the lengths of both axes, or the end of the x axis. The
/// y axis follows that end, so that turning also scales. If you don't want that, take only the angle.
enum IndicationStyle : std::int32_t { QRTIndicateTranslation = 1, QRTIndicateScaling, QRTIndicateTurning };

/// Lets the user move, scale and turn something in a drawing.
class QRT2DIndicator : public QRTIndicator
{
    QRTDeclareClass(QRT2DIndicator, QRTIndicator)
public:
    QRT2DIndicator(QRTCommand* father, const QRTString& name, QRT2DViewpoint& viewpoint, IndicationStyle main,
                   IndicationStyle alternate); ///< it works in the alternate style while the middle button is held too
    ~QRT2DIndicator() override;

    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;

    virtual QRTMathTransformation2D GetIndication() const { return _indication; }
    virtual void SetIndication(const QRTMathTransformation2D& indication) { _indication = indication; }

protected:
    QRTMathPoint2D GetIntersection(QRTDeviceEvent* event) const; ///< the point of the drawing under the cursor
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

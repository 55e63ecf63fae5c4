#include "viewers/QRT2DIndicator.h"

#include "viewers/QRTTransformationIndicate.h"
#include "viewpoints/QRT2DViewpoint.h"

QRT2DIndicator::QRT2DIndicator(QRTCommand* father, const QRTString& name, QRT2DViewpoint& viewpoint,
                               IndicationStyle main, IndicationStyle alternate)
    : QRTIndicator(father, name, &viewpoint, CreateMediator("QRT2DIndicatorMediator")),
      _mainStyle(main),
      _alternateStyle(alternate),
      _style(main)
{
    _indicateEvent->Release();
    _indicateEvent = new QRTTransformationIndicate;
}

QRT2DIndicator::~QRT2DIndicator() = default;

MInfo QRT2DIndicator::BeginManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTIndicator::BeginManipulate(event, origin);
}

MInfo QRT2DIndicator::Manipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTIndicator::Manipulate(event, origin);
}

QRTMathPoint2D QRT2DIndicator::GetIntersection(QRTDeviceEvent*) const
{
    return {};
}

MInfo QRT2DIndicator::MouseManipulate(QRTDeviceEvent*, IndicationStyle)
{
    return 0;
}

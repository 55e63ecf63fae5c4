/*
 * Hands the base indicator its viewpoint and mediator, and adds no handling itself.
 */
#include "viewers/QRT3DIndicator.h"

#include "viewpoints/QRT3DViewpoint.h"

QRT3DIndicator::QRT3DIndicator(QRTCommand* father, const QRTString& name, QRT3DViewpoint& viewpoint)
    : QRTIndicator(father, name, &viewpoint, CreateMediator("QRT3DIndicatorMediator"))
{}

/*
 * Keeps the one factory pointer of the process, null until it is set; a later call replaces it,
 * and null takes it away.
 */
#include "foundation/QRTVizBaseManipulatorMediator.h"

#include "viewers/QRT2DIndication.h"

namespace {

const QRTVizManipulatorMediatorAbstractFactory* registeredFactory = nullptr;

}

void QRTVizBaseManipulatorMediator::SetIndication2D(QRT2DIndication) {}

const QRTVizManipulatorMediatorAbstractFactory* fGetManipulatorMediatorFactory()
{
    return registeredFactory;
}

void fSetManipulatorMediatorFactory(QRTVizManipulatorMediatorAbstractFactory* factory)
{
    registeredFactory = factory;
}

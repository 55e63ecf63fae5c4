#pragma once

#include "system/QRTEventSubscriber.h"

class QRTManipulator;
class QRTModelIdentificator;
class QRTRep;
class QRTViewpoint;

/// Hears when reps, viewpoints and manipulators end. An application that keeps data about them derives a class from it, and
/// registers an object.
class QRTVizBaseAbstractManager : public QRTEventSubscriber
{
    QRTDeclareClass(QRTVizBaseAbstractManager, QRTEventSubscriber)
public:
    virtual void UnreferenceRep(QRTRep* rep, QRTModelIdentificator* identificator, int flag) = 0;
    virtual void UnreferenceViewpoint(QRTViewpoint* viewpoint) = 0;
    virtual void UnreferenceManipulator(QRTManipulator* manipulator) = 0;
};

QRTVizBaseAbstractManager* sGetVizBaseManager(); ///< null: none is registered
void sSetVizBaseManager(QRTVizBaseAbstractManager* manager);

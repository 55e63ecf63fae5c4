#pragma once

#include "system/QRTEventSubscriber.h"

class QRTManipulator;
class QRTModelIdentificator;
class QRTRep;
class QRTViewpoint;

/// An application that keeps records of its own about reps, viewpoints and manipulators registers one of these and
/// hears when they end.
class QRTVizBaseAbstractManager : public QRTEventSubscriber
{
    QRTDeclareClass(QRTVizBaseAbstractManager, QRTEventSubscriber)
public:
    virtual void UnreferenceRep(QRTRep* rep, QRTModelIdentificator* identificator, int flag) = 0;
    virtual void UnreferenceViewpoint(QRTViewpoint* viewpoint) = 0;
    virtual void UnreferenceManipulator(QRTManipulator* manipulator) = 0;
};

QRTVizBaseAbstractManager* sGetVizBaseManager(); ///< null: none registered
void sSetVizBaseManager(QRTVizBaseAbstractManager* manager);

#pragma once

#include "system/QRTBaseUnknown.h"

class QRT2DIndication;
class QRTNotification;
class QRTViewpoint;
class QRTVizViewer;

/// Stands between a manipulator and the application, which derives its own. The base keeps where the manipulator works.
class QRTVizBaseManipulatorMediator : public QRTBaseUnknown
{
public:
    virtual void* DecodeInfo(const char* /*name*/, QRTNotification*) { return nullptr; }

    void SetViewpoint(QRTViewpoint* viewpoint) { _viewpoint = viewpoint; }
    void SetViewer(QRTVizViewer* viewer) { _viewer = viewer; }
    QRT2DIndication* GetIndication2DPtr() { return nullptr; }
    void SetIndication2D(QRT2DIndication indication); ///< keeps nothing of it

protected:
    QRTViewpoint* _viewpoint = nullptr; // neither is owned
    QRTVizViewer* _viewer = nullptr;
};

/// Makes the application's mediators by their names.
class QRTVizManipulatorMediatorAbstractFactory
{
public:
    virtual QRTVizBaseManipulatorMediator* CreateMediator(const char* name) const = 0; ///< null: no such kind

protected:
    ~QRTVizManipulatorMediatorAbstractFactory() = default;
};

const QRTVizManipulatorMediatorAbstractFactory* fGetManipulatorMediatorFactory();       ///< null: none registered
void fSetManipulatorMediatorFactory(QRTVizManipulatorMediatorAbstractFactory* factory); ///< stays the application's

#pragma once

#include "system/QRTBaseUnknown.h"

class QRT2DIndication;
class QRTNotification;
class QRTViewpoint;
class QRTVizViewer;

/// Stands between a manipulator and the application, which derives a class from it. This base knows where the manipulator works.
class QRTVizBaseManipulatorMediator : public QRTBaseUnknown
{
public:
    virtual void* DecodeInfo(const char* /*name*/, QRTNotification*) { return nullptr; }

    void SetViewpoint(QRTViewpoint* viewpoint) { _viewpoint = viewpoint; }
    void SetViewer(QRTVizViewer* viewer) { _viewer = viewer; }
    QRT2DIndication* GetIndication2DPtr() { return nullptr; }
    void SetIndication2D(QRT2DIndication indication); ///< does nothing here

protected:
    QRTViewpoint* _viewpoint = nullptr; // neither is owned
    QRTVizViewer* _viewer = nullptr;
};

/// Makes the mediators of the application by their names.
class QRTVizManipulatorMediatorAbstractFactory
{
public:
    virtual QRTVizBaseManipulatorMediator* CreateMediator(const char* name) const = 0; ///< null: there is no such kind

protected:
    ~QRTVizManipulatorMediatorAbstractFactory() = default;
};

/// Null: the application has set none.
const QRTVizManipulatorMediatorAbstractFactory* fGetManipulatorMediatorFactory();
/// The factory still belongs to the application.
void fSetManipulatorMediatorFactory(QRTVizManipulatorMediatorAbstractFactory* factory);

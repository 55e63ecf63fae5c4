#pragma once

#include "basics/QRTVizBaseCodeExtension.h"

/// Helps to find faults. It hears of each QRTComputeHRV, and what that draws, while a session is recorded or replayed and the
/// environment variable VIS_DEBUG_DUMPDL_HRV is set. It doesn't hear of changes in scenes.
///
/// The library has none itself. Another library may register one, which is made at the first call of GetChangeManager:
///
///     const QRTVizBaseCodeExtensionID registration("Library", "VisEChangeManager", "QRTVisChangeManager", MakeManager);
class QRTVisChangeManager : public QRTVizBaseCodeExtension
{
    QRTDeclareClass(QRTVisChangeManager, QRTVizBaseCodeExtension)
public:
    static QRTVisChangeManager* GetChangeManager(); ///< null: no library has one
    static const QRTVizBaseCodeExtensionID* ClassID();
    const QRTVizBaseCodeExtensionID* GetID() const override { return ClassID(); }

    virtual void Register(void* object) = 0; ///< tells that this object will send events
    virtual void Unregister(void* object) = 0;
    /// Null: nobody wants this event.
    virtual void* CreateEvent(void* sender, const char* family, const char* name) = 0;
    virtual void AddPointer(void* event, const char* name, void* value) = 0;
    virtual void Send(void* event) = 0;
    virtual QRTVisChangeManager* GetManager() = 0; ///< the manager that is used, which may be another object

protected:
    QRTVisChangeManager() = default;
    ~QRTVisChangeManager() override;
};

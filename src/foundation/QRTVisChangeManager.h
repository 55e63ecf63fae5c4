#pragma once

#include "basics/QRTVizBaseCodeExtension.h"

/// Helps to find faults: while a session is recorded or replayed and the environment variable VIS_DEBUG_DUMPDL_HRV is set, it
/// hears of each QRTComputeHRV and what that draws. Nobody tells it when a scene changes.
///
/// Another library may bring one, which is looked up when it is first asked for; once it has ended there is none any more:
///
///     const QRTVizBaseCodeExtensionID registration("Library", "VisEChangeManager", "QRTVisChangeManager", MakeManager);
class QRTVisChangeManager : public QRTVizBaseCodeExtension
{
    QRTDeclareClass(QRTVisChangeManager, QRTVizBaseCodeExtension)
public:
    static QRTVisChangeManager* GetChangeManager(); ///< null: none
    static const QRTVizBaseCodeExtensionID* ClassID();
    const QRTVizBaseCodeExtensionID* GetID() const override { return ClassID(); }

    virtual void Register(void* object) = 0; ///< it will send events
    virtual void Unregister(void* object) = 0;
    virtual void* CreateEvent(void* sender, const char* family, const char* name) = 0; ///< null: nobody wants it
    virtual void AddPointer(void* event, const char* name, void* value) = 0;
    virtual void Send(void* event) = 0;
    virtual QRTVisChangeManager* GetManager() = 0; ///< the object to use, which may be another one

protected:
    QRTVisChangeManager() = default;
    ~QRTVisChangeManager() override;
};

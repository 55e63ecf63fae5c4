#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTRef.h"

class QRT3DBagRep;
class QRT3DRep;
class QRTILockBytes2;
class QRTUnicodeString;
class QRTVRXContainer;
class QRTVRXContainerPath;

/// Gives access to the data that applications keep in a scene file. Each container is found by its path. It is a copy in memory,
/// which belongs to the caller. Null: there is no such container. The number isn't used.
class QRTIVRXDocument : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVRXDocument, QRTBaseUnknown)
public:
    virtual QRTVRXContainer* GetVRXContainer(const QRTVRXContainerPath& path, int) = 0;
    virtual QRTVRXContainer* GetVRXContainer(const QRTUnicodeString& name, int) = 0;
};

/// A scene file as a document. It reads the scene once, and single containers without the scene. It offers QRTIVRXDocument.
class QRTVizVRXDocument : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizVRXDocument, QRTBaseUnknown)
public:
    QRTVizVRXDocument() = default;
    explicit QRTVizVRXDocument(QRTILockBytes2* file);
    explicit QRTVizVRXDocument(const char* path);
    QRTVizVRXDocument(const QRTVizVRXDocument&) = delete;
    QRTVizVRXDocument& operator=(const QRTVizVRXDocument&) = delete;
    ~QRTVizVRXDocument() override;

    /// The scene belongs to the document; null: it couldn't be read, and the next call tries again.
    QRT3DRep* GiveRep();
    virtual QRTVRXContainer* GetVRXContainer(const QRTVRXContainerPath& path, int);
    virtual QRTVRXContainer* GetVRXContainer(const QRTUnicodeString& name, int);

private:
    QRTRef<QRTILockBytes2> _file;
    QRT3DBagRep* _bag = nullptr; // the scene hangs below it, so that nobody else ends it
    QRT3DRep* _scene = nullptr;
};

QRTBaseUnknown* CreateTIEQRTIVRXDocumentQRTVizVRXDocument(QRTBaseUnknown* object);

#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTRef.h"

class QRT3DBagRep;
class QRT3DRep;
class QRTILockBytes2;
class QRTUnicodeString;
class QRTVRXContainer;
class QRTVRXContainerPath;

/// What applications keep in a scene file, by its place below that of all of them. In memory, and the caller's; null: there
/// is none. The number isn't used.
class QRTIVRXDocument : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVRXDocument, QRTBaseUnknown)
public:
    virtual QRTVRXContainer* GetVRXContainer(const QRTVRXContainerPath& path, int) = 0;
    virtual QRTVRXContainer* GetVRXContainer(const QRTUnicodeString& name, int) = 0;
};

/// A scene file as a document: its scene, read once, and single containers without the rest. It offers QRTIVRXDocument.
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

    QRT3DRep* GiveRep(); ///< the document's; null: none could be read, and the next call tries again
    virtual QRTVRXContainer* GetVRXContainer(const QRTVRXContainerPath& path, int);
    virtual QRTVRXContainer* GetVRXContainer(const QRTUnicodeString& name, int);

private:
    QRTRef<QRTILockBytes2> _file;
    QRT3DBagRep* _bag = nullptr; // the scene hangs below it, so that nobody else ends it
    QRT3DRep* _scene = nullptr;
};

QRTBaseUnknown* CreateTIEQRTIVRXDocumentQRTVizVRXDocument(QRTBaseUnknown* object);

/*
 * Gives access to a scene file in two independent ways. GiveRep reads the whole scene on demand
 * and keeps it for later calls, while GetVRXContainer opens the file anew on each call, walks down
 * to one container and cuts it loose as a copy in memory. The tie passes calls through the
 * interface on to the document.
 */
#include "files/QRTVizVRXDocument.h"

#include "files/QRTReadVrx.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTVRXContainer.h"
#include "reps3d/QRT3DBagRep.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTStorage.h"
#include "system/QRTTie.h"

#include <memory>

namespace {

struct DocumentTie : QRTTie<QRTIVRXDocument, QRTVizVRXDocument>
{
    using QRTTie::QRTTie;
    QRTVRXContainer* GetVRXContainer(const QRTVRXContainerPath& path, int mode) override
    {
        return _object->GetVRXContainer(path, mode);
    }
    QRTVRXContainer* GetVRXContainer(const QRTUnicodeString& name, int mode) override
    {
        return _object->GetVRXContainer(name, mode);
    }
};

// Goes down one name per step, starting below the main container at the one for applications. An
// empty path yields that starting container, and a missing name ends the walk with null.
QRTVRXContainer* Find(QRTVRXContainer& main, const QRTVRXContainerPath& path)
{
    QRTVRXContainer* found = main.GetChildContainer(QRTInternal::ApplicativeContainers);
    for (int i = 0; found && i < path.Size(); ++i)
        found = found->GetChildContainer(path[i].ConvertToString());
    return found;
}

} // namespace

QRTBaseUnknown* CreateTIEQRTIVRXDocumentQRTVizVRXDocument(QRTBaseUnknown* object)
{
    return QRTLinkTie<DocumentTie, QRTVizVRXDocument>(object);
}

QRTVizVRXDocument::QRTVizVRXDocument(QRTILockBytes2* file) : _file(file) {}

QRTVizVRXDocument::QRTVizVRXDocument(const char* path)
{
    QRTILockBytes2* file = nullptr;
    if (path)
        QRTCreateFileILockBytes2(QRTUnicodeString(path), file);
    // Without a path the reference stays empty, and GiveRep and GetVRXContainer then return null.
    _file = QRTRef<QRTILockBytes2>::Take(file);
}

QRTVizVRXDocument::~QRTVizVRXDocument()
{
    if (_bag)
        _bag->Destroy();
}

QRT3DRep* QRTVizVRXDocument::GiveRep()
{
    if (_scene || !_file)
        return _scene;
    _scene = QRTReadVrx(_file.Get());
    if (_scene) {
        _bag = QRT3DBagRep::CreateRep();
        _bag->AddChild(*_scene);
    }
    return _scene;
}

QRTVRXContainer* QRTVizVRXDocument::GetVRXContainer(const QRTVRXContainerPath& path, int)
{
    if (!_file || FAILED(_file->Open(0, 1, 0, 0)))
        return nullptr;
    QRTVRXContainer* found = nullptr;
    QRTStorage* storage = nullptr;
    if (SUCCEEDED(QRTStorage::OpenRootStg(_file.Get(), 0, storage))) {
        QRTVRXContainer main("MAIN", storage, QRTVrxRead | QRTVrxInMemory);
        found = Find(main, path);
        // Both steps have to succeed while main is still alive, and in this order: the container
        // first gets its own data, then leaves its parent.
        if (found && (FAILED(found->MakeStandalone(1, 1)) || FAILED(found->Detach())))
            found = nullptr; // it ends with the others
    }
    // The block above has ended by now, and main with it, so the file is closed after its last
    // user.
    _file->Close(0);
    return found;
}

QRTVRXContainer* QRTVizVRXDocument::GetVRXContainer(const QRTUnicodeString& name, int mode)
{
    const auto path = QRTMake<QRTVRXContainerPath>();
    path->AppendContainer(name);
    return GetVRXContainer(*path, mode);
}

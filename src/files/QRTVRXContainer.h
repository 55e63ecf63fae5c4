#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTStorage;
class QRTStreamer;
class QRTUnicodeString;

/// A named part of a scene file: a storage with a stream of its own name, further streams, and containers below it. It owns them all.
class QRTVRXContainer
{
public:
    explicit QRTVRXContainer(const char* name);                         ///< to be registered below another one
    QRTVRXContainer(const char* name, QRTStorage*, std::uint32_t mode); ///< QRTVizVRXAccessMode; takes the storage over
    QRTVRXContainer(const QRTVRXContainer&) = delete;
    QRTVRXContainer& operator=(const QRTVRXContainer&) = delete;
    virtual ~QRTVRXContainer();

    const char* GetName() const;
    QRTVRXContainer* GetFatherContainer() const;
    QRTVRXContainer* GetRootContainer();
    unsigned GetVersion() const;
    void SetVersion(unsigned);
    unsigned GetVRXVersion() const;
    const QRTListValQRTUnicodeString* GetApplicativeFilter() const;
    HRESULT SetApplicativeFilters(const QRTListValQRTUnicodeString&);

    // Null: there is none, or the mode forbids it
    QRTVRXContainer* GetChildContainer(const char* name);
    QRTVRXContainer* CreateChildContainer(const char* name);
    int GetChildCount() const;
    HRESULT RegisterChildContainer(QRTVRXContainer*);
    QRTStreamer* GetStreamer(); ///< of the content
    QRTStreamer* GetStreamer(const char* name);
    QRTStreamer* CreateStreamer(const char* name);

    HRESULT Commit();
    HRESULT MakeStandalone(int, int recursive); ///< into memory; the file is let go
    HRESULT Detach();                           ///< from now on the caller's
    void Dump();
    void DumpStructure();
};

/// "SceneGraph" of a file that is written.
class QRTVRXSceneGraphContainer : public QRTVRXContainer
{
public:
    using QRTVRXContainer::QRTVRXContainer;
};

class QRTVRXContainerPath : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVRXContainerPath, QRTVizBaseIUnknown)
public:
    static QRTVRXContainerPath* ParsePath(const QRTUnicodeString& text, const QRTUnicodeString& separator);
    int Size() const;
    const QRTUnicodeString& operator[](int) const;
    void AppendContainer(const QRTUnicodeString&);
    void InsertContainer(const QRTUnicodeString&, int before);
    void RemoveContainer(const QRTUnicodeString&);
    void Stream(QRTStorage*) {}
    void Dump() {}
};

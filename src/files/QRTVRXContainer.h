#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class QRTStorage;
class QRTStream;
class QRTStreamer;
class QRTUnicodeString;

/// A named part of a scene file: a storage with a stream of its own name, further streams, and containers below it. It
/// owns them all.
///
/// The stream of its name begins with a header:
///
///     1 · scene version · container version      bytes: 1, 4 and 4
///
/// The content of today's containers stands in a stream beside it, that of older ones behind the header.
class QRTVRXContainer
{
public:
    static constexpr unsigned char NativeOrder = 1; ///< the first byte; another one: bytes are the other way round

    explicit QRTVRXContainer(const char* name); ///< to be registered below another one
    QRTVRXContainer(const char* name, QRTStorage* storage,
                    std::uint32_t mode); ///< QRTVizVRXAccessMode; takes the storage over
    QRTVRXContainer(const QRTVRXContainer&) = delete;
    QRTVRXContainer& operator=(const QRTVRXContainer&) = delete;
    virtual ~QRTVRXContainer();

    const char* GetName() const { return _name.c_str(); }
    QRTVRXContainer* GetFatherContainer() const { return _father; }
    QRTVRXContainer* GetRootContainer();
    unsigned GetVersion() const { return _version; } ///< of its content; whoever writes it says which one
    void SetVersion(unsigned version) { _version = version; }
    unsigned GetVRXVersion() const { return _sceneVersion; }
    const QRTListValQRTUnicodeString* GetApplicativeFilter() const; ///< its own, or that of the nearest above; or null
    HRESULT SetApplicativeFilters(const QRTListValQRTUnicodeString& names); ///< adds to those that are there

    // Null: there is none, or the mode forbids it
    QRTVRXContainer* GetChildContainer(const char* name);
    QRTVRXContainer* CreateChildContainer(const char* name);
    int GetChildCount() const { return static_cast<int>(_children.size()); } ///< of those that were asked for
    HRESULT RegisterChildContainer(QRTVRXContainer* container);
    QRTStreamer* GetStreamer(); ///< of the content
    QRTStreamer* GetStreamer(const char* name);
    QRTStreamer* CreateStreamer(const char* name);

    HRESULT Commit();
    HRESULT MakeStandalone(int, int recursive); ///< into memory; the file is let go
    HRESULT Detach();                           ///< from now on the caller's, and in memory
    void Dump();
    void DumpStructure();

private:
    QRTVRXContainer(const char* name, QRTStorage* storage, unsigned sceneVersion, std::uint32_t mode);

    bool IsRead() const;
    bool IsWritten() const;
    void OpenHeader();
    HRESULT WriteHeader();
    HRESULT ReadHeader();
    QRTStreamer* Find(const char* name) const;
    QRTVRXContainer* FindChild(const char* name) const;
    QRTVRXContainer* Add(QRTVRXContainer* child);
    std::unique_ptr<QRTStreamer> MakeStreamer(QRTStream* stream, const char* name);
    QRTStreamer* Add(QRTStream* stream, const char* name);
    void LeaveFather();
    void LeaveStorage(bool isClosed);
    void Dump(int rank) const;

    std::string _name;
    QRTStorage* _storage = nullptr;
    std::uint32_t _mode;
    unsigned _sceneVersion, _version = 0;
    QRTVRXContainer* _father = nullptr;
    std::vector<QRTVRXContainer*> _children; // own
    std::unique_ptr<QRTStreamer> _header;
    std::vector<std::unique_ptr<QRTStreamer>> _streamers;
    std::unique_ptr<QRTListValQRTUnicodeString> _filter;
};

/// "SceneGraph" of a file that is written.
class QRTVRXSceneGraphContainer : public QRTVRXContainer
{
public:
    using QRTVRXContainer::QRTVRXContainer;
};

/// Names of containers, from outside to inside. Places run from 0.
class QRTVRXContainerPath : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVRXContainerPath, QRTVizBaseIUnknown)
public:
    /// Two separators in a row hold an empty name between them; at the ends they add none.
    static QRTVRXContainerPath* ParsePath(const QRTUnicodeString& text, const QRTUnicodeString& separator);

    int Size() const { return static_cast<int>(_names.size()); }
    const QRTUnicodeString& operator[](int i) const { return _names[i]; }
    void AppendContainer(const QRTUnicodeString& name) { _names.push_back(name); }
    void InsertContainer(const QRTUnicodeString& name, int before) { _names.insert(_names.begin() + before, name); }
    void RemoveContainer(const QRTUnicodeString& name); ///< the first of this name
    void Stream(QRTStorage*) {}
    static QRTVRXContainerPath* UnStream(QRTStorage*, const QRTUnicodeString&, int) { return nullptr; }
    void Dump() {}

private:
    std::vector<QRTUnicodeString> _names;
};

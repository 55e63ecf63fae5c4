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

/// A named part of a scene file. It has a stream with its own name, and may have further streams and containers, which it owns.
///
/// The stream of its name begins with a header:
///
///     1 · scene version · container version      bytes: 1, 4 and 4
///
/// New containers have their content in a further stream, older ones behind the header.
class QRTVRXContainer
{
public:
    /// The first byte. With any other one the order of bytes is reversed.
    static constexpr unsigned char NativeOrder = 1;

    explicit QRTVRXContainer(const char* name); ///< makes one that is added below another one
    QRTVRXContainer(const char* name, QRTStorage* storage,
                    std::uint32_t mode); ///< the mode is a QRTVizVRXAccessMode. Takes over the storage
    QRTVRXContainer(const QRTVRXContainer&) = delete;
    QRTVRXContainer& operator=(const QRTVRXContainer&) = delete;
    virtual ~QRTVRXContainer();

    const char* GetName() const { return _name.c_str(); }
    QRTVRXContainer* GetFatherContainer() const { return _father; }
    QRTVRXContainer* GetRootContainer();
    unsigned GetVersion() const { return _version; } ///< the version of its content, as whoever wrote that has told
    void SetVersion(unsigned version) { _version = version; }
    unsigned GetVRXVersion() const { return _sceneVersion; }
    /// Its own filter, or that of the nearest container above that has one; null: none has.
    const QRTListValQRTUnicodeString* GetApplicativeFilter() const;
    HRESULT SetApplicativeFilters(const QRTListValQRTUnicodeString& names); ///< adds these names to the present ones

    // Null: there is none, or the mode doesn't allow it
    QRTVRXContainer* GetChildContainer(const char* name);
    QRTVRXContainer* CreateChildContainer(const char* name);
    /// Counts only those that somebody has asked for.
    int GetChildCount() const { return static_cast<int>(_children.size()); }
    HRESULT RegisterChildContainer(QRTVRXContainer* container);
    QRTStreamer* GetStreamer(); ///< the stream with the content
    QRTStreamer* GetStreamer(const char* name);
    QRTStreamer* CreateStreamer(const char* name);

    HRESULT Commit();
    HRESULT MakeStandalone(int, int recursive); ///< reads all into memory, and closes the file
    HRESULT Detach();                           ///< reads all into memory. The container belongs to the caller then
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

/// The container "SceneGraph" of a file that is being written.
class QRTVRXSceneGraphContainer : public QRTVRXContainer
{
public:
    using QRTVRXContainer::QRTVRXContainer;
};

/// The way to a container: the names of those round it, from outside to inside. Positions count from 0.
class QRTVRXContainerPath : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVRXContainerPath, QRTVizBaseIUnknown)
public:
    /// Reads names between separators. Between two separators in a row stands an empty name, but not at the ends of the text.
    static QRTVRXContainerPath* ParsePath(const QRTUnicodeString& text, const QRTUnicodeString& separator);

    int Size() const { return static_cast<int>(_names.size()); }
    const QRTUnicodeString& operator[](int i) const { return _names[i]; }
    void AppendContainer(const QRTUnicodeString& name) { _names.push_back(name); }
    void InsertContainer(const QRTUnicodeString& name, int before) { _names.insert(_names.begin() + before, name); }
    void RemoveContainer(const QRTUnicodeString& name); ///< removes the first one with this name
    void Stream(QRTStorage*) {}
    static QRTVRXContainerPath* UnStream(QRTStorage*, const QRTUnicodeString&, int) { return nullptr; }
    void Dump() {}

private:
    std::vector<QRTUnicodeString> _names;
};

#pragma once

#include "basics/QRTVizBaseIUnknown.h"

#include <vector>

class QRTBaseUnknown;
class QRTVizBaseCodeExtensionID;

/// Hosts may set this before several threads of theirs read scenes. The library doesn't need it: any thread may ask at any time.
extern int CodeExtensionUseMultiPro;

/// Base of the protocols: abstract services that other code offers for a class of objects, found at run time.
/// A protocol class derives from this one and has a static ClassID() that answers its record.
///
/// One extension serves every object of its class: it refers to the object for which it was last asked, in each thread to one of
/// its own. Operations take GetImpl first, before they go on to other objects. Extensions are made, and libraries loaded, outside
/// of every lock.
class QRTVizBaseCodeExtension : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVizBaseCodeExtension, QRTVizBaseIUnknown)

public:
    QRTVizBaseCodeExtension() = default;
    QRTVizBaseCodeExtension(const QRTVizBaseCodeExtension&) = delete;
    QRTVizBaseCodeExtension& operator=(const QRTVizBaseCodeExtension&) = delete;
    ~QRTVizBaseCodeExtension() override;

    /// The extension that offers the protocol for the object's class, else for its nearest base; the library that
    /// the catalogue names is loaded when nobody has registered yet. Null: none. The caller releases it.
    static QRTVizBaseCodeExtension* GetExt(const QRTVizBaseCodeExtensionID* protocol, QRTBaseUnknown* object);
    static QRTVizBaseCodeExtension* GetExt(const QRTVizBaseCodeExtensionID* protocol, QRTVizBaseIUnknown* object);
    /// The extension that offers the protocol for this class itself, and not for one of its bases. Null: none. The caller
    /// releases it.
    static QRTVizBaseCodeExtension* GetExt(const QRTVizBaseCodeExtensionID* protocol, const char* className);

    /// A number that grows whenever GetExt may answer something else than before.
    static unsigned CountChanges();

    /// The object for which the extension was last handed out to this thread: a QRTBaseUnknown or a QRTVizBaseIUnknown, as
    /// the protocol's objects are. Null when it was asked for by class name.
    void* GetImpl() const;

    /// The registration that made this extension; null for one that stands alone.
    virtual const QRTVizBaseCodeExtensionID* GetID() const { return _registration; }

protected:
    /// What has registered for this class, to serve an object of another one. No library is loaded.
    static QRTVizBaseCodeExtension* GetExt(const QRTVizBaseCodeExtensionID* protocol, const char* className,
                                           QRTBaseUnknown* object);
    static QRTVizBaseCodeExtension* GetExt(const QRTVizBaseCodeExtensionID* protocol, const char* className,
                                           QRTVizBaseIUnknown* object);

    void SetImpl(void* object);

private:
    friend class QRTVizBaseCodeExtensionID;

    template <class Object>
    static QRTVizBaseCodeExtension* FindForObject(const QRTVizBaseCodeExtensionID* protocol, Object* object);
    static QRTVizBaseCodeExtension* FindRegistered(const QRTVizBaseCodeExtensionID* protocol, const char* className,
                                                   void* object);
    static QRTVizBaseCodeExtension* FindForClass(const char* className, const char* protocolName, void* object);
    static QRTVizBaseCodeExtension* Serve(QRTVizBaseCodeExtensionID* registration, void* object);

    struct Served
    {
        const void* thread;
        void* object;
    };
    std::vector<Served> _served; // under the registry's lock, as the registration
    QRTVizBaseCodeExtensionID* _registration = nullptr;
};

#pragma once

#include "basics/QRTVizBaseIUnknown.h"

class QRTVizBaseCodeExtension;

/// One registration: an extension class offers a protocol for an extended class. A static object of whoever offers it;
/// the registration ends with it. The names are literals, they live as long as the record.
///
/// A record with only a protocol name stands for the protocol itself and is never found.
class QRTVizBaseCodeExtensionID : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVizBaseCodeExtensionID, QRTVizBaseIUnknown)

public:
    using Creator = QRTVizBaseCodeExtension* (*)();

    QRTVizBaseCodeExtensionID(const char* extensionClass, const char* extendedClass, const char* protocol,
                              Creator create);
    QRTVizBaseCodeExtensionID(const QRTVizBaseCodeExtensionID&) = delete;
    QRTVizBaseCodeExtensionID& operator=(const QRTVizBaseCodeExtensionID&) = delete;
    ~QRTVizBaseCodeExtensionID() override;

    const char* GetClassId() const { return _extensionClass; }
    const char* GetImplId() const { return _extendedClass; }
    const char* GetProtocolId() const { return _protocol; }

    /// The latest registration of exactly this class; null: none.
    static QRTVizBaseCodeExtensionID* RetrieveID(const char* extendedClass, const char* protocol);

    /// The one living extension with one more reference, or a new one. Null: nobody can make it.
    QRTVizBaseCodeExtension* GetInstance();
    void SetInstance(QRTVizBaseCodeExtension* extension); ///< adds no reference; null forgets the extension

private:
    friend class QRTVizBaseCodeExtension;

    // Call these only under the registry's lock.
    QRTVizBaseCodeExtension* GetLiving() const; // with one more reference
    void Connect(QRTVizBaseCodeExtension* extension);

    const char* const _extensionClass;
    const char* const _extendedClass;
    const char* const _protocol;
    const Creator _create;
    QRTVizBaseCodeExtension* _instance = nullptr; // made on demand, forgotten when its last reference goes
};

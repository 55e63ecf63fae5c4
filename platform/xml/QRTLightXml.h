#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTUnicodeString.h"

#include <memory>

/// An element of an XML document, and whoever holds one keeps the document alive. Names, attributes and text are told as
/// they are: entities and encodings are the file's business.
class QRTLightXmlElementItf : public QRTBaseUnknown
{
    QRTDeclareClass(QRTLightXmlElementItf, QRTBaseUnknown)
public:
    static QRTLightXmlElementItf* Create(const QRTUnicodeString* name = nullptr); ///< the root of a document of its own
    QRTLightXmlElementItf(const QRTLightXmlElementItf&) = delete;
    QRTLightXmlElementItf& operator=(const QRTLightXmlElementItf&) = delete;
    ~QRTLightXmlElementItf() override;

    void GetName(QRTUnicodeString& name) const;
    void SetName(const QRTUnicodeString& name);
    HRESULT GetAttribute(const QRTUnicodeString& name, QRTUnicodeString& value) const; ///< E_FAIL: absent
    HRESULT SetAttribute(const QRTUnicodeString& name, const QRTUnicodeString& value); ///< behind those set before

    /// Moves an element behind the last child. E_FAIL for null, itself and an ancestor. Elements below one that comes from
    /// another document are copied: fetch them anew.
    HRESULT AttachChild(QRTLightXmlElementItf* child);
    QRTLightXmlElementItf* GetFirstChild() const;  ///< with a reference for the caller, or null …
    QRTLightXmlElementItf* GetNextSibling() const; ///< … and so is this one

    // Its own text, also where comments or elements stand in it
    void GetText(QRTUnicodeString& text) const;
    void SetText(const QRTUnicodeString& text); ///< in place of all of it

private:
    friend HRESULT QRTLightXmlParse(const QRTUnicodeString& path, QRTLightXmlElementItf*& root);
    friend HRESULT QRTLightXmlPrint(const QRTLightXmlElementItf* root, const QRTUnicodeString& path);
    struct Place;
    explicit QRTLightXmlElementItf(std::unique_ptr<Place> place);

    std::unique_ptr<Place> _place;
};

/// The root comes with a reference. Outside entities are never loaded. E_FAIL: no document, and null.
HRESULT QRTLightXmlParse(const QRTUnicodeString& path, QRTLightXmlElementItf*& root);
HRESULT QRTLightXmlPrint(const QRTLightXmlElementItf* root, const QRTUnicodeString& path); ///< in UTF-8

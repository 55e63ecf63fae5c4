#pragma once

#include "system/QRTBaseUnknown.h"

/// The object's living forwarder for an interface, with one more reference, or null. Creators ask it first, so an object
/// has one forwarder for an interface as long as somebody holds it.
QRTBaseUnknown* Tie_Link(QRTBaseUnknown* object, const QRTGUID& id);

/// The forwarders, by object and interface. One whose last reference has gone is not handed out any more.
struct QRTLivingTies
{
    static void Enter(QRTBaseUnknown* object, const QRTGUID& id, QRTBaseUnknown* tie,
                      std::atomic<std::uint32_t>& references);
    static void Leave(QRTBaseUnknown* object, QRTBaseUnknown* tie);

    /// Answers the living one, or makes a new one. Nobody sees it before it is whole, and no other thread makes a second one.
    static QRTBaseUnknown* Link(QRTBaseUnknown* object, const QRTGUID& id, QRTBaseUnknown* (*make)(QRTBaseUnknown*));
};

/// A forwarder lets one object offer several interfaces: each call goes to the object unchanged.
/// A forwarder class adds one line for each operation of the interface.
template <class Interface, class Object>
class QRTTie : public Interface
{
public:
    explicit QRTTie(Object* object) : _object(object) ///< holds a reference to it
    {
        _object->AddRef();
        QRTLivingTies::Enter(_object, Interface::ClassId(), this, this->_references);
    }
    QRTTie(const QRTTie& other) : QRTTie(other._object) {}
    QRTTie& operator=(const QRTTie&) = delete;
    ~QRTTie() override
    {
        QRTLivingTies::Leave(_object, this);
        _object->Release();
    }

    // These calls go to the object.
    using Interface::QueryInterface;
    HRESULT QueryInterface(const QRTGUID& id, void** out) override { return _object->QueryInterface(id, out); }
    QRTBaseUnknown* GetImpl(int = 0) const override { return _object->GetImpl(); }
    int IsEqual(const QRTBaseUnknown* other) const override { return _object->IsEqual(other); }
    QRTMetaClass* GetMetaObject() const override { return _object->GetMetaObject(); }
    const char* IsA() const override { return _object->IsA(); }
    int IsAKindOf(const char* name) const override { return _object->IsAKindOf(name); }
    int IsAKindOf(const QRTMetaClass* other) const override { return _object->IsAKindOf(other); }

protected:
    Object* const _object;
};

/// What the creator of a forwarder answers: the object's living one, else a new one; null without an object.
template <class Tie, class Object>
QRTBaseUnknown* QRTLinkTie(QRTBaseUnknown* object)
{
    return QRTLivingTies::Link(object, Tie::ClassId(), [](QRTBaseUnknown* object) -> QRTBaseUnknown* {
        return new Tie(static_cast<Object*>(object));
    });
}

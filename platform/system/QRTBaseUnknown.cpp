/*
 * Counts references and finds interfaces for the objects derived from this base. An object first
 * answers for its own classes, and the dictionary is asked for a creator after that.
 */
#include "system/QRTBaseUnknown.h"
#include "system/Dictionary.h"
#include "system/QRTComponents.h"
#include "system/QRTReferences.h"

using namespace QRTInternal;

QRTBaseUnknown::~QRTBaseUnknown() = default;

std::uint32_t QRTBaseUnknown::AddRef()
{
    return QRTAddReference(_references);
}

std::uint32_t QRTBaseUnknown::Release()
{
    return QRTDropReference(_references, this);
}

HRESULT QRTBaseUnknown::QueryInterface(const IID& id, void** out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;

    QRTMetaClass* const meta = GetMetaObject();
    if (id == IID_IUnknown || meta->IsAKindOf(id)) {
        // The same object goes out, so the caller's reference is added here. What a creator makes
        // below already comes with one.
        AddRef();
        *out = this;
        return S_OK;
    }
    if (const QRTTieCreator create = QRTFindTieCreator(meta, id))
        *out = create(this);
    return *out ? S_OK : E_NOINTERFACE;
}

QRTBaseUnknown* QRTBaseUnknown::QueryInterface(const char* name)
{
    const QRTMetaClass* const wanted = QueryMetaObject(name);
    void* found = nullptr;
    if (wanted)
        QueryInterface(wanted->GetId(), &found);
    // The caller has to release what is found. The void pointer was stored from a QRTBaseUnknown
    // pointer, so it must be cast back to that type.
    return static_cast<QRTBaseUnknown*>(found);
}

QRTBaseUnknown* QRTBaseUnknown::QueryInterface(const char* className, const char* interfaceName)
{
    const QRTMetaClass* const meta = QueryMetaObject(className);
    const QRTMetaClass* const wanted = QueryMetaObject(interfaceName);
    const QRTTieCreator create = meta && wanted ? QRTFindTieCreator(meta, wanted->GetId()) : nullptr;
    return create ? create(nullptr) : nullptr;
}

QRTBaseUnknown* QRTBaseUnknown::GetImpl(int) const
{
    return const_cast<QRTBaseUnknown*>(this);
}

int QRTBaseUnknown::IsEqual(const QRTBaseUnknown* other) const
{
    // Compares what stands behind both, so an object that only forwards equals its target.
    return other && GetImpl() == other->GetImpl();
}

int QRTBaseUnknown::IsNull() const
{
    return 0;
}

#include "system/QRTBaseUnknown.h"
#include "system/Dictionary.h"
#include "system/QRTComponents.h"

QRTBaseUnknown::~QRTBaseUnknown() = default;

std::uint32_t QRTBaseUnknown::AddRef()
{
    return _references.fetch_add(1, std::memory_order_relaxed) + 1;
}

std::uint32_t QRTBaseUnknown::Release()
{
    const std::uint32_t left = _references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
        _references = 1; // who holds the object for a moment while it ends does not end it again
        delete this;
    }
    return left;
}

HRESULT QRTBaseUnknown::QueryInterface(const IID& id, void** out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;

    QRTMetaClass* const meta = GetMetaObject();
    if (id == IID_IUnknown || meta->IsAKindOf(id)) {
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
    return other && GetImpl() == other->GetImpl();
}

int QRTBaseUnknown::IsNull() const
{
    return 0;
}

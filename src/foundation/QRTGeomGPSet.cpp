/*
 * Holds primitives by kind in a singly linked chain of sets, each of which owns its primitives,
 * its looks and the set behind it. Resize only lets a set grow. To change how looks are kept, a
 * set is swapped for one of another class: the content moves over, the set before it is linked
 * anew, and the emptied one is deleted.
 */
#include "foundation/QRTGeomGPSet.h"

#include "foundation/QRTGraphicPrimitive.h"

#include <utility>

QRTGeomGPSet* QRTGeomGPSet::Allocate(int size, QRTGeomType type)
{
    if (type >= QRTGeomPoints && type <= QRTGeomFaces)
        return new QRTGeomGPAndGASSet(type, size);
    return new QRTGeomGPSharedGASSet(type, size);
}

QRTGeomGPSet::~QRTGeomGPSet()
{
    for (QRTGraphicPrimitive* const primitive : _primitives)
        if (primitive)
            primitive->Release();
    delete _next;
}

HRESULT QRTGeomGPSet::Resize(unsigned size)
{
    if (size < _primitives.size())
        return E_FAIL;
    _primitives.resize(size);
    return S_OK;
}

QRTGraphicPrimitive* QRTGeomGPSet::GetGP(int i)
{
    // The index reaches a buffer at the end too: with four primitives and a buffer, GetSize() is 4
    // and GetGP(4) gives the buffer.
    return HasElement(i) ? _primitives[i] : nullptr;
}

HRESULT QRTGeomGPSet::SetGP(int i, QRTGraphicPrimitive* primitive)
{
    if (!HasElement(i))
        return E_FAIL;
    if (QRTGraphicPrimitive* const former = std::exchange(_primitives[i], primitive))
        former->Release();
    return S_OK;
}

void QRTGeomGPSet::TakeContent(QRTGeomGPSet& other)
{
    _primitives = std::exchange(other._primitives, {});
    _withBuffer = other._withBuffer;
    // The other set has to lose its link, since its destructor would else delete the chain that
    // this one now holds.
    _next = std::exchange(other._next, nullptr);
}

QRTGeomGPSet* QRTGeomGPSet::Get(QRTGeomType type)
{
    QRTGeomGPSet* set = this;
    while (set && set->_type != type)
        set = set->_next;
    return set;
}

HRESULT QRTGeomGPSet::Insert(QRTGeomGPSet* set)
{
    if (!set || Get(set->_type))
        return E_FAIL;
    QRTGeomGPSet* before = this;
    // This first set isn't compared and stays first. In a chain of kinds 1, 2, 5 a set of kind 4
    // stops behind 2 and gets 5 as its next.
    while (before->_next && before->_next->_type < set->_type)
        before = before->_next;
    set->_next = std::exchange(before->_next, set);
    return S_OK;
}

HRESULT QRTGeomGPAndGASSet::Resize(unsigned size)
{
    const HRESULT result = QRTGeomGPSet::Resize(size);
    if (result == S_OK)
        _looks.resize(size);
    return result;
}

HRESULT QRTGeomGPAndGASSet::SetGAS(int i, QRTGraphicAttributeSet* look)
{
    if (!HasElement(i))
        return E_FAIL;
    // Resetting a unique_ptr to the pointer it already holds would delete the look and keep a
    // dangling pointer.
    if (_looks[i].get() != look)
        _looks[i].reset(look);
    return S_OK;
}

HRESULT QRTGeomGPSharedGASSet::SetGAS(QRTGraphicAttributeSet* look)
{
    if (_look.get() != look)
        _look.reset(look);
    return S_OK;
}

void QRTGeomGPSharedGASSet::TakeContent(QRTGeomGPSharedGASSet& other)
{
    QRTGeomGPSet::TakeContent(other);
    _look = std::move(other._look);
}

HRESULT QRTGeomGPColoredSet::Resize(unsigned size)
{
    if (size == 0)
        return E_FAIL;
    const HRESULT result = QRTGeomGPSet::Resize(size);
    if (result == S_OK)
        _looks.resize(size);
    return result;
}

HRESULT QRTGeomGPColoredSet::SetGAS(int i, QRTGraphicAttributeSet* look)
{
    if (!HasElement(i) || !look)
        return E_FAIL;
    _looks[i] = *look;
    return S_OK;
}

QRTGeomGPColoredSet* QRTUpgradeGeomGPSet(QRTGeomGPSharedGASSet* set, QRTGeomGPSet* previous)
{
    auto* const coloured = new QRTGeomGPColoredSet(set->GetType());
    coloured->TakeContent(*set);
    // Each slot gets a default look, not the shared one. GetSize() leaves a buffer out, so four
    // primitives and a buffer need 4 + 1.
    coloured->_looks.resize(coloured->GetSize() + coloured->WithBuffer());
    if (previous)
        previous->SetNext(coloured);
    delete set;
    return coloured;
}

QRTGeomGPSharedGASSet* QRTDowngradeGeomGPSet(QRTGeomGPColoredSet* set, QRTGeomGPSet* previous)
{
    auto* const plain = new QRTGeomGPSharedGASSet(set->GetType());
    // The shared look moves over; those of the single elements end with the old set.
    plain->TakeContent(*set);
    if (previous)
        previous->SetNext(plain);
    delete set;
    return plain;
}

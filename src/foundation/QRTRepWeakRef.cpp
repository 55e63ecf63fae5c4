/*
 * Ties a rep and its weak reference together in both directions, and counts the handles on the
 * reference so that the last Release deletes it.
 */
#include "foundation/QRTRepWeakRef.h"

#include "basics/BulkHeap.h"
#include "foundation/QRTRep.h"

#include <utility>

int QRTRepWeakRef::Release()
{
    if (--_references > 0)
        return _references;
    // The rep may outlive its reference, and would otherwise keep a pointer to deleted memory.
    if (_rep)
        _rep->_weakReference = nullptr;
    this->~QRTRepWeakRef();
    QRTInternal::BulkHeap::Delete(this); // where QRTRep made it
    return 0;
}

void QRTRepWeakRef::SetRep(QRTRep* rep)
{
    if (_rep)
        _rep->_weakReference = nullptr;
    _rep = rep;
    if (_rep)
        _rep->_weakReference = this;
}

void QRTRepWeakRef::Prefetch(const QRTRep& rep)
{
    __builtin_prefetch(rep._weakReference);
}

void QRTRepWeakRef::PrefetchRep() const
{
    if (_rep)
        __builtin_prefetch(&_rep->_weakReference, 1);
}

// There is no AddRef here although the destructor releases, so GetRepWeakRef has to bring a count
// for this handle.
QRTRep_WR::QRTRep_WR(QRTRep* rep) : _reference(rep ? rep->GetRepWeakRef() : nullptr) {}

QRTRep_WR::QRTRep_WR(const QRTRep_WR& other) : _reference(other._reference)
{
    if (_reference)
        _reference->AddRef();
}

QRTRep_WR& QRTRep_WR::operator=(const QRTRep_WR& other)
{
    // The copy takes its count before the swap and drops the old one at the end, so
    // self-assignment can't end the reference.
    QRTRep_WR copy(other);
    std::swap(_reference, copy._reference);
    return *this;
}

QRTRep_WR& QRTRep_WR::operator=(QRTRep* rep)
{
    return *this = QRTRep_WR(rep);
}

QRTRep_WR::~QRTRep_WR()
{
    if (_reference)
        _reference->Release();
}

int QRTRep_WR::operator!() const
{
    const QRTRep* const rep = GiveRep();
    return !rep || rep->IsNull();
}

int QRTRep_WR::operator==(const QRTRep* rep) const
{
    return _reference ? rep && GiveRep() == rep : !rep;
}

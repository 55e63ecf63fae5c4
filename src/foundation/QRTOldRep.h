#pragma once

#include "basics/list.h"
#include "system/QRTBaseUnknown.h"

class QRTRep;

// The scene graph of an earlier generation, for application code that still speaks of it. It holds pointers and answers
// them; nothing in the library uses it.

class QRTOldRep : public QRTBaseUnknown
{
    QRTDeclareClass(QRTOldRep, QRTBaseUnknown)
public:
    QRTOldRep() = default;
    QRTOldRep(const QRTOldRep&) = default;
    QRTOldRep& operator=(const QRTOldRep&) = default;
    ~QRTOldRep() override; ///< removes the rep from the children of its parents

    virtual QRTRep* GetRep() const { return _rep; }
    virtual QRTList<QRTOldRep>* GetChildren() { return nullptr; }
    virtual QRTList<QRTOldRep>* GetParents() { return &_parents; }
    virtual void AddParent(QRTOldRep& parent); ///< ignores parents that it has already, and itself
    virtual void RemoveParent(QRTOldRep& parent) { _parents.RemoveItem(&parent); }

protected:
    QRTRep* _rep = nullptr; // not owned

private:
    QRTList<QRTOldRep> _parents;
};

#pragma once

#include "foundation/SubElements.h"
#include "system/QRTBaseUnknown.h"

class QRTRep;

/// The model behind a rep, for applications that have no model of their own. Before you end the rep, call `UnreferenceRep` or end
/// the model.
class QRTModelForRep : public QRTBaseUnknown
{
    QRTDeclareClass(QRTModelForRep, QRTBaseUnknown)
public:
    /// The identificator of the rep leads to this model from then on. Null changes nothing.
    virtual void SetRep(QRTRep* rep);
    virtual QRTRep* GiveRep() { return _rep; }
    void UnreferenceRep() { _rep = nullptr; }

    const QRTList<int>& GetSubElementList() const { return _subElements.Get(); }
    void SetSubElementList(const QRTList<int>& indices) { _subElements.Set(indices); } ///< copies the numbers

protected:
    QRTModelForRep() = default;

private:
    QRTRep* _rep = nullptr;
    QRTInternal::SubElements _subElements;
};

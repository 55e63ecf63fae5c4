#pragma once

#include "foundation/SubElements.h"
#include "system/QRTBaseUnknown.h"

class QRTRep;

/// What a rep shows, for applications without a model of their own. Rep and model know each other without counting: whoever
/// ends a rep first calls `UnreferenceRep`, or ends the model.
class QRTModelForRep : public QRTBaseUnknown
{
    QRTDeclareClass(QRTModelForRep, QRTBaseUnknown)
public:
    virtual void SetRep(QRTRep* rep); ///< its identificator leads here from then on; null changes nothing
    virtual QRTRep* GiveRep() { return _rep; }
    void UnreferenceRep() { _rep = nullptr; }

    const QRTList<int>& GetSubElementList() const { return _subElements.Get(); }
    void SetSubElementList(const QRTList<int>& indices) { _subElements.Set(indices); } ///< copies the values

protected:
    QRTModelForRep() = default;

private:
    QRTRep* _rep = nullptr;
    QRTInternal::SubElements _subElements;
};

/*
 * Moves this model to another rep, clearing the former rep's identificator first, so that setting
 * the same rep again still leaves it leading here.
 */
#include "foundation/QRTModelForRep.h"

#include "foundation/QRTRep.h"

void QRTModelForRep::SetRep(QRTRep* rep)
{
    if (!rep)
        return;
    QRTModelIdentificator none, self(this);
    if (_rep)
        _rep->SetNewId(none);
    _rep = rep;
    _rep->SetNewId(self);
}

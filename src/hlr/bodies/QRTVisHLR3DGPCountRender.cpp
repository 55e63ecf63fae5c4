/*
 * Lets a rep draw itself into two counters, for surfaces and lines, which start from zero at each
 * Count.
 */
#include "hlr/bodies/QRTVisHLR3DGPCountRender.h"

#include "reps3d/QRT3DArcEllipseRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DLineRep.h"

void QRTVisHLR3DGPCountRender::Count(QRTRep& rep)
{
    _surfaces = _lines = 0;
    rep.Draw(*this, 1);
}

int QRTVisHLR3DGPCountRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    // An elliptical arc is one line and bypasses the base class here, so EndDrawRepresentation
    // must bypass it too.
    if (rep.IsAKindOf(QRT3DArcEllipseRep::MetaObject())) {
        ++_lines;
        return 1;
    }
    _isAmongLines = rep.IsAKindOf(QRT3DCustomRep::MetaObject()) || rep.IsAKindOf(QRT3DLineRep::MetaObject());
    return LeafReader::DrawRepresentation(rep, inside, state);
}

int QRTVisHLR3DGPCountRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    _isAmongLines = false;
    return rep.IsAKindOf(QRT3DArcEllipseRep::MetaObject()) ? 1 : LeafReader::EndDrawRepresentation(rep, state);
}

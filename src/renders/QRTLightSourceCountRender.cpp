/*
 * Counts the light sources of a tree through AddLight and sets each active or inactive by the
 * result: with a maximum of 8, a result of 9 switches that light off.
 */
#include "renders/QRTLightSourceCountRender.h"

#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTSupport.h"

QRTLightSourceCountRender::QRTLightSourceCountRender(const QRTSupport& support) : QRTRepRender(support)
{
    SetSemanticLevel(-1);
}

int QRTLightSourceCountRender::DrawRepresentation(QRTRep& rep, int, void*&)
{
    if (rep.IsAKindOf(QRT3DLightSourceRep::MetaObject()))
        static_cast<QRT3DLightSourceRep&>(rep).SetActive(GetSupport()->AddLight() <= QRTSupport::GetMaxLightNumber());
    return 1;
}

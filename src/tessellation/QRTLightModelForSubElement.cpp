/*
 * Finds the primitive of a numbered part of a body on first demand and keeps it in the base class.
 * SetRepWeakRef has to come before that lookup, which runs once.
 */
#include "tessellation/QRTLightModelForSubElement.h"

#include "foundation/QRTRepWeakRef.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "reps3d/QRT3DGeomRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

QRTLightModelForSubElement::QRTLightModelForSubElement() = default;
QRTLightModelForSubElement::QRTLightModelForSubElement(const QRTLightModelForSubElement& other) = default;
QRTLightModelForSubElement& QRTLightModelForSubElement::operator=(const QRTLightModelForSubElement& other) = default;
QRTLightModelForSubElement::~QRTLightModelForSubElement() = default;

void QRTLightModelForSubElement::SetRepWeakRef(QRTRepWeakRef* rep)
{
    _rep = QRTRef<QRTRepWeakRef>(rep);
}

QRTGraphicPrimitive* QRTLightModelForSubElement::GetGraphicalObject()
{
    // Without a rep nothing is marked as resolved, so one can still be set later. With one, a
    // failed search counts too and isn't repeated.
    if (!_isResolved && _rep) {
        if (QRTGraphicPrimitive* const primitive = FindPrimitive())
            SetGraphicalObject(primitive);
        _isResolved = true;
    }
    return QRTModelForSubElement::GetGraphicalObject();
}

/// A body that is only there in its light form is loaded first.
QRTGraphicPrimitive* QRTLightModelForSubElement::FindPrimitive() const
{
    QRTRep* rep = _rep->GiveRep();
    // Must precede the test of the kind below, which is meant for the full body; null from loading
    // is caught there as well.
    if (rep && rep->IsAKindOf(QRTVizSurfacicRepProxy::MetaObject()))
        rep = static_cast<QRTVizSurfacicRepProxy*>(rep)->SwitchToFull();
    int index = GetIndex();
    if (index < 0 || !rep || !rep->IsAKindOf("QRTSurfacicRep"))
        return nullptr;

    const auto& body = static_cast<const QRT3DGeomRep&>(*rep);
    if (index < body.GeomNumberOfFaces())
        return body.GeomFace(index);
    // Each group takes its size off the index. With 6 faces and 12 edges, 19 becomes 13, then 1:
    // the second border edge.
    index -= body.GeomNumberOfFaces();
    if (index < body.GeomNumberOfEdges())
        return body.GeomEdge(index);
    index -= body.GeomNumberOfEdges();
    for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges}) {
        if (index < body.GeomNumberOfElt(type))
            return body.GeomElt(type, index);
        index -= body.GeomNumberOfElt(type);
    }
    return nullptr;
}

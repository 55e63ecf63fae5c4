#pragma once

#include "foundation/QRTModelForSubElement.h"

class QRTRepWeakRef;

/// A part of a tessellated body, which is looked up when somebody first asks for its primitive. Parts are numbered through:
/// faces, edges, then border, sharp and smooth edges.
class QRTLightModelForSubElement : public QRTModelForSubElement
{
    QRTDeclareClass(QRTLightModelForSubElement, QRTModelForSubElement)
public:
    QRTLightModelForSubElement();
    QRTLightModelForSubElement(const QRTLightModelForSubElement& other);
    QRTLightModelForSubElement& operator=(const QRTLightModelForSubElement& other);
    ~QRTLightModelForSubElement() override;

    void SetRepWeakRef(QRTRepWeakRef* rep); ///< holds it
    QRTGraphicPrimitive* GetGraphicalObject() override;

private:
    QRTGraphicPrimitive* FindPrimitive() const;

    QRTRef<QRTRepWeakRef> _rep;
    bool _isResolved = false; // also when there was nothing to find
};

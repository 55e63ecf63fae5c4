#pragma once

#include "reps3d/QRT3DBagRep.h"

/// A group that tells what its content means. Views with QRTViewMode::WithoutPlanes leave out groups of construction planes.
class QRT3DSemanticBagRep : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DSemanticBagRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    /// The type of groups with construction planes. Groups of other types are always drawn.
    static constexpr unsigned char Planes = 3;

    QRT3DSemanticBagRep() = default;
    explicit QRT3DSemanticBagRep(unsigned char type) : _type(type) {}
    static QRT3DSemanticBagRep* CreateRep() { return new QRT3DSemanticBagRep; }
    static QRT3DSemanticBagRep* CreateRep(unsigned char type) { return new QRT3DSemanticBagRep(type); }

    void SetType(unsigned char type) { _type = type; }
    unsigned char GetType() const { return _type; }

    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;

private:
    bool IsLeftOut(const QRTRender& render) const;

    unsigned char _type = 0;
};

/// Hides all groups of a type below a rep, or shows them again.
HRESULT QRTVisSetSemanticFilter(QRTRep* rep, unsigned char type, unsigned filter);

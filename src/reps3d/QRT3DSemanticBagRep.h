#pragma once

#include "reps3d/QRT3DBagRep.h"

/// A bag that says what its content means. Planes of construction are left out where a view shows none.
class QRT3DSemanticBagRep : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DSemanticBagRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    static constexpr unsigned char Planes = 3; ///< all other types are drawn as a plain bag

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

/// Filters all bags of a type below a rep, or no longer.
HRESULT QRTVisSetSemanticFilter(QRTRep* rep, unsigned char type, unsigned filter);

#include "reps2d/QRT2DCustomRep.h"

#include "foundation/QRTGraphicPrimitive.h"
#include "foundation/QRTRender.h"
#include "reps2d/QRT2DLeafRep.h"
#include "reps3d/ShapeDrawing.h"

#include <algorithm>

QRT2DCustomRep::QRT2DCustomRep()
{
    _bounds.SetInfinite();
}

QRT2DCustomRep::QRT2DCustomRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
    : QRT2DCustomRep()
{
    QRT2DCustomRep::AddGP(primitive, attributes);
}

QRT2DCustomRep::QRT2DCustomRep(const ::list<QRTGraphicPrimitive>& primitives,
                               const ::list<QRTGraphicAttributeSet>& attributes)
    : QRT2DCustomRep()
{
    for (int i = 0; i < primitives.Size(); ++i) {
        const QRTGraphicAttributeSet* const look = i < attributes.Size() ? attributes[i] : nullptr;
        QRT2DCustomRep::AddGP(primitives[i], look ? *look : QRTGraphicAttributeSet());
    }
}

QRT2DCustomRep::~QRT2DCustomRep()
{
    std::vector<QRTGraphicPrimitive*> primitives; // one may stand in the list twice
    for (const Part& part : _parts)
        primitives.push_back(part.primitive);
    std::sort(primitives.begin(), primitives.end());
    primitives.erase(std::unique(primitives.begin(), primitives.end()), primitives.end());
    for (QRTGraphicPrimitive* primitive : primitives)
        primitive->Release();
}

// --- Primitives ------------------------------------------------------------------------------------------------------

void QRT2DCustomRep::AddGP(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
{
    if (!primitive)
        return;
    _parts.push_back({primitive, attributes});
    LookChanged();
}

int QRT2DCustomRep::FindLast(const QRTGraphicPrimitive* primitive) const
{
    int i = static_cast<int>(_parts.size()) - 1;
    while (i >= 0 && _parts[i].primitive != primitive)
        --i;
    return i;
}

void QRT2DCustomRep::RemoveGP(QRTGraphicPrimitive* primitive)
{
    const int i = primitive ? FindLast(primitive) : -1;
    if (i < 0)
        return;
    _parts.erase(_parts.begin() + i);
    LookChanged();
}

void QRT2DCustomRep::Modify(QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                            const QRTGraphicAttributeSet* attributes)
{
    const int i = former && primitive ? FindLast(former) : -1;
    if (i < 0)
        return;
    _parts[i].primitive = primitive;
    if (attributes)
        _parts[i].attributes = *attributes;
    LookChanged();
}

QRTGraphicPrimitive* QRT2DCustomRep::GetGP(int i) const
{
    return 0 <= i && i < GetGPSize() ? _parts[i].primitive : nullptr;
}

const QRTGraphicAttributeSet& QRT2DCustomRep::GetAttribut(int i) const
{
    static const QRTGraphicAttributeSet usual;
    if (_parts.empty())
        return usual;
    return _parts[0 <= i && i < GetGPSize() ? i : 0].attributes;
}

void QRT2DCustomRep::GetAttribut(int i, QRTGraphicAttributeSet& attributes) const
{
    attributes = GetAttribut(i);
}

int QRT2DCustomRep::GetGPSize() const
{
    return static_cast<int>(_parts.size());
}

void QRT2DCustomRep::SetAttribut(int i, const QRTGraphicAttributeSet& attributes)
{
    if (i < 0 || i >= GetGPSize())
        return;
    _parts[i].attributes = attributes;
    LookChanged();
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

bool QRT2DCustomRep::IsPartDrawable(int i, QRTRender& render) const
{
    const QRTGraphicAttributeSet& attributes = _parts[i].attributes;
    return render.IsDrawable(attributes, i) && !(render.showSpace && attributes.IsHidden());
}

/// Cut to a box, the primitives are drawn only when something of one of them lies there.
bool QRT2DCustomRep::HasDetailInSight(QRTRender& render) const
{
    if (!QRTInternal::IsCutToBox(render))
        return true;
    for (int i = 0; i < GetGPSize(); ++i)
        if (IsPartDrawable(i, render) && _parts[i].primitive->DetailCulling(&render))
            return true;
    return false;
}

void QRT2DCustomRep::DrawShading(QRTRender& render, int inside)
{
    if (!OkToDraw(render, &inside) || (!inside && !HasDetailInSight(render)))
        return;
    for (int i = 0; i < GetGPSize(); ++i)
        if (IsPartDrawable(i, render))
            _parts[i].primitive->Draw(render);
}

bool QRT2DCustomRep::GetLeafContent(QRTLeafContent& content) const
{
    for (const Part& part : _parts)
        if (!part.attributes.IsHidden() && !QRTAddLeafPiece(part.primitive, part.attributes, content))
            return false;
    return true;
}

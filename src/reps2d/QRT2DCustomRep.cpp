/*
 * Draws a list of primitives, each with its own look, as one rep. The list in _parts does the
 * bookkeeping and tells whether a call changed something; only then is LookChanged called, so a
 * refused change causes no update. Drawing and GetLeafContent both walk the list in its order.
 */
#include "reps2d/QRT2DCustomRep.h"

#include "foundation/QRTGraphicPrimitive.h"
#include "foundation/QRTRender.h"
#include "reps2d/QRT2DLeafRep.h"

QRT2DCustomRep::QRT2DCustomRep()
{
    _bounds.SetInfinite();
}

QRT2DCustomRep::QRT2DCustomRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
    : QRT2DCustomRep()
{
    // A constructor can't reach overrides in derived classes, and the qualified name makes that
    // plain: a derived AddGP doesn't see these primitives.
    QRT2DCustomRep::AddGP(primitive, attributes);
}

QRT2DCustomRep::QRT2DCustomRep(const ::list<QRTGraphicPrimitive>& primitives,
                               const ::list<QRTGraphicAttributeSet>& attributes)
    : QRT2DCustomRep()
{
    for (int i = 0; i < primitives.Size(); ++i) {
        // The list of looks may be shorter or have null entries. With 3 primitives and 1 look, the
        // second and third get a default set.
        const QRTGraphicAttributeSet* const look = i < attributes.Size() ? attributes[i] : nullptr;
        QRT2DCustomRep::AddGP(primitives[i], look ? *look : QRTGraphicAttributeSet());
    }
}

QRT2DCustomRep::~QRT2DCustomRep() = default;

// --- Primitives ------------------------------------------------------------------------------------------------------

void QRT2DCustomRep::AddGP(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
{
    if (_parts.Add(primitive, attributes))
        LookChanged();
}

void QRT2DCustomRep::RemoveGP(QRTGraphicPrimitive* primitive)
{
    if (_parts.Remove(primitive))
        LookChanged();
}

void QRT2DCustomRep::Modify(QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                            const QRTGraphicAttributeSet* attributes)
{
    if (_parts.Replace(former, primitive, attributes))
        LookChanged();
}

QRTGraphicPrimitive* QRT2DCustomRep::GetGP(int i) const
{
    return _parts.GetPrimitive(i);
}

const QRTGraphicAttributeSet& QRT2DCustomRep::GetAttribut(int i) const
{
    return _parts.GetLook(i);
}

void QRT2DCustomRep::GetAttribut(int i, QRTGraphicAttributeSet& attributes) const
{
    attributes = GetAttribut(i);
}

int QRT2DCustomRep::GetGPSize() const
{
    return _parts.Size();
}

void QRT2DCustomRep::SetAttribut(int i, const QRTGraphicAttributeSet& attributes)
{
    if (_parts.SetLook(i, attributes))
        LookChanged();
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT2DCustomRep::DrawShading(QRTRender& render, int inside)
{
    // OkToDraw comes first because it gets the address of `inside` and can change it. A rep that
    // is wholly inside skips the search for detail in sight; its parts are still tested one by one
    // below.
    if (!OkToDraw(render, &inside) || (!inside && !_parts.HasDetailInSight(render)))
        return;
    for (int i = 0; i < GetGPSize(); ++i)
        if (_parts.IsDrawable(i, render))
            _parts[i].primitive->Draw(render);
}

bool QRT2DCustomRep::GetLeafContent(QRTLeafContent& content) const
{
    // Hidden parts are passed over and don't count as a failure. The first other part that can't
    // be added ends the walk with false, and `content` may then already hold the parts before it.
    // Without parts the answer is true.
    for (const auto& part : _parts)
        if (!part.attributes.IsHidden() && !QRTAddLeafPiece(part.primitive, part.attributes, content))
            return false;
    return true;
}

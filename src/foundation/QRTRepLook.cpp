/*
 * Changes a rep's own look by one common path: a setter alters a copy of the attributes and hands
 * it to SetGraphicAttributeSet. That compares the copy with the current look, stores it if it
 * differs and tells the parents, and calls SetInvalid when the rep appears or disappears. The
 * material and texture functions hold nothing here and leave their work to derived classes.
 */
#include "foundation/QRTRep.h"

#include "looks/ShadowChanges.h"

#include <mutex>

// What a rep looks like by itself; what it lends to its children is in QRTRep.cpp.

namespace {

// `look` comes by value, so the rep's attributes stay untouched until SetGraphicAttributeSet has
// compared old and new. A setter that wrote to them directly would hide its own change from that
// test.
QRTGraphicAttributeSet With(void (QRTGraphicAttributeSet::*set)(unsigned), unsigned value, QRTGraphicAttributeSet look)
{
    (look.*set)(value);
    return look;
}

} // namespace

int QRTRep::IsHidden() const
{
    return _attributes.IsHidden();
}

int QRTRep::IsInvalid() const
{
    return 0;
}

void QRTRep::SetInvalid() {}

void QRTRep::SetTransparentMode(unsigned on)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetTransparentMode, on, _attributes));
}

void QRTRep::SetHighlightMode(int on, int)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetHighlightMode, on, _attributes));
}

void QRTRep::SetShowMode(int hidden, int)
{
    const int wasHidden = _attributes.IsHidden();
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetShowMode, hidden, _attributes));
    // If the visibility changed, SetGraphicAttributeSet has called SetInvalid already. This covers
    // the other case, so each call of SetShowMode invalidates exactly once.
    if (_attributes.IsHidden() == wasHidden)
        SetInvalid(); // whoever sets it once more wants it measured
}

void QRTRep::SetColor(unsigned index)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetColor, index, _attributes));
}

void QRTRep::SetColorRGBA(int red, int green, int blue, int alpha)
{
    // Both steps go into one copy, so the parents hear of a single change and never of a half-set
    // colour.
    QRTGraphicAttributeSet look = _attributes;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(red, green, blue, alpha);
    SetGraphicAttributeSet(look);
}

void QRTRep::SetLineType(unsigned type)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetLineType, type, _attributes));
}

void QRTRep::SetThickness(unsigned index)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetThickness, index, _attributes));
}

void QRTRep::SetFixedThickness(unsigned thickness)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetFixedThickness, thickness, _attributes));
}

void QRTRep::SetLowlightMode(unsigned on)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetLowlightMode, on, _attributes));
}

void QRTRep::SetPickMode(unsigned notPickable)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetPickMode, notPickable, _attributes));
}

void QRTRep::SetShowFreeMode(unsigned on)
{
    SetGraphicAttributeSet(With(&QRTGraphicAttributeSet::SetShowFreeMode, on, _attributes));
}

/// Only a change tells the parents: who highlights an assembly reaches a shared part once for each place. The bounds above
/// leave out what is hidden.
void QRTRep::SetGraphicAttributeSet(const QRTGraphicAttributeSet& attributes)
{
    if (attributes == _attributes)
        return;
    // Needs the old and the new look, as does the comparison of IsHidden, so both stand before the
    // assignment. LookChanged comes after it, because parents may read the new look when they are
    // told.
    QRTInternal::NoteOpacity(_attributes, attributes);
    const bool comesOrGoes = attributes.IsHidden() != _attributes.IsHidden();
    _attributes = attributes;
    LookChanged();
    if (comesOrGoes)
        SetInvalid();
}

void QRTRep::SetGraphicMaterial(QRTGraphicMaterial*) {}

QRTGraphicMaterial* QRTRep::GetGraphicMaterial() const
{
    return nullptr;
}

unsigned QRTRep::GetPLMRenderingStyle(unsigned) const
{
    return 0;
}

void QRTRep::UpdateTextureCoordinates(QRTMappingOperator*) {}

void QRTRep::LayTexture(QRTMappingOperator& mapping)
{
    // One lock for all reps, never destroyed, so it can still be used while static objects end. It
    // isn't recursive: an UpdateTextureCoordinates that calls LayTexture, even on another rep,
    // would lock it twice in one thread.
    static std::mutex& lock = *new std::mutex;
    const std::scoped_lock guard(lock);
    UpdateTextureCoordinates(&mapping);
}

void QRTRep::SetMaterialInheritance(int) {}

int QRTRep::GetMaterialInheritance() const
{
    return 0;
}

void QRTRep::SetIsValidTC(int) {}

int QRTRep::GetIsValidTC() const
{
    return 1;
}

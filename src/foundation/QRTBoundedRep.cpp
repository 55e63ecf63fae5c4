/*
 * Keeps the bounds of a rep lazily: a change marks them invalid and climbs to the parents, and the
 * next GetBoundingElement measures them. The draw tests get the bounds through that method, so
 * drawing may be what sets off the measuring. Streams carry the inheritance mode, the two words of
 * the look and then the bounds, and reading relies on that order.
 */
#include "foundation/QRTBoundedRep.h"

#include "foundation/QRTRender.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "streams/QRTStreamer.h"

namespace {

int IsDrawable(QRTRender& render, const QRTRep& rep, const QRT3DBoundingSphere& sphere)
{
    return render.IsDrawable(rep.GetGraphicAttributeSet(), sphere, rep, nullptr);
}

int IsDrawable(QRTRender& render, const QRTRep& rep, const QRT2DBoundingBox& box)
{
    return render.IsDrawable(rep.GetGraphicAttributeSet(), box, rep);
}

/// The inheritance bits: one byte below 255, else four more, in the streams that have them packed.
unsigned ReadInheritance(QRTStreamer& streamer)
{
    constexpr std::uint8_t LongFollows = 255;
    int mode = 0;
    if (streamer.GetCompressionFlags() & QRTStreamer::PackedIntegers) {
        streamer.ReadInt(mode);
    } else if (streamer.GetCurrentVersion() >= QRTStreamVersion::PackedGeometry) {
        std::uint8_t byte = 0;
        streamer.ReadUChar(byte);
        mode = byte;
        // The long replaces the 255 instead of adding to it: byte 7 gives mode 7, while 255
        // followed by a long of 300 gives 300.
        if (byte == LongFollows)
            streamer.ReadLong(mode);
    } else {
        streamer.ReadLong(mode);
    }
    return mode;
}

} // namespace

template <class Bounds>
void QRTBoundedRep<Bounds>::SetInvalid()
{
    _bounds.SetInvalid();
    TellParents();
}

template <class Bounds>
void QRTBoundedRep<Bounds>::ChildChanged(QRTRep&)
{
    // Bounds that are invalid already have no news for the parents, so of many changes below only
    // the first climbs until somebody measures again.
    if (!_bounds.IsInvalid())
        SetInvalid();
}

template <class Bounds>
void QRTBoundedRep<Bounds>::TellParents()
{
    for (int i = 0; QRTRep* parent = GetRepParents(i); ++i)
        parent->ChildChanged(*this);
}

template <class Bounds>
void QRTBoundedRep<Bounds>::ComputeBoundingElement(int)
{
    _bounds.SetValid();
}

template <class Bounds>
const Bounds& QRTBoundedRep<Bounds>::GetBoundingElement() const
{
    if (_bounds.IsInvalid()) {
        auto* const rep = const_cast<QRTBoundedRep*>(this);
        rep->ComputeBoundingElement(!IsHidden());
        // Set here too, since an override of ComputeBoundingElement may leave the bounds invalid,
        // and each later call would then measure anew.
        rep->_bounds.SetValid();
    }
    return _bounds;
}

template <class Bounds>
void QRTBoundedRep<Bounds>::SetBoundingElement(const Bounds& bounds)
{
    _bounds = bounds;
    TellParents();
}

template <class Bounds>
Bounds QRTBoundedRep<Bounds>::GetShowBoundingElement()
{
    return GetBoundingElement();
}

template <class Bounds>
Bounds QRTBoundedRep<Bounds>::GetNoshowBoundingElement(int& hidden)
{
    if (IsHidden())
        hidden = 1;
    return GetBoundingElement();
}

/// The bounds of a group leave out what is hidden below it, so in the hidden space they tell nothing.
template <class Bounds>
bool QRTBoundedRep<Bounds>::IsWithinBounds(const QRTRender& render) const
{
    return render.showSpace || !GetChildren();
}

template <class Bounds>
int QRTBoundedRep<Bounds>::IsDrawableNow(QRTRender& render) const
{
    return IsWithinBounds(render) ? IsDrawable(render, *this, GetBoundingElement())
                                  : render.IsDrawable(GetGraphicAttributeSet(), *this, nullptr);
}

template <class Bounds>
int QRTBoundedRep<Bounds>::OkToDraw(QRTRender& render, int* inside)
{
    // `inside` stays as it came: bounds that lack the hidden children can't tell whether all of
    // the group lies in the view.
    if (!IsWithinBounds(render))
        return IsDrawableNow(render);
    // A group wholly inside the view vouches for what hangs below it, so the bounds are tested for
    // their size alone.
    if (*inside)
        return render.IsDrawable(GetGraphicAttributeSet(), *this, nullptr) && !render.IsToSmall(GetBoundingElement());
    if (!IsDrawableNow(render) || render.IsToSmall(GetBoundingElement()))
        return 0;
    if (render.IsInside(GetBoundingElement()))
        *inside = 1;
    return 1;
}

template <class Bounds>
void QRTBoundedRep<Bounds>::Stream(QRTStreamer& streamer, int)
{
    streamer.WriteUInt(GetInheritanceMode());
    streamer.WriteULong(GetGraphicAttributeSet().GetLookWord());
    streamer.WriteULong(GetGraphicAttributeSet().GetColorWord());
    _bounds.Stream(streamer);
}

template <class Bounds>
void QRTBoundedRep<Bounds>::UnStream(QRTStreamer& streamer)
{
    ReplaceInheritanceMode(ReadInheritance(streamer));
    std::uint32_t look = 0, color = 0;
    streamer.ReadULong(look);
    streamer.ReadULong(color);
    SetGraphicAttributeSet({look, color});
    // Stream writes no identificator, so the rep gets a default one.
    QRTModelIdentificator none;
    SetNewId(none);
    _bounds.UnStream(streamer);
}

// The member templates are defined here and not in the header, so another type of bounds needs a
// line here and an IsDrawable of its own above.
template class QRTBoundedRep<QRT2DBoundingBox>;
template class QRTBoundedRep<QRT3DBoundingSphere>;

#pragma once

#include "foundation/QRTRep.h"

class QRTStreamer;

/// What 2D and 3D reps have in common: a bounding element, which the next question after a change brings up to date.
///
/// A rep that changes marks itself and tells every parent, also when it was marked before. A parent that was marked
/// already tells nobody: those above it know.
template <class Bounds>
class QRTBoundedRep : public QRTRep
{
public:
    using BoundsOfRep = Bounds;

    using QRTRep::QRTRep;

    int IsInvalid() const override { return _bounds.IsInvalid(); }
    void SetInvalid() override;
    void ChildChanged(QRTRep& child) override;
    QRTBoundingElement* GetBoundingCube() override { return &_bounds; }
    void ComputeBoundingElement(int space) override; ///< here there is nothing to measure

    virtual void AddBoundingElement(const Bounds& bounds) { _bounds += bounds; } ///< before a parent has measured it
    virtual Bounds GetNoshowBoundingElement(int& hidden); ///< hidden reps count too
    virtual Bounds GetShowBoundingElement();
    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer);

    const Bounds& GetBoundingElement() const;      ///< up to date
    void SetBoundingElement(const Bounds& bounds); ///< marks the parents, not the rep
    void ResetBoundingElement() { _bounds.SetEmpty(); }

protected:
    /// The first line of a visit: 0 ends it. Sets `inside` for the children when the rep lies wholly inside the view.
    int OkToDraw(QRTRender& render, int* inside);
    int IsDrawableNow(QRTRender& render) const; ///< the render's answer for attributes and bounds

    void TellParents(); ///< that the bounds changed
    bool IsWithinBounds(const QRTRender& render) const;

    [[no_unique_address]] Bounds _bounds; // what derives from here uses the gap at its end
};

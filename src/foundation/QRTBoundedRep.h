#pragma once

#include "foundation/QRTRep.h"

class QRTStreamer;

/// What 2D and 3D reps have in common: bounds, which are measured again when somebody asks for them after a change. A rep that
/// changes tells the groups above it.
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
    void ComputeBoundingElement(int space) override; ///< derived classes measure themselves here

    /// Makes the bounds larger. Call it before the rep hangs in a group.
    virtual void AddBoundingElement(const Bounds& bounds) { _bounds += bounds; }
    virtual Bounds GetNoshowBoundingElement(int& hidden); ///< the bounds with all hidden reps in them
    virtual Bounds GetShowBoundingElement();
    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer);

    const Bounds& GetBoundingElement() const;      ///< measures the rep first where it has changed
    void SetBoundingElement(const Bounds& bounds); ///< sets the bounds, and tells the groups above
    void ResetBoundingElement() { _bounds.SetEmpty(); }

protected:
    /// Each Draw function begins with it, and returns where it answers 0. It sets `inside` for the children where the rep lies
    /// wholly inside the view.
    int OkToDraw(QRTRender& render, int* inside);
    int IsDrawableNow(QRTRender& render) const; ///< whether the render draws a rep with these attributes and bounds

    void TellParents(); ///< tells the groups above that the bounds have changed
    bool IsWithinBounds(const QRTRender& render) const;

    [[no_unique_address]] Bounds _bounds; // what derives from here uses the gap at its end
};

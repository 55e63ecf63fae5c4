#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "viewpoints/QRTVisuAnimation.h"

class QRTRepWeakRef;

/// Fades the faces of a rep in. Its edges are there from the start, as those of all that one sees through, unless
/// SetViewMode(QRTViewMode::Shading, 1, 0) of the rep leaves them out until it has ended. When the animation goes the
/// rep looks as it did before.
class QRTVisuRepAppearAnimation : public QRTVisuAnimation
{
public:
    QRTVisuRepAppearAnimation(float seconds, unsigned char backAndForth, int runCount, float delay, QRTRepWeakRef* rep);
    ~QRTVisuRepAppearAnimation() override;

private:
    void GoToStep() override;

    QRTRepWeakRef* const _rep;
    QRTGraphicAttributeSet _look, _savedLook; // the rep's now, and its own
    unsigned _savedInheritance = 0;
};

#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "viewpoints/QRTVisuAnimation.h"

class QRTRepWeakRef;

/// Lets the faces of a rep appear slowly. Its edges are there from the start. To leave them out until it has ended, call
/// SetViewMode(QRTViewMode::Shading, 1, 0) of the rep. When the animation ends, the rep looks as it did before.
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

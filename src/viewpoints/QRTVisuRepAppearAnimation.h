#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "viewpoints/QRTVisuAnimation.h"

class QRTRepWeakRef;

/// Fades a rep in. When the animation goes the rep looks as it did before.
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

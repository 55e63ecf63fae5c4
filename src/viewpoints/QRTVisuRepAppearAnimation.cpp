/*
 * Fades a rep by giving it a white look whose alpha follows the progress, and puts its own look
 * and inheritance back in the destructor. The rep is asked for anew each time, as it may end
 * before the animation does.
 */
#include "viewpoints/QRTVisuRepAppearAnimation.h"

#include "foundation/QRTRep.h"
#include "foundation/QRTRepWeakRef.h"
#include "looks/Inheritance.h"

QRTVisuRepAppearAnimation::QRTVisuRepAppearAnimation(float seconds, unsigned char backAndForth, int runCount,
                                                     float delay, QRTRepWeakRef* reference)
    : QRTVisuAnimation(seconds, backAndForth, runCount, delay), _rep(reference)
{
    _look.SetType(QRTGraphicAttributeSet::SolidType);
    _look.SetColor(QRTGraphicAttributeSet::DirectColor);
    _look.SetColorRGBA(255, 255, 255, 0);
    _look.SetTransparentMode(1);
    if (!_rep)
        return;
    // Held until the destructor releases it.
    _rep->AddRef();
    if (QRTRep* const rep = _rep->GiveRep()) {
        _savedLook = rep->GetGraphicAttributeSet();
        _savedInheritance = rep->GetInheritanceMode();
        // With alpha 0 set here already, the look is in place during the delay, before any step.
        rep->SetGraphicAttributeSet(_look);
        rep->SetInheritanceMode(QRTInheritance::Alpha);
    }
}

QRTVisuRepAppearAnimation::~QRTVisuRepAppearAnimation()
{
    if (!_rep)
        return;
    if (QRTRep* const rep = _rep->GiveRep()) {
        rep->SetGraphicAttributeSet(_savedLook);
        rep->SetInheritanceMode(0);
        rep->SetInheritanceMode(_savedInheritance);
    }
    _rep->Release();
}

void QRTVisuRepAppearAnimation::GoToStep()
{
    constexpr float AlphaWhenComplete = 200;
    QRTRep* const rep = _rep ? _rep->GiveRep() : nullptr;
    if (!rep)
        return;
    // Progress 50 gives alpha 100, and the full progress 200, so this look stays below the opaque
    // 255.
    _look.SetColorRGBA(255, 255, 255, static_cast<int>(GetProgress() * AlphaWhenComplete / 100));
    rep->SetGraphicAttributeSet(_look);
    rep->SetInheritanceMode(QRTInheritance::End(QRTInheritance::Color));
}

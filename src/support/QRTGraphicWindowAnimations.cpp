/*
 * Keeps the animations of a window by counted weak references, steps them and tells when the next
 * step is due. The callbacks may change the list, so the loops that step or end animations go over
 * a copy or over a list already taken out of the window. An animation may be gone before its
 * reference, hence the test of each GetComponent.
 */
#include "support/QRTGraphicWindow.h"
#include "system/QRTTrace.h"
#include "viewpoints/QRTVisuAnimation.h"
#include "viewpoints/QRTVisuAnimationWeakRef.h"

#include <algorithm>
#include <utility>

// What moves in a window by itself. Each step may begin and end others, and even the window.

void QRTGraphicWindow::AddAnimation(QRTVisuAnimationWeakRef* animation)
{
    // Compares the bare pointers behind the references; null and an animation already listed
    // change nothing.
    if (animation &&
        std::ranges::find(_animations, animation, &QRTRef<QRTVisuAnimationWeakRef>::Get) == _animations.end())
        _animations.emplace_back(animation);
}

void QRTGraphicWindow::StepAnimations()
{
    if (_animations.empty())
        return;
    // Keeps the window alive until the loop is through, should a step release its last reference.
    const QRTRef<QRTGraphicWindow> self(this);
    for (const QRTRef<QRTVisuAnimationWeakRef>& reference : std::vector(_animations)) {
        std::unique_ptr<QRTVisuAnimation> animation(reference->GetComponent()); // is over, also when its step throws
        if (animation && !animation->Step())
            animation.release(); // goes on
        else
            std::erase(_animations, reference);
    }
}

float QRTGraphicWindow::AlarmClockForAnimations()
{
    if (_animations.empty())
        return -1;
    float soonest = 0;
    bool isFirst = true;
    for (const QRTRef<QRTVisuAnimationWeakRef>& reference : _animations) {
        if (QRTVisuAnimation* const animation = reference->GetComponent()) {
            // From milliseconds to seconds, and the smallest wins: 2000 and 5000 give 2.
            const float delay = animation->WakeUp() / 1000;
            soonest = isFirst ? delay : std::min(soonest, delay);
        }
        isFirst = false;
    }
    return soonest;
}

/// Each goes to its end at once.
void QRTGraphicWindow::AbortAllAnimations(unsigned char)
{
    const QRTRef<QRTGraphicWindow> self(this);
    // The member is emptied first, so an animation added by a last step lands in the new list and
    // isn't cut short.
    for (const QRTRef<QRTVisuAnimationWeakRef>& reference : std::exchange(_animations, {}))
        if (QRTVisuAnimation* const animation = reference->GetComponent()) {
            QRTVisuAnimation::GetTrace().Print("ABORTING VISUANIMATION : %zx\n",
                                               reinterpret_cast<std::uintptr_t>(animation));
            animation->CutShortImmediately();
            if (QRTVisuAnimation* const left = reference->GetComponent()) // its last step may have ended it
                left->Destroy();
        }
}

void QRTGraphicWindow::EndAnimations()
{
    // Takes no reference to the window, as the destructor calls this: releasing one there would
    // end the window a second time.
    for (const QRTRef<QRTVisuAnimationWeakRef>& reference : std::exchange(_animations, {}))
        if (QRTVisuAnimation* const animation = reference->GetComponent())
            animation->Destroy();
}

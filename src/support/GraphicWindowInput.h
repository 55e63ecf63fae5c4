/*
 * Passes the mouse gestures that a key translator recognises on to the window through its Send
 * methods. The translator calls back into this listener, which hands over the translator's own
 * event objects; the long gestures go on without one.
 */
#pragma once

#include "input/QRTDoubleClick.h"
#include "input/QRTIncrementEvent.h"
#include "input/QRTKeyTranslator.h"
#include "input/QRTLongMotionEvent.h"
#include "input/QRTLongMouseListener.h"
#include "input/QRTLongPressEvent.h"
#include "input/QRTLongReleaseEvent.h"
#include "input/QRTMotionEvent.h"
#include "input/QRTPressEvent.h"
#include "input/QRTReleaseEvent.h"
#include "input/QRTResizeEvent.h"
#include "input/QRTWheelEvent.h"
#include "support/QRTGraphicWindow.h"

struct QRTGraphicWindow::Input : QRTLongMouseListener
{
    /* The translator is given the address of this object, so the object must stay where it was
       built. Members are complete before the body runs, so the translator can already be used. */
    explicit Input(QRTGraphicWindow& window) : window(window) { translator.AddLongMouseListener(this); }

    void ButtonPressed() override { window.SendButtonPressed(translator.press); }
    /* Goes out by the same window method as an ordinary press, only with the other event. */
    void PreviousButtonPressed() override { window.SendButtonPressed(translator.previousPress); }
    void MouseMoved() override { window.SendMouseMoved(translator.motion); }
    void ButtonReleased() override { window.SendButtonReleased(translator.release); }
    void DoubleClicked() override { window.SendDoubleClicked(translator.doubleClick); }
    void LongButtonPressed() override { window.SendLongButtonPressed(); }
    void LongMouseMoved() override { window.SendLongMouseMoved(); }
    void LongButtonReleased() override { window.SendLongButtonReleased(); }

    QRTGraphicWindow& window;
    QRTKeyTranslator translator;

    QRTPressEvent press;
    QRTReleaseEvent release;
    QRTDoubleClick doubleClick;
    QRTMotionEvent motion;
    QRTWheelEvent wheel;
    QRTLongPressEvent longPress;
    QRTLongReleaseEvent longRelease;
    QRTLongMotionEvent longMotion;
    QRTIncrementEvent increment;
    QRTResizeEvent resize;
};

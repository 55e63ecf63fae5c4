#pragma once

#include "support/QRTGraphicWindow.h"
#include "viewers/QRTDoubleClick.h"
#include "viewers/QRTIncrementEvent.h"
#include "viewers/QRTKeyTranslator.h"
#include "viewers/QRTLongMotionEvent.h"
#include "viewers/QRTLongMouseListener.h"
#include "viewers/QRTLongPressEvent.h"
#include "viewers/QRTLongReleaseEvent.h"
#include "viewers/QRTMotionEvent.h"
#include "viewers/QRTPressEvent.h"
#include "viewers/QRTReleaseEvent.h"
#include "viewers/QRTResizeEvent.h"
#include "viewers/QRTWheelEvent.h"

struct QRTGraphicWindow::Input : QRTLongMouseListener
{
    explicit Input(QRTGraphicWindow& window) : window(window) { translator.AddLongMouseListener(this); }

    void ButtonPressed() override { window.SendButtonPressed(translator.press); }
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

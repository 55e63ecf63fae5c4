#pragma once

/// Hears what the click translator makes of a window's mouse.
class QRTLongMouseListener
{
public:
    virtual ~QRTLongMouseListener() = default;
    virtual void ButtonPressed() = 0;
    virtual void PreviousButtonPressed() = 0; ///< the press before the last one, which had been held back
    virtual void MouseMoved() = 0;
    virtual void ButtonReleased() = 0;
    virtual void DoubleClicked() = 0;
    virtual void LongButtonPressed() = 0;
    virtual void LongMouseMoved() = 0;
    virtual void LongButtonReleased() = 0;
};

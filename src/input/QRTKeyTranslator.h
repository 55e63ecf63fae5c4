#pragma once

#include "input/QRTDoubleClick.h"
#include "input/QRTMotionEvent.h"
#include "input/QRTPressEvent.h"
#include "input/QRTReleaseEvent.h"
#include "input/QRTStateMachine.h"

#include <memory>

class QRTLongMouseListener;

/// Makes clicks, drags, double clicks and long presses of a window's raw mouse. A press is held back until it is clear
/// what it begins. The listener is told what happens and reads the events here. The window feeds the time: once a while
/// after the last button, then again and again.
class QRTKeyTranslator : public QRTStateMachine
{
public:
    QRTKeyTranslator();
    QRTKeyTranslator(const QRTKeyTranslator&) = delete;
    QRTKeyTranslator& operator=(const QRTKeyTranslator&) = delete;
    ~QRTKeyTranslator();

    void AddLongMouseListener(QRTLongMouseListener* listener) { _listener = listener; } ///< the only one; not owned
    QRTLongMouseListener* GetLongMouseListener() const { return _listener; }

    void Click(const QRTPressEvent* event);
    void Unclick(const QRTReleaseEvent* event);
    void Move(const QRTMotionEvent* event);
    void DoubleClick(const QRTDoubleClick* event);
    void Time();

    // Copies of the events that were fed last
    QRTPressEvent press, previousPress;
    QRTReleaseEvent release;
    QRTMotionEvent motion;
    QRTDoubleClick doubleClick;

private:
    struct Parts;
    explicit QRTKeyTranslator(std::unique_ptr<Parts> parts);

    const std::unique_ptr<Parts> _parts;
    QRTLongMouseListener* _listener = nullptr;
};

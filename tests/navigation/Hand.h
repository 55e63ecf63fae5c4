/*
 * Plays mouse and keyboard input to a viewpoint editor by calling its handlers directly with
 * events made up here. Construction activates the editor for a viewer; a gesture is then a press,
 * any motions, button changes and keys, and a release. The last position and the state of the
 * second button are kept between calls, so that each mouse event can carry both.
 */
#pragma once

#include "input/QRTDeviceKey.h"
#include "input/QRTKeyboardEvent.h"
#include "input/QRTViewerEvent.h"
#include "navigation/QRTViewpointEditor.h"
#include "support/PlainWindow.h"
#include "viewers/QRTVizViewer.h"

/// The user's hand on mouse and keyboard, as devices hand it to an editor.
class Hand
{
public:
    Hand(QRTViewpointEditor& editor, QRTVizViewer& viewer) : _editor(editor)
    {
        QRTViewerEvent event;
        event.SetVizViewer(&viewer);
        _editor.Activate(&event);
    }

    void Press(float x, float y, std::uint32_t modifiers = 0)
    {
        QRTMouseEvent event = At(x, y);
        event.modifiers = modifiers;
        _editor.BeginManipulate(&event);
    }
    void Move(float x, float y)
    {
        QRTMouseEvent event = At(x, y);
        _editor.Manipulate(&event);
    }
    void HoldSecond(bool on)
    {
        _others = on ? QRTMouseEvent::FirstOtherButton : 0;
        // A change of buttons reaches the editor as a motion that goes nowhere.
        Move(_position.x, _position.y);
    }
    void Key(QRTDeviceKey key)
    {
        QRTKeyboardEvent event;
        event.key = static_cast<int>(key);
        _editor.Manipulate(&event);
    }
    void Release()
    {
        // Cleared before the event is made, so the release and the next press report no second
        // button.
        _others = 0;
        QRTMouseEvent event = At(_position.x, _position.y);
        _editor.EndManipulate(&event);
    }
    void Drag(QRTMathPoint2Df from, QRTMathPoint2Df to, std::uint32_t modifiers = 0)
    {
        constexpr int Steps = 10;
        Press(from.x, from.y, modifiers);
        // Starts at 1 because the press already stands at from; the last step arrives at to. From
        // 400 to 600 the motions are 20 apart.
        for (int i = 1; i <= Steps; ++i)
            Move(from.x + (to.x - from.x) * i / Steps, from.y + (to.y - from.y) * i / Steps);
        Release();
    }

private:
    QRTMouseEvent At(float x, float y)
    {
        _position = {x, y};
        QRTMouseEvent event;
        event.position = _position;
        event.combination = _others;
        return event;
    }

    // Not owned: the editor must outlive the hand.
    QRTViewpointEditor& _editor;
    QRTMathPoint2Df _position;
    std::uint32_t _others = 0;
};

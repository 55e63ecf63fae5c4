#pragma once

#include "input/QRTMouseEvent.h"
#include "system/QRTRef.h"
#include "viewers/QRT3DIndicator.h"

#include <array>

class QRT3DCustomRep;
class QRT3DViewpointRep;
class QRTPickPath;

/// Lets the user place a camera by pointing: it looks at what is under the cursor, a drag sets how close it stands, a flick
/// or a second button turns it. When the button comes up the view moves there.
class QRTViewpointDefinitionIndicator : public QRT3DIndicator
{
public:
    QRTViewpointDefinitionIndicator(QRTCommand* father, QRT3DViewpoint& viewpoint,
                                    QRT3DCustomRep* marker); ///< takes the marker over
    ~QRTViewpointDefinitionIndicator() override;

    MInfo Preactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Move(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndPreactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndManipulate(QRTNotification* event, QRTManipulator* origin) override;

private:
    enum class Step { Idle, Aims, Pressed, SetsDistance, Flicked, Turns, SetsDistanceAgain };
    struct Moment
    {
        QRTMathPoint2Df position;
        std::uint32_t time = 0;
    };

    static const QRTMouseEvent* GetMouse(QRTNotification* event);
    void Aim(const QRTMouseEvent& event);
    void ShowMarker();
    void HideMarker();
    void ShowCamera();
    void SetDistance(const QRTMouseEvent& event);
    void TurnCamera(const QRTMouseEvent& event);
    void FollowButtons(const QRTMouseEvent& event);
    bool IsFlick(const QRTMouseEvent& event);
    bool HasLeftFlick(const QRTMathPoint2Df& cursor) const;

    Step _step = Step::Idle;
    bool _hasAim = false;
    QRTMathPointf _aim;
    std::uint32_t _buttons = 0;
    QRTMathPoint2Df _press;
    QRTRef<QRT3DViewpoint> _defined;
    QRT3DCustomRep* _marker;
    QRT3DViewpointRep* _camera = nullptr;
    QRTRef<QRTPickPath> _path; // of the one of the two that is shown

    std::array<Moment, 5> _history; // of the drag, oldest first
    Moment _dragStart;
    float _highestSpeed = 0; // pixels in a second
    QRTMathPoint2Df _flickFrom, _flickTo;
    QRTMathPoint2Df _lastTurn;
};

#pragma once

#include "mathematics/QRTMathTypes.h"
#include "viewers/QRTManipulator.h"

class QRTIndicateEvent;
class QRTMultiSelEvent;
class QRTPickPathList;
class QRTViewerEvent;
class QRTViewpoint;
class QRTVizSelectionTrapManager;

/// The manipulator of empty space: it tells the line of sight under the cursor, and may hold a trap that selects what the
/// user outlines. Kinds named QRT2DIndicator and QRT3DIndicator serve 2D and 3D viewpoints.
class QRTIndicator : public QRTManipulator
{
    QRTDeclareClass(QRTIndicator, QRTManipulator)
public:
    QRTIndicator(QRTCommand* father, const QRTString& name, QRTViewpoint* viewpoint,
                 QRTVizBaseManipulatorMediator* mediator = nullptr); ///< counts the viewpoint
    ~QRTIndicator() override;

    MInfo Preactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo MoveOver(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Move(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndPreactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Activate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndActivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Edit(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndEdit(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Context(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndContext(QRTNotification* event, QRTManipulator* origin) override;

    void UpdateIndicateEvent(const QRTViewerEvent& event);
    QRTIndicateEvent* GetIndicateEvent(const QRTViewerEvent& event); ///< up to date; stays the indicator's

    /// Which parts a rectangle selects: 0 none, 1 those inside, 2 all that it touches, 3 those outside, 4 all
    /// that reach out of it. Parts are told one by one, not by groups. A part that a section cuts is never inside.
    void SetMultiSelBehavior(int behavior);
    /// How the user selects several parts: 1 by a rectangle, 2 by a polygon round them, 3 by drawing over
    /// them, which tells a part once for each place. SetMultiSelBehavior must come before. The user
    /// begins beside all parts that have a manipulator, unless this is the viewer's foreground indicator.
    void SetTrapStyle(unsigned style);
    unsigned GetTrapStyle() const; ///< 0 none, 1 rectangle, 2 polygon, 3 free hand

protected:
    virtual void EndOfTrapDefinitionCB(const char*, void*, QRTNotification* notification, void*, int);

    QRTViewpoint* const _viewpoint;
    QRTIndicateEvent* _indicateEvent; // own; a QRTTransformationIndicate in 2D

private:
    template <class Step>
    bool IsTakenByTrap(QRTNotification*& event, Step step);
    void DropTrap();
    void UseTrap(int style);
    void PickInRectangle(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b, QRTPickPathList& hits);
    void PickAlong(const float* points, int count, QRTPickPathList& hits);

    int _multiSelBehavior = 0, _trapCallback = 0;
    QRTRef<QRTMultiSelEvent> _multiSelEvent;  // made for the first selection
    QRTRef<QRTVizSelectionTrapManager> _trap; // null: nothing is selected together
    QRTVizCursor::QRTVizStyle _savedCursor = QRTVizCursor::Arrow;
};

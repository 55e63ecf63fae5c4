/*
 * Declares how mouse and keyboard events become moves of one 2D viewpoint. The mouse methods share
 * one signature and the key methods another, so MouseHandlers can hold a set of them as member
 * pointers, and Bind takes such a set along with a place, a message and a cursor.
 */
#pragma once

#include "navigation/QRTViewpointEditor.h"

#include <memory>

class QRT2DViewpoint;
class ZoomArea;

/// Moves a 2D view by mouse and keys: it pans, zooms, centres a point, and zooms into an area.
class QRT2DViewpointEditor : public QRTViewpointEditor
{
    QRTDeclareClass(QRT2DViewpointEditor, QRTViewpointEditor)
public:
    enum Mode : std::int32_t { Standard2D, Zoom2D, ZoomArea2D, Pan2D };

    QRT2DViewpointEditor(const QRTString& name, QRT2DViewpoint& viewpoint, Mode mode);
    ~QRT2DViewpointEditor() override;

    void Activate(QRTNotification* event) override;
    void HandleKeyboardEvent(const QRTNotification* event, QRTVizViewer* viewer) override;
    void BreakOff() override;
    using QRTViewpointEditor::SetMessage;
    // Declared alone, this override would hide the other SetMessage overloads of the base; the
    // using-declaration above keeps them callable.
    void SetMessage(int first, int second, int third, int fourth) override;

    virtual void MouseTranslate(QRTMouseEvent& event);
    virtual void DriveZoom(QRTMouseEvent& event);
    virtual void Center(QRTMouseEvent& event);
    virtual void StartViewpointDefinition(QRTMouseEvent& event);
    virtual void DriveViewpointDefinition(QRTMouseEvent& event);
    virtual void StopViewpointDefinition(QRTMouseEvent& event);
    virtual void KeyboardTranslate(QRTKeyboardEvent& event);
    virtual void KeyZoom(QRTKeyboardEvent& event);

    void SetMode(Mode mode);
    void Jump(const QRTMathVectorf& translation);
    void SpaceMove(const QRTMathVectorf& translation);

protected:
    QRT2DViewpoint* const _viewpoint2D;

private:
    struct MouseHandlers
    {
        // Has no default, unlike the rest: a set can name this handler alone and leave the others
        // null.
        void (QRT2DViewpointEditor::*start)(QRTMouseEvent&);
        void (QRT2DViewpointEditor::*drive)(QRTMouseEvent&) = nullptr;
        void (QRT2DViewpointEditor::*stop)(QRTMouseEvent&) = nullptr;
        void (QRT2DViewpointEditor::*key)(QRTKeyboardEvent&) = nullptr;
    };

    void Bind(ActionPlace place, const MouseHandlers& handlers, int message, QRTVizCursor::QRTVizStyle cursor);
    QRTMathPoint2Df GetMiddle() const;
    QRTMathPoint2D GetModelPoint(float x, float y) const;
    void ChangeZoom(float steps);
    void ZoomToCursor(float steps);

    Mode _mode;
    // ZoomArea is just forward-declared here, so the destructor must be defined where the type is
    // complete.
    std::unique_ptr<ZoomArea> _zoomArea;
};

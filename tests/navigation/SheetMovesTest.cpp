// How 2D views follow the hand.

#include "Hand.h"

#include "input/QRTKeybdEvent.h"
#include "navigation/QRT2DPickViewpointEditor.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <gtest/gtest.h>

namespace {

constexpr int Width = 600, Height = 400;

class SheetMoves : public testing::Test
{
protected:
    SheetMoves()
    {
        GivePlainWindowsToViewers();
        viewer = QRTRef<QRTViz2DViewer>::Take(new QRTViz2DViewer("Sheet", Width, Height));
        viewer->Create(nullptr);
        view = viewer->GetMain2DViewpoint();
        view->SetOrigin({20, 10});
        view->SetZoom(2);
        editor = QRTRef<QRT2DViewpointEditor>::Take(
            new QRT2DViewpointEditor("Sheet", *view, QRT2DViewpointEditor::Standard2D));
    }

    QRTMathPoint2Df GetPoint(QRTMathPoint2Df pixel) const
    {
        QRTMathPointf point, ignored;
        viewer->GetViewpointCoordinatesFromPixel(point, ignored, *view, pixel.x, pixel.y);
        return {point.x, point.y};
    }
    static void ExpectNear(QRTMathPoint2Df found, QRTMathPoint2Df wanted, const char* what)
    {
        EXPECT_NEAR(found.x, wanted.x, 1e-3f) << what;
        EXPECT_NEAR(found.y, wanted.y, 1e-3f) << what;
    }

    QRTRef<QRTViz2DViewer> viewer;
    QRT2DViewpoint* view;
    QRTRef<QRT2DViewpointEditor> editor;
};

} // namespace

TEST_F(SheetMoves, PannedPointStaysUnderTheCursor)
{
    Hand hand(*editor, *viewer);
    const QRTMathPoint2Df point = GetPoint({100, 100});
    hand.Drag({100, 100}, {250, 70});
    ExpectNear(GetPoint({250, 70}), point, "in the window");

    view->SetGLViewport(300, 0, 300, 200);
    const QRTMathPoint2Df inPart = GetPoint({400, 300});
    hand.Drag({400, 300}, {420, 350});
    ExpectNear(GetPoint({420, 350}), inPart, "in a part of it");
}

TEST_F(SheetMoves, ClickCentresAndDragsZoom)
{
    Hand hand(*editor, *viewer);
    const QRTMathPoint2Df point = GetPoint({100, 100});
    hand.Press(100, 100);
    hand.Release();
    ExpectNear(GetPoint({Width / 2, Height / 2}), point, "the clicked point");

    editor->SetMode(QRT2DViewpointEditor::Zoom2D);
    hand.Drag({100, 100}, {100, 200});
    EXPECT_NEAR(view->GetZoom(), 1, 1e-3f) << "100 pixels down halve the zoom";
    hand.Press(0, 0);
    hand.Key(QRTDeviceKey::Up);
    hand.Release();
    EXPECT_NEAR(view->GetZoom(), 2, 1e-3f);
}

TEST_F(SheetMoves, AreaFillsTheView)
{
    for (const auto& [mode, modifiers] :
         {std::pair(QRT2DViewpointEditor::ZoomArea2D, 0u), {QRT2DViewpointEditor::Standard2D, QRTMouseEvent::Shift}}) {
        editor->SetMode(mode);
        Hand hand(*editor, *viewer);
        const float zoom = view->GetZoom();
        hand.Press(200, 100, modifiers);
        hand.Release();
        EXPECT_EQ(view->GetZoom(), zoom) << "a click frames nothing";
        const QRTMathPoint2Df middle = GetPoint({230, 120});
        hand.Drag({260, 140}, {200, 100}, modifiers);
        EXPECT_NEAR(view->GetZoom() / zoom, 10, 1e-2f);
        ExpectNear(GetPoint({Width / 2, Height / 2}), middle, "its middle");
    }
}

TEST_F(SheetMoves, KeysMoveAtAnyTime)
{
    const QRTMathPoint2Df origin = view->GetOrigin();
    const float width = GetPoint({Width, 0}).x - GetPoint({0, 0}).x,
                height = GetPoint({0, 0}).y - GetPoint({0, Height}).y;
    struct Case
    {
        const char* what;
        unsigned code, modifiers;
        QRTMathVector2Df way;
        float zoom;
    } cases[] = {
        {"left", QRTKeybdEvent::Left, QRTKeybdEvent::Control, {-width / 10, 0}, 1},
        {"up", QRTKeybdEvent::Up, QRTKeybdEvent::Control, {0, height / 10}, 1},
        {"nearer", QRTKeybdEvent::PageUp, QRTKeybdEvent::Control, {0, 0}, 1.1f},
        {"with Shift too", QRTKeybdEvent::Left, QRTKeybdEvent::Control | QRTKeybdEvent::Shift, {0, 0}, 1},
    };
    for (const Case& c : cases) {
        view->SetOrigin(origin);
        const float zoom = view->GetZoom();
        const QRTKeybdEvent key(c.code, c.modifiers, QRTKeyIsDown, 0);
        editor->HandleKeyboardEvent(&key, viewer.Get());
        ExpectNear(view->GetOrigin(), origin + c.way, c.what);
        EXPECT_FLOAT_EQ(view->GetZoom() / zoom, c.zoom) << c.what;
    }
}

// How 2D views follow the hand.

#include "Hand.h"

#include "input/QRTKeybdEvent.h"
#include "navigation/QRT2DPickViewpointEditor.h"
#include "navigation/QRTSpaceExamine.h"
#include "reps2d/QRT2DLineRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTVizStatusBarHandler.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <gtest/gtest.h>

namespace {

constexpr int Width = 600, Height = 400;

// The test library builds a new one for each test, so origin, zoom and mode start afresh.
// QRTSpaceExamine::SetFastZoom is static and outlives a test, so whoever sets it puts it back to
// 0.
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

    // Pixels count rows downwards, while sheet coordinates go up. The answer holds for the view as
    // it is now, so a test asks for its reference point before the gesture.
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

    // Members end in reverse order: the editor, which was built on *view, goes before the viewer
    // that gave view out.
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

    // OpenGL counts rows from the bottom, so this part spans columns 300 to 600 and pixel rows 200
    // to 400. Both ends of the next drag lie in it.
    view->SetGLViewport(300, 0, 300, 200);
    const QRTMathPoint2Df inPart = GetPoint({400, 300});
    hand.Drag({400, 300}, {420, 350});
    ExpectNear(GetPoint({420, 350}), inPart, "in a part of it");
}

TEST_F(SheetMoves, EndAtTheBounds)
{
    view->SetTranslationBounds(-1000, 1000, -1000, 1000);
    view->SetOrigin({5000, 0});
    // Drawing applies the bounds. What ends at 1000 is the right edge of the view, not its origin.
    viewer->GetSupport()->Draw();
    EXPECT_NEAR(GetPoint({Width, Height / 2}).x, 1000, 0.1f);
    const float origin = view->GetOrigin().x;
    Hand hand(*editor, *viewer);
    hand.Drag({100, 100}, {200, 100});
    EXPECT_LT(view->GetOrigin().x, origin) << "the way back begins at once";
    // Nothing is drawn in between. Had the view kept its overshoot to 5000, the drag would have
    // used up a part of it and the edge would still be at the bound.
    EXPECT_LT(GetPoint({Width, Height / 2}).x, 1000);
}

TEST_F(SheetMoves, ClickCentresAndDragsZoom)
{
    Hand hand(*editor, *viewer);
    const QRTMathPoint2Df point = GetPoint({100, 100});
    // A press and release without a move count as a click, which centres the point and leaves the
    // zoom at 2.
    hand.Press(100, 100);
    hand.Release();
    ExpectNear(GetPoint({Width / 2, Height / 2}), point, "the clicked point");

    editor->SetMode(QRT2DViewpointEditor::Zoom2D);
    hand.Drag({100, 100}, {100, 200});
    EXPECT_NEAR(view->GetZoom(), 1, 1e-3f) << "100 pixels down halve the zoom";
    hand.Press(0, 0);
    // The key does what 100 pixels upwards would, so it takes the zoom from 1 back to 2.
    hand.Key(QRTDeviceKey::Up);
    hand.Release();
    EXPECT_NEAR(view->GetZoom(), 2, 1e-3f);
}

TEST_F(SheetMoves, AreaFillsTheView)
{
    struct : QRTVizStatusBarHandler
    {
        void SetStatusBarText(QRTUnicodeString shown) override { text = shown.ConvertToString(); }
        QRTString text;
    } statusBar;
    viewer->SetStatusBarHandler(&statusBar);
    for (const auto& [mode, modifiers] :
         {std::pair(QRT2DViewpointEditor::ZoomArea2D, 0u), {QRT2DViewpointEditor::Standard2D, QRTMouseEvent::Shift}}) {
        editor->SetMode(mode);
        Hand hand(*editor, *viewer);
        // Read in each round, since the first one leaves the zoom at 20 and the second goes on
        // from there to 200.
        const float zoom = view->GetZoom();
        hand.Press(200, 100, modifiers);
        EXPECT_STREQ(statusBar.text.ConvertToChar(), "Drag to frame an area.  ");
        hand.Release();
        EXPECT_EQ(view->GetZoom(), zoom) << "a click frames nothing";
        const QRTMathPoint2Df middle = GetPoint({230, 120});
        hand.Drag({260, 140}, {200, 100}, modifiers);
        // The frame is 60 by 40 pixels in a window of 600 by 400, so both directions give 10. It
        // is dragged from its lower right corner, so the order of the corners must not matter.
        EXPECT_NEAR(view->GetZoom() / zoom, 10, 1e-2f);
        ExpectNear(GetPoint({Width / 2, Height / 2}), middle, "its middle");
    }
    // The viewer outlives the local handler, so it must not keep pointing to it.
    viewer->SetStatusBarHandler(nullptr);
}

TEST_F(SheetMoves, KeysMoveAtAnyTime)
{
    const QRTMathPoint2Df origin = view->GetOrigin();
    // Measured once at zoom 2, while the loop puts back the origin alone. A new case that pans
    // belongs before "nearer", which changes the zoom.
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

TEST_F(SheetMoves, FollowTheSpaceMouse)
{
    Hand hand(*editor, *viewer);
    const QRTMathPoint2Df point = GetPoint({100, 100});
    editor->SpaceMove({30, 20, 0});
    ExpectNear(GetPoint({130, 80}), point, "to the right and up");
    EXPECT_TRUE(view->IsAnimated());
    int x = 0, y = 0;
    viewer->GetMousePosition(&x, &y);
    const QRTMathPoint2Df cursor(static_cast<float>(x), static_cast<float>(y));
    // The number is both the setting and the case: 0 holds the middle of the window still, 1 the
    // point under the cursor. A push of 100 doubles the zoom, so it goes from 2 to 4 and then to
    // 8.
    for (const int toCursor : {0, 1}) {
        QRTSpaceExamine::SetFastZoom(toCursor);
        const float zoom = view->GetZoom();
        const QRTMathPoint2Df still = toCursor ? cursor : QRTMathPoint2Df(Width / 2, Height / 2),
                              fixed = GetPoint(still);
        editor->SpaceMove({0, 0, 100});
        EXPECT_NEAR(view->GetZoom() / zoom, 2, 1e-3f) << toCursor;
        ExpectNear(GetPoint(still), fixed, "what is zoomed to");
    }
    QRTSpaceExamine::SetFastZoom(0);
    editor->SpaceMove({0, 0, 0});
    EXPECT_FALSE(view->IsAnimated());
}

/// Floats have steps of half a millimetre there, which are 40 pixels here.
TEST_F(SheetMoves, AreAsFineKilometresFromTheOrigin)
{
    // This is 5 * 2^20, which a float holds exactly. It lies between 2^22 and 2^23, where
    // neighbouring floats are 0.5 apart.
    constexpr float Far = 5242880;
    struct Case
    {
        const char* what;
        void (*move)(QRT2DViewpointEditor& editor, Hand& hand);
    } cases[] = {
        {"slow pan",
         [](QRT2DViewpointEditor&, Hand& hand) {
             hand.Drag({100, 100}, {130, 90});
         }},
        {"space mouse",
         [](QRT2DViewpointEditor& editor, Hand&) {
             editor.SpaceMove({3, 2, 10});
         }},
        {"zoom to the cursor",
         [](QRT2DViewpointEditor& editor, Hand&) {
             QRTSpaceExamine::SetFastZoom(1);
             editor.SpaceMove({0, 0, 30});
             QRTSpaceExamine::SetFastZoom(0);
         }},
    };
    for (const Case& c : cases) {
        QRTMathPoint2Df pixels[2];
        for (const bool isFar : {false, true}) {
            const QRTMathPointf point(isFar ? Far : 0, isFar ? -Far : 0, 0);
            view->SetOrigin({point.x, point.y});
            view->SetZoom(20);
            Hand hand(*editor, *viewer);
            c.move(*editor, hand);
            // Asks where the point itself lands: its coordinates are exact in a float, while one
            // read back from a pixel out there would be rounded.
            static_cast<const QRTViewpoint&>(*view).ComputePixelFromModel(point, pixels[isFar], Width, Height,
                                                                          viewer->GetMMInSupportUnit(), 1);
        }
        // Without this, a gesture that did nothing would pass in both places. The 3 and 2 pixels
        // of the space mouse already make 3.6.
        EXPECT_GT(pixels[0].DistanceTo({Width / 2, Height / 2}), 3) << c.what;
        ExpectNear(pixels[1], pixels[0], c.what);
    }
    editor->SpaceMove({0, 0, 0});
}

TEST_F(SheetMoves, APickingHandCentresOnlyThings)
{
    const float line[] = {0, 0, 10, 0};
    auto* const rep = new QRT2DLineRep(line, 2, 1, QRT2DLineGP::Polyline, QRTTessOrdinary);
    viewer->AddRep(rep);
    // Comes before the Hand, which is given the editor that the fixture holds at that moment.
    editor = QRTRef<QRT2DViewpointEditor>::Take(
        new QRT2DPickViewpointEditor("Picks", *view, QRT2DViewpointEditor::Standard2D));
    Hand hand(*editor, *viewer);
    const auto click = [&](const QRTMathPoint2Df& point) {
        QRTMathPoint2Df pixel;
        static_cast<const QRTViewpoint&>(*view).ComputePixelFromModel({point.x, point.y, 0}, pixel, Width, Height,
                                                                      viewer->GetMMInSupportUnit(), 1);
        hand.Press(pixel.x, pixel.y);
        hand.Release();
    };
    const QRTMathPoint2Df origin = view->GetOrigin();
    click({5, 20});
    EXPECT_EQ(view->GetOrigin(), origin);
    click({5, 0});
    ExpectNear(GetPoint({Width / 2, Height / 2}), {5, 0}, "a line");
    viewer->RemoveRep(rep);
    rep->Destroy();
}

/*
 * Plays mouse gestures into a real viewer window and checks what the parts in it report, where
 * they go and what is drawn. The fixture builds the window, the viewer and one box, and frames it.
 * A test then attaches manipulators or sets up the background indicator, moves the mouse by pixels
 * and reads the steps that father collected, the mover's position or a grabbed picture. Input and
 * drawing depend on pending events, so Turn has to run after changes to the scene or camera before
 * pixels are used. Pauses between gestures keep separate clicks from counting as double clicks.
 */
#include "Boxes.h"
#include "Screen.h"
#include "navigation/Hand.h"
#include "viewers/ToldSteps.h"

#include "command/QRTApplication.h"
#include "images/QRTPixelImage.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "viewers/QRT3DManipulator.h"
#include "viewers/QRTIndicator.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTMultiSel.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewers/ViewPixels.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numbers>
#include <vector>

// What a user's hand does to the parts in a window.

namespace {

// Pixel places in the tests are meant for this size. The middle of the view is (160, 120), and y
// grows downwards.
constexpr int Width = 320, Height = 240;

/// A box of 10 by 6 by 4 in the middle of a view that looks at it squarely, in parallel.
struct PartsUnderTheMouse : testing::Test
{
    // Father is attached before the window exists, so it also hears what the setup causes; the
    // last line throws those steps away, and a test starts with an empty record.
    PartsUnderTheMouse()
    {
        host.Create(nullptr, "Host", 0, 0, Width, Height, 1);
        viewer->SetReferenceAxis(0);
        viewer->SetFather(&father);
        QRT3DRep* const box = Boxes::MakePackedBox();
        // The half sides are 5, 3 and 2, so the corners lie sqrt(25 + 9 + 4) = 6.16 from the
        // middle, and 6.2 just encloses them.
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        part->AddChild(*box);
        viewer->AddRep(part);
        viewer->Create(&host);
        WaitUntilSeen(GetWindow());
        QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
        camera.SetProjectionType(QRTParallelProjection);
        // The eye is on the positive z side with y upwards, so x runs to the right in the picture
        // and the face at z = 2 is the one in front. Reframe comes after this, as it has to fit
        // the box into this very view.
        camera.Set(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        viewer->Reframe();
        Turn();
        father.Take();
    }
    // The viewer is let go before the part that it shows is destroyed. The last Turn handles the
    // events that this leaves behind while host and father still exist.
    ~PartsUnderTheMouse() override
    {
        viewer = {};
        part->Destroy();
        Turn();
    }

    QRTGraphicWindow& GetWindow() const { return *static_cast<QRTGraphicWindow*>(viewer->GetSupport()); }
    CWnd& GetArea() const { return *GetWindow().GetDrawingArea(); }

    using Picture = std::vector<unsigned char>;
    // Pending events are handled first, so that the picture shows the latest state. The pixels are
    // copied, 320 * 240 * 3 = 230400 bytes in tightly packed rows, because the image ends with
    // this method.
    Picture GetPicture() const
    {
        Turn();
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = image->GetPixelsToRead();
        return Picture(pixels, pixels + Width * Height * 3);
    }
    // Counts pixels, not bytes: a pixel that differs in two of its three channels counts once.
    // Both pictures must have the same size, as b is read at the indices of a.
    static int CountDifferent(const Picture& a, const Picture& b)
    {
        int different = 0;
        for (std::size_t i = 0; i < a.size(); i += 3)
            different += !std::equal(&a[i], &a[i] + 3, &b[i]);
        return different;
    }

    /// Of the part, in what a selection tells.
    int CountHits(QRTNotification& event) const
    {
        // Other events reach this too. They must leave here, before the casts below, which check
        // nothing.
        if (!event.IsAKindOf(QRTMultiSel::MetaObject()))
            return 0;
        auto& selected = static_cast<QRTMultiSelEvent&>(*static_cast<QRTMultiSel&>(event).GetDataNotification());
        const ::list<QRTPickPath>& paths = *selected.GetContainedObject().GetPickPathList();
        return static_cast<int>(std::count_if(paths.begin(), paths.end(),
                                              [this](const QRTPickPath* path) { return path->GetTopRep() == part; }));
    }

    // Runs a fixed number of rounds instead of waiting for an empty queue, which would not come to
    // an end in a scene that keeps asking for new pictures.
    static void Turn()
    {
        for (int turn = 0; turn < 20; ++turn)
            QRTApplication::MainApplication()->ProcessEvents();
    }

    CWnd host;
    ToldSteps father;
    QRTRef<QRTViz3DWebViewer> viewer = QRTMake<QRTViz3DWebViewer>("Parts", Width, Height);
    // A plain pointer that the destructor destroys, also if a test has taken the part out of the
    // viewer.
    QRT3DBagRep* const part = new QRT3DBagRep;
};

} // namespace

/// A hand that crosses empty space, goes over a part, drags it and lets it go.
TEST_F(PartsUnderTheMouse, FollowTheProtocol)
{
    // The manipulator has the same father as the viewer, so the steps of the part and those of the
    // background arrive in one record.
    auto* const manipulator = new QRTManipulator(&father, "Part", part);
    QRTTestInput user(GetArea());
    const struct
    {
        const char* what;
        std::function<void()> make;
        const char* told;
    } gestures[] = {
        {"over empty space", [&] { user.Move(10, 10); }, "Move"},
        {"onto the part", [&] { user.Move(150, 125); }, "EndPreactivate Preactivate"},
        {"a tremble", [&] { user.Move(152, 125); }, ""},
        {"over the part", [&] { user.Move(170, 125); }, "Move"},
        {"press", [&] { user.Press(1); }, "Activate BeginManipulate"},
        {"drag", [&] { user.Move(180, 130), user.Move(190, 130); }, "Manipulate Manipulate"},
        {"a second button", [&] { user.Press(3), user.Release(3); }, "Manipulate Manipulate"},
        {"release", [&] { user.Release(1); }, "EndManipulate Preactivate"},
        {"another click", [&] { user.Wait(1000), user.Click(); },
         "EndActivate Activate BeginManipulate EndManipulate Preactivate"},
        {"the second click of two", [&] { user.Click(); }, "Edit"},
        {"away from the part", [&] { user.Move(10, 10); }, "EndPreactivate Preactivate"},
    };
    for (const auto& [what, make, told] : gestures) {
        make();
        EXPECT_EQ(father.Take(), told) << what;
    }
    manipulator->Destroy();
}

namespace {

/// Each of its pictures asks for the next one, as where something moves by itself.
class RestlessScene : public QRTEventSubscriber
{
public:
    // The callback has to be in place before the first Draw, since the swap of that picture is
    // what starts the chain. The viewer is kept by reference and must outlive the scene.
    explicit RestlessScene(QRTVizViewer& viewer) : _viewer(viewer)
    {
        AddCallback(viewer.GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &RestlessScene::OnPicture);
        viewer.Draw();
    }

private:
    void OnPicture(const char*, void*, QRTNotification*, void*, int) { _viewer.Draw(); }

    QRTVizViewer& _viewer;
};

} // namespace

TEST_F(PartsUnderTheMouse, AreFoundInScenesThatNeverStandStill)
{
    auto* const manipulator = new QRTManipulator(&father, "Part", part);
    QRTTestInput user(GetArea());
    for (const int way : {0, 10}) { // the mouse rests there, or moves about
        user.Move(10, 10);
        user.Wait(1000);
        // Drops what leaving the part has told, so that the record below begins with the way onto
        // it.
        father.Take();
        const RestlessScene scene(*viewer);
        for (int i = 0; i < 10; ++i) {
            // With way 0 the mouse moves once, in the first round, and then rests while pictures
            // go on. With way 10 it alternates between x = 150 and x = 160. Both must preactivate
            // the part exactly once, without dropping it between pictures.
            if (i == 0 || way > 0)
                user.Move(150 + i % 2 * way, 125);
            user.Wait(50);
        }
        EXPECT_EQ(father.Take(), "EndPreactivate Preactivate") << way;
    }
    manipulator->Destroy();
}

TEST_F(PartsUnderTheMouse, AreSelectedByARectangleOverEmptySpace)
{
    int selections = 0, hits = 0;
    father.onEvent = [&](QRTNotification& event) {
        selections += event.IsAKindOf(QRTMultiSel::MetaObject());
        hits += CountHits(event);
    };
    QRTIndicator& indicator = *viewer->GetBackgroundIndicator();
    const struct
    {
        const char* what;
        unsigned trap;
        int behavior;
        std::vector<QRTMathPoint2D> way;
        bool selects;
    } cases[] = {
        {"around the part", 1, 1, {{2, 2}, {100, 100}, {318, 238}}, true},
        {"through the part, what lies inside", 1, 1, {{130, 2}, {150, 100}, {180, 238}}, false},
        {"through the part, what it touches", 1, 2, {{2, 2}, {100, 100}, {160, 238}}, true},
        {"beside the part", 1, 2, {{2, 2}, {8, 8}, {12, 230}}, false},
        {"a curve over the part", 3, 1, {{2, 2}, {100, 2}, {160, 125}, {300, 236}}, true},
        {"a curve round the part", 3, 1, {{2, 2}, {318, 2}, {318, 238}}, false},
    };
    QRTTestInput user(GetArea());
    for (const auto& c : cases) {
        // The behavior is set before the style, because setting it can change the style, as the
        // check after the loop shows.
        indicator.SetMultiSelBehavior(c.behavior);
        indicator.SetTrapStyle(c.trap);
        EXPECT_EQ(indicator.GetTrapStyle(), c.trap) << c.what;
        user.Wait(1000);
        user.Move(int(c.way[0].x), int(c.way[0].y));
        user.Press(1);
        for (const QRTMathPoint2D& place : c.way)
            user.Move(int(place.x), int(place.y));
        // Counting starts just before the release, so whatever was told during the drag doesn't
        // matter.
        selections = hits = 0;
        user.Release(1);
        // One selection is told even when it is empty, as in the case beside the part, so hits are
        // judged separately.
        EXPECT_EQ(selections, 1) << c.what;
        EXPECT_EQ(hits > 0, c.selects) << c.what;
    }
    // Behavior 0 switches the selection off and must take the trap style back to 0 with it.
    indicator.SetMultiSelBehavior(0);
    EXPECT_EQ(indicator.GetTrapStyle(), 0u);
}

TEST_F(PartsUnderTheMouse, AreSelectedByAPolygon)
{
    int selections = 0;
    father.on = [&](const std::string& step) { selections += step == "MultiSel"; };
    QRTIndicator& indicator = *viewer->GetBackgroundIndicator();
    indicator.SetMultiSelBehavior(1);
    indicator.SetTrapStyle(2);
    QRTTestInput user(GetArea());
    const struct
    {
        const char* what;
        std::vector<QRTMathPoint2D> corners;
        int selections;
    } cases[] = {
        {"round the part", {{5, 5}, {315, 5}, {315, 235}, {5, 235}}, 1},
        {"its last edge would cross it", {{5, 5}, {300, 5}, {300, 200}, {150, 2}}, 0},
    };
    for (const auto& c : cases) {
        selections = 0;
        for (const QRTMathPoint2D& corner : c.corners) {
            // Without the pause two corners in a row could count as a double click, which ends the
            // polygon.
            user.Wait(1000);
            user.Move(int(corner.x), int(corner.y));
            user.Click();
        }
        // Follows the click on the last corner at once and in the same place, so the two make the
        // double click that closes the polygon.
        user.Click();
        EXPECT_EQ(selections, c.selections) << c.what;
    }
}

/// The user draws it closely round the part in perspective, and the application steps back before the double click.
TEST_F(PartsUnderTheMouse, StayInsideTheirPolygonWhereverTheCameraGoes)
{
    int hits = 0;
    father.onEvent = [&](QRTNotification& event) { hits += CountHits(event); };
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTPerspectiveProjection);
    viewer->Reframe();
    Turn();
    viewer->GetBackgroundIndicator()->SetMultiSelBehavior(1);
    viewer->GetBackgroundIndicator()->SetTrapStyle(2);
    QRTTestInput user(GetArea());
    // The corners of the front face in order round it, so that no edges cross. Each is pushed
    // outwards by 4 pixels; y is subtracted because pixels count downwards. For (-1, 1) the corner
    // is (-5, 3, 2), and the click lies 4 pixels to the left of it and 4 above.
    for (const auto& [x, y] : {std::pair(-1, 1), {1, 1}, {1, -1}, {-1, -1}}) {
        constexpr int Margin = 4;
        const QRTMathPoint2Df corner = QRTInternal::GetPixel(*viewer, camera, QRTMathPointf(x * 5.f, y * 3.f, 2));
        user.Wait(1000);
        user.Move(int(corner.x) + x * Margin, int(corner.y) - y * Margin);
        user.Click();
    }
    // Backwards along the sight by twice the focus distance. This has to happen between the last
    // corner and the closing click, so that the selection is made with another camera than the one
    // that the corners were drawn with. No pause may come here, or the double click would be lost.
    camera.Move(camera.GetSightDirection() * (-2 * camera.GetFocusDistance()));
    user.Click();
    EXPECT_GT(hits, 0);
}

/// The application moves the part as it is told, so that the point that the hand took stays under the cursor.
TEST_F(PartsUnderTheMouse, MoveAndTurnWithAManipulator)
{
    using Mover = QRT3DManipulator;
    const struct
    {
        const char* what;
        Mover::ManipulationStyle style;
        std::vector<QRTMathPoint2D> way;
        bool follows; // the cursor, wherever it goes
    } cases[] = {
        {"along x", Mover::AlongDirection, {{150, 125}, {180, 125}, {200, 125}}, true},
        {"along x, the hand drifts", Mover::AlongDirection, {{150, 125}, {180, 110}, {200, 140}}, false},
        {"in the plane", Mover::InPlane, {{150, 125}, {180, 100}, {200, 140}}, true},
        {"in the plane that is seen best", Mover::FacingPlane, {{150, 125}, {180, 100}, {200, 140}}, true},
        {"pulled over the plane", Mover::Drag, {{110, 125}, {112, 115}, {116, 106}, {130, 100}}, true},
        {"about the axis of sight", Mover::AroundLine, {{110, 125}, {115, 150}, {130, 165}}, false},
        {"as a ball", Mover::AroundPoint, {{150, 125}, {155, 120}, {160, 110}}, true},
    };
    QRTTestInput user(GetArea());
    for (const auto& c : cases) {
        auto* const mover = new Mover(&father, "Mover", part, c.style, c.style);
        mover->SetRotationLine({QRTMathPoint(), QRTMathDirection(0, 0, 1)});
        mover->SetTranslationDirection({1, 0, 0});
        QRTMathTransformation whole;
        // Asks the mover what an event means as a transformation; events without one give null and
        // are passed over. The new step is multiplied from the left, because it applies after
        // those already in whole.
        father.onEvent = [&](QRTNotification& event) {
            const auto step = QRTRef<QRTTransformationNotification>::Take(static_cast<QRTTransformationNotification*>(
                mover->SendCommandSpecificObject(QRTTransformationNotification::ClassName(), &event)));
            if (step)
                whole = step->GetTransformation() * whole;
        };
        // The point of the surface under a pixel. Something must lie there, as the first path is
        // used without a check.
        const auto touch = [&](const QRTMathPoint2D& pixel) {
            QRTPickPathList hits;
            viewer->Pick(QRTPickSimple, float(pixel.x), float(pixel.y), 1, 1, hits);
            return QRTMathPoint((*hits.GetPickPathList())[0]->GetGlobalIntersection());
        };
        const QRTMathPoint taken = touch(c.way.front());
        user.Wait(1000);
        user.Move(int(c.way.front().x), int(c.way.front().y));
        user.Press(1);
        for (const QRTMathPoint2D& place : c.way)
            user.Move(int(place.x), int(place.y));
        user.Release(1);

        // Makes sure that something moved. Without it a mover that told nothing would pass the
        // next two checks, which would compare one resting axis with another.
        EXPECT_GT((whole * taken).DistanceTo(taken), 0.1) << c.what;
        const QRTMathAxis moved = whole * QRTMathAxis(), position = mover->GetPosition();
        EXPECT_LT(moved.GetOrigin().DistanceTo(position.GetOrigin()), 1e-9) << c.what;
        EXPECT_LT((moved.GetFirstDirection() - position.GetFirstDirection()).Length(), 1e-9) << c.what;
        if (c.follows) {
            const QRTMathPoint2Df pixel =
                QRTInternal::GetPixel(*viewer, *viewer->GetMain3DViewpoint(), QRTMathPointf(whole * taken));
            EXPECT_LT(pixel.DistanceTo(QRTMathPoint2Df(c.way.back())), 0.1f) << c.what;
        }
        // The callback refers to whole and mover, which end with this round, so it is removed
        // before the next move or the destruction can tell anything.
        father.onEvent = {};
        user.Move(2, 2);
        mover->Destroy();
    }
}

/// In perspective the view looks at other places from other directions.
TEST_F(PartsUnderTheMouse, ComeBackWithTheHand)
{
    using Mover = QRT3DManipulator;
    const QRTMathDirectionf obliquely(-0.55f, 0.65f, -0.5f), level(0, 1, 0);
    const struct
    {
        const char* what;
        Mover::ManipulationStyle style;
        QRTMathDirectionf sight;
        int x, y; // where the part is taken
    } cases[] = {
        {"along x", Mover::AlongDirection, obliquely, 150, 125},
        {"along x, nearly seen from its end", Mover::AlongDirection, {-1, 0.02f, 0}, 120, 120},
        {"in the plane", Mover::InPlane, obliquely, 150, 125},
        {"in the plane that is seen best", Mover::FacingPlane, obliquely, 160, 120},
        {"about an axis", Mover::AroundLine, obliquely, 150, 125},
        {"about an axis that is seen from the side", Mover::AroundLine, level, 120, 120},
        {"as a ball", Mover::AroundPoint, obliquely, 150, 125},
    };
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    QRTTestInput user(GetArea());
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
        camera.SetProjectionType(projection);
        for (const auto& c : cases) {
            camera.Set(QRTMathPointf(), c.sight, QRTMathDirectionf(0, 0, 1));
            viewer->Reframe();
            Turn();
            auto* const mover = new Mover(&father, "Mover", part, c.style, c.style);
            mover->SetRotationLine({QRTMathPoint(), QRTMathDirection(0, 0, 1)});
            mover->SetTranslationDirection({1, 0, 0});
            if (c.style == Mover::AroundLine)
                mover->SetTranslationDirection({0, 0, 1});
            user.Wait(1000);
            user.Move(c.x, c.y);
            user.Press(1);
            user.Move(c.x - 10, c.y);
            user.Move(c.x, c.y); // it is held exactly now
            // The reference is read here and not at the press, so that whatever the first small
            // moves settle isn't taken for an error on return.
            const QRTMathAxis taken = mover->GetPosition();
            double way = 0;
            // Offsets from the place of the press, out to both sides and back. The last is 0, so
            // the hand ends where the reference was read.
            for (const int x : {-20, -40, -60, -80, -60, -40, -20, 0, 20, 40, 60, 40, 20, 0}) {
                user.Move(c.x + x, c.y);
                // The farthest that the mover got, as shift plus change of direction. For a turn
                // about a line through its origin only the direction changes: the bound of 0.5
                // then asks for about 29 degrees, as 2 * sin(14.5°) = 0.5.
                way =
                    std::max(way, (mover->GetPosition().GetOrigin() - taken.GetOrigin()).Length() +
                                      (mover->GetPosition().GetFirstDirection() - taken.GetFirstDirection()).Length());
            }
            user.Release(1);
            const QRTMathAxis back = mover->GetPosition();
            EXPECT_GT(way, 0.5) << c.what << ", projection " << projection;
            EXPECT_LT(way, 60) << c.what << ", projection " << projection;
            EXPECT_LT(back.GetOrigin().DistanceTo(taken.GetOrigin()), 1e-3) << c.what << ", projection " << projection;
            EXPECT_LT((back.GetFirstDirection() - taken.GetFirstDirection()).Length(), 1e-3)
                << c.what << ", projection " << projection;
            user.Move(2, 2);
            mover->Destroy();
        }
    }
}

TEST_F(PartsUnderTheMouse, TurnAsFarInViewsThatAreAlmostSquareToTheirHinge)
{
    using Mover = QRT3DManipulator;
    QRTTestInput user(GetArea());
    // Turns the part with one fixed drag of 40 pixels to the left, in a view tilted by the given
    // angle from the one square to the hinge, and returns the signed turn in radians. At 0 the
    // sight is (0, 1, 0), at 12 about (0, 0.98, -0.21). Set places the eye at the origin, inside
    // the box, so Reframe has to follow before the mouse is used.
    const auto turn = [&](float degrees) {
        const float angle = degrees * std::numbers::pi_v<float> / 180;
        viewer->GetMain3DViewpoint()->Set({}, QRTMathDirectionf(0, std::cos(angle), -std::sin(angle)), {0, 0, 1});
        viewer->Reframe();
        Turn();
        auto* const mover = new Mover(&father, "Mover", part, Mover::AroundLine, Mover::AroundLine);
        mover->SetRotationLine({QRTMathPoint(), QRTMathDirection(0, 0, 1)});
        mover->SetTranslationDirection({0, 0, 1});
        user.Wait(1000);
        user.Move(120, 120);
        user.Press(1);
        const QRTMathVector before = mover->GetPosition().GetFirstDirection();
        for (const int x : {110, 100, 90, 80})
            user.Move(x, 120);
        user.Release(1);
        const double turned = before.AngleTo(mover->GetPosition().GetFirstDirection(), QRTMathVector(0, 0, 1));
        user.Move(2, 2);
        mover->Destroy();
        return turned;
    };
    const double square = turn(0);
    // The sign depends on the direction of the turn, so its size is checked here: 0.2 is about 11
    // degrees. The tilted views below must agree in sign too, to within 0.1.
    EXPECT_GT(std::abs(square), 0.2);
    for (const float degrees : {1.f, 5.f, 12.f})
        EXPECT_NEAR(turn(degrees), square, 0.1) << degrees;
}

/// As a lever or a wheel, also where its circle is seen almost as a line. One that jumped ahead is caught up with its next move.
TEST_F(PartsUnderTheMouse, FollowTheHandAllTheWayRound)
{
    using Mover = QRT3DManipulator;
    constexpr double FullTurn = 2 * std::numbers::pi;
    constexpr int Steps = 60;
    // On the front face y = -3 and 5 units from the hinge. The first press has to hit the part,
    // and this place faces the eye in the views below.
    const QRTMathPoint2D taken(4, -3);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    QRTTestInput user(GetArea());
    const struct
    {
        QRTProjectionType projection;
        // How steeply the view looks down. At 0.25 that is about 14 degrees, and the circle
        // appears as an ellipse about a quarter as high as it is wide.
        float down;
    } views[] = {{QRTPerspectiveProjection, 0.25f}, {QRTParallelProjection, 0.25f}, {QRTPerspectiveProjection, 1.5f}};
    for (const auto& [projection, down] : views) {
        camera.SetProjectionType(projection);
        camera.Set({}, {0, 1, -down}, {0, 0, 1});
        viewer->Reframe();
        Turn();
        for (const int way : {1, -1}) {
            auto* const mover = new Mover(&father, "Mover", part, Mover::AroundLine, Mover::AroundLine);
            mover->SetRotationLine({QRTMathPoint(), QRTMathDirection(0, 0, 1)});
            user.Wait(1000);
            // Moves the mouse to where the taken point would be after that many steps of 6
            // degrees, and returns the cosine between the mover's first direction and the one it
            // should have: 1 is exact, 0.9 about 26 degrees off. Step 15 with way 1 is a quarter
            // turn and takes (4, -3) to (3, 4). Step 0 also presses, so it must come first.
            const auto moveHand = [&](int step) {
                const double angle = way * step * FullTurn / Steps, c = std::cos(angle), s = std::sin(angle);
                const QRTMathPoint place(c * taken.x - s * taken.y, s * taken.x + c * taken.y, 0);
                const QRTMathPoint2Df pixel = QRTInternal::GetPixel(*viewer, camera, QRTMathPointf(place));
                user.Move(int(std::lround(pixel.x)), int(std::lround(pixel.y)));
                if (step == 0)
                    user.Press(1);
                return mover->GetPosition().GetFirstDirection() * QRTMathVector(c, s, 0);
            };
            for (int step = 0; step <= Steps; ++step)
                EXPECT_GT(moveHand(step), 0.9)
                    << "projection " << projection << ", down " << down << ", way " << way << ", step " << step;
            // The hand jumps from the end of the circle to 120 degrees. How far the mover follows
            // this one is left open, but at 126 degrees it must be right again.
            moveHand(Steps / 3);
            EXPECT_GT(moveHand(Steps / 3 + 1), 0.9)
                << "projection " << projection << ", down " << down << ", way " << way;
            user.Release(1);
            user.Move(2, 2);
            mover->Destroy();
        }
    }
}

/// Smoothly, and back with it. The front lies at y = -3, and a closed door that opens towards the viewer turns to below 0.
TEST_F(PartsUnderTheMouse, TurnAsTheHandMeans)
{
    using Mover = QRT3DManipulator;
    struct Hold
    {
        QRTMathLine hinge;
        QRTMathPointf place;
    };
    const QRTMathDirection upright(0, 0, 1), lying(1, 0, 0);
    const QRTMathLine left({-5, -3, 0}, upright), behind({0, 3, 0}, upright), middle({}, upright),
        back({0, 3, 0}, lying), below({0, -3, -2}, lying);
    // The places held have y = -3, on the face towards the viewer. Their distance from the hinge
    // sets how far a move turns them: the door is held 9 units from its hinge, near the hinge 4,
    // the knob 3.
    const Hold door{left, {4, -3, 0}}, doorNearHinge{left, {-1, -3, 0}}, openDoor{behind, {0, -3, 0}},
        knob{middle, {0, -3, 0}}, lid{back, {0, -3, 0}}, lever{below, {0, -3, 1.5f}};
    const QRTProjectionType perspective = QRTPerspectiveProjection, parallel = QRTParallelProjection;
    const struct
    {
        const char* what;
        Hold hold;
        QRTProjectionType projection;
        QRTMathDirectionf sight;
        int x, y; // the way of the hand, in twentieths
        double degrees;
    } cases[] = {
        {"door, pulled in a front view", door, perspective, {0, 1, -0.2f}, -3, 2, -50},
        {"door, pulled to the side only", door, perspective, {0, 1, 0}, -3, 0, -50},
        {"door, pulled to the side only, seen from the left", door, perspective, {0.3f, 1, 0}, -3, 0, -57},
        {"door, pulled to the side only, seen from above at the left", door, parallel, {0.5f, 1, -0.2f}, -2, 0, -24},
        {"door, pulled, seen from the left", door, perspective, {0.3f, 1, -0.2f}, -3, 2, -74},
        {"door, pulled, seen from the left in a level view", door, parallel, {0.3f, 1, 0}, -3, 2, -74},
        {"door, pulled, seen from the right", door, perspective, {-0.3f, 1, -0.2f}, -3, 2, -36},
        {"door, pulled straight", door, perspective, {0, 1, -0.2f}, 0, 4, -37},
        {"door, pulled straight in a level view", door, parallel, {0, 1, 0}, 0, 4, -58},
        {"door, pulled straight, seen from high above", door, perspective, {0, 1, -0.6f}, 0, 4, -33},
        {"door, pulled away from its hinge", doorNearHinge, perspective, {0, 1, -0.2f}, 3, 3, -34},
        {"door, pushed in a front view", door, perspective, {0, 1, -0.2f}, -3, -2, 55},
        {"door, pushed, seen from the left", door, perspective, {0.3f, 1, -0.2f}, -3, -2, 43},
        {"open door, closed", openDoor, parallel, {0.2f, 1, -0.3f}, 4, -2, 95},
        {"knob, to the right", knob, perspective, {0, 1, -0.2f}, 2, 0, 41},
        {"knob, to the right, the hand drifts", knob, parallel, {0, 1, -0.1f}, 2, 1, 46},
        {"lid, lifted", lid, perspective, {0, 1, -0.2f}, 0, -4, -38},
        {"lid, lifted, the hand drifts", lid, parallel, {0, 1, -0.6f}, 1, -4, -43},
        {"lever, pulled down", lever, perspective, {0, 1, -0.2f}, 0, 2, 50},
    };
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    QRTTestInput user(GetArea());
    for (const auto& c : cases) {
        camera.SetProjectionType(c.projection);
        camera.Set({}, c.sight, {0, 0, 1});
        viewer->Reframe();
        Turn();
        auto* const mover = new Mover(&father, "Mover", part, Mover::AroundLine, Mover::AroundLine);
        mover->SetRotationLine(c.hold.hinge);
        const QRTMathPoint2Df held = QRTInternal::GetPixel(*viewer, camera, c.hold.place);
        const int x = int(held.x), y = int(held.y);
        user.Wait(1000);
        user.Move(x, y);
        user.Press(1);
        double turned = 0;
        for (int step = 1; step <= 20; ++step) {
            user.Move(x + step * c.x, y + step * c.y);
            const double before = turned;
            // The y axis is square to both kinds of hinge. The first direction would not do: it
            // lies along the hinges of lid and lever and would stay as it is while they turn.
            const QRTMathVector across = mover->GetPosition().GetSecondDirection();
            turned = QRTMathVector(0, 1, 0).AngleTo(across, c.hold.hinge.GetDirection()) * 180 / std::numbers::pi;
            // Counted positive towards the expected side. A step may go back by less than 5
            // degrees or ahead by less than 15, so a jump fails even if the end is right.
            const double further = (turned - before) * (c.degrees < 0 ? -1 : 1);
            EXPECT_TRUE(further > -5 && further < 15) << c.what << ", step " << step << ": " << further;
        }
        EXPECT_NEAR(turned, c.degrees, 5) << c.what;
        // From step 19 down to 0, where the hand is on the pixel that it pressed.
        for (int step = 20; step-- > 0;)
            user.Move(x + step * c.x, y + step * c.y);
        user.Release(1);
        // The y part of the turned y axis is the cosine of what remains, so 0.002 allows about 3.6
        // degrees.
        EXPECT_NEAR(mover->GetPosition().GetSecondDirection().y, 1, 0.002) << c.what << ", and back";
        user.Move(2, 2);
        mover->Destroy();
    }
}

/// Small pins without a manipulator stand on a comb. The edges of its other teeth lie in reach of the cursor, too.
TEST_F(PartsUnderTheMouse, AreFoundThroughThoseWithoutAManipulator)
{
    // Neighbouring teeth stand 1.1 units or 6 pixels apart, so a few pixels decide which one is
    // meant.
    constexpr float Pitch = 1.1f, Pixel = Pitch / 6;
    viewer->RemoveRep(part);
    auto* const comb = new QRT3DBagRep;
    viewer->AddRep(comb);
    // Adds a box in a bag of its own, which can carry a manipulator and be removed by itself. Its
    // sphere of 13 is far wider than the pitch, so the spheres of neighbours overlap and can't
    // tell them apart.
    const auto add = [&](const QRTMathVectorf& size, const QRTMathVectorf& place) {
        QRT3DRep* const box = Boxes::MakePackedBoxOf(size);
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 13, 0));
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(QRT4x4Matrix(place));
        bag->AddChild(*box);
        comb->AddChild(*bag);
        return bag;
    };
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set(QRTMathPointf(), QRTMathDirectionf(0.05f, 0.3f, -0.95f), QRTMathDirectionf(0, 1, 0));
    // The radius is 120 * 1.1 / 6 = 22 units for half the height of the window, which gives Pixel
    // its meaning.
    viewer->ReframeOn(QRT3DBoundingSphere(QRTMathPointf(), Height / 2 * Pixel, 0));
    std::vector<QRTManipulator*> teeth;
    for (int i = -4; i <= 4; ++i)
        teeth.push_back(new QRTManipulator(&father, "Tooth", add({0.08f, 4, 0.12f}, {Pitch * float(i), 0, 0})));
    QRTTestInput user(GetArea());
    for (const float below : {0.f, 2.5f, 4.f}) {
        std::vector<QRT3DBagRep*> pins;
        // The pins get no manipulator. They stand at z = 0.8, nearer to the eye than the place at
        // z = 0.25 that the mouse aims at, and are shifted down by 0, 2.5 or 4 pixels.
        for (int i = -4; i <= 4; ++i)
            pins.push_back(add({0.04f, 0.06f, 0.25f}, {Pitch * float(i), -below * Pixel, 0.8f}));
        Turn();
        user.Move(2, 2);
        for (int i = -4; i <= 4; ++i) {
            const QRTMathPoint2Df pixel = QRTInternal::GetPixel(*viewer, camera, {Pitch * float(i), 0, 0.25f});
            user.Move(int(pixel.x), int(pixel.y));
            // The index runs from 0 for tooth -4 to 8 for tooth 4.
            EXPECT_EQ(viewer->GetMouseDevice()->GetPointedManip(), teeth[i + 4])
                << "tooth " << i << ", pin " << below << " pixels below the cursor";
        }
        for (QRT3DBagRep* const pin : pins) {
            comb->RemoveChild(*pin);
            pin->Destroy();
        }
    }
    user.Move(2, 2);
    for (QRTManipulator* const tooth : teeth)
        tooth->Destroy();
    viewer->RemoveRep(comb);
    comb->Destroy();
}

/// Arrows show where a part can go; they are gone when the mouse is. A frame shows them in the same way.
TEST_F(PartsUnderTheMouse, ShowWhereTheyCanGo)
{
    auto* const nearer = new QRT3DBagRep; // so the part's depths lie behind the middle of the view
    nearer->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 12, 30)));
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    nearer->AddChild(*box);
    viewer->AddRep(nearer);
    viewer->Reframe();
    auto* const mover =
        new QRT3DManipulator(&father, "Mover", part, QRT3DManipulator::InPlane, QRT3DManipulator::InPlane);
    mover->SetFeedbackMode(1);
    QRTTestInput user(GetArea());
    user.Move(2, 2);
    // Taken with the mouse in the empty corner, so it has no arrows, and the counts below are the
    // pixels that they change.
    const Picture before = GetPicture();
    const auto count = [&](const Picture& picture) { return CountDifferent(before, picture); };
    for (const float x : {-1.f, 1.f, 2.f}) {
        const QRTMathPoint2Df pixel =
            QRTInternal::GetPixel(*viewer, *viewer->GetMain3DViewpoint(), QRTMathPointf(x, 1, 2));
        user.Move(int(pixel.x), int(pixel.y));
        const auto hovered = GetPicture();
        EXPECT_GT(count(hovered), 150) << "four arrows of 15 mm";
        viewer->Draw();
        // An ordinary frame must neither lose the arrows nor add anything to what hovering alone
        // has drawn.
        EXPECT_EQ(count(GetPicture()), count(hovered)) << x;
    }
    user.Move(2, 2);
    EXPECT_EQ(count(GetPicture()), 0);
    mover->Destroy();
    // The fixture knows nothing of this second box, so the test has to take it out and destroy it.
    viewer->RemoveRep(nearer);
    nearer->Destroy();
}

/// Their arrows reach out of the space that the last picture shows.
TEST_F(PartsUnderTheMouse, ShowTheWayTowardsTheEye)
{
    viewer->GetMain3DViewpoint()->Set(QRTMathPointf(40, -50, 30), QRTMathDirectionf(-40, 50, -30),
                                      QRTMathDirectionf(0, 0, 1));
    viewer->Reframe();
    auto* const mover =
        new QRT3DManipulator(&father, "Mover", part, QRT3DManipulator::InPlane, QRT3DManipulator::InPlane);
    mover->SetFeedbackMode(1);
    QRTTestInput user(GetArea());
    user.Move(2, 2);
    const Picture before = GetPicture();
    user.Move(Width / 2, Height / 2);
    const int hovered = CountDifferent(before, GetPicture());
    EXPECT_GT(hovered, 100);
    viewer->Draw(); // now it shows the space of the arrows too
    // A few pixels may differ here, because the frame is drawn for another range of depths than
    // the picture that the arrows were first put into.
    EXPECT_NEAR(CountDifferent(before, GetPicture()), hovered, 5);
    mover->Destroy();
}

/// The ball, or an axis.
TEST_F(PartsUnderTheMouse, ShowWhatTheyTurnAbout)
{
    using Mode = QRTBasic3DViewpointEditorMode;
    const Picture before = GetPicture();
    for (const Mode mode : {Mode::Rotate, Mode::AxisRotate}) {
        const auto editor = QRTRef<QRTBasic3DViewpointEditor>::Take(
            new QRTBasic3DViewpointEditor("Turn", *viewer->GetMain3DViewpoint(), mode));
        if (mode == Mode::AxisRotate)
            editor->SetRotateAxis({QRTMathPoint(0, 5, 0), QRTMathDirection(1, 0, 0)});
        Hand hand(*editor, *viewer);
        // The hand doesn't move between press and release. The camera stays where it is, and what
        // differs is the drawn ball or axis alone.
        hand.Press(160, 100);
        viewer->Draw();
        EXPECT_GT(CountDifferent(before, GetPicture()), Width / 4) << int(mode);
        hand.Release();
        viewer->Draw();
        EXPECT_EQ(CountDifferent(before, GetPicture()), 0) << int(mode);
    }
}

/// While the hand moves them pictures are drawn in haste.
TEST_F(PartsUnderTheMouse, AreSmoothOnceTheHandLetsThemGo)
{
    const QRTNativeDevice* const device = GetArea().GetDevice();
    if (!device || !device->window)
        GTEST_SKIP() << "no screen";
    viewer->GetSupport()->SetNbJitteringSamples(4);
    auto* const mover = new QRTManipulator(&father, "Mover", part);
    float turn = 0;
    father.on = [&](const std::string& step) {
        // The part turns on Manipulate alone, by 0.1 for each of the two drags below. The release
        // leaves it in place, so the last two pictures show the same pose and differ in quality,
        // not in position.
        if (step != "Manipulate")
            return;
        part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, turn += 0.1f), QRTMathPointf()));
        viewer->Draw();
    };
    const auto readScreen = [&] {
        Turn();
        return ReadScreen(*device, Width, Height);
    };
    QRTTestInput user(GetArea());
    user.Move(150, 125);
    user.Press(1);
    user.Move(180, 130);
    user.Move(190, 130);
    const Picture hasty = readScreen();
    user.Release(1);
    const Picture atRest = readScreen();
    EXPECT_GT(CountDifferent(hasty, atRest), 20);
    // One more full frame must change nothing: the picture after the release was already the
    // finished one.
    viewer->Draw();
    EXPECT_EQ(CountDifferent(atRest, readScreen()), 0);
    mover->Destroy();
}

/// A press that makes a manipulator for what lies under it goes on with the new one.
TEST_F(PartsUnderTheMouse, HandTheirDragOver)
{
    QRTVizViewer::SetCurrentViewer(viewer.Get());
    auto* const chooser = new QRTManipulator(&father, "Chooser", part);
    ToldSteps heir;
    QRTManipulator* mover = nullptr;
    // Runs in the middle of the press, while the chooser is being activated. The new manipulator
    // takes the same part, so from here on there are two candidates for the drag.
    father.on = [&](const std::string& step) {
        if (step == "Activate")
            mover = new QRTManipulator(&heir, "Mover", part);
    };
    QRTTestInput user(GetArea());
    user.Move(150, 125);
    father.Take();
    user.Press(1);
    // The chooser still gets the end of its own drag, in order, and the heir begins one without a
    // second press.
    EXPECT_EQ(father.Take(), "Activate BeginManipulate EndManipulate EndActivate");
    EXPECT_EQ(heir.Take(), "Preactivate Activate BeginManipulate");
    user.Move(180, 125);
    user.Release(1);
    EXPECT_EQ(heir.Take(), "Manipulate EndManipulate Preactivate");
    // After the handover the move and the release belong to the heir; the old father must hear
    // nothing of them.
    EXPECT_EQ(father.Take(), "");
    chooser->Destroy();
    mover->Destroy();
}

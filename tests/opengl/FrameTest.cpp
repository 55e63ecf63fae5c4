/*
 * Shows coloured squares in an on-screen window by way of the visualization scheduler and judges
 * the pixels that come back. A parameterized fixture puts five squares in a bag, points a camera
 * at them and opens a graphic window inside a host window. The tests change the bag, camera or
 * window, ask the scheduler for a draw, and turn the message loop or call the draw job directly so
 * that the request is carried out. Most then grab the picture and compare it byte for byte with
 * another, while some count swaps or draw calls. Each test runs twice, with QRTVisuNoThread left
 * alone and with it set to "1".
 */
#include "Boxes.h"
#include "Screen.h"

#include "card/QRTDriver.h"
#include "foundation/QRTDynamicGP.h"
#include "frames/QRTVisualizationScheduler.h"
#include "images/QRTPixelImage.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdlib>
#include <set>
#include <vector>

// Scenes in windows, from the request to draw to the picture.

namespace {

constexpr int Width = 320, Height = 240;

// The square is 2 by 2, lies in the plane z = center.z and has its normal towards +z, so a camera
// must stand on that side to face it.
QRT3DCustomRep* MakeSquare(const QRTMathPointf& center, unsigned color)
{
    const auto [x, y, z] = center;
    const float vertices[] = {x - 1, y - 1, z, x + 1, y - 1, z, x + 1, y + 1, z, x - 1, y + 1, z}, normal[] = {0, 0, 1};
    // Indices are offsets into the float array, not vertex numbers: 3 is the x of the second
    // corner. The two triangles share the diagonal from corner 0 to corner 6.
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    look.SetColor(color);
    auto* const face =
        new QRT3DFaceGP(vertices, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
    auto* const square = new QRT3DCustomRep(face, look);
    square->SetGraphicAttributeSet(look);
    // Half the diagonal is about 1.414, so a radius of 1.5 just encloses the corners.
    square->SetBoundingElement(QRT3DBoundingSphere(center, 1.5f, 0));
    return square;
}

/// The value of "QRTVisuNoThread", or null.
struct SceneInAWindow : testing::TestWithParam<const char*>
{
    // Members are built before this body runs, so the variable is set after createGraphicWindow()
    // but before the window is put on screen by Create().
    SceneInAWindow()
    {
        if (GetParam())
            setenv("QRTVisuNoThread", GetParam(), 1);
        // Colours run from 2 to 6, one per square, which lets a test tell the squares apart.
        for (unsigned i = 0; i < centers.size(); ++i)
            bag->AddChild(*MakeSquare(centers[i], 2 + i));
        camera->SetMain3DViewpoint(1);
        // The eye is 20 from the origin, equal to the focus below. The squares lie between z = 0
        // and z = -4, thus 20 to 24 away.
        camera->Set(QRTMathPointf(0, 0, 20), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera->SetFocus(20);
        camera->AddRep(bag);
        window->SetBackgroundColor(0.1f, 0.2f, 0.4f);
        camera->AddRef();
        window->AddViewpoint(camera.Get(), 1);
        host.Create(nullptr, "Host", 0, 0, Width, Height, 1);
        window->Create(&host);
        WaitUntilSeen(*window);
    }
    ~SceneInAWindow() override
    {
        // The bag is a plain pointer and goes first, while the members that hold the camera and
        // window are still alive.
        bag->Destroy();
        // Without this, a later test whose parameter is null would inherit the "1".
        unsetenv("QRTVisuNoThread");
    }

    // Members are destroyed in reverse order, so the window's reference is released before its
    // host goes. Keep host declared ahead of window.
    CWnd host;
    // Neighbours are 3 apart in x and the squares 2 wide, so from the starting camera none covers
    // the centre of another.
    const std::vector<QRTMathPointf> centers = {{-6, -2, 0}, {-3, -1, -1}, {0, 0, -2}, {3, 1, -3}, {6, 2, -4}};
    QRT3DBagRep* const bag = new QRT3DBagRep;
    const QRTRef<QRT3DViewpoint> camera = QRTMake<QRT3DViewpoint>();
    const QRTRef<QRTGraphicWindow> window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
};

// Needs an image of exactly Width by Height with three bytes per pixel and no row padding, 230400
// bytes here. A smaller one would be read past its end.
std::vector<unsigned char> GetPixels(QRTPixelImage& image)
{
    const unsigned char* const pixels = image.GetPixelsToRead();
    return {pixels, pixels + Width * Height * 3};
}

INSTANTIATE_TEST_SUITE_P(WithThreads, SceneInAWindow, testing::Values(nullptr));
INSTANTIATE_TEST_SUITE_P(OnOneThread, SceneInAWindow, testing::Values("1"));

} // namespace

TEST_P(SceneInAWindow, AppearsWhenItIsAskedFor)
{
    window->SetOcclusionMode(1);
    QRTVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
    for (int turn = 0; turn < 20; ++turn)
        QRTMessageLoop::RunOnce(0);
    const auto shown = QRTRef<QRTPixelImage>::Take(window->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    ASSERT_TRUE(shown);

    // Each square stands where the camera sees it, in its own colour, before the background.
    const auto getColor = [&](const QRTMathPoint2Df& pixel) {
        std::array<unsigned, 3> color;
        // The image counts rows from the opposite edge, so y = 5 reads row 234.
        shown->GetColorAtPixel(static_cast<unsigned>(pixel.x), Height - 1 - static_cast<unsigned>(pixel.y), &color[0],
                               &color[1], &color[2], nullptr);
        return color;
    };
    // The corner pixel stands for the background.
    std::set<std::array<unsigned, 3>> colors = {getColor({5, 5})};
    for (const QRTMathPointf& center : centers) {
        QRTMathPoint2Df pixel;
        camera->ComputePixelFromModel(center, pixel, Width, Height, window->GetMMInSupportUnit(), 1);
        colors.insert(getColor(pixel));
    }
    // Five squares and the background make six colours. A square that is missing would yield the
    // background colour again, which the set keeps once, leaving five.
    EXPECT_EQ(colors.size(), centers.size() + 1);

    // An image shows the same.
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(window.Get(), image.Get()));
    support->Draw();
    EXPECT_TRUE(GetPixels(*image) == GetPixels(*shown));
}

/// Many changes give one frame. What was covered appears again without any.
TEST_P(SceneInAWindow, IsDrawnOnceForChangesAndNeverForExposes)
{
    struct Listener : QRTEventSubscriber
    {
        void Hear(const char*, void*, QRTNotification*, void*, int) { ++swaps; }
        int swaps = 0;
    } listener;
    // Returns the swaps heard since the previous call and resets the counter, so each expectation
    // covers its own stretch only.
    const auto run = [&] {
        for (int turn = 0; turn < 30; ++turn)
            QRTMessageLoop::RunOnce(5);
        return std::exchange(listener.swaps, 0);
    };
    // Uses up frames still pending from the window's creation before the listener can count them.
    run();
    listener.AddCallback(window.Get(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Listener::Hear);
    for (const QRTMathPointf& center : centers) {
        bag->AddChild(*MakeSquare(center, 7));
        QRTVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
    }
    EXPECT_EQ(run(), 1);
    const auto grab = [&] {
        return QRTRef<QRTPixelImage>::Take(window->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    };
    const auto shown = grab();
    {
        // At twice the size and the same origin, it lies over the scene until the scope ends. The
        // run() inside discards swaps made meanwhile.
        CWnd cover;
        cover.Create(nullptr, "Cover", 0, 0, 2 * Width, 2 * Height, 1);
        run();
    }
    window->GetDrawingArea()->Invalidate();
    EXPECT_EQ(run(), 0);
    EXPECT_TRUE(GetPixels(*grab()) == GetPixels(*shown));
    const QRTNativeDevice* const device = window->GetDrawingArea()->GetDevice();
    if (device && device->window) {
        EXPECT_TRUE(ReadScreen(*device, Width, Height) == GetPixels(*shown));
    }

    // A window that appears in pieces is drawn for the first one.
    window->ResizeWindow(Width / 2, Height / 2);
    for (int piece = 0; piece < 3; ++piece) {
        window->Expose();
        QRTVisualizationScheduler::GetInstance()->DoDrawJob();
    }
    // The count takes in the resize, all three pieces and the turns made here.
    EXPECT_EQ(run(), 1);
}

/// Who draws at once shows the scene as it is. A frame that was begun before doesn't bring back what it knows.
TEST_P(SceneInAWindow, NeverGoesBackToAnEarlierState)
{
    QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
    const auto turn = [] {
        for (int i = 0; i < 20; ++i)
            QRTMessageLoop::RunOnce(0);
    };
    const auto grab = [&] {
        return GetPixels(*QRTRef<QRTPixelImage>::Take(window->GrabPixelImage(0, 0, Width, Height, nullptr, 0)));
    };
    turn();
    std::vector<unsigned char> former = grab();
    // The square is added after a frame has begun without it, first with no further request and
    // then with one.
    for (const bool isAskedAgain : {false, true}) {
        scheduler.DrawRequest(window.Get());
        scheduler.DoDrawJob(); // culls
        bag->AddChild(*MakeSquare({isAskedAgain ? 5.f : -5.f, 3, 0}, 7));
        if (isAskedAgain)
            scheduler.DrawRequest(window.Get());
        window->Draw();
        const std::vector<unsigned char> newest = grab();
        // Unless the new square shows, the comparisons below would prove nothing.
        EXPECT_TRUE(newest != former);
        scheduler.DoDrawJob();
        EXPECT_TRUE(grab() == newest) << isAskedAgain;
        turn();
        EXPECT_TRUE(grab() == newest) << isAskedAgain;
        former = newest;
    }
}

/// A frame that fails half-way is dropped, and the next one is as good as ever.
TEST_P(SceneInAWindow, OutlivesAFrameThatFails)
{
    struct Failing : QRTDynamicGP
    {
        // The counter belongs to the test and must outlive this object.
        explicit Failing(int& mark) : draws(mark) {}
        void ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) override
        {
            ++draws;
            throw std::bad_alloc();
        }
        int& draws;
    };
    const auto draw = [&] {
        QRTVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        for (int turn = 0; turn < 20; ++turn)
            QRTMessageLoop::RunOnce(0);
        const auto shown = QRTRef<QRTPixelImage>::Take(window->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        return GetPixels(*shown);
    };
    int draws = 0;
    const std::vector<unsigned char> whole = draw();
    auto* const rep = new QRT3DCustomRep(new Failing(draws), QRTGraphicAttributeSet());
    // Placed around the origin, in the camera's view, so that the frame reaches the throwing
    // shape.
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 3, 0));
    bag->AddChild(*rep);
    draw();
    // One call means the shape was reached, and that neither the remaining turns nor the grab
    // tried it again.
    EXPECT_EQ(draws, 1);
    bag->RemoveChild(*rep);
    rep->Destroy();
    EXPECT_TRUE(draw() == whole);
}

/// While something moves, what takes too long is drawn coarser.
TEST_P(SceneInAWindow, KeepsItsFrameRate)
{
    // The mode is shared beyond this window, so it is put back at the end. EXPECT checks don't
    // return early, so that line is reached even when one fails.
    const int mode = QRTGetMinimumFPSMode();
    QRTSetMinimumFPSMode(1);
    const auto draw = [&] {
        QRTVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        for (int turn = 0; turn < 20; ++turn)
            QRTMessageLoop::RunOnce(0);
    };
    const float usual = window->GetSagPrecision();
    window->UseTimer(1);
    draw();
    // Setting the flag by hand makes the result independent of the machine's speed.
    window->SetInterruptDraw(1); // the frame is late
    draw();
    EXPECT_GT(window->GetSagPrecision(), usual);
    window->SetInterruptDraw(1);
    window->UseTimer(0);
    // Stopping the timer has to restore the precision by itself, before any further draw.
    EXPECT_EQ(window->GetSagPrecision(), usual);
    draw();
    EXPECT_FALSE(window->GetInterruptDraw()) << "the last picture is whole";
    QRTSetMinimumFPSMode(mode);
}

/// While one frame is drawn the next one is culled, and between the two the scene changes and windows come and go.
TEST_P(SceneInAWindow, MovesWhilePartsAndWindowsComeAndGo)
{
    QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
    const int mode = QRTGetMinimumFPSMode();
    QRTSetMinimumFPSMode(1);
    window->UseTimer(1);
    window->SetOcclusionMode(1);
    QRTRef<QRTGraphicWindow> guest;
    for (int i = 0; i < 100; ++i) {
        // The camera circles the y axis at radius 20, always looking at the origin. It starts
        // where the fixture put it and ends at 3.3 radians, a little past half a turn.
        const float angle = static_cast<float>(i) / 30;
        camera->Set(QRTMathPointf(20 * std::sin(angle), 0, 20 * std::cos(angle)),
                    QRTMathDirectionf(-std::sin(angle), 0, -std::cos(angle)), QRTMathDirectionf(0, 1, 0));
        // One child leaves and one comes in each pass, so the bag stays at five and index 0 is
        // valid. The part is taken out of the bag before it is destroyed.
        QRTRep& part = *(*bag->GetChildren())[0];
        bag->RemoveChild(part);
        part.Destroy();
        QRT3DRep* const box = i % 2 ? Boxes::MakeStoredBox() : Boxes::MakePackedBox();
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 7, 0));
        bag->AddChild(*box);
        // True at i = 0 as well, so guest is set before its first draw request.
        if (i % 5 == 0) { // the last one may have frames under way
            guest = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
            camera->AddRef();
            guest->AddViewpoint(camera.Get(), 1);
            guest->Create(nullptr);
        }
        scheduler.DrawRequest(guest.Get());
        scheduler.DrawRequest(window.Get());
        // A single job per pass follows two requests, so work can be left over when the next pass
        // changes the scene. There are no expectations here: the test is that the loop gets
        // through.
        scheduler.DoDrawJob();
    }
    QRTSetMinimumFPSMode(mode);
}

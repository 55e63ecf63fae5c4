/*
 * Draws one small scene through windows and through image supports and compares the results byte
 * by byte. Draw makes a frame, Read copies it out as packed RGB, and Compare names the first pixel
 * that differs or gives an empty string, so a test draws, reads and then expects "". The image
 * tests build a support from a sample one and an image instead. What changes a whole process, such
 * as a lowered limit, a fork or an exit, sits in a SecondProcess at namespace scope, whose Run
 * must give 0.
 */
#include "HostPainter.h"
#include "Screen.h"
#include "SecondProcess.h"

#include "card/QRTDriver.h"
#include "card/QRTVisuContextManager.h"
#include "card/QRTVisuTexture.h"
#include "frames/QRTVisualizationScheduler.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTVisColorf.h"
#include "primitives3d/QRT3DLineGP.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/QRT3DCustomRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTProcess.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <memory>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

// The same picture in a window, without a display and into an image. Run by tools/screen, the window is a real one.

namespace {

constexpr int Width = 80, Height = 60;

/// A triangle before a blue background, in perspective.
void Draw(QRTSupport& support)
{
    ASSERT_TRUE(support.SetContext());
    support.SetBackgroundColor(0, 0, 1);
    support.Clear();
    // The eye is at z 10 and looks down the z axis, so the corners at z 1, -4 and 0 lie 9, 14 and
    // 10 before it: the shape on the screen depends on the perspective.
    QRT3DViewpoint view(QRTMathPointf(0, 0, 10), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0), 1, 100,
                        QRTPerspectiveProjection, 10);
    {
        const std::unique_ptr<QRTDrawRender> render(support.CreateDrawingRender());
        render->BeginDraw(view);
        constexpr auto Solids = static_cast<QRTVizElementType>(3);
        render->BeginDrawDL(Solids);
        float a[] = {-3, -2, 1}, b[] = {3, -2, -4}, c[] = {0, 3, 0};
        render->SetColor(1, 0.5f, 0, 1);
        render->ImmediateDrawTriangle(a, b, c);
        render->EndDrawDL(Solids);
        render->EndDraw(view);
    }
    support.SaveRenderBuffer();
    support.Swap();
    support.UnsetContext();
}

/// Where two pictures differ first; "" when they don't.
std::string Compare(const std::vector<unsigned char>& a, const std::vector<unsigned char>& b)
{
    const auto first = std::ranges::mismatch(a, b).in1;
    // Three bytes make a pixel: byte 7283 belongs to pixel 2427, which is column 27 of row 30, as
    // 30 * 80 + 27 = 2427.
    const auto at = static_cast<int>(first - a.begin()) / 3;
    // Must come before *first is read: for equal pictures it is the end.
    if (a == b)
        return "";
    return std::to_string(at % Width) + ", " + std::to_string(at / Width) + ": " + std::to_string(*first);
}

// Copies the bytes while the image is still held, so the result outlives it. Without an image or
// its pixels the result is empty, which its size tells.
std::vector<unsigned char> Read(QRTSupport& support)
{
    const auto image = QRTRef<QRTPixelImage>::Take(support.GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    const unsigned char* const pixels = image ? image->GetPixelsToRead() : nullptr;
    return pixels ? std::vector(pixels, pixels + Width * Height * 3) : std::vector<unsigned char>();
}

} // namespace

TEST(Windows, ShowWhatIsDrawnWithoutThem)
{
    CWnd host;
    ASSERT_TRUE(host.Create(nullptr, "Host", 0, 0, Width, Height, 1));
    const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
    ASSERT_TRUE(window);
    window->Create(&host);
    Draw(*window);
    const std::vector<unsigned char> shown = Read(*window);
    ASSERT_EQ(shown.size(), Width * Height * 3u);
    // Byte 2 is the blue of the first pixel, a corner that the triangle doesn't reach.
    EXPECT_EQ(shown[2], 255); // the background
    // (30 * 80 + 40) * 3 = 7320 is the red of the middle pixel. The background has no red, so the
    // triangle must be there.
    EXPECT_GT(shown[(Height / 2 * Width + Width / 2) * 3], 100);

    QRTSupport like(Width, Height, nullptr);
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    Draw(*support);
    EXPECT_EQ(Compare(Read(*support), shown), "");

    // Without a native window there is nothing on a screen to read, and the comparison with the
    // image is all that is tested.
    const QRTNativeDevice* const device = window->GetDrawingArea()->GetDevice();
    if (device && device->window) {
        EXPECT_EQ(Compare(ReadScreen(*device, Width, Height), shown), "");
        // Only a clear, with neither a saved buffer nor a swap, so Expose has to show the earlier
        // picture and not this empty one.
        window->SetContext();
        window->Clear();
        window->UnsetContext();
        window->Expose(); // a new frame has begun: the last whole picture stays
        EXPECT_EQ(Compare(ReadScreen(*device, Width, Height), shown), "");
    }
}

/// Its context is current whenever ours draw nothing.
TEST(Windows, LeaveTheHostItsOwnContext)
{
    const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
    window->Create(nullptr);
    Draw(*window);
    const std::vector<unsigned char> expected = Read(*window);
    for (const HostPainter::Way way : {HostPainter::Way::Egl, HostPainter::Way::Glx}) {
        const std::unique_ptr<HostPainter> host = HostPainter::Make(way);
        // No host is a failure only where DISPLAY is set; without it that way is left out.
        EXPECT_TRUE(host || !std::getenv("DISPLAY")) << static_cast<int>(way);
        if (!host)
            continue;
        const auto check = [&](const char* when) {
            EXPECT_TRUE(host->IsCurrent()) << when << static_cast<int>(way);
            EXPECT_TRUE(host->HasItsState()) << when << static_cast<int>(way);
        };
        // No SetContext comes before this one: whatever the window makes current for it, the
        // host's context and state have to be back afterwards.
        window->Clear();
        check("after a clear ");
        Draw(*window);
        check("after a frame ");
        EXPECT_EQ(Compare(Read(*window), expected), "") << static_cast<int>(way);
        const auto other = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
        Draw(*other);
        check("after another window ");
    }
}

TEST(Windows, ComeAndGoByTheHundred)
{
    for (int i = 0; i < 100; ++i) {
        const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
        window->Create(nullptr);
        if (i % 10 == 0)
            Draw(*window);
    }
}

/// As small as the user makes them, and larger than any card can draw.
TEST(Windows, OfEverySizeAreHarmless)
{
    constexpr int sizes[][2] = {{0, 0}, {-5, 10}, {1, 1}, {1000000, 10}};
    for (const auto& [width, height] : sizes) {
        const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(width, height));
        window->AddSlaveWindow(window.Get()); // it shows its own picture anyway
        window->Draw();
        window->ResizeWindow(Width, Height);
        window->RendertoPixelBuffer(1); // there is none
        Draw(*window);
        EXPECT_GT(Read(*window)[(Height / 2 * Width + Width / 2) * 3], 100) << width << " x " << height;
    }
}

// White gives 255 in the first byte whether that is a colour or a grey, so one expectation serves
// the four formats.
TEST(Images, OfEveryFormatTakeThePicture)
{
    QRTSupport like(Width, Height, nullptr);
    like.SetBackgroundColor(1, 1, 1);
    for (const QRTPixelImageFormat format : {QRTPixelsRGB, QRTPixelsRGBA, QRTPixelsGrey, QRTPixelsGreyAlpha}) {
        const auto image = QRTMake<QRTPixelImage>(Width, Height, format);
        // The support is a temporary and gone at the end of this line, before the image is read.
        QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()))->Draw();
        EXPECT_EQ(*image->GetPixelsToRead(), 255) << format;
    }
}

/// From the first one on, and while textures that others drew with come and go.
static const SecondProcess painters("painters", [] {
    // Needs no lock: its size is fixed before the threads start, next hands out an index once, and
    // the pictures are read after the joins.
    std::vector<std::vector<unsigned char>> pictures(100);
    std::atomic<int> next = 0;
    const auto paint = [&] {
        const float points[] = {-3, -2, 1, 3, -2, -4, 0, 3, 0};
        auto* const rep = new QRT3DCustomRep(new QRT3DLineGP(points, 3, 1, QRT3DLineGP::ClosedPolyline), {});
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 5, 0));
        auto* const view = new QRT3DViewpoint(QRTMathPointf(0, 0, 10), QRTMathDirectionf(0, 0, -1),
                                              QRTMathDirectionf(0, 1, 0), 1, 100, QRTPerspectiveProjection, 10);
        view->AddRep(rep);
        QRTSupport like(Width, Height, nullptr);
        like.AddViewpoint(view, 1);
        // Each thread stops at the first index past the end, so next ends at 104 with four
        // threads.
        for (int i = next++; i < static_cast<int>(pictures.size()); i = next++) {
            const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
            const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
            const auto texture = QRTRef<QRTVisuTexture>::Take(
                QRTVisualizationScheduler::GetContextManager()->CreateVisuTexture(8, 8, QRTTextureRGBA));
            support->SetContext();
            texture->Bind(support->GetVisuContext());
            texture->UnBind(support->GetVisuContext());
            support->UnsetContext();
            support->SetNbJitteringSamples(4);
            support->Draw();
            pictures[i] = Read(*support);
        }
        rep->Destroy();
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back(paint);
    for (std::thread& thread : threads)
        thread.join();
    // A hundred empty pictures would be equal, too; more than five different bytes show that
    // something was drawn.
    EXPECT_GT(std::set(pictures[0].begin(), pictures[0].end()).size(), 5u);
    EXPECT_EQ(std::ranges::count(pictures, pictures[0]), static_cast<long>(pictures.size()));
});
TEST(Images, AreDrawnOnManyThreadsAtOnce)
{
    EXPECT_EQ(painters.Run(), 0);
}

/// 0: nothing could be drawn.
static int DrawWhite()
{
    QRTSupport like(Width, Height, nullptr);
    like.SetBackgroundColor(1, 1, 1);
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    if (support)
        support->Draw();
    return *image->GetPixelsToRead();
}

/// For the driver, at the first picture. That passes, and is told once.
static const SecondProcess withoutDescriptors("withoutDescriptors", [] {
    // Static, so that the lambda without captures can count in it.
    static int told = 0;
    QRTSetLogHook([](const char*, const char*) { ++told; });
    rlimit usual;
    getrlimit(RLIMIT_NOFILE, &usual);
    // dup takes the lowest free number. With 3 the limit becomes 10, which leaves the numbers 3 to
    // 9.
    const int lowest = dup(0);
    close(lowest);
    // The hard limit stays as it is, so that the soft one may be raised again below.
    const rlimit tight = {static_cast<rlim_t>(lowest + 7), usual.rlim_max}; // sanitizers need some
    setrlimit(RLIMIT_NOFILE, &tight);
    EXPECT_EQ(DrawWhite(), 0);
    EXPECT_EQ(DrawWhite(), 0);
    EXPECT_EQ(told, 1);
    setrlimit(RLIMIT_NOFILE, &usual);
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_EQ(DrawWhite(), 255);
});
TEST(Images, AreDrawnOnceThereIsRoomForTheDriver)
{
    EXPECT_EQ(withoutDescriptors.Run(), 0);
}

static const SecondProcess endsWhileDrawing("endsWhileDrawing", [] {
    EXPECT_EQ(DrawWhite(), 255);
    if (const pid_t child = fork()) {
        // Not 0, so that a failed waitpid doesn't pass for a child that ended well.
        int state = -1;
        waitpid(child, &state, 0);
        EXPECT_EQ(state, 0);
    } else {
        // Should the child hang, the signal ends it, and the parent finds a state other than 0.
        alarm(20);
        QRTSupport like(Width, Height, nullptr);
        const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
        // The code is 0 only if nothing is drawn and no support is made. _exit leaves out the exit
        // handlers and static destructors copied from the parent.
        _exit(DrawWhite() || createSupport(&like, image.Get())); // refused: the driver's threads are not in the child
    }
    std::thread([] {
        for (;;)
            DrawWhite();
    }).detach();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    // Exit handlers and static destructors run while the detached thread still draws. The exit
    // code is 1 if an expectation failed.
    std::exit(testing::Test::HasFailure());
});
TEST(Images, MayBeUnderWayWhenTheProcessEndsOrForks)
{
    EXPECT_EQ(endsWhileDrawing.Run(), 0);
}

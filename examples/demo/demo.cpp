// Draws a small gearbox to a picture, and into a window where there is a display. ESC or closing the window ends it.
//
//     demo PICTURE.png [--window]
#include "images/QRTPixelImage.h"
#include "parts.h"
#include "support/QRTDriver.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTVisualizationScheduler.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>

namespace {

constexpr int Width = 1200, Height = 800;
constexpr float Turn = 2 * std::numbers::pi_v<float>;

/// Two gears on their shafts between the plates of a housing, held by bolts.
QRT3DBagRep* MakeGearbox()
{
    constexpr float Module = 4, ToothHeight = 8;
    constexpr int LargeTeeth = 36, SmallTeeth = 18;
    constexpr float LargeRadius = Module * LargeTeeth / 2, SmallRadius = Module * SmallTeeth / 2;
    const QRTMathVectorf largeAxis(0, 0, 0), smallAxis(LargeRadius + SmallRadius, 0, 0);

    QRT3DRep* const largeGear = MakePart({GetGear(LargeTeeth, LargeRadius, ToothHeight), 14, 0, 16}, {205, 170, 80});
    QRT3DRep* const smallGear = MakePart({GetGear(SmallTeeth, SmallRadius, ToothHeight), 9, -2, 18}, {90, 140, 190});
    QRT3DRep* const hub = MakePart({GetCircle(24), 14, 16, 24, true}, {205, 170, 80});
    QRT3DRep* const largeShaft = MakePart({GetCircle(14), 0, -45, 60, true}, {190, 195, 200});
    QRT3DRep* const smallShaft = MakePart({GetCircle(9), 0, -30, 80, true}, {190, 195, 200});
    QRT3DRep* const bearing = MakePart({GetCircle(24), 14, -24, -14, true}, {120, 125, 130});
    QRT3DRep* const bolt = MakePart({GetCircle(5, 6), 0, 16, 20}, {70, 75, 80});
    QRT3DRep* const plate = MakePart(
        {{{{-95, -90}, {130, -70}, {160, -30}, {160, 30}, {130, 70}, {-95, 90}}}, 0, -30, -24}, {90, 170, 130, 110});

    auto* const gearbox = new QRT3DBagRep;
    const auto add = [&](QRT3DRep* part, const QRTMathVectorf& position, float turn = 0) {
        gearbox->AddChild(*Place(part, position, turn));
    };
    add(largeGear, largeAxis);
    add(hub, largeAxis);
    add(largeShaft, largeAxis);
    add(bearing, largeAxis);
    add(smallGear, smallAxis, Turn / SmallTeeth * 0.58f);
    add(smallShaft, smallAxis);
    for (int i = 0; i < 6; ++i) {
        const float angle = i * Turn / 6;
        add(bolt, {42 * std::cos(angle), 42 * std::sin(angle), 0}, angle);
    }
    add(plate, {0, 0, 0});
    return gearbox;
}

void Look(QRT3DViewpoint& camera)
{
    const QRTMathPointf target(28, -22, 0);
    const QRTMathDirectionf sight(-0.35f, 0.62f, -0.7f);
    constexpr float Distance = 390;
    camera.SetMain3DViewpoint(1);
    camera.Set(target - QRTMathVectorf(sight) * Distance, sight, QRTMathDirectionf(0, 0, 1));
    camera.SetFocus(Distance);
    camera.SetAngle(18);
}

/// The window on the desktop; the drawing fills it.
class Frame : public CWnd
{
public:
    explicit Frame(QRTGraphicWindow& drawing) : _drawing(drawing)
    {
        Create(nullptr, "Gearbox", 0, 0, Width, Height, 1);
        drawing.Create(this);
    }

protected:
    std::int64_t OnMessage(const QRTMessage& message) override
    {
        int width, height;
        GetClientSize(width, height);
        if (message.message == QRTWindowMessage::Size && width > 0 && height > 0)
            _drawing.ResizeWindow(static_cast<float>(width), static_cast<float>(height));
        return CWnd::OnMessage(message);
    }

private:
    QRTGraphicWindow& _drawing;
};

/// Turns the camera with the arrow keys until the window goes.
void Show(QRTGraphicWindow& window, QRT3DViewpoint& camera)
{
    Frame frame(window);
    constexpr int IsDown = 0x8000;
    const auto isDown = [](int key) { return (QRTMessageLoop::GetKeyState(key) & IsDown) != 0; };
    QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
    scheduler.DrawRequest(&window);
    while (QRTMessageLoop::RunOnce(15) && frame.GetHandle() && !isDown(QRTKey::Escape)) {
        const float aside = 0.02f * static_cast<float>(isDown(QRTKey::Right) - isDown(QRTKey::Left)),
                    upwards = 0.02f * static_cast<float>(isDown(QRTKey::Down) - isDown(QRTKey::Up));
        if (aside == 0 && upwards == 0)
            continue;
        camera.Rotate(QRTMathVectorf(upwards, aside, 0), camera.GetTarget());
        scheduler.DrawRequest(&window);
    }
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2) {
        std::fprintf(stderr, "demo PICTURE.png [--window]\n");
        return 2;
    }
    QRT3DBagRep* const gearbox = MakeGearbox();
    const auto camera = QRTMake<QRT3DViewpoint>();
    Look(*camera);
    camera->AddRep(gearbox);

    QRTRef<QRTGraphicWindow> window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
    if (!window) {
        std::fprintf(stderr, "there is no graphics driver\n");
        return 1;
    }
    window->SetBackgroundColor(0.93f, 0.95f, 0.97f);
    camera->AddRef();
    window->AddViewpoint(camera.Get(), 1);

    const auto picture = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    {
        const auto support = QRTRef<QRTSupport>::Take(createSupport(window.Get(), picture.Get()));
        support->SetNbJitteringSamples(8);
        support->Draw();
    }
    const bool isWritten = picture->WriteToFile("PNG", argv[1]) == 0;
    if (!isWritten)
        std::fprintf(stderr, "%s: %s\n", argv[1], QRTPixelImage::GetLastError()->ConvertToChar());
    if (argc > 2 && std::strcmp(argv[2], "--window") == 0)
        Show(*window, *camera);
    window = {};
    gearbox->Destroy();
    return isWritten ? 0 : 1;
}

// Draws a small gearbox on its test bench to pictures from three sides, and shows it in a window where there is a display.
// There the middle button turns and moves the view, and the wheel zooms. Parts are selected by a click, or by a rectangle
// that begins beside them, and moved by a drag. ESC or closing the window ends it. The gearbox is also written to a scene
// file beside the picture; a scene file that is named takes its place.
//
//     demo PICTURE.png [SCENE.vrx] [--window]
#include "card/QRTDriver.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "images/QRTPixelImage.h"
#include "parts.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"
#include "workshop.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <numbers>
#include <string>
#include <vector>

namespace {

constexpr int Width = 1200, Height = 800;
constexpr float Turn = 2 * std::numbers::pi_v<float>;

/// A plate of brushed metal with thousands of threaded holes, for whatever is tried on it.
void AddBench(QRT3DBagRep& scene)
{
    constexpr float Left = -130, Right = 194, Front = -120, Back = 120, Top = -50, Pitch = 6;
    QRT3DRep* const plate =
        MakePart({{{Left, Front}, {Right, Front}, {Right, Back}, {Left, Back}}, 0, Top - 10, Top}, {205, 210, 216});
    plate->SetGraphicMaterial(MakeBrushedMetal());
    plate->SetMaterialInheritance(1);
    scene.AddChild(*plate);
    QRT3DRep* const hole = MakePart({GetCircle(1.1f, 12), 0, Top, Top + 0.1f, true}, {120, 125, 132});
    for (float y = Front + Pitch; y < Back; y += Pitch)
        for (float x = Left + Pitch; x < Right; x += Pitch)
            scene.AddChild(*Place(hole, {x, y, 0}));
    QRT3DRep* const foot = MakePart({GetCircle(6), 0, Top, -30, true}, {120, 125, 130});
    QRT3DRep* const bolt = MakePart({GetCircle(5, 6), 0, -24, -20}, {70, 75, 80});
    for (const QRTMathVectorf& corner : {QRTMathVectorf(-84, -78, 0), QRTMathVectorf(-84, 78, 0),
                                         QRTMathVectorf(146, -28, 0), QRTMathVectorf(146, 28, 0)}) {
        scene.AddChild(*Place(foot, corner));
        scene.AddChild(*Place(bolt, corner));
    }
    scene.AddChild(*MakePipe({{72, 108, Top}, {72, 108, 62}, {72, 6, 62}, {72, 6, 30}}, 4, 18, {196, 112, 70}));
    scene.AddChild(*MakeDimension({Left, Front, Top}, {Right, Front, Top}, {0, -16, 0}));
}

struct Assembly
{
    QRT3DBagRep* scene = nullptr;
    std::vector<QRT3DBagRep*> parts;
};

/// Two gears on their shafts over a plate, held by bolts. One bolt is highlighted.
Assembly MakeGearbox()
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

    Assembly gearbox{new QRT3DBagRep, {}};
    const auto add = [&](QRT3DRep* part, const QRTMathVectorf& position, float turn = 0) {
        gearbox.parts.push_back(Place(part, position, turn));
        gearbox.scene->AddChild(*gearbox.parts.back());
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
        gearbox.parts.back()->SetHighlightMode(i == 5, 0);
    }
    add(plate, {0, 0, 0});
    gearbox.scene->AddChild(*MakeDimension({0, 0, 60}, {smallAxis.x, 0, 60}, {0, 0, 34}));
    AddBench(*gearbox.scene);

    return gearbox;
}

/// What hangs directly below the scene of a file are its parts. Without a scene the file can't be read.
Assembly Read(const char* path)
{
    const vrxFileStatus read = QRTReadVrxWithStatus(path, QRTVrxUsual);
    if (!read.rep) {
        std::fprintf(stderr, "%s can't be read: %u\n", path, read.status);
        return {};
    }
    const auto isBag = [](const QRTRep* rep) { return rep->IsAKindOf(QRT3DBagRep::MetaObject()) != 0; };
    Assembly assembly;
    if (isBag(read.rep)) {
        assembly.scene = static_cast<QRT3DBagRep*>(read.rep);
    } else {
        assembly.scene = new QRT3DBagRep;
        assembly.scene->AddChild(*read.rep);
    }
    for (QRTRep* const part : *assembly.scene->GetChildren())
        if (isBag(part))
            assembly.parts.push_back(static_cast<QRT3DBagRep*>(part));
    return assembly;
}

QRT3DLightSourceRep* MakeLight()
{
    auto* const light = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfEye, QRTMathPointf(0, 0, 0),
                                                       QRTMathDirectionf(-0.4f, 0.5f, 0.8f), 180);
    const float ambient[] = {0, 0, 0, 1}, diffuse[] = {0.72f, 0.72f, 0.72f, 1}, specular[] = {0.12f, 0.12f, 0.12f, 1};
    light->SetColorParameters(ambient, diffuse, specular);
    return light;
}

void Look(QRT3DViewpoint& camera, const QRTMathDirectionf& sight)
{
    const QRTMathPointf target(32, -14, -42);
    constexpr float Distance = 620;
    camera.Set(target - QRTMathVectorf(sight) * Distance, sight, QRTMathDirectionf(0, 0, 1));
    camera.SetFocus(Distance);
    camera.SetAngle(17.5f);
}

/// False when the file can't be written, or nothing is on the picture.
bool DrawToFile(QRTSupport& window, const std::string& path)
{
    const auto picture = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    {
        const auto support = QRTRef<QRTSupport>::Take(createSupport(&window, picture.Get()));
        support->SetNbJitteringSamples(8);
        support->Draw();
    }
    const unsigned char *const first = picture->GetPixelsToRead(), *const end = first + 3 * Width * Height;
    if (std::equal(first + 3, end, first)) {
        std::fprintf(stderr, "%s: the picture is empty\n", path.c_str());
        return false;
    }
    if (picture->WriteToFile("PNG", path.c_str()) == 0)
        return true;
    std::fprintf(stderr, "%s: %s\n", path.c_str(), QRTPixelImage::GetLastError()->ConvertToChar());
    return false;
}

/// The window on the desktop; the viewer fills it.
class Frame : public CWnd
{
public:
    explicit Frame(QRTVizViewer& viewer) : _viewer(viewer)
    {
        Create(nullptr, "Gearbox", 0, 0, Width, Height, 1);
        viewer.Create(this);
    }

protected:
    std::int64_t OnMessage(const QRTMessage& message) override
    {
        int width, height;
        GetClientSize(width, height);
        if (message.message == QRTWindowMessage::Size && width > 0 && height > 0)
            _viewer.Resize(static_cast<float>(width), static_cast<float>(height));
        return CWnd::OnMessage(message);
    }

private:
    QRTVizViewer& _viewer;
};

/// Until the window goes.
void Show(QRTVizViewer& viewer, const Assembly& assembly)
{
    Workshop workshop(viewer);
    for (QRT3DBagRep* const part : assembly.parts)
        workshop.Add(*assembly.scene, *part);
    const Frame frame(viewer);
    viewer.Draw();
    constexpr int IsDown = 0x8000, Forever = -1;
    while (QRTMessageLoop::RunOnce(Forever) && frame.GetHandle() &&
           !(QRTMessageLoop::GetKeyState(QRTKey::Escape) & IsDown)) {
    }
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2) {
        std::fprintf(stderr, "demo PICTURE.png [SCENE.vrx] [--window]\n");
        return 2;
    }
    const bool hasWindow = std::strcmp(argv[argc - 1], "--window") == 0;
    const char* const file = argc - hasWindow > 2 ? argv[2] : nullptr;
    setenv("QRT_Phase2_Local_Transfo", "1", 0); // the wheel zooms
    auto viewer = QRTMake<QRTViz3DWebViewer>("Gearbox", Width, Height);
    if (!viewer->GetSupport()) {
        std::fprintf(stderr, "there is no graphics driver\n");
        return 1;
    }
    const Assembly assembly = file ? Read(file) : MakeGearbox();
    if (!assembly.scene)
        return 1;
    viewer->AddRep(assembly.scene);
    viewer->SetLightSourceReps(MakeLight(), nullptr);
    viewer->SetBackgroundColor(0.62f, 0.7f, 0.8f, 1);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1);
    viewer->SetStaticQuality(0.5f, 0); // at rest the smallest parts are drawn too

    const std::string path = argv[1], stem = path.substr(0, path.rfind(".png"));
    const struct
    {
        std::string path;
        QRTMathDirectionf sight;
    } pictures[] = {
        {stem + "-above.png", {0, 0.05f, -1}},
        {stem + "-side.png", {0.75f, 0.6f, -0.3f}},
        {path, {-0.35f, 0.62f, -0.7f}}, // the window goes on from here
    };
    const std::string saved = stem + ".vrx";
    bool isDone = file || QRTWriteVrx(assembly.scene, saved.c_str(), QRTVrxWithCustomReps) == 0;
    for (const auto& picture : pictures) {
        Look(*viewer->GetMain3DViewpoint(), picture.sight);
        if (file)
            viewer->ReframeOn(assembly.scene->GetBoundingElement());
        isDone &= DrawToFile(*viewer->GetSupport(), picture.path);
    }
    if (hasWindow)
        Show(*viewer, assembly);
    viewer = {};
    assembly.scene->Destroy();
    return isDone ? 0 : 1;
}

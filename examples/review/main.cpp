// What engineers do with an assembly all day: look at it from all sides, take parts in hand, cut it open, draw it on paper.
//
//     review FOLDER [SCENE.vrx | GEARBOXES [ROUNDS]]
//
// It goes through all of that, with a picture of each step in the folder. A second round tells what the steps take in a warm
// program. Where there is a display, a window then waits for the user: the middle button turns and moves the view, and the
// wheel zooms. Parts are selected by a click, or by a rectangle that begins beside them, and moved by a drag; keys take the
// steps, as the window's title tells. ESC or closing the window ends it.
#include "files/QRTReadVrx.h"
#include "input/QRTKeybdEvent.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "review.h"
#include "support/QRTGraphicWindow.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <utility>

namespace {

constexpr int Width = 1200, Height = 800;

/// What hangs directly below the scene of a file are its parts. Without a scene the file can't be read.
Assembly Read(const char* path)
{
    const vrxFileStatus read = QRTReadVrxWithStatus(path, QRTVrxUsual);
    if (!read.rep) {
        std::fprintf(stderr, "%s can't be read: %u\n", path, read.status);
        return {};
    }
    if (read.status)
        std::fprintf(stderr, "%s is damaged: some of its parts are missing\n", path);
    const auto isBag = [](const QRTRep* rep) { return rep->IsAKindOf(QRT3DBagRep::MetaObject()) != 0; };
    Assembly assembly{new QRT3DFilterBagRep, {}};
    assembly.scene->AddChild(*read.rep);
    if (isBag(read.rep))
        for (QRTRep* const part : *read.rep->GetChildren())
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

/// The window on the desktop; the viewer fills it.
class Frame : public CWnd
{
public:
    Frame(QRTVizViewer& viewer, bool isSeen) : _viewer(viewer)
    {
        std::string title = "Review:";
        for (const Review::Step& step : Review::GetSteps())
            title += std::string("  ") + step.key + " " + step.name;
        Create(nullptr, title.c_str(), 0, 0, Width, Height, 1, isSeen);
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

/// Hears what the user types over the view.
class Keys : public QRTEventSubscriber
{
public:
    explicit Keys(QRTVizViewer& viewer)
    {
        AddCallback(viewer.GetSupport(), QRTGraphicWindow::KEYBD_EVENT(), &Keys::OnKey);
    }
    char TakeLetter() { return std::exchange(_letter, char{}); } ///< the last one, as a capital; 0: none
    bool IsAtEnd() const { return _isAtEnd; }

private:
    void OnKey(const char*, void*, QRTNotification* event, void*, int)
    {
        const auto& key = static_cast<QRTKeybdEvent&>(*event);
        _isAtEnd |= key.GetCode() == QRTKeybdEvent::Escape;
        if (key.GetText())
            _letter = *key.GetText();
    }

    char _letter = 0;
    bool _isAtEnd = false;
};

/// Until the window goes.
void Show(const Frame& frame, QRTVizViewer& viewer, Review& review)
{
    Keys keys(viewer);
    constexpr int Forever = -1;
    while (QRTMessageLoop::RunOnce(Forever) && frame.GetHandle() && !keys.IsAtEnd()) {
        const char letter = keys.TakeLetter();
        for (const Review::Step& step : Review::GetSteps())
            if (step.key == letter)
                (review.*step.run)();
    }
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2) {
        std::fprintf(stderr, "review FOLDER [SCENE.vrx | GEARBOXES [ROUNDS]]\n");
        return 2;
    }
    const std::string folder = argv[1], model = argc > 2 ? argv[2] : "1";
    std::filesystem::create_directories(folder);
    auto viewer = QRTMake<QRTViz3DWebViewer>("Review", Width, Height);
    if (!viewer->GetSupport()) {
        std::fprintf(stderr, "there is no graphics driver\n");
        return 1;
    }
    const int gearboxes = std::atoi(model.c_str());
    const Assembly assembly = gearboxes > 1    ? MakeHall(gearboxes)
                              : gearboxes == 1 ? MakeGearbox()
                                               : Read(model.c_str());
    if (!assembly.scene)
        return 1;
    viewer->AddRep(assembly.scene);
    viewer->SetLightSourceReps(MakeLight(), nullptr);
    viewer->SetBackgroundColor(0.62f, 0.7f, 0.8f, 1);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1);
    viewer->SetStaticQuality(0.5f, 0); // at rest the smallest parts are drawn too
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {-0.35f, 0.62f, -0.7f}, {0, 0, 1});
    viewer->ReframeOn(assembly.scene->GetBoundingElement());

    bool isWell;
    {
        const bool isSeen = std::getenv("DISPLAY") != nullptr;
        const Frame frame(*viewer, isSeen);
        Review review(*viewer, assembly, folder);
        isWell = review.Tour(argc > 3 ? std::atoi(argv[3]) : 1);
        if (isSeen)
            Show(frame, *viewer, review);
    }
    viewer = {};
    assembly.scene->Destroy();
    return isWell ? 0 : 1;
}

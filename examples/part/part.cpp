// Turns a pulley, and shows it in a window, where a click names it. With a file name it saves a picture
// instead: part PICTURE.png
#include "solids.h"

#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"

#include <cstdio>

static int SavePicture(QRTVizViewer& viewer, const char* path)
{
    const auto picture = QRTMake<QRTPixelImage>(800, 600, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(viewer.GetSupport(), picture.Get()));
    support->Draw();
    return picture->WriteToFile("PNG", path);
}

// [window]
/// A window on the desktop, which the viewer fills.
class Window : public CWnd
{
public:
    explicit Window(QRTVizViewer& viewer) : _viewer(viewer)
    {
        Create(nullptr, "Part", 0, 0, 800, 600, 1);
        viewer.Create(this);
    }

private:
    std::int64_t OnMessage(const QRTMessage& message) override
    {
        int width, height;
        GetClientSize(width, height);
        if (message.message == QRTWindowMessage::Size && width > 0 && height > 0)
            _viewer.Resize(static_cast<float>(width), static_cast<float>(height));
        return CWnd::OnMessage(message);
    }

    QRTVizViewer& _viewer;
};
// [end]

/// Hears what the user does with the parts.
class Clicks : public QRTCommand
{
    int AnalyseNotification(QRTCommand* sender, QRTNotification* notification) override
    {
        if (notification->IsAKindOf(QRTManipulator::GetQRTActivate()))
            std::printf("%s\n", sender->GetName().ConvertToChar());
        return 1;
    }
};

int main(int argc, char** argv)
{
    auto viewer = QRTMake<QRTViz3DWebViewer>("Part", 800, 600);
    const Outline half{{12, 0}, {40, 0}, {40, 5}, {28, 12}, {28, 18}, {40, 25}, {40, 30}, {12, 30}}; // radius, height
    QRT3DRep* const pulley = MakeBody(Turn(half), {200, 130, 60});
    viewer->AddRep(pulley);
    viewer->Reframe(); // the camera looks nowhere near before

    int result = 0;
    if (argc > 1) {
        result = SavePicture(*viewer, argv[1]);
    } else {
        Clicks clicks;
        auto* const hand = new QRTManipulator(&clicks, "The pulley", pulley);
        const Window window(*viewer);
        while (QRTMessageLoop::RunOnce(-1) && window.GetHandle()) { // until it is closed
        }
        hand->Destroy();
    }
    viewer = {};
    pulley->Destroy();
    return result;
}

// Makes one part from triangles, and shows it in a window, where a click names it. With a file name it saves a picture
// instead: part PICTURE.png
#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"

#include <cmath>
#include <cstdio>

/// A pulley, turned from its outline of radius and height. Each side becomes a face: a strip of triangles.
static QRT3DRep* MakePulley()
{
    constexpr float outline[][2] = {{12, 0},  {40, 0},  {40, 5},  {28, 12}, {28, 18},
                                    {40, 25}, {40, 30}, {12, 30}, {12, 0}};
    auto* const pulley = new QRTSurfacicRep;
    for (std::size_t side = 1; side < std::size(outline); ++side) {
        const auto [r0, z0] = outline[side - 1];
        const auto [r1, z1] = outline[side];
        const float length = std::hypot(r1 - r0, z1 - z0), out = (z1 - z0) / length, up = (r0 - r1) / length;
        std::vector<float> points, normals; // three floats each
        std::vector<int> strip;             // where the points begin among them
        for (int degrees = 0; degrees <= 360; degrees += 5) {
            const float x = std::cos(degrees * 0.0174533f), y = std::sin(degrees * 0.0174533f);
            const int place = static_cast<int>(points.size());
            strip.insert(strip.end(), {place + 3, place});
            points.insert(points.end(), {r0 * x, r0 * y, z0, r1 * x, r1 * y, z1});
            normals.insert(normals.end(), {out * x, out * y, up, out * x, out * y, up});
        }
        const int size = static_cast<int>(points.size()), stripLength = static_cast<int>(strip.size());
        constexpr char CopyArrays = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
        auto* const face = new QRT3DFaceGP(points.data(), size, normals.data(), size, nullptr, 0, strip.data(), 1,
                                           &stripLength, nullptr, 0, nullptr, nullptr, 0, CopyArrays);
        auto* const look = new QRTGraphicAttributeSet;
        look->SetType(QRTGraphicAttributeSet::SolidType);
        look->SetColor(QRTGraphicAttributeSet::DirectColor);
        look->SetColorRGBA(200, 130, 60, 255);
        pulley->AddGeomFace(face, look); // takes both over
        pulley->AddBoundingElement({QRTMathPointf(face->GetSphereCenter()), face->GetSphereRadius(), 0});
    }
    return pulley;
}

static int SavePicture(QRTVizViewer& viewer, const char* path)
{
    const auto picture = QRTMake<QRTPixelImage>(800, 600, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(viewer.GetSupport(), picture.Get()));
    support->Draw();
    return picture->WriteToFile("PNG", path);
}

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
    auto viewer =
        QRTMake<QRTViz3DWebViewer>("Part", 800, 600); // of all viewers the web ones hear the mouse by themselves
    QRT3DRep* const pulley = MakePulley();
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

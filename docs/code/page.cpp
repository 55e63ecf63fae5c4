/*
 * Keeps a view without a window and writes what it shows as pictures of 600 by 400 into a folder.
 * Show puts a scene in and aims the camera, and Save draws it. The program runs the page functions
 * one after the other, each with a new Page, so no setting of one view reaches the next.
 */
#include "page.h"

#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>

// The viewer is declared ahead of _angle and so exists when the angle is read from its camera.
Page::Page(std::string folder)
    : viewer(QRTMake<QRTViz3DWebViewer>("Page", 600, 400)),
      _folder(std::move(folder)),
      _angle(viewer->GetMain3DViewpoint()->GetAngle())
{
    viewer->SetBackgroundColor(0.93f, 0.95f, 0.97f, 0);
    viewer->SetReferenceAxis(0);
    viewer->SetAntiAliasingMode(1);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1);
}

Page::~Page()
{
    // The viewer goes first, as it still shows the scene.
    viewer = {};
    if (_scene)
        _scene->Destroy();
}

void Page::Show(QRT3DRep* scene, float zoom)
{
    if (_scene) {
        viewer->RemoveRep(_scene);
        _scene->Destroy();
    }
    _scene = scene;
    viewer->AddRep(scene);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // The former call may have narrowed the angle. Reframe has to work with the full one, and a
    // zoom of 1.5 then leaves two thirds of it.
    camera.SetAngle(_angle);
    camera.Set({0, 0, 0}, {0.5f, 0.7f, -0.5f}, {0, 0, 1});
    viewer->Reframe();
    camera.SetAngle(_angle / zoom);
}

void Page::Save(const char* name)
{
    const auto picture = QRTMake<QRTPixelImage>(600, 400, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(viewer->GetSupport(), picture.Get()));
    support->Draw();
    // Zero means that it was written. Otherwise the whole run ends, so a picture can't be missing
    // unnoticed.
    if (picture->WriteToFile("PNG", GetPath(name).c_str()) == 0)
        return;
    std::fprintf(stderr, "%s: %s\n", name, QRTPixelImage::GetLastError()->ConvertToChar());
    std::exit(1);
}

int main(int argc, char** argv)
{
    if (argc < 2)
        return std::fprintf(stderr, "pages FOLDER\n"), 2;
    std::filesystem::create_directories(argv[1]);
    for (const auto show : {ShowYourModel, ShowLooks, ShowViews, ShowHands, ShowPaperAndFiles}) {
        Page page(argv[1]);
        show(page);
    }
}

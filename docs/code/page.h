#pragma once

#include "system/QRTRef.h"
#include "viewers/QRTViz3DWebViewer.h"

#include <string>

class QRT3DRep;
class QRTPixelImage;
class QRTString;

/// A view of which the pages show pictures. There is no window: the same code runs with one.
class Page
{
public:
    explicit Page(std::string folder);
    ~Page(); ///< ends what it was given

    /// From the front left, slightly above; in place of the former one. Above 1 it comes closer.
    void Show(QRT3DRep* scene, float zoom = 1);
    void Save(const char* name);
    std::string GetPath(const char* name) const { return _folder + "/" + name; }

    QRTRef<QRTViz3DWebViewer> viewer;

private:
    const std::string _folder;
    const float _angle; // of the camera
    QRT3DRep* _scene = nullptr;
};

// One function for each page, and its code in the file of the page's name.
void ShowYourModel(Page& page);
void ShowLooks(Page& page);
void ShowViews(Page& page);
void ShowHands(Page& page);
void ShowPaperAndFiles(Page& page);

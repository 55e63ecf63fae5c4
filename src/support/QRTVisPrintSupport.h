#pragma once

#include "system/QRTRef.h"

class QRTPixelImage;
class QRTSupport;
class QRTVisInfiniteEnvPrintOverload;
class VisSupportData;

/// Makes pictures of what a viewer shows, for paper or for files. They may be far larger than the window.
///
///     QRTVisPrintSupport printer;
///     printer.SetWhiteBackgroundMode(1);
///     const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*viewer->GetSupport(), 4.f));
///     page->WriteToFile("PNG", "page.png");
///
/// A sheet of a drawing at its true size, from a window that shows its whole width:
///
///     constexpr float PixelSize = 25.4f / 300;   // of paper with 300 dots an inch
///     printer.SetPaperPixel(PixelSize);
///     printer.GeneratePicture(*viewer->GetSupport(), millimetresOfSheet / PixelSize / pixelsOfWindow);
class QRTVisPrintSupport
{
public:
    QRTVisPrintSupport();
    QRTVisPrintSupport(const QRTVisPrintSupport& other);
    QRTVisPrintSupport& operator=(const QRTVisPrintSupport& other);
    virtual ~QRTVisPrintSupport();

    /// Pictures are made of square tiles with so many pixels on a side. 0, as at first: the size that takes little memory, or for views
    /// with an ambiance as large as the driver can. Some ambiances need large tiles.
    void SetTilingSize(unsigned side) { _tilingSize = side; }
    /// 1 makes the background white, as for paper, and leaves out an ambiance with its lights, ground and shadows.
    void SetWhiteBackgroundMode(int on) { _hasWhiteBackground = on != 0; }
    void SetPBufferMode(int on) { _usesPixelBuffer = on != 0; } ///< kept for hosts; it changes no picture
    /// 1 leaves out what lies over the scene, such as the axes and titles, and the gradient behind it.
    void ShowOnlyMainViewpoint(int on) { _showsOnlyMain = on != 0; }
    /// 1 makes pictures with an alpha channel: they are clear where no part lies, except in an ambiance, which has its own background
    /// unless the white one is on. Hollow symbols of drawings are filled with the window's background, or with white where that is on.
    void SetTransparentMode(int on) { _isTransparent = on != 0; }
    /// For paper, on which a pixel has these millimetres: lines are as wide as the table of thicknesses says in millimetres,
    /// and whatever keeps its size on the screen has that size there. The picture tells its pixels' size. 0: as the window.
    void SetPaperPixel(float millimetres) { _paperPixel = millimetres; }

    // The picture is yours to release. Null: it can't be made
    /// As if the support had that size: a drawing keeps its scale, and more is seen round it. With a paper pixel it has that
    /// scale on the paper: at a zoom of 0.1 three metres are 300 mm long there. For 3D views take the next one.
    QRTPixelImage* GeneratePicture(QRTSupport& support, unsigned width, unsigned height);
    /// The support itself, larger: lines and letters grow along, unless it is for paper. There a parallel 3D view is 1:5 with a
    /// zoom of (right - left) / 5 / paperPixel / width: of its viewpoint's GetFrustum, and of the support.
    QRTPixelImage* GeneratePicture(QRTSupport& support, float zoom);
    bool GeneratePicture(QRTSupport& support, QRTPixelImage* image); ///< into a colour image; false: it is as before

private:
    QRTRef<VisSupportData> TakeData(const QRTSupport& support);
    QRTPixelImage* Draw(const QRTRef<VisSupportData>& data, float zoom, QRTPixelImage* image);
    QRTPixelImage* DrawTiles(const QRTRef<VisSupportData>& data, float zoom, QRTPixelImage* image) const;

    unsigned _tilingSize = 0;
    float _paperPixel = 0;
    bool _hasWhiteBackground = false, _usesPixelBuffer = true, _showsOnlyMain = true, _isTransparent = false;
    QRTRef<QRTVisInfiniteEnvPrintOverload> _overload; // made for the first white background
};

#include "support/QRTVisPrintSupport.h"

#include "environments/QRTVisInfiniteEnvPrintOverload.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTColorMap.h"
#include "support/CoverPage.h"
#include "support/QRTSupport.h"
#include "support/VisSupportData.h"
#include "support/VisSupportLayout.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <malloc.h>
#include <utility>

using QRTInternal::CoverPage;
using QRTInternal::IsBackground;

QRTVisPrintSupport::QRTVisPrintSupport() = default;
QRTVisPrintSupport::QRTVisPrintSupport(const QRTVisPrintSupport& other) = default;
QRTVisPrintSupport& QRTVisPrintSupport::operator=(const QRTVisPrintSupport& other) = default;
QRTVisPrintSupport::~QRTVisPrintSupport() = default;

template <class Condition>
static void RemoveViews(VisSupportData& data, Condition isUnwanted)
{
    const ::list<QRTViewpoint> viewpoints = data.GetListOfViewpoint();
    for (int i = 0; i < viewpoints.Size(); ++i)
        if (isUnwanted(*viewpoints[i], i)) {
            data.RemoveViewpoint(viewpoints[i]);
            viewpoints[i]->Release();
        }
}

/// The 3D view of a drawing's viewer has no scene.
static bool ShowsNothing(const QRTViewpoint& viewpoint)
{
    return viewpoint.Is3D() && static_cast<const QRT3DViewpoint&>(viewpoint).GetBoundingSphere().IsEmpty();
}

/// From the first main 3D view to the last one, but for what hangs on the window, such as its axes; without any that shows a
/// scene, the first that is more than a background.
static void KeepMainViews(VisSupportData& data)
{
    const ::list<QRTViewpoint>& viewpoints = data.GetListOfViewpoint();
    int first = -1, last = 0;
    for (int i = 0; i < viewpoints.Size(); ++i)
        if (viewpoints[i]->Is3D() && static_cast<QRT3DViewpoint*>(viewpoints[i])->IsMain3DViewpoint() &&
            !ShowsNothing(*viewpoints[i])) {
            first = first < 0 ? i : first;
            last = i;
        }
    for (int i = 0; i < viewpoints.Size() && first < 0; ++i)
        if (!IsBackground(*viewpoints[i]) && !ShowsNothing(*viewpoints[i]))
            first = last = i;
    RemoveViews(data, [&](const QRTViewpoint& viewpoint, int i) {
        return i < first || i > last || (i != first && viewpoint.GetWindowFit());
    });
}

/// What the picture shows. The support itself stays as it is: a frame of it may be under way.
QRTRef<VisSupportData> QRTVisPrintSupport::TakeData(const QRTSupport& support)
{
    const auto data = QRTMake<VisSupportData>(support);
    if (_showsOnlyMain)
        KeepMainViews(*data);
    if (_hasWhiteBackground) {
        if (!_overload)
            _overload = QRTRef<QRTVisInfiniteEnvPrintOverload>::Take(QRTVisInfiniteEnvPrintOverload::Create());
        constexpr int White = 255, Opaque = 255;
        _overload->SetUniformBackgroundMode(White, White, White, _isTransparent ? 0 : Opaque);
        data->PushOverloadInfiniteEnvironment(_overload.Get());
        data->SetBackgroundColor(1, 1, 1);
        RemoveViews(*data, [](const QRTViewpoint& viewpoint, int) { return IsBackground(viewpoint); });
    }
    return data;
}

/// How many of the picture's pixels a millimetre has on paper for each that it has in the window.
static float GetScaleOnPaper(const VisSupportData& data, float paperPixel)
{
    return paperPixel > 0 ? 1 / (paperPixel * data.GetMMInSupportUnit()) : 1;
}

/// A drawing has its scale in millimetres of the paper, as it has it in those of the screen.
static void KeepScales(VisSupportData& data, float scaleOnPaper)
{
    const ::list<QRTViewpoint> viewpoints = data.GetListOfViewpoint();
    for (QRTViewpoint* const viewpoint : viewpoints) {
        if (viewpoint->Is3D() || viewpoint->GetWindowFit() || IsBackground(*viewpoint) ||
            static_cast<QRT2DViewpoint*>(viewpoint)->GetZoomType() != QRTZoomPhysical)
            continue;
        QRTViewpoint* const scaled = viewpoint->FullClone(); // this one is the window's
        scaled->SetZoom(viewpoint->GetZoom() * scaleOnPaper);
        data.ReplaceViewpoint(viewpoint, scaled);
        viewpoint->Release();
    }
}

/// As if the window had that size.
static void SetPage(VisSupportData& data, float width, float height, float paperPixel)
{
    QRTMathPoint2Df window;
    data.GetWidthAndHeight(window.x, window.y);
    data.SetWidthAndHeight(width, height);
    const float scale = GetScaleOnPaper(data, paperPixel);
    if (paperPixel > 0)
        KeepScales(data, scale);
    CoverPage(data, window, {width, height}, scale);
}

QRTPixelImage* QRTVisPrintSupport::GeneratePicture(QRTSupport& support, unsigned width, unsigned height)
{
    const QRTRef<VisSupportData> data = TakeData(support);
    SetPage(*data, static_cast<float>(width), static_cast<float>(height), _paperPixel);
    return Draw(data, 1, nullptr);
}

QRTPixelImage* QRTVisPrintSupport::GeneratePicture(QRTSupport& support, float zoom)
{
    const QRTRef<VisSupportData> data = TakeData(support);
    QRTMathPoint2Df window;
    data->GetWidthAndHeight(window.x, window.y);
    CoverPage(*data, window, window, GetScaleOnPaper(*data, _paperPixel * zoom));
    return Draw(data, zoom, nullptr);
}

bool QRTVisPrintSupport::GeneratePicture(QRTSupport& support, QRTPixelImage* image)
{
    int width = 0, height = 0;
    if (image)
        image->GetSize(width, height);
    if (width <= 0 || height <= 0)
        return false;
    const QRTRef<VisSupportData> data = TakeData(support); // white paper is opaque in an image with alpha, too
    SetPage(*data, static_cast<float>(width), static_cast<float>(height), _paperPixel);
    const unsigned tilingSize = std::exchange(_tilingSize, 0);
    const bool wasTransparent = _isTransparent;
    if (image->GetFormat() == QRTPixelsRGB || image->GetFormat() == QRTPixelsRGBA)
        _isTransparent = image->GetFormat() == QRTPixelsRGBA;
    const auto picture = QRTRef<QRTPixelImage>::Take(Draw(data, 1, image));

    _tilingSize = tilingSize;
    _isTransparent = wasTransparent;
    return picture == image;
}

static bool IsLarge(int width, int height)
{
    constexpr int Large = 2048;
    return std::max(width, height) > Large;
}

/// What a software renderer needs for a large picture stays with the heap, unless somebody asks it to give that back.
static void GiveBackMemory(QRTPixelImage& picture)
{
    int width, height;
    picture.GetSize(width, height);
    if (IsLarge(width, height))
        malloc_trim(0);
}

QRTPixelImage* QRTVisPrintSupport::Draw(const QRTRef<VisSupportData>& data, float zoom, QRTPixelImage* image)
{
    QRTPixelImage* const picture = DrawTiles(data, zoom, image);
    if (picture)
        GiveBackMemory(*picture);
    if (picture && _paperPixel > 0) {
        picture->SetXPixelSize(_paperPixel);
        picture->SetYPixelSize(_paperPixel);
    }
    return picture;
}

/// Of tiles. The card needs some 55 bytes for a pixel of what it draws at once, the picture three. Effects look far over a tile's border.
static int GetUsualTilingSize(const VisSupportData& data, VisSupportLayout& layout)
{
    constexpr int Side = 800;
    int width, height;
    layout.GetGrabSize(width, height);
    return IsLarge(width, height) && !data.HasEffectsOverView() ? Side : 0;
}

QRTPixelImage* QRTVisPrintSupport::DrawTiles(const QRTRef<VisSupportData>& data, float zoom, QRTPixelImage* image) const
{
    VisSupportLayout layout(data, zoom);
    layout.SetPaperPixel(_paperPixel);
    layout.SetSupportDrawMode(_usesPixelBuffer ? VisSupportDrawPixelBuffer : VisSupportDrawSoftware);
    const int side = _tilingSize > 0 ? static_cast<int>(_tilingSize) : GetUsualTilingSize(*data, layout);
    layout.SetTileSize(side, side);
    if (_tilingSize > 0)
        layout.SeeShadeWhole();
    layout.StayInPicture();
    layout.SeeFacesBesideLines();
    layout.ActivateAlphaOutput(_isTransparent);
    int count = 0;
    if (FAILED(layout.StartDraw()) || FAILED(layout.GetTilesCount(count)))
        return nullptr;

    QRTPixelImage* tile = nullptr;
    if (count == 1) // it is the picture
        return SUCCEEDED(layout.NextTile()) && SUCCEEDED(layout.DrawTile(image)) && SUCCEEDED(layout.GetTileGrab(tile))
                   ? tile
                   : nullptr;

    const QRTPixelImageFormat format = _isTransparent ? QRTPixelsRGBA : QRTPixelsRGB;
    int width, height, imageWidth = 0, imageHeight = 0;
    layout.GetGrabSize(width, height);
    if (image)
        image->GetSize(imageWidth, imageHeight);
    const bool fits = image && image->GetFormat() == format && imageWidth == width && imageHeight == height;
    const QRTRef<QRTPixelImage> picture = fits ? QRTRef(image) : QRTMake<QRTPixelImage>(width, height, format);
    if (!picture->GetPixelsToRead())
        return nullptr;
    while (SUCCEEDED(layout.NextTile())) {
        int x, y, tileWidth, tileHeight;
        layout.GetTileLayout(x, y, tileWidth, tileHeight);
        if (FAILED(layout.DrawTile(nullptr)) || FAILED(layout.GetTileGrab(tile)))
            return nullptr;
        picture->InsertPixelImage(x, y, QRTRef<QRTPixelImage>::Take(tile).Get(), 0);
    }
    return QRTRef(picture).Detach();
}

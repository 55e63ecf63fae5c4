/*
 * Cuts a zoomed picture of a support into tiles and draws them one after the other into an image.
 * StartDraw lays the tiles out and builds _whole, an enlarged support made from the data; NextTile
 * moves on, DrawTile draws the current part of _whole through _tileSupport into _tileImage, and
 * GetTileGrab hands the pixels out. Tile places and sizes are in pixels of the zoomed support and
 * leave out the overlap, which is added on inner sides for drawing. Settings that influence the
 * layout belong before StartDraw, because tiles once laid out are kept until SetZoom clears them.
 */
#include "support/VisSupportLayout.h"

#include "card/QRTDriver.h"
#include "environments/QRTVisInfiniteEnvPrintOverload.h"
#include "images/QRTPixelImage.h"
#include "support/QRTSupport.h"
#include "support/VisSupportData.h"
#include "support/l_QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

// A tile of 1000 pixels with neighbours on both sides loses 200 at each, so 600 remain as its own
// part.
constexpr float OverlapRatio = 0.2f; // of a tile
constexpr int ReachOfLines = 8;      // pixels: as far off faces tell whether they hide a part of one, by its middle
constexpr float ReachOfSigns = 64;   // pixels of the screen: most letters are no farther off the place of their label

/// Larger than any picture, and small enough to add some.
constexpr float MostPixels = 1 << 30;

int ToPixels(float length)
{
    // NaN and infinity become 0, and the rest is clamped first, since converting a float beyond
    // the range of int is undefined. The fraction is cut off towards zero: 3.9 gives 3 and -3.9
    // gives -3.
    return std::isfinite(length) ? static_cast<int>(std::clamp(length, -MostPixels, MostPixels)) : 0;
}

} // namespace

VisSupportLayout::VisSupportLayout(const QRTSupport& support, float zoom)
    : VisSupportLayout(QRTMake<VisSupportData>(support), zoom)
{}

VisSupportLayout::VisSupportLayout(const QRTSupport& support, int x, int y, int width, int height, float zoom)
    : VisSupportLayout(support, zoom)
{
    // The size of the whole, set by the other constructor, is replaced by that of the part. The
    // corner is cut to whole pixels while the size is rounded: at zoom 1.5 an x of 5 becomes 7 and
    // a width of 5 becomes 8.
    _x = ToPixels(static_cast<float>(x) * zoom);
    _y = ToPixels(static_cast<float>(y) * zoom);
    _width = ToPixels(std::floor(static_cast<float>(width) * zoom + 0.5f));
    _height = ToPixels(std::floor(static_cast<float>(height) * zoom + 0.5f));
}

VisSupportLayout::VisSupportLayout(int width, int height) : VisSupportLayout(QRTMake<VisSupportData>(width, height), 1)
{}

VisSupportLayout::VisSupportLayout(QRTRef<VisSupportData> data, float zoom) : _data(std::move(data)), _zoom(zoom)
{
    _data->GetWidthAndHeight(_supportWidth, _supportHeight);
    _width = ToPixels(_supportWidth * zoom);
    _height = ToPixels(_supportHeight * zoom);
}

VisSupportLayout::~VisSupportLayout() = default;

// --- Settings --------------------------------------------------------------------------------------------------------

HRESULT VisSupportLayout::GetSupportData(VisSupportData*& data)
{
    // Detaching a second reference leaves the layout's own in place. Both look at the same data,
    // so what the caller changes there before StartDraw is drawn.
    data = QRTRef(_data).Detach();
    return S_OK;
}

HRESULT VisSupportLayout::SetTileSize(int width, int height)
{
    // 0 is allowed and leaves the choice to the driver, which ComputeTilesLayout asks.
    if (width < 0 || height < 0)
        return E_FAIL;
    _tileWidth = width;
    _tileHeight = height;
    return S_OK;
}

/// What shades them may lie farther off than small tiles reach: these grow, as far as the driver can draw them.
void VisSupportLayout::SeeShadeWhole()
{
    // The reach is a share of the width and becomes pixels of the picture here.
    const float reach = _data->GetReachOfShade() * static_cast<float>(_width);
    if (reach <= 0)
        return;
    constexpr float Perspective = 1.2f; // shows it larger towards the border
    constexpr float Smoothing = 15;     // pixels
    constexpr float Step = 10; // so that tiles begin at even pixels: cards choose the fineness of textures for pairs
    int mostWidth, mostHeight;
    GetMaxPBufferSize(mostWidth, mostHeight);
    // The overlap is a fifth of a tile, so the tile must be five times as large as what has to be
    // seen beside it. A reach of 50 pixels needs 50 * 1.2 + 15 = 75, thus 375, rounded up to 380;
    // its overlap of 76 then covers the 75.
    const int least = ToPixels(std::ceil((reach * Perspective + Smoothing) / OverlapRatio / Step) * Step);
    _tileWidth = std::max(_tileWidth, std::min(least, mostWidth));
    _tileHeight = std::max(_tileHeight, std::min(least, mostHeight));
}

/// Where a label has its place, faces tell whether they hide its letters. So tiles grow by what is drawn beside them, as far as the
/// driver can. Drawings have no faces.
void VisSupportLayout::SeeFacesBesideSigns()
{
    const ::list<QRTViewpoint>& viewpoints = _data->GetListOfViewpoint();
    // Empty 3D views don't count, as they have no face that could hide a letter.
    const bool hasScene = std::any_of(viewpoints.begin(), viewpoints.end(), [](const QRTViewpoint* viewpoint) {
        return viewpoint->Is3D() && !static_cast<const QRT3DViewpoint*>(viewpoint)->GetBoundingSphere().IsEmpty();
    });
    if (!hasScene)
        return;
    int mostWidth, mostHeight;
    GetMaxPBufferSize(mostWidth, mostHeight);
    // How many pixels of the picture one pixel of the screen takes. On paper, 0.25 mm in a support
    // unit and paper pixels of 0.05 mm give 5, so signs reach 64 * 5 = 320 pixels; otherwise it is
    // the zoom.
    const float screenPixel = _paperPixel > 0 ? _data->GetMMInSupportUnit() / _paperPixel : _zoom;
    // Even a tile that is cut down to the driver's limit keeps at least three fifths between its
    // two overlaps, so that ComputeTilesLayout doesn't refuse it.
    const float most = static_cast<float>(std::min(mostWidth, mostHeight)) * OverlapRatio;
    _overlap = std::max(_overlap, ToPixels(std::min(ReachOfSigns * screenPixel, most)));
    // Growing by both overlaps leaves the tile's own part no smaller than it was without them, up
    // to the driver's limit. A tile that is already larger than this limit isn't shrunk.
    _tileWidth = std::max(_tileWidth, std::min(_tileWidth + 2 * _overlap, mostWidth));
    _tileHeight = std::max(_tileHeight, std::min(_tileHeight + 2 * _overlap, mostHeight));
}

/// Pages take in the whole border of a window: a sheet that fills it has lines there.
void VisSupportLayout::SetPaperPixel(float millimetres)
{
    _paperPixel = millimetres;
    if (!(millimetres > 0))
        return;
    // Keeps errors of float arithmetic from adding a pixel: 100.004 stays 100, while 100.3 becomes
    // 101.
    constexpr float Rounding = 0.01f; // pixels
    _width = ToPixels(std::ceil(_supportWidth * _zoom - Rounding));
    _height = ToPixels(std::ceil(_supportHeight * _zoom - Rounding));
}

HRESULT VisSupportLayout::SetTileOverlapMode(int on)
{
    // Switching it off doesn't rule overlaps out: ComputeTilesLayout may still choose some, which
    // GetTileGrab cuts off.
    _overlapMode = on ? OverlapKept : NoOverlap;
    return S_OK;
}

HRESULT VisSupportLayout::SetZoom(float zoom)
{
    // The former zoom is divided by below, so it has to be positive too. NaN fails both tests.
    if (!(zoom > 0) || !(_zoom > 0))
        return E_FAIL;
    // The lengths are kept in zoomed pixels and go back through the former zoom: 300 at zoom 1.5
    // are 200 in the support and 400 at zoom 2.
    for (int* const length : {&_x, &_y, &_width, &_height})
        *length = ToPixels(static_cast<float>(*length) / _zoom * zoom);
    _zoom = zoom;
    // All of this was made for the former zoom. StartDraw has to be called again before a tile can
    // be drawn.
    _tiles.clear();
    DropTile();
    _whole = nullptr;
    _current = -1;
    return S_OK;
}

HRESULT VisSupportLayout::GetGrabSize(int& width, int& height)
{
    width = _width;
    height = _height;
    return S_OK;
}

HRESULT VisSupportLayout::GetTilesCount(int& count)
{
    if (_tiles.empty())
        return E_FAIL;
    count = static_cast<int>(_tiles.size());
    return S_OK;
}

const VisSupportLayout::Tile* VisSupportLayout::GetTile() const
{
    // Null until the first NextTile, as _current begins at -1.
    return 0 <= _current && _current < static_cast<int>(_tiles.size()) ? &_tiles[_current] : nullptr;
}

HRESULT VisSupportLayout::GetTileLayout(int& x, int& y, int& width, int& height) const
{
    const Tile* const tile = GetTile();
    if (!tile)
        return E_FAIL;
    x = tile->x;
    y = tile->y;
    width = tile->width;
    height = tile->height;
    return S_OK;
}

HRESULT VisSupportLayout::GetTileLayout(int& x, int& y, int& width, int& height, int& left, int& right, int& bottom,
                                        int& top) const
{
    const Tile* const tile = GetTile();
    if (!tile)
        return E_FAIL;
    // Each flag counts as 0 or 1, so outer sides of the picture answer 0.
    left = tile->left * _overlap;
    right = tile->right * _overlap;
    bottom = tile->bottom * _overlap;
    top = tile->top * _overlap;
    return GetTileLayout(x, y, width, height);
}

// --- Tiles -----------------------------------------------------------------------------------------------------------

HRESULT VisSupportLayout::ComputeTilesLayout()
{
    // Forgets a cut-off overlap that was chosen for an earlier layout, so that the choice below is
    // made anew. Overlaps that the caller wants to keep stay.
    if (_tiles.size() < 2 && _overlapMode != OverlapKept)
        _overlapMode = NoOverlap;
    if (!_tiles.empty())
        return S_OK;
    if (_data->HasEffectsOverView() && _overlapMode != OverlapKept)
        _overlapMode = OverlapCutOff;
    if (_tileWidth < 1 || _tileHeight < 1) {
        GetMaxPBufferSize(_tileWidth, _tileHeight);
        constexpr int SideWithoutDriver = 524;
        if (_tileWidth < 1 || _tileHeight < 1)
            _tileWidth = _tileHeight = SideWithoutDriver;
    }
    // Lines get their narrow overlap only where neither an effect nor the caller has asked for a
    // full one.
    const bool isForLines = _seesBesideLines && _overlapMode == NoOverlap;
    if (isForLines)
        _overlapMode = OverlapCutOff;
    // One tile holds the whole picture, so there is no neighbour to look at.
    if (_tileWidth >= _width && _tileHeight >= _height)
        _overlapMode = NoOverlap;
    // The longer side decides for both directions: tiles of 1024 by 512 overlap by 204, which
    // leaves 104 rows between the overlaps at top and bottom.
    if (_overlapMode != NoOverlap)
        _overlap = static_cast<int>(static_cast<float>(std::max(_tileWidth, _tileHeight)) * OverlapRatio);
    if (isForLines) {
        // The fifth of a tile is far more than lines need: 204 shrinks to 8. Signs may widen it
        // again, together with the tiles.
        _overlap = std::min(_overlap, ReachOfLines);
        if (_overlapMode != NoOverlap)
            SeeFacesBesideSigns();
    }
    const HRESULT result = ComputeTilesLayout(_tileWidth, _tileHeight);
    // With a single tile, or none after a failure, there is nothing to cut off.
    if (_tiles.size() < 2)
        _overlapMode = NoOverlap;
    return result;
}

/// Row by row from the lower left corner. The last tile of a row and the last row are moved back until they end with the
/// picture, so that all are of one size.
HRESULT VisSupportLayout::ComputeTilesLayout(int tileWidth, int tileHeight)
{
    const int overlap = _overlap;
    // Without pixels left between the two overlaps the steps below would not advance.
    if (_width < 1 || _height < 1 || tileWidth <= 2 * overlap || tileHeight <= 2 * overlap)
        return E_FAIL;
    constexpr std::int64_t MostTiles = 1 << 20; // nobody waits for more
    // An upper estimate, in 64 bits so that the product can't overflow.
    const std::int64_t columns = _width / (tileWidth - 2 * overlap) + 1,
                       rows = _height / (tileHeight - 2 * overlap) + 1;
    if (columns * rows > MostTiles)
        return E_FAIL;
    const int right = _x + _width, top = _y + _height;
    std::vector<Tile> tiles;
    // A width of 2000 with tiles of 1000 and an overlap of 200 gives tiles from 0 to 800, from 800
    // to 1400 and, moved back, from 1200 to 2000. Each is drawn 1000 wide. The last two share 200
    // pixels, which are thus handed out twice.
    for (int x = _x, y = _y; y < top && x < right;) {
        Tile tile{x, y, 0, 0, x != _x, false, y != _y, false};
        const int fromLeft = tile.left * overlap, fromBottom = tile.bottom * overlap;
        // There is a neighbour on the right when the drawn tile, which begins before x by the left
        // overlap, ends short of the picture.
        tile.right = x - fromLeft + tileWidth < right;
        tile.top = y - fromBottom + tileHeight < top;
        const int stepX = tileWidth - fromLeft - tile.right * overlap;
        const int stepY = tileHeight - fromBottom - tile.top * overlap;
        // The last tile takes what is left, so a picture smaller than a tile gets a smaller one.
        tile.width = tile.right ? stepX : right - x;
        tile.height = tile.top ? stepY : top - y;
        tiles.push_back(tile);

        x += stepX;
        if (x >= right) {
            x = _x;
            y += stepY;
            // Only while rows are left: moving y back after the last row would bring it below top
            // again, and the loop would never end.
            if (y < top && y - overlap + tileHeight > top)
                y = top - tileHeight + overlap;
        }
        // When the picture is narrower than a tile, this puts the start of further rows left of
        // it: a width of 900, tiles of 1000 and an overlap of 50 give -50. _staysInPicture keeps
        // such rows at _x.
        if (x - overlap + tileWidth > right && !(_staysInPicture && x == _x))
            x = right - tileWidth + overlap;
    }
    // Stored only when complete, so a refusal above leaves the former tiles as they were.
    _tiles = std::move(tiles);
    _current = -1;
    return S_OK;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void VisSupportLayout::DropTile()
{
    _tileImage = nullptr;
    _tileSupport = nullptr;
}

HRESULT VisSupportLayout::StartDraw()
{
    if (_drawMode == VisSupportDrawUnset)
        _drawMode = QRTGetEnv("VisTiledDrawMode_SoftwareDriver") ? VisSupportDrawSoftware : VisSupportDrawPixelBuffer;
    DropTile();
    _whole = nullptr;
    _current = -1;
    // The layout comes first, since CreateGlobalSupport compares the picture with the final tile
    // size.
    const HRESULT result = ComputeTilesLayout();
    return FAILED(result) ? result : CreateGlobalSupport();
}

HRESULT VisSupportLayout::EndDraw()
{
    DropTile();
    _whole = nullptr;
    _current = -1;
    _overlap = 0;
    return S_OK;
}

HRESULT VisSupportLayout::CreateGlobalSupport()
{
    if (!(_supportWidth > 0 && _supportHeight > 0 && _zoom > 0))
        return E_FAIL;
    // The size is a placeholder until SetWidthAndHeight below.
    _whole = QRTMake<QRTSupport>(10, 10, nullptr);
    _data->InitSupport(*_whole);
    _whole->GetLetter()->SetZoomForDefaultSize(_zoom);
    if (_paperPixel > 0)
        _whole->SetWidthAndHeight(static_cast<float>(_width), static_cast<float>(_height));
    else
        _whole->SetWidthAndHeight(_zoom * _supportWidth, _zoom * _supportHeight);
    const float enlarged = _data->GetMMInSupportUnit() * _zoom, ofPaper = _paperPixel > 0 ? 1 / _paperPixel : enlarged;
    _whole->SetMMInSupportUnit(ofPaper);
    _whole->SetOfPaper(_paperPixel > 0);
    for (QRTViewpoint* const viewpoint : _whole->GetListOfViewpoint()) {
        // For paper the support's unit changes, and the view's zoom makes up for it. With enlarged
        // at 1 and ofPaper at 2 the zoom is halved, so that its product with the unit stays.
        // Without paper the factor is 1.
        if (!viewpoint->Is3D() && static_cast<QRT2DViewpoint*>(viewpoint)->GetZoomType() == QRTZoomPhysical)
            viewpoint->SetZoom(viewpoint->GetZoom() * enlarged / ofPaper); // it shows the same
        int x, y, width, height;
        viewpoint->GetGLViewport(x, y, width, height);
        const auto enlarge = [this](int length) { return ToPixels(static_cast<float>(length) * _zoom); };
        if (width > 0 && height > 0)
            viewpoint->SetGLViewport(enlarge(x), enlarge(y), enlarge(width), enlarge(height));
    }
    if (!_tiling) {
        _tiling = QRTRef<QRTVisInfiniteEnvPrintOverload>::Take(QRTVisInfiniteEnvPrintOverload::Create());
        const int width = ToPixels(_zoom * _supportWidth), height = ToPixels(_zoom * _supportHeight);
        if (width >= _tileWidth || height >= _tileHeight)
            _tiling->SetTileMode(width, width, height); // corners are shaded as far as in the whole view
        _whole->PushOverloadInfiniteEnvironment(_tiling.Get());
    }
    return S_OK;
}

HRESULT VisSupportLayout::NextTile()
{
    const Tile* const former = GetTile();
    // _current stays on the last tile, which can still be grabbed.
    if (_current + 1 >= static_cast<int>(_tiles.size()))
        return E_FAIL;
    ++_current;
    const Tile* const tile = GetTile();
    // Tiles of one drawn size share image and support, which spares making both again. In the
    // example of three tiles all of them do.
    const bool isSameSize = former && former->GetDrawnWidth(_overlap) == tile->GetDrawnWidth(_overlap) &&
                            former->GetDrawnHeight(_overlap) == tile->GetDrawnHeight(_overlap);
    if (!isSameSize)
        DropTile();
    return S_OK;
}

HRESULT VisSupportLayout::DrawTile(QRTPixelImage* image)
{
    const Tile* const tile = GetTile();
    // Needs StartDraw for _whole and NextTile for the tile.
    if (!_whole || !tile)
        return E_FAIL;
    const HRESULT result = CreateTileSupport(*tile, image);
    if (FAILED(result) || !_tileSupport)
        return E_FAIL;
    l_QRTSupport& letter = *_tileSupport->GetLetter();
    letter.SetAsSubSupport(1);
    // The place includes the overlaps: the tile from 800 to 1400 is drawn from 600 on, 1000 wide.
    letter.SetSubSupportPositionAndSize(
        static_cast<float>(tile->x - tile->left * _overlap), static_cast<float>(tile->y - tile->bottom * _overlap),
        static_cast<float>(tile->GetDrawnWidth(_overlap)), static_cast<float>(tile->GetDrawnHeight(_overlap)));

    bool isWhole = true; // it shows every view
    // A copy, because RemoveViewpoint changes the support's list during the loop.
    const list<QRTViewpoint> viewpoints = _tileSupport->GetListOfViewpoint();
    for (QRTViewpoint* const viewpoint : viewpoints) {
        int x, y, width, height;
        viewpoint->GetGLViewport(x, y, width, height);
        // A view that just touches the tile's border is kept.
        const bool isBeside =
            x > tile->x + tile->width || y > tile->y + tile->height || x + width < tile->x || y + height < tile->y;
        if (width > 0 && height > 0 && isBeside) {
            _tileSupport->RemoveViewpoint(viewpoint);
            viewpoint->Release();
            isWhole = false;
        }
    }
    if (isWhole && _isSceneKnown)
        _tileSupport->SetExposeJustDoneFlag(); // what passes worked out for the last tile still holds
    _tileSupport->Draw();
    _tileSupport->UnsetExposeJustDoneFlag();
    _isSceneKnown = true;
    // The next tile may show the views that were removed, so it needs a new support. The image
    // stays for GetTileGrab.
    if (!isWhole)
        _tileSupport = nullptr;
    return S_OK;
}

HRESULT VisSupportLayout::CreateTileSupport(const Tile& tile, QRTPixelImage* image)
{
    // The support goes on drawing into the image it was made with, and the one passed in isn't
    // looked at. So the pixels are to be fetched by GetTileGrab.
    if (_tileSupport)
        return S_OK;
    const int width = tile.GetDrawnWidth(_overlap), height = tile.GetDrawnHeight(_overlap);
    const QRTPixelImageFormat format = _hasAlpha ? QRTPixelsRGBA : QRTPixelsRGB;
    int imageWidth = 0, imageHeight = 0;
    if (image)
        image->GetSize(imageWidth, imageHeight);
    // The caller's image is used only if format and size match exactly; otherwise one is made.
    if (image && image->GetFormat() == format && imageWidth == width && imageHeight == height)
        _tileImage = QRTRef(image);
    else
        _tileImage = QRTMake<QRTPixelImage>(width, height, format);
    if (!_tileImage->GetPixelsToRead())
        return E_FAIL;
    // A new support has not drawn yet, so DrawTile must not claim that results of its passes still
    // hold.
    _isSceneKnown = false;
    _tileSupport = QRTRef<QRTSupport>::Take(
        createSupport(_whole.Get(), _tileImage.Get(), nullptr, _drawMode == VisSupportDrawPixelBuffer));
    if (!_tileSupport)
        return E_FAIL;
    l_QRTSupport& letter = *_tileSupport->GetLetter();
    letter.SetZoomForDefaultSize(_zoom);
    letter.SetAsLayer(_hasAlpha);
    _tileSupport->SetScale(1, 1);
    float wholeWidth, wholeHeight;
    _whole->GetWidthAndHeight(wholeWidth, wholeHeight);
    // The tile's support has the size of the whole picture, in full pixels. DrawTile then names
    // the part of it to draw.
    _tileSupport->SetWidthAndHeight(std::floor(wholeWidth + 0.5f), std::floor(wholeHeight + 0.5f));
    return S_OK;
}

HRESULT VisSupportLayout::GetTileGrab(QRTPixelImage*& grab)
{
    grab = nullptr;
    if (!_tileImage)
        return E_FAIL;
    const Tile* const tile = GetTile();
    if (!tile || _overlapMode != OverlapCutOff || _overlap <= 0) {
        grab = QRTRef(_tileImage).Detach();
        return S_OK;
    }
    // Cuts in coordinates of the image: the middle tile of the example takes 200 to 800 out of
    // 1000 columns.
    const int left = tile->left * _overlap, bottom = tile->bottom * _overlap;
    grab = _tileImage->CreateSubImage(left, bottom, left + tile->width, bottom + tile->height);
    return grab ? S_OK : E_FAIL;
}

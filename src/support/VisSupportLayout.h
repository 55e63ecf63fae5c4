#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "system/QRTRef.h"

#include <vector>

class QRTPixelImage;
class QRTSupport;
class QRTVisInfiniteEnvPrintOverload;
class VisSupportData;

enum VisSupportDrawMode : std::int32_t { VisSupportDrawUnset, VisSupportDrawSoftware, VisSupportDrawPixelBuffer };

/// Draws a picture of a support that may be larger than what a graphics card can hold, tile by tile:
///
///     layout.StartDraw();
///     while (SUCCEEDED(layout.NextTile())) {
///         layout.DrawTile(nullptr);
///         layout.GetTileGrab(tile);                       // its pixels …
///         layout.GetTileLayout(x, y, width, height);      // … and their place, from the whole support's lower left corner
///     }
///     layout.EndDraw();
///
/// Where effects or lines look at their neighbours, tiles are drawn larger than they are, by an overlap on each inner side.
class VisSupportLayout : public QRTVizBaseIUnknown
{
public:
    VisSupportLayout(const QRTSupport& support, float zoom);
    VisSupportLayout(const QRTSupport& support, int x, int y, int width, int height, float zoom); ///< a part of it
    VisSupportLayout(int width, int height); ///< of nothing; GetSupportData is to be filled
    VisSupportLayout(const VisSupportLayout&) = delete;
    VisSupportLayout& operator=(const VisSupportLayout&) = delete;
    ~VisSupportLayout() override;

    virtual HRESULT GetSupportData(VisSupportData*& data); ///< what is drawn, with a reference for the caller
    virtual HRESULT SetZoom(float zoom);
    virtual HRESULT SetTileOverlapMode(int on);           ///< on: the overlaps are in what GetTileGrab answers
    virtual HRESULT SetTileSize(int width, int height);   ///< 0: as large as the driver can
    virtual HRESULT GetGrabSize(int& width, int& height); ///< of the picture
    virtual HRESULT GetTileLayout(int& x, int& y, int& width, int& height, int& left, int& right, int& bottom,
                                  int& top) const; ///< and the overlaps
    virtual HRESULT GetTileLayout(int& x, int& y, int& width, int& height) const;
    virtual HRESULT GetTileGrab(QRTPixelImage*& grab); ///< with a reference for the caller
    virtual HRESULT GetTilesCount(int& count);
    virtual HRESULT StartDraw();
    virtual HRESULT NextTile();                     ///< E_FAIL: there is none left
    virtual HRESULT DrawTile(QRTPixelImage* image); ///< into the image where that fits
    virtual HRESULT EndDraw();

private:
    friend class QRTVisPrintSupport;

    enum OverlapMode { NoOverlap, OverlapCutOff, OverlapKept };
    struct Tile
    {
        int x, y, width, height;
        bool left, right, bottom, top; // sides on which it overlaps others

        int GetDrawnWidth(int overlap) const { return width + (left + right) * overlap; }
        int GetDrawnHeight(int overlap) const { return height + (bottom + top) * overlap; }
    };

    VisSupportLayout(QRTRef<VisSupportData> data, float zoom);

    void SetSupportDrawMode(VisSupportDrawMode mode) { _drawMode = mode; }
    void ActivateAlphaOutput(int on) { _hasAlpha = on != 0; }
    void SetPaperPixel(float millimetres); ///< 0: the picture isn't for paper
    void SeeShadeWhole();                  ///< in corners at the border of tiles
    /// Also where tiles are wider: those of further rows would begin beside it, where effects see nothing.
    void StayInPicture() { _staysInPicture = true; }
    void SeeFacesBesideLines() { _seesBesideLines = true; } ///< also in the next tile
    void SeeFacesBesideSigns();
    void DropTile();
    const Tile* GetTile() const; // null: none is being drawn
    HRESULT ComputeTilesLayout();
    HRESULT ComputeTilesLayout(int tileWidth, int tileHeight);
    HRESULT CreateGlobalSupport();
    HRESULT CreateTileSupport(const Tile& tile, QRTPixelImage* image);

    const QRTRef<VisSupportData> _data; // what is drawn
    QRTRef<QRTSupport> _whole;          // that the tiles are parts of
    float _supportWidth, _supportHeight, _zoom;
    float _paperPixel = 0;               // in millimetres
    int _x = 0, _y = 0, _width, _height; // of the picture, in the zoomed support
    int _tileWidth = 0, _tileHeight = 0;
    std::vector<Tile> _tiles;
    int _current = -1;
    QRTRef<QRTPixelImage> _tileImage;
    QRTRef<QRTSupport> _tileSupport;
    bool _isSceneKnown = false; // to its passes: they drew a tile of it
    VisSupportDrawMode _drawMode = VisSupportDrawUnset;
    OverlapMode _overlapMode = NoOverlap;
    int _overlap = 0; // in pixels
    QRTRef<QRTVisInfiniteEnvPrintOverload> _tiling;
    bool _hasAlpha = true, _staysInPicture = false, _seesBesideLines = false;
};

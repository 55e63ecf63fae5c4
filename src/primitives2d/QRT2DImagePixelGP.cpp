/*
 * Draws a raster image at a point of a drawing, on a screen, in space or on paper. ImmediateDraw
 * chooses the way: black and white images go to DrawRuns unless a printer can take them whole, and
 * the others go to the printer, to a fixed size on the screen, or to DrawZoomed. For a zoomed view
 * in the plane, Screen measures the view, FindWindow clips the image to it, FindPart chooses the
 * pixels and Resample makes a picture of them. That picture is kept under a mutex together with
 * its Part, and serves again until a draw needs another Part. The pixel loops count on the stored
 * image being RGBA or bilevel, which CopyForDrawing sees to.
 */
#include "primitives2d/QRT2DImagePixelGP.h"

#include "foundation/QRTRender.h"
#include "images/CCITT.h"
#include "images/QRTPixelImage.h"
#include "mathematics/QRTTolerance.h"
#include "primitives2d/PlanePoints.h"
#include "primitives2d/PlaneSizes.h"
#include "renders/QRTDrawRender.h"
#include "support/PaperScale.h"
#include "system/As.h"
#include "threads/QRTMutex.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <array>
#include <cmath>
#include <mutex>
#include <numbers>

using namespace QRTInternal;

namespace {

/// Pixels for one of a screen. Printers are told sizes.
float GetScaleOfPixels(const QRTRender& render)
{
    return render.IsAKindOf("QRTPrintRender") ? 1 : GetPaperScale(render.GetMMInSupportUnit());
}

/// Four bytes a pixel, unless it is black and white. Streams leave the alpha of opaque images out.
QRTRef<QRTPixelImage> CopyForDrawing(const QRTPixelImage& image)
{
    // Bilevel images keep their format because DrawRuns reads their runs. The others must become
    // RGBA, since Enlarge, ChangeColours and HasClearParts step through them four bytes at a time
    // without asking for the format.
    return QRTRef<QRTPixelImage>::Take(image.GetFormat() == QRTPixelsBilevel ? image.Duplicate()
                                                                             : image.Duplicate(QRTPixelsRGBA));
}

} // namespace

/// What a view says about the image's place on its screen.
struct QRT2DImagePixelGP::Screen
{
    // Holds references to the view and the port, so it must not outlive the draw that makes it.
    Screen(const QRTRender& render, const QRTViewpoint& view, const QRTViewport& port, const QRTMathPoint2Df& position)
        : viewpoint(view),
          viewport(port),
          ratio(render.GetPixelRatioWH()),
          pixelsPerMillimetre(render.GetMMInSupportUnit()),
          scaleOfPixels(GetScaleOfPixels(render)),
          is3D(view.Is3D()),
          isAnimated(view.IsAnimated())
    {
        render.GetWidthAndHeight(width, height);
        // In space the size of a pixel depends on the distance, so it is taken at the image's
        // position, in the plane z = 0. In the plane one size holds everywhere, and FollowGroup
        // then corrects it for the matrix of the viewpoint.
        pixel = is3D ? render.GetPixelFromModelRatio(QRTMathPointf(position.x, position.y, 0))
                     : render.GetPixelFromModelRatio();
        pixelRatio = ratio;
        if (!is3D)
            FollowGroup(static_cast<const QRT2DViewpoint&>(view).GetInverseMatrix());
    }
    QRTMathPoint2Df GetPixel(const QRTMathPoint2Df& point) const
    {
        QRTMathPoint2Df at;
        viewpoint.ComputePixelFromModel({point.x, point.y, 0}, at, width, height, pixelsPerMillimetre, ratio);
        return at;
    }
    /// From one point to the other, each rounded as the card does it.
    int CountPixels(const QRTMathPoint2Df& from, const QRTMathPoint2Df& to) const
    {
        // With borders at 10.495 and 10.505, adding 0.5 would give 10 and 11, while 0.51 gives 11
        // for both. So tiny errors of computation do not change the size of the picture from one
        // draw to the next.
        constexpr float Half = 0.51f; // where a border runs through the middles of pixels it stays on one side
        const auto round = [&](const QRTMathPoint2Df& point) {
            const QRTMathPoint2Df at = GetPixel(point);
            return QRTMathPoint2Df(std::floor(at.x + Half), std::floor(height - at.y + Half));
        };
        // The length is taken because a turned view may run the side in any direction. At least 1,
        // as a picture without width or height could not be made.
        return std::max(static_cast<int>(std::lround((round(to) - round(from)).Length())), 1);
    }

    const QRTViewpoint& viewpoint;
    const QRTViewport& viewport;
    const float ratio, pixelsPerMillimetre, scaleOfPixels;
    const bool is3D, isAnimated;
    float width, height;
    float pixel;      ///< its height in the model
    float pixelRatio; ///< of its width there to that

private:
    // A matrix may stretch the two directions differently. If up is twice as long as right,
    // pixelRatio doubles, and FindWindow divides the scale across by it.
    void FollowGroup(const QRT3x3Matrix& matrix)
    {
        QRTMathVector2Df right, up;
        QRTMathPoint2Df unused;
        matrix.GetComponents(right, up, unused);
        pixel *= matrix.GetScaling() / up.Length();
        pixelRatio *= up.Length() / right.Length();
    }
};

/// What is seen of an image, in pixels of the screen from its first corner on.
struct QRT2DImagePixelGP::Window
{
    // First and last are clipped to the image in a view of the plane. With nothing in sight they
    // cross or meet, which IsEmpty reports.
    float scale[2];          ///< pixels of the screen for one of the image
    float offset[2];         //
    float size[2];           ///< of the whole image
    float first[2], last[2]; //
    bool IsEmpty() const
    {
        return first[0] > size[0] || first[1] > size[1] || last[0] < 0 || last[1] < 0 || first[0] >= last[0] ||
               first[1] >= last[1];
    }
};

/// What is resampled of an image.
struct QRT2DImagePixelGP::Part
{
    // Serves as the key of the kept picture: DrawZoomed and DrawInSpace resample when any field
    // differs from the last one, so whatever changes the resampled pixels belongs in here.
    float first[2], last[2]; ///< in pixels of the image
    int size[2];             ///< in those of the screen
    bool isEnlarged = false; ///< few pixels, which begin and end anywhere
    bool operator==(const Part&) const = default;
};

// The last picture made for a view, with the Part it shows. It is held by pointer, so the const
// drawing methods can replace it. The mutex guards the other three fields.
struct QRT2DImagePixelGP::Resampled
{
    QRTMutex mutex; // two windows may draw at the same time
    Part part{};
    QRTRef<QRTPixelImage> image;
    bool isSharpened = false;
};

QRT2DImagePixelGP::QRT2DImagePixelGP() : _resampled(std::make_unique<Resampled>()) {}

QRT2DImagePixelGP::QRT2DImagePixelGP(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset,
                                     int yOffset, int offsetsInImagePixels)
    : _position(position),
      _xOffset(xOffset),
      _yOffset(yOffset),
      _offsetsInImagePixels(offsetsInImagePixels),
      _zoomMode(zoomMode),
      _resampled(std::make_unique<Resampled>())
{
    // The primitive works on its own copy, so the caller may change or release the image
    // afterwards. Without an image it stays empty, and ImmediateDraw returns at once.
    if (image)
        _image = CopyForDrawing(*image);
}

// Shares the image with the other primitive instead of duplicating it. The kept picture and its
// mutex are not shared: the copy begins with none and resamples at its first draw.
QRT2DImagePixelGP::QRT2DImagePixelGP(const QRT2DImagePixelGP& other)
    : QRTDynamicGP(other),
      _position(other._position),
      _image(other._image),
      _alphaMode(other._alphaMode),
      _xOffset(other._xOffset),
      _yOffset(other._yOffset),
      _offsetsInImagePixels(other._offsetsInImagePixels),
      _zoomMode(other._zoomMode),
      _resampled(std::make_unique<Resampled>())
{}

QRT2DImagePixelGP::~QRT2DImagePixelGP() = default;

// Hands out the primitive's own position and image, not copies. The image is the converted one, so
// it is not the object given to the constructor. All five pointers must be valid, as they are
// written without a test.
void QRT2DImagePixelGP::Get(float** position, QRTPixelImage** image, int* alphaMode, int* xOffset, int* yOffset)
{
    *position = _position.Data();
    *image = _image.Get();
    *alphaMode = _alphaMode;
    *xOffset = _xOffset;
    *yOffset = _yOffset;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

namespace {

/// Both edges of the image lie along those of the paper. Then the printer can take a black and white image as it is.
template <class Screen>
bool IsAligned(const Screen& screen, const QRTMathPoint2Df& position, int width, int height)
{
    const QRTMathPoint2Df corner = screen.GetPixel(position);
    // Width and height are counts of pixels used as lengths in the model. That is enough here,
    // since only the directions of the two edges matter.
    const QRTMathVector2Df across = screen.GetPixel({position.x + static_cast<float>(width), position.y}) - corner;
    const QRTMathVector2Df up = screen.GetPixel({position.x, position.y + static_cast<float>(height)}) - corner;
    // Both limits grow with the edges, so the test does not depend on the zoom: an edge of 1000
    // pixels may stray by 0.01 pixel. The dot product then demands a right angle, with a cosine of
    // at most 1e-5, which puts the second edge along the paper too.
    const double tolerance = 1e-5 * across.Length(), turned = 1e-5 * across.Length() * up.Length();
    const bool isAlongPaper = std::abs(across.x) <= tolerance || std::abs(across.y) <= tolerance;
    return isAlongPaper && std::abs(double{across.x} * up.x + double{across.y} * up.y) <= turned;
}

} // namespace

void QRT2DImagePixelGP::ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport)
{
    if (!_image)
        return;
    const bool isPrinter = render.IsAKindOf("QRTPrintRender"), hasView = viewpoint && viewport;
    bool drawsRuns = _image->GetFormat() == QRTPixelsBilevel;
    if (drawsRuns && isPrinter && hasView) {
        int width, height;
        _image->GetSize(width, height);
        // A turned or skewed black and white image is painted run by run on the printer as well.
        // Without a view nothing can be tested, so drawsRuns stays true and such an image is not
        // drawn.
        drawsRuns = !IsAligned(Screen(render, *viewpoint, *viewport, _position), _position, width, height);
    }
    if (drawsRuns) {
        if (hasView)
            DrawRuns(render, Screen(render, *viewpoint, *viewport, _position));
    } else if (isPrinter && viewport) {
        // The viewpoint may still be null here, since only the viewport was tested. DrawForPrinter
        // then keeps the pixel sizes that the image has itself.
        DrawForPrinter(render, viewpoint, *viewport);
    } else if (isPrinter || _zoomMode == FixedSize) {
        // A printer without a viewport comes here too, whatever the zoom mode, and gets the image
        // unscaled because its scale is 1.
        DrawAsOnScreen(render, GetScaleOfPixels(render));
    } else if (hasView) {
        DrawZoomed(render, Screen(render, *viewpoint, *viewport, _position));
    }
}

/// `scale`: pixels for one of the image.
void QRT2DImagePixelGP::DrawAsOnScreen(QRTRender& render, float scale) const
{
    if (scale == 1)
        return render.ImmediateDraw2DImagePixel(_position.Data(), _image.Get(), _alphaMode, _xOffset, _yOffset);
    const auto round = [scale](int pixels) {
        return static_cast<int>(std::lround(static_cast<float>(pixels) * scale));
    };
    // The offsets grow with the image, or it would move against its position: at scale 2 an image
    // 16 pixels wide becomes 32 wide, and an offset of 3 becomes 6. If no scaled image can be
    // made, nothing is drawn.
    if (const auto scaled = QRTRef<QRTPixelImage>::Take(_image->CreateZoomedImage(scale, NearestPixel)))
        render.ImmediateDraw2DImagePixel(_position.Data(), scaled.Get(), _alphaMode, round(_xOffset), round(_yOffset));
}

/// A copy says how large its pixels are on paper; those of a fixed size are measured on the screen.
void QRT2DImagePixelGP::DrawForPrinter(QRTRender& render, const QRTViewpoint* viewpoint,
                                       const QRTViewport& viewport) const
{
    // The sizes are set on a duplicate, because the stored image must keep its own for the next
    // draw on a screen.
    const auto sized = QRTRef<QRTPixelImage>::Take(_image->Duplicate());
    if (!sized)
        return;
    float across = _image->GetXPixelSize(), up = _image->GetYPixelSize();
    if (_zoomMode == FixedSize && viewpoint) {
        const Screen screen(render, *viewpoint, viewport, _position);
        const QRTMathPoint2Df pixel = screen.GetPixel(_position);
        // Measures a pixel by going back from the screen to the model: the distance between the
        // points under two neighbouring pixels is its size there. Pixels count downwards, so the
        // neighbour above has y - 1.
        const auto getPoint = [&](float x, float y) {
            QRTMathPointf nearPoint, farPoint;
            viewpoint->ComputeModelFromPixel(x, y, nearPoint, farPoint, screen.width, screen.height,
                                             screen.pixelsPerMillimetre, screen.ratio);
            return nearPoint;
        };
        const QRTMathPointf corner = getPoint(pixel.x, pixel.y);
        across = (getPoint(pixel.x + 1, pixel.y) - corner).Length();
        up = (getPoint(pixel.x, pixel.y - 1) - corner).Length();
        if (screen.is3D) { // lengths at the near plane grow on their way to the image
            const auto& view = static_cast<const QRT3DViewpoint&>(*viewpoint);
            const QRTMathVectorf toCorner = corner - view.GetOrigin();
            // The points found lie near the eye and the image farther away, so by similar
            // triangles the lengths grow with the distance: a pixel of 0.01 at distance 1 is 0.5
            // at distance 50. In a parallel projection lengths stay as they are. The second test
            // also keeps a zero distance out of the division.
            if (view.GetProjectionType() == QRTPerspectiveProjection && toCorner * view.GetSightDirection() != 0) {
                const QRTMathVectorf toImage = QRTMathPointf(_position.x, _position.y, 0) - view.GetOrigin();
                const float growth = toImage.Length() / toCorner.Length();
                across *= growth;
                up *= growth;
            }
        }
    }
    sized->SetXPixelSize(across);
    sized->SetYPixelSize(up);
    render.ImmediateDraw2DImagePixel(_position.Data(), sized.Get(), _alphaMode, _xOffset, _yOffset);
}

// --- Resampling for a view -------------------------------------------------------------------------------------------

QRT2DImagePixelGP::Window QRT2DImagePixelGP::FindWindow(const Screen& screen) const
{
    int width, height;
    _image->GetSize(width, height);
    const bool isFixed = _zoomMode == FixedSize;
    Window window{};
    // An image pixel 2 units wide on a screen whose pixels are 0.5 wide gives a scale of 4. At a
    // fixed size the scale follows from the screen alone, and the zoom has no part in it.
    window.scale[0] = (isFixed ? screen.scaleOfPixels : _image->GetXPixelSize() / screen.pixel) / screen.pixelRatio;
    window.scale[1] = isFixed ? screen.scaleOfPixels : _image->GetYPixelSize() / screen.pixel;
    const int sizes[] = {width, height}, offsets[] = {_xOffset, _yOffset};
    for (int i = 0; i < 2; ++i) {
        window.offset[i] =
            static_cast<float>(offsets[i]) * (_offsetsInImagePixels ? window.scale[i] : screen.scaleOfPixels);
        window.size[i] = static_cast<float>(sizes[i]) * window.scale[i];
    }
    // First is still zero from the initialization, so the window is the whole image and is empty
    // only if the image has no size.
    if (screen.is3D) { // it may lie in any way
        std::copy_n(window.size, 2, window.last);
        return window;
    }
    // A plane view tells its borders in the model, and these are turned into pixels counted from
    // the image's first corner. Otherwise the position is projected and the borders of the screen
    // are counted from there, with y turned to point upwards.
    if (IsPlaneView(screen.viewport)) {
        float xMin, xMax, yMin, yMax;
        static_cast<const QRT2DViewport&>(screen.viewport).GetParameter(&xMin, &xMax, &yMin, &yMax);
        const float across = screen.pixel * screen.pixelRatio, up = screen.pixel;
        window.first[0] = (xMin - _position.x) / across - window.offset[0];
        window.last[0] = (xMax - _position.x) / across - window.offset[0];
        window.first[1] = (yMin - _position.y) / up - window.offset[1];
        window.last[1] = (yMax - _position.y) / up - window.offset[1];
    } else {
        const QRTMathPoint2Df pixel = screen.GetPixel(_position);
        const float start[] = {pixel.x + window.offset[0], screen.height - pixel.y + window.offset[1]};
        const float size[] = {screen.width, screen.height};
        for (int i = 0; i < 2; ++i) {
            window.first[i] = -start[i];
            window.last[i] = size[i] - start[i];
        }
    }
    // An image 400 pixels wide that begins 100 pixels left of a screen of 1000 gives 100 to 1100
    // before this step, and 100 to 400 after it.
    for (int i = 0; i < 2; ++i) {
        window.first[i] = std::max(window.first[i], 0.f);
        window.last[i] = std::min(window.last[i], window.size[i]);
    }
    return window;
}

namespace {

/// Few pixels of an image over the whole screen, each where it belongs.
QRTRef<QRTPixelImage> Enlarge(const QRTPixelImage& image, const float first[2], const float last[2], const int size[2])
{
    int width, height;
    image.GetSize(width, height);
    auto result = QRTMake<QRTPixelImage>(size[0], size[1], QRTPixelsRGBA);
    // Whole pixels are copied as 32-bit numbers, which takes RGBA and rows without gaps between
    // them.
    const auto* const source = reinterpret_cast<const std::uint32_t*>(image.GetPixelsToRead());
    auto* target = reinterpret_cast<std::uint32_t*>(result->GetPixelsToModify());
    if (!source || !target)
        return {};
    // Takes the image pixel under the middle of a target pixel. From 2.5 to 4.5 over 8 pixels,
    // target 0 lies at 2.625 and shows pixel 2, and target 2 lies at 3.125 and shows pixel 3. The
    // clamp keeps the last border, which may equal the count, inside the image.
    const auto find = [&](int i, int at, int count) {
        const float part = (static_cast<float>(at) + 0.5f) / static_cast<float>(size[i]);
        return std::clamp(static_cast<int>(std::lerp(first[i], last[i], part)), 0, count - 1);
    };
    for (int y = 0; y < size[1]; ++y) {
        const int row = find(1, y, height);
        for (int x = 0; x < size[0]; ++x)
            *target++ = source[std::size_t(row) * width + find(0, x, width)];
    }
    return result;
}

// Passes each colour to `change` along with the alpha of its pixel, and leaves the alpha alone. An
// image without pixels is left as it is.
template <class Change>
void ChangeColours(QRTPixelImage& image, Change change)
{
    int width, height;
    image.GetSize(width, height);
    unsigned char* pixel = image.GetPixelsToModify();
    for (std::size_t i = 0; pixel && i < std::size_t(width) * height; ++i, pixel += 4)
        for (int channel = 0; channel < 3; ++channel)
            pixel[channel] = static_cast<unsigned char>(change(pixel[channel], pixel[3]));
}

// Lets Zoom spare opaque images the two passes of weighting, which would not change them.
bool HasClearParts(const QRTPixelImage& image)
{
    int width, height;
    image.GetSize(width, height);
    const unsigned char* const pixels = image.GetPixelsToRead();
    for (std::size_t i = 0; pixels && i < std::size_t(width) * height; ++i)
        if (pixels[4 * i + 3] != 255)
            return true;
    return false;
}

/// Each colour counts by how much one sees of it, or clear parts would darken what lies beside them.
QRTRef<QRTPixelImage> Zoom(const QRTPixelImage& image, int width, int height, int mode)
{
    const auto zoom = [&](const QRTPixelImage& whole) {
        return QRTRef<QRTPixelImage>::Take(whole.CreateZoomedImage(width, height, mode));
    };
    // Picking the nearest pixel mixes no colours, so there is nothing to weight.
    if (mode <= QRT2DImagePixelGP::NearestPixel || !HasClearParts(image))
        return zoom(image);
    const auto weighted = QRTRef<QRTPixelImage>::Take(image.Duplicate());
    if (!weighted)
        return {};
    // Suppose a clear pixel of colour 200 and an opaque one of 100 mix evenly. Weighted they are 0
    // and 100, which gives 50 with alpha 127, and dividing by the alpha brings back 100.
    // Unweighted the result would be 150, tinted by a colour that nobody sees.
    ChangeColours(*weighted, [](int colour, int alpha) { return (colour * alpha + 127) / 255; });
    const QRTRef<QRTPixelImage> zoomed = zoom(*weighted);
    if (zoomed)
        ChangeColours(*zoomed, [](int colour, int alpha) {
            // Rounding can leave a colour above its alpha: 100 with alpha 99 would come to 258,
            // hence the limit. Where alpha is 0 there is no colour to restore, and the division
            // must not happen.
            return alpha > 0 ? std::min((colour * 255 + alpha / 2) / alpha, 255) : 0;
        });
    return zoomed;
}

} // namespace

/// Without its size on the screen.
QRT2DImagePixelGP::Part QRT2DImagePixelGP::FindPart(const Screen& screen, const Window& window) const
{
    int width, height;
    _image->GetSize(width, height);
    const float size[] = {static_cast<float>(width), static_cast<float>(height)};
    Part part{{0, 0}, {size[0], size[1]}, {}};
    // An image that fits on the screen is resampled whole, even if part of it is out of sight. Its
    // Part then does not change while the view is moved, so the kept picture can serve again.
    if (window.size[0] <= screen.width && window.size[1] <= screen.height)
        return part;

    // Whole pixels of the image reach beyond the screen when they are large. On a screen 1000 wide
    // at scale 1600, a window from 1500 to 2500 touches pixels 0 and 1, which would need a picture
    // 3200 wide. That is over the limit of 3000, so the loop below cuts inside the pixels, from
    // about 0.937 to 1.563.
    const float most[] = {3 * screen.width, 3 * screen.height};
    for (int i = 0; i < 2; ++i) {
        part.first[i] = std::floor(window.first[i] / window.scale[i]);
        part.last[i] = std::min(std::ceil(window.last[i] / window.scale[i]), size[i]);
        part.isEnlarged = part.isEnlarged || (part.last[i] - part.first[i]) * window.scale[i] >= most[i];
    }
    for (int i = 0; part.isEnlarged && i < 2; ++i) { // a pixel more on each side, or rounding would bare the rim
        part.first[i] = std::max((window.first[i] - 1) / window.scale[i], 0.f);
        part.last[i] = std::min((window.last[i] + 1) / window.scale[i], size[i]);
    }
    return part;
}

// The size of the part must be set before. The result is empty if an image cannot be made; callers
// then draw nothing and try again at the next draw. Enlarged parts take the nearest pixel whatever
// the zoom mode says.
QRTRef<QRTPixelImage> QRT2DImagePixelGP::Resample(const Part& part) const
{
    if (part.isEnlarged)
        return Enlarge(*_image, part.first, part.last, part.size);
    int width, height;
    _image->GetSize(width, height);
    const int from[] = {static_cast<int>(part.first[0]), static_cast<int>(part.first[1])},
              to[] = {static_cast<int>(part.last[0]), static_cast<int>(part.last[1])};
    // The whole image goes to Zoom directly, without a copy being cut out first.
    const bool isWhole = from[0] == 0 && from[1] == 0 && to[0] == width && to[1] == height;
    const QRTRef<QRTPixelImage> image =
        isWhole ? _image : QRTRef<QRTPixelImage>::Take(_image->CreateSubImage(from[0], from[1], to[0], to[1]));
    return image ? Zoom(*image, part.size[0], part.size[1], _zoomMode) : image;
}

/// Halves of the image serve all places of the eye: the card reduces them further.
void QRT2DImagePixelGP::DrawInSpace(QRTDrawRender& render, const Screen& screen, const QRTMathPoint2Df& low,
                                    const QRTMathPoint2Df& high) const
{
    constexpr int MostPixels = 8192; // that textures of all cards have
    int width, height;
    _image->GetSize(width, height);
    const QRTMathPointf eye = static_cast<const QRT3DViewpoint&>(screen.viewpoint).GetOrigin();
    // The point of the image closest to the eye has the smallest pixels in the model, so it
    // decides how much detail is needed. The rest is farther away and needs no more.
    const QRTMathPointf nearest(std::max(low.x, std::min(eye.x, high.x)), std::max(low.y, std::min(eye.y, high.y)), 0);
    const float size = std::max(_image->GetXPixelSize(), _image->GetYPixelSize()),
                pixel = render.GetPixelFromModelRatio(nearest);
    float halves = 1;
    // Doubles while the reduced pixels are still no larger than those of the screen, and further
    // if a side is too long for a texture. With image pixels of 1 and screen pixels of 5 it stops
    // at 4, and an image 20000 wide is brought down to 5000. Steps of two let one picture serve a
    // whole range of distances.
    while ((2 * halves * size <= pixel && 2 * halves <= std::max(width, height)) ||
           std::max(width, height) > MostPixels * halves)
        halves *= 2;

    QRTRef<QRTPixelImage> image = _image;
    if (halves > 1) {
        Resampled& kept = *_resampled;
        const std::lock_guard lock(kept.mutex);
        // The short side of a long strip may fall below one pixel: 2 rows with 4 halves would give
        // 0.
        const auto reduce = [halves](int pixels) { return std::max(static_cast<int>(pixels / halves), 1); };
        const Part whole{
            {0, 0}, {static_cast<float>(width), static_cast<float>(height)}, {reduce(width), reduce(height)}};
        // A view in the plane may have left a sharpened picture of the same part and size. It is
        // not used here, so it is made anew.
        if (!kept.image || kept.isSharpened || whole != kept.part) {
            kept.image = Resample(whole);
            kept.part = whole;
            kept.isSharpened = false;
        }
        image = kept.image;
    }
    if (image)
        render.ImmediateDraw2DImage(low.Data(), high.Data(), image.Get());
}

// Fixed sizes do not come here, so the image's own pixel sizes give its extent in the model. That
// extent is used for picking and in space, while a view in the plane is given just the part found.
void QRT2DImagePixelGP::DrawZoomed(QRTRender& render, const Screen& screen) const
{
    const Window window = FindWindow(screen);
    const QRTMathPoint2Df low = _position + QRTMathVector2Df(window.offset[0] * screen.pixel * screen.pixelRatio,
                                                             window.offset[1] * screen.pixel);
    const auto getPoint = [&](float x, float y) { // so many pixels of the image from its first corner
        return low + QRTMathVector2Df(x * _image->GetXPixelSize(), y * _image->GetYPixelSize());
    };
    int width, height;
    _image->GetSize(width, height);
    const QRTMathPoint2Df high = getPoint(static_cast<float>(width), static_cast<float>(height));
    auto* const drawing = As<QRTDrawRender>(&render);
    if (!drawing) { // picks and measures ask for the whole area, and for no colours
        const float corners[] = {low.x, low.y, high.x, low.y, high.x, high.y, low.x, high.y};
        return render.ImmediateDraw2DPolygon(corners, 4, 1, 0, nullptr, nullptr, nullptr, QRTTessOrdinary);
    }
    if (screen.is3D)
        return DrawInSpace(*drawing, screen, low, high);

    Part part = FindPart(screen, window);
    const QRTMathPoint2Df first = getPoint(part.first[0], part.first[1]), last = getPoint(part.last[0], part.last[1]);
    // Measured between the projected corners of the part, so that the picture has as many pixels
    // as the card will cover with it.
    part.size[0] = screen.CountPixels(first, {last.x, first.y});
    part.size[1] = screen.CountPixels(first, {first.x, last.y});
    QRTRef<QRTPixelImage> image;
    {
        Resampled& kept = *_resampled;
        const std::lock_guard lock(kept.mutex);
        // An image out of sight gives up its picture, which frees the memory and makes the next
        // visible draw resample.
        if (window.IsEmpty()) {
            kept.image = {};
            return;
        }
        if (!kept.image || part != kept.part) {
            kept.image = Resample(part);
            kept.part = part;
            kept.isSharpened = false;
        }
        // Sharpening is left out while the view moves. The kept picture remembers that, so the
        // first still draw makes up for it without resampling. It is meant for reduced images, and
        // its strength grows with the reduction: 4 at scale 0.5, and 8 at 0.25.
        if (kept.image && _zoomMode == Sharpened && !screen.isAnimated && !kept.isSharpened && window.scale[0] < 1) {
            kept.image->Sharpen(static_cast<int>(2 / window.scale[0] + 0.5f));
            kept.isSharpened = true;
        }
        // Taking a reference under the lock keeps this picture alive while it is drawn, even if
        // another window replaces the kept one meanwhile.
        image = kept.image;
    }
    if (image)
        drawing->ImmediateDraw2DImage(first.Data(), last.Data(), image.Get());
}

// --- Black and white -------------------------------------------------------------------------------------------------

namespace {

/// Black runs of an image, as rectangles or, where a row is no higher than a pixel, as lines and points. Each covers a pixel
/// of the picture at least, or thin lines would have gaps.
class RunPainter
{
public:
    // A `pixel` of zero switches the widening off, as printers need it. AddRun and DrawRow belong
    // together: runs are collected and appear when the row is drawn, whereas rectangles are drawn
    // at once.
    RunPainter(QRTRender& render, const QRTMathPoint2Df& position, float width, float height,
               const QRTMathVector2Df& pixel)
        : _render(render), _position(position), _width(width), _height(height), _pixel(pixel)
    {}

    void DrawRectangle(unsigned first, unsigned end, int row, int rows = 1)
    {
        const auto [x0, x1] = Widen(GetX(first), GetX(end), _pixel.x);
        const auto [y0, y1] = Widen(GetY(row), GetY(row + rows), _pixel.y);
        const float corners[] = {x0, y0, x1, y0, x1, y1, x0, y1};
        _render.ImmediateDraw2DPolygon(corners, 4, 1, 0, nullptr, nullptr, nullptr, QRTTessOrdinary);
    }
    /// A line takes the pixels of both its ends: it goes from the middle of the first one to that of the last.
    void AddRun(unsigned first, unsigned end, int row)
    {
        constexpr float Shortest = 0.005f, Tie = 0.01f; // in pixels. Without a length there is no line
        // With pixels of size 1, a run from 10 to 13 has its middle at 11.49 and a reach of 1. The
        // line goes from 10.49 to 12.49 and covers pixels 10, 11 and 12. Without the tie, a run
        // from 10.5 to 13.5 would end exactly on borders between pixels, where rounding could go
        // either way.
        const float x0 = GetX(first), x1 = GetX(end), y = GetY(row) + _height / 2;
        const float middle = (x0 + x1) / 2 - Tie * _pixel.x; // also where an image lies half a pixel aside
        const float reach = std::max((x1 - x0 - _pixel.x) / 2, Shortest * _pixel.x);
        // A run shorter than half a pixel becomes a point. One between half a pixel and a whole
        // one is a line of the shortest length.
        if (x1 - x0 >= _pixel.x / 2)
            _lines.insert(_lines.end(), {middle - reach, y, middle + reach, y});
        else
            _points.insert(_points.end(), {middle, y});
    }
    void DrawRow()
    {
        if (!_lines.empty())
            _render.ImmediateDraw2DLine(_lines.data(), static_cast<int>(_lines.size() / 2), 0, QRTTessOrdinary);
        if (!_points.empty())
            _render.ImmediateDraw2DMarker(_points.data(), static_cast<int>(_points.size() / 2), QRTSymbolPixel);
        // Emptied, or the next row would draw these runs again. The vectors keep their memory for
        // it.
        _lines.clear();
        _points.clear();
    }
    float GetY(int row) const { return _position.y + static_cast<float>(row) * _height; }

private:
    float GetX(unsigned column) const { return _position.x + static_cast<float>(column) * _width; }
    static std::pair<float, float> Widen(float from, float to, float least)
    {
        // A bar from 10 to 10.4 with pixels of 1 lacks 0.6 and grows by 0.3 on both sides, to 9.7
        // and 10.7, so it stays centred.
        const float lack = std::max(least - (to - from), 0.f) / 2;
        return {from - lack, to + lack};
    }

    QRTRender& _render;
    const QRTMathPoint2Df _position;
    const float _width, _height;   // of a pixel of the image, in the model
    const QRTMathVector2Df _pixel; // of the picture
    std::vector<float> _lines, _points;
};

} // namespace

void QRT2DImagePixelGP::DrawRuns(QRTRender& render, const Screen& screen) const
{
    const bool isPrinter = render.IsAKindOf("QRTPrintRender"), isFixed = _zoomMode == FixedSize;
    const float pixel = screen.pixel * screen.scaleOfPixels, width = isFixed ? pixel : _image->GetXPixelSize(),
                height = isFixed ? pixel : _image->GetYPixelSize();
    int columns, rows;
    _image->GetSize(columns, rows);

    constexpr int White = -1, PrinterWhite = static_cast<int>(0xFEFFFFFF), Black = 0xFF;
    const QRTMathVector2Df ofPicture(screen.pixel * screen.pixelRatio, screen.pixel);
    RunPainter painter(render, _position, width, height, isPrinter ? QRTMathVector2Df() : ofPicture);
    render.SetForegroundRGBA(isPrinter ? PrinterWhite : White);
    // The white ground of the whole image has to come before the black runs, which are painted
    // over it.
    painter.DrawRectangle(0, columns, 0, rows);
    render.SetForegroundRGBA(Black);
    render.SetLineAttributes(1, 1);

    const Window window = FindWindow(screen);
    if (window.IsEmpty())
        return;
    // The window was clipped and is not empty, so these numbers are not negative and can become
    // unsigned. The start rounds down and the end up, which keeps pixels that are only partly in
    // sight.
    const auto firstOf = [&](int i) { return static_cast<int>(window.first[i] / window.scale[i]); };
    const auto endOf = [&](int i) { return static_cast<int>(std::ceil(window.last[i] / window.scale[i])); };
    const auto firstColumn = static_cast<unsigned>(firstOf(0)), endColumn = static_cast<unsigned>(endOf(0));
    const bool isPaper = isPrinter || screen.scaleOfPixels != 1; // where lines are wider than a pixel
    // Lines fit only where a row is at most one pixel high and a line is one pixel wide.
    // Elsewhere, and in space, where the height of a row varies with the distance, the runs need a
    // real area.
    const bool asRectangles = isPaper || screen.is3D || window.scale[1] > 1;
    float lastY = -std::numeric_limits<float>::infinity();
    for (int row = firstOf(1); row < std::min(endOf(1), rows); ++row) {
        // With rows 0.2 pixels high, row 0 is drawn, rows 1 and 2 are skipped, and row 3 is next.
        // At a fixed size a row has a pixel to itself here, so none can be spared. Starting from
        // minus infinity lets the first row through.
        if (!asRectangles && !isFixed && screen.isAnimated) { // only what another pixel of the screen shows
            if (painter.GetY(row) - lastY < screen.pixel / 2)
                continue;
            lastY = painter.GetY(row);
        }
        const QRTPixelImage& image = *_image;
        CCITT::for_each_black_run(image.GetPixelsRuns(row), static_cast<unsigned>(image.GetPixelsRunsLength(row)),
                                  std::min(static_cast<unsigned>(columns), endColumn),
                                  [&](unsigned first, unsigned end) {
                                      // The runs of a row are decoded from its start, so those
                                      // left of the window are passed over here. The limit given
                                      // above ends the row at the right border of the window.
                                      if (end < firstColumn)
                                          return;
                                      if (asRectangles)
                                          painter.DrawRectangle(first, end, row);
                                      else
                                          painter.AddRun(first, end, row);
                                  });
        painter.DrawRow();
    }
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRT2DImagePixelGP::Stream(QRTStreamer& streamer, int withTag)
{
    // The order of the fields below is the format of the record, and UnStream reads them in the
    // same order. The kept picture is not written, as it can be made again.
    if (!WriteNewTag(streamer, withTag, QRTRecordTag::Image2D))
        return;
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(_position.Data(), 2);
    for (const int number : {_alphaMode, _xOffset, _yOffset, _offsetsInImagePixels, _zoomMode})
        streamer.WriteInt(number);
    streamer.WriteBoolean(_image ? 1 : 0);
    if (_image)
        _image->Stream(streamer, 0);
}

void QRT2DImagePixelGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    streamer.ReadFloat(_position.Data(), 2);
    for (std::int32_t* number : {&_alphaMode, &_xOffset, &_yOffset, &_offsetsInImagePixels, &_zoomMode})
        streamer.ReadInt(*number);
    _image = {};
    // The key of the kept picture knows sizes but not the image itself, so a new image of equal
    // size would otherwise show the old pixels. The mutex is replaced too, so no other thread may
    // be drawing this primitive meanwhile.
    _resampled = std::make_unique<Resampled>();
    if (!streamer.ReadBoolean())
        return;
    QRTPixelImage image;
    image.UnStream(streamer);
    // The image just read is local and ends with this function, so the primitive takes a copy, in
    // the format that drawing expects.
    _image = CopyForDrawing(image);
}

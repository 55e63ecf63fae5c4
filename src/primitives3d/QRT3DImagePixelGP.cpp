/*
 * Draws an image at a point of the model and streams it with its point, offsets and alpha mode. On
 * a screen the render gets the image as it is. On a print render, ImmediateDrawPrint first
 * measures with Window and GetDepthFactor how much of the model the image's pixels cover, and
 * draws a copy that carries this size. If it can't do so it returns false, and the image is drawn
 * as on a screen.
 */
#include "primitives3d/QRT3DImagePixelGP.h"

#include "foundation/QRTRender.h"
#include "images/QRTPixelImage.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"
#include "system/QRTProcess.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <cmath>

namespace {

bool HasImages(const QRTStreamer& streamer)
{
    return streamer.GetCurrentVersion() >= QRTStreamVersion::Images;
}

float GetDistance(const QRTMathPointf& a, const QRTMathPointf& b)
{
    const QRTMathVectorf difference = a - b;
    return std::sqrt(difference * difference);
}

/// Where a render's pixels lie in its model.
class Window
{
public:
    // Takes the measures of the render once, so that both conversions use the same ones. The view
    // is held by reference and must outlive the window.
    Window(const QRTRender& render, const QRT3DViewpoint& view)
        : _view(view), _millimetre(render.GetMMInSupportUnit()), _ratio(render.GetPixelRatioWH())
    {
        render.GetWidthAndHeight(_width, _height);
    }
    QRTMathPoint2Df GetPixel(const QRTMathPointf& point) const
    {
        QRTMathPoint2Df pixel;
        _view.ComputePixelFromModel(point, pixel, _width, _height, _millimetre, _ratio);
        return pixel;
    }
    QRTMathPointf GetPoint(float x, float y) const
    {
        // A pixel stands for a whole line through the model. Its point nearest the viewer is
        // returned, so distances between results are measured at the near side.
        QRTMathPointf nearPoint, farPoint;
        _view.ComputeModelFromPixel(x, y, nearPoint, farPoint, _width, _height, _millimetre, _ratio);
        return nearPoint;
    }

private:
    const QRT3DViewpoint& _view;
    float _width, _height, _millimetre, _ratio;
};

/// How much larger a length at the point is than one at the near plane that covers the same pixels.
float GetDepthFactor(const QRTRender& render, const QRT3DViewpoint& view, const QRTMathPointf& point)
{
    // Without perspective a length covers the same pixels at any depth.
    if (view.GetProjectionType() != QRTPerspectiveProjection)
        return 1;
    const Window window(render, view);
    const QRTMathPoint2Df pixel = window.GetPixel(point);
    const QRTMathPointf before = window.GetPoint(pixel.x, pixel.y), eye = view.GetOrigin();
    const float distance = GetDistance(eye, before);
    // The factor is a ratio of distances from the eye: with the near point 2 away and the point
    // itself 10 away it is 5. The two tests give 1 where the near point lies level with the eye or
    // coincides with it, which also avoids a division by zero.
    return (before - eye) * view.GetSightDirection() != 0 && distance != 0 ? GetDistance(eye, point) / distance : 1;
}

} // namespace

QRT3DImagePixelGP::QRT3DImagePixelGP() = default;
QRT3DImagePixelGP::QRT3DImagePixelGP(const QRT3DImagePixelGP& other) = default;
QRT3DImagePixelGP& QRT3DImagePixelGP::operator=(const QRT3DImagePixelGP& other) = default;
QRT3DImagePixelGP::~QRT3DImagePixelGP() = default;

// Works on a duplicate, so the change of format below doesn't touch the caller's image. A null
// image is allowed and leaves nothing to draw.
QRT3DImagePixelGP::QRT3DImagePixelGP(const QRTMathPointf& point, const QRTPixelImage* image, int dx, int dy)
    : _dx(dx), _dy(dy), _point(point), _image(QRTRef<QRTPixelImage>::Take(image ? image->Duplicate() : nullptr))
{
    if (_image && _image->GetFormat() == QRTPixelsBilevel) {
        _image->ChangeFormat(QRTPixelsGrey);
        _image->ChangeFormat(QRTPixelsRGBA);
    }
}

// The pointers lead into this object, which goes on owning the point and the image. None of the
// four arguments may be null.
void QRT3DImagePixelGP::Get(float** point, QRTPixelImage** image, int* dx, int* dy)
{
    *point = _point.Data();
    *image = _image.Get();
    *dx = _dx;
    *dy = _dy;
}

void QRT3DImagePixelGP::ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport)
{
    // The order matters: ImmediateDrawPrint uses _image without a test of its own.
    if (!_image || (render.IsAKindOf("QRTPrintRender") && ImmediateDrawPrint(render, viewpoint, viewport)))
        return;
    render.ImmediateDraw3DImagePixel(_point.Data(), _image.Get(), _dx, _dy, _alphaMode);
}

/// Gives the image the size in the model that its pixels have on the screen. False: it is drawn as on a screen.
bool QRT3DImagePixelGP::ImmediateDrawPrint(QRTRender& render, const QRTViewpoint* viewpoint,
                                           const QRTViewport* viewport) const
{
    if (!viewport)
        return false;
    if (!viewport->IsAKindOf(QRT3DViewport::ClassName())) {
        QRTSysLogAbend("QRT3DImagePixelGP not in 3DViewpoint.");
        return false;
    }
    const QRT3DViewpoint* const view = render.Get3DViewpoint();
    if (!view)
        return false;
    const bool isIn3D = viewpoint && viewpoint->Is3D();
    // Measured before the matrix is pushed, while _point and the viewpoint still share the same
    // coordinates.
    const float factor = isIn3D ? GetDepthFactor(render, static_cast<const QRT3DViewpoint&>(*viewpoint), _point) : 1;

    // The matrix of the view turns the image towards the viewer, and the translation moves it to
    // the point. In the pushed coordinates the image then sits at the origin.
    QRT4x4Matrix facing = view->GetMatrix();
    facing.SetTranslation(QRTMathVectorf(_point.x, _point.y, _point.z));
    QRTRender* const inner = render.PushMatrix(facing);
    // Nothing was pushed, so there is nothing to pop and the screen's way remains open.
    if (!inner)
        return false;
    if (const QRT3DViewpoint* const innerView = inner->Get3DViewpoint()) {
        const Window window(*inner, *innerView);
        int width, height;
        _image->GetSize(width, height);
        const QRTMathPointf origin;
        const QRTMathPoint2Df pixel = window.GetPixel(origin);
        const QRTMathPointf corner = window.GetPoint(pixel.x, pixel.y);
        // Measures what the full width and height of the image cover, starting from the pixel of
        // the origin.
        const float across = GetDistance(corner, window.GetPoint(pixel.x + static_cast<float>(width), pixel.y)),
                    up = GetDistance(corner, window.GetPoint(pixel.x, pixel.y - static_cast<float>(height)));
        // The sizes go to a duplicate, so _image keeps its own for later drawings.
        if (const auto sized = QRTRef<QRTPixelImage>::Take(_image->Duplicate())) {
            // If 100 pixels cover 0.02 of the model and the factor is 5, each pixel gets 5 * 0.02
            // / 100 = 0.001.
            sized->SetXPixelSize(factor * across / static_cast<float>(width));
            sized->SetYPixelSize(factor * up / static_cast<float>(height));
            inner->ImmediateDraw3DImagePixel(origin.Data(), sized.Get(), _dx, _dy, _alphaMode);
        }
    }
    // There must be no return between the push and this line, or the matrix would stay in force
    // for whatever is drawn next.
    render.PopMatrix(inner);
    return true;
}

void QRT3DImagePixelGP::Stream(QRTStreamer& streamer, int withTag)
{
    // Streams older than Images can't hold this primitive. With a tag they get NoRecord alone,
    // without one just the part of the base.
    if (withTag)
        streamer.WriteUChar(HasImages(streamer) ? QRTRecordTag::Image3D : QRTRecordTag::NoRecord);
    if (withTag && !HasImages(streamer))
        return;
    QRTGraphicPrimitive::Stream(streamer, 0);
    if (!HasImages(streamer))
        return;
    // This byte decides whether anything follows. Without an image the point, offsets and alpha
    // mode aren't written either.
    streamer.WriteUChar(_image ? 1 : 0);
    if (!_image)
        return;
    _image->Stream(streamer, 0, static_cast<QRTStreamFormat>(3));
    streamer.WriteFloat(_point.Data(), 3);
    streamer.WriteInt(_dx);
    streamer.WriteInt(_dy);
    streamer.WriteInt(_alphaMode);
}

void QRT3DImagePixelGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    unsigned char hasImage = 0;
    // For older streams the flag stays 0, so reading ends after the base, just where Stream
    // stopped.
    if (HasImages(streamer))
        streamer.ReadUChar(hasImage);
    if (!hasImage)
        return;
    // A new image is made to read into, so one that was obtained earlier through Get isn't
    // overwritten.
    _image = QRTMake<QRTPixelImage>();
    _image->UnStream(streamer);
    streamer.ReadFloat(_point.Data(), 3);
    streamer.ReadInt(_dx);
    streamer.ReadInt(_dy);
    streamer.ReadInt(_alphaMode);
}

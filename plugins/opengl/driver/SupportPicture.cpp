/*
 * Runs the operations of supports on a picture that is made only when something needs it. An
 * operation opens a Use, whose Begin makes the context current, fits the picture to the wanted
 * size and samples and binds it; when that fails the operation gives up without drawing. End then
 * gives the thread back what it drew with before. A second picture, the helper, takes the place of
 * the first while it is switched on. When the context reports a loss, both pictures, the kept
 * scene and the saved state are dropped and begin anew.
 */
#include "opengl/driver/SupportPicture.h"

#include "card/QRTVisuContextManager.h"
#include "card/QRTVisuTexture.h"
#include "frames/QRTVisualizationScheduler.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTVisColorf.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/gl/DrawState.h"
#include "support/QRTSupport.h"
#include "system/QRTProcess.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <memory>
#include <numbers>
#include <utility>
#include <vector>

namespace QRTInternal {

void SupportPicture::SetContext(QRTVisuContext* context)
{
    // Giving the same context again keeps the pictures and what is saved.
    if (_context == context)
        return;
    if (_context) { // what belongs to a context ends in it
        // Enter and not Begin: Begin would first make and bind a picture that is deleted right
        // after. The context has to be current here, as OpenGL objects can be deleted only where
        // they live.
        Enter();
        EndPictures();
        _context->GiveBack();
        End();
    }
    _context = static_cast<QRTGLContext*>(context);
    // Only losses after this moment count, so Enter compares with this number.
    _losses = _context ? _context->CountLosses() : 0;
}

void SupportPicture::EndPictures()
{
    // A picture without size differs from whatever Prepare wants next, which therefore makes it
    // anew.
    _picture.Resize(0, 0, 0);
    _helper.Resize(0, 0, 0);
    _scene.Delete();
}

void SupportPicture::SetSize(int width, int height)
{
    // Zero is taken as it is: Begin then fails for this picture until a real size comes.
    _width = width;
    _height = height;
}

/// Something that is drawn elsewhere may draw a picture of its own.
void SupportPicture::Enter()
{
    QRTVisuContextManager& contexts = *QRTVisualizationScheduler::GetContextManager();
    // Asked before the switch, which changes the answer. End resumes it.
    const QRTVisuContextManager::Current former = contexts.GetCurrent();
    if (contexts.SetCurrentContext(_context))
        _outer = former;
    if (_losses == _context->CountLosses())
        return;
    _losses = _context->CountLosses();
    // Stands until the function returns, so that EndPictures runs under it: the names held by the
    // pictures belong to what was lost. It has to come before that call.
    const CardContext::Nowhere lost;
    EndPictures();
    _isSaved = false;
}

bool SupportPicture::IsOver()
{
    if (!CardContext::IsOver())
        return false;
    static std::atomic<bool> isTold = false;
    // The exchange lets one thread alone write the message, even when several get here at once.
    if (!isTold.exchange(true))
        QRTSysLogAbend("Nothing is drawn: the process ends, or was forked from one that had drawn");
    return true;
}

bool SupportPicture::Begin()
{
    if (!_context || IsOver())
        return false;
    Enter();
    CardContext& card = _context->GetCard();
    // Prepare calls OpenGL and so comes last, once the context is current.
    if ((card.IsCurrent() || card.MakeCurrent()) && Prepare()) // the host may have made its own one current meanwhile
        return true;
    // Undoes Enter, since a caller who gets false doesn't call End.
    End();
    return false;
}

void SupportPicture::End()
{
    QRTVisuContextManager& contexts = *QRTVisualizationScheduler::GetContextManager();
    // Has to be asked before the context is unset.
    const bool isCurrent = contexts.GetCurrentContext() == _context; // callers may mix up the order
    // The exchange empties _outer, so that the same former state isn't resumed twice.
    if (contexts.UnsetCurrentContext(_context) && isCurrent)
        contexts.Resume(std::exchange(_outer, {}));
}

/// The picture has the size and the samples that are wanted now, and is drawn into. Without a pixel there is none.
bool SupportPicture::Prepare()
{
    Picture& picture = GetPicture();
    const int width = _usesHelper ? _helperWidth : _width, height = _usesHelper ? _helperHeight : _height;
    if (width <= 0 || height <= 0)
        return false;
    // The helper gets neither samples nor glare, whatever the support is set to.
    const int samples = !_usesHelper && _support.GetAntiAliasingMode() ? QRTGLContext::SamplesWhenSmooth : 0;
    const bool hasGlare = !_usesHelper && _support.GetShadowOnFlag();
    // When all four agree the picture is just bound and keeps its content, so that one operation
    // can build on another.
    if (picture.GetWidth() != width || picture.GetHeight() != height || picture.GetSamples() != samples ||
        picture.HasGlare() != hasGlare) {
        // A new size ends what was saved of the support's own picture. Resizing the helper leaves
        // it valid.
        _isSaved = _isSaved && _usesHelper;
        // Without smoothing samples is 0 but still counts once: 800 by 600 gives 480000. The cast
        // comes first so that the product isn't formed in int.
        _context->NoteSamples(std::size_t(width) * height * std::max(samples, 1));
        if (!picture.Resize(width, height, samples, hasGlare))
            return false;
    }
    picture.Bind();
    return true;
}

void SupportPicture::Clear(int mask, const QRTVisColorf& colour)
{
    const Use use(*this);
    if (!use)
        return;
    _context->GetPainter().Flush();
    // Clearing obeys the scissor and the write masks, so the plain state has to hold until the
    // last buffer is cleared.
    const DrawnIn drawnIn(CardState::GetPlain());
    const GLfloat value[] = {colour.Red(), colour.Green(), colour.Blue(), colour.Alpha()}, farthest = 1;
    constexpr int Both = Depths | Stencil;
    const GLint zero = 0;
    if (mask & Colours) {
        glClearBufferfv(GL_COLOR, 0, value);
        GetPicture().ForgetMean();
    }
    // The mask 0x4500 contains both bits and takes this branch; 0x4100 clears colours and depths
    // but leaves the stencil.
    if ((mask & Both) == Both) // they lie together: one alone takes software renderers longer
        glClearBufferfi(GL_DEPTH_STENCIL, 0, farthest, zero);
    else if (mask & Depths)
        glClearBufferfv(GL_DEPTH, 0, &farthest);
    else if (mask & Stencil)
        glClearBufferiv(GL_STENCIL, 0, &zero);
    if (mask & Depths)
        GetPicture().ForgetDepths();
}

void SupportPicture::ClearStencil(int value)
{
    const Use use(*this);
    if (!use)
        return;
    _context->GetPainter().Flush();
    const DrawnIn drawnIn(CardState::GetPlain());
    glClearBufferiv(GL_STENCIL, 0, &value);
}

bool SupportPicture::Save()
{
    const Use use(*this);
    if (!use)
        return false;
    _context->GetPainter().Flush();
    GetPicture().Save();
    // Stays set after Restore, so one Save serves several of them until the picture changes its
    // size or the context is lost.
    return _isSaved = true;
}

bool SupportPicture::Restore()
{
    const Use use(*this);
    // _isSaved is looked at after Begin, which may itself have cleared it.
    if (!use || !_isSaved)
        return false;
    _context->GetPainter().Flush();
    GetPicture().Restore();
    return true;
}

void SupportPicture::KeepScene(const float projection[16])
{
    const Use use(*this);
    if (!use)
        return;
    std::array<float, 3> background;
    _support.GetBackgroundColor(&background[0], &background[1], &background[2]);
    // What the painter still holds has to be in the picture before the scene is kept.
    _context->GetPainter().Flush();
    GetPicture().BeginLines(_context->GetQuad());
    _scene.Keep(GetPicture(), projection, background);
}

void SupportPicture::SetViewport(int width, int height)
{
    const Use use(*this);
    if (!use)
        return;
    const Picture& picture = GetPicture();
    // One missing length replaces both: 0 by 300 in a picture of 800 by 600 gives 800 by 600.
    const bool isWhole = width <= 0 || height <= 0;
    CardState::Modify([&](DrawState& state) {
        state.view = {0, 0, isWhole ? picture.GetWidth() : width, isWhole ? picture.GetHeight() : height};
    });
}

void SupportPicture::SetOffset(float factor, float units)
{
    if (const Use use(*this); use)
        _context->GetState().ReplaceOffset(QRTGLStateMachine::Offset{factor, units});
}

void SupportPicture::SetUsualOffset()
{
    if (const Use use(*this); use)
        _context->GetState().ReplaceOffset(std::nullopt);
}

HRESULT SupportPicture::GiveHelper(int& width, int& height)
{
    const Use use(*this);
    if (!use)
        return E_FAIL;
    // The query needs a current context, hence the Use even though nothing is drawn.
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    // Written back to the caller, who has to go by the result: where the card allows 16384, 20000
    // becomes 16384, and 0 becomes 1. The helper itself is made by the first Begin after
    // UseHelper.
    _helperWidth = width = std::clamp(width, 1, largest);
    _helperHeight = height = std::clamp(height, 1, largest);
    return S_OK;
}

void SupportPicture::DrawTexture(unsigned name, float x, float y, float width, float height)
{
    const Use use(*this);
    if (!use)
        return;
    _context->GetPainter().Flush();
    // Halves go away from zero: 10.5 becomes 11 and -0.5 becomes -1. Position and size are rounded
    // separately.
    const auto pixels = [](float length) { return static_cast<int>(std::lround(length)); };
    _context->GetQuad().Draw(name, ScreenQuad::Replace, {pixels(x), pixels(y), pixels(width), pixels(height)});
}

void SupportPicture::DrawTexture(QRTVisuTexture* texture, float x, float y, float width, float height)
{
    const Use use(*this);
    if (!use || !texture)
        return;
    // The inner call begins and ends a use of its own; the outer one keeps the context current
    // until the texture is unbound.
    DrawTexture(texture->Bind(_context), x, y, width, height);
    texture->UnBind(_context);
}

void SupportPicture::CoverAroundCone(float halfAngle, const QRT4x4Matrix& projection)
{
    constexpr float Half = 90, ToRadians = std::numbers::pi_v<float> / 180;
    const Use use(*this);
    // From 90 degrees on the cone takes in all that lies ahead, and the tangent would no longer
    // give a radius.
    if (!use || halfAngle >= Half)
        return;
    const float radius = std::tan(std::max(halfAngle, 0.f) * ToRadians); // at the distance 1
    const float* const matrix = projection.GetMatrix();
    _context->GetPainter().Flush();
    // Elements 0 and 5 scale x and y to the range where 1 is the picture's edge. At 45 degrees the
    // radius is 1, so factors of 0.75 and 1 leave open 0.75 of the half width and the full half
    // height.
    _context->GetQuad().CoverAround(radius * matrix[0], radius * matrix[5]);
}

/// Each cell of a map holds the farthest depth behind it, and so do the four cells of the next finer map in its place.
void SupportPicture::FillOcclusionMaps()
{
    const Use use(*this);
    if (!use)
        return;
    _context->GetPainter().Flush();
    float* maps[5];
    _support.GetOcclusionMaps(&maps[0], &maps[1], &maps[2], &maps[3], &maps[4]);
    // The finest map has Side by Side cells, and the support's memory must have room for them.
    std::ranges::copy(_context->GetFarthestDepths().Read(GetPicture().GetDepths()), maps[0]);
    // Halved for each of the four coarser maps, so Side has to be divisible by 16 for no cell to
    // be left out.
    int side = FarthestDepths::Side / 2;
    for (std::size_t i = 1; i < std::size(maps); ++i, side /= 2)
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                // A finer row has 2 * side cells, and this is its row 2y, column 2x. With side 4,
                // x 1 and y 2 the index is 34: row 4, column 2 in rows of 8. Adding 2 * side
                // reaches the row above.
                const float* const finer = maps[i - 1] + 2 * (2 * side * y + x);
                maps[i][side * y + x] = std::max({finer[0], finer[1], finer[2 * side], finer[2 * side + 1]});
            }
}

// ---- reading

void* SupportPicture::ReadColours()
{
    const Use use(*this);
    if (!use)
        return nullptr;
    const Picture& picture = GetPicture();
    // The caller releases it with std::free, as QRTGLWindow::Show does.
    void* const pixels = std::malloc(std::size_t(picture.GetWidth()) * picture.GetHeight() * 4);
    if (pixels)
        picture.ReadColours(0, 0, picture.GetWidth(), picture.GetHeight(), static_cast<std::uint8_t*>(pixels));
    return pixels;
}

namespace {

enum DepthMode { Bytes = 0, Floats = 6 };

std::uint8_t ToByte(float depth)
{
    // Adding a half rounds to the nearest: 0.5 gives 128, and 1 gives 255.5, which is cut to 255.
    return static_cast<std::uint8_t>(std::clamp(depth, 0.f, 1.f) * 255 + 0.5f);
}

/// The part of a rectangle that lies in a picture.
struct VisiblePart
{
    // Right and top are exclusive. In a picture 800 wide, x -10 and width 50 give 0 to 40; x 900
    // gives left 900 and right 800, which is empty.
    int left, bottom, right, top;
    VisiblePart(int x, int y, int width, int height, const Picture& picture)
        : left(std::max(x, 0)),
          bottom(std::max(y, 0)),
          right(std::min(x + width, picture.GetWidth())),
          top(std::min(y + height, picture.GetHeight()))
    {}
    // To be asked before the sizes are used, since they can be negative for a rectangle outside.
    bool IsEmpty() const { return left >= right || bottom >= top; }
    int GetWidth() const { return right - left; }
    int GetHeight() const { return top - bottom; }
};

/// The given image when it fits, else a new one.
QRTRef<QRTPixelImage> GetImageFor(QRTPixelImage* given, int width, int height,
                                  std::initializer_list<QRTPixelImageFormat> formats)
{
    int ownWidth = 0, ownHeight = 0;
    if (given)
        given->GetSize(ownWidth, ownHeight);
    const bool fits = given && ownWidth == width && ownHeight == height &&
                      std::ranges::find(formats, given->GetFormat()) != formats.end();
    // Any listed format is accepted in a given image, but a new one gets the first, so the order
    // of the list matters.
    return fits ? QRTRef<QRTPixelImage>(given) : QRTMake<QRTPixelImage>(width, height, *formats.begin());
}

/// The caller's reference: to a new image only.
QRTPixelImage* HandOver(QRTRef<QRTPixelImage> image, const QRTPixelImage* given)
{
    // For the given image the reference held here simply ends, and the caller's own remains. A new
    // image's reference is detached and becomes the caller's to release.
    return image.Get() == given ? image.Get() : image.Detach();
}

} // namespace

void* SupportPicture::ReadDepths(int mode)
{
    const Use use(*this);
    if (!use || (mode != Bytes && mode != Floats))
        return nullptr;
    const Picture& picture = GetPicture();
    const std::size_t count = std::size_t(picture.GetWidth()) * picture.GetHeight();
    const auto depths = static_cast<float*>(std::malloc(count * sizeof(float)));
    if (!depths)
        return nullptr;
    picture.ReadDepths(0, 0, picture.GetWidth(), picture.GetHeight(), depths);
    if (mode == Bytes) {
        // The bytes go into the same block, of which they fill the first quarter. Byte 5 lands in
        // float 1, which has been read by then.
        const auto bytes = reinterpret_cast<std::uint8_t*>(depths);
        for (std::size_t i = 0; i < count; ++i)
            bytes[i] = ToByte(depths[i]); // never past the float that is read next
    }
    return depths;
}

void SupportPicture::WriteDepths(int mode, const void* values)
{
    const Use use(*this);
    if (!use || !values || (mode != Bytes && mode != Floats))
        return;
    Picture& picture = GetPicture();
    // The values must cover the whole picture, one for each pixel in the given mode. Byte 128
    // becomes about 0.502, which ToByte turns back into 128.
    std::vector<float> depths(std::size_t(picture.GetWidth()) * picture.GetHeight());
    if (mode == Floats)
        std::memcpy(depths.data(), values, depths.size() * sizeof(float));
    else
        std::transform(static_cast<const std::uint8_t*>(values),
                       static_cast<const std::uint8_t*>(values) + depths.size(), depths.begin(),
                       [](std::uint8_t byte) { return static_cast<float>(byte) / 255; });
    picture.WriteDepths(depths.data());
}

QRTPixelImage* SupportPicture::GrabColours(int x, int y, int width, int height, QRTPixelImage* into, int flag)
{
    const Use use(*this);
    if (!use || width <= 0 || height <= 0)
        return nullptr;
    // The flag decides the format of a new image only: either format will do in one that is given.
    QRTRef<QRTPixelImage> image = flag == 1 ? GetImageFor(into, width, height, {QRTPixelsRGBA, QRTPixelsRGB})
                                            : GetImageFor(into, width, height, {QRTPixelsRGB, QRTPixelsRGBA});
    unsigned char* const pixels = image->GetPixelsToModify();
    if (!pixels)
        return nullptr;
    const VisiblePart part(x, y, width, height, GetPicture());
    if (!part.IsEmpty()) {
        const GLenum order = image->GetFormat() == QRTPixelsRGBA ? GL_RGBA : GL_RGB;
        // The image starts at x, y, which may lie outside the picture. With x -10, y -5 and width
        // 100 the first visible pixel is number 510. Passing width as row length keeps later rows
        // in place, and pixels beyond the picture aren't written.
        const std::size_t first = std::size_t(part.bottom - y) * width + (part.left - x);
        GetPicture().ReadColours(part.left, part.bottom, part.GetWidth(), part.GetHeight(),
                                 pixels + first * (order == GL_RGBA ? 4 : 3), order, width);
    }
    return HandOver(std::move(image), into);
}

QRTPixelImage* SupportPicture::GrabDepths(int x, int y, int width, int height, QRTPixelImage* into)
{
    const Use use(*this);
    if (!use || width <= 0 || height <= 0)
        return nullptr;
    QRTRef<QRTPixelImage> image = GetImageFor(into, width, height, {QRTPixelsGrey});
    unsigned char* const pixels = image->GetPixelsToModify();
    if (!pixels)
        return nullptr;
    // Stands for places where nothing is drawn, and for those beyond the picture.
    constexpr std::uint8_t Nothing = 255;
    std::memset(pixels, Nothing, std::size_t(width) * height);
    const VisiblePart part(x, y, width, height, GetPicture());
    if (!part.IsEmpty()) {
        // Allocated without throwing, so that a lack of memory ends in null as other failures do.
        const std::unique_ptr<float[]> depths(
            new (std::nothrow) float[std::size_t(part.GetWidth()) * part.GetHeight()]);
        if (!depths)
            return nullptr;
        GetPicture().ReadDepths(part.left, part.bottom, part.GetWidth(), part.GetHeight(), depths.get());
        const float* from = depths.get();
        // The depths lie packed, the image's rows are width apart. A depth of 0.999 would round to
        // 255 and is held at 254, so that something drawn far away still differs from nothing.
        for (int row = part.bottom; row < part.top; ++row)
            for (int column = part.left; column < part.right; ++column, ++from)
                if (*from < 1)
                    pixels[std::size_t(row - y) * width + (column - x)] =
                        std::min<std::uint8_t>(ToByte(*from), Nothing - 1);
    }
    return HandOver(std::move(image), into);
}

} // namespace QRTInternal

/*
 * Plays a list of pictures as one texture. AddFrame brings pictures to the size of the texture and
 * holds a reference to them; GetPictureAt chooses one by the time that has passed since the
 * animation began. The base class holds just one grey pixel, so size and format are answered from
 * the fields here. Pictures that leave the list go through LetGo, which gives the reference back.
 */
#include "images/QRTVizAnimatedTexture.h"

#include <algorithm>

namespace {

void LetGo(QRTTexturePixelImage* frame)
{
    if (frame->SubReference() == 0)
        frame->Destroy();
}

std::uint64_t ToMilliseconds(float delay)
{
    // Converting a float that is too large for the integer is undefined, hence the limit. Delays
    // below 1 and NaN fail the comparison and become 0; 40.7 becomes 40.
    constexpr float Longest = 1e9f;
    return delay >= 1 ? static_cast<std::uint64_t>(std::min(delay, Longest)) : 0;
}

} // namespace

QRTVizAnimatedTexture::QRTVizAnimatedTexture(unsigned width, unsigned height, QRTPixelImageFormat format)
    : QRTTexturePixelImage(1, 1, QRTPixelsGrey),
      _width(static_cast<int>(width)),
      _height(static_cast<int>(height)),
      _format(format)
{}

// The start time isn't copied, so the copy begins its own run when it is first drawn.
QRTVizAnimatedTexture::QRTVizAnimatedTexture(const QRTVizAnimatedTexture& other)
    : QRTVizAnimatedTexture(other._width, other._height, other._format)
{
    _frameDelay = other._frameDelay;
    _termDelay = other._termDelay;
    _iterationMax = other._iterationMax;
    _frames = other._frames;
    for (QRTTexturePixelImage* frame : _frames)
        frame->AddReference();
}

int QRTVizAnimatedTexture::Destroy()
{
    if (GetReferenceNumber() != 0)
        return 1;
    list<QRTTexturePixelImage> frames;
    frames.Swap(_frames);
    for (QRTTexturePixelImage* frame : frames)
        LetGo(frame);
    return QRTTexturePixelImage::Destroy();
}

void QRTVizAnimatedTexture::GetSize(int& width, int& height) const
{
    width = _width;
    height = _height;
}

int QRTVizAnimatedTexture::GetbytesPerPixel() const
{
    return _format <= QRTPixelsRGBA ? _format + 1 : _format == QRTPixelsBilevel ? 0 : QRTPixelImage::GetbytesPerPixel();
}

int QRTVizAnimatedTexture::GetBitsPerPixel() const
{
    return _format <= QRTPixelsRGBA      ? 8 * (_format + 1)
           : _format == QRTPixelsBilevel ? 1
                                         : QRTPixelImage::GetBitsPerPixel();
}

QRTTexturePixelImage* QRTVizAnimatedTexture::GetFrame(unsigned i) const
{
    return i < static_cast<unsigned>(_frames.Size()) ? _frames[static_cast<int>(i)] : nullptr;
}

QRTPixelImage* QRTVizAnimatedTexture::FitToSize(const QRTPixelImage& frame) const
{
    int width, height;
    frame.GetSize(width, height);
    if (width == _width && height == _height)
        return nullptr;
    // Rows count from the bottom, so starting at 0, 0 cuts off what is too much at the right and
    // at the top.
    QRTPixelImage* const part = frame.CreateSubImage(0, 0, std::min(width, _width), std::min(height, _height));
    if (!part || (width >= _width && height >= _height))
        return part;
    auto* const fitted = new QRTPixelImage(_width, _height, frame.GetFormat());
    // In a texture of 100 x 80, a picture of 60 x 50 goes to row 80 - 50 = 30 and so touches the
    // top.
    fitted->InsertPixelImage(0, std::max(_height - height, 0), part, 0);
    part->Release();
    return fitted;
}

void QRTVizAnimatedTexture::AddFrame(QRTTexturePixelImage* frame)
{
    if (!frame)
        return;
    // Comes first so that LetGo below can end a picture that nobody else holds. A picture that
    // fits is kept itself, not copied, so the change of format reaches its other users too.
    frame->AddReference();
    if (QRTPixelImage* const fitted = FitToSize(*frame)) {
        LetGo(frame);
        frame = new QRTTexturePixelImage(*fitted);
        frame->AddReference();
        fitted->Release();
    }
    frame->ChangeFormat(_format);
    _frames.Append(frame);
}

int QRTVizAnimatedTexture::ChangeFormat(QRTPixelImageFormat format)
{
    if (format == _format)
        return 0;
    // Works on copies, since the pictures may be shared with other textures and must stay as they
    // were if one of them fails.
    list<QRTTexturePixelImage> changed;
    int answer = 0;
    for (QRTTexturePixelImage* frame : _frames) {
        auto* const copy = new QRTTexturePixelImage(*frame);
        copy->AddReference();
        changed.Append(copy);
        answer = copy->ChangeFormat(format);
        if (answer != 0)
            break;
    }
    if (answer == 0) {
        _format = format;
        _frames.Swap(changed);
    }
    // After success these are the former pictures, after a failure the copies made so far.
    for (QRTTexturePixelImage* frame : changed)
        LetGo(frame);
    return answer;
}

QRTPixelImage* QRTVizAnimatedTexture::Duplicate(QRTPixelImageFormat format) const
{
    auto* const copy = new QRTVizAnimatedTexture(_width, _height, format);
    copy->_frameDelay = _frameDelay;
    copy->_termDelay = _termDelay;
    copy->_iterationMax = _iterationMax;
    for (QRTTexturePixelImage* frame : _frames)
        copy->AddFrame(new QRTTexturePixelImage(*frame));
    return copy;
}

QRTTexturePixelImage* QRTVizAnimatedTexture::GetPictureAt(std::uint64_t time, std::uint64_t& until)
{
    until = 0;
    const auto count = static_cast<std::uint64_t>(_frames.Size());
    const std::uint64_t delay = ToMilliseconds(_frameDelay), round = count * delay + ToMilliseconds(_termDelay);
    // Returns before the divisions below, which need a delay above 0.
    if (count < 2 || delay == 0)
        return GetFrame(0);
    std::uint64_t start = 0;
    // 0 means not started. The first caller stores its time; a thread that comes second gets the
    // stored time in `start` instead.
    if (_start.compare_exchange_strong(start, time))
        start = time;
    // Another thread may have stored a slightly later time, and the unsigned difference would then
    // wrap.
    const std::uint64_t passed = time > start ? time - start : 0, run = passed / round, inRun = passed % round;
    if (_iterationMax != 0 && run >= _iterationMax)
        return GetFrame(static_cast<unsigned>(count - 1));
    // Three pictures of 100 ms with 50 ms at the end make a round of 350. After 800 ms, run is 2
    // and inRun 100, so picture 1 shows for 100 ms more. At inRun 320 the limit keeps picture 2,
    // with 30 ms left.
    const std::uint64_t shown = std::min(inRun / delay, count - 1);
    const bool isLast = shown == count - 1;
    if (!isLast || run + 1 != _iterationMax)
        until = time + (isLast ? round : (shown + 1) * delay) - inRun;
    return GetFrame(static_cast<unsigned>(shown));
}

// --- Streams -----------------------------------------------------------------------------------------------------------

QRTTexturePixelImage& QRTVizAnimatedTexture::GetFirst()
{
    return _frames.IsEmpty() ? *this : *_frames[0];
}

void QRTVizAnimatedTexture::Stream(QRTStreamer& streamer, int withTag, QRTStreamFormat format)
{
    // Naming the base class avoids the virtual call, which would come back here without end when
    // GetFirst answers the texture itself.
    GetFirst().QRTTexturePixelImage::Stream(streamer, withTag, format);
}

void QRTVizAnimatedTexture::Stream(QRTStreamer& streamer, int withTag)
{
    GetFirst().QRTTexturePixelImage::Stream(streamer, withTag);
}

void QRTVizAnimatedTexture::UnStream(QRTStreamer& streamer)
{
    auto* const picture = new QRTTexturePixelImage(1, 1, QRTPixelsGrey);
    picture->UnStream(streamer);
    list<QRTTexturePixelImage> former;
    former.Swap(_frames);
    for (QRTTexturePixelImage* frame : former)
        LetGo(frame);
    // Size and format are taken over before AddFrame, so that the picture fits and goes into the
    // list as it was read.
    picture->GetSize(_width, _height);
    _format = picture->GetFormat();
    AddFrame(picture);
}

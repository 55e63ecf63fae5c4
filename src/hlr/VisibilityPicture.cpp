/*
 * Draws a view so that primitives can be told by their colours, and keeps the depths, the pixels
 * and the recorded entries. Compute changes the modes and background of the support, lets the
 * culling render record display lists, has Grab draw these and read back the result, then restores
 * the support. The entries point into the display lists, so they are good only until Forget, which
 * each Compute and the destructor call; depths and pixels outlive it.
 */
#include "hlr/VisibilityPicture.h"

#include "hlr/QRTHardHLRCullingRender.h"
#include "images/QRTImageWriters.h"
#include "images/QRTPixelImage.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace QRTInternal {

VisibilityPicture::VisibilityPicture(QRT3DViewpoint* viewpoint)
{
    _viewpoints.AppendIfAbsent(viewpoint);
}

VisibilityPicture::~VisibilityPicture()
{
    Forget();
}

void VisibilityPicture::Forget()
{
    // The entries go first, because ResetDL takes away the lists that they point into.
    _entries = _entriesInFront = {};
    if (_support)
        _support->ResetDL(_viewpoints);
    _support = nullptr;
}

void VisibilityPicture::SetImage(QRTPixelImage& image)
{
    _image = QRTRef(&image);
}

unsigned char* VisibilityPicture::GetPixels() const
{
    return _image ? _image->GetPixelsToModify() : nullptr;
}

void VisibilityPicture::Compute(QRTSupport& support, const Task& task)
{
    Forget();
    if (_viewpoints.IsEmpty())
        return;
    float red, green, blue;
    support.GetBackgroundColor(&red, &green, &blue);
    if (task.grabs)
        support.SetBackgroundColor(0, 0, 0);
    const int viewMode = support.ViewMode(AnyForm);
    support.SetViewMode(task.replacedModes, 0);
    support.SetViewMode(Shading | Edges | (task.showsOutlines ? Outlines : 0), 1);
    if (task.showsEdgesAlone && !task.showsOutlines)
        support.SetViewMode(Shading, 0);
    if (support.SetContext()) {
        // Kept before the culling draws, so that Forget can reset the lists it fills.
        _support = QRTRef(&support);
        QRTHardHLRCullingRender culling(support, task.callbacks, task.grabs, task.look, task.options);
        culling.SetTransparencyMode(task.transparencyMode);
        culling.Draw(_viewpoints, 0, 0);
        if (task.grabs)
            Grab(support, task);
        else
            Forget();
        support.UnsetContext();
    }
    // Cleared first, or the modes set above would stay on beside the former ones. This is reached
    // even when SetContext fails.
    support.SetViewMode(AnyForm, 0);
    support.SetViewMode(viewMode, 1);
    support.SetBackgroundColor(red, green, blue);
}

void VisibilityPicture::Grab(QRTSupport& support, const Task& task)
{
    if (task.onRecorded)
        task.onRecorded();
    support.Clear();
    const std::unique_ptr<QRTDrawRender> render(support.CreateDrawingRender());
    if (!render)
        return;
    if (task.isRefined)
        render->ActivateRefinement(1);
    const int isUnlit = support.IsLightingDisabled();
    support.DisableLighting(0); // colours that aren't those of the view are all that this render shows
    render->DisableLighting(1);
    support.DrawWithRender(*render, _viewpoints);
    support.DisableLighting(isUnlit);
    constexpr int Floats = 6;
    // _depths takes over the memory and later gives it back by std::free; the former depths go
    // now.
    _depths.reset(static_cast<float*>(support.ReadZBuffer(Floats)));
    float exactWidth, exactHeight;
    support.GetWidthAndHeight(exactWidth, exactHeight);
    const int width = static_cast<int>(exactWidth), height = static_cast<int>(exactHeight);
    int formerWidth = 0, formerHeight = 0;
    if (_image)
        _image->GetSize(formerWidth, formerHeight);
    // An image of the right size, such as one from SetImage, is written over; another size brings
    // a new image.
    if (width != formerWidth || height != formerHeight)
        _image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGBA);
    // A failed grab drops the image, so that GetPixels gives null rather than an old picture.
    if (!support.GrabPixelImage(0, 0, width, height, _image.Get(), 1))
        _image = nullptr;
    else if (task.writesFiles)
        WriteFiles(support);

    const list<QRTPooledDisplayList>& displayLists = _viewpoints[0]->GetFilledDisplayList();
    if (displayLists.IsEmpty())
        return;
    // Nothing is copied: the pointers lead into the recorded list. Its 64-bit operands are read as
    // void*, so pointers must have 64 bits.
    const auto getEntries = [&](int stream) {
        const QRTPooledDisplayList& recorded = *displayLists[0];
        return Entries{reinterpret_cast<void**>(const_cast<std::uint64_t*>(recorded.GetList(stream, 0))),
                       reinterpret_cast<int*>(const_cast<std::uint32_t*>(recorded.GetTypes(stream, 0))),
                       recorded.GetNbElem(stream)};
    };
    _entries = getEntries(QRTInDepth);
    // Otherwise these entries stay empty, as Forget left them.
    if (task.callbacks.seven)
        _entriesInFront = getEntries(QRTDefault);
}

/// "zbuffer.tif" and "cbuffer.tif", for who looks for faults.
void VisibilityPicture::WriteFiles(QRTSupport& support) const
{
    const char* const given = QRTGetEnv("QRTTestTemporaryFolder");
    const std::string folder = given ? given : "/tmp";
    constexpr int Bytes = 0;
    if (void* const depths = support.ReadZBuffer(Bytes)) {
        int width, height;
        // Grab comes here only after a successful grab, so _image exists and has the size of the
        // support.
        _image->GetSize(width, height);
        const auto image =
            QRTMake<QRTPixelImage>(width, height, QRTPixelsGrey, static_cast<unsigned char*>(depths), QRTFreePixels);
        image->ChangeFormat(QRTPixelsRGB);
        WriteTIFFPixelImage(image.Get(), (folder + "/zbuffer.tif").c_str(), QRTCodingPlain);
    }
    WriteTIFFPixelImage(_image.Get(), (folder + "/cbuffer.tif").c_str(), QRTCodingPlain);
}

} // namespace QRTInternal

#include "nographics/EmptyTarget.h"
#include "shared/BlockDecoding.h"

#include "support/QRTGraphicWindow.h"
#include "system/QRTRef.h"

// The graphics driver for programs without graphics: views, events, picking and files work, pictures show the background.

using namespace QRTInternal;

RenderMaker*& QRTInternal::GetRenderMaker()
{
    static RenderMaker* maker = nullptr;
    return maker;
}

namespace {

class Window : public EmptyTarget<QRTGraphicWindow>
{
public:
    using EmptyTarget::EmptyTarget;

    void SetPolygonDrawingMode(int) override {}
    void OnAreaDestroyed() override {}
    void Expose() override {}
    void* ReadFrameBuffer(int, int) override
    {
        constexpr std::size_t BytesOfPixel = 4;
        float width, height;
        GetWidthAndHeight(width, height);
        return std::calloc(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), BytesOfPixel);
    }
};

/// Draws into an image, as a driver with graphics does.
class Support : public EmptyTarget<QRTSupport>
{
public:
    Support(const QRTSupport& like, QRTPixelImage& target) : EmptyTarget(like), _target(&target)
    {
        int width, height;
        target.GetSize(width, height);
        SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
    }
    void Draw() override
    {
        QRTSupport::Draw();
        FillWithBackground(*_target);
    }

private:
    QRTRef<QRTPixelImage> _target;
};

} // namespace

extern "C" {

std::int64_t Driver_DrawMenb(std::int32_t)
{
    return 0;
}

std::uint16_t Driver_GetShadowMappingAbilityFlag(std::int32_t)
{
    return 0;
}

/// So that the walk leaves its blocks whole, as in real frames.
std::uint32_t Driver_IsClippingSectionsSupported()
{
    return 1;
}

void Driver_GetMaxPBufferSize(std::int32_t* width, std::int32_t* height)
{
    *width = *height = 0;
}

std::uint16_t Driver_IsOpenGLExtensionPresent(const char*)
{
    return 0;
}

QRTGraphicWindow* Driver_CreateGraphicWindow(std::int32_t width, std::int32_t height)
{
    return new Window(width, height);
}

QRTSupport* Driver_CreateSupport(QRTSupport* like, QRTPixelImage* target, void*, std::int32_t)
{
    return like && target ? new Support(*like, *target) : nullptr;
}

/// For tests: windows and supports draw with these renders from now on. Null: with one that draws nothing.
void Driver_SetRenderMaker(RenderMaker* maker)
{
    GetRenderMaker() = maker;
}

std::int32_t Driver_UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage** plain)
{
    *plain = blocks ? UncompressBlocks(*blocks) : nullptr;
    return *plain ? 1 : 0;
}
}

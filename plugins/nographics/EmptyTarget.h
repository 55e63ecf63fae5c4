/*
 * Answers drawing and reading requests with fixed contents, for a target that has no graphics.
 * Colour reads are filled with the background colour, and depth reads with the largest value, 1.0
 * or 255. Both the window and the support derive from the template, so they share these answers
 * and the hook behind GetRenderMaker.
 */
#pragma once

#include "images/QRTPixelImage.h"
#include "images/QRTTexturePixelImage.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace QRTInternal {

/// Makes the render that targets draw with; null: one that draws nothing.
using RenderMaker = QRTDrawRender*(const QRTSupport&);
RenderMaker*& GetRenderMaker();

/// What a window and a support without one answer alike: the background, and nothing before it.
template <class Base>
class EmptyTarget : public Base
{
public:
    template <class... Arguments>
    explicit EmptyTarget(Arguments&&... arguments) : Base(std::forward<Arguments>(arguments)...)
    {}

    short SetContext() override { return 1; }
    QRTDrawRender* CreateDrawingRender() override
    {
        // Read anew at each call, so a changed maker only affects renders created afterwards.
        RenderMaker* const make = GetRenderMaker();
        return make ? make(*this) : Base::CreateDrawingRender();
    }
    // Mode 6 gives floats and mode 0 gives bytes; other modes give null, as does a failed
    // allocation. The memory comes from malloc and is not kept here, so the caller has to free it.
    void* ReadZBuffer(int mode) override
    {
        constexpr int Floats = 6, Bytes = 0;
        float width, height;
        this->GetWidthAndHeight(width, height);
        const auto count = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
        if (mode == Floats) {
            auto* const depths = static_cast<float*>(std::malloc(count * sizeof(float)));
            if (depths)
                std::fill_n(depths, count, 1.f);
            return depths;
        }
        auto* const depths = mode == Bytes ? static_cast<unsigned char*>(std::malloc(count)) : nullptr;
        if (depths)
            std::fill_n(depths, count, 255);
        return depths;
    }
    QRTPixelImage* GrabPixelImage(int, int, int width, int height, QRTPixelImage* into, int flag) override
    {
        int w = 0, h = 0;
        if (into)
            into->GetSize(w, h);
        // An image of another size or format is left untouched and a new one is returned, so
        // callers must go on with the result. A reused image keeps its format, whatever the flag
        // says.
        const bool fits = into && w == width && h == height &&
                          (into->GetFormat() == QRTPixelsRGB || into->GetFormat() == QRTPixelsRGBA);
        QRTPixelImage* const image =
            fits ? into : new QRTPixelImage(width, height, flag == 1 ? QRTPixelsRGBA : QRTPixelsRGB);
        FillWithBackground(*image);
        return image;
    }
    QRTPixelImage* GrabPixelZImage(int, int, int width, int height, QRTTexturePixelImage*, int) override
    {
        auto* const image = new QRTPixelImage(width, height, QRTPixelsGrey);
        if (unsigned char* const depths = image->GetPixelsToModify())
            std::fill_n(depths, std::size_t(width) * height, 255);
        return image;
    }

protected:
    void FillWithBackground(QRTPixelImage& image) const
    {
        float colour[3];
        this->GetBackgroundColor(&colour[0], &colour[1], &colour[2]);
        int width, height;
        image.GetSize(width, height);
        const int size = image.GetbytesPerPixel();
        unsigned char* pixel = image.GetPixelsToModify();
        // Formats with fewer than three bytes per pixel stay as they are.
        if (!pixel || size < 3)
            return;
        for (std::size_t i = 0; i < std::size_t(width) * height; ++i, pixel += size) {
            // Adding a half rounds to the nearest: 0.5 becomes 127.5 + 0.5 = 128.
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = static_cast<unsigned char>(std::clamp(colour[channel], 0.f, 1.f) * 255 + 0.5f);
            if (size == 4)
                pixel[3] = 0;
        }
    }
};

} // namespace QRTInternal

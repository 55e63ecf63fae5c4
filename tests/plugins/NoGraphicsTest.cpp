/*
 * Checks a driver that needs no graphics, through functions looked up by name in its library. One
 * test lets the driver make a support over a pixel image and expects the background in that image,
 * in a grabbed copy and, as the greatest depth, in the depth buffer. The other hands the driver a
 * function that makes renders and counts the streams begun while a view is drawn. That function is
 * set back to null at the end, so that later tests don't get the counting render.
 */
#include "images/QRTPixelImage.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <memory>

// The driver without graphics is the bench for all that draws.

namespace {

template <class Signature>
Signature* Find(const char* entry)
{
    // Nothing checks Signature against the real function, so callers must spell it exactly.
    return reinterpret_cast<Signature*>(QRTGetEntryPoint("QRTVisNoGraphicalAPI.dll", entry).function);
}

class Counter : public QRTDrawRender
{
public:
    using QRTDrawRender::QRTDrawRender;
    // The base class isn't called, so streams are counted instead of drawn.
    void BeginDrawDL(QRTVizElementType) override { ++streams; }
    static inline int streams = 0;
};

} // namespace

TEST(NoGraphics, PicturesShowTheBackground)
{
    QRTSupport like(8, 8, nullptr);
    like.SetBackgroundColor(1, 0, 0.2f);
    const auto target = QRTMake<QRTPixelImage>(8, 4, QRTPixelsRGBA);
    const auto create = Find<QRTSupport*(QRTSupport*, QRTPixelImage*, void*, std::int32_t)>("Driver_CreateSupport");
    ASSERT_TRUE(create);
    const auto support = QRTRef<QRTSupport>::Take(create(&like, target.Get(), nullptr, 0));
    EXPECT_EQ(support->SetContext(), 1);
    support->Draw();
    // Pixel 31 of 8 by 4, four bytes each: byte 124.
    const unsigned char* const last = target->GetPixelsToRead() + 4 * (8 * 4 - 1);
    EXPECT_EQ(last[0], 255);
    EXPECT_EQ(last[1], 0);
    // 0.2 of 255.
    EXPECT_EQ(last[2], 51);
    EXPECT_EQ(last[3], 0);
    const auto grabbed = QRTRef<QRTPixelImage>::Take(support->GrabPixelImage(0, 0, 3, 3, nullptr, 0));
    EXPECT_EQ(grabbed->GetPixelsToRead()[2], 51);
    auto* const depths = static_cast<float*>(support->ReadZBuffer(6));
    EXPECT_EQ(depths[8 * 4 - 1], 1);
    // The caller owns the depths.
    std::free(depths);
}

TEST(NoGraphics, DrawsWithTheRenderOfATest)
{
    QRTSupport like(8, 8, nullptr);
    const auto target = QRTMake<QRTPixelImage>(8, 8, QRTPixelsRGB);
    const auto setMaker = Find<void(QRTDrawRender * (*)(const QRTSupport&))>("Driver_SetRenderMaker");
    ASSERT_TRUE(setMaker);
    setMaker([](const QRTSupport& support) -> QRTDrawRender* { return new Counter(support); });
    const auto support = QRTRef<QRTSupport>::Take(Find<QRTSupport*(QRTSupport*, QRTPixelImage*, void*, std::int32_t)>(
        "Driver_CreateSupport")(&like, target.Get(), nullptr, 0));
    QRT3DViewpoint view;
    list<QRTViewpoint> views;
    views.Append(&view);
    const std::unique_ptr<QRTDrawRender> render(support->CreateDrawingRender());
    render->Draw(views, 0, 0);
    EXPECT_EQ(Counter::streams, 42);
    setMaker(nullptr);
}

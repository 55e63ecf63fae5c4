/*
 * Draws a body cut open along y = 0 and compares the colour at one point of the cut, seen closely
 * and from afar. A small picture is rendered for each distance, and its middle pixel is read. Both
 * must agree, though the close view leaves most of the body outside.
 */
#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "images/QRTPixelImage.h"
#include "part/solids.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <array>

namespace {

/// In the middle of a picture of what lies within a sphere there.
std::array<unsigned, 3> GetColour(QRT3DRep& scene, const QRTMathPointf& place, float radius)
{
    constexpr int Size = 60;
    QRT3DViewpoint view;
    // The viewpoint lies on the stack, so it needs a reference of its own to outlast those of the
    // supports.
    view.AddRef();
    view.SetMain3DViewpoint(1);
    view.SetProjectionType(QRTParallelProjection);
    view.AddRep(&scene);
    view.Set(place, {0, 1, 0}, {0, 0, 1});
    view.Reframe(Size, Size, 4, 1, {place, radius, 0});
    QRTSupport like(Size, Size, nullptr);
    like.AddViewpoint(&view, 1);
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()))->Draw();
    view.RemoveRep(&scene);
    // Row 30, column 30, three bytes a pixel: offset 3 * 1830 = 5490.
    const unsigned char* const middle = image->GetPixelsToRead() + 3 * (Size / 2 * Size + Size / 2);
    return {middle[0], middle[1], middle[2]};
}

} // namespace

/// Faces out of sight belong to the cut, too.
TEST(CutBodies, AreClosedFromFarAndNear)
{
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddChild(*MakeBody(Turn({{8, 0}, {45, 0}, {45, 40}, {25, 40}, {25, 10}, {8, 10}}), {210, 90, 60}));
    const float point[] = {0, 0, 0}, kept[] = {0, 1, 0};
    const int unused = 0;
    scene->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, kept, &unused)).Get());
    const QRTMathPointf onCut(32, 0, 34);
    EXPECT_EQ(GetColour(*scene, onCut, 5), GetColour(*scene, onCut, 60));
    scene->Destroy();
}

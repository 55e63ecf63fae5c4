/*
 * Draws small figures into an image of 64 by 64 pixels and compares single pixels, depths or
 * counts with what is expected. The fixture makes a support on the image, a parallel view and a
 * render, and works out how long a pixel is in the model, so that tests can place things by
 * pixels. A test draws within Play, which opens and closes a stream, and then asks At, which
 * fetches the picture again if something was drawn since. Band offers one surface in three forms
 * of storage, and the check without room on the card runs in a second process.
 */
#include "Sandbox.h"
#include "SecondProcess.h"
#include "card/QRTDriver.h"
#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisuContext.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTVisColorf.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "primitives3d/QRTVizVoxelGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTCharacterFont.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTScreenFont.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>

// What the library's player asks of the driver's render, straight into an image.

namespace {

constexpr int Size = 64;

struct Colour
{
    int red, green, blue;
    bool operator==(const Colour&) const = default;
    // Lets a failed comparison print the three channels instead of raw bytes.
    friend std::ostream& operator<<(std::ostream& out, const Colour& c)
    {
        return out << c.red << ' ' << c.green << ' ' << c.blue;
    }
};
constexpr Colour Black = {0, 0, 0}, Red = {255, 0, 0}, Green = {0, 255, 0}, Blue = {0, 0, 255};

// Play casts these numbers to QRTVizElementType as they are, so they have to agree with the
// library's own values.
enum Stream {
    Occluders = 1,
    Lights = 2,
    Solids = 3,
    Transparent = 5,
    Edges = 6,
    HiddenEdges = 7,
    OverScene = 10,
    Flat = 46
};

/// A model unit is a pixel, the origin the middle of the picture; z points to the viewer.
class RenderTest : public testing::Test
{
protected:
    RenderTest()
        : image(QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGBA)),
          like(Size, Size, nullptr),
          support(createSupport(&like, image.Get())),
          view(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0), 1, 200,
               QRTParallelProjection, 100)
    {}
    void SetUp() override
    {
        ASSERT_TRUE(support && support->SetContext());
        support->Clear(0x4500, QRTVisColorf(0, 0, 0, 0));
        render.reset(support->CreateDrawingRender());
        render->BeginDraw(view);
        float ratio = support->GetRatioWH(), unit = support->GetMMInSupportUnit();
        QRTMathPoint2Df a, b;
        view.ComputePixelFromModel({0, 0, 0}, a, Size, Size, unit, ratio);
        view.ComputePixelFromModel({1, 0, 0}, b, Size, Size, unit, ratio);
        // One model unit along x gives b.x - a.x pixels, and the inverse is a pixel's length: if
        // the two points land 4 pixels apart, pixel is 0.25.
        pixel = 1 / (b.x - a.x);
    }
    void TearDown() override
    {
        // The render goes while its context is still current, and the support that made it goes
        // last.
        render.reset();
        support->UnsetContext();
        support->Release();
    }

    // Fills a square of two triangles, both counterclockwise as the viewer sees them. x, y and
    // size are in pixels, but z is in model units. The render may be a nested one from PushMatrix;
    // the cast needs it to be a QRTDrawRender.
    void Draw(QRTRender& with, Colour colour, float x, float y, float size, float z)
    {
        static_cast<QRTDrawRender&>(with).SetColor(colour.red / 255.f, colour.green / 255.f, colour.blue / 255.f, 1);
        const float s = pixel;
        float a[] = {x * s, y * s, z}, b[] = {(x + size) * s, y * s, z}, c[] = {x * s, (y + size) * s, z},
              d[] = {(x + size) * s, (y + size) * s, z};
        with.ImmediateDrawTriangle(a, b, c);
        with.ImmediateDrawTriangle(c, b, d);
    }
    // The half pixel puts the line through the middle of row y. On the border between two rows it
    // could fall into either of them.
    void Line(Colour colour, float x0, float x1, float y, float z)
    {
        render->SetColor(colour.red / 255.f, colour.green / 255.f, colour.blue / 255.f, 1);
        const float points[] = {x0 * pixel, (y + 0.5f) * pixel, z, x1 * pixel, (y + 0.5f) * pixel, z};
        render->ImmediateDraw3DLine(points, 2, 1, QRTTessOrdinary);
    }
    // Whatever is drawn in here marks the picture as outdated, so that the next At fetches it.
    // Changes made outside of Play have to set isDrawn themselves.
    template <class Content>
    void Play(Stream stream, Content content)
    {
        render->BeginDrawDL(static_cast<QRTVizElementType>(stream));
        content();
        render->EndDrawDL(static_cast<QRTVizElementType>(stream));
        isDrawn = true;
    }
    Colour At(int x, int y) ///< from the middle, upwards
    {
        // Fetching the picture is needed once after drawing; the many calls of CountLit then read
        // the same copy.
        if (isDrawn)
            support->GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
        isDrawn = false;
        // Four bytes a pixel, lowest row first, with x and y from -32 to 31. At(2, 3) is column 34
        // of row 35 and so begins at byte 4 * (35 * 64 + 34) = 9096.
        const unsigned char* p = image->GetPixelsToRead() + 4 * ((y + Size / 2) * Size + x + Size / 2);
        return {p[0], p[1], p[2]};
    }

    // Counts the pixels that aren't pure black, however dark they are, so it also works with
    // lighting on.
    int CountLit()
    {
        int lit = 0;
        for (int y = -Size / 2; y < Size / 2; ++y)
            for (int x = -Size / 2; x < Size / 2; ++x)
                lit += At(x, y) != Black;
        return lit;
    }

    QRTRef<QRTPixelImage> image;
    // This and image stand before support because members are made in the order of their
    // declaration, and createSupport gets both.
    QRTSupport like;
    QRTSupport* support;
    QRT3DViewpoint view;
    std::unique_ptr<QRTDrawRender> render;
    float pixel = 1; ///< its length in the model
    // True from the start, so that the first At fetches a picture even if nothing was drawn.
    bool isDrawn = true;
};

} // namespace

TEST_F(RenderTest, ATriangleLandsWhereItBelongs)
{
    render->DisableLighting(1);
    render->BeginDraw(view);
    // The square covers columns 2 to 11 and rows 3 to 12. The first two spots are opposite corners
    // within it, the other three lie just one pixel outside.
    Play(Solids, [&] { Draw(*render, Red, 2, 3, 10, 0); });
    EXPECT_EQ(At(2, 3), Red);
    EXPECT_EQ(At(11, 12), Red);
    EXPECT_EQ(At(1, 3), Black);
    EXPECT_EQ(At(2, 2), Black);
    EXPECT_EQ(At(12, 12), Black);
}

TEST_F(RenderTest, MatricesNest)
{
    render->DisableLighting(1);
    render->BeginDraw(view);
    const auto move = [&](float x, float y) { return QRT4x4Matrix(QRTMathVectorf(x * pixel, y * pixel, 0)); };
    // The vectors are where the axes go: x becomes y, and y becomes -x.
    const QRT4x4Matrix turn(QRTMathVectorf(0, 1, 0), QRTMathVectorf(-1, 0, 0), QRTMathVectorf(0, 0, 1),
                            QRTMathVectorf(0, 0, 0));
    Play(Solids, [&] {
        // Each PushMatrix gives a render whose matrix is applied within that of its parent. It is
        // popped from the render that pushed it, the innermost first.
        QRTRender* const a = render->PushMatrix(move(10, 0));
        QRTRender* const b = a->PushMatrix(turn);
        QRTRender* const c = b->PushMatrix(move(5, 2));
        // In b this square spans x 5 to 9 and y 2 to 6. The turn makes that x -6 to -2 and y 5 to
        // 9, and the shift of a makes x 4 to 8. So columns 4 to 7 of rows 5 to 8 are red, and
        // column 8 is not.
        Draw(*c, Red, 0, 0, 4, 0);
        b->PopMatrix(c);
        // Without the inner shift the turned square covers columns 8 and 9 of rows 0 and 1. Were
        // c's matrix still in force, it would lie elsewhere.
        Draw(*b, Green, 0, 0, 2, 0);
        a->PopMatrix(b);
        Draw(*a, Blue, 0, 0, 1, 1);
        render->PopMatrix(a);
        Draw(*render, Blue, -5, 0, 1, 0);
    });
    // turned by 90 degrees: (x, y) becomes (-y, x)
    EXPECT_EQ(At(10 - 2 - 1, 5), Red);
    EXPECT_EQ(At(10 - 2 - 4, 8), Red);
    EXPECT_EQ(At(10 - 2, 5), Black);
    EXPECT_EQ(At(9, 1), Green);
    EXPECT_EQ(At(10, 0), Blue);
    EXPECT_EQ(At(-5, 0), Blue);
}

TEST_F(RenderTest, SurfacesAreLitFromTheEyeAlsoInAMirror)
{
    // Mirroring turns the triangles' sense of rotation round. If the lighting took that for their
    // back, the left square would differ from the right one.
    const QRT4x4Matrix mirror(QRTMathVectorf(-1, 0, 0), QRTMathVectorf(0, 1, 0), QRTMathVectorf(0, 0, 1),
                              QRTMathVectorf(0, 0, 0));
    Play(Solids, [&] {
        Draw(*render, Red, 2, 0, 10, 0);
        QRTRender* const mirrored = render->PushMatrix(mirror);
        Draw(*mirrored, Red, 2, 0, 10, 0);
        render->PopMatrix(mirrored);
    });
    EXPECT_GT(At(5, 5).red, 100);
    // Column 5 reaches from 5 to 6, and its mirror image from -6 to -5, which is column -6.
    EXPECT_EQ(At(5, 5), At(-6, 5));
}

TEST_F(RenderTest, StreamsDecideWhatWins)
{
    // Without lighting the colours come out exactly as set, so they can be compared for equality.
    render->DisableLighting(1);
    render->BeginDraw(view);
    Play(Solids, [&] { Draw(*render, Red, 0, 0, 20, 0); });
    // The face lies at z = 0 and the eye at z = 100, so a line at -5 is behind the face and one at
    // 5 in front of it. The stream alone decides whether that matters.
    struct Case
    {
        const char* what;
        Stream stream;
        float z;
        Colour expected;
    } cases[] = {
        {"an edge on its face", Edges, 0, Green},
        {"an edge behind a face", Edges, -5, Red},
        {"a hidden edge behind a face", HiddenEdges, -5, Green},
        {"a hidden edge that isn't hidden", HiddenEdges, 5, Red},
        {"over the scene, though behind it", OverScene, -5, Green},
    };
    int y = 1;
    for (const Case& c : cases) {
        Play(c.stream, [&] { Line(Green, 0, 20, static_cast<float>(y), c.z); });
        EXPECT_EQ(At(10, y), c.expected) << c.what;
        // The earlier lines stay in the picture, so each case gets a row of its own, with a free
        // one between: 1, 3, 5, 7 and 9.
        y += 2;
    }
}

TEST_F(RenderTest, LightsShineWhereTheyPoint)
{
    // Starts from an empty picture each time, as otherwise the square of the call before would
    // still be there. The light has to be played before the surface that it shines on.
    const auto get = [&](const QRT3DLightSourceGP& light, int x) {
        support->Clear(0x4500, QRTVisColorf(0, 0, 0, 0));
        render->BeginDraw(view);
        Play(Lights, [&] { render->DrawLightSource(const_cast<QRT3DLightSourceGP&>(light)); });
        Play(Solids, [&] { Draw(*render, Red, -20, -20, 40, 0); });
        return int{At(x, 0).red};
    };
    const QRTMathDirectionf up(0, 0, 1), down(0, 0, -1);
    const QRTMathPointf above(0, 0, 10 * pixel);
    // The square faces the viewer, towards +z. A directional light needs the vector up to light
    // it, so that vector points to where the light comes from; with down the square gets its
    // darkest value, the measure for the others.
    const int dark = get({QRTDirectionalLight, QRTLightOfScene, {}, down, 180, 0, 1, 0, 0}, 0);
    EXPECT_GT(get({QRTDirectionalLight, QRTLightOfScene, {}, up, 180, 0, 1, 0, 0}, 0), dark + 50);
    EXPECT_GT(get({QRTDirectionalLight, QRTLightOfEye, {}, up, 180, 0, 1, 0, 0}, 0), dark + 50);

    // Here the vector is the way the light goes: down from 10 pixels above the square. The spot at
    // x = 15 is seen at atan(15 / 10), about 56 degrees from the axis, and so beyond the 30 of the
    // cone.
    const QRT3DLightSourceGP spot(QRTSpotLight, QRTLightOfScene, above, down, 30, 0, 1, 0, 0);
    EXPECT_GT(get(spot, 0), dark + 50);
    EXPECT_EQ(get(spot, 15), dark) << "outside of the cone";
    // The two differ just in the 1 and the 4, and the larger number has to give less light. With
    // 180 there is no cone, so x = 15 is lit as well.
    const QRT3DLightSourceGP point(QRTPointLight, QRTLightOfScene, above, down, 180, 0, 1, 0, 0),
        weak(QRTPointLight, QRTLightOfScene, above, down, 180, 0, 4, 0, 0);
    EXPECT_GT(get(point, 15), dark + 20);
    EXPECT_LT(get(weak, 0), get(point, 0));
}

TEST_F(RenderTest, TransparentSurfacesShowWhatLiesBehind)
{
    render->DisableLighting(1);
    render->BeginDraw(view);
    Play(Solids, [&] { Draw(*render, Red, 0, 0, 20, 0); });
    Play(Transparent, [&] {
        // The triangle reaches 20 pixels along both axes, so (3, 3) is well inside. It is in front
        // of the red square and must come after it to be mixed with it.
        const float a[] = {0, 0, 5}, b[] = {20 * pixel, 0, 5}, c[] = {0, 20 * pixel, 5};
        render->SetColor(0, 1, 0, 0.5f);
        render->ImmediateDrawTriangle(const_cast<float*>(a), const_cast<float*>(b), const_cast<float*>(c));
    });
    // Half of each colour remains: 255 * 0.5 = 127.5, which may be rounded either way.
    EXPECT_NEAR(At(3, 3).red, 127, 1);
    EXPECT_NEAR(At(3, 3).green, 128, 1);
    // The fourth byte of the same pixel: mixing must not make the picture itself translucent.
    EXPECT_EQ(image->GetPixelsToRead()[4 * ((3 + Size / 2) * Size + 3 + Size / 2) + 3], 255);
}

TEST_F(RenderTest, WhatIsNotKeptIsGoneAfterRestoring)
{
    render->DisableLighting(1);
    render->BeginDraw(view);
    Play(Solids, [&] { Draw(*render, Red, 0, 0, 20, 0); });
    support->SaveRenderBuffer();
    Play(Edges, [&] { Line(Green, 0, 20, 5, 5); });
    EXPECT_EQ(At(10, 5), Green);
    support->RestoreRenderBuffer();
    // Restoring changes the picture without Play, and At would otherwise return its old copy with
    // the green line.
    isDrawn = true;
    EXPECT_EQ(At(10, 5), Red);
}

TEST_F(RenderTest, DepthsAreReadLowestRowFirst)
{
    Play(Solids, [&] { Draw(*render, Red, 0, 0, 10, 50); });
    // The buffer is handed over to the caller, who frees it with std::free.
    const auto depths = static_cast<float*>(support->ReadZBuffer(6));
    ASSERT_TRUE(depths);
    // The square begins in row 32. Row 31, just below its corner, still has the cleared depth 1,
    // while row 32 holds a near one, as z = 50 is halfway to the eye. If the highest row came
    // first, the two would not fit.
    EXPECT_EQ(depths[(Size / 2 - 1) * Size + Size / 2], 1);
    EXPECT_LT(depths[Size / 2 * Size + Size / 2], 0.5f);
    std::free(depths);
    // The section begins one pixel left of and below the picture. Its first byte is therefore
    // outside and counts as farthest, 255, and the model's origin moves from (32, 32) to (33, 33).
    // There is one byte for each pixel.
    const auto grey = QRTRef<QRTPixelImage>::Take(support->GrabPixelZImage(-1, -1, Size, Size, nullptr, 0));
    ASSERT_TRUE(grey);
    EXPECT_EQ(grey->GetPixelsToRead()[0], 255);
    EXPECT_LE(grey->GetPixelsToRead()[(Size / 2 + 1) * Size + Size / 2 + 1], 254);
}

/// A cell tells how far one sees through it: not as far as its nearest pixel, but as its farthest.
TEST_F(RenderTest, WhatCoversOthersIsKnownToTheCulling)
{
    render->BeginDraw(view);
    // The lower left quarter is covered by something near, and 17 pixels from the middle to the
    // upper right by something farther away. The other two quarters stay empty.
    Play(Occluders, [&] {
        Draw(*render, Red, -32, -32, 32, 50);
        Draw(*render, Red, 0, 0, 17, 0);
    });
    float* maps[5];
    support->GetOcclusionMaps(&maps[0], &maps[1], &maps[2], &maps[3], &maps[4]);
    // Map 0 has 128 cells in a row, and each following map half as many. The picture has 64
    // pixels, so a cell of map 1 is one pixel and a cell of map 4 is 8 by 8 pixels.
    const auto at = [&](int map, int x, int y) { return maps[map][(128 >> map) * y + x]; };
    const auto depths = static_cast<float*>(support->ReadZBuffer(6));
    // The first value is in the near square's corner, the second in row 32, column 32, the first
    // pixel of the far square.
    const float near = depths[0], far = depths[Size / 2 * (Size + 1)];
    std::free(depths);
    EXPECT_TRUE(near < far && far < 1);
    for (int map = 0; map < 5; ++map) {
        // The cells around the middle belong to four different quarters, which shows at every size
        // whether a map is shifted or mixes neighbours.
        const int half = 64 >> map;
        EXPECT_FLOAT_EQ(at(map, 0, 0), near) << map;
        EXPECT_FLOAT_EQ(at(map, half - 1, half - 1), near) << map;
        EXPECT_FLOAT_EQ(at(map, half, half), far) << map;
        EXPECT_EQ(at(map, half - 1, half), 1) << map;
    }
    // In map 1 this cell is pixel column 48, the 17th and last of the far square. In map 2 the
    // cell covers columns 48 and 49, of which the second is empty, so the farthest depth, 1,
    // counts.
    EXPECT_FLOAT_EQ(at(1, 32 + 16, 32), far);
    EXPECT_EQ(at(2, 16 + 8, 16), 1) << "a part of it is free";
}

/// A light with a cone sees nothing beside it.
TEST_F(RenderTest, SpotsSeeTheirCone)
{
    QRT4x4Matrix projection;
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(45);
    view.ComputeProjectionMatrix(Size, Size, 1, projection);
    support->DrawSpot(22.5f, 1, projection);
    const auto depths = static_cast<float*>(support->ReadZBuffer(6));
    // The cone leaves the cleared depth 1 as it is; beside it something nearer has been written.
    const auto isLit = [&](int x) { return depths[Size / 2 * Size + Size / 2 + x] == 1; };
    // 0.3927 is 22.5 degrees in radians. The tangent is scaled by the projection and by half the
    // picture: with a first matrix element of 1 that is 32 * 0.414 = 13.25, cut to 13. The checks
    // below leave a pixel or two at the rim for rounding.
    const int radius = static_cast<int>(Size / 2 * std::tan(0.3927f) * projection.GetMatrix()[0]);
    EXPECT_TRUE(2 < radius && radius < Size / 2 - 2) << radius;
    EXPECT_TRUE(isLit(0) && isLit(radius - 2) && isLit(-radius + 1));
    EXPECT_FALSE(isLit(radius + 1) || isLit(-radius - 2));
    std::free(depths);
}

TEST_F(RenderTest, ScissorsAndPlanesCut)
{
    render->DisableLighting(1);
    render->BeginDraw(view);
    const float s = pixel;
    Play(Solids, [&] {
        // After the leading -3 come the x and y of three corners: (0, 0), (10, 0) and (0, 10) in
        // pixels. (8, 8) is inside the red square but beyond the slanted side.
        float triangle[] = {-3, 0, 0, 10 * s, 0, 0, 10 * s};
        render->DrawScissor(triangle, QRTGraphicAttributeSet());
        Draw(*render, Red, -10, -10, 30, 0);
        render->EndDrawScissor();

        // The planes are handed over as plain floats, although the first four bytes are an
        // integer. The order and the sizes of these members are therefore part of the call.
        struct
        {
            int count = 1;
            float points[18] = {}, normals[18] = {-1, 0, 0};
            int rest[12] = {};
        } planes;
        // The one plane stands at x = -15 with its normal to the left, and what lies on that side
        // is kept: the green square shows at -20 and not at -10.
        planes.points[0] = -15 * s;
        render->DrawClippingPlanes(reinterpret_cast<float*>(&planes));
        Draw(*render, Green, -30, 0, 30, -1);
        // Blue would be in front of green, yet neither of the two spots may show it: drawing in
        // the second pass leaves no colour there.
        render->DrawClippingPlanesPass2(reinterpret_cast<float*>(&planes));
        Draw(*render, Blue, -30, 0, 30, 5);
        render->EndDrawClippingPlanes(reinterpret_cast<float*>(&planes));
    });
    EXPECT_EQ(At(1, 1), Red);
    EXPECT_EQ(At(8, 8), Black);
    EXPECT_EQ(At(-2, 1), Black);
    EXPECT_EQ(At(-20, 5), Green);
    EXPECT_EQ(At(-10, 5), Black);

    // Passes cut by planes of the context: they stand in the scene.
    QRTVisuStateMachine& state = *support->GetVisuContext()->GetStateMachine();
    int plane;
    ASSERT_TRUE(state.GetClippingID(plane));
    // A point is kept where 2y + 40 pixels isn't negative, so from y = -20 upwards. The middle of
    // row -19 gives 2 * -18.5 + 40 = 3, that of row -22 gives -3.
    const double above[] = {0, 2, 0, 40 * s};
    state.SetClippingPlane(plane, above);
    state.SetClippingTest(plane, 1);
    Play(Solids, [&] { Draw(*render, Blue, 10, -30, 15, 0); });
    // Once given back, the plane must no longer cut: the next square shows in row -22, too.
    state.ReleaseClippingID(plane);
    Play(Solids, [&] { Draw(*render, Blue, -20, -30, 15, 0); });
    EXPECT_EQ(At(12, -19), Blue);
    EXPECT_EQ(At(12, -22), Black);
    EXPECT_EQ(At(-12, -22), Blue);
}

/// In pixels from the upper left corner, y downwards.
TEST_F(RenderTest, VoxelsAreDots)
{
    QRTVizPtrList<_QRTVizVoxelLevel> levels;
    // Two bits are set in 0x41, and two dots are expected, in opposite corners; the other corner
    // and the middle stay empty.
    levels.Append(new _QRTVizVoxelLevel{.count = 1, .masks = new std::uint8_t[1]{0x41}});
    QRTVizVoxelGP voxels({0, 0, 0}, 20 * pixel, levels);
    render->SetColor(1, 0, 0, 1);
    Play(Edges, [&] { voxels.ImmediateDraw(*render, &view, nullptr); });
    EXPECT_EQ(At(-10, -10), Red);
    EXPECT_EQ(At(10, 10), Red);
    EXPECT_EQ(At(10, -10), Black);
    EXPECT_EQ(At(0, 0), Black);
}

TEST_F(RenderTest, FlatViewsDrawInOrder)
{
    QRT2DViewpoint flat;
    render->BeginDraw(flat);
    float x, y, unit = support->GetMMInSupportUnit(), ratio = support->GetRatioWH();
    const float width = Size;
    // Takes pixels from the upper left corner, y downwards. Every call overwrites the shared x and
    // y, so the result is copied into an array before the next corner is asked for.
    const auto toModel = [&](float px, float py) {
        flat.ComputeModelFromPixel(px, py, x, y, width, width, unit, ratio);
        return std::array<float, 2>{x, y};
    };
    Play(Flat, [&] {
        const auto square = [&](float left, float top, float size) {
            std::array<float, 8> points;
            int i = 0;
            for (const auto& corner : {toModel(left, top), toModel(left + size, top), toModel(left + size, top + size),
                                       toModel(left, top + size)})
                for (const float value : corner)
                    points[i++] = value;
            return points;
        };
        // The numbers of the points begin with 1 here, not with 0.
        const int type = 6, count = 4, fan[] = {1, 2, 3, 4};
        render->SetColor(1, 0, 0, 1);
        render->ImmediateDraw2DPolygon(square(0, 0, 10).data(), 4, 1, 1, &type, &count, fan, QRTTessOrdinary);
        render->SetColor(0, 1, 0, 1);
        render->ImmediateDraw2DPolygon(square(5, 5, 10).data(), 4, 1, 1, &type, &count, fan, QRTTessOrdinary);
    });
    // The upper left pixel in terms of At. Red covers the first 10 pixels and green 5 to 14, so at
    // 7 both were drawn and the later one wins; 14 is the last green column.
    const int top = Size / 2 - 1, left = -Size / 2;
    EXPECT_EQ(At(left + 2, top - 2), Red);
    EXPECT_EQ(At(left + 7, top - 7), Green);
    EXPECT_EQ(At(left + 14, top - 14), Green);
    EXPECT_EQ(At(left + 15, top - 14), Black);
}

/// The lower left corner of a picture lies on the point, or its middle does.
TEST_F(RenderTest, PicturesAreCopiedPixelForPixel)
{
    auto picture = QRTMake<QRTPixelImage>(4, 4, QRTPixelsRGB);
    // The bytes go from 0 to 47 * 5 = 235, so none overflows and no two pixels are alike.
    for (int i = 0; i < 48; ++i)
        picture->GetPixelsToModify()[i] = static_cast<unsigned char>(i * 5);
    Play(OverScene, [&] {
        // A fifth of a pixel off the grid must neither shift nor blur the picture.
        const float point[] = {0.2f * pixel, 0, 0};
        render->ImmediateDraw3DImagePixel(point, picture.Get(), 10, 5, 0);
    });
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4; ++x) {
            // The middle of the picture lies at the offset (10, 5), so its corner is at (10 - 2, 5
            // - 2) = (8, 3). Pixel (x, y) starts at byte 3 * (4y + x), whose value is five times
            // that.
            const int first = (4 * y + x) * 15;
            EXPECT_EQ(At(x + 8, y + 3), (Colour{first, first + 5, first + 10})) << x << ' ' << y;
        }
    EXPECT_EQ(At(12, 3), Black);
}

TEST_F(RenderTest, TextsStandUprightAtTheirAnchor)
{
    // This holds for all fonts until it is reset at the end of the test.
    QRTScreenFont::UseFixedFigures(true); // letters are boxes
    int width, height, descent;
    const QRTUnicodeString text("ab");
    support->GetCharacterFont()->GetStringSize(text, &width, &height, &descent, 0);

    struct Case
    {
        const char* what;
        QRTAnchorPoint anchor;
        int left, bottom; ///< of the text's rectangle
    } cases[] = {
        {"lower left", QRTAnchorBottomLeft, 0, 0},
        {"middle of the base line", QRTAnchorBase, -width / 2, -descent},
        {"upper right", QRTAnchorTopRight, -width, -height},
    };
    const float point[] = {0, 0, 0};
    for (const Case& c : cases) {
        support->Clear(0x4500, QRTVisColorf(0, 0, 0, 0));
        render->SetColor(1, 0, 0, 1);
        Play(OverScene, [&] { render->ImmediateDraw3DAnnotationText(point, text, c.anchor, 0, 0); });
        // The limits start the wrong way round. If no red pixel is found, right - left is -128 and
        // the check of the width fails.
        int left = Size, right = -Size, bottom = Size, top = -Size;
        for (int y = -Size / 2; y < Size / 2; ++y)
            for (int x = -Size / 2; x < Size / 2; ++x)
                if (At(x, y) == Red) {
                    left = std::min(left, x);
                    right = std::max(right, x + 1);
                    bottom = std::min(bottom, y);
                    top = std::max(top, y + 1);
                }
        EXPECT_GE(left, c.left) << c.what;
        EXPECT_LE(right, c.left + width) << c.what;
        EXPECT_GT(right - left, width / 2) << c.what;
        // The letters stand on the base line, which is descent above the lower edge of the
        // rectangle. For the anchor on the base line that is -descent + descent = 0.
        EXPECT_EQ(bottom, c.bottom + descent) << c.what;
        EXPECT_LE(top, c.bottom + height) << c.what;
    }
    QRTScreenFont::UseFixedFigures(false);
}

namespace {

/// Two rows of four points, as triangles, as a strip and as fans.
struct Band
{
    explicit Band(float pixel)
    {
        // Points 0 to 3 are the lower row at x = 0, 6, 12 and 18 pixels, 4 to 7 the upper one 10
        // pixels higher.
        for (const float y : {0.f, 10.f})
            for (int x = 0; x < 4; ++x)
                places.insert(places.end(), {static_cast<float>(x) * 6 * pixel, y * pixel, 0});
        points = new QRTVizOptimizedVertexBuffer(8, 0, places.data(), nullptr, nullptr, 0, nullptr, nullptr);
    }
    ~Band() { points->Release(); }

    QRTViz3DFace AsTriangles() const
    {
        // Plain numbers of points, three for each of six triangles; 0, 1, 4 and 4, 1, 5 make the
        // first square.
        const std::vector<std::uint8_t> numbers = {0, 1, 4, 4, 1, 5, 1, 2, 5, 5, 2, 6, 2, 3, 6, 6, 3, 7};
        return {numbers.data(), 6, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, 1};
    }
    QRTViz3DFace AsStrip() const
    {
        // Positions in the array of coordinates, thus three times the point's number: 0, 12, 3, 15
        // are the points 0, 4, 1 and 5.
        const std::uint32_t places[] = {0, 12, 3, 15, 6, 18, 9, 21};
        const unsigned length = 8;
        return {nullptr, 0, places, 1, &length, nullptr, 0, nullptr, nullptr};
    }
    QRTViz3DFace AsFans() const
    {
        // Again three times the numbers, with four to a fan: 0, 3, 15, 12 goes round the first
        // square by the points 0, 1, 5 and 4.
        const std::uint16_t places[] = {0, 3, 15, 12, 3, 6, 18, 15, 6, 9, 21, 18};
        const unsigned lengths[] = {4, 4, 4};
        return {nullptr, 0, nullptr, 0, nullptr, places, 3, lengths, 1, nullptr, 0};
    }

    std::vector<float> places;
    QRTVizVertexBuffer* points;
};

} // namespace

TEST_F(RenderTest, FacesLookAlikeHoweverTheyAreKept)
{
    const Band band(pixel);
    const auto draw = [&](QRTViz3DFace face) {
        support->Clear(0x4500, QRTVisColorf(0, 0, 0, 0));
        render->SetColor(1, 0, 0, 1);
        Play(Solids, [&] {
            render->SetCurrentVertexBuffer(band.points);
            render->DrawQRTViz3DFace(&face);
        });
        return CountLit();
    };
    // The band is 18 pixels wide and 10 high. A triangle that is missing or misplaced would change
    // the count.
    EXPECT_EQ(draw(band.AsTriangles()), 180);
    EXPECT_EQ(draw(band.AsStrip()), 180);
    EXPECT_EQ(draw(band.AsFans()), 180);

    // The lower row of points, in threefold numbers. They refer to the vertex buffer that the last
    // draw has left as the current one.
    const std::uint8_t places[] = {0, 3, 6, 9};
    QRTViz3DEdge edge(places, 4, 0, 0, 1, 1, 0);
    Play(Edges, [&] {
        render->SetColor(0, 1, 0, 1);
        render->DrawQRTViz3DEdge(&edge);
    });
    EXPECT_TRUE(At(9, 0) == Green || At(9, -1) == Green) << "it lies between two rows";
}

/// It may be given up anywhere, and goes when the next frame begins.
TEST_F(RenderTest, WhatNobodyNeedsLeavesTheCard)
{
    QRTVisGPUStorageManager& manager = *support->GetVisuContext()->GetGPUStorageManager();
    constexpr unsigned Points = 1;
    // Drawing no view at all begins a new frame, in which buffers that nobody needs are dropped.
    // Only then are they counted.
    const auto count = [&] {
        list<QRTViewpoint> none;
        render->Draw(none, 0, 0);
        std::uint32_t buffers;
        manager.GetNbVBO(&buffers, Points);
        return buffers;
    };
    const std::uint32_t before = count();
    const auto draw = [&](const Band& band) {
        render->BeginDraw(view);
        QRTViz3DFace face = band.AsTriangles();
        Play(Solids, [&] {
            render->SetCurrentVertexBuffer(band.points);
            render->DrawQRTViz3DFace(&face);
        });
        // The render must not hold on to the buffer, or it would still be in use after the band is
        // gone.
        render->SetCurrentVertexBuffer(nullptr);
    };
    {
        const Band band(pixel);
        draw(band);
        EXPECT_EQ(count(), before + 1);
        manager.SetResetFlag(1); // all of it is packed anew
        EXPECT_EQ(count(), 0u);
        draw(band);
        EXPECT_EQ(count(), 1u);
    }
    EXPECT_EQ(count(), 0u);
}

/// Without room on the card all goes along with each picture. The account counts only when this is asked at the start.
static const SecondProcess poor("poor", [] {
    QRTSupport like(Size, Size, nullptr);
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    ASSERT_TRUE(support && support->SetContext());
    QRT3DViewpoint view;
    const Band band(0.1f);
    QRTViz3DFace face = band.AsTriangles();
    QRTVisGPUStorageManager& manager = *support->GetVisuContext()->GetGPUStorageManager();
    std::vector<unsigned char> pictures[2];
    // The first round draws from the card's memory. At its end everything is dropped there and the
    // account of free memory is emptied, so that the second one has to do without and must still
    // give the same picture.
    for (std::vector<unsigned char>& picture : pictures) {
        support->Clear();
        const std::unique_ptr<QRTDrawRender> render(support->CreateDrawingRender());
        render->BeginDraw(view);
        render->BeginDrawDL(static_cast<QRTVizElementType>(Solids));
        render->SetCurrentVertexBuffer(band.points);
        render->DrawQRTViz3DFace(&face);
        render->EndDrawDL(static_cast<QRTVizElementType>(Solids));
        support->GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
        picture.assign(image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3);

        std::uint32_t used;
        manager.GetMemoryUsed(&used, 1);
        // True for the first element only: the first picture takes memory on the card, the second
        // none.
        EXPECT_EQ(used, &picture == pictures ? 256u : 0u);
        manager.DestroyAllStorages();
        manager.DecreaseMemFree(1e12f);
    }
    EXPECT_EQ(pictures[0], pictures[1]);
    support->UnsetContext();
});
TEST(Memory, WithoutRoomOnTheCardThePictureStays)
{
    Sandbox sandbox;
    // Has to be set before Run starts the other process.
    sandbox.Set("QRTVBOInShared", "0");
    EXPECT_EQ(poor.Run(), 0);
}

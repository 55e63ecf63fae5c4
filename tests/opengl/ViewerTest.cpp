/*
 * Draws small scenes into a viewer window of 320 by 240 pixels and judges by the bytes of grabbed
 * pictures, by clicks and by the depths of a camera. A test hangs parts in the scene bag of its
 * fixture, points the camera, draws, keeps a picture, then highlights, moves, cuts or hides
 * something and counts the pixels that differ. Frames come in two ways: the support's Draw makes
 * one at once, while the viewer's Draw only asks for one, which the message loop then carries out.
 * Highlights come in two ways as well: as a rep in the highlight bag, shown by the next frame, or
 * through DrawElement, over the last picture and without a frame. The hall fixture adds a depth of
 * 20,000 units, so that rounding of depths shows; the last test uses a 2D viewer of its own.
 */
#include "Boxes.h"

#include "clipping/QRTVisClippingFilter.h"
#include "environments/QRTVisAdvancedHighlightData.h"
#include "environments/QRTVisInfiniteEnvironment.h"
#include "environments/QRTVisPlaneEnvData.h"
#include "foundation/QRTRepPath.h"
#include "frames/QRTVisualizationScheduler.h"
#include "images/QRTPixelImage.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPath.h"
#include "picking/QRTPickPathList.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "support/QRTCharacterFont.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTVisPrintSupport.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "viewers/QRTViz2DWebViewer.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <cmath>
#include <ctime>
#include <functional>
#include <numbers>
#include <vector>

// What a viewer shows, and what it draws over its last picture.

namespace {

// Pictures are indexed as 3 * (y * Width + x), with rows that count from the same end as the
// viewports set by SetGLViewport. Clicks and computed pixels count y from the other end, so tests
// that use both turn it round with Height. A row has 960 bytes, a multiple of four, so alignment
// to four bytes adds no padding.
constexpr int Width = 320, Height = 240;

/// With corners in rows.
QRT3DFaceGP* MakeRectangle(const float (&corners)[12], QRTMathVectorf normal)
{
    // Indices count floats, not corners: corner k begins at 3 * k. With corners in rows, 0 and 1
    // below 2 and 3, the two triangles are 0-1-2 and 1-3-2, which turn the same way. Corners given
    // round the rim instead would make a folded shape.
    const int triangles[] = {0, 3, 6, 3, 9, 6};
    // The 12 and the 3 are numbers of floats, the 2 is a number of triangles; three floats of
    // normals mean a single normal for the whole face. The vertices are copied because callers
    // pass arrays that end with their statement.
    return new QRT3DFaceGP(corners, 12, normal.Data(), 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                           nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
}

/// In 20,000 triangles.
QRT3DRep* MakeFineRectangle(const QRTMathPointf& corner, const QRTMathVectorf& a, const QRTMathVectorf& b,
                            const QRTGraphicAttributeSet& look)
{
    // 100 by 100 cells of two triangles make the 20,000, over 101 by 101 points. Row is the
    // distance in floats from a point to the one above it, 303.
    constexpr int Sides = 100, Row = 3 * (Sides + 1);
    std::vector<float> points;
    std::vector<int> triangles;
    for (int i = 0; i <= Sides; ++i)
        for (int j = 0; j <= Sides; ++j) {
            // The inner loop runs along a, the outer one along b, so neighbours along a lie 3
            // floats apart and neighbours along b lie Row floats apart.
            const QRTMathPointf point = corner + a * (float(j) / Sides) + b * (float(i) / Sides);
            // Taken before the point is appended, so it is the index of the point's own first
            // float.
            const int place = static_cast<int>(points.size());
            points.insert(points.end(), {point.x, point.y, point.z});
            // Points of the last row and column begin no cell, as their neighbours would lie
            // outside the grid. The first cell becomes 0, 3, 303 and 3, 306, 303.
            if (i < Sides && j < Sides)
                triangles.insert(triangles.end(),
                                 {place, place + 3, place + Row, place + 3, place + Row + 3, place + Row});
        }
    // The normal is the cross product of a and b, so their order picks the side that the rectangle
    // faces. With a along z and b along y it points to negative x, towards an eye that looks along
    // x.
    auto* const rep = new QRT3DCustomRep(
        new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), QRTMathDirectionf(a ^ b).Data(), 3,
                        triangles.data(), static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                        nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
        look);
    // Half of the diagonal round the middle. That encloses the rectangle exactly as long as a and
    // b are at right angles; for a slanted shape the other diagonal could be longer.
    rep->SetBoundingElement(QRT3DBoundingSphere(corner + (a + b) * 0.5f, (a + b).Length() / 2, 0));
    return rep;
}

// Holds one viewer with one bag in its main viewpoint, and the tools to photograph, click and
// highlight. The bag is the root of the paths that are built here, so a path begins with the scene
// and goes down bag by bag to the part. Both members are initialized before the constructor's body
// runs, which hands the bag to the viewer.
struct SceneInAViewer : testing::Test
{
    // The scene goes in while it is still empty and before the window is created; tests fill it
    // afterwards and reframe. The message loop turns at the end, so that what creating the window
    // has queued is handled before a test takes its first picture.
    SceneInAViewer()
    {
        viewer->SetReferenceAxis(0);
        viewer->AddRep(scene);
        viewer->Create(nullptr);
        viewer->Reframe();
        Turn();
    }
    // The viewer is let go first, so that it no longer draws or holds the scene when that is
    // destroyed.
    ~SceneInAViewer() override
    {
        viewer = {};
        scene->Destroy();
    }

    // Asking the viewer to draw only queues work, and handling one message can queue the next, so
    // the loop gets twenty rounds. The argument 0 is passed so as not to wait for messages. A test
    // that compares pictures after the viewer's Draw needs this call in between, or it grabs the
    // old picture.
    static void Turn()
    {
        for (int turn = 0; turn < 20; ++turn)
            QRTMessageLoop::RunOnce(0);
    }

    // Returns 230,400 bytes, three to a pixel, read back from the support. As no frame is made,
    // this also sees what DrawElement has painted over the last one, which is what many tests are
    // after.
    std::vector<unsigned char> GetPicture() const ///< as it is, without a new frame
    {
        // The reference has to live until the bytes are in the vector, since the pixels belong to
        // the image.
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = image->GetPixelsToRead();
        return {pixels, pixels + Width * Height * 3};
    }

    // Counts pixels, not bytes: one that differs in three channels counts once, and a difference
    // of 1 in one channel is enough. The vector must come from GetPicture, as the loop indexes it
    // by the size of the new picture.
    int CountChanged(const std::vector<unsigned char>& before) const
    {
        const std::vector<unsigned char> now = GetPicture();
        int count = 0;
        for (std::size_t i = 0; i < now.size(); i += 3)
            count += !std::equal(&now[i], &now[i] + 3, &before[i]);
        return count;
    }

    // Counts pure red alone. A pixel that is shaded, blended or smoothed, such as 254, 0, 0, is
    // left out, so tests that rely on exact counts draw lines or switch the lighting off.
    int CountRed() const
    {
        const std::vector<unsigned char> picture = GetPicture();
        int count = 0;
        for (std::size_t i = 0; i < picture.size(); i += 3)
            count += picture[i] == 255 && picture[i + 1] == 0 && picture[i + 2] == 0;
        return count;
    }

    // Clicks with a small aperture and takes the first path of the list as the best one. It counts
    // on the list having an entry even where nothing was hit, whose path is then empty. Here y
    // counts from the top of the window.
    QRTViewpoint* FindViewAt(int x, int y) const ///< null: nothing is there
    {
        QRTPickPathList hits;
        viewer->Pick(QRTPickSimple, static_cast<float>(x), static_cast<float>(y), 0.5f, 0.5f, hits);
        const QRTPickPath& best = *(*hits.GetPickPathList())[0];
        return best.Size() > 0 ? best.GetViewpoint() : nullptr;
    }

    // The rep must hang directly in the scene, since the path goes from the viewpoint to the scene
    // to the rep. Callers may add deeper reps or sub-elements to the copy that they get. The
    // furtive flag marks it for drawing over the picture by DrawElement.
    QRTRepPath GetFurtivePath(QRT3DRep& rep) const
    {
        QRTRepPath path(viewer->GetMain3DViewpoint());
        path.AddRep(*scene);
        path.AddRep(rep);
        path.SetFurtive(1);
        return path;
    }

    /// Filled, until EndHighlight; without faces it is the whole part.
    QRT3DRep* Select(std::initializer_list<const QRTRep*> way, ::list<int> faces = {}) const
    {
        // The way is listed from the scene down to the part and must name each bag in between, as
        // the place of the highlight follows from the matrices on it.
        const auto path = QRTMake<QRTRepPath>(viewer->GetMain3DViewpoint());
        for (const QRTRep* const rep : way)
            path->AddRep(*rep);
        // An empty list names no faces, and the whole part is selected.
        path->SetSubElementList(faces);
        // Asks for filled faces. With 0 the same path lights up as lines, as
        // WhatIsSelectedByAPathIsFilledWhereThatIsWanted shows.
        path->SetPSOFaceZ(1);
        // The local reference to the path ends with this method while the highlight goes on, so
        // the new rep has to hold the path itself.
        auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
        selected->SetHighlightMode(1, 0);
        viewer->GetMain3DViewpoint()->AddRepForHighlight(selected);
        return selected;
    }
    // The list takes the address of the number. That of the parameter stays valid while Select
    // hands the list to the path.
    QRT3DRep* SelectFace(std::initializer_list<const QRTRep*> way, int face) const
    {
        ::list<int> faces;
        faces.Append(&face);
        return Select(way, faces);
    }
    // Takes the rep out of the highlight bag, ends the removal and destroys the rep last, so that
    // the viewpoint doesn't still name a rep that is gone. The picture on the screen stays as it
    // is until the next frame.
    void EndHighlight(QRT3DRep* selected) const
    {
        viewer->GetMain3DViewpoint()->RemoveRepFromHighlight(selected);
        viewer->GetMain3DViewpoint()->EndRemoveRepsFromHighlight();
        selected->Destroy();
    }

    QRTRef<QRTViz3DWebViewer> viewer = QRTMake<QRTViz3DWebViewer>("Scene", Width, Height);
    QRT3DBagRep* const scene = new QRT3DBagRep;
};

/// With a square.
class RedSheet
{
public:
    // The bounding box is exactly the square, so reframing fits the square itself to the viewport,
    // and the number of red pixels can be told beforehand.
    RedSheet()
    {
        _square->SetBoundingElement(QRT2DBoundingBox(0, 1000, 0, 1000));
        view->AddRep(_square);
    }
    // The square leaves the view before it is destroyed. Tests take the view out of their viewer
    // themselves, before the sheet goes out of scope.
    ~RedSheet()
    {
        view->RemoveRep(_square);
        _square->Destroy();
    }

    // Declared before the square and open to the tests, which add it to a viewer and give it a
    // viewport.
    const QRTRef<QRT2DViewpoint> view = QRTMake<QRT2DViewpoint>();

private:
    // Static, so that the numbers outlive each square that is drawn from them.
    static constexpr float Corners[] = {0, 0, 1000, 0, 1000, 1000, 0, 1000};

    QRT2DCustomRep* const _square = new QRT2DCustomRep(new QRT2DPolygonGP(Corners, 4, 1),
                                                       Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, 255, 0, 0));
};

} // namespace

/// They lie in one plane, as where parts stand on each other. Rows of pixels meet the round glass once.
TEST_F(SceneInAViewer, GlassCoversEvenlyWhatItTouches)
{
    // Makes a flat disc as a fan round its first corner. Discs with 200 and 133 corners share no
    // triangles, so their depths at one pixel are interpolated from different corners and differ
    // by rounding, although both lie at z = 0. An alpha below 255 makes the disc transparent.
    const auto addDisc = [this](float radius, int corners, float z, int red, int blue, int alpha) {
        const float normal[] = {0, 0, 1};
        std::vector<float> points;
        std::vector<int> triangles;
        for (int i = 0; i < corners; ++i) {
            const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(corners);
            points.insert(points.end(), {radius * std::cos(turn), radius * std::sin(turn), z});
            // The first two corners close no triangle. 200 corners give 198 triangles, which is
            // the corners - 2 that the primitive is told.
            if (i > 1)
                triangles.insert(triangles.end(), {0, 3 * (i - 1), 3 * i});
        }
        QRTGraphicAttributeSet look;
        look.SetType(QRTGraphicAttributeSet::SolidType);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(red, 0, blue, alpha);
        look.SetTransparentMode(alpha < 255);
        auto* const disc =
            new QRT3DCustomRep(new QRT3DFaceGP(points.data(), 3 * corners, normal, 3, triangles.data(), corners - 2,
                                               nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
                               look);
        disc->SetGraphicAttributeSet(look);
        disc->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), radius, 0));
        scene->AddChild(*disc);
        return disc;
    };
    addDisc(118, 200, 0, 255, 0, 255);
    // Smaller than the red disc by 8, so a rim of plain red stays round the glass and its outline
    // can be found in each row.
    const QRTRep* const glass = addDisc(110, 133, 0, 0, 255, 120);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    // Without light the colours in the picture depend on nothing but the parts and the blending,
    // so the limits below hold from each side.
    viewer->GetSupport()->DisableLighting(1);
    int ofGlass = 0, uneven = 0;
    for (int turn = 0; turn < 12; ++turn) {
        // Twelve steps of half a radian lead nearly once round the discs. The eye is 500 away and
        // 150 up and looks down by 0.3, which is 150 / 500, so it looks at the origin.
        const float angle = 0.5f * static_cast<float>(turn), x = std::cos(angle), y = std::sin(angle);
        viewer->GetMain3DViewpoint()->Set(QRTMathPointf(500 * x, 500 * y, 150), QRTMathDirectionf(-x, -y, -0.3f),
                                          QRTMathDirectionf(0, 0, 1));
        viewer->Reframe();
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> picture = GetPicture();
        // Blue of 255 with alpha 120 over red without blue gives about 120, above the limit of 80,
        // while the bare disc has none. Green must be 0, which keeps out a background that has
        // some.
        const auto isGlass = [&](int i) { return picture[3 * i + 1] == 0 && picture[3 * i + 2] > 80; };
        for (int row = 0; row < Height; ++row) {
            int changes = 0;
            // Begins at the second pixel of the row, so that i - 1 stays in the same row. A row
            // that crosses the glass changes twice, once on entering and once on leaving; more
            // changes mean that red came through.
            for (int i = row * Width + 1; i < (row + 1) * Width; ++i) {
                ofGlass += isGlass(i);
                changes += isGlass(i) != isGlass(i - 1);
            }
            uneven += changes > 2;
        }
        QRTPickPathList hits;
        // A click a little beside the middle hits both discs at the same depth. The glass must
        // come first in the list, so that clicks agree with what is seen.
        viewer->Pick(QRTPickSimple, Width / 2 + 5, Height / 2 + 3, 4, 4, hits);
        // An assertion that ends the test: with fewer than two hits the comparison of the best
        // path would say nothing.
        ASSERT_GT(hits.GetPathCount(), 1) << turn;
        const QRTPickPath& best = *(*hits.GetPickPathList())[0];
        EXPECT_EQ(best[best.Size() - 1], glass) << turn;
    }
    // Makes sure that there was glass to judge, over 4,000 pixels in a view on average. Without it
    // an empty picture would pass, as it has no uneven rows.
    EXPECT_GT(ofGlass, 50000);
    EXPECT_EQ(uneven, 0);

    // Opaque red, 0.05 above the glass, which is drawn with a gap far smaller than the distance to
    // the eye. If the glass won over it, the pixel in the middle would get some blue.
    addDisc(30, 50, 0.05f, 255, 0, 255); // as thin as a sign
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> picture = GetPicture();
    const unsigned char* const sign = &picture[3 * (Height / 2 * Width + Width / 2)];
    EXPECT_GT(sign[0], 200);
    EXPECT_EQ(sign[2], 0) << "seen through the glass that it stands on";
}

/// Where all faces in a place have the same depth but for rounding: seen squarely, they don't step back for edges.
TEST_F(SceneInAViewer, GlassCoversAllThatItTouchesFarAway)
{
    // Rectangles of 200 units at a distance of 12,000, where the depth of neighbouring pixels
    // differs by little more than rounding.
    constexpr float Away = 12000, Half = 100;
    // The one number for blue decides both colour and opacity: 0 makes an opaque red rectangle,
    // 255 a transparent blue one with alpha 120.
    const auto add = [this](const QRTMathPointf& m, const QRTMathVectorf& a, const QRTMathVectorf& b, int blue) {
        QRTGraphicAttributeSet look = Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, 255 - blue, 0, blue);
        look.SetColorRGBA(255 - blue, 0, blue, blue ? 120 : 255);
        look.SetTransparentMode(blue > 0);
        // In rows, as MakeRectangle wants them: first along a, then along b.
        const QRTMathPointf c[] = {m - a - b, m + a - b, m - a + b, m + a + b};
        auto* const rep = new QRT3DCustomRep(MakeRectangle({c[0].x, c[0].y, c[0].z, c[1].x, c[1].y, c[1].z, c[2].x,
                                                            c[2].y, c[2].z, c[3].x, c[3].y, c[3].z},
                                                           a ^ b),
                                             look);
        rep->SetBoundingElement(QRT3DBoundingSphere(m, (a + b).Length(), 0));
        scene->AddChild(*rep);
        return rep;
    };
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->GetSupport()->DisableLighting(1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetAngle(1);
    // The first pass has the nearest other thing far behind the eye and the target at the middle
    // of the rectangles. The second puts one 50 behind the eye and the target 30 before it, so
    // that the camera has cause to begin its depths close by.
    for (const bool isBesideSomething : {false, true})
        for (int i = 0; i < 40; ++i) {
            // Forty directions and places, with numbers that aren't round, so that the sums round
            // differently each time. The middle wanders as far as 39 * 301.7, about 11,766.
            const float turn = 0.7f * static_cast<float>(i);
            const QRTMathDirectionf sight(std::cos(turn), std::sin(turn), 0.3f * std::sin(3 * turn));
            const QRTMathDirectionf right(sight ^ QRTMathVectorf(0, 0, 1)), up(right ^ sight);
            const QRTMathPointf middle(301.7f * static_cast<float>(i), 77.3f, -123.1f), eye = middle - sight * Away;
            // The glass is turned by 45 degrees: its half sides are the sum and the difference of
            // right and up, so its corners lie 200 to the right, left, top and bottom. Such a
            // diamond just holds the square of 200 by 200, whose corners lie on its sides, so the
            // red one is covered entirely.
            QRT3DRep* const reps[] = {add(middle, right * Half, up * Half, 0),
                                      add(middle, (right + up) * Half, (right - up) * Half, 255),
                                      add(eye - sight * (isBesideSomething ? 50 : 20000), right * 9, up * 9, 0)};
            camera.Set(eye, sight, up);
            camera.SetFocus(isBesideSomething ? 30 : Away);
            viewer->GetSupport()->Draw();
            // Red under the glass has some blue and isn't counted. A pixel of pure red is one
            // where the opaque rectangle won, though the glass lies over it.
            EXPECT_EQ(CountRed(), 0) << i << isBesideSomething;
            // The rectangles of one round must be gone before the next, or their red would be
            // counted there.
            for (QRT3DRep* const rep : reps)
                rep->Destroy();
        }
}

/// What is drawn over the picture goes without a trace, unless it was to stay.
TEST_F(SceneInAViewer, HighlightsComeAndGoWithoutAFrame)
{
    // Counts how often the window swaps its buffers, which tells whether a frame was drawn behind
    // the test's back.
    struct Listener : QRTEventSubscriber
    {
        void Hear(const char*, void*, QRTNotification*, void*, int) { ++frames; }
        int frames = 0;
    } listener;
    for (QRT3DRep* const box : {Boxes::MakeStoredBox(), Boxes::MakePackedBox()}) {
        // The box reaches 5, 3 and 2 from its middle, as the scales in
        // HasRoomAboveThousandsOfPipes show. Half of its diagonal is the root of 25 + 9 + 4, about
        // 6.16, hence the 6.2 here and in other tests. Reframing and the camera's depths go by
        // this sphere.
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        scene->AddChild(*box);
        viewer->Reframe();
        Turn();
        const std::vector<unsigned char> before = GetPicture();
        // Subscribed after the frames that show the new box, so that the count begins with the
        // highlight.
        listener.AddCallback(viewer->GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Listener::Hear);

        QRTRepPath path = GetFurtivePath(*box);
        box->SetHighlightMode(1, 0);
        viewer->DrawElement(path);
        const std::vector<unsigned char> highlighted = GetPicture();
        EXPECT_NE(highlighted, before) << box->IsA();
        // The box still has its highlight mode, so a new frame would show it lit. That the bytes
        // equal the earlier picture means that the old one was put back.
        viewer->UndrawElement(path);
        EXPECT_EQ(GetPicture(), before) << box->IsA();

        // Ending with 1 makes the highlight stay. The empty pair of Begin and End with 0 after it
        // would take away what is there for a moment, and must leave this one alone.
        viewer->BeginDrawElement();
        viewer->DrawElement(path);
        viewer->EndDrawElement(1);
        viewer->BeginDrawElement();
        viewer->EndDrawElement(0);
        EXPECT_EQ(GetPicture(), highlighted) << box->IsA();
        EXPECT_EQ(listener.frames, 0) << box->IsA();
        // Has to go before the next box comes: the count isn't reset, and the frames that
        // reframing brings would be added to it.
        listener.RemoveCallbacks(viewer->GetSupport());
        scene->RemoveChild(*box);
        box->Destroy();
    }
}

/// What came since the last frame moves the near and far planes of the camera.
TEST_F(SceneInAViewer, HighlightsLieAtTheDepthsOfAPictureThatWasDrawnAtOnce)
{
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    viewer->Reframe();
    Turn();
    QRTRepPath path = GetFurtivePath(*box);
    // The box carries the highlight mode only while it is painted over the picture, and is plain
    // again for the frames that follow. Nothing is undrawn, as the next frame replaces the whole
    // picture.
    const auto show = [&] {
        box->SetHighlightMode(1, 0);
        viewer->DrawElement(path);
        box->SetHighlightMode(0, 0);
        return GetPicture();
    };
    for (const bool isFrameUnderWay : {true, false}) {
        // Asks for a frame and then either runs a single job of the scheduler, which leaves the
        // frame begun, or turns the loop until it is done. The change of the scene thus meets the
        // camera in both states.
        viewer->Draw();
        if (isFrameUnderWay)
            QRTVisualizationScheduler::GetInstance()->DoDrawJob();
        else
            Turn();
        // Hangs the same box into the scene once more, far along the line of sight, which
        // stretches the depths that the camera must cover. The bag of the first round stays, so
        // the second goes ten times as far, from 1e4 to 1e5, to move the planes again.
        auto* const far = new QRT3DBagRep;
        far->AddChild(*box);
        far->SetMatrix(
            QRT4x4Matrix(viewer->GetMain3DViewpoint()->GetProjectionDirection() * (isFrameUnderWay ? 1e4f : 1e5f)));
        scene->AddChild(*far);
        viewer->GetSupport()->Draw();
        Turn();
        // The highlight is first painted over the picture that was drawn at once. After a regular
        // frame, which wipes it out and so changes over 100 pixels, it is painted again. Both must
        // agree to the pixel; with depths of another range some of it would sink into the box or
        // come through it.
        const std::vector<unsigned char> highlighted = show();
        viewer->Draw();
        Turn();
        EXPECT_GT(CountChanged(highlighted), 100) << isFrameUnderWay;
        show();
        EXPECT_EQ(CountChanged(highlighted), 0) << isFrameUnderWay;
    }
}

/// One by one, as the hand chooses them. Twice as many take twice as long, not four times.
TEST_F(SceneInAViewer, ThousandsOfFacesOfABodyAreSelectedAlone)
{
    // Builds a body of count narrow faces, selects each with a highlight of its own and returns
    // the processor time of one frame. The strips are 0.008 wide and 0.01 apart, so 4,000 of them
    // take 40 units.
    const auto measure = [&](int count, int fills) {
        auto* const body = new QRTSurfacicRep;
        for (int i = 0; i < count; ++i) {
            const float x = 0.01f * static_cast<float>(i), right = x + 0.008f;
            QRT3DFaceGP* const face = MakeRectangle({x, 0, -5, right, 0, -5, x, 0, 5, right, 0, 5}, {0, -1, 0});
            // Corners lie in rows, so the way round the rim is 0, 1, 3, 2 and back to 0, each
            // times three. The fifth entry closes the line.
            int sides[] = {0, 3, 9, 6, 0};
            body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
            body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, sides, 5));
        }
        body->AddBoundingElement({QRTMathPointf(), 50, 0});
        scene->AddChild(*body);
        std::vector<QRT3DRep*> selected;
        for (int i = 0; i < count; ++i) {
            selected.push_back(SelectFace({scene, body}, i));
            // Select has asked for filled faces; the path inside the highlight is set again here,
            // so that the same body can be measured with lines, too.
            static_cast<QRTVizBasePathElementRep*>(selected.back())->GetRepPath().SetPSOFaceZ(fills);
        }
        // An unmeasured frame comes first, so that what is built once for new parts doesn't count.
        viewer->GetSupport()->Draw();
        const std::clock_t start = std::clock();
        viewer->GetSupport()->Draw();
        const auto time = static_cast<double>(std::clock() - start);
        // Empties the whole bag in one call, before the reps in it are destroyed.
        viewer->GetMain3DViewpoint()->EmptyHighlightBag();
        for (QRT3DRep* const rep : selected)
            rep->Destroy();
        scene->RemoveChild(*body);
        body->Destroy();
        return time;
    };
    for (const bool fills : {false, true}) { // in views with outlines wires need these
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | (fills ? int{QRTViewMode::Outlines} : 0), 1);
        // Eight times as many faces take eight times as long if the time grows evenly, and 64
        // times if each face is compared with each other one. The limit of 20 lies between, with
        // room for the noise of the clock.
        EXPECT_LT(measure(4000, fills), 20 * measure(500, fills)) << fills;
    }
}

/// Those that stand in front of everything, while what lies behind them lights up.
TEST_F(SceneInAViewer, MarksStayOnHighlights)
{
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    const float point[] = {0, 0, 0};
    QRTGraphicAttributeSet red;
    red.SetColor(QRTColorEntry::Red);
    // The marker sits at the origin, in the middle of the box, and still is seen, as markers of
    // this kind are drawn in front. Its red pixels are counted as the measure for both kinds of
    // highlight.
    auto* const mark = new QRT3DCustomRep(new QRT3DMarkerGP(point, 1, QRTSymbolFilledSquare, 1), red);
    mark->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 1, 0));
    scene->AddChild(*mark);
    viewer->Reframe();
    Turn();
    const int size = CountRed();
    EXPECT_GT(size, 10);
    const std::vector<unsigned char> before = GetPicture();

    QRTRepPath path = GetFurtivePath(*box);
    // The path asks for filled faces, and the highlight mode of the box isn't set: the path alone
    // makes it light up. More than 1,000 changed pixels show that faces were filled, not just
    // lines drawn.
    path.SetPSOFaceZ(1);
    viewer->DrawElement(path);
    EXPECT_GT(CountChanged(before), 1000);
    EXPECT_EQ(CountRed(), size) << "over the picture";
    viewer->UndrawElement(path);

    // The same once more as a selection, which a frame draws together with the scene and the
    // marker.
    QRT3DRep* const selected = Select({scene, box});
    viewer->GetSupport()->Draw();
    EXPECT_GT(CountChanged(before), 1000);
    EXPECT_EQ(CountRed(), size) << "in a frame";
    EndHighlight(selected);
}

/// A ball has no edges, as these faces have none. Prints show where they end only if they light up alone, or as wires.
TEST_F(SceneInAViewer, WhatLightsUpOverThePictureHasAnOutlineInEachView)
{
    constexpr int shaded = QRTViewMode::Shading | QRTViewMode::Materials;
    // A flat square whose normals lean to the left on one side and to the right on the other, so
    // that it is shaded as a curved face is. It has no edges. Its four places in the texture run
    // from 0 to 1 in both directions.
    const auto makeFace = [] {
        const float corners[] = {-8, 0, -8, 8, 0, -8, -8, 0, 8, 8, 0, 8};
        const float normals[] = {-0.6f, -0.8f, 0, 0.6f, -0.8f, 0, -0.6f, -0.8f, 0, 0.6f, -0.8f, 0};
        const int triangles[] = {0, 3, 6, 3, 9, 6};
        const float places[] = {0, 0, 1, 0, 0, 1, 1, 1};
        // The arrays are local to the lambda, so corners, normals and places are to be copied,
        // each by its own flag.
        return new QRT3DFaceGP(corners, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, places,
                               2,
                               QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals |
                                   QRTViz3DFaceVertexBuffer::CopyTextures);
    };
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(makeFace(), new QRTGraphicAttributeSet(Boxes::faceLook));
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {0, 1, 0}, {0, 0, 1});
    // Three kinds of rep with the same face: one made from the body, the body itself, and a custom
    // rep.
    for (QRT3DRep* const rep : std::initializer_list<QRT3DRep*>{static_cast<QRT3DRep*>(QRTMakeUVRep(*body)), body,
                                                                new QRT3DCustomRep(makeFace(), Boxes::faceLook)}) {
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 12, 0));
        auto* const part = new QRT3DBagRep;
        part->AddChild(*rep);
        scene->AddChild(*part);
        viewer->Reframe();
        // One path ends at the bag, the other goes on to the rep in it. Both are furtive, as the
        // second is a copy of the first with one more rep.
        QRTRepPath withPart = GetFurtivePath(*part), alone = withPart;
        alone.AddRep(*rep);
        for (const bool isPrint : {false, true})
            for (const int mode : {shaded, shaded | QRTViewMode::Edges, shaded | QRTViewMode::Outlines,
                                   int{QRTViewMode::WithoutHidden}, int{QRTViewMode::Edges}}) {
                Boxes::ShowColumns(*rep, {255, static_cast<unsigned char>(isPrint ? 0 : 255)});
                viewer->SetViewMode(QRTViewMode::AnyForm, 0);
                viewer->SetViewMode(mode, 1);
                viewer->GetSupport()->Draw();
                Turn();
                const std::vector<unsigned char> before = GetPicture();
                for (QRTRepPath* const path : {&withPart, &alone}) {
                    // For a print, the outline is wanted if the path leads to the rep itself or
                    // the view shows wires. With the path to the bag in the other views nothing at
                    // all may change, so both limits are 0.
                    const bool isOutlined = !isPrint || path == &alone || mode == QRTViewMode::Edges;
                    SCOPED_TRACE(std::string(rep->IsA()) + ", view mode " + std::to_string(mode) +
                                 (isPrint ? ", a print" : "") + (path == &alone ? " alone" : ""));
                    rep->SetHighlightMode(1, 0);
                    viewer->DrawElement(*path);
                    const int outline = CountChanged(before);
                    // Four sides of up to 240 pixels make about 960, which lies between 480 and
                    // 1,920. A filled square would change tens of thousands of pixels, so the
                    // upper limit tells an outline from a filling.
                    EXPECT_GE(outline, isOutlined ? 2 * Height : 0);
                    EXPECT_LE(outline, isOutlined ? 8 * Height : 0);
                    // The mode goes back before the highlight is undrawn, and the picture has to
                    // come back to the last pixel, as the next path starts from it.
                    rep->SetHighlightMode(0, 0);
                    viewer->UndrawElement(*path);
                    EXPECT_EQ(CountChanged(before), 0);
                }
            }
        scene->RemoveChild(*part);
        part->Destroy();
    }
}

// Checks painting over the picture when the window draws with sprites, with advanced highlighting
// or with several samples for each pixel. In these cases a frame passes through more than one
// image before it is shown, and the highlight has to find the right colours and depths to start
// from.
TEST_F(SceneInAViewer, HighlightsComeAndGoOverFramesWithEffects)
{
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    viewer->Reframe();
    QRTSupport& window = *viewer->GetSupport();
    QRTRepPath path = GetFurtivePath(*box);
    // The edges are 20, 40, 160, so blue exceeds red by 140. If three of four samples in a pixel
    // hit the edge and the last one is grey, 105 remain, above the limit of 90; with two of four
    // there are 70.
    const auto countEdges = [this] { // pixels in which most samples show their blue
        constexpr int Bluest = 90;   // of all else
        const std::vector<unsigned char> picture = GetPicture();
        int count = 0;
        for (std::size_t i = 0; i < picture.size(); i += 3)
            count += picture[i + 2] - picture[i] > Bluest;
        return count;
    };
    // The box hangs in the scene and in the sprite's bag, 14 units aside. The path leads to the
    // one in the scene, so the sprite's copy must stay as it was.
    auto* const sprite = new QRT3DBagRep; // which stays while another part is highlighted
    sprite->AddChild(*box);
    sprite->SetMatrix(QRT4x4Matrix(QRTMathVectorf(14, 0, 0)));
    sprite->SetAsSprite(1);
    scene->AddChild(*sprite);
    viewer->Reframe();
    window.ActivateSprites(1);
    viewer->Draw();
    Turn();
    const std::vector<unsigned char> withSprite = GetPicture();
    box->SetHighlightMode(1, 0);
    viewer->DrawElement(path);
    const int changed = CountChanged(withSprite);
    viewer->UndrawElement(path);
    // The whole scene without sprites must give the same picture as the one put together with
    // them. The count of pixels that the highlight changes must then also agree, within a
    // fortieth.
    window.ActivateSprites(0);
    box->SetHighlightMode(0, 0);
    viewer->Draw();
    Turn();
    EXPECT_EQ(CountChanged(withSprite), 0);
    box->SetHighlightMode(1, 0);
    viewer->DrawElement(path);
    EXPECT_NEAR(CountChanged(withSprite), changed, changed / 40);
    viewer->UndrawElement(path);
    scene->RemoveChild(*sprite);
    // The box leaves the sprite before that is destroyed, since it still hangs in the scene and is
    // used below.
    sprite->RemoveChild(*box);
    sprite->Destroy();
    viewer->Reframe();

    for (const bool isSampled : {false, true}) {
        // One effect at a time: first advanced highlighting without samples, then four samples
        // without it.
        window.ActivateAdvancedHighlight(!isSampled, {});
        window.SetNbJitteringSamples(isSampled ? 4 : 0);
        // The first round leaves the box in highlight mode, so it is reset before the frame that
        // serves as the measure.
        box->SetHighlightMode(0, 0);
        viewer->Draw();
        Turn();
        const std::vector<unsigned char> before = GetPicture();
        const int edges = countEdges();
        EXPECT_GT(edges, 50) << isSampled;
        box->SetHighlightMode(1, 0);
        viewer->DrawElement(path);
        EXPECT_NE(GetPicture(), before) << isSampled;
        // The lit lines replace the blue ones: less than a twentieth of the blue pixels may be
        // left. If the highlight lay behind the edges of the picture, they would stay.
        EXPECT_LT(countEdges() * 20, edges) << isSampled;
        viewer->UndrawElement(path);
        EXPECT_EQ(GetPicture(), before) << isSampled;
    }
}

/// Surfaces step back for the widest line that lies on them.
TEST_F(SceneInAViewer, AFurtiveLineOnAFaceIsAsWideAsAnother)
{
    // A sheet that rises at 45 degrees, from y and z of -20 to 20. The line from -7, -10, -10 to
    // 7, 10, 10 lies exactly in it, as y equals z at both ends, so half of its width would sink
    // into a sheet that didn't step back far enough.
    const float corners[] = {-8, -20, -20, 8, -20, -20, -8, 20, 20, 8, 20, 20};
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(MakeRectangle(corners, {0, -0.7f, 0.7f}), new QRTGraphicAttributeSet(Boxes::faceLook));
    body->AddBoundingElement({QRTMathPointf(), 30, 0});
    scene->AddChild(*body);
    const float ends[] = {-7, -10, -10, 7, 10, 10};
    QRTGraphicAttributeSet red;
    red.SetType(QRTGraphicAttributeSet::LineType);
    red.SetColor(QRTColorEntry::Red);
    red.SetThickness(4);
    auto* const line = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Polyline), red);
    line->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 16, 0));
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {0, 1, -0.3f}, {0, 0, 1});
    scene->AddChild(*line);
    viewer->Reframe();
    Turn();
    // The width as part of the scene serves as the measure for the same line when it is furtive.
    const int wanted = CountRed();
    EXPECT_GT(wanted, 100);
    // Taken out of the scene first, or the line would be drawn twice and its furtive copy couldn't
    // be judged.
    scene->RemoveChild(*line);
    viewer->AddRepFurtive(line);
    viewer->Draw();
    Turn();
    EXPECT_NEAR(CountRed(), wanted, 3);
    viewer->RemoveRepFurtive(line);
    line->Destroy();
}

/// Rubber bands and handles of the application.
TEST_F(SceneInAViewer, WhatIsFurtiveStaysWhileOtherThingsAreHighlighted)
{
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    const float ends[] = {-6, -6, 6, 6, 6, 6};
    QRTGraphicAttributeSet red;
    red.SetType(QRTGraphicAttributeSet::LineType);
    red.SetColor(QRTColorEntry::Red);
    // A red line at z = 6 over the box, which ends at z = 2, so the camera from its usual side
    // sees the band before the part that is highlighted.
    auto* const band = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Polyline), red);
    viewer->AddRepFurtive(band);
    viewer->Reframe();
    Turn();
    const std::vector<unsigned char> before = GetPicture();
    const int length = CountRed();
    EXPECT_GT(length, 20);

    QRTRepPath path = GetFurtivePath(*box);
    box->SetHighlightMode(1, 0);
    viewer->DrawElement(path);
    EXPECT_NE(GetPicture(), before);
    // The box lights up but the band keeps its length, so the highlight is painted below it or the
    // band is painted again.
    EXPECT_EQ(CountRed(), length);
    viewer->UndrawElement(path);
    EXPECT_EQ(GetPicture(), before);
    // The same inside a pair of Begin and End, ended with 0.
    viewer->BeginDrawElement();
    viewer->DrawElement(path);
    viewer->EndDrawElement(0);
    EXPECT_EQ(CountRed(), length);

    // The band goes while the highlight's earlier picture may still be kept, and no frame is asked
    // for. Undrawing must not bring the band back with that picture.
    viewer->RemoveRepFurtive(band);
    viewer->UndrawElement(path);
    EXPECT_EQ(CountRed(), 0);
    band->Destroy();
    scene->RemoveChild(*box);
    box->Destroy();
}

// A second viewpoint covers the middle of the window with a box of its own. Highlighting a part of
// the main view paints over the picture, and must keep out of the pixels that belong to the view
// in front.
TEST_F(SceneInAViewer, HighlightsLeaveAloneWhatAnotherViewShowsOverThem)
{
    QRT3DRep *const box = Boxes::MakeStoredBox(), *const other = Boxes::MakeStoredBox();
    for (QRT3DRep* const rep : {box, other})
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    viewer->Reframe();
    const auto above = QRTMake<QRT3DViewpoint>();
    above->AddRep(other);
    // The box reaches to y = -3, so this eye looks at its front from 9 units away and the box
    // takes much of the small view.
    above->Set({0, -12, 0}, {0, 1, 0}, {0, 0, 1});
    viewer->AddViewpoint(above.Get(), QRTPlacedInFront);
    above->SetGLViewport(Width / 4, Height / 4, Width / 2, Height / 2);
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> before = GetPicture();
    // The view is drawn once with its box, once without and again with it. The bytes that differ
    // between the first two pictures are those in which the other box is seen, and the third frame
    // restores the state before highlighting.
    above->RemoveRep(other);
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> without = GetPicture();
    above->AddRep(other);
    viewer->GetSupport()->Draw();
    Turn();

    QRTRepPath path = GetFurtivePath(*box);
    box->SetHighlightMode(1, 0);
    viewer->DrawElement(path);
    const std::vector<unsigned char> highlighted = GetPicture();
    EXPECT_NE(highlighted, before);
    int ofOther = 0, changed = 0;
    // Goes by bytes, not pixels. Where the other box made a difference, the highlighted picture
    // must equal the earlier one.
    for (std::size_t i = 0; i < before.size(); ++i)
        if (before[i] != without[i]) {
            ++ofOther;
            changed += highlighted[i] != before[i];
        }
    EXPECT_GT(ofOther, 100);
    EXPECT_EQ(changed, 0);

    viewer->UndrawElement(path);
    viewer->RemoveViewpoint(above.Get());
    above->RemoveRep(other);
    other->Destroy();
}

/// Each has its own depths and lines. On white paper, too.
TEST_F(SceneInAViewer, FurtherMainViewsLieOverTheFirst)
{
    QRT3DRep *const box = Boxes::MakeStoredBox(), *const other = Boxes::MakeStoredBox();
    for (QRT3DRep* const rep : {box, other})
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    // The scene passes a blue with alpha 100 on to its parts, so the first view shows transparent
    // things, which are blended and could be mixed with what lies in the other view.
    scene->SetColor(QRTGraphicAttributeSet::DirectColor);
    scene->SetColorRGBA(0, 0, 255, 100);
    scene->SetTransparentMode(1);
    scene->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
    viewer->GetMain3DViewpoint()->Set({}, {-0.3f, 1, -0.3f}, {0, 0, 1});
    viewer->Reframe();
    const auto above = QRTMake<QRT3DViewpoint>();
    above->AddRep(other);
    above->Set({9, -40, 20}, {-0.2f, 1, -0.5f}, {0, 0, 1});
    // Makes it a main view like the first, instead of one that merely lies in front.
    above->SetMain3DViewpoint(1);
    viewer->AddViewpoint(above.Get(), QRTPlacedInFront);
    above->SetGLViewport(Width / 4, Height / 4, Width / 2, Height / 2);
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    const struct
    {
        const char* what;
        int mode;
        bool isPaper;
    } cases[] = {
        {"shaded", QRTViewMode::Shading | QRTViewMode::Edges, false},
        {"without hidden lines", QRTViewMode::WithoutHidden, false},
        {"on paper", QRTViewMode::Shading | QRTViewMode::Edges, true},
        {"without hidden lines on paper", QRTViewMode::WithoutHidden, true},
    };
    for (const auto& c : cases) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(c.mode, 1);
        // Draws with either box shown or hidden, in the window or through the printer. SetShowMode
        // takes 1 to hide, hence the negations.
        const auto draw = [&](bool showsBox, bool showsOther) {
            box->SetShowMode(!showsBox, 0);
            other->SetShowMode(!showsOther, 0);
            viewer->GetSupport()->Draw();
            if (!c.isPaper)
                return GetPicture();
            // The scale of 1 has to give a page as large as the window, since as many bytes are
            // copied as for a picture of the window.
            const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*viewer->GetSupport(), 1.f));
            const unsigned char* const pixels = page->GetPixelsToRead();
            // Round brackets make a vector of the bytes between the pointers. Braces would make
            // one that holds the two pointers, and the two returns would no longer agree in type.
            return std::vector(pixels, pixels + Width * Height * 3);
        };
        const std::vector<unsigned char> none = draw(false, false), first = draw(true, false),
                                         second = draw(false, true), both = draw(true, true);
        // Tells from four pictures how two views must combine. Where the second alone changes the
        // empty picture, the result must be as with the second alone; elsewhere as with the first
        // alone. Both counts have to pass 500, so that there is something to combine.
        int ofFirst = 0, ofSecond = 0, wrong = 0;
        for (std::size_t i = 0; i < both.size(); ++i) {
            ofFirst += first[i] != none[i];
            ofSecond += second[i] != none[i];
            wrong += both[i] != (second[i] != none[i] ? second[i] : first[i]);
        }
        EXPECT_GT(ofFirst, 500) << c.what;
        EXPECT_GT(ofSecond, 500) << c.what;
        EXPECT_EQ(wrong, 0) << c.what;
    }

    // Before the lines of the first a face of the second hides them
    above->Set({0, -6, 0}, {0, 1, 0}, {0, 0, 1});
    // Counts pixels inside the second view, less a border of one pixel, that differ from the first
    // pixel of their row. That one lies outside the view and shows the background, which may
    // change from row to row but not along one.
    const auto countLines = [&] {
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> lines = GetPicture();
        int count = 0;
        for (int y = Height / 4 + 1; y < Height * 3 / 4 - 1; ++y) {
            const unsigned char* const row = &lines[3 * Width * y];
            for (int x = Width / 4 + 1; x < Width * 3 / 4 - 1; ++x)
                count += !std::equal(row, row + 3, row + 3 * x);
        }
        return count;
    };
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::WithoutHidden, 1);
    // From 6 units away a face of the second box fills the view, so no lines may be seen, neither
    // its own nor those of the first.
    EXPECT_EQ(countLines(), 0);
    // With that box hidden the lines of the first come out, which proves that they were there to
    // be covered.
    other->SetShowMode(1, 0);
    EXPECT_GT(countLines(), 100);
    other->SetShowMode(0, 0);

    // The shade of things that lie near each other stays in its view
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->SetInfiniteEnvironment("CleanSpace");
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> shaded = GetPicture();
    // Turns the second camera alone. The picture may change inside its viewport and nowhere else,
    // so shade that is worked out from depths doesn't spread over the border.
    above->Set({9, -20, 20}, {-0.2f, 1, -0.8f}, {0, 0, 1});
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> turned = GetPicture();
    int inside = 0, outside = 0;
    for (int i = 0; i < Width * Height; ++i) {
        const int x = i % Width, y = i / Width;
        const bool isInside = x >= Width / 4 && x < Width * 3 / 4 && y >= Height / 4 && y < Height * 3 / 4;
        (isInside ? inside : outside) += !std::equal(&shaded[3 * i], &shaded[3 * i] + 3, &turned[3 * i]);
    }
    EXPECT_GT(inside, 500);
    EXPECT_EQ(outside, 0);
    viewer->RemoveViewpoint(above.Get());
    above->RemoveRep(other);
    other->Destroy();
}

/// Clicks find it there, too.
TEST_F(SceneInAViewer, ASheetFillsItsPartOfTheWindow)
{
    // The viewport is 110 by 90, so the square is limited by the height to 90 by 90 pixels. The 20
    // columns to spare are where the anchor makes a difference and where a click must find
    // nothing.
    constexpr int Left = 200, Bottom = 20, Side = 90;
    const RedSheet sheet;
    viewer->AddViewpoint(sheet.view.Get(), QRTPlacedInFront);
    sheet.view->SetGLViewport(Left, Bottom, Side + 20, Side);
    // The + 0 turns the first one into a number like the sum beside it, so that both fit in one
    // list.
    for (const int anchor : {QRT2DViewpoint::Center + 0, QRT2DViewpoint::Left + QRT2DViewpoint::Top})
        for (const QRTMathPoint2Df& framed : {QRTMathPoint2Df(Width, Height), {Side + 20, Side}}) {
            sheet.view->SetAnchor(static_cast<QRT2DViewpoint::Anchor>(anchor));
            // Reframed once with the size of the window and once with that of the viewport; the
            // square must come out the same.
            sheet.view->Reframe(framed.x, framed.y, viewer->GetMMInSupportUnit(), 1);
            viewer->GetSupport()->Draw();
            EXPECT_EQ(CountRed(), Side * Side) << framed.x << ", " << anchor;
            int hits = 0;
            // Clicks every 10 pixels. A side of 90 holds nine of them wherever it begins, so 81 of
            // the 768 clicks hit the square, which is Side * Side / 100.
            for (int y = 5; y < Height; y += 10)
                for (int x = 5; x < Width; x += 10)
                    hits += FindViewAt(x, y) == sheet.view.Get();
            EXPECT_EQ(hits, Side * Side / 100) << framed.x << ", " << anchor;
        }
    viewer->RemoveViewpoint(sheet.view.Get());
}

/// Letters have the size that they would have in a window with as large a drawing.
TEST_F(SceneInAViewer, TextsOfASheetFitItsPartOfTheWindow)
{
    auto* const text =
        new QRT2DCustomRep(new QRT2DAnnotationTextGP({0, 0}, "H", QRTAnchorBottomLeft, 10, 0, nullptr, nullptr),
                           Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 0, 0));
    // Larger than the letter, so the fit depends on this box and not on the measured text.
    text->SetBoundingElement(QRT2DBoundingBox(-50, 50, -50, 50));
    const auto sheet = QRTMake<QRT2DViewpoint>();
    sheet->AddRep(text);
    viewer->AddViewpoint(sheet.Get(), QRTPlacedInFront);
    for (const QRTViewpointZoomType type : {QRTZoomPhysical, QRTZoomByHeight}) {
        // Gives the sheet the whole window, a half or an eighth of each side. The letter must
        // shrink with its viewport, so fewer red pixels are expected each time.
        const auto countRed = [&](int part) {
            sheet->SetZoomType(type);
            sheet->SetGLViewport(0, 0, Width / part, Height / part);
            sheet->Reframe(Width, Height, viewer->GetMMInSupportUnit(), 1);
            viewer->GetSupport()->Draw();
            return CountRed();
        };
        const int ofWindow = countRed(1), ofHalf = countRed(2), ofEighth = countRed(8);
        EXPECT_GT(ofWindow, ofHalf) << type;
        EXPECT_GT(ofHalf, ofEighth) << type;
    }
    viewer->RemoveViewpoint(sheet.Get());
    sheet->RemoveRep(text);
    text->Destroy();
}

/// For eyes and clicks, whatever they show.
TEST_F(SceneInAViewer, LaterViewsOfPartsOfTheWindowLieOverEarlierOnes)
{
    // The point that is judged lies in both viewports: the camera's goes from 110 to 210 and from
    // 65 to 165, the sheet's from 100 to 200 and from 75 to 175.
    constexpr int X = 160, Y = 115;
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    const auto camera = QRTMake<QRT3DViewpoint>();
    camera->AddRep(box);
    camera->Set({0, -12, 0}, {0, 1, 0}, {0, 0, 1});
    const RedSheet sheet;
    for (const bool isSheetLater : {true, false}) {
        QRTViewpoint* views[] = {camera.Get(), sheet.view.Get()};
        // The order in the array is the order in which the views are added, so views[1] is the
        // later one.
        if (!isSheetLater)
            std::swap(views[0], views[1]);
        for (QRTViewpoint* const view : views)
            viewer->AddViewpoint(view, QRTPlacedInFront);
        camera->SetGLViewport(X - 50, Y - 50, 100, 100);
        sheet.view->SetGLViewport(X - 60, Y - 40, 100, 100);
        sheet.view->Reframe(Width, Height, viewer->GetMMInSupportUnit(), 1);
        viewer->GetSupport()->Draw();
        // Green is 0 where the red sheet is seen, and greater where the box covers it.
        EXPECT_EQ(GetPicture()[3 * (Y * Width + X) + 1] == 0, isSheetLater);
        // Clicks count from the top, hence Height - Y for the row that was read as Y in the
        // picture.
        EXPECT_EQ(FindViewAt(X, Height - Y), views[1]) << isSheetLater;
        for (QRTViewpoint* const view : views)
            viewer->RemoveViewpoint(view);
    }
    camera->RemoveRep(box);
    box->Destroy();
}

/// Each has a target and a scene of its own, from which its depths would follow.
TEST_F(SceneInAViewer, PartsOfAViewBehindAreCoveredByTheScene)
{
    // Places a stored box in a bag that scales it by size. The colour is red for 255 and green for
    // 0, and the part takes it over from its bag.
    const auto addBox = [](QRT3DBagRep& to, const QRTMathPointf& place, float size, int red) {
        QRT3DRep* const box = Boxes::MakeStoredBox();
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(QRT4x4Matrix({size, 0, 0}, {0, size, 0}, {0, 0, size}, QRTMathVectorf(place)));
        bag->SetColor(QRTGraphicAttributeSet::DirectColor);
        bag->SetColorRGBA(red, 255 - red, 0, 255);
        bag->SetInheritanceMode(QRTInheritance::Color);
        bag->AddChild(*box);
        to.AddChild(*bag);
    };
    auto* const others = new QRT3DBagRep;
    addBox(*others, {0, 30, 0}, 2, 0);
    addBox(*scene, {0, 0, 0}, 1, 255);
    // Far aside and far behind, so that it isn't seen but stretches the depths of the first scene
    // beyond those of the other one.
    addBox(*scene, {-2000, 3000, -2000}, 1, 255); // beside the picture
    QRT3DViewpoint* const camera = viewer->GetMain3DViewpoint();
    const auto behind = QRTMake<QRT3DViewpoint>();
    behind->AddRep(others);
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const char* const ambiance : {"None", "CleanSpace"}) {
            viewer->SetInfiniteEnvironment(ambiance);
            for (QRT3DViewpoint* const view : {camera, behind.Get()}) {
                // Unlocks the projection, sets it and locks it again, so that setting an ambiance
                // can't change it between the two views.
                view->LockProjectionType(0);
                view->SetProjectionType(projection);
                view->LockProjectionType(1); // ambiances prefer perspective
                view->Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
                view->SetAngle(15);
                // In perspective the targets are 40 and 700 away, so depths that follow from the
                // target differ between the views while both eyes stand in the same place.
                view->SetFocus(view == camera || projection == QRTParallelProjection ? 40 : 700);
            }
            viewer->AddViewpoint(behind.Get(), QRTPlacedBehind);
            viewer->GetSupport()->Draw();
            const std::vector<unsigned char> picture = GetPicture();
            // Returns 1 for red, 0 for green and -1 for what is neither clearly, so a mixed colour
            // fails both checks. The row is turned round, as the computed pixel counts from the
            // top.
            const auto isRed = [&](const QRTMathPointf& place) {
                QRTMathPoint2Df pixel;
                camera->ComputePixelFromModel(place, pixel, Width, Height, viewer->GetMMInSupportUnit(), 1);
                const std::size_t i = 3 * (Width * (Height - 1 - std::size_t(pixel.y)) + std::size_t(pixel.x));
                return picture[i] > 2 * picture[i + 1] ? 1 : 2 * picture[i] < picture[i + 1] ? 0 : -1;
            };
            // On the front of the near box, which ends at y = -3.
            EXPECT_EQ(isRed({0, -3, 0}), 1) << projection << ambiance;
            // On the front of the far box, which has twice the size: it begins at 30 - 6 = 24 and
            // is 4 high. From the eye at y = -40 the height of 3.9 is seen at a slope of 3.9 / 64
            // = 0.061, just above the top of the near box at 2 / 37 = 0.054.
            EXPECT_EQ(isRed({0, 24, 3.9f}), 0) << projection << ambiance;
            viewer->RemoveViewpoint(behind.Get());
        }
    behind->RemoveRep(others);
    others->Destroy();
}

// Selects a face by its number and looks at its rim, where an edge of the body was drawn before.
// The lit border has to cover that edge, although both lie in the same place.
TEST_F(SceneInAViewer, TheBorderOfAHighlightedFaceLiesOverItsEdges)
{
    const float corners[] = {-8, -5, 0, 8, -5, 0, -8, 5, 0, 8, 5, 0};
    int rim[] = {0, 3, 9, 6, 0};
    auto* const body = new QRTSurfacicRep;
    auto* const face = MakeRectangle(corners, {0, 0, 1});
    body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
    body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim, 5));
    body->AddBoundingElement({QRTMathPointf(), 10, 0});
    scene->AddChild(*body);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    viewer->Reframe();
    Turn();
    const std::vector<unsigned char> before = GetPicture();

    QRTRepPath path(viewer->GetMain3DViewpoint());
    path.AddRep(*scene);
    path.AddRep(*body);
    ::list<int> faces;
    // Faces are numbered from 0 in the order in which they were added; this body has a single one.
    int number = 0;
    faces.Append(&number);
    path.SetSubElementList(faces);
    path.SetFurtive(1);
    body->SetHighlightMode(1, 0);
    viewer->DrawElement(path);
    const std::vector<unsigned char> highlighted = GetPicture();
    // White pixels are taken for the edges, which get no look of their own here. Less than a
    // twentieth of them may stay white.
    int white = 0, stillWhite = 0;
    for (std::size_t i = 0; i < before.size(); i += 3) {
        const bool isWhite = before[i] + before[i + 1] + before[i + 2] == 3 * 255;
        white += isWhite;
        stillWhite += isWhite && std::equal(&before[i], &before[i] + 3, &highlighted[i]);
    }
    EXPECT_GT(white, 100);
    EXPECT_LT(stillWhite, white / 20);
}

/// Wherever they lie, and whether they come with a frame or over the picture of the last one.
TEST_F(SceneInAViewer, HighlightsCoverThickEdges)
{
    // Takes the first faces of the box from the shared tables. Each face names four of the
    // vertices, whose coordinates are copied one after the other in rows, and gets a closed rim as
    // its edge.
    const auto makeBody = [](int faceCount) { // of a box
        auto* const body = new QRTSurfacicRep;
        for (int i = 0; i < faceCount; ++i) {
            float corners[12];
            for (int k = 0; k < 4; ++k)
                std::copy_n(&Boxes::vertices[3 * Boxes::corners[i][k]], 3, corners + 3 * k);
            const float* const normal = Boxes::normals[i];
            auto* const face = MakeRectangle(corners, {normal[0], normal[1], normal[2]});
            int rim[] = {0, 3, 9, 6, 0};
            body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
            body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim, 5));
        }
        QRTGraphicAttributeSet edges = Boxes::edgeLook;
        // Five pixels wide, so that an edge reaches far over its face and the neighbouring one,
        // and a highlight that lies a little too deep would leave part of it.
        edges.SetFixedThickness(5);
        body->SetGeomEdgesAttribut(edges);
        body->AddBoundingElement({QRTMathPointf(), 6.2f, 0});
        return body;
    };
    using namespace QRTViewMode;
    // The cases differ in what is highlighted and in what hides it: parts or one face, with
    // outlines, with hidden edges, with lines alone, and without perspective. A case that doesn't
    // name a projection gets perspective.
    struct Case
    {
        const char* what;
        int faceCount, mode;
        bool isFaceAlone;
        QRTProjectionType projection = QRTPerspectiveProjection;
    } const cases[] = {
        {"a part", 6, Shading | Edges, false},
        {"a part with outlines", 6, Shading | Edges | Outlines, false},
        {"a part with hidden edges", 6, Shading | Edges | HiddenEdges, false},
        {"a part of lines", 6, HidingFaces | Edges, false},
        {"a face", 1, Shading | Edges, true},
        {"a part in a parallel view", 6, Shading | Edges, false, QRTParallelProjection},
    };
    QRT3DViewpoint* const view = viewer->GetMain3DViewpoint();
    for (const Case& c : cases) {
        QRTSurfacicRep* const body = makeBody(c.faceCount);
        scene->AddChild(*body);
        viewer->SetViewMode(AnyForm, 0);
        viewer->SetViewMode(c.mode, 1);
        view->SetProjectionType(c.projection);
        // Reframes after turning, so the picture is the same whenever the direction is, which lets
        // pictures from before and after be compared by pixel.
        const auto lookAlong = [&](const QRTMathDirectionf& sight) {
            view->Set({-20, -60, -40}, sight, {0, 0, 1});
            viewer->Reframe();
            Turn();
        };
        const QRTMathDirectionf sight(0.3f, 1, 0.7f);
        lookAlong(sight);
        const std::vector<unsigned char> before = GetPicture();
        // Counts the pixels in the colour of the edges, 20, 40, 160, before and now. At most one
        // in 200 may be left, or one in 20 where hidden edges shine through.
        const auto expectCovered = [&](const char* how) {
            const std::vector<unsigned char> now = GetPicture();
            const unsigned char ink[] = {20, 40, 160};
            int count = 0, left = 0;
            for (std::size_t i = 0; i < now.size(); i += 3) {
                count += std::equal(ink, ink + 3, &before[i]);
                left += std::equal(ink, ink + 3, &now[i]);
            }
            EXPECT_GT(count, 1000) << c.what << how;
            const bool areBehindToo = (c.mode & HiddenEdges) != 0; // highlights of those come with frames alone
            EXPECT_LT(left, count / (areBehindToo ? 20 : 200)) << c.what << how;
        };
        int number = 0;
        ::list<int> elements;
        // The list stays empty for whole parts, which selects all that they have.
        if (c.isFaceAlone)
            elements.Append(&number);

        const auto path = QRTMake<QRTRepPath>(view);
        path->AddRep(*scene);
        path->AddRep(*body);
        path->SetSubElementList(elements);
        auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
        selected->SetHighlightMode(1, 0);
        // The highlight is added while the camera looks elsewhere. The first frame in the old
        // direction must then cover the edges without depths that fit an earlier frame.
        lookAlong({1, -0.3f, 0.2f}); // faces of the last frame stood elsewhere
        view->AddRepForHighlight(selected);
        lookAlong(sight);
        expectCovered(" in a frame");
        EndHighlight(selected);
        // A frame without the selection, so that the furtive highlight starts from the plain
        // picture.
        viewer->GetSupport()->Draw();

        // The second way: the same faces and the same limit, but painted over the finished
        // picture.
        QRTRepPath furtive = GetFurtivePath(*body);
        furtive.SetSubElementList(elements);
        body->SetHighlightMode(1, 0);
        viewer->DrawElement(furtive);
        expectCovered(" over the picture");
        viewer->UndrawElement(furtive);
        scene->RemoveChild(*body);
        body->Destroy();
    }
}

/// Lines lie on faces that step back for them, also where the picture below had none.
TEST_F(SceneInAViewer, HighlightedEdgesAreWholeOverAPictureWithoutEdges)
{
    const float corners[] = {-8, -20, -20, 8, -20, -20, -8, 20, 20, 8, 20, 20};
    // One line from the first corner to the last, across the sheet. It runs along the diagonal
    // that the two triangles don't share, and lies on both.
    int middle[] = {0, 9};
    auto* const body = new QRTSurfacicRep;
    auto* const face = MakeRectangle(corners, {0, -0.7f, 0.7f});
    body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
    body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, middle, 2));
    body->AddBoundingElement({QRTMathPointf(), 30, 0});
    scene->AddChild(*body);
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {0, 1, -0.3f}, {0, 0, 1});
    viewer->Reframe();
    QRTRepPath path = GetFurtivePath(*body);
    // Draws the highlight over the picture, counts what it changed and takes it away again.
    // Calling it twice must give the same number, which shows that the first call left nothing
    // behind.
    const auto countChanged = [&] {
        const std::vector<unsigned char> before = GetPicture();
        viewer->DrawElement(path);
        const std::vector<unsigned char> highlighted = GetPicture();
        viewer->UndrawElement(path);
        int count = 0;
        for (std::size_t i = 0; i < before.size(); i += 3)
            count += !std::equal(&before[i], &before[i] + 3, &highlighted[i]);
        return count;
    };
    int wanted = 0;
    // The view with edges comes first and gives the number of pixels wanted. Then the edges are
    // off, so the faces in the picture haven't stepped back for lines, and the lit edge must still
    // come out just as wide.
    for (const int edges : {1, 0}) {
        body->SetHighlightMode(0, 0);
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(QRTViewMode::Shading | (edges ? QRTViewMode::Edges : 0), 1);
        Turn();
        // Set after the frame, so that the picture below is plain.
        body->SetHighlightMode(1, 0);
        const int first = countChanged();
        EXPECT_GT(first, 100);
        EXPECT_EQ(countChanged(), first);
        if (edges)
            wanted = first;
        EXPECT_EQ(first, wanted);
    }
}

/// Their inner wall has an outline too, which lies hardly beside that of the outer one.
TEST_F(SceneInAViewer, ThinTubesHaveTheSilhouetteOfABar)
{
    // A tube that narrows by a twentieth towards one end and is longer than the window, so that
    // two silhouettes run through all rows. Its lambdas share the four variables below by
    // reference: draw makes the tube, addWall adds to it, and the loops set the shape.
    constexpr int Sides = 96;
    constexpr float Radius = 8, Top = 0.95f, Half = 100; // of a cone that is longer than the window
    QRTSurfacicRep* tube = nullptr;
    bool hasStrips = false;
    float deep = 1; // of an oval one, in parts of its width
    float flat = 0; // half of each side of a square one, in radii of its corners, which are finer inside
    const auto addWall = [&](float radius, bool isInner) {
        std::vector<float> points, normals;
        std::vector<int> triangles, strip;
        // A round wall has 96 sides. In the square one the corners alone are round, made of 12
        // steps outside and 24 inside, so that the points of both walls don't face each other.
        const int sides = flat == 0 ? Sides : isInner ? Sides / 4 : Sides / 8;
        for (int i = 0; i <= sides; ++i) {
            // The remainder makes the last step fall on the first with the very same numbers, so
            // no gap from rounding opens where the wall closes.
            const float angle =
                2 * std::numbers::pi_v<float> * (static_cast<float>(i % sides) + 0.5f) / static_cast<float>(sides);
            // For the inner wall this turns the normals round and swaps the two ends, and with
            // them the way that the triangles turn, so that it faces the hollow.
            const float x = std::cos(angle), y = deep * std::sin(angle), side = isInner ? -1.f : 1.f;
            // Moves the four quarters of a circle apart by flat radii and scales the sum back.
            // With flat at 3 and x at 1 it is (1 + 3) / 4 = 1, so the width stays 2 * radius. At 0
            // the circle is unchanged.
            const float across = radius * (x + std::copysign(flat, x)) / (1 + flat),
                        along = radius * (y + std::copysign(flat, y)) / (1 + flat);
            points.insert(points.end(), {across, along, -Half * side, across, along, Half * side});
            // Narrows the end at +Half. In the outer wall that is the second point, 3 floats
            // before the end of the list; in the inner one the ends are swapped and it is the
            // first, 6 before the end.
            points[points.size() - (isInner ? 6 : 3)] *= Top;
            points[points.size() - (isInner ? 5 : 2)] *= Top;
            normals.insert(normals.end(), {side * x, side * y, 0, side * x, side * y, 0});
            const int at = 6 * i;
            // Zigzags from one end to the other. The strip's triangles turn the same way as those
            // in the list below, so both describe the same wall.
            strip.insert(strip.end(), {at + 3, at});
            if (i < sides)
                triangles.insert(triangles.end(), {at, at + 6, at + 9, at, at + 9, at + 3});
        }
        const int size = static_cast<int>(points.size()), length = static_cast<int>(strip.size());
        // The primitive gets both descriptions but is told to use one: either no triangles and one
        // strip, or 2 * sides triangles and no strip.
        tube->AddGeomFace(
            new QRT3DFaceGP(points.data(), size, normals.data(), size, triangles.data(), hasStrips ? 0 : 2 * sides,
                            strip.data(), hasStrips, &length, nullptr, 0, nullptr, nullptr, 0,
                            QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals),
            new QRTGraphicAttributeSet(Boxes::faceLook));
    };
    viewer->SetViewMode(QRTViewMode::Outlines, 1);
    // Tilted a little, so that the silhouettes cross the columns of pixels instead of running
    // along one.
    viewer->GetMain3DViewpoint()->Set({0, -60, 0}, {0, 1, 0}, {0.05f, 0, 1});
    // The wall is given in parts of the radius. Each call builds the tube anew, draws it and
    // destroys it after the picture was read, so the next picture holds one tube alone.
    const auto draw = [&](float wall) { // 0: a bar
        tube = new QRTSurfacicRep;
        addWall(Radius, false);
        if (wall > 0)
            addWall(Radius * (1 - wall), true);
        tube->SetGeomEdgesAttribut(Boxes::edgeLook);
        tube->AddBoundingElement({QRTMathPointf(), Half + Radius, 0});
        scene->AddChild(*tube);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> picture = GetPicture();
        tube->Destroy();
        return picture;
    };
    const auto countInked = [](const std::vector<unsigned char>& picture) {
        const unsigned char ink[] = {20, 40, 160};
        int count = 0;
        for (std::size_t i = 0; i < picture.size(); i += 3)
            count += std::equal(ink, ink + 3, &picture[i]);
        return count;
    };
    for (const bool areStrips : {false, true}) {
        hasStrips = areStrips;
        // Two silhouettes of one pixel in each row make 480. An inner one drawn beside each would
        // bring up to 960, well beyond the margin of 60. A wall of 0.01 is 0.08 units thick.
        for (const float wall : {0.f, 0.005f, 0.01f, 0.02f, 0.05f}) // a hundredth is half a pixel wide
            EXPECT_NEAR(countInked(draw(wall)), 2 * Height, Height / 4) << wall << (areStrips ? " of strips" : "");
    }
    for (const float part : {0.5f, 2.f}) {
        // Read by addWall at the next draw; half as deep as wide, or twice.
        deep = part;
        for (const float wall : {0.f, 0.02f, 0.05f})
            EXPECT_NEAR(countInked(draw(wall)), 2 * Height, Height / 4) << wall << " of an oval " << part;
    }
    // Both shapes are left in these variables, so the oval is undone before the square one begins.
    // The margin is half as large here.
    deep = 1;
    flat = 3;
    viewer->GetMain3DViewpoint()->Set({-15, -58, 0}, {0.25f, 0.968f, 0}, {0.05f, 0, 1}); // little is seen of one side
    for (const float wall : {0.f, 0.01f, 0.02f, 0.05f})
        EXPECT_NEAR(countInked(draw(wall)), 2 * Height, Height / 8) << wall << " of a square one";
}

/// A group that hangs in the scene itself, or in another placed group.
class PlacedGroup : public SceneInAViewer, public testing::WithParamInterface<bool>
{};

INSTANTIATE_TEST_SUITE_P(Outer, PlacedGroup, testing::Bool());

/// In a group that stands metres away floats round so coarsely that steep faces come before or behind themselves.
TEST_P(PlacedGroup, KeepsNoColourOfAPartThatIsSelectedByItsPath)
{
    // The other box lies 20 aside in the same group and makes sure that the group is drawn with
    // more than the part that is selected.
    auto *const group = new QRT3DBagRep, *const placed = new QRT3DBagRep;
    QRT3DRep *const box = Boxes::MakeStoredBox(), *const other = Boxes::MakeStoredBox();
    for (QRT3DRep* const part : {box, other})
        part->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, 0, 0)));
    placed->AddChild(*other);
    group->AddChild(*box);
    group->AddChild(*placed);
    const auto path = QRTMake<QRTRepPath>(viewer->GetMain3DViewpoint());
    path->AddRep(*scene);
    // The path has to follow the scene bag by bag, so the outer one is added to it before the
    // group.
    if (GetParam()) {
        auto* const outer = new QRT3DBagRep;
        outer->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 0.7f), QRTMathPointf(13, 7, 3)));
        outer->AddChild(*group);
        scene->AddChild(*outer);
        path->AddRep(*outer);
    } else {
        scene->AddChild(*group);
    }
    path->AddRep(*group);
    path->AddRep(*box);
    QRT3DViewpoint* const view = viewer->GetMain3DViewpoint();
    view->SetProjectionType(QRTParallelProjection);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    const float c = std::cos(5.f), s = std::sin(5.f);
    // A turn by 5 radians, a tilt with 0.8 and 0.6 and a shift of 5,000. Near 5,000 a float steps
    // by about 0.0005, so positions that are multiplied in another order come out slightly
    // different.
    group->SetMatrix(
        QRT4x4Matrix({c, s, 0}, {-s * 0.8f, c * 0.8f, 0.6f}, {s * 0.6f, -c * 0.6f, 0.8f}, {5000, 1700, 3}));
    view->Set({0, 0, 0}, {0.4f, 1, -0.5f}, {0, 0, 1});
    viewer->Reframe();
    const auto draw = [&] {
        viewer->GetSupport()->Draw();
        return GetPicture();
    };
    const std::vector<unsigned char> shown = draw();
    // The box is hidden for one frame. The pixels that change are those in which it is seen, and
    // serve as the mask for the comparison.
    box->SetShowMode(1, 0);
    const std::vector<unsigned char> without = draw();
    box->SetShowMode(0, 0);
    path->SetPSOFaceZ(1);
    auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
    selected->SetHighlightMode(1, 0);
    view->AddRepForHighlight(selected);
    const std::vector<unsigned char> lit = draw();
    EndHighlight(selected);
    int count = 0, left = 0;
    for (std::size_t i = 0; i < lit.size(); i += 3)
        if (!std::equal(&shown[i], &shown[i] + 3, &without[i])) {
            ++count;
            left += std::equal(&shown[i], &shown[i] + 3, &lit[i]);
        }
    // There must be enough pixels of the box, and not one may keep the colour from before it was
    // selected. One that does is a spot where the part came out before its own highlight.
    EXPECT_GT(count, 1000);
    EXPECT_EQ(left, 0);
}

// Compares a body that is highlighted as lines with the one in a view with outlines. The outline
// belongs to no edge of the body, so it has to be lit as well, all the way round.
TEST_F(SceneInAViewer, OutlinesOfHighlightedBodiesAreWhole)
{
    constexpr int Sides = 24;
    constexpr float Radius = 8;
    auto* const barrel = new QRTSurfacicRep;
    // A coordinate of a corner of the 24-sided barrel: x for direction 0, y otherwise. Side 24
    // falls on side 0 again.
    const auto get = [](int side, int direction) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(side) / Sides;
        return Radius * (direction == 0 ? std::cos(angle) : std::sin(angle));
    };
    for (int i = 0; i < Sides; ++i) {
        const float ax = get(i, 0), ay = get(i, 1), bx = get(i + 1, 0), by = get(i + 1, 1);
        const float corners[] = {ax, ay, -9, bx, by, -9, ax, ay, 9, bx, by, 9};
        barrel->AddGeomFace(MakeRectangle(corners, {ax / Radius, ay / Radius, 0}),
                            new QRTGraphicAttributeSet(Boxes::faceLook));
    }
    barrel->AddBoundingElement({QRTMathPointf(), 12, 0});
    scene->AddChild(*barrel);
    viewer->GetMain3DViewpoint()->Set({30, -40, 10}, {-30, 40, -10}, {0, 0, 1});
    viewer->Reframe();
    const auto draw = [&](int mode) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        viewer->GetSupport()->Draw();
        return GetPicture();
    };
    constexpr int usual = QRTViewMode::Shading | QRTViewMode::Edges;
    // The pictures differ just where the outlines were added, which gives the mask. View modes are
    // cleared first, as setting one leaves others on.
    const std::vector<unsigned char> plain = draw(usual), outlined = draw(usual | QRTViewMode::Outlines);
    const auto path = QRTMake<QRTRepPath>(viewer->GetMain3DViewpoint());
    path->AddRep(*scene);
    path->AddRep(*barrel);
    // The path isn't asked for filled faces, so the highlight consists of lines.
    auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
    selected->SetHighlightMode(1, 0);
    viewer->GetMain3DViewpoint()->AddRepForHighlight(selected);
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> highlighted = GetPicture();
    int ofOutline = 0, asBefore = 0;
    for (std::size_t i = 0; i < plain.size(); i += 3)
        if (!std::equal(&plain[i], &plain[i] + 3, &outlined[i])) {
            ++ofOutline;
            asBefore += std::equal(&outlined[i], &outlined[i] + 3, &highlighted[i]);
        }
    EXPECT_GT(ofOutline, 300);
    // An outline pixel that keeps its colour wasn't lit; up to a twentieth are allowed for the
    // places where lines of the old and the new picture differ by a pixel.
    EXPECT_LT(asBefore, ofOutline / 20);
    EndHighlight(selected);
}

// The small face is hidden by a larger one of the same body. Selecting it must draw nothing,
// outlines included, while selecting the one in front must change the picture.
TEST_F(SceneInAViewer, OutlinesOfASelectedFaceStayHiddenBehindItsBody)
{
    const float far[] = {-2, 5, -2, 2, 5, -2, -2, 5, 2, 2, 5, 2}, near[] = {-6, 0, -6, 6, 0, -6, -6, 0, 6, 6, 0, 6};
    auto* const body = new QRTSurfacicRep;
    // Added in this order, the far face gets number 0 and the near one number 1. The eye stands at
    // y = -40, so y = 0 lies before y = 5.
    for (const auto* const corners : {&far, &near})
        body->AddGeomFace(MakeRectangle(*corners, {0, -1, 0}), new QRTGraphicAttributeSet(Boxes::faceLook));
    body->SetBoundingElement({{0, 0, 0}, 10, 0});
    scene->AddChild(*body);
    viewer->GetMain3DViewpoint()->Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
    viewer->Reframe();
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Outlines, 1);
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> before = GetPicture();
    for (const int face : {0, 1}) {
        QRT3DRep* const selected = SelectFace({scene, body}, face);
        viewer->GetSupport()->Draw();
        // True for the near face alone: a change with face 0 means that lines shine through.
        EXPECT_EQ(CountChanged(before) > 0, face == 1);
        EndHighlight(selected);
    }
}

/// … and those of a part behind a thin plate, a few pixels' width away.
TEST_F(SceneInAViewer, OutlinesOfASelectedPartStayHiddenBehindItsNeighbour)
{
    const float corners[] = {-2, 0, -2, 2, 0, -2, -2, 0, 2, 2, 0, 2};
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(MakeRectangle(corners, {0, -1, 0}), new QRTGraphicAttributeSet(Boxes::faceLook));
    // The scale of 0.03 makes the box 0.09 deep to either side. Placed at y = 0.2 it begins at
    // 0.11, just 0.01 behind the plate, which ends at 0.1.
    QRT3DRep* const packed = Boxes::MakePackedBoxOf({0.5f, 0.03f, 0.5f});
    auto* const placed = new QRT3DBagRep;
    placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0.2f, 0)));
    for (QRT3DRep* const part : {static_cast<QRT3DRep*>(body), packed}) {
        part->SetBoundingElement({{0, 0, 0}, 3, 0});
        placed->AddChild(*part);
    }
    scene->AddChild(*placed);
    // 12 by 12 and in front of both parts, so no line of them may be seen when they are selected.
    scene->AddChild(*new QRT3DCuboidRep({-6, 0, -6}, {12, 0, 0}, {0, 0.1f, 0}, {0, 0, 12}, 1));
    viewer->GetMain3DViewpoint()->Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
    viewer->Reframe();
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Outlines, 1);
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> before = GetPicture();
    for (const QRT3DRep* const part : {static_cast<QRT3DRep*>(body), packed}) {
        QRT3DRep* const selected = Select({scene, placed, part});
        viewer->GetSupport()->Draw();
        EXPECT_EQ(CountChanged(before), 0) << part->IsA();
        EndHighlight(selected);
    }
}

// The lines round a face belong to the view, not to the selection, so filling the face must leave
// as many dark pixels as before.
TEST_F(SceneInAViewer, LinesRoundASelectedFaceStayAsTheyAre)
{
    const float corners[] = {-5, 0, -3, 5, 0, -3, -5, 0, 3, 5, 0, 3};
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(MakeRectangle(corners, {0, -1, 0}), new QRTGraphicAttributeSet(Boxes::faceLook));
    body->SetBoundingElement({{0, 0, 0}, 7, 0});
    scene->AddChild(*body);
    viewer->GetMain3DViewpoint()->Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
    viewer->Reframe();
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Outlines, 1);
    // Dark means that the brightest channel is below 40. The blue of edges, 160, doesn't count,
    // and neither does the colour of a highlight.
    const auto countBlack = [&] {
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> picture = GetPicture();
        int count = 0;
        for (std::size_t i = 0; i < picture.size(); i += 3)
            count += std::max({picture[i], picture[i + 1], picture[i + 2]}) < 40;
        return count;
    };
    const int before = countBlack();
    EXPECT_GT(before, 100);
    QRT3DRep* const selected = SelectFace({scene, body}, 0);
    EXPECT_EQ(countBlack(), before);
    EndHighlight(selected);
}

/// Solids, glass and lines.
TEST_F(SceneInAViewer, PartsSelectedByTheirPathsLookAlikeInAnyOrder)
{
    // One look serves twice: as a solid for the cell and, after its type has changed, for the
    // line. Both are transparent with alpha 70.
    QRTGraphicAttributeSet clear = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 0, 160, 255);
    clear.SetColorRGBA(0, 160, 255, 70);
    clear.SetTransparentMode(1);
    auto* const cell = new QRT3DCuboidRep({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, 1);
    cell->SetGraphicAttributeSet(clear);
    auto* const line = new QRT3DLineRep({0, 0, -3}, {0, 0, -2});
    clear.SetType(QRTGraphicAttributeSet::LineType);
    line->SetGraphicAttributeSet(clear);
    // An opaque cylinder beside a cell of glass, and a line below that. Where they overlap in the
    // picture, the order of blending could show.
    const std::vector<QRT3DRep*> parts = {new QRT3DCylinderRep({2, 0, 0}, {4, 0, 0}, 0.5f), cell, line};
    for (QRT3DRep* const part : parts)
        scene->AddChild(*part);
    viewer->GetMain3DViewpoint()->Set({5, -10, 6}, {-3, 10, -6}, {0, 0, 1});
    viewer->Reframe();
    for (const int mode : {int{QRTViewMode::Shading}, int{QRTViewMode::WithoutHidden}}) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> before = GetPicture();
        // Takes the list by value and replaces each part by its highlight, so the loop after the
        // frame ends the highlights and leaves the caller's list as it was.
        const auto draw = [&](std::vector<QRT3DRep*> selected) {
            for (QRT3DRep*& part : selected)
                part = Select({scene, part});
            viewer->GetSupport()->Draw();
            const std::vector<unsigned char> picture = GetPicture();
            for (QRT3DRep* const part : selected)
                EndHighlight(part);
            return picture;
        };
        const std::vector<unsigned char> forwards = draw(parts), backwards = draw({parts.rbegin(), parts.rend()});
        // Compared inside EXPECT_TRUE, so that a failure doesn't print two vectors of 230,400
        // bytes.
        EXPECT_TRUE(forwards != before) << mode;
        EXPECT_TRUE(forwards == backwards) << mode;
    }
}

/// Drawings without hidden lines are of the scene alone.
TEST_F(SceneInAViewer, ViewsBesideTheSceneStayShaded)
{
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    const auto beside = QRTMake<QRT3DViewpoint>();
    // The scene itself stays empty, so all that is drawn belongs to the view beside it.
    beside->AddRep(box);
    beside->Set({30, -40, 50}, {-30, 40, -50}, {0, 0, 1});
    viewer->AddViewpoint(beside.Get(), QRTPlacedInFront);
    beside->SetGLViewport(20, 20, Width / 2, Height / 2);
    beside->Reframe(Width, Height, viewer->GetMMInSupportUnit(), 1);
    const auto draw = [&](int mode) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        viewer->GetSupport()->Draw();
        return GetPicture();
    };
    // The shaded picture is the measure. In the two modes for drawings the view must look the same
    // but for fewer than ten pixels.
    const std::vector<unsigned char> shaded = draw(QRTViewMode::Shading | QRTViewMode::Edges);
    for (const int mode : {int{QRTViewMode::WithoutHidden}, QRTViewMode::HidingFaces | QRTViewMode::Edges}) {
        const std::vector<unsigned char> drawn = draw(mode);
        int differing = 0;
        for (std::size_t i = 0; i < drawn.size(); i += 3)
            differing += !std::equal(&drawn[i], &drawn[i] + 3, &shaded[i]);
        EXPECT_LT(differing, 10) << mode;
    }
    viewer->RemoveViewpoint(beside.Get());
    beside->RemoveRep(box);
    box->Destroy();
}

/// Of a body without edges the triangles are shown.
TEST_F(SceneInAViewer, WiresOfHighlightedFacesLieWholeOnThem)
{
    auto* const fan = new QRTSurfacicRep;
    for (int i = 0; i < 8; ++i) { // each rises another way
        // Eight strips, 3 wide and 1 apart, from x = -16 to 15. Each rises by its own amount, from
        // -3.5 to 3.5, so the lines lie on planes with different slopes.
        const float x = 4 * static_cast<float>(i) - 16, rise = static_cast<float>(i) - 3.5f;
        const float corners[] = {x, -9, 0, x + 3, -9, rise, x, 9, rise, x + 3, 9, 2 * rise};
        fan->AddGeomFace(MakeRectangle(corners, {0, 0, 1}), new QRTGraphicAttributeSet(Boxes::faceLook));
    }
    fan->AddBoundingElement({QRTMathPointf(), 18, 0});
    scene->AddChild(*fan);
    viewer->GetMain3DViewpoint()->Set({0, 0, 50}, {0, 0, -1}, {0, 1, 0});
    viewer->Reframe();
    const auto path = QRTMake<QRTRepPath>(viewer->GetMain3DViewpoint());
    path->AddRep(*scene);
    path->AddRep(*fan);
    // Without a request for filled faces the highlight is made of wires, here of the triangles.
    auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
    selected->SetHighlightMode(1, 0);
    viewer->GetMain3DViewpoint()->AddRepForHighlight(selected);
    // Counts pixels in the highlight's orange, 255, 128, 0, with some room in green.
    const auto countSelected = [&](int mode) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> picture = GetPicture();
        int count = 0;
        for (std::size_t i = 0; i < picture.size(); i += 3)
            count += picture[i] == 255 && picture[i + 1] > 100 && picture[i + 2] == 0;
        return count;
    };
    // In a view of wires no face can hide the selection, so this is the full number. With faces it
    // may differ by a fiftieth at most, or parts of the wires sink into the faces they lie on.
    const int alone = countSelected(QRTViewMode::Edges);
    EXPECT_GT(alone, 500);
    EXPECT_NEAR(countSelected(QRTViewMode::Shading | QRTViewMode::Edges), alone, alone / 50.);
    EndHighlight(selected);
}

// The face lies under three nested turns and also in three other places. The highlight works out
// its position from the path and the scene from its bags, so rounding differs between them, and
// the face must still be filled without gaps.
TEST_F(SceneInAViewer, AFaceThatIsSelectedAloneIsFilled)
{
    const float corners[] = {-8, -5, 0, 8, -5, 0, -8, 5, 0, 8, 5, 0};
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(MakeRectangle(corners, {0, 0, 1}), new QRTGraphicAttributeSet(Boxes::faceLook));
    body->AddBoundingElement({QRTMathPointf(), 10, 0});
    // Made without a viewpoint and held by hand: it is released below, once the highlight has
    // taken hold of it.
    auto* const path = new QRTRepPath;
    path->AddRep(*scene);
    QRT3DBagRep* above = scene;
    for (const float angle : {0.3f, 0.7f, -0.9f}) { // the path multiplies its matrices in another order than the scene
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3, 1, 2), QRTMathVectorf(0, angle, angle / 3), QRTMathPointf()));
        above->AddChild(*place);
        path->AddRep(*place);
        above = place;
    }
    above->AddChild(*body);
    for (const float aside : {40.f, 80.f, 120.f}) { // it stands in other places too, and is drawn with them
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(aside, -aside, 0)));
        place->AddChild(*body);
        scene->AddChild(*place);
    }
    path->AddRep(*body);
    ::list<int> faces;
    int number = 0;
    faces.Append(&number);
    path->SetSubElementList(faces);
    path->SetPSOFaceZ(1);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DBoundingSphere sphere = body->GetBoundingElement();
    // Carries the sphere of the body outwards through the bags of its path. The last entry is the
    // body and the first the scene, so with five entries the loop runs from 3 down to 1.
    for (int i = path->Size() - 2; i > 0; --i)
        sphere *= *static_cast<QRT3DBagRep*>((*path)[i])->GetMatrix();
    // Frames this one place, not the other three, so that the face is in the middle of the
    // picture.
    viewer->ReframeOn(sphere);
    Turn();
    const std::vector<unsigned char> before = GetPicture();

    auto* const selected = new QRTVizBasePathElementRep(path, 0);
    path->Release();
    selected->SetHighlightMode(1, 0);
    viewer->GetMain3DViewpoint()->AddRepForHighlight(selected);
    viewer->Draw();
    Turn();
    const std::vector<unsigned char> highlighted = GetPicture();
    int ofFace = 0, asBefore = 0;
    // The face is flat and has one normal, so the pixel in the middle stands for its colour.
    const unsigned char* const middle = &before[3 * (Height / 2 * Width + Width / 2)];
    for (std::size_t i = 0; i < before.size(); i += 3)
        if (std::equal(middle, middle + 3, &before[i])) {
            ++ofFace;
            asBefore += std::equal(middle, middle + 3, &highlighted[i]);
        }
    EXPECT_GT(ofFace, 1000);
    // A pixel that still has the colour from before is one where the unlit face won over its
    // highlight.
    EXPECT_EQ(asBefore, 0);
    EndHighlight(selected);
}

/// Half of its edges' width lies on it.
TEST_F(SceneInAViewer, AFaceThatIsSelectedAloneLeavesItsBorder)
{
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    viewer->GetSupport()->DisableLighting(1);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // Seen squarely, almost squarely and at a slant, with and without perspective, since the faces
    // step back for lines by an amount that depends on how steeply they are seen.
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const QRTMathDirectionf& sight : {QRTMathDirectionf(0, 0, -1), {0.01f, 0.01f, -1}, {0.4f, 0.3f, -0.8f}}) {
            camera.SetProjectionType(projection);
            camera.Set({}, sight, {0, 1, 0});
            viewer->Reframe();
            viewer->GetSupport()->Draw();
            const std::vector<unsigned char> before = GetPicture();
            QRT3DRep* const selected = SelectFace({scene, box}, 1);
            viewer->GetSupport()->Draw();
            const std::vector<unsigned char> now = GetPicture();
            constexpr unsigned char Edge[] = {20, 40, 160};
            // Each pixel that had the exact colour of an edge must be unchanged. The filling ends
            // at the border line and doesn't run over the half that lies on the face.
            int edges = 0, covered = 0;
            for (std::size_t i = 0; i < now.size(); i += 3)
                if (std::equal(Edge, Edge + 3, &before[i])) {
                    ++edges;
                    covered += !std::equal(&before[i], &before[i] + 3, &now[i]);
                }
            // Without this the check for covered edges would also pass if nothing had been filled.
            EXPECT_GT(CountChanged(before), 1000) << projection << ' ' << sight.x;
            EXPECT_GT(edges, 300) << projection << ' ' << sight.x;
            EXPECT_EQ(covered, 0) << projection << ' ' << sight.x;
            EndHighlight(selected);
        }
}

/// Though the neighbour's edge lies a hair before it.
TEST_F(SceneInAViewer, ASelectedPartKeepsItsBorderWhereItTouchesAnother)
{
    QRT3DRep *const box = Boxes::MakePackedBox(), *const neighbour = Boxes::MakePackedBox();
    for (QRT3DRep* const each : {box, neighbour})
        each->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    // The neighbour stands on the box, whose top is at 2 while its own half height is 2, so a
    // shift of 4 makes them touch. The gap is added to that.
    auto* const above = new QRT3DBagRep;
    above->AddChild(*neighbour);
    scene->AddChild(*box);
    scene->AddChild(*above);
    viewer->GetSupport()->DisableLighting(1);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // The exact colour can be counted because the lighting is off.
    const auto countHighlighted = [&](float gap) {
        above->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 4 + gap)));
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> picture = GetPicture();
        constexpr unsigned char Highlight[] = {255, 128, 0};
        int count = 0;
        for (std::size_t i = 0; i < picture.size(); i += 3)
            count += std::equal(Highlight, Highlight + 3, &picture[i]);
        return count;
    };
    for (const int mode : {QRTViewMode::Shading, QRTViewMode::HidingFaces})
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
            for (const bool byPath : {false, true}) {
                // Takes back the mode of the round before; the edges stay on throughout.
                viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::HidingFaces, 0);
                viewer->SetViewMode(mode | QRTViewMode::Edges, 1);
                camera.SetProjectionType(projection);
                camera.Set({}, {0.3f, 0.8f, -0.5f}, {0, 0, 1});
                viewer->Reframe();
                QRT3DRep* const selected = byPath ? Select({scene, box}) : nullptr;
                // The box lights up either by itself or by a path, never both at once, and the
                // mode is set anew in each round.
                box->SetHighlightMode(!byPath, 0);
                const int whole = countHighlighted(0);
                EXPECT_GT(whole, 300) << mode << ' ' << projection << ' ' << byPath;
                // With the neighbour 0.003 away its edge lies nearer than the border of the box in
                // some pixels. The number may change by ten at most.
                EXPECT_NEAR(countHighlighted(0.003f), whole, 10) << mode << ' ' << projection << ' ' << byPath;
                if (selected)
                    EndHighlight(selected);
            }
}

// A narrow red sheet lies 0.01 before a wide blue one. Filling the blue one when it is selected
// brings it forward, and it must not come before the label.
TEST_F(SceneInAViewer, ALabelStaysOnAFaceThatIsSelectedAlone)
{
    // A sheet 40 high at the given y that faces the eye. Its sphere takes the half width and the
    // half height of 20 as sides, so it fits exactly.
    const auto add = [this](float half, float y, int red, int blue) {
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(
            MakeRectangle({-half, y, -20, half, y, -20, -half, y, 20, half, y, 20}, {0, -1, 0}),
            new QRTGraphicAttributeSet(Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, red, 0, blue)));
        body->AddBoundingElement({QRTMathPointf(0, y, 0), std::hypot(half, 20.f), 0});
        scene->AddChild(*body);
        return body;
    };
    QRT3DRep* const plate = add(60, 0, 0, 255);
    add(20, -0.01f, 255, 0);
    viewer->GetSupport()->DisableLighting(1);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    for (const QRTMathDirectionf& sight : {QRTMathDirectionf(0, 1, 0), {-0.3f, 0.9f, -0.2f}, {0.8f, 0.6f, 0.1f}}) {
        camera.Set({}, sight, {0, 0, 1});
        viewer->Reframe();
        Turn();
        const std::vector<unsigned char> before = GetPicture();
        const int label = CountRed();
        EXPECT_GT(label, 500);
        QRTRepPath path = GetFurtivePath(*plate);
        int face = 0;
        ::list<int> faces;
        faces.Append(&face);
        path.SetSubElementList(faces);
        path.SetPSOFaceZ(1);
        // First the way of the mouse: painted over the picture, with the face named in the path
        // and the mode set on the part.
        plate->SetHighlightMode(1, 0);
        viewer->DrawElement(path);
        EXPECT_EQ(CountRed(), label) << "under the mouse, " << sight.x;
        // The plate is three times as wide as the label, so the rest of it is about twice the
        // label's area; more pixels than the label has must change.
        EXPECT_GT(CountChanged(before), label) << "under the mouse, " << sight.x;
        plate->SetHighlightMode(0, 0);
        viewer->UndrawElement(path);
        // Then the way of a selection, drawn with the whole frame and measured by the same
        // numbers.
        QRT3DRep* const selected = SelectFace({scene, plate}, 0);
        viewer->GetSupport()->Draw();
        EXPECT_EQ(CountRed(), label) << sight.x;
        EXPECT_GT(CountChanged(before), label) << sight.x;
        EndHighlight(selected);
    }
}

/// As through glass that is highlighted itself.
TEST_F(SceneInAViewer, OneSeesThroughGlassThatIsSelectedByAPath)
{
    // The bag passes its alpha of 80 on to what hangs in it, and the parts keep their own colours.
    auto* const glass = new QRT3DBagRep;
    glass->SetColorRGBA(0, 0, 0, 80);
    glass->SetTransparentMode(1);
    glass->SetInheritanceMode(QRTInheritance::Alpha);
    auto* const behind = new QRT3DCuboidRep({-1, -1, -9}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, 1);
    scene->AddChild(*glass);
    scene->AddChild(*behind);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    ::list<int> faces;
    // The list keeps addresses of these numbers, so they stay in scope for the whole test.
    int numbers[] = {0, 1, 2, 3, 4, 5};
    for (int& number : numbers)
        faces.Append(&number);
    // Whole parts and single faces, of parts that are stored in different ways, since each may be
    // highlighted along a way of its own.
    const struct
    {
        const char* what;
        QRT3DRep* body;
        ::list<int> faces;
    } cases[] = {
        {"a stored box", Boxes::MakeStoredBox(), {}},
        {"its faces", Boxes::MakeStoredBox(), faces},
        {"a packed box", Boxes::MakePackedBox(), {}},
        {"its faces", Boxes::MakePackedBox(), faces},
        {"a cylinder", new QRT3DCylinderRep({0, 0, -3}, {0, 0, 3}, 4), {}},
        {"a cuboid", new QRT3DCuboidRep({-3, -3, -3}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, 1), {}},
    };
    for (const auto& c : cases) {
        c.body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        glass->AddChild(*c.body);
        viewer->GetMain3DViewpoint()->Set({0, 0, 50}, {0, 0, -1}, {0, 1, 0});
        viewer->Reframe();
        QRT3DRep* const selected = Select({scene, glass, c.body}, c.faces);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> shown = GetPicture();
        // Hides the thing behind the glass while the glass stays selected. What changes is what
        // was seen through it: more than 100 pixels, so that it isn't covered, but under 2,000, as
        // the thing is small.
        behind->SetShowMode(1, 0);
        viewer->GetSupport()->Draw();
        EXPECT_GT(CountChanged(shown), 100) << c.what;
        EXPECT_LT(CountChanged(shown), 2000) << c.what << ": one sees its far wall, too";
        behind->SetShowMode(0, 0);
        EndHighlight(selected);
        c.body->Destroy();
    }
}

/// It is the highlight's colour that tinges what lies behind: neither brown nor grey.
TEST_F(SceneInAViewer, ThinGlassThatAPathSelectsIsAsBrightAsHighlightedGlass)
{
    // Index of the red byte in the middle: (120 * 320 + 160) * 3 = 115,680.
    constexpr std::size_t middle = (Height / 2 * Width + Width / 2) * 3;
    // On white, red drops below 255 only where something darkens the background, so the byte in
    // the middle measures how dark the tinge is.
    viewer->SetBackgroundColor(1, 1, 1, 1);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    auto* const glass = new QRT3DBagRep;
    glass->SetColorRGBA(0, 0, 0, 70);
    glass->SetTransparentMode(1);
    glass->SetInheritanceMode(QRTInheritance::Alpha);
    scene->AddChild(*glass);
    for (QRT3DRep* const box : {Boxes::MakeStoredBox(), Boxes::MakePackedBox()}) {
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        glass->AddChild(*box);
        viewer->GetMain3DViewpoint()->Set({0, 0, 50}, {0.3f, 0.6f, -1}, {0, 1, 0});
        viewer->Reframe();
        box->SetHighlightMode(1, 0);
        viewer->GetSupport()->Draw();
        const int highlighted = GetPicture()[middle];
        box->SetHighlightMode(0, 0);
        QRT3DRep* const selected = Select({scene, glass, box});
        viewer->GetSupport()->Draw();
        // Shows that the glass that is highlighted itself tinges the white. The one selected by
        // its path may be darker by at most 12.
        EXPECT_LT(highlighted, 250) << box->IsA();
        EXPECT_GE(GetPicture()[middle], highlighted - 12) << box->IsA();
        EndHighlight(selected);
        box->Destroy();
    }
}

/// As it does where they are highlighted themselves. Two panes cover a part of them each.
TEST_F(SceneInAViewer, GlassTingesPartsThatAPathSelects)
{
    // Slabs half a unit thick, before the box, which ends at z = 2: the first lies from 3 to 3.5,
    // the second from 5 to 5.5. In x they reach from -4 to 1 and from -2 to 3, so they overlap in
    // part.
    const auto addPane = [&](float x, int red, int blue) {
        auto* const pane = new QRT3DCuboidRep({x, -4, 7 + x}, {5, 0, 0}, {0, 7, 0}, {0, 0, 0.5f}, 1);
        pane->SetColor(QRTGraphicAttributeSet::DirectColor);
        pane->SetColorRGBA(red, 0, blue, 120);
        pane->SetTransparentMode(1);
        scene->AddChild(*pane);
    };
    addPane(-4, 0, 255);
    addPane(-2, 255, 0);
    auto* const part = new QRT3DFilterBagRep;
    scene->AddChild(*part);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    // A plane through the origin that keeps what lies towards negative z, which takes away the
    // half of the box below the panes.
    const float middle[] = {0, 0, 0}, kept[] = {0, 0, -1};
    const int unused = 0;
    const auto cut = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, kept, &unused));
    for (QRT3DRep* const box : {Boxes::MakeStoredBox(), Boxes::MakePackedBox()}) {
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        part->AddChild(*box);
        viewer->GetMain3DViewpoint()->Set({0, 0, 50}, {0.3f, 0.6f, -1}, {0, 1, 0});
        viewer->Reframe();
        for (const bool isCut : {false, true})
            for (const int isSmooth : {0, 1}) {
                // The filter is added and removed within the round, so that it isn't in the bag
                // twice in the next one.
                if (isCut)
                    part->AddFilter(cut.Get());
                viewer->SetAntiAliasingMode(isSmooth);
                box->SetHighlightMode(1, 0);
                viewer->GetSupport()->Draw();
                // The box highlighted by its own mode is the measure. The selection by path must
                // come close to it, while the plain box differs in more than 5,000 pixels.
                const std::vector<unsigned char> tinged = GetPicture();
                box->SetHighlightMode(0, 0);
                viewer->GetSupport()->Draw();
                EXPECT_GT(CountChanged(tinged), 5000) << isCut << isSmooth;
                QRT3DRep* const selected = Select({scene, part, box});
                viewer->GetSupport()->Draw();
                // Smoothing blends the pixels along the edges and so allows twice as many to
                // differ.
                EXPECT_LT(CountChanged(tinged), isSmooth ? 300 : 150) << isCut << isSmooth;
                EndHighlight(selected);
                if (isCut)
                    part->RemoveFilter(cut.Get());
            }
        box->Destroy();
    }
}

/// As where they are highlighted themselves: half of their colours is the picture's.
TEST_F(SceneInAViewer, PartsThatAPathSelectsKeepTheirPicture)
{
    // Two pixels of three bytes, a dark and a light one, which repeat as stripes. Taken without
    // smoothing, they keep sharp borders in which a lost picture would show.
    constexpr unsigned char Grain[] = {150, 100, 50, 250, 220, 180};
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1);
    ::list<int> faces;
    int numbers[] = {0, 1, 2, 3, 4, 5};
    for (int& number : numbers)
        faces.Append(&number);
    for (const QRTTextureFunction function : {QRTTextureModulate, QRTTextureReplace})
        for (QRT3DRep* const box : {Boxes::MakeStoredBox(), Boxes::MakePackedBox()}) {
            auto* const wood =
                new QRTGraphicMaterial(new QRTTexturePixelImage(1, 2, QRTPixelsRGB, Grain), function, QRTTextureNearest,
                                       QRTTextureNearest, QRTMappingInScene, QRTTextureRepeat, QRTTextureRepeat);
            wood->SetPlanar(QRTComponentT, 0, 0.3f, 0, 0);
            // The box gets the material itself and passes it on to what it draws.
            box->SetGraphicMaterial(wood);
            box->SetMaterialInheritance(1);
            box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
            auto* const placed = new QRT3DBagRep;
            placed->AddChild(*box);
            scene->AddChild(*placed);
            viewer->Reframe();
            box->SetHighlightMode(1, 0);
            viewer->GetSupport()->Draw();
            const std::vector<unsigned char> highlighted = GetPicture();
            box->SetHighlightMode(0, 0);
            // An empty list selects the whole part, the other names its six faces; both must look
            // like the box that is highlighted itself.
            for (const ::list<int>& chosen : {::list<int>(), faces}) {
                QRT3DRep* const selected = Select({scene, placed, box}, chosen);
                viewer->GetSupport()->Draw();
                EXPECT_LT(CountChanged(highlighted), 1000) << box->IsA() << function << chosen.Size(); // edges
                EndHighlight(selected);
            }
            // Selects the bag a hundred times over. If each were blended over the one before, the
            // picture would fade to the highlight's colour, so they must count as one.
            constexpr int Many = 100;
            std::vector<QRT3DRep*> selected;
            while (selected.size() < Many)
                selected.push_back(Select({scene, placed}));
            viewer->GetSupport()->Draw();
            EXPECT_LT(CountChanged(highlighted), 1000) << box->IsA() << function << " among many";
            for (QRT3DRep* const each : selected)
                EndHighlight(each);
            box->Destroy();
            placed->Destroy();
        }
}

/// All of its faces, or the whole part.
TEST_F(SceneInAViewer, WhatIsSelectedByAPathIsFilledWhereThatIsWanted)
{
    // Returns how many pixels a selection changes. The frame before is drawn while the highlight
    // exists but isn't in the bag yet.
    const auto countSelected = [&](QRT3DRep& body, bool areFacesNamed, int isFilled) {
        const auto path = QRTMake<QRTRepPath>(viewer->GetMain3DViewpoint());
        path->AddRep(*scene);
        path->AddRep(body);
        ::list<int> faces;
        // Six numbers for each body, though the one made below has a single face, so numbers
        // without a face are part of the test.
        int numbers[] = {0, 1, 2, 3, 4, 5};
        for (int& number : numbers)
            faces.Append(&number);
        if (areFacesNamed)
            path->SetSubElementList(faces);
        path->SetPSOFaceZ(isFilled);
        auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
        selected->SetHighlightMode(1, 0);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> before = GetPicture();
        viewer->GetMain3DViewpoint()->AddRepForHighlight(selected);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> highlighted = GetPicture();
        int changed = 0;
        for (std::size_t i = 0; i < before.size(); i += 3)
            changed += !std::equal(&before[i], &before[i] + 3, &highlighted[i]);
        EndHighlight(selected);
        return changed;
    };
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    const auto makeBody = [] {
        auto* const body = new QRTSurfacicRep;
        const float corners[] = {-4, -3, 0, 4, -3, 0, -4, 3, 0, 4, 3, 0};
        body->AddGeomFace(MakeRectangle(corners, {0, 0, 1}), new QRTGraphicAttributeSet(Boxes::faceLook));
        return body;
    };
    const QRTMathPointf ends[] = {{-5, 0, 0}, {5, 0, 0}};
    const std::pair<const char*, QRT3DRep*> bodies[] = {{"packed", Boxes::MakePackedBox()},
                                                        {"stored", Boxes::MakeStoredBox()},
                                                        {"body", makeBody()},
                                                        {"bar", new QRT3DCylinderRep(ends[0], ends[1], 2)}};
    for (const auto& [name, body] : bodies) {
        body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        scene->AddChild(*body);
        viewer->Reframe();
        for (const bool areFacesNamed : {false, true}) {
            // Lines change few pixels and filling many, so a factor of five tells them apart for
            // each kind of body.
            const int asLines = countSelected(*body, areFacesNamed, 0), filled = countSelected(*body, areFacesNamed, 1);
            EXPECT_GT(filled, 5 * asLines) << name << areFacesNamed;
            EXPECT_GT(filled, 1000) << name << areFacesNamed;
        }
        scene->RemoveChild(*body);
        body->Destroy();
    }
}

/// A screw in a ship: what lies in it stays hidden, also where that is cut.
TEST_F(SceneInAViewer, DetailsOfHugeModelsShowNoLinesBehindFaces)
{
    constexpr float Far = 5e4f; // faces of cuts come nearer by a millionth of the whole depth
    // Places a box of the given size, if wanted with a filter that cuts it. The sphere grows with
    // the size and has its middle in the box's own origin, as the bag moves it.
    const auto add = [&](const QRTMathVectorf& place, float size, QRTVisFilter* cut = nullptr) {
        QRT3DRep* const box = Boxes::MakePackedBoxOf({size, size, size});
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f * size, 0));
        auto* const placed = new QRT3DFilterBagRep;
        if (cut)
            placed->AddFilter(cut);
        placed->SetMatrix(QRT4x4Matrix(place));
        placed->AddChild(*box);
        scene->AddChild(*placed);
    };
    add({0, 0, 0}, 1);
    const float middle[] = {0, 0, 0}, kept[] = {1, 0, 0};
    const int unused = 0;
    // Half as large and at z = 0.5, it reaches from -0.5 to 1.5 and so lies wholly inside the
    // first box. The cut takes one half of it, and its cut face must stay hidden as well.
    add({0, 0, 0.5f}, 0.5f, QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, kept, &unused)).Get());
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::HidingFaces | QRTViewMode::Edges | QRTViewMode::Outlines, 1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTParallelProjection);
    camera.Set({0, 0, 50}, {0.1f, 0.1f, -1}, {0, 1, 0});
    // Frames the first box alone, whatever else is in the scene, so that the pictures can be
    // compared.
    const auto draw = [&] {
        viewer->ReframeOn(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        viewer->GetSupport()->Draw();
    };
    draw();
    const std::vector<unsigned char> alone = GetPicture();
    // Two boxes 50,000 before and behind, beside what the camera shows. They stretch the depths to
    // about 100,000, while the part of interest is 4 high. Lines from inside it must still not
    // come through.
    add({Far / 10, 0, Far}, 1);
    add({Far / 10, 0, -Far}, 1);
    draw();
    EXPECT_LT(CountChanged(alone), 20);
}

/// The eye stands above the ground, and nothing near it.
TEST_F(SceneInAViewer, HidesLinesInsideFarWallsOnAWideGround)
{
    // The line lies 500 behind the wall at a distance of two million, a difference of a fortieth
    // of a per cent. The ground reaches past the eye and so stretches the depths from near to far.
    constexpr float Reach = 2.5e6f, Half = 50000, Inside = 500;
    const float line[] = {Inside, 0, -Half / 2, Inside, 0, Half / 2};
    // The order matters below: the wall comes first, as it is hidden later, and the ground last,
    // as it gets the larger sphere.
    QRT3DRep* const reps[] = {
        new QRT3DCustomRep(MakeRectangle({0, -Half, -Half, 0, Half, -Half, 0, -Half, Half, 0, Half, Half}, {-1, 0, 0}),
                           Boxes::faceLook),
        new QRT3DCustomRep(new QRT3DLineGP(line, 2, 0, QRT3DLineGP::Segments),
                           Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 0, 0)),
        new QRT3DCustomRep(
            MakeRectangle({-Reach, -Reach, -Half, Reach, -Reach, -Half, -Reach, Reach, -Half, Reach, Reach, -Half},
                          {0, 0, 1}),
            Boxes::faceLook)};
    for (QRT3DRep* const rep : reps) {
        rep->SetBoundingElement(QRT3DBoundingSphere({}, rep == reps[2] ? 2 * Reach : 2 * Half, 0));
        scene->AddChild(*rep);
    }
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set({-2e6f, 0, 0}, {1, 0, 0}, {0, 0, 1});
    // The target is at the wall, as far away as it is from the eye.
    camera.SetFocus(2e6f);
    viewer->GetSupport()->Draw();
    EXPECT_EQ(CountRed(), 0);
    // Without the wall the line is seen, so it was the wall that hid it. From so far it covers
    // just a few pixels.
    reps[0]->SetShowMode(1, 0);
    viewer->GetSupport()->Draw();
    EXPECT_GT(CountRed(), 3);
}

/// A hall of 20 m, with plates that stand 2 mm before its end.
struct HallInAViewer : SceneInAViewer
{
    // Hangs 24 plates before the end wall, in six columns and four rows, 900 apart. Each is 1
    // thick, from x = 9,997 to 9,998, and the wall stands at 10,000. The walls are added after
    // them as child 24, a place that the tests count on.
    HallInAViewer()
    {
        for (int i = 0; i < 24; ++i) {
            const float y = static_cast<float>(i % 6 - 3) * 900 + 400, z = static_cast<float>(i / 6 - 2) * 900 + 400;
            QRT3DRep* const plate = Boxes::MakePackedBoxOf({0.1f, 100, 100});
            plate->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 400, 0));
            auto* const placed = new QRT3DBagRep;
            placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(9997.5f, y, z)));
            placed->AddChild(*plate);
            placed->SetColor(QRTGraphicAttributeSet::DirectColor);
            // Green differs from plate to plate, so that a change of which one is in front would
            // show in the picture.
            placed->SetColorRGBA(40, 10 * i, 200, 255);
            placed->SetInheritanceMode(QRTInheritance::Colors);
            scene->AddChild(*placed);
        }
        QRT3DRep* const walls = Boxes::MakeBoxByNormals(true, {2000, 1000, 1000});
        walls->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 12500, 0));
        scene->AddChild(*walls);
        scene->AddChild(*new QRT3DLightSourceRep);
        viewer->GetSupport()->DisableLighting(1);
        // The eye stands inside the hall, 1,000 from the end behind it and about 19,000 from the
        // plates that it looks at.
        camera.Set(Eye, {1, 0, 0}, {0, 0, 1});
        camera.SetAngle(12);
    }

    // Sets how far the target is from the eye and draws at once. The tests change this distance
    // from 18,000 to 1 and expect the same order of what lies in front.
    void Draw(float focus)
    {
        camera.SetFocus(focus);
        viewer->GetSupport()->Draw();
    }

    // A distance right before the eye at which things must still be seen.
    static constexpr float Near = 12;
    const QRTMathPointf Eye{-9000, 100, 50};
    // Can be bound here, because the viewer belongs to the base class and exists before the
    // members of this one.
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
};

// A near target could lead the camera to begin its depths close to the eye, which leaves little
// precision for the far end, where the plates stand 2 before the wall. The picture with the target
// far away is the measure.
TEST_F(HallInAViewer, KeepsItsOrderWhereTheTargetLiesInTheAirBesideTheEye)
{
    Draw(18000);
    const std::vector<unsigned char> usual = GetPicture();
    for (const float focus : {3000.f, 400.f, 60.f, 30.f, 1.f}) {
        Draw(focus);
        EXPECT_LT(CountChanged(usual), 20) << focus;
    }
    const auto path = QRTRef<QRTRepPath>::Take(new QRTRepPath(&camera));
    path->AddRep(*scene);
    // Child 24 are the walls, which surround the eye and are thus the hardest thing to place in
    // depth.
    path->AddRep(*(*scene->GetChildren())[24]); // the hall round the eye
    auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
    camera.AddRepForHighlight(selected);
    // The same comparison with the hall selected, as highlights must use the same depths as the
    // frame.
    Draw(18000);
    const std::vector<unsigned char> highlighted = GetPicture();
    Draw(30);
    EXPECT_LT(CountChanged(highlighted), 20) << "selected";
    EndHighlight(selected);
}

// A red sheet hangs 0.3 before the end wall and fills the window. At a distance of about 19,000
// one pixel of wall coming through would lower the count.
TEST_F(HallInAViewer, ShowsAPictureRightBeforeItsEndWhole)
{
    for (int plate = 0; plate < 24; ++plate)
        (*scene->GetChildren())[plate]->SetShowMode(1, 0);
    constexpr float Place = 9999.7f, Half = 3000;
    auto* const picture = new QRT3DCustomRep(
        MakeRectangle({Place, -Half, -Half, Place, Half, -Half, Place, -Half, Half, Place, Half, Half}, {-1, 0, 0}),
        Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 255, 0, 0));
    picture->SetBoundingElement(QRT3DBoundingSphere({Place, 0, 0}, 5 * Half, 0));
    scene->AddChild(*picture);
    camera.SetAngle(4);
    for (int step = 0; step < 8; ++step) {
        // The eye steps forwards by 30 each time, up to 210, so that rounding of the depths falls
        // differently.
        camera.Set(Eye + QRTMathVectorf(30.f * step, 0, 0), {1, 0.05f, 0}, {0, 0, 1});
        Draw(18000);
        EXPECT_EQ(CountRed(), Width * Height) << step;
    }
}

/// Their spheres hold the eye.
TEST_F(HallInAViewer, KeepsItsOrderWhereLargeThingsPassTheEye)
{
    // A line along the whole hall that passes the eye 400 aside and 450 below it.
    const float ends[] = {-9900, 500, -400, 9900, 500, -400};
    auto* const pipe = new QRT3DCurvedPipeRep(20, 1);
    // One primitive for each level of detail that the pipe has, all with the same points. Each
    // ring has three corners round the axis, 20 away from it.
    for (int i = 0; i < pipe->GetNbSags(); ++i) {
        float down[] = {-1, 0, 0}, up[] = {1, 0, 0};
        auto* const rings = new float[]{-9900, 500, -380, -9900, 480, -420, -9900, 520, -420,
                                        9900,  500, -380, 9900,  480, -420, 9900,  520, -420};
        pipe->AddLOD(i,
                     new QRT3DCurvedPipeGP(new float[]{-9900, 500, -400, 9900, 500, -400}, 2, rings, 3, down, up, 20));
    }
    auto* const curve = new QRT3DCurveRep;
    curve->AddWireframeLOD(0, new QRT3DPolylineGP(ends, 2, 1), 1);
    // Half of the length is 9,900, so the sphere round the middle, with a radius of 9,920, holds
    // the eye although nothing of the part is near it.
    for (QRT3DRep* const rep : {static_cast<QRT3DRep*>(pipe), static_cast<QRT3DRep*>(curve)})
        rep->SetBoundingElement(QRT3DBoundingSphere({0, 500, -400}, 9920, 0));
    const QRTMathPoint2Df way[] = {{-9900, 0}, {9900, 0}};
    auto* const plan = new QRT2DBagRep;
    plan->AddChild(*new QRT2DCustomRep(new QRT2DLineGP(way, 2, 1, QRT2DLineGP::Polyline), {}));
    // One example of each kind of rep, as the distance to the eye has to be found from the shape
    // of each in its own way.
    const struct
    {
        const char* what;
        QRT3DRep* rep;
    } cases[] = {
        {"a fine ground", MakeFineRectangle({-9900, -2900, -900}, {19800, 0, 0}, {0, 5800, 0}, Boxes::faceLook)},
        {"a bar", new QRT3DCylinderRep(QRTMathPointf(ends), QRTMathPointf(ends + 3), 20)},
        {"a pipe", pipe},
        {"a line", new QRT3DLineRep(ends)},
        {"a curve", curve},
        {"a plan on the ground", new QRT2DTo3DRep(plan, {0, 0, -800}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed)},
        {"a wall", new QRT3DCuboidRep({-9900, 500, -900}, {19800, 0, 0}, {0, 200, 0}, {0, 0, 500}, 1)},
    };
    for (const auto& c : cases) {
        scene->AddChild(*c.rep);
        Draw(18000);
        const std::vector<unsigned char> usual = GetPicture();
        // A target 30 before the eye. If the sphere alone counted, the depths would have to begin
        // at the eye and the plates would lose their order.
        Draw(30);
        EXPECT_LT(CountChanged(usual), 20) << c.what;
        c.rep->Destroy();
    }
}

// Cut parts need their cut faces closed, and what a cut takes away may be the very piece that is
// near the eye. The order at the far end of the hall has to hold with these, too.
TEST_F(HallInAViewer, KeepsItsOrderWhileAPartInItIsCut)
{
    QRT3DRep* const box = Boxes::MakePackedBoxOf({30, 30, 30});
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 190, 0));
    const struct
    {
        const char* what;
        QRT3DRep* rep;
        // A point on the plane of the cut, and the direction of the side that is kept.
        QRTMathPointf place;
        QRTMathVectorf kept;
    } cases[] = {
        {"a box", box, {}, {1, 0, 0}},
        {"a wall beside the eye",
         new QRT3DCuboidRep({-9900, 500, -900}, {19800, 0, 0}, {0, 200, 0}, {0, 0, 500}, 1),
         Eye,
         {1, 0, 0}},
        {"a fine ground",
         MakeFineRectangle({-9900, -2900, -900}, {19800, 0, 0}, {0, 5800, 0}, Boxes::faceLook),
         Eye,
         {0, 1, 0}},
        {"a rock round the eye",
         new QRT3DCuboidRep(Eye - QRTMathVectorf(900, 900, 900), {1800, 0, 0}, {0, 1800, 0}, {0, 0, 1800}, 1),
         Eye - QRTMathVectorf(800, 0, 0),
         {-1, 0, 0}},
    };
    for (const auto& c : cases) {
        auto* const half = new QRT3DFilterBagRep;
        const int unused = 0;
        // The reference ends with the statement, so the bag must hold the filter from here on.
        half->AddFilter(
            QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, c.place.Data(), c.kept.Data(), &unused)).Get());
        half->AddChild(*c.rep);
        scene->AddChild(*half);
        Draw(18000);
        const std::vector<unsigned char> usual = GetPicture();
        Draw(30);
        EXPECT_LT(CountChanged(usual), 20) << c.what;
        half->Destroy();
    }
}

/// Their spheres reach to the eye, and all of their triangles would take too long.
TEST_F(HallInAViewer, HasRoomAboveThousandsOfPipes)
{
    // Draws with a near target and asks where the camera then begins its depths. The larger the
    // number, the more precision is left for what is far.
    const auto getStart = [&] {
        Draw(30);
        return camera.GetStartOfDepths();
    };
    const QRTMathVectorf half(9900, 1, 1);
    // The box measures 5, 3 and 2 from its middle, so these scales make it 9,900 by 1 by 1 to each
    // side, like the cylinders and blocks.
    QRT3DRep* const body = Boxes::MakePackedBoxOf({half.x / 5, half.y / 3, half.z / 2});
    body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), half.Length(), 0));
    const struct
    {
        const char* what;
        std::function<QRT3DRep*(const QRTMathPointf&)> make;
    } cases[] = {
        {"cylinders",
         [&](const QRTMathPointf& middle) {
             const QRTMathVectorf along(half.x, 0, 0);
             return new QRT3DCylinderRep(middle - along, middle + along, half.y);
         }},
        {"blocks",
         [&](const QRTMathPointf& middle) {
             return new QRT3DCuboidRep(middle - half, {2 * half.x, 0, 0}, {0, 2 * half.y, 0}, {0, 0, 2 * half.z}, 1);
         }},
        {"placed bodies",
         [&](const QRTMathPointf& middle) {
             auto* const placed = new QRT3DBagRep;
             // All of them show the same body, so it is their matrices that tell where they are.
             placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(middle)));
             placed->AddChild(*body);
             return placed;
         }},
    };
    const float usual = getStart();
    EXPECT_GT(usual, 100);
    for (const auto& [what, make] : cases) {
        auto* const pipes = new QRT3DBagRep;
        // From y = -2,900 up to 2,796 in steps of 3.8, at z = -900, which is 950 below the eye.
        // Their spheres of 9,900 all hold the eye, but none of them is closer than the floor they
        // cover, so the start must not move at all.
        for (int i = 0; i < 1500; ++i)
            pipes->AddChild(*make({0, 3.8f * static_cast<float>(i) - 2900, -900}));
        scene->AddChild(*pipes);
        EXPECT_EQ(getStart(), usual) << what;
        // One more, with its middle 12 below the eye. Its surface is nearer still, so the depths
        // must begin before 12.
        QRT3DRep* const beside = make({0, Eye.y, Eye.z - Near});
        pipes->AddChild(*beside);
        EXPECT_LT(getStart(), Near) << what;
        beside->Destroy();
        // Destroying the rep takes it out of its bag, and the start must return to the very same
        // number.
        EXPECT_EQ(getStart(), usual) << what;
    }
    QRTVizVertexBuffer& points = *static_cast<QRTVizVertexBufferRep*>(body)->GetVertexBuffer();
    // Raises the shared body by 50 + 900 - 12 = 938, which brings the placed bodies from z = -900
    // to 38, 12 below the eye. No matrix and no sphere changes, only the points.
    for (unsigned i = 0; i < points.GetNumberOfVertices(); ++i)
        points.GetVertices()[3 * i + 2] += Eye.z + 900 - Near;
    // Comes after the points were written, so that the next frame works with the new ones.
    points.ResetStorage();
    EXPECT_LT(getStart(), Near) << "moved vertices";
}

/// All of it lies where one would look for the nearest part.
TEST_F(HallInAViewer, HasRoomBeforeAFineSeat)
{
    constexpr float Away = 50, Size = 60;
    // A rectangle of 60 by 60 across the hall, 50 behind the eye, made of 20,000 triangles. None
    // of it is nearer than 50, and the corners are about 66 away.
    scene->AddChild(*MakeFineRectangle(Eye - QRTMathVectorf(Away, Size / 2, Size / 2), {0, Size, 0}, {0, 0, Size},
                                       Boxes::faceLook));
    camera.SetFocus(30);
    // Works out the camera's depths without drawing a frame: first its planes for the size of the
    // window, then the shared step for the views that are shown.
    camera.SetNearFar(Width, Height, viewer->GetSupport()->GetMMInSupportUnit());
    ::list<QRTViewpoint> shown;
    shown.Append(&camera);
    QRT3DViewpoint::SpreadDepths(shown, *viewer->GetSupport());
    EXPECT_FLOAT_EQ(camera.GetStartOfDepths(), 32);
}

// Red squares appear 12 before the eye by each way in which a rep can reach the view. The depths
// were settled without them by the frame before, so the camera has to notice them and begin
// nearer.
TEST_F(HallInAViewer, ShowsWhatStandsBesideTheEye)
{
    const QRTGraphicAttributeSet red = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 255, 0, 0);
    // A square of 4 by 4 that faces the eye. Without a bounding sphere nothing tells the camera
    // where it is but the shape itself.
    const auto make = [&](const QRTMathPointf& m, bool isMeasured = true) {
        auto* const rep = new QRT3DCustomRep(
            MakeRectangle({m.x, m.y - 2, m.z - 2, m.x, m.y + 2, m.z - 2, m.x, m.y - 2, m.z + 2, m.x, m.y + 2, m.z + 2},
                          {-1, 0, 0}),
            red);
        if (isMeasured)
            rep->SetBoundingElement(QRT3DBoundingSphere(m, 3, 0));
        return rep;
    };
    const QRTMathPointf place = Eye + QRTMathVectorf(Near, 0, 0);
    // Made at the origin and put before the eye later by its bag, after a frame has seen it far
    // away.
    auto* const moved = new QRT3DBagRep;
    moved->AddChild(*make({}));
    const struct
    {
        const char* what;
        QRT3DRep* rep;
        // The lambdas capture nothing, so they turn into plain function pointers.
        void (*add)(QRT3DViewpoint&, QRT3DRep*);
    } cases[] = {
        {"a part", make(place), [](auto& view, auto* rep) { view.AddRep(rep); }},
        {"a fine one", MakeFineRectangle(place - QRTMathVectorf(0, 900, 900), {0, 0, 1800}, {0, 1800, 0}, red),
         [](auto& view, auto* rep) { view.AddRep(rep); }},
        {"one that nobody has measured", make(place, false), [](auto& view, auto* rep) { view.AddRep(rep); }},
        {"one that moves there", moved, [](auto& view, auto* rep) { view.AddRep(rep); }},
        {"a highlighted one", make(place), [](auto& view, auto* rep) { view.AddRepForHighlight(rep); }},
        {"a furtive one", make(place), [](auto& view, auto* rep) { view.AddFurtiveRep(rep); }},
        {"a dialog's", make(place),
         [](auto& view, auto* rep) {
             // The flag decides where AddRep puts reps, so it is taken back at once; otherwise the
             // next case would land in the dialog as well.
             view.SetAddToDialogFlag(1);
             view.AddRep(rep);
             view.SetAddToDialogFlag(0);
         }},
    };
    for (const auto& c : cases) {
        Draw(30);
        // Shows that the rep of the last case is gone and that the view is free before the next
        // one comes.
        EXPECT_EQ(CountRed(), 0) << c.what;
        c.add(camera, c.rep);
        if (c.rep == moved) {
            Draw(30);
            // Nothing but the matrix changes between the two frames, so the camera has to go by it
            // and not by what it knew of the bag.
            moved->SetMatrix(QRT4x4Matrix(QRTMathVectorf(place)));
        }
        Draw(30);
        EXPECT_GT(CountRed(), 5000) << c.what;
        c.rep->Destroy();
    }
    viewer->Draw();
    Turn();
    EXPECT_EQ(CountRed(), 0);
    QRT3DRep* const band = make(place);
    // Comes after a finished frame and is shown by an empty pair of Begin and End, without a new
    // one. There the depths of the last frame don't reach as near as 12, and the band must still
    // be whole.
    camera.AddFurtiveRep(band);
    viewer->BeginDrawElement();
    viewer->EndDrawElement(0);
    EXPECT_GT(CountRed(), 5000) << "over the last picture";
    band->Destroy();
}

/// The eye stands in what is cut away of two blocks.
TEST_F(HallInAViewer, HidesGlassBehindThinLabels)
{
    // A square across the line of sight at the given distance from the eye; a negative one puts it
    // behind.
    const auto add = [&](float away, float half, const QRTGraphicAttributeSet& look) {
        const QRTMathPointf m = Eye + QRTMathVectorf(away, 0, 0);
        auto* const rep = new QRT3DCustomRep(MakeRectangle({m.x, m.y - half, m.z - half, m.x, m.y + half, m.z - half,
                                                            m.x, m.y - half, m.z + half, m.x, m.y + half, m.z + half},
                                                           {-1, 0, 0}),
                                             look);
        rep->SetBoundingElement(QRT3DBoundingSphere(m, 2 * half, 0));
        scene->AddChild(*rep);
        return rep;
    };
    QRTGraphicAttributeSet glass = Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, 0, 0, 255);
    glass.SetColorRGBA(0, 0, 255, 100);
    glass.SetTransparentMode(1);
    const struct
    {
        float away, behind;
        bool isBesideSomething; // and its target is near
    } cases[] = {{18000, 12, true}, {3000, 3, false}};
    // The glass is 12 behind the label at 18,000, or 3 behind at 3,000. In the first case
    // something stands 50 behind the eye and the target is 30 away, which draws the depths near.
    for (const auto& [away, behind, isBesideSomething] : cases) {
        QRT3DRep* const beside = add(isBesideSomething ? -50 : -5000, 30, Boxes::faceLook);
        const float focus = isBesideSomething ? 30 : away;
        // The half sides grow with the distance, so both cases look equally large. The label has a
        // thirtieth of it and the glass a thirty-third, so the glass lies wholly behind the label
        // and adding it may change nothing.
        add(away, away / 30, Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, 255, 255, 255));
        Draw(focus);
        const std::vector<unsigned char> label = GetPicture();
        add(away + behind, away / 33, glass);
        Draw(focus);
        EXPECT_EQ(CountChanged(label), 0) << away;
        beside->Destroy();
    }
}

// Two equal faces of one body, 2 apart at a distance of 3,000. Selecting the front one has to
// change all of its pixels, and selecting the one behind none.
TEST_F(HallInAViewer, ShowsFacesThatAreSelectedAloneButNotThroughCovers)
{
    constexpr float Away = 3000, Half = 100;
    const QRTGraphicAttributeSet blue = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 0, 0, 255);
    auto* const cover = new QRTSurfacicRep;
    for (const float depth : {0.f, 2.f}) {
        const QRTMathPointf m = Eye + QRTMathVectorf(Away + depth, 0, 0);
        const float corners[] = {m.x, m.y - Half, m.z - Half, m.x, m.y + Half, m.z - Half,
                                 m.x, m.y - Half, m.z + Half, m.x, m.y + Half, m.z + Half};
        cover->AddGeomFace(MakeRectangle(corners, {-1, 0, 0}), new QRTGraphicAttributeSet(blue));
    }
    cover->SetBoundingElement(QRT3DBoundingSphere(Eye + QRTMathVectorf(Away, 0, 0), 2 * Half, 0));
    Draw(Away);
    const std::vector<unsigned char> empty = GetPicture();
    scene->AddChild(*cover);
    Draw(Away);
    const std::vector<unsigned char> shown = GetPicture();
    // The number of pixels that the cover takes, from the picture without it.
    const int size = CountChanged(empty);
    EXPECT_GT(size, 1000);
    for (const int face : {0, 1}) {
        QRT3DRep* const selected = SelectFace({scene, cover}, face);
        Draw(Away);
        // Exact in both cases: a smaller number for face 0 would mean gaps in its filling, and a
        // change for face 1 that it comes through the one in front.
        EXPECT_EQ(CountChanged(shown), face == 0 ? size : 0) << face;
        EndHighlight(selected);
    }
}

/// The hall goes on beside the eye, and far behind the wall.
TEST_F(HallInAViewer, HidesSelectedPartsBehindWallsInDrawingsByDepth)
{
    // The sizes are scales for the box of 5, 3 and 2. The part is thus 25 deep, 90 and 60 to each
    // side, and the wall 5, 300 and 200, enough to hide it.
    const auto add = [&](float away, float deep, float half) {
        QRT3DRep* const box = Boxes::MakePackedBoxOf({deep, half, half});
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 4 * half, 0));
        auto* const placed = new QRT3DBagRep;
        placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(Eye) + QRTMathVectorf(away, 0, 0)));
        placed->AddChild(*box);
        scene->AddChild(*placed);
        return placed;
    };
    constexpr float Away = 3000;
    QRT3DBagRep* const part = add(Away + 100, 5, 30);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::HidingFaces | QRTViewMode::Edges, 1);
    // The first round has no wall, and selecting the part must show; the second adds the wall 100
    // before it, and nothing may change.
    for (const bool isHidden : {false, true}) {
        if (isHidden)
            add(Away, 1, 100);
        Draw(Away);
        const std::vector<unsigned char> before = GetPicture();
        const auto path = QRTMake<QRTRepPath>(&camera);
        path->AddRep(*scene);
        path->AddRep(*part);
        auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
        selected->SetHighlightMode(1, 0);
        camera.AddRepForHighlight(selected);
        Draw(Away);
        EXPECT_EQ(CountChanged(before) == 0, isHidden);
        EndHighlight(selected);
        if (isHidden) {
            // The part also hides behind the wall when it is furtive, without any highlight.
            camera.AddFurtiveRep(part);
            Draw(Away);
            EXPECT_EQ(CountChanged(before), 0) << "furtive";
            camera.RemoveFurtiveRep(part);
        }
    }
}

// The eye stands in the middle of a block that is cut away up to a few units before it, so the cut
// face is all that is seen. It has to be there, and of two such faces the nearer must win.
TEST_F(HallInAViewer, ShowsCutsBesideTheEye)
{
    const auto addBlock = [&](float distance, int red, int green) {
        // Reaches 1,500, 900 and 600 from the eye, so its cut fills the window.
        QRT3DRep* const block = Boxes::MakePackedBoxOf({300, 300, 300});
        block->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 1900, 0));
        auto* const placed = new QRT3DBagRep;
        placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(Eye)));
        placed->SetColor(QRTGraphicAttributeSet::DirectColor);
        placed->SetColorRGBA(red, green, 0, 255);
        placed->SetInheritanceMode(QRTInheritance::Colors);
        placed->AddChild(*block);
        auto* const half = new QRT3DFilterBagRep;
        // The plane stands the given distance before the eye, and what lies beyond it is kept.
        const float middle[] = {Eye.x + distance, 0, 0}, kept[] = {1, 0, 0};
        const int unused = 0;
        half->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, kept, &unused)).Get());
        half->AddChild(*placed);
        scene->AddChild(*half);
        return half;
    };
    addBlock(Near, 0, 255);
    // The green cut stands at 12. The red one at 8 must cover it in all 76,800 pixels, and at 16
    // it must not be seen at all.
    for (const float distance : {Near - 4, Near + 4}) {
        QRTRep* const red = addBlock(distance, 255, 0);
        Draw(30);
        EXPECT_EQ(CountRed(), distance < Near ? Width * Height : 0);
        red->Destroy();
    }
}

/// The cut in front of it is none of its own.
TEST_F(SceneInAViewer, ASelectedFaceStaysBehindTheCutOfItsPart)
{
    // Keeps the lower half. The eye looks down from above, so the closed cut is the nearest face
    // of what is left, and it has no number among the faces that can be selected.
    const float origin[] = {0, 0, 0}, kept[] = {0, 0, -1};
    const int unused = 0;
    auto* const cut = new QRT3DFilterBagRep;
    cut->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, origin, kept, &unused)).Get());
    scene->AddChild(*cut);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set({30, -40, 50}, {-30, 40, -50}, {0, 0, 1});
    for (QRT3DRep* const box : {Boxes::MakeStoredBox(), Boxes::MakePackedBox()}) {
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        cut->AddChild(*box);
        viewer->Reframe();
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> before = GetPicture();
        for (int face = 0; face < 6; ++face) {
            QRT3DRep* const selected = SelectFace({scene, cut, box}, face);
            viewer->GetSupport()->Draw();
            const bool isSeen = face == 2 || face == 5; // in front, and at the right
            const int changed = CountChanged(before);   // a few pixels along the border
            // The two faces that are seen must be filled. The others are cut away, turned away or
            // hidden by the cut, and selecting them may change a few pixels at most.
            EXPECT_TRUE(isSeen ? changed > 500 : changed < 100) << face << ": " << changed;
            EndHighlight(selected);
        }
        cut->RemoveChild(*box);
        box->Destroy();
    }
}

/// Its cut face too, which only closing it makes.
TEST_F(SceneInAViewer, APartThatIsCutIsFilledUnderTheMouse)
{
    const float origin[] = {0, 0, 0}, kept[] = {0, 0, -1};
    const int unused = 0;
    auto* const cut = new QRT3DFilterBagRep;
    cut->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, origin, kept, &unused)).Get());
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    cut->AddChild(*box);
    scene->AddChild(*cut);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->GetMain3DViewpoint()->Set({30, -40, 50}, {-30, 40, -50}, {0, 0, 1});
    viewer->Reframe();
    Turn();
    const std::vector<unsigned char> before = GetPicture();
    // Hides the box for a frame to find out how many pixels it takes, cut face included, and shows
    // it again for the highlight.
    box->SetShowMode(1, 0);
    viewer->GetSupport()->Draw();
    const int size = CountChanged(before);
    box->SetShowMode(0, 0);
    viewer->GetSupport()->Draw();
    QRTRepPath path(viewer->GetMain3DViewpoint());
    // The type is spelled out, as the three pointers have different ones.
    for (const QRTRep* const rep : std::initializer_list<const QRTRep*>{scene, cut, box})
        path.AddRep(*rep);
    path.SetFurtive(1);
    path.SetPSOFaceZ(1);
    box->SetHighlightMode(1, 0);
    viewer->DrawElement(path);
    EXPECT_GT(size, 1000);
    // Nine tenths of these pixels must change. The cut face takes a good share of them from this
    // side, so filling the box's own faces alone wouldn't be enough.
    EXPECT_GT(CountChanged(before), size * 9 / 10);
}

/// Its far side, which comes through there, may lie in another light.
TEST_F(SceneInAViewer, ASelectedFaceIsLitAsItsPartUpToItsHorizon)
{
    constexpr int Rows = 36, Columns = 4;
    std::vector<float> points, normals;
    std::vector<int> triangles;
    // The radius grows from 4 to 8 over a depth of 10, in four steps with 36 corners each.
    for (int row = 0; row < Rows; ++row) // a horn, seen from within
        for (int column = 0; column <= Columns; ++column) {
            const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(row) / Rows, c = std::cos(turn),
                        s = std::sin(turn), part = static_cast<float>(column) / Columns;
            // The radius gains 8 * part for a step in which the depth gains 10, so the slope is 8
            // * part / 10. The normal with that slope is at right angles to the wall and points
            // inwards; dividing by size makes its length 1.
            const float radius = 4 + 4 * part * part, slope = 8 * part / 10, size = std::hypot(1.f, slope);
            points.insert(points.end(), {radius * c, radius * s, -10 * part});
            normals.insert(normals.end(), {-c / size, -s / size, -slope / size});
            // The remainder leads from the last row back to the first, so the ring closes without
            // double points.
            const int here = 3 * (row * (Columns + 1) + column), next = 3 * ((row + 1) % Rows * (Columns + 1) + column);
            if (column < Columns)
                triangles.insert(triangles.end(), {here, next, next + 3, here, next + 3, here + 3});
        }
    const int count = static_cast<int>(points.size());
    auto* const horn = new QRTSurfacicRep;
    horn->AddGeomFace(new QRT3DFaceGP(points.data(), count, normals.data(), count, triangles.data(),
                                      static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                                      nullptr, 0,
                                      QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals),
                      new QRTGraphicAttributeSet(Boxes::faceLook));
    horn->AddBoundingElement({QRTMathPointf(0, 0, -5), 10, 0});
    scene->AddChild(*horn);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    int others = 0;
    for (int step = 0; step < 10; ++step) {
        camera.Set({}, {0.2f, 0.4f + 0.03f * static_cast<float>(step), 1}, {0, 0, 1});
        viewer->Reframe();
        // The horn highlighted as a whole is the measure for its one face selected alone; both
        // show the same surface in the same colour.
        horn->SetHighlightMode(1, 0);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> whole = GetPicture();
        horn->SetHighlightMode(0, 0);
        const auto path = QRTMake<QRTRepPath>(&camera);
        path->AddRep(*scene);
        path->AddRep(*horn);
        ::list<int> faces;
        int face = 0;
        faces.Append(&face);
        path->SetSubElementList(faces);
        path->SetPSOFaceZ(1);
        auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
        selected->SetHighlightMode(1, 0);
        camera.AddRepForHighlight(selected);
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> alone = GetPicture();
        // Compares the red channel and allows 20 for small differences of shading. Beyond that, a
        // pixel shows a piece of the wall that is lit from another side. Ten views are added up,
        // and none may have such a pixel.
        for (std::size_t i = 0; i < alone.size(); i += 3)
            others += std::abs(alone[i] - whole[i]) > 20;
        EndHighlight(selected);
    }
    EXPECT_EQ(others, 0);
}

// A line has no face to fill, so a selection that cared for faces alone would leave the picture as
// it was.
TEST_F(SceneInAViewer, ALineThatIsSelectedByAPathIsSeen)
{
    const float points[] = {-5, -3, 0, 5, 3, 0};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    auto* const line = new QRT3DCustomRep(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), look);
    line->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6, 0));
    scene->AddChild(*line);
    viewer->Reframe();
    viewer->GetSupport()->Draw();
    const std::vector<unsigned char> before = GetPicture();
    const auto path = QRTMake<QRTRepPath>(viewer->GetMain3DViewpoint());
    path->AddRep(*scene);
    path->AddRep(*line);
    auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
    selected->SetHighlightMode(1, 0);
    viewer->GetMain3DViewpoint()->AddRepForHighlight(selected);
    viewer->GetSupport()->Draw();
    EXPECT_NE(GetPicture(), before);
    EndHighlight(selected);
}

// The highlight isn't told that the bag moved. It has to be drawn at the new place, just as one
// that is made after the move.
TEST_F(SceneInAViewer, APartThatIsSelectedByAPathStaysSoWhereverItGoes)
{
    auto* const place = new QRT3DBagRep;
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    place->AddChild(*box);
    scene->AddChild(*place);
    viewer->Reframe();
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // Makes the highlight and draws a frame with it; its counterpart below ends it and draws
    // again.
    const auto select = [&] {
        const auto path = QRTMake<QRTRepPath>(&camera);
        for (const QRTRep* const rep :
             {static_cast<QRTRep*>(scene), static_cast<QRTRep*>(place), static_cast<QRTRep*>(box)})
            path->AddRep(*rep);
        auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
        selected->SetHighlightMode(1, 0);
        camera.AddRepForHighlight(selected);
        viewer->GetSupport()->Draw();
        return selected;
    };
    const auto deselect = [&](QRTVizBasePathElementRep* selected) {
        EndHighlight(selected);
        viewer->GetSupport()->Draw();
    };
    QRTVizBasePathElementRep* selected = select();
    for (const float distance : {60.f, 20.f}) {
        // Moves along the line of sight, so the part stays in view while its size and depth
        // change; the second move is back towards the eye.
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(camera.GetSightDirection()) * distance));
        viewer->GetSupport()->Draw();
        const std::vector<unsigned char> moved = GetPicture();
        deselect(selected);
        // Shows that the moved part was lit at all. Selecting it anew must then give the same
        // picture to the byte.
        EXPECT_NE(GetPicture(), moved) << distance;
        selected = select();
        EXPECT_EQ(GetPicture(), moved) << distance;
    }
    deselect(selected);
}

// Glass lies on a plate in one plane, each turned differently, so their depths at a pixel differ
// by rounding. The glass must cover the plate as evenly as it does when the plate lies a little
// lower.
TEST_F(SceneInAViewer, APartThatOneSeesThroughCoversWhatItTouches)
{
    const float corners[] = {-8, -5, 0, 8, -5, 0, -8, 5, 0, 8, 5, 0};
    QRTGraphicAttributeSet glass = Boxes::faceLook;
    glass.SetColorRGBA(0, 0, 255, 100);
    glass.SetTransparentMode(1);
    const auto place = [&](const QRTGraphicAttributeSet& look, const QRTMathVectorf& aside, float turn) {
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(MakeRectangle(corners, {0, 0, 1}), new QRTGraphicAttributeSet(look));
        body->AddBoundingElement({QRTMathPointf(), 10, 0});
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(QRT4x4Matrix(aside, QRTMathVectorf(0, 0, turn), QRTMathPointf()));
        bag->AddChild(*body);
        scene->AddChild(*bag);
        return bag;
    };
    // Tilts the whole scene, so that the common plane isn't one of even depth and rounding has an
    // effect.
    scene->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0.3f, 0.2f, 0.1f), QRTMathPointf()));
    QRT3DBagRep* const below = place(Boxes::faceLook, {0, 0, 0}, 0.1f);
    place(glass, {1.3f, 0.7f, 0}, 0.37f);
    viewer->Reframe();
    Turn();
    const std::vector<unsigned char> touching = GetPicture();
    // The same turn as before and 0.02 deeper: too little to be seen, but enough that the order is
    // beyond doubt.
    below->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, -0.02f), QRTMathVectorf(0, 0, 0.1f), QRTMathPointf()));
    viewer->Draw();
    Turn();
    const std::vector<unsigned char> apart = GetPicture();
    int different = 0;
    for (std::size_t i = 0; i < apart.size(); i += 3)
        different += !std::equal(&apart[i], &apart[i] + 3, &touching[i]);
    EXPECT_LT(different, 100) << "but for some pixels on the border";
}

/// Frames without hidden lines have one step alone.
TEST_F(SceneInAViewer, MovesToTheEndInEveryViewMode)
{
    scene->AddChild(*Boxes::MakeStoredBox());
    const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    for (const int mode : {QRTViewMode::Shading | QRTViewMode::Edges, int{QRTViewMode::WithoutHidden}}) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        Turn();
        // Input for the drawing area of the window, used here for letting time pass while the
        // animation runs.
        QRTTestInput clock(*static_cast<QRTGraphicWindow*>(viewer->GetSupport())->GetDrawingArea());
        // A copy of the camera with its origin moved, so the two differ in nothing but that. The
        // camera itself is held by reference and shows where the animation has brought it.
        QRT3DViewpoint target(camera);
        target.SetOrigin(camera.GetOrigin() + QRTMathVectorf(1, 2, 3));
        viewer->AnimateViewpoint(target);
        clock.Wait(3000);
        // Both must hold: that the animation has ended, and that it ended at the target and not
        // one step before.
        EXPECT_FALSE(camera.IsAnimated()) << mode;
        EXPECT_NEAR((camera.GetOrigin() - target.GetOrigin()).Length(), 0, 1e-3) << mode;
    }
}

/// Solids and surfaces that share a bag are drawn by lists that take each other's place.
TEST_F(SceneInAViewer, LooksTheSameWhenItsViewModeComesBack)
{
    const auto add = [&](QRT3DBagRep& bag, unsigned type, float x) {
        const float points[] = {x, -5, 0, x + 8, -5, 0, x, 5, 0, x + 8, 5, 0}, up[] = {0, 0, 1};
        // The four corners lie in rows, so taken in order they zigzag and make a strip; there are
        // no separate triangles.
        const int places[] = {0, 3, 6, 9}, length = 4;
        auto* const part = new QRT3DCustomRep(
            new QRT3DFaceGP(points, 12, up, 3, nullptr, 0, places, 1, &length, nullptr, 0, nullptr, nullptr, 0, 1),
            Boxes::GetLook(type, 200, 120, 40));
        // A line through the same corners, in the look of edges, which is shown in the one mode
        // and not in the other.
        part->AddGP(new QRT3DLineGP(points, 4, 1, QRT3DLineGP::Polyline), Boxes::edgeLook);
        part->SetBoundingElement({{x + 4, 0, 0}, 7, 0});
        bag.AddChild(*part);
    };
    auto *const group = new QRT3DBagRep, *const placed = new QRT3DBagRep;
    placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 0, 0)));
    add(*scene, QRTGraphicAttributeSet::SolidType, -10);
    add(*placed, QRTGraphicAttributeSet::SurfaceType, 2);
    group->AddChild(*placed);
    scene->AddChild(*group);
    viewer->Reframe();
    // Sets the mode and draws several frames before reading the picture. The 40 frames without
    // edges give the lists of the first mode time to be replaced before that mode comes back.
    const auto draw = [&](int mode, int frames) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        while (frames-- > 0)
            viewer->GetSupport()->Draw();
        return GetPicture();
    };
    const auto before = draw(QRTViewMode::Shading | QRTViewMode::Edges, 3);
    draw(QRTViewMode::Shading, 40);
    EXPECT_TRUE(draw(QRTViewMode::Shading | QRTViewMode::Edges, 3) == before);
}

/// Though each frame makes a new picture of what the ground reflects.
TEST_F(SceneInAViewer, ShadowsOnAMirrorFollowTheirParts)
{
    auto* const bag = new QRT3DBagRep;
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    bag->AddChild(*box);
    scene->AddChild(*bag);
    // The box hangs in the bag and in the scene itself. One stays on the ground while the other
    // moves with the bag, so the shadow that is expected to move has one beside it that doesn't.
    scene->AddChild(*box);
    viewer->Reframe();
    const auto draw = [&] {
        // Three frames, so that the picture of the reflection is up to date when it is read.
        for (int frame = 0; frame < 3; ++frame)
            viewer->GetSupport()->Draw();
        return GetPicture();
    };
    viewer->SetInfiniteEnvironment("Shiny");
    const std::vector<unsigned char> before = draw();
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-6, 3, 8)));
    const std::vector<unsigned char> moved = draw();
    EXPECT_NE(moved, before);
    // Switching the ground off and on again makes its shadows from nothing. The result must equal
    // the picture after the move, so no shadow of the old place was left there.
    viewer->SetInfiniteEnvironment("None");
    draw();
    viewer->SetInfiniteEnvironment("Shiny");
    EXPECT_TRUE(draw() == moved);
}

/// Its window still keeps the frame before, and with it the mirror on the ground.
TEST_F(SceneInAViewer, AMirrorIsAloneAsSoonAsTheGroundIsDull)
{
    // These corners go round the rim, so the strip takes them as 0, 1, 3, 2 to zigzag.
    constexpr float corners[] = {-5, 0, 0, 5, 0, 0, 5, 0, 8, -5, 0, 8}, across[] = {0, -1, 0};
    constexpr int strip[] = {0, 3, 9, 6}, length = 4;
    scene->AddChild(*QRT3DMirrorRep::CreateRep(corners, std::size(corners), across, nullptr, 0, strip, 1, &length,
                                               nullptr, 0, nullptr));
    viewer->Reframe();
    viewer->GetSupport()->ActivateMirroring(1);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    viewer->SetInfiniteEnvironment(ambiance.Get());
    // Changes how much the ground reflects and draws a single frame.
    const auto draw = [&](float reflected) {
        QRTVisPlaneEnvData ground;
        ground._mirrorCoef = reflected;
        ambiance->SetPlane(ground);
        viewer->GetSupport()->Draw();
        return GetPicture();
    };
    // A frame with a reflecting ground comes first. The next one, without reflection, must already
    // look like the one after it, with nothing left of the ground's mirror.
    draw(0.5f);
    const std::vector<unsigned char> first = draw(0);
    EXPECT_TRUE(draw(0) == first);
}

/// Windows leave those of moving parts to a later frame, which a film doesn't see.
TEST_F(SceneInAViewer, FilmsShowTheShadowsOfMovingParts)
{
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*box);
    scene->AddChild(*bag);
    scene->AddChild(*box);
    viewer->Reframe();
    viewer->SetInfiniteEnvironment("CleanSpace");
    const auto draw = [&] { viewer->GetSupport()->Draw(); };
    // The grabbed image is dropped at once. The call matters for the frame that it makes, which is
    // then read through GetPicture as in the other cases.
    const auto grab = [&] { QRTRef<QRTPixelImage>::Take(viewer->GrabPixelImage()); };
    const auto drawInWindow = [&] {
        viewer->Draw();
        Turn();
    };
    const struct
    {
        const char* what;
        std::function<void()> draw;
    } films[] = {
        {"drawn by the support", draw}, {"grabbed from the viewer", grab}, {"grabbed from a window", drawInWindow}};
    for (const auto& film : films) {
        std::vector<unsigned char> picture;
        // Three heights in a row, as in a film; the picture of the last is kept.
        for (const float height : {2.f, 5.f, 8.f}) {
            bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-6, 3, height)));
            film.draw();
            picture = GetPicture();
        }
        // Three more frames in which nothing moves, so shadows that were put off would come now.
        // No pixel may differ, so the moving frame had them already.
        for (int frame = 0; frame < 3; ++frame)
            draw();
        EXPECT_EQ(CountChanged(picture), 0) << film.what;
    }
}

/// They take more of a sheet the smaller it is shown.
TEST(SheetInAViewer, FitShowsTextsOfTheScreenThatNobodyMeasured)
{
    // A viewer of its own, as the fixture is made for scenes in space.
    const auto viewer = QRTMake<QRTViz2DWebViewer>("Sheet", Width, Height);
    const QRTUnicodeString words("see sheet 3");
    const float place[] = {100, 20}, corners[] = {0, 0, 100, 0, 100, 40, 0, 40};
    auto* const group = new QRT2DBagRep;
    group->SetMatrix(QRT3x3Matrix(QRTMathVector2Df(0, 10)));
    // Drawn in a size of the screen and given no bounding box, so how much of the sheet it takes
    // is known only once the scale is.
    group->AddChild(*new QRT2DAnnotationTextRep(place, words, QRTAnchorBottomLeft, 0, 0, nullptr, nullptr));
    auto* const sheet = new QRT2DBagRep;
    sheet->AddChild(*new QRT2DLineRep(corners, 4, 1, QRT2DLineGP::ClosedPolyline, QRTTessOrdinary));
    sheet->AddChild(*group);
    viewer->AddRep(sheet);
    viewer->Create(nullptr);
    // The sheet is 100 wide and the text begins at its right border, so the fit has to satisfy 100
    // * scale + width = 320. A text of 60 pixels would leave a scale of 2.6.
    viewer->Reframe();
    int width = 0, height = 0, descent = 0;
    // The width in pixels, as the window's own font gives it.
    viewer->GetSupport()->GetCharacterFont()->GetStringSize(words, &width, &height, &descent, 0);
    EXPECT_GT(width, 30);
    // The left border of the sheet must be at pixel 0, and its right border so far from the end of
    // the window that the text just fits. The height of 30 is the text's 20 and the bag's shift of
    // 10.
    EXPECT_NEAR(viewer->GetPixelCoordinates({0, 30}).x, 0, 2);
    EXPECT_NEAR(viewer->GetPixelCoordinates({100, 30}).x + static_cast<float>(width), Width, 2);
    viewer->RemoveRep(sheet);
    sheet->Destroy();
}

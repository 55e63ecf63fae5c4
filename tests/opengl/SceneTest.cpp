#include "Boxes.h"
#include "KeptPictures.h"
#include "Sandbox.h"
#include "SecondProcess.h"
#include "card/QRTDriver.h"
#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisuContext.h"
#include "clipping/QRTVis2DModeFilter.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTVisPLMRenderingStyleManager.h"
#include "frames/VisSubSupportData.h"
#include "images/QRTPixelImage.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTMappingOperator.h"
#include "mathematics/QRTMathPlane.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps2d/QRT2DArcCircleRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DPLMBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <memory>
#include <numbers>
#include <numeric>
#include <set>
#include <span>
#include <vector>

// Whole frames, from the scene to the pixels.

namespace {

constexpr int Size = 96;
using Pixels = std::vector<unsigned char>;

QRTGraphicAttributeSet GetLook(unsigned type, int red, int green, int blue, int alpha = 255)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetColor(255); // the direct one
    look.SetColorRGBA(red, green, blue, alpha);
    return look;
}
constexpr auto Solid = QRTGraphicAttributeSet::SolidType, Line = QRTGraphicAttributeSet::LineType;

/// By their red.
int CountOtherPixels(const Pixels& one, const Pixels& other)
{
    int count = 0;
    for (std::size_t i = 0; i < one.size(); i += 3)
        count += one[i] != other[i];
    return count;
}

/// Of all pixels before the background.
std::vector<int> GetReds(const Pixels& pixels)
{
    std::vector<int> reds;
    for (std::size_t i = 0; i < pixels.size(); i += 3)
        if (!std::equal(&pixels[i], &pixels[i] + 3, pixels.data()))
            reds.push_back(pixels[i]);
    return reds;
}
double GetMean(const std::vector<int>& values)
{
    return std::accumulate(values.begin(), values.end(), 0.) / static_cast<double>(values.size());
}

class SceneTest : public testing::Test
{
protected:
    SceneTest()
    {
        view.SetMain3DViewpoint(1);
        view.Set(QRTMathPointf(20, -30, 15), QRTMathDirectionf(-20, 30, -15), QRTMathDirectionf(0, 0, 1));
        view.SetFocus(39);
        view.SetAngle(12);
        views.Append(&view);
    }
    ~SceneTest() override
    {
        for (QRTRep* const rep : reps)
            rep->Destroy();
    }

    void Add(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look)
    {
        auto* const rep = new QRT3DCustomRep(primitive, look);
        rep->SetGraphicAttributeSet(look);
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        view.AddRep(rep);
        reps.push_back(rep);
    }
    /// A body from places that run from 0 to 1 both ways. Its faces have as many rows each.
    void AddGrid(int rows, int columns, const std::function<QRTMathPoint(double, double)>& place, int faceCount = 1)
    {
        std::vector<float> points;
        std::vector<int> triangles;
        for (int i = 0; i <= rows; ++i)
            for (int j = 0; j <= columns; ++j) {
                const QRTMathPoint point = place(double{1} * i / rows, double{1} * j / columns);
                for (const double value : {point.x, point.y, point.z})
                    points.push_back(static_cast<float>(value));
                const int a = 3 * (i * (columns + 1) + j), b = a + 3, d = a + 3 * (columns + 1), c = d + 3;
                if (i < rows && j < columns)
                    triangles.insert(triangles.end(), {a, d, c, a, c, b});
            }
        const float normal[] = {0, 0, 1};
        auto* const body = new QRTSurfacicRep;
        const std::size_t size = triangles.size() / static_cast<std::size_t>(faceCount);
        for (std::size_t i = 0; i < triangles.size(); i += size)
            body->AddGeomFace(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3, &triangles[i],
                                              static_cast<int>(size / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                                              nullptr, 0, 5),
                              new QRTGraphicAttributeSet(GetLook(QRTGraphicAttributeSet::SurfaceType, 250, 250, 250)));
        body->AddBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        view.AddRep(body);
        reps.push_back(body);
    }
    void AddLabel(const std::vector<unsigned char>& row) ///< of texels
    {
        QRT3DRep* const label = Boxes::MakeCutOut();
        label->SetGraphicMaterial(new QRTGraphicMaterial(
            new QRTTexturePixelImage(static_cast<int>(row.size() / 4), 1, QRTPixelsRGBA, row.data()),
            QRTTextureReplaceAll, QRTTextureLinear, QRTTextureTrilinear, QRTMappingOfPrimitive, QRTTextureClamp,
            QRTTextureClamp));
        view.AddRep(label);
        reps.push_back(label);
    }
    void RemoveLast(int count)
    {
        for (; count > 0; --count) {
            reps.back()->Destroy();
            reps.pop_back();
        }
    }
    /// Cylinders and lines that cross each other.
    void Fill()
    {
        float start[] = {0, 0, -4}, axis[] = {0, 0, 8}, side[] = {-5, 0, 0}, across[] = {10, 0, 0};
        Add(new QRT3DCylinderGP(start, axis, 2, 0.05f), GetLook(Solid, 200, 120, 40));
        Add(new QRT3DCylinderGP(side, across, 1, 0.05f), GetLook(Solid, 60, 120, 200, 120));
        const float points[] = {-6, -3, -3, 6, -3, 3, 0, 6, 4, -6, -3, -3};
        Add(new QRT3DLineGP(points, 4, 1, QRT3DLineGP::Polyline), GetLook(Line, 200, 20, 20));
    }

    /// The part of the whole picture that lies in the tile.
    Pixels Draw(const VisSubSupportData* tile = nullptr, const std::function<void(QRTSupport&)>& change = {})
    {
        float tileWidth = Size, tileHeight = Size;
        if (tile)
            tile->GetSubSupportSize(tileWidth, tileHeight);
        const int width = static_cast<int>(tileWidth), height = static_cast<int>(tileHeight);
        const auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
        QRTSupport like(Size, Size, nullptr);
        const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        if (!support || !support->SetContext())
            return {};
        support->SetWidthAndHeight(Size, Size);
        if (change)
            change(*support);
        std::unique_ptr<QRTCullingRender>(blocks ? support->CreateCullingRender() : new QRTCullingRender(*support))
            ->Draw(views, 0, 0);
        support->Clear();
        const std::unique_ptr<QRTDrawRender> render(support->CreateDrawingRender());
        if (tile)
            render->SetSubSupportData(*tile);
        render->Draw(views, 0, 0);
        support->ResetDL(views);
        if (!view.GetFurtiveRepList().IsEmpty()) { // over the picture
            QRTCullingRender(*support).DrawFurtive(views, 0, 0);
            render->DrawFurtive(views, 0, 0);
            support->ResetDL(views);
        }
        support->GrabPixelImage(0, 0, width, height, image.Get(), 0);
        support->UnsetContext();
        const std::vector pixels(image->GetPixelsToRead(), image->GetPixelsToRead() + width * height * 3);
        KeepPicture(pixels, width);
        return pixels;
    }

    /// Pixels that a text or mark has beside all else.
    int CountInRed(QRTGraphicPrimitive* primitive, unsigned type, bool isFurtive = false, unsigned thickness = 1)
    {
        QRTGraphicAttributeSet look = GetLook(type, 255, 0, 0);
        look.SetFixedThickness(thickness);
        Add(primitive, look);
        auto* const rep = static_cast<QRT3DRep*>(reps.back());
        if (isFurtive) {
            view.RemoveRep(rep);
            view.AddFurtiveRep(rep);
        }
        const Pixels drawn = Draw();
        isFurtive ? view.RemoveFurtiveRep(rep) : view.RemoveRep(rep);
        rep->Destroy();
        reps.pop_back();
        int count = 0;
        for (std::size_t i = 0; i < drawn.size(); i += 3)
            count += drawn[i] == 255 && drawn[i + 1] == 0;
        return count;
    }

    /// Pixels of the part, drawn alone, that a mark has, and those that it has where nothing hides it.
    std::pair<int, int> CountOfMark(const QRTMathPointf& place, const Pixels& part)
    {
        const auto count = [&](unsigned type) {
            Add(new QRT3DMarkerGP(place.Data(), 1, QRTSymbolDisc, 1), GetLook(type, 255, 0, 0));
            const Pixels drawn = Draw();
            RemoveLast(1);
            int found = 0;
            for (std::size_t i = 0; i < drawn.size(); i += 3)
                found += drawn[i] == 255 && drawn[i + 1] == 0 && part[i] != part[0];
            return found;
        };
        return {count(Line), count(QRTGraphicAttributeSet::PlainType)};
    }

    /// Pixels of blue lines as they are seen from each of these places, in both projections. The roll tilts the picture,
    /// the scale widens them.
    std::vector<int> CountBlue(std::span<const QRTMathPointf> eyes, float roll = 0, float scale = 1,
                               bool isSmooth = false)
    {
        std::vector<int> counts;
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
            for (const QRTMathPointf& eye : eyes) {
                view.SetProjectionType(projection);
                view.Set(eye, QRTMathDirectionf(-eye.x, -eye.y, -eye.z), QRTMathDirectionf(roll * eye.x, 0, 1));
                const Pixels pixels = Draw(nullptr, [&](QRTSupport& support) {
                    support.SetMMInSupportUnit(scale * support.GetMMInSupportUnit());
                    support.SetAntiAliasingMode(isSmooth);
                });
                int count = 0;
                for (std::size_t i = 0; i < pixels.size(); i += 3)
                    count += pixels[i + 2] > 100 && pixels[i] == 0;
                counts.push_back(count);
            }
        return counts;
    }

    struct Step
    {
        const char* what;
        std::function<void()> change;
    };
    /// After each step there is another picture, whether leaves are drawn one by one or by the block.
    void ExpectAlike(std::span<const Step> steps)
    {
        Pixels last;
        for (const auto& [what, change] : steps) {
            change();
            blocks = false;
            const Pixels oneByOne = Draw();
            blocks = true;
            EXPECT_NE(oneByOne, last) << what;
            EXPECT_TRUE(Draw() == oneByOne) << what;
            EXPECT_TRUE(Draw() == oneByOne) << what << ", drawn again";
            last = oneByOne;
        }
    }

    void ExpectTilesOfTheWhole()
    {
        const Pixels whole = Draw();
        ASSERT_EQ(whole.size(), Size * Size * 3u);
        EXPECT_GT(std::set(whole.begin(), whole.end()).size(), 20u);
        for (int tile = 0; tile < 4; ++tile) {
            constexpr int Half = Size / 2;
            const int left = tile % 2 * Half, bottom = tile / 2 * Half;
            VisSubSupportData data;
            data.SetAsSubSupport(1);
            data.SetSubSupportPositionAndSize(static_cast<float>(left), static_cast<float>(bottom), Half, Half);
            const Pixels part = Draw(&data);
            ASSERT_EQ(part.size(), Half * Half * 3u);
            for (int y = 0; y < Half; ++y)
                EXPECT_TRUE(std::equal(&part[y * Half * 3], &part[y * Half * 3] + Half * 3,
                                       &whole[((bottom + y) * Size + left) * 3]))
                    << tile << ", row " << y;
        }
    }

    QRT3DViewpoint view;
    list<QRTViewpoint> views;
    std::vector<QRTRep*> reps;
    bool blocks = true; ///< simple leaves are drawn by the block
};

} // namespace

TEST_F(SceneTest, FourTilesAreTheWholePicture)
{
    Fill();
    for (const int corner : {0, 60}) { // the view covers all, or a part of one tile
        if (corner)
            view.SetGLViewport(corner, corner, 30, 30);
        ExpectTilesOfTheWhole();
    }
}

/// Cards without a picture for each eye show one for both.
TEST_F(SceneTest, AppearsInStereoToo)
{
    Fill();
    const auto draw = [&](int stereo) {
        QRTSupport like(Size, Size, nullptr);
        view.AddRef();
        like.AddViewpoint(&view, 1);
        like.SetStereoMode(stereo, 60);
        const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
        QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()))->Draw();
        return Pixels(image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3);
    };
    EXPECT_TRUE(draw(1) == draw(0));
}

/// An element may show a picture of something else, and draw that first.
TEST_F(SceneTest, PicturesAreDrawnWithinOthers)
{
    struct Outer : QRTDynamicGP
    {
        void ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) override
        {
            const auto image = QRTMake<QRTPixelImage>(8, 8, QRTPixelsRGB);
            for (int i = 0; i < count; ++i)
                QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()))->Draw();
        }
        QRTSupport like{8, 8, nullptr};
        int count = 0;
    };
    auto* const outer = new Outer;
    Add(outer, GetLook(Line, 0, 0, 0));
    Fill();
    const Pixels alone = Draw();
    outer->count = 5;
    EXPECT_TRUE(Draw() == alone);
}

/// Posters are drawn piece by piece. The middle one shows what a narrow view does.
TEST_F(SceneTest, APartMayBelongToAPictureThatNoCardCanDraw)
{
    constexpr int Times = 400, Whole = Times * Size;
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const float points[] = {-0.01f, -0.015f, 0, 0.01f, -0.01f, 0, 0, 0.015f, 0};
    Add(new QRT3DLineGP(points, 3, 1, QRT3DLineGP::ClosedPolyline), GetLook(Line, 200, 20, 20));
    Add(new QRT3DMarkerGP(points + 6, 1, QRTSymbolType(1), 1), GetLook(Line, 20, 200, 20));
    VisSubSupportData data;
    data.SetAsSubSupport(1);
    data.SetSubSupportPositionAndSize((Whole - Size) / 2, (Whole - Size) / 2, Size, Size);
    const Pixels part = Draw(&data, [](QRTSupport& support) { support.SetWidthAndHeight(Whole, Whole); });

    constexpr float ToRadians = std::numbers::pi_v<float> / 180;
    view.SetAngle(std::atan(std::tan(view.GetAngle() * ToRadians) / Times) / ToRadians);
    const Pixels narrow = Draw();
    EXPECT_GT(std::ranges::count(narrow, 200), 100);
    EXPECT_EQ(part, narrow);
}

/// Exact hidden lines read the numbers of elements back from their colours.
TEST_F(SceneTest, PicturesLargerThanTheCardsAreWhole)
{
    Fill();
    const auto draw = [&](int width, int height, bool inAWindow) {
        const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(inAWindow ? width : 1, height));
        view.AddRef();
        window->AddViewpoint(&view, 1);
        const auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGBA);
        if (inAWindow) {
            window->Draw();
            window->GrabPixelImage(0, 0, width, height, image.Get(), 1);
        } else {
            QRTRef<QRTSupport>::Take(createSupport(window.Get(), image.Get()))->Draw();
        }
        window->RemoveViewpoint(&view);
        return Pixels(image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * width * height);
    };
    EXPECT_TRUE(draw(5000, 60, false) == draw(5000, 60, true));
    EXPECT_TRUE(draw(60, 5000, false) == draw(60, 5000, true));
    const Pixels huge = draw(40000, 30, false);
    EXPECT_GT(std::set(huge.begin(), huge.end()).size(), 20u);
}

TEST_F(SceneTest, NothingShowsBetweenASteepSideAndItsEdge)
{
    const auto addWall = [this](std::array<float, 12> points, int red, int green) {
        const float normal[] = {0, 0, 0};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        Add(new QRT3DFaceGP(points.data(), 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                            nullptr, 0, 1),
            GetLook(Solid, red, green, 0));
    };
    addWall({3, 10, -4, 3, 20, -4, 3, 20, 4, 3, 10, 4}, 200, 0);
    addWall({3, 20, -4, 5, 20, -4, 5, 20, 4, 3, 20, 4}, 0, 200); // behind the first one
    const float edge[] = {3, 20, -4, 3, 20, 4};
    view.Set(QRTMathPointf(0, 0, 0), QRTMathDirectionf(0.2f, 1, 0.1f), QRTMathDirectionf(0.1f, 0, 1));
    int length = 0;
    for (const int width : {0, 1, 8}) { // of the edge
        QRTGraphicAttributeSet look = GetLook(Line, 0, 0, 200);
        look.SetFixedThickness(width);
        if (width > 0)
            Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), look);
        const Pixels pixels = Draw();
        int ofSide = 0, ofEdge = 0, ofBack = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 3) {
            ofSide += pixels[i] > 50 && pixels[i + 1] == 0;
            ofBack += pixels[i + 1] > 50 && pixels[i] == 0;
            ofEdge += pixels[i + 2] > 50 && pixels[i] == 0;
        }
        if (width == 1)
            length = ofEdge;
        EXPECT_GT(ofSide, 1000);
        EXPECT_EQ(ofEdge > 50, width > 0);
        EXPECT_GE(ofEdge, width * length) << width;
        EXPECT_EQ(ofBack, 0) << width;
    }
}

/// Also near the corner that points to the eye, from which all faces fall away.
TEST_F(SceneTest, ThickEdgesAreWholeWhereFacesMeet)
{
    const float edges[][6] = {{4, -4, 4, -4, -4, 4}, {4, -4, 4, 4, 4, 4}, {4, -4, 4, 4, -4, -4}};
    const float faces[][12] = {{4, -4, 4, 4, 4, 4, -4, 4, 4, -4, -4, 4},
                               {4, -4, 4, -4, -4, 4, -4, -4, -4, 4, -4, -4},
                               {4, -4, 4, 4, -4, -4, 4, 4, -4, 4, 4, 4}};
    const float none[] = {0, 0, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    std::vector<QRTMathPointf> eyes;
    for (const float x : {10.f, 20.f, 30.f})
        for (const float z : {6.f, 12.f, 24.f})
            eyes.emplace_back(x, -30.f, z);
    QRTGraphicAttributeSet look = GetLook(Line, 0, 0, 200);
    look.SetThickness(4);
    for (const float scale : {1.f, 4.f}) { // in a window, and on a large picture
        for (const float(&edge)[6] : edges)
            Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), look);
        const std::vector<int> alone = CountBlue(eyes, 0, scale);
        EXPECT_GT(std::ranges::min(alone), 300 * scale);
        for (const float(&face)[12] : faces)
            Add(new QRT3DFaceGP(face, 12, none, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                1),
                GetLook(Solid, 200, 0, 0));
        EXPECT_EQ(CountBlue(eyes, 0, scale), alone) << scale;
        RemoveLast(6);
    }
}

/// Its edge is a row of short lines, which bend with the faces.
TEST_F(SceneTest, TheEdgeOfAGrooveIsWholeFromTheSide)
{
    constexpr int Sides = 72;
    constexpr float Profile[][2] = {{3.6f, 4}, {3.6f, 0.3f}, {4, 0}, {4, -4}}; // radius and height
    std::vector<float> points, edge;
    std::vector<int> triangles;
    for (int side = 0; side <= Sides; ++side) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(side) / Sides;
        for (const auto& [radius, height] : Profile) {
            const auto at = static_cast<int>(points.size()), next = at + 3 * static_cast<int>(std::size(Profile));
            points.insert(points.end(), {radius * std::cos(angle), radius * std::sin(angle), height});
            if (side < Sides && height > -4)
                triangles.insert(triangles.end(), {at, at + 3, next, next, at + 3, next + 3});
        }
        if (side > Sides / 2) // towards the eye
            edge.insert(edge.end(), points.end() - 6, points.end() - 3);
    }
    std::vector<QRTMathPointf> eyes;
    for (int i = 0; i < 12; ++i)
        eyes.emplace_back(0.37f * static_cast<float>(i), -30.f, 0.f);
    const float none[] = {0, 0, 0};
    for (const int thickness : {1, 2, 3}) {
        QRTGraphicAttributeSet look = GetLook(Line, 0, 0, 200);
        look.SetFixedThickness(thickness);
        Add(new QRT3DLineGP(edge.data(), static_cast<int>(edge.size() / 3), 1, QRT3DLineGP::Polyline), look);
        const std::vector<int> alone = CountBlue(eyes);
        EXPECT_GT(std::ranges::min(alone), 40 * thickness);
        Add(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), none, 3, triangles.data(),
                            static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                            0, 1),
            GetLook(Solid, 200, 0, 0));
        EXPECT_EQ(CountBlue(eyes), alone) << thickness;
        RemoveLast(2);
    }
}

/// It reaches hardly farther than a pixel to both sides, and lies elsewhere in each.
TEST_F(SceneTest, TheJointOfTwoBoardsIsWholeFromAfar)
{
    constexpr float Slant = 0.6f, Half = 4;
    const int triangles[] = {0, 3, 6, 6, 3, 9, 6, 9, 12, 12, 9, 15, 12, 15, 18, 18, 15, 21, 18, 21, 24, 24, 21, 27};
    const float none[] = {0, 0, 0}, joint[] = {-Half, 0, -Slant, Half, 0, Slant};
    std::vector<QRTMathPointf> eyes;
    for (int i = 0; i < 12; ++i)
        eyes.emplace_back(0.37f * static_cast<float>(i), -40.f, static_cast<float>(i % 5 - 2));
    Add(new QRT3DLineGP(joint, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 0, 200));
    const std::vector<int> alone = CountBlue(eyes);
    EXPECT_GT(std::ranges::min(alone), 40);
    for (const float flank : {0.15f, 0.2f, 0.25f}) { // a pixel is 0.16 wide
        std::vector<float> points;
        for (const float height : {-Half, -flank, 0.f, flank, Half})
            for (const float side : {-1.f, 1.f})
                points.insert(points.end(), {side * Half, height == 0 ? 0 : -0.25f * flank, height + side * Slant});
        Add(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), none, 3, triangles, 8, nullptr, 0, nullptr,
                            nullptr, 0, nullptr, nullptr, 0, 1),
            GetLook(Solid, 200, 0, 0));
        EXPECT_EQ(CountBlue(eyes), alone) << flank;
        RemoveLast(1);
    }
}

/// At each step of the edge there are pixels of one face beside those of the other.
TEST_F(SceneTest, ThickEdgesAreWholeWhereAWallStandsOnAFloor)
{
    const float faces[][12] = {{-20, 0, 0, 20, 0, 0, 20, 0, 12, -20, 0, 12},
                               {-20, -12, 0, 20, -12, 0, 20, 0, 0, -20, 0, 0}};
    const float edge[] = {-20, 0, 0, 20, 0, 0}, none[] = {0, 0, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    std::vector<QRTMathPointf> eyes;
    for (const float x : {0.f, 2.f, 5.f, 12.f})
        for (const float z : {8.f, 20.f, 40.f})
            eyes.emplace_back(x, -30.f, z);
    for (const unsigned thickness : {3, 4, 7}) {
        QRTGraphicAttributeSet look = GetLook(Line, 0, 0, 200);
        look.SetFixedThickness(thickness);
        Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), look);
        const std::vector<int> alone = CountBlue(eyes);
        EXPECT_GT(std::ranges::min(alone), 80 * static_cast<int>(thickness));
        for (const float(&face)[12] : faces)
            Add(new QRT3DFaceGP(face, 12, none, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                1),
                GetLook(Solid, 200, 0, 0));
        EXPECT_EQ(CountBlue(eyes), alone) << thickness;
        RemoveLast(3);
    }
}

/// Each of both is flat along one axis of the picture, where nothing but the other one tells how deep the edge lies.
TEST_F(SceneTest, TheEdgeInACornerIsWholeWhenTheCameraIsOnlyTilted)
{
    const float faces[][12] = {{0, -12, -8, 0, 0, -8, 0, 0, 8, 0, -12, 8}, {0, 0, -8, 12, 0, -8, 12, 0, 8, 0, 0, 8}};
    const float edge[] = {0, 0, -8, 0, 0, 8}, none[] = {0, 0, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    const auto countBlue = [&] {
        std::vector<int> counts;
        for (const float aside : {4.f, 7.f, 9.f})
            for (const float angle : {12.f, 14.f, 17.f}) {
                view.SetAngle(angle);
                view.Set(QRTMathPointf(aside, -40, 40), QRTMathDirectionf(0, 1, -1), QRTMathDirectionf(0, 0, 1));
                const Pixels pixels = Draw();
                int count = 0;
                for (std::size_t i = 0; i < pixels.size(); i += 3)
                    count += pixels[i + 2] > 100 && pixels[i] == 0;
                counts.push_back(count);
            }
        return counts;
    };
    Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 0, 200));
    const std::vector<int> alone = countBlue();
    EXPECT_GT(std::ranges::min(alone), 20);
    for (const float(&face)[12] : faces)
        Add(new QRT3DFaceGP(face, 12, none, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
            GetLook(Solid, 200, 0, 0));
    EXPECT_EQ(countBlue(), alone);
}

/// Within a pixel such a face goes farther into the picture than it is high there.
TEST_F(SceneTest, TheFarEdgesOfFlatFacesAreWhole)
{
    const float face[] = {-8, -4, 0, 8, -4, 0, 8, 4, 0, -8, 4, 0}, edge[] = {-8, 4, 0, 8, 4, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    view.SetAngle(3);
    std::vector<QRTMathPointf> eyes;
    for (const float x : {1.f, 2.f, 4.f})
        for (const float z : {0.5f, 0.7f, 0.9f, 1.3f})
            eyes.emplace_back(x, -39.f, z);
    Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 0, 200));
    const std::vector<int> alone = CountBlue(eyes);
    EXPECT_GT(std::ranges::min(alone), 80);
    Add(new QRT3DFaceGP(face, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
        GetLook(Solid, 200, 0, 0));
    EXPECT_EQ(CountBlue(eyes), alone);
}

/// The last facets before it are thinner than a pixel.
TEST_F(SceneTest, TheUpperEdgeOfARoundedRoofIsWholeFromBelow)
{
    constexpr float Slope = 0.03f, Steepest = 0.4f, Width = 6.5f, Roll = 0.01f; // angles
    constexpr int Facets = 12;
    const float radius = Width / (std::sin(Steepest) - std::sin(Slope)), edge[] = {-8, 0, 0, 8, 0, 0};
    std::vector<float> points, normals;
    std::vector<int> triangles;
    for (int i = 0; i <= Facets; ++i) {
        const float angle = Slope + (Steepest - Slope) * static_cast<float>(i) / Facets;
        for (const float x : {-8.f, 8.f}) {
            points.insert(points.end(), {x, radius * (std::sin(Slope) - std::sin(angle)),
                                         radius * (std::cos(angle) - std::cos(Slope))});
            normals.insert(normals.end(), {0, -std::sin(angle), std::cos(angle)});
        }
        const int at = 6 * i;
        if (i < Facets)
            triangles.insert(triangles.end(), {at, at + 6, at + 9, at, at + 9, at + 3});
    }
    view.SetAngle(4);
    std::vector<QRTMathPointf> eyes;
    for (const float x : {0.5f, 1.f, 2.f, 3.f})
        for (const float below : {0.2f, 0.4f, 0.6f, 0.8f}) // of where the roof is hidden
            eyes.emplace_back(x, -39.f, -39 * Slope * below);
    Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 0, 200));
    const std::vector<int> alone = CountBlue(eyes, Roll);
    EXPECT_GT(std::ranges::min(alone), 80);
    Add(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normals.data(),
                        static_cast<int>(normals.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
                        nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
        GetLook(Solid, 200, 0, 0));
    const std::vector<int> seen = CountBlue(eyes, Roll);
    for (std::size_t i = 0; i < alone.size(); ++i)
        EXPECT_NEAR(seen[i], alone[i], 3) << i;
}

/// Squarely from the front, as they usually stand. Their triangles are thinner than the steps by which cards place corners.
TEST_F(SceneTest, PlatesHideFlatDiscsThatAreSeenFromTheirEdge)
{
    constexpr int Corners = 20, Rows = 20;
    constexpr float Radius = 1.5f;
    const float plate[] = {-6, 0, -6, 6, 0, -6, 6, 0, 6, -6, 0, 6}, none[] = {0, 0, 0};
    std::vector<float> points;
    std::vector<int> triangles;
    for (int disc = 0; disc < Rows * Rows; ++disc) {
        const auto column = static_cast<float>(disc % Rows), row = static_cast<float>(disc) / Rows;
        const float lean = 0.1f + 0.003f * static_cast<float>(disc);
        const auto first = static_cast<int>(points.size());
        for (int i = 0; i < Corners; ++i) {
            const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Corners;
            const float across = Radius * std::cos(turn);
            points.insert(points.end(), {across * std::cos(lean) + column * 0.4f - 4, 5 + Radius * std::sin(turn),
                                         across * std::sin(lean) + row * 0.4f - 4});
            if (i > 1)
                triangles.insert(triangles.end(), {first, first + 3 * (i - 1), first + 3 * i});
        }
    }
    const auto add = [&](std::span<const float> places, std::span<const int> corners, int red, int blue) {
        Add(new QRT3DFaceGP(places.data(), static_cast<int>(places.size()), none, 3, corners.data(),
                            static_cast<int>(corners.size()) / 3, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                            1),
            GetLook(Solid, red, 0, blue));
    };
    add(plate, std::array{0, 3, 6, 0, 6, 9}, 0, 200);
    add(points, triangles, 200, 0);
    view.SetProjectionType(QRTParallelProjection);
    view.Set(QRTMathPointf(0, -20, 0), QRTMathDirectionf(0, 1, 0), QRTMathDirectionf(0, 0, 1));
    view.SetZoom(0.1f);
    const Pixels pixels = Draw();
    int ofPlate = 0, ofDiscs = 0;
    for (std::size_t i = 0; i < pixels.size(); i += 3) {
        ofPlate += pixels[i + 2] > pixels[i];
        ofDiscs += pixels[i] > pixels[i + 2];
    }
    EXPECT_GT(ofPlate, 4000);
    EXPECT_EQ(ofDiscs, 0);
}

/// Where parts touch each other their edges lie in one place, which each of them tells by other numbers.
TEST_F(SceneTest, OfLinesInOnePlaceTheSameOneIsSeenWhole)
{
    const QRTGraphicAttributeSet looks[] = {GetLook(Line, 200, 0, 0), GetLook(Line, 0, 0, 200)};
    for (const int highlighted : {-1, 0, 1}) {
        int seen[2] = {};
        for (const int last : {0, 1}) {
            QRT3DBagRep* bags[2];
            for (const int i : {1 - last, last}) {
                const float x = 3.3f * static_cast<float>(i), z = 9.6f * static_cast<float>(i);
                const float part = i == 0 ? 0 : 3; // lines of other lengths agree, too
                const float points[] = {-5 - x, -5,   -z, part - x, -5,   -z, 5 - x,    -5, -z,
                                        5 - x,  part, -z, 5 - x,    5,    -z, part - x, 5,  -z,
                                        -5 - x, 5,    -z, -5 - x,   part, -z, -5 - x,   -5, -z};
                auto* const rep = new QRT3DCustomRep(new QRT3DLineGP(points, 9, 1, QRT3DLineGP::Polyline), looks[i]);
                rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(-x, 0, -z), 8, 0));
                bags[i] = new QRT3DBagRep;
                bags[i]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, z)));
                bags[i]->AddChild(*rep);
                bags[i]->SetHighlightMode(i == highlighted, 0);
                view.AddRep(bags[i]);
            }
            for (int turn = 0; turn < 48; ++turn) {
                const float angle = 0.13f * static_cast<float>(turn), x = 38 * std::cos(angle),
                            y = 38 * std::sin(angle);
                view.Set(QRTMathPointf(x, y, 16), QRTMathDirectionf(-x, -y, -16), QRTMathDirectionf(0, 0, 1));
                const int mode = turn % 2 == 0 ? QRTViewMode::HidingFaces : QRTViewMode::Shading | QRTViewMode::Edges;
                const Pixels pixels = Draw(nullptr, [=](QRTSupport& support) {
                    support.SetViewMode(mode, 1);
                    support.SetAntiAliasingMode(turn / 2 % 2);
                });
                for (std::size_t i = 0; i < pixels.size(); i += 3) {
                    const bool isBlue = pixels[i + 2] > 150, isLit = isBlue || pixels[i] > 150;
                    const bool isHighlight = isLit && pixels[i + 1] > 50;
                    seen[0] += isHighlight ? highlighted == 0 : isLit && !isBlue;
                    seen[1] += isHighlight ? highlighted == 1 : isBlue;
                }
            }
            for (QRT3DBagRep* const bag : bags) {
                view.RemoveRep(bag);
                bag->Destroy();
            }
        }
        const int first = highlighted < 0 ? seen[1] > seen[0] : highlighted;
        EXPECT_GT(seen[first], 5000) << highlighted;
        EXPECT_EQ(seen[1 - first], 0) << highlighted;
    }
}

/// Whichever part came first. Faces may show their wires, and what is highlighted covers others where a sheet hides both.
TEST_F(SceneTest, OfWiresAndHiddenLinesInOnePlaceTheSameOneIsSeen)
{
    const float cover[] = {-20, -20, 1, 20, -20, 1, 20, 20, 1, -20, 20, 1}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    const auto makeFace = [&](const float* points) {
        return new QRT3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                               0, 5);
    };
    Add(makeFace(cover), GetLook(Solid, 0, 0, 0));
    struct Case
    {
        const char* what;
        int mode, highlighted;
    } cases[] = {{"wires", QRTViewMode::Wireframe, -1},
                 {"highlighted wires", QRTViewMode::Wireframe, 0},
                 {"highlighted hidden lines", QRTViewMode::HidingFaces | QRTViewMode::HiddenEdges, 0}};
    for (const Case& c : cases) {
        std::set<int> seen; // who: 0, 1
        int count = 0;
        for (const int last : {0, 1}) {
            for (const int i : {1 - last, last}) {
                const float points[] = {-5, -5, 0, 5, -5, 0, 5, 5, 0, -5, 5, 0};
                const QRTGraphicAttributeSet look = GetLook(Solid, i == 0 ? 200 : 0, 0, i == 0 ? 0 : 200);
                int rim[] = {0, 3, 6, 9, 0};
                auto* const body = new QRTSurfacicRep;
                QRT3DFaceGP* const face = makeFace(points);
                body->AddGeomFace(face, new QRTGraphicAttributeSet(look));
                body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim, 5));
                body->SetGeomEdgesAttribut(GetLook(Line, i == 0 ? 200 : 0, 0, i == 0 ? 0 : 200));
                body->AddBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 8, 0));
                auto* const bag = new QRT3DBagRep;
                bag->AddChild(*body);
                bag->SetHighlightMode(i == c.highlighted, 0);
                view.AddRep(bag);
                reps.push_back(bag);
            }
            view.Set(QRTMathPointf(20, -30, 30), QRTMathDirectionf(-20, 30, -30), QRTMathDirectionf(0, 0, 1));
            const Pixels pixels = Draw(nullptr, [&](QRTSupport& support) { support.SetViewMode(c.mode, 1); });
            for (std::size_t i = 0; i < pixels.size(); i += 3) {
                const bool isBlue = pixels[i + 2] > 150, isRed = pixels[i] > 150;
                count += isBlue || isRed;
                if (isBlue || isRed)
                    seen.insert(isBlue);
            }
            RemoveLast(2);
        }
        EXPECT_EQ(seen.size(), 1u) << c.what;
        EXPECT_GT(count, 100) << c.what;
    }
}

TEST_F(SceneTest, AThinSheetHidesWhatLiesBehindIt)
{
    const auto addSheet = [this](float left, float right, float height) {
        const float sheet[] = {left, -4, height, right, -4, height, right, 4, height, left, 4, height};
        const float normal[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        Add(new QRT3DFaceGP(sheet, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                            5),
            GetLook(Solid, 200, 0, 0));
    };
    addSheet(-4, 4, 0);
    const auto countWithRibs = [this](float height, bool isSmooth) {
        const auto draw = [&] {
            return Draw(nullptr, [isSmooth](QRTSupport& support) { support.SetAntiAliasingMode(isSmooth); });
        };
        const Pixels alone = draw();
        for (const float y : {-2.2f, -1.3f, -0.4f, 0.9f, 2.f}) {
            const float rib[] = {-3, y, height, 3, y + 0.5f, height};
            Add(new QRT3DLineGP(rib, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 0, 200));
        }
        const int count = CountOtherPixels(draw(), alone);
        RemoveLast(5);
        return count;
    };
    for (const bool hasStripes : {false, true}) { // right before it, on both sides
        for (const float height : {-0.1f, 0.1f})
            for (const float left : {-2.2f, 0.9f})
                if (hasStripes)
                    addSheet(left, left + 1.3f, height);
        for (const float side : {-1.f, 1.f}) {
            const QRTMathPointf eye(0, hasStripes ? -18.f : -40.f, (hasStripes ? 36.f : 12.f) * side);
            view.Set(eye, QRTMathDirectionf(0, -eye.y, -eye.z), QRTMathDirectionf(0, 0, 1));
            for (const bool isSmooth : {false, true}) {
                const int hidden = countWithRibs(-0.04f * side, isSmooth); // a pixel is 0.16 wide
                EXPECT_LT(hidden, 10) << side << isSmooth << hasStripes;
                EXPECT_GT(countWithRibs(0, isSmooth), hasStripes ? 80 : 150) << side << isSmooth << hasStripes;
            }
        }
    }
}

/// Seen straight from above each is a dot, or hardly longer.
TEST_F(SceneTest, ASheetHidesTheEndsOfLinesThatRunAwayFromIt)
{
    const float sheet[] = {-4, -4, 0, 4, -4, 0, 4, 4, 0, -4, 4, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Add(new QRT3DFaceGP(sheet, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
        GetLook(Solid, 200, 0, 0));
    const auto countWithPins = [&](float from, float to) {
        const Pixels alone = Draw();
        constexpr int Across = 24;
        std::vector<float> pins;
        for (int i = 0; i < Across * Across; ++i) {
            const float x = static_cast<float>(i % Across) * 0.2f - 2.3f;
            const float y = static_cast<float>(i / Across) * 0.2f - 2.3f;
            pins.insert(pins.end(), {x, y, from, x, y, to});
        }
        Add(new QRT3DLineGP(pins.data(), 2 * Across * Across, 1, QRT3DLineGP::Segments), GetLook(Line, 0, 0, 200));
        const int count = CountOtherPixels(Draw(), alone);
        RemoveLast(1);
        return count;
    };
    for (const float aside : {0.f, 20.f, 40.f}) {
        view.Set(QRTMathPointf(0, -aside, 40), QRTMathDirectionf(0, aside, -40), QRTMathDirectionf(0, 1, 0));
        EXPECT_EQ(countWithPins(-0.08f, -1.5f), 0) << aside; // a pixel is 0.16 wide
        EXPECT_GT(countWithPins(3, 0.3f), 200) << aside;
    }
}

/// Also while the eye is near to something else: then what lies farther away has hardly any depth.
TEST_F(SceneTest, ARoundPartHidesTheEdgesWithinIt)
{
    constexpr float Radius = 2, Deep = 0.4f; // a pixel is 0.16 wide
    constexpr int EdgeCount = 32;
    float start[] = {-4, 0, 0}, axis[] = {8, 0, 0};
    Add(new QRT3DCylinderGP(start, axis, Radius, 0.001f), GetLook(Solid, 200, 0, 0));
    view.Set(QRTMathPointf(200, -300, 150), QRTMathDirectionf(-20, 30, -15), QRTMathDirectionf(0, 0, 1));
    view.SetAngle(1.2f);
    view.SetClippingMode(1);
    const Pixels alone = Draw();
    QRTGraphicAttributeSet usual; // in the colour whose lines come nearer than others
    usual.SetType(Line);
    const auto countOfEdges = [&](float radius) {
        for (int i = 0; i < EdgeCount; ++i) {
            const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / EdgeCount;
            const float y = radius * std::cos(turn), z = radius * std::sin(turn), edge[] = {-3, y, z, 3, y, z};
            Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), usual);
        }
        const Pixels pixels = Draw();
        RemoveLast(EdgeCount);
        return CountOtherPixels(pixels, alone);
    };
    for (const float nearest : {100.f, 1.f}) {
        view.SetClippingValue(nearest, 1000);
        EXPECT_GT(countOfEdges(Radius), 300) << nearest;
        EXPECT_LT(countOfEdges(Radius - Deep), 10) << nearest;
    }
}

/// Its points lie on the skin, and its chords under that. A hoop within a thin wall has such chords, too.
TEST_F(SceneTest, ALineRoundAPartIsWhole)
{
    constexpr float Radius = 3, Above = 0.02f, Wall = 0.14f; // a pixel is 0.16 wide
    float start[] = {0, 0, -4}, axis[] = {0, 0, 8};
    Add(new QRT3DCylinderGP(start, axis, Radius, 0.0005f), GetLook(Solid, 200, 0, 0));
    const auto draw = [this](int mode) {
        return Draw(nullptr, [=](QRTSupport& support) {
            support.SetViewMode(QRTViewMode::AnyForm, 0);
            support.SetViewMode(mode, 1);
        });
    };
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const int mode : {int{QRTViewMode::Shading}, QRTViewMode::Shading | QRTViewMode::Edges})
            for (const unsigned thickness : {0u, 2u}) {
                view.Set(QRTMathPointf(0, -40, 12), QRTMathDirectionf(0, 40, -12), QRTMathDirectionf(0, 0, 1));
                view.SetProjectionType(projection);
                const Pixels alone = draw(mode);
                const auto countOfRing = [&](float radius) {
                    constexpr int Count = 24;
                    std::vector<float> ring;
                    for (int i = 0; i < Count; ++i) {
                        const float turn = 2 * std::numbers::pi_v<float> * (static_cast<float>(i) + 0.3f) / Count;
                        ring.insert(ring.end(), {radius * std::cos(turn), radius * std::sin(turn), 0});
                    }
                    QRTGraphicAttributeSet look = GetLook(Line, 0, 0, 200);
                    look.SetFixedThickness(thickness);
                    Add(new QRT3DLineGP(ring.data(), Count, 1, QRT3DLineGP::ClosedPolyline), look);
                    const int count = CountOtherPixels(draw(mode), alone);
                    RemoveLast(1);
                    return count;
                };
                const int whole = countOfRing(Radius / std::cos(std::numbers::pi_v<float> / 24) + Above);
                EXPECT_GT(whole, 30);
                EXPECT_GT(countOfRing(Radius), whole * 9 / 10) << projection << mode << thickness;
                // Wide ones reach out beside the part
                EXPECT_LT(countOfRing(Radius - Wall), whole / 3) << projection << mode << thickness;
            }
}

/// Whatever else the picture holds: faces step back no farther for a thick one, which would uncover ribs at their outline.
TEST_F(SceneTest, ThinEdgesAreTheSameBesideAThickOne)
{
    constexpr float Radius = 3;
    constexpr int Corners = 48;
    float start[] = {-4, 0, 0}, axis[] = {8, 0, 0};
    Add(new QRT3DCylinderGP(start, axis, Radius, 0.001f), GetLook(Solid, 200, 0, 0));
    for (const float radius : {Radius, Radius - 0.08f, Radius - 0.2f})
        for (float x = -4; x <= 4; x += 0.5f) {
            float rib[3 * Corners];
            for (int i = 0; i < Corners; ++i) {
                const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Corners;
                std::ranges::copy(std::array{x, radius * std::cos(turn), radius * std::sin(turn)}, &rib[3 * i]);
            }
            Add(new QRT3DLineGP(rib, Corners, 1, QRT3DLineGP::ClosedPolyline), GetLook(Line, 0, 0, 200));
        }
    const float aside[] = {-6, 0, 9, 6, 0, 9}; // else it would belong to their crowd
    const QRTMathPointf eyes[] = {{0, -30, 0}, {10, -30, 5}, {20, -20, 12}, {-25, -15, -9}};
    const auto countBeside = [&](unsigned thickness) {
        QRTGraphicAttributeSet look = GetLook(Line, 0, 200, 0);
        look.SetFixedThickness(thickness);
        Add(new QRT3DLineGP(aside, 2, 1, QRT3DLineGP::Polyline), look);
        const std::vector<int> counts = CountBlue(eyes);
        RemoveLast(1);
        return counts;
    };
    const std::vector<int> alone = countBeside(1);
    EXPECT_GT(std::ranges::min(alone), 50);
    for (const unsigned thickness : {2, 3, 6})
        EXPECT_EQ(countBeside(thickness), alone) << thickness;
}

TEST_F(SceneTest, ARoundPartHidesThickRibsRightUnderItsSkin)
{
    constexpr double Radius = 5, Turn = 2 * std::numbers::pi;
    constexpr int Corners = 48, RibCount = 15;
    AddGrid(24, Corners, [](double along, double round) {
        const double across = Radius * std::sin(Turn / 2 * along);
        return QRTMathPoint(across * std::cos(Turn * round), across * std::sin(Turn * round),
                            -Radius * std::cos(Turn / 2 * along));
    });
    const QRTMathPointf eyes[] = {{0, -30, 0}, {10, -30, 5}, {20, -20, 12}, {-25, -15, -9}};
    const auto countRibs = [&](double deep, unsigned thickness, bool isSmooth) {
        QRTGraphicAttributeSet look = GetLook(Line, 0, 0, 200);
        look.SetFixedThickness(thickness);
        for (int i = 1; i <= RibCount; ++i) {
            const double angle = Turn / 2 * i / (RibCount + 1), across = (Radius - deep) * std::sin(angle);
            float rib[3 * Corners];
            for (int j = 0; j < Corners; ++j) {
                const double turn = Turn * j / Corners;
                rib[3 * j] = static_cast<float>(across * std::cos(turn));
                rib[3 * j + 1] = static_cast<float>(across * std::sin(turn));
                rib[3 * j + 2] = static_cast<float>(-(Radius - deep) * std::cos(angle));
            }
            Add(new QRT3DLineGP(rib, Corners, 1, QRT3DLineGP::ClosedPolyline), look);
        }
        const std::vector<int> counts = CountBlue(eyes, 0, 1, isSmooth);
        RemoveLast(RibCount);
        return counts;
    };
    for (const bool isSmooth : {false, true})
        for (const unsigned thickness : {2, 3, 6}) {
            const std::vector<int> onSkin = countRibs(0, thickness, isSmooth);
            const std::vector<int> below = countRibs(0.3, thickness, isSmooth); // two pixels
            for (std::size_t i = 0; i < onSkin.size(); ++i)                     // wide ones reach out at its outline
                EXPECT_LT(below[i], onSkin[i] * static_cast<int>(thickness) / 50) << thickness << ' ' << i << isSmooth;
        }
}

/// Each is seen as a dot, or hardly longer.
TEST_F(SceneTest, ARoundPartHidesEdgesWithinItThatRunTowardsTheEye)
{
    constexpr float Radius = 5;
    auto* const plates = new QRTSurfacicRep;
    for (float x = -2; x <= 2; x += 0.4f)
        for (float z = -5; z <= 5; z += 1) {
            const float end = 1.5f - Radius, normal[] = {1, 0, 0};
            const float corners[] = {x, 0, z, x, end, z, x, end, z + 0.5f, x, 0, z + 0.5f};
            const int triangles[] = {0, 3, 6, 0, 6, 9};
            int rim[] = {0, 3, 6, 9, 0};
            auto* const face = new QRT3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                               nullptr, nullptr, 0, 5);
            plates->AddGeomFace(face, new QRTGraphicAttributeSet(GetLook(Solid, 200, 0, 0)));
            plates->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim, 5));
        }
    plates->SetGeomEdgesAttribut(GetLook(Line, 0, 0, 200));
    plates->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
    view.AddRep(plates);
    reps.push_back(plates);
    const auto countBlue = [&] {
        int count = 0;
        for (const float angle : {12.f, 24.f})
            for (const float slope : {-0.06f, -0.03f, 0.f, 0.03f})
                for (const float turn : {-0.1f, 0.f, 0.05f}) {
                    view.SetAngle(angle);
                    const QRTMathDirectionf sight(turn, 1, slope);
                    view.Set(QRTMathPointf(0, 0, 0) - sight * 40, sight, QRTMathDirectionf(0, 0, 1));
                    const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                        support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
                    });
                    for (std::size_t i = 0; i < pixels.size(); i += 3)
                        count += pixels[i + 2] > 100 && pixels[i] == 0;
                }
        return count;
    };
    EXPECT_GT(countBlue(), 100);
    float start[] = {0, 0, -10}, axis[] = {0, 0, 20};
    Add(new QRT3DCylinderGP(start, axis, Radius, 0.01f), GetLook(Solid, 200, 0, 0));
    EXPECT_EQ(countBlue(), 0);
}

/// Nor does it show beside that, where the curve turns back.
TEST_F(SceneTest, ARoundPartHidesTheEdgeOfAnotherAsWideFromTheSide)
{
    constexpr int Corners = 32;
    view.SetProjectionType(QRTParallelProjection);
    view.Set(QRTMathPointf(0, -20, 0), QRTMathDirectionf(0, 1, 0), QRTMathDirectionf(0, 0, 1));
    view.SetZoom(0.1f);
    const auto countBlue = [&](float radius, unsigned thickness, int partCount) {
        float start[] = {0, 0, -4}, axis[] = {0, 0, 8}, points[3 * Corners];
        int rim[Corners + 1] = {}, triangles[3 * Corners];
        for (int i = 0; i < Corners; ++i) {
            const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Corners;
            const float place[] = {radius * std::cos(turn), 20 + radius * std::sin(turn), 1};
            std::ranges::copy(place, &points[3 * i]);
            rim[i] = 3 * i;
            std::ranges::copy(std::array{0, 3 * i, 3 * ((i + 1) % Corners)}, &triangles[3 * i]);
        }
        auto* const disc = new QRTSurfacicRep;
        auto* const face = new QRT3DFaceGP(points, 3 * Corners, axis, 3, triangles, Corners, nullptr, 0, nullptr,
                                           nullptr, 0, nullptr, nullptr, 0, 5);
        disc->AddGeomFace(face, new QRTGraphicAttributeSet(GetLook(Solid, 200, 0, 0)));
        disc->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim, Corners + 1));
        QRTGraphicAttributeSet look = GetLook(Line, 0, 0, 200);
        look.SetFixedThickness(thickness);
        disc->SetGeomEdgesAttribut(look);
        disc->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 20, 0), 20, 0));
        view.AddRep(disc);
        reps.push_back(disc);
        if (partCount > 1)
            Add(new QRT3DCylinderGP(start, axis, radius, 0.001f), GetLook(Solid, 200, 0, 0));
        const Pixels pixels = Draw(
            nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1); });
        RemoveLast(partCount);
        int count = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            count += pixels[i + 2] > 100 && pixels[i] == 0;
        return count;
    };
    for (const unsigned thickness : {1u, 2u, 3u}) {
        const int ends = 2 * static_cast<int>(thickness * thickness); // the last pixel on both sides
        for (float radius = 1; radius < 4; radius += 0.15f) {
            EXPECT_GT(countBlue(radius, thickness, 1), 5) << radius;
            EXPECT_LE(countBlue(radius, thickness, 2), ends) << thickness << ' ' << radius;
        }
    }
}

/// On the inner side of a bent tube triangles make steps where its outline ends. What lies close behind it is no step.
TEST_F(SceneTest, OutlinesOfABentTubeEndWithoutCombs)
{
    const auto countLines = [&] {
        int count = 0;
        for (const float angle : {0.f, 1.f, 2.f, 3.f, 4.f, 5.f}) {
            const float x = 25 * std::cos(angle), y = 25 * std::sin(angle), z = 15;
            view.Set(QRTMathPointf(x, y, z), QRTMathDirectionf(-x, -y, -z), QRTMathDirectionf(0, 0, 1));
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Outlines, 1);
            });
            for (std::size_t i = 0; i < pixels.size(); i += 3)
                count += pixels[i] < 10;
        }
        return count;
    };
    constexpr double Turn = 2 * std::numbers::pi;
    view.SetAngle(6); // the inner side alone
    AddGrid(12, 24, [](double round, double along) {
        const double radius = 3 + std::cos(Turn * round), angle = Turn * along;
        return QRTMathPoint(radius * std::cos(angle), radius * std::sin(angle), std::sin(Turn * round));
    });
    const int alone = countLines();
    constexpr int WithoutSteps = 4110;
    EXPECT_LT(alone, WithoutSteps);
    AddGrid(1, 1, [](double x, double y) { return QRTMathPoint(40 * x - 20, 40 * y - 20, -1.02); });
    EXPECT_NEAR(countLines(), alone, 20);
}

/// Round a helical slot triangles lean, so that they fold inwards here and outwards there.
TEST_F(SceneTest, OutlinesOfATubeAreSingleLinesWhereItsTrianglesLean)
{
    const auto countLines = [&](double lean, int mode) {
        AddGrid(96, 32, [&](double round, double along) {
            const double angle = 2 * std::numbers::pi * round + lean * along;
            return QRTMathPoint(1.5 * std::cos(angle), 1.5 * std::sin(angle), 3 * along - 1.5);
        });
        int count = 0;
        for (const float angle : {0.f, 1.f, 2.f, 3.f, 4.f, 5.f}) {
            const float x = 25 * std::cos(angle), y = 25 * std::sin(angle), z = 8;
            view.Set(QRTMathPointf(x, y, z), QRTMathDirectionf(-x, -y, -z), QRTMathDirectionf(0, 0, 1));
            const Pixels pixels = Draw(nullptr, [&](QRTSupport& support) { support.SetViewMode(mode, 1); });
            for (std::size_t i = 0; i < pixels.size(); i += 3)
                count += pixels[i] < 10;
        }
        RemoveLast(1);
        return count;
    };
    view.SetAngle(5);
    for (const int mode :
         {QRTViewMode::Shading | QRTViewMode::Outlines, QRTViewMode::HidingFaces | QRTViewMode::Outlines}) {
        const int straight = countLines(0, mode);
        for (const double lean : {0.5, 1.6, 3.2})
            EXPECT_NEAR(countLines(lean, mode), straight, straight / 50) << mode << ' ' << lean;
    }
}

/// The flange lies right behind them, and fills the picture.
TEST_F(SceneTest, OutlinesOfAShaftShowBeforeItsFlange)
{
    const struct
    {
        const char* what;
        std::vector<double> radii, heights;
        int faceCount, least;
    } cases[] = {
        {"a round corner", {0, 1, 1, 1.11, 1.4, 1.8, 30}, {2, 2, -1.2, -1.6, -1.89, -2, -2}, 1, 190},
        {"folds between faces", {0, 1, 1, 1.4, 30}, {2, 2, 0, -2, -2}, 4, 245},
    };
    for (const auto& [what, radii, heights, faceCount, least] : cases) {
        const int rows = static_cast<int>(radii.size()) - 1;
        AddGrid(
            rows, 36,
            [&](double along, double round) {
                const auto i = static_cast<std::size_t>(std::lround(along * rows));
                const double angle = 2 * std::numbers::pi * round;
                return QRTMathPoint(radii[i] * std::cos(angle), radii[i] * std::sin(angle), heights[i]);
            },
            faceCount);
        int count = 0;
        for (const float y : {10.f, 15.f, 20.f}) {
            view.Set(QRTMathPointf(0, y, 30), QRTMathDirectionf(0, -y, -30), QRTMathDirectionf(1, 0, 0));
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Outlines, 1);
            });
            for (std::size_t i = 0; i < pixels.size(); i += 3)
                count += pixels[i] < 10;
        }
        EXPECT_GT(count, least) << what;
        RemoveLast(1);
    }
}

/// Its rims are round, and its one sharp edge lies in a corner.
TEST_F(SceneTest, OutlinesOfATurnedPartShowBeforeAWall)
{
    constexpr double Radii[] = {0,     1.8, 1.877, 1.941, 1.985, 2,     2,     1.985, 1.941,
                                1.877, 1.8, 1.2,   1.2,   1.185, 1.141, 1.077, 1,     0};
    constexpr double Heights[] = {-3.5,  -3.5, -3.485, -3.441, -3.377, -3.3,  0.3,   0.377, 0.441,
                                  0.485, 0.5,  0.5,    3.3,    3.377,  3.441, 3.485, 3.5,   3.5};
    constexpr int Last = std::size(Radii) - 1;
    const auto countLines = [&] {
        const Pixels pixels =
            Draw(nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::HidingFaces, 1); });
        int count = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            count += pixels[i] > 100;
        return count;
    };
    view.Set(QRTMathPointf(0, -38, 12), QRTMathDirectionf(0, 38, -12), QRTMathDirectionf(0, 0, 1));
    for (const double turn : {2 * std::numbers::pi, -2 * std::numbers::pi}) { // triangles turn outwards, or inwards
        AddGrid(Last, 72, [&](double along, double round) {
            const auto i = std::lround(along * Last);
            const double angle = turn * round;
            return QRTMathPoint(Radii[i] * std::cos(angle), Radii[i] * std::sin(angle), Heights[i]);
        });
        const int alone = countLines();
        EXPECT_GT(alone, 100) << turn;
        AddGrid(1, 1, [](double x, double z) { return QRTMathPoint(40 * x - 20, 5, 40 * z - 20); });
        EXPECT_NEAR(countLines(), alone, 10) << turn;
        RemoveLast(2);
    }
}

/// One end lies behind the eye.
TEST_F(SceneTest, OutlinesOfALongBarTouchItsFaces)
{
    constexpr std::size_t Corner = 14; // pixels, in which the far end of the rod is too thin for lines
    const QRTGraphicAttributeSet look = GetLook(Solid, 250, 0, 0);
    const auto makeBar = [&](int sides) {
        std::vector<float> points;
        std::vector<int> triangles;
        for (int i = 0; i < sides; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(sides);
            for (const float z : {-500.f, 500.f})
                points.insert(points.end(), {std::cos(angle), std::sin(angle), z});
            const int a = 6 * i, b = a + 3, c = 6 * ((i + 1) % sides), d = c + 3;
            triangles.insert(triangles.end(), {a, c, d, a, d, b});
        }
        const float normal[] = {0, 0, 1};
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(new QRT3DFaceGP(points.data(), 6 * sides, normal, 3, triangles.data(), 2 * sides, nullptr, 0,
                                          nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
                          new QRTGraphicAttributeSet(look));
        return body;
    };
    const std::pair<const char*, QRT3DRep*> bars[] = {
        {"a rod", new QRT3DCylinderRep({0, 0, -500}, {0, 0, 500}, 1)},
        {"a round body", makeBar(24)},
        {"a hexagonal one", makeBar(6)},
    };
    for (const auto& [what, bar] : bars) {
        bar->SetGraphicAttributeSet(look);
        bar->AddBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 501, 0));
        view.AddRep(bar);
        reps.push_back(bar);
        for (const QRTMathDirectionf& up : {QRTMathDirectionf(1, 0, 0), {1, 1, 0}, {1, 3, 1}, {-1, 1, 0}})
            for (const float tilt : {1.f, 3.f}) {
                view.Set({-10, 0, -10 * tilt}, {1, 0, tilt}, up);
                const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                    support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Outlines, 1);
                });
                int faces = 0, open = 0;
                const auto isFace = [&](std::size_t i) { return pixels[3 * i] > pixels[3 * i + 1]; };
                const auto isBackground = [&](std::size_t i) { return !isFace(i) && pixels[3 * i] >= 10; };
                for (std::size_t i = 1; i + 1 < Size * Size; ++i)
                    if (isFace(i) && i % Size != 0 && i % Size < Size - Corner) {
                        ++faces;
                        open += isBackground(i - 1) || isBackground(i + 1);
                    }
                EXPECT_GT(faces, 500) << what << ", " << tilt;
                EXPECT_LE(open, 2) << what << ", " << tilt << ' ' << up.x << ' ' << up.y;
            }
        RemoveLast(1);
    }
}

/// In how many columns the first pixel from above that isn't background is darker than that, and lighter.
static std::array<int, 2> CountOnTop(const Pixels& pixels)
{
    std::array<int, 2> counts{};
    for (int x = 0; x < Size; ++x)
        for (int y = Size - 1; y >= 0; --y)
            if (const int more = pixels[static_cast<std::size_t>(3 * (y * Size + x))] - pixels[0]; more != 0) {
                ++counts[more < 0 ? 0 : 1];
                break;
            }
    return counts;
}

/// The bend makes a rim of the sharp edge behind its upper side, which is seen almost from its edge.
TEST_F(SceneTest, OutlinesOfABentBarAreWholeWhenSmooth)
{
    AddGrid(12, 24, [](double round, double along) {
        const double angle = 2 * std::numbers::pi * round, across = std::cos(angle), up = std::sin(angle);
        return QRTMathPoint(24 * along - 12,
                            1.4 * along * along + 0.5 * std::copysign(std::sqrt(std::abs(across)), across),
                            1.15 * std::copysign(std::sqrt(std::abs(up)), up));
    });
    QRTGraphicAttributeSet thin = GetLook(Line, 0, 0, 0);
    thin.SetFixedThickness(1);
    static_cast<QRTSurfacicRep*>(reps.back())->SetGeomEdgesAttribut(thin);
    view.SetAngle(4);
    for (const float above : {15.f, 30.f}) {
        view.Set({75, -48, above}, {-75, 48, -above}, {0, 0, 1});
        const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
            support.SetAntiAliasingMode(1);
            support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Outlines, 1);
        });
        const auto [lines, gaps] = CountOnTop(pixels);
        EXPECT_GT(lines, Size / 2) << above;
        EXPECT_EQ(gaps, 0) << above;
    }
}

/// Its upper side is narrower than the line behind it.
TEST_F(SceneTest, OutlinesOfAThinSheetAreWhole)
{
    const struct
    {
        const char* what;
        unsigned width;
        bool isSmooth, isInSection; // of which nothing is gone
    } cases[] = {{"a smooth line", 1, true, false},
                 {"a line in a section", 1, false, true},
                 {"a smooth line in a section", 1, true, true},
                 {"a wide line", 3, false, false},
                 {"a smooth wide line", 3, true, false}};
    const float below[] = {0, 0, -9}, up[] = {0, 0, 1};
    const int unused = 0;
    const auto section = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, below, up, &unused));
    view.SetAngle(10);
    for (const double thickness : {0.01, 0.05, 0.1}) { // a pixel is 0.07 wide
        AddGrid(4, 1, [=](double round, double along) {
            const int corner = static_cast<int>(4 * round) % 4;
            return QRTMathPoint(6 * along - 3, corner % 3 == 0 ? thickness : 0, corner < 2 ? 2 : -2);
        });
        auto* const sheet = static_cast<QRTSurfacicRep*>(reps.back());
        auto* const bag = new QRT3DFilterBagRep;
        view.RemoveRep(sheet);
        bag->AddChild(*sheet);
        view.AddRep(bag);
        reps.back() = bag;
        for (const auto& [what, width, isSmooth, isInSection] : cases) {
            QRTGraphicAttributeSet line = GetLook(Line, 0, 0, 0);
            line.SetFixedThickness(width);
            sheet->SetGeomEdgesAttribut(line);
            if (isInSection)
                bag->AddFilter(section.Get());
            for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
                for (const float aside : {-12.f, 5.f, 20.f}) {
                    view.SetProjectionType(projection);
                    view.Set({aside, -30, 20}, {-aside, 30, -20}, {0, 0, 1});
                    const auto [lines, gaps] = CountOnTop(Draw(nullptr, [=](QRTSupport& support) {
                        support.SetAntiAliasingMode(isSmooth);
                        support.SetViewMode(QRTViewMode::Edges, 0);
                        support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Outlines, 1);
                    }));
                    EXPECT_GT(lines, Size / 3) << what << ' ' << thickness << ' ' << projection << ' ' << aside;
                    EXPECT_LE(gaps, isSmooth ? 0 : 1) // its last pixel
                        << what << ' ' << thickness << ' ' << projection << ' ' << aside;
                }
            if (isInSection)
                bag->RemoveFilter(section.Get());
        }
        RemoveLast(1);
    }
}

/// The side that lies between the outlines of both is hardly a pixel wide.
TEST_F(SceneTest, OutlinesOfALongBarAreWholeBeforeAnother)
{
    QRTGraphicAttributeSet thin = GetLook(Line, 0, 0, 0);
    thin.SetFixedThickness(1);
    for (const double behind : {0., 0.25}) {
        AddGrid(4, 1, [&](double round, double along) {
            const double angle = 2 * std::numbers::pi * (0.125 - round), radius = 0.1 * std::numbers::sqrt2;
            return QRTMathPoint(10 * along - 5, behind + radius * std::cos(angle),
                                0.4 * behind + radius * std::sin(angle));
        });
        static_cast<QRTSurfacicRep*>(reps.back())->SetGeomEdgesAttribut(thin);
    }
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(2.1f);
    for (const float aside : {8.f, 12.f, 16.f})
        for (const float above : {0.9f, 1.1f, 1.3f, 1.9f}) {
            view.Set({18, -aside, above}, {-18, aside, -above}, {0, 0, 1});
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Outlines, 1);
            });
            int gaps = 0;
            for (std::size_t x = 0; x < Size; ++x) {
                int lines = 0;
                for (std::size_t y = 0; y < Size; ++y)
                    lines += pixels[3 * (y * Size + x)] < 10;
                gaps += lines < 3;
            }
            EXPECT_EQ(gaps, 0) << aside << ' ' << above;
        }
}

/// They are cut finer here than there, which makes small folds. So do normals that are a little off.
TEST_F(SceneTest, ARefinableRingHasTheOutlinesOfAFineOne)
{
    constexpr double Turn = 2 * std::numbers::pi;
    const auto getPoint = [](double round, double along, double radius) {
        const double aside = 3 + radius * std::cos(Turn * round), angle = Turn * along;
        return QRTMathPoint(aside * std::cos(angle), aside * std::sin(angle), radius * std::sin(Turn * round));
    };
    const auto countLines = [&](int sides, int steps, bool isRefinable, double off = 0) {
        std::vector<float> points, normals;
        std::vector<int> triangles;
        for (int i = 0; i <= sides; ++i)
            for (int j = 0; j <= steps; ++j) {
                const double round = double{1} * (i % sides) / sides, along = double{1} * (j % steps) / steps;
                const QRTMathPoint point = getPoint(round, along, 1);
                const double turn = 97 * (i % sides) + 31 * (j % steps); // no two are alike
                QRTMathVector normal = getPoint(round, along, 2) - point;
                normal += off * QRTMathVector(std::sin(turn), std::sin(2 * turn), std::sin(3 * turn));
                normal.Normalize();
                for (int k = 0; k < 3; ++k) {
                    points.push_back(static_cast<float>(point[k]));
                    normals.push_back(static_cast<float>(normal[k]));
                }
                const int a = 3 * (i * (steps + 1) + j), b = a + 3, d = a + 3 * (steps + 1), c = d + 3;
                if (i < sides && j < steps)
                    triangles.insert(triangles.end(), {a, d, c, a, c, b});
            }
        const auto size = static_cast<int>(points.size());
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(new QRT3DFaceGP(points.data(), size, normals.data(), size, triangles.data(),
                                          static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                          nullptr, nullptr, 0, 5),
                          new QRTGraphicAttributeSet(GetLook(Solid, 250, 250, 250)));
        body->AddBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 5, 0));
        QRT3DRep* const shown = isRefinable ? static_cast<QRT3DRep*>(QRTMakeUVRep(*body)) : body;
        view.AddRep(shown);
        int count = 0;
        for (const float angle : {0.2f, 0.5f, 0.8f, 1.1f, 1.4f}) {
            const float y = 25 * std::cos(angle), z = 25 * std::sin(angle);
            view.Set(QRTMathPointf(0, y, z), QRTMathDirectionf(0, -y, -z), QRTMathDirectionf(1, 0, 0));
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Outlines, 1);
            });
            for (std::size_t i = 0; i < pixels.size(); i += 3)
                count += pixels[i] < 10;
        }
        view.RemoveRep(shown);
        if (isRefinable)
            shown->Destroy();
        body->Destroy();
        return count;
    };
    view.SetAngle(5);
    const int fine = countLines(48, 96, false);
    struct Case
    {
        int sides, steps;
        double off;
    } cases[] = {{12, 12, 0}, {48, 14, 0}, {10, 60, 0}, {48, 14, 0.04}, {10, 60, 0.04}};
    for (const auto& [sides, steps, off] : cases)
        EXPECT_NEAR(countLines(sides, steps, true, off), fine, fine / 18) << sides << ' ' << steps << ' ' << off;
}

/// As copper tracks in a board.
TEST_F(SceneTest, AThinSheetHidesTheOutlinesOfWhatLiesUnderIt)
{
    const float normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    const auto add = [&](float left, float front, float right, float back, float z) {
        const float corners[] = {left, front, z, right, front, z, right, back, z, left, back, z};
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(new QRT3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                          nullptr, nullptr, 0, 1),
                          new QRTGraphicAttributeSet(GetLook(QRTGraphicAttributeSet::SurfaceType, 200, 0, 0)));
        body->SetGeomEdgesAttribut(GetLook(Line, 0, 0, 0));
        body->AddBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        view.AddRep(body);
        reps.push_back(body);
    };
    add(-4, -4, 4, 4, 0);
    view.Set(QRTMathPointf(0, -400, 300), QRTMathDirectionf(0, 40, -30), QRTMathDirectionf(0, 0, 1));
    view.SetAngle(1.2f);
    view.SetClippingMode(1);
    view.SetClippingValue(1, 1000); // as where something lies far behind
    const auto draw = [this](int mode, float background) {
        return Draw(nullptr, [=](QRTSupport& support) {
            support.SetViewMode(mode, 1);
            support.SetBackgroundColor(background, background, background);
        });
    };
    using enum QRTViewMode::Bit;
    for (const int mode : {Shading | Outlines, Shading | Edges | Outlines, Shading | Edges | Outlines | HidingFaces})
        for (const float background : {0.f, 1.f}) { // before a light one black lines come nearer than others
            const auto countWithTracks = [&](float height) {
                const Pixels without = draw(mode, background);
                for (const float y : {-3.f, -1.f, 1.f})
                    add(-3, y, 3, y + 1, height);
                const Pixels with = draw(mode, background);
                RemoveLast(3);
                return CountOtherPixels(with, without);
            };
            EXPECT_LT(countWithTracks(-0.1f), 5) << mode << ", " << background; // a pixel is 0.2 wide
            EXPECT_GT(countWithTracks(0.02f), 100) << mode << ", " << background;
        }
}

/// Its stretches are short, and all of them lie below the sheet.
TEST_F(SceneTest, ASheetHidesTheRimOfARoundPartRightUnderItWhenSmooth)
{
    view.Set(QRTMathPointf(20, -40, 45), QRTMathDirectionf(-20, 40, -45), QRTMathDirectionf(0, 0, 1));
    AddGrid(1, 1, [](double x, double y) { return QRTMathPoint(12 * x - 6, 12 * y - 6, 0); });
    const auto draw = [&] {
        return Draw(nullptr, [](QRTSupport& support) {
            support.SetAntiAliasingMode(1);
            support.SetViewMode(QRTViewMode::HidingFaces, 1);
        });
    };
    const Pixels alone = draw();
    for (const double below : {0.04, 0.06}) { // a pixel is 0.2 wide
        AddGrid(3, 48, [&](double along, double round) {
            const double radius = along > 0.1 && along < 0.9 ? 3 : 0, angle = 2 * std::numbers::pi * round;
            return QRTMathPoint(radius * std::cos(angle), radius * std::sin(angle), along < 0.5 ? -1 : -below);
        });
        EXPECT_EQ(CountOtherPixels(draw(), alone), 0) << below;
        RemoveLast(1);
    }
}

TEST_F(SceneTest, PartsKeepTheirShapeAndPlaceFarFromTheOrigin)
{
    constexpr float Far = 1e7f; // ten kilometres, in millimetres
    Pixels pictures[2];
    for (const float away : {0.f, Far}) {
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(away, 0, 0)));
        float start[] = {0, 0, -4}, axis[] = {0, 0, 8};
        const QRTGraphicAttributeSet look = GetLook(Solid, 200, 120, 40);
        auto* const part = new QRT3DCustomRep(new QRT3DCylinderGP(start, axis, 4, 0.01f), look);
        part->SetGraphicAttributeSet(look);
        part->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 6, 0));
        bag->AddChild(*part);
        view.AddRep(bag);
        view.SetOrigin(QRTMathPointf(20 + away, -30, 15));
        pictures[away > 0] = Draw();
        bag->Destroy();
    }
    EXPECT_GT(std::set(pictures[0].begin(), pictures[0].end()).size(), 20u);
    int different = 0;
    for (std::size_t i = 0; i < pictures[0].size(); i += 3)
        different += std::abs(pictures[0][i] - pictures[1][i]) > 20;
    EXPECT_LT(different, 20);
}

/// The ends lie kilometres away, the eye a metre.
TEST_F(SceneTest, LongLinesAreSeenWholeOnAFace)
{
    constexpr float Far = 1e6f, Side = 5000;
    const float plate[] = {-Side, -Side, 0, Side, -Side, 0, Side, Side, 0, -Side, Side, 0}, up[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    const float line[] = {-Far, 0, 0, Far, 0, 0};
    Add(new QRT3DFaceGP(plate, 12, up, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
        GetLook(Solid, 200, 200, 200));
    Add(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 200, 20, 20));
    for (QRTRep* const rep : reps)
        static_cast<QRT3DRep*>(rep)->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), Far, 0));
    view.SetFocus(1000);
    view.SetAngle(2);
    for (const float x : {429.f, 490.f, 545.f, 594.f, 638.f}) {
        view.Set(QRTMathPointf(-x, -770, 470), QRTMathDirectionf(x, 770, -470), QRTMathDirectionf(0, 0, 1));
        const Pixels pixels = Draw();
        int columns = 0;
        for (int column = 0; column < Size; ++column) {
            bool isSeen = false;
            for (int row = 0; row < Size; ++row) {
                const unsigned char* const pixel = &pixels[3 * (row * Size + column)];
                isSeen |= pixel[0] > 2 * pixel[1] + 20;
            }
            columns += isSeen;
        }
        EXPECT_EQ(columns, Size) << x;
    }
}

TEST_F(SceneTest, NumbersComeBackAsColours)
{
    Fill();
    const Pixels pixels = Draw(nullptr, [](QRTSupport& support) { support.DisableLighting(1); });
    std::set<std::array<unsigned char, 3>> colours;
    for (std::size_t i = 0; i < pixels.size(); i += 3)
        colours.insert({pixels[i], pixels[i + 1], pixels[i + 2]});
    EXPECT_TRUE(colours.contains({200, 120, 40}));
    EXPECT_TRUE(colours.contains({200, 20, 20}));
    EXPECT_LE(colours.size(), 6u) << "flat colours, and what shows through the transparent one";
}

TEST_F(SceneTest, PicturesLieOnSurfaces)
{
    struct Case
    {
        const char* what;
        QRTMappingFunction mapping;
        QRTTextureFunction function;
        float length;  ///< of the picture, in coordinates; beyond it begins anew
        int width = 1; ///< of each of its four fields, in pixels
    } cases[] = {
        {"by the coordinates of the face", QRTMappingOfPrimitive, QRTTextureReplace, 1},
        {"by planes in the scene", QRTMappingInScene, QRTTextureReplace, 1},
        {"by planes that stand with the eye", QRTMappingInEye, QRTTextureReplace, 1},
        {"modulating a white surface", QRTMappingOfPrimitive, QRTTextureModulate, 1},
        {"three times in a row", QRTMappingOfPrimitive, QRTTextureReplace, 3},
        {"larger than the card takes", QRTMappingOfPrimitive, QRTTextureReplace, 1, 20000},
    };
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    using Colour = std::array<unsigned char, 3>;
    constexpr Colour Red = {255, 0, 0}, Green = {0, 255, 0}, Blue = {0, 0, 255}, White = {255, 255, 255};
    constexpr std::array<Colour, 4> Texels = {Red, Green, Blue, White}; // lowest row first
    for (const Case& c : cases) {
        const float points[] = {-5, -5, 0, 5, -5, 0, 5, 5, 0, -5, 5, 0}, normal[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto* const face = new QRT3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, 1);
        float coordinates[] = {0, 0, c.length, 0, c.length, c.length, 0, c.length};
        face->SetTextureCoordinates(coordinates, 2, QRTViz3DFaceVertexBuffer::CopyTextures);
        std::vector<Colour> image;
        for (const Colour& texel : Texels)
            image.insert(image.end(), c.width, texel);
        auto* const material =
            new QRTGraphicMaterial(new QRTTexturePixelImage(2 * c.width, 2, QRTPixelsRGB, image[0].data()), c.function,
                                   QRTTextureNearest, QRTTextureNearest, c.mapping, QRTTextureRepeat, QRTTextureRepeat);
        material->SetPlanar(QRTComponentS, 0.1f, 0, 0, 0.5f);
        material->SetPlanar(QRTComponentT, 0, 0.1f, 0, 0.5f);
        Add(face, GetLook(Solid, 255, 255, 255));
        reps.back()->SetGraphicMaterial(material);
        reps.back()->SetMaterialInheritance(1);
        const auto getCorners = [&] {
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                support.DisableLighting(1);
                support.SetViewMode(11, 1);
            });
            std::array<Colour, 4> corners;
            for (int corner = 0; corner < 4; ++corner) {
                QRTMathPoint2Df place; // the middle of the last quarter, from the upper left corner of the picture
                const float x = corner % 2 ? 2.5f : -2.5f, y = corner / 2 ? 2.5f : -2.5f,
                            inner = c.length == 1 ? 1 : 1.7f;
                view.ComputePixelFromModel({x * inner, y * inner, 0}, place, Size, Size, 1, 1);
                const int row = Size - 1 - static_cast<int>(place.y);
                std::copy_n(&pixels[(row * Size + static_cast<int>(place.x)) * 3], 3, corners[corner].begin());
            }
            return corners;
        };
        EXPECT_EQ(getCorners(), Texels) << c.what;
        reps.back()->SetHighlightMode(1, 0);
        const std::array<Colour, 4> highlighted = getCorners();
        for (int corner = 0; corner < 4; ++corner)
            EXPECT_NE(highlighted[corner], Texels[corner]) << c.what << ", " << corner;
        EXPECT_EQ(std::set(highlighted.begin(), highlighted.end()).size(), Texels.size()) << c.what << ": still told";
        view.RemoveRep(static_cast<QRT3DRep*>(reps.back()));
    }
}

TEST_F(SceneTest, PaintShinesAlikeWhenItComesFromAPicture)
{
    view.Set(QRTMathPointf(0, -39, 0), QRTMathDirectionf(0, 1, 0), QRTMathDirectionf(0, 0, 1));
    const auto draw = [this](int red, int green, int blue) {
        float start[] = {0, 0, -4}, axis[] = {0, 0, 8};
        Add(new QRT3DCylinderGP(start, axis, 4, 0.05f), GetLook(Solid, red, green, blue));
        constexpr unsigned char Red[] = {255, 0, 0};
        reps.back()->SetGraphicMaterial(new QRTGraphicMaterial(new QRTTexturePixelImage(1, 1, QRTPixelsRGB, Red),
                                                               QRTTextureModulate, QRTTextureNearest, QRTTextureNearest,
                                                               QRTMappingInScene, QRTTextureRepeat, QRTTextureRepeat));
        reps.back()->SetMaterialInheritance(red == green);
        const Pixels pixels =
            Draw(nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::Materials, 1); });
        view.RemoveRep(static_cast<QRT3DRep*>(reps.back()));
        return pixels;
    };
    const Pixels painted = draw(255, 0, 0);
    EXPECT_TRUE(draw(255, 255, 255) == painted);
    int shining = 0;
    for (std::size_t i = 0; i < painted.size(); i += 3)
        shining += painted[i] > 2 * painted[i + 1] && painted[i + 1] > 20;
    EXPECT_GT(shining, 10) << "white";
}

/// People, trees and signs on flat faces: their picture is opaque, half clear and clear.
TEST_F(SceneTest, OpaquePixelsOfPicturesHideWhatLiesBehind)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    using Colour = std::array<unsigned char, 3>;
    const auto addBoard = [this](float z, const Colour& colour, QRTTextureFunction function) {
        const float points[] = {-6, -5, z, 6, -5, z, 6, 5, z, -6, 5, z}, normal[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto* const face = new QRT3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, 1);
        float coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
        face->SetTextureCoordinates(coordinates, 2, QRTViz3DFaceVertexBuffer::CopyTextures);
        std::vector<unsigned char> image;
        for (const unsigned char opacity : {255, 128, 0}) {
            image.insert(image.end(), colour.begin(), colour.end());
            image.push_back(z > 0 ? opacity : 255);
        }
        auto* const material = new QRTGraphicMaterial(new QRTTexturePixelImage(3, 1, QRTPixelsRGBA, image.data()),
                                                      function, QRTTextureNearest, QRTTextureNearest,
                                                      QRTMappingOfPrimitive, QRTTextureClamp, QRTTextureClamp);
        Add(face, GetLook(Solid, 255, 255, 255));
        reps.back()->SetGraphicMaterial(material);
        reps.back()->SetMaterialInheritance(1);
    };
    const auto addLine = [this](float y, float z) {
        const float points[] = {-6, y, z, 6, y, z};
        Add(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 255, 0));
    };
    for (const bool isFrontFirst : {false, true})
        for (const bool hasOpaque : {false, true}) {
            const std::string what =
                std::string(isFrontFirst ? "front first" : "back first") + (hasOpaque ? ", before a wall" : "");
            if (hasOpaque) {
                float start[] = {0, 0, -9}, axis[] = {0, 0, 2};
                Add(new QRT3DCylinderGP(start, axis, 12, 0.05f), GetLook(Solid, 90, 90, 90));
            }
            for (const bool isFront : {isFrontFirst, !isFrontFirst})
                addBoard(isFront ? 3 : -3, isFront ? Colour{255, 0, 0} : Colour{0, 0, 255},
                         hasOpaque ? QRTTextureReplaceAll : QRTTextureModulateAll);
            addLine(-3, 3); // on the front one
            addLine(3, 0);  // behind it
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                support.DisableLighting(1);
                support.SetViewMode(11, 1);
            });
            const auto look = [&](float x, float y, float z) {
                QRTMathPoint2Df place;
                view.ComputePixelFromModel({x, y, z}, place, Size, Size, 1, 1);
                const int column = static_cast<int>(place.x), row = Size - 1 - static_cast<int>(place.y);
                Colour seen = {};
                for (int near = -1; near <= 1; ++near) // lines are thin
                    for (int i = 0; i < 3; ++i)
                        seen[i] = std::max(seen[i], pixels[((row + near) * Size + column) * 3 + i]);
                return seen;
            };
            EXPECT_EQ(look(-4, 0, 3), (Colour{255, 0, 0})) << what;
            EXPECT_NEAR(look(0, 0, 3)[0], 128, 2) << what;
            EXPECT_NEAR(look(0, 0, 3)[2], 127, 2) << what;
            EXPECT_EQ(look(4, 0, 3), (Colour{0, 0, 255})) << what;
            EXPECT_EQ(look(-4, -3, 3)[1], 255) << what << ": a line on it";
            EXPECT_EQ(look(-4, 3, 0)[1], 0) << what << ": a line behind it";
            EXPECT_EQ(look(4, 3, 0)[1], 255) << what << ": a line behind what is clear";
            for (QRTRep* const rep : reps)
                rep->Destroy();
            reps.clear();
        }
}

/// From afar a pixel holds many texels.
TEST_F(SceneTest, LeavesThatAreFinerThanPixelsHideLinesAsTheyHideFaces)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const float points[] = {-4, 0, -2, 4, 0, -2}, below[] = {0, 0, -50}, up[] = {0, 0, 1};
    const int unused = 0;
    const auto cut = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, below, up, &unused)); // of nothing
    Add(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 255, 0));
    constexpr int Whole = 40; // pixels, or more
    const struct
    {
        const char* what;
        std::array<unsigned char, 8> texels;
        QRTTextureFilter filter;
        int least, most;
    } cases[] = {{"leaves", {255, 255, 0, 255, 255, 255, 0, 255}, QRTTextureNearest, 0, 2},
                 {"leaves with smaller levels", {255, 255, 0, 255, 255, 255, 0, 255}, QRTTextureTrilinear, 0, 2},
                 {"a net", {255, 0, 255, 0, 255, 0, 255, 255}, QRTTextureTrilinear, Whole, Size},
                 {"a fence", {0, 0, 255, 0, 0, 0, 255, 0}, QRTTextureNearest, Whole / 2, Size},
                 {"a film", {180, 180, 180, 180, 180, 180, 180, 180}, QRTTextureTrilinear, Whole, Size}};
    for (const auto& [what, texels, filter, least, most] : cases)
        for (const bool isCut : {false, true}) {
            std::vector<unsigned char> opacities;
            for (int i = 0; i < 256; ++i)
                opacities.insert(opacities.end(), texels.begin(), texels.end());
            auto* const bag = new QRT3DFilterBagRep;
            QRT3DRep* const cutOut = Boxes::MakeCutOut();
            Boxes::ShowColumns(*cutOut, opacities, filter);
            bag->AddChild(*cutOut);
            if (isCut)
                bag->AddFilter(cut.Get());
            view.AddRep(bag);
            reps.push_back(bag);
            const Pixels pixels =
                Draw(nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::Materials, 1); });
            int seen = 0;
            for (std::size_t i = 0; i < pixels.size(); i += 3)
                seen += pixels[i] == 0 && pixels[i + 1] == 255;
            EXPECT_GE(seen, least) << what << isCut;
            EXPECT_LE(seen, most) << what << isCut;
            RemoveLast(1);
        }
}

/// Of a material that shows a picture with clear parts on other faces.
TEST_F(SceneTest, FacesWithoutAPlaceOnThePictureHideLines)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const float points[] = {-2, 0, -2, 2, 0, -2}, normal[] = {0, 0, 1};
    const float corners[] = {-5, -3, 0, 5, -3, 0, 0, 6, 0};
    const int triangle[] = {0, 3, 6};
    Add(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 255, 0));
    Add(new QRT3DFaceGP(corners, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
        GetLook(Solid, 255, 0, 0));
    for (const QRTTextureFunction function : {QRTTextureModulateAll, QRTTextureReplaceAll}) {
        Boxes::ShowColumns(static_cast<QRT3DRep&>(*reps.back()), {255, 0});
        reps.back()->GetGraphicMaterial()->SetTextureFunction(function);
        const Pixels pixels =
            Draw(nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::Materials, 1); });
        int red = 0, green = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 3) {
            red += pixels[i] > 2 * pixels[i + 1];
            green += pixels[i + 1] == 255;
        }
        EXPECT_GT(red, 100) << function;
        EXPECT_EQ(green, 0) << function;
    }
}

/// As those of plants, no side of which is darker.
TEST_F(SceneTest, FacesWhoseNormalsLieInThemAreLitEvenly)
{
    AddGrid(1, 1, [](double up, double along) { return QRTMathPoint(8 * along - 4, 3 * along, 8 * up - 4); });
    const std::vector<int> reds = GetReds(Draw());
    ASSERT_GT(reds.size(), 1000u);
    EXPECT_LE(std::ranges::max(reds) - std::ranges::min(reds), 2);
}

/// Image editors leave black behind what they make clear.
TEST_F(SceneTest, WhitePrintStaysWhiteHoweverLargeItIs)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    float start[] = {0, 0, -2}, axis[] = {0, 0, 1};
    Add(new QRT3DCylinderGP(start, axis, 12, 0.05f), GetLook(Solid, 255, 255, 255));
    QRT3DRep* const print = Boxes::MakeCutOut();
    view.AddRep(print);
    reps.push_back(print);
    for (const int columns : {8, 64, 512}) {
        std::vector<unsigned char> image;
        for (int i = 0; i < columns; ++i)
            image.insert(image.end(), 4, i % 4 < 2 ? 255 : 0);
        print->SetGraphicMaterial(new QRTGraphicMaterial(
            new QRTTexturePixelImage(columns, 1, QRTPixelsRGBA, image.data()), QRTTextureReplaceAll, QRTTextureLinear,
            QRTTextureTrilinear, QRTMappingOfPrimitive, QRTTextureClamp, QRTTextureClamp));
        const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
            support.DisableLighting(1);
            support.SetViewMode(QRTViewMode::Materials, 1);
        });
        const auto row = pixels.begin() + 3 * Size * (Size / 2);
        EXPECT_GE(*std::min_element(row + 3 * (Size / 3), row + 3 * (2 * Size / 3)), 250) << columns;
    }
}

/// It covers their soft borders as it covers them, wherever it comes in the scene. So it does those of a net whose
/// threads run along the ends of its picture.
TEST_F(SceneTest, LettersHaveNoDarkRimsBehindGlass)
{
    constexpr int Columns = 16;
    std::vector<unsigned char> letters, net;
    for (int i = 0; i < Columns; ++i) {
        letters.insert(letters.end(), {0, 0, 0, i % 8 < 4 ? std::uint8_t{255} : std::uint8_t{0}});
        net.insert(net.end(), {0, 0, 0, (i + 1) % Columns < 2 ? std::uint8_t{255} : std::uint8_t{0}});
    }
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    QRTGraphicAttributeSet clear = GetLook(Solid, 255, 255, 255, 128);
    clear.SetTransparentMode(1);
    float wall[] = {0, 0, -4}, pane[] = {0, 0, 4}, axis[] = {0, 0, 1};
    struct Case
    {
        bool isNet, isGlassFirst;
    } cases[] = {{false, false}, {false, true}, {true, false}, {true, true}};
    for (const auto [isNet, isGlassFirst] : cases) {
        Add(new QRT3DCylinderGP(wall, axis, 12, 0.05f), GetLook(Solid, 255, 255, 255));
        if (isGlassFirst)
            Add(new QRT3DCylinderGP(pane, axis, 12, 0.05f), clear);
        QRT3DRep* const print = Boxes::MakeCutOut();
        const QRTTextureWrapping wrapping = isNet ? QRTTextureRepeat : QRTTextureClamp;
        auto* const material =
            new QRTGraphicMaterial(new QRTTexturePixelImage(Columns, 1, QRTPixelsRGBA, (isNet ? net : letters).data()),
                                   QRTTextureReplaceAll, QRTTextureLinear, QRTTextureTrilinear,
                                   isNet ? QRTMappingInScene : QRTMappingOfPrimitive, wrapping, wrapping);
        material->SetPlanar(QRTComponentS, 0.3f, 0, 0, -0.015f);
        print->SetGraphicMaterial(material);
        view.AddRep(print);
        reps.push_back(print);
        if (!isGlassFirst)
            Add(new QRT3DCylinderGP(pane, axis, 12, 0.05f), clear);
        const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
            support.DisableLighting(1);
            support.SetViewMode(QRTViewMode::Materials, 1);
        });
        const auto row = pixels.begin() + 3 * Size * (Size / 2);
        const auto [darkest, brightest] = std::minmax_element(row + 3 * (Size / 3), row + 3 * (2 * Size / 3));
        EXPECT_NEAR(*darkest, 191, 3) << isNet << isGlassFirst;
        EXPECT_GE(*brightest, 250) << isNet << isGlassFirst;
        RemoveLast(3);
    }
}

/// Its strokes end with the picture, and are hardly a pixel wide.
TEST_F(SceneTest, LabelsKeepTheirFrameWhileGlassStandsBesideThem)
{
    constexpr int Columns = 200, Stroke = 6;
    std::vector<unsigned char> image;
    for (int i = 0; i < Columns; ++i)
        image.insert(image.end(),
                     {255, 255, 255, std::min(i, Columns - 1 - i) < Stroke ? std::uint8_t{255} : std::uint8_t{0}});
    AddLabel(image);
    float wall[] = {0, 0, -4}, beside[] = {0, 6, 0}, axis[] = {0, 0, 1};
    Add(new QRT3DCylinderGP(wall, axis, 12, 0.05f), GetLook(Solid, 0, 0, 0));
    QRTGraphicAttributeSet clear = GetLook(Solid, 255, 255, 255, 128);
    clear.SetTransparentMode(1);
    for (const bool isSmooth : {false, true}) {
        for (int step = 0; step < 16; ++step) {
            view.SetAngle(step < 8 ? 12 : 7.1f); // then the view ends at a stroke
            view.Set(QRTMathPointf(0.02f * static_cast<float>(step % 8), 0, 39), QRTMathDirectionf(0, 0, -1),
                     QRTMathDirectionf(0, 1, 0));
            const auto draw = [&] {
                const Pixels pixels = Draw(nullptr, [&](QRTSupport& support) {
                    support.DisableLighting(1);
                    support.SetViewMode(QRTViewMode::Materials, 1);
                    support.SetAntiAliasingMode(isSmooth);
                });
                const auto row = pixels.begin() + 3 * Size * (Size / 2);
                return Pixels(row, row + 3 * Size);
            };
            const Pixels alone = draw();
            Add(new QRT3DCylinderGP(beside, axis, 1, 0.05f), clear);
            EXPECT_EQ(draw(), alone) << isSmooth << ' ' << step;
            RemoveLast(1);
        }
    }
}

/// Where they end neither the wall behind the film comes through, nor do they look larger than they are.
TEST_F(SceneTest, PrintsOnFilmEndSoftlyWhileGlassStandsBesideThem)
{
    constexpr int Columns = 200, Film = 128, Print = 140;
    std::vector<unsigned char> image;
    for (int i = 0; i < Columns; ++i)
        if (i % 20 < 10)
            image.insert(image.end(), {Print, Print, Print, 255});
        else
            image.insert(image.end(), {255, 255, 255, Film});
    AddLabel(image);
    float wall[] = {0, 0, -4}, beside[] = {0, 6, 0}, axis[] = {0, 0, 1};
    Add(new QRT3DCylinderGP(wall, axis, 12, 0.05f), GetLook(Solid, 0, 0, 0));
    QRTGraphicAttributeSet clear = GetLook(Solid, 255, 255, 255, 128);
    clear.SetTransparentMode(1);
    Add(new QRT3DCylinderGP(beside, axis, 1, 0.05f), clear);
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
        support.DisableLighting(1);
        support.SetViewMode(QRTViewMode::Materials, 1);
    });
    const auto row = pixels.begin() + 3 * Size * (Size / 2);
    const auto [darkest, brightest] = std::minmax_element(row + 3 * (Size / 3), row + 3 * (2 * Size / 3));
    EXPECT_NEAR(*darkest, Film, 2);
    EXPECT_NEAR(*brightest, Print, 2);
}

/// Such as a flame, whose opaque core fades into a rim that one sees through, or a blue film with narrow white strokes along its holes.
TEST_F(SceneTest, PicturesOfSeveralColoursStayAsTheyAreWhileGlassStandsBesideThem)
{
    constexpr int Columns = 200;
    using Texel = std::array<unsigned char, 4>;
    const auto getFlame = [](int column, int rim) {
        constexpr int Core = 20, Fading = 16, End = 50;
        const int aside = std::abs(column - Columns / 2), faded = std::clamp(aside - Core, 0, Fading);
        const int opacity = aside > End ? 0 : 255 - (255 - rim) * faded / Fading;
        return Texel{255, static_cast<unsigned char>(208 - 86 * faded / Fading), 40,
                     static_cast<unsigned char>(opacity)};
    };
    const auto getFilm = [](int column) {
        constexpr int Pitch = 33, Hole = 7, Stroke = 6;
        const int aside = std::abs(column % Pitch - Pitch / 2);
        return aside < Hole ? Texel{} : aside < Hole + Stroke ? Texel{255, 255, 255, 255} : Texel{40, 60, 200, 255};
    };
    const struct
    {
        const char* what;
        std::function<Texel(int)> getTexel;
    } cases[] = {{"a flame", [&](int column) { return getFlame(column, 128); }},
                 {"a strong flame", [&](int column) { return getFlame(column, 208); }},
                 {"a film", getFilm}};
    for (const auto& [what, getTexel] : cases) {
        std::vector<unsigned char> image;
        for (int i = 0; i < Columns; ++i) {
            const Texel texel = getTexel(i);
            image.insert(image.end(), texel.begin(), texel.end());
        }
        AddLabel(image);
        float wall[] = {0, 0, -4}, beside[] = {0, 6, 0}, axis[] = {0, 0, 1};
        Add(new QRT3DCylinderGP(wall, axis, 12, 0.05f), GetLook(Solid, 0, 0, 0));
        QRTGraphicAttributeSet clear = GetLook(Solid, 255, 255, 255, 128);
        clear.SetTransparentMode(1);
        view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        const auto draw = [&] {
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
                support.DisableLighting(1);
                support.SetViewMode(QRTViewMode::Materials, 1);
            });
            const auto row = pixels.begin() + 3 * Size * (Size / 2);
            return Pixels(row, row + 3 * Size);
        };
        const Pixels alone = draw();
        Add(new QRT3DCylinderGP(beside, axis, 1, 0.05f), clear);
        const Pixels besideGlass = draw();
        int farthest = 0;
        for (std::size_t i = 0; i < alone.size(); ++i)
            farthest = std::max(farthest, std::abs(alone[i] - besideGlass[i]));
        EXPECT_LE(farthest, 12) << what;
        RemoveLast(3);
    }
}

/// All sides of its smaller levels are odd.
TEST_F(SceneTest, FineLinesOfAPictureAreEvenlyGreyFromAfar)
{
    constexpr int Columns = 1023, Pitch = 8;
    std::vector<unsigned char> image;
    for (int i = 0; i < Columns; ++i)
        image.insert(image.end(), 3, i % Pitch ? 255 : 0);
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    QRT3DRep* const print = Boxes::MakeCutOut();
    print->SetGraphicMaterial(new QRTGraphicMaterial(new QRTTexturePixelImage(Columns, 1, QRTPixelsRGB, image.data()),
                                                     QRTTextureReplace, QRTTextureLinear, QRTTextureTrilinear,
                                                     QRTMappingOfPrimitive, QRTTextureClamp, QRTTextureClamp));
    view.AddRep(print);
    reps.push_back(print);
    const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
        support.DisableLighting(1);
        support.SetViewMode(QRTViewMode::Materials, 1);
    });
    const auto row = pixels.begin() + 3 * Size * (Size / 2);
    const auto [darkest, brightest] = std::minmax_element(row + 3 * (Size / 3), row + 3 * (2 * Size / 3));
    EXPECT_NEAR(*darkest, 223, 8);
    EXPECT_NEAR(*brightest, 223, 8);
}

TEST_F(SceneTest, PicturesOnSlantedFacesStayAsSharpAsSeenSquarely)
{
    constexpr int Columns = 128, Pitch = 8;
    std::vector<unsigned char> image;
    for (int i = 0; i < Columns * Columns; ++i)
        image.insert(image.end(), 3, i % Pitch < Pitch / 2 ? 0 : 255);
    QRT3DRep* const print = Boxes::MakeCutOut();
    print->SetGraphicMaterial(new QRTGraphicMaterial(
        new QRTTexturePixelImage(Columns, Columns, QRTPixelsRGB, image.data()), QRTTextureReplace, QRTTextureLinear,
        QRTTextureTrilinear, QRTMappingOfPrimitive, QRTTextureClamp, QRTTextureClamp));
    view.AddRep(print);
    reps.push_back(print);
    for (const float slant : {0.f, 0.8f, 1.2f}) {
        const QRTMathVectorf toEye(0, -std::sin(slant), std::cos(slant));
        view.Set(QRTMathPointf() + toEye * 39, QRTMathDirectionf(-toEye), QRTMathDirectionf(0, 1, 0));
        const Pixels pixels = Draw(nullptr, [](QRTSupport& support) {
            support.DisableLighting(1);
            support.SetViewMode(QRTViewMode::Materials, 1);
        });
        const auto row = pixels.begin() + 3 * Size * (Size / 2);
        const auto [darkest, brightest] = std::minmax_element(row + 3 * (Size / 3), row + 3 * (2 * Size / 3));
        EXPECT_GT(*brightest - *darkest, 240) << slant;
    }
}

TEST_F(SceneTest, HighlightsRunAlongThinRods)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    auto* const rod = new QRT3DCylinderRep({-9, -1, 0}, {9, 1, 0}, 0.35f);
    const float black[] = {0, 0, 0, 1}, white[] = {1, 1, 1, 1};
    rod->SetGraphicAttributeSet(GetLook(Solid, 60, 60, 60));
    view.AddRep(rod);
    reps.push_back(rod);
    auto* const lamp = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0, 0, 1}, 180);
    lamp->SetColorParameters(black, black, white);
    view.AddRep(lamp);
    reps.push_back(lamp);
    const Pixels pixels = Draw();
    std::vector<int> brightest(Size / 2);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size / 2; ++x)
            brightest[x] = std::max<int>(brightest[x], pixels[3 * (y * Size + x + Size / 4)]);
    const auto [least, most] = std::minmax_element(brightest.begin(), brightest.end());
    EXPECT_GT(*most, 75) << "there is one";
    EXPECT_LT(*most - *least, 40);
}

TEST_F(SceneTest, LinesBehindAWallStayHiddenBehindANet)
{
    view.Set(QRTMathPointf(9, 0, 38), QRTMathDirectionf(-9, 0, -38), QRTMathDirectionf(0, 1, 0));
    QRT3DRep* const net = Boxes::MakeCutOut({255, 0, 255, 0, 255, 0, 255, 0, 255, 0, 255, 0});
    view.AddRep(net);
    reps.push_back(net);
    float start[] = {0, 0, -2}, axis[] = {0, 0, 1};
    Add(new QRT3DCylinderGP(start, axis, 12, 0.05f), GetLook(Solid, 90, 90, 90));
    for (const bool isSmooth : {false, true}) {
        const auto draw = [&] {
            return Draw(nullptr, [&](QRTSupport& support) {
                support.SetViewMode(QRTViewMode::Materials, 1);
                support.SetAntiAliasingMode(isSmooth);
            });
        };
        const Pixels alone = draw();
        for (const float y : {-2.2f, -0.4f, 1.3f}) {
            const float rib[] = {-4, y, -3, 4, y + 0.5f, -3};
            Add(new QRT3DLineGP(rib, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 0, 0, 200));
        }
        EXPECT_EQ(CountOtherPixels(draw(), alone), 0) << isSmooth;
        RemoveLast(3);
    }
}

/// Of a cylinder that is too small to be seen a line is left.
TEST_F(SceneTest, SmallCylindersAreSeenThroughAsLargeOnesAre)
{
    const auto getBrightest = [this] {
        const Pixels pixels = Draw();
        return pixels.empty() ? -1 : static_cast<int>(*std::max_element(pixels.begin(), pixels.end()));
    };
    const int background = getBrightest();
    auto* const bag = new QRT3DBagRep;
    auto* const cylinder = new QRT3DCylinderRep({-9, 0, 0}, {9, 0, 0}, 0.01f);
    cylinder->SetGraphicAttributeSet(GetLook(Solid, 255, 255, 255));
    bag->AddChild(*cylinder);
    view.AddRep(bag);
    reps.push_back(bag);
    const int opaque = getBrightest();
    EXPECT_GT(opaque, 200);
    bag->SetColorRGBA(0, 0, 0, 51); // a fifth
    bag->SetTransparentMode(1);
    bag->SetInheritanceMode(QRTInheritance::Alpha);
    EXPECT_NEAR(getBrightest(), background + (opaque - background) / 5, 2);
}

/// Of what is narrower than a pixel no middle of one may lie inside.
TEST_F(SceneTest, ThinCylindersAreSeenFromEveryDistance)
{
    constexpr int Count = 7;
    for (int i = 0; i < Count; ++i) {
        const float place = 2.f * static_cast<float>(i - Count / 2);
        auto* const cylinder = new QRT3DCylinderRep({place, -place, -2}, {place, -place, 2}, 0.2f);
        view.AddRep(cylinder);
        reps.push_back(cylinder);
    }
    for (const auto projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const float sag : {0.5f, 0.1f})
            for (float distance = 50; distance < 150; distance += 5) {
                view.SetProjectionType(projection);
                view.Set({-distance, -distance, 0}, {1, 1, 0}, {0, 0, 1});
                view.SetFocus(distance * std::numbers::sqrt2_v<float>);
                const Pixels pixels = Draw(nullptr, [sag](QRTSupport& support) { support.SetSagPrecision(sag); });
                const unsigned char* const row = &pixels[Size / 2 * Size * 3];
                int seen = 0;
                for (int x = 1; x < Size; ++x)
                    seen += row[3 * x] != row[0] && row[3 * x - 3] == row[0];
                EXPECT_EQ(seen, Count) << projection << ' ' << sag << ' ' << distance;
            }
}

/// Beside what is as thin as a pixel no depths tell how it rises.
TEST_F(SceneTest, ThickEdgesLeaveThinCylindersBeforeThemWhole)
{
    for (const float radius : {0.01f, 0.05f, 0.1f}) { // a pixel is 0.16 wide
        const float x = 40 * radius;
        auto* const cylinder = new QRT3DCylinderRep({x - 5, -4, 3}, {x + 1, 5, 3}, radius);
        cylinder->SetGraphicAttributeSet(GetLook(Solid, 0, 0, 255));
        view.AddRep(cylinder);
        reps.push_back(cylinder);
    }
    const float face[] = {-8, -8, 0, 8, -8, 0, 8, 8, 0, -8, 8, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Add(new QRT3DFaceGP(face, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
        GetLook(Solid, 200, 0, 0));
    const QRTMathPointf eyes[] = {{10, -20, 30}, {-20, -20, 20}, {3, -35, 10}};
    const std::vector<int> alone = CountBlue(eyes);
    EXPECT_GT(std::ranges::min(alone), 60);
    for (const unsigned thickness : {1, 3, 5}) {
        QRTGraphicAttributeSet look = GetLook(Line, 100, 0, 0);
        look.SetFixedThickness(thickness);
        for (const float y : {-4.f, -2.f, 0.f, 2.f, 4.f}) {
            const float edge[] = {-8, y, 0, 8, y, 0};
            Add(new QRT3DLineGP(edge, 2, 1, QRT3DLineGP::Polyline), look);
        }
        const std::vector<int> seen = CountBlue(eyes);
        for (std::size_t i = 0; i < alone.size(); ++i)
            EXPECT_NEAR(seen[i], alone[i], alone[i] / 25) << thickness;
        RemoveLast(5);
    }
}

/// A pole right behind its cloth, or in its sleeve.
TEST_F(SceneTest, ThinCylindersShowWhatLiesBeforeThemByLessThanAPixel)
{
    const auto addRod = [this](float height, float radius, int red, int blue) {
        const float end = 4 * radius; // sleeves are longer
        auto* const rod = new QRT3DCylinderRep({-4 - end, -3 - end, height}, {2 + end, 3 + end, height}, radius);
        rod->SetGraphicAttributeSet(GetLook(Solid, red, 0, blue));
        view.AddRep(rod);
        reps.push_back(rod);
    };
    const QRTMathPointf eyes[] = {{3, 35, 12}, {10, -20, 30}, {-20, -20, 20}}; // a pixel is 0.16 wide
    constexpr float Radius = 0.04f;
    const std::vector<int> none(2 * std::size(eyes));
    const auto count = [&](float height) {
        addRod(height, Radius, 0, 255);
        const std::vector<int> found = CountBlue(eyes);
        RemoveLast(1);
        return found;
    };
    const std::vector<int> alone = count(Radius);
    EXPECT_GT(std::ranges::min(alone), 20);
    for (const auto type : {QRTGraphicAttributeSet::SolidType, QRTGraphicAttributeSet::SurfaceType}) {
        const float face[] = {-8, -8, 0, 8, -8, 0, 8, 8, 0, -8, 8, 0}, normal[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        Add(new QRT3DFaceGP(face, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
            GetLook(type, 200, 0, 0));
        EXPECT_EQ(count(Radius), alone) << "on a face";
        EXPECT_EQ(count(-1.5f * Radius), none) << "behind a face";
        RemoveLast(1);
    }
    for (const float sleeve : {0.07f, 0.2f})
        for (const bool isFirst : {true, false}) {
            addRod(0, isFirst ? Radius : sleeve, isFirst ? 0 : 200, isFirst ? 255 : 0);
            addRod(0, isFirst ? sleeve : Radius, isFirst ? 200 : 0, isFirst ? 0 : 255);
            EXPECT_EQ(CountBlue(eyes), none) << "in a sleeve of " << sleeve << ", the pole first: " << isFirst;
            RemoveLast(2);
        }
}

/// The card sorts them once it knows that they take many pixels.
TEST_F(SceneTest, ManyThinCylindersLookAlikeInAllFrames)
{
    const auto addRod = [this](float x, float height) {
        auto* const rod = new QRT3DCylinderRep({x - 2, -9, height}, {x, 9, height}, 0.04f); // a pixel is 0.16 wide
        rod->SetGraphicAttributeSet(GetLook(Solid, 0, 0, 255));
        view.AddRep(rod);
        reps.push_back(rod);
    };
    const float face[] = {-8, -4, 0, 1, -4, 0, 1, 8, 0, -8, 8, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Add(new QRT3DFaceGP(face, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
        GetLook(Solid, 200, 0, 0));
    const QRTMathPointf eyes[] = {{3, 35, 12}, {10, -20, 30}, {-20, -20, 20}};
    addRod(0, 3);
    for (const float height : {-0.06f, 0.04f, 3.f})            // behind the face, on it and before it
        for (float x = height > 1 ? 2 : -8; x < 9; x += 0.05f) // so dense that nothing shows between them
            addRod(x, height);
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const QRTMathPointf& eye : eyes) {
            view.SetProjectionType(projection);
            view.Set(eye, QRTMathDirectionf(-eye.x, -eye.y, -eye.z), QRTMathDirectionf(0, 0, 1));
            const auto findBlue = [&] {
                std::vector<bool> found;
                const Pixels pixels = Draw();
                for (std::size_t i = 0; i < pixels.size(); i += 3)
                    found.push_back(pixels[i + 2] > 100 && pixels[i] == 0);
                return found;
            };
            for (QRTRep* const rep : std::span(reps).subspan(2))
                rep->SetShowMode(1, 0);
            findBlue(); // hardly a pixel of them
            for (QRTRep* const rep : std::span(reps).subspan(2))
                rep->SetShowMode(0, 0);
            const std::vector<bool> first = findBlue();
            EXPECT_GT(std::ranges::count(first, true), Size * Size / 4);
            EXPECT_TRUE(findBlue() == first) << projection << ' ' << eye.x;
        }
}

/// Cloth hangs close before them.
TEST_F(SceneTest, SelectedThinCylindersStayHiddenAsOthersDo)
{
    constexpr float Behind = 0.9f; // some five pixels
    auto* const cylinder = new QRT3DCylinderRep({-3, Behind, -4}, {3, Behind, 4}, 0.05f);
    cylinder->SetGraphicAttributeSet(GetLook(Solid, 0, 0, 255));
    view.AddRep(cylinder);
    reps.push_back(cylinder);
    const auto path = QRTMake<QRTRepPath>();
    path->AddRep(*cylinder);
    auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
    selected->SetHighlightMode(1, 0);
    view.AddRepForHighlight(selected);
    const auto count = [this] {
        const Pixels drawn = Draw();
        int found = 0;
        for (std::size_t i = 0; i < drawn.size(); i += 3)
            found += drawn[i] > 200 && drawn[i + 2] < 50; // the colour of highlights
        return found;
    };
    const float cloth[] = {-8, 0, -8, 8, 0, -8, 8, 0, 8, -8, 0, 8}, normal[] = {0, -1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        EXPECT_GT(count(), 30) << projection;
        Add(new QRT3DFaceGP(cloth, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                            QRTViz3DFaceVertexBuffer::CopyVertices),
            GetLook(QRTGraphicAttributeSet::SurfaceType, 0, 200, 0));
        EXPECT_EQ(count(), 0) << projection;
        RemoveLast(1);
    }
    view.RemoveRepFromHighlight(selected);
    view.EndRemoveRepsFromHighlight();
    selected->Destroy();
}

TEST_F(SceneTest, ThinCylindersKeepTheirWidthWhileTheViewMoves)
{
    auto* const cylinder = new QRT3DCylinderRep({0, 0, -2}, {0, 0, 2}, 0.2f);
    view.AddRep(cylinder);
    reps.push_back(cylinder);
    for (const auto projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const float distance : {5.f, 10.f, 15.f, 20.f}) {
            view.SetProjectionType(projection);
            view.Set({-distance, 0, 0}, {1, 0, 0}, {0, 0, 1});
            view.SetFocus(distance);
            const auto getWidth = [this](float sag) {
                const Pixels pixels = Draw(nullptr, [sag](QRTSupport& support) { support.SetSagPrecision(sag); });
                const unsigned char* const row = &pixels[Size / 2 * Size * 3];
                int width = 0;
                for (int x = 1; x < Size; ++x)
                    width += !std::equal(row, row + 3, row + 3 * x);
                return width;
            };
            const int atRest = getWidth(0.5f);
            EXPECT_GT(atRest, 1) << projection << ' ' << distance;
            EXPECT_NEAR(getWidth(3), atRest, 1 + atRest / 4) << projection << ' ' << distance;
        }
}

/// They are coarse as a whole, but wide at their near end.
TEST_F(SceneTest, LongGlassCylindersStayWhileTheViewMoves)
{
    auto* const cylinder = new QRT3DCylinderRep({0, 0, 0}, {200, 0, 0}, 0.2f);
    QRTGraphicAttributeSet look = cylinder->GetGraphicAttributeSet();
    look.SetTransparentMode(1);
    cylinder->SetGraphicAttributeSet(look);
    view.AddRep(cylinder);
    reps.push_back(cylinder);
    view.Set({-3, 1, 0}, {1, -0.1f, 0}, {0, 0, 1});
    const auto count = [this](float sag) {
        const Pixels pixels = Draw(nullptr, [sag](QRTSupport& support) { support.SetSagPrecision(sag); });
        int seen = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            seen += !std::equal(pixels.begin(), pixels.begin() + 3, pixels.begin() + static_cast<std::ptrdiff_t>(i));
        return seen;
    };
    const int atRest = count(0.5f);
    EXPECT_GT(atRest, 100);
    EXPECT_NEAR(count(3), atRest, atRest / 5);
}

/// Hosts may place one short cylinder in many lengths. With finer ones a frame takes three times as long.
TEST_F(SceneTest, StretchedCylindersHaveAsManySidesAsOthers)
{
    constexpr float Length = 10, Distance = 100;
    view.Set({0, 0, -Distance}, {0, 0, 1}, {0, 1, 0});
    view.SetFocus(Distance);
    const auto draw = [this](float radius, float length) {
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(*new QRT3DCylinderRep({0, 0, 0}, {0, 0, length}, radius));
        bag->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, Length / length}, {}));
        view.AddRep(bag);
        const Pixels pixels = Draw();
        view.RemoveRep(bag);
        bag->Destroy();
        return pixels;
    };
    for (const float radius : {1.f, 2.f, 4.f})
        EXPECT_EQ(draw(radius, 1), draw(radius, Length)) << radius;
}

/// In a group that turns and enlarges them.
TEST_F(SceneTest, ThinCylindersCoverTheSameInTheSameLightWhileTheViewMoves)
{
    auto* const group = new QRT3DBagRep;
    group->SetMatrix(QRT4x4Matrix({0, 2, 0}, {-2, 0, 0}, {0, 0, 2}, {1, 0, 0}));
    for (int i = -3; i <= 3; ++i) {
        const auto x = static_cast<float>(i);
        auto* const cylinder = new QRT3DCylinderRep({x, -0.5f, -1.5f}, {x, 0, 1.5f}, 0.05f);
        cylinder->SetGraphicAttributeSet(GetLook(Solid, 250, 250, 250));
        group->AddChild(*cylinder);
    }
    view.AddRep(group);
    reps.push_back(group);
    struct View
    {
        const char* what;
        QRTMathDirectionf sight;
    } views[] = {
        {"from one side", {1, 0, 0}},
        {"from between two sides", {1, 1, 0}},
        {"aslant", {1, 0.3f, -1}},
        {"along them", {0.15f, 0, -1}},
    };
    for (const auto& [what, sight] : views)
        for (const auto projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
            constexpr float Distance = 16;
            view.SetProjectionType(projection);
            view.Set(QRTMathPointf(1, 0, 0) - QRTMathVectorf(sight.x, sight.y, sight.z) * Distance, sight,
                     {0, 1, 0.1f});
            view.SetFocus(Distance);
            const auto measure = [this](float sag) {
                const Pixels pixels = Draw(nullptr, [sag](QRTSupport& support) {
                    support.SetSagPrecision(sag);
                    support.SetViewMode(QRTViewMode::Edges, 0);
                });
                std::pair<double, double> found; // how many pixels, and how bright they are
                for (std::size_t i = 0; i < pixels.size(); i += 3)
                    if (!std::equal(&pixels[i], &pixels[i] + 3, pixels.data())) {
                        ++found.first;
                        found.second += pixels[i];
                    }
                found.second /= std::max(found.first, 1.);
                return found;
            };
            const auto [area, light] = measure(0.02f);
            const auto [areaMoving, lightMoving] = measure(3);
            EXPECT_GT(area, 20) << what;
            EXPECT_NEAR(areaMoving, area, 20 + area / 10) << what << ' ' << projection;
            EXPECT_NEAR(lightMoving, light, 10) << what << ' ' << projection;
        }
}

/// Seen from 60 degrees aside, so that the lamp at the eye hardly lights them.
TEST_F(SceneTest, ThinCylindersAreAsDarkAsTheirFaces)
{
    auto* const bag = new QRT3DBagRep;
    auto* const cylinder = new QRT3DCylinderRep({0, 0, -20}, {0, 0, 20}, 0.2f);
    cylinder->SetGraphicAttributeSet(GetLook(Solid, 250, 250, 250));
    bag->AddChild(*cylinder);
    view.AddRep(bag);
    reps.push_back(bag);
    bag->SetColor(QRTGraphicAttributeSet::DirectColor);
    bag->SetColorRGBA(250, 80, 80, 255);
    const auto getRed = [this](float distance) {
        view.Set({-distance, 0, distance * std::numbers::sqrt3_v<float>}, {1, 0, -std::numbers::sqrt3_v<float>},
                 {0, 1, 0});
        view.SetFocus(2 * distance);
        return GetMean(GetReds(Draw(
            nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1); })));
    };
    for (const int kinds : {0, int{QRTInheritance::ASMColor}}) {
        bag->SetInheritanceMode(kinds);
        const double near = getRed(5);
        EXPECT_LT(near, 190) << kinds;
        EXPECT_NEAR(getRed(100), near, 12) << kinds;
    }
}

/// Whether the middle of a pixel lies on their bright side or on their dark one. They are as bright as a thick one is over its width.
TEST_F(SceneTest, ThinCylindersAreNotDotted)
{
    view.SetProjectionType(QRTParallelProjection);
    const auto getReds = [this](float radius) {
        auto* const cylinder = new QRT3DCylinderRep({-18, -8, -2}, {18, 8, 2}, radius);
        cylinder->SetGraphicAttributeSet(GetLook(Solid, 250, 250, 250));
        view.AddRep(cylinder);
        reps.push_back(cylinder);
        const std::vector<int> reds = GetReds(Draw());
        RemoveLast(1);
        return reds;
    };
    const struct
    {
        const char* what;
        QRTMathDirectionf way; // to the right, up, to the eye
    } lamps[] = {
        {"from the eye", {0, 0, 1}},
        {"from above", {0, 1, 1}},
        {"from the side", {0.5f, -1, 0.1f}},
        {"from behind", {0, 1, -0.5f}},
    };
    for (const auto& [what, way] : lamps) {
        auto* const lamp = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfEye, {}, way, 180);
        const float none[] = {0, 0, 0, 1}, bright[] = {0.4f, 0.4f, 0.4f, 1}, shine[] = {0.1f, 0.1f, 0.1f, 1};
        lamp->SetColorParameters(none, bright, shine);
        view.AddRep(lamp);
        reps.push_back(lamp);
        const double thick = GetMean(getReds(2));
        for (const float radius : {0.05f, 0.13f, 0.16f, 0.2f}) { // a pixel is 0.16 wide
            const std::vector<int> reds = getReds(radius);
            const auto [darkest, brightest] = std::ranges::minmax(reds);
            EXPECT_GT(darkest, 0.8 * brightest) << what << ' ' << radius;
            EXPECT_NEAR(GetMean(reds), thick, 5) << what << ' ' << radius;
        }
        RemoveLast(1);
    }
}

/// A rope along x. Its near end may be wide while one sees no more than a line of the far one.
TEST_F(SceneTest, LongTubesHaveNoGapsFromAnywhere)
{
    constexpr float Start = -40, End = 1000, Radius = 0.02f;
    const auto makePipe = [] {
        const float line[] = {Start, 0, 0, End, 0, 0};
        float back[] = {-1, 0, 0}, ahead[] = {1, 0, 0};
        auto* const pipe = new QRT3DCurvedPipeRep(Radius, Radius / 10);
        const int last = pipe->GetNbSags() - 1;
        for (int level = 0; level < last; ++level) {
            auto* const rings = new float[24];
            for (int i = 0; i < 8; ++i) {
                const float angle = std::numbers::pi_v<float> / 2 * static_cast<float>(i % 4);
                rings[3 * i] = i < 4 ? Start : End;
                rings[3 * i + 1] = Radius * std::cos(angle);
                rings[3 * i + 2] = Radius * std::sin(angle);
            }
            auto* const spine = new float[6];
            std::ranges::copy(line, spine);
            pipe->AddLOD(level, new QRT3DCurvedPipeGP(spine, 2, rings, 4, back, ahead, Radius));
        }
        pipe->AddLOD(last, new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Segments));
        pipe->SetBoundingElement(QRT3DBoundingSphere({(Start + End) / 2, 0, 0}, (End - Start) / 2 + Radius, 0));
        return pipe;
    };
    struct View
    {
        const char* what;
        QRTMathPointf eye;
        QRTMathDirectionf sight;
        QRTProjectionType projection;
        float focus;
        int columns, height; // that it covers at least
    } views[] = {
        {"from the side", {500, -600, 0.1f}, {0, 1, 0}, QRTPerspectiveProjection, 600, Size, 1},
        {"from within its sphere", {300, -100, 0.1f}, {0, 1, 0}, QRTPerspectiveProjection, 100, Size, 1},
        {"along it", {Start - 2, -1, 0}, {1, 0.2f, 0}, QRTPerspectiveProjection, 10, Size - 6, 3},
        {"in parallel", {300, -100, 0.1f}, {0, 1, 0}, QRTParallelProjection, 100, Size, 1},
        {"enlarged, far behind the target", {300, -900, 0}, {0, 1, 0}, QRTParallelProjection, 1, Size, 6},
    };
    for (const bool isPipe : {false, true}) {
        QRT3DRep* const rope =
            isPipe ? static_cast<QRT3DRep*>(makePipe()) : new QRT3DCylinderRep({Start, 0, 0}, {End, 0, 0}, Radius);
        rope->SetGraphicAttributeSet(GetLook(Solid, 255, 255, 255));
        view.AddRep(rope);
        reps.push_back(rope);
        for (const auto& [what, eye, sight, projection, focus, columns, height] : views)
            for (const float sag : {0.f, 0.5f}) {
                view.SetProjectionType(projection);
                view.Set(eye, sight, {0, 0, 1});
                view.SetFocus(focus);
                const Pixels pixels = Draw(nullptr, [sag](QRTSupport& support) { support.SetSagPrecision(sag); });
                int covered = 0, most = 0;
                for (int x = 0; x < Size; ++x) {
                    int seen = 0;
                    for (int y = 0; y < Size; ++y)
                        seen += pixels[3 * (y * Size + x)] != pixels[3 * x];
                    covered += seen > 0;
                    most = std::max(most, seen);
                }
                EXPECT_GE(covered, columns) << what << (isPipe ? ", a pipe, " : ", a cylinder, ") << sag;
                EXPECT_GE(most, height) << what << (isPipe ? ", a pipe, " : ", a cylinder, ") << sag;
            }
        RemoveLast(1);
    }
}

TEST_F(SceneTest, OneSeesThroughAGroupWhateverColoursItsPartsHave)
{
    const auto addWall = [](QRT3DBagRep& bag, float y, unsigned colour) {
        const float points[] = {-4, y, -4, 4, y, -4, 0, y, 4}, normal[] = {0, -1, 0};
        const int triangle[] = {0, 3, 6};
        QRTGraphicAttributeSet look = GetLook(Solid, 0, 0, 255);
        look.SetColor(colour);
        auto* const wall = new QRT3DCustomRep(
            new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
            look);
        wall->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        bag.AddChild(*wall);
    };
    constexpr unsigned OfTheMap = 7;
    auto *const group = new QRT3DBagRep, *const assembly = new QRT3DBagRep, *const behind = new QRT3DBagRep;
    assembly->AddChild(*group);
    for (QRT3DBagRep* const bag : {behind, assembly}) {
        view.AddRep(bag);
        reps.push_back(bag);
    }
    addWall(*behind, 2, QRTGraphicAttributeSet::DirectColor);
    addWall(*group, -2, OfTheMap);
    group->SetColorRGBA(0, 0, 0, 100);
    group->SetTransparentMode(1);
    assembly->SetColorRGBA(200, 0, 0, 255);
    const auto inherit = [](QRT3DBagRep& bag, int kind, bool on) {
        bag.SetInheritanceMode(on ? kind : QRTInheritance::End(kind));
    };
    const std::pair<const char*, std::function<void(int)>> ways[] = {
        {"as it is", [](int) {}},
        {"selected", [&](int on) { group->SetHighlightMode(on, 0); }},
        {"selected with its assembly", [&](int on) { assembly->SetHighlightMode(on, 0); }},
        {"coloured with its assembly", [&](int on) { inherit(*assembly, QRTInheritance::Color, on); }},
    };
    for (const bool byTheBlock : {true, false})
        for (const auto& [what, show] : ways) {
            blocks = byTheBlock;
            show(1);
            int seen[2] = {}; // of what stands behind
            for (const bool isSeenThrough : {false, true}) {
                inherit(*group, QRTInheritance::Alpha, isSeenThrough);
                const Pixels both = Draw();
                behind->SetShowMode(1, 0);
                const Pixels alone = Draw();
                behind->SetShowMode(0, 0);
                for (std::size_t i = 0; i < both.size(); i += 3)
                    seen[isSeenThrough] += both[i + 2] > alone[i + 2] + 50;
            }
            show(0);
            EXPECT_GT(seen[1], seen[0] + 100) << what << byTheBlock;
        }
}

/// It is that of the outermost group, whatever the one between them lends.
TEST_F(SceneTest, PartsThatLendOpacityWithoutAColourHaveThatOfTheirGroup)
{
    using enum QRTInheritance::Kind;
    constexpr unsigned OfTheMap = 7;
    auto *const assembly = new QRT3DBagRep, *const group = new QRT3DBagRep;
    assembly->AddChild(*group);
    view.AddRep(assembly);
    reps.push_back(assembly);
    for (int i = 0; i < 3; ++i) {
        const float x = 4.f * static_cast<float>(i) - 4, points[] = {x - 1, 0, -4, x + 1, 0, -4, x, 0, 4},
                    normal[] = {0, -1, 0};
        const int triangle[] = {0, 3, 6};
        auto* const shape = new QRT3DCustomRep(
            new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
            GetLook(Solid, 60, 60, 200));
        shape->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        auto* const part = new QRT3DBagRep;
        part->AddChild(*shape);
        part->SetColor(OfTheMap);
        part->SetTransparentMode(1);
        part->SetInheritanceMode(Alpha);
        group->AddChild(*part);
    }
    group->SetColorRGBA(255, 0, 0, 255);
    assembly->SetInheritanceMode(Color);
    assembly->SetColorRGBA(200, 200, 0, 255);
    const Pixels opaque = Draw();
    assembly->SetColorRGBA(200, 200, 0, 100);
    assembly->SetTransparentMode(1);
    const Pixels glass = Draw();
    EXPECT_GT(CountOtherPixels(glass, opaque), 100);
    for (const int outer : {Color, ASMColor})
        for (const int inner : {Color, ASMColor})
            for (const bool byTheBlock : {true, false}) {
                for (const auto& [bag, kind] : {std::pair(assembly, outer), {group, inner}}) {
                    bag->SetInheritanceMode(0);
                    bag->SetInheritanceMode(kind);
                }
                blocks = byTheBlock;
                EXPECT_EQ(CountOtherPixels(Draw(), glass), 0) << outer << ' ' << inner << ' ' << byTheBlock;
            }
}

/// Surfaces stand on one side of the plane, lines on the other.
TEST_F(SceneTest, OneSeesThroughAPlane)
{
    Fill();
    const auto count = [&](bool isSeenThrough) {
        const Pixels pixels = Draw(nullptr, [=](QRTSupport& support) {
            const QRTMathPlane plane(QRTMathPoint(0, 0, 0), QRTMathVector(1, 0, 0), QRTMathVector(0, 1, 0));
            support.DisableLighting(1);
            support.SetSeeThruPlane(&plane);
            support.SetSeeThruMode(isSeenThrough);
        });
        std::array<int, 2> sides = {};
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            sides[i > pixels.size() / 2] += pixels[i] == 200 && pixels[i + 1] == 120;
        return sides;
    };
    const auto [below, above] = count(false);
    const auto [hidden, shown] = count(true);
    EXPECT_TRUE(below > 100 && above > 100);
    EXPECT_NEAR(shown, above, 2); // where the plane passes
    EXPECT_LT(hidden, below / 2);

    QRTSupport window(Size, Size, nullptr);
    const QRTMathPlane plane(QRTMathPoint(0, 0, 3), QRTMathVector(1, 0, 0), QRTMathVector(0, 1, 0));
    window.SetSeeThruPlane(&plane);
    window.SetSeeThruMode(1);
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    const auto picture = QRTRef<QRTSupport>::Take(createSupport(&window, image.Get()));
    ASSERT_TRUE(picture->GetSeeThruMode() && picture->GetSeeThruPlane());
    EXPECT_EQ(picture->GetSeeThruPlane()->GetOrigin().z, 3);
}

TEST_F(SceneTest, SamplesSmoothThePicture)
{
    Fill();
    const auto count = [](const Pixels& pixels) { return std::set(pixels.begin(), pixels.end()).size(); };
    const auto plain = [](QRTSupport& support) { support.DisableLighting(1); };
    const std::size_t colours = count(Draw(nullptr, plain));
    EXPECT_GT(count(Draw(nullptr,
                         [&](QRTSupport& support) {
                             plain(support);
                             support.SetNbJitteringSamples(8);
                         })),
              3 * colours);
    EXPECT_GT(count(Draw(nullptr,
                         [&](QRTSupport& support) {
                             plain(support);
                             support.SetAntiAliasingMode(1);
                         })),
              2 * colours);
}

TEST_F(SceneTest, CirclesOfShortLinesAreAsDarkWhenSmooth)
{
    const auto getLight = [&] {
        const Pixels pixels = Draw(nullptr, [](QRTSupport& support) { support.SetAntiAliasingMode(1); });
        return std::accumulate(pixels.begin(), pixels.end(), 0.0);
    };
    const double background = getLight();
    const auto draw = [&](int corners) {
        std::vector<float> points;
        for (int i = 0; i < corners; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(corners);
            points.insert(points.end(), {3 * std::cos(angle), 3 * std::sin(angle), 0});
        }
        Add(new QRT3DLineGP(points.data(), corners, 1, QRT3DLineGP::ClosedPolyline), GetLook(Line, 255, 255, 255));
        const double light = getLight() - background;
        view.RemoveRep(static_cast<QRT3DRep*>(reps.back()));
        return light;
    };
    const double ofLongOnes = draw(40);
    EXPECT_GT(ofLongOnes, 0);
    EXPECT_NEAR(draw(1000), ofLongOnes, 0.1 * ofLongOnes);
}

/// As those of braced frames, which lie at every part of a pixel.
TEST_F(SceneTest, LinesAt45DegreesAreEquallyThick)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    struct Case
    {
        const char* what;
        unsigned thickness, type;
        int isSmooth, pixels;
    } const cases[] = {
        {"thin", 1, 1, 0, 1}, {"thin and smooth", 1, 1, 1, 1}, {"dashed", 1, 4, 0, 1},
        {"wide", 2, 1, 0, 3}, {"wide and smooth", 2, 1, 1, 3}, {"wider", 3, 1, 0, 4},
    };
    for (const Case& c : cases) {
        QRTGraphicAttributeSet look = GetLook(Line, 255, 255, 255);
        look.SetThickness(c.thickness);
        look.SetLineType(c.type);
        constexpr int Count = 12;
        for (int i = 0; i < Count; ++i) {
            const float x = 1.13f * static_cast<float>(i) - 6, reach = 2 + 0.13f * static_cast<float>(i);
            const float rise = i % 2 ? reach : -reach, points[] = {x - reach, -rise, 0, x + reach, rise, 0};
            Add(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), look);
        }
        const Pixels pixels = Draw(nullptr, [&](QRTSupport& support) { support.SetAntiAliasingMode(c.isSmooth); });
        ASSERT_FALSE(pixels.empty());
        int light = 0, lines = 0;
        for (int x = 0; x < Size; ++x) {
            const int more = pixels[static_cast<std::size_t>(3 * (Size * Size / 2 + x))] - pixels[0];
            light += more;
            if (more == 0 && light > 0) {
                EXPECT_NEAR(light, c.pixels * (255 - pixels[0]), 2) << c.what << ", at " << x;
                light = 0;
                ++lines;
            }
        }
        EXPECT_GT(lines, 2) << c.what;
        RemoveLast(Count);
    }
}

TEST_F(SceneTest, MarkersStayCrispWhereAllElseIsSmooth)
{
    const float points[] = {-4, 0.3f, 1, 1, 2.2f, 0, 4.1f, -1, 2};
    Add(new QRT3DMarkerGP(points, 3, static_cast<QRTSymbolType>(3), 1), GetLook(Line, 200, 20, 20));
    const Pixels plain = Draw();
    EXPECT_GT(std::set(plain.begin(), plain.end()).size(), 2u);
    EXPECT_EQ(Draw(nullptr, [](QRTSupport& support) { support.SetNbJitteringSamples(8); }), plain);
    EXPECT_EQ(Draw(nullptr, [](QRTSupport& support) { support.SetAntiAliasingMode(1); }), plain);
}

TEST_F(SceneTest, MarkersAreSharpOnPaper)
{
    constexpr float Scale = 4, Width = 9 * Scale, Pi = std::numbers::pi_v<float>, point[] = {0, 0, 0};
    const struct
    {
        QRTSymbolType symbol;
        float area;
    } cases[] = {{QRTSymbolDisc, Width * Width * Pi / 4},
                 {QRTSymbolRing, Pi * (Width - Scale) * Scale},
                 {QRTSymbolSquare, Width * Width}};
    for (const auto& [symbol, area] : cases) {
        Add(new QRT3DMarkerGP(point, 1, symbol, 1), GetLook(Line, 200, 20, 20));
        const Pixels pixels = Draw(
            nullptr, [](QRTSupport& support) { support.SetMMInSupportUnit(Scale * support.GetMMInSupportUnit()); });
        int inked = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            inked += pixels[i] == 200;
        EXPECT_NEAR(static_cast<float>(inked), area, 0.04f * area) << symbol;
        RemoveLast(1);
    }
}

TEST_F(SceneTest, MarkersReachIntoTheViewFromBesideIt)
{
    constexpr int Width = 9, Half = 4;
    constexpr float Middle = Size / 2 + 0.5f;
    view.Set({0, 0, 39}, {0, 0, -1}, {0, 1, 0});
    view.SetProjectionType(QRTParallelProjection);
    const auto count = [&](float x, float y) {
        QRTMathPointf near, far;
        view.ComputeModelFromPixel(x, y, near, far, Size, Size, QRTSupport(1, 1, nullptr).GetMMInSupportUnit(), 1);
        return CountInRed(new QRT3DMarkerGP(QRTMathPointf(near.x, near.y, 0).Data(), 1, QRTSymbolSquare, 1), Line);
    };
    for (int beyond = -1; beyond <= Half + 1; ++beyond) { // pixels from the outermost one
        const int seen = Width * std::max(Half + 1 - beyond, 0);
        const float low = 0.5f - static_cast<float>(beyond), high = Size - low;
        EXPECT_EQ(count(low, Middle), seen) << "left, " << beyond;
        EXPECT_EQ(count(high, Middle), seen) << "right, " << beyond;
        EXPECT_EQ(count(Middle, low), seen) << "above, " << beyond;
        EXPECT_EQ(count(Middle, high), seen) << "below, " << beyond;
    }
}

/// They hang beside it, as far off as its axis. It hides their letters, also where their places lie beside the view.
TEST_F(SceneTest, TextsBesideARoundPartStayBehindIt)
{
    constexpr int Radius = 32, Reach = 28; // pixels
    constexpr float Fine = 0.01f, Coarse = 0.2f;
    constexpr int OfFacet =
        10; // in the plane of a flat one, whose end lies beside the view, a stroke of a letter may show
    view.Set({0, 0, 39}, {0, 0, -1}, {0, 1, 0});
    view.SetProjectionType(QRTParallelProjection);
    const auto getPlace = [&](int x) {
        QRTMathPointf near, far;
        view.ComputeModelFromPixel(static_cast<float>(x) + 0.5f, Size / 2 + 0.5f, near, far, Size, Size,
                                   QRTSupport(1, 1, nullptr).GetMMInSupportUnit(), 1);
        return QRTMathPointf(near.x, near.y, 0);
    };
    const float radius = getPlace(Radius).x - getPlace(0).x;
    for (const float coarseness : {Fine, Coarse})
        for (const int gap : {8, 12})
            for (int beyond = gap + 1; beyond <= Reach; ++beyond) { // pixels from the outermost one
                QRTMathPointf middle = getPlace(gap + Radius - beyond);
                middle.y = -10;
                float axis[] = {0, 20, 0};
                Add(new QRT3DCylinderGP(middle.Data(), axis, radius, coarseness), GetLook(Solid, 90, 100, 120));
                const auto count = [&](unsigned type) {
                    return CountInRed(new QRT3DAnnotationTextGP(getPlace(-beyond), QRTUnicodeString("Pump 24"),
                                                                QRTAnchorBottomLeft, 0, 0),
                                      type);
                };
                EXPECT_LE(count(Line), coarseness == Coarse ? OfFacet : 0) << beyond << ' ' << gap << ' ' << coarseness;
                EXPECT_GT(count(QRTGraphicAttributeSet::PlainType), 0) << beyond;
                RemoveLast(1);
            }
}

/// In the pixel of their place one may see what lies behind it. No bits of those on its far side come out on the part.
TEST_F(SceneTest, MarksAtTheHorizonOfARoundPartAreWholeOrHiddenByIt)
{
    constexpr float Radius = 4, Distance = 39;
    constexpr int Plainly = 4; // degrees
    view.Set({0, 0, Distance}, {0, 0, -1}, {0, 1, 0});
    float foot[] = {0, -8, 0}, axis[] = {0, 16, 0};
    Add(new QRT3DCylinderGP(foot, axis, Radius, 0.01f), GetLook(Solid, 90, 100, 120));
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        const double horizon = projection == QRTParallelProjection ? 0 : std::asin(Radius / Distance);
        const Pixels part = Draw();
        for (const float side : {-1.f, 1.f})
            for (int behind = -16; behind <= 16; behind += 2) { // degrees
                const double angle = horizon - behind * std::numbers::pi / 180;
                const QRTMathPointf place(side * Radius * static_cast<float>(std::cos(angle)), 0.3f,
                                          Radius * static_cast<float>(std::sin(angle)));
                const auto [shown, all] = CountOfMark(place, part);
                EXPECT_GT(all, 0);
                EXPECT_TRUE((shown == all && behind < Plainly) || (shown == 0 && behind > -Plainly))
                    << projection << ' ' << side << ' ' << behind << ": " << shown << " of " << all;
            }
    }
}

/// On the far edge of its border, which is a pixel or two thick.
TEST_F(SceneTest, MarksOnAThinSheetAreWholeOrHiddenByIt)
{
    constexpr double Reach = 4, Thickness = 0.25;
    AddGrid(1, 1, [](double along, double across) {
        return QRTMathPoint(Reach * (2 * along - 1), Reach * (2 * across - 1), 0);
    });
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        const Pixels sheet = Draw();
        for (double along = -0.9 * Reach; along < Reach; along += 0.1 * Reach)
            for (const QRTMathPoint2D& border : {QRTMathPoint2D(along, Reach), QRTMathPoint2D(-Reach, along)}) {
                const QRTMathPointf place(QRTMathPoint(border.x, border.y, -Thickness));
                const auto [shown, all] = CountOfMark(place, sheet);
                EXPECT_GT(all, 0);
                EXPECT_TRUE(shown == 0 || shown == all)
                    << projection << ' ' << border.x << ' ' << border.y << ": " << shown << " of " << all;
            }
    }
}

/// A wall that recedes hides the place of a text. Beyond its end the letters hang before the ground, or lie on it; on the ground before
/// the wall they don't come out.
TEST_F(SceneTest, TextsBehindAWallGoOnBesideIt)
{
    view.Set({0, -28, 28}, {0, 1, -1}, {0, 0, 1});
    struct Case
    {
        const char* what;
        float side, end, height; // to the right or to the left; how far the wall goes on there
        bool isSeen;
    } const cases[] = {
        {"in the air", 1, 1, 2, true},
        {"in the air, to the left", -1, 1, 2, true},
        {"on the ground", 1, 1, 0, true},
        {"beyond the foot of the wall", 1, 12, 2, false},
    };
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const Case& c : cases) {
            view.SetProjectionType(projection);
            const auto count = [&](unsigned type) {
                return CountInRed(
                    new QRT3DAnnotationTextGP({-0.5f * c.side, 0.5f, c.height}, QRTUnicodeString("+2.400"),
                                              c.side > 0 ? QRTAnchorBottomLeft : QRTAnchorBottomRight, 0, 0),
                    type);
            };
            AddGrid(1, 1, [&](double along, double across) {
                const double x = -8 + (8 + c.end) * along;
                return QRTMathPoint(c.side * x, x - 1, 8 * across);
            });
            const int besideWall = count(Line);
            AddGrid(1, 1,
                    [](double along, double across) { return QRTMathPoint(40 * along - 20, 40 * across - 20, 0); });
            EXPECT_EQ(count(Line), c.isSeen ? besideWall : 0) << c.what << ' ' << projection;
            RemoveLast(2);
        }
}

/// Half of them would dip into a face that is seen slantwise, as they face the eye.
TEST_F(SceneTest, MarksAndTextsStandWholeOnAFace)
{
    const float corners[] = {-12, -12, 0, 12, -12, 0, 12, 12, 0, -12, 12, 0}, up[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Add(new QRT3DFaceGP(corners, 12, up, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                        QRTViz3DFaceVertexBuffer::CopyVertices),
        GetLook(QRTGraphicAttributeSet::SurfaceType, 90, 100, 120));
    const auto makeMark = [](float height) {
        const float place[] = {0.3f, 0.2f, height};
        return new QRT3DMarkerGP(place, 1, QRTSymbolDisc, 1);
    };
    const auto makeText = [](float height) {
        return new QRT3DAnnotationTextGP({0, 0, height}, QRTUnicodeString("gq"), QRTAnchorTop, 0, 0);
    };
    constexpr auto InFront = QRTGraphicAttributeSet::PlainType;
    EXPECT_GT(CountInRed(makeMark(0), Line), 40);
    EXPECT_EQ(CountInRed(makeMark(0), Line), CountInRed(makeMark(0), InFront));
    EXPECT_EQ(CountInRed(makeMark(0), Line, true), CountInRed(makeMark(0), InFront)) << "hovered";
    EXPECT_EQ(CountInRed(makeMark(-0.5f), Line), 0) << "under the face";
    EXPECT_GT(CountInRed(makeText(0), Line), 10);
    EXPECT_EQ(CountInRed(makeText(0), Line), CountInRed(makeText(0), InFront));
    EXPECT_EQ(CountInRed(makeText(-0.5f), Line), 0);

    // An arrow along the face. One that points into it ends there
    const auto makeArrow = [](float height, float sink) {
        return new QRT3DArrowGP({-6, 1, height}, QRTMathDirectionf(0.9f, 0.3f, -sink), 12, 8, 0);
    };
    for (const unsigned width : {1u, 5u})
        for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
            view.SetProjectionType(projection);
            const auto count = [&](float height, float sink, unsigned type, bool isHovered = false) {
                return CountInRed(makeArrow(height, sink), type, isHovered, width);
            };
            EXPECT_GT(count(0, 0, Line), 40);
            EXPECT_NEAR(count(0, 0, Line), count(0, 0, InFront), 2) << width;
            EXPECT_NEAR(count(0, 0, Line, true), count(0, 0, InFront), 2) << width << ", hovered";
            EXPECT_EQ(count(-0.2f, 0, Line), 0) << width << ", under the face";
            EXPECT_LT(count(0, 0.5f, Line), 20) << width;
        }

    // On an edge, wherever that runs
    const float roof[] = {-6, -2, 2, 6, 3, 2, 3, 9, -4, -9, 4, -4, -3, -9, -4, 9, -4, -4};
    const int sides[] = {0, 3, 6, 0, 6, 9, 0, 12, 15, 0, 15, 3};
    Add(new QRT3DFaceGP(roof, 18, up, 3, sides, 4, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                        QRTViz3DFaceVertexBuffer::CopyVertices),
        GetLook(QRTGraphicAttributeSet::SurfaceType, 90, 100, 120));
    for (const float part : {0.1f, 0.25f, 0.4f, 0.55f, 0.7f, 0.85f}) {
        const float place[] = {-6 + 12 * part, -2 + 5 * part, 2};
        const auto count = [&](unsigned type) {
            return CountInRed(new QRT3DMarkerGP(place, 1, QRTSymbolDisc, 1), type);
        };
        EXPECT_EQ(count(Line), count(InFront)) << part;
    }
}

/// They stand on faces and glass as the others do that they cover, not on these.
TEST_F(SceneTest, SelectedMarksTextsAndImagesLightUpWhole)
{
    const auto addWall = [this](float z, QRTGraphicAttributeSet look) {
        const float corners[] = {-12, -12, z, 12, -12, z, 12, 12, z, -12, 12, z}, up[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        look.SetTransparentMode(look.GetAlpha() < 255);
        Add(new QRT3DFaceGP(corners, 12, up, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                            QRTViz3DFaceVertexBuffer::CopyVertices),
            look);
    };
    int mode = QRTViewMode::Shading;
    const auto countBlue = [&] {
        const Pixels drawn = Draw(nullptr, [&](QRTSupport& support) { support.SetViewMode(mode, 1); });
        int found = 0;
        for (std::size_t i = 0; i < drawn.size(); i += 3)
            found += drawn[i] < 100 && drawn[i + 2] > 150;
        return found;
    };
    const auto blue = QRTMake<QRTPixelImage>(12, 12, QRTPixelsRGB);
    for (int i = 0; i < 12 * 12; ++i)
        blue->GetPixelsToModify()[3 * i + 2] = 255;
    const std::pair<const char*, std::function<QRTGraphicPrimitive*(const QRTMathPointf&)>> makers[] = {
        {"mark", [](const QRTMathPointf& place) { return new QRT3DMarkerGP(place.Data(), 1, QRTSymbolDisc, 1); }},
        {"text",
         [](const QRTMathPointf& place) {
             return new QRT3DAnnotationTextGP(place, QRTUnicodeString("gq"), QRTAnchorTop, 0, 0);
         }},
        {"image", [&](const QRTMathPointf& place) { return new QRT3DImagePixelGP(place, blue.Get(), 0, 0); }},
    };
    addWall(0, GetLook(QRTGraphicAttributeSet::SurfaceType, 90, 100, 120));
    const std::pair<const char*, std::function<void()>> scenes[] = {
        {"on a face", [] {}},
        {"with glass", [&] { addWall(1, GetLook(QRTGraphicAttributeSet::SurfaceType, 120, 120, 100, 80)); }},
        {"… and hidden edges, beside a wide line",
         [&] {
             const float ends[] = {-9, -9, 2, -6, -9, 2};
             QRTGraphicAttributeSet wide = GetLook(Line, 200, 20, 20);
             wide.SetFixedThickness(5);
             Add(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Polyline), wide);
             mode |= QRTViewMode::Edges | QRTViewMode::HiddenEdges;
         }},
    };
    for (const auto& [where, prepare] : scenes) {
        prepare();
        for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
            for (const float height : {0.f, 0.5f, 1.f, 2.f})
                for (const auto& [what, make] : makers) {
                    view.SetProjectionType(projection);
                    Add(make({0.3f, 0.2f, height}), GetLook(Line, 0, 0, 255));
                    EXPECT_GT(countBlue(), 10);
                    const auto path = QRTMake<QRTRepPath>();
                    path->AddRep(*reps.back());
                    auto* const selected = new QRTVizBasePathElementRep(path.Get(), 0);
                    selected->SetHighlightMode(1, 0);
                    view.AddRepForHighlight(selected);
                    EXPECT_EQ(countBlue(), 0) << what << ' ' << where << ' ' << projection << ' ' << height;
                    view.RemoveRepFromHighlight(selected);
                    view.EndRemoveRepsFromHighlight();
                    selected->Destroy();
                    RemoveLast(1);
                }
    }
}

/// The ground under the place is flat, and rises beside it where the letters reach. A step hides them, as low as it may be.
TEST_F(SceneTest, TextsStandWholeInAGutterThatIsSeenFromAbove)
{
    view.Set({0, 0, 39}, {0, 0, -1}, {0, 1, 0});
    const auto count = [&](unsigned type) {
        return CountInRed(new QRT3DAnnotationTextGP({0, 0, 0}, QRTUnicodeString("112.58"), QRTAnchorBottom, 0, 0),
                          type);
    };
    struct Case
    {
        float slope, step;
        bool isWhole;
    } const cases[] = {{0.025f, 0, true}, {0.2f, 0, true}, {0, 0.05f, false}, {0.1f, 0.2f, false}};
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const Case& c : cases) {
            view.SetProjectionType(projection);
            AddGrid(1, 5, [&](double along, double across) {
                constexpr double Sides[] = {-4, -0.501, -0.5, 0.5, 0.501, 4};
                const double x = Sides[std::lround(5 * across)], beside = std::max(std::abs(x) - 0.5, 0.);
                return QRTMathPoint(x, 8 * along - 4, c.slope * beside + (beside > 0 ? c.step : 0));
            });
            EXPECT_EQ(std::abs(count(Line) - count(QRTGraphicAttributeSet::PlainType)) <= 1, c.isWhole)
                << c.slope << ' ' << c.step << ' ' << projection << ' ' << count(Line) << ' '
                << count(QRTGraphicAttributeSet::PlainType);
            RemoveLast(1);
        }
}

/// Views of lines don't know on which pane a text stands. It stays whole over the next leaf in that plane, and ends at a nearer one.
TEST_F(SceneTest, TextsBesideALeafReachOverIt)
{
    view.Set({30, -12, 0}, {-30, 12, 0}, {0, 0, 1});
    const auto count = [&](unsigned type) {
        return CountInRed(new QRT3DAnnotationTextGP({0, 0, 0}, QRTUnicodeString("1000x2100"), QRTAnchorBase, 0, 0),
                          type);
    };
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const auto& [nearer, isWhole] : {std::pair(0.f, true), {0.5f, false}}) {
            view.SetProjectionType(projection);
            AddGrid(1, 1,
                    [&](double along, double across) { return QRTMathPoint(1 + 12 * across, -nearer, 8 * along - 4); });
            EXPECT_EQ(count(Line) == count(QRTGraphicAttributeSet::PlainType), isWhole)
                << projection << ' ' << nearer << ' ' << count(Line) << ' ' << count(QRTGraphicAttributeSet::PlainType);
            RemoveLast(1);
        }
}

/// As it does with faces. What stands on it stays whole, though half of it would dip into a pane that is seen slantwise.
TEST_F(SceneTest, GlassTingesMarksTextsAndImagesBehindIt)
{
    for (const float y : {-2.f, 2.f}) {
        const float corners[] = {-8, y, -8, 8, y, -8, 8, y, 8, -8, y, 8}, normal[] = {0, -1, 0};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        QRTGraphicAttributeSet look = GetLook(QRTGraphicAttributeSet::SurfaceType, 0, 0, 255, 128);
        look.SetTransparentMode(1);
        Add(new QRT3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                            QRTViz3DFaceVertexBuffer::CopyVertices),
            look);
    }
    const auto red = QRTMake<QRTPixelImage>(12, 12, QRTPixelsRGB);
    for (int i = 0; i < 12 * 12; ++i)
        red->GetPixelsToModify()[3 * i] = 255;
    const std::function<QRTGraphicPrimitive*(float)> makers[] = {
        [](float y) {
            return new QRT3DMarkerGP(std::array{0.f, y, 0.f}.data(), 1, QRTSymbolDisc, 1);
        },
        [](float y) {
            return new QRT3DAnnotationTextGP({0, y, 0}, QRTUnicodeString("HH"), QRTAnchorBase, 0, 0);
        },
        [&](float y) {
            return new QRT3DImagePixelGP({0, y, 0}, red.Get(), 0, 0);
        },
    };
    struct Case
    {
        const char* what;
        float y;
        unsigned type;
        int panes;
    } const cases[] = {
        {"before both", -4, Line, 0},
        {"on the first one", -2, Line, 0},
        {"between them", 0, Line, 1},
        {"behind both", 4, Line, 2},
        {"over the scene", 4, QRTGraphicAttributeSet::PlainType, 0},
    };
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (int kind = 0; kind < 3; ++kind)
            for (const Case& c : cases) {
                view.SetProjectionType(projection);
                Add(makers[kind](c.y), GetLook(c.type, 255, 0, 0));
                const Pixels drawn = Draw();
                RemoveLast(1);
                int count[3] = {};
                for (std::size_t i = 0; i < drawn.size(); i += 3)
                    for (int panes = 0; panes < 3; ++panes)
                        count[panes] += std::abs(drawn[i] - (255 >> panes)) < 3 && drawn[i + 1] == 0;
                EXPECT_GT(count[c.panes], 20) << c.what << ' ' << kind << projection;
                EXPECT_EQ(count[c.panes], count[0] + count[1] + count[2]) << c.what << ' ' << kind << projection;
            }
}

/// Among faces that have yet to step back from such lines.
TEST_F(SceneTest, TextsStandAmongLinesThatOneSeesThrough)
{
    Add(new QRT3DCylinderGP(std::array{0.f, 6.f, -6.f}.data(), std::array{0.f, 0.f, 12.f}.data(), 5, 0.05f),
        GetLook(Solid, 0, 0, 90));
    QRTGraphicAttributeSet clear = GetLook(Line, 0, 255, 0, 128);
    clear.SetTransparentMode(1);
    Add(new QRT3DLineGP(std::array{-6.f, -1.f, 4.f, 6.f, -1.f, 4.f}.data(), 2, 1, QRT3DLineGP::Segments), clear);
    Add(new QRT3DAnnotationTextGP({0, -2, 0}, QRTUnicodeString("HH"), QRTAnchorBase, 0, 0), GetLook(Line, 255, 0, 0));
    for (const int isSmooth : {0, 1}) {
        const Pixels drawn = Draw(nullptr, [&](QRTSupport& support) { support.SetAntiAliasingMode(isSmooth); });
        int count = 0;
        for (std::size_t i = 0; i < drawn.size(); i += 3)
            count += drawn[i] == 255 && drawn[i + 1] == 0;
        EXPECT_GT(count, 20) << isSmooth;
    }
}

/// From rod to rod each pixel is deeper than the last one there, as on a steep face.
TEST_F(SceneTest, TextsAreWholeBeforeThinRods)
{
    const float corners[] = {-12, 8, -12, 12, 8, -12, 12, 8, 12, -12, 8, 12}, ahead[] = {0, -1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Add(new QRT3DFaceGP(corners, 12, ahead, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                        QRTViz3DFaceVertexBuffer::CopyVertices),
        GetLook(QRTGraphicAttributeSet::SurfaceType, 90, 100, 120));
    float left[] = {-10, 5, -2.5f}, along[] = {20, 0, 0}, down[] = {0, 0, -4};
    Add(new QRT3DCylinderGP(left, along, 0.05f, 0.01f), GetLook(Solid, 95, 110, 130));
    for (int i = 0; i < 45; ++i) {
        float top[] = {0.06f * static_cast<float>(i % 9 - 2), 0, 0};
        const QRTMathPointf place(3.07f, -4.6f, 2.3f - 0.08f * static_cast<float>(i / 9));
        Add(new QRT3DCylinderGP(top, down, 0.05f, 0.01f), GetLook(Solid, 95, 110, 130));
        const auto count = [&](unsigned type) {
            return CountInRed(new QRT3DAnnotationTextGP(place, QRTUnicodeString("rack"), QRTAnchorBottom, 0, 0), type);
        };
        EXPECT_EQ(count(Line), count(QRTGraphicAttributeSet::PlainType)) << i;
        RemoveLast(1);
    }
}

/// What the card keeps of a face follows the face.
TEST_F(SceneTest, FacesShowNewTrianglesAndLeaveTheCardWhenTheyEnd)
{
    constexpr std::uint32_t Indices = 0;
    std::uint32_t kept;
    const auto draw = [&] {
        return Draw(nullptr, [&](QRTSupport& support) {
            support.GetVisuContext()->GetGPUStorageManager()->GetNbVBO(&kept, Indices);
        });
    };
    draw();
    draw(); // what others left is gone now
    const std::uint32_t before = kept;
    const float points[] = {-5, -5, 0, 5, -5, 0, 5, 5, 0, -5, 5, 0}, normal[] = {0, 0, 1};
    const int right[] = {0, 3, 6};
    const unsigned left[] = {0, 6, 9};
    auto* const face =
        new QRT3DFaceGP(points, 12, normal, 3, right, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
    Add(face, GetLook(Solid, 255, 255, 255));
    const Pixels former = draw();
    face->SetVizPrimitive(new QRTViz3DFace(left, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, normal), 0);
    EXPECT_TRUE(draw() != former);
    EXPECT_EQ(kept, before + 1);

    RemoveLast(1);
    draw();
    draw();
    EXPECT_EQ(kept, before);
}

/// Lays one place of a picture on everything.
class OnePlace : public QRTMappingOperator
{
public:
    void ComputeTextureCoordinates(const float*, int vertexCount, const float*, int, const float*, int,
                                   float* result) const override
    {
        for (int i = 0; i < vertexCount; ++i, result += 3) {
            result[0] = x;
            result[1] = result[2] = 0;
        }
    }
    float x = 0.25f;
};

TEST_F(SceneTest, OneSeesTheInsideOfGlassThroughItsOutside)
{
    const auto addSide = [this](float y, bool isPlanar) {
        const float points[] = {-4, y, -4, 4, y, -4, 0, y, 4}, normal[] = {0, y, 0};
        const int triangle[] = {0, 3, 6};
        QRT3DFaceGP* const side = isPlanar ? new QRT3DPlanarFaceGP(points, 9, normal, triangle, 1, nullptr, 0, nullptr,
                                                                   nullptr, 0, nullptr, nullptr, 0, 1)
                                           : new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr,
                                                             nullptr, 0, nullptr, nullptr, 0, 1);
        QRTGraphicAttributeSet look = GetLook(Solid, y < 0 ? 200 : 0, 100, y < 0 ? 0 : 200, 128);
        look.SetTransparentMode(1);
        Add(side, look);
    };
    for (const bool byTheBlock : {true, false}) {
        blocks = byTheBlock;
        Pixels known;
        for (const bool isPlanar : {false, true})
            for (const float first : {-1.f, 1.f}) { // whichever side comes first
                addSide(first, isPlanar);
                addSide(-first, isPlanar);
                const Pixels picture = Draw();
                for (QRTRep* const rep : reps)
                    rep->Destroy();
                reps.clear();
                if (known.empty())
                    known = picture;
                EXPECT_GT(std::set(picture.begin(), picture.end()).size(), 5u);
                EXPECT_TRUE(picture == known) << byTheBlock << isPlanar << first;
            }
    }
}

/// What stands behind glass shows through it, and the glass is as it was afterwards.
TEST_F(SceneTest, OneSeesThroughHighlightedGlass)
{
    const auto makeWall = [](float y, const QRTGraphicAttributeSet& look) {
        const float points[] = {-4, y, -4, 4, y, -4, 0, y, 4}, normal[] = {0, -1, 0};
        const int triangle[] = {0, 3, 6};
        auto* const wall = new QRT3DCustomRep(
            new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
            look);
        wall->SetGraphicAttributeSet(look);
        wall->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        return wall;
    };
    QRTGraphicAttributeSet clear = GetLook(Solid, 200, 100, 0, 100);
    clear.SetTransparentMode(1);
    QRT3DCustomRep* const glass = makeWall(-2, clear);
    QRT3DCustomRep* const behind = makeWall(2, GetLook(Solid, 0, 0, 255));
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*glass);
    view.AddRep(behind);
    view.AddRep(bag);
    reps = {behind, bag};
    const std::pair<const char*, std::function<void(int)>> ways[] = {
        {"its bag", [&](int on) { bag->SetHighlightMode(on, 0); }},
        {"itself", [&](int on) { glass->SetHighlightMode(on, 0); }},
        {"its primitive",
         [&](int on) {
             clear.SetHighlightMode(static_cast<unsigned>(on));
             glass->SetAttribut(0, clear);
         }},
    };
    for (const bool byTheBlock : {true, false})
        for (const auto& [what, highlight] : ways) {
            blocks = byTheBlock;
            const Pixels before = Draw();
            highlight(1);
            const Pixels highlighted = Draw();
            behind->SetShowMode(1, 0);
            const Pixels alone = Draw();
            behind->SetShowMode(0, 0);
            highlight(0);
            int shining = 0;
            for (std::size_t i = 0; i < alone.size(); i += 3)
                shining += highlighted[i + 2] > alone[i + 2] + 50 && highlighted[i] != before[i];
            EXPECT_GT(shining, 100) << what << byTheBlock;
            EXPECT_TRUE(Draw() == before) << what << byTheBlock;
        }
}

/// Of the same colour, it doesn't tell its own again.
TEST_F(SceneTest, GlassLooksAlikeWhateverComesBeforeIt)
{
    QRTGraphicAttributeSet clear = GetLook(Solid, 0, 100, 255, 70), lent = GetLook(Solid, 0, 100, 255);
    clear.SetTransparentMode(1);
    float left[] = {-4, 0, -3}, right[] = {4, 0, -3}, axis[] = {0, 0, 6};
    Add(new QRT3DCylinderGP(left, axis, 2, 0.05f), clear);
    Add(new QRT3DCylinderGP(right, axis, 2, 0.05f), clear);
    const auto drawRightHalf = [&] {
        const Pixels picture = Draw();
        Pixels half;
        for (int row = 0; row < Size; ++row)
            half.insert(half.end(), &picture[(row * Size + Size / 2) * 3], &picture[row * Size * 3] + Size * 3);
        return half;
    };
    const Pixels alone = drawRightHalf();
    EXPECT_GT(std::set(alone.begin(), alone.end()).size(), 5u);
    reps[0]->SetHighlightMode(1, 0);
    EXPECT_TRUE(drawRightHalf() == alone) << "a highlighted part";
    reps[0]->SetHighlightMode(0, 0);
    reps[0]->SetGraphicAttributeSet(lent);
    reps[0]->SetInheritanceMode(QRTInheritance::ASMColor);
    EXPECT_TRUE(drawRightHalf() == alone) << "a part with a lent colour";
}

/// So do the pictures that it tinges.
TEST_F(SceneTest, GlassLooksAlikeInACutThatLeavesItWhole)
{
    QRTGraphicAttributeSet clear = GetLook(Solid, 0, 100, 255, 70);
    clear.SetTransparentMode(1);
    for (float y : {-9.f, 9.f}) { // one before the other
        float start[] = {-2, y, y < 0 ? 2.f : -8.f}, axis[] = {0, 0, 6};
        Add(new QRT3DCylinderGP(start, axis, 4, 0.05f), clear);
    }
    QRT3DRep* const picture = Boxes::MakeCutOut({255, 128, 0, 255});
    view.AddRep(picture);
    reps.push_back(picture);
    QRT3DFilterBagRep* bags[3];
    for (int i = 0; i < 3; ++i) {
        bags[i] = new QRT3DFilterBagRep;
        view.RemoveRep(static_cast<QRT3DRep*>(reps[i]));
        bags[i]->AddChild(*reps[i]);
        reps[i] = bags[i];
    }
    const float below[] = {0, 0, -50}, up[] = {0, 0, 1};
    const int unused = 0;
    const auto cut = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, below, up, &unused));
    const auto draw = [this] {
        return Draw(nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::Materials, 1); });
    };
    for (const std::array<int, 3>& order : {std::array{0, 1, 2}, {2, 0, 1}}) {
        for (const int i : order)
            view.AddRep(bags[i]);
        const Pixels whole = draw();
        EXPECT_GT(std::set(whole.begin(), whole.end()).size(), 20u);
        for (QRT3DFilterBagRep* const bag : bags) {
            bag->AddFilter(cut.Get());
            EXPECT_EQ(CountOtherPixels(draw(), whole), 0) << order[0];
            bag->RemoveFilter(cut.Get());
        }
        for (QRT3DFilterBagRep* const bag : bags)
            view.RemoveRep(bag);
    }
}

/// Of a body without edges the triangles are shown.
TEST_F(SceneTest, ClearLinesLookAlikeBeforeAndAfterABodyOfWires)
{
    const float points[] = {-4, 0, -4, 0, 0, -4, -2, 0, 4}, normal[] = {0, -1, 0}, line[] = {1, -4, -4, 1, 4, 4};
    const int triangle[] = {0, 3, 6};
    QRTGraphicAttributeSet clear = GetLook(Line, 200, 100, 0, 80);
    clear.SetTransparentMode(1);
    std::vector<Pixels> pictures;
    for (const bool isBodyFirst : {true, false}) {
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(
            new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
            new QRTGraphicAttributeSet(GetLook(Solid, 0, 0, 255)));
        body->AddBoundingElement({{0, 0, 0}, 20, 0});
        if (isBodyFirst)
            view.AddRep(body);
        Add(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), clear);
        if (!isBodyFirst)
            view.AddRep(body);
        reps.push_back(body);
        blocks = false;
        pictures.push_back(Draw(nullptr, [](QRTSupport& support) {
            support.SetViewMode(QRTViewMode::AnyForm, 0);
            support.SetViewMode(QRTViewMode::Edges, 1);
        }));
        RemoveLast(2);
    }
    EXPECT_GT(std::set(pictures[0].begin(), pictures[0].end()).size(), 4u);
    EXPECT_TRUE(pictures[0] == pictures[1]);
}

/// What is drawn twice is darker.
TEST_F(SceneTest, ClearLinesAreAsLightInViewsWithOutlines)
{
    const float line[] = {1, -4, -4, 1, 4, 4}, point[] = {-3, 0, 0};
    QRTGraphicAttributeSet clear = GetLook(Line, 200, 100, 0, 80);
    clear.SetTransparentMode(1);
    Add(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), clear);
    Add(new QRT3DMarkerGP(point, 1, QRTSymbolDisc, 1), clear);
    auto* const bag = new QRT3DBagRep; // which packs them
    for (QRTRep* const rep : reps) {
        view.RemoveRep(static_cast<QRT3DRep*>(rep));
        bag->AddChild(static_cast<QRT3DRep&>(*rep));
    }
    view.AddRep(bag);
    reps = {bag};
    const auto draw = [this](int mode) {
        return Draw(nullptr, [mode](QRTSupport& support) {
            support.SetViewMode(QRTViewMode::AnyForm, 0);
            support.SetViewMode(mode, 1);
        });
    };
    constexpr int usual = QRTViewMode::Shading | QRTViewMode::Edges;
    for (const bool byTheBlock : {true, false}) {
        blocks = byTheBlock;
        const Pixels plain = draw(usual);
        EXPECT_GT(std::set(plain.begin(), plain.end()).size(), 4u);
        EXPECT_TRUE(draw(usual | QRTViewMode::Outlines) == plain) << byTheBlock;
    }
}

TEST_F(SceneTest, WiresAreAsLightFromBehind)
{
    for (const int isSmooth : {0, 1}) {
        Pixels pictures[2];
        for (const bool isBack : {false, true}) {
            const float points[] = {-4, 0, -3, 4, 0, -4, 1, 0, 4}, normal[] = {0, isBack ? 1.f : -1.f, 0};
            const int triangle[] = {0, 3, 6};
            auto* const face = new QRT3DCustomRep(new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0,
                                                                  nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
                                                  GetLook(Solid, 250, 200, 150));
            face->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
            view.AddRep(face);
            reps = {face};
            pictures[isBack] = Draw(nullptr, [&](QRTSupport& support) {
                support.SetViewMode(QRTViewMode::AnyForm, 0);
                support.SetViewMode(QRTViewMode::Wireframe, 1);
                support.SetAntiAliasingMode(isSmooth);
            });
            view.RemoveRep(face);
            reps.clear();
            face->Destroy();
        }
        EXPECT_GT(std::ranges::count_if(pictures[0], [](unsigned char value) { return value > 100; }), 100);
        EXPECT_TRUE(pictures[0] == pictures[1]) << isSmooth;
    }
}

/// As on a part whose material takes the part's colour. At night one still sees which part it is.
TEST_F(SceneTest, HighlightShowsWhateverTheMaterialAndHoweverDarkItIs)
{
    const float green[] = {0.1f, 0.8f, 0.1f}, white[] = {1, 1, 1};
    auto* const material = new QRTGraphicMaterial(green, green, white, 0.4f, 0.7f, 0, 0.5f, 0, 0);
    auto* const all = new QRT3DBagRep;
    for (int i = 0; i < 3; ++i) {
        float start[] = {0, 0, -4}, axis[] = {0, 0, 8};
        auto* const part = new QRT3DCustomRep(new QRT3DCylinderGP(start, axis, 1, 0.05f), GetLook(Solid, 60, 60, 200));
        part->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(*part);
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3.f * static_cast<float>(i) - 3, 0, 0)));
        bag->SetGraphicMaterial(material);
        bag->SetMaterialInheritance(1);
        all->AddChild(*bag);
    }
    view.AddRep(all);
    reps = {all};
    auto& one = static_cast<QRT3DBagRep&>(*(*all->GetChildren())[1]);
    auto& itself = static_cast<QRT3DRep&>(*(*one.GetChildren())[0]);
    const std::pair<const char*, QRT3DRep*> highlighted[] = {{"one", &one}, {"its body", &itself}, {"all", all}};
    const auto draw = [&](int hasColours) {
        material->SetMaterialPropertiesActivation(hasColours);
        return Draw(nullptr, [](QRTSupport& support) { support.SetViewMode(QRTViewMode::Materials, 1); });
    };
    const auto getMiddle = [](const Pixels& pixels) {
        const unsigned char* const pixel = &pixels[3 * (Size / 2 * Size + Size / 2)];
        return std::vector(pixel, pixel + 3);
    };
    auto* const night = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfEye, {}, {0, 0, 1}, 180);
    const float black[] = {0, 0, 0, 1};
    night->SetColorParameters(black, black, black);
    reps.push_back(night);
    unsigned char picture[4 * 4 * 3];
    std::ranges::fill(picture, 255);
    for (const auto& [byTheBlock, hasPicture] : {std::pair(true, false), {false, false}, {false, true}}) {
        blocks = byTheBlock;
        if (hasPicture)
            material->SetTextureImage(new QRTTexturePixelImage(4, 4, QRTPixelsRGB, picture));
        const std::vector<unsigned char> usual = getMiddle(draw(1));
        EXPECT_GT(usual[1], usual[0] + 50);
        for (const auto& [what, rep] : highlighted) {
            rep->SetHighlightMode(1, 0);
            EXPECT_EQ(getMiddle(draw(1)), getMiddle(draw(0))) << what << byTheBlock;
            EXPECT_NE(getMiddle(draw(1)), usual) << what << byTheBlock;
            view.AddRep(night);
            EXPECT_GT(getMiddle(draw(1))[0], 100) << what << byTheBlock;
            view.RemoveRep(night);
            rep->SetHighlightMode(0, 0);
            EXPECT_EQ(getMiddle(draw(1)), usual) << what << byTheBlock;
        }
    }
}

/// In dim light it would glow else.
TEST_F(SceneTest, PicturesOnHighlightedPartsAreLitLikeThese)
{
    constexpr unsigned char White[] = {255, 255, 255};
    const float white[] = {1, 1, 1};
    float start[] = {0, 0, -4}, axis[] = {0, 0, 8};
    Add(new QRT3DCylinderGP(start, axis, 3, 0.05f), GetLook(Solid, 255, 255, 255));
    auto& part = static_cast<QRT3DRep&>(*reps.back());
    part.SetMaterialInheritance(1);
    const auto getBlue = [&](bool hasPicture, int isHighlighted) {
        auto* const dim = new QRTGraphicMaterial(white, white, white, 0, 0.7f, 0.7f, 0.5f, 0, 0);
        if (hasPicture) {
            dim->SetTextureImage(new QRTTexturePixelImage(1, 1, QRTPixelsRGB, White));
            dim->SetMappingFunction(QRTMappingInScene);
        }
        part.SetGraphicMaterial(dim);
        part.SetHighlightMode(isHighlighted, 0);
        return int{Draw(nullptr, [](QRTSupport& support) {
            support.SetViewMode(QRTViewMode::Materials, 1);
        })[3 * (Size / 2 * Size + Size / 2) + 2]};
    };
    const int usual = getBlue(true, 0), plain = getBlue(false, 1);
    EXPECT_GT(usual, plain + 10);
    EXPECT_NEAR(getBlue(true, 1), (usual + plain) / 2, 1);
}

TEST_F(SceneTest, TheBorderOfAScissorHasALookOfItsOwn)
{
    Fill();
    const float polygon[] = {-4, -3, 4, -3, 4, 3, -4, 3};
    const auto scissor = QRTRef<QRTVisPolygonalScissorFilter>::Take(QRTVisPolygonalScissorFilter::Create(
        4, polygon, QRTMathPointf(), {1, 0, 0}, {0, 1, 0}, GetLook(Line, 0, 255, 0)));
    auto* const cut = new QRT3DFilterBagRep;
    for (QRTRep* const rep : reps) {
        view.RemoveRep(static_cast<QRT3DRep*>(rep));
        cut->AddChild(*rep);
    }
    reps = {cut};
    cut->AddFilter(scissor.Get());
    view.AddRep(cut);
    const Pixels without = Draw();
    scissor->SetBoundariesVisible(1);
    const Pixels with = Draw();
    int green = 0, others = 0;
    for (std::size_t i = 0; i < with.size(); i += 3) {
        const bool isBorder = with[i] == 0 && with[i + 1] == 255 && with[i + 2] == 0;
        green += isBorder;
        others += !isBorder && !std::equal(&with[i], &with[i] + 3, &without[i]);
    }
    EXPECT_GT(green, 30);
    EXPECT_LT(others, green / 2) << "what is cut keeps its colours, but for glass before the border";
}

TEST_F(SceneTest, PartsOffTheWorkingPlaneAreDimmedAndKeepTheirShape)
{
    float start[] = {0, 0, -4}, axis[] = {0, 0, 8};
    Add(new QRT3DCylinderGP(start, axis, 2, 0.05f), GetLook(Solid, 200, 120, 40));
    const float inPlane[] = {-6, -4, 0, 6, -4, 0}, above[] = {-6, -4, 3, 6, -4, 3};
    Add(new QRT3DLineGP(inPlane, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 200, 20, 20));
    Add(new QRT3DLineGP(above, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 20, 20, 200));
    auto* const scene = new QRT3DFilterBagRep;
    for (QRTRep* const rep : reps) {
        view.RemoveRep(static_cast<QRT3DRep*>(rep));
        scene->AddChild(*rep);
    }
    reps = {scene};
    view.AddRep(scene);
    const Pixels before = Draw();

    const auto filter = QRTRef<QRTVis2DModeFilter>::Take(
        QRTVis2DModeFilter::Create(QRTMathPlane({0, 0, 0}, QRTMathVector(0, 0, 1)), QRT2DModeDim));
    scene->AddFilter(filter.Get());
    const Pixels dimmed = Draw();
    int red = 0, blue = 0;
    std::set<int> shades; // of the dim green
    for (std::size_t i = 0; i < dimmed.size(); i += 3) {
        const int r = dimmed[i], g = dimmed[i + 1], b = dimmed[i + 2];
        red += r == 200 && g == 20 && b == 20;
        blue += r == 20 && g == 20 && b == 200;
        if (g > r && g > b)
            shades.insert(g);
    }
    EXPECT_GT(red, 30) << "the line in the plane keeps its colour";
    EXPECT_EQ(blue, 0);
    EXPECT_GT(shades.size(), 5u);
    scene->RemoveFilter(filter.Get());
    EXPECT_TRUE(Draw() == before);
}

TEST_F(SceneTest, EverySurfaceTakesAPicture)
{
    const auto makePipe = [] {
        auto* const spine = new float[6]{-5, 0, 0, 5, 0, 0};
        auto* const rings = new float[18]{-5, 2, 0, -5, -1, 2, -5, -1, -2, 5, 2, 0, 5, -1, 2, 5, -1, -2};
        float start[] = {-1, 0, 0}, end[] = {1, 0, 0};
        return new QRT3DCurvedPipeGP(spine, 2, rings, 3, start, end, 2);
    };
    float foot[] = {0, 0, -4}, axis[] = {0, 0, 8};
    const QRTGraphicAttributeSet look = GetLook(Solid, 200, 120, 40);
    QRTSurfacicRep* const coarse = MakeCylinder(8, false);
    for (int i = 0; i < coarse->GeomNumberOfFaces(); ++i)
        coarse->SetGeomFaceAttribut(i, look);
    coarse->SetEditMode(1); // as faces stand in a body that a host made
    const auto saveAndRead = [](QRTRep& rep) {
        void* bytes = nullptr;
        int size = 0;
        QRTWriteVrx(&rep, bytes, size, QRTVrxUsual);
        return QRTReadVrx(std::unique_ptr<void, decltype(&std::free)>(bytes, std::free).get(), size);
    };
    const struct
    {
        const char* what;
        QRT3DRep* rep;
    } cases[] = {
        {"a stored face", Boxes::MakeStoredBox()},
        {"a packed face", Boxes::MakePackedBox()},
        {"a face that is cut finer", static_cast<QRT3DRep*>(QRTMakeUVRep(*coarse))},
        {"a face from a scene file", saveAndRead(*coarse)},
        {"a cylinder", new QRT3DCustomRep(new QRT3DCylinderGP(foot, axis, 2, 0.05f), look)},
        {"a pipe", new QRT3DCustomRep(makePipe(), look)},
    };
    const unsigned char picture[] = {0, 255, 0, 0, 0, 255}; // a green and a blue pixel
    auto* const material = new QRTGraphicMaterial(new QRTTexturePixelImage(2, 1, QRTPixelsRGB, picture),
                                                  QRTTextureReplace, QRTTextureNearest, QRTTextureNearest,
                                                  QRTMappingOfPrimitive, QRTTextureRepeat, QRTTextureRepeat);
    auto* const mapping = new OnePlace;
    material->SetMappingOperator(mapping);
    material->AddReference();
    for (const auto& [what, rep] : cases) {
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        view.AddRep(rep);
        const auto count = [&](const unsigned char* colour) {
            const Pixels pixels = Draw(nullptr, [](QRTSupport& support) { support.SetViewMode(8, 1); });
            int found = 0;
            for (std::size_t i = 0; i < pixels.size(); i += 3)
                found += std::equal(colour, colour + 3, &pixels[i]);
            return found;
        };
        EXPECT_EQ(count(picture), 0) << what << " without it";
        rep->SetGraphicMaterial(material);
        rep->SetMaterialInheritance(1);
        rep->UpdateTextureCoordinates(mapping);
        EXPECT_GT(count(picture), 200) << what;
        mapping->x = 0.75f;
        rep->UpdateTextureCoordinates(mapping);
        EXPECT_GT(count(picture + 3), 200) << what << ", where it lies elsewhere";
        mapping->x = 0.25f;
        view.RemoveRep(rep);
        rep->Destroy();
    }
    coarse->Destroy();
    material->SubReference();
    material->Destroy();
}

TEST_F(SceneTest, PipesShowTheirNewPoints)
{
    const auto makePipe = [](float height) {
        auto* const spine = new float[6]{-5, 0, height, 5, 0, height};
        auto* const rings = new float[18]{-5, 2, height, -5, -1, height + 2, -5, -1, height - 2,
                                          5,  2, height, 5,  -1, height + 2, 5,  -1, height - 2};
        float start[] = {-1, 0, 0}, end[] = {1, 0, 0};
        return new QRT3DCurvedPipeGP(spine, 2, rings, 3, start, end, 2);
    };
    QRT3DCurvedPipeGP *const pipe = makePipe(-3), *const other = makePipe(3);
    auto* const rep = new QRT3DCustomRep(pipe, GetLook(Solid, 200, 120, 40));
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
    view.AddRep(rep);
    reps.push_back(rep);
    const Pixels low = Draw();
    *pipe = *other;
    const Pixels high = Draw();
    EXPECT_FALSE(high == low);
    float *spine, *rings, *start, *end, inverseRadius;
    int count, sides;
    pipe->Get(&spine, &count, &rings, &sides, &start, &end, &inverseRadius);
    for (int i = 2; i < 3 * count * sides; i += 3)
        rings[i] -= 6;
    for (int i = 2; i < 3 * count; i += 3)
        spine[i] -= 6;
    pipe->ComputeBox();
    EXPECT_TRUE(Draw() == low);
    QRTGraphicPrimitive::Destroy(other);
}

/// Parts of two shapes, some in colours that their bags lend them.
TEST_F(SceneTest, LeavesLookAlikeHoweverTheyAreGathered)
{
    constexpr unsigned AllTakeIt = QRTInheritance::Color, FacesTakeIt = QRTInheritance::ASMColor;
    auto* const all = new QRT3DBagRep;
    QRT3DCustomRep* shapes[2];
    for (int i = 0; i < 2; ++i) {
        const float line[] = {-1, 0, 0, 1, 0, 1};
        const float corners[] = {0, 0, 0, 1, 0, 0, 0, 1, 1.f * static_cast<float>(i)}, normal[] = {0, 0, 1};
        const int triangle[] = {0, 3, 6};
        shapes[i] = new QRT3DCustomRep(new QRT3DFaceGP(corners, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr,
                                                       0, nullptr, nullptr, 0, 1),
                                       GetLook(Solid, 200, 100 * i, 40));
        shapes[i]->AddGP(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 20, 20, 200));
        shapes[i]->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 2, 0));
    }
    for (int i = 0; i < 60; ++i) {
        auto* const part = new QRT3DBagRep;
        part->AddChild(*shapes[i % 2]);
        part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(static_cast<float>(i % 8) * 2 - 8,
                                                    static_cast<float>(i / 8) * 2 - 8, 0.1f * static_cast<float>(i))));
        if (i % 3 == 0) {
            part->SetColorRGBA(0, 4 * i, 255, 255);
            part->SetInheritanceMode(i % 2 ? FacesTakeIt : AllTakeIt);
        }
        all->AddChild(*part);
    }
    auto* const again = new QRT3DBagRep;
    again->AddChild(*all);
    again->SetMatrix(QRT4x4Matrix({-0.5f, 0, 0}, {0, 0.5f, 0}, {0, 0, 0.5f}, {0, 3, 6})); // mirrored
    auto* const scene = new QRT3DBagRep;
    scene->AddChild(*all);
    scene->AddChild(*again);
    view.AddRep(scene);
    reps.push_back(scene);

    const auto part = [&](int i) { return static_cast<QRT3DBagRep*>((*all->GetChildren())[i]); };
    const QRT4x4Matrix place = *part(7)->GetMatrix();
    QRTGraphicAttributeSet glass = GetLook(Solid, 0, 100, 200, 120);
    glass.SetTransparentMode(1);
    constexpr unsigned ThicknessIsLent = 0x10;
    const Step steps[] = {
        {"as they were made", [] {}},
        {"all highlighted", [&] { all->SetHighlightMode(1, 0); }},
        {"no longer", [&] { all->SetHighlightMode(0, 0); }},
        {"one highlighted", [&] { part(35)->SetHighlightMode(1, 0); }},
        {"another one", [&] { part(35)->SetHighlightMode(0, 0), part(37)->SetHighlightMode(1, 0); }},
        {"two hidden", [&] { part(20)->SetShowMode(1, 0), part(21)->SetShowMode(1, 0); }},
        {"one moved", [&] { part(7)->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 1, 5))); }},
        {"moved on", [&] { part(7)->SetMatrix(QRT4x4Matrix(QRTMathVectorf(2, 1, 5))); }},
        {"and on", [&] { part(7)->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3, 1, 5))); }},
        {"two moved back and shown", [&] { part(7)->SetMatrix(place), part(20)->SetShowMode(0, 0); }},
        {"a lent colour changed", [&] { part(3)->SetColorRGBA(255, 255, 0, 255); }},
        {"a colour and a thickness lent", [&] { part(28)->SetInheritanceMode(ThicknessIsLent | AllTakeIt); }},
        {"a shape changed", [&] { shapes[1]->SetAttribut(0, GetLook(Solid, 0, 200, 0)); }},
        {"one sees through a shape", [&] { shapes[1]->SetAttribut(0, glass); }},
        {"one part less clear",
         [&] { part(35)->SetColorRGBA(255, 0, 0, 60), part(35)->SetInheritanceMode(AllTakeIt); }},
        {"all highlighted, also those that one sees through", [&] { all->SetHighlightMode(1, 0); }},
        {"one of them alone", [&] { all->SetHighlightMode(0, 0), part(35)->SetHighlightMode(1, 0); }},
        {"and its shape", [&] { part(35)->SetHighlightMode(0, 0), shapes[1]->SetHighlightMode(1, 0); }},
        {"none", [&] { shapes[1]->SetHighlightMode(0, 0); }},
        {"one more", [&] { all->AddChild(*shapes[0]); }},
        {"one fewer", [&] { part(30)->Destroy(); }},
        {"half of them out of sight", [&] { view.SetAngle(4); }},
    };
    ExpectAlike(steps);
}

namespace {

/// Each has a fan of its own size with an edge round it, and a line across.
class PartsThatShareNothing : public SceneTest
{
public:
    void ExpectThatTheyLookAlikeHoweverTheyAreGathered();
};

void PartsThatShareNothing::ExpectThatTheyLookAlikeHoweverTheyAreGathered()
{
    constexpr int PartCount = 300;
    constexpr unsigned AllTakeIt = QRTInheritance::Color, ThicknessIsLent = QRTInheritance::LineWidth;
    std::vector<QRT3DCustomRep*> shapes;
    std::vector<QRT3DBagRep*> parts;
    auto* const all = new QRT3DBagRep;
    for (int i = 0; i < PartCount; ++i) {
        const int triangleCount = 1 + i * 7 % 40;
        std::vector<float> places = {0, 0, 0.5f}, normals = {0, 0, 1};
        std::vector<int> triangles, rim;
        for (int k = 0; k < triangleCount + 1; ++k) {
            const float angle = 0.15f * static_cast<float>(k);
            places.insert(places.end(), {std::cos(angle), std::sin(angle), 0});
            normals.insert(normals.end(), {std::cos(angle), std::sin(angle), 1});
            rim.push_back(3 * (k + 1));
            if (k > 0)
                triangles.insert(triangles.end(), {0, 3 * k, 3 * (k + 1)});
        }
        const int size = static_cast<int>(places.size());
        auto* const face = new QRT3DFaceGP(places.data(), size, normals.data(), size, triangles.data(), triangleCount,
                                           nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5);
        auto* const shape = new QRT3DCustomRep(face, GetLook(Solid, 200, i % 200, 40));
        shape->AddGP(new QRT3DEdgeGP(face, nullptr, rim.data(), static_cast<int>(rim.size())), GetLook(Line, 0, 0, 90));
        const float across[] = {-1, 0, 0.1f, 1, 0.1f * static_cast<float>(i % 9), 1};
        shape->AddGP(new QRT3DLineGP(across, 2, 1, QRT3DLineGP::Polyline), GetLook(Line, 20, 200, 20));
        shape->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 2, 0));
        shapes.push_back(shape);
        parts.push_back(new QRT3DBagRep);
        parts.back()->AddChild(*shape);
        parts.back()->SetMatrix(QRT4x4Matrix(QRTMathVectorf(
            static_cast<float>(i % 17) - 8, static_cast<float>(i / 17) - 8, 0.01f * static_cast<float>(i))));
        if (i % 4 == 0) {
            parts.back()->SetColorRGBA(i % 200, 255, 255, 255);
            parts.back()->SetInheritanceMode(AllTakeIt);
        }
        all->AddChild(*parts.back());
    }
    view.AddRep(all);
    reps.push_back(all);

    QRTGraphicAttributeSet glass = GetLook(Solid, 0, 100, 200, 120);
    glass.SetTransparentMode(1);
    const float other[] = {-1, 1, 1, 1, -1, 1};
    const Step steps[] = {
        {"as they were made", [] {}},
        {"one moved", [&] { parts[7]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 1, 5))); }},
        {"another edge, though no rep is told",
         [&] {
             int other[] = {0, 3}, created;
             auto* const edge = static_cast<QRT3DEdgeGP*>(shapes[20]->GetGP(1));
             static_cast<QRTViz3DEdge*>(edge->GetVizPrimitive(created))->ChangeIndices(other, 2, 2);
             edge->ResetStorage();
         }},
        {"another line",
         [&] {
             static_cast<QRT3DLineGP*>(shapes[7]->GetGP(2))->SetVizPrimitive(new QRTViz3DLine(other, 2, 1, 1, 0), 0);
         }},
        {"a thickness lent",
         [&] {
             parts[7]->SetInheritanceMode(ThicknessIsLent);
             parts[7]->SetThickness(5);
         }},
        {"all of glass",
         [&] {
             for (QRT3DCustomRep* shape : shapes)
                 shape->SetAttribut(0, glass);
         }},
        {"one of them moved", [&] { parts[90]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 1, 4))); }},
        {"some out of sight", [&] { view.SetAngle(8); }},
        {"a part less", [&] { parts[150]->Destroy(); }},
    };
    ExpectAlike(steps);
}

const SecondProcess withoutRoom("withoutRoom", [] {
    struct Parts : PartsThatShareNothing
    {
        void TestBody() override {}
    } parts;
    parts.ExpectThatTheyLookAlikeHoweverTheyAreGathered();
});

} // namespace

TEST_F(PartsThatShareNothing, LookAlikeHoweverTheyAreGathered)
{
    ExpectThatTheyLookAlikeHoweverTheyAreGathered();
}

TEST_F(PartsThatShareNothing, LookAlikeWithoutRoomOnTheCard)
{
    Sandbox sandbox;
    sandbox.Set("QRTVBOInShared", "0");
    sandbox.Set("QRTGFXMEM", "0");
    EXPECT_EQ(withoutRoom.Run(), 0);
}

namespace {

/// Two parts side by side in a group that can lend them its colour.
class LentColours : public SceneTest
{
protected:
    using Colour = std::array<unsigned char, 3>;
    static constexpr Colour Lent = {20, 200, 20}, Highlight = {255, 128, 0}, Style = {250, 250, 0};
    static constexpr unsigned AllTakeIt = QRTInheritance::Color, FacesTakeIt = QRTInheritance::ASMColor;

    LentColours()
    {
        for (int i = 0; i < 2; ++i) {
            float start[] = {0, 0, -4}, axis[] = {0, 0, 8};
            auto* const part =
                new QRT3DCustomRep(new QRT3DCylinderGP(start, axis, 1, 0.05f), GetLook(Solid, 60, 60, 200));
            part->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
            parts[i] = new QRT3DPLMBagRep;
            parts[i]->AddChild(*part);
            parts[i]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(4.f * i - 2, 0, 0)));
            group->AddChild(*parts[i]);
        }
        group->SetColorRGBA(20, 200, 20, 255);
        view.AddRep(group);
        reps.push_back(group);
    }

    /// From part to part, along the middle row.
    std::vector<Colour> GetColours(unsigned lending)
    {
        group->SetInheritanceMode(0);
        group->SetInheritanceMode(lending);
        const Pixels pixels = Draw(nullptr, [](QRTSupport& support) { support.DisableLighting(1); });
        std::vector<Colour> colours;
        for (int x = 0; x < Size; ++x) {
            const unsigned char* const pixel = &pixels[3 * (Size / 2 * Size + x)];
            const Colour colour = {pixel[0], pixel[1], pixel[2]};
            if (colour != Colour{pixels[0], pixels[1], pixels[2]} && (colours.empty() || colours.back() != colour))
                colours.push_back(colour);
        }
        return colours;
    }

    QRT3DBagRep* const group = new QRT3DBagRep;
    QRT3DPLMBagRep* parts[2];
};

} // namespace

TEST_F(LentColours, GiveWayToHighlight)
{
    for (const unsigned lending : {AllTakeIt, FacesTakeIt, AllTakeIt | FacesTakeIt})
        for (int i = 0; i < 2; ++i) {
            parts[i]->SetHighlightMode(1, 0);
            EXPECT_EQ(GetColours(lending), (i ? std::vector{Lent, Highlight} : std::vector{Highlight, Lent}))
                << lending;
            parts[i]->SetHighlightMode(0, 0);
        }
}

TEST_F(LentColours, ComeBackBehindAPartWithAStyle)
{
    QRTVisPLMRenderingStyleManager* const manager = QRTVisPLMRenderingStyleManager::GetManager();
    auto* const styles = new QRTVisPLMRenderingStyleData[2];
    styles[1].SetEdgeAtt(GetLook(0, 250, 250, 0));
    manager->SetRenderingStyles(0, styles, 2);
    view.SetPLMViewMode(0);
    parts[0]->SetPLMRenderingStyle(0, 1);
    for (const unsigned lending : {AllTakeIt, FacesTakeIt, AllTakeIt | FacesTakeIt})
        EXPECT_EQ(GetColours(lending), (std::vector{Style, Lent})) << lending;
    manager->ResetRenderingStyles(0);
    QRTVisPLMRenderingStyleManager::Destroy();
}

TEST_F(SceneTest, LinesTakeThicknessAndTypeFromTheirGroup)
{
    const auto draw = [&](unsigned thickness, unsigned type, bool isLent) {
        constexpr unsigned ThicknessAndType = 0x10 | 0x40;
        QRTGraphicAttributeSet look = GetLook(Line, 200, 20, 20), thick = look;
        thick.SetThickness(thickness);
        thick.SetLineType(type);
        const float points[] = {-6, -3, -3, 6, -3, 3, 0, 6, 4};
        auto* const line =
            new QRT3DCustomRep(new QRT3DLineGP(points, 3, 1, QRT3DLineGP::Polyline), isLent ? look : thick);
        line->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        auto* const placed = new QRT3DBagRep;
        placed->AddChild(*line);
        placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 0, 0)));
        auto* const group = new QRT3DBagRep;
        group->AddChild(*placed);
        group->SetGraphicAttributeSet(thick);
        group->SetInheritanceMode(isLent ? ThicknessAndType : 0);
        view.AddRep(group);
        const Pixels pixels = Draw();
        group->Destroy();
        return pixels;
    };
    const Pixels plain = draw(0, 1, false);
    for (const auto& [thickness, type] : {std::pair{6, 1}, {0, 3}, {6, 3}}) {
        const Pixels own = draw(thickness, type, false);
        EXPECT_TRUE(own != plain) << thickness << ", " << type;
        EXPECT_TRUE(draw(thickness, type, true) == own) << thickness << ", " << type;
    }
}

/// Dashes begin where their line does, and go on round its corners.
TEST_F(SceneTest, DashesMoveWithTheirLine)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const float pixel = 2 * 39 * std::tan(view.GetAngle() * std::numbers::pi_v<float> / 180) / Size;
    const auto getDashes = [&](int corners, float shift, bool byTheBlock) {
        std::vector<float> points;
        for (int i = 0; i < corners; ++i)
            points.insert(points.end(), {60 * pixel * (static_cast<float>(i) / static_cast<float>(corners - 1) - 0.5f),
                                         0.3f * pixel, 0});
        QRTGraphicAttributeSet dashed = GetLook(Line, 250, 20, 20);
        dashed.SetLineType(4);
        auto* const line =
            new QRT3DCustomRep(new QRT3DLineGP(points.data(), corners, 1, QRT3DLineGP::Polyline), dashed);
        line->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        view.SetOrigin(QRTMathPointf(shift * pixel, 0, 39));
        view.AddRep(line);
        blocks = byTheBlock;
        const Pixels pixels = Draw();
        line->Destroy();
        std::string dashes;
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            if (pixels[i] == 250 || !dashes.empty())
                dashes += pixels[i] == 250 ? '-' : ' ';
        return dashes.substr(0, 55);
    };
    const std::string expected = getDashes(2, 0, false);
    EXPECT_GT(std::ranges::count(expected, ' '), 5);
    for (const bool byTheBlock : {false, true})
        for (const int corners : {2, 61})
            for (const float shift : {0.f, 3.f, 10.f})
                EXPECT_EQ(getDashes(corners, shift, byTheBlock), expected) << corners << ", " << shift;
}

TEST_F(SceneTest, WideLinesAreDashedAndSeenThroughAlikeInEveryDirection)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const float pixel = 2 * 39 * std::tan(view.GetAngle() * std::numbers::pi_v<float> / 180) / Size;
    constexpr float Reach = 35;
    constexpr int Dotted = 6;
    const auto draw = [&](const std::vector<float>& points, int alpha, int type) {
        QRTGraphicAttributeSet look = GetLook(Line, 250, 0, 0, alpha);
        look.SetTransparentMode(alpha < 255);
        look.SetThickness(7);
        look.SetLineType(type);
        Add(new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Polyline), look);
        const Pixels pixels = Draw();
        RemoveLast(1);
        return pixels;
    };
    const auto countDots = [&](int degrees) {
        const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180, x = std::cos(angle),
                    y = std::sin(angle), end = Reach * pixel;
        const Pixels pixels = draw({-x * end, -y * end, 0, x * end, y * end, 0}, 255, Dotted);
        int count = 0;
        bool wasLit = false;
        for (float way = -Reach; way < Reach; way += 0.5f) {
            const int column = static_cast<int>(Size / 2 + x * way), row = static_cast<int>(Size / 2 + y * way);
            const bool isLit = pixels[3 * (row * Size + column)] == 250;
            count += isLit && !wasLit;
            wasLit = isLit;
        }
        return count;
    };
    const int dots = countDots(0);
    EXPECT_GT(dots, 10);
    for (const int degrees : {30, 45, 90, 135})
        EXPECT_NEAR(countDots(degrees), dots, 1) << degrees;

    std::vector<float> circle, corners;
    for (int i = 0; i <= 40; ++i)
        for (const float place : {std::cos(i * 0.15708f), std::sin(i * 0.15708f), 0.f})
            circle.push_back(place * Reach * pixel);
    for (const float place :
         {-1.f, -1.f, 0.f, 1.f, -0.8f, 0.f, -0.5f, 0.f, 0.f, 1.f, 0.9f, 0.f, -1.f, 0.8f, 0.f, -1.f, -1.f, 0.f})
        corners.push_back(place * Reach * pixel);
    for (const std::vector<float>& line : {circle, corners}) {
        int even = 0, darker = 0;
        const Pixels pixels = draw(line, 100, 1);
        const int paper = pixels[0], shade = (250 - paper) * 100 / 255;
        for (std::size_t i = 0; i < pixels.size(); i += 3) {
            even += pixels[i] > paper + shade / 2;
            darker += pixels[i] > paper + shade * 5 / 4;
        }
        EXPECT_GT(even, 1000);
        EXPECT_LT(darker * 200, even);
    }
}

/// Straight lines, and others that bend often.
TEST_F(SceneTest, DashesAreAsLongAtEveryAngle)
{
    view.Set(QRTMathPointf(0, 0, 39), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const float pixel = 2 * 39 * std::tan(view.GetAngle() * std::numbers::pi_v<float> / 180) / Size;
    constexpr int Length = 88; // pixels
    const auto countDashes = [&](float angle, int bends, bool byTheBlock) {
        std::vector<QRTMathPoint2Df> way = {{0, 0}}; // in pixels
        for (int i = 0; i <= bends; ++i) {
            const float turned = angle + (i % 2 ? 0.8f : 0);
            way.push_back(way.back() + QRTMathVector2Df(std::cos(turned), std::sin(turned)) * (Length / (bends + 1.f)));
        }
        const QRTMathVector2Df toMiddle = (way[0] - way.back()) * 0.5f;
        std::vector<float> points;
        for (QRTMathPoint2Df& point : way) {
            point += toMiddle;
            points.insert(points.end(), {point.x * pixel, point.y * pixel, 0});
        }
        QRTGraphicAttributeSet dashed = GetLook(Line, 250, 20, 20);
        dashed.SetLineType(3);
        dashed.SetThickness(3);
        auto* const line = new QRT3DCustomRep(
            new QRT3DLineGP(points.data(), static_cast<int>(way.size()), 1, QRT3DLineGP::Polyline), dashed);
        line->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 20, 0));
        view.AddRep(line);
        blocks = byTheBlock;
        const Pixels pixels = Draw();
        line->Destroy();
        int count = 0;
        bool wasInked = false;
        for (std::size_t i = 0; i + 1 < way.size(); ++i)
            for (int step = 0; step < 200; ++step) {
                const QRTMathPoint2Df at = way[i] + (way[i + 1] - way[i]) * (static_cast<float>(step) / 200);
                const int x = static_cast<int>(at.x + Size / 2), y = static_cast<int>(at.y + Size / 2);
                const bool isInked = pixels[3 * (y * Size + x)] == 250;
                count += isInked && !wasInked;
                wasInked = isInked;
            }
        return count;
    };
    const int expected = countDashes(0, 0, false);
    EXPECT_GT(expected, 4);
    for (const bool byTheBlock : {false, true})
        for (const int bends : {0, 3, 7})
            for (const float angle : {0.f, 0.5f, 0.785f, 1.1f, 1.571f, 2.356f, 4.f})
                EXPECT_NEAR(countDashes(angle, bends, byTheBlock), expected, 1) << angle << ", " << bends;
}

TEST_F(SceneTest, CurvesOfDrawingsAreDashedInSpaceAsThoseOfTheScene)
{
    view.Set({0, -25, 20}, {0, 0.78f, -0.62f}, {0, 0.62f, 0.78f});
    view.SetProjectionType(QRTPerspectiveProjection);
    QRTGraphicAttributeSet dashed = GetLook(Line, 250, 20, 20);
    dashed.SetLineType(3);
    const Pixels empty = Draw();
    for (const int count : {41, 401}) {
        std::vector<float> flat, inSpace;
        for (int i = 0; i < count; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(count - 1),
                        x = 12 * std::cos(angle), y = 12 * std::sin(angle);
            flat.insert(flat.end(), {x, y});
            inSpace.insert(inSpace.end(), {x, y, 0});
        }
        const auto draw = [&](QRTGraphicPrimitive* line) {
            Add(line, dashed);
            const Pixels pixels = Draw();
            RemoveLast(1);
            return pixels;
        };
        const Pixels expected = draw(new QRT3DLineGP(inSpace.data(), count, 1, QRT3DLineGP::Polyline));
        const int inked = CountOtherPixels(expected, empty);
        EXPECT_GT(inked, 50);
        EXPECT_LT(CountOtherPixels(draw(new QRT2DLineGP(flat.data(), count, 1, QRT2DLineGP::Polyline)), expected),
                  inked / 10)
            << count;
    }
}

TEST_F(SceneTest, DrawingsShowDiscsAndCirclesInTheColourOfTheirGroup)
{
    constexpr unsigned AllTakeIt = QRTInheritance::Color;
    auto* const group = new QRT2DBagRep;
    for (const int isDisc : {1, 0}) {
        const float centre[] = {isDisc ? -6.f : 6.f, 0};
        auto* const circle = new QRT2DArcCircleRep(centre, 4, 0, 6.2831853f, isDisc, 0);
        circle->SetHighlightMode(!isDisc, 0);
        group->AddChild(*circle);
    }
    group->SetColorRGBA(20, 200, 20, 255);
    group->SetInheritanceMode(AllTakeIt);
    QRT2DViewpoint drawing({0, 0}, 1);
    drawing.AddRep(group);
    views.RemoveAll();
    views.Append(&drawing);

    const Pixels pixels = Draw();
    std::vector<std::array<unsigned char, 3>> colours; // along the middle row
    for (int x = 0; x < Size; ++x) {
        const unsigned char* const pixel = &pixels[3 * (Size / 2 * Size + x)];
        const std::array colour = {pixel[0], pixel[1], pixel[2]};
        if (colours.empty() || colours.back() != colour)
            colours.push_back(colour);
    }
    const std::array<unsigned char, 3> lent = {20, 200, 20}, highlight = {255, 128, 0}, paper = colours[0];
    EXPECT_EQ(colours, (std::vector{paper, lent, paper, highlight, paper, highlight, paper}));
    group->Destroy();
}

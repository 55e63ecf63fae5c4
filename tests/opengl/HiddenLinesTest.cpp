/*
 * Draws small scenes with the view modes that leave out hidden lines, grabs the picture, and
 * checks the pixels at places given in model coordinates. The fixture holds one view, one box and
 * one support; a test puts its own parts in, calls Draw, and asks HasInk, GetInk or GetColors
 * about the result. Many tests run twice, first with no engine in the catalogue, so that depths
 * decide, then with one that computes the lines. View modes add up in the support, so a test that
 * changes its mode clears the old one first. The shared box has to be out of any bag before that
 * is destroyed. Later tests put engines of their own into the catalogue, and look at real windows,
 * highlighting, occlusion and numbered colours.
 */
#include "Boxes.h"
#include "basics/QRTVizBaseCodeExtensionID.h"
#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "command/QRTApplication.h"
#include "command/QRTRecord.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/SceneProtocols.h"
#include "foundation/OwnRep.h"
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTRender.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTVisChangeManager.h"
#include "hlr/QRTComputeHRV.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTHLRPlaneView.h"
#include "images/QRTPixelImage.h"
#include "looks/ColorEntries.h"
#include "looks/Inheritance.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTMappingOperator.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingRender.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "support/QRTVisPrintSupport.h"
#include "support/l_QRTSupport.h"
#include "system/QRTLibraries.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <future>
#include <map>
#include <optional>
#include <set>
#include <thread>
#include <tuple>

// Views without hidden lines, from the scene to the pixels

namespace {

using namespace QRTViewMode;

// Side of the square picture in pixels. Loops over a whole picture count to Size * Size = 40000,
// and i % Size and i / Size turn such a count back into column and row.
constexpr int Size = 200;

// The sphere touches both rims: its middle is half way up the axis, and its radius is the distance
// from there to a rim, the hypotenuse of Radius and half the Height. The cylinder thus stands on z
// = 0, which is why tests that scale it also move it down. The caller owns the result.
QRTSurfacicRep* MakeSolidCylinder(int sideCount)
{
    QRTSurfacicRep* const body = MakeCylinder(sideCount, false);
    body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, std::hypot(Radius, Height / 2), 0));
    // Every face gets a look of its own, so the body is solid in the views whatever it hangs in.
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        body->SetGeomFaceAttribut(i, Boxes::faceLook);
    return body;
}

/// Along z, over a line in the plane of x and y.
QRTRef<QRTVisFilter> MakeSections(const std::vector<float>& line)
{
    // The line comes as pairs of x and y, so its length must be even. A zero is put in for z: {9,
    // 0, 0, 0, 0, -9} becomes the three points (9, 0, 0), (0, 0, 0) and (0, -9, 0), and nine
    // floats divided by three give the count that SetPolygon wants.
    std::vector<float> points;
    for (std::size_t i = 0; i < line.size(); i += 2)
        points.insert(points.end(), {line[i], line[i + 1], 0});
    QRTVisClippingProfile* const profile = QRTVisClippingProfile::Create({}, {0, 0, 1}, 1);
    profile->SetPolygon(static_cast<int>(points.size() / 3), points.data());
    QRTVisClippingSectionsFilter* const filter = QRTVisClippingSectionsFilter::Create();
    // The profile is handed over before its local reference is given up. The filter keeps its
    // first reference, which the returned QRTRef takes over, so a test that holds the result has
    // nothing to release by hand.
    filter->AddClippingGeom(profile);
    profile->Release();
    return QRTRef<QRTVisFilter>::Take(filter);
}

// Members are made in the order in which they stand at the end of the class, and that order
// matters: the support is created from the picture and from the description before it. Tests are
// written as if each found the box alone in the view, so one that takes it out inside a loop has
// to put it back before the next round.
class HiddenLinePictures : public testing::Test
{
protected:
    HiddenLinePictures()
    {
        // The white background is what makes the ink tests work: a pixel counts as ink as soon as
        // it differs from White. Clearing AnyForm leaves a support without a form, to which Draw
        // adds the one that is wanted.
        view.SetMain3DViewpoint(1);
        // The box reaches 5, 3 and 2 from the origin, so its corners are sqrt(25 + 9 + 4) = 6.16
        // away, and 6.2 encloses them.
        box->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
        view.AddRep(box);
        support->SetBackgroundColor(1, 1, 1);
        support->SetViewMode(AnyForm, 0);
    }

    // The box outlives the bags that held it in a test, and ends here. A bag that still has it as
    // a child when it is destroyed would take it along.
    ~HiddenLinePictures() override { box->Destroy(); }

    // The mode is switched on beside those that are on already. Draw(HiddenEdges) after
    // Draw(WithoutHidden) therefore shows both, and a test that wants a mode by itself has to
    // clear AnyForm before. What is seen is copied into image at once, so the pixel functions
    // speak of the last call of Draw.
    void Draw(int mode)
    {
        support->SetViewMode(mode, 1);
        support->DrawSceneDirectly(&view, 0);
        support->GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
    }
    /// Is anything but the background seen beside the point?
    bool HasInk(const QRTMathPointf& point, int reach = 1) const { return GetInk(point, reach) != White; }
    /// After a test that cut it in this group.
    void ShowBoxAgain(QRT3DFilterBagRep& cut)
    {
        // The box leaves the group before that is destroyed, since bags end the children that they
        // still have. The box must be a child of the group when this is called.
        view.RemoveRep(&cut);
        cut.RemoveChild(*box);
        cut.Destroy();
        view.AddRep(box);
    }
    // A reference to an array keeps its length, so the same list serves here and in BringBoxBack.
    // The box has to be in the view when this is called, and the parts stay the test's own until
    // BringBoxBack ends them.
    template <class Rep, std::size_t Count>
    void ShowInsteadOfBox(Rep* const (&parts)[Count])
    {
        view.RemoveRep(box);
        for (Rep* const part : parts)
            view.AddRep(part);
    }
    // Each part leaves the view before it ends, so that the view holds nothing that is gone. The
    // array must not be used afterwards. Calls come in pairs with ShowInsteadOfBox, which expects
    // to find the box in the view again.
    template <class Rep, std::size_t Count>
    void BringBoxBack(Rep* const (&parts)[Count]) ///< and end them
    {
        for (Rep* const part : parts) {
            view.RemoveRep(part);
            part->Destroy();
        }
        view.AddRep(box);
    }
    // The first pixel that isn't white counts, row by row from one corner of the square, not the
    // one nearest to the point. Where lines of two colours run close together a reach of 0 asks
    // for the very pixel. White means that nothing was found.
    unsigned GetInk(const QRTMathPointf& point, int reach = 1) const ///< 0xRRGGBB
    {
        const std::vector<unsigned> colours = GetColors(point, reach);
        const auto ink = std::ranges::find_if(colours, [](unsigned colour) { return colour != White; });
        return ink != colours.end() ? *ink : White;
    }
    // Two points one unit apart are projected, and the distance of their pixels is turned round:
    // if they lie 5 pixels apart a pixel is 0.2 wide. Tests use it to size wires in pixels. It
    // divides by the difference in x, so x must run to the right in the picture.
    float GetPixelSize() const ///< at the origin, along x, where one looks along y
    {
        QRTMathPoint2Df from, to;
        view.ComputePixelFromModel({0, 0, 0}, from, Size, Size, support->GetMMInSupportUnit(), 1);
        view.ComputePixelFromModel({1, 0, 0}, to, Size, Size, support->GetMMInSupportUnit(), 1);
        return 1 / (to.x - from.x);
    }
    // The colours come in rows, with x running fastest. For a reach of 1 there are nine: number 4
    // is the pixel itself, 3 to 5 are its row, and 1, 4 and 7 its column. Some tests pick these by
    // number, so the order has to stay.
    std::vector<unsigned> GetColors(const QRTMathPointf& point, int reach = 1) const ///< of all pixels around
    {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel(point, pixel, Size, Size, support->GetMMInSupportUnit(), 1);
        std::vector<unsigned> colours;
        // Places are projected with y counted from the other border than rows of the picture are,
        // so y is turned round with Size - 1 - y. The point has to lie at least reach pixels
        // within the picture, since nothing here holds x and y in it.
        for (int dy = -reach; dy <= reach; ++dy)
            for (int dx = -reach; dx <= reach; ++dx)
                colours.push_back(
                    GetColor(static_cast<unsigned>(pixel.x) + dx, Size - 1 - static_cast<unsigned>(pixel.y) + dy));
        return colours;
    }
    // The three channels are packed into one number, so that a colour can be compared with a
    // literal such as 0xFF0000. The alpha isn't asked for.
    unsigned GetColor(unsigned x, unsigned y) const ///< 0xRRGGBB
    {
        unsigned red, green, blue;
        image->GetColorAtPixel(x, y, &red, &green, &blue, nullptr);
        return red << 16 | green << 8 | blue;
    }

    static constexpr unsigned White = 0xFFFFFF;
    // The box is ten long, six deep and four high about the origin. Looking from the right, the
    // front and above one sees its top, its front and its right side.
    QRT3DRep* const box = Boxes::MakePackedBox();
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRTSupport like{Size, Size, nullptr};
    const QRTRef<QRTSupport> support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    // The eye stands at (20, -25, 20) and looks at the origin. With the parallel projection two
    // points look alike in the picture if they differ by a multiple of (20, -25, 20), a fact with
    // which many tests place things exactly before or behind others.
    QRT3DViewpoint view{{20, -25, 20}, {-20, 25, -20}, {0, 0, 1}, 1, 200, QRTParallelProjection, 30};
    // seenEdge lies on the front edge of the top and hiddenEdge on the upright edge at the far
    // left corner. face lies on the top, away from its borders, where ink would mean that an area
    // was filled or that something behind it shows through.
    const QRTMathPointf seenEdge{2, -3, 2}, hiddenEdge{-5, 3, 0.5f}, face{1, 1, 2};
};

/// The box is a part, and hangs in a group.
class HiddenLinesOfGroups : public HiddenLinePictures
{
protected:
    // The fixture's constructor has put the box right into the view, so it is taken out and comes
    // back below two bags. Both have a direct colour from the start, but lend it to what they hold
    // only after a test sets an inheritance mode.
    HiddenLinesOfGroups()
    {
        part->AddChild(*box);
        group->AddChild(*part);
        view.RemoveRep(box);
        view.AddRep(group);
        for (QRT3DBagRep* const bag : {part, group})
            bag->SetColor(QRTGraphicAttributeSet::DirectColor);
    }
    ~HiddenLinesOfGroups() override
    {
        // The box goes out of part first, then group is destroyed and takes part with it. The base
        // destructor ends the box afterwards, so it must no longer belong to a bag by then.
        view.RemoveRep(group);
        part->RemoveChild(*box);
        group->Destroy();
    }

    // Clears the old form, draws the new one and returns the colour on the seen edge. The test can
    // thus compare forms in a loop without what the former round has switched on.
    unsigned GetInkOfEdge(int form)
    {
        support->SetViewMode(AnyForm, 0);
        Draw(form);
        return GetInk(seenEdge);
    }

    // One form for lines that an engine or the depths find, one for faces that merely hide, and
    // one with plain edges. Colours have to be the same in all three.
    static constexpr int Forms[] = {WithoutHidden, HidingFaces, Edges};
    // Both are made as initialisers, before the constructor's body links them. group owns part
    // once that is its child, so it alone is destroyed.
    QRT3DBagRep *const part = new QRT3DBagRep, *const group = new QRT3DBagRep;
};

/// Shows one line, on the hidden edge, and leaves nothing else.
struct Engine : QRTHLRPlaneView
{
    // Shared by all engines of this class, since a new one is created through Offer and the tests
    // can't reach it. state is what each of them gives as its fingerprint; tests set it and put it
    // back to 0.
    static inline int calls = 0;
    static inline std::uint64_t state = 0;
    std::uint64_t GetFingerprint() override { return state; }
    // What it finds is false on purpose: a line along the hidden edge at x = -5, y = 3. So a
    // picture tells at once who made it, since depths would show the seen edge and not this one.
    // The scene has to consist of a single instance when it runs.
    void PerformHLR() override
    {
        ++calls;
        EXPECT_EQ(_displayList->NbInstances(), 1u);
        const float line[] = {-5, 3, -2, -5, 3, 2};
        _outputMaker->StartNewResult();
        // The two points are given as six floats, from z = -2 to z = 2. The output is framed by
        // StartNewResult and StopCurrentResult, within which vectors are made.
        _outputMaker->CreateOutputVectors(0, 2, line, Boxes::edgeLook, 0, QRTTessOrdinary);
        _outputMaker->StopCurrentResult();
    }
};
// Hands out a new engine for each request, which is why the counts above are static.
struct Offer : QRTProtocolHLRPlaneView
{
    QRTHLRPlaneView* CreatePlaneView() override { return new Engine; }
};

} // namespace

// Both ways have to agree on the three places of the fixture: ink on the seen edge, none on the
// face, none on the hidden edge. The first round takes away the engine's entry and the second
// names one. The int{} around the modes gives both items of the list one type.
TEST_F(HiddenLinePictures, AreMadeByDepthOrByTheEngineThatComesAlong)
{
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        for (const int mode : {int{WithoutHidden}, int{HidingFaces}}) {
            Draw(mode);
            EXPECT_TRUE(HasInk(seenEdge)) << mode;
            EXPECT_FALSE(HasInk(face)) << mode;
            EXPECT_FALSE(HasInk(hiddenEdge)) << mode;
        }
    }
}

/// Though neither is seen there.
TEST_F(HiddenLinePictures, ShowWhatLiesBehindAClearPictureOrMaterial)
{
    // The sheet hangs in place, which hangs in scene, so that a material can be set on the sheet
    // itself or on the group above it. Destroying scene at the end ends all three.
    auto *const scene = new QRT3DBagRep, *const place = new QRT3DBagRep;
    QRT3DRep* const print = Boxes::MakeCutOut();
    // The line of sight through seenEdge (2, -3, 2) runs along (20, -25, 20). Four tenths of that
    // are (8, -10, 8), which leads to (10, -13, 10). There the origin of the sheet is put, so its
    // middle lies exactly before the edge.
    place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(10, -13, 10))); // between the edge and the eye
    place->AddChild(*print);
    scene->AddChild(*place);
    view.AddRep(scene);
    std::vector<unsigned char> pickets; // one of them before the edge
    for (int i = 0; i < 4; ++i)
        pickets.insert(pickets.end(), {255, 255, 0, 0, 0});
    // owner is the rep that bears the picture and hides tells whether the edge must vanish. The
    // opacities are those of equal columns from left to right. transparency stands last and is 0
    // where it isn't named, so just the two cases of glass give it.
    const struct
    {
        const char* what;
        QRT3DRep* owner;
        std::vector<unsigned char> opacities;
        bool hides;
        float transparency = 0;
    } cases[] = {{"opaque", print, {255, 255, 255, 255}, true},
                 {"of glass", print, {255, 255, 255, 255}, false, 0.3f},
                 {"clear but for a mark", print, {255, 0, 0, 0}, false},
                 {"clear between pickets", print, pickets, false},
                 {"with a hole", print, {255, 255, 0, 255}, true},
                 {"clear, on its group", place, {255, 0, 0, 0}, false},
                 {"with a hole, on its group", place, {255, 255, 0, 255}, true},
                 {"of glass, by its group", place, {255, 255, 255, 255}, false, 0.3f}};
    // The cases on place come last in the list. So it is enough to take its material away once
    // after them, before the second round starts with cases on the sheet again.
    for (const char* const engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        for (const auto& [what, owner, opacities, hides, transparency] : cases) {
            // The case before may have left a picture on the sheet, which would still count when
            // the group is the owner now.
            print->SetGraphicMaterial(nullptr);
            Boxes::ShowColumns(*owner, opacities);
            // Set in each case, also to 0, and the material's own properties are switched on just
            // for glass. What a case has set can't linger in the next one that way.
            owner->GetGraphicMaterial()->SetCoefficient(QRTTransparency, transparency);
            owner->GetGraphicMaterial()->SetMaterialPropertiesActivation(transparency > 0);
            for (const int mode : {int{WithoutHidden}, int{HidingFaces}}) {
                support->SetViewMode(AnyForm, 0);
                Draw(mode);
                EXPECT_EQ(HasInk(seenEdge), !hides) << what << ' ' << mode << (engine ? ", by the engine" : "");
            }
        }
        place->SetGraphicMaterial(nullptr);
    }
    view.RemoveRep(scene);
    scene->Destroy();
}

/// Also in drawings of parts that are kept, and however these show them.
TEST_F(HiddenLinePictures, FollowTheClearPixelsOfPictures)
{
    // Four columns, and the change goes both ways: from opaque to nearly clear and back. A drawing
    // that is kept must follow in either direction, not just when something is taken away.
    const std::vector<unsigned char> opaque(4, 255), clear{255, 0, 0, 0};
    const struct
    {
        const char* what;
        QRT3DRep* part;
        int mode;
    } cases[] = {{"a sheet, by depth", Boxes::MakeCutOut(), HidingFaces},
                 {"a solid, by depth", Boxes::MakePackedBox(), HidingFaces},
                 {"a sheet, exactly", Boxes::MakeCutOut(), WithoutHidden},
                 {"a sheet in a shaded view", Boxes::MakeCutOut(), Shading | Materials}};
    // The parts are made in the table, and each ends with its place at the end of its round. The
    // place is the same as in the test before, so the middle of the part lies on the line of sight
    // through the seen edge.
    for (const auto& [what, part, mode] : cases) {
        part->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(10, -13, 10))); // between the edge and the eye
        place->AddChild(*part);
        view.AddRep(place);
        support->SetViewMode(AnyForm, 0);
        // Draws and copies the whole picture, since the next call overwrites image. With three
        // bytes a pixel these are 3 * 200 * 200 = 120000 bytes. The mode is named in the capture,
        // as it comes from a structured binding.
        const auto draw = [&, &mode = mode] {
            Draw(mode);
            const unsigned char* const pixels = image->GetPixelsToRead();
            return std::vector<unsigned char>(pixels, pixels + 3 * Size * Size);
        };
        for (const auto& [before, after] : {std::pair(opaque, clear), {clear, opaque}}) {
            Boxes::ShowColumns(*part, before);
            // Three pictures are compared: one before the change, one after the alpha bytes were
            // written into the same image, and one with a new material made for the new opacities.
            // The second has to be like the third and unlike the first. If the drawing were kept
            // without regard to the pixels, it would be like the first.
            const std::vector<unsigned char> former = draw();
            // The image is changed in place, with no call to the part, to the material or to the
            // view. Its pixels have four bytes, and byte 4 * i + 3 is the opacity of column i; the
            // colours stay as they are.
            unsigned char* const pixels = part->GetGraphicMaterial()->GetTextureImage()->GetPixelsToModify();
            for (std::size_t i = 0; i < after.size(); ++i)
                pixels[4 * i + 3] = after[i];
            const std::vector<unsigned char> changed = draw();
            Boxes::ShowColumns(*part, after);
            EXPECT_TRUE(changed == draw()) << what;
            EXPECT_FALSE(changed == former) << what;
        }
        view.RemoveRep(place);
        place->Destroy();
    }
}

namespace {

/// Lays three pictures along a sheet of ten millimetres.
class Pattern : public QRTMappingOperator
{
    // Maps a coordinate of -5 to 0 and one of 5 to 0.3 * 10 = 3, so the picture is laid three
    // times along ten units. All three components are treated alike, three floats for each vertex.
    void ComputeTextureCoordinates(const float* vertices, int vertexCount, const float*, int, const float*, int,
                                   float* result) const override
    {
        for (int i = 0; i < 3 * vertexCount; ++i)
            result[i] = 0.3f * (vertices[i] + 5);
    }
};

} // namespace

/// One sees what is printed, and not where its face ends. Solids end all the same, and so do perforated sheets, also those of which
/// no view has shown the holes yet.
TEST_F(HiddenLinePictures, ShowNoBorderOfPrints)
{
    // The body shares the shape of the custom sheet: its face is a copy of the first primitive,
    // and its look is that of other faces but of the type for surfaces. So the two cases differ in
    // the class of the rep and not in what they show.
    QRTGraphicAttributeSet look = Boxes::faceLook;
    look.SetType(QRTGraphicAttributeSet::SurfaceType);
    QRT3DRep* const custom = Boxes::MakeCutOut();
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(new QRT3DFaceGP(static_cast<QRT3DFaceGP&>(*custom->GetGeomElement(0))),
                      new QRTGraphicAttributeSet(look));
    body->AddBoundingElement(custom->GetBoundingElement());
    // leftSide lies on the border beside the first column, whose opacity the test changes.
    // besideAxis is on the outline of the cylinder: (0.78, 0.625) has length 1 and is square to
    // the sight, since 20 * 0.78 - 25 * 0.625 is about 0.
    const QRTMathPointf leftSide(-5, 0, 0), farSide(-3, 3, 0), besideAxis(0.78f * Radius, 0.625f * Radius, 2);
    // border is the place that is looked at, and ends tells that a line must stand there whatever
    // is printed. Elsewhere the border shows just where the print is opaque. The last case has
    // isLaid set, which gives its material a Pattern.
    const struct
    {
        const char* what;
        QRT3DRep* part;
        QRTMathPointf border;
        bool ends;
        bool isLaid = false; // by an operator
    } cases[] = {{"a custom rep", custom, leftSide, false},
                 {"a body", body, leftSide, false},
                 {"a solid", MakeSolidCylinder(24), besideAxis, true},
                 {"a sheet with a pattern", Boxes::MakeCutOut({255, 0}, 3), farSide, true},
                 {"a sheet on which it is laid", Boxes::MakeCutOut(), farSide, true, true}};
    view.RemoveRep(box);
    for (const auto& [what, part, border, ends, isLaid] : cases) {
        view.AddRep(part);
        for (const char* const engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
            QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
            // Every part is drawn in three modes and with two opacities, by depth and by the
            // engine. The first column is clear or opaque while the other three stay opaque, so
            // the part itself is still to be seen in both.
            for (const int mode : {int{WithoutHidden}, int{HidingFaces}, Shading | Materials | Outlines})
                for (const unsigned char opacity : {255, 0}) {
                    Boxes::ShowColumns(*part, {opacity, 255, 255, 255});
                    // The picture is repeated, since the pattern's coordinates go up to 3. Without
                    // that it would have to end after the first third of the sheet. For cases
                    // without a pattern the operator is set to null, so that nothing of one
                    // remains.
                    part->GetGraphicMaterial()->SetTextureWrapping(QRTComponentS, QRTTextureRepeat);
                    part->GetGraphicMaterial()->SetMappingOperator(isLaid ? new Pattern : nullptr);
                    support->SetViewMode(AnyForm, 0);
                    Draw(mode);
                    // For the sheets without a pattern the line is there exactly if the column is
                    // opaque. Solids, and sheets with several holes, end visibly in both cases.
                    EXPECT_EQ(HasInk(border), ends || opacity > 0)
                        << what << ' ' << mode << ' ' << int{opacity} << (engine ? ", by the engine" : "");
                }
        }
        view.RemoveRep(part);
        part->Destroy();
    }
    view.AddRep(box);
}

/// A picture lies a little above a part, so that they don't tear. What stands there keeps its foot.
TEST_F(HiddenLinePictures, ShowWhatStandsOnALabel)
{
    // The cylinder is shrunk to 0.15 of its size and put with its foot at z = 2, on top of the
    // box. The label is laid just above the same face, so it could cover the lower rim of the
    // cylinder.
    constexpr float Top = 2, Scale = 0.15f;
    constexpr int Doubled = 16; // pixels, where the foot meets an outline
    auto *const placed = new QRT3DBagRep, *const place = new QRT3DBagRep;
    placed->SetMatrix(QRT4x4Matrix({Scale, 0, 0}, {0, Scale, 0}, {0, 0, Scale}, {0, 0, Top}));
    placed->AddChild(*MakeSolidCylinder(24));
    QRT3DRep* const label = Boxes::MakeCutOut();
    place->AddChild(*label);
    view.AddRep(placed);
    constexpr float High = 15, Low = 6; // from there one sees the label almost from its edge
    // Three ways to look: from above in both projections, and once at a flat angle, from which a
    // small height of the label covers less, but depths of neighbouring pixels differ more.
    const std::pair<QRTProjectionType, float> views[] = {
        {QRTParallelProjection, High}, {QRTPerspectiveProjection, High}, {QRTParallelProjection, Low}};
    for (const auto& [projection, up] : views) {
        view.SetProjectionType(projection);
        view.Set({20, -30, up}, {-20, 30, -up}, {0, 0, 1});
        // Draws and notes for every pixel whether it is inked. Comparing such lists pixel by pixel
        // tells more than two totals would, since ink that is lost in one place can't be made up
        // for by ink elsewhere.
        const auto getInked = [&] {
            Draw(HidingFaces);
            std::vector<bool> inked;
            for (unsigned i = 0; i < Size * Size; ++i)
                inked.push_back(GetColor(i % Size, i / Size) != White);
            return inked;
        };
        const std::vector<bool> alone = getInked();
        view.AddRep(place);
        // Heights of 0.005 and 0.01 stand for a label that is stuck on, and must not take more
        // than 16 pixels of the picture without it. At a height of 1 it is a plate in the air that
        // covers the foot, so more must be lost. This last case proves that the count can find a
        // loss at all.
        for (const auto& [height, hides] : {std::pair(0.005f, false), {0.01f, false}, {1.f, true}})
            for (const unsigned char opacity : {255, 0}) { // of a little of it
                // The third of four columns is clear or opaque. Whether the label has a hole must
                // not change what it does to the part on it.
                Boxes::ShowColumns(*label, {255, 255, opacity, 255});
                place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, Top + height)));
                const std::vector<bool> inked = getInked();
                int lost = 0;
                for (std::size_t i = 0; i < inked.size(); ++i)
                    lost += alone[i] && !inked[i];
                EXPECT_EQ(lost > Doubled, hides)
                    << height << ' ' << projection << ' ' << up << ' ' << int{opacity} << ' ' << lost;
            }
        // The next view first counts the cylinder alone, so the label has to leave the view here.
        view.RemoveRep(place);
    }
    view.RemoveRep(placed);
    place->Destroy();
    placed->Destroy();
}

/// As shelves do in thin walls.
TEST_F(HiddenLinePictures, ShowWhereAPartEndsALittleWithinAnother)
{
    // The shelf is a box of 0.4 times the size, so it reaches 0.8 down from its middle. With its
    // middle at 2 + 0.8 - depth its lower side lies depth below the top of the large box. Once
    // that is 0, once a tenth of a pixel.
    constexpr float Scale = 0.4f, PartOfPixel = 0.1f;
    auto* const placed = new QRT3DBagRep;
    QRT3DRep* const shelf = Boxes::MakePackedBox();
    shelf->SetBoundingElement(box->GetBoundingElement());
    placed->AddChild(*shelf);
    view.Set({10, -32, 22}, {-0.25f, 0.8f, -0.55f}, {0, 0, 1});
    view.AddRep(placed);
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        // Moves the shelf and returns how many pixels are inked. The depth is given in model
        // units, hence the product with GetPixelSize, which is asked anew for each projection.
        const auto countInk = [&](float depth) {
            placed->SetMatrix(QRT4x4Matrix({Scale, 0, 0}, {0, Scale, 0}, {0, 0, Scale}, {0, 0, 2 + 2 * Scale - depth}));
            Draw(HidingFaces);
            int count = 0;
            for (unsigned i = 0; i < Size * Size; ++i)
                count += GetColor(i % Size, i / Size) != White;
            return count;
        };
        // The two pictures may differ by five pixels at most. If the larger box hid the lower rim
        // of the shelf because that lies a trace within it, a whole line would be missing.
        EXPECT_NEAR(countInk(PartOfPixel * GetPixelSize()), countInk(0), 5) << projection;
    }
    view.RemoveRep(placed);
    placed->Destroy();
}

/// Whatever is printed on it. Between clear pixels one sees what lies below.
TEST_F(HiddenLinePictures, HideAJointBelowALabel)
{
    // The second box is put four higher, so that the two meet at z = 2 in one plane in front.
    // Their joint runs along the front there, through both seenEdge and beside.
    const QRTMathPointf beside{4, -3, 2};
    QRT3DRep* const label = Boxes::MakeCutOut();
    auto *const upper = new QRT3DBagRep, *const place = new QRT3DBagRep;
    upper->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 4)));
    // The matrix stands the sheet upright before the front at half its size: its y becomes z, and
    // it lies 0.006 before y = -3. A sheet from -5 to 5 thus covers x from -2.5 to 2.5. seenEdge
    // at x = 2 is under it and beside at x = 4 isn't.
    place->SetMatrix(QRT4x4Matrix({0.5f, 0, 0}, {0, 0, 0.5f}, {0, -0.5f, 0}, {0, -3.006f, 2}));
    QRT3DRep* const other = Boxes::MakePackedBox();
    other->SetBoundingElement(box->GetBoundingElement());
    upper->AddChild(*other);
    place->AddChild(*label);
    view.AddRep(upper);
    view.AddRep(place);
    for (const char* const engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        for (const int mode : {int{WithoutHidden}, int{HidingFaces}})
            for (const unsigned char opacity : {255, 200}) {
                Boxes::ShowColumns(*label, {255, opacity});
                support->SetViewMode(AnyForm, 0);
                Draw(mode);
                EXPECT_EQ(HasInk(seenEdge), opacity < 255) << mode << (engine ? ", by the engine" : "");
                EXPECT_TRUE(HasInk(beside)) << mode << (engine ? ", by the engine" : "");
            }
    }
    for (QRT3DBagRep* const bag : {upper, place}) {
        view.RemoveRep(bag);
        bag->Destroy();
    }
}

/// A sign whose print covers all of its front shows its own edges round a white one, and a coloured border where that has one.
TEST_F(HiddenLinePictures, ShowTheBorderOfASignUnderItsPrint)
{
    // The same colour as the three channels 0xDC, 0x1E and 0x1E that the group gets below, so the
    // pixels of the border can be counted exactly.
    constexpr unsigned Red = 0xDC1E1E;
    constexpr float Top = 2, Height = 0.005f;
    auto* const place = new QRT3DBagRep;
    place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, Top + Height)));
    // A single opaque column covers the whole front. The sheet takes its colour from the group,
    // which lends it, and that colour is changed between the pictures.
    place->AddChild(*Boxes::MakeCutOut({255}));
    place->SetColor(QRTGraphicAttributeSet::DirectColor);
    place->SetInheritanceMode(QRTInheritance::Color);
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const char* const engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"})
            for (const int mode : {int{WithoutHidden}, int{HidingFaces}}) {
                view.SetProjectionType(projection);
                QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
                support->SetViewMode(AnyForm, 0);
                // Each call draws once more and counts the pixels for which the given test is
                // true. It has to come after the change that is to be measured.
                const auto count = [&](auto isMeant) {
                    Draw(mode);
                    int pixels = 0;
                    for (unsigned i = 0; i < Size * Size; ++i)
                        pixels += isMeant(GetColor(i % Size, i / Size));
                    return pixels;
                };
                const auto countInk = [&] { return count([](unsigned colour) { return colour != White; }); };
                const int alone = countInk();
                view.AddRep(place);
                place->SetColorRGBA(255, 255, 255, 255);
                // The white sign must leave at least 95 of 100 inked pixels of the box alone: what
                // it covers is made up for by its own edges. The red one must bring red pixels of
                // at least a quarter of that number, which needs a whole border and not just a
                // corner.
                EXPECT_GT(countInk(), 0.95 * alone) << mode << ' ' << projection << (engine ? ", by the engine" : "");
                place->SetColorRGBA(0xDC, 0x1E, 0x1E, 255);
                EXPECT_GT(count([](unsigned colour) { return colour == Red; }), 0.25 * alone)
                    << mode << ' ' << projection << (engine ? ", by the engine" : "");
                view.RemoveRep(place);
            }
    place->Destroy();
}

/// An eight-sided spindle without edges: nothing but its outline shows.
static void MakeSpindle(std::vector<float>& points, std::vector<int>& triangles)
{
    // Point 0 is the lower tip, point 1 the upper one, and points 2 to 9 lie on a circle of radius
    // 3 between them. Each side gives one triangle below and one above, wound in opposite order so
    // that both look outwards. The triangles are appended, so the caller's list has to be empty;
    // points is overwritten.
    constexpr int Sides = 8;
    points = {0, 0, -4, 0, 0, 4};
    for (int i = 0; i < Sides; ++i) {
        const double angle = 2 * std::numbers::pi * i / Sides;
        points.insert(points.end(),
                      {3 * static_cast<float>(std::cos(angle)), 3 * static_cast<float>(std::sin(angle)), 0});
        // The last side closes the ring: for i = 7 here is 9, and (7 + 1) % 8 leads next back to
        // point 2.
        const int here = 2 + i, next = 2 + (i + 1) % Sides;
        triangles.insert(triangles.end(), {0, next, here, 1, here, next});
    }
}

/// While a view moves nobody waits for the engine.
TEST_F(HiddenLinePictures, ShowTheSameOutlinesByDepth)
{
    std::vector<float> points;
    std::vector<int> triangles;
    MakeSpindle(points, triangles);
    // Copied before the triangles are changed below. The packed faces number points, while
    // QRT3DFaceGP wants the place of the first float of a point, which is three times as large:
    // point 4 becomes 12.
    const std::vector<unsigned> numbers(triangles.begin(), triangles.end());
    QRTGraphicAttributeSet solid;
    solid.SetType(QRTGraphicAttributeSet::SolidType);

    // One buffer serves both packed reps. It holds the points alone, without normals, so a view
    // that needs to know which way a facet looks must find that from the triangles.
    const auto buffer = QRTMake<QRTVizOptimizedVertexBuffer>(static_cast<unsigned>(points.size() / 3), 0, points.data(),
                                                             nullptr, nullptr, 0, nullptr, nullptr);
    // Builds a rep with one set of one face over the shared buffer. The arrays are allocated one
    // by one because CreateRep takes arrays of pointers. The look is what differs between the
    // solid and the glass one.
    const auto makePacked = [&](const QRTGraphicAttributeSet& look) {
        auto** const faces = new QRTVizPrimitive*[1];
        faces[0] = new QRTViz3DFace(numbers.data(), static_cast<unsigned>(numbers.size() / 3), nullptr, 0, nullptr,
                                    nullptr, 0, nullptr, QRTInternal::Index32, nullptr, 1);
        auto** const sets = new QRTVizPrimitiveSet*[1];
        sets[0] = new QRTVizSimplePrimitiveSet(1, faces, &look, QRTVizFaces, 0);
        return QRTVizVertexBufferRep::CreateRep(buffer.Get(), 1, sets);
    };
    // Glass is drawn in another way than solid parts, but its outline by depth has to be the same.
    // The type stays that of a solid.
    QRTGraphicAttributeSet clear = solid;
    clear.SetTransparentMode(1);
    QRT3DRep *const packed = makePacked(solid), *const glass = makePacked(clear);

    for (int& place : triangles)
        place *= 3;
    // A single normal for all points. It says nothing of how the sides are turned, so that the
    // outline can't be taken from normals.
    const float normal[] = {0, 0, 1};
    QRT3DRep* const custom =
        new QRT3DCustomRep(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3, triangles.data(),
                                           static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, 5),
                           solid);

    // Three reps of one shape are shown one after another, and the box is out of the view
    // meanwhile. Each gets its sphere of radius 4, which is the distance of the tips.
    view.RemoveRep(box);
    for (QRT3DRep* const rep : {packed, glass, custom}) {
        rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 4, 0));
        view.AddRep(rep);
        for (const int marksHidden : {0, int{HiddenEdges}}) {
            Draw(Shading | Edges | Outlines | HidingFaces | marksHidden);
            // Both tips must be seen, since no body is before them. The other point is 0.03 times
            // (20, -25, 20), so it falls on the pixel of the origin, in the middle of the body,
            // where there must be no line. The spindle has folds there but no edges of its own.
            for (const QRTMathPointf& tip : {QRTMathPointf(0, 0, -4), QRTMathPointf(0, 0, 4)})
                EXPECT_TRUE(HasInk(tip)) << (rep == packed) << marksHidden;
            EXPECT_FALSE(HasInk({0.6f, -0.75f, 0.6f})) << (rep == packed) << marksHidden; // towards the eye
        }
        view.RemoveRep(rep);
        rep->Destroy();
    }
    view.AddRep(box);
}

using Profile = std::vector<std::array<float, 2>>; // radius and height, round the inside

/// A body without edges around the z axis.
static QRT3DRep* MakeTurned(const Profile& profile, int sides, std::vector<float> normals)
{
    // Turns the profile in equal steps about z and joins neighbouring copies. The points of one
    // side stand together, so point i of a side has the number side * size + i, and normals that
    // are given for single points must come in that order. The profile is closed: its last point
    // is joined to its first. The caller owns the rep.
    const int size = static_cast<int>(profile.size());
    std::vector<float> points;
    std::vector<int> triangles;
    float reach = 0;
    for (int side = 0; side < sides; ++side)
        for (int i = 0; i < size; ++i) {
            const double angle = 2 * std::numbers::pi * side / sides;
            const auto [radius, height] = profile[i];
            points.insert(points.end(), {radius * static_cast<float>(std::cos(angle)),
                                         radius * static_cast<float>(std::sin(angle)), height});
            // Wraps both numbers and gives the place of the first float. With 12 sides of 4 points
            // (12, 4) leads back to 0, and (1, 0) leads to 3 * 4 = 12. Without the wrapping the
            // last side would name points past the end.
            const auto getPlace = [=](int side, int i) { return 3 * (side % sides * size + i % size); };
            const int here = getPlace(side, i), next = getPlace(side + 1, i), above = getPlace(side + 1, i + 1);
            // Each four-sided piece is split along the diagonal from here to above. Both triangles
            // keep the same sense of turning, and all pieces do, so the outside stays the outside.
            triangles.insert(triangles.end(), {here, next, above, here, above, getPlace(side, i + 1)});
            // The farthest point from the origin gives the radius of the bounding sphere, which is
            // laid about the origin wherever the body has its middle.
            reach = std::max(reach, std::hypot(radius, height));
        }
    QRTGraphicAttributeSet solid;
    solid.SetType(QRTGraphicAttributeSet::SolidType);
    auto* const body = new QRT3DCustomRep(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()),
                                                          normals.data(), static_cast<int>(normals.size()),
                                                          triangles.data(), static_cast<int>(triangles.size() / 3),
                                                          nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
                                          solid);
    body->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, reach, 0));
    return body;
}

/// `isSmooth`: its normals are those of the round walls.
static QRT3DRep* MakeTube(int sides, float inner, float outer, float bottom, float top, bool isSmooth = false)
{
    // Four points make the ring's profile: inside and outside below, then outside and inside
    // above. The signs -1, 1, 1, -1 follow that order, so that normals of the bore look to the
    // axis and those of the outer wall away from it. There is one for each point, or a single one
    // for the whole body if it isn't to be smooth.
    std::vector<float> normals;
    for (int side = 0; isSmooth && side < sides; ++side)
        for (const float outwards : {-1.f, 1.f, 1.f, -1.f}) {
            const double angle = 2 * std::numbers::pi * side / sides;
            normals.insert(normals.end(), {outwards * static_cast<float>(std::cos(angle)),
                                           outwards * static_cast<float>(std::sin(angle)), 0});
        }
    return MakeTurned({{inner, bottom}, {outer, bottom}, {outer, top}, {inner, top}}, sides,
                      isSmooth ? normals : std::vector<float>{0, 0, 1});
}

/// A shaft with more sides stands out before them nearly as far as a thin washer, which hides them, or farther.
TEST_F(HiddenLinePictures, ShowTheRimsOfHolesAroundShaftsByDepth)
{
    // The plate's hole has 12 sides, the middles of which are 5 * cos(15°) = 4.83 from the axis.
    // The shaft has 48 sides and stays at 4.99 or more, so it stands out through them by 0.16. The
    // rim of the hole is thus behind the shaft's wall, though one expects to see it.
    constexpr float Radius = 5;
    constexpr int Sides = 12;
    QRT3DRep* const plate = MakeTube(Sides, Radius, 7, -1, 0);
    const struct
    {
        const char* what;
        QRT3DRep* rep;
        bool showsRim;
    } cases[] = {{"a shaft", MakeTube(48, 1, Radius, -2, 2), true}, {"a washer", MakeTube(48, 1, 6, 0, 0.2f), false}};
    // The washer lies on the plate and reaches to 6, so it covers the hole in truth. A remedy that
    // simply let lines through would show the rim under it too, and this case would fail.
    view.RemoveRep(box);
    view.AddRep(plate);
    for (const auto& [what, rep, showsRim] : cases) {
        view.AddRep(rep);
        // From a low, a middle and a steep place, in both projections, with hard and with smooth
        // lines. Origin and sight are opposite each other, so the view looks at the origin in all
        // of them.
        for (const float height : {20.f, 40.f, 70.f})
            for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
                for (const int isSmooth : {0, 1}) {
                    view.SetProjectionType(projection);
                    view.SetOrigin({20, -25, height});
                    view.SetSightDirection({-20, 25, -height});
                    support->SetAntiAliasingMode(isSmooth);
                    Draw(Shading | Edges | Outlines | HidingFaces);
                    // The middles of sides -3, -2 and -1 are at -75, -45 and -15 degrees, which is
                    // the side of the eye at (20, -25). The point is in the middle of a side,
                    // where the shaft stands out farthest before it.
                    for (const int side : {-3, -2, -1}) { // towards the eye
                        const double angle = 2 * std::numbers::pi * (side + 0.5) / Sides,
                                     away = Radius * std::cos(std::numbers::pi / Sides);
                        EXPECT_EQ(HasInk({static_cast<float>(away * std::cos(angle)),
                                          static_cast<float>(away * std::sin(angle)), 0}),
                                  showsRim)
                            << what << side << ' ' << height << projection << isSmooth;
                    }
                }
        view.RemoveRep(rep);
        rep->Destroy();
    }
    view.RemoveRep(plate);
    plate->Destroy();
    view.AddRep(box);
}

// Takes the face out of a rep that MakeTurned has made and puts it into a body, which ends its
// lines in another way. The casts are unchecked, so the tube has to be a custom rep whose first
// primitive is a face.
static QRTSurfacicRep* MakeBodyOfTube(QRT3DRep* tube)
{
    auto* const face = static_cast<QRT3DFaceGP*>(static_cast<QRT3DCustomRep*>(tube)->GetGP(0));
    // A second reference for the body, taken before the tube is destroyed, which would otherwise
    // end the face with it. The tube is gone after the call, and the body is the caller's.
    face->AddRef();
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
    body->SetBoundingElement(tube->GetBoundingElement());
    tube->Destroy();
    return body;
}

/// Of a colour of its own.
static QRT3DRep* MakeGlass(QRT3DRep* tube)
{
    // Consumes the tube as MakeBodyOfTube does. The colour, the transparency and their inheritance
    // are set on the rep, above the solid look that its face keeps.
    QRTSurfacicRep* const glass = MakeBodyOfTube(tube);
    glass->SetColor(QRTGraphicAttributeSet::DirectColor);
    glass->SetColorRGBA(0, 0, 255, 90);
    glass->SetTransparentMode(1);
    glass->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
    return glass;
}

/// Where the shaft stands out before them its face would cover them.
TEST_F(HiddenLinePictures, ShowTheRimsOfHolesAroundShadedShafts)
{
    // The same plate and shaft as by depth, but with shaded faces, which can paint over a line
    // instead of just hiding it. Both parts get the common edge look, whose colour is then looked
    // for.
    constexpr float Radius = 5;
    constexpr int Sides = 12;
    constexpr unsigned ColourOfLines = 0x1428A0;
    QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(Sides, Radius, 7, -1, 0)),
                                     MakeBodyOfTube(MakeTube(48, 1, Radius, -2, 2))};
    for (QRTSurfacicRep* const part : parts)
        part->SetGeomEdgesAttribut(Boxes::edgeLook);
    ShowInsteadOfBox(parts);
    // Without lighting faces keep their plain colour, so no shade of theirs can come near the
    // colour of the lines by chance.
    support->DisableLighting(1);
    for (const float height : {20.f, 40.f}) {
        view.SetOrigin({20, -25, height});
        view.SetSightDirection({-20, 25, -height});
        Draw(Shading | Edges | Outlines);
        // Places at a quarter, a half and three quarters of a side, given in sides, so that not
        // just the middles are looked at.
        for (const float side : {-2.75f, -2.5f, -2.25f, -1.75f, -1.5f, -1.25f}) { // towards the eye
            const float step = 2 * std::numbers::pi_v<float> / Sides, angle = side * step;
            // The distance of the straight side from the axis in this direction. For -2.75 the
            // middle of the side is at -2.5, which is 7.5 degrees away: 5 * cos(15°) / cos(7.5°) =
            // 4.87. In the middle of a side it is 4.83 and at its corners 5. With the radius
            // itself the point would miss the line.
            const float away = Radius * std::cos(step / 2) / std::cos(angle - (std::floor(side) + 0.5f) * step);
            const std::vector<unsigned> colours = GetColors({away * std::cos(angle), away * std::sin(angle), 0});
            EXPECT_TRUE(std::ranges::count(colours, ColourOfLines)) << side << ' ' << height;
        }
    }
    BringBoxBack(parts);
}

// The hole is 2.05 wide and the shaft 2, so the rim is a narrow gap away from the wall. Outlines
// alone are drawn, without edges. Nineteen quarters of the near side and more are looked at: steps
// of 3.75 degrees, from -75 to -3.75.
TEST_F(HiddenLinePictures, ShowTheOutlinesOfRimsRoundShadedShafts)
{
    constexpr float Radius = 2;
    constexpr int Sides = 96;
    QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(Sides, 1.025f * Radius, 3.6f, -0.6f, 0)),
                                     MakeBodyOfTube(MakeTube(Sides, 0.1f, Radius, -1, 2))};
    ShowInsteadOfBox(parts);
    view.SetOrigin({20, -25, 40});
    view.SetSightDirection({-20, 25, -40});
    Draw(Shading | Outlines);
    for (int side = -20; side < 0; ++side) { // towards the eye
        const double angle = 2 * std::numbers::pi * side / Sides;
        const std::vector<unsigned> colours = GetColors({1.025f * Radius * static_cast<float>(std::cos(angle)),
                                                         1.025f * Radius * static_cast<float>(std::sin(angle)), 0});
        // A line that runs through a square of three by three pixels covers at least three of
        // them. Fewer mean that the line has a gap here or is covered in part.
        EXPECT_GE(std::ranges::count(colours, 0u), 3) << side; // of three by three pixels
    }
    BringBoxBack(parts);
}

/// The lower one has more sides, and stands out before the chords of the upper one.
TEST_F(HiddenLinePictures, ShowTheJointOfTwoShadedDiscs)
{
    // The upper disc has 36 sides, whose middles are 7.97 from the axis, and the lower one has 48,
    // which stay at 7.98 or more. So the lower one stands out a little, and the joint at z = 0 is
    // the border of both.
    constexpr float Radius = 8;
    constexpr int Sides = 36;
    QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(48, 1, Radius, -3, 0)),
                                     MakeBodyOfTube(MakeTube(Sides, 1, Radius, 0, 3))};
    ShowInsteadOfBox(parts);
    view.SetOrigin({0, -25, 10});
    view.SetSightDirection({0, 25, -10});
    Draw(Shading | Outlines);
    // A side has 10 degrees, so this goes from -130 to -50 degrees in steps of an eighth of a
    // side: 64 places on the half that faces the eye.
    for (float side = -13; side < -5; side += 0.125f) { // towards the eye
        const float step = 2 * std::numbers::pi_v<float> / Sides, angle = side * step;
        // As the joint is looked for on the upper disc, the place is taken on its straight sides:
        // nearest to the axis in the middle of each, and at the full radius at its corners.
        const float away = Radius * std::cos(step / 2) / std::cos(angle - (std::floor(side) + 0.5f) * step);
        const std::vector<unsigned> colours = GetColors({away * std::cos(angle), away * std::sin(angle), 0});
        EXPECT_GE(std::ranges::count(colours, 0u), 3) << side; // of three by three pixels
    }
    BringBoxBack(parts);
}

/// Where one looks flat over them the outer side of the wall covers a part of the pixels on its inner rim.
TEST_F(HiddenLinePictures, ShowTheWholeRimsOfThinShadedWalls)
{
    // The wall is 0.1 thick. held is the radius of a second body in its middle: a thin rod that
    // leaves the opening free, or one that fills it. With four sides the tube is a square frame
    // whose bars are flat.
    constexpr float Inner = 8, Wall = 0.1f;
    const struct
    {
        const char* what;
        int sides;
        float held; // the radius of what fills it
    } cases[] = {{"a tin", 48, 0.1f}, {"a hoop", 48, Inner}, {"a frame of flat bars", 4, 0.1f}};
    for (const auto& [what, sides, held] : cases) {
        QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(sides, Inner, Inner + Wall, -3, 0)),
                                         MakeBodyOfTube(MakeTube(sides, 0.05f, held, -5, 5))};
        // The look is plain black and belongs to both bodies, so that the black pixels counted
        // below are lines of either.
        for (QRTSurfacicRep* const part : parts) // else all sharp edges show, wherever one looks from
            part->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0));
        ShowInsteadOfBox(parts);
        // Both heights are low against the distance of 25, so one looks flat over the wall and its
        // rim is a narrow strip.
        for (const float height : {3.f, 5.f}) {
            view.SetOrigin({3, -25, height});
            view.SetSightDirection({-3, 25, -height});
            Draw(Shading | Outlines);
            // The angle of one side, which depends on the case: 7.5 degrees for the round ones and
            // 90 for the frame. The formula for the distance below works for both.
            const float step = 2 * std::numbers::pi_v<float> / static_cast<float>(sides);
            int gaps = 0;
            for (float angle = -2.2f; angle < -1; angle += 0.02f) { // towards the eye
                const float away =
                    Inner * std::cos(step / 2) / std::cos(angle - (std::floor(angle / step) + 0.5f) * step);
                // A place counts as a gap if fewer than three of its nine pixels are black. Two of
                // the sixty places may be gaps, since a line can pass the square near one of its
                // corners.
                gaps += std::ranges::count(GetColors({away * std::cos(angle), away * std::sin(angle), 0}), 0u) < 3;
            }
            EXPECT_LE(gaps, 2) << what << ", " << height; // of sixty
        }
        BringBoxBack(parts);
    }
}

/// Above the joint the far wall of the opening is narrower than a pixel.
TEST_F(HiddenLinePictures, ShowTheJointInTheOpeningOfTwoShadedPlates)
{
    // Two plates with the same hole lie on each other, the upper one just 0.05 or 0.1 thick.
    // Looking down into the opening one sees the joint on the far wall, close below the upper rim.
    constexpr float Inner = 6, Step = 2 * std::numbers::pi_v<float> / 48;
    for (const float thickness : {0.05f, 0.1f}) {
        QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(48, Inner, 9, -3, 0)),
                                         MakeBodyOfTube(MakeTube(48, Inner, 9, 0, thickness))};
        for (QRTSurfacicRep* const part : parts)
            part->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0));
        ShowInsteadOfBox(parts);
        for (const float height : {25.f, 50.f}) {
            view.SetOrigin({3, -25, height});
            view.SetSightDirection({-3, 25, -height});
            Draw(Shading | Outlines);
            int gaps = 0;
            // From 1 to 2.2 radians, which is around the y axis on the side away from the eye. The
            // near half of the joint is hidden by the plates themselves.
            for (float angle = 1; angle < 2.2f; angle += 0.02f) { // away from the eye
                const float away =
                    Inner * std::cos(Step / 2) / std::cos(angle - (std::floor(angle / Step) + 0.5f) * Step);
                // Two black pixels are enough here, as the rim above the joint may take a part of
                // the square.
                gaps += std::ranges::count(GetColors({away * std::cos(angle), away * std::sin(angle), 0}), 0u) < 2;
            }
            EXPECT_LE(gaps, 2) << thickness << ", " << height; // of sixty
        }
        BringBoxBack(parts);
    }
}

/// Half of the pixels on its inner edge show the rim itself.
TEST_F(HiddenLinePictures, ShowTheWholeInnerRimsOfOpenBoxesWithoutEdges)
{
    // The body has no edge look, and the mode fills no faces, so what is seen of the inner rim are
    // outlines and the lines of its creases. They have to be whole in both projections and from
    // three heights.
    constexpr float Inner = 5, Step = 2 * std::numbers::pi_v<float> / 48;
    QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(48, Inner, 7, -3, 0))};
    ShowInsteadOfBox(parts);
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const float height : {8.f, 15.f, 30.f}) {
            view.SetProjectionType(projection);
            view.SetOrigin({3, -25, height});
            view.SetSightDirection({-3, 25, -height});
            Draw(HidingFaces);
            int gaps = 0;
            for (float angle = -2.2f; angle < -1; angle += 0.02f) { // towards the eye
                const float away =
                    Inner * std::cos(Step / 2) / std::cos(angle - (std::floor(angle / Step) + 0.5f) * Step);
                const auto colours = GetColors({away * std::cos(angle), away * std::sin(angle), 0});
                // Looked for just in the middle column of the square. The near rim runs across the
                // picture, so every column it passes has to contain a pixel of it, directly at the
                // place or next to it.
                gaps += colours[1] == White && colours[4] == White && colours[7] == White; // in this column
            }
            EXPECT_EQ(gaps, 0) << projection << ", " << height;
        }
    BringBoxBack(parts);
}

/// Behind the joint the far board has a lower edge, which the near one covers.
TEST_F(HiddenLinePictures, ShowTheJointOfThinShadedBoardsAsOneLine)
{
    // Tubes with four sides are squares whose corners lie on the axes: an inner board, and a frame
    // around it with a gap of 0.01. So a joint runs along the lines |x| + |y| = 6.
    constexpr float Inner = 6, Gap = 0.01f;
    for (const float thickness : {0.05f, 0.1f, 0.2f}) {
        QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(4, 0.05f, Inner, -thickness, 0)),
                                         MakeBodyOfTube(MakeTube(4, Inner + Gap, 9, -thickness, 0))};
        for (QRTSurfacicRep* const part : parts)
            part->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0));
        ShowInsteadOfBox(parts);
        for (const float height : {5.f, 8.f, 12.f}) {
            view.SetOrigin({3, -25, height});
            view.SetSightDirection({-3, 25, -height});
            Draw(Shading | Outlines);
            int wide = 0, gaps = 0;
            for (float along = 0.1f; along < 0.9f; along += 0.01f) { // on the two sides towards the eye
                for (const float side : {-1.f, 1.f}) {
                    // For along = 0.5 the point is (±3, -3), the middle of a near side. The share
                    // along goes to x and the rest to y, so the sum stays 6 and the point stays on
                    // the joint.
                    const auto dark =
                        std::ranges::count(GetColors({side * Inner * along, -Inner * (1 - along), 0}), 0u);
                    // More than four black pixels of nine mean that a second line lies beside the
                    // joint, such as the lower edge of the far board; fewer than two mean that the
                    // joint itself is missing.
                    wide += dark > 4;
                    gaps += dark < 2;
                }
            }
            EXPECT_EQ(wide, 0) << thickness << ", " << height;
            EXPECT_EQ(gaps, 0) << thickness << ", " << height;
        }
        BringBoxBack(parts);
    }
}

TEST_F(HiddenLinePictures, HideTheRimOfAThinTubeInAThinShadedSleeve)
{
    constexpr float Radius = 8;
    QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(48, Radius - 0.2f, Radius, -1, 1)),
                                     MakeBodyOfTube(MakeTube(48, Radius, Radius + 0.1f, -3, 3))};
    for (QRTSurfacicRep* const part : parts)
        part->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0));
    ShowInsteadOfBox(parts);
    view.SetOrigin({3, -25, 30});
    view.SetSightDirection({-3, 25, -30});
    Draw(Shading | Outlines);
    int seen = 0;
    // The near half again, at the height of the lower rim. No single black pixel is allowed, as
    // nothing else has a line near there.
    for (float angle = -2.2f; angle < -1; angle += 0.02f) // towards the eye
        seen += std::ranges::count(GetColors({Radius * std::cos(angle), Radius * std::sin(angle), -1}), 0u) > 0;
    EXPECT_EQ(seen, 0);
    BringBoxBack(parts);
}

/// One looks along the rim, where the wall of the hole is seen almost from its edge.
TEST_F(HiddenLinePictures, HideTheRimOfAHoleBehindAShadedBoxThatStandsOnIt)
{
    // With 18 sides of 20 degrees the middle of the fifth is at 90 degrees, so that side is
    // parallel to x. It lies at y = 5 * cos(10°) = 4.92.
    constexpr float Radius = 5;
    constexpr int Sides = 18; // one of them runs along x
    QRTSurfacicRep* const tube = MakeBodyOfTube(MakeTube(Sides, Radius, 8, -3, 0));
    tube->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0));
    // The box stands on the tube and covers x from 0 to 3 and y from 3 to 7. The view comes from
    // negative x, so the side of the hole goes on right under the box.
    QRT3DRep* const parts[] = {tube, new QRT3DCuboidRep({0, Radius - 2, 0}, {3, 0, 0}, {0, 4, 0}, {0, 0, 4}, 1)};
    ShowInsteadOfBox(parts);
    view.SetOrigin({-25, 0, 25});
    view.SetSightDirection({25, -0.5f, -25});
    Draw(Shading | Edges | Outlines);
    const float away = Radius * std::cos(std::numbers::pi_v<float> / Sides);
    // The places lie between 0.4 and 0.7 in x, within the box's foot, and must be free of black
    // although the hole's edge has no other cover.
    for (const float behind : {0.4f, 0.5f, 0.6f, 0.7f})
        EXPECT_EQ(std::ranges::count(GetColors({behind, away, 0}), 0u), 0) << behind;
    BringBoxBack(parts);
}

/// Rounding tells whether one sees its top, and may tell it otherwise at the far end.
TEST_F(HiddenLinePictures, HideABeamInTheHeightOfTheEyeBehindAPlate)
{
    // The beam is 150 long and its top lies at 2. The box it is made from reaches 5, 3 and 2,
    // which the factors turn into 2, 75 and 2. The plate stands at its near end, from -81 to -80,
    // and is higher and wider than the beam.
    constexpr float Half = 75, Top = 2, Before = -Half - 6;
    QRT3DRep* const beam = Boxes::MakePackedBoxOf({0.4f, Half / 3, Top / 2});
    beam->SetBoundingElement(QRT3DBoundingSphere({}, 1.1f * Half, 0));
    QRT3DRep* const parts[] = {new QRT3DCuboidRep({-4, Before, Top - 4}, {8, 0, 0}, {0, 1, 0}, {0, 0, 8}, 1), beam};
    ShowInsteadOfBox(parts);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetSightDirection({0, 1, 0});
    // The eye is between 0.0005 and 0.0015 above the top, so the top is seen as a line at best.
    // Over such a length the two ends may give different answers to the question which side of it
    // one is on.
    for (const float above : {0.0005f, 0.001f, 0.0015f}) {
        view.SetOrigin({0, -Half - 20, Top + above});
        Draw(HidingFaces | Outlines);
        // The point lies on the front of the plate, at the height where the beam's top edge would
        // come through it.
        for (const float x : {-1.f, 1.f})
            EXPECT_FALSE(HasInk({x, Before, Top})) << above;
    }
    BringBoxBack(parts);
}

// Through glass the inner wall is seen as well, and its outline must not be taken for a hidden
// one. Both vessels have an inner radius of 3, but one has a floor and stands on something, while
// the other is open with a wall behind it.
TEST_F(HiddenLinePictures, ShowTheOutlineOfTheInnerWallOfAGlass)
{
    constexpr float Inner = 3;
    // Each case is a pair of the glass and what is beside it, which are shown and ended together.
    // The floor of the first glass lies between -5 and -4, below the lowest place that is looked
    // at.
    QRT3DRep* const cases[][2] = {
        {MakeGlass(MakeTurned({{0.1f, -5}, {4, -5}, {4, 5}, {Inner, 5}, {Inner, -4}, {0.1f, -4}}, 48, {0, 0, 1})),
         MakeBodyOfTube(MakeTube(48, 0.1f, 20, -6, -5.1f))}, // it stands on a table
        {MakeGlass(MakeTube(48, Inner, 4, -5, 5)),
         new QRT3DCuboidRep({-10, 5, -10}, {20, 0, 0}, {0, 1, 0}, {0, 0, 20}, 1)}}; // a tube before a wall
    for (const auto& parts : cases) {
        ShowInsteadOfBox(parts);
        for (const float height : {0.f, 8.f, 20.f}) {
            view.SetOrigin({0, -25, height});
            view.SetSightDirection({0, 25, -height});
            Draw(Shading | Outlines);
            for (const float z : {-3.f, -1.f, 2.f})
                for (const float side : {-1.f, 1.f})
                    EXPECT_GE(std::ranges::count(GetColors({side * Inner, 0, z}), 0u), 3)
                        << &parts - cases << ' ' << side << ' ' << z << ' ' << height;
        }
        BringBoxBack(parts);
    }
}

// The tube is a few pixels wide and its bore is nearly as wide. The inner outline would fall
// beside the outer one and make it thicker or double. A radius of 3.4 pixels has to give two
// lines, and one of 0.6 has to give a single one.
TEST_F(HiddenLinePictures, ShowNoInnerWallBesideTheOutlineOfANarrowTube)
{
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetOrigin({0, -25, 12});
    view.SetSightDirection({0, 25, -12});
    // The up direction is tilted a little, so that the sides of the tube cross the columns of the
    // picture slowly and fall on different parts of a pixel from row to row.
    view.SetUpDirection({0.05f, 0, 1});
    const struct
    {
        float radius; // in pixels
        int lines;
    } cases[] = {{3.4f, 2}, {0.6f, 1}};
    for (const auto& [radius, lines] : cases)
        for (const float wall : {0.08f, 0.12f, 0.3f}) {
            const float outer = radius * GetPixelSize();
            QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(24, outer * (1 - wall), outer, -8, 8, true))};
            ShowInsteadOfBox(parts);
            Draw(HidingFaces);
            // The middle half of the rows, away from the ends of the tube, which have lines of
            // their own. The number has to be exact in each, so neither gaps nor doubled lines
            // pass.
            for (unsigned y = Size / 4; y < 3 * Size / 4; ++y) {
                int ink = 0;
                for (unsigned x = 0; x < Size; ++x)
                    ink += GetColor(x, y) != White;
                EXPECT_EQ(ink, lines) << radius << ' ' << wall << ' ' << y;
            }
            BringBoxBack(parts);
        }
}

/// Two wide lines would make a black bar of it.
TEST_F(HiddenLinePictures, ShowThinRodsInTheirColourBetweenThinOutlines)
{
    // At a radius of 3.6 pixels there are four black pixels in a row, two for each side. The two
    // thinner rods get two, so that a pixel in the colour of the rod can remain between the lines.
    const struct
    {
        float radius; // in pixels
        int lines;    // black pixels of a row
    } cases[] = {{3.6f, 4}, {1.7f, 2}, {0.8f, 2}};
    view.SetOrigin({0, -25, 0});
    view.SetSightDirection({0, 25, 0});
    view.SetUpDirection({0.05f, 0, 1});
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const auto& [radius, lines] : cases) {
            view.SetProjectionType(projection);
            QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(24, 0, radius * GetPixelSize(), -8, 8, true))};
            ShowInsteadOfBox(parts);
            Draw(Shading | Edges | Outlines);
            for (unsigned y = Size / 4; y < 3 * Size / 4; ++y) {
                int black = 0, coloured = 0;
                for (unsigned x = 0; x < Size; ++x) {
                    // Three kinds are told apart: black for lines, white for the ground, and the
                    // rest for the rod itself. A row in which a line merges with the other one has
                    // no such rest.
                    black += GetColor(x, y) == 0;
                    coloured += GetColor(x, y) != 0 && GetColor(x, y) != White;
                }
                EXPECT_EQ(black, lines) << projection << ' ' << radius << ' ' << y;
                EXPECT_GE(coloured, 1) << projection << ' ' << radius << ' ' << y;
            }
            BringBoxBack(parts);
        }
}

/// It is the outline across the wire that shows where that bends.
TEST_F(HiddenLinePictures, ShowThinOutlinesAllAlongABentWire)
{
    // The profile is a circle of 1.7 pixels round a point 6 from the axis, so turning it gives a
    // ring of wire. It is coarse on purpose, with 24 sides in both directions.
    constexpr int Sides = 24;
    constexpr float Radius = 6, OfWire = 1.7f; // pixels
    Profile wire;
    for (int side = 0; side < Sides; ++side) {
        const double angle = 2 * std::numbers::pi * side / Sides;
        wire.push_back({Radius + OfWire * GetPixelSize() * static_cast<float>(std::cos(angle)),
                        OfWire * GetPixelSize() * static_cast<float>(std::sin(angle))});
    }
    QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTurned(wire, Sides, {0, 0, 1}))};
    ShowInsteadOfBox(parts);
    for (const float height : {10.f, 25.f, 60.f}) {
        view.SetOrigin({0, -25, height});
        view.SetSightDirection({0, 25, -height});
        Draw(Shading | Edges | Outlines);
        // A square of two by two black pixels can't occur in a line that is one pixel wide and
        // runs at an even slant. The loops begin at 1, as each pixel is compared with the one to
        // the left and the one in the row before.
        int wide = 0;
        for (unsigned y = 1; y < Size; ++y)
            for (unsigned x = 1; x < Size; ++x)
                wide += GetColor(x, y) == 0 && GetColor(x - 1, y) == 0 && GetColor(x, y - 1) == 0 &&
                        GetColor(x - 1, y - 1) == 0;
        EXPECT_EQ(wide, 0) << height;
    }
    BringBoxBack(parts);
}

/// Lines that don't show may run from before the eye to behind it.
TEST_F(HiddenLinePictures, ShowSmoothOutlinesWhereHardOnesLieWithinABall)
{
    // A ball of radius 10 with the eye inside it, at (1, 5, 0.7). So some outlines that the card
    // is given have one end before the eye and one behind it. Smooth lines are drawn as areas, and
    // such an end could throw them across the picture.
    constexpr int Sides = 72, Steps = 24, Reach = 2;
    constexpr float Radius = 10;
    Profile half;
    std::vector<float> normals;
    // The profile is a half circle from the lower pole to the upper one, and it is gathered in the
    // first round alone. The normals are wanted for each point of each side, in the order in which
    // MakeTurned makes the points.
    for (int side = 0; side < Sides; ++side)
        for (int step = 0; step <= Steps; ++step) {
            const double height = std::numbers::pi * step / Steps, angle = 2 * std::numbers::pi * side / Sides;
            const auto out = static_cast<float>(std::sin(height)), up = static_cast<float>(-std::cos(height));
            if (side == 0)
                half.push_back({step % Steps == 0 ? 0 : Radius * out, Radius * up});
            normals.insert(normals.end(),
                           {out * static_cast<float>(std::cos(angle)), out * static_cast<float>(std::sin(angle)), up});
        }
    QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTurned(half, Sides, normals))};
    ShowInsteadOfBox(parts);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(30);
    for (const float tilt : {0.1f, 0.5f, 2.f}) {
        view.Set({1, 5, 0.7f}, {1, -tilt, 0.1f}, {0, 0, 1});
        support->SetAntiAliasingMode(0);
        Draw(HidingFaces | Outlines);
        // The picture with hard lines comes first and serves as a map. Each inked pixel marks the
        // five by five pixels around it, row by row, so a smooth line may lie up to two pixels
        // aside and still count as the same.
        std::vector<char> isNearHardOne(Size * Size);
        for (unsigned y = Reach; y < Size - Reach; ++y)
            for (unsigned x = Reach; x < Size - Reach; ++x)
                for (unsigned i = 0; i <= 2 * Reach && GetColor(x, y) != White; ++i)
                    std::fill_n(&isNearHardOne[(y + i - Reach) * Size + x - Reach], 2 * Reach + 1, 1);
        support->SetAntiAliasingMode(1);
        Draw(HidingFaces | Outlines);
        int stray = 0;
        // The outer border of four pixels is left out, twice the reach, since the marks near the
        // border are incomplete: hard pixels were looked for from the third row and column on.
        for (unsigned y = 2 * Reach; y < Size - 2 * Reach; ++y)
            for (unsigned x = 2 * Reach; x < Size - 2 * Reach; ++x)
                stray += GetColor(x, y) != White && !isNearHardOne[y * Size + x];
        EXPECT_EQ(stray, 0) << tilt;
    }
    BringBoxBack(parts);
}

/// Such bodies are visited in each frame, and one sees the shaft on both sides of the rim.
TEST_F(HiddenLinePictures, ShowTheRimsOfHolesInGlassThatHasAColourOfItsOwn)
{
    // The plate with the hole is glass of its own colour, and the shaft is an ordinary part. The
    // rim runs before the shaft on one side and beside it on the other, and both projections have
    // to show it.
    constexpr float Radius = 5;
    constexpr int Sides = 12;
    QRT3DRep* const parts[] = {MakeGlass(MakeTube(Sides, Radius, 7, -1, 0)), MakeTube(48, 1, Radius, -2, 2)};
    ShowInsteadOfBox(parts);
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        Draw(HidingFaces);
        // Again the middles of the three near sides at a distance of 4.83, where the shaft with
        // its many sides stands out before the hole.
        for (const int side : {-3, -2, -1}) { // towards the eye
            const double angle = 2 * std::numbers::pi * (side + 0.5) / Sides,
                         away = Radius * std::cos(std::numbers::pi / Sides);
            EXPECT_TRUE(
                HasInk({static_cast<float>(away * std::cos(angle)), static_cast<float>(away * std::sin(angle)), 0}))
                << projection << side;
        }
    }
    BringBoxBack(parts);
}

/// The wall of the hole is seen from its edge, however its normals are rounded.
TEST_F(HiddenLinePictures, HideTheRimsOfHolesUnderWashersThatAreSeenSquarely)
{
    // The plate lies below z = 0 and the washer, which reaches to 6, above it. The eye looks
    // straight down the axis, so the washer hides the hole, and the wall of the hole is parallel
    // to the sight.
    constexpr float Radius = 5;
    constexpr int Sides = 12;
    QRT3DRep* const parts[] = {MakeTube(Sides, Radius, 7, -1, 0), MakeTube(48, 1, 6, 0, 0.2f)};
    auto* const group = new QRT3DBagRep;
    for (QRT3DRep* const part : parts)
        group->AddChild(*part);
    view.RemoveRep(box);
    view.AddRep(group);
    for (const float turn : {0.3f, 0.7f, 1.1f, 1.9f}) {
        // The group is turned and the view is turned with it: its place, its sight and its up
        // direction go through the same matrix. So the picture would be the same in exact
        // arithmetic, and only the rounding differs between the four turns.
        const QRT4x4Matrix place(QRTMathVectorf(turn, 0.5f, 0.2f), QRTMathPointf());
        group->SetMatrix(place);
        view.Set(place * QRTMathPointf(0, 0, 40), place * QRTMathDirectionf(0, 0, -1),
                 place * QRTMathDirectionf(0, 1, 0));
        Draw(Shading | Edges | Outlines | HidingFaces);
        // A point on the outer border of the washer, which must be seen. It shows that the group
        // is in the picture, before the twelve sides of the hole are found missing.
        EXPECT_TRUE(HasInk(place * QRTMathPointf(6, 0, 0))) << turn;
        for (int side = 0; side < Sides; ++side) {
            const double angle = 2 * std::numbers::pi * (side + 0.5) / Sides,
                         away = Radius * std::cos(std::numbers::pi / Sides);
            EXPECT_FALSE(HasInk(place * QRTMathPointf(static_cast<float>(away * std::cos(angle)),
                                                      static_cast<float>(away * std::sin(angle)), 0)))
                << turn << ' ' << side;
        }
    }
    view.RemoveRep(group);
    group->Destroy();
    view.AddRep(box);
}

/// Their edges bend as those of a large round hole would, whose wall lies behind its triangles.
TEST_F(HiddenLinePictures, HideLongBentBarsBehindAPlateCloseBeforeThem)
{
    using Path = std::vector<std::array<float, 2>>; // x and z
    // The plate covers x from -1 to 3 and lies between y = -1.5 and -1.4. The bars begin at y =
    // -1, so they pass 0.4 behind it.
    auto* const plate = new QRT3DCuboidRep({-1, -1.5f, -3}, {4, 0, 0}, {0, 0.1f, 0}, {0, 0, 6}, 1);
    view.RemoveRep(box);
    view.AddRep(plate);
    view.SetOrigin({24, -76, 20});
    view.SetSightDirection({-24, 76, -20});
    // Each path is a row of places for a square section. The long slanting pieces make the bars
    // bend at an angle, and the triangles of a piece are up to two hundred units long.
    for (const Path& path : {Path{{-203, -100}, {-3, 0}, {137, 0}}, Path{{-303, -100}, {-203, -100}, {-3, 0}, {137, 0}},
                             Path{{-200, -60}, {-60, 0}, {60, 0}, {200, -60}}}) {
        std::vector<float> points;
        std::vector<int> triangles;
        for (const auto& [x, z] : path) {
            // ring is the place of the section's first float. A section has four corners of three
            // floats, so the one before lies 12 lower. The first section has none before it, hence
            // ring > 0; the ends stay open.
            const int ring = static_cast<int>(points.size());
            points.insert(points.end(), {x, -1, z - 1, x, 1, z - 1, x, 1, z + 1, x, -1, z + 1});
            for (int side = 0; side < 4 && ring > 0; ++side) {
                const int here = ring + 3 * side, next = ring + 3 * ((side + 1) % 4);
                triangles.insert(triangles.end(), {here - 12, next, here, here - 12, next - 12, next});
            }
        }
        const float normal[] = {0, 0, 1};
        // The primitive gets one normal for all points, and the sphere is large enough for the
        // farthest bend: (-303, -100) is 319 from the origin.
        auto* const bar = new QRT3DCustomRep(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3,
                                                             triangles.data(), static_cast<int>(triangles.size() / 3),
                                                             nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
                                             Boxes::faceLook);
        bar->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 330, 0));
        view.AddRep(bar);
        Draw(HidingFaces);
        // At x = 4.5 the lower front edge of the bar has left the plate and must be seen. From 0
        // to 1.5 it is behind the plate, also as seen from the side from which this view looks.
        EXPECT_TRUE(HasInk({4.5f, -1, -1})) << path[0][0];
        for (const float x : {0.f, 0.5f, 1.f, 1.5f})
            EXPECT_FALSE(HasInk({x, -1, -1})) << path[0][0] << ' ' << x;
        view.RemoveRep(bar);
        bar->Destroy();
    }
    view.RemoveRep(plate);
    plate->Destroy();
    view.AddRep(box);
}

// The same box and the same line hang in three bags, which give them three colours. A drawing kept
// for the shared rep must not keep the colour of the bag in which it was seen first.
TEST_F(HiddenLinePictures, ShowEachPartInItsOwnColour)
{
    const unsigned colours[] = {0xFF0000, 0x00C800, 0x1E40FF};
    constexpr float Scale = 0.3f;
    std::vector<QRT3DBagRep*> parts;
    const float ends[] = {-4, -3, 4, 4, -3, 4};
    QRTGraphicAttributeSet black;
    black.SetType(QRTGraphicAttributeSet::LineType);
    auto* const line = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Segments), black);
    line->SetBoundingElement(box->GetBoundingElement());
    view.RemoveRep(box);
    for (const unsigned colour : colours) {
        auto* const part = parts.emplace_back(new QRT3DBagRep);
        part->AddChild(*box);
        part->AddChild(*line);
        part->SetColor(QRTGraphicAttributeSet::DirectColor);
        part->SetColorRGBA(static_cast<int>(colour >> 16), colour >> 8 & 0xFF, colour & 0xFF, 255);
        part->SetInheritanceMode(QRTInheritance::Colors);
        // The part is in the list already when its place is computed, so the sizes are 1, 2 and 3
        // and the middles come to -4, 0 and 4.
        part->SetMatrix(QRT4x4Matrix({Scale, 0, 0}, {0, Scale, 0}, {0, 0, Scale},
                                     {4 * static_cast<float>(parts.size()) - 8, 0, 0}));
        view.AddRep(part);
    }
    for (const int form : {int{WithoutHidden}, Shading | Edges | Outlines | HidingFaces}) // exactly, and by depth
        for (const int hidden : {0, int{HiddenEdges}}) { // dashes are drawn by another program of the card
            // Clears HiddenEdges as well, which the round before may have switched on.
            support->SetViewMode(AnyForm, 0);
            Draw(form | hidden);
            for (std::size_t i = 0; i < parts.size(); ++i)
                for (const QRTMathPointf& point : {seenEdge, QRTMathPointf(0, -3, 4)})
                    EXPECT_EQ(GetInk(*parts[i]->GetMatrix() * point), colours[i]) << i << form << hidden << point.z;
        }
    for (QRT3DBagRep* const part : parts) {
        view.RemoveRep(part);
        // Both shared reps leave each bag before that ends. The line is then destroyed once, and
        // the box goes back to the view.
        part->RemoveChild(*box);
        part->RemoveChild(*line);
        part->Destroy();
    }
    line->Destroy();
    view.AddRep(box);
}

/// Also where groups and parts lend theirs by different kinds.
TEST_F(HiddenLinesOfGroups, ShowPartsInTheColourOfTheOutermostOne)
{
    // The part is red and the group blue. Whichever kind of colour either of them lends, the
    // outermost one has to win: nine pairs of kinds in three forms.
    constexpr unsigned Blue = 0x0000FF;
    part->SetColorRGBA(255, 0, 0, 255);
    group->SetColorRGBA(0, 0, 255, 255);
    constexpr int Kinds[] = {QRTInheritance::ASMColor, QRTInheritance::Color, QRTInheritance::Colors};
    for (const int ofPart : Kinds)
        for (const int ofGroup : Kinds) {
            for (const auto& [bag, kinds] : {std::pair(part, ofPart), std::pair(group, ofGroup)}) {
                // The mode is set to 0 before the new kind, so that nothing of the former pair is
                // left over in it.
                bag->SetInheritanceMode(0);
                bag->SetInheritanceMode(kinds);
            }
            for (const int form : Forms)
                EXPECT_EQ(GetInkOfEdge(form), Blue) << ofPart << ' ' << ofGroup << ' ' << form;
        }
}

/// On its faces these are black.
TEST_F(HiddenLinesOfGroups, HaveTheColourOfSeenOnesWhereAPartIsRecoloured)
{
    part->SetColorRGBA(0, 240, 200, 255);
    part->SetInheritanceMode(QRTInheritance::ASMColor);
    for (const int form : {int{Edges}, Edges | Outlines}) {
        support->SetViewMode(AnyForm, 0);
        Draw(Shading | form);
        // The picture without hidden edges is kept pixel by pixel. After HiddenEdges is added to
        // the same mode the pixels that differ are those of the dashes. Their colours are gathered
        // in a set.
        std::vector<unsigned> without;
        for (unsigned i = 0; i < Size * Size; ++i)
            without.push_back(GetColor(i % Size, i / Size));
        Draw(HiddenEdges);
        std::set<unsigned> added;
        for (unsigned i = 0; i < Size * Size; ++i)
            if (const unsigned colour = GetColor(i % Size, i / Size); colour != without[i])
                added.insert(colour);
        // The set has to consist of black alone. An empty one would fail too, so this also says
        // that dashes were added at all.
        EXPECT_EQ(added, std::set{0u}) << form;
    }
}

/// Unless the host chose lines for them.
TEST_F(HiddenLinePictures, OutlineBodiesWithoutEdgesInTheirColour)
{
    // The look holds a colour word with the alpha in its last byte, so Red << 8 | 0xFF is opaque
    // red. Shifting the word of the edge look right by eight gives its colour in the same form as
    // the pixels have.
    constexpr unsigned Red = 0xFF0000;
    std::vector<float> points;
    std::vector<int> triangles;
    MakeSpindle(points, triangles);
    // From the numbers of points to the places of their first floats, as QRT3DFaceGP wants them.
    for (int& place : triangles)
        place *= 3;
    const float normal[] = {0, 0, 1};
    auto* const look = new QRTGraphicAttributeSet;
    look->SetType(QRTGraphicAttributeSet::SolidType);
    look->SetColor(QRTGraphicAttributeSet::DirectColor);
    look->SetColorRGBA(Red << 8 | 0xFF);
    auto* const spindle = new QRTSurfacicRep;
    spindle->AddGeomFace(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3, triangles.data(),
                                         static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                         nullptr, nullptr, 0, 5),
                         look);
    spindle->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 4, 0));
    view.RemoveRep(box);
    view.AddRep(spindle);
    // In the first round the body has no look for edges and its outline must be red as the body
    // is. The look is set at the end of that round, so the second one expects its colour.
    for (const unsigned colour : {Red, Boxes::edgeLook.GetColorWord() >> 8}) {
        for (const int form : {int{WithoutHidden}, int{HidingFaces}}) {
            support->SetViewMode(AnyForm, 0);
            Draw(form);
            EXPECT_EQ(GetInk({0, 0, 4}), colour) << form;
        }
        spindle->SetGeomEdgesAttribut(Boxes::edgeLook);
    }
    support->SetViewMode(AnyForm, 0);
    Draw(Shading | Edges | Outlines);
    EXPECT_EQ(GetInk({0, 0, 4}), Boxes::edgeLook.GetColorWord() >> 8);
    int gaps = 0;
    for (unsigned y = 1; y < Size; ++y)
        for (unsigned x = 1; x < Size; ++x)
            for (const unsigned beside : {GetColor(x - 1, y), GetColor(x, y - 1)}) {
                const unsigned outer = std::max(GetColor(x, y), beside), inner = std::min(GetColor(x, y), beside);
                gaps += outer == White && inner != White && inner != Boxes::edgeLook.GetColorWord() >> 8;
            }
    EXPECT_LE(gaps, 8) << "between the body and its thin outlines";
    view.RemoveRep(spindle);
    spindle->Destroy();
    view.AddRep(box);
}

/// A pin with a conical tip, seen along its axis: the wall under that runs along the sight.
class HiddenLinesOfAPin : public HiddenLinePictures
{
protected:
    // The view looks straight down the z axis, from above the tip. The box is just taken out and
    // isn't needed in these tests; the base class ends it.
    HiddenLinesOfAPin()
    {
        view.RemoveRep(box);
        view.SetProjectionType(QRTParallelProjection);
        view.Set({0, 0, 50}, {0, 0, -1}, {0, 1, 0});
    }
    // Every rep that Add has noted is still in the view, unless a test took it out of both. So who
    // removes one by hand has to take it from reps as well.
    ~HiddenLinesOfAPin() override
    {
        for (QRT3DRep* const rep : reps) {
            view.RemoveRep(rep);
            rep->Destroy();
        }
    }

    // Wraps a primitive in a rep, shows it and keeps it for the destructor. The primitive passes
    // to the rep, and the test doesn't touch it again.
    void Add(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look)
    {
        auto* const rep = new QRT3DCustomRep(primitive, look);
        rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6, 0));
        view.AddRep(rep);
        reps.push_back(rep);
    }
    // The triangles hold places of floats, so a corner is a multiple of three. With a single
    // normal the sides must be told from their triangles.
    void AddFace(const std::vector<float>& points, const std::vector<int>& triangles)
    {
        const float normal[] = {0, 0, 1};
        QRTGraphicAttributeSet solid;
        solid.SetType(QRTGraphicAttributeSet::SolidType);
        Add(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3, triangles.data(),
                            static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                            0, 5),
            solid);
    }
    void AddPin(float tip)
    {
        // The middle of the foot and the tip come first. Then each side has a point at the foot
        // and one at the shoulder, so low is 3 * (2 + 2 * i), which is 6 for the first side and 12
        // for the second.
        std::vector<float> points = {0, 0, Foot, 0, 0, tip};
        std::vector<int> triangles;
        for (int i = 0; i < Sides; ++i) {
            for (const float z : {Foot, Shoulder}) {
                const QRTMathPointf point = At(static_cast<float>(i), z);
                points.insert(points.end(), {point.x, point.y, point.z});
            }
            // up has two uses. As a distance it leads from a point at the foot to the one above it
            // at the shoulder, and as a place it is that of the tip, since this is the second
            // point. So the third line of triangles, which starts with up, forms the cone.
            const int low = 3 * (2 + 2 * i), next = 3 * (2 + 2 * ((i + 1) % Sides)), up = 3;
            triangles.insert(triangles.end(), {0, next, low, low, next, next + up, low, next + up, low + up, //
                                               up, low + up, next + up});
        }
        AddFace(points, triangles);
        // Brings the pin to fill the picture. It comes after the face was added, since the view
        // can frame only what it holds.
        view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1);
    }
    // side may be a fraction, and the point then lies on the circle, not on the straight side.
    // With 64 sides the two are at most 3 * (1 - cos(2.8°)) = 0.004 apart, which is far less than
    // a pixel.
    static QRTMathPointf At(float side, float z, float radius = Radius)
    {
        const float angle = 2 * std::numbers::pi_v<float> * side / Sides;
        return {radius * std::cos(angle), radius * std::sin(angle), z};
    }

    static constexpr int Sides = 64;
    static constexpr float Radius = 3, Foot = -4, Shoulder = 1;
    std::vector<QRT3DRep*> reps;
};

/// Rounded normals may turn the wall either way.
TEST_F(HiddenLinesOfAPin, OutlineItWhole)
{
    // The wall runs along the sight, so all of it falls on the outline of the shoulder. Ten places
    // on each of the 64 sides are looked at, and all 640 must be inked.
    AddPin(4);
    Draw(Shading | Edges | Outlines | HidingFaces);
    int gaps = 0;
    for (int i = 0; i < 10 * Sides; ++i)
        gaps += !HasInk(At(static_cast<float>(i) / 10, Shoulder));
    EXPECT_EQ(gaps, 0);
}

/// In the air and on a plate. The pin hides all other edges, and keeps its depths.
TEST_F(HiddenLinesOfAPin, ShowTheEdgeAtItsFootWhole)
{
    constexpr int Places = 10 * Sides;
    const unsigned blue = Boxes::edgeLook.GetColorWord() >> 8;
    // Copies the depths into a vector and frees the buffer at once, since ReadZBuffer leaves that
    // to the caller. The vectors of two pictures can then be compared.
    const auto readDepths = [this] {
        const auto depths = static_cast<float*>(support->ReadZBuffer(6));
        const std::vector<float> read(depths, depths + Size * Size);
        std::free(depths);
        return read;
    };
    AddPin(10);
    for (const bool hasPlate : {false, true}) {
        // The plate is added in the second round and stays to the end. It is a square of two
        // triangles in the plane of the foot, a little larger than the pin.
        if (hasPlate)
            AddFace({-4, -4, Foot, 4, -4, Foot, 4, 4, Foot, -4, 4, Foot}, {0, 3, 6, 0, 6, 9});
        // A circle at the foot, once 0.4 within the pin, where the pin hides it, and once exactly
        // below the outline, where it is seen beside the wall.
        for (const float radius : {Radius - 0.4f, Radius}) { // pixels are 0.06 wide
            std::vector<float> circle;
            for (int i = 0; i <= Sides; ++i) {
                const QRTMathPointf point = At(static_cast<float>(i), Foot, radius);
                circle.insert(circle.end(), {point.x, point.y, point.z});
            }
            Add(new QRT3DLineGP(circle.data(), Sides + 1, 1, QRT3DLineGP::Polyline), Boxes::edgeLook);
            support->SetViewMode(AnyForm, 0);
            Draw(Shading | Edges);
            int seen = 0;
            for (int i = 0; i < Places; ++i)
                seen += std::ranges::count(GetColors(At(static_cast<float>(i) / 10, Foot, radius)), blue) > 0;
            // In the air some pixels show the dome alone, which ends there
            EXPECT_GE(seen, radius < Radius ? 0 : hasPlate ? Places : Places * 4 / 5) << hasPlate;
            // For the inner circle both limits are 0, so nothing of it may be seen. For the outer
            // one on the plate both are 640, so it has to be whole. In the air at least 512 places
            // are asked for.
            EXPECT_LE(seen, radius < Radius ? 0 : Places) << hasPlate;
            const std::vector<float> depths = readDepths();
            Draw(HiddenEdges);
            // The two lists are compared with less_equal, the depths before standing on the left.
            // So no pixel may have come nearer when the dashes were added. If these wrote depths
            // of their own they would hide what is drawn after them.
            EXPECT_TRUE(std::ranges::equal(depths, readDepths(), std::ranges::less_equal())) << hasPlate;
            // The circle is the last rep in the list in both rounds, since the plate was added
            // before it. It is taken out of the view and of the list, so the destructor won't meet
            // it again.
            view.RemoveRep(reps.back());
            reps.back()->Destroy();
            reps.pop_back();
        }
    }
}

/// Whatever colour the part has.
TEST_F(HiddenLinesOfGroups, DimLowlightedParts)
{
    // A share of 0.75 in each channel of the colour map gives 0.75 * 255 = 191, which is 0xBF.
    constexpr unsigned Dim = 0xBFBFBF;
    support->GetColorMap()->SetColor(QRTColorEntry::UnderIntensified, 0.75f, 0.75f, 0.75f);
    part->SetColorRGBA(255, 0, 0, 255);
    // A plane at z = 50, which the parts don't touch. The view's mode for a plane then dims what
    // lies off it or leaves it out.
    const QRTMathPlane beside({0, 0, 50}, QRTMathVector(0, 0, 1));
    // Four ways in which a part may come to be dim or absent. In the last one nothing is drawn, so
    // the place on the edge has the white of the ground.
    const struct
    {
        const char* what;
        int isLowlighted, isGroupLowlighted;
        QRTVis2DModeType planeMode;
        unsigned colour;
    } cases[] = {{"by itself", 1, 0, QRT2DModeOff, Dim},
                 {"from above", 0, 1, QRT2DModeOff, Dim},
                 {"off the plane", 0, 0, QRT2DModeDim, Dim},
                 {"left out off the plane", 0, 0, QRT2DModeRemove, White}};
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        for (const int inheritance : {QRTInheritance::ASMColor, QRTInheritance::Color, QRTInheritance::Colors})
            for (const auto& [what, isLowlighted, isGroupLowlighted, planeMode, colour] : cases) {
                // Everything that a former case may have set is set again here: the lowlighting of
                // both bags, what the group lends, and the mode of the plane. The group lends its
                // colour just where it is itself lowlighted.
                part->SetInheritanceMode(inheritance);
                part->SetLowlightMode(isLowlighted);
                group->SetLowlightMode(isGroupLowlighted);
                group->SetInheritanceMode(isGroupLowlighted ? QRTInheritance::Color : 0);
                support->Set2DModePlane(beside);
                support->Set2DMode(planeMode);
                for (const int form : Forms)
                    EXPECT_EQ(GetInkOfEdge(form), colour) << what << ' ' << inheritance << ' ' << form << !engine;
            }
    }
}

TEST_F(HiddenLinesOfGroups, DimLowlightedPartsBesideAHighlightedOne)
{
    constexpr unsigned Dim = 0xBFBFBF;
    support->GetColorMap()->SetColor(QRTColorEntry::UnderIntensified, 0.75f, 0.75f, 0.75f);
    auto* const other = new QRT3DBagRep;
    other->SetMatrix(QRT4x4Matrix(QRTMathVectorf(12, 0, 0)));
    // A second bag with the same box, twelve to the right and in the same group. It is highlighted
    // while the group is lowlighted, so the two states meet in one drawing.
    other->AddChild(*box);
    other->SetHighlightMode(1, 0);
    group->AddChild(*other);
    group->SetLowlightMode(1);
    for (const int form : {int{WithoutHidden}, HidingFaces | Edges}) {
        support->SetViewMode(AnyForm, 0);
        Draw(form | HiddenEdges);
        // The hidden edge is dashed, and the point may fall into a gap. With a reach of 4 the
        // square has nine pixels a side and contains a dash.
        EXPECT_EQ(GetInk(hiddenEdge, 4), Dim) << form;
    }
    // The group ends this bag with itself in the fixture's destructor. The box must be out of it
    // by then, and the destructor takes it only out of part.
    other->RemoveChild(*box);
}

/// As faces do.
TEST_F(HiddenLinesOfGroups, ShowLowlightedPartsInTheColourThatTheseLend)
{
    // The group lends red by the kind that faces take. A lowlighted part below it then keeps that
    // colour on its faces, and its lines have to follow: the picture with and without lowlighting
    // must show the same ink on the edge.
    group->SetColorRGBA(255, 0, 0, 255);
    group->SetInheritanceMode(QRTInheritance::ASMColor);
    for (const int form : Forms) {
        part->SetLowlightMode(0);
        const unsigned usual = GetInkOfEdge(form);
        part->SetLowlightMode(1);
        EXPECT_EQ(GetInkOfEdge(form), usual) << form;
    }
}

/// The colour that it lends.
TEST_F(HiddenLinesOfGroups, ShowAGroupThatIsHighlightedAndLowlightedAsAnyOther)
{
    // Highlighted and lowlighted at once, the two states cancel each other, so what is left is the
    // blue that the group lends.
    constexpr unsigned Blue = 0x0000FF;
    group->SetColorRGBA(0, 0, 255, 255);
    group->SetHighlightMode(1, 0);
    group->SetLowlightMode(1);
    for (const int kind : {QRTInheritance::ASMColor, QRTInheritance::Color, QRTInheritance::Colors}) {
        group->SetInheritanceMode(kind);
        for (const int form : Forms)
            EXPECT_EQ(GetInkOfEdge(form), Blue) << kind << ' ' << form;
    }
}

/// Also where nothing else is seen, and whichever kind of width is lent.
TEST_F(HiddenLinesOfGroups, HighlightWideLines)
{
    // Lines are seven pixels wide here, so three lie on either side of the middle one.
    // threePixelsUp is square to the sight and has a length of 0.246, three times 0.082.
    constexpr unsigned Highlight = 0xFF8000, Thickest = 7;
    const QRTMathVectorf threePixelsUp(-0.082f, 0.102f, 0.208f);
    auto* const other = new QRT3DBagRep;
    other->SetMatrix(QRT4x4Matrix(QRTMathVectorf(12, 0, 0)));
    other->AddChild(*box);
    group->AddChild(*other);
    group->SetHighlightMode(1, 0);
    part->SetInheritanceMode(QRTInheritance::LineWidth);
    // Two setters for the width, called through a pointer to the member, so that both kinds go
    // through the same checks. The message prints the width that came out, which tells the two
    // apart.
    for (const auto set : {&QRT3DRep::SetThickness, &QRT3DRep::SetFixedThickness}) {
        (part->*set)(Thickest);
        const unsigned thickness = part->GetGraphicAttributeSet().GetThickness();
        for (const int form : Forms) {
            EXPECT_EQ(GetInkOfEdge(form), Highlight) << form << ' ' << thickness;
            // With a reach of 0 it asks for that single pixel: three pixels up it has to have the
            // highlight's colour still. A thin highlight over the middle of a wide line would
            // leave the old colour there.
            EXPECT_EQ(GetInk(seenEdge + threePixelsUp, 0), Highlight) << form << ' ' << thickness;
        }
    }
    other->RemoveChild(*box);
}

TEST_F(HiddenLinePictures, CoverWhatWideLinesHaveOverPartsBeforeThem)
{
    constexpr float Scale = 0.3f, Pixel = 0.082f;
    constexpr unsigned Red = 0xFF0000, Thickest = 7;
    // ahead is the sight with length 1, as the length of (20, 25, 20) is 37.75. up has length 1
    // too and is square to it, so adding it moves a point straight up in the picture.
    const QRTMathVectorf ahead = QRTMathVectorf(-20, 25, -20) * (1 / 37.75f), up(-0.333f, 0.416f, 0.846f);
    const QRTMathPointf edge(0, -3, 2);
    auto *const part = new QRT3DBagRep, *const cover = new QRT3DBagRep;
    part->SetColor(QRTGraphicAttributeSet::DirectColor);
    part->SetColorRGBA(255, 0, 0, 255);
    part->SetThickness(Thickest);
    part->SetInheritanceMode(QRTInheritance::Colors | QRTInheritance::LineWidth);
    // The point (0, 3, 2) of the small box, on the far border of its top, is what the translation
    // sends to its goal: scaled it is taken off again, and what remains is the edge, one pixel
    // down and 8 nearer to the eye. So the small box covers the lower half of the wide line.
    cover->SetMatrix(QRT4x4Matrix({Scale, 0, 0}, {0, Scale, 0}, {0, 0, Scale}, // its border runs a pixel below the edge
                                  QRTMathVectorf(edge) - up * Pixel - QRTMathVectorf(0, 3, 2) * Scale - ahead * 8));
    view.RemoveRep(box);
    for (QRT3DBagRep* const bag : {part, cover}) {
        bag->AddChild(*box);
        view.AddRep(bag);
    }
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        support->SetViewMode(AnyForm, 0);
        Draw(WithoutHidden);
        for (const float x : {-0.7f, 0.f, 0.7f}) {
            // Three pixels above the edge the line has to be red, and three below it must not be,
            // as the cover is before it there. The places go 0.7 to both sides, within the cover's
            // half width of 1.5.
            EXPECT_EQ(GetInk(edge + QRTMathVectorf(x, 0, 0) + up * (3 * Pixel), 0), Red) << x;
            EXPECT_NE(GetInk(edge + QRTMathVectorf(x, 0, 0) - up * (3 * Pixel), 0), Red) << x;
        }
        Draw(HiddenEdges); // which are thin
        // Thirteen places go down the hidden edge, and more than two have to meet a dash. Two and
        // a half pixels aside there must be no ink, so the dashes don't have the width of the seen
        // lines.
        int dashes = 0;
        for (float z = -1.2f; z < 1.3f; z += 0.2f) {
            const QRTMathPointf hidden(-5, 3, z);
            dashes += HasInk(hidden);
            EXPECT_FALSE(HasInk(hidden + QRTMathVectorf(0.78f, 0.625f, 0) * (2.5f * Pixel), 0)) << z;
        }
        EXPECT_GT(dashes, 2);
    }
    for (QRT3DBagRep* const bag : {part, cover}) {
        view.RemoveRep(bag);
        bag->RemoveChild(*box);
        bag->Destroy();
    }
    view.AddRep(box);
}

/// A view without hidden lines has no parts with a view mode of their own, whoever finds its lines.
TEST_F(HiddenLinePictures, LetPartsShowTheirFaces)
{
    // The modes of the view and of the part, and what the two give together. In a view without
    // hidden lines the part's own mode changes nothing, whereas in the others the part goes by its
    // own.
    const struct
    {
        int ofView, ofPart;
        bool hasInkOnFace, hasInkAtHiddenEdge;
    } cases[] = {{HidingFaces, 0, false, false},           {HidingFaces, Wireframe, false, true},
                 {HidingFaces, Shading, true, true},       {Shading | Edges | Outlines, HidingFaces, false, false},
                 {WithoutHidden, Wireframe, false, false}, {WithoutHidden, Shading, false, false}};
    // On the top, away from its edges and from places where lines of the far side would run in a
    // wireframe.
    const QRTMathPointf betweenWires{3, 1.5f, 2};
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        for (const auto& [ofView, ofPart, hasInkOnFace, hasInkAtHiddenEdge] : cases) {
            // The part's mode is cleared before the new one is set, as that of the view is. Modes
            // of a former case would add up otherwise.
            box->SetViewMode(AnyForm, 0, 0);
            box->SetViewMode(ofPart, 1, 0);
            support->SetViewMode(AnyForm, 0);
            Draw(ofView);
            EXPECT_TRUE(HasInk(seenEdge)) << ofView << ' ' << ofPart;
            EXPECT_EQ(HasInk(betweenWires), hasInkOnFace) << ofView << ' ' << ofPart;
            EXPECT_EQ(HasInk(hiddenEdge), hasInkAtHiddenEdge) << ofView << ' ' << ofPart;
        }
    }
}

/// Wherever it stands in the scene.
TEST_F(HiddenLinePictures, HidePartsThatShowTheirFaces)
{
    // The vector (-8, 10, -8) is -0.4 times (20, -25, 20), so the small part lies behind the box
    // but falls on the same pixel as face.
    const QRTMathPointf behind = face + QRTMathVectorf(-8, 10, -8);
    auto* const part = new QRT3DCuboidRep(behind, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 5);
    view.RemoveRep(box);
    view.AddRep(part);
    const struct
    {
        int ofView, ofPart, ofBox;
    } cases[] = {{HidingFaces, Wireframe, 0}, {HidingFaces, Shading, 0}, {Shading | Edges | Outlines, 0, HidingFaces}};
    // Two pictures for each case: without the box the part has to be seen, and with it no ink may
    // be left. The first makes sure that the second doesn't pass because the part was missed.
    for (const auto& [ofView, ofPart, ofBox] : cases) {
        part->SetViewMode(AnyForm, 0, 0);
        part->SetViewMode(ofPart, 1, 0);
        box->SetViewMode(AnyForm, 0, 0);
        box->SetViewMode(ofBox, 1, 0);
        support->SetViewMode(AnyForm, 0);
        Draw(ofView);
        EXPECT_TRUE(HasInk(face, 3)) << ofView << ' ' << ofPart;
        view.AddRep(box);
        Draw(ofView);
        // The reach is 5 here and 3 above: where something must be hidden more pixels are looked
        // at than where something must show.
        EXPECT_FALSE(HasInk(face, 5)) << ofView << ' ' << ofPart;
        view.RemoveRep(box);
    }
    view.RemoveRep(part);
    part->Destroy();
    view.AddRep(box);
}

/// However finely they are divided.
TEST_F(HiddenLinePictures, DashHiddenCircles)
{
    // The circle consists of 200 separate pieces, each with both its ends. It lies at z = 0 with a
    // radius of 2.8, inside the box, so all of it is hidden. If each piece began its dashes anew
    // the circle would look whole, since a piece is shorter than a dash.
    constexpr int Parts = 200;
    std::vector<float> points;
    const auto getPoint = [](double place) {
        const double angle = 2 * std::numbers::pi * place / Parts;
        return QRTMathPointf(static_cast<float>(2.8 * std::cos(angle)), static_cast<float>(2.8 * std::sin(angle)), 0);
    };
    for (int i = 0; i < Parts; ++i)
        for (const int end : {i, i + 1}) {
            const QRTMathPointf point = getPoint(end);
            points.insert(points.end(), {point.x, point.y, point.z});
        }
    auto* const circle = new QRT3DCustomRep(new QRT3DLineGP(points.data(), 2 * Parts, 1, QRT3DLineGP::Segments),
                                            Boxes::edgeLook); // in the box
    circle->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 3, 0));
    view.AddRep(circle);
    for (const int mode : {int{WithoutHidden}, Shading | Edges | Outlines | HidingFaces}) {
        Draw(mode | HiddenEdges);
        int inked = 0;
        // The middle of each piece is asked for its own pixel. About 120 of 200 have to be inked,
        // with 40 to spare on both sides, so neither a whole circle nor a missing one passes.
        for (int i = 0; i < Parts; ++i)
            inked += HasInk(getPoint(i + 0.5), 0);
        EXPECT_NEAR(inked, Parts * 0.6, Parts * 0.2) << mode;
    }
    view.RemoveRep(circle);
    circle->Destroy();
}

/// Wherever the border falls among the pixels.
TEST_F(HiddenLinePictures, EndLinesOnTheBorderOfWhatHidesThem)
{
    // The line stands upright behind the box, from z = 4 down to 0, while the box ends at z = 2.
    // So it has to stop exactly where the top border of the box runs.
    constexpr int Steps = 8, Middle = Size / 2, Aside = 6; // pixels beside the line
    constexpr float Pixel = 30.f / Size;
    const float line[] = {0.1f, 4, 4, 0.1f, 4, 0}; // from above down behind the box
    auto* const rep = new QRT3DCustomRep(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), Boxes::edgeLook);
    rep->SetBoundingElement(QRT3DBoundingSphere({0, 4, 2}, 3, 0));
    view.AddRep(rep);
    // Collects the rows of the upper half of the picture in which one of the columns from and to,
    // or one between them, is inked. A set is sorted, so its first and last item are the lowest
    // and the highest row.
    const auto findRows = [&](int from, int to) {
        std::set<int> rows;
        for (int y = Middle; y < Size; ++y) // upwards
            for (int x = from; x <= to; ++x)
                if (GetColor(x, y) != White)
                    rows.insert(y);
        return rows;
    };
    for (int step = 0; step < Steps; ++step) {
        // Each step moves the eye up by an eighth of what is taken for a pixel here, so the border
        // takes eight different places between two rows.
        view.Set({0, -30, Pixel * static_cast<float>(step) / Steps}, {0, 1, 0}, {0, 0, 1});
        Draw(WithoutHidden);
        // Six columns aside just the box's border is seen, in a single row. That row is where the
        // line has to end.
        const std::set<int> border = findRows(Middle + Aside, Middle + Aside), rows = findRows(Middle - 2, Middle + 2);
        ASSERT_EQ(border.size(), 1u) << step;
        // In the columns of the line the lowest inked row must be that of the border, and there
        // must be no gap from there up: the number of rows is then the difference of the last and
        // the first plus 1.
        EXPECT_EQ(*rows.begin(), *border.begin()) << step;
        EXPECT_EQ(*rows.rbegin() - *rows.begin() + 1, std::ssize(rows)) << step; // without a gap
        EXPECT_GT(rows.size(), 10u) << step;
    }
    view.RemoveRep(rep);
    rep->Destroy();
}

/// Cards leave out the last pixel of a thin line. On paper lines may be as thin, though a screen's pixel has several there.
TEST_F(HiddenLinePictures, EndThinLinesInTheirLastPixel)
{
    constexpr int Steps = 8;
    constexpr float Pixel = 30.f / Size, DotsOfPaper = 200 / 25.4f; // in a millimetre
    // The engine is named in the catalogue here, as what is tested is how lines that it has found
    // are drawn on a screen and on paper.
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    view.RemoveRep(box);
    view.Set({0, -30, 0}, {0, 1, 0}, {0, 0, 1});
    // Shows one line for each start, all of them going to the same end, and returns the columns
    // that are inked. The rep is made and ended in each call, so one picture has nothing of
    // another.
    const auto findColumns = [&](float height, float end, std::initializer_list<float> starts) {
        auto* const rep = new QRT3DCustomRep;
        for (const float start : starts) {
            const float line[] = {start, 0, height, end, 0, height};
            rep->AddGP(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), Boxes::edgeLook);
        }
        rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6, 0));
        view.AddRep(rep);
        Draw(WithoutHidden);
        view.RemoveRep(rep);
        rep->Destroy();
        std::set<int> columns;
        for (int i = 0; i < Size * Size; ++i)
            if (GetColor(i % Size, i / Size) != White)
                columns.insert(i % Size);
        return columns;
    };
    for (const bool isPaper : {false, true}) {
        support->SetOfPaper(isPaper);
        if (isPaper)
            support->SetMMInSupportUnit(DotsOfPaper);
        // Two lines come from -5 and 5 and meet at a point that moves by eighths. If the last
        // pixel of either were left out, there would be a gap where they meet for some of the
        // steps.
        for (int step = 0; step < Steps; ++step) {
            const std::set<int> columns = findColumns(Pixel / 2, Pixel * static_cast<float>(step) / Steps, {-5, 5});
            ASSERT_GT(columns.size(), 60u) << isPaper << step;
            EXPECT_EQ(*columns.rbegin() - *columns.begin() + 1, std::ssize(columns)) << isPaper << step;
        }
        // Just one line, which ends at the middle of the picture, between two columns. It must not
        // take the pixel beyond, so the last column has to be below 100.
        const std::set<int> columns = findColumns(0, 0, {-5});
        ASSERT_FALSE(columns.empty()) << isPaper;
        EXPECT_LT(*columns.rbegin(), Size / 2) << isPaper << ": it ends on the border of a pixel";
    }
    view.AddRep(box);
}

/// Wherever in a pixel they lie.
TEST_F(HiddenLinePictures, ShowPartsThatAreSmallerThanAPixelAsDots)
{
    constexpr int Count = 16;
    // The parts are 5.1 pixels apart, so each lies a tenth of a pixel farther within its pixel
    // than the one before. With a reach of 1 none of them can be mistaken for its neighbour.
    constexpr float Pixel = 30.f / Size, Apart = 5.1f * Pixel;
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // Small parts would be left out before a line is looked for if the view culled by size.
    support->SetCullingPrecision(0);
    view.Set({0, -30, 0}, {0, 1, 0}, {0, 0, 1});
    for (const float size : {0.1f * Pixel, 0.4f * Pixel}) {
        QRT3DRep* parts[Count];
        // The numbers start at -8, which puts the row about the middle of the picture. The cuboids
        // are 0.1 or 0.4 of a pixel wide in each direction.
        for (int i = 0; i < Count; ++i)
            parts[i] = new QRT3DCuboidRep({(static_cast<float>(i) - Count / 2) * Apart, 0, 0.3f * Pixel}, {size, 0, 0},
                                          {0, size, 0}, {0, 0, size}, 1);
        ShowInsteadOfBox(parts);
        Draw(WithoutHidden);
        for (int i = 0; i < Count; ++i)
            EXPECT_TRUE(HasInk({(static_cast<float>(i) - Count / 2) * Apart, 0, 0.3f * Pixel})) << size << ' ' << i;
        BringBoxBack(parts);
    }
}

/// As edges and outlines do, wherever each of them begins.
TEST_F(HiddenLinePictures, DashHiddenLinesTogetherThatLieOnOneAnother)
{
    // Three lines on top of one another: from -4 to 4, back from 3.7 to -4, and from -3.1 to 4.
    // They begin at different places, and one runs the other way. Dashes that were counted from
    // the start of each would fill the gaps of the others.
    const float lines[] = {-4, 1, 0, 4, 1, 0, 3.7f, 1, 0, -4, 1, 0, -3.1f, 1, 0, 4, 1, 0};
    auto* const rep = new QRT3DCustomRep(new QRT3DLineGP(lines, 6, 1, QRT3DLineGP::Segments), Boxes::edgeLook);
    rep->SetBoundingElement(QRT3DBoundingSphere({0, 1, 0}, 4, 0)); // in the box
    view.AddRep(rep);
    Draw(HidingFaces | HiddenEdges);
    constexpr int Places = 100;
    int inked = 0;
    for (int i = 0; i < Places; ++i)
        inked += HasInk({-3 + 6.f * static_cast<float>(i) / Places, 1, 0}, 0);
    // Between 40 and 70 of the 100 places may be inked. A line whose gaps are filled would come
    // close to 100.
    EXPECT_NEAR(inked, Places * 0.55, Places * 0.15);
    view.RemoveRep(rep);
    rep->Destroy();
}

/// They have no dashes, and would look as if they stood before the faces.
/// Where a part begins to hide an edge its dashes go on as if it had hidden all of it. So those of both sides of a sheet, of which
/// one sees different parts, don't fill each other's gaps.
TEST_F(HiddenLinePictures, DashEdgesFromWhereTheyBegin)
{
    // Red is the wire's colour, so its dashes can be told from the edges of the box before it.
    constexpr unsigned Red = 0xFF0000;
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(Red << 8 | 0xFF);
    // This is -0.8 times (20, -25, 20), so the middle of the wire falls on the pixel of the
    // origin, behind the box. The large box is three times as large and hides the whole wire; the
    // small one leaves both its ends free.
    const QRTMathPointf behind(-16, 20, -16);
    view.RemoveRep(box);
    QRT3DRep* const large = Boxes::MakePackedBoxOf({3, 3, 3});
    large->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 18.6f, 0));
    std::vector<bool> former;
    // Four pictures: the wire drawn in either direction, behind the large box and behind the small
    // one. Their dashes are to be the same at all 200 places, although what is hidden begins
    // elsewhere.
    for (const float sign : {1.f, -1.f}) // dashes don't ask which end is the first one
        for (QRT3DRep* const before : {large, box}) {
            const float ends[] = {behind.x - sign * 8.3f, behind.y, behind.z,
                                  behind.x + sign * 8.3f, behind.y, behind.z};
            auto* const wire = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Polyline), look);
            wire->SetBoundingElement(QRT3DBoundingSphere(behind, 9, 0));
            view.AddRep(wire);
            view.AddRep(before);
            Draw(WithoutHidden | HiddenEdges);
            std::vector<bool> dashes;
            for (float x = -2; x < 2; x += 0.02f)
                dashes.push_back(GetInk(behind + QRTMathVectorf(x, 0, 0), 0) == Red);
            const auto count = std::ranges::count(dashes, true);
            EXPECT_GT(count, std::ssize(dashes) / 4);
            // Between a quarter and three quarters of the places are red. Without these limits
            // four empty pictures, or four whole lines, would be alike as well.
            EXPECT_LT(count, std::ssize(dashes) * 3 / 4);
            EXPECT_TRUE(former.empty() || dashes == former) << sign;
            former = dashes;
            view.RemoveRep(before);
            view.RemoveRep(wire);
            wire->Destroy();
        }
    large->Destroy();
    view.AddRep(box);
}

/// As the plan of a storey on its floor.
TEST_F(HiddenLinePictures, ShowLinesWholeOnWhichAnAreaLies)
{
    // The area has the size of the top of the box and lies at z = 2 exactly upon it, so its border
    // runs along the edges. The colour of the edges is counted, not that of the area.
    const float low[] = {-5, -3}, high[] = {5, 3};
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // Draws and counts the pixels that have exactly the colour of the edges. So an edge that the
    // area covers halfway, or that is mixed with it, is missing in the number.
    const auto countEdge = [&] {
        Draw(WithoutHidden);
        int count = 0;
        for (unsigned i = 0; i < Size * Size; ++i)
            count += GetColor(i % Size, i / Size) == Boxes::edgeLook.GetColorWord() >> 8;
        return count;
    };
    const int without = countEdge();
    EXPECT_GT(without, Size);
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*new QRT2DCustomRep(new QRT2DRectangleGP(low, high, 1),
                                          Boxes::GetLook(QRTGraphicAttributeSet::LineType, 250, 240, 200)));
    // The flat drawing is put into the scene by a frame of an origin and two directions. It owns
    // the drawing below it, so destroying it ends both.
    auto* const plan = new QRT2DTo3DRep(drawing, {0, 0, 2}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed);
    view.AddRep(plan);
    EXPECT_EQ(countEdge(), without);
    // The number could also be the same if the area weren't drawn at all. So it has to be seen on
    // the face.
    EXPECT_NE(GetInk(face), White);
    view.RemoveRep(plan);
    plan->Destroy();
}

TEST_F(HiddenLinePictures, LeaveOutHiddenTexts)
{
    // (-8, 10, -8) goes straight away from the eye, so the text lies behind the box and is seen at
    // the pixel of face if nothing hides it.
    const QRTMathPointf behind = face + QRTMathVectorf(-8, 10, -8);
    auto* const note =
        new QRT3DCustomRep(new QRT3DAnnotationTextGP(behind, "HH", QRTAnchorBase, 0, 0), Boxes::edgeLook);
    note->SetBoundingElement(QRT3DBoundingSphere(behind, 0, 15));
    view.AddRep(note);
    // HiddenEdges is on in both modes. Texts have no dashed form, so they have to be left out
    // altogether and not just be drawn in another way.
    for (const int mode : {int{HidingFaces}, int{WithoutHidden}}) {
        support->SetViewMode(AnyForm, 0);
        Draw(mode | HiddenEdges);
        EXPECT_FALSE(HasInk(face, 5)) << mode;
    }
    view.RemoveRep(box);
    // The counter-test: without the box the same text shows at the same place.
    Draw(HidingFaces | HiddenEdges);
    EXPECT_TRUE(HasInk(face, 5));
    view.AddRep(box);
    view.RemoveRep(note);
    note->Destroy();
}

/// Half of it would dip into the face behind it, which is seen slantwise.
TEST_F(HiddenLinePictures, ShowTextsWholeBeforeAFaceWhereverHiddenLinesAreDashed)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    constexpr unsigned Red = 0xFF0000;
    QRTGraphicAttributeSet look, wide;
    look.SetType(QRTGraphicAttributeSet::LineType);
    // The look is copied before it gets its colour. So the wide line isn't red, and the red pixels
    // are those of the text alone.
    wide = look;
    wide.SetThickness(4);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(Red << 8 | 0xFF);
    // The text is 0.1 above the face and is drawn facing the eye. Its lower half would therefore
    // go below the slanting face if it were compared pixel by pixel.
    const QRTMathPointf place = face + QRTMathVectorf(0, 0, 0.1f);
    const float elsewhere[] = {-5, -3, 6, -2, -3, 6};
    QRT3DRep* const reps[] = {new QRT3DCustomRep(new QRT3DAnnotationTextGP(place, "Pump", QRTAnchorTop, 0, 0), look),
                              new QRT3DCustomRep(new QRT3DLineGP(elsewhere, 2, 1, QRT3DLineGP::Polyline), wide)};
    const auto countRed = [&](int mode) {
        support->SetViewMode(AnyForm, 0);
        Draw(mode);
        int count = 0;
        for (unsigned i = 0; i < Size * Size; ++i)
            count += GetColor(i % Size, i / Size) == Red;
        return count;
    };
    int whole = 0;
    // The reps pile up: in the second round the text is still in the view and the wide line comes
    // to it. What counts as whole is measured anew in each round, without the box.
    for (QRT3DRep* const rep : reps) { // first the text, then with a wide line
        rep->SetBoundingElement(QRT3DBoundingSphere(place, 10, 15));
        view.AddRep(rep);
        view.RemoveRep(box);
        whole = countRed(Shading);
        view.AddRep(box);
        EXPECT_GT(whole, 20);
        // Six pictures with the box have to show exactly as many red pixels as the one without it,
        // by shading, by depth and by the engine, each with and without dashes.
        for (const int form : {Shading | Edges, int{HidingFaces}, int{WithoutHidden}})
            for (const int hidden : {0, int{HiddenEdges}})
                EXPECT_EQ(countRed(form | hidden), whole) << form << ' ' << hidden << (rep == reps[1] ? " wide" : "");
    }
    for (QRT3DRep* const rep : reps) {
        view.RemoveRep(rep);
        rep->Destroy();
    }
}

/// Two lines in the box cross each other. Texts ask what hides them, which changes how all lines are drawn.
TEST_F(HiddenLinePictures, ShowDashesOfASelectedPartBeforeThoseOfOthers)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // The colour that the highlighted part has to have in its dashes, and by which its pixels are
    // counted.
    constexpr unsigned Highlight = 0xFF8000;
    QRTGraphicAttributeSet black;
    black.SetType(QRTGraphicAttributeSet::LineType);
    // A primitive in a custom rep in a bag. Just the bag is given back, since the tests hide, move
    // and highlight it; it ends the other two.
    const auto makePart = [](QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look) {
        auto* const rep = new QRT3DCustomRep(primitive, look);
        rep->SetBoundingElement(QRT3DBoundingSphere({}, 10, 0));
        auto* const part = new QRT3DBagRep;
        part->AddChild(*rep);
        return part;
    };
    // Both lines go from x = -3 to 3 within the box. One is level and the other rises from -0.2 to
    // 0.2, so they cross in the middle at a small angle and share pixels there.
    const float level[] = {-3, 0, 0, 3, 0, 0}, rising[] = {-3, 0, -0.2f, 3, 0, 0.2f};
    QRT3DBagRep *const selected = makePart(new QRT3DLineGP(level, 2, 1, QRT3DLineGP::Polyline), black),
                       *const other = makePart(new QRT3DLineGP(rising, 2, 1, QRT3DLineGP::Polyline), Boxes::edgeLook),
                       *const note = makePart(new QRT3DAnnotationTextGP({0, 0, 6}, "1", QRTAnchorBase, 0, 0), black);
    selected->SetHighlightMode(1, 0);
    for (QRT3DBagRep* const part : {selected, other, note})
        view.AddRep(part);
    const auto countHighlighted = [&](int form) {
        support->SetViewMode(AnyForm, 0);
        Draw(form | HiddenEdges);
        int count = 0;
        for (unsigned i = 0; i < Size * Size; ++i)
            count += GetColor(i % Size, i / Size) == Highlight;
        return count;
    };
    for (const int form : {int{HidingFaces}, int{WithoutHidden}})
        for (const int isNoteHidden : {0, 1}) {
            note->SetShowMode(isNoteHidden, 0);
            // The other line is hidden first, to count the pixels of the highlighted one alone.
            // Then it comes back, and the number must not fall.
            other->SetShowMode(1, 0);
            const int alone = countHighlighted(form);
            EXPECT_GT(alone, 20) << form;
            other->SetShowMode(0, 0);
            // Moves the other line by 0.02 times (20, -25, 20), which is (0.4, -0.5, 0.4), along
            // the sight in either direction. In the picture it stays where it is, but it is now
            // nearer or farther than the highlighted one. That must not decide which of them is on
            // top.
            for (const float nearer : {-0.02f, 0.02f}) {
                other->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, -25, 20) * nearer));
                EXPECT_EQ(countHighlighted(form), alone) << form << ' ' << isNoteHidden << ' ' << nearer;
            }
        }
    for (QRT3DBagRep* const part : {selected, other, note}) {
        view.RemoveRep(part);
        part->Destroy();
    }
}

/// A round side is nearly seen from its edge where it turns away, and would cover its own outline.
TEST_F(HiddenLinePictures, ShowBothSidesOfACylinderFromAllAround)
{
    // The axis is z and the radius 3. For a sight in the direction (c, s) the outline is square to
    // it, at (-3s, 3c) and at the opposite point.
    auto* const cylinder = new QRT3DCylinderRep({0, 0, -4}, {0, 0, 4}, 3);
    view.RemoveRep(box);
    view.AddRep(cylinder);
    // 45 degrees in steps of one. The facets thus come to lie at every angle to the sight, and for
    // some the last one before the outline is seen almost from its edge.
    for (int degrees = 0; degrees < 45; ++degrees) {
        const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180, c = std::cos(angle),
                    s = std::sin(angle);
        view.Set({-30 * c, -30 * s, 18}, {c, s, -0.6f}, {0, 0, 1});
        Draw(HidingFaces);
        for (const float side : {-1.f, 1.f})
            EXPECT_TRUE(HasInk({-3 * side * s, 3 * side * c, 0}, 2)) << degrees;
    }
    view.RemoveRep(cylinder);
    cylinder->Destroy();
    view.AddRep(box);
}

/// Its ends are seen from quite different sides.
TEST_F(HiddenLinePictures, HideALongPipeBehindABoxAndShowItUpToTheBordersOfThePicture)
{
    // The pipe lies along x at y = 20, and the eye is at y = -40. The front of the box at y = -3
    // is 37 away and reaches 5 to each side, which covers 5 * 60 / 37 = 8.1 at the distance of the
    // pipe. So the places at 10 and 15 are free and the one at 0 is hidden.
    constexpr float Far = 20;
    view.SetProjectionType(QRTPerspectiveProjection);
    view.Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
    // The longest pipe goes far beyond the picture on both sides. Its ends are seen from other
    // directions than its middle, so a single answer for where its outline runs wouldn't do.
    for (const float length : {20.f, 70.f, 200.f}) {
        float start[] = {-length, Far, 0}, axis[] = {2 * length, 0, 0};
        auto* const pipe = new QRT3DCustomRep(new QRT3DCylinderGP(start, axis, 1, 0.01f), Boxes::faceLook);
        pipe->SetBoundingElement(QRT3DBoundingSphere({0, Far, 0}, length + 1, 0));
        view.AddRep(pipe);
        Draw(HidingFaces);
        for (const float side : {-1.f, 1.f}) {
            EXPECT_FALSE(HasInk({0, Far, side}, 2)) << length;
            for (const float x : {-15.f, -10.f, 10.f, 15.f})
                EXPECT_TRUE(HasInk({x, Far, side}, 2)) << length << ' ' << x;
        }
        view.RemoveRep(pipe);
        pipe->Destroy();
    }
}

/// As in a scaffold, where rails end in the axis of their post, or pass before it.
TEST_F(HiddenLinePictures, LetThinTubesRunThroughTheirJointsAsLines)
{
    view.RemoveRep(box);
    // The view looks along y, so rails along x become rows and the post along z becomes a column.
    view.Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
    const float radius = 0.9f * GetPixelSize(); // 1.8 pixels wide
    auto* const frame = new QRT3DBagRep;
    // Adds a tube to the frame, which ends it later. The radius is the same for all, nine tenths
    // of a pixel.
    const auto add = [&](const QRTMathPointf& start, const QRTMathPointf& end) {
        auto* const tube = new QRT3DCylinderRep(start, end, radius);
        tube->SetGraphicAttributeSet(Boxes::faceLook);
        frame->AddChild(*tube);
    };
    add({0, 0, -4}, {0, 0, 4});
    // Three rails of two halves each, which end in the axis of the post. The fourth one is whole
    // and passes in front of the post at twice the radius. At each joint the outlines of the tubes
    // cut into each other.
    for (const float z : {-2.1f, 0.3f, 1.9f}) {
        add({-4, 0, z}, {0, 0, z});
        add({0, 0, z}, {4, 0, z});
    }
    add({-4, -2 * radius, 3}, {4, -2 * radius, 3});
    view.AddRep(frame);
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    Draw(WithoutHidden);

    // Counts the ink by columns and by rows. The fullest column is the post, and a row with more
    // than ten inked pixels is a rail.
    std::array<int, Size> ofColumns{}, ofRows{};
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x)
            if (GetColor(x, y) != White) {
                ++ofColumns[x];
                ++ofRows[y];
            }
    const int post = static_cast<int>(std::ranges::max_element(ofColumns) - ofColumns.begin());
    const auto isRail = [&](int y) { return ofRows[y] > 10; };
    int rails = 0, stray = 0, first = Size, last = 0;
    for (int y = 0; y < Size; ++y) {
        rails += isRail(y);
        // In rows without a rail the post may have its one pixel. What is beyond it is a leftover
        // of an outline beside the lines.
        stray += isRail(y) ? 0 : ofRows[y] - (GetColor(post, y) != White);
        if (GetColor(post, y) != White) {
            first = std::min(first, y);
            last = y;
        }
    }
    EXPECT_EQ(rails, 4);
    EXPECT_EQ(stray, 0) << "pixels beside the lines";
    // The post is whole if it has as many inked pixels as there are rows from its first to its
    // last one.
    EXPECT_EQ(ofColumns[post], last - first + 1) << "gaps in the post";
    view.RemoveRep(frame);
    frame->Destroy();
    view.AddRep(box);
}

/// Outside of their bends nothing of the other side is left.
TEST_F(HiddenLinePictures, ShowThinRingsWithFewSidesWithoutDotsBesideTheirLine)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    view.Set({0, 0, 40}, {0, 0, -1}, {0, 1, 0});
    const float radius = 0.9f * GetPixelSize(); // 1.8 pixels wide
    // The upper half of a circle of 0.9 pixels round a point 6 from the axis. Turned with 16 or 20
    // sides it gives a ring with visible bends, seen here from above.
    Profile halfRound;
    for (int i = 0; i <= 6; ++i) {
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 6;
        halfRound.push_back({6 + radius * std::cos(angle), radius * std::sin(angle)});
    }
    const auto isInked = [&](int x, int y) { return GetColor(x, y) != White; };
    for (const int sides : {16, 20}) {
        QRT3DRep* const rings[] = {MakeBodyOfTube(MakeTurned(halfRound, sides, {0, 0, 1}))};
        ShowInsteadOfBox(rings);
        Draw(WithoutHidden);
        int inked = 0, dots = 0;
        for (int y = 1; y < Size - 1; ++y)
            for (int x = 1; x < Size - 1; ++x) {
                // The square includes the pixel itself, so a count of 1 means that none of its
                // eight neighbours is inked. Such a dot is no part of a line. The loops leave out
                // the border, where the square would go beyond the picture.
                int around = 0;
                for (int i = 0; i < 9; ++i)
                    around += isInked(x + i % 3 - 1, y + i / 3 - 1);
                inked += isInked(x, y);
                dots += isInked(x, y) && around == 1;
            }
        // A ring that wasn't drawn would have no dots either, so there has to be enough ink.
        EXPECT_GT(inked, 300) << sides;
        EXPECT_EQ(dots, 0) << sides;
        BringBoxBack(rings);
    }
}

/// As guy lines do that cross at a small angle.
TEST_F(HiddenLinePictures, KeepThinTubesStraightWhereTheyPassBehindEachOther)
{
    view.RemoveRep(box);
    view.Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
    const float pixel = GetPixelSize();
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // Four directions, with the second cord turned by a few degrees against the first. They cross
    // in the middle and stay close together for a long way.
    for (const double direction : {5, 50, 95, 140})
        for (const double turn : {-6, 3, 6}) {
            auto* const cords = new QRT3DBagRep;
            // Adds a cord through the y axis at the given depth, 90 pixels to each side. The red
            // share of its colour tells the two apart: 0 for the near one and 230, which is 0xE6,
            // for the far one.
            const auto add = [&](double degrees, float depth, unsigned red) {
                const double angle = degrees * std::numbers::pi / 180;
                const QRTMathVectorf half =
                    QRTMathVectorf(static_cast<float>(std::cos(angle)), 0, static_cast<float>(std::sin(angle))) *
                    (90 * pixel);
                const QRTMathPointf middle(0, depth, 0);
                auto* const cord = new QRT3DCylinderRep(middle - half, middle + half, 0.95f * pixel);
                QRTGraphicAttributeSet look = Boxes::faceLook;
                look.SetColor(QRTGraphicAttributeSet::DirectColor);
                look.SetColorRGBA(red, 0, 0, 255);
                cord->SetGraphicAttributeSet(look);
                cords->AddChild(*cord);
            };
            add(direction, 0, 0);
            add(direction + turn, 10, 230);
            view.AddRep(cords);
            support->SetViewMode(AnyForm, 0);
            Draw(WithoutHidden);
            const double angle = (direction + turn) * std::numbers::pi / 180;
            double least = Size, most = -Size; // across the farther one
            for (int y = 0; y < Size; ++y)
                for (int x = 0; x < Size; ++x)
                    if (GetColor(x, y) == 0xE60000) {
                        // The signed distance of a pixel from a straight line in the cord's
                        // direction through the first pixel. For a straight cord it is nearly the
                        // same everywhere, so its smallest and largest value tell how far it
                        // strays.
                        const double across = x * std::sin(angle) - y * std::cos(angle);
                        least = std::min(least, across);
                        most = std::max(most, across);
                    }
            // Also tells that pixels of the far cord were found: without one, least would stay at
            // 200 and most at -200.
            EXPECT_LE(least, most) << "seen";
            EXPECT_LT(most - least, 1.5) << direction << ' ' << turn;
            view.RemoveRep(cords);
            cords->Destroy();
        }
    view.AddRep(box);
}

/// As wires do that come together behind a plate.
TEST_F(HiddenLinePictures, EndThinTubesAtTheBorderBehindWhichTheyMeet)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    view.Set({0, -40, 0}, {0, 1, 0}, {0, 0, 1});
    // The lower border of the box, seen from the front, is at z = -2. The wires come from below
    // and meet behind it.
    const float pixel = GetPixelSize(), border = -2;
    for (const float slope : {0.08f, 0.12f}) {
        auto* const wires = new QRT3DBagRep;
        for (int i = 0; i < 8; ++i)
            for (const float side : {-1.f, 1.f}) {
                // Eight pairs, one unit apart. The two wires of pair i meet i + 1 pixels above the
                // border, so the border cuts them at eight different distances from their meeting
                // point. side also puts one wire two units behind the other.
                const float x = static_cast<float>(i) - 3.5f, meeting = border + static_cast<float>(i + 1) * pixel;
                const auto getPoint = [&](float z) {
                    return QRTMathPointf(x + side * slope * (meeting - z), 5 + side, z);
                };
                auto* const wire = new QRT3DCylinderRep(getPoint(border - 4), getPoint(border + 3), 0.5f * pixel);
                wire->SetGraphicAttributeSet(Boxes::faceLook);
                wires->AddChild(*wire);
            }
        view.AddRep(wires);
        Draw(WithoutHidden);
        // Below the box the wires have to be seen, otherwise the check for strokes would mean
        // nothing.
        EXPECT_TRUE(HasInk({0.5f, 0, border - 2}, 4)) << "wires";
        int strokes = 0;
        // A row three pixels above the border on the front of the box. With a reach of 1 it covers
        // what is two to four pixels above it, so the border itself isn't met.
        for (float x = -4.5f; x < 4.5f; x += pixel)
            strokes += HasInk({x, -3, border + 3 * pixel});
        EXPECT_EQ(strokes, 0) << slope;
        view.RemoveRep(wires);
        wires->Destroy();
    }
}

// The three long tubes run away from the eye to twelve times the distance of the thin upright one.
// They come together near the vanishing point, so close to it a tiny shift in the picture is a
// huge one in depth.
TEST_F(HiddenLinePictures, KeepLinesThatRunBehindAThinTubeNextToTheirVanishingPoint)
{
    constexpr float Far = 1000;
    view.RemoveRep(box);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.Set({0, -20, 6}, {0, 1, 0}, {0, 0, 1});
    view.SetClippingValue(1, 20 * Far);
    QRTMathPoint2Df from, to;
    // The size of a pixel is measured at the distance of the thin tube, as GetPixelSize measures
    // it at the origin. In a perspective view the two differ.
    view.ComputePixelFromModel({0, Far, 0}, from, Size, Size, support->GetMMInSupportUnit(), 1);
    view.ComputePixelFromModel({1, Far, 0}, to, Size, Size, support->GetMMInSupportUnit(), 1);
    const float pixel = 1 / (to.x - from.x);
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // Moves the thin tube by fifths of a pixel across the vanishing point. The three others have
    // to be whole near the eye wherever it stands.
    for (float x = -1.2f; x < 1; x += 0.2f) {
        auto* const scene = new QRT3DBagRep;
        scene->AddChild(*new QRT3DCylinderRep({x * pixel, Far, -50}, {x * pixel, Far, 50}, 0.9f * pixel));
        for (const float side : {3.f, 6.f, 9.f})
            scene->AddChild(*new QRT3DCylinderRep({side, 0, 0}, {side, 12 * Far, 0}, 0.3f));
        view.AddRep(scene);
        support->SetViewMode(AnyForm, 0);
        Draw(WithoutHidden);
        for (const float side : {3.f, 6.f, 9.f})
            EXPECT_TRUE(HasInk({side, 60, 0}, 4)) << x << ' ' << side;
        view.RemoveRep(scene);
        scene->Destroy();
    }
    view.AddRep(box);
}

TEST_F(HiddenLinePictures, ShowAThinWireAsOneLineAndBothSidesOfAThickOneWithoutGaps)
{
    // One wire and one bag carry the whole test, from far thinner than a pixel to thirty pixels
    // wide. The bag's matrix gives the wire its size, and the view is changed in between.
    QRTSurfacicRep* const wire = MakeSolidCylinder(12);
    auto* const part = new QRT3DBagRep;
    part->AddChild(*wire);
    view.RemoveRep(box);
    view.AddRep(part);
    view.Set({0, -40, 0}, {0, 1, 0}, {0.2f, 0, 1});
    // Gives the pixel of a point in the plane y = 0. unit below is the length in pixels of one
    // step along x, which is measured slantwise because the view is tilted by its up direction.
    const auto getPixel = [&](float x, float z) {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel({x, 0, z}, pixel, Size, Size, support->GetMMInSupportUnit(), 1);
        return pixel;
    };
    const QRTMathPoint2Df from = getPixel(0, 0), to = getPixel(1, 0);
    const float unit = std::hypot(to.x - from.x, to.y - from.y);
    // Makes the wire width pixels wide: the diameter of the cylinder is 2 * Radius, so the scale
    // is width / unit divided by that. Along z it is scaled on its own, so the length stays the
    // same.
    const auto draw = [&](float width, int mode) {
        const float scale = width / unit / (2 * Radius);
        part->SetMatrix(QRT4x4Matrix({scale, 0, 0}, {0, scale, 0}, {0, 0, 0.4f}, {0, 0, -4}));
        support->SetViewMode(AnyForm, 0);
        Draw(mode);
    };
    // Counts the inked pixels in the row of this height, from first to last beside the axis. So a
    // test can look at both sides or just at one.
    const auto countInked = [&](float z, int first, int last) { // pixels of its row
        const QRTMathPoint2Df pixel = getPixel(0, z);
        int inked = 0;
        for (int x = first; x <= last; ++x)
            inked += GetColor(static_cast<unsigned>(pixel.x) + x, Size - 1 - static_cast<unsigned>(pixel.y)) != White;
        return inked;
    };
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    for (const int mode : {int{HidingFaces}, int{WithoutHidden}})
        for (const float width : {0.4f, 1.f, 1.7f}) {
            draw(width, mode);
            for (float z = -3; z < 3; z += 0.25f)
                EXPECT_EQ(countInked(z, -4, 4), 1) << mode << ' ' << width << ' ' << z;
        }
    // The same wire hangs once more below the first bag, so it is scaled with it. Moved by one
    // diameter the two touch, and each has to keep a line of its own.
    auto* const beside = new QRT3DBagRep;
    beside->AddChild(*wire);
    part->AddChild(*beside);
    for (const float side : {-1.f, 1.f}) {
        beside->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {2 * Radius * side, 0, 0}));
        draw(1.9f, WithoutHidden);
        for (float z = -3; z < 3; z += 0.25f)
            EXPECT_EQ(countInked(z, -5, 5), 2) << "one line for each that touch: " << side << ' ' << z;
    }
    // The inner bag leaves first, then gives back the wire and ends. The wire is still a child of
    // part for the views that follow.
    part->RemoveChild(*beside);
    beside->RemoveChild(*wire);
    beside->Destroy();
    view.Set({0, -40, 0}, {0, 1, 0}, {0.03f, 0, 1}); // its sides cross the pixels slowly
    constexpr int Width = 30;
    draw(Width, HidingFaces);
    // 1 / unit is the height of one row, so every row in this range is looked at. Each side must
    // have exactly one pixel: a line that changes its column must neither skip a row nor double.
    for (float z = -3; z < 3; z += 1 / unit) {
        EXPECT_EQ(countInked(z, -Width, -1), 1) << z;
        EXPECT_EQ(countInked(z, 1, Width), 1) << z;
    }
    draw(3.5f, WithoutHidden); // lines are 2 pixels wide on this paper
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    printer.SetPaperPixel(25.4f / 300);
    // The view is a member of the fixture and not made with new, so it gets a reference of its own
    // before the support lists it for the printer.
    view.AddRef();
    support->AddViewpoint(&view, 1);
    const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*support, 1.f));
    support->RemoveViewpoint(&view);
    for (float z = -3; z < 3; z += 0.25f) {
        const QRTMathPoint2Df middle = getPixel(0, z);
        int lines = 0;
        // Counts the runs of ink and not the pixels, since a line has more than one pixel on this
        // paper. Two runs mean that the two sides are still apart.
        bool wasInked = false;
        for (int x = -8; x <= 8; ++x) {
            unsigned red = 0;
            page->GetColorAtPixel(static_cast<unsigned>(middle.x) + x, Size - 1 - static_cast<unsigned>(middle.y), &red,
                                  nullptr, nullptr, nullptr);
            const bool isInked = red < 255;
            lines += isInked && !wasInked;
            wasInked = isInked;
        }
        EXPECT_EQ(lines, 2) << z;
    }
    view.RemoveRep(part);
    part->RemoveChild(*wire);
    part->Destroy();
    wire->Destroy();
    view.AddRep(box);
}

/// Also beside the cut. The view visits the wire in each frame, since it hangs right below the filter.
TEST_F(HiddenLinePictures, ShowAThinWireAsOneLineWhereItsGroupIsCut)
{
    QRTSurfacicRep* const wire = MakeSolidCylinder(12);
    auto* const cut = new QRT3DFilterBagRep;
    cut->AddChild(*wire);
    // The plane goes through the cylinder at half its height and keeps what is below it. With the
    // scale of 0.8 the cut comes to 0.8 * Height / 2 - 4, which is end below.
    const float place[] = {0, 0, Height / 2}, kept[] = {0, 0, -1};
    const int value = 0;
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, place, kept, &value));
    cut->AddFilter(filter.Get());
    view.RemoveRep(box);
    view.AddRep(cut);
    view.Set({0, -40, 0}, {0, 1, 0}, {0.2f, 0, 1});
    for (const float width : {0.4f, 1.f, 1.7f}) {
        const float scale = width * GetPixelSize() / (2 * Radius);
        cut->SetMatrix(QRT4x4Matrix({scale, 0, 0}, {0, scale, 0}, {0, 0, 0.8f}, {0, 0, -4}));
        Draw(HidingFaces);
        const float end = 0.4f * Height - 4;
        for (float z = -3; z < end - 0.5f; z += 0.25f) {
            const std::vector<unsigned> colours = GetColors({0, 0, z}, 4);
            // The square has nine rows, so nine inked pixels are one for each row if the line is
            // upright and whole. The height stays half a unit below the cut, which has its own
            // border.
            EXPECT_EQ(std::ranges::count_if(colours, [](unsigned colour) { return colour != White; }), 9)
                << "one in each row: " << width << ' ' << z;
        }
        EXPECT_TRUE(HasInk({0, 0, end})) << "its border: " << width;
    }
    // The filter bag gives back the wire before it ends, since both are destroyed one by one here.
    view.RemoveRep(cut);
    cut->RemoveChild(*wire);
    cut->Destroy();
    wire->Destroy();
    view.AddRep(box);
}

/// The one beside the outline may be steep, though not as that of a box, or narrower than a line.
TEST_F(HiddenLinePictures, ShowBothSidesOfARodWithFewSidesFromAllAround)
{
    view.RemoveRep(box);
    // With so few sides the facet beside the outline may be turned well towards the eye or be
    // almost edge on. Turning by less than one side is enough, as the picture repeats after 360 /
    // sides degrees.
    for (const int sides : {4, 6, 8}) {
        QRTSurfacicRep* const rod = MakeSolidCylinder(sides);
        auto* const part = new QRT3DBagRep;
        part->AddChild(*rod);
        view.AddRep(part);
        for (const float size : {0.015f, 0.03f}) {
            part->SetMatrix(QRT4x4Matrix({size, 0, 0}, {0, size, 0}, {0, 0, 0.5f}, {0, 0, -5}));
            int lost = 0;
            for (int degrees = 0; degrees < 360 / sides; ++degrees) {
                const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180, c = std::cos(angle),
                            s = std::sin(angle);
                view.Set({-40 * c, -40 * s, 0}, {c, s, 0}, {0, 0, 1});
                // Frames the rod anew from each direction, so that its width in pixels depends on
                // how it is turned and not on the former view.
                view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1);
                Draw(HidingFaces);
                // Twenty rows in the middle. In each of them there must be at least two inked
                // pixels, one for each side of the rod.
                for (unsigned y = 90; y < 110; ++y) {
                    int inked = 0;
                    for (unsigned x = 0; x < Size; ++x)
                        inked += GetColor(x, y) != White;
                    lost += inked < 2;
                }
            }
            EXPECT_EQ(lost, 0) << sides << ' ' << size;
        }
        view.RemoveRep(part);
        part->RemoveChild(*rod);
        part->Destroy();
        rod->Destroy();
    }
    view.AddRep(box);
}

/// The last side before an outline may be hardly seen, and the next one lies far before it.
TEST_F(HiddenLinePictures, ShowThickOutlinesOfTubesWithFewSidesInTheirWholeWidth)
{
    constexpr unsigned Thickest = 7;
    QRTSurfacicRep* const tube = MakeSolidCylinder(18);
    auto* const part = new QRT3DBagRep;
    part->AddChild(*tube);
    part->SetThickness(Thickest);
    part->SetInheritanceMode(QRTInheritance::LineWidth);
    // The factors bring the tube to a radius of 3 and a length of 30, with its middle at the
    // origin. So its ends are far from the row that is counted.
    part->SetMatrix(QRT4x4Matrix({3 / Radius, 0, 0}, {0, 3 / Radius, 0}, {0, 0, 30 / Height}, {0, 0, -15}));
    view.RemoveRep(box);
    view.AddRep(part);
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        // Eighteen sides have 20 degrees each, so these steps turn it by one whole side.
        for (int degrees = 0; degrees < 20; ++degrees) {
            const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180, c = std::cos(angle),
                        s = std::sin(angle);
            view.Set({-40 * c, -40 * s, 0}, {c, s, 0}, {0, 0, 1});
            Draw(WithoutHidden);
            unsigned inked = 0;
            for (unsigned x = 0; x < Size; ++x)
                inked += GetColor(x, Size / 2) != White;
            // Two outlines of seven pixels each make exactly 14 in the middle row. A facet that
            // covers a part of a line would take some of them.
            EXPECT_EQ(inked, 2 * Thickest) << degrees;
        }
    }
    view.RemoveRep(part);
    part->RemoveChild(*tube);
    part->Destroy();
    tube->Destroy();
    view.AddRep(box);
}

/// There the plate comes much nearer from pixel to pixel. A post that stands before the disc still hides it.
TEST_F(HiddenLinePictures, ShowWhereADiscLiesOnAPlateThatIsSeenAlmostFromItsEdge)
{
    // Three copies of one cylinder: a plate of radius 40 whose top is at 0, a disc of radius 4 on
    // it, and a thin post that stands 10 nearer to the eye. Each gets its radius, its foot, its
    // height and its place along y.
    constexpr float DiscSize = 4, PostSize = 0.5f, Zoom = 6;
    QRTSurfacicRep* const body = MakeSolidCylinder(48);
    std::vector<QRT3DBagRep*> parts;
    view.RemoveRep(box);
    for (const auto& [radius, low, height, y] :
         {std::array{40.f, -1.f, 1.f, 0.f}, {DiscSize, 0, 1, 0}, {PostSize, 0, 2, -10}}) {
        auto* const part = parts.emplace_back(new QRT3DBagRep);
        part->SetMatrix(
            QRT4x4Matrix({radius / Radius, 0, 0}, {0, radius / Radius, 0}, {0, 0, height / Height}, {0, y, low}));
        part->AddChild(*body);
        view.AddRep(part);
    }
    // The sight falls by two to three hundredths of its length, so one looks along the plate. From
    // one row of pixels to the next the depth changes by many units there.
    for (const float slope : {0.02f, 0.025f, 0.03f}) {
        view.Set({0, -60, 60 * slope}, {0, 1, -slope}, {0, 0, 1});
        view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1);
        // The view is framed to the large plate first and then enlarged six times, so that the
        // disc fills the picture and the plate goes beyond it.
        view.SetZoom(Zoom * view.GetZoom());
        Draw(HidingFaces);
        int gaps = 0;
        for (float x = -0.9f * DiscSize; x < 0.9f * DiscSize; x += 0.05f)
            gaps += std::abs(x) > 1.5f * PostSize && !HasInk({x, -std::sqrt(DiscSize * DiscSize - x * x), 0});
        EXPECT_EQ(gaps, 0) << slope;
        // Straight ahead the foot is behind the post. What lets the foot show on the plate must
        // not let it show through the post.
        EXPECT_FALSE(HasInk({0, -DiscSize, 0})) << slope;
    }
    for (QRT3DBagRep* const part : parts) {
        view.RemoveRep(part);
        part->RemoveChild(*body);
        part->Destroy();
    }
    body->Destroy();
    view.AddRep(box);
}

/// … also of a ring whose edges are round.
TEST_F(HiddenLinePictures, ShowTheFootOfARoundRingOnAPlateThatIsSeenAlmostFromItsEdge)
{
    // The section is a circle of radius 2 with its middle at height 2, so the ring touches the
    // plate at z = 0 along a circle of radius 9. There is no edge at all where it does, just a
    // narrowing gap.
    constexpr float Radius = 9, Round = 2;
    constexpr int Corners = 24;
    Profile circle;
    for (int i = 0; i < Corners; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Corners;
        circle.push_back({Radius + Round * std::cos(angle), Round + Round * std::sin(angle)});
    }
    QRT3DRep* const parts[] = {MakeTurned(circle, 48, {0, 0, 1}), MakeTube(4, 0.1f, 40, -1, 0)};
    view.RemoveRep(box);
    for (QRT3DRep* const part : parts)
        view.AddRep(part);
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const float slope : {0.03f, 0.05f, 0.08f, 0.12f}) {
            view.SetProjectionType(projection);
            view.Set({0, -60, 60 * slope}, {0, 1, -slope}, {0, 0, 1});
            Draw(HidingFaces);
            int gaps = 0;
            // The front of the circle on which the ring rests, at up to 0.8 of its radius to both
            // sides.
            for (float x = -0.8f * Radius; x < 0.8f * Radius; x += 0.05f)
                gaps += !HasInk({x, -std::sqrt(Radius * Radius - x * x), 0});
            EXPECT_EQ(gaps, 0) << projection << slope;
        }
    for (QRT3DRep* const part : parts) {
        view.RemoveRep(part);
        part->Destroy();
    }
    view.AddRep(box);
}

/// Each fold hides them, also where one sees it almost exactly from its edge.
TEST_F(HiddenLinePictures, HideRingsInACorrugatedHose)
{
    // The hose is 200 long. Its radius swings between 25 and 35 with a fold for every 20 units.
    // The two points on the axis close it at both ends, so nothing can be seen from there.
    constexpr int Half = 100, Around = 48;
    constexpr float Pi = std::numbers::pi_v<float>;
    Profile wall = {{0, -Half}};
    std::vector<float> rings;
    for (int i = 1 - Half; i < Half; ++i) {
        const auto height = static_cast<float>(i);
        wall.push_back({30 + 5 * std::sin(height * Pi / 10), height});
        // end / 2 gives 0, 1, 1, 2, 2 and so on up to 48, so the points come in pairs: the end of
        // one piece and the start of the next are the same place. 96 points make the 48 pieces of
        // a ring. The rings have a radius of 20, within the narrowest part of the hose.
        for (int end = 1; end < 2 * Around + 1; ++end) {
            const float angle = 2 * Pi * static_cast<float>(end / 2) / Around;
            rings.insert(rings.end(), {20 * std::cos(angle), 20 * std::sin(angle), 0.8f * height});
        }
    }
    wall.push_back({0, Half});
    QRT3DRep* const parts[] = {
        MakeTurned(wall, Around, {0, 0, 1}),
        new QRT3DCustomRep(new QRT3DLineGP(rings.data(), static_cast<int>(rings.size()) / 3, 1, QRT3DLineGP::Segments),
                           Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 0, 255))};
    parts[1]->SetBoundingElement(parts[0]->GetBoundingElement());
    ShowInsteadOfBox(parts);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(8);
    int shown = 0;
    // Forty directions, steep and flat. The sight goes through the origin, since the eye is put
    // 260 times the sight back from it.
    for (int degrees = 20; degrees < 60; ++degrees) {
        const float angle = static_cast<float>(degrees) * Pi / 180;
        const QRTMathVectorf sight(std::cos(angle), 0.1f, std::sin(angle));
        view.Set(QRTMathPointf() - sight * 260.f, QRTMathDirectionf(sight), {0, 0, 1});
        Draw(Shading | Edges);
        // Adds up the rings' own colour over all pictures, which no other part has.
        for (int i = 0; i < Size * Size; ++i)
            shown += GetColor(i % Size, i / Size) == 0xFF00FF;
    }
    EXPECT_LE(shown, 6); // in forty pictures
    BringBoxBack(parts);
}

/// Beside the cut its wall is seen almost from the edge, and it is thinner than a pixel.
TEST_F(HiddenLinePictures, HideRingsRoundATubeThatIsCutOpen)
{
    // The rings are 0.2 outside of the tube. The cut takes away the near half, so one looks at the
    // inner wall of the far half, and the rings are behind it.
    constexpr int Around = 96, Border = 2; // pixels
    constexpr float Inner = 114, Outer = 116, Ring = 116.2f;
    std::vector<float> rings;
    for (float height = -300; height <= 300; height += 15)
        for (int end = 1; end < 2 * Around + 1; ++end) {
            // Pairs of points as in the hose: end / 2 rises with every second point, and 192
            // points form the 96 pieces of a ring.
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(end / 2) / Around;
            rings.insert(rings.end(), {Ring * std::cos(angle), Ring * std::sin(angle), height});
        }
    QRT3DRep* const parts[] = {
        MakeTube(Around, Inner, Outer, -400, 400),
        new QRT3DCustomRep(new QRT3DLineGP(rings.data(), static_cast<int>(rings.size()) / 3, 1, QRT3DLineGP::Segments),
                           Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 0, 255))};
    parts[1]->SetBoundingElement(parts[0]->GetBoundingElement());
    ShowInsteadOfBox(parts);
    // Keeps what lies at positive y. The view comes from negative y, so it looks into the opened
    // tube.
    const float middle[] = {0, 0, 0}, kept[] = {0, 1, 0};
    support->AddClippingPlane(1, middle, kept, 0);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(20);
    for (const float distance : {900.f, 1100.f}) {
        view.Set({0, -distance, 0}, {0, 1, 0}, {0, 0, 1});
        Draw(Shading | Edges);
        // Half the width of the opening in pixels, less two at each side. There the wall itself is
        // cut, and the rings may be seen past it.
        const int reach = static_cast<int>(Inner / GetPixelSize()) - Border;
        int shown = 0;
        for (int y = 0; y < Size; ++y)
            for (int x = Size / 2 - reach; x < Size / 2 + reach; ++x)
                shown += GetColor(x, y) == 0xFF00FF;
        EXPECT_EQ(shown, 0) << distance;
    }
    BringBoxBack(parts);
}

/// Each outline steps aside onto the other roller, which rises from there.
TEST_F(HiddenLinePictures, ShowOneWholeLineWhereTwoRollersTouch)
{
    // Two rollers of radius 8, whose axes are 16 apart, touch along the line x = 8, y = 0. There
    // the outline of each has the other roller right behind it.
    constexpr float Radius = 8, Length = 30;
    auto* const other = new QRT3DBagRep;
    other->SetMatrix(QRT4x4Matrix(QRTMathVectorf(2 * Radius, 0, 0)));
    other->AddChild(*MakeTube(48, 0.1f, Radius, -Length, Length, true));
    QRT3DRep* const rollers[] = {MakeTube(48, 0.1f, Radius, -Length, Length, true), other};
    view.RemoveRep(box);
    for (QRT3DRep* const roller : rollers)
        view.AddRep(roller);
    view.SetProjectionType(QRTPerspectiveProjection);
    for (const float aside : {-0.03f, 0.f, 0.03f})
        for (const float slope : {0.f, 0.3f, 0.5f, 0.6f, 1.f}) {
            // The eye is moved aside by 60 times the change of the sight, so it keeps looking at
            // (8, 0, 0). slope tilts the up direction, which turns the line in the picture up to
            // 45 degrees.
            view.Set({Radius - 60 * aside, -60, 0}, {aside, 1, 0}, {slope, 0, 1});
            Draw(HidingFaces);
            int gaps = 0;
            for (float z = -0.6f * Length; z < 0.6f * Length; z += 0.1f) {
                const std::vector<unsigned> colours = GetColors({Radius, 0, z}); // three rows
                // Numbers 3 to 5 are the middle row of the three by three pixels. If all of them
                // are white the line has a gap in this row.
                gaps += std::all_of(&colours[3], &colours[6], [](unsigned colour) { return colour == White; });
            }
            EXPECT_EQ(gaps, 0) << aside << ' ' << slope;
        }
    for (QRT3DRep* const roller : rollers) {
        view.RemoveRep(roller);
        roller->Destroy();
    }
    view.AddRep(box);
}

/// Exactly from the side the middle of a flat cushion has hardly anything but facets that are seen from the edge.
TEST_F(HiddenLinePictures, OutlineACushionWithoutGapsFromTheSide)
{
    // A rounded cushion of 64 by 32 pieces. Near its middle plane the facets stand almost upright,
    // so from the side a great many of them are seen from the edge.
    constexpr int Turns = 64, Rings = 32;
    constexpr float HalfWidth = 12.5f, HalfDepth = 4.2f, HalfHeight = 1.4f;
    std::vector<float> points;
    std::vector<int> triangles;
    for (int ring = 0; ring <= Rings; ++ring)
        for (int turn = 0; turn <= Turns; ++turn) {
            // The last turn uses the same angle as the first, so that both sides of the seam have
            // exactly equal points. At the poles out is set to exactly 0 for the same reason.
            const double up = std::numbers::pi * ring / Rings, around = 2 * std::numbers::pi * (turn % Turns) / Turns;
            const double out = ring % Rings ? std::sin(up) : 0, x = out * std::cos(around), y = out * std::sin(around);
            // The shape is found by scaling a point of the unit ball. Across, the third powers of
            // x and y are added, then the powers of 2.5 of that and of the height. -0.4 is -1 /
            // 2.5, so size brings the sum to 1.
            const double flat = std::cbrt(std::pow(std::abs(x), 3) + std::pow(std::abs(y), 3));
            const double size = std::pow(std::pow(flat, 2.5) + std::pow(std::abs(std::cos(up)), 2.5), -0.4);
            for (const double place : {HalfWidth * x, HalfDepth * y, HalfHeight * std::cos(up)})
                points.push_back(static_cast<float>(place * size));
            // A ring has Turns + 1 points, so the point below is that many farther on. At each
            // pole one of the two triangles of a piece would have no area and is left out.
            const int here = 3 * (ring * (Turns + 1) + turn), below = here + 3 * (Turns + 1);
            if (ring > 0 && ring < Rings && turn < Turns)
                triangles.insert(triangles.end(), {here, below, here + 3});
            if (ring < Rings - 1 && turn < Turns)
                triangles.insert(triangles.end(), {here + 3, below, below + 3});
        }
    const float normal[] = {0, 0, 1};
    auto* const cushion = new QRT3DCustomRep(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3,
                                                             triangles.data(), static_cast<int>(triangles.size() / 3),
                                                             nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
                                             Boxes::faceLook);
    cushion->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 14, 0));
    view.RemoveRep(box);
    view.AddRep(cushion);
    view.Set({0, -50, 0}, {0, 1, 0}, {0, 0, 1});
    const float usual = view.GetZoom();
    for (const float zoom : {0.2f, 0.3f, 0.4f, 0.5f, 0.6f, 0.8f}) {
        view.SetZoom(zoom * usual);
        Draw(WithoutHidden);
        // A column that meets the cushion must have ink in the upper and in the lower half of the
        // picture. One with ink in just one of them is a gap. Below two are allowed, at the ends
        // where the two outlines come together.
        int columns = 0, gaps = 0;
        for (unsigned x = 0; x < Size; ++x) {
            int above = 0, below = 0;
            for (unsigned y = 0; y < Size; ++y)
                (y < Size / 2 ? below : above) += GetColor(x, y) != White;
            columns += above + below > 0;
            gaps += (above > 0) != (below > 0);
        }
        EXPECT_GT(columns, Size / 4) << zoom;
        EXPECT_LT(gaps, 2) << zoom; // at an end
    }
    view.RemoveRep(cushion);
    cushion->Destroy();
    view.AddRep(box);
}

/// The box has its own border in the same pixels.
TEST_F(HiddenLinePictures, ShowCurvesAtTheLowerBorderOfABoxThatIsSeenAlmostFromTheSide)
{
    // The curve runs along the lower front edge of the box or up to one unit before it. The box's
    // own line is in the same pixels but has another colour, so black is looked for.
    constexpr unsigned Black = 0;
    for (const float before : {0.f, 0.1f, 1.f}) {
        const float ends[] = {-4, -3 - before, -2, 4, -3 - before, -2};
        auto* const curve = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Segments),
                                               Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0));
        curve->SetBoundingElement(box->GetBoundingElement());
        view.AddRep(curve);
        // Seen almost from the side, with three or nine hundredths of slope. The lower side of the
        // box and its border come close together in the picture.
        for (const float slope : {0.03f, 0.09f}) {
            view.Set({0, -60, 60 * slope}, {0, 1, -slope}, {0, 0, 1});
            view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1);
            Draw(HidingFaces);
            int gaps = 0;
            for (float x = -3.9f; x < 3.9f; x += 0.05f)
                gaps += !std::ranges::count(GetColors({x, ends[1], ends[2]}), Black);
            EXPECT_EQ(gaps, 0) << before << ' ' << slope;
        }
        view.RemoveRep(curve);
        curve->Destroy();
    }
}

/// Steep faces step back far enough for their edges, however few pixels there are.
TEST_F(HiddenLinePictures, ShowAllEdgesOfASmallBox)
{
    constexpr int Views = 60;
    // Half the size of the box along each axis, and the angle in radians by which each view is
    // turned against the one before. With the heights evenly spaced the 60 views spread over the
    // whole ball.
    constexpr float Half[] = {5, 3, 2}, Golden = 2.4f, Edgewise = 0.02f;
    int lost = 0;
    for (int i = 0; i < Views; ++i) {
        // Runs from 59 / 60 down to -59 / 60, so the sight is nowhere exactly along z, where the
        // up direction would be of no use.
        const float height = 1 - (2 * i + 1) / float{Views}, across = std::sqrt(1 - height * height);
        const std::array<float, 3> sight{across * std::cos(Golden * i), across * std::sin(Golden * i), height};
        view.Set(QRTMathPointf(-40 * sight[0], -40 * sight[1], -40 * sight[2]), {sight[0], sight[1], sight[2]},
                 {0, 0, 1});
        Draw(HidingFaces);
        for (int edge = 0; edge < 12; ++edge) {
            // The twelve edges come in four groups of three. The rest by 3 tells the axis along
            // which the edge runs, and the two signs its place on the other two. Number 7 runs
            // along y, at z = -2 and x = 5.
            const int along = edge % 3, first = (along + 1) % 3, second = (along + 2) % 3;
            const float one = edge / 3 % 2 ? 1 : -1, other = edge / 6 ? 1 : -1;
            // An edge is seen if one of its two faces is turned to the eye. For this the outward
            // direction is compared with the sight, and below 0.02 both faces are turned away or
            // seen from the edge, so the edge is passed over.
            if (std::max(-one * sight[first], -other * sight[second]) < Edgewise)
                continue;
            // Five places on each edge, none of them at a corner, where another edge could stand
            // in for a missing one.
            for (const float part : {-0.8f, -0.4f, 0.f, 0.4f, 0.8f}) {
                std::array<float, 3> place;
                place[along] = part * Half[along];
                place[first] = one * Half[first];
                place[second] = other * Half[second];
                lost += !HasInk({place[0], place[1], place[2]});
            }
        }
    }
    EXPECT_EQ(lost, 0);
}

/// Faces and edges are cut finer than the eight sides that the body has, and so are its outlines.
TEST_F(HiddenLinePictures, OutlineRefinedBodiesAsTheyAreShown)
{
    // The body has eight sides, which the refined rep made from it divides further. Outlines of
    // the eight sides would run within those of the round shape that is shown.
    constexpr int Sides = 8, Steps = 5;
    QRTSurfacicRep* const body = MakeCylinder(Sides, true);
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        body->SetGeomFaceAttribut(i, Boxes::faceLook);
    // The refined rep is a body of its own, and both are destroyed separately at the end.
    auto* const refined = static_cast<QRT3DRep*>(QRTMakeUVRep(*body));
    refined->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, Height, 0));
    view.RemoveRep(box);
    view.AddRep(refined);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(12);
    // Points in cylinder coordinates. A negative radius gives the opposite side, which is how the
    // eye is placed across from the angle that is looked at.
    const auto at = [](float radius, float angle, float z) {
        return QRTMathPointf(radius * std::cos(angle), radius * std::sin(angle), z);
    };
    constexpr float Quarter = std::numbers::pi_v<float> / 2, Side = 4 * Quarter / Sides;
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    for (const int mode : {int{HidingFaces}, int{WithoutHidden}})
        for (int step = 0; step < Steps; ++step) {
            const float angle = Side * static_cast<float>(step) / Steps;
            view.Set(at(-90, angle, 100), {std::cos(angle), std::sin(angle), -1}, {0, 0, 1});
            support->SetViewMode(AnyForm, 0);
            Draw(mode);
            // The eye is on the other side and above, so the lower rim at this angle is behind the
            // body and must not be seen.
            EXPECT_FALSE(HasInk(at(Radius, angle, 0), 0)) << step << ": the rim behind it";
            // A quarter turn to each side is where a round wall has its outline. It has to be
            // there at each step and not jump from side to side with the coarse body.
            for (const float side : {-Quarter, Quarter})
                EXPECT_TRUE(HasInk(at(Radius, angle + side, Height / 2))) << step;
            for (int i = 0; i < Sides; ++i) {
                const float middle = Side * (static_cast<float>(i) + 0.5f);
                // The middle of each of the eight sides, on the full circle of the upper rim. The
                // straight side would run at cos(22.5°) = 0.92 of the radius there. At 0.85, on
                // the top face, there must be no line.
                EXPECT_TRUE(HasInk(at(Radius, middle, Height))) << step;
                EXPECT_FALSE(HasInk(at(Radius * 0.85f, middle, Height), 0)) << step;
            }
        }
    view.RemoveRep(refined);
    refined->Destroy();
    body->Destroy();
    view.AddRep(box);
}

/// Also where these have no edges, before and after a file.
TEST_F(HiddenLinePictures, RefinableBodiesHaveOutlinesInTheirLook)
{
    constexpr unsigned Blue = 0x1428A0;
    constexpr int Sides = 96;
    view.RemoveRep(box);
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // Shows one rep by itself, frames it and counts the pixels in the colour of the common edge
    // look. It works on the base class, since what is read from a file comes as such.
    const auto countBlue = [&](QRTRep& rep, int mode) {
        auto& part = static_cast<QRT3DRep&>(rep);
        part.SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, std::hypot(Radius, Height / 2), 0));
        view.AddRep(&part);
        view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1);
        support->SetViewMode(AnyForm, 0);
        Draw(mode);
        view.RemoveRep(&part);
        int count = 0;
        for (unsigned i = 0; i < Size * Size; ++i)
            count += GetColor(i % Size, i / Size) == Blue;
        return count;
    };
    // Bodies with and without edges, with thin and with wide lines. Without edges the blue pixels
    // are outlines, which must take the look that is set for edges.
    for (const bool hasEdges : {false, true})
        for (const unsigned thickness : {1u, 4u}) {
            const QRTInternal::OwnRep<QRTSurfacicRep> body(MakeCylinder(Sides, true, false, hasEdges));
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
                body->SetGeomFaceAttribut(i, Boxes::faceLook);
            QRTGraphicAttributeSet look = Boxes::edgeLook;
            look.SetThickness(thickness);
            body->SetGeomEdgesAttribut(look);
            // Three reps are compared: the body itself, the refinable one made from it, and one
            // that was written and read again. OwnRep ends them when their scope is left, so a
            // failed ASSERT leaves none behind.
            const QRTInternal::OwnRep<QRTRep> refinable(QRTMakeUVRep(*body));
            QRTVizUVRStreamOptions options(QRTUVBodies);
            void* bytes = nullptr;
            std::size_t size = 0;
            QRTRep* read = nullptr;
            ASSERT_TRUE(SUCCEEDED(QRTWriteUVR(body.get(), bytes, size, options)));
            ASSERT_TRUE(SUCCEEDED(QRTReadUVR(bytes, size, read)));
            // The bytes were allocated by the writer and are freed here, once the reader is
            // through with them.
            std::free(bytes);
            const QRTInternal::OwnRep<QRTRep> fromFile(read);
            for (const int mode : {Shading | Outlines, int{WithoutHidden}}) {
                // The plain body of 96 sides gives the number, and both others may differ by a
                // tenth. It has to be above 50, so that three empty pictures don't pass.
                const int expected = countBlue(*body, mode);
                EXPECT_GT(expected, 50) << hasEdges << thickness << ' ' << mode;
                for (QRTRep* const rep : {refinable.get(), fromFile.get()})
                    EXPECT_NEAR(countBlue(*rep, mode), expected, expected / 10)
                        << hasEdges << thickness << ' ' << mode << (rep == read ? " from a file" : "");
            }
        }
    view.AddRep(box);
}

/// Not along the eight sides that the body has, nor from the start of each piece into which it is cut.
TEST_F(HiddenLinePictures, RefinedEdgesAreDashedAlongTheirCurve)
{
    constexpr int Sides = 8, LongDashes = 4;
    // The part is moved away from the origin. Dashes that were measured with or without this shift
    // would fall elsewhere, and the places below go through the same matrix.
    const QRT4x4Matrix place(QRTMathVectorf(3, -2, 1));
    view.RemoveRep(box);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(10);
    // 140 places on an arc, counted without a square around them. The eye is at negative x, so
    // angles around 0 are on the far side.
    const auto countInk = [&](float radius, float z) { // on the far half
        int count = 0;
        for (float angle = -0.7f; angle < 0.7f; angle += 0.01f) {
            QRTMathPointf point(radius * std::cos(angle), radius * std::sin(angle), z);
            place.multiply(point);
            count += HasInk(point, 0);
        }
        return count;
    };
    // most is the largest number of inked places that still passes for dashes, and at 140 the line
    // would be whole. The lower edge at z = 0 is hidden on the far side, so it is dashed although
    // its own type is plain.
    const struct
    {
        const char* what;
        int lineType, mode;
        float z;
        int most;
    } cases[] = {{"a dashed edge", LongDashes, Edges, Height, 110},
                 {"one that is an outline too", LongDashes, Shading | Edges | Outlines | HidingFaces, Height, 78},
                 {"a hidden one", 1, HidingFaces | HiddenEdges, 0, 110}};
    for (const auto& [what, lineType, mode, z, most] : cases) {
        QRTSurfacicRep* const body = MakeCylinder(Sides, true);
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        look.SetLineType(lineType);
        body->SetGeomEdgesAttribut(look);
        for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
            body->SetGeomFaceAttribut(i, Boxes::faceLook);
        auto* const refined = static_cast<QRT3DRep*>(QRTMakeUVRep(*body));
        // The refined rep stands by itself from here on, so the body it came from can end before
        // the picture is drawn.
        body->Destroy();
        refined->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, Height, 0));
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(place);
        bag->AddChild(*refined);
        view.AddRep(bag);
        view.Set({-90, 0, 100}, {1, 0, -1}, {0, 0, 1});
        support->SetViewMode(AnyForm, 0);
        Draw(mode);
        const int along = countInk(Radius, z);
        EXPECT_GT(along, 30) << what;
        EXPECT_LT(along, most) << what;
        // The middles of the eight straight sides are at 0.92 of the radius, close to this arc.
        // Ink here would mean that the dashes follow the coarse body.
        EXPECT_EQ(countInk(Radius * 0.93f, z), 0) << what;
        view.RemoveRep(bag);
        bag->Destroy();
    }
    view.AddRep(box);
}

/// Where they are outlines too these don't fill the gaps.
TEST_F(HiddenLinePictures, RoundEdgesAreDashedWhereTheirBodyEnds)
{
    constexpr int Sides = 64, LongDashes = 4;
    QRTSurfacicRep* const body = MakeSolidCylinder(Sides);
    auto *const group = new QRT3DBagRep, *const all = new QRT3DBagRep;
    group->AddChild(*body);
    all->AddChild(*group);
    view.RemoveRep(box);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(10);
    view.Set({-90, 0, 100}, {1, 0, -1}, {0, 0, 1});
    // Gives a line type to the body's edges, or leaves these plain and lets the group lend it. The
    // same function with type 1 gives the whole line, so that the dashed one can be measured
    // against it.
    const auto countInk = [&](int lineType, QRT3DRep* shown, bool isLent) { // on the far half
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        look.SetLineType(isLent ? 1 : lineType);
        body->SetGeomEdgesAttribut(look);
        group->SetLineType(lineType);
        group->SetInheritanceMode(isLent ? QRTInheritance::LineType : 0);
        view.AddRep(shown);
        Draw(Shading | Edges | Outlines | HidingFaces);
        view.RemoveRep(shown);
        int count = 0;
        for (float angle = -0.7f; angle < 0.7f; angle += 0.01f)
            count += HasInk({Radius * std::cos(angle), Radius * std::sin(angle), Height}, 0);
        return count;
    };
    const struct
    {
        const char* what;
        QRT3DRep* shown;
        bool isLent;
    } cases[] = {{"a body", body, false},
                 {"in a group", group, false},
                 {"that lends the dashes", group, true},
                 {"in another group", all, true}};
    // The four cases reach the same body by different ways: alone, in one group, with the dashes
    // lent, and in two groups. In each of them dashes have to leave between 30 and 60 of 100
    // places.
    for (const auto& [what, shown, isLent] : cases) {
        const int full = countInk(1, shown, isLent), dashed = countInk(LongDashes, shown, isLent);
        EXPECT_GT(dashed, 0.3 * full) << what;
        EXPECT_LT(dashed, 0.6 * full) << what;
    }
    // Ends the body too, as it hangs in group and that in all.
    all->Destroy();
    view.AddRep(box);
}

/// One sees through glass, also where it is cut. The box of surfaces is open there.
TEST_F(HiddenLinePictures, BorderWhereSolidsAndSurfacesAreCut)
{
    // Copies the looks of a stored box one by one and lets the caller change each. The rep owns
    // its looks, so the changed copy has to be given back with SetAttribut.
    const auto makeBox = [&](const std::function<void(QRTGraphicAttributeSet&)>& change) {
        auto* const rep = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
        for (int i = 0; i < rep->GetGPSize(); ++i) {
            QRTGraphicAttributeSet look = rep->GetAttribut(i);
            change(look);
            rep->SetAttribut(i, look);
        }
        rep->SetBoundingElement(box->GetBoundingElement());
        return rep;
    };
    QRT3DRep* const glass = makeBox([](QRTGraphicAttributeSet& look) { look.SetTransparentMode(1); });
    // Solids become surfaces, and other looks stay as they are. What is cut then has no inside,
    // and no cap closes it.
    QRT3DRep* const open = makeBox([](QRTGraphicAttributeSet& look) {
        if (look.GetType() == QRTGraphicAttributeSet::SolidType)
            look.SetType(QRTGraphicAttributeSet::SurfaceType);
    });
    const float middle[] = {0, 0, 0};
    const int value = 0;
    auto* const cut = new QRT3DFilterBagRep;
    cut->SetBoundingElement(box->GetBoundingElement());
    view.RemoveRep(box);
    view.AddRep(cut);
    for (QRT3DRep* const rep : {box, glass, open}) {
        const bool isGlass = rep == glass;
        cut->AddChild(*rep);
        // Four turns: the first two cut with a filter on the bag, the last two with a plane of the
        // whole view. Even ones keep the left half, so the cap looks to the eye at the right; odd
        // ones keep the right half and the cap is on the far side.
        for (const int turn : {0, 1, 2, 3}) {
            const float kept = turn % 2 ? 1.f : -1.f; // the cap lies behind the box, or is seen
            const float normal[] = {kept, 0, 0};
            QRTVisClippingFilter* const filter = QRTVisClippingFilter::Create(1, middle, normal, &value);
            if (turn < 2)
                cut->AddFilter(filter);
            else
                support->AddClippingPlane(1, middle, normal, 0); // of the whole view
            Draw(HidingFaces);
            for (const QRTMathPointf& point : {QRTMathPointf(0, 0, 2), QRTMathPointf(0, -3, 0.5f)})
                EXPECT_TRUE(HasInk(point)) << turn << isGlass;
            // The lower border of the cap is seen if the cap is, or through glass. The middle of
            // the cut must be free in all cases, as a cap is an area without lines.
            EXPECT_EQ(HasInk({0, 0.5f, -2}), kept < 0 || isGlass) << turn;
            EXPECT_FALSE(HasInk({0, 0.5f, 0.5f})) << turn << isGlass;
            // The hidden edge is at x = -5, so it exists just where the left half is kept, and
            // shows only through glass.
            EXPECT_EQ(HasInk(hiddenEdge), kept < 0 && isGlass) << turn;
            // Both ways are undone after each turn, whichever was used, so the next one starts
            // uncut.
            cut->RemoveFilter(filter);
            support->RemoveClippingPlane();
            filter->Release();
        }
        cut->RemoveChild(*rep);
    }
    view.RemoveRep(cut);
    glass->Destroy();
    open->Destroy();
    cut->Destroy();
    view.AddRep(box);
}

TEST_F(HiddenLinePictures, BorderABoreThatIsCutWithoutGaps)
{
    // The plane is half a unit beside the axis of the bore and keeps what is left of it. It meets
    // the wall of the bore at y = ±sqrt(25 - 0.25) = ±4.97, and along these two lines the cut has
    // its inner borders.
    constexpr float Radius = 5, Length = 8, Off = 0.5f;
    auto* const cut = new QRT3DFilterBagRep;
    QRT3DRep* const tube = MakeTube(48, Radius, 7, -Length, Length, true);
    const float place[] = {Off, 0, 0}, kept[] = {-1, 0, 0};
    const int value = 0;
    const auto filter = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, place, kept, &value));
    cut->AddChild(*tube);
    cut->AddFilter(filter.Get());
    view.RemoveRep(box);
    view.AddRep(cut);
    int gaps = 0;
    // The sight is turned a few hundredths to either side, and the up direction is tilted, so the
    // borders take many places among the pixels. One unit at each end is left out.
    for (const float slant : {-0.08f, -0.04f, 0.04f, 0.08f}) {
        view.Set(QRTMathPointf(40, -40 * slant, 3), {-1, slant, 0}, {0, 0.03f, 1});
        Draw(HidingFaces);
        for (const float side : {-1.f, 1.f})
            for (float z = 1 - Length; z < Length - 1; z += 0.1f)
                gaps += !HasInk({Off, side * std::sqrt(Radius * Radius - Off * Off), z});
    }
    EXPECT_EQ(gaps, 0);
    view.RemoveRep(cut);
    cut->RemoveChild(*tube);
    cut->Destroy();
    tube->Destroy();
    view.AddRep(box);
}

/// By two groups that end in the same plane, one before it and one behind.
TEST_F(HiddenLinePictures, ShowTheInnerCornerWhereAQuarterIsTakenOut)
{
    QRTSurfacicRep* const body = MakeSolidCylinder(200);
    // Two groups cut the same body. One keeps the half with positive x, the other the upper half
    // of what has negative x. Together they lack one quarter, and the inner corner of this gap
    // runs along y at x = 0 and half height.
    constexpr float Middle = Height / 2;
    const float places[] = {0, 0, 0, 0, 0, Middle}, behind[] = {1, 0, 0}, before[] = {-1, 0, 0, 0, 0, 1};
    const int unused[] = {0, 0};
    auto* const both = new QRT3DBagRep;
    for (const int planes : {1, 2}) {
        auto* const cut = new QRT3DFilterBagRep;
        cut->AddChild(*body);
        // The array of places holds two planes of three floats, and the case with a single one
        // reads just the first. The filter is released by its QRTRef at the end of the statement,
        // after the bag has it.
        cut->AddFilter(QRTRef<QRTVisClippingFilter>::Take(
                           QRTVisClippingFilter::Create(planes, places, planes == 1 ? behind : before, unused))
                           .Get());
        both->AddChild(*cut);
    }
    view.RemoveRep(box);
    view.AddRep(both);
    view.Set({-20, 12, Middle - 20}, {20, -12, 20}, {0, 1, 0});
    for (const int mode : {HidingFaces, WithoutHidden}) {
        Draw(mode);
        // The mode that was just drawn is switched off again, so that the next round has its own
        // alone.
        support->SetViewMode(mode, 0);
        int gaps = 0;
        for (float y = -0.9f * Radius; y < 0.9f * Radius; y += 0.1f)
            gaps += !HasInk({0, y, Middle});
        EXPECT_EQ(gaps, 0) << mode;
        // A place on the flat wall of the gap, below the corner. The two pieces meet in this
        // plane, but no line may show that.
        EXPECT_FALSE(HasInk({0, 0, Middle / 2})) << mode;
    }
    view.RemoveRep(both);
    both->Destroy();
    view.AddRep(box);
}

/// Also on paper, where lines are several pixels wide.
TEST_F(HiddenLinePictures, DashHiddenBordersOfCuts)
{
    constexpr int Scale = 4, Places = 500;
    const float middle[] = {0, 0, 0}, kept[] = {1, 0, 0};
    // The right half is kept and seen from the right, so the cap is at the back. Its border at y =
    // 3 is hidden, and runs along z at x = 0.
    support->AddClippingPlane(1, middle, kept, 0);
    support->SetViewMode(HidingFaces | HiddenEdges, 1);
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    view.AddRef();
    support->AddViewpoint(&view, 1);
    // The page has four times as many pixels in each direction as the support. To find a place on
    // it the view is projected for a picture of 800 by 800 with a unit that is four times smaller.
    const float mm = support->GetMMInSupportUnit() / Scale;
    view.SetZoom(4 * view.GetZoom());
    int expected = 0;
    for (const float turn : {0.f, 0.3f, 0.785f, 1.2f, 1.571f}) { // of the view, so that the line lies at any angle
        // The up direction is turned from upright to lying, so the same border appears at five
        // angles. Dashes must have the same length at each of them.
        view.Set({20, -22, 20}, {-20, 25, -20}, {std::sin(turn) * 0.78f, std::sin(turn) * 0.62f, std::cos(turn)});
        const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*support, Scale));
        int inked = 0, dashes = 0;
        bool wasInked = false;
        for (int i = 0; i < Places; ++i) {
            QRTMathPoint2Df pixel;
            view.ComputePixelFromModel({0, 3, -1.9f + 3.8f * static_cast<float>(i) / Places}, pixel, Scale * Size,
                                       Scale * Size, mm, 1);
            unsigned red, green, blue;
            // The row is turned round as in GetColors, with the height of the page.
            page->GetColorAtPixel(static_cast<unsigned>(pixel.x), Scale * Size - 1 - static_cast<unsigned>(pixel.y),
                                  &red, &green, &blue, nullptr);
            const bool isInked = red < 255;
            inked += isInked;
            // Counts where a dash begins, besides the inked places. About half of the 500 places
            // have to be inked.
            dashes += isInked && !wasInked;
            wasInked = isInked;
        }
        EXPECT_NEAR(inked, Places / 2, Places / 5) << turn;
        EXPECT_NEAR(dashes, expected ? expected : dashes, 2) << turn;
        // The first angle sets the number of dashes, and the others are compared with it, with two
        // more or fewer allowed.
        expected = expected ? expected : dashes;
    }
    support->RemoveViewpoint(&view);
    support->RemoveClippingPlane();
}

/// A pin through the box, which has no hole for it: the border of the box ends there, also where the pin is the longer one.
TEST_F(HiddenLinePictures, CoverCutPartsBySmallerOnes)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // The box is scaled to reach 1, 9 and 2, so its corners are sqrt(1 + 81 + 4) = 9.27 away. The
    // matrix then turns its long side upright.
    QRT3DRep* const pin = Boxes::MakePackedBoxOf({0.2f, 3, 1});
    pin->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 9.3f, 0));
    auto* const placed = new QRT3DBagRep;
    placed->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {}));
    placed->AddChild(*pin);
    auto* const cut = new QRT3DFilterBagRep;
    // The plane y = 0 keeps what is behind it. On it the pin takes the strip from x = -1 to 1, and
    // the box goes from -5 to 5 and is cut through at z = ±2.
    const float middle[] = {0, 0, 0}, kept[] = {0, 1, 0};
    const int value = 0;
    cut->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, kept, &value)).Get());
    view.RemoveRep(box);
    view.AddRep(cut);
    // The pin is added before the box. What is part of which is to be decided by their sizes and
    // not by their order.
    cut->AddChild(*placed);
    cut->AddChild(*box);
    for (const int mode : {int{HidingFaces}, int{WithoutHidden}}) {
        Draw(mode);
        // Within the pin the top border of the box must not be seen, but beside it it must. At (1,
        // 0, 1) the pin's own border has to show, as the pin is what one sees there.
        EXPECT_FALSE(HasInk({0, 0, 2})) << mode;
        EXPECT_TRUE(HasInk({3, 0, 2})) << mode;
        EXPECT_TRUE(HasInk({1, 0, 1})) << mode;
    }

    // Also where the cut runs along an edge, which ends in the pin
    const float half = std::sqrt(0.5f);
    auto* const turned = new QRT3DBagRep;
    // Turns the box by 45 degrees and moves it so that its upright edge at (-5, -3) comes to the z
    // axis: -5h - 3h + 8h = 0 and 5h - 3h - 2h = 0 for h = sqrt(0.5). That edge now lies in the
    // plane of the cut and in the middle of the pin.
    turned->SetMatrix(QRT4x4Matrix({half, -half, 0}, {half, half, 0}, {0, 0, 1}, {8 * half, -2 * half, 0}));
    cut->RemoveChild(*box);
    turned->AddChild(*box);
    cut->AddChild(*turned);
    Draw(WithoutHidden);
    EXPECT_FALSE(HasInk({0, 0, 1}));
    EXPECT_TRUE(HasInk({1, 0, 1}));
    EXPECT_TRUE(HasInk({3, 0, 2}));
    turned->RemoveChild(*box);
    // ShowBoxAgain expects the box right below the group, so it goes back there before the call.
    // The pin and both bags end with the group.
    cut->AddChild(*box);
    ShowBoxAgain(*cut);
}

/// A sheet that stands on the box is only a line from there. It has so many facets that the engine parts the picture in cells.
TEST_F(HiddenLinePictures, ShowWhatLiesBehindCutSheetsSeenFromTheEdge)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    constexpr int Columns = 1000;
    // The sheet stands in the plane y = 0, from z = 2 to 4, on top of the box. Each of the 1000
    // columns adds two points and two triangles, with corner 0 to 3 counted from the left column's
    // lower point.
    std::vector<float> points{-2, 0, 2, -2, 0, 4};
    std::vector<int> triangles;
    for (int i = 0; i < Columns; ++i) {
        const float x = -2 + 4 * static_cast<float>(i + 1) / Columns;
        points.insert(points.end(), {x, 0, 2, x, 0, 4});
        for (const int corner : {0, 2, 1, 1, 2, 3})
            triangles.push_back(3 * (2 * i + corner));
    }
    const float normal[] = {0, -1, 0}, middle[] = {0, 0, 0}, kept[] = {-1, 0, 0};
    const int value = 0;
    auto* const sheet =
        new QRT3DCustomRep(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3, triangles.data(),
                                           2 * Columns, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
                           Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, 200, 120, 40));
    sheet->SetBoundingElement(QRT3DBoundingSphere({0, 0, 3}, 2.3f, 0));
    auto* const cut = new QRT3DFilterBagRep;
    cut->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, kept, &value)).Get());
    view.RemoveRep(box);
    view.AddRep(cut);
    cut->AddChild(*box);
    cut->AddChild(*sheet);
    // The view looks along x, in the plane of the sheet, at the side from which the plane has cut
    // both parts.
    view.Set({20, 0, 0}, {-1, 0, 0}, {0, 0, 1});
    Draw(WithoutHidden);
    // The sheet has to be seen as a line at y = 0. The places beside it lie on the upper border of
    // the cut box, which the sheet must not hide to its left or right.
    EXPECT_TRUE(HasInk({0, 0, 3}));
    for (const float y : {-2.5f, -1.5f, -0.5f, 0.5f, 1.5f, 2.5f})
        EXPECT_TRUE(HasInk({0, y, 2})) << y;
    ShowBoxAgain(*cut);
}

/// As an exact drawing does, also on the sides that turn away, and in the colour of the part's lines.
TEST_F(HiddenLinePictures, BorderWhereSolidsAreCutToAPolygon)
{
    // Gives x and y of each corner in turn: the cosine of an angle less a quarter turn is its
    // sine. The circle has 36 corners and a radius of 2.5.
    std::vector<float> circle;
    for (int i = 0; i < 36; ++i)
        for (const double shift : {0., std::numbers::pi / 2})
            circle.push_back(2.5f * static_cast<float>(std::cos(std::numbers::pi * i / 18 - shift)));
    // lines are places that must be inked in the colour of the edges and blanks are ones that must
    // not. boundary lies on the outline of the polygon itself, which is drawn on demand.
    const struct
    {
        const char* what;
        std::vector<float> polygon;
        std::vector<QRTMathPointf> lines, blanks;
        QRTMathPointf boundary;
    } cases[] = {
        {"a square", {-3, -2, 3, -2, 3, 2, -3, 2}, {{-3, 0, 2}, {0, 2, 2}, {3, -2, 1}}, {{0, -2, 1}}, {0, -2, 0}},
        {"with a hollow",
         {-3, -2, 3, -2, 3, 0, 0, 0, 0, 2, -3, 2},
         {{-3, 0, 2}, {1.5f, 0, 2}, {0, 1, 2}, {3, 0, -1}, {3, -2, 1}},
         {{0, -2, 1}, {3, -1, 1}, {1.5f, 1, 2}},
         {0, -2, 0}},
        {"round",
         circle,
         {{2.5f, 0, 2}, {0, 2.5f, 2}, {0, -2.5f, -2}},
         {{1.6f, -1.92f, 1}, {1.25f, -2.17f, 1}},
         {0, -2.5f, 0}},
    };
    const unsigned ofEdges = Boxes::edgeLook.GetColorWord() >> 8;
    auto* const cut = new QRT3DFilterBagRep;
    cut->SetBoundingElement(box->GetBoundingElement());
    cut->AddChild(*box);
    view.RemoveRep(box);
    view.AddRep(cut);
    // Three polygons, with and without their outline, by depth and by the engine. A new filter is
    // made for each picture and taken out after it.
    for (const auto& [what, polygon, lines, blanks, boundary] : cases)
        for (const unsigned showsBoundary : {0, 1})
            for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
                QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
                QRTVisPolygonalScissorFilter* const filter =
                    QRTVisPolygonalScissorFilter::Create(static_cast<int>(polygon.size() / 2), polygon.data(),
                                                         {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Boxes::edgeLook);
                filter->SetBoundariesVisible(showsBoundary);
                cut->AddFilter(filter);
                Draw(WithoutHidden);
                for (const QRTMathPointf& point : lines)
                    EXPECT_EQ(GetInk(point), ofEdges) << what << showsBoundary << !engine << point.x << ' ' << point.y;
                // For the circle the blanks lie on the cut wall, where its flat pieces meet. A
                // cylinder has no lines there, so these must not have any either.
                for (const QRTMathPointf& point : blanks)
                    EXPECT_FALSE(HasInk(point)) << what << showsBoundary << !engine << point.x << ' ' << point.y;
                // The outline of the polygon shows exactly if it was asked for. The other lines
                // are the same in both cases, so it must not take their place.
                EXPECT_EQ(HasInk(boundary), showsBoundary != 0) << what << !engine;
                cut->RemoveFilter(filter);
                filter->Release();
            }
    ShowBoxAgain(*cut);
}

/// Unless there are so many that nobody would wait.
TEST_F(HiddenLinePictures, AreExactWhereSectionsCutSolids)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // A half circle of 41 points as a profile, which gives 40 pieces where the other cases have
    // two or three. For it the lines aren't exact, and no places are named.
    std::vector<float> round;
    for (int i = 0; i <= 40; ++i)
        for (const double shift : {0., std::numbers::pi / 2})
            round.push_back(2.5f * static_cast<float>(std::cos(std::numbers::pi * i / 40 - shift)));
    const struct
    {
        const char* what;
        std::vector<float> profile;
        bool isExact;
        std::vector<QRTMathPointf> lines, blanks;
    } cases[] = {
        {"a quarter", {9, 0, 0, 0, 0, -9}, true, {{3, 0, 2}, {0, 0, 0}, {0, -1.5f, 2}}, {{3, 0, 0}, {0, -1.5f, 0}}},
        {"a step",
         {9, -1, 1, -1, 1, 1, -9, 1},
         true,
         {{3, -1, 2}, {1, -1, 0}, {1, 0, 2}, {-3, 1, 2}},
         {{3, -1, 0}, {-3, 1, 0}}},
        {"round", round, false, {}, {}},
    };
    auto* const cut = new QRT3DFilterBagRep;
    cut->AddChild(*box);
    view.RemoveRep(box);
    view.AddRep(cut);
    for (const auto& [what, profile, isExact, lines, blanks] : cases) {
        const QRTRef<QRTVisFilter> filter = MakeSections(profile);
        cut->AddFilter(filter.Get());
        Draw(WithoutHidden);
        // The support tells whether the picture was made by the engine or by depth. So the first
        // two have to be computed, and the third one has to be left to the depths.
        EXPECT_EQ(support->GetLetter()->AreOutlinesExact(), isExact) << what;
        for (const QRTMathPointf& point : lines)
            EXPECT_TRUE(HasInk(point)) << what << point.x << ' ' << point.y;
        for (const QRTMathPointf& point : blanks)
            EXPECT_FALSE(HasInk(point)) << what << point.x << ' ' << point.y;
        cut->RemoveFilter(filter.Get());
    }
    ShowBoxAgain(*cut);
}

/// Far from the origin places are coarse: a side of the cone ends beside the plane of the corner.
TEST_F(HiddenLinePictures, HaveNoLinesOnPartsBesideACornerThatIsTakenOut)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // At -277482 neighbouring floats are 1 / 32 apart, so points of the cone are rounded by up to
    // a sixty-fourth in each direction. A point that should lie on a plane then lies beside it.
    constexpr float Top = 141.652f, Far = -277482.264f;
    auto* const cut = new QRT3DFilterBagRep;
    auto* const part = new QRT3DBagRep;
    // A cone of 24 sides, closed at both ends on the axis, with a radius of 59 at one end and 202
    // at the other.
    part->AddChild(*MakeTurned({{0, -Top}, {59.14f, -Top}, {202.43f, Top}, {0, Top}}, 24, {0, 0, 1}));
    part->SetMatrix(QRT4x4Matrix({0, 1, 0}, {0, 0, -1}, {-1, 0, 0}, {0, 0, 511.05f}));
    cut->AddChild(*part);
    cut->SetMatrix(QRT4x4Matrix({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {Far, Far, 0}));
    // The trihedron takes out a corner with three planes at once. The place and the three
    // directions are in the coordinates of the group, before its matrix moves everything far away.
    QRTVisClippingGeom* const corner =
        QRTVisClippingTrihedron::Create({14.18f, 8.376f, 321.73f}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}, 1);
    QRTVisClippingSectionsFilter* const filter = QRTVisClippingSectionsFilter::Create();
    filter->AddClippingGeom(corner);
    corner->Release();
    cut->AddFilter(filter);
    filter->Release();
    view.RemoveRep(box);
    view.AddRep(cut);
    // The cone is some twenty times larger than the box for which the view was made, so the zoom
    // is divided by as much.
    view.SetZoom(view.GetZoom() / 20);
    constexpr float Middle = Far + 511.05f;
    view.Set({Middle, Far + 1000, -300}, {0, -1, 0.3f}, {0, 0, 1});
    Draw(WithoutHidden);
    // Through both matrices the axis of the cone comes to run along y, at x = Middle. Its small
    // end is at Far + Top, so this point is on the border of that end, which must be seen. The
    // other point is on the cone, away from its borders.
    EXPECT_TRUE(HasInk({Middle - 59, Far + Top, 0}));
    EXPECT_FALSE(HasInk({Middle - 90, Far + 78.5f, 8.4f}));
    view.RemoveRep(cut);
    cut->Destroy();
    view.AddRep(box);
}

/// What is kept comes in several pieces, which part along the sides.
TEST_F(HiddenLinePictures, ShowBothSidesOfRoundPartsInSections)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    QRTSurfacicRep* const body = MakeSolidCylinder(24);
    auto* const cut = new QRT3DFilterBagRep;
    cut->AddChild(*body);
    // The profile is the quarter corner from the test above. What is left of the cylinder is put
    // together from pieces that meet in planes through its axis.
    cut->AddFilter(MakeSections({9, 0, 0, 0, 0, -9}).Get());
    view.RemoveRep(box);
    view.AddRep(cut);
    view.SetZoom(view.GetZoom() / 2);
    constexpr float Middle = Height / 2;
    // The view looks along x and along y, from both ends, each time with a slight fall. Since the
    // pieces part in these same planes the outlines lie right where two of them meet.
    for (const float sight : {-1.f, 1.f})
        for (const bool isAlongX : {false, true}) {
            const QRTMathDirectionf way(isAlongX ? sight : 0, isAlongX ? 0 : sight, -0.3f);
            view.Set(QRTMathPointf(0, 0, Middle) - QRTMathVectorf(way) * 40.f, way, {0, 0, 1});
            Draw(WithoutHidden);
            // The outlines are square to the sight: at y = ±Radius if it is along x, and at x =
            // ±Radius if it is along y.
            for (const float side : {-Radius, Radius})
                EXPECT_TRUE(HasInk(isAlongX ? QRTMathPointf(0, side, Middle) : QRTMathPointf(side, 0, Middle)))
                    << sight << isAlongX << side;
        }
    view.RemoveRep(cut);
    cut->RemoveChild(*body);
    cut->Destroy();
    body->Destroy();
    view.AddRep(box);
}

TEST_F(HiddenLinePictures, KeepWhatLiesInAFinePolygon)
{
    // A circle of radius 4.5 with a thousand corners. At y = 2.5 it reaches to x = sqrt(20.25 -
    // 6.25) = 3.74. So 3.4 is within it, and (4.6, 2.5), at a distance of 5.2, isn't, though the
    // box itself goes on to 5.
    constexpr int Sides = 1000;
    std::vector<float> circle;
    for (int i = 0; i < Sides; ++i)
        for (const double shift : {0., std::numbers::pi / 2})
            circle.push_back(4.5f * static_cast<float>(std::cos(2 * std::numbers::pi * i / Sides - shift)));
    const auto filter = QRTRef<QRTVisPolygonalScissorFilter>::Take(
        QRTVisPolygonalScissorFilter::Create(Sides, circle.data(), {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Boxes::edgeLook));
    auto* const cut = new QRT3DFilterBagRep;
    cut->SetBoundingElement(box->GetBoundingElement());
    cut->AddChild(*box);
    cut->AddFilter(filter.Get());
    view.RemoveRep(box);
    view.AddRep(cut);
    // Shaded, so that what is kept shows as an area. A single pixel is asked for each time, and
    // the two sides of the circle are both looked at.
    Draw(Shading);
    for (const float y : {-2.5f, 2.5f}) {
        EXPECT_TRUE(HasInk({0, y, 2}, 0)) << y;
        EXPECT_TRUE(HasInk({3.4f, y, 2}, 0)) << y;
    }
    EXPECT_FALSE(HasInk({4.6f, 2.5f, 2}, 0));
    view.RemoveRep(cut);
    cut->RemoveFilter(filter.Get());
    cut->RemoveChild(*box);
    cut->Destroy();
    view.AddRep(box);
}

/// Told in triangles alone, as a host's own primitive may be.
struct Roof : QRTDynamicGP
{
    // Four triangles that close a body, with a base at z = 0 and its top at (0, 0, 4). They are
    // told one by one in a call, so no list of edges or points exists that could be asked for
    // outlines.
    void ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*) override
    {
        float left[] = {-4, -4, 0}, right[] = {4, -4, 0}, far[] = {0, 4, 0}, top[] = {0, 0, 4};
        render.ImmediateDrawTriangle(left, right, top);
        render.ImmediateDrawTriangle(right, far, top);
        render.ImmediateDrawTriangle(far, left, top);
        render.ImmediateDrawTriangle(left, far, right);
    }
};

TEST_F(HiddenLinePictures, OutlineWhatDrawsItself)
{
    QRTGraphicAttributeSet solid;
    solid.SetType(QRTGraphicAttributeSet::SolidType);
    auto* const roof = new QRT3DCustomRep(new Roof, solid);
    roof->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6, 0));
    view.RemoveRep(box);
    view.AddRep(roof);
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        Draw(WithoutHidden);
        // (0, -4, 0) is in the middle of the front edge of the base. The other point lies on the
        // front side, where no two triangles meet.
        EXPECT_TRUE(HasInk({0, -4, 0})) << !engine;
        EXPECT_FALSE(HasInk({0.5f, -2.5f, 1.4f})) << !engine;
    }
    view.RemoveRep(roof);
    roof->Destroy();
    view.AddRep(box);
}

/// As parts of a host's own class may be.
TEST_F(HiddenLinePictures, OutlineRepsThatOnlyKnowHowToShowFaces)
{
    // A cube from -4 to 4. It has faces and no edges of its own in the picture, so what is seen as
    // a line has to be found from its shape.
    QRT3DRep* const cuboid = QRT3DCuboidRep::CreateRep({-4, -4, -4}, {8, 0, 0}, {0, 8, 0}, {0, 0, 8}, 5);
    view.RemoveRep(box);
    view.AddRep(cuboid);
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        Draw(WithoutHidden);
        // The first upright edge is on the outline and the second one is where two seen sides
        // meet. The middle of the front and the far lower corner must have no ink.
        EXPECT_TRUE(HasInk({-4, -4, 0})) << !engine;
        EXPECT_TRUE(HasInk({4, -4, 0})) << !engine; // where it is sharp
        EXPECT_FALSE(HasInk({0, -4, 0})) << !engine;
        EXPECT_FALSE(HasInk({-4, 4, -4})) << !engine;
    }
    // Edges are added to the mode. They are the sharp ones, and the middle of a side still has to
    // be free of them.
    Draw(Edges);
    EXPECT_TRUE(HasInk({4, -4, 0}));
    EXPECT_FALSE(HasInk({2, -4, 0.5f}));
    view.RemoveRep(cuboid);
    cuboid->Destroy();
    view.AddRep(box);
}

TEST_F(HiddenLinePictures, ShowWhatAnEngineFinds)
{
    // Registers the offer for as long as id lives, so it has to stay in scope while the engine is
    // wanted, and is gone after the test.
    const QRTVizBaseCodeExtensionID id("Offer", "QRT3DRep", "QRTProtocolHLRPlaneView",
                                       []() -> QRTVizBaseCodeExtension* { return new Offer; });
    Draw(WithoutHidden);
    // The counts in this first part are absolute, so they rest on calls being 0 when the test
    // begins. The seen edge is missing, since the engine's lines replace those of the depths and
    // aren't mixed with them.
    EXPECT_EQ(Engine::calls, 1);
    EXPECT_FALSE(HasInk(seenEdge));
    EXPECT_FALSE(HasInk(face));
    EXPECT_TRUE(HasInk(hiddenEdge)); // no face hides it again

    // With the flag set the old lines are shown again and the engine isn't called. Without it the
    // next picture calls it once more, since a fingerprint of 0 tells nothing about what has
    // changed.
    support->SetExposeJustDoneFlag(); // a window was covered, and nothing else happened
    Draw(WithoutHidden);
    EXPECT_EQ(Engine::calls, 1);
    EXPECT_TRUE(HasInk(hiddenEdge));
    support->UnsetExposeJustDoneFlag();
    Draw(WithoutHidden);
    EXPECT_EQ(Engine::calls, 2);

    for (const std::uint64_t state : {1, 2}) { // from now on it tells whether anything has changed
        // Another fingerprint than 0 is compared with the one of the lines that are kept. So three
        // pictures with one state need one call, and the next state needs one more.
        Engine::state = state;
        const int calls = Engine::calls;
        for (int frame = 0; frame < 3; ++frame)
            Draw(WithoutHidden);
        EXPECT_EQ(Engine::calls, calls + 1);
        EXPECT_TRUE(HasInk(hiddenEdge));
    }
    // The state is shared by all engines of this class, so it goes back to 0 for the tests that
    // come later.
    Engine::state = 0;
}

/// They hide nothing either.
TEST_F(HiddenLinePictures, LeaveOutHiddenPartsOfCustomReps)
{
    auto* const rep = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
    rep->SetBoundingElement(box->GetBoundingElement());
    view.RemoveRep(box);
    view.AddRep(rep);
    // In the first round the faces show and the lines are hidden, in the second it is the other
    // way round.
    for (const bool areFacesHidden : {false, true}) {
        for (int i = 0; i < rep->GetGPSize(); ++i) {
            QRTGraphicAttributeSet look = rep->GetAttribut(i);
            // Compares two truths: in the round that hides faces a solid look gets 1 and is
            // hidden, and in the other one this happens to the looks that aren't solid. So exactly
            // one of the two kinds is hidden.
            look.SetShowMode(areFacesHidden == (look.GetType() == QRTGraphicAttributeSet::SolidType));
            rep->SetAttribut(i, look);
        }
        Draw(WithoutHidden);
        // With the faces gone the near and the far edges both show, as there is nothing left to
        // hide them. With the lines hidden neither is seen, but the body still has its outline.
        EXPECT_EQ(HasInk(seenEdge), areFacesHidden);
        EXPECT_EQ(HasInk(hiddenEdge), areFacesHidden);
        EXPECT_TRUE(HasInk({5, 3, 0})); // the outline
    }
    view.RemoveRep(rep);
    rep->Destroy();
    view.AddRep(box);
}

/// Which name the vertices of faces, maybe of others.
TEST_F(HiddenLinePictures, ShowEdgesThatCustomRepsHold)
{
    view.RemoveRep(box);
    // Two edges are built that refer to the points of faces in a stored box. In the first round
    // these faces are in the same rep, in the second they are just somewhere to look the points
    // up.
    for (const bool hasFaces : {true, false}) {
        auto* const rep = new QRT3DCustomRep;
        auto* const stored = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
        // The ends are places of floats in the face, so 0 and 3 are its first two points and 6 and
        // 9 its third and fourth.
        const auto addEdge = [&](int face, std::array<int, 2> ends) {
            rep->AddGP(new QRT3DEdgeGP(static_cast<QRT3DFaceGP*>(stored->GetGP(face)), nullptr, ends.data(), 2),
                       Boxes::edgeLook);
        };
        addEdge(1, {0, 3});
        addEdge(4, {6, 9});
        for (int i = 0; hasFaces && i < 6; ++i) {
            auto* const face = static_cast<QRT3DFaceGP*>(stored->GetGP(i));
            // The face is shared by the stored box and the new rep, each of which gives up one
            // reference when it ends. Hence the additional one.
            face->AddRef();
            rep->AddGP(face, Boxes::faceLook);
        }
        rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
        view.AddRep(rep);
        Draw(WithoutHidden);
        EXPECT_TRUE(HasInk(seenEdge)) << hasFaces;
        // The far edge is hidden just if the faces are part of the rep. That they serve the edge
        // as a source of points must not make them hide anything.
        EXPECT_EQ(HasInk(hiddenEdge), !hasFaces);
        view.RemoveRep(rep);
        rep->Destroy();
        // The stored box comes last: the edges read their points from its faces while the picture
        // is drawn.
        stored->Destroy();
    }
    view.AddRep(box);
}

namespace {

/// Goes on once another thread has drawn something.
struct PatientEngine : Engine
{
    // The future is kept outside of the function. That of std::async waits in its destructor, so a
    // local one would block here without end if the other thread never got its turn.
    static inline std::future<void> other;
    static inline bool isOtherDone = false;
    void PerformHLR() override
    {
        // Another thread makes a support of its own and clears it, which needs the renderer. If
        // this thread still held that while its engine works, the wait of 60 seconds would run
        // out. Afterwards the line of the base class is put out as usual.
        other = std::async(std::launch::async, [] {
            const auto picture = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
            QRTSupport like(Size, Size, nullptr);
            QRTRef<QRTSupport>::Take(createSupport(&like, picture.Get()))->Clear();
        });
        isOtherDone = other.wait_for(std::chrono::seconds(60)) == std::future_status::ready;
        Engine::PerformHLR();
    }
};
struct PatientOffer : QRTProtocolHLRPlaneView
{
    QRTHLRPlaneView* CreatePlaneView() override { return new PatientEngine; }
};

} // namespace

/// Also where these take turns, as they do on the software renderer.
TEST_F(HiddenLinePictures, LetOtherThreadsDrawWhileTheEngineWorks)
{
    const QRTVizBaseCodeExtensionID id("PatientOffer", "QRT3DRep", "QRTProtocolHLRPlaneView",
                                       []() -> QRTVizBaseCodeExtension* { return new PatientOffer; });
    Draw(WithoutHidden);
    // Waits for the other thread and passes on an exception from it. It comes after the drawing,
    // so that the thread has had its chance in any case.
    PatientEngine::other.get();
    EXPECT_TRUE(PatientEngine::isOtherDone);
    EXPECT_TRUE(HasInk(hiddenEdge));
}

/// Although lines are kept from one picture to the next.
TEST_F(HiddenLinePictures, ShowEachChangeAtOnce)
{
    auto* const part = new QRT3DBagRep;
    part->AddChild(*box);
    view.RemoveRep(box);
    view.AddRep(part);
    const float middle[] = {0, 0, 0}, normal[] = {1, 0, 0};
    // The changes are made one after another and build on one another, so their order matters: "as
    // before" undoes the highlight, and "whole" takes away the cut. Each has to change the
    // picture.
    const struct
    {
        const char* what;
        std::function<void()> make;
    } changes[] = {
        {"at first", [] {}},
        {"moved", [&] { part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 0, 0))); }},
        {"highlighted", [&] { part->SetHighlightMode(1, 0); }},
        {"as before", [&] { part->SetHighlightMode(0, 0); }},
        {"thick",
         [&] {
             part->SetThickness(4);
             part->SetInheritanceMode(QRTInheritance::LineWidth);
         }},
        {"glass",
         [&] {
             part->SetTransparentMode(1);
             part->SetInheritanceMode(QRTInheritance::Alpha);
         }},
        {"cut", [&] { support->AddClippingPlane(1, middle, normal, 0); }},
        {"whole", [&] { support->RemoveClippingPlane(); }},
        {"seen from elsewhere",
         [&] {
             view.Set({-20, -25, 20}, {20, 25, -20}, {0, 0, 1});
         }},
        {"with another part",
         [&] {
             part->AddChild(*new QRT3DCylinderRep({0, 0, 2}, {0, 0, 6}, 1));
         }},
        {"hidden", [&] { part->SetShowMode(1, 0); }},
    };
    std::vector<unsigned char> former;
    for (const auto& [what, make] : changes) {
        make();
        // Two pictures after each change. The first has to differ from the last one before it,
        // which fails if old lines are kept. The second has to be the same as the first, so
        // keeping lines must not alter them. At the start former is empty and differs from any
        // picture.
        for (const bool isChanged : {true, false}) {
            Draw(WithoutHidden);
            const unsigned char* const pixels = image->GetPixelsToRead();
            std::vector<unsigned char> shown(pixels, pixels + 3 * Size * Size);
            EXPECT_EQ(shown != former, isChanged) << what;
            former = std::move(shown);
        }
    }
    view.RemoveRep(part);
    part->RemoveChild(*box);
    part->Destroy();
    view.AddRep(box);
}

// Throws in place of finding lines. Tests later on offer it where they want the lines by depth for
// certain, whatever else is in the catalogue.
struct FailingEngine : QRTHLRPlaneView
{
    void PerformHLR() override { throw std::bad_alloc(); }
};
// The counterpart of Offer for this engine.
struct OfferOfFailing : QRTProtocolHLRPlaneView
{
    QRTHLRPlaneView* CreatePlaneView() override { return new FailingEngine; }
};

TEST_F(HiddenLinePictures, AreMadeByDepthWhereTheEngineFails)
{
    const QRTVizBaseCodeExtensionID id("OfferOfFailing", "QRT3DRep", "QRTProtocolHLRPlaneView",
                                       []() -> QRTVizBaseCodeExtension* { return new OfferOfFailing; });
    Draw(WithoutHidden);
    // The picture is that of the depths, and the exception doesn't reach the test.
    EXPECT_TRUE(HasInk(seenEdge));
    EXPECT_FALSE(HasInk(hiddenEdge));
}

/// A window in which one part is seen.
struct DrawingWindow
{
    // The window gets the part, its colours and its mode, and frames it. host is created first
    // since the viewer is placed into it, and being declared before viewer it also outlives it.
    // The default form is cleared, so that lines are drawn without faces.
    explicit DrawingWindow(QRT3DRep& part)
        : part(part), viewer(QRTMake<QRTViz3DWebViewer>("Drawing", static_cast<float>(Size), static_cast<float>(Size)))
    {
        host.Create(nullptr, "Host", 0, 0, Size, Size, 1);
        viewer->SetReferenceAxis(0);
        viewer->AddRep(&part);
        viewer->Create(&host);
        viewer->SetBackgroundColor(1, 1, 1, 1);
        viewer->SetViewMode(AnyForm, 0);
        viewer->SetViewMode(WithoutHidden, 1);
        viewer->Reframe();
    }
    // Just takes the part out. It belongs to the test, which has to keep it until the window is
    // gone and may then destroy it.
    ~DrawingWindow() { viewer->RemoveRep(&part); }

    // Draws and lets the events run, since a window shows things when it is told to. Then it
    // waits, for 200 short turns at most, until the window has a picture. Before that all its
    // pixels count as ink, so a number below Size * Size means that the white ground has come.
    void Draw()
    {
        viewer->Draw();
        for (int turn = 0; turn < 20; ++turn)
            QRTApplication::MainApplication()->ProcessEvents();
        const auto isShown = [&] { return CountInkInHaste() < Size * Size; }; // a window manager may take its time
        for (int turn = 0; turn < 200 && !isShown(); ++turn)
            QRTMessageLoop::RunOnce(10);
    }
    /// Of the last picture, whatever it still lacks.
    int CountInkInHaste()
    {
        // While somebody turns the view nobody waits for exact lines, so asking for a picture
        // between these two calls gives what is there at the moment. CountInk alone would wait for
        // the engine.
        viewer->GetSupport()->GetLetter()->StartManipulation();
        const int count = CountInk();
        viewer->GetSupport()->GetLetter()->StopManipulation();
        return count;
    }
    /// Pixels that are neither background nor, if it is asked for, of this colour.
    int CountInk(const std::array<int, 3>& without = {255, 255, 255})
    {
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        const unsigned char* const pixels = image->GetPixelsToRead();
        int count = 0;
        for (int i = 0; i < Size * Size; ++i) {
            const unsigned char* const pixel = pixels + 3 * i;
            count += *std::min_element(pixel, pixel + 3) < 200 && !std::equal(pixel, pixel + 3, without.begin());
        }
        return count;
    }

    QRT3DRep& part;
    CWnd host;
    const QRTRef<QRTViz3DWebViewer> viewer;
};

/// The depths show the same as the engine, so that nothing jumps when a hand begins to turn the view.
TEST_F(HiddenLinePictures, StayDrawingsWhileTheViewMoves)
{
    // Three pictures of one window: at rest, while an animation runs, and at rest again. The
    // second may differ by a twentieth, the third must have exactly as much ink as the first.
    DrawingWindow window(*box);
    const auto countInk = [&] {
        window.Draw();
        return window.CountInk();
    };
    const int atRest = countInk();
    EXPECT_GT(atRest, Size);
    window.viewer->GetMain3DViewpoint()->StartAnimation(nullptr);
    EXPECT_NEAR(countInk(), atRest, atRest / 20);
    window.viewer->GetMain3DViewpoint()->StopAnimation(nullptr);
    EXPECT_EQ(countInk(), atRest);
}

/// Takes longer than a window waits, unless it knows the lines. Away from the scene it waits for the test.
struct SlowEngine : QRTHLRPlaneView
{
    // The engine works on another thread once it has left the scene, so what the test and it tell
    // each other is atomic. mayEnd lets such an engine finish, and the counts say how many have
    // begun, were given up, or came to their end.
    static inline std::atomic<bool> mayEnd = false;
    static inline std::atomic<int> begun = 0, dropped = 0, done = 0; // away from the scene
    static inline std::atomic<std::uint64_t> known = 0;

    // The places and the colour of the first instance. So a new colour changes this number but not
    // the one of the places alone, and an empty scene gives 0 in both.
    std::uint64_t GetFingerprint() override
    {
        const std::uint64_t places = GetFingerprintOfPlaces();
        return places ? places + _displayList->GetInstanceAttribute(0).GetColorWord() : 0;
    }
    // Takes the shift along x from the matrix and adds 1, so that a part at the origin doesn't
    // look like an empty scene. The test moves its part by whole units, which the cast keeps
    // apart.
    std::uint64_t GetFingerprintOfPlaces() override
    {
        return _displayList->NbInstances() == 0
                   ? 0
                   : 1 + static_cast<std::uint64_t>(_displayList->GetInstancePosition(0).GetMatrix()[12]);
    }
    // True if the last finished work was for these places. The lines can then be given again at
    // once, just with a new colour.
    bool KnowsPlaces() override { return GetFingerprintOfPlaces() == known; }
    bool CanLeaveScene() const override { return true; }
    bool LeaveScene() override { return _hasLeft = true; }
    // On the scene's thread it takes half a second unless the places are known. Away from it, it
    // waits until the test allows it to end. In both cases it looks at its deadline every
    // millisecond and gives up without a result once that has passed.
    void PerformHLR() override
    {
        // A bool is added, so nothing is counted while the engine is still with the scene. The
        // same holds for dropped and done.
        begun += _hasLeft;
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
        while (!(_hasLeft ? mayEnd.load() : KnowsPlaces() || std::chrono::steady_clock::now() > end)) {
            if (std::chrono::steady_clock::now() > _deadline.load()) {
                dropped += _hasLeft;
                return;
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        const float line[] = {-5, 3, -2, -5, 3, 2};
        // The line has the colour of the part it was found for, by which the test sees whether a
        // new colour has come through. What is known is noted after the output is complete.
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        look.SetColor(_displayList->GetInstanceAttribute(0).GetColor());
        look.SetColorRGBA(_displayList->GetInstanceAttribute(0).GetColorWord());
        _outputMaker->StartNewResult();
        _outputMaker->CreateOutputVectors(0, 2, line, look, 0, QRTTessOrdinary);
        _outputMaker->StopCurrentResult();
        known = GetFingerprintOfPlaces();
        done += _hasLeft;
    }

private:
    bool _hasLeft = false;
};

/// Nobody waits for an engine that takes long: its lines come by themselves, unless something has changed meanwhile.
TEST_F(HiddenLinePictures, BecomeExactWhileAWindowRests)
{
    // The offer is local to the test, since its static counts must start from 0 and are of no use
    // to others.
    struct SlowOffer : QRTProtocolHLRPlaneView
    {
        QRTHLRPlaneView* CreatePlaneView() override { return new SlowEngine; }
    };
    const QRTVizBaseCodeExtensionID id("SlowOffer", "QRT3DRep", "QRTProtocolHLRPlaneView",
                                       []() -> QRTVizBaseCodeExtension* { return new SlowOffer; });
    // Runs the events until the condition is true, for 30 seconds at most, and asks it once more
    // at the end. Events have to run because the lines of the engine come to the window through
    // them.
    const auto waitFor = [](const auto& isTrue) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        while (!isTrue() && std::chrono::steady_clock::now() < end)
            QRTApplication::MainApplication()->ProcessEvents(10);
        return isTrue();
    };
    QRT3DRep* const shape = Boxes::MakePackedBox();
    shape->SetBoundingElement(box->GetBoundingElement());
    auto* const part = new QRT3DBagRep;
    part->AddChild(*shape);
    // x is kept within the function and grows by 1 with each call, so each move gives places that
    // the engine hasn't seen.
    auto move = [&, x = 0.f]() mutable { part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x += 1, 0, 0))); };
    {
        DrawingWindow window(*part);
        const auto isExact = [&] { return window.viewer->GetSupport()->GetLetter()->AreOutlinesExact(); };
        window.Draw();
        // The engine takes longer than the window waits, so the first picture is made by depth.
        // Meanwhile it has gone on away from the scene, which begun tells.
        EXPECT_FALSE(isExact());
        const int byDepth = window.CountInkInHaste();
        EXPECT_GT(byDepth, Size);
        EXPECT_TRUE(waitFor([] { return SlowEngine::begun == 1; }));

        // The same picture again doesn't start a second engine. The move does, and drops the
        // first, whose lines would be for the old place. Of the two that have begun one is
        // dropped, and the other one is done.
        window.Draw(); // the same once more
        move();
        window.Draw();
        EXPECT_TRUE(waitFor([] { return SlowEngine::dropped == 1; }));
        SlowEngine::mayEnd = true;
        EXPECT_TRUE(waitFor(isExact));
        EXPECT_EQ(SlowEngine::done, 1);
        EXPECT_GT(window.CountInk(), 0);
        // The engine puts out a single line where the depths show a whole box, so the ink falls to
        // less than half when its result comes.
        EXPECT_LT(window.CountInk(), byDepth / 2);

        window.Draw(); // nothing has changed
        EXPECT_TRUE(isExact());
        const std::array<int, 3> red{255, 0, 0};
        // At first no pixel is exactly red. After the change of colour every inked one is, and
        // done is still 1, since the places were known and no engine had to leave the scene.
        EXPECT_EQ(window.CountInk(), window.CountInk(red));
        part->SetColor(QRTGraphicAttributeSet::DirectColor);
        part->SetColorRGBA(red[0], red[1], red[2], 255);
        part->SetInheritanceMode(QRTInheritance::ASMColor);
        window.Draw(); // only a colour has
        EXPECT_TRUE(isExact());
        EXPECT_GT(window.CountInk(), 0);
        EXPECT_EQ(window.CountInk(red), 0);
        EXPECT_EQ(SlowEngine::done, 1);

        SlowEngine::mayEnd = false;
        move();
        window.Draw();
        EXPECT_FALSE(isExact());
        // The third one has begun and may not end. A picture that is grabbed has to be exact all
        // the same, so the lines are found at once for it, and the one that still waits is
        // dropped.
        EXPECT_TRUE(waitFor([] { return SlowEngine::begun == 3; }));
        EXPECT_LT(window.CountInk(), byDepth / 2) << "in a picture that somebody keeps";
        EXPECT_TRUE(isExact());
        EXPECT_TRUE(waitFor([] { return SlowEngine::dropped == 2; }));
        window.Draw();
        EXPECT_TRUE(isExact());

        move();
        window.Draw();
        EXPECT_FALSE(isExact());
        // The fourth one is still at work when the window goes out of scope. It has to be dropped
        // then, and the part can end safely only after the window has let it go.
        EXPECT_TRUE(waitFor([] { return SlowEngine::begun == 4; }));
    }
    part->Destroy();
    EXPECT_TRUE(waitFor([] { return SlowEngine::dropped == 3; })); // with the window
}

/// So do the edges that a body keeps by kind, in the colour of their kind or of the body's edges.
TEST_F(HiddenLinePictures, ShowEdgesByKindAlikeWhileTheViewMoves)
{
    constexpr int SideCount = 24;
    constexpr std::array<int, 3> Red = {255, 0, 0};
    // The edge look in red is used in one half of the cases. In the other half the edges get none
    // and must take the colour of the body's edges.
    QRTGraphicAttributeSet solid, red;
    solid.SetType(QRTGraphicAttributeSet::SolidType);
    red.SetType(QRTGraphicAttributeSet::LineType);
    red.SetThickness(1);
    red.SetColor(255);
    red.SetColorRGBA(255, 0, 0, 255);
    for (const QRTGeomType kind : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges})
        for (const bool isRed : {false, true}) {
            QRTSurfacicRep* const body = MakeCylinder(SideCount, false);
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
                body->SetGeomFaceAttribut(i, solid);
            QRT3DFaceGP* const round = body->GeomFace(0);
            // Every second side gets an edge of the given kind. A side has two points in the
            // wall's face, six floats, so the edge goes from 6 * side to 6 * side + 3, up the
            // wall.
            for (int side = 0; side < SideCount; side += 2) {
                int ends[] = {6 * side, 6 * side + 3};
                body->AddGeomElt(kind, new QRT3DEdgeGP(round, round, ends, 2),
                                 isRed ? new QRTGraphicAttributeSet(red) : nullptr);
            }
            body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            {
                // The window has a scope of its own, so that it has given up the body before that
                // is destroyed.
                DrawingWindow window(*body);
                window.Draw();
                const int atRest = window.CountInk(), others = window.CountInk(Red);
                EXPECT_GT(atRest, 4 * Size);
                // others are the inked pixels that aren't red. If the edges are red they make up
                // less than three quarters of the ink; if not, more. So the colour of the kind is
                // used, and used just where there is one.
                EXPECT_EQ(others < atRest * 3 / 4, isRed) << kind;

                // By depth, an outline lies a pixel beside the edge on it
                const QRTVizBaseCodeExtensionID id("OfferOfFailing", "QRT3DRep", "QRTProtocolHLRPlaneView",
                                                   []() -> QRTVizBaseCodeExtension* { return new OfferOfFailing; });
                window.viewer->GetMain3DViewpoint()->StartAnimation(nullptr);
                window.Draw();
                const int moving = window.CountInk();
                EXPECT_NEAR(moving, atRest, atRest / 8) << kind << isRed;
                EXPECT_NEAR(moving - window.CountInk(Red), atRest - others, atRest / 8) << kind << isRed;
            }
            body->Destroy();
        }
}

/// Computed ones and those by depth, of bodies in a bag and alone.
TEST_F(HiddenLinePictures, ShowEdgesWithoutALookInTheColourOfTheOthers)
{
    // The faces are green and the edges red, so a line that takes the colour of its body can be
    // told from one that takes that of the edges.
    QRTGraphicAttributeSet green, red;
    green.SetType(QRTGraphicAttributeSet::SolidType);
    green.SetColor(QRTGraphicAttributeSet::DirectColor);
    green.SetColorRGBA(0, 255, 0, 255);
    red = green;
    red.SetType(QRTGraphicAttributeSet::LineType);
    red.SetColorRGBA(255, 0, 0, 255);
    view.RemoveRep(box);
    for (const bool hasOthers : {false, true}) {
        QRTSurfacicRep* const body = MakeCylinder(4, false);
        for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
            body->SetGeomFaceAttribut(i, green);
        // Four edges, one for each side of the wall. In the second round the first of them is an
        // ordinary edge of the body and the others are sharp ones without a look. In the first
        // round all four are of that kind.
        for (int side = 0; side < 4; ++side) {
            int ends[] = {6 * side, 6 * side + 3};
            auto* const edge = new QRT3DEdgeGP(body->GeomFace(0), nullptr, ends, 2);
            if (hasOthers && side == 0)
                body->AddGeomEdge(edge);
            else
                body->AddGeomElt(QRTGeomSharpEdges, edge, nullptr);
        }
        body->SetGeomEdgesAttribut(red);
        body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(*body);
        // Shows the bag and then the body alone. Each inked pixel goes to one of two counts, and
        // all of them have to be red. The pixels are three bytes in the order red, green, blue.
        const auto expectRed = [&](const char* how) {
            for (QRT3DRep* const rep : {static_cast<QRT3DRep*>(bag), static_cast<QRT3DRep*>(body)}) {
                view.AddRep(rep);
                Draw(WithoutHidden);
                view.RemoveRep(rep);
                const unsigned char* const pixels = image->GetPixelsToRead();
                int redCount = 0, otherCount = 0;
                for (int i = 0; i < 3 * Size * Size; i += 3)
                    if (pixels[i + 2] < 128) // else it is white
                        ++(pixels[i] > 128 && pixels[i + 1] < 128 ? redCount : otherCount);
                EXPECT_GT(redCount, Size / 2) << how << hasOthers << rep->IsA();
                EXPECT_EQ(otherCount, 0) << how << hasOthers << rep->IsA();
            }
        };
        expectRed("computed");
        // The second call of the same check is by depth, since the engine that is offered now
        // fails.
        const QRTVizBaseCodeExtensionID id("OfferOfFailing", "QRT3DRep", "QRTProtocolHLRPlaneView",
                                           []() -> QRTVizBaseCodeExtension* { return new OfferOfFailing; });
        expectRed("by depth");
        bag->Destroy();
    }
    view.AddRep(box);
}

/// What is selected or under the mouse changes its colour: edges, outlines and the borders of cuts, in all of their pixels.
TEST_F(HiddenLinePictures, HighlightWholeParts)
{
    // The highlight as three channels, for CountInk, which leaves this colour out. What remains
    // are the inked pixels that were not highlighted.
    const std::array<int, 3> highlight = {255, 128, 0};
    QRTGraphicAttributeSet solid;
    solid.SetType(QRTGraphicAttributeSet::SolidType);
    std::vector<float> points;
    std::vector<int> triangles;
    MakeSpindle(points, triangles);
    for (int& place : triangles)
        place *= 3;
    const float normal[] = {0, 0, 1};
    QRTSurfacicRep* const body = MakeCylinder(24, false);
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        body->SetGeomFaceAttribut(i, solid);
    body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
    // Takes the first triangles of the spindle. With all of them it is closed. size / 6 is half
    // their number, and since the pairs go round side by side, this leaves the spindle open along
    // half of its round.
    const auto makeCustom = [&](std::size_t triangleCount) {
        QRT3DRep* const rep = new QRT3DCustomRep(
            new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3, triangles.data(),
                            static_cast<int>(triangleCount), nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
            solid);
        rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 4, 0));
        return rep;
    };
    // Four kinds of reps, each of which brings its lines to the card in its own way. The box
    // belongs to the fixture and is left out when the others are destroyed at the end.
    const struct
    {
        const char* what;
        QRT3DRep* rep;
    } parts[] = {{"packed", box},
                 {"a body", body},
                 {"custom", makeCustom(triangles.size() / 3)},
                 {"open", makeCustom(triangles.size() / 6)}};
    const float middle[] = {0, 0, 0};
    const int value = 0;
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"}) {
        QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
        // Offers the failing engine for the first round and lets it go when the round ends, so
        // that the second one finds the engine named in the catalogue.
        std::optional<QRTVizBaseCodeExtensionID> failing; // by depth, whatever was loaded before
        if (!engine)
            failing.emplace("OfferOfFailing", "QRT3DRep", "QRTProtocolHLRPlaneView",
                            []() -> QRTVizBaseCodeExtension* { return new OfferOfFailing; });
        for (const auto& [what, rep] : parts)
            for (const float kept : {0.f, 1.f, -1.f}) { // 0: all
                const float side[] = {kept, 0, 0};
                const auto cut =
                    QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(kept != 0, middle, side, &value));
                auto* const scene = new QRT3DFilterBagRep;
                scene->AddChild(*rep);
                scene->AddFilter(cut.Get());
                {
                    DrawingWindow window(*scene);
                    QRT3DViewpoint* const view = window.viewer->GetMain3DViewpoint();
                    // The path leads from the view over the filter's bag to the part, so the
                    // highlight knows where the part hangs and by what it is cut.
                    QRTRepPath path(view);
                    path.AddRep(*scene);
                    path.AddRep(*rep);
                    auto* const selected = new QRTVizBasePathElementRep(&path, 0);
                    selected->SetHighlightMode(1, 0);
                    view->AddRepForHighlight(selected);
                    window.Draw();
                    const int whileSelected = window.CountInk(), unselected = window.CountInk(highlight);
                    // Takes the highlight off in three steps: out of the view's list, the end of
                    // such removals, and then the element itself. The next picture is what the
                    // part looks like at rest.
                    view->RemoveRepFromHighlight(selected);
                    view->EndRemoveRepsFromHighlight();
                    selected->Destroy();
                    window.Draw();
                    const int atRest = window.CountInk();
                    // Some pixels of the border of a cut stay as they were
                    const int most = atRest / (kept != 0 ? 30 : 40), nearly = atRest / 20;
                    EXPECT_LE(unselected, most) << what << kept << !engine;
                    EXPECT_NEAR(whileSelected, atRest, nearly) << what << kept << !engine;

                    path.SetFurtive(1);
                    // The second way to highlight: one element is drawn over the finished picture.
                    // The part bears the highlight just during the call and not in the scene, so
                    // no new picture is asked for.
                    const auto show = [&, rep = rep] {
                        rep->SetHighlightMode(1, 0);
                        window.viewer->DrawElement(path);
                        rep->SetHighlightMode(0, 0);
                    };
                    show();
                    EXPECT_LE(window.CountInk(highlight), most) << what << kept << !engine;
                    EXPECT_NEAR(window.CountInk(), atRest, nearly) << what << kept << !engine;
                    // UndrawElement takes this highlight away before the mode changes. In a shaded
                    // view the highlight must still show at least four fifths of the lines that a
                    // drawing without hidden lines has.
                    if (rep == box) { // all its lines show in a shaded view too
                        window.viewer->UndrawElement(path);
                        window.viewer->SetViewMode(WithoutHidden, 0);
                        window.viewer->SetViewMode(Shading, 1);
                        window.Draw();
                        show();
                        EXPECT_GE(window.CountInk() - window.CountInk(highlight), atRest * 4 / 5) << kept << !engine;
                    }
                }
                scene->RemoveFilter(cut.Get());
                scene->RemoveChild(*rep);
                scene->Destroy();
            }
    }
    for (const auto& [what, rep] : parts)
        if (rep != box)
            rep->Destroy();
}

TEST_F(HiddenLinePictures, HighlightTheBordersOfFaces)
{
    // Here the six faces of the box are highlighted one by one and not the part as a whole. In a
    // drawing without hidden lines that must light their borders and fill nothing.
    DrawingWindow window(*box);
    window.Draw();
    const int atRest = window.CountInk();
    QRT3DViewpoint* const view = window.viewer->GetMain3DViewpoint();
    QRTRepPath path(view);
    path.AddRep(*box);
    // The list holds pointers to these numbers, so the array has to outlive the path.
    int numbers[] = {0, 1, 2, 3, 4, 5};
    ::list<int> faces;
    for (int& number : numbers)
        faces.Append(&number);
    path.SetSubElementList(faces);
    path.SetPSOFaceZ(1);
    auto* const selected = new QRTVizBasePathElementRep(&path, 0);
    selected->SetHighlightMode(1, 0);
    view->AddRepForHighlight(selected);
    window.Draw();
    // The ink may differ by a twentieth. Areas that were filled would bring many times as much.
    EXPECT_NEAR(window.CountInk(), atRest, atRest / 20) << "their areas stay empty";
    EXPECT_LE(window.CountInk({255, 128, 0}), atRest / 50);
    view->RemoveRepFromHighlight(selected);
    view->EndRemoveRepsFromHighlight();
    selected->Destroy();
}

/// Its lines and those that are selected are cut alike, wherever it stands and however large it is there.
TEST_F(HiddenLinePictures, HighlightTheLinesOfRefinedBodies)
{
    // WholePart stands for an empty list of elements, which selects the part itself. The other
    // values are numbers of single elements in it.
    constexpr int Sides = 24, WholePart = -1;
    constexpr unsigned Highlight = 0xFF8000;
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    QRTSurfacicRep* const body = MakeCylinder(Sides, true);
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        body->SetGeomFaceAttribut(i, Boxes::faceLook);
    auto* const refined = static_cast<QRT3DRep*>(QRTMakeUVRep(*body));
    body->Destroy();
    refined->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, std::hypot(Radius, Height / 2), 0));
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*refined);
    view.RemoveRep(box);
    view.AddRep(bag);
    // Draws and tells highlighted pixels from the other inked ones. Their sum is what the picture
    // has in total, which should stay the same however much is selected.
    const auto countInk = [&] {
        Draw(WithoutHidden);
        std::pair<int, int> count; // of highlighted pixels, and of others
        for (unsigned i = 0; i < Size * Size; ++i) {
            const unsigned colour = GetColor(i % Size, i / Size);
            count.first += colour == Highlight;
            count.second += colour != Highlight && colour != White;
        }
        return count;
    };
    for (const int projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const float size : {1.f, 0.3f}) {
            bag->SetMatrix(QRT4x4Matrix({size, 0, 0}, {0, size, 0}, {0, 0, size}, {}));
            view.SetProjectionType(static_cast<QRTProjectionType>(projection));
            view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1);
            const int all = countInk().second;
            for (int element : {WholePart, 0, 1, 2}) {
                QRTRepPath path(&view);
                path.AddRep(*bag);
                path.AddRep(*refined);
                ::list<int> elements;
                if (element != WholePart)
                    elements.Append(&element);
                path.SetSubElementList(elements);
                path.SetPSOFaceZ(1);
                auto* const selected = new QRTVizBasePathElementRep(&path, 0);
                selected->SetHighlightMode(1, 0);
                view.AddRepForHighlight(selected);
                const auto [highlighted, others] = countInk();
                // Allows a fiftieth more or less than without a highlight. For the whole part at
                // most two pixels may keep their own colour.
                EXPECT_NEAR(highlighted + others, all, all / 50) << projection << ' ' << size << ' ' << element;
                EXPECT_TRUE(element != WholePart || others < 3) << projection << ' ' << size << ' ' << others;
                view.RemoveRepFromHighlight(selected);
                view.EndRemoveRepsFromHighlight();
                selected->Destroy();
            }
        }
    view.RemoveRep(bag);
    bag->Destroy();
    view.AddRep(box);
}

/// The near half of a bore's rim comes before the wall, and a thin lid hides it.
TEST_F(HiddenLinePictures, HighlightTheLinesOfASelectedDiscAndNoOtherPixels)
{
    // Two bodies: a plate with a bore of radius 4, and a thin lid just above it, which is hidden
    // in half of the cases. Without the lid the disc's lines are all there is.
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    view.SetOrigin({0, -25, 30});
    view.SetSightDirection({0, 25, -30});
    // Without lighting each face has one plain colour, so a pixel is either ground, face or line,
    // and no shade lies in between.
    support->DisableLighting(1);
    const auto draw = [this](int mode) {
        support->SetViewMode(AnyForm, 0);
        Draw(mode);
        std::vector<unsigned> colours;
        for (unsigned i = 0; i < Size * Size; ++i)
            colours.push_back(GetColor(i % Size, i / Size));
        return colours;
    };
    for (const int sides : {12, 48})
        for (const bool isCovered : {false, true}) {
            QRTSurfacicRep* const parts[] = {MakeBodyOfTube(MakeTube(sides, 4, 7, -3, 0)),
                                             MakeBodyOfTube(MakeTube(48, 0.1f, 8, 0.2f, 0.3f))};
            ShowInsteadOfBox(parts);
            // The second part stays in the view and is just switched off, so both cases have the
            // same scene.
            parts[1]->SetShowMode(!isCovered, 0);
            draw(WithoutHidden); // whose outlines run elsewhere
            for (const int mode : {Shading | Edges | Outlines, HidingFaces | Edges}) {
                const std::vector<unsigned> before = draw(mode);
                // In the shaded mode faces are 200, 120, 40, and in the other one they are left
                // white. What has neither colour was a line.
                const unsigned ofFaces = mode & Shading ? 0xC87828 : White;
                QRTRepPath path(&view);
                path.AddRep(*parts[0]);
                auto* const selected = new QRTVizBasePathElementRep(&path, 0);
                selected->SetHighlightMode(1, 0);
                view.AddRepForHighlight(selected);
                const std::vector<unsigned> now = draw(mode);
                int left = 0, others = 0;
                for (std::size_t i = 0; i < now.size(); ++i) {
                    // Compared pixel by pixel with the picture before: left counts lines that
                    // weren't highlighted, others counts highlighted pixels that were no line. The
                    // first may occur just where the lid has lines of its own, the second must not
                    // occur.
                    const bool wasLine = before[i] != White && before[i] != ofFaces, isLit = now[i] == 0xFF8000;
                    left += wasLine && !isLit;
                    others += isLit && !wasLine;
                }
                EXPECT_EQ(left > 0, isCovered) << sides << ' ' << mode; // those of the lid
                EXPECT_EQ(others, 0) << sides << ' ' << mode << isCovered;
                view.RemoveRepFromHighlight(selected);
                view.EndRemoveRepsFromHighlight();
                selected->Destroy();
            }
            BringBoxBack(parts);
        }
}

/// They begin beside the eye, and leave a large picture far away.
TEST_F(HiddenLinePictures, HighlightSmoothLinesWhole)
{
    // A support of its own in the size of a window, since the fixture's picture is too small for
    // lines that leave it far outside. It shares the view but not the modes.
    constexpr int Width = 1280, Height = 900;
    const auto picture = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    QRTSupport large{Width, Height, nullptr};
    const auto screen = QRTRef<QRTSupport>::Take(createSupport(&large, picture.Get()));
    screen->SetBackgroundColor(1, 1, 1);
    screen->SetViewMode(AnyForm, 0);
    screen->SetViewMode(Shading | Edges, 1);
    screen->SetAntiAliasingMode(1);
    view.RemoveRep(box);
    view.SetProjectionType(QRTPerspectiveProjection);
    view.SetAngle(16);
    view.Set({3.2f, 4.2f, 42.6f}, {-3.2f, 0.3f, -23.1f}, {0, 0, 1});
    for (const int thickness : {1, 4}) {
        QRTGraphicAttributeSet look;
        look.SetType(QRTGraphicAttributeSet::LineType);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(0, 0, 255, 255);
        look.SetThickness(thickness);
        auto* const lines = new QRT3DCustomRep;
        // Forty lines spread like a fan from a point close to the eye. Their far ends are up to
        // twenty units to each side.
        for (int i = -20; i < 20; ++i) {
            const float ends[] = {0, 0.35f, 41.18f, static_cast<float>(i), 20, 10};
            lines->AddGP(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Polyline), look);
        }
        lines->SetBoundingElement(QRT3DBoundingSphere({0, 10, 25}, 40, 0));
        view.AddRep(lines);
        QRTRepPath path(&view);
        path.AddRep(*lines);
        auto* const selected = new QRTVizBasePathElementRep(&path, 0);
        selected->SetHighlightMode(1, 0);
        view.AddRepForHighlight(selected);
        screen->DrawSceneDirectly(&view, 0);
        screen->GrabPixelImage(0, 0, Width, Height, picture.Get(), 0);
        int highlighted = 0, others = 0;
        for (int i = 0; i < Width * Height; ++i) {
            unsigned red, green, blue;
            picture->GetColorAtPixel(i % Width, i / Width, &red, &green, &blue, nullptr);
            // The ground and the highlight have a full red channel, while the lines themselves are
            // blue and have none. So a low red means that the line below shows, and any green
            // below 255 means that something was drawn.
            highlighted += green < 0xFF;
            others += red < 0xF0; // the highlight and the ground are full of it
        }
        EXPECT_GT(highlighted, 10 * Width) << thickness;
        EXPECT_EQ(others, 0) << thickness;
        view.RemoveRepFromHighlight(selected);
        view.EndRemoveRepsFromHighlight();
        selected->Destroy();
        view.RemoveRep(lines);
        lines->Destroy();
    }
    view.AddRep(box);
}

/// Also where a bag above a part says so, and not its faces.
TEST_F(HiddenLinePictures, ShowWhatLiesBehindGlass)
{
    // The bag says that it is glass, and the box in it doesn't. The box is shared with the fixture
    // and taken out before the bag ends.
    QRT3DBagRep* const pane = new QRT3DBagRep;
    pane->AddChild(*box);
    pane->SetBoundingElement(box->GetBoundingElement());
    view.RemoveRep(box);
    view.AddRep(pane);
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"})
        for (const bool isGlass : {false, true}) {
            QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
            // Both the mode and what is lent are set in each round. In the first one the bag is
            // opaque and the far edge must be hidden, in the second it must be seen.
            pane->SetTransparentMode(isGlass);
            pane->SetInheritanceMode(isGlass ? QRTInheritance::Alpha : 0);
            Draw(WithoutHidden);
            EXPECT_TRUE(HasInk(seenEdge));
            EXPECT_EQ(HasInk(hiddenEdge), isGlass) << !engine;
        }
    view.RemoveRep(pane);
    pane->RemoveChild(*box);
    pane->Destroy();
    view.AddRep(box);
}

/// As a gauge board in water. The far edges lie at the same place on the picture, behind it.
TEST_F(HiddenLinePictures, ShowTheNearEdgesOfGlassBeforeADrawingInIt)
{
    constexpr unsigned Yellow = 0xFFFF00;
    // The board stands upright at y = 1 inside the box and is larger than it in height: from -4 to
    // 4 along z, where the box goes from -2 to 2. So both long edges of the box pass before it or
    // behind it.
    const float low[] = {-4, -4}, high[] = {4, 4}, middle[] = {0, 0, 0}, kept[] = {0, 1, 0};
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*new QRT2DCustomRep(new QRT2DRectangleGP(low, high, 1),
                                          Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 255, 0)));
    auto* const board = new QRT2DTo3DRep(drawing, {0, 1, 0}, {1, 0, 0}, {0, 0, 1}, QRT2DTo3DRep::Fixed);
    auto* const glass = new QRT3DBagRep;
    glass->AddChild(*box);
    glass->SetBoundingElement(box->GetBoundingElement());
    glass->SetTransparentMode(1);
    glass->SetInheritanceMode(QRTInheritance::Alpha);
    view.RemoveRep(box);
    view.AddRep(glass);
    view.AddRep(board);
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    for (const bool isCut : {false, true}) {
        if (isCut)
            support->AddClippingPlane(1, middle, kept, 0);
        // Seen from both ends of y. From one the front of the box is nearer than the board, from
        // the other its back.
        for (const float side : {-1.f, 1.f}) {
            view.Set({0, 30 * side, 0}, {0, -side, 0}, {0, 0, 1});
            Draw(WithoutHidden);
            // The middle has to be yellow, which shows that the board is seen through the glass. A
            // line there would be wrong.
            EXPECT_EQ(GetInk({0, 1, 0}, 0), Yellow);
            int gaps = 0;
            // A place is a gap if all of its nine pixels are yellow, since the edge at z = ±2 then
            // doesn't show. The edges at both heights have to be whole in both directions.
            for (float x = -3.8f; x < 3.8f; x += 0.1f)
                for (const float z : {-2.f, 2.f})
                    gaps += std::ranges::count(GetColors({x, 1, z}), Yellow) == 9;
            EXPECT_EQ(gaps, 0) << side << isCut;
        }
    }
    view.RemoveRep(board);
    view.RemoveRep(glass);
    board->Destroy();
    glass->RemoveChild(*box);
    glass->Destroy();
    view.AddRep(box);
}

TEST_F(HiddenLinePictures, ShowLinesOfGlassInItsFullColour)
{
    QRTGraphicAttributeSet clear = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 0, 60, 200);
    // Blue glass with a low alpha. Its lines must have the full colour 0, 60, 200, which is
    // 0x003CC8, and not one that is mixed with the ground.
    clear.SetColorRGBA(0, 60, 200, 60);
    clear.SetTransparentMode(1);
    view.RemoveRep(box);
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"})
        for (QRT3DRep* const glass :
             {static_cast<QRT3DRep*>(new QRT3DCuboidRep({-5, -3, -2}, {10, 0, 0}, {0, 6, 0}, {0, 0, 4}, 1)),
              static_cast<QRT3DRep*>(new QRT3DCylinderRep({2, 0, -2}, {2, 0, 2}, 3))}) {
            QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
            glass->SetGraphicAttributeSet(clear);
            view.AddRep(glass);
            Draw(WithoutHidden);
            EXPECT_EQ(GetInk(seenEdge), 0x003CC8u) << glass->IsA() << !engine;
            view.RemoveRep(glass);
            glass->Destroy();
        }
    view.AddRep(box);
}

/// It is a third of a pixel thick; a roof of sheet is less than a tenth.
TEST_F(HiddenLinePictures, HideRibsBehindAThinHullFromAfar)
{
    // Seen from so far away the hull is thinner than a pixel, and the ribs begin right below it.
    // The modes differ in how lines and faces are set apart in depth.
    const struct
    {
        float half; ///< of the thickness
        int mode;
    } cases[] = {{0.013f, HidingFaces},
                 {0.013f, Shading | Edges},
                 {0.003f, HidingFaces},
                 {0.003f, Shading | Edges},
                 {0.003f, Shading | Edges | Outlines}};
    for (const auto& [half, mode] : cases) {
        QRT3DRep* const rib = Boxes::MakePackedBoxOf({0.02f, 1, 0.1f});
        auto* const ribs = new QRT3DBagRep;
        // The rib reaches 0.2 up from its middle, so with this shift its top is at -half. That is
        // exactly the lower side of the hull, whose own half thickness is 2 * half / 2 = half.
        ribs->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, -0.2f - half)));
        ribs->AddChild(*rib);
        QRT3DRep* const parts[] = {Boxes::MakePackedBoxOf({1, 1, half / 2}), ribs};
        // The rib gets its sphere itself and not the bag around it, since that is how the box reps
        // are made: without one.
        for (QRT3DRep* const part : {parts[0], rib})
            part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6, 0));
        ShowInsteadOfBox(parts);
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
            view.SetProjectionType(projection);
            view.SetAngle(12); // pixels are as large in both
            support->SetViewMode(AnyForm, 0);
            Draw(mode);
            // The colour of the hull away from the rib, taken from the same picture. So the check
            // works for white faces as for shaded ones.
            const unsigned plain = GetInk({3, 0, 0}, 0);
            int inked = 0;
            // Follows the rib along y, with a square of five by five pixels at each place. No
            // pixel may differ from the plain hull.
            for (float y = -2; y < 2; y += 0.1f)
                for (const unsigned colour : GetColors({0, y, 0}, 2))
                    inked += colour != plain;
            EXPECT_EQ(inked, 0) << half << ' ' << projection << ' ' << mode;
        }
        BringBoxBack(parts);
    }
}

/// A post stands beside a wall that lies a little lower. Depths are finer there than the places of edges.
TEST_F(HiddenLinePictures, ShowSmoothEdgesThatAreSeenSquarelyFromAfarWithoutGaps)
{
    // A second box, moved by six, meets the first one in the plane y = -3, but its top is 0.1
    // lower. The edge that is looked at is thus the border of a tiny step.
    QRT3DRep* const lower = Boxes::MakePackedBox();
    lower->SetBoundingElement(box->GetBoundingElement());
    auto* const wall = new QRT3DBagRep;
    wall->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, -6, -0.1f)));
    wall->AddChild(*lower);
    view.AddRep(wall);
    view.SetAngle(1.34f);
    // The eye is 300 away and looks straight down, with a very small angle, so depths are much
    // finer than the places of the points. The tiny shift aside keeps the edge off the borders of
    // pixels.
    view.Set({0.017f, 0.017f, 300.9f}, {0, 0, -1}, {0, 1, 0});
    view.SetTarget({0.017f, 0.017f, 0});
    support->SetAntiAliasingMode(1);
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        Draw(Shading | Edges);
        int gaps = 0;
        for (float x = -4; x < 4; x += 0.05f)
            gaps += GetColors({x, -3, 2}) != GetColors({0, -3, 2});
        EXPECT_EQ(gaps, 0) << projection;
    }
    view.RemoveRep(wall);
    wall->Destroy();
}

TEST_F(HiddenLinePictures, KeepThickEdgesWholeBesideTheDashesOfHiddenOnes)
{
    // The box is in a bag because its width is lent by that. The two widths are drawn from six
    // sides in both projections.
    auto* const part = new QRT3DBagRep;
    part->SetInheritanceMode(QRTInheritance::LineWidth);
    part->AddChild(*box);
    view.RemoveRep(box);
    view.AddRep(part);
    const auto getInked = [&](int mode) {
        support->SetViewMode(AnyForm, 0);
        Draw(mode);
        std::vector<bool> inked;
        for (unsigned i = 0; i < Size * Size; ++i)
            inked.push_back(GetColor(i % Size, i / Size) != White);
        return inked;
    };
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        for (const int thickness : {4, 7})
            for (const float x : {-30.f, -20.f, -10.f, 5.f, 15.f, 25.f}) {
                part->SetThickness(thickness);
                view.Set({x, -25, 20}, {-x, 25, -20}, {0, 0, 1});
                // The same view with and without hidden edges. Dashes may add ink, but wherever
                // the first picture has some the second must have it too. Where a dash passes
                // beside a thick edge it must not cut into it.
                const std::vector<bool> seen = getInked(HidingFaces), all = getInked(HidingFaces | HiddenEdges);
                int missing = 0;
                for (std::size_t i = 0; i < seen.size(); ++i)
                    missing += seen[i] && !all[i];
                EXPECT_EQ(missing, 0) << projection << ' ' << thickness << ' ' << x;
            }
    }
    view.RemoveRep(part);
    part->RemoveChild(*box);
    part->Destroy();
    view.AddRep(box);
}

/// A line on the box, and one that goes on behind it. Those of glass bodies are opaque all the same.
TEST_F(HiddenLinePictures, BlendLinesThatOneSeesThrough)
{
    // Blue with an alpha of 128 over white leaves 255 - 128 = 127 of red and green, which is 0x7F.
    constexpr unsigned Blue = 0x0000FF, HalfBlue = 0x7F7FFF;
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(0, 0, 255, 128);
    // The line goes over the top of the box, leaves it at the right, and returns behind the box at
    // z = -2. onBox, beside and behind are points on three of its pieces.
    const float points[] = {-4, -2, 2, 4, -2, 2, 4, 2, 2, 9, 2, 2, 9, 5, -2, -9, 5, -2};
    const QRTMathPointf onBox(1, -2, 2), beside(7, 2, 2), behind(-1, 5, -2);
    // Compares the green channel alone, with two steps to spare for rounding, and wants the full
    // blue. A pixel that was blended twice would be clearly darker.
    const auto isLike = [](unsigned ink, unsigned other) {
        return std::abs(static_cast<int>(ink >> 8 & 0xFF) - static_cast<int>(other >> 8 & 0xFF)) <= 2 &&
               (ink & 0xFF) == 0xFF;
    };
    // A body in the same look, standing on the box. Its outline has to be in full blue even when
    // the look is glass, unlike the line.
    auto* const body = new QRT3DCylinderRep({-3, 1, 2}, {-3, 1, 3}, 1);
    view.AddRep(body);
    for (const int mode : {int{HidingFaces}, HidingFaces | Outlines, HidingFaces | HiddenEdges})
        for (const int thickness : {1, 4})
            for (const bool isGlass : {false, true}) {
                look.SetTransparentMode(isGlass);
                look.SetThickness(thickness);
                auto* const line = new QRT3DCustomRep(new QRT3DLineGP(points, 6, 1, QRT3DLineGP::Polyline), look);
                line->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 12, 0));
                body->SetGraphicAttributeSet(look);
                view.AddRep(line);
                support->SetViewMode(AnyForm, 0);
                Draw(mode);
                for (const QRTMathPointf& point : {onBox, beside})
                    EXPECT_TRUE(isLike(GetInk(point, 0), isGlass ? HalfBlue : Blue))
                        << mode << ' ' << thickness << isGlass << std::hex << GetInk(point, 0);
                // The piece behind the box shows just where hidden edges are drawn, and the reach
                // of 4 is for the gaps between dashes.
                EXPECT_EQ(HasInk(behind, 4), (mode & HiddenEdges) != 0) << mode << thickness << isGlass;
                EXPECT_EQ(GetInk({-3, 0, 3}), Blue) << mode << thickness << isGlass;
                view.RemoveRep(line);
                line->Destroy();
            }
    view.RemoveRep(body);
    body->Destroy();
}

/// Faces step back for them as for others.
TEST_F(HiddenLinePictures, ShowWholeLinesThatOneSeesThroughOnShadedFaces)
{
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(0, 0, 255, 128);
    look.SetTransparentMode(1);
    // A line across the top face, and the same one 0.1 below it. The first has to be seen whole
    // and the second not at all, so the faces may give way for lines by less than that.
    const float points[] = {-4, -2, 2, 4, 1, 2}, behind[] = {-4, -2, 1.9f, 4, 1, 1.9f};
    for (const bool isBehind : {false, true}) {
        auto* const line =
            new QRT3DCustomRep(new QRT3DLineGP(isBehind ? behind : points, 2, 1, QRT3DLineGP::Polyline), look);
        line->SetBoundingElement(QRT3DBoundingSphere({0, 0, 2}, 6, 0));
        view.AddRep(line);
        Draw(Shading | Edges);
        int shown = 0;
        for (int i = 1; i < 80; ++i) {
            // Walks along the line: y rises by 3 while x rises by 8, which is 0.0375 for each 0.1.
            // That makes 79 places between the ends.
            const float x = -4 + i * 0.1f, y = -2 + i * 0.0375f;
            const std::vector<unsigned> colours = GetColors({x, y, 2});
            // A place is shown if one of its pixels has another colour than the plain face. The
            // top has one shade, so the pixel at face serves as the measure.
            shown += std::ranges::any_of(colours, [&](unsigned colour) { return colour != GetInk(face, 0); });
        }
        EXPECT_EQ(shown, isBehind ? 0 : 79);
        view.RemoveRep(line);
        line->Destroy();
    }
}

/// As a tolerance frame has, whose text stands on a ground.
TEST_F(HiddenLinePictures, ShowWhatLiesOnTheAreasOfANote)
{
    constexpr unsigned Red = 0xFF0000, Yellow = 0xFFFF00;
    using enum QRTGraphicAttributeSet::Type;
    // The note stands before the box, and beside is 1.5 to its right. The mark has its middle at
    // before, while beside is on the rectangle but past the mark.
    const QRTMathPointf before(5, -6.5f, 5), beside = before + QRTMathVectorf(1.5f, 0, 0);
    const float low[] = {-2, -2}, high[] = {2, 2}, middle[] = {0, 0};
    for (const char* engine : {static_cast<const char*>(nullptr), "QRTVisHiddenLines"})
        for (const auto& [typeOfArea, type, isGlass] : {std::tuple(PlainType, PlainType, false),
                                                        {LineType, LineType, false},
                                                        {SurfaceType, LineType, false},
                                                        {SurfaceType, SurfaceType, false},
                                                        {SurfaceType, LineType, true}}) {
            QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", engine);
            QRTGraphicAttributeSet look;
            look.SetType(typeOfArea);
            look.SetColor(QRTGraphicAttributeSet::DirectColor);
            look.SetColorRGBA(Yellow << 8 | (isGlass ? 0x80 : 0xFF));
            look.SetTransparentMode(isGlass);
            auto* const shapes = new QRT2DCustomRep(new QRT2DRectangleGP(low, high, 1), look);
            // The same look is changed after the rectangle has taken it, so the mark gets its own
            // type and an opaque red.
            look.SetType(type);
            look.SetColorRGBA(Red << 8 | 0xFF);
            look.SetTransparentMode(0);
            shapes->AddGP(new QRT2DMarkerGP(middle, 1, QRTSymbolDisc), look);
            shapes->SetBoundingElement(QRT2DBoundingBox(-2, 2, -2, 2));
            auto* const drawing = new QRT2DBagRep;
            drawing->AddChild(*shapes);
            auto* const note = new QRT2DTo3DRep(drawing, before, {1, 0, 0}, {0, 0, 1}, QRT2DTo3DRep::FacesViewer);
            view.AddRep(note);
            for (const int mode : {int{WithoutHidden}, int{HidingFaces}}) {
                support->SetViewMode(AnyForm, 0);
                Draw(mode);
                // The mark has to be on top in each case, as it was added later. The area has its
                // plain yellow beside it unless it is glass, which mixes with what is behind.
                EXPECT_EQ(GetInk(before, 0), Red) << !engine << typeOfArea << type << mode;
                EXPECT_EQ(GetInk(beside, 0) == Yellow, !isGlass) << !engine << typeOfArea << type << mode;
            }
            view.RemoveRep(note);
            note->Destroy();
        }
}

/// A disc that lies flush in a ring has one line round it, however thin both are.
TEST_F(HiddenLinePictures, HideTheLowerEdgeOfAnInlay)
{
    // Around is a reach of three, so the square has seven by seven pixels. One line crosses it
    // with about seven of them, and two lines would come to about fourteen; the limit is below
    // nine.
    constexpr int Sides = 96, Around = 3;
    constexpr float Half = 0.5f;
    QRTSurfacicRep* const cylinder = MakeSolidCylinder(Sides);
    for (const float thickness : {0.1f, 0.2f, 0.4f}) {
        auto* const disc = new QRT3DBagRep;
        disc->AddChild(*cylinder);
        // The disc has half the radius of the cylinder and the given thickness, with its top at 0.
        // The ring around it has the same inner radius and the same height, so both have an upper
        // and a lower edge in the same place.
        disc->SetMatrix(QRT4x4Matrix({Half, 0, 0}, {0, Half, 0}, {0, 0, thickness / Height}, {0, 0, -thickness}));
        QRT3DRep* const parts[] = {disc, MakeTube(Sides, Half * Radius, 7, -thickness, 0)};
        ShowInsteadOfBox(parts);
        Draw(HidingFaces);
        for (int degrees = 0; degrees < 360; degrees += 15) {
            const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180;
            const std::vector<unsigned> colours =
                GetColors({Half * Radius * std::cos(angle), Half * Radius * std::sin(angle), 0}, Around);
            const auto inked = static_cast<int>(colours.size() - std::ranges::count(colours, White));
            EXPECT_LT(inked, 3 * Around) << thickness << ' ' << degrees;
        }
        // The cylinder is used again in the next round, so it leaves the disc before BringBoxBack
        // ends that.
        disc->RemoveChild(*cylinder);
        BringBoxBack(parts);
    }
    cylinder->Destroy();
}

/// A sheet is steeper than the sides of ribs on it, and must not step back behind them.
TEST_F(HiddenLinePictures, HideRibsThatStandOnASheetThinnerThanAPixel)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        // Seen from below: the sheet lies at the bottom and the ribs stand on it, so it hides
        // them. It is thinner than a pixel, and steep against the sight.
        view.Set({-28, -24, -8}, {0.7f, 0.6f, 0.2f}, {0, 0, 1});
        view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1);
        QRTMathPoint2Df from, to;
        view.ComputePixelFromModel({0, 0, 0}, from, Size, Size, support->GetMMInSupportUnit(), 1);
        view.ComputePixelFromModel({0.6f, -0.7f, 0}, to, Size, Size, support->GetMMInSupportUnit(), 1);
        // The size of a pixel is measured along (0.6, -0.7), which is square to the sight in the
        // plane: 0.7 * 0.6 - 0.6 * 0.7 = 0. So the step is seen at its full length.
        const float pixel = std::hypot(0.6f, 0.7f) / std::hypot(to.x - from.x, to.y - from.y);
        const float thick = 0.75f * pixel, high = 1;
        const auto add = [&](QRT3DBagRep& scene, const QRTMathVectorf& size, float x, float z) {
            auto* const part = new QRT3DBagRep;
            part->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {x, 0, z}));
            // The box it is made from is 10 by 6 by 4, so dividing the wanted size by these gives
            // the factors.
            QRT3DRep* const cuboid = Boxes::MakePackedBoxOf({size.x / 10, size.y / 6, size.z / 4});
            cuboid->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, size.Length() / 2, 0));
            part->AddChild(*cuboid);
            scene.AddChild(*part);
        };
        auto* const scene = new QRT3DBagRep;
        add(*scene, {10, 6, thick}, 0, thick / 2);
        // Nine ribs stand on the sheet, each as thin as the sheet itself. They begin at its upper
        // side, hence the middle at thick + high / 2.
        for (float x = -4; x <= 4; ++x)
            add(*scene, {thick, 6, high}, x, thick + high / 2);
        view.RemoveRep(box);
        view.AddRep(scene);
        for (const int isSmooth : {0, 1}) {
            support->SetAntiAliasingMode(isSmooth);
            Draw(HidingFaces);
            EXPECT_TRUE(HasInk({0, -3, 0})) << projection << isSmooth;
            int inked = 0;
            // Looks along each rib on the lower side of the sheet, away from its borders. Nine
            // times 41 places make 369, of which three may be inked.
            for (float x = -4; x <= 4; ++x)
                for (float y = -2; y <= 2; y += 0.1f)
                    inked += HasInk({x, y, 0}, 0);
            EXPECT_LE(inked, 3) << projection << isSmooth; // of 369
        }
        view.RemoveRep(scene);
        scene->Destroy();
        view.AddRep(box);
    }
}

/// Where faces bend or meet no single plane tells what they hide.
class HiddenLinesCloseUnderFaces : public HiddenLinePictures
{
protected:
    // The view is fitted to a sphere of radius 8 and not to what it holds, as it is empty at this
    // point. So all tests of this class see the same scale.
    HiddenLinesCloseUnderFaces()
    {
        view.RemoveRep(box);
        view.Set({-10, -30, 50}, {0.2f, 0.6f, -1}, {0.3f, 1, 0});
        view.Reframe(Size, Size, support->GetMMInSupportUnit(), 1, QRT3DBoundingSphere({0, 0, 0}, 8, 0));
        QRTMathPoint2Df from, to;
        // The size of a pixel is measured along the direction that runs to the right in the
        // picture, as x doesn't do so here. The result serves to place things by fractions of a
        // pixel.
        const QRTMathDirectionf right = view.GetRightDirection();
        view.ComputePixelFromModel({0, 0, 0}, from, Size, Size, support->GetMMInSupportUnit(), 1);
        view.ComputePixelFromModel({right.x, right.y, right.z}, to, Size, Size, support->GetMMInSupportUnit(), 1);
        pixel = 1 / std::hypot(to.x - from.x, to.y - from.y);
    }
    // Shows both parts, draws once and ends them. They must not be used after the call; what
    // counts is the picture.
    void DrawWith(QRT3DRep* cover, QRT3DRep* hidden, int mode)
    {
        for (QRT3DRep* const rep : {cover, hidden})
            view.AddRep(rep);
        support->SetViewMode(AnyForm, 0);
        Draw(mode);
        for (QRT3DRep* const rep : {cover, hidden}) {
            view.RemoveRep(rep);
            rep->Destroy();
        }
    }

    float pixel;
};

TEST_F(HiddenLinesCloseUnderFaces, AreHiddenByARidge)
{
    // Two slopes that fall by 45 degrees from a ridge along x at y = 0, z = 0, and a wall below
    // each... of the points the third and fourth form the ridge. The line to be hidden runs right
    // under it.
    const float roof[] = {-5, -4, -4, 5, -4, -4, -5, 0, 0, 5, 0, 0, -5, 4, -4, 5, 4, -4}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 6, 3, 9, 6, 9, 12, 12, 9, 15};
    const unsigned blue = Boxes::edgeLook.GetColorWord() >> 8;
    constexpr int Places = 70;
    // On the ridge the line has to be whole, at all 70 places. Half a pixel below it, it is within
    // the roof and at most ten places may show it.
    for (const float pixels : {0.f, 0.5f}) {
        const float low = -pixels * pixel, line[] = {-4, 0, low, 4, 0, low};
        auto* const cover = new QRT3DCustomRep(
            new QRT3DFaceGP(roof, 18, normal, 3, triangles, 4, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
            Boxes::faceLook);
        auto* const hidden = new QRT3DCustomRep(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), Boxes::edgeLook);
        for (QRT3DRep* const rep : {cover, hidden})
            rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 8, 0));
        DrawWith(cover, hidden, HidingFaces);
        int seen = 0;
        for (int i = 0; i < Places; ++i)
            seen += std::ranges::count(GetColors({0.1f * static_cast<float>(i) - 3.5f, 0, low}), blue) > 0;
        EXPECT_NEAR(seen, pixels == 0 ? Places : 0, pixels == 0 ? 0 : Places / 7) << pixels;
    }
}

TEST_F(HiddenLinesCloseUnderFaces, AreHiddenAtTheFootOfARod)
{
    // The first picture has the rod going 20 pixels into the plate and serves as the measure. Then
    // it ends just two pixels and one pixel below the face.
    std::vector<unsigned> foot;
    for (const float pixels : {20.f, 2.f, 1.f}) {
        auto* const plate = new QRT3DCuboidRep({-5, -5, -4}, {10, 0, 0}, {0, 10, 0}, {0, 0, 4}, 1);
        DrawWith(plate, new QRT3DCylinderRep({0, 0, -pixels * pixel}, {0, 0, 3}, 0.5f), Shading | Edges);
        const std::vector<unsigned> seen = GetColors({0, 0, 0}, 10);
        if (foot.empty())
            foot = seen;
        int others = 0;
        // Compares the 21 by 21 pixels around the foot one by one. The lower end of the rod is
        // hidden in all cases, so no more than two of them may change.
        for (std::size_t i = 0; i < seen.size(); ++i)
            others += seen[i] != foot[i];
        EXPECT_LE(others, 2) << pixels;
    }
}

TEST_F(HiddenLinesCloseUnderFaces, AreHiddenAtTheBorderOfAPipe)
{
    constexpr int Middle = 20; // pixels
    // A rod along a slightly turned direction, with its radius in pixels. The second one is
    // shorter and lies inside the first.
    const auto makeRod = [&](float half, float pixels) {
        auto* const rod = new QRT3DCylinderRep({-half, -0.2f * half, 0}, {half, 0.2f * half, 0}, pixels * pixel);
        rod->SetGraphicAttributeSet(Boxes::faceLook);
        return rod;
    };
    std::vector<unsigned> alone;
    // The first value puts the inner rod ten pixels below the surface, where it can't be seen, and
    // gives the picture to compare with. Then it comes within two and 1.1 pixels of the outer one,
    // and its outline nearly reaches the other's.
    for (const float within : {10.f, 2.f, 1.1f}) {
        DrawWith(makeRod(5, 14), makeRod(4, 14 - within), Shading | Edges | Outlines);
        const std::vector<unsigned> seen = GetColors({0, 0, 0}, Middle);
        if (alone.empty())
            alone = seen;
        int others = 0;
        for (std::size_t i = 0; i < seen.size(); ++i)
            others += seen[i] != alone[i];
        EXPECT_LE(others, 16) << within; // of 30
    }
}

/// The far edge of a rib that is narrower than two pixels lies where the near one does.
TEST_F(HiddenLinesCloseUnderFaces, AreHiddenAtTheEndOfANarrowSide)
{
    // The twelve triangles of a closed box by places of floats, so 21 is the last of the eight
    // points.
    const int triangles[] = {0, 6,  3, 3, 6,  9,  12, 15, 18, 18, 15, 21, 0, 3, 12, 12, 3, 15,
                             6, 18, 9, 9, 18, 21, 0,  12, 6,  6,  12, 18, 3, 9, 15, 15, 9, 21};
    const float wide = 1.6f * pixel;
    // The rib stands on a plate whose top is at 0. Once it rises above it by 1, once it ends 0.4
    // pixels under the face and is hidden altogether.
    for (const float high : {1.f, -0.4f * pixel}) { // above the plate, or under its face
        const float points[] = {-3, 0, -2,   3, 0, -2,   -3, wide, -2,   3, wide, -2,
                                -3, 0, high, 3, 0, high, -3, wide, high, 3, wide, high};
        auto* const rib = new QRTSurfacicRep;
        rib->AddGeomFace(new QRT3DFaceGP(points, 24, nullptr, 0, triangles, 12, nullptr, 0, nullptr, nullptr, 0,
                                         nullptr, nullptr, 0, 1),
                         new QRTGraphicAttributeSet(Boxes::faceLook));
        rib->AddBoundingElement({QRTMathPointf(0, 0, 0), 8, 0});
        DrawWith(new QRT3DCuboidRep({-5, -5, -4}, {10, 0, 0}, {0, 10, 0}, {0, 0, 4}, 1), rib, HidingFaces);
        int inked = 0;
        for (float x = -2; x < 2; x += 0.1f)
            inked += HasInk({x, wide, high});
        // The far upper edge must be seen in the first case and not in the second. One check
        // serves both, since the sign of high tells which it is.
        EXPECT_EQ(inked > 0, high > 0) << high;
    }
}

/// Faces step back for wide lines, wherever these are.
TEST_F(HiddenLinePictures, HideLabelsBehindThinSheets)
{
    constexpr unsigned Red = 0xFF0000;
    // Two points one above the other give the height of a pixel along z in the picture, by which
    // the label is lowered.
    const QRTMathPointf onTop(1, 1, 2), above(1, 1, 3);
    QRTMathPoint2Df low, high;
    view.ComputePixelFromModel(onTop, low, Size, Size, support->GetMMInSupportUnit(), 1);
    view.ComputePixelFromModel(above, high, Size, Size, support->GetMMInSupportUnit(), 1);
    const float pixel = 1 / std::abs(high.y - low.y), from[] = {-1, -1}, to[] = {1, 1};
    // A line far from the box and the label. Its width changes from round to round, and with it
    // how far faces step back in the whole picture.
    const float beside[] = {-6, -6, -4, -5, -6, -4};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(Red << 8 | 0xFF);
    for (const int thickness : {1, 2, 5})
        for (const float behind : {0.f, 0.2f, 0.85f}) { // pixels
            auto* const drawing = new QRT2DBagRep;
            drawing->AddChild(*new QRT2DCustomRep(new QRT2DRectangleGP(from, to, 1), look));
            // The label lies on the top of the box, or a fifth or most of a pixel behind it. It
            // must be seen just where it is exactly on the face.
            auto* const label =
                new QRT2DTo3DRep(drawing, {1, 1, 2 - behind * pixel}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed);
            QRTGraphicAttributeSet wide = look;
            wide.SetThickness(static_cast<unsigned>(thickness));
            auto* const wire = new QRT3DCustomRep(new QRT3DLineGP(beside, 2, 1, QRT3DLineGP::Segments), wide);
            wire->SetBoundingElement(QRT3DBoundingSphere({-5, -5.5f, -5}, 3, 0));
            QRT3DRep* const reps[] = {label, wire};
            for (QRT3DRep* const rep : reps)
                view.AddRep(rep);
            Draw(Shading | Edges);
            // The result may not depend on the width of the far line. If faces gave way far enough
            // for wide lines, a label 0.2 pixels below them would come through.
            EXPECT_EQ(GetInk(onTop, 0) == Red, behind == 0) << thickness << ' ' << behind;
            for (QRT3DRep* const rep : reps) {
                view.RemoveRep(rep);
                rep->Destroy();
            }
        }
}

/// Its leader goes down to the face behind it within a few pixels, the text doesn't.
TEST_F(HiddenLinePictures, ShowATextWholeWhereItsLeaderEnds)
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    constexpr unsigned Red = 0xFF0000;
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    // (4, -5, 4) is a fifth of (20, -25, 20), so the text floats before the box and is seen right
    // over the point face.
    const QRTMathPointf place = face + QRTMathVectorf(4, -5, 4);
    QRTGraphicAttributeSet ofText = look;
    ofText.SetColor(QRTGraphicAttributeSet::DirectColor);
    ofText.SetColorRGBA(Red << 8 | 0xFF);
    auto* const text =
        new QRT3DCustomRep(new QRT3DAnnotationTextGP(place, QRTUnicodeString("Pump"), QRTAnchorBottom, 0, 0), ofText);
    text->SetBoundingElement(QRT3DBoundingSphere(place, 1, 0));
    view.AddRep(text);
    // Counts the pixels in the text's own colour. The leader is black and the glass line is mixed,
    // so neither adds to the number.
    const auto countRed = [&] {
        Draw(WithoutHidden);
        int count = 0;
        for (unsigned i = 0; i < Size * Size; ++i)
            count += GetColor(i % Size, i / Size) == Red;
        return count;
    };
    const int whole = countRed();
    EXPECT_GT(whole, 20);
    const float elsewhere[] = {-5, -3, 6, -2, -3, 6};
    QRTGraphicAttributeSet ofGlass = look;
    ofGlass.SetColor(QRTGraphicAttributeSet::DirectColor);
    ofGlass.SetColorRGBA(0, 0, 0, 128);
    ofGlass.SetTransparentMode(1);
    // A line that one sees through, apart from the text. Lines of this kind are drawn in another
    // turn, and the text has to be whole with them as well.
    auto* const glass = new QRT3DCustomRep(new QRT3DLineGP(elsewhere, 2, 1, QRT3DLineGP::Polyline), ofGlass);
    glass->SetBoundingElement(QRT3DBoundingSphere({-3.5f, -3, 6}, 1.5f, 0));
    view.AddRep(glass);
    for (const float aside : {-0.5f, 0.5f}) {
        // The foot of the leader is on the face, up to 0.5 * sqrt(41) / 5 = 0.64 to one side. From
        // there the leader rises to the text, so in the picture it is very short, while its depth
        // changes by much.
        const QRTMathPointf foot = face + QRTMathVectorf(5, 4, 0) * (aside / 5);
        const float points[] = {foot.x, foot.y, foot.z, place.x, place.y, place.z};
        auto* const leader = new QRT3DCustomRep(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), look);
        leader->SetBoundingElement(QRT3DBoundingSphere(face, 8, 0));
        view.AddRep(leader);
        EXPECT_EQ(countRed(), whole) << aside;
        view.RemoveRep(leader);
        leader->Destroy();
    }
    // The colour of the clear line with the text in the picture, and then without it. If a text
    // made the lines be drawn twice, the clear one would be darker in the first.
    const unsigned besideText = GetInk({-3.5f, -3, 6});
    view.RemoveRep(text);
    Draw(WithoutHidden);
    EXPECT_NE(besideText, White);
    EXPECT_EQ(besideText, GetInk({-3.5f, -3, 6})) << "blended once";
    view.RemoveRep(glass);
    for (QRT3DRep* const rep : {text, glass})
        rep->Destroy();
}

/// A window that appears is exposed before anything was drawn in it.
TEST_F(HiddenLinePictures, FollowTheSceneInAWindow)
{
    const QRTVizBaseCodeExtensionID id("Offer", "QRT3DRep", "QRTProtocolHLRPlaneView",
                                       []() -> QRTVizBaseCodeExtension* { return new Offer; });
    // A window of its own, which is exposed before it has shown anything. So at the start there
    // are no lines that could be shown again.
    const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Size, Size));
    window->SetViewMode(AnyForm, 0);
    window->SetViewMode(WithoutHidden, 1);
    window->Expose();
    QRT3DViewpoint empty;
    // An empty view comes first. The count is set back after it, so that just the pictures of the
    // real scene count.
    window->DrawSceneDirectly(&empty, 0);
    Engine::calls = 0;
    // The engine gives a fingerprint of 0 here, so it has to be called for each of the three
    // pictures. If the window took itself for just exposed it would keep showing the empty one.
    for (int frame = 1; frame < 4; ++frame) {
        window->DrawSceneDirectly(&view, 0);
        EXPECT_EQ(Engine::calls, frame);
    }
}

TEST_F(HiddenLinePictures, LeaveOutPartsThatShowNoPixel)
{
    // The box is highlighted, which must not change that it covers others in the map of what is
    // seen.
    QRTGraphicAttributeSet highlighted;
    highlighted.SetHighlightMode(1);
    box->SetGraphicAttributeSet(highlighted);
    QRT3DRep* const small = Boxes::MakeStoredBox();
    small->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
    QRT4x4Matrix inside;
    // Shrinks the small box to 0.3 of its size in the middle of the large one, where nothing of it
    // can be seen.
    inside.SetComponents({0.3f, 0, 0}, {0, 0.3f, 0}, {0, 0, 0.3f}, {0, 0, 0});
    for (const bool isCut : {false, true}) {
        QRTHLRDisplayList instances;
        instances.AddInstance(small, inside, {}, 0, nullptr, 0);
        // The clipping volume is pushed after the small box and before the large one, so it
        // applies to the large one. With its upper half gone one can look into it, and the small
        // one has to stay in the list.
        if (isCut) { // the upper half of the large box
            QRTVizPtrList<QRTMathPlane> planes;
            planes.Append(new QRTMathPlane(QRTMathPoint(), QRTMathVector(0, 0, -1)));
            instances.PushClippingVolume(
                new QRTVisHLRClippingVolumeByPlanes(planes, QRT3DBoundingSphere({0, 0, 0}, 10, 0), nullptr));
        }
        instances.AddInstance(box, {}, {}, 0, nullptr, 0);
        // Called twice with different sizes. The second call finds the list as the first has left
        // it and must not take out anything more.
        EXPECT_EQ(instances.RunOcclusionMap(support.Get(), &view, 100), S_OK);
        EXPECT_EQ(instances.RunOcclusionMap(support.Get(), &view, 0), S_OK);
        ASSERT_EQ(instances.NbInstances(), isCut ? 2u : 1u);
        EXPECT_EQ(instances.GetInstanceRep(0), isCut ? small : box);
    }
    small->Destroy();
}

/// The map of a large view is drawn in parts.
TEST_F(HiddenLinePictures, FindSmallPartsAllOverLargeViews)
{
    // 81 parts in a square and 81 more exactly below them. Seen from straight above the lower ones
    // are covered, so half of the 162 have to go.
    constexpr int Side = 9;
    QRT3DRep* const part = Boxes::MakeStoredBox();
    part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
    QRT3DViewpoint above{{0, 0, 50}, {0, 0, -1}, {0, 1, 0}, 1, 200, QRTParallelProjection, 500};
    // The viewport is ten times as high as it is wide. The map takes its shape from that, so it
    // has to be split where it is large.
    above.SetGLViewport(0, 0, Size / 10, Size);
    // A volume that calls every part cut and offers no filter in its place. Nobody can then draw
    // what it leaves.
    struct Uncut : QRTVisHLRClippingVolume // an engine's own, which no other picture can show
    {
        HRESULT Visibility(QRT3DRep*, const QRT4x4Matrix*, int& code) const override
        {
            code = QRTHLRCrossing;
            return S_OK;
        }
        HRESULT ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere&) override
        {
            filter = nullptr;
            return S_OK;
        }
    };
    for (const unsigned size : {1000u, 5000u}) {
        QRTHLRDisplayList instances;
        for (const float depth : {0.f, -20.f})
            for (int i = 0; i < Side * Side; ++i) {
                QRT4x4Matrix position;
                position.SetComponents({0.1f, 0, 0}, {0, 0.1f, 0}, {0, 0, 0.1f},
                                       {static_cast<float>(i % Side), static_cast<float>(i / Side), depth});
                instances.AddInstance(part, position, {}, 0, nullptr, 0);
            }
        ASSERT_EQ(instances.RunOcclusionMap(support.Get(), &above, size), S_OK);
        ASSERT_EQ(instances.NbInstances(), static_cast<unsigned>(Side * Side)) << size;
        // Number 14 of the matrix is the shift along z. It is 0 for the upper layer and -20 for
        // the lower one, so these are the parts on top.
        for (unsigned i = 0; i < instances.NbInstances(); ++i)
            EXPECT_EQ(instances.GetInstancePosition(i).GetMatrix()[14], 0);

        instances.PushClippingVolume(new Uncut);
        instances.AddInstance(part, {}, {}, 0, nullptr, 0);
        // With such a volume the map can't be trusted, so the call has to fail and leave the list
        // alone: the 81 and the one that was added after the push.
        EXPECT_EQ(instances.RunOcclusionMap(support.Get(), &above, size), E_FAIL);
        EXPECT_EQ(instances.NbInstances(), static_cast<unsigned>(Side * Side + 1));
    }
    part->Destroy();
}

/// The colours of the picture tell which primitive is seen where.
TEST_F(HiddenLinePictures, ShowPrimitivesInTheirNumbers)
{
    // The callback gets this object back through a plain pointer. It collects the faces in the
    // order in which they are asked for, and the root from which they came.
    struct Asked
    {
        std::vector<QRTGraphicPrimitive*> faces;
        QRTRep* root = nullptr;
    } asked;
    // Returns a colour word for each primitive, with the number of the face in its first byte and
    // a full alpha in its last. Other primitives get white.
    const QRTHRVCallback7 callback = [](QRTRep*, QRTGraphicPrimitive* primitive, QRT4x4Matrix*, void* data,
                                        QRTGraphicAttributeSet*, int* isCurve, QRTRep* root) -> unsigned {
        auto& known = *static_cast<Asked*>(data);
        EXPECT_EQ(*isCurve, 0);
        known.root = root;
        if (!primitive->IsAKindOf(QRT3DFaceGP::MetaObject()))
            return 0xFFFFFFFF;
        known.faces.push_back(primitive);
        return static_cast<unsigned>(known.faces.size()) << 24 | 0xFF; // red
    };
    view.RemoveRep(box);
    QRT3DRep* const stored = Boxes::MakeStoredBox();
    stored->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
    stored->SetViewMode(Wireframe, 1, 0); // it is solid here in any case
    view.AddRep(stored);
    QRTGraphicAttributeSet look;
    QRTComputeHRV visibility(&view, &like, &asked, &look);
    // The first argument tells whether to read the picture back. In this first call it is 0, so
    // there are no depths, though the faces have been asked for.
    visibility.Compute(0, 0, callback);
    EXPECT_EQ(asked.faces.size(), 6u);
    EXPECT_EQ(asked.root, stored);
    float* depths = nullptr;
    unsigned char* pixels = nullptr;
    void** operands = nullptr;
    int *opcodes = nullptr, count = 1;
    visibility.GetResult(&depths, &pixels, &operands, &opcodes, &count);
    EXPECT_TRUE(pixels && !depths && count == 0); // nothing was read back
    // The list is emptied before the second run, so the numbers begin at 1 again and go up to 6.
    asked.faces.clear();
    visibility.Compute(1, 0, callback);
    visibility.GetResult(&depths, &pixels, &operands, &opcodes, &count);
    ASSERT_TRUE(pixels && depths);
    EXPECT_LT(*std::min_element(depths, depths + Size * Size), 1);
    // Reads the first byte of each pixel, which holds the number, and counts how often each
    // occurs. 0 is the ground.
    std::map<unsigned, int> pixelCounts;
    for (int i = 0; i < Size * Size; ++i)
        if (pixels[4 * i])
            ++pixelCounts[pixels[4 * i]];
    std::set<unsigned> seen;
    for (const auto& [number, count] : pixelCounts)
        if (count > Size) // others touch the outline
            seen.insert(number);
    EXPECT_EQ(seen, (std::set<unsigned>{2, 3, 6})); // the top, the front and the right side
    view.RemoveRep(stored);
    stored->Destroy();
    view.AddRep(box);
}

/// Colours that are read back tell what a ray would meet, pixel by pixel, but where something else begins beside it.
TEST_F(HiddenLinePictures, NameWhatRaysMeet)
{
    // Keeps the rep and the primitive for every number that was given out, so that a pixel can be
    // turned back into what it shows.
    struct Numbers
    {
        std::vector<std::pair<QRTRep*, QRTGraphicPrimitive*>> known;
        unsigned last = 0;
    } numbers;
    // The number stands above the alpha, so in the pixel it is spread over red, green and blue
    // with the lowest byte in blue. getNumber puts it together again. Number n belongs to entry n
    // - 1, as 0 is left for the ground.
    const QRTHRVCallback7 callback = [](QRTRep* rep, QRTGraphicPrimitive* primitive, QRT4x4Matrix*, void* data,
                                        QRTGraphicAttributeSet*, int*, QRTRep*) -> unsigned {
        auto& known = static_cast<Numbers*>(data)->known;
        if (!primitive->IsAKindOf(QRT3DFaceGP::MetaObject()))
            return 0xFFFFFFFF;
        known.emplace_back(rep, primitive);
        return static_cast<unsigned>(known.size()) << 8 | 0xFF;
    };
    view.RemoveRep(box);
    std::vector<QRT3DBagRep*> bags;
    // Twelve boxes, moved and turned by formulas of their number, so that they cut into one
    // another at many angles and the picture is the same in each run.
    for (int i = 0; i < 12; ++i) {
        QRT3DRep* const part = Boxes::MakeStoredBox();
        part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
        bags.push_back(new QRT3DBagRep);
        const float turn = static_cast<float>(i);
        bags.back()->SetMatrix(
            QRT4x4Matrix(QRTMathVectorf(3 * std::sin(5 * turn), 5 * std::cos(3 * turn), 4 * std::sin(turn)),
                         QRTMathVectorf(turn, 0.3f * turn, 1), QRTMathPointf()));
        bags.back()->AddChild(*part);
        view.AddRep(bags.back());
    }
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        numbers.known.clear();
        QRTGraphicAttributeSet look;
        QRTComputeHRV visibility(&view, &like, &numbers, &look);
        visibility.Compute(1, 0, callback);
        float* depths = nullptr;
        unsigned char* pixels = nullptr;
        void** operands = nullptr;
        int *opcodes = nullptr, count = 0;
        visibility.GetResult(&depths, &pixels, &operands, &opcodes, &count);
        ASSERT_TRUE(pixels);
        const auto getNumber = [&](int x, int y) {
            const unsigned char* const pixel = pixels + 4 * (y * Size + x);
            return pixel[0] << 16 | pixel[1] << 8 | pixel[2];
        };
        int metCount = 0, wrongCount = 0;
        for (int y = 2; y < Size - 2; y += 3)
            for (int x = 2; x < Size - 2; x += 3) {
                const int number = getNumber(x, y);
                // Places where one of the four neighbours has another number are passed over, as a
                // ray and a pixel may disagree about a border. The steps of three and the margin
                // of two keep the neighbours within the picture.
                if (getNumber(x - 1, y) != number || getNumber(x + 1, y) != number || getNumber(x, y - 1) != number ||
                    getNumber(x, y + 1) != number)
                    continue;
                QRTPickPathList hits;
                // The ray goes through the middle of the pixel, hence the half. Its rows are
                // counted from the other border, so y is turned round.
                QRTPickingRender ray(like, static_cast<float>(x) + 0.5f, static_cast<float>(Size - y) - 0.5f, 0, 0,
                                     hits);
                list<QRTViewpoint> views;
                views.Append(&view);
                ray.Draw(views, 0, 0);
                const QRTPickPath* nearest = nullptr;
                // A ray meets several faces, before and behind. The hit with the smallest depth is
                // the one that is seen.
                for (const QRTPickPath* hit : *hits.GetPickPathList())
                    if (!nearest || hit->GetDeep() < nearest->GetDeep())
                        nearest = hit;
                QRTRep* const leaf = nearest ? (*nearest)[nearest->Size() - 1] : nullptr;
                QRTGraphicPrimitive* const primitive =
                    leaf ? leaf->GetGeomElement(nearest->GetCurrentSubElement()) : nullptr;
                // Number 0 gives a pair of null pointers, and so does a ray that meets nothing. So
                // the ground is compared as well as the faces.
                const auto seen = number ? numbers.known[static_cast<std::size_t>(number) - 1]
                                         : std::pair<QRTRep*, QRTGraphicPrimitive*>();
                metCount += number != 0;
                wrongCount += seen != std::pair(leaf, primitive);
            }
        EXPECT_GT(metCount, 500);
        EXPECT_EQ(wrongCount, 0);
    }
    for (QRT3DBagRep* bag : bags) {
        view.RemoveRep(bag);
        bag->Destroy();
    }
    view.AddRep(box);
}

/// They have no ground; it waits for the next view that shows one.
TEST_F(HiddenLinePictures, LeaveTheGroundToOtherViews)
{
    // A viewer without a window. It draws into its own support, from which the picture is taken.
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Ground", Size, Size);
    viewer->Create(nullptr);
    viewer->AddRep(box);
    viewer->Reframe();
    // Clears the form, draws the given one and returns the channels as int, so that their
    // differences can be negative.
    const auto draw = [&](int mode) {
        viewer->SetViewMode(AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        viewer->GetSupport()->Draw();
        const auto picture =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        const std::uint8_t* const pixels = picture->GetPixelsToRead();
        return std::vector<int>(pixels, pixels + 3 * Size * Size);
    };
    const std::vector<int> bare = draw(Shading);
    draw(WithoutHidden);
    // The ground is switched on while the view shows no hidden lines. The picture after that has
    // no ground to show, and must not use up the change, so that the shaded one which follows gets
    // it.
    viewer->GetSupport()->ActivateGridPlane(1, {0, 0, 1}, {1, 0, 0});
    draw(WithoutHidden);
    const std::vector<int> shown = draw(Shading);
    int changed = 0;
    // Counts the channels that differ by more than ten. The ground covers a large part of the
    // picture, so more than 5000 have to.
    for (std::size_t i = 0; i < bare.size(); ++i)
        changed += std::abs(shown[i] - bare[i]) > 10;
    EXPECT_GT(changed, 5000);
    viewer->RemoveRep(box);
}

/// Who looks for faults gets files of what was read back, and hears of it while a session is recorded.
TEST_F(HiddenLinePictures, TellWhatTheyAreMadeOf)
{
    // Stands in for the service to which events are sent. It counts who is registered and what was
    // sent, and keeps the pointers by their names. An event is just its own name here, so nothing
    // has to be freed.
    struct Listener : QRTVisChangeManager
    {
        void Register(void*) override { ++senders; }
        void Unregister(void*) override { --senders; }
        void* CreateEvent(void*, const char*, const char* name) override { return const_cast<char*>(name); }
        void AddPointer(void*, const char* name, void* value) override { values[name] = value; }
        void Send(void*) override { ++eventCount; }
        QRTVisChangeManager* GetManager() override { return this; }
        // One object for the whole run, which is never deleted. The test reads it through the same
        // function by which the service finds it.
        static QRTVizBaseCodeExtension* Get()
        {
            static Listener* const listener = new Listener;
            return listener;
        }
        int senders = 0, eventCount = 0;
        std::map<std::string, void*> values;
    };
    const QRTVizBaseCodeExtensionID id("Listener", "VisEChangeManager", "QRTVisChangeManager", Listener::Get);
    const auto& listener = static_cast<Listener&>(*Listener::Get());
    // The files go into a folder of their own below the temporary one. The two variables are set
    // before the first object is made that could read them.
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "hidden-line-pictures";
    std::filesystem::create_directory(folder);
    setenv("QRTTestTemporaryFolder", folder.c_str(), 1);
    setenv("VIS_DEBUG_DUMPDL_HRV", "1", 1);
    const QRTHRVCallback7 callback = [](auto...) -> unsigned { return 0xFFFFFF; };
    // The round without a recording comes first, so the folder is still empty when the test checks
    // that no files were written.
    for (const bool isRecorded : {false, true}) {
        QRTRecord::SetState(isRecorded, 0);
        QRTComputeHRV visibility(&view, &like, nullptr, nullptr);
        // The object registers itself when it is made during a recording, and has to be gone from
        // the count after the round, which the check behind the loop looks at.
        EXPECT_EQ(listener.senders, isRecorded ? 1 : 0);
        visibility.EnableTifImagesForDebug(isRecorded);
        visibility.Compute(1, 0, callback);
        EXPECT_EQ(listener.eventCount, isRecorded ? 1 : 0);
        for (const char* name : {"zbuffer.tif", "cbuffer.tif"})
            EXPECT_EQ(std::filesystem::exists(folder / name), isRecorded) << name;
    }
    QRTRecord::SetState(0, 0);
    EXPECT_EQ(listener.senders, 0);
    // The viewpoint was sent along under its name, as the pointer to the fixture's own view.
    EXPECT_EQ(listener.values.at("HRVViewpoint"), &view);
    std::filesystem::remove_all(folder);
}

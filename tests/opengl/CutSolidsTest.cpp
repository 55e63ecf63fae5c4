// Solids that are cut open are closed at the cut, however thin what remains is, and from wherever one looks.

#include "Boxes.h"
#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "foundation/QRTRepPath.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRTGroundRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTSupport.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>
#include <limits>
#include <numbers>
#include <numeric>
#include <random>
#include <string>
#include <vector>

namespace {

// Pictures are squares of this many pixels. Many tests look at fixed distances from the middle,
// such as Size / 2 - 8, and compare counts of pixels with fixed limits, so another size moves the
// places they look at and shifts what they tolerate.
constexpr int Size = 80;
using Pixels = std::vector<unsigned char>;
using Filter = QRTRef<QRTVisFilter>;

// A cutting plane in the coordinates of the bag whose filter it belongs to. {{0, 0, 0}, {0, 1, 0}}
// leaves what has a positive y; seen along +y the cut face then turns towards the eye, which is
// the setup most often used below.
struct Plane
{
    QRTMathPointf point;
    // Points to the side that stays, not to the one that is removed.
    QRTMathVectorf kept;
};

// All planes go into one filter, so a part keeps only what lies on the kept side of every one of
// them. Points and normals are laid out flat, three floats for each plane in the same order, which
// is how Draw reads them back for planes of the view.
Filter Cut(const std::vector<Plane>& planes)
{
    std::vector<float> points, normals;
    for (const auto& [point, kept] : planes) {
        points.insert(points.end(), {point.x, point.y, point.z});
        normals.insert(normals.end(), {kept.x, kept.y, kept.z});
    }
    // One zero for each plane; the vector fills itself with them.
    const std::vector<int> values(planes.size());
    return Filter::Take(
        QRTVisClippingFilter::Create(static_cast<int>(planes.size()), points.data(), normals.data(), values.data()));
}

// Several sections in one filter remove together, as a slice shows that is made of two opposite
// profiles. The filter gets the bare pointers while the caller's references still hold the
// geometries.
Filter Cut(const std::vector<QRTRef<QRTVisClippingGeom>>& geometries)
{
    auto* const filter = QRTVisClippingSectionsFilter::Create();
    for (const QRTRef<QRTVisClippingGeom>& geometry : geometries)
        filter->AddClippingGeom(geometry.Get());
    return Filter::Take(filter);
}

/// What lies over a polygon in that plane stays.
Filter Keep(const std::vector<float>& polygon, const QRTMathDirectionf& u, const QRTMathDirectionf& v)
{
    // The polygon comes as pairs of coordinates along u and v in a plane through the origin. Eight
    // floats such as {-9, -9, 0, -9, 0, 9, -9, 9} make four corners, and with x as u they keep
    // what lies between x = -9 and x = 0.
    return Filter::Take(QRTVisPolygonalScissorFilter::Create(static_cast<int>(polygon.size() / 2), polygon.data(),
                                                             QRTMathPointf(), u, v, QRTGraphicAttributeSet()));
}

// A line through points of three floats each, drawn out along the sweep. It removes the side to
// which the cross product of sweep and line direction points: from (0, 0, 0) to (1, 0, 0) with
// sweep z it takes away y > 0. Turning the order of the points round keeps the other side. The
// first and last piece go on beyond their ends, so two points do the work of an endless plane.
QRTRef<QRTVisClippingGeom> MakeProfile(const std::vector<float>& points, const QRTMathDirectionf& sweep)
{
    auto* const profile = QRTVisClippingProfile::Create({}, sweep, 1);
    profile->SetPolygon(static_cast<int>(points.size() / 3), points.data());
    return QRTRef<QRTVisClippingGeom>::Take(profile);
}

/// The bag below a filter, seen along a direction. `away`: belongs to the scene too, but the view isn't made for it. `selected`: is
/// highlighted by its path. `ofView`: its planes cut the whole view.
Pixels Draw(QRT3DRep& rep, const QRTMathDirectionf& sight, QRTProjectionType projection, int edges = 0,
            bool isLit = true, bool isSmooth = false, QRT3DRep* away = nullptr, QRTRepPath* selected = nullptr,
            const QRTVisFilter* ofView = nullptr)
{
    // The scene is drawn into this image in memory, with a viewpoint and a support made anew for
    // each call. Nothing of the view is carried over between two pictures; what is carried over
    // lives in the reps themselves.
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRT3DViewpoint view;
    // The viewpoint lies on the stack and is counted by references. This one is never given back,
    // so releases elsewhere can't bring the count to zero and delete an object that wasn't made
    // with new.
    view.AddRef();
    view.SetMain3DViewpoint(1);
    view.AddRep(&rep);
    view.SetProjectionType(projection);
    // The eye stands 60 lengths of the sight before the origin. The upward direction leans a
    // little towards y: a plain z would be parallel to the sight where a test looks straight along
    // z, and leave the picture's turn undefined.
    view.Set(QRTMathPointf() - sight * 60.f, sight, QRTMathDirectionf(0, 0.1f, 1));
    // Comes after the rep is added and before `away` is, so the frame is made for the rep's
    // bounding sphere alone. Tests set these spheres by hand, and by that choose how large a part
    // appears.
    view.Reframe(Size, Size, 4, 1);
    if (away)
        view.AddRep(away);
    // Serves as the pattern for the real support: it carries the size and the viewpoint that
    // createSupport takes over for drawing into the image.
    QRTSupport like(Size, Size, nullptr);
    like.AddViewpoint(&view, 1);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    // Clears whatever form of display is on by default; the next call then sets the wanted one
    // alone.
    support->SetViewMode(QRTViewMode::AnyForm, 0);
    // The argument is joined with shading, so 0 means plain shaded faces. Drawing without hidden
    // lines is the exception: that mode stands by itself and must not be mixed with shading.
    support->SetViewMode(edges == QRTViewMode::WithoutHidden ? edges : QRTViewMode::Shading | edges, 1);
    support->DisableLighting(!isLit);
    support->SetAntiAliasingMode(isSmooth);
    // The cast holds only for a filter made from planes. One made from sections or polygons must
    // not be passed here, since nothing checks it.
    if (ofView) {
        int count;
        const float *points, *normals;
        static_cast<const QRTVisClippingFilter*>(ofView)->GetClippingPlane(&count, &points, &normals, nullptr, nullptr);
        support->AddClippingPlane(count, points, normals, 0);
    }
    // The path is shown through a rep of its own, which belongs to this call. Without a path
    // nothing is highlighted.
    QRT3DRep* const highlight = selected ? new QRTVizBasePathElementRep(selected, 0) : nullptr;
    if (highlight) {
        highlight->SetHighlightMode(1, 0);
        view.AddRepForHighlight(highlight);
    }
    support->Draw();
    // First taken out of the view, then destroyed: the view would otherwise keep a pointer to a
    // rep that is gone.
    if (highlight) {
        view.RemoveRepFromHighlight(highlight);
        view.EndRemoveRepsFromHighlight();
        highlight->Destroy();
    }
    // The scene belongs to the caller, who often draws it again with another mode or filter, so it
    // must leave this view before the view ends.
    view.RemoveRep(&rep);
    if (away)
        view.RemoveRep(away);
    // The buffer belongs to the image, which dies with this call. The range is therefore copied
    // into the result, 3 * 80 * 80 = 19200 bytes, row after row with red, green and blue for each
    // pixel.
    const unsigned char* const pixels = image->GetPixelsToRead();
    return {pixels, pixels + 3 * Size * Size};
}

// Tells the colour of the usual box by the order of its channels: 200, 120, 40 keeps red above
// green above blue however dark the light makes it. Grey and black fail because their channels are
// equal, and so do the blue and green looks used below. The place isn't checked against the size
// of the picture.
bool IsBox(const Pixels& pixels, int x, int y)
{
    const unsigned char* const pixel = &pixels[3 * (y * Size + x)];
    return pixel[0] > pixel[1] && pixel[1] > pixel[2];
}

/// Boxes in a bag that may be mirrored, below the filters, the outer one first.
QRT3DBagRep* MakeScene(const std::vector<Filter>& filters, bool isMirrored, bool isPacked)
{
    // The tree is top, then one filter bag inside the other, then the bag with the matrix, then
    // the box. Tests rely on it: the first child of the top is the outermost filter's bag, and
    // with one filter its first child is the bag that places the box. Without filters the placing
    // bag hangs directly below the top. Destroying the top is all that callers do afterwards.
    auto* const top = new QRT3DBagRep;
    QRT3DBagRep* bag = top;
    for (const Filter& filter : filters) {
        auto* const below = new QRT3DFilterBagRep;
        below->AddFilter(filter.Get());
        bag->AddChild(*below);
        // The next filter hangs below this one, so its cut applies to what the former leaves.
        bag = below;
    }
    auto* const placed = new QRT3DBagRep;
    // Minus one along x reverses the sense in which triangles turn, while the box, which is
    // symmetric, stays in its place. The filters lie above this bag and aren't mirrored.
    placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(isMirrored ? -1 : 1, 0, 0), QRTMathVectorf(0, 1, 0),
                                   QRTMathVectorf(0, 0, 1), QRTMathVectorf()));
    QRT3DRep* const box = isPacked ? Boxes::MakePackedBox() : Boxes::MakeStoredBox();
    // The box is 10 by 6 by 4, so its corners lie sqrt(25 + 9 + 4) = 6.2 from the middle, and a
    // radius of 7 holds them with some room.
    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    placed->AddChild(*box);
    bag->AddChild(*placed);
    return top;
}

// Adds a box that can be told from the usual one. The colour is set on the bag and lent to the box
// by the inheritance mode, so the look that the box has by itself doesn't show.
void AddGreenBox(QRT3DBagRep& bag, const QRT4x4Matrix& place)
{
    auto* const placed = new QRT3DBagRep;
    placed->SetMatrix(place);
    placed->SetColor(QRTGraphicAttributeSet::DirectColor);
    placed->SetColorRGBA(40, 200, 40, 255);
    placed->SetInheritanceMode(QRTInheritance::Color);
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    placed->AddChild(*box);
    bag.AddChild(*placed);
}

// Green above red is enough to tell the added box from the usual one and from grey or black, where
// it is below or equal. Bluish looks such as 40, 80, 200 would count as well, so this suits only
// scenes without them.
int CountGreen(const Pixels& pixels)
{
    int green = 0;
    for (std::size_t at = 0; at < pixels.size(); at += 3)
        green += pixels[at + 1] > pixels[at];
    return green;
}

/// One of six. Smooth: its normals are averaged over the corners of the box. It may rise along x.
QRT3DFaceGP* MakeFace(int side, const QRTMathVectorf& size, float y, bool isSmooth = false, float rise = 0)
{
    // Corners come from a box of that size about the origin; y then moves the face, and `rise`
    // shears it. Negative sizes swap the sides of the box while the flat normals stay, which turns
    // the faces towards the inside of the box they form.
    const std::array<float, 24> vertices = Boxes::GetVertices(size);
    float points[12], normals[12];
    for (int k = 0; k < 4; ++k) {
        std::copy_n(&vertices[3 * Boxes::corners[side][k]], 3, points + 3 * k);
        // Each component becomes plus or minus 0.577 by the sign of the corner's own coordinate, a
        // direction along the diagonal. This must come before the shift below: with y = -3 added
        // first, upper corners would lie at zero and lose their sign.
        std::transform(points + 3 * k, points + 3 * k + 3, normals + 3 * k,
                       [](float at) { return std::copysign(std::sqrt(1 / 3.f), at); });
        // At x = 10 a rise of 0.3 lifts the corner by 3. The normals aren't turned along.
        points[3 * k + 1] += y + rise * points[3 * k];
    }
    // Indices count floats, not corners, so the second corner is 3. The four form one strip of two
    // triangles. Points and averaged normals lie on the stack here, so the face has to take copies
    // of them.
    constexpr int strip[] = {0, 3, 6, 9}, length = 4,
                  Copy = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    return new QRT3DFaceGP(points, 12, isSmooth ? normals : Boxes::normals[side], isSmooth ? 12 : 3, nullptr, 0, strip,
                           1, &length, nullptr, 0, nullptr, nullptr, 0, Copy);
}

// Hands the face back, since callers go on to give it a border or texture coordinates. It already
// belongs to the box by then.
QRT3DFaceGP* AddFace(QRT3DCustomRep& box, int side, const QRTMathVectorf& size, float y, bool isSmooth = false)
{
    QRT3DFaceGP* const face = MakeFace(side, size, y, isSmooth);
    box.AddGP(face, Boxes::faceLook);
    return face;
}

QRT3DEdgeGP* MakeBorder(QRT3DFaceGP* side)
{
    // The strip visits the corners in a zigzag; going round the face means swapping the last two,
    // and the fifth index closes the line. The offsets only fit a face with the four points that
    // MakeFace gives it.
    int border[] = {0, 3, 9, 6, 0};
    return new QRT3DEdgeGP(side, nullptr, border, 5);
}

void AddSide(QRT3DCustomRep& box, int side, const QRTMathVectorf& size, float y, const QRTGraphicAttributeSet& edgeLook,
             bool isSmooth = false)
{
    // The face is added before its border, so both are elements of the same part, and the edge
    // refers to the points of that face.
    box.AddGP(MakeBorder(AddFace(box, side, size, y, isSmooth)), edgeLook);
}

} // namespace

TEST(CutSolids, AreClosed)
{
    // Together these leave y from -0.02 to 0.02, a slice of 0.04 of a box that is 6 deep.
    const Plane above{{0, -0.02f, 0}, {0, 1, 0}}, below{{0, 0.02f, 0}, {0, -1, 0}};
    const QRTMathDirectionf z(0, 0, 1);
    struct Case
    {
        const char* what;
        std::vector<Filter> filters;
        bool isSeen[2]; // left of the middle, and right of it, along y
    } cases[] = {
        {"half", {Cut({above})}, {true, true}},
        {"a slice thinner than any wall", {Cut({above, below})}, {true, true}},
        {"one cut inside the other", {Cut({above}), Cut({below})}, {true, true}},
        {"half, and of its parts what lies over a polygon",
         {Cut({above}), Keep({-9, -9, 0, -9, 0, 9, -9, 9}, {1, 0, 0}, z)},
         {true, false}},
        {"a slice with an end", {Cut({above, below, {{0, 0, 0}, {-1, 0, 0}}})}, {true, false}},
        {"a slice by sections",
         {Cut(std::vector{MakeProfile({0, 0.02f, 0, 1, 0.02f, 0}, z), MakeProfile({1, -0.02f, 0, 0, -0.02f, 0}, z)})},
         {true, true}},
    };
    // Cuts, mirroring, projection and side of view are combined, 6 * 2 * 2 * 2 = 48 pictures. A
    // cut that is closed from one side alone, or only for one sense of the triangles, fails here.
    for (const Case& c : cases)
        for (const bool isMirrored : {false, true})
            for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
                for (const float way : {1.f, -1.f}) {
                    // The same flag chooses mirroring and the kind of box: the mirrored ones are
                    // packed, the others stored.
                    QRT3DBagRep* const scene = MakeScene(c.filters, isMirrored, isMirrored);
                    const Pixels pixels = Draw(*scene, QRTMathDirectionf(0, way, 0), projection);
                    // `left` stands for the side of negative x. Seen along +y that is 40 - 8 = 32
                    // in the picture, seen from behind 48, and Size - left gives the opposite one
                    // in both cases.
                    const int left = way > 0 ? Size / 2 - 8 : Size / 2 + 8;
                    EXPECT_EQ(IsBox(pixels, left, Size / 2), c.isSeen[0]) << c.what << isMirrored << projection << way;
                    EXPECT_EQ(IsBox(pixels, Size - left, Size / 2), c.isSeen[1]) << c.what;
                    // A corner of the picture must be background; otherwise the checks above could
                    // pass on a picture that is filled with the box's colour.
                    EXPECT_FALSE(IsBox(pixels, 1, 1)) << c.what;
                    scene->Destroy();
                }
}

/// These leave the ground whole.
TEST(CutSolids, AreClosedByPlanesOfTheViewToo)
{
    using namespace QRTViewMode;
    // Keeps y > 0 and x < 1. The same planes are used once as a filter over the box and once as
    // planes of the view, and both ways must give the same picture to the last byte.
    const Filter cut = Cut({{{0, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {-1, 0, 0}}});
    for (const int mode : {0, Edges | 0, Edges | Materials, Edges | HidingFaces})
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
            Pixels pictures[2];
            for (const bool isOfView : {false, true}) {
                auto* const scene = new QRT3DBagRep;
                // The ground stands beside the filter's bag, not below it. With planes of the view
                // no filter is set, and the cut comes in through the last argument of Draw.
                scene->AddChild(*MakeScene(isOfView ? std::vector<Filter>() : std::vector{cut}, false, false));
                scene->AddChild(*QRTGroundRep::CreateRep({0, 0, -3}, {0, 0, 1}, 9, 1, 1, 2, 1, 1));
                pictures[isOfView] = Draw(*scene, {0.3f, 0.8f, -0.5f}, projection, mode, true, false, nullptr, nullptr,
                                          isOfView ? cut.Get() : nullptr);
                scene->Destroy();
            }
            EXPECT_EQ(pictures[0], pictures[1]) << mode << projection;
        }
}

TEST(CutSolids, LeaveNothingWhereTheCutMovesOn)
{
    // A cut face belongs to a part and to the place of the cut. When the filter changes between
    // two pictures of the same scene, faces made for the former cut mustn't be shown again.
    for (const bool isSmooth : {false, true}) {
        auto* const row = new QRT3DFilterBagRep;
        // The outer boxes reach from y = -3 to 3, the middle one from -23 to -17.
        for (const QRTMathVectorf& place :
             {QRTMathVectorf(-15, 0, 0), QRTMathVectorf(0, -20, 0), QRTMathVectorf(15, 0, 0)}) {
            auto* const placed = new QRT3DBagRep;
            placed->SetMatrix(QRT4x4Matrix(place));
            QRT3DRep* const box = Boxes::MakeStoredBox();
            box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
            placed->AddChild(*box);
            row->AddChild(*placed);
        }
        // The cut at -20 goes through the middle box and leaves the outer ones whole, so three are
        // seen. At 0 it goes through the outer ones, and the middle box lies wholly on the side
        // that is removed, so two are left.
        for (const float y : {-20.f, 0.f}) {
            const Filter cut = Cut({{{0, y, 0}, {0, 1, 0}}});
            row->AddFilter(cut.Get());
            const Pixels pixels = Draw(*row, {0, 1, 0}, QRTParallelProjection, 0, true, isSmooth);
            const auto isBox = [&](int x) { return IsBox(pixels, x, Size / 2); };
            EXPECT_EQ(isBox(Size / 2), y < 0) << isSmooth;
            int boxes = 0;
            // Counts where a run of box pixels begins in the middle row. A cut face left behind in
            // the middle would begin one more.
            for (int x = 1; x < Size; ++x)
                boxes += isBox(x) && !isBox(x - 1);
            EXPECT_EQ(boxes, y < 0 ? 3 : 2) << isSmooth;
            // Taken out before the next filter is added, or both cuts would apply.
            row->RemoveFilter(cut.Get());
        }
        row->Destroy();
    }
}

/// Some shapes leave out the faces that turn away, but not where one sees them.
TEST(CutSolids, AreClosedInDetailsOfHugeModels)
{
    // The same kind of check for three ways of cutting: an endless plane, a corner of three axes,
    // and a profile with a bend that removes the quarter where x < 1 and y > 0.
    const std::vector<std::pair<const char*, Filter>> cuts = {
        {"plane", Cut({{{0, 0, 0}, {0, 1, 0}}})},
        {"corner", Cut(std::vector{QRTRef<QRTVisClippingGeom>::Take(
                       QRTVisClippingTrihedron::Create({1, -1, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1))})},
        {"groove", Cut(std::vector{MakeProfile({-20, 0, 0, 1, 0, 0, 1, 20, 0}, {0, 0, 1})})}};
    auto* const away = new QRT3DBagRep;
    // Three million units aside it lies outside the picture, but it stretches the extent of the
    // scene enormously, and with it what the view has to cover in depth.
    away->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3e6f, 0, 0)));
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    away->AddChild(*box);
    for (const auto& [what, filter] : cuts)
        for (const int mode : {0, int{QRTViewMode::Edges}, int{QRTViewMode::HidingFaces}}) {
            QRT3DBagRep* const scene = MakeScene({filter}, false, true);
            const QRTMathDirectionf sight(-0.3f, 1, -0.2f);
            // The first picture is made without the far box and tells how the detail ought to
            // look. Draw frames the view before it adds the far one, so both pictures show the
            // same detail at the same size.
            const Pixels alone = Draw(*scene, sight, QRTPerspectiveProjection, mode),
                         within = Draw(*scene, sight, QRTPerspectiveProjection, mode, true, false, away);
            int differences = 0;
            // Steps over whole pixels, so one that differs in several channels counts once.
            for (std::size_t at = 0; at < alone.size(); at += 3)
                differences += !std::equal(&alone[at], &alone[at] + 3, &within[at]);
            EXPECT_LE(differences, 5) << what << ", mode " << mode;
            scene->Destroy();
        }
    // One rep serves all the pictures; Draw takes it out of its view after each of them, and it is
    // destroyed once here.
    away->Destroy();
}

TEST(CutSolids, AreClosedAlsoWhenTheyAreMadeForTheView)
{
    // Both filters leave the half with y > 0: one as a plane, the other as a polygon in x and y
    // that reaches from y = 0 to 9. The cuboid is drawn from its own description rather than from
    // faces stored in the test.
    for (const bool isCut : {true, false}) {
        QRT3DRep* const cuboid = QRT3DCuboidRep::CreateRep({-5, -3, -2}, {10, 0, 0}, {0, 6, 0}, {0, 0, 4},
                                                           QRTGraphicAttributeSet::DirectColor);
        cuboid->SetGraphicAttributeSet(Boxes::faceLook);
        cuboid->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const scene = new QRT3DFilterBagRep;
        // Each temporary reference ends with this statement, while the filter is used in the
        // drawing further down. From here on it lives by what the bag holds.
        scene->AddFilter(isCut ? Cut({{{0, 0, 0}, {0, 1, 0}}}).Get()
                               : Keep({-9, 0, 9, 0, 9, 9, -9, 9}, {1, 0, 0}, {0, 1, 0}).Get());
        scene->AddChild(*cuboid);
        EXPECT_TRUE(IsBox(Draw(*scene, {0, 1, 0}, QRTPerspectiveProjection), Size / 2, Size / 2)) << isCut;
        scene->Destroy();
    }
}

/// One looks through both of its sides, also where one of them is the cut.
TEST(CutSolids, OfGlassAreClosedOnBothSides)
{
    for (const bool isLit : {false, true}) {
        std::vector<Pixels> pictures;
        // Zero stands for the whole box. The other two keep the rear half and the front half, so
        // the cut face is once the nearer and once the farther of the two sides that one looks
        // through.
        for (const float kept : {0.f, 1.f, -1.f}) {
            QRT3DBagRep* const scene = MakeScene(
                kept == 0 ? std::vector<Filter>() : std::vector{Cut({{{0, 0, 0}, {0, kept, 0}}})}, false, false);
            scene->SetColor(QRTGraphicAttributeSet::DirectColor);
            scene->SetColorRGBA(200, 120, 40, 100);
            scene->SetTransparentMode(1);
            // Colour and opacity of the bag are lent to the box, which is opaque by itself.
            // Without the opacity the count of layers wouldn't show.
            scene->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
            pictures.push_back(Draw(*scene, {0, 1, 0}, QRTParallelProjection, 0, isLit));
            scene->Destroy();
        }
        // In the middle the sight goes through exactly two faces whether the box is whole or half.
        // A missing cut face would leave one layer of glass, a doubled one three, and either
        // changes the colour by more than the 2 allowed.
        const std::size_t middle = 3 * (Size / 2 * Size + Size / 2);
        for (std::size_t i = 0; i < 3; ++i)
            for (const std::size_t cut : {1, 2})
                EXPECT_NEAR(pictures[cut][middle + i], pictures[0][middle + i], 2) << isLit << " side " << cut;
    }
}

/// Beside the glass the cut steps back: one sees that corner through it.
TEST(CutSolids, OfGlassAreClosedOnceBeforeOtherFacesOfTheCut)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        std::vector<Pixels> pictures;
        // Both profiles remove what lies above y = 0 within the box. The second one steps down to
        // y = -4 at x = 5.5, but the box ends at x = 5, so the same half is left. The extra pieces
        // of the cut are behind or beside the glass only, and the pictures must be equal.
        for (const std::vector<float>& points : {std::vector<float>{-20, 0, 0, 20, 0, 0},
                                                 std::vector<float>{-20, 0, 0, 5.5f, 0, 0, 5.5f, -4, 0, 20, -4, 0}}) {
            QRT3DBagRep* const scene = MakeScene({Cut(std::vector{MakeProfile(points, {0, 0, 1})})}, false, false);
            scene->SetColor(QRTGraphicAttributeSet::DirectColor);
            scene->SetColorRGBA(200, 120, 40, 100);
            scene->SetTransparentMode(1);
            scene->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
            // Looks from the side that is removed, slanted along x, so that the step lies in line
            // with the glass.
            pictures.push_back(Draw(*scene, {1, -1, -0.2f}, projection));
            scene->Destroy();
        }
        EXPECT_EQ(pictures[0], pictures[1]) << projection;
    }
}

/// As scanners and simple formats give them: the way that triangles turn tells where outside is, though all may lie inside out.
TEST(CutSolids, AreClosedAlsoWhereABagLendsItsOpacity)
{
    QRT3DBagRep* const scene = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, false);
    const auto draw = [&] { return Draw(*scene, QRTMathDirectionf(0.3f, 1, -0.5f), QRTParallelProjection); };
    // Drawn before the opacity is lent, to compare with afterwards. The lambda draws the same
    // scene both times.
    const Pixels own = draw();
    // Two levels down: the filter's bag, and in it the bag that places the box.
    QRTRep& placed = *(*(*scene->GetChildren())[0]->GetChildren())[0];
    placed.SetColorRGBA(0, 0, 0, 110); // of opaque parts it changes nothing
    placed.SetInheritanceMode(QRTInheritance::Alpha);
    EXPECT_TRUE(draw() == own);
    scene->Destroy();
}

TEST(CutSolids, NeedNoNormals)
{
    // Mirroring along x and triangles that all turn the other way each swap inside and outside.
    // The four combinations have to give the same picture as with normals, so neither the sense of
    // the triangles nor the matrix may be trusted alone.
    for (const auto& [side, isInsideOut] : {std::pair(1.f, false), {-1.f, false}, {1.f, true}, {-1.f, true}}) {
        Pixels pictures[2];
        for (const bool hasNormals : {false, true}) {
            auto* const box = new QRT3DCustomRep;
            for (int i = 0; i < 6; ++i) {
                constexpr int length = 4;
                int places[4];
                // The faces share one array of eight corners, and indices count floats: corner 5
                // begins at 15.
                std::ranges::transform(Boxes::corners[i], places, [](int corner) { return 3 * corner; });
                // Exchanging the middle two of a strip turns both of its triangles round, yet they
                // cover the same square: 0 1 2 and 1 2 3 become 0 2 1 and 2 1 3. The picture with
                // normals is left as it is, being the one to compare with.
                if (isInsideOut && !hasNormals)
                    std::swap(places[1], places[2]);
                box->AddGP(new QRT3DFaceGP(Boxes::vertices, std::size(Boxes::vertices),
                                           hasNormals ? Boxes::normals[i] : nullptr, hasNormals ? 3 : 0, nullptr, 0,
                                           places, 1, &length, nullptr, 0, nullptr, nullptr, 0,
                                           QRTViz3DFaceVertexBuffer::CopyVertices),
                           Boxes::faceLook);
            }
            box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
            auto* const scene = new QRT3DFilterBagRep;
            scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
            // The matrix is that of the bag with the filter. The plane y = 0 is the same after
            // mirroring along x, so the cut doesn't depend on whether it is moved along.
            scene->SetMatrix(QRT4x4Matrix({side, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}));
            scene->AddChild(*box);
            pictures[hasNormals] = Draw(*scene, {1, 1, -1}, QRTPerspectiveProjection);
            scene->Destroy();
        }
        int differences = 0;
        // Counts channels that are off by more than rounding.
        for (std::size_t at = 0; at < pictures[0].size(); ++at)
            differences += std::abs(pictures[0][at] - pictures[1][at]) > 2;
        EXPECT_EQ(differences, 0) << side << isInsideOut;
    }
}

/// Each of its triangles has points of its own, a hair beside those of the next one.
TEST(CutSolids, AreFilledWhereTheirWallsHaveCracks)
{
    // The fixed seed gives the same cracks in each run, so a failure can be repeated.
    std::mt19937 random(7);
    std::uniform_real_distribution<float> off(-0.0003f, 0.0003f);
    // 24 * 16 squares of two triangles give 768 triangles and 2304 points; none is shared.
    constexpr int Sides = 24, Rings = 16;
    std::vector<float> points, normals;
    std::vector<int> triangles;
    // Adds one corner of one triangle. Corners that meet at the same place on the ball go through
    // here once for each triangle and get another random shift each time, which leaves cracks of
    // up to 0.0006 a coordinate on a radius of 5.
    const auto add = [&](int side, int ring) {
        const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(side) / Sides,
                    height = std::numbers::pi_v<float> * static_cast<float>(ring) / Rings;
        // The index is the number of floats so far, so it must be taken before the point is added.
        triangles.push_back(static_cast<int>(points.size()));
        for (const float along :
             {std::sin(height) * std::cos(turn), std::sin(height) * std::sin(turn), std::cos(height)}) {
            // Normals stay exact; only the points are shifted.
            normals.push_back(along);
            points.push_back(5 * along + off(random));
        }
    };
    for (int side = 0; side < Sides; ++side)
        for (int ring = 0; ring < Rings; ++ring)
            for (const auto& [i, k] : {std::pair(0, 0), {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}})
                add(side + i, ring + k);
    constexpr int Copy = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    // Counts floats, so there are count / 9 triangles: 6912 / 9 = 768.
    const int count = static_cast<int>(points.size());
    auto* const ball =
        new QRT3DCustomRep(new QRT3DFaceGP(points.data(), count, normals.data(), count, triangles.data(), count / 9,
                                           nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copy),
                           Boxes::faceLook);
    ball->SetBoundingElement(QRT3DBoundingSphere({}, 5.1f, 0));
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
    scene->AddChild(*ball);
    int holes = 0;
    // About twenty slightly different sights, because a crack shows only where it happens to meet
    // the middle of a pixel.
    for (float slant = -0.5f; slant < 0.5f; slant += 0.05f) {
        const Pixels pixels = Draw(*scene, {slant, 1, slant / 2}, QRTPerspectiveProjection, 0, false);
        // Leaves out the outermost pixels, so that the eight neighbours lie within the picture.
        for (int y = 1; y < Size - 1; ++y)
            for (int x = 1; x < Size - 1; ++x) {
                int filled = 0;
                // Visits the pixel and its neighbours: i % 3 - 1 goes across, i / 3 - 1 up and
                // down, and i = 4 is the pixel itself.
                for (int i = 0; i < 9; ++i)
                    filled += IsBox(pixels, x + i % 3 - 1, y + i / 3 - 1);
                // A hole is a single pixel that isn't of the box while its eight neighbours are.
                // At the rim some neighbours are background, so the outline doesn't count.
                holes += filled == 8 && !IsBox(pixels, x, y);
            }
    }
    EXPECT_EQ(holes, 0);
    scene->Destroy();
}

/// A box that ends in waves.
QRT3DRep* MakeWaves(int pieces)
{
    // The profile follows a sine from x = -7 to 7, beyond the box at both ends, and removes what
    // lies above it in y. `pieces` is the number of straight parts, so one more point is needed;
    // with 1 the cut is a single slanted plane, which serves as the measure for the costs.
    std::vector<float> points;
    for (int i = 0; i <= pieces; ++i) {
        const float x = 14 * static_cast<float>(i) / static_cast<float>(pieces) - 7;
        points.insert(points.end(), {x, std::sin(x), 0});
    }
    return MakeScene({Cut(std::vector{MakeProfile(points, {0, 0, 1})})}, false, false);
}

TEST(CutSolids, HaveNoLinesInCurvedCuts)
{
    // Seen from +y, where the waves are. Ninety flat pieces stand for one curved face, and the
    // steps between them must not be taken for edges.
    QRT3DRep* const scene = MakeWaves(90);
    for (const float height : {0.f, 0.2f}) {
        const Pixels pixels = Draw(*scene, {0, -1, height}, QRTParallelProjection, QRTViewMode::Edges, false);
        int face = 0, lines = 0;
        for (int x = 1; x < Size; ++x) {
            face += IsBox(pixels, x, Size / 2);
            // Counts where the box's colour ends along the middle row. It has to end once, at the
            // right border. A line between two pieces of the cut would interrupt the colour and
            // end it once more.
            lines += IsBox(pixels, x - 1, Size / 2) && !IsBox(pixels, x, Size / 2);
        }
        EXPECT_GT(face, Size / 3) << height;
        EXPECT_EQ(lines, 1) << height; // the border
    }
    scene->Destroy();
}

/// What the cut keeps elsewhere is empty, and one looks through several waves of it.
TEST(CutSolids, AreClosedBehindOtherFacesOfTheCut)
{
    // Draws a narrow box cut by waves, either by the whole profile or by just its part near the
    // box. What is left of the box is the same, so the pictures must be the same too: the other
    // waves cut only air, though they stand in line with the box.
    const auto draw = [](bool hasOthers, int edges) {
        constexpr int Pieces = 56;
        constexpr float Half = 7, WidthOfBox = 1.5f;
        std::vector<float> points;
        // Points are 14 / 56 = 0.25 apart, and without the others those up to 1.25 to either side
        // remain. The box is 2 wide and ends at 1, so the pieces that cross it are in both
        // profiles.
        for (int i = 0; i <= Pieces; ++i)
            if (const float x = 2 * Half * i / Pieces - Half; hasOthers || std::abs(x) < WidthOfBox)
                points.insert(points.end(), {x, std::sin(3 * x), 0});
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut(std::vector{MakeProfile(points, {0, 0, 1})}).Get());
        QRT3DRep* const box = Boxes::MakePackedBoxOf({0.2f, 1, 1});
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        scene->AddChild(*box);
        // Almost along the waves' row, so the sight passes several of them before it reaches the
        // box.
        const Pixels pixels = Draw(*scene, {1, -0.4f, -0.2f}, QRTParallelProjection, edges);
        scene->Destroy();
        return pixels;
    };
    for (const int edges : {0, int{QRTViewMode::Edges}}) {
        const Pixels pixels = draw(true, edges);
        // Two empty pictures would be equal as well; this makes sure that the cut face is there.
        EXPECT_TRUE(IsBox(pixels, Size / 2, Size / 2)) << edges;
        EXPECT_EQ(pixels, draw(false, edges)) << edges;
    }
}

TEST(CutSolids, AreClosedAsQuicklyInCurvedCuts)
{
    // Time of the processor, not of the clock on the wall. The least of four runs is taken, since
    // the first one also prepares the drawing and others may be disturbed.
    const auto measure = [](int pieces) {
        QRT3DRep* const scene = MakeWaves(pieces);
        std::clock_t least = std::numeric_limits<std::clock_t>::max();
        for (int i = 0; i < 4; ++i) {
            const std::clock_t start = std::clock();
            Draw(*scene, {0.3f, -1, 0.3f}, QRTParallelProjection, QRTViewMode::Edges);
            least = std::min(least, std::clock() - start);
        }
        scene->Destroy();
        return static_cast<double>(least);
    };
    // Sixty pieces in a pass of their own would take something like sixty times as long as one
    // piece. The limit of 12 leaves room for noise and still tells the two apart.
    EXPECT_LT(measure(60), 12 * measure(1)); // not a pass for each piece
}

TEST(CutSolids, AreClosedAsQuicklyWhereTheyLieInOneSpot)
{
    // One box is placed 50 * 50 = 2500 times by bags of their own. At a distance of 20 the boxes
    // stand apart; at 0 they all lie in the same place, and their cut faces with them.
    const auto measure = [](float apart) {
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        auto* const box = Boxes::MakeBoxByNormals(false, {1, 1, 1});
        constexpr int Row = 50;
        for (int i = 0; i < Row * Row; ++i) {
            auto* const bag = new QRT3DBagRep;
            // The row is meant as a whole number, hence the division before the conversion.
            const auto x = static_cast<float>(i % Row), z = static_cast<float>(i / Row);
            bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(apart * x, 0, apart * z)));
            bag->AddChild(*box);
            scene->AddChild(*bag);
        }
        const std::clock_t start = std::clock();
        Draw(*scene, {0.3f, 1, 0.3f}, QRTParallelProjection, QRTViewMode::Edges);
        const std::clock_t end = std::clock();
        // Clears the scene only after the time was taken, so its end isn't measured.
        scene->Destroy();
        return static_cast<double>(end - start);
    };
    measure(20);                            // programs are made in the first picture
    // Comparing each box with each other one would be some three million pairs where they overlap,
    // and none where they are apart. The factor of 8 is far below what that would cost.
    EXPECT_LT(measure(0), 8 * measure(20)); // not a step for each two
}

/// A hose that is bent more tightly than it is thick. Its smooth normals contradict the triangles of the folds.
TEST(CutSolids, StayHiddenWhereTheyFold)
{
    // 12 + 5 = 17 rows: a tip and a ring at either end, and 13 rings along the bend from row 2 to
    // row 14.
    constexpr int Around = 24, Bends = 12, Rows = Bends + 5; // with two at either end
    // The axis bends with radius 0.5, the hose has radius 2. On the inner side the wall thus lies
    // at 0.5 - 2 = -1.5, beyond the centre of the bend, and the triangles there fold over each
    // other and turn round.
    constexpr float Bend = 0.5f, Radius = 2, Straight = 8, Pi = std::numbers::pi_v<float>;
    std::vector<float> points, normals;
    std::vector<int> triangles;
    for (int i = 0; i < Rows * Around; ++i) {
        // Tells where a row lies: -1 for the first two, 1 for the last two, 0 within the bend. It
        // also gives the sign by which the straight ends are moved along the hose.
        const int row = i / Around, end = row < 2 ? -1 : row > Bends + 2 ? 1 : 0;
        const bool isTip = row == 0 || row == Rows - 1;
        // Goes from 0 to a quarter turn. The clamp keeps the rows of the straight ends at the
        // direction in which the bend begins or ends.
        const float turn = Pi / 2 * static_cast<float>(std::clamp(row - 2, 0, Bends)) / Bends;
        const float around = 2 * Pi * static_cast<float>(i % Around) / Around, side = std::cos(around);
        // `way` leads from the centre of the bend to the axis, `along` follows the hose at a right
        // angle to it.
        const QRTMathVectorf way(std::cos(turn), std::sin(turn), 0), along(-way.y, way.x, 0);
        const QRTMathVectorf normal(side * way.x, side * way.y, std::sin(around));
        // At a tip the 24 points of the row fall together on the axis, so the triangles between
        // tip and ring close the end like a lid.
        const QRTMathVectorf point = way * Bend + along * (Straight * end) + normal * (isTip ? 0 : Radius);
        // A lid faces along the hose, backwards at the first end and forwards at the last one.
        const QRTMathVectorf shown = isTip ? along * end : normal;
        points.insert(points.end(), {point.x, point.y, point.z});
        normals.insert(normals.end(), {shown.x, shown.y, shown.z});
        // Wraps round after the last point of a ring, which closes the wall.
        const int next = row * Around + (i + 1) % Around;
        // The last row has none after it to be joined with; its points only end the triangles of
        // the row before.
        if (row + 1 < Rows)
            for (const int corner : {i, i + Around, next + Around, i, next + Around, next})
                triangles.push_back(3 * corner);
    }
    auto* const hose = new QRT3DCustomRep(
        new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normals.data(),
                        static_cast<int>(normals.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
                        nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                        QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals),
        Boxes::faceLook);
    hose->SetBoundingElement(QRT3DBoundingSphere({}, 11, 0));
    // A thin plate from z = -3 to -2.8. One looks upwards, so it stands before the hose and hides
    // part of it.
    auto* const plate = new QRT3DCuboidRep(QRTMathPointf(-4, -4, -3), QRTMathVectorf(8, 0, 0), QRTMathVectorf(0, 8, 0),
                                           QRTMathVectorf(0, 0, 0.2f), 3);
    plate->SetBoundingElement(QRT3DBoundingSphere({}, 11, 0));
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddChild(*hose);
    scene->AddChild(*plate);
    const auto draw = [&] { return Draw(*scene, {-0.3f, 0.2f, 1}, QRTParallelProjection); };
    const Pixels whole = draw();
    // At z = -3.5 the plane passes below both parts, and what it keeps is all there is. Merely
    // being subject to a cut must not change a single byte, even where the folded wall could look
    // like an open one.
    scene->AddFilter(Cut({{{0, 0, -3.5f}, {0, 0, 1}}}).Get()); // which touches neither
    EXPECT_TRUE(draw() == whole);
    scene->Destroy();
}

/// However thin their facets are: a wall hides bars whose sides are narrower than a pixel.
TEST(CutSolids, StayHiddenWhereTheyAreThin)
{
    // Forty bars behind the wall, seen in forty directions: enough chances for one of their sides
    // to fall on the middle of a pixel.
    constexpr int Bars = 40, Sights = 40, Sides = 48;
    constexpr float Width = 0.02f;
    auto* const scene = new QRT3DBagRep;
    auto* const cut = new QRT3DFilterBagRep;
    // Keeps z < 8, so the bars are cut across. The wall is not below this filter.
    cut->AddFilter(Cut({{{0, 0, 8}, {0, 0, -1}}}).Get());
    scene->AddChild(*cut);
    for (int i = 0; i < Bars; ++i) {
        QRTSurfacicRep* const bar = MakeCylinder(Sides, false);
        for (int face = 0; face < bar->GeomNumberOfFaces(); ++face)
            bar->SetGeomFaceAttribut(face, Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 250, 0, 0));
        bar->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
        // Turns each bar by another angle and shrinks it across to a fiftieth, while its length
        // stays.
        const float at = static_cast<float>(i), c = Width * std::cos(0.31f * at), s = Width * std::sin(0.31f * at);
        auto* const placed = new QRT3DBagRep;
        placed->SetMatrix(QRT4x4Matrix({c, s, 0}, {-s, c, 0}, {0, 0, 1}, {-6 + 0.307f * at, 2, 0}));
        placed->AddChild(*bar);
        cut->AddChild(*placed);
    }
    // Reaches from -10 to 10 in x and is 0.6 thick about y = 0, between the eye and the bars at y
    // = 2.
    QRT3DRep* const wall = Boxes::MakeBoxByNormals(false, {2, 0.1f, 11});
    wall->SetBoundingElement(QRT3DBoundingSphere({}, 25, 0));
    scene->AddChild(*wall);
    int shown = 0;
    for (int i = 0; i < Sights; ++i) {
        const QRTMathDirectionf sight(-0.3f + 0.015f * static_cast<float>(i), 1, -0.4f);
        const Pixels pixels = Draw(*scene, sight, QRTParallelProjection, 0, false);
        // The bars are the only red things, drawn without light, so one pixel of nearly pure red
        // means that a bar shows through the wall.
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            shown += pixels[at] > 230 && pixels[at + 1] < 20;
    }
    EXPECT_EQ(shown, 0);
    scene->Destroy();
}

/// No pixel beside a cut face shows the far walls behind it.
TEST(CutSolids, AreClosedUpToTheBorder)
{
    // Unlit, this colour comes out as exactly 250 in the red channel, where the usual look has
    // 200.
    const auto red = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 250, 0, 0);
    // Numbers of sides as the box counts them.
    constexpr int Top = 1, Rear = 3, Left = 4, Right = 5;
    int farPixels = 0;
    for (int i = 0; i < 60; ++i) {
        // The sight changes in small steps to both sides and upwards, so the border of the cut
        // face runs over the pixels in many ways.
        const QRTMathDirectionf sight(0.02f * static_cast<float>(i) - 0.61f, 1, 0.3f + 0.007f * static_cast<float>(i));
        auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
        // Looking upwards and, for x > 0, to the right, one faces the insides of the top, the rear
        // and the right wall. The cut face lies before them, so red appears only where it doesn't
        // reach up to its border.
        for (const int away : {Top, Rear, sight.x > 0 ? Right : Left})
            box->SetAttribut(away, red);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0.1f, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*box);
        const Pixels pixels = Draw(*scene, sight, QRTPerspectiveProjection, 0, false);
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            farPixels += pixels[at] == 250;
        scene->Destroy();
    }
    EXPECT_LE(farPixels, 3) << "at corners";
}

/// Where one looks along the wall of a cavity behind the cut.
TEST(CutSolids, AreClosedBeforeWallsThatAreSeenFromTheirEdge)
{
    // The part is turned by this angle about y, which leaves the plane of the cut where it is.
    const float turn = 0.3f, c = std::cos(turn), s = std::sin(turn);
    const auto ofCavity = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 250, 0, 0);
    int holes = 0;
    for (int step = 0; step < 20; ++step) {
        auto* const box = new QRT3DCustomRep;
        for (int side = 0; side < 6; ++side) {
            AddFace(*box, side, {1, 1, 2}, 0);
            // The negative size puts each wall on the opposite side of the cavity with its normal
            // unchanged, so it looks into the hollow. The cavity reaches from -2.7 to 2.7 in y,
            // within outer walls at -3 and 3.
            box->AddGP(MakeFace(side, {-0.4f, -0.9f, -1.8f}, 0), ofCavity); // looks into it
        }
        // The sphere is centred near the cavity's wall at x = 2 and moves by 0.003 a step. As the
        // view is framed by it, the eye moves along and passes the line in which that wall is seen
        // from its edge.
        box->SetBoundingElement(QRT3DBoundingSphere({2 + 0.003f * static_cast<float>(step), 0, 0}, 7, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->SetMatrix(QRT4x4Matrix({c, 0, s}, {0, 1, 0}, {-s, 0, c}, {}));
        // Cuts at -2.8, between the outer wall and the cavity: 0.1 of solid stays before the
        // hollow. The cut face is therefore whole, and nothing of the red cavity may be seen.
        scene->AddFilter(Cut({{{0, -2.8f, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*box);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTPerspectiveProjection, 0, false);
        scene->Destroy();
        // A field of 24 by 16 pixels in the middle lies well within the cut face, so each of them
        // must have its colour.
        for (int y = Size / 2 - 12; y < Size / 2 + 12; ++y)
            for (int x = Size / 2 - 8; x < Size / 2 + 8; ++x)
                holes += !IsBox(pixels, x, y);
    }
    EXPECT_EQ(holes, 0);
}

/// … as a box that ends there.
TEST(CutSolids, HaveSmoothBorders)
{
    Pixels pictures[2];
    for (const bool isCut : {false, true}) {
        // The cut box begins at -3 and loses its front up to 0; the other one begins at 0 by
        // itself. What is left has the same shape, so the pictures can be compared.
        const float front = isCut ? -3 : 0;
        auto* const box = new QRT3DCuboidRep(QRTMathPointf(-5, front, -2), QRTMathVectorf(10, 0, 0),
                                             QRTMathVectorf(0, 3 - front, 0), QRTMathVectorf(0, 0, 4), 3);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const scene = new QRT3DFilterBagRep;
        if (isCut)
            scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*box);
        pictures[isCut] = Draw(*scene, {0.35f, 1, -0.5f}, QRTPerspectiveProjection, 0, true, true);
        scene->Destroy();
    }
    int differences = 0;
    // The red channel alone is compared. With smoothed borders small deviations are expected, and
    // a border that is left jagged would exceed 12 at many pixels.
    for (std::size_t at = 0; at < pictures[0].size(); at += 3)
        differences += std::abs(pictures[0][at] - pictures[1][at]) > 12;
    EXPECT_LE(differences, 3);
}

/// Also their walls that one nearly sees from the edge, and what a cut only touches.
TEST(CutSolids, LookTheSameInsideOut)
{
    struct Case
    {
        const char* what;
        float plane; // the box lies from -3 to 3, and stays beyond it
    } cases[] = {{"whole", -4}, {"cut", 0}, {"beyond the cut", 3}};
    for (const Case& c : cases)
        for (const float slant : {0.05f, 0.2f}) {
            Pixels pictures[2];
            for (const bool isInsideOut : {false, true}) {
                // The argument turns the faces inside out while their places stay the same, so the
                // picture is expected to be the same.
                QRT3DRep* const box = Boxes::MakeBoxByNormals(isInsideOut);
                box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                auto* const scene = new QRT3DFilterBagRep;
                scene->AddFilter(Cut({{{0, c.plane, 0}, {0, 1, 0}}}).Get());
                auto* const assembly = new QRT3DBagRep;
                assembly->AddChild(*box);
                scene->AddChild(*assembly);
                pictures[isInsideOut] = Draw(*scene, {slant, 1, -slant}, QRTParallelProjection);
                scene->Destroy();
            }
            int differences = 0;
            // Counts channels, not pixels, and none may be off by more than 2.
            for (std::size_t at = 0; at < pictures[0].size(); ++at)
                differences += std::abs(pictures[0][at] - pictures[1][at]) > 2;
            EXPECT_EQ(differences, 0) << c.what << slant;
        }
}

/// As a room or a basin is seen from within, also where one looks along its walls.
TEST(CutSolids, AreLitFromWithinAsSurfacesAre)
{
    // A single open sheet of 6 by 6 with its normal upwards. Since the sight rises slightly, one
    // sees it from below, against its normal.
    constexpr float sheet[] = {-3, -3, 0, 3, -3, 0, 3, 3, 0, -3, 3, 0}, up[] = {0, 0, 1};
    constexpr int triangles[] = {0, 3, 6, 0, 6, 9};
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const float* const normal : {up, static_cast<const float*>(nullptr)})
            for (const float slant : {0.05f, 0.2f}) {
                Pixels pictures[2];
                // The same face is drawn once with the look of a solid and once with that of a
                // surface. A solid could leave out faces that turn away or light them differently;
                // here the pictures have to be equal.
                for (const bool isSolid : {false, true}) {
                    auto* const rep = new QRT3DCustomRep;
                    rep->AddGP(new QRT3DFaceGP(sheet, 12, normal, normal ? 3 : 0, triangles, 2, nullptr, 0, nullptr,
                                               nullptr, 0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                               Boxes::GetLook(isSolid ? QRTGraphicAttributeSet::SolidType
                                                      : QRTGraphicAttributeSet::SurfaceType,
                                              200, 120, 40));
                    // With a slant of 0.05 the sheet is seen almost from its edge, and the side
                    // that faces the eye is hard to tell there.
                    rep->SetBoundingElement(QRT3DBoundingSphere({}, 5, 0));
                    pictures[isSolid] = Draw(*rep, {0, 1, slant}, projection);
                    rep->Destroy();
                }
                EXPECT_EQ(pictures[0], pictures[1])
                    << projection << (normal ? " with a normal " : " without ") << slant;
            }
}

/// Seen along y, the middle of a box that is cut there, and what stands in and behind it, though that be damaged.
TEST(CutSolids, ShowWhatIsThereWhateverOthersAre)
{
    // A slanting square from y = -2 at its lower edge to y = 2 at its upper one. It crosses the
    // plane y = 0, but encloses nothing.
    constexpr float skin[] = {-3, -2, -3, 3, -2, -3, 3, 2, 3, -3, 2, 3}, towardsEye[] = {0, -1, 1};
    constexpr int triangles[] = {0, 3, 6, 0, 6, 9};
    const auto blue = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 200);
    for (const bool isVisited : {false, true})
        for (const int boxes : {1, 2, 7, 8, 30}) {
            auto* const scene = new QRT3DFilterBagRep;
            scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
            // Puts a rep into a bag of its own below the filter. With isVisited the rep itself
            // also lends a line width; no lines are drawn here, so the look stays as it is.
            const auto add = [&](QRT3DRep* rep, float radius, const QRT4x4Matrix& matrix) {
                rep->SetBoundingElement(QRT3DBoundingSphere({}, radius, 0));
                if (isVisited)
                    rep->SetInheritanceMode(QRTInheritance::LineWidth);
                auto* const bag = new QRT3DBagRep;
                bag->SetMatrix(matrix);
                bag->AddChild(*rep);
                scene->AddChild(*bag);
            };
            for (int i = 0; i < boxes; ++i)
                add(Boxes::MakeBoxByNormals(i % 2), 7, {});
            // An open one that is called solid, as large as the box, and a smaller one that only stands behind the place
            add(new QRT3DCustomRep(new QRT3DFaceGP(skin, 12, towardsEye, 3, triangles, 2, nullptr, 0, nullptr, nullptr,
                                                   0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                                   blue),
                7, {});
            // Blue, so that it would fail the check if it were shown instead of the usual colour.
            QRT3DRep* const behind = Boxes::MakeStoredBox();
            for (int i = 0; i < 6; ++i)
                static_cast<QRT3DCustomRep*>(behind)->SetAttribut(i, blue);
            for (int layer = 1; layer < 3 && boxes <= 2; ++layer) // its surface is folded there, without turning over
                static_cast<QRT3DCustomRep*>(behind)->AddGP(MakeFace(2, {0.25f, 1, 0.25f}, 0), blue);
            // The matrix shears it: y becomes half of x plus a tenth of y plus 1.5. In the middle
            // it reaches from 1.2 to 1.8, behind the cut, but towards negative x it comes down to
            // -1.3 and is cut there, aside from the places that are checked.
            add(behind, 3, QRT4x4Matrix({0.5f, 0.5f, 0}, {0, 0.1f, 0}, {0, 0, 0.5f}, {0, 1.5f, 0}));
            QRT3DRep* const damaged = Boxes::MakeStoredBox(); // the side that one doesn't see
            // Makes the x of the second corner no number at all. Comparisons with it fail and sums
            // with it are lost, so a size or middle computed from this part may spoil what is
            // computed from others.
            static_cast<QRT3DFaceGP*>(damaged->GetGeomElement(3))->GetVertexBuffer()->GetVertices()[3] = NAN;
            // Stands from y = 6 to 12, wholly on the side that is kept and behind the rest.
            add(damaged, 7, QRT4x4Matrix(QRTMathVectorf(0, 9, 0)));
            for (const bool isLit : {true, false}) {
                const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTPerspectiveProjection, 0, isLit);
                // Three places in the middle column have to show the usual colour, with and
                // without light.
                for (const int height : {-4, 0, 4})
                    EXPECT_TRUE(IsBox(pixels, Size / 2, Size / 2 + height)) << isVisited << boxes << height << isLit;
            }
            scene->Destroy();
        }
}

/// Seen along y, a pin through a stack of boxes that overlap, and smaller ones that only stand behind it. One plane cuts them, or
/// two that meet before them.
TEST(CutSolids, ShowTheSmallestHoweverManyOverlap)
{
    const auto blue = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 200);
    struct Case
    {
        int boxes;
        float growth; // from one to the next
        int behind;
        float step; // to the right, from one to the next
        std::vector<Plane> planes;
    };
    // `flat` is the usual plane. `wedge` keeps y > 0.3 * |z|, so its two faces meet in a line
    // along x at the origin and fall back from there upwards and downwards.
    const std::vector<Plane> flat = {{{0, 0, 0}, {0, 1, 0}}},
                             wedge = {{{0, 0, 0}, {0, 1, 0.3f}}, {{0, 0, 0}, {0, 1, -0.3f}}};
    // Sizes go from 1 up to 1.7 in the first row and stay equal in the fourth. In the third they
    // differ by no more than 0.0059 in all, where an order by size is hard to keep.
    const Case cases[] = {{8, 0.1f, 9, 0, flat},
                          {60, 0.01f, 0, 0, flat},
                          {60, 0.0001f, 9, 0, flat},
                          {60, 0, 0, 0, flat},
                          {8, 0.02f, 0, 0.15f, wedge}};
    for (const auto& [boxes, growth, behind, step, planes] : cases)
        for (const bool isSmooth : {false, true}) {
            auto* const scene = new QRT3DFilterBagRep;
            scene->AddFilter(Cut(planes).Get());
            const auto add = [&](const QRTMathVectorf& size, float x, float y, bool isBlue) {
                auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeBoxByNormals(false, size));
                // Colours the pin only; the condition ends the loop at once for the others.
                for (int i = 0; isBlue && i < 6; ++i)
                    box->SetAttribut(i, blue);
                box->SetBoundingElement(QRT3DBoundingSphere({}, 7 * size.x, 0));
                auto* const bag = new QRT3DBagRep;
                bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, y, 0)));
                bag->AddChild(*box);
                scene->AddChild(*bag);
            };
            for (int i = 0; i < boxes; ++i) {
                // The pin comes in the middle of the order, before the fifth of 8 or the
                // thirty-first of 60 boxes, so being drawn first or last can't bring it to the
                // top.
                if (i == boxes / 2)
                    add({0.5f, 1, 0.5f}, 0, 0, true);
                const float size = 1 + growth * static_cast<float>(i);
                add({size, size, size}, step * static_cast<float>(i), 0, false);
            }
            // Narrower than the pin, but from y = 0.2 to 0.8 they lie behind the cut. Not being
            // cut they have no face in it and mustn't count as the smallest. They have the usual
            // colour, so the check notices if they show.
            for (int i = 0; i < behind; ++i)
                add({0.4f, 0.1f, 0.4f}, 0, 0.5f, false);
            const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTPerspectiveProjection, 0, true, isSmooth);
            // The pin is blue and half as wide as the smallest box, so nothing of the usual colour
            // may be seen near the middle.
            for (int x = Size / 2 - 4; x <= Size / 2 + 4; ++x)
                EXPECT_FALSE(IsBox(pixels, x, Size / 2)) << boxes << growth << isSmooth << x;
            // Farther out the larger boxes have to be closed.
            EXPECT_TRUE(IsBox(pixels, Size / 2 + 20, Size / 2)) << boxes << growth << isSmooth;
            scene->Destroy();
        }
}

/// A pin in a block, each in a placed group with that cut of its own. The pin's file may have other units.
TEST(CutSolids, ShowTheSmallerOneWhereGroupsAreCutByTheSamePlane)
{
    // The order of the two groups is changed, and the pin may be ten times larger in units that
    // are ten times smaller. The picture must not depend on either.
    for (const auto& [isPinFirst, scale] : {std::pair(false, 1.f), {true, 1.f}, {true, 0.1f}}) {
        auto* const scene = new QRT3DBagRep;
        for (const bool isPin : {isPinFirst, !isPinFirst}) {
            // Odd numbers on purpose: after moving there and back the planes agree only but for
            // rounding.
            const QRTMathVectorf aside = isPin ? QRTMathVectorf(0.7f, 1.3f, -0.9f) : QRTMathVectorf();
            auto* const group = new QRT3DFilterBagRep;
            group->SetMatrix(QRT4x4Matrix(aside));
            // The point is given in the coordinates of the group, which is moved by `aside`, so in
            // the scene both planes pass through the origin with the same normal.
            group->AddFilter(Cut({{QRTMathPointf() - aside, {0.3f, 1, 0.2f}}}).Get());
            auto* const part = new QRT3DBagRep;
            // With scale 0.1 the pin has size 0.4 / 0.1 = 4 in its own units, and 0.4 again in the
            // scene. The bag's matrix also takes back the move of the group, so both boxes are
            // centred at the origin.
            const float unit = isPin ? scale : 1, size = isPin ? 0.4f / scale : 1;
            part->SetMatrix(QRT4x4Matrix({unit, 0, 0}, {0, unit, 0}, {0, 0, unit}, QRTMathVectorf() - aside));
            QRT3DRep* const box = Boxes::MakeBoxByNormals(false, {size, size, size});
            for (int i = 0; isPin && i < 6; ++i)
                static_cast<QRT3DCustomRep*>(box)->SetAttribut(
                    i, Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 200));
            box->SetBoundingElement(QRT3DBoundingSphere({}, 7 * size, 0));
            part->AddChild(*box);
            group->AddChild(*part);
            scene->AddChild(*group);
        }
        for (const int lines : {0, int{QRTViewMode::Edges}}) {
            const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTPerspectiveProjection, lines);
            // These pixels belong to the pin, which is blue. The block would pass IsBox.
            for (int x = Size / 2 - 6; x <= Size / 2 + 6; ++x)
                EXPECT_FALSE(IsBox(pixels, x, Size / 2)) << isPinFirst << scale << x << lines;
            EXPECT_TRUE(IsBox(pixels, Size / 2 + 20, Size / 2));
        }
        scene->Destroy();
    }
}

/// One sees the larger one through it, whatever else the view shows. In glass the smaller one is as it is.
TEST(CutSolids, OfGlassTingeTheLargerOneInWhichTheyStand)
{
    // Boxes of 10 by 6 by 4 whose width and height are scaled, so the small one stands in the
    // large one and both are cut. Glass gets its colour and half opacity from its bag.
    const auto add = [](QRT3DBagRep& scene, float size, bool isGlass) {
        auto* const bag = new QRT3DBagRep;
        QRT3DRep* const box = Boxes::MakePackedBoxOf({size, 1, size});
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        bag->AddChild(*box);
        if (isGlass) {
            bag->SetColor(QRTGraphicAttributeSet::DirectColor);
            bag->SetColorRGBA(40, 60, 220, 128);
            bag->SetTransparentMode(1);
            bag->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
        }
        scene.AddChild(*bag);
    };
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const int edges : {0, int{QRTViewMode::Edges}}) {
            // Besides the front, a second plane keeps x > -1. It is given in the same filter or in
            // one of its own, in either order, and leaves the middle as it is.
            const Plane front{{0, 0, 0}, {0, 1, 0}}, side{{-1, 0, 0}, {1, 0, 0}};
            const auto draw = [&](bool isLargeGlass, bool isSmallGlass, const std::vector<Plane>& planes,
                                  const std::vector<Plane>& others = {}) {
                auto* const scene = new QRT3DFilterBagRep;
                scene->AddFilter(Cut(planes).Get());
                if (!others.empty())
                    scene->AddFilter(Cut(others).Get());
                add(*scene, 1, isLargeGlass);
                add(*scene, 0.5f, isSmallGlass);
                const Pixels pixels = Draw(*scene, {0.1f, 1, -0.2f}, projection, edges, false);
                scene->Destroy();
                // Returns the three channels of the middle pixel, where both cut faces lie one
                // upon the other.
                const auto middle = pixels.begin() + 3 * (Size / 2 * Size + Size / 2);
                return Pixels(middle, middle + 3);
            };
            // The small opaque one stands in glass. Its colour has to come out unmixed, so no
            // layer of the larger one's glass may lie over its cut face.
            EXPECT_EQ(draw(true, false, {front}), (Pixels{200, 120, 40})) << projection << edges;
            EXPECT_EQ(draw(true, false, {front, side}), (Pixels{200, 120, 40})) << projection << edges;
            EXPECT_EQ(draw(true, false, {front}, {side}), (Pixels{200, 120, 40})) << projection << edges;
            EXPECT_EQ(draw(true, false, {side}, {front}), (Pixels{200, 120, 40})) << projection << edges;
            const Pixels tinged = draw(false, true, {front});
            // Glass of opacity 128 out of 255 over the usual colour gives about half of each: (200
            // + 40) / 2 = 120, (120 + 60) / 2 = 90 and (40 + 220) / 2 = 130. Two layers of glass
            // would come out bluer.
            constexpr int Mean[] = {120, 90, 130};
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(tinged[i], Mean[i], 2) << projection << edges;
        }
}

template <class GetLook>
static QRT3DRep* MakeRefinableBox(const QRTMathVectorf& size, GetLook getLook) ///< of its sides
{
    // The six faces are first gathered in a body, each with a look of its own from `getLook`. The
    // rep that is returned is made from that body, which isn't needed afterwards and is destroyed
    // here.
    QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
    for (int i = 0; i < 6; ++i)
        body->AddGeomFace(MakeFace(i, size, 0), new QRTGraphicAttributeSet(getLook(i)));
    QRT3DRep* const made = QRTInternal::MakeUVRep(*body);
    body->Destroy();
    return made;
}

/// A shaft lies on top of its wheel, however long it is, also where it is cut across.
TEST(CutSolids, ShowTheSlimmerOfTwo)
{
    // Seen along y the cut faces are 4 by 8 for the wheel and `length` by 4 for the shaft. With a
    // length of 30 the shaft has 120 to the wheel's 32, yet it must lie on top. The order can thus
    // not follow from the area alone.
    const struct
    {
        const char* what;
        float thickness; // of the wheel, which is twice as wide as the shaft
        QRTMathDirectionf sight;
    } cases[] = {{"along", 4, {0, 1, 0}}, {"across", 2, {1, 0, 0}}};
    // The return type is written out so that both lambdas have the same signature. Only then can
    // the choice between them further down turn them into pointers to functions of one type.
    const auto makeBox = [](const QRTMathVectorf& size, const QRTGraphicAttributeSet& look) -> QRT3DRep* {
        auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeBoxByNormals(false, size));
        for (int i = 0; i < 6; ++i)
            box->SetAttribut(i, look);
        return box;
    };
    const auto makeRefinable = [](const QRTMathVectorf& size, const QRTGraphicAttributeSet& look) {
        return MakeRefinableBox(size, [&](int) { return look; });
    };
    enum Kind { Box, Cuboid, Refinable };
    for (const auto& [what, thickness, sight] : cases)
        for (const float length : {8.f, 30.f})
            for (const Kind kind : {Box, Cuboid, Refinable}) {
                auto* const scene = new QRT3DFilterBagRep;
                scene->AddFilter(Cut({{{0, 0, 0}, sight}}).Get());
                const auto add = [&](const QRTMathVectorf& size, const QRTGraphicAttributeSet& look) {
                    // Lengths are divided by those of the usual box, 10 by 6 by 4, to get the
                    // factors that the makers expect.
                    QRT3DRep* const box =
                        (kind == Refinable ? makeRefinable : makeBox)({size.x / 10, size.y / 6, size.z / 4}, look);
                    box->SetBoundingElement(QRT3DBoundingSphere({}, 16, 0));
                    scene->AddChild(*box);
                };
                add({thickness, 8, 8}, Boxes::faceLook);
                // Only the shaft becomes a cuboid that is drawn from its description; the wheel is
                // made of faces then.
                if (kind == Cuboid)
                    scene->AddChild(
                        *QRT3DCuboidRep::CreateRep({length / -2, -2, -2}, {length, 0, 0}, {0, 4, 0}, {0, 0, 4}, 3));
                else
                    add({length, 4, 4}, Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 200));
                const Pixels pixels = Draw(*scene, sight, QRTParallelProjection);
                // The shaft is blue and covers the middle; the places above and below it, at 7
                // pixels, belong to the wheel alone.
                for (const int x : {-3, 0, 3})
                    EXPECT_FALSE(IsBox(pixels, Size / 2 + x, Size / 2)) << what << length << kind << x;
                for (const int height : {-7, 7})
                    EXPECT_TRUE(IsBox(pixels, Size / 2, Size / 2 + height)) << what << length << kind;
                scene->Destroy();
            }
}

/// Each in a group that is cut by itself, along the same plane: the order in which they are drawn doesn't matter.
TEST(CutSolids, LieInTheSameOrderWhereEachHasItsOwnCut)
{
    constexpr int Count = 4;
    for (const int opacity : {255, 110}) {
        Pixels drawn[2];
        // Once the scene has the cut and once every group has it. The solids that are left are the
        // same.
        for (const bool haveOwn : {false, true}) {
            const Filter cut = Cut({{{0, 0, 0}, {0, 1, 0}}});
            auto* const scene = new QRT3DFilterBagRep;
            if (!haveOwn)
                scene->AddFilter(cut.Get());
            for (int i = 0; i < Count; ++i) {
                auto* const group = new QRT3DFilterBagRep;
                if (haveOwn)
                    group->AddFilter(cut.Get());
                // Sizes are 0.4, 0.6, 0.8 and 1, about one middle. In the cut plane they lie one
                // in the other, and only their order decides what is seen.
                const float size = 0.4f + 0.2f * static_cast<float>(i); // the slimmest comes first
                QRT3DRep* const box = Boxes::MakePackedBoxOf({size, size, size});
                box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                group->AddChild(*box);
                group->SetColor(QRTGraphicAttributeSet::DirectColor);
                // Another colour for each, so that any change in the order changes the picture.
                // With an opacity of 110 also the layers below contribute.
                group->SetColorRGBA(60 * i, 200 - 60 * i, 120, opacity);
                group->SetInheritanceMode(QRTInheritance::Color | QRTInheritance::Alpha);
                group->SetTransparentMode(opacity < 255);
                scene->AddChild(*group);
            }
            drawn[haveOwn] = Draw(*scene, {0, 1, 0}, QRTParallelProjection);
            scene->Destroy();
        }
        EXPECT_EQ(drawn[0], drawn[1]) << opacity;
        const auto middle = drawn[0].begin() + 3 * (Size / 2 * Size + Size / 2);
        // Guards against two pictures that are equal because both are empty: the middle must
        // differ from the corner.
        EXPECT_NE(Pixels(middle, middle + 3), Pixels(drawn[0].begin(), drawn[0].begin() + 3)) << "there is nothing";
    }
}

/// A bent pole in a shorter sleeve, in a clip, or in a block: the box round it tells nothing of it.
TEST(CutSolids, ShowABentPoleInItsSleeve)
{
    constexpr int Rings = 41, Around = 12;
    // Builds a pipe along a half circle of radius 10 in the x-z plane. `start` is the angle left
    // out at either end: 0 gives the whole arch, 1.4 only a short piece about its top. The spine
    // holds one point for each ring, the rings hold twelve each.
    const auto makeArch = [](float radius, float start, const QRTGraphicAttributeSet& look) {
        auto* const spine = new float[3 * Rings];
        auto* const rings = new float[3 * Rings * Around];
        // Spreads the rings evenly from `start` to pi - `start`; dividing by one less than their
        // number puts the last one exactly at the end.
        const auto along = [&](int ring) {
            return start + (std::numbers::pi_v<float> - 2 * start) * static_cast<float>(ring) / (Rings - 1);
        };
        for (int ring = 0; ring < Rings; ++ring) {
            const QRTMathVectorf outwards(std::cos(along(ring)), 0, std::sin(along(ring))), middle = outwards * 10;
            std::copy_n(middle.Data(), 3, spine + 3 * ring);
            for (int i = 0; i < Around; ++i) {
                // The minus sign sets the sense in which the points go round the spine.
                const float angle = -2 * std::numbers::pi_v<float> * static_cast<float>(i) / Around;
                const QRTMathVectorf point =
                    middle + (QRTMathVectorf(0, 1, 0) * std::cos(angle) + outwards * std::sin(angle)) * radius;
                std::copy_n(point.Data(), 3, rings + 3 * (ring * Around + i));
            }
        }
        // Directions in which the ends look, away from the pipe: the tangent of the arch, taken
        // backwards at its start. With start = 0 both are (0, 0, -1), straight down.
        float first[] = {std::sin(start), 0, -std::cos(start)}, last[] = {-std::sin(start), 0, -std::cos(start)};
        auto* const rep =
            new QRT3DCustomRep(new QRT3DCurvedPipeGP(spine, Rings, rings, Around, first, last, radius), look);
        rep->SetBoundingElement(QRT3DBoundingSphere({}, 12, 0));
        return rep;
    };
    const auto blue = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 200);
    constexpr float InSleeve = 0.4f, InClip = 1.4f, InBlock = 0;
    // The outer part has three times the pole's radius. As a clip it covers much less of the arch
    // than the pole, so its surrounding box is the smaller one, although the pole is the one that
    // stands in it.
    for (const float start : {InSleeve, InClip, InBlock}) {
        const bool isInBlock = start == InBlock;
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*makeArch(1, 0, blue));
        auto* const place = new QRT3DBagRep;
        // The block is moved up to z = 10, the top of the arch. It is 4 high there and the pole 2,
        // so the pole passes through its middle.
        place->SetMatrix(QRT4x4Matrix(isInBlock ? QRTMathVectorf(0, 0, 10) : QRTMathVectorf()));
        place->AddChild(isInBlock ? *Boxes::MakeBoxByNormals(false) : *makeArch(3, start, Boxes::faceLook));
        scene->AddChild(*place);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection);
        // Collects one letter for each run of equal pixels in the middle column, so the string
        // tells the order of parts and not their sizes.
        std::string column; // through the top of the arch
        for (int y = 0; y < Size; ++y) {
            constexpr int BluestOfOthers = 200;
            // The blue of the pole has 200 unlit, while the usual look has 40 in that channel, so
            // the pole is told by this one.
            const bool isPole = pixels[3 * (y * Size + Size / 2) + 2] > BluestOfOthers;
            const char part = isPole ? 'p' : IsBox(pixels, Size / 2, y) ? 'o' : ' ';
            if (column.empty() || column.back() != part)
                column += part;
        }
        // Background, outer part, pole, outer part. Anything else, such as a pole that is covered
        // by its sleeve, gives a different string.
        EXPECT_EQ(column.substr(0, 4), " opo") << start;
        scene->Destroy();
    }
}

/// … also where the larger one is selected. Its colour shows on all of the rest, and covers glass.
TEST(CutSolids, ShowTheSmallerOneInASelectedOne)
{
    // `front` is the usual cut. `bottom` takes off a little below z = -1.8, and `left` is turned
    // aside, so that both of its faces with `front` are seen.
    const Plane front{{0, 0, 0}, {0, 1, 0}}, bottom{{0, 0, -1.8f}, {0, 0, 1}}, left{{0, 0, 0}, {0.3f, 1, 0}};
    const struct
    {
        const char* what;
        std::vector<Filter> cuts; // one in the other
        int opacity, lines;
        bool isSmooth, isInGlass = false;
    } cases[] = {
        {"half", {Cut({front})}, 255, 0, false},
        {"with edges", {Cut({front})}, 255, QRTViewMode::Edges, true},
        {"a corner with edges", {Cut({front, bottom})}, 255, QRTViewMode::Edges, false},
        {"all but a quarter",
         {Cut(std::vector{MakeProfile({1, -1, 0, 0, 0, 0, -1, -1, 0}, {0, 0, 1})})},
         255,
         0,
         false},
        {"a corner between two faces that show", {Cut({front, left})}, 255, QRTViewMode::Edges, false},
        {"half of a half", {Cut({front}), Cut({left})}, 255, 0, false},
        {"half of a half with edges", {Cut({left}), Cut({front})}, 255, QRTViewMode::Edges, true},
        {"a pin of glass", {Cut({front})}, 120, 0, false},
        {"in a housing of glass", {Cut({front})}, 255, QRTViewMode::Edges, false, true},
        {"in a smooth one", {Cut({front})}, 255, 0, true, true},
    };
    for (const auto& [what, cuts, opacity, lines, isSmooth, isInGlass] : cases) {
        auto* const scene = new QRT3DBagRep;
        const auto path = QRTMake<QRTRepPath>();
        // Asks for a highlight that covers faces as well.
        path->SetPSOFaceZ(1);
        path->AddRep(*scene);
        // The path is built along with the tree: the scene, then the bag of each cut, and last the
        // box that is selected. It names the same reps in the same order as one meets them from
        // the top.
        QRT3DBagRep* inner = scene;
        for (const Filter& cut : cuts) {
            auto* const bag = new QRT3DFilterBagRep;
            bag->AddFilter(cut.Get());
            inner->AddChild(*bag);
            path->AddRep(*bag);
            inner = bag;
        }
        // The housing of glass, the selected box and the pin in it, from large to small. The
        // housing is made only for the cases that ask for it.
        for (const float size : {1.2f, 1.f, 0.4f}) {
            if (size > 1 && !isInGlass)
                continue;
            auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeBoxByNormals(false, {size, size, size}));
            box->SetBoundingElement(QRT3DBoundingSphere({}, 7 * size, 0));
            inner->AddChild(*box);
            // The middle one keeps the usual look and ends the path; the others are coloured blue
            // below.
            if (size == 1) {
                path->AddRep(*box);
                continue;
            }
            QRTGraphicAttributeSet blue = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 200);
            blue.SetColorRGBA(40, 80, 200, size > 1 ? 60 : opacity);
            blue.SetTransparentMode(blue.GetAlpha() < 255);
            for (int i = 0; i < 6; ++i)
                box->SetAttribut(i, blue);
        }
        // Draws the same scene with and without a selection, so what differs is due to the
        // highlight.
        const auto draw = [&](QRTRepPath* selected) {
            return Draw(*scene, {0, 1, -0.1f}, QRTPerspectiveProjection, lines, true, isSmooth, nullptr, selected);
        };
        const Pixels before = draw(nullptr), after = draw(path.Get());
        // Compares one pixel of the middle row in both pictures, by its distance from the
        // beginning.
        const auto areSame = [&](int x) {
            const auto at = before.begin() + 3 * (Size / 2 * Size + x);
            return std::equal(at, at + 3, after.begin() + (at - before.begin()));
        };
        // These pixels belong to the pin, which isn't selected. An opaque one has to look as
        // before, while through one of glass the highlighted box behind it changes the colour.
        for (int x = -6; x <= 6; ++x)
            if (lines == 0 || std::abs(x) > 1) { // in a corner both have a line
                EXPECT_EQ(areSame(Size / 2 + x), opacity == 255) << what << x;
            }
        // Farther out lies the selected box, and there the highlight must show.
        EXPECT_FALSE(areSame(Size / 2 - 20)) << what;
        scene->Destroy();
    }
}

/// Its own faces lie in the same places.
TEST(CutSolids, AreFilledWhereACuboidIsSelected)
{
    // The bag for filters stays empty: without any cut the highlight has to lie over the faces of
    // the cuboid itself, which are in the same places to the last bit or nearly so.
    auto* const scene = new QRT3DFilterBagRep;
    auto* const cuboid = QRT3DCuboidRep::CreateRep({-4, -3, -2}, {8, 0, 0}, {0, 6, 0}, {0, 0, 4}, 3);
    auto* const placed = new QRT3DBagRep;
    // A turn about a slanted axis, with columns of length one at right angles, and a shift. The
    // numbers make rounding likely, where the faces are computed twice.
    placed->SetMatrix(QRT4x4Matrix({0.36f, 0.48f, -0.8f}, {-0.8f, 0.6f, 0}, {0.48f, 0.64f, 0.6f}, {0.3f, 0.7f, 0.1f}));
    placed->AddChild(*cuboid);
    scene->AddChild(*placed);
    const auto path = QRTMake<QRTRepPath>();
    path->AddRep(*scene);
    path->AddRep(*placed);
    path->AddRep(*cuboid);
    // The highlight is drawn in both ways, over what is there or with faces of its own.
    for (const bool isFilled : {false, true}) {
        path->SetPSOFaceZ(isFilled);
        for (const QRTMathDirectionf& sight :
             {QRTMathDirectionf(0.2f, 1, 0.3f), QRTMathDirectionf(0.45f, -0.08f, 0.89f)}) {
            const Pixels before = Draw(*scene, sight, QRTPerspectiveProjection, 0, false),
                         after = Draw(*scene, sight, QRTPerspectiveProjection, 0, false, false, nullptr, path.Get());
            int same = 0;
            // Counts pixels that show the cuboid before and look no different afterwards.
            // Background, told by the first pixel, is left out, because it ought to stay.
            for (std::size_t i = 0; i < before.size(); i += 3)
                same += !std::equal(&before[i], &before[i] + 3, before.data()) &&
                        std::equal(&before[i], &before[i] + 3, &after[i]);
            EXPECT_EQ(same, 0) << sight.x << ' ' << isFilled;
        }
    }
    scene->Destroy();
}

/// It comes among all other glass, over itself.
TEST(CutSolids, OfGlassAreHighlightedWhereTheyAreSelected)
{
    // The same plane as a filter over the part, and as a plane of the whole view.
    const Filter cut = Cut({{{0, 0, 0}, {0, 1, 0}}});
    for (const bool isOfView : {false, true}) {
        auto* const scene = new QRT3DFilterBagRep;
        if (!isOfView)
            scene->AddFilter(cut.Get());
        auto* const cuboid = QRT3DCuboidRep::CreateRep({-4, -3, -2}, {8, 0, 0}, {0, 6, 0}, {0, 0, 4},
                                                       QRTGraphicAttributeSet::DirectColor);
        QRTGraphicAttributeSet blue = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 200);
        blue.SetTransparentMode(1);
        cuboid->SetGraphicAttributeSet(blue);
        scene->AddChild(*cuboid);
        const auto path = QRTMake<QRTRepPath>();
        path->SetPSOFaceZ(1);
        path->AddRep(*scene);
        path->AddRep(*cuboid);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, 0, true, false, nullptr, path.Get(),
                                   isOfView ? cut.Get() : nullptr);
        // The part is blue, which fails IsBox. The highlight, with red above green above blue,
        // passes it, so this is true only where the selection covers the cut face.
        EXPECT_TRUE(IsBox(pixels, Size / 2, Size / 2)) << isOfView;
        scene->Destroy();
    }
}

/// Of two that are as large the first one lies on top, whatever came or went before.
TEST(CutSolids, KeepTheirOrderWhenOthersCome)
{
    // Makes the boxes in reds and blues that differ only in which of the two channels is high, so
    // one comparison tells which lies on top.
    const auto makeBox = [](const QRTMathVectorf& size, int red, int blue) {
        auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeBoxByNormals(false, size));
        for (int i = 0; i < 6; ++i)
            box->SetAttribut(i, Boxes::GetLook(QRTGraphicAttributeSet::SolidType, red, 90, blue));
        box->SetBoundingElement(QRT3DBoundingSphere({}, 14, 0));
        return box;
    };
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
    auto *const first = new QRT3DBagRep, *const second = new QRT3DBagRep;
    first->AddChild(*makeBox({1, 1, 1}, 200, 20));
    second->AddChild(*makeBox({1, 1, 1}, 20, 200));
    scene->AddChild(*first);
    scene->AddChild(*second);

    // Sets up view and support by hand instead of using Draw: the same support has to draw several
    // times, because what it keeps between pictures is what could change the order.
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRT3DViewpoint view;
    view.AddRef();
    view.SetMain3DViewpoint(1);
    view.AddRep(scene);
    view.Set({0, -60, 0}, {0, 1, 0}, {0, 0, 1});
    view.Reframe(Size, Size, 4, 1);
    QRTSupport like(Size, Size, nullptr);
    like.AddViewpoint(&view, 1);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    support->SetViewMode(QRTViewMode::AnyForm, 0);
    support->SetViewMode(QRTViewMode::Shading, 1);
    // The red box was added first and has to stay on top. After each picture another part is added
    // to the first or second group, so the next one is drawn from a scene that has changed in
    // either place.
    for (QRT3DBagRep* const changed : {first, second, first}) {
        support->Draw();
        // Asked for anew after each drawing, since the picture may have changed or moved by then.
        const unsigned char* const middle = image->GetPixelsToRead() + 3 * (Size / 2 * Size + Size / 2);
        EXPECT_GT(middle[0], middle[2]);
        changed->AddChild(*makeBox({0.1f, 0.1f, 0.1f}, 200, 20));
    }
    // The scene leaves the view before it is destroyed, as the viewpoint outlives it by a few
    // lines.
    view.RemoveRep(scene);
    scene->Destroy();
}

/// Among others of which only lines are seen.
TEST(CutSolids, ShowTheirColourWhereThePartDoes)
{
    using namespace QRTViewMode;
    // Two equal boxes side by side under one cut. The view shows lines only, but the right box has
    // a mode of its own with shading.
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
    QRT3DRep* const boxes[] = {Boxes::MakeStoredBox(), Boxes::MakeStoredBox()};
    for (int i = 0; i < 2; ++i) {
        boxes[i]->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(12 * static_cast<float>(i) - 6, 0, 0)));
        bag->AddChild(*boxes[i]);
        scene->AddChild(*bag);
    }
    // Overrides the view's mode for this box, and its cut face has to follow it.
    boxes[1]->SetViewMode(Shading, 1, 0);
    const QRTMathDirectionf sight(0.4f, 1, -0.6f);
    // The first picture uses the line mode, the second plain shading, and the latter tells where
    // faces are and which colour they should have.
    const Pixels lines = Draw(*scene, sight, QRTParallelProjection, HidingFaces | Edges | Outlines),
                 faces = Draw(*scene, sight, QRTParallelProjection);
    int ofBoxes[2] = {}, areSame[2] = {};
    for (int at = 0; at < Size * Size; ++at)
        if (IsBox(faces, at % Size, at / Size)) {
            // Left and right half of the picture stand for the two boxes.
            const int side = at % Size > Size / 2;
            ++ofBoxes[side];
            areSame[side] += std::equal(&lines[3 * at], &lines[3 * at + 3], &faces[3 * at]);
        }
    // On the left fewer than a tenth may have the colour of the shaded face; there the paper
    // shows. On the right more than eight tenths must.
    EXPECT_LT(10 * areSame[0], ofBoxes[0]);
    EXPECT_GT(10 * areSame[1], 8 * ofBoxes[1]) << "but for its edges";
    scene->Destroy();
}

/// Such as the planes of a box round the whole model.
TEST(CutSolids, StayWholeWherePlanesOnlyTouchThem)
{
    // Planes exactly in the faces at x = 5, y = 3 and z = 2, each keeping the side of the box.
    // They cut nothing off, so the picture should be that of the box without them.
    const Filter around = Cut({{{5, 0, 0}, {-1, 0, 0}}, {{0, 3, 0}, {0, -1, 0}}, {{0, 0, 2}, {0, 0, -1}}});
    // In both directions one looks against these three faces, where each lies in a plane that
    // could be closed a second time.
    for (const QRTMathDirectionf& sight : {QRTMathDirectionf(-0.83f, -0.54f, -0.1f), QRTMathDirectionf(-1, -2, -3)})
        for (const bool isPacked : {false, true}) {
            QRT3DBagRep *const whole = MakeScene({}, false, isPacked), *const cut =
                                                                           MakeScene({around}, false, isPacked);
            const Pixels expected = Draw(*whole, sight, QRTPerspectiveProjection, QRTViewMode::Edges),
                         pixels = Draw(*cut, sight, QRTPerspectiveProjection, QRTViewMode::Edges);
            // Counts channels, so 3 stand for one whole pixel.
            int differences = 0;
            for (std::size_t at = 0; at < pixels.size(); ++at)
                differences += std::abs(pixels[at] - expected[at]) > 2;
            EXPECT_LE(differences, 3) << isPacked << ": the corner in which three borders meet";
            whole->Destroy();
            cut->Destroy();
        }
}

/// … and what goes there leaves no face behind.
TEST(CutSolids, HideWhatTouchesThemInThePlane)
{
    for (const bool isLit : {false, true}) {
        // The plane lies in the front face of the box, which is kept.
        QRT3DBagRep* const scene = MakeScene({Cut({{{0, -3, 0}, {0, 1, 0}}})}, false, true);
        auto* const gone = new QRT3DBagRep;
        // Moved by its own depth of 6 it reaches from -9 to -3. It ends in the plane from the
        // other side and is removed entirely; only its rear face lies where the front of the kept
        // box lies.
        gone->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, -6, 0)));
        gone->SetColor(QRTGraphicAttributeSet::DirectColor);
        gone->SetColorRGBA(40, 200, 40, 255);
        gone->SetInheritanceMode(QRTInheritance::Color);
        QRT3DRep* const box = Boxes::MakePackedBox();
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        gone->AddChild(*box);
        // Goes below the filter, as a neighbour of the bag that places the first box. Directly
        // below the scene it wouldn't be cut.
        static_cast<QRT3DBagRep*>((*scene->GetChildren())[0])->AddChild(*gone);
        const Pixels pixels = Draw(*scene, {-0.3f, 1, -0.2f}, QRTParallelProjection, 0, isLit);
        int green = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            green += pixels[at + 1] > pixels[at];
        EXPECT_EQ(green, 0) << isLit;
        scene->Destroy();
    }
}

/// … also far from the origin.
TEST(CutSolids, HideWhatTouchesThemInAPlaneOfTheView)
{
    // Single precision has steps of about 0.00024 near 3000, so places that are computed in two
    // ways differ by more there than near the origin.
    const QRTMathPointf place(3000.7f, -1200.3f, 500.9f);
    const Filter cut = Cut({{place, {0, 1, 0}}});
    auto* const scene = new QRT3DBagRep;
    // Moves the scene to where the plane is. The first cuboid begins at the plane and stays, the
    // second one ends there and is removed.
    scene->SetMatrix(QRT4x4Matrix(place - QRTMathPointf()));
    scene->AddChild(*QRT3DCuboidRep::CreateRep({-5, 0, -5}, {10, 0, 0}, {0, 4, 0}, {0, 0, 10}, 3));
    QRT3DRep* const gone = QRT3DCuboidRep::CreateRep({-3, -4, -3}, {6, 0, 0}, {0, 4, 0}, {0, 0, 6}, 3);
    gone->SetColorRGBA(40, 200, 40, 255);
    scene->AddChild(*gone);
    int green = 0;
    // Many directions, because remains of a face in the plane may show in some and not in others.
    for (float slant = -0.8f; slant < 0.9f; slant += 0.1f) {
        const Pixels pixels = Draw(*scene, {slant, 1, 0.3f - slant / 2}, QRTParallelProjection, QRTViewMode::Edges,
                                   true, false, nullptr, nullptr, cut.Get());
        // Twice as much green as red is a strict test for 40, 200, 40, which stays true under any
        // light and is false for greys.
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            green += pixels[at + 1] > 2 * pixels[at];
    }
    EXPECT_EQ(green, 0);
    scene->Destroy();
}

/// One that lies within another and ends at the cut, seen closely.
TEST(CutSolids, CoverFacesThatLieInThePlane)
{
    QRT3DBagRep* const scene = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, false);
    // The place is turned in the x-z plane and shrinks the box to a quarter in width and height.
    // Its depth is halved and moved by 1.5, so it reaches from 0 to 3 and its front lies exactly
    // in the plane of the cut, within the larger one.
    AddGreenBox(*static_cast<QRT3DBagRep*>((*scene->GetChildren())[0]),
                {{0.2f, 0, 0.15f}, {0, 0.5f, 0}, {-0.15f, 0, 0.2f}, {0, 1.5f, 0}});
    scene->GetBoundingElement();
    // The frame is made for a sphere of 0.1, so the view shows a small spot about the origin at
    // great size. The parts reach far beyond the picture.
    scene->SetBoundingElement(QRT3DBoundingSphere({}, 0.1f, 0)); // for the camera
    for (const int edges : {0, int{QRTViewMode::Edges}}) {
        int green = 0;
        // Adds up over nine sights; the larger cut face has to win against the green front in the
        // same plane.
        for (float slant = -0.8f; slant < 0.9f; slant += 0.2f)
            green += CountGreen(Draw(*scene, {slant, 1, 0.3f - slant / 2}, QRTPerspectiveProjection, edges));
        EXPECT_LE(green, 8) << edges << ": beside the border of the larger one";
    }
    scene->Destroy();
}

TEST(CutSolids, LeaveLabelsRightBeforeThemWhole)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        // The green plate is drawn at two small distances before the cut face, and as much of it
        // must be seen at both.
        int green[2] = {};
        for (const bool isNear : {false, true}) {
            QRT3DBagRep* const scene = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, false);
            // The plate is flattened to almost nothing, 6e-5 thick in all, like a label. It stands
            // outside the filter.
            constexpr float Thin = 1e-5f;
            // Only its distance changes: 0.003 or 0.03 towards the eye. At the larger one it
            // serves as the measure.
            AddGreenBox(*scene, {{0.3f, 0, 0}, {0, Thin, 0}, {0, 0, 0.3f}, {0, isNear ? -0.003f : -0.03f, 0}});
            green[isNear] = CountGreen(Draw(*scene, {0.6f, 1, 0.2f}, projection));
            scene->Destroy();
        }
        EXPECT_GT(green[0], 100);
        // If the cut face were moved towards the eye, to win against others in its plane, it would
        // cover the nearer plate and its count would fall.
        EXPECT_NEAR(green[1], green[0], 10) << projection;
    }
}

/// Where a plane only touches a solid all of it stays, or nothing: no edges of a face in the plane, or a hair beyond.
TEST(CutSolids, TakeTheirEdgesAlong)
{
    constexpr int WithHiddenEdges = QRTViewMode::HidingFaces | QRTViewMode::HiddenEdges;
    // With 1 the boxes lie on the side that is kept, with -1 on the side that is removed; in the
    // latter case nothing is left of them.
    for (const auto& [kept, edges] :
         {std::pair(1.f, int{QRTViewMode::Edges}), {-1.f, int{QRTViewMode::Edges}}, {-1.f, WithHiddenEdges}})
        for (const float way : {1.f, -1.f}) {
            Pixels far;
            // The boxes begin at y = -3. The first plane passes clear of them, the second lies in
            // their faces, the third a hair before them. The result is the same for all three, so
            // the picture of the first one serves as the measure for the others.
            for (const float place : {-4.f, -3.f, -3.001f}) {
                auto* const scene = new QRT3DFilterBagRep;
                scene->AddFilter(Cut({{{0, place, 0}, {0, kept, 0}}}).Get());
                // Twelve boxes of both kinds in turn, three to a row and four rows: one more
                // chance for rounding to differ at each place.
                for (int i = 0; i < 12; ++i) {
                    QRT3DRep* const box = i % 2 ? Boxes::MakePackedBox() : Boxes::MakeStoredBox();
                    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                    auto* const placed = new QRT3DBagRep;
                    placed->SetMatrix(
                        QRT4x4Matrix(QRTMathVectorf(12 * static_cast<float>(i % 3), 0, 6 * static_cast<float>(i / 3))));
                    placed->AddChild(*box);
                    scene->AddChild(*placed);
                }
                const Pixels pixels = Draw(*scene, {0.3f, way, -0.2f}, QRTPerspectiveProjection, edges);
                scene->Destroy();
                if (far.empty())
                    far = pixels;
                constexpr int Fading = 16; // edges do where they crowd, beside others as well
                // Compares channel by channel with some tolerance. Used as the comparison of
                // std::equal, it makes a pixel count only if one of its three channels is farther
                // off.
                const auto isSame = [](int a, int b) { return std::abs(a - b) <= Fading; };
                int differences = 0;
                for (std::size_t at = 0; at < far.size(); at += 3)
                    differences += !std::equal(&far[at], &far[at] + 3, &pixels[at], isSame);
                EXPECT_LE(differences, 6) << place << kept << way << edges; // where walls end in the plane
            }
        }
}

/// … also blocks, cylinders and pipes.
TEST(CutSolids, TakeTheEdgesOfSimpleShapesAlong)
{
    constexpr int FacesAndEdges = 0x1FF;
    auto* const block = QRT3DCuboidRep::CreateRep(FacesAndEdges);
    // Lies from y = -6 to 0, as the cylinder and the pipe do. They all end in the plane from the
    // side that is removed.
    block->Modify({-4, -6, -4}, {8, 0, 0}, {0, 6, 0}, {0, 0, 8});
    auto* const pipe = new QRT3DCurvedPipeRep(4, 0.1f);
    // Every level of detail gets the same pipe, so it is drawn alike whichever level the view
    // picks.
    for (int i = 0; i < pipe->GetNbSags() - 1; ++i) {
        constexpr int Count = 24;
        auto *const spine = new float[6]{0, -6, 0, 0, 0, 0}, *const rings = new float[6 * Count];
        // The first 24 points make the ring at y = -6, the others the one at 0; the remainder lets
        // both go round from the same angle.
        for (int k = 0; k < 2 * Count; ++k) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(k % Count) / Count;
            const float point[] = {4 * std::cos(angle), k < Count ? -6.f : 0.f, -4 * std::sin(angle)};
            std::copy_n(point, 3, rings + 3 * k);
        }
        float start[] = {0, -1, 0}, end[] = {0, 1, 0};
        pipe->AddLOD(i, new QRT3DCurvedPipeGP(spine, 2, rings, Count, start, end, 4));
    }
    pipe->SetBoundingElement(QRT3DBoundingSphere({0, -3, 0}, 5, 0));
    const std::pair<const char*, QRT3DRep*> parts[] = {
        {"a block", block}, {"a cylinder", new QRT3DCylinderRep({0, -6, 0}, {0, 0, 0}, 4)}, {"a pipe", pipe}};
    for (const auto& [what, part] : parts) {
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*part);
        const Pixels pixels = Draw(*scene, {0.3f, 1, -0.2f}, QRTParallelProjection, QRTViewMode::Edges);
        // Counts whatever isn't background, as told by the first pixel. Nothing may be left, not
        // even the circle in the plane.
        int seen = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            seen += !std::equal(&pixels[at], &pixels[at] + 3, &pixels[0]);
        EXPECT_EQ(seen, 0) << what;
        scene->Destroy();
    }
}

/// … also in the corner of a cut, from whichever side.
TEST(CutSolids, TakeTheirEdgesAlongInCorners)
{
    for (const bool isPacked : {false, true})
        for (const bool isTurned : {false, true}) {
            Pixels pictures[2];
            for (const bool isTouched : {false, true}) {
                // Touched, the corner of the cut falls together with the box's edge at x = 5, y =
                // -3. Otherwise it lies one unit outside.
                const float y = isTouched ? -3.f : -4.f, x = isTouched ? 5.f : 6.f;
                // The first order of points removes what lies left of x and above y, which holds
                // the whole box. The second one runs the same line backwards and removes the rest,
                // so the whole box stays. In both cases touching mustn't change the picture.
                const std::vector<float> corner = {-20, y, 0, x, y, 0, x, 20, 0},
                                         turned = {x, 20, 0, x, y, 0, -20, y, 0};
                QRT3DBagRep* const scene =
                    MakeScene({Cut(std::vector{MakeProfile(isTurned ? turned : corner, {0, 0, 1})})}, false, isPacked);
                pictures[isTouched] = Draw(*scene, {-0.3f, 1, -0.2f}, QRTPerspectiveProjection, QRTViewMode::Edges);
                scene->Destroy();
            }
            int differences = 0;
            for (std::size_t at = 0; at < pictures[0].size(); at += 3)
                differences += !std::equal(&pictures[0][at], &pictures[0][at] + 3, &pictures[1][at]);
            EXPECT_LE(differences, 5) << isPacked << isTurned;
        }
}

/// As a belt that rises over its rollers, or goes on between them, and is cut off at its underside.
TEST(CutSolids, TakeTheirEdgesAlongFromWhatTheyLieOn)
{
    constexpr float Half = 0.3f;
    // First a belt that climbs with 0.3, then a flat one whose part also has a block between the
    // rollers.
    for (const auto& [rise, goesOn] : {std::pair(0.3f, false), {0.f, true}}) {
        Pixels pictures[2];
        for (const bool hasBelt : {false, true}) {
            auto* const scene = new QRT3DFilterBagRep;
            // Keeps y < rise * x - 0.3, which is what lies below the belt's underside.
            scene->AddFilter(Cut({{{0, -Half, 0}, {rise, -1, 0}}}).Get());
            const auto add = [scene](QRT3DRep& part, float radius, const QRTMathVectorf& place) {
                part.SetBoundingElement(QRT3DBoundingSphere({}, radius, 0));
                auto* const placed = new QRT3DBagRep;
                placed->SetMatrix(QRT4x4Matrix(place));
                placed->AddChild(part);
                scene->AddChild(*placed);
            };
            // Rollers of 2.5 in width whose top lies at the middle line of the belt, so the cut
            // takes 0.3 or so off them.
            for (const float x : {-8.f, -4.f, 4.f, 8.f})
                add(*Boxes::MakePackedBoxOf({0.25f, 1, 1}), 4, {x, rise * x - 3, 0});
            auto* const belt = new QRT3DCustomRep;
            for (int side = 0; side < 6; ++side) {
                // A block of the belt's own part that reaches from y = -6 to 0. It stays below the
                // cut and is there in both pictures, so that the part isn't gone as a whole.
                if (goesOn)
                    AddSide(*belt, side, {0.1f, 1, 0.2f}, -3, Boxes::edgeLook);
                if (!hasBelt)
                    continue;
                // The belt itself: 0.3 to either side of its middle line and sheared by the same
                // rise, so its underside lies in the plane and all of it is removed.
                QRT3DFaceGP* const face = MakeFace(side, {2, Half / 3, 0.5f}, 0, false, rise);
                belt->AddGP(face, Boxes::faceLook);
                belt->AddGP(MakeBorder(face), Boxes::edgeLook);
            }
            add(*belt, 11, {});
            pictures[hasBelt] = Draw(*scene, {0.2f, -1, 0.3f}, QRTPerspectiveProjection, QRTViewMode::Edges);
            scene->Destroy();
        }
        // Lines are told by their high blue, which the faces here don't have.
        const auto isEdge = [](const Pixels& picture, std::size_t at) { return picture[at + 2] > 150; };
        int strays = 0;
        for (std::size_t at = 0; at < pictures[0].size(); at += 3)
            strays += isEdge(pictures[1], at) && !isEdge(pictures[0], at);
        EXPECT_LE(strays, 8) << goesOn; // at corners
    }
}

/// Its lower side has long thin triangles, as round holes make them.
QRT3DRep* MakeFinePlate()
{
    // Each row adds two points and two triangles, so 200 rows make 402 points, each 20 long and
    // 0.04 wide.
    constexpr int Rows = 200, Length = 2 * Rows + 2;
    std::vector<float> points;
    std::vector<int> strip(Length);
    for (int i = 0; i < Length; ++i) {
        strip[i] = 3 * i;
        // Odd points lie at the right, even ones at the left, and two that follow each other share
        // a height. That makes the strip zigzag across the plate from z = -4 to 4.
        points.insert(points.end(), {i % 2 ? 10.f : -10.f, -3, -4 + 8 * static_cast<float>(i / 2) / Rows});
    }
    auto* const plate = new QRT3DCustomRep;
    // The side that is left out, number 2, is the lower one at y = -3. The strip below takes its
    // place, without a border.
    for (const int side : {0, 1, 3, 4, 5})
        AddSide(*plate, side, {2, 1, 2}, 0, Boxes::edgeLook);
    plate->AddGP(new QRT3DFaceGP(points.data(), 3 * Length, Boxes::normals[2], 3, nullptr, 0, strip.data(), 1, &Length,
                                 nullptr, 0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                 Boxes::faceLook);
    return plate;
}

/// As a shaft that is cut at its collar: nothing of what is gone hangs in the air, or stays on the plate below.
TEST(CutSolids, TakeTheEdgesOfTheirStepsAlong)
{
    enum { Alone, Smooth, OnPlate, OnPlateWithSameOrigin, OnFinePlate };
    for (const int place : {Alone, Smooth, OnPlate, OnPlateWithSameOrigin, OnFinePlate}) {
        // Normally the joint lies at the origin. With -3 the plate's own matrix becomes a shift by
        // step + 3 = 0, so plate and shaft share their origin.
        const float step = place == OnPlateWithSameOrigin ? -3.f : 0;
        Pixels pictures[2];
        for (const bool hasStep : {false, true}) {
            auto* const part = new QRT3DCustomRep;
            // The first six faces are the shaft, the others the collar. Without a step the same
            // part is made of the shaft alone.
            for (int i = 0; i < (hasStep ? 12 : 6); ++i) {
                const bool isCollar = i >= 6;
                AddSide(*part, i % 6, isCollar ? QRTMathVectorf(1, 1, 1.5f) : QRTMathVectorf(0.4f, 1, 0.5f),
                        step + (isCollar ? -3.f : 3.f), Boxes::edgeLook, place == Smooth);
            }
            part->SetBoundingElement(QRT3DBoundingSphere({}, 9, 0));
            auto* const scene = new QRT3DFilterBagRep;
            scene->AddFilter(Cut({{{0, step, 0}, {0, 1, 0}}}).Get());
            scene->AddChild(*part);
            if (place >= OnPlate) {
                auto* const plate = new QRT3DBagRep;
                // Moves the plate so that its lower side lies in the plane, too. Edges of the
                // collar in that plane could wrongly be taken for lines on the plate.
                plate->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, step + 3, 0)));
                QRT3DRep* const box = place == OnFinePlate ? MakeFinePlate() : Boxes::MakePackedBoxOf({2, 1, 2});
                box->SetBoundingElement(QRT3DBoundingSphere({}, 12, 0));
                plate->AddChild(*box);
                scene->AddChild(*plate);
            }
            pictures[hasStep] = Draw(*scene, {0.3f, 1, -0.2f}, QRTPerspectiveProjection, QRTViewMode::Edges);
            scene->Destroy();
        }
        int differences = 0;
        for (std::size_t at = 0; at < pictures[0].size(); at += 3)
            differences += !std::equal(&pictures[0][at], &pictures[0][at] + 3, &pictures[1][at]);
        EXPECT_LE(differences, 5) << place << ": where three edges meet";
    }
}

/// A block stands on a plate, and the cut ends where they touch. Either looks as if it ended beyond the joint, and cut but one of them.
TEST(CutSolids, StayOrGoWholeWhereACutEndsAtTheirJoint)
{
    using namespace QRTViewMode;
    const QRTMathDirectionf x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    // Takes the corner off at this height. At 0 it ends in the joint of block and plate, at -1 it
    // would go on through the plate.
    const auto cutCorner = [&](float height) {
        return Cut(std::vector{
            QRTRef<QRTVisClippingGeom>::Take(QRTVisClippingTrihedron::Create({0.5f, height, 0.3f}, x, y, z, 1))});
    };
    // Runs up at z = -0.4 and then turns towards z, and removes what lies before `height` and
    // above z = -0.4.
    const auto cutBelow = [&](float height) {
        return Cut(std::vector{MakeProfile({0, -20, -0.4f, 0, height, -0.4f, 0, height, 20}, x)});
    };
    const auto cutFront = [](float height) { return Cut({{{0, height, 0}, {0, 1, 0}}, {{0, 0, -0.4f}, {0, 0, -1}}}); };
    // Keeps y > `height` and z < -0.4.
    const struct
    {
        const char* what;
        Filter atJoint, beyond;
        // cutsPlate tells which of the two the second cut is applied to. keepsOther tells whether
        // the other one is then shown whole, beside the filter, or left out because the cut at the
        // joint removes it. isOnePart puts both boxes into the same part.
        bool cutsPlate, keepsOther, isOnePart;
    } cases[] = {
        {"a corner of the block", cutCorner(0), cutCorner(-1), false, true, false},
        {"the front of the plate", cutBelow(0), cutBelow(1), true, true, false},
        {"the front of the block, and the plate", cutFront(0), cutFront(-1), false, false, false},
        {"the front of a part, and its collar", cutFront(0), cutFront(-1), false, false, true},
    };
    const auto addBox = [](QRT3DCustomRep& part, bool isPlate) {
        for (int side = 0; side < 6; ++side)
            if (isPlate)
                AddSide(part, side, {1, 1 / 6.f, 1.5f}, -0.5f, Boxes::edgeLook); // smaller than the block
            else
                AddSide(part, side, {0.5f, 2 / 3.f, 0.9f}, 2, Boxes::edgeLook);
        part.SetBoundingElement(QRT3DBoundingSphere({}, 9, 0));
    };
    // Something was drawn there, and it isn't a face: these have more red than blue.
    const auto isLine = [](const Pixels& picture, std::size_t at) {
        return !std::equal(&picture[at], &picture[at] + 3, &picture[0]) && !(picture[at] > picture[at + 2]);
    };
    const float c = std::cos(0.7f), s = std::sin(0.7f);
    // Once as it is, and once turned about two axes and moved, where the joint and the plane agree
    // only but for rounding.
    const QRT4x4Matrix places[] = {
        QRT4x4Matrix(), QRT4x4Matrix({c, s, 0}, {-s * s, s * c, c}, {s * c, -c * c, s}, {31.7f, -12.3f, 5.9f})};
    for (const auto& [what, atJoint, beyond, cutsPlate, keepsOther, isOnePart] : cases)
        for (const QRT4x4Matrix& place : places)
            for (const int mode : {int{Edges}, int{HidingFaces}, int{WithoutHidden}}) {
                Pixels pictures[2];
                // The first picture cuts beyond the joint, and only the one that is meant. The
                // second one cuts both boxes exactly at the joint. They show the same solids.
                for (const bool isAtJoint : {false, true}) {
                    auto* const scene = new QRT3DBagRep;
                    scene->SetMatrix(place);
                    auto* const cut = new QRT3DFilterBagRep;
                    cut->AddFilter((isAtJoint ? atJoint : beyond).Get());
                    scene->AddChild(*cut);
                    QRT3DCustomRep* part = nullptr;
                    for (const bool isPlate : {false, true}) {
                        // At the joint both go below the filter; otherwise just the one that the
                        // case names.
                        const bool isCut = isAtJoint || isPlate == cutsPlate;
                        if (!isCut && !keepsOther)
                            continue;
                        // A new part is made for each box, unless both belong to one. In that case
                        // the second box is added to the part that is already in the tree.
                        if (!part || !isOnePart)
                            (isCut ? *cut : *scene).AddChild(*(part = new QRT3DCustomRep));
                        addBox(*part, isPlate);
                    }
                    // Set at the top, so both pictures are framed alike whether or not the plate
                    // is there.
                    scene->SetBoundingElement(QRT3DBoundingSphere(place * QRTMathPointf(), 9, 0));
                    pictures[isAtJoint] = Draw(*scene, {-0.6f, -0.5f, -0.7f}, QRTParallelProjection, mode);
                    scene->Destroy();
                }
                int differences = 0; // where edges of what is gone meet borders
                for (std::size_t at = 0; at < pictures[0].size(); at += 3)
                    differences += isLine(pictures[0], at) != isLine(pictures[1], at);
                EXPECT_LE(differences, 8) << what << (&place == places ? "" : ", turned") << ", mode " << mode;
            }
}

/// A flange lies beyond the cut, its shoulders in it, and another plane crosses them: without a flange the stem looks the same.
TEST(CutSolids, LeaveNoDotsInTheAirWherePlanesMeetOnAFlange)
{
    using Points = std::vector<std::array<float, 2>>;
    // Draws an outline in x and y out from z = -3 to 3. It has to run counterclockwise, as the
    // normals of the sides are taken to the right of each piece. `ends` holds the triangles that
    // fill it, three offsets each, and comes by value because it is turned round within.
    const auto addPrism = [](QRT3DCustomRep& part, const Points& outline, std::vector<int> ends) {
        constexpr int strip[] = {0, 3, 6, 9}, length = 4,
                      Copy = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
        std::vector<float> bottom, top;
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const auto& [x, y] = outline[i];
            // The remainder joins the last corner with the first one.
            const auto& [nextX, nextY] = outline[(i + 1) % outline.size()];
            const float corners[] = {x, y, -3, nextX, nextY, -3, x, y, 3, nextX, nextY, 3},
                        width = std::hypot(nextX - x, nextY - y),
                        normal[] = {(nextY - y) / width, (x - nextX) / width, 0};
            // One side for each piece of the outline, with a border like the other faces and
            // copies of the arrays on the stack.
            auto* const side = new QRT3DFaceGP(corners, 12, normal, 3, nullptr, 0, strip, 1, &length, nullptr, 0,
                                               nullptr, nullptr, 0, Copy);
            part.AddGP(side, Boxes::faceLook);
            part.AddGP(MakeBorder(side), Boxes::edgeLook);
            bottom.insert(bottom.end(), {x, y, -3});
            top.insert(top.end(), {x, y, 3});
        }
        for (const bool isTop : {true, false}) {
            const float normal[] = {0, 0, isTop ? 1.f : -1.f};
            const std::vector<float>& corners = isTop ? top : bottom;
            part.AddGP(new QRT3DFaceGP(corners.data(), static_cast<int>(corners.size()), normal, 3, ends.data(),
                                       static_cast<int>(ends.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, Copy),
                       Boxes::faceLook);
            // Reversed, the same triangles turn the other way, as the bottom needs. The top is
            // made first, with the order as it was given.
            std::reverse(ends.begin(), ends.end());
        }
        part.SetBoundingElement(QRT3DBoundingSphere({}, 6, 0));
    };
    // The stem stands on y = 0, from -1 to 1. The whole outline is the same stem on a flange 8
    // wide that reaches down to y = -2; its shoulders run along y = 0 at both sides.
    const Points stem = {{1, 0}, {1, 3}, {-1, 3}, {-1, 0}},
                 whole = {{-1, 0}, {-4, 0}, {-4, -2}, {4, -2}, {4, 0}, {1, 0}, {1, 3}, {-1, 3}};
    for (const int mode : {int{QRTViewMode::Edges}, int{QRTViewMode::HidingFaces}})
        for (const float turn : {0.4f, 0.8f, 1.3f, 2.f, 3.5f, 4.7f, 5.5f}) {
            Pixels pictures[2];
            for (const bool hasFlange : {false, true}) {
                auto* const part = new QRT3DCustomRep;
                if (hasFlange)
                    addPrism(*part, whole, {6, 9, 12, 6, 12, 15, 6, 15, 0, 6, 0, 3, 0, 15, 18, 0, 18, 21});
                else
                    addPrism(*part, stem, {0, 3, 6, 0, 6, 9});
                auto* const scene = new QRT3DFilterBagRep;
                // The first plane takes the flange away and lies in its shoulders; the second one
                // cuts across everything at z = 0. What stays is the same in both pictures.
                scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}, {{0, 0, 0}, {0, 0, -1}}}).Get());
                scene->AddChild(*part);
                pictures[hasFlange] =
                    Draw(*scene, {std::cos(turn), std::sin(turn), -0.5f}, QRTParallelProjection, mode);
                scene->Destroy();
            }
            const auto isInked = [&](bool hasFlange, int x, int y) {
                const unsigned char* const pixel = &pictures[hasFlange][3 * (y * Size + x)];
                // Both pictures are compared with the background of the first one, taken from its
                // corner.
                return !std::equal(pixel, pixel + 3, &pictures[0][0]);
            };
            const auto isNearStem = [&](int x, int y) {
                constexpr int Near = 2;
                // Looks five by five pixels round the place in the picture without a flange. Lines
                // may be off by a little at the stem itself.
                for (int i = -Near; i <= Near; ++i)
                    for (int k = -Near; k <= Near; ++k)
                        if (isInked(false, x + i, y + k))
                            return true;
                return false;
            };
            int dots = 0;
            // Two pixels at the rim are left out, as many as the search above needs.
            for (int y = 2; y < Size - 2; ++y)
                for (int x = 2; x < Size - 2; ++x)
                    dots += isInked(true, x, y) && !isNearStem(x, y);
            EXPECT_EQ(dots, 0) << "mode " << mode << ", turned by " << turn;
        }
}

/// Else equal parts that touch each other would look like one.
TEST(CutSolids, HaveABorderWhereLinesAreShown)
{
    for (const int lines : {0, int{QRTViewMode::Edges}, int{QRTViewMode::Outlines}})
        for (const bool isPacked : {false, true})
            for (const auto& [isLit, isSmooth] : {std::pair(true, false), {true, true}, {false, false}}) {
                auto* const scene = new QRT3DFilterBagRep;
                scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
                // Each box is 10 wide, so they touch at x = 0, in the middle of the picture, and
                // their cut faces have the same colour.
                for (const float x : {-5.f, 5.f}) {
                    QRT3DRep* const box = isPacked ? Boxes::MakePackedBox() : Boxes::MakeStoredBox();
                    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                    auto* const placed = new QRT3DBagRep;
                    placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, 0)));
                    placed->AddChild(*box);
                    scene->AddChild(*placed);
                }
                const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, lines, isLit, isSmooth);
                // Reads the middle row, counted from its middle.
                const auto getRed = [&](int x) { return pixels[3 * (Size / 2 * Size + Size / 2 + x)]; };
                const int face = getRed(-6);
                EXPECT_GT(face, 100);
                // The joint is darker than three quarters of the face exactly when lines are
                // shown. In plain shading the two faces must pass into each other without any
                // trace.
                EXPECT_EQ(std::min({getRed(-1), getRed(0), getRed(1)}) < 0.75 * face, lines != 0)
                    << isPacked << isLit << isSmooth;
                // On the other side of the joint the face is as bright again, so the dark place is
                // a line and not a shadow.
                EXPECT_GT(getRed(6), 0.9 * face);
                scene->Destroy();
            }
}

/// A text comes before glass, and borders after it.
TEST(CutSolids, KeepTheirBorderAmongGlassAndTexts)
{
    int dark[2] = {};
    for (const bool hasText : {false, true}) {
        QRT3DBagRep *const cut = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, true), *const scene =
                                                                                              new QRT3DBagRep;
        auto* const glass = new QRT3DBagRep;
        // The glass stands 12 to the right of the cut box, and the text beside it, so the left
        // half holds only the cut box.
        glass->SetMatrix(QRT4x4Matrix(QRTMathVectorf(12, 0, 0)));
        glass->SetTransparentMode(1);
        glass->SetColorRGBA(0, 0, 0, 100);
        glass->SetInheritanceMode(QRTInheritance::Alpha);
        QRT3DRep* const box = Boxes::MakePackedBox();
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        glass->AddChild(*box);
        scene->AddChild(*cut);
        scene->AddChild(*glass);
        if (hasText) {
            auto* const text = new QRT3DCustomRep(
                new QRT3DAnnotationTextGP({12, 0, 5}, QRTUnicodeString("Glass"), QRTAnchorBottom, 0, 0),
                Boxes::edgeLook);
            text->SetBoundingElement(QRT3DBoundingSphere({12, 0, 5}, 1, 0));
            scene->AddChild(*text);
        }
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Edges);
        // Counts dark pixels in the left half. The number has to be the same with and without a
        // text, whose drawing comes in between.
        for (int at = 0; at < 3 * Size * Size; at += 3)
            dark[hasText] += at / 3 % Size < Size / 2 && pixels[at] < 60;
        scene->Destroy();
    }
    EXPECT_GT(dark[0], 40);
    EXPECT_EQ(dark[1], dark[0]);
}

/// The plane goes through two edges of a box.
TEST(CutSolids, HaveTheirBorderOverEdgesThatRunAlongIt)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        auto* const scene = new QRT3DFilterBagRep;
        // Leaves the rear part, seen squarely.
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        QRT3DRep* const box = Boxes::MakePackedBox();
        box->SetBoundingElement(QRT3DBoundingSphere({}, 9, 0));
        auto* const placed = new QRT3DBagRep;
        // Shears the box so that y grows by 0.6 for each unit of x. At x = 5 the corner with y =
        // -3 comes to 3 - 3 = 0, and at x = -5 the one with y = 3 does too. Two edges of the box
        // along z therefore lie exactly in the plane.
        placed->SetMatrix(QRT4x4Matrix({1, 0.6f, 0}, {0, 1, 0}, {0, 0, 1}, {}));
        placed->AddChild(*box);
        scene->AddChild(*placed);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, projection, QRTViewMode::Edges);
        scene->Destroy();
        // The middle row crosses the cut face from its left border to its right one.
        const unsigned char* const row = &pixels[3 * Size * (Size / 2)];
        int dark = 0, blue = 0;
        for (const unsigned char* pixel = row; pixel < row + 3 * Size; pixel += 3) {
            dark += std::max({pixel[0], pixel[1], pixel[2]}) < 40;
            blue += pixel[2] > pixel[0] + 60;
        }
        // One dark pixel for each border. Blue ones would be the box's own edges, which lie in the
        // same places and must be covered.
        EXPECT_EQ(dark, 2) << projection;
        EXPECT_EQ(blue, 0) << projection;
    }
}

/// As trees that are made of crossed pictures.
TEST(CutSolids, HaveNoBorderWhereTheirPictureHasClearParts)
{
    const Filter cut = Cut({{{0, 0, 0}, {0, -1, 0}}});
    // With 0 one half of the picture is clear, and the part isn't a solid that should be closed
    // with a border. With 255 the same part gets its border, which shows that lines are drawn at
    // all.
    for (const unsigned char opacity : {255, 0}) { // of one half
        auto* const bag = new QRT3DFilterBagRep;
        bag->AddChild(*Boxes::MakeCutOut({255, opacity}));
        bag->AddFilter(cut.Get());
        const auto draw = [&](int edges) {
            return Draw(*bag, QRTMathDirectionf(0, 1, -1), QRTParallelProjection, QRTViewMode::Materials | edges);
        };
        const Pixels plain = draw(0), lined = draw(QRTViewMode::Edges);
        int different = 0;
        for (std::size_t i = 0; i < plain.size(); i += 3)
            different += !std::equal(&plain[i], &plain[i] + 3, &lined[i]);
        // The difference between the pictures with and without edges is the border itself.
        if (opacity == 255)
            EXPECT_GT(different, Size / 2);
        else
            EXPECT_EQ(different, 0);
        bag->Destroy();
    }
}

/// As a spoke that is cut along its axis, where its walls meet: of less than a pixel its border is all that shows.
TEST(CutSolids, HaveABorderWithoutGapsHoweverThinTheyAre)
{
    int gaps = 0;
    for (int step = 0; step < 10; ++step) {
        auto* const rod = new QRT3DCustomRep;
        // A rod of 19 by 0.12 by 0.12, with neither edges nor borders of its own, so lines come
        // from the cut alone.
        for (int side = 0; side < 6; ++side)
            AddFace(*rod, side, {1.9f, 0.02f, 0.03f}, 0);
        rod->SetBoundingElement(QRT3DBoundingSphere({}, 10, 0));
        auto* const placed = new QRT3DBagRep; // on its edge, and slanted
        const float turn = 0.03f + 0.05f * static_cast<float>(step), c = std::cos(turn), s = std::sin(turn);
        // The second and third columns stand at 45 degrees to the plane. The rod lies on its edge,
        // and the cut along its axis goes through two opposite edges, where its walls meet.
        const float half = std::sqrt(0.5f);
        placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(c, 0, -s), QRTMathVectorf(half * s, half, half * c),
                                       QRTMathVectorf(half * s, -half, half * c), QRTMathVectorf()));
        placed->AddChild(*rod);
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*placed);
        const Pixels pixels = Draw(*scene, {0.3f, 1, -0.2f}, QRTPerspectiveProjection, QRTViewMode::Edges);
        scene->Destroy();
        // Collects each column in which something is drawn; one pixel is enough, so the search
        // stops there.
        std::vector<int> columns;
        for (int x = 0; x < Size; ++x)
            for (int y = 0; y < Size; ++y)
                if (!std::equal(&pixels[0], &pixels[3], &pixels[3 * (y * Size + x)])) {
                    columns.push_back(x);
                    break;
                }
        // Has to hold before the next line, which reads the first and last column.
        ASSERT_GT(columns.size(), Size / 2u);
        // The span from first to last column less the columns that were found: from 10 to 69 with
        // 59 of them filled gives 69 - 10 + 1 - 59 = 1 gap.
        gaps += columns.back() - columns.front() + 1 - static_cast<int>(columns.size());
    }
    EXPECT_EQ(gaps, 0);
}

/// Before a plate, where nothing else shows of such a wire; cut through vertices of its twelve sides, and between them.
TEST(CutSolids, HaveABorderWithoutGapsWhereTheyAreRound)
{
    const QRTGraphicAttributeSet plateLook = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 60, 120, 200);
    // With 0 the plane goes through vertices of the twelve sides. 0.26 is about half the angle of
    // one side, 2 * pi / 12 / 2, so it goes between them.
    for (const float turn : {0.f, 0.26f}) {
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        for (const bool isPlate : {false, true}) {
            QRTSurfacicRep* const body = MakeCylinder(isPlate ? 4 : 12, false);
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
                body->SetGeomFaceAttribut(i, isPlate ? plateLook : Boxes::faceLook);
            body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            // The wire shrinks to four thousandths across, far below a pixel, while the plate
            // stays large.
            const float across = isPlate ? 0.8f : 0.004f, slant = 0.1f;
            const QRTMathVectorf up(-slant, 0, 1), away(0, 1, 0);
            auto* const placed = new QRT3DBagRep;
            // The plate is a flattened cylinder of four sides, laid behind the plane at y = 0.2.
            // The wire's axis is turned along x with a slight rise, and its cross section is
            // turned by `turn`.
            placed->SetMatrix(isPlate ? QRT4x4Matrix(QRTMathVectorf(across, 0, 0), QRTMathVectorf(0, 0, across),
                                                     QRTMathVectorf(0, -0.001f, 0), QRTMathVectorf(0, 0.2f, 0))
                                      : QRT4x4Matrix((up * std::cos(turn) + away * std::sin(turn)) * across,
                                                     (away * std::cos(turn) - up * std::sin(turn)) * across,
                                                     QRTMathVectorf(0.6f, 0, 0.6f * slant), QRTMathVectorf(-6, 0, 0)));
            placed->AddChild(*body);
            scene->AddChild(*placed);
        }
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Edges);
        scene->Destroy();
        int gaps = 0, ofWire = 0;
        for (int x = Size / 4; x < 3 * Size / 4; ++x) {
            bool isGap = true;
            for (int y = Size / 4; y < 3 * Size / 4; ++y) {
                // A column stays a gap unless one of its pixels is nearly without blue. The plate
                // behind has much blue, so only the black border ends it.
                isGap &= pixels[3 * (y * Size + x) + 2] > 10;
                ofWire += IsBox(pixels, x, y);
            }
            gaps += isGap;
        }
        EXPECT_EQ(gaps, 0) << turn;
        // The wire's faces have the usual colour; none may show, since it is narrower than its
        // border.
        EXPECT_EQ(ofWire, 0) << turn << ": between its sides";
    }
}

/// A shaft in a plate whose top lies in the plane of the cut.
TEST(CutSolids, HaveABorderWithoutGapsInTheFaceOfAnother)
{
    const auto countBlack = [](QRTProjectionType projection, float below) {
        auto* const scene = new QRT3DFilterBagRep;
        // Keeps what lies below this height. The plate is half as high as the shaft and ends at
        // Height / 2, so with 0 its top lies in the plane, and with 0.01 it is cut like the shaft.
        scene->AddFilter(Cut({{{0, 0, Height / 2 - below}, {0, 0, -1}}}).Get());
        for (const bool isPlate : {false, true}) {
            QRTSurfacicRep* const body = MakeCylinder(48, false);
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
                body->SetGeomFaceAttribut(i, Boxes::faceLook);
            // Edges are black like the border, so the count holds for both and doesn't depend on
            // which of them covers the other.
            body->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0)); // as the border
            body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            const float width = isPlate ? 1 : 0.7f;
            auto* const placed = new QRT3DBagRep;
            placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(width, 0, 0), QRTMathVectorf(0, width, 0),
                                           QRTMathVectorf(0, 0, isPlate ? 0.5f : 1), QRTMathVectorf()));
            placed->AddChild(*body);
            scene->AddChild(*placed);
        }
        const Pixels pixels = Draw(*scene, {0.3f, 1, -0.7f}, projection, QRTViewMode::Edges);
        scene->Destroy();
        int black = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            black += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 10;
        return black;
    };
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        // Cut a little lower, both solids get cut faces, and this count is the measure. Where the
        // plate's own top lies in the plane instead, as many black pixels are expected, or the
        // border of the shaft has gaps in it.
        const int whole = countBlack(projection, 0.01f);
        EXPECT_GT(whole, 150) << projection;
        EXPECT_NEAR(countBlack(projection, 0), whole, 3) << projection;
    }
}

/// A rod in a block, where the cut runs along a column of their triangles, or close beside it.
TEST(CutSolids, HaveABorderWithoutGapsRoundThinRods)
{
    const auto countBlack = [](float width, float beside) {
        auto* const scene = new QRT3DFilterBagRep;
        // With 0 the plane goes through the axis and along the vertices of both bodies; with 0.01
        // it passes close beside them.
        scene->AddFilter(Cut({{{0, -beside, 0}, {0, 1, 0}}}).Get());
        for (const bool isRod : {false, true}) {
            QRTSurfacicRep* const body = MakeCylinder(24, false);
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
                body->SetGeomFaceAttribut(i, Boxes::faceLook);
            body->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0)); // as the border
            body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            // The rod is a hundredth or a fiftieth of the block's width and as long, so its cut
            // face is little more than two borders.
            const float size = isRod ? width : 1;
            auto* const placed = new QRT3DBagRep;
            placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(size, 0, 0), QRTMathVectorf(0, size, 0),
                                           QRTMathVectorf(0, 0, 1), QRTMathVectorf()));
            placed->AddChild(*body);
            scene->AddChild(*placed);
        }
        const Pixels pixels = Draw(*scene, {-0.5f, 0.7f, -0.4f}, QRTParallelProjection, QRTViewMode::Edges);
        scene->Destroy();
        int black = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            black += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 10;
        return black;
    };
    for (const float width : {0.01f, 0.02f}) {
        const int whole = countBlack(width, 0.01f);
        EXPECT_GT(whole, 250) << width;
        // The border in the exact plane must have as many pixels as beside it. Gaps would make it
        // fall short by more than 3.
        EXPECT_NEAR(countBlack(width, 0), whole, 3) << width;
    }
}

/// What stays of them looks as it does without the cut, and is closed also in the cut face of what holds them.
TEST(CutSolids, LeaveThinRodsAsTheyAre)
{
    // The rod runs from the mirrored end through the origin to the given one.
    const auto addRod = [](QRT3DFilterBagRep& scene, const QRTMathPointf& end, float radius) {
        auto* const rod = new QRT3DCylinderRep(QRTMathPointf(-end.x, -end.y, -end.z), end, radius);
        rod->SetGraphicAttributeSet(Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 80, 250));
        scene.AddChild(*rod);
    };
    for (const float radius : {0.22f, 0.35f}) { // a pixel is 0.25 wide
        auto* const rods = new QRT3DFilterBagRep;
        for (const float height : {-4.f, 1.f, 5.f})
            addRod(*rods, {8, 2, height}, radius);
        const auto draw = [&] { return Draw(*rods, {-0.2f, 1, -0.3f}, QRTParallelProjection); };
        const Pixels whole = draw();
        // At 20 the plane passes beyond the rods and leaves them whole, at 0 it takes their right
        // half.
        for (const float end : {20.f, 0.f}) {
            const Filter cut = Cut({{{end, 0, 0}, {-1, 0, 0}}});
            rods->AddFilter(cut.Get());
            const Pixels left = draw();
            rods->RemoveFilter(cut.Get());
            int others = 0;
            for (int at = 0; at < Size * Size; ++at)
                if (at % Size < (end > 0 ? Size : Size / 2 - 4))
                    others += !std::equal(&left[3 * at], &left[3 * at] + 3, &whole[3 * at]);
            EXPECT_EQ(others, 0) << radius << ", cut at " << end;
        }
        rods->Destroy();

        // The other way round: the rod runs along y through a box that is cut across. Its cut face
        // is as small as a pixel or so, and at least one blue pixel has to be left of it within
        // the box's.
        auto* const held = new QRT3DFilterBagRep;
        held->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        addRod(*held, {0, 8, 0}, radius);
        held->AddChild(*Boxes::MakeBoxByNormals(false));
        const Pixels pixels = Draw(*held, {0, 1, 0}, QRTParallelProjection);
        int blue = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            blue += pixels[at] < 100 && pixels[at + 2] > 200;
        EXPECT_GE(blue, 1) << radius;
        held->Destroy();
    }
}

/// As one sees it through glass, and above the nearer walls of half sections. The cut runs along columns of triangles, or close
/// beside them.
TEST(CutSolids, HaveABorderWhereTheCutTurnsAway)
{
    // Makes the first `count` of two opposite quarters. For side = 1 the line comes along y =
    // beside and turns up at x = beside, for -1 the same is turned by half a turn. With 0 both
    // corners lie on the axis of the cylinder.
    const auto makeSections = [](float beside, int count) {
        std::vector<QRTRef<QRTVisClippingGeom>> sections;
        for (const float side : {1.f, -1.f})
            if (const float place = side * beside, far = side * 20; static_cast<int>(sections.size()) < count)
                sections.push_back(MakeProfile({-far, place, 0, place, place, 0, place, far, 0}, {0, 0, 1}));
        return Cut(sections);
    };
    // Counts black pixels for a cylinder that is cut by sections, or by one plane if there are
    // none. In that case it is of glass and keeps the rear side of the plane, so its cut face
    // turns away and is seen through the wall.
    const auto countBlack = [&](int sections, int mode, float beside) { // none: glass that one plane cuts
        QRTSurfacicRep* const body = MakeCylinder(24, false);
        QRTGraphicAttributeSet look = Boxes::faceLook;
        if (sections == 0) {
            look.SetColorRGBA(200, 120, 40, 100);
            look.SetTransparentMode(1);
        }
        for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
            body->SetGeomFaceAttribut(i, look);
        body->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0)); // as the border
        body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter((sections == 0 ? Cut({{{0, beside, 0}, {0, -1, 0}}}) : makeSections(beside, sections)).Get());
        scene->AddChild(*body);
        const Pixels pixels = Draw(*scene, {0.2f, 0.7f, -0.7f}, QRTParallelProjection, mode);
        scene->Destroy();
        int black = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            black += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 10;
        return black;
    };
    for (const int sections : {0, 1, 2})
        for (const int mode : {int{QRTViewMode::Edges}, QRTViewMode::Edges | QRTViewMode::Outlines}) {
            // The cut beside the vertices is the measure for the one that runs along them.
            const int whole = countBlack(sections, mode, 0.01f);
            EXPECT_GT(whole, 150) << sections << ' ' << mode;
            EXPECT_NEAR(countBlack(sections, mode, 0), whole, 5) << sections << ' ' << mode;
        }
}

/// Black ones would cut selected parts to pieces.
TEST(CutSolids, HaveABorderInTheColourOfTheirEdges)
{
    // inheritance is what the bag lends: a colour for everything reaches lines as well, and the
    // colour of a part only its faces. isBlack tells whether the border stays as it is without any
    // loan.
    const struct
    {
        const char* what;
        int inheritance;
        bool isHighlighted, isBlack;
    } cases[] = {
        {"nothing lent", 0, false, true},
        {"highlighted", 0, true, false},
        {"a colour for all", QRTInheritance::Color, false, false},
        {"the colour of a part", QRTInheritance::ASMColor, false, true},
    };
    for (const auto& [what, inheritance, isHighlighted, isBlack] : cases)
        for (const bool isPacked : {false, true})
            for (const bool isOfGroup : {false, true}) {
                QRT3DBagRep* const scene = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, isPacked);
                // The lender is either the scene, which lies above the filter, or the bag that
                // places the box, which lies below it. The border has to follow in both cases.
                QRTRep* lender = scene;
                for (int below = isOfGroup ? 0 : 2; below > 0;
                     --below) // the filter's bag, and the one that places the box
                    lender = (*lender->GetChildren())[0];
                lender->SetColor(QRTGraphicAttributeSet::DirectColor);
                lender->SetColorRGBA(240, 200, 180, 255);
                lender->SetInheritanceMode(inheritance);
                // With 0 this leaves the highlight off.
                lender->SetHighlightMode(isHighlighted, 0);
                const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Edges);
                int black = 0;
                for (std::size_t at = 0; at < pixels.size(); at += 3)
                    black += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 10;
                // More than 50 black pixels mean a border round the cut face; fewer than that,
                // that it took another colour.
                EXPECT_EQ(black > 50, isBlack) << what << isPacked << isOfGroup << black;
                scene->Destroy();
            }
}

/// Each face has another colour.
QRTSurfacicRep* MakeMotley(int greyOfEdges)
{
    // The blue of the faces goes from 0 to 100 in steps of 20, so they differ, and red above 100
    // tells them from lines. The edges get one grey, and 0 makes them black like the usual border.
    auto* const body = QRTSurfacicRep::CreateRep();
    for (int side = 0; side < 6; ++side) {
        QRT3DFaceGP* const face = MakeFace(side, {1, 1, 1}, 0);
        body->AddGeomFace(
            face, new QRTGraphicAttributeSet(Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 200, 120, 20 * side)));
        body->AddGeomEdge(MakeBorder(face));
    }
    // Comes after the edges were added, and applies to those.
    body->SetGeomEdgesAttribut(Boxes::GetLook(QRTGraphicAttributeSet::LineType, greyOfEdges, greyOfEdges, greyOfEdges));
    body->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    return body;
}

/// Behind the cut face of one plane the walls end beyond the other one, which the eye doesn't see.
TEST(CutSolids, AreClosedByPlanesOfTheViewWithWallsBeyondThem)
{
    // Keeps y > 0 and x < 1, and one looks slanted at both cut faces. Behind one of them walls of
    // the part run on past the other plane.
    const Filter cut = Cut({{{0, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {-1, 0, 0}}});
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddChild(*MakeMotley(0));
        const auto draw = [&](const QRTVisFilter* ofView) {
            return Draw(*scene, {0.8f, 0.4f, -0.3f}, projection, 0, true, false, nullptr, nullptr, ofView);
        };
        // Drawn before the filter is added to the same scene, so the part is cut once in either
        // picture. Both must be equal byte by byte.
        const Pixels byView = draw(cut.Get());
        scene->AddFilter(cut.Get());
        EXPECT_EQ(byView, draw(nullptr)) << projection;
        scene->Destroy();
    }
}

TEST(CutSolids, HaveABorderAsTheirEdgesWithoutFaces)
{
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
    // A grey of 1 rather than 0 marks the part's own edges, yet counts as black below.
    scene->AddChild(*MakeMotley(1));
    const Pixels pixels = Draw(*scene, {0.3f, 1, -0.3f}, QRTParallelProjection, QRTViewMode::HidingFaces);
    scene->Destroy();
    constexpr int Ground = 100;
    int coloured = 0, black = 0;
    for (std::size_t at = 0; at < pixels.size(); at += 3) {
        black += pixels[at] < 10 && pixels[at + 2] < 10;
        // Red without blue would be one of the faces. In a mode that hides them none may show, the
        // cut face included.
        coloured += pixels[at] > Ground && pixels[at + 2] < Ground;
    }
    EXPECT_EQ(coloured, 0);
    EXPECT_GT(black, 100);
}

/// Whatever is lent to another place of the part, which may be drawn before.
TEST(CutSolids, HaveABorderInTheirOwnColour)
{
    // The same body is placed twice, so whatever is stored for it serves both places. Only one is
    // highlighted, and either may be drawn first.
    for (const int selected : {0, 1}) {
        QRTSurfacicRep* const body = MakeMotley(0);
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        auto* const group = new QRT3DBagRep;
        scene->AddChild(*group);
        for (const int i : {0, 1}) {
            // Eight to either side, so the two cut faces fill separate halves of the picture and
            // don't touch.
            auto* const placed = new QRT3DBagRep;
            placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(i ? 8 : -8, 0, 0)));
            placed->SetHighlightMode(i == selected, 0);
            placed->AddChild(*body);
            group->AddChild(*placed);
        }
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Edges);
        scene->Destroy();
        int black[2] = {};
        for (int i = 0; i < Size * Size; ++i)
            black[i % Size >= Size / 2] += std::max({pixels[3 * i], pixels[3 * i + 1], pixels[3 * i + 2]}) < 10;
        EXPECT_EQ(black[selected], 0) << selected;
        EXPECT_GT(black[!selected], 60) << selected << ": all round the cut face";
    }
}

/// Rows of pixels meet it on both sides of the selected one, and the far edge of the left one's side.
TEST(CutSolids, HaveTheWholeBorderOfTheSelectedOneWhereTheyTouch)
{
    for (const float slant : {0.3f, 0.35f, 0.4f})
        for (const int selected : {0, 1}) {
            auto* const scene = new QRT3DFilterBagRep;
            // Turned a little, so one also sees a side of the box beside its cut face.
            scene->AddFilter(Cut({{{0, 0, 0}, {0.2f, 1, 0.1f}}}).Get());
            for (const int i : {0, 1}) {
                QRT3DRep* const box = Boxes::MakePackedBox();
                box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                auto* const placed = new QRT3DBagRep;
                placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(i ? 5 : -5, 0, 0)));
                // The boxes touch at x = 0, where both have a border in the same place. That of
                // the highlighted one has to win over the whole length.
                placed->SetHighlightMode(i == selected, 0);
                placed->AddChild(*box);
                scene->AddChild(*placed);
            }
            const Pixels pixels = Draw(*scene, {slant, 1, -slant}, QRTParallelProjection, QRTViewMode::Edges);
            scene->Destroy();
            for (int y = Size / 2 - 2; y < Size / 2 + 2; ++y) {
                int bright = 0; // unlike the face
                // Only the highlight reaches more than 250 in red; the face stays at 200 or below.
                for (int x = 0; x < Size; ++x)
                    bright += pixels[3 * (y * Size + x)] > 250;
                EXPECT_EQ(bright, selected == 0 ? 3 : 2) << slant << selected << ", row " << y;
            }
        }
}

/// … also the edge in which two cut faces meet.
TEST(CutSolids, HaveABorderThatLightsUpWithAPathToThem)
{
    const Plane front{{0, 0, 0}, {0, 1, 0}}, bottom{{0, 0, 1}, {0, 0, 1}};
    const auto makeBody = [] {
        QRTSurfacicRep* const body = MakeCylinder(12, false);
        for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
            body->SetGeomFaceAttribut(i, Boxes::faceLook);
        body->SetGeomEdgesAttribut(Boxes::edgeLook);
        return body;
    };
    for (const char* const what : {"stored", "packed", "body"})
        for (const auto& planes : {std::vector{front}, std::vector{front, bottom}})
            for (const bool isSmooth : {false, true}) {
                // The first letter chooses the kind of part: s, p or b. Only the body needs the
                // larger sphere.
                QRT3DRep* const part = *what == 's'   ? Boxes::MakeStoredBox()
                                       : *what == 'p' ? Boxes::MakePackedBox()
                                                      : makeBody();
                part->SetBoundingElement(QRT3DBoundingSphere({}, *what == 'b' ? 25 : 7, 0));
                auto* const scene = new QRT3DFilterBagRep;
                scene->AddFilter(Cut(planes).Get());
                scene->AddChild(*part);
                const auto path = QRTMake<QRTRepPath>();
                path->AddRep(*scene);
                path->AddRep(*part);
                // Black pixels without and with a selection. With it the border has to take the
                // highlight's colour entirely, on each kind of part.
                int black[2] = {};
                for (const bool isSelected : {false, true}) {
                    const Pixels pixels = Draw(*scene, {0.3f, 1, -0.6f}, QRTParallelProjection, QRTViewMode::Edges,
                                               true, isSmooth, nullptr, isSelected ? path.Get() : nullptr);
                    for (std::size_t at = 0; at < pixels.size(); at += 3)
                        black[isSelected] += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 20;
                }
                EXPECT_GT(black[0], 20) << what << planes.size() << isSmooth;
                EXPECT_EQ(black[1], 0) << what << planes.size() << isSmooth;
                scene->Destroy();
            }
}

/// … but not with one of its faces that the cut doesn't reach: here of a smaller box, behind the one that is cut.
TEST(CutSolids, KeepTheirBorderWhenAFaceIsSelected)
{
    auto* const body = new QRTSurfacicRep;
    body->SetGraphicAttributeSet(Boxes::faceLook);
    body->SetGeomEdgesAttribut(Boxes::edgeLook);
    // Faces 0 to 5 form the large box about the origin, 6 to 11 the small one. The latter lies
    // from y = 4.1 to 5.9, behind the cut and behind the large box.
    for (const auto& [size, y] : {std::pair(1.f, 0.f), {0.3f, 5.f}})
        for (int side = 0; side < 6; ++side)
            body->AddGeomFace(MakeFace(side, {size, size, size}, y), new QRTGraphicAttributeSet(Boxes::faceLook));
    body->SetBoundingElement(QRT3DBoundingSphere({}, 9, 0));
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
    scene->AddChild(*body);

    // Number 2 of the small box, the side towards the eye. The list takes the address of the
    // number, so it has to live on while the list is in use.
    int front = 6 + 2;
    ::list<int> faces;
    faces.Append(&front);
    const auto path = QRTMake<QRTRepPath>();
    path->AddRep(*scene);
    path->AddRep(*body);
    // The path ends at the body and names just this face of it.
    path->SetSubElementList(faces);
    path->SetPSOFaceZ(1);
    for (const int lines : {int{QRTViewMode::Edges}, int{QRTViewMode::Outlines}}) {
        const auto draw = [&](QRTRepPath* selected) {
            return Draw(*scene, {0.1f, 1, -0.1f}, QRTParallelProjection, lines, true, false, nullptr, selected);
        };
        // The chosen face is hidden behind the large box, and no border belongs to it. If the
        // border lit up for the body as a whole, the pictures would differ.
        EXPECT_TRUE(draw(nullptr) == draw(path.Get())) << lines;
    }
    scene->Destroy();
}

/// … and as thick as their edges, whatever was closed before: here glass with thin ones.
TEST(CutSolids, HaveABorderThatLightsUpWithAFace)
{
    // Counts the bright lines of the left body whose six faces are selected, with edges of the
    // given thickness. The right body isn't selected; its edges are thin, and its opacity decides
    // whether it is drawn with the glass.
    const auto countBright = [](unsigned thickness, int opacity) {
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        QRTSurfacicRep* const bodies[] = {MakeMotley(0), MakeMotley(0)};
        for (const int i : {0, 1}) {
            auto* const placed = new QRT3DBagRep;
            placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(i ? 8 : -8, 0, 0)));
            placed->AddChild(*bodies[i]);
            scene->AddChild(*placed);
        }
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        look.SetThickness(thickness);
        // Only the left body's edges get the thickness.
        bodies[0]->SetGeomEdgesAttribut(look);
        look = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 0, 255, 0);
        look.SetColorRGBA(0, 255, 0, opacity);
        look.SetTransparentMode(opacity < 255);
        for (int side = 0; side < 6; ++side)
            bodies[1]->SetGeomFaceAttribut(side, look);

        ::list<int> faces;
        // Addresses of these numbers go into the list, so they are kept in an array rather than in
        // the loop.
        int numbers[] = {0, 1, 2, 3, 4, 5};
        for (int& number : numbers)
            faces.Append(&number);
        const auto path = QRTMake<QRTRepPath>();
        path->AddRep(*scene);
        // The first child of the scene is the bag that places the left body.
        path->AddRep(*(*scene->GetChildren())[0]);
        path->AddRep(*bodies[0]);
        path->SetSubElementList(faces);
        path->SetPSOFaceZ(1);
        const Pixels pixels =
            Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Edges, true, false, nullptr, path.Get());
        scene->Destroy();
        int bright = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            bright += pixels[at] == 255 && pixels[at + 1] == 128 && pixels[at + 2] == 0;
        return bright;
    };
    const int thin = countBright(1, 255), thick = countBright(4, 255);
    EXPECT_GT(thin, 50);
    // Four times as thick must give more than twice as many pixels. Corners and overlaps keep it
    // from being four times as many.
    EXPECT_GT(thick, 2 * thin);
    // With glass beside it the counts have to be exactly the same, so the thickness of the other
    // part isn't carried over.
    EXPECT_EQ(countBright(1, 100), thin);
    EXPECT_EQ(countBright(4, 100), thick);
}

TEST(CutSolids, HaveNoBorderAroundLettersThatAreSelectedByTheirPath)
{
    auto* const text = new QRT3DCustomRep(new QRT3DAnnotationTextGP({}, "HH", QRTAnchorBase, 0, 0), Boxes::edgeLook);
    text->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    auto* const scene = new QRT3DFilterBagRep;
    scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
    scene->AddChild(*text);
    const auto path = QRTMake<QRTRepPath>();
    path->AddRep(*scene);
    path->AddRep(*text);
    // From here until the text is fetched, messages go into a buffer. Fetching it ends that, so it
    // must happen in the same test.
    testing::internal::CaptureStderr();
    Draw(*scene, {0.3f, 1, -0.6f}, QRTParallelProjection, QRTViewMode::Edges, true, false, nullptr, path.Get());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), ""); // the card says what it can't draw
    scene->Destroy();
}

TEST(CutSolids, HaveABorderAsThickAndDashedAsTheirEdges)
{
    // Counts black pixels of a part whose lines are thick or dashed, either by their own look or
    // by what a bag lends. A box with thin edges stands beside it under the same cut, and its
    // border is part of each count.
    const auto countBlack = [](int thickness, int lineType, int lent, bool isEdited = false, bool isFixed = false) {
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        // When the bag lends the property, the edges keep their usual look, so that the effect can
        // come from the loan alone.
        if (!lent) {
            isFixed ? look.SetFixedThickness(thickness) : look.SetThickness(thickness);
            look.SetLineType(lineType);
        }
        QRT3DRep* part;
        if (isEdited) { // it is drawn by itself
            QRTSurfacicRep* const body = MakeCylinder(12, false);
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
                body->SetGeomFaceAttribut(i, Boxes::faceLook);
            body->SetGeomEdgesAttribut(look);
            body->SetEditMode(1);
            body->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            part = body;
        } else {
            auto* const box = new QRT3DCustomRep;
            for (int side = 0; side < 6; ++side)
                AddSide(*box, side, {1, 1, 1}, 0, look);
            box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
            part = box;
        }
        QRT3DBagRep* const scene = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, true); // others have thin edges
        auto* const group = new QRT3DBagRep;
        // Six above the other one. The boxes are 4 high, so they stand apart.
        group->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 6)));
        group->SetThickness(thickness);
        group->SetLineType(lineType);
        group->SetInheritanceMode(lent);
        group->AddChild(*part);
        (*scene->GetChildren())[0]->AddChild(*group);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Edges);
        scene->Destroy();
        int black = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            black += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 10;
        return black;
    };
    constexpr int Full = 1, Dashed = 2;
    // A count for thin full lines, against which the others are measured. As it holds the border
    // of the other box too, four times the thickness is only asked to give one and a half times as
    // many pixels.
    const int thin = countBlack(1, Full, 0);
    EXPECT_GT(thin, 50);
    for (const bool isLent : {false, true}) {
        EXPECT_GT(countBlack(4, Full, isLent ? QRTInheritance::LineWidth : 0), 1.5 * thin) << isLent;
        EXPECT_LT(countBlack(1, Dashed, isLent ? QRTInheritance::LineType : 0), 0.9 * thin) << isLent;
    }
    EXPECT_GT(countBlack(4, Full, 0, false, true), 1.5 * thin);
    EXPECT_GT(countBlack(8, Full, 0), 3 * thin) << "thick ones don't fade where they crowd";
    // The edited body has another shape and therefore needs a measure of its own.
    const int thinOfEdited = countBlack(1, Full, 0, true);
    EXPECT_GT(countBlack(4, Full, 0, true), 1.5 * thinOfEdited);
    EXPECT_LT(countBlack(1, Dashed, 0, true), 0.9 * thinOfEdited);
}

/// … also where it rises steeply, and the edge in which two cut faces meet.
TEST(CutSolids, HaveEdgesAsThickAndDashedAsTheirOthers)
{
    const auto draw = [](const QRTGraphicAttributeSet& look, const Filter& cut, const QRTMathDirectionf& sight) {
        auto* const box = new QRT3DCustomRep;
        for (int side = 0; side < 6; ++side)
            AddSide(*box, side, {1, 1, 1}, 0, look);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(cut.Get());
        scene->AddChild(*box);
        const Pixels pixels = Draw(*scene, sight, QRTParallelProjection, QRTViewMode::Edges);
        scene->Destroy();
        return pixels;
    };
    // Two planes keep y > 0 and z < 0, and one looks from the front and above at the edge along x
    // in which their faces meet.
    const auto countBlack = [&draw](int thickness, int lineType) { // where the edge alone is seen
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        look.SetThickness(thickness);
        look.SetLineType(lineType);
        const Pixels pixels = draw(look, Cut({{{0, 0, 0}, {0, 1, 0}}, {{0, 0, 0}, {0, 0, -1}}}), {0, 1, -1});
        int black = 0;
        // A field of 9 rows by 40 columns about the middle holds this edge and no other, which
        // tells its own thickness.
        for (int y = Size / 2 - 4; y <= Size / 2 + 4; ++y)
            for (int x = Size / 4; x < 3 * Size / 4; ++x)
                black += pixels[3 * (y * Size + x)] < 50;
        return black;
    };
    constexpr int Full = 1, Dashed = 2;
    const int thin = countBlack(1, Full);
    // A line that is one pixel thick must fill more than 35 of the 40 columns.
    EXPECT_GT(thin, Size / 2 - 5);
    EXPECT_GT(countBlack(4, Full), 1.5 * thin);
    EXPECT_LT(countBlack(1, Dashed), 0.9 * thin);

    for (const int thickness : {1, 2, 3, 6}) {
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        look.SetFixedThickness(thickness);
        // Nearly along the cut face, so it appears narrow and its borders run steeply in the
        // picture.
        const Pixels pixels = draw(look, Cut({{{0, 0, 0}, {0, 1, 0}}}), {1, 0.2f, 0});
        int black = 0;
        for (int x = 0; x < Size; ++x) // two borders of the cut face, and an edge beside it
            black += pixels[3 * (Size / 2 * Size + x)] < 50;
        // With a fixed thickness in pixels the three lines have to add up exactly, such as 9
        // pixels for a thickness of 3.
        EXPECT_EQ(black, 3 * thickness);
    }
}

/// Also without edges: then their outlines tell it, where these are shown.
TEST(CutSolids, HaveABorderAsThickAsBeforeWhenOtherLinesCome)
{
    // Counts black pixels of a cut cylinder, either as a body or as a rep made from it, with or
    // without edges of thickness 2. thicknessOfOther adds another line to the scene; 0 means none.
    const auto countBlack = [](bool isRefinable, bool hasEdges, int lines, int thicknessOfOther) {
        QRTSurfacicRep* const body = MakeCylinder(12, false, false, hasEdges);
        for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
            body->SetGeomFaceAttribut(i, Boxes::faceLook);
        QRTGraphicAttributeSet look = Boxes::edgeLook;
        look.SetThickness(2);
        if (hasEdges)
            body->SetGeomEdgesAttribut(look);
        // The refinable rep is made from the body, which remains separate. Otherwise the body
        // itself is the part.
        auto* const part = isRefinable ? static_cast<QRT3DRep*>(QRTMakeUVRep(*body)) : body;
        part->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*part);
        if (thicknessOfOther > 0) {
            // Lies where the cut face covers it, so none of its own pixels are counted. Only its
            // effect on how lines are drawn could change the number.
            constexpr float points[] = {0, 5, 5, 0, 5, 15}; // behind the cut face
            look.SetThickness(thicknessOfOther);
            auto* const other = new QRT3DCustomRep(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), look);
            other->SetBoundingElement(QRT3DBoundingSphere({0, 5, 10}, 5, 0));
            scene->AddChild(*other);
        }
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, lines);
        scene->Destroy();
        // The body isn't in the scene in this case and has to be destroyed by itself; otherwise it
        // went with the scene.
        if (isRefinable)
            body->Destroy();
        int black = 0;
        for (std::size_t at = 0; at < pixels.size(); at += 3)
            black += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 10;
        return black;
    };
    for (const bool isRefinable : {false, true})
        for (const bool hasEdges : {false, true})
            for (const int lines : {int{QRTViewMode::Edges}, int{QRTViewMode::Outlines}}) {
                // Without another line. Thinner and thicker ones may change it by a tenth at most.
                const int alone = countBlack(isRefinable, hasEdges, lines, 0);
                EXPECT_GT(alone, 50);
                for (const int other : {1, 4})
                    EXPECT_NEAR(countBlack(isRefinable, hasEdges, lines, other), alone, 0.1 * alone)
                        << isRefinable << hasEdges << lines << other;
            }
}

/// As those that one looks through at others.
TEST(CutSolids, HaveNoBorderWhereTheirOwnModeHasNoLines)
{
    constexpr auto Edges = QRTViewMode::Edges;
    const std::vector<Plane> planes = {{{0, 0, 0}, {0, 1, 0}}, {{0, 0, 0}, {0, 0, -1}}};
    for (const std::size_t count : {1, 2})
        for (const bool isPacked : {false, true}) {
            auto* const scene = new QRT3DFilterBagRep;
            // Uses the first plane alone, or both, which adds an edge between two cut faces.
            scene->AddFilter(Cut(std::vector<Plane>(planes.begin(), planes.begin() + count)).Get());
            for (const float x : {-6.f, 6.f}) {
                QRT3DRep* const box = isPacked ? Boxes::MakePackedBox() : Boxes::MakeStoredBox();
                box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                auto* const placed = new QRT3DBagRep;
                placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, 0)));
                placed->AddChild(*box);
                // The right one is shaded by its own mode, without lines. The left one is left
                // with the mode of the view.
                placed->SetViewMode(x > 0 ? QRTViewMode::Shading : 0, 1, 0);
                scene->AddChild(*placed);
            }
            const QRTMathDirectionf sight(0, 1, -0.6f);
            const Pixels lines = Draw(*scene, sight, QRTParallelProjection, Edges),
                         faces = Draw(*scene, sight, QRTParallelProjection);
            int differences[2] = {};
            for (int at = 0; at < Size * Size; ++at)
                differences[at % Size > Size / 2] += !std::equal(&lines[3 * at], &lines[3 * at + 3], &faces[3 * at]);
            EXPECT_GT(differences[0], 50) << count << isPacked;
            EXPECT_EQ(differences[1], 0) << count << isPacked;
            scene->Destroy();
        }
}

/// As in a view that shows lines everywhere.
TEST(CutSolids, HaveABorderWhereOnlyTheirOwnModeHasLines)
{
    constexpr auto Edges = QRTViewMode::Edges;
    for (const bool isPacked : {false, true}) {
        QRT3DBagRep* const scene = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, isPacked);
        const QRTMathDirectionf sight(0, 1, -0.6f);
        // Made while the box still follows the view, which shows edges here. The next picture has
        // them in the box's own mode only, and has to be the same.
        const Pixels expected = Draw(*scene, sight, QRTParallelProjection, Edges);
        (*(*scene->GetChildren())[0]->GetChildren())[0]->SetViewMode(QRTViewMode::Shading | Edges, 1, 0);
        EXPECT_TRUE(Draw(*scene, sight, QRTParallelProjection) == expected) << isPacked;
        scene->Destroy();
    }
}

/// As their other faces, which only hide what lies behind them.
TEST(CutSolids, LeaveThePaperWhereTheirOwnModeHidesFaces)
{
    for (const bool isPacked : {false, true}) {
        QRT3DBagRep* const scene = MakeScene({Cut({{{0, 0, 0}, {0, 1, 0}}})}, false, isPacked);
        (*(*scene->GetChildren())[0]->GetChildren())[0]->SetViewMode(QRTViewMode::HidingFaces, 1, 0);
        // The view shows shaded faces and outlines, while the box hides its faces.
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Outlines);
        const unsigned char *const paper = &pixels[0], *const middle = &pixels[3 * (Size / 2 * Size + Size / 2)];
        // The middle of the cut face has to show the same as the corner of the picture, where
        // there is nothing.
        EXPECT_TRUE(std::equal(paper, paper + 3, middle)) << isPacked;
        scene->Destroy();
    }
}

/// As dimensions do.
TEST(CutSolids, ShowLinesThatLieOnTheirFaces)
{
    // Two ways to cut away y < 0. The points of the section run from x = 50 to -50, which is the
    // order that removes this side.
    const Filter plane = Cut({{{0, 0, 0}, {0, 1, 0}}}),
                 section = Cut({MakeProfile({50, 0, 0, -50, 0, 0}, QRTMathDirectionf(0, 0, 1))});
    const struct
    {
        const char* what;
        const Filter& filter;
        QRTProjectionType projection;
        float slant;
        bool isSmooth;
        // Cases that don't name it have lines of one pixel.
        unsigned thickness = 1;
    } cases[] = {
        {"parallel", plane, QRTParallelProjection, 0, false},
        {"in perspective", plane, QRTPerspectiveProjection, 0, false},
        {"smooth", plane, QRTParallelProjection, 0, true},
        {"nearly squarely", plane, QRTPerspectiveProjection, 0.002f, false},
        {"a section", section, QRTParallelProjection, 0, false},
        {"thick", plane, QRTParallelProjection, 0, false, 4},
        {"thick, in perspective", plane, QRTPerspectiveProjection, 0, false, 4},
    };
    for (const auto& [what, filter, projection, slant, isSmooth, thickness] : cases) {
        QRT3DBagRep* const scene = MakeScene({filter}, false, false);
        // Lies exactly in the plane of the cut and ends one unit beyond the box at either side. It
        // is added beside the filter and isn't cut itself.
        constexpr float Ends[] = {-6, 0, 0, 6, 0, 0};
        auto* const line = new QRT3DCustomRep;
        QRTGraphicAttributeSet look = Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 250, 0);
        look.SetThickness(thickness);
        line->AddGP(new QRT3DLineGP(Ends, 2, 1, QRT3DLineGP::Segments), look);
        line->SetBoundingElement(QRT3DBoundingSphere({}, 6, 0));
        scene->AddChild(*line);
        const Pixels pixels = Draw(*scene, {0, 1, slant}, projection, QRTViewMode::Edges, true, isSmooth);
        scene->Destroy();
        int shown = 0;
        // Twenty columns about the middle. In each the line may lie up to two rows off, but it has
        // to show, so a dashed line fails.
        for (int x = Size / 2 - 10; x < Size / 2 + 10; ++x) {
            bool isShown = false;
            for (int y = Size / 2 - 2; y <= Size / 2 + 2; ++y)
                isShown |= pixels[3 * (y * Size + x) + 1] > pixels[3 * (y * Size + x)];
            shown += isShown;
        }
        EXPECT_EQ(shown, 20) << what;
    }
}

/// Where the cut face is seen from its edge, the line lies on the border of the face beside it.
TEST(CutSolids, HaveTheirBorderAlsoSquarelyFromTheSide)
{
    for (const int lines : {int{QRTViewMode::Edges}, QRTViewMode::Edges | QRTViewMode::Outlines})
        for (int step = 0; step < 10; ++step) { // over the pixels
            auto* const scene = new QRT3DBagRep;
            auto* const section = new QRT3DFilterBagRep;
            // The plane is moved by 0.037 a step, so its edge meets the pixels in ten different
            // ways. One looks along it, towards -x, and sees the cut face as a line.
            section->AddFilter(Cut({{{0, 0.037f * static_cast<float>(step), 0}, {0, 1, 0}}}).Get());
            auto* const behind = new QRT3DBagRep;
            // Three times as large and 30 behind, so that on both sides of the line a face of the
            // same colour is seen, and a dark pixel can only be the border.
            behind->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3, 0, 0), QRTMathVectorf(0, 3, 0), QRTMathVectorf(0, 0, 3),
                                           QRTMathVectorf(-30, 0, 0)));
            for (QRT3DBagRep* const bag : {static_cast<QRT3DBagRep*>(section), behind}) {
                QRT3DRep* const box = Boxes::MakeStoredBox();
                box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                bag->AddChild(*box);
                scene->AddChild(*bag);
            }
            const Pixels pixels = Draw(*scene, {-1, 0, 0}, QRTParallelProjection, lines);
            const auto getRed = [&](int x) { return pixels[3 * (Size / 2 * Size + Size / 2 + x)]; };
            int darkest = 255;
            // Searches six pixels about the middle, as the place moves with the step.
            for (int x = -2; x <= 3; ++x)
                darkest = std::min<int>(darkest, getRed(x));
            EXPECT_GT(getRed(-3), 100);
            // Half as bright as the face beside it at most. The check before this makes sure that
            // there is a face.
            EXPECT_LT(darkest, 0.5 * getRed(-3)) << lines << ' ' << step;
            scene->Destroy();
        }
}

/// Outlines lie half a pixel beside round faces, and the border would be dashed.
TEST(CutSolids, HaveAnEvenBorderWhereItIsTheirOutline)
{
    const QRTGraphicAttributeSet lineLook =
        Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0); // of outlines too
    // Steep or slight tilt of the axis, with the plane through it or a thousandth beside it.
    for (const auto& [slant, place] :
         {std::pair{0.04f, 0.f}, {0.3f, 0.f}, {0.04f, -0.001f}}) // of the cut beside its axis
        for (const float side : {1.f, -1.f}) {                   // from which one sees it
            QRTSurfacicRep* const cylinder = MakeCylinder(72, false);
            for (int i = 0; i < cylinder->GeomNumberOfFaces(); ++i)
                cylinder->SetGeomFaceAttribut(i, Boxes::faceLook);
            cylinder->SetGeomEdgesAttribut(lineLook);
            cylinder->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            auto* const placed = new QRT3DBagRep;
            // Tilts the cylinder in the x-z plane, so its sides cross the rows of pixels slowly
            // and a line that jumps between two places would appear dashed.
            placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 0, slant), QRTMathVectorf(0, 1, 0),
                                           QRTMathVectorf(-slant, 0, 1), QRTMathVectorf(0, 0, 0)));
            placed->AddChild(*cylinder);
            auto* const scene = new QRT3DFilterBagRep;
            scene->AddFilter(Cut({{{0, place, 0}, {0, 1, 0}}}).Get());
            scene->AddChild(*placed);
            const auto countBlack = [&](int lines) {
                // From one side the cut face is seen, from the other the round wall, and the
                // border falls together with its outline.
                const Pixels pixels = Draw(*scene, {0, side, 0}, QRTParallelProjection, lines);
                int black = 0;
                for (std::size_t at = 0; at < pixels.size(); at += 3)
                    black += std::max({pixels[at], pixels[at + 1], pixels[at + 2]}) < 10;
                return black;
            };
            // The border alone is the measure. With outlines the count may change by a twentieth,
            // so they neither double the line nor tear it.
            const int ofBorder = countBlack(QRTViewMode::Edges);
            EXPECT_GT(ofBorder, Size / 2);
            EXPECT_NEAR(countBlack(QRTViewMode::Edges | QRTViewMode::Outlines), ofBorder, ofBorder / 20)
                << slant << ' ' << place << ' ' << side;
            scene->Destroy();
        }
}

/// Where the cut runs along a column of their triangles.
TEST(CutSolids, HideTheOutlinesOfThoseBelow)
{
    for (const int thickness : {1, 3})
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
            QRTSurfacicRep* const below = MakeCylinder(24, false);
            for (int i = 0; i < below->GeomNumberOfFaces(); ++i)
                below->SetGeomFaceAttribut(i, Boxes::faceLook);
            QRTGraphicAttributeSet lineLook = Boxes::edgeLook;
            lineLook.SetThickness(thickness);
            below->SetGeomEdgesAttribut(lineLook);
            below->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            // A green box, which can be told from the cylinder below it.
            auto* const top = static_cast<QRT3DCustomRep*>(Boxes::MakeBoxByNormals(false));
            for (int i = 0; i < 6; ++i)
                top->SetAttribut(i, Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 40, 200, 80));
            top->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
            auto* const placed = new QRT3DBagRep;
            // Puts the box's middle over the side of the cylinder, so the outline of the cylinder
            // runs through it behind the green cut face.
            placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(Radius, 0, Height / 2)));
            placed->AddChild(*top);
            auto* const scene = new QRT3DFilterBagRep;
            scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
            scene->AddChild(*below);
            scene->AddChild(*placed);
            const Pixels pixels = Draw(*scene, {0, 1, 0}, projection, QRTViewMode::Outlines);
            scene->Destroy();
            int left = Size, right = 0, bottom = Size, upper = 0, count = 0;
            for (int i = 0; i < Size * Size; ++i) {
                const unsigned char* const pixel = &pixels[3 * i];
                // Takes only pixels in which green is the highest channel.
                if (pixel[1] <= std::max(pixel[0], pixel[2]))
                    continue;
                left = std::min(left, i % Size);
                right = std::max(right, i % Size);
                bottom = std::min(bottom, i / Size);
                upper = std::max(upper, i / Size);
                ++count;
            }
            EXPECT_GT(count, 100) << thickness << projection;
            // The green face is a rectangle, seen squarely. If its pixels fill the rectangle
            // between their outermost ones, no line crosses it.
            const int ofEnds = thickness > 1 ? 6 : 0; // where the border below begins
            EXPECT_GE(count, (right - left + 1) * (upper - bottom + 1) - ofEnds) << thickness << projection;
        }
}

/// Nothing of the background shows between both, in whatever way the border runs.
TEST(CutSolids, TouchTheirBorderWhereItIsTheirOutline)
{
    // Different turns of the axis let the border run across the pixels at different angles.
    for (const float turn : {0.3f, 0.5f, 0.7f, 0.9f, 1.1f}) {
        QRTSurfacicRep* const cylinder = MakeCylinder(72, false);
        for (int i = 0; i < cylinder->GeomNumberOfFaces(); ++i)
            cylinder->SetGeomFaceAttribut(i, Boxes::faceLook);
        cylinder->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
        const float c = std::cos(turn), s = std::sin(turn);
        auto* const placed = new QRT3DBagRep;
        placed->SetMatrix(
            QRT4x4Matrix(QRTMathVectorf(c, 0, -s), QRTMathVectorf(0, 1, 0), QRTMathVectorf(s, 0, c), QRTMathVectorf()));
        placed->AddChild(*cylinder);
        auto* const scene = new QRT3DFilterBagRep;
        // The plane passes half a unit before the axis, so more than half of the cylinder stays
        // and its outline lies near the border.
        scene->AddFilter(Cut({{{0, -0.5f, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*placed);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTParallelProjection, QRTViewMode::Edges);
        scene->Destroy();
        const auto isEmpty = [&](int at) { return std::equal(&pixels[0], &pixels[3], &pixels[3 * at]); };
        int faces = 0, gaps = 0;
        for (int y = 1; y < Size - 1; ++y)
            for (int x = 1; x < Size - 1; ++x) {
                const int at = y * Size + x;
                faces += IsBox(pixels, x, y);
                // A pixel of the face with an empty one above, below or beside it means that the
                // border isn't between them.
                gaps += IsBox(pixels, x, y) &&
                        (isEmpty(at - 1) || isEmpty(at + 1) || isEmpty(at - Size) || isEmpty(at + Size));
            }
        EXPECT_GT(faces, 500) << turn;
        EXPECT_EQ(gaps, 0) << turn;
    }
}

/// Where it falls together with the outline it lies half a pixel beside its true place.
TEST(CutSolids, HaveABorderWithoutStepsAlongBends)
{
    // A ring of 72 by 16 squares. The picture is 400 wide instead of 80, as deviations of less
    // than a pixel are measured.
    constexpr int Rows = 72, Columns = 16, Width = 400;
    constexpr float Ring = 30, Tube = 8, Turn = 2 * std::numbers::pi_v<float>;
    struct Case
    {
        const char* what;
        float rounding, tilt; // of corners in the plane of the cut; of the view
    } cases[] = {{"with corners that lie in the plane but for rounding", 0.002f, 0}, {"from a little aside", 0, 0.35f}};
    for (const auto& [what, rounding, tilt] : cases) {
        std::vector<float> points, normals;
        std::vector<int> triangles;
        for (int row = 0; row < Rows; ++row)
            for (int column = 0; column < Columns; ++column) {
                // For the slanted view the points are moved by half a column, so none of them lies
                // in the plane of the cut and the plane passes through the middle of the outer
                // squares.
                const float along = Turn * row / Rows, around = Turn * (column + (tilt > 0 ? 0.5f : 0)) / Columns;
                // `off` lifts six rows of points, leaves the next six and so on, which gives
                // twelve stretches that lie in the plane exactly or a hair above it.
                const float x = std::cos(around), z = std::sin(around), off = row / 6 % 2 ? rounding : 0;
                points.insert(points.end(), {(Ring + Tube * x) * std::cos(along), (Ring + Tube * x) * std::sin(along),
                                             Tube * z + off});
                normals.insert(normals.end(), {x * std::cos(along), x * std::sin(along), z});
                // Row and column both wrap round, so the ring is closed either way.
                const int next = (row + 1) % Rows * Columns, beside = (column + 1) % Columns;
                const int a = 3 * (row * Columns + column), b = 3 * (next + column), c = 3 * (next + beside),
                          d = 3 * (row * Columns + beside);
                triangles.insert(triangles.end(), {a, b, c, a, c, d});
            }
        const int floats = static_cast<int>(points.size());
        auto* const ring = new QRT3DCustomRep;
        ring->AddGP(new QRT3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(), 2 * Rows * Columns,
                                    nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                    QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals),
                    Boxes::faceLook);
        ring->SetBoundingElement(QRT3DBoundingSphere({}, Ring + Tube, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 0, -1}}}).Get());
        scene->AddChild(*ring);

        // View and support are set up here rather than by Draw, because the picture is larger and
        // the view is needed afterwards to find the places that pixels show.
        const auto image = QRTMake<QRTPixelImage>(Width, Width, QRTPixelsRGB);
        QRT3DViewpoint view;
        view.AddRef();
        view.SetMain3DViewpoint(1);
        view.AddRep(scene);
        view.SetProjectionType(QRTParallelProjection);
        const QRTMathDirectionf sight(tilt, 0, -1);
        view.Set(QRTMathPointf() - sight * 60.f, sight, QRTMathDirectionf(0, 1, 0));
        view.Reframe(Width, Width, 4, 1);
        QRTSupport like(Width, Width, nullptr);
        like.AddViewpoint(&view, 1);
        const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        support->SetViewMode(QRTViewMode::AnyForm, 0);
        support->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
        support->Draw();

        // Where the outer border truly lies. With points in the plane that is 30 + 8 = 38; moved
        // by half a column the flat squares are crossed in their middle, at 30 + 8 * cos(11.25
        // degrees) = 37.85.
        const float radius = Ring + Tube * (tilt > 0 ? std::cos(Turn / Columns / 2) : 1);
        QRTMathPoint2Df middle, beside;
        view.ComputePixelFromModel({}, middle, Width, Width, 4, 1);
        view.ComputePixelFromModel({0, 1, 0}, beside, Width, Width, 4, 1);
        // Pixels for one unit, measured along y, which the tilt of the view doesn't shorten.
        const float scale = std::abs(beside.y - middle.y);
        // Offsets of border pixels, sorted by direction into 24 parts of the ring.
        std::vector<float> offsets[Rows / 3];
        const unsigned char* const pixels = image->GetPixelsToRead();
        for (int y = 0; y < Width; ++y)
            for (int x = 0; x < Width; ++x) {
                const unsigned char* const pixel = pixels + 3 * (y * Width + x);
                QRTMathPointf first, last;
                // Two points on the line of sight through the middle of the pixel. The next line
                // finds where it meets z = 0: from 30 to -30 that is half the way.
                view.ComputeModelFromPixel(x + 0.5f, y + 0.5f, first, last, Width, Width, 4, 1);
                const QRTMathPointf place = first + (last - first) * (first.z / (first.z - last.z));
                // How far the place lies outside the true border, in pixels; negative means
                // inside. `part` runs from 0 to 1 round the ring.
                const float offset = scale * (std::hypot(place.x, place.y) - radius),
                            part = std::atan2(place.y, place.x) / Turn + 0.5f;
                // Black pixels within two of the border belong to it; the inner border of the ring
                // is farther away. The remainder keeps a `part` of exactly 1 within the array.
                if (std::max({pixel[0], pixel[1], pixel[2]}) < 10 && std::abs(offset) < 2)
                    offsets[static_cast<int>(part * std::size(offsets)) % std::size(offsets)].push_back(offset);
            }
        // Mean offset for one part of the ring, counted round, so the last is compared with the
        // first.
        const auto getMean = [&](std::size_t part) {
            const std::vector<float>& all = offsets[part % std::size(offsets)];
            return std::accumulate(all.begin(), all.end(), 0.f) / static_cast<float>(all.size());
        };
        // An even shift of the whole border doesn't matter here. What counts is the largest jump
        // between neighbouring parts, as from a border that lies half a pixel aside in some
        // stretches.
        float greatestStep = 0;
        for (std::size_t part = 0; part < std::size(offsets); ++part)
            greatestStep = std::max(greatestStep, std::abs(getMean(part) - getMean(part + 1)));
        EXPECT_LT(greatestStep, 0.35f) << what;
        view.RemoveRep(scene);
        scene->Destroy();
    }
}

/// There the cut runs between triangles, and goes through none of its end.
TEST(CutSolids, HaveTheirBorderAlsoThroughTheirAxisFromTheEnd)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (int step = 0; step < 6; ++step) { // over the pixels
            QRTSurfacicRep* const cylinder = MakeCylinder(12, false);
            for (int i = 0; i < cylinder->GeomNumberOfFaces(); ++i)
                cylinder->SetGeomFaceAttribut(i, Boxes::faceLook);
            cylinder->SetBoundingElement(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
            auto* const section = new QRT3DFilterBagRep;
            // The plane goes through the axis, and one looks along that axis at the end of the
            // cylinder.
            section->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
            section->AddChild(*cylinder);
            QRT3DRep* const box = Boxes::MakeStoredBox();
            box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
            auto* const behind = new QRT3DBagRep;
            // A box behind, three times as large. It moves by 0.2 a step while the cylinder stays,
            // and gives the side that was cut away a face of the same colour.
            behind->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3, 0, 0), QRTMathVectorf(0, 3, 0), QRTMathVectorf(0, 0, 3),
                                           QRTMathVectorf(0, 0.2f * static_cast<float>(step), -30)));
            behind->AddChild(*box);
            auto* const scene = new QRT3DBagRep;
            scene->AddChild(*section);
            scene->AddChild(*behind);
            const Pixels pixels = Draw(*scene, {0, 0, -1}, projection, QRTViewMode::Edges);
            scene->Destroy();
            const auto getRed = [&](int x, int y) { return pixels[3 * ((Size / 2 + y) * Size + Size / 2 + x)]; };
            int gaps = 0;
            // For twenty columns the darkest of six pixels across the line must be less than half
            // as bright as a place five rows aside. A column without one is a gap.
            for (int x = -Size / 8; x < Size / 8; ++x) {
                int darkest = 255;
                for (int y = -3; y <= 2; ++y)
                    darkest = std::min<int>(darkest, getRed(x, y));
                gaps += darkest > 0.5 * getRed(x, 5);
            }
            EXPECT_EQ(gaps, 0) << projection << ' ' << step;
        }
}

/// What stands below a part, and touches it, has walls that end where the part does.
TEST(CutSolids, HideWhatTouchesThemFromBehind)
{
    // Keeps x < 3, so the box is cut at one side.
    QRT3DBagRep* const scene = MakeScene({Cut({{{3, 0, 0}, {-1, 0, 0}}})}, false, false);
    QRT3DRep* const filtered = static_cast<QRT3DRep*>((*scene->GetChildren())[0]);
    auto* const below = new QRT3DBagRep;
    // Half as wide and deep, and moved down by 4. It reaches from z = -6 to -2 and touches the
    // underside of the first box.
    below->SetMatrix(QRT4x4Matrix({0.5f, 0, 0}, {0, 0.5f, 0}, {0, 0, 1}, {0, 0, -4}));
    below->SetColor(QRTGraphicAttributeSet::DirectColor);
    below->SetColorRGBA(40, 120, 200, 255);
    below->SetInheritanceMode(QRTInheritance::Color);
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    below->AddChild(*box);
    // Below the same filter, so the cut applies to both.
    filtered->AddChild(*below);
    const Pixels pixels = Draw(*scene, {-0.83f, -0.54f, -0.1f}, QRTPerspectiveProjection, QRTViewMode::Edges);
    int boxPixels = 0;
    for (int x = 0; x < Size; ++x) {
        // Goes through a column and counts changes from one part to the other. One is normal,
        // where the lower box ends and the upper one begins; a second means that some of the
        // hidden walls show through.
        int changes = 0; // from one part to the other, up a column
        for (int y = 0, last = 0; y < Size; ++y) {
            const unsigned char* const pixel = &pixels[3 * (y * Size + x)];
            // 1 is the usual colour, 2 the bluish one of the lower box, with green more than half
            // of blue, and 0 lines and background. The condition on green keeps blue edges out.
            const int part = IsBox(pixels, x, y) ? 1 : pixel[2] > pixel[0] + 20 && 2 * pixel[1] > pixel[2] ? 2 : 0;
            changes += part && last && part != last;
            // Lines between the parts leave `last` as it was, so they neither count nor hide a
            // change.
            last = part ? part : last;
            boxPixels += part == 1;
        }
        EXPECT_LE(changes, 1) << x;
    }
    EXPECT_GT(boxPixels, 200);
    scene->Destroy();
}

/// That of most of its surface, wherever its faces of other colours lie, and in whatever order they come.
TEST(CutSolids, ShowOneColourEach)
{
    constexpr int FaceCount = 6;
    // Red stays below green in each of them, so IsBox is false for all six.
    const auto getLook = [](int i) { // none like the box
        return Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 10 * i, 80, 200);
    };
    // Read by makeBox through its reference; the last loop turns it on to repeat the single faces
    // with another kind of box.
    bool isRefinable = false;
    const auto makeBox = [&](const std::vector<int>& others, bool areAlike) -> QRT3DRep* {
        if (isRefinable)
            return MakeRefinableBox({1, 1, 1}, [&](int i) {
                return std::ranges::count(others, i) ? getLook(areAlike ? 0 : i) : Boxes::faceLook;
            });
        auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
        for (const int i : others)
            box->SetAttribut(i, getLook(areAlike ? 0 : i));
        return box;
    };
    // Tells whether the middle of the cut face has the usual colour. `others` are the sides with
    // another look, the same for all of them or one for each. The box hangs in a bag of its own or
    // directly below the filter.
    const auto draw = [&](const std::vector<int>& others, bool areAlike, bool isPlaced, bool isSmooth) {
        QRT3DRep* const box = makeBox(others, areAlike);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        auto* const bag = new QRT3DBagRep;
        (isPlaced ? bag : scene)->AddChild(*box);
        scene->AddChild(*bag);
        const bool isBox =
            IsBox(Draw(*scene, {0, 1, 0}, QRTPerspectiveProjection, 0, true, isSmooth), Size / 2, Size / 2);
        scene->Destroy();
        return isBox;
    };
    for (const bool isPlaced : {false, true})
        for (const bool isSmooth : {false, true}) {
            for (int i = 0; i < FaceCount; ++i)
                EXPECT_TRUE(draw({i}, true, isPlaced, isSmooth)) << i << isPlaced << isSmooth;
            // Four sides of four different colours against two of the usual one: no other colour
            // has as much of the surface.
            EXPECT_TRUE(draw({2, 3, 4, 5}, false, isPlaced, isSmooth)) << "five colours " << isPlaced << isSmooth;
            // The same sides in one colour have 2 * 40 + 2 * 24 = 128 of the box's 248, more than
            // the 2 * 60 = 120 of the top and bottom, so the cut face takes that colour.
            EXPECT_FALSE(draw({2, 3, 4, 5}, true, isPlaced, isSmooth)) << "most of it " << isPlaced << isSmooth;
        }
    isRefinable = true;
    for (int i = 0; i < FaceCount; ++i)
        EXPECT_TRUE(draw({i}, true, false, false)) << "refinable " << i;
}

/// Where most of their surface has it, whatever order the faces come in.
TEST(CutSolids, ShowTheMeanOfThePictureOnTheirFaces)
{
    using Colour = std::array<int, 3>;
    const struct
    {
        const char* what;
        QRTTextureFunction function;
        QRTMappingFunction mapping;
        int first, end; ///< faces that have coordinates
        // The expected colour of the cut face, unlit.
        Colour shown;
        int firstOfOthers = 6; ///< that have another colour
    } cases[] = {
        {"in place of their colour", QRTTextureReplace, QRTMappingOfPrimitive, 0, 6, {80, 60, 120}},
        {"times their colour", QRTTextureModulate, QRTMappingOfPrimitive, 0, 6, {63, 28, 19}},
        {"placed in the scene", QRTTextureReplace, QRTMappingInScene, 0, 1, {80, 60, 120}},
        {"on all but the last", QRTTextureReplace, QRTMappingOfPrimitive, 0, 5, {80, 60, 120}},
        {"on all but the first", QRTTextureReplace, QRTMappingOfPrimitive, 1, 6, {80, 60, 120}},
        {"on the first, as a label", QRTTextureReplace, QRTMappingOfPrimitive, 0, 1, {200, 120, 40}},
        {"on the last", QRTTextureReplace, QRTMappingOfPrimitive, 5, 6, {200, 120, 40}},
        {"on all others", QRTTextureModulate, QRTMappingOfPrimitive, 3, 6, {200, 120, 40}, 4},
        {"on none", QRTTextureReplace, QRTMappingOfPrimitive, 0, 0, {200, 120, 40}},
    };
    // One row of two pixels, three bytes each.
    const unsigned char picture[] = {40, 100, 200, 120, 20, 40};
    for (const auto& [what, function, mapping, first, end, shown, firstOfOthers] : cases) {
        auto* const box = new QRT3DCustomRep;
        for (int side = 0; side < 6; ++side) {
            float coordinates[] = {0, 0, 1, 0, 0, 1, 1, 1};
            QRT3DFaceGP* const face = AddFace(*box, side, {1, 1, 1}, 0);
            // Faces outside the range have no coordinates and can't show the picture. Where these
            // are the greater part, the cut face has to show the plain colour.
            if (first <= side && side < end)
                face->SetTextureCoordinates(coordinates, 2, QRTViz3DFaceVertexBuffer::CopyTextures);
            if (side >= firstOfOthers)
                box->SetAttribut(side, Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 10, 80, 200));
        }
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        box->SetGraphicMaterial(new QRTGraphicMaterial(new QRTTexturePixelImage(2, 1, QRTPixelsRGB, picture), function,
                                                       QRTTextureNearest, QRTTextureNearest, mapping, QRTTextureRepeat,
                                                       QRTTextureRepeat));
        box->SetMaterialInheritance(1);
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*box);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, QRTPerspectiveProjection, QRTViewMode::Materials, false);
        // Three places across the cut face have to agree. The picture itself would give different
        // colours at the sides.
        for (const int x : {Size / 4, Size / 2, 3 * Size / 4})
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(pixels[3 * (Size / 2 * Size + x) + i], shown[i], 1) << what << ", " << x << ", " << i;
        scene->Destroy();
    }
}

TEST(CutSolids, HideLinesThoughTheirPictureHasHoles)
{
    const auto draw = [](bool hasLine, bool isSmooth) {
        auto* const box = new QRT3DCustomRep;
        for (int side = 0; side < 6; ++side) {
            float coordinates[] = {0, 0, 1, 0, 0, 1, 1, 1};
            AddFace(*box, side, {1, 1, 1}, 0)
                ->SetTextureCoordinates(coordinates, 2, QRTViz3DFaceVertexBuffer::CopyTextures);
        }
        // Makes one half of the picture on each face opaque and the other one clear, so one could
        // look into the box through its walls.
        Boxes::ShowColumns(*box, {255, 0});
        // A line within the box at y = 2, behind the plane. The closed cut face lies before it, so
        // it must make no difference whether it is there.
        const float line[] = {-3, 2, -1, 3, 2, 1};
        if (hasLine)
            box->AddGP(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), Boxes::edgeLook);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        auto* const scene = new QRT3DFilterBagRep;
        scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        scene->AddChild(*box);
        Pixels pixels = Draw(*scene, {0.2f, 1, 0}, QRTPerspectiveProjection,
                             QRTViewMode::Materials | QRTViewMode::Edges, true, isSmooth);
        scene->Destroy();
        return pixels;
    };
    for (const bool isSmooth : {false, true})
        EXPECT_TRUE(draw(true, isSmooth) == draw(false, isSmooth)) << isSmooth;
}

/// As a face of their own is there.
TEST(CutSolids, AreLitByLampsWhereTheyAreCut)
{
    // Colours of the lamp with equal channels: one dark and two grey. They change brightness, not
    // hue.
    const float none[] = {0, 0, 0, 1}, bright[] = {0.8f, 0.8f, 0.8f, 1}, shine[] = {0.3f, 0.3f, 0.3f, 1};
    const auto draw = [&](bool isCut, QRTLightSourceType type, QRTProjectionType projection) {
        auto* const scene = new QRT3DFilterBagRep;
        if (isCut)
            scene->AddFilter(Cut({{{0, 0, 0}, {0, 1, 0}}}).Get());
        auto* const box = new QRT3DCustomRep; // 6 deep, or the half of it that is left
        // The cut box is 6 deep about the origin and loses its front half. The other is scaled to
        // half the depth and moved by 1.5, so it lies from 0 to 3 by itself. Both end in the same
        // face.
        for (int side = 0; side < 6; ++side)
            AddFace(*box, side, {1, isCut ? 1 : 0.5f, 1}, isCut ? 0 : 1.5f);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        scene->AddChild(*box);
        // Stands at y = -2, near the face and aside from its middle, so its light falls unevenly.
        auto* const lamp = QRT3DLightSourceRep::CreateRep(type, QRTLightOfScene, {-2, -2, 2}, {0.4f, 1, -0.4f}, 50);
        lamp->SetColorParameters(none, bright, shine);
        scene->AddChild(*lamp);
        const Pixels pixels = Draw(*scene, {0, 1, 0}, projection);
        scene->Destroy();
        return pixels;
    };
    for (const QRTLightSourceType type : {QRTPointLight, QRTSpotLight})
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
            const Pixels cut = draw(true, type, projection), whole = draw(false, type, projection);
            int most = 0;
            for (std::size_t i = 0; i < cut.size(); ++i)
                most = std::max(most, std::abs(cut[i] - whole[i]));
            // The cut face must be lit like a real one at each place, but for rounding.
            EXPECT_LE(most, 1) << type << projection;
            const auto at = [&](int x) { return int{whole[3 * std::size_t(Size / 2 * Size + x)]}; };
            // Brightness differs by more than 20 between left and right. With even light the
            // comparison above would say nothing about places.
            EXPECT_GT(std::abs(at(Size / 4) - at(3 * Size / 4)), 20) << "it depends on the place";
        }
}

namespace {

// Two overloads with the same arguments let one template fill either kind of part. They differ in
// how the look is handed over: by reference here, as an object made with new for the body.
void AddTo(QRT3DCustomRep& part, QRT3DFaceGP* face, const QRTGraphicAttributeSet& look)
{
    part.AddGP(face, look);
}
void AddTo(QRTSurfacicRep& body, QRT3DFaceGP* face, const QRTGraphicAttributeSet& look)
{
    body.AddGeomFace(face, new QRTGraphicAttributeSet(look));
}

/// A block with a square bore along it, from a front on that may lie within the bore.
template <class Part>
QRT3DRep* MakeDrilledBlock(float front, bool isGlassOutside, bool isBoreFirst)
{
    // The block is 10 long, 4 high and reaches from `front` to y = 3. The bore runs along x with y
    // from 0 to 2 and z from -1 to 1. With a negative front it is closed all round; with a front
    // of 1 it is an open groove.
    auto* const block = new Part;
    block->SetGraphicAttributeSet(Boxes::faceLook); // of a solid
    // Adds a rectangle at right angles to an axis, between two opposite corners. `outwards` is the
    // sign of its normal, and away from the material, so faces of the bore look into the hollow.
    const auto add = [&](bool isOfBore, const QRTMathVectorf& from, const QRTMathVectorf& to, int axis,
                         float outwards) {
        QRTMathVectorf u, v, normal;
        // The two other axes follow in turn: for axis 1 they are z and x. Each takes its share of
        // the way from one corner to the other.
        u[(axis + 1) % 3] = to[(axis + 1) % 3] - from[(axis + 1) % 3];
        v[(axis + 2) % 3] = to[(axis + 2) % 3] - from[(axis + 2) % 3];
        normal[axis] = outwards;
        float points[12];
        const QRTMathVectorf corners[] = {from, from + u, from + v, to};
        for (int i = 0; i < 4; ++i)
            std::copy_n(corners[i].Data(), 3, points + 3 * i);
        constexpr int strip[] = {0, 3, 6, 9}, length = 4;
        QRTGraphicAttributeSet look = Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 150, 160, 170);
        if (isOfBore)
            look.SetColorRGBA(200, 30, 30, 255);
        // Either the outer faces are of glass and the bore is opaque, or the other way round.
        // Glass takes one colour for both, so the red of the bore shows only where it is opaque.
        if (isOfBore != isGlassOutside) {
            look.SetTransparentMode(1);
            look.SetColorRGBA(150, 160, 170, 70);
        }
        AddTo(*block,
              new QRT3DFaceGP(points, 12, normal.Data(), 3, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr, nullptr,
                              0, QRTViz3DFaceVertexBuffer::CopyVertices),
              look);
    };
    // Where the walls of the bore begin: at its bottom, or at the front if that lies higher.
    const float bore = std::max(front, 0.f);
    const auto addBore = [&] {
        // The bottom of the bore exists only while the front lies before it.
        if (front < 0)
            add(true, {-5, 0, -1}, {5, 0, 1}, 1, 1);
        add(true, {-5, 2, -1}, {5, 2, 1}, 1, -1);
        add(true, {-5, bore, -1}, {5, 2, -1}, 2, 1);
        add(true, {-5, bore, 1}, {5, 2, 1}, 2, -1);
    };
    if (isBoreFirst)
        addBore();
    for (const float side : {-1.f, 1.f}) {
        const float x = 5 * side;
        add(false, {-5, front, 2 * side}, {5, 3, 2 * side}, 2, side);
        // With a closed bore the ends need a strip before it. Otherwise the front itself lies
        // within the bore and is left as two strips, above and below the groove.
        if (front < 0)
            add(false, {x, front, -2}, {x, 0, 2}, 0, side);
        else
            add(false, {-5, front, side < 0 ? -2.f : 1.f}, {5, front, side < 0 ? -1.f : 2.f}, 1, -1);
        add(false, {x, bore, -2}, {x, 2, -1}, 0, side);
        add(false, {x, bore, 1}, {x, 2, 2}, 0, side);
        add(false, {x, 2, -2}, {x, 3, 2}, 0, side);
    }
    add(false, {-5, 3, -2}, {5, 3, 2}, 1, 1);
    // A front without an opening, as long as it lies before the bore.
    if (front < 0)
        add(false, {-5, front, -2}, {5, front, 2}, 1, -1);
    if (!isBoreFirst)
        addBore();
    block->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    return block;
}

} // namespace

/// As if it ended at the cut by itself, where one sees through some of its faces, too: none of these is closed alone.
TEST(CutSolids, AreClosedOnceWhereSomeFacesAreOfGlass)
{
    const QRTMathDirectionf sights[] = {{0, 1, 0}, {0.6f, 1, -0.4f}, {-0.8f, 0.6f, 0.3f}};
    // The four bits of i go through the sixteen combinations of glass, order, place and kind of
    // part.
    for (int i = 0; i < 16; ++i) {
        const bool isGlassOutside = i & 1, isBoreFirst = i & 2, isPlaced = i & 4, isBody = i & 8;
        const auto makeBlock = isBody ? MakeDrilledBlock<QRTSurfacicRep> : MakeDrilledBlock<QRT3DCustomRep>;
        for (const float front : {-2.f, 1.f})
            for (const QRTMathDirectionf& sight : sights) {
                Pixels pictures[2];
                // One block ends at `front` by itself, the other begins at -3 and is cut there. At
                // -2 the cut face is a whole rectangle, at 1 it falls into two strips beside the
                // bore.
                for (const bool isCut : {false, true}) {
                    auto* const scene = new QRT3DFilterBagRep;
                    if (isCut)
                        scene->AddFilter(Cut({{{0, front, 0}, {0, 1, 0}}}).Get());
                    auto* const bag = new QRT3DBagRep;
                    scene->AddChild(*bag);
                    (isPlaced ? bag : scene)->AddChild(*makeBlock(isCut ? -3 : front, isGlassOutside, isBoreFirst));
                    pictures[isCut] = Draw(*scene, sight, QRTParallelProjection);
                    scene->Destroy();
                }
                int differences = 0;
                // Counts pixels whose red is clearly off. A cut face that is missing or closed
                // twice on glass would change an area far larger than the 40 that are allowed.
                for (std::size_t at = 0; at < pictures[0].size(); at += 3)
                    differences += std::abs(pictures[0][at] - pictures[1][at]) > 12;
                EXPECT_LE(differences, 40)
                    << "glass outside " << isGlassOutside << ", bore first " << isBoreFirst << ", placed " << isPlaced
                    << ", body " << isBody << ", front " << front << ", sight " << sight.x;
            }
    }
}

/// Planes and sections cut by the same tree.
TEST(CutSolids, LookTheSameHoweverThePlaneIsGiven)
{
    // Fixed, so that the same eight cuts are tested in each run.
    std::mt19937 random(3);
    std::uniform_real_distribution<float> place(-3, 3);
    for (int i = 0; i < 8; ++i) {
        const QRTMathPointf point(place(random), place(random) / 2, place(random) / 2);
        // The direction has a z of 1 and so is never zero. The sweep is taken at right angles to
        // it, by the cross product with another vector.
        const QRTMathDirectionf along(place(random), place(random), 1),
            sweep(QRTMathVectorf(along) ^ QRTMathVectorf(1, 2, 3));
        // The side that the profile removes: sweep times direction. For the plane it is turned
        // round, as that one is given by the side that stays.
        const QRTMathVectorf removed = QRTMathVectorf(sweep) ^ QRTMathVectorf(along);
        const QRTMathPointf next = point + along * 5.f;
        const QRTMathDirectionf sight(place(random), place(random), place(random));
        Pixels pictures[2];
        const Filter filters[] = {
            Cut({{point, -removed}}),
            Cut(std::vector{MakeProfile({point.x, point.y, point.z, next.x, next.y, next.z}, sweep)})};
        for (int k = 0; k < 2; ++k) {
            // Mirrors every second box and packs every third, so the cuts meet different kinds.
            QRT3DBagRep* const scene = MakeScene({filters[k]}, i % 2, i % 3 == 0);
            pictures[k] = Draw(*scene, sight, QRTPerspectiveProjection);
            scene->Destroy();
        }
        int differences = 0;
        for (std::size_t at = 0; at < pictures[0].size(); ++at)
            differences += std::abs(pictures[0][at] - pictures[1][at]) > 2;
        // Counts channels, so 12 stand for a few pixels.
        EXPECT_LE(differences, 12) << i << ": more than rounding at the rim";
    }
}

/// Also where a part stays on the card from frame to frame.
TEST(CutSolids, ShowWhatLiesOverPolygons)
{
    // Six corners make an L: the square from -9 to 9 without the quarter where x and y are
    // positive.
    const std::vector<float> polygon{-9, -9, 9, -9, 9, 0, 0, 0, 0, 9, -9, 9};
    for (const bool isPacked : {false, true}) {
        QRT3DBagRep* const scene = MakeScene({Keep(polygon, {1, 0, 0}, {0, 1, 0})}, false, isPacked);
        const Pixels pixels = Draw(*scene, QRTMathDirectionf(0, 0, -1), QRTParallelProjection);
        int seen = 0;
        for (const int x : {-8, 8})
            for (const int y : {-8, 8})
                seen += IsBox(pixels, Size / 2 + x, Size / 2 + y);
        // Three quarters stay. Four would mean that the inner corner of the polygon was ignored.
        EXPECT_EQ(seen, 3) << isPacked;
        scene->Destroy();
    }
}

/// A detail of a section, or the section of a detail.
TEST(CutSolids, AreClosedWhetherPolygonsComeFirstOrLast)
{
    // Keeps x from -3 to 3, with the polygon in the x-z plane. The sections remove along y, so
    // neither filter changes what the other one takes away.
    const Filter detail = Keep({-3, -9, 3, -9, 3, 9, -3, 9}, {1, 0, 0}, {0, 0, 1});
    const std::pair<const char*, Filter> sections[] = {
        {"plane", Cut({{{0, 0, 0}, {0, 1, 0}}})},
        {"profile", Cut(std::vector{MakeProfile({0, 0, 0, 1, 0, 0}, {0, 0, 1})})},
    };
    for (const auto& [what, section] : sections)
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
            std::vector<Pixels> pictures;
            // The same two filters, with either as the outer one. The pictures have to be equal,
            // edges and borders included.
            for (const std::vector<Filter>& filters : {std::vector{section, detail}, {detail, section}}) {
                QRT3DBagRep* const scene = MakeScene(filters, false, false);
                pictures.push_back(Draw(*scene, {0.3f, 1, -0.5f}, projection, QRTViewMode::Edges));
                scene->Destroy();
            }
            EXPECT_TRUE(pictures[0] == pictures[1]) << what << projection;
        }
}

/// Long thin triangles, as between the holes of a plate: of the part above the plane none stays, of the one below it all.
TEST(CutSolids, KeepOrLoseFacesInThePlaneAsAWhole)
{
    // 4000 rows give 8002 points, and each row is 6 / 4000 = 0.0015 high, much less than a pixel.
    constexpr int Rows = 4000, Length = 2 * Rows + 2;
    std::vector<float> points;
    std::vector<int> strip(Length);
    for (int i = 0; i < Length; ++i) {
        strip[i] = 3 * i;
        // The strip goes from side to side in the plane z = 1, so each of its points lies exactly
        // in the plane of the cuts.
        points.insert(points.end(), {i % 2 ? 5.f : -5.f, -3 + 6 * static_cast<float>(i / 2) / Rows, 1});
    }
    // The first number is the sign of the z direction that stays. The two profiles are the same
    // line in both directions and thus keep opposite sides.
    const std::pair<float, Filter> cuts[] = {// with the side that stays
                                             {-1.f, Cut({{{0, 0, 1}, {0, 0, -1}}})},
                                             {-1.f, Cut(std::vector{MakeProfile({0, 0, 1, 0, 1, 1}, {1, 0, 0})})},
                                             {1.f, Cut(std::vector{MakeProfile({0, 1, 1, 0, 0, 1}, {1, 0, 0})})}};
    for (const float outwards : {-1.f, 1.f})
        for (const QRTMathDirectionf& sight : {QRTMathDirectionf(0.3f, 0.8f, -0.7f), {-0.5f, 0.4f, -0.6f}}) {
            const auto count = [&](const Filter& filter) {
                auto* const scene = new QRT3DFilterBagRep;
                // An empty reference means no cut, which gives the measure.
                if (filter)
                    scene->AddFilter(filter.Get());
                auto* const part = new QRT3DCustomRep;
                // The normal looks away from the solid. With 1 the part would lie below the plane,
                // with -1 above it, though the test has only this one face of it.
                const float normal[] = {0, 0, outwards};
                part->AddGP(new QRT3DFaceGP(points.data(), 3 * Length, normal, 3, nullptr, 0, strip.data(), 1, &Length,
                                            nullptr, 0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                            Boxes::faceLook);
                part->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
                scene->AddChild(*part);
                const Pixels pixels = Draw(*scene, sight, QRTPerspectiveProjection);
                scene->Destroy();
                int seen = 0;
                for (int i = 0; i < Size * Size; ++i)
                    seen += IsBox(pixels, i % Size, i / Size);
                return seen;
            };
            // All pixels of the face without a cut.
            const int whole = count({});
            EXPECT_GT(whole, 500);
            for (const auto& [kept, filter] : cuts)
                EXPECT_EQ(count(filter), kept == outwards ? 0 : whole) << kept << ", outwards " << outwards;
        }
}

/// Each part of a face is closed once, and no line shows where one of the filters ends in it.
TEST(CutSolids, LookTheSameWhicheverOfTwoFiltersComesFirst)
{
    // Registered before the first picture, as one of the modes below draws without hidden lines.
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
    // Profiles in the y-z plane, swept along -x.
    const auto cut = [](const std::vector<float>& profile) {
        return Cut(std::vector{MakeProfile(profile, {-1, 0, 0})});
    };
    // `nearly` is the same plane but for a millionth in place and less in direction, as rounding
    // would make it.
    const Filter plane = Cut({{{0, 0, 0}, {0, 1, 0}}}), nearly = Cut({{{0, 1e-6f, 0}, {0, 1, 1e-7f}}}),
                 inner = Cut({{{0, 0.5f, 0}, {0, 1, 0}}}),
                 corner = Cut({{{0, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {-1, 0.5f, 0}}}),
                 upper = cut({0, 0, 9, 0, 0, 1, 0, -9, 1}), lower = cut({0, -9, -1, 0, 0, -1, 0, 0, -9}),
                 ledge = cut({0, 0, 9, 0, 0, 1, 0, -99, 1, 0, -99, -1, 0, 0, -1, 0, 0, -9});
    const struct
    {
        const char* what;
        std::vector<Filter> filters;
        // One filter that leaves the same as the two together. For the quarter behind a plane that
        // is the plane alone, as the quarter lies wholly on the side that it removes.
        Filter both;
        bool hasPlanes; // first
    } cases[] = {
        {"one plane", {plane, nearly}, plane, true},
        {"a plane and a quarter", {plane, upper}, plane, true},
        {"two planes and a quarter", {corner, upper}, corner, true},
        {"two quarters", {upper, lower}, ledge, false},
        {"a plane beside a quarter", {inner, upper}, inner, true},
        {"nothing is left", {plane, cut({0, 0, -9, 0, 0, 9})}, Cut({{{0, 9, 0}, {0, 1, 0}}}), true},
    };
    const auto draw = [](std::vector<Filter> filters, int lines, const QRTMathDirectionf& sight, const Filter& ofView) {
        QRT3DBagRep* const scene = MakeScene(filters, false, false);
        // Without lines the box is made of glass, where a part that is closed twice shows as a
        // darker layer. With lines it stays opaque.
        if (lines == 0) {
            scene->SetColor(QRTGraphicAttributeSet::DirectColor);
            scene->SetColorRGBA(200, 120, 40, 100);
            scene->SetTransparentMode(1);
            scene->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
        }
        const Pixels pixels =
            Draw(*scene, sight, QRTPerspectiveProjection, lines, false, false, nullptr, nullptr, ofView.Get());
        scene->Destroy();
        return pixels;
    };
    for (const auto& [what, filters, both, hasPlanes] : cases)
        for (const QRTMathDirectionf& sight : {QRTMathDirectionf(-0.3f, 0.8f, -0.4f), {0.3f, -0.8f, -0.4f}})
            for (const int lines : {0, int{QRTViewMode::Edges}, int{QRTViewMode::WithoutHidden}}) {
                const Pixels expected = draw({both}, lines, sight, {});
                // Compares the red channel of each pixel, with a few pixels allowed for the rims.
                const auto compare = [&](const Pixels& pixels, const char* how) {
                    int differences = 0;
                    for (std::size_t i = 0; i < pixels.size(); i += 3)
                        differences += std::abs(pixels[i] - expected[i]) > 8;
                    EXPECT_LE(differences, 4) << what << how << lines << (sight.y > 0 ? "" : " from behind");
                };
                compare(draw({filters[0], filters[1]}, lines, sight, {}), ", as told ");
                compare(draw({filters[1], filters[0]}, lines, sight, {}), ", the other way ");
                // The first filter can also act through the view, but only if it is made of
                // planes, since Draw reads them from it.
                if (hasPlanes)
                    compare(draw({filters[1]}, lines, sight, filters[0]), ", the first one of the view ");
            }
}

/// One cut ends inside the other; then both are over.
TEST(CutSolids, LeaveWhatComesAfterThem)
{
    // Two profiles through the same place that remove opposite sides, so nothing passes this
    // filter.
    const auto cut = [](float x) {
        return Cut(std::vector{MakeProfile({x, 0, 0, x, 1, 0}, {0, 0, 1}), MakeProfile({x, 1, 0, x, 0, 0}, {0, 0, 1})});
    };
    // The second cut hangs below the first one, so drawing enters both and has to leave both
    // again.
    QRT3DBagRep* const scene = MakeScene({cut(0), cut(1)}, false, false); // nothing of it stays
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    // Directly below the scene, after the bag with the cuts. It isn't subject to them and has to
    // appear whole, at both sides of the planes x = 0 and x = 1.
    scene->AddChild(*box);
    const Pixels pixels = Draw(*scene, QRTMathDirectionf(0, 0, -1), QRTParallelProjection);
    for (const int x : {-8, 8})
        EXPECT_TRUE(IsBox(pixels, Size / 2 + x, Size / 2)) << x;
    scene->Destroy();
}

// What lies under a cursor.
#include "opengl/Boxes.h"
#include "picking/FlushCut.h"
#include "picking/PickedView.h"

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "foundation/WorkSlice.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickingNoOutsideRender.h"
#include "picking/QRTPickingNormalRender.h"
#include "picking/RayTest.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DIndexedLineGPVBO.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DFilterBagRepWithToleranceScale.h"
#include "reps3d/QRT3DPlanRep.h"
#include "reps3d/QRTLeafPacker.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "reps3d/QRTVizVoxelRep.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DRep.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <limits>
#include <numbers>
#include <random>

namespace {

// Sorts the list itself, so after this call the entries at 1, 2 and so on follow by depth too,
// which several tests read. The first entry is fetched without a check: an empty list must be
// ruled out before, as the tests do with an ASSERT on the path count or with a short-circuit.
QRTPickPath* GetBest(QRTPickPathList& hits)
{
    hits.SortGraphicAttributeSet(QRTPickByDepth);
    return (*hits.GetPickPathList())[0];
}

/// Asks every child and every triangle.
class PlainRender : public QRTPickingRender
{
public:
    using QRTPickingRender::QRTPickingRender;
    // The answer false, with the vector left as it was, means that no choice of children has been
    // made, so the walk goes through them all. This is what makes the render a yardstick for the
    // one that does choose.
    bool ChooseChildren(QRTRep&, std::vector<std::uint32_t>&) override { return false; }

protected:
    // Renders that are made for the levels below must be plain as well. Without this override only
    // the top of the tree would be walked in full, and the comparison with the choosing render
    // would say little about nested bags.
    std::unique_ptr<QRTPickingRender> MakeChild() const override
    {
        return std::unique_ptr<QRTPickingRender>(new PlainRender(*this));
    }
};

// Holds plain copies of what a path tells, because the view fills the same list again at its next
// pick. Two picks can only be compared if the first result is taken out of the list before the
// second one starts.
struct Hit
{
    // The whole path from the top rep down to the leaf. The pointers are compared by identity, so
    // two hits on equal shapes in different parts count as different.
    std::vector<const QRTRep*> reps;
    int element, id, priority;
    float depth, dimension;
    QRTMathPointf point;

    // Compares every member, the floats bit for bit and without tolerance. Two renders pass only
    // if they reach a hit by the same arithmetic, not merely by results that lie close together.
    bool operator==(const Hit&) const = default;
};

// Keeps the order of the list and sorts nothing, so that comparing two results also compares the
// order in which the hits were found.
std::vector<Hit> GetHits(QRTPickPathList& list)
{
    std::vector<Hit> hits;
    for (const QRTPickPath* path : *list.GetPickPathList()) {
        // The braces at the front leave the path empty, and the loop below fills it rep by rep
        // once the entry stands in the vector.
        hits.push_back({{},
                        path->GetCurrentSubElement(),
                        path->GetId(),
                        path->GetPriority(),
                        path->GetDeep(),
                        path->GetDimension(),
                        path->GetGlobalIntersection()});
        for (int i = 0; i < path->Size(); ++i)
            hits.back().reps.push_back((*path)[i]);
    }
    return hits;
}

} // namespace

// The bag shifts the box by (20, 10, 5), so the picked point (21, 11, 7) is (1, 1, 2) in the box's
// own frame, on its top. The point beside it, (27, 11, 7), becomes (7, 1, 2) there, past the side
// at x = 5. Both kinds of box must answer alike in both projections.
TEST(SimplePick, FindsTheNearestFaceWithItsPathPointAndNormal)
{
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const bool isPacked : {false, true}) {
            PickedView view(projection);
            auto& bag = view.Add(new QRT3DBagRep);
            QRT3DRep* const box = isPacked ? Boxes::MakePackedBox() : Boxes::MakeStoredBox();
            // The sphere is given in the box's own frame, before the bag's matrix. The box reaches
            // 5, 3 and 2 from its middle, and the root of 25 + 9 + 4 is 6.16, so 6.2 just holds
            // the corners.
            box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
            bag.AddChild(*box);
            bag.SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, 10, 5)));

            QRTPickPathList& hits = view.Pick({21, 11, 7});
            ASSERT_EQ(hits.GetPathCount(), 2) << "top and bottom";
            const QRTPickPath& best = *GetBest(hits);
            ASSERT_EQ(best.Size(), 2);
            EXPECT_EQ(best[0], &bag);
            EXPECT_EQ(best[1], box);
            EXPECT_EQ(best.GetTopRep(), &bag);
            EXPECT_EQ(best.GetViewpoint(), view.camera.Get());
            // Faces count from 0, which is the bottom, so 1 is the top. A render that mixed up the
            // two faces on the line would fail here although it found both.
            EXPECT_EQ(best.GetCurrentSubElement(), 1);
            EXPECT_EQ(best.GetDimension(), 2);
            EXPECT_LT(best.GetGlobalIntersection().DistanceTo({21, 11, 7}), 0.01f);
            // The cross product of two parallel vectors has no length, so this checks that the
            // normal stands upright. It is the same for either sign of the normal; which way
            // normals point is tested with the tubes below.
            EXPECT_LT((best.GetGlobalNormal() ^ QRTMathVectorf(0, 0, 1)).Length(), 1e-5f);
            EXPECT_EQ(view.Pick({27, 11, 7}).GetPathCount(), 0) << "beside it";
        }
}

// Normals do not turn as points do. The slanted face has the normal (1, 0, 1); a stretch by 3
// along z makes it (1, 0, 1/3), that is (3, 0, 1), whereas the matrix itself would give (1, 0, 3).
// Mirroring x flips only the first number, hence 3 * across.
TEST(SimplePick, TellsTheNormalOfStretchedParts)
{
    for (const float across : {1.f, -1.f}) {
        PickedView view;
        auto& bag = view.Add(new QRT3DBagRep);
        bag.SetMatrix({{across, 0, 0}, {0, 1, 0}, {0, 0, 3}, {}});
        // The three corners lie in the plane x + z = 0, so the given normal fits the triangle
        // exactly, and the origin, which is picked below, lies inside it. The single normal of
        // three numbers serves the whole face.
        const float points[] = {-5, -5, 5, 5, -5, -5, 0, 5, 0}, slanted[] = {1, 0, 1};
        const int triangle[] = {0, 3, 6};
        auto* const rep =
            new QRT3DCustomRep(new QRT3DFaceGP(points, 9, slanted, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                               nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                               Boxes::faceLook);
        // The first two corners are the root of 75, about 8.66, from the middle, so 9 holds them.
        rep->SetBoundingElement({{0, 0, 0}, 9, 0});
        bag.AddChild(*rep);
        QRTPickPathList& hits = view.Pick({0, 0, 0}, 0.1f);
        ASSERT_GT(hits.GetPathCount(), 0);
        EXPECT_LT((GetBest(hits)->GetGlobalNormal() ^ QRTMathVectorf(3 * across, 0, 1)).Length(), 0.001f) << across;
    }
}

/// They are seen, as an outline on the ground is.
TEST(SimplePick, FindsWhatAMatrixPressesFlat)
{
    // What counts is how many independent directions the three columns leave. Two still span an
    // area, which can be seen and hit; one or none leaves a line or a point, which has no area. In
    // the slanted case z is 0.3 x + 0.2 y, so the plane is spanned by x and y alone.
    const struct
    {
        const char* what;
        QRTMathVectorf x, y, z;
        bool isFound;
    } cases[] = {
        {"along an axis", {1, 0, 0}, {0, 1, 0}, {0, 0, 0}, true},
        {"at a slant, onto a slanted plane", {1, 0, 0.5f}, {0, 1, 0}, {0.3f, 0.2f, 0.15f}, true},
        {"small, and on another side", {0.2f, 0, 0}, {0, 0, 0}, {0, 0.2f, 0}, true},
        {"into a line", {1, 0, 0}, {0, 0, 0}, {1, 0, 0}, false},
        {"into a point", {}, {}, {}, false},
    };
    for (const auto& [what, x, y, z, isFound] : cases) {
        PickedView view;
        auto& bag = view.Add(new QRT3DBagRep);
        QRT3DRep* const box = Boxes::MakePackedBox();
        box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        bag.AddChild(*box);
        const QRT4x4Matrix matrix(x, y, z, {20, 10, 5});
        bag.SetMatrix(matrix);
        // The image of a point inside the box. For the first case it is (21, 11, 5), for the
        // slanted one (21.3, 11.2, 5.65). As all of the box is pressed into one plane, this point
        // lies on the visible area, though it was within the solid before.
        const QRTMathPointf place = matrix * QRTMathPointf(1, 1, 1);
        QRTPickPathList& hits = view.Pick(place, 0.01f);
        ASSERT_EQ(hits.GetPathCount() > 0, isFound) << what;
        // The left side comes first on purpose: where nothing is to be found the list is empty,
        // and GetBest may not be called.
        EXPECT_TRUE(!isFound || GetBest(hits)->GetGlobalIntersection().DistanceTo(place) < 0.01f) << what;
        // This point is 8 away from the middle along y. The pressed boxes reach at most 3.4 that
        // way, so a matrix without an inverse must not make the part seem to be everywhere.
        EXPECT_EQ(view.Pick({20, 18, 5}).GetPathCount(), 0) << what;
    }
}

// The same tube is described in four ways: as a cylinder from either end, and as a pipe whose
// sections turn one way or the other. The order of the corners differs between them, and the
// normals must point outwards all the same.
TEST(SimplePick, TellsNormalsThatPointOutOfTubes)
{
    constexpr int Sides = 12;
    constexpr float Radius = 10;
    float from[] = {-20, 0, 0}, to[] = {20, 0, 0}, way[] = {40, 0, 0}, back[] = {-40, 0, 0}, start[] = {-1, 0, 0},
          end[] = {1, 0, 0};
    // Index 1 gets the points with side = 1 and index 0 the ones mirrored in y. In each, the
    // twelve points at x = -20 come before the twelve at x = 20, as the pipe expects one section
    // after the other.
    std::vector<float> rings[2]; // which turn either way
    for (const float x : {-20.f, 20.f})
        for (int i = 0; i < Sides; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * i / Sides;
            for (const float side : {1.f, -1.f})
                rings[side > 0].insert(rings[side > 0].end(),
                                       {x, side * Radius * std::sin(angle), Radius * std::cos(angle)});
        }
    // Makes fresh arrays for each pipe. The test keeps no pointer to them and frees nothing, so
    // they are the pipe's from here on, and two pipes must not be given the same ones.
    const auto makePipe = [&](const std::vector<float>& sections) {
        auto* const own = new float[sections.size()];
        std::ranges::copy(sections, own);
        return new QRT3DCurvedPipeGP(new float[6]{-20, 0, 0, 20, 0, 0}, 2, own, Sides, start, end, 0);
    };
    for (QRTGraphicPrimitive* const tube : std::initializer_list<QRTGraphicPrimitive*>{
             new QRT3DCylinderGP(from, way, Radius, 0.1f), new QRT3DCylinderGP(to, back, Radius, 0.1f),
             makePipe(rings[0]), makePipe(rings[1])}) {
        PickedView view(QRTParallelProjection);
        auto& rep = view.Add(new QRT3DCustomRep(tube, Boxes::faceLook));
        // The ends of the tube are the root of 400 + 100, about 22.4, from the middle.
        rep.SetBoundingElement({{0, 0, 0}, 23, 0});
        // Each side between two corners is a long rectangle of two triangles. Places near both
        // ends of the tube meet one and the other, so that a wrong turn in just one of them shows.
        for (const float x : {-15.f, 15.f}) // in both triangles of a side
            for (const float y : {-4.f, 1.f, 4.f}) {
                QRTPickPathList& hits = view.Pick({x, y, 0}, 0.1f);
                ASSERT_GT(hits.GetPathCount(), 0);
                // Seen from above, the sides under y = -4, 1 and 4 lean by 30 degrees at most, and
                // the cosine of that is 0.87. A normal that points into the tube would be
                // negative.
                EXPECT_GT(GetBest(hits)->GetGlobalNormal().z, 0.8f) << x << ' ' << y;
            }
    }
}

/// A circle has many short segments, and is one hit: where it passes the cursor, and before the face that ends there.
TEST(SimplePick, FindsCurvesNextToTheCursor)
{
    constexpr int Count = 256;
    // One segment spans about 0.0245 radians, which is about 0.74 along the circle of radius 30.
    // That length is the tolerance for the place of a hit below.
    constexpr float Radius = 30, Step = 2 * std::numbers::pi_v<float> / Count;
    // The centre comes first, at offset 0, so the points of the circle start at offset 3. All
    // indices below are offsets into the array of floats and not numbers of points.
    std::vector<float> points{0, 0, 0};
    std::vector<int> fan, rim;
    // Runs to Count inclusive, so the last point repeats the first one and closes the circle
    // without an index that wraps round. With the centre that makes 258 points, the Count + 2
    // passed to the buffered line.
    for (int i = 0; i <= Count; ++i) {
        points.insert(points.end(), {Radius * std::cos(i * Step), Radius * std::sin(i * Step), 0});
        rim.push_back(3 * (i + 1));
        if (i > 0)
            fan.insert(fan.end(), {0, 3 * i, 3 * (i + 1)});
    }
    const float up[] = {0, 0, 1};
    auto* const disc = new QRTSurfacicRep;
    auto* const face =
        new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), up, 3, fan.data(), Count, nullptr, 0, nullptr,
                        nullptr, 0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    disc->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
    // The edge has no points of its own here: it names places among the vertices of the face,
    // which therefore has to be the one that was added to this body.
    disc->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim.data(), Count + 1));
    disc->SetGeomEdgesAttribut(Boxes::GetLook(1, 0, 0, 0));
    // Starts three floats further on, behind the centre, and counts only the points of the circle.
    auto* const line = new QRT3DCustomRep(new QRT3DLineGP(points.data() + 3, Count + 1, 1, QRT3DLineGP::Polyline),
                                          Boxes::GetLook(1, 0, 0, 0));
    const std::vector<unsigned> places(rim.begin(), rim.end());
    auto* const onCard =
        new QRT3DCustomRep(new QRT3DIndexedLineGPVBO(points.data(), Count + 2, Count + 1, places.data(), 0,
                                                     QRT3DLineGP::Polyline, QRT3DIndexedLineGP::Copied),
                           Boxes::GetLook(1, 0, 0, 0));
    // The same circle comes as the edge of a face, as a line of its own and as a line by indices.
    // Each must yield one curve hit at the cursor, whichever way its segments are stored.
    for (QRT3DRep* const rep : std::initializer_list<QRT3DRep*>{disc, line, onCard}) {
        PickedView view;
        rep->SetBoundingElement({{0, 0, 0}, Radius + 1, 0});
        view.Add(rep);
        // The eye is 100 from the middle and looks down at a slant, so the parts of the circle
        // differ in depth. A hit that told the nearest segment in the window instead of the one at
        // the cursor would be off here.
        view.camera->Set({0, -60, 80}, {0, 0.6f, -0.8f}, {0, 0.8f, 0.6f});
        // The step of 0.03 differs from the 0.0245 of a segment, so the places drift along the
        // segments and meet corners as well as middles.
        for (float angle = 0; angle < 6.28f; angle += 0.03f) {
            const QRTMathPointf at(Radius * std::cos(angle), Radius * std::sin(angle), 0);
            QRTPickPathList& hits = view.Pick(at);
            ASSERT_GT(hits.GetPathCount(), 0);
            // Dimension 1 is a curve and 2 a face. For the disc this says that its rim wins over
            // the face that ends at the same place.
            EXPECT_EQ(GetBest(hits)->GetDimension(), 1) << angle;
            EXPECT_LT(GetBest(hits)->GetGlobalIntersection().DistanceTo(at), Radius * Step) << angle;
        }
    }
}

/// From the side, both halves of a symmetrical part lie on each other. One sees the nearer one.
TEST(SimplePick, FindsTheNearSideOfCurvesAndPointsThatGoRoundAPart)
{
    const QRTGraphicAttributeSet look = Boxes::GetLook(1, 0, 0, 0);
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const float first : {-20.f, 20.f}) { // whichever side comes first
            // Four points give three segments: one at the height first, one that goes down or up
            // at x = 10, and one at -first. From above, the first and the last lie on each other
            // at the cursor, and only their depth tells them apart.
            const float hoop[] = {-10, 0, first, 10, 0, first, 10, 0, -first, -10, 0, -first};
            // With first = -20 the second and the third mark are both at height 20, and the third
            // is 2 aside. The check of x then asks for the one under the cursor, not just for one
            // that is near enough to the eye.
            const float marks[] = {0, 0, first, 0, 0, -first, 2, 0, -first};
            QRT3DRep* const reps[] = {new QRT3DCustomRep(new QRT3DLineGP(hoop, 4, 1, QRT3DLineGP::Polyline), look),
                                      new QRT3DCustomRep(new QRT3DMarkerGP(marks, 3, QRTSymbolFilledSquare, 1), look)};
            for (QRT3DRep* const rep : reps) {
                PickedView view(projection);
                rep->SetBoundingElement({{0, 0, 0}, 25, 0});
                view.Add(rep);
                QRTPickPathList& hits = view.Pick({0, 0, 20});
                ASSERT_GT(hits.GetPathCount(), 0);
                // Compared without tolerance: the height is that of the given points, and reading
                // it back from a depth would not bring out exactly 20 in both projections.
                EXPECT_EQ(GetBest(hits)->GetGlobalIntersection().z, 20) << first;
                EXPECT_NEAR(GetBest(hits)->GetGlobalIntersection().x, 0, 0.01f);
            }
        }
}

// Cuts a cylinder into its refined form and destroys the source, which the result does not need
// any longer. The cylinder stands on z = 0, hence the middle of the sphere at half its height. The
// caller takes over the result, here by adding it to a view.
static QRT3DRep* MakeRefinedCylinder()
{
    QRTSurfacicRep* const body = MakeCylinder(12, true);
    auto* const refined = static_cast<QRT3DRep*>(QRTMakeUVRep(*body));
    body->Destroy();
    refined->SetBoundingElement({{0, 0, Height / 2}, 15, 0});
    return refined;
}

/// Where two of its segments meet, or many of the triangles into which it is divided, too.
TEST(SimplePick, FindsARefinedElementOnce)
{
    PickedView view;
    view.Add(MakeRefinedCylinder());
    // The rim of the top is looked at from above and the mantle from the side. Each place lies on
    // many small pieces of one element, and they must be joined into one hit.
    const struct
    {
        const char* what;
        QRTMathPointf eye, at;
        int dimension;
    } cases[] = {{"an edge", {0, 0, Height + 20}, {Radius, 0, Height}, 1},
                 {"a face", {Radius + 20, 0, Height / 2}, {Radius, 0, Height / 2}, 2}};
    for (const auto& [what, eye, at, dimension] : cases) {
        const bool isFromAbove = eye.z > Height;
        view.camera->Set(eye, isFromAbove ? QRTMathDirectionf(0, 0, -1) : QRTMathDirectionf(-1, 0, 0), {0, 1, 0});
        QRTPickPathList& hits = view.Pick(at);
        // Counts only hits of the wanted dimension. At the rim, faces lie in the window too, and
        // those may be reported without harm to this test.
        EXPECT_EQ(std::ranges::count(*hits.GetPickPathList(), dimension, &QRTPickPath::GetDimension), 1) << what;
    }
}

/// The triangles into which it is cut lie on both sides, and many in the window.
TEST(SimplePick, FindsTheNearSideOfARefinedBody)
{
    PickedView view;
    view.Add(MakeRefinedCylinder());
    for (float angle = 0; angle < 6.28f; angle += 0.1f) {
        // toEye goes out from the axis to the eye, and aside is the same vector after a quarter
        // turn. Together they let the test walk round the body and look past its axis on either
        // side.
        const QRTMathVectorf toEye(std::cos(angle), std::sin(angle), 0), aside(-toEye.y, toEye.x, 0);
        view.camera->Set(QRTMathPointf(0, 0, Height / 2) + toEye * 40, QRTMathDirectionf(-toEye), {0, 0, 1});
        // The places lie in the upright plane through the axis, inside the body, so surfaces lie
        // before and behind each of them. The two windows differ in how many small triangles they
        // hold.
        for (float x = -6; x <= 6; x += 2)
            for (const float half : {4.f, 12.f}) {
                const QRTMathPointf inside = QRTMathPointf(0, 0, Height / 2) + aside * x;
                QRTPickPathList& hits = view.Pick(inside, half);
                ASSERT_GT(hits.GetPathCount(), 0) << angle << ' ' << x;
                // The product with toEye is the signed distance from that plane through the axis.
                // Above zero the hit is on the half that faces the eye; a triangle of the far half
                // would bring it below.
                EXPECT_GT((GetBest(hits)->GetGlobalIntersection() - inside) * toEye, 0)
                    << angle << ' ' << x << ' ' << half;
            }
    }
}

TEST(SimplePick, FindsMarksOnVertices)
{
    float points[] = {-10, 0, 0, 10, 0, 5};
    PickedView view;
    auto* const buffer = new QRTViz3DFaceVertexBuffer(2, 0, points, nullptr, nullptr, 0, nullptr, nullptr,
                                                      QRTViz3DFaceVertexBuffer::CopyVertices);
    auto** const marks = new QRTVizPrimitive* [2] {
        // The buffer has two vertices, so the marker on vertex 1 can be found at (10, 0, 5), while
        // the one on vertex 7 has no place and must neither be hit nor be read from beyond the
        // array.
        new QRTVizIndexed3DMarker(1, QRTSymbolDisc), new QRTVizIndexed3DMarker(7, QRTSymbolDisc) // there is none
    };
    auto** const sets =
        new QRTVizPrimitiveSet* [1] { new QRTVizSimplePrimitiveSet(2, marks, &Boxes::edgeLook, QRTVizPoints, 0) };
    auto& rep = view.Add(new QRTVizVertexBufferRep(buffer, 1, sets));
    // Gives back the reference that came with making the buffer. The rep still works afterwards,
    // so it holds one of its own.
    buffer->Release();
    rep.SetBoundingElement({{0, 0, 0}, 20, 0});
    // Vertex 0 is there, but no marker stands on it: points are hit only where a marker names
    // them.
    EXPECT_EQ(view.Pick({-10, 0, 0}).GetPathCount(), 0);
    ASSERT_EQ(view.Pick({10, 0, 5}).GetPathCount(), 1);
    EXPECT_EQ(GetBest(view.hits)->GetGlobalIntersection().z, 5);
}

TEST(SimplePick, FindsPrimitivesThatDrawThemselves)
{
    PickedView view;
    auto& roof = view.Add(new QRT3DCustomRep(new Roof, Boxes::faceLook));
    roof.SetBoundingElement({{0, 0, 0}, 9, 0});
    QRTPickPathList& hits = view.Pick({0, -3, 2}, 0.5f);
    ASSERT_EQ(hits.GetPathCount(), 1) << "one hit, however many triangles lie there";
    EXPECT_LT(GetBest(hits)->GetGlobalIntersection().DistanceTo({0, -3, 2}), 0.1f);
    EXPECT_EQ(view.Pick({5, 3, 0}).GetPathCount(), 0) << "beside it";
}

/// Hosts say so of what shall never be left out.
TEST(SimplePick, FindsPartsBesideOneThatIsEverywhere)
{
    // Spheres this large are a challenge for the arithmetic: the square of 1e37 is beyond a float,
    // and for the largest float even doubling overflows. Bounds that have become infinite must not
    // hide the box that shares the view.
    constexpr float Most = std::numeric_limits<float>::max();
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const float radius : {1e6f, 1e37f, Most}) {
            PickedView view(projection);
            view.Add(Boxes::MakeStoredBox()).SetBoundingElement({{0, 0, 0}, 6.2f, 0});
            view.Add(new QRT3DCustomRep(new Roof, Boxes::faceLook)).SetBoundingElement({{0, 0, 0}, radius, 0});
            // The place is on the box, near a corner of its top, so a hit there does not depend on
            // the roof with the huge sphere.
            EXPECT_GT(view.Pick({4, 2, 2}).GetPathCount(), 0) << radius;
        }
}

TEST(SimplePick, FindsTheCornersOfPlanesOfAnySize)
{
    for (const float size : {8.f, 30.f, 80.f}) { // millimetres of the screen
        PickedView view(QRTParallelProjection);
        view.Add(QRT3DPlanRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, size));
        const QRTMathPoint2Df middle = view.GetPixel({0, 0, 0});
        // The size is that of the diagonal, so a corner is half of it from the middle, in equal
        // parts to the right and downwards. For 80 that is 40 / 1.414, about 28.3 millimetres each
        // way, which the factor turns into units of the screen.
        const float half = 0.5f * size * view.support.GetMMInSupportUnit() / std::numbers::sqrt2_v<float>;
        // The window is placed in pixels and not by a point of the model, because the plane keeps
        // its size on the screen. With a half width of 2 it touches only the corner.
        view.PickWith(QRTPickingRender(view.support, middle.x + half, middle.y + half, 2, 2, view.Reset()));
        EXPECT_EQ(view.hits.GetPathCount(), 1) << size;
    }
}

/// They have one size on the screen, whatever groups do to lengths. Their bounds reach just round them.
TEST(SimplePick, FindsTextsWhereTheyStandInStretchedGroups)
{
    QRTSupport::MakeCharacterFont();
    const struct
    {
        QRTMathVectorf x, y, z;
    } groups[] = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                  {{0.5f, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                  {{1, 0, 0}, {0, 0.2f, 0}, {0, 0, 1}},
                  {{1, 0, 0}, {0, 1, 0}, {0, 0, 4}},
                  {{0.5f, 0, 0}, {0.5f, 1, 0.3f}, {0, 0.2f, 1}}};
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
        // Each text is recorded as a row of signs, + where a pick finds it and - where not. Two
        // such strings are equal only if the text is hit at the same pixels, which compares its
        // place, size and shape in one go.
        std::string texts[std::size(groups)]; // which pixels beside the place and above it find one
        for (std::size_t i = 0; i < std::size(groups); ++i) {
            PickedView view(projection);
            auto* const text = new QRT3DCustomRep(
                new QRT3DAnnotationTextGP({0, 0, 0}, QRTUnicodeString("Central Station"), QRTAnchorBase, 0, 0), {});
            auto& group = view.Add(new QRT3DBagRep);
            group.SetMatrix(QRT4x4Matrix(groups[i].x, groups[i].y, groups[i].z, {9, 5, 0}));
            group.AddChild(*text);
            const QRTMathPoint2Df place = view.GetPixel({9, 5, 0});
            // Picks with a window of a fraction of a pixel. The offset upwards is subtracted,
            // because pixels are counted downwards from the top.
            const auto isFound = [&](float right, float up) {
                constexpr float Half = 0.1f;
                const float x = place.x + right, y = place.y - up;
                return view.PickWith(QRTPickingRender(view.support, x, y, Half, Half, view.Reset())).GetPathCount() > 0;
            };
            // Sets the bounds and scans anew: 161 places in a row, a little above the anchor, and
            // then 41 in a column. The sphere has no radius in the model and the given one in
            // millimetres of the screen, as the text does not grow with the model.
            const auto reach = [&](float millimetres) {
                text->SetBoundingElement(QRT3DBoundingSphere({}, 0, millimetres));
                std::string found;
                for (int pixel = -80; pixel <= 80; ++pixel)
                    found += isFound(static_cast<float>(pixel) + 0.25f, 2.5f) ? '+' : '-';
                for (int pixel = -20; pixel <= 20; ++pixel)
                    found += isFound(0.25f, static_cast<float>(pixel) + 0.5f) ? '+' : '-';
                return found;
            };
            constexpr float Ample = 1000;
            texts[i] = reach(Ample);
            // Index 80 of the row stands for the anchor, so the last + at index 130 would mean
            // that the text reaches 50 pixels to the right. The cut at 160 keeps the signs of the
            // column out of the search.
            const auto width = static_cast<float>(texts[i].substr(0, 160).find_last_of('+') - 80);
            EXPECT_GT(width, 20) << i;
            // The bounds now end five pixels beyond the text. The picture must be the same as with
            // ample ones, so bounds may not be shrunk by the matrix of the group. Dividing by the
            // factor turns pixels back into millimetres.
            EXPECT_EQ(reach((width + 5) / view.support.GetMMInSupportUnit()), texts[i]) << i;
            EXPECT_EQ(texts[i], texts[0]) << i;
        }
    }
}

/// Its pick mode counts for all below it, and not for what comes after.
TEST(SimplePick, FindsWhatAGroupLetsOneTake)
{
    constexpr int Faces = 1, FacesAndEdges = 3, Nothing = 4;
    const struct
    {
        // The expected hits are written as their dimensions in rising order. At the picked place
        // on an upper edge of the box a full answer is one edge and two faces, "122".
        int mode;
        const char* found; // dimensions
    } cases[] = {{0, "122"}, {Faces, "22"}, {QRTViewMode::Edges, "1"}, {FacesAndEdges, "122"}, {Nothing, ""}};
    for (const auto& [mode, found] : cases) {
        PickedView view;
        QRT3DRep* const groups[] = {new QRT3DBagRep, new QRT3DBagRep, new QRT3DBagRep};
        // Both boxes lie at the same place in sibling groups under one top group. What the first
        // group lets one take must not change what is found in the second.
        view.Add(groups[0]).AddChild(*groups[1]);
        groups[0]->AddChild(*groups[2]);
        for (QRT3DRep* const group : {groups[1], groups[2]}) {
            QRT3DRep* const box = Boxes::MakePackedBox();
            box->SetBoundingElement({{}, 6.2f, 0});
            group->AddChild(*box);
        }
        // Only the first group gets the mode, and it is walked before its sibling. The mode has to
        // be put back when the walk leaves the group, else the second box would lose hits as well.
        groups[1]->SetRepPickMode(mode, 1);
        std::string inFirst, inSecond;
        // Entry 1 of the path is the group right below the top, which tells whose hit it is. The
        // dimension is a float, so it is made an int first to give a single digit.
        for (const QRTPickPath* const hit : *view.Pick({5, 0, 2}, 2).GetPickPathList())
            ((*hit)[1] == groups[1] ? inFirst : inSecond) += std::to_string(int(hit->GetDimension()));
        // The order of the hits is not what is tested, so both strings are sorted before they are
        // compared.
        std::ranges::sort(inFirst);
        std::ranges::sort(inSecond);
        EXPECT_EQ(inFirst, found) << mode;
        EXPECT_EQ(inSecond, "122") << mode;
    }
}

TEST(SimplePick, LeavesTheBackgroundAloneWhereItsWindowDoes)
{
    PickedView view;
    QRT3DRep& box = view.Add(Boxes::MakeStoredBox());
    box.SetBoundingElement({{}, 6.2f, 0});
    constexpr int NotPicked = 4;
    for (const int mode : {0, NotPicked})
        for (const bool isBehind : {true, false}) {
            view.support.SetBackground3DViewMode(mode);
            box.SetIn3DBackground(isBehind);
            // Of the four combinations only one finds nothing: the background is not picked and
            // the box stands in it. A box in front is not touched by that mode, and without the
            // mode a box in the background is found like any other.
            EXPECT_EQ(view.Pick({0, 0, 2}).GetPathCount() > 0, !mode || !isBehind) << mode << " " << isBehind;
        }
}

/// Else the nearest one stands for all.
TEST(SimplePick, TellsEachPieceWhereThatIsWanted)
{
    // The picked point is (0.5, 0.2, 0). Marker 1 is 0.2 from it and the first segment too, while
    // the others are higher but further aside. That marker 1 and segment 1 are best shows that
    // closeness to the cursor goes before closeness to the eye.
    constexpr float marks[] = {0.5f, 0, 0, 2, 0, 2, 0, 2, 1}, ends[] = {-5, 0, 0, 5, 0, 0, 0, -5, 1, 0, 5, 1},
                    corners[] = {-5, -5, 0, 5, -5, 0, 0, 5, 0, -5, -5, 1, 5, -5, 1, 5, 5, 1, -5, 5, 1},
                    normal[] = {0, 0, 1};
    // The indices are offsets into corners: the triangle takes the first three points at height 0,
    // the fan the last four at height 1. For faces under the cursor the depth decides, so the fan,
    // piece 2, is the best one.
    constexpr int triangle[] = {0, 3, 6}, fan[] = {9, 12, 15, 18}, fanLength[] = {4};
    // Builds a tree of two levels. The first mask, 0x81, has two bits set, so the second level
    // needs two masks, and these are full. The count of a level has to match the bits set in the
    // level above it.
    const auto makeVoxels = [] {
        QRTVizPtrList<_QRTVizVoxelLevel> levels;
        for (const std::uint8_t mask : {0x81, 0xff}) { // two corners of the cube
            auto* const level = new _QRTVizVoxelLevel;
            level->count = levels.Size() + 1;
            level->masks = new std::uint8_t[2]{mask, mask};
            levels.Append(level);
        }
        return new QRTVizVoxelRep({}, 8, levels);
    };
    const struct
    {
        const char* what;
        QRT3DRep* rep;
        // With the mode off one number is expected, with it on the numbers of all pieces in the
        // window and in the order of the list. A polyline is one piece however many segments it
        // has, and its number is 0 either way, as for voxels.
        std::vector<int> best, all; // numbers of the pieces
    } cases[] = {
        {"markers", new QRT3DCustomRep(new QRT3DMarkerGP(marks, 3, QRTSymbolDot, 1), Boxes::edgeLook), {1}, {1, 2, 3}},
        {"segments",
         new QRT3DCustomRep(new QRT3DLineGP(ends, 4, 1, QRT3DLineGP::Segments), Boxes::edgeLook),
         {1},
         {1, 2}},
        {"a line", new QRT3DCustomRep(new QRT3DLineGP(ends, 4, 1, QRT3DLineGP::Polyline), Boxes::edgeLook), {0}, {0}},
        {"a triangle below a fan",
         new QRT3DCustomRep(new QRT3DFaceGP(corners, 21, normal, 3, triangle, 1, nullptr, 0, nullptr, fan, 1, fanLength,
                                            nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                            Boxes::faceLook),
         {2},
         {1, 2}},
        {"voxels", makeVoxels(), {0, 0}, {0, 0}},
    };
    for (const auto& [what, rep, best, all] : cases) {
        PickedView view;
        view.Add(rep).SetBoundingElement({{}, 12, 0});
        const QRTMathPoint2Df pixel = view.GetPixel({0.5f, 0.2f, 0});
        for (const bool isEach : {false, true}) {
            constexpr float Half = 30;
            QRTPickingRender render(view.support, pixel.x, pixel.y, Half, Half, view.Reset());
            // Bits, which can be joined; together they ask for each piece of every kind at once.
            // Zero asks for one hit that stands for all.
            constexpr int Markers = 1, Segments = 2, Triangles = 4;
            render.SetSubSubElementsMode(isEach ? Markers | Segments | Triangles : 0);
            std::vector<int> numbers;
            for (const QRTPickPath* const hit : *view.PickWith(render).GetPickPathList())
                numbers.push_back(hit->GetId());
            EXPECT_EQ(numbers, isEach ? all : best) << what;
        }
    }
}

/// A part that is small enough to lie in the window as a whole is a hit at its middle, and no nearer for that.
TEST(SimplePick, FindsAFaceWhereItsVerticesWereWritten)
{
    PickedView view;
    auto& body = view.Add(new QRTSurfacicRep);
    const float corners[] = {0, 0, 0, 4, 0, 0, 0, 4, 0}, normal[] = {0, 0, 1};
    const int triangle[] = {0, 3, 6};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    body.AddGeomFace(new QRT3DFaceGP(corners, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                     nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                     new QRTGraphicAttributeSet(look));
    // Wide enough for the triangle at both places: moved by 20, its corners reach x = 24. The
    // bounds stay as they are during the edit, so that only the vertices decide what is found.
    body.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 40, 0));
    const QRTMathPointf before(1, 1, 0), after(21, 1, 0);
    // Also makes the render prepare whatever it keeps of this face, which the edit below then has
    // to make invalid.
    EXPECT_EQ(view.Pick(before).GetPathCount(), 1);

    // Comes before the vertices are fetched, since they are written in place through the pointer
    // that the next call hands out.
    body.SetEditMode(1);
    int allocated, count;
    float* vertices;
    body.GeomFace(0)->GetVertices(&allocated, &vertices, &count);
    // Steps by three floats and so moves x alone: the triangle shifts by 20 along that axis.
    for (int i = 0; i < count; i += 3)
        vertices[i] += 20;
    // Has to follow the writing. It tells the buffer that its contents have changed; the pointer
    // was written through directly, so nothing else reports that.
    body.GeomFace(0)->GetVertexBuffer()->ResetStorage();
    // The new place must be found both while the body is still being edited and after the edit
    // mode is switched off, and the old place in neither state.
    for (const int isEdited : {1, 0}) {
        body.SetEditMode(isEdited);
        EXPECT_EQ(view.Pick(before).GetPathCount(), 0) << isEdited;
        EXPECT_EQ(view.Pick(after).GetPathCount(), 1) << isEdited;
    }
}

TEST(SimplePick, FindsSmallPartsBehindLargeOnes)
{
    PickedView view;
    auto& scene = view.Add(new QRT3DBagRep);
    QRT3DRep* leaves[2];
    for (const int i : {0, 1}) {
        auto* const part = new QRT3DBagRep;
        leaves[i] = i ? Boxes::MakePackedBox() : Boxes::MakeStoredBox();
        leaves[i]->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        const float size = i ? 1 : 0.05f;
        // The first box is shrunk to a twentieth and put at height -10, the second keeps its size
        // at the origin. From above the small one is hidden behind the large one.
        part->SetMatrix({{size, 0, 0}, {0, size, 0}, {0, 0, size}, {0, 0, i ? 0.f : -10.f}});
        part->AddChild(*leaves[i]);
        scene.AddChild(*part);
    }
    QRTPickPathList& hits = view.Pick({0, 0, 0});
    // Top and bottom of the large box, and one hit for the small one, which is not broken up into
    // its faces as it lies in the window as a whole. Its place is then its middle, (0, 0, -10).
    ASSERT_EQ(hits.GetPathCount(), 3);
    EXPECT_EQ((*GetBest(hits))[2], leaves[1]);
    const QRTPickPath& last = *(*hits.GetPickPathList())[2];
    EXPECT_EQ(last[2], leaves[0]);
    EXPECT_LT(last.GetGlobalIntersection().DistanceTo({0, 0, -10}), 0.001f);

    // Slightly aside from the middle, but still within the small box, which reaches 0.25 and 0.15
    // from there.
    const QRTMathPoint2Df pixel = view.GetPixel({0.02f, 0.01f, -10});
    QRTPickingNormalRender measuring(view.support, pixel.x, pixel.y, 4, 4, view.Reset());
    // Measuring needs real surfaces: with this the small box gives its faces instead of one hit at
    // its middle.
    measuring.FindAllFaces();
    std::vector<long> heights; // in hundredths
    for (const QRTPickPath* const hit : *view.PickWith(measuring).GetPickPathList())
        if ((*hit)[2] == leaves[0] && hit->GetDimension() == 2)
            heights.push_back(std::lround(100 * hit->GetGlobalIntersection().z));
    std::ranges::sort(heights);
    // The small box reaches 0.05 * 2 = 0.1 up and down from -10, so its faces are at -9.9 and
    // -10.1. In whole hundredths they can be compared exactly.
    EXPECT_EQ(heights, (std::vector<long>{-1010, -990}));
}

/// They stand at a point, and turn to whoever looks.
TEST(SimplePick, FindsTextsUnderACursorButNoneOnALineThatMeasures)
{
    QRTSupport::MakeCharacterFont();
    PickedView view;
    auto& text = view.Add(
        new QRT3DCustomRep(new QRT3DAnnotationTextGP({0, 0, 0}, QRTUnicodeString("Gap 24"), QRTAnchorBase, 0, 0), {}));
    text.SetBoundingElement(QRT3DBoundingSphere({}, 0, 1000));
    const QRTMathPoint2Df pixel = view.GetPixel({0, 0, 0});
    // The same render at the same pixel finds the text as a cursor would. Once it looks for all
    // faces along a line it must leave the text out, as a text has no surface in the model that
    // could be measured.
    for (const bool isLine : {false, true}) {
        QRTPickingNormalRender render(view.support, pixel.x, pixel.y - 2.5f, 0.1f, 0.1f, view.Reset());
        if (isLine)
            render.FindAllFaces();
        EXPECT_EQ(view.PickWith(render).GetPathCount(), isLine ? 0 : 1);
    }
}

/// Planes of the view and of filters, one in the other, in turned and scaled bags. What is drawn on top of all is left alone by
/// those of the view.
TEST(SimplePick, FindsWhatPlanesLeave)
{
    PickedView view;
    // The normals point to what stays: one filter keeps what is below z = 0, the other what is
    // left of x = 1, each in the frame of its own bag.
    const float below[] = {0, 0, -1}, leftwards[] = {-1, 0, 0}, origin[] = {0, 0, 0}, atOne[] = {1, 0, 0};
    const int values[6] = {};
    const auto makeFilter = [&](const float* point, const float* normal) {
        // Take adopts the reference that Create returns, so no further release is needed when the
        // test ends.
        return QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, point, normal, values));
    };
    const auto outerFilter = makeFilter(origin, below), innerFilter = makeFilter(atOne, leftwards);
    auto& outer = view.Add(new QRT3DFilterBagRep);
    auto* const inner = new QRT3DFilterBagRep;
    // Sends x to 2y and y to -2x, and doubles z. The planes turn with the bag, so a filter that
    // was applied in the frame of the world would cut elsewhere.
    outer.SetMatrix({{0, 2, 0}, {-2, 0, 0}, {0, 0, 2}, {10, 0, 0}}); // a quarter turn, twice as large
    const auto makeBox = [&](float x) {
        auto* const part = new QRT3DBagRep;
        QRT3DRep* const box = Boxes::MakeStoredBox();
        box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, 0)));
        part->AddChild(*box);
        return part;
    };
    // The box in the inner bag is cut by both planes. The one at x = -12 hangs directly in the
    // outer bag and is visited later, so it shows whether the inner plane is dropped again on the
    // way out.
    inner->AddChild(*makeBox(0));
    outer.AddChild(*inner);
    outer.AddChild(*makeBox(-12)); // after the inner planes

    // Takes places in the frame of the outer bag and moves them to the world, so that the
    // expectations below can be read without the turn and the scale.
    const auto countHits = [&](float x, float y) { // of the outer bag's frame
        return view.Pick(outer.GetMatrix()->operator*(QRTMathPointf(x, y, 0)), 1).GetPathCount();
    };
    // Reads the hits that countHits has just left in the view, and halves the height to undo the
    // scale of the bag. Something must be hit there, as GetBest needs an entry.
    const auto getHeight = [&](float x, float y) {
        countHits(x, y);
        return GetBest(view.hits)->GetGlobalIntersection().z / 2;
    };
    EXPECT_NEAR(getHeight(0.2f, 0.5f), 2, 0.01);
    outer.AddFilter(outerFilter.Get());
    EXPECT_NEAR(getHeight(0.2f, 0.5f), 0, 0.01) << "the upper half is gone";
    EXPECT_NEAR(getHeight(-10, 0.5f), 0, 0.01);
    inner->AddFilter(innerFilter.Get());
    EXPECT_NEAR(getHeight(0.2f, 0.5f), 0, 0.01);
    EXPECT_EQ(countHits(3, 0.5f), 0) << "cut by the inner plane";
    EXPECT_NEAR(getHeight(-10, 0.5f), 0, 0.01) << "the outer plane goes on";
    // Removes the outer plane only. The inner filter stays in its bag, which is why x = 3 still
    // finds nothing further down.
    outer.EmptyFilters();
    EXPECT_NEAR(getHeight(-10, 0.5f), 2, 0.01);

    // The same cut at height 0, now as a plane of the view and in the frame of the world.
    view.support.AddClippingPlane(1, origin, below, 0);
    // One hit where a whole box gives two: the face that closes the cut is opaque and hides the
    // bottom behind it.
    EXPECT_EQ(countHits(-10, 0.5f), 1);
    EXPECT_EQ(countHits(3, 0.5f), 0);
    const float line[] = {-20, 0, 5, 20, 0, 5};
    auto& onTop =
        view.Add(new QRT3DCustomRep(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), Boxes::GetLook(0, 0, 0, 0)));
    onTop.SetBoundingElement({{0, 0, 5}, 21, 0});
    EXPECT_EQ(view.Pick({-18, 0, 5}).GetPathCount(), 0) << "cut as all else";
    // This box reaches from height 8 to 12 and so lies wholly above the plane. The window of 250
    // takes in the line and all boxes at once, and none of the hits may come from this bag.
    auto& behind = view.Add(new QRT3DBagRep);
    behind.SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 10)));
    behind.AddChild(*makeBox(0));
    for (const QRTPickPath* hit : *view.Pick({0, 0, 5}, 250).GetPickPathList())
        EXPECT_NE((*hit)[0], &behind) << "cut, whatever stands before it";
    view.support.RemoveClippingPlane();
}

/// They are drawn through their faces, but not beyond the cut.
TEST(SimplePick, FindsNoHiddenEdgesThatAreCutAway)
{
    using namespace QRTViewMode;
    // A square with sides of 10 in the plane z = 0, with one normal for each corner. Its only
    // edge, from corner 0 to corner 1, runs along y = -5.
    const float corners[] = {-5, -5, 0, 5, -5, 0, 5, 5, 0, -5, 5, 0}, up[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    int border[] = {0, 3};
    constexpr char CopyAll = 1 | 4;
    auto* const face = new QRT3DFaceGP(corners, 12, up, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, CopyAll);
    PickedView view;
    QRTSurfacicRep& body = view.Add(QRTSurfacicRep::CreateRep());
    auto* const solid = new QRTGraphicAttributeSet;
    solid->SetType(QRTGraphicAttributeSet::SolidType);
    body.AddGeomFace(face, solid);
    body.AddGeomEdge(new QRT3DEdgeGP(face, nullptr, border, 2));
    QRTGraphicAttributeSet line;
    line.SetType(QRTGraphicAttributeSet::LineType);
    body.SetGeomEdgesAttribut(line);
    body.SetBoundingElement({{0, 0, 0}, 8, 0});
    // Hidden edges are drawn through faces, so they are also picked through them. The test makes
    // sure that this does not carry them past the plane as well.
    view.support.SetViewMode(Shading | Edges | HiddenEdges, 1);
    EXPECT_GT(view.Pick({0, -5, 0}).GetPathCount(), 0);
    // What has y above 0 stays. The edge at y = -5 goes, and the face can still be hit at y = 3.
    const float place[] = {0, 0, 0}, kept[] = {0, 1, 0};
    view.support.AddClippingPlane(1, place, kept, 0);
    EXPECT_EQ(view.Pick({0, -5, 0}).GetPathCount(), 0);
    EXPECT_EQ(view.Pick({0, 3, 0}).GetPathCount(), 1);
    view.support.RemoveClippingPlane();
}

/// One sees the cut there, though no surface lies in it. Where the upper part ends the lower one begins.
TEST(SimplePick, FindsTheCutOfASolid)
{
    const float place[] = {0, 0, 1}, kept[] = {0, 0, -1};
    const int unused = 0;
    const auto filter = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, place, kept, &unused));
    PickedView view;
    auto& scene = view.Add(new QRT3DFilterBagRep);
    scene.SetMatrix({{0, 2, 0}, {-2, 0, 0}, {0, 0, 2}, {10, 0, 0}}); // a quarter turn, twice as large
    scene.AddFilter(filter.Get());
    // The boxes are 4 high, so the lower one spans -6 to -2 and the upper one -2 to 2. The plane
    // at height 1 cuts only the upper one, which must own the hit.
    for (const float z : {-4.f, 0.f}) {
        auto* const part = new QRT3DBagRep;
        QRT3DRep* const box = Boxes::MakeStoredBox();
        box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, z)));
        part->AddChild(*box);
        scene.AddChild(*part);
    }
    // With the matrix, (1, 0.5, 1) becomes (9, 2, 2): a point in the plane and within the upper
    // box. The second point lies in the same plane but far outside of it, at (9, 40, 2), where no
    // cut face may be made up.
    const QRTMathPointf onCut = *scene.GetMatrix() * QRTMathPointf(1, 0.5f, 1),
                        beside = *scene.GetMatrix() * QRTMathPointf(20, 0.5f, 1);
    QRTPickPath& hit = *GetBest(view.Pick(onCut, 1));
    EXPECT_EQ(hit[1], (*scene.GetChildren())[1]);
    EXPECT_LT(hit.GetGlobalIntersection().DistanceTo(onCut), 1e-4f);
    EXPECT_GT(hit.GetGlobalNormal() * QRTMathVectorf(0, 0, 1), 0.99f);
    EXPECT_EQ(view.Pick(beside, 1).GetPathCount(), 0);

    // The filter has to go first, so that the plane of the view alone makes the cut. Both stand at
    // the same place, so the same hit is expected.
    scene.EmptyFilters();
    view.support.AddClippingPlane(1, onCut.Data(), kept, 0);
    QRTPickPath& hitInCutView = *GetBest(view.Pick(onCut, 1));
    EXPECT_EQ(hitInCutView[1], (*scene.GetChildren())[1]);
    EXPECT_LT(hitInCutView.GetGlobalIntersection().DistanceTo(onCut), 1e-4f);
    view.support.RemoveClippingPlane();
    scene.AddFilter(filter.Get());

    const float above[] = {0, 0, 30};
    // Changes the filter while it is already in the bag. At height 30 it is above everything, so
    // the next pick must show the real top, at 2 * 2 = 4 in the world, and not the earlier cut.
    filter->SetClippingPlane(1, above, kept, &unused); // in the air
    EXPECT_NEAR(GetBest(view.Pick(onCut, 1))->GetGlobalIntersection().z, 4, 0.01);
}

/// Smooth normals may lie in a face where it ends at a sharp edge, or even lean into the solid.
TEST(SimplePick, FindsTheCutOfASolidWhoseEdgesHaveSmoothNormals)
{
    // The corners of a face are stored in zigzag order, as for a strip, so the two triangles are
    // 0, 1, 3 and 0, 3, 2, written here as offsets.
    constexpr int triangles[] = {0, 3, 9, 0, 9, 6};
    enum { Bottom, Top, FaceCount = 6 };
    for (const int smooth : {Bottom, Top}) {
        auto* const box = new QRT3DCustomRep;
        for (int i = 0; i < FaceCount; ++i) {
            float points[12], normals[12];
            for (int k = 0; k < 4; ++k) {
                std::copy_n(&Boxes::vertices[3 * Boxes::corners[i][k]], 3, points + 3 * k);
                std::copy_n(Boxes::normals[i], 3, normals + 3 * k);
            }
            // Replaces the normal of one corner by one that lies nearly in the face and leans 0.05
            // against its true direction. Which side of the face is solid can then not be told
            // from this normal alone.
            if (i == smooth)
                std::copy_n(std::array{-1.f, 0.f, -0.05f * Boxes::normals[i][2]}.data(), 3, normals);
            // The arrays live for one round of the loop only, so vertices and normals both have to
            // be copied.
            box->AddGP(new QRT3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0,
                                       QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals),
                       Boxes::faceLook);
        }
        box->SetBoundingElement({{0, 0, 0}, 7, 0});
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        scene.AddChild(*box);
        // Each pair holds the height of the plane and the height that is seen. Above the box and
        // flush with its top the top itself is seen, at 2; within the box it is the cut, at 1.
        for (const auto& [height, seen] :
             {std::pair(2.5f, 2.f), {2.f, 2.f}, {1.f, 1.f}}) { // in the air, flush, and within
            const float place[] = {0, 0, height}, kept[] = {0, 0, -1};
            const int unused = 0;
            const auto filter =
                QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, place, kept, &unused));
            scene.AddFilter(filter.Get());
            ASSERT_GT(view.Pick({0.3f, 0.6f, seen}, 0.1f).GetPathCount(), 0) << smooth << height;
            EXPECT_NEAR(GetBest(view.hits)->GetGlobalIntersection().z, seen, 0.01) << smooth << height;
            // Without this the planes would pile up over the rounds. The lowest comes last, but
            // the bag should hold one filter at a time so that each round tests its own.
            scene.EmptyFilters();
        }
    }
}

/// However thin what is left, and whatever cuts it: no wall of the solid may be seen. Skins stay open.
TEST(SimplePick, FindsTheFaceOfEachCut)
{
    using Filters = std::vector<QRTRef<QRTVisFilter>>;
    // Puts all its planes into one filter. The second number of a pair is the way to what stays:
    // {1, -1} with {0.98, 1} keeps the slice between 0.98 and 1.
    const auto keep = [](const std::vector<std::pair<float, float>>& sides) { // below a height, or above it
        std::vector<float> points, normals;
        for (const auto& [height, way] : sides) {
            points.insert(points.end(), {0, 0, height});
            normals.insert(normals.end(), {0, 0, way});
        }
        const std::vector<int> values(sides.size());
        return QRTRef<QRTVisFilter>::Take(
            QRTVisClippingFilter::Create(static_cast<int>(sides.size()), points.data(), normals.data(), values.data()));
    };
    // Builds the same kind of cut from profiles. The way turns round after each one, so the
    // heights 1 and 0.98 with way -1 keep what is below the first and above the second.
    const auto section = [](std::initializer_list<float> heights, int way) {
        auto* const filter = QRTVisClippingSectionsFilter::Create();
        for (const float height : heights) {
            const float line[] = {-1, 0, height, 1, 0, height};
            const auto profile = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 1, 0}, way));
            profile->SetPolygon(2, line);
            filter->AddClippingGeom(profile.Get());
            way = -way;
        }
        return QRTRef<QRTVisFilter>::Take(filter);
    };
    struct Case
    {
        const char* what;
        Filters filters;
        // The height of the uppermost cut face in the frame of the box. The bag stretches z by 3,
        // so the picks and the checks multiply by that.
        float height; // of the face
    } cases[] = {
        {"a plane", {keep({{1, -1}})}, 1},
        {"a slice thinner than its walls", {keep({{1, -1}, {0.98f, 1}})}, 1},
        {"one plane below another", {keep({{1, -1}}), keep({{0.5f, -1}})}, 0.5f},
        {"a section", {section({1}, -1)}, 1},
        {"a slice between sections", {section({1, 0.98f}, -1)}, 1},
        {"a section below a plane", {keep({{1, -1}}), section({0.5f}, -1)}, 0.5f},
        {"a plane below a section", {section({1}, -1), keep({{0.5f, -1}})}, 0.5f},
    };
    for (const Case& c : cases)
        for (const float size : {1.f, -3.f})
            for (const auto& [isSolid, isInsideOut] : {std::pair(true, false), {true, true}, {false, false}}) {
                PickedView view;
                QRT3DBagRep* bag = &view.Add(new QRT3DBagRep);
                bag->SetMatrix({{size, 0, 0}, {0, 3, 0}, {0, 0, 3}, {}});
                // Each filter gets a bag of its own below the last one, and the pointer moves down
                // with it. The solid ends up in the innermost bag, where all the cuts apply.
                for (const auto& filter : c.filters) {
                    auto* const below = new QRT3DFilterBagRep;
                    below->AddFilter(filter.Get());
                    bag->AddChild(*below);
                    bag = below;
                }
                QRT3DRep* const box = isSolid ? Boxes::MakeBoxByNormals(isInsideOut)
                                              : new QRT3DCustomRep(new Roof, Boxes::GetLook(2, 0, 0, 0));
                box->SetBoundingElement({{0, 0, 0}, 7, 0});
                bag->AddChild(*box);
                QRTPickPathList& hits = view.Pick({0.3f, 0.6f, 3 * c.height}, 0.1f);
                if (!isSolid) {
                    for (const QRTPickPath* hit : *hits.GetPickPathList())
                        EXPECT_GT(std::abs(hit->GetGlobalIntersection().z - 3 * c.height), 0.1f) << c.what;
                    continue;
                }
                ASSERT_GT(hits.GetPathCount(), 0) << c.what << size;
                // The thin slice is 0.02 * 3 = 0.06 thick. A tolerance of 0.01 is small enough to
                // tell its upper face from its lower one.
                EXPECT_NEAR(GetBest(hits)->GetGlobalIntersection().z, 3 * c.height, 0.01) << c.what << size;
                EXPECT_GT(GetBest(hits)->GetGlobalNormal().z, 0.99f) << c.what << size;
                EXPECT_EQ(hits.GetPathCount(), 1) << c.what << size << ": the face where it ends is hit once";
                // The cut has no number among the faces of the solid, so the path must not claim
                // one.
                EXPECT_FALSE(GetBest(hits)->HasSubElement()) << c.what << size << ": the cut is none of its faces";
            }
}

/// One sees into it, and what lies in the plane.
TEST(SimplePick, FindsNoCutOfAShellWhetherItIsEditedOrNot)
{
    const float place[] = {0, 0, 1}, kept[] = {0, 0, -1};
    const int unused = 0;
    const auto filter = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, place, kept, &unused));
    for (const int isEdited : {0, 1}) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        scene.AddFilter(filter.Get());
        auto* const shell = new QRTSurfacicRep;
        const int corners[] = {0, 3, 9, 0, 9, 6};
        for (int i = 0; i < 6; ++i) {
            float points[12];
            for (int k = 0; k < 4; ++k)
                std::copy_n(&Boxes::vertices[3 * Boxes::corners[i][k]], 3, points + 3 * k);
            shell->AddGeomFace(
                new QRT3DFaceGP(points, 12, Boxes::normals[i], 3, corners, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                new QRTGraphicAttributeSet(Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, 200, 120, 40)));
        }
        shell->SetBoundingElement({{}, 7, 0});
        shell->SetEditMode(isEdited);
        scene.AddChild(*shell);
        ASSERT_GT(view.Pick({0.3f, 0.6f, 1}, 0.01f).GetPathCount(), 0) << isEdited;
        // The top is cut away at height 1, and the line goes through the opening down to the inner
        // side of the bottom, at -2. That is a real face, so it also has a sub-element.
        EXPECT_NEAR(GetBest(view.hits)->GetGlobalIntersection().z, -2, 0.01) << isEdited;
        EXPECT_TRUE(GetBest(view.hits)->HasSubElement()) << isEdited;
    }
}

/// As in pictures: the face of its cut covers that of another one, which ends in the plane.
TEST(SimplePick, FindsTheSolidThatIsCutWhereAnotherEndsInThePlane)
{
    using namespace FlushCut;
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const By by : {ByFilter, BySection, ByView}) {
            PickedView view(projection);
            // The eye looks at a slant, so the two faces in the plane do not owe their order to a
            // line that runs straight along their normal.
            view.camera->Set({-20, 30, 90}, {0.2f, -0.3f, -0.9f}, {0, 1, 0});
            auto& scene = view.Add(new QRT3DFilterBagRep);
            QRT3DRep* const shaft = Boxes::MakeBoxByNormals(false, {0.4f, 0.9f, 2});
            // Both faces have the same depth in the plane, so the depth alone cannot decide. The
            // shaft comes second and goes on through the plane, while the first box ends there.
            for (QRT3DRep* const box : {Boxes::MakeBoxByNormals(false), shaft}) {
                box->SetBoundingElement({{}, 9, 0});
                scene.AddChild(*box);
            }
            Add(by, Shoulder, -1, scene, view);
            // The places lie within the shaft, on either side of its middle, and the cut of the
            // shaft must win at each one.
            for (const float x : {-1.1f, -0.3f, 0.6f, 1.2f})
                for (const float y : {-2.f, -0.7f, 0.1f, 1.9f}) {
                    ASSERT_GT(view.Pick({x, y, Shoulder}, 0.01f).GetPathCount(), 0);
                    EXPECT_EQ((*GetBest(view.hits))[1], shaft) << "by " << by << " at " << x << ", " << y;
                }
        }
}

/// One sees what stands behind, from either side, though that face lies in the plane. Where the solid stays so does the face, and so
/// do sheets.
TEST(SimplePick, FindsNothingOfASolidInThePlaneThatTakesIt)
{
    using namespace FlushCut;
    enum Part { Step, StepInsideOut, Sheet };
    // The plane stands at Shoulder or a little further towards the side that is kept. With way = 1
    // the upper side stays, so the shoulder and all below it go; with way = -1 the lower side
    // stays and the cut closes it.
    const auto check = [&](By by, Part kind, float over, float size, float way) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        scene.SetMatrix({{0, size, 0}, {-size, 0, 0}, {0, 0, size}, {}});
        auto* const place = new QRT3DBagRep;
        // The sheet is made at height 0 and lifted into the plane, while the step already has its
        // shoulder there.
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, kind == Sheet ? Shoulder : 0)));
        place->AddChild(*(kind == Sheet ? Boxes::MakeCutOut({255, 255}) : MakeStep(kind == StepInsideOut)));
        scene.AddChild(*place);
        Add(by, Shoulder + over * way, way, scene, view);
        // The camera stands above and below in turn. A face that is wrongly left in the plane may
        // be hidden from one side by what else is there, but not from both.
        for (const float side : {1.f, -1.f}) {
            view.camera->Set({0, 0, side * 100}, QRTMathDirectionf(0, 0, -side), {0, 1, 0});
            const auto isHit = [&](float x, float y, float half) {
                return view.Pick(*scene.GetMatrix() * QRTMathPointf(x, y, Shoulder), half).GetPathCount() > 0;
            };
            const std::string what = "by " + std::to_string(by) + " of " + std::to_string(kind) + ", " +
                                     std::to_string(over) + " over it, as large as " + std::to_string(size) +
                                     ", kept " + std::to_string(way) + ", from " + std::to_string(side);
            // At x = 3 there is only the shoulder, without the upper part of the step. So
            // something is hit there if the lower side stays, or if the part is a sheet, which
            // stays whatever the way. At x = 0.3 the upper part stands too, so there is a hit in
            // each case.
            EXPECT_EQ(isHit(3, 0.6f, 0.1f), kind == Sheet || way < 0) << what;
            EXPECT_TRUE(isHit(0.3f, 0.6f, 0.1f)) << what;
            if (kind == Sheet)
                continue;
            if (way > 0) {
                // The border of the shoulder is at y = 3 and its corner at (5, 3). These places
                // are 0.1 outside with a window that reaches over the border, so an edge left
                // behind would be caught.
                EXPECT_FALSE(isHit(3, 3.1f, 2)) << what << ": beside an edge";
                EXPECT_FALSE(isHit(5.1f, 3.1f, 2)) << what << ": beside a corner";
            }
            const auto isLine = [](const QRTPickPath* hit) { return hit->GetDimension() == 1; };
            // Called for the hits that it leaves in the view; its answer is of no use here.
            isHit(3, 3, 2);
            // Only with the plane exactly in the shoulder does the edge lie in it and share the
            // fate of the solid. When the plane is moved, the edge is on the side that goes for
            // either way, so no edge is expected by this check.
            if (over == 0) {
                EXPECT_EQ(std::ranges::any_of(*view.hits.GetPickPathList(), isLine), way < 0) << what << ": on an edge";
            }
        }
    };
    for (const By by : {ByFilter, BySection, ByView})
        for (const float size : {1.f, 3.f})
            for (const float way : {1.f, -1.f}) {
                check(by, Sheet, 0, size, way);
                for (const Part kind : {Step, StepInsideOut})
                    for (const float over : {0.f, 0.001f, 0.004f})
                        check(by, kind, over, size, way);
            }
}

/// Of a block 40 high three millimetres stay.
TEST(SimplePick, FindsWhatACutLeavesKilometresFromTheOrigin)
{
    using namespace FlushCut;
    // Near four million neighbouring floats are 0.25 apart. Planes and corners that are moved to
    // the world before they are compared lose all finer digits.
    constexpr float Place = 4e6f;
    for (const By by : {ByFilter, BySection}) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        scene.SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, Place)));
        auto* const block = new QRT3DBagRep;
        // Tenfold, the box reaches from -20 to 20. The cut at -17 keeps what is below it, a plate
        // from -20 to -17, and the pick aims at its upper face.
        block->SetMatrix({{10, 0, 0}, {0, 10, 0}, {0, 0, 10}, {}});
        block->AddChild(*Boxes::MakeStoredBox());
        scene.AddChild(*block);
        Add(by, -17, -1, scene, view);
        view.camera->SetExactly({0, 0, Place + 100}, {0, 0, -1}, {0, 1, 0});
        EXPECT_GT(view.Pick({1, 1, Place - 17}).GetPathCount(), 0) << by;
    }
}

/// A block of four centimetres, cut through its middle. One looks at it closely.
TEST(SimplePick, FindsNothingOfWhatACutTakesFromAModelInMetres)
{
    using namespace FlushCut;
    constexpr float Millimetre = 0.001f;
    for (const By by : {ByFilter, BySection, ByView}) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        auto* const block = new QRT3DBagRep;
        // The box becomes 40 millimetres high, from -0.02 to 0.02 in metres, so a tolerance meant
        // for millimetres would be as large as the part itself.
        block->SetMatrix({{10 * Millimetre, 0, 0}, {0, 10 * Millimetre, 0}, {0, 0, 10 * Millimetre}, {}});
        block->AddChild(*Boxes::MakeStoredBox());
        scene.AddChild(*block);
        Add(by, 0, -1, scene, view);
        // The eye is exactly at the height of the cut. A line from there to a place above it stays
        // above all the way, and one to a place below stays below, so the sign of the height alone
        // decides what is found.
        view.camera->Set({0, -100 * Millimetre, 0}, {0, 1, 0}, {0, 0, 1});
        view.camera->SetTarget({0, 0, 0});
        // Half a millimetre to either side of the cut is close enough to show a tolerance that is
        // too wide, and three millimetres show a cut that is missing altogether.
        for (const float height : {-3.f, -0.5f, 0.5f, 3.f})
            EXPECT_EQ(view.Pick({Millimetre, 0, height * Millimetre}, 0.01f).GetPathCount() > 0, height < 0)
                << height << " mm over the cut by " << by;
    }
}

TEST(SimplePick, FindsFacesHoweverSmall)
{
    constexpr float Micrometre = 1e-6f; // of a model in metres
    // The first triangle has sides of half a millimetre and a finer tolerance from its bag; the
    // second is 250 times smaller and goes without. Neither may be dropped as if it had no area.
    for (const auto& [size, toleranceScale] : {std::pair(500 * Micrometre, 0.001f), {2 * Micrometre, 1.f}}) {
        const float vertices[] = {0, 0, 0, size, 0, 0, 0, size, 0};
        const int corners[] = {0, 3, 6};
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRepWithToleranceScale);
        scene.SetToleranceScale(toleranceScale);
        auto* const body = new QRTSurfacicRep;
        auto* const face = new QRT3DFaceGP(vertices, 9, nullptr, 0, corners, 1, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, char{1});
        body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
        // The bounds come from the face itself, since a fixed radius would be far too large for a
        // part of this size.
        body->SetBoundingElement({QRTMathPointf(face->GetSphereCenter()), face->GetSphereRadius(), 0});
        scene.AddChild(*body);
        // The distance grows with the size, so both triangles look equally large on the screen.
        // Only the smallness of the numbers is tested, not that of the picture.
        view.camera->Set({0, 0, 20 * size}, {0, 0, -1}, {0, 1, 0});
        view.camera->SetTarget({0, 0, 0});
        EXPECT_EQ(view.Pick({size / 5, size / 5, 0}, 0.01f).GetPathCount(), 1) << size;
    }
}

/// As through its other faces: the wall behind it follows. A block of glass may have an opaque one.
TEST(SimplePick, SeesThroughTheCutOfGlass)
{
    constexpr int FaceCount = 6, Bottom = 0;
    const float place[] = {0, 0, 1}, kept[] = {0, 0, -1};
    const int unused = 0;
    // What the group above passes on: nothing, or its own transparency, which then overrides that
    // of the faces below.
    enum Lent { Nothing, Glass, Opaque };
    const struct
    {
        const char* what;
        // The bottom has its own setting, as it is the wall that is seen through the cut. An
        // opaque bottom does not make the cut opaque: the third case expects a cut of glass before
        // an opaque wall.
        bool isGlass, isBottomGlass;
        Lent lent;
        bool isCutGlass, isWallGlass;
    } cases[] = {
        {"opaque", false, false, Nothing, false, false},
        {"glass", true, true, Nothing, true, true},
        {"glass with an opaque wall", true, false, Nothing, true, false},
        {"glass by its group", false, false, Glass, true, true},
        {"opaque by its group", true, true, Opaque, false, false},
    };
    const auto check = [&](const auto& c, bool isBody) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        scene.AddFilter(
            QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, place, kept, &unused)).Get());
        scene.SetTransparentMode(c.lent == Glass);
        // Inheritance is on for Opaque too. The group is not transparent then, and by passing that
        // on it makes faces of glass opaque.
        scene.SetInheritanceMode(c.lent == Nothing ? 0 : QRTInheritance::Alpha);
        auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
        // The same faces and looks are built a second time as a body, so that both kinds of rep
        // are held to the same expectations.
        auto* const body = new QRTSurfacicRep;
        body->SetGraphicAttributeSet(Boxes::faceLook); // of a solid
        for (int face = 0; face < FaceCount; ++face) {
            QRTGraphicAttributeSet look = Boxes::faceLook;
            look.SetTransparentMode(face == Bottom ? c.isBottomGlass : c.isGlass);
            box->SetAttribut(face, look);
            // Copies the primitive, as the one in the box belongs to the box and one of the two
            // reps is destroyed below.
            body->AddGeomFace(new QRT3DFaceGP(*static_cast<QRT3DFaceGP*>(box->GetGP(face))),
                              new QRTGraphicAttributeSet(look));
        }
        QRT3DRep* const parts[] = {box, body};
        for (QRT3DRep* const part : parts)
            part->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        scene.AddChild(*parts[isBody]);
        // The rep that was not added has no parent that would free it. This is possible without
        // harm to the other one because they share no primitives.
        parts[!isBody]->Destroy();

        QRTPickPathList& hits = view.Pick({0.3f, 0.6f, 1}, 0.1f);
        const QRTPickPath& cut = *GetBest(hits);
        EXPECT_NEAR(cut.GetGlobalIntersection().z, 1, 0.01) << c.what << isBody;
        EXPECT_EQ(cut.IsSeenThrough(), c.isCutGlass) << c.what << isBody;
        // Through glass the line goes on to the wall behind, which makes two hits. An opaque cut
        // ends it after one.
        EXPECT_EQ(hits.GetPathCount(), c.isCutGlass ? 2 : 1) << c.what << isBody;
        if (hits.GetPathCount() < 2)
            return;
        // Safe to read as the second by depth, because GetBest has sorted the list above.
        const QRTPickPath& wall = *(*hits.GetPickPathList())[1];
        EXPECT_EQ(wall.GetCurrentSubElement(), Bottom) << c.what << isBody;
        EXPECT_EQ(wall.IsSeenThrough(), c.isWallGlass) << c.what << isBody;
    };
    for (const auto& c : cases)
        for (const bool isBody : {false, true})
            check(c, isBody);
}

/// Who clicks on a cut part gets it where it is seen: on the face that closes it there.
TEST(SimplePick, FindsWhatSectionsLeave)
{
    const auto filter = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create());
    // Takes away the corner where x, y and z are all above 0, in the frame of the bag.
    const auto corner = QRTRef<QRTVisClippingTrihedron>::Take(
        QRTVisClippingTrihedron::Create({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1));
    filter->AddClippingGeom(corner.Get());
    PickedView view;
    auto& bag = view.Add(new QRT3DFilterBagRep);
    bag.SetMatrix(QRT4x4Matrix(QRTMathVectorf(7, 0, 0))); // the filter stands in it
    bag.AddFilter(filter.Get());
    for (const auto make : {Boxes::MakeStoredBox, Boxes::MakePackedBox}) {
        QRT3DRep& box = *make();
        box.SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        bag.AddChild(box);
        struct Case
        {
            // Less the shift of 7 the places are at x = -2 and x = 2. Only (2, 1.5) lies in the
            // corner that is gone, so there the cut is seen at height 0; at the other three the
            // top remains, at 2.
            float x, y, height;
        } cases[] = {{5, -1.5f, 2}, {9, 1.5f, 0}, {9, -1.5f, 2}, {5, 1.5f, 2}};
        for (const Case& c : cases) {
            QRTPickPathList& hits = view.Pick({c.x, c.y, c.height}, 1);
            ASSERT_FALSE(hits.GetPickPathList()->IsEmpty()) << c.x << " " << c.y;
            EXPECT_NEAR(GetBest(hits)->GetGlobalIntersection().z, c.height, 0.01) << c.x << " " << c.y;
        }
        // Turns the section round, so that only the corner is left. The filter is already in use,
        // and the next pick has to notice the change.
        corner->SetClippingOrientation(-1);
        EXPECT_TRUE(view.Pick({5, -1.5f, 2}, 1).GetPickPathList()->IsEmpty()) << "only the corner is left";
        // Must be put back, since the same section serves the second kind of box in the next
        // round.
        corner->SetClippingOrientation(1);
        // The box is taken out before it is destroyed, so that the bag keeps no pointer to it and
        // the next box stands there alone.
        bag.RemoveChild(box);
        box.Destroy();
    }
}

/// Seen from above, over an L: the walls of the scissor stand upright, so what is higher seems to lie further out.
TEST(SimplePick, FindsWhatScissorsLeave)
{
    // An L that lacks the quarter where x and y are above 0 and ends at x = 4. The box reaches x =
    // 5, so a strip of it is cut off as well.
    const float polygon[] = {-9, -9, 4, -9, 4, 0, 0, 0, 0, 9, -9, 9};
    const auto filter = QRTRef<QRTVisPolygonalScissorFilter>::Take(
        QRTVisPolygonalScissorFilter::Create(6, polygon, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {}));
    PickedView view;
    auto& bag = view.Add(new QRT3DFilterBagRep);
    bag.SetMatrix(QRT4x4Matrix(QRTMathVectorf(7, 0, 0))); // the filter stands in it
    bag.AddFilter(filter.Get());
    QRT3DRep& box = *Boxes::MakeStoredBox();
    box.SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    bag.AddChild(box);
    // The places are in the frame of the filter. (3, 2) is in the missing quarter; (4.8, -2) is on
    // the box but beyond the L; (3.95, -2) is just within its border.
    for (const auto& [x, y, isThere] : {std::tuple(-3.f, 2.f, true),
                                        {3.f, -2.f, true},
                                        {3.f, 2.f, false},
                                        {4.8f, -2.f, false},
                                        {3.95f, -2.f, true}}) {
        EXPECT_EQ(!view.Pick({7 + x, y, 2}, 0.2f).GetPickPathList()->IsEmpty(), isThere) << x << " " << y;
    }
    EXPECT_EQ(view.Pick<QRTPickingNoOutsideRender>({7, 0, 2}, 200).GetPathCount(), 1);
    const float far[] = {20, 20, 30, 20, 30, 30};
    // Moves the scissor off the box, which spans -5 to 5 in that frame, to a triangle that starts
    // at 20. With a window of 200 the bounds of the box still lie in it, so only the scissor can
    // rule the part out.
    filter->SetPolygonAndPlane(3, far, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {});
    EXPECT_EQ(view.Pick<QRTPickingNoOutsideRender>({7, 0, 2}, 200).GetPathCount(), 0) << "nobody sees it";
}

/// Two triangles share the diagonal of each face.
TEST(SimplePick, FallsThroughNoSeam)
{
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
        PickedView view(projection);
        QRT3DRep& box = view.Add(Boxes::MakePackedBox());
        box.SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        for (int i = -45; i <= 45; ++i) {
            // Goes along both diagonals of the top from -0.9 to 0.9 of their length, and so leaves
            // the corners out. One of the two is the seam, whichever way the face was divided.
            const float along = static_cast<float>(i) / 50;
            for (const float turn : {-1.f, 1.f})
                EXPECT_EQ(view.Pick({5 * along, 3 * along * turn, 2}, 0.001f).GetPathCount(), 2) << i << ' ' << turn;
        }
    }
}

namespace {

// Takes points as a flat list and triangles as offsets into it, and gives no normals. The vertices
// are copied, so callers may pass lists that end with the call. The sphere suits parts near the
// origin; others must set their own afterwards.
QRT3DRep* MakeSurface(const std::vector<float>& points, const std::vector<int>& triangles)
{
    auto* const rep =
        new QRT3DCustomRep(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), nullptr, 0, triangles.data(),
                                           static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                           Boxes::faceLook);
    rep->SetBoundingElement({{0, 0, 0}, 15, 0});
    return rep;
}

/// Each vertex is computed by itself, so that those of a pole, and those of the seam at y = 0, differ in their last bits.
template <class Number>
QRT3DRep* MakeBall(float radius)
{
    constexpr int Rows = 24, Columns = 48;
    constexpr Number Pi = std::numbers::pi_v<Number>;
    std::vector<float> points;
    std::vector<int> triangles;
    // Both loops include their last value, which gives 25 * 49 vertices. The last column repeats
    // the first one and each pole is there 49 times, as separate points that are nearly but not
    // exactly equal.
    for (int row = 0; row <= Rows; ++row)
        for (int column = 0; column <= Columns; ++column) {
            const Number up = Pi * row / Rows - Pi / 2, round = 2 * Pi * column / Columns - Pi;
            for (const Number x : {std::cos(up) * std::cos(round), std::cos(up) * std::sin(round), std::sin(up)})
                points.push_back(static_cast<float>(radius * x));
            // Offsets of the four corners of a cell: b is one column further, d one row up, c
            // both. For row 1 and column 2 they are a = 153, b = 156, d = 300 and c = 303. At the
            // poles two corners fall together and one of the two triangles has hardly any area.
            const int a = 3 * (row * (Columns + 1) + column), b = a + 3, d = a + 3 * (Columns + 1), c = d + 3;
            if (row < Rows && column < Columns)
                triangles.insert(triangles.end(), {a, b, c, a, c, d});
        }
    return MakeSurface(points, triangles);
}

} // namespace

TEST(SimplePick, HitsBallsAtTheirPolesAndSeams)
{
    constexpr float Radius = 6;
    // Computed in double and then rounded, the copies of a point differ less than when computed in
    // float. Both kinds must be closed for a ray.
    for (const bool isDouble : {true, false})
        for (const QRTMathVectorf& place : {QRTMathVectorf(), QRTMathVectorf(1003.7f, -2001.3f, 0)}) {
            PickedView view(QRTParallelProjection);
            view.camera->Set(QRTMathPointf(0, 0, 100) + place, {0, 0, -1}, {0, 1, 0});
            auto& bag = view.Add(new QRT3DBagRep);
            bag.SetMatrix(QRT4x4Matrix(place));
            bag.AddChild(isDouble ? *MakeBall<double>(Radius) : *MakeBall<float>(Radius));
            // Starts at the pole and goes along the negative x axis. The seam lies there, because
            // the columns start and end at an angle of pi, so each ray runs into doubled points.
            for (float x = 0; x > -Radius; x -= 0.5f) {
                const QRTMathPointf at = QRTMathPointf(x, 0, 0) + place;
                // The height of the ball over that place; for x = -3 it is the root of 27, about
                // 5.2. The tolerance below leaves room for triangles that are flatter than the
                // ball.
                const float height = std::sqrt(Radius * Radius - x * x);
                int above = 0, below = 0;
                for (const QRTPickPath* hit : *view.Pick<QRTPickingNormalRender>(at, 0.0001f).GetPickPathList()) {
                    const float z = hit->GetGlobalIntersection().z;
                    EXPECT_NEAR(std::abs(z), height, 0.1f) << isDouble << ' ' << place.x << ' ' << x;
                    ++(z > 0 ? above : below);
                }
                // At least one hit on either side is needed. Had the ray slipped through a seam,
                // one of the two would be missing.
                EXPECT_TRUE(above && below) << isDouble << ' ' << place.x << ' ' << x;
                QRTPickPathList& hits = view.Pick(at, 0.0001f);
                EXPECT_TRUE(hits.GetPathCount() && GetBest(hits)->GetGlobalIntersection().z > 0)
                    << isDouble << ' ' << place.x << ' ' << x;
            }
        }

    // Two triangles face each other over a slit that is 0.0002 wide. Whatever leeway closes the
    // seams of the ball must be smaller than the 0.0001 from the middle of the slit to either
    // side.
    constexpr float Gap = 1e-4f;
    PickedView view(QRTParallelProjection);
    view.Add(MakeSurface({-9, 0, 0, -Gap, -9, 0, -Gap, 9, 0, 9, 0, 0, Gap, 9, 0, Gap, -9, 0}, {0, 3, 6, 9, 12, 15}));
    EXPECT_EQ(view.Pick({0, 0, 0}, 0.01f).GetPathCount(), 0) << "a slit is no seam";
    EXPECT_EQ(view.Pick({2 * Gap, 0, 0}, 0.01f).GetPathCount(), 1);
}

/// As one measures in a plane of symmetry. Groups turn walls into it, but for the last bits of their corners.
TEST(SimplePick, MeasuresAlongWallsOnlyWhereTheyAre)
{
    constexpr float Side = 1000;
    for (int degrees = 1; degrees < 90; ++degrees) {
        const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180, sine = std::sin(angle),
                    cosine = std::cos(angle);
        std::vector<float> points;
        for (const auto& [y, z] : {std::pair(-5.f, -200.f), {5.f, -200.f}, {5.f, 200.f}, {-5.f, 200.f}})
            points.insert(points.end(), {Side * cosine + z * sine, y, z * cosine - Side * sine});
        PickedView view(QRTParallelProjection);
        view.camera->Set({Side, 0, 10000}, {0, 0, -1}, {0, 1, 0});
        // The eye is 10000 above the place that is measured, so the planes are set wide enough for
        // the wall and for a good way behind it.
        view.camera->SetModelNearAndFarPlanes(1, 20000);
        auto& bag = view.Add(new QRT3DBagRep);
        bag.SetMatrix(QRT4x4Matrix({cosine, 0, sine}, {0, 1, 0}, {-sine, 0, cosine}, {}));
        QRT3DRep& wall = *MakeSurface(points, {0, 3, 6, 0, 6, 9});
        // The middle is the point that the matrix turns to (1000, 0, 0). The corners are the root
        // of 200 * 200 + 25 from it, just over 200.
        wall.SetBoundingElement({{Side * cosine, 0, -Side * sine}, 201, 0});
        bag.AddChild(wall);
        for (const float y : {-3.f, 0.f, 1.7f})
            for (const QRTPickPath* hit : *view.Pick<QRTPickingNormalRender>({Side, y, 0}, 0.0001f).GetPickPathList())
                EXPECT_LE(std::abs(hit->GetGlobalIntersection().z), 200.1f) << degrees << ' ' << y;
    }
}

/// Wide bags, nested and strewn; their children move, come and go, are hidden and highlighted between the picks.
TEST(SimplePick, ChoosesOnlyWhatAFullWalkWouldHit)
{
    PickedView view;
    // The fixed seed makes the run repeat itself, so a round that fails can be looked at again.
    std::mt19937 random(11);
    const auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    const auto getPlace = [&] {
        return QRT4x4Matrix(QRTMathVectorf(between(-3, 3), 0, between(-3, 3)), QRTMathPointf()) *
               QRT4x4Matrix(QRTMathVectorf(between(-50, 50), between(-40, 40), between(-40, 40)));
    };
    // Two leaves are shared by all parts, which makes many parents for each. So they must outlive
    // every part that is destroyed below.
    QRT3DRep* const shapes[] = {Boxes::MakeStoredBox(), Boxes::MakePackedBox()};
    for (QRT3DRep* shape : shapes)
        shape->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
    const auto makePart = [&] {
        auto* const part = new QRT3DBagRep;
        part->SetMatrix(getPlace());
        part->AddChild(*shapes[random() % 2]);
        if (random() % 4 == 0)
            part->SetInheritanceMode(4);
        return part;
    };
    std::vector<QRT3DBagRep*> bags;
    // The bags differ in width, so that wide ones, for which a choice of children pays, and narrow
    // ones are both walked. The smallest count sets the range of indices used for the edits.
    for (const int count : {1500, 300, 70}) {
        bags.push_back(&view.Add(new QRT3DBagRep));
        for (int i = 0; i < count; ++i)
            bags.back()->AddChild(*makePart());
    }

    for (int round = 0; round < 200; ++round) {
        const QRTMathPointf at(between(-40, 40), between(-30, 30), 0);
        // Every tenth round, beginning with the first, takes a large window that holds many parts;
        // the others take one of the size of a cursor.
        const float half = round % 10 ? 4 : 60;
        // The hits are copied here, because the next pick fills the same list. The comparison
        // comes before the edits, so round 0 tests the scene as it was built.
        const std::vector<Hit> hits = GetHits(view.Pick(at, half));
        ASSERT_EQ(hits, GetHits(view.Pick<PlainRender>(at, half))) << round;
        for (int edit = 0; edit < 5; ++edit) {
            QRT3DBagRep& bag = *bags[random() % bags.size()];
            // Each bag has at least 70 children at any time, because the last kind of edit adds a
            // part for each one it removes. So this index is valid in all three.
            auto& part = static_cast<QRT3DBagRep&>(*(*bag.GetChildren())[static_cast<int>(random() % 70)]);
            switch (random() % 5) {
            case 0:
                part.SetMatrix(getPlace());
                break;
            case 1:
                part.SetShowMode(!part.IsHidden(), 0);
                break;
            case 2:
                part.SetHighlightMode(!part.GetGraphicAttributeSet().IsHighlighted(), 0);
                break;
            case 3:
                part.SetPickMode(random() % 2);
                break;
            default:
                bag.RemoveChild(part);
                // The shared shape is taken out before the part is destroyed, so that destroying
                // the part does not reach it. The new part goes to the end of the bag, which also
                // shifts the places of those behind the old one.
                part.RemoveChild(*part.GetChildren()->operator[](0));
                part.Destroy();
                bag.AddChild(*makePart());
            }
        }
    }
}

/// Frames let the group above hold them all: what the group itself kept for picks goes then.
TEST(SimplePick, FindsPartsOfAWideGroupBetweenFramesThatDrawItWithOthers)
{
    PickedView view;
    auto& scene = view.Add(new QRT3DBagRep);
    auto* const group = new QRT3DBagRep;
    scene.AddChild(*group);
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
    // The parts form a grid of 40 columns, from -20 to 19 in x and from -14 to 13 in y, and all
    // share one box. So many lie over the origin.
    for (int i = 0; i < 1100; ++i) {
        auto* const part = new QRT3DBagRep;
        part->SetMatrix(
            QRT4x4Matrix(QRTMathVectorf(static_cast<float>(i % 40 - 20), static_cast<float>(i / 40 - 14), 0)));
        part->AddChild(*box);
        group->AddChild(*part);
    }
    const std::vector<Hit> hits = GetHits(view.Pick({0, 0, 0}));
    // Makes sure that the comparison below is not one of two empty lists.
    EXPECT_FALSE(hits.empty());
    // Lets the scene pack all leaves below it, the wide group's included. The pick after that can
    // no longer use what the group had kept and must come to the same hits.
    scene.GetPacker().GetBlock(scene); // as a frame does
    EXPECT_EQ(GetHits(view.Pick({0, 0, 0})), hits);
}

namespace {

/// Rolling hills, 60 by 60, of so many points on a side.
struct Hills
{
    // Lays out the points row by row and joins them either as single triangles or as one strip for
    // each pair of rows. Both describe the same surface, so the same places must be found on
    // either.
    Hills(unsigned width, bool isShuffled, bool isInStrips)
    {
        std::vector<std::array<unsigned, 3>> triangles;
        std::vector<unsigned> strips;
        for (unsigned y = 0; y < width; ++y)
            for (unsigned x = 0; x < width; ++x) {
                // Points start at -30 and are 60 / width apart, so the last one stays one step
                // short of 30. With a width of 60 they are 1 apart and end at 29.
                const float u = 60 * static_cast<float>(x) / static_cast<float>(width) - 30,
                            v = 60 * static_cast<float>(y) / static_cast<float>(width) - 30;
                points.insert(points.end(), {u, v, 8 * std::sin(u / 3) * std::cos(v / 4)});
                const unsigned here = y * width + x;
                // The last row and the last column have no neighbour further on, so they start no
                // cell. Each other point gives the two triangles of the cell above and to the
                // right of it.
                if (y + 1 < width && x + 1 < width)
                    triangles.insert(triangles.end(),
                                     {{here, here + 1, here + width}, {here + 1, here + width + 1, here + width}});
                if (y + 1 < width)
                    strips.insert(strips.end(), {here, here + width});
            }
        const std::vector<unsigned> lengths(width - 1, 2 * width);
        if (isShuffled)
            std::shuffle(triangles.begin(), triangles.end(), std::mt19937(1));
        face = isInStrips ? new QRTViz3DFace(nullptr, 0, strips.data(), width - 1, lengths.data(), nullptr, 0, nullptr,
                                             2, nullptr, 1)
                          : new QRTViz3DFace(triangles.data(), static_cast<unsigned>(triangles.size()), nullptr, 0,
                                             nullptr, nullptr, 0, nullptr, 2, nullptr, 1);
        auto** const faces = new QRTVizPrimitive* [1] { face };
        auto** const sets =
            new QRTVizPrimitiveSet* [1] { new QRTVizSimplePrimitiveSet(1, faces, &Boxes::faceLook, QRTVizFaces, 0) };
        auto* const buffer =
            new QRTVizOptimizedVertexBuffer(width * width, 0, points.data(), nullptr, nullptr, 0, nullptr, nullptr);
        view.Add(QRTVizVertexBufferRep::CreateRep(buffer, 1, sets)).SetBoundingElement({{0, 0, 0}, 45, 0});
        buffer->Release();
        // Looks at the middle from the side and above, so a ray may pass through one hill and meet
        // another behind it.
        view.camera->Set({60, 0, 50}, QRTMathDirectionf(-6, 0, -5), {0, 0, 1});
    }

    /// By the test of each triangle alone, the nearest first.
    std::vector<QRTMathPointf> FindPlaces(const QRTMathPointf& at) const
    {
        // Gives the expected answer without any structure for searching: it asks every triangle
        // and sorts what it met. The list is empty if the ray meets nothing, so callers that read
        // the first place need one that is on the hills.
        QRTMathPointf near, far;
        const QRTMathPoint2Df pixel = view.GetPixel(at);
        view.camera->ComputeModelFromPixel(pixel.x, pixel.y, near, far, PickedView::Width, PickedView::Height,
                                           view.support.GetMMInSupportUnit(), view.support.GetRatioWH());
        std::vector<float> depths;
        // Spans the whole way from the near to the far plane and is not brought to length 1. A
        // depth is thus a fraction of that way, and near + ray * depth gives the place back.
        const QRTMathVectorf ray = far - near;
        QRTInternal::ForEachTriangle(*face, [&](unsigned i, unsigned j, unsigned k, int) {
            const QRTInternal::TriangleOnRay triangle(&points[i], &points[j], &points[k]);
            if (triangle.IsMet(near, ray, triangle.normal * ray))
                depths.push_back(triangle.GetDepth(near, ray));
            // The answer false lets the loop go on to the next triangle; stopping at the first one
            // met would lose the others.
            return false;
        });
        std::ranges::sort(depths);
        std::vector<QRTMathPointf> places;
        for (const float depth : depths)
            places.push_back(near + ray * depth);
        return places;
    }

    PickedView view;
    std::vector<float> points;
    QRTViz3DFace* face;
};

} // namespace

/// Of more than some hundred triangles a ray looks at few.
TEST(SimplePick, FindsTheSameOnLargeFaces)
{
    for (const bool isShuffled : {false, true})
        for (const bool isInStrips : {false, true}) {
            Hills hills(60, isShuffled, isInStrips);
            for (int i = 0; i < 100; ++i) {
                const QRTMathPointf at(static_cast<float>(i % 10) * 5 - 22.3f, static_cast<float>(i / 10) * 5 - 23.1f,
                                       0);
                const std::vector<QRTMathPointf> places = hills.FindPlaces(at);
                QRTPickPathList& hits = hills.view.Pick(at, 0.01f);
                ASSERT_EQ(hits.GetPathCount(), 1) << i;
                // The ordinary pick tells only the nearest place, which is the first after sorting
                // by depth. Reading it with at makes a ray that misses the hills an error instead
                // of a stray read.
                EXPECT_LT(GetBest(hits)->GetIntersection().DistanceTo(places.at(0)), 0.05f) << i;

                // Fills the same list that hits refers to, so the checks below already see the
                // results of this second pick.
                hills.view.Pick<QRTPickingNormalRender>(at, 0.0001f).SortGraphicAttributeSet(QRTPickByDepth);
                // Along a line each crossing counts, so the number must agree with the full search
                // before the places are compared one by one.
                ASSERT_EQ(hits.GetPathCount(), places.size()) << i;
                for (std::size_t place = 0; place < places.size(); ++place) {
                    const QRTPickPath& hit = *(*hits.GetPickPathList())[static_cast<int>(place)];
                    EXPECT_LT(hit.GetIntersection().DistanceTo(places[place]), 0.05f) << i;
                }
            }
        }
}

/// Maps of thicknesses ask thousands of times.
TEST(NormalPick, TakesNoLongerOnLargeFaces)
{
    Hills hills(400, false, false);
    // The argument carries only the type of the render and is null; nothing reads it. It lets one
    // lambda measure two kinds of picks.
    const auto measure = [&]<class Render>(Render*) {
        // Not measured: the work that is done once for a face would otherwise fall into the time
        // of the first kind of pick.
        hills.view.Pick<Render>({3, 2, 0}, 0.0001f); // prepares the face
        const std::clock_t start = std::clock();
        for (int i = 0; i < 20; ++i)
            hills.view.Pick<Render>({static_cast<float>(i) - 9.7f, 2.1f, 0}, 0.0001f);
        return std::clock() - start;
    };
    const std::clock_t simple = measure(static_cast<QRTPickingRender*>(nullptr));
    // The two times are taken on the same machine and face, so their ratio is tested rather than a
    // number of seconds. Looking at all of the 318402 triangles for each ray would exceed the
    // factor by far.
    EXPECT_LT(measure(static_cast<QRTPickingNormalRender*>(nullptr)), 10 * simple);
}

/// A cursor that hovers gets its answer after some slices, a click at once.
TEST(SimplePick, PreparesLargeFacesLittleByLittle)
{
    using QRTInternal::WorkSlice;
    for (const bool isShuffled : {false, true}) {
        Hills hills(500, isShuffled, false);
        int slices = 0;
        for (bool isWorkLeft = true; isWorkLeft; ++slices) {
            // No time at all is granted, so each pick does the least it can and then stops. The
            // slice must live until its question below is answered, and a new one starts with the
            // next round.
            const WorkSlice slice(std::chrono::milliseconds(0));
            hills.view.Pick({3, 2, 0}, 0.01f);
            isWorkLeft = slice.IsWorkLeft();
            // While work is left the pick finds nothing, rather than a hit from a half-prepared
            // face. As soon as none is left, that same pick has its one hit.
            ASSERT_EQ(hills.view.hits.GetPathCount(), !isWorkLeft);
        }
        // Shows that the work really was divided. Shuffled triangles need more steps than those
        // that are already in a useful order.
        EXPECT_GT(slices, isShuffled ? 20 : 3);
        EXPECT_LT(GetBest(hills.view.hits)->GetIntersection().DistanceTo(hills.FindPlaces({3, 2, 0}).at(0)), 0.05f);
    }
}

TEST(NormalPick, BlendsTheNormalsOfTheVertices)
{
    // The normals lean outwards from corner to corner, so the blend differs at each place and a
    // render that took the normal of the plane, or of one corner, would fail.
    const float points[] = {-20, -20, 0, 20, -20, 0, 0, 20, 0}, normals[] = {-1, 0, 1, 1, 0, 1, 0, 1, 1};
    const int triangle[] = {0, 3, 6};
    PickedView view;
    auto& rep = view.Add(new QRT3DCustomRep(
        new QRT3DFaceGP(points, 9, normals, 9, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                        QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals),
        Boxes::faceLook));
    rep.SetBoundingElement({{0, 0, 0}, 45, 0});
    // At (0, 0) the upper corner weighs a half and the others a quarter each, which gives (0, 0.5,
    // 1), that is (0, 1, 2). At (-10, 0) the place is on the left side, halfway between two
    // corners, and the blend is (-0.5, 0.5, 1).
    const struct
    {
        QRTMathPointf at;
        QRTMathVectorf normal;
    } cases[] = {
        {{0, -19.9f, 0}, {0, 0, 1}},
        {{0, 0, 0}, {0, 1, 2}},
        {{-10, 0, 0}, {-1, 1, 2}},
        {{0, 19, 0}, {0, 1, 1}},
    };
    for (const auto& c : cases) {
        QRTPickPathList& hits = view.Pick<QRTPickingNormalRender>(c.at);
        ASSERT_EQ(hits.GetPathCount(), 2) << c.at.y << ": the triangle, and its face at the far end";
        const QRTPickPath& hit = *GetBest(hits);
        EXPECT_LT(hit.GetNormal().AngleTo(c.normal), 0.05) << c.at.x << ' ' << c.at.y;
        EXPECT_LT(hit.GetIntersection().DistanceTo(c.at), 0.1f);
    }
}

namespace {

/// One face of triangles without normals, as scanners and simple formats give them.
QRT3DRep* MakeScannedBox()
{
    int places[24];
    // Six strips of four corners: i / 4 is the face and i % 4 the corner in it. The factor 3 turns
    // the number of a vertex into its offset among the floats.
    for (int i = 0; i < 24; ++i)
        places[i] = 3 * Boxes::corners[i / 4][i % 4];
    const int lengths[] = {4, 4, 4, 4, 4, 4};
    return new QRT3DCustomRep(new QRT3DFaceGP(Boxes::vertices, std::size(Boxes::vertices), nullptr, 0, nullptr, 0,
                                              places, 6, lengths, nullptr, 0, nullptr, nullptr, 0,
                                              QRTViz3DFaceVertexBuffer::CopyVertices),
                              Boxes::faceLook);
}

/// Of surfaces, from the nearest one on.
std::vector<QRTMathPointf> MeasureAlong(PickedView& view, const QRTMathPointf& through,
                                        const QRTMathDirectionf& direction)
{
    constexpr float Before = 60;
    // The upward direction must not be parallel to the view. If this looks nearly along z, y takes
    // its place.
    const QRTMathDirectionf up = std::abs(direction.z) < 0.9f ? QRTMathDirectionf(0, 0, 1) : QRTMathDirectionf(0, 1, 0);
    // Moves the camera of the view and leaves it there. The eye stands 60 before the place, so for
    // the parts used here the line starts outside of the solid and meets the near side first.
    view.camera->Set(through - direction * Before, direction, up);
    view.Pick<QRTPickingNormalRender>(through, 0.0001f).SortGraphicAttributeSet(QRTPickByDepth);
    std::vector<QRTMathPointf> places;
    for (const QRTPickPath* hit : *view.hits.GetPickPathList())
        if (hit->GetDeep() < 1 && hit->GetDimension() == 2) // else it stands for a whole surface, or is an edge
            places.push_back(hit->GetGlobalIntersection());
    return places;
}

/// The corners of triangles, and points on their sides.
void AddBorder(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
               std::vector<QRTMathPointf>& border)
{
    // Adds six points: the corners, the middle of one side, and one point on each of the other two
    // at 0.3 and 0.7. Away from the middle a mistake that is symmetrical cannot cancel itself out.
    border.insert(border.end(), {a, b, c, a + (b - a) * 0.5f, b + (c - b) * 0.3f, c + (a - c) * 0.7f});
}

} // namespace

/// Rays go in through corners and sides of triangles, and often out through others.
TEST(NormalPick, TellsPlacesOnBordersOnce)
{
    std::vector<QRTMathPointf> ofBox, ofCylinder, ofBall;
    for (const auto& corners : Boxes::corners) {
        const auto at = [&](int i) { return QRTMathPointf(Boxes::vertices + 3 * corners[i]); };
        AddBorder(at(0), at(1), at(2), ofBox);
        AddBorder(at(2), at(1), at(3), ofBox);
    }
    float bottom[] = {0, 0, -2}, axis[] = {0, 0, 4};
    auto* const cylinder = new QRT3DCylinderGP(bottom, axis, 3, 0.1f);
    QRTInternal::ForEachTriangle(*cylinder, [&](const float* a, const float* b, const float* c, int) {
        AddBorder(QRTMathPointf(a), QRTMathPointf(b), QRTMathPointf(c), ofCylinder);
        return false;
    });
    constexpr float Radius = 6;
    // Takes some of the vertices of the ball by the same angles as MakeBall, every third row and
    // every fifth column. The rows 0 and 24 are the poles, where all columns give the same point.
    for (int row = 0; row <= 24; row += 3)
        for (int column = 0; column < 48; column += 5) {
            const double up = std::numbers::pi * (row / 24. - 0.5), round = std::numbers::pi * (column / 24. - 1);
            ofBall.push_back(
                QRTMathPointf(QRTMathPoint(Radius * std::cos(up) * std::cos(round),
                                           Radius * std::cos(up) * std::sin(round), Radius * std::sin(up))));
        }
    const struct
    {
        const char* what;
        QRT3DRep* solid;
        const std::vector<QRTMathPointf>& border;
    } cases[] = {{"stored box", Boxes::MakeStoredBox(), ofBox},
                 {"packed box", Boxes::MakePackedBox(), ofBox},
                 {"strips", MakeScannedBox(), ofBox},
                 {"cylinder", new QRT3DCustomRep(cylinder, Boxes::faceLook), ofCylinder},
                 {"ball", MakeBall<double>(Radius), ofBall},
                 {"rounded ball", MakeBall<float>(Radius), ofBall}};
    // The second matrix turns the part and takes it far from the origin, the third mirrors it and
    // stretches its axes differently. Both make the corners round in other ways than they do
    // untouched.
    const QRT4x4Matrix matrices[] = {
        QRT4x4Matrix(),
        {{0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0}, {0, 0, 1}, {1003.7f, -2001.3f, 500}},
        {{-1.3f, 0, 0}, {0, 0.48f, 0.64f}, {0, -0.6f, 0.8f}, {7, 0, 0}},
    };
    for (const auto& c : cases) {
        PickedView view(QRTParallelProjection);
        auto& bag = view.Add(new QRT3DBagRep);
        c.solid->SetBoundingElement({{0, 0, 0}, 15, 0});
        bag.AddChild(*c.solid);
        for (const QRT4x4Matrix& matrix : matrices) {
            bag.SetMatrix(matrix);
            // Aiming at the middle lets many rays leave through the corner or side opposite to
            // where they entered; the second point gives them a less regular way out.
            for (const QRTMathPointf& inside : {QRTMathPointf(0, 0, 0), QRTMathPointf(0.7f, -0.4f, 0.3f)})
                for (const QRTMathPointf& point : c.border) {
                    const QRTMathPointf at = matrix * point;
                    const std::vector<QRTMathPointf> places =
                        MeasureAlong(view, at, QRTMathDirectionf(matrix * inside - at));
                    // These solids are convex, so a ray through a point inside has one way in and
                    // one way out. More places would mean that neighbouring triangles were both
                    // counted, fewer that it slipped between them.
                    ASSERT_EQ(places.size(), 2) << c.what << ' ' << &matrix - matrices << ": " << point.x << ' '
                                                << point.y << ' ' << point.z << ' ' << inside.x;
                    EXPECT_LT(places[0].DistanceTo(at), 0.01f) << c.what;
                }
        }
    }
}

TEST(NormalPick, TellsEachBodyThatTouchesAnother)
{
    PickedView view(QRTParallelProjection);
    // The boxes span -4 to 0 and 0 to 4, so a bottom and a top lie in the same plane, z = 0.
    for (const float height : {-2.f, 2.f}) {
        auto& bag = view.Add(new QRT3DBagRep);
        bag.SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, height)));
        QRT3DRep& box = *Boxes::MakePackedBox();
        box.SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        bag.AddChild(box);
    }
    view.Add(MakeSurface({-5, -3, 9, 5, -3, 9, 5, 3, 9, -5, 3, 9}, {0, 3, 6, 0, 6, 9}));
    // The second place is on a diagonal of the boxes, as 1 to 0.6 is 5 to 3, where two triangles
    // meet. The third one is away from it.
    for (const QRTMathPointf& at : {QRTMathPointf(0, 0, 0), QRTMathPointf(1, 0.6f, 0), QRTMathPointf(1, 2, 0)}) {
        std::vector<float> heights;
        for (const QRTMathPointf& place : MeasureAlong(view, at, {0, 0, -1}))
            heights.push_back(std::round(place.z * 1000) / 1000);
        // Height 0 is expected twice, once for each body. Joining hits that lie at one place must
        // stop at the border of a body, else a wall would be missing from the measurement.
        // Rounding to thousandths allows the exact comparison.
        EXPECT_EQ(heights, (std::vector<float>{9, 4, 0, 0, -4})) << at.x << ' ' << at.y;
    }
}

/// A plate that a cut has left is measured by the face of the cut and the wall behind it: in this order, and with depths along
/// the whole line.
TEST(NormalPick, TellsDepthsOfWhatCutsLeave)
{
    enum By { ByFilter, ByView };
    enum Kind { Stored, Round, Scanned };
    const struct
    {
        const char* what;
        By by;
        // The heights left are those along one line from above. A plane within the solid adds its
        // own height; one in the air or flush with a wall leaves the wall's.
        std::vector<std::pair<float, float>> planes; // the height, and the way to what stays
        std::vector<float> heights;
    } cases[] = {
        {"the upper part is gone", ByFilter, {{1, -1}}, {1, -2}},
        {"the lower part is gone", ByFilter, {{-1, 1}}, {2, -1}},
        {"a slice", ByFilter, {{1, -1}, {-1, 1}}, {1, -1}},
        {"a slice that ends with the solid", ByFilter, {{1, -1}, {-2, 1}}, {1, -2}},
        {"a plane in the air", ByFilter, {{3, -1}}, {2, -2}},
        {"by a plane of the view", ByView, {{1, -1}}, {1, -2}},
    };
    float bottom[] = {0, 0, -2}, axis[] = {0, 0, 4};
    // Box, cylinder and strips without normals all reach from -2 to 2 at the measured place, so
    // the same heights hold for each of them.
    for (const Kind kind : {Stored, Round, Scanned})
        for (const auto& c : cases) {
            PickedView view;
            auto& scene = view.Add(new QRT3DFilterBagRep);
            QRT3DRep* const solid =
                kind == Round    ? new QRT3DCustomRep(new QRT3DCylinderGP(bottom, axis, 3, 0.1f), Boxes::faceLook)
                : kind == Stored ? Boxes::MakeStoredBox()
                                 : MakeScannedBox();
            solid->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
            scene.AddChild(*solid);
            struct Place
            {
                float height, depth, up; // the last one of its normal
            };
            const auto pick = [&] {
                view.Pick<QRTPickingNormalRender>({0.3f, 0.6f, 1}, 0.01f).SortGraphicAttributeSet(QRTPickByDepth);
                std::vector<Place> places;
                for (const QRTPickPath* hit : *view.hits.GetPickPathList())
                    if (hit->GetDeep() < 1) // else it stands for a whole surface
                        places.push_back({hit->GetGlobalIntersection().z, hit->GetDeep(), hit->GetGlobalNormal().z});
                return places;
            };
            // Measured before the cut, so the depths of both walls are known. They serve as the
            // scale for the depths after it.
            const std::vector<Place> walls = pick();
            ASSERT_EQ(walls.size(), 2);

            std::vector<float> points, kept;
            for (const auto& [height, way] : c.planes) {
                points.insert(points.end(), {0, 0, height});
                kept.insert(kept.end(), {0, 0, way});
            }
            const int count = static_cast<int>(c.planes.size()), unused[2] = {};
            if (c.by == ByView)
                view.support.AddClippingPlane(count, points.data(), kept.data(), 0);
            else
                scene.AddFilter(QRTRef<QRTVisClippingFilter>::Take(
                                    QRTVisClippingFilter::Create(count, points.data(), kept.data(), unused))
                                    .Get());
            const std::vector<Place> left = pick();
            EXPECT_EQ(left.size(), c.heights.size()) << c.what << kind;
            // Bounded by the shorter of the two, because the check of the sizes above does not end
            // the test when it fails.
            for (std::size_t i = 0; i < std::min(left.size(), c.heights.size()); ++i) {
                EXPECT_NEAR(left[i].height, c.heights[i], 1e-3) << c.what << kind;
                // The first face looks up at the eye and the last one down, also where it is a cut
                // that closes the slice from below.
                EXPECT_NEAR(left[i].up, i + 1 < left.size() ? 1 : -1, 1e-3) << c.what << kind;
                // Depths grow evenly along the line, so a height between the walls gives its depth
                // by proportion: height 1 is (1 + 2) / 4 = 0.75 of the way from the lower wall to
                // the upper one. A depth counted only from the cut would not fit.
                EXPECT_NEAR(left[i].depth, std::lerp(walls[1].depth, walls[0].depth, (c.heights[i] + 2) / 4), 1e-4)
                    << c.what << kind;
            }
        }
}

/// … of which one face is the whole mantle.
TEST(NormalPick, FindsBothSidesOfARefinedTube)
{
    PickedView view;
    view.Add(MakeRefinedCylinder());
    // The eye is 0.1 beside the axis, so the line does not run exactly through the middle of the
    // tube, and it still meets the mantle almost at the full radius on both sides.
    view.camera->Set({Radius + 20, 0.1f, Height / 2}, QRTMathDirectionf(-1, 0, 0), {0, 1, 0});
    view.Pick<QRTPickingNormalRender>({Radius, 0.1f, Height / 2}, 0.01f);
    std::vector<float> places;
    for (const QRTPickPath* hit : *view.hits.GetPickPathList())
        places.push_back(hit->GetGlobalIntersection().x);
    // Both hits belong to one and the same face. They must not be joined into the nearer one, as
    // an ordinary pick does with the pieces of an element.
    ASSERT_EQ(places.size(), 2);
    std::ranges::sort(places);
    EXPECT_NEAR(places[0], -Radius, 0.1f);
    EXPECT_NEAR(places[1], Radius, 0.1f);
}

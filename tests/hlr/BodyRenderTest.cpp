// Polyhedral bodies of reps.
#include "hlr/bodies/QRTVisHLRBody.h"
#include "hlr/bodies/QRTVisHLREdge.h"
#include "hlr/bodies/QRTVisHLRFace.h"
#include "hlr/bodies/QRTVisHLRPoint.h"
#include "hlr/bodies/QRTVisHLRRender.h"
#include "hlr/bodies/QRTVisHLRSortAndMergeRender.h"
#include "hlr/bodies/QRTVisHLRTesselEdge.h"
#include "opengl/Boxes.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "support/QRTSupport.h"
#include "tessellation/Cylinder.h"

#include <gmock/gmock.h>

#include <memory>
#include <vector>

namespace {

// Lets a unique_ptr end a rep by Destroy() instead of delete.
struct End
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};
template <class Rep>
using Own = std::unique_ptr<Rep, End>;

// The render keeps its bodies from one Draw to the next, so a test that draws again finds the new
// bodies behind the old ones unless it calls DestroyBodies first.
class BodyRender : public testing::Test
{
protected:
    // Returns the render's own list and not a copy, so the reference also shows what later calls
    // add or destroy.
    const ::list<QRTVisHLRBody>& Draw(QRTRep& rep)
    {
        ::list<QRTRep> reps;
        reps.Append(&rep);
        render.Draw(reps);
        return render.GetVisHLRBodies();
    }
    // A body counts as closed when every side has two triangles or none and no references are left
    // over. The check for faces at the end keeps a body of mere lines from passing.
    static bool IsClosed(QRTVisHLRBody& body)
    {
        for (QRTVisHLRTesselEdge* const side : *body.GetTesselEdges())
            if (const int count = side->GetTriangles()->Size(); // lines have none
                (count != 0 && count != 2) || side->GetNumberOfRef() != 0)
                return false;
        return !body.GetFaces()->IsEmpty();
    }
    // Takes indices that are offsets into the floats, not numbers of points: 0, 3, 6 are the first
    // three points. One normal along z serves the whole face.
    static QRT3DFaceGP* MakeFace(const std::vector<float>& points, const std::vector<int>& triangles)
    {
        const float normal[] = {0, 0, 1};
        return new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal, 3, triangles.data(),
                               static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                               nullptr, 0, 1);
    }

    QRTSupport support{100, 100, nullptr};
    // Has to stand after support, which it is constructed with, since members are built in the
    // order of their declaration.
    QRTVisHLRRender render{support};
};

TEST_F(BodyRender, CylindersAndPipesAreClosed)
{
    float centre[] = {0, 0, 0}, axis[] = {0, 0, 5}, start[] = {0, 0, -1}, end[] = {0, 0, 1};
    const Own<QRT3DCustomRep> cylinder(QRT3DCustomRep::CreateRep(new QRT3DCylinderGP(centre, axis, 2, 0.1f), {}));
    // A path of three points with a ring of four points around each, at z = 0, 1 and 3, which
    // makes 3 * 4 * 3 = 36 floats.
    auto* const pipe = new QRT3DCurvedPipeGP(new float[9]{0, 0, 0, 0, 0, 1, 0, 0, 3}, 3,
                                             new float[36]{1,  0, 0, 0, 1,  0, -1, 0, 0, 0, -1, 0, 1,  0, 1, 0, 1,  1,
                                                           -1, 0, 1, 0, -1, 1, 1,  0, 3, 0, 1,  3, -1, 0, 3, 0, -1, 3},
                                             4, start, end, 1);
    const Own<QRT3DCustomRep> bent(QRT3DCustomRep::CreateRep(pipe, {}));
    Draw(*cylinder);
    const ::list<QRTVisHLRBody>& bodies = Draw(*bent);
    // The body of the cylinder is still in the list, so the pipe is the second one.
    ASSERT_EQ(bodies.Size(), 2);
    EXPECT_TRUE(IsClosed(*bodies[0]));
    EXPECT_EQ(bodies[0]->GetFaces()->Size(), 4);
    EXPECT_TRUE(IsClosed(*bodies[1]));
    EXPECT_EQ(bodies[1]->GetFaces()->Size(), 3);
    // Three rings of four points. Walls and ends have to share their vertices, or there would be
    // more than 12.
    EXPECT_EQ(bodies[1]->GetPoints()->Size(), 12);
    EXPECT_EQ(bodies[1]->GetEdges()->Size(), 8); // along both ends
    render.DestroyBodies();
    // The reference was taken before the bodies were destroyed and has to see the emptied list.
    EXPECT_TRUE(bodies.IsEmpty());
}

TEST_F(BodyRender, SolidsOfSeveralFacesAreClosed)
{
    const Own<QRTRep> solids[] = {Own<QRTRep>(MakeCylinder(24, false)), Own<QRTRep>(Boxes::MakeStoredBox()),
                                  Own<QRTRep>(Boxes::MakePackedBox())};
    for (const Own<QRTRep>& solid : solids) {
        ASSERT_EQ(Draw(*solid).Size(), 1) << solid->IsA();
        EXPECT_TRUE(IsClosed(*render.GetVisHLRBodies()[0])) << solid->IsA();
        // Without this the next solid would be the second body, and the checks of size and of
        // index 0 would fail.
        render.DestroyBodies();
    }
}

/// As the pages of a book do.
TEST_F(BodyRender, SidesWhereManyFacesMeetHaveTwoTrianglesEach)
{
    const Own<QRT3DCustomRep> book(QRT3DCustomRep::CreateRep());
    // Three triangles share the side from (0, 0, 0) to (0, 0, 1), while their third corners lie at
    // different x.
    for (const float x : {1.f, 2.f, 3.f})
        book->AddGP(MakeFace({0, 0, 0, 0, 0, 1, x, 1, 0}, {0, 3, 6}), {});
    QRTVisHLRBody& body = *Draw(*book)[0];
    std::vector<int> counts;
    for (QRTVisHLRTesselEdge* const side : *body.GetTesselEdges())
        counts.push_back(side->GetTriangles()->Size());
    // The first page brings three sides and the second adds two, as it shares side 0. That side is
    // full then, so the third page gets three of its own, the last of them at index 7: 3 + 2 + 3 =
    // 8.
    EXPECT_THAT(counts, testing::ElementsAre(2, 1, 1, 1, 1, 1, 1, 1));
    const ::list<QRTVisHLRTesselEdge>& ofLast = *(*body.GetFaces())[2]->GetTesselEdges();
    EXPECT_TRUE(ofLast.Contains((*body.GetTesselEdges())[7]));
    // The third face must not refer to the full side, although its own copy lies at the same
    // place.
    EXPECT_FALSE(ofLast.Contains((*body.GetTesselEdges())[0]));
}

TEST_F(BodyRender, EachLeafWithSurfacesOrLinesIsABodyInTheScene)
{
    const Own<QRT3DBagRep> bag(QRT3DBagRep::CreateRep());
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(10, 0, 0)));
    const float corners[] = {0, 0, 0, 1, 0, 0, 1, 1, 0};
    const Own<QRT3DCustomRep> line(
        QRT3DCustomRep::CreateRep(new QRT3DLineGP(corners, 3, 1, QRT3DLineGP::ClosedPolyline), {}));
    // A rep without primitives, which must not leave an empty body behind.
    const Own<QRT3DCustomRep> nothing(QRT3DCustomRep::CreateRep());
    // Two faces with vertices of their own, which meet
    const Own<QRT3DCustomRep> faces(QRT3DCustomRep::CreateRep(MakeFace({0, 0, 0, 1, 0, 0, 0, 1, 0}, {0, 3, 6}), {}));
    faces->AddGP(MakeFace({1, 0, 0, 1, 1, 0, 0, 1, 0}, {0, 3, 6}), {});
    for (QRT3DRep* const rep : {static_cast<QRT3DRep*>(line.get()), static_cast<QRT3DRep*>(nothing.get()),
                                static_cast<QRT3DRep*>(faces.get())})
        bag->AddChild(*rep);

    const ::list<QRTVisHLRBody>& bodies = Draw(*bag);
    // One body for the line and one for the faces, in the order in which the children were added.
    ASSERT_EQ(bodies.Size(), 2);
    EXPECT_EQ(bodies[0]->GetEdges()->Size(), 1);
    EXPECT_EQ(bodies[0]->GetTesselEdges()->Size(), 3);
    // The point is (0, 0, 0) in the line itself, so 10 shows that the matrix of the bag was
    // applied.
    EXPECT_EQ((*bodies[0]->GetPoints())[0]->x, 10);
    // The triangles share the diagonal from (1, 0, 0) to (0, 1, 0). Of 6 vertices 4 remain, and of
    // 6 sides 5.
    EXPECT_EQ(bodies[1]->GetPoints()->Size(), 4);
    EXPECT_EQ(bodies[1]->GetTesselEdges()->Size(), 5);
    EXPECT_EQ(bodies[1]->GetEdges()->Size(), 5);
    EXPECT_EQ(bodies[1]->GetFaces()->Size(), 2);
    // The children have owners of their own here, which end them before the bag, so the bag has to
    // let go of them first.
    for (QRT3DRep* const rep : {static_cast<QRT3DRep*>(line.get()), static_cast<QRT3DRep*>(nothing.get()),
                                static_cast<QRT3DRep*>(faces.get())})
        bag->RemoveChild(*rep);
}

TEST_F(BodyRender, EdgesOfBodiesStayAsTheyAre)
{
    const Own<QRTSurfacicRep> body(QRTSurfacicRep::CreateRep());
    // Two unit squares side by side, each made of two triangles. They meet along x = 1 but store
    // the vertices there twice.
    QRT3DFaceGP* const faces[] = {MakeFace({0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, {0, 3, 6, 0, 6, 9}),
                                  MakeFace({1, 0, 0, 2, 0, 0, 2, 1, 0, 1, 1, 0}, {0, 3, 6, 0, 6, 9})};
    for (QRT3DFaceGP* const face : faces)
        body->AddGeomFace(face, new QRTGraphicAttributeSet);
    // Offsets into the floats of the first face. The first pair is the shared side from (1, 0, 0)
    // to (1, 1, 0), and the other four run around the rest of the square in three sides.
    int between[] = {3, 6}, around[] = {6, 9, 0, 3};
    body->AddGeomEdge(new QRT3DEdgeGP(faces[0], faces[1], between, 2));
    body->AddGeomEdge(new QRT3DEdgeGP(faces[0], nullptr, around, 4));
    render.SetVisHLRGenerationMode(QRTHLRGeometricEdges);
    // Draws the same rep in both edit modes, and the two bodies have to be alike.
    for (const int isEdited : {1, 0}) {
        body->SetEditMode(isEdited);
        Draw(*body);
    }
    for (QRTVisHLRBody* const made : render.GetVisHLRBodies()) {
        // The squares have 8 vertices, of which 2 pairs coincide, so 6 remain. They have 5 sides
        // each with the diagonals and share one, so 9 remain.
        ASSERT_EQ(made->GetPoints()->Size(), 6);
        EXPECT_EQ(made->GetTesselEdges()->Size(), 9);
        EXPECT_EQ((*made->GetEdges())[0]->GetFinalState(), 1);
        EXPECT_EQ((*made->GetEdges())[1]->GetTesselEdges()->Size(), 3);
        // The shared side has to know a triangle of either face, even though its edge was given by
        // offsets into the first face alone.
        EXPECT_EQ((*(*made->GetEdges())[0]->GetTesselEdges())[0]->GetTriangles()->Size(), 2);
    }
    EXPECT_EQ(render.GetVisHLRBodies().Size(), 2);
}

TEST(MergedVertices, AreSortedAndStandForAllAtTheirPlaces)
{
    // Five points of three floats. The third and fourth differ in the sign of a zero alone, so
    // they have to be merged although their bits are not the same.
    const float data[] = {2, 0, 0, 1, 5, 0, -0.0f, 1, 1, 0, 1, 1, 1, 4, 9};
    float* merged = nullptr;
    int *mapping = nullptr, size = 0;
    QRTVisHLRSortAndMergeRender::SortAndMerge(data, 15, 3, &merged, &size, &mapping);
    EXPECT_EQ(std::vector<float>(merged, merged + size), (std::vector<float>{0, 1, 1, 1, 4, 9, 1, 5, 0, 2, 0, 0}));
    // The mapping has an entry for each float, not for each point. The first point, (2, 0, 0), is
    // sorted to the end, so its floats are now at 9, 10 and 11, while both points at x = 0 lead to
    // 0, 1 and 2.
    EXPECT_EQ(std::vector<int>(mapping, mapping + 15),
              (std::vector<int>{9, 10, 11, 6, 7, 8, 0, 1, 2, 0, 1, 2, 3, 4, 5}));
    // Both arrays belong to the caller, who has to free them.
    delete[] merged;
    delete[] mapping;
}

} // namespace

// Polyhedral bodies, for engines of others.
#include "hlr/bodies/QRTVisHLRBody.h"
#include "hlr/bodies/QRTVisHLREdge.h"
#include "hlr/bodies/QRTVisHLRFace.h"
#include "hlr/bodies/QRTVisHLRPoint.h"
#include "hlr/bodies/QRTVisHLRTesselEdge.h"
#include "hlr/bodies/QRTVisHLRTriangle.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// Builds bodies by hand, without a render. Points have to be added before the edges that run over
// them, because AddEdge adds sides and edges to the body but no points.
class HiddenLineBodies : public testing::Test
{
protected:
    QRTVisHLRPoint* AddPoint(float x, float y = 0)
    {
        // The last argument starts at 1 and grows by one with each point, because the size is read
        // before the point joins the list.
        auto* const point = new QRTVisHLRPoint(x, y, 0, body.GetPoints()->Size() + 1);
        body.AddPoint(point);
        return point;
    }
    /// Along these points; every second side is stored backwards.
    QRTVisHLREdge* AddEdge(const std::vector<QRTVisHLRPoint*>& points)
    {
        auto* const edge = new QRTVisHLREdge;
        for (std::size_t i = 1; i < points.size(); ++i) {
            // For i = 1 this gives (points[0], points[1]), and for i = 2 it gives (points[2],
            // points[1]), so code under test can't rely on sides that run head to tail.
            auto* const side = new QRTVisHLRTesselEdge(points[i - i % 2], points[i - (i + 1) % 2], 0);
            side->SetEdge(edge);
            edge->AddTesselEdge(side);
            // The side has to be listed at both of its ends, as a search for the next edge at a
            // point has nothing else to go by.
            for (QRTVisHLRPoint* const point : {points[i - 1], points[i]})
                point->AddTesselEdge(side);
            body.AddTesselEdge(side);
        }
        body.AddEdge(edge);
        return edge;
    }
    // Adds two edges that start at the point. Together with the edge of a chain that ends there,
    // three meet, so it is no longer clear which one continues the chain.
    void MakeJunction(QRTVisHLRPoint* point)
    {
        for (const float y : {1.0f, 2.0f})
            AddEdge({point, AddPoint(point->x, y)});
    }

    QRTVisHLRBody body;
};

TEST_F(HiddenLineBodies, ChainsBetweenJunctionsBecomeOneEdge)
{
    std::vector<QRTVisHLRPoint*> points;
    for (int i = 0; i < 7; ++i)
        points.push_back(AddPoint(static_cast<float>(i)));
    // This edge runs from 2 to 0 while the chain continues at 2, so it has to be turned before the
    // others can be appended.
    QRTVisHLREdge* const first = AddEdge({points[2], points[1], points[0]}); // begins where it is to go on
    AddEdge({points[4], points[3], points[2]});
    AddEdge({points[4], points[5], points[6]});
    MakeJunction(points[0]);
    MakeJunction(points[6]);
    auto* const face = new QRTVisHLRFace;
    for (QRTVisHLREdge* const edge : *body.GetEdges())
        face->AddEdge(edge);
    body.AddFace(face);

    body.MergeInternalEdges();
    // Three edges of the chain and two at either junction make 7. The chain becomes one edge,
    // which leaves 5, and the face has to lose the same two as the body.
    ASSERT_EQ(body.GetEdges()->Size(), 5);
    EXPECT_EQ(face->GetEdges()->Size(), 5);
    EXPECT_EQ(first->GetPoint1(), points[0]);
    EXPECT_EQ(first->GetPoint2(), points[6]);
    ASSERT_EQ(first->GetTesselEdges()->Size(), 6);
    for (int i = 0; i < 6; ++i) {
        const QRTVisHLRTesselEdge* const side = (*first->GetTesselEdges())[i];
        EXPECT_EQ(side->GetEdge(), first);
        // Side i lies between x = i and x = i + 1, so the sum is 2i + 1 whichever way the side is
        // stored.
        EXPECT_FLOAT_EQ(side->GetPoint1()->x + side->GetPoint2()->x, 2.0f * i + 1);
    }
}

TEST_F(HiddenLineBodies, FinalEdgesAndRingsStay)
{
    QRTVisHLRPoint *const a = AddPoint(0), *const b = AddPoint(1), *const c = AddPoint(2), *const d = AddPoint(3);
    // The final edge in the middle keeps its neighbours apart too, since neither a-b nor c-d has
    // another edge to join.
    AddEdge({a, b});
    AddEdge({b, c})->SetFinal();
    AddEdge({c, d});
    MakeJunction(a);
    MakeJunction(d);
    // A ring in which two edges meet at every point, so there is no junction where a chain could
    // begin.
    QRTVisHLRPoint *const e = AddPoint(0, 9), *const f = AddPoint(1, 9), *const g = AddPoint(2, 8);
    AddEdge({e, f});
    AddEdge({f, g});
    AddEdge({g, e});
    const int count = body.GetEdges()->Size();
    body.MergeInternalEdges();
    EXPECT_EQ(body.GetEdges()->Size(), count);
    QRTVisHLRPoint* none = nullptr;
    // Without a point to go on from, nothing is merged and the answer is -1.
    EXPECT_EQ((*body.GetEdges())[0]->MergeNextEdge(none), -1);
}

TEST_F(HiddenLineBodies, BordersOfManySegmentsAreJoined)
{
    // With this many edges, one nested call for each merge could exhaust the stack, and a search
    // through the whole list for each would take very long.
    constexpr int Count = 200000;
    std::vector<QRTVisHLRPoint*> points;
    for (int i = 0; i <= Count; ++i)
        points.push_back(AddPoint(static_cast<float>(i)));
    for (int i = 0; i < Count; ++i)
        AddEdge({points[i], points[i + 1]});
    MakeJunction(points.front());
    body.MergeInternalEdges();
    // The chain ends freely at its far end and still becomes one edge, beside the two of the
    // junction.
    EXPECT_EQ(body.GetEdges()->Size(), 3);
}

TEST_F(HiddenLineBodies, ASideOverOtherPointsTakesAllThatEndsThere)
{
    QRTVisHLRPoint *const a = AddPoint(0), *const b = AddPoint(1), *const c = AddPoint(0, 1);
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)})
        AddEdge({from, to});
    const auto getSide = [&](int i) { return (*body.GetTesselEdges())[i]; };
    QRTVisHLRTriangle triangle(getSide(0), getSide(1), getSide(2), new QRTMathVectorf(0, 0, 1));
    QRTVisHLRPoint *const otherA = AddPoint(0), *const otherB = AddPoint(1);
    // Lies over side 0 but runs the other way and between points of its own. HasSameCoordinates
    // has to ignore both differences.
    QRTVisHLRTesselEdge next(otherB, otherA, 0);
    EXPECT_TRUE(next.HasSameCoordinates(*getSide(0)));
    EXPECT_FALSE(next.HasSameCoordinates(*getSide(1)));
    // Replacing the side also moves the triangle's other sides from a and b to the new points.
    // Otherwise the triangle would have two separate corners at one place.
    triangle.ReplaceTesselEdge(1, &next);
    EXPECT_EQ(triangle.GetTesselEdge1(), &next);
    EXPECT_TRUE(a->GetTesselEdges()->IsEmpty());
    EXPECT_EQ(getSide(1)->GetPoint1() == otherB || getSide(1)->GetPoint2() == otherB, true);
    EXPECT_EQ(otherA->GetRef(), 1);
    // IncRef has to give the same 1 that GetRef just gave, not 2.
    EXPECT_EQ(otherA->IncRef(), 1);
}

} // namespace

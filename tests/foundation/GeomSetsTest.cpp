/*
 * Checks the sets that hold primitives by kind, linked into a chain behind a head. Insert finds
 * the place of a set by its kind, and a set can be exchanged within the chain for one that keeps
 * its looks in another way. The tests hold the head in a unique_ptr and hand the inserted sets
 * over to the chain.
 */
#include "foundation/QRTGeomGPSet.h"
#include "primitives3d/QRT3DPolylineGP.h"

#include <gtest/gtest.h>

// The primitives of a tessellated body, by kind

namespace {

QRTGraphicPrimitive* MakeLine()
{
    const float points[6] = {};
    return new QRT3DPolylineGP(points, 2, 1);
}

QRTGraphicAttributeSet* MakeLook(unsigned color)
{
    auto* const look = new QRTGraphicAttributeSet;
    look->SetColor(color);
    return look;
}

} // namespace

TEST(GeomSets, StandInAChainByKind)
{
    const std::unique_ptr<QRTGeomGPSet> head(QRTGeomGPSet::Allocate(1, QRTGeomBorderEdges));
    QRTGeomGPSet* const faces = QRTGeomGPSet::Allocate(2, QRTGeomFaces);
    QRTGeomGPSet* const isos = QRTGeomGPSet::Allocate(1, QRTGeomIsos);
    EXPECT_EQ(head->Insert(faces), S_OK);
    EXPECT_EQ(head->Insert(isos), S_OK);
    // The kind decides the place, not the order of insertion: isos went in last and stand before
    // faces.
    EXPECT_EQ(head->GetNext(), isos);
    EXPECT_EQ(isos->GetNext(), faces);
    EXPECT_EQ(head->Get(QRTGeomFaces), faces);
    EXPECT_EQ(head->Get(QRTGeomPoints), nullptr);
    const std::unique_ptr<QRTGeomGPSet> again(QRTGeomGPSet::Allocate(1, QRTGeomFaces));
    // A second set of faces is refused, so it stays with its own unique_ptr and not with the
    // chain.
    EXPECT_EQ(head->Insert(again.get()), E_FAIL);
    EXPECT_EQ(head->Insert(nullptr), E_FAIL);

    EXPECT_EQ(faces->SetGP(0, MakeLine()), S_OK);
    EXPECT_EQ(faces->SetGP(0, MakeLine()), S_OK); // the former one ends
    EXPECT_EQ(faces->SetGAS(1, MakeLook(5)), S_OK);
    // Resize only grows. The look at 1 outlives the step from 2 to 3, the new place holds null,
    // and an index out of range gives null as well.
    EXPECT_EQ(faces->Resize(3), S_OK);
    EXPECT_EQ(faces->Resize(1), E_FAIL);
    EXPECT_TRUE(faces->GetGP(0) && !faces->GetGP(2) && !faces->GetGP(3) && !faces->GetGP(-1));
    EXPECT_EQ(faces->GetGAS(1)->GetColor(), 5u);
}

TEST(GeomSets, TakeAnotherFormInTheirPlace)
{
    const std::unique_ptr<QRTGeomGPSet> head(QRTGeomGPSet::Allocate(1, QRTGeomBorderEdges));
    auto* const edges = new QRTGeomGPSharedGASSet(QRTGeomSharpEdges, 2);
    QRTGeomGPSet* const points = QRTGeomGPSet::Allocate(1, QRTGeomPoints);
    head->Insert(edges);
    head->Insert(points);
    QRTGraphicPrimitive* const line = MakeLine();
    edges->SetGP(1, line);
    edges->SetGAS(MakeLook(7));

    // The new set takes the place between head and points. It gets the very same primitive, not a
    // copy, and keeps look 7 as the common one.
    QRTGeomGPColoredSet* const colored = QRTUpgradeGeomGPSet(edges, head.get());
    ASSERT_TRUE(colored);
    EXPECT_TRUE(head->GetNext() == colored && colored->GetNext() == points);
    EXPECT_EQ(colored->GetGP(1), line);
    EXPECT_EQ(colored->GetGAS()->GetColor(), 7u);
    const std::unique_ptr<QRTGraphicAttributeSet> own(MakeLook(9));
    EXPECT_EQ(colored->SetGAS(1, own.get()), S_OK);
    EXPECT_EQ(colored->GetGAS(1)->GetColor(), 9u);

    // On the way back look 7 is again the one for all; the look given to place 1 alone does not
    // replace it.
    QRTGeomGPSharedGASSet* const plain = QRTDowngradeGeomGPSet(colored, head.get());
    ASSERT_TRUE(plain);
    EXPECT_TRUE(head->GetNext() == plain && plain->GetNext() == points);
    EXPECT_EQ(plain->GetGP(1), line);
    EXPECT_EQ(plain->GetGAS()->GetColor(), 7u);
}

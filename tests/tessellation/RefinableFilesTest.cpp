// Bodies that can be refined: in streams, as ordinary bodies, and what can be measured on them.

#include "Cylinder.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "foundation/QRTLeafContent.h"
#include "mathematics/QRTGeometryDynamic.h"
#include "primitives3d/QRT3DInternalSmoothEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTVizRefinementLevel.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRTMonoWireRep.h"
#include "streams/QRTStreamer.h"
#include "system/QRTRef.h"
#include "tessellation/QRTMeshRefiner.h"
#include "tessellation/QRTRefinementLevel.h"
#include "tessellation/QRTUVCylinder.h"
#include "tessellation/QRTVisMeasurableGP.h"
#include "tessellation/QRTVizMeasurableIterator.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/QRTVizUVServices.h"

#include <gmock/gmock.h>
#include <memory>

namespace {

using testing::ElementsAre;

// The length is given with the buffer, since the bytes may contain zeros that would end a plain
// string.
std::string Write(QRTRep* rep)
{
    QRTStreamer streamer;
    QRTVizUVRStreamOptions options(QRTUVBodies);
    EXPECT_EQ(options.WriteUVBody(streamer, rep, 0, 7), S_OK);
    return {streamer.GetBuffer(), streamer.GetLength()};
}

// The streamer is given the string's own memory, so the bytes have to stay while it reads. Success
// and a body must go together, and a failure has to leave null. The caller destroys what comes
// back.
QRTRep* Read(std::string& bytes)
{
    QRTStreamer streamer(bytes.data(), static_cast<int>(bytes.size()));
    QRTVizUVRStreamOptions options(QRTUVBodies);
    QRTRep* rep;
    const HRESULT result = options.ReadUVBody(streamer, rep);
    EXPECT_EQ(SUCCEEDED(result), rep != nullptr);
    return rep;
}

// Each test has a new cylinder with three faces and two edges, and the numbers expected below
// follow from that. The destructor frees it even if an ASSERT ends the test early.
struct RefinableFiles : testing::Test
{
    ~RefinableFiles() override { body->Destroy(); }
    QRTSurfacicRep* const body = MakeCylinder(8, true);
};

TEST_F(RefinableFiles, KeepAllOfABody)
{
    std::string bytes = Write(body);
    auto* const rep = static_cast<QRTVizUV3DRep*>(Read(bytes));
    ASSERT_TRUE(rep);
    // The stored mesh is the coarse one that refining starts from, so its quality is a larger
    // number than the sag of the body.
    EXPECT_GT(rep->GetMesh0Quality(), body->GeomSag());
    EXPECT_EQ(rep->GetSet(QRTVizFaces)->GetNumberOfPrimitives(), 3u);
    // Writing again what was read must give the same bytes, which covers all that the format holds
    // without naming it.
    EXPECT_EQ(Write(rep), bytes);
    rep->Destroy();
}

TEST_F(RefinableFiles, KeepTheNumbersOfElements)
{
    // The edges' numbers are beyond 2147483647, so they would turn negative if they were kept with
    // a sign anywhere on the way.
    constexpr unsigned OfFaces = 100, OfEdges = 4'000'000'000;
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        body->GeomFace(i)->SetGeometricModelId(OfFaces + i);
    for (int i = 0; i < body->GeomNumberOfEdges(); ++i)
        body->GeomEdge(i)->SetGeometricModelId(OfEdges + i);
    std::string bytes = Write(body);
    auto* const rep = static_cast<QRTVizUV3DRep*>(Read(bytes));
    ASSERT_TRUE(rep);
    std::vector<unsigned> found;
    // Places count the three faces first and then the edges: 100 is at 0, 102 at 2, and the edges
    // are at 3 and 4. The number 1 belongs to nothing, so it fails and adds no place.
    for (const unsigned number : {OfFaces, OfFaces + 2, OfEdges, OfEdges + 1, 1u})
        if (unsigned place; SUCCEEDED(rep->GetIndex(number, place)))
            found.push_back(place);
    EXPECT_THAT(found, ElementsAre(0, 2, 3, 4));
    rep->Destroy();
}

/// A line that is bent a little isn't round, unless the application says so.
TEST_F(RefinableFiles, KeepPolylinesAsTheyAre)
{
    // All four points are exactly 5 from the origin, as 4 * 4 + 3 * 3 = 25. They could well be
    // taken for an arc, so the two lines differ just in what SetCircle tells.
    const float points[] = {5, 0, 0, 4, 3, 0, 3, 4, 0, 0, 5, 0};
    for (const bool isRound : {false, true}) {
        auto* const line = new QRT3DLineGP(points, 4, 1, QRT3DLineGP::Polyline);
        if (isRound)
            QRTVisMeasurableGP(line).SetCircle({}, {0, 0, 1}, 5);
        body->AddGeomElt(QRTGeomLines, line, new QRTGraphicAttributeSet);
    }
    std::string bytes = Write(body);
    auto* const rep = static_cast<QRTVizUV3DRep*>(Read(bytes));
    ASSERT_TRUE(rep && rep->GetSet(QRTVizWires));
    // The lines keep their order: the second is the round one and alone has tangents.
    for (const unsigned i : {0u, 1u}) {
        auto* const line = static_cast<QRTViz3DLine*>(rep->GetSet(QRTVizWires)->GetPrimitive(i));
        float* tangents = nullptr;
        unsigned count, isNew;
        EXPECT_EQ(SUCCEEDED(line->ComputeTangents(tangents, count, isNew, 1)), i == 1) << i;
        // A new array belongs to the caller. Otherwise the pointer is only lent and may not be
        // freed.
        const std::unique_ptr<float[]> made(isNew ? tangents : nullptr);
    }
    EXPECT_FALSE(rep->GetHeldFaces().empty()) << "which sections ask for";
    rep->Destroy();
}

/// Of the colour that most faces have, as before; one doesn't see through them.
TEST_F(RefinableFiles, KeepTheLookOfOutlinesWithoutEdges)
{
    QRTSurfacicRep* const bare = MakeCylinder(8, true, false, false);
    QRTGraphicAttributeSet look;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    // One face has a red of 200 and the other two have 10, so the latter is the look of most. All
    // are transparent.
    for (int i = 0; i < bare->GeomNumberOfFaces(); ++i) {
        look.SetColorRGBA(i == 0 ? 200 : 10, 100, 50, 90);
        look.SetTransparentMode(1);
        bare->SetGeomFaceAttribut(i, look);
    }
    auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*bare));
    const QRTGraphicAttributeSet found = rep->GetOutlineLook(false), &most = *bare->DominantAttribute();
    EXPECT_EQ(found.GetColorWord(), most.GetColorWord());
    // The outline takes the colour but not the transparency.
    EXPECT_FALSE(found.IsTransparent());
    rep->Destroy();
    bare->Destroy();
}

/// Every view would show it.
TEST_F(RefinableFiles, HoldNoSmoothEdgeInsideABody)
{
    const float points[] = {0, 0, 0, 0, 0, 1};
    body->AddGeomElt(QRTGeomLines, new QRT3DInternalSmoothEdgeGP(points, 2, 1, 1), new QRTGraphicAttributeSet);
    // One such edge is enough to refuse the whole body. It isn't just left out.
    EXPECT_EQ(QRTMakeUVRep(*body), nullptr);
}

TEST_F(RefinableFiles, SurviveDamage)
{
    const std::string whole = Write(body);
    // Damages one byte at a time, in its lowest bit, its lower seven bits or all eight. Some
    // changes still give a readable body, so the result is left open. What counts is that reading
    // ends properly and that Read finds result and body in agreement.
    for (std::size_t i = 0; i < whole.size(); ++i)
        for (const char flip : {'\x01', '\x7F', '\xFF'}) {
            std::string bytes = whole;
            bytes[i] = static_cast<char>(bytes[i] ^ flip);
            if (QRTRep* const rep = Read(bytes))
                rep->Destroy();
        }
    // A stream that ends halfway can't give a body.
    std::string half = whole.substr(0, whole.size() / 2);
    EXPECT_EQ(Read(half), nullptr);
}

TEST(RefinableWires, KeepTheirEnds)
{
    auto* const wire = QRTMonoWireRep::CreateRep();
    const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0};
    wire->AddGeomElt(QRTWireEdges, new QRT3DLineGP(points, 3, 1, 1), new QRTGraphicAttributeSet);
    // A marker with one point marks just the start of the wire, so the last point has to stay
    // empty after reading.
    wire->AddGeomElt(QRTWireFaces, new QRT3DMarkerGP(points, 1, QRTSymbolType{}, 1), new QRTGraphicAttributeSet);
    std::string bytes = Write(wire);
    auto* const read = static_cast<QRTVizMonoWireRep*>(Read(bytes));
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->GetWireEdge());
    EXPECT_TRUE(read->GetFirstPoint());
    EXPECT_FALSE(read->GetLastPoint());
    EXPECT_EQ(Write(read), bytes);
    read->Destroy();
    wire->Destroy();
}

TEST(RefinableStreamOptions, ReadWhatAnyVersionWrote)
{
    QRTVizUVRStreamOptions options(QRTUVBodies);
    // A quarter is exact as a float, so it can be compared without a tolerance below.
    options.SetUVAccuracy(0.25f);
    QRTStreamer streamer;
    EXPECT_EQ(options.Stream(streamer), S_OK);
    QRTVizUVRStreamOptions read;
    EXPECT_EQ(read.UnStream(streamer), S_OK);
    EXPECT_EQ(read.GetStreamingFormat(), QRTUVBodies);
    EXPECT_EQ(read.GetUVAccuracy(), 0.25f);
    // A version that's refused leaves the one before in place.
    EXPECT_EQ(options.SetTargetVersion(3, 0), E_FAIL);
    EXPECT_EQ(options.GetUVRVersion(), 6u);

    // A record begins with its version. An older one that consists of nothing but the 2 can be
    // read, while 7 is above the 6 written here and has a result of its own.
    const std::pair<unsigned, HRESULT> records[] = {{2, S_OK}, {7, QRTNewerUVRecord}};
    for (const auto& [first, expected] : records) {
        QRTStreamer old;
        old.WriteUInt(first);
        EXPECT_EQ(read.UnStream(old), expected);
    }
}

// --- As ordinary bodies ----------------------------------------------------------------------------------------------

/// Stands for the one that a host brings: finds everything fine as it is.
struct Refiner : QRTMeshRefiner
{
    HRESULT RefineMesh(unsigned, unsigned, const QRTVizRefinementLevel& coarse, QRTVizRefinementLevel& fine, float&,
                       void*&, QRTRep*&) override
    {
        // Both levels use the same vertices, but the fine one gets copies of the primitives.
        // QRTVizNoGeomType comes after the last type and ends the loop.
        fine.SetVertexBuffer(coarse.GetVertexBuffer());
        for (int type = 0; type < QRTVizNoGeomType; ++type)
            for (unsigned i = 0; i < coarse.GetNbPrimitives(static_cast<QRTVizGeomType>(type)); ++i)
                fine.AddPrimitive(static_cast<QRTVizGeomType>(type),
                                  coarse.GetPrimitive(static_cast<QRTVizGeomType>(type), i)->Duplicate());
        return S_OK;
    }
    void FreeApplicativeData(void*) override {}
};

TEST_F(RefinableFiles, BecomeOrdinaryBodiesAgain)
{
    QRTGraphicAttributeSet ofEdges;
    ofEdges.SetType(QRTGraphicAttributeSet::LineType);
    ofEdges.SetThickness(3);
    body->SetGeomEdgesAttribut(ofEdges);
    // Face 2 and edge 1 get numbers that differ from their places, to show that the numbers come
    // through and aren't counted anew.
    body->GeomFace(2)->SetGeometricModelId(12);
    body->GeomEdge(1)->SetGeometricModelId(21);
    QRTRep* const rep = QRTMakeUVRep(*body);
    float quality;
    // Has to be asked before a refiner is provided.
    EXPECT_EQ(QRTVizConvertUVRepToStdRep(*rep, quality), nullptr) << "no host has brought a refiner";
    QRTGeometryDynamic::Provide(QRTGeometryDynamic::CreateRefiner, []() -> QRTMeshRefiner* { return new Refiner; });
    auto* const made = static_cast<QRTSurfacicRep*>(QRTVizConvertUVRepToStdRep(*rep, quality));
    // Both the maker and the refiner are shared by the whole program, so each is taken away again.
    // Otherwise a later test would find a refiner.
    QRTGeometryDynamic::Provide(QRTGeometryDynamic::CreateRefiner, nullptr);
    QRTMeshRefiner::SetRefiner(nullptr);
    ASSERT_TRUE(made);
    EXPECT_EQ(made->GeomNumberOfFaces(), 3);
    EXPECT_EQ(made->GeomNumberOfEdges(), 2);
    EXPECT_EQ(*made->GeomEdgeAttributes(), ofEdges);
    EXPECT_EQ(made->GeomFace(2)->GetGeometricModelId(), 12u);
    EXPECT_EQ(made->GeomEdge(1)->GetGeometricModelId(), 21u);
    EXPECT_EQ(made->GeomSag(), body->GeomSag());
    QRTMathPoint center;
    QRTMathVector axis;
    double radius = 0;
    // The curved face is still known as an exact cylinder, not just as triangles. Its axis is as
    // long as the cylinder is high.
    EXPECT_EQ(QRTVisMeasurableGP(made->GeomFace(0)).GetCylinder(center, axis, radius), S_OK);
    EXPECT_EQ(radius, Radius);
    EXPECT_NEAR(axis.Length(), Height, 1e-5);
    made->Destroy();
    rep->Destroy();
}

/// Makes stored primitives, as older ones do.
struct PlainRefiner : QRTMeshRefiner
{
    // Overrides the form that takes a QRTRefinementLevel, so the one for compact primitives is
    // left to the base class.
    HRESULT RefineMesh(unsigned, unsigned, const QRTVizRefinementLevel&, QRTRefinementLevel& fine, float&, void*&,
                       QRTRep*&) override
    {
        QRTSurfacicRep* const body = MakeCylinder(16, false);
        body->SetEditMode(1);
        for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
            fine.AddFace(body->GeomFace(i));
        for (int i = 0; i < body->GeomNumberOfEdges(); ++i)
            fine.AddEdge(body->GeomEdge(i));
        // The body goes before the level is used, so the level has to hold on to the faces and
        // edges by itself.
        body->Destroy();
        return S_OK;
    }
    void FreeApplicativeData(void*) override {}
};

TEST(Refiners, MayMakeStoredPrimitives)
{
    PlainRefiner refiner;
    QRTVizRefinementLevel fine;
    float quality = 0;
    void* data = nullptr;
    QRTRep* rep = nullptr;
    // Called through the base class, because the override above hides the other form of the same
    // name. The base passes the call on and turns the stored primitives into compact ones.
    EXPECT_EQ(static_cast<QRTMeshRefiner&>(refiner).RefineMesh(0, 0, {}, fine, quality, data, rep), S_OK);
    EXPECT_EQ(fine.GetNbFaces(), 3u);
    EXPECT_EQ(fine.GetNbEdges(), 2u);
    ASSERT_TRUE(fine.GetVertexBuffer());
    // Two rings of 16 points are enough if the caps use those of the side.
    EXPECT_EQ(fine.GetVertexBuffer()->GetNumberOfVertices(), 2 * 16u) << "the caps share them";
    fine.Clear(1);
}

TEST_F(RefinableFiles, TellWhatCanBeMeasured)
{
    QRTRep* const rep = QRTMakeUVRep(*body);
    QRTVizRepInfo info;
    EXPECT_EQ(QRTVizGetRepInfo(*rep, info), S_OK);
    // The side of the cylinder is curved, and its two caps are flat.
    EXPECT_THAT((std::vector{info.curvedFaces, info.flatFaces, info.edges, info.wires}), ElementsAre(1, 2, 2, 0));
    // An ordinary body has no such information. The counts are set back to 0, so nothing remains
    // of the call before.
    EXPECT_EQ(QRTVizGetRepInfo(*body, info), E_FAIL);
    EXPECT_EQ(info.curvedFaces, 0u);

    // The list takes pointers to these numbers, so they have to outlive it. No element has the
    // number 99.
    int numbers[] = {0, 1, 99};
    ::list<int> elements;
    for (int& number : numbers)
        elements.Append(&number);
    ::list<QRTVizMeasurableIterator> found;
    EXPECT_EQ(GetCanonicalInformation(*rep, elements, found), S_OK);
    // There's one entry for each number asked for, in the same order, with null where nothing was
    // found.
    ASSERT_EQ(found.Size(), 3);
    ASSERT_TRUE(found[0] && found[1]);
    EXPECT_EQ(found[0]->GetType(), QRTCylinderShape);
    // Both rings of the 8-sided cylinder, 2 * 8 points.
    EXPECT_EQ(found[0]->GetNumberOfPoints(), 16u);
    EXPECT_EQ(found[2], nullptr);
    // The entries belong to the caller.
    delete found[0];
    delete found[1];
    rep->Destroy();
}

TEST(RefinementQuality, GoesInSteps)
{
    std::vector<float> steps;
    // A smaller number is a finer quality. Each step halves or doubles it, until the end of the
    // range makes the call fail and ends the loop.
    while (SUCCEEDED(QRTVizIncreaseUVQuality()))
        steps.push_back(QRTVizGetUVQuality());
    while (SUCCEEDED(QRTVizDecreaseUVQuality()))
        steps.push_back(QRTVizGetUVQuality());
    // The first step leads to 2, so the quality has to be 4 when the test begins. The range goes
    // from 1 to 32.
    EXPECT_THAT(steps, ElementsAre(2, 1, 2, 4, 8, 16, 32));
    // The quality is shared by the whole program, so the value from the start is put back.
    QRTVizSetUVQuality(4);
}

} // namespace

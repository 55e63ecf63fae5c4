/*
 * Checks how a rep whose sets share one vertex buffer draws itself, by comparing the calls that a
 * render receives with an expected string. Make builds a Rep from primitive sets, Draw and
 * DrawPath run it through a fresh Log, and the Log writes the callbacks down in their order. The
 * faces and edges lie on the same four vertices, so the expected numbers, areas and coordinates
 * can be worked out from those. A test has to call Make before it draws, and may call it again to
 * replace the rep.
 */
#include "foundation/QRTRender.h"
#include "foundation/QRTRepPath.h"
#include "looks/QRTMappingOperator.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

// What a render gets of each set, whole or one by one · elements by their numbers · highlights · levels of detail
// The look that stands for all · flat faces with vertices of their own

namespace {

using testing::ElementsAre;

/// Notes what it is given. Kinds of elements stand in brackets: "[6 face ]6".
class Log : public QRTRender
{
public:
    using QRTRender::IsDrawable;
    using QRTRender::IsInside;
    using QRTRender::IsToSmall;

    Log(const QRTSupport& support, int viewMode, bool picks = false) : QRTRender(support)
    {
        _isPicking = picks;
        // Modes are flags that add up, so they are cleared before the wanted ones are set. A mode
        // left on by the base class could put text into the log that no case expects.
        SetViewMode(~0, 0);
        SetViewMode(viewMode, 1);
    }

    // The answers about size and place are fixed, so the text depends on modes, sets and numbers
    // and not on where the camera happens to be.
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
    int IsInside(const QRT3DBoundingSphere&) override { return 0; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT3DBoundingSphere&, const QRTRep&,
                   QRTGraphicMaterial*) override
    {
        return 1;
    }
    int IsDrawable(const QRTGraphicAttributeSet& look) override
    {
        colors.push_back(look.GetColor());
        return 1;
    }
    // An element asked about by number leaves the number in the text, then takes the way of the
    // plain call so that its color is noted too. Edge number 2 thus reads "2:edge ".
    int IsDrawable(const QRTGraphicAttributeSet& look, int number) override
    {
        text += std::to_string(number) + ":";
        return IsDrawable(look);
    }
    // The test picks the level itself instead of having it worked out from the distance. It is
    // held to the count, so a level beyond the last one can't be asked for.
    int Get3DLODNumber(const QRT3DBoundingSphere&, int count, const float*) override { return std::min(level, count); }
    void InheritElementType(int type, int on) override { text += (on ? "[" : "]") + std::to_string(type) + " "; }
    void SetPolygonMode(int on) override { text += on ? "wire( " : ") "; }
    void DrawQRTViz3DFace(QRTViz3DFace*) override { text += "face "; }
    void DrawQRTViz3DEdge(QRTViz3DEdge*) override { text += "edge "; }
    void DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker*) override { text += "marker "; }
    void SetFurtive(int furtive) override { _furtive = furtive; }
    bool TakesWholeOutlines() const override { return true; }
    void Draw3DLine(QRT3DLineGP&) override { text += "outline "; }
    void Draw3DFace(QRT3DFaceGP&) override { text += "surface "; }
    void AddInstance(QRTRep*) override { text += "to be outlined "; }
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override
    {
        text += "set" + std::to_string(set->GetGeomType()) + " ";
    }

    int level = 0;
    std::string text;
    std::vector<unsigned> colors;
};

constexpr float Normal[] = {0, 0, 1};

/// A flat face over the first three vertices, and one with normals of its vertices over four.
QRTVizPrimitive** MakeFaces()
{
    // The numbers are offsets into the floats, three to a vertex: 0, 3, 6 are vertices 0, 1, 2.
    // With the vertices that Rep sets up, the small face covers 0.5 and the large one 4.5 + 4.5 =
    // 9, which decides the dominant look.
    const unsigned small[] = {0, 3, 6}, large[] = {0, 3, 9, 0, 9, 6};
    return new QRTVizPrimitive* [2] {
        new QRTViz3DFace(small, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, Normal),
            new QRTViz3DFace(large, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr)
    };
}

// Both edges join vertices 0 and 1. The tests tell them apart by number alone, so their place
// doesn't matter.
QRTVizPrimitiveSet* MakeEdges(QRTVizGeomType type)
{
    const unsigned places[] = {0, 3};
    return new QRTVizSimplePrimitiveSet(
        2, new QRTVizPrimitive* [2] { new QRTViz3DEdge(places, 2, 2, 1), new QRTViz3DEdge(places, 2, 2, 1) }, nullptr,
        type, 0);
}

class Rep : public QRTVizVertexBufferRep
{
public:
    explicit Rep(std::vector<QRTVizPrimitiveSet*> sets)
    {
        // The fourth vertex lies far out at (9, 9, 0). It makes the second face the larger one and
        // sets the extent from which texture coordinates are worked out.
        const float vertices[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 9, 9, 0};
        auto* const buffer = new QRTVizOptimizedVertexBuffer(4, 4, vertices, vertices, nullptr, 0, nullptr, nullptr);
        SetVertexBuffer(buffer);
        // Gives up the reference that came with creation, so that the rep's own is the one left
        // and the buffer goes when the rep does.
        buffer->Release();
        // The vector ends with this constructor, so the pointers move to a heap array that is
        // handed to the rep and not freed here.
        auto** const array = new QRTVizPrimitiveSet*[sets.size()];
        std::copy(sets.begin(), sets.end(), array);
        SetSets(static_cast<unsigned>(sets.size()), array);
    }
    using QRTVizVertexBufferRep::AddLOD;
    using QRTVizVertexBufferRep::Explode;
};

using QRTViewMode::Edges, QRTViewMode::HiddenEdges, QRTViewMode::Shading;

struct VertexBufferRep : testing::Test
{
    // Keeps the colors in the fixture, since the log that gathered them ends with this call.
    std::string Draw(int viewMode, bool picks = false, int level = 0)
    {
        Log log(support, viewMode, picks);
        log.level = level;
        rep->DrawShading(log, 0);
        colors = log.colors;
        return log.text;
    }
    std::string DrawPath(std::vector<int> elements, bool picks = false, int furtive = 0)
    {
        QRTRepPath path;
        list<int> numbers;
        // The list takes addresses, so the loop has to go by reference: the pointers then lead
        // into the vector, which outlives the drawing. A loop variable by value would leave them
        // dangling.
        for (int& element : elements)
            numbers.Append(&element);
        path.SetSubElementList(numbers);
        path.SetFurtive(furtive);
        Log log(support, Shading, picks);
        // The path and the render both carry this flag, and they are set alike so that they can't
        // contradict each other.
        log.SetFurtive(furtive);
        rep->DrawPath(log, 0, path);
        return log.text;
    }
    void Make(std::vector<QRTVizPrimitiveSet*> sets)
    {
        if (rep)
            rep->Destroy();
        rep = new Rep(std::move(sets));
    }
    ~VertexBufferRep() override { rep->Destroy(); }

    QRTSupport support{400, 400, nullptr};
    Rep* rep = nullptr;
    std::vector<unsigned> colors;
};

TEST_F(VertexBufferRep, GivesWholeSetsOrSinglePrimitives)
{
    auto* const looks = new QRTGraphicAttributeSet[2];
    auto* const markers = new QRTVizPrimitive* [1] { new QRTVizIndexed3DMarker };
    // The sets are given out of order on purpose. Elements are still numbered with faces first (0,
    // 1), then edges (2, 3), wires (4, 5) and points (6), as the picking case shows.
    Make({MakeEdges(QRTVizEdges), new QRTVizSimplePrimitiveSet(1, markers, nullptr, QRTVizPoints, 0),
          new QRTVizExtendedPrimitiveSet(2, MakeFaces(), looks, QRTVizFaces, 0), MakeEdges(QRTVizWires)});
    struct Case
    {
        // The extended set holds a look for each of its faces, so these come one by one with their
        // numbers, while simple sets go out whole. Hidden edges and picking break up the simple
        // sets of edges too.
        const char* what;
        int viewMode;
        bool picks;
        const char* drawn;
    } cases[] = {
        {"faces", Shading, false, "0:face 1:face set8 "},
        {"faces and edges", Shading | Edges, false, "0:face 1:face set11 set8 set3 "},
        {"hidden edges", Shading | HiddenEdges, false, "0:face 1:face [7 edge edge ]7 set8 [7 edge edge ]7 "},
        {"picking edges names them", Edges, true, "2:edge 3:edge 4:edge 5:edge 6:marker "},
    };
    for (const Case& c : cases)
        EXPECT_EQ(Draw(c.viewMode, c.picks), c.drawn) << c.what;
}

TEST_F(VertexBufferRep, ShowsFacesAsWireWhereThereAreNoEdges)
{
    Make({new QRTVizSimplePrimitiveSet(2, MakeFaces(), nullptr, QRTVizFaces, 0)});
    // The brackets don't match here: kind 6 is switched on before the faces, and kind 47 is
    // switched off after them.
    EXPECT_EQ(Draw(Edges), "[6 wire( set10 ) ]47 ");
    EXPECT_EQ(Draw(HiddenEdges), "");
    Make({});
    EXPECT_EQ(Draw(Shading | Edges), "");
}

TEST_F(VertexBufferRep, HighlightsElementsByTheirNumbers)
{
    Make({MakeEdges(QRTVizEdges), new QRTVizSimplePrimitiveSet(2, MakeFaces(), nullptr, QRTVizFaces, 0)});
    struct Case
    {
        const char* what;
        std::vector<int> elements;
        bool picks;
        int furtive;
        // Faces are numbers 0 and 1, edges 2 and 3, so 4 finds nothing. Edges come before faces
        // whatever the order in the path: {0, 3} gives the edge first. After edges kind 47 is
        // switched on, where faces switch their own kind off.
        const char* drawn;
    } cases[] = {
        {"a face", {1}, false, 0, "[43 wire( face ) ]43 "},
        {"a face as seen by the picker", {1}, true, 0, "[4 face ]4 "},
        {"a face that is only passed over", {0}, false, 1, "[44 wire( face ) ]44 "},
        {"an edge, then a face", {0, 3}, false, 0, "[42 edge [47 [43 wire( face ) ]43 "},
        {"nothing has this number", {4}, false, 0, ""},
        {"the whole rep", {}, false, 0, "[42 set11 [47 "},
        {"the whole rep for a picker", {}, true, 0, "[4 0:face 1:face ]4 [42 2:edge 3:edge [47 "},
    };
    for (const Case& c : cases)
        EXPECT_EQ(DrawPath(c.elements, c.picks, c.furtive), c.drawn) << c.what;
}

/// Who passes by wouldn't wait until one is made.
TEST_F(VertexBufferRep, ShowsWhoPassesByTheOutlineThatItHas)
{
    const auto passBy = [this] { return DrawPath({}, false, 1); };
    Make({new QRTVizSimplePrimitiveSet(2, MakeFaces(), nullptr, QRTVizFaces, 0)});
    // No outline exists yet, so the two faces are given as surfaces and the rep is noted for
    // outlining later.
    EXPECT_EQ(passBy(), "[44 surface surface to be outlined ]44 [44 [47 ");
    // This drawing makes the outline. Without it the last call would give surfaces again.
    EXPECT_EQ(Draw(Shading | QRTViewMode::Outlines), "outline set10 ");
    EXPECT_EQ(passBy(), "[44 outline ]44 [44 [47 ");
}

TEST_F(VertexBufferRep, DrawsACoarserFaceFromFar)
{
    Make({new QRTVizSimplePrimitiveSet(2, MakeFaces(), nullptr, QRTVizFaces, 0)});
    rep->SetSag(0.5f);
    for (const float sag : {1.f, 2.f, 3.f})
        rep->AddLOD(new QRTViz3DFace, {}, sag);
    EXPECT_EQ(Draw(Shading, false, 0), "set10 ");
    // Level 3 replaces the whole set by the single face of a coarser level.
    EXPECT_EQ(Draw(Shading, false, 3), "face ");
    EXPECT_EQ(rep->GetSag(), 0.5f);
    EXPECT_EQ(rep->LODSag(2), 3);
    // Levels count from 0, so three of them end at index 2. Beyond that the sag is 0 and the face
    // null.
    EXPECT_EQ(rep->LODSag(3), 0);
    EXPECT_EQ(rep->LODFace(3), nullptr);
}

TEST_F(VertexBufferRep, KnowsTheColorThatCoversMost)
{
    auto* const looks = new QRTGraphicAttributeSet[2];
    looks[0].SetColor(3);
    looks[1].SetColor(5);
    Make({new QRTVizExtendedPrimitiveSet(2, MakeFaces(), looks, QRTVizFaces, 0), MakeEdges(QRTVizEdges)});
    // Compares addresses: the answer has to point into the array that was given to the set, at the
    // look of the face with area 9 and not of the one with 0.5.
    EXPECT_EQ(rep->DominantAttribute(), looks + 1);
    Draw(Edges);
    EXPECT_THAT(colors, ElementsAre(5)); // edges take it while no faces are shown
}

TEST_F(VertexBufferRep, LosesWhatADamagedFileMadeOfItsPrimitives)
{
    // Four vertices end at offset 9, so 30000 lies far outside. The first edge and the face use
    // it. The second edge takes two places only and stays good.
    const unsigned places[] = {0, 3, 30000};
    auto** const primitives = new QRTVizPrimitive* [3] {
        new QRTViz3DEdge(places, 3, 2, 1), new QRTViz3DEdge(places, 2, 2, 1),
            new QRTViz3DFace(places, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr)
    };
    QRTVizSimplePrimitiveSet written(3, primitives, nullptr, QRTVizEdges, 0);
    auto* const read = new QRTVizSimplePrimitiveSet;
    QRTStreamer stream;
    written.Stream(stream, 0);
    read->UnStream(stream);
    // Joins the set to a buffer of four vertices, without which there is no telling that a place
    // is out of range.
    Make({read});
    // What is lost leaves a null in its slot, so the primitives after it keep their numbers.
    // Callers have to expect nulls.
    EXPECT_EQ(read->GetPrimitive(0), nullptr);
    EXPECT_NE(read->GetPrimitive(1), nullptr);
    EXPECT_EQ(read->GetPrimitive(2), nullptr);
}

TEST_F(VertexBufferRep, GivesFlatFacesVerticesOfTheirOwn)
{
    Make({new QRTVizSimplePrimitiveSet(2, MakeFaces(), nullptr, QRTVizFaces, 0)});
    EXPECT_EQ(rep->Explode(), S_OK);
    EXPECT_EQ(rep->Explode(), S_OK); // once is enough
    const QRTVizVertexBuffer& buffer = *rep->GetVertexBuffer();
    // Four shared vertices and three new ones for the flat face. A second round of Explode would
    // show up here as more than 7.
    ASSERT_EQ(buffer.GetNumberOfVertices(), 7u);
    EXPECT_TRUE(buffer.HasTextures());
    // Float 15 begins vertex 5, the flat face's copy of vertex 1. The normal at float 18 belongs
    // to vertex 6 and is that of the face.
    EXPECT_EQ(std::vector(buffer.GetVertices() + 15, buffer.GetVertices() + 18), (std::vector<float>{1, 0, 0}));
    EXPECT_EQ(std::vector(buffer.GetNormals() + 18, buffer.GetNormals() + 21), (std::vector<float>{0, 0, 1}));
    // Gives the third corner of the first triangle, as a vertex number. The flat face moved from
    // vertex 2 to its own copy, 6; the other still uses vertex 3, written as offset 9 in
    // MakeFaces.
    const auto lastIndex = [&](unsigned i) {
        auto& face = static_cast<QRTViz3DFace&>(*rep->GetSet(QRTVizFaces)->GetPrimitive(i));
        return QRTViz3DFaceTrianglesIterator(face).GetIndex(2);
    };
    EXPECT_EQ(lastIndex(0), 6u);
    EXPECT_EQ(lastIndex(1), 3u);

    auto* const mapping = new QRTMappingOperator;
    rep->UpdateTextureCoordinates(mapping);
    // Vertex 3 is the far corner (9, 9, 0), and 9 / 9 gives 1 in both directions.
    EXPECT_THAT(std::vector(buffer.GetTextures() + 9, buffer.GetTextures() + 12), ElementsAre(1, 1, 0));
    Make({MakeEdges(QRTVizEdges)});
    rep->UpdateTextureCoordinates(mapping); // without faces there is nothing to lay them on
    // Asks the rep for its buffer anew, because Make destroyed the rep to which the earlier
    // reference belonged.
    EXPECT_FALSE(rep->GetVertexBuffer()->HasTextures());
    mapping->Destroy();
}

} // namespace

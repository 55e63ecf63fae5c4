/*
 * Writes scene trees to XML documents, reads them back and compares what returns with what went
 * in. Most tests share a fixture with one bag, shifted by one along x, that holds a red triangle;
 * tests add their own parts to it or build scenes of their own, then go through QRTWriteXML and
 * QRTReadXML, in memory or through a temporary file. Several expected values come from that shift,
 * since parts are read back where the bag's matrix puts them. Other tests alter the document
 * between writing and reading, or use the streamer and the XML text functions directly.
 */
#include "Sandbox.h"
#include "Scenes.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVizXMLStreamOptions.h"
#include "files/QRTVizXMLStreamer.h"
#include "files/QRTXMLServices.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTSurfacicRep.h"
#include "xml/QRTLightXml.h"

#include <chrono>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

// Scenes in XML documents, there and back

namespace {

using Element = QRTRef<QRTLightXmlElementItf>;
const QRTVizXMLStreamOptions ForK(QRTVizXMLForK), ForXAML(QRTVizXMLForXAML);

// Goes down one child per name and yields a null element as soon as a step is missing: from then
// on nothing is looked up and null is handed through the remaining names. Callers may therefore
// pass a long path and test only the end.
Element Find(const QRTLightXmlElementItf& element, std::initializer_list<const char*> path)
{
    // The reference holds a non-const element, hence the cast; nothing is changed here.
    Element at(const_cast<QRTLightXmlElementItf*>(&element));
    for (const char* const name : path) {
        QRTLightXmlElementItf* child = nullptr;
        if (at)
            QRTVizXMLGetChild(at.Get(), name, child);
        // The child comes with a reference of its own, which Take adopts. The element of the step
        // before is let go only now, after its child is held.
        at = Element::Take(child);
    }
    return at;
}

// A missing element and a missing attribute both read as "none", so a wrong path shows up as a
// failed comparison instead of a call through null.
std::string Get(const Element& element, const char* attribute)
{
    QRTUnicodeString value;
    if (!element || FAILED(element->GetAttribute(attribute, value)))
        return "none";
    return value.ConvertToString().ConvertToChar();
}

/// A red triangle, one to the right of where it was made.
class XMLScenes : public testing::Test
{
protected:
    XMLScenes()
    {
        const float points[] = {0, 0, 0, 1, 0, 0, 0, 2.5f, 0}, normal[] = {0, 0, 1};
        // Indices count floats, not vertices: vertex n starts at 3 * n, so 0, 3, 6 are the three
        // vertices. The documents number vertices instead, and the same triangle stands there as 0
        // 1 2.
        const int triangle[] = {0, 3, 6};
        auto* const look = new QRTGraphicAttributeSet;
        look->SetType(QRTGraphicAttributeSet::SolidType);
        look->SetColor(QRTGraphicAttributeSet::DirectColor);
        look->SetColorRGBA(200, 10, 20, 255);
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(
            new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
            look);
        // The sphere is set by hand and is far larger than the triangle. The camera expected in
        // the XAML test stands at twice this radius, with its far plane at three times.
        body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 10, 0));
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 0, 0)));
        bag->AddChild(*body);
    }
    // The fixture destroys the bag itself. A test that hangs it below another bag has to take it
    // out again before that one is destroyed.
    ~XMLScenes() override { bag->Destroy(); }

    // Goes through a document in memory and hands the read scene to the caller as its owner.
    // ASSERT macros can't be used in a function that returns a value, so a failure is only noted
    // here and callers must check the result for null before they use it.
    OwnRep WriteAndRead() const
    {
        const auto document = Element::Take(QRTLightXmlElementItf::Create());
        EXPECT_EQ(QRTWriteXML(bag, document.Get(), ForK), S_OK);
        QRTRep* read = nullptr;
        EXPECT_EQ(QRTReadXML(document.Get(), ForK, read), S_OK);
        return OwnRep(read);
    }

    // Made by its initializer, so it already exists when the constructor's body fills it.
    QRT3DBagRep* const bag = new QRT3DBagRep;
};

TEST_F(XMLScenes, ComeBackFromAFile)
{
    const std::string path = std::filesystem::temp_directory_path() / "scene.xml";
    ASSERT_EQ(QRTWriteXML(bag, path.c_str(), ForK), S_OK);
    QRTRep* read = nullptr;
    ASSERT_EQ(QRTReadXML(path.c_str(), ForK, read), S_OK);
    std::filesystem::remove(path);
    // The cast below isn't checked at run time, so the shape of the tree is made sure of first: a
    // root with exactly one child.
    ASSERT_TRUE(read && read->GetChildren() && read->GetChildren()->Size() == 1);
    auto* const body = static_cast<QRTSurfacicRep*>((*read->GetChildren())[0]);
    ASSERT_EQ(body->GeomNumberOfFaces(), 1);
    // Red stands in the highest byte and alpha in the lowest: 200, 10, 20, 255 are C8, 0A, 14, FF.
    EXPECT_EQ(body->GeomFaceAttribut(0)->GetColorWord(), 0xC80A14FFu);
    int allocated, count;
    float* vertices;
    body->GeomFace(0)->GetVertices(&allocated, &vertices, &count);
    // The group's shift has gone into the vertices: each x is one more than in the fixture, so (0,
    // 2.5, 0) has become (1, 2.5, 0).
    EXPECT_EQ(std::vector<float>(vertices, vertices + count), (std::vector<float>{1, 0, 0, 2, 0, 0, 1, 2.5f, 0}));
    // Goes with GetVertices and takes the same three variables. It comes after the comparison
    // because that still reads the array.
    body->GeomFace(0)->ClearVertices(&allocated, &vertices, &count);
    read->Destroy();
}

TEST_F(XMLScenes, HaveAFrameOfTheirDialect)
{
    const auto scene = Element::Take(QRTLightXmlElementItf::Create());
    ASSERT_EQ(QRTWriteXML(bag, scene.Get(), ForK), S_OK);
    EXPECT_EQ(Get(scene, "version"), "1.2");
    EXPECT_EQ(Get(Find(*scene, {"Root"}), "xsi:type"), "BagRepType");
    EXPECT_EQ(Get(Find(*scene, {"Root", "Rep"}), "xsi:type"), "PolygonalRepType");

    const auto drawing = Element::Take(QRTLightXmlElementItf::Create());
    // Only the body is written here, without the bag around it, so the shift plays no part in the
    // numbers below.
    ASSERT_EQ(QRTWriteXML((*bag->GetChildren())[0], drawing.Get(), ForXAML), S_OK);
    const Element view = Find(*drawing, {"XAMLRepresentation", "Viewport3D"});
    ASSERT_TRUE(view);
    const Element camera = Find(*view, {"Viewport3D.Camera", "PerspectiveCamera"});
    // Both distances follow the sphere of radius 10 around the origin that the fixture sets: -20
    // is twice the radius, 30 three times.
    EXPECT_EQ(Get(camera, "Position"), "-20,0,0");
    EXPECT_EQ(Get(camera, "FarPlaneDistance"), "30");
    EXPECT_EQ(Get(Find(*view, {"Viewport3D.Models", "Model3DGroup", "Model3DGroup.Children", "GeometryModel3D",
                               "GeometryModel3D.Geometry", "MeshGeometry3D"}),
                  "TriangleIndices"),
              "0 1 2");
}

TEST_F(XMLScenes, DamagedOnesAreRefused)
{
    // Yields whether reading succeeded and how many faces came back, or -1 if there was no rep at
    // all. The cast holds because each document below that has a root gives it the polygonal type.
    const auto read = [](const char* text) {
        const std::string path = std::filesystem::temp_directory_path() / "damaged.xml";
        // The stream is a temporary, so the text is written out and the file closed at the end of
        // this statement, before the reader opens it.
        std::ofstream(path) << text;
        QRTRep* rep = nullptr;
        const HRESULT result = QRTReadXML(path.c_str(), ForK, rep);
        const int faces = rep ? static_cast<QRTSurfacicRep*>(rep)->GeomNumberOfFaces() : -1;
        // A failed read can still hand out a rep, as the cases with zero faces show, so it is
        // destroyed whatever the result was.
        if (rep)
            rep->Destroy();
        return std::pair(SUCCEEDED(result), faces);
    };
    const std::string begin = "<XMLRepresentation><Root xsi:type='PolygonalRepType'><Face>"
                              "<Positions>0 0 0,1 0 0,0 1 0</Positions><Triangles>",
                      end = "</Triangles></Face></Root></XMLRepresentation>";
    EXPECT_EQ(read((begin + "0 1 2" + end).c_str()), std::pair(true, 1));
    // Three positions are numbered 0 to 2, so 3 is the first index that is too large. The face is
    // dropped, but its empty rep still comes back: zero faces, not -1.
    EXPECT_EQ(read((begin + "0 1 3" + end).c_str()), std::pair(false, 0)) << "an index past the last vertex";
    EXPECT_EQ(read("<XMLRepresentation><Root xsi:type='PolygonalRepType'><Fbce/></Root></XMLRepresentation>"),
              std::pair(false, 0))
        << "an element that isn't known";
    EXPECT_EQ(read("<XMLRepresentation/>"), std::pair(false, -1)) << "without a root";
    EXPECT_EQ(read("<XMLRepresentation>"), std::pair(false, -1)) << "cut off";
}

/// Scenes of all kinds come back, and from the first time on always as the same text: every number bit for bit.
TEST_F(XMLScenes, HoldWhateverRepsDraw)
{
    // Each round writes what the round before has read, so a loss or a rounding error would show
    // up as a difference between the later texts.
    OwnRep scene(MakeEverything3D(1));
    const Sandbox sandbox;
    for (const char* const name : {"first", "second", "third"}) {
        const auto document = Element::Take(QRTLightXmlElementItf::Create());
        ASSERT_EQ(QRTWriteXML(scene.get(), document.Get(), ForK), S_OK) << name;
        ASSERT_EQ(QRTLightXmlPrint(document.Get(), sandbox.Path(name).c_str()), S_OK) << name;
        QRTRep* read = nullptr;
        ASSERT_EQ(QRTReadXML(document.Get(), ForK, read), S_OK) << name;
        // Destroys the scene that was just written and makes the read one the source of the next
        // round.
        scene.reset(read);
        EXPECT_GE(scene->GetChildren()->Size(), 15) << name;
    }
    // The first text is left out, since it was written from the reps as they were made. The second
    // and third both come from scenes that had been read.
    EXPECT_EQ(sandbox.Read("second"), sandbox.Read("third"));
    // Two texts that are almost empty would be equal as well; the size rules that out.
    EXPECT_GT(sandbox.Read("second").size(), 10'000u);
}

/// What other programs make of their faces counts.
TEST_F(XMLScenes, HoldCylindersAsSuch)
{
    // Each row says how the scene or its document is changed before reading. Without an element
    // the document stays as written; with an attribute, that attribute is set; with an element
    // alone, its text is replaced.
    const struct
    {
        const char* what;
        float stretch;
        const char *element, *attribute, *value;
        bool isCylinder;
    } cases[] = {
        {"as it was", 1, nullptr, nullptr, nullptr, true},
        {"recoloured", 1, "SurfaceAttributes", "color", "10 20 30 255", true},
        {"stretched", 2, nullptr, nullptr, nullptr, false},
        {"moved", 1, "Positions", nullptr, "0 0 0,9 0 0,0 9 0", false},
    };
    for (const auto& [what, stretch, name, attribute, value, isCylinder] : cases) {
        auto* const cylinder = new QRT3DCylinderRep({0, 0, 0}, {0, 0, 9}, 4);
        cylinder->SetColor(QRTGraphicAttributeSet::DirectColor);
        cylinder->SetColorRGBA(1, 2, 3, 255);
        QRT3DBagRep* const group = MakeBag({cylinder});
        const OwnRep scene(group);
        // The cylinder stands along z with radius 4. Stretching x alone by 2 makes its
        // cross-section an ellipse with half axes 8 and 4, which no cylinder rep can hold, whereas
        // the shift by 5 does no harm.
        group->SetMatrix({{stretch, 0, 0}, {0, 1, 0}, {0, 0, 1}, {5, 0, 0}});
        const auto document = Element::Take(QRTLightXmlElementItf::Create());
        ASSERT_EQ(QRTWriteXML(group, document.Get(), ForK), S_OK);
        // The face is found for all rows, but the branches go by the columns of the table:
        // attribute first, then element.
        if (const Element face = Find(*document, {"Root", "Rep", "Face"}); attribute) {
            Find(*face, {name})->SetAttribute(attribute, value);
        } else if (name) {
            Find(*face, {name})->SetText(value);
            // Only three positions are left, so the former triangles would point past the last one
            // and the face would be refused for that reason, not for its moved points.
            Find(*face, {"Triangles"})->SetText("0 1 2");
        }
        QRTRep* found = nullptr;
        QRTReadXML(document.Get(), ForK, found);
        const OwnRep read(found);
        ASSERT_TRUE(read && read->GetChildren()->Size() == 1) << what;
        const QRTRep& part = *(*read->GetChildren())[0];
        EXPECT_EQ(part.IsAKindOf(QRT3DCylinderRep::MetaObject()), isCylinder) << what;
        // Only the recoloured row has an attribute, so the same column tells which colour to
        // expect: 10 20 30 255 is 0A141EFF.
        const unsigned colour = attribute ? 0x0A141EFF : 0x010203FF;
        // The colour is compared only where a cylinder came back; the other rows pass here without
        // a look at it.
        EXPECT_TRUE(!isCylinder || part.GetGraphicAttributeSet().GetColorWord() == colour) << what;
    }
}

// Changes one character of a record at a time and allows two outcomes: the reader reports
// something other than S_OK, or the scene is the same as from the whole record. A changed scene
// together with S_OK fails the test.
TEST_F(XMLScenes, TellOfDamagedRecords)
{
    const OwnRep scene(MakeBag({QRT2DTo3DRep::CreateRep(MakeEverything2D(), {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 0)}));
    const auto document = Element::Take(QRTLightXmlElementItf::Create());
    ASSERT_EQ(QRTWriteXML(scene.get(), document.Get(), ForK), S_OK);
    const Element record = Find(*document, {"Root", "Record"});
    ASSERT_TRUE(record);
    QRTUnicodeString text;
    record->GetText(text);
    const std::string whole = text.ConvertToString().ConvertToChar();
    std::string complete;
    int incomplete = 0;
    // Every fifth character is tried, each time on a fresh copy, so that exactly one differs.
    for (std::size_t i = 0; i < whole.size(); i += 5) {
        std::string damaged = whole;
        // The first round leaves the text as it is, and its scene becomes the measure for the
        // others. After that the new character always differs from the old one: an A becomes B,
        // anything else becomes A.
        damaged[i] = i == 0 ? whole[0] : whole[i] == 'A' ? 'B' : 'A';
        record->SetText(damaged.c_str());
        QRTRep* found = nullptr;
        const HRESULT result = QRTReadXML(document.Get(), ForK, found);
        const OwnRep read(found);
        // Even a damaged record has to yield a scene; only its content may be missing.
        ASSERT_TRUE(read) << i;
        if (i == 0)
            complete = Describe(*read);
        if (result == S_OK)
            EXPECT_EQ(Describe(*read), complete) << "digit " << i;
        else
            incomplete += read->GetChildren()->Size() > 0;
    }
    EXPECT_GT(incomplete, 0) << "what is whole is still read";
}

TEST_F(XMLScenes, LeaveOutOnlyWhatDrawsNothing)
{
    bag->AddChild(*QRT3DCustomRep::CreateRep(new QRT3DAnnotationTextGP({0, 0, 0}, "Bore 12", QRTAnchorBase, 0, 0), {}));
    auto* const scene = MakeBag({bag});
    const auto element = Element::Take(QRTLightXmlElementItf::Create());
    EXPECT_EQ(QRTWriteXML(scene, element.Get(), ForK), S_OK);
    // The path leads from the outer bag through the fixture's bag to the triangle's body, which
    // was added before the text.
    EXPECT_EQ(Get(Find(*element, {"Root", "Rep", "Rep"}), "xsi:type"), "PolygonalRepType");
    // The bag still belongs to the fixture, whose destructor destroys it. Left in the scene, it
    // would be destroyed together with it and then a second time.
    scene->RemoveChild(*bag);
    scene->Destroy();
}

/// Parts stand in documents where they are seen, and bags with filters keep their place: both must fit together.
TEST_F(XMLScenes, KeepFiltersAndModesOfParts)
{
    QRTSurfacicRep* const body = MakeBody(8);
    body->SetViewMode(QRTViewMode::Edges, 1, 1);
    body->SetNamingContext(2);
    QRTGraphicAttributeSet red;
    red.SetType(QRTGraphicAttributeSet::LineType);
    red.SetColorRGBA(255, 0, 0, 255);
    red.SetColor(QRTGraphicAttributeSet::DirectColor);
    // Has a colour for edges but no edge to show it, so the attributes have to survive by
    // themselves.
    auto* const plate = new QRTSurfacicRep; // without edges
    plate->AddGeomFace(new QRT3DFaceGP(*body->GeomFace(0)), new QRTGraphicAttributeSet);
    plate->SetGeomEdgesAttribut(red);
    auto* const cut = QRT3DFilterBagRep::CreateRep();
    const float point[] = {0, 0, 5}, normal[] = {0, 0, 1};
    const int value = 3;
    auto* const filter = QRTVisClippingFilter::Create(1, point, normal, &value);
    cut->AddFilter(filter);
    // Gives up the reference that came from Create; from here on the bag's own keeps the filter
    // alive.
    filter->Release();
    cut->AddChild(*body);
    cut->AddChild(*MakeBag({plate}));
    cut->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 2, 3)));
    OwnRep scene(MakeBag({cut}));

    // Empty in the first round, where the tree is compared with itself; the second round compares
    // with the tree of the first.
    std::string first;
    for (const char* const time : {"first", "second"}) {
        SCOPED_TRACE(time);
        const auto document = Element::Take(QRTLightXmlElementItf::Create());
        ASSERT_EQ(QRTWriteXML(scene.get(), document.Get(), ForK), S_OK);
        QRTRep* found = nullptr;
        ASSERT_EQ(QRTReadXML(document.Get(), ForK, found), S_OK);
        // The second round writes this read scene, including the bags that reading has put around
        // the parts.
        scene.reset(found);
        ASSERT_EQ(scene->GetChildren()->Size(), 1);
        // A checked cast, because the type itself is in question: a plain bag in this place would
        // have lost its filter.
        auto* const read = dynamic_cast<QRT3DFilterBagRep*>((*scene->GetChildren())[0]);
        ASSERT_TRUE(read && read->GetChildren()->Size() == 2);
        EXPECT_EQ(read->GetFilterNumber(QRTVisFilter::Clipping), 1);
        QRTMathVectorf place, back;
        read->GetMatrix()->GetTranslation(place);
        EXPECT_EQ(place, QRTMathVectorf(1, 2, 3));
        // The part's vertices are written where they are seen, with the shift by (1, 2, 3) already
        // in them. As the filter bag keeps that shift too, a bag with (-1, -2, -3) stands between
        // them, and the two cancel out.
        auto& holder = static_cast<QRT3DBagRep&>(*(*read->GetChildren())[0]);
        holder.GetMatrix()->GetTranslation(back);
        EXPECT_EQ(back, QRTMathVectorf(-1, -2, -3));
        const QRTRep& part = *(*holder.GetChildren())[0];
        int flag = 0;
        EXPECT_EQ(part.ViewMode(QRTViewMode::AnyForm, &flag), QRTViewMode::Edges);
        EXPECT_EQ(flag, 1);
        EXPECT_EQ(part.GetNamingContext(), 2);
        auto& plateBag = static_cast<QRT3DBagRep&>(*(*read->GetChildren())[1]);
        const auto& plateRead = static_cast<const QRTSurfacicRep&>(*(*plateBag.GetChildren())[0]);
        EXPECT_EQ(plateRead.GeomEdgeAttributes()->GetColorWord(), red.GetColorWord());
        const std::string tree = Describe(*scene);
        // If each passage put another bag around the parts, the second tree would be larger than
        // the first.
        EXPECT_EQ(tree, first.empty() ? tree : first) << "it doesn't grow";
        first = tree;
    }
}

TEST_F(XMLScenes, KeepLevelsOfDetailEdgesAndIsos)
{
    QRTSurfacicRep* const body = MakeBody(24);
    float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
    // One iso made of two lines. Both are built from the same points, the first with three of them
    // and the second with two.
    body->AddGeomIso(
        new QRT3DLineGP* [2] { new QRT3DPolylineGP(points, 3, 1), new QRT3DPolylineGP(points, 2, 1) },
        new QRTGraphicAttributeSet, 2);
    body->AddLOD(new QRT3DFaceGP(*body->GeomFace(0)), new QRTGraphicAttributeSet, 0.75f);
    body->SetGeomSag(0.25f);
    // Twice the size in all directions, so lengths such as sags have to come back doubled.
    bag->SetMatrix({{2, 0, 0}, {0, 2, 0}, {0, 0, 2}, QRTMathVectorf()});
    bag->AddChild(*body);
    QRTVizXMLStreamOptions withEdges(QRTVizXMLForK);
    _QRTVizXMLSetOfOptions set;
    // The present options are read first, so that writing them back with a mask of all bits
    // changes only the two that are set in between.
    withEdges.GetStreamingOptions(set);
    set.facesGroupMode = _QRTVizXMLFacesGroupMode{0};
    set.edgesAsLines = 0;
    withEdges.SetStreamingOptions(set, ~0u);
    const auto document = Element::Take(QRTLightXmlElementItf::Create());
    ASSERT_EQ(QRTWriteXML(bag, document.Get(), withEdges), S_OK);
    QRTRep* found = nullptr;
    ASSERT_EQ(QRTReadXML(document.Get(), withEdges, found), S_OK);
    const OwnRep read(found);
    // The second child, as the fixture's triangle is the first.
    auto& back = static_cast<QRTSurfacicRep&>(*(*read->GetChildren())[1]);
    EXPECT_EQ(back.GeomNumberOfFaces(), 3);
    EXPECT_EQ(back.GeomNumberOfEdges(), 2);
    int isoCount = 0;
    ASSERT_EQ(back.GeomNumberOfIsos(), 1);
    back.GeomIso(0, &isoCount);
    EXPECT_EQ(isoCount, 2);
    EXPECT_EQ(back.GeomNumberOfElt(QRTGeomLines), 0) << "which every view would show";
    ASSERT_EQ(back.NumberOfLODs(), 1);
    // Sags are lengths and grow with the part: 0.75 times 2 is 1.5, and the body's own 0.25
    // becomes 0.5.
    EXPECT_EQ(back.LODSag(0), 1.5f) << "as large as it stands there";
    EXPECT_EQ(back.GeomSag(), 0.5f);
}

/// Also one that stands beside the triangles: hosts put the uprights of a wall where its top is.
TEST_F(XMLScenes, KeepEdgesThroughAnyVertex)
{
    const float points[] = {0, 0, 0, 5, 0, 0, 1, 0, 0, 0, 1, 0, 5, 0, 3}, normal[] = {0, 0, 1};
    // Offsets into the floats again: the triangle uses the vertices at 0, 6 and 9, the edge those
    // at 3 and 12, which are (5, 0, 0) and (5, 0, 3). No vertex belongs to both, so an edge can't
    // be found again through the triangles.
    const int triangle[] = {0, 6, 9};
    int places[] = {3, 12};
    auto* const face = new QRT3DFaceGP(points, 15, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(face, new QRTGraphicAttributeSet);
    body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, places, 2));
    // The same two places once more as a sharp edge. Both kinds must come back, neither in place
    // of the other.
    body->AddGeomElt(QRTGeomSharpEdges, new QRT3DEdgeGP(face, nullptr, places, 2), new QRTGraphicAttributeSet);
    body->SetBoundingElement(QRT3DBoundingSphere({}, 6, 0));
    bag->AddChild(*body);
    const OwnRep read = WriteAndRead();
    ASSERT_TRUE(read);
    auto& back = static_cast<QRTSurfacicRep&>(*(*read->GetChildren())[1]);
    ASSERT_EQ(back.GeomNumberOfEdges(), 1);
    EXPECT_EQ(back.GeomNumberOfElt(QRTGeomSharpEdges), 1);
    QRT3DBoundingGP *first, *second;
    float* vertices = nullptr;
    int *indices = nullptr, count = 0;
    back.GeomEdge(0)->Get(&first, &second, &vertices, &indices, &count);
    ASSERT_EQ(count, 2);
    // The index is an offset into the floats and can be added to the pointer as it is. (5, 0, 3)
    // has moved by the bag's shift to (6, 0, 3).
    EXPECT_EQ(QRTMathPointf(vertices + indices[1]), QRTMathPointf(6, 0, 3)) << "where the group puts it";
}

/// Numbers, and bytes of any kind. Exact shapes stay behind, for the group moves the part.
TEST_F(XMLScenes, KeepWhatApplicationsAttachToElements)
{
    QRTSurfacicRep* const body = MakeBody(24);
    const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
    QRT3DFaceGP& round = *body->GeomFace(0);
    // Larger than a signed 32-bit number can hold, so it comes back whole only if it is treated as
    // unsigned on the way.
    round.SetGeometricModelId(4'000'000'000);
    QRTVisMeasurableGP(&round).SetCylinder({}, {0, 0, 1}, Radius);
    // Markup characters, a zero byte and one that isn't valid UTF-8. The length has to be given,
    // since the zero would end the text early.
    body->GeomFace(1)->SetDecoration("<\0\"\xFF&", 5);
    // A decoration without bytes, which must remain different from having none: it is described as
    // "0:", an element without one as "0".
    body->GeomFace(2)->SetDecoration(QRTGraphicPrimitive::GetUnknownDecoration(), 0);
    body->GeomEdge(1)->SetGeometricModelId(201);
    body->AddGeomElt(QRTGeomLines, new QRT3DLineGP(points, 3, 1, QRT3DLineGP::Polyline), new QRTGraphicAttributeSet);
    body->GeomElt(QRTGeomLines, 0)->SetGeometricModelId(301);
    auto* const custom = new QRT3DCustomRep;
    for (const unsigned number : {7u, 8u}) {
        auto* const line = new QRT3DLineGP(points + 3 * (number - 7), 2, 1, QRT3DLineGP::Polyline);
        line->SetGeometricModelId(number);
        custom->AddGP(line, QRTGraphicAttributeSet());
    }
    custom->SetBoundingElement(QRT3DBoundingSphere({}, 2, 0));
    bag->AddChild(*body);
    bag->AddChild(*custom);

    const OwnRep read = WriteAndRead();
    ASSERT_TRUE(read);
    // Puts all elements into one text, each with its identifier, a colon if it is decorated, the
    // bytes and a space. The loop ends at the first index without an element.
    const auto describe = [](QRTRep& rep) {
        std::string text;
        for (int i = 0; QRTGraphicPrimitive* const element = rep.GetGeomElement(i); ++i) {
            char* bytes;
            int size;
            const bool isDecorated = SUCCEEDED(element->GetDecoration(bytes, size));
            // The bytes are the caller's to free, as an array.
            const std::unique_ptr<char[]> owned(bytes);
            text += std::to_string(element->GetGeometricModelId()) + (isDecorated ? ":" : "") +
                    std::string(bytes ? bytes : "", static_cast<std::size_t>(size)) + ' ';
        }
        return text;
    };
    // Three faces, two edges and a line, in this order. The length of 32 is given because the text
    // contains a zero byte and would otherwise end there.
    EXPECT_EQ(describe(*(*read->GetChildren())[1]), std::string("4000000000 0:<\0\"\xFF& 0: 0 201 301 ", 32));
    EXPECT_EQ(describe(*(*read->GetChildren())[2]), "7 8 ");
}

/// A file of that text ends in an error, and soon.
TEST_F(XMLScenes, HostileOnesEndInAnError)
{
    const auto repeat = [](const std::string& text, int count) {
        std::string all;
        for (int i = 0; i < count; ++i)
            all += text;
        return all;
    };
    constexpr int Many = 200'000;
    std::string entities = "<!DOCTYPE x [<!ENTITY a0 '1 '>";
    // Each entity is ten times the one before, so a9 stands for 10^9 copies of a0, about two
    // billion characters out of a few hundred.
    for (int i = 1; i < 10; ++i)
        entities += "<!ENTITY a" + std::to_string(i) + " '" + repeat("&a" + std::to_string(i - 1) + ";", 10) + "'>";
    // Groups nested this deeply would use up the stack of a reader that calls itself for each
    // level.
    const std::string open = "<XMLRepresentation><Root xsi:type='BagRepType'>", close = "</Root></XMLRepresentation>";
    const struct
    {
        const char* what;
        std::string text;
    } cases[] = {
        {"nested without end", open + repeat("<Rep xsi:type='BagRepType'>", Many) + repeat("</Rep>", Many) + close},
        {"never closed", open + repeat("<Rep xsi:type='BagRepType'>", Many)},
        {"a file of its own",
         "<!DOCTYPE x [<!ENTITY a SYSTEM 'file:///etc/passwd'>]><XMLRepresentation>&a;</XMLRepresentation>"},
        {"entities of entities", entities + "]><XMLRepresentation>&a9;</XMLRepresentation>"},
    };
    const Sandbox sandbox;
    QRT3DBagRep former;
    for (const auto& [what, text] : cases) {
        const auto start = std::chrono::steady_clock::now();
        // Starts out pointing at a real rep, so the check for null below shows that a failed read
        // clears the result and doesn't just leave it alone.
        QRTRep* read = &former;
        EXPECT_TRUE(FAILED(QRTReadXML(sandbox.Write("hostile.xml", text).c_str(), ForK, read))) << what;
        EXPECT_FALSE(read) << what;
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10)) << what;
    }
}

TEST(XMLLights, ComeBack)
{
    auto* const light = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, QRTMathPointf(),
                                                       QRTMathDirectionf(0, 0, 1), 180);
    const auto element = Element::Take(QRTLightXmlElementItf::Create());
    ASSERT_EQ(QRTWriteXMLLight(light, element.Get(), ForK), S_OK);
    QRT3DLightSourceRep* read = nullptr;
    ASSERT_EQ(QRTReadXMLLight(element.Get(), ForK, read), S_OK);
    QRTMathPointf position;
    QRTMathDirectionf direction;
    read->GetLocationParameters(position, direction);
    EXPECT_EQ(direction.z, 1);
    // Lights have no counterpart in the XAML dialect here, which must be told by this code and not
    // by an empty success.
    EXPECT_EQ(QRTWriteXMLLight(light, element.Get(), ForXAML), E_NOTIMPL);
    read->Destroy();
    light->Destroy();
}

/// As pictures show them.
TEST(XMLMaterials, HoldForAllBelow)
{
    QRTVizXMLStreamer streamer(ForK);
    QRTGraphicMaterial first, second;
    // An inherited material holds for all below it: with first on the stack, pushing second as
    // inherited changes nothing, while pushing it as forced makes it current. Popping the forced
    // one brings first back, although second still lies on top of it.
    streamer.PushMaterial(&first, QRTXMLInheritedMaterial);
    streamer.PushMaterial(&second, QRTXMLInheritedMaterial);
    streamer.PushMaterial(&second, QRTXMLForcedMaterial);
    EXPECT_EQ(streamer.GetCurrentMaterial(), &second);
    streamer.PopMaterial();
    EXPECT_EQ(streamer.GetCurrentMaterial(), &first) << "also beside the group that has another one";
    streamer.PopMaterial();
    streamer.PopMaterial();
    EXPECT_EQ(streamer.GetCurrentMaterial(), nullptr);
}

TEST(XMLVertexBuffers, ComeBackWhereTheirMatrixPutsThem)
{
    using Create = QRTVizXMLStreamer*(_QRTVizXMLFormat);
    // The function is looked up by name at run time and the cast checks nothing, so the type above
    // has to match the exported function exactly.
    auto* const create = reinterpret_cast<Create*>(QRTGetFunctionAddress("QRTVisXMLStream", "CreateXMLStreamer"));
    ASSERT_TRUE(create);
    const std::unique_ptr<QRTVizXMLStreamer> streamer(create(QRTVizXMLForK));
    // Stays pushed for all three rounds, so each buffer is written with the shift by 10.
    streamer->PushMatrix(QRT4x4Matrix(QRTMathVectorf(10, 0, 0)));
    float points[] = {0, 0, 0, 1, 0, 0, 5, 6.5f, 7}, normals[] = {0, 0, 1, 0, 1, 0, 1, 0, 0};
    for (const unsigned normalCount : {0u, 1u, 3u}) { // flat faces have none of their own, and stand behind the others
        const auto buffer =
            QRTMake<QRTViz3DFaceVertexBuffer>(3u, normalCount, points, normals, nullptr, 0, nullptr, nullptr, 5u);
        const auto element = Element::Take(QRTLightXmlElementItf::Create());
        ASSERT_EQ(streamer->StreamVertexBuffer(buffer.Get(), element.Get(), 0), S_OK);
        QRTVizVertexBuffer* found = nullptr;
        ASSERT_EQ(streamer->UnStreamVertexBuffer(element.Get(), found), S_OK);
        const auto read = QRTRef<QRTVizVertexBuffer>::Take(found);
        ASSERT_EQ(read->GetNumberOfVertices(), 3u);
        ASSERT_EQ(read->GetNumberOfNormals(), normalCount);
        // The third vertex starts after six floats; its x of 5 comes back as 15. A shift leaves
        // directions alone, so the normals are compared unchanged.
        const float* const last = read->GetVertices() + 6;
        EXPECT_EQ(std::vector<float>(last, last + 3), (std::vector<float>{15, 6.5f, 7}));
        EXPECT_TRUE(std::equal(normals, normals + 3 * normalCount, read->GetNormals()));
    }
}

TEST(XMLArrays, AreTextAndBack)
{
    QRTVizXMLStreamer streamer(ForK);
    const float points[] = {1, 2, 3, 4, 5, 6.5f};
    const unsigned indices[] = {0, 3, 6};
    QRTUnicodeString text, plain, asTheyAre, textures;
    // The count is in vertices, not floats: two of them take all six numbers.
    EXPECT_EQ(streamer.StreamVertexArray(points, 2, text), S_OK);
    EXPECT_EQ(text, "1 2 3,4 5 6.5");
    streamer.StreamIndexArray(indices, 3, plain);
    // Without the last argument the offsets are divided by three to give vertex numbers; with it
    // they are written as they are.
    streamer.StreamIndexArray(indices, 3, asTheyAre, true);
    EXPECT_EQ(plain, "0 1 2");
    EXPECT_EQ(asTheyAre, "0 3 6");

    streamer.PushMatrix(QRT4x4Matrix(QRTMathVectorf(10, 0, 0)));
    QRTUnicodeString moved;
    streamer.StreamVertexArray(points, 1, moved);
    EXPECT_EQ(moved, "11 2 3");

    float* read;
    unsigned count, dimension;
    // The second vertex lacks a number, which is an error. An empty text isn't one: it gives 1, a
    // success code that differs from S_OK.
    EXPECT_EQ(streamer.UnStreamVertexArray("1 2 3,4 5", read, count), E_FAIL);
    EXPECT_EQ(streamer.UnStreamVertexArray("", read, count), 1);
    ASSERT_EQ(streamer.UnStreamTextureArray("+0.5 0.25,1 +1", read, count, dimension), S_OK);
    // Pairs are filled up to three numbers with a zero, which is why the dimension is 3 although
    // the text has two each. Leading plus signs are accepted.
    EXPECT_EQ(std::vector<float>(read, read + 6), (std::vector<float>{0.5f, 0.25f, 0, 1, 1, 0}));
    EXPECT_EQ(dimension, 3u);
    // The array of a successful read is the caller's to free.
    delete[] read;
}

} // namespace

TEST(XMLTexts, AreWholeWhateverStandsInThem)
{
    const struct
    {
        // The text expected from the document, and how the element must end up once its text is
        // set to "new".
        const char *document, *text, *changed;
    } cases[] = {
        {"<a>one<!-- c -->two</a>", "onetwo", "<a>new</a>"},
        {"<a>one <![CDATA[& two]]> three</a>", "one & two three", "<a>new</a>"},
        {"<a><!-- c -->one<b>x</b>two<b/></a>", "onetwo", "<a>new<b>x</b><b/></a>"},
        {"<a><b>x</b></a>", "", "<a><b>x</b>new</a>"},
    };
    const Sandbox sandbox;
    const std::string path = sandbox.Path("text.xml");
    for (const auto& c : cases) {
        std::ofstream(path) << c.document;
        QRTLightXmlElementItf* root = nullptr;
        ASSERT_EQ(QRTLightXmlParse(path.c_str(), root), S_OK) << c.document;
        const Element element = Element::Take(root);
        QRTUnicodeString text;
        element->GetText(text);
        EXPECT_STREQ(text.ConvertToString().ConvertToChar(), c.text) << c.document;

        // All pieces of the element's own text are replaced by one, and the comments and CDATA
        // sections between them go too, while child elements stay. The new text stands where the
        // old began, or after the children if there was none.
        element->SetText("new");
        EXPECT_EQ(QRTLightXmlPrint(root, path.c_str()), S_OK);
        std::ifstream file(path);
        std::string printed{std::istreambuf_iterator<char>(file), {}};
        // Line breaks and indents are the printer's affair, so they are taken out before
        // comparing.
        std::erase_if(printed, [](char each) { return each == '\n' || each == ' '; });
        // Only the end is compared, so a declaration in front of the root does no harm.
        EXPECT_TRUE(printed.ends_with(c.changed)) << printed;
    }
}

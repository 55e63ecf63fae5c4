/*
 * Writes the primitives, lights and looks of a scene as XML elements and builds them again from
 * such elements. Numbers go through the text conversions of the base streamer, whose text buffer
 * and current matrix the methods share. Those that read an object set the result to null first and
 * check counts, ranges and finite values before they make it. Edges lean on the faces of their
 * body: SetFaces comes first, then NoteVerticesOf for the edges, then StreamFace, which takes up
 * the noted places. On reading, the faces must stand in the list before UnStreamEdge looks for its
 * points among them. A look is written as it appears under the groups above, with its own values
 * added where these differ.
 */
#include "xmlstream/SceneXMLStreamer.h"

#include "files/QRTXMLServices.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "system/As.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "xml/QRTLightXml.h"
#include "xmlstream/Mesh.h"
#include "xmlstream/SceneText.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <memory>

namespace QRTInternal {

namespace {

using Element = QRTRef<QRTLightXmlElementItf>;
constexpr const char* Flat = "flat"; // the face is seen from both sides
// The arrays handed to the buffer belong to locals of UnStreamVertexBuffer and are freed when it
// returns, so the buffer needs copies of both.
constexpr char CopyArrays = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;

/// A new child; what fills it may go on with it.
Element Add(QRTLightXmlElementItf& parent, const char* name)
{
    const QRTUnicodeString text(name);
    Element child = Element::Take(QRTLightXmlElementItf::Create(&text));
    parent.AttachChild(child.Get());
    return child;
}

Element Get(const QRTLightXmlElementItf& parent, const char* name)
{
    QRTLightXmlElementItf* child;
    QRTVizXMLGetChild(&parent, name, child);
    return Element::Take(child);
}

QRTUnicodeString GetTextOf(const QRTLightXmlElementItf& parent, const char* name)
{
    // A missing child and an empty one give the same empty text, so callers judge by the count of
    // numbers that comes out of it.
    QRTUnicodeString text;
    if (const Element child = Get(parent, name))
        child->GetText(text);
    return text;
}

void AddText(QRTLightXmlElementItf& parent, const char* name, const QRTUnicodeString& text)
{
    Add(parent, name)->SetText(text);
}

template <class Number>
struct Array // for delete[]
{
    // The base streamer hands out bare arrays through a pointer; they are put in here right after
    // the call, so that an early return frees them too.
    std::unique_ptr<Number[]> values;
    // Counts triples for points and normals, but single numbers for indices: 4 points are 12
    // floats, 2 triangles are 6 indices.
    unsigned count = 0;
};

/// None when there is not a single number among them.
Array<float> ReadPlaces(QRTVizXMLStreamer& streamer, const QRTLightXmlElementItf& element)
{
    Array<float> points;
    float* values = nullptr;
    streamer.UnStreamVertexArray(GetTextOf(element, "Positions"), values, points.count);
    points.values.reset(values);
    // An empty range has no finite value either, so a missing or empty list also ends here. One
    // finite number is enough: "0 nan nan" passes, which lines and markers accept. The count is
    // widened before it is multiplied, so that the product isn't computed in unsigned where size_t
    // is larger.
    if (!std::any_of(values, values + 3 * std::size_t{points.count}, [](float value) { return std::isfinite(value); }))
        return {};
    return points;
}

/// None when one of them is no number: faces and edges need each of theirs.
Array<float> ReadPoints(QRTVizXMLStreamer& streamer, const QRTLightXmlElementItf& element)
{
    Array<float> points = ReadPlaces(streamer, element);
    const float* const values = points.values.get();
    // For an empty list this holds trivially, and the empty array goes back as it is. Either way
    // callers need to test nothing but the count.
    if (!std::all_of(values, values + 3 * std::size_t{points.count}, [](float value) { return std::isfinite(value); }))
        return {};
    return points;
}

/// Those of points that fell together may be no numbers. Where one is 0, the face is lit as it lies.
Array<float> ReadNormals(QRTVizXMLStreamer& streamer, const QRTLightXmlElementItf& element)
{
    Array<float> normals;
    float* values = nullptr;
    streamer.UnStreamNormalArray(GetTextOf(element, "Normals"), values, normals.count);
    normals.values.reset(values);
    // Works on single components, not on whole normals: "nan 0 1" becomes "0 0 1". The count stays
    // as it was, so normals still match their points by index.
    std::replace_if(
        values, values + 3 * std::size_t{normals.count}, [](float value) { return !std::isfinite(value); }, 0.f);
    return normals;
}

unsigned GetPointCount(const std::vector<float>& floats)
{
    // Mesh keeps three floats for a point: 12 floats are 4 points.
    return static_cast<unsigned>(floats.size() / 3);
}

} // namespace

// --- Faces -----------------------------------------------------------------------------------------------------------

HRESULT SceneXMLStreamer::StreamFace(QRT3DFaceGP* face, Element* element, int)
{
    if (!face || !element)
        return E_INVALIDARG;
    // NoteVerticesOf must have run for the edges of this face by now. A face without noted edges
    // gets an empty span.
    const auto edges = _placesOfEdges.find(face);
    Mesh mesh(*face, edges == _placesOfEdges.end() ? std::span<const int>() : edges->second);
    // A negative determinant means that the groups above mirror the face, as a scale by -1 1 1
    // does. The mesh is turned before any list is made into text, so that points, normals and
    // triangles are written from the same state.
    if (const QRT4x4Matrix* const matrix = GetCurrentMatrix(); matrix && matrix->GetDeterminant() < 0)
        mesh.TurnOver(); // StreamNormalArray turns normals there
    QRTUnicodeString points, normals, triangles;
    // Only the positions decide whether the face can be written. The results of the two calls
    // below aren't looked at.
    if (StreamVertexArray(mesh.points.data(), GetPointCount(mesh.points), points) != S_OK)
        return E_FAIL;
    StreamNormalArray(mesh.normals.data(), GetPointCount(mesh.normals), normals);
    StreamIndexArray(mesh.indices.data(), static_cast<unsigned>(mesh.indices.size()), triangles, true);
    if (GetOptions().GetStreamingFormat() == QRTVizXMLForXAML) {
        const auto geometry = Add(*Add(*element, "GeometryModel3D.Geometry"), "MeshGeometry3D");
        geometry->SetAttribute("Positions", points);
        // MeshGeometry3D pairs normals with positions by index, so a single normal for the whole
        // face is left out here. The other dialect writes it below, and UnStreamFace accepts it.
        if (mesh.normals.size() == mesh.points.size())
            geometry->SetAttribute("Normals", normals);
        return geometry->SetAttribute("TriangleIndices", triangles);
    }
    if (As<QRT3DPlanarFaceGP>(face))
        element->SetAttribute(Flat, "1");
    AddText(*element, "Positions", points);
    if (!mesh.normals.empty())
        AddText(*element, "Normals", normals);
    AddText(*element, "Triangles", triangles);
    return S_OK;
}

HRESULT SceneXMLStreamer::UnStreamFace(Element* element, QRT3DFaceGP*& face)
{
    face = nullptr;
    if (!element)
        return E_INVALIDARG;
    // A position that isn't finite empties the points and so refuses the face, while such a normal
    // is only set to 0.
    const Array<float> points = ReadPoints(*this, *element), normals = ReadNormals(*this, *element);
    Array<unsigned> triangles;
    unsigned* indices = nullptr;
    UnStreamIndexArray(GetTextOf(*element, "Triangles"), indices, triangles.count);
    triangles.values.reset(indices);
    // Indices come from the document and must be proved before they are used: 4 points allow 0 to
    // 3. Normals may be missing, one for the whole face, or one for each point. The upper limit on
    // points keeps three times an index well within int for the places below. The tests for empty
    // lists stand before the walk over the indices.
    const bool isSound = points.count > 0 && points.count < std::numeric_limits<int>::max() / 9 &&
                         triangles.count % 3 == 0 && triangles.count > 0 &&
                         (normals.count <= 1 || normals.count == points.count) &&
                         std::all_of(indices, indices + triangles.count, [&](unsigned i) { return i < points.count; });
    if (!isSound)
        return E_FAIL;
    // MakeFace takes offsets into the float array rather than numbers of points: the triangle 0 1
    // 2 becomes 0 3 6. The multiplication can't overflow after the limit above.
    std::vector<int> places(indices, indices + triangles.count);
    for (int& place : places)
        place *= 3;
    QRTUnicodeString flat;
    // The spans look into local arrays that are freed on return. For a flat face the presence of
    // the attribute counts, not its value: flat="0" would read as flat too.
    face = MakeFace({points.values.get(), std::size_t{3} * points.count},
                    {normals.values.get(), std::size_t{3} * normals.count}, places,
                    SUCCEEDED(element->GetAttribute(Flat, flat)));
    return S_OK;
}

// --- Edges, lines and points -----------------------------------------------------------------------------------------

HRESULT SceneXMLStreamer::StreamPolyline(const float* points, unsigned count, Element* element)
{
    // The child is added only once the text is complete, so a failure leaves no empty Positions
    // behind. Lines, markers, texts and vertex buffers all end here.
    QRTUnicodeString text;
    if (StreamVertexArray(points, count, text) != S_OK)
        return E_FAIL;
    AddText(*element, "Positions", text);
    return S_OK;
}

/// Others see a line, and we an edge all the same.
HRESULT SceneXMLStreamer::StreamEdgeAsLine(QRT3DEdgeGP* edge, Element* element, int number)
{
    // A null element isn't refused here, as StreamEdge does that through StreamPointsOf. The
    // attributes for the faces are added there as well, so UnStreamEdge can still read the element
    // as an edge.
    if (element)
        element->SetAttribute("kind", QRTVizXMLFormatString(int{QRT3DLineGP::Polyline}));
    return StreamEdge(edge, element, number);
}

HRESULT SceneXMLStreamer::StreamPointsOf(QRT3DEdgeGP* edge, Element* element)
{
    if (!edge || !element)
        return E_INVALIDARG;
    QRT3DBoundingGP *first, *second;
    float* vertices = nullptr;
    int *indices = nullptr, count = 0;
    // The edge has no points of its own, only indices into the vertices of its first face. They
    // are written out as positions, and UnStreamEdge finds the vertices again by place.
    edge->Get(&first, &second, &vertices, &indices, &count);
    QRTUnicodeString text;
    // The indices are read in place as unsigned, which the language allows for the signed and
    // unsigned forms of one type.
    if (!vertices || StreamVertexArrayFromIndices(vertices, static_cast<unsigned>(count),
                                                  reinterpret_cast<const unsigned*>(indices), text) != S_OK)
        return E_FAIL;
    AddText(*element, "Positions", text);
    return S_OK;
}

/// With the numbers of the faces beside it; -1: there is none.
HRESULT SceneXMLStreamer::StreamEdge(QRT3DEdgeGP* edge, Element* element, int)
{
    const HRESULT result = StreamPointsOf(edge, element);
    if (result != S_OK)
        return result;
    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    edge->GetBoundingGPs(&first, &second);
    // The number is the position in _faces, so the faces must have been added in the order in
    // which the reader will add them. The third face gives 2. An edge whose first face isn't in
    // the list is written with -1, and UnStreamEdge refuses it.
    const auto find = [this](const QRT3DBoundingGP* face) {
        const auto found = std::ranges::find(_faces, face, &FaceOfBody::face);
        return QRTVizXMLFormatString(found == _faces.end() ? -1 : static_cast<int>(found - _faces.begin()));
    };
    element->SetAttribute("firstFace", find(first));
    element->SetAttribute("secondFace", find(second));
    return S_OK;
}

void SceneXMLStreamer::SetFaces(std::vector<QRT3DFaceGP*> faces)
{
    // The places noted for edges go as well, as they belong to the faces before. NoteVerticesOf
    // therefore has to follow this call. The list holds bare pointers, so the faces must live as
    // long as edges are written or read against them.
    _faces.clear();
    _placesOfEdges.clear();
    for (QRT3DFaceGP* const face : faces)
        AddFace(face);
}

void SceneXMLStreamer::NoteVerticesOf(QRT3DEdgeGP& edge)
{
    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    float* vertices = nullptr;
    int *places = nullptr, count = 0;
    edge.Get(&first, &second, &vertices, &places, &count);
    // Places gather under the first face alone, as the indices run into its vertices. Edges that
    // meet leave duplicates: 0 3 and 3 6 become 0 3 3 6.
    if (vertices)
        _placesOfEdges[first].insert(_placesOfEdges[first].end(), places, places + count);
}

int SceneXMLStreamer::FindPlace(FaceOfBody& face, const float* point)
{
    // The lookup is built when the first point is sought on this face and kept for the edges that
    // follow, so faces without edges cost nothing. The vertices of the face mustn't change in
    // between.
    if (face.vertices.IsEmpty()) {
        const SurfaceLists lists(*face.face);
        face.vertices = {lists.vertices, static_cast<std::size_t>(lists.vertexFloats / 3)};
    }
    const std::uint32_t vertex = face.vertices.Find(QRTMathPointf(point));
    // Edges want offsets into the float array: vertex 4 has place 12.
    return vertex == PointNumbers::NoNumber ? -1 : static_cast<int>(3 * vertex);
}

/// Its points are vertices of the first face.
HRESULT SceneXMLStreamer::UnStreamEdge(Element* element, QRT3DEdgeGP*& edge, int& first, int& second)
{
    edge = nullptr;
    if (!element)
        return E_INVALIDARG;
    // A missing attribute and a number outside the list both end as -1: with 6 faces, 5 is kept
    // and 6 is not. This keeps the indexing below within _faces.
    const auto getNumber = [&](const char* name) {
        QRTUnicodeString text;
        int number = -1;
        if (SUCCEEDED(element->GetAttribute(name, text)))
            QRTVizXMLFormatValue(text, number);
        return 0 <= number && number < static_cast<int>(_faces.size()) ? number : -1;
    };
    first = getNumber("firstFace");
    second = getNumber("secondFace");
    // The first face is needed, since the points are sought among its vertices. Without a second
    // one the edge is still made, as a border. Both numbers are already set for the caller when a
    // later step fails.
    if (first < 0)
        return E_FAIL;
    const Array<float> points = ReadPoints(*this, *element);
    if (points.count < 2)
        return E_FAIL;
    std::vector<int> places;
    for (unsigned i = 0; i < points.count; ++i)
        places.push_back(FindPlace(_faces[static_cast<std::size_t>(first)], points.values.get() + 3 * i));
    // One point that is no vertex of the first face refuses the whole edge, since -1 can't stand
    // as a place.
    if (std::ranges::count(places, -1))
        return E_FAIL;
    edge = new QRT3DEdgeGP(_faces[static_cast<std::size_t>(first)].face,
                           second < 0 ? nullptr : _faces[static_cast<std::size_t>(second)].face, places.data(),
                           static_cast<int>(places.size()));
    return S_OK;
}

bool SceneXMLStreamer::AddBeside(QRTRep& part)
{
    // Outside a bag nothing is kept, and the caller learns from the false that the part is not
    // written.
    if (_isInBag)
        _beside.push_back(WriteAsText(part, *this));
    return _isInBag;
}

HRESULT SceneXMLStreamer::StreamLine(QRT3DLineGP* line, Element* element, int)
{
    if (!line || !element)
        return E_INVALIDARG;
    float* points = nullptr;
    int count = 0, kind = 0;
    line->Get(&points, &count, &kind);
    // Written before the points, so it stays on the element even when StreamPolyline fails.
    element->SetAttribute("kind", QRTVizXMLFormatString(kind));
    return StreamPolyline(points, static_cast<unsigned>(count), element);
}

HRESULT SceneXMLStreamer::UnStreamLine(Element* element, QRT3DLineGP*& line)
{
    line = nullptr;
    if (!element)
        return E_INVALIDARG;
    // Single coordinates that are no numbers are let through here, unlike for faces and edges;
    // only a line without one finite number is refused.
    const Array<float> points = ReadPlaces(*this, *element);
    QRTUnicodeString text;
    // An element without the attribute is read as an open polyline.
    int kind = QRT3DLineGP::Polyline;
    if (SUCCEEDED(element->GetAttribute("kind", text)))
        QRTVizXMLFormatValue(text, kind);
    // The kind is any number that the document gives, so it is held to the known range before the
    // line is made.
    if (points.count == 0 || kind < 0 || kind > QRT3DLineGP::ClosedPolyline)
        return E_FAIL;
    line = new QRT3DLineGP(points.values.get(), static_cast<int>(points.count), 1, kind);
    return S_OK;
}

HRESULT SceneXMLStreamer::StreamPoint(QRT3DMarkerGP* marker, Element* element, int)
{
    if (!marker || !element)
        return E_INVALIDARG;
    float* points = nullptr;
    int count = 0;
    QRTSymbolType symbol;
    // The symbol comes along with the points but isn't written here; StreamPointAttribute puts it
    // with the look.
    marker->Get(&points, &count, &symbol);
    return StreamPolyline(points, static_cast<unsigned>(count), element);
}

HRESULT SceneXMLStreamer::UnStreamPoint(Element* element, QRT3DMarkerGP*& marker)
{
    marker = nullptr;
    if (!element)
        return E_INVALIDARG;
    const Array<float> points = ReadPlaces(*this, *element);
    // The look is read only for its symbol, which the constructor needs, and is then dropped. If
    // the element has no attributes for points, or a symbol out of range, the default from the
    // options stays; hence the result isn't tested.
    QRTGraphicAttributeSet look;
    QRTSymbolType symbol = GetOptions().GetDefaultPointSymbol();
    UnStreamPointAttribute(element, look, symbol);
    if (points.count == 0)
        return E_FAIL;
    marker = new QRT3DMarkerGP(points.values.get(), static_cast<int>(points.count), symbol, 1);
    return S_OK;
}

HRESULT SceneXMLStreamer::StreamText(const QRT3DAnnotationTextGP& text, Element& element)
{
    float *place, size;
    char* characters = nullptr;
    QRTAnchorPoint anchor;
    int flag;
    text.Get(&place, &characters, &anchor, &size, &flag);
    // Get hands over characters that must go back through free, not delete. They are owned before
    // the first return, so each way out releases them.
    const std::unique_ptr<char, decltype(&std::free)> owned(characters, std::free);
    // Without characters the element stays untouched, and S_FALSE tells this apart from a failure.
    if (!characters)
        return S_FALSE;
    element.SetAttribute("text", characters);
    element.SetAttribute("anchor", QRTVizXMLFormatString(int{anchor}));
    element.SetAttribute("size", QRTVizXMLFormatString(size));
    element.SetAttribute("flag", QRTVizXMLFormatString(flag));
    return StreamPolyline(place, 1, &element);
}

HRESULT SceneXMLStreamer::UnStreamText(const Element& element, QRT3DAnnotationTextGP*& text)
{
    text = nullptr;
    QRTUnicodeString characters;
    const Array<float> place = ReadPoints(*this, element);
    // Exactly one finite place and the characters are required; the other attributes have
    // defaults.
    if (place.count != 1 || FAILED(element.GetAttribute("text", characters)))
        return E_FAIL;
    // The default also sets the type that is parsed: 0.f reads a float, 0 an int. A missing
    // attribute gives the default back.
    const auto get = [&](const char* name, auto value) {
        if (QRTUnicodeString number; SUCCEEDED(element.GetAttribute(name, number)))
            QRTVizXMLFormatValue(number, value);
        return value;
    };
    const int anchor = get("anchor", int{QRTAnchorBottomLeft});
    const float size = get("size", 0.f);
    // Tested as a number before the cast, so that no value outside the corners and sides reaches
    // the enumeration.
    if (anchor < QRTAnchorBottomLeft || anchor > QRTAnchorTopRight || !std::isfinite(size))
        return E_FAIL;
    text = new QRT3DAnnotationTextGP(QRTMathPointf(place.values.get()), characters, static_cast<QRTAnchorPoint>(anchor),
                                     size, get("flag", 0));
    return S_OK;
}

/// They stand with their places: who reads them needs no buffer.
HRESULT SceneXMLStreamer::StreamIndexedPoint(QRT3DMarkerGP* marker, Element* element, int number)
{
    return StreamPoint(marker, element, number);
}

HRESULT SceneXMLStreamer::UnStreamIndexedPoint(Element* element, QRT3DMarkerGP*& marker)
{
    return UnStreamPoint(element, marker);
}

HRESULT SceneXMLStreamer::StreamVertexBuffer(QRTVizVertexBuffer* buffer, Element* element, int)
{
    if (!buffer || !element)
        return E_INVALIDARG;
    // The buffer becomes the current one of the streamer even if writing it fails below.
    SetVertexBuffer(buffer);
    const HRESULT result = StreamPolyline(buffer->GetVertices(), buffer->GetNumberOfVertices(), element);
    QRTUnicodeString normals;
    // Normals are an extra: if they can't be written, the element goes without them and the result
    // still speaks for the positions.
    if (result == S_OK && StreamNormalArray(buffer->GetNormals(), buffer->GetNumberOfNormals(), normals) == S_OK)
        AddText(*element, "Normals", normals);
    return result;
}

HRESULT SceneXMLStreamer::UnStreamVertexBuffer(Element* element, QRTVizVertexBuffer*& buffer)
{
    buffer = nullptr;
    if (!element)
        return E_INVALIDARG;
    const Array<float> points = ReadPoints(*this, *element), normals = ReadNormals(*this, *element);
    // Fewer normals than points are accepted, also none, but a surplus would belong to no point.
    if (points.count == 0 || normals.count > points.count)
        return E_FAIL;
    buffer = new QRTViz3DFaceVertexBuffer(points.count, normals.count, points.values.get(), normals.values.get(),
                                          nullptr, 0, nullptr, nullptr, CopyArrays);
    SetVertexBuffer(buffer);
    return S_OK;
}

// --- Lights ----------------------------------------------------------------------------------------------------------

namespace {

// The index ties each name to the argument at the same position in GetColorParameters and
// SetColorParameters, so the order here matters for writing and reading.
constexpr const char* LightColors[] = {"ambient", "diffuse", "specular"};

} // namespace

HRESULT SceneXMLStreamer::StreamLightSource(QRT3DLightSourceRep* light, Element* element, int)
{
    if (!light || !element)
        return E_INVALIDARG;
    QRTMathPointf position;
    QRTMathDirectionf direction;
    light->GetLocationParameters(position, direction);
    QRTLightSourceMode mode;
    light->GetMode(mode);
    // The direction of a light of the scene is written with the matrix of the groups above already
    // applied. One that goes with the eye doesn't depend on them and is written as it is. The
    // position isn't written at all.
    if (const QRT4x4Matrix* const matrix = GetCurrentMatrix(); matrix && mode == QRTLightOfScene)
        direction = QRTMathDirectionf(*matrix * QRTMathVectorf(direction));
    const float* colors[3];
    light->GetColorParameters(colors, colors + 1, colors + 2);
    // All values share the one text buffer of the streamer: it is emptied before each, and its
    // text is taken before the next one starts.
    ResetBuffer();
    WriteVertex(direction.Data());
    element->SetAttribute("direction", GetTextBuffer());
    if (mode == QRTLightOfEye)
        element->SetAttribute("ofEye", "1");
    for (int i = 0; i < 3; ++i) {
        ResetBuffer();
        WriteVertex(colors[i]);
        element->SetAttribute(LightColors[i], GetTextBuffer());
    }
    return S_OK;
}

HRESULT SceneXMLStreamer::UnStreamLightSource(Element* element, QRT3DLightSourceRep*& light)
{
    light = nullptr;
    if (!element)
        return E_INVALIDARG;
    // False both for a missing attribute and for one that can't be read, so callers treat the two
    // alike.
    const auto read = [&](const char* name, float* values) {
        QRTUnicodeString text;
        if (FAILED(element->GetAttribute(name, text)))
            return false;
        SetTextBuffer(text);
        return SUCCEEDED(ReadVertex(values));
    };
    float direction[3], colors[3][4];
    // A light without a direction is refused before one is created. Colours may be missing.
    if (!read("direction", direction))
        return E_FAIL;
    QRTUnicodeString text;
    // The presence of the attribute decides, not its value.
    const QRTLightSourceMode mode = SUCCEEDED(element->GetAttribute("ofEye", text)) ? QRTLightOfEye : QRTLightOfScene;
    light = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, mode, QRTMathPointf(),
                                           QRTMathDirectionf(direction[0], direction[1], direction[2]), 180);
    const float* given[3] = {};
    for (int i = 0; i < 3; ++i) {
        // The text holds three components, so the fourth is set to 1 here. A colour that can't be
        // read is passed on as null and not as a half-filled array.
        colors[i][3] = 1;
        given[i] = read(LightColors[i], colors[i]) ? colors[i] : nullptr;
    }
    light->SetColorParameters(given[0], given[1], given[2]);
    return S_OK;
}

// --- Looks -----------------------------------------------------------------------------------------------------------

namespace {

constexpr const char* Surface = "SurfaceAttributes";

// WriteFlags and ReadFlags both walk this table, so a new row serves both. The setter must take a
// 1 in the same sense in which the getter answers, as SetShowMode does for IsHidden.
constexpr struct
{
    const char* name;
    int (QRTGraphicAttributeSet::*get)() const;
    void (QRTGraphicAttributeSet::*set)(unsigned);
} Flags[] = {
    {"notPickable", &QRTGraphicAttributeSet::IsNotPickable, &QRTGraphicAttributeSet::SetPickMode},
    {"highlighted", &QRTGraphicAttributeSet::IsHighlighted, &QRTGraphicAttributeSet::SetHighlightMode},
    {"dimmed", &QRTGraphicAttributeSet::IsLowlighted, &QRTGraphicAttributeSet::SetLowlightMode},
    {"hidden", &QRTGraphicAttributeSet::IsHidden, &QRTGraphicAttributeSet::SetShowMode},
    {"showFree", &QRTGraphicAttributeSet::IsShowFree, &QRTGraphicAttributeSet::SetShowFreeMode},
};

constexpr const char *Priority = "priority", *OwnColor = "ownColor"; // #RRGGBBAA

/// As GetThickness answers it: also a fixed one.
void SetThickness(QRTGraphicAttributeSet& look, unsigned index)
{
    // One number carries both kinds: below Fixed it is an ordinary thickness, from there on a
    // fixed one. Fixed + 3 becomes SetFixedThickness(3).
    constexpr unsigned Fixed = QRTGraphicAttributeSet::FixedThickness;
    index < Fixed ? look.SetThickness(index) : look.SetFixedThickness(index - Fixed);
}

// Lambdas without captures give all rows one signature, which lets a row go through SetThickness
// or turn a flag into 0 or 1. Names are part of the format, for writing and reading alike.
constexpr struct
{
    const char* name;
    unsigned (*get)(const QRTGraphicAttributeSet&);
    void (*set)(QRTGraphicAttributeSet&, unsigned);
} OwnValues[] = {
    {"ownColorEntry", [](const QRTGraphicAttributeSet& look) { return look.GetColor(); },
     [](QRTGraphicAttributeSet& look, unsigned entry) { look.SetColor(entry); }},
    {"ownTransparent", [](const QRTGraphicAttributeSet& look) { return unsigned{look.IsTransparent() != 0}; },
     [](QRTGraphicAttributeSet& look, unsigned isOn) { look.SetTransparentMode(isOn); }},
    {"ownThickness", [](const QRTGraphicAttributeSet& look) { return look.GetThickness(); },
     [](QRTGraphicAttributeSet& look, unsigned thickness) { SetThickness(look, thickness); }},
    {"ownLineType", [](const QRTGraphicAttributeSet& look) { return look.GetLineType(); },
     [](QRTGraphicAttributeSet& look, unsigned type) { look.SetLineType(type); }},
};

} // namespace

void WriteFlags(const QRTGraphicAttributeSet& look, QRTLightXmlElementItf& element)
{
    // Flags that are off leave no trace, nor does the default priority. The reader therefore has
    // to start from a fresh look if it wants the same one back.
    for (const auto& flag : Flags)
        if ((look.*flag.get)())
            element.SetAttribute(flag.name, "1");
    if (look.GetPriority() != QRTGraphicAttributeSet().GetPriority())
        element.SetAttribute(Priority, QRTVizXMLFormatString(look.GetPriority()));
}

void ReadFlags(const QRTLightXmlElementItf& element, QRTGraphicAttributeSet& look)
{
    const auto read = [&](const char* name, auto set) {
        QRTUnicodeString text;
        unsigned value;
        // What is missing leaves the look alone. Where the attribute is there its value counts, so
        // "0" reaches the setter as 0.
        if (FAILED(element.GetAttribute(name, text)))
            return;
        QRTVizXMLFormatValue(text, value);
        (look.*set)(value);
    };
    for (const auto& flag : Flags)
        read(flag.name, flag.set);
    read(Priority, &QRTGraphicAttributeSet::SetPriority);
}

void WriteOwnLook(const QRTGraphicAttributeSet& look, QRTLightXmlElementItf& element)
{
    // Padded to eight digits, so that a small red keeps its leading zero: 10 50 100 255 gives
    // #0A3264FF.
    element.SetAttribute(OwnColor, QRTUnicodeString::BuildFromNum(look.GetColorWord(), "#%08X"));
    for (const auto& value : OwnValues)
        element.SetAttribute(value.name, QRTVizXMLFormatString(value.get(look)));
}

void ReadOwnLook(const QRTLightXmlElementItf& element, QRTGraphicAttributeSet& look)
{
    QRTUnicodeString text;
    // The colour stands for the whole group, as WriteOwnLook puts it there each time. Without it
    // the other values aren't read, even if they are present.
    if (FAILED(element.GetAttribute(OwnColor, text)))
        return;
    // Kept in a variable because digits points into it.
    const QRTString color = text.ConvertToString();
    // The word has red first and opacity last: #C8823CFF is 200 130 60 255.
    if (const char* const digits = color.ConvertToChar(); digits[0] == '#')
        look.SetColorRGBA(static_cast<std::uint32_t>(std::strtoul(digits + 1, nullptr, 16)));
    // The entry comes after the colour word and has the last say on whether the colour is direct
    // or one of the map.
    for (const auto& value : OwnValues) {
        unsigned given;
        if (FAILED(element.GetAttribute(value.name, text)))
            continue;
        QRTVizXMLFormatValue(text, given);
        value.set(look, given);
    }
}

HRESULT SceneXMLStreamer::StreamLook(const char* name, const QRTGraphicAttributeSet& given, Element* element,
                                     const QRTSymbolType* symbol)
{
    if (!element)
        return E_INVALIDARG;
    // The copy takes what the groups above lend, while given keeps what was set. Later steps need
    // both: the copy for the visible attributes, given for WriteOwnLook.
    QRTGraphicAttributeSet look = given;
    for (const _XMLInheritance kind : {QRTXMLColor, QRTXMLSecondColor, QRTXMLLineType, QRTXMLThickness})
        GetInheritanceMode(kind, look);
    const bool isLine = given.GetType() == QRTGraphicAttributeSet::LineType;
    // For lines and points a lent second colour means black, except for see-through lines. The
    // name is compared as a string_view because comparing bare pointers would compare addresses.
    // The variable is filled but not needed; only the answer counts.
    if (QRTGraphicAttributeSet unused; std::string_view(name) != Surface && !(isLine && given.IsTransparent()) &&
                                       GetInheritanceMode(QRTXMLSecondColor, unused))
        look.SetColor(QRTColorEntry::Black); // as over shaded faces
    // Only what is see-through shows its opacity: an opaque look may still have one from before. A colour of the map has none: it
    // takes that of who lends another one, or opacity alone. Lines only fade where they do so by themselves
    constexpr std::uint32_t Opacity = 0xFF;
    const bool fades = given.IsTransparent() || given.GetType() == QRTGraphicAttributeSet::PlainType;
    // An opaque surface with a direct colour of opacity 100 gets 255 here. A see-through one with
    // a colour of the map takes 80 if the lent direct colour has 80, and 255 if there is none.
    const int opacity = !fades                   ? Opacity
                        : given.HasDirectColor() ? given.GetAlpha()
                        : look.HasDirectColor()  ? look.GetAlpha()
                                                 : Opacity;
    // In the first of these cases 100 would be lost from the visible colour, so it is noted and
    // written with the own look further down.
    const bool keepsOpacity = given.HasDirectColor() && given.GetAlpha() != opacity;
    // Opacity is the lowest byte: 0xC8823C64 with 255 becomes 0xC8823CFF.
    look.SetColorRGBA((look.GetColorWord() & ~Opacity) | static_cast<std::uint32_t>(opacity));
    // A lent opacity has nothing to act on in a colour of the map. The entry is first turned into
    // a direct colour, so that the next step applies to it. Lines and other types below
    // SurfaceType are left out.
    if (QRTGraphicAttributeSet unused; given.GetType() >= QRTGraphicAttributeSet::SurfaceType &&
                                       !look.HasDirectColor() && GetInheritanceMode(QRTXMLAlpha, unused)) {
        RGBAStruct color = {};
        ConvertIndexedColorToRGBColor(look.GetColor(), color);
        look.SetColorRGBA(color.red, color.green, color.blue, Opacity);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
    }
    if (look.HasDirectColor() && (!isLine || given.IsTransparent()))
        GetInheritanceMode(QRTXMLAlpha, look);
    RGBAStruct color;
    int red, green, blue;
    look.GetColorRGBA(&red, &green, &blue, nullptr);
    // The members run from alpha to red, the reverse of the written order: 200 130 60 255 is set
    // as 255, 60, 130, 200.
    color = {static_cast<std::uint8_t>(look.GetAlpha()), static_cast<std::uint8_t>(blue),
             static_cast<std::uint8_t>(green), static_cast<std::uint8_t>(red)};
    if (look.GetColor() != QRTGraphicAttributeSet::DirectColor)
        ConvertIndexedColorToRGBColor(look.GetColor(), color);
    if (GetOptions().GetStreamingFormat() == QRTVizXMLForXAML) {
        const auto brush =
            Add(*Add(*Add(*Add(*element, "GeometryModel3D.Material"), "DiffuseMaterial"), "DiffuseMaterial.Brush"),
                "SolidColorBrush");
        // XAML puts opacity first: 200 130 60 255 becomes #FFC8823C, unlike ownColor, which ends
        // with it. Alpha is widened before the shift so that it doesn't run into the sign of an
        // int. Only the colour goes out in this dialect; thickness, flags and own values are not
        // written.
        const std::uint32_t word = std::uint32_t{color.alpha} << 24 | color.red << 16 | color.green << 8 | color.blue;
        return brush->SetAttribute("Color", QRTUnicodeString::BuildFromNum(word, "#%08X"));
    }
    ResetBuffer();
    // Taken as unsigned, so that the components are written as numbers and not as characters. The
    // length test puts blanks between them but none in front, which relies on the buffer having
    // been emptied.
    for (const unsigned component : {color.red, color.green, color.blue, color.alpha}) {
        if (GetLength() > 0)
            Write(' ');
        Write(component);
    }
    const auto attributes = Add(*element, name);
    attributes->SetAttribute("color", GetTextBuffer());
    if (!look.HasDirectColor() && look.GetColor() >= QRTColorEntry::SelectedEdge) // each view has its own
        attributes->SetAttribute("colorEntry", QRTVizXMLFormatString(look.GetColor()));
    attributes->SetAttribute("type", QRTVizXMLFormatString(look.GetType()));
    attributes->SetAttribute("thickness", QRTVizXMLFormatString(look.GetThickness()));
    attributes->SetAttribute("lineType", QRTVizXMLFormatString(look.GetLineType()));
    WriteFlags(look, *attributes);
    constexpr _XMLInheritance Kinds[] = {QRTXMLColor, QRTXMLAlpha, QRTXMLLineType, QRTXMLThickness, QRTXMLSecondColor};
    // Own values are written only if a group lends something or an opacity would be lost. They
    // come from given, as look already holds the lent ones.
    if (QRTGraphicAttributeSet unused; keepsOpacity || std::ranges::any_of(Kinds, [&](_XMLInheritance kind) {
                                           return GetInheritanceMode(kind, unused);
                                       }))
        WriteOwnLook(given, *attributes);
    if (symbol)
        attributes->SetAttribute("symbol", QRTVizXMLFormatString(static_cast<int>(*symbol)));
    return S_OK;
}

/// Without a word about it the look stays.
HRESULT SceneXMLStreamer::UnStreamLook(const char* name, Element* element, QRTGraphicAttributeSet& look,
                                       QRTSymbolType* symbol)
{
    // A null element ends in the same E_FAIL as a missing child.
    const auto attributes = element ? Get(*element, name) : nullptr;
    if (!attributes)
        return E_FAIL;
    // The setter runs only if the attribute is there, so a look keeps what it had for the rest.
    const auto get = [&](const char* key, auto set) {
        QRTUnicodeString text;
        unsigned value;
        if (FAILED(attributes->GetAttribute(key, text)))
            return;
        QRTVizXMLFormatValue(text, value);
        set(value);
    };
    QRTUnicodeString text;
    unsigned color[4];
    if (SUCCEEDED(attributes->GetAttribute("color", text))) {
        SetTextBuffer(text);
        // ReadTriangle serves to read three unsigned numbers, and the opacity follows. With fewer
        // than four the colour is passed over and the look stays.
        if (SUCCEEDED(ReadTriangle(color)) && SUCCEEDED(Read(color[3]))) {
            // Larger numbers are cut to 255, so 300 gives a full channel instead of wrapping to
            // 44.
            const auto channel = [&](int i) { return static_cast<int>(std::min(color[i], 255u)); };
            // The colour is made direct first; a colorEntry, read next, then takes its place with
            // the entry of the map.
            look.SetColor(QRTGraphicAttributeSet::DirectColor);
            look.SetTransparentMode(color[3] < 255);
            look.SetColorRGBA(channel(0), channel(1), channel(2), channel(3));
        }
    }
    get("colorEntry", [&](unsigned value) { look.SetColor(value); });
    get("type", [&](unsigned value) { look.SetType(value); });
    get("thickness", [&](unsigned value) { SetThickness(look, value); });
    get("lineType", [&](unsigned value) { look.SetLineType(value); });
    ReadFlags(*attributes, look);
    // Has to come last: it replaces the lent colour, line type and thickness read above with those
    // that were set, so that the groups can lend theirs afresh.
    ReadOwnLook(*attributes, look);
    if (symbol)
        get("symbol", [&](unsigned value) {
            // Checked before the cast; with a number out of range the symbol that the caller
            // passed in stays.
            if (QRTSymbolCross <= value && value <= QRTSymbolDoubleFilledHead)
                *symbol = static_cast<QRTSymbolType>(value);
        });
    return S_OK;
}

HRESULT SceneXMLStreamer::StreamFaceAttribute(const QRTGraphicAttributeSet& look, Element* element, int)
{
    return StreamLook(Surface, look, element);
}

HRESULT SceneXMLStreamer::StreamLineAttribute(const QRTGraphicAttributeSet& look, Element* element, int)
{
    return StreamLook("LineAttributes", look, element);
}

HRESULT SceneXMLStreamer::StreamPointAttribute(const QRTGraphicAttributeSet& look, Element* element,
                                               QRTSymbolType symbol, int)
{
    // Only points hand over a symbol. For faces and lines the pointer is null and no such
    // attribute is written.
    return StreamLook("PointAttributes", look, element, &symbol);
}

HRESULT SceneXMLStreamer::UnStreamFaceAttribute(Element* element, QRTGraphicAttributeSet& look)
{
    return UnStreamLook(Surface, element, look);
}

HRESULT SceneXMLStreamer::UnStreamLineAttribute(Element* element, QRTGraphicAttributeSet& look)
{
    return UnStreamLook("LineAttributes", element, look);
}

HRESULT SceneXMLStreamer::UnStreamPointAttribute(Element* element, QRTGraphicAttributeSet& look, QRTSymbolType& symbol)
{
    // The symbol goes in as a default and is replaced only by a valid one, which UnStreamPoint
    // relies on.
    return UnStreamLook("PointAttributes", element, look, &symbol);
}

} // namespace QRTInternal

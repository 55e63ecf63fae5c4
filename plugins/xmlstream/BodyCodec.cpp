/*
 * Turns a surface body into XML elements and builds it again from them. WriteBody first tells the
 * streamer the body's faces and the vertices of its edges, then sends faces, levels, edges, isos
 * and the geometry sets through a BodyWriter, which attaches an element once its content has been
 * written. BodyCodec::Read walks the children by name, sorts them into the same places of a new
 * body, and settles bounds and the kind of rep at the end. Both directions share the streamer's
 * face list and text buffer, so faces must be known before the edges that refer to them, and the
 * list is cleared around reading.
 */
#include "xmlstream/BodyOfRep.h"
#include "xmlstream/Codec.h"
#include "xmlstream/CylinderForm.h"
#include "xmlstream/SceneText.h"

#include "foundation/QRTGeomGPSet.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DInternalSmoothEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps3d/QRT3DCustomRep.h"
#include "system/As.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVisMeasurableGP.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <string>

namespace QRTInternal {

namespace {

/// What the host may choose to save. Levels of detail are asked by AllowLODGeneration.
enum SavedType { Faces = 0, Edges = 2, Lines = 3, Points = 4, Isos = 5 };

// The enumerators are cast straight to the host's type, so their numbers must stay equal to the
// host's.
bool Saves(const Options& options, SavedType type)
{
    return options.SaveType(static_cast<_QRTVizXMLType>(type));
}

/// Else nothing is seen there.
bool IsPlace(const float* point)
{
    // One NaN or infinite coordinate is enough to refuse the point. The caller must have three
    // floats there.
    return std::all_of(point, point + 3, [](float value) { return std::isfinite(value); });
}

/// As the rep had them, with what doesn't lie inside: other programs may have moved it.
void SetBounds(QRTSurfacicRep& body, const std::vector<QRT3DFaceGP*>& faces, QRT3DBoundingSphere bounds)
{
    // Collects the finite points of the given faces and of the body's lines and markers, then
    // either keeps the given sphere or enlarges it.
    std::vector<float> points;
    // A null list adds nothing, and an incomplete point at the end is ignored: with count 7, i
    // takes 0 and 3, and 6 fails because 9 > 7.
    const auto add = [&](const float* from, int count) {
        for (int i = 0; from && i + 3 <= count; i += 3)
            if (IsPlace(from + i))
                points.insert(points.end(), from + i, from + i + 3);
    };
    for (QRT3DFaceGP* const face : faces) {
        const SurfaceLists lists(*face);
        add(lists.vertices, lists.vertexFloats);
    }
    for (int i = 0; i < body.GeomNumberOfElt(QRTGeomLines); ++i)
        if (const auto* const line = As<QRT3DLineGP>(body.GeomElt(QRTGeomLines, i)))
            add(line->GetPoints(), 3 * line->GetNbPoints());
    for (int i = 0; i < body.GeomNumberOfElt(QRTGeomPoints); ++i) {
        auto* const marker = As<QRT3DMarkerGP>(body.GeomElt(QRTGeomPoints, i));
        float* places;
        int count;
        QRTSymbolType symbol;
        if (!marker) // a text: as the rep had it
            continue;
        marker->Get(&places, &count, &symbol);
        add(places, 3 * count);
    }
    // A sphere without a finite part, as when the attribute was missing, goes straight to the
    // calculation below. A finite one stays as it is if there are no points to contradict it.
    bool areAllInside = bounds.HasFinitePart();
    for (std::size_t i = 0; i < points.size() && areAllInside; i += 3) {
        // Numbers that went through text may differ in their last digits, so a point may lie
        // outside by a hundred-thousandth: 100.001 still passes for a radius of 100.
        constexpr float Rounding = 1.00001f;
        areAllInside = bounds.GetCenter().DistanceTo(QRTMathPointf(&points[i])) <= Rounding * bounds.GetRadius();
    }
    if (areAllInside) {
        body.SetBoundingElement(bounds);
        return;
    }
    // The limits start reversed, so that the first point replaces them. i % 3 picks the axis:
    // float 4 is the y of the second point.
    float low[3] = {1e30f, 1e30f, 1e30f}, high[3] = {-1e30f, -1e30f, -1e30f}, radius = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        low[i % 3] = std::min(low[i % 3], points[i]);
        high[i % 3] = std::max(high[i % 3], points[i]);
    }
    // The middle of the box, with the distance to the farthest point as radius. The points (0,0,0)
    // and (4,2,0) give the centre (2,1,0) and a radius of about 2.24.
    const QRTMathPointf center((low[0] + high[0]) / 2, (low[1] + high[1]) / 2, (low[2] + high[2]) / 2);
    for (std::size_t i = 0; i < points.size(); i += 3)
        radius = std::max(radius, center.DistanceTo(QRTMathPointf(&points[i])));
    // Without points the reversed limits would give a centre at the origin, which would then be
    // merged into the bounds. Merging, rather than replacing, keeps what the rep's own sphere
    // covered.
    if (!points.empty())
        bounds += QRT3DBoundingSphere(center, radius, 0);
    body.SetBoundingElement(bounds);
}

/// As large as its groups make the shape.
void WriteSag(float sag, QRTLightXmlElementItf& element, const SceneXMLStreamer& streamer)
{
    // No matrix means no scaling. With a scaling of 10, a sag of 0.2 is written as 2; reading
    // takes the number as it stands.
    const QRT4x4Matrix* const matrix = streamer.GetCurrentMatrix();
    element.SetAttribute("sag", QRTVizXMLFormatString(matrix ? sag * matrix->GetScaling() : sag));
}

/// Its centre, its radius, and the part of that which keeps its size on the screen.
void WriteSphere(const QRT3DRep& rep, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer)
{
    QRT3DBoundingSphere sphere = const_cast<QRT3DRep&>(rep).GetBoundingElement();
    // These have no useful centre and radius. Without the attribute, ReadSphere returns a default
    // sphere and SetBounds works from the points.
    if (sphere.IsInfinite() || sphere.IsContain() || sphere.IsEmpty())
        return;
    // Changes the local copy, so the rep keeps its sphere in its own coordinates.
    if (const QRT4x4Matrix* const matrix = streamer.GetCurrentMatrix())
        sphere *= *matrix;
    // The blank is put before a number once the text holds something, so five numbers get four
    // separators and none stands at either end.
    QRTUnicodeString text;
    for (const float number :
         {sphere.GetCenter().x, sphere.GetCenter().y, sphere.GetCenter().z, sphere.GetRadius(), sphere.GetRadiusMM()})
        text.Append((text.IsEmpty() ? "" : " ") + QRTVizXMLFormatString(number));
    element.SetAttribute("sphere", text);
}
QRT3DBoundingSphere ReadSphere(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer)
{
    QRTUnicodeString text;
    float numbers[5];
    if (FAILED(element.GetAttribute("sphere", text)))
        return {};
    // Read takes its numbers from this text one after the other, so the loop must follow the order
    // in which WriteSphere put them.
    streamer.SetTextBuffer(text);
    // All or nothing: a text with four numbers, or with one that is not finite, gives the same
    // default sphere as a missing attribute.
    for (float& number : numbers)
        if (FAILED(streamer.Read(number)) || !std::isfinite(number))
            return {};
    // The first three numbers are the centre. Negative radii become 0.
    return {QRTMathPointf(numbers), std::max(numbers[3], 0.f), std::max(numbers[4], 0.f)};
}

/// What an application keeps with an element: a number, and bytes. Exact shapes that have a place would not move with it.
void WriteNotes(const QRTGraphicPrimitive& part, QRTLightXmlElementItf& element)
{
    // 0 stands for no id and is left out; ReadNotes starts from 0 and so restores it. Ids above
    // the range of int are written as negative numbers, and the cast back to unsigned gives the
    // same id again: 4294967295 goes out as -1.
    if (part.GetGeometricModelId() != 0)
        element.SetAttribute("id", QRTVizXMLFormatString(static_cast<int>(part.GetGeometricModelId())));
    // Starts as unknown, so a part for which GetType sets nothing still has its decoration
    // written.
    QRTVisMeasurableType shape = QRTUnknownShape;
    QRTVisMeasurableGP(const_cast<QRTGraphicPrimitive*>(&part)).GetType(shape);
    char* bytes;
    int size;
    // The shape is tested first, so for a refused shape GetDecoration is not called and there is
    // no array to free.
    if ((shape != QRTUnknownShape && shape != QRTPlaneShape && shape != QRTLineShape) ||
        FAILED(part.GetDecoration(bytes, size)))
        return;
    // GetDecoration hands over an array made with new[]; holding it here frees it even if the
    // encoding throws. The size goes along separately, so zero bytes inside the decoration are
    // kept.
    const std::unique_ptr<char[]> owned(bytes);
    element.SetAttribute("decoration", EncodeBytes({bytes, static_cast<std::size_t>(size)}).c_str());
}
void ReadNotes(const QRTLightXmlElementItf& element, QRTGraphicPrimitive& part)
{
    QRTUnicodeString text;
    int id = 0; // as those of reps
    if (SUCCEEDED(element.GetAttribute("id", text)))
        QRTVizXMLFormatValue(text, id);
    // Set even if the attribute is missing, which gives the part the id 0.
    part.SetGeometricModelId(static_cast<unsigned>(id));
    if (FAILED(element.GetAttribute("decoration", text)))
        return;
    const std::string bytes = DecodeBytes(text.ConvertToString().ConvertToChar());
    // An attribute that is there but decodes to nothing becomes the unknown decoration with size
    // 0, not a pointer to an empty text.
    part.SetDecoration(bytes.empty() ? QRTGraphicPrimitive::GetUnknownDecoration() : bytes.data(),
                       static_cast<int>(bytes.size()));
}

/// The stretches of an edge that views show.
std::vector<QRTRef<QRT3DEdgeGP>> GetShownStretches(QRT3DEdgeGP& edge)
{
    // Cuts the edge wherever a point is not finite. The entries of places are offsets in floats,
    // not vertex numbers, since they are added directly to vertices.
    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    float* vertices = nullptr;
    int *places = nullptr, count = 0, start = 0;
    edge.Get(&first, &second, &vertices, &places, &count);
    std::vector<QRTRef<QRT3DEdgeGP>> stretches;
    // Runs one step past the last point, so that the final stretch is closed by the same code as
    // the others. An edge without vertices gives no stretches.
    for (int i = 0; i <= count && vertices; ++i) {
        if (i < count && IsPlace(vertices + places[i]))
            continue;
        // Of six points with the third one bad, i = 2 closes points 0 and 1, start becomes 3, and
        // i = 6 closes points 3 to 5. A single point between bad ones is dropped, as it makes no
        // line. If nothing was cut, the edge itself is returned instead of a new one, so it keeps
        // its own type and curve.
        if (i - start > 1 && i - start < count)
            stretches.push_back(QRTMake<QRT3DEdgeGP>(first, second, places + start, i - start));
        else if (i - start == count)
            stretches.emplace_back(&edge);
        start = i + 1;
    }
    return stretches;
}

/// The parts of a body, each an element of its own. Those of its sets say in which one they stand.
class BodyWriter
{
public:
    BodyWriter(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options)
        : _bounds(body.GetBoundingElement()), _element(element), _streamer(streamer), _options(options)
    {}

    // The first failure to attach an element. Add does nothing more after it, so later calls can't
    // hide it.
    HRESULT GetResult() const { return _result; }

    /// The look of edges is also that of outlines, where a body has none.
    void AddLookOfEdges(const QRTGraphicAttributeSet& look)
    {
        // To be called after the edges, as it relies on _hasEdges. It writes to the body's own
        // element, where Read looks before it goes through the children; a look equal to the
        // default one is left out.
        static const QRTGraphicAttributeSet usual;
        if (!_hasEdges && (look.GetLookWord() != usual.GetLookWord() || look.GetColorWord() != usual.GetColorWord()))
            _streamer.StreamLineAttribute(look, &_element, 0);
    }
    void AddFace(QRT3DFaceGP* face, const QRTGraphicAttributeSet* look, int number, int set = -1)
    {
        // The two dialects name the element differently; Read knows the name Face. Without a look
        // of its own the face gets the default of the options, as in the other Add methods.
        Add(IsForK(_options) ? "Face" : "GeometryModel3D", set, face, [&](QRTLightXmlElementItf* element) {
            _streamer.StreamFaceAttribute(look ? *look : _options.GetDefaultFaceAttribute(), element, number);
            return _streamer.StreamFace(face, element, number);
        });
    }
    void AddLevel(const QRTSurfacicRep& body, int i)
    {
        // The level carries its own sag besides the body's, and has no set.
        Add("LOD", -1, body.LODFace(i), [&](QRTLightXmlElementItf* element) {
            const QRTGraphicAttributeSet* const look = body.LODFaceAttribut(i);
            WriteSag(body.LODSag(i), *element, _streamer);
            _streamer.StreamFaceAttribute(look ? *look : _options.GetDefaultFaceAttribute(), element, i);
            return _streamer.StreamFace(body.LODFace(i), element, i);
        });
    }
    void AddEdge(QRT3DEdgeGP* edge, const QRTGraphicAttributeSet* look, int number, int set = -1)
    {
        const bool isLine = _options.ConvertEdgesToLines();
        _hasEdges = true;
        if (!edge)
            return;
        // Each stretch becomes an element of its own, but the notes are taken from the whole edge,
        // so its id and decoration are repeated on all of them.
        for (const QRTRef<QRT3DEdgeGP>& stretch : GetShownStretches(*edge))
            Add(isLine ? "Line" : "Edge", set, edge, [&](QRTLightXmlElementItf* element) {
                _streamer.StreamLineAttribute(look ? *look : _options.GetDefaultEdgeAttribute(), element, number);
                // As a line the edge shares its element name with real lines; Read therefore tries
                // it as an edge first.
                return isLine ? _streamer.StreamEdgeAsLine(stretch.Get(), element, number)
                              : _streamer.StreamEdge(stretch.Get(), element, number);
            });
    }
    void AddLine(QRT3DLineGP* line, const QRTGraphicAttributeSet* look, int number, int isoGroup = -1, int set = -1)
    {
        Add("Line", set, line, [&](QRTLightXmlElementItf* element) {
            // Lines with the same number are gathered into one iso again when read. Lines outside
            // isos have no such attribute.
            if (isoGroup >= 0)
                element->SetAttribute("isoGroup", QRTVizXMLFormatString(isoGroup));
            _streamer.StreamLineAttribute(look ? *look : _options.GetDefaultLineAttribute(), element, number);
            return _streamer.StreamLine(line, element, number);
        });
    }
    void AddPoint(QRT3DMarkerGP* marker, const QRTGraphicAttributeSet* look, int number)
    {
        // Has no set attribute, because Read puts points into the set of points anyway. The marker
        // must not be null, as its symbol is needed for the look.
        Add("Point", -1, marker, [&](QRTLightXmlElementItf* element) {
            float* places;
            int count;
            QRTSymbolType symbol;
            marker->Get(&places, &count, &symbol);
            _streamer.StreamPointAttribute(look ? *look : _options.GetDefaultPointAttribute(), element, symbol, number);
            return _streamer.StreamPoint(marker, element, number);
        });
    }
    void AddOfSet(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet* look, QRTGeomType set, int number)
    {
        // The variables declared in these conditions stay visible down the whole chain. This lets
        // the last branch tell a kind that the options exclude from one that is unknown: an edge
        // that is not to be saved fails its own branch, but edge is not null at the end, so it
        // isn't drawn by other means. Lines in the set of lines get no set attribute, as Read
        // takes that set by default.
        if (auto* const face = As<QRT3DFaceGP>(primitive); face && Saves(_options, Faces))
            AddFace(face, look, number, set);
        else if (auto* const edge = As<QRT3DEdgeGP>(primitive); edge && Saves(_options, Edges))
            AddEdge(edge, look, number, set);
        else if (As<QRT3DInternalSmoothEdgeGP>(primitive))
            return; // others would show it
        else if (auto* const line = As<QRT3DLineGP>(primitive); line && Saves(_options, Lines))
            AddLine(line, look, number, -1, set == QRTGeomLines ? -1 : int{set});
        else if (auto* const marker = As<QRT3DMarkerGP>(primitive); marker && Saves(_options, Points))
            AddPoint(marker, look, number);
        else if (const auto* const text = As<QRT3DAnnotationTextGP>(primitive))
            AddText(*text, look, number, set);
        else if (primitive && !face && !edge && !line && !marker)
            AddDrawn(*primitive, look, set);
    }

private:
    void AddText(const QRT3DAnnotationTextGP& text, const QRTGraphicAttributeSet* look, int number, int set)
    {
        // Uses the default look of points but writes it as line attributes; Read does the same for
        // a Text.
        Add("Text", set, &text, [&](QRTLightXmlElementItf* element) {
            _streamer.StreamLineAttribute(look ? *look : _options.GetDefaultPointAttribute(), element, number);
            return _streamer.StreamText(text, *element);
        });
    }
    /// Arcs and the like: as the lines and faces that they are made of. Arrows turn to the viewer, and stand beside the body,
    /// or as records in one that is written alone.
    void AddDrawn(QRTGraphicPrimitive& primitive, const QRTGraphicAttributeSet* look, QRTGeomType set)
    {
        // A temporary rep around the one primitive, so that MakeBodyOf can break it down.
        const OwnRep<QRT3DCustomRep> rep(
            QRT3DCustomRep::CreateRep(&primitive, look ? *look : _options.GetDefaultLineAttribute()));
        rep->SetBoundingElement(_bounds);
        bool isWhole;
        const OwnRep<QRTSurfacicRep> drawn(MakeBodyOf(*rep, isWhole));
        // If the pieces don't tell the whole, the rep is first offered to stand beside the body.
        // If that is refused, it goes into the element as text, which AddRecorded reads back.
        if (!isWhole && !_streamer.AddBeside(*rep))
            Add("Record", set, nullptr, [&](QRTLightXmlElementItf* element) {
                element->SetText(WriteAsText(*rep, _streamer));
                return S_OK;
            });
        // The primitive belongs to a set of the body, so it leaves the temporary rep before that
        // is destroyed.
        rep->RemoveGP(&primitive);
        // The pieces go back through AddOfSet and so obey the same choices of what to save. Faces
        // are marked with the set of faces, which keeps Read from counting them among the body's
        // numbered faces; the others keep the set of the primitive.
        for (int i = 0; isWhole && drawn && i < drawn->GetElementCount(); ++i)
            AddOfSet(drawn->GetGeomElement(i), drawn->GetGraphicAttribut(i),
                     drawn->FindElement(i).kind == QRTSurfacicRep::Element::Face ? QRTGeomFaces : set, i);
    }

    /// Elements that hold nothing are left out.
    template <class Write>
    void Add(const char* name, int set, const QRTGraphicPrimitive* part, Write write)
    {
        // The child is made apart and attached last, so a part whose writing fails or gives
        // another success code than S_OK leaves no trace. That doesn't count as an error of the
        // body.
        const Element child = Make(name);
        if (FAILED(_result) || write(child.Get()) != S_OK)
            return;
        // Negative means that the part stands in no set, or in the one that Read assumes.
        if (set >= 0)
            child->SetAttribute("set", QRTVizXMLFormatString(set));
        if (part && IsForK(_options))
            WriteNotes(*part, *child);
        _result = _element.AttachChild(child.Get());
    }

    const QRT3DBoundingSphere _bounds;
    QRTLightXmlElementItf& _element;
    SceneXMLStreamer& _streamer;
    const Options& _options;
    HRESULT _result = S_OK;
    bool _hasEdges = false;
};

} // namespace

/// Readers of the standard dialect know faces alone.
HRESULT WriteBody(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options)
{
    SetType(element, "QRTSurfacicRep", options);
    std::vector<QRT3DFaceGP*> faces;
    for (int i = 0; i < body.GeomNumberOfFaces(); ++i)
        faces.push_back(body.GeomFace(i));
    // A face's place in this list is the number that AddFace passes for it below. Faces of sets
    // and of levels are not in it, and Read leaves them out of its list too.
    streamer.SetFaces(faces);
    // Goes through all elements, those of sets included, before the first face is written, so that
    // the streamer already knows the vertices that edges use.
    for (int i = 0; i < body.GetElementCount() && IsForK(options) && Saves(options, Edges); ++i)
        if (auto* const edge = As<QRT3DEdgeGP>(body.GetGeomElement(i)))
            streamer.NoteVerticesOf(*edge);
    BodyWriter writer(body, element, streamer, options);
    for (int i = 0; i < body.GeomNumberOfFaces() && Saves(options, Faces); ++i)
        writer.AddFace(body.GeomFace(i), body.GeomFaceAttribut(i), i);
    if (!IsForK(options))
        return writer.GetResult();

    WriteSag(body.GeomSag(), element, streamer);
    WriteSphere(body, element, streamer);
    // The material that Write has put in force, or null if materials are not to be saved.
    QRTGraphicMaterial* const material = options.SaveMaterials() ? streamer.GetCurrentMaterial() : nullptr;
    if (const Element child = Make("Material"); material && options.StreamMaterial(material, child.Get()) == S_OK)
        element.AttachChild(child.Get());
    for (int i = 0; i < body.NumberOfLODs() && options.AllowLODGeneration(); ++i)
        writer.AddLevel(body, i);
    // All edges of the body share one look; edges with looks of their own stand in sets.
    for (int i = 0; i < body.GeomNumberOfEdges() && Saves(options, Edges); ++i)
        writer.AddEdge(body.GeomEdge(i), body.GeomEdgeAttributes(), i);
    // After the edges, since it writes only if there were none.
    writer.AddLookOfEdges(*body.GeomEdgeAttributes());
    for (int i = 0; i < body.GeomNumberOfIsos() && Saves(options, Isos); ++i) {
        int count = 0;
        QRT3DLineGP* const* const lines = body.GeomIso(i, &count);
        for (int k = 0; k < count; ++k)
            writer.AddLine(lines[k], body.GeomIsoAttribut(i), k, i);
    }
    // A set has either a look for each primitive or one for all. The numbers start from 0 again in
    // each set.
    for (QRTGeomGPSet* set = body.GetGeomGPSet(); set; set = set->GetNext())
        for (int i = 0; i < set->GetSize(); ++i)
            writer.AddOfSet(set->GetGP(i), set->WithGAS() ? set->GetGAS(i) : set->GetGAS(), set->GetType(), i);
    return writer.GetResult();
}

namespace {

/// -1: it isn't there.
int GetNumber(const QRTLightXmlElementItf& part, const char* name)
{
    QRTUnicodeString text;
    int number = -1;
    if (SUCCEEDED(part.GetAttribute(name, text)))
        QRTVizXMLFormatValue(text, number);
    return number;
}
int GetSetOf(const QRTLightXmlElementItf& part)
{
    return GetNumber(part, "set");
}

/// False: it can't be read.
bool AddRecorded(const QRTLightXmlElementItf& element, QRTSurfacicRep& body)
{
    QRTUnicodeString text;
    element.GetText(text);
    bool isWhole;
    // The text holds a bag with exactly one custom rep in it; anything else is refused.
    const OwnRep<QRTRep> bag(ReadFromText(text, isWhole));
    const auto* const children = bag ? bag->GetChildren() : nullptr;
    auto* const rep = children && children->Size() == 1 ? As<QRT3DCustomRep>((*children)[0]) : nullptr;
    const int set = GetSetOf(element);
    // The number comes from the text, so it is checked before it is cast to a set. The set of
    // faces is excluded.
    if (!rep || set < QRTGeomBorderEdges || set >= QRTGeomFaces)
        return false;
    for (int i = 0; i < rep->GetGPSize(); ++i) {
        // The bag lets go of its primitives at the end of this method, so the body needs a
        // reference of its own.
        rep->GetGP(i)->AddRef();
        body.AddGeomElt(static_cast<QRTGeomType>(set), rep->GetGP(i), new QRTGraphicAttributeSet(rep->GetAttribut(i)));
    }
    // What could be read is already in the body; false makes the caller note the loss of the rest.
    return isWhole;
}

// Used for the body and its levels. A missing attribute, an infinity or a NaN gives 0.
float GetSag(const QRTLightXmlElementItf& element)
{
    QRTUnicodeString text;
    float sag = 0;
    if (SUCCEEDED(element.GetAttribute("sag", text)))
        QRTVizXMLFormatValue(text, sag);
    return std::isfinite(sag) ? sag : 0;
}

class BodyCodec final : public Codec<QRTSurfacicRep>
{
    HRESULT UnStream(const QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer, const Options& options,
                     QRTRep*& read) override
    {
        // An exact part, if it can be read, replaces the rest of the element. Otherwise the base
        // class goes on with the elements.
        read = ReadExactPart(element);
        return read ? S_OK : Codec::UnStream(element, streamer, options, read);
    }

    HRESULT Write(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options) override
    {
        // Both must live until WriteBody returns: it asks the streamer for the current material,
        // and looks are written while these hold.
        const LooksInForce looks(streamer, body);
        const MaterialInForce material(streamer, body);
        return WriteBody(body, element, streamer, options);
    }

    QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) override
    {
        auto* const body = new QRTSurfacicRep;
        body->SetGeomSag(GetSag(element));
        // Drops the faces of a body handled before, so that edges can't refer to them.
        streamer.SetFaces({});
        std::vector<QRT3DFaceGP*> faces;
        struct IsoGroup
        {
            QRTGraphicAttributeSet look;
            std::vector<QRT3DLineGP*> lines;
        };
        // Ordered by group number, so the isos come out in their order however the lines are
        // mixed. Gaps close: groups 0 and 2 become isos 0 and 1.
        std::map<int, IsoGroup> isos;
        const auto getLook = [](const QRTGraphicAttributeSet& look) { return new QRTGraphicAttributeSet(look); };
        const auto lose = [&] {
            streamer.NoteLoss();
            return true; // the others are read
        };
        // Read before the children, so that the look of an Edge among them replaces it.
        if (QRTGraphicAttributeSet look;
            SUCCEEDED(streamer.UnStreamLineAttribute(const_cast<QRTLightXmlElementItf*>(&element), look)))
            body->SetGeomEdgesAttribut(look);
        ForChildren(element, [&](QRTLightXmlElementItf& child, const QRTUnicodeString& name) {
            QRTGraphicAttributeSet look;
            const bool isLevel = name == "LOD";
            if (name == "Face" || isLevel) {
                QRT3DFaceGP* face;
                // The defaults are filled in first, and the attributes of the element are read
                // over them.
                look = options.GetDefaultFaceAttribute();
                look.SetType(QRTGraphicAttributeSet::SurfaceType);
                streamer.UnStreamFaceAttribute(&child, look);
                if (FAILED(streamer.UnStreamFace(&child, face)))
                    return lose();
                ReadNotes(child, *face);
                if (isLevel) {
                    body->AddLOD(face, getLook(look), GetSag(child));
                } else if (GetSetOf(child) == QRTGeomFaces) {
                    // Not added to the streamer's faces, as WriteBody didn't number it either.
                    body->AddGeomElt(QRTGeomFaces, face, getLook(look));
                } else {
                    // The order of these elements gives the faces their numbers, so they must come
                    // before the edges that name them.
                    faces.push_back(face);
                    streamer.AddFace(face);
                    body->AddGeomFace(face, getLook(look));
                }
            } else if (name == "LineAttributes" || name == ExactPart) {
                // of the body, read above
            } else if (name == "Edge" || name == "Line") {
                const bool isLine = name == "Line"; // or an edge that was written as one
                QRT3DEdgeGP* edge;
                QRT3DLineGP* line;
                int first, second;
                look = isLine ? options.GetDefaultLineAttribute() : options.GetDefaultEdgeAttribute();
                streamer.UnStreamLineAttribute(&child, look);
                // Tried first for a Line as well; if the element doesn't describe an edge, it is
                // read as a plain line below.
                if (SUCCEEDED(streamer.UnStreamEdge(&child, edge, first, second))) {
                    ReadNotes(child, *edge);
                    // Edges of the known edge sets keep their own looks there. Any other number,
                    // or none, makes the edge one of the body's.
                    if (const int set = GetSetOf(child); QRTGeomBorderEdges <= set && set <= QRTGeomSmoothEdges) {
                        body->AddGeomElt(static_cast<QRTGeomType>(set), edge, getLook(look));
                    } else {
                        body->AddGeomEdge(edge);
                        // The body has one look for its edges, so the last edge read decides it.
                        body->SetGeomEdgesAttribut(look);
                    }
                } else if (isLine && SUCCEEDED(streamer.UnStreamLine(&child, line))) {
                    ReadNotes(child, *line);
                    if (const int group = GetNumber(child, "isoGroup"); group >= 0) {
                        // An iso has one look for all its lines; that of the last line stays.
                        isos[group].look = look;
                        isos[group].lines.push_back(line);
                    } else {
                        const int set = GetSetOf(child);
                        // A set between the border edges and the lines is kept. A missing number,
                        // which is -1, or one out of range leads to the set of lines.
                        body->AddGeomElt(QRTGeomBorderEdges <= set && set < QRTGeomLines ? static_cast<QRTGeomType>(set)
                                                                                         : QRTGeomLines,
                                         line, getLook(look));
                    }
                } else {
                    return lose();
                }
            } else if (name == "Point") {
                QRT3DMarkerGP* marker;
                QRTSymbolType symbol = options.GetDefaultPointSymbol();
                look = options.GetDefaultPointAttribute();
                streamer.UnStreamPointAttribute(&child, look, symbol);
                if (FAILED(streamer.UnStreamPoint(&child, marker)))
                    return lose();
                ReadNotes(child, *marker);
                body->AddGeomElt(QRTGeomPoints, marker, getLook(look));
            } else if (name == "Text") {
                QRT3DAnnotationTextGP* text;
                look = options.GetDefaultPointAttribute();
                streamer.UnStreamLineAttribute(&child, look);
                if (FAILED(streamer.UnStreamText(child, text)))
                    return lose();
                ReadNotes(child, *text);
                // Of the sets a text may name, that of lines is kept; with any other it joins the
                // points.
                body->AddGeomElt(GetSetOf(child) == QRTGeomLines ? QRTGeomLines : QRTGeomPoints, text, getLook(look));
            } else if (name == "Record") {
                if (!AddRecorded(child, *body))
                    return lose();
            } else if (name == "Material") {
                QRTGraphicMaterial* material = nullptr;
                if (SUCCEEDED(options.UnStreamMaterial(&child, material)) && material) {
                    body->SetGraphicMaterial(material);
                    body->SetMaterialInheritance(1);
                }
            } else {
                return lose();
            }
            return true;
        });
        for (const auto& [number, group] : isos) {
            // AddGeomIso takes a plain array and its length. No group is empty, as each came into
            // being with its first line.
            auto** const lines = new QRT3DLineGP*[group.lines.size()];
            std::ranges::copy(group.lines, lines);
            body->AddGeomIso(lines, getLook(group.look), static_cast<int>(group.lines.size()));
        }
        // Only now are all faces, lines and points in place to be compared with the sphere.
        SetBounds(*body, faces, ReadSphere(element, streamer));
        // The body may be destroyed or taken apart below, so the streamer must not keep pointers
        // to its faces.
        streamer.SetFaces({});
        // A body that can be told as a cylinder is replaced by it, and the body made here is then
        // destroyed.
        if (QRTRep* const cylinder = MakeCylinderOf(*body, element, streamer)) {
            body->Destroy();
            return cylinder;
        }
        return GetNumber(element, CustomRep) == 1 ? MakeCustomOf(body) : body;
    }

    /// Its faces and lines, with their looks. Takes the body over.
    static QRTRep* MakeCustomOf(QRTSurfacicRep* body)
    {
        // Destroys the body when this method returns, after its parts, material and bounds have
        // been passed on.
        const OwnRep<QRTSurfacicRep> owned(body);
        auto* const custom = QRT3DCustomRep::CreateRep();
        body->SetEditMode(1); // each face with vertices of its own
        for (int i = 0; i < body->GetElementCount(); ++i) {
            QRTGraphicPrimitive* const part = body->GetGeomElement(i);
            const QRTGraphicAttributeSet* const look = body->GetGraphicAttribut(i);
            // The body gives up its reference when it is destroyed; this one keeps the part alive
            // for the custom rep.
            part->AddRef();
            custom->AddGP(part, look ? *look : QRTGraphicAttributeSet());
        }
        custom->SetGraphicMaterial(body->GetGraphicMaterial());
        custom->SetMaterialInheritance(body->GetMaterialInheritance());
        custom->SetBoundingElement(body->GetBoundingElement());
        return custom;
    }
};

} // namespace

QRTVizBaseCodeExtension* MakeBodyCodec()
{
    return new BodyCodec;
}

} // namespace QRTInternal

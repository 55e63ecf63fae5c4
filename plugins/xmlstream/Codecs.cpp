#include "xmlstream/BodyOfRep.h"
#include "xmlstream/SceneText.h"
#include "xmlstream/SceneXMLStreamer.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "clipping/QRTVisFilter.h"
#include "files/QRTXMLServices.h"
#include "files/SceneProtocols.h"
#include "foundation/QRTGeomGPSet.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRT3DScalePlaneRep.h"
#include "reps3d/QRTGroundRep.h"
#include "system/As.h"
#include "system/Log.h"
#include "system/QRTRef.h"
#include "system/QRTStorage.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTSurfacicRep.h"
#include "xml/QRTLightXml.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <utility>

// Loading the library offers a codec for each class that stands in XML documents.

using namespace QRTInternal;

namespace {

using Element = QRTRef<QRTLightXmlElementItf>;
using Options = QRTVizXMLStreamOptions;

/// What the host may choose to save. Levels of detail are asked by AllowLODGeneration.
enum SavedType { Faces = 0, Edges = 2, Lines = 3, Points = 4, Isos = 5 };

bool Saves(const Options& options, SavedType type)
{
    return options.SaveType(static_cast<_QRTVizXMLType>(type));
}

bool IsSaved(const QRTRep& rep, const Options& options)
{
    const bool isShowFree = rep.GetGraphicAttributeSet().IsShowFree() && !As<QRT3DLightSourceRep>(&rep); // all are
    return isShowFree                           ? options.SaveShowFreeSpace()
           : rep.IsHidden() || rep.IsFiltered() ? options.SaveNoShowSpace()
                                                : options.SaveShowSpace();
}

bool IsForK(const Options& options)
{
    return options.GetStreamingFormat() == QRTVizXMLForK;
}

void SetType(QRTLightXmlElementItf& element, const char* className, const Options& options)
{
    if (IsForK(options))
        element.SetAttribute("xsi:type", QRTVizXMLConvertToXSIType(className));
}

Element Make(const char* name)
{
    const QRTUnicodeString text(name);
    return Element::Take(QRTLightXmlElementItf::Create(&text));
}

/// Calls `visit` with each child and its name, until it answers false.
template <class Visit>
void ForChildren(const QRTLightXmlElementItf& element, Visit visit)
{
    for (auto child = Element::Take(element.GetFirstChild()); child; child = Element::Take(child->GetNextSibling())) {
        QRTUnicodeString name;
        child->GetName(name);
        if (!visit(*child, name))
            return;
    }
}

/// What an element says of its rep beside the look of its parts, where that isn't the usual.
constexpr struct
{
    const char* name;
    int usual;
    int (*get)(const QRTRep&);
    void (*set)(QRTRep&, int);
} RepMarks[] = {
    {"id", 0, [](const QRTRep& rep) { return static_cast<int>(rep.GetGeometricModelId()); },
     [](QRTRep& rep, int id) { rep.SetGeometricModelId(static_cast<unsigned>(id)); }},
    {"layer", -1, [](const QRTRep& rep) { return rep.GetLayerNumber(); },
     [](QRTRep& rep, int layer) { rep.SetLayerNumber(layer); }},
    {"pickMode", 0, [](const QRTRep& rep) { return rep.GetRepPickMode(~0); },
     [](QRTRep& rep, int mode) { rep.SetRepPickMode(mode, 1); }},
    {"viewMode", 0, [](const QRTRep& rep) { return rep.ViewMode(QRTViewMode::AnyForm, nullptr); },
     [](QRTRep& rep, int mode) { rep.SetViewMode(mode, 1, 0); }},
    {"viewFlag", 0,
     [](const QRTRep& rep) {
         int flag = 0;
         rep.ViewMode(QRTViewMode::AnyForm, &flag);
         return flag;
     },
     [](QRTRep& rep, int flag) { rep.SetViewMode(rep.ViewMode(QRTViewMode::AnyForm, nullptr), 1, flag); }},
    {"namingContext", 0, [](const QRTRep& rep) { return rep.GetNamingContext(); },
     [](QRTRep& rep, int context) { rep.SetNamingContext(context); }},
    {"in3DBackground", 1, [](const QRTRep& rep) { return rep.IsIn3DBackground(); },
     [](QRTRep& rep, int isIn) { rep.SetIn3DBackground(isIn != 0); }},
    {"sprite", 0, [](const QRTRep& rep) { return rep.IsASprite(); },
     [](QRTRep& rep, int isOne) { rep.SetAsSprite(isOne != 0); }},
    {"filtered", 0, [](const QRTRep& rep) { return rep.IsFiltered(); },
     [](QRTRep& rep, int isSo) { rep.SetFiltered(isSo != 0); }},
};

void WriteMarks(const QRTRep& rep, QRTLightXmlElementItf& element, const Options& options)
{
    if (!IsForK(options))
        return;
    WriteFlags(rep.GetGraphicAttributeSet(), element);
    for (const auto& mark : RepMarks)
        if (const int value = mark.get(rep); value != mark.usual)
            element.SetAttribute(mark.name, QRTVizXMLFormatString(value));
}

void ReadMarks(const QRTLightXmlElementItf& element, QRTRep& rep)
{
    QRTGraphicAttributeSet look = rep.GetGraphicAttributeSet();
    ReadFlags(element, look);
    rep.SetGraphicAttributeSet(look);
    for (const auto& mark : RepMarks) {
        QRTUnicodeString text;
        int value;
        if (FAILED(element.GetAttribute(mark.name, text)))
            continue;
        QRTVizXMLFormatValue(text, value);
        mark.set(rep, value);
    }
}

template <class Rep>
class Codec : public QRTProtocolXMLStream
{
public:
    HRESULT Stream(QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer, const Options& options) override
    {
        auto* const rep = static_cast<Rep*>(static_cast<QRTBaseUnknown*>(GetImpl()));
        if (!rep)
            return E_FAIL;
        const HRESULT result = Write(*rep, element, static_cast<SceneXMLStreamer&>(streamer), options);
        WriteMarks(*rep, element, options);
        return result;
    }
    HRESULT UnStream(const QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer, const Options& options,
                     QRTRep*& read) override
    {
        auto& scene = static_cast<SceneXMLStreamer&>(streamer);
        read = scene.IsRefused() ? nullptr : Read(element, scene, options);
        if (read && scene.IsRefused())
            std::exchange(read, nullptr)->Destroy();
        if (!read)
            return E_FAIL;
        ReadMarks(element, *read);
        return scene.IsWhole() ? S_OK : QRTStgDamaged;
    }

private:
    virtual HRESULT Write(Rep& rep, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                          const Options& options) = 0;
    virtual QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) = 0;
};

template <class Of>
QRTRef<QRTProtocolXMLStream> GetCodec(Of* of)
{
    return QRTRef<QRTProtocolXMLStream>::Take(
        static_cast<QRTProtocolXMLStream*>(QRTVizBaseCodeExtension::GetExt(QRTProtocolXMLStream::ClassID(), of)));
}

/// What a rep shows below it, for as long as that is written.
class MaterialInForce
{
public:
    MaterialInForce(SceneXMLStreamer& streamer, const QRTRep& rep)
        : _streamer(streamer), _isPushed(rep.GetGraphicMaterial() && rep.GetMaterialInheritance())
    {
        if (_isPushed)
            streamer.PushMaterial(rep.GetGraphicMaterial(),
                                  static_cast<_XMLMaterialInheritance>(rep.GetMaterialInheritance()));
    }
    MaterialInForce(const MaterialInForce&) = delete;
    MaterialInForce& operator=(const MaterialInForce&) = delete;
    ~MaterialInForce()
    {
        if (_isPushed)
            _streamer.PopMaterial();
    }

private:
    SceneXMLStreamer& _streamer;
    const bool _isPushed;
};

/// The same for the looks that it lends.
class LooksInForce
{
public:
    LooksInForce(SceneXMLStreamer& streamer, const QRTRep& rep)
        : _streamer(streamer),
          _lent(QRTInheritance::End(static_cast<int>(rep.GetInheritanceMode()))),
          _look(rep.GetGraphicAttributeSet())
    {
        _streamer.SetInheritanceMode(_lent, _look, true);
    }
    LooksInForce(const LooksInForce&) = delete;
    LooksInForce& operator=(const LooksInForce&) = delete;
    ~LooksInForce() { _streamer.SetInheritanceMode(_lent, _look, false); }

private:
    SceneXMLStreamer& _streamer;
    const unsigned _lent;
    const QRTGraphicAttributeSet _look;
};

struct DestroyRep
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};

HRESULT WriteBody(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options);

// --- Bags ------------------------------------------------------------------------------------------------------------

/// Their places, looks and materials are handed down to what they hold. Leaves without a codec stand as bodies of what they
/// draw, or as records where bodies can't hold that.
class BagCodec final : public Codec<QRT3DBagRep>
{
    HRESULT Write(QRT3DBagRep& bag, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options) override
    {
        SetType(element, "QRT3DBagRep", options);
        if (const QRT4x4Matrix* const matrix = bag.GetMatrix())
            streamer.PushMatrix(*matrix);
        const auto* const filtered = As<QRT3DFilterBagRep>(&bag);
        const bool hasFilters = filtered && HasFilters(*filtered);
        if (hasFilters && IsForK(options)) {
            const Element filters = Make("Filters");
            filters->SetText(WriteFiltersAsText(*filtered, streamer));
            element.AttachChild(filters.Get());
        } else if (hasFilters) {
            QRTLog("Scene document", "filters are left out: what they cut or hide is whole there");
        }
        const LooksInForce looks(streamer, bag);
        const MaterialInForce material(streamer, bag);
        HRESULT result = S_OK;
        for (QRTRep* const child : *bag.GetChildren()) {
            if (!IsSaved(*child, options))
                continue;
            const bool isShownByItself = IsShownByItself(*child) && IsForK(options);
            const auto codec = isShownByItself ? nullptr : GetCodec(static_cast<QRTBaseUnknown*>(child));
            bool isWhole = !isShownByItself;
            const std::unique_ptr<QRTSurfacicRep, DestroyRep> body(
                codec || isShownByItself ? nullptr : MakeBodyOf(*child, isWhole));
            const bool isRecord = IsForK(options) && !isWhole;
            const bool isBag = isRecord && !hasFilters &&
                               bag.GetChildren()->Size() == 1; // the bag that comes with the record is this one
            const Element place = IsForK(options) && !isBag ? Make("Rep") : Element(&element);
            if (codec)
                result = codec->Stream(*place, streamer, options);
            else if (isRecord)
                result = WriteRecord(*child, *place, streamer, options);
            else
                result = body ? WriteDrawn(*child, *body, *place, streamer, options) : S_FALSE;
            if (result == S_OK && place.Get() != &element)
                result = element.AttachChild(place.Get());
            if (FAILED(result))
                break;
        }
        if (bag.GetMatrix())
            streamer.PopMatrix();
        return FAILED(result) ? result : S_OK; // that its last child draws nothing doesn't matter
    }

    static bool HasFilters(const QRT3DFilterBagRep& bag)
    {
        for (unsigned kind = QRTVisFilter::Mode2D; kind <= QRTVisFilter::RepViewMode; ++kind)
            if (bag.GetFilterNumber(kind))
                return true;
        return false;
    }

    /// What it holds would look otherwise without it, or it is a light that has no element.
    static bool IsShownByItself(const QRTRep& rep)
    {
        if (const auto* const light = As<QRT3DLightSourceRep>(&rep)) {
            QRTLightSourceType type;
            light->GetType(type);
            return type != QRTDirectionalLight;
        }
        return As<QRT2DTo3DRep>(&rep) || As<QRT3DScalePlaneRep>(&rep) || As<QRT3DMirrorRep>(&rep) ||
               As<QRTGroundRep>(&rep);
    }
    static HRESULT WriteDrawn(const QRTRep& child, QRTSurfacicRep& body, QRTLightXmlElementItf& element,
                              SceneXMLStreamer& streamer, const Options& options)
    {
        const LooksInForce looks(streamer, child);
        const MaterialInForce material(streamer, child);
        const HRESULT result = WriteBody(body, element, streamer, options);
        WriteMarks(child, element, options);
        return result;
    }
    static HRESULT WriteRecord(QRTRep& child, QRTLightXmlElementItf& element, const SceneXMLStreamer& streamer,
                               const Options& options)
    {
        SetType(element, "QRT3DBagRep", options);
        const Element record = Make("Record");
        record->SetText(WriteAsText(child, streamer));
        return element.AttachChild(record.Get());
    }

    QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) override
    {
        constexpr int Deepest = 500; // documents come from anywhere
        static thread_local int depth = 0;
        if (depth == Deepest) {
            streamer.Refuse();
            return nullptr;
        }
        ++depth;
        QRTRep* bag = new QRT3DBagRep;
        ForChildren(element, [&](const QRTLightXmlElementItf& child, const QRTUnicodeString& name) {
            if (const bool isRecord = name == "Record"; isRecord || name == "Filters") {
                QRTUnicodeString text;
                child.GetText(text);
                bool isWhole;
                QRTRep* const recorded = ReadFromText(text, isWhole);
                if (recorded)
                    std::exchange(bag, recorded)->Destroy();
                if (!isWhole)
                    streamer.NoteLoss();
                return !isRecord;
            }
            QRTUnicodeString type;
            child.GetAttribute("xsi:type", type);
            const QRTString className = QRTVizXMLConvertFromXSIType(type);
            const auto codec = className.IsEmpty() ? nullptr : GetCodec(className.ConvertToChar());
            QRTRep* rep = nullptr;
            if (codec)
                codec->UnStream(child, streamer, options, rep);
            if (rep)
                bag->AddChild(TakeOutOf(*bag, *rep));
            else
                streamer.NoteLoss();
            return true;
        });
        --depth;
        return bag;
    }

    /// Documents hold parts where they are seen. Bags with filters have a place all the same, which these need.
    static QRTRep& TakeOutOf(const QRTRep& place, QRTRep& rep)
    {
        const auto* const filtered = As<QRT3DFilterBagRep>(&place);
        if (!filtered || !filtered->GetMatrix())
            return rep;
        auto* bag = rep.GetMetaObject() == QRT3DBagRep::MetaObject() ? static_cast<QRT3DBagRep*>(&rep) : nullptr;
        if (!bag || bag->GetMatrix()) {
            bag = new QRT3DBagRep;
            bag->AddChild(rep);
        }
        QRT4x4Matrix back;
        filtered->GetMatrix()->GetInvertedMatrix(back);
        bag->SetMatrix(back);
        return *bag;
    }
};

// --- Bodies ----------------------------------------------------------------------------------------------------------

/// Else nothing is seen there.
bool IsPlace(const float* point)
{
    return std::all_of(point, point + 3, [](float value) { return std::isfinite(value); });
}

/// As the rep had them, with what doesn't lie inside: other programs may have moved it.
void SetBounds(QRTSurfacicRep& body, const std::vector<QRT3DFaceGP*>& faces, QRT3DBoundingSphere bounds)
{
    std::vector<float> points;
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
    float low[3] = {1e30f, 1e30f, 1e30f}, high[3] = {-1e30f, -1e30f, -1e30f}, radius = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        low[i % 3] = std::min(low[i % 3], points[i]);
        high[i % 3] = std::max(high[i % 3], points[i]);
    }
    const QRTMathPointf center((low[0] + high[0]) / 2, (low[1] + high[1]) / 2, (low[2] + high[2]) / 2);
    for (std::size_t i = 0; i < points.size(); i += 3)
        radius = std::max(radius, center.DistanceTo(QRTMathPointf(&points[i])));
    if (!points.empty())
        bounds += QRT3DBoundingSphere(center, radius, 0);
    body.SetBoundingElement(bounds);
}

/// Its centre, its radius, and the part of that which keeps its size on the screen.
void WriteSphere(const QRT3DRep& rep, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer)
{
    QRT3DBoundingSphere sphere = const_cast<QRT3DRep&>(rep).GetBoundingElement();
    if (sphere.IsInfinite() || sphere.IsContain() || sphere.IsEmpty())
        return;
    if (const QRT4x4Matrix* const matrix = streamer.GetCurrentMatrix())
        sphere *= *matrix;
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
    streamer.SetTextBuffer(text);
    for (float& number : numbers)
        if (FAILED(streamer.Read(number)) || !std::isfinite(number))
            return {};
    return {QRTMathPointf(numbers), std::max(numbers[3], 0.f), std::max(numbers[4], 0.f)};
}

/// The stretches of an edge that views show.
std::vector<QRTRef<QRT3DEdgeGP>> GetShownStretches(QRT3DEdgeGP& edge)
{
    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    float* vertices = nullptr;
    int *places = nullptr, count = 0, start = 0;
    edge.Get(&first, &second, &vertices, &places, &count);
    std::vector<QRTRef<QRT3DEdgeGP>> stretches;
    for (int i = 0; i <= count && vertices; ++i) {
        if (i < count && IsPlace(vertices + places[i]))
            continue;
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
    BodyWriter(QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options)
        : _element(element), _streamer(streamer), _options(options)
    {}

    HRESULT GetResult() const { return _result; }

    /// The look of edges is also that of outlines, where a body has none.
    void AddLookOfEdges(const QRTGraphicAttributeSet& look)
    {
        static const QRTGraphicAttributeSet usual;
        if (!_hasEdges && (look.GetLookWord() != usual.GetLookWord() || look.GetColorWord() != usual.GetColorWord()))
            _streamer.StreamLineAttribute(look, &_element, 0);
    }
    void AddFace(QRT3DFaceGP* face, const QRTGraphicAttributeSet* look, int number, int set = -1)
    {
        Add(IsForK(_options) ? "Face" : "GeometryModel3D", set, [&](QRTLightXmlElementItf* element) {
            _streamer.StreamFaceAttribute(look ? *look : _options.GetDefaultFaceAttribute(), element, number);
            return _streamer.StreamFace(face, element, number);
        });
    }
    void AddLevel(const QRTSurfacicRep& body, int i)
    {
        Add("LOD", -1, [&](QRTLightXmlElementItf* element) {
            const QRTGraphicAttributeSet* const look = body.LODFaceAttribut(i);
            element->SetAttribute("sag", QRTVizXMLFormatString(body.LODSag(i)));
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
        for (const QRTRef<QRT3DEdgeGP>& stretch : GetShownStretches(*edge))
            Add(isLine ? "Line" : "Edge", set, [&](QRTLightXmlElementItf* element) {
                _streamer.StreamLineAttribute(look ? *look : _options.GetDefaultEdgeAttribute(), element, number);
                return isLine ? _streamer.StreamEdgeAsLine(stretch.Get(), element, number)
                              : _streamer.StreamEdge(stretch.Get(), element, number);
            });
    }
    void AddLine(QRT3DLineGP* line, const QRTGraphicAttributeSet* look, int number, int isoGroup = -1, int set = -1)
    {
        Add("Line", set, [&](QRTLightXmlElementItf* element) {
            if (isoGroup >= 0)
                element->SetAttribute("isoGroup", QRTVizXMLFormatString(isoGroup));
            _streamer.StreamLineAttribute(look ? *look : _options.GetDefaultLineAttribute(), element, number);
            return _streamer.StreamLine(line, element, number);
        });
    }
    void AddPoint(QRT3DMarkerGP* marker, const QRTGraphicAttributeSet* look, int number)
    {
        Add("Point", -1, [&](QRTLightXmlElementItf* element) {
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
        if (auto* const face = As<QRT3DFaceGP>(primitive); face && Saves(_options, Faces))
            AddFace(face, look, number, set);
        else if (auto* const edge = As<QRT3DEdgeGP>(primitive); edge && Saves(_options, Edges))
            AddEdge(edge, look, number, set);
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
        Add("Text", set, [&](QRTLightXmlElementItf* element) {
            _streamer.StreamLineAttribute(look ? *look : _options.GetDefaultPointAttribute(), element, number);
            return _streamer.StreamText(text, *element);
        });
    }
    /// Arcs, arrows and the like: as the lines and faces that they are made of.
    void AddDrawn(QRTGraphicPrimitive& primitive, const QRTGraphicAttributeSet* look, QRTGeomType set)
    {
        const std::unique_ptr<QRT3DCustomRep, DestroyRep> rep(
            QRT3DCustomRep::CreateRep(&primitive, look ? *look : _options.GetDefaultLineAttribute()));
        bool isWhole;
        const std::unique_ptr<QRTSurfacicRep, DestroyRep> drawn(MakeBodyOf(*rep, isWhole));
        rep->RemoveGP(&primitive);
        if (!isWhole)
            QRTLog("Scene document", "what keeps its size on the screen is left out of bodies");
        for (int i = 0; isWhole && drawn && i < drawn->GetElementCount(); ++i)
            AddOfSet(drawn->GetGeomElement(i), drawn->GetGraphicAttribut(i),
                     drawn->FindElement(i).kind == QRTSurfacicRep::Element::Face ? QRTGeomFaces : set, i);
    }

    /// Elements that hold nothing are left out.
    template <class Write>
    void Add(const char* name, int set, Write write)
    {
        const Element child = Make(name);
        if (FAILED(_result) || write(child.Get()) != S_OK)
            return;
        if (set >= 0)
            child->SetAttribute("set", QRTVizXMLFormatString(set));
        _result = _element.AttachChild(child.Get());
    }

    QRTLightXmlElementItf& _element;
    SceneXMLStreamer& _streamer;
    const Options& _options;
    HRESULT _result = S_OK;
    bool _hasEdges = false;
};

/// Readers of the standard dialect know faces alone.
HRESULT WriteBody(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options)
{
    SetType(element, "QRTSurfacicRep", options);
    std::vector<QRT3DFaceGP*> faces;
    for (int i = 0; i < body.GeomNumberOfFaces(); ++i)
        faces.push_back(body.GeomFace(i));
    streamer.SetFaces(faces);
    BodyWriter writer(element, streamer, options);
    for (int i = 0; i < body.GeomNumberOfFaces() && Saves(options, Faces); ++i)
        writer.AddFace(body.GeomFace(i), body.GeomFaceAttribut(i), i);
    if (!IsForK(options))
        return writer.GetResult();

    element.SetAttribute("sag", QRTVizXMLFormatString(body.GeomSag()));
    WriteSphere(body, element, streamer);
    QRTGraphicMaterial* const material = options.SaveMaterials() ? streamer.GetCurrentMaterial() : nullptr;
    if (const Element child = Make("Material"); material && options.StreamMaterial(material, child.Get()) == S_OK)
        element.AttachChild(child.Get());
    for (int i = 0; i < body.NumberOfLODs() && options.AllowLODGeneration(); ++i)
        writer.AddLevel(body, i);
    for (int i = 0; i < body.GeomNumberOfEdges() && Saves(options, Edges); ++i)
        writer.AddEdge(body.GeomEdge(i), body.GeomEdgeAttributes(), i);
    writer.AddLookOfEdges(*body.GeomEdgeAttributes());
    for (int i = 0; i < body.GeomNumberOfIsos() && Saves(options, Isos); ++i) {
        int count = 0;
        QRT3DLineGP* const* const lines = body.GeomIso(i, &count);
        for (int k = 0; k < count; ++k)
            writer.AddLine(lines[k], body.GeomIsoAttribut(i), k, i);
    }
    for (QRTGeomGPSet* set = body.GetGeomGPSet(); set; set = set->GetNext())
        for (int i = 0; i < set->GetSize(); ++i)
            writer.AddOfSet(set->GetGP(i), set->WithGAS() ? set->GetGAS(i) : set->GetGAS(), set->GetType(), i);
    return writer.GetResult();
}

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
    HRESULT Write(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options) override
    {
        const LooksInForce looks(streamer, body);
        const MaterialInForce material(streamer, body);
        return WriteBody(body, element, streamer, options);
    }

    QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) override
    {
        auto* const body = new QRTSurfacicRep;
        body->SetGeomSag(GetSag(element));
        streamer.SetFaces({});
        std::vector<QRT3DFaceGP*> faces;
        struct IsoGroup
        {
            QRTGraphicAttributeSet look;
            std::vector<QRT3DLineGP*> lines;
        };
        std::map<int, IsoGroup> isos;
        const auto getLook = [](const QRTGraphicAttributeSet& look) { return new QRTGraphicAttributeSet(look); };
        const auto lose = [&] {
            streamer.NoteLoss();
            return true; // the others are read
        };
        if (QRTGraphicAttributeSet look;
            SUCCEEDED(streamer.UnStreamLineAttribute(const_cast<QRTLightXmlElementItf*>(&element), look)))
            body->SetGeomEdgesAttribut(look);
        ForChildren(element, [&](QRTLightXmlElementItf& child, const QRTUnicodeString& name) {
            QRTGraphicAttributeSet look;
            const bool isLevel = name == "LOD";
            if (name == "Face" || isLevel) {
                QRT3DFaceGP* face;
                look = options.GetDefaultFaceAttribute();
                look.SetType(QRTGraphicAttributeSet::SurfaceType);
                streamer.UnStreamFaceAttribute(&child, look);
                if (FAILED(streamer.UnStreamFace(&child, face)))
                    return lose();
                if (isLevel) {
                    body->AddLOD(face, getLook(look), GetSag(child));
                } else if (GetSetOf(child) == QRTGeomFaces) {
                    body->AddGeomElt(QRTGeomFaces, face, getLook(look));
                } else {
                    faces.push_back(face);
                    streamer.AddFace(face);
                    body->AddGeomFace(face, getLook(look));
                }
            } else if (name == "LineAttributes") {
                // of the body, read above
            } else if (name == "Edge" || name == "Line") {
                const bool isLine = name == "Line"; // or an edge that was written as one
                QRT3DEdgeGP* edge;
                QRT3DLineGP* line;
                int first, second;
                look = isLine ? options.GetDefaultLineAttribute() : options.GetDefaultEdgeAttribute();
                streamer.UnStreamLineAttribute(&child, look);
                if (SUCCEEDED(streamer.UnStreamEdge(&child, edge, first, second))) {
                    if (const int set = GetSetOf(child); QRTGeomBorderEdges <= set && set <= QRTGeomSmoothEdges) {
                        body->AddGeomElt(static_cast<QRTGeomType>(set), edge, getLook(look));
                    } else {
                        body->AddGeomEdge(edge);
                        body->SetGeomEdgesAttribut(look);
                    }
                } else if (isLine && SUCCEEDED(streamer.UnStreamLine(&child, line))) {
                    if (const int group = GetNumber(child, "isoGroup"); group >= 0) {
                        isos[group].look = look;
                        isos[group].lines.push_back(line);
                    } else {
                        const int set = GetSetOf(child);
                        body->AddGeomElt(QRTGeomIsos <= set && set < QRTGeomLines ? static_cast<QRTGeomType>(set)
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
                body->AddGeomElt(QRTGeomPoints, marker, getLook(look));
            } else if (name == "Text") {
                QRT3DAnnotationTextGP* text;
                look = options.GetDefaultPointAttribute();
                streamer.UnStreamLineAttribute(&child, look);
                if (FAILED(streamer.UnStreamText(child, text)))
                    return lose();
                body->AddGeomElt(GetSetOf(child) == QRTGeomLines ? QRTGeomLines : QRTGeomPoints, text, getLook(look));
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
            auto** const lines = new QRT3DLineGP*[group.lines.size()];
            std::ranges::copy(group.lines, lines);
            body->AddGeomIso(lines, getLook(group.look), static_cast<int>(group.lines.size()));
        }
        SetBounds(*body, faces, ReadSphere(element, streamer));
        streamer.SetFaces({});
        return body;
    }
};

// --- Lights ----------------------------------------------------------------------------------------------------------

class LightCodec final : public Codec<QRT3DLightSourceRep>
{
    HRESULT Write(QRT3DLightSourceRep& light, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options) override
    {
        if (!IsForK(options))
            return S_OK; // the frame has one
        SetType(element, "QRT3DLightSourceRep", options);
        return streamer.StreamLightSource(&light, &element, 0);
    }
    QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options&) override
    {
        QRT3DLightSourceRep* light;
        return SUCCEEDED(streamer.UnStreamLightSource(const_cast<QRTLightXmlElementItf*>(&element), light)) ? light
                                                                                                            : nullptr;
    }
};

template <class Class>
QRTVizBaseCodeExtension* MakeCodec()
{
    return new Class;
}

const QRTVizBaseCodeExtensionID bags("QRTXMLBagCodec", "QRT3DBagRep", "QRTProtocolXMLStream", MakeCodec<BagCodec>),
    bodies("QRTXMLBodyCodec", "QRTSurfacicRep", "QRTProtocolXMLStream", MakeCodec<BodyCodec>),
    lights("QRTXMLLightCodec", "QRT3DLightSourceRep", "QRTProtocolXMLStream", MakeCodec<LightCodec>);

} // namespace

/// The caller deletes it. Null: no such format.
extern "C" QRTVizXMLStreamer* CreateXMLStreamer(std::int32_t format)
{
    static const Options options[] = {Options(QRTVizXMLForK), Options(QRTVizXMLForXAML)};
    return format == QRTVizXMLForK || format == QRTVizXMLForXAML ? new SceneXMLStreamer(options[format]) : nullptr;
}

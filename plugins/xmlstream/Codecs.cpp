#include "xmlstream/SceneXMLStreamer.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "files/QRTXMLServices.h"
#include "files/SceneProtocols.h"
#include "looks/Inheritance.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTSurfacicRep.h"
#include "xml/QRTLightXml.h"

#include <algorithm>
#include <cmath>
#include <memory>

// Loading the library offers a codec for each class that stands in XML documents.

using namespace QRTInternal;

namespace {

using Element = QRTRef<QRTLightXmlElementItf>;
using Options = QRTVizXMLStreamOptions;

/// What the host may choose to save.
enum SavedType { Faces = 0, Edges = 2, Lines = 3, Points = 4 };

bool Saves(const Options& options, SavedType type)
{
    return options.SaveType(static_cast<_QRTVizXMLType>(type));
}

bool IsSaved(const QRTRep& rep, const Options& options)
{
    return rep.GetGraphicAttributeSet().IsShowFree() ? options.SaveShowFreeSpace()
           : rep.IsHidden()                          ? options.SaveNoShowSpace()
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

template <class Rep>
class Codec : public QRTProtocolXMLStream
{
public:
    HRESULT Stream(QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer, const Options& options) override
    {
        auto* const rep = static_cast<Rep*>(static_cast<QRTBaseUnknown*>(GetImpl()));
        return rep ? Write(*rep, element, static_cast<SceneXMLStreamer&>(streamer), options) : E_FAIL;
    }
    HRESULT UnStream(const QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer, const Options& options,
                     QRTRep*& read) override
    {
        read = Read(element, static_cast<SceneXMLStreamer&>(streamer), options);
        return read ? S_OK : E_FAIL;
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

// --- Bags ------------------------------------------------------------------------------------------------------------

/// Their places and looks are handed down to what they hold. Reps without a codec are left out.
class BagCodec final : public Codec<QRT3DBagRep>
{
    HRESULT Write(QRT3DBagRep& bag, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options) override
    {
        SetType(element, "QRT3DBagRep", options);
        if (const QRT4x4Matrix* const matrix = bag.GetMatrix())
            streamer.PushMatrix(*matrix);
        const unsigned lent = QRTInheritance::End(static_cast<int>(bag.GetInheritanceMode()));
        const QRTGraphicAttributeSet look = bag.GetGraphicAttributeSet();
        streamer.SetInheritanceMode(lent, look, true);
        HRESULT result = S_OK;
        for (QRTRep* const child : *bag.GetChildren()) {
            const auto codec = IsSaved(*child, options) ? GetCodec(static_cast<QRTBaseUnknown*>(child)) : nullptr;
            if (!codec)
                continue;
            const Element place = IsForK(options) ? Make("Rep") : Element(&element);
            result = codec->Stream(*place, streamer, options);
            if (SUCCEEDED(result) && IsForK(options))
                result = element.AttachChild(place.Get());
            if (FAILED(result))
                break;
        }
        streamer.SetInheritanceMode(lent, look, false);
        if (bag.GetMatrix())
            streamer.PopMatrix();
        return result;
    }

    QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) override
    {
        constexpr int Deepest = 500; // documents come from anywhere
        static thread_local int depth = 0;
        if (depth == Deepest)
            return nullptr;
        ++depth;
        auto* const bag = new QRT3DBagRep;
        ForChildren(element, [&](const QRTLightXmlElementItf& child, const QRTUnicodeString&) {
            QRTUnicodeString type;
            child.GetAttribute("xsi:type", type);
            const QRTString className = QRTVizXMLConvertFromXSIType(type);
            const auto codec = className.IsEmpty() ? nullptr : GetCodec(className.ConvertToChar());
            QRTRep* rep = nullptr;
            if (codec && SUCCEEDED(codec->UnStream(child, streamer, options, rep)))
                bag->AddChild(*rep);
            return true;
        });
        --depth;
        return bag;
    }
};

// --- Bodies ----------------------------------------------------------------------------------------------------------

/// A sphere round all vertices.
void SetBounds(QRTSurfacicRep& body, const std::vector<QRT3DFaceGP*>& faces)
{
    float low[3] = {1e30f, 1e30f, 1e30f}, high[3] = {-1e30f, -1e30f, -1e30f};
    for (QRT3DFaceGP* const face : faces) {
        int allocated, count;
        float* vertices;
        face->GetVertices(&allocated, &vertices, &count);
        for (int i = 0; i < count; ++i) {
            low[i % 3] = std::min(low[i % 3], vertices[i]);
            high[i % 3] = std::max(high[i % 3], vertices[i]);
        }
        face->ClearVertices(&allocated, &vertices, &count);
    }
    if (faces.empty())
        return;
    const QRTMathPointf center((low[0] + high[0]) / 2, (low[1] + high[1]) / 2, (low[2] + high[2]) / 2);
    const float radius = std::hypot(high[0] - low[0], high[1] - low[1], high[2] - low[2]) / 2;
    body.SetBoundingElement(QRT3DBoundingSphere(center, radius, 0));
}

class BodyCodec final : public Codec<QRTSurfacicRep>
{
    HRESULT Write(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options) override
    {
        SetType(element, "QRTSurfacicRep", options);
        HRESULT result = S_OK;
        /// Elements that hold nothing are left out.
        const auto add = [&](const char* name, auto write) {
            const Element child = Make(name);
            if (SUCCEEDED(result) && write(child.Get()) == S_OK)
                result = element.AttachChild(child.Get());
        };
        streamer.faces.clear();
        for (int i = 0; i < body.GeomNumberOfFaces(); ++i)
            streamer.faces.push_back(body.GeomFace(i));
        for (int i = 0; i < body.GeomNumberOfFaces() && Saves(options, Faces); ++i)
            add(IsForK(options) ? "Face" : "GeometryModel3D", [&](QRTLightXmlElementItf* face) {
                const QRTGraphicAttributeSet* const look = body.GeomFaceAttribut(i);
                streamer.StreamFaceAttribute(look ? *look : options.GetDefaultFaceAttribute(), face, i);
                return streamer.StreamFace(body.GeomFace(i), face, i);
            });
        if (!IsForK(options))
            return result;
        const QRTGraphicAttributeSet* const edges = body.GeomEdgeAttributes();
        for (int i = 0; i < body.GeomNumberOfEdges() && Saves(options, Edges); ++i)
            add(options.ConvertEdgesToLines() ? "Line" : "Edge", [&](QRTLightXmlElementItf* edge) {
                streamer.StreamLineAttribute(edges ? *edges : options.GetDefaultEdgeAttribute(), edge, i);
                return options.ConvertEdgesToLines() ? streamer.StreamEdgeAsLine(body.GeomEdge(i), edge, i)
                                                     : streamer.StreamEdge(body.GeomEdge(i), edge, i);
            });
        for (int i = 0; i < body.GeomNumberOfElt(QRTGeomLines) && Saves(options, Lines); ++i)
            add("Line", [&](QRTLightXmlElementItf* line) {
                const QRTGraphicAttributeSet* const look = body.GeomEltAttribut(QRTGeomLines, i);
                streamer.StreamLineAttribute(look ? *look : options.GetDefaultLineAttribute(), line, i);
                auto* const primitive = body.GeomElt(QRTGeomLines, i);
                return primitive && primitive->IsAKindOf(QRT3DLineGP::MetaObject())
                           ? streamer.StreamLine(static_cast<QRT3DLineGP*>(primitive), line, i)
                           : E_NOTIMPL;
            });
        for (int i = 0; i < body.GeomNumberOfElt(QRTGeomPoints) && Saves(options, Points); ++i)
            add("Point", [&](QRTLightXmlElementItf* point) {
                auto* const primitive = body.GeomElt(QRTGeomPoints, i);
                if (!primitive || !primitive->IsAKindOf(QRT3DMarkerGP::MetaObject()))
                    return E_NOTIMPL;
                auto* const marker = static_cast<QRT3DMarkerGP*>(primitive);
                float* places;
                int count;
                QRTSymbolType symbol;
                marker->Get(&places, &count, &symbol);
                const QRTGraphicAttributeSet* const look = body.GeomEltAttribut(QRTGeomPoints, i);
                streamer.StreamPointAttribute(look ? *look : options.GetDefaultPointAttribute(), point, symbol, i);
                return streamer.StreamPoint(marker, point, i);
            });
        streamer.faces.clear();
        return result;
    }

    QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) override
    {
        auto* const body = new QRTSurfacicRep;
        streamer.faces.clear();
        const auto getLook = [](const QRTGraphicAttributeSet& look) { return new QRTGraphicAttributeSet(look); };
        ForChildren(element, [&](QRTLightXmlElementItf& child, const QRTUnicodeString& name) {
            QRTGraphicAttributeSet look;
            if (name == "Face") {
                QRT3DFaceGP* face;
                look = options.GetDefaultFaceAttribute();
                look.SetType(QRTGraphicAttributeSet::SurfaceType);
                streamer.UnStreamFaceAttribute(&child, look);
                if (SUCCEEDED(streamer.UnStreamFace(&child, face))) {
                    streamer.faces.push_back(face);
                    body->AddGeomFace(face, getLook(look));
                }
            } else if (name == "Edge") {
                QRT3DEdgeGP* edge;
                int first, second;
                look = options.GetDefaultEdgeAttribute();
                streamer.UnStreamLineAttribute(&child, look);
                if (SUCCEEDED(streamer.UnStreamEdge(&child, edge, first, second))) {
                    body->AddGeomEdge(edge);
                    body->SetGeomEdgesAttribut(look);
                }
            } else if (name == "Line") {
                QRT3DLineGP* line;
                look = options.GetDefaultLineAttribute();
                streamer.UnStreamLineAttribute(&child, look);
                if (SUCCEEDED(streamer.UnStreamLine(&child, line)))
                    body->AddGeomElt(QRTGeomLines, line, getLook(look));
            } else if (name == "Point") {
                QRT3DMarkerGP* marker;
                QRTSymbolType symbol = options.GetDefaultPointSymbol();
                look = options.GetDefaultPointAttribute();
                streamer.UnStreamPointAttribute(&child, look, symbol);
                if (SUCCEEDED(streamer.UnStreamPoint(&child, marker)))
                    body->AddGeomElt(QRTGeomPoints, marker, getLook(look));
            }
            return true;
        });
        SetBounds(*body, streamer.faces);
        streamer.faces.clear();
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

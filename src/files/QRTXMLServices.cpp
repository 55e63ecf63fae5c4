/*
 * Turns reps and lights into XML elements or files, and makes reps again from the K format. Each
 * call gets a streamer for the format from a library found at run time, then a codec for the class
 * of the rep, and the codec fills or reads the elements. The code here builds the frame around
 * them: names, namespaces and, for XAML, a camera and a light. The functions that take a path wrap
 * those that take an element. Reader and writer must agree on element names and on the table of
 * types, or documents can't be read back.
 */
#include "files/QRTXMLServices.h"

#include "files/QRTSceneServices.h"
#include "files/QRTVizXMLStreamOptions.h"
#include "files/QRTVizXMLStreamer.h"
#include "files/SceneProtocols.h"
#include "files/XMLNumbers.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "settings/LoadedEnvironment.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "system/RunsOutOfMemory.h"
#include "viewers/QRTVizViewer.h"
#include "xml/QRTLightXml.h"

#include <charconv>
#include <cstdlib>
#include <memory>
#include <string_view>

namespace {

using Element = QRTRef<QRTLightXmlElementItf>;
using Options = QRTVizXMLStreamOptions;

constexpr char StreamLibrary[] = "QRTVisXMLStream";
constexpr char LightType[] = "DirectionalLightSourceType";
constexpr char SceneNamespace[] = "urn:qrtviz:scene:1.2";

// Both conversions search this one table, so a new row works in both directions. QRTReadXML takes
// a class without a row for unknown and makes no rep of it.
constexpr struct
{
    const char *className, *type;
} xsiTypes[] = {
    {"QRT3DBagRep", "BagRepType"}, {"QRTSurfacicRep", "PolygonalRepType"}, {"QRT3DLightSourceRep", LightType}};

Element Make(const char* name)
{
    const QRTUnicodeString text(name);
    return Element::Take(QRTLightXmlElementItf::Create(&text));
}

Element GetChild(const QRTLightXmlElementItf& element, const char* name)
{
    // Needs no start value: QRTVizXMLGetChild sets it to null before it does anything else.
    // Callers therefore test the returned Element and not a status.
    QRTLightXmlElementItf* child;
    QRTVizXMLGetChild(&element, name, child);
    return Element::Take(child);
}

/// Null: the library is missing, or doesn't know the format.
std::unique_ptr<QRTVizXMLStreamer> MakeStreamer(const Options& options)
{
    using Create = QRTVizXMLStreamer*(std::int32_t);
    // The function is found by name, so nothing checks its signature. `Create` has to match what
    // the library exports.
    auto* const create = reinterpret_cast<Create*>(QRTGetFunctionAddress(StreamLibrary, "CreateXMLStreamer"));
    return std::unique_ptr<QRTVizXMLStreamer>(create ? create(options.GetStreamingFormat()) : nullptr);
}

// Writers pass the object itself, cast to QRTBaseUnknown, while readers have no object yet and
// pass the name of its class.
template <class Of>
QRTRef<QRTProtocolXMLStream> GetCodec(Of* of)
{
    return QRTRef<QRTProtocolXMLStream>::Take(
        static_cast<QRTProtocolXMLStream*>(QRTVizBaseCodeExtension::GetExt(QRTProtocolXMLStream::ClassID(), of)));
}

/// What `work` answers, unless memory ends.
template <class Work>
HRESULT Answer(Work work)
{
    HRESULT result = E_FAIL;
    return QRTInternal::RunsOutOfMemory([&] { result = work(); }) ? E_OUTOFMEMORY : result;
}

bool IsOldFormat()
{
    // Looked up once, at the first call; later changes of the environment have no effect in this
    // process. Only the presence of the variable counts, not its value.
    static const bool isOld = std::getenv("Version3_KVXML") != nullptr;
    return isOld;
}

// In the old format, an element that already has a name belongs to the caller: it keeps its name
// and gets a child "AssociatedXML". In all other cases the element itself is renamed to
// "XMLRepresentation" and gets a child "Root". QRTReadXML chooses the child by the same name, so
// the two must change together.
HRESULT WriteForK(QRTProtocolXMLStream& codec, QRTVizXMLStreamer& streamer, QRTLightXmlElementItf& element,
                  const Options& options)
{
    QRTUnicodeString name;
    element.GetName(name);
    const bool isAssociated = IsOldFormat() && !name.IsEmpty();
    const Element root = Make(isAssociated ? "AssociatedXML" : "Root");
    if (!isAssociated) {
        element.SetName("XMLRepresentation");
        element.SetAttribute("version", IsOldFormat() ? "1.0" : "1.2");
        element.SetAttribute("xmlns", SceneNamespace);
        element.SetAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
        element.SetAttribute("xmlns:xlink", "http://www.w3.org/1999/xlink");
        if (!QRTInternal::LoadedEnvironment::Get().omitsSchemaLocation)
            element.SetAttribute("xsi:schemaLocation", SceneNamespace);
    }
    // The root is attached even when the codec fails, so the caller's element may then hold part
    // of a scene. A failed attachment outranks the codec's answer; otherwise that answer is passed
    // on, with success codes other than S_OK.
    const HRESULT result = codec.Stream(*root, streamer, options);
    return SUCCEEDED(element.AttachChild(root.Get())) ? result : E_FAIL;
}

// --- XAML ------------------------------------------------------------------------------------------------------------

QRTUnicodeString Join(float x, float y, float z)
{
    // The commas can only separate numbers, since the float overload writes a decimal point
    // whatever the locale: 0, 1, 0 gives "0,1,0".
    return QRTVizXMLFormatString(x) + "," + QRTVizXMLFormatString(y) + "," + QRTVizXMLFormatString(z);
}

// The camera stands two radii from the centre along negative x, and the two planes just touch the
// sphere. With centre 0,0,0 and radius 10 it stands at -20,0,0; the sphere reaches from depth 10
// to depth 30, which are the near and far distances.
Element MakeCamera(const QRT3DBoundingSphere& sphere)
{
    const QRTMathPointf center = sphere.GetCenter();
    const float radius = sphere.GetRadius();
    Element camera = Make("PerspectiveCamera");
    camera->SetAttribute("LookAtPoint", Join(center.x, center.y, center.z));
    camera->SetAttribute("Position", Join(center.x - 2 * radius, center.y, center.z));
    camera->SetAttribute("Up", Join(0, 1, 0));
    camera->SetAttribute("FarPlaneDistance", QRTVizXMLFormatString(3 * radius));
    camera->SetAttribute("NearPlaneDistance", QRTVizXMLFormatString(radius));
    camera->SetAttribute("FieldOfView", "45");
    return camera;
}

HRESULT WriteForXAML(QRTRep& rep, QRTProtocolXMLStream& codec, QRTVizXMLStreamer& streamer,
                     QRTLightXmlElementItf& element, const Options& options)
{
    // The cast to QRT3DRep below relies on this test.
    if (!rep.IsA3DRep())
        return E_FAIL;
    const Element representation = Make("XAMLRepresentation"), viewport = Make("Viewport3D"),
                  cameras = Make("Viewport3D.Camera"), models = Make("Viewport3D.Models"), group = Make("Model3DGroup"),
                  children = Make("Model3DGroup.Children"), light = Make("DirectionalLight");
    viewport->SetAttribute("xmlns", "http://schemas.microsoft.com/winfx/2006/xaml/presentation");
    viewport->SetAttribute("xmlns:x", "http://schemas.microsoft.com/winfx/2006/xaml");
    viewport->SetAttribute("ClipToBounds", "true");
    light->SetAttribute("Color", "#FFFFFF");
    light->SetAttribute("Direction", "-3,-4,-5");
    // The camera is placed by the bounding sphere, so an outdated one has to be computed first.
    if (rep.IsInvalid())
        rep.ComputeBoundingElement(1);
    const Element camera = MakeCamera(static_cast<QRT3DRep&>(rep).GetBoundingElement());
    // The light goes in before the codec runs, which then streams the rep into the same element.
    if (FAILED(cameras->AttachChild(camera.Get())) || FAILED(children->AttachChild(light.Get())))
        return E_FAIL;
    const HRESULT result = codec.Stream(*children, streamer, options);
    if (FAILED(result))
        return result;
    // Pairs run from the inside out, with the camera before the models. The caller's element comes
    // last, so it stays untouched if the codec or an earlier attachment fails.
    const struct
    {
        QRTLightXmlElementItf& parent;
        const Element& child;
    } frame[] = {{*group, children},          {*models, group},         {*viewport, cameras}, {*viewport, models},
                 {*representation, viewport}, {element, representation}};
    for (const auto& [parent, child] : frame)
        if (FAILED(parent.AttachChild(child.Get())))
            return E_FAIL;
    return result;
}

} // namespace

// --- Scenes ----------------------------------------------------------------------------------------------------------

HRESULT QRTWriteXML(QRTRep* rep, QRTLightXmlElementItf* element, const Options& options)
{
    if (!rep || !element)
        return E_INVALIDARG;
    return Answer([&] {
        const auto streamer = MakeStreamer(options);
        const auto codec = streamer ? GetCodec(static_cast<QRTBaseUnknown*>(rep)) : nullptr;
        if (!codec)
            return E_FAIL;
        // Each format other than QRTVizXMLForK is written as XAML.
        return options.GetStreamingFormat() == QRTVizXMLForK ? WriteForK(*codec, *streamer, *element, options)
                                                             : WriteForXAML(*rep, *codec, *streamer, *element, options);
    });
}

HRESULT QRTWriteXML(QRTRep* rep, const char* path, const Options& options)
{
    // Having no name, this element gets the full "XMLRepresentation" frame even in the old format,
    // never "AssociatedXML".
    const auto element = Element::Take(QRTLightXmlElementItf::Create());
    const HRESULT result = QRTWriteXML(rep, element.Get(), options);
    if (FAILED(result))
        return result;
    // The frame of XAML hangs below an element without a name.
    const auto root = options.GetStreamingFormat() == QRTVizXMLForK ? element : Element::Take(element->GetFirstChild());
    return Answer([&] { return SUCCEEDED(QRTLightXmlPrint(root.Get(), path)) ? result : E_FAIL; });
}

HRESULT QRTReadXML(const QRTLightXmlElementItf* element, const Options& options, QRTRep*& rep)
{
    // Cleared before the checks, so that early returns don't leave the caller with an old pointer.
    rep = nullptr;
    if (!element)
        return E_INVALIDARG;
    // No rep is made from XAML. S_OK tells only that the child is there, and `rep` stays null, so
    // callers have to test the pointer as well as the status.
    if (options.GetStreamingFormat() != QRTVizXMLForK)
        return GetChild(*element, "AssociatedXAML") ? S_OK : E_FAIL;
    QRTUnicodeString name, type;
    element->GetName(name);
    const Element root = GetChild(*element, name == "XMLRepresentation" ? "Root" : "AssociatedXML");
    if (!root)
        return E_FAIL;
    root->GetAttribute("xsi:type", type);
    const QRTString className = QRTVizXMLConvertFromXSIType(type);
    // A type that isn't in the table is no error: the answer is S_OK with a null rep.
    if (className.IsEmpty())
        return S_OK;
    return Answer([&] {
        const auto streamer = MakeStreamer(options);
        const auto codec = streamer ? GetCodec(className.ConvertToChar()) : nullptr;
        return codec ? codec->UnStream(*root, *streamer, options, rep) : E_FAIL;
    });
}

HRESULT QRTReadXML(const char* path, const Options& options, QRTRep*& rep)
{
    rep = nullptr;
    QRTLightXmlElementItf* root = nullptr;
    // Failures of the parser all become E_FAIL, except the end of memory, which callers can still
    // tell apart. A null path never reaches the parser.
    if (const HRESULT parsed = path ? Answer([&] { return QRTLightXmlParse(path, root); }) : E_FAIL; FAILED(parsed))
        return parsed == E_OUTOFMEMORY ? parsed : E_FAIL;
    return QRTReadXML(Element::Take(root).Get(), options, rep);
}

// --- Lights ----------------------------------------------------------------------------------------------------------

HRESULT QRTWriteXMLLight(QRT3DLightSourceRep* light, QRTLightXmlElementItf* element, const Options& options)
{
    if (!light || !element)
        return E_INVALIDARG;
    const auto streamer = MakeStreamer(options);
    const auto codec = streamer ? GetCodec(static_cast<QRTBaseUnknown*>(light)) : nullptr;
    if (!codec)
        return E_FAIL;
    // Unlike a scene, a light gets no root of its own: the codec writes straight into the given
    // element, and QRTReadXMLLight hands that same element to the codec. Without a streamer or
    // codec the answer is E_FAIL for XAML too, before E_NOTIMPL is reached.
    return options.GetStreamingFormat() == QRTVizXMLForK ? codec->Stream(*element, *streamer, options) : E_NOTIMPL;
}

HRESULT QRTWriteXMLLight(QRTVizViewer* viewer, QRTLightXmlElementItf* element, const Options& options)
{
    if (!viewer || !element)
        return E_INVALIDARG;
    const QRT3DLightSourceRep* lights[2] = {};
    viewer->GetLightSourceReps(lights[0], lights[1]);
    // Stays so if the viewer has neither light. Otherwise the function answers what the last light
    // gave.
    HRESULT result = E_FAIL;
    for (const QRT3DLightSourceRep* const light : lights) {
        if (!light)
            continue;
        const Element child = Make("Light");
        result = QRTWriteXMLLight(const_cast<QRT3DLightSourceRep*>(light), child.Get(), options);
        // Only a light written with exactly S_OK is attached; with other codes its element is
        // dropped. If attaching fails, the loop ends at once, and a light attached before stays.
        if (result == S_OK && FAILED(element->AttachChild(child.Get())))
            return E_FAIL;
    }
    return result;
}

HRESULT QRTReadXMLLight(const QRTLightXmlElementItf* element, const Options& options, QRT3DLightSourceRep*& light)
{
    light = nullptr;
    if (!element)
        return E_INVALIDARG;
    if (options.GetStreamingFormat() != QRTVizXMLForK)
        return GetChild(*element, "AssociatedXAML") ? S_OK : E_FAIL;
    QRTUnicodeString type;
    element->GetAttribute("xsi:type", type);
    // Another type gets no streamer, hence no codec, and ends in E_FAIL. The cast of the read rep
    // below depends on this, as it isn't checked there.
    const auto streamer = type == LightType ? MakeStreamer(options) : nullptr;
    const auto codec = streamer ? GetCodec("QRT3DLightSourceRep") : nullptr;
    if (!codec)
        return E_FAIL;
    QRTRep* read = nullptr;
    const HRESULT result = codec->UnStream(*element, *streamer, options, read);
    light = static_cast<QRT3DLightSourceRep*>(read);
    return result;
}

// --- Elements and their values ---------------------------------------------------------------------------------------

QRTUnicodeString QRTVizXMLConvertToXSIType(const QRTString& className)
{
    for (const auto& known : xsiTypes)
        if (std::string_view(known.className) == className.ConvertToChar())
            return known.type;
    return {};
}

QRTString QRTVizXMLConvertFromXSIType(const QRTUnicodeString& type)
{
    for (const auto& known : xsiTypes)
        if (type == known.type)
            return known.className;
    return {};
}

QRTUnicodeString QRTVizXMLFormatString(int value)
{
    return QRTUnicodeString::BuildFromNum(value);
}

QRTUnicodeString QRTVizXMLFormatString(unsigned value)
{
    return QRTUnicodeString::BuildFromNum(value, "%d");
}

QRTUnicodeString QRTVizXMLFormatString(float value)
{
    char text[32] = {}; // the shortest that reads back as the same number
    // std::to_chars writes no final zero. The array is filled with zeros and its last byte is kept
    // out of reach, so the text always ends. 0.1f gives "0.1", not "0.100000001".
    std::to_chars(text, std::end(text) - 1, value);
    return text;
}

namespace {

template <class Number>
void Parse(const QRTUnicodeString& text, Number& value)
{
    // Has to be a named variable: the characters passed on the next line must live until the
    // number is read.
    const QRTString bytes = text.ConvertToString();
    QRTInternal::ReadNumber(bytes.ConvertToChar(), value);
}

} // namespace

void QRTVizXMLFormatValue(const QRTUnicodeString& text, int& value)
{
    Parse(text, value);
}

void QRTVizXMLFormatValue(const QRTUnicodeString& text, unsigned& value)
{
    Parse(text, value);
}

void QRTVizXMLFormatValue(const QRTUnicodeString& text, float& value)
{
    // Read as a double, then rounded to float. It has no start value, so ReadNumber must set it
    // even where the text is no number.
    double number;
    Parse(text, number);
    value = static_cast<float>(number);
}

HRESULT QRTVizXMLGetChild(const QRTLightXmlElementItf* element, const QRTUnicodeString& name,
                          QRTLightXmlElementItf*& child)
{
    child = nullptr;
    if (!element)
        return E_FAIL;
    // Looks at direct children only, in document order. The next sibling is fetched while `at`
    // still holds the current one, which is released only afterwards.
    for (auto at = Element::Take(element->GetFirstChild()); at; at = Element::Take(at->GetNextSibling())) {
        QRTUnicodeString found;
        at->GetName(found);
        if (found == name) {
            // Detach gives the reference to the caller; otherwise `at` would release it on return.
            child = at.Detach();
            return S_OK;
        }
    }
    return E_FAIL;
}

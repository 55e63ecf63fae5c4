/*
 * Turns scene graphs into XML and back, with a codec for each class of rep. BagCodec leads the
 * walk: its Write looks up a child's codec by the object, its Read by the class name in xsi:type,
 * and nested bags come back to it that way. WriteMarks and ReadMarks carry the attributes that
 * reps of different classes share. The place and the material in force are kept in the streamer,
 * so what a bag puts there on the way in has to be taken off on the way out.
 */
#include "xmlstream/BodyOfRep.h"
#include "xmlstream/Codec.h"
#include "xmlstream/CylinderForm.h"
#include "xmlstream/SceneText.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "clipping/QRTVisFilter.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRT3DScalePlaneRep.h"
#include "reps3d/QRTGroundRep.h"
#include "system/As.h"
#include "system/Log.h"
#include "tessellation/QRTSurfacicRep.h"

#include <memory>
#include <utility>

// Loading the library offers a codec for each class that stands in XML documents.

namespace QRTInternal {

bool IsForK(const Options& options)
{
    return options.GetStreamingFormat() == QRTVizXMLForK;
}

// BagCodec::Read picks the codec of an element by this attribute. In the other format the call
// does nothing, so callers needn't ask first.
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

namespace {

/// What an element says of its rep beside the look of its parts, where that isn't the usual.
constexpr struct
{
    // The rows are applied in this order on reading. viewMode stands before viewFlag, since
    // setting the mode passes 0 as the flag, and the next row then sets the same mode again with
    // its own flag. In the other order the flag would be lost. A usual value has to be what a new
    // rep reports, as a value equal to it is left out of the element and not set on reading.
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
    {"lends", 0, [](const QRTRep& rep) { return static_cast<int>(rep.GetInheritanceMode()); },
     [](QRTRep& rep, int kinds) { rep.SetInheritanceMode(static_cast<unsigned>(kinds)); }},
    {"filtered", 0, [](const QRTRep& rep) { return rep.IsFiltered(); },
     [](QRTRep& rep, int isSo) { rep.SetFiltered(isSo != 0); }},
};

} // namespace

void WriteMarks(const QRTRep& rep, QRTLightXmlElementItf& element, const Options& options, bool withColor)
{
    if (!IsForK(options))
        return;
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    WriteFlags(look, element);
    // A rep that lends something needs its look in the element even if the colour is the usual
    // one. For others the colour alone decides, and a caller whose faces already tell it passes
    // withColor as false.
    if (rep.GetInheritanceMode() || (withColor && look.GetColor() != QRTColorEntry::Foreground))
        WriteOwnLook(look, element);
    for (const auto& mark : RepMarks)
        if (const int value = mark.get(rep); value != mark.usual)
            element.SetAttribute(mark.name, QRTVizXMLFormatString(value));
}

void ReadMarks(const QRTLightXmlElementItf& element, QRTRep& rep)
{
    // Starts from the look that the rep has and sets it back once, as the two readers each fill in
    // a part of it.
    QRTGraphicAttributeSet look = rep.GetGraphicAttributeSet();
    ReadFlags(element, look);
    ReadOwnLook(element, look);
    rep.SetGraphicAttributeSet(look);
    for (const auto& mark : RepMarks) {
        QRTUnicodeString text;
        int value;
        // A missing mark stands for the usual value, which WriteMarks leaves out, so the rep keeps
        // what it has.
        if (FAILED(element.GetAttribute(mark.name, text)))
            continue;
        QRTVizXMLFormatValue(text, value);
        mark.set(rep, value);
    }
}

} // namespace QRTInternal

using namespace QRTInternal;

namespace {

bool IsSaved(const QRTRep& rep, const Options& options)
{
    // If lights counted as show free, the option for that space would decide on them, whether they
    // are hidden or not.
    const bool isShowFree = rep.GetGraphicAttributeSet().IsShowFree() && !As<QRT3DLightSourceRep>(&rep); // all are
    // The first case that fits decides: a hidden rep that is show free goes by the option for show
    // free space alone.
    return isShowFree                           ? options.SaveShowFreeSpace()
           : rep.IsHidden() || rep.IsFiltered() ? options.SaveNoShowSpace()
                                                : options.SaveShowSpace();
}

template <class Of>
QRTRef<QRTProtocolXMLStream> GetCodec(Of* of)
{
    // Of is an object when writing and the characters of a class name when reading. Both callers
    // check the result for null, which means that the class has no codec.
    return QRTRef<QRTProtocolXMLStream>::Take(
        static_cast<QRTProtocolXMLStream*>(QRTVizBaseCodeExtension::GetExt(QRTProtocolXMLStream::ClassID(), of)));
}

// --- Bags ------------------------------------------------------------------------------------------------------------

/// Their places, looks and materials are handed down to what they hold. Leaves without a codec stand as bodies of what they
/// draw, or as records where bodies can't hold that.
class BagCodec final : public Codec<QRT3DBagRep>
{
    HRESULT Write(QRT3DBagRep& bag, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options) override
    {
        // Comes before the bag's matrix is pushed: the record holds the bag together with its own
        // matrix, which would count twice otherwise.
        if (IsShownByItself(bag) && IsForK(options)) // it is the whole scene
            return WriteRecord(WriteAsText(bag, streamer), element, options);
        SetType(element, "QRT3DBagRep", options);
        streamer.EnterBag();
        // Pushed before the filters are written, as WriteFiltersAsText takes the matrix in force,
        // and that has to include the bag's own.
        if (const QRT4x4Matrix* const matrix = bag.GetMatrix())
            streamer.PushMatrix(*matrix);
        const auto* const filtered = As<QRT3DFilterBagRep>(&bag);
        const bool hasFilters = filtered && HasFilters(*filtered);
        if (hasFilters && IsForK(options)) {
            // Has to come before the children: Read swaps its bag for the one with the filters and
            // destroys the old one, along with what was added to it by then.
            const Element filters = Make("Filters");
            filters->SetText(WriteFiltersAsText(*filtered, streamer));
            element.AttachChild(filters.Get());
        } else if (hasFilters) {
            QRTLog("Scene document", "filters are left out: what they cut or hide is whole there");
        }
        // Both live until the method returns, so the children are written while they stand.
        const LooksInForce looks(streamer, bag);
        const MaterialInForce material(streamer, bag);
        HRESULT result = S_OK;
        for (QRTRep* const child : *bag.GetChildren()) {
            if (!IsSaved(*child, options))
                continue;
            const bool isShownByItself = IsShownByItself(*child) && IsForK(options);
            // A rep that is shown by itself gets neither codec nor body, even if its class has a
            // codec, and goes straight to a record.
            const auto codec = isShownByItself ? nullptr : GetCodec(static_cast<QRTBaseUnknown*>(child));
            bool isWhole = !isShownByItself;
            // MakeBodyOf tells through isWhole whether the body holds what the child shows. If
            // not, the format for K takes a record instead, and the other format makes do with the
            // body.
            const OwnRep<QRTSurfacicRep> body(codec || isShownByItself ? nullptr : MakeBodyOf(*child, isWhole));
            const bool isRecord = IsForK(options) && !isWhole;
            // Read replaces its bag by the recorded one, so a lone record can stand in this bag's
            // own element. With an element in between, each round of writing and reading would put
            // one more bag around the child. Two children need an element each, and a bag with
            // filters has to stay itself.
            const bool isBag = isRecord && !hasFilters &&
                               bag.GetChildren()->Size() == 1; // the bag that comes with the record is this one
            // In the other format children have no element of their own and write straight into
            // the one of the bag.
            const Element place = IsForK(options) && !isBag ? Make("Rep") : Element(&element);
            if (codec)
                result = codec->Stream(*place, streamer, options);
            else if (isRecord)
                result = WriteRecord(WriteAsText(*child, streamer), *place, options);
            else
                result = body ? WriteDrawn(*child, *body, *place, streamer, options) : S_FALSE;
            // S_FALSE means that nothing was drawn, and the child's empty element is then dropped.
            if (result == S_OK && place.Get() != &element)
                result = element.AttachChild(place.Get());
            // These are written even if the child itself drew nothing, each in an element of its
            // own after the child's.
            for (const QRTUnicodeString& record : streamer.TakeBeside()) {
                const Element beside = Make("Rep");
                WriteRecord(record, *beside, options);
                WriteMarks(*child, *beside, options); // hidden with it, for one
                element.AttachChild(beside.Get());
            }
            // Leaves the loop and not the method, so that the matrix is popped after a failure
            // too.
            if (FAILED(result))
                break;
        }
        if (bag.GetMatrix())
            streamer.PopMatrix();
        return FAILED(result) ? result : S_OK; // that its last child draws nothing doesn't matter
    }

    static bool HasFilters(const QRT3DFilterBagRep& bag)
    {
        // Relies on the kinds having consecutive values from Mode2D to RepViewMode. Filters of a
        // kind outside that range would go unnoticed and be left out of the document.
        for (unsigned kind = QRTVisFilter::Mode2D; kind <= QRTVisFilter::RepViewMode; ++kind)
            if (bag.GetFilterNumber(kind))
                return true;
        return false;
    }

    /// What it holds would look otherwise without it, or it is a light that has no element.
    static bool IsShownByItself(const QRTRep& rep)
    {
        // Directional lights are left to LightCodec; those of other types become records.
        if (const auto* const light = As<QRT3DLightSourceRep>(&rep)) {
            QRTLightSourceType type;
            light->GetType(type);
            return type != QRTDirectionalLight;
        }
        return As<QRT2DTo3DRep>(&rep) || As<QRT3DScalePlaneRep>(&rep) || As<QRT3DMirrorRep>(&rep) ||
               As<QRTGroundRep>(&rep);
    }
    /// By itself, as the faces of a body would.
    static bool ShowsNoOutlines(const QRTRep& rep)
    {
        return As<QRT3DCustomRep>(&rep) || dynamic_cast<const QRT3DCuboidRep*>(&rep);
    }
    /// They look otherwise than the faces and lines that they draw.
    static bool HasCurves(const QRTRep& rep)
    {
        const auto* const custom = As<QRT3DCustomRep>(&rep);
        // A curved pipe counts without a look at its parts. A custom rep counts as soon as one
        // part is none of the four kinds below.
        bool hasCurves = As<QRT3DCurvedPipeRep>(&rep) != nullptr;
        for (int i = 0; custom && i < custom->GetGPSize(); ++i) {
            const QRTGraphicPrimitive* const part = custom->GetGP(i);
            hasCurves |=
                !As<QRT3DFaceGP>(part) && !As<QRT3DEdgeGP>(part) && !As<QRT3DLineGP>(part) && !As<QRT3DMarkerGP>(part);
        }
        return hasCurves;
    }
    // The exact text holds the rep with parts of every type, so it would bring back those that the
    // options leave out. WriteDrawn adds it only if this is true.
    static bool SavesAllTypes(const Options& options)
    {
        constexpr int Types = 6; // faces, edges, lines …
        bool savesAll = true;
        for (int type = 0; type < Types; ++type)
            savesAll &= options.SaveType(static_cast<_QRTVizXMLType>(type)) != 0;
        return savesAll;
    }
    static HRESULT WriteDrawn(QRTRep& child, QRTSurfacicRep& body, QRTLightXmlElementItf& element,
                              SceneXMLStreamer& streamer, const Options& options)
    {
        const bool isExact = IsForK(options) && HasCurves(child) && SavesAllTypes(options);
        // Made before the child's own material comes into force: WriteAsText puts the current one
        // on a bag around the rep, and that has to be what the bags above hand down.
        const QRTUnicodeString exact = isExact ? WriteAsText(child, streamer) : QRTUnicodeString();
        const LooksInForce looks(streamer, child);
        const MaterialInForce material(streamer, child);
        const HRESULT result = WriteBody(body, element, streamer, options);
        // Follows WriteBody because the exact part stores a sum over the parts that the element
        // holds by now.
        if (isExact)
            AddExactPart(exact, element);
        if (IsForK(options) && ShowsNoOutlines(child))
            element.SetAttribute(CustomRep, "1");
        const auto* const cylinder = As<QRT3DCylinderRep>(&child);
        if (cylinder && IsForK(options))
            WriteForm(*cylinder, element, streamer);
        WriteMarks(child, element, options, !cylinder); // whose faces tell it
        // If this is S_FALSE, Write drops the child's element together with the marks on it.
        return result;
    }
    static HRESULT WriteRecord(const QRTUnicodeString& text, QRTLightXmlElementItf& element, const Options& options)
    {
        // Typed as a bag whatever the text holds, because BagCodec::Read is what unpacks records.
        SetType(element, "QRT3DBagRep", options);
        const Element record = Make("Record");
        record->SetText(text);
        return element.AttachChild(record.Get());
    }

    QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) override
    {
        // Each nested bag calls this method again through its codec, so a very deep document would
        // use up the stack. Bags down to level 500 are read; the call for level 501 finds depth at
        // 500 and gives up. Each thread has its own count, so documents read side by side don't
        // add up.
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
                // The recorded rep may be of another class than the bag made above, such as a bag
                // with filters. If nothing comes back, the bag made above stays.
                if (recorded)
                    std::exchange(bag, recorded)->Destroy();
                if (!isWhole)
                    streamer.NoteLoss();
                // False ends the walk: a record stands for the whole content, while after filters
                // the reps that hang below them still follow.
                return !isRecord;
            }
            QRTUnicodeString type;
            child.GetAttribute("xsi:type", type);
            const QRTString className = QRTVizXMLConvertFromXSIType(type);
            const auto codec = className.IsEmpty() ? nullptr : GetCodec(className.ConvertToChar());
            // Stays null if the type is missing, has no codec or can't be read. The loss is noted
            // and the next children are still read.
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
        // A plain bag without a matrix can take the inverse itself. The class has to match
        // exactly: a derived bag, such as one with filters, gets a new bag around it, as does one
        // that has a matrix, so that their own places stay as they are.
        auto* bag = rep.GetMetaObject() == QRT3DBagRep::MetaObject() ? static_cast<QRT3DBagRep*>(&rep) : nullptr;
        if (!bag || bag->GetMatrix()) {
            bag = new QRT3DBagRep;
            bag->AddChild(rep);
        }
        // The inverse cancels the matrix of the bag with filters. If that one moves by 10 along x,
        // a point seen at 12 goes to 2 inside it and shows at 12 again.
        QRT4x4Matrix back;
        filtered->GetMatrix()->GetInvertedMatrix(back);
        bag->SetMatrix(back);
        return *bag;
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
        // A failure gives null, which the bag around it notes as a loss. The cast is there because
        // the streamer's method takes an element that isn't const.
        return SUCCEEDED(streamer.UnStreamLightSource(const_cast<QRTLightXmlElementItf*>(&element), light)) ? light
                                                                                                            : nullptr;
    }
};

template <class Class>
QRTVizBaseCodeExtension* MakeCodec()
{
    return new Class;
}

// The second name is the class that the codec serves. It has to be the one that SetType writes, as
// Read turns xsi:type back into it for the lookup.
const QRTVizBaseCodeExtensionID bags("QRTXMLBagCodec", "QRT3DBagRep", "QRTProtocolXMLStream", MakeCodec<BagCodec>),
    bodies("QRTXMLBodyCodec", "QRTSurfacicRep", "QRTProtocolXMLStream", MakeBodyCodec),
    lights("QRTXMLLightCodec", "QRT3DLightSourceRep", "QRTProtocolXMLStream", MakeCodec<LightCodec>);

} // namespace

/// The caller deletes it. Null: no such format.
extern "C" QRTVizXMLStreamer* CreateXMLStreamer(std::int32_t format)
{
    // Indexed by the format itself, so the order has to follow the values of the two formats, and
    // the check below has to come before the access. Being static, the options outlive this call.
    static const Options options[] = {Options(QRTVizXMLForK), Options(QRTVizXMLForXAML)};
    return format == QRTVizXMLForK || format == QRTVizXMLForXAML ? new SceneXMLStreamer(options[format]) : nullptr;
}

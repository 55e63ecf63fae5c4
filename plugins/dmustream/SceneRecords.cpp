/*
 * Writes a tree of reps as nested records and reads it back. Writer and Reader pass themselves as
 * the fields to the same take functions of the rep classes; what stands around those fields, such
 * as sizes, child kinds and numbers, is coded in each of them and has to change in both together.
 * Materials, bodies and light forms go into sections beside the main stream and are named by
 * number. A large body is stored as a light form and in full, so a scene can be read with the
 * first, while ReadBody fetches the second through the body's entry.
 */
#include "SceneRecords.h"

#include "QRTDmuAccess.h"
#include "Section.h"
#include "files/SceneProtocols.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DLodRep.h"
#include "streams/QRTStreamerClassNames.h"
#include "system/Log.h"
#include "system/QRTError.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace QRTInternal {

namespace {

constexpr unsigned char Form = 1;
constexpr int MostLevels = 1000;                 ///< of reps in each other: every thread can walk them
constexpr std::uint64_t MostParts = 100'000'000; ///< placed, so counted once for each place

/// What children stand as. A definition is no child: it comes before the first places that
/// show it.
enum Dimension : unsigned char { In2D, In3D, LargeBody }; ///< a large body has a light form too
constexpr std::string_view LargeClass = "QRTSurfacicRep";
// One entry is the stream and the position of a large body's record, as Writer::Body writes them:
// 2 * 4 = 8 bytes.
constexpr int EntrySize = 2 * sizeof(std::uint32_t);

// These values stand in the file as bytes, so their order is part of the format. Record is a child
// without a number, NewShared a child with its number and record, KnownShared the number alone,
// Definition a numbered record that isn't shown yet, and Places a run of bags that each place a
// numbered rep.
enum ChildKind : unsigned char { Record, NewShared, KnownShared, Definition, Places };

void Tell(const std::string& text)
{
    QRTLog("Scene file", text.c_str());
}

constexpr unsigned char Refinable = 0; ///< in place of a class: a codec of its own, behind the record's size

// The writer asks with the rep itself, the reader with the class name it found in the file.
// Callers test the result, as a rep without a codec is the ordinary case and gets a record.
template <class ObjectOrName>
QRTRef<QRTProtocolUVRStream> FindRefinableCodec(ObjectOrName* of)
{
    return QRTRef<QRTProtocolUVRStream>::Take(
        static_cast<QRTProtocolUVRStream*>(QRTVizBaseCodeExtension::GetExt(QRTProtocolUVRStream::ClassID(), of)));
}

// Names are compared by content, not by pointer. Null is accepted because the name looked up for a
// code may be missing; the class then counts as unknown.
const RepClass* FindRepClass(const char* name)
{
    if (!name)
        return nullptr;
    const auto& classes = GetRepClasses();
    const auto found =
        std::ranges::find_if(classes, [name](const RepClass& c) { return name == std::string_view(c.name); });
    return found != classes.end() ? &*found : nullptr;
}

// --- Writing -----------------------------------------------------------------------------------------------------------

class Writer final : public RepFields
{
public:
    // Without a setting the usual one applies. Without a container _entries stays null, and
    // WriteRecord then treats no body as large, so bodies go whole into the section of the light
    // forms.
    Writer(QRTStreamer& streamer, const QRTVRXSetting* setting)
        : RepFields(streamer, Write),
          _setting(setting ? *setting : QRTVRXSetting(int{QRTVRXSetting::Usual})),
          _materialRecords(streamer, "Materials"),
          _bodyRecords(streamer, "Bodies"),
          _lightForms(streamer, "Level0"),
          _entries(streamer.GetContainer() ? streamer.CreateStreamer("SurfacicReps") : nullptr)
    {}

    /// Where scenes keep bodies that can be refined, whoever codes these comes first.
    void WriteBelow(QRTRep& rep)
    {
        // A codec that fails leaves the position where it was, so the record simply starts there
        // instead.
        if (!WriteRefinable(rep))
            WriteRecord(rep, true);
    }

    void WriteRecord(QRTRep& rep, bool withCode)
    {
        // Each level is a recursion, here and in the reader, which has the same limit: 1000 levels
        // pass, the next one throws.
        if (++_depth > MostLevels) {
            QRTResourceError error(QRTOutOfMemory);
            error.Setup("QRTVisDmuStream", __LINE__);
            throw error;
        }
        const Shape shape = GetShape(rep);
        QRTStreamer& streamer = GetStreamer();
        if (withCode)
            streamer.WriteUChar(shape.code);
        streamer.WriteUChar(Form);
        LightForm lightForm;
        // The order of the tests matters: the class name has to match before the cast, and
        // MakeLightForm decides last whether the body is large enough to get a light form.
        const bool isLarge = _entries && shape.repClass && shape.repClass->name == LargeClass &&
                             QRTDmuAccess::MakeLightForm(static_cast<QRTSurfacicRep&>(rep), lightForm);
        streamer.WriteUChar(isLarge ? LargeBody : rep.IsA3DRep() ? In3D : In2D);
        // The size isn't known yet, so a 0 holds its place. If the fields begin at 10 and end at
        // 52, the 42 is put there afterwards. The children come behind and aren't in it, which
        // lets a reader skip the fields of an unknown class and still read what is below.
        const int place = static_cast<int>(streamer.GetCurrentPosition());
        streamer.WriteInt(0, 1);
        const unsigned begin = streamer.GetCurrentPosition();
        // The reader takes the parts in this same order: common fields, number of the light form,
        // fields of the class.
        QRTDmuAccess::TakeCommon(*this, rep);
        if (isLarge)
            WriteLightForm(lightForm);
        // Body, called by the class for its geometry, chooses the section by this flag. Other
        // records change it, so it is set right before the call.
        _isLarge = isLarge;
        if (shape.repClass)
            shape.repClass->take(*this, rep);
        else
            WritePieces(rep);
        streamer.WriteIntAt(static_cast<int>(streamer.GetCurrentPosition() - begin), place);
        WriteChildren(rep);
        --_depth;
    }

    void Material(QRTGraphicMaterial*& material) override
    {
        std::uint32_t number = 0;
        bool isNew = false;
        if (material) {
            // The size is taken before the insertion, so the first material gets 1 and the next
            // new one 2; 0 is left for a rep without a material. A material used again is found by
            // its pointer and adds no record.
            const auto [known, isAdded] =
                _materials.try_emplace(material, static_cast<std::uint32_t>(_materials.size() + 1));
            number = known->second;
            isNew = isAdded;
        }
        (*this)(number, isNew);
        if (!isNew)
            return;
        _materialRecords.Write([&](QRTStreamer& stream) {
            if (Wants(QRTVRXSetting::Texture) || !material->GetTextureImage()) {
                material->Stream(stream, 0);
                return;
            }
            // The picture is taken from a copy, as the material belongs to the scene, which goes
            // on using it.
            QRTGraphicMaterial plain(*material);
            plain.SetTextureImage(nullptr);
            plain.Stream(stream, 0);
        });
    }
    void Owned(QRTRep*& rep) override { WriteBelow(*rep); }
    void Body(QRTSurfacicRep& body) override
    {
        const auto write = [&](QRTStreamer& stream) {
            PrimitiveFields fields(stream, Write);
            QRTDmuAccess::TakeBody(fields, body, Wants(QRTVRXSetting::Edges), !Wants(QRTVRXSetting::NoIsopars));
        };
        // Other bodies share the section of the light forms, so they have to share its counter
        // too, or their numbers would no longer match the order of the records.
        std::uint32_t number = _isLarge ? ++_bodyCount : ++_lightFormCount;
        (*this)(number);
        if (!_isLarge) {
            _lightForms.Write(write);
            return;
        }
        // Entries are appended in the order of the body numbers, so that of body n starts at 8 *
        // (n - 1): bytes 16 to 23 for body 3. A reader finds an entry by this sum alone.
        const Section::Place place = _bodyRecords.Write(write);
        for (const std::uint32_t value : {place.stream, place.position})
            _entries->WriteULong(value);
    }
    bool Wants(QRTVRXSetting::Flag flag) const override { return _setting.Has(flag); }

private:
    /// In which class a rep stands in the file.
    struct Shape
    {
        unsigned char code = QRTStreamerClassNames::NoCode;
        const RepClass* repClass = nullptr; ///< null: a custom rep of its pieces
        bool isSurrounding = false;
    };

    /// The nearest class that has a record.
    const Shape& GetShape(QRTRep& rep)
    {
        // Answers are kept for each class, except for surroundings: whether such a rep has pieces
        // differs from one to the next, so it is examined each time.
        const auto [known, isNew] = _shapes.try_emplace(rep.GetMetaObject());
        Shape& shape = known->second;
        if (!isNew && !shape.isSurrounding)
            return shape;
        // Goes up the base classes, so a rep of a derived class without a record of its own is
        // written as its nearest base that has one, with the fields of that base.
        for (const QRTMetaClass* kind = rep.GetMetaObject(); kind && !shape.repClass; kind = kind->GetBase())
            shape.repClass = FindRepClass(kind->GetName());
        if (shape.repClass) {
            shape.code = GetCode(shape.repClass->name);
            return shape;
        }
        static const Shape pieces3D = {GetCode("QRT3DCustomRep")}, pieces2D = {GetCode("QRT2DCustomRep")};
        shape.isSurrounding = true; // the class doesn't tell: others of it may have pieces
        if (!QRTDmuAccess::GetPieces(rep).empty())
            return rep.IsA3DRep() ? pieces3D : pieces2D;
        return shape;
    }
    static unsigned char GetCode(const char* name)
    {
        return static_cast<unsigned char>(QRTStreamer::_classNames->GetCode(name));
    }

    bool IsWritten(QRTRep& rep)
    {
        const Shape& shape = GetShape(rep);
        if (shape.isSurrounding) {
            // The exchange makes this a single message for each writer, naming the first rep left
            // out.
            if (!std::exchange(_hasLeftOut, true))
                Tell(std::string("surroundings are left out: ") + rep.IsA());
            return false;
        }
        if (rep.IsHidden() && !Wants(QRTVRXSetting::ShowAndNoShow))
            return false;
        if (rep.GetGraphicAttributeSet().IsShowFree() && !Wants(QRTVRXSetting::ShowFreeMode))
            return false;
        // A rep without a record class is written by its pieces and so falls under the rule for
        // custom reps; the test for 3D keeps the 2D ones out of it.
        const std::string_view name = shape.repClass ? shape.repClass->name : "QRT3DCustomRep";
        if (name == "QRT3DCustomRep" && rep.IsA3DRep() && Wants(QRTVRXSetting::No3DCustomRep))
            return false;
        if (name == "QRT3DLodRep" && Wants(QRTVRXSetting::NoLods))
            return false;
        // Without the flag for its dimension a rep passes here; with it, only one that HasWires
        // accepts is written.
        return !Wants(rep.IsA3DRep() ? QRTVRXSetting::Lineic : QRTVRXSetting::Lineic2D) || HasWires(rep, name);
    }
    bool HasWires(QRTRep& rep, std::string_view name) const
    {
        constexpr int NoWires = 1;
        if (name == "QRT3DAxisRep" || name == "QRT3DAxisSystemRep")
            return Wants(QRTVRXSetting::Axis);
        GetStreamer().PreProcessVRX(&rep);
        return GetStreamer().RepToSave(&rep) != NoWires;
    }

    void WriteLightForm(LightForm& form)
    {
        // Kinds that are edges go before the form is written, so that it agrees with the full
        // body, which Body writes without edges under the same setting.
        if (!Wants(QRTVRXSetting::Edges))
            std::erase_if(form.kinds, [](const DrawnBody::Kind& kind) { return kind.isEdge; });
        // Counted together with the bodies that aren't large, because both lie in this section.
        std::uint32_t number = ++_lightFormCount;
        (*this)(number);
        _lightForms.Write([&](QRTStreamer& stream) {
            Fields fields(stream, Write);
            QRTDmuAccess::TakeLightForm(fields, form);
        });
    }

    void WritePieces(QRTRep& rep)
    {
        const std::vector<QRTDmuAccess::Piece> pieces = QRTDmuAccess::GetPieces(rep);
        Count(pieces.size());
        for (const QRTDmuAccess::Piece& piece : pieces) {
            // Copies, as the fields also serve for reading and take what they could change.
            QRTGraphicPrimitive* primitive = piece.primitive.Get();
            QRTGraphicAttributeSet look = piece.look;
            Any(primitive);
            (*this)(look);
        }
    }

    void WriteChildren(QRTRep& rep)
    {
        const ::list<QRTRep>* const all = rep.GetChildren();
        // What the setting leaves out is dropped first, because the count stands before the
        // children and has to be exact.
        std::vector<QRTRep*> children;
        if (all)
            for (QRTRep* const child : *all)
                if (IsWritten(*child))
                    children.push_back(child);
        Count(children.size());
        for (std::size_t i = 0; i < children.size(); ++i) {
            std::vector<QRT3DBagRep*> places;
            // Only neighbours form a run, which keeps the order of the children. Of A, P1, P2, P3,
            // B the run starts at 1 and has 3 places; i becomes 3 and the loop goes on with B at
            // 4.
            for (std::size_t next = i; next < children.size() && GetPlacedShape(*children[next]); ++next)
                places.push_back(static_cast<QRT3DBagRep*>(children[next]));
            if (places.empty()) {
                WriteChild(*children[i]);
                continue;
            }
            WritePlaces(places);
            i += places.size() - 1;
        }
    }

    void WriteChild(QRTRep& child)
    {
        // A number is needed only where a second parent may name the rep again. If that other
        // parent isn't written, nothing is lost but the number.
        if (child.GetNbParents() < 2) {
            WriteKind(Record);
            WriteBelow(child);
        } else if (!WriteShared(child, NewShared)) {
            WriteKind(KnownShared);
            (*this)(_shared[&child]);
        }
    }
    /// False: it is written already.
    bool WriteShared(QRTRep& rep, ChildKind kind)
    {
        // Numbers start at 0 here, since the kind and not the number tells what follows. The rep
        // is entered before what is below it is written, so shared reps inside rep 0 get 1 and up.
        std::uint32_t number = static_cast<std::uint32_t>(_shared.size());
        if (!_shared.try_emplace(&rep, number).second)
            return false;
        WriteKind(kind);
        (*this)(number);
        WriteBelow(rep);
        return true;
    }
    bool WriteRefinable(QRTRep& rep)
    {
        QRTStreamer& streamer = GetStreamer();
        QRTVizUVRStreamOptions* const options = streamer.GetUVR();
        const auto codec = options ? FindRefinableCodec(static_cast<QRTBaseUnknown*>(&rep)) : nullptr;
        if (!codec)
            return false;
        const unsigned start = streamer.GetCurrentPosition();
        streamer.WriteUChar(Refinable);
        const int place = static_cast<int>(streamer.GetCurrentPosition());
        streamer.WriteInt(0, 1);
        const unsigned begin = streamer.GetCurrentPosition();
        // The data has to begin with a class name, since that is what the reader takes first to
        // find the codec. Nothing is written for children: what is below the rep is the codec's
        // business.
        if (FAILED(codec->Stream(streamer, *options, 1))) {
            // Back to before the code, so that the caller can write a record in the same spot.
            streamer.SetCurrentPosition(start);
            return false;
        }
        streamer.WriteIntAt(static_cast<int>(streamer.GetCurrentPosition() - begin), place);
        return true;
    }

    /// Of a bag that only places one rep, which others place too. Null: it does more.
    QRTRep* GetPlacedShape(QRTRep& rep)
    {
        // The class has to be exactly that of a bag, as a derived one may hold more than a place.
        // A bag with several parents needs a number of its own, which a run of places can't give
        // it.
        if (rep.GetMetaObject() != QRT3DBagRep::MetaObject() || rep.GetNbParents() > 1)
            return nullptr;
        const ::list<QRTRep>& content = *rep.GetChildren();
        QRTRep* const shape = content.Size() == 1 ? content[0] : nullptr;
        // A shape with a single parent gains nothing from a definition, and one that the setting
        // leaves out mustn't come in by this way.
        const bool isPlaced = shape && shape->GetNbParents() > 1 && IsWritten(*shape) &&
                              QRTDmuAccess::IsPlace(static_cast<QRT3DBagRep&>(rep));
        return isPlaced ? shape : nullptr;
    }
    void WritePlaces(std::vector<QRT3DBagRep*>& places)
    {
        std::vector<std::uint32_t> shapes;
        for (QRT3DBagRep* const place : places) {
            QRTRep& shape = *(*place->GetChildren())[0];
            // Definitions go first, because the reader looks up the shapes while it takes the
            // places. A shape that is already written adds nothing here but has its number in
            // _shared: three places of one new shape make one definition and one run with its
            // number three times.
            WriteShared(shape, Definition);
            shapes.push_back(_shared[&shape]);
        }
        WriteKind(Places);
        QRTDmuAccess::TakePlaces(*this, places);
        Array(shapes.data(), shapes.size());
    }
    void WriteKind(ChildKind kind) { GetStreamer().WriteUChar(kind); }

    const QRTVRXSetting _setting;
    Section _materialRecords, _bodyRecords, _lightForms;
    QRTStreamer* const _entries; ///< null: there are no streams beside this one
    std::unordered_map<const QRTMetaClass*, Shape> _shapes;
    std::unordered_map<const QRTGraphicMaterial*, std::uint32_t> _materials;
    std::unordered_map<const QRTRep*, std::uint32_t> _shared;
    // Raised before use, so the first record of a section is number 1.
    std::uint32_t _bodyCount = 0, _lightFormCount = 0;
    int _depth = 0;
    bool _isLarge = false; // the body whose geometry comes next
    bool _hasLeftOut = false;
};

// --- Reading -----------------------------------------------------------------------------------------------------------

class Reader final : public RepFields
{
public:
    explicit Reader(QRTStreamer& streamer)
        : RepFields(streamer, Read),
          _materialRecords(streamer, "Materials"),
          _bodyRecords(streamer, "Bodies"),
          _lightForms(streamer, "Level0")
    {}
    ~Reader() override
    {
        for (const auto& [number, shared] : _shared)
            if (shared.rep && !shared.rep->GetNbParents())
                shared.rep->Destroy();
        // Gives back the reference that Material added when it read the record.
        for (const auto& [number, material] : _materials) {
            material->SubReference();
            QRTGraphicMaterial::Destroy(material);
        }
        if (_damagedBodies)
            Tell(std::to_string(_damagedBodies) + " bodies can't be read");
    }

    /// A rep of an unknown class comes back as a bag. Null: damaged.
    QRTRep* ReadRecord(const RepClass* repClass, std::uint64_t& parts)
    {
        QRTStreamer& streamer = GetStreamer();
        unsigned char form = 0, dimension = In2D;
        int size = -1;
        (*this)(form, dimension);
        streamer.ReadInt(size);
        // The size is checked before it is used, so end can't lie before the present position or
        // behind the bytes that are there.
        if (++_depth > MostLevels || size < 0 || !streamer.HasBytes(size)) {
            streamer.SetCorrupted();
            return nullptr;
        }
        const unsigned end = streamer.GetCurrentPosition() + static_cast<unsigned>(size);
        const bool is3D = dimension != In2D, isLarge = dimension == LargeBody;
        const bool isLight = isLarge && streamer.LightSceneGraph() && form == Form;
        // A large body becomes a proxy if light scenes are asked for, otherwise its class makes
        // the rep. Another form or an unknown class leaves null, for which a bag comes in below.
        QRTRep* rep = isLight ? new QRTVizSurfacicRepProxy : form == Form&& repClass ? repClass->make() : nullptr;
        // A rep of the wrong dimension would break the casts that rely on it, so it counts as
        // damage.
        if (rep && (rep->IsA3DRep() != 0) != is3D) {
            rep->Destroy();
            streamer.SetCorrupted();
            return nullptr;
        }
        // Noted before the bag takes the empty place, since the bag can't read the fields of the
        // class it stands for.
        const bool isKnown = rep;
        if (!isKnown)
            rep = is3D ? static_cast<QRTRep*>(new QRT3DBagRep) : new QRT2DBagRep;
        if (form == Form)
            QRTDmuAccess::TakeCommon(*this, *rep);
        std::uint32_t lightForm = 0;
        if (isLarge)
            (*this)(lightForm);
        _isLarge = isLarge;
        if (isLight)
            ReadLightForm(static_cast<QRTVizSurfacicRepProxy&>(*rep), lightForm);
        else if (isKnown)
            repClass->take(*this, *rep);
        // A class that is known must use up its fields to the byte; for a proxy that means the
        // body number is all the class adds. A bag stops early and the jump below goes over the
        // rest.
        if (streamer.GetCurrentPosition() > end || (isKnown && streamer.GetCurrentPosition() != end))
            streamer.SetCorrupted();
        streamer.SetCurrentPosition(end);
        // The rep itself; ReadChildren adds what is below it.
        parts = 1;
        ReadChildren(*rep, parts);
        --_depth;
        return rep;
    }

    void Material(QRTGraphicMaterial*& material) override
    {
        std::uint32_t number = 0;
        bool isNew = false;
        (*this)(number, isNew);
        material = nullptr;
        if (isNew)
            _materialRecords.Read(number, [&](QRTStreamer& stream) {
                // Entered in the map before its data is read, so the destructor gives it back even
                // if the data is damaged. A repeated number keeps the first material. Number 0,
                // written for none, isn't found below and gives null.
                auto& read = _materials[number];
                if (read)
                    return;
                read = new QRTGraphicMaterial;
                read->AddReference();
                read->UnStream(stream);
            });
        if (const auto known = _materials.find(number); known != _materials.end())
            material = known->second;
    }
    void Owned(QRTRep*& rep) override
    {
        std::uint64_t parts = 0;
        rep = ReadWithCode(parts);
    }
    void Body(QRTSurfacicRep& body) override
    {
        std::uint32_t number = 0;
        (*this)(number);
        (_isLarge ? _bodyRecords : _lightForms).Read(number, [&](QRTStreamer& stream) {
            PrimitiveFields fields(stream, Read);
            QRTDmuAccess::TakeBody(fields, body);
            // The rep stays in the scene with what could be read of its body.
            _damagedBodies += stream.IsCorrupted();
        });
    }
    bool Wants(QRTVRXSetting::Flag) const override { return true; }

private:
    struct Shared
    {
        QRTRep* rep = nullptr;
        std::uint64_t parts = 0;
        bool hasNumber = false; ///< others may name it
    };

    void ReadLightForm(QRTVizSurfacicRepProxy& rep, std::uint32_t number)
    {
        std::uint32_t body = 0;
        (*this)(body);
        // Turns the number, which starts at 1, into the position of the entry: body 1 is at 0,
        // body 2 at 8.
        rep.SetRepPosInStreamer(static_cast<int>(EntrySize * (body - 1)));
        _lightForms.Read(number, [&](QRTStreamer& stream) {
            LightForm form;
            Fields fields(stream, Read);
            QRTDmuAccess::TakeLightForm(fields, form);
            // A damaged form isn't shown. The sag is then as coarse as the whole body, so that any
            // request for detail asks for more than the proxy has.
            if (stream.IsCorrupted())
                rep.SetSag(rep.GetBoundingElement().GetRadius()); // anything is finer
            else
                QRTDmuAccess::Show(rep, form);
            rep.SetLoader(GetStreamer().GetBodyLoader());
        });
    }

    QRTRep* ReadWithCode(std::uint64_t& parts)
    {
        unsigned char code = 0;
        (*this)(code);
        if (GetStreamer().IsCorrupted())
            return nullptr;
        return code == Refinable ? ReadRefinable(parts) : ReadRecord(GetClass(code), parts);
    }
    QRTRep* ReadRefinable(std::uint64_t& parts)
    {
        QRTStreamer& streamer = GetStreamer();
        int size = -1;
        streamer.ReadInt(size);
        if (size < 0 || !streamer.HasBytes(size)) {
            streamer.SetCorrupted();
            return nullptr;
        }
        // Reading goes on at end whatever happens, so without a codec only this rep is missing: it
        // comes back null and AddChild passes over it.
        const unsigned end = streamer.GetCurrentPosition() + static_cast<unsigned>(size);
        char* name = nullptr;
        streamer.ReadClassName(name);
        // Takes over the name that the streamer allocated, so that each way out frees it; the raw
        // pointer is still good for the search.
        const std::unique_ptr<char[]> className(name);
        const auto codec = className && streamer.GetUVR() ? FindRefinableCodec(const_cast<const char*>(name)) : nullptr;
        QRTRep* rep = nullptr;
        if (codec)
            codec->UnStream(streamer, *streamer.GetUVR(), rep);
        if (streamer.GetCurrentPosition() > end)
            streamer.SetCorrupted();
        streamer.SetCurrentPosition(end);
        parts = 1;
        return rep;
    }
    const RepClass* GetClass(unsigned char code)
    {
        // Marked before the search, so that an unknown code is searched for and reported only
        // once.
        if (!_isClassKnown[code]) {
            _isClassKnown[code] = true;
            _classes[code] = FindRepClass(QRTStreamer::_classNames->GetName(code));
            if (!_classes[code])
                Tell("class " + std::to_string(code) + " isn't known: its reps are read as bags");
        }
        return _classes[code];
    }

    void ReadChildren(QRTRep& rep, std::uint64_t& parts)
    {
        // Children are counted, not entries: a run of 4 places takes 4 off, a definition none.
        // Corruption ends the loop, as the count itself may be wrong then.
        for (std::size_t left = Count(0); left > 0 && !GetStreamer().IsCorrupted();) {
            unsigned char kind = Record;
            (*this)(kind);
            if (kind == Definition)
                ReadShared(kind);
            else if (kind == Places)
                left -= ReadPlaces(rep, parts, left);
            else {
                AddChild(rep, parts, kind == Record ? ReadUnshared() : ReadShared(kind));
                --left;
            }
        }
    }

    void AddChild(QRTRep& rep, std::uint64_t& parts, const Shared& child)
    {
        // A shared subtree counts again at each use, which bounds what a small file can unfold
        // into: a rep of 1,000 parts shown 100,001 times goes beyond 100,000,000.
        parts += child.parts;
        if (parts > MostParts)
            GetStreamer().SetCorrupted();
        if (!child.rep || SUCCEEDED(rep.AddChild(*child.rep)))
            return;
        GetStreamer().SetCorrupted();
        // A numbered rep is still held in _shared and mustn't end here; one without a number has
        // nobody else.
        if (!child.hasNumber)
            child.rep->Destroy();
    }
    Shared ReadUnshared()
    {
        Shared child;
        child.rep = ReadWithCode(child.parts);
        return child;
    }
    Shared ReadShared(unsigned char kind)
    {
        std::uint32_t number = 0;
        (*this)(number);
        if (kind == KnownShared)
            return FindShared(number);
        // Entered only when it is complete, so a record below that names this number finds nothing
        // and the reps can't form a cycle.
        Shared shared = ReadUnshared();
        shared.hasNumber = true;
        if (!shared.rep || _shared.try_emplace(number, shared).second)
            return shared;
        // The number is taken already. The first rep under it stays, as others may show it, and
        // the second has no holder.
        shared.rep->Destroy();
        GetStreamer().SetCorrupted();
        return {};
    }
    Shared FindShared(std::uint32_t number) const
    {
        // An unknown number gives an empty answer without a rep, which AddChild ignores and
        // ReadPlaces treats as damage.
        const auto known = _shared.find(number);
        return known == _shared.end() ? Shared() : known->second;
    }

    std::size_t ReadPlaces(QRTRep& rep, std::uint64_t& parts, std::size_t most)
    {
        std::vector<QRT3DBagRep*> places;
        QRTDmuAccess::TakePlaces(*this, places);
        std::vector<std::uint32_t> shapes(places.size());
        Array(shapes.data(), shapes.size());
        // Goes on to the last place even after damage, because AddChild gives each one its end: it
        // hangs below rep or is destroyed.
        for (std::size_t i = 0; i < places.size(); ++i) {
            const Shared shape = FindShared(shapes[i]);
            if (shape.rep && shape.rep->IsA3DRep())
                QRTDmuAccess::Fill(*places[i], static_cast<QRT3DRep&>(*shape.rep));
            else
                GetStreamer().SetCorrupted();
            // One part for the bag and the rest for the shape it shows.
            AddChild(rep, parts, {places[i], 1 + shape.parts});
        }
        // An empty run would leave the caller's count as it was, and a longer one than is left
        // would wrap it; the min below keeps the subtraction in range.
        if (places.empty() || places.size() > most)
            GetStreamer().SetCorrupted();
        return std::min(places.size(), most);
    }

    Section _materialRecords, _bodyRecords, _lightForms;
    std::unordered_map<std::uint32_t, QRTGraphicMaterial*> _materials;
    std::unordered_map<std::uint32_t, Shared> _shared;
    const RepClass* _classes[256] = {};
    bool _isClassKnown[256] = {};
    int _depth = 0, _damagedBodies = 0;
    bool _isLarge = false; // the body whose geometry comes next
};

} // namespace

void WriteScene(QRTStreamer& streamer, const QRTVRXSetting* setting, QRTRep& rep, bool withCode)
{
    // Without the code the record doesn't tell its class, so the caller has to keep the name and
    // give it to ReadScene.
    Writer(streamer, setting).WriteRecord(rep, withCode);
}

QRTRep* ReadScene(QRTStreamer& streamer, const char* className)
{
    std::uint64_t parts = 0;
    // The reader lives until this statement ends, so its destructor runs when the scene is already
    // built and its shown reps have their parents.
    return Reader(streamer).ReadRecord(FindRepClass(className), parts);
}

QRTRep* ReadBody(QRTStreamer& entries, const QRTVizSurfacicRepProxy& lightForm)
{
    // The streamer has to stand at the entry of the body, the position that ReadLightForm gave to
    // the proxy.
    Section::Place place;
    entries.ReadULong(place.stream);
    entries.ReadULong(place.position);
    if (entries.IsCorrupted())
        return nullptr;
    Section bodies(entries, "Bodies");
    bodies.GoTo(place);
    auto* body = QRTSurfacicRep::CreateRep();
    bool isWhole = false;
    // After GoTo the numbering starts at that place, so the wanted record is number 1, whatever
    // number the body has in the scene.
    bodies.Read(1, [&](QRTStreamer& stream) {
        PrimitiveFields fields(stream, Fields::Read);
        QRTDmuAccess::TakeBody(fields, *body);
        isWhole = !stream.IsCorrupted();
    });
    // If the record isn't reached or is damaged the flag is still false, and the body made in
    // advance is destroyed instead of returned.
    if (isWhole) {
        QRTDmuAccess::TakeOver(*body, lightForm);
        return body;
    }
    body->Destroy();
    return nullptr;
}

} // namespace QRTInternal

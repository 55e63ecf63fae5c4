/*
 * Rebuilds a tree of reps from a stream of nested records and, apart from that, the full geometry
 * of one large body. ReadScene makes a Reader whose ReadRecord takes a rep's own fields and then
 * goes down into its children; materials, bodies and light forms are fetched by number from three
 * sections beside the main stream. Two kinds of trouble are kept apart: a corrupted streamer stops
 * the reading of children, while a loss is only counted and the rest goes on. ReadBody finds its
 * geometry through the stream and position that an entry holds.
 */
#include "QRTDmuAccess.h"
#include "RecordCodes.h"
#include "SceneRecords.h"
#include "Section.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "system/QRTError.h"
#include "system/RunsOutOfMemory.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

namespace QRTInternal {

namespace {

constexpr std::uint64_t MostParts = 100'000'000; ///< placed, so counted once for each place
constexpr int EntrySize = 2 * sizeof(std::uint32_t);

// Serves one scene, as the numbers of materials and shared reps mean something only within it. It
// passes itself as the fields to the classes' take functions, which thereby reach Material, Owned
// and Body.
class Reader final : public RepFields
{
public:
    explicit Reader(QRTStreamer& streamer)
        : RepFields(streamer, Read),
          _materialRecords(streamer, "Materials"),
          _bodyRecords(streamer, "Bodies"),
          _lightForms(streamer, "Level0")
    {
        _refused.reserve(MostLevels); // where memory ends there may be one on each
    }
    ~Reader() override
    {
        // The marks are set before anything is destroyed: a refused or unused rep may take shared
        // ones below it along, and their pointers couldn't be asked for parents after that.
        for (auto& [number, shared] : _shared)
            shared.isUnused = shared.rep && !shared.rep->GetNbParents(); // those below one of them end with it
        for (QRTRep* const rep : _refused)
            rep->Destroy();
        for (const auto& [number, shared] : _shared)
            if (shared.isUnused)
                shared.rep->Destroy();
        // Gives back the reference that Material added.
        for (const auto& [number, material] : _materials) {
            material->SubReference();
            QRTGraphicMaterial::Destroy(material);
        }
        if (_lost)
            RunsOutOfMemory(
                [this] { TellOfScene(std::to_string(_lost) + " of its parts, bodies and materials can't be read"); });
    }

    /// A rep of an unknown class comes back as a bag. Null: damaged.
    QRTRep* ReadRecord(const RepClass* repClass, std::uint64_t& parts)
    {
        // Memory failures are caught on each level, so _depth is lowered again, and rep, filled
        // through a reference, still names what was made before the failure.
        QRTRep* rep = nullptr;
        ++_depth;
        WhileMemoryLasts([&] { ReadRecord(repClass, rep, parts); });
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
            _lost += !TakeFrom(_materialRecords, number, [&](QRTStreamer& stream) {
                // The entry is set and referenced before UnStream, so a material whose data fails
                // halfway is still handed out below and given back by the destructor. A number
                // that comes as new twice keeps its first material, which reps may already use.
                auto& read = _materials[number];
                if (read)
                    return;
                read = new QRTGraphicMaterial;
                read->AddReference();
                read->UnStream(stream);
                // Effect and pictures are optional and stand in this order behind the material; a
                // record may end before either of them.
                if (_materialRecords.HasMore(stream))
                    QRTDmuAccess::ReadEffect(stream, *read);
                if (_materialRecords.HasMore(stream))
                    QRTDmuAccess::ReadPicturesOfEffect(stream, *read);
            });
        if (const auto known = _materials.find(number); known != _materials.end())
            material = known->second;
    }
    /// Whole: without a way up to their file light forms would stay light.
    void Owned(QRTRep*& rep) override
    {
        // The count stays here: an owned rep is measured against MostParts by itself and adds
        // nothing to its owner's.
        std::uint64_t parts = 0;
        const unsigned isLight = GetStreamer().LightSceneGraph();
        GetStreamer().SetLightSceneGraph(0);
        rep = ReadWithCode(parts);
        GetStreamer().SetLightSceneGraph(isLight);
    }
    void Body(QRTSurfacicRep& body) override
    {
        std::uint32_t number = 0;
        (*this)(number);
        // Bodies that aren't large lie in one section with the light forms, so a wrong _isLarge
        // would fetch a record of another kind under the same number.
        Section& records = _isLarge ? _bodyRecords : _lightForms;
        bool hasLosses = false;
        const bool isSound = TakeFrom(records, number, [&](QRTStreamer& stream) {
            PrimitiveFields fields(stream, Read);
            QRTDmuAccess::TakeBody(fields, body);
            hasLosses = fields.HasLosses();
            if (records.HasMore(stream)) // a count is damaged, or it is of a later form
                stream.SetCorrupted();
        });
        _lost += !isSound || hasLosses;
    }
    bool Wants(QRTVRXSetting::Flag) const override { return true; }
    bool LacksMemory() const { return _lacksMemory; }
    bool IsWhole() const { return _lost == 0 && !HasLosses(); }

private:
    // What is known of a child before it gets a parent. With parts, the size of its subtree
    // including itself, a further use by number is counted without walking the subtree again.
    struct Shared
    {
        QRTRep* rep = nullptr;
        std::uint64_t parts = 0;
        bool hasNumber = false; ///< others may name it
        bool isUnused = false;
    };

    /// Where it ends nothing more is read, and what was goes as a damaged scene does.
    template <class Work>
    void WhileMemoryLasts(Work work)
    {
        if (!RunsOutOfMemory(work))
            return;
        // ReadChildren and ReadWithCode on the levels above stop by the test for corruption they
        // make anyway; the flag keeps the reason for ReadScene.
        _lacksMemory = true;
        GetStreamer().SetCorrupted();
    }

    /// False: the record is damaged.
    template <class Action>
    bool TakeFrom(Section& section, std::uint32_t number, Action read)
    {
        // Stays false when memory ends inside Read, because the assignment isn't reached then.
        bool isWhole = false;
        WhileMemoryLasts([&] { isWhole = section.Read(number, read); });
        return isWhole;
    }

    /// The rep is there as soon as somebody has to end it.
    void ReadRecord(const RepClass* repClass, QRTRep*& rep, std::uint64_t& parts)
    {
        // A record is form, dimension and size, then as many bytes of the rep's own fields as size
        // says, then its children, which size doesn't include. With size 40 read and the position
        // at 100, the fields end at 140 and the count of children starts there.
        QRTStreamer& streamer = GetStreamer();
        unsigned char form = 0, dimension = In2D;
        int size = -1;
        (*this)(form, dimension);
        streamer.ReadInt(size);
        if (_depth > MostLevels || size < 0 || !streamer.HasBytes(size)) {
            streamer.SetCorrupted();
            return;
        }
        const unsigned end = streamer.GetCurrentPosition() + static_cast<unsigned>(size);
        const bool is3D = dimension != In2D, isLarge = dimension == LargeBody;
        // An unreadable form costs one loss and not the scene: a bag takes the rep's place, size
        // leads past its fields and its children are still read.
        const bool isReadable = form == Form || form == FormWithOwnRecords;
        _lost += !isReadable;
        const bool isLight = isLarge && streamer.LightSceneGraph() && isReadable;
        const bool isKnown = isLight || (isReadable && repClass);
        rep = isLight   ? new QRTVizSurfacicRepProxy
              : isKnown ? repClass->make()
              : is3D    ? static_cast<QRTRep*>(new QRT3DBagRep)
                        : new QRT2DBagRep;
        // Later casts rely on the dimension the record names, so a class that makes the other kind
        // of rep is damage. The exchange leaves null for the caller, who would otherwise end the
        // rep again.
        if ((rep->IsA3DRep() != 0) != is3D) {
            std::exchange(rep, nullptr)->Destroy();
            streamer.SetCorrupted();
            return;
        }
        if (isReadable)
            QRTDmuAccess::TakeCommon(*this, *rep);
        // Asked while the bounds are those the record gave and no child has been added; the answer
        // is used after ReadChildren.
        const bool isMeasured =
            rep->GetChildren() && QRTDmuAccess::KeepsBounds(*rep) && !rep->GetBoundingCube()->IsEmpty();
        std::uint32_t lightForm = 0;
        if (isLarge)
            (*this)(lightForm);
        if (isLarge && !isLight &&
            streamer.GetUVR()) // each body has a reader of its own there, which goes on from here
            _lightForms.Read(lightForm, [](QRTStreamer&) {});
        // Set for each record just before its class takes its fields, since a record read in
        // between leaves its own value here.
        _isLarge = isLarge;
        if (isLight)
            ReadLightForm(static_cast<QRTVizSurfacicRepProxy&>(*rep), lightForm);
        else if (isKnown)
            repClass->take(*this, *rep);
        // A known class has to stop exactly at the end. A bag in place of an unknown one may stop
        // earlier, and the jump skips what it didn't take.
        if (streamer.GetCurrentPosition() > end || (isKnown && streamer.GetCurrentPosition() != end))
            streamer.SetCorrupted();
        streamer.SetCurrentPosition(end);
        parts = 1;
        ReadChildren(*rep, parts);
        if (isMeasured) { // its children don't know that: a marked one would tell nobody what changes below it
            for (QRTRep* const child : *rep->GetChildren())
                static_cast<const QRT2DRep*>(child)->GetBoundingElement();
            rep->GetBoundingCube()->SetValid();
        }
    }

    void ReadLightForm(QRTVizSurfacicRepProxy& rep, std::uint32_t number)
    {
        std::uint32_t body = 0;
        (*this)(body);
        // Bodies are numbered from 1 and an entry has 8 bytes, so body 3 has its entry at 8 * (3 -
        // 1) = 16.
        rep.SetRepPosInStreamer(static_cast<int>(EntrySize * (body - 1)));
        TakeFrom(_lightForms, number, [&](QRTStreamer& stream) {
            LightForm form;
            Fields fields(stream, Read);
            QRTDmuAccess::TakeLightForm(fields, form);
            if (_lightForms.HasMore(stream)) // there were none at first
                QRTDmuAccess::TakeLevels(fields, form);
            if (!stream.IsCorrupted() && !fields.HasLosses())
                QRTDmuAccess::Show(rep, form);
            if (rep.GetNbSets() == 0)
                rep.SetSag(rep.GetBoundingElement().GetRadius()); // anything is finer
            rep.SetLoader(GetStreamer().GetBodyLoader());
        });
    }

    QRTRep* ReadWithCode(std::uint64_t& parts)
    {
        unsigned char code = 0;
        (*this)(code);
        if (GetStreamer().IsCorrupted())
            return nullptr;
        if (code == Refinable)
            return ReadRefinable(parts);
        const RepClass* const repClass = GetClass(code);
        _lost += !repClass;
        return ReadRecord(repClass, parts);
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
        // The size spans the class name, the codec's data and the modes. Whatever the codec does,
        // reading goes on at end, so a missing codec costs this rep alone.
        const unsigned end = streamer.GetCurrentPosition() + static_cast<unsigned>(size);
        char* name = nullptr;
        streamer.ReadClassName(name);
        const std::unique_ptr<char[]> className(name);
        const auto codec = className && streamer.GetUVR() ? FindRefinableCodec(const_cast<const char*>(name)) : nullptr;
        QRTRep* rep = nullptr;
        const HRESULT result = codec ? codec->UnStream(streamer, *streamer.GetUVR(), rep) : E_FAIL;
        // A rep that comes back with another success code, such as S_FALSE, is kept but counts as
        // a loss.
        _lost += !rep || result != S_OK;
        if (rep && rep->IsA3DRep() && streamer.GetCurrentPosition() < end) // older files end here
            QRTDmuAccess::TakeModes(*this, static_cast<QRT3DRep&>(*rep));
        if (streamer.GetCurrentPosition() > end)
            streamer.SetCorrupted();
        streamer.SetCurrentPosition(end);
        parts = 1;
        return rep;
    }
    const RepClass* GetClass(unsigned char code)
    {
        // The flag is set before the search, so an unknown code is looked up and reported once,
        // however many reps have it.
        if (!_isClassKnown[code]) {
            _isClassKnown[code] = true;
            _classes[code] = FindRepClass(code);
            if (!_classes[code])
                TellOfScene("class " + std::to_string(code) + " isn't known: its reps are read as bags");
        }
        return _classes[code];
    }

    void ReadChildren(QRTRep& rep, std::uint64_t& parts)
    {
        // Counts children, not entries: with 5 left, two records and one run of 3 places lead to
        // 4, 3 and 0. A definition takes nothing off, as it only fills _shared.
        for (std::size_t left = Count(0); left > 0 && !GetStreamer().IsCorrupted();) {
            unsigned char kind = Record;
            (*this)(kind);
            if (kind == Definition)
                ReadShared(kind);
            else if (kind == Places || kind == LaidPlaces)
                left -= ReadPlaces(rep, parts, left, kind == LaidPlaces);
            else {
                AddChild(rep, parts, kind == Record ? ReadUnshared() : ReadShared(kind));
                --left;
            }
        }
    }

    void AddChild(QRTRep& rep, std::uint64_t& parts, const Shared& child)
    {
        // Shared subtrees count at each use, because a small file can describe a huge tree: where
        // each rep shows the next one twice, 27 levels make 2^27 - 1 = 134,217,727 parts, which is
        // over the limit.
        parts += child.parts;
        if (parts > MostParts)
            GetStreamer().SetCorrupted();
        HRESULT result = E_FAIL;
        if (child.rep)
            WhileMemoryLasts([&] { result = rep.AddChild(*child.rep); });
        if (!child.rep || SUCCEEDED(result))
            return;
        // A refused child without a number has no other holder, so _refused takes it; a numbered
        // one is still held by _shared.
        GetStreamer().SetCorrupted();
        if (!child.hasNumber)
            _refused.push_back(child.rep);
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
        if (kind == KnownShared) {
            const Shared known = FindShared(number);
            _lost += !known.rep;
            return known;
        }
        // The number is entered only after the whole record is read. A rep that names itself
        // further down therefore isn't found, and no cycle can arise.
        Shared shared = ReadUnshared();
        shared.hasNumber = true;
        bool isNew = false;
        WhileMemoryLasts([&] { isNew = shared.rep && _shared.try_emplace(number, shared).second; });
        if (!shared.rep || isNew)
            return shared;
        _refused.push_back(shared.rep);
        GetStreamer().SetCorrupted();
        return {};
    }
    Shared FindShared(std::uint32_t number) const
    {
        const auto known = _shared.find(number);
        return known == _shared.end() ? Shared() : known->second;
    }

    std::size_t ReadPlaces(QRTRep& rep, std::uint64_t& parts, std::size_t most, bool areLaid)
    {
        std::vector<QRT3DBagRep*> places;
        // Lives outside the work so that the loop below knows, after a failure, which places
        // nobody has taken yet.
        std::size_t i = 0;
        WhileMemoryLasts([&] {
            QRTDmuAccess::TakePlaces(*this, places);
            if (areLaid)
                QRTDmuAccess::TakeLaidMarks(*this, places);
            std::vector<std::uint32_t> shapes(places.size());
            Array(shapes.data(), shapes.size());
            while (i < places.size() && !_lacksMemory) {
                const Shared shape = FindShared(shapes[i]);
                if (shape.rep && shape.rep->IsA3DRep())
                    QRTDmuAccess::Fill(*places[i], static_cast<QRT3DRep&>(*shape.rep));
                else
                    GetStreamer().SetCorrupted();
                // The index moves on before AddChild starts, which from then on answers for the
                // place. The 1 is the place itself, on top of the shape's parts.
                AddChild(rep, parts, {places[i++], 1 + shape.parts});
            }
        });
        for (; i < places.size(); ++i)
            if (places[i])
                places[i]->Destroy();
        // An empty run would take nothing off the caller's count, and one that is too long would
        // wrap it below zero; hence the error and the min.
        if (places.empty() || places.size() > most)
            GetStreamer().SetCorrupted();
        return std::min(places.size(), most);
    }

    Section _materialRecords, _bodyRecords, _lightForms;
    std::unordered_map<std::uint32_t, QRTGraphicMaterial*> _materials;
    std::unordered_map<std::uint32_t, Shared> _shared;
    std::vector<QRTRep*> _refused; // they may hold what others share, so they end last
    const RepClass* _classes[256] = {};
    bool _isClassKnown[256] = {};
    int _depth = 0;
    int _lost = 0;         // what is damaged without harm to the rest
    bool _isLarge = false; // the body whose geometry comes next
    bool _lacksMemory = false;
};

} // namespace

QRTRep* ReadScene(QRTStreamer& streamer, const char* className, bool& isWhole)
{
    QRTRep* scene = nullptr;
    bool lacksMemory = false;
    { // what nobody holds ends with the reader
        std::uint64_t parts = 0;
        Reader reader(streamer);
        scene = reader.ReadRecord(FindRepClass(className), parts);
        // Both answers are fetched before the reader's destructor ends the reps that found no
        // parent.
        lacksMemory = reader.LacksMemory();
        isWhole = reader.IsWhole();
    }
    if (!lacksMemory)
        return scene;
    if (scene)
        scene->Destroy();
    QRTThrow(QRTResourceError(QRTOutOfMemory));
}

QRTRep* ReadBody(QRTStreamer& entries, const QRTVizSurfacicRepProxy& lightForm, bool& isWhole)
{
    // The streamer has to stand at the body's entry already: the two numbers read here are the
    // place of its record.
    Section::Place place;
    entries.ReadULong(place.stream);
    entries.ReadULong(place.position);
    if (entries.IsCorrupted())
        return nullptr;
    Section bodies(entries, "Bodies");
    bodies.GoTo(place);
    auto* body = QRTSurfacicRep::CreateRep();
    bool isSound = false;
    bodies.Read(1, [&](QRTStreamer& stream) {
        PrimitiveFields fields(stream, Fields::Read);
        // HasMore comes last, when TakeBody has taken all it knows: bytes left over make the body
        // unusable. Losses keep the body and only clear isWhole.
        isSound = !RunsOutOfMemory([&] { QRTDmuAccess::TakeBody(fields, *body); }) && !stream.IsCorrupted() &&
                  !bodies.HasMore(stream);
        isWhole = isSound && !fields.HasLosses();
    });
    if (isSound) {
        QRTDmuAccess::TakeOver(*body, lightForm);
        return body;
    }
    body->Destroy();
    return nullptr;
}

} // namespace QRTInternal

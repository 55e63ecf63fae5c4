/*
 * Writes a tree of reps into a streamer in two passes made by one Writer. LayTextures walks the
 * tree first and supplies texture coordinates; WriteRecord then walks it again, writes the fields
 * of each rep and goes on to its children through WriteChildren. While fields are written, the
 * overrides Material, Owned and Body put materials, reps held by fields and geometry where they
 * belong. Both passes share the depth counter and the texture state, which TextureHere changes on
 * entering a rep and restores on leaving. Numbers for materials, bodies and shared reps come from
 * the Writer's maps and counters, so one Writer has to serve the whole scene.
 */
#include "QRTDmuAccess.h"
#include "RecordCodes.h"
#include "SceneRecords.h"
#include "Section.h"
#include "basics/InUse.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/MaterialInheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "reps3d/QRT3DBagRep.h"
#include "streams/QRTStreamerClassNames.h"
#include "system/QRTError.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace QRTInternal {

namespace {

constexpr std::string_view LargeClass = "QRTSurfacicRep";

/// While it lives, a picture that several effects name is one.
class SharedPictures
{
public:
    SharedPictures()
    {
        // The user is added before the instance is asked for and locked; the destructor undoes
        // both in reverse order.
        QRTVisEffectResourceCache::AddUser();
        QRTVisEffectResourceCache::GetInstance()->Lock();
    }
    ~SharedPictures()
    {
        QRTVisEffectResourceCache::GetInstance()->Unlock();
        QRTVisEffectResourceCache::RemoveUser();
    }
    SharedPictures(const SharedPictures&) = delete;
    SharedPictures& operator=(const SharedPictures&) = delete;
};

class Writer final : public RepFields
{
public:
    // A null setting means the usual one. Without a container _entries stays null, and then
    // WriteRecord makes no light forms, so each body it writes counts as small.
    Writer(QRTStreamer& streamer, const QRTVRXSetting* setting)
        : RepFields(streamer, Write),
          _setting(setting ? *setting : QRTVRXSetting(int{QRTVRXSetting::Usual})),
          _materialRecords(streamer, "Materials"),
          _bodyRecords(streamer, "Bodies"),
          _lightForms(streamer, "Level0"),
          _entries(streamer.GetContainer() ? streamer.CreateStreamer("SurfacicReps") : nullptr),
          _texture{streamer.GetCurrentMappingOperator() != nullptr, false} // of the record round a refinable body
    {}

    /// Files keep texture coordinates, but no mapping: parts that no view has shown get theirs before they are written, as a
    /// view would lay them. A shared one has those of the first place with a texture.
    void LayTextures(QRTRep& rep)
    {
        // The level is counted before the children are entered, so a tree that hangs too deep ends
        // in an exception and not in an exhausted stack.
        EnterLevel();
        const TextureHere texture(*this, rep);
        QRTMappingOperator* const mapping = GetStreamer().GetCurrentMappingOperator();
        // Once a rep needs new coordinates, all below it get them too, even where their own are
        // marked valid. The mark falls back to false below a rep whose material replaces the one
        // above, as TextureHere starts afresh there.
        _texture.isOld |= mapping && !rep.GetIsValidTC();
        if (mapping && _texture.isOld) {
            rep.LayTexture(*mapping);
            rep.SetIsValidTC(0); // a view may show it below other materials
        }
        if (const ::list<QRTRep>* const children = rep.GetChildren())
            for (QRTRep* const child : *children)
                if (IsWritten(*child) && MayGetTexture(*child))
                    LayTextures(*child);
        --_depth;
    }

    /// Where scenes keep bodies that can be refined, whoever codes these comes first.
    void WriteBelow(QRTRep& rep)
    {
        if (!WriteRefinable(rep))
            WriteRecord(rep, true);
    }

    // Writes the head, the fields and then the children. The size is known only after the fields,
    // so a zero holds its place and is overwritten: fields from position 40 to 100 give 60. The
    // children lie outside this size.
    void WriteRecord(QRTRep& rep, bool withCode)
    {
        EnterLevel();
        const TextureHere texture(*this, rep);
        const Shape shape = GetShape(rep);
        QRTStreamer& streamer = GetStreamer();
        if (withCode)
            streamer.WriteUChar(shape.code);
        const unsigned formPlace = streamer.GetCurrentPosition();
        // Cleared so that afterwards the flag tells of this record's fields alone. Records written
        // from within these fields do the same and put back the value they found, so an outer
        // record keeps its own.
        const bool areOwnAround = std::exchange(_hasOwnRecords, false);
        streamer.WriteUChar(Form);
        LightForm lightForm;
        // The order of the tests matters: the cast to a surfacic rep holds only once the class
        // name has matched, and a light form is tried only where there is a stream for entries.
        const bool isLarge = _entries && shape.repClass && shape.repClass->name == LargeClass &&
                             QRTDmuAccess::MakeLightForm(static_cast<QRTSurfacicRep&>(rep), lightForm);
        streamer.WriteUChar(isLarge ? LargeBody : rep.IsA3DRep() ? In3D : In2D);
        const int place = static_cast<int>(streamer.GetCurrentPosition());
        streamer.WriteInt(0, 1);
        const unsigned begin = streamer.GetCurrentPosition();
        QRTDmuAccess::TakeCommon(*this, rep);
        if (isLarge)
            WriteLightForm(lightForm);
        // Set only now, right before the class writes its fields, because Body reads it to choose
        // the stream and the counter. A record written from within the common fields would have
        // set it for itself.
        _isLarge = isLarge;
        if (shape.repClass)
            shape.repClass->take(*this, rep);
        else
            WritePieces(rep);
        const unsigned end = streamer.GetCurrentPosition();
        streamer.WriteIntAt(static_cast<int>(end - begin), place);
        // The form byte was written before it could be known whether the fields bring records of
        // their own. It is overwritten in place, then the position goes back to the end so that
        // the children follow the fields.
        if (std::exchange(_hasOwnRecords, areOwnAround)) {
            streamer.SetCurrentPosition(formPlace);
            streamer.WriteUChar(FormWithOwnRecords);
            streamer.SetCurrentPosition(end);
        }
        WriteChildren(rep);
        --_depth;
    }

    // Null is written as number 0 and not new. The first material gets 1 and is new, so its record
    // follows; the same pointer met again gives 1 and not new, and nothing more is written.
    void Material(QRTGraphicMaterial*& material) override
    {
        std::uint32_t number = 0;
        bool isNew = false;
        if (material) {
            const auto [known, isAdded] =
                _materials.try_emplace(material, static_cast<std::uint32_t>(_materials.size() + 1));
            number = known->second;
            isNew = isAdded;
        }
        (*this)(number, isNew);
        if (!isNew)
            return;
        // Each body that can be refined has a writer of its own: a picture that is held twice is written once for all.
        const InUse<QRTTexturePixelImage> picture(GetStreamer().GetUVR() ? material->GetTextureImage() : nullptr);
        _materialRecords.Write([&](QRTStreamer& stream) {
            if (Wants(QRTVRXSetting::Texture) || !material->GetTextureImage()) {
                material->Stream(stream, 0);
            } else {
                // The picture is taken from a copy, so the scene's own material keeps its texture.
                QRTGraphicMaterial plain(*material);
                plain.SetTextureImage(nullptr);
                plain.Stream(stream, 0);
            }
            QRTDmuAccess::WriteEffect(stream, *material, Wants(QRTVRXSetting::Texture));
        });
    }
    // LayTextures follows child lists only, so a rep that is held by a field gets its coordinates
    // here, before its record is written.
    void Owned(QRTRep*& rep) override
    {
        LayTextures(*rep);
        WriteBelow(*rep);
    }
    void Body(QRTSurfacicRep& body) override
    {
        const auto write = [&](QRTStreamer& stream) {
            PrimitiveFields fields(stream, Write);
            QRTDmuAccess::TakeBody(fields, body, Wants(QRTVRXSetting::Edges), !Wants(QRTVRXSetting::NoIsopars),
                                   !Wants(QRTVRXSetting::NoLods));
        };
        // Small bodies share their counter with the light forms, since both go to the same stream.
        // A large body followed by a small one gives light form 1, body 1, then number 2 for the
        // small body.
        std::uint32_t number = _isLarge ? ++_bodyCount : ++_lightFormCount;
        (*this)(number);
        if (!_isLarge) {
            _lightForms.Write(write);
            return;
        }
        // One entry is added for each large body, in the order of their numbers: the entry of body
        // 3 begins 16 bytes after that of body 1.
        const Section::Place place = _bodyRecords.Write(write);
        for (const std::uint32_t value : {place.stream, place.position})
            _entries->WriteULong(value);
    }
    bool Wants(QRTVRXSetting::Flag flag) const override { return _setting.Has(flag); }

private:
    /// What holds below a rep. The streamer has the mapping.
    struct Texture
    {
        int inheritance; // of the material
        bool isOld;      // a view would lay it anew
    };

    /// While a rep is looked at, with all below it. Refinable bodies ask the streamer for the mapping.
    class TextureHere
    {
    public:
        // The state above is copied before anything changes. A rep without a material, or whose
        // material doesn't replace the one above, leaves the mapping and the marks as they are.
        TextureHere(Writer& writer, QRTRep& rep)
            : _writer(writer),
              _above(writer._texture),
              _isNew(rep.GetGraphicMaterial() &&
                     ReplacesMaterial(rep.GetMaterialInheritance(), writer._texture.inheritance))
        {
            if (!_isNew)
                return;
            // A null mapping is pushed too when the new material has no texture, so that the one
            // from above doesn't reach the reps below. Each push has its pop in the destructor.
            const QRTGraphicMaterial& material = *rep.GetGraphicMaterial();
            writer.GetStreamer().PushMappingOperator(material.HasTextureOrEffect() ? material.GetMappingOperator()
                                                                                   : nullptr);
            writer._texture = {rep.GetMaterialInheritance(), false};
        }
        // A copy would pop the mapping a second time.
        TextureHere(const TextureHere&) = delete;
        TextureHere& operator=(const TextureHere&) = delete;
        ~TextureHere()
        {
            _writer._texture = _above;
            if (_isNew)
                _writer.GetStreamer().PopMappingOperator();
        }

    private:
        Writer& _writer;
        const Texture _above;
        const bool _isNew;
    };

    /// Below the rep that is looked at. A shared one is looked at again where there is a texture, if there was none before.
    bool MayGetTexture(const QRTRep& child)
    {
        // A shared rep is walked at most twice: met first without a texture it is entered and
        // noted as false, met later with one it is entered again and noted as true, and after that
        // it is passed over.
        if (child.GetNbParents() < 2)
            return true;
        const bool hasTexture = GetStreamer().GetCurrentMappingOperator();
        const auto [known, isNew] = _isTextured.try_emplace(&child, hasTexture);
        return isNew || (hasTexture && !std::exchange(known->second, true));
    }

    void EnterLevel()
    {
        // Levels of both passes and of reps held by fields add up here; exactly MostLevels is
        // still allowed.
        if (++_depth <= MostLevels)
            return;
        QRTResourceError error(QRTOutOfMemory);
        error.Setup("QRTVisDmuStream", __LINE__);
        throw error;
    }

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
        // Looked up once per class. The reference stays good while other classes are added, as an
        // unordered_map doesn't move its elements.
        const auto [known, isNew] = _shapes.try_emplace(rep.GetMetaObject());
        Shape& shape = known->second;
        // A class without a record is looked at anew for each rep, because the answer hangs on
        // whether that very rep has pieces.
        if (!isNew && !shape.isSurrounding)
            return shape;
        shape.repClass = FindRepClass(rep.GetMetaObject(), GetStreamer().GetCurrentVersion());
        if (shape.repClass) {
            shape.code = shape.repClass->ownCode ? shape.repClass->ownCode : GetCode(shape.repClass->name);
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

    // Decides whether a child gets a record; if not, nothing below it is reached through it
    // either. Only the first rep left out for want of a record is told of, while those left out by
    // the settings are passed over silently.
    bool IsWritten(QRTRep& rep)
    {
        const Shape& shape = GetShape(rep);
        if (shape.isSurrounding) {
            if (!std::exchange(_hasLeftOut, true))
                TellOfScene(std::string("reps are left out: ") + rep.IsA());
            return false;
        }
        if (rep.IsHidden() && !Wants(QRTVRXSetting::ShowAndNoShow))
            return false;
        // A custom rep of pieces has this name in 2D as well, which is why the test for
        // No3DCustomRep below also asks for the dimension.
        const std::string_view name = shape.repClass ? shape.repClass->name : "QRT3DCustomRep";
        const bool isShowFree = rep.GetGraphicAttributeSet().IsShowFree() && name != "QRT3DLightSourceRep"; // all are
        if (isShowFree && !Wants(QRTVRXSetting::ShowFreeMode))
            return false;
        if (name == "QRT3DCustomRep" && rep.IsA3DRep() && Wants(QRTVRXSetting::No3DCustomRep))
            return false;
        return !Wants(rep.IsA3DRep() ? QRTVRXSetting::Lineic : QRTVRXSetting::Lineic2D) || HasWires(rep, name);
    }
    bool HasWires(QRTRep& rep, std::string_view name) const
    {
        constexpr int NoWires = 1;
        if (name == "QRT3DAxisRep" || name == "QRT3DAxisSystemRep")
            return Wants(QRTVRXSetting::Axis);
        // The streamer prepares the rep before it is asked what to save of it.
        GetStreamer().PreProcessVRX(&rep);
        return GetStreamer().RepToSave(&rep) != NoWires;
    }

    void WriteLightForm(LightForm& form)
    {
        // Edges are dropped from the caller's form itself, before its number and record are
        // written.
        if (!Wants(QRTVRXSetting::Edges))
            std::erase_if(form.kinds, [](const DrawnBody::Kind& kind) { return kind.isEdge; });
        std::uint32_t number = ++_lightFormCount;
        (*this)(number);
        _lightForms.Write([&](QRTStreamer& stream) {
            Fields fields(stream, Write);
            QRTDmuAccess::TakeLightForm(fields, form);
            QRTDmuAccess::TakeLevels(fields, form);
        });
    }

    void WritePieces(QRTRep& rep)
    {
        const std::vector<QRTDmuAccess::Piece> pieces = QRTDmuAccess::GetPieces(rep);
        Count(pieces.size());
        for (const QRTDmuAccess::Piece& piece : pieces) {
            QRTGraphicPrimitive* primitive = piece.primitive.Get();
            QRTGraphicAttributeSet look = piece.look;
            Any(primitive);
            (*this)(look);
        }
    }

    // The count is of reps, not of entries: with four written children of which the middle two are
    // placing bags, 4 is written, followed by a record, one group of places and a record.
    void WriteChildren(QRTRep& rep)
    {
        const ::list<QRTRep>* const all = rep.GetChildren();
        std::vector<QRTRep*> children;
        if (all)
            for (QRTRep* const child : *all)
                if (IsWritten(*child))
                    children.push_back(child);
        Count(children.size());
        for (std::size_t i = 0; i < children.size(); ++i) {
            std::vector<QRT3DBagRep*> places;
            for (std::size_t next = i; next < children.size() && GetPlacedShape(*children[next]); ++next)
                places.push_back(static_cast<QRT3DBagRep*>(children[next]));
            if (places.empty()) {
                WriteChild(*children[i]);
                continue;
            }
            WritePlaces(places);
            // The loop adds the last step itself: a run of three that starts at 2 sets i to 4, and
            // the next child is 5.
            i += places.size() - 1;
        }
    }

    void WriteChild(QRTRep& child)
    {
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
        // Shared reps are numbered from 0. The number is taken before the record is written, so
        // shared reps met inside it get higher ones.
        std::uint32_t number = static_cast<std::uint32_t>(_shared.size());
        if (!_shared.try_emplace(&rep, number).second)
            return false;
        WriteKind(kind);
        (*this)(number);
        WriteBelow(rep);
        return true;
    }
    // False means that nothing counts as written and the caller has to write a plain record. A
    // refinable body is written with its modes only, without common fields or children.
    bool WriteRefinable(QRTRep& rep)
    {
        QRTStreamer& streamer = GetStreamer();
        QRTVizUVRStreamOptions* const options = streamer.GetUVR();
        const auto codec = options ? FindRefinableCodec(static_cast<QRTBaseUnknown*>(&rep)) : nullptr;
        if (!codec)
            return false;
        // WriteRecord isn't run for this rep, so its material's mapping has to be set here for the
        // codec.
        const TextureHere texture(*this, rep);
        const unsigned start = streamer.GetCurrentPosition();
        streamer.WriteUChar(Refinable);
        const int place = static_cast<int>(streamer.GetCurrentPosition());
        streamer.WriteInt(0, 1);
        const unsigned begin = streamer.GetCurrentPosition();
        if (FAILED(codec->Stream(streamer, *options, 1))) {
            // What the codec has written so far is given up: the plain record starts at the same
            // position.
            streamer.SetCurrentPosition(start);
            return false;
        }
        if (rep.IsA3DRep())
            QRTDmuAccess::TakeModes(*this, static_cast<QRT3DRep&>(rep));
        streamer.WriteIntAt(static_cast<int>(streamer.GetCurrentPosition() - begin), place);
        return true;
    }

    /// Of a bag that only places one rep, which others place too. Null: it does more.
    QRTRep* GetPlacedShape(QRTRep& rep)
    {
        // Only the exact bag class will do, as a derived one may hold more. A bag with several
        // parents needs a number of its own and so goes the usual way.
        if (rep.GetMetaObject() != QRT3DBagRep::MetaObject() || rep.GetNbParents() > 1)
            return nullptr;
        const ::list<QRTRep>& content = *rep.GetChildren();
        QRTRep* const shape = content.Size() == 1 ? content[0] : nullptr;
        const bool isPlaced = shape && shape->GetNbParents() > 1 && IsWritten(*shape) &&
                              QRTDmuAccess::IsPlace(static_cast<QRT3DBagRep&>(rep));
        return isPlaced ? shape : nullptr;
    }
    // Shapes not yet written come first, then the places, then one number per place in the same
    // order. Bags that place A, A and B, with nothing shared before or inside, give definitions 0
    // and 1 and the numbers 0, 0, 1.
    void WritePlaces(std::vector<QRT3DBagRep*>& places)
    {
        std::vector<std::uint32_t> shapes;
        for (QRT3DBagRep* const place : places) {
            // The shape is written as it stands below this bag, with the bag's material in force.
            const TextureHere texture(*this, *place);
            QRTRep& shape = *(*place->GetChildren())[0];
            WriteShared(shape, Definition);
            shapes.push_back(_shared[&shape]);
        }
        // Marks for the coordinates are written for all places as soon as one has valid ones, and
        // the kind tells whether they are there.
        const bool areLaid =
            std::any_of(places.begin(), places.end(), [](const QRT3DBagRep* place) { return place->GetIsValidTC(); });
        WriteKind(areLaid ? LaidPlaces : Places);
        QRTDmuAccess::TakePlaces(*this, places);
        if (areLaid)
            QRTDmuAccess::TakeLaidMarks(*this, places);
        Array(shapes.data(), shapes.size());
    }
    void WriteKind(ChildKind kind) { GetStreamer().WriteUChar(kind); }

    const QRTVRXSetting _setting;
    // Declared ahead of the sections, so it is let go only after they are gone.
    const SharedPictures _pictures;
    Section _materialRecords, _bodyRecords, _lightForms;
    QRTStreamer* const _entries; ///< null: there are no streams beside this one
    Texture _texture;
    std::unordered_map<const QRTMetaClass*, Shape> _shapes;
    std::unordered_map<const QRTGraphicMaterial*, std::uint32_t> _materials;
    std::unordered_map<const QRTRep*, std::uint32_t> _shared;
    std::unordered_map<const QRTRep*, bool> _isTextured; // of shared reps
    // Raised before use, so the first number is 1.
    std::uint32_t _bodyCount = 0, _lightFormCount = 0;
    int _depth = 0;
    bool _isLarge = false; // the body whose geometry comes next
    bool _hasLeftOut = false;
};

} // namespace

// Coordinates are laid in the whole tree before the first record is begun, since geometry is
// written along with the records. The topmost rep goes straight to WriteRecord: neither IsWritten
// nor a refinable codec is asked about it.
void WriteScene(QRTStreamer& streamer, const QRTVRXSetting* setting, QRTRep& rep, bool withCode)
{
    Writer writer(streamer, setting);
    writer.LayTextures(rep);
    writer.WriteRecord(rep, withCode);
}

} // namespace QRTInternal

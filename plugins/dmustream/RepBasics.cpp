/*
 * Carries the state that reps of different classes share between memory and a scene file. The
 * functions that take a fields object run in both directions: they copy members into locals, pass
 * these on, and store them back only when reading, so the order of the calls is the file's layout.
 * Effects of materials are the exception, with separate writers and readers that must be changed
 * in pairs. Bags that only place a shape are found by IsPlace, packed into arrays by TakePlaces
 * and TakeLaidMarks, and joined to their shape by Fill.
 */
#include "QRTDmuAccess.h"

#include "looks/QRTColorMap.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTIShader.h"
#include "looks/QRTShaderManager.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "reps2d/QRT2DSymbolRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCloudOfPointsRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "streams/QRTDescribeVrx.h"
#include "tessellation/QRTVRXRep.h"

#include <algorithm>
#include <bit>

// What all reps have, whatever their class: looks and bounds, places in an assembly, and the pieces that stand for a class
// without a record.

using namespace QRTInternal;

// A color index below SelectedEdge depends on the map in use, so it is looked up both there and in
// a map as made by default. If the two differ, the index would show another color under the
// default map, and the look gets the color itself: an index that is 10, 20, 30 here and 0, 0, 0 by
// default becomes DirectColor with 10, 20, 30 and its former alpha.
QRTGraphicAttributeSet QRTInternal::GetLookForFile(QRTGraphicAttributeSet look)
{
    const QRTColorMap* const map = QRTDescribeVrx::GetColorMap();
    constexpr auto FirstOfLibrary = unsigned{QRTColorEntry::SelectedEdge};
    if (!map || look.GetColor() >= FirstOfLibrary)
        return look;
    static const QRTColorMap usual;
    int color[3], usualColor[3];
    map->GetColor(static_cast<int>(look.GetColor()), &color[0], &color[1], &color[2]);
    usual.GetColor(static_cast<int>(look.GetColor()), &usualColor[0], &usualColor[1], &usualColor[2]);
    if (std::ranges::equal(color, usualColor))
        return look;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(color[0], color[1], color[2], look.GetAlpha());
    return look;
}

void QRTDmuAccess::TakeCommon(RepFields& fields, QRTRep& rep)
{
    // The modes pass through locals of plain types, so that the record doesn't depend on how
    // _modes packs them.
    std::uint32_t inheritance = rep._modes.inheritance;
    bool in3DBackground = rep._modes.in3DBackground, sprite = rep._modes.sprite, filtered = rep._modes.filtered;
    fields(rep._attributes, inheritance, in3DBackground, sprite, filtered);
    if (fields.IsReading()) {
        rep._modes.inheritance = inheritance;
        rep._modes.in3DBackground = in3DBackground;
        rep._modes.sprite = sprite;
        rep._modes.filtered = filtered;
    }
    // The records of 2D reps end with their bounds: marks, model id and material are for 3D reps
    // only.
    if (!rep.IsA3DRep()) {
        TakeBounds(fields, static_cast<QRT2DRep&>(rep));
        return;
    }
    auto& rep3D = static_cast<QRT3DRep&>(rep);
    TakeBounds(fields, rep3D);
    // The marks stand in the file as one word, bit for bit. Moving a bit within Marks therefore
    // changes what existing files mean.
    static_assert(sizeof(QRT3DRep::Marks) == sizeof(std::uint32_t));
    auto marks = std::bit_cast<std::uint32_t>(rep3D.GetMarks());
    QRTGraphicMaterial* material = rep3D._material;
    fields(marks, rep3D._geometricModelId);
    fields.Material(material);
    if (fields.IsReading()) {
        rep3D._marks = std::bit_cast<QRT3DRep::Marks>(marks);
        // The qualified name calls the version of QRT3DRep itself, not an override of the rep's
        // class. A null material is passed on too.
        rep3D.QRT3DRep::SetGraphicMaterial(material);
    }
}

// Writes 1, the mode and then the shader's own data, the order in which ReadEffect takes them.
// Pictures come last and only on request, since ReadPicturesOfEffect reads them in a step of its
// own.
void QRTDmuAccess::WriteEffect(QRTStreamer& streamer, const QRTGraphicMaterial& material, bool withPictures)
{
    if (!material._shader)
        return;
    streamer.WriteInt(1);
    streamer.WriteInt(material._shaderMode);
    material._shader->Stream(streamer);
    if (withPictures)
        material._shader->StreamPictures(streamer);
}

// A leading 0 stands for no effect: nothing more is read and the material stays as it was.
void QRTDmuAccess::ReadEffect(QRTStreamer& streamer, QRTGraphicMaterial& material)
{
    int hasEffect = 0, mode = QRTNoShader;
    streamer.ReadInt(hasEffect);
    if (!hasEffect)
        return;
    streamer.ReadInt(mode);
    material._shaderMode = static_cast<QRTShaderType>(mode);
    material._shader.reset(QRTShaderManager::CreateShader());
    if (material._shader)
        material._shader->UnStream(streamer);
    material.NoteKind();
}

// ReadEffect must have run before, as it makes the shader that takes the pictures. Without a
// shader nothing is read.
void QRTDmuAccess::ReadPicturesOfEffect(QRTStreamer& streamer, QRTGraphicMaterial& material)
{
    if (material._shader)
        material._shader->UnStreamPictures(streamer);
}

void QRTDmuAccess::TakeModes(Fields& fields, QRT3DRep& rep)
{
    bool in3DBackground = rep._modes.in3DBackground, sprite = rep._modes.sprite, filtered = rep._modes.filtered;
    const QRT3DRep::Marks former = rep.GetMarks();
    auto marks = std::bit_cast<std::uint32_t>(former);
    fields(in3DBackground, sprite, filtered, marks);
    if (!fields.IsReading())
        return;
    rep._modes.in3DBackground = in3DBackground;
    rep._modes.sprite = sprite;
    rep._modes.filtered = filtered;
    auto read = std::bit_cast<QRT3DRep::Marks>(marks);
    // This mark tells of the geometry that the rep has now, not of the modes in the file, so the
    // value from before the reading is put back.
    read.validTextureCoordinates = former.validTextureCoordinates;
    rep._marks = read;
}

// True for reps without children and for 2D scissor bags. Bounds read for other reps are dropped
// by TakeBounds.
bool QRTDmuAccess::KeepsBounds(const QRTRep& rep)
{
    return !rep.GetChildren() || rep.IsAKindOf(QRT2DScissorBagRep::MetaObject());
}

/// Older programs skip those of bags.
template <class Rep>
void QRTDmuAccess::TakeBounds(RepFields& fields, Rep& rep)
{
    QRTStreamer& streamer = fields.GetStreamer();
    const auto isMeasured = [&] { return !rep.IsInvalid() && !rep.GetBoundingElement().IsEmpty(); };
    // Reps without children have bounds in the file even if these are empty. A scissor bag has
    // them only if they are up to date and not empty.
    bool hasBounds = !rep.GetChildren() || (KeepsBounds(rep) && isMeasured());
    fields(hasBounds);
    if (!hasBounds)
        return;
    // Bounds are streamed with this status at 0 in both directions, whatever is set for the rest
    // of the file, and the former status is put back afterwards.
    const short former = streamer.GetBEStatus();
    streamer.SetBEStatus(0);
    if (fields.IsReading()) {
        // Read into a local first: the bytes must be consumed even if the rep won't keep them, or
        // the next field would start in the wrong place.
        typename Rep::BoundsOfRep bounds;
        bounds.UnStream(streamer);
        if (KeepsBounds(rep))
            rep.SetBoundingElement(bounds);
    } else
        rep.GetBoundingElement().Stream(streamer);
    streamer.SetBEStatus(former);
}

// Compares with a bag as its constructor leaves it, so a change of those defaults also changes
// which bags count as usual.
bool QRTDmuAccess::HasUsualModes(const QRT3DBagRep& bag)
{
    static const QRT3DBagRep plain;
    QRT3DRep::Marks marks = bag.GetMarks();
    marks.validTextureCoordinates = 0; // TakeLaidMarks keeps them
    return std::bit_cast<std::uint32_t>(marks) == std::bit_cast<std::uint32_t>(plain.GetMarks()) &&
           bag._modes.inheritance == plain._modes.inheritance &&
           bag._modes.in3DBackground == plain._modes.in3DBackground && !bag._modes.sprite && !bag._modes.filtered;
}

// TakePlaces stores just a matrix, a look and a model id. Whatever else a bag may have must be
// ruled out here, or it would be lost; comparing the class itself also rules out derived ones.
bool QRTDmuAccess::IsPlace(const QRT3DBagRep& bag)
{
    return bag.GetMetaObject() == QRT3DBagRep::MetaObject() && bag.GetMatrix() && !bag._material && HasUsualModes(bag);
}

bool QRTDmuAccess::IsAsMade(const QRTVRXRep& file)
{
    QRTGraphicAttributeSet look = file._attributes;
    look.SetType(QRTGraphicAttributeSet().GetType()); // that of its content
    return !file.GetMatrix() && !file._geometricModelId && look == QRTGraphicAttributeSet() && HasUsualModes(file);
}

void QRTDmuAccess::TakePlaces(Fields& fields, std::vector<QRT3DBagRep*>& bags)
{
    constexpr int Rows = 4, MatrixSize = 3 * Rows, LookSize = 2;
    // 12 floats of the matrix, 2 words of look and 1 id make 15 values of 4 bytes, so 60 bytes for
    // a place.
    constexpr int Size = (MatrixSize + LookSize + 1) * sizeof(float);
    const std::size_t count = fields.Count(bags.size(), Size);
    std::vector<float> matrices(MatrixSize * count);
    std::vector<std::uint32_t> looks(LookSize * count), ids(count);
    // For reading, bags should come in empty: the arrays are sized by the count in the file, and
    // entries already there would be overwritten below.
    for (std::size_t i = 0; i < bags.size(); ++i) {
        const float* const elements = bags[i]->GetMatrix()->GetMatrix();
        // Rows are 4 floats apart in the matrix but 3 in the file, so the fourth of each is
        // dropped: row 2 goes from elements 8 to 10 into 6 to 8 of its place.
        for (int row = 0; row < Rows; ++row)
            std::copy_n(elements + 4 * row, 3, &matrices[MatrixSize * i + 3 * row]);
        const QRTGraphicAttributeSet look = GetLookForFile(bags[i]->_attributes);
        looks[LookSize * i] = look.GetLookWord();
        looks[LookSize * i + 1] = look.GetColorWord();
        ids[i] = bags[i]->_geometricModelId;
    }
    fields.Place(matrices.data(), matrices.size());
    fields.Array(looks.data(), looks.size());
    fields.Array(ids.data(), ids.size());
    if (!fields.IsReading())
        return;
    // The new bags have no children and no parent yet; the caller has to see to both.
    bags.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        const float* const m = &matrices[MatrixSize * i];
        auto* const bag = bags[i] = new QRT3DBagRep;
        bag->_attributes = QRTGraphicAttributeSet(looks[LookSize * i], looks[LookSize * i + 1]);
        bag->_geometricModelId = ids[i];
        bag->SetMatrix({QRTMathVectorf(m), QRTMathVectorf(m + 3), QRTMathVectorf(m + 6), QRTMathVectorf(m + 9)});
    }
}

/// A bit for each place.
void QRTDmuAccess::TakeLaidMarks(Fields& fields, const std::vector<QRT3DBagRep*>& bags)
{
    // 40 places need (40 + 31) / 32 = 2 words, and place 35 has bit 3 of word 1. No count is
    // stored, so when reading the bags must have been made by TakePlaces already.
    constexpr std::size_t Bits = 32;
    std::vector<std::uint32_t> words((bags.size() + Bits - 1) / Bits);
    for (std::size_t i = 0; i < bags.size(); ++i)
        words[i / Bits] |= std::uint32_t{bags[i]->GetIsValidTC() != 0} << i % Bits;
    fields.Array(words.data(), words.size());
    for (std::size_t i = 0; i < bags.size() && fields.IsReading(); ++i)
        bags[i]->SetIsValidTC(words[i / Bits] >> i % Bits & 1);
}

/// As AddChild does it, but without a search among the parents of the shape, which may be thousands.
void QRTDmuAccess::Fill(QRT3DBagRep& place, QRT3DRep& shape)
{
    if (shape._modes.parentsInList || shape._parents.one)
        shape.GetParents()->GrowFreeSlotsAfter(); // where memory ends neither knows the other
    place.GetChildren()->Append(&shape);
    place._attributes.SetType(shape._attributes.GetType());
    // A first parent is kept directly in one, without a list.
    if (shape._modes.parentsInList)
        shape._parents.several->Append(&place);
    else
        shape._parents.one = &place;
    // The content has changed, so bounds measured earlier must no longer count.
    place.SetInvalid();
}

// Pairs primitives with the look they are drawn with. The result is empty for classes not named
// here.
std::vector<QRTDmuAccess::Piece> QRTDmuAccess::GetPieces(QRTRep& rep)
{
    std::vector<Piece> pieces;
    const auto add = [&](QRTGraphicPrimitive* primitive) {
        if (primitive)
            pieces.push_back({QRTRef(primitive), rep.GetGraphicAttributeSet()});
    };
    if (const auto* const cuboid = dynamic_cast<QRT3DCuboidRep*>(&rep)) {
        // Faces without extent are left out, while the edges all stay: a flat cuboid still shows
        // its outline.
        for (const auto& face : cuboid->_faces)
            if (face.shorterSide > 0)
                add(face.primitive.get());
        // Edges keep the color of the rep, but need the type of lines instead of that of faces.
        QRTGraphicAttributeSet look = rep.GetGraphicAttributeSet();
        look.SetType(QRTGraphicAttributeSet::LineType);
        for (const auto& edge : cuboid->_edges)
            pieces.push_back({QRTRef<QRTGraphicPrimitive>(edge.get()), look});
    } else if (const auto* const cloud = dynamic_cast<QRT3DCloudOfPointsRep*>(&rep)) {
        add(cloud->_marker.get());
    } else if (const auto* const symbol = dynamic_cast<QRT2DSymbolRep*>(&rep)) {
        add(symbol->_primitive.get());
    } else if (const auto* const text = dynamic_cast<QRT2DAnnotationTextRep*>(&rep)) {
        add(text->_text);
    }
    return pieces;
}

/*
 * Keeps what a 3D rep has besides its bounds: a material held by reference count, a geometric id,
 * and marks for layer, view mode, pick mode, naming context and texture coordinates. Setters
 * change the marks through ChangeMarks, and those that can alter a shadow compare the state before
 * and after to raise shadowChanges. A view mode is stored as its place in a table, and a
 * combination that isn't there is stored as none. Stream and UnStream handle the same fields in
 * the same order under the same version tests, so they must change together.
 */
#include "reps3d/QRT3DRep.h"

#include "images/QRTTexturePixelImage.h"
#include "looks/HeldMaterial.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ShadowChanges.h"
#include "looks/ViewModes.h"
#include "streams/ReadSharedIndex.h"

#include <algorithm>
#include <iterator>
#include <memory>

using namespace QRTInternal;

namespace {

/// The view modes that a rep can have. Streams and files hold the place in this table; damaged ones any of five bits.
constexpr int SolidEdges = Shading | Edges, AllLines = Edges | Outlines;
// Ten places are listed and the other 22 are 0, so a damaged place reads as no mode instead of
// running past the end. Moving an entry would change the meaning of stored places.
constexpr int ViewModes[32] = {0,
                               Shading,
                               Edges,
                               SolidEdges,
                               Shading | Wireframe,
                               Shading | AllLines | HidingFaces,
                               AllLines,
                               Shading | AllLines,
                               Shading | AllLines | HidingFaces | HiddenEdges,
                               IsoLines};

// Adds the modes that `mode` depends on and drops those that it excludes. From 0, HidingFaces
// brings Shading, Edges and Outlines with it, which is place 5 of the table.
int SwitchOn(int current, int mode)
{
    if (mode & Wireframe)
        current |= Shading;
    if (mode & HiddenEdges)
        current |= Shading | Edges;
    if (mode & HidingFaces)
        current |= Shading | Edges | Outlines;
    current |= mode;
    if ((mode & (Shading | Edges | Outlines | HidingFaces)) && (current & HiddenEdges))
        current |= Shading | Edges;
    if (mode & Wireframe)
        current &= ~(HidingFaces | HiddenEdges);
    if (mode & (HiddenEdges | HidingFaces))
        current &= ~Wireframe;
    if (mode & HidingFaces)
        current |= HidingFaces;
    return current;
}

// Takes away with a mode those that depend on it. At place 8, switching Shading off also ends
// HidingFaces and HiddenEdges, and leaves AllLines, place 6.
int SwitchOff(int current, int mode)
{
    if (mode & Shading)
        mode |= Wireframe;
    if (mode & (Shading | Edges | Outlines))
        mode |= HidingFaces;
    if (mode & (Shading | Edges))
        mode |= HiddenEdges;
    return current & ~mode;
}

// Pick modes. The third excludes the others.
constexpr int FirstPick = 1, SecondPick = 2, ThirdPick = 4;

// Stream versions

enum class MaterialOpacity { OfPart, Opaque, SeeThrough };

/// What it makes of the parts that have it.
MaterialOpacity GetOpacityOf(const QRTGraphicMaterial* material)
{
    if (!material)
        return MaterialOpacity::OfPart;
    const bool hasProperties = material->GetMaterialPropertiesActivation() == 1;
    const QRTTexturePixelImage* const texture = material->GetTextureImage();
    // Transparency counts only while the material's properties are active. A texture needs both a
    // function from QRTTextureModulateAll on and a transparent image.
    if ((hasProperties && material->GetCoefficient(QRTTransparency) > 0) ||
        (material->GetTextureFunction() >= QRTTextureModulateAll && texture && texture->IsTransparent()))
        return MaterialOpacity::SeeThrough;
    return hasProperties ? MaterialOpacity::Opaque : MaterialOpacity::OfPart;
}

void LetGo(QRTGraphicMaterial* material)
{
    if (!material)
        return;
    material->SubReference();
    material->Destroy();
}

} // namespace

QRT3DRep::QRT3DRep(QRTModelIdentificator& identificator, void* controller) : QRTBoundedRep(identificator, controller) {}

QRT3DRep::QRT3DRep(const QRT3DRep& other)
    : QRTBoundedRep(other),
      _layout(other._layout.load()),
      _material(other._material),
      _geometricModelId(other._geometricModelId),
      _marks(other.GetMarks())
{
    // The copy shares the material, and its destructor gives back one reference, so it has to take
    // one here.
    if (_material)
        _material->AddReference();
}

QRT3DRep& QRT3DRep::operator=(const QRT3DRep& other)
{
    QRTBoundedRep::operator=(other);
    // Comes before the marks are copied: with a null material it clears the mark for valid texture
    // coordinates, which would otherwise wipe out the copied one.
    SetGraphicMaterial(other._material);
    _geometricModelId = other._geometricModelId;
    _marks = other.GetMarks();
    _layout = other._layout.load();
    return *this;
}

QRT3DRep::~QRT3DRep()
{
    LetGo(_material);
}

/// Only the thread of the scene changes them, but for the one mark that says the same whoever notes it.
template <class Change>
void QRT3DRep::ChangeMarks(const Change& change)
{
    // Reads, changes and stores in separate steps: two threads that did this at once could lose a
    // change. Readers get the marks of before or after, not a mixture.
    Marks marks = GetMarks();
    change(marks);
    _marks.store(marks, std::memory_order_relaxed);
}

void QRT3DRep::SetGraphicMaterial(QRTGraphicMaterial* material)
{
    if (material == _material)
        return;
    // Has to look at the former material before LetGo, which may end it.
    if (GetOpacityOf(material) != GetOpacityOf(_material))
        ++shadowChanges;
    if (material)
        material->AddReference();
    LetGo(_material);
    _material = material;
    if (!material) // one from above takes its place
        SetIsValidTC(0);
    LookChanged();
}

void QRT3DRep::SetMaterialInheritance(int mode)
{
    // A material that leaves the opacity to the parts casts the same shadow however it is
    // inherited.
    if (GetOpacityOf(_material) != MaterialOpacity::OfPart && mode != GetMaterialInheritance())
        ++shadowChanges;
    ChangeMarks([=](Marks& marks) {
        // Must come before the next line, since it compares with the former mode. Another mode
        // makes the texture coordinates invalid.
        marks.validTextureCoordinates &= mode == static_cast<int>(marks.materialInheritance);
        marks.materialInheritance = mode;
    });
    LookChanged();
}

void QRT3DRep::SetIsValidTC(int valid)
{
    // Notes the layout for which the coordinates hold, so that GetIsValidTC can tell when the
    // material's layout has changed since.
    if (valid)
        _layout.store(_material ? _material->GetLayout() : 0, std::memory_order_relaxed);
    ChangeMarks([=](Marks& marks) { marks.validTextureCoordinates = valid != 0; });
}

int QRT3DRep::GetIsValidTC() const
{
    const std::uint32_t layout = _material ? _material->GetLayout() : 0;
    // A layout of 0 fits any coordinates. If 3 was noted, a material that now has 5 makes them
    // invalid although the mark is still set.
    return GetMarks().validTextureCoordinates && (!layout || layout == _layout.load(std::memory_order_relaxed));
}

void QRT3DRep::SetNamingContext(int context)
{
    ChangeMarks([=](Marks& marks) { marks.namingContext = context; });
    LookChanged();
}

void QRT3DRep::SetLayerNumber(int layer)
{
    // Compares the stored values rather than the argument, so setting the same layer again counts
    // no shadow change.
    const int former = GetLayerNumber();
    ChangeMarks([=](Marks& marks) { marks.layer = layer; });
    if (GetLayerNumber() != former)
        ++shadowChanges;
    LookChanged();
}

int QRT3DRep::GetLayerNumber() const
{
    const std::uint32_t layer = GetMarks().layer;
    return layer == NoLayer ? -1 : static_cast<int>(layer);
}

void QRT3DRep::SetViewMode(int mode, int on, int flag)
{
    const int current = ViewModes[GetMarks().viewMode];
    const int wanted = on ? SwitchOn(current, mode) : SwitchOff(current, mode);
    // Finds the first match, so 0 gives place 0 and not one of the unused places at the end.
    const int* const found = std::find(std::begin(ViewModes), std::end(ViewModes), wanted);
    ChangeMarks([=](Marks& marks) {
        marks.viewMode = found != std::end(ViewModes) ? found - ViewModes : 0;
        // Switching a mode off keeps the flag of the last one that was switched on.
        if (on)
            marks.viewFlag = flag;
    });
    if (ViewModes[GetMarks().viewMode] != current)
        ++shadowChanges;
    LookChanged();
}

int QRT3DRep::ViewMode(int mask, int* flag) const
{
    const Marks marks = GetMarks();
    if (flag)
        *flag = marks.viewFlag;
    return ViewModes[marks.viewMode] & mask;
}

void QRT3DRep::SetRepPickMode(int mode, int on)
{
    ChangeMarks([=](Marks& marks) {
        // With a mixed mode the first two win: 5 adds only 1. The mode 4 alone replaces what was
        // there.
        if (!on)
            marks.pickMode &= ~mode;
        else if (mode & (FirstPick | SecondPick))
            marks.pickMode |= mode & (FirstPick | SecondPick);
        else if (mode & ThirdPick)
            marks.pickMode = ThirdPick;
    });
}

QRTOutlineBuilder* QRT3DRep::GetOutlineBuilder()
{
    return nullptr;
}

int QRT3DRep::IsUVMeshToCompute()
{
    return 0;
}

// --- Stream ----------------------------------------------------------------------------------------------------------

/// Materials that several reps hold are written once, and by their index from then on.
void QRT3DRep::Stream(QRTStreamer& streamer, int withTag)
{
    QRTBoundedRep::Stream(streamer, withTag);
    const int version = streamer.GetCurrentVersion();
    if (version >= QRTStreamVersion::Decorations) {
        streamer.WriteLong(_geometricModelId);
        // Writes the mark as it is stored, not the -1 of GetLayerNumber, so UnStream can put it
        // back directly.
        streamer.WriteShort(static_cast<short>(GetMarks().layer));
    }
    if (version >= QRTStreamVersion::NamingContexts)
        streamer.WriteChar(GetMarks().namingContext);

    streamer.WriteChar(_material != nullptr);
    if (!_material)
        return;
    // One reference is this rep's own; more mean that others hold the material too. Of two reps
    // that share one, the first writes index and material, the second only the same index.
    const bool isShared = _material->GetReferenceNumber() > 1;
    streamer.WriteChar(isShared);
    int index = isShared ? streamer.FindIndex(_material) : -1;
    const bool isWritten = index >= 0;
    if (isShared) {
        if (!isWritten)
            index = streamer.RegisterObject(_material);
        streamer.WriteInt(index);
    }
    if (!isWritten)
        _material->Stream(streamer, 0);
    // Reached only with a material. ReadMaterial reads it last, for the same reason.
    if (version >= QRTStreamVersion::MaterialKinds)
        streamer.WriteInt(GetMarks().materialInheritance);
}

void QRT3DRep::UnStream(QRTStreamer& streamer)
{
    QRTBoundedRep::UnStream(streamer);
    const int version = streamer.GetCurrentVersion();
    if (version >= QRTStreamVersion::Decorations) {
        int id = 0;
        short layer = 0;
        streamer.ReadLong(id);
        streamer.ReadShort(layer);
        _geometricModelId = id;
        ChangeMarks([=](Marks& marks) { marks.layer = layer; });
    }
    if (version >= QRTStreamVersion::NamingContexts) {
        char context = 0;
        streamer.ReadChar(context);
        ChangeMarks([=](Marks& marks) { marks.namingContext = context; });
    }
    char hasMaterial = 0;
    streamer.ReadChar(hasMaterial);
    if (hasMaterial == 1)
        ReadMaterial(streamer);
}

void QRT3DRep::ReadMaterial(QRTStreamer& streamer)
{
    const std::optional<int> index = QRTInternal::ReadSharedIndex(streamer);
    if (streamer.IsCorrupted())
        return;

    // A known index means that the material was read before and no body follows. With a new index,
    // or none, the body comes next and must be read to keep the stream in step.
    if (index && streamer.IsValidIndex(*index)) {
        auto* const material = static_cast<QRTGraphicMaterial*>(
            streamer.GetMultiRefObject(*index, QRTStreamer::SharedMaterial)); // null: of another kind, and corrupted
        SetGraphicMaterial(material);
    } else {
        auto* const material = new QRTGraphicMaterial;
        material->UnStream(streamer);
        SetGraphicMaterial(material);
        if (index)
            streamer.AddMultiRefObject(material, *index, QRTStreamer::SharedMaterial,
                                       std::make_shared<QRTInternal::HeldMaterial>(material));
    }
    // Streams from before MaterialKinds hold no such number, and get 1.
    int inheritance = 1;
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::MaterialKinds)
        streamer.ReadInt(inheritance);
    // Sets the mark directly: unlike SetMaterialInheritance, this neither touches the validity of
    // texture coordinates nor counts a shadow change.
    ChangeMarks([=](Marks& marks) { marks.materialInheritance = inheritance; });
}

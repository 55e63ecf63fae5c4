/*
 * Replays recorded entries, an opcode in _types with a 64-bit word in _values. DrawDL picks the
 * entries of one type and gives them to a Player, whose PlayRange sends matrices, state and
 * primitives to their own methods. Matrices change the render that the following entries are drawn
 * with, and state entries leave values behind for later ones, so the order of a stream counts.
 * Leaves and bags that the render doesn't draw itself are played by an inner Player, which starts
 * on the render of the current level.
 */
#include "renders/StreamPlayer.h"
#include "card/QRTDriver.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRTLeafBlock.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <bit>

// How one stream of a display list reaches the render: entry by entry, and runs of edges and faces in one call.

namespace {

// What a driver draws in runs
constinit QRTDriverSwitch edgeRuns(4), faceRuns(5);

/// Primitives that an effect may draw in a way of its own.
constexpr bool MayHaveEffect(std::uint32_t opcode)
{
    // The ranges below rest on the order of the opcodes: one that is added between two bounds is
    // taken in.
    switch (opcode) {
    case QRTDrawVizUVLine3D:
    case QRTDrawEdge3D:
    case QRTDrawVizUVEdge3D:
    case QRTDrawBufferedEdge3D:
    case QRTDrawPrimitiveSet:
        return true;
    default:
        return (QRTDrawFace3D <= opcode && opcode <= QRTDrawCurvedPipe3D) ||
               (QRTDrawMirror3D <= opcode && opcode <= QRTDrawMirror3D2D);
    }
}

float AsFloat(std::uint64_t word)
{
    // The low half holds the bits of the float, not its value as a number: 0x3F800000 is read as
    // 1.
    return std::bit_cast<float>(static_cast<std::uint32_t>(word));
}

/// A scale from one on stands as it is, a fraction as negative millionths.
float ReadToleranceScale(int recorded)
{
    // 2 stays 2, and -250000 becomes 0.25.
    constexpr float Millionth = 1e-6f;
    return recorded >= 1 ? static_cast<float>(recorded) : -static_cast<float>(recorded) * Millionth;
}

} // namespace

// The switches are read once, so a change doesn't reach a player that has started.
QRTDrawRender::Player::Player(QRTDrawRender& render, QRTVizElementType type, const QRTDisplayList::Recorded& entries,
                              bool hasDialog)
    : _render(render),
      _support(*render._support),
      _type(type),
      _count(entries.count),
      _entries(entries),
      _values(entries.values),
      _types(entries.types),
      _hasDialog(hasDialog),
      _is3D(render._viewpoint3D),
      _isInterruptible(render._viewpoint3D && render._viewpoint3D->IsMain3DViewpoint() && _support.GetUseTimer()),
      _drawsEdgeRuns(edgeRuns.IsOn()),
      _drawsFaceRuns(faceRuns.IsOn() && !_support.GetOcclusionMode())
{
    // The lowest level is the render itself, and PopLevel never takes it away.
    _levels[0] = &render;
}

bool QRTDrawRender::Player::IsInterrupted() const
{
    return _isInterruptible && _support.GetInterruptDraw();
}

void QRTDrawRender::Player::Play()
{
    using enum QRTViewMode::Bit;
    if (_isInterruptible && _type == QRTInDepth && _support.ViewMode(Shading) && !_support.ViewMode(HidingFaces))
        return; // no time for lines on faces
    PlayRange(0, _count);
    // After an early return from PlayRange, or pushes without a pop, the render would otherwise
    // stay below a matrix.
    while (_depth > 0)
        PopLevel();
}

void QRTDrawRender::Player::PlayRange(int first, int end)
{
    const auto isOfCluster = [](std::uint32_t opcode) {
        return QRTClusterBlock <= opcode && opcode <= QRTEndClusterSphere;
    };
    for (int i = first; i < end; ++i) {
        const std::uint32_t opcode = _types[i];
        // Matrices come before the tests for interruption and dialogs, so that pushes and pops
        // still pair up when what lies between them is left out.
        if (QRTPushMatrix4 <= opcode && opcode <= QRTPopMatrix) {
            i = PlayMatrix(i);
            continue;
        }
        if (IsInterrupted() && !isOfCluster(opcode))
            continue;
        // Ends the whole range, not only this entry; Play pops the levels that are still open.
        if (_isInDialog && _render._filtersDialog)
            return;
        // State is played even while primitives are skipped, since entries behind the skipped part
        // may rely on it. Each method answers the last entry it used up, and the loop goes on
        // behind that one.
        if (!QRTIsPrimitive(opcode))
            i = PlayState(i);
        else if (!_isSkipped)
            i = PlayPrimitive(i, end);
    }
}

// Each of the following answers the last entry that it played.

/// Matrices keep their order, whatever is left out between them.
int QRTDrawRender::Player::PlayMatrix(int i)
{
    const std::uint32_t opcode = _types[i];
    const std::uint64_t word = _values[i];
    if (!HasEffectPass(false, i))
        return i;
    // When _levels is full, further pushes are only counted, and PopLevel takes that count down
    // first. After two pushes too many, two pops change nothing and the third one leaves the
    // level.
    if (opcode == QRTPopMatrix)
        PopLevel();
    else if (_depth + 1 == MostLevels)
        ++_ignoredLevels;
    else if (opcode == QRTPushMatrix4)
        PushLevel(GetRender().PushMatrix(*AsPointer<const QRT4x4Matrix>(word)));
    else
        PushLevel(GetRender().PushMatrix(*AsPointer<const QRT3x3Matrix>(word)));
    return i;
}

int QRTDrawRender::Player::PlayPrimitive(int i, int end)
{
    const std::uint32_t opcode = _types[i];
    const std::uint64_t word = _values[i];
    if (MayHaveEffect(opcode))
        HasEffectPass(true, i);
    if (opcode == QRTDrawEdge3D && _drawsEdgeRuns)
        return PlayEdges(i, end);
    if (opcode == QRTDrawFace3D || opcode == QRTDrawPlanarFace3D)
        return PlayFaces(i, end);

    // The calls in QRT_DISPLAY_LIST_PRIMITIVES use these names. In a 2D stream the two 3D pointers
    // are null.
    QRTDrawRender& render = GetRender();
    QRTViewpoint* const view = _viewpoint;
    QRTViewport* const port = _viewport;
    auto* const view3D = _is3D ? static_cast<QRT3DViewpoint*>(view) : nullptr;
    auto* const port3D = _is3D ? static_cast<QRT3DViewport*>(port) : nullptr;
    switch (opcode) {
#define QRT_PLAY(Name, Code, Type, Call)                                                                               \
    case Code: {                                                                                                       \
        Type& value = *AsPointer<Type>(word);                                                                          \
        Call;                                                                                                          \
        break;                                                                                                         \
    }
        QRT_DISPLAY_LIST_PRIMITIVES(QRT_PLAY)
#undef QRT_PLAY
    }
    return i;
}

/// What entries between primitives change, and what they bring along.
int QRTDrawRender::Player::PlayState(int i)
{
    const std::uint32_t opcode = _types[i];
    const std::uint64_t word = _values[i];
    QRTDrawRender& render = GetRender();
    // clang-format off
    switch (opcode) {
    case QRTColorWord:
    // Waits for a later entry that needs more than its own word: InheritLook takes it as the
    // color, QRTCutSolid as the last of its values.
    case QRTPendingValue:        _pending = static_cast<std::uint32_t>(word); break;
    case QRTLookWord:            render.SetCurrentAttribute(AsInt(word), GetPendingValue()); break;
    case QRTInheritedLookWord:   _inherited = {static_cast<std::uint32_t>(word), _inherited.GetColorWord()}; break;
    case QRTInheritedKinds:      InheritLook(AsInt(word)); break;
    case QRTMaterial:            if (HasEffectPass(false, i)) SetMaterial(word); break;
    case QRTVertexBuffer:        render.SetCurrentVertexBuffer(AsPointer<QRTVizVertexBuffer>(word)); break;
    case QRTBufferedFaceIndex:   _faceIndex = AsInt(word); break;

    case QRTViewpointCopy:       _viewpoint = AsPointer<QRTViewpoint>(word); break;
    case QRTViewportCopy:        _viewport = AsPointer<QRTViewport>(word); break;
    // The low half of the word is the first argument, the high half begins the pair:
    // 0x0000000200000007 gives 7 and 2.
    case QRTCutSolid:            render.BeginSolid(static_cast<std::uint32_t>(word), {static_cast<std::uint32_t>(word >> 32), _pending}); break;
    case QRTCutWalls:            render.SetWallsOfSolid(*AsPointer<const QRTInternal::SolidWalls>(word)); break;
    case QRTReferenceValue:      render._referenceValue = AsInt(word); break;
    // The word is an address, so the number is read when the stream is played, not when it was
    // recorded.
    case QRTTextCounter:         render._geomTextNumber = *AsPointer<const int>(word); break;
    case QRTRefinement:          render.ActivateRefinement(static_cast<unsigned>(word)); break;
    case QRTQuality:             render.SetQuality(AsFloat(word)); break;
    case QRTToleranceScale:      render._toleranceScale = ReadToleranceScale(AsInt(word)); break;

    case QRTPolygonMode:         render.SetPolygonMode(AsInt(word)); break;
    case QRTPolygonOffset:       render.SetPolygonOffset(AsInt(word)); break;
    case QRTClippingMode:        render.SetClippingMode(AsInt(word)); break;
    case QRTAllElementsInZ:      SetAllElementsInZ(AsInt(word)); break;
    case QRTFurtiveFlag:         render._furtive = AsInt(word); break;
    case QRTColorMask:           render.SetColorMask(_render._onlyHides ? 0 : AsInt(word)); break;
    case QRTInside:              render.SetInside(AsInt(word)); break;
    case QRTDialog:              SetDialog(AsInt(word)); break;
    case QRTRepViewMode:         PlayViewMode(i); break;
    case QRTScissor:             render.DrawScissor(AsPointer<float>(word), _inherited); break;
    case QRTEndScissor:          render.EndDrawScissor(); break;

    case QRTClusterBlock:
    case QRTClusterSphere:
    case QRTEndClusterSphere:    PlayCluster(opcode, word); break;
    case QRTLeaves:              PlayLeaves(_entries.GetLeaves(i)); break;
    // PlayState also runs while primitives are skipped, so what draws has to ask for that itself;
    // PlayLeaves and PlayBag do it inside.
    case QRTSheetPages:          if (!_isSkipped) render.DrawPages(_entries.GetPages(i)); break;
    case QRTBagAsAWhole:         PlayBag(_entries.GetBag(i)); break;

    case QRTClippingPlanes:      return PlayCut(&Player::PlayClippingPlanes, i, QRTEndClippingPlanes);
    case QRTClippingSections:    return PlayCut(&Player::PlaySections, i, QRTEndClippingSections);
    case QRTSubClippingSections: return PlayCut(&Player::PlaySubSections, i, QRTEndSubClippingSections);
    }
    // clang-format on
    return i;
}

// --- Levels ------------------------------------------------------------------------------------------------------------

void QRTDrawRender::Player::PushLevel(QRTRender* level)
{
    // Without a new render the level repeats the current one, so that its pop still finds an
    // entry.
    _levels[_depth + 1] = level ? static_cast<QRTDrawRender*>(level) : &GetRender();
    ++_depth;
}

void QRTDrawRender::Player::PopLevel()
{
    if (_ignoredLevels > 0) {
        --_ignoredLevels;
        return;
    }
    if (_depth == 0)
        return;
    // The level is taken before _depth falls, because the render above it does the pop.
    QRTDrawRender* const level = _levels[_depth--];
    GetRender().PopMatrix(level);
}

// --- Runs --------------------------------------------------------------------------------------------------------------

/// Answers the last entry of the run.
int QRTDrawRender::Player::PlayEdges(int i, int end)
{
    // With edges at 4, 5 and 6 and a face at 7, next stops at 7: three edges go out in one call
    // and the answer is 6.
    int next = i + 1;
    while (next < end && _types[next] == QRTDrawEdge3D)
        ++next;
    // A run is handed over in place, its words read as an array of pointers. That needs pointers
    // as wide as a word.
    if (next - i == 1)
        GetRender().Draw3DEdge(*AsPointer<QRT3DEdgeGP>(_values[i]));
    else
        GetRender().Draw3DEdges(const_cast<QRT3DEdgeGP**>(reinterpret_cast<QRT3DEdgeGP* const*>(_values + i)), next - i,
                                0);
    return next - 1;
}

int QRTDrawRender::Player::PlayFaces(int i, int end)
{
    const auto isFace = [this](int place) {
        return _types[place] == QRTDrawFace3D || _types[place] == QRTDrawPlanarFace3D;
    };
    int next = i + 1;
    if (_drawsFaceRuns)
        while (next < end && isFace(next))
            ++next;
    // Planar and other faces may mix in a run, so their opcodes go along to tell them apart.
    if (next - i > 1)
        GetRender().Draw3DFaces(const_cast<QRT3DFaceGP**>(reinterpret_cast<QRT3DFaceGP* const*>(_values + i)), next - i,
                                const_cast<int*>(reinterpret_cast<const int*>(_types + i)));
    else if (_types[i] == QRTDrawFace3D)
        GetRender().Draw3DFace(*AsPointer<QRT3DFaceGP>(_values[i]));
    else
        GetRender().Draw3DPlanarFace(*AsPointer<QRT3DPlanarFaceGP>(_values[i]));
    return next - 1;
}

/// What follows writes its look.
void QRTDrawRender::Player::PlayLeaves(std::span<const QRTLeafRun> leaves)
{
    QRTDrawRender& render = GetRender();
    // DrawLeaves answers how many leaves it took from the front. If it takes two of five, the
    // third is written out and played, and the next round starts with the last two. Every full
    // round uses up at least one leaf, so the loop ends.
    while (!_isSkipped && !leaves.empty() && !IsInterrupted()) {
        leaves = leaves.subspan(render.DrawLeaves(leaves));
        if (leaves.empty())
            return;
        QRTLeafView levels;
        // Only blocks with levels need the view; otherwise, or without a 3D view, the default
        // stays.
        if (const QRT3DViewpoint* const view = leaves[0].block->kinds->hasLevels ? render.Get3DViewpoint() : nullptr)
            levels = {*view, render._modelSag, render._sagPrecision};
        // Has to outlive the Play below, which reads its entries.
        const QRTDisplayList::WrittenLeaves written(leaves[0], _type, render.GetInheritedKinds(), levels);
        Player(render, _type, written.Get(), _hasDialog).Play();
        leaves = leaves.subspan(1);
    }
}

/// Who knows the bag from the last time draws it without a look at what it holds.
void QRTDrawRender::Player::PlayBag(const QRTWholeBag& bag)
{
    QRTDrawRender& render = GetRender();
    if (_isSkipped || IsInterrupted() || render.DrawBagAgain(bag))
        return;
    Player(render, _type, QRTDisplayList::GetRecorded(bag, _type), _hasDialog).Play();
    // Learns whether the bag was played to its end, since an interruption may have left out a
    // part.
    render.EndBag(bag, !IsInterrupted());
}

// --- State -------------------------------------------------------------------------------------------------------------

void QRTDrawRender::Player::InheritLook(int kinds)
{
    _inherited = QRTGraphicAttributeSet(_inherited.GetLookWord(), _pending);
    GetRender().InheritAttributes(&_inherited, kinds);
}

void QRTDrawRender::Player::SetDialog(int isOpen)
{
    if (!_hasDialog)
        return;
    // Filtered dialogs get no transparency, as PlayRange stops before their primitives.
    _isInDialog = isOpen != 0;
    if (!_render._filtersDialog)
        GetRender().SetAlphaTransparency(isOpen);
}

void QRTDrawRender::Player::SetAllElementsInZ(int on)
{
    QRTDrawRender& render = GetRender();
    // Asks for the old mode, so it has to come before the new one is set.
    if (QRTFirstPriority <= _type && _type <= QRTLastPriority && !on && render.IsAllElementInZMode())
        render.SetPolygonOffset(1);
    render.SetAllElementInZMode(on);
}

void QRTDrawRender::Player::SetMaterial(std::uint64_t word)
{
    // These words are marks, not addresses: 1 takes the material away, 2 leaves the current one,
    // as a lock of 1 does for any word.
    constexpr std::uint64_t None = 1, AsItIs = 2;
    if (_render._materialLock == 1 || word == AsItIs)
        return;
    QRTGraphicMaterial* const material = word == None ? nullptr : AsPointer<QRTGraphicMaterial>(word);
    // The qualified call below runs QRTRender's own version, past any override.
    if (!QRTGetShaderMode())
        GetRender().SetCurrentMaterial(material);
    else
        GetRender().QRTRender::SetCurrentMaterialShader(material);
}

void QRTDrawRender::Player::DrawMirror(QRT3DMirrorGP& mirror, unsigned dimension)
{
    // Rests on the order of the element types: up to QRTOccluderSurfaces a mirror is drawn as a
    // plain face.
    if (_type <= QRTOccluderSurfaces)
        GetRender().Draw3DFace(mirror);
    else
        GetRender().Draw3DMirror(mirror, dimension);
}

// --- Streams -----------------------------------------------------------------------------------------------------------

void QRTDrawRender::DrawDL(QRTDisplayList& displayList, QRTVizElementType type)
{
    _playedType = type;
    const int geometry = displayList.ContainsGeometry(type);
    if (!_support || !geometry)
        return;
    // A render that draws both leaves and pages gets the entries of GetRecorded. Any other gets
    // the arrays of GetList and GetTypes, with null for the last two members.
    const QRTDisplayList::Recorded entries =
        DrawsLeaves(type) && DrawsPages(type)
            ? displayList.GetRecorded(type)
            : QRTDisplayList::Recorded{displayList.GetList(type, 0), displayList.GetTypes(type, 0),
                                       displayList.GetNbElem(type), nullptr, nullptr};
    // With any other value but 0 the list is played too, but SetDialog ignores its dialog entries.
    constexpr int WithDialog = 2;
    Player(*this, type, entries, geometry == WithDialog).Play();
}

void QRTDrawRender::DrawDLL(const list<QRTPooledDisplayList>& lists, QRTVizElementType type)
{
    // A null list ends the loop, so the lists behind it aren't drawn.
    for (QRTPooledDisplayList* displayList : lists) {
        if (!displayList)
            return;
        DrawDL(*displayList, type);
    }
}

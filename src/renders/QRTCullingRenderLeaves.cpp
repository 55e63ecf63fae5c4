/*
 * Draws the simple leaves of a bag as prepared blocks, and declines where the current modes forbid
 * that. DrawLeavesOf is the way in: GetLeafForm turns the modes into a form or refuses, and
 * _leafForm keeps it for the bags below. DrawLeaves then records a whole bag, goes through its
 * pages, or hands a block to DrawBlock, which returns to DrawLeaves through DrawOther for groups
 * among the leaves. Frustum, size, layers and occlusion thin out the leaf numbers on the way.
 * Highlighted leaves take another path, through groups that DrawLitLeaves descends.
 */
#include "card/QRTDriver.h"
#include "foundation/DeepTrees.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ShadowChanges.h"
#include "looks/ViewModes.h"
#include "renders/Occlusion.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/LitLeaves.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"
#include "reps3d/QRTSorted3DBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "reps3d/ShownLeaves.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/ForcedLevel.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <utility>

// The simple leaves of a bag are culled and recorded together. All that would look at one of them by itself, and could
// treat it in another way than its neighbours, keeps the walk on the ordinary road.

using QRTInternal::SceneCamera;

using namespace QRTInternal;

namespace {

/// Bags lie scattered in memory: what the next ones need is on its way while this one is drawn.
void FetchAhead(const std::vector<QRTLeafBlock::Other>& others, std::span<const std::uint32_t> seen)
{
    // The fetch has two stages: the packer object is asked for eight places ahead, so that it has
    // probably arrived when Prefetch reads it at three places ahead. The span starts at the
    // current group, so with ten groups left entries 8 and 3 are fetched, and with three left
    // nothing is.
    constexpr std::size_t Blocks = 3, Packers = 8;
    if (Packers < seen.size())
        __builtin_prefetch(others[seen[Packers]].packer);
    if (Blocks < seen.size() && others[seen[Blocks]].plainBag)
        others[seen[Blocks]].packer->Prefetch();
}

/// What is drawn into one of these streams isn't seen through what stands before it.
constexpr std::uint64_t InDepth = QRTDisplayList::Surfaces | QRTDisplayList::Only(QRTInDepth);

// Gathers the streams of a whole bag into one bit set, so that a single mask tells whether any of
// them lies outside InDepth.
std::uint64_t GetStreams(const QRTWholeBag& bag)
{
    std::uint64_t streams = 0;
    for (const QRTWholeBag::Stream& stream : bag.GetStreams())
        streams |= QRTDisplayList::Only(static_cast<int>(stream.number));
    return streams;
}

} // namespace

std::optional<QRTLeafForm> QRTCullingRender::GetLeafForm() const
{
    static constinit QRTDriverSwitch tellsInside(150);
    // One condition that fails sends the whole bag down the ordinary road. Switch 150 is the one
    // under which SetInside records each change of the inside state; blocks leave no such record.
    // The matrix depth must leave room for at least one more push.
    const bool areAsUsual = _usesLeafBlocks && _displayList && showSpace && _viewport3D && IsFullList() &&
                            _plmViewMode < 0 && !_elementTypeOverride && !_inheritanceState.filter && !_furtive &&
                            !_allElementsInZ && AreMArkerElementsDisabled() == AreLineicElementsDisabled() &&
                            !_backgroundDepth && !_spritesActivated && _placesInBlock.empty() &&
                            (_sections.empty() || CutsAllAtOnce()) && _2DMode == QRT2DModeOff &&
                            _references[_referenceTop] == 0 && _matrixDepth < MostMatrices && !MarksHidden() &&
                            !_support->GetSeeThruMode() && !_support->GetBoxNbPlane() && !tellsInside.IsOn() &&
                            !ForcedLevel(_support->GetOGLRenderDrawMode()).isOn;
    if (!areAsUsual || !(_viewMode & AnyForm) || _viewMode & (WithoutHidden | IsoLines) || _switchedOff & Transparent)
        return {};
    // From here on the modes are written into the form, by which packers are chosen with For.
    // Whatever changes the look of a packed leaf has to be told by the form or refused above, or
    // else leaves packed for another look would be drawn.
    QRTLeafForm form{GetPieceView()};
    form.showsEdgesAlone = _viewMode & Edges && !(_viewMode & Shading);
    form.showsOutlines = _viewMode & Outlines;
    form.outlinesAll = form.showsOutlines && _viewMode & HidingFaces;
    form.marksHiddenLines = form.outlinesAll && _viewMode & HiddenEdges;
    constexpr int OnFaces = Shading | Edges; // see QRTDrawRender::SetInheritedColor
    // This asks the view mode of the support, not _viewMode. Both bits of OnFaces must be set and
    // HidingFaces clear: shading with edges passes, shading alone doesn't.
    form.showsBlackLines = (_support->GetViewMode() & (OnFaces | HidingFaces)) == OnFaces;
    form.showsLinesAlone = _viewMode & HidingFaces;
    form.hidesGlass = form.showsLinesAlone && !_opaqueFaces && !_displayList->IsCutOpen();
    form.hidesPoints = _viewMode & WithoutPoints;
    form.hidesLines = AreLineicElementsDisabled();
    constexpr int OfElements = HiddenEdges | IsoLines | BlendedEdges | WithoutBlendedEdges | FacesAlone | EdgesAlone |
                               WithoutFaces | EdgesInFaceColor | WithoutLines;
    form.packsBodies = !(_viewMode & OfElements) && !_showsBorderEdges;
    form.showsFaces = _viewMode & Shading;
    form.showsEdges = _viewMode & Edges;
    form.areFacesLit = form.showsFaces && !(_viewMode & HidingFaces);
    form.areEdgesAlike = form.showsLinesAlone && _support->ViewMode(WithoutHidden);
    form.takesLineType = form.showsOutlines && LineTypeInheritance() > 0;
    // Such a form carries no material, so a current one could not be told from none: the ordinary
    // road takes over.
    if (!form.showsMaterials && !form.showsLinesAlone)
        return _currentMaterial ? std::nullopt : std::optional(form);
    if (_currentMaterial && _currentMaterial->HasTextureOrEffect())
        return {};
    form.material = _currentMaterial;
    form.materialInheritance = static_cast<std::uint8_t>(GetInheritedMaterialMode());
    // The counters make a form taken after a change differ from one taken before it. Changes of
    // holes don't count where materials are shown, hence the 0.
    form.materialChanges = QRTGraphicMaterial::CountKindChanges();
    form.holeChanges = form.showsMaterials ? 0 : QRTInternal::holeChanges.load();
    return form;
}

// Compares the radii with the size limit at the far and the near end of the bounds. With a culling
// of 0.01, a depth of 100 and an outer radius of 20, a smallest radius of 1.2 or more gives Large,
// a largest one below 0.8 gives Small, and the rest is Mixed. If the eye is within the bounds, the
// near limit is negative and nothing is Small. Without perspective both limits are the same.
QRTCullingRender::Sizes QRTCullingRender::GetSizes(const QRTLeafBounds& all) const
{
    const float depth = _camera.GetDepth(all.center), radius = _camera.IsPerspective() ? all.outerRadius : 0;
    if (all.smallestRadius >= _modelCulling * (depth + radius))
        return Sizes::Large;
    const bool hasPoints = all.smallestRadius == 0; // are never too small
    return !hasPoints && all.largestRadius < _modelCulling * (depth - radius) ? Sizes::Small : Sizes::Mixed;
}

// Tries to settle the whole block by its bounds before the spheres are sieved one by one. A caller
// that passes inside vouches that the block is in the frustum, and both frustum tests of the
// bounds are then skipped.
QRTChosenLeaves QRTCullingRender::ChooseLeaves(const QRTLeafBlock& block, int inside) const
{
    const QRTLeafBounds& all = block.bounds;
    if (block.count == 0 || (!inside && _camera.IsOutside(all.center, all.outerRadius)))
        return {};
    const Sizes sizes = GetSizes(all);
    if (sizes == Sizes::Small)
        return {};
    if (sizes == Sizes::Large && (inside || _camera.IsInside(all.center, all.outerRadius)))
        return block.GetAll();
    // Where all are large enough the sieve gets a limit of 0 and has just the frustum left to
    // test.
    const SceneCamera::Sieve sieve(_camera, sizes == Sizes::Large ? 0 : _modelCulling, all.center, all.outerRadius);
    const std::span<const std::uint32_t> seen = sieve.GetVisible(block.spheres.GetFours(), _displayList->GetArena());
    return {seen.data(), 0, static_cast<std::uint32_t>(seen.size())};
}

// For a 3D bag, false means that nothing was recorded and the caller still has to draw it.
bool QRTCullingRender::DrawLeavesOf(QRTRep& rep, int inside)
{
    if (!rep.IsA3DRep())
        return DrawPagesOf(static_cast<const QRT2DBagRep&>(rep), inside);
    if (rep.GetMetaObject() == QRTSorted3DBagRep::MetaObject())
        return DrawHighlighted(static_cast<QRTSorted3DBagRep&>(rep), inside);
    // The class is compared exactly, so a class derived from the plain bag isn't taken for one,
    // whatever it draws in addition.
    if (rep.GetMetaObject() != QRT3DBagRep::MetaObject() || rep.GetChildren()->IsEmpty())
        return false;
    const std::optional<QRTLeafForm> form = GetLeafForm();
    if (!form || HasFiltersConcerning(rep))
        return false;
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    // Bags further down read _leafForm, so it is set before the walk and put back after it, in
    // case this walk runs inside another one.
    const QRTLeafForm former = std::exchange(_leafForm, *form);
    DrawLeaves(bag, bag.GetPacker().For(_leafForm), inside);
    _leafForm = former;
    return true;
}

/// False: they show more than their own faces, edges and outlines.
bool QRTCullingRender::DrawHighlighted(QRTSorted3DBagRep& highlighted, int inside)
{
    if (highlighted.GetChildren()->IsEmpty()) {
        highlighted.DropLitLeaves();
        return false;
    }
    const QRT3DBagRep* const scene = highlighted.GetScene();
    const bool showsWires = _viewMode & HidingFaces && !(_viewMode & Outlines); // in place of faces
    // GetLeafForm is asked only if all of this holds. A form therefore implies a scene, which the
    // filter test below dereferences.
    const bool isUsual = scene && !(_viewMode & HiddenEdges) && !showsWires && !ClosesSolids() &&
                         !_inheritedTransparency && !QRTGetNoZBufferSelectionMode();
    const std::optional<QRTLeafForm> form = isUsual ? GetLeafForm() : std::nullopt;
    if (!form || HasFiltersConcerning(*scene))
        return false;
    LitLeaves& lit = highlighted.GetLitLeaves();
    lit.Follow(highlighted, *scene, *form);
    if (lit.GetGroups().empty())
        return false;
    // The highlight is inherited around the groups, starting with group 0 as their root. It ends
    // before the others are drawn, since these draw themselves in the ordinary way.
    InheritAttributes(&lit.GetLook(), QRTInheritance::Highlight);
    DrawLitLeaves(lit, 0);
    InheritAttributes(&lit.GetLook(), QRTInheritance::End(QRTInheritance::Highlight));
    for (QRTRep* const rep : lit.GetOthers())
        rep->Draw(*this, inside);
    return true;
}

// Draws a group and, by recursion, the groups below it. Matrix and filter are opened in this order
// and closed in the reverse one, so that both apply to leaves, pieces and lower groups alike. The
// test for hidden layers comes first, while there is nothing to undo.
void QRTCullingRender::DrawLitLeaves(const LitLeaves& lit, std::uint32_t number)
{
    const LitLeaves::Group& group = lit.GetGroups()[number];
    if (GetHiddenLayers().any() && IsOnOneOf(GetHiddenLayers(), *group.bag))
        return;
    const bool isPlaced = group.matrix && !group.matrix->IsIdentity();
    if (isPlaced)
        QRTCullingRender::PushMatrix(*group.matrix);
    if (group.filter)
        group.filter->BeginContent(*this);
    if (!group.leaves.empty()) {
        // Culling picks from the whole block, of which the group may own just a part: the
        // intersection with its leaves takes out the others. Layers cost a second intersection,
        // made only if the block has a leaf on a hidden one.
        QRTChosenLeaves chosen = LeaveOutLayers(ChooseLeaves(*group.block, 0), group.leaves);
        if ((group.block->kinds->layers & GetHiddenLayers()).any())
            chosen = LeaveOutLayers(chosen, group.GetShown(GetHiddenLayers()));
        _displayList->AddLeaves(*group.block, chosen);
    }
    for (const LitPiece& piece : group.pieces)
        DrawLitPiece(piece);
    for (const std::uint32_t below : group.below)
        DrawLitLeaves(lit, below);
    if (group.filter)
        group.filter->EndContent(*this);
    if (isPlaced)
        QRTCullingRender::PopMatrix(this);
}

void QRTCullingRender::DrawLitPiece(const LitPiece& piece)
{
    // The sphere is tested before the piece's own matrix is pushed, so its centre has to be in the
    // coordinates of the group.
    if (_camera.IsOutside(piece.center, piece.radius) ||
        (GetHiddenLayers().any() && piece.IsOnOneOf(GetHiddenLayers())))
        return;
    const QRTGraphicAttributeSet& lit = piece.element->GetGraphicAttributeSet();
    InheritAttributes(&lit, QRTInheritance::End(QRTInheritance::Highlight)); // the last piece may have left its colour
    InheritAttributes(&lit, QRTInheritance::Highlight);
    QRTCullingRender::PushMatrix(piece.matrix);
    // The piece's own look goes on top of the highlight and is ended before the matrix is popped.
    // The highlight stays open: the next piece renews it, and DrawHighlighted ends the last one.
    InheritAttributes(&piece.look.attributes, piece.look.inheritance);
    piece.element->DrawLeaf(*this);
    InheritAttributes(&piece.look.attributes, QRTInheritance::End(piece.look.inheritance));
    QRTCullingRender::PopMatrix(this);
}

/// Both are ascending.
QRTChosenLeaves QRTCullingRender::LeaveOutLayers(const QRTChosenLeaves& chosen,
                                                 std::span<const std::uint32_t> shown) const
{
    // The result can't be longer than the shorter of the two lists, so this much room is enough
    // for either branch.
    const std::size_t most = std::min<std::size_t>(chosen.count, shown.size());
    auto* const both = static_cast<std::uint32_t*>(_displayList->GetArena().Allocate(most * sizeof(std::uint32_t)));
    std::uint32_t* end = both;
    if (chosen.numbers) {
        end = std::ranges::set_intersection(std::span(chosen.numbers, chosen.count), shown, both).out;
    } else {
        // A range without numbers needs just its two ends looked up. For first 10 and count 5, a
        // shown list of 3, 11, 14, 15 gives 11 and 14: the end, 15, is no longer part of the
        // range.
        const auto first = std::ranges::lower_bound(shown, chosen.first);
        end = std::ranges::copy(first, std::ranges::lower_bound(shown, chosen.first + chosen.count), both).out;
    }
    return {both, 0, static_cast<std::uint32_t>(end - both)};
}

/// Numbers those that remain, when some are hidden.
QRTChosenLeaves QRTCullingRender::LeaveOutHidden(const QRTLeafBlock& block, const QRTChosenLeaves& chosen,
                                                 const Occlusion::Frame& frame) const
{
    using enum Occlusion::Answer;
    if (chosen.count == 0)
        return chosen;
    // The sphere of the whole block is asked first. If it is seen, no leaf is tested; if it is
    // hidden, all go at once, provided that no stream of the block shows through what stands
    // before it.
    const auto [answer, hiddenFrom] = frame.At(block.bounds.center, block.bounds.outerRadius);
    const bool areInDepth = !(block.streams & ~InDepth);
    if (answer == Seen)
        return chosen;
    if (answer == Hidden && areInDepth)
        return {};
    constexpr std::uint64_t ThinLines = 3; // thicknesses 0 and 1
    // The thicknesses are a bit set. Thicknesses 0 and 1 give 3, which the mask clears; a
    // thickness of 2 adds the bit 4, which remains and asks for the wider margin, as markers do.
    const float around = block.kinds->hasMarkers || block.thicknesses & ~ThinLines ? Occlusion::Frame::Symbols
                                                                                   : Occlusion::Frame::ThinLines;
    FrameArena& arena = _displayList->GetArena();
    auto* const seen = static_cast<std::uint32_t*>(arena.Allocate(chosen.count * sizeof(std::uint32_t)));
    std::uint32_t count = 0, absentCount = 0;
    for (std::uint32_t i = 0; i < chosen.count; ++i) {
        const std::uint32_t leaf = chosen[i];
        const QRTMathPointf center = block.spheres.GetCenter(leaf);
        const float radius = block.spheres.GetRadius(leaf);
        // A negative radius marks an absent leaf, which is counted but not listed. A leaf beyond
        // hiddenFrom is taken as hidden without a closer look, a nearer one is tested by itself,
        // and either is kept if one of its own streams lies outside InDepth.
        if (radius < 0)
            ++absentCount;
        else if ((frame.GetDistance(center, radius) <= hiddenFrom && !frame.IsHidden(center, radius, around)) ||
                 (!areInDepth && block.GetContent(leaf).streams & ~InDepth))
            seen[count++] = leaf;
    }
    // If none but absent leaves fell out, the choice is returned as it came, so that a plain range
    // stays a range. Of ten chosen with two absent, eight seen ones are enough for that.
    return count + absentCount == chosen.count ? chosen : QRTChosenLeaves{seen, 0, count};
}

/// Hidden: the whole group can be left out.
Occlusion::Answer QRTCullingRender::LookAtGroup(const QRTLeafBlock& block, std::uint32_t number, bool isInDepth,
                                                const Occlusion::Frame& frame)
{
    using enum Occlusion::Answer;
    // Nothing is known here of the streams of a group that isn't a plain bag, so it is never left
    // out.
    const QRTLeafBlock::Other& group = block.others[number];
    if (!group.plainBag)
        return Partly;
    const QRTSphereArray& spheres = block.otherSpheres;
    const Occlusion::Answer answer = frame.At(spheres.GetCenter(number), spheres.GetRadius(number)).answer;
    if (answer != Hidden || isInDepth)
        return answer;
    // The sphere is hidden, but parts of the group might show through. A block without inner
    // groups tells this by its own streams; otherwise the whole bag must tell, and while there is
    // none the careful answer is Partly.
    QRTLeafPacker& packer = group.packer->For(_leafForm);
    const QRTLeafBlock& inner = packer.GetBlock(*group.plainBag);
    if (inner.others.empty())
        return inner.streams & ~InDepth ? Partly : Hidden;
    const QRTWholeBag* const whole = packer.IsResting() ? packer.GetWhole(*group.plainBag) : nullptr;
    return whole && !(GetStreams(*whole) & ~InDepth) ? Hidden : Partly;
}

void QRTCullingRender::DrawLeaves(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside)
{
    // Bags nest by recursion. This object marks one level for as long as the call runs, and at the
    // deepest level the rest is reported instead of drawn.
    const QRTInternal::DrawnBag level;
    if (level.IsDeepest())
        return level.ReportRest();
    const QRTLeafBlock& block = packer.GetBlock(bag);
    // The whole bag is of use in two cases: inside the frustum it may be recorded in one go, and
    // with occlusion its streams tell whether hidden groups can be dropped. Without it the size
    // stays Mixed.
    const bool mayBeWhole = (inside || _occlusion) && !block.others.empty() && packer.IsResting();
    const QRTWholeBag* const whole = mayBeWhole ? packer.GetWhole(bag) : nullptr;
    const Sizes sizes = whole ? GetSizes(whole->GetBounds()) : Sizes::Mixed;
    if (sizes == Sizes::Small)
        return;
    // Large implies that there is a whole bag. As occlusion must be off, the bag was asked for
    // because it is inside, so no frustum test is lost. Its nested matrices have to fit on the
    // stack as well.
    if (sizes == Sizes::Large && !_occlusion && _matrixDepth + whole->GetDepth() <= MostMatrices &&
        (whole->GetLayers() & GetHiddenLayers()).none())
        _displayList->AddBag(*whole);
    else if (packer.GetPage(bag, 0))
        DrawPages(bag, packer, inside);
    else
        DrawBlock(bag, packer.GetBlock(bag), packer, inside, whole && !(GetStreams(*whole) & ~InDepth));
}

/// Visits may change the bag, and with it the pages.
void QRTCullingRender::DrawPages(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside)
{
    // Each page is asked for anew after the one before it was drawn, and the first null ends the
    // loop.
    for (std::size_t i = 0; QRTLeafPacker* const page = packer.GetPage(bag, i); ++i)
        DrawLeaves(bag, *page, inside);
}

void QRTCullingRender::DrawBlock(const QRT3DBagRep& bag, const QRTLeafBlock& block, QRTLeafPacker& packer, int inside,
                                 bool areGroupsInDepth)
{
    const Occlusion* const occlusion = _occlusion;
    // The frame is made for the current matrix product, so it must be built after the matrix of
    // this bag was pushed.
    const std::optional<Occlusion::Frame> frame =
        occlusion ? std::optional<Occlusion::Frame>(std::in_place, *occlusion, GetProduct()) : std::nullopt;
    QRTChosenLeaves chosen = ChooseLeaves(block, inside);
    if (chosen.count && (block.kinds->layers & GetHiddenLayers()).any())
        chosen = LeaveOutLayers(chosen, packer.GetShown(bag, GetHiddenLayers()));
    const QRTChosenLeaves leaves = frame ? LeaveOutHidden(block, chosen, *frame) : chosen;
    if (block.others.empty()) {
        _displayList->AddLeaves(block, leaves);
        return;
    }
    const QRTRef<const QRTLeafBlock> held(&block); // visits may change the bag
    const std::span<const std::uint32_t> others =
        SceneCamera::Sieve(_camera, _modelCulling).GetVisible(block.otherSpheres.GetFours(), _displayList->GetArena());
    std::uint32_t next = 0;
    for (std::size_t i = 0; i < others.size(); ++i) {
        FetchAhead(block.others, others.subspan(i));
        const Occlusion::Answer answer =
            frame ? LookAtGroup(block, others[i], areGroupsInDepth, *frame) : Occlusion::Answer::Seen;
        if (answer == Occlusion::Answer::Hidden)
            continue;
        // Leaves that come before the group among the children are recorded before it, which keeps
        // their order. If 1, 3, 6, 8 are chosen and five leaves precede the group, two go first
        // and the last two follow. A hidden group was skipped above and causes no split.
        const std::uint32_t end = leaves.CountBelow(block.CountBefore(block.others[others[i]].place));
        _displayList->AddLeaves(block, leaves.GetPart(next, end));
        next = end;
        // Below a group that is seen as a whole there is nothing to hide, so the tests are
        // switched off for it. The value is set again for each group and restored after the loop.
        _occlusion = answer == Occlusion::Answer::Seen ? nullptr : occlusion;
        DrawOther(bag, block, others[i], packer, inside);
    }
    _occlusion = occlusion;
    _displayList->AddLeaves(block, leaves.GetPart(next, leaves.count));
}

void QRTCullingRender::DrawOther(const QRT3DBagRep& bag, const QRTLeafBlock& block, std::uint32_t number,
                                 const QRTLeafPacker& packer, int inside)
{
    const QRTLeafBlock::Other& other = block.others[number];
    const list<QRTRep>& children = *bag.GetChildren();
    const auto place = static_cast<int>(packer.GetFirstChild() + other.place);
    // The child is looked up again by its place, since earlier visits may have changed the list.
    // If it is no longer the plain bag that the block knew, or never was one, it draws itself.
    QRTRep* const child = place < children.Size() ? children[place] : nullptr;
    if (!child)
        return;
    if (child != other.plainBag) {
        child->Draw(*this, inside);
        return;
    }
    if (GetHiddenLayers().any() && IsOnOneOf(GetHiddenLayers(), *child))
        return;
    const QRTSphereArray& spheres = block.otherSpheres;
    // The sphere is in the coordinates of the parent, so this has to be found before the matrix is
    // pushed.
    const int isInside = inside || _camera.IsInside(spheres.GetCenter(number), spheres.GetRadius(number));
    const bool isPlaced = other.IsPlaced();
    if (isPlaced)
        QRTCullingRender::PushMatrix(*other.matrix);
    DrawLeaves(*other.plainBag, other.packer->For(_leafForm), isInside);
    if (isPlaced)
        QRTCullingRender::PopMatrix(this);
}

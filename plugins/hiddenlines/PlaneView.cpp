/*
 * Computes the visible and hidden lines of a display list seen from one viewpoint and hands them
 * to an output maker. Instances are reduced to distinct reps, each with a pixel size and
 * fingerprints, by which a shared store yields shapes. These shapes are cut by clipping volumes,
 * grouped by view number and drawn, and the runs are kept in the store under the fingerprint of
 * places. Plain colours stay out of that key and are applied at output, so a change of colour can
 * reuse the kept lines. PerformHLR gathers the shapes itself unless LeaveScene did so before. Once
 * the deadline has passed, unfinished work is dropped.
 */
#include "Cut.h"
#include "Fingerprint.h"
#include "Parallel.h"
#include "Picture.h"
#include "RepShape.h"
#include "ShapeStore.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "clipping/CutOrder.h"
#include "files/SceneProtocols.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTHLRPlaneView.h"
#include "hlr/QRTVisHLRClippingVolume.h"
#include "looks/ColorEntries.h"
#include "looks/LinePrecedence.h"
#include "reps3d/QRT3DRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/ViewRefinement.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>

namespace HiddenLines {
namespace {

// The vectors below have two kinds of index: _reps, _pixels and _fingerprints go by distinct rep,
// while _numbers, _whole, _cut, _cutOrders and _areSolids go by instance. _numbers leads from an
// instance to its rep, so an instance index must pass through it before it touches the first kind.
class PlaneView : public QRTHLRPlaneView
{
public:
    void SetViewPoint(QRT3DViewpoint* viewpoint) override
    {
        QRTHLRPlaneView::SetViewPoint(viewpoint);
        // Zero means not known, so the next question for a fingerprint reads the reps again
        // instead of answering for the former viewpoint.
        _all = {};
        // This bit is joined to _viewMode both for the fingerprints of the reps and for fetching
        // their shapes. The two places must agree, or a shape would be stored under a key made for
        // another mode.
        _hiddenParts = viewpoint && !viewpoint->IsShowSpace() ? WithHiddenParts : 0;
    }
    void PerformHLR() override;
    std::uint64_t GetFingerprint() override;
    std::uint64_t GetFingerprintOfPlaces() override;
    // The first half also computes _all.places. A zero stops here, so the store is not asked for a
    // key that means unknown.
    bool KnowsPlaces() override { return GetFingerprintOfPlaces() && _store->GetLines(_all.places); }
    bool DrawsEdgesOfCustomReps() const override { return true; }
    bool CanLeaveScene() const override { return true; }
    bool LeaveScene() override;

private:
    static constexpr int HiddenEdges = 0x40;

    void FindCutOrders();
    void ReadReps();
    float GetPixelOfSheet() const;
    std::vector<float> FindPixels() const;
    bool MakeShapes(); ///< false: too late
    void CutShapes();
    Part GetPart(unsigned instance, const Shape& shape) const;
    std::shared_ptr<const Lines> Draw();                                       ///< null: too late
    bool DrawView(const std::vector<unsigned>& instances, Lines& lines) const; ///< false: too late
    QRTGraphicAttributeSet GetLook(LineOwner owner) const;
    float GetPrecedence(const QRTGraphicAttributeSet& look) const;
    void Output(unsigned instance, const std::vector<Run>& runs) const;
    void Output(unsigned instance, const std::vector<CutContours>& faces) const;

    const std::shared_ptr<ShapeStore> _store = ShapeStore::Get();
    std::vector<QRTRep*> _reps; // of all instances, each once
    std::vector<float> _pixels; // how long one is in the units of such a rep, 0 where it doesn't matter
    std::vector<Fingerprints> _fingerprints;
    std::vector<std::uint32_t> _numbers; // of the rep, for each instance
    int _hiddenParts = 0;
    Fingerprints _all;                                // of the view; 0: not known yet
    // Set by GetFingerprintOfPlaces and used up by the next MakeShapes, which saves reading the
    // same reps twice for one picture.
    bool _areRepsRead = false;                        // for these
    std::vector<std::shared_ptr<const Shape>> _whole; // of instances
    std::vector<std::shared_ptr<const Shape>> _cut;   // what is left of those that something cuts
    std::vector<std::uint64_t> _cutOrders;            // of instances; 0: nothing cuts them
    std::vector<char> _areSolids;                     // the same, also where their faces have gaps between them
    bool _hasLeftScene = false;                       // what stands above is all that it needs
};

// Finds the distinct reps and the number of each instance's rep among them. For instances with
// reps A, B, A, where A has the lower address, _reps becomes {A, B} and _numbers {0, 1, 0}.
void PlaneView::ReadReps()
{
    const unsigned count = _displayList->NbInstances();
    _reps.clear();
    for (unsigned i = 0; i < count; ++i)
        _reps.push_back(_displayList->GetInstanceRep(i));
    // Needed twice: unique drops only neighbours that are equal, and the binary search below
    // relies on the order. It is an order of addresses, so nothing that is to be the same in
    // another session may depend on it.
    std::ranges::sort(_reps);
    _reps.erase(std::ranges::unique(_reps).begin(), _reps.end());
    _numbers.resize(count);
    ForAllStretches(count, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            _numbers[i] = static_cast<std::uint32_t>(
                std::ranges::lower_bound(_reps, _displayList->GetInstanceRep(static_cast<unsigned>(i))) -
                _reps.begin());
    });
    // Needs _reps and _numbers complete, and must come before the fingerprints, which take the
    // pixel of each rep.
    _pixels = FindPixels();
    _fingerprints.assign(_reps.size(), {});
    // Past the deadline the remaining fingerprints stay zero. Both callers therefore ask IsOver
    // after this method and drop what it has read.
    ForAll(_reps.size(), [&](std::size_t i) {
        if (!IsOver(_deadline))
            _fingerprints[i] = GetFingerprints(*_reps[i], _viewMode | _hiddenParts, _pixels[i]);
    });
}

/// Where nobody says how long one is: fine enough for all parts on a large sheet.
float PlaneView::GetPixelOfSheet() const
{
    // A 4096th of the radius around everything: if that radius is 2048, a pixel is 0.5 long.
    constexpr float OfRadius = 0x1p-12f;
    QRT3DBoundingSphere all;
    for (std::size_t i = 0; i < _numbers.size(); ++i)
        if (const QRTRep& rep = *_reps[_numbers[i]]; rep.IsA3DRep()) {
            // The sphere is a copy, so placing it in the scene leaves the rep's own one as it is.
            QRT3DBoundingSphere sphere = static_cast<const QRT3DRep&>(rep).GetBoundingElement();
            all += sphere *= _displayList->GetInstancePosition(static_cast<unsigned>(i));
        }
    return OfRadius * all.GetRadius();
}

/// Where a body stands nearest to the eye.
std::vector<float> PlaneView::FindPixels() const
{
    // Gives each rep the smallest pixel that one of its instances asks for, in the rep's own
    // units. Zero stands for no demand so far, and remains for reps that don't know their curves.
    std::vector<float> pixels(_reps.size());
    std::vector<bool> knowCurves;
    for (const QRTRep* const rep : _reps)
        knowCurves.push_back(KnowsCurves(*rep));
    // Without such a rep the pixels have no use, and the walk over all instances can be spared.
    if (std::ranges::find(knowCurves, true) == knowCurves.end())
        return pixels;
    const float ofSheet = _sizeOfDots > 0 ? 0 : GetPixelOfSheet();
    for (std::size_t i = 0; i < _numbers.size(); ++i) {
        const std::uint32_t number = _numbers[i];
        if (!knowCurves[number])
            continue;
        QRT3DBoundingSphere sphere = static_cast<const QRT3DRep*>(_reps[number])->GetBoundingElement();
        // Taken before the sphere is placed, because the ratio of both radii gives the scaling of
        // the instance further down.
        const float radius = sphere.GetRadius();
        sphere *= _displayList->GetInstancePosition(static_cast<unsigned>(i));
        // The camera looks along its negative z axis, so the sign is turned to get a distance in
        // front of the eye. Without perspective the distance has no effect on size, and 1 will do.
        const float depth = _isPerspective ? -(*_viewMatrix * sphere.GetCenter()).z : 1;
        float pixel = ofSheet > 0 ? ofSheet
                                  : QRTInternal::EvenRefinement::GetPixel(_sizeOfDots, _isPerspective != 0, depth,
                                                                          sphere.GetRadius());
        // From the scene back to units of the rep: a radius of 10 that is 20 in the scene turns a
        // pixel of 0.5 into 0.25. The test avoids a division by zero for a rep without extent.
        if (radius > 0)
            pixel *= radius / sphere.GetRadius();
        // One shape serves all instances of a rep, so the finest demand wins: of 0.25 and 0.1 it
        // is 0.1.
        if (pixel > 0 && (pixels[number] == 0 || pixel < pixels[number]))
            pixels[number] = pixel;
    }
    // Only reps that know their curves can have a pixel above zero here, and the cast relies on
    // that.
    for (std::size_t i = 0; i < _reps.size(); ++i)
        if (pixels[i] > 0)
            pixels[i] =
                QRTInternal::EvenRefinement::GetPixelOfShape(static_cast<const QRTVizUV3DRep&>(*_reps[i]), pixels[i]);
    return pixels;
}

// Digests the values that define a volume and not its address, so an equal volume made anew gives
// the same fingerprint.
std::uint64_t ReadVolume(const QRTVisHLRClippingVolume& volume)
{
    Fingerprint fingerprint;
    if (volume.IsAKindOf(QRTVisHLRClippingVolumeByPlanes::MetaObject())) {
        QRTVizPtrList<QRTMathPlane> planes;
        QRT3DBoundingSphere sphere;
        const int* identifiers = nullptr;
        static_cast<const QRTVisHLRClippingVolumeByPlanes&>(volume).GetDefinition(planes, sphere, identifiers);
        for (const QRTMathPlane* const plane : planes) {
            const QRTMathPoint origin = plane->GetOrigin();
            const QRTMathVector first(plane->GetFirstDirection()), second(plane->GetSecondDirection());
            const double values[] = {origin.x, origin.y, origin.z, first.x, first.y,
                                     first.z,  second.x, second.y, second.z};
            fingerprint.Add(values, static_cast<int>(std::size(values)));
        }
    } else if (volume.IsAKindOf(QRTVisHLRClippingVolumeBy2DProfile::MetaObject())) {
        float* vertices = nullptr;
        int count = 0;
        static_cast<const QRTVisHLRClippingVolumeBy2DProfile&>(volume).ComputeVertex(vertices, count);
        // Takes over the array that ComputeVertex has handed out, so it is freed on leaving this
        // branch.
        const std::unique_ptr<float[]> kept(vertices);
        fingerprint.Add(vertices, 2 * 3 * count);
    } else if (volume.IsAKindOf(QRTVisHLRClippingVolumeBySections::MetaObject())) {
        for (const QRTSectionTree::Node& node :
             static_cast<const QRTVisHLRClippingVolumeBySections&>(volume).GetTree().nodes) {
            fingerprint.Add(node.plane, static_cast<int>(std::size(node.plane)));
            fingerprint.Add(static_cast<std::uint32_t>(node.above), static_cast<std::uint32_t>(node.below));
        }
    }
    return fingerprint.Get();
}

/// What is in time for one picture is in time for the next one, so the deadline doesn't count.
std::uint64_t PlaneView::GetFingerprint()
{
    // The call fills both members of _all, so the colours are valid whenever the places are not
    // zero.
    return GetFingerprintOfPlaces() ? _all.colors : 0;
}

// Answers from _all when it is known, otherwise reads the reps and digests everything that decides
// where lines run. The fingerprint of colours is made along the way.
std::uint64_t PlaneView::GetFingerprintOfPlaces()
{
    if (!_displayList || !_viewMatrix || _all.places)
        return _all.places;
    ReadReps();
    // Nothing is stored in _all, so a later call starts afresh instead of meeting a fingerprint
    // made of unread reps.
    if (IsOver(_deadline))
        return 0;
    _areRepsRead = true;
    const unsigned count = _displayList->NbInstances();
    // A volume may cut many instances but is read once. This is finished before the threads start,
    // which then only search the map and need no lock.
    std::map<const QRTVisHLRClippingVolume*, std::uint64_t> volumes;
    for (unsigned i = 0; i < count; ++i)
        if (const auto* const cutting = _displayList->GetInstanceClippingVolume(i))
            for (const QRTVisHLRClippingVolume* const volume : *cutting)
                if (const auto [place, isNew] = volumes.try_emplace(volume); isNew)
                    place->second = ReadVolume(*volume);

    constexpr unsigned Colors = QRTHLRDisplayList::Color;
    std::vector<Fingerprints> ofInstances(count);
    ForAllStretches(count, [&](std::size_t begin, std::size_t end) {
        for (std::size_t k = begin; k < end; ++k) {
            const auto i = static_cast<unsigned>(k);
            const QRTGraphicAttributeSet& look = _displayList->GetInstanceAttribute(i);
            const unsigned inherited = _displayList->GetInstanceGasInheritanceMode(i);
            Fingerprint instance, colors;
            instance.Add(_fingerprints[_numbers[i]].places);
            instance.Add(_displayList->GetInstancePosition(i).GetMatrix(), 16);
            // The colour bit is masked out because inheriting a colour moves no line; it goes into
            // the other fingerprint below.
            instance.Add(inherited & ~Colors, _displayList->GetInstanceViewNumber(i));
            instance.Add(GetLookOfPlaces(look));
            colors.Add(_fingerprints[_numbers[i]].colors);
            colors.Add(look.GetLookWord(), look.GetColorWord());
            colors.Add(inherited);
            if (const auto* const cutting = _displayList->GetInstanceClippingVolume(i))
                for (const QRTVisHLRClippingVolume* const volume : *cutting)
                    instance.Add(volumes.find(volume)->second);
            // Each thread writes only its own elements. They are joined afterwards in the order of
            // instances, so the result doesn't depend on how the work was split.
            ofInstances[i] = {instance.Get(), colors.Get()};
        }
    });
    Fingerprint all, colors;
    for (const Fingerprints& instance : ofInstances) {
        all.Add(instance.places);
        colors.Add(instance.colors);
    }
    all.Add(_viewMatrix->GetMatrix(), 16);
    all.Add(static_cast<std::uint32_t>(_viewMode), static_cast<std::uint32_t>(_isPerspective));
    const double focus = _eye.DistanceTo(_target);
    all.Add(&_sizeOfDots, 1);
    all.Add(&_reachOfThinLines, 1);
    all.Add(&focus, 1);
    // The points of a run count from this origin, so lines kept for another one would be out of
    // place.
    if (_outputMaker)
        all.Add(_outputMaker->GetOrigin().Data(), 3);
    // The colour map also decides which of several coinciding lines shows, but that is settled at
    // output and so belongs to the colours only.
    float foreground[3];
    _colorMap.GetColor(QRTColorEntry::Foreground, &foreground[0], &foreground[1], &foreground[2]);
    colors.Add(foreground, 3);
    // Whatever changes the places thereby changes the colours too, but not the other way round.
    colors.Add(all.Get());
    // A digest that happens to be 0 becomes 1, since 0 is taken for unknown.
    _all = {std::max<std::uint64_t>(all.Get(), 1), std::max<std::uint64_t>(colors.Get(), 1)};
    return _all.places;
}

bool PlaneView::MakeShapes()
{
    _whole.clear();
    // The reading of GetFingerprintOfPlaces serves one call. If there was none, the reps are read
    // now and _all is cleared, so PerformHLR neither looks for kept lines nor keeps the new ones.
    if (!std::exchange(_areRepsRead, false)) {
        _all = {};
        ReadReps();
    }
    if (IsOver(_deadline))
        return false;
    const std::vector<std::shared_ptr<const Shape>> shapes =
        _store->GetShapes(_reps, _fingerprints, _pixels, _viewMode | _hiddenParts, _deadline);
    // One missing shape fails the whole call, since later steps look into each element of _whole
    // without a test.
    if (std::ranges::find(shapes, nullptr) != shapes.end())
        return false;
    for (const std::uint32_t number : _numbers)
        _whole.push_back(shapes[number]);
    FindCutOrders();
    return true;
}

void PlaneView::CutShapes()
{
    // Shares the shapes and replaces only those that are cut. _whole must stay untouched, because
    // GetLook still takes the curves from it.
    _cut = _whole;
    std::vector<std::vector<CutContours>> contours(_outputMaker->WantsCutFaces() ? _whole.size() : 0);
    ForAll(_whole.size(), [&](std::size_t i) {
        const auto instance = static_cast<unsigned>(i);
        // Past the deadline a part stays whole here. DrawPicture is given the same deadline and
        // then has no answer, so such a mixture isn't drawn.
        if (const auto* const volumes = _displayList->GetInstanceClippingVolume(instance);
            volumes && !IsOver(_deadline))
            _cut[i] = Cut(_whole[i], _displayList->GetInstancePosition(instance), GetTree(*volumes), _areSolids[i] != 0,
                          contours.empty() ? nullptr : &contours[i]);
    });
    // Done after the threads have finished, so the output maker is called from one thread and in
    // the order of instances.
    for (unsigned i = 0; i < contours.size(); ++i)
        Output(i, contours[i]);
}

bool PlaneView::LeaveScene()
{
    if (!_displayList || !_outputMaker || !MakeShapes())
        return false;
    // Reported now, and for that reason passed over in PerformHLR once _hasLeftScene is set.
    for (unsigned i = 0; i < _whole.size(); ++i)
        if (_whole[i]->IsEmpty())
            _outputMaker->AddNonHandledRep(static_cast<int>(i));
    return _hasLeftScene = true;
}

void PlaneView::FindCutOrders()
{
    // Noted for each rep, so that the turn of a solid is found once however many instances are
    // cut, and not at all where nothing cuts them.
    std::vector<char> areCut(_reps.size());
    for (unsigned i = 0; i < _numbers.size(); ++i)
        areCut[_numbers[i]] |= _displayList->GetInstanceClippingVolume(i) != nullptr;
    std::vector<QRTInternal::SolidTurn> turns(_reps.size());
    ForAll(_reps.size(), [&](std::size_t i) {
        if (areCut[i])
            turns[i] = QRTInternal::GetSolidTurn(*_reps[i]);
    });
    _cutOrders.resize(_numbers.size());
    _areSolids.resize(_numbers.size());
    for (unsigned i = 0; i < _numbers.size(); ++i) {
        const float determinant = _displayList->GetInstancePosition(i).GetDeterminant();
        const QRTInternal::SolidTurn turn = turns[_numbers[i]];
        const std::uint64_t rank = QRTInternal::CutOrder::GetRank(turn, determinant);
        _areSolids[i] = turn.isKnown && !turn.isOpen;
        // The rank fills the upper half and decides first; the instance settles ties. Rank 2 at
        // instance 4 gives 2 * 2^32 + 5 = 8589934597. Adding 1 keeps rank 0 at instance 0 above
        // zero, which would mean that nothing cuts it.
        _cutOrders[i] = _displayList->GetInstanceClippingVolume(i) ? rank << 32 | (i + 1) : 0;
    }
}

void PlaneView::PerformHLR()
{
    if (!_outputMaker || (!_hasLeftScene && !MakeShapes()))
        return;
    // Cut faces reach the output maker only through CutShapes, which kept lines would bypass, so a
    // maker that wants them has everything drawn anew.
    std::shared_ptr<const Lines> lines = // cut faces aren't kept
        _all.places && !_outputMaker->WantsCutFaces() ? _store->GetLines(_all.places) : nullptr;
    if (!lines) {
        lines = Draw();
        if (!lines)
            return;
        if (_all.places)
            _store->Keep(_all.places, lines);
    }
    // Lines are indexed by instance, and _whole has been filled from the same display list, so one
    // index fits both.
    for (unsigned i = 0; i < lines->size(); ++i)
        if (!_whole[i]->IsEmpty())
            Output(i, (*lines)[i]);
        else if (!_hasLeftScene)
            _outputMaker->AddNonHandledRep(static_cast<int>(i));
}

/// Instances with one view number hide each other, but none of another view.
std::shared_ptr<const Lines> PlaneView::Draw()
{
    // Must come first: DrawView takes its shapes from _cut.
    CutShapes();
    std::vector<std::vector<unsigned>> views(_displayList->GetNbViews());
    for (unsigned i = 0; i < _whole.size(); ++i)
        views[_displayList->GetInstanceViewNumber(i)].push_back(i);
    // One element for each instance of all views. Each view fills only those of its own instances,
    // and the others stay empty.
    auto lines = std::make_shared<Lines>(_whole.size());
    for (const std::vector<unsigned>& instances : views)
        if (!instances.empty() && !DrawView(instances, *lines))
            return nullptr;
    return lines;
}

// The part only points to the shape and refers to the position, so both have to outlive it.
Part PlaneView::GetPart(unsigned instance, const Shape& shape) const
{
    const unsigned inherited = _displayList->GetInstanceGasInheritanceMode(instance);
    // A forced instance ignores where glass begins in its shape. Glass sets the first glass
    // triangle to 0, so none of them hides anything; opaque sets it to None, so all of them do. If
    // both bits are set, glass wins.
    const bool isForced = inherited & (QRTHLRDisplayList::Glass | QRTHLRDisplayList::Opaque);
    return {&shape,
            _displayList->GetInstancePosition(instance),
            _displayList->GetInstanceAttribute(instance),
            (inherited & QRTHLRDisplayList::Color) != 0,
            (inherited & QRTHLRDisplayList::Thickness) != 0,
            (inherited & QRTHLRDisplayList::LineType) != 0,
            !isForced                              ? shape.firstGlass
            : inherited & QRTHLRDisplayList::Glass ? 0
                                                   : None,
            _cutOrders[instance]};
}

/// Or else a division by zero has put it nowhere, or out of what can be computed with.
bool IsSomewhere(const Part& part)
{
    constexpr float Most = 1e15f;
    const Box& box = part.shape->box;
    // Starts at 1, so that a tiny box at its origin cannot make a huge shift look small.
    float size = 1, scaling = 0;
    for (int i = 0; i < 3; ++i)
        size = std::max({size, -box.low[i], box.high[i]});
    for (const float element : std::span(part.position.GetMatrix(), 16))
        scaling += std::abs(element);
    // The product is a bound for each coordinate after the transformation. A box from -10 to 10
    // under the identity gives 10 * 4 = 40 and passes. A matrix with an infinite element or one
    // that is not a number fails the comparison, so its part is left out.
    return size * scaling < Most;
}

bool PlaneView::DrawView(const std::vector<unsigned>& instances, Lines& lines) const
{
    std::vector<Part> parts;
    // Leads from a part back to its instance, since some are skipped. Of the instances 3, 5 and 8,
    // where 5 is empty, part 1 belongs to 8.
    std::vector<unsigned> owners;
    parts.reserve(instances.size());
    owners.reserve(instances.size());
    for (const unsigned i : instances) {
        const Part part = GetPart(i, *_cut[i]);
        if (part.shape->IsEmpty() || !IsSomewhere(part))
            continue;
        parts.push_back(part);
        owners.push_back(i);
    }
    Lines found = DrawPicture(parts, *_viewMatrix,
                              {_isPerspective != 0, (_viewMode & HiddenEdges) != 0, _outputMaker->GetOrigin(),
                               _eye.DistanceTo(_target), _sizeOfDots, _reachOfThinLines, _deadline});
    for (std::size_t k = 0; k < found.size(); ++k) {
        // DrawPicture numbers the other owners by part. They must become instances before the runs
        // are stored, because GetLook looks them up in _whole at output.
        for (Run& run : found[k])
            for (LineOwner& other : run.others)
                other.part = owners[other.part];
        std::ranges::move(found[k], std::back_inserter(lines[owners[k]]));
    }
    // Fewer results than parts mean that the deadline has cut the drawing short.
    return found.size() == parts.size();
}

/// Of an instance. A cut adds curves, which look like open borders.
QRTGraphicAttributeSet PlaneView::GetLook(LineOwner owner) const
{
    // The whole shape will do even for a cut instance: the curves that a cut adds are numbered
    // behind it. With 12 curves, number 12 is already such an addition and takes the look of
    // FreeSides.
    const Shape& shape = *_whole[owner.part];
    return GetPart(owner.part, shape)
        .GetLook(shape.curves[owner.curve < shape.curves.size() ? owner.curve : std::uint32_t{Curve::FreeSides}]);
}

float PlaneView::GetPrecedence(const QRTGraphicAttributeSet& look) const
{
    // Highlighting has a fixed precedence and doesn't depend on the colour map.
    return look.IsHighlighted() ? QRTInternal::LinePrecedence::OfHighlight
                                : QRTInternal::GetLinePrecedence(look, _colorMap);
}

void PlaneView::Output(unsigned instance, const std::vector<Run>& runs) const
{
    constexpr unsigned HiddenThickness = 1, HiddenLineType = 2;
    if (runs.empty())
        return;
    _outputMaker->StartNewResult();
    for (const Run& run : runs) {
        QRTGraphicAttributeSet look = GetLook({instance, run.curve});
        // Others come before this run, so an equal precedence goes to them: 2 against 2 drops this
        // run, 3 against 2 shows it. That way coinciding lines of one colour aren't drawn twice.
        // It is decided here and not in DrawPicture, because kept lines may be shown again in
        // other colours.
        if (std::ranges::any_of(run.others, [&](const LineOwner& other) {
                return GetPrecedence(GetLook(other)) >= GetPrecedence(look);
            }))
            continue;
        // Comes after the comparison, which has to see the look that the curve itself has.
        if (run.isHidden) {
            look.SetThickness(HiddenThickness);
            look.SetLineType(HiddenLineType);
        }
        _outputMaker->SetStartOfDashes(run.start);
        // The points are passed as one plain row of floats, beginning at the first one, so a run
        // must not be empty.
        _outputMaker->CreateOutputVectors(static_cast<int>(instance), static_cast<int>(run.points.size()),
                                          run.points.front().Data(), look, 1, run.status);
    }
    _outputMaker->StopCurrentResult();
}

void PlaneView::Output(unsigned instance, const std::vector<CutContours>& faces) const
{
    // The shift by minus the origin makes cut faces count from the same point as the runs.
    const QRT4x4Matrix position =
        _displayList->GetInstancePosition(instance) * QRT4x4Matrix(QRTMathPointf() - _outputMaker->GetOrigin());
    for (const auto& [plane, sizes, points] : faces) {
        std::vector<QRTMathPointf> placed;
        for (const QRTMathVectorf& point : points)
            placed.push_back(position * QRTMathPointf(point.x, point.y, point.z));
        _outputMaker->AddCutFace(static_cast<int>(instance), plane, static_cast<int>(sizes.size()), sizes.data(),
                                 placed.front().Data());
    }
}

class Engine : public QRTProtocolHLRPlaneView
{
public:
    QRTHLRPlaneView* CreatePlaneView() override { return new PlaneView; }

private:
    // Plane views come and go with their owners; this reference lets shapes and lines outlast
    // them.
    const std::shared_ptr<ShapeStore> _store = ShapeStore::Get(); // stays as long as somebody keeps the extension
};

QRTVizBaseCodeExtension* MakeEngine()
{
    return new Engine;
}

// Constructing this object during static initialisation is what makes MakeEngine known, as nothing
// else here refers to it.
const QRTVizBaseCodeExtensionID registration("QRTHiddenLines", "QRT3DRep", "QRTProtocolHLRPlaneView", MakeEngine);

} // namespace
} // namespace HiddenLines

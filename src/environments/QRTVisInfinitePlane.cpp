/*
 * Builds the ground of an ambiance, with disc, grids, texture, mirror and a shadow for each light
 * that casts one, and keeps its place and shadows up to date. Shapes are made for a radius of 1,
 * and _matrix puts them into the scene. InitFrameData decides what a frame has to do,
 * ComputePosition measures the scene into the update data, UpdatePosition and UpdateShadows apply
 * it, and EndUpdateShadows closes the shadows. Changes of the scene arrive through ChildChanged.
 * _mutex guards the state of both upkeeps, which frames and changes share.
 */
#include "environments/QRTVisInfinitePlane.h"

#include "clipping/FilterChanges.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/QRTVisInfiniteLight.h"
#include "environments/QRTVisInfinitePlaneShadow.h"
#include "frames/QRTFrameData.h"
#include "looks/ShadowChanges.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathTransformation.h"
#include "renders/QRTCullingRender.h"
#include "renders/SceneBoxRender.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <mutex>

using namespace QRTInternal;

// MakeDisc counts on an even number: only then does the inner polygon end at Sides / 2, where the
// ring begins.
static constexpr unsigned Sides = 50;    // of the disc
static constexpr float Outermost = 0.8f; // of its radius is drawn

// --- Life ------------------------------------------------------------------------------------------------------------

QRTVisInfinitePlane* QRTVisInfinitePlane::Create(const QRTVisPlaneEnvExtendedData& ground, const Lights& lights,
                                                 const QRTVisColorf& ambient, unsigned testsDepth,
                                                 const QRTVisInfinitePlane* former)
{
    auto* const plane = new QRTVisInfinitePlane(ground);
    plane->_testsDepth |= testsDepth != 0 || ground.isTile;
    // Grids and disc copy these colors into their vertices, so the colors are chosen first.
    plane->ChooseColors(ground, lights, ambient);
    if (ground._gridActivation)
        plane->MakeGrids(ground);
    // This comes before the mirror, which is made with _matrix. If the place doesn't carry over,
    // neither mirror nor shadows do.
    const QRTVisInfinitePlane* const same = former && plane->LieLike(*former) ? former : nullptr;
    // Without a ground the grids can still be there, but no disc, mirror or shadow.
    if (!ground._groundActivation)
        return plane;
    plane->MakeDisc(ground);
    plane->_texture = GroundTexture(ground);
    if (ground._mirrorCoef > 0)
        plane->MakeMirror(ground, same);
    if (ground.castsShadows)
        plane->MakeShadows(lights, same);
    return plane;
}

QRTVisInfinitePlane::QRTVisInfinitePlane(const QRTVisPlaneEnvExtendedData& ground)
    : _normal(ground._normal),
      _showsBack(ground._backFaceActivation),
      _isColorAutomatic(ground._colorMode == QRTVisPlaneEnvData::QRTVisColorAutomatic),
      _strength(ground._fadingStrength),
      _altitudeRatio(static_cast<float>(ground._altitudeRatio) * 0.01f),
      _radiusRatio(ground._radiusRatio),
      _mirrorCoefficient(ground._mirrorCoef)
{
    const QRTMathVectorf direction(ground._direction);
    // Takes away the part along the normal: with normal (0, 0, 1) the direction (1, 0, 1) becomes
    // (1, 0, 0).
    _mainDirection = direction - (direction * _normal) * _normal;
    // Nothing useful is left of a direction along the normal, and it couldn't be normalized. The
    // axis for the cross product is one that the normal doesn't lie close to: (0, 0, 1) takes the
    // x axis and gets (0, 1, 0).
    if (_mainDirection.SquaredLength() < 1e-12f) // it stands on the plane
        _mainDirection =
            std::abs(_normal.x) < 0.5f ? _normal ^ QRTMathVectorf(1, 0, 0) : _normal ^ QRTMathVectorf(0, 1, 0);
    _mainDirection.Normalize();
    _secondDirection = _normal ^ _mainDirection;
    // The shift moves the center within the plane; MakeGrids moves the lines back by it, so that
    // they keep their places in the scene.
    _position = ground._origin + ground.gridShift.x * _mainDirection + ground.gridShift.y * _secondDirection;

    using Data = QRTVisPlaneEnvData;
    const auto mode = ground._positionMode;
    if (mode == Data::QRTVisPositionHalfManual || mode == Data::QRTVisPositionHalfManualWithZBuffer)
        _placing = Placing::HalfManual;
    else if (mode == Data::QRTVisPositionManual || mode == Data::QRTVisPositionManualWithZBuffer)
        _placing = Placing::Manual;
    _testsDepth = mode == Data::QRTVisPositionHalfManualWithZBuffer || mode == Data::QRTVisPositionManualWithZBuffer;
    // Such a ground gets its matrix here, once and for all. A manual one with radius 0 keeps its
    // place too, but its size comes from the scene.
    _hasOwnSize = _placing == Placing::Manual && ground._baseRadius != 0;
    if (_hasOwnSize) {
        _center = _position;
        _radius = ground._baseRadius * _radiusRatio;
        _matrix = MakeMatrix(_center, _radius);
    }
}

QRTVisInfinitePlane::~QRTVisInfinitePlane() = default;

void QRTVisInfinitePlane::Destroy()
{
    // The child is the bag of a viewpoint, which this ground only borrows.
    Empty();
    QRT3DBagRep::Destroy();
}

void QRTVisInfinitePlane::Attach(QRTSupport& support)
{
    Empty();
    for (QRTViewpoint* const viewpoint : support.GetListOfViewpoint())
        if (viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint()) {
            // AddChild may report a change, which would mark both as invalid and undo what Create
            // took over from the former ground.
            const Upkeep place = _place, shadows = _shadows; // the scene comes, but doesn't change
            AddChild(static_cast<QRT3DViewpoint*>(viewpoint)->GetBag());
            _place = place;
            _shadows = shadows;
            return;
        }
}

// --- Disc and grids --------------------------------------------------------------------------------------------------

void QRTVisInfinitePlane::ChooseColors(const QRTVisPlaneEnvExtendedData& ground, const Lights& lights,
                                       const QRTVisColorf& ambient)
{
    const auto choose = [&](const QRTVisColor& given) {
        const QRTVisColorf own(given);
        // Automatic colors are left alone here, since InitDraw replaces them to suit the
        // background.
        if (_isColorAutomatic || !ground._lightColorActivation)
            return own;
        QRTVisColorf sum(0, 0, 0, 1);
        for (const auto& light : lights) {
            QRTVisColorf share;
            light->ComputePlaneColor(share, ground._normal);
            sum = sum + share;
        }
        // With light 0.5, own color 0.8, _kDiff 1, ambient 0.2 and _kAmb 0.5 a channel becomes 0.4
        // + 0.1 = 0.5. Alpha stays the ground's own.
        const QRTVisColorf lit = sum * own * ground._kDiff + ambient * ground._kAmb;
        return QRTVisColorf(lit.Red(), lit.Green(), lit.Blue(), own.Alpha());
    };
    _colors[0] = choose(ground._color);
    _colors[1] =
        ground._colorMode == QRTVisPlaneEnvData::QRTVisBiColorManual ? choose(ground._colorBackgound) : _colors[0];
    _grids[0].color = QRTVisColorf(ground._gridCol);
    _grids[1].color = QRTVisColorf(ground._subGridCol);
    _grids[0].width = ground.gridWidth;
    _grids[1].width = ground.subGridWidth;
    _grids[0].lineType = ground.gridLineType;
    _grids[1].lineType = ground.subGridLineType;
}

/// An inner polygon, and a ring round it that fades out.
void QRTVisInfinitePlane::MakeDisc(const QRTVisPlaneEnvExtendedData& ground)
{
    const QRTVisColorf& color = _colors[0];
    // A percentage of the drawn radius: 50 puts the inner polygon at 0.4.
    const float inner = static_cast<float>(ground._radialRatioFading) * Outermost * 0.01f;
    // The inner vertices come first, and UpdatePlaneAlpha relies on that. The outer ones have
    // alpha 0, which makes the ring fade.
    for (const bool isOuter : {false, true})
        for (unsigned side = 0; side < Sides; ++side) {
            const double angle = side * 2 * QRTPI / Sides, radius = isOuter ? Outermost : inner;
            _disc.vertices.insert(_disc.vertices.end(), {static_cast<float>(radius * std::cos(angle)),
                                                         static_cast<float>(radius * std::sin(angle)), 0});
            _disc.colors.insert(_disc.colors.end(),
                                {color.Red(), color.Green(), color.Blue(), isOuter ? 0 : color.Alpha()});
        }
    // A strip that zigzags across the polygon: 0, 1, 49, 2, 48 and so on, up to 26, 25.
    for (unsigned i = 0; i < Sides; ++i)
        _disc.indices.push_back(i % 2 ? (i + 1) / 2 : (Sides - i / 2) % Sides);
    // The ring continues the strip at side 25, where the polygon ended, so the joint has only
    // triangles without area. The last round repeats that side and closes the ring.
    for (unsigned i = 0; i <= Sides; ++i) {
        const unsigned side = (Sides / 2 + i) % Sides;
        _disc.indices.insert(_disc.indices.end(), {side, Sides + side});
    }
}

void QRTVisInfinitePlane::MakeMirror(const QRTVisPlaneEnvData& ground, const QRTVisInfinitePlane* former)
{
    // The former ground lies in the same place, so its mirror fits as it is and both can share it.
    if (former && former->_mirror && former->_mirror->IsLike(ground))
        _mirror = former->_mirror;
    else
        _mirror = QRTMake<QRTVisInfinitePlaneMirror>(ground, _matrix);
}

/// The former ones are of use when there is one for each light.
void QRTVisInfinitePlane::MakeShadows(const Lights& lights, const QRTVisInfinitePlane* former)
{
    using Shadow = QRTRef<QRTVisInfinitePlaneShadow>;
    // One light without a match is enough to drop all the former shadows, because they are worked
    // out together.
    bool areAllKnown = former != nullptr;
    std::vector<Shadow> known, made;
    for (const auto& light : lights) {
        if (!light->IsShadowActivated() || light->GetVisibility() <= 0)
            continue;
        // Made in any case: whether the known ones will do is clear only after the last light.
        made.push_back(Shadow::Take(QRTVisInfinitePlaneShadow::Create(*light)));
        if (!areAllKnown)
            continue;
        const auto found = std::ranges::find_if(former->_shadowsOfLights,
                                                [&](const Shadow& shadow) { return shadow->IsCompatibleWith(*light); });
        areAllKnown = found != former->_shadowsOfLights.end();
        if (areAllKnown)
            known.push_back(*found);
    }
    if (areAllKnown) {
        // The former ground may still be in use by a frame that changes its state.
        const std::lock_guard lock(former->_mutex);
        _shadows.TakeOver(former->_shadows);
        // The counters come along, so that InitFrameData doesn't take changes that these shadows
        // already include for new ones.
        _filterChanges = former->_filterChanges;
        _shadowChanges = former->_shadowChanges;
    }
    // TakeOver leaves isComputed false if the former shadows weren't finished, and then the new
    // ones are used.
    _shadowsOfLights = std::move(_shadows.isComputed ? known : made);
}

/// A line ends where the disc does, and fades out towards there.
void QRTVisInfinitePlane::Grid::AddLine(double x, bool isAcross)
{
    // A line at 0.6 ends at 0.8 and has strength 0.4 in its middle. The maximum keeps rounding
    // from giving the root a negative number.
    const auto end = static_cast<float>(std::sqrt(std::max(0., 1 - x * x))), at = static_cast<float>(x);
    const float strength = std::clamp(1 - std::abs(at), 0.f, 1.f);
    // Three vertices with four color floats each; SetAlpha counts on this layout.
    for (const float along : {end, 0.f, -end}) {
        if (isAcross)
            vertices.insert(vertices.end(), {at, along, 0});
        else
            vertices.insert(vertices.end(), {along, at, 0});
        colors.insert(colors.end(), {color.Red(), color.Green(), color.Blue(), along == 0 ? strength : 0});
    }
    strengths.push_back(strength);
}

void QRTVisInfinitePlane::MakeGrids(const QRTVisPlaneEnvExtendedData& ground)
{
    constexpr double MostLines = 100000; // each way
    const double step = ground.gridStep, radius = _radius;
    const bool isByStep = step > 0;
    double given = ground._gridNum;
    // Radius 100 and step 10 give 2 * 10 + 3 = 23 lines, from 1.1 to -1.1. The outermost two lie
    // beyond the disc and come in when a shift moves the grid.
    if (given == 0 && isByStep)
        given = 2 * std::trunc(radius / step) + 3;
    // Refuses a count that is NaN or not positive, one beyond the limit, and a grid by step whose
    // radius isn't known yet.
    if (!(given > 0) || given * (ground._subGridNum + 1) > MostLines || (isByStep && radius <= 0))
        return;
    // At least 2 main lines, so that places - 1 can't be 0 below.
    const int mainLines = std::max(static_cast<int>(given), 2), between = ground._subGridNum;
    const int places = mainLines + (mainLines - 1) * between;
    const double first = isByStep ? (given - 1) * step / 2 / radius : -1, pace = -2 * first / (places - 1);
    const auto getStart = [&](double shift) {
        if (!isByStep || shift == 0)
            return first;
        // Only the rest of a step matters, as the lines repeat: with step 10 a shift of 23 moves
        // them by 3, one of 27 by -3.
        const double rest = std::abs(shift) > step ? std::remainder(shift, step) : shift;
        return first - rest / radius;
    };
    double across = getStart(ground.gridShift.x), along = getStart(ground.gridShift.y);
    for (int i = 0; i < places; ++i, across += pace, along += pace) {
        // Index 0 is the main grid. With 3 lines between, places 0, 4 and 8 go there and the
        // others to the finer one.
        Grid& grid = _grids[i % (between + 1) != 0];
        if (std::abs(across) <= 1)
            grid.AddLine(across, true);
        if (std::abs(along) <= 1)
            grid.AddLine(along, false);
    }
}

// --- Where it lies ---------------------------------------------------------------------------------------------------

bool QRTVisInfinitePlane::IsPlacedLike(const QRTVisInfinitePlane& other) const
{
    // The radius counts only if it was given; otherwise it is a result of measuring the scene.
    return _position == other._position && _normal == other._normal && _mainDirection == other._mainDirection &&
           _altitudeRatio == other._altitudeRatio && _radiusRatio == other._radiusRatio &&
           _hasOwnSize == other._hasOwnSize && (!_hasOwnSize || _radius == other._radius);
}

/// One that follows the scene and is locked stays, whatever is said about its place.
bool QRTVisInfinitePlane::LieLike(const QRTVisInfinitePlane& other)
{
    const std::lock_guard lock(other._mutex);
    const bool isLocked = other._place.isLocked && _placing != Placing::Manual;
    if (_placing != other._placing || !(isLocked || IsPlacedLike(other)))
        return false;
    // Does nothing if the former place wasn't finished. This ground then keeps its own state and
    // has to be measured.
    _place.TakeOver(other._place);
    if (!_place.isComputed)
        return false;
    _center = other._center;
    _radius = other._radius;
    _matrix = other._matrix;
    _shadowCenter = other._shadowCenter;
    _shadowSize = other._shadowSize;
    if (_mirror)
        _mirror->SetMatrix(_matrix);
    return true;
}

QRT4x4Matrix QRTVisInfinitePlane::MakeMatrix(const QRTMathPointf& center, float radius) const
{
    // Takes (1, 0, 0) of the disc to the point at one radius from the center along the main
    // direction.
    return {radius * _mainDirection, radius * _secondDirection, radius * _normal, QRTMathVectorf(center)};
}

void QRTVisInfinitePlane::InitFrameData(const QRTFrameData& frame, QRTVisInfinitePlaneUpdateData& update)
{
    const list<QRTViewpoint>& views = frame.Get3DViewpointWithEffectList();
    if (views.IsEmpty())
        return;
    const bool mayWait = !frame.IsDirect(), isMoving = mayWait && frame.IsDynamicMode();
    update.measuresShowSpace = views[0]->IsShowSpace();
    const QRTVisPlaneQualityData quality = const_cast<QRTFrameData&>(frame).GetDynamicRenderingQuality()->plane;
    // Both need a moving view and a quality that allows it; a direct frame has no later one to
    // leave work to.
    const bool shadowsWait = isMoving && quality.shadowsWait, positionWaits = isMoving && quality.positionWaits;
    const std::lock_guard lock(_mutex);
    // The counter is shared by all grounds, so each remembers the value it has seen.
    if (const std::uint32_t changes = filterChanges; std::exchange(_filterChanges, changes) != changes)
        _shadows.Invalidate();
    if (const std::uint32_t changes = shadowChanges; std::exchange(_shadowChanges, changes) != changes) {
        const std::uint32_t known = _shadows.changes;
        _shadows.Invalidate();
        _shadows.changes = known; // nothing waits for the end of these: other scenes may have some in each frame
    }
    // Old shadows that no longer fit are hidden while they wait, and those that still fit stay.
    update.isWithoutShadows = shadowsWait && _shadows.isInvalid;
    update.mustDrawAgain = LeavesShadowsToLaterFrame(mayWait && !isMoving);
    // Take clears the mark, so it is called only if this frame does the work. Otherwise the change
    // would be forgotten.
    if (!shadowsWait && !update.mustDrawAgain)
        update.mustCastShadows |= _shadows.Take(frame.IsDirect() && IsShadowActivated(), update.shadowChange);
    if (!(positionWaits || update.mustDrawAgain) || _radius <= 0) // a ground that lies nowhere yet can't wait
        update.mustMove |= _place.Take(frame.IsDirect(), update.placeChange);
}

/// While the host changes something from frame to frame, such as a cut or a part that follows the hand, shadows that take
/// long wait for the first frame that brings nothing new. So does the ground of a scene that takes long to measure.
bool QRTVisInfinitePlane::LeavesShadowsToLaterFrame(bool mayWait)
{
    constexpr float Noticed = 0.01f; // seconds
    const bool isChanged = _shadows.isInvalid && _lastChange != _shadows.changes;
    _lastChange = _shadows.changes;
    // The first change is worked out at once, a second in the next frame waits, and a frame
    // without a new one catches up. The exchange stands first, so that _wasChanged is kept even if
    // nothing may wait. The times are those of the last run, so work that was quick isn't put off.
    return std::exchange(_wasChanged, isChanged) && isChanged && mayWait && _shadowSeconds + _measureSeconds > Noticed;
}

/// Below the box of the scene along its axes.
void QRTVisInfinitePlane::ComputePosition(QRTVisInfinitePlaneUpdateData& update)
{
    // Shadows need the size of the scene even if the ground stays where it is.
    if (!(update.mustMove || update.mustCastShadows) || !GetChildren() || GetChildren()->IsEmpty())
        return;
    // The box is measured along the ground's own axes, so that its low z is the lowest point along
    // the normal. toScene leads back.
    const QRTMath3x3Matrix axes(QRTMathVector{_mainDirection}, QRTMathVector{_secondDirection}, QRTMathVector{_normal});
    const QRTMathTransformation frame(axes, QRTMathVector());
    const auto start = std::chrono::steady_clock::now();
    const QRTSupport blank(0, 0, nullptr);
    SceneBoxRender measure(blank, frame);
    measure.showSpace = update.measuresShowSpace;
    {
        const std::lock_guard walk(QRTCullingRender::GetWalkLock());
        for (QRTRep* const scene : *GetChildren()) {
            static_cast<QRT3DRep*>(scene)
                ->GetBoundingElement(); // what is marked as changed tells nobody of the next change
            scene->Draw(measure, 1);
        }
    }
    {
        // Includes the wait for the walk lock, since the clock started before it.
        const std::chrono::duration<float> seconds = std::chrono::steady_clock::now() - start;
        const std::lock_guard lock(_mutex);
        _measureSeconds = seconds.count();
    }
    QRTMathPoint low, high;
    if (FAILED(measure.GetBoundingBox(low, high))) // there is nothing to stand on it
        return;
    const QRTMathVector diagonal = high - low;
    const double size = diagonal.Length();
    const QRTMathPoint middle = low + 0.5 * diagonal;
    const auto toScene = [&](const QRTMathPoint& point) {
        return QRTMathPointf() + static_cast<float>(point.x) * _mainDirection +
               static_cast<float>(point.y) * _secondDirection + static_cast<float>(point.z) * _normal;
    };
    // A sphere round the box: one of 2 by 3 by 6 has a diagonal of 7 and gives the radius 3.5.
    update.shadowCenter = toScene(middle);
    update.shadowSize = static_cast<float>(size / 2);
    // Leaves only now, as a ground with a size of its own still needs the sphere for its shadows.
    if (_hasOwnSize)
        return;
    // With a diagonal of 7 and an altitude ratio of 0.01 the ground lies 0.07 below the box, so
    // that it doesn't coincide with the lowest faces.
    QRTMathPointf position =
        _placing == Placing::Manual ? _position : toScene({middle.x, middle.y, low.z - double{_altitudeRatio} * size});
    // Keeps the middle of the scene, but moves along the normal to the height of the given
    // position.
    if (_placing == Placing::HalfManual)
        position = position - ((position - _position) * _normal) * _normal;
    update.position = position;
    update.radius = static_cast<float>(2 * size) * _radiusRatio;
    update.matrix = MakeMatrix(position, update.radius);
}

void QRTVisInfinitePlane::UpdatePosition(const QRTVisInfinitePlaneUpdateData& update)
{
    // A size above 0 tells that ComputePosition has measured something; otherwise the former
    // sphere stays.
    if (update.shadowSize > 0) {
        _shadowCenter = update.shadowCenter;
        _shadowSize = update.shadowSize;
    }
    if (!update.mustMove)
        return;
    if (!_hasOwnSize) {
        _center = update.position;
        _radius = update.radius;
        _matrix = update.matrix;
        if (_mirror)
            _mirror->SetMatrix(_matrix);
    }
    const std::lock_guard lock(_mutex);
    // Comes after the new values are stored, since computed means that LieLike may copy them.
    _place.End(update.placeChange);
}

int QRTVisInfinitePlane::UpdateShadows(const QRTVisInfinitePlaneUpdateData& update)
{
    // Deactivated shadows can't show an old state. The result is 1 only if there are shadows to
    // cast in this frame.
    if (update.isWithoutShadows)
        for (const auto& shadow : _shadowsOfLights)
            shadow->Deactivate();
    return !update.isWithoutShadows && update.mustCastShadows && !_shadowsOfLights.empty();
}

void QRTVisInfinitePlane::EndUpdateShadows(const QRTVisInfinitePlaneUpdateData& update, float seconds)
{
    const std::lock_guard lock(_mutex);
    // LeavesShadowsToLaterFrame judges by this time whether the next change may wait.
    _shadowSeconds = seconds;
    _shadows.End(update.shadowChange);
}

QRTVisInfinitePlaneShadow* QRTVisInfinitePlane::GetShadow(unsigned i) const
{
    return i < _shadowsOfLights.size() ? _shadowsOfLights[i].Get() : nullptr;
}

// --- Changes ---------------------------------------------------------------------------------------------------------

void QRTVisInfinitePlane::Upkeep::Invalidate()
{
    // A locked one only remembers that something changed, and Lock catches up when it ends.
    if (isLocked) {
        isDeferred = true;
    } else {
        isComputed = false;
        isInvalid = true;
        // Lets End see a change that arrives while a frame is still at work.
        ++changes;
    }
}

/// Whether a frame works it out. One that somebody waits for does so also if another one under way is to: that comes later.
bool QRTVisInfinitePlane::Upkeep::Take(bool isDirect, std::uint32_t& change)
{
    change = changes;
    return std::exchange(isInvalid, false) || (isDirect && !isComputed);
}

void QRTVisInfinitePlane::Upkeep::End(std::uint32_t change)
{
    // If Take noted 4 and a change made it 5 meanwhile, the result is old already: isComputed
    // stays false, and the mark remains for the next frame.
    isComputed = !isInvalid && change == changes;
}

/// Of another one that need not be worked out anew.
void QRTVisInfinitePlane::Upkeep::TakeOver(const Upkeep& other)
{
    if (!other.isComputed)
        return;
    isInvalid = false;
    isComputed = true;
    // Goes along, so that a change put off under the former ground isn't lost when the lock ends.
    // The lock itself is not copied.
    isDeferred = other.isDeferred;
}

void QRTVisInfinitePlane::Invalid(int position, int shadows)
{
    const std::lock_guard lock(_mutex);
    if (position)
        _place.Invalidate();
    if (shadows)
        _shadows.Invalidate();
}

void QRTVisInfinitePlane::SetInvalid()
{
    Invalid(1, 1);
}

void QRTVisInfinitePlane::ChildChanged(QRTRep& child)
{
    QRT3DBagRep::ChildChanged(child);
    // Whatever changes in the scene may alter its box and what throws shadows, so both are marked.
    SetInvalid();
}

void QRTVisInfinitePlane::Lock(Upkeep& upkeep, bool on)
{
    {
        const std::lock_guard lock(_mutex);
        upkeep.isLocked = on;
        if (on || !std::exchange(upkeep.isDeferred, false))
            return;
    }
    // Outside the block, because Invalid locks _mutex itself. Both are marked, but one that is
    // still locked only puts the change off again.
    SetInvalid();
}

void QRTVisInfinitePlane::LockAutoPositionUpdate(int on)
{
    Lock(_place, on != 0);
}

void QRTVisInfinitePlane::LockAutoShadowUpdate(int on)
{
    Lock(_shadows, on != 0);
}

unsigned QRTVisInfinitePlane::IsUpdated() const
{
    const std::lock_guard lock(_mutex);
    // Already true once a frame has taken the work, before End; changes put off by a lock don't
    // count either.
    return !_place.isInvalid && !_shadows.isInvalid;
}

// --- How it looks ----------------------------------------------------------------------------------------------------

float QRTVisInfinitePlane::ComputeDrawRatio(const QRT3DViewpoint* viewpoint) const
{
    if (!viewpoint)
        return 0;
    // A perspective eye has a place to look from. In a parallel view each point is seen from the
    // same side, against the sight direction.
    QRTMathVectorf towardsEye = viewpoint->GetProjectionType() == QRTPerspectiveProjection
                                    ? viewpoint->GetOrigin() - _center
                                    : -QRTMathVectorf(viewpoint->GetSightDirection());
    towardsEye.Normalize();
    const float slope = towardsEye * _normal;
    // Slope 0.5 with strength 2 gives 1 - 0.25 = 0.75, and a view along the plane gives 0. The
    // minimum keeps rounding from making the base negative.
    const float ratio = 1 - std::pow(1 - std::min(std::abs(slope), 1.f), static_cast<float>(_strength));
    // The sign tells the side: above 0 the eye is on the side of the normal.
    return slope > 0 ? ratio : slope < 0 ? -ratio : 0;
}

bool QRTVisInfinitePlane::HidesWhatLiesBelow() const
{
    // Automatic colors count as opaque here, although InitDraw gives them an alpha below 1.
    return IsBelowAll() || (!_disc.indices.empty() && (_isColorAutomatic || _colors[0].Alpha() >= 1));
}

/// Light on dark backgrounds, dark on light ones.
void QRTVisInfinitePlane::InitDraw(QRTRender& render)
{
    _texture.PrepareDraw();
    const QRTSupport* const support = render.GetSupport();
    if (!_isColorAutomatic || !support)
        return;
    float red, green, blue;
    support->GetBackgroundColor(&red, &green, &blue);
    const float light = 0.3083f * red + 0.52583f * green + 0.16583f * blue;
    const bool isLight = light > 0.39f;
    // From the value for black to the one for white, out of 255: at light 0.5 the disc gets (116 +
    // 204) / 2 = 160, an alpha of 0.63.
    const auto between = [&](float dark, float bright) { return ((1 - light) * dark + light * bright) / 255; };
    const auto raise = [&](float value) { return isLight ? 1 : 0.75f + 0.25f * value; };
    const auto change = [&](QRTVisColorf& color, const QRTVisColorf& wanted, std::vector<float>& colors, float& alpha) {
        // The background is seldom another one, so the vertices are mostly left as they are.
        if (color == wanted)
            return;
        color = wanted;
        // Only red, green and blue are written below. As -1 is far from a ratio between 0 and 1,
        // the next alpha update writes the alpha too.
        alpha = -1;
        for (std::size_t i = 0; i + 3 < colors.size(); i += 4) {
            colors[i] = wanted.Red();
            colors[i + 1] = wanted.Green();
            colors[i + 2] = wanted.Blue();
        }
    };
    _shadowIntensity = between(150, 50) * 2.9f;
    const float main = isLight ? 0 : 1, dim = isLight ? 0.5f : 1;
    change(_colors[0], {raise(red), raise(green), raise(blue), between(116, 204)}, _disc.colors, _planeAlpha);
    change(_grids[0].color, {main, main, main, between(71, 116)}, _grids[0].colors, _gridAlpha);
    change(_grids[1].color, {dim * red, dim * green, dim * blue, 61.f / 255}, _grids[1].colors, _gridAlpha);
}

/// A difference that no byte shows is none.
static bool IsSeen(float former, float ratio)
{
    // A difference of 0.003 is 0.765 of a byte step and is skipped; 0.004 is 1.02 and counts.
    return std::abs(former - ratio) * 255 >= 1;
}

void QRTVisInfinitePlane::UpdatePlaneAlpha(float ratio)
{
    if (!IsSeen(_planeAlpha, ratio))
        return;
    _planeAlpha = ratio;
    // Only the inner vertices; the outer ones keep alpha 0. A ground with nothing but grids has no
    // colors here.
    for (unsigned i = 0; i < Sides && !_disc.colors.empty(); ++i)
        _disc.colors[4 * i + 3] = ratio * _colors[0].Alpha();
}

void QRTVisInfinitePlane::Grid::SetAlpha(float ratio)
{
    // The first end has floats 0 to 3 and the middle 4 to 7, so 7 is its alpha. Both ends stay at
    // 0.
    constexpr std::size_t FloatsOfLine = 12, AlphaOfMiddle = 7;
    for (std::size_t i = 0; i < strengths.size(); ++i)
        colors[FloatsOfLine * i + AlphaOfMiddle] = ratio * color.Alpha() * strengths[i];
}

void QRTVisInfinitePlane::UpdateGridAlpha(float ratio)
{
    if (!IsSeen(_gridAlpha, ratio))
        return;
    _gridAlpha = ratio;
    // Both grids share _gridAlpha, so a new color for one renews the alpha of both.
    for (Grid& grid : _grids)
        grid.SetAlpha(ratio);
}

/*
 * Turns the camera into a view volume and converts between window pixels and model points.
 * SetNearFar measures the scene and stores its near and far distances, from which GetNearPlane,
 * GetFarPlane and ComputeFrustum work; the frustum feeds the projection matrix, the pixel
 * conversions and the planes of the viewport. SpreadDepths chooses where the depth buffer starts
 * and ends for views shown together, and ComputeProjectionMatrix applies that without moving the
 * frustum's sides. These results are kept in the camera, so the near plane has to be current
 * before a shift or a viewport is derived from it.
 */
#include "command/QRTRecord.h"
#include "mathematics/QRTTolerance.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "support/QRTSupport.h"
#include "system/As.h"
#include "threads/QRTMutex.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/DepthsInView.h"
#include "viewpoints/QRT3DViewpointBags.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/RoomRoundEye.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <mutex>
#include <vector>

using QRTInternal::DepthsInView;

// How a camera turns into a view volume, and how its pixels and the model's points relate.

namespace {

// The order gives the numbers that SetClippingMode stores as an int; 0 is also what
// SetProjectionType writes.
enum ClippingMode { NearAndFarOfScene, ClippedNear, ClippedFar, ClippedNearAndFar };

/// The least distance at which a perspective view can begin, one power of ten for each size of scenes: the depth buffer
/// spends its precision near the eye.
float GetNearStep(float size)
{
    constexpr struct
    {
        float above, step;
    } Steps[] = {{50000, 1000}, {5000, 100},   {500, 10},       {50, 1},
                 {5, 0.1f},     {0.5f, 0.01f}, {0.05f, 0.001f}, {0.005f, 0.0001f}};
    // The first row that the size exceeds wins, so the rows must run downwards. A size of 600
    // gives 10, while exactly 500 falls to the next row and gives 1.
    for (const auto& step : Steps)
        if (size > step.above)
            return step.step;
    return 0.00001f;
}

/// … and where nothing stands before it: up to a fiftieth of the scene, at a power of two.
float GetFarthestStart(float size)
{
    constexpr float Share = 0.02f;
    // For 10000 the share is 200, which goes down to 128. For 0 the logarithm is minus infinity
    // and the result 0, with which FindStartOfDepths gives up.
    return std::exp2(std::floor(std::log2(Share * size)));
}

/// The steps of the depth buffer mustn't exceed the pixels of what one looks at: these are small where a long lens shows it, and
/// the steps large where it is kilometres away. So beyond the last decade the view begins where both are alike, but no farther
/// than at a fiftieth of the focus. Before the first decade it begins at a fifth: the step would cut off what one looks at.
float GetNearOfLens(float focus, float tangent)
{
    constexpr float UsualTangent = 0.268f, ShareOfFocus = 0.02f, FinestShare = 4e-4f;
    constexpr float LastStep = 1000, ShareOfTinyFocus = 0.2f;
    // For focus 100000 the step is 1000 and the farthest start 2000. A tangent of 0.268 keeps
    // 1000; 0.0268 asks for 10000 and gets 2000. Testing farthest <= step also keeps the bounds of
    // the clamp in order.
    const float step = std::min(GetNearStep(focus), ShareOfTinyFocus * focus), farthest = ShareOfFocus * focus;
    return step < LastStep || farthest <= step
               ? step
               : std::clamp(std::max(step, FinestShare * focus) * UsualTangent / tangent, step, farthest);
}

/// The depth buffer has hardly any steps left for what lies at the far plane.
bool IsDeep(float nearDistance, float farDistance)
{
    constexpr float Deep = 10000;
    return farDistance > Deep * nearDistance;
}

/// The card takes the depth of a long line from ends that lie kilometres away, where floats are rough: the line would sink into the
/// face that it lies on. Without a far plane depth and distance differ by a round number there, so that both round alike.
float FindEndOfDepths(float nearDistance, float start, float farDistance)
{
    constexpr float Endless = 0x1p30f; // of the distance where they start
    // Near 1 with far 20000 is deep, near 1 with far 5000 isn't. If the end is 2^30 times the
    // start, (end + start) / (end - start) rounds to 1 in a float, and the depth before division
    // is the distance less twice the start.
    if (IsDeep(nearDistance, farDistance))
        return Endless * start;
    // Twice the start keeps the difference above 0 by which ComputeProjectionMatrix divides.
    return farDistance > start ? farDistance : 2 * start; // all is behind the eye, which still sees the sky
}

QRTInternal::RoomRoundEye::Cuts FindCuts(const QRT3DViewpoint& view)
{
    QRTInternal::RoomRoundEye::Cuts cuts;
    for (const QRTPooledDisplayList* const drawn : view.GetFilledDisplayList()) {
        const float *points, *normals;
        int mode;
        const int count = drawn->GetClippingPlanes(&points, &normals, &mode);
        cuts.areOfAll |= count > 0;
        cuts.distance = std::min(cuts.distance, drawn->GetNearestCut());
        for (int i = 0; i < 3 * count; i += 3) {
            const QRTMathVectorf way = view.GetOrigin() - QRTMathPointf(points + i), normal(normals + i);
            // Distance of the eye from the plane, whichever side it is on; the normal may have any
            // length. One of length 0 gives NaN, which std::min drops because it stands second.
            cuts.distance = std::min(cuts.distance, std::abs(way * normal) / normal.Length());
        }
    }
    return cuts;
}

/// Recordings of that time chose the step by the size of the scene, later ones by the distance to it.
bool StepFollowsScene()
{
    constexpr int FirstLevelByFocus = 23;
    // Decided at the first call and kept for the rest of the run.
    static const bool follows =
        QRTRecord::IsReplay() && QRTRecord::GetSoftwareRecordLevel("IADRecordLevel") < FirstLevelByFocus;
    return follows;
}

} // namespace

// --- Near and far ----------------------------------------------------------------------------------------------------

float QRT3DViewpoint::GetNearPlane() const
{
    const Camera& c = _camera;
    const bool isClipped = c.clippingMode == ClippedNear || c.clippingMode == ClippedNearAndFar;
    float nearDistance = isClipped ? c.clippingNear : c.modelNear;
    // If only the far side is clipped, that plane may lie before the scene; the view then begins
    // there at the latest.
    if (c.clippingMode == ClippedFar)
        nearDistance = std::min(nearDistance, c.clippingFar);
    // Perspective divides by the near distance, so it stays at boundedNear or beyond: a scene that
    // begins at -40 is seen from 1 on if that is the bound. A parallel view with clipping may
    // begin behind the eye.
    const bool isBounded = c.clippingMode == NearAndFarOfScene || c.projection != QRTParallelProjection;
    return isBounded ? std::max(nearDistance, c.boundedNear) : nearDistance;
}

float QRT3DViewpoint::GetFarPlane() const
{
    const bool isClipped = _camera.clippingMode == ClippedFar || _camera.clippingMode == ClippedNearAndFar;
    // Far never lies before near, even if the clipping values are the wrong way round. Both may be
    // equal, which ComputeProjectionMatrix has to catch.
    return std::max(isClipped ? _camera.clippingFar : _camera.modelFar, GetNearPlane());
}

float QRT3DViewpoint::GetStartOfDepths() const
{
    const Camera& c = _camera;
    // What SpreadDepths found holds for the eye it was found from. Once the eye has moved, the
    // comparison fails and the near plane serves until the next search.
    if (c.sharesDepths && c.eye == c.eyeOfDepths)
        return c.startOfDepths;
    const bool isKnown = c.projection == QRTPerspectiveProjection && c.eye == c.eyeOfDepths;
    return isKnown ? std::max(GetNearPlane(), c.startOfDepths) : GetNearPlane();
}

float QRT3DViewpoint::GetEndOfDepths() const
{
    const Camera& c = _camera;
    if (c.sharesDepths && c.eye == c.eyeOfDepths)
        return c.endOfDepths;
    const float farDistance = GetFarPlane();
    // A fixed frustum, a parallel view and a clipped far side end exactly at their far plane; the
    // others may reach beyond it.
    if (c.projection != QRTPerspectiveProjection || c.hasFixedFrustum || c.clippingMode == ClippedFar ||
        c.clippingMode == ClippedNearAndFar)
        return farDistance;
    return FindEndOfDepths(GetNearPlane(), GetStartOfDepths(), farDistance);
}

void QRT3DViewpoint::SpreadDepths(const list<QRTViewpoint>& shown, const QRTSupport& support)
{
    // Held through both passes, as the search walks the bags and display lists of the views.
    const std::lock_guard walk(QRTCullingRender::GetWalkLock());
    for (QRTViewpoint* const viewpoint : shown)
        if (auto* const view = QRTInternal::As<QRT3DViewpoint>(viewpoint)) {
            // This pass has to finish for all views before the next: ShareDepths reads the starts
            // of the others, and with the flag still set GetStartOfDepths would answer what was
            // shared last time.
            view->_camera.sharesDepths = false;
            view->_camera.startOfDepths = view->FindStartOfDepths(shown, support);
            view->_camera.eyeOfDepths = view->_camera.eye;
        }
    // A view that an earlier one took into its group already has the flag and is passed over.
    for (QRTViewpoint* const viewpoint : shown)
        if (auto* const view = QRTInternal::As<QRT3DViewpoint>(viewpoint); view && !view->_camera.sharesDepths)
            view->ShareDepths(shown);
}

bool QRT3DViewpoint::IsAtPlaceOf(const QRT3DViewpoint& other) const
{
    const Camera &a = _camera, &b = other._camera;
    const auto hasUsualDepths = [](const Camera& c) {
        return !c.hasFixedFrustum && c.clippingMode == NearAndFarOfScene;
    };
    // Equality is exact, so the groups don't overlap. A view with clipping or a fixed frustum
    // isn't even at its own place and joins no group.
    return a.eye == b.eye && a.sight == b.sight && a.projection == b.projection && hasUsualDepths(a) &&
           hasUsualDepths(b);
}

/// Each view has a target and a scene of its own, from which its near and far planes follow.
void QRT3DViewpoint::ShareDepths(const list<QRTViewpoint>& shown)
{
    std::vector<QRT3DViewpoint*> views;
    float nearDistance = GetNearPlane(), farDistance = GetFarPlane(), start = GetStartOfDepths();
    for (QRTViewpoint* const viewpoint : shown)
        if (auto* const view = QRTInternal::As<QRT3DViewpoint>(viewpoint); view && view->IsAtPlaceOf(*this)) {
            views.push_back(view);
            nearDistance = std::min(nearDistance, view->GetNearPlane());
            farDistance = std::max(farDistance, view->GetFarPlane());
            start = std::min(start, view->GetStartOfDepths());
        }
    // The view itself is among those shown, so one that stands alone counts as 1 and keeps its own
    // depths.
    if (views.size() < 2)
        return;
    const bool isPerspective = _camera.projection == QRTPerspectiveProjection;
    for (QRT3DViewpoint* const view : views) {
        view->_camera.startOfDepths = start;
        // With one range, depths of the whole group can be compared. Near 1 with far 300 and near
        // 0.1 with far 5000 become 0.1 and 5000, which is deep, though the first alone isn't.
        view->_camera.endOfDepths = isPerspective ? FindEndOfDepths(nearDistance, start, farDistance) : farDistance;
        view->_camera.sharesDepths = true;
    }
}

/// The near plane follows the target, so that nothing beside that is cut. Where nothing stands there either, depths start
/// farther away. They do so by powers of two: who walks sees the same picture nearly always.
float QRT3DViewpoint::FindStartOfDepths(const list<QRTViewpoint>& shown, const QRTSupport& support) const
{
    const Camera& c = _camera;
    const float nearDistance = GetNearPlane();
    // 0 stands for no start of its own: GetStartOfDepths takes the greater of it and the near
    // plane.
    if (c.projection != QRTPerspectiveProjection || c.hasFixedFrustum || c.clippingMode != NearAndFarOfScene)
        return 0;
    std::vector<const QRT3DViewpoint*> views; // whose parts hide each other
    float farDistance = 0;
    // Unlike in IsAtPlaceOf the sight may differ, since the room is measured round the eye.
    for (const QRTViewpoint* const viewpoint : shown)
        if (const auto* const view = QRTInternal::As<QRT3DViewpoint>(viewpoint);
            view && view->_shownBags && view->_camera.eye == c.eye && view->GetNearPlane() == nearDistance) {
            views.push_back(view);
            farDistance = std::max(farDistance, view->GetFarPlane());
        }
    // A start is taken from twice the near plane on. Near 1 and far 10000 allow 2 to 128; with far
    // 90 the most is 1, and the search ends here.
    const float least = 2 * nearDistance, most = GetFarthestStart(farDistance);
    if (most < least)
        return 0;

    float width, height;
    support.GetWidthAndHeight(width, height);
    const Frustum f = ComputeFrustum(GetAspect(width, height, support.GetRatioWH()));
    const float aside = std::max(std::abs(f.left), std::abs(f.right)),
                above = std::max(std::abs(f.bottom), std::abs(f.top));
    // What stands in a corner of the view is farther from the eye than its depth tells. Sides of
    // 0.4 and 0.3 at depth 1 make the factor 1.118, so depth 64 needs 71.6 free round the eye. The
    // rounding grows with the distance from the origin: it is 1 for an eye 2097152 away.
    const float corner = QRTMathVectorf(aside, above, nearDistance).Length() / nearDistance,
                rounding = 0x1p-21f * QRTMathVectorf(c.eye).Length();
    // Limits are distances from the eye, not depths, hence the factor. The last argument is the
    // size of a pixel at depth 1 times the support's millimetre.
    QRTInternal::RoomRoundEye room(least * corner, most * corner + rounding,
                                   c.tangent * support.GetMMInSupportUnit() / (height / 2));
    for (const QRT3DViewpoint* const view : views) {
        const Bags& bags = *view->_shownBags;
        const QRTInternal::RoomRoundEye::Cuts cuts = FindCuts(*view);
        for (const QRT3DBagRep* const bag :
             std::initializer_list<const QRT3DBagRep*>{&bags.main, &bags.furtive, &bags.dialog, &bags.highlight})
            room.Add(*bag, c.inverse, view->IsShowSpace(), cuts);
    }
    float start = most;
    // Halving keeps a power of two. With 100 free and a factor of 1.118, 128 would need 143 and is
    // halved; 64 needs 71.6 and stays.
    while (start >= least && start * corner + rounding > room.Get())
        start /= 2;
    return start < least ? 0 : start;
}

void QRT3DViewpoint::TakeDepthsOf(const QRT3DViewpoint& drawn)
{
    // The eye of the search comes along, so that its start is used here only if this camera stands
    // at the same place.
    const Camera& other = drawn._camera;
    _camera.modelNear = other.modelNear;
    _camera.modelFar = other.modelFar;
    _camera.boundedNear = other.boundedNear;
    _camera.startOfDepths = other.startOfDepths;
    _camera.endOfDepths = other.endOfDepths;
    _camera.sharesDepths = other.sharesDepths;
    _camera.eyeOfDepths = other.eyeOfDepths;
}

void QRT3DViewpoint::SetNearFar(float width, float height, float pixelsPerMillimetre)
{
    if (!(height > 0)) // of a hidden window, which shows the same again later
        return;
    Camera& c = _camera;
    QRT3DBoundingSphere scene;
    if (_shownBags) {
        scene = GetBoundingSphere();
        scene += _shownBags->dialog.Measure(IsShowSpace());
    }
    // Measured along the sight, so negative for a scene whose middle lies behind the eye.
    float depth = (scene.GetCenter() - c.eye) * c.sight;
    // Size of a pixel at that depth: depth 100, tangent 0.25 and height 500 give 100 * 0.25 / 250
    // = 0.1.
    const float pixel = depth != 0 ? std::abs(depth) * c.tangent / (height / 2) : 1;
    // One part of the radius is in millimetres on the screen and covers more of the model the
    // deeper it lies. With radius 40, another 10 millimetres and 4 pixels for each, half is (10 *
    // 4 * 0.1 + 40) * 1.05 = 46.2. Around depth 100 the planes then lie at 53.8 and 146.2.
    float half = (scene.GetRadiusMM() * pixelsPerMillimetre * pixel + scene.GetRadius()) * 1.05f;
    // A scene without extent still needs near and far apart, or the projection would divide by
    // zero.
    if (half == 0)
        half = pixel * pixelsPerMillimetre;
    if (scene.IsInfinite()) { // nobody has measured anything of it: it may be anywhere round the eye
        constexpr float Reach = 1000;
        half = Reach * std::max(c.focus, std::abs(depth));
        depth = 0;
    } else if (c.projection == QRTParallelProjection && _shownBags) {
        // A parallel view shows the same height at each depth, so its pixels are measured by the
        // focus.
        const float halfHeight = c.focus * c.tangent / QRTViewpoint::GetZoom();
        int x, y, partWidth, partHeight;
        GetGLViewport(x, y, partWidth, partHeight);
        const float aspect = partHeight > 0 ? float(partWidth) / float(partHeight) : GetAspect(width, height, 1);
        // May run twice, first from the camera's focus, then from what GetNextBeyond answers. The
        // bags are walked only if AreCoarse says so.
        const auto look = [&](float focus) {
            DepthsInView seen(focus, halfHeight * std::hypot(1.f, aspect), halfHeight / (height / 2),
                              pixelsPerMillimetre, half);
            if (seen.AreCoarse())
                for (const QRT3DBagRep* bag : {&_shownBags->main, &_shownBags->furtive, &_shownBags->dialog})
                    seen.Add(*bag, c.inverse, IsShowSpace());
            return seen;
        };
        // Depth and half are handed over to be replaced; both planes below follow from them.
        const DepthsInView seen = look(c.focus);
        (seen.HasPartsBeyondAlone() ? look(seen.GetNextBeyond()) : seen).Get(depth, half);
    }
    constexpr float Farthest = 1e30f; // of parts that say they are everywhere: frustums multiply it
    c.modelNear = std::max(depth - half, -Farthest);
    c.modelFar = std::min(depth + half, Farthest);

    if (c.projection == QRTParallelProjection) {
        // The bound equals the near plane and so cuts nothing, even behind the eye.
        c.boundedNear = c.modelNear;
    } else if (c.clippingMode != ClippedNear && c.clippingMode != ClippedNearAndFar) {
        // Not reached while the near side is clipped: boundedNear then keeps its former value.
        c.boundedNear = StepFollowsScene() ? GetNearStep(half) : GetNearOfLens(c.focus, c.tangent);
        // A coarse depth buffer starts ten times farther away, but only if the scene reaches
        // beyond that: 0.1 becomes 1 for a scene that ends at 50.
        if (c.modelFar > 10 * c.boundedNear) {
            if (depthBits < 24)
                c.boundedNear *= 10;
        } else if (c.modelNear > 0) { // all of it is so near that the step would cut it
            constexpr float SmallestPart = 0.001f;
            // With a bound of 10 and a scene from 5 to 8 the view begins at 5. It doesn't go below
            // a thousandth of the far distance, or a scene that nearly touches the eye would use
            // up the precision.
            c.boundedNear = std::min(c.boundedNear, std::max(c.modelNear, SmallestPart * c.modelFar));
        }
    }
}

// --- Frustum ---------------------------------------------------------------------------------------------------------

float QRT3DViewpoint::GetAspect(float width, float height, float ratio) const
{
    return width / height * ratio * GetRatioWH();
}

QRTMathVectorf QRT3DViewpoint::Frustum::At(float x, float y, float z) const
{
    // x and y are shares of the window, with y running down as pixels do: (0, 0) is the top left
    // corner, (1, 1) the bottom right one.
    return {left + (right - left) * x, top - (top - bottom) * y, z};
}

QRT3DViewpoint::Frustum QRT3DViewpoint::ComputeFrustum(float aspect) const
{
    const Camera& c = _camera;
    // A fixed frustum comes back as it was given: aspect, zoom, shift and clipping don't touch it.
    if (c.hasFixedFrustum)
        return c.fixedFrustum;
    const bool isPerspective = c.projection == QRTPerspectiveProjection;
    // Perspective sides hold at the near plane and grow with it, parallel ones hold at each depth.
    // Near 1, tangent 0.25, zoom 1 and aspect 2 reach 0.5 sideways and 0.25 upwards. The zoom has
    // to be that of QRTViewpoint: this class's own GetZoom is 1 / (focus * tangent).
    const float half = (isPerspective ? GetNearPlane() : c.focus) * c.tangent / QRTViewpoint::GetZoom();
    const QRTMathVectorf middle = isPerspective ? c.shift : QRTMathVectorf();
    return {middle.x - half * aspect, middle.x + half * aspect, middle.y - half,
            middle.y + half,          GetNearPlane(),           GetFarPlane()};
}

void QRT3DViewpoint::GetFrustum(float width, float height, float, float ratio, float* left, float* right, float* bottom,
                                float* top, float* nearDistance, float* farDistance) const
{
    const Frustum f = ComputeFrustum(GetAspect(width, height, ratio));
    *left = f.left;
    *right = f.right;
    *bottom = f.bottom;
    *top = f.top;
    *nearDistance = f.nearDistance;
    *farDistance = f.farDistance;
}

void QRT3DViewpoint::SetFrustum(float left, float right, float bottom, float top, float nearDistance, float farDistance)
{
    Camera& c = _camera;
    // The camera's other values are made to agree with it. Sides from -1 to 3 and -1 to 1 at near
    // 2 give tangent 0.5, shift (1, 0) and a projection along (1, 0, -2), as the camera looks
    // along its negative z.
    c.fixedFrustum = {left, right, bottom, top, nearDistance, farDistance};
    c.hasFixedFrustum = true;
    SetTangentTo((top - bottom) / (2 * nearDistance));
    c.shift = {(left + right) / 2, (bottom + top) / 2, 0};
    c.projectionDirection = c.matrix * QRTMathDirectionf(c.shift.x, c.shift.y, -nearDistance);
    c.isOblique = true;
}

void QRT3DViewpoint::SetFrustum(float left, float right, float bottom, float top, float nearDistance, float farDistance,
                                int)
{
    SetFrustum(left, right, bottom, top, nearDistance, farDistance);
}

void QRT3DViewpoint::ComputeProjectionMatrix(float width, float height, float ratio, QRT4x4Matrix& matrix) const
{
    Frustum f = ComputeFrustum(GetAspect(width, height, ratio));
    if (!_camera.hasFixedFrustum)
        f.farDistance = GetEndOfDepths();
    // The sides are scaled by the near plane, where they were measured, and only the depths by the
    // start. With near 1 and start 64 the picture keeps its size; the start in both places would
    // magnify it 64 times.
    const float n = f.nearDistance, start = _camera.hasFixedFrustum ? n : GetStartOfDepths();
    const float w = f.right - f.left, h = f.top - f.bottom, d = f.farDistance - start;
    // An empty volume has no projection, so the caller's matrix stays as it was.
    if (w == 0 || h == 0 || d == 0)
        return;
    const float x = (f.right + f.left) / w, y = (f.top + f.bottom) / h, z = (f.farDistance + start) / d;
    // Both are laid out column by column, as OpenGL expects, and take the start to -1 and the end
    // to 1.
    const float perspective[16] = {
        2 * n / w, 0, 0, 0, 0, 2 * n / h, 0, 0, x, y, -z, -1, 0, 0, -2 * f.farDistance * start / d, 0};
    const float parallel[16] = {2 / w, 0, 0, 0, 0, 2 / h, 0, 0, 0, 0, -2 / d, 0, -x, -y, -z, 1};
    std::copy_n(_camera.projection == QRTPerspectiveProjection ? perspective : parallel, 16, matrix.GetMatrix());
}

void QRT3DViewpoint::GetAbsoluteFrustum(QRTMathPointf corners[8], float width, float height, float, float ratio) const
{
    const Frustum f = ComputeFrustum(GetAspect(width, height, ratio));
    // Perspective sides widen with the depth: 0.5 at near 1 becomes 50 at far 100.
    const float growth = _camera.projection == QRTPerspectiveProjection ? f.farDistance / f.nearDistance : 1;
    // Goes round the window: bottom left, top left, top right, bottom right. A far corner stands
    // four places after its near one.
    constexpr float Order[4][2] = {{0, 1}, {0, 0}, {1, 0}, {1, 1}};
    for (int i = 0; i < 4; ++i) {
        const QRTMathVectorf side = f.At(Order[i][0], Order[i][1], 0);
        corners[i] = _camera.matrix * QRTMathPointf(side.x, side.y, -f.nearDistance);
        corners[i + 4] = _camera.matrix * QRTMathPointf(side.x * growth, side.y * growth, -f.farDistance);
    }
}

/// An oblique view looks through a frustum whose middle lies beside the sight.
static QRTMathVectorf FindShift(const QRT4x4Matrix& toCamera, const QRTMathDirectionf& sight,
                                const QRTMathDirectionf& projection, float nearDistance)
{
    // The projection meets the near plane after nearDistance / along; less the way straight ahead,
    // the offset beside the sight remains. At near 2, a projection 45 degrees to the right gives 2
    // to the right. The result holds for this near distance alone. Across the sight the plane is
    // never met, and there is no shift.
    const float along = sight * projection;
    return along == 0 ? QRTMathVectorf() : toCamera * (projection * (nearDistance / along) - sight * nearDistance);
}

void QRT3DViewpoint::ResetShift()
{
    Camera& c = _camera;
    c.shift = {};
    if (!c.isOblique)
        return;
    // The shift is measured on the near plane, which is therefore brought up to date first.
    // Without a viewer, a support or a height the last one serves.
    if (QRTVizViewer* const viewer = GetVizViewer()) {
        float width = 0, height = 0;
        viewer->GetGraphicSize(&width, &height);
        if (const QRTSupport* const support = viewer->GetSupport(); support && height > 0)
            SetNearFar(width, height, support->GetMMInSupportUnit());
    }
    c.shift = FindShift(c.inverse, c.sight, c.projectionDirection, GetNearPlane());
}

// --- Pixels ----------------------------------------------------------------------------------------------------------

float QRT3DViewpoint::GetScaleFactor(float, float height, float, float ratio) const
{
    // Size of a pixel at depth 1: with tangent 0.25, height 500 and ratios and zoom of 1 it is
    // 0.001.
    return ratio * GetRatioWH() * _camera.tangent / (height / 2) / QRTViewpoint::GetZoom();
}

// Both conversions go through the frustum that is drawn, so that each undoes the other.

/// A fixed frustum fills the view's part of the window, whatever its shape. This is how wide the window has to be for that.
static float FitToPart(const QRTViewpoint& view, float width, float height)
{
    // In a window of 1600 by 800, a part of 400 by 400 gives a width of 800, which has the part's
    // shape.
    int x, y, partWidth, partHeight;
    view.GetGLViewport(x, y, partWidth, partHeight);
    return partWidth > 0 && partHeight > 0 ? height * float(partWidth) / float(partHeight) : width;
}

void QRT3DViewpoint::ComputeModelFromPixel(float x, float y, QRTMathPointf& nearPoint, QRTMathPointf& farPoint,
                                           float width, float height, float, float ratio) const
{
    // The ray is relative to the eye. Adding an eye far from the origin rounds the points, so
    // small differences are better taken from the ray.
    const Ray ray = ComputeRayFromPixel(x, y, width, height, ratio);
    nearPoint = _camera.eye + ray.toNear;
    farPoint = _camera.eye + ray.toFar;
}

QRT3DViewpoint::Ray QRT3DViewpoint::ComputeRayFromPixel(float x, float y, float width, float height, float ratio) const
{
    // Fitted before the mapping, since that and the division by the width have to use the same
    // one.
    if (_camera.hasFixedFrustum)
        width = FitToPart(*this, width, height);
    MapToWholeWindow(x, y, width, height);
    const Frustum f = ComputeFrustum(GetAspect(width, height, ratio));
    const QRTMathVectorf at = f.At(x / width, y / height, 0);
    // In a parallel view both ends lie equally far aside, so the ray runs along the sight.
    const float growth = _camera.projection == QRTPerspectiveProjection ? f.farDistance / f.nearDistance : 1;
    return {_camera.matrix * QRTMathVectorf(at.x, at.y, -f.nearDistance),
            _camera.matrix * QRTMathVectorf(at.x * growth, at.y * growth, -f.farDistance)};
}

void QRT3DViewpoint::ComputePixelFromModel(const QRTMathPointf& point, QRTMathPoint2Df& pixel, float width,
                                           float height, float, float ratio) const
{
    if (_camera.hasFixedFrustum)
        width = FitToPart(*this, width, height);
    const Frustum f = ComputeFrustum(GetAspect(width, height, ratio));
    // The eye is subtracted before the result becomes floats, which far from the origin would
    // swallow small differences.
    const QRTMathVectorf seen = _camera.inverse * QRTMathVectorf(QRTMathPoint(point) - GetExactOrigin());
    float toNearPlane = 1;
    if (_camera.projection == QRTPerspectiveProjection) {
        if (seen.z > -QRTGetDefaultTolerance().length) { // beside or behind the eye
            pixel = {};
            return;
        }
        // Moves the point along its ray onto the near plane, where the sides hold. At near 1, a
        // point 10 aside at depth 20 comes to 0.5; between sides -1 and 1 and with a width of 800
        // that is pixel 600.
        toNearPlane = f.nearDistance / -seen.z;
    }
    pixel.x = (seen.x * toNearPlane - f.left) / (f.right - f.left) * width;
    pixel.y = (f.top - seen.y * toNearPlane) / (f.top - f.bottom) * height;
    // Comes last because ComputeRayFromPixel maps first: the steps are undone in reverse.
    MapFromWholeWindow(pixel.x, pixel.y, width, height);
}

// --- Viewports -------------------------------------------------------------------------------------------------------

void QRT3DViewpoint::SetViewportPlanes(const QRTMathPointf points[6], const QRTMathVectorf normals[6])
{
    // Near and far come first, then the four sides. The callers' normals point out of the volume
    // and have various lengths.
    QRTMathDirectionf units[6];
    std::transform(normals, normals + 6, units, [](const QRTMathVectorf& normal) { return QRTMathDirectionf(normal); });
    // The viewport object stays and takes new contents. The cast isn't checked, so it has to be a
    // QRT3DViewport.
    if (QRTViewport* const viewport = GetViewport())
        static_cast<QRT3DViewport&>(*viewport) = QRT3DViewport(6, points, units);
}

void QRT3DViewpoint::CreateViewport(float width, float height, float pixelsPerMillimetre, float ratio)
{
    Camera& c = _camera;
    const bool isPerspective = c.projection == QRTPerspectiveProjection;
    // The near plane has to be known before the shift that is measured on it. A fixed frustum
    // brings its own, and nothing is measured.
    if (!c.hasFixedFrustum) {
        SetNearFar(width, height, pixelsPerMillimetre);
        c.shift = {};
        // A projection that points backwards would, drawn out, meet the near plane on the opposite
        // side, so it gets no shift.
        if (isPerspective && c.isOblique && c.sight * c.projectionDirection > 0)
            c.shift = FindShift(c.inverse, c.sight, c.projectionDirection, GetNearPlane());
    }

    int x, y, partWidth, partHeight;
    GetGLViewport(x, y, partWidth, partHeight);
    const bool isPart = partWidth > 0 && partHeight > 0;
    // GetGLViewport counts y from the bottom, pixels count from the top: in a height of 800, a
    // part at y 100 that is 300 high reaches from 400 down to 700.
    const float left = isPart ? x : 0, right = isPart ? x + partWidth : width;
    const float top = isPart ? height - (y + partHeight) : 0, bottom = isPart ? height - y : height;

    QRTMathPointf middleNear, middleFar, bottomLeft, topRight, ignored;
    ComputeModelFromPixel((left + right) / 2, (top + bottom) / 2, middleNear, middleFar, width, height,
                          pixelsPerMillimetre, ratio);
    ComputeModelFromPixel(left, bottom, bottomLeft, ignored, width, height, pixelsPerMillimetre, ratio);
    ComputeModelFromPixel(right, top, topRight, ignored, width, height, pixelsPerMillimetre, ratio);

    // Two corners serve four sides: bottomLeft lies on the left and bottom planes, topRight on the
    // right and top ones.
    const QRTMathPointf points[6] = {middleNear, middleFar, bottomLeft, topRight, bottomLeft, topRight};
    const QRTMathVectorf backwards = c.matrix * QRTMathVectorf(0, 0, 1);
    if (isPerspective) {
        // Changes the sign of one factor in each product below and so turns the side normals
        // round. Near and far don't need it, as backwards comes straight from the matrix.
        const float turn = c.isIndirect ? -1 : 1;
        const QRTMathVectorf upwards = c.up * turn, rightwards = c.right * turn;
        const QRTMathVectorf toBottomLeft = bottomLeft - c.eye, toTopRight = topRight - c.eye;
        // A side plane holds the eye and one edge of the window, so its normal is the product of
        // the edge's direction and a ray to it, in the order that points outwards.
        const QRTMathVectorf normals[6] = {backwards,
                                           -backwards,
                                           upwards ^ toBottomLeft,
                                           toTopRight ^ upwards,
                                           toBottomLeft ^ rightwards,
                                           rightwards ^ toTopRight};
        SetViewportPlanes(points, normals);
    } else {
        // Parallel sides have the matrix's own axes as normals; without products there is no sign
        // to turn.
        const QRTMathVectorf rightwards = c.matrix * QRTMathVectorf(1, 0, 0),
                             upwards = c.matrix * QRTMathVectorf(0, 1, 0);
        const QRTMathVectorf normals[6] = {backwards, -backwards, -rightwards, rightwards, -upwards, upwards};
        SetViewportPlanes(points, normals);
    }
}

// Narrows the view to a rectangle round the pixel x, y, whose half sizes are in pixels too. Near
// and far remain those of the whole view.
void QRT3DViewpoint::CreateViewportFrom(float x, float y, float halfWidth, float halfHeight, float width, float height,
                                        float pixelsPerMillimetre, float ratio)
{
    Camera& c = _camera;
    if (c.hasFixedFrustum)
        width = FitToPart(*this, width, height);
    else
        SetNearFar(width, height, pixelsPerMillimetre);
    const QRTMathVectorf backwards = c.matrix * QRTMathVectorf(0, 0, 1);

    if (c.projection == QRTParallelProjection) {
        QRTMathPointf points[6], ignored;
        ComputeModelFromPixel(x, y, points[0], points[1], width, height, pixelsPerMillimetre, ratio);
        // One point on each side is enough, as the normals are known. Pixels run down, so y +
        // halfHeight is the lower side.
        ComputeModelFromPixel(x - halfWidth, y, points[2], ignored, width, height, pixelsPerMillimetre, ratio);
        ComputeModelFromPixel(x + halfWidth, y, points[3], ignored, width, height, pixelsPerMillimetre, ratio);
        ComputeModelFromPixel(x, y + halfHeight, points[4], ignored, width, height, pixelsPerMillimetre, ratio);
        ComputeModelFromPixel(x, y - halfHeight, points[5], ignored, width, height, pixelsPerMillimetre, ratio);
        const QRTMathVectorf rightwards = c.matrix * QRTMathVectorf(1, 0, 0),
                             upwards = c.matrix * QRTMathVectorf(0, 1, 0);
        const QRTMathVectorf normals[6] = {backwards, -backwards, -rightwards, rightwards, -upwards, upwards};
        SetViewportPlanes(points, normals);
        return;
    }

    if (!c.hasFixedFrustum) // ResetShift goes by the window's millimetres, not the picture's
        c.shift = c.isOblique ? FindShift(c.inverse, c.sight, c.projectionDirection, GetNearPlane()) : QRTMathVectorf();
    QRTMathPointf middleNear, middleFar;
    // Has to come before x and y are mapped below: ComputeModelFromPixel maps them itself, and
    // twice would move the middle.
    ComputeModelFromPixel(x, y, middleNear, middleFar, width, height, pixelsPerMillimetre, ratio);
    int partX, partY, partWidth, partHeight;
    GetGLViewport(partX, partY, partWidth, partHeight);
    if (width > 0 && height > 0 && partWidth > 0 && partHeight > 0) { // a part of the window keeps its shape
        // The frustum is laid over the whole window, the part shows it smaller: in a part 400 high
        // of 800, 5 pixels become 10. Both halves grow by the height, so a square stays square.
        halfWidth *= height / partHeight;
        halfHeight *= height / partHeight;
        MapToWholeWindow(x, y, width, height);
    }

    // Taken after the shift is set, which moves the sides.
    const Frustum f = ComputeFrustum(GetAspect(width, height, ratio));
    const auto towards = [&](float pixelX, float pixelY) {
        return c.matrix * f.At(pixelX / width, pixelY / height, -f.nearDistance);
    };
    QRTMathVectorf toLeft = towards(x - halfWidth, y), toRight = towards(x + halfWidth, y);
    const QRTMathVectorf toBottom = towards(x, y + halfHeight), toTop = towards(x, y - halfHeight);
    // The products below change their sign with isIndirect. Exchanging left and right points the
    // first pair outwards again, the negative rightwards does so for the second.
    if (c.isIndirect)
        std::swap(toLeft, toRight);
    const QRTMathVectorf rightwards = c.right * (c.isIndirect ? -1 : 1);
    // The four side planes meet in the eye, so it serves as the point of each.
    const QRTMathPointf points[6] = {middleNear, middleFar, c.eye, c.eye, c.eye, c.eye};
    const QRTMathVectorf normals[6] = {
        backwards, -backwards, c.up ^ toLeft, toRight ^ c.up, toBottom ^ rightwards, rightwards ^ toTop};
    SetViewportPlanes(points, normals);
}

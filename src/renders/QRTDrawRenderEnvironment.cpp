/*
 * Draws backgrounds and endless planes around the scene, and cuts off what is below the ground
 * while its shadow is made. DrawInfiniteEnvironment runs before the scene and
 * EndDrawInfiniteEnvironment after it; between them DrawPendingPlane and DrawSecondPlane place
 * planes that are tested in depth. They share _planeRatios: PreparePlane stores a ratio whose sign
 * tells the side of the eye, and whoever draws the plane swaps in 0, so that it is not drawn
 * twice. Clipping, material lock and activation begun at the start are undone at the end.
 */
#include "card/QRTVisuStateMachine.h"
#include "environments/QRTVisInfinitePlane.h"
#include "environments/QRTVisSSAO.h"
#include "environments/l_QRT3DMirroring.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>
#include <utility>

// Planes without end stand below and behind the scene. Which side the eye is on tells whether one is drawn before the
// scene or after it.

namespace {

/// Kinds of polygon offset
constexpr unsigned OnSurface = 0, Usual = 1, BehindSurfaces = 2;

} // namespace

void QRTDrawRender::DrawInfiniteEnvironment()
{
    if (!_infiniteEnvironment || !_stateMachine)
        return;
    l_QRTVisInfiniteEnvironment& environment = *_infiniteEnvironment;
    environment.Activate(1);
    // Cleared before the modes return, so that those without planes leave 0, which means nothing
    // to draw.
    _planeRatios[0] = _planeRatios[1] = 0;

    bool hasFirstPlane = true, hasSecondPlane = true;
    switch (_renderMode) {
    case GroundShadow:
        KeepAboveGround();
        return;
    case SceneGlow:
    case OcclusionMap:
        return;
    case BackgroundGlow: // the ground covers some of it
        DrawInfiniteBackgrounds(environment.GetBackgrounds());
        hasSecondPlane = false;
        break;
    case NormalAlphaMap: {
        const QRTVisSSAO* const occlusion = environment.GetSSAO();
        hasFirstPlane = occlusion && occlusion->HasPlaneInMap();
        hasSecondPlane = false;
        if (occlusion && occlusion->GetNormalAlphaMapMaterial()) {
            // Set before the lock, which keeps elements from replacing it.
            // EndDrawInfiniteEnvironment repeats the same test to undo both.
            SetCurrentMaterial(occlusion->GetNormalAlphaMapMaterial());
            LockMaterialChg(1);
        }
        break;
    }
    default:
        DrawInfiniteBackgrounds(environment.GetBackgrounds());
    }
    if (_support->GetDrawPathMode() || !_viewpoint3D || !_viewpoint3D->IsMain3DViewpoint())
        return;
    if (hasFirstPlane) {
        PreparePlane(0);
        // Above 0 the eye sees the front, and a plane without depth test has to be drawn before
        // the scene that covers it. PreparePlane stores a ratio other than 0 only for a plane it
        // has found, so the pointer needs no test.
        if (_planeRatios[0] > 0 && !environment.GetPlane(0)->IsWithZBuffer()) {
            _stateMachine->SetPolygonOffsetFill(BehindSurfaces);
            DrawInfinitePlane(*environment.GetPlane(0), std::exchange(_planeRatios[0], 0));
            _stateMachine->SetPolygonOffsetFill(Usual);
        }
    }
    if (hasSecondPlane)
        PreparePlane(1);
}

/// What lies below the ground throws no shadow on it.
void QRTDrawRender::KeepAboveGround()
{
    if (const QRTVisInfinitePlane* const ground = _infiniteEnvironment->GetPlane(0)) {
        const float *const normal = ground->GetNormal(), *const center = ground->GetCenter();
        // The fourth number is minus the dot product of normal and centre. Normal (0, 0, 1) and
        // centre (0, 0, 5) give (0, 0, 1, -5): a point at height 7 yields 2 and stays, one at
        // height 3 yields -2 and is cut.
        const double equation[] = {
            normal[0], normal[1], normal[2],
            -(double{normal[0]} * center[0] + double{normal[1]} * center[1] + double{normal[2]} * center[2])};
        _stateMachine->GetClippingID(_planeClipping);
        _stateMachine->SetClippingTest(_planeClipping, 1);
        _stateMachine->SetClippingPlane(_planeClipping, equation);
    }
}

/// Works out when the plane is drawn; not at all in the mirror that shows it.
void QRTDrawRender::PreparePlane(unsigned index)
{
    const QRTVisInfinitePlane* const plane = _infiniteEnvironment->GetPlane(index);
    if (!plane || !plane->IsOkToDraw())
        return;
    // Below 0 the plane is seen from behind, which counts as not seen unless its back face is
    // activated.
    float ratio = plane->ComputeDrawRatio(_viewpoint3D);
    if (ratio < 0 && !plane->IsBackFaceActivated())
        ratio = 0;
    // Mirrors leave out the second plane altogether, and the first one if it is linked to the
    // mirror being drawn.
    if (_renderMode == MirroredScene) {
        const QRT3DMirrorData* const mirror = _mirroring ? _mirroring->GetCurrentMirror() : nullptr;
        if (index == 1 || (mirror && plane->IsLinkToMirror(mirror)))
            ratio = 0;
    }
    _planeRatios[index] = ratio;
}

/// A plane that is tested in depth stands among the surfaces.
void QRTDrawRender::DrawPendingPlane(unsigned index)
{
    // May be called twice for one view, before and after the surfaces; the second call finds a
    // ratio of 0 and returns.
    if (!_infiniteEnvironment || !_stateMachine || _planeRatios[index] == 0)
        return;
    QRTVisInfinitePlane* const plane = _infiniteEnvironment->GetPlane(index);
    if (!plane || !plane->IsWithZBuffer())
        return;
    _stateMachine->SetPolygonOffsetFill(BehindSurfaces);
    DrawInfinitePlane(*plane, std::exchange(_planeRatios[index], 0));
    _stateMachine->SetPolygonOffsetFill(Usual);
}

void QRTDrawRender::DrawSecondPlane()
{
    if (!_infiniteEnvironment || !_stateMachine || _planeRatios[1] == 0)
        return;
    QRTVisInfinitePlane* const plane = _infiniteEnvironment->GetPlane(1);
    if (!plane || !plane->IsWithZBuffer())
        return;
    _stateMachine->SetPolygonOffsetFill(OnSurface);
    const float ratio = std::exchange(_planeRatios[1], 0);
    const bool isCut = IsPlaneAmongClippingPlanes(*plane, ratio);
    // The cut scene ends at the very depth of the plane, where a depth test could go either way
    // from pixel to pixel.
    if (isCut)
        _stateMachine->SetDepthTest(0);
    DrawInfinitePlane(*plane, ratio);
    if (isCut)
        _stateMachine->SetDepthTest(1);
    _stateMachine->SetPolygonOffsetFill(Usual);
}

/// The scene ends where the plane lies: nothing stands before it.
bool QRTDrawRender::IsPlaneAmongClippingPlanes(const QRTVisInfinitePlane& plane, float ratio) const
{
    constexpr float Tolerance = 1e-5f;
    // The clipping normal must point away from the eye: with normal (0, 0, 1) and ratio 0.5 it has
    // to be (0, 0, -1). Components are compared, so a clipping normal of another length does not
    // match.
    const QRTMathVectorf normal(plane.GetNormal()), wanted = ratio < 0 ? normal : normal * -1.f;
    const QRTMathPointf center(plane.GetCenter());
    for (int i = 0; i < _clippingPlaneCount; ++i) {
        const QRTMathVectorf clippingNormal(_clippingNormals + 3 * i);
        const QRTMathVectorf difference = clippingNormal - wanted;
        // Measured along the clipping normal, so the two points need not coincide: centre (3, 4,
        // 0) and point (0, 0, 0) with normal (0, 0, -1) give 0.
        const float distance = (center - QRTMathPointf(_clippingPoints + 3 * i)) * clippingNormal;
        if (std::abs(difference.x) <= Tolerance && std::abs(difference.y) <= Tolerance &&
            std::abs(difference.z) <= Tolerance && std::abs(distance) <= Tolerance)
            return true;
    }
    return false;
}

void QRTDrawRender::EndDrawInfiniteEnvironment()
{
    if (!_infiniteEnvironment || !_stateMachine)
        return;
    if (QRTVisInfinitePlane* const plane = _infiniteEnvironment->GetPlane(0)) {
        if (_renderMode == GroundShadow) {
            // Gives back the clipping plane that KeepAboveGround took; it would go on cutting
            // whatever is drawn next.
            _stateMachine->SetClippingTest(_planeClipping, 0);
            _stateMachine->ReleaseClippingID(_planeClipping);
            _planeClipping = -1;
        } else if (!plane->IsWithZBuffer() && _planeRatios[0] < 0) {
            // Seen from behind, a plane without depth test lies before the scene and therefore
            // comes last.
            _stateMachine->SetPolygonOffsetFill(BehindSurfaces);
            DrawInfinitePlane(*plane, std::exchange(_planeRatios[0], 0));
            _stateMachine->SetPolygonOffsetFill(Usual);
        }
    }
    const QRTVisSSAO* const occlusion = _infiniteEnvironment->GetSSAO();
    if (_renderMode == NormalAlphaMap && occlusion && occlusion->GetNormalAlphaMapMaterial()) {
        // The lock goes first, as it would hold off the default material too.
        UnlockMaterialChg();
        SetCurrentMaterial(_defaultMaterial);
    }
    _infiniteEnvironment->Activate(0);
}

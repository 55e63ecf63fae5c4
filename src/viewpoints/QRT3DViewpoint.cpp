/*
 * Holds the camera of a 3D view and leads to the bags of reps that it shows. Setters of the eye,
 * sight and up write into _camera, then call Orthogonalize, which derives the right axis and both
 * matrices, and then Modify. The rep methods work through _shownBags, which leads a viewpoint to
 * its own bags and a snapshot to those of its source. The eye is kept in two parts, a float point
 * and the remainder that floats lose, and PutEye keeps the two in step.
 */
#include "viewpoints/QRT3DViewpoint.h"

#include "geometry/QRTGeometricPredicates.h"
#include "looks/QRTGraphicMaterial.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTIndicator.h"
#include "viewpoints/QRT3DViewpointBags.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/SphereOfParts.h"

#include <algorithm>
#include <cmath>
#include <utility>

int QRT3DViewpoint::depthBits = 24;

namespace {

constexpr float DefaultAngle = 15;
constexpr double NearSight = 10 * QRTDegreeToRadian; // an upright that close to the sight says nothing

// Asked before anything is written: a NaN or infinity in the eye would spread into the matrix and
// its inverse.
bool IsFinite(const QRTMathPointf& point)
{
    return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
}

QRTMathDirectionf GetVerticalOfSettings()
{
    const int axis = QRTGetGravityAxis();
    // 1 gives the x axis, 2 the y axis, and any other value z.
    return QRTMathDirectionf::Stored(axis == 1, axis == 2, axis != 1 && axis != 2);
}

/// Whether a copy of a main viewpoint is one too.
bool CopiesAreMain()
{
    // Read once, at the first copy; a later change of the environment has no effect.
    static const bool areMain = QRTGetEnv("QRTVisuIsMain") != nullptr;
    return areMain;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DViewpoint::QRT3DViewpoint() : _bags(std::make_unique<Bags>())
{
    // The camera struct gives its angle no initial value, so this has to come before anything that
    // reads it.
    SetAngleTo(DefaultAngle);
    _camera.vertical = GetVerticalOfSettings();
    _camera.gravity = static_cast<QRTViewpointGravityMode>(QRTGetGravity());
    _camera.projectionDirection = _camera.sight;
    SetViewport(new QRT3DViewport);
    ShowBags();
    Orthogonalize();
}

QRT3DViewpoint::QRT3DViewpoint(const QRTMathPointf& eye, const QRTMathDirectionf& sight, const QRTMathDirectionf& up,
                               float nearDistance, float farDistance, QRTProjectionType type, float focus)
    : QRT3DViewpoint()
{
    _camera.eye = eye;
    _camera.sight = sight;
    _camera.up = up;
    // The one distance serves as model, bounded and clipping near alike, so they agree until one
    // of them is set by itself.
    _camera.modelNear = _camera.boundedNear = _camera.clippingNear = nearDistance;
    _camera.modelFar = _camera.clippingFar = farDistance;
    _camera.projection = type;
    _camera.focus = focus;
    _camera.projectionDirection = sight;
    // Needed again: the delegated constructor built the axes and matrices for the default camera.
    Orthogonalize();
}

// The copy owns copies of the stereo eyes and bags of its own, which are empty. It isn't a main
// viewpoint unless the environment asks for that, so code that needs the mark sets it afterwards,
// as Clone does.
QRT3DViewpoint::QRT3DViewpoint(const QRT3DViewpoint& other)
    : QRTViewpoint(other),
      _camera(other._camera),
      _bags(std::make_unique<Bags>()),
      _leftEye(other._leftEye ? new QRT3DViewpoint(*other._leftEye) : nullptr),
      _rightEye(other._rightEye ? new QRT3DViewpoint(*other._rightEye) : nullptr)
{
    _camera.isMain = other._camera.isMain && CopiesAreMain();
    if (!GetViewport())
        SetViewport(new QRT3DViewport);
    ShowBags();
}

// For Clone into a storage: without bags, and with a camera that isn't complete until Clone has
// copied one into it.
QRT3DViewpoint::QRT3DViewpoint(SnapshotTag) {}

// Takes over the camera and the stereo eyes but leaves the bags alone, so this viewpoint goes on
// showing its own reps.
QRT3DViewpoint& QRT3DViewpoint::operator=(const QRT3DViewpoint& other)
{
    if (this == &other)
        return *this;
    const bool isMain = CopiesAreMain() ? other._camera.isMain : _camera.isMain; // a view set back stays where it is
    _camera = other._camera;
    _camera.isMain = isMain;
    SetRatioWH(other.GetRatioWH());
    const auto copyEye = [](QRT3DViewpoint* own, const QRT3DViewpoint* eye) {
        // With an eye on both sides the own object is kept and overwritten, so pointers to it stay
        // valid. Without one in the source this gives null, and SetStereoViewpoint then releases
        // the own eye.
        if (!own || !eye)
            return eye ? new QRT3DViewpoint(*eye) : nullptr;
        *own = *eye;
        return own;
    };
    SetStereoViewpoint(copyEye(_leftEye, other._leftEye), copyEye(_rightEye, other._rightEye));
    QRTViewpoint::operator=(other);
    return *this;
}

QRT3DViewpoint::~QRT3DViewpoint()
{
    // Snapshots own no bags. They come and go without the event, and mustn't clear anything on
    // behalf of their source.
    if (_bags) {
        DispatchStamped(VIEWPOINT3D_DESTROYED());
        UnreferenceViewpointFromManager();
        // The lists lie in the bags, and members are destroyed before the base class, which would
        // otherwise be left with pointers to lists that are gone.
        SetRepLists(nullptr, nullptr, nullptr, nullptr);
    }
    SetStereoViewpoint(nullptr, nullptr);
}

// Leads both this class and the base to the own bags. Each constructor that makes bags has to end
// up here, or the rep methods would follow a null pointer.
void QRT3DViewpoint::ShowBags()
{
    _shownBags = _bags.get();
    SetRepLists(_bags->main.GetChildren(), _bags->furtive.GetChildren(), _bags->highlight.GetChildren(),
                _bags->dialog.GetChildren());
}

// Takes a snapshot for drawing. A storage that is already there is reused, and it has to be a
// QRT3DViewpoint, as the cast doesn't check. The camera is copied, but the bags are shared through
// a plain pointer: later changes to them show in the snapshot, and it mustn't use them once its
// source is gone.
QRTViewpoint* QRT3DViewpoint::Clone(QRTViewpoint** storage) const
{
    if (!*storage) {
        *storage = new QRT3DViewpoint(SnapshotTag{});
        (*storage)->IsMalloced(0);
    }
    auto* const snapshot = static_cast<QRT3DViewpoint*>(*storage);
    snapshot->CopyView(*this);
    snapshot->_camera = _camera;
    snapshot->_shownBags = _shownBags;
    return snapshot;
}

QRTViewpoint* QRT3DViewpoint::Clone() const
{
    auto* const clone = new QRT3DViewpoint(*this);
    // The copy constructor may have dropped the mark; a clone keeps it in any case.
    clone->_camera.isMain = _camera.isMain;
    return clone;
}

// Clones the view together with what it shows. The shown bags themselves become children of the
// clone's bags, not their reps one by one. It works on a snapshot too, where they are the bags of
// its source.
QRTViewpoint* QRT3DViewpoint::FullClone()
{
    auto* const clone = static_cast<QRT3DViewpoint*>(Clone());
    clone->_camera.startOfDepths = 0; // its scene may have changed
    clone->_camera.sharesDepths = false;
    if (_shownBags) {
        const auto show = [](QRT3DBagRep& bag, QRT3DBagRep& shown) {
            bag.AddChild(shown);
            bag.SetIsValidTC(1); // each frame has a new one: textures below aren't laid anew for it
        };
        show(clone->_bags->main, _shownBags->main);
        show(clone->_bags->furtive, _shownBags->furtive);
        show(clone->_bags->dialog, _shownBags->dialog);
        show(clone->_bags->highlight, _shownBags->highlight);
    }
    clone->SetDisplayListPool(GetDisplayListPool());
    return clone;
}

int QRT3DViewpoint::SizeOf() const
{
    return sizeof(QRT3DViewpoint);
}

unsigned char QRT3DViewpoint::Is3D() const
{
    return 1;
}

void QRT3DViewpoint::AttachIndicator(QRTIndicator* indicator)
{
    if (indicator && indicator->IsAKindOf("QRT3DIndicator"))
        QRTViewpoint::AttachIndicator(indicator);
}

// --- Changes ---------------------------------------------------------------------------------------------------------

void QRT3DViewpoint::Modify()
{
    // The shift of an oblique frustum depends on the camera, so it is worked out anew before the
    // base class hears of the change.
    if (_camera.projection == QRTPerspectiveProjection)
        ResetShift();
    QRTViewpoint::Modify();
    _camera.hasFixedFrustum = false;
}

// The sight wins: it keeps its direction, and up is turned until it is square to it. With sight
// (1, 0, 0) and up (0.6, 0, 0.8), right becomes (0, -0.8, 0), from which up follows as (0, 0, 1)
// and the final right as (0, -1, 0). Whoever writes sight, up or eye calls this afterwards, since
// the matrices are stored and not computed on demand.
void QRT3DViewpoint::Orthogonalize()
{
    Camera& c = _camera;
    c.sight.Normalize();
    QRTMathVectorf right = c.sight ^ c.up;
    // Parallel vectors have a zero cross product, which gives no right axis.
    if (c.up.IsParallel(c.sight)) { // then the camera stays as level as it was
        // An indirect camera stores its right axis mirrored; the minus brings back the one that
        // sight ^ up would give.
        right = c.isIndirect ? -c.right : c.right;
        // The former right is of no use either if the new sight runs along it. Then the z axis
        // stands in for up, or x where the sight itself is close to z.
        if (right.IsParallel(c.sight))
            right = c.sight ^ (std::abs(c.sight.z) < 0.9f ? QRTMathVectorf(0, 0, 1) : QRTMathVectorf(1, 0, 0));
    }
    c.up = QRTMathDirectionf(right ^ c.sight);
    c.right = QRTMathDirectionf(c.isIndirect ? c.up ^ c.sight : c.sight ^ c.up);
    // The third axis is the sight reversed, as z points back to the eye. The inverse has to be
    // renewed together with the matrix.
    c.matrix.SetComponents(c.right, c.up, -c.sight, c.eye);
    c.matrix.GetInvertedMatrix(c.inverse);
}

/// Near and far follow the scene. Whoever frames it again finds the same camera up to the last digits.
static constexpr double Unseen = 1e-6;

// The tolerance grows with the focus distance: at 5000 it lets 0.005 pass, at 10 no more than
// 0.00001.
bool QRT3DViewpoint::ShowsSameAs(const QRT3DViewpoint& other) const
{
    return std::abs(_camera.focus - other._camera.focus) <= Unseen * std::abs(_camera.focus) && LooksAs(other);
}

bool QRT3DViewpoint::DiffersInTargetAlone(const QRT3DViewpoint& other) const
{
    // Where LooksAs agrees and ShowsSameAs doesn't, the focus distance is what is left to differ,
    // here or in a stereo eye.
    return _camera.projection == QRTPerspectiveProjection && !ShowsSameAs(other) && LooksAs(other);
}

/// Whatever the target of both.
bool QRT3DViewpoint::LooksAs(const QRT3DViewpoint& other) const
{
    const Camera &a = _camera, &b = other._camera;
    const auto isSame = [](const QRTMathVectorf& v, const QRTMathVectorf& w) { return (v - w).Length() <= Unseen; };
    const auto isSameEye = [](const QRT3DViewpoint* eye, const QRT3DViewpoint* former) {
        // Two missing eyes are equal, and one missing eye differs from any that is there.
        return eye && former ? eye->ShowsSameAs(*former) : eye == former;
    };
    const double reach = Unseen * std::abs(a.focus);
    // Positions may differ by the reach and directions by a millionth, but angle, clipping values
    // and ratio have to be equal to the last bit. A fixed frustum on either side counts as
    // different, even if both have the same one.
    return (GetExactOrigin() - other.GetExactOrigin()).Length() <= reach && isSame(a.sight, b.sight) && isSame(a.up, b.up) && a.angle == b.angle && a.projection == b.projection &&
           a.isIndirect == b.isIndirect && a.isOblique == b.isOblique &&
           (!a.isOblique || isSame(a.projectionDirection, b.projectionDirection)) && !a.hasFixedFrustum &&
           !b.hasFixedFrustum && a.clippingMode == b.clippingMode && a.clippingNear == b.clippingNear &&
           a.clippingFar == b.clippingFar && GetRatioWH() == other.GetRatioWH() &&
           IsShowSpace() == other.IsShowSpace() && GetPLMViewMode() == other.GetPLMViewMode() &&
           isSameEye(_leftEye, other._leftEye) && isSameEye(_rightEye, other._rightEye);
}

// Moves the axes, the eye and the matrix alike instead of calling Orthogonalize, so the axes stay
// square to each other if the matrix keeps right angles, as a rotation does.
void QRT3DViewpoint::operator*=(const QRT4x4Matrix& matrix)
{
    Camera& c = _camera;
    c.sight = matrix * c.sight;
    c.up = matrix * c.up;
    c.right = matrix * c.right;
    PutEye(matrix * c.eye);
    if (c.isOblique)
        c.projectionDirection = matrix * c.projectionDirection;
    c.matrix *= matrix;
    c.matrix.GetInvertedMatrix(c.inverse);
}

void QRT3DViewpoint::Set(const QRTMathPointf& eye, const QRTMathDirectionf& sight, const QRTMathDirectionf& up)
{
    // Leaves the whole call without effect: sight and up aren't taken either, and no frame is
    // asked for.
    if (!IsFinite(eye))
        return;
    PutEye(eye);
    _camera.sight = sight;
    _camera.up = up;
    Orthogonalize();
    Modify();
}

void QRT3DViewpoint::SetExactly(const QRTMathPoint& eye, const QRTMathDirectionf& sight, const QRTMathDirectionf& up)
{
    // Tested as floats, because a finite double can be too large for one and turn infinite.
    if (!IsFinite(QRTMathPointf(eye)))
        return;
    PutEye(eye);
    // Set gets the very float point that was just stored, so its own PutEye finds no move and
    // keeps the remainder.
    Set(_camera.eye, sight, up);
}

/// Where it is already it keeps what is finer.
void QRT3DViewpoint::PutEye(const QRTMathPointf& eye)
{
    // The remainder belongs to the former place; added to a new one it would put the eye slightly
    // beside it.
    if (eye != _camera.eye)
        _camera.beyondEye = {};
    _camera.eye = eye;
}

void QRT3DViewpoint::PutEye(const QRTMathPoint& eye)
{
    // Near 5,000,000 floats have steps of 0.5. An x of 5,000,000.3 is stored as 5,000,000.5, and
    // beyondEye takes the missing -0.2.
    _camera.eye = QRTMathPointf(eye);
    _camera.beyondEye = QRTMathVectorf(eye - QRTMathPoint(_camera.eye));
}

QRTMathPoint QRT3DViewpoint::GetExactOrigin() const
{
    return QRTMathPoint(_camera.eye) + QRTMathVector(_camera.beyondEye);
}

void QRT3DViewpoint::Move(const QRTMathVectorf& way)
{
    // Starts from the exact place, so that small steps add up. Near 5,000,000 a step of 0.1 on the
    // float eye would be rounded away each time, and the camera would stand still.
    SetExactly(GetExactOrigin() + QRTMathVector(way), _camera.sight, _camera.up);
}

const QRTMathPointf& QRT3DViewpoint::GetOrigin() const
{
    return _camera.eye;
}

void QRT3DViewpoint::SetOrigin(const QRTMathPointf& eye)
{
    if (!IsFinite(eye))
        return;
    PutEye(eye);
    Orthogonalize();
    Modify();
}

const QRTMathDirectionf& QRT3DViewpoint::GetSightDirection() const
{
    return _camera.sight;
}

void QRT3DViewpoint::SetSightDirection(const QRTMathDirectionf& sight)
{
    // An oblique view keeps its picture plane: the new direction goes to the middle of the
    // picture, and the sight stays.
    if (_camera.isOblique)
        SetProjectionDirectionAs(sight);
    else
        SetSightDirectionAs(sight);
}

void QRT3DViewpoint::SetSightDirectionAs(const QRTMathDirectionf& sight)
{
    _camera.sight = sight;
    Orthogonalize();
    Modify();
}

const QRTMathDirectionf& QRT3DViewpoint::GetUpDirection() const
{
    return _camera.up;
}

void QRT3DViewpoint::SetUpDirection(const QRTMathDirectionf& up)
{
    _camera.up = up;
    Orthogonalize();
    Modify();
}

void QRT3DViewpoint::SetVertical(const QRTMathDirectionf& up)
{
    // An upright within 10 degrees of the sight hardly tells which way is up, and a slight turn
    // would make the picture spin. The camera then keeps its up.
    if (Special_angle(up, _camera.sight, NearSight) != 1) {
        // Of the two directions along the vertical it takes the one nearer to the present up, so a
        // camera that hangs upside down is levelled without being flipped over.
        _camera.up = up * _camera.up > 0 ? up : -up;
        Orthogonalize();
    }
    Modify();
}

const QRTMathDirectionf& QRT3DViewpoint::GetRightDirection() const
{
    return _camera.right;
}

void QRT3DViewpoint::SetIndirectAxisMode()
{
    _camera.isIndirect = true;
    Orthogonalize();
    Modify();
}

int QRT3DViewpoint::IsIndirectAxisMode() const
{
    return _camera.isIndirect;
}

const QRT4x4Matrix& QRT3DViewpoint::GetMatrix() const
{
    return _camera.matrix;
}

const QRT4x4Matrix& QRT3DViewpoint::GetInverseMatrix() const
{
    return _camera.inverse;
}

QRTViewpointGravityMode QRT3DViewpoint::GetGravityMode() const
{
    return _camera.gravity;
}

// Stores the mode and no more: the camera isn't turned and no frame is asked for. The same holds
// for SetGravityDirection.
void QRT3DViewpoint::SetGravityMode(QRTViewpointGravityMode mode)
{
    _camera.gravity = mode;
}

const QRTMathDirectionf& QRT3DViewpoint::GetGravityDirection() const
{
    return _camera.vertical;
}

void QRT3DViewpoint::SetGravityDirection(const QRTMathDirectionf& vertical)
{
    _camera.vertical = vertical;
}

int QRT3DViewpoint::IsMain3DViewpoint() const
{
    return _camera.isMain;
}

void QRT3DViewpoint::SetMain3DViewpoint(int main)
{
    _camera.isMain = main;
}

// Takes over both eyes and releases the ones they replace. An eye that is handed in again on its
// own side stays alive, which the assignment operator relies on.
void QRT3DViewpoint::SetStereoViewpoint(QRT3DViewpoint* left, QRT3DViewpoint* right)
{
    if (_leftEye && _leftEye != left)
        _leftEye->Release();
    if (_rightEye && _rightEye != right)
        _rightEye->Release();
    _leftEye = left;
    _rightEye = right;
}

void QRT3DViewpoint::GetStereoViewpoint(QRT3DViewpoint** left, QRT3DViewpoint** right) const
{
    *left = _leftEye;
    *right = _rightEye;
}

// --- What it shows ---------------------------------------------------------------------------------------------------

QRTSorted3DBagRep& QRT3DViewpoint::GetBagOfHighlights() const
{
    return _shownBags->highlight;
}

QRT3DBagRep& QRT3DViewpoint::GetBag() const
{
    return _shownBags->main;
}

QRT3DBagRep& QRT3DViewpoint::GetBagFurtive() const
{
    return _shownBags->furtive;
}

void QRT3DViewpoint::FollowTexture(const QRTGraphicMaterial* ofView)
{
    const std::uint32_t layout = ofView ? ofView->GetLayout() : 0;
    // A layout of 0 is passed over and not remembered. The sequence 3, none, 3, 5 therefore resets
    // the texture coordinates at the first 3 and at the 5, but not when 3 comes back.
    if (layout && std::exchange(_layout, layout) != layout)
        GetBag().SetIsValidTC(0);
}

QRT3DBagRep& QRT3DViewpoint::GetBagToChange() const
{
    // Looked up at each call: a rep has to be removed under the same flag under which it was
    // added.
    return _addsToDialog ? _shownBags->dialog : _shownBags->main;
}

void QRT3DViewpoint::SetAddToDialogFlag(unsigned on)
{
    _addsToDialog = on;
}

void QRT3DViewpoint::AddRep(QRT3DRep* rep)
{
    if (rep)
        GetBagToChange().AddChild(*rep);
}

void QRT3DViewpoint::RemoveRep(QRT3DRep* rep)
{
    if (rep)
        GetBagToChange().RemoveChild(*rep);
}

void QRT3DViewpoint::RemoveReps(QRT3DRep* rep)
{
    // Works on the main bag, whatever SetAddToDialogFlag says.
    if (rep)
        _shownBags->main.RemoveChildren(*rep);
}

void QRT3DViewpoint::EndRemoveReps()
{
    _shownBags->main.EndRemoveChildren();
}

void QRT3DViewpoint::AddFurtiveRep(QRT3DRep* rep)
{
    if (rep)
        _shownBags->furtive.AddChild(*rep);
}

void QRT3DViewpoint::RemoveFurtiveRep(QRT3DRep* rep)
{
    if (rep)
        _shownBags->furtive.RemoveChild(*rep);
}

void QRT3DViewpoint::RemoveFurtiveReps(QRT3DRep* rep)
{
    if (rep)
        _shownBags->furtive.RemoveChildren(*rep);
}

void QRT3DViewpoint::EndRemoveFurtiveReps()
{
    _shownBags->furtive.EndRemoveChildren();
}

void QRT3DViewpoint::AddRepForHighlight(QRT3DRep* rep)
{
    if (rep)
        _shownBags->highlight.AddChild(*rep);
}

void QRT3DViewpoint::RemoveRepFromHighlight(QRT3DRep* rep)
{
    // Deferred, so the bag isn't settled until EndRemoveRepsFromHighlight.
    if (rep)
        _shownBags->highlight.RemoveChildDeferred(*rep);
}

void QRT3DViewpoint::EndRemoveRepsFromHighlight()
{
    _shownBags->highlight.EndRemoveChildren();
}

void QRT3DViewpoint::EmptyHighlightBag()
{
    _shownBags->highlight.EmptySorted();
}

// Main and furtive reps count. Highlights and dialog reps don't, so showing them doesn't change
// what a view is framed to.
QRT3DBoundingSphere QRT3DViewpoint::GetBoundingSphere() const
{
    QRT3DBoundingSphere sphere = _shownBags->main.Measure(IsShowSpace());
    sphere += _shownBags->furtive.Measure(IsShowSpace());
    return sphere;
}

QRT3DBoundingSphere QRT3DViewpoint::GetSphereToFrame(const float* points, const float* normals, int planeCount) const
{
    QRT3DBoundingSphere sphere = GetBoundingSphere();
    // The planes first cut down the sphere round everything; the search through the parts then
    // starts from that smaller one and gets the same planes.
    sphere.GetClippedBoundingSphere(sphere, points, normals, planeCount);
    return QRTInternal::GetSphereOfParts(sphere, {&_shownBags->main, &_shownBags->furtive}, IsShowSpace(),
                                         {points, normals, planeCount});
}

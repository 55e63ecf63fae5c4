#pragma once

#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTRenderTypes.h"
#include "viewpoints/QRTViewpoint.h"

#include <memory>

class QRT3DBagRep;
class QRT3DRep;
class QRTGraphicMaterial;
class QRTSorted3DBagRep;
class QRTSupport;

/// What happens to a camera that turns out of the upright. The mouse turns the view as on a turntable with
/// QRTGravityNearest; otherwise it grips a ball, and the camera rolls.
enum QRTViewpointGravityMode : std::int32_t { QRTGravityOff, QRTGravityUpright, QRTGravityNearest };

/// The camera of a 3D scene: where the eye is, where it looks, and which reps it shows. In its own
/// coordinates x points to the right, y upwards, and z back to the eye.
///
/// At first it looks nowhere near the scene: call Reframe before the first picture.
///
///     auto* const camera = new QRT3DViewpoint;
///     camera->AddRep(part);
///     camera->Reframe(width, height, window->GetMMInSupportUnit(), window->GetRatioWH());
///     window->AddViewpoint(camera, 1); // takes it over
class QRT3DViewpoint : public QRTViewpoint
{
    QRTDeclareClass(QRT3DViewpoint, QRTViewpoint)
    friend class QRTUpdateWatcherRep;

public:
    QRTDeclareEvent(QRT3DViewpoint, VIEWPOINT3D_DESTROYED)

    /// Of the depth buffer; windows tell it.
    static int depthBits;

    QRT3DViewpoint();
    QRT3DViewpoint(const QRTMathPointf& eye, const QRTMathDirectionf& sight, const QRTMathDirectionf& up,
                   float nearDistance, float farDistance, QRTProjectionType type, float focus);
    QRT3DViewpoint(const QRT3DViewpoint& other); ///< the copy shows no reps
    QRT3DViewpoint& operator=(const QRT3DViewpoint& other);
    ~QRT3DViewpoint() override;

    // What every viewpoint has
    unsigned char Is3D() const override;
    /// One over half the height that is seen at the focus distance, so it changes with that, as Reframe does it. Who wants a
    /// former lens back keeps its GetAngle for SetAngle.
    float GetZoom() const override;
    /// The eye stays, the angle changes. Reframe keeps it, except in parallel views: in perspective, whoever takes off the
    /// margin after each Reframe sets the former angle before the next one, or the eye goes farther off each time.
    void SetZoom(const float& zoom) override;
    void Reframe(float width, float height, float pixelsPerMillimetre, float ratio) override;
    void CreateViewportFrom(float x, float y, float halfWidth, float halfHeight, float width, float height,
                            float pixelsPerMillimetre, float ratio) override;
    void CreateViewport(float width, float height, float pixelsPerMillimetre, float ratio) override;
    QRTViewpoint* Clone(QRTViewpoint** storage) const override;
    QRTViewpoint* Clone() const override;
    QRTViewpoint* FullClone() override;
    void Stretch(int x1, int y1, int x2, int y2) override;
    void ComputeModelFromPixel(float x, float y, QRTMathPointf& nearPoint, QRTMathPointf& farPoint, float width,
                               float height, float pixelsPerMillimetre, float ratio) const override;
    void ComputePixelFromModel(const QRTMathPointf& point, QRTMathPoint2Df& pixel, float width, float height,
                               float pixelsPerMillimetre, float ratio) const override;
    struct Ray ///< from the eye to both ends. Kilometres from the origin the ends themselves are rough
    {
        QRTMathVectorf toNear, toFar;
    };
    Ray ComputeRayFromPixel(float x, float y, float width, float height, float ratio) const;
    float GetScaleFactor(float width, float height, float pixelsPerMillimetre, float ratio) const override;
    int SizeOf() const override;
    void Modify() override;
    void AttachIndicator(QRTIndicator* indicator) override; ///< 3D indicators only

    // Camera. A point, length or angle that isn't finite changes nothing. Each call asks for a frame, also where the camera
    // stays as it is, and that shows whatever else changed. Who calls at every tick compares first, so that the view comes to rest
    virtual void Set(const QRTMathPointf& eye, const QRTMathDirectionf& sight, const QRTMathDirectionf& up);
    virtual const QRTMathPointf& GetOrigin() const;
    virtual void SetOrigin(const QRTMathPointf& eye);
    // Kilometres from the origin floats have steps of half a millimetre. The eye goes on in finer ones
    QRTMathPoint GetExactOrigin() const;
    void SetExactly(const QRTMathPoint& eye, const QRTMathDirectionf& sight, const QRTMathDirectionf& up);
    void Move(const QRTMathVectorf& way); ///< moves the eye; it looks the same way as before
    virtual const QRTMathDirectionf& GetSightDirection() const;
    virtual void SetSightDirection(const QRTMathDirectionf& sight);
    virtual const QRTMathDirectionf& GetUpDirection() const;
    virtual void SetUpDirection(const QRTMathDirectionf& up);
    virtual float GetFocusDistance() const;
    /// To what one looks at: things nearer than a fiftieth may be cut off, below 5 mm those nearer than 0.1 mm or a fifth.
    virtual void SetFocus(float distance);
    virtual float GetAngle() const; ///< half of the angle that it sees from top to bottom, in degrees
    virtual void SetAngle(float degrees);
    void SetLensAs(const QRT3DViewpoint& other); ///< the angle that Reframe gives back to a zoomed parallel view
    virtual QRTMathPointf GetTarget() const;
    virtual void SetTarget(const QRTMathPointf& target); ///< the place that one looks at; the eye stays
    virtual QRT3DBagRep& GetBag() const;                 ///< of a snapshot: the bag of the viewpoint that it came from
    virtual QRT3DBagRep& GetBagFurtive() const;
    QRTSorted3DBagRep& GetBagOfHighlights() const;
    void FollowTexture(const QRTGraphicMaterial* ofView); ///< another one, or another mapping: it is laid anew
    virtual const QRTMathDirectionf& GetProjectionDirection() const;
    virtual double GetCape(const QRTMathDirectionf& vertical,
                           const QRTMathDirectionf& north) const;     ///< heading, in radians
    virtual double GetTwist(const QRTMathDirectionf& vertical) const; ///< how far it leans to a side, in radians
    virtual double GetTrim(const QRTMathDirectionf& vertical) const;  ///< how far it looks up, in radians
    virtual void SetVertical(const QRTMathDirectionf& up);
    virtual const QRTMathDirectionf& GetRightDirection() const;
    virtual QRTViewpointGravityMode GetGravityMode() const;
    virtual void SetGravityMode(QRTViewpointGravityMode mode);
    virtual const QRTMathDirectionf& GetGravityDirection() const;
    virtual void SetGravityDirection(const QRTMathDirectionf& vertical);
    virtual void Rotate(const QRTMathVectorf& rotation,
                        const QRTMathPointf& center); ///< in camera coordinates; its length is the angle
    virtual void ApplyGravity();
    virtual void Reframe(float width, float height, float pixelsPerMillimetre, float ratio,
                         const QRT3DBoundingSphere& sphere);
    void SetSightDirectionAs(const QRTMathDirectionf& sight);
    void SetIndirectAxisMode(); ///< a left-handed frame, for good
    int IsIndirectAxisMode() const;
    bool ShowsSameAs(const QRT3DViewpoint& other) const;          ///< of the same scene
    bool DiffersInTargetAlone(const QRT3DViewpoint& other) const; ///< in perspective: both show the same
    void operator*=(const QRT4x4Matrix& matrix);                  ///< without a notification
    const QRT4x4Matrix& GetMatrix() const;                        ///< camera to model
    const QRT4x4Matrix& GetInverseMatrix() const;                 ///< model to camera

    // Projection
    QRTProjectionType GetProjectionType() const;
    void SetProjectionType(QRTProjectionType type);
    void LockProjectionType(int on);
    int IsProjectionTypeLocked() const;
    /// In perspective the middle of the picture then lies along a direction of its own, while the picture stays square to the sight,
    /// as with a shifted lens; parallel views don't change. The first takes the former sight for it, and turns the picture to the
    /// new one with the next change of the camera.
    void SetProjectionDirection(const QRTMathDirectionf& sight);
    void SetProjectionDirectionAs(const QRTMathDirectionf& direction); ///< the sight stays
    void ResetProjectionDirection();
    int IsProjectionDirection() const;

    // Near and far
    float GetNearPlane() const;
    float GetFarPlane() const;
    float GetStartOfDepths() const; ///< where the depth buffer starts: there, or farther where nothing stands before it
    float GetEndOfDepths() const;   ///< where the depth buffer ends: there, or in deep views as good as nowhere
    /// Once a frame has culled what these views show: where the target lies in empty air beside the eye, what lies far away needs
    /// the depths. Views from one place share them, so that parts of one hide those of another.
    static void SpreadDepths(const QRTList<QRTViewpoint>& shown, const QRTSupport& support);
    void TakeDepthsOf(const QRT3DViewpoint& drawn);                        ///< for what is drawn over its picture
    void SetNearFar(float width, float height, float pixelsPerMillimetre); ///< round the scene
    void GetModelNearAndFarPlanes(float* nearDistance, float* farDistance) const;
    void SetModelNearAndFarPlanes(float nearDistance, float farDistance);
    float GetBoundedNear() const;
    void SetBoundedNear(float distance);
    int GetClippingMode() const;
    void SetClippingMode(int mode); ///< 1 near, 2 far, 3 both come from the clipping values
    void GetClippingValue(float* nearDistance, float* farDistance) const;
    void SetClippingValue(float nearDistance, float farDistance);

    // Frustum
    void GetFrustum(float width, float height, float pixelsPerMillimetre, float ratio, float* left, float* right,
                    float* bottom, float* top, float* nearDistance, float* farDistance) const;
    void SetFrustum(float left, float right, float bottom, float top, float nearDistance,
                    float farDistance); ///< until Modify
    void SetFrustum(float left, float right, float bottom, float top, float nearDistance, float farDistance, int flag);
    void GetAbsoluteFrustum(QRTMathPointf corners[8], float width, float height, float pixelsPerMillimetre,
                            float ratio) const; ///< the near corners first
    void ComputeProjectionMatrix(float width, float height, float ratio, QRT4x4Matrix& matrix) const;

    // What it shows
    void AddRep(QRT3DRep* rep);
    void RemoveRep(QRT3DRep* rep);
    void RemoveReps(QRT3DRep* rep); ///< quick for many reps: after the last one call EndRemoveReps
    void EndRemoveReps();
    void AddFurtiveRep(QRT3DRep* rep);
    void RemoveFurtiveRep(QRT3DRep* rep);
    void RemoveFurtiveReps(QRT3DRep* rep);
    void EndRemoveFurtiveReps();
    /// Until it is removed again: whoever takes a part out of the scene ends the highlight of the part and of its faces too.
    void AddRepForHighlight(QRT3DRep* rep);
    void RemoveRepFromHighlight(QRT3DRep* rep); ///< after the last one call EndRemoveRepsFromHighlight
    void EndRemoveRepsFromHighlight();
    void EmptyHighlightBag();
    void SetAddToDialogFlag(unsigned on); ///< AddRep and RemoveRep work on the dialog bag
    QRT3DBoundingSphere GetBoundingSphere() const;
    /// What Reframe fits in, mostly smaller: round the parts themselves. Of the planes, with three floats each for a point and
    /// for a normal, they lie on the side where this points to.
    QRT3DBoundingSphere GetSphereToFrame(const float* points = nullptr, const float* normals = nullptr,
                                         int planeCount = 0) const;

    // 1: it shows the scene. Cuts, ambiances, shadows, views without hidden lines and the lights of the viewer are for it alone.
    // Viewers mark theirs. Mark another one in a part of the window (SetGLViewport), too, and it has a sky of its own in
    // ambiances; else one sees the main scene between its parts. QRTVizViewer::UpdateLights gives it the lights
    int IsMain3DViewpoint() const;
    void SetMain3DViewpoint(int main);

    void SetStereoViewpoint(QRT3DViewpoint* left, QRT3DViewpoint* right); ///< the viewpoint ends them
    void GetStereoViewpoint(QRT3DViewpoint** left, QRT3DViewpoint** right) const;

protected:
    void Orthogonalize();

private:
    struct Bags;
    struct Frustum // the sides on the near plane
    {
        float left, right, bottom, top, nearDistance, farDistance;

        QRTMathVectorf At(float x, float y, float z) const; ///< x and y in parts of the view, from its top left corner
    };
    struct Camera // all that a snapshot takes
    {
        QRTMathPointf eye;
        QRTMathVectorf beyondEye; // what floats lose of its place
        QRTMathDirectionf sight{-1, -1, -1}, up{0, 0, 1}, right;
        QRT4x4Matrix matrix, inverse; // camera to model, and back
        float modelNear = 1, modelFar = 1000, boundedNear = 1;
        float startOfDepths = 0; // 0: on the near plane, as from any other place than this
        float endOfDepths = 0;   // with other views, if these share them
        bool sharesDepths = false;
        QRTMathPointf eyeOfDepths;
        float angle, tangent; // of half the vertical field, in degrees
        float lens;           // the angle before a parallel view was zoomed
        float focus = 1;
        std::int32_t clippingMode = 0;
        float clippingNear = 1, clippingFar = 1000;
        QRTProjectionType projection = QRTPerspectiveProjection;
        QRTMathDirectionf vertical{0, 0, 1};
        QRTViewpointGravityMode gravity = QRTGravityOff;
        QRTMathVectorf shift; // from the sight to the middle of an oblique frustum, on the near plane
        QRTMathDirectionf projectionDirection{-1, -1, -1};
        Frustum fixedFrustum{};
        bool hasFixedFrustum = false, isOblique = false, isIndirect = false, isProjectionLocked = false;
        bool isMain = false;
    };
    struct SnapshotTag
    {};
    explicit QRT3DViewpoint(SnapshotTag);

    void PutEye(const QRTMathPointf& eye);
    void PutEye(const QRTMathPoint& eye);
    void ShowBags();
    QRT3DBagRep& GetBagToChange() const;
    void SetAngleTo(float degrees);
    void SetTangentTo(float tangent);
    void ResetShift();
    bool IsAtPlaceOf(const QRT3DViewpoint& other) const;
    bool LooksAs(const QRT3DViewpoint& other) const;
    void ShareDepths(const QRTList<QRTViewpoint>& shown);
    float FindStartOfDepths(const QRTList<QRTViewpoint>& shown, const QRTSupport& support) const; ///< 0: the near plane
    void Turn(const QRTMathVectorf& rotation, const QRTMathPointf& center); ///< to be made orthogonal again
    Frustum ComputeFrustum(float aspect) const;
    float GetAspect(float width, float height, float ratio) const;
    void SetViewportPlanes(const QRTMathPointf points[6], const QRTMathVectorf normals[6]);

    Camera _camera;
    std::unique_ptr<Bags> _bags; // null in snapshots …
    Bags* _shownBags = nullptr;  // … which lead to those of the viewpoint that they came from
    std::uint32_t _layout = 0;   // of the view's texture on the parts
    bool _addsToDialog = false;
    QRT3DViewpoint *_leftEye = nullptr, *_rightEye = nullptr;
};

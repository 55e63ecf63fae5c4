#pragma once

#include "environments/GroundTexture.h"
#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"
#include "environments/QRTVisInfinitePlaneMirror.h"
#include "reps3d/QRT3DBagRep.h"
#include "threads/QRTMutex.h"

class QRT3DViewpoint;
class QRTFrameData;
class QRTRender;
class QRTSupport;
class QRTVisInfiniteLight;
class QRTVisInfinitePlaneShadow;
struct QRTVisInfinitePlaneUpdateData;

/// The ground of an ambiance: a disc that fades out towards its rim, with two grids of lines. It stands above the scene of
/// the main 3D view, its only child, so that it hears of changes and follows the scene.
///
/// Where it lies is worked out while a frame is culled, and taken over before that frame is drawn.
class QRTVisInfinitePlane : public QRT3DBagRep
{
    QRTDeclareClass(QRTVisInfinitePlane, QRTBaseUnknown)
public:
    using Lights = std::vector<QRTRef<QRTVisInfiniteLight>>;

    /// `former` is the ground that the support had before, or null. The new ground takes over what both have in common.
    static QRTVisInfinitePlane* Create(const QRTVisPlaneEnvExtendedData& ground, const Lights& lights,
                                       const QRTVisColorf& ambient, unsigned testsDepth,
                                       const QRTVisInfinitePlane* former);
    ~QRTVisInfinitePlane() override;
    void Destroy() override; ///< doesn't destroy the scene
    void Attach(QRTSupport& support);
    /// Takes the place of the other ground, if both are placed by the same rules and it has been computed. False: this one must
    /// compute its place.
    bool LieLike(const QRTVisInfinitePlane& other);

    // Frames
    void InitFrameData(const QRTFrameData& frame, QRTVisInfinitePlaneUpdateData& update);
    void ComputePosition(QRTVisInfinitePlaneUpdateData& update);
    void UpdatePosition(const QRTVisInfinitePlaneUpdateData& update);
    int UpdateShadows(const QRTVisInfinitePlaneUpdateData& update); ///< 1: they are drawn anew
    /// `seconds` is the time that the shadows took.
    void EndUpdateShadows(const QRTVisInfinitePlaneUpdateData& update, float seconds);

    // Changes of the scene, from its thread
    void Invalid(int position, int shadows);
    void SetInvalid() override;
    void ChildChanged(QRTRep& child) override;
    void LockAutoPositionUpdate(int on); ///< it stays where it is until it is unlocked
    void LockAutoShadowUpdate(int on);
    unsigned IsUpdated() const;

    // For who draws it. All vertices are those of a disc of radius 1 in the plane z = 0
    using QRT3DBagRep::IsOkToDraw;
    int IsOkToDraw() const { return _radius > 0 && _strength > 0; }
    /// How much of it is seen. Above 0: from its front; below 0: from behind.
    float ComputeDrawRatio(const QRT3DViewpoint* viewpoint) const;
    void InitDraw(QRTRender& render); ///< takes its colours from the background, unless it has some of its own
    void UpdatePlaneAlpha(float ratio);
    void UpdateGridAlpha(float ratio);
    const float* GetNormal() const { return _normal.Data(); }
    const float* GetMainDir() const { return _mainDirection.Data(); }
    const float* GetCenter() const { return _center.Data(); }
    const QRT4x4Matrix& GetPlaneMatrix() const { return _matrix; } ///< leads from the disc to the scene
    int IsWithZBuffer() const { return _testsDepth; }
    /// Nothing of the scene lies below it; texts may, though.
    bool IsBelowAll() const { return _placing == Placing::Automatic; }
    /// True also where the ground fades out: there one sees the surroundings. False: its colour isn't opaque, and shows what lies
    /// below.
    bool HidesWhatLiesBelow() const;
    int IsBackFaceActivated() const { return _showsBack; }
    unsigned GetPlaneIndexSize() const { return static_cast<unsigned>(_disc.indices.size()); }
    const unsigned* GetPlaneIndex() const { return _disc.indices.data(); } ///< a strip of 50 indices, then one of 102
    const float* GetPlaneVertices() const { return _disc.vertices.data(); }
    const float* GetPlaneColors() const { return _disc.colors.data(); }
    /// Its texture, or an effect whose alpha is the share of the mirror. Null: it has colours alone.
    QRTGraphicMaterial* GetPlaneMaterial() const { return _texture.GetMaterial(); }
    const QRTVisColorf& GetPlaneColor(int i) const { return _colors[i != 0]; } ///< 0: in the middle
    unsigned GetGridVerticesSize(unsigned i) const { return static_cast<unsigned>(GetGrid(i).vertices.size() / 3); }
    /// The lines of a grid, three vertices each. Grid 0 is the main one.
    const float* GetGridVertices(unsigned i) const { return GetGrid(i).vertices.data(); }
    const float* GetGridColors(unsigned i) const { return GetGrid(i).colors.data(); }
    std::uint8_t GetGridWidth(unsigned i) const { return GetGrid(i).width; }
    std::uint8_t GetGridLineType(unsigned i) const { return GetGrid(i).lineType; }
    int IsShadowActivated() const { return !_shadowsOfLights.empty(); }
    QRTVisInfinitePlaneShadow* GetShadow(unsigned i) const;
    /// The middle of the box around all that throws shadows.
    const float* GetShadowCenter() const { return _shadowCenter.Data(); }
    float GetShadowSize() const { return _shadowSize; } ///< half the diagonal of that box
    float GetShadowIntensity() const { return _shadowIntensity; }
    float GetMirrorCoef() const { return _mirrorCoefficient; }
    /// Null: the ground is no mirror.
    QRT3DMirrorData* GetMirrorData() const { return _mirror ? _mirror->GetMirrorData() : nullptr; }
    int IsLinkToMirror(const QRT3DMirrorData* mirror) const { return mirror && mirror == GetMirrorData(); }

private:
    enum class Placing { Manual, HalfManual, Automatic };
    struct Upkeep // tells whether its position, or its shadows, must be computed again
    {
        bool isInvalid = true, isDeferred = false, isComputed = false, isLocked = false;
        std::uint32_t changes = 0;
        void Invalidate();
        bool Take(bool isDirect, std::uint32_t& change);
        void End(std::uint32_t change);
        void TakeOver(const Upkeep& other);
    };
    struct Disc
    {
        std::vector<unsigned> indices;
        std::vector<float> vertices, colors;
    };
    struct Grid
    {
        QRTVisColorf color;
        std::vector<float> vertices, colors, strengths; // one strength a line
        std::uint8_t width = 1, lineType = 1;
        void AddLine(double x, bool isAcross);
        void SetAlpha(float ratio);
    };

    explicit QRTVisInfinitePlane(const QRTVisPlaneEnvExtendedData& ground);
    void ChooseColors(const QRTVisPlaneEnvExtendedData& ground, const Lights& lights, const QRTVisColorf& ambient);
    void MakeDisc(const QRTVisPlaneEnvExtendedData& ground);
    void MakeMirror(const QRTVisPlaneEnvData& ground, const QRTVisInfinitePlane* former);
    void MakeShadows(const Lights& lights, const QRTVisInfinitePlane* former);
    void MakeGrids(const QRTVisPlaneEnvExtendedData& ground);
    bool IsPlacedLike(const QRTVisInfinitePlane& other) const;
    void Place(const QRTMathPointf& center, float radius);
    QRT4x4Matrix MakeMatrix(const QRTMathPointf& center, float radius) const;
    const Grid& GetGrid(unsigned i) const { return _grids[i != 0]; }
    void Lock(Upkeep& upkeep, bool on);
    bool LeavesShadowsToLaterFrame(bool mayWait);

    QRTMathVectorf _normal, _mainDirection, _secondDirection;
    QRTMathPointf _position; // the position that was chosen for it
    Placing _placing = Placing::Automatic;
    bool _hasOwnSize = false; // false: it is as large as the scene needs
    bool _testsDepth = false, _showsBack, _isColorAutomatic;
    unsigned _strength; // how much it fades with the angle at which it is seen
    float _altitudeRatio, _radiusRatio;

    QRTMathPointf _center;
    float _radius = 0;
    QRT4x4Matrix _matrix;

    Disc _disc;
    Grid _grids[2];
    QRTVisColorf _colors[2];
    QRTInternal::GroundTexture _texture;
    float _mirrorCoefficient;
    QRTRef<QRTVisInfinitePlaneMirror> _mirror;
    std::vector<QRTRef<QRTVisInfinitePlaneShadow>> _shadowsOfLights;
    QRTMathPointf _shadowCenter;
    float _shadowSize = 0, _shadowIntensity = 1;
    float _planeAlpha = -1, _gridAlpha = -1; // the opacity that the colours have now

    mutable QRTMutex _mutex; // for what follows: frames and changes of the scene touch it
    Upkeep _place, _shadows;
    std::uint32_t _filterChanges = 0, _shadowChanges = 0; // the changes that the shadows show
    std::uint32_t _lastChange = 0;                        // the change of the shadows that the last frame saw
    bool _wasChanged = false;                             // the shadows were changed in that frame
    float _shadowSeconds = 0;                             // the time that the shadows took …
    float _measureSeconds = 0;                            // … and that for the box of the scene
};

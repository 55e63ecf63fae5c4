#pragma once

#include "environments/QRTVisGlowing.h"
#include "environments/QRTVisInfiniteBackground.h"
#include "environments/QRTVisInfiniteLight.h"
#include "environments/QRTVisInfinitePlane.h"
#include "environments/QRTVisSSAO.h"
#include "looks/HeldMaterial.h"
#include "viewpoints/QRT3DViewpoint.h"

class QRT3DLightSourceGP;
struct QRTVisInfiniteEnvUpdateData;

/// What is drawn of an ambiance on one support: backgrounds, lights, a ground and a second plane, and effects. While it is
/// attached the support's own colours, material, projection and gravity are kept here, and go back to it in the end.
class l_QRTVisInfiniteEnvironment : public QRTVizBaseIUnknown
{
public:
    static l_QRTVisInfiniteEnvironment* Create(const QRTVisInfiniteEnvironmentExtendedData& ambiance,
                                               QRTSupport& support, l_QRTVisInfiniteEnvironment* previous);
    ~l_QRTVisInfiniteEnvironment() override;

    // On its support. The setters answer 1 when they keep the value for later: the support leaves its own alone
    void Attach(QRTSupport& support, const l_QRTVisInfiniteEnvironment* like); ///< of the support that this one copies
    void Detach(QRTSupport& support);
    void LeaveViews() { _changesViews = false; } ///< with the projection and gravity that they have
    struct View                                  // a main 3D one
    {
        QRTProjectionType projection;
        QRTViewpointGravityMode gravity;
        QRTMathDirectionf vertical;

        bool operator==(const View& other) const;
    };
    std::vector<View> GetViews(const QRTSupport& support) const; ///< as they are now
    /// The former letter of the same ambiance gave them back: what the user chose under it holds on.
    void KeepViews(QRTSupport& support, const l_QRTVisInfiniteEnvironment& former, const std::vector<View>& views);
    int SetBackgroundColor(float red, float green, float blue);
    int SetGlobalAmbientLight(float red, float green, float blue);
    int SetAmbientActivation(unsigned on);
    int SetSupportMaterial(QRTGraphicMaterial* material);

    // Frames, in this order
    void InitFrameData(const QRTFrameData& frame, QRTVisInfiniteEnvUpdateData& update); ///< the scene's thread
    void UpdateFrameData(QRTFrameData& frame, QRTVisInfiniteEnvUpdateData& update);     ///< before the culling
    void UpdateFromFrameData(const QRTVisInfiniteEnvUpdateData& update, int isDynamic); ///< before the drawing
    void CleanAfterDraw();

    // The ground, which follows the scene
    int IsPlaneUpdated() const { return !_planes[0] || _planes[0]->IsUpdated(); }
    int HasShadows() const { return _planes[0] && _planes[0]->IsShadowActivated(); }
    void LockAutoGroundUpdate(int locks);
    void InvalidPosition();
    void InvalidShadows();

    // For renders and passes; lent. Null: there is none
    const QRTList<QRTVisInfiniteBackground>& GetBackgrounds() const { return _backgrounds; }
    const QRTList<QRTVisInfiniteLight>& GetLights() const { return _lentLights; }
    QRTVisInfinitePlane* GetPlane(unsigned i) const { return i < 2 ? _planes[i] : nullptr; }
    QRT3DMirrorData* GetMirrorData() const { return _planes[0] ? _planes[0]->GetMirrorData() : nullptr; }
    QRT3DRep* GetDecoBag() { return _decorations; }
    QRTVisSSAO* GetSSAO() const { return _shade.Get(); }
    QRTVisGlowing* GetGlow() const { return _glow.Get(); }
    void Activate(unsigned on) { _isActive = on & 1; }
    int IsActive() const { return _isActive; }
    int IsOverloadedLight(const QRT3DLightSourceGP& light) const; ///< one that the ambiance's lights replace

private:
    using Ambiance = QRTVisInfiniteEnvironmentExtendedData;

    l_QRTVisInfiniteEnvironment();
    void Build(const Ambiance& ambiance, const QRTSupport& support, const QRTVisInfinitePlane* formerGround);
    void BuildAmbientLight(const Ambiance& ambiance, const QRTSupport& support);
    void BuildFurtherLights(const Ambiance& ambiance);
    void BuildBackgrounds(const Ambiance& ambiance);
    void AddLight(const QRTVisLightEnvExtendedData& light, const QRTVisPlaneEnvData& ground, bool isFixedToScene);
    void AddBackground(QRTVisInfiniteBackground* background, unsigned priority);
    void BlendBackground(const QRTVisColorf& color);
    void SaveProperties(QRTSupport& support);
    void RestoreLook(QRTSupport& support) const;
    void SetView(QRT3DViewpoint& viewpoint, const View& view) const;
    std::vector<View> GetViewsToLeave(const QRTSupport& support) const;
    void SetViews(const QRTSupport& support, const std::vector<View>& views) const;

    QRTList<QRTVisInfiniteBackground> _backgrounds; // with references, by priority
    QRTVisColorf _backgroundColor{0, 0, 0, 0}, _ambientColor;
    QRTVisInfinitePlane::Lights _lights;
    QRTList<QRTVisInfiniteLight> _lentLights; // the same
    QRTVisInfinitePlane* _planes[2] = {};
    QRTRef<QRTVisGlowing> _glow;
    QRTRef<QRTVisSSAO> _stillShade, _movingShade, _shade; // the last one is that of the frame
    QRT3DBagRep* const _decorations;                      // lights
    View _view{QRTPerspectiveProjection, QRTGravityNearest, {0, 0, 1}};
    bool _imposesProjection = false, _imposesGravity = false, _changesViews = true;
    bool _replacesAmbient = false, _replacesLights = false, _replacesBackground = false;
    bool _isActive = false; // a render draws it now

    bool _keepsValues = false; // of the support's setters
    struct
    {
        std::vector<View> views;
        QRTVisColorf ambient, background;
        bool isAmbientOn = true;
        QRTInternal::HeldMaterial material;
    } _saved;
};

#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "foundation/QRTRepWeakRef.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/HeldMaterial.h"
#include "looks/QRTVisColor.h"
#include "looks/QRTVisShadowTypes.h"
#include "mathematics/QRTMathDirection.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "system/QRTRef.h"

#include <optional>
#include <vector>

class QRT3DBagRep;
class QRT3DLightSourceRep;
class QRTVisuTexture;

/// The shadow of one light: the maps of what it sees from each place in which it stands, how they were made, and the light as it
/// was then.
class QRTDataShadowMapping : public QRTVizBaseIUnknown
{
public:
    explicit QRTDataShadowMapping(QRT3DLightSourceRep* light);
    QRTDataShadowMapping(const QRTDataShadowMapping&) = delete;
    QRTDataShadowMapping& operator=(const QRTDataShadowMapping&) = delete;
    ~QRTDataShadowMapping() override;

    void SetLightSource(QRT3DLightSourceRep* light); ///< null changes nothing
    QRT3DLightSourceRep* GetLightSource() const;     ///< null: the light has ended
    void RecordLightPosition();                      ///< call it when the map shows the light as it is now
    int GetLightModificationFlag() const;            ///< 1: the light has changed since then, or there is no map yet
    void TakeSettingsOf(const QRTDataShadowMapping& other); ///< takes over what a host has chosen there
    /// The state of the scene that the maps show: the counts of its changes, and of those of all filters and looks, which of its
    /// two spaces is shown, and how many maps there may be.
    struct Scene
    {
        unsigned changeCount = 0, filterChangeCount = 0, shadowChangeCount = 0;
        int isShowSpace = 1, mostMaps = 0;

        bool operator==(const Scene&) const = default;
    };
    void RecordScene(const Scene& scene) { _scene = scene; }
    bool ShowsScene(const Scene& scene) const { return _scene == scene; }
    void SetLightViewFitting(QRTVisLightViewFittingMode mode) { _fitting = mode; }
    QRTVisLightViewFittingMode GetLightViewFitting() const;

    /// What the light sees from one place. If it sees all round, the texture has three columns: what lies ahead, to the right and
    /// above, and over these what lies on the opposite side.
    struct Map
    {
        QRTMathPointf position; ///< the place of the light in the scene …
        QRTMathDirectionf direction;
        QRT4x4Matrix modelView, projection; ///< lead from the scene to the map, or to its part ahead
        bool isAllAround = false;
        QRTRef<QRTVisuTexture> texture; ///< null: nothing throws a shadow there
    };
    static constexpr int Columns = 3, Rows = 2;
    const std::vector<Map>& GetMaps() const { return _maps; } ///< there is at least one
    void SetMaps(std::vector<Map> maps);
    int CountMaps() const; ///< how many maps have a texture; the finer ones count, too
    /// 1: mirrors get maps of their own, so that these needn't reach farther than one sees directly.
    void SetOthersForMirrors(bool on);
    QRTDataShadowMapping* GetForMirrors() { return _forMirrors ? _forMirrors.Get() : this; }
    void SetFinerOnes(bool on); ///< 1: what lies near the eye gets finer maps, since these reach far beyond it
    QRTDataShadowMapping* GetFinerOnes() const { return _finerOnes.Get(); }

    // The matrices of the first map
    void SetModelviewMatrix(const QRT4x4Matrix& matrix) { _maps[0].modelView = matrix; }
    QRT4x4Matrix GetModelviewMatrix() const { return _maps[0].modelView; }
    void SetProjectionMatrix(const QRT4x4Matrix& matrix) { _maps[0].projection = matrix; }
    QRT4x4Matrix GetProjectionMatrix() const { return _maps[0].projection; }
    void SetNear(float distance) { _near = distance; }
    float GetNear() const { return _near; } ///< below 0: it wasn't set
    void SetNothingInLightFlag(short on) { _lightsNothing = on; }
    short GetNothingInLightFlag() const { return _lightsNothing; }

    // The object keeps a reference of its textures. Those that it answers stay its own
    void SetShadowTexture(QRTVisuTexture* map); ///< replaces all maps; the next frame makes them anew
    QRTVisuTexture* GetShadowTextureToModify() const { return _maps[0].texture.Get(); }
    void SetBlendTexture(QRTVisuTexture* picture); ///< the picture of the shadows, as it is laid over the scene
    QRTVisuTexture* GetBlendTexture() const { return _blendTexture.Get(); }
    void SetShadowColor(const QRTVisColor& color) { _color = color; }
    const QRTVisColor& GetShadowColor() const { return _color; }
    QRTGraphicMaterial* GetBlendMaterial(); ///< makes the material on first use

    void CreateShadowMappingDebugRep(); ///< makes an empty bag, for boxes that show what the light sees
    QRT3DBagRep* GetShadowMappingDebugRep() const { return _debugRep; }

private:
    struct Light // what decides where its shadows fall
    {
        QRTMathPointf position;
        QRTMathDirectionf direction;
        float cutOffAngle, exponent;
        QRTLightSourceType type;
        QRTLightSourceMode mode;

        bool operator==(const Light&) const = default;
    };
    std::optional<Light> ReadLight() const;
    void SetOthers(QRTRef<QRTDataShadowMapping>& others, bool on) const;

    QRTRep_WR _light;
    std::optional<Light> _recorded;
    std::optional<Scene> _scene;
    QRTVisLightViewFittingMode _fitting{};
    std::vector<Map> _maps;
    QRTRef<QRTDataShadowMapping> _forMirrors; // null: they share these maps
    QRTRef<QRTDataShadowMapping> _finerOnes;  // null: these are fine enough
    float _near = -1;
    short _lightsNothing = 0;
    QRTRef<QRTVisuTexture> _blendTexture;
    QRTVisColor _color{0, 0, 0, 150};
    QRTInternal::HeldMaterial _blendMaterial;
    QRT3DBagRep* _debugRep = nullptr;
};

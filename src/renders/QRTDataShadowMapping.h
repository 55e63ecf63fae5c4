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
    QRT3DLightSourceRep* GetLightSource() const;     ///< null: it has ended
    void RecordLightPosition();                      ///< the map shows the light as it is now
    int GetLightModificationFlag() const;            ///< 1: it has moved since, or there is no map yet
    void TakeSettingsOf(const QRTDataShadowMapping& other); ///< what a host has chosen
    /// The scene that the maps show: its changes and those of all filters and looks until then, which of its spaces, and how many maps there
    /// may be.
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

    /// What the light sees from one place. Where that lies all round it, its texture has three columns: what lies ahead, to the
    /// right and above, and over these what lies on the opposite side.
    struct Map
    {
        QRTMathPointf position; ///< of the light, in the scene …
        QRTMathDirectionf direction;
        QRT4x4Matrix modelView, projection; ///< from the scene to the map, or the one ahead
        bool isAllAround = false;
        QRTRef<QRTVisuTexture> texture; ///< null: there are no shadows
    };
    static constexpr int Columns = 3, Rows = 2;
    const std::vector<Map>& GetMaps() const { return _maps; } ///< one at least
    void SetMaps(std::vector<Map> maps);
    int CountMaps() const;             ///< that have a texture, with the finer ones
    void SetOthersForMirrors(bool on); ///< these maps reach only what is seen directly
    QRTDataShadowMapping* GetForMirrors() { return _forMirrors ? _forMirrors.Get() : this; }
    void SetFinerOnes(bool on); ///< of what lies near the eye: these maps reach far beyond it
    QRTDataShadowMapping* GetFinerOnes() const { return _finerOnes.Get(); }

    // The first one
    void SetModelviewMatrix(const QRT4x4Matrix& matrix) { _maps[0].modelView = matrix; }
    QRT4x4Matrix GetModelviewMatrix() const { return _maps[0].modelView; }
    void SetProjectionMatrix(const QRT4x4Matrix& matrix) { _maps[0].projection = matrix; }
    QRT4x4Matrix GetProjectionMatrix() const { return _maps[0].projection; }
    void SetNear(float distance) { _near = distance; }
    float GetNear() const { return _near; } ///< below 0: not set
    void SetNothingInLightFlag(short on) { _lightsNothing = on; }
    short GetNothingInLightFlag() const { return _lightsNothing; }

    // Textures are held, and lent
    void SetShadowTexture(QRTVisuTexture* map); ///< in place of all maps; the next frame makes them anew
    QRTVisuTexture* GetShadowTextureToModify() const { return _maps[0].texture.Get(); }
    void SetBlendTexture(QRTVisuTexture* picture); ///< of the shadows, as they are laid over the scene
    QRTVisuTexture* GetBlendTexture() const { return _blendTexture.Get(); }
    void SetShadowColor(const QRTVisColor& color) { _color = color; }
    const QRTVisColor& GetShadowColor() const { return _color; }
    QRTGraphicMaterial* GetBlendMaterial(); ///< made when it is first asked for

    void CreateShadowMappingDebugRep(); ///< an empty bag, for boxes that show what the light sees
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

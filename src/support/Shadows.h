#pragma once

#include "looks/QRTVisShadowTypes.h"
#include "system/QRTRef.h"

#include <vector>

class QRT3DBagRepWithBox;
class QRT3DLightSourceRep;
class QRT3DViewpoint;
class QRTDataShadowMapping;

namespace QRTInternal {

/// How shadows are drawn.
struct ShadowSettings
{
    QRTVisShadowVersion version = QRTShadowAutomatic;
    int offsetFactor = 7, offsetUnits = 1;
    QRTVisLightViewFittingMode fitting = QRTFitBoxOfScene;
    int mapSize = 512; // of each side, in pixels
};

/// The shadows of one scene: the lights that throw them, with the map of each, and while they are on the parts that do.
/// Functions that answer bool tell whether something changed.
class Shadows
{
public:
    Shadows();
    Shadows(const Shadows&) = delete;
    Shadows& operator=(const Shadows&) = delete;
    ~Shadows();

    ShadowSettings settings;

    bool AreOn() const { return _areOn; }
    void Begin(const QRT3DViewpoint* viewpoint); ///< throws the shadows of all that the view shows; null: of nothing
    void End();                                  ///< the maps go, the lights stay
    void ForgetMaps();                           ///< the next frame makes them anew
    QRT3DBagRepWithBox* GetScene() const { return _scene; } ///< what throws them; null while they are off

    // Lights, each with its map
    bool HasLight(const QRT3DLightSourceRep* light) const;
    bool AddLight(QRT3DLightSourceRep* light);
    /// From now on this light alone throws shadows, unless it did so already.
    bool SetLight(QRT3DLightSourceRep* light);
    bool RemoveLight(const QRT3DLightSourceRep* light);
    void SetMap(QRTDataShadowMapping* map);    ///< takes the place of the others of its light
    QRTDataShadowMapping* GetMap(int i) const; ///< null past the end
    bool AddLightsOf(const Shadows& other);    ///< whose maps it keeps

private:
    void EndScene();

    bool _areOn = false;
    std::vector<QRTRef<QRTDataShadowMapping>> _maps;
    QRT3DBagRepWithBox* _scene = nullptr;
};

} // namespace QRTInternal

#pragma once

#include "basics/InUse.h"
#include "environments/QRTVisBackgroundEnvData.h"
#include "environments/QRTVisFacticeLightsGIEnvData.h"
#include "environments/QRTVisGlobalIlluminationEnvData.h"
#include "environments/QRTVisGlowingData.h"
#include "environments/QRTVisLightEnvData.h"
#include "environments/QRTVisPlaneEnvData.h"
#include "environments/QRTVisPlaneMultiTextureEnvData.h"
#include "environments/QRTVisSSAOGIEnvData.h"
#include "environments/QRTVisShaderBackgroundEnvData.h"
#include "environments/QRTVisSkyEnvData.h"
#include "environments/QRTVisSunEnvData.h"
#include "environments/QRTVisTextured2DBackgroundEnvData.h"
#include "environments/QRTVisTexturedBackgroundEnvData.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/HeldMaterial.h"
#include "looks/QRTRenderTypes.h"
#include "looks/QRTVisColorf.h"
#include "mathematics/QRTMathTypes.h"

#include <array>
#include <optional>
#include <vector>

enum QRTVisBackgroundType : std::int32_t {
    QRTVisBasicBackground,
    QRTVisImagesBackground,
    QRTVisSkyBackground,
    QRTVisTexturedBackground,
    QRTVisShaderBackground,
    QRTVisTextured2DBackground
};
enum QRTVisLightType : std::int32_t { QRTVisBasicLight, QRTVisSun, QRTVisMinerLamp };
enum QRTVisGIType : std::int32_t { QRTVisNoGI, QRTVisUniformGI, QRTVisFacticeLightsGI, QRTVisSSAOGI };
enum QRTVisPlaneTextureType : std::int32_t { QRTVisNoPlaneTexture, QRTVisBasicPlaneTexture, QRTVisMultiPlaneTexture };

/// The type tells which of the records below it is used. This also holds for the next structures.
struct QRTVisBackgroundEnvExtendedData : QRTVisBackgroundEnvData
{
    explicit QRTVisBackgroundEnvExtendedData(const QRTVisBackgroundEnvData& data = {},
                                             QRTVisBackgroundType type = QRTVisBasicBackground)
        : QRTVisBackgroundEnvData(data), type(type)
    {}

    QRTVisBackgroundType type;
    QRTVisSkyEnvData sky;
    QRTVisTexturedBackgroundEnvData files;
    QRTVisTextured2DBackgroundEnvData image;
    std::array<QRTInternal::InUse<QRTTexturePixelImage>, 6> images;
    QRTVisShaderBackgroundEnvData shader;
    QRTInternal::HeldMaterial material; ///< its effect, with the values of this background

    std::optional<std::uint32_t> layer;
    std::uint32_t GetLayer() const { return layer ? *layer : _layerMode == 1 ? 2 : 0; }
};

struct QRTVisLightEnvExtendedData : QRTVisLightEnvData
{
    explicit QRTVisLightEnvExtendedData(const QRTVisLightEnvData& data = {}, QRTVisLightType type = QRTVisBasicLight)
        : QRTVisLightEnvData(data), type(type)
    {}

    QRTVisLightType type;
    QRTVisSunEnvData sun;
};

struct QRTVisGlobalIlluminationEnvExtendedData : QRTVisGlobalIlluminationEnvData
{
    QRTVisGIType type = QRTVisNoGI;
    QRTVisFacticeLightsGIEnvData lights;
    QRTVisSSAOGIEnvData occlusion;

    bool HasOcclusion() const { return _activation && type == QRTVisSSAOGI; }
};

struct QRTVisPlaneEnvExtendedData : QRTVisPlaneEnvData
{
    QRTMathVector2Df gridShift{0, 0};
    float gridStep = 0; ///< the distance between lines, in model units; 0: it follows from their number
    std::uint8_t gridWidth = 1, subGridWidth = 1, gridLineType = 1, subGridLineType = 1;
    bool castsShadows = true, isClipped = false;
    bool isTile = false; ///< of a larger picture: tested in depth, whatever its mode
    QRTVisPlaneTextureType textureType = QRTVisNoPlaneTexture;
    QRTVisPlaneBasicTextureEnvData texture;
    QRTVisPlaneMultiTextureEnvData textures;
};

/// What an ambiance consists of. Overloads write into it, and what supports draw is made from it.
struct QRTVisInfiniteEnvironmentExtendedData
{
    int version = -1;               // the version of the form in which it was stored; -1: it wasn't stored
    QRTString identifier, infoName; //
    bool replacesBackground = true, replacesLights = true;  // of the support
    bool imposesProjection = false, imposesGravity = false; // on the main 3D views
    QRTProjectionType projection = QRTPerspectiveProjection;
    bool gravity = true;
    std::vector<QRTVisBackgroundEnvExtendedData> backgrounds;
    std::vector<QRTVisLightEnvExtendedData> lights;
    QRTVisPlaneEnvExtendedData plane;
    std::optional<QRTVisPlaneEnvExtendedData> gridPlane; // a second ground, which shows nothing but a grid
    QRTVisGlobalIlluminationEnvExtendedData illumination;
    QRTVisGlowingData glow;

    QRTVisPlaneEnvExtendedData& GetGridPlane(); ///< made like the ground when it is first asked for
};

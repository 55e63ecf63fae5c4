/*
 * Keeps what the steps of the ambient shade need and hands it to the shader of the present step.
 * An update takes in the scene's radius and projection, and makes one material for each step when
 * the texts must change. While drawing, the caller chooses a view and a sample, sets their maps,
 * and calls Bind and UnBind before going on to the next step. The present step, view and sample
 * are shared state that decides which material and maps are touched.
 */
#include "environments/QRTVisSSAO.h"

#include "card/QRTVisuTexture.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/SSAOText.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisColorf.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "mathematics/QRTMathConstants.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace QRTInternal;

namespace {

// Indexed by Map, so the order must be that of Depths, Normals and Shade. The effect texts call
// their samplers by these names.
constexpr const char* MapNames[] = {"zMapTexture", "normalAlphaMapTexture", "ssaoTexture"};

} // namespace

QRTVisSSAO* QRTVisSSAO::Create(const QRTVisSSAOGIEnvData& data)
{
    return new QRTVisSSAO(data);
}

QRTVisSSAO* QRTVisSSAO::Create(const QRTVisSSAOGIEnvData& data, const QRTVisSSAOQualityData& quality, QRTVisSSAO* still)
{
    if (quality.isOff)
        return nullptr;
    QRTVisSSAOGIEnvData lowered = data;
    // Fewer samples get a smaller radius. Quality 3 lowered to 1 gives 1 - (3 - 1) * 0.25 / 3,
    // about 0.83, so a radius of 6 becomes 5.
    if (data._samplingQuality > quality.mostSamples) {
        const float former = static_cast<float>(data._samplingQuality);
        lowered._samplingQuality = quality.mostSamples;
        lowered._radius *= 1 - (former - static_cast<float>(quality.mostSamples)) * 0.25f / former;
    }
    lowered._blurLevel = std::min<std::uint32_t>(data._blurLevel, quality.mostBlur);
    if (quality.isSharp)
        lowered._blur = 0;
    // The radius needs no test of its own, since it changes only along with the sampling quality.
    const bool isSame =
        lowered._samplingQuality == data._samplingQuality && lowered._blurLevel == data._blurLevel && !quality.isSharp;
    return isSame ? QRTRef(still).Detach() : new QRTVisSSAO(lowered);
}

QRTVisSSAO::QRTVisSSAO(const QRTVisSSAOGIEnvData& data) : _data(data)
{
    ChooseView(0, 0);
    QRTVisEffectResourceCache::AddUser();
    _normals = HeldMaterial::Take(QRTVisEffectResourceCache::GetInstance()->GetShader("NormalAlphaMap.fx", 0));
}

QRTVisSSAO::~QRTVisSSAO()
{
    // The materials must go before the cache loses this user. Left alone, the members would be
    // destroyed after this body, thus after RemoveUser.
    for (HeldMaterial& material : _materials)
        material = {};
    _normals = {};
    QRTVisEffectResourceCache::RemoveUser();
}

QRTGraphicMaterial* QRTVisSSAO::GetMaterial() const
{
    return 0 <= _step && _step < GetNumStep() ? _materials[_step].Get() : nullptr;
}

void QRTVisSSAO::InitFrameData(const QRTFrameData& frame, QRTVisInfiniteSSAOUpdateData& update)
{
    const ::list<QRTViewpoint>& views = frame.Get3DViewpointWithEffectList();
    if (views.IsEmpty())
        return;
    auto& view = static_cast<QRT3DViewpoint&>(*views[0]);
    update.sceneRadius = view.GetBoundingSphere().GetRadius();
    update.projection = view.GetProjectionType();
}

/// The texts differ by the projection, and by how the picture is made smooth.
void QRTVisSSAO::UpdateFromFrameData(const QRTVisInfiniteSSAOUpdateData& update)
{
    // Done before the test below, so that a scene that grows gets its radius without new
    // materials. In percent, 6 in a scene of radius 50 gives 6 * 0.01 * 50 = 3.
    if (_data._radiusType == QRTVisSSAOGIEnvData::FixedRadius)
        _radius = _data._radius;
    else if (_data._radiusType == QRTVisSSAOGIEnvData::DynamicRadiusFromBE)
        _radius = _data._radius * 0.01f * update.sceneRadius;
    QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance();
    if (!cache ||
        (update.projection == _projection && update.isSmooth == _isSmooth && update.isJittered == _isJittered))
        return;
    _projection = update.projection;
    _isSmooth = update.isSmooth;
    // GetNumStep counts this flag, so it must be stored before the loop.
    _isJittered = update.isJittered;
    for (int step = 0; step < GetNumStep(); ++step) {
        const bool isLast = step + 1 == GetNumStep();
        const SSAOStep kind = isLast && _isJittered ? SSAOStep::Show : static_cast<SSAOStep>(step);
        const SSAOText effect = SSAOText::Make(_data, _projection == QRTPerspectiveProjection, _isSmooth, kind, isLast);
        const QRTString name(effect.name.c_str());
        // The name stands for the text: a setting that altered the text but not the name would get
        // a shader made for other settings.
        if (!cache->HasShader(name))
            cache->AddShaderFromString(name, QRTUnicodeString(effect.text.c_str()));
        _materials[step] = HeldMaterial::Take(cache->GetShader(name, 1)); // two views may be drawn at once
    }
}

// --- Maps ------------------------------------------------------------------------------------------------------------

void QRTVisSSAO::ChooseView(unsigned number, unsigned sample)
{
    _view = number;
    _sample = sample;
    // Rows only grow here, so the maps of other views stay. Sample 2 has its shade at place 2 + 2
    // = 4 and needs a row of 3 + 2 = 5.
    _maps.resize(std::max<std::size_t>(_maps.size(), number + 1));
    _maps[number].resize(std::max<std::size_t>(_maps[number].size(), MapCount + sample));
}

void QRTVisSSAO::SetMap(Map map, QRTVisuTexture* texture)
{
    _maps[_view][GetPlace(map)] = QRTRef(texture);
}

QRTVisuTexture* QRTVisSSAO::GetMap(int map) const
{
    return _maps[_view][GetPlace(map)].Get();
}

void QRTVisSSAO::SetZMapTexture(QRTVisuTexture* texture)
{
    SetMap(Depths, texture);
}

void QRTVisSSAO::SetNormalAlphaMapTexture(QRTVisuTexture* texture)
{
    SetMap(Normals, texture);
}

void QRTVisSSAO::SetSSAOMapTexture(QRTVisuTexture* texture)
{
    SetMap(Shade, texture);
}

QRTVisuTexture* QRTVisSSAO::GetNormalAlphaMapTexture() const
{
    return GetMap(Normals);
}

QRTVisuTexture* QRTVisSSAO::GetSSAOMapTexture() const
{
    return GetMap(Shade);
}

void QRTVisSSAO::CleanAfterDraw()
{
    // Lets go of the maps of every view. Row 0 must then be made again, since GetMap and SetMap
    // index the rows without a test.
    _maps.clear();
    ChooseView(0, 0);
}

int QRTVisSSAO::Bind(QRTVisuContext* context, int, int)
{
    QRTGraphicMaterial* const material = GetMaterial();
    if (!material || !GetMap(Depths) || !GetMap(Normals) || (_step > 0 && !GetMap(Shade)))
        return 0;
    for (int map = Depths; map < MapCount; ++map)
        if (QRTVisuTexture* const texture = GetMap(map)) {
            const char* const name = MapNames[map];
            material->setParameterString(material->getParameter(name), name, static_cast<int>(std::strlen(name)));
            texture->Bind(context);
            texture->DeclareToFx(name, context);
        }
    const auto set = [&](const char* name, float value) {
        material->setParameterFloat(material->getParameter(name), value);
    };
    const auto setFour = [&](const char* name, float x, float y, float z, float w) {
        material->setParameterColor(material->getParameter(name), x, y, z, w);
    };
    // The second value is the inverse, by which the shaders turn differences of height into radii;
    // 1 avoids a division by 0. A radius of 4 with the usual limits gives 4, 0.25, 0.2 and 0.01.
    setFour("radius", _radius, _radius > 0 ? 1 / _radius : 1, _data._adaptativeMaxRadius, _data._adaptativeMinRadius);
    const QRTVisColorf color(_data._shadowsColor);
    setFour("color", color.Red(), color.Green(), color.Blue(), color.Alpha());
    setFour("ratio", _data._blurEdgeDetectionFromZ, _data._blurEdgeDetectionFromNormal, 0, 0);
    set("attenuation", _data._attenuation);
    set("contrast", _data._contrast);
    set("slotAngle", static_cast<float>(std::cos((90 - _data._slotAngle) * QRTDegreeToRadian)));
    set("edgeDetectionStrength", _data._blurEdgeDetectionFromZStrength);
    return 1;
}

void QRTVisSSAO::UnBind(QRTVisuContext* context)
{
    QRTGraphicMaterial* const material = GetMaterial();
    // Step, view and sample must still be those of Bind, else other maps would be released and the
    // bound ones left behind.
    for (int map = Depths; map < MapCount && material; ++map)
        if (QRTVisuTexture* const texture = GetMap(map)) {
            texture->UnBind(context);
            texture->RemoveFromFx();
            material->setParameterString(material->getParameter(MapNames[map]), "", 0);
        }
}

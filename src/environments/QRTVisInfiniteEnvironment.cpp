/*
 * Builds, edits and answers for an ambiance whose whole content is the one struct _data. Editing
 * functions write into it, and SetModify then invalidates the attached stacks; Generate hands the
 * same struct on to make what is drawn. Backgrounds and lights are addressed by their place in a
 * list, counted from 0. Their stored types extend the public ones, so copying to or from the
 * public type moves the shared part only, and the kind and its special data are handled
 * separately.
 */
#include "environments/QRTVisInfiniteEnvironment.h"

#include "environments/QRTVisInfiniteEnvironmentFactory.h"
#include "environments/QRTVisInfiniteEnvironmentOverload.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTIShader.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "looks/QRTVisMaterialServices.h"

// --- Life ------------------------------------------------------------------------------------------------------------

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Create(const QRTString& name)
{
    if (name == "" || name == "None")
        return nullptr;
    const bool isDefault = name == "Default";
    QRTString wanted = name;
    if (isDefault)
        GetDefaultEnv(wanted);
    // The order decides between equal names: an ambiance that comes with the library hides one of
    // the user that has the same name.
    if (QRTVisInfiniteEnvironment* const predefined = QRTVisInfiniteEnvironmentFactory::Create(wanted))
        return predefined;
    if (QRTVisInfiniteEnvironment* const own = CreateFromSettings(wanted))
        return own;
    // A default that can't be made gives null, so the caller must be ready for that even with a
    // valid name. Any other unknown name gives an empty ambiance that bears it.
    return isDefault ? nullptr : new QRTVisInfiniteEnvironment(wanted);
}

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Create()
{
    return new QRTVisInfiniteEnvironment(QRTString("Custom"));
}

/// What its effects and textures share lives as long as any ambiance.
QRTVisInfiniteEnvironment::QRTVisInfiniteEnvironment(const QRTString& identifier)
{
    QRTVisEffectResourceCache::AddUser();
    _data.identifier = identifier;
}

// The list of stacks is left out of the initialisers and so starts empty: changes to the copy
// don't reach the views of the original.
QRTVisInfiniteEnvironment::QRTVisInfiniteEnvironment(const QRTVisInfiniteEnvironment& other)
    : QRTVizBaseIUnknown(other), _data(other._data)
{
    // Each constructor adds a user because the destructor removes one for every object, copies
    // included.
    QRTVisEffectResourceCache::AddUser();
    // The type isn't copied above. SetType also derives the projection and gravity fields of the
    // copied data from it again.
    SetType(other._type);
}

QRTVisInfiniteEnvironment::~QRTVisInfiniteEnvironment()
{
    // Members are destroyed only after this body has run. Emptying the data here lets go of
    // materials and images while this ambiance still counts as a user of the cache.
    _data = {};
    QRTVisEffectResourceCache::RemoveUser();
}

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Clone() const
{
    return new QRTVisInfiniteEnvironment(*this);
}

// This only marks the stacks as out of date. Code that changes several fields can therefore write
// them all and call it once at the end.
void QRTVisInfiniteEnvironment::SetModify()
{
    for (QRTVisInfiniteEnvironmentStack* stack : _stacks)
        stack->Invalidate();
}

// The counterpart for overloads. The setters of QRTVisInfiniteEnvGridOverload get here through
// Change, after the new value is stored.
void QRTVisInfiniteEnvironmentOverload::SetModify()
{
    for (QRTVisInfiniteEnvironmentStack* stack : _stacks)
        stack->Invalidate();
}

l_QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Generate(QRTSupport& support,
                                                                 l_QRTVisInfiniteEnvironment* previous) const
{
    return l_QRTVisInfiniteEnvironment::Create(_data, support, previous);
}

// The overload writes straight into the data and nothing is kept to undo it, so whoever needs the
// ambiance as it was must apply overloads to a clone.
void QRTVisInfiniteEnvironment::ApplicateOverload(const QRTVisInfiniteEnvironmentOverload& overload)
{
    overload.ApplicateOverload(_data);
}

void QRTVisInfiniteEnvironment::SetOverloadBg(int on)
{
    _data.replacesBackground = on != 0;
    SetModify();
}

void QRTVisInfiniteEnvironment::SetOverloadLights(int on)
{
    _data.replacesLights = on != 0;
    SetModify();
}

void QRTVisInfiniteEnvironment::SetType(QRTVisInfiniteEnvType type)
{
    _type = type;
    // Parallel imposes the projection alone, and perspective imposes gravity too. For
    // QRTVisEnvAsViewed both flags are false, and the projection and gravity set below are merely
    // values that aren't imposed.
    _data.imposesProjection = type == QRTVisEnvParallel || type == QRTVisEnvPerspective;
    _data.imposesGravity = type == QRTVisEnvPerspective;
    _data.projection = type == QRTVisEnvParallel ? QRTParallelProjection : QRTPerspectiveProjection;
    _data.gravity = true;
}

QRTVisPlaneEnvExtendedData& QRTVisInfiniteEnvironmentExtendedData::GetGridPlane()
{
    // The second ground is made at the first request, as a copy of the ordinary one. Later calls
    // return the same object, so changes made to it add up, and later changes to the ordinary
    // ground don't reach it.
    if (!gridPlane) {
        gridPlane = plane;
        // The copy has to come first, as these lines replace part of it. The ground may be
        // switched off, but its grid is to be seen all the same; shadows, mirroring, texture and
        // the surface itself are taken away.
        gridPlane->_activation = 1;
        gridPlane->_radiusRatio = 1;
        gridPlane->castsShadows = false;
        gridPlane->_mirrorCoef = gridPlane->_mirrorBlur = 0;
        gridPlane->_groundActivation = 0;
        gridPlane->textureType = QRTVisNoPlaneTexture;
    }
    return *gridPlane;
}

// --- Backgrounds -----------------------------------------------------------------------------------------------------

int QRTVisInfiniteEnvironment::Add(Background background)
{
    _data.backgrounds.push_back(std::move(background));
    SetModify();
    // The number is the place in the list: the third background gets 2. Adding may move the
    // elements in memory, so keep the number and not a pointer from Find.
    return static_cast<int>(_data.backgrounds.size()) - 1;
}

int QRTVisInfiniteEnvironment::AddBasicBackground(const QRTVisBackgroundEnvData& background)
{
    return Add(Background(background));
}

int QRTVisInfiniteEnvironment::AddSky(const QRTVisBackgroundEnvData& background, const QRTVisSkyEnvData& sky)
{
    // The kind given here decides which of the special data can be read back later, since Find
    // compares it.
    Background added(background, QRTVisSkyBackground);
    added.sky = sky;
    return Add(added);
}

int QRTVisInfiniteEnvironment::AddTexturedBackground(const QRTVisBackgroundEnvData& background,
                                                     const QRTVisTexturedBackgroundEnvData& files)
{
    Background added(background, QRTVisTexturedBackground);
    added.files = files;
    return Add(added);
}

int QRTVisInfiniteEnvironment::AddTexturedBackground(const QRTVisBackgroundEnvData& background,
                                                     QRTTexturePixelImage* const* six)
{
    Background added(background, QRTVisImagesBackground);
    // A null array leaves the images as they were constructed. Otherwise one pointer is read for
    // each place in images, so the array must be at least that long.
    for (std::size_t i = 0; six && i < added.images.size(); ++i)
        added.images[i] = QRTInternal::InUse(six[i]);
    return Add(added);
}

int QRTVisInfiniteEnvironment::AddShaderBackground(const QRTVisBackgroundEnvData& background,
                                                   const QRTVisShaderBackgroundEnvData& shader)
{
    Background added(background, QRTVisShaderBackground);
    added.shader = shader;
    // Without a cache the background is added all the same, but has no material. FindParameter
    // then answers 0 and the functions for its parameters fail.
    if (QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance())
        added.material = QRTInternal::HeldMaterial::Take(cache->GetShader(shader._shaderFile, 1));
    return Add(added);
}

const QRTVisBackgroundEnvExtendedData* QRTVisInfiniteEnvironment::Find(unsigned i, QRTVisBackgroundType type) const
{
    // The range is tested first, so the element is read only if it exists. The pointer leads into
    // the list and holds only until backgrounds are added or removed.
    return i < _data.backgrounds.size() && _data.backgrounds[i].type == type ? &_data.backgrounds[i] : nullptr;
}

HRESULT QRTVisInfiniteEnvironment::GetBackgroundData(unsigned i, QRTVisBackgroundEnvData& background) const
{
    if (i >= _data.backgrounds.size())
        return E_FAIL;
    background = _data.backgrounds[i];
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::GetBackgroundData(unsigned i, QRTVisBackgroundEnvData& background,
                                                     QRTVisBackgroundType& type) const
{
    // The type is written even if the call fails, and is then QRTVisBasicBackground. Only the
    // result tells a missing background from a basic one.
    type = GetBackgroundType(i);
    return GetBackgroundData(i, background);
}

QRTVisBackgroundType QRTVisInfiniteEnvironment::GetBackgroundType(unsigned i) const
{
    return i < _data.backgrounds.size() ? _data.backgrounds[i].type : QRTVisBasicBackground;
}

HRESULT QRTVisInfiniteEnvironment::GetSkyData(unsigned i, QRTVisSkyEnvData& sky) const
{
    const Background* const found = Find(i, QRTVisSkyBackground);
    // If this fails, the caller's data keeps its old content. The other functions that ask for one
    // kind do the same.
    if (found)
        sky = found->sky;
    return found ? S_OK : E_FAIL;
}

HRESULT QRTVisInfiniteEnvironment::GetTexturedBackgroundData(unsigned i, QRTVisTexturedBackgroundEnvData& files) const
{
    const Background* const found = Find(i, QRTVisTexturedBackground);
    if (found)
        files = found->files;
    return found ? S_OK : E_FAIL;
}

HRESULT QRTVisInfiniteEnvironment::GetShaderBackgroundData(unsigned i, QRTVisShaderBackgroundEnvData& shader) const
{
    const Background* const found = Find(i, QRTVisShaderBackground);
    if (found)
        shader = found->shader;
    return found ? S_OK : E_FAIL;
}

HRESULT QRTVisInfiniteEnvironment::ModifyBackground(unsigned i, const QRTVisBackgroundEnvData& background)
{
    if (i >= _data.backgrounds.size())
        return E_FAIL;
    // Only the shared part is replaced. A sky stays a sky, and its own data, files, images and
    // material are kept.
    static_cast<QRTVisBackgroundEnvData&>(_data.backgrounds[i]) = background;
    SetModify();
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::ModifySky(unsigned i, const QRTVisSkyEnvData& sky)
{
    if (i >= _data.backgrounds.size())
        return E_FAIL;
    // The kind changes but the shared part stays, and so does the special data of the former kind.
    // A textured background that becomes a sky still holds its files, though
    // GetTexturedBackgroundData now fails for it.
    _data.backgrounds[i].type = QRTVisSkyBackground;
    _data.backgrounds[i].sky = sky;
    SetModify();
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::ModifyTexturedBackground(unsigned i, const QRTVisTexturedBackgroundEnvData& files)
{
    if (i >= _data.backgrounds.size())
        return E_FAIL;
    _data.backgrounds[i].type = QRTVisTexturedBackground;
    _data.backgrounds[i].files = files;
    SetModify();
    return S_OK;
}

void QRTVisInfiniteEnvironment::RemoveAllBackgrounds()
{
    // Numbers that were given out before are void from here on, and the next background gets 0
    // again.
    _data.backgrounds.clear();
    SetModify();
}

// --- Parameters of effects -------------------------------------------------------------------------------------------

HRESULT QRTVisInfiniteEnvironment::GetShaderBackgroundParam(unsigned i, unsigned p, QRTString& name) const
{
    const Background* const found = Find(i, QRTVisShaderBackground);
    const bool isThere = found && found->material && p < static_cast<unsigned>(found->material->getNumParameters());
    // Callers count from 0 and the material from 1. With three parameters, p = 0 asks for
    // parameter 1 and p = 2 for parameter 3, while p = 3 is out of range and ends the caller's
    // loop.
    const char* const known = isThere ? found->material->getParameterName(static_cast<int>(p) + 1) : nullptr;
    if (known)
        name = known;
    return known ? S_OK : E_FAIL;
}

/// 0: there is none of this type.
int QRTVisInfiniteEnvironment::FindParameter(unsigned i, const QRTString& name, int type) const
{
    const Background* const found = Find(i, QRTVisShaderBackground);
    if (!found || !found->material)
        return 0;
    // Parameters are numbered from 1, which leaves 0 free to mean none. One of another type counts
    // as missing too, so a text is never read as a number.
    const int parameter = found->material->getParameter(name);
    return parameter > 0 && found->material->getParameterType(parameter) == type ? parameter : 0;
}

HRESULT QRTVisInfiniteEnvironment::GetShaderBackgroundData(unsigned i, const QRTString& name, float& value, float& min,
                                                           float& max, float& step) const
{
    const int parameter = FindParameter(i, name, QRTIShader::Float);
    if (!parameter)
        return E_FAIL;
    char *text = nullptr, *unit = nullptr;
    // A parameter other than 0 proves that the background exists and has a material, so neither is
    // tested again. This holds for all the functions below that use FindParameter.
    const QRTGraphicMaterial& material = *_data.backgrounds[i].material.Get();
    material.getParameterFloat(parameter, value);
    material.getParameterFloatMinMaxStep(parameter, min, max, step, &text, &unit);
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::GetShaderBackgroundData(unsigned i, const QRTString& name, QRTString& value) const
{
    const int parameter = FindParameter(i, name, QRTIShader::Text);
    char* text = nullptr;
    if (parameter)
        _data.backgrounds[i].material->getParameterString(parameter, text);
    // The result only tells whether the parameter exists. If it has no text, the answer is S_OK
    // and value stays as it was.
    if (text)
        value = text;
    return parameter ? S_OK : E_FAIL;
}

HRESULT QRTVisInfiniteEnvironment::GetShaderBackgroundData(unsigned i, const QRTString& name, QRTVisColorf& value) const
{
    const int parameter = FindParameter(i, name, QRTIShader::Color);
    if (!parameter)
        return E_FAIL;
    float red = 0, green = 0, blue = 0, alpha = 0;
    _data.backgrounds[i].material->getParameterColor(parameter, red, green, blue, alpha);
    value.SetRGBA(red, green, blue, alpha); // it may be a direction
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::ModifyShaderBackground(unsigned i, const QRTString& name, float value)
{
    // The value goes into the material and not into the shader data of the background, so reading
    // back the QRTVisShaderBackgroundEnvData doesn't show it. Read it by its name instead.
    const int parameter = FindParameter(i, name, QRTIShader::Float);
    if (parameter)
        _data.backgrounds[i].material->setParameterFloat(parameter, value);
    return parameter ? S_OK : E_FAIL;
}

HRESULT QRTVisInfiniteEnvironment::ModifyShaderBackground(unsigned i, const QRTString& name, const QRTString& value)
{
    const int parameter = FindParameter(i, name, QRTIShader::Text);
    if (parameter)
        _data.backgrounds[i].material->setParameterString(parameter, value, value.GetLengthInChar());
    return parameter ? S_OK : E_FAIL;
}

HRESULT QRTVisInfiniteEnvironment::ModifyShaderBackground(unsigned i, const QRTString& name, const QRTVisColorf& value)
{
    const int parameter = FindParameter(i, name, QRTIShader::Color);
    if (parameter)
        _data.backgrounds[i].material->setParameterColor(parameter, value.Red(), value.Green(), value.Blue(),
                                                         value.Alpha());
    return parameter ? S_OK : E_FAIL;
}

// --- Lights ----------------------------------------------------------------------------------------------------------

int QRTVisInfiniteEnvironment::Add(Light light)
{
    _data.lights.push_back(light);
    SetModify();
    // Lights are numbered apart from backgrounds: the first light is 0 even if there are
    // backgrounds already.
    return static_cast<int>(_data.lights.size()) - 1;
}

int QRTVisInfiniteEnvironment::AddLight(const QRTVisLightEnvData& light)
{
    return Add(Light(light));
}

int QRTVisInfiniteEnvironment::AddSun(const QRTVisLightEnvData& light, const QRTVisSunEnvData& sun)
{
    Light added(light, QRTVisSun);
    added.sun = sun;
    return Add(added);
}

int QRTVisInfiniteEnvironment::AddMinerLamp(const QRTVisLightEnvData& light)
{
    Light lamp(light, QRTVisMinerLamp);
    // These settings replace whatever the caller asked for. The caller's own data isn't touched,
    // as lamp is a copy.
    lamp._shadowActivation = lamp._influencedByPlane = 0;
    lamp._geometryActivation = 1;
    return Add(lamp);
}

HRESULT QRTVisInfiniteEnvironment::GetLightData(unsigned i, QRTVisLightEnvData& light) const
{
    if (i >= _data.lights.size())
        return E_FAIL;
    light = _data.lights[i];
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::GetLightData(unsigned i, QRTVisLightEnvData& light, QRTVisLightType& type) const
{
    // As with backgrounds, a missing light gives a valid type, QRTVisBasicLight, together with
    // E_FAIL.
    type = GetLightType(i);
    return GetLightData(i, light);
}

QRTVisLightType QRTVisInfiniteEnvironment::GetLightType(unsigned i) const
{
    return i < _data.lights.size() ? _data.lights[i].type : QRTVisBasicLight;
}

HRESULT QRTVisInfiniteEnvironment::GetSunData(unsigned i, QRTVisSunEnvData& sun) const
{
    // GetLightType answers QRTVisBasicLight for a number out of range, so this one test covers
    // both a missing light and one that is no sun.
    if (GetLightType(i) != QRTVisSun)
        return E_FAIL;
    sun = _data.lights[i].sun;
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::ModifyLight(unsigned i, const QRTVisLightEnvData& light)
{
    if (i >= _data.lights.size())
        return E_FAIL;
    // The type and the sun data stay, so a sun can get another colour, say, without losing what
    // makes it one.
    static_cast<QRTVisLightEnvData&>(_data.lights[i]) = light;
    SetModify();
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::ModifySun(unsigned i, const QRTVisSunEnvData& sun)
{
    if (i >= _data.lights.size())
        return E_FAIL;
    // This turns any light into a sun. Its shared settings are kept, and ModifyLight changes
    // those.
    _data.lights[i].type = QRTVisSun;
    _data.lights[i].sun = sun;
    SetModify();
    return S_OK;
}

// --- Ground ----------------------------------------------------------------------------------------------------------

HRESULT QRTVisInfiniteEnvironment::GetPlaneData(QRTVisPlaneEnvData& plane) const
{
    plane = _data.plane;
    return S_OK;
}

void QRTVisInfiniteEnvironment::SetPlane(const QRTVisPlaneEnvData& plane)
{
    // What the extended type adds to the ground is kept, as only the base part is assigned.
    static_cast<QRTVisPlaneEnvData&>(_data.plane) = plane;
    SetModify();
}

void QRTVisInfiniteEnvironment::SetPlaneTexture(const QRTVisPlaneBasicTextureEnvData& texture)
{
    _data.plane.textureType = QRTVisBasicPlaneTexture;
    _data.plane.texture = texture;
    // The search is given the stored copy, after the assignment. The other way round, the
    // assignment would overwrite what the search had found.
    QRTVisMaterialServices::FindTextureFullPath(_data.plane.texture._texture, QRTVisMaterialServices::Plain);
    SetModify();
}

void QRTVisInfiniteEnvironment::SetPlaneTexture(const QRTVisPlaneMultiTextureEnvData& textures)
{
    _data.plane.textureType = QRTVisMultiPlaneTexture;
    _data.plane.textures = textures;
    // The cast picks the base type, which has exactly two members: one texture and an array of
    // two. The binding must name each of them, so another member there stops this from compiling.
    auto& [map, both] = static_cast<QRTVisPlaneMultiTextureEnvData&>(_data.plane.textures);
    // The entries of the array have a derived type. The casts give all three pointers one type,
    // which the list in the loop needs.
    for (QRTVisPlaneBasicTextureEnvData* const texture : {&map, static_cast<QRTVisPlaneBasicTextureEnvData*>(&both[0]),
                                                          static_cast<QRTVisPlaneBasicTextureEnvData*>(&both[1])})
        QRTVisMaterialServices::FindTextureFullPath(texture->_texture, QRTVisMaterialServices::WithRGBA);
    SetModify();
}

HRESULT QRTVisInfiniteEnvironment::GetPlaneTextureData(QRTVisPlaneBasicTextureEnvData& texture) const
{
    // The stored type decides, as the data of the other kind may still be there from an earlier
    // call.
    if (_data.plane.textureType != QRTVisBasicPlaneTexture)
        return E_FAIL;
    texture = _data.plane.texture;
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::GetPlaneTextureData(QRTVisPlaneMultiTextureEnvData& textures) const
{
    if (_data.plane.textureType != QRTVisMultiPlaneTexture)
        return E_FAIL;
    textures = _data.plane.textures;
    return S_OK;
}

// --- Light from everywhere, and glow ---------------------------------------------------------------------------------

void QRTVisInfiniteEnvironment::ActivateGlobalIllumination(int on)
{
    // Any value other than 0 becomes 1. The kind and its data are kept, so the light can be
    // switched off and on again without loss.
    _data.illumination._activation = on != 0;
    SetModify();
}

void QRTVisInfiniteEnvironment::SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light)
{
    // The type stays as it is. The three variants below first set the type and their own data and
    // then call this, so that the stacks are told once, when everything is in place.
    static_cast<QRTVisGlobalIlluminationEnvData&>(_data.illumination) = light;
    SetModify();
}

void QRTVisInfiniteEnvironment::SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light,
                                                      const QRTVisUniformGIEnvData&)
{
    // This kind has no data to keep: the second argument serves only to choose this function among
    // the others.
    _data.illumination.type = QRTVisUniformGI;
    SetGlobalIllumination(light);
}

void QRTVisInfiniteEnvironment::SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light,
                                                      const QRTVisFacticeLightsGIEnvData& further)
{
    _data.illumination.type = QRTVisFacticeLightsGI;
    // The occlusion data isn't cleared, but GetSSAOGIData fails as long as this kind is set.
    _data.illumination.lights = further;
    SetGlobalIllumination(light);
}

void QRTVisInfiniteEnvironment::SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light,
                                                      const QRTVisSSAOGIEnvData& occlusion)
{
    _data.illumination.type = QRTVisSSAOGI;
    _data.illumination.occlusion = occlusion;
    SetGlobalIllumination(light);
}

HRESULT QRTVisInfiniteEnvironment::GetGlobalIllumination(QRTVisGlobalIlluminationEnvData& light) const
{
    light = _data.illumination;
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::GetGlobalIllumination(QRTVisGlobalIlluminationEnvData& light,
                                                         QRTVisGIType& type) const
{
    type = _data.illumination.type;
    return GetGlobalIllumination(light);
}

HRESULT QRTVisInfiniteEnvironment::GetUniformGIData(QRTVisUniformGIEnvData&) const
{
    // There is nothing to copy, so the result itself is the whole answer.
    return _data.illumination.type == QRTVisUniformGI ? S_OK : E_FAIL;
}

HRESULT QRTVisInfiniteEnvironment::GetFacticeLightsGIData(QRTVisFacticeLightsGIEnvData& further) const
{
    if (_data.illumination.type != QRTVisFacticeLightsGI)
        return E_FAIL;
    further = _data.illumination.lights;
    return S_OK;
}

HRESULT QRTVisInfiniteEnvironment::GetSSAOGIData(QRTVisSSAOGIEnvData& occlusion) const
{
    // This tests the kind and not the activation: occlusion that is switched off can still be
    // read.
    if (_data.illumination.type != QRTVisSSAOGI)
        return E_FAIL;
    occlusion = _data.illumination.occlusion;
    return S_OK;
}

void QRTVisInfiniteEnvironment::SetGlow(const QRTVisGlowingData& glow)
{
    // Both activations of the glow come with the data, so there is no separate switch for it here.
    _data.glow = glow;
    SetModify();
}

HRESULT QRTVisInfiniteEnvironment::GetGlow(QRTVisGlowingData& glow) const
{
    glow = _data.glow;
    return S_OK;
}

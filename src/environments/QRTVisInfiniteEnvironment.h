#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"
#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"
#include "environments/QRTVisUniformGIEnvData.h"

class QRTSupport;
class QRTUnicodeString;
class QRTVisInfiniteEnvironmentOverload;
class QRTVisInfiniteEnvironmentStack;
class l_QRTVisInfiniteEnvironment;

/// Which projection an ambiance gives to its views. The next ambiance brings back what a view had before.
enum QRTVisInfiniteEnvType : std::int32_t {
    QRTVisEnvAsViewed, ///< views keep their projection and gravity
    QRTVisEnvParallel,
    QRTVisEnvPerspective ///< views with perspective and gravity
};

/// An ambiance: the backgrounds, lights and ground round a scene. Views that show it follow its changes. Functions for a background
/// or light that doesn't exist answer E_FAIL, or 0.
///
/// After RemoveAllLights, RemovePlane and RemovePlaneTexture call InvalidInfiniteEnv() of the support. Otherwise views show these
/// only with the next change.
class QRTVisInfiniteEnvironment : public QRTVizBaseIUnknown
{
    friend class QRTVisInfiniteEnvironmentStack;
    friend class QRTVisInfiniteEnvironmentFactory;

public:
    /// Makes the ambiance with this name: one that comes with the library, or one of the user, or an empty one where there is
    /// neither. "Default" is the one that the user has chosen. Null: the name is empty, or "None". CrystalLab, Neon and Underwater
    /// light the scene from below.
    static QRTVisInfiniteEnvironment* Create(const QRTString& name);
    /// Makes an ambiance with the usual ground and no light, which is called "Custom". As long as neither it nor the scene has a
    /// light, a white one shines from the camera.
    static QRTVisInfiniteEnvironment* Create();
    QRTVisInfiniteEnvironment* Clone() const; ///< a copy that no view shows yet

    const QRTString& GetID() const { return _data.identifier; }
    const QRTString& GetName() const { return _data.identifier; }
    const QRTString& GetInfoName() const { return _data.infoName; }
    void SetInfoName(const QRTString& name) { _data.infoName = name; }
    int GetVersion() const { return _data.version; }
    QRTVisInfiniteEnvType GetType() const { return _type; }
    void SetType(QRTVisInfiniteEnvType type);

    // Backgrounds. They are drawn in their order. Functions that add one answer its number
    int AddBasicBackground(const QRTVisBackgroundEnvData& background);
    int AddSky(const QRTVisBackgroundEnvData& background, const QRTVisSkyEnvData& sky);
    int AddTexturedBackground(const QRTVisBackgroundEnvData& background, const QRTVisTexturedBackgroundEnvData& files);
    int AddTexturedBackground(const QRTVisBackgroundEnvData& background, QRTTexturePixelImage* const* six);
    int AddShaderBackground(const QRTVisBackgroundEnvData& background, const QRTVisShaderBackgroundEnvData& shader);
    HRESULT GetBackgroundData(unsigned i, QRTVisBackgroundEnvData& background) const;
    HRESULT GetBackgroundData(unsigned i, QRTVisBackgroundEnvData& background, QRTVisBackgroundType& type) const;
    QRTVisBackgroundType GetBackgroundType(unsigned i) const;
    /// E_FAIL: it is of another kind, as for the functions below.
    HRESULT GetSkyData(unsigned i, QRTVisSkyEnvData& sky) const;
    HRESULT GetTexturedBackgroundData(unsigned i, QRTVisTexturedBackgroundEnvData& files) const;
    HRESULT GetShaderBackgroundData(unsigned i, QRTVisShaderBackgroundEnvData& shader) const;
    HRESULT ModifyBackground(unsigned i, const QRTVisBackgroundEnvData& background);
    /// Changes it into a sky, whatever it was. So do the functions below for their kinds.
    HRESULT ModifySky(unsigned i, const QRTVisSkyEnvData& sky);
    HRESULT ModifyTexturedBackground(unsigned i, const QRTVisTexturedBackgroundEnvData& files);
    void RemoveAllBackgrounds();

    // The parameters of their effects. To find their names, count p from 0 until this fails
    HRESULT GetShaderBackgroundParam(unsigned i, unsigned p, QRTString& name) const;
    HRESULT GetShaderBackgroundData(unsigned i, const QRTString& name, float& value, float& min, float& max,
                                    float& step) const;
    HRESULT GetShaderBackgroundData(unsigned i, const QRTString& name, QRTString& value) const;
    HRESULT GetShaderBackgroundData(unsigned i, const QRTString& name, QRTVisColorf& value) const;
    HRESULT ModifyShaderBackground(unsigned i, const QRTString& name, float value);
    HRESULT ModifyShaderBackground(unsigned i, const QRTString& name, const QRTString& value);
    HRESULT ModifyShaderBackground(unsigned i, const QRTString& name, const QRTVisColorf& value);

    // Lights
    int AddLight(const QRTVisLightEnvData& light);
    int AddSun(const QRTVisLightEnvData& light, const QRTVisSunEnvData& sun);
    int AddMinerLamp(const QRTVisLightEnvData& light); ///< a lamp that moves with the camera, and throws no shadow
    HRESULT GetLightData(unsigned i, QRTVisLightEnvData& light) const;
    HRESULT GetLightData(unsigned i, QRTVisLightEnvData& light, QRTVisLightType& type) const;
    QRTVisLightType GetLightType(unsigned i) const;
    HRESULT GetSunData(unsigned i, QRTVisSunEnvData& sun) const;
    HRESULT ModifyLight(unsigned i, const QRTVisLightEnvData& light);
    HRESULT ModifySun(unsigned i, const QRTVisSunEnvData& sun);
    void RemoveAllLights() { _data.lights.clear(); }

    // Ground
    void SetPlane(const QRTVisPlaneEnvData& plane);
    HRESULT GetPlaneData(QRTVisPlaneEnvData& plane) const;
    void RemovePlane() { _data.plane._activation = 0; }
    void SetPlaneTexture(const QRTVisPlaneBasicTextureEnvData& texture); ///< looks for the files at once
    void SetPlaneTexture(const QRTVisPlaneMultiTextureEnvData& textures);
    void RemovePlaneTexture() { _data.plane.textureType = QRTVisNoPlaneTexture; }
    HRESULT GetPlaneTextureData(QRTVisPlaneBasicTextureEnvData& texture) const;
    HRESULT GetPlaneTextureData(QRTVisPlaneMultiTextureEnvData& textures) const;
    QRTVisPlaneTextureType GetPlaneTextureType() const { return _data.plane.textureType; }

    // Light that comes from everywhere, and glow
    /// The kind of the data tells the kind of the light.
    void SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light);
    void SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light, const QRTVisUniformGIEnvData&);
    void SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light,
                               const QRTVisFacticeLightsGIEnvData& further);
    void SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light, const QRTVisSSAOGIEnvData& occlusion);
    void ActivateGlobalIllumination(int on);
    HRESULT GetGlobalIllumination(QRTVisGlobalIlluminationEnvData& light) const;
    HRESULT GetGlobalIllumination(QRTVisGlobalIlluminationEnvData& light, QRTVisGIType& type) const;
    QRTVisGIType GetGlobalIlluminationType() const { return _data.illumination.type; }
    HRESULT GetUniformGIData(QRTVisUniformGIEnvData&) const;
    HRESULT GetFacticeLightsGIData(QRTVisFacticeLightsGIEnvData& further) const;
    HRESULT GetSSAOGIData(QRTVisSSAOGIEnvData& occlusion) const; ///< E_FAIL: corners aren't darker
    void SetGlow(const QRTVisGlowingData& glow);
    HRESULT GetGlow(QRTVisGlowingData& glow) const;

    // Ambiances of the user, which are kept in the settings. Pictures are kept as the names of their files, so others are lost
    /// Null: there is none with this name.
    static QRTVisInfiniteEnvironment* CreateFromSettings(const QRTString& identifier);
    HRESULT SaveToSettings(const QRTString& identifier) const; ///< E_FAIL: it couldn't be saved
    static void DeleteEnvInSettings(const QRTString& identifier);
    static void DeleteAllEnvInSettings();
    static HRESULT GetCustomEnvNameFromSettings(unsigned i, QRTString& identifier,
                                                QRTString& infoName); ///< E_FAIL: there are no more
    static void GetDefaultEnv(QRTString& name);
    static void SetDefaultEnv(const QRTString& name);
    void DumpCCode(QRTUnicodeString& text) const; ///< C++ code that makes such an ambiance

protected:
    explicit QRTVisInfiniteEnvironment(const QRTString& identifier);
    QRTVisInfiniteEnvironment(const QRTVisInfiniteEnvironment& other);
    ~QRTVisInfiniteEnvironment() override;

private:
    using Background = QRTVisBackgroundEnvExtendedData;
    using Light = QRTVisLightEnvExtendedData;

    void Attach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.AppendIfAbsent(stack); }
    void Detach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.RemoveItem(stack); }
    void SetModify();

    /// What is drawn of it on a support.
    l_QRTVisInfiniteEnvironment* Generate(QRTSupport& support, l_QRTVisInfiniteEnvironment* previous) const;
    void ApplicateOverload(const QRTVisInfiniteEnvironmentOverload& overload);
    void SetOverloadBg(int on);
    void SetOverloadLights(int on);
    int IsGlowingActivated() const { return _data.glow._activationOnBackground || _data.glow._activationOnScene; }
    int IsMirroringActivated() const { return _data.plane._mirrorCoef > 0; }

    int Add(Background background);
    int Add(Light light);
    const Background* Find(unsigned i, QRTVisBackgroundType type) const; ///< null: there is none of this type
    int FindParameter(unsigned i, const QRTString& name, int type) const;

    QRTVisInfiniteEnvType _type = QRTVisEnvAsViewed;
    QRTVisInfiniteEnvironmentExtendedData _data;
    QRTList<QRTVisInfiniteEnvironmentStack> _stacks; // that show it
};

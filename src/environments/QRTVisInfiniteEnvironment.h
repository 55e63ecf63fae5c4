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

/// What the view had before comes back with the next ambiance, whatever the user chose meanwhile.
enum QRTVisInfiniteEnvType : std::int32_t {
    QRTVisEnvAsViewed, ///< projection and gravity stay as they are
    QRTVisEnvParallel,
    QRTVisEnvPerspective ///< with gravity
};

/// An ambiance: what surrounds a scene. It is pure data. The supports that show it hear of its changes, and draw what it
/// generates for them. Numbers of backgrounds and lights that there are not answer E_FAIL, or 0.
///
/// RemoveAllLights, RemovePlane and RemovePlaneTexture tell nobody: views show them with the next change, or after
/// InvalidInfiniteEnv() of their support.
class QRTVisInfiniteEnvironment : public QRTVizBaseIUnknown
{
    friend class QRTVisInfiniteEnvironmentStack;
    friend class QRTVisInfiniteEnvironmentFactory;

public:
    /// A predefined one, else the user's own, else an empty one; null for "None" and no name. "Default" stands for the one
    /// that the user has chosen. CrystalLab, Neon and Underwater light the scene from below.
    static QRTVisInfiniteEnvironment* Create(const QRTString& name);
    /// Called "Custom": a ground as that begins, and no light. Until there is one, here or in the scene, a white one shines
    /// from the eye.
    static QRTVisInfiniteEnvironment* Create();
    QRTVisInfiniteEnvironment* Clone() const; ///< which no support shows

    const QRTString& GetID() const { return _data.identifier; }
    const QRTString& GetName() const { return _data.identifier; }
    const QRTString& GetInfoName() const { return _data.infoName; }
    void SetInfoName(const QRTString& name) { _data.infoName = name; }
    int GetVersion() const { return _data.version; }
    QRTVisInfiniteEnvType GetType() const { return _type; }
    void SetType(QRTVisInfiniteEnvType type);

    // Backgrounds, in the order in which they are drawn. Add answers the number of the new one
    int AddBasicBackground(const QRTVisBackgroundEnvData& background);
    int AddSky(const QRTVisBackgroundEnvData& background, const QRTVisSkyEnvData& sky);
    int AddTexturedBackground(const QRTVisBackgroundEnvData& background, const QRTVisTexturedBackgroundEnvData& files);
    int AddTexturedBackground(const QRTVisBackgroundEnvData& background, QRTTexturePixelImage* const* six);
    int AddShaderBackground(const QRTVisBackgroundEnvData& background, const QRTVisShaderBackgroundEnvData& shader);
    HRESULT GetBackgroundData(unsigned i, QRTVisBackgroundEnvData& background) const;
    HRESULT GetBackgroundData(unsigned i, QRTVisBackgroundEnvData& background, QRTVisBackgroundType& type) const;
    QRTVisBackgroundType GetBackgroundType(unsigned i) const;
    HRESULT GetSkyData(unsigned i, QRTVisSkyEnvData& sky) const; ///< E_FAIL: it is of another kind. So are those below
    HRESULT GetTexturedBackgroundData(unsigned i, QRTVisTexturedBackgroundEnvData& files) const;
    HRESULT GetShaderBackgroundData(unsigned i, QRTVisShaderBackgroundEnvData& shader) const;
    HRESULT ModifyBackground(unsigned i, const QRTVisBackgroundEnvData& background);
    HRESULT ModifySky(unsigned i, const QRTVisSkyEnvData& sky); ///< it becomes one. So do those below
    HRESULT ModifyTexturedBackground(unsigned i, const QRTVisTexturedBackgroundEnvData& files);
    void RemoveAllBackgrounds();

    // Parameters of their effects, by name; p counts from 0 to the first failure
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
    int AddMinerLamp(const QRTVisLightEnvData& light); ///< moves with the eye, and throws no shadow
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
    void SetPlaneTexture(const QRTVisPlaneBasicTextureEnvData& texture); ///< its files are looked up here
    void SetPlaneTexture(const QRTVisPlaneMultiTextureEnvData& textures);
    void RemovePlaneTexture() { _data.plane.textureType = QRTVisNoPlaneTexture; }
    HRESULT GetPlaneTextureData(QRTVisPlaneBasicTextureEnvData& texture) const;
    HRESULT GetPlaneTextureData(QRTVisPlaneMultiTextureEnvData& textures) const;
    QRTVisPlaneTextureType GetPlaneTextureType() const { return _data.plane.textureType; }

    // Light from everywhere, and glow
    void SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light); ///< of the same kind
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
    HRESULT GetSSAOGIData(QRTVisSSAOGIEnvData& occlusion) const; ///< E_FAIL: nothing is darker in corners
    void SetGlow(const QRTVisGlowingData& glow);
    HRESULT GetGlow(QRTVisGlowingData& glow) const;

    // The user's own, kept from session to session. Of pictures their files are kept: those without one are not
    static QRTVisInfiniteEnvironment* CreateFromSettings(const QRTString& identifier); ///< null: not listed
    HRESULT SaveToSettings(const QRTString& identifier) const;                         ///< E_FAIL: not kept
    static void DeleteEnvInSettings(const QRTString& identifier);
    static void DeleteAllEnvInSettings();
    static HRESULT GetCustomEnvNameFromSettings(unsigned i, QRTString& identifier,
                                                QRTString& infoName); ///< E_FAIL: past the last
    static void GetDefaultEnv(QRTString& name);
    static void SetDefaultEnv(const QRTString& name);
    void DumpCCode(QRTUnicodeString& text) const; ///< source that makes the same ambiance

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

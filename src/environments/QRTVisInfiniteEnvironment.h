#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"
#include "environments/QRTVisGlobalIlluminationEnvData.h"
#include "environments/QRTVisGlowingData.h"
#include "environments/QRTVisPlaneEnvData.h"
#include "environments/QRTVisSSAOGIEnvData.h"
#include "system/QRTString.h"

#include <optional>

class QRTSupport;
class QRTVisInfiniteEnvironmentOverload;
class QRTVisInfiniteEnvironmentStack;
class l_QRTVisInfiniteEnvironment;

/// What an ambiance consists of.
struct QRTVisInfiniteEnvironmentExtendedData
{
    QRTString identifier;
    bool replacesBackground = true, replacesLights = true;  // of the support
    bool imposesProjection = false, imposesGravity = false; // on the main 3D views
    QRTVisPlaneEnvData plane;
    QRTVisGlobalIlluminationEnvData illumination;
    std::optional<QRTVisSSAOGIEnvData> occlusion;
    QRTVisGlowingData glow;
};

/// An ambiance: what surrounds a scene. It is pure data. The supports that show it hear of its changes, and draw what it
/// generates for them.
class QRTVisInfiniteEnvironment : public QRTVizBaseIUnknown
{
public:
    static QRTVisInfiniteEnvironment* Create(const QRTString& name); ///< null for "None", "Default" and no name
    static QRTVisInfiniteEnvironment* Create();                      ///< called "Custom"
    virtual QRTVisInfiniteEnvironment* Clone() const;                ///< which no support shows

    const QRTString& GetID() const { return _data.identifier; }
    HRESULT GetPlaneData(QRTVisPlaneEnvData& plane) const;
    void SetPlane(const QRTVisPlaneEnvData& plane);
    void RemovePlane() { _data.plane._activation = 0; }
    void ActivateGlobalIllumination(int on);
    void SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light, const QRTVisSSAOGIEnvData& occlusion);
    HRESULT GetSSAOGIData(QRTVisSSAOGIEnvData& occlusion) const; ///< E_FAIL: nothing is darker in corners
    void SetGlow(const QRTVisGlowingData& glow);

protected:
    explicit QRTVisInfiniteEnvironment(const QRTString& identifier) { _data.identifier = identifier; }
    QRTVisInfiniteEnvironment(const QRTVisInfiniteEnvironment& other) : QRTVizBaseIUnknown(other), _data(other._data) {}

private:
    friend class QRTVisInfiniteEnvironmentStack;
    void Attach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.AppendIfAbsent(stack); }
    void Detach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.RemoveItem(stack); }
    void SetModify();

    /// What is drawn of it on a support; null: nothing. `mirrorChanged` becomes 1 with another mirror on the ground.
    virtual l_QRTVisInfiniteEnvironment* Generate(QRTSupport& support, l_QRTVisInfiniteEnvironment* previous,
                                                  unsigned& mirrorChanged);
    void ApplicateOverload(const QRTVisInfiniteEnvironmentOverload& overload);
    void SetOverloadBg(int on);
    void SetOverloadLights(int on);
    int IsGlowingActivated() const { return _data.glow._activationOnBackground || _data.glow._activationOnScene; }
    int IsMirroringActivated() const { return _data.plane._mirrorCoef > 0; }

    QRTVisInfiniteEnvironmentExtendedData _data;
    ::list<QRTVisInfiniteEnvironmentStack> _stacks; // that show it
};

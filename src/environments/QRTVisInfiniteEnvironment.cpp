#include "environments/QRTVisInfiniteEnvironment.h"

#include "environments/QRTVisInfiniteEnvironmentOverload.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Create(const QRTString& name)
{
    const bool isNone = name == "" || name == "None" || name == "Default";
    return isNone ? nullptr : new QRTVisInfiniteEnvironment(name);
}

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Create()
{
    return new QRTVisInfiniteEnvironment(QRTString("Custom"));
}

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Clone() const
{
    return new QRTVisInfiniteEnvironment(*this);
}

void QRTVisInfiniteEnvironment::SetModify()
{
    for (QRTVisInfiniteEnvironmentStack* stack : _stacks)
        stack->Invalidate();
}

void QRTVisInfiniteEnvironmentOverload::SetModify()
{
    for (QRTVisInfiniteEnvironmentStack* stack : _stacks)
        stack->Invalidate();
}

l_QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::Generate(QRTSupport&, l_QRTVisInfiniteEnvironment*, unsigned&)
{
    return nullptr;
}

void QRTVisInfiniteEnvironment::ApplicateOverload(const QRTVisInfiniteEnvironmentOverload& overload)
{
    overload.ApplicateOverload(_data);
}

// --- What it consists of ---------------------------------------------------------------------------------------------

HRESULT QRTVisInfiniteEnvironment::GetPlaneData(QRTVisPlaneEnvData& plane) const
{
    plane = _data.plane;
    return S_OK;
}

void QRTVisInfiniteEnvironment::SetPlane(const QRTVisPlaneEnvData& plane)
{
    _data.plane = plane;
    SetModify();
}

void QRTVisInfiniteEnvironment::ActivateGlobalIllumination(int on)
{
    _data.illumination._activation = on != 0;
    SetModify();
}

void QRTVisInfiniteEnvironment::SetGlobalIllumination(const QRTVisGlobalIlluminationEnvData& light,
                                                      const QRTVisSSAOGIEnvData& occlusion)
{
    _data.illumination = light;
    _data.occlusion = occlusion;
    SetModify();
}

HRESULT QRTVisInfiniteEnvironment::GetSSAOGIData(QRTVisSSAOGIEnvData& occlusion) const
{
    if (!_data.occlusion)
        return E_FAIL;
    occlusion = *_data.occlusion;
    return S_OK;
}

void QRTVisInfiniteEnvironment::SetGlow(const QRTVisGlowingData& glow)
{
    _data.glow = glow;
    SetModify();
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

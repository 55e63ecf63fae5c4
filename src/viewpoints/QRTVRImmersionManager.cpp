/*
 * Answers the eye distance that was set, or else asks the component and remembers its answer.
 */
#include "viewpoints/QRTVRImmersionManager.h"

#include "settings/QRTInterfaceIdentifiers.h"
#include "system/QRTComponents.h"
#include "system/QRTRef.h"
#include "viewpoints/QRTIVrcInfo.h"

float QRTVRImmersionManager::GetLastSetImmersionIPD()
{
    if (_eyeDistance != NotSet)
        return _eyeDistance;
    void* component = nullptr;
    QRTInstantiateComponent("QRTVrcInfo", IID_QRTIVrcInfo, &component);
    const auto system = QRTRef<QRTIVrcInfo>::Take(static_cast<QRTIVrcInfo*>(component));
    double distance = 0;
    if (system && system->IsAvailable(0))
        system->GetEyeDistance(&distance);
    // Without an available system 0 is remembered, so the component is not asked again unless
    // NotSet is set.
    return _eyeDistance = static_cast<float>(distance);
}

// A host that names a component of the library and calls none of its functions.
#include "settings/QRTInterfaceIdentifiers.h"
#include "system/QRTComponents.h"

int main()
{
    void* settings = nullptr;
    if (FAILED(
            QRTInstantiateComponent("QRTVizVisualizationSettingCtrl", IID_QRTIVizVisualizationSettingAtt, &settings)))
        return 1;
    static_cast<QRTBaseUnknown*>(settings)->Release();
}

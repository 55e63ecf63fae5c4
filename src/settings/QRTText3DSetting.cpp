#include "settings/QRTText3DSetting.h"
#include "settings/FirstUse.h"

namespace {

constexpr const char* key = "DisplayK1Text3D";
QRTSettingRepository* repository = nullptr;
int flag = 0;

void Read(int)
{
    repository = QRTSettingRepository::GetRepository("Interoperability");
    repository->ReadSetting(key, &flag, 1);
}

} // namespace

int QRTGet3DTextTesselationFlag()
{
    QRTReadOnFirstUse<Read>(repository);
    return flag == 0 || flag == -1 ? flag : 1;
}

void QRTSet3DTextTesselationFlag(int value)
{
    const int written = QRTReadOnFirstUse<Read>(repository).WriteSetting(key, &value, 1);
    flag = written == 1 ? value : -1;
}

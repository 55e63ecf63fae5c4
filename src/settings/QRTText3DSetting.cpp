/*
 * Keeps a copy of one stored integer; both functions go to the repository before they use the
 * copy, and a refused write leaves -1 in it.
 */
#include "settings/QRTText3DSetting.h"
#include "settings/SmallRepository.h"

using namespace QRTInternal;

namespace {

constexpr const char* Key = "DisplayK1Text3D";
int flag = 0;
constinit SmallRepository text3DRepository("Interoperability",
                                           [](QRTSettingRepository& stored) { stored.ReadSetting(Key, &flag, 1); });

} // namespace

int QRTGet3DTextTesselationFlag()
{
    text3DRepository.Get();
    // Passes 0 and -1 through and answers 1 for the rest, so a stored 5 reads as 1.
    return flag == 0 || flag == -1 ? flag : 1;
}

void QRTSet3DTextTesselationFlag(int value)
{
    flag = text3DRepository.Get().WriteSetting(Key, &value, 1) == 1 ? value : -1;
}

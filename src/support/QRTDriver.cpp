/*
 * Chooses the driver library from the environment and the batch mode, and forwards two jobs to
 * entries of it that are looked up by name.
 */
#include "support/QRTDriver.h"

#include "support/DriverEntry.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"

#include <strings.h>

namespace {

/// Settled at the first question and kept: the answer must not change while a driver is loaded.
bool IsGraphicsWanted()
{
    static const bool wanted = [] {
        const char* const plug = QRTGetEnv("QRTDLGBOUCHON");
        // Case doesn't matter: "YES" and "Oui" turn graphics off, "1" leaves them wanted.
        const bool plugged = plug && (strcasecmp(plug, "yes") == 0 || strcasecmp(plug, "oui") == 0);
        return QRTSysGetBatchMode() != 2 && !plugged;
    }();
    return wanted;
}

} // namespace

const char* QRTDriverLibraryName()
{
    // Asked before the first return, so the answer is settled even when the detecting library is
    // chosen.
    const bool graphics = IsGraphicsWanted();
    if (QRTGetEnv("QRTDetectGraphicNeeded"))
        return "QRTVisDetectGraphicNeeded.dll";
    if (!graphics)
        return "QRTVisNoGraphicalAPI.dll";
    return QRTGetEnv("QRTD3D") ? "QRTVisD3D.dll" : "QRTVisOpenGL.dll";
}

int UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage*& result)
{
    static DriverEntry<int(const QRTPixelImage*, QRTPixelImage**)> entry("Driver_UncompressDXTNPixelImage");
    // Cleared before the lookup, so that the caller gets null also where there is no entry.
    result = nullptr;
    const auto uncompress = entry.Find();
    return uncompress ? uncompress(blocks, &result) : 0;
}

void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option, std::int64_t* counter)
{
    using Tesselation = void(float**, int, const int*, int*, int**, int**, int**, std::int64_t*, int);
    // The entry takes the counter before the option, the other way round than this function. The
    // library's name comes from a function because tesselation may have a library of its own.
    static DriverEntry<Tesselation> entry("Driver_Tesselation", [] {
        return QRTGetEnv("QRTVisTesselation") ? "QRTVisTesselation.dll" : QRTDriverLibraryName();
    });
    if (const auto fill = entry.Find())
        fill(points, contours, sizes, groupCount, groupSizes, groupTypes, indices, counter, option);
}

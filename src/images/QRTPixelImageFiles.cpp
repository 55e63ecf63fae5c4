#include "images/QRTPixelImage.h"

#include "images/PixelRows.h"
#include "images/QRTImageFormats.h"

int QRTPixelImage::WriteToFile(const QRTString& format, const QRTString& path) const
{
    if (HasBlockFormat(_format)) {
        const QRTPixelImageFormat plain = _format == QRTPixelsDXT1 ? QRTPixelsRGB : QRTPixelsRGBA;
        const auto copy = QRTRef<QRTPixelImage>::Take(Duplicate(plain));
        return copy ? copy->WriteToFile(format, path) : -1;
    }
    const QRTImageFormats* const formats = QRTStatCleaner::GetFormats();
    if (!formats || !formats->Find(format, "W"))
        return Failure("Format", 100);
    return Failure("FormatNoSupport", -1); // no format has a writer yet
}

#pragma once

#include "system/QRTResult.h"

class QRTPixelImage;
class QRTUnicodeString;

/// Image formats as the raster administrator numbers them. Only those are here that we write or treat differently.
enum QRTMMFormat : std::int32_t {
    QRTMMUnknown = 0,
    QRTMMBMP = 2,
    QRTMMCALS = 4,
    QRTMMGIF = 16,
    QRTMMIFF = 19,
    QRTMMIOCA = 22,
    QRTMMJPEG = 27,
    QRTMMPCX = 37,
    QRTMMPSD = 40,
    QRTMMPICT = 41,
    QRTMMPNG = 42,
    QRTMMRAST = 43,
    QRTMMTGA = 45,
    QRTMMTIFF = 47,
    QRTMMXPM = 53,
    QRTMMXWD = 54
};

struct QRTMMImageProp
{
    std::int32_t format = QRTMMUnknown;
    std::int32_t kind = 0; ///< within the format
    std::int32_t others[14] = {};
};

struct QRTMMImageSize
{
    std::int32_t width = 0, height = 0;
};

struct QRTMMFormatInfo
{
    std::int32_t others[10];
    std::int32_t known; ///< not 0: files with that extension are handled
};

struct QRTMMImageWriteProp
{
    std::int32_t format = QRTMMUnknown;
    std::int32_t coding = 1;
    std::int32_t size = 2048;
    std::int32_t unused12[2] = {};
    std::int32_t toMemory = 0;
    std::int32_t quality = 80;
    std::int32_t unused28 = 0;
    float option32 = 0;
    float resolution = 0; ///< dots an inch
    float option40 = 0;
};
static_assert(sizeof(QRTMMImageWriteProp) == 44);

/// Reads and writes image files in place of the image-format libraries while the variable QRTPRINT_IM is set. A host
/// application may bring one, in the library "QRTMMediaPixelImage" behind the entry "GetRasterAdministrator".
class QRTMMRasterAdministrator
{
public:
    static QRTMMRasterAdministrator* GetInstance(); ///< null: there is none

    virtual HRESULT GetImageInfo(const QRTUnicodeString& file, QRTMMImageProp& properties, QRTMMImageSize& size,
                                 int page) = 0;
    virtual HRESULT GetImageInfo(const void* buffer, int count, QRTMMImageProp& properties, QRTMMImageSize& size,
                                 int page) = 0;
    virtual HRESULT Read(const QRTUnicodeString& file, QRTPixelImage*& image, int page, int mode) = 0;
    virtual HRESULT Read(const void* buffer, int count, QRTPixelImage*& image, int page) = 0;
    virtual HRESULT Write(const QRTPixelImage* image, const QRTUnicodeString& file,
                          const QRTMMImageWriteProp& properties) = 0;
    /// The buffer comes from new[] and is the caller's.
    virtual HRESULT Write(const QRTPixelImage* image, unsigned char*& buffer, int& count,
                          const QRTMMImageWriteProp& properties) = 0;
    virtual int GetNumberOfPages(const QRTUnicodeString& file) = 0;
    virtual const QRTMMFormatInfo* GetInfoFromExt(const QRTUnicodeString& extension) = 0;
    virtual void SetFavoriteEngine(const char* engine) = 0;

protected:
    ~QRTMMRasterAdministrator() = default;
};

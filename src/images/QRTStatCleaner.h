#pragma once

class QRTImageFormats;
class QRTUnicodeString;
struct QRTImageLibraryState;

/// What all pixel images of the process share: the text of the last failure and the table of image-file formats.
/// Made on first use, given back when the library is unloaded.
class QRTStatCleaner
{
public:
    ~QRTStatCleaner();
    QRTStatCleaner(const QRTStatCleaner&) = delete;
    QRTStatCleaner& operator=(const QRTStatCleaner&) = delete;

    static void SetError(const char* key);   ///< a key of the catalogue "QRTPixelImageErrorCatalog"
    static QRTUnicodeString* GetLastError(); ///< and forgets it; valid until the next call
    static int GetFormatCount();             ///< rows of the format table

private:
    friend class QRTPixelImage;
    QRTStatCleaner();
    static QRTImageLibraryState* InitStatClean(const char* folder = nullptr); ///< null after the unloading
    static QRTImageFormats* GetFormats();
};

#pragma once

class QRTImageFormats;
class QRTUnicodeString;
struct QRTImageLibraryState;

/// What all pixel images of the process share: the text of the last failure and the table of image-file formats.
/// It is made on first use, and freed when the process ends.
class QRTStatCleaner
{
public:
    QRTStatCleaner(const QRTStatCleaner&) = delete;
    QRTStatCleaner& operator=(const QRTStatCleaner&) = delete;

    static void SetError(const char* key);   ///< a key of the catalogue "QRTPixelImageErrorCatalog"
    static QRTUnicodeString* GetLastError(); ///< answers the text and forgets it; it is valid until the next call
    static int GetFormatCount();             ///< rows of the format table
    static void CallOnExit();                ///< once, when the library is loaded

private:
    friend class QRTPixelImage;
    constexpr QRTStatCleaner() = default;
    static QRTImageLibraryState* InitStatClean(const char* folder = nullptr); ///< null without memory and at the end
    static QRTImageFormats* GetFormats();
};

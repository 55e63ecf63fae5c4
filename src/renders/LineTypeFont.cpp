#include "renders/LineTypeFont.h"

#include "fonts/QRTFont.h"
#include "settings/QRTVizDisplayContext.h"
#include "system/QRTFiles.h"
#include "system/QRTUnicodeString.h"
#include "threads/QRTMutex.h"

#include <mutex>

namespace QRTInternal {

QRTMutex& GetLineTypeLock()
{
    static QRTMutex mutex;
    return mutex;
}

/// The registry knows one line font by name. Another context's file takes its place there, and stays until the next.
QRTFont* GetLineTypeFont(const QRTVizDisplayContext* context)
{
    constexpr const char* Name = "LINE.font";
    static std::string current;
    const std::lock_guard lock(GetLineTypeLock());
    QRTUnicodeString name, folder;
    if (context)
        context->GetLineTypeFontName(name, folder);
    if (folder.GetLengthInChar() > 1) {
        const std::string path =
            QRTMakePath(folder.ConvertToString().ConvertToChar(), name.ConvertToString().ConvertToChar());
        if (path != current) {
            QRTFont::sUnloadFont(Name);
            QRTFont::sChangeFontPath(Name, path.c_str());
            current = path;
        }
    }
    return QRTFont::sGetFont(Name);
}

} // namespace QRTInternal

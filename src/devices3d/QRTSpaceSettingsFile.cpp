/*
 * Keeps an XML document on disk for a thread's 3D mouse settings: one function writes it, another
 * deletes it. The text is put together whole in memory and then written with a single call through
 * QRTFileReplacement. The path depends on the thread ID alone, so writing and removing meet at the
 * same file as long as both get the same threadId.
 */
#include "devices3d/QRTSpaceSettingsFile.h"

#include "system/QRTFileReplacement.h"
#include "system/QRTFiles.h"
#include "system/QRTUnicodeString.h"

#include <filesystem>
#include <iterator>

namespace {

std::string GetFolder()
{
    return QRTMakePath(QRTGetUserDataFolder(), "3dmouse/settings");
}

std::string GetPath(const QRTSpaceSettingsRecord& record)
{
    // Eight hexadecimal digits at most, the ending and the closing zero take 13 characters. The
    // name is hexadecimal while the document holds the same ID in decimal: thread 4660 has the
    // file 1234.xml.
    char name[32];
    std::snprintf(name, sizeof name, "%x.xml", record.threadId);
    return QRTMakePath(GetFolder().c_str(), name);
}

/// As UTF-8 for the inside of an element; what no document may contain is left out.
std::string Escape(const std::u16string& text)
{
    std::string escaped;
    const QRTString bytes = QRTUnicodeString(text.data(), static_cast<int>(text.size())).ConvertToString();
    // The bytes of characters beyond ASCII may be negative as char, so the last test below
    // compares them unsigned; otherwise they would count as control characters and vanish. Quotes
    // stay as they are, so the result fits between tags but not into an attribute.
    for (const char letter : std::string(bytes.ConvertToChar())) {
        if (letter == '&')
            escaped += "&amp;";
        else if (letter == '<')
            escaped += "&lt;";
        else if (letter == '>')
            escaped += "&gt;";
        else if (static_cast<unsigned char>(letter) >= ' ' || letter == '\t')
            escaped += letter;
    }
    return escaped;
}

const char* Say(bool value)
{
    return value ? "true" : "false";
}

std::string MakeDocument(const QRTSpaceSettingsRecord& record, const QRTSpaceSettingsFilters& filters,
                         const QRTSpaceButtonMap& buttons)
{
    const std::string speed(
        QRTUnicodeString::BuildFromNum(double{filters.speed}, "%2.2f").ConvertToString().ConvertToChar());
    std::string text =
        "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<settings_3dmouse version=\"1.0\">\n  <application>\n";
    text += "    <name>" + Escape(record.applicationName) + "</name>\n";
    text += "    <thread_id>" + std::to_string(record.threadId) + "</thread_id>\n";
    text += std::string("    <button_editor>") + Say(record.hasButtonEditor) + "</button_editor>\n  </application>\n";
    text += std::string("  <sensor>\n    <filters>\n      <rotate>") + Say(filters.rotates) + "</rotate>\n";
    text += std::string("      <pan_zoom>") + Say(filters.moves) + "</pan_zoom>\n";
    text += std::string("      <single_axis>") + Say(filters.isDominant) + "</single_axis>\n    </filters>\n";
    text += "    <speed>" + speed + "</speed>\n  </sensor>\n  <button_mapping>\n    <name> </name>\n";
    // The map is sorted by key as text, so V3DK_10 comes before V3DK_2 in the document.
    for (const auto& [key, label] : buttons)
        text +=
            "    <button>\n      <id>" + Escape(key) + "</id>      <text>" + Escape(label) + "</text>    </button>\n";
    return text + "  </button_mapping>\n</settings_3dmouse>";
}

} // namespace

const char* QRTSpaceGetKeyName(int virtualKey)
{
    // The position in the table is the number of the key, so a new name may only go to the end: 13
    // gives V3DK_1, and 36 is already past the last one. The literals live as long as the program,
    // so callers need not copy or free them.
    constexpr const char* names[] = {
        "V3DK_INVALID", "V3DK_MENU",   "V3DK_FIT",     "V3DK_TOP",      "V3DK_LEFT",     "V3DK_RIGHT",
        "V3DK_FRONT",   "V3DK_BOTTOM", "V3DK_BACK",    "V3DK_ROLL_CW",  "V3DK_ROLL_CCW", "V3DK_ISO1",
        "V3DK_ISO2",    "V3DK_1",      "V3DK_2",       "V3DK_3",        "V3DK_4",        "V3DK_5",
        "V3DK_6",       "V3DK_7",      "V3DK_8",       "V3DK_9",        "V3DK_10",       "V3DK_ESC",
        "V3DK_ALT",     "V3DK_SHIFT",  "V3DK_CTRL",    "V3DK_ROTATE",   "V3DK_PANZOOM",  "V3DK_DOMINANT",
        "V3DK_PLUS",    "V3DK_MINUS",  "V3DK_SPIN_CW", "V3DK_SPIN_CCW", "V3DK_TILT_CW",  "V3DK_TILT_CCW"};
    return 0 <= virtualKey && virtualKey < static_cast<int>(std::size(names)) ? names[virtualKey] : "";
}

int QRTSpaceWriteSettingsFile(const QRTSpaceSettingsRecord* record, const QRTSpaceSettingsFilters* filters,
                              const QRTSpaceButtonMap* buttons)
{
    constexpr int NoFile = 110;
    if (!record || !filters || !buttons)
        return E_FAIL;
    std::error_code ignored; // without a folder there is no file either
    std::filesystem::create_directories(GetFolder(), ignored);
    QRTFileReplacement file(GetPath(*record).c_str());
    const std::string document = MakeDocument(*record, *filters, *buttons);
    if (!file.GetFile())
        return NoFile;
    // Finish is reached only when every byte was taken; a short write leaves with E_FAIL before
    // it.
    if (std::fwrite(document.data(), 1, document.size(), file.GetFile()) != document.size())
        return E_FAIL;
    return file.Finish();
}

int QRTSpaceRemoveSettingsFile(const QRTSpaceSettingsRecord* record)
{
    return record ? QRTDeleteFile(GetPath(*record).c_str()) : E_FAIL;
}

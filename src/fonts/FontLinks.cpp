/*
 * Finds the fonts that hold end users' own characters, either in the user's registry under a key
 * for the ANSI code page or in a text file of the recording folder. The registry functions reduce
 * the paths they find to lower-case file names; the simulated ones parse the whole text into
 * records on each call and keep nothing between calls. Results are appended to the caller's lists,
 * and where names and paths are both asked for, equal positions belong together.
 */
#include "fonts/FontLinks.h"

#include "command/QRTRecord.h"
#include "fonts/QRTFont.h"
#include "system/QRTCodePage.h"
#include "system/QRTFiles.h"
#include "window/QRTRegistry.h"

#include <fstream>
#include <iterator>
#include <vector>

namespace QRTInternal {

namespace {

// For code page 932 the key is EUDC\932.
std::u16string GetEUDCKey()
{
    const QRTUnicodeString number = QRTUnicodeString::BuildFromNum(QRTGetAnsiCodePage());
    return std::u16string(u"EUDC\\") + number.ConvertToUCChar();
}

/// The file name of a path, in lower case; empty without a folder before it.
QRTUnicodeString GetNameOfPath(const std::u16string& path)
{
    // Ends the text at the first null character, which may lie inside the string; without one,
    // `end` is npos and substr takes all.
    const std::size_t end = path.find(u'\0');
    const std::u16string whole = path.substr(0, end);
    const std::size_t folder = whole.find_last_of(u"\\/");
    // "C:\Fonts\EUDC.TTE" gives "eudc.tte". A bare name, or one whose last separator is the very
    // first character, gives an empty result, which the callers skip.
    if (folder == std::u16string::npos || folder == 0)
        return {};
    return QRTUnicodeString(whole.data() + folder + 1, static_cast<int>(whole.size() - folder - 1)).ToLower();
}

std::string GetRecordedEUDCFile()
{
    const char* folder = QRTRecord::GetRecordFolder();
    const std::string path = *folder ? QRTMakePath(folder, EUDCFontFile) : "";
    return !path.empty() && QRTGetFileInfo(path.c_str()) == 0 ? path : "";
}

struct Record
{
    std::string key, value;
};

// Runs through the words with a small state machine. "KeyName" opens a record wherever it stands,
// so neither a key nor a value can contain that word; a second "Data" ends the value until the
// next "KeyName". Since the states InKey and InValue follow a new record, back() is valid there. A
// file that can't be opened gives no records.
std::vector<Record> ReadRecords(const char* path)
{
    constexpr std::size_t LongestWord = 999;
    std::vector<Record> records;
    std::ifstream file(path, std::ios::binary);
    enum { Outside, InKey, InValue } place = Outside;
    std::string word;
    while (file >> word) {
        word.resize(std::min(word.size(), LongestWord));
        const int next = file.peek();
        if (word == "KeyName") {
            records.emplace_back();
            place = InKey;
        } else if (word == "Data")
            place = place == InKey ? InValue : Outside;
        else if (place == InKey)
            records.back().key += (records.back().key.empty() ? "" : " ") + word;
        else if (place == InValue) {
            // Keeps one character behind the word, so "a.ttf b.ttf" and a line break give both
            // names with the space and the break. The last word of a file may have none. Keys
            // differ: their words are joined by one space.
            records.back().value += word;
            if (next != EOF)
                records.back().value += static_cast<char>(next);
        }
    }
    return records;
}

} // namespace

bool AreFontLinksSimulated()
{
    return QRTRecord::IsRecorded() || QRTFont::sTestFontFlag;
}

void GetEUDCFontsOfFamily(const QRTUnicodeString& family, QRTListValQRTUnicodeString& names)
{
    const std::u16string key = GetEUDCKey();
    std::u16string path;
    // The family's own font goes before the default. If both values name the same file, it is
    // listed twice.
    for (const char16_t* value : {family.ConvertToUCChar(), u"SystemDefaultEUDCFont"})
        if (QRTRegistryRead(QRTRegistryRoot::User, key.c_str(), value, path))
            if (const QRTUnicodeString name = GetNameOfPath(path); !name.IsEmpty())
                names.Append(name);
}

void GetSimulatedEUDCFontsOfFamily(const QRTUnicodeString& family, QRTListValQRTUnicodeString& names)
{
    const std::string path = GetRecordedEUDCFile();
    if (path.empty())
        return;
    names.Append(ReadSimulatedRegistryValue(family, path.c_str()).Strip());
    names.Append("EUDC.TTE");
}

void GetAllEUDCFonts(QRTListValQRTUnicodeString& names, QRTListValQRTUnicodeString& paths)
{
    const std::u16string key = GetEUDCKey();
    std::u16string value, path;
    for (unsigned i = 0; QRTRegistryEnumerate(QRTRegistryRoot::User, key.c_str(), i, value, path); ++i) {
        const QRTUnicodeString name = GetNameOfPath(path);
        // Skips before either list grows, so that names and paths stay in step.
        if (name.IsEmpty())
            continue;
        names.Append(name);
        paths.Append(
            QRTUnicodeString(path.c_str(), static_cast<int>(std::char_traits<char16_t>::length(path.c_str()))));
    }
}

void GetAllSimulatedEUDCFonts(QRTListValQRTUnicodeString& names, QRTListValQRTUnicodeString& paths)
{
    // Clears first, so that a missing file leaves both lists empty, not with old entries.
    names.RemoveAll();
    paths.RemoveAll();
    const std::string path = GetRecordedEUDCFile();
    if (path.empty())
        return;
    for (const Record& record : ReadRecords(path.c_str())) {
        const QRTUnicodeString name = QRTUnicodeString(record.value.c_str()).Strip();
        if (name.IsEmpty())
            continue;
        names.Append(name);
        paths.Append(QRTMakePath(QRTRecord::GetRecordFolder(), name.ConvertToString()).c_str());
    }
}

void ReadSimulatedKeyNames(const char* path, QRTListValQRTUnicodeString& keys)
{
    for (const Record& record : ReadRecords(path))
        keys.Append(record.key.c_str());
}

QRTUnicodeString ReadSimulatedRegistryValue(const QRTUnicodeString& key, const char* path)
{
    const std::string wanted = key.ConvertToString().ConvertToChar();
    // The first record with the key wins. The match is exact, so a family name with two spaces in
    // a row finds nothing.
    for (const Record& record : ReadRecords(path))
        if (record.key == wanted)
            return record.value.c_str();
    return {};
}

} // namespace QRTInternal

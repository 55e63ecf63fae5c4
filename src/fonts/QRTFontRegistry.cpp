// The registry of the fonts: what there is, by which name, and who is loaded.

#include "fonts/FontKinds.h"
#include "fonts/FontLinks.h"
#include "fonts/QRTFont.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/QRTFontStaticEnvironment.h"
#include "system/QRTCNumbers.h"
#include "system/QRTCodePage.h"
#include "system/QRTEnvironment.h"
#include "system/QRTFiles.h"
#include "system/QRTSettingRepository.h"
#include "system/QRTSystemFonts.h"
#include "system/QRTTokens.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <initializer_list>
#include <mutex>
#include <ranges>
#include <set>

#include <strings.h>

using namespace QRTInternal;

namespace {

constexpr std::size_t LongestName = 160, LongestPath = 1024;
constexpr const char LastResort[] = "SSS2.font";

using Extensions = std::initializer_list<const char*>;
// Both spellings are listed because FontSearch::Add compares extensions exactly; a file that ends
// in ".Ttf" is not found.
constexpr Extensions Stroke = {"font", "FONT"}, TrueType = {"ttf", "TTF"}, OpenType = {"otf", "OTF"},
                     Collection = {"ttc", "TTC"},
                     PostScript = {"pfb", "pfa", "ps", "PFB", "PFA", "PS", "t1", "T1", "cid", "CID"};

std::vector<std::string> systemFiles; // fonts and what belongs to them

std::string GetFileName(const std::string& path)
{
    // Without a separator find_last_of gives npos, and npos + 1 wraps to 0, so the whole path is
    // the name.
    return path.substr(path.find_last_of("/\\") + 1);
}

std::string GetExtension(const std::string& name)
{
    const std::size_t point = name.rfind('.');
    return point == std::string::npos ? "" : name.substr(point + 1, 7);
}

/// The font files in the order in which they are found; the first of a name is the one that is asked for.
class FontSearch
{
public:
    struct Found
    {
        std::string name, path;
        int face = 0;
    };

    explicit FontSearch(const std::vector<std::string>& roots) : _roots(roots) {}

    /// Looks into a folder of each root. What the system lists itself joins the kinds that its folder would hold.
    void LookIn(const char* folder, Extensions extensions, const std::vector<std::string>* systemFiles = nullptr)
    {
        // One set serves all extensions and roots of this call, so a file name found in an earlier
        // root hides the same name in later ones. Another call starts with an empty set and can
        // add the name again; look-ups by name then take the earlier entry.
        std::set<std::string> seen;
        for (const char* extension : extensions) {
            for (const std::string& root : _roots) {
                const std::string path = QRTMakePath(root.c_str(), folder);
                std::vector<std::string> names;
                if (QRTGetFileInfo(path.c_str()) == 0)
                    QRTReadDirectory(path.c_str(), names);
                // The limit holds for one extension in one folder, and only files that were really
                // added count. Files from the system's list below are not limited.
                int kept = 0;
                for (const std::string& name : names)
                    if (kept < MostOfAFolder && Add(seen, name, QRTMakePath(path.c_str(), name.c_str()), extension))
                        ++kept;
            }
            if (systemFiles)
                for (const std::string& path : *systemFiles)
                    Add(seen, GetFileName(path), path, extension);
        }
    }

    /// Gives the later faces of the collections found since `first` names of their own.
    void AddFaces(std::size_t first)
    {
        // The loop appends to the list it walks, so the end is fixed beforehand, or the new faces
        // would be searched for faces themselves. The entry is copied for the same reason:
        // push_back may move the elements and leave a reference dangling.
        const std::size_t end = files.size();
        for (std::size_t i = first; i < end; ++i) {
            const Found file = files[i];
            const FontKind& kind = GetFontKind(GetExtension(file.name));
            const int faces = kind.countFaces ? kind.countFaces(file.path.c_str()) : 1;
            // Cuts off the four characters of ".ttc" or ".TTC". "A.ttc" with three faces keeps its
            // name for face 0 and gains "A_1.ttc" and "A_2.ttc", all with the same path.
            const std::string stem = file.name.substr(0, file.name.size() - 4);
            for (int face = 1; face < faces; ++face)
                files.push_back({stem + "_" + std::to_string(face) + ".ttc", file.path, face});
        }
    }

    void AddEUDCFonts()
    {
        QRTListValQRTUnicodeString names, paths;
        AreFontLinksSimulated() ? GetAllSimulatedEUDCFonts(names, paths) : GetAllEUDCFonts(names, paths);
        // These lists count from 1. Should their lengths differ, the surplus of the longer one is
        // ignored.
        for (int i = 1; i <= std::min(names.Size(), paths.Size()); ++i)
            files.push_back({names[i].ConvertToString().ConvertToChar(), paths[i].ConvertToString().ConvertToChar()});
    }

    std::vector<Found> files;

private:
    static constexpr int MostOfAFolder = 2000;

    bool Add(std::set<std::string>& seen, const std::string& name, const std::string& path, const char* extension)
    {
        // The name is inserted last, after the other tests have passed. A file that fails the
        // access check thus doesn't block one of the same name in a later root.
        if (name[0] == '.' || !name.ends_with(std::string(".") + extension) || QRTFileAccess(path.c_str(), 4) != 0 ||
            !seen.insert(name).second)
            return false;
        files.push_back({name, path});
        // "A.font" yields a second entry "A_Italic.font" with the same path. sGetFontStyle
        // recognises the slanted one by this part of its name, so both places must agree on it.
        if (GetFontKind(extension).type == QRTFontTypeStroke) { // slanted from the same file
            const std::size_t end = name.rfind('.');
            files.push_back({name.substr(0, end) + "_Italic.font", path});
        }
        return true;
    }

    const std::vector<std::string>& _roots;
};

// Collects the folders to search, in order of precedence: the user's settings, the font path, the
// system's folder if wanted, and last the program's own data folder. Folders that don't exist are
// skipped, but an overlong piece or an empty result throws, which makes sInitializeStaticData give
// up this attempt.
std::vector<std::string> FindRoots(bool withSystemFonts)
{
    constexpr std::size_t MostRoots = 15, LongestRoot = 1013;
    std::string list;
    const auto add = [&](const char* value) { list += value ? std::string(value) + ";" : ""; };
    add(QRTGetEnv("QRTUserSettingPath"));
    add(QRTGetEnv("QRTFontPath"));
    if (withSystemFonts)
        add(QRTGetEnv("WinDir"));

    std::vector<std::string> roots;
    QRTTokens pieces(list, ";:");
    for (std::string_view piece; roots.size() < MostRoots && pieces.Next(piece);) {
        if (piece.size() > LongestRoot)
            QRTThrow(QRTFontResourceError(FoEnPathTooLong), list);
        if (const std::string root(piece); QRTGetFileInfo(root.c_str()) == 0)
            roots.push_back(root);
    }
    const std::string own = QRTGetDataFolder();
    // The own folder is added even when the limit of 15 is reached, so there can be 16 roots. It
    // is left out if the same spelling is already there.
    if (!own.empty() && QRTGetFileInfo(own.c_str()) == 0 && std::ranges::find(roots, own) == roots.end())
        roots.push_back(own);
    if (roots.empty())
        QRTThrow(QRTFontResourceError(FoInNotDefined));
    return roots;
}

void ReadTextSettings()
{
    const std::string fill = QRTGetEnv("QRTTextFill") ? QRTGetEnv("QRTTextFill") : "";
    // Only these three spellings turn filling off; an unset variable or any other text leaves it
    // on.
    QRTFont::sTextFill = fill != "false" && fill != "FALSE" && fill != "False";
    const char* quality = QRTGetEnv("QRTTextQual");
    const QRTCNumbers numbers;
    // Only values strictly between 0 and 1 are taken, and 0.0005 is raised to 0.001. Text that is
    // no number gives 0 and so leaves the quality as it was.
    if (const double value = quality ? std::atof(quality) : 0; value > 0 && value < 1)
        QRTFont::sTextQual = std::max(value, 0.001);
}

// The order of these calls fixes the numbers of the fonts and decides which file wins when a name
// occurs twice, since look-ups take the first match. Moving a call therefore changes which font
// callers get.
FontSearch FindFonts(bool withSystemFonts)
{
    // Must be filled before the searches below, which read it. It stays filled afterwards because
    // sFindCompanionFile searches it too.
    systemFiles = withSystemFonts ? QRTListSystemFontFiles() : std::vector<std::string>{};
    const bool withTestFonts = AreFontLinksSimulated();

    FontSearch search(QRTFont::sEnvFontRoot);
    search.LookIn("Stroke", Stroke);
    search.LookIn("Fonts", TrueType, &systemFiles);
    search.LookIn("TrueType", TrueType);
    search.LookIn("Fonts", OpenType, &systemFiles);
    search.LookIn("TrueType", OpenType);
    search.LookIn("OpenType", OpenType);
    if (withTestFonts)
        search.LookIn("ExtraFiles/OpenType", OpenType);
    // Remembers where the collections begin, so that AddFaces looks at nothing but them. It must
    // run before the PostScript fonts are appended, as it cuts four characters off each name and
    // gives the further faces a ".ttc" name.
    const std::size_t firstCollection = search.files.size();
    search.LookIn("Fonts", Collection, &systemFiles);
    if (withTestFonts)
        search.LookIn("ExtraFiles/TrueTypeCollection", Collection);
    search.AddFaces(firstCollection);
    search.LookIn("PostScript", PostScript, &systemFiles);
    if (withTestFonts)
        search.LookIn("ExtraFiles/PostScript", PostScript);
    return search;
}

struct DefaultNames
{
    const char *font, *variablePitch, *fixedPitch, *stroke;
};

DefaultNames GetDefaultNames(int codePage)
{
    const auto all = [](const char* name) { return DefaultNames{name, name, name, name}; };
    switch (codePage) {
    case 1250:
    case 1251:
        return all("SSS2.font");
    case 1253:
    case 1254:
    case 1255:
    case 1256:
    case 1257:
        return all("SSS4.font");
    case 932:
        return all("KANJ.font");
    case 936:
        return all("SICH.font");
    case 949:
        return all("KOHG.font");
    case 950:
        return all("TRCH.font");
    default:
        return {"Swiss.pfb", "Swiss.pfb", "Monos.pfb", "SSS2.font"};
    }
}

// Settles the default names once the registry is filled. The last resort has to be registered,
// otherwise this throws; so every default name chosen here belongs to a registered font. Names are
// compared exactly here, capitals included.
void ChooseDefaultFonts()
{
    const auto isRegistered = [](const char* name) {
        return std::ranges::find(QRTFont::sEnvFontGenInfo, name, &EnvFontGeneralInformationType::FileName) !=
               QRTFont::sEnvFontGenInfo.end();
    };
    if (!isRegistered(LastResort))
        QRTThrow(QRTFontResourceError(FoInNoDefaultFont), static_cast<const char*>(nullptr), LastResort);
    const DefaultNames names = GetDefaultNames(QRTGetAnsiCodePage());
    // For code page 932, for example, all four become "KANJ.font" if that is registered and
    // "SSS2.font" if not.
    const auto choose = [&](const char* name) { return isRegistered(name) ? name : LastResort; };
    QRTFont::sDefaultFontName = choose(names.font);
    QRTFont::sDefaultVariablePitchFontName = choose(names.variablePitch);
    QRTFont::sDefaultFixedPitchFontName = choose(names.fixedPitch);
    QRTFont::sDefaultStrokeFontName = choose(names.stroke);
}

void BuildTablesOfKinds()
{
    for (const FontKind& kind : GetFontKinds())
        if (kind.buildTables)
            kind.buildTables();
}

void ResetTablesOfKinds()
{
    // Goes backwards, so that the tables of a kind built later are reset before those of the kinds
    // built earlier.
    for (const FontKind& kind : GetFontKinds() | std::views::reverse)
        if (kind.resetTables)
            kind.resetTables();
}

void Report(const QRTError& error)
{
    QRTFont::sSendErrorMessage("QRTFont", &error);
}

} // namespace

// constinit guarantees that the mutex is initialised at compile time, so constructors of static
// objects in other source files can already lock it.
constinit QRTMutex QRTFont::sRegistryMutex;

// Builds the registry on the first call; later calls return at once, also after sResetEnvironment,
// which leaves the count at 0 rather than -1. Several callers already hold the registry mutex when
// they come here, so the code relies on one thread being able to lock it repeatedly.
void QRTFont::sInitializeStaticData()
{
    const std::lock_guard lock(sRegistryMutex);
    if (sEnvFontCount != -1)
        return;
    // Only the presence of these variables matters, not their text: even "0" switches a flag on.
    sUnixTTFFlag = QRTGetEnv("QRT_UNIX_TTF");
    sTestFontFlag = QRTGetEnv("QRT_TEST_FONT");
    sNoTwinFlag = QRTGetEnv("QRT_NO_FONT_TWINS");
    // Leaving -1 before the work starts keeps calls made during the build, such as through
    // sFindFontIndex, from starting it again.
    sEnvFontCount = sEnvIncludingTTEFontCount = 0;
    try {
        int withSystemFonts = 1;
        QRTSettingRepository::GetRepository("FrameGeneral", 0, 1, nullptr)
            ->ReadSetting("SystemFonts", &withSystemFonts, 1);
        sEnvFontRoot = FindRoots(withSystemFonts);
        ReadTextSettings();

        FontSearch search = FindFonts(withSystemFonts);
        if (search.files.empty())
            QRTThrow(QRTFontResourceError(FoInNoFont), "");
        // Counted before the end users' fonts are appended, so that these lie behind the public
        // count. With 40 files and 2 such fonts, sEnvFontCount becomes 40 and
        // sEnvIncludingTTEFontCount 42.
        const int count = static_cast<int>(search.files.size());
        search.AddEUDCFonts();
        for (FontSearch::Found& file : search.files) {
            EnvFontGeneralInformationType& font = sEnvFontGenInfo.emplace_back();
            font.Extension = GetExtension(file.name);
            const FontKind& kind = GetFontKind(font.Extension);
            font.FileKind = kind.type;
            // Extension and offset are worked out before name and path are moved into the entry,
            // as both need the strings of `file`.
            if (kind.getFaceOffset)
                font.FaceOffset = kind.getFaceOffset(file.face, file.path.c_str());
            font.FileName = std::move(file.name);
            font.FilePath = std::move(file.path);
        }
        ChooseDefaultFonts();
        sEnvFontCount = count;
        sEnvIncludingTTEFontCount = static_cast<int>(sEnvFontGenInfo.size());
        // Comes after the counts are set and the registry is complete, so the kinds find all fonts
        // when they build their tables.
        BuildTablesOfKinds();
        // Made here, it ends before every table that exists by now.
        static const QRTFontStaticEnvironment environment;
    } catch (const QRTError& error) {
        ResetTablesOfKinds();
        sEnvFontGenInfo.clear();
        sEnvFontRoot.clear();
        sEnvFontCount = sEnvIncludingTTEFontCount = -1; // the next call tries again
        Report(error);
    }
}

// Resets the tables of the kinds first, while the fonts still exist, and then ends the fonts with
// their entries. All pointers from sGetFont, and the names given out as const char*, are invalid
// afterwards.
void QRTFont::sResetEnvironment()
{
    const std::lock_guard lock(sRegistryMutex);
    ResetTablesOfKinds();
    if (sEnvFontCount < 1)
        return; // not built yet, or ended before
    // It points to a font that an entry owns, so it is cleared before the entries go.
    sDefaultStrokeFont = nullptr;
    sEnvFontGenInfo.clear();
    sEnvFontRoot.clear();
    systemFiles.clear();
    sEnvFontCount = sEnvIncludingTTEFontCount = 0;
}

QRTFontStaticEnvironment::~QRTFontStaticEnvironment()
{
    QRTFont::sResetEnvironment();
}

// Finds the entry, loads the font on its first request and keeps it there for later ones. A failed
// load leaves the entry without a font, so the next request tries again. The mutex is held
// throughout, which keeps two threads from loading the same font twice.
QRTFont* QRTFont::sGetFont(const char* name, unsigned version)
{
    const std::lock_guard lock(sRegistryMutex);
    sInitializeStaticData();
    if (sEnvFontCount <= 0)
        return nullptr;
    const int index = sFindFontIndex(name);
    if (index < 0) {
        Report(QRTFontResourceError(FoInNotExist).SetParameters(1, name));
        return nullptr;
    }
    EnvFontGeneralInformationType& registered = sEnvFontGenInfo[index];
    if (!registered.Font) {
        try {
            registered.Font = GetFontKind(registered.Extension).load(index);
        } catch (const QRTError& error) {
            sReportDamage(index, error);
            return nullptr;
        }
    }

    constexpr unsigned FirstNewVersion = 18000;
    QRTFont* const font = version >= FirstNewVersion ? registered.Font->GetSuccessor() : registered.Font.get();
    if (!font)
        return nullptr;
    // The first font that isn't a stroke font brings the default stroke font along. The inner call
    // ends there, because a stroke font doesn't meet this condition. If loading it fails, the
    // pointer stays null, and the next outline font tries again.
    if (!sDefaultStrokeFont && font->_Kind != QRTFontTypeStroke)
        sDefaultStrokeFont = sGetFont(sDefaultStrokeFontName.c_str(), 0);
    return font;
}

int QRTFont::sFindFontIndex(const char* name)
{
    sInitializeStaticData();
    // Null has to be tested first, since a string_view can't be made from it. Names of exactly 160
    // characters are still accepted.
    if (!name || std::string_view(name).size() > LongestName)
        return -1;
    // Searches the end users' fonts as well, unlike sFindFont, which stops at sEnvFontCount. Of
    // entries with the same name the first wins.
    const auto found = std::ranges::find_if(sEnvFontGenInfo, [&](const EnvFontGeneralInformationType& font) {
        return strcasecmp(font.FileName.c_str(), name) == 0;
    });
    return found != sEnvFontGenInfo.end() ? static_cast<int>(found - sEnvFontGenInfo.begin()) : -1;
}

void QRTFont::sReportDamage(int index, const QRTError& error)
{
    const std::lock_guard lock(sRegistryMutex);
    if (!sEnvFontGenInfo[index].IsDamaged)
        Report(error);
    sEnvFontGenInfo[index].IsDamaged = true; // every request tries again, but says no more
}

int QRTFont::sGetFontCount()
{
    sInitializeStaticData();
    // After a failed build the count is -1, which callers see as 0 fonts.
    return std::max(sEnvFontCount, 0);
}

const char* QRTFont::sGetFontName(int index)
{
    const int count = sGetFontCount();
    if (count == 0)
        return nullptr;
    if (index >= 1 && index <= count)
        return sEnvFontGenInfo[index - 1].FileName.c_str();
    Report(QRTFontResourceError(FoInTooBig).SetParameters(2, index, count));
    return nullptr;
}

const char* QRTFont::sGetDefaultFont()
{
    // Asking for the count comes first because it builds the registry, and only that chooses the
    // names.
    return sGetFontCount() ? sDefaultFontName.c_str() : nullptr;
}

void QRTFont::sGetDefaultFont(const char*& name, const char*& variablePitch, const char*& fixedPitch)
{
    const bool hasFonts = sGetFontCount() > 0;
    name = hasFonts ? sDefaultFontName.c_str() : nullptr;
    variablePitch = hasFonts ? sDefaultVariablePitchFontName.c_str() : nullptr;
    fixedPitch = hasFonts ? sDefaultFixedPitchFontName.c_str() : nullptr;
}

void QRTFont::sGetFontGeneralInformation(int index, QRTString& name, int& fileKind, QRTString& language)
{
    const std::lock_guard lock(sRegistryMutex);
    sInitializeStaticData();
    if (index < 0 || index >= sEnvIncludingTTEFontCount) {
        Report(QRTFontResourceError(FoInTooBig).SetParameters(2, index, sEnvFontCount));
        return;
    }
    const EnvFontGeneralInformationType& font = sEnvFontGenInfo[index];
    name = font.FileName.c_str();
    fileKind = font.FileKind;
    language = font.Language.c_str();
}

void QRTFont::sGetFontOtherGeneralInformation(int index, QRTString& longName, QRTString& shortName, int& bold,
                                              int& italic, QRTString& family, int& proportional, float& italicAngle,
                                              QRTString& style, QRTString& fullName, QRTString& postScriptName)
{
    const std::lock_guard lock(sRegistryMutex);
    sInitializeStaticData();
    // For a stroke font the outputs keep what the caller put in. For any other index each kind
    // that has a handler is asked in turn, whatever the kind of the font.
    if (index >= 0 && index < sEnvIncludingTTEFontCount && sEnvFontGenInfo[index].FileKind == QRTFontTypeStroke)
        return;
    for (const FontKind& kind : GetFontKinds())
        if (kind.getInformation)
            kind.getInformation(index, longName, shortName, bold, italic, family, proportional, italicAngle, style,
                                fullName, postScriptName);
}

void QRTFont::sGetFontStyle(int index, int& bold, int& italic)
{
    sInitializeStaticData();
    // Set first, so that both are defined even for an index out of range.
    bold = italic = 0;
    if (index < 0 || index >= sEnvIncludingTTEFontCount)
        return;
    if (const EnvFontGeneralInformationType& font = sEnvFontGenInfo[index]; font.FileKind == QRTFontTypeStroke) {
        // "A_Italic.font" is italic; a name that begins with "_Italic" is not, because something
        // must stand before it.
        const std::size_t at = font.FileName.find("_Italic");
        italic = at != std::string::npos && at > 0;
        return;
    }
    QRTString longName, shortName, family, style, fullName, postScriptName;
    int proportional = 0;
    float italicAngle = 0;
    sGetFontOtherGeneralInformation(index, longName, shortName, bold, italic, family, proportional, italicAngle, style,
                                    fullName, postScriptName);
}

/// The entry of exactly this name among the first `sEnvFontCount`, or null.
EnvFontGeneralInformationType* QRTFont::sFindFont(const char* name)
{
    const int count = sGetFontCount();
    if (!name || std::string_view(name).size() > LongestName)
        return nullptr;
    for (int i = 0; i < count; ++i)
        if (sEnvFontGenInfo[i].FileName == name)
            return &sEnvFontGenInfo[i];
    return nullptr;
}

void QRTFont::sChangeFontPath(const char* name, const char* path)
{
    const std::lock_guard lock(sRegistryMutex);
    if (!path || std::string_view(path).size() > LongestPath)
        return;
    if (EnvFontGeneralInformationType* font = sFindFont(name)) {
        // A font that is already loaded stays as it is; the new path counts once sUnloadFont has
        // ended it and it is asked for again. Clearing the mark lets a failure at the new place be
        // reported once more.
        font->FilePath = path;
        font->IsDamaged = false;
    }
}

void QRTFont::sUnloadFont(const char* name)
{
    const std::lock_guard lock(sRegistryMutex);
    if (EnvFontGeneralInformationType* font = sFindFont(name)) {
        if (font->Font.get() == sDefaultStrokeFont)
            sDefaultStrokeFont = nullptr; // comes back with the next outline font
        // The kinds are told before the font ends, while the pointer is still valid. It is null if
        // the font was never loaded.
        for (const FontKind& kind : GetFontKinds())
            if (kind.forgetFont)
                kind.forgetFont(font->Font.get());
        font->Font.reset();
    }
}

void QRTFont::sSendErrorMessage(const char* className, const QRTError* error)
{
    if (!error)
        return;
    // 75 hyphens with "* " before and " *" behind are as wide as the 79 stars.
    const std::string stars(79, '*'), hyphens(75, '-');
    std::fprintf(stderr, "%s\n* ERROR IN %s CLASS:\n* %s\n* %s *\n* %s\n%s\n", stars.c_str(), className,
                 error->GetMessageText(0), hyphens.c_str(), error->GetMessageText(1), stars.c_str());
}

std::string QRTFont::sFindCompanionFile(const std::string& fontPath, const char* extension)
{
    // Without a point rfind gives npos, and substr then keeps the whole path as the stem.
    const std::size_t point = fontPath.rfind('.');
    const std::string stem = fontPath.substr(0, point) + ".";
    std::string capitals = extension;
    // Changes only the letters a to z, so the result doesn't depend on the locale.
    std::ranges::transform(capitals, capitals.begin(), [](char c) { return c >= 'a' && c <= 'z' ? c - 32 : c; });
    // For "x/A.pfb" and "afm" this tries "x/A.afm" and then "x/A.AFM".
    for (const std::string& path : {stem + extension, stem + capitals})
        if (QRTFileAccess(path.c_str(), 4) == 0)
            return path;
    // Here only the file name has to match, in whatever folder the system keeps it. Without system
    // fonts the list is empty and nothing is found.
    for (const std::string& name : {GetFileName(stem + extension), GetFileName(stem + capitals)})
        for (const std::string& path : systemFiles)
            if (GetFileName(path) == name)
                return path;
    return {};
}

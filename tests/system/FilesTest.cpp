// Variables, paths, folders and files; libraries by name; the system's fonts.
#include "../FullDisk.h"
#include "../Sandbox.h"
#include "system/QRTEnvironment.h"
#include "system/QRTFileReplacement.h"
#include "system/QRTLibraries.h"
#include "system/QRTSystemFonts.h"

#include <algorithm>
#include <cstring>

#include <dlfcn.h>
#include <sys/wait.h>
#include <unistd.h>

// Defined but empty is not the same as missing: the text is empty rather than null, and the number
// is 0 rather than the default 7. QRTGetEnvValue returns 0 for a variable that exists.
TEST(Environment, AnEmptyVariableIsDefined)
{
    Sandbox box;
    box.Set("QRT_PROBE", "");
    EXPECT_STREQ(QRTGetEnv("QRT_PROBE"), "");
    EXPECT_EQ(QRTGetEnvValue("QRT_PROBE"), 0);
    EXPECT_EQ(QRTGetEnvNumber("QRT_PROBE", 7), 0);

    char* copy = nullptr;
    EXPECT_NE(QRTGetEnvValue("QRT_NOBODY_SETS_THIS", &copy), 0);
    EXPECT_EQ(copy, nullptr);
    EXPECT_EQ(QRTGetEnv(nullptr), nullptr);
    EXPECT_EQ(QRTGetEnvNumber("QRT_NOBODY_SETS_THIS", 7), 7);
}

TEST(Environment, TextsOutliveTheirVariable)
{
    Sandbox box;
    box.Set("QRT_PROBE", "first value, long enough to live on the heap");
    // The pointer is kept across a change of the variable, which must not free or overwrite the
    // text it leads to.
    const char* const first = QRTGetEnv("QRT_PROBE");
    box.Set("QRT_PROBE", "second");
    EXPECT_STREQ(first, "first value, long enough to live on the heap");
    EXPECT_STREQ(QRTGetEnv("QRT_PROBE"), "second");
}

TEST(Files, PathsAreJoinedByOneSlash)
{
    struct Case
    {
        // Backslashes become slashes, and the joint has exactly one slash whatever the two sides
        // bring. An empty folder adds none, so the name stays relative, and a null name gives the
        // folder alone.
        const char *folder, *name, *path;
    } cases[] = {
        {"a\\b", "c", "a/b/c"}, {"a/", "/c", "a/c"}, {"/", "c", "/c"}, {"", "c\\d", "c/d"}, {"a", nullptr, "a"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(QRTMakePath(c.folder, c.name), c.path);
}

TEST(Files, LinesOfEitherKindAndAnyLength)
{
    const std::string longLine(100'000, 'x');
    // Holds a line ending in CR LF, an empty one and a last one without any ending, which still
    // counts. The long line would not fit a small fixed buffer.
    std::istringstream stream("one\r\n\n" + longLine);
    std::string line;
    EXPECT_TRUE(QRTReadLine(stream, line) && line == "one");
    EXPECT_TRUE(QRTReadLine(stream, line) && line.empty());
    EXPECT_TRUE(QRTReadLine(stream, line) && line == longLine);
    EXPECT_FALSE(QRTReadLine(stream, line));
}

TEST(Files, AreReplacedWholeOrNotAtAll)
{
    Sandbox box;
    const std::string path = box.Write("old", "old"), large(10000, 'x');
    const auto names = [&] {
        std::vector<std::string> found;
        QRTReadDirectory(box.folder.c_str(), found);
        return found;
    };
    const auto write = [&](QRTFileReplacement& file, const std::string& text) {
        std::fwrite(text.data(), 1, text.size(), file.GetFile());
    };
    {
        // Never finished, so the old text has to stay and the new file must disappear with the
        // object.
        QRTFileReplacement givenUp(path.c_str());
        write(givenUp, "new");
    }
    {
        const FullDisk disk(5000);
        QRTFileReplacement tooLarge(path.c_str());
        // Nobody looks at what fwrite returns, so it is Finish that has to report the 10,000 bytes
        // that did not fit into 5000.
        write(tooLarge, large);
        EXPECT_EQ(tooLarge.Finish(), E_FAIL);
    }
    EXPECT_EQ(box.Read("old"), "old");
    EXPECT_EQ(names(), std::vector<std::string>{"old"});

    const pid_t killed = fork();
    if (killed == 0) {
        QRTFileReplacement file(path.c_str());
        write(file, large);
        // _exit neither flushes streams nor runs destructors, so the flush gets the text to disk
        // and the unfinished file stays behind as the second name.
        std::fflush(file.GetFile());
        _exit(0);
    }
    waitpid(killed, nullptr, 0);
    EXPECT_EQ(names().size(), 2u);
    // The replacement has to take over these permissions, which are read back as 0600 at the end.
    std::filesystem::permissions(path, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    std::filesystem::create_symlink("old", box.Path("link"));
    {
        // Two replacements of the same file are open at once, one of them through a link. Each
        // needs a file of its own to write to; second finishes earlier, so first has the last
        // word. The link must remain a link.
        QRTFileReplacement first(box.Path("link").c_str()), second(path.c_str());
        write(first, "first");
        write(second, "2");
        EXPECT_EQ(second.Finish(), S_OK);
        EXPECT_EQ(first.Finish(), S_OK);
    }
    EXPECT_EQ(box.Read("old"), "first");
    EXPECT_EQ(names(), (std::vector<std::string>{"link", "old"})) << "nothing is left of the killed one";
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));
}

TEST(Files, StayAsTheyAreInFoldersThatTakeNoNewOnes)
{
    const Sandbox box;
    const std::string path = box.Write("old", "old");
    std::filesystem::permissions(box.folder, std::filesystem::perms(0555));
    // The file itself may be written by anyone, so only the folder stands in the way. The
    // replacement must then refuse instead of writing in place.
    std::filesystem::permissions(path, std::filesystem::perms(0666));
    constexpr uid_t Nobody = 65534;
    const uid_t user = geteuid();
    // Permission bits do not stop root, so the test goes on as a user without rights.
    if (user == 0) { // who may write everywhere
        ASSERT_EQ(seteuid(Nobody), 0);
    }
    {
        QRTFileReplacement file(path.c_str());
        EXPECT_EQ(file.GetFile(), nullptr);
        EXPECT_EQ(file.Finish(), E_FAIL);
    }
    // Only the former user may change the folder back, so this comes before the permissions.
    ASSERT_EQ(seteuid(user), 0);
    std::filesystem::permissions(box.folder, std::filesystem::perms(0755));
    EXPECT_EQ(box.Read("old"), "old");
}

TEST(Files, MayHaveTheLongestNames)
{
    const Sandbox box;
    // 255 bytes is the longest name on common Linux file systems, so a temporary name cannot be
    // this one with something added. The first round creates the file and the second replaces it.
    std::string name(255, 'x');
    for (const char* const text : {"first", "second"}) {
        QRTFileReplacement file(box.Path(name).c_str());
        ASSERT_TRUE(file.GetFile());
        std::fputs(text, file.GetFile());
        EXPECT_EQ(file.Finish(), S_OK);
        EXPECT_EQ(box.Read(name), text);
    }
}

TEST(Files, DevicesAreWrittenInPlace)
{
    // Renaming a new file over the device would turn it into a regular one, so it has to be opened
    // directly. A folder and a path without a parent folder give no file at all.
    QRTFileReplacement null("/dev/null"), folder("/tmp"), nowhere("/nowhere/file");
    std::fputs("text", null.GetFile());
    EXPECT_EQ(null.Finish(), S_OK);
    EXPECT_FALSE(std::filesystem::is_regular_file("/dev/null"));
    for (QRTFileReplacement* const file : {&folder, &nowhere}) {
        EXPECT_EQ(file->GetFile(), nullptr);
        EXPECT_EQ(file->Finish(), E_FAIL);
    }
}

TEST(Files, RenamingNeverReplacesAndCopyingDoes)
{
    const Sandbox box;
    const std::string a = box.Write("a", "A"), b = box.Write("b", "B");
    EXPECT_TRUE(FAILED(QRTRenameFile(a.c_str(), b.c_str())));
    EXPECT_EQ(box.Read("b"), "B");
    // The source is given with a backslash, which must work as a slash does.
    EXPECT_EQ(QRTFCopy((box.folder + "\\a").c_str(), b.c_str()), S_OK);
    EXPECT_EQ(box.Read("b"), "A");
    const std::string large = box.Write("large", std::string(100000, 'x'));
    {
        // There is room for 70,000 of the 100,000 bytes, so the copy fails midway and must not
        // have touched its target.
        const FullDisk disk(70000);
        EXPECT_EQ(QRTFCopy(large.c_str(), b.c_str()), E_FAIL);
    }
    EXPECT_EQ(box.Read("b"), "A") << "a copy without room leaves the old file";
    EXPECT_EQ(QRTFCopy(large.c_str(), b.c_str()), S_OK);
    EXPECT_EQ(box.Read("b").size(), 100000u);
    EXPECT_EQ(QRTDeleteFile(large.c_str()), S_OK);
    EXPECT_EQ(QRTRenameFile(a.c_str(), box.Path("c").c_str()), S_OK);
    EXPECT_EQ(QRTDeleteFile(b.c_str()), S_OK);

    std::vector<std::string> names;
    EXPECT_EQ(QRTReadDirectory(box.folder.c_str(), names), 0);
    EXPECT_EQ(names, std::vector<std::string>{"c"});
    // The file was renamed to c, so this path leads nowhere and the call must report it.
    EXPECT_NE(QRTReadDirectory(a.c_str(), names), 0);
    // On Linux fopen accepts a folder for reading and only the reads fail, so the refusal has to
    // come from a check of its own.
    EXPECT_EQ(QRTOpenFile(box.folder.c_str(), "r"), nullptr) << "a folder holds nothing to read";
}

TEST(Files, AreFoundInTheVariablesFoldersThenInTheDataFolder)
{
    Sandbox box;
    box.Write("first/effect", "");
    box.Write("second/effect", "");
    box.Write("data/fonts/stroke", "");
    box.Write("secret", "");
    box.Set("QRTDataPath", box.Path("data"));
    // Both semicolon and colon separate folders; the empty entry and the missing folder drop out
    // of the list.
    box.Set("QRT_PROBE", box.Path("missing") + ";;" + box.Path("first") + ":" + box.Path("second"));
    EXPECT_EQ(QRTGetFolderList("QRT_PROBE"), (std::vector<std::string>{box.Path("first"), box.Path("second")}));

    struct Case
    {
        // The first folder wins over the second, and the data folder comes last. The file secret
        // exists one level above them, yet a path that climbs out is refused, and so is an
        // absolute one.
        const char *relative, *found;
    } cases[] = {
        {"effect", "first/effect"}, {"fonts\\stroke", "data/fonts/stroke"},
        {"nothing", nullptr},       {"../secret", nullptr},
        {"/etc/passwd", nullptr},   {nullptr, nullptr},
    };
    for (const Case& c : cases) {
        // Starts with a mark, so that the empty text expected after a failure must come from the
        // call.
        char path[512] = "?";
        const int result = QRTGetFilePathFromOfficialVariable("QRT_PROBE", c.relative, path, sizeof path);
        EXPECT_EQ(result == 0, c.found != nullptr);
        EXPECT_EQ(std::string(path), c.found ? box.Path(c.found) : "");
    }
    char small[8];
    // A buffer too small for the path counts as a failure, not as a reason to cut it short.
    EXPECT_NE(QRTGetFilePathFromOfficialVariable("QRT_PROBE", "effect", small, sizeof small), 0);
}

TEST(Files, TheTemporaryFolderIsPrivateAndKnownByItsName)
{
    namespace fs = std::filesystem;
    Sandbox box;
    box.Set("TMPDIR", box.folder);
    // Left over from outside, it could decide the folder in place of TMPDIR, as it does at the end
    // of this test.
    unsetenv("QRTTemp");
    const std::string usual = QRTGetTempDirectory();
    EXPECT_TRUE(usual.starts_with(box.folder) && usual.find("QRTTemp") != std::string::npos);
    EXPECT_EQ(fs::status(usual).permissions(), fs::perms::owner_all);

    // The usual folder gives way to a link of the same name that leads to a real folder. Others
    // could put one there beforehand, so it must not be used and another folder has to be
    // returned.
    fs::remove(usual);
    fs::create_directory(box.Path("elsewhere"));
    fs::create_directory_symlink(box.Path("elsewhere"), usual);
    EXPECT_NE(QRTGetTempDirectory(), usual) << "a link that somebody else left there";

    box.Set("TMPDIR", box.Path("gone"));
    EXPECT_TRUE(fs::is_directory(QRTGetTempDirectory())) << "beside a variable that is out of date";

    box.Set("QRTTemp", box.Path("mine"));
    // The variable names only the parent; both levels are made when they are missing.
    EXPECT_EQ(QRTGetTempDirectory(), box.Path("mine/QRTTemp"));
    EXPECT_TRUE(fs::is_directory(box.Path("mine/QRTTemp")));
}

TEST(Libraries, TheTableComesBeforeTheDisk)
{
    // Only the address matters: it stands for a function but is never called.
    int played = 0;
    QRTSetEntryPoint("QRTProbe", "Answer", &played);
    EXPECT_EQ(QRTGetFunctionAddress("QRTProbe.dll", "Answer"), &played);
    const LibraryHandler other = QRTGetEntryPoint("QRTProbe", "Other");
    EXPECT_EQ(other.function, nullptr);
    EXPECT_NE(other.library, nullptr) << "a played library counts as loaded";
    // Null takes an entry back. It was the only one of this library, which therefore no longer
    // counts as loaded.
    QRTSetEntryPoint("QRTProbe", "Answer", nullptr);
    EXPECT_EQ(QRTGetEntryPoint("QRTProbe").library, nullptr);

    QRTSetEntryPoint("QRTPlatform", "Answer", &played);
    EXPECT_EQ(QRTGetFunctionAddress("QRTPlatform", "Answer"), &played);
    EXPECT_NE(QRTGetFunctionAddress("QRTPlatform", "_Z8KORVADR6v"), nullptr) << "the rest of the library is there";
    QRTSetEntryPoint("QRTPlatform", "Answer", nullptr);
    // Here there is no entry to take back, so null makes one that hides the library's own
    // function. The second null further down removes that entry and the function is found again.
    QRTSetEntryPoint("QRTPlatform", "_Z8KORVADR6v", nullptr);
    EXPECT_EQ(QRTGetFunctionAddress("QRTPlatform", "_Z8KORVADR6v"), nullptr) << "as if the library lacked it";
    EXPECT_NE(QRTGetEntryPoint("QRTPlatform").library, nullptr);
    QRTSetEntryPoint("QRTPlatform", "_Z8KORVADR6v", nullptr);
    EXPECT_NE(QRTGetFunctionAddress("QRTPlatform", "_Z8KORVADR6v"), nullptr);
}

TEST(Libraries, AreFoundBesideOursOrInTheirFolder)
{
    const Sandbox box;
    const std::string name = box.Path("QRTLate");
    // The file does not exist yet. This failure must not be remembered, or the look-up at the end
    // would fail too.
    EXPECT_EQ(QRTGetEntryPoint(name.c_str()).library, nullptr);
    const LibraryHandler own = QRTGetEntryPoint("QRTPlatform.dll", "KORVADR6");
    ASSERT_NE(own.library, nullptr);

    Dl_info mathematics; // any small library will do
    // Tells which file cos was loaded from, so that the test can copy a library that is certain to
    // exist.
    ASSERT_NE(dladdr(dlsym(RTLD_DEFAULT, "cos"), &mathematics), 0);
    // The name is looked up without prefix or ending; lib and .so have to be added to its last
    // part, not to the whole path.
    std::filesystem::copy_file(mathematics.dli_fname, box.Path("libQRTLate.so"));
    EXPECT_NE(QRTGetFunctionAddress(name.c_str(), "cos"), nullptr) << "it appeared after a failed look-up";
}

TEST(Libraries, TheCatalogueKeepsTheLastEntry)
{
    // Starts with a mark, so that null after the failed search is the call's own doing.
    const char* library = "?";
    EXPECT_EQ(QRTSysGetLibNameFromCtlg("QRTProbeRep", "Stream", &library), E_FAIL);
    EXPECT_EQ(library, nullptr);
    QRTSysAddToCtlg("QRTProbeRep", "Stream", "First");
    QRTSysAddToCtlg("QRTProbeRep", "Stream", "Second");
    EXPECT_EQ(QRTSysGetLibNameFromCtlg("QRTProbeRep", "Stream", &library), S_OK);
    EXPECT_STREQ(library, "Second");
}

TEST(SystemFonts, HoldOutlinesAndMetrics)
{
    const std::vector<std::string> files = QRTListSystemFontFiles();
    const auto has = [&](const char* ending) {
        return std::any_of(files.begin(), files.end(), [&](const std::string& file) { return file.ends_with(ending); });
    };
    // The machine that runs this must have DejaVu Sans installed, and at least one file of each of
    // the other kinds.
    EXPECT_TRUE(has("DejaVuSans.ttf"));
    EXPECT_TRUE(has(".otf"));
    EXPECT_TRUE(has(".t1"));
    EXPECT_TRUE(has(".afm"));
    EXPECT_TRUE(std::is_sorted(files.begin(), files.end()));
}

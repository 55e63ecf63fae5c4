// Repositories of settings and preferences, their files, and the base of controllers.
#include "../Sandbox.h"
#include "../SecondProcess.h"
#include "system/QRTComponents.h"
#include "system/QRTRef.h"
#include "system/QRTSettingInfo.h"
#include "system/QRTSysParamMap.h"
#include "system/QRTSysPreferenceRepository.h"
#include "system/QRTSysSettingController.h"

#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <thread>
#include <vector>

#include <sys/wait.h>
#include <unistd.h>

namespace {

// Checks typed settings that a user's file lays over an administrator's, both in folders of the
// sandbox. WriteSetting changes the repository in memory, Commit marks the state that Rollback
// returns to, and SaveRepository brings the changes into the user's file. A repository is shared
// by name within the process, so each test takes names of its own and writes its starting files
// before it first asks for the repository. Later tests bring in other processes, threads, damaged
// files, the stricter preferences and the controller.
struct Settings : testing::Test
{
    Settings()
    {
        box.Set("QRTUserSettingPath", box.Path("user"));
        box.Set("QRTAdminSettingPath", box.Path("admin"));
    }
    // A missing key gives -1, because the value is left alone when nothing is read. The tests that
    // use it store no -1 themselves.
    static int ReadInt(const QRTSettingRepository& repository, const char* key)
    {
        int value = -1;
        repository.ReadSetting(key, &value, 1);
        return value;
    }

    Sandbox box;
};

// Values that a text form easily loses: a fraction without an exact binary form, the sign of zero,
// the smallest denormal, the largest float, infinity, and 16777217, which already becomes 16777216
// as a float.
const float oddFloats[] = {0.1f, -0.0f, 1e-45f, std::numeric_limits<float>::max(), INFINITY, 16777217.f};

} // namespace

TEST_F(Settings, NamesArePlainFileNames)
{
    for (const char* name : {"", "a/b", "..\\x", "a b"})
        EXPECT_EQ(QRTSettingRepository::GetRepository(name), nullptr) << name;
    EXPECT_EQ(QRTSettingRepository::GetRepository("Same"), QRTSettingRepository::GetRepository("Same"));
}

TEST_F(Settings, AreReadAsTheirTypeOnly)
{
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Types");
    const unsigned color[] = {1, 2, 0xFFFFFFFF};
    EXPECT_EQ(repository.WriteSetting("Bounding Box", color, 3), 3);
    // Unsigned values are kept as int, so 0xFFFFFFFF comes back as -1 below.
    EXPECT_EQ(repository.IsPresent("Bounding Box", "int"), 3);
    EXPECT_EQ(repository.IsPresent("Bounding Box", "float"), 0);
    int values[] = {7, 7, 7, 7};
    // There is room for four and three are stored: the result is the number read, and the fourth
    // element keeps its 7.
    EXPECT_EQ(repository.ReadSetting("Bounding Box", values, 4), 3);
    EXPECT_EQ(values[2], -1);
    EXPECT_EQ(values[3], 7);
    float number = 7;
    // A wrong type gives -1 and leaves the caller's buffer as it was.
    EXPECT_EQ(repository.ReadSetting("Bounding Box", &number, 1), -1);
    EXPECT_EQ(number, 7);

    const double one = 0.5;
    repository.WriteSetting("Bounding Box", &one, 1); // replaces value, count and type
    EXPECT_EQ(repository.IsPresent("Bounding Box", "int"), 0);
    EXPECT_EQ(repository.IsPresent("Bounding Box", "double"), 1);
}

TEST_F(Settings, RollBackResetAndLock)
{
    // A line holds key, type, state and values, parted by tabs. The L locks "fixed" at the
    // administrator's 20, so the user's 21 for it has no effect, while "given" takes the user's
    // 11.
    box.Write("admin/Steps.settings", "given\tint\tV\t10\nfixed\tint\tL\t20\n");
    box.Write("user/Steps.settings", "given\tint\tV\t11\nfixed\tint\tV\t21\n");
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Steps");
    const auto write = [&](const char* key, int value) { return repository.WriteSetting(key, &value, 1); };
    const auto expect = [&](const char* when, int given, int fixed, int own) {
        EXPECT_EQ(ReadInt(repository, "given"), given) << when;
        EXPECT_EQ(ReadInt(repository, "fixed"), fixed) << when;
        EXPECT_EQ(ReadInt(repository, "own"), own) << when;
    };
    expect("at first", 11, 20, -1);

    EXPECT_EQ(write("fixed", 22), -1);
    // A lock from the administrator's file cannot be lifted here, unlike the one that this test
    // sets on "own" further down.
    EXPECT_EQ(repository.Unlock("fixed"), E_ACCESSDENIED);
    write("own", 1);
    expect("written", 11, 20, 1);
    repository.Commit();
    write("own", 2);
    write("given", 12);
    repository.Lock("own");
    // Goes back to the last Commit: "own" returns from 2 to 1 and "given" from 12 to 11.
    repository.Rollback();
    expect("rolled back", 11, 20, 1);
    char lock = '?';
    repository.GetLock("own", lock);
    EXPECT_EQ(lock, 'L') << "locks don't roll back";
    EXPECT_EQ(write("own", 3), -1);

    // Only the named keys are reset, so "own" keeps its 1, and a key that nobody knows does no
    // harm to the others.
    const char* const keys[] = {"given", "unheard of"};
    repository.ResetToAdminValues(keys, 2);
    expect("reset in part", 10, 20, 1);
    // Without keys every value of the user goes: "given" falls back to the administrator's 10, and
    // "own", which the administrator does not have, disappears.
    repository.ResetToAdminValues();
    expect("reset", 10, 20, -1);
    // A reset is a change like any other until it is committed, so it can be rolled back.
    repository.Rollback();
    expect("rolled back again", 11, 20, 1);
    EXPECT_EQ(repository.Unlock("own"), S_OK);
    EXPECT_EQ(write("own", 3), 1);
}

// The body of the second process, started by reader.Run() in the next test. What it finds must
// have come through the file.
const SecondProcess reader("reader", [] {
    const QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Saved");
    float floats[std::size(oddFloats)];
    ASSERT_EQ(repository.ReadSetting("odd floats", floats, std::size(floats)), static_cast<int>(std::size(floats)));
    // Compared bit by bit, because -0.0f == 0.0f would hide a lost sign.
    for (std::size_t i = 0; i < std::size(floats); ++i)
        EXPECT_EQ(std::bit_cast<unsigned>(floats[i]), std::bit_cast<unsigned>(oddFloats[i]));
    // The texts start as "?", so the empty one in the middle must really have been read.
    QRTString texts[3] = {"?", "?", "?"};
    EXPECT_EQ(repository.ReadSetting("tab\there", texts, 3), 3);
    EXPECT_EQ(texts[0], "two\nlines\\n");
    EXPECT_EQ(texts[1], "");
    EXPECT_EQ(texts[2], "\xC3\xBC");
    EXPECT_EQ(repository.IsPresent("late", "int"), 0) << "committed, not saved";
    char lock = '?';
    repository.GetLock("odd floats", lock);
    EXPECT_EQ(lock, 'L');
});

TEST_F(Settings, ASecondProcessReadsWhatWasSaved)
{
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Saved");
    repository.WriteSetting("odd floats", oddFloats, std::size(oddFloats));
    // The first text holds a real line break and also a backslash followed by n, which must not
    // become the same thing in the file. The key below holds a tab, the character that parts the
    // fields.
    const QRTString texts[] = {"two\nlines\\n", "", "\xC3\xBC"};
    repository.WriteSetting("tab\there", texts, 3);
    repository.Lock("odd floats");
    ASSERT_EQ(repository.SaveRepository(), S_OK);
    // Written after the save and then only committed, so it stays in this process and the reader
    // must not see it.
    const int late = 5;
    repository.WriteSetting("late", &late, 1);
    repository.Commit();
    EXPECT_EQ(reader.Run(), 0);
}

TEST_F(Settings, ProcessesThatSaveAtOnceKeepEachOthersChanges)
{
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("AtOnce");
    const auto save = [&](const std::string& key, int value) {
        repository.WriteSetting(key.c_str(), &value, 1);
        return repository.SaveRepository();
    };
    save("untouched", 1);
    save("reset elsewhere", 1);
    constexpr int Count = 8;
    std::vector<pid_t> others(Count);
    // Each child starts with a copy of the repository as it stands here. When it saves, the file
    // may already hold the keys of others, so a save has to merge its own changes into the file
    // instead of writing its whole view over it.
    for (int i = 0; i < Count; ++i)
        if ((others[i] = fork()) == 0) {
            // The parent still has this key in memory, yet its own save below must not bring it
            // back.
            repository.ResetToAdminValues(std::array{"reset elsewhere"}.data(), 1);
            // _exit ends the child at once, so it neither goes on with the tests nor runs the exit
            // handlers inherited from the parent.
            _exit(save("common", i) == S_OK && save("own" + std::to_string(i), i) == S_OK ? 0 : 1);
        }
    for (const pid_t other : others) {
        int status = -1;
        waitpid(other, &status, 0);
        EXPECT_EQ(status, 0);
    }
    // All children have ended by now, so this value of "common" is the last one and the expected
    // file is certain.
    EXPECT_EQ(save("common", 9), S_OK);
    // The lines stand in the order of their keys: common, own0 to own7, untouched.
    std::string expected = "common\tint\tV\t9\n";
    for (int i = 0; i < Count; ++i)
        expected += "own" + std::to_string(i) + "\tint\tV\t" + std::to_string(i) + "\n";
    EXPECT_EQ(box.Read("user/AtOnce.settings"), expected + "untouched\tint\tV\t1\n");
}

TEST_F(Settings, ADamagedFileGivesWhatCanBeRead)
{
    // Each bad line fails in its own way: no number, a number too large for int, an unknown type,
    // an unknown state, an unknown escape, null bytes, empty fields, and an end cut off in the
    // middle. None of them may cost the lines around it.
    box.Write("user/Damaged.settings", std::string("good\tint\tV\t1\n") + "letters\tint\tV\tabc\n" +
                                           "huge\tint\tV\t99999999999\n" + "type\tnumber\tV\t1\n" +
                                           "lock\tint\tX\t1\n" + "escape\tstring\tV\t\\q\n" + std::string(3, '\0') +
                                           "\n\n\t\t\t\n" + "last\tint\tV\t2\ncut\tfl");
    const QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Damaged");
    for (const char* key : {"letters", "huge", "type", "lock", "cut"})
        EXPECT_EQ(repository.IsPresent(key, "int"), 0) << key;
    EXPECT_EQ(repository.IsPresent("escape", "string"), 0);
    // The sum is 3 only if both were read as 1 and 2, since a missing one would count as -1.
    EXPECT_EQ(ReadInt(repository, "good") + ReadInt(repository, "last"), 3);
}

TEST_F(Settings, WhatThisVersionCantReadIsKept)
{
    // An unknown type, a line without fields, an int written as 1e3 and an unknown state: none can
    // be read as a setting, but all must survive a save.
    const std::string foreign = "color\trgb\tL\t1\t2\nno line at all\nnumber\tint\tV\t1e3\nrules\tint\tX\t1\n";
    box.Write("admin/Foreign.settings", "number\tint\tV\t5\n");
    box.Write("user/Foreign.settings", foreign + "own\tint\tV\t1\n");
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Foreign");
    const int value = 2;
    EXPECT_EQ(ReadInt(repository, "number"), 5) << "the administrator's can be read";
    EXPECT_EQ(repository.WriteSetting("color", &value, 1), -1) << "locked all the same";
    repository.WriteSetting("own", &value, 1);
    EXPECT_EQ(repository.SaveRepository(), S_OK);
    // The unreadable lines come back unchanged and are sorted in with the others, so "own" moves
    // before "rules".
    EXPECT_EQ(box.Read("user/Foreign.settings"), "color\trgb\tL\t1\t2\nno line at all\nnumber\tint\tV\t1e3\n"
                                                 "own\tint\tV\t2\nrules\tint\tX\t1\n");
    // The reset removes "own" but not the foreign lines. Unlock turns only the L of "color" into
    // V, and the write replaces the unreadable value of "number".
    repository.ResetToAdminValues();
    repository.Unlock("color");
    repository.WriteSetting("number", &value, 1);
    EXPECT_EQ(repository.SaveRepository(), S_OK);
    EXPECT_EQ(box.Read("user/Foreign.settings"), "color\trgb\tV\t1\t2\nno line at all\nnumber\tint\tV\t2\n"
                                                 "rules\tint\tX\t1\n");
}

TEST_F(Settings, AFileThatCantBeReadIsLeftAlone)
{
    box.Write("user/keep", "");
    std::filesystem::create_directories(box.Path("user/Folder.settings"));
    std::filesystem::create_symlink("/proc/self/mem", box.Path("user/Broken.settings")); // opens, and fails midway
    for (const char* name : {"Folder", "Broken"}) {
        QRTSettingRepository& repository = *QRTSettingRepository::GetRepository(name);
        const int value = 1;
        repository.WriteSetting("key", &value, 1);
        // If the present content cannot be read, a save would lose it, so it must fail. The check
        // after the loop shows that the link was not replaced by a new file.
        EXPECT_EQ(repository.SaveRepository(), E_FAIL) << name;
    }
    EXPECT_TRUE(std::filesystem::is_symlink(box.Path("user/Broken.settings")));
}

TEST_F(Settings, AnEmptiedFileIsFilledAgain)
{
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Emptied");
    const int value = 1;
    repository.WriteSetting("key", &value, 1);
    repository.SaveRepository();
    box.Write("user/Emptied.settings", "");
    // A file without a byte counts as lost, so the save writes "key" again although it has not
    // changed since the last one. The single line break further down is content and is respected.
    EXPECT_EQ(repository.SaveRepository(), S_OK);
    EXPECT_EQ(box.Read("user/Emptied.settings"), "key\tint\tV\t1\n");
    box.Write("user/Emptied.settings", "\n"); // another process has reset them all
    EXPECT_EQ(repository.SaveRepository(), S_OK);
    EXPECT_EQ(box.Read("user/Emptied.settings"), "\n");
}

TEST_F(Settings, SeveralThreadsShareARepository)
{
    std::vector<std::thread> threads;
    for (int number = 0; number < 8; ++number)
        threads.emplace_back([number] {
            QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Shared");
            const std::string own = "key" + std::to_string(number);
            for (int i = 1; i <= 200; ++i) {
                // Both elements are equal in every write, so a read that gives two different
                // numbers has met a write half done.
                const int pair[] = {i, i};
                repository.WriteSetting("common", pair, 2);
                repository.WriteSetting(own.c_str(), pair, 2);
                int read[2] = {};
                EXPECT_EQ(repository.ReadSetting("common", read, 2), 2);
                EXPECT_EQ(read[0], read[1]);
                // The last save comes at i = 200, after the thread's final write, so its own key
                // must stand in the file with 200.
                if (i % 50 == 0) {
                    EXPECT_EQ(repository.SaveRepository(), S_OK);
                }
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    const std::string saved = box.Read("user/Shared.settings");
    for (int number = 0; number < 8; ++number)
        EXPECT_NE(saved.find("key" + std::to_string(number) + "\tint\tV\t200\t200\n"), std::string::npos) << saved;
}

TEST_F(Settings, PreferencesAreStrictAboutTypes)
{
    QRTSysPreferenceRepository& repository = *QRTSysPreferenceRepository::GetPreferenceRepository("Tree");
    const unsigned value = 3;
    EXPECT_EQ(repository.WritePreference("a.b", &value), S_OK);
    // Preferences keep unsigned apart from int, where settings treat them as one. The file writes
    // the type as "unsigned", while the query asks for "unsigned int".
    EXPECT_EQ(repository.IsPresent("a.b", "unsigned int"), 1);
    EXPECT_EQ(repository.IsPresent("a.b", "int"), 0);
    unsigned read[2] = {};
    int other = 7;
    EXPECT_EQ(repository.ReadPreference("a.b", read), S_OK);
    // The count must fit as well: two values asked of a single one is a failure here, not a
    // shorter read as with settings.
    EXPECT_EQ(repository.ReadPreference("a.b", read, 2), E_FAIL);
    EXPECT_EQ(repository.ReadPreference("a.b", &other), E_FAIL);
    EXPECT_EQ(other, 7);
    EXPECT_EQ(repository.SaveRepository(), S_OK);
    EXPECT_EQ(box.Read("user/Tree.preferences"), "a.b\tunsigned\tV\t3\n");
    EXPECT_EQ(repository.DelPreference("a.b"), S_OK);
    // S_FALSE tells that there was nothing left to delete.
    EXPECT_EQ(repository.DelPreference("a.b"), S_FALSE);
}

TEST_F(Settings, AControllerMapsItsParameters)
{
    QRTSysParamMap* maps = nullptr;
    // Pairs of a parameter's name and the key of its setting, closed by a null.
    const char* const names[] = {"BackgroundRGB", "Background", nullptr};
    const QRTSysParamMap map(&maps, names);
    {
        const char* const passing[] = {"Passing", "P", nullptr};
        const QRTSysParamMap other(&maps, passing);
    }
    // Each map enters itself in the list behind "maps" and leaves it when destroyed, so after the
    // inner scope only the outer map is left.
    ASSERT_EQ(maps, &map);

    box.Write("admin/Controlled.settings", "Background\tint\tV\t5\n");
    const auto controller = QRTMake<QRTSysSettingController>("Controlled");
    controller->SetParamMaps(maps);
    int value = 6;
    EXPECT_EQ(controller->WriteAttr("Background", &value, 1), 1);
    EXPECT_EQ(controller->WriteAttr("Plain", &value, 1), 1);
    controller->Lock("Background");
    QRTSettingInfo info;
    EXPECT_EQ(controller->GetInfo("Background", &info), S_OK);
    EXPECT_EQ(info.GetLock(), 'L');
    EXPECT_EQ(controller->GetInfo("Background", nullptr), S_OK);

    void* out = nullptr;
    ASSERT_EQ(controller->QueryInterface(QRTISysSettingController::ClassId(), &out), S_OK);
    const auto offered = QRTRef<QRTISysSettingController>::Take(static_cast<QRTISysSettingController*>(out));
    // The map turns "BackgroundRGB" into "Background", which returns to the administrator's 5
    // although the user has locked it. "Plain" is in no map and serves as the key itself; without
    // an administrator's value it is gone, so reading it gives -1.
    const char* const parameters[] = {"BackgroundRGB", "Plain"};
    EXPECT_EQ(offered->ResetToAdminValues(parameters, 2), S_OK);
    EXPECT_EQ(ReadInt(*QRTSettingRepository::GetRepository("Controlled"), "Background"), 5);
    EXPECT_EQ(controller->ReadAttr("Plain", &value, 1), -1);
}

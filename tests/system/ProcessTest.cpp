// Traces, the log, timers, memory, and what happens when the process ends.
#include "../Sandbox.h"
#include "system/QRTProcess.h"
#include "system/QRTTimes.h"
#include "system/QRTTrace.h"

#include <thread>
#include <vector>

// Checks what a running process tells about itself and how it ends: traces, the log hook, timers,
// memory figures, the stack and the calls made on exit. The log hook and the development stage
// belong to the whole process, so the tests that change them put them back. The exit tests run in
// child processes, which are judged by their exit code and by what they print to stderr.
TEST(Trace, PrintsOnlyWhatWasAskedForInTheDevelopmentStage)
{
    Sandbox box;
    // A trace made before QRT_TRACES is set must not settle the answer for those of the same name
    // made afterwards.
    const QRTTrace before("Probe", "made before anybody asked");
    box.Set("QRT_TRACES", "Other;Probe");
    const QRTTrace probe("Probe", "a probe"), same("Probe", nullptr), third("Third", "not asked for");
    const int former = *QRTVisIAmInDevStage;

    *QRTVisIAmInDevStage = 1;
    EXPECT_TRUE(probe.IsActive() && same.IsActive() && !third.IsActive());
    testing::internal::CaptureStderr();
    probe.Print("%d %s\n", 7, "passes");
    third.Print("nothing\n");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "7 passes\n");

    *QRTVisIAmInDevStage = 0;
    EXPECT_FALSE(probe.IsActive() || QRTIsInDevelopmentStage());
    *QRTVisIAmInDevStage = former;
}

TEST(Log, GoesToTheHook)
{
    static std::vector<std::string> lines;
    QRTSetLogHook([](const char* kind, const char* text) { lines.push_back(std::string(kind) + ": " + text); });
    QRTSysLogAbend("out of paper");
    QRTSysCheckFailure("count > 0", "Printer.cpp");
    QRTSetLogHook(nullptr);
    EXPECT_EQ(lines,
              (std::vector<std::string>{"abend: out of paper", "check: Check failed: count > 0 in Printer.cpp"}));
}

TEST(Times, MeasureFromTheirStart)
{
    unsigned first = 0, second = 0, cpu = 9, elapsed = 9;
    ASSERT_EQ(QRTResetTimes(first), 0);
    ASSERT_EQ(QRTResetTimes(second, "second"), 0);
    EXPECT_NE(first, second);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(QRTGetTimes(first, cpu, elapsed), 0);
    // The bound is 19 for a sleep of 20 milliseconds, so a timer that rounds down still passes.
    EXPECT_GE(elapsed, 19u);
    EXPECT_EQ(QRTReleaseTimes(first), 0);
    EXPECT_LT(QRTGetTimes(first, cpu, elapsed), 0);
    // A released timer fails and sets both figures to zero, instead of leaving the earlier ones in
    // place.
    EXPECT_EQ(cpu + elapsed, 0u);
    EXPECT_EQ(QRTReleaseTimes(second), 0);
}

TEST(Process, KnowsItsMemory)
{
    std::uint64_t physical, allocated, peak, available, unused, swap, swapFree;
    ASSERT_EQ(QRTGetMemoryInfo(physical, allocated, peak, available, unused, swap, swapFree), 0);
    EXPECT_GT(allocated, unused);
    EXPECT_GE(peak, allocated);
    EXPECT_GT(physical, available);
    EXPECT_GE(swap, swapFree);
}

TEST(Process, PrintsItsStack)
{
    std::FILE* const file = std::tmpfile();
    QRTBasicStackTrace(file, 3);
    std::rewind(file);
    int lines = 0;
    for (int c; (c = std::fgetc(file)) != EOF;)
        lines += c == '\n';
    std::fclose(file);
    EXPECT_EQ(lines, 3);
}

namespace {

/// Prints the exit code when the globals of this program end, as leak reports do.
struct LastWord
{
    // Off by default, so that only the child processes that switch it on print a code.
    bool isWanted = false;
    ~LastWord()
    {
        int code = -1;
        if (isWanted && QRTGetExitCode(code) == 0)
            std::fprintf(stderr, "%d ", code);
    }
} lastWord;

void Print(const char* text)
{
    std::fputs(text, stderr);
}

} // namespace

TEST(ProcessDeathTest, EndsLevelByLevelAndKnowsItsCode)
{
    int code = 0;
    EXPECT_NE(QRTGetExitCode(code), 0) << "not while it runs";
    EXPECT_EXIT(
        {
            lastWord.isWanted = true;
            QRTCallOnExit([] { Print("third "); }, 3);
            QRTCallOnExit(
                [] {
                    // The call of level 2 is entered while level 1 is already running, and still
                    // comes before level 3, which was entered first.
                    Print("first ");
                    QRTCallOnExit([] { Print("second "); }, 2);
                },
                1);
            std::exit(5);
        },
        testing::ExitedWithCode(5), "first second third 5 $");
    // A call that ends the process itself replaces the code: 72 wins over the 0 given to
    // std::exit.
    EXPECT_EXIT(
        {
            QRTCallOnExit([] { QRTExit(72); }, 0);
            std::exit(0);
        },
        testing::ExitedWithCode(72), "");
    EXPECT_EXIT(
        {
            lastWord.isWanted = true; // nobody entered a call
            std::exit(6);
        },
        testing::ExitedWithCode(6), "^6 $");
}

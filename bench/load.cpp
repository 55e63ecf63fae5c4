// What loading the library costs a program: the whole life of a process that does nothing else, and of one without it.
#include "settings/QRTVisTraces.h"

#include <benchmark/benchmark.h>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

void Run(benchmark::State& state, const char* program, const char* argument)
{
    posix_spawn_file_actions_t quiet;
    posix_spawn_file_actions_init(&quiet);
    posix_spawn_file_actions_addopen(&quiet, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    char* arguments[] = {const_cast<char*>(program), const_cast<char*>(argument), nullptr};
    for (auto _ : state) {
        pid_t process;
        int status = -1;
        if (posix_spawn(&process, program, &quiet, nullptr, arguments, environ) != 0 ||
            waitpid(process, &status, 0) != process || status != 0)
            state.SkipWithError("the program did not run");
    }
    posix_spawn_file_actions_destroy(&quiet);
}

void ProcessWithTheLibrary(benchmark::State& state)
{
    if (!dbgQRTVisMaterial) // also binds this program to the library
        state.SkipWithError("the library was not loaded");
    Run(state, "/proc/self/exe", "--benchmark_list_tests=true");
}

void ProcessWithoutIt(benchmark::State& state)
{
    Run(state, "/bin/true", nullptr);
}

BENCHMARK(ProcessWithTheLibrary)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ProcessWithoutIt)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

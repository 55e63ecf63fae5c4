#include "system/QRTProcess.h"
#include "system/Account.h"
#include "system/KeptText.h"
#include "system/Log.h"
#include "system/QRTEnvironment.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <map>
#include <memory>
#include <mutex>

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <pwd.h>
#include <sys/resource.h>
#include <sys/sysinfo.h>
#include <unistd.h>

using namespace QRTInternal;

const char* QRTVisLogFile = nullptr;

namespace {

std::atomic<void (*)(const char*, const char*)> logHook = nullptr;

std::atomic<int>& GetBatchMode()
{
    static std::atomic<int> mode = std::clamp(QRTGetEnvNumber("QRTBatchMode"), 0, 2);
    return mode;
}

/// What is left to do at the end of the process.
struct ExitCalls
{
    std::mutex mutex;
    std::multimap<int, void (*)()> byLevel;
    std::atomic<bool> isEnding = false;
    std::atomic<int> code = 0;
};

ExitCalls& GetExitCalls()
{
    static ExitCalls& calls = *new ExitCalls;
    return calls;
}

void NoteExitCode(int code)
{
    ExitCalls& calls = GetExitCalls();
    calls.code = code;
    calls.isEnding = true;
}

void RunExitCalls(int code, void*)
{
    NoteExitCode(code);
    ExitCalls& calls = GetExitCalls();
    std::unique_lock lock(calls.mutex);
    while (!calls.byLevel.empty()) { // a call may enter another one
        void (*const function)() = calls.byLevel.extract(calls.byLevel.begin()).mapped();
        lock.unlock();
        function();
        lock.lock();
    }
}

/// The end of a process begins with the objects of the thread that ends it. A handler that is entered then runs before
/// all others, and before the ends of all globals, and is told the exit code.
struct FirstAtExit
{
    ~FirstAtExit() { on_exit(RunExitCalls, nullptr); }
    bool IsReady() const { return true; }
};
thread_local const FirstAtExit firstAtExit;
[[maybe_unused]] const bool isReady = firstAtExit.IsReady(); // of the main thread, which loads the library

/// A value of /proc/meminfo in bytes, or 0.
std::uint64_t GetMachineMemory(std::string_view name)
{
    std::ifstream file("/proc/meminfo");
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(name) && line[name.size()] == ':')
            return std::strtoull(line.c_str() + name.size() + 1, nullptr, 10) * 1024;
    return 0;
}

/// The process's own pages, without those of files.
std::uint64_t GetOwnMemory()
{
    std::uint64_t size = 0, resident = 0, shared = 0;
    std::ifstream("/proc/self/statm") >> size >> resident >> shared;
    return (resident - std::min(resident, shared)) * static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
}

} // namespace

void QRTInternal::QRTLog(const char* kind, const char* text)
{
    if (const auto hook = logHook.load())
        hook(kind, text);
    else
        std::fprintf(stderr, "%s\n", text);
}

void QRTSysLogAbend(const char* text)
{
    QRTLog("abend", text ? text : "");
}

void QRTSysCheckFailure(const char* expression, const char* source)
{
    const std::string text = std::string("Check failed: ") + (expression ? expression : "") + " in " +
                             (source ? source : "an unnamed source");
    QRTLog("check", text.c_str());
}

void QRTSetLogHook(void (*hook)(const char* kind, const char* text))
{
    logHook = hook;
}

void QRTBasicStackTrace(std::FILE* to, int frames)
{
    constexpr int Most = 256;
    void* addresses[Most];
    const int count = backtrace(addresses, std::clamp(frames, 0, Most - 1) + 1);
    for (int i = 1; i < count; ++i) { // the first one is this function
        Dl_info symbol{};
        dladdr(addresses[i], &symbol);
        int failure = 0;
        const std::unique_ptr<char, decltype(&std::free)> readable(
            symbol.dli_sname ? abi::__cxa_demangle(symbol.dli_sname, nullptr, nullptr, &failure) : nullptr, std::free);
        const char* const name = readable ? readable.get() : symbol.dli_sname ? symbol.dli_sname : "?";
        std::fprintf(to ? to : stderr, "%2d %p %s (%s)\n", i, addresses[i], name,
                     symbol.dli_fname ? symbol.dli_fname : "?");
    }
}

int QRTSysGetBatchMode()
{
    return GetBatchMode();
}

void QRTSysSetBatchMode(int mode)
{
    GetBatchMode() = std::clamp(mode, 0, 2);
}

void QRTCallOnExit(void (*function)(), int level)
{
    if (!function)
        return;
    ExitCalls& calls = GetExitCalls();
    const std::lock_guard lock(calls.mutex);
    calls.byLevel.emplace(level, function);
    on_exit(RunExitCalls, nullptr); // for a process that another thread ends
}

int QRTGetExitCode(int& code)
{
    const ExitCalls& calls = GetExitCalls();
    if (!calls.isEnding)
        return -1;
    code = calls.code;
    return 0;
}

void QRTExit(int code)
{
    std::cout.flush();
    std::cerr.flush();
    std::fflush(nullptr);
    _exit(code);
}

int KORVADR6()
{
    return 1; // allowed: it also has to be asked for
}

Account QRTInternal::QRTGetAccount()
{
    passwd entry, *found = nullptr;
    char buffer[4096];
    if (getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found) == 0 && found)
        return {found->pw_name, found->pw_dir};
    return {};
}

const char* QRTGetLoginName()
{
    if (const Account account = QRTGetAccount(); !account.name.empty())
        return QRTKeepText(account.name);
    const char* const user = QRTGetEnv("USER");
    return user ? user : "";
}

int QRTGetMemoryInfo(std::uint64_t& physical, std::uint64_t& allocated, std::uint64_t& peak, std::uint64_t& available,
                     std::uint64_t& unused, std::uint64_t& swap, std::uint64_t& swapFree)
{
    physical = allocated = peak = available = unused = swap = swapFree = 0;
    struct sysinfo machine;
    rusage process;
    if (sysinfo(&machine) != 0 || getrusage(RUSAGE_SELF, &process) != 0)
        return E_FAIL;
    physical = static_cast<std::uint64_t>(machine.totalram) * machine.mem_unit;
    swap = static_cast<std::uint64_t>(machine.totalswap) * machine.mem_unit;
    swapFree = static_cast<std::uint64_t>(machine.freeswap) * machine.mem_unit;
    available = GetMachineMemory("MemAvailable");
    // What the kernel counts: an allocator's own figures take a walk through all that was freed.
    allocated = GetOwnMemory();
    peak = std::max(allocated, static_cast<std::uint64_t>(process.ru_maxrss) * 1024);
    return S_OK;
}

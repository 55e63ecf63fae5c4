#pragma once

#include <ctime>
#include <fstream>
#include <malloc.h>
#include <unistd.h>

class Stopwatch
{
public:
    double GetMilliseconds() const { return 1000 * (GetTime() - _start); }

private:
    static double GetTime()
    {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
    }
    const double _start = GetTime();
};

/// What this process holds, in bytes. Mesa keeps the card's memory in it too.
inline double GetMemory()
{
    malloc_trim(0);
    std::size_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE));
}

#pragma once

#include "opengl/gl/CardContext.h"
#include "opengl/gl/Program.h"
#include "system/Lasting.h"

#include <chrono>
#include <map>
#include <mutex>
#include <thread>
#include <tuple>

namespace QRTInternal {

/// Programs by what they are for, each made when somebody needs it first. `Known` is a Program, or holds one as `program`
/// beside the places of what it is told. One that can't be made is tried again after a while: memory may have been short.
///
/// All contexts share them. But what a program is told holds everywhere, so that threads have their own ones, and leave them to the
/// next thread of their number.
template <class Key, class Known>
class ProgramCache
{
public:
    /// What `make` answers, once it has a name. It stays where it is.
    template <class Make>
    static const Known& Get(const Key& key, Make make)
    {
        Entry& entry = GetEntry(key);
        if (GetName(entry.known) || Clock::now() < entry.nextTry)
            return entry.known;
        entry.known = make();
        entry.rest *= 2; // a wrong text must not hold up each frame
        entry.nextTry = Clock::now() + entry.rest;
        return entry.known;
    }

private:
    using Clock = std::chrono::steady_clock;
    struct Entry
    {
        Known known{};
        std::chrono::milliseconds rest{50};
        Clock::time_point nextTry;
    };
    struct Entries
    {
        std::mutex mutex;
        std::map<std::tuple<std::thread::id, std::uint32_t, Key>, Entry> all;
    };

    static Entry& GetEntry(const Key& key)
    {
        static Lasting<Entries> entries;
        const std::lock_guard lock((*entries).mutex);
        return (*entries).all[{std::this_thread::get_id(), CardContext::GetGeneration(), key}];
    }

    static GLuint GetName(const Program& program) { return program.GetName(); }
    template <class Holder>
    static GLuint GetName(const Holder& holder)
    {
        return holder.program.GetName();
    }
};

} // namespace QRTInternal

#pragma once

#include "opengl/gl/Program.h"

#include <chrono>
#include <map>
#include <utility>

namespace QRTInternal {

/// Programs by what they are for, each made when somebody needs it first. `Known` is a Program, or holds one as `program`
/// beside the places of what it is told. One that can't be made is tried again after a while: memory may have been short.
///
/// Each context has its own, though contexts can share programs: software renderers miss what another context told one meanwhile.
/// Drivers link the same texts but once, and keep the result.
template <class Key, class Known>
class ProgramCache
{
public:
    /// What `make` answers, once it has a name. It stays where it is.
    template <class Make>
    const Known& Get(const Key& key, Make make)
    {
        const auto found = _entries.find(key);
        if (found != _entries.end() && (GetName(found->second.known) || Clock::now() < found->second.nextTry))
            return found->second.known;
        Known made = make(); // where that throws nothing is entered
        Entry& entry = _entries[key];
        entry.known = std::move(made);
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

    static GLuint GetName(const Program& program) { return program.GetName(); }
    template <class Holder>
    static GLuint GetName(const Holder& holder)
    {
        return holder.program.GetName();
    }

    std::map<Key, Entry> _entries;
};

} // namespace QRTInternal

/*
 * Checks that a cache hands out a program whose name is 0 only for a while and then makes it anew,
 * whereas one with another name comes back as the same object.
 */
#include "opengl/gl/ProgramCache.h"

#include <gtest/gtest.h>

#include <new>
#include <thread>

using namespace QRTInternal;

namespace {

struct Known
{
    struct
    {
        GLuint name = 0;
        GLuint GetName() const { return name; }
    } program;
};

} // namespace

/// Whether memory is missing here or in the driver, it may be there later.
TEST(ProgramCache, TriesAgainWhatCouldNotBeMade)
{
    ProgramCache<int, Known> cache;
    int tries = 0;
    const auto make = [&](GLuint name) { return [&tries, name] { return ++tries, Known{{name}}; }; };
    EXPECT_THROW(cache.Get(1, []() -> Known { throw std::bad_alloc(); }), std::bad_alloc);
    EXPECT_EQ(cache.Get(1, make(0)).program.name, 0u);
    EXPECT_EQ(cache.Get(1, make(7)).program.name, 0u) << "not in the same frame";
    EXPECT_EQ(tries, 1);
    // Long enough for the nameless entry to run out; asked at once, the cache didn't even call
    // make(7).
    std::this_thread::sleep_for(std::chrono::milliseconds(110));
    const Known& known = cache.Get(1, make(7));
    EXPECT_EQ(known.program.name, 7u);
    EXPECT_EQ(&cache.Get(1, make(8)), &known);
    EXPECT_EQ(tries, 2);
}

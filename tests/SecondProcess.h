#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>

/// What a test does in a second process of its program, with the variables of that moment:
///     const SecondProcess reader("reader", [] { EXPECT_EQ(...); });
///     TEST(...) { ...; EXPECT_EQ(reader.Run(), 0); }
/// It is a test in that process only, so nobody else lists or runs it.
class SecondProcess
{
public:
    SecondProcess(const char* name, void (*body)()) : _name(name)
    {
        const char* const asked = std::getenv(Variable);
        if (asked && std::string_view(asked) == name)
            testing::RegisterTest("SecondProcess", name, nullptr, nullptr, __FILE__, __LINE__,
                                  [body]() -> testing::Test* { return new Test(body); });
    }

    static bool IsThis() { return std::getenv(Variable) != nullptr; }
    int Run() const ///< 0: all its expectations were met
    {
        const std::string program = std::filesystem::read_symlink("/proc/self/exe");
        const std::string call = Variable + ("=" + _name) + " '" + program + "' --gtest_filter=SecondProcess." + _name;
        return std::system((call + " >&2").c_str());
    }

private:
    static constexpr const char* Variable = "QRT_SECOND_PROCESS";

    struct Test : testing::Test
    {
        explicit Test(void (*body)()) : body(body) {}
        void TestBody() override { body(); }
        void (*const body)();
    };

    const std::string _name;
};

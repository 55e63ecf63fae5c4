#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <string>

/// Switches the process to a locale with a decimal comma for the time of a test. The build makes it beside the
/// test programs, so no machine needs to have it installed.
class CommaLocale : public testing::Test
{
protected:
    void SetUp() override
    {
        _former = std::setlocale(LC_ALL, nullptr);
        const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
        setenv("LOCPATH", (program.parent_path() / "../locales").c_str(), 1);
        const bool hasComma = std::setlocale(LC_ALL, "de_DE.UTF-8");
        unsetenv("LOCPATH"); // with it every new locale leaks the path
        ASSERT_TRUE(hasComma);
    }
    void TearDown() override { std::setlocale(LC_ALL, _former.c_str()); }

private:
    std::string _former;
};

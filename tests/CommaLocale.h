#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <string>

/// Switches the process to a locale with a decimal comma for the time of a test. The build makes it (QRT_TEST_LOCALES),
/// so no machine needs to have it installed.
class CommaLocale : public testing::Test
{
protected:
    void SetUp() override
    {
        _former = std::setlocale(LC_ALL, nullptr);
        setenv("LOCPATH", QRT_TEST_LOCALES, 1);
        const bool hasComma = std::setlocale(LC_ALL, "de_DE.UTF-8");
        unsetenv("LOCPATH"); // with it every new locale leaks the path
        ASSERT_TRUE(hasComma);
    }
    void TearDown() override { std::setlocale(LC_ALL, _former.c_str()); }

private:
    std::string _former;
};

#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <string>

#include <unistd.h>

/// Switches the process to a locale with a decimal comma, built for the test where the machine has none.
class CommaLocale : public testing::Test
{
protected:
    void SetUp() override
    {
        _former = std::setlocale(LC_ALL, nullptr);
        if (std::setlocale(LC_ALL, "de_DE.UTF-8"))
            return;
        _folder = testing::TempDir() + "comma-locale-" + std::to_string(getpid());
        std::filesystem::create_directories(_folder);
        const std::string command = "localedef -i de_DE -f UTF-8 '" + _folder + "/de_DE.UTF-8' >/dev/null 2>&1";
        if (std::system(command.c_str()) != 0)
            GTEST_SKIP() << "no locale with a decimal comma on this machine";
        setenv("LOCPATH", _folder.c_str(), 1);
        const bool hasComma = std::setlocale(LC_ALL, "de_DE.UTF-8");
        unsetenv("LOCPATH"); // with it every new locale leaks the path
        ASSERT_TRUE(hasComma);
    }
    void TearDown() override
    {
        std::setlocale(LC_ALL, _former.c_str());
        if (!_folder.empty())
            std::filesystem::remove_all(_folder);
    }

private:
    std::string _former, _folder;
};

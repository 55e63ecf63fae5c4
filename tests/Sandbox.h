/*
 * Makes a fresh folder under the system's temporary directory and notes the environment variables
 * a test changes. Write, Read and Path take names relative to that folder. On destruction the
 * noted variables are put back or unset, and then the folder goes with all it holds.
 */
#pragma once

#include "system/QRTFiles.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <sstream>
#include <string>

/// A folder of its own for one test, and variables that are as before afterwards.
class Sandbox
{
public:
    Sandbox()
    {
        // mkdtemp writes the chosen name over the six X in place, so it needs a string of its own.
        std::string pattern = std::filesystem::temp_directory_path() / "sandbox-XXXXXX";
        folder = mkdtemp(pattern.data());
    }
    ~Sandbox()
    {
        for (const auto& [name, value] : _former)
            value ? setenv(name.c_str(), value->c_str(), 1) : unsetenv(name.c_str());
        std::filesystem::remove_all(folder);
    }
    Sandbox(const Sandbox&) = delete;
    Sandbox& operator=(const Sandbox&) = delete;

    void Set(const char* variable, const std::string& value)
    {
        const char* const former = std::getenv(variable);
        // try_emplace keeps the first entry, so setting a variable twice still restores its value
        // from before the test.
        _former.try_emplace(variable, former ? std::optional<std::string>(former) : std::nullopt);
        setenv(variable, value.c_str(), 1);
    }
    std::string Path(const std::string& name) const { return folder + "/" + name; }
    std::string Write(const std::string& name, const std::string& content) const
    {
        std::filesystem::create_directories(std::filesystem::path(Path(name)).parent_path());
        std::ofstream(Path(name), std::ios::binary) << content;
        return Path(name);
    }
    std::string Read(const std::string& name) const
    {
        std::ostringstream content;
        content << std::ifstream(Path(name), std::ios::binary).rdbuf();
        return content.str();
    }

    std::string folder;

private:
    std::map<std::string, std::optional<std::string>> _former;
};

/*
 * Reads environment variables and gives them out as kept text, as a copy made by strdup or as a
 * number. Kept text lives in one process-wide set of strings behind a mutex.
 */
#include "system/QRTEnvironment.h"
#include "system/KeptText.h"

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <unordered_set>

using namespace QRTInternal;

const char* QRTInternal::QRTKeepText(std::string text)
{
    // Neither object is ever deleted, so kept text outlasts the destruction of static objects at
    // exit.
    static std::mutex& mutex = *new std::mutex;
    static std::unordered_set<std::string>& texts = *new std::unordered_set<std::string>;
    const std::lock_guard lock(mutex);
    // Nodes of the set don't move when it grows, and equal texts share one entry.
    return texts.insert(std::move(text)).first->c_str();
}

const char* QRTGetEnv(const char* name)
{
    const char* const value = name ? std::getenv(name) : nullptr;
    return value ? QRTKeepText(value) : nullptr;
}

int QRTGetEnvValue(const char* name, char** value)
{
    const char* const found = name ? std::getenv(name) : nullptr;
    if (value)
        *value = found ? strdup(found) : nullptr;
    return found ? 0 : 1;
}

int QRTGetEnvNumber(const char* name, int absent)
{
    const char* const value = name ? std::getenv(name) : nullptr;
    return value ? std::atoi(value) : absent;
}

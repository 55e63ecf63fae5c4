/*
 * Prints trace messages to stderr if two conditions hold: the trace's name was listed in
 * QRT_TRACES when the object was made, and the development stage is on at the moment of printing.
 */
#include "system/QRTTrace.h"
#include "system/QRTEnvironment.h"
#include "system/QRTTokens.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace {

int developmentStage = 0;
// Merely setting the variable, even to an empty text, turns the stage on at program start.
[[maybe_unused]] const int preset = developmentStage = std::getenv("QRT_TRACES") != nullptr;

/// QRT_TRACES holds names separated by ";", or "*" for all.
bool IsAskedFor(std::string_view name)
{
    const char* const asked = QRTGetEnv("QRT_TRACES");
    QRTTokens tokens(asked ? asked : "", ";");
    // Names must match exactly, including capitals and spaces around ";".
    for (std::string_view token; tokens.Next(token);)
        if (token == "*" || token == name)
            return true;
    return false;
}

} // namespace

// Through this pointer other code can switch the stage while the program runs; IsActive reads it
// anew each time.
int* QRTVisIAmInDevStage = &developmentStage;

bool QRTIsInDevelopmentStage()
{
    return *QRTVisIAmInDevStage != 0;
}

QRTTrace::QRTTrace(const char* name, const char* description, int, const char*, int)
    : _name(name ? name : ""), _description(description ? description : ""), _isNamed(IsAskedFor(_name))
{}

QRTTrace::~QRTTrace() = default;

bool QRTTrace::IsActive() const
{
    return _isNamed && QRTIsInDevelopmentStage();
}

void QRTTrace::Print(const char* format, ...) const
{
    if (!IsActive())
        return;
    va_list values;
    va_start(values, format);
    // No line break is added; the format must bring its own.
    std::vfprintf(stderr, format, values);
    va_end(values);
}

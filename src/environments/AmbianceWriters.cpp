/*
 * Turns values and calls into C++ source text. Call appends a statement on env, the variable that
 * the text declares at its start. The GetText overloads return a literal or a constructor
 * expression for one value, with GetThree serving directions and points, and leave the collected
 * text alone.
 */
#include "environments/AmbianceWriters.h"

#include "system/QRTCNumbers.h"

#include <algorithm>
#include <cstdio>

namespace QRTInternal {

// Arguments must already be source text, such as GetText returns, because they are joined as they
// are.
void AmbianceSourceWriter::Call(const char* function, std::initializer_list<std::string> arguments)
{
    _text += std::string("\nenv->") + function + '(';
    const char* separator = "";
    for (const std::string& argument : arguments) {
        _text += separator + argument;
        separator = ", ";
    }
    _text += ");\n";
}

std::string AmbianceSourceWriter::GetText(float value)
{
    const QRTCNumbers pointed;
    char text[32];
    std::snprintf(text, sizeof text, "%g", static_cast<double>(value));
    const std::string_view written(text);
    // 0.5 becomes 0.5f, but 2 stays 2, since 2f is no valid literal. %g keeps six digits:
    // 0.1234567 is written as 0.123457f.
    return text + std::string(written.find('.') == written.npos ? "" : "f");
}

/// Names come from users: whatever would end the literal is escaped.
std::string AmbianceSourceWriter::GetText(const QRTString& value)
{
    std::string text = "\"";
    for (const char* c = value.ConvertToChar(); c && *c; ++c) {
        const auto code = static_cast<unsigned char>(*c);
        if (code < ' ' || code == 127) {
            char octal[8];
            // Three digits are always written, so that a digit following in the name stays out of
            // the escape: a tab and a 1 give \0111.
            std::snprintf(octal, sizeof octal, "\\%03o", code);
            text += octal;
        } else {
            if (*c == '"' || *c == '\\')
                text += '\\';
            text += *c;
        }
    }
    return text + '"';
}

std::string AmbianceSourceWriter::GetText(const QRTVisColor& value)
{
    char text[64];
    std::snprintf(text, sizeof text, "QRTVisColor(%u,%u,%u,%u)", value.Red(), value.Green(), value.Blue(),
                  value.Alpha());
    return text;
}

/// Constructors of colours keep to 0 … 1. What goes beyond, such as a direction, is scaled and moved there.
std::string AmbianceSourceWriter::GetText(const QRTVisColorf& value)
{
    const auto [least, greatest] = std::minmax({value.Red(), value.Green(), value.Blue(), value.Alpha()});
    const bool isColor = least >= 0 && greatest <= 1;
    // Beyond 0 … 1 reach is above 0, so the division holds. For (0, 0, -2, 0) it is 2: the
    // channels become 0.5, 0.5, 0 and 0.5, and times 4, minus 2 gives the old values back.
    const float reach = isColor ? 1 : std::max(-least, greatest);
    const auto get = [&](float channel) { return GetText(isColor ? channel : (channel / reach + 1) / 2); };
    const std::string text = "QRTVisColorf(" + get(value.Red()) + ", " + get(value.Green()) + ", " + get(value.Blue()) +
                             ", " + get(value.Alpha()) + ')';
    return isColor ? text : "((" + text + " *= " + GetText(2 * reach) + ") += " + GetText(-reach) + ')';
}

std::string AmbianceSourceWriter::GetThree(const char* className, const float* values)
{
    return std::string(className) + '(' + GetText(values[0]) + ", " + GetText(values[1]) + ", " + GetText(values[2]) +
           ')';
}

} // namespace QRTInternal

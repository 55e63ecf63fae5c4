#pragma once

#include <string>

/// A copy of the text that stays for ever; equal texts share one.
const char* QRTKeepText(std::string text);

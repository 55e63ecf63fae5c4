#pragma once

// These functions read environment variables. A variable that is empty is defined all the same.

/// Null: it isn't defined. The text is valid as long as the process lives.
const char* QRTGetEnv(const char* name);
/// 0: it is defined, and `value` gets a copy, which the caller ends by free.
int QRTGetEnvValue(const char* name, char** value = nullptr);
/// Reads the variable as atoi does; `absent` is the answer where it isn't defined.
int QRTGetEnvNumber(const char* name, int absent = 0);

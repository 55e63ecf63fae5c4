#pragma once

// The process's variables, read the same way everywhere. A variable that is set but empty is defined.

const char* QRTGetEnv(const char* name);                      ///< null: not defined; the text stays valid for ever
int QRTGetEnvValue(const char* name, char** value = nullptr); ///< 0: defined; *value gets a copy for free, or null
int QRTGetEnvNumber(const char* name, int absent = 0);        ///< as atoi reads it

#pragma once

#include <string>

/// A named channel of diagnostic output. Several traces of one name are distinct objects that follow one switch.
class QRTTrace
{
public:
    QRTTrace(const char* name, const char* description, int mode = 0, const char* output = "STDERR", int buffer = 1024);
    ~QRTTrace();

    bool IsActive() const; ///< development stage on and this name asked for
    [[gnu::format(printf, 2, 3)]] void Print(const char* format,
                                             ...) const; ///< to standard error; nothing while inactive
    const char* GetName() const { return _name.c_str(); }
    const char* GetDescription() const { return _description.c_str(); }

private:
    const std::string _name, _description;
    const bool _isNamed; // by QRT_TRACES
};

bool QRTIsInDevelopmentStage();  ///< the switch below
extern int* QRTVisIAmInDevStage; ///< never null, preset by QRT_TRACES; programs and tests write through it

#pragma once

/// The classes of reps that scene streams name by a single byte.
class QRTStreamerClassNames
{
public:
    const char* GetName(int code) const; ///< null: no class has this code
    int GetCode(const char* name) const; ///< NoCode: the class has none
    static constexpr unsigned char NoCode = 0;
};

#pragma once

#include <string>

namespace QRTInternal {

/// The two parts of a Type 1 font file: a text that says what font it is, and an encrypted one with the programs of its
/// glyphs.
struct Type1File
{
    std::string header, programs;
    bool hasPrograms = false; ///< else the file ends before

    void Decrypt(); ///< `programs`, in which each program stays encrypted
};

/// Knows the three forms: segments, which ".pfb" files must have, and texts whose encrypted part is hexadecimal or
/// binary. What is damaged raises a font error.
Type1File ReadType1File(const std::string& path);

} // namespace QRTInternal

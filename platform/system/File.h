#pragma once

#include <cstdio>
#include <memory>

namespace QRTInternal {

struct CloseFile
{
    void operator()(std::FILE* file) const { std::fclose(file); }
};

/// An open file, which closes with its owner.
using File = std::unique_ptr<std::FILE, CloseFile>;

} // namespace QRTInternal

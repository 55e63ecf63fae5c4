#pragma once

#include "mathematics/QRTMathVector.h"

#include <cstdint>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace QRTInternal {

/// Of bodies that the mouse came to: it comes back. Keys are made of all vertices and triangles, and of the eye, so nobody need tell
/// when a body changes or ends.
class KnownOutlines
{
public:
    struct Outline
    {
        std::vector<float> points;            ///< two of each line
        std::vector<QRTMathVectorf> outwards; ///< of each line
        std::vector<int> owners;              ///< numbers of the faces on both sides; -1: there is none
    };

    static KnownOutlines& Get(); ///< the process's
    bool Find(std::uint64_t key, Outline& outline) const;
    void Add(std::uint64_t key, Outline outline);
    std::size_t GetCount() const;

private:
    mutable std::mutex _lock;
    std::unordered_map<std::uint64_t, Outline> _outlines;
    std::size_t _lineCount = 0;
};

} // namespace QRTInternal

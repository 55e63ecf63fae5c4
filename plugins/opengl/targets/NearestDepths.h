#pragma once

#include "opengl/gl/Program.h"

#include <array>

namespace QRTInternal {

/// Works out on the card how near the nearest thing is in each part of a picture.
class NearestDepths
{
public:
    static constexpr int CellSize = 32; ///< pixels

    NearestDepths() = default;
    ~NearestDepths();
    NearestDepths(const NearestDepths&) = delete;
    NearestDepths& operator=(const NearestDepths&) = delete;

    /// Of each cell, and of what lies a few pixels beside it. A texture
    GLuint Find(GLuint depths, int width, int height);

private:
    Program _program; ///< made when it is first asked for
    GLuint _arrays = 0, _cells[2] = {}, _frames[2] = {};
    std::array<int, 2> _size = {0, 0};
};

} // namespace QRTInternal

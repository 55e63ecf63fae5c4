#pragma once

#include "opengl/gl/Program.h"

#include <vector>

namespace QRTInternal {

/// Works out on the card how far one sees through each part of a picture.
class FarthestDepths
{
public:
    static constexpr int Side = 128;

    FarthestDepths() = default;
    ~FarthestDepths();
    FarthestDepths(const FarthestDepths&) = delete;
    FarthestDepths& operator=(const FarthestDepths&) = delete;

    /// The greatest depth of all pixels that each of the Side × Side cells touches, lowest row first.
    std::vector<float> Read(GLuint depths);

private:
    Program _program; ///< made when it is first asked for
    GLuint _arrays = 0, _cells = 0, _frame = 0;
};

} // namespace QRTInternal

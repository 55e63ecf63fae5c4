#pragma once

#include "opengl/gl/Program.h"
#include "opengl/targets/Picture.h"

#include <array>

namespace QRTInternal {

/// A picture of what stays, with its depths: what moves is drawn into it again and again. Belongs to the context that is
/// current when it is made.
class KeptScene
{
public:
    KeptScene() = default;
    ~KeptScene();
    KeptScene(const KeptScene&) = delete;
    KeptScene& operator=(const KeptScene&) = delete;

    /// The picture as it is now, drawn with this projection over this colour.
    void Keep(const Picture& drawn, const float projection[16], const std::array<float, 3>& background);
    void Forget() { _isKept = false; }
    void Delete(); ///< of the card too
    explicit operator bool() const { return _isKept; }
    const std::array<float, 16>& GetProjection() const { return _projection; } ///< for which its depths hold
    bool HasPlanes() const { return _picture.GetPlanes() != 0; }               ///< surfaces told their planes
    void Draw(const Picture& into);                                            ///< over what is there

private:
    bool _isKept = false;
    Picture _picture;
    std::array<float, 16> _projection{};
    std::array<float, 3> _background{};
    Program _programs[2]; ///< for one sample a pixel, for several
    GLuint _arrays = 0;
};

} // namespace QRTInternal

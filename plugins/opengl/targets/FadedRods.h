#pragma once

#include "opengl/gl/PixelRectangle.h"
#include "opengl/targets/PictureBuffers.h"

namespace QRTInternal {

class ScreenQuad;

/// Rods that have grown faint stay as they are when glass comes behind them: it takes on their colours there, in the part of the pixel
/// that they cover, which their opacity tells. While they are open no depth keeps it from that.
class FadedRods
{
public:
    struct Textures
    {
        GLuint colours = 0, depths = 0; ///< 0: none have faded
    };

    void Delete();
    void ExpectGlass(bool on) { _isGlassExpected = on; } ///< else nobody opens those that fade now
    GLuint GetFrame(const PictureForm& form); ///< into which they are drawn. 0: nobody opens them, or there is no room
    void Forget() { _areKept = _areOpen = false; }
    void ForgetKept() { _areKept = false; }

    // In the picture, which is bound
    Textures Open(const PictureForm& form, ScreenQuad& quad);
    void Close(const PictureForm& form, ScreenQuad& quad);

private:
    bool HasRoom(const PictureForm& form);

    PictureBuffers _rods;
    GLuint _behind = 0;   ///< a texture: the depth there, and which samples of the pixel have a rod that hides
    PixelRectangle _part; ///< that was drawn with them
    bool _isGlassExpected = false, _areKept = false, _areOpen = false;
};

} // namespace QRTInternal

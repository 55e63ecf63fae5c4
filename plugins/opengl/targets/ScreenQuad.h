#pragma once

#include "opengl/gl/Program.h"
#include "opengl/shaders/View.h"

namespace QRTInternal {

/// Draws textures over the whole of what is drawn into, or over a part of it, and leaves the state of the graphics
/// interface as it was.
class ScreenQuad
{
public:
    enum Blending { Replace, Add };

    ScreenQuad() = default;
    ~ScreenQuad();
    ScreenQuad(const ScreenQuad&) = delete;
    ScreenQuad& operator=(const ScreenQuad&) = delete;

    /// Its colours times `factor`, over these pixels.
    void Draw(GLuint texture, Blending blending, const PixelRectangle& where, float factor = 1);
    void LimitGlare(); ///< of what is brighter than white, within the viewport
    void KeepFromShadows(GLuint depths, int width,
                         int height); ///< what lies there, as surfaces tell it: see PackNormal
    /// Depths become 0 outside of an ellipse in the middle, whose radii are 1 where they reach the sides of the view.
    void CoverAround(float radiusX, float radiusY);
    /// Depths become those of the first sample of each pixel in a texture of that size: what cards copy may be the mean of all.
    void CopyFirstSamples(GLuint depths, GLuint planes, int width, int height);
    /// Where rods hide depths become those behind them; then again their own, but for what is nearer: see Picture::OpenRods.
    void OpenRods(GLuint depths, GLuint behind, int width, int height, int samples, bool areOpen);

private:
    void Fill();

    // Made when something is drawn
    Program _program, _white, _unshaded, _cover, _firstSamples, _rods[2];
    GLint _factor = 0;
    GLuint _arrays = 0;
};

} // namespace QRTInternal

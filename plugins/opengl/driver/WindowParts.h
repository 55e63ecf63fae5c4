#pragma once

#include "opengl/gl/GL.h"
#include "opengl/gl/PixelRectangle.h"

#include <vector>

class QRT3DViewpoint;
class QRTSupport;
class QRTViewpoint;

namespace QRTInternal {

/// Views share a window. The first main view shows the picture, and others lie over it where they have a part of their own.
class WindowParts
{
public:
    static constexpr GLint OfOthers = 0x80; ///< stencil of views that lie over the picture

    explicit WindowParts(const QRTSupport* support) : _support(support) {}

    static PixelRectangle Get(const QRTViewpoint& view); ///< empty: it shows in all of the window
    bool IsOverPicture(const QRT3DViewpoint& view) const;
    bool SharesBackground(const QRT3DViewpoint& view) const;
    bool IsMainOverPicture(const QRT3DViewpoint& view) const; ///< in a part of it

    void BeginPicture() { _drawn.clear(); }   ///< or the next sample of one
    bool BeginPart(const QRTViewpoint& view); ///< false: another view has done so, or it shows in all of the window

private:
    PixelRectangle GetOfPicture() const;

    const QRTSupport* _support;
    std::vector<PixelRectangle> _drawn;
};

} // namespace QRTInternal

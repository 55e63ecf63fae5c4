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

    void BeginPicture() ///< or the next sample of one
    {
        _drawn.clear();
        _areOthersBehind = false;
    }
    bool BeginPart(const QRTViewpoint& view); ///< false: another view has done so, or it shows in all of the window

    // 3D views beside the main one, which may leave their things seen
    void NoteOther() { _areOthersBehind = true; }
    bool AreOthersBehind() const { return _areOthersBehind; }
    void MarkOthers(bool on) { _areOthersMarked = on; } ///< their pixels, before the picture is drawn
    bool AreOthersMarked() const { return _areOthersMarked; }

private:
    PixelRectangle GetOfPicture() const;

    const QRTSupport* _support;
    std::vector<PixelRectangle> _drawn;
    bool _areOthersBehind = false, _areOthersMarked = false;
};

} // namespace QRTInternal

/*
 * Works out from the viewports which views have a part of the window to themselves, and which lie
 * over the picture, the part of the first main 3D view. The tests read the rectangles anew on each
 * call. Only BeginPart remembers, so that each rectangle begins once between two calls of
 * BeginPicture.
 */
#include "opengl/driver/WindowParts.h"

#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

namespace QRTInternal {

PixelRectangle WindowParts::Get(const QRTViewpoint& view)
{
    PixelRectangle part;
    view.GetGLViewport(part.x, part.y, part.width, part.height);
    return part;
}

PixelRectangle WindowParts::GetOfPicture() const
{
    for (const QRTViewpoint* const view : _support->GetListOfViewpoint())
        if (view->Is3D() && static_cast<const QRT3DViewpoint*>(view)->IsMain3DViewpoint())
            return Get(*view);
    return {};
}

// Rectangles are compared, not views: so the first main view doesn't lie over itself, nor does a
// second one with the same part.
bool WindowParts::IsOverPicture(const QRT3DViewpoint& view) const
{
    const PixelRectangle part = Get(view);
    return !part.IsEmpty() && (!view.IsMain3DViewpoint() || part != GetOfPicture());
}

/// A plain background, as that of white paper, is the picture's: one sees the picture round the things of a view over it.
bool WindowParts::SharesBackground(const QRT3DViewpoint& view) const
{
    // With a picture of 800x600 at 0,0, a part of 200x200 at 700,400 is only half inside: no
    // shared background, though a main view there passes IsMainOverPicture.
    const PixelRectangle part = Get(view), picture = GetOfPicture();
    return IsOverPicture(view) && (picture.IsEmpty() || (part & picture) == part);
}

bool WindowParts::IsMainOverPicture(const QRT3DViewpoint& view) const
{
    const PixelRectangle picture = GetOfPicture();
    return view.IsMain3DViewpoint() && IsOverPicture(view) && (picture.IsEmpty() || !(Get(view) & picture).IsEmpty());
}

bool WindowParts::BeginPart(const QRTViewpoint& view)
{
    const PixelRectangle part = Get(view);
    if (part.IsEmpty() || std::ranges::find(_drawn, part) != _drawn.end())
        return false;
    _drawn.push_back(part);
    return true;
}

} // namespace QRTInternal

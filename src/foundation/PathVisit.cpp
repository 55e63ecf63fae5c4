/*
 * Chooses for a rep on a path between drawing it whole and passing the path on to it, and keeps
 * the background's look off the render during a visit.
 */
#include "foundation/PathVisit.h"

#include "foundation/QRTRepPath.h"
#include "renders/QRTPrivateCullingRender.h"
#include "support/QRTSupport.h"

namespace QRTInternal {

void DrawAlongPath(QRTRep& rep, QRTRender& render, int inside, QRTRepPath& path)
{
    const auto isMask = [&] { return render.GetMetaObject() == QRTPrivateCullingRender::MetaObject(); };
    const bool isLeaf = !rep.GetChildren();
    // A path shown as in the scene stops at its last rep even where that is a group, which is then
    // drawn whole.
    if (path.IsAsInScene() ? isLeaf || &rep == path[path.Size() - 1]
                           : isLeaf && (render.AreSpritesActivated() || (!path.HasSubElement() && isMask())))
        rep.Draw(render, inside);
    else
        rep.DrawPath(render, inside, path);
}

BackgroundLeave::BackgroundLeave(QRTRender& render, const QRTRep& rep)
    : _render(render),
      _isNeeded(render.GetSupport() && render.GetSupport()->GetBackground3DViewMode() && !rep.IsIn3DBackground())
{
    // This reverses the usual bracket: End comes first and the destructor opens the mode again, so
    // the guard belongs inside a background inheritance that is already open.
    Inherit(QRTInheritance::End(QRTInheritance::Background));
}

BackgroundLeave::~BackgroundLeave()
{
    Inherit(QRTInheritance::Background);
}

void BackgroundLeave::Inherit(int mode) const
{
    const QRTGraphicAttributeSet usual;
    if (_isNeeded)
        _render.InheritAttributes(&usual, mode);
}

} // namespace QRTInternal

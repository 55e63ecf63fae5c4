#pragma once

#include "foundation/PathVisit.h"
#include "foundation/QRTRepPath.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/ViewModes.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <mutex>
#include <utility>

namespace QRTInternal {

/// A rep that stands for a path: wherever it hangs it draws the reps of the path, along the path only. One at a time of
/// each kind is drawn, since a path has one cursor.
template <class Rep>
class PathElement : public Rep
{
public:
    PathElement& operator=(const PathElement&) = delete;

    QRTRepPath& GetRepPath() const ///< without a path an empty one, always the same
    {
        static QRTRepPath& none = *new QRTRepPath;
        return _path ? *_path : none;
    }
    HRESULT GetRepPath(QRTRepPath*& path) const ///< with a reference for the caller; E_FAIL: null
    {
        path = QRTRef(_path).Detach();
        return path ? S_OK : E_FAIL;
    }
    void SetInvalidDraw() { _isBroken = true; } ///< it is never drawn again
    bool IsInvalidDraw() const { return _isBroken; }
    virtual void FollowPath() = 0;       ///< its bounds become those of the path's leaf, wherever that stands now
    virtual HRESULT UpdateRepPath() = 0; ///< of a path that no longer holds; E_FAIL: it can't be made anew

    void Draw(QRTRender& render, int inside) override
    {
        render.DrawRepresentation(*this);
        const BackgroundLeave background(render, *this);
        const QRTGraphicAttributeSet& look = this->GetGraphicAttributeSet();
        int inheritance = static_cast<int>(this->GetInheritanceMode());
        if (look.IsHighlighted() != look.IsLowlighted())
            inheritance |= look.IsHighlighted() ? QRTInheritance::Highlight : QRTInheritance::Color;
        if (inheritance == 0) {
            DrawShading(render, inside);
        } else if (this->IsOkToDraw(render, inside)) {
            render.InheritAttributes(&look, inheritance);
            DrawShading(render, inside);
            render.InheritAttributes(&look, QRTInheritance::End(inheritance));
        }
    }

    void DrawShading(QRTRender& render, int inside) override
    {
        static std::recursive_mutex& lock = *new std::recursive_mutex; // a path may lead to another such rep
        if (!_path || _isBroken || !_path->IsValid() || !this->OkToDraw(render, &inside))
            return; // a path that lost a rep would show all that hangs beside it
        const std::lock_guard guard(lock);
        if (std::exchange(_isDrawn, true))
            return; // it hangs where its own path leads
        WithElementType(render, [&] {
            _path->InitToTopRep();
            if (QRTRep* const top = _path->NextChildRep())
                DrawAlongPath(*top, render, 0, *_path);
        });
        _isDrawn = false;
    }
    /// Draws the last rep of the path alone, for who stands in its place already, and has its own look and those of all above it.
    void DrawLeaf(QRTRender& render)
    {
        render.DrawRepresentation(*this);
        if (QRTRep* const leaf = (*_path)[_path->Size() - 1])
            WithElementType(render, [&] { DrawAlongPath(*leaf, render, 0, *_path); });
    }

protected:
    explicit PathElement(QRTRepPath* path) : _path(path) {}
    PathElement(const PathElement& other) : Rep(other), _path(other._path)
    {
        this->SetPickMode(1);
        this->SetManipulator(other.GetManipulator());
    }

    virtual int GetElementType() const = 0; ///< 0: as the reps have it

private:
    template <class Visit>
    void WithElementType(QRTRender& render, Visit visit)
    {
        const int sprites = render.AreSpritesActivated(), type = GetElementType();
        render.ActivateSprites(0);
        if (type)
            render.InheritElementType(type, 1);
        else if (IsOverScene(render))
            render.InheritElementType(QRTHighlightedInDepth, InDepthAlone);
        visit();
        render.InheritElementType(type, 0); // leaves may have left theirs
        render.ActivateSprites(sprites);
    }

    /// Highlighted reps that choose nothing else: their faces lie in the places of those that the scene shows.
    bool IsOverScene(const QRTRender& render) const
    {
        return this->IsA3DRep() && this->GetGraphicAttributeSet().IsHighlighted() && !_path->GetFurtive() &&
               !render.IsAPickingRender() && !render.ViewMode(WithoutHidden | HidingFaces | Wireframe);
    }

    QRTRef<QRTRepPath> _path;
    bool _isBroken = false;
    bool _isDrawn = false; // just now
};

} // namespace QRTInternal

#include "picking/SeenHits.h"

#include "foundation/QRTRep.h"
#include "picking/HitKey.h"
#include "picking/QRTPickPathList.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace QRTInternal {

namespace {

bool IsSurface(const QRTPickPath& hit)
{
    constexpr float OfSurface = 2;
    return hit.GetZBuffer() && hit.GetDimension() == OfSurface;
}

bool IsLine(const QRTPickPath& hit)
{
    return hit.GetDimension() == 1;
}

bool IsOfSamePart(const QRTPickPath& a, const QRTPickPath& b)
{
    if (a.Size() != b.Size())
        return false;
    for (int i = a.Size(); i-- > 0;)
        if (a[i] != b[i])
            return false;
    return true;
}

bool HasManipulator(const QRTPickPath& hit)
{
    for (int i = 0; i < hit.Size(); ++i)
        if (hit[i] && hit[i]->GetManip())
            return true;
    return false;
}

constexpr int MostLooks = 10; // of a click: each costs a walk

/// How a 3D view shows what was hit in it.
class Sight
{
public:
    /// Held ones alone: others let the hand through, and hide nothing from it.
    Sight(const Click& click, const QRTViewpoint& view, bool isHeld)
        : _click(click),
          _view(view),
          _isHeld(isHeld),
          _millimetre(click.window.GetMMInSupportUnit()),
          _ratio(click.window.GetRatioWH())
    {
        click.window.GetWidthAndHeight(_width, _height);
        _cursor = GetLine({click.x, click.y});
        const Line next = GetLine({click.x + 1, click.y});
        _pixelAtNear = next.near - _cursor.near;
        _morePerWay = next.way - _cursor.way;
    }

    /// The surface under the cursor that hides the others there: the first one, or glass on it, which covers what it touches.
    static const QRTPickPath* FindSurface(const std::vector<QRTPickPath*>& hits)
    {
        const auto first = std::ranges::find_if(hits, [](const auto* hit) { return IsSurface(*hit); });
        if (first == hits.end())
            return nullptr;
        if ((*first)->IsSeenThrough())
            return *first;
        const QRTMathVectorf normal = (*first)->GetGlobalNormal();
        const QRTMathPointf place = (*first)->GetGlobalIntersection();
        const auto glass = std::find_if(first, hits.end(), [&](const QRTPickPath* hit) {
            return IsSurface(*hit) && hit->IsSeenThrough() &&
                   std::abs((hit->GetGlobalIntersection() - place) * normal) <= GetRounding(place);
        });
        return glass == hits.end() ? *first : *glass;
    }

    /// In whole steps, within which lines lie in one place. Pixels are those of the first hit: farther away they are larger.
    float GetDepth(const QRTPickPath& hit, const QRTPickPath& first) const
    {
        constexpr float Step = 0.25f; // pixels
        const float depth = (GetPoint(hit) - _cursor.near) * _cursor.way / _cursor.way.Length();
        return std::floor(depth / (GetPixel(first) * Step));
    }

    /// By how many pixels a hit lies behind the plane of a surface, or less than 0 before it.
    float GetDepthBehind(const QRTPickPath& hit, const QRTPickPath& surface) const
    {
        return GetDepthBehind(GetPoint(hit), surface);
    }
    float GetDepthBehind(const QRTMathPointf& point, const QRTPickPath& surface) const
    {
        return GetDepthBehind(point, surface.GetGlobalIntersection(), surface.GetGlobalNormal(), _cursor.way);
    }

    float GetDistance(const QRTMathPointf& place) const ///< in pixels from the cursor
    {
        return (QRTMathPoint2Df(_click.x, _click.y) - GetPlace(place)).Length();
    }
    /// Wide lines begin before their middle.
    float GetDistance(const QRTPickPath& hit) const
    {
        const float width = IsLine(hit) ? GetLineWidth(_click.window, hit.GetThickness()) : 1;
        return std::max(GetDistance(GetPoint(hit)) - std::max(width - 1, 0.f) / 2, 0.f);
    }

    /// The surfaces on the line of sight through the place of a hit.
    std::vector<QRTRef<QRTPickPath>> FindSurfacesAt(const QRTPickPath& hit) const
    {
        return FindSurfacesAt(GetPlace(GetPoint(hit)));
    }
    std::vector<QRTRef<QRTPickPath>> FindSurfacesAt(const QRTMathPoint2Df& pixel) const
    {
        QRTPickPathList there;
        _click.pickAt(pixel.x, pixel.y, there);
        std::vector<QRTRef<QRTPickPath>> surfaces;
        for (QRTPickPath* const other : *there.GetPickPathList())
            if (IsSurface(*other) && other->GetViewpoint() == &_view && (!_isHeld || HasManipulator(*other)))
                surfaces.emplace_back(other);
        return surfaces;
    }

    bool Hides(const QRTPickPath& surface, const QRTPickPath& hit) const { return Hides(surface, GetPoint(hit)); }
    bool Hides(const QRTPickPath& surface, const QRTMathPointf& place) const
    {
        const QRTMathVectorf way = GetLine(GetPlace(place)).way;
        return (place - surface.GetGlobalIntersection()) * way > GetPixel(place) * MostShown * way.Length();
    }

    /// Texts and images face the eye, but lie on the face that bears their point, and under one that covers it. `face` is the one
    /// under the cursor.
    bool IsSeenBefore(const QRTPickPath& face, const QRTPickPath& standing) const
    {
        const QRTMathPointf point = standing.GetGlobalPassing(), here = face.GetGlobalIntersection();
        const float behind = GetDepthBehind(point, face);
        if (std::abs(behind) <= MostShown)
            return true;
        QRTMathVectorf ground = standing.GetGlobalNormal();
        for (const auto& other : FindSurfacesAt(GetPlace(point))) {
            if (other->IsStanding())
                continue;
            if (!Hides(*other, point)) {
                if (std::abs(GetDepthBehind(point, *other)) <= MostShown)
                    ground = other->GetGlobalNormal();
            } else if (behind > 0 || GetDepthBehind(here, *other) <= MostShown) { // else that one ends before
                return false;
            }
        }
        if (GetDepthBehind(here, point, ground, GetLine(GetPlace(point)).way) >= -MostShown)
            return true;
        if (behind > 0)
            return false;
        // Face and ground meet on the way to the point. It stands on both if the face goes on up to there.
        const QRTMathVectorf normal = face.GetGlobalNormal(), along = ground ^ (_cursor.way ^ (point - _cursor.near));
        const QRTMathPoint2Df cursor(_click.x, _click.y),
            meeting = GetPlace(point + along * ((here - point) * normal / (along * normal)));
        const QRTMathVector2Df back = cursor - meeting;
        return std::ranges::any_of(FindSurfacesAt(meeting + back / std::max(back.Length(), 1.f)), [&](const auto& at) {
            return std::abs(GetDepthBehind(at->GetGlobalIntersection(), face)) <= MostShown;
        });
    }

    static constexpr float MostShown = 0.5f; ///< pixels behind a surface, where lines still show through it
    static constexpr float OfLine = 1.5f;    ///< pixels beside it, as lines have some thickness

private:
    struct Line
    {
        QRTMathPointf near;
        QRTMathVectorf way;
    };
    Line GetLine(const QRTMathPoint2Df& pixel) const
    {
        QRTMathPointf near, far;
        _view.ComputeModelFromPixel(pixel.x, pixel.y, near, far, _width, _height, _millimetre, _ratio);
        return {near, far - near};
    }
    /// What of it the cursor may mean: an end that a line tells may be seen while it is hidden here.
    static QRTMathPointf GetPoint(const QRTPickPath& hit)
    {
        return IsLine(hit) ? hit.GetGlobalPassing() : hit.GetGlobalIntersection();
    }
    QRTMathPoint2Df GetPlace(const QRTMathPointf& point) const
    {
        QRTMathPoint2Df pixel;
        _view.ComputePixelFromModel(point, pixel, _width, _height, _millimetre, _ratio);
        return pixel;
    }
    /// Its size in the model. Hits tell their depth between the planes of their pick, and those of the view may be older.
    float GetPixel(const QRTMathPointf& place) const
    {
        const float depth = (place - _cursor.near) * _cursor.way / _cursor.way.SquaredLength();
        return (_pixelAtNear + _morePerWay * depth).Length();
    }
    float GetPixel(const QRTPickPath& hit) const { return GetPixel(GetPoint(hit)); }
    /// In pixels behind the plane with this normal, as seen along `way`.
    float GetDepthBehind(const QRTMathPointf& point, const QRTMathPointf& onPlane, const QRTMathVectorf& normal,
                         const QRTMathVectorf& way) const
    {
        const float depth = (point - onPlane) * normal;
        return (way * normal < 0 ? -depth : depth) / GetPixel(point);
    }
    static float GetRounding(const QRTMathPointf& place) { return 1e-6f * QRTMathVectorf(place).Length(); }

    const Click& _click;
    const QRTViewpoint& _view;
    const bool _isHeld;
    const float _millimetre, _ratio;
    float _width = 0, _height = 0;
    Line _cursor;
    QRTMathVectorf _pixelAtNear, _morePerWay; // from the cursor's line to that of the next pixel
};

using Hits = std::vector<QRTPickPath*>;

/// Of sorted hits: the first text or image that is seen comes before the face under the cursor, and others go.
void PlaceStanding(Hits& hits, const Sight& sight)
{
    const auto isFace = [](const QRTPickPath* hit) { return IsSurface(*hit) && !hit->IsStanding(); };
    const auto face = std::ranges::find_if(hits, isFace);
    if (face == hits.end())
        return;
    int looks = 0;
    const auto isSeen = [&](const QRTPickPath* hit) {
        return hit->IsStanding() && ++looks <= MostLooks && sight.IsSeenBefore(**face, *hit);
    };
    const auto seen = std::ranges::find_if(hits, isSeen);
    QRTPickPath* const standing = seen == hits.end() ? nullptr : *seen;
    if (standing && seen > face)
        std::rotate(face, seen, seen + 1);
    std::erase_if(hits, [&](const QRTPickPath* hit) { return hit->IsStanding() && hit != standing; });
}

/// Null: nothing is seen.
QRTPickPath* FindSeen(const Hits& hits, const Click& click, const Sight& sight)
{
    const QRTPickPath* const surface = click.isBesideCursor || !click.doFacesHide ? nullptr : sight.FindSurface(hits);
    const bool isRound = surface && surface->IsRound();
    const auto getDepthBehind = [&](const QRTPickPath& hit) {
        return surface ? sight.GetDepthBehind(hit, *surface) : 0;
    };
    std::vector<std::pair<HitKey, QRTPickPath*>> sorted;
    for (QRTPickPath* const hit : hits) {
        if (isRound && hit->IsRound() && IsLine(*hit))
            continue;             // in a row of pipes that of a neighbour isn't meant
        constexpr float Step = 1; // pixel: the cursor is on a line, or beside it
        const float distance = sight.GetDistance(*hit);
        const float steps = std::floor(distance / Step);
        const bool isUnderCursor = !click.isBesideCursor && !IsSurface(*hit) && distance <= Sight::OfLine &&
                                   getDepthBehind(*hit) <= Sight::MostShown;
        sorted.emplace_back(isUnderCursor ? GetKeyUnderCursor(*hit, steps, sight.GetDepth(*hit, *hits[0]))
                                          : MakeKey(*hit, HitRank::InDepth, click.isBesideCursor ? steps : 0),
                            hit);
    }
    std::ranges::stable_sort(sorted, {}, &std::pair<HitKey, QRTPickPath*>::first);

    int looks = 0;
    const auto isSeen = [&](const QRTPickPath& hit) {
        if (!click.doFacesHide)
            return true;
        if (surface && IsSurface(hit))
            return &hit == surface;
        if (surface && IsOfSamePart(hit, *surface) && std::abs(getDepthBehind(hit)) <= Sight::MostShown)
            return true; // an edge of it

        if (++looks > MostLooks)
            return false;
        const auto there = sight.FindSurfacesAt(hit);
        if (std::ranges::any_of(there, [&](const auto& other) { return sight.Hides(*other, hit); }))
            return false;
        // In a row of parts the edges of the neighbours lie as near as the part under the cursor.
        return !surface || getDepthBehind(hit) < -Sight::MostShown ||
               std::ranges::none_of(there, [&](const auto& other) { return IsOfSamePart(*other, hit); });
    };
    const auto seen = std::ranges::find_if(sorted, [&](const auto& entry) { return isSeen(*entry.second); });
    return seen == sorted.end() ? nullptr : seen->second;
}

/// Of sorted hits. Null: nothing is seen.
QRTPickPath* FindMeant(Hits hits, const Click& click, bool isHeld)
{
    if (isHeld)
        std::erase_if(hits, [](const QRTPickPath* hit) { return !HasManipulator(*hit); });
    QRTPickPath* const first = hits.empty() ? nullptr : hits[0];
    const QRTViewpoint* const view = first ? first->GetViewpoint() : nullptr;
    if (!first || !first->GetZBuffer() || !view || !view->Is3D())
        return first;
    std::erase_if(hits, [&](const QRTPickPath* hit) { return !hit->GetZBuffer() || hit->GetViewpoint() != view; });
    const Sight sight(click, *view, isHeld);
    if (click.doFacesHide && !click.isBesideCursor)
        PlaceStanding(hits, sight);
    return FindSeen(hits, click, sight);
}

void MoveToFront(::list<QRTPickPath>& paths, QRTPickPath* hit)
{
    Hits sorted(paths.begin(), paths.end());
    const auto place = std::ranges::find(sorted, hit);
    std::rotate(sorted.begin(), place, place + 1);
    for (int i = 0; i < paths.Size(); ++i)
        paths.Replace(i, sorted[i]);
}

} // namespace

bool PutMeantFirst(QRTPickPathList& hits, const Click& click)
{
    ::list<QRTPickPath>& paths = *hits.GetPickPathList();
    const Hits all(paths.begin(), paths.end());
    QRTPickPath* const meant = FindMeant(all, click, false);
    if (!meant)
        return false;
    if (click.doFacesHide && !HasManipulator(*meant))
        if (QRTPickPath* const held = FindMeant(all, click, true))
            MoveToFront(paths, held);
    MoveToFront(paths, meant);
    return true;
}

} // namespace QRTInternal

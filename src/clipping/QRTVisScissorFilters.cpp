#include "basics/QRTVizIntList.h"
#include "clipping/QRTVisCircularScissorFilter.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "clipping/l_QRTVisScissorFilter.h"
#include "foundation/QRTRepRender.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathConstants.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

QRT4x4Matrix GetFrame(const QRTMathPointf& origin, const QRTMathDirectionf& u, const QRTMathDirectionf& v)
{
    return {u, v, QRTMathDirectionf(u ^ v), QRTMathVectorf(origin)};
}

void GetPlane(const l_QRTVisScissorFilter& letter, QRTMathPointf& origin, QRTMathDirectionf& u, QRTMathDirectionf& v,
              QRTGraphicAttributeSet* look)
{
    if (letter.GetCount() == 0)
        return;
    QRTMathVectorf ignored;
    letter.GetFrame().GetComponents(u, v, ignored, origin);
    if (look)
        *look = letter.GetLook();
}

/// The same scissor, with its boundary or without.
QRTRef<l_QRTVisScissorFilter> Copy(const l_QRTVisScissorFilter& letter, bool showsBoundary)
{
    auto copy =
        QRTMake<l_QRTVisScissorFilter>(letter.GetCount(), letter.GetPoints(), letter.GetFrame(), letter.GetLook());
    copy->ShowBoundary(showsBoundary);
    return copy;
}

/// As many as keep the polygon within the accuracy of 2D curves.
std::vector<float> GetCirclePoints(const float center[2], float radius)
{
    constexpr int Fewest = 3, Most = 4096;
    const float accuracy = QRTGet2DAccuracyMode() == 1 ? QRTGet2DFixedAccuracy() : QRTGet2DProportionnalAccuracy();
    const double wanted = QRTPI / std::acos(1 - accuracy / radius) + 0.5;
    const int count = wanted >= Most ? Most : wanted > Fewest ? static_cast<int>(wanted) : Fewest;
    std::vector<float> points;
    for (int i = 0; i < count; ++i) {
        const double angle = (2 * i + 1) * QRTPI / count;
        points.push_back(center[0] + radius * static_cast<float>(std::cos(angle)));
        points.push_back(center[1] + radius * static_cast<float>(std::sin(angle)));
    }
    return points;
}

} // namespace

// --- Over a polygon --------------------------------------------------------------------------------------------------

QRTVisPolygonalScissorFilter* QRTVisPolygonalScissorFilter::Create(int count, const float* points,
                                                                   const QRTMathPointf& origin,
                                                                   const QRTMathDirectionf& u,
                                                                   const QRTMathDirectionf& v,
                                                                   const QRTGraphicAttributeSet& look)
{
    auto* const filter = new QRTVisPolygonalScissorFilter;
    filter->SetLetter(QRTMake<l_QRTVisScissorFilter>().Get());
    filter->SetPolygonAndPlane(count, points, origin, u, v, look);
    return filter;
}

void QRTVisPolygonalScissorFilter::SetPolygonAndPlane(int count, const float* points, const QRTMathPointf& origin,
                                                      const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                                      const QRTGraphicAttributeSet& look)
{
    if (count > 0)
        SetLetter(QRTMake<l_QRTVisScissorFilter>(count, points, GetFrame(origin, u, v), look).Get());
}

void QRTVisPolygonalScissorFilter::GetPolygonAndPlane(int& count, const float*& points, QRTMathPointf& origin,
                                                      QRTMathDirectionf& u, QRTMathDirectionf& v,
                                                      QRTGraphicAttributeSet* look) const
{
    const auto& letter = static_cast<const l_QRTVisScissorFilter&>(*GetLetter());
    count = letter.GetCount();
    points = letter.GetPoints();
    GetPlane(letter, origin, u, v, look);
}

void QRTVisPolygonalScissorFilter::SetBoundariesVisible(unsigned on)
{
    SetLetter(Copy(static_cast<const l_QRTVisScissorFilter&>(*GetLetter()), on != 0).Get());
}

// --- Over a circle ---------------------------------------------------------------------------------------------------

QRTVisCircularScissorFilter* QRTVisCircularScissorFilter::Create(const float center[2], float radius,
                                                                 const QRTMathPointf& origin,
                                                                 const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                                                 const QRTGraphicAttributeSet& look)
{
    auto* const filter = new QRTVisCircularScissorFilter;
    filter->SetCircleAndPlane(center, radius, origin, u, v, look);
    return filter;
}

void QRTVisCircularScissorFilter::SetCircleAndPlane(const float center[2], float radius, const QRTMathPointf& origin,
                                                    const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                                    const QRTGraphicAttributeSet& look)
{
    std::copy_n(center, 2, _center);
    _radius = radius;
    const std::vector<float> points = GetCirclePoints(center, radius);
    SetLetter(
        QRTMake<l_QRTVisScissorFilter>(static_cast<int>(points.size() / 2), points.data(), GetFrame(origin, u, v), look)
            .Get());
}

void QRTVisCircularScissorFilter::GetCircleAndPlane(const float*& center, float& radius, QRTMathPointf& origin,
                                                    QRTMathDirectionf& u, QRTMathDirectionf& v,
                                                    QRTGraphicAttributeSet* look) const
{
    center = _center;
    radius = _radius;
    GetPlane(static_cast<const l_QRTVisScissorFilter&>(*GetLetter()), origin, u, v, look);
}

void QRTVisCircularScissorFilter::SetBoundariesVisible(unsigned on)
{
    SetLetter(Copy(static_cast<const l_QRTVisScissorFilter&>(*GetLetter()), on != 0).Get());
}

// --- Their letter ----------------------------------------------------------------------------------------------------

l_QRTVisScissorFilter::l_QRTVisScissorFilter(int count, const float* points, const QRT4x4Matrix& frame,
                                             const QRTGraphicAttributeSet& look)
    : CuttingLetter(0), _frame(frame), _look(look)
{
    if (count < 1)
        return;
    _polygon.push_back(static_cast<float>(-count));
    _polygon.insert(_polygon.end(), points, points + 2 * std::ptrdiff_t{count});
    SetPrisms();
}

int l_QRTVisScissorFilter::GetCount() const
{
    return static_cast<int>(_polygon.size() / 2);
}

void l_QRTVisScissorFilter::ShowBoundary(bool on)
{
    if (!_polygon.empty())
        _polygon[0] = on ? std::abs(_polygon[0]) : -std::abs(_polygon[0]);
}

namespace {

/// The space over a convex polygon that runs counter-clockwise.
std::vector<HalfSpace> GetPrism(const Polygon& polygon)
{
    std::vector<HalfSpace> sides;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QRTMathVector side = polygon[(i + 1) % polygon.size()] - polygon[i];
        if (side != QRTMathVector())
            sides.push_back(HalfSpace::Behind(polygon[i], QRTMathDirection(side.y, -side.x, 0)));
    }
    if (sides.size() < 3)
        return {{{}, 1}}; // nowhere
    return sides;
}

/// Of one that runs counter-clockwise. One that turns more than once, as a star does, runs back as seen from its first point.
bool IsConvex(const Polygon& polygon)
{
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QRTMathPoint &before = polygon[i], &tip = polygon[(i + 1) % polygon.size()],
                           &after = polygon[(i + 2) % polygon.size()];
        if (((tip - before) ^ (after - tip)).z < 0 || ((tip - polygon[0]) ^ (after - polygon[0])).z < 0)
            return false;
    }
    return true;
}

double GetFlatArea(const Polygon& polygon)
{
    double area = 0;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QRTMathPoint &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        area += from.x * to.y - to.x * from.y;
    }
    return area / 2;
}

struct Side // from its lower end to its upper one
{
    QRTMathPoint from, to;

    QRTMathPoint GetPlace(double y) const { return from + (to - from) * ((y - from.y) / (to.y - from.y)); }
    bool Reaches(double y) const { return from.y < y && y < to.y; }
};

/// Convex pieces between the heights where sides begin, end or cross: a ray to the right leaves the polygon behind every second
/// side. So polygons may cross themselves.
std::vector<Polygon> CutInRows(const Polygon& polygon)
{
    std::vector<Side> sides;
    std::vector<double> heights;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QRTMathPoint &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        heights.push_back(a.y);
        if (a.y == b.y)
            continue;
        const Side side = a.y < b.y ? Side{a, b} : Side{b, a};
        for (const Side& other : sides) {
            const double low = std::max(side.from.y, other.from.y), high = std::min(side.to.y, other.to.y);
            if (low >= high)
                continue;
            const double atLow = side.GetPlace(low).x - other.GetPlace(low).x,
                         atHigh = side.GetPlace(high).x - other.GetPlace(high).x;
            if (atLow * atHigh < 0)
                heights.push_back(low + (high - low) * (atLow / (atLow - atHigh)));
        }
        sides.push_back(side);
    }
    std::ranges::sort(heights);

    std::vector<Polygon> pieces;
    for (std::size_t i = 1; i < heights.size(); ++i) {
        const double low = heights[i - 1], high = heights[i], middle = (low + high) / 2;
        std::vector<Side> row;
        if (low < middle && middle < high)
            std::ranges::copy_if(sides, std::back_inserter(row),
                                 [&](const Side& side) { return side.Reaches(middle); });
        std::ranges::sort(row, {}, [&](const Side& side) { return side.GetPlace(middle).x; });
        for (std::size_t k = 1; k < row.size(); k += 2)
            pieces.push_back(
                {row[k - 1].GetPlace(low), row[k].GetPlace(low), row[k].GetPlace(high), row[k - 1].GetPlace(high)});
    }
    return pieces;
}

} // namespace

/// One over a convex polygon, else one over each of its pieces.
void l_QRTVisScissorFilter::SetPrisms()
{
    Polygon polygon;
    for (int i = 0; i < GetCount(); ++i)
        polygon.emplace_back(GetPoints()[2 * i], GetPoints()[2 * i + 1], 0);
    if (polygon.empty())
        return SetKept({});
    if (GetFlatArea(polygon) < 0)
        std::ranges::reverse(polygon);
    std::vector<ConvexPart> prisms;
    if (IsConvex(polygon))
        prisms.push_back(GetPrism(polygon));
    else
        std::ranges::transform(CutInRows(polygon), std::back_inserter(prisms), GetPrism);

    QRT4x4Matrix toPlane;
    _frame.GetInvertedMatrix(toPlane);
    for (ConvexPart& prism : prisms)
        for (HalfSpace& side : prism)
            side = side.CarryBack(toPlane);
    _sides.count = 0;
    if (prisms.size() == 1 && prisms[0].size() <= QRTVisClippingPlanes::Most)
        for (const HalfSpace& side : prisms[0]) {
            const QRTMathVector kept = -side.outwards, point = kept * (side.offset / (kept * kept));
            for (int i = 0; i < 3; ++i) {
                _sides.points[_sides.count][i] = static_cast<float>(point[i]);
                _sides.normals[_sides.count][i] = static_cast<float>(kept[i]);
            }
            ++_sides.count;
        }
    SetKept(std::move(prisms));
}

/// Lines alone show where a solid ends: where faces only hide what lies behind them, its sides cut as planes do.
bool l_QRTVisScissorFilter::ClosesSolids(const QRTRepRender& render) const
{
    return _sides.count > 0 && render.ViewMode(QRTViewMode::HidingFaces);
}

/// Planes cut just the same, but show no boundary.
bool l_QRTVisScissorFilter::NeedsScissor(const QRTRepRender& render) const
{
    return !_polygon.empty() && (_polygon[0] > 0 || !ClosesSolids(render));
}

void l_QRTVisScissorFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (IsAsked(render))
        return PushWithPlace(render, stack);
    if (NeedsScissor(render)) {
        QRTRender* const inPlane = render.PushMatrix(_frame);
        if (inPlane)
            inPlane->DrawScissor(_polygon.data(), _look);
        render.PopMatrix(inPlane);
    }
    if (ClosesSolids(render))
        render.AddClippingPlanes(reinterpret_cast<const float*>(&_sides));
}

void l_QRTVisScissorFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (IsAsked(render))
        return stack.PopLetter();
    if (ClosesSolids(render))
        render.RemoveClippingPlanes(reinterpret_cast<const float*>(&_sides));
    if (NeedsScissor(render))
        render.EndDrawScissor();
}

/// Polygons may lie over several parts of it.
int l_QRTVisScissorFilter::IsPolygonFiltered(const QRTVizIntList&, QRTVizIntList&, QRTRepRender& render)
{
    return render.GetFiltersApply() ? -1 : 0;
}

HRESULT l_QRTVisScissorFilter::Publish(QRTVisPublisher& publisher)
{
    return PublishName(publisher, "QRTVisScissorFilter");
}

HRESULT l_QRTVisScissorFilter::Stream(QRTStreamer& streamer, int withTag)
{
    if (streamer.GetCurrentVersion() < QRTStreamVersion::CuttingFilters)
        return E_FAIL;
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Scissor);
    const bool hasPolygon = !_polygon.empty();
    streamer.WriteBoolean(hasPolygon);
    if (hasPolygon)
        streamer.WriteAttribute(_look);
    streamer.WriteBoolean(hasPolygon);
    if (hasPolygon)
        _frame.Stream(streamer);
    streamer.WriteInt(GetCount());
    if (hasPolygon)
        streamer.WriteFloat(_polygon.data(), static_cast<int>(_polygon.size()));
    return S_OK;
}

/// The count stands twice: the one before the points is checked, the sign of the one among them shows the boundary.
void l_QRTVisScissorFilter::UnStream(QRTStreamer& streamer)
{
    if (streamer.ReadBoolean())
        streamer.ReadAttribute(_look);
    if (streamer.ReadBoolean())
        _frame.UnStream(streamer);
    int count = 0;
    streamer.ReadInt(count);
    _polygon.clear();
    if (count < 0 || !streamer.HasBytes((2 * std::int64_t{count} + 1) * sizeof(float))) {
        streamer.SetCorrupted();
    } else if (count > 0) {
        _polygon.resize(2 * std::size_t(count) + 1);
        streamer.ReadFloat(_polygon.data(), static_cast<int>(_polygon.size()));
        _polygon[0] = std::signbit(_polygon[0]) ? -static_cast<float>(count) : static_cast<float>(count);
    }
    SetPrisms();
}

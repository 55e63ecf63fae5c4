/*
 * Cuts what is drawn along the border of a polygon, with a scissor drawn in its plane, with
 * clipping sections built from the same points, or with both. Filters for polygons and circles
 * share one kind of letter, for which a circle becomes a polygon of many corners. Their setters
 * hand over a new letter instead of changing the present one. Push chooses the means by the view
 * mode, and Pop asks the same questions to undo them. The sections follow from points and frame,
 * so SetPrism has to run whenever these change.
 */
#include "basics/QRTVizIntList.h"
#include "clipping/PolygonTree.h"
#include "clipping/QRTVisCircularScissorFilter.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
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
    // The third axis is the cross product, so it points the other way when u and v are swapped.
    return {u, v, QRTMathDirectionf(u ^ v), QRTMathVectorf(origin)};
}

void GetPlane(const l_QRTVisScissorFilter& letter, QRTMathPointf& origin, QRTMathDirectionf& u, QRTMathDirectionf& v,
              QRTGraphicAttributeSet* look)
{
    // Without a polygon there is no plane to tell, and the caller's variables stay as they are.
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
    // The constructor leaves the boundary hidden, so this has to come after it.
    copy->ShowBoundary(showsBoundary);
    return copy;
}

/// As many as keep the polygon within the accuracy of 2D curves.
std::vector<float> GetCirclePoints(const float center[2], float radius)
{
    constexpr int Fewest = 3, Most = 4096;
    const float accuracy = QRTGet2DAccuracyMode() == 1 ? QRTGet2DFixedAccuracy() : QRTGet2DProportionnalAccuracy();
    // A side of a polygon with n corners lies up to radius * (1 - cos(pi / n)) inside the circle.
    // Setting that equal to the accuracy gives n, and 0.5 rounds it. With radius 1 and accuracy
    // 0.01, acos(0.99) is about 0.1415, so wanted is about 22.7 and the circle gets 22 corners.
    const double wanted = QRTPI / std::acos(1 - accuracy / radius) + 0.5;
    // Where the accuracy is more than twice the radius, acos gives no number. Both comparisons are
    // then false, and three corners are left. An accuracy of 0 makes wanted infinite, which Most
    // catches before the cast.
    const int count = wanted >= Most ? Most : wanted > Fewest ? static_cast<int>(wanted) : Fewest;
    std::vector<float> points;
    for (int i = 0; i < count; ++i) {
        // Corners stand at odd multiples of half a step, so a side and not a corner lies across
        // angle 0. Four corners would stand at 45, 135, 225 and 315 degrees.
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
    // SetPolygonAndPlane sets no letter when it gets no points. This empty one makes sure that the
    // other methods have something to cast.
    filter->SetLetter(QRTMake<l_QRTVisScissorFilter>().Get());
    filter->SetPolygonAndPlane(count, points, origin, u, v, look);
    return filter;
}

void QRTVisPolygonalScissorFilter::SetPolygonAndPlane(int count, const float* points, const QRTMathPointf& origin,
                                                      const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                                      const QRTGraphicAttributeSet& look)
{
    // A call without points leaves the present polygon in place. A new polygon starts with its
    // boundary hidden, so SetBoundariesVisible has to follow.
    if (count > 0 && points)
        SetLetter(QRTMake<l_QRTVisScissorFilter>(count, points, GetFrame(origin, u, v), look).Get());
}

void QRTVisPolygonalScissorFilter::GetPolygonAndPlane(int& count, const float*& points, QRTMathPointf& origin,
                                                      QRTMathDirectionf& u, QRTMathDirectionf& v,
                                                      QRTGraphicAttributeSet* look) const
{
    const auto& letter = static_cast<const l_QRTVisScissorFilter&>(*GetLetter());
    // The points come from the letter, which the next setter replaces, so don't hold on to them
    // beyond that.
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
    // The letter knows the corners alone, so the circle itself is kept here for GetCircleAndPlane.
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
    // This points into the filter: after the next SetCircleAndPlane the caller reads the new
    // center through it.
    center = _center;
    radius = _radius;
    GetPlane(static_cast<const l_QRTVisScissorFilter&>(*GetLetter()), origin, u, v, look);
}

void QRTVisCircularScissorFilter::SetBoundariesVisible(unsigned on)
{
    SetLetter(Copy(static_cast<const l_QRTVisScissorFilter&>(*GetLetter()), on != 0).Get());
}

// --- Their letter ----------------------------------------------------------------------------------------------------

l_QRTVisScissorFilter::l_QRTVisScissorFilter() : CuttingLetter(0) {}

l_QRTVisScissorFilter::~l_QRTVisScissorFilter() = default;

l_QRTVisScissorFilter::l_QRTVisScissorFilter(int count, const float* points, const QRT4x4Matrix& frame,
                                             const QRTGraphicAttributeSet& look)
    : CuttingLetter(0), _frame(frame), _look(look)
{
    if (count < 1)
        return;
    // The count stands before the coordinates, and its minus means that the boundary is hidden.
    // Three points make 7 floats, the first of which is -3.
    _polygon.push_back(static_cast<float>(-count));
    _polygon.insert(_polygon.end(), points, points + 2 * std::ptrdiff_t{count});
    SetPrism();
}

int l_QRTVisScissorFilter::GetCount() const
{
    // The length is 0 or 2 n + 1, so the division drops the leading number: 7 floats give 3
    // points.
    return static_cast<int>(_polygon.size() / 2);
}

void l_QRTVisScissorFilter::ShowBoundary(bool on)
{
    // Taking the absolute value first lets one call this repeatedly with the same choice. The
    // points stay, so the prism needs no update.
    if (!_polygon.empty())
        _polygon[0] = on ? std::abs(_polygon[0]) : -std::abs(_polygon[0]);
}

void l_QRTVisScissorFilter::SetPrism()
{
    Polygon polygon;
    for (int i = 0; i < GetCount(); ++i)
        polygon.emplace_back(GetPoints()[2 * i], GetPoints()[2 * i + 1], 0);
    // Cleared before the early return, so that an empty polygon doesn't keep the sections of the
    // one before.
    _solidCut = nullptr;
    if (polygon.empty())
        return SetKept({});
    // The tree is built in the coordinates of the polygon, at z = 0. The frame leads from there
    // into the space of the filter, so the way back needs its inverse.
    QRT4x4Matrix toPlane;
    _frame.GetInvertedMatrix(toPlane);
    QRTSectionTree tree;
    MakePolygonTree(polygon).MoveTo(toPlane, tree);
    // The parts have to be read before the tree is moved into the sections.
    SetKept(GetParts(tree));
    _solidCut = QRTMake<l_QRTVisClippingSectionsFilter>(std::move(tree));
}

/// Lines alone show where a solid ends: where faces only hide what lies behind them, it is closed as sections close it.
bool l_QRTVisScissorFilter::ClosesSolids(const QRTRepRender& render) const
{
    return _solidCut && render.ViewMode(QRTViewMode::HidingFaces);
}

/// Sections cut just the same, but show no boundary.
bool l_QRTVisScissorFilter::NeedsScissor(const QRTRepRender& render) const
{
    return !_polygon.empty() && (_polygon[0] > 0 || !ClosesSolids(render));
}

void l_QRTVisScissorFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (IsAsked(render))
        return PushWithPlace(render, stack);
    // Where faces hide and the boundary is off, sections work alone. With the boundary on, the
    // scissor is drawn as well, and in the other view modes it works alone.
    if (NeedsScissor(render)) {
        // The coordinates are those of the plane, so the matrix is needed just while the scissor
        // is drawn. It is popped at once, whereas the scissor lasts until Pop ends it.
        QRTRender* const inPlane = render.PushMatrix(_frame);
        if (inPlane)
            inPlane->DrawScissor(_polygon.data(), _look);
        render.PopMatrix(inPlane);
    }
    if (ClosesSolids(render))
        render.AddClippingSections(_solidCut.Get());
}

void l_QRTVisScissorFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    // This must answer as it did in Push, or the wrong things would be undone.
    if (IsAsked(render))
        return stack.PopLetter();
    // What came last goes first. The view mode and the letter must be the same as in Push, since
    // these two questions alone tell what there is to undo.
    if (ClosesSolids(render))
        render.RemoveClippingSections(_solidCut.Get());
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
    // Checked before the tag is written, so that a stream of an older version doesn't get the
    // beginning of a record.
    if (streamer.GetCurrentVersion() < QRTStreamVersion::CuttingFilters)
        return E_FAIL;
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Scissor);
    const bool hasPolygon = !_polygon.empty();
    // The look and the frame each have a flag of their own in the stream, though both are written
    // with the same value here. An empty letter gives two false flags and a count of 0.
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
    // Counted in 64 bits, since twice a large count would overflow an int. The check stands before
    // the resize, so that a wrong count can't claim memory for floats that the stream doesn't
    // have. Three points need 7 floats, which are 28 bytes.
    if (count < 0 || !streamer.HasBytes((2 * std::int64_t{count} + 1) * sizeof(float))) {
        streamer.SetCorrupted();
    } else if (count > 0) {
        _polygon.resize(2 * std::size_t(count) + 1);
        streamer.ReadFloat(_polygon.data(), static_cast<int>(_polygon.size()));
        // Just the sign is taken from the float. Its amount is set from the checked count, so that
        // it fits the length of the array.
        _polygon[0] = std::signbit(_polygon[0]) ? -static_cast<float>(count) : static_cast<float>(count);
    }
    // Runs after a failure too, where the empty polygon takes away the old prism.
    SetPrism();
}

/*
 * Copies the caller's planes into a letter and turns them into one convex part, the space that all
 * planes keep. Renders that apply filters get the letter on their stack; others are handed the raw
 * planes. Polygons with integer coordinates are clipped here directly. A letter can also be
 * written to a stream and read back, after which the convex part is built anew.
 */
#include "clipping/QRTVisClippingFilter.h"

#include "basics/QRTVizIntList.h"
#include "clipping/QRTClipPolygon.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVisClippingFilter.h"
#include "foundation/QRTRepRender.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>

using namespace QRTInternal;

// --- The filter ------------------------------------------------------------------------------------------------------

QRTVisClippingFilter* QRTVisClippingFilter::Create(int count, const float* points, const float* normals,
                                                   const int* values, const int* secondValues)
{
    auto* const filter = new QRTVisClippingFilter;
    filter->SetClippingPlane(count, points, normals, values, secondValues);
    return filter;
}

void QRTVisClippingFilter::SetClippingPlane(int count, const float* points, const float* normals, const int* values,
                                            const int* secondValues)
{
    QRTVisClippingPlanes planes{};
    // A missing array gives 0 planes, so the copies below read nothing from null. Otherwise the
    // count is held to what the fixed arrays can take; 2 planes mean 6 floats from each array.
    planes.count = points && normals ? std::clamp(count, 0, QRTVisClippingPlanes::Most) : 0;
    std::copy_n(points, 3 * planes.count, planes.points[0]);
    std::copy_n(normals, 3 * planes.count, planes.normals[0]);
    // Without the optional arrays these entries stay zero from the initialisation above.
    if (values)
        std::copy_n(values, planes.count, planes.values);
    if (secondValues)
        std::copy_n(secondValues, planes.count, planes.secondValues);
    SetLetter(QRTMake<l_QRTVisClippingFilter>(planes).Get());
}

const QRTVisClippingPlanes& QRTVisClippingFilter::GetPlanes() const
{
    return static_cast<l_QRTVisClippingFilter*>(GetLetter())->GetPlanes();
}

void QRTVisClippingFilter::GetClippingPlane(int* count, const float** points, const float** normals, const int** values,
                                            const int** secondValues) const
{
    const QRTVisClippingPlanes& planes = GetPlanes();
    if (count)
        *count = planes.count;
    if (points)
        *points = planes.points[0];
    if (normals)
        *normals = planes.normals[0];
    if (values)
        *values = planes.values;
    if (secondValues)
        *secondValues = planes.secondValues;
}

// --- Its letter ------------------------------------------------------------------------------------------------------

l_QRTVisClippingFilter::l_QRTVisClippingFilter(const QRTVisClippingPlanes& planes)
    : CuttingLetter(0.004), _planes(planes)
{
    SetPlanes();
}

void l_QRTVisClippingFilter::SetPlanes()
{
    ConvexPart kept;
    // The given normals point to the kept side, but a half space wants its outward direction,
    // hence the minus. Point (0, 0, 50) with normal (0, 0, -1) gives outwards (0, 0, 1): z = 60
    // goes, z = 40 stays.
    for (int i = 0; i < _planes.count; ++i)
        kept.push_back(HalfSpace::Behind(QRTMathPoint(QRTMathPointf(_planes.points[i])),
                                         -QRTMathVector(QRTMathVectorf(_planes.normals[i]))));
    // No planes must give an empty list, which means that nothing is cut, and not a list with one
    // empty part.
    SetKept(kept.empty() ? std::vector<ConvexPart>() : std::vector<ConvexPart>{kept});
}

void l_QRTVisClippingFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    // Pop makes the same choice, so the render's answer must not change between the two calls. The
    // address of `_planes` is what is passed both to add and to remove them.
    if (render.GetFiltersApply())
        PushWithPlace(render, stack);
    else if (_planes.count > 0)
        render.AddClippingPlanes(reinterpret_cast<const float*>(&_planes));
}

void l_QRTVisClippingFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (render.GetFiltersApply())
        stack.PopLetter();
    else if (_planes.count > 0)
        render.RemoveClippingPlanes(reinterpret_cast<const float*>(&_planes));
}

// Returns 0 if the polygon stays as it is, 1 if nothing is left of it, and 2 if `replacement`
// holds the clipped polygon. Each point takes three integers.
int l_QRTVisClippingFilter::IsPolygonFiltered(const QRTVizIntList& polygon, QRTVizIntList& replacement,
                                              QRTRepRender& render)
{
    replacement = polygon;
    const std::vector<ConvexPart> kept = GetKeptHere(render);
    const int count = polygon.Size() / 3;
    if (kept.empty() || count == 0)
        return 0;
    bool isWhole = true;
    for (int i = 0; i < count; ++i)
        isWhole &= IsInside({polygon[3 * i], polygon[3 * i + 1], polygon[3 * i + 2]}, kept[0]);
    if (isWhole)
        return 0;
    // Each plane clips what the one before has left. SetPlanes makes at most one part, so the
    // first is enough.
    for (const HalfSpace& space : kept[0]) {
        const double plane[] = {space.outwards.x, space.outwards.y, space.outwards.z, space.offset};
        QRTClipPolygonByPlane(replacement, plane);
    }
    // 9 integers are still a triangle and give 2; 6 are only two points and give 1.
    return replacement.Size() / 3 >= 3 ? 2 : 1;
}

HRESULT l_QRTVisClippingFilter::Publish(QRTVisPublisher& publisher)
{
    return PublishName(publisher, "QRTVisClippingFilter");
}

HRESULT l_QRTVisClippingFilter::Stream(QRTStreamer& streamer, int withTag)
{
    // Fails before anything is written, so an older stream gets no partial record.
    if (streamer.GetCurrentVersion() < QRTStreamVersion::CuttingFilters)
        return E_FAIL;
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::ClippingPlanes);
    // UnStream reads in this same order, and expects the tag to have been read already. The second
    // values are not written; they are zero after reading.
    const int count = _planes.count;
    streamer.WriteInt(count);
    if (count > 0) {
        streamer.WriteFloat(_planes.points[0], 3 * count);
        streamer.WriteFloat(_planes.normals[0], 3 * count);
        streamer.WriteInt(_planes.values, count);
    }
    return S_OK;
}

void l_QRTVisClippingFilter::UnStream(QRTStreamer& streamer)
{
    _planes = {};
    int count = 0;
    streamer.ReadInt(count);
    // Checked before the reads, because the arrays hold no more than `Most` planes.
    if (count < 0 || count > QRTVisClippingPlanes::Most) {
        streamer.SetCorrupted();
    } else if (count > 0) {
        streamer.ReadFloat(_planes.points[0], 3 * count);
        streamer.ReadFloat(_planes.normals[0], 3 * count);
        streamer.ReadInt(_planes.values, count);
        // The count is set last, so a read that breaks off leaves no planes instead of half-filled
        // ones.
        _planes.count = streamer.IsCorrupted() ? 0 : count;
    }
    // Needed on failure too, or the kept space would still be that of the earlier planes.
    SetPlanes();
}

/*
 * Draws, culls and streams a square of fixed size on the screen, kept as an origin, two diagonals
 * and a size. Drawing and culling build the same FixedPlanFigure from these values, so what is
 * tested is what is drawn. The values can also travel through a QRTViz3DFixedPlan or a stream.
 */
#include "primitives3d/QRT3DFixedPlanGP.h"

#include "primitives3d/FixedPlanFigure.h"
#include "primitives3d/compact/QRTViz3DFixedPlan.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

using namespace QRTInternal;

namespace {

/// Newer scenes carry the plane itself only where all geometry travels with them.
bool HasGeometry(const QRTStreamer& streamer)
{
    return streamer.GetCurrentVersion() < QRTStreamVersion::PackedGeometry || streamer.LightDataStreaming();
}

bool HasVisuMode(const QRTStreamer& streamer)
{
    return streamer.GetCurrentVersion() >= QRTStreamVersion::EdgeBase;
}

} // namespace

// Sum and difference turn the sides into diagonals: sides along x and y give diagonals along (1,
// 1, 0) and (1, -1, 0). What Get returns must therefore not be passed in here, as it would be
// turned once more.
QRT3DFixedPlanGP::QRT3DFixedPlanGP(QRTMathPointf origin, QRTMathDirectionf first, QRTMathDirectionf second, float size)
    : _origin(origin), _first(first + second), _second(first - second), _size(size)
{}

void QRT3DFixedPlanGP::Get(QRTMathPointf& origin, QRTMathDirectionf& first, QRTMathDirectionf& second) const
{
    origin = _origin;
    first = _first;
    second = _second;
}

void QRT3DFixedPlanGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    FixedPlanFigure(render, _origin, _first, _second, _size, _visuMode).Draw(render);
}

int QRT3DFixedPlanGP::DetailCulling(QRTRender* render)
{
    if (!render)
        return 0;
    const FixedPlanFigure figure(*render, _origin, _first, _second, _size, _visuMode);
    for (int i = 0; i < figure.count; ++i)
        if (render->IsDrawable(figure.points[i][0], figure.points[i][1], figure.points[i][2]))
            return 1;
    // All points may lie outside while an edge still crosses the view, so each pair of neighbours
    // is tested as a line too. Five points give four lines.
    for (int i = 0; i + 1 < figure.count; ++i)
        if (render->CheckPolylineVersusBox(figure.points[i], 2, 0, nullptr, 0, 1, nullptr, 0))
            return 1;
    return 0;
}

QRTVizPrimitive* QRT3DFixedPlanGP::GetVizPrimitive(int& created)
{
    created = 1;
    return new QRTViz3DFixedPlan(_origin, _first, _second, _size, _visuMode);
}

void QRT3DFixedPlanGP::SetVizPrimitive(QRTVizPrimitive* plan, int keep)
{
    if (!plan)
        return;
    // The cast is unchecked, so the caller must pass a QRTViz3DFixedPlan. Here the mode comes
    // before the size, unlike in the constructor.
    static_cast<QRTViz3DFixedPlan*>(plan)->Get(_origin, _first, _second, _visuMode, _size);
    // With keep 0 the plan is destroyed, and the caller must not use it again.
    if (!keep)
        plan->Destroy();
}

void QRT3DFixedPlanGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::FixedPlane3D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    if (!HasGeometry(streamer))
        return;
    streamer.WriteFloat(_origin.Data(), 3);
    streamer.WriteFloat(_first.Data(), 3);
    streamer.WriteFloat(_second.Data(), 3);
    streamer.WriteFloat(_size);
    // Only zero or not zero survives: a mode of 2 is read back as 1.
    if (HasVisuMode(streamer))
        streamer.WriteUChar(_visuMode != 0);
}

void QRT3DFixedPlanGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    if (!HasGeometry(streamer))
        return;
    streamer.ReadFloat(_origin.Data(), 3);
    streamer.ReadFloat(_first.Data(), 3);
    streamer.ReadFloat(_second.Data(), 3);
    streamer.ReadFloat(_size);
    // Where the stream has no mode, this zero replaces the one that the object had.
    unsigned char visuMode = 0;
    if (HasVisuMode(streamer))
        streamer.ReadUChar(visuMode);
    _visuMode = visuMode;
}

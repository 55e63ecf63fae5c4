/*
 * Stores a figure given by an origin, two directions and a length, draws it and moves it to and
 * from a stream. Drawing builds a FixedPlanFigure from the current fields each time, so changed
 * settings show at the next draw. Stream and UnStream must agree on the order of the values.
 */
#include "primitives3d/compact/QRTViz3DFixedPlan.h"

#include "primitives3d/FixedPlanFigure.h"
#include "streams/QRTStreamer.h"

QRTViz3DFixedPlan::QRTViz3DFixedPlan(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                     const QRTMathDirectionf& second, float lengthInMM, int visuMode)
    : _visuMode(visuMode), _origin(origin), _first(first), _second(second), _lengthInMM(lengthInMM)
{}

void QRTViz3DFixedPlan::Get(QRTMathPointf& origin, QRTMathDirectionf& first, QRTMathDirectionf& second, int& visuMode,
                            float& lengthInMM) const
{
    origin = _origin;
    first = _first;
    second = _second;
    visuMode = _visuMode;
    lengthInMM = _lengthInMM;
}

QRTVizPrimitive* QRTViz3DFixedPlan::Duplicate() const
{
    return new QRTViz3DFixedPlan(*this);
}

void QRTViz3DFixedPlan::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    QRTInternal::FixedPlanFigure(render, _origin, _first, _second, _lengthInMM, _visuMode).Draw(render);
}

void QRTViz3DFixedPlan::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(FixedPlanTag);
    // UnStream takes these ten floats by position, with the length last at index 9. It reads no
    // tag, so the caller must have consumed that before.
    const float values[] = {_origin.x, _origin.y, _origin.z, _first.x,  _first.y,
                            _first.z,  _second.x, _second.y, _second.z, _lengthInMM};
    streamer.WriteFloat(values, std::size(values));
    // Only zero or not zero survives: a mode of 2 is read back as 1, Chevron.
    streamer.WriteUChar(_visuMode != 0);
}

void QRTViz3DFixedPlan::UnStream(QRTStreamer& streamer)
{
    float values[10];
    unsigned char visuMode;
    streamer.ReadFloat(values, std::size(values));
    streamer.ReadUChar(visuMode);
    _origin = QRTMathPointf(values[0], values[1], values[2]);
    _first = QRTMathDirectionf::Stored(values[3], values[4], values[5]);
    _second = QRTMathDirectionf::Stored(values[6], values[7], values[8]);
    _lengthInMM = values[9];
    _visuMode = visuMode;
}

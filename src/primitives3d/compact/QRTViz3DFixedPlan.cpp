#include "primitives3d/compact/QRTViz3DFixedPlan.h"

#include "foundation/QRTRender.h"
#include "foundation/QRTRenderTypes.h"
#include "foundation/QRTStreamer.h"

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
    const float half = render.GetMMFromModelRatio(_origin) * _lengthInMM * 0.5f;
    const QRTMathVectorf a = _first * half, b = _second * half;
    const auto draw = [&render](auto... points) {
        const float coordinates[][3] = {{points.x, points.y, points.z}...};
        render.ImmediateDraw3DPolyline(coordinates[0], sizeof...(points), QRTTessOrdinary);
    };
    if (_visuMode == Chevron) {
        const QRTMathPointf tip = _origin + a;
        draw(tip + (a + b) * 0.5f, tip, tip + (a - b) * 0.5f);
    } else {
        draw(_origin + a, _origin + b, _origin - a, _origin - b, _origin + a);
    }
}

void QRTViz3DFixedPlan::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(FixedPlanTag);
    const float values[] = {_origin.x, _origin.y, _origin.z, _first.x,  _first.y,
                            _first.z,  _second.x, _second.y, _second.z, _lengthInMM};
    streamer.WriteFloat(values, std::size(values));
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

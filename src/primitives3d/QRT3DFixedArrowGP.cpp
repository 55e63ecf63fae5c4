/*
 * Draws an arrow whose lengths are millimetres on the screen, and streams it. The class is a thin
 * shell around an ArrowShape, which holds all values and does the drawing and streaming. What this
 * class adds is the scale at the arrow's origin and the tag of the record.
 */
#include "primitives3d/QRT3DFixedArrowGP.h"

#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

// The division is one of integers: a length of 23 gives a head of 4, and one below 5 gives a head
// of 0.
QRT3DFixedArrowGP::QRT3DFixedArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction,
                                     const QRTMathDirectionf&, int length)
    : QRT3DFixedArrowGP(origin, direction, length, length / 5, 0)
{}

QRT3DFixedArrowGP::QRT3DFixedArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction, int length,
                                     int headLength, int offset)
    : _arrow{.origin = origin,
             .direction = direction,
             .side = {},
             .length = length,
             .headLength = headLength,
             .offset = offset,
             .text = {}}
{}

void QRT3DFixedArrowGP::Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side)
{
    origin = _arrow.origin;
    direction = _arrow.direction;
    side = _arrow.side;
}

void QRT3DFixedArrowGP::Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side, int& length,
                            int& headLength, int& offset, char*& text) const
{
    _arrow.Get(origin, direction, side, length, headLength, offset);
    if (_arrow.text)
        text = _arrow.CopyText();
}

void QRT3DFixedArrowGP::AssociateText(char* text)
{
    _arrow.SetText(text);
}

void QRT3DFixedArrowGP::ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport*)
{
    // The ratio is asked for anew at each drawing, because a stored one would go stale when the
    // view changes.
    _arrow.Draw(render, viewpoint, render.GetMMFromModelRatio(_arrow.origin));
}

void QRT3DFixedArrowGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::FixedArrow3D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    _arrow.Stream(streamer);
}

void QRT3DFixedArrowGP::UnStream(QRTStreamer& streamer)
{
    // No tag is read here, so the caller must have taken it from the stream already.
    QRTGraphicPrimitive::UnStream(streamer);
    _arrow.UnStream(streamer);
}

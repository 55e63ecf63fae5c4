/*
 * Leaves the arrow's data and drawing to an ArrowShape, and adds what a primitive needs around it:
 * the record's tag and the base class's fields, which come before those of the shape in both
 * Stream and UnStream.
 */
#include "primitives3d/QRT3DArrowGP.h"

#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

// No picture exists yet, so the side starts as a default direction. A text comes later, through
// AssociateText.
QRT3DArrowGP::QRT3DArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction, int length, int headLength,
                           int offset)
    : _arrow{.origin = origin,
             .direction = direction,
             .side = {},
             .length = length,
             .headLength = headLength,
             .offset = offset,
             .text = {}}
{}

void QRT3DArrowGP::AssociateText(char* text)
{
    _arrow.SetText(text);
}

void QRT3DArrowGP::Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side, int& length,
                       int& headLength, int& offset, char*& text) const
{
    _arrow.Get(origin, direction, side, length, headLength, offset);
    text = _arrow.CopyText();
}

void QRT3DArrowGP::ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport*)
{
    // A unit of 1 takes the arrow's lengths as model lengths, without scaling.
    _arrow.Draw(render, viewpoint, 1);
}

void QRT3DArrowGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Arrow3D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    _arrow.Stream(streamer);
}

void QRT3DArrowGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    _arrow.UnStream(streamer);
}

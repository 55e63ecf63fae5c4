/*
 * Writes the extent, then the invalid flag, as two ints and reads them back in that order; a set
 * GetBEStatus makes the flag 1.
 */
#include "geometry/QRTBoundingElement.h"

#include "streams/QRTStreamer.h"

void QRTBoundingElement::Stream(QRTStreamer& stream, int) const
{
    stream.WriteInt(_extent);
    stream.WriteInt(stream.GetBEStatus() ? 1 : _invalid);
}

void QRTBoundingElement::UnStream(QRTStreamer& stream)
{
    int extent = 0, invalid = 0;
    stream.ReadInt(extent);
    stream.ReadInt(invalid);
    _extent = extent; // each keeps its own bits
    _invalid = invalid;
}

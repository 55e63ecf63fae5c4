/*
 * Draws an arrow with an optional label as one polyline that turns its flat head towards the
 * viewer, and saves and restores it. Draw also stores the side direction it worked out, so Get
 * reports the one of the last view that was drawn. Stream and UnStream must keep the same order of
 * fields.
 */
#include "primitives3d/ArrowShape.h"

#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>
#include <cstring>

namespace QRTInternal {

void ArrowShape::Draw(QRTRender& render, const QRTViewpoint* viewpoint, float unit)
{
    if (!viewpoint || !viewpoint->Is3D())
        return;
    const QRTMathDirectionf& sight = static_cast<const QRT3DViewpoint*>(viewpoint)->GetSightDirection();
    if (std::abs(direction * sight) == 1) // seen end-on
        return;
    // At right angles to both the arrow and the sight. Seen end-on there is no such direction,
    // hence the return above.
    const QRTMathVectorf across = direction ^ sight;
    side = QRTMathDirectionf::Stored(across.x, across.y, across.z);

    // The length includes the head, the offset comes on top. With unit 2, length 50, head 10 and
    // offset 5, the shaft runs from 10 to 90 and the tip is at 110.
    const float head = unit * static_cast<float>(headLength), halfWidth = head / 5;
    const QRTMathPointf start = origin + direction * (unit * static_cast<float>(offset)),
                        neck = start + direction * (unit * static_cast<float>(length) - head),
                        left = neck + across * halfWidth, tip = neck + direction * head,
                        right = neck - across * halfWidth;
    // The neck comes twice, so that shaft and closed head are one stroke.
    const float points[][3] = {{start.x, start.y, start.z}, {neck.x, neck.y, neck.z},    {left.x, left.y, left.z},
                               {tip.x, tip.y, tip.z},       {right.x, right.y, right.z}, {neck.x, neck.y, neck.z}};
    render.ImmediateDraw3DPolyline(points[0], std::size(points), QRTTessOrdinary);
    if (text) {
        const QRTMathPointf place = neck + across * (3 * halfWidth);
        render.ImmediateDraw3DAnnotationText(place.Data(), text->c_str(), QRTAnchorBaseLeft, 0, 0);
    }
}

void ArrowShape::Get(QRTMathPointf& givenOrigin, QRTMathDirectionf& givenDirection, QRTMathDirectionf& givenSide,
                     int& givenLength, int& givenHeadLength, int& givenOffset) const
{
    givenOrigin = origin;
    givenDirection = direction;
    givenSide = side;
    givenLength = length;
    givenHeadLength = headLength;
    givenOffset = offset;
}

char* ArrowShape::CopyText() const
{
    // The caller owns the copy and releases it with free.
    return text ? strdup(text->c_str()) : nullptr;
}

void ArrowShape::Stream(QRTStreamer& streamer) const
{
    streamer.WriteFloat(origin.Data(), 3);
    streamer.WriteFloat(direction.Data(), 3);
    streamer.WriteInt(length);
    streamer.WriteInt(headLength);
    // The length tells the reader whether a string follows. An empty text is written like none and
    // comes back as none.
    streamer.WriteInt(text ? static_cast<int>(text->size()) : 0);
    if (text && !text->empty())
        streamer.WriteString(text->c_str());
}

void ArrowShape::UnStream(QRTStreamer& streamer)
{
    int textLength = 0;
    streamer.ReadFloat(origin.Data(), 3);
    streamer.ReadFloat(direction.Data(), 3);
    streamer.ReadInt(length);
    streamer.ReadInt(headLength);
    streamer.ReadInt(textLength);
    text.reset();
    if (textLength == 0)
        return;
    char* read;
    streamer.ReadString(read);
    text = read;
    // The array is this method's to delete, once the text has its own copy.
    delete[] read;
}

} // namespace QRTInternal

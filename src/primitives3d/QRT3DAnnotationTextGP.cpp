/*
 * Keeps a text with its point, anchor, size and flag, hands them to the render at each draw, and
 * writes and reads them as a record. The text is optional: without one, drawing does nothing and
 * the record holds a length of 0. Stream and UnStream pass through the fields in the same order,
 * so a change to one needs its match in the other.
 */
#include "primitives3d/QRT3DAnnotationTextGP.h"

#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "streams/ReadAnchor.h"
#include "streams/RecordTags.h"

#include <string>

QRT3DAnnotationTextGP::QRT3DAnnotationTextGP(const QRTMathPointf& point, const QRTUnicodeString& text,
                                             QRTAnchorPoint anchor, float size, int flag)
    : _point(point), _size(size), _flag(flag), _anchor(anchor), _text(text)
{}

void QRT3DAnnotationTextGP::Get(float** point, char** text, QRTAnchorPoint* anchor, float* size, int* flag) const
{
    *point = const_cast<float*>(_point.Data());
    if (_text)
        *text = _text->GetText().ConvertToChar();
    *anchor = _anchor;
    *size = _size;
    *flag = _flag;
}

void QRT3DAnnotationTextGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    if (_text)
        render.ImmediateDraw3DAnnotationText(_point.Data(), _text->GetText(), _anchor, _size, _flag);
}

int QRT3DAnnotationTextGP::DetailCulling(QRTRender* render)
{
    return render && render->IsDrawable(_point.x, _point.y, _point.z);
}

void QRT3DAnnotationTextGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::AnnotationText3D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    const QRTString text = _text ? _text->GetText().ConvertToString() : QRTString();
    streamer.WriteFloat(_point.Data(), 3);
    streamer.WriteFloat(_size);
    streamer.WriteInt(_flag);
    streamer.WriteInt(_anchor);
    // Counts the characters of the converted string and stands before them, so that UnStream knows
    // how many to read: "Hub" gives 3, then three characters without a closing zero.
    streamer.WriteInt(text.GetLengthInChar());
    streamer.WriteChar(text.ConvertToChar(), text.GetLengthInChar());
}

void QRT3DAnnotationTextGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    int bytes = 0;
    streamer.ReadFloat(_point.Data(), 3);
    streamer.ReadFloat(_size);
    streamer.ReadInt(_flag);
    _anchor = QRTInternal::ReadAnchor(streamer);
    streamer.ReadInt(bytes);
    if (bytes == 0)
        return;
    // Tested before any memory is taken: a negative length would become a huge size in the cast
    // below. The fields read so far keep their new values.
    if (bytes < 0 || !streamer.HasBytes(bytes)) {
        streamer.SetCorrupted();
        _text.reset();
        return;
    }
    std::string text(static_cast<std::size_t>(bytes), '\0');
    streamer.ReadChar(text.data(), bytes);
    _text.emplace(QRTUnicodeString(QRTString(std::string_view(text))));
}

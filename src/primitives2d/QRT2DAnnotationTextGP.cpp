/*
 * Keeps a line of text with its place, anchor, size and optional attributes, draws it through the
 * render and streams it. Text and attribute sets are optionals: a missing one reaches the render
 * or the caller of Get as a null pointer, and a missing text draws nothing. Stream and UnStream
 * must handle the same fields in the same order, as nothing in the record names them.
 */
#include "primitives2d/QRT2DAnnotationTextGP.h"

#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "streams/ReadAnchor.h"
#include "streams/RecordTags.h"

#include <vector>

QRT2DAnnotationTextGP::QRT2DAnnotationTextGP(const QRTMathPoint2Df& position, const QRTUnicodeString& text,
                                             QRTAnchorPoint anchor, float size, int option,
                                             const QRTGraphicAttributeSet* textAttributes,
                                             const QRTGraphicAttributeSet* frameAttributes)
    : _position(position), _size(size), _option(option), _anchor(anchor), _text(text)
{
    // With option 0 the given attributes are dropped, so neither Get nor the stream will show
    // them.
    if (option && textAttributes)
        _textAttributes = *textAttributes;
    if (option && frameAttributes)
        _frameAttributes = *frameAttributes;
}

void QRT2DAnnotationTextGP::Get(float** position, char** text, QRTAnchorPoint* anchor, float* size, int* option,
                                QRTGraphicAttributeSet** textAttributes, QRTGraphicAttributeSet** frameAttributes)
{
    *position = _position.Data();
    *text = _text ? _text->GetText().ConvertToChar() : nullptr;
    *anchor = _anchor;
    *size = _size;
    *option = _option;
    *textAttributes = Find(_textAttributes);
    *frameAttributes = Find(_frameAttributes);
}

void QRT2DAnnotationTextGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    if (_text)
        render.ImmediateDraw2DAnnotationText(_position.Data(), _text->GetText(), _anchor, _size, _option,
                                             Find(_textAttributes), Find(_frameAttributes));
}

void QRT2DAnnotationTextGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag) {
        // Versions before annotations get only the byte for no record, and none of the fields.
        // Without a tag the version isn't looked at here, and the fields are written in any case.
        const bool isKnown = streamer.GetCurrentVersion() >= QRTStreamVersion::Annotations;
        streamer.WriteUChar(isKnown ? QRTRecordTag::AnnotationText2D : QRTRecordTag::NoRecord);
        if (!isKnown)
            return;
    }
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(_position.Data(), 2);
    streamer.WriteFloat(_size);
    streamer.WriteInt(_option);
    streamer.WriteInt(_anchor);
    for (const Attributes* attributes : {&_textAttributes, &_frameAttributes}) {
        // A flag goes before each set, the text's first and then the frame's, so that UnStream
        // knows whether attributes follow.
        streamer.WriteBoolean(attributes->has_value());
        if (*attributes)
            streamer.WriteAttribute(**attributes);
    }
    // A missing text is written as length 0. UnStream makes no text of that length, so a text that
    // was there but empty is missing after reading.
    const QRTUnicodeString text = GetText();
    streamer.WriteInt(text.GetLengthInChar());
    streamer.WriteShort(reinterpret_cast<const short*>(text.ConvertToUCChar()), text.GetLengthInChar());
}

void QRT2DAnnotationTextGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    int length = 0;
    streamer.ReadFloat(_position.Data(), 2);
    streamer.ReadFloat(_size);
    streamer.ReadInt(_option);
    _anchor = QRTInternal::ReadAnchor(streamer);
    for (Attributes* attributes : {&_textAttributes, &_frameAttributes}) {
        // The object may have held attributes before; without the reset they would outlive a
        // record that has none.
        attributes->reset();
        if (streamer.ReadBoolean())
            streamer.ReadAttribute(attributes->emplace());
    }
    _text.reset();
    streamer.ReadInt(length);
    // A character takes two bytes. The product is made in 64 bits, as twice a large length would
    // overflow an int, and it is checked before the vector is sized by it.
    if (length < 0 || !streamer.HasBytes(2LL * length))
        streamer.SetCorrupted();
    // A damaged length leaves the text missing, but the fields read so far keep their new values.
    if (length == 0 || streamer.IsCorrupted())
        return;
    std::vector<short> characters(length);
    streamer.ReadShort(characters.data(), length);
    _text.emplace(QRTUnicodeString(reinterpret_cast<const char16_t*>(characters.data()), length));
}

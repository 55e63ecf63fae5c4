#include "primitives2d/QRT2DTextGP.h"

#include "fonts/QRTFont.h"
#include "streams/QRTStreamer.h"

#include <string_view>

namespace {

QRTFont* GetDefaultFont()
{
    const char* const name = QRTFont::sGetDefaultFont();
    return name ? QRTFont::sGetFont(name) : nullptr;
}

/// Files name the fonts of their writer. A missing one is replaced, by strokes where it was of strokes.
QRTFont* FindFont(const std::string& name, bool& hasTwin)
{
    QRTFont* font = QRTFont::sFindFontIndex(name.c_str()) >= 0 ? QRTFont::sGetFont(name.c_str()) : nullptr;
    if (font) {
        hasTwin = font->GetKind() > QRTFontTypeStroke;
        return font;
    }
    const std::string_view view = name;
    hasTwin = !view.ends_with(".font") && !view.ends_with(".FONT");
    font = GetDefaultFont(); // the stroke font comes with it
    return !hasTwin && QRTFont::sDefaultStrokeFont ? QRTFont::sDefaultStrokeFont : font;
}

} // namespace

QRT2DTextGP::QRT2DTextGP() : _font(GetDefaultFont()) {}

QRT2DTextGP::QRT2DTextGP(const float position[2], const QRTUnicodeString& text, QRTFont* font)
    : _position(position), _font(font ? font : GetDefaultFont())
{
    if (_font)
        _text.assign(text.ConvertToUCChar(), text.GetLengthInChar());
}

/// The font's name, then the characters with a null. A text without font names one of strokes: readers expect nothing
/// behind it.
void QRT2DTextGP::Stream(QRTStreamer& streamer, int /*withTag*/)
{
    const std::string name = _font ? _font->GetName() : ".font";
    streamer.WriteInt(static_cast<int>(name.size()));
    streamer.WriteChar(name.data(), static_cast<int>(name.size()));
    streamer.WriteInt(static_cast<int>(_text.size()));
    streamer.WriteShort(reinterpret_cast<const short*>(_text.c_str()), static_cast<int>(_text.size()) + 1);
}

void QRT2DTextGP::UnStream(QRTStreamer& streamer)
{
    _text.clear();
    _font = nullptr;
    const auto readCount = [&](int size) {
        int count = 0;
        streamer.ReadInt(count);
        if (count < 0 || !streamer.HasBytes(std::int64_t{size} * count))
            streamer.SetCorrupted();
        return streamer.IsCorrupted() ? 0 : count;
    };
    std::string name(readCount(1), '\0');
    streamer.ReadChar(name.data(), static_cast<int>(name.size()));
    std::u16string text(readCount(2), u'\0');
    streamer.ReadShort(reinterpret_cast<short*>(text.data()), static_cast<int>(text.size()));
    short end = 0;
    streamer.ReadShort(end);
    _hasTwinInFile = false;
    if (streamer.IsCorrupted())
        return;
    _font = FindFont(name, _hasTwinInFile);
    _text = std::move(text);
}

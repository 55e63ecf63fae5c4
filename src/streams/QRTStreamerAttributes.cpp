#include "streams/QRTStreamer.h"

// A stream with a table of attributes holds each of them once:
//
//   index         from the second attribute on; the number of those before announces a new one
//   look word     only of a new one
//   colour word   only when the look says that it holds the colour

namespace {

std::uint64_t GetWords(const QRTGraphicAttributeSet& attribute)
{
    return std::uint64_t{attribute.GetLookWord()} << 32 | attribute.GetColorWord();
}

} // namespace

/// The table keeps the first of equal attributes.
void QRTStreamer::AddAttribute(const QRTGraphicAttributeSet& attribute)
{
    _attributeIndices.try_emplace(GetWords(attribute), static_cast<int>(_attributes.size()));
    _attributes.push_back(attribute);
}

void QRTStreamer::WriteAttribute(const QRTGraphicAttributeSet& attribute)
{
    PushStat("Graphic Attribute");
    if (Uses(AttributeTable)) {
        const int count = static_cast<int>(_attributes.size());
        const auto known = _attributeIndices.find(GetWords(attribute));
        const int index = known == _attributeIndices.end() ? count : known->second;
        if (count > 0)
            WriteIndex(index, count + 1);
        if (index == count) {
            AddAttribute(attribute);
            WriteULong(attribute.GetLookWord());
            if (attribute.GetColor() == QRTGraphicAttributeSet::DirectColor)
                WriteULong(attribute.GetColorWord());
        }
    } else {
        WriteULong(attribute.GetLookWord());
        WriteULong(attribute.GetColorWord());
    }
    PopStat();
}

void QRTStreamer::ReadAttribute(QRTGraphicAttributeSet& attribute)
{
    constexpr unsigned OpaqueBlack = 0x000000FF;
    unsigned look, color = OpaqueBlack;
    if (!Uses(AttributeTable)) {
        ReadULong(look);
        ReadULong(color);
        attribute = {look, color};
        return;
    }
    BeginReading(); // forgets the table of the writer
    const int count = static_cast<int>(_attributes.size());
    const int index = count > 0 ? ReadIndex(count + 1) : 0;
    if (index < 0 || index > count) {
        _corrupted = true;
        return;
    }
    if (index == count) {
        ReadULong(look);
        if (QRTGraphicAttributeSet(look, color).GetColor() == QRTGraphicAttributeSet::DirectColor)
            ReadULong(color);
        AddAttribute({look, color});
    }
    attribute = _attributes[index];
}

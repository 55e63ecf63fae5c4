/*
 * Turns reps into text that an XML element can hold, and back: Write saves a scene graph as bytes
 * and encodes them, and ReadFromText goes the other way. WriteAsText and WriteFiltersAsText first
 * put a rep or filters in a temporary bag, which carries the place that the streamer has in force.
 * An exact part also stores a sum over the parts beside it; ReadExactPart works the sum out again
 * and uses the text only if the two agree.
 */
#include "xmlstream/SceneText.h"

#include "clipping/QRTVisFilter.h"
#include "files/QRTSceneServices.h"
#include "files/SceneCodec.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "system/QRTString.h"
#include "system/QRTUnicodeString.h"
#include "xmlstream/Codec.h"
#include "xmlstream/SceneXMLStreamer.h"

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

/// What reps tell their codecs alone.
class QRTDmuAccess
{
public:
    static const ::list<QRTVisFilter>& GetFilters(const QRT3DFilterBagRep& bag) { return bag._filters; }
};

namespace QRTInternal {

namespace {

constexpr std::string_view Digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr int BitsOfDigit = 6, BitsOfByte = 8;

QRTUnicodeString Write(QRTRep& scene)
{
    void* bytes = nullptr;
    int size = 0;
    QRTWriteSceneGraph(&scene, bytes, size, QRTSettingVrx(QRTVrxShowAndNoShow | QRTVrxShowFree | QRTVrxWithCustomReps));
    // Owns the buffer from here on, so it is freed even if encoding throws.
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    return EncodeBytes({static_cast<const char*>(bytes), static_cast<std::size_t>(size)}).c_str();
}

constexpr const char* SumOfParts = "of";

/// It changes with their places and colours, and not with blanks.
QRTUnicodeString GetSumOfParts(const QRTLightXmlElementItf& body)
{
    // This is 32-bit FNV-1a: each character goes in by xor, then the sum is multiplied. It relies
    // on unsigned numbers wrapping on overflow.
    constexpr std::uint32_t Start = 2166136261, Prime = 16777619; // spread single changes over all bits
    std::uint32_t sum = Start;
    const auto add = [&](const QRTUnicodeString& text) {
        const QRTString plain = text.ConvertToString();
        // Characters count as they are written: 1.0 changed to 1.00 gives another sum, though the
        // number is the same.
        for (const char digit : std::string_view(plain.ConvertToChar()))
            if (digit > ' ')
                sum = (sum ^ static_cast<unsigned char>(digit)) * Prime;
    };
    ForChildren(body, [&](const QRTLightXmlElementItf& part, const QRTUnicodeString& kind) {
        // Left out so that the sum is the same before the exact part is attached and after.
        if (kind == ExactPart)
            return true;
        add(kind);
        ForChildren(part, [&](const QRTLightXmlElementItf& field, const QRTUnicodeString&) {
            QRTUnicodeString text;
            field.GetText(text);
            add(text);
            if (SUCCEEDED(field.GetAttribute("color", text)))
                add(text);
            return true;
        });
        return true;
    });
    return QRTVizXMLFormatString(static_cast<int>(sum));
}

} // namespace

std::string EncodeBytes(std::string_view bytes)
{
    std::string text;
    unsigned waiting = 0;
    int bits = 0;
    // The size less one works as a mask because there are 64 digits: 63 keeps the lowest six bits.
    // Bits above them have been written already, so they may run out of waiting at the top.
    const auto put = [&] { text += Digits[waiting >> bits & (Digits.size() - 1)]; };
    for (const char byte : bytes) {
        waiting = waiting << BitsOfByte | static_cast<unsigned char>(byte);
        for (bits += BitsOfByte; bits >= BitsOfDigit;) {
            bits -= BitsOfDigit;
            put();
        }
    }
    if (bits > 0) {
        // Fills the last digit up with zero bits. The single byte 77 gives 77 >> 2 = 19, "T", and
        // leaves the two bits 01; with zeros behind them they make 16, "Q", so the text is "TQ==".
        waiting <<= BitsOfDigit;
        put();
    }
    // Two digits in the last group get two signs and three get one. The outer remainder turns 4
    // into 0 for a full group.
    text.append((4 - text.size() % 4) % 4, '=');
    return text;
}

std::string DecodeBytes(std::string_view text)
{
    std::string bytes;
    unsigned waiting = 0;
    int bits = 0;
    for (const char digit : text.substr(0, text.find('='))) {
        const std::size_t value = Digits.find(digit);
        if (value == Digits.npos)
            continue;
        waiting = waiting << BitsOfDigit | static_cast<unsigned>(value);
        // A byte needs two digits or more. "TQ" gives 19 and 16, twelve bits together: the upper
        // eight are 77, and the last four are filling that is dropped.
        if ((bits += BitsOfDigit) < BitsOfByte)
            continue;
        bits -= BitsOfByte;
        bytes += static_cast<char>(waiting >> bits);
    }
    return bytes;
}

QRTUnicodeString WriteAsText(QRTRep& rep, const SceneXMLStreamer& streamer)
{
    const auto end = [&](QRT3DBagRep* bag) {
        // Taken out first, as the rep still belongs to the scene it came from and mustn't go with
        // the bag.
        bag->RemoveChild(rep);
        bag->Destroy();
    };
    const std::unique_ptr<QRT3DBagRep, decltype(end)> bag(new QRT3DBagRep, end);
    bag->AddChild(rep);
    if (const QRT4x4Matrix* const matrix = streamer.GetCurrentMatrix())
        bag->SetMatrix(*matrix);
    bag->SetGraphicMaterial(streamer.GetCurrentMaterial());
    bag->SetMaterialInheritance(streamer.GetCurrentMaterial() != nullptr);

    return Write(*bag);
}

QRTUnicodeString WriteFiltersAsText(const QRT3DFilterBagRep& bag, const SceneXMLStreamer& streamer)
{
    QRT3DFilterBagRep alone;
    bool hasPlace = false;
    for (QRTVisFilter* const filter : QRTDmuAccess::GetFilters(bag)) {
        alone.AddFilter(filter);
        // Filters by layer or view mode don't depend on a place. One filter of another type is
        // enough for the bag to need the matrix.
        hasPlace |=
            !filter->IsATypeOfFilter(QRTVisFilter::Layer) && !filter->IsATypeOfFilter(QRTVisFilter::RepViewMode);
    }
    // An identity is left out too, so that on reading there is no matrix to undo for the reps
    // below.
    if (const QRT4x4Matrix* const matrix = streamer.GetCurrentMatrix(); matrix && hasPlace && !matrix->IsIdentity())
        alone.SetMatrix(*matrix);
    return Write(alone);
}

QRTRep* ReadFromText(const QRTUnicodeString& text, bool& isWhole)
{
    const QRTString plain = text.ConvertToString();
    const std::string bytes = DecodeBytes(plain.ConvertToChar());
    return ReadSceneGraph(bytes.data(), static_cast<int>(bytes.size()), isWhole);
}

void AddExactPart(const QRTUnicodeString& text, QRTLightXmlElementItf& body)
{
    const Element exact = Make(ExactPart);
    exact->SetText(text);
    exact->SetAttribute(SumOfParts, GetSumOfParts(body));
    body.AttachChild(exact.Get());
}

QRTRep* ReadExactPart(const QRTLightXmlElementItf& body)
{
    QRTUnicodeString text, sum;
    ForChildren(body, [&](const QRTLightXmlElementItf& part, const QRTUnicodeString& name) {
        if (name != ExactPart)
            return true;
        part.GetText(text);
        part.GetAttribute(SumOfParts, sum);
        return false;
    });
    // An exact part without a sum is passed over as well, since the one worked out here is a
    // number and not empty.
    if (text.IsEmpty() || sum != GetSumOfParts(body))
        return nullptr;
    bool isWhole;
    OwnRep<QRTRep> exact(ReadFromText(text, isWhole));
    // A rep that came back incomplete is destroyed with its owner here, and the caller gets null
    // as if there were none.
    return isWhole ? exact.release() : nullptr;
}

} // namespace QRTInternal

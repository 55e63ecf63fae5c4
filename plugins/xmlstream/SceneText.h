#pragma once

#include <string>
#include <string_view>

class QRT3DFilterBagRep;
class QRTLightXmlElementItf;
class QRTRep;
class QRTUnicodeString;

namespace QRTInternal {

class SceneXMLStreamer;

/// Base 64, with "=" up to a multiple of four.
std::string EncodeBytes(std::string_view bytes);
/// Up to the first "=". Blanks don't count, as they may come from other programs.
std::string DecodeBytes(std::string_view text);

/// A rep that no other element can hold, as text that only this library reads. It stands in a bag with the place and the
/// material that the ones above hand down to it. What they lend they still do.
QRTUnicodeString WriteAsText(QRTRep& rep, const SceneXMLStreamer& streamer);
/// The filters of a bag without what hangs below it, as a bag with the place that they need, or none.
QRTUnicodeString WriteFiltersAsText(const QRT3DFilterBagRep& bag, const SceneXMLStreamer& streamer);
QRTRep* ReadFromText(const QRTUnicodeString& text, bool& isWhole); ///< the caller's; null: nothing is left

constexpr const char* ExactPart = "Exact"; ///< where such a text stands beside the faces and lines that others see

void AddExactPart(const QRTUnicodeString& text, QRTLightXmlElementItf& body); ///< once the other parts are there
/// The caller's. Null: there is none, or other programs have changed the body since.
QRTRep* ReadExactPart(const QRTLightXmlElementItf& body);

} // namespace QRTInternal

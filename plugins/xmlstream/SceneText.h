#pragma once

class QRTRep;
class QRTUnicodeString;

namespace QRTInternal {

class SceneXMLStreamer;

/// A rep that no other element can hold, as text that only this library reads. It stands in a bag with the place and the looks
/// that the ones above hand down to it.
QRTUnicodeString WriteAsText(QRTRep& rep, const SceneXMLStreamer& streamer);
QRTRep* ReadFromText(const QRTUnicodeString& text, bool& isWhole); ///< the caller's; null: nothing is left

} // namespace QRTInternal

#pragma once

class QRTRep;
class QRTStreamer;
class QRTVRXSetting;

namespace QRTInternal {

// The record of a rep with all that hangs below it:
//
//     code u8 · form u8 · whether it is 3D u8 · size · fields of all reps · fields of its class · children
//
// Children are counted. Each is its record, or for a rep that was met with several parents a number; the record follows
// where the number is met first. So numbers always lead backwards. In the same way materials have numbers, and the geometry
// of bodies stands where a body is met.
//
// Materials and bodies stand in streams of their own where there is a container, else in this one.

/// Throws QRTResourceError when the reps hang too deep below each other.
void WriteScene(QRTStreamer& streamer, const QRTVRXSetting* setting, QRTRep& rep, bool withCode);

/// The caller's. The code before the record is read already. Damage marks the stream; null: nothing is left.
QRTRep* ReadScene(QRTStreamer& streamer, const char* className);

} // namespace QRTInternal

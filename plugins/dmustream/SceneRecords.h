#pragma once

class QRTRep;
class QRTStreamer;
class QRTVRXSetting;
class QRTVizSurfacicRepProxy;

namespace QRTInternal {

// The record of a rep with all that hangs below it:
//
//     code u8 · form u8 · dimension u8 · size · fields of all reps · fields of its class · children
//
// Children are counted. Each is its record, or for a rep that was met with several parents a number; the record follows
// where the number is met first. So numbers always lead backwards. In the same way materials have numbers, and the geometry
// of bodies stands where a body is met.
//
// Materials and bodies stand in streams of their own where there is a container, else in this one.

// "SurfacicReps" says where each large body stands, 8 bytes each: light forms keep the place of that entry. Light forms and
// small bodies have a stream of their own, so that who reads lightly takes it in one go.

/// Throws QRTResourceError when the reps hang too deep below each other.
void WriteScene(QRTStreamer& streamer, const QRTVRXSetting* setting, QRTRep& rep, bool withCode);

/// The caller's. The code before the record is read already. Damage marks the stream; null: nothing is left. The scene
/// isn't whole when only some of its bodies, materials or shared parts were damaged, which it lacks.
QRTRep* ReadScene(QRTStreamer& streamer, const char* className, bool& isWhole);

/// The whole body for a light form, from the entry at which the stream stands. The caller's; null: damaged. It isn't whole
/// when some of its elements were damaged, which it lacks.
QRTRep* ReadBody(QRTStreamer& entries, const QRTVizSurfacicRepProxy& lightForm, bool& isWhole);

} // namespace QRTInternal

#pragma once

class QRTPass;
class QRTSupport;

namespace QRTInternal {

/// Passes of rooms above this one take part in the frames of supports once their room has entered them, by the names of
/// their classes. `number` is that of a light, or of a step of an update; for all others 0.
using PassMaker = QRTPass* (*)(QRTSupport* support, const char* name, int number);

void EnterPass(const char* className, PassMaker make); ///< null: it is taken back
bool IsPassEntered(const char* className);
QRTPass* MakeEnteredPass(const char* className, QRTSupport* support, const char* name, int number = 0); ///< or null

} // namespace QRTInternal

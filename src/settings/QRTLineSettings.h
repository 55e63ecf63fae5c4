#pragma once

#include "system/QRTResult.h"

class QRTSettingRepository;
class QRTVizDisplayContext;

// The line types and thicknesses from 1 to 63, which are kept in the repositories "LinetypeRepository" and "ThicknessRepository". A
// viewer or support may have its own in its display context. Functions that change them don't commit, and do nothing where the
// table is locked. Any thread may read them while nobody changes them.

/// Tells pattern, ratio and kind of a line type. Other numbers than 1 to 63 get those of type 1. With a display context its own
/// table answers.
void QRTGetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    QRTVizDisplayContext* context);

/// The segments of a line type, from the display context of the current viewer where it has one. Null: there are none. They are
/// valid until this thread asks for the same line type again.
const float* QRTGetLinetypeSegments(int index, unsigned* count);

/// Changes types 9 to 63.
void QRTSetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short type);
/// Sets up to 20 segments for types 9 to 63. They aren't drawn.
void QRTSetLinetypeSegments(int index, unsigned count, const float* segments);
char QRTGetLockLinetype();
HRESULT QRTSetLockLinetype(int lock);
void QRTSetModifyLineFont(); ///< call it after you have changed the font for lines

/// Every mode reads the settings; mode 2 takes the values of the administrator before.
void QRTInitializeLinetypeRepository(int mode);
void QRTCommitLinetypeRepository();
void QRTSaveLinetypeRepository();
void QRTRollbackLinetypeRepository();
QRTSettingRepository* QRTGetLinetypeRepository();

/// How thick a thickness is. Other numbers than 1 to 63 answer 0.13 mm and 1 pixel. With `useContext` the display context of the
/// current viewer answers, where it has one.
float QRTGetMMThickness(int index, int useContext);
int QRTGetPixelThickness(int index, int useContext);
void QRTSetMMThickness(int index, float millimetres); ///< changes thicknesses 1 to 55; the others are fixed
void QRTSetPixelThickness(int index, int pixels);
char QRTGetLockThickness();
HRESULT QRTSetLockThickness(int lock);

void QRTInitializeThicknessRepository(int mode);
void QRTCommitThicknessRepository();
void QRTSaveThicknessRepository();
void QRTRollbackThicknessRepository();
QRTSettingRepository* QRTGetThicknessRepository();

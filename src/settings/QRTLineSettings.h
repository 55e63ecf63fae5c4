#pragma once

#include "system/QRTResult.h"

class QRTSettingRepository;
class QRTVizDisplayContext;

// The line types and thicknesses 1 to 63, kept in the repositories "LinetypeRepository" and "ThicknessRepository". The
// display context of a viewer or a support may have its own. Setters write without a commit; a locked table stays. Any
// thread may read them, while nobody changes them.

/// Pattern, ratio and kind of a line type; those of type 1 for other numbers. A context answers from its own table.
void QRTGetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    QRTVizDisplayContext* context);

/// Null without segments. From the current viewer's display context where there is one. The segments belong to the
/// library and stay until this thread asks for the same line type again.
const float* QRTGetLinetypeSegments(int index, unsigned* count);

void QRTSetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short type); ///< types 9 to 63
void QRTSetLinetypeSegments(int index, unsigned count, const float* segments); ///< the same, at most 20; never drawn
char QRTGetLockLinetype();
HRESULT QRTSetLockLinetype(int lock);
void QRTSetModifyLineFont(); ///< notes that the line font was changed

void QRTInitializeLinetypeRepository(int mode); ///< mode 2 resets to the administrator's values; every mode reads
void QRTCommitLinetypeRepository();
void QRTSaveLinetypeRepository();
void QRTRollbackLinetypeRepository();
QRTSettingRepository* QRTGetLinetypeRepository();

/// Other numbers answer 0.13 mm and 1 pixel. With `useContext` the current viewer's display context answers, if any.
float QRTGetMMThickness(int index, int useContext);
int QRTGetPixelThickness(int index, int useContext);
void QRTSetMMThickness(int index, float millimetres); ///< thicknesses 1 to 55; the others are fixed
void QRTSetPixelThickness(int index, int pixels);
char QRTGetLockThickness();
HRESULT QRTSetLockThickness(int lock);

void QRTInitializeThicknessRepository(int mode);
void QRTCommitThicknessRepository();
void QRTSaveThicknessRepository();
void QRTRollbackThicknessRepository();
QRTSettingRepository* QRTGetThicknessRepository();

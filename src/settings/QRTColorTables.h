#pragma once

// The colours that dialogs offer, which are kept in the repositories "BColors" and "CColors". Where a table is missing or too
// short, the built-in one replaces it.

inline constexpr int QRTBasicColorsSize = 48 * 3;  ///< 48 colours with red, green and blue, from 0 to 255
inline constexpr int QRTCustomColorsSize = 16 * 4; ///< 16 colours with red, green, blue and a fourth number

void QRTGetBasicColors(int* table); ///< writes QRTBasicColorsSize numbers
void QRTSetBasicColors(int* table); ///< doesn't commit
void QRTInitializeBasicColorsRepository();
void QRTCommitBasicColorsRepository();
void QRTSaveBasicColorsRepository();
void QRTRollbackBasicColorsRepository();

void QRTGetCustomColors(int* table);
void QRTSetCustomColors(int* table);
void QRTInitializeCustomColorsRepository();
void QRTCommitCustomColorsRepository();
void QRTSaveCustomColorsRepository();
void QRTRollbackCustomColorsRepository();

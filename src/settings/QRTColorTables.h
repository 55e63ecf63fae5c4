#pragma once

// The tables of colours that dialogs offer, kept in the repositories "BColors" and "CColors". Nothing is held in memory.
// A missing or short table is replaced by the built-in one at first use.

inline constexpr int QRTBasicColorsSize = 48 * 3;  ///< red, green, blue from 0 to 255
inline constexpr int QRTCustomColorsSize = 16 * 4; ///< the same and a fourth word

void QRTGetBasicColors(int* table); ///< the caller has room for QRTBasicColorsSize numbers
void QRTSetBasicColors(int* table); ///< without a commit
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

#pragma once

// Whether the texts of 3D annotations are tessellated, kept in the repository "Interoperability".

int QRTGet3DTextTesselationFlag();          ///< 0, 1, or -1 after a change that was refused
void QRTSet3DTextTesselationFlag(int flag); ///< without a commit

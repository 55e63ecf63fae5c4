#pragma once

// Unit vectors in few bits. All functions may run in several threads at once.

/// 16 bits: the octant, the order of the three components, and two steps in a table of directions.
///
///     bit 15 14 13   the signs of x, y and z
///         12 10 11   x and z, then x and y, then y and z were swapped, which puts the largest first and the smallest second
///         9 … 5      the smallest component, in 31 steps
///         4 … 0      the angle between the other two, in 31 steps
unsigned short QRTVizCompressNormal(float x, float y, float z);
void QRTVizUnCompressNormal(unsigned short code, float& x, float& y, float& z);

/// 36 bits: two components in units of 1/32767, and a code that tells the third, the largest one:
/// 0 x, 2 y, 4 z, one more when it is negative; 6 to 11 are the axes +x -x +y -y +z -z, which leave a and b as they are.
/// Other codes change nothing.
void QRTVizCompressNormal36(float x, float y, float z, short& a, short& b, unsigned char& code);
void QRTVizUnCompressNormal36(short a, short b, unsigned char code, short& x, short& y, short& z);
void QRTVizUnCompressNormal36(short a, short b, unsigned char code, float& x, float& y, float& z);
void QRTVizUnCompressNormal36(short a, short b, unsigned char code, double& x, double& y, double& z);

/// What a normal looks like after it went through its 36 bits.
void QRTVizSimulateNormalCompression36(float x, float y, float z, short& outX, short& outY, short& outZ);
void QRTVizSimulateNormalCompression36(float x, float y, float z, float& outX, float& outY, float& outZ);

/// 35 bits: two angles of 16 bits, each a part of a quarter turn, and a flag: bit 0 the lower half-space, bits 1 and 2 the
/// quadrant around z.
void EncodePolarVector35(const float* vector, unsigned char* flag, unsigned short* angles);
void EncodePolarVector35(unsigned count, const float* vectors, unsigned char* flags, unsigned short* angles);
void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* angles, float* vectors,
                          int normalise);
void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* angles, double* vectors);

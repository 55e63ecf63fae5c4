#pragma once

// Between RGB and the colour spaces HSL and HSV. Floats run from 0 to 1 and are clamped on the way in, integers from
// 0 to 255; the hue too. Results go through the pointers.

extern "C" {

void QRTConvertFloatHSLToFloatRGB(float h, float s, float l, float* r, float* g, float* b);
void QRTConvertFloatHSVToFloatRGB(float h, float s, float v, float* r, float* g, float* b);
void QRTConvertFloatRGBToFloatHSL(float r, float g, float b, float* h, float* s, float* l);
void QRTConvertFloatRGBToFloatHSV(float r, float g, float b, float* h, float* s, float* v);

void QRTConvertFloatHSLToIntRGB(float h, float s, float l, int* r, int* g, int* b);
void QRTConvertFloatHSVToIntRGB(float h, float s, float v, int* r, int* g, int* b);
void QRTConvertFloatRGBToIntHSL(float r, float g, float b, int* h, int* s, int* l);
void QRTConvertFloatRGBToIntHSV(float r, float g, float b, int* h, int* s, int* v);

void QRTConvertIntHSLToFloatRGB(int h, int s, int l, float* r, float* g, float* b);
void QRTConvertIntHSVToFloatRGB(int h, int s, int v, float* r, float* g, float* b);
void QRTConvertIntRGBToFloatHSL(int r, int g, int b, float* h, float* s, float* l);
void QRTConvertIntRGBToFloatHSV(int r, int g, int b, float* h, float* s, float* v);
void QRTConvertIntRBGToFloatHSV(int r, int g, int b, float* h, float* s, float* v); ///< the hue in degrees

void QRTConvertIntHSLToIntRGB(int h, int s, int l, int* r, int* g, int* b);
void QRTConvertIntHSVToIntRGB(int h, int s, int v, int* r, int* g, int* b);
void QRTConvertIntRGBToIntHSL(int r, int g, int b, int* h, int* s, int* l);
void QRTConvertIntRGBToIntHSV(int r, int g, int b, int* h, int* s, int* v);
}

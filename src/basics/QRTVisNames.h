#pragma once

// The fixed names of values that applications show. Null: the value has no name.

const char* QRTVisColorName(unsigned color);       ///< the reserved colour indices, 239 to 255
const char* QRTVisLineTypeName(unsigned lineType); ///< 1 to 6
const char* QRTVisRepTypeName(unsigned repType);   ///< 0 to 3
const char* QRTVisSymbolName(unsigned symbol);     ///< the symbols of markers, 0 to 29

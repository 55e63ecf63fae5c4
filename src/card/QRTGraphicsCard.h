#pragma once

#include <cstdint>

// Which graphics card drives the display. Texts go into buffers of the caller, 256 bytes at most with their end; what
// nobody knows is "Unknown", "0.0.0.0" or 0.

/// By their numbers on the bus.
enum EVendorID : std::int32_t { UnknownVendor = 0, AMDVendor = 0x1002, NVIDIAVendor = 0x10de, IntelVendor = 0x8086 };

void QRTGetGraphicCardName(unsigned char* name);
void QRTGetGraphicCardVendorAndDeviceID(unsigned* vendor, unsigned* device);
void QRTGetGraphicCardVendorID(EVendorID& vendor);
void QRTGetGraphicCardDriver(unsigned char* version);
void QRTGetGraphicCardDriver(unsigned short version[4]); ///< its four numbers
void QRTGetGraphicCardDriverPackage(unsigned char* release);
unsigned QRTGetVideoMemorySize(); ///< in bytes; 32 MiB when nobody knows

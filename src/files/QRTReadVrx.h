#pragma once

#include "streams/QRTDescribeVrx.h"
#include <cstdint>

class QRT3DRep;
class QRTDescribeVrx;
class QRTILockBytes2;
class QRTVrxHeader;

/// The rep is the caller's

struct vrxFileStatus
{
    std::uint32_t status;
    QRT3DRep* rep;
};
QRT3DRep* QRTReadVrx(const void* bytes, int size);
QRT3DRep* QRTReadVrx(const void* bytes, int size, QRTVrxHeader*); ///< the last one isn't used
QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx, QRTVizVRXAccessMode = QRTVrxInMemory);
QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx, QRTVrxHeader*&, QRTVizVRXAccessMode = QRTVrxInMemory);
QRT3DRep* QRTReadVrx(QRTILockBytes2*);
QRT3DRep* QRTReadVrxWithHeader(const void* bytes, int size, QRTVrxHeader*&);
vrxFileStatus QRTReadVrxWithStatus(const char* path, QRTSettingVrx, QRTVizVRXAccessMode = QRTVrxInMemory);
QRTVrxHeader* QRTReadVrxHeader(const void* bytes, int size);
QRTVrxHeader* QRTReadVrxHeader(const char* path, QRTSettingVrx, QRTVizVRXAccessMode = QRTVrxInMemory);
// Several files: arrays for delete[]
QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx);
QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx, QRTVrxHeader**&);
vrxFileStatus* QRTReadVrxWithStatus(const char* const* paths, int count, QRTSettingVrx);

int QRTReadVrxInfo(const char* path, QRTDescribeVrx*&, int& formatByte);
int QRTCheckVrxType(const void* bytes, int size);
int QRTCheckVrxType(const char* path);
void QRTForceVrxLibraryLoading(int which);

#pragma once

#include "streams/QRTDescribeVrx.h"

#include <cstdint>

class QRT3DRep;
class QRTILockBytes2;
class QRTVrxHeader;

/// What came of a file. The scene is the caller's; it is whole with 0.
///
///     0           read
///     1           there is no such file, it can't be opened, or it is of another kind
///     2, 17       bytes that are no scene; none at all
///     3 to 14     damaged: what belongs into a scene file isn't there, or can't be read. 10 and 13: the plug-in that reads
///                 scenes may be missing
///     15          of a later version than this library
///     16          memory ended
///     18 to 20    of another scale than the session
///     21          its parts have several scales
///     22          damaged within the scene
///     above 255   a result of QRTStorage.h: QRTStgDamaged, as of a file that was cut off
///
/// With 18 to 20 the scene is sound, and its header tells the scale with which it is read. 0 stands for 1:
///
///     float scale;
///     header->GetToleranceScale(scale); // that of QRTReadVrxHeader
///     QRTGeometrySessionScale::SetSessionScale(scale == 0 ? 1 : scale);
///
/// With 22 there may be a scene too: what could be read. It lacks the parts, bodies or materials that are damaged or of a
/// later form, and whoever saves it over the file loses them for good. Functions without a status answer such scenes as well.
/// Scenes that are read lightly have their large bodies only when these are needed: whether all are sound tells SwitchToFull
/// of QRTVRXRep.h.
struct vrxFileStatus
{
    std::uint32_t status;
    QRT3DRep* rep;
};

// Scene files, from a path or from memory. Null: none that could be read. The caller releases headers.
// A 2D sheet that was saved comes back as the first child of a QRT2DTo3DRep: give 2D viewers that child, and in the end
// call Destroy of the QRT2DTo3DRep, which ends the sheet too
QRT3DRep* QRTReadVrx(const void* bytes, int size);
QRT3DRep* QRTReadVrx(const void* bytes, int size, QRTVrxHeader*); ///< the last one isn't used
QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode = QRTVrxInMemory);
QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx setting, QRTVrxHeader*& header,
                     QRTVizVRXAccessMode mode = QRTVrxInMemory);
/// Bytes of the application's own can tell how far they are read, on whatever thread, and end it with a failure.
QRT3DRep* QRTReadVrx(QRTILockBytes2* bytes);
QRT3DRep* QRTReadVrxWithHeader(const void* bytes, int size, QRTVrxHeader*& header);
vrxFileStatus QRTReadVrxWithStatus(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode = QRTVrxInMemory);
QRTVrxHeader* QRTReadVrxHeader(const void* bytes, int size);
QRTVrxHeader* QRTReadVrxHeader(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode = QRTVrxInMemory);

// Several files: while one is read, the next comes from the disk. Arrays for delete[]
QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx setting);
QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx setting, QRTVrxHeader**& headers);
vrxFileStatus* QRTReadVrxWithStatus(const char* const* paths, int count, QRTSettingVrx setting);

/// What a plain file says of itself: bytes behind the first one, or -1. The caller releases the description.
int QRTReadVrxInfo(const char* path, QRTDescribeVrx*& describe, int& formatByte);
// 1: perhaps a scene file, 0: none, -1: can't be looked at
int QRTCheckVrxType(const void* bytes, int size);
int QRTCheckVrxType(const char* path);
/// The library that knows the records of all classes; 0: that of the oldest files.
void QRTForceVrxLibraryLoading(int which);

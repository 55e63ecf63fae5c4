#pragma once

#include "streams/QRTDescribeVrx.h"

#include <cstdint>

class QRT3DRep;
class QRTILockBytes2;
class QRTVrxHeader;

/// Tells how reading a file went. Only with the status 0 the scene is complete. It belongs to the caller.
///
///     0           read
///     1           there is no such file, it can't be opened, or it is of another kind
///     2, 17       bytes that are no scene; none at all
///     3 to 14     damaged: what belongs into a scene file isn't there, or can't be read. 10 and 13: the plug-in that reads
///                 scenes may be missing
///     15          written by a later version of this library
///     16          memory ended
///     18 to 20    the scene has another scale than the session
///     21          the parts of the scene have several scales
///     22          a part of the scene is damaged
///     above 255   a result of QRTStorage.h, such as QRTStgDamaged for a file that was cut off
///
/// With 18 to 20 the file is sound. Its header tells the scale that the session needs to read it, where 0 stands for 1:
///
///     float scale;
///     header->GetToleranceScale(scale); // that of QRTReadVrxHeader
///     QRTGeometrySessionScale::SetSessionScale(scale == 0 ? 1 : scale);
///
/// With 22 there may be a scene all the same, with all that could be read. Parts, bodies or materials that are damaged are missing.
/// If you save such a scene over its file, they are lost. Functions that tell no status return such scenes as well.
///
/// Scenes that are read lightly get their large bodies only when these are needed. SwitchToFull of QRTVRXRep.h reads all of them,
/// and tells whether they are sound.
struct vrxFileStatus
{
    std::uint32_t status;
    QRT3DRep* rep;
};

// These functions read a scene from a file or from memory. Null: there is no scene that can be read. The caller releases headers. A
// 2D sheet that was saved comes back as the first child of a QRT2DTo3DRep. Give 2D viewers that child, and in the end call Destroy
// of the QRT2DTo3DRep, which ends the sheet too.
QRT3DRep* QRTReadVrx(const void* bytes, int size);
QRT3DRep* QRTReadVrx(const void* bytes, int size, QRTVrxHeader*); ///< the header isn't used
QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode = QRTVrxInMemory);
QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx setting, QRTVrxHeader*& header,
                     QRTVizVRXAccessMode mode = QRTVrxInMemory);
/// Reads bytes that the application supplies. These hear from any thread how far reading has come, and end it by answering a
/// failure.
QRT3DRep* QRTReadVrx(QRTILockBytes2* bytes);
QRT3DRep* QRTReadVrxWithHeader(const void* bytes, int size, QRTVrxHeader*& header);
vrxFileStatus QRTReadVrxWithStatus(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode = QRTVrxInMemory);
QRTVrxHeader* QRTReadVrxHeader(const void* bytes, int size);
QRTVrxHeader* QRTReadVrxHeader(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode = QRTVrxInMemory);

// These functions read several files, and fetch the next one from the disk meanwhile. The caller ends the arrays by delete[]
QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx setting);
QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx setting, QRTVrxHeader**& headers);
vrxFileStatus* QRTReadVrxWithStatus(const char* const* paths, int count, QRTSettingVrx setting);

/// Reads the description at the beginning of a plain file. It answers how many bytes follow the first one, or -1 where there is
/// none. The caller releases the description.
int QRTReadVrxInfo(const char* path, QRTDescribeVrx*& describe, int& formatByte);
// Whether this may be a scene file. 1: perhaps, 0: no, -1: it can't be read
int QRTCheckVrxType(const void* bytes, int size);
int QRTCheckVrxType(const char* path);
/// Loads the library that knows the records of all classes; with 0 the one for the oldest files.
void QRTForceVrxLibraryLoading(int which);

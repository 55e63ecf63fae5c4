#pragma once

#include "files/SceneProtocols.h"
#include "streams/StreamVersions.h"
#include "system/Log.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <string>

namespace QRTInternal {

// What stands in the records of scenes, whose picture is in SceneRecords.h

constexpr unsigned char Form = 1;
constexpr unsigned char FormWithOwnRecords = 2; ///< the same, but programs from before OwnRecords.cpp step over it
/// Of scenes that may have such records: that of refinable ones is the oldest.
constexpr int FirstWithOwnRecords = QRTStreamVersion::LineKinds;
constexpr unsigned char Refinable = 0; ///< in place of a class: a codec of its own, behind the record's size

enum Dimension : unsigned char { In2D, In3D, LargeBody }; ///< a large body has a light form too

/// What children stand as. A definition is no child: it comes before the first places that show it. Laid places are those of
/// a scene that was drawn with its textures: they know which of them have valid coordinates below.
enum ChildKind : unsigned char { Record, NewShared, KnownShared, Definition, Places, LaidPlaces };

constexpr int MostLevels = 1000; ///< of reps in each other: every thread can walk them

template <class ObjectOrName>
QRTRef<QRTProtocolUVRStream> FindRefinableCodec(ObjectOrName* of)
{
    return QRTRef<QRTProtocolUVRStream>::Take(
        static_cast<QRTProtocolUVRStream*>(QRTVizBaseCodeExtension::GetExt(QRTProtocolUVRStream::ClassID(), of)));
}

inline void TellOfScene(const std::string& text)
{
    QRTLog("Scene file", text.c_str());
}

} // namespace QRTInternal

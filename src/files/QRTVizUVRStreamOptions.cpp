/*
 * Writes and reads the record that precedes a scene with refinable bodies, and passes the bodies
 * on to coding functions found by name. Stream and UnStream mirror each other step by step, so a
 * change to one needs the same change in the other. The versions kept in the object decide which
 * parts are written, so SetTargetVersion has to come before Stream, whereas UnStream replaces the
 * version and format with what it finds.
 */
#include "files/QRTVizUVRStreamOptions.h"

#include "settings/LoadedEnvironment.h"
#include "streams/QRTStreamer.h"
#include "tessellation/UVCoding.h"

using namespace QRTInternal;

// The record, in the compact integers of scene streams:
//
//     version · format · [header of the coding · accuracy f32]      the brackets: with bodies that can be refined
//
// Before version 5 the format stands alone.

namespace {

constexpr unsigned Version = 6, FirstWithVersion = 5;
constexpr unsigned SceneVersion = 1101850, OlderSceneVersion = 1101730;
constexpr unsigned OlderBodyVersion = 10, FirstWithAccuracy = 10;
constexpr unsigned PolarVectors = 0x64;

unsigned GetBodyVersion()
{
    return static_cast<unsigned>(LoadedEnvironment::Get().defaultUVVersion);
}

} // namespace

QRTVizUVRStreamOptions::QRTVizUVRStreamOptions(_QRTVizUVRFormat format)
    : _format(format),
      _options(LoadedEnvironment::Get().hasPolarUVVectors ? PolarVectors : 0),
      _version(Version),
      _bodyVersion(GetBodyVersion()),
      _sceneVersion(SceneVersion),
      _fittingLevel(LoadedEnvironment::Get().hasUVLevel3 ? 3 : 7)
{}

HRESULT QRTVizUVRStreamOptions::SetTargetVersion(unsigned target, unsigned)
{
    // An unknown target is refused before anything is changed.
    if (target != 1 && target != 2)
        return E_FAIL;
    const bool isOlder = target == 1;
    constexpr unsigned WithLevel3 = 13, Usual = 12;
    _version = isOlder ? FirstWithVersion : Version;
    _sceneVersion = isOlder ? OlderSceneVersion : SceneVersion;
    // Target 1 gives the versions 5, 10 and 1101730 for options, bodies and scene. Target 2 gives
    // 6, then 13 or 12 depending on the environment, and 1101850.
    _bodyVersion = isOlder ? OlderBodyVersion : LoadedEnvironment::Get().hasUVLevel3 ? WithLevel3 : Usual;
    return S_OK;
}

HRESULT QRTVizUVRStreamOptions::Stream(QRTStreamer& streamer)
{
    // Options read from a record without a version hold 0 here, so writing them again leaves the
    // version out too.
    if (_version >= FirstWithVersion)
        streamer.WriteUInt(_version);
    streamer.WriteUInt(static_cast<unsigned>(_format));
    if (_format != QRTUVBodies)
        return S_OK;
    static UVCodingEntry<HRESULT(QRTStreamer&, QRTVizUVRStreamOptions&)> write("QRTWriteUVHeader");
    const HRESULT result = write(streamer, *this);
    if (_bodyVersion >= FirstWithAccuracy)
        streamer.WriteFloat(_bodyAccuracy);
    return result;
}

HRESULT QRTVizUVRStreamOptions::UnStream(QRTStreamer& streamer)
{
    unsigned first = 0;
    streamer.ReadUInt(first);
    // One integer serves two layouts: the formats are 0 to 2, so 5 or more must be a version. A
    // leading 6 is the version and the format follows; a leading 1 is itself the format
    // QRTUVBodies, and the version becomes 0.
    _version = first >= FirstWithVersion ? first : 0;
    if (_version > Version)
        return QRTNewerUVRecord;
    if (_version)
        streamer.ReadUInt(first);
    _format = static_cast<_QRTVizUVRFormat>(first);
    if (_format != QRTUVBodies)
        return S_OK;
    static UVCodingEntry<HRESULT(QRTStreamer&, QRTVizUVRStreamOptions&)> read("QRTReadUVHeader");
    const HRESULT result = read(streamer, *this);
    // The coding function was given these options and may set the body version, so this test has
    // to stay behind the call.
    if (_bodyVersion >= FirstWithAccuracy)
        streamer.ReadFloat(_bodyAccuracy);
    return result;
}

HRESULT QRTVizUVRStreamOptions::WriteUVBody(QRTStreamer& streamer, QRTRep* rep, unsigned char fitted, unsigned level)
{
    static UVCodingEntry<HRESULT(QRTStreamer&, QRTVizUVRStreamOptions&, QRTRep*, std::uint8_t, std::uint32_t)> write(
        "QRTWriteUVBody");
    return write(streamer, *this, rep, fitted, level);
}

HRESULT QRTVizUVRStreamOptions::ReadUVBody(QRTStreamer& streamer, QRTRep*& rep)
{
    static UVCodingEntry<HRESULT(QRTStreamer&, QRTVizUVRStreamOptions&, QRTRep*&)> read("QRTReadUVBody");
    return read(streamer, *this, rep);
}

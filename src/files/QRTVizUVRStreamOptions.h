#pragma once

#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTBaseUnknown;
class QRTRep;
class QRTStreamer;
class QRTVRXSetting;

enum _QRTVizUVRFormat : std::int32_t {
    QRTNoUVFormat = 0, ///< no way is chosen. A scene in a group is written, a single body isn't
    QRTUVBodies = 1,   ///< bodies stay smooth from everywhere. A plug-in codes them
    QRTDmuBodies = 2   ///< bodies are written as in other scene files
};
enum _QRTVizUVRMode : std::int32_t {};

/// The options for writing or reading a scene whose bodies can be refined.
class QRTVizUVRStreamOptions
{
public:
    explicit QRTVizUVRStreamOptions(_QRTVizUVRFormat format = QRTNoUVFormat);

    _QRTVizUVRFormat GetStreamingFormat() const { return _format; }
    void SetStreamingFormat(_QRTVizUVRFormat format) { _format = format; }
    _QRTVizUVRMode GetUnStreamMode() const { return _mode; }
    void SetUnStreamMode(_QRTVizUVRMode mode) { _mode = mode; }
    const unsigned& GetUVOptions() const { return _options; }
    void SetUVOptions(const unsigned& options) { _options = options; }

    // The versions of these options, of the bodies, and of the scene
    unsigned GetUVRVersion() const { return _version; }
    unsigned GetUVVersion() const { return _bodyVersion; }
    void SetUVVersion(unsigned version) { _bodyVersion = version; }
    unsigned GetVRXTargetVersion() const { return _sceneVersion; }
    void SetVRXTargetVersion(unsigned version) { _sceneVersion = version; }
    /// Sets all versions. The target is 1 or 2. E_FAIL: there is no such target.
    HRESULT SetTargetVersion(unsigned target, unsigned);

    float GetUVAccuracy() const { return _bodyAccuracy; }
    void SetUVAccuracy(float accuracy) { _bodyAccuracy = accuracy; }
    float GetStreamAccuracy() const { return _accuracy; }
    void SetStreamAccuracy(float accuracy) { _accuracy = accuracy; }
    unsigned GetFittingLevel() const { return _fittingLevel; }
    /// The settings belong to the caller, as do the models below.
    QRTVRXSetting* GetVRXSettings() const { return _settings; }
    void SetVRXSettings(QRTVRXSetting* settings) { _settings = settings; }

    QRTListValQRTUnicodeString GetAutoLoadContainerList() const { return _loadedContainers; }
    void SetAutoLoadContainerList(const QRTListValQRTUnicodeString& names) { _loadedContainers = names; }
    QRTBaseUnknown* GetStreamModelForContainers() const { return _writtenModel; }
    void SetStreamModelForContainers(QRTBaseUnknown* model) { _writtenModel = model; }
    QRTBaseUnknown* GetUnstreamModelForContainers() const { return _readModel; }
    void SetUnstreamModelForContainers(QRTBaseUnknown* model) { _readModel = model; }
    unsigned char GetSkipUselessBags() const { return _skipsUselessBags; }
    void SetSkipUselessBags(unsigned char on) { _skipsUselessBags = on; }
    unsigned char GetNoMemoryShortTangents() const { return _hasNoShortTangents; }
    void SetNoMemoryShortTangents(unsigned char on) { _hasNoShortTangents = on; }

    HRESULT Stream(QRTStreamer& streamer);
    HRESULT UnStream(QRTStreamer& streamer); ///< QRTNewerUVRecord: a later version wrote it, and nothing is read
    HRESULT WriteUVBody(QRTStreamer& streamer, QRTRep* rep, unsigned char fitted, unsigned level);
    HRESULT ReadUVBody(QRTStreamer& streamer, QRTRep*& rep);

private:
    _QRTVizUVRFormat _format;
    _QRTVizUVRMode _mode{};
    unsigned _options, _version, _bodyVersion, _sceneVersion, _fittingLevel;
    float _bodyAccuracy = 0.1f, _accuracy = 0;
    QRTVRXSetting* _settings = nullptr;
    QRTListValQRTUnicodeString _loadedContainers;
    QRTBaseUnknown *_readModel = nullptr, *_writtenModel = nullptr;
    unsigned char _skipsUselessBags = 0, _hasNoShortTangents = 0;
};

inline constexpr HRESULT QRTNewerUVRecord = QRTResult(0x800E0500);
